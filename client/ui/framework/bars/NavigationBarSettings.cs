/// <summary>
/// What the navigation bars show on a screen. Each screen has its own settings, which begin with the defaults below.
/// </summary>
public sealed class NavigationBarSettings
{
    public bool showMenu, showTopBar = true;
    public UINavigationBars.TopBar topBar;
    public bool showBackground = true, showButtonGridBackground, showDebugButton = true, showStoreButton = true;
    public bool showCosmeticStoreButton, showSettingsButton;
    public bool showRaceCountdown = true;
    public bool showPurchaseDisabledWarning, showPlayersOnline, showSeriesInfo, showAssistantButton, showNewsButton;
    public bool showBackButton = true, showContinueButton = true, showHomeButton = true, showCalendarButton = true;
    public bool showRankChevrons, showRaceButton, showRaceButtonWithCost;
    public string defaultContinueButtonLabel = Texts.Confirm;
    public bool showMoney = true, showTokens = true;
    public bool showTournamentToken,
        showTournamentStandings,
        showInstantResearchToken,
        showStaff,
        showMaterials,
        showBuildPoints,
        financeStoreButtonsEnabled;
    public bool showVIP, showSessionData, showDataCenterButton, showTeamOrdersButton;
    public bool optionsMenuEnabled = true, financeWidgetsInteractable = true;
    public bool showBottomBar;
    public bool showUpgrade = true;
    public bool showImprovedPartEffect, showRaceInfo, showWeatherButton, showTimer;
    public bool showChatWidget = true;
    public bool showTutorialHeader;
    public string? tutorialHeaderString;

    /// <summary>Whether the top bar shows the screen's title. False if the page has a heading of its own.</summary>
    public bool showTitle = true;
}
