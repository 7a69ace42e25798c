/*
 * Draws the calendar's race slots and lets the player enter the next race. Layout creates the
 * labels and groups of nodes, Setup fills them from the championship, the event and the queue, and
 * UpdateCountdown then rewrites the times when the second changes. CalendarNextRace builds a
 * larger layout into the same fields, so it shares Setup and the countdown; fields that the small
 * slots lack stay null there. Entering leads from OnEnterRace through the queue's payment to
 * OnPaidForRace, except in the tutorial, which loads its race directly. RaceCountdownTexts words
 * the times and the state of entry buttons.
 */
using Career;

/// <summary>One race of the calendar. It is drawn like a slot on a starting grid.</summary>
public class CalendarScreenRace : UIElement
{
    public Label position, trackName, details, upcomingTimer, pointsLabel;
    public Flag flag;
    public Button detailsButton;
    /// <summary>
    /// ShowLock shows one of these groups and hides the other, so a node that should be visible in
    /// both states belongs in neither.
    /// </summary>
    public Node[] lockedObjects, openObjects;
    /// <summary>
    /// Stays empty in the large slot, whose layout has no separate row for the time of a later
    /// race.
    /// </summary>
    public Node[] upcomingRaceObjects = [];
    public CircuitOutlineGraphic lockedTrackImage, openTrackImage;
    [IntentionallyNull("Only the next race can be entered.")]
    public UIPurchaseButton? enterRaceButton;
    [IntentionallyNull("Only the next race can be entered.")]
    public Label? enterRaceTimer, raceCountdown;
    [IntentionallyNull("The next race has its fee on the button.")]
    public Label? entryFeeLabel, tokenFeeLabel;
    public Label prizeMoneyLabel;
    [IntentionallyNull("Only the next race can be entered.")]
    public Node[]? enterRaceObjects, raceCountdownObjects;
    protected Label lockedText = null!;

    /// <summary>
    /// The circuit that the details button opens. It is null before Setup, after the slot was
    /// hidden, and if the circuit wasn't found.
    /// </summary>
    private Circuit? mCircuit;
    /// <summary>
    /// mLastSecond holds the second that was last shown, so that the labels are rewritten once a
    /// second and not on each frame.
    /// </summary>
    private int mRaceIndex, mLastSecond, mMode;
    /// <summary>
    /// The time between the start of the next race and the start of this one.
    /// </summary>
    private TimeSpan mAdditionalSeconds;
    /// <summary>
    /// mIsInQueue is read once in Setup, so a change of the queue shows only after another Setup.
    /// mIsReady keeps frames before the first Setup from using a mode that isn't set yet.
    /// </summary>
    private bool mIsNextRace, mIsInQueue, mIsReady;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<EmptyStartingGridSlot>("Slot", out _).Fill();
        // Has the same margins as the dark area that EmptyStartingGridSlot paints, so the touch
        // area matches what the player sees.
        ui.ClickableBox(out detailsButton, _ => { }).Fill(6, 6, 0, 6);
        ui.Text(out position, "", TextStyles.Clock).At(18, 12, 60, 40);
        ui.Flag(out flag, 28).Right(14, 16, 28, 19.6f);
        ui.Text(out pointsLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(54, 17, 100, 18);
        ui.Column(money =>
        {
            money.Text(out _, Texts.FirstPlace, TextStyles.Small, TextColour.Soft, Align.End);
            money.Value(out prizeMoneyLabel);
            money.Space(6);
            money.Text(out _, Texts.EntryFee, TextStyles.Small, TextColour.Soft, Align.End);
            money.Row(feeRow =>
            {
                feeRow.Value(out entryFeeLabel);
                feeRow.Value(out tokenFeeLabel);
            }, 8, Align.End);
        }, 0).Right(14, 46, 110, 88);
        ui.Put("Circuit", out openTrackImage).Fill(40, 58, 130, 92);
        // Lies exactly over the open image. The two belong to opposite groups, so only one is
        // visible.
        ui.Put("LockedCircuit", out lockedTrackImage).Fill(40, 58, 130, 92);
        lockedTrackImage.Locked = true;
        ui.Icon("lock", 18, TextColour.Faint).Right(50, 17, 18, 18).GetNode(out var padlock);
        ui.Heading(out trackName).AlongBottom(26, 39, 18, 14);
        ui.Row(footer =>
        {
            footer.TextLine(out details).Grow();
            footer.Row(time =>
            {
                time.Icon("clock", 16, TextColour.Soft);
                time.Name(out upcomingTimer);
            }).GetNode(out var open);
            footer.TextLine(out lockedText).Grow().ShrinkToFit(13).GetNode(out var locked);
            openObjects = [details.Node, open, openTrackImage.Node, pointsLabel.Node];
            lockedObjects = [locked, lockedTrackImage.Node, padlock];
            // Takes the whole row, so that the clock icon disappears with the time.
            upcomingRaceObjects = [upcomingTimer.Node.Parent!];
        }).AlongBottom(24, 14, 18, 14);
        detailsButton.Clicked.AddPermanent(OnDetailsButton);
    }

    /// <summary>
    /// From now on the details button does nothing, until Setup sets a circuit again.
    /// </summary>
    protected override void OnDeactivate() => mCircuit = null;

    /// <summary>
    /// race_index is the race's place in the championship or event, and offset says how many races
    /// after the next one it starts. Both are needed, because the calendar begins in the middle of
    /// the list: with 5 races and race 3 next, race 0 has offset 2.
    /// </summary>
    public void Setup(ChampionshipData.CircuitAndLayout race, int inMode, int entry_fee, int token_entry_fee,
        int race_index, int total_available_points, bool is_next_race, int offset)
    {
        mMode = inMode;
        mRaceIndex = race_index;
        mIsNextRace = is_next_race;
        // No countdown has this second, so the call of UpdateCountdown at the end writes the time
        // at once, even if the slot showed the same second before.
        mLastSecond = int.MinValue;
        mIsInQueue = Queue.isInQueue;
        mIsReady = true;
        mCircuit = Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout);
        GameUtility.SetActive(upcomingRaceObjects, !is_next_race);
        GameUtility.SetActive(enterRaceObjects, is_next_race && !mIsInQueue);
        GameUtility.SetActive(raceCountdownObjects, is_next_race && mIsInQueue);
        if (inMode == (int)GameModes.Event)
            SetupEvent(offset);
        else
            SetupChampionship(race_index, offset);
        // In a series that isn't raced online, only the next race has a start time.
        if (inMode == (int)GameModes.Championship && Queue.isInOfflineSeries)
            GameUtility.SetActive(upcomingRaceObjects, false);
        // The tutorial's races start when the player enters them, so they show no start time.
        var isTutorial = ChampionshipProgress.currentChampionship?.IsTutorialChampionship() == true;
        // The large slot has its time in enterRaceTimer, a small one in upcomingTimer. Hiding the
        // parent removes the caption or icon, too.
        if (isTutorial) (enterRaceTimer ?? upcomingTimer).Node.Parent!.SetActive(false);

        // Numbers the tutorial's races backwards, because the tutorial lists them in reverse order.
        position.Text = $"{(isTutorial ? 2 - offset : offset + 1)}";
        pointsLabel.SetLocalisedText(Texts.MaximumPoints, total_available_points);
        // If the circuit isn't found, the name, flag, outline and details keep what they showed
        // before.
        if (mCircuit != null)
        {
            trackName.SetLocalisedText(mCircuit.Name);
            flag.SetNationality(mCircuit.Country);
            openTrackImage.Outline = lockedTrackImage.Outline = CircuitDetailsLookup.GetOutline(mCircuit);
            ShowDetails(mCircuit,
                CircuitDetailsLookup.GetLapCount(mCircuit, ChampionshipProgress.currentChampionship?.RaceLength ?? 0));
            // Under a later race, names the race that comes before it. Otherwise it would look as if the later race
            // could be entered now.
            if (inMode == (int)GameModes.Championship && !is_next_race && Queue.isInOfflineSeries && !isTutorial)
                ShowPreviousRace(details);
        }
        if (ChampionshipProgress.currentChampionship is { } current)
            GameUtility.SetOptionalText(prizeMoneyLabel,
                GameUtility.Cash(ChampionshipTexts.GetRaceWinnerPrize(current), true));
        GameUtility.SetOptionalText(entryFeeLabel, GameUtility.Cash(entry_fee));
        GameUtility.SetOptionalText(tokenFeeLabel, $"{UIConstants.TOKEN_ICON} {token_entry_fee}");
        // A race that costs no tokens shows only its fee in money.
        tokenFeeLabel?.SetActive(token_entry_fee >= 1);
        // Only the large slot has this button.
        if (enterRaceButton != null)
        {
            enterRaceButton.Setup(new() { title = Texts.EnterRace, money = entry_fee, tokens = token_entry_fee },
                OnEnterRace, true);
            enterRaceButton.OverrideShowFinanceDialogBox(false);
        }
        // Relies on the fields set above, so it has to stay at the end.
        UpdateCountdown();
    }

    /// <summary>
    /// The large slot overrides this to add the circuit's tip.
    /// </summary>
    protected virtual void ShowDetails(Circuit circuit, int laps) => details.SetLocalisedText(Texts.LapCount, laps);

    private void SetupChampionship(int inRaceIndex, int inOffset)
    {
        // Setup comes here for each mode but events, and then a current championship must exist.
        var championship = ChampionshipProgress.currentChampionship!;
        // With a WaitTime of 600 seconds, the slot with offset 3 starts 1800 seconds, or 30
        // minutes, after the next race.
        mAdditionalSeconds = TimeSpan.FromSeconds((double)inOffset * championship.WaitTime);
        // The tutorial's races never count as locked, whatever the progress says.
        var locked = !championship.IsTutorialChampionship()
            && ChampionshipProgress.IsRaceLockedInCurrentChampionship(inRaceIndex);
        ShowLock(locked);
        // A locked race says which race has to be driven first.
        if (locked) ShowPreviousRace(lockedText);
    }

    private void ShowPreviousRace(Label text)
    {
        var races = ChampionshipProgress.currentChampionship!.Races;
        // Adding the count first keeps the index from becoming negative. Of 5 races, race 0 gets
        // (0 + 4) % 5 = 4, the last one, and race 3 gets 7 % 5 = 2.
        var previousRace = races[(mRaceIndex + races.Count - 1) % races.Count];
        text.Text = Localisation.Format(Texts.AfterRace,
            Localisation.GetTextOrKey(Game.instance.circuitManager
                .GetCircuitByLocationNameLayout(previousRace.circuit, previousRace.layout)?.Name ?? ""));
    }

    private void SetupEvent(int inOffset)
    {
        // Without event data the wait is 0, and then each slot counts down to the same moment.
        mAdditionalSeconds =
            TimeSpan.FromSeconds((double)inOffset
                * (Game.instance.eventManager.GetEventChampionshipData()?.waitTime ?? 0));
        // Races of an event are never shown as locked.
        ShowLock(false);
    }

    protected virtual void ShowLock(bool locked)
    {
        GameUtility.SetActive(lockedObjects, locked);
        GameUtility.SetActive(openObjects, !locked);
        Node.SetGraphicsAlpha(locked ? .62f : 1);
    }

    protected override void OnFrame() => UpdateCountdown();

    /// <summary>
    /// Called by Setup and on each frame. It writes one time only: the start of a later race, the
    /// countdown of the entered race, or the time until the player can enter.
    /// </summary>
    private void UpdateCountdown()
    {
        if (!mIsReady) return;
        var left = mMode == (int)GameModes.Event
            ? Queue.GetRaceEventCountdownSeconds()
            : Queue.GetCalendarCountdownSeconds();
        // Also stores the new second in mLastSecond. Everything below therefore runs at most once
        // per second.
        if (!left.HasSecondChanged(ref mLastSecond)) return;
        // If the next race starts in 10 minutes and this one 20 minutes after it, the label shows
        // 30 minutes.
        if (!mIsNextRace)
            GameUtility.FormatTimeSpan(left + mAdditionalSeconds, upcomingTimer);
        else if (mIsInQueue)
            GameUtility.SetOptionalText(raceCountdown, RaceCountdownTexts.Text(left));
        else if (enterRaceTimer != null)
        {
            // In a championship this is the next race that can be entered, which is a later one if
            // the race in this slot is locked.
            GameUtility.FormatTimeSpan(mMode == (int)GameModes.Event ? left : Queue.GetTimeToNextEnterableRace(),
                enterRaceTimer);
            // Renewed together with the time, so that the button follows when entries open or
            // close.
            enterRaceButton?.ShowRaceEntryState((GameModes)mMode);
        }
    }

    public void OnEnterRace()
    {
        // The tutorial's race starts straight away, without a fee and without the queue.
        if (mMode == (int)GameModes.Championship
            && ChampionshipProgress.currentChampionship?.IsTutorialChampionship() == true)
        {
            MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
            ChampionshipProgress.raceIndex = mRaceIndex;
            TutorialStartState.Load();
            return;
        }
        // The mode and the race's index are stored before the payment starts, because
        // OnPaidForRace passes on only the mode.
        MultiplayerClient.instance.data.SetGameMode((GameModes)mMode);
        if (mMode == (int)GameModes.Event)
            Game.instance.eventManager.selectedRaceIndex = mRaceIndex;
        else
            ChampionshipProgress.raceIndex = mRaceIndex;
        Queue.PayForRace((GameModes)mMode, OnPaidForRace);
    }

    /// <summary>
    /// The queue gets this as the callback of PayForRace, so the player joins only after paying.
    /// </summary>
    public void OnPaidForRace() => Queue.EnterRaceQueue((GameModes)mMode);

    public void OnDetailsButton()
    {
        if (mCircuit != null) UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()?.Show(mCircuit);
    }
}

/// <summary>The time until a race starts, as text: 04:12, or 1:04:12 from one hour on.</summary>
public static class RaceCountdownTexts
{
    public static string Text(TimeSpan left)
    {
        // A start time that has just passed shows 00:00 instead of negative numbers.
        if (left < TimeSpan.Zero) left = TimeSpan.Zero;
        // Uses the total hours, because Hours starts again at 0 after a day: 25 hours give
        // 25:00:00. Fractions of a second are cut off.
        return left.TotalHours < 1
            ? $"{left.Minutes:00}:{left.Seconds:00}"
            : $"{(int)left.TotalHours}:{left.Minutes:00}:{left.Seconds:00}";
    }

    /// <summary>
    /// Shows on an entry button whether the race can be entered. If not, the text says why, or when entries open.
    /// </summary>
    /// <returns>Whether a race can be entered now.</returns>
    public static bool ShowWhetherRaceCanBeEntered(Label title, GameModes mode)
    {
        var queue = Game.instance.raceQueueManager;
        // 0 means that entries are open, a larger number is the wait in seconds, and null means
        // that entries are closed.
        var secondsUntilEntryOpens = queue.GetSecondsUntilEntryOpens(mode);
        // Comes first, because a player who is already queued can't enter, even while entries are
        // open.
        if (queue.isInQueue)
            title.SetLocalisedText(Texts.InAnotherRace);
        else if (secondsUntilEntryOpens == 0)
            title.SetLocalisedText(Texts.EnterRace);
        else if (secondsUntilEntryOpens is { } seconds)
            title.SetLocalisedText(Texts.EntriesOpenIn, seconds);
        else
            title.SetLocalisedText(Texts.EntriesClosed);
        // The same conditions that lead to the text for entering above. Change both together, or
        // the button and its text will disagree.
        return secondsUntilEntryOpens == 0 && !queue.isInQueue;
    }
}

/// <summary>
/// The large slot for the next race: its prize, the time until it starts, and the button to enter it.
/// If this race is locked, the slot shows when the next unlocked race starts instead.
/// </summary>
public sealed class CalendarNextRace : CalendarScreenRace
{
    /// <summary>
    /// The caption above the time. ShowLock rewrites it, because for a locked race the time belongs
    /// to another circuit.
    /// </summary>
    private Label mStartsInLabel = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Box(picture =>
        {
            picture.Put<PanelGradientBackground>("Sky", out var sky).Fill();
            sky.Kind = PanelGradientKind.Dusk;
            sky.Head = true;
            sky.FadeHeight = 46;
            sky.SunY = .72f;
            picture.Put("Circuit", out openTrackImage).Fill(78, 66, 78, 46);
            openTrackImage.Next = true;
        }).Fill(0, 0, 0, 222);
        // Covers only the picture and ends above the entry button, so that a touch there doesn't
        // open the details.
        ui.ClickableBox(out detailsButton, _ => { }).Fill(0, 0, 0, 222);
        ui.Text(out position, "", TextStyles.HugeName with { Slant = Theme.SlantPerHeight }).At(20, 12, 110, 84);
        ui.Flag(out flag, 40).Right(20, 20, 40, 28);
        ui.Text(out pointsLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(76, 25, 120, 18);
        ui.Title(out trackName).AlongBottom(40, 210, 24, 24);
        ui.Body(out details).AlongBottom(46, 163, 24, 24);

        // Set inside the lambda and used after it, so it needs a value first. The box has to be
        // built before the fields below take the label.
        Label timer = null!;
        ui.Box(countdown =>
        {
            countdown.Small(out mStartsInLabel, Texts.StartsIn).AlongTop(18).ShrinkToFit(11);
            countdown.Title(out timer).AlongBottom(40);
        }).BottomLeft(24, 93, 236, 57).GetNode(out var starts);
        // Has the same corner as the box with the start time. Setup shows one or the other,
        // depending on whether the player is queued.
        ui.Countdown(out raceCountdown).BottomLeft(24, 93, 200, 40).GetNode(out var queued);
        enterRaceTimer = timer;
        ui.Small(Texts.FirstPlace).BottomRight(24, 132, 104, 18);
        ui.Name(out prizeMoneyLabel).BottomRight(24, 102, 104, 22);
        ui.Add(out UIPrimaryPurchaseButton pay).AlongBottom(56, 16, 16, 6);
        ui.Row(lockedRow =>
        {
            lockedRow.Icon("lock", 18, TextColour.Soft);
            lockedRow.TextLine(out lockedText).Grow().ShrinkToFit(13);
        }, 12).Pad(20, 0, 20, 0).AlongBottom(56, 16, 16, 16).On(Surface.SunkenArea).Hidden().GetNode(out var locked);
        enterRaceButton = pay;
        // The pay button is also in openObjects. ShowLock runs later in Setup, so it decides in
        // the end whether the button is visible. The start time is only in this group and
        // therefore stays visible for a locked race.
        enterRaceObjects = [starts, pay.Node];
        raceCountdownObjects = [queued];
        openObjects = [pay.Node];
        lockedObjects = [locked];
        // Both fields hold the same image, so Setup can set both outlines as usual, and ShowLock
        // switches the image's style instead of swapping images.
        lockedTrackImage = openTrackImage;
        upcomingTimer = timer;
        detailsButton.Clicked.AddPermanent(OnDetailsButton);
    }

    protected override void ShowLock(bool locked)
    {
        base.ShowLock(locked);
        // Undoes the fading by the base method, which has to run first. Here the image, the
        // caption and the row with the padlock show the lock instead.
        Node.SetGraphicsAlpha(1);
        openTrackImage.Locked = locked;
        if (locked)
            mStartsInLabel.Text = Localisation.Format(Texts.CircuitStartsIn,
                Localisation.GetTextOrKey(Game.instance.raceQueueManager.GetCircuitOfNextEnterableRace()?.Name ?? ""));
        else
            mStartsInLabel.SetLocalisedText(Texts.StartsIn);
    }

    protected override void ShowDetails(Circuit circuit, int laps) =>
        details.SetLocalisedText(Texts.LapsAndTip, laps, circuit.Tip);
}

/// <summary>An empty slot on the starting grid.</summary>
public sealed class EmptyStartingGridSlot : Graphic
{
    /// <summary>
    /// Paints with colours of its own, so the graphic's alpha has to be multiplied in, or fading
    /// would have no effect. At an alpha of 128, the dark area gets .42 * 128 / 255, about .21.
    /// </summary>
    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        // The four values are left, top, right and bottom, so the area leaves 6 free on each side
        // except the right.
        canvas.Fill(new SkiaSharp.SKRect(6, 6, rect.Width, rect.Height - 6),
            Theme.DarkestNavy.Alpha(.42f * Color.Alpha / 255));
        canvas.DrawGridSlotMarking(rect, Theme.Bone.Alpha(.86f * Color.Alpha / 255));
    }
}
