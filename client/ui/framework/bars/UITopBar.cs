/*
 * Builds the bar at the top of a page and switches its parts on and off for each screen. Layout
 * creates the nodes and fills the fields; OnStart then connects the buttons, and has to run before
 * Setup. Setup applies a screen's NavigationBarSettings through Show and then works out whether
 * the back button can be used. While a race is awaited, OnFrame keeps the countdown text current.
 * Clicks on continue and back go to the open dialog box or to the screens, depending on the flag
 * given to OnStart. Subclasses extend the layout methods and Setup with parts of their own.
 */
using Career;

/// <summary>
/// The top bar: back button and title at the left, wallet and shortcuts at
/// the right. The button to continue is at the lower right of the page.
/// </summary>
public class UITopBar : UIBarBase
{
    public enum EContinueButtonState { Continue, Race, EndSeason, Dilemma, Home }

    /// <summary>
    /// Holds everything that Layout builds, including the error banner and the continue buttons at
    /// the foot of the page, so hiding this node hides those too.
    /// </summary>
    public Node topLevelObject;
    public Label titleText, continueButtonText;
    public Button continueButton,
        backButton,
        homeButton,
        calendarButton,
        raceButton,
        raceButtonWithCost,
        lobbyCancelButton,
        debugButton,
        newsButton;
    public UIAssistant assistantButton;
    public Node cameraToggle,
        replayKitButton,
        cosmeticstoreButtonObject,
        settingsButton,
        vipButton,
        replayKit,
        backgroundObject,
        buttonGridBackgroundObject;
    public Node rankChevrons,
        seriesInfo,
        tutorialHeader,
        playersOnlineObject,
        dataCenterObject,
        teamOrdersObject,
        chatWidget;
    public Node moneyObject,
        tokensObject,
        tournamentTokensObject,
        instantResearchTokensObject,
        staffObject,
        materialsObject,
        buildPointsObject,
        tournamentStandingsButton,
        menuButton;

    /// <summary>
    /// The boxes with the player's balances, indexed by <see cref="CurrencyType"/>; null for event currency.
    /// </summary>
    [IntentionallyNull("Event currency has no place in the bar.")]
    public UINavBarFinanceWidget?[] financeWidgets;
    public UINavBarStaffWidget staffWidget;
    public UINavBarResearchPointsWidget researchPointsWiget;
    public Label tutorialHeaderText, numPlayersOnline, progressErrorText, raceCountdown;
    /// <summary>
    /// LayoutRightSide sets this to an empty array, so SetSessionDataObjectsActive has nothing to
    /// switch until other code fills it.
    /// </summary>
    public Node[] driverStrategyObjects;
    public TutorialTransform[] tutorialTransforms;
    public Node progressErrorContainer, raceCountdownObject, raceCountdownReadyObject, raceCountdownNotReadyObject;
    public UITournamentTimer tournamentTimer;

    /// <summary>
    /// If true, clicks on continue, back and add funds go to the open dialog box, and are dropped
    /// when none is open. If false, they go to the screens. The home, calendar and news buttons
    /// ignore it.
    /// </summary>
    private bool mSendMessagesToDialogBoxes;
    /// <summary>
    /// Both components are fetched in OnStart, not in Layout. UpdateBackButtonState uses them
    /// without a null check, so a Setup before OnStart would throw.
    /// </summary>
    private CanvasGroup mBackButtonCanvasGroup = null!;
    private LayoutElement mBackButtonLayoutElement = null!;

    /// <summary>
    /// Builders for the two rows. Layout sets them before it calls LayoutLeftSide and
    /// LayoutRightSide, which get the same builders as arguments.
    /// </summary>
    protected UIBuilder Left = null!, Right = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Box(bar =>
        {
            bar.Put<Graphic>("Shade", out var backgroundGradient).AlongTop(104).GetNode(out backgroundObject);
            // The shade is only decoration behind the bar, so touches have to pass through it to
            // whatever lies below.
            backgroundGradient.CatchesTouches = false;
            // Both ends use the same colour and only the opacity falls, from 55% at the top to 0,
            // so the bar fades into the page without a visible edge.
            backgroundGradient.Painter = (canvas, rect) => canvas.Fill(rect,
                ShapeUtility.Down(rect, Theme.SkyColours[0].Alpha(.55f), Theme.SkyColours[0].Alpha(0)));
            // The row's callback only stores a builder. The contents are added further down, once
            // both rows exist, so that subclasses can fill them through the virtual methods.
            bar.Row(row => Left = new(row.Node), Theme.WideGap, name: "Left").At(24, 16, 700, 48);
            bar.Row(row => Right = new(row.Node), Theme.Gap, Align.End, name: "Right").Right(24, 20, 760, 40);
            LayoutLeftSide(Left);
            LayoutRightSide(Right);
            LayoutContinueButtons(bar);
            bar.Column(banner =>
                {
                    banner.Row(row =>
                    {
                        row.Icon("warning", 20, TextColour.Bad);
                        row.TextLine(out progressErrorText, "", TextColour.Bone).Grow();
                    });
                }).Pad(16, 10, 16, 10).FitToContent().BottomRight(24, 88, 420, 44).On(Surface.Panel).Hidden()
                .GetNode(out progressErrorContainer);
        }).GetNode(out topLevelObject);
        // Has to come last, because the search finds only the nodes that exist by now. A
        // TutorialTransform added later would get no calls from Setup.
        tutorialTransforms = [.. ui.Node.GetAllBelow<TutorialTransform>()];
    }

    /// <summary>
    /// Fills the left row in the order in which elements are added. An override that calls the base
    /// method first puts its own elements after the title and the headers.
    /// </summary>
    protected virtual void LayoutLeftSide(UIBuilder row)
    {
        // The canvas group lets UpdateBackButtonState make the button transparent and untouchable
        // without deactivating it.
        row.IconButton(out backButton, "back").With<CanvasGroup>();
        row.Title(out titleText);
        row.Row(careerProgressRow => careerProgressRow.Tag(out _, "")).Hidden().GetNode(out seriesInfo);
        row.Row(careerProgressRow => careerProgressRow.Icon("medal", 24, TextColour.Soft)).Hidden()
            .GetNode(out rankChevrons);
        row.Heading(out tutorialHeaderText).Hidden().GetNode(out tutorialHeader);
    }

    /// <summary>
    /// Fills the right row. The order of the calls is the order on screen, so an override chooses
    /// the place of its own elements by adding them before or after the base call.
    /// </summary>
    protected virtual void LayoutRightSide(UIBuilder row)
    {
        row.Add(out assistantButton);
        // The count is taken out of the row's layout and placed 43 down in a row that is 40 high.
        // It therefore sits just below the buttons and does not shift them when it appears.
        row.Row(onlinePlayersRow =>
        {
            onlinePlayersRow.Icon("friends", 18, TextColour.Good);
            onlinePlayersRow.Text(out numPlayersOnline, "", TextStyles.NameSmall, TextColour.Soft);
        }, alignment: Align.End).IgnoreLayout().Right(0, 43, 120, 20).Hidden().GetNode(out playersOnlineObject);
        // Two nested rows keep two kinds of visibility apart. This class shows and hides only the
        // inner one, raceCountdownObject, while the outer one is handed to the tournament timer,
        // so neither overwrites the state set by the other.
        row.Row(countdownBox => countdownBox.Row(count =>
            {
                count.Row(flagIconRow => flagIconRow.Icon("flag", 18, TextColour.Good)).Hidden()
                    .GetNode(out raceCountdownReadyObject);
                count.Row(clockIconRow => clockIconRow.Icon("clock", 18, TextColour.Soft))
                    .GetNode(out raceCountdownNotReadyObject);
                count.Text(out raceCountdown, "", TextStyles.SlantedNameMedium);
            }).Pad(12, 0, 12, 0).Height(40).On(Surface.SunkenArea).Hidden().GetNode(out raceCountdownObject))
            .GetNode(out var countdownBox);
        row.Add(out tournamentTimer);
        tournamentTimer.hideOnShowObjects = [countdownBox];

        // Has to exist before the first AddWalletBox call, which stores its widget here. Only the
        // four currencies added below get an entry; the others stay null, which callers of
        // GetFinanceWidget must expect.
        financeWidgets = new UINavBarFinanceWidget?[(int)CurrencyType.Count];
        moneyObject = AddWalletBox(row, CurrencyType.Money, "cash");
        tokensObject = AddWalletBox(row, CurrencyType.Tokens, "token");
        tournamentTokensObject = AddWalletBox(row, CurrencyType.TournamentTokens, "tournament");
        instantResearchTokensObject = AddWalletBox(row, CurrencyType.InstantResearchTokens, "instant");
        row.Add(out staffWidget).GetNode(out staffObject);
        row.Add(out researchPointsWiget).GetNode(out buildPointsObject);
        row.Add<UINavBarMaterials>(out _).GetNode(out materialsObject);

        AddShortcut(row, "crown", out vipButton,
            static () => StoreScreen.OpenWithSegment(StoreScreen.StoreSegment.Vip));
        // The target screen is given as text. Taking it from the enum with nameof makes the
        // compiler catch a renamed or removed screen.
        AddShortcut(row, "paint", out cosmeticstoreButtonObject)
            .With<UIOpenScreenButton>(open => open.goToScreen = nameof(UIScreenType.LiveryStoreScreen));
        AddShortcut(row, "podium", out tournamentStandingsButton)
            .With<UIOpenScreenButton>(open => open.goToScreen = nameof(UIScreenType.MastersLeaderboardScreen));
        row.Button(out lobbyCancelButton, Texts.LeaveLobby, kind: ButtonKind.Outlined).Height(40).Hidden();
        row.IconButton(out newsButton, "news", 40);
        AddShortcut(row, "settings", out settingsButton)
            .With<UIOpenScreenButton>(open => open.goToScreen = nameof(UIScreenType.PreferencesScreen));
        row.IconButton(out calendarButton, "trophy", 40);
        AddShortcut(row, "swap", out teamOrdersObject);
        AddShortcut(row, "camera", out cameraToggle);
        AddShortcut(row, "speed", out dataCenterObject);
        AddShortcut(row, "chat", out chatWidget);
        AddShortcut(row, "play", out replayKitButton);
        AddShortcut(row, "menu", out menuButton).With<UINavBarMenuButton>();
        // The home button is added last, so that it is in the corner of every page.
        row.IconButton(out homeButton, "home", 40);
        // Empty nodes of no size, outside the layout. They take up no room, but give Show
        // something to switch, so that it needs no null checks.
        row.Box().Size(0, 0).IgnoreLayout().GetNode(out replayKit);
        row.Box().Size(0, 0).IgnoreLayout().GetNode(out buttonGridBackgroundObject);
        row.IconButton(out debugButton, "help", 40).Hidden();
        driverStrategyObjects = [];
    }

    /// <summary>
    /// Adds an icon button that stays hidden until Show activates its node. The element is returned
    /// so that the caller can attach further components, such as one that opens a screen. A press
    /// handler is registered as permanent, unlike the handlers that OnStart adds.
    /// </summary>
    private static PlacedElement AddShortcut(UIBuilder row, string icon, out Node node, Action? press = null)
    {
        var element = row.IconButton(out var button, icon, 40).Hidden().GetNode(out node);
        if (press != null) button.Clicked.AddPermanent(press);
        return element;
    }

    /// <summary>
    /// Creates the box for one currency and files its widget under the currency's number, where
    /// GetFinanceWidget looks it up. The number must be below CurrencyType.Count, which is the
    /// length of the array.
    /// </summary>
    private Node AddWalletBox(UIBuilder row, CurrencyType currency, string icon)
    {
        var element = row.Add<UINavBarFinanceWidget>(out var widget);
        widget.Setup(currency, icon);
        financeWidgets[(int)currency] = widget;
        return element.Node;
    }

    /// <summary>
    /// Puts the three main buttons in one row at the lower right. Only the continue button starts
    /// visible; Show then switches each by its own setting.
    /// </summary>
    protected virtual void LayoutContinueButtons(UIBuilder bar)
    {
        bar.Row(footer =>
        {
            footer.Pay(out raceButtonWithCost, "", true).MinSize(260).Hidden();
            footer.MainButton(out raceButton, "").MinSize(220).Hidden();
            footer.MainButton(out continueButton, "").MinSize(220).GetLabel(out continueButtonText);
        }, 24, Align.End, name: "Foot").BottomRight(24, 16, 700, 56);
        // These buttons belong to the bar but stand at the foot of the page, so keyboard focus
        // should reach them after the other elements.
        raceButtonWithCost.IsLastInTabOrder = raceButton.IsLastInTabOrder = continueButton.IsLastInTabOrder = true;
    }

    // ---- Life cycle ----

    public void OnStart(bool shouldSendClicksToDialogs)
    {
        mSendMessagesToDialogBoxes = shouldSendClicksToDialogs;
        continueButton.Clicked.Add(OnContinueButton);
        backButton.Clicked.Add(OnBackButton);
        homeButton.Clicked.Add(OnHomeButton);
        calendarButton.Clicked.Add(OnCalendarButton);
        newsButton.Clicked.Add(OnNewsButton);
        SetupCanvasCamera();
        HideProgressError();
        // Layout has already added the canvas group, so GetOrAdd returns that one. The layout
        // element is created here if the button has none yet.
        mBackButtonLayoutElement = backButton.Node.GetOrAdd<LayoutElement>();
        mBackButtonCanvasGroup = backButton.Node.GetOrAdd<CanvasGroup>();
    }

    /// <summary>
    /// Detaches the temporary handlers of the continue and back buttons. OnStart has to run again
    /// before the handlers it adds there respond to clicks.
    /// </summary>
    public override void OnUnload()
    {
        base.OnUnload();
        continueButton.Clicked.RemoveTemporaryListeners();
        backButton.Clicked.RemoveTemporaryListeners();
    }

    /// <summary>
    /// Adapts the bar to a screen. If showTopBar is false, the parts and the visibility of the bar
    /// stay as they were, and hiding it is left to SetActive. The tutorial transforms and the back
    /// button are updated in both cases.
    /// </summary>
    public virtual void Setup(NavigationBarSettings settings)
    {
        if (settings.showTopBar) Show(settings);
        foreach (var tutorialTransform in tutorialTransforms) tutorialTransform.OnStart();
        // Has to follow Show, which makes the back button interactable without checking whether
        // there is anything to go back to.
        UpdateBackButtonState();
    }

    /// <summary>
    /// Switches each part by its setting, some under further conditions. Without an active game,
    /// game is null: the comparisons with true then fail, so the VIP button and the research tokens
    /// are hidden, and so is the staff box.
    /// </summary>
    private void Show(NavigationBarSettings settings)
    {
        var game = Game.IsActive() ? Game.instance : null;
        // True outside the tutorial's ring-fence mode, and also without a game, because null !=
        // true holds. It gates the calendar, cosmetics, settings, assistant and news buttons; the
        // home button does not depend on it.
        var free = game?.tutorialManager.isRingFenceMode != true;
        topLevelObject.SetActive(true);
        debugButton.SetActive(false);
        menuButton.SetActive(settings.showMenu);
        titleText.SetActive(settings.showTitle);
        titleText.SetLocalisedText(UIManager.instance.currentScreen?.screenName ?? "",
            UIManager.instance.currentScreen?.personInScreenTitle);
        backgroundObject.SetActive(settings.showBackground);
        buttonGridBackgroundObject.SetActive(settings.showButtonGridBackground);
        dataCenterObject.SetActive(settings.showDataCenterButton);
        teamOrdersObject.SetActive(settings.showTeamOrdersButton && Race != null);
        cameraToggle.SetActive(settings.showTeamOrdersButton);
        replayKitButton.SetActive(false);
        backButton.SetActive(settings.showBackButton);
        continueButton.SetActive(settings.showContinueButton);
        homeButton.SetActive(settings.showHomeButton);
        calendarButton.SetActive(settings.showCalendarButton && free);
        cosmeticstoreButtonObject.SetActive(settings.showCosmeticStoreButton && free);
        settingsButton.SetActive(settings.showSettingsButton && free);
        assistantButton.SetActive(settings.showAssistantButton && free);
        newsButton.SetActive(settings.showNewsButton && free);
        rankChevrons.SetActive(settings.showRankChevrons);
        raceButton.SetActive(settings.showRaceButton);
        raceButtonWithCost.SetActive(settings.showRaceButtonWithCost);
        chatWidget.SetActive(false);
        replayKit.SetActive(true);
        moneyObject.SetActive(settings.showMoney);
        tokensObject.SetActive(settings.showTokens);
        tournamentTokensObject.SetActive(settings.showTournamentToken);
        tournamentStandingsButton.SetActive(settings.showTournamentStandings);
        instantResearchTokensObject.SetActive(settings.showInstantResearchToken
            && game?.playerRank.IsInEndGame() == true);
        staffObject.SetActive(settings.showStaff && game != null && Headquarters.IsOpen);
        materialsObject.SetActive(settings.showMaterials);
        buildPointsObject.SetActive(settings.showBuildPoints);
        vipButton.SetActive(settings.showVIP && game?.vipManager.HasVIPToCollect() == true);
        seriesInfo.SetActive(settings.showSeriesInfo);
        tutorialHeader.SetActive(settings.showTutorialHeader);
        if (settings.showTutorialHeader) tutorialHeaderText.SetLocalisedText(settings.tutorialHeaderString ?? "");
        // An earlier screen may have disabled these buttons, so each screen starts with them
        // enabled. For the back button this is provisional, since Setup calls
        // UpdateBackButtonState afterwards.
        SetBackInteractable(true);
        SetContinueInteractable(true);
        SetHomeInteractable(true);
        SetCalendarInteractable(true);
        SetSessionDataObjectsActive(settings.showSessionData);
        SetContinueButtonTextLocalise(settings.defaultContinueButtonLabel);
        // Only the box is switched here. Its text is written by OnFrame, which depends on the same
        // IsNextRaceAwaited.
        raceCountdownObject.SetActive(settings.showRaceCountdown && ShouldShowCountdown
            && IsNextRaceAwaited);
        // Small numbers are not shown: 200 players keep the count hidden, 201 show it. Without a
        // game the number is 0, so it is hidden too.
        var onlinePlayerCount = game?.titleDataManager.numberOfOnlinePlayers ?? 0;
        playersOnlineObject.SetActive(settings.showPlayersOnline && onlinePlayerCount > 200);
        if (playersOnlineObject.IsSelfActive) GameUtility.SetOptionalTextIntValue(numPlayersOnline, onlinePlayerCount);
    }

    /// <summary>Shows the back button. If there is nothing to go back to, it is hidden and takes up no room.</summary>
    private void UpdateBackButtonState()
    {
        foreach (var tutorialTransform in tutorialTransforms) tutorialTransform.OnLateUpdate();
        var manager = UIManager.instance;
        // Going back needs a target, either an entry on the stack or a special action, and a
        // screen that allows core navigation. With two entries on the stack but showCoreNavigation
        // false, the result is false; the same holds when there is no current screen.
        var canGoBack = (manager.backStackLength > 0 || manager.hasBackStackAction)
            && manager.currentScreen is { showCoreNavigation: true };
        backButton.Interactable = canGoBack;
        // The active flag is left alone, because showBackButton and SetBackActive control it. The
        // button is hidden by other means: it leaves the layout, becomes transparent and stops
        // catching touches.
        mBackButtonLayoutElement.ShouldIgnoreLayout = !canGoBack;
        mBackButtonCanvasGroup.Alpha = canGoBack ? 1 : 0;
        mBackButtonCanvasGroup.Interactable = mBackButtonCanvasGroup.CatchesTouches = canGoBack;
    }

    /// <summary>
    /// The check also protects UpdateCountdown, which reads Game.instance and must not run without
    /// an active game.
    /// </summary>
    protected override void OnFrame()
    {
        if (IsNextRaceAwaited) UpdateCountdown();
    }

    /// <summary>
    /// True while the player is in the queue or the race notification is active. Game.IsActive is
    /// tested first, so the instance is not touched without a game, and a missing queue manager
    /// gives false.
    /// </summary>
    private static bool IsNextRaceAwaited => Game.IsActive()
        && Game.instance.raceQueueManager is { isInQueue: true } or { isNotifyActive: true };

    /// <summary>The current race, before and after it; null if there is none.</summary>
    protected static RaceEventDetails? Race =>
        Game.IsActive() && Game.instance.sessionManager.mEventDetails is { circuit: not null } race ? race : null;

    // ---- Buttons ----

    public void OnContinueButton()
    {
        var manager = UIManager.instance;
        // While the screen is changing, a second press could otherwise act on the wrong screen.
        if (manager.isChangingScreen) return;
        if (mSendMessagesToDialogBoxes)
        {
            if (manager.dialogBoxManager.IsDialogOpen()) manager.dialogBoxManager.OnContinueButton();
            return;
        }
        // The screen manager gets the click first, and the state manager only if that did not
        // handle it. The preferences screen takes the state manager's place, and works without a
        // running game as well: offered and isHandled are then both false, so the click goes
        // straight to that screen.
        var offered = Game.IsPlaying;
        var isHandled = offered && manager.OnContinueButton();
        if (manager.currentScreen is { screenType: UIScreenType.PreferencesScreen } preferencesScreen)
        {
            if (!isHandled) preferencesScreen.OnContinueButton();
        }
        else if (offered && !isHandled) Game.instance.stateManager.OnContinueButton();
    }

    public void OnBackButton()
    {
        var manager = UIManager.instance;
        if (!mSendMessagesToDialogBoxes)
            manager.OnBackButton();
        else if (manager.dialogBoxManager.IsDialogOpen()) manager.dialogBoxManager.OnBackButton();
    }

    /// <summary>
    /// Opens the store when the bar serves the screens. In dialog mode the open box decides what
    /// adding funds does.
    /// </summary>
    public void OnAddFundsButton()
    {
        var manager = UIManager.instance;
        if (!mSendMessagesToDialogBoxes)
            manager.ChangeScreen(UIScreenType.StoreScreen);
        else if (manager.dialogBoxManager.IsDialogOpen()) manager.dialogBoxManager.OnAddFundsButton();
    }

    public void OnHomeButton()
    {
        UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
        // Cleared after the change, so that anything the change itself puts on the stacks is gone
        // too and the home page starts with no way back.
        UIManager.instance.ClearNavigationStacks();
    }

    public void OnCalendarButton() => UIManager.instance.ChangeScreen(UIScreenType.SeriesSelectScreen);
    public void OnNewsButton() => Game.instance.newsManager.ShowNews(true);

    /// <summary>
    /// What this and the following setters change lasts only until the next Show, which sets the
    /// visibility and the interactable state of these four buttons again.
    /// </summary>
    public void SetContinueActive(bool on) => continueButton.SetActive(on);
    public void SetContinueInteractable(bool on) => continueButton.Interactable = on;
    public void SetBackActive(bool on) => backButton.SetActive(on);
    public void SetBackInteractable(bool on) => backButton.Interactable = on;
    public void SetHomeActive(bool on) => homeButton.SetActive(on);
    public void SetHomeInteractable(bool on) => homeButton.Interactable = on;
    public void SetCalendarActive(bool on) => calendarButton.SetActive(on);
    public void SetCalendarInteractable(bool on) => calendarButton.Interactable = on;

    public void SetContinueButtonTextLocalise(string inLocalisationID) =>
        continueButtonText.SetLocalisedText(inLocalisationID);

    public void SetContinueButtonTextLocalise(Enum inEnum) =>
        continueButtonText.SetLocalisedText(Localisation.GetEnumLocalisationID(inEnum));

    public void SetSessionDataObjectsActive(bool on) => GameUtility.SetActive(driverStrategyObjects, on);
    /// <summary>
    /// The second argument has no effect.
    /// </summary>
    public void SetActive(bool on, bool _ = true) => topLevelObject.SetActive(on);
    public bool IsActive() => topLevelObject.IsSelfActive;

    /// <summary>
    /// Brings the continue button back to what the current screen asks for, and resets its label.
    /// On the home screen it is hidden whatever the settings say, unless this bar serves dialog
    /// boxes. Nothing changes while no game is being played or no screen is open.
    /// </summary>
    public void UpdateContinueButtonState()
    {
        if (!Game.IsPlaying || UIManager.instance.currentScreen is not { } screen) return;
        if (screen.screenType == UIScreenType.HomeScreen && !mSendMessagesToDialogBoxes)
        {
            SetContinueActive(false);
            return;
        }
        SetContinueActive(screen.navBarSettings.showContinueButton);
        SetContinueButtonState(EContinueButtonState.Continue);
    }

    /// <summary>
    /// Only Continue sets a label: the current screen's default one, or Texts.Confirm if there is
    /// none. For the other states the label stays as it is.
    /// </summary>
    public void SetContinueButtonState(EContinueButtonState state)
    {
        if (state == EContinueButtonState.Continue)
            SetContinueButtonTextLocalise(UIManager.instance.currentScreen?.navBarSettings.defaultContinueButtonLabel
                ?? Texts.Confirm);
    }

    public void MarkContinueButtonForUpdate() { }
    public void ShowCancelButton(bool inShow) { }

    // ---- Wallet ----

    public void SetFinanceWidgetActive(bool on)
    {
        // Covers only money and tokens. The boxes of other currencies are switched one at a time
        // through the overload that takes a currency.
        moneyObject.SetActive(on);
        tokensObject.SetActive(on);
    }

    public void SetFinanceWidgetActive(CurrencyType currency, bool on) => GetFinanceWidget(currency)?.SetActive(on);

    /// <summary>
    /// The cast to uint turns a negative number into a very large one, -1 into 4294967295, so one
    /// comparison rejects both ends of the range. A valid currency without a box also gives null.
    /// </summary>
    public UINavBarFinanceWidget? GetFinanceWidget(CurrencyType currency) =>
        (uint)currency < (uint)financeWidgets.Length ? financeWidgets[(int)currency] : null;

    // ---- Error message and race countdown ----

    public void ShowProgressError(string? message)
    {
        // A null message empties the text, but the banner is shown all the same.
        progressErrorText.Text = message ?? "";
        ShowProgressError();
    }

    /// <summary>
    /// Shows the banner with the text it had last.
    /// </summary>
    public void ShowProgressError() => progressErrorContainer.SetActive(true);
    public void HideProgressError() => progressErrorContainer.SetActive(false);

    public void ShowRaceCountdown() => ShowCountdownAndPlayerReadiness(true);
    public void ShowRaceCountdownNotReady() => ShowCountdownAndPlayerReadiness(false);
    public void HideRaceCountdown() => raceCountdownObject.SetActive(false);

    /// <summary>
    /// False if the screen's settings turn the countdown off, or if the screen has a countdown of
    /// its own. Without a current screen neither pattern matches, so the result is true.
    /// </summary>
    private static bool ShouldShowCountdown =>
        UIManager.instance.currentScreen is not ({ navBarSettings.showRaceCountdown: false } or
            { hasNextRaceCountdown: true });

    private void ShowCountdownAndPlayerReadiness(bool ready)
    {
        // Icon and time are updated even if the box stays hidden, so they are right when Show
        // reveals it later. Exactly one of the flag and the clock is active.
        raceCountdownObject.SetActive(ShouldShowCountdown);
        raceCountdownReadyObject.SetActive(ready);
        raceCountdownNotReadyObject.SetActive(!ready);
        UpdateCountdown();
    }

    /// <summary>
    /// Needs an active game. OnFrame makes sure of that; callers of ShowRaceCountdown and
    /// ShowRaceCountdownNotReady have to do it themselves. Signs are dropped, so five seconds past
    /// the start reads 00:05.
    /// </summary>
    private void UpdateCountdown() => ShowTimeLeft(raceCountdown, Game.instance.raceQueueManager.GetTimeToRace());

    /// <summary>Writes the minutes and seconds that are left, without the hours.</summary>
    internal static void ShowTimeLeft(Label label, TimeSpan left) =>
        label.Text = $"{Math.Abs(left.Minutes):00}:{Math.Abs(left.Seconds):00}";
}
