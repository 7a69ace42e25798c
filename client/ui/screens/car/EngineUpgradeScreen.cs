using Career;
using VLTShared;

/// <summary>Develops an engine in its three figures and puts it into the cars.</summary>
public class EngineUpgradeScreen : UIScreen
{
    private const int MostEngines = 4;
    public CarStage stage;
    public Toggle[] engineToggles;
    public Label engineName, upgradeTitle;
    public UIEngineStatRow performance, reliability, fuelEfficiency;
    public UIEngineInCar[] cars;
    public UIEngineModeLine[] modes;
    public Button traitsButton;

    private readonly List<EngineInventoryItem> _engines = [];
    private EngineInventoryItem? mCurrentEngine;
    private int mCarIndex = -1;

    protected override void Layout(Ui ui) => ui.OneSubject(page =>
    {
        screenName = Texts.OrdersEngine;
        navBarSettings = new() { showContinueButton = false, showMaterials = true };
        page.Ui.Add(out stage).Fill();
        page.Ui.Tabs(tabs =>
        {
            engineToggles = new Toggle[MostEngines];
            for (var i = 0; i < MostEngines; i++) tabs.Tab(out engineToggles[i], " ");
        }).At(24, 88, 464, 40).Node.Add<SurfaceLook>().Kind = Surface.Panel;
        page.Stats(stats =>
        {
            stats.Row(head =>
            {
                head.Heading(out engineName).Grow();
                head.Words(out upgradeTitle);
            }).Tall(30);
            stats.Space(8);
            stats.Line();
            stats.Add(out performance).Grow();
            stats.Line();
            stats.Add(out reliability).Grow();
            stats.Line();
            stats.Add(out fuelEfficiency).Grow();
        });
        page.Upper(places =>
        {
            places.Heading(Texts.InTheCars);
            places.Space(8);
            cars = new UIEngineInCar[Team.CAR_COUNT];
            for (var i = 0; i < cars.Length; i++)
            {
                places.Line();
                places.Add(out cars[i]).Grow();
            }
        });
        page.Lower(list =>
        {
            list.Heading(Texts.EngineModes);
            list.Space(8);
            modes = new UIEngineModeLine[4];
            for (var i = 0; i < modes.Length; i++) list.Add(out modes[i]).Tall(60);
        });
        page.Second(out traitsButton, Texts.Traits, "star");
    });

    // ---- Ways in ----

    public static void OpenWithCarIndex(int inCarIndex) => Open(screen => screen.mCarIndex = inCarIndex);
    public static void OpenWithEngine(EngineInventoryItem inEngine) => Open(screen => screen.mCurrentEngine = inEngine);

    private static void Open(Action<EngineUpgradeScreen> prepare) => UIManager.instance.ChangeScreen(UIScreenType.EngineUpgradeScreen, () =>
    {
        if (UIManager.instance.GetScreen<EngineUpgradeScreen>() is { } screen) prepare(screen);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        for (var i = 0; i < engineToggles.Length; i++)
        {
            var at = i;
            engineToggles[i].Changed.Add(on =>
            {
                if (on && at < _engines.Count) SetEngine(_engines[at]);
            });
        }
        performance.Wire(UpgradeEngine.UpgradeTopSpeed);
        reliability.Wire(UpgradeEngine.UpgradeReliability);
        fuelEfficiency.Wire(UpgradeEngine.UpgradeFuelEfficiency);
        traitsButton.Clicked.Add(() =>
        {
            if (mCurrentEngine is { } engine) UIManager.instance.dialogBoxManager.GetDialog<EngineTraitsDialogBox>()?.Show(engine);
        });
        for (var i = 0; i < cars.Length; i++)
        {
            var car = i;
            cars[i].fitButton.Clicked.Add(() => Fit(car));
        }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        var team = Game.instance.player.team;
        stage.Open(team.GetLiveryData(), beside: true);
        _engines.Clear();
        Game.instance.inventoryManager.GetAllValidEnginesCards(_engines);

        // The best ones first; there are never more than a few worth having.
        _engines.Sort((x, y) => y.performance.CompareTo(x.performance));
        if (_engines.Count > MostEngines) _engines.RemoveRange(MostEngines, _engines.Count - MostEngines);
        for (var i = 0; i < engineToggles.Length; i++)
        {
            engineToggles[i].SetActive(i < _engines.Count);
            if (i < _engines.Count) engineToggles[i].Node.FirstBelow<Label>()!.Say(_engines[i].name);
        }
        if (mCarIndex is 0 or 1) mCurrentEngine = team.GetCar(mCarIndex).engine;
        mCarIndex = -1;
        var engine = mCurrentEngine != null && _engines.Contains(mCurrentEngine) ? mCurrentEngine : _engines.Find(card => card == team.GetCar(0).engine) ?? _engines.FirstOrDefault();
        UpgradeEngine.Upgraded += OnUpgraded;
        if (engine == null) return;
        foreach (var toggle in engineToggles) toggle.SetQuietly(false);
        engineToggles[_engines.IndexOf(engine)].SetQuietly(true);
        SetEngine(engine);
    }

    public override void OnExit()
    {
        base.OnExit();
        UpgradeEngine.Upgraded -= OnUpgraded;
        stage.Close();
    }

    public void SetEngine(EngineInventoryItem inEngine)
    {
        mCurrentEngine = inEngine;
        RefreshEngineUI();
    }

    public void RefreshEngineUI()
    {
        if (mCurrentEngine is not { } engine) return;
        engineName.Say(engine.name);
        upgradeTitle.Say(Texts.EngineCore);
        performance.Setup(engine, Texts.TopSpeed, "speed", engine.performance, engine.maxPerformance, engine.performancePerLevel, engine.perfLevel, engine.maxPerformanceLevel, engine.CalculatePerformanceUpgradeCost());
        reliability.Setup(engine, Texts.Reliability, "spanner", engine.reliability, 100, engine.reliabilityPerLevel, engine.relLevel, engine.maxRelaibilityLevel, engine.CalculateReliabilityUpgradeCost());
        fuelEfficiency.Setup(engine, Texts.FuelEfficiency, "fuel", engine.fuelEfficiency, 100, engine.fuelEfficiencyPerLevel, engine.feLevel, engine.maxFuelEfficiencyLevel, engine.CalculateFuelEfficiencyUpgradeCost());
        for (var car = 0; car < cars.Length; car++) cars[car].Setup(car, engine);
        for (var slot = 0; slot < modes.Length; slot++)
        {
            modes[slot].SetActive(slot < engine.engineModeSlotCount);
            if (slot < engine.engineModeSlotCount) modes[slot].Setup((EngineMode)engine.GetEngineModeForSlot(slot, 0));
        }
    }

    private void OnUpgraded(EngineInventoryItem engine, UpgradeEngine.UpgradeType kind)
    {
        AudioManager.instance.rewardingJingle.Play();
        RefreshEngineUI();
    }

    private void Fit(int car)
    {
        if (mCurrentEngine is not { } engine) return;
        var team = Game.instance.player.team;
        team.GetCar(car).engine = engine;
        team.RefreshTraits();
        team.SubmitTeamToPlayfab(false);
        RefreshEngineUI();
    }
}

/// <summary>One figure of an engine, its levels, and what the next one costs.</summary>
public class UIEngineStatRow : UIElement
{
    public UICarStatBar bar;
    public Segments levels;
    public Label next;
    public UIPurchaseButton upgradeButton;
    private Action<EngineInventoryItem> _upgrade = _ => { };

    protected override void Layout(Ui ui) => ui.Column(column =>
    {
        column.Add(out bar).Tall(40);
        column.Row(row =>
        {
            row.Segments(out levels, 5).Grow();
            row.Text(out next, "", Cut.NameS, Ink.Good);
        }, 12).Tall(22);
        column.Add(out upgradeButton).Tall(48);
        upgradeButton.showDevItemsOutOf = false;
    }, 8, Align.Centre).Fill();

    public void Wire(Action<EngineInventoryItem> upgrade) => _upgrade = upgrade;

    public void Setup(EngineInventoryItem engine, string name, string sign, int value, int most, int perLevel, int level, int lastLevel, int[]? cost)
    {
        bar.Means(name, sign);
        bar.Setup(value, 0, Math.Max(value, most));
        (levels.Count, levels.Filled) = (Math.Max(1, lastLevel), Math.Max(0, level));
        var open = level < lastLevel && cost != null;
        next.Text = open ? $"+{perLevel}" : Localisation.Localise(Texts.HighestLevel);
        next.Color = open ? Theme.Good : Theme.Bone2;
        upgradeButton.SetActive(open);
        if (open) upgradeButton.Setup(new Transaction { title = Texts.LevelUp, developmentItems = cost, transactionType = Transaction.Type.Debit }, () => _upgrade(engine), true);
    }
}

/// <summary>A car and the engine in it.</summary>
public class UIEngineInCar : UIElement
{
    public Label carName, fitted;
    public Button fitButton;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Column(names =>
        {
            names.Name(out carName);
            names.Small(out fitted);
        }, 0).Grow();
        row.Button(out fitButton, Texts.FitEngine).Size(112, 44);
    }, 12).Fill();

    public void Setup(int car, EngineInventoryItem engine)
    {
        var now = Game.instance.player.team.GetCar(car).engine;
        carName.Say(car == 0 ? Texts.Car1 : Texts.Car2);
        fitted.Say(now?.name ?? "");
        var same = now?.itemId == engine.itemId;
        fitButton.Interactable = !same;
        fitButton.Node.FirstBelow<Label>()!.Say(same ? Texts.EngineFitted : Texts.FitEngine);
    }
}

/// <summary>A mode that the engine offers in the race, and what it does there.</summary>
public class UIEngineModeLine : UIElement
{
    public Icon icon;
    public Label modeName, info;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out icon, "engine", 22);
        row.Column(words =>
        {
            words.Name(out modeName);
            words.Body(out info);
            (info.Style, info.MaxLines) = (Cut.Small, 2);
        }, -2).Grow();
    }, 12).Fill();

    public void Setup(EngineMode mode)
    {
        icon.Color = UIColors.instance.GetEngineModeColor(mode);
        modeName.Say(SimLocalisation.GetEningeModeID(mode));
        info.Say(SimLocalisation.GetEningeModeDescriptionID(mode));
    }
}
