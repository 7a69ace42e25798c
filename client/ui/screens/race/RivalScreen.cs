/// <summary>
/// Introduces the player's rival: the team's card, drivers and car. Opens from the starting grid, and leads back there.
/// </summary>
public class RivalScreen : UIScreen
{
    public UIPlayerProfileCard rivalWidget;
    public CarPicture rivalCar;
    public Button backButton;
    private UIOpponentDriver[] mDrivers;

    /// <summary>Opens the page, unless the starting grid is already closing because the race begins.</summary>
    public static void Open()
    {
        if (UIManager.instance is { canChangeScreen: true, isChangingScreen: false } ui)
            ui.Show(UIScenes.BuildScreenByClassName(nameof(RivalScreen)));
    }

    /// <summary>
    /// Looked up anew on each read, and may be null. OnEnter therefore reads it once and keeps the
    /// result in a local variable, so that the card, the car and the drivers come from the same
    /// team.
    /// </summary>
    private static Team? Rival => Game.instance.teamManager.GetRivalTeam();

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = PreRace.GetNavigationBarSettings(title: false);
        page.Ui.Put("Car", out rivalCar).Fill(240, 300, 24, 60);
        page.Ui.Add(out rivalWidget).At(24, 88, 584, 208);
        page.Ui.Row(driversRow =>
        {
            mDrivers = driversRow.AddMany<UIOpponentDriver>(Team.CAR_COUNT);
            foreach (var driver in mDrivers) new PlacedElement(driver.Node).Grow();
        }, 16).AlongTop(208, 88, 624, 24);
        page.Second(out backButton, Texts.Back);
        backButton.Clicked.Add(GoBack);
    });

    private static void GoBack() => UIManager.instance.ChangeScreen(UIScreenType.GridScreen);

    public override bool TryHandleBackKey()
    {
        GoBack();
        return true;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        // Without a rival, the widgets stay as Layout left them, but the page still opens and the
        // player can go back.
        if (Rival is { } rival)
        {
            rivalWidget.Setup(CosmeticLooks.GetTeamProfileCard(rival));
            rivalCar.Show(rival, 1);
            // The array was made with Team.CAR_COUNT entries, so each index here is also the index
            // of one of the rival's cars.
            for (var i = 0; i < mDrivers.Length; i++) mDrivers[i].Setup(rival, rival.GetCar(i).driver);
        }
        // Must be paired with the Disable call in OnExit, which runs however the page is left.
        CarRenderManager.instance.Enable();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Rival_Reveal);
    }

    public override void OnExit()
    {
        CarRenderManager.instance.Disable();
        base.OnExit();
        // The page is thrown away on leaving. Open builds a new one by class name, so nothing kept
        // in these fields lasts until the next visit.
        Node.Destroy();
    }

    public override NavigationButtonEvent OnContinueButton() => NavigationButtonEvent.HandledByScreen;
}
