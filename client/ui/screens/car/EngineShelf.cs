/*
 * Shows engines as cards in a scrolling row, for browsing and for fitting them to cars.
 * UIEngineSelectionWidget draws one card and has a Setup for an owned engine and another for one
 * that is still locked. EngineSelectionScreen lists the engines that aren't removed and refills
 * itself when the custom engine manager reports a change. EngineSwapScreen lists the valid owned
 * ones, puts the pressed one into the selected car and submits the team on exit. Both screens
 * reuse their cards: they add some when the list grows and hide the surplus when it shrinks.
 */
using Career;
using VLTShared;

/// <summary>An engine on the shelf: its card, whose cars it drives, and what can be done with it.</summary>
public sealed class UIEngineSelectionWidget : UIElement
{
    /// <summary>
    /// The button strip starts at 340 and is 56 high, which ends exactly at 396. Both screens also
    /// size their scrolling rows by Height, so change these numbers together.
    /// </summary>
    public const float Width = 320, Height = 396;

    public EngineCard engineInfoWidget;
    public Button upgradeButton, infoButton;
    public Node lockedObjects;
    public Label lockedSeriesNumber;
    /// <summary>
    /// The index is the car's index, so an engine that drives both cars shows both faces.
    /// </summary>
    private readonly HeadPicture[] _drivers = new HeadPicture[Team.CAR_COUNT];
    /// <summary>
    /// Starts as an empty action, so that a press before the first Setup does nothing.
    /// </summary>
    private Action _press = () => { };
    /// <summary>
    /// Only the Setup for an owned engine fills this. The info button relies on it, which is why
    /// the other Setup hides that button.
    /// </summary>
    private EngineInventoryItem? _engine;

    public EngineBalanceData? Data { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(Width, Height);
        ui.Add(out engineInfoWidget).At(0, 0, Width, 324);
        ui.Row(faces =>
        {
            for (var car = 0; car < _drivers.Length; car++) faces.Put("Driver", out _drivers[car]).Size(40, 40).Clipped(20);
        }, 6, Align.End).Right(10, 10, 96, 40);
        ui.IconButton(out infoButton, "info", 40, ButtonKind.Bare).Right(4, 98, 40, 40);
        ui.Button(out upgradeButton, " ").Along(56, 340);
        // Takes the same place as the upgrade button. Each Setup shows one of the two and hides
        // the other.
        ui.Row(locked =>
        {
            locked.Icon("lock", 18, Ink.Soft);
            locked.Words(out lockedSeriesNumber, "", Ink.Bone);
        }, 10, Align.Centre).Along(56, 340).As(out lockedObjects);
    }

    protected override void OnCreate()
    {
        // The handler looks up _press when it runs. Setup can therefore give a reused card a new
        // action without adding another handler to the button.
        upgradeButton.Clicked.Wire(() => _press());
        infoButton.Clicked.Wire(() => UIManager.instance.dialogBoxManager.GetDialog<EngineInfoDialogBox>()?.Show(_engine!));
    }

    /// <param name="does">What a press does; the engine that is chosen already says so and can't be pressed.</param>
    public void Setup(EngineInventoryItem engine, string does, bool chosen, Action press)
    {
        (Data, _press, _engine) = (engine.data, press, engine);
        // The card may have shown a locked engine before, so whatever the other Setup hides is
        // switched on again here.
        infoButton.SetActive(true);
        // Null for a bought engine. When it is set, the top speed limit and the modes come from
        // the custom engine and not from the inventory item.
        var custom = engine.isCustomEngine ? Game.instance.userDataManager.customEngine : null;
        // For a bought engine, the modes are the unlocked choices, slot by slot. Two slots with
        // two choices each, of which only the last is locked, give three modes.
        Show(EngineLooks.Of(engine), EngineLooks.NameOf(engine), engine.data.NC, engine.performance, custom != null ? Game.instance.customEngineManager.GetMaxTopSpeed() : engine.maxPerformance,
            engine.reliability, engine.fuelEfficiency, engine.data.Traits.Count, engine.state.UpTraitIdxs.Count,
            custom?.Data.Modes ?? [.. engine.allEngineModes.SelectMany((slot, i) => slot.Ids.Where((_, choice) => engine.IsEngineModeSlotUnlocked(i, choice)))]);
        upgradeButton.SetActive(true);
        upgradeButton.Interactable = !chosen;
        // Finds the label that the button was given in Layout; the button must keep a label below
        // it.
        upgradeButton.Node.FirstBelow<Label>()!.Say(does);
        lockedObjects.SetActive(false);
        var team = Game.instance.player.team;
        for (var car = 0; car < _drivers.Length; car++)
        {
            // A face needs both a matching engine and a driver in the car. The check for a driver
            // also protects the lookup of the portrait below.
            var runs = team.GetCar(car).engine?.itemId == engine.itemId && team.GetCar(car).driver != null;
            _drivers[car].SetActive(runs);
            if (!runs) continue;
            var face = DriverFaces.Of(team.GetCar(car).driver!);
            (_drivers[car].Look, _drivers[car].Quality) = (face.Portrait, face.Quality);
        }
    }

    /// <summary>One that the player doesn't have: it comes with its series.</summary>
    public void Setup(EngineBalanceData engine)
    {
        Data = engine;
        infoButton.SetActive(false);
        // A locked engine shows its base values, no developed traits (such as "0/3") and the first
        // mode of each slot, so each slot needs at least one ID.
        Show(EngineLooks.Of(engine), Localisation.Localise(engine.Name), engine.NC, engine.TopSpeedBase, engine.TopSpeedMax, engine.ReliabilityBase, engine.FuelEfficiencyBase, engine.Traits.Count, 0,
            [.. engine.EngineModes.Select(slot => slot.Ids[0])]);
        upgradeButton.SetActive(false);
        lockedObjects.SetActive(true);
        // UnlockSeries counts from zero, but tiers are shown from one: series 2 reads as tier 3.
        lockedSeriesNumber.Say(Texts.HomeOpensInTier, engine.UnlockSeries + 1);
        // A reused card may still show the drivers of its previous engine.
        foreach (var face in _drivers) face.SetActive(false);
    }

    /// <summary>
    /// The upper limit is never below the current value: with 90 now and a limit of 85, the card
    /// gets 90 for both. Only the first four modes are passed on.
    /// </summary>
    private void Show(EngineLook look, string name, int country, int now, int most, int reliability, int fuel, int traits, int developed, IReadOnlyList<int> modes) =>
        engineInfoWidget.Setup(name, $"{(Nationality.Country)country}", now, Math.Max(now, most), look.First, look.Second, look.Look,
            [new("spanner", Texts.Reliability, $"{reliability}%"), new("fuel", Texts.FuelEfficiency, $"{fuel}%"), new("star", Texts.Traits, $"{developed}/{traits}")],
            [.. modes.Take(4).Select(mode => (SimLocalisation.GetEningeModeID((EngineMode)mode), UIColors.instance.GetEngineModeColor((EngineMode)mode)))]);
}

/// <summary>Every engine there is, the team's own first. What is not there yet says when it comes.</summary>
public class EngineSelectionScreen : UIScreen
{
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engines;
    public Button swapButton, researchButton;
    public Label enginesUnlocked;
    private Template<UIEngineSelectionWidget> _template = null!;

    /// <summary>The engine to show first.</summary>
    public EngineBalanceData? mEngineTarget { get; set; }

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Engines;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Words(out enginesUnlocked, "", Ink.Bone).At(24, 92, 600, 24);
        page.Ui.ScrollRow(out scrollRect, _ => { }, 16).Along(UIEngineSelectionWidget.Height, 132, 24, 0);
        _template = ui.Template<UIEngineSelectionWidget>();
        // One card exists from the start, so OnEnter can fall back on engines[0].
        engines = [_template.Make(scrollRect.Content)];
        page.Second(out swapButton, Texts.ChooseEngine, "swap");
        page.Main(out researchButton, Texts.ResearchPage);
    });

    public static void OpenAt(EngineBalanceData? engine) => UIManager.instance.ChangeScreen(UIScreenType.EngineSelectionScreen, () =>
    {
        if (UIManager.instance.GetScreen<EngineSelectionScreen>() is { } screen) screen.mEngineTarget = engine;
    });

    public override void OnStart()
    {
        base.OnStart();
        swapButton.Clicked.Add(() => EngineSwapScreen.OpenWithCarIndex(0));
        researchButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.PowertrainDevelopmentScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Paired with the removal in OnExit. Without that, each visit would add another call of
        // Setup, and the screen would go on refilling after it was left.
        Game.instance.customEngineManager.Changed += Setup;
        Setup();
        // Comes after Setup, because the search needs filled cards. Hidden cards are passed over,
        // since they may still hold the data of an earlier fill. If nothing matches, the row goes
        // to the first card.
        Run(ScrollTo(engines.Find(card => card.Node.ActiveSelf && card.Data?.ID == mEngineTarget?.ID) ?? engines[0]));
    }

    /// <summary>A row has its length one frame after it was filled.</summary>
    private IEnumerator<Wait> ScrollTo(UIEngineSelectionWidget card)
    {
        yield return Wait.Frame;
        scrollRect.Show(card.Node);
    }

    public override void OnExit()
    {
        Game.instance.customEngineManager.Changed -= Setup;
        // Forgets the target, so that a later visit without one begins at the first card.
        mEngineTarget = null;
        base.OnExit();
    }

    public void Setup()
    {
        var (game, series) = (Game.instance, Game.instance.player.playerChampionshipData.currentSeriesID);
        // True sorts before false, and the sort is stable, so the others keep their order. A
        // custom engine with UnlockSeries 3 stays in its place during series 2 and moves to the
        // front from series 3 on.
        var all = game.balanceDataManager.GetAllEngineBalanceData().Where(engine => !engine.Removed)
            .OrderByDescending(engine => engine.IsCustom && series >= engine.UnlockSeries).ToList();
        while (engines.Count < all.Count) engines.Add(_template.Make(scrollRect.Content));
        for (var i = 0; i < engines.Count; i++)
        {
            engines[i].SetActive(i < all.Count);
            if (i >= all.Count) continue;
            if (game.inventoryManager.GetEngineCard(all[i].ID) is { } owned) engines[i].Setup(owned, Texts.LevelUp, false, () => EngineUpgradeScreen.OpenWithEngine(owned));
            else engines[i].Setup(all[i]);
        }
        // The total travels through a static value and not as an argument, so it is set before the
        // text is.
        StringVariableParser.intValue2 = all.Count;
        enginesUnlocked.Say(Texts.EnginesOfField, game.inventoryManager.Engines.Count);
        // With a single engine there is nothing to swap.
        swapButton.SetActive(game.inventoryManager.Engines.Count > 1);
        researchButton.SetActive(game.customEngineManager.customEngine != null);
    }
}

/// <summary>Which engine drives which car. The team is told when the page is left.</summary>
public class EngineSwapScreen : UIScreenLHSToggleableCarStats
{
    public ScrollView scrollRect;
    public List<UIEngineSelectionWidget> engineWidgets;
    public Button doneButton;
    private Template<UIEngineSelectionWidget> _template = null!;
    /// <summary>
    /// True once an engine has been fitted during this visit; OnExit reads it to decide whether to
    /// submit the team.
    /// </summary>
    private bool mDirtyFlag;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.ChooseEngine;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out car1Toggle, Texts.Car1);
            tabs.Tab(out car2Toggle, Texts.Car2);
        }).At(30, 88, 352, 40);
        page.Ui.Box(stats =>
        {
            stats.Add(out UICarStatsWidget figures).Fill(24, 12, 24, 12);
            carStatsWidget = figures;
        }).At(24, 140, 364, 324).On(Surface.Panel);
        page.Ui.ScrollRow(out scrollRect, _ => { }, 16).Along(UIEngineSelectionWidget.Height, 140, 412, 0);
        _template = ui.Template<UIEngineSelectionWidget>();
        engineWidgets = [_template.Make(scrollRect.Content)];
        page.Main(out doneButton, Texts.Continue);
    });

    public static void OpenWithCarIndex(int car) => UIManager.instance.ChangeScreen(UIScreenType.EngineSwapScreen, () => UIManager.instance.GetScreen<EngineSwapScreen>()?.SetCarIndex(car));

    public override void OnStart()
    {
        base.OnStart();
        doneButton.Clicked.Add(() => UIManager.instance.OnBackButton());
    }

    public override void OnEnter()
    {
        mDirtyFlag = false;
        base.OnEnter();
        dontAddToBackStack = true;
    }

    protected override void Setup()
    {
        base.Setup();
        var (team, engines) = (Game.instance.player.team, new List<EngineInventoryItem>());
        Game.instance.inventoryManager.GetAllValidEnginesCards(engines);
        // Fastest first, because y is compared with x. Engines of equal performance may come in
        // any order, as List.Sort isn't stable.
        engines.Sort((x, y) => y.performance.CompareTo(x.performance));
        while (engineWidgets.Count < engines.Count) engineWidgets.Add(_template.Make(scrollRect.Content));
        for (var i = 0; i < engineWidgets.Count; i++)
        {
            engineWidgets[i].SetActive(i < engines.Count);
            if (i >= engines.Count) continue;
            var engine = engines[i];
            var fitted = team.GetCar(GetCarIndex()).engine?.itemId == engine.itemId;
            // The action captures the local engine, which is new in each pass. Capturing i would
            // give each card the loop's final value.
            engineWidgets[i].Setup(engine, fitted ? Texts.EngineFitted : Texts.FitEngine, fitted, () => Fit(engine));
        }
    }

    /// <summary>
    /// Setup comes last, because the cards read the cars' engines to mark the fitted one and to
    /// place the drivers' faces.
    /// </summary>
    private void Fit(EngineInventoryItem engine)
    {
        var team = Game.instance.player.team;
        team.GetCar(GetCarIndex()).engine = engine;
        team.RefreshTraits();
        mDirtyFlag = true;
        Setup();
    }

    public override void OnExit()
    {
        base.OnExit();
        // However many engines were fitted during the visit, the team is submitted once.
        if (mDirtyFlag) Game.instance.player.team.SubmitTeamToPlayfab(false);
    }
}
