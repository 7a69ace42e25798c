using Career;

/// <summary>
/// The week's tournament: today's circuit fills the page, with all days in a row below it. At the
/// right are the player's results so far, and the car that he can buy with tournament tokens.
/// </summary>
public class MastersEventScreen : UIScreen
{
    public Label dayText, trackName, points, position, tournamentTokens, timerText, timer, prizeName;
    public Flag flag;
    public CircuitOutlineGraphic circuit;
    public UIDayResult[] todaysResults;
    public UIDayEntry[] dayEntries;
    public Button raceButton, calendarButton, storeButton, cancelButton, leaderboardButton;
    public CarViewImage carRender;
    public Node saleBanner;
    public TournamentIntroduction intro;
    private int mLastSecondDayTimer;

    /// <summary>
    /// The ID of the prize livery if the player sees it here for the first time;
    /// otherwise null. The livery is marked as new until he leaves the page.
    /// </summary>
    private int? mNewPrizeLiveryID;

    private static TournamentManager Tournament => Game.instance.tournamentManager;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    /// <summary>Whether the player waits for a race of the tournament.</summary>
    public static bool IsQueued => Queue.queuedMode == GameModes.Tournament;

    public override bool hasNextRaceCountdown => IsQueued;

    protected override void Layout(UIBuilder ui) => ui.LayoutMenuPage(page =>
    {
        screenName = Texts.Tournament;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Put("Circuit", out circuit).Fill(330, 204, 420, 180);
        circuit.Next = true;
        page.Ui.Row(head =>
        {
            head.Flag(out flag, 30);
            head.TextLine(out dayText, "", TextColour.Bone);
        }, 12).At(24, 92, 400, 24);
        page.Ui.LargeText(out trackName).At(24, 116, 820, 84).ShrinkToFit(56);
        page.Ui.Column(results => todaysResults = results.AddMany<UIDayResult>(TournamentManager.NUMBER_RACES_PER_DAY),
            8).At(24, 236, 288, 200);
        dayEntries = page.Ui.LayoutWeekDays(TournamentSchedule.RaceDayCount);
        page.Ui.LayoutPointsAndPlace(out leaderboardButton, out points, out position);
        page.Ui.LayoutPrize(out carRender, out prizeName, prize =>
        {
            prize.Tag(out _, Texts.New).FitToContent(true, false).At(12, 14, 60, 26).GetNode(out saleBanner);
            prize.Name(out tournamentTokens, "", TextColour.Soft).AlongBottom(22, 20, 24, 150);
            prize.Button(out storeButton, Texts.Store).BottomRight(16, 18, 108, 48);
        });
        page.Ui.Row(next =>
        {
            next.Icon("clock", 16, TextColour.Soft);
            next.TextLine(out timerText);
            next.Text(out timer, "", TextStyles.SlantedNameMedium);
        }, 8, Align.End).BottomRight(24, 84, 352, 24);
        page.Ui.MainButton(out raceButton, Texts.EnterRace).BottomRight(24, 16, 352, 56);
        page.Ui.Button(out calendarButton, " ", "calendar").FitToContent(true, false).BottomLeft(24, 172, 300, 48);
        page.Ui.Button(out cancelButton, Texts.LeaveQueue).BottomRight(24, 16, 352, 56);
        page.Ui.Add(out intro).Fill().Hidden();
    });

    public override void OnStart()
    {
        base.OnStart();
        raceButton.Clicked.Add(OnRaceButton);
        calendarButton.Clicked.Add(OnCalendarButton);
        cancelButton.Clicked.Add(OnCancelQueuedRaceButton);
        storeButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.MastersStoreScreen));
        leaderboardButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.MastersLeaderboardScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (LeaveIfTournamentEnded()) return;
        EmbeddedMatchServer.Open();
        intro.ShowIfUnread();
        Game.instance.tournamentLeaderboards.GetLeaderboardsAsync(isFetched =>
        {
            if (isFetched && UIManager.instance.currentScreen == this) ShowStanding();
        });
    }

    public override void OnExit()
    {
        base.OnExit();
        carRender.Release();
        mNewPrizeLiveryID = null;
    }

    /// <summary>
    /// Opens the tournament's shop if the tournament is over. From there the player can't go back to this page.
    /// </summary>
    private bool LeaveIfTournamentEnded()
    {
        if (Tournament.TournamentActive) return false;
        dontAddToBackStack = true;
        // Opens the shop only once, because it may take a while to load.
        if (UIManager.instance is { isChangingScreen: false } ui && ui.currentScreen == this)
            ui.ChangeScreen(UIScreenType.MastersStoreScreen);
        return true;
    }

    public override void Refresh()
    {
        base.Refresh();
        if (!Tournament.TournamentActive) return;
        var today = Tournament.GetCircuit(Tournament.DayIndex)!;
        var results = Tournament.GetResults(Tournament.DayIndex);
        dayText.SetLocalisedText(Texts.DayOfDays, Tournament.DayIndex + 1, Tournament.TournamentLength);
        trackName.SetLocalisedText(today.Name);
        flag.SetNationality(today.Country);
        circuit.Outline = CircuitDetailsLookup.GetOutline(today);
        for (var race = 0; race < todaysResults.Length; race++)
            todaysResults[race].SetResult(race, results.ElementAtOrDefault(race));
        for (var day = 0; day < dayEntries.Length; day++)
        {
            dayEntries[day].SetActive(day < Tournament.TournamentLength);
            if (day < Tournament.TournamentLength) dayEntries[day].Setup(Tournament.DayIndex, day);
        }
        ShowRaceButtons();
        ShowStanding();
        ShowPrize();
    }

    /// <summary>
    /// Shows the button that enters a race or leaves the queue, and how many of today's races the player has driven.
    /// </summary>
    private void ShowRaceButtons()
    {
        mLastSecondDayTimer = -1;
        raceButton.SetActive(!IsQueued);
        cancelButton.SetActive(IsQueued);
        var label = calendarButton.Label;
        if (Tournament.RaceAvailable)
            label.SetLocalisedText(Texts.RacesToday, Tournament.RacesCompletedToday,
                TournamentManager.NUMBER_RACES_PER_DAY);
        else
            label.SetLocalisedText(Texts.BothRacesRun);
        ShowCountdown();
    }

    private void ShowStanding()
    {
        points.Text = $"{Tournament.PlayerPoints}";
        position.Text = Tournament.PlayerPlaceText;
    }

    private void ShowPrize()
    {
        var livery = CarRenderManager.instance.GetLivery(Tournament.longStore?.liveryID ?? -1);
        // After the number of the player's tokens, shows the livery's price or, if he owns the livery, says so.
        var priceText = livery == null ? ""
            : InventoryManager.IsLiveryOwned(livery.ID) ? $"   {Localisation.Localise(Texts.Yours)}"
            : livery.TournamentTokens > 0 ? $" / {livery.TournamentTokens:N0}"
            : "";
        GameUtility.SetOptionalTextIntValue(tournamentTokens, Game.instance.financeManager.tournamentTokens,
            UIConstants.TOURNAMENT_TOKEN_ICON, GameUtility.NumberMode.Abbreviation);
        tournamentTokens.Text += priceText;
        carRender.Setup(livery);
        prizeName.SetLocalisedText(livery?.NameCVNID ?? "");
        if (livery != null && Preferences.GetText(PreferenceKeys.LastSeenTournamentLiveryId) != $"{livery.ID}")
        {
            mNewPrizeLiveryID = livery.ID;
            Preferences.SetText(PreferenceKeys.LastSeenTournamentLiveryId, $"{livery.ID}");
            Preferences.Save();
        }
        saleBanner.SetActive(livery != null && livery.ID == mNewPrizeLiveryID);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (LeaveIfTournamentEnded()) return;
        intro.OnUpdate();
        ShowCountdown();
    }

    private void ShowCountdown()
    {
        var starts = IsQueued || Tournament.HasRaceLeftToday;
        var left = starts ? Queue.GetMastersTournamentCountdownSeconds() : Tournament.TimeTillNextTick;
        if (!left.HasSecondChanged(ref mLastSecondDayTimer)) return;
        timerText.SetLocalisedText(IsQueued ? Texts.YouStartIn
            : starts ? Texts.NextStartIn
            : Tournament.DayEndCountdownText);
        UpdateRaceButton(raceButton);
        if (IsQueued)
            timer.Text = RaceCountdownTexts.Text(left);
        else
            GameUtility.FormatTimeSpan(left, timer);
    }

    public static void OnCalendarButton()
    {
        if (UIHomeScreenRaceButton.IsTeamReady()) UIManager.instance.ChangeScreen(UIScreenType.MastersCalendarScreen);
    }

    private void OnRaceButton()
    {
        if (UIHomeScreenRaceButton.IsTeamReady()) EnterRaceQueue(Refresh);
    }

    public static void UpdateRaceButton(Button button)
    {
        var label = button.Label;
        button.Interactable = RaceCountdownTexts.ShowWhetherRaceCanBeEntered(label, GameModes.Tournament);
        // If the player waits for a race of the tournament, the label must not say that he waits for another race.
        if (IsQueued) label.SetLocalisedText(Texts.EnterRace);
    }

    /// <param name="onEntered">Called when the player has paid and waits for the next start.</param>
    public static void EnterRaceQueue(Action onEntered)
    {
        if (!RaceEventsScreen.AreBothCarsReadyToRace()) return;
        Queue.PayForRace(GameModes.Tournament, () =>
        {
            Queue.EnterRaceQueue(GameModes.Tournament);
            onEntered();
        });
    }

    /// <summary>
    /// Call when the game has entered a race of the tournament by itself. The player may be on any page at the time.
    /// </summary>
    public static void UpdatePageAfterAutomaticEntry()
    {
        if (!UIManager.InstanceExists) return;
        var ui = UIManager.instance;
        // Close the tournament calendar and the page for creating a lobby. In a lobby,
        // the player couldn't drive the race that he has entered.
        if (ui.IsScreenOpen(UIScreenType.MastersCalendarScreen) || ui.IsScreenOpen(UIScreenType.CreateLobbyScreen))
        {
            ui.dialogBoxManager.CloseAll();
            ui.OnBackButton();
        }
        // Nothing can be bought while the player waits for a race.
        else if (ui.currentScreen is StoreScreen or MastersStoreScreen or LiveryStoreScreen)
        {
            ui.RefreshCurrentPage();
            PurchasesDisabledDialogBox.ShowOrHide(ui.currentScreen.navBarSettings.showPurchaseDisabledWarning);
        }
    }

    private void OnCancelQueuedRaceButton()
    {
        if (IsQueued) Queue.RemoveFromQueue(false);
    }
}

/// <summary>
/// One of a day's races: the team's place and points, or an empty grid slot if the team hasn't driven it.
/// </summary>
public class UIDayResult : UIElement
{
    public Label race, positionLabel, pointsLabel;
    private StartingGridSlot mBackground = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 76;
        ui.Put("Slot", out mBackground).Fill();
        ui.Column(texts =>
        {
            texts.Text(out race, "", TextStyles.NameSmall, TextColour.Soft);
            texts.Small(out pointsLabel);
        }, 0, Align.Centre).Fill(20, 8, 88, 8);
        ui.Text(out positionLabel, "", TextStyles.Clock, alignment: Align.End).Fill(90, 0, 14).ShrinkToFit(16);
    }

    /// <param name="index">Which race of the day, from 0.</param>
    public void SetResult(int index, TournamentRaceResult? result)
    {
        var hasResult = result is { HasResults: true };
        race.SetLocalisedText(Texts.TournamentRaceOf, index + 1);
        positionLabel.Text = hasResult ? GameUtility.OrdinalString(result!.position!.Value) : "";
        pointsLabel.SetActive(hasResult);
        if (hasResult) pointsLabel.SetLocalisedText(Texts.PointsTotal, result!.points!.Value);
        mBackground.IsTaken = hasResult;
    }
}

/// <summary>A slot on the starting grid: a line at the front and, if a car stands in it, a dark background.</summary>
public sealed class StartingGridSlot : Graphic
{
    public StartingGridSlot() => CatchesTouches = false;

    public bool IsTaken { get; set => SetAndRepaint(ref field, value); }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (IsTaken) canvas.Fill(rect, Theme.DarkNavy.Alpha(.82f), Theme.CornerRadius);
        canvas.DrawGridSlotMarking(rect, Theme.Bone.Alpha(IsTaken ? 1 : .55f));
    }
}

/// <summary>
/// One day in the tournament's row of days. Today has a light background, and past days show their results.
/// </summary>
public class UIDayEntry : UIElement
{
    public Toggle toggle;
    public Label dayText, result;
    public CircuitOutlineGraphic trackImage;

    protected override void Layout(UIBuilder ui) => ui.SelectableItem(out toggle,
        SelectableItemGraphic.ControlKind.Card, card =>
        {
            card.Put("Circuit", out trackImage).Fill(24, 16, 24, 52);
            card.Name(out dayText).AlongBottom(22, 24, 14, 8);
            card.Small(out result).AlongBottom(18, 8, 14, 8).ShrinkToFit(12);
        }).Fill().With<CanvasGroup>(group => group.CatchesTouches = false);

    public void Setup(int currentDay, int entryDay)
    {
        var tournament = Game.instance.tournamentManager;
        var circuit = tournament.GetCircuit(entryDay);
        var results = tournament.GetResults(entryDay);
        Setup(circuit, currentDay, entryDay);
        if (results.Count > 0)
            result.SetLocalisedText(Texts.PlacesWithPoints, results.Sum(static race => race.points ?? 0),
                string.Join(", ", results.Select(static race => GameUtility.OrdinalString(race.position ?? 0))));
        else if (entryDay < currentDay) result.SetLocalisedText(Texts.NotRaced);
    }

    /// <summary>
    /// Shows a day of a weekly event with the name of its circuit. There
    /// are no results to show, because an event isn't scored day by day.
    /// </summary>
    public void Setup(Circuit? circuit, int currentDay, int entryDay)
    {
        dayText.SetLocalisedText(Texts.DayNumber, entryDay + 1);
        result.SetLocalisedText(circuit?.Name ?? "");
        if (circuit != null) trackImage.Outline = CircuitDetailsLookup.GetOutline(circuit);
        trackImage.Locked = entryDay >= currentDay;
        toggle.SetWithoutEvent(entryDay == currentDay);
        toggle.VisualState.FinishTransitions();
    }
}
