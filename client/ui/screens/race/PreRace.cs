/// <summary>Settings that all pages before a race share.</summary>
public static class PreRace
{
    /// <summary>
    /// Builds a new object on each call. The race info stays on, and a page chooses only the timer,
    /// off by default, and the title, on by default.
    /// </summary>
    public static NavigationBarSettings GetNavigationBarSettings(bool timer = false, bool title = true) => new()
    {
        topBar = UINavigationBars.TopBar.PreRace, showRaceInfo = true, showTimer = timer, showTitle = title,
        showBackButton = false, showContinueButton = false, showHomeButton = false, showCalendarButton = false,
        showStoreButton = false, showMoney = false, showTokens = false, showRaceCountdown = false,
    };
}
