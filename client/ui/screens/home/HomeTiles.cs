using Career;

/// <summary>
/// The home screen's tile for the two drivers. It shows whether a contract has run out or a driver can level up.
/// </summary>
public class UIHomeScreenDrivers : Component
{
    public const int NUM_DRIVERS = 2;

    public Tile tile;
    public UIDriver[] drivers = [];
    public Icon outOfContract, canUpgrade;
    private (bool OutOfContract, int CanUpgrade) mShownDriverState;

    public void LayoutTile(Tile on)
    {
        tile = on;
        drivers = new UIDriver[NUM_DRIVERS];
        for (var i = 0; i < NUM_DRIVERS; i++)
        {
            new UIBuilder(on.picture).Put("Driver", out Portrait portrait).BottomLeft(i * 88, 14, 146, 146);
            portrait.Crop = Crop.FullWidthBust;
            drivers[i] = portrait.Node.Add<UIDriver>();
            drivers[i].portrait = portrait;
        }
        new UIBuilder(on.picture).Column(icons =>
        {
            icons.Icon(out outOfContract, "contract", 20, TextColour.Bad);
            icons.Icon(out canUpgrade, "upgrade", 20, TextColour.Good);
        }, 6).At(10, 10, 20, 46);
    }

    public void Refresh()
    {
        mShownDriverState = State();
        var team = Game.instance.player.team;
        for (var i = 0; i < drivers.Length; i++) drivers[i].Setup(team.GetCar(i).driver);
        tile.Setup("", default, Texts.Drivers, mShownDriverState is (false, > 0)
                ? Localisation.Format(Texts.UpgradesAvailable, mShownDriverState.CanUpgrade)
                : Localisation.Format(Texts.HomeContracts, team.driver1?.contractRaceCount ?? 0,
                    team.driver2?.contractRaceCount ?? 0),
            (mShownDriverState.OutOfContract ? 1 : 0) + mShownDriverState.CanUpgrade);
        outOfContract.SetActive(mShownDriverState.OutOfContract);
        canUpgrade.SetActive(mShownDriverState.CanUpgrade > 0);
    }

    /// <summary>
    /// Checks the drivers in every frame, because the player can renew a contract in a dialog without leaving the home
    /// screen.
    /// </summary>
    protected override void OnFrame()
    {
        if (Game.IsActiveAndComplete() && State() != mShownDriverState) Refresh();
    }

    /// <summary>Whether a driver's contract is over, and how many of the two drivers can level up.</summary>
    public static (bool OutOfContract, int CanUpgrade) State()
    {
        var (isContractOver, ready) = (false, 0);
        for (var i = 0; i < NUM_DRIVERS; i++)
        {
            if (Game.instance.player.team.GetCar(i).driver is not { } driver) continue;
            isContractOver |= driver.contractRunOut;
            if (!driver.isAtMaxLevel && driver.XP >= driver.xpRequiredToLevelUp) ready++;
        }
        return (isContractOver, ready);
    }
}

/// <summary>The strategies of the two cars, and how many of all strategies the team has.</summary>
public sealed class UIHomeScreenStrategies : UIElement
{
    public Icon driver1, driver2;
    public Label numCards;
    public Node tierLocked;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Icon("lock", 14, TextColour.Faint).GetNode(out tierLocked);
        row.Icon(out driver1, "", 18);
        row.Icon(out driver2, "", 18);
        row.Text(out numCards, "", TextStyles.NameSmall);
    }, 6, Align.End).Fill();

    public void Refresh()
    {
        tierLocked.SetActive(!UIStrategy.AreStrategiesUnlocked);
        Show(driver1, 0);
        Show(driver2, 1);
        numCards.Text =
            $"{Game.instance.inventoryManager.GetAllValidStrategyCardsCount()}/{Game.instance.balanceDataManager.GetNumberOf(InventoryItemType.Strategy)}";
    }

    private static void Show(Icon icon, int car)
    {
        var strategy = UIStrategy.AreStrategiesUnlocked ? Game.instance.player.team.GetCar(car).strategy?.data : null;
        icon.SetActive(strategy != null);
        if (strategy != null)
        {
            icon.Name = strategy.trait!.iconName;
            icon.Color = Theme.GetRarityColours(Math.Min(strategy.UnlockSeries, 5)).Light;
        }
    }
}

/// <summary>
/// The home screen's tile for the cars: their performance, and the progress of the work on parts and engines.
/// </summary>
public class UIHomeScreenCarButton : Component
{
    public Tile tile;
    public CarViewImage picture;
    public CarPerformanceBar car1Perf, car2Perf;
    public UIPartDevInfoWidget[] partWidget;
    public Node buildPartButton;
    public ValueBar inProgressSlider;
    private Node mPartBuildProgressRow = null!;
    private (bool IsBuilding, int Finished) mShownPartProgress;

    public void LayoutTile(Tile on)
    {
        tile = on;
        buildPartButton = on.text.Node;
        new UIBuilder(on.picture).Add(out picture).Fill(8, 14, 104, 58);
        var buttonUi = new UIBuilder(on.button.Node);
        buttonUi.Add(out car1Perf).Right(14, 20, 84, 18);
        buttonUi.Add(out car2Perf).Right(14, 40, 84, 18);
        car1Perf.number.Text = "1";
        car2Perf.number.Text = "2";
        buttonUi.Row(row =>
        {
            partWidget = row.AddMany<UIPartDevInfoWidget>(BuildablePartTypes.Length);
            for (var i = 0; i < BuildablePartTypes.Length; i++) partWidget[i].part = BuildablePartTypes[i];
        }, 5).AlongBottom(18, 10, 14, 6).Hidden().GetNode(out mPartBuildProgressRow);
        new UIBuilder(on.Node).Bar(out inProgressSlider).AlongBottom(4, 4, 14, 14);
    }

    private static readonly PartType[] BuildablePartTypes = [PartType.Brakes, PartType.Gearbox, PartType.Suspension];

    private static (bool IsBuilding, int Finished) State() => (!Game.instance.tutorialManager.tutorialFirstCoreLoop
        && Array.Exists(BuildablePartTypes, static part => Game.instance.partsManager.GetBuildingPart(part) != null),
        BuildablePartTypes.Count(CarPartInfo.IsFinished));

    /// <summary>Updates the tile when a part is finished while the page is open.</summary>
    protected override void OnFrame()
    {
        if (Clock.FrameNumber % 10 == 0 && Game.IsActiveAndComplete() && State() != mShownPartProgress) Refresh();
    }

    public void Refresh()
    {
        var team = Game.instance.player.team;
        var parts = Game.instance.partsManager;
        picture.Setup(CarRenderManager.instance.GetPlayerLiveryData());
        if (Game.instance.player.playerChampionshipData.currentChampionship is { } championship)
        {
            car1Perf.Setup(team.GetStat(CarStat.Performance, 0), championship.PerformanceMin,
                championship.PerformanceMax);
            car2Perf.Setup(team.GetStat(CarStat.Performance, 1), championship.PerformanceMin,
                championship.PerformanceMax);
        }

        mShownPartProgress = State();
        var badgeNumber = mShownPartProgress.Finished;
        if (badgeNumber == 0 && parts.CanPlayerAffordAnyPartUpgrade()) badgeNumber = 1;
        tile.Setup("", default, Texts.Car, "", badgeNumber);
        mPartBuildProgressRow.SetActive(mShownPartProgress.IsBuilding);
        buildPartButton.SetActive(!mShownPartProgress.IsBuilding);
        foreach (var partDepartmentWidget in partWidget) partDepartmentWidget.Setup();

        var engineUpgradeProgress =
            mShownPartProgress.IsBuilding ? null : UIHomeScreenInventoryButton.GetEngineUpgradeProgress();
        inProgressSlider.SetActive(engineUpgradeProgress != null);
        if (engineUpgradeProgress is { } engine)
        {
            tile.text.Text = Localisation.Format(Texts.EngineOnBench, engine.Left);
            inProgressSlider.Value = engine.Done;
        }
        else if (Array.Exists(BuildablePartTypes, CarPartInfo.IsOpen)) tile.text.SetLocalisedText(Texts.BuildPart);
    }
}

/// <summary>A bar that shows how good a car is, from the slowest car of the championship to the fastest one.</summary>
public sealed class CarPerformanceBar : UIElement
{
    public Label number, value;
    public ValueBar bar;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 6;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        ui.Text(out number, "", TextStyles.NameSmall, TextColour.Faint).Width(8);
        ui.Bar(out bar, 5).Grow();
        ui.Text(out value, "", TextStyles.NameSmall, alignment: Align.End).Width(28);
    }

    public void Setup(int performance, int minPerformance, int maxPerformance)
    {
        value.Text = $"{performance}";
        bar.Value = (performance - minPerformance) / (float)Math.Max(1, maxPerformance - minPerformance);
    }
}

/// <summary>
/// The state of a part department: idle, building (with the remaining time), finished, or still locked.
/// </summary>
public sealed class UIPartDevInfoWidget : UIElement
{
    public PartType part;
    public Icon icon;
    public Node completeObject, specObject;
    public Label buildingTime;
    private BuildingPart? mBuildingPart;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 2;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        ui.Node.Rect.Height = 18;
        ui.Icon(out icon, "", 14);
        // The font is small, because all three departments may show a remaining time side by side.
        ui.Text(out buildingTime, "", TextStyles.NameSmall with { Size = 13 });
        ui.Icon("check", 14, TextColour.Good).GetNode(out completeObject);
        ui.Icon("lock", 12, TextColour.Faint).GetNode(out specObject);
    }

    public void Setup()
    {
        icon.Name = CarPartInfo.IconOf(part);
        mBuildingPart = Game.instance.partsManager.GetBuildingPart(part);
        specObject.SetActive(!CarPartInfo.IsOpen(part));
        Show();
    }

    private void Show()
    {
        var left = mBuildingPart == null ? TimeSpan.Zero : PartsManager.GetBuildTimeRemaining(mBuildingPart);
        var isBuilding = left > TimeSpan.Zero;
        icon.Color = mBuildingPart == null ? Theme.FaintTextColour : Theme.Bone;
        buildingTime.SetActive(isBuilding);
        completeObject.SetActive(mBuildingPart != null && !isBuilding);
        if (isBuilding)
            GameUtility.FormatTimeSpan(left, buildingTime);
        else
            mBuildingPart = null;
    }

    protected override void OnFrame()
    {
        if (mBuildingPart != null) Show();
    }

    protected override void OnDeactivate() => mBuildingPart = null;
}

/// <summary>
/// The button to the engines: how many of them the team has, or how many races the upgrade of one still takes.
/// </summary>
public sealed class UIHomeScreenInventoryButton : UIElement
{
    public Button button;
    public Label numberOfItems;
    public ValueBar inProgressSlider;

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out button, press => LayoutIconAndName(press, "engine", Texts.Engines, out numberOfItems),
            ButtonKind.Normal).Fill();
        ui.Bar(out inProgressSlider).AlongBottom(3, 0, 8, 8);
    }

    /// <summary>Lays out a button's icon and name, with a small label for its state below the name.</summary>
    public static void LayoutIconAndName(UIBuilder press, string iconName, string name, out Label state)
    {
        Label small = null!;
        press.Row(row =>
        {
            row.Icon(iconName, 20);
            row.Column(texts =>
            {
                texts.Name(name);
                texts.Small(out small).ShrinkToFit(10);
            }, -2).Grow();
        }, 12).Pad(16, 0, 12, 0).Fill();
        state = small;
    }

    public void Refresh()
    {
        var engineUpgradeProgress = GetEngineUpgradeProgress();
        inProgressSlider.SetActive(engineUpgradeProgress != null);
        if (engineUpgradeProgress is { } engine)
            (numberOfItems.Text, inProgressSlider.Value) = engine;
        else
            numberOfItems.SetLocalisedText(Texts.OwnedOfTotal,
                Game.instance.inventoryManager.GetNumberOf(InventoryItemType.Engine),
                Game.instance.balanceDataManager.GetNumberOf(InventoryItemType.Engine));
    }

    /// <summary>
    /// A text on how many races the upgrade of an engine still takes, and how
    /// much of it is done, from 0 to 1; null if no engine is being upgraded.
    /// </summary>
    public static (string Left, float Done)? GetEngineUpgradeProgress()
    {
        if (UpgradeEngine.GetEngineUpgradeInProgress() is not { } upgrade) return null;
        var left = Math.Max(1, upgrade.RacesLeft);
        var whole = Game.instance.inventoryManager.GetEngineCardByInstanceId(upgrade.ItemInstanceId) is { } engine
            ? Math.Max(left, UpgradeEngine.GetUpgradeTime((UpgradeEngine.UpgradeType)upgrade.UpgradeType, engine))
            : left;
        return (Localisation.Format(left == 1 ? Texts.UpgradeOneRaceLeft : Texts.UpgradeRacesLeft, $"{left}"),
            (whole - left + 1) / (whole + 1f));
    }
}

/// <summary>The home screen's tile for scouting, with the number of drivers whom the team could sign.</summary>
public class UIHomeScreenScouting : Component
{
    public Label interestedDriversCountLabel;

    public void LayoutTile(Tile on) => interestedDriversCountLabel = on.text;

    public void Refresh() =>
        interestedDriversCountLabel.Text = Localisation.Pair(Localisation.Localise(Texts.Interested),
            $"{Game.instance.inventoryManager.GetAllValidUnhiredDriversCount()}");
}

/// <summary>The factory on the home screen: its level, and how long its extension and its project still take.</summary>
public class UIHomeScreenHQWidget : Component
{
    public Tile tile;
    public Label hqLevel, hqTime, projectTime;
    public Icon hqIcon, projectIcon;
    public Node hqMaxLevelObject, projectsComplete;
    private Node mTimerRow = null!;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    public void LayoutTile(Tile on)
    {
        tile = on;
        var buttonUi = new UIBuilder(on.button.Node);
        buttonUi.Small(out hqLevel).ShrinkToFit(10);
        buttonUi.Row(row =>
        {
            (hqIcon, hqTime, hqMaxLevelObject) = LayoutTimer(row, "upgrade");
            (projectIcon, projectTime, projectsComplete) = LayoutTimer(row, "research");
        }, 4).AlongTop(18, 30, 52, 4).GetNode(out mTimerRow);

        static (Icon, Label, Node) LayoutTimer(UIBuilder row, string iconName)
        {
            (Icon icon, Label time, Node done) = (null!, null!, null!);
            row.Row(timer =>
            {
                timer.Icon(out icon, iconName, 14);
                timer.Text(out time, "", TextStyles.NameSmall with { Size = 14 });
                timer.Icon("check", 14, TextColour.Good).GetNode(out done);
            }, 2).ShareRowWidthEqually();
            return (icon, time, done);
        }
    }

    public void Refresh()
    {
        var isOpen = Headquarters.IsOpen;
        tile.button.Interactable = isOpen;
        tile.Setup("building", Theme.FromHex("8A9CF0"), Texts.Factory, "",
            isOpen && !PlayersHeadquarters.projects.IsBuilding() && PlayersHeadquarters.projects.CanBuildProject()
                ? 1
                : 0);
        hqLevel.SetActive(isOpen);
        mTimerRow.SetActive(isOpen);
        tile.text.SetActive(!isOpen);
        if (!isOpen)
        {
            tile.text.SetLocalisedText(Texts.HomeOpensInTier, Headquarters.StaffUnlockTier + 1);
            return;
        }
        hqLevel.SetLocalisedText(Texts.Level, PlayersHeadquarters.hqLevel);
        // Put the factory's level to the right of the tile's name. The width of the name depends on the language.
        hqLevel.Node.Rect.PlaceAlongTop(18, 9, 60 + tile.name.PreferredWidth, 22);
        hqMaxLevelObject.SetActive(!PlayersHeadquarters.isUpgrading && PlayersHeadquarters.isMaxLevel);
        projectsComplete.SetActive(!PlayersHeadquarters.projects.IsBuilding()
            && !PlayersHeadquarters.projects.CanBuildProject());
        ShowRemainingBuildTimes();
    }

    private static TimeSpan? HqUpgradeTimeLeft =>
        PlayersHeadquarters.isUpgrading ? PlayersHeadquarters.GetUpgradeTimeLeft() : null;
    private static TimeSpan? ProjectTimeLeft =>
        PlayersHeadquarters.projects.IsBuilding() ? PlayersHeadquarters.GetProjectTimeLeft() : null;

    private void ShowRemainingBuildTimes()
    {
        Show(HqUpgradeTimeLeft, hqIcon, hqTime);
        Show(ProjectTimeLeft, projectIcon, projectTime);
    }

    /// <summary>
    /// Shows how long an extension or a project still takes. If
    /// there is none, or its time is over, only a pale icon is left.
    /// </summary>
    private static void Show(TimeSpan? left, Icon icon, Label time)
    {
        var hasTimeLeft = left > TimeSpan.Zero;
        icon.Color = hasTimeLeft ? Theme.Bone : Theme.FaintTextColour;
        time.SetActive(hasTimeLeft);
        if (hasTimeLeft) GameUtility.FormatTimeSpan(left!.Value, time);
    }

    protected override void OnFrame()
    {
        if (!Game.IsActiveAndComplete() || !Headquarters.IsOpen
            || (HqUpgradeTimeLeft == null && ProjectTimeLeft == null))
            return;
        ShowRemainingBuildTimes();
        if (HqUpgradeTimeLeft <= TimeSpan.Zero || ProjectTimeLeft <= TimeSpan.Zero)
            HeadquartersUpgrade.CheckRefreshTimers();
    }
}

/// <summary>The home screen's tile for the factory's staff: how many are free and how many are working.</summary>
public class UIHomeScreenStaffButton : Component
{
    public Tile tile;
    public Icon engineerOutOfContract;
    private (int Free, int Busy) mShownStaffCounts;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    public void LayoutTile(Tile on)
    {
        tile = on;
        new UIBuilder(on.button.Node).Icon(out engineerOutOfContract, "contract", 16, TextColour.Bad);
    }

    private static (int Free, int Busy) State() => (Math.Max(0, PlayersHeadquarters.GetAvalibleStaff()),
        PlayersHeadquarters.GetAssignedStaff());

    public void Refresh()
    {
        mShownStaffCounts = State();
        var isOpen = Headquarters.IsOpen;
        tile.button.Interactable = isOpen;
        var isContractOver = isOpen && PlayersHeadquarters.engineerManager.engineer is { contractRaces: < 1 };
        tile.Setup("staff", Theme.FromHex("7FD0C0"), Texts.Staff, "", isContractOver ? 1 : 0);
        engineerOutOfContract.SetActive(isContractOver);
        engineerOutOfContract.Node.Rect.PlaceTopLeft(60 + tile.name.PreferredWidth, 10, 16, 16);
        if (isOpen)
            tile.text.SetLocalisedText(Texts.HomeStaff, mShownStaffCounts.Free, mShownStaffCounts.Busy);
        else
            tile.text.SetLocalisedText(Texts.HomeOpensInTier, Headquarters.StaffUnlockTier + 1);
    }

    /// <summary>Updates the tile, because the staff who built a part are free again once it is finished.</summary>
    protected override void OnFrame()
    {
        if (Clock.FrameNumber % 30 == 0 && Game.IsActiveAndComplete() && State() != mShownStaffCounts) Refresh();
    }
}
