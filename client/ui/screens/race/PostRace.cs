/// <summary>Settings and navigation that all pages after a race share.</summary>
public static class PostRace
{
    public static NavigationBarSettings GetNavigationBarSettings(bool title = false) => new()
    {
        topBar = UINavigationBars.TopBar.PostRace, showRaceInfo = true, showTitle = title, showBackground = false,
        showBackButton = false, showHomeButton = false, showCalendarButton = false, showStoreButton = false,
        showMoney = false, showTokens = false, showRaceCountdown = false, defaultContinueButtonLabel = Texts.Continue,
    };

    /// <summary>The lowest place that is still celebrated.</summary>
    public const int LowestCelebratedPlace = 5;

    /// <summary>Whether the race counts for the career; a quick race doesn't.</summary>
    public static bool IsCareerRace => Game.instance.localSimManager.quickRace == null;

    public static bool CanContinue => UIManager.instance is { isChangingScreen: false, canChangeScreen: true }
        && (!App.IsActive() || App.instance.stateManager.currentState is not LoadingAssetsState);

    /// <summary>
    /// Whether the table of results is shown after the rewards. It isn't shown in the menus, because the race is no
    /// longer loaded there, nor in the tutorial, because the player already knows his result.
    /// </summary>
    public static bool HasResultsTable => Game.instance.stateManager.currentState is { } state && !state.IsFrontend()
        && !Game.instance.tutorialManager.tutorialFirstCoreLoop;

    /// <summary>
    /// Opens the given page. If it is null, all rewards have been shown. The table of results then follows or, if there
    /// is none, the home screen.
    /// </summary>
    public static void ShowNextPage(UIScreenType? next)
    {
        if (next is { } page)
            ChangeScreen(page);
        else if (Game.instance.stateManager.currentState is not { } state || state.IsFrontend())
        {
            PostRaceRewards.ProcessRewards();
            UIManager.instance.ChangeScreenFull(UIScreenType.HomeScreen, UIManager.ScreenTransition.FadeFrom, .75f,
                inDeferredCheck: true);
        }
        else if (!HasResultsTable)
        {
            PostRaceRewards.ProcessRewards();
            MultiplayerManager.GoToFrontend();
        }
        else
            ChangeScreen(UIScreenType.PostRaceSessionScreen);
    }

    public static void ChangeScreen(UIScreenType screen) =>
        UIManager.instance.ChangeScreenFull(screen, UIManager.ScreenTransition.Fade, 1.5f, inDeferredCheck: true);
}
