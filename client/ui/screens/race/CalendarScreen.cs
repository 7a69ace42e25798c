using Career;

/// <summary>The races of the championship, the next one on pole, and the way onto its grid.</summary>
public class CalendarScreen : UIScreen
{
    public ChampionshipStanding standing;
    public UIChampionship championshipWidget;
    public UISeries seriesWidget;
    public Button prizesButton, cancelButton;
    public CalendarScreenRace[] races;
    public CalendarScreenEnteredRace enteredRace;

    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    public override bool hasRaceClock => true;

    protected override void Layout(Ui ui) => ui.Ladder(page =>
    {
        screenName = Texts.Calendar;
        navBarSettings = new() { showContinueButton = false };
        page.Standing(row =>
        {
            row.Add(out standing).Grow();
            row.Button(out prizesButton, Texts.RulesAndPrizes, "info");
        });
        championshipWidget = standing.championship;
        seriesWidget = standing.series;
        races = new CalendarScreenRace[8];
        page.Next(panel =>
        {
            panel.Add(out CalendarPoleRace pole).Fill();
            races[0] = pole;
        });
        page.Grid(out _, slots =>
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
        Queue.OnNextRaceUpdated += SetupRaces;
    }

    public override void OnExit()
    {
        base.OnExit();
        Queue.OnNextRaceUpdated -= SetupRaces;
    }

    public void Setup()
    {
        championshipWidget.Setup(Place.currentChampionship);
        seriesWidget.Setup(Place.currentSeries);
        if (Queue.waitsFor is { } mode) OnEnteredRace(Queue.GetEnteredCircuit(), (int)mode);
        else SetupRaces();
    }

    /// <summary>From the next race on, round the whole calendar, until the next race comes again or the slots are full.</summary>
    public void SetupRaces()
    {
        if (enteredRace.Node.ActiveSelf || Place.currentChampionship is not { Races.Count: > 0 } championship) return;
        var count = championship.Races.Count;
        // The top tier races elsewhere every day: its old points belong to other circuits.
        var results = Place.currentSeries is { EndGame: true } ? null : Place.GetChampionshipResultsList(championship);
        var most = Game.instance.seriesManager.GetMaxAvailablePointsForChampionship(championship);
        var tutorial = championship.IsTutorialChampionship();
        for (var k = 0; k < races.Length; k++)
        {
            var shown = tutorial ? k < 2 : k <= count;
            races[k].SetActive(shown);
            if (!shown) continue;

            // The first steps are always taken in the same order.
            var (race, shownRace) = tutorial ? (k, 1 - k) : ((Queue.nextRaceIndex + k) % count, (Queue.nextRaceIndex + k) % count);
            races[k].Setup(championship.Races[shownRace], (int)GameModes.Championship, Place.entryFee, championship.RaceEntryFeeTokens, race,
                results != null && race < results.Count ? results[race] : null, most, k == 0, tutorial ? 1 - k : k);
        }
    }

    public void OnEnteredRace(Circuit? circuit, int inMode)
    {
        backButtonInteractable = false;
        enteredRace.SetActive(true);
        enteredRace.Setup(circuit, inMode);
        foreach (var race in races) race.SetActive(false);
    }

    public void OnCancelRaceButton()
    {
        if (!Queue.isInQueue) return;
        Queue.RemoveFromQueue(false);
        OnRemovedFromRaceQueue();
    }

    public void OnRemovedFromRaceQueue()
    {
        enteredRace.SetActive(false);
        backButtonInteractable = true;
        Setup();
    }

    private static void OnPrizes()
    {
        if (Place.currentChampionship is { } championship) UIManager.instance.dialogBoxManager.GetDialog<ConfirmChampionshipDialogBox>()?.Show(championship, false);
    }
}

/// <summary>One race of the calendar, as a slot on the grid.</summary>
public class CalendarScreenRace : UIElement
{
    public Label position, trackName, details, upcomingTimer, pointsLabel;
    public Flag flag;
    public Button detailsButton;
    public Node[] lockedObjects, openObjects;
    public Node[] upcomingRaceObjects = [];
    public CircuitSign lockedTrackImage, openTrackImage;
    [NotBuilt("Only the next race can be entered.")] public UIPurchaseButton? enterRaceButton;
    [NotBuilt("Only the next race can be entered.")] public Label? prizeMoneyLabel, enterRaceTimer, raceCountdown;
    [NotBuilt("Only the next race can be entered.")] public Node[]? enterRaceObjects, raceCountdownObjects;
    protected Label lockedText = null!;

    private Circuit? mCircuit;
    private int mRaceIndex, mLastSecond, mMode, mDisableSeconds;
    private TimeSpan mAdditionalSeconds;
    private bool mIsNextRace, mIsInQueue, mReady;

    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;
    private static RaceQueueManager Queue => Game.instance.raceQueueManager;

    protected override void Layout(Ui ui)
    {
        ui.Put<GridSlotLook>("Slot", out _).Fill();
        ui.Press(out detailsButton, _ => { }).Fill(6, 6, 0, 6);
        ui.Text(out position, "", Cut.Clock).At(18, 12, 60, 40);
        ui.Flag(out flag, 28).Right(14, 16, 28, 19.6f);
        ui.Text(out pointsLabel, "", Cut.NameS, Ink.Soft, Align.End).Right(54, 17, 100, 18);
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
            foot.Words(out lockedText, "", Ink.Faint).Grow().Shrinks(13).As(out var locked);
            (openObjects, lockedObjects) = ([details.Node, open, openTrackImage.Node, pointsLabel.Node], [locked, lockedTrackImage.Node, padlock]);
            upcomingRaceObjects = [upcomingTimer.Node.Parent!];
        }).AlongFoot(24, 14, 18, 14);
        detailsButton.Clicked.Wire(OnDetailsButton);
    }

    protected override void OnDeactivate() => mCircuit = null;

    public void Setup(ChampionshipData.CircuitAndLayout race, int inMode, int entry_fee, int token_entry_fee, int race_index, int? race_points,
        int total_available_points, bool is_next_race, int offset)
    {
        (mMode, mRaceIndex, mIsNextRace, mLastSecond, mIsInQueue, mReady) = (inMode, race_index, is_next_race, int.MinValue, Queue.isInQueue, true);
        mCircuit = Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout);
        mDisableSeconds = Game.instance.titleDataManager.balanceDataTable.enterRaceButtonDisableSeconds;
        GameUtility.SetActive(upcomingRaceObjects, !is_next_race);
        GameUtility.SetActive(enterRaceObjects, is_next_race && !mIsInQueue);
        GameUtility.SetActive(raceCountdownObjects, is_next_race && mIsInQueue);
        if (inMode == (int)GameModes.Event) SetupEvent(offset);
        else SetupChampionship(race_index, offset);

        position.Text = $"{offset + 1}";
        pointsLabel.Text = race_points is { } points ? $"{points}<color=#8F8BA0> / {Localisation.With(Texts.MaximumPoints, total_available_points)}</color>" : "";
        if (mCircuit != null)
        {
            trackName.Say(mCircuit.Name);
            flag.SetNationality(Countries.ByIndex(mCircuit.Country));
            openTrackImage.Outline = lockedTrackImage.Outline = CircuitLooks.OutlineOf(mCircuit);
            SayDetails(mCircuit, CircuitLooks.Laps(mCircuit, Place.currentChampionship?.RaceLength ?? 0));
        }
        if (Place.currentChampionship is { } current) GameUtility.SetOptionalText(prizeMoneyLabel, ChampionshipLooks.Money(ChampionshipLooks.FirstPrize(current), true));
        if (enterRaceButton != null)
        {
            enterRaceButton.Setup(new() { title = Texts.EnterRace, money = entry_fee, tokens = token_entry_fee, transactionType = Transaction.Type.Debit }, OnEnterRace, true);
            enterRaceButton.OverrideShowFinanceDialogBox(false);
        }
        UpdateCountdown();
    }

    protected virtual void SayDetails(Circuit circuit, int laps) => details.Say(Texts.LapCount, laps);

    private void SetupChampionship(int inRaceIndex, int inOffset)
    {
        var championship = Place.currentChampionship!;
        mAdditionalSeconds = TimeSpan.FromSeconds((double)inOffset * championship.WaitTime);
        var locked = !championship.IsTutorialChampionship() && Place.IsRaceLockedInCurrentChampionship(inRaceIndex);
        ShowLock(locked);
        if (!locked) return;

        // Races open one after the other.
        var before = championship.Races[inRaceIndex - 1];
        lockedText.Say(Texts.AfterRace, 0, Localisation.WordsOf(Game.instance.circuitManager.GetCircuitByLocationNameLayout(before.circuit, before.layout)?.Name ?? ""));
    }

    private void SetupEvent(int inOffset)
    {
        mAdditionalSeconds = TimeSpan.FromSeconds((double)inOffset * (Game.instance.eventManager.GetEventChampionshipData()?.waitTime ?? 0));
        ShowLock(false);
    }

    protected virtual void ShowLock(bool locked)
    {
        GameUtility.SetActive(lockedObjects, locked);
        GameUtility.SetActive(openObjects, !locked);
        Node.Pale(locked ? .62f : 1);
    }

    protected override void OnFrame() => UpdateCountdown();

    private void UpdateCountdown()
    {
        if (!mReady) return;
        var left = mMode == (int)GameModes.Event ? Queue.GetRaceEventCountdownSeconds() : Queue.GetCalendarCountdownSeconds();
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        if (!mIsNextRace) GameUtility.FormatTimeSpan(left + mAdditionalSeconds, upcomingTimer);
        else if (mIsInQueue) GameUtility.SetOptionalText(raceCountdown, RaceClock.Text(left));
        else if (enterRaceTimer != null)
        {
            enterRaceTimer.Text = RaceClock.Text(mMode == (int)GameModes.Event ? left : Queue.GetTimeToOpenRace());
            enterRaceButton?.SetOpenForEntries(left.TotalSeconds > mDisableSeconds || Place.currentChampionship?.IsTutorialChampionship() == true, Math.Max(1, (int)left.TotalSeconds));
        }
    }

    public void OnEnterRace()
    {
        if (mMode == (int)GameModes.Championship && Place.currentChampionship?.IsTutorialChampionship() == true)
        {
            MultiplayerClient.instance.data.SetGameMode(GameModes.Championship);
            Place.raceIndex = mRaceIndex;
            RaceEventsScreen.StartTutorial();
            return;
        }
        MultiplayerClient.instance.data.SetGameMode((GameModes)mMode);
        if (mMode == (int)GameModes.Event) Game.instance.eventManager.selectedRaceIndex = mRaceIndex;
        else Place.raceIndex = mRaceIndex;
        Queue.PayForRace((GameModes)mMode, OnPaidForRace);
    }

    public void OnPaidForRace()
    {
        Queue.Enter((GameModes)mMode);
        if (UIManager.instance.currentScreen is CalendarScreen calendar) calendar.OnEnteredRace(mCircuit, mMode);
    }

    public void OnDetailsButton()
    {
        if (mCircuit != null) UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()?.Show(mCircuit);
    }
}

/// <summary>A clock that runs towards a start: 04:12, and with hours from one hour on.</summary>
public static class RaceClock
{
    public static string Text(TimeSpan left)
    {
        if (left < TimeSpan.Zero) left = TimeSpan.Zero;
        return left.TotalHours < 1 ? $"{left.Minutes:00}:{left.Seconds:00}" : $"{(int)left.TotalHours}:{left.Minutes:00}:{left.Seconds:00}";
    }
}

/// <summary>
/// The next race: large, with its prize, its clock and the way in. While it is locked, the clock runs towards the next one
/// that isn't.
/// </summary>
public sealed class CalendarPoleRace : CalendarScreenRace
{
    private Label mStartsIn = null!;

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
        ui.Text(out pointsLabel, "", Cut.NameS, Ink.Soft, Align.End).Right(76, 25, 120, 18);
        ui.Title(out trackName).AlongFoot(40, 210, 24, 24);
        ui.Body(out details).AlongFoot(46, 163, 24, 24);

        ui.Small(out mStartsIn, Texts.StartsIn).Foot(24, 132, 236, 18).Shrinks(11);
        ui.Clock(out var timer).Foot(24, 93, 200, 40).As(out var starts);
        ui.Clock(out raceCountdown).Foot(24, 93, 200, 40).As(out var queued);
        enterRaceTimer = timer;
        ui.Small(Texts.FirstPlace).FootRight(24, 132, 104, 18);
        ui.Name(out prizeMoneyLabel).FootRight(24, 102, 104, 22);
        ui.Add(out UIMainPurchaseButton pay).AlongFoot(56, 16, 16, 6);
        ui.Row(closed =>
        {
            closed.Icon("lock", 18, Ink.Soft);
            closed.Words(out lockedText).Grow().Shrinks(13);
        }, 12).Pad(20, 0, 20, 0).AlongFoot(56, 16, 16, 16).On(Surface.Well).Hidden().As(out var locked);
        enterRaceButton = pay;
        (enterRaceObjects, raceCountdownObjects) = ([starts, pay.Node], [queued]);
        (openObjects, lockedObjects) = ([pay.Node], [locked]);
        lockedTrackImage = openTrackImage;
        upcomingTimer = timer;
        detailsButton.Clicked.Wire(OnDetailsButton);
    }

    protected override void ShowLock(bool locked)
    {
        base.ShowLock(locked);
        Node.Pale(1);
        openTrackImage.Locked = locked;
        if (locked) mStartsIn.Say(Texts.CircuitStartsIn, 0, Localisation.WordsOf(Game.instance.raceQueueManager.GetNextCircuit()?.Name ?? ""));
        else mStartsIn.Say(Texts.StartsIn);
    }

    protected override void SayDetails(Circuit circuit, int laps) => details.Say(Texts.LapsAndTip, laps, Localisation.Localise(circuit.Tip));
}

/// <summary>A free place on the grid.</summary>
public sealed class GridSlotLook : Graphic
{
    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        canvas.Fill(new SkiaSharp.SKRect(6, 6, rect.Width, rect.Height - 6), Theme.Ink0.Alpha(.42f * Color.Alpha / 255));
        canvas.GridLine(rect, Theme.Bone.Alpha(.86f * Color.Alpha / 255));
    }
}

/// <summary>The race that the player has entered, until it starts.</summary>
public class CalendarScreenEnteredRace : UIElement
{
    private const int FirstWithStrategies = 2;
    private const string ANIM_BOOL = "Reveal";

    public Label trackName, prizeMoneyLabel, raceCountdown;
    public CircuitSign trackImage;
    public Flag flag;
    public Animator animator;
    public CalendarScreenDriverStrategy drivers1, drivers2;
    public Node tipContainer;
    public Button cancelButton;
    public UIHomeScreenCircuitDetails circuitDetails;
    private RaceScene mScene = null!;
    private Node mPlace = null!;
    private GameModes mMode;
    private int mLastSecond;
    private bool mUpdate;

    /// <summary>How wide the picture of the place is; pages with a picture of their own have none here.</summary>
    protected virtual float Picture => 480;

    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        animator = ui.Node.Add<Animator>();
        circuitDetails = ui.Node.Add<UIHomeScreenCircuitDetails>();
        ui.Box(place =>
        {
            place.Put<FieldLook>("Sky", out var sky).Fill();
            (sky.Kind, sky.Radius, sky.Sinks) = (Field.Dusk, Theme.PanelCorner, 60);
            place.Put("Race", out mScene).Fill();
            mScene.Sinks = 130;
            place.Put("Circuit", out trackImage).Fill(80, 80, 80, 160);
            trackImage.Next = true;
            place.Flag(out flag, 40).At(24, 24, 40, 28);
            place.Title(out trackName).AlongFoot(40, 88, 24, 24);
            place.Words(Texts.RaceStartsByItself).AlongFoot(23, 58, 24, 24);
        }).AlongLeft(480).As(out var picture);
        picture.SetActive(Picture > 0);
        ui.Column(column =>
        {
            if (Picture == 0) column.Words(Texts.RaceStartsByItself).Shrinks(13);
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
            column.Row(circuitDetails.LayOutDay, 24).Pad(16, 12, 16, 12).On(Surface.Well).Tall(78).As(out mPlace);
            column.Add(out drivers1).Tall(76);
            column.Add(out drivers2).Tall(76);
            column.Column(tips =>
            {
                tips.Body(out var about, "", Ink.Bone);
                circuitDetails.trackBio = [about];
                tips.Space(8);
                tips.Row(tip =>
                {
                    tip.Icon("info", 20, Ink.Faint);
                    tip.Body(out circuitDetails.trackTip, "", Ink.Bone).Grow();
                }, 12).Tall(40);
                tips.Add(out CalendarTutorialTip advice).Tall(52);
                advice.tips = [new("tyres", Texts.TyresTip, "tyre"), new("style", Texts.StyleTip, "speed"), new("engine", Texts.EngineTip, "engine")];
            }).Fit().As(out tipContainer);
            column.Space();
            column.Row(row => row.Button(out cancelButton, Texts.LeaveQueue), along: Align.End).Tall(48);
        }, 12).Pad(24).Fill(Picture);
    }

    public void Setup(Circuit? circuit, int inMode)
    {
        (mMode, mLastSecond, mUpdate) = ((GameModes)inMode, -1, true);
        mPlace.SetActive(circuit != null);
        circuitDetails.Setup(circuit, mMode == GameModes.Event ? Game.instance.eventManager.GetEventChampionshipData() : null);
        animator.SetBool(ANIM_BOOL, true);
        flag.SetActive(circuit != null);
        trackImage.SetActive(circuit != null);
        mScene.SetActive(circuit == null);
        // Where an exhibition is held is drawn when it begins: the own car stands for it.
        if (circuit == null)
        {
            trackName.Say(Texts.ExhibitionRace);
            mScene.Show(Game.instance.player.team.GetLiveryData());
        }
        else
        {
            trackName.Say(circuit.Name);
            flag.SetNationality(Countries.ByIndex(circuit.Country));
            trackImage.Outline = CircuitLooks.OutlineOf(circuit);
        }
        prizeMoneyLabel.Text = ChampionshipLooks.FirstPrize(mMode);
        prizeMoneyLabel.Node.Parent!.SetActive(prizeMoneyLabel.Text.Length > 0);

        var beginner = Place.currentChampionshipID < FirstWithStrategies;
        GameUtility.SetActive([drivers1.Node, drivers2.Node], !beginner);
        tipContainer.SetActive(beginner);
        OnFrame();
        if (beginner) return;
        // Whoever was lent a team leaves his own at home.
        if (EventTeams.HasTeamSelect && Game.instance.eventManager.GetEventTeamData(Game.instance.eventManager.selectedTeamID) is { } lent)
        {
            drivers1.Setup(lent.driversCar1[0], lent.strategyCar1);
            drivers2.Setup(lent.driversCar2[0], lent.strategyCar2);
            return;
        }
        drivers1.Setup(0);
        drivers2.Setup(1);
    }

    protected override void OnDeactivate() => mUpdate = false;

    protected override void OnFrame()
    {
        if (!mUpdate) return;
        var queue = Game.instance.raceQueueManager;
        if (!queue.isInQueue)
        {
            if (UIManager.instance.currentScreen is CalendarScreen calendar) calendar.OnRemovedFromRaceQueue();
            return;
        }
        var left = queue.GetTimeTo(mMode);
        if ((int)left.TotalSeconds == mLastSecond) return;
        mLastSecond = (int)left.TotalSeconds;
        raceCountdown.Text = RaceClock.Text(left);
    }
}

/// <summary>A car's driver and strategy on the list for a race.</summary>
public class CalendarScreenDriverStrategy : UIElement
{
    public UIDriver driver;
    public Label strategy;
    public Button changeStrategyButton;
    private int mCarIndex;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        driver = ui.Node.Add<UIDriver>();
        ui.Put("Head", out driver.head).AlongLeft(108);
        ui.Row(row =>
        {
            row.Column(words =>
            {
                words.Heading(out driver.lastName);
                words.Small(out strategy);
            }, 0).Grow();
            row.Button(out changeStrategyButton, Texts.Change, "swap");
        }).Fill(124, 0, 16);
        driver.lastName.Plain = true;
        changeStrategyButton.Clicked.Wire(OnStrategyButton);
    }

    public void Setup(int car_index)
    {
        mCarIndex = car_index;
        var car = Game.instance.player.team.GetCar(car_index);
        driver.Setup(car.driver);
        driver.head.Team = UICharacterPortraitBody.PlayersColours()?.Primary;
        if (car.strategy?.data?.trait is { } trait) strategy.Say(trait.name);
        changeStrategyButton.SetActive(true);
    }

    /// <summary>Somebody else's driver comes with a strategy of his own.</summary>
    public void Setup(string guest, string guestsStrategy)
    {
        driver.Setup(Game.instance.inventoryManager.GetDriverOrDefaultCard(guest));
        if (Game.instance.inventoryManager.GetStrategyOrDefaultCard(guestsStrategy)?.data?.trait is { } trait) strategy.Say(trait.name);
        changeStrategyButton.SetActive(false);
    }

    public void OnStrategyButton() => DriverStrategyOptionsScreen.OpenWithCarIndex(mCarIndex);
}
