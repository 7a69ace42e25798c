/*
 * Runs the page of the current event, from choosing a team through paying the entry fee to waiting
 * in the queue. OnEnter goes to the home screen if no event is running; otherwise Refresh fills
 * the page, and SetupRace decides which of its states is shown. OnUpdate then drives the
 * countdowns, refreshes the page when the event data changes and leaves when the event is over.
 * Leaderboard results and store items arrive later and redraw only the player's standing or the
 * prize. The queue and the event manager hold the real state, which the page reads anew at each
 * step.
 */
using Career;

/// <summary>
/// The week's event: today's circuit fills the page, with all days of the event below
/// it. On the right are the player's result so far and the livery that he can win.
/// </summary>
public class EventsScreen : UIScreen
{
    private const int MaxRuleAndPrizeTexts = 4, MaxShownDays = 7;

    public Label trackName,
        dayText,
        descriptionLabel,
        endTime,
        points,
        position,
        prizeName,
        prizeProgress,
        countdownTitle;
    public Label[] raceTimers;
    public UIEventFeatureBoxEntry[] featureBoxes;
    public UIDayEntry[] dayEntries;
    public Icon logo;
    public Flag flag;
    public CircuitOutlineGraphic circuitImage;
    public CarViewImage carRender;
    public Node teamContainer, teamSelection, race, entered, disabled;
    public Button changeTeamButton, selectTeamButton, cancelButton, prizesButton, storeButton, leaderboardButton;
    public UIPrimaryPurchaseButton raceButton;
    public CalendarScreenEnteredRace enteredRace;
    private Node mEventOverview = null!;
    /// <summary>
    /// The second that OnUpdate showed last. Refresh sets it to int.MinValue, which no countdown
    /// reaches, so that the next update writes the texts again.
    /// </summary>
    private int mLastSecond;
    /// <summary>
    /// The event data with which Refresh last filled the page. OnUpdate compares it with the
    /// current data to notice a new day.
    /// </summary>
    private EventData? mShownEvent;

    private static EventManager Event => Game.instance.eventManager;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    public override bool hasNextRaceCountdown => Queue.queuedMode == GameModes.Event;

    protected override void Layout(UIBuilder ui) => ui.LayoutMenuPage(page =>
    {
        screenName = Texts.Event;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Box(mainContent =>
        {
            mainContent.Put("Circuit", out circuitImage).Fill(440, 212, 412, 184);
            circuitImage.Next = true;
            mainContent.Row(head =>
            {
                head.Icon(out logo, "star", 24);
                head.Flag(out flag, 30);
                head.TextLine(out dayText, "", TextColour.Bone);
                head.Space(12);
                head.Icon("clock", 16, TextColour.Soft);
                head.TextLine(Texts.EndsIn);
                head.Name(out endTime);
            }, 12).At(24, 92, 700, 24);
            mainContent.LargeText(out trackName).At(24, 116, 820, 84).ShrinkToFit(56);
            mainContent.Column(descriptionColumn =>
            {
                descriptionColumn.Body(out descriptionLabel, "", TextColour.Bone);
                descriptionColumn.Space(2);
                featureBoxes = descriptionColumn.AddMany<UIEventFeatureBoxEntry>(MaxRuleAndPrizeTexts);
                // The event's data refers to boxes by these numbers, so only the IDs from 0 to 3
                // can appear on the page.
                for (var i = 0; i < featureBoxes.Length; i++) featureBoxes[i].featureBoxID = i;
            }, 4).At(24, 216, 400, 300);
            dayEntries = mainContent.LayoutWeekDays(MaxShownDays);
            mainContent.LayoutPointsAndPlace(out leaderboardButton, out points, out position);
            mainContent.LayoutPrize(out carRender, out prizeName, prize =>
            {
                prize.Name(out prizeProgress, "", TextColour.Soft).AlongBottom(22, 20, 24, 150).ShrinkToFit(13);
                // This button and the store button share one place. ShowPrize must therefore
                // activate exactly one of them.
                prize.Button(out prizesButton, Texts.TournamentPrizes).BottomRight(16, 18, 108, 48);
                prize.Button(out storeButton, Texts.Store).BottomRight(16, 18, 108, 48);
            });
            mainContent.Row(team =>
            {
                team.Icon("clock", 16, TextColour.Soft);
                team.TextLine(out countdownTitle);
                team.Name(out var timer);
                raceTimers = [timer];
            }, 8, Align.End).BottomRight(24, 84, 352, 24).GetNode(out teamContainer);
            // The race button, the team button and the text for no event lie in the same corner.
            // SetupRace keeps them from showing together.
            mainContent.Add(out raceButton).BottomRight(24, 16, 352, 56).GetNode(out race);
            mainContent.MainButton(out selectTeamButton, Texts.ChooseTeam).BottomRight(24, 16, 352, 56)
                .GetNode(out teamSelection);
            mainContent.Button(out changeTeamButton, Texts.ChooseTeam, "swap").FitToContent(true, false)
                .BottomLeft(24, 172, 300, 48);
            mainContent.TextLine(Texts.NoEvent).BottomRight(24, 16, 352, 56).GetNode(out disabled);
        }, "Hub").Fill().GetNode(out mEventOverview);
        page.Add(out enteredRace).Fill(24, 88, 24, 24).Hidden().GetNode(out entered);
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        cancelButton.Clicked.Add(OnCancelRaceButton);
        // OnCancelRaceButton only takes the player out of the queue and doesn't redraw anything.
        // Going back from the waiting panel to the overview is left to this callback.
        enteredRace.Left = SetupRace;
        changeTeamButton.Clicked.Add(OnChangeTeamButton);
        selectTeamButton.Clicked.Add(OnSelectTeamButton);
        prizesButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<EventPrizesDialogBox>()?.Show());
        storeButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<EventStoreDialogBox>()?.Show());
        leaderboardButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.LeaderboardScreen));
    }

    public static void OnChangeTeamButton() => OnSelectTeamButton();
    public static void OnSelectTeamButton() => UIManager.instance.ChangeScreen(UIScreenType.EventsSelectTeamScreen);

    public override void OnEnter()
    {
        screenName = Event.GetEventLocalData()?.eventName ?? Texts.Event;
        base.OnEnter();
        EmbeddedMatchServer.Open();
        if (!Event.IsEventRunning() || Event.GetCircuit() == null)
        {
            // Leaves before the leaderboard request and the store subscription below, so neither
            // is started for a page that is being left.
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
            return;
        }
        Event.TryRefreshLeaderboardsAsync(isFetched =>
        {
            // The answer can come after the player has gone to another screen, so the labels are
            // touched only while this page is the current one.
            if (isFetched && UIManager.instance.currentScreen == this) ShowOwnEventStanding();
        }, false);
        Game.instance.storeManager.LoadEventStore();
        // OnExit has to remove this handler. Otherwise the store manager would go on calling the
        // page after it was left, and each new visit would add another call.
        Game.instance.storeManager.ItemsChanged += ShowPrize;
    }

    public override void Refresh()
    {
        base.Refresh();
        // The methods below read the event data without a null check, so nothing is filled unless
        // an event is running and has a circuit.
        if (!Event.IsEventRunning() || Event.GetCircuit() is not { } circuit) return;
        mShownEvent = Event.GetEventData();
        mLastSecond = int.MinValue;
        SetupDetails();
        SetupRaceDetails(circuit);
        SetupRace();
        ShowOwnEventStanding();
    }

    public override void OnExit()
    {
        base.OnExit();
        carRender.Release();
        // Game.instance is used only while the game is active, as a screen can also be left while
        // the game shuts down. Removing a handler that was never added, after an early return from
        // OnEnter, has no effect.
        if (Game.IsActive()) Game.instance.storeManager.ItemsChanged -= ShowPrize;
    }

    public void SetupDetails()
    {
        var eventDetails = Event.GetEventLocalData();
        if (eventDetails != null) logo.Name = eventDetails.logo;
        descriptionLabel.SetLocalisedText(eventDetails?.description_LocID ?? "");
        foreach (var featureBox in featureBoxes)
        {
            // The position of the box's ID in featureBoxIDs is also the position of its text. With
            // the IDs [2, 0], box 2 gets the first text, box 0 the second, and boxes 1 and 3 are
            // hidden. Missing details give -1 as well, which hides all boxes.
            var featureBoxIndex = eventDetails?.featureBoxIDs.IndexOf(featureBox.featureBoxID) ?? -1;
            featureBox.SetActive(featureBoxIndex >= 0);
            if (featureBoxIndex >= 0)
                featureBox.Setup(eventDetails!.features_LocID.ElementAtOrDefault(featureBoxIndex) ?? "");
        }
    }

    public void SetupRaceDetails(Circuit circuit)
    {
        trackName.SetLocalisedText(circuit.Name);
        flag.SetNationality(circuit.Country);
        circuitImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
        var circuits = Event.GetCircuits();
        var eventData = Event.GetEventData()!;
        var today = eventData.raceIndex;
        // An event that the operator holds can be shorter than its list of circuits.
        var dayCount = eventData.data.durationDays > 0
            ? Math.Min(eventData.data.durationDays, circuits.Count)
            : circuits.Count;
        dayText.SetActive(dayCount > 1);
        // raceIndex counts from 0: index 2 in an event of 5 days is shown as day 3 of 5.
        dayText.SetLocalisedText(Texts.DayOfDays, today + 1, dayCount);
        for (var day = 0; day < dayEntries.Length; day++)
        {
            // An event of one day shows neither the counter above nor a list of days. In longer
            // events, the entries past the last day are hidden.
            dayEntries[day].SetActive(dayCount > 1 && day < dayCount);
            if (day < dayCount) dayEntries[day].Setup(circuits[day], today, day);
        }
    }

    /// <summary>
    /// Called by Refresh with the standing known so far, and again when new leaderboards have been
    /// fetched.
    /// </summary>
    private void ShowOwnEventStanding()
    {
        var ownEntry = Event.leaderboardPlayer;
        points.Text = $"{ownEntry?.StatValue ?? 0}";
        // Position counts from 0, so 0 is shown as first place. An entry without points is treated
        // like no entry at all: the player counts as not having raced.
        if (ownEntry is { StatValue: > 0 })
            position.Text = GameUtility.OrdinalString(ownEntry.Position + 1);
        else
            position.SetLocalisedText(Texts.NotRaced);
        ShowPrize();
    }

    /// <summary>
    /// Shows how far the player is from the livery: in points, in stars, or the place that he has to reach.
    /// </summary>
    private void ShowPrize()
    {
        var prize = Event.GetMainPrize();
        var id = Event.GetEventData()!.data.id;
        carRender.Setup(prize);
        prizeName.SetLocalisedText(prize?.NameCVNID ?? "");
        var stars = Game.instance.financeManager.eventCurrency;
        // The reward structure decides both which button is shown and which kind of progress is
        // written below.
        var hasEventStore = Event.GetEventChampionshipData() is { rewardStructure: EventRewardStructureType.Store };
        storeButton.SetActive(hasEventStore);
        prizesButton.SetActive(!hasEventStore);
        // The order of the cases matters. A livery that the player owns needs no goal, so this
        // comes first. After it come the price in a store event, the points of the last level of a
        // reward ladder, and the last listed leaderboard tier that contains a livery. A ladder
        // without levels doesn't match its pattern and falls through to the tiers.
        if (prize != null && InventoryManager.IsLiveryOwned(prize.ID))
            prizeProgress.SetLocalisedText(Texts.Yours);
        else if (hasEventStore)
            prizeProgress.Text =
                $"{UIConstants.EVENT_CURRENCY_ICON} {stars:N0}{(EventManager.GetPriceInStars(prize) is { } price ? $" / {price:N0}" : "")}";
        else if (Event.GetRewardLadder(id) is { levels: [.., var last] })
            prizeProgress.Text =
                $"{Event.leaderboardPlayer?.StatValue ?? 0} / {Localisation.Format(Texts.MaximumPoints, last.pointsRequired)}";
        else if (Event.GetLeaderboardRewardTiers(id)
                ?.LastOrDefault(bracket => bracket.rewards.Exists(item => item.type == EventRewardType.Livery))
            is { } bracket)
            prizeProgress.Text = EventManager.GetPlaceRangeName(bracket.bracketType);
        else
            prizeProgress.Text = "";
    }

    /// <summary>
    /// Chooses one of four states: no event, team still to be chosen, ready to enter, or waiting in
    /// the queue. The conditions exclude each other, so exactly one of disabled, teamSelection,
    /// race and entered is active afterwards.
    /// </summary>
    public void SetupRace()
    {
        var data = Event.GetEventChampionshipData();
        // An event without a choice of teams counts as chosen from the start. In the others, a
        // selectedTeamID below 0 means that no team has been chosen yet.
        var isTeamChosen = data is { hasTeamSelect: false } || Event.selectedTeamID >= 0;
        var queued = Queue.queuedMode == GameModes.Event;
        // A disabled event is treated like a missing one: all conditions below test data, so only
        // the text for no event remains.
        if (Event.GetEventData() is { state: EventData.State.Disabled }) data = null;
        disabled.SetActive(data == null);
        teamSelection.SetActive(data != null && !isTeamChosen);
        teamContainer.SetActive(data != null && isTeamChosen);
        changeTeamButton.SetActive(data is { hasTeamSelect: true } && isTeamChosen && !queued);
        if (Event.GetEventTeamData(Event.selectedTeamID) is { } team)
            changeTeamButton.Label.SetLocalisedText(team.teamName);
        race.SetActive(data != null && isTeamChosen && !queued);
        entered.SetActive(data != null && isTeamChosen && queued);
        mEventOverview.SetActive(!entered.IsSelfActive);
        // The player can't go back while he waits for his race; he has to cancel first.
        backButtonInteractable = !entered.IsSelfActive;
        if (race.IsSelfActive)
        {
            // The race node is active only if data is not null, which is why the null-forgiving
            // operator holds here. The fee in event currency depends on whether the player has
            // already raced today.
            var stars = data!.GetEntryFeeInEventCurrency(Game.instance.userDataManager.HasRacedInEventToday());
            // If the event is paid in its own currency, the tokens are set to 0, so the button
            // doesn't ask for both.
            raceButton.Setup(new()
            {
                title = Texts.EnterRace, money = data.feeMoney,
                tokens = data.isEventCurrencyPayment ? 0 : data.feeTokens, eventCurrency = stars
            }, OnEnterRace, true);
            raceButton.OverrideShowFinanceDialogBox(false);
            raceButton.ShowRaceEntryState(GameModes.Event);
        }
        else if (entered.IsSelfActive) enteredRace.Setup(Event.GetCircuit(), (int)GameModes.Event);
    }

    /// <summary>
    /// Entering takes two steps: the cars are checked before any payment, and the queue is joined
    /// only from the callback of PayForRace.
    /// </summary>
    public void OnEnterRace()
    {
        if (RaceEventsScreen.AreBothCarsReadyToRace()) Queue.PayForRace(GameModes.Event, OnPaidForRace);
    }

    private static void OnPaidForRace() => Queue.EnterRaceQueue(GameModes.Event);

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Event.IsEventRunning())
        {
            // When the event is over, closes its page, unless the player still waits for its last race.
            if (Queue.queuedMode != GameModes.Event) ReturnToPreviousPage();
            return;
        }
        // Refreshes the page when a new day begins, because the event has then moved to another circuit.
        if (Event.GetEventData() != mShownEvent) Refresh();
        var start = Event.GetTimeToNextRace();
        // Without a next race to wait for, the countdown runs to the end of the event, and the
        // title below changes to match.
        var left = start ?? Event.GetEventEndTimeSpan();
        // OnUpdate runs very often, but the texts show whole seconds. Returning here avoids
        // writing the same labels again in between.
        if (!left.HasSecondChanged(ref mLastSecond)) return;
        countdownTitle.SetLocalisedText(start == null ? Texts.EndsIn : Texts.NextStartIn);
        GameUtility.SetOptionalText(raceTimers, GameUtility.FormatTimeSpan(left));
        GameUtility.FormatTimeSpan(Event.GetEventEndTimeSpan(), endTime);
        raceButton.ShowRaceEntryState(GameModes.Event);
    }

    private void OnCancelRaceButton()
    {
        // The queue serves other game modes as well, so only an event entry may be removed from
        // this page.
        if (Queue.queuedMode == GameModes.Event) Queue.RemoveFromQueue(false);
    }
}

/// <summary>
/// A box for a special feature of the event. The event's data says which boxes are shown, and with which text.
/// </summary>
public class UIEventFeatureBoxEntry : UIEventFeatureEntry
{
    /// <summary>
    /// Stays -1 until the page's Layout numbers its boxes.
    /// </summary>
    public int featureBoxID = -1;
}
