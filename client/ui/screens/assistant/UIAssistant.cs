/*
 * Keeps one flag for each task and shows them as a count, a dot for new tasks and the name of the
 * most urgent one. OnFrame calls Refresh at intervals while a game is being played; Refresh runs
 * the finders, which set the flags from the state of the game, and then Display, which shows them.
 * A second list remembers the flags from when the dialog was last opened, and the difference tells
 * what is new. OpenAssistant hands both lists to AssistantDialogBox and then brings the second up
 * to date.
 */
using Career;
using static UIAssistant.Item;

/// <summary>
/// The to-do button in the top bar. Once a second, it counts the
/// team's open tasks, and names the most urgent one beside itself.
/// </summary>
public sealed class UIAssistant : UIElement
{
    /// <summary>
    /// The order carries meaning. Groups must stay together, because the dialog lists them as
    /// ranges. The tasks of both cars must be neighbours, and those of the parts must run Brakes,
    /// Suspension, Gearbox, because the finders add a car or part number to the first:
    /// Driver1_CanBeUpgraded + 1 is Driver2_CanBeUpgraded. Count must stay last, as it gives the
    /// lists their length.
    /// </summary>
    public enum Item
    {
        Driver1_OutOfContract, Driver2_OutOfContract, Driver1_CanBeUpgraded, Driver2_CanBeUpgraded,
        Driver1_ContractBreach, Driver2_ContractBreach, GMA_BannedStratsEquipped, GMA_CanVotePublicBan,
        GMA_CanBanT7Strat, Brakes_New, Suspension_New, Gearbox_New, Car1_ReliabilityLow, Car2_ReliabilityLow,
        Brakes_CanUpgrade, Suspension_CanUpgrade, Gearbox_CanUpgrade, Brakes_BelowAverage, Suspension_BelowAverage,
        Gearbox_BelowAverage, Car1_OutOfDatePart, Car2_OutOfDatePart, Engineer_OutOfContract, Engineer_BelowAverage,
        Staff_BelowAverage, CustomEngine_New, CustomEngine_NoProject, Sponsor_Collect, Sponor_Unassigned,
        HQ_ProjectUnassigned, HQ_CanBeUpgraded, Count,
    }

    /// <summary>The end of each group of tasks: the first task that no longer belongs to the group.</summary>
    public const Item Driver_End = GMA_BannedStratsEquipped,
        GMA_End = Brakes_New,
        Car_End = Engineer_OutOfContract,
        Staff_End = CustomEngine_New,
        CustomEngine_End = Sponsor_Collect;

    /// <summary>
    /// A reliability of exactly 50 isn't low yet, whereas tier 6 itself already counts as the top.
    /// </summary>
    private const int LowReliabilityPercent = 50, TopChampionshipTier = 6;
    private const float Pause = 1;

    /// <summary>
    /// The urgent tasks. The to-do button shows the first one that isn't done yet, in red if it is <c>Bad</c>.
    /// </summary>
    private static readonly (Item Item, bool Bad)[] PrioritisedReminders =
    [
        (Driver1_OutOfContract, true), (Driver2_OutOfContract, true), (GMA_BannedStratsEquipped, true),
        (Engineer_OutOfContract, true), (GMA_CanBanT7Strat, false), (Brakes_New, false), (Suspension_New, false),
        (Gearbox_New, false), (Sponsor_Collect, false), (Sponor_Unassigned, false), (GMA_CanVotePublicBan, false),
    ];

    public NotificationBadge numItems;
    public Button openAssistant, urgentTaskButton;
    public Node newItems, highlightItemOject;
    public Label highlightedItemText;
    public SlantedBackground highlightedBackground;

    private readonly bool[] mToDoList = new bool[(int)Count], mPreviousList = new bool[(int)Count];
    /// <summary>
    /// The driver last seen in each car, or null for none, so that a change of driver is noticed.
    /// </summary>
    private readonly string?[] mDriverIDs = new string?[Team.CAR_COUNT];
    private bool mShowNewInList, mHasRefreshedTasks;
    private float mSecondsUntilRefresh;
    private Node mToDoLabel = null!;

    private static int Series => Game.instance.player.playerChampionshipData.currentSeriesID;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = Theme.Gap;
        row.ShouldFitContentWidth = true;
        row.CrossAxisAlignment = Align.Centre;
        row.ShouldStretchChildren = false;
        ui.Node.Rect.Height = 40;
        // The width of the tag follows its text, and ParentResizer passes it on to the button
        // around it.
        ui.ClickableBox(out urgentTaskButton, press => press
            .Row(
                textRow => textRow.Tag(out highlightedItemText).FitToContent(true, false)
                    .GetComponent(out highlightedBackground), 0)
            .FitToContent(true, false)
            .Centre(0, 26)
            .With<ParentResizer>()).Height(40).GetNode(out highlightItemOject);
        ui.Button(out openAssistant, Texts.ToDo, "radio").Height(40).Pad(10, 0, 18, 0).GetNode(out var button);
        mToDoLabel = button.GetFirstBelow<Label>()!.Node;
        new UIBuilder(button).Badge(out numItems).Right(-12, -12, 28, 28).IgnoreLayout();
        // Keeps the badge in sight when nothing is open.
        numItems.ShowsZero = true;
        new UIBuilder(button).Put<Graphic>("New", out var newTasksDot).At(15, 30, 8, 8).IgnoreLayout()
            .GetNode(out newItems);
        // Lets a press on the dot through to the button beneath it.
        newTasksDot.CatchesTouches = false;
        newTasksDot.Painter = static (canvas, rect) => canvas.DrawDisc(rect.MidX, rect.MidY, 3, Theme.Bone);
    }

    protected override void OnCreate()
    {
        openAssistant.Clicked.AddPermanent(OpenAssistant);
        urgentTaskButton.Clicked.AddPermanent(OpenAssistant);
    }

    protected override void OnActivate()
    {
        // Must be read before OnFrame sets the other flag. At the first activation no tasks have
        // been looked for yet, so this is false, and the dialog doesn't tag the whole list as new.
        mShowNewInList = mHasRefreshedTasks;
        mSecondsUntilRefresh = 0;
        // Look for open tasks at once. The player may just have done
        // the one that the button names, such as renewing a contract.
        OnFrame();
    }

    protected override void OnFrame()
    {
        // The subtraction comes first, so the time runs on outside a game too, and the first frame
        // with a game ready refreshes without a wait. IsPlaying is checked before the player's
        // data is touched.
        if ((mSecondsUntilRefresh -= Clock.RealDelta) > 0 || !Game.IsPlaying
            || Game.instance.player.playerChampionshipData.data == null)
            return;
        mSecondsUntilRefresh = Pause;
        Refresh();
        mHasRefreshedTasks = true;
    }

    public void OpenAssistant()
    {
        if (UIManager.instance.dialogBoxManager.GetDialog<AssistantDialogBox>() is not { } dialog) return;
        // The flags may be a second old, so they are found anew before the dialog shows them.
        Refresh();
        dialog.Show(mToDoList, [.. mPreviousList], mToDoList.Count(static open => open), mShowNewInList);
        // Only after Show, which needs the earlier flags to tick off what has been done. From here
        // on, a done task is gone from both lists and isn't ticked off a second time.
        mToDoList.CopyTo(mPreviousList, 0);
        newItems.SetActive(false);
    }

    /// <summary>
    /// Each finder writes flags of its own, but Display reads them all and has to come last.
    /// </summary>
    public void Refresh()
    {
        UpdateRemindersAboutDrivers();
        UpdateRemindersAboutGoverningBody();
        UpdateRemindersAboutCarParts();
        UpdateRemindersAboutFactory();
        UpdateRemindersAboutSponsors();
        UpdateRemindersAboutEngines();
        Display();
    }

    /// <summary>
    /// An indexer is called "Item" by default, which would clash with the nested enum of that name,
    /// so it gets another.
    /// </summary>
    [System.Runtime.CompilerServices.IndexerName("Todo")]
    private bool this[Item item] { get => mToDoList[(int)item]; set => mToDoList[(int)item] = value; }

    // ---- Finding open tasks ----

    private void UpdateRemindersAboutDrivers()
    {
        var team = Game.instance.player.team;
        for (var car = 0; car < Team.CAR_COUNT; car++)
        {
            var driver = team.GetCar(car).driver;
            if (driver?.itemId != mDriverIDs[car])
            {
                // Mark the tasks of a new driver as new, even if the previous driver had the same ones.
                mDriverIDs[car] = driver?.itemId;
                foreach (var item in (ReadOnlySpan<Item>)
                    [Driver1_OutOfContract, Driver1_CanBeUpgraded, Driver1_ContractBreach])
                    mPreviousList[(int)item + car] = false;
            }
            this[Driver1_OutOfContract + car] = driver is { contractRunOut: true };
            // A driver whose contract has run out is left out, so nobody has both tasks. XP must
            // exceed what is required: 100 of 100 isn't enough, 101 is.
            this[Driver1_CanBeUpgraded + car] = driver is { isAtMaxLevel: false, contractRunOut: false }
                && !driver.WillDriverNotSign() && driver.XP > driver.xpRequiredToLevelUp;
            // 1 - car is the other car, which works only with two of them. Equal performance
            // breaks no promise, so at most one of the two drivers can have this task.
            this[Driver1_ContractBreach + car] = driver?.contractDetails?.CarQuality == GameEnums.CarQuality.Best
                && team.GetStat(CarStat.Performance, car) < team.GetStat(CarStat.Performance, 1 - car);
            this[Car1_ReliabilityLow + car] = team.GetStat(CarStat.Reliability, car) < LowReliabilityPercent;
        }
    }

    private void UpdateRemindersAboutGoverningBody()
    {
        var body = Game.instance.gmaManager;
        this[GMA_BannedStratsEquipped] = !body.AreEquippedStratsValid();
        this[GMA_CanVotePublicBan] = body.CurrentStratVoted == null && Series >= 1 && body.IsInPublicVoting;
        this[GMA_CanBanT7Strat] = body.mPlayerCanSelectT7Stat;
    }

    private void UpdateRemindersAboutCarParts()
    {
        // Reset here, because the part types below can only add to these flags: one old part of
        // any type is enough to set them.
        this[Car1_OutOfDatePart] = this[Car2_OutOfDatePart] = false;
        var isAnyPartBeingBuilt = false;
        foreach (var (part, offset) in (ReadOnlySpan<(PartType, int)>)
            [(PartType.Brakes, 0), (PartType.Suspension, 1), (PartType.Gearbox, 2)])
            isAnyPartBeingBuilt |= UpdateRemindersAboutPart(part, offset);
        // A build under way, of whichever type, silences the reminders about old parts for both
        // cars.
        if (isAnyPartBeingBuilt) this[Car1_OutOfDatePart] = this[Car2_OutOfDatePart] = false;
    }

    /// <returns>Whether a part of this type is being built.</returns>
    private bool UpdateRemindersAboutPart(PartType part, int offset)
    {
        // Cleared first, so that the early returns below leave no reminder about this type
        // standing.
        this[Brakes_New + offset] = this[Brakes_CanUpgrade + offset] = this[Brakes_BelowAverage + offset] = false;
        var parts = Game.instance.partsManager;
        if (Game.instance.player.playerChampionshipData.currentChampionship is not { } championship
            || parts.GetBuilderData(part) is not { } department)
            return false;
        var first = parts.carParts.GetPart(0, part);
        var second = parts.carParts.GetPart(1, part);
        // The part in car 0 speaks for the whole type. If it is missing, or the same for all
        // teams, there is nothing to remind of.
        if (first == null || CarPartInfo.IsIdenticalForAllTeams(first)) return false;

        var isPartBeingBuilt = parts.GetBuildingPart(part) != null;
        this[Brakes_New + offset] = CarPartInfo.IsFinished(part);
        this[Car1_OutOfDatePart] |= first.level < department.Level;
        // If car 1 has no such part, the comparison with null is false and adds nothing.
        this[Car2_OutOfDatePart] |= second?.level < department.Level;
        // A type is either behind or ready for an upgrade, never both. At department level 4 with
        // rivals averaging 5, it is behind, whatever the player can afford. With rivals at 4,
        // level 5 is looked up, and the task opens only if that exists, is unlocked and can be
        // paid for.
        if (department.Level < championship.GetAverageRivalDepartmentLevel(part))
            this[Brakes_BelowAverage + offset] = true;
        else if (parts.balanceData?.GetPartBalanceData(part, department.Level + 1) is { } next
            && CarPartInfo.IsUnlocked(next))
            this[Brakes_CanUpgrade + offset] = Game.instance.userDataManager.CanAffordPartWithCurrentDevItems(next);
        // A finished part doesn't count as being built, so it doesn't silence the reminders about
        // old parts.
        return isPartBeingBuilt && !CarPartInfo.IsFinished(part);
    }

    private void UpdateRemindersAboutFactory()
    {
        var teamHeadquarters = Game.instance.headquarters;
        if (teamHeadquarters.data == null || Series <= 0) return;
        var average = UIChampionshipStatComparisonHeadquarters.CalculateHQAverages();
        if (teamHeadquarters.engineerManager.engineer is { } engineer)
        {
            this[Engineer_OutOfContract] = engineer.contractRaces < 1;
            this[Engineer_BelowAverage] = engineer.ovr < average.EngineerOvrAverage;
        }
        this[Staff_BelowAverage] = teamHeadquarters.GetCurrentStaff() < average.StaffAverage;
        this[HQ_ProjectUnassigned] =
            !teamHeadquarters.projects.IsBuilding() && teamHeadquarters.projects.CanBuildProject();
        this[HQ_CanBeUpgraded] = teamHeadquarters is { isMaxLevel: false, isUpgrading: false }
            && Series >= teamHeadquarters.nextLevelUnlockTier;
    }

    private void UpdateRemindersAboutSponsors()
    {
        var data = Game.instance.userDataManager.sponsorData;
        // Gates both tasks: below the unlock tier neither can be open, whatever state the sponsor
        // data is in.
        var open = Series >= Game.instance.titleDataManager.balanceDataTable.sponsorsUnlockTier;
        this[Sponsor_Collect] = open && data.raceComplete
            && (data.state == SponsorState.Complete || SponsorManager.HasObjectiveExpired(data));
        this[Sponor_Unassigned] = open && data.state == SponsorState.Choosing;
    }

    private void UpdateRemindersAboutEngines()
    {
        // Below the top tier the engine is treated as missing, which closes both tasks and skips
        // the calls below.
        var engine = Series >= TopChampionshipTier ? Game.instance.userDataManager.customEngine : null;
        this[CustomEngine_New] = engine != null && CustomEngineRules.IsNewEngine(engine.Data);
        this[CustomEngine_NoProject] = engine != null && Game.instance.customEngineManager.CanResearch();
    }

    // ---- Showing the tasks ----

    private void Display()
    {
        numItems.Count = mToDoList.Count(static open => open);
        newItems.SetActive(mToDoList.Zip(mPreviousList).Any(static item => item is (true, false)));
        // If none is open, Find returns the default entry, whose item is 0, Driver1_OutOfContract.
        // That task is itself among the reminders, so its flag must then be false, and so is
        // hasUrgentTask. This works only while item 0 stays in that table.
        var (item, bad) = Array.Find(PrioritisedReminders, entry => this[entry.Item]);
        var hasUrgentTask = this[item];
        highlightItemOject.SetActive(hasUrgentTask);
        mToDoLabel.SetActive(!hasUrgentTask);
        if (!hasUrgentTask) return;
        highlightedItemText.Text = UIAssistantItem.GetTaskText(item);
        highlightedBackground.Color = bad ? Theme.Bad : Theme.Good;
        highlightedItemText.Color = Theme.GetTextColourOn(highlightedBackground.Color);
    }
}

/// <summary>Makes the parent node as wide as this node.</summary>
internal sealed class ParentResizer : Component
{
    /// <summary>
    /// Copied each late frame, because the width changes with the text. The node must have a
    /// parent.
    /// </summary>
    protected override void OnLateFrame() => Node.Parent!.Rect.Width = Node.Rect.Width;
}
