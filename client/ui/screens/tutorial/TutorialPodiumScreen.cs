using Career;

/// <summary>
/// Shows the podium after the first race of the tutorial: the first three cars, and a picture of the player's driver,
/// who is third. After any other race, the page would show the winner, but the game only opens it after the first one.
/// </summary>
public class TutorialPodiumScreen : UIScreen
{
    private const int PodiumPlaceCount = 3;

    public UIRacePodiumDriverEntry winnerPodiumEntry, thirdPlacePodiumEntry;
    public PodiumCars podiumImage;
    private ResultBackground _background = null!;

    private static bool IsFirstRace =>
        Game.instance.tutorialManager.sessionTutorialId == TutorialManager.TUTORIAL_INTRO;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Put("Rays", out _background).Fill();
        _background.HasConfetti = true;
        page.Ui.Box(stage =>
        {
            stage.Add(out winnerPodiumEntry).Fill(4, 0, 4, 0);
            stage.Add(out thirdPlacePodiumEntry).Fill(4, 0, 4, 0);
            winnerPodiumEntry.SetStepHeight(230);
            thirdPlacePodiumEntry.SetStepHeight(176);
        }, "Step").BottomLeft(96, 72, 251, 560);
        page.Ui.Add(out podiumImage).AlongBottom(330, 72, 400, 24);
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        var carRenderManager = CarRenderManager.instance;
        var results = Game.instance.sessionManager.eventResultsManager;
        results.ClearResults();
        results.SetResults(Game.instance.sessionManager.standings);
        var first = results.driverResults.Take(PodiumPlaceCount).ToArray();
        carRenderManager.Enable();
        SetupCards(first);
        podiumImage.RenderPodium(first, GetPodiumLivery);
        Clock.Scale = 1;
        Game.instance.vehicleManager.HideVehicles();
        AudioManager.instance.applause.Play();
    }

    /// <summary>
    /// Shows one driver on the podium: the winner or, after the first race, the driver in
    /// third place. This is the player's driver, because the first race follows a script.
    /// </summary>
    private void SetupCards(RaceResultDriverEntry[] first)
    {
        winnerPodiumEntry.SetActive(!IsFirstRace);
        thirdPlacePodiumEntry.SetActive(IsFirstRace);
        var (entry, place) = IsFirstRace ? (thirdPlacePodiumEntry, PodiumPlaceCount) : (winnerPodiumEntry, 1);
        if (first.Length < place) return;
        first[place - 1].racePosition = place;
        entry.Setup(first[place - 1]);
        entry.states.SetActive(true);
        _background.Team = TeamBadgesAndColours.LogoOf(first[place - 1].teamFrontend);
    }

    private static LiveryPropertiesEntry? GetPodiumLivery(RaceResultDriverEntry result)
    {
        var livery = result.teamFrontend.GetLiveryData();
        if (livery is { isTexturesLoaded: false }) CarRenderManager.instance.LoadLiveryTextures(livery);
        return livery;
    }

    public override void OnExit()
    {
        base.OnExit();
        CarRenderManager.instance.Disable();
    }

    /// <summary>
    /// Makes the continue button do nothing, because the tutorial step on this page opens the next page.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton() => NavigationButtonEvent.HandledByScreen;
}
