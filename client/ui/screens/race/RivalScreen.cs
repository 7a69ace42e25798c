/// <summary>Introduces the team that the player measures himself with: its card, its drivers and its car.</summary>
public class RivalScreen : UIScreen
{
    public UIPlayerProfileCard rivalWidget;
    public CarPicture rivalCar;
    private UIOpponentDriver[] mDrivers;

    private static Team? Rival => Game.instance.teamManager.GetRivalTeam();

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        navBarSettings = PreRace.Bars(title: false);
        page.Ui.Put("Car", out rivalCar).Fill(240, 300, 24, 60);
        page.Ui.Add(out rivalWidget).At(24, 88, 584, 208);
        page.Ui.Row(people =>
        {
            mDrivers = people.Many<UIOpponentDriver>(Team.CAR_COUNT);
            foreach (var driver in mDrivers) new Placed(driver.Node).Grow();
        }, 16).Along(208, 88, 624, 24);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        continueButtonActive = false;
        if (Rival is { } rival)
        {
            rivalWidget.Setup(CosmeticLooks.CardOf(rival));
            rivalCar.Show(rival, 1);
            for (var i = 0; i < mDrivers.Length; i++) mDrivers[i].Setup(rival, rival.GetCar(i).driver);
        }
        CarRenderManager.instance.Enable();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Rival_Reveal);
    }

    public override void OnExit()
    {
        CarRenderManager.instance.Disable();
        base.OnExit();
    }

    public override NavigationButtonEvent OnContinueButton() => NavigationButtonEvent.HandledByScreen;
}
