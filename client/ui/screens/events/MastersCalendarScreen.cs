/*
 * Shows a tournament as a row of day slots and keeps their countdowns running. The screen builds
 * the slots once, and its Refresh hands each one the current day and its own day, both counted
 * from 0. Setup then picks one of two prebuilt layouts, today's panel or the plainer slot for past
 * and future days, and fills in circuit and results. After that OnFrame only renews the times and
 * the controls for entering a race. Entering itself is left to MastersEventScreen, and automatic
 * entry to the race queue, whose state the switch merely mirrors.
 */
using Career;

/// <summary>
/// The tournament day by day: the results of past days, today's
/// race with the button to enter it, and the circuits to come.
/// </summary>
public class MastersCalendarScreen : UIScreen
{
    public UITournamentDay[] dayEntries;
    public Label points, position;
    public Button rulesButton, leaderboardButton;

    private static TournamentManager Tournament => Game.instance.tournamentManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutStaggeredGridPage(page =>
    {
        screenName = Texts.Tournament;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.LayoutProgressRow(row =>
        {
            row.Icon(out var icon, "tournament", 44);
            icon.Color = CurrencyColours.GetCurrencyColour(CurrencyType.TournamentTokens);
            row.Title(out points);
            row.Heading(out position).Grow();
            row.Button(out leaderboardButton, Texts.TournamentStandings, "podium");
            row.Button(out rulesButton, Texts.Rules, "info");
        });
        page.Ui.Row(days => dayEntries = days.AddMany<UITournamentDay>(TournamentSchedule.RaceDayCount), 16,
            hasFullHeightChildren: true, name: "Days").Fill(24, 176, 24, 24);
    });

    public override void OnStart()
    {
        base.OnStart();
        rulesButton.Clicked.Add(() =>
            UIManager.instance.dialogBoxManager.GetDialog<ChampionshipOverviewDialogBox>()?.Show(GameModes.Tournament));
        leaderboardButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.MastersLeaderboardScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        EmbeddedMatchServer.Open();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // The slots describe a running tournament, so the page closes itself if the tournament
        // ends while it is open.
        if (!Tournament.TournamentActive) ReturnToPreviousPage();
    }

    public override void Refresh()
    {
        base.Refresh();
        for (var day = 0; day < dayEntries.Length; day++)
        {
            // Layout makes RaceDayCount slots, but a tournament may be shorter. With 7 slots and a
            // length of 5, slots 5 and 6 are hidden and not set up, so no circuit or results are
            // requested for days that don't exist.
            dayEntries[day].SetActive(day < Tournament.TournamentLength);
            if (day < Tournament.TournamentLength) dayEntries[day].Setup(Tournament.DayIndex, day);
        }
        points.SetLocalisedText(Texts.PointsTotal, Tournament.PlayerPoints);
        position.Text = Tournament.PlayerPlaceText;
    }
}

/// <summary>
/// A day of the tournament's calendar, drawn like a grid slot. Today's is wider and has the button to enter the race.
/// </summary>
public class UITournamentDay : UIElement
{
    private const float TodayWidth = 396;

    public Node pastDayNode, todayNode, futureDayNode, automaticEntrySwitch, automaticEntryLabel;
    public Label dayText, trackName, todaysTrackName, nextRaceTimer, timerText, racesRemaining, timeUntilDayLabel;
    public Flag flag;
    public CircuitOutlineGraphic trackImage, todaysTrackImage;
    public UIDayResult[] results, todaysResults;
    public Button raceButton, detailsButton;
    public Toggle automaticEntryToggle;
    /// <summary>
    /// Holds the nodes for past and future days, so hiding it hides both of them, whatever their
    /// own state is.
    /// </summary>
    private Node mSlot = null!;
    /// <summary>
    /// Null until Setup has found a circuit for the day. OnFrame and the details button do nothing
    /// while it is null.
    /// </summary>
    private Circuit? mCircuit;
    /// <summary>
    /// True only for today's slot. It decides in OnFrame whether the race controls or just the days
    /// to wait are updated.
    /// </summary>
    private bool mUpdate;
    private int mDayIndex, mLastSecondRaceTimer;

    private static TournamentManager Tournament => Game.instance.tournamentManager;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;
    private static BalanceDataTable BalanceData => Game.instance.titleDataManager.balanceDataTable;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(slot =>
        {
            slot.Put<EmptyStartingGridSlot>("Look", out _).Fill();
            slot.Put("Circuit", out trackImage);
            slot.Heading(out trackName);
            slot.Column(
                    pastRacesColumn =>
                        results = pastRacesColumn.AddMany<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY), 8)
                .AlongBottom(160, 20, 18, 12).GetNode(out pastDayNode);
            slot.Row(time =>
            {
                time.Icon("clock", 16, TextColour.Soft);
                time.Name(out timeUntilDayLabel, "", TextColour.Soft);
            }).AlongBottom(24, 20, 20, 12).GetNode(out futureDayNode);
        }).Fill().GetNode(out mSlot);
        ui.Box(today =>
        {
            today.Box(picture =>
            {
                picture.Put<PanelGradientBackground>("Sky", out var sky).Fill();
                sky.Kind = PanelGradientKind.Dusk;
                sky.Head = true;
                sky.FadeHeight = 46;
                sky.SunY = .72f;
                picture.Put("Circuit", out todaysTrackImage).Fill(78, 40, 78, 76);
                todaysTrackImage.Next = true;
                picture.Title(out todaysTrackName).AlongBottom(40, 18, 24, 24).ShrinkToFit(24);
            }).Fill(0, 0, 0, 298);
            today.Row(races =>
            {
                todaysResults = races.AddMany<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY);
                foreach (var race in todaysResults) new PlacedElement(race.Node).Grow();
            }, 8, hasFullHeightChildren: true).AlongBottom(76, 214, 16, 16);
            today.Small(out timerText).BottomLeft(24, 180, 230, 18);
            today.Countdown(out nextRaceTimer).BottomLeft(24, 138, 200, 40);
            today.Text(out racesRemaining, "", TextStyles.Small, TextColour.Soft, Align.End)
                .BottomRight(24, 150, 180, 18);
            today.TextLine(Texts.AutomaticEntry, TextColour.Bone).AlongBottom(23, 94, 24, 100)
                .GetNode(out automaticEntryLabel);
            today.Switch(out automaticEntryToggle).BottomRight(18, 84, 64, 40).GetNode(out automaticEntrySwitch);
            today.MainButton(out raceButton, Texts.EnterRace).AlongBottom(56, 16, 16, 6);
        }).Fill().On(Surface.Panel).GetNode(out todayNode);
        ui.ClickableBox(out detailsButton, _ => { });
        ui.Flag(out flag, 28).Right(14, 16, 28, 19.6f);
        ui.Heading(out dayText).At(20, 14, 200, 26);
        detailsButton.Clicked.AddPermanent(OnDetailsButton);
        raceButton.Clicked.AddPermanent(OnRaceButton);
        automaticEntryToggle.Changed.AddPermanent(OnAutomaticEntryToggle);
    }

    /// <summary>
    /// Can run repeatedly on the same slot, and a slot that was today's becomes a past one when the
    /// day changes. Every visibility and size is therefore set for both cases, not just switched
    /// on.
    /// </summary>
    public void Setup(int currentDay, int entryDay)
    {
        mDayIndex = entryDay;
        mUpdate = entryDay == currentDay;
        // No countdown shows second -1, so the OnFrame call at the end of this method redraws
        // today's panel even if the second is the same as before.
        mLastSecondRaceTimer = -1;
        mCircuit = Tournament.GetCircuit(entryDay);
        todayNode.SetActive(mUpdate);
        mSlot.SetActive(!mUpdate);
        pastDayNode.SetActive(entryDay < currentDay);
        // Distance of the name from the bottom edge. The results of a past day reach up to 180
        // (160 high, 20 from the bottom), so the name starts at 192. The waiting time of a future
        // day reaches only 44, so 50 is enough. The outline ends 42 above that value, which leaves
        // 16 over the name's height of 26.
        var trackNameBottom = entryDay < currentDay ? 192 : 50;
        new PlacedElement(trackImage.Node).Fill(34, 60, 28, trackNameBottom + 42);
        new PlacedElement(trackName.Node).AlongBottom(26, trackNameBottom, 20, 12).ShrinkToFit(15);
        futureDayNode.SetActive(entryDay > currentDay);
        // Today's slot has buttons and results in its lower part.
        // There, a click must not open the details of the circuit.
        new PlacedElement(detailsButton.Node).Fill(0, 0, 0, mUpdate ? 300 : 0);
        // Today's slot keeps its fixed width, while the others start from 120 and share the
        // remaining space equally.
        var place = Node.GetOrAdd<LayoutElement>();
        (place.PreferredWidth, place.FlexibleWidth) = mUpdate ? (TodayWidth, 0) : (120, 1);

        dayText.SetLocalisedText(Texts.DayNumber, entryDay + 1);
        var races = Tournament.GetResults(entryDay);
        // Both arrays have NUMBER_RACES_PER_DAY elements, so one index serves both. Races without
        // a result yet get the default value, which also clears what the slot showed for another
        // day.
        for (var i = 0; i < results.Length; i++)
        {
            results[i].SetResult(i, races.ElementAtOrDefault(i));
            todaysResults[i].SetResult(i, races.ElementAtOrDefault(i));
        }
        if (mCircuit != null)
        {
            trackName.SetLocalisedText(mCircuit.Name);
            todaysTrackName.SetLocalisedText(mCircuit.Name);
            flag.SetNationality(mCircuit.Country);
            trackImage.Outline = todaysTrackImage.Outline = CircuitDetailsLookup.GetOutline(mCircuit);
            trackImage.Locked = entryDay > currentDay;
        }
        // Fills in the times at once, so that the slot doesn't appear with old or empty texts.
        OnFrame();
    }

    protected override void OnFrame()
    {
        if (mCircuit == null) return;
        if (!mUpdate)
        {
            // The next tick begins tomorrow, so tomorrow's slot adds 0 days. If today is day 2,
            // day 5 adds 5 - 2 - 1 = 2 days to the time until the tick. Past days have this node
            // switched off and need no update.
            if (futureDayNode.IsSelfActive)
                GameUtility.FormatTimeSpan(
                    Tournament.TimeTillNextTick + TimeSpan.FromDays(mDayIndex - Tournament.DayIndex - 1),
                    timeUntilDayLabel);
            return;
        }
        var left = Queue.GetMastersTournamentCountdownSeconds();
        var day = Tournament.TimeTillNextTick;
        // Everything below runs at most once per displayed second, including the race button and
        // the switch, not just the timer.
        if (!left.HasSecondChanged(ref mLastSecondRaceTimer)) return;

        // After the last start of the day, shows the time until the next day.
        var open = MastersEventScreen.IsQueued || Tournament.HasRaceLeftToday;
        // Being queued also makes "open" true, so it has to be tested first. The time shown below
        // follows the same order: own start, next start, end of the day.
        timerText.SetLocalisedText(MastersEventScreen.IsQueued ? Texts.YouStartIn
            : open ? Texts.NextStartIn
            : Tournament.DayEndCountdownText);
        if (MastersEventScreen.IsQueued)
            nextRaceTimer.Text = RaceCountdownTexts.Text(left);
        else
            GameUtility.FormatTimeSpan(open ? left : day, nextRaceTimer);
        racesRemaining.SetActive(Tournament.RaceAvailable);
        // A negative number leaves the text as it was.
        if (Tournament.RacesRemaining is >= 0 and var starts)
            racesRemaining.SetLocalisedText(starts switch
            {
                0 => Texts.TournamentNoRacesLeft,
                1 => Texts.TournamentOneRaceLeft,
                _ => Texts.TournamentRacesLeft
            }, starts);
        MastersEventScreen.UpdateRaceButton(raceButton);
        // Automatic entry is due this many seconds before the start. With an offset of 60 and 60
        // or fewer seconds left, that moment has already come, so the switch and its label
        // disappear.
        var inTime = open && left.TotalSeconds > BalanceData.tournamentNotificationTimeOffset;
        automaticEntrySwitch.SetActive(inTime);
        automaticEntryLabel.SetActive(inTime);
        automaticEntryToggle.Interactable = !Queue.isInQueue;
        // Setting the switch with its event would call OnAutomaticEntryToggle and could open the
        // confirmation again every second.
        automaticEntryToggle.SetWithoutEvent(Queue.isNotifyActive);
    }

    /// <summary>
    /// When the player has paid to enter, he goes on to the tournament's page, and can't go back to this one.
    /// </summary>
    private static void OnRaceButton() => MastersEventScreen.EnterRaceQueue(static () =>
    {
        var ui = UIManager.instance;
        // Both this and the flag on the current page must come before the change of page. The
        // first removes the earlier pages from the history, the second keeps this page from being
        // added to it.
        ui.ClearBackStack();
        ui.currentScreen!.dontAddToBackStack = true;
        ui.ChangeScreen(UIScreenType.MastersEventScreen);
    });

    private void OnDetailsButton()
    {
        if (mCircuit != null) UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()?.Show(mCircuit);
    }

    /// <summary>Asks the player to confirm, because his team will then enter the next race automatically.</summary>
    private void OnAutomaticEntryToggle(bool on)
    {
        // Switching on only asks; the time is set in the callback once the player agrees.
        // Switching off takes effect immediately, with the earliest possible date standing for no
        // automatic entry.
        if (on)
            UIManager.instance.dialogBoxManager.GetDialog<MastersNotificationDialogBox>()
                ?.Show(null, EnterNextRaceAutomatically);
        else
            Queue.SetTournamentNotifyTime(DateTime.MinValue);
        // The click has already flipped the switch, so it is put back to what the queue reports.
        // After the player confirms, OnFrame turns it on at the next change of second.
        automaticEntryToggle.SetWithoutEvent(Queue.isNotifyActive);
    }

    /// <summary>
    /// Runs when the player confirms. For a race at 14:00:00 and an offset of 60 seconds, the entry
    /// is set for 13:59:00.
    /// </summary>
    private static void EnterNextRaceAutomatically()
    {
        // The last race of the day may have begun while the player was asked.
        if (Tournament.HasRaceLeftToday)
            Queue.SetTournamentNotifyTime(
                Queue.tournamentNextRaceTime.AddSeconds(-BalanceData.tournamentNotificationTimeOffset));
        else
            GenericConfirmationDialogBox.ExplainUnavailableAction(Texts.NotPossibleNowTitle, Texts.NotPossibleNow,
                Texts.Ok);
    }
}
