using Career;

/// <summary>The races of the championship, the next one on pole, and the way onto its grid.</summary>
public class CalendarScreen : UIScreen
{
    public UIChampionship championshipWidget;
    public UISeries seriesWidget;
    public Button prizesButton, cancelButton;
    public CalendarScreenRace[] races;
    public CalendarScreenEnteredRace enteredRace;
    private ScrollView _grid = null!;

    /// <summary>What the calendar shows: the player's championship and where he stands in it.</summary>
    public static Func<CalendarState> State { get; set; } = () => new();

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.Calendar;
        navBarSettings = new() { showContinueButton = false };
        page.Standing(row =>
        {
            row.Add(out championshipWidget).Grow();
            row.Add(out seriesWidget).Hidden();
            row.Button(out prizesButton, Texts.RulesAndPrizes, "info");
        });
        races = new CalendarScreenRace[8];
        page.Next(panel =>
        {
            panel.Add(out CalendarPoleRace pole).Fill();
            races[0] = pole;
        });
        page.Grid(out _grid, slots =>
        {
            for (var i = 1; i < races.Length; i++) slots.Add(out races[i]);
        });
        page.Add(out enteredRace).Fill(24, 176, 24, 24).Hidden();
        cancelButton = enteredRace.cancelButton;
    });

    public override void OnStart()
    {
        base.OnStart();
        prizesButton.Clicked.Add(OnPrizes);
        cancelButton.Clicked.Add(OnCancelRaceButton);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        backButtonInteractable = true;
        enteredRace.SetActive(false);
        Setup();
        CalendarState.NextRaceUpdated += SetupRaces;
    }

    public override void OnExit()
    {
        base.OnExit();
        CalendarState.NextRaceUpdated -= SetupRaces;
    }

    public void Setup()
    {
        var state = State();
        championshipWidget.Setup(state.Championship);
        championshipWidget.SetupPoints(state.Points, state.Championship);
        seriesWidget.Setup(state.Series);
        if (!UIGame.Current.InRaceQueue) SetupRaces();
        else OnEnteredRace(state.CircuitOf(state.Championship.Races[state.NextRace]), 1);
    }

    /// <summary>From the next race on, round the whole calendar, until the next race comes again or the slots are full.</summary>
    public void SetupRaces()
    {
        var state = State();
        var championship = state.Championship;
        var count = championship.Races.Count;
        if (championship.IsTutorialChampionship())
        {
            for (var k = 0; k < races.Length; k++) races[k].SetActive(k < 2);
            races[0].Setup(state, championship.Races[1], 1, 0, true, 1);
            races[1].Setup(state, championship.Races[0], 1, 1, false, 0);
            return;
        }
        for (var k = 0; k < races.Length; k++)
        {
            var shown = k <= count;
            races[k].SetActive(shown);
            if (!shown) continue;
            var race = (state.NextRace + k) % count;
            races[k].Setup(state, championship.Races[race], 1, race, k == 0, k);
        }
    }

    public void OnEnteredRace(CircuitEntry? circuit, int inMode)
    {
        backButtonInteractable = false;
        enteredRace.SetActive(true);
        enteredRace.Setup(circuit, inMode);
        foreach (var race in races) race.SetActive(false);
    }

    public void OnCancelRaceButton()
    {
        if (!UIGame.Current.InRaceQueue) return;
        State().LeaveQueue();
        OnRemovedFromRaceQueue();
    }

    public void OnRemovedFromRaceQueue()
    {
        enteredRace.SetActive(false);
        backButtonInteractable = true;
        Setup();
    }

    private void OnPrizes() { }
}

/// <summary>Where the player stands in the championship, as the calendar needs it.</summary>
public class CalendarState
{
    public static event Action? NextRaceUpdated;
    public static void RaiseNextRaceUpdated() => NextRaceUpdated?.Invoke();

    public ChampionshipData Championship = new();
    public SeriesData Series = new();
    public int NextRace, Points, FirstPrize, MaximumPoints, EnterRaceButtonDisableSeconds = 10;

    /// <summary>How many races of this championship the player has results for.</summary>
    public int Results;

    public Func<ChampionshipData.CircuitAndLayout, CircuitEntry?> CircuitOf = _ => null;
    public Func<ChampionshipData.CircuitAndLayout, int> LapsOf = _ => 24;

    /// <summary>Until the next start in a game mode.</summary>
    public Func<int, TimeSpan> TimeToRace = _ => default;
    public Action LeaveQueue = () => { };

    /// <summary>Pays the fee for a race and queues for it; calls back when that is done.</summary>
    public Action<int, int, Action> PayForRace = (_, _, done) => done();

    public bool IsLocked(int race) => !Championship.IsTutorialChampionship() && race > Results;
}

/// <summary>One race of the calendar, as a slot on the grid.</summary>
public class CalendarScreenRace : UIElement
{
    public Label position, trackName, details, upcomingTimer;
    public Flag flag;
    public Button detailsButton;
    public Node[] lockedObjects, openObjects;
    public CircuitSign lockedTrackImage, openTrackImage;
    [NotBuilt("Only the next race can be entered.")] public Button? enterRaceButton, reenterRaceButton;
    [NotBuilt("Only the next race can be entered.")] public Label? entryFeeLabel, prizeMoneyLabel, tokenFeeLabel, enterRaceTimer, raceCountdown;
    [NotBuilt("Only the next race can be entered.")] public Node? tokenFeeObject;
    [NotBuilt("Only the next race can be entered.")] public Node[]? enterRaceObjects, raceCountdownObjects;
    [NotBuilt("Results are shown after a race.")] public Node[]? completedObjects, maxPoints;
    public Node[] upcomingRaceObjects;
    protected Label lockedText = null!;

    protected CalendarState mState = null!;
    protected CircuitEntry? mCircuit;
    private int mRaceIndex, mLastSecond, mMode;
    private TimeSpan mAdditionalSeconds;
    private bool mIsNextRace, mIsInQueue;

    protected override void Layout(Ui ui)
    {
        ui.Put<GridSlotLook>("Slot", out _).Fill();
        ui.Press(out detailsButton, _ => { }).Fill(6, 6, 0, 6);
        ui.Text(out position, "", Cut.Clock).At(18, 12, 60, 40);
        ui.Flag(out flag, 28).Right(14, 16, 28, 19.6f);
        ui.Put("Circuit", out openTrackImage).Fill(56, 58, 46, 92);
        ui.Put("LockedCircuit", out lockedTrackImage).Fill(56, 58, 46, 92);
        lockedTrackImage.Locked = true;
        ui.Icon("lock", 18, Ink.Faint).Right(50, 17, 18, 18).As(out var padlock);
        ui.Heading(out trackName).AlongFoot(26, 39, 18, 14);
        ui.Row(foot =>
        {
            foot.Words(out details).Grow();
            foot.Row(time =>
            {
                time.Icon("clock", 16, Ink.Soft);
                time.Name(out upcomingTimer);
            }).As(out var open);
            foot.Words(out lockedText, "", Ink.Faint).As(out var locked);
            (openObjects, lockedObjects) = ([open, openTrackImage.Node], [locked, lockedTrackImage.Node, padlock]);
        }).AlongFoot(24, 14, 18, 14);
        upcomingRaceObjects = [];
        detailsButton.Clicked.Wire(OnDetailsButton);
    }

    protected override void OnDeactivate() => mCircuit = null;

    public void Setup(CalendarState state, ChampionshipData.CircuitAndLayout race, int inMode, int race_index, bool is_next_race, int offset)
    {
        mState = state;
        (mMode, mRaceIndex, mIsNextRace, mLastSecond) = (inMode, race_index, is_next_race, int.MinValue);
        mIsInQueue = UIGame.Current.InRaceQueue;
        mCircuit = state.CircuitOf(race);
        GameUtility.SetActive(upcomingRaceObjects, !is_next_race);
        GameUtility.SetActive(enterRaceObjects, is_next_race && !mIsInQueue);
        GameUtility.SetActive(raceCountdownObjects, is_next_race && mIsInQueue);

        mAdditionalSeconds = TimeSpan.FromSeconds((double)offset * state.Championship.WaitTime);
        var locked = inMode == 1 && state.IsLocked(race_index);
        GameUtility.SetActive(lockedObjects, locked);
        GameUtility.SetActive(openObjects, !locked);
        Node.Pale(locked ? .62f : 1);
        position.Text = $"{offset + 1}";
        if (mCircuit != null)
        {
            trackName.Say(mCircuit.Name);
            flag.SetNationality(Countries.ByIndex(mCircuit.Country));
            openTrackImage.Outline = lockedTrackImage.Outline = OutlineArt.Named(mCircuit.Outline);
        }
        details.Say(Texts.LapCount, state.LapsOf(race));
        var before = state.CircuitOf(state.Championship.Races[Math.Max(0, Math.Min(state.Results, state.Championship.Races.Count - 1))]);
        lockedText.Say(Texts.AfterRace, 0, Localisation.WordsOf(before?.Name ?? ""));
        ShowCosts(state);
        UpdateCountdown();
    }

    protected virtual void ShowCosts(CalendarState state) { }

    protected override void OnFrame() => UpdateCountdown();

    private void UpdateCountdown()
    {
        if (mState == null) return;
        var left = mState.TimeToRace(mMode);
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        if (!mIsNextRace) GameUtility.FormatTimeSpan(left + mAdditionalSeconds, upcomingTimer);
        else if (mIsInQueue && raceCountdown != null) raceCountdown.Text = $"{left.Minutes:00}:{left.Seconds:00}";
        else if (enterRaceTimer != null)
        {
            enterRaceTimer.Text = left.TotalHours < 1 ? $"{left.Minutes:00}:{left.Seconds:00}" : GameUtility.FormatTimeSpan(left);
            var open = left.TotalSeconds > mState.EnterRaceButtonDisableSeconds || mState.Championship.IsTutorialChampionship();
            GameUtility.SetInteractable(enterRaceButton, open);
            GameUtility.SetInteractable(reenterRaceButton, open);
        }
    }

    public void OnEnterRace() => mState.PayForRace(mMode, mRaceIndex, OnPaidForRace);

    public void OnPaidForRace()
    {
        if (UIManager.instance.currentScreen is CalendarScreen calendar) calendar.OnEnteredRace(mCircuit, mMode);
    }

    /// <summary>Tells more about a circuit.</summary>
    public static Action<CircuitEntry> ShowTrackInfo { get; set; } = _ => { };

    public void OnDetailsButton()
    {
        if (mCircuit != null) ShowTrackInfo(mCircuit);
    }
}

/// <summary>The next race: large, with its prize, its clock and the way in.</summary>
public sealed class CalendarPoleRace : CalendarScreenRace
{
    protected override void Layout(Ui ui)
    {
        ui.Box(picture =>
        {
            picture.Put<FieldLook>("Sky", out var sky).Fill();
            (sky.Kind, sky.Head, sky.Sinks, sky.SunY) = (Field.Dusk, true, 46, .72f);
            picture.Put("Circuit", out openTrackImage).Fill(78, 66, 78, 46);
            openTrackImage.Next = true;
        }).Fill(0, 0, 0, 222);
        ui.Press(out detailsButton, _ => { }).Fill(0, 0, 0, 222);
        ui.Text(out position, "", Cut.Board with { Lean = Theme.Lean }).At(20, 12, 110, 84);
        ui.Flag(out flag, 40).Right(20, 20, 40, 28);
        ui.Title(out trackName).AlongFoot(40, 200, 24, 24);
        ui.Words(out details).AlongFoot(23, 176, 24, 24);

        ui.Small(Texts.StartsIn).Foot(24, 132, 150, 18);
        ui.Clock(out var timer).Foot(24, 93, 200, 40).As(out var starts);
        ui.Clock(out raceCountdown).Foot(24, 93, 200, 40).As(out var queued);
        enterRaceTimer = timer;
        ui.Small(Texts.FirstPlace).FootRight(24, 132, 104, 18);
        ui.Name(out prizeMoneyLabel).FootRight(24, 102, 104, 22);
        ui.Pay(out enterRaceButton, Texts.EnterRace, main: true).AlongFoot(56, 16, 16, 6).Part(out entryFeeLabel, "Price");
        ui.Text(out tokenFeeLabel, "", Cut.Button).Hidden().As(out tokenFeeObject);
        ui.Words(out lockedText).Hidden();
        (enterRaceObjects, raceCountdownObjects, upcomingRaceObjects) = ([starts, enterRaceButton.Node], [queued], []);
        (openObjects, lockedObjects) = ([], []);
        lockedTrackImage = openTrackImage;
        upcomingTimer = timer;
        entryFeeLabel.TintSprites = true;
        detailsButton.Clicked.Wire(OnDetailsButton);
        enterRaceButton.Clicked.Wire(OnEnterRace);
    }

    protected override void ShowCosts(CalendarState state)
    {
        var championship = state.Championship;
        entryFeeLabel!.Text = $"{UIConstants.CASH_ICON} {championship.RaceEntryFee * 1000L:N0}";
        tokenFeeObject!.SetActive(championship.RaceEntryFeeTokens >= 1);
        tokenFeeLabel!.Text = $"{UIConstants.TOKEN_ICON} {championship.RaceEntryFeeTokens}";
        prizeMoneyLabel!.Text = $"{UIConstants.CASH_ICON} +{state.FirstPrize * 1000L:N0}";
    }
}

/// <summary>A grid slot painted on tarmac: a line at the front with two short returns.</summary>
public sealed class GridSlotLook : Graphic
{
    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        canvas.Fill(new SkiaSharp.SKRect(6, 6, rect.Width, rect.Height - 6), Theme.Ink0.Alpha(.42f * Color.Alpha / 255));
        using var line = new SkiaSharp.SKPaint { Color = Theme.Bone.Alpha(.86f * Color.Alpha / 255) };
        canvas.DrawRect(0, 0, 6, rect.Height, line);
        canvas.DrawRect(6, 0, 40, 6, line);
        canvas.DrawRect(6, rect.Height - 6, 40, 6, line);
    }
}

/// <summary>The race that the player has entered, until it starts.</summary>
public class CalendarScreenEnteredRace : UIElement
{
    public Label trackName, prizeMoneyLabel, raceCountdown;
    public CircuitSign trackImage;
    public Flag flag;
    public Animator animator;
    public CalendarScreenDriverStrategy drivers1, drivers2;
    public Node tipContainer;
    public Button cancelButton;
    private int mMode, mLastSecond;
    private bool mUpdate;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        animator = ui.Node.Add<Animator>();
        ui.Box(place =>
        {
            place.Put<FieldLook>("Sky", out var sky).Fill();
            (sky.Kind, sky.Radius, sky.Sinks) = (Field.Dusk, Theme.PanelCorner, 60);
            place.Put("Circuit", out trackImage).Fill(80, 80, 80, 160);
            trackImage.Next = true;
            place.Flag(out flag, 40).At(24, 24, 40, 28);
            place.Title(out trackName).AlongFoot(40, 88, 24, 24);
            place.Words(Texts.RaceStartsByItself).AlongFoot(23, 58, 24, 24);
        }).AlongLeft(480);
        ui.Column(column =>
        {
            column.Row(row =>
            {
                row.Column(time =>
                {
                    time.Small(Texts.StartsIn);
                    time.Clock(out raceCountdown);
                }, 0).Grow();
                row.Column(prize =>
                {
                    prize.Small(Texts.FirstPlace);
                    prize.Name(out prizeMoneyLabel);
                }, 0);
            }).Tall(60);
            column.Add(out drivers1).Tall(92);
            column.Add(out drivers2).Tall(92);
            column.Body(Texts.TyresTip).As(out tipContainer);
            column.Space();
            column.Row(row => row.Button(out cancelButton, Texts.LeaveQueue), along: Align.End).Tall(48);
        }, 16).Pad(24).Fill(480);
    }

    public void Setup(CircuitEntry? circuit, int inMode)
    {
        (mMode, mLastSecond, mUpdate) = (inMode, -1, true);
        animator.SetBool("Reveal", true);
        var state = CalendarScreen.State();
        if (circuit != null)
        {
            trackName.Say(circuit.Name);
            flag.SetNationality(Countries.ByIndex(circuit.Country));
            trackImage.Outline = OutlineArt.Named(circuit.Outline);
        }
        prizeMoneyLabel.Text = $"{UIConstants.CASH_ICON} +{state.FirstPrize * 1000L:N0}";
        var beginner = state.Championship.ID < 2;
        GameUtility.SetActive([drivers1.Node, drivers2.Node], !beginner);
        tipContainer.SetActive(beginner);
        if (beginner) return;
        drivers1.Setup(0);
        drivers2.Setup(1);
    }

    protected override void OnDeactivate() => mUpdate = false;

    protected override void OnFrame()
    {
        if (!mUpdate) return;
        if (!UIGame.Current.InRaceQueue)
        {
            if (UIManager.instance.currentScreen is CalendarScreen calendar) calendar.OnRemovedFromRaceQueue();
            return;
        }
        var left = CalendarScreen.State().TimeToRace(mMode);
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        raceCountdown.Text = $"{left.Minutes:00}:{left.Seconds:00}";
    }
}

/// <summary>A car's driver and strategy on the list for a race.</summary>
public class CalendarScreenDriverStrategy : UIElement
{
    public HeadPicture driver;
    public Label driverName, strategy;
    public Button changeStrategyButton;
    private int mCarIndex;

    /// <summary>Driver and strategy of one of the player's cars, and the page on which the strategy is changed.</summary>
    public static Func<int, (DriverFace Driver, string Strategy)?> Car { get; set; } = _ => null;
    public static Action<int> ChangeStrategy { get; set; } = _ => UIManager.instance.ChangeScreen(UIScreenType.DriverStrategyOptionsScreen);

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Head", out driver).AlongLeft(108);
        ui.Row(row =>
        {
            row.Column(words =>
            {
                words.Heading(out driverName);
                words.Small(out strategy);
            }, 0).Grow();
            row.Button(out changeStrategyButton, Texts.Change, "swap");
        }).Fill(124, 0, 16);
        driverName.Plain = true;
        changeStrategyButton.Clicked.Wire(OnStrategyButton);
    }

    public void Setup(int car_index)
    {
        mCarIndex = car_index;
        if (Car(car_index) is not { } car) return;
        driver.Look = car.Driver.Portrait;
        driver.Team = UICharacterPortraitBody.PlayersColours()?.Primary;
        driverName.Text = car.Driver.Last;
        strategy.Say(car.Strategy);
    }

    public void OnStrategyButton() => ChangeStrategy(mCarIndex);
}

public class CalendarPopupDialog : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Sign("calendar");
        dialog.Title(Texts.Calendar);
        dialog.Buttons(buttons => backButtons = [buttons.Main(Texts.Okay).Button()]);
    });

    public override void OnBackButton() => Hide();
}
