/*
 * Lets the player build parts, rush them and level up the brakes, gearbox and suspension
 * departments. The screen owns the tabs and the car in the background, and passes the chosen type
 * to UIBuildPartWidget through Show or Setup. Setup reads the current state from PartsManager and
 * redraws the whole widget for one of three build states, or for a department that is still
 * locked. Updates of the part data come back through RefreshPart, and OnFrame runs the countdown
 * between them. PartToOpenOn carries a request for a certain tab from other screens and is used up
 * when this one is entered.
 */
using Career;

/// <summary>
/// The page for the three departments that build parts for the cars. It shows one department at a time.
/// </summary>
public class PartDesignSelectionScreen : UIScreen
{
    public CarShowcase stage;
    public Toggle brakesToggle, gearboxToggle, suspensionToggle;
    public UIPartToggleInfo[] toggleInfo;
    public UIBuildPartWidget partToBuild;

    /// <summary>The department that the page opens with; <c>Count</c> for the one that was shown last.</summary>
    public static PartType PartToOpenOn
    {
        // The value lives in Services.Current, so another screen, such as PartLevelUpScreen, can
        // set it without a reference to this page.
        get => Services.Current.PartToOpenOn;
        set => Services.Current.PartToOpenOn = value;
    }

    protected override void Layout(UIBuilder ui) => ui.LayoutSingleItemPage(page =>
    {
        screenName = Texts.CarParts;
        navBarSettings = new() { showContinueButton = false, showStaff = true, showMaterials = true };
        page.Ui.Add(out stage).Fill();
        page.Ui.Tabs(tabs =>
        {
            tabs.Tab(out brakesToggle, Texts.Brakes, "brakes");
            tabs.Tab(out gearboxToggle, Texts.Gearbox, "gearbox");
            tabs.Tab(out suspensionToggle, Texts.Suspension, "suspension");
        }).At(24, 88, 464, 40).Node.Add<UIElementBackground>().Kind = Surface.Panel;
        foreach (var tab in new[] { brakesToggle, gearboxToggle, suspensionToggle })
        {
            new PlacedElement(tab.Node).Pad(11, 0, 11, 0).Grow();
            // The gaps are narrow, because in some languages the tabs need all the room there is.
            tab.Node.Get<HorizontalGroup>()!.Spacing = 5;
        }
        // The array is indexed by the numeric value of PartType. The tabs must exist before the
        // loop, because GetTab returns the toggles created above.
        toggleInfo = new UIPartToggleInfo[(int)PartType.Count];
        for (var part = PartType.Brakes; part < PartType.Count; part++)
        {
            var tab = new UIBuilder(GetTab(part).Node);
            tab.Add(out toggleInfo[(int)part]).Size(14, 14);
            tab.Text(out toggleInfo[(int)part].timeRemaining, "", TextStyles.NameSmall, alignment: Align.Centre)
                .IgnoreLayout().AlongBottom(20, -24);
        }
        partToBuild = page.Ui.Node.Add<UIBuildPartWidget>();
        // Setup calls this at its end, so the icons and times on all the tabs are redrawn together
        // with the chosen department.
        partToBuild.OnDepartmentChanged = UpdateTabIcons;
        partToBuild.LayoutPage(page);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        for (var part = PartType.Brakes; part < PartType.Count; part++)
        {
            // A for loop has one variable for all its rounds. Without this copy, each handler
            // would see the final value, PartType.Count, instead of its own department.
            var type = part;
            GetTab(part).Changed.Add(on =>
            {
                // A toggle also reports when it turns off; only the one that turns on may load its
                // department.
                if (on) partToBuild.Setup(type);
            });
        }
    }

    private void UpdateTabIcons()
    {
        for (var part = PartType.Brakes; part < PartType.Count; part++) toggleInfo[(int)part].Setup(part);
    }

    /// <summary>
    /// Any value other than Brakes or Gearbox yields the suspension tab, so callers must not pass
    /// Count and expect an error.
    /// </summary>
    private Toggle GetTab(PartType part) => part switch
    {
        PartType.Brakes => brakesToggle, PartType.Gearbox => gearboxToggle, _ => suspensionToggle
    };

    public override void OnEnter()
    {
        base.OnEnter();
        stage.Open(CarRenderManager.instance.GetPlayerLiveryData(), isBesidePanels: true);

        // Count means no request, so the tab that is already on stays chosen. The toggle is set
        // without its event because Refresh loads the department through ChosenPart, and the event
        // would run Setup as well.
        GetTab(PartToOpenOn == PartType.Count ? ChosenPart : PartToOpenOn).SetWithoutEvent(true);
        // The request is valid for one visit. Left in place, it would override the player's own
        // choice of tab the next time.
        PartToOpenOn = PartType.Count;
    }

    /// <summary>
    /// The toggles themselves hold the choice. If neither suspension nor gearbox is on, the answer
    /// is brakes, which also covers the case that no tab is on yet.
    /// </summary>
    private PartType ChosenPart => suspensionToggle.On ? PartType.Suspension
        : gearboxToggle.On ? PartType.Gearbox
        : PartType.Brakes;

    public override void Refresh()
    {
        base.Refresh();
        partToBuild.Show(ChosenPart);
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }
}

/// <summary>
/// A part department: the part that it builds now or next, what that part would change on each
/// car, and how to upgrade the department. The widget is refreshed when the backend replies.
/// </summary>
public class UIBuildPartWidget : Component
{
    public UIPartLevelColour shownPartLevelBadge, currentLevel, nextLevel, championshipAverageLevel;
    public Label departmentName,
        buildTime,
        staffNeeded,
        timeRemaining,
        staffAllocated,
        performanceText,
        performanceDelta,
        reliabilityDelta,
        maxDepartmentLevelNote,
        buildHint,
        lockedUntilSeries,
        freeStaff;
    public ChampionshipClassBadge lockedUntilClassBackground;
    public CarPartView buildingImage;
    public UICarStatBar performance, reliability;
    public ValueBar progress;
    /// <summary>
    /// The index is the car number that is passed to GetPart, and the length is Team.CAR_COUNT.
    /// </summary>
    public UIFittedPartStats[] carParts;
    public Node newObject,
        specPartObject,
        buildingObject,
        completeObject,
        contractLockedObjects,
        availableStaffRow,
        upgradeObject,
        lockedByTierObject;
    public UIPrimaryPurchaseButton buildButton;
    public UIRushButton rushButton;
    public Button upgradeButton, fitButton, chooseBuildSpeedButton;
    public NotificationBadge canAffordUpgradeObjects;
    public UIEngineer leadEngineer;

    private Node mGainRows = null!, mNextLevelRow = null!;
    private ButtonGraphic mUpgradeButtonGraphic = null!;
    private Icon mUpgradeIcon = null!;
    private Node mRivalsAverageLevelRow = null!;
    /// <summary>
    /// Set when Show has to postpone a redraw, picked up by OnFrame, and cleared by Setup.
    /// </summary>
    private bool mNeedsRefresh;
    private PartType mPartType;
    /// <summary>
    /// The part that is in progress or finished but not yet fitted; null means that the department
    /// is free. Setup fetches it, and the methods it calls rely on that value.
    /// </summary>
    private BuildingPart? mBuildingPart;

    private static PartsManager Parts => Game.instance.partsManager;
    /// <summary>
    /// Counts from 0, which also stands in when there is no builder data for the department.
    /// </summary>
    private int Level => Parts.GetBuilderData(mPartType)?.Level ?? 0;

    /// <summary>The part that the department would build now, with all bonuses of the factory.</summary>
    private Part PartToBuild => PartsRules.CreatePart(Game.instance.titleDataManager.careerBalancingTables, mPartType,
        Level, Game.instance.headquarters.bonuses);

    public void LayoutPage(SingleItemPage page)
    {
        page.LayoutLargeItem(subject => subject.Column(carColumn =>
        {
            // The two rows below are added one by one, so a different CAR_COUNT would need a
            // change here too, as ShowPart loops over the whole array.
            carParts = new UIFittedPartStats[Team.CAR_COUNT];
            carColumn.Add(out carParts[0]);
            carColumn.Line();
            carColumn.Add(out carParts[1]);
        }, 0).Pad(20, 8, 20, 8).FitToContent().On(Surface.Panel).AlongBottom(130, 24, 0, 0));
        page.LayoutStatsPanel(LayoutPart);
        page.LayoutUpperPanel(LayoutDepartment);
        page.LayoutLowerPanel(LayoutStaff);

        page.MainButton(out fitButton, Texts.ChooseCar);
        page.Add(out rushButton).BottomRight(24, 16, 300, 56);
        rushButton.MinRushableSeconds = 0;
        page.Add(out buildButton).BottomRight(24, 16, 340, 56);
        page.Ui.IconButton(out chooseBuildSpeedButton, "stopwatch", 56).BottomRight(380, 16, 56, 56);
        fitButton.Clicked.AddPermanent(() => FitPartsScreen.OpenWithBuiltPart(mPartType));
        chooseBuildSpeedButton.Clicked.AddPermanent(OpenBuildDurationDialog);
        // The upgrade button is created by LayoutDepartment, so the handler can only be attached
        // after the panels have been laid out.
        upgradeButton.Clicked.AddPermanent(LevelUp);
    }

    private void LayoutPart(UIBuilder partStatsPanel)
    {
        partStatsPanel.Add(out buildingImage).Height(120).Grow();
        buildingImage.Yaw = 40;
        buildingImage.ModelSwingDegrees = 16;
        partStatsPanel.Row(head =>
        {
            head.Heading(out departmentName).Grow();
            head.PartLevel(out shownPartLevelBadge);
        }).Height(44);
        partStatsPanel.Add(out performance).Height(42);
        performance.SetTitleAndIcon(Texts.Performance, "speed");
        partStatsPanel.Space(6);
        partStatsPanel.Add(out reliability).Height(42);
        reliability.SetTitleAndIcon(Texts.Reliability, "spanner");
        reliability.isPercentage = true;
        // Show a part's stats at once, without an animation of the bars.
        performance.instantSet = true;
        reliability.instantSet = true;
        partStatsPanel.Space(10);
        partStatsPanel.Line();
        partStatsPanel.Column(newPartBox =>
        {
            newPartBox.Body(out buildHint, Texts.PartNoBetter, TextColour.Bone).GetNode(out var hintNode);
            hintNode.SetActive(false);
            newPartBox.ValueRow(out buildTime, Texts.ReadyIn, "clock").Height(38);
            newPartBox.Line();
            newPartBox.ValueRow(out staffNeeded, Texts.PeopleNeeded, "staff").Height(38);
        }, 0).FitToContent().GetNode(out newObject);
        partStatsPanel.Body(Texts.SpecPart, TextColour.Bone).GetNode(out specPartObject);
        partStatsPanel.Column(progressBox =>
        {
            progressBox.Row(progressRow =>
            {
                progressRow.TextLine(Texts.InTheMaking).Grow();
                progressRow.Name(out staffAllocated);
                progressRow.Countdown(out timeRemaining);
            }, 12).Height(50);
            progressBox.Bar(out progress, 8);
            progress.Color = Theme.Amber;
        }, 8).FitToContent().GetNode(out buildingObject);
        partStatsPanel.Column(done =>
        {
            done.Space(8);
            done.Name(Texts.PartFinished, TextColour.Good);
            done.TextLine(Texts.ChooseCarForPart);
            done.Space(8);
        }, 2).FitToContent().GetNode(out completeObject);
    }

    private void LayoutDepartment(UIBuilder departmentPanel)
    {
        departmentPanel.Row(head =>
        {
            head.Heading(Texts.Department).Grow().ShrinkToFit(16);
            head.PartLevel(out currentLevel);
            head.Row(next =>
            {
                next.Icon("forward", 14, TextColour.Soft);
                next.PartLevel(out nextLevel);
            }).GetNode(out mNextLevelRow);
        }).Height(30);
        departmentPanel.Space(6);
        departmentPanel.Column(gainRows =>
        {
            // The row starts without a title because ShowDepartmentLevel writes one that contains
            // the number of the next level.
            gainRows.ValueRow(out performanceDelta, "", "speed").Height(34).GetComponent(out performanceText);
            gainRows.ValueRow(out reliabilityDelta, Texts.Reliability, "spanner").Height(34).HideIfWindowTooShort();
        }, 0).GetNode(out mGainRows);
        departmentPanel.Line();
        departmentPanel.Row(rivalsRow =>
        {
            rivalsRow.Icon("flag", 18, TextColour.Faint);
            rivalsRow.TextLine(Texts.RivalsLevel).Grow();
            rivalsRow.PartLevel(out championshipAverageLevel);
        }).Height(34).GetNode(out mRivalsAverageLevelRow);
        departmentPanel.Space();
        departmentPanel.Body(out maxDepartmentLevelNote);
        departmentPanel.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Soft);
            locked.TextLine(out lockedUntilSeries, "", TextColour.Bone);
            locked.Put("Class", out lockedUntilClassBackground).Size(36, 24);
        }).Height(40).GetNode(out lockedByTierObject);
        departmentPanel.Button(out upgradeButton, Texts.LevelUp, "upgrade")
            .GetComponent(out mUpgradeButtonGraphic).GetComponent(out mUpgradeIcon).Height(48)
            .GetNode(out upgradeObject);
        new UIBuilder(upgradeButton.Node).Badge(out canAffordUpgradeObjects).IgnoreLayout().Right(-8, -8, 20, 20);
    }

    private void LayoutStaff(UIBuilder staffPanel)
    {
        leadEngineer = staffPanel.Node.Add<UIEngineer>();
        leadEngineer.LayoutSummary(staffPanel);
        staffPanel.Space(4);
        staffPanel.Segments(out leadEngineer.racesRemaningSlider, 8);
        staffPanel.Space();
        staffPanel.Column(locked =>
        {
            locked.Body(Texts.NothingWithoutEngineer, TextColour.Bad);
            locked.Space(10);
        }, 0).GetNode(out contractLockedObjects);
        // The engineer component gets the same node that this widget uses for its warning.
        // ShowEngineer depends on this when it overrides the visibility.
        leadEngineer.contractExpired = contractLockedObjects;
        staffPanel.Add(out leadEngineer.renewButton).Height(48);
        staffPanel.ValueRow(out freeStaff, Texts.FreeStaff, "staff").Height(38).GetNode(out availableStaffRow);
    }

    /// <summary>
    /// Reads everything afresh, so it can be called at any time for any department. It does nothing
    /// while the game is not active and complete. The engineer comes after the build state because
    /// ShowEngineer checks whether newObject is active.
    /// </summary>
    public void Setup(PartType type)
    {
        if (!Game.IsActiveAndComplete()) return;
        mPartType = type;
        mBuildingPart = Parts.GetBuildingPart(type);
        // This redraw also satisfies one that was postponed.
        mNeedsRefresh = false;
        departmentName.SetLocalisedText(CarPartInfo.NameOf(type));

        var open = CarPartInfo.IsOpen(type);
        // A part in progress comes first. Otherwise an open department shows the part it could
        // build, and a closed one shows the part on car 0, or the buildable part if that car has
        // none.
        var part = mBuildingPart?.Part ?? (open ? null : Parts.carParts.GetPart(0, type)) ?? PartToBuild;
        buildingImage.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(type), part.level);
        ShowPart(part);
        if (open)
        {
            ShowBuildState();
            ShowDepartmentLevel();
        }
        else
            ShowLockedDepartment();
        specPartObject.SetActive(!open);
        currentLevel.SetActive(open);
        mRivalsAverageLevelRow.SetActive(open);
        ShowEngineer();
        OnDepartmentChanged();
    }

    /// <summary>Shows the part's stats, and how much better or worse each car would be with it.</summary>
    private void ShowPart(Part part)
    {
        shownPartLevelBadge.Setup(part.level);
        // The bar ends at the performance of the last level in the table, so parts of different
        // levels share one scale. Without a table it ends at 100.
        var max = Parts.balanceData?.GetLevels(part.partType).LastOrDefault()?.Perf ?? 100;
        performance.Setup(part.performance, 0, max);
        reliability.Setup(part.reliability, 0, 100);
        for (var car = 0; car < carParts.Length; car++)
        {
            // The row also gets the table values for the level of the fitted part, so that it can
            // colour the stats by how far they have worn.
            var fittedPart = Parts.carParts.GetPart(car, part.partType);
            carParts[car].Setup(car, fittedPart,
                Parts.balanceData?.GetPartBalanceData(part.partType, fittedPart?.level ?? 0), part);
        }
    }

    /// <summary>Shows the standard part, which all cars have until its department opens.</summary>
    private void ShowLockedDepartment()
    {
        // ShowBuildState and ShowDepartmentLevel are skipped for a locked department, so whatever
        // they showed for the previous tab must be hidden here.
        foreach (var hidden in new[]
            {
                newObject, buildingObject, completeObject, fitButton.Node, rushButton.Node, buildButton.Node,
                chooseBuildSpeedButton.Node, mGainRows, mNextLevelRow, upgradeObject, maxDepartmentLevelNote.Node
            })
            hidden.SetActive(false);
        lockedByTierObject.SetActive(true);
        // Show the lowest class of the tier, because that is where a promoted player begins.
        var series = Game.instance.titleDataManager.balanceDataTable.GetTierForPartDev(mPartType);
        ShowUnlockRequirement(series,
            (int)Game.instance.titleDataManager.careerBalancingTables.Series(series)!.LowestClass);
    }

    private void ShowUnlockRequirement(int series, int place)
    {
        // Series are counted from 0 in the data and from 1 in the text, so series 1 is shown as 2.
        lockedUntilSeries.SetLocalisedText(Texts.HomeOpensInTier, series + 1);
        lockedUntilClassBackground.Show(place);
    }

    private void ShowBuildState()
    {
        var left = mBuildingPart is { } partInProgress
            ? PartsManager.GetBuildTimeRemaining(partInProgress)
            : TimeSpan.Zero;
        // Exactly one of three states holds. No part shows newObject; a part with 30 seconds left
        // shows buildingObject; a part with zero or less left shows completeObject and the button
        // for fitting it.
        var isBuilding = mBuildingPart != null && left > TimeSpan.Zero;
        var done = mBuildingPart != null && left <= TimeSpan.Zero;
        newObject.SetActive(mBuildingPart == null);
        buildingObject.SetActive(isBuilding);
        completeObject.SetActive(done);
        fitButton.SetActive(done);
        rushButton.SetActive(isBuilding);
        buildButton.SetActive(mBuildingPart == null);
        chooseBuildSpeedButton.SetActive(mBuildingPart == null && !Game.instance.tutorialManager.isRingFenceMode);
        if (isBuilding)
        {
            staffAllocated.Text = $"{UIConstants.STAFF_BUSY_ICON} {mBuildingPart!.StaffAllocated}";
            ShowTimeLeft(left);
            // The button asks for the remaining time later, when OnDeactivate may already have set
            // the field to null, so the lambda holds on to the part itself.
            var partBeingBuilt = mBuildingPart;
            var rushCost = Parts.balanceData?.GetPartBalanceData(mPartType, mBuildingPart.Level)?.RushCost ?? 0;
            rushButton.Setup(Texts.RushPart, () => PartsManager.GetBuildTimeRemaining(partBeingBuilt), () => rushCost,
                () => Parts.RushPart(mPartType, false));
        }
        if (mBuildingPart == null) ShowNextPart();
    }

    /// <summary>
    /// Shows what the department needs to build the next part, and whether the part is worth building.
    /// </summary>
    private void ShowNextPart()
    {
        if (Parts.balanceData?.GetPartBalanceData(mPartType, Level) is not { } row) return;
        // The factory's bonuses change the staff that is needed; the result is kept from falling
        // below zero.
        var staff = Math.Max(0, Game.instance.headquarters.bonuses.GetPartStaffCost(row.Staff));
        // If the next part would improve neither car, say so. The player may still build the part, because he gets
        // materials when he recycles it.
        buildHint.SetActive(IsNextPartUselessForCars);
        // Building loses the main style when levelling up is the better advice. For each car,
        // performance is compared first and reliability only breaks a tie: a fitted part of 60 and
        // 70% gains from a new one of 60 and 75%, but one of 61 and 40% does not gain from 60 and
        // 90%. A car without a part always counts as gaining.
        buildButton.SetIsMainButton(!ShouldUpgradeDepartmentFirst);
        buildTime.Text = GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(row.BuildTime));
        GameUtility.SetOptionalTextIntValue(staffNeeded, staff, UIConstants.STAFF_ICON);
        buildButton.Setup(
            new() { title = Texts.BuildPart, money = Parts.GetPartBuildCost(mPartType, row.BuildCost), staff = staff },
            BuildPart, true);
        // Starting a part needs an engineer with at least one race left in his contract. With no
        // engineer the pattern fails too, and the button is disabled.
        buildButton.SetInteractable(Game.instance.headquarters.engineerManager.engineer is { contractRaces: > 0 });
        // The dialog for the build time starts a part as well, so its button follows the same
        // condition.
        chooseBuildSpeedButton.Interactable = buildButton.button.Interactable;
    }

    /// <summary>Whether the part that the department builds next would improve neither of the two cars.</summary>
    private bool IsNextPartUselessForCars => Enumerable.Range(0, Team.CAR_COUNT).All(car =>
        Parts.carParts.GetPart(car, mPartType) is { } fittedPart
        && (fittedPart.performance, fittedPart.reliability).CompareTo(
            (PartToBuild.performance, PartToBuild.reliability)) >= 0);

    /// <summary>
    /// Whether the page should advise the player to level up the department before he builds another part: because
    /// that part would improve neither car, or because he already has the materials for the next level.
    /// </summary>
    private bool ShouldUpgradeDepartmentFirst =>
        IsNextPartUselessForCars || UpgradePartDepartmentDialogBox.CanAffordNextLevel(mPartType);

    /// <summary>
    /// Used by ShowBuildState for the first display and by OnFrame afterwards. The caller must make
    /// sure that mBuildingPart is not null.
    /// </summary>
    private void ShowTimeLeft(TimeSpan left)
    {
        GameUtility.FormatTimeSpan(left, timeRemaining);
        if (Parts.balanceData?.GetPartBalanceData(mPartType, mBuildingPart!.Level) is not { } row) return;
        // BuildTime is in minutes. With 120 minutes in the table and 30 left, the bar stands at 1
        // - 30 / 120 = 0.75. The minimum of 0.1 prevents a division by zero, and the clamp keeps
        // the bar at 0 if more time is left than the table gives.
        progress.Value = 1 - Math.Clamp((float)(left.TotalMinutes / Math.Max(.1f, row.BuildTime)), 0, 1);
    }

    private void ShowDepartmentLevel()
    {
        var level = Level;
        currentLevel.Setup(level);
        // Outside a championship the average falls back to 0.
        championshipAverageLevel.Setup(Game.instance.player.playerChampionshipData.currentChampionship
            ?.GetAverageRivalDepartmentLevel(mPartType) ?? 0);

        var now = Parts.balanceData?.GetPartBalanceData(mPartType, level);
        // Null here means that there is no higher level, and the rest of the method treats it as
        // the top of the department.
        var next = Parts.balanceData?.GetPartBalanceData(mPartType, level + 1);
        var open = next != null && CarPartInfo.IsUnlocked(next);
        // The next level is level + 1, and the text adds one more because it counts from 1: at
        // level 0 it names level 2.
        performanceText.SetLocalisedText(Texts.LevelPerformance, level + 2);
        // The gain is the difference between two table rows, without the factory's bonuses: 30 and
        // 38 give +8.
        performanceDelta.Text = next == null || now == null ? "" : $"+{next.Perf - now.Perf}";
        reliabilityDelta.Text = next == null || now == null ? "" : $"+{next.Rel - now.Rel}%";
        // If either row is missing, the comparison with null is false and the soft colour is used.
        performanceDelta.Color = next?.Perf > now?.Perf ? Theme.Good : Theme.SoftTextColour;
        reliabilityDelta.Color = next?.Rel > now?.Rel ? Theme.Good : Theme.SoftTextColour;
        mGainRows.SetActive(open);
        mNextLevelRow.SetActive(open);
        nextLevel.Setup(level + 1);

        // The same advice as in ShowNextPart, seen from the other button: this one takes the main
        // style when the build button gives it up. It applies only while the department is free.
        var first = mBuildingPart == null && now != null && ShouldUpgradeDepartmentFirst;
        mUpgradeButtonGraphic.SetIsMainButton(first);
        mUpgradeButtonGraphic.AddTintedGraphic(mUpgradeIcon, first ? Theme.TextOnAmber : Theme.Bone);
        upgradeObject.SetActive(open);
        // The panel ends in one of three ways: the upgrade button if the next level is unlocked,
        // the lock row if it exists but is not, and the note if there is none.
        lockedByTierObject.SetActive(next != null && !open);
        maxDepartmentLevelNote.SetActive(next == null);
        if (next == null)
        {
            maxDepartmentLevelNote.SetLocalisedText(Texts.HighestLevel);
            return;
        }
        canAffordUpgradeObjects.Waiting = open && UpgradePartDepartmentDialogBox.CanAffordNextLevel(mPartType);
        var (series, place) = UIDriver.GetNextCareerClass(next.UnlockSeries, (int)next.UnlockClass);
        ShowUnlockRequirement(series, place);
    }

    /// <summary>
    /// SetupLeadEngineer must run first, because the contract warning is handed to the engineer
    /// component and the next step may have to hide it again.
    /// </summary>
    private void ShowEngineer()
    {
        leadEngineer.SetupLeadEngineer();
        // While a part is being built, hide the warning that the engineer's
        // contract has ended. He is only needed to start a part.
        if (!newObject.IsSelfActive) contractLockedObjects.SetActive(false);
        // Renewal is offered with 1 or 0 races left, not with 2. Without an engineer the pattern
        // does not match, so the free staff is shown. The button and the staff row are never
        // active together.
        var isRenewalDue = Game.instance.headquarters.engineerManager.engineer is { contractRaces: < 2 };
        leadEngineer.renewButton.SetActive(isRenewalDue);
        availableStaffRow.SetActive(!isRenewalDue);
        GameUtility.SetOptionalTextIntValue(freeStaff, Math.Max(0, Game.instance.headquarters.GetAvalibleStaff()),
            UIConstants.STAFF_ICON);
    }

    /// <summary>Called when the state of a department may have changed.</summary>
    public Action OnDepartmentChanged { get; set; } = () => { };

    public void BuildPart() => BuildPart(static () => { });

    private void BuildPart(Action then)
    {
        // The reply can arrive after the player has moved to another tab, so the message must use
        // the type from the moment of the press.
        var type = mPartType;
        Parts.BuildPart(type, () =>
        {
            // No message is posted during the first tutorial loop.
            if (!Game.instance.tutorialManager.tutorialFirstCoreLoop)
                TweetsAboutPlayerTeam.ShowPartTweet(SourceEnum.Source.PartBuilding, type,
                    TweetsAboutPlayerTeam.AskToAllowNotifications);
            then();
        });
    }

    /// <summary>Lets the player choose whether to build the part in half the time for additional tokens.</summary>
    private void OpenBuildDurationDialog()
    {
        if (Parts.balanceData?.GetPartBalanceData(mPartType, Level) is not { } row) return;
        // The dialog gets two ways to build: the plain BuildPart, and one that builds and then
        // rushes the part at once.
        UIManager.instance.dialogBoxManager.GetDialog<BuildPartsChoiceDialog>()?.Show(mPartType, Level,
            Parts.GetPartBuildCost(mPartType, row.BuildCost),
            Math.Max(0, Game.instance.headquarters.bonuses.GetPartStaffCost(row.Staff)),
            TimeSpan.FromMinutes(row.BuildTime), row.RushCost, BuildPart, () =>
            {
                var type = mPartType;
                // The rush waits for the callback of BuildPart, because there is no part to rush
                // until the build has been started.
                BuildPart(() => Parts.RushPart(type, false));
            });
    }

    /// <summary>Lets the player choose how many levels to add, and shows the result on a page of its own.</summary>
    private void LevelUp()
    {
        // The old level must be read before LevelUpPart changes it. PartLevelUpScreen needs it to
        // work out the gain.
        var (type, previousLevel) = (mPartType, Level);
        UIManager.instance.dialogBoxManager.GetDialog<UpgradePartDepartmentDialogBox>()
            ?.Show(type, levels => Parts.LevelUpPart(type, levels, () => PartLevelUpScreen.Open(type, previousLevel)));
    }

    /// <summary>
    /// Handles OnPartDataUpdated. It goes through Show rather than Setup, so an inactive widget
    /// ignores the update and a running display of saved time is not cut short.
    /// </summary>
    public void RefreshPart() => Show(mPartType);

    public void Show(PartType type)
    {
        if (!Node.Active) return;
        // If the player has paid to finish the part, the button shows
        // for a moment how much time this has saved. Refresh after that.
        if (rushButton.IsShowingTimeReduction)
            mNeedsRefresh = true;
        else
            Setup(type);
    }

    protected override void OnActivate()
    {
        // Each activation subscribes and each deactivation unsubscribes, so that one update does
        // not cause several redraws after repeated visits.
        if (Game.IsActive()) Parts.OnPartDataUpdated += RefreshPart;
    }

    protected override void OnDeactivate()
    {
        if (Game.IsActive()) Parts.OnPartDataUpdated -= RefreshPart;
        // Stops OnFrame from counting down an old part; the next Setup fetches the current one.
        mBuildingPart = null;
    }

    protected override void OnFrame()
    {
        if (mNeedsRefresh && !rushButton.IsShowingTimeReduction) RefreshPart();
        // Once the time is up, Setup hides buildingObject while mBuildingPart stays set. Without
        // the second check, Setup would then run again in each frame.
        if (mBuildingPart is not { } partBeingBuilt || !buildingObject.IsSelfActive) return;
        var left = PartsManager.GetBuildTimeRemaining(partBeingBuilt);
        if (left > TimeSpan.Zero)
            ShowTimeLeft(left);
        else
            Setup(mPartType);
    }
}

/// <summary>The part that is on a car now, and what the new one would change.</summary>
public class UIFittedPartStats : UIElement
{
    public Label carName, performance, reliability;
    public UIPartLevelColour level;
    public UILeadership change;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 56;
        ui.Row(row =>
        {
            row.Name(out carName);
            row.PartLevel(out level);
            row.Space();
            row.Icon("speed", 18, TextColour.Faint);
            row.Text(out performance, "", TextStyles.NameMedium).Width(44);
            row.Icon("spanner", 18, TextColour.Faint);
            row.Text(out reliability, "", TextStyles.NameMedium).Width(48);
            row.Add(out change).Size(52, 22);
        }, 8).Fill();
    }

    /// <param name="newPartStats">The stats that the fitted part had when it was new.</param>
    public void Setup(int car, Part? fittedPart, PartBalanceData? newPartStats, Part next)
    {
        carName.SetLocalisedText(car == 0 ? Texts.Car1 : Texts.Car2);
        // A car without a part gets only its name; there is nothing to compare.
        if (fittedPart == null) return;
        level.Setup(fittedPart.level);
        performance.Text = $"{fittedPart.performance}";
        reliability.Text = $"{fittedPart.reliability}%";
        // The colour depends on the present stat and its value when new, which is null if the
        // table has no row for the level.
        performance.Color = CarPartInfo.GetPartStatColour(fittedPart.performance, newPartStats?.Perf);
        reliability.Color = CarPartInfo.GetPartStatColour(fittedPart.reliability, newPartStats?.Rel);
        // Only performance counts here: a new part of 64 against a fitted one of 58 gives 6, and a
        // weaker new part gives a negative number.
        change.Setup(next.performance - fittedPart.performance);
    }
}

public sealed partial class Services
{
    /// <summary>
    /// Starts at Count, so the first visit opens on whichever tab ChosenPart finds.
    /// </summary>
    internal PartType PartToOpenOn { get; set; } = PartType.Count;
}
