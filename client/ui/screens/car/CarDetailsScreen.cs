using Career;
using EngineStats = Career.EngineBalanceData.EngineStats;

/// <summary>
/// One car in detail: its stats, its three parts and its engine, each with buttons to improve or replace it.
/// </summary>
public class CarDetailsScreen : UIScreenLHSToggleableCarStats
{
    public UICarAndDriver carImage;
    public UIPromisedBestCar promisedBestCar;
    public UICarPartHolder[] parts;
    public UIEditDeckCarSetup editCarSetup;
    private PartType swappedPart = PartType.Count;
    private int mShownCarIndex;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Car;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Box(car =>
        {
            car.Add(out carImage).Fill();
            car.Add(out promisedBestCar).At(20, 54, 320, 24);
            car.Tabs(tabs =>
            {
                tabs.Tab(out car1Toggle, Texts.Car1);
                tabs.Tab(out car2Toggle, Texts.Car2);
            }).Right(92, 10, 220, 40);
        }).Fill(24, 88, 452, 364).On(Surface.Panel);
        page.Ui.Box(stats =>
        {
            stats.Add(out UICarStatsWidget statsWidget).Fill(24, 10, 24, 10);
            carStatsWidget = statsWidget;
        }).AlongRight(412, 24, 88, 364).On(Surface.Panel);
        page.Ui.Row(row =>
        {
            parts = row.AddMany<UICarPartHolder>((int)PartType.Count);
            foreach (var part in parts) new PlacedElement(part.Node).Grow();
            row.Add(out editCarSetup).Width(412);
        }, 16, hasFullHeightChildren: true, name: "Parts").AlongBottom(324, 24, 24, 24);
    });

    public static void OpenWithCarIndex(int car) => OpenWithSwappedPart(car, PartType.Count);

    /// <param name="changedPart">
    /// The type of the part that was just fitted to this car; <c>Count</c> if none was.
    /// </param>
    public static void OpenWithSwappedPart(int car, PartType changedPart) => UIManager.instance.ChangeScreen(
        UIScreenType.CarDetailsScreen, () =>
        {
            if (UIManager.instance.GetScreen<CarDetailsScreen>() is not { } screen) return;
            screen.SetCarIndex(car);
            screen.swappedPart = changedPart;
        });

    public override void OnEnter()
    {
        Game.instance.partsManager.OnPartDataUpdated += Refresh;
        base.OnEnter();
        mShownCarIndex = -1;
    }

    public override void OnExit()
    {
        Game.instance.partsManager.OnPartDataUpdated -= Refresh;
        swappedPart = PartType.Count;
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        var car = GetCarIndex();
        carImage.Setup(car, SideCamera.Angles.RightSide);
        promisedBestCar.Setup(Game.instance.player.team, car);
        for (var i = 0; i < parts.Length; i++)
            if (Game.instance.partsManager.carParts.GetPart(car, i) is { } part)
            {
                parts[i].Setup(part, car);
                // Play the animation only when the player opens this car, not at every refresh.
                if (car != mShownCarIndex && (part.isNew || part.partType == swappedPart)) parts[i].Reveal();
            }
        mShownCarIndex = car;
        editCarSetup.Setup(car);
    }
}

/// <summary>One part of a car: its level, how worn it is, and buttons to swap it or to build another one.</summary>
public sealed class UICarPartHolder : UIElement
{
    public UIPart part;
    public Node specPartObject;
    private Animator mAnimator = null!;
    private PartType mType;
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out part).Fill();
        ui.Body(Texts.SpecPart).AlongBottom(48, 12, 16, 16).GetNode(out specPartObject);
        mAnimator = ui.Node.Add<Animator>();
        mAnimator.Add("SeriesItemReveal", CommonNodeAnimations.SlideInGrowing);
    }

    protected override void OnCreate()
    {
        part.swapButton.Clicked.AddPermanent(() => FitPartsScreen.OpenToSwapParts(mType, mCarIndex));
        // Open the department for this type of part, because a player who has just fitted
        // a new part to one car usually wants to build the same one for the other car.
        part.buildButton.Clicked.AddPermanent(() =>
        {
            PartDesignSelectionScreen.PartToOpenOn = mType;
            UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen);
        });
    }

    public void Setup(Part car_part, int car)
    {
        mType = car_part.partType;
        mCarIndex = car;
        // Show the part's performance with its maximum, such as "15/20", so that the player sees how worn
        // the part is. The standard part, which all cars share, doesn't wear, so its maximum is left out.
        var isStandardPart = CarPartInfo.IsIdenticalForAllTeams(car_part);
        part.Setup(CarPartInfo.ToPartOrTrophy(mType), CarPartInfo.NameOf(mType), car_part.level,
        [
            new("speed", Texts.Performance,
                isStandardPart ? $"{car_part.performance}" : $"{car_part.performance}/{car_part.maxPerformance}"),
            new("spanner", Texts.Reliability, $"{car_part.reliability}%")
        ]);
        GameUtility.SetActive([part.swapButton.Node, part.buildButton.Node], !isStandardPart);
        specPartObject.SetActive(isStandardPart);
        var now = car_part.performance;
        var best = Math.Max(1, car_part.maxPerformance);
        part.statValues[0].Color = CarPartInfo.GetPartStatColour(now, best);
    }

    public void Reveal() => mAnimator.Play("SeriesItemReveal");
}

/// <summary>The engine in a car and the team's other engines, with buttons to upgrade or swap them.</summary>
public sealed class UIEditDeckCarSetup : UIElement
{
    public UIEditDeckEngineSelectionWidget engineInfoWidget;
    public Label upgradeUnlockText;
    public Button engineButton, gotoEngineScreenButton, editModesButton;
    public Node lockedObject, specEngineWidget;
    public UIEngineStatBar specEnginePerformance, specEngineReliability, specEngineFuelEfficiency;
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Add(out engineInfoWidget).Fill();
        ui.Column(standardStatsColumn =>
        {
            standardStatsColumn.Add(out specEnginePerformance).Grow();
            standardStatsColumn.Add(out specEngineReliability).Grow();
            standardStatsColumn.Add(out specEngineFuelEfficiency).Grow();
        }, 2).AlongBottom(120, 44, 20, 20).GetNode(out specEngineWidget);
        specEnginePerformance.instantSet =
            specEngineReliability.instantSet = specEngineFuelEfficiency.instantSet = true;
        ui.Row(row =>
        {
            row.Button(out gotoEngineScreenButton, Texts.LevelUp).Grow().Height(44);
            row.Button(out editModesButton, Texts.EngineModes).Grow().Height(44);
        }, 8).AlongBottom(44, 60, 12, 12);
        ui.Button(out engineButton, Texts.Swap, "swap").AlongBottom(44, 10, 12, 12);
        ui.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Soft);
            locked.TextLine(out upgradeUnlockText, "", TextColour.Bone);
        }, 10).AlongBottom(24, 10, 20, 20).GetNode(out lockedObject);
    }

    protected override void OnCreate()
    {
        engineButton.Clicked.AddPermanent(() => EngineSwapScreen.OpenWithCarIndex(mCarIndex));
        gotoEngineScreenButton.Clicked.AddPermanent(() =>
            EngineUpgradeScreen.OpenWithCarIndexAndEngine(mCarIndex, false, engineInfoWidget.engine!));
        engineInfoWidget.OnEngineShown = shownEngine =>
        {
            EngineLooks.SetupUpgradeButton(gotoEngineScreenButton, shownEngine);
            editModesButton.SetActive(CarPartInfo.AreEngineUpgradesUnlocked && shownEngine.CanSwapModes());
        };
        editModesButton.Clicked.AddPermanent(() =>
            EngineUpgradeScreen.OpenWithCarIndexAndEngine(mCarIndex, true, engineInfoWidget.engine!));
    }

    public void Setup(int car)
    {
        mCarIndex = car;
        if (Game.instance.player.team.GetCar(car).engine is not { } engine) return;
        engineInfoWidget.Setup(engine, car);
        var open = CarPartInfo.AreEngineUpgradesUnlocked;
        GameUtility.SetActive([lockedObject, specEngineWidget], !open);
        // Until the player's tier allows engine upgrades, there are
        // no buttons, so make room for all stats of the engine.
        new PlacedElement(engineInfoWidget.Node).Fill(0, 0, 0, open ? 100 : 130);
        engineInfoWidget.statsRow.SetActive(open);
        if (!open)
        {
            specEnginePerformance.Setup(engine.data, engine, EngineStats.TopSpeed);
            specEngineReliability.Setup(engine.data, engine, EngineStats.Reliability);
            specEngineFuelEfficiency.Setup(engine.data, engine, EngineStats.FuelEfficiency);
        }
        upgradeUnlockText.SetLocalisedText(Texts.EngineOpensInTier, CarPartInfo.EngineUpgradesUnlockTier + 1);
        gotoEngineScreenButton.SetActive(open);
        engineButton.SetActive(open && Game.instance.inventoryManager.Engines.Count > 1);
    }
}
