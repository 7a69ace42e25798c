using Career;
using SkiaSharp;
using VLTShared;

/// <summary>One engine, large, and what can be done with it: its figures, its traits, and the modes that each car runs.</summary>
public class EngineUpgradeScreen : UIScreen
{
    private const int MostEngines = 4, MostTraits = 4;

    public MachineStage stage;
    public Toggle[] engineToggles;
    public Label engineName, topSpeed, topSpeedMax, reliabilityNow, fuelNow;
    public Flag flag;
    public Toggle coreTab, traitsTab, modesTab;
    public Node coreObject, traitsObject, modesObject, traitsLockedObject;
    public UIEngineStatRow performance, reliability, fuelEfficiency;
    public UIEngineInCar[] cars;
    public UIEngineTraitRow[] traits;
    public UIUpgradeEngineModesWidget upgradeModesWidget;
    private SubjectSun _sun = null!;

    private readonly List<EngineInventoryItem> _engines = [];
    private EngineInventoryItem? mCurrentEngine;
    private int mCarIndex = -1;
    private bool mOpenAtModes;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.OrdersEngine;
        navBarSettings = new() { showContinueButton = false, showMaterials = true };
        page.Ui.Put("Sun", out _sun).Fill();
        (_sun.Middle, _sun.Radius) = (new(-316, 312), 184);
        page.Ui.Add(out stage).At(-4, 84, 656, 452);
        (stage.Yaw, stage.Swing) = (46, 9);
        page.Ui.Row(name =>
        {
            name.Text(out engineName, "", Cut.Title with { Size = 56, LineHeight = 56 });
            name.Flag(out flag, 32);
        }, 16).Foot(24, 108, 620, 56);
        page.Ui.Row(figures =>
        {
            Figure(figures, "speed", out topSpeed);
            figures.Words(out topSpeedMax);
            figures.Space(20);
            Figure(figures, "spanner", out reliabilityNow);
            figures.Space(20);
            Figure(figures, "fuel", out fuelNow);
        }, 8).Foot(24, 66, 620, 32);
        page.Ui.Tabs(tabs =>
        {
            engineToggles = new Toggle[MostEngines];
            for (var i = 0; i < MostEngines; i++) tabs.Tab(out engineToggles[i], " ");
        }).Foot(30, 16, 620, 40);
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out coreTab, Texts.EngineCore);
            tabs.Tab(out traitsTab, Texts.Traits);
            tabs.Tab(out modesTab, Texts.EngineModes);
        }).Right(24, 88, 584, 40);
        page.Ui.Column(core =>
        {
            core.Add(out performance).Grow();
            core.Line();
            core.Add(out reliability).Grow();
            core.Line();
            core.Add(out fuelEfficiency).Grow();
            core.Line();
            cars = new UIEngineInCar[Team.CAR_COUNT];
            core.Row(row =>
            {
                for (var i = 0; i < cars.Length; i++) row.Add(out cars[i]).Grow();
            }, 24, stretch: true).Tall(64);
        }, 0).Pad(24, 12, 24, 12).AlongRight(592, 24, 140, 24).On(Surface.Panel).As(out coreObject);
        page.Ui.Column(list =>
        {
            traits = list.Many<UIEngineTraitRow>(MostTraits);
            list.Body(Texts.EngineLabNeeded).As(out traitsLockedObject);
        }, 8).Pad(24, 16, 24, 16).AlongRight(592, 24, 140, 24).On(Surface.Panel).As(out traitsObject);
        page.Ui.Add(out upgradeModesWidget).AlongRight(592, 24, 140, 24).As(out modesObject);

        static void Figure(Ui row, string sign, out Label value)
        {
            row.Icon(sign, 22, Ink.Soft);
            row.Heading(out value);
        }
    });

    // ---- Ways in ----

    public static void OpenWithCarIndex(int inCarIndex, bool inOpenAtModes = false) => Open(screen => (screen.mCarIndex, screen.mOpenAtModes) = (inCarIndex, inOpenAtModes));
    public static void OpenWithEngine(EngineInventoryItem inEngine) => Open(screen => screen.mCurrentEngine = inEngine);

    private static void Open(Action<EngineUpgradeScreen> prepare) => UIManager.instance.ChangeScreen(UIScreenType.EngineUpgradeScreen, () =>
    {
        if (UIManager.instance.GetScreen<EngineUpgradeScreen>() is { } screen) prepare(screen);
    });

    public override void OnStart()
    {
        base.OnStart();
        coreTab.Changed.Add(on => ShowTab(on, coreObject));
        traitsTab.Changed.Add(on => ShowTab(on, traitsObject));
        modesTab.Changed.Add(on => ShowTab(on, modesObject));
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
        _engines.Clear();
        Game.instance.inventoryManager.GetAllValidEnginesCards(_engines);

        // The best ones first; there are never more than a few worth having.
        _engines.Sort((x, y) => y.performance.CompareTo(x.performance));
        if (_engines.Count > MostEngines) _engines.RemoveRange(MostEngines, _engines.Count - MostEngines);
        for (var i = 0; i < engineToggles.Length; i++)
        {
            engineToggles[i].SetActive(i < _engines.Count && _engines.Count > 1);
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
        (mOpenAtModes ? modesTab : coreTab).On = true;
        ShowTab(true, mOpenAtModes ? modesObject : coreObject);
        mOpenAtModes = false;
    }

    private void ShowTab(bool on, Node page)
    {
        if (!on) return;
        foreach (var one in (Node[])[coreObject, traitsObject, modesObject]) one.SetActive(one == page);
    }

    public override void OnExit()
    {
        base.OnExit();
        UpgradeEngine.Upgraded -= OnUpgraded;
        upgradeModesWidget.CleanUp();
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
        var family = EngineLooks.Of(engine.data);
        stage.Show(Machine.Engine, family.First, family.Second, family.Look);
        _sun.Colours = Theme.Quality(family.Quality);
        (topSpeed.Text, topSpeedMax.Text) = ($"{engine.performance}", $"of {engine.maxPerformance}");
        (reliabilityNow.Text, fuelNow.Text) = ($"{engine.reliability}%", $"{engine.fuelEfficiency}%");
        performance.Setup(engine, Texts.TopSpeed, "speed", engine.performance, engine.maxPerformance, engine.performancePerLevel, engine.perfLevel, engine.maxPerformanceLevel, engine.CalculatePerformanceUpgradeCost());
        reliability.Setup(engine, Texts.Reliability, "spanner", engine.reliability, 100, engine.reliabilityPerLevel, engine.relLevel, engine.maxRelaibilityLevel, engine.CalculateReliabilityUpgradeCost());
        fuelEfficiency.Setup(engine, Texts.FuelEfficiency, "fuel", engine.fuelEfficiency, 100, engine.fuelEfficiencyPerLevel, engine.feLevel, engine.maxFuelEfficiencyLevel, engine.CalculateFuelEfficiencyUpgradeCost());
        for (var car = 0; car < cars.Length; car++) cars[car].Setup(car, engine);
        upgradeModesWidget.Setup(engine);
        var open = Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Engine_Traits) > 0;
        traitsLockedObject.SetActive(!open);
        for (var i = 0; i < traits.Length; i++)
        {
            var trait = i < engine.allTraitIds.Count ? Game.instance.traitManager.GetTrait(engine.allTraitIds[i]) : null;
            traits[i].SetActive(trait != null);
            if (trait != null) traits[i].Setup(engine, trait, open);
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

/// <summary>How each family of engines looks: the colours of its covers, and how good it is.</summary>
public static class EngineLooks
{
    private static readonly (string First, string Second)[] Paint =
        [("8C93A8", "E8B04C"), ("D0303A", "F4EFE6"), ("8E2C3C", "F2B32A"), ("2F62EA", "FFD33D"), ("2C8C9E", "F4EFE6"), ("2B2F3D", "FF7A33"), ("6A45B4", "38E0C8")];

    /// <summary>What the team's own engine can wear.</summary>
    public static readonly SKColor[] Colours =
        [.. "138A84 F2EDE2 FF7A33 D0303A 2F62EA F2B32A 8A5AC4 8FC63F EF6FA6 4CC3E6 B9743A 2B2F3D".Split(' ').Select(Theme.Hex)];

    public static (SKColor First, SKColor Second, int Look, int Quality) Of(EngineBalanceData engine)
    {
        var (first, second) = Paint[Math.Clamp(engine.EngineID, 0, Paint.Length - 1)];
        return (Theme.Hex(first), Theme.Hex(second), engine.EngineID % 3, Math.Clamp((engine.EngineID + 1) / 2 + 1, 1, 5));
    }
}

/// <summary>All modes of an engine as tiles, one column per slot. Each driver's face is on the ones that his car runs.</summary>
public sealed class UIUpgradeEngineModesWidget : UIElement
{
    private const int Slots = 3, Choices = 2;

    public Label[] uses;
    public UIEngineModeSlotEntry[] entries;
    private EngineInventoryItem? mEngine;
    private readonly int[][] _pending = [new int[Slots], new int[Slots]];
    private bool _changed;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceLook>();
        ui.Row(heads =>
        {
            uses = new Label[Slots];
            for (var slot = 0; slot < Slots; slot++) heads.Text(out uses[slot], "", Cut.NameL, align: Align.Centre).Grow();
        }, 8, stretch: true).Along(26, 20, 16, 16);
        ui.Row(columns =>
        {
            entries = new UIEngineModeSlotEntry[Slots * Choices];
            for (var slot = 0; slot < Slots; slot++)
                columns.Column(column =>
                {
                    for (var choice = 0; choice < Choices; choice++) column.Add(out entries[slot * Choices + choice]).Grow();
                }, 16).Grow();
        }, 12, stretch: true).Fill(16, 72, 16, 16);
    }

    public void Setup(EngineInventoryItem engine)
    {
        if (mEngine != engine)
            for (var car = 0; car < Team.CAR_COUNT; car++)
                for (var slot = 0; slot < Slots; slot++) _pending[car][slot] = engine.GetEngineModeSelectionArray(car)?.ElementAtOrDefault(slot) ?? 0;
        mEngine = engine;
        for (var slot = 0; slot < Slots; slot++) uses[slot].Text = slot < engine.engineModeSlotCount ? UseOf(engine.allEngineModes[slot].Ids) : "";
        for (var i = 0; i < entries.Length; i++)
        {
            var (slot, choice) = (i / Choices, i % Choices);
            var modes = slot < engine.engineModeSlotCount ? engine.allEngineModes[slot].Ids : [];
            entries[i].SetActive(choice < modes.Length);
            if (choice < modes.Length) entries[i].Setup(engine, slot, choice, (EngineMode)modes[choice], [_pending[0][slot] == choice, _pending[1][slot] == choice], Choose);
        }
    }

    private static string UseOf(IEnumerable<int> modes)
    {
        var first = (EngineMode)modes.First();
        return first is EngineMode.Low or EngineMode.SuperLow or EngineMode.EcoMode or EngineMode.ERSDiverterLow ? "Save"
            : first is EngineMode.High or EngineMode.Overtake or EngineMode.SuperOvertake or EngineMode.Overcharge ? "Attack" : "Race";
    }

    private void Choose(int car, int slot, int choice)
    {
        (_pending[car][slot], _changed) = (choice, true);
        if (mEngine != null) Setup(mEngine);
    }

    /// <summary>What was chosen is sent when the page is left.</summary>
    public void CleanUp()
    {
        if (_changed && mEngine is { } engine)
            for (var car = 0; car < Team.CAR_COUNT; car++) engine.SetAllModes(_pending[car], car);
        (_changed, mEngine) = (false, null);
    }
}

/// <summary>One mode: what it does to power, fuel and the car, and who runs it.</summary>
public sealed class UIEngineModeSlotEntry : UIElement
{
    public Icon engineModeIcon;
    public Label modeNameText, powerText, fuelBurnRateText, carWearText;
    public Toggle[] toggleCars;
    public Button upgradeButton;
    public Label[] prices;
    public Node lockedObject, engineInfoObject;
    private readonly HeadPicture[] _heads = new HeadPicture[Team.CAR_COUNT];
    private Action<int> _choose = _ => { };
    private ModeTile _tile = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put("Tile", out _tile).Fill();
        ui.Icon(out engineModeIcon, "engine", 40).At(14, 14, 40, 40);
        ui.Name(out modeNameText).Along(22, 60, 14, 8).Shrinks(14);
        ui.Column(info =>
        {
            info.Fact(out powerText, "Power").Tall(22);
            info.Fact(out fuelBurnRateText, "Fuel").Tall(22);
            info.Fact(out carWearText, "Wear").Tall(22).Drops();
            foreach (var label in info.Node.Below<Label>()) label.Style = label.Style.Width == 75 ? Cut.NameS : Cut.Small;
        }, 1).Along(70, 88, 14, 14).As(out engineInfoObject);
        ui.Row(row =>
        {
            toggleCars = new Toggle[Team.CAR_COUNT];
            for (var car = 0; car < toggleCars.Length; car++)
            {
                var at = car;
                row.Put("Driver", out toggleCars[car]).Size(46, 46).Clipped(23);
                new Ui(toggleCars[car].Node).Put("Head", out _heads[car]).Fill();
                toggleCars[car].Changed.Add(on =>
                {
                    if (on) _choose(at);
                });
            }
        }, 6).AlongFoot(46, 10, 14, 14);
        ui.Press(out upgradeButton, press => press.Row(row =>
        {
            // A set of common, rare and legendary materials.
            prices = new Label[3];
            for (var i = 0; i < prices.Length; i++)
            {
                row.Icon(out var pack, "pack", 16);
                pack.Color = i switch { 0 => Theme.Bronze, 1 => Theme.Silver, _ => Theme.Gold };
                row.Text(out prices[i], "", Cut.NameS);
                if (i < 2) row.Space(4);
            }
        }, 4, Align.Centre).Fill(), ButtonKind.Normal).AlongFoot(44, 12, 10, 10).As(out lockedObject);
    }

    /// <param name="runs">Whether car 1 and car 2 run it.</param>
    public void Setup(EngineInventoryItem engine, int slot, int choice, EngineMode mode, bool[] runs, Action<int, int, int> choose)
    {
        _choose = car => choose(car, slot, choice);
        var open = choice == 0 || engine.IsEngineModeSlotUnlocked(slot, choice);
        engineModeIcon.Color = _tile.Colour = UIColors.instance.GetEngineModeColor(mode);
        (_tile.Used, _tile.Open) = (runs[0] || runs[1], open);
        _tile.Repaint();
        modeNameText.Say(SimLocalisation.GetEningeModeID(mode));
        powerText.Say(SimLocalisation.GetEningeModePowerID(mode));
        fuelBurnRateText.Say(SimLocalisation.GetEningeModeFuelBurnID(mode));
        carWearText.Say(SimLocalisation.GetEningeModeCarWearID(mode));
        for (var car = 0; car < toggleCars.Length; car++)
        {
            toggleCars[car].SetActive(open);
            toggleCars[car].SetQuietly(runs[car]);
            if (Game.instance.player.team.GetCar(car).driver is not { } driver) continue;
            var face = DriverFaces.Of(driver);
            (_heads[car].Look, _heads[car].Team, _heads[car].Color) = (face.Portrait, Theme.Quality(face.Quality).Mid, SKColors.White.Alpha(runs[car] ? 1 : .22f));
        }
        lockedObject.SetActive(!open);
        if (open || engine.GetEngineModeCost(slot) is not { } cost) return;
        for (var i = 0; i < prices.Length; i++) prices[i].Text = $"{cost[i * 3]}";
    }
}

/// <summary>A tile in the colour of its mode; the ones that are raced stand in full light.</summary>
internal sealed class ModeTile : Graphic
{
    public SKColor Colour { get; set; }
    public bool Used { get; set; }
    public bool Open { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var strength = Used ? .34f : Open ? .1f : .03f;
        canvas.Fill(rect, Shapes.Down(rect, Theme.Mix(Theme.Ink3Top, Colour, strength), Theme.Mix(Theme.Ink3Foot, Colour, strength * .4f)), Theme.PanelCorner);
        if (Used) canvas.Fill(Shapes.At(rect.Left + 8, rect.Top, rect.Width - 16, 2), Colour);
    }
}
