/*
 * Runs one page in two modes, chosen by mOpeningState: picking strategies for the cars, or picking
 * one to ban. The static Open methods set the car or the mode as part of the screen change.
 * OnEnter then prepares the navigation bar, the vote event and the list, and Refresh shows the
 * nodes of the current mode. A ban choice arrives through SetSelectedStratToBan, and SetDirtyFlag
 * updates the page after a choice. OnContinueButton submits the ban, and leaving the page returns
 * it to strategy selection.
 */
using Career;
using VoteState = GmaManager.VoteState;

/// <summary>
/// Lists all strategies. The player gives one to the selected car, or swaps the strategies of
/// his two cars. In the top tier, he also votes here for the strategy that should be banned.
/// </summary>
public class DriverStrategyOptionsScreen : UIScreenLHSToggleableCarStats
{
    public enum StrategyScreenOpeningState { StrategySelection, BanSelection }

    public StrategyListAdapter osaList;
    public Label[] car1Label, car2Label;
    public Label banVoteCloseCountdownLabel;
    public Node[] onBanSelectionScreenShowObjects, onBanSelectionScreenHideObjects;
    public Button viewEnginesButton;
    public UIDriver driver;
    public Label collected;
    /// <summary>
    /// Null until the player has picked a strategy to ban. The continue button stays disabled in
    /// ban mode for as long as it is null.
    /// </summary>
    private string? mStratToBan;
    private StrategyScreenOpeningState mOpeningState;

    private static PlayerTeam Team => Game.instance.player.team;
    private static GmaManager StrategyBanManager => Game.instance.gmaManager;
    /// <summary>
    /// Compares names, so it holds only if the calendar was the screen directly before this one.
    /// </summary>
    private static bool WasOpenedFromCalendar => UIManager.instance.previousScreenName == nameof(CalendarScreen);
    private bool IsSelectingBan => mOpeningState == StrategyScreenOpeningState.BanSelection;

    public static void OpenWithCarIndex(int inCarIndex) => UIManager.instance.ChangeScreen(
        UIScreenType.DriverStrategyOptionsScreen,
        () => UIManager.instance.GetScreen<DriverStrategyOptionsScreen>()?.SetCarIndex(inCarIndex));

    /// <summary>
    /// OnEnter and Refresh both depend on the state, so it is passed along with the screen change.
    /// If the screen can't be found, nothing is set.
    /// </summary>
    public static void OpenWithOpeningState(StrategyScreenOpeningState inState) => UIManager.instance.ChangeScreen(
        UIScreenType.DriverStrategyOptionsScreen,
        () => UIManager.instance.GetScreen<DriverStrategyOptionsScreen>()?.SetOpeningState(inState));

    /// <summary>
    /// Only stores the mode. A page that is already open needs OnEnter and Refresh to follow it.
    /// </summary>
    public void SetOpeningState(StrategyScreenOpeningState openingState) => mOpeningState = openingState;
    public StrategyScreenOpeningState GetCurrentState() => mOpeningState;
    public string? GetSelectedStratToBan() => mStratToBan;

    public void SetSelectedStratToBan(string stratId) => mStratToBan = stratId;

    protected override void Layout(UIBuilder ui) => ui.LayoutListPage(page =>
    {
        screenName = Texts.Strategies;
        page.Tab(out car1Toggle, Texts.Car1).GetLabel(out var first);
        page.Tab(out car2Toggle, Texts.Car2).GetLabel(out var second);
        car1Label = [first];
        car2Label = [second];
        page.Ui.Row(vote =>
        {
            vote.TextLine(Texts.BanVoteInfo, TextColour.Bone).Grow();
            vote.Icon("clock", 16, TextColour.Soft);
            vote.Name(out banVoteCloseCountdownLabel);
        }).AlongTop(40, 84, 32, 504).GetNode(out var strategyBanVoteRow);
        page.Ui.Text(out collected, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(504, 98, 300, 24)
            .ShrinkToFit(12);
        page.List(out osaList);
        osaList.Node.Rect.Fill(24, 140, 496, 32);
        page.LayoutDetailPanel(panel =>
        {
            driver = panel.Node.Add<UIDriver>();
            panel.Box(head =>
            {
                head.Put("Head", out driver.head).AlongLeft(92);
                head.Title(out driver.lastName).At(108, 8, 300, 44).ShrinkToFit(24);
                head.TextLine(out driver.firstName, "", TextColour.Bone).At(108, 48, 280, 23);
                driver.lastName.IsPlainText = driver.firstName.IsPlainText = true;
            }).AlongTop(84, 24, 24, 24);
            panel.Add(out UICarStatsWidget stats).Fill(24, 124, 24, 16);
            carStatsWidget = stats;
        });
        page.Second(out viewEnginesButton, Texts.Engines);
        // Refresh shows one of these groups and hides the other, so a node that belongs to a
        // single mode has to be listed in one of them.
        onBanSelectionScreenShowObjects = [strategyBanVoteRow];
        onBanSelectionScreenHideObjects = [car1Toggle.Node.Parent!, collected.Node, viewEnginesButton.Node];
    });

    public override void OnStart()
    {
        base.OnStart();
        viewEnginesButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen));
    }

    public override void OnEnter()
    {
        var wasOpenedFromCalendar = WasOpenedFromCalendar;
        // Gives three bars. Ban mode has a continue button and no home button or money. A visit
        // from the calendar also has continue instead of home, money and tokens. Any other visit
        // has those three and no continue button.
        navBarSettings = IsSelectingBan
            ? new()
            {
                showHomeButton = false, showMoney = false, showTokens = false, showStaff = false,
                showContinueButton = true
            }
            : new()
            {
                showHomeButton = !wasOpenedFromCalendar, showMoney = !wasOpenedFromCalendar,
                showTokens = !wasOpenedFromCalendar, showContinueButton = wasOpenedFromCalendar
            };
        // Only a vote in progress concerns this page, so strategy selection doesn't listen. The
        // handler would otherwise send the player back when the state changes.
        if (IsSelectingBan) StrategyBanManager.T7VoteStateChanged += OnBanVoteStateChanged;
        base.OnEnter();
        // Keeps this page out of the back button's history if the player only chooses a strategy to ban here.
        dontAddToBackStack = IsSelectingBan;
        // The strategies are listed in the order in which a career unlocks them.
        osaList.SetItems(Game.instance.balanceDataManager.GetAllValidStrategyCards()
            .OrderBy(strategy => strategy.UnlockSeries).ThenByDescending(strategy => strategy.UnlockClass));
    }

    public override void Refresh()
    {
        base.Refresh();
        // Strategy selection can always continue; ban mode needs a choice first.
        continueButtonInteractable = !IsSelectingBan || mStratToBan != null;
        GameUtility.SetActive(onBanSelectionScreenShowObjects, IsSelectingBan);
        GameUtility.SetActive(onBanSelectionScreenHideObjects, !IsSelectingBan);
        // Moves the page's own buttons to the left if the bottom right corner is taken by the continue button.
        viewEnginesButton.Node.Parent!.Rect.PlaceBottomRight(navBarSettings.showContinueButton ? 268 : 24, 16, 860, 56);
        // A car without a driver gets an empty name, not an error.
        GameUtility.SetOptionalText(car1Label, Team.driver1?.lastName ?? "");
        GameUtility.SetOptionalText(car2Label, Team.driver2?.lastName ?? "");
        // The first number is what the player owns, the second is how many strategies there are.
        collected.SetLocalisedText(Texts.OwnedOfTotal, Game.instance.inventoryManager.GetAllValidStrategyCardsCount(),
            Game.instance.balanceDataManager.GetNumberOf(InventoryItemType.Strategy));
        driver.Setup(Team.GetCar(GetCarIndex()).driver);
        osaList.RefreshItems();
    }

    public override void OnExit()
    {
        base.OnExit();
        // Needs no check of the mode, because removing a handler that was never added does nothing
        // in C#. Without this line, a vote change could trigger OnBackButton after the player has
        // left the page.
        StrategyBanManager.T7VoteStateChanged -= OnBanVoteStateChanged;
    }

    /// <summary>
    /// OpenWithCarIndex sets no mode. Without this reset, it would open the page in ban mode after
    /// a vote, with the old choice still selected.
    /// </summary>
    public override void OnExit(UIScreen? inNextScreen)
    {
        mOpeningState = StrategyScreenOpeningState.StrategySelection;
        mStratToBan = null;
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // The countdown is visible only in ban mode, so it is not formatted otherwise.
        if (IsSelectingBan)
            GameUtility.FormatTimeSpan(StrategyBanManager.GetVoteCloseCountdown(GmaManager.BanType.T7),
                banVoteCloseCountdownLabel);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        if (WasOpenedFromCalendar || (IsSelectingBan && mStratToBan == null))
        {
            UIManager.instance.OnBackButton();
            return NavigationButtonEvent.HandledByScreen;
        }
        // In ordinary selection there is nothing to submit here, as SetDirtyFlag has already saved
        // each choice.
        if (!IsSelectingBan) return NavigationButtonEvent.LetGameStateHandle;
        // The choice can't be null here, because the first check has returned in that case. It is
        // submitted before the screen change, since leaving the page clears it.
        StrategyBanManager.SubmitStratToBan(mStratToBan);
        UIManager.instance.ChangeScreen(UIScreenType.GMAOverviewScreen);
        return NavigationButtonEvent.HandledByScreen;
    }

    private void OnBanVoteStateChanged(VoteState state)
    {
        // Closes the page as soon as voting is over, so that no choice is made for a vote that no
        // longer accepts it.
        if (state != VoteState.InVoting) UIManager.instance.OnBackButton();
    }

    /// <summary>
    /// Call when the player has chosen a strategy. Updates the page. Unless he has chosen the strategy to ban
    /// it, also saves the team at once. Otherwise his choice would be lost if he closes the game on this page.
    /// </summary>
    public void SetDirtyFlag()
    {
        // A ban choice is not part of the team. It stays in mStratToBan until OnContinueButton
        // submits it, and the Refresh below enables that button.
        if (!IsSelectingBan) Team.SubmitTeamToPlayfab(false);
        Refresh();
    }
}

/// <summary>
/// Connects the list to its rows. A row is filled from its strategy alone; its position plays no
/// part.
/// </summary>
public class StrategyListAdapter : UIListView<StrategyBalanceData, UIStrategyOption>
{
    protected override void Show(UIStrategyOption row, StrategyBalanceData item, int index) => row.Setup(item);
}
