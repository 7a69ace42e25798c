/// <summary>Greets the player in his new championship, with his car, and leads home after a few seconds.</summary>
public class LeagueIntroScreen : UIScreen
{
    public float secondsTilClose = 5;
    public UIChampionship championship;
    public Node careerObject, endGameObject;
    public UICar car;
    public Button onButton;
    private double mEndTime;
    private bool mUpdate;

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        navBarSettings = new() { showTopBar = false };
        championship = page.Ui.Node.Add<UIChampionship>();
        page.Ui.Put<ResultSky>("Rays", out _).Fill();
        page.Ui.Add(out car).Fill(120, 320, 120, 80);
        page.Ui.Column(words =>
        {
            words.Text(out _, Texts.WelcomeTo, Cut.Large, Ink.Bone, Align.Centre);
            words.Text(out championship.championshipName, "", Cut.Board, align: Align.Centre);
            words.Space(12);
            words.Row(place =>
            {
                place.Put("Class", out championship.classBackground).Size(72, 52);
                place.Heading(out championship.carCategory);
            }, 16, Align.Centre).Tall(56).As(out careerObject);
            words.Row(rank =>
            {
                rank.Icon("crown", 30, Ink.Amber);
                rank.Heading(out championship.rankName);
            }, 16, Align.Centre).Tall(56).As(out endGameObject);
        }, 0).Along(240, 72, 40, 40);
        page.Main(out onButton, Texts.Continue);
    });

    public override void OnStart()
    {
        base.OnStart();
        onButton.Clicked.Add(GoHome);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (!Game.IsActiveAndComplete()) return;
        dontAddToBackStack = true;
        AudioManager.instance.rewardingJingle.Play();
        championship.Setup(Game.instance.player.playerChampionshipData.currentChampionship);
        var ranked = Game.instance.playerRank.IsInEndGame();
        careerObject.SetActive(!ranked);
        endGameObject.SetActive(ranked);
        (mUpdate, mEndTime) = (true, Clock.Time + secondsTilClose);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (mUpdate && Clock.Time >= mEndTime) GoHome();
    }

    private void GoHome()
    {
        if (!mUpdate) return;
        mUpdate = false;
        UIManager.instance.ClearBackStack();
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
    }
}
