/*
 * Lets the player inspect and improve one owned engine on a page with three tabs. The static
 * methods that open the page store the engine, the car and the first tab in its fields; OnStart
 * connects the controls once, OnEnter chooses the tab, and Refresh fills everything from
 * mCurrentEngine. Selecting another engine in the list goes through SetEngine to the same Refresh.
 * The team's own engine takes a second path in Refresh, which replaces the picture, the traits and
 * the modes with other widgets. Each stat is drawn by a UIEngineStatUpgradeWidget, which also
 * offers the next level for sale.
 */
using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>One engine in detail: its stats, its traits, and the modes that each car uses.</summary>
public class EngineUpgradeScreen : UIScreen
{
    /// <summary>
    /// The number of trait rows built in Layout. Refresh loops over these rows, so trait IDs beyond
    /// the fourth aren't shown.
    /// </summary>
    private const int MaxTraits = 4;

    public CarPartView stage;
    /// <summary>
    /// The light, the engine model, the name and the row of values. Refresh hides them as a group
    /// when customEngineWidget takes their place.
    /// </summary>
    public Node[] engineObjects;
    public UICustomEngine customEngineWidget;
    public UIAllEnginesWidget allEngines;
    public Label engineName, topSpeed, topSpeedMax, currentReliability, currentFuelEfficiency;
    public Toggle coreTab, traitsTab, modesTab;
    public Node coreObject, traitsObject, modesObject, traitsLockedObject, traitsLockedNote;
    public UIEngineStatUpgradeWidget performance, reliability, fuelEfficiency;
    public Button swapButton, researchButton;
    public UIEngineTrait[] traits;
    public UIUpgradeEngineModesWidget upgradeModesWidget;
    public UICustomEngineTraitAndModeSlots customEngineTraitSlots, customEngineModeSlots;
    private DecorativeSun mDecorativeSun = null!;
    private Node mButtonRow = null!;
    /// <summary>
    /// May point to an outdated card between refreshes. Refresh replaces it with the current card
    /// that has the same item ID.
    /// </summary>
    private EngineInventoryItem? mCurrentEngine;
    /// <summary>
    /// Counted from 0. The caller's choice stands only if the engine is in no car or in several;
    /// Refresh overwrites it when exactly one car has the engine.
    /// </summary>
    private int mCarIndexForEngineSwap;
    /// <summary>
    /// A request for the next entry only; OnEnter reads it and clears it.
    /// </summary>
    private bool mOpenAtModes;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.OrdersEngine;
        navBarSettings = new() { showContinueButton = false, showMaterials = true };
        page.Ui.Put("Sun", out mDecorativeSun).Fill();
        mDecorativeSun.IsAnchoredToLeft = true;
        mDecorativeSun.Radius = 160;
        page.Ui.Add(out customEngineWidget).AlongLeft(640, 0, 76, 148).Hidden();
        customEngineWidget.modesButton.SetActive(false);
        page.Ui.Add(out stage).AlongLeft(656, -4, 78, 248);
        stage.Yaw = 46;
        stage.ModelSwingDegrees = 9;
        stage.CanBeTurned = true;
        page.Ui.Text(out engineName, "", TextStyles.Title with { Size = 56, LineHeight = 56 })
            .BottomLeft(24, 192, 620, 56);
        engineName.IsPlainText = true;
        page.Ui.Row(statsRow =>
        {
            AddStat(statsRow, "speed", out topSpeed);
            statsRow.TextLine(out topSpeedMax);
            statsRow.Space(20);
            AddStat(statsRow, "spanner", out currentReliability);
            statsRow.Space(20);
            AddStat(statsRow, "fuel", out currentFuelEfficiency);
        }, 8).BottomLeft(24, 156, 620, 32).GetNode(out var values);
        engineObjects = [mDecorativeSun.Node, stage.Node, engineName.Node, values];
        page.Ui.Add(out allEngines).AlongBottom(UIAllEnginesWidget.Height, 16, 24, 632);
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out coreTab, Texts.EngineCore);
            tabs.Tab(out traitsTab, Texts.EngineTraits);
            tabs.Tab(out modesTab, Texts.EngineModes);
        }).Right(24, 88, 584, 40);
        // Puts the lock inside the button of the traits tab, so the player sees it from the other
        // tabs too. Refresh switches it together with the note on the traits page.
        new UIBuilder(traitsTab.Node).Icon("lock", 14, TextColour.Soft).GetNode(out traitsLockedObject);
        page.Ui.Column(core =>
        {
            core.Add(out performance).Grow();
            core.Line();
            core.Add(out reliability).Grow();
            core.Line();
            core.Add(out fuelEfficiency).Grow();
            core.Row(row =>
            {
                row.Button(out swapButton, Texts.Swap, "swap").Size(150, 44);
                row.Button(out researchButton, Texts.ResearchPage, "research").Size(180, 44);
            }, 12, Align.End).Height(64).GetNode(out mButtonRow);
        }, 0).Pad(24, 12, 24, 12).AlongRight(592, 24, 140, 24).On(Surface.Panel).GetNode(out coreObject);
        page.Ui.Column(list =>
        {
            traits = list.AddMany<UIEngineTrait>(MaxTraits);
            list.Body(Texts.EngineLabNeeded).GetNode(out traitsLockedNote);
            list.Add(out customEngineTraitSlots).Height(296);
        }, 8).Pad(24, 16, 24, 16).FitToContent().Right(24, 140, 592, 300).On(Surface.Panel).GetNode(out traitsObject);
        page.Ui.Box(modesBox =>
        {
            // Both widgets fill the same box, so exactly one may be active at a time. Refresh
            // decides which, by whether the engine is the team's own.
            modesBox.Add(out upgradeModesWidget).Fill();
            modesBox.Add(out customEngineModeSlots).Fill();
        }, "Modes").AlongRight(592, 24, 140, 24).GetNode(out modesObject);

        static void AddStat(UIBuilder row, string iconName, out Label value)
        {
            row.Icon(iconName, 22, TextColour.Soft);
            row.Heading(out value);
        }
    });

    /// <summary>
    /// Moves the light behind the engine in each frame, because the engine moves when the height of the window changes.
    /// </summary>
    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        var bounds = stage.Node.Rect.AreaInParent;
        mDecorativeSun.SunCentre = new(bounds.MidX, bounds.MidY - 13);
    }

    // ---- Opening the page ----

    public static void OpenWithEngine(EngineInventoryItem inEngine, bool inOpenAtModes = false) =>
        OpenWithCarIndexAndEngine(0, inOpenAtModes, inEngine);

    /// <param name="inCarIndex">
    /// The car that gets another engine if the player presses "Swap". Ignored if only one car has this engine.
    /// </param>
    public static void OpenWithCarIndexAndEngine(int inCarIndex, bool inOpenAtModes, EngineInventoryItem inEngine) =>
        UIManager.instance.ChangeScreen(UIScreenType.EngineUpgradeScreen, () =>
        {
            // Only stores the values and draws nothing; OnEnter and Refresh read them later. If
            // the screen can't be found, the request is dropped.
            if (UIManager.instance.GetScreen<EngineUpgradeScreen>() is { } screen)
            {
                screen.mCarIndexForEngineSwap = inCarIndex;
                screen.mOpenAtModes = inOpenAtModes;
                screen.mCurrentEngine = inEngine;
            }
        });

    public override void OnStart()
    {
        base.OnStart();
        // Each tab reports both its on and its off change to ShowTab, which reacts only to the
        // first.
        coreTab.Changed.Add(on => ShowTab(on, coreObject));
        traitsTab.Changed.Add(on => ShowTab(on, traitsObject));
        modesTab.Changed.Add(on => ShowTab(on, modesObject));
        allEngines.OnSelected = (_, owned) =>
        {
            // Entries without an owned card are ignored, because the page can only show an engine
            // from the inventory. The engine already on show is skipped, since a refresh would
            // change nothing.
            if (owned != null && owned != mCurrentEngine) SetEngine(owned);
        };
        // The upgrade actions are set once here, while Refresh passes the engine to the widgets
        // each time. A purchase therefore applies to the engine of the latest Setup.
        performance.SetOnUpgrade(UpgradeEngine.UpgradeTopSpeed);
        reliability.SetOnUpgrade(UpgradeEngine.UpgradeReliability);
        fuelEfficiency.SetOnUpgrade(UpgradeEngine.UpgradeFuelEfficiency);
        // The index is read at the click, not now, so a car that Refresh has found in the meantime
        // is the one used.
        swapButton.Clicked.Add(() => EngineSwapScreen.OpenWithCarIndex(mCarIndexForEngineSwap));
        researchButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.PowertrainDevelopmentScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        AudioManager.instance.rewardingJingle.Play();
        (mOpenAtModes ? modesTab : coreTab).On = true;
        // Called directly as well, so that the right page appears even if the tab was already on
        // and its value doesn't change.
        ShowTab(true, mOpenAtModes ? modesObject : coreObject);
        // Without this, a later entry that sets no tab of its own would open at the modes again.
        mOpenAtModes = false;
        allEngines.BringIntoView(mCurrentEngine?.data);
    }

    private void ShowTab(bool on, Node page)
    {
        // Switching tabs turns one off and another on. Reacting to the off change too could bring
        // back the page that the player is leaving.
        if (!on) return;
        foreach (var one in (Node[])[coreObject, traitsObject, modesObject]) one.SetActive(one == page);
    }

    public override void OnExit()
    {
        base.OnExit();
        upgradeModesWidget.CleanUp();
    }

    /// <summary>
    /// An outdated card is fine here, because Refresh looks it up again by its item ID. If that ID
    /// is gone, the first card in the list is shown instead.
    /// </summary>
    public void SetEngine(EngineInventoryItem inEngine)
    {
        mCurrentEngine = inEngine;
        Refresh();
    }

    public override void Refresh()
    {
        base.Refresh();
        var cards = new List<EngineInventoryItem>();
        Game.instance.inventoryManager.GetAllValidEnginesCards(cards);
        // Find the engine again by its ID, because loading the inventory replaces all cards with new objects.
        mCurrentEngine = cards.Find(card => card.itemId == mCurrentEngine?.itemId) ?? cards.FirstOrDefault();
        // Null here means that there is no valid engine card at all. The widgets then keep what
        // they showed before.
        if (mCurrentEngine is not { } engine) return;
        allEngines.SetupEntriesData(false);
        allEngines.SelectEngine(engine.data);
        var team = Game.instance.player.team;
        // Null for a normal engine. From here on, "own == null" is the test that chooses between
        // the normal widgets and those for the team's own engine.
        var own = engine.isCustomEngine ? Game.instance.customEngineManager : null;
        GameUtility.SetActive(engineObjects, own == null);
        customEngineWidget.SetActive(own != null);
        if (own?.customEngine is { } customEngine) customEngineWidget.Setup(customEngine);
        engineName.Text = EngineLooks.GetName(engine);
        var family = EngineLooks.GetLook(engine);
        stage.Show(PartOrTrophy.Engine, family.First, family.Second, family.ShapeNumber);
        mDecorativeSun.Colours = Theme.GetRarityColours(family.Quality);
        topSpeed.Text = $"{engine.performance}";
        // The maximum is read from data that includes research, not from the card's own data, so
        // the two can differ.
        var engineData = EngineLooks.GetEngineDataWithResearch(engine.data);
        topSpeedMax.SetLocalisedText(Texts.OfMaximum, engineData.TopSpeedMax);
        currentReliability.Text = $"{engine.reliability}%";
        currentFuelEfficiency.Text = $"{engine.fuelEfficiency}%";
        performance.Setup(engine, EngineStats.TopSpeed, engine.performancePerLevel, engine.perfLevel,
            engine.maxPerformanceLevel, engine.CalculatePerformanceUpgradeCost());
        reliability.Setup(engine, EngineStats.Reliability, engine.reliabilityPerLevel, engine.relLevel,
            engine.maxRelaibilityLevel, engine.CalculateReliabilityUpgradeCost());
        fuelEfficiency.Setup(engine, EngineStats.FuelEfficiency, engine.fuelEfficiencyPerLevel, engine.feLevel,
            engine.maxFuelEfficiencyLevel, engine.CalculateFuelEfficiencyUpgradeCost());
        // Compares item IDs, and a car without an engine never matches. If car 0 has item 7 and
        // car 1 has item 9, the page of item 9 gives [1], and the swap button will change car 1.
        // With no match or two, the index given by the caller stays.
        var carsWithEngine = Enumerable.Range(0, Team.CAR_COUNT)
            .Where(car => team.GetCar(car).engine?.itemId == engine.itemId).ToArray();
        if (carsWithEngine.Length == 1) mCarIndexForEngineSwap = carsWithEngine[0];
        // A swap needs a second engine to choose from.
        swapButton.SetActive(Game.instance.inventoryManager.Engines.Count > 1);
        researchButton.SetActive(own != null);
        // Has to follow the two lines above, because it reads the state they set; if neither
        // button shows, the empty row goes too.
        mButtonRow.SetActive(swapButton.Node.IsSelfActive || researchButton.Node.IsSelfActive);
        upgradeModesWidget.SetActive(own == null);
        customEngineModeSlots.SetActive(own != null);
        customEngineTraitSlots.SetActive(own != null);
        if (own == null)
            upgradeModesWidget.Setup(engine);
        else
        {
            customEngineTraitSlots.ShowTraits();
            customEngineModeSlots.ShowModes();
        }
        var open = Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Engine_Traits) > 0;
        // The lock concerns only normal engines. The team's own engine shows its slots whether or
        // not the bonus is there.
        GameUtility.SetActive([traitsLockedObject, traitsLockedNote], !open && own == null);
        for (var i = 0; i < traits.Length; i++)
        {
            // For the team's own engine, the trait is null in every round, which hides all the
            // rows and leaves the space to customEngineTraitSlots.
            var trait = own == null && i < engine.allTraitIds.Count
                ? Game.instance.traitManager.GetTrait(engine.allTraitIds[i])
                : null;
            traits[i].SetActive(trait != null);
            if (trait != null) traits[i].Setup(engine, trait, open);
        }
    }
}

/// <summary>One stat of an engine, its levels, and the price of the next level.</summary>
public class UIEngineStatUpgradeWidget : UIElement
{
    public UIEngineStatBar bar;
    public SegmentedBar levels;
    public Label next;
    public UIPurchaseButton upgradeButton;
    /// <summary>
    /// Does nothing until SetOnUpgrade is called, so a purchase never meets a null action.
    /// </summary>
    private Action<EngineInventoryItem> mOnUpgrade = _ => { };

    protected override void Layout(UIBuilder ui) => ui.Column(column =>
    {
        column.Add(out bar).Height(40);
        column.Row(row =>
        {
            // The 5 is only a starting count; Setup replaces it with the engine's highest level.
            row.Segments(out levels, 5).Grow();
            row.Text(out next, "", TextStyles.NameSmall, TextColour.Good);
        }, 12, Align.End).Height(22);
        column.Add(out upgradeButton).Height(48);
    }, 8, Align.Centre).Fill();

    public void SetOnUpgrade(Action<EngineInventoryItem> upgrade) => mOnUpgrade = upgrade;

    public void Setup(EngineInventoryItem engine, EngineStats stat, int gainPerLevel, int level, int maxLevel,
        int[]? cost)
    {
        // Must come first, because the text for the next level asks the bar below whether it is at
        // its maximum.
        bar.Setup(engine.data, engine, stat);
        // Hide the levels of the team's own engine, because that engine is improved by research.
        levels.SetActive(!engine.isCustomEngine);
        // Keeps at least one segment, even if the engine has no levels: a highest level of 0 gives
        // one empty segment, while level 3 of 5 gives five segments with three filled.
        levels.Count = Math.Max(1, maxLevel);
        levels.FilledCount = Math.Max(0, level);
        // Another level can be bought only if one is left and it has a price. Level 5 of 5 is
        // closed even with a cost, and level 2 of 5 is closed if the cost is null.
        var open = level < maxLevel && cost != null;
        // There are three cases: a gain of 2 per level shows as "+2" and the stat's unit; a closed
        // stat whose bar is full shows the text for the highest level; a closed stat whose bar
        // isn't full shows nothing.
        next.Text = open ? $"+{gainPerLevel}{UIEngineStatBar.GetUnit(stat)}"
            : bar.IsAtMaximum ? Localisation.Localise(Texts.HighestLevel)
            : "";
        next.Color = open ? Theme.Good : Theme.SoftTextColour;
        upgradeButton.SetActive(open);
        // The last case takes every stat other than the first two, so a new kind of stat would get
        // the title for fuel until it has its own case.
        var title = stat switch
        {
            EngineStats.TopSpeed => Texts.UpgradeEnginePerformance,
            EngineStats.Reliability => Texts.UpgradeEngineReliability, _ => Texts.UpgradeEngineFuel
        };
        // The button is set up again in each refresh, because its price and the engine that its
        // action uses belong to this call.
        if (open)
            upgradeButton.Setup(new Transaction { title = title, developmentItems = cost }, () => mOnUpgrade(engine),
                true);
    }
}
