/// <summary>Introduces the team that the player measures himself with: its card, its drivers and its car.</summary>
public class RivalScreen : UIScreen
{
    public UIPlayerProfileCard rivalWidget;
    public CarPicture rivalCar;
    private UIRivalDriver[] mDrivers;

    private static Team? Rival => Game.instance.teamManager.GetRivalTeam();

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        navBarSettings = PreRace.Bars(title: false);
        page.Ui.Put("Car", out rivalCar).Fill(240, 300, 24, 60);
        page.Ui.Add(out rivalWidget).At(24, 88, 584, 208);
        page.Ui.Row(people =>
        {
            mDrivers = people.Many<UIRivalDriver>(Team.CAR_COUNT);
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
            for (var i = 0; i < mDrivers.Length; i++) mDrivers[i].Setup(rival, i);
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

/// <summary>One of his drivers, and how good he is.</summary>
public class UIRivalDriver : UIElement
{
    public HeadPicture portrait;
    public Label lastName, rating;
    public Flag flag;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 208;
        ui.Node.Add<SurfaceLook>();
        ui.Put("Head", out portrait).Fill(0, 0, 0, 52);
        portrait.Corner = Theme.PanelCorner;
        ui.Flag(out flag, 22).Foot(16, 18, 22, 15.4f);
        ui.Heading(out lastName).AlongFoot(26, 13, 48, 64).Shrinks(15);
        ui.Text(out rating, "", Cut.NameL, align: Align.End).FootRight(16, 13, 48, 26);
        lastName.Plain = true;
    }

    public void Setup(Team team, int car)
    {
        var driver = team.GetCar(car).driver;
        portrait.Show(team, driver);
        if (driver == null) return;
        flag.SetNationality(DriverFaces.Of(driver).Country);
        (lastName.Text, rating.Text) = (driver.lastName, $"{driver.GetOverallStat()}");
    }
}
