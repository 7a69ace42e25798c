/*
 * Runs the page for the team's own engine: the engine with its stats on the left, the research
 * tree beside it, and a dialog for the chosen step. Refresh rebuilds the tree from the engine's
 * data and selects the earlier step again. Selecting a step goes through OnNodeSelected, which
 * resizes the tree and fills the dialog. OnUpdate keeps the countdowns running and rebuilds the
 * page when the day changes. A step is known to the tree by one number that combines its column
 * and its index, and -1 means that none is selected.
 */
using Career;
using SkiaSharp;

/// <summary>
/// The team's own engine of this week, beside the research tree
/// that improves it. Every day, another column of the tree opens.
/// </summary>
public class PowertrainDevelopmentScreen : UIScreen
{
    /// <summary>
    /// Base of the step numbers made by Id, so a column may hold at most ten steps. An eleventh in
    /// column 2 would get 30, the number of the first step in column 3.
    /// </summary>
    private const int MaxStepsPerColumn = 10;
    private const float Margin = 24, PanelHeight = 246;

    public ResearchTree tree;
    public UICustomEngine customEngine;
    public UICustomEngineUpgrade upgradeDialog;
    public CustomEngineIntroduction customEngineIntroductionTutorial;
    /// <summary>
    /// The day for which the tree was last built, the second for which the countdowns were last
    /// written, and the number of the selected step.
    /// </summary>
    private int mCurrentDay, mLastSecond = -1, mSelected = -1;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.OwnEngine;
        navBarSettings = new() { showContinueButton = false, showStaff = true, showInstantResearchToken = true };
        page.Ui.Add(out customEngine).AlongLeft(440, 0, 76);
        page.Ui.Add(out tree);
        tree.NodeSize = 66;
        tree.MinColumnWidth = 80;
        page.Ui.Add(out upgradeDialog).BottomRight(Margin, Margin, 800, PanelHeight);
        page.Ui.Add(out customEngineIntroductionTutorial).Fill().Hidden();
    });

    public override void OnStart()
    {
        base.OnStart();
        tree.OnSelected = OnNodeSelected;
        upgradeDialog.closeButton.Clicked.Add(() =>
        {
            // Closing means deselecting in the tree, so that the tree and the dialog stay in step.
            // It is ignored while the rushed countdown is still running.
            if (!upgradeDialog.isRushAnimationPlaying) tree.SelectStep(-1);
        });
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mSelected = -1;
        customEngineIntroductionTutorial.ShowIfUnread();
    }

    /// <summary>
    /// Column 2, index 3 becomes 23. OnNodeSelected takes the number apart again with a division
    /// and a remainder.
    /// </summary>
    private static int Id(int column, int index) => column * MaxStepsPerColumn + index;

    public override void Refresh()
    {
        base.Refresh();
        var today = CustomEngineManager.CurrentOrNextTournament;
        mCurrentDay = today.GlobalIndex;
        mLastSecond = -1;
        customEngine.SetActive(Engines.customEngine != null);
        // Without an engine or a tech tree there is nothing to select, so the dialog is closed and
        // the old steps are not rebuilt.
        if (Engines.customEngine is not { } engine || Engines.GetCurrentTechTree() is not { } data)
        {
            OnNodeSelected(-1);
            return;
        }
        customEngine.Setup(engine);
        tree.Colour = CustomEngineManager.GetColour(engine.Colour1);
        var steps = new List<ResearchStep>();
        for (var column = 0; column < data.Cols.Length; column++)
        for (var index = 0; index < data.Cols[column].Length; index++)
        {
            // Used for the connecting line: each step links back to the step completed in the
            // column before it. If step 1 of column 2 is done, all steps of column 3 link to 21.
            // If none is done, each links to the step with its own index, and column 0 links to
            // nothing (-1).
            var stepInPreviousColumn = engine.Data.Completed.Find(done => done.Col == column - 1);
            // A missing bonus becomes an empty one, which GetNameAndIcon treats as a fuel bonus of
            // 0.
            var bonus = Engines.GetBonus(column, index) ?? new();
            var (name, icon, _) = CustomEngineBonusTextsAndIcons.GetNameAndIcon(bonus);

            // Show only the number, because there is no room for a name. The icon says which stat is improved.
            if ((bonus.Perf ?? bonus.Rel ?? bonus.FE) is { } gain) name = $"+{gain}";
            steps.Add(new(Id(column, index), column, data.Cols[column][index].SlotId,
                column == 0 ? -1 : Id(column - 1, stepInPreviousColumn?.Idx ?? index),
                icon, name, ResearchTree.GetResearchState(Engines.GetUpgradeState(column, index))));
        }
        // Columns from this number on are set up as closed.
        var open = CustomEngineRules.GetOpenColumnCount(data, mCurrentDay);
        tree.Setup(steps, [.. data.Cols.Select((_, column) => (GetResearchColumnHeader(column), column < open))]);

        // Setup has replaced the steps, so the selection is applied again. This also brings the
        // dialog up to date after a refresh.
        tree.SelectStep(mSelected);
    }

    /// <summary>
    /// Returns the text above a column of the research tree: the day on which the column
    /// opens. Several columns open on the first day. Only the first of them has a text.
    /// </summary>
    private static string GetResearchColumnHeader(int column)
    {
        // If three columns were open at the start, columns 0 to 2 would give day 0 and column 3
        // would give day 1, shown as day 2 because the text counts from one. Columns 1 and 2 would
        // stay blank.
        var day = Math.Max(0, column - CustomEngineRules.InitialOpenResearchColumns + 1);
        return day == 0 && column > 0 ? "" : Localisation.Format(Texts.DayNumber, day + 1);
    }

    /// <summary>
    /// Opens or closes the dialog for a step number. A negative number closes it.
    /// </summary>
    private void OnNodeSelected(int id)
    {
        mSelected = id;
        upgradeDialog.SetActive(id >= 0);
        // The tree reaches down to the margin when no step is chosen. Otherwise it ends above the
        // dialog, which covers the bottom 246 units plus the margin.
        new PlacedElement(tree.Node).AlongRight(800, Margin, 88,
            id < 0 ? Margin : Margin + PanelHeight + Theme.WideGap);
        if (id >= 0) upgradeDialog.Show(id / MaxStepsPerColumn, id % MaxStepsPerColumn);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        customEngineIntroductionTutorial.OnUpdate();
        // A player without an engine has no day change or countdown to follow, so only the
        // tutorial is updated.
        if (Engines.customEngine is not { } engine) return;

        // Refresh the page when a new day begins, because it opens another column.
        if (CustomEngineManager.CurrentOrNextTournament.GlobalIndex != mCurrentDay) Refresh();
        var next = TitleDataManager.GetNextDailyTickTime() - Services.Current.Clock.UtcNow;
        // Everything below writes text that changes at most once a second, so the other frames
        // stop here.
        if (!next.HasSecondChanged(ref mLastSecond)) return;
        // The first column that is still closed, which is the one that opens at the next daily
        // tick. On day 0 with three initial columns this is column 3, matching the day in its
        // header.
        var open = mCurrentDay + CustomEngineRules.InitialOpenResearchColumns;
        // Once all columns are open, the number lies past the end of the tree and the text is
        // empty.
        tree.ShowColumnSubheading(open,
            open < (Engines.GetCurrentTechTree()?.Cols.Length ?? 0) ? GameUtility.FormatTimeSpan(next) : "");
        if (Engines.GetBuildingTimeLeft() is not { } left || engine.Data.Building is not { } runningResearch
            || Engines.GetBonus(runningResearch.Col, runningResearch.Idx) is not { } bonus)
            return;
        // During the rush the dialog counts down by itself in OnFrame. Writing the real time here
        // would disturb that.
        if (upgradeDialog.isRushAnimationPlaying) return;
        // The time can run out before the state of the research is updated, and a negative time
        // must not reach the text or the progress.
        if (left < TimeSpan.Zero) left = TimeSpan.Zero;
        // Research of 60 minutes with 15 left gives 0.75. The lower limit of one minute avoids a
        // division by zero for research that takes no time.
        tree.ShowProgress(GameUtility.FormatTimeSpan(left), 1 - (float)(left.TotalMinutes / Math.Max(1, bonus.Time)));
        // The dialog may be showing another step, whose texts must not be replaced by those of the
        // running one.
        if (mSelected != Id(runningResearch.Col, runningResearch.Idx)) return;
        if (left > TimeSpan.Zero)
            upgradeDialog.ShowTimeLeft(left);
        else
            upgradeDialog.ShowState(Project.State.Complete);
    }
}

/// <summary>Names and icons for the bonuses of the research tree.</summary>
public static class CustomEngineBonusTextsAndIcons
{
    /// <summary>
    /// Picks the first kind that the bonus has, in the order mode, trait, performance, reliability,
    /// fuel. The tree uses the name and icon, and the dialog uses the kind as well.
    /// </summary>
    public static (string Name, string Icon, string Kind) GetNameAndIcon(CustomEngineBonus bonus)
    {
        if (bonus.Mode is { } mode)
            return (Localisation.Localise(SimLocalisation.GetEningeModeID((EngineMode)mode)),
                UIEngineModeIcon.GetIconName((EngineMode)mode), Texts.EngineModeBonus);
        // A trait number that the trait manager doesn't know falls through to the stat bonuses
        // below.
        if (bonus.Trait is { } id && Game.instance.traitManager.GetTrait(id) is { } trait)
            return (Localisation.Localise(trait.name), trait.iconName, Texts.Trait);
        // Fuel is the fallback, so a bonus with no value at all still gets a name, with a gain of
        // 0.
        var (text, gain, icon) = bonus switch
        {
            { Perf: { } speed } => (Texts.PerformanceBonus, speed, "speed"),
            { Rel: { } reliability } => (Texts.ReliabilityBonus, reliability, "spanner"),
            _ => (Texts.FuelBonus, bonus.FE ?? 0, "fuel"),
        };
        return (Localisation.Format(text, gain), icon, Texts.EngineStatBonus);
    }

    /// <summary>
    /// Checks the kinds in the same order as GetNameAndIcon, but an unknown trait gives an empty
    /// text here instead of falling through to a stat.
    /// </summary>
    public static string GetDescription(CustomEngineBonus bonus) => Localisation.Localise(bonus switch
    {
        { Mode: { } mode } => SimLocalisation.GetEningeModeDescriptionID((EngineMode)mode),
        { Trait: { } trait } => Game.instance.traitManager.GetTrait(trait)?.description ?? "",
        { Perf: not null } => Texts.PerformanceBonusInfo,
        { Rel: not null } => Texts.ReliabilityBonusInfo,
        _ => Texts.FuelBonusInfo,
    });
}

/// <summary>The team's own engine: its name and generation, its stats, and how long it can still race.</summary>
public sealed class UICustomEngine : UIElement
{
    public CarPartView stage;
    public Label engineName, engineMark, topSpeed, reliability, fuelEfficiency, countdownText, newEngineText;
    public Button editNameButton, editColourButton, modesButton, newCycleButton;
    public Node newCycleObject, countdownObject;
    public UICustomEngineResearchStatus research;
    private DecorativeSun mDecorativeSun = null!;
    private UITextCountdown mEngineExpiryCountdown = null!;

    protected override void Layout(UIBuilder ui)
    {
        // The page's background is a sun, whose rays reach across
        // the whole page. Make it wide enough for the widest window.
        ui.Put("Sun", out mDecorativeSun).Fill(0, -76, -2200);
        mDecorativeSun.IsAnchoredToLeft = true;
        mDecorativeSun.Radius = 160;
        ui.Add(out stage).Fill(-36, 24, -36, 230);
        stage.Yaw = 46;
        stage.ModelSwingDegrees = 9;
        stage.CanBeTurned = true;
        ui.Row(row =>
        {
            row.TextLine(out engineMark, "", TextColour.Bone).Grow();
            row.Add(out research).Size(96, 20);
            row.Row(week =>
            {
                week.Small(Texts.EngineWeekLeft, TextColour.Bone);
                week.Icon("clock", 14);
                week.Text(out countdownText, "", TextStyles.NameSmall).With(out mEngineExpiryCountdown);
            }, 6, Align.End).GetNode(out countdownObject);
        }).BottomLeft(24, 184, 400, 23);
        ui.Text(out engineName, "", TextStyles.Title with { Size = 60, LineHeight = 60 }).BottomLeft(24, 124, 400, 60)
            .ShrinkToFit(36);
        engineName.IsPlainText = true;
        ui.Row(statsRow => statsRow.EngineStats(out topSpeed, out reliability, out fuelEfficiency, isLarge: true), 8)
            .BottomLeft(24, 84, 400, 32);
        ui.Row(row =>
        {
            row.Button(out editNameButton, Texts.Name, "edit").Height(44);
            row.Button(out editColourButton, Texts.EngineColours, "paint").Height(44);
            row.Button(out modesButton, Texts.EngineModes, "engine").Height(44);
        }, 8).BottomLeft(24, 24, 416, 44);
        ui.Box(newEngineBox =>
        {
            newEngineBox.Body(out newEngineText, Texts.NewEngineWeek, TextColour.Bone).Fill(14, 6, 160, 4);
            newEngineText.Style = TextStyles.Small;
            newEngineText.Vertical = Align.Centre;
            newEngineBox.MainButton(out newCycleButton, Texts.StartNewEngine, "").Right(10, 10, 140, 48);
        }).At(16, 16, 424, 68).On(Surface.Panel).GetNode(out newCycleObject);
    }

    protected override void OnCreate()
    {
        editNameButton.Clicked.AddPermanent(UICustomEngineButtons.OpenEngineNameDialog);
        editColourButton.Clicked.AddPermanent(UICustomEngineButtons.OpenEngineColourDialog);
        modesButton.Clicked.AddPermanent(() =>
        {
            // The modes page needs the inventory card of the engine, not the engine itself. While
            // there is no such card, the button does nothing.
            if (Game.instance.inventoryManager.Engines.Find(card => card.isCustomEngine) is { } card)
                EngineUpgradeScreen.OpenWithEngine(card, inOpenAtModes: true);
        });
        newCycleButton.Clicked.AddPermanent(() => Game.instance.customEngineManager.MarkEngineAsSeen());
    }

    /// <summary>
    /// Moves the light behind the engine in each frame, because the engine moves when the height of the window changes.
    /// </summary>
    protected override void OnLateFrame() => mDecorativeSun.SunCentre =
        new(stage.Node.Rect.AreaInParent.MidX, stage.Node.Rect.AreaInParent.MidY + 101);

    /// <summary>
    /// Fills the whole element from one engine. Call it again after any change to the engine,
    /// because the texts and colours are not updated on their own.
    /// </summary>
    public void Setup(CustomEngine engine)
    {
        var engineLook = EngineLooks.GetLook(engine);
        stage.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        // All the sun's colours derive from the engine's first colour, mixed lighter or darker, so
        // the background follows when the player repaints the engine.
        mDecorativeSun.Colours = new(Theme.Mix(engineLook.First, SKColors.White, .3f),
            Theme.Mix(engineLook.First, Theme.DarkestNavy, .25f), Theme.Mix(engineLook.First, Theme.DarkestNavy, .7f),
            engineLook.First);
        engineName.Text = engine.Name;
        engineMark.SetLocalisedText(Texts.EngineMark, engine.Mark);
        var engines = Game.instance.customEngineManager;
        topSpeed.Text = $"{engine.Data.Perf}/{engines.GetMaxTopSpeed()}";
        reliability.Text = $"{engine.Data.Rel}/{engines.GetMaxReliability()}%";
        fuelEfficiency.Text = $"{engine.Data.FE}/{engines.GetMaxFuelEfficiency()}%";
        research.Setup(engine);
        // Decides between two states that exclude each other: a new engine shows the panel with
        // the start button, any other shows the time it has left.
        var isNew = CustomEngineRules.IsNewEngine(engine.Data);
        newCycleObject.SetActive(isNew);
        // Make room above a new engine for the panel with the button to begin work on it.
        new PlacedElement(stage.Node).Fill(-36, isNew ? 76 : 24, -36, 230);
        countdownObject.SetActive(!isNew);
        mEngineExpiryCountdown.Set(CustomEngineManager.GetEngineExpiryTime(), UITextCountdown.TextUpdateRate.Seconds);
    }
}

/// <summary>
/// The chosen step of the research tree: what it brings and costs, and the buttons to start it or finish it at once.
/// </summary>
public sealed class UICustomEngineUpgrade : UIElement
{
    public Label topTitle,
        type,
        description,
        buildTime,
        staff,
        lockedReason,
        timeRemaining,
        staffAllocated,
        instantResearchTokens;
    public Icon icon;
    public Node availableObject, inProgressObject;
    public UIPrimaryPurchaseButton purchaseButton;
    public UIPurchaseButton rushButton;

    /// <summary>
    /// <c>contractLockedObject</c> leads to the lead engineer's page. It is shown if research needs a new engineer.
    /// </summary>
    public Button contractLockedObject, closeButton;

    /// <summary>
    /// Worked out in Show and read in ShowState. OnUpdate of the page calls ShowState alone, so the
    /// value of the last shown step has to be kept.
    /// </summary>
    private bool mCanFinishBeforeWeekEnds;
    /// <summary>
    /// The research time that was left when the player paid to finish. The rush animation counts
    /// down from it.
    /// </summary>
    private TimeSpan mSkippedResearchTime;
    private Graphic mTile = null!;
    private SKColor mEngineColour;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Put("Tile", out mTile).At(24, 24, 112, 112);
        // The painter reads mEngineColour each time it paints, so a new colour appears only after
        // a repaint, which Show requests.
        mTile.Painter = (canvas, rect) => canvas.Fill(rect,
            ShapeUtility.Down(rect, Theme.Mix(mEngineColour, SKColors.White, .08f),
                Theme.Mix(mEngineColour, Theme.DarkestNavy, .22f)), Theme.PanelCornerRadius);
        ui.Icon(out icon, "", 60).At(24, 24, 112, 112);
        ui.Column(textColumn =>
        {
            textColumn.TextLine(out type);
            textColumn.Title(out topTitle).ShrinkToFit(26);
            textColumn.Body(out description);
        }, 2).Fill(160, 22, 304, 0);
        ui.Column(costColumn =>
        {
            costColumn.ValueRow(out buildTime, Texts.ResearchTakes, "clock").Height(34);
            costColumn.ValueRow(out staff, Texts.Staff, "staff").Height(34);
        }, 0).Right(56, 24, 200, 68).GetNode(out availableObject);
        ui.Column(progressColumn =>
        {
            progressColumn.Countdown(out timeRemaining).Height(44);
            progressColumn.ValueRow(out staffAllocated, Texts.Staff, "staff").Height(34);
            progressColumn.Row(tokenRow =>
            {
                tokenRow.Icon("instant", 18, TextColour.Faint);
                tokenRow.TextLine(Texts.InstantResearch).Grow().ShrinkToFit(13);
                tokenRow.Value(out instantResearchTokens);
            }).Height(34);
        }, 0).Right(56, 24, 240, 112).GetNode(out inProgressObject);
        ui.TextLine(out lockedReason, "", TextColour.Bone).BottomLeft(24, 82, 740, 24).ShrinkToFit(13);
        ui.Add(out purchaseButton).AlongBottom(56, 20, 24, 24);
        ui.Add(out rushButton).BottomRight(24, 20, 340, 56);
        rushButton.showFinanceDialogBox = false;
        ui.Button(out contractLockedObject, Texts.LeadEngineer, "spanner").BottomRight(24, 20, 260, 48);
        ui.IconButton(out closeButton, "close", 40, ButtonKind.Borderless).Right(6, 6, 40, 40);
    }

    protected override void OnCreate() => contractLockedObject.Clicked.AddPermanent(() =>
        UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen));

    /// <summary>
    /// Whether the remaining time is running out quickly on screen, because the player has paid to finish the research.
    /// </summary>
    public bool isRushAnimationPlaying => CustomEngineManager.ResearchAnimationShareLeft > 0;

    private void Rush()
    {
        // Read before the upgrade is rushed, because OnFrame needs the time that was left at the
        // moment of the purchase.
        mSkippedResearchTime = Engines.GetBuildingTimeLeft() ?? default;
        // Blocks a second click, which would ask for the same research to be finished again.
        rushButton.SetInteractable(false);
        Engines.RushEngineUpgrade();
    }

    protected override void OnFrame()
    {
        if (!isRushAnimationPlaying) return;
        var left = CustomEngineManager.ResearchAnimationShareLeft;
        // Squaring the share makes the time drop quickly at first and slowly towards the end. Of 4
        // skipped hours, a share of 0.5 shows 1 hour and a share of 0.1 shows about 2 minutes.
        ShowTimeLeft(mSkippedResearchTime * (left * left));
    }

    /// <summary>
    /// Fills the dialog for one step, then lets ShowState choose which parts of it are visible.
    /// Without a bonus or an engine it returns early and leaves the previous content in place.
    /// </summary>
    public void Show(int column, int index)
    {
        if (Engines.GetBonus(column, index) is not { } bonus || Engines.customEngine is not { } engine) return;
        var (name, iconName, kind) = CustomEngineBonusTextsAndIcons.GetNameAndIcon(bonus);
        mEngineColour = CustomEngineManager.GetColour(engine.Colour1);
        icon.Name = iconName;
        icon.Color = Theme.GetTextColourOn(mEngineColour);
        mTile.Repaint();
        (topTitle.Text, description.Text) = (name, CustomEngineBonusTextsAndIcons.GetDescription(bonus));
        type.SetLocalisedText(kind);
        // The headquarters can change the staff a step needs, so the adjusted number is used for
        // both the text and the price.
        var staffCount = Game.instance.headquarters.bonuses.GetCustomEngineStaffCost(bonus.Staff);
        buildTime.Text = GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(bonus.Time));
        GameUtility.SetOptionalTextIntValue(staff, staffCount, UIConstants.STAFF_ICON);

        // Show the price of this research even if the player can't start it yet.
        purchaseButton.Setup(new()
            {
                title = Texts.StartResearch, itemName = name, money = bonus.MN ?? 0, tokens = bonus.PT ?? 0,
                staff = staffCount, developmentItems = bonus.DevItems
            },
            () => Engines.BuildEngineUpgrade(column, index, bonus.ID), true);
        // The staff and the time left belong to the research that is running, which need not be
        // the step shown. ShowState displays them only if this step is the one in progress.
        GameUtility.SetOptionalTextIntValue(staffAllocated, engine.Data.Building?.Staff ?? 0,
            UIConstants.STAFF_BUSY_ICON);
        instantResearchTokens.Text = EngineLooks.ResearchTokensText;
        rushButton.Setup(new() { title = Texts.FinishNow, instantResearchTokens = 1 }, Rush, true);
        // A refresh during the animation fills the dialog again, so the button has to be disabled
        // here too.
        rushButton.SetInteractable(!isRushAnimationPlaying);
        ShowTimeLeft(Engines.GetBuildingTimeLeft() ?? default);
        // Must come before ShowState, which uses it to decide whether the reason line is needed.
        mCanFinishBeforeWeekEnds =
            CustomEngineRules.CanFinishBeforeNextTournament(bonus, ServerTime.GetCurrentServerTime());
        ShowState(Engines.GetUpgradeState(column, index));
        // Being visible and being usable are separate: ShowState shows the button for a locked
        // step as well, so that its price can be read, and this line decides whether it can be
        // pressed.
        purchaseButton.SetInteractable(Engines.CanResearch(column, index));
    }

    /// <summary>
    /// Switches between three layouts: not started, in progress and complete. It changes only
    /// visibility and the reason text, so the page can call it alone when the time runs out.
    /// </summary>
    public void ShowState(Project.State state)
    {
        var isRunning = state == Project.State.InProgress;
        var canStart = state == Project.State.Idle;
        var isNotStarted = state is not (Project.State.InProgress or Project.State.Complete);
        // An engineer whose contract has no races left counts as no engineer.
        var hasEngineer = Game.instance.headquarters.engineerManager.engineer is { contractRaces: > 0 };
        availableObject.SetActive(isNotStarted && hasEngineer);
        inProgressObject.SetActive(isRunning);
        rushButton.SetActive(isRunning);
        purchaseButton.SetActive(isNotStarted && hasEngineer);
        // The reason is hidden while research runs, and when an idle step has an engineer and
        // enough time. An idle step that would finish after the week ends shows
        // ResearchEndsTooLate.
        lockedReason.SetActive(!isRunning && !(canStart && hasEngineer && mCanFinishBeforeWeekEnds));
        // Takes the place of the purchase button, which is hidden in exactly this case.
        contractLockedObject.SetActive(isNotStarted && !hasEngineer);
        contractLockedObject.Node.GetFirstBelow<Label>()!.SetLocalisedText(Texts.LeadEngineer,
            TeamEngineer.CurrentLeadEngineer);
        // The last case covers an idle step. A missing engineer is named before a lack of time,
        // since without one the research can't start at all.
        lockedReason.SetLocalisedText(state switch
        {
            Project.State.Complete => Texts.ProjectDone,
            Project.State.Locked => Texts.Locked,
            Project.State.LockedOtherInProgress => Texts.ResearchOtherRunning,
            Project.State.LockedPreqrequisites => Texts.ResearchNeedsEarlier,
            _ => hasEngineer ? Texts.ResearchEndsTooLate : Texts.NeedsEngineer,
        });
    }

    /// <summary>
    /// Shared by the page, which passes the real time once a second, and by OnFrame, which passes
    /// the shrinking time of the rush animation.
    /// </summary>
    public void ShowTimeLeft(TimeSpan left) => GameUtility.FormatTimeSpan(left, timeRemaining);
}
