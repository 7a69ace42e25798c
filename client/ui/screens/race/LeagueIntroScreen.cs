/// <summary>
/// Welcomes the player and his car to the new championship, and returns to the home screen after a few seconds.
/// </summary>
public class LeagueIntroScreen : UIScreen
{
    /// <summary>
    /// OnEnter adds this to the current time to get mEndTime, so a new value only counts from the
    /// next entry.
    /// </summary>
    public float secondsTilClose = 5;
    public UIChampionship championship;
    public Node careerObject, rankRow;
    public UICar car;
    public Icon classMedal;
    public Button continueButton;
    private double mEndTime;
    /// <summary>
    /// mUpdate is true from the end of OnEnter until the screen is left, and both the timer and the
    /// button depend on it. mIsCarIn3D is decided once in OnStart, so that OnEnter and OnExit take
    /// the same branch.
    /// </summary>
    private bool mUpdate, mIsCarIn3D;
    private Node mBackground = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        championship = page.Ui.Node.Add<UIChampionship>();
        page.Ui.Put<ResultBackground>("Rays", out _).Fill().GetNode(out mBackground);
        page.Ui.Put<Graphic>("Shade", out var darkeningOverlay).AlongTop(340);
        // The shade is only decoration and covers the top 340 units, so it must let touches
        // through.
        darkeningOverlay.CatchesTouches = false;
        darkeningOverlay.Painter = static (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.DarkestNavy.Alpha(.82f), Theme.DarkestNavy.Alpha(0)));
        page.Ui.Add(out car).Fill(120, 320, 120, 80);
        page.Ui.Column(texts =>
        {
            texts.Row(logoRow => logoRow.ChampionshipLogo(out championship.championshipLogo).Size(112, 112), 0,
                Align.Centre).Height(112);
            texts.Text(out _, Texts.WelcomeTo, TextStyles.Large, TextColour.Bone, Align.Centre);
            texts.Text(out championship.championshipName, "", TextStyles.HugeName, alignment: Align.Centre);
            texts.Space(12);
            texts.Row(place =>
            {
                place.Put("Class", out championship.classBackground).Size(72, 52);
                place.Icon(out classMedal, "medal", 44);
                place.Heading(out championship.carCategory);
            }, 16, Align.Centre).Height(56).GetNode(out careerObject);
            texts.Row(rank =>
            {
                rank.Add(out championship.endGameWidget).Size(420, 48);
            }, 16, Align.Centre).Height(56).GetNode(out rankRow);
        }, 0).AlongTop(352, 24, 40, 40);
        page.MainButton(out continueButton, Texts.Continue);
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(GoToHomeScreen);

        // Shows the car in 3D if this machine can, otherwise an image of it.
        mIsCarIn3D = CarShowcase.IsLive;
        // The 3D scene takes the place of both the car's image and the rays, so these two are
        // hidden together below.
        if (mIsCarIn3D) backgroundType = UIBackground.Type.Scene;
        car.SetActive(!mIsCarIn3D);
        mBackground.SetActive(!mIsCarIn3D);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Everything below reads the player's data. Without a complete game the timer isn't
        // started either, because mUpdate isn't set.
        if (!Game.IsActiveAndComplete()) return;
        dontAddToBackStack = true;
        if (mIsCarIn3D && CarRenderManager.instance is { carDisplay: { } carDisplay } carRenderManager)
        {
            carRenderManager.ShowPlayersCar();
            // The shift belongs to the display's camera, not to this screen, so OnExit has to set
            // it back.
            carDisplay.camera.Shift = new(0, -.22f);
        }
        if (!mIsCarIn3D) car.carImage.Show(Game.instance.player.team, car.carImage.Number);
        AudioManager.instance.rewardingJingle.Play();
        var currentChampionship = Game.instance.player.playerChampionshipData.currentChampionship;
        championship.Setup(currentChampionship);
        if (currentChampionship != null) classMedal.Color = MedalPalette.Colour(currentChampionship.Class);
        // One of the two rows is shown: the rank in the top tier, otherwise the class and the
        // category of the car.
        var isInTopTier = Game.instance.playerRank.IsInEndGame();
        careerObject.SetActive(!isInTopTier);
        rankRow.SetActive(isInTopTier);
        mUpdate = true;
        // If the screen is entered at 100 s, for example, it closes in the first update at or
        // after 105 s.
        mEndTime = Clock.Time + secondsTilClose;
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (mUpdate && Clock.Time >= mEndTime) GoToHomeScreen();
    }

    public override void OnExit()
    {
        if (mIsCarIn3D && CarRenderManager.instance is { carDisplay: { } carDisplay } carRenderManager)
        {
            carDisplay.camera.Shift = default;
            carRenderManager.Disable();
        }
        base.OnExit();
    }

    private void GoToHomeScreen()
    {
        // A click and the timer can both ask to leave, and the button can be clicked twice. Only
        // the first call after OnEnter changes the screen.
        if (!mUpdate) return;
        mUpdate = false;
        // Cleared before the change, so that the back button on the home screen doesn't lead to
        // the screens before it.
        UIManager.instance.ClearBackStack();
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
    }
}
