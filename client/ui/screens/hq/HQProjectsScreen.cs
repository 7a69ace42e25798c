/*
 * Shows the factory's research tree and a panel for the selected project, both filled from the
 * project table and the player's headquarters. Refresh rebuilds the tree and then selects the
 * target project; the tree reports a selection to OnProjectSelected, which fills or hides the
 * panel. The page's target id carries the selection from one refresh to the next, and the
 * remembered running project lets Refresh notice that it has ended. The tree's times are renewed
 * once per server second, while the panel renews its own in OnFrame. ProjectIcons turns a
 * project's sprite name into an icon name.
 */
using Career;

/// <summary>
/// The factory's research projects: one column for each level, and the details of the selected project.
/// </summary>
public class HQProjectsScreen : UIScreen
{
    public ResearchTree tree;
    public UIProject projectSummary;
    /// <summary>
    /// The project that the next Refresh selects, or -1 for none. It is set from outside through
    /// SetTargetProjectId and follows the player's own selection after that.
    /// </summary>
    private int mTargetProjectId = -1;
    /// <summary>
    /// The last project that OnUpdate saw in progress. It keeps its value when the project ends,
    /// which is how Refresh can tell that one has just finished.
    /// </summary>
    private int? mRunningProjectID;
    /// <summary>
    /// The server second for which the times were last written. Refresh sets it to -1, which
    /// matches no current second, so the rebuilt tree gets its times at the next update.
    /// </summary>
    private long mLastSecond;

    public override bool isPrepared => UIManager.instance.PrepareHQ();

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;
    private static List<Project> Projects => Game.instance.titleDataManager.careerBalancingTables.Projects.Projects;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Projects;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        page.Ui.Put<Graphic>("Veil", out var darkeningOverlay).Fill();
        // The overlay covers the whole page for its looks, so it must let touches through to what
        // lies behind it.
        darkeningOverlay.CatchesTouches = false;
        darkeningOverlay.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DarkestNavy.Alpha(.5f));
        page.Ui.Add(out tree).Fill(24, 88, 24, 24);
        page.Ui.Add(out projectSummary).AlongRight(352, 24, 88, 24);
    });

    public override void OnStart()
    {
        base.OnStart();
        backgroundType = World.Current.HasWindow ? UIBackground.Type.Scene : UIBackground.Type.BackgroundVideo;
        tree.OnSelected = OnProjectSelected;
        // Closes the panel by clearing the tree's selection instead of hiding the panel directly,
        // so that the two can't disagree.
        projectSummary.closeButton.Clicked.Add(() => tree.SelectStep(-1));
    }

    public void SetTargetProjectId(int id) => mTargetProjectId = id;

    public override void OnEnter()
    {
        base.OnEnter();
        UIManager.instance.EnableHQ(true);
        // If the player hasn't seen the message about the last finished
        // project, selects that project here instead, and removes the message.
        if (mTargetProjectId < 0
            && Game.instance.popupNotificationQueue.IsNotificationInQueue(PopupNotificationQueue.NotificationType
                .ProjectFinished))
            mTargetProjectId = PlayersHeadquarters.projects.lastProjectCompleted?.id ?? -1;
        // Must come after the test above, which looks for this very message in the queue.
        Game.instance.popupNotificationQueue.RemoveNotification(PopupNotificationQueue.NotificationType
            .ProjectFinished);
        PlayersHeadquarters.projects.MarkProjectAsAnnounced();
    }

    public override void OnExit()
    {
        tree.SelectStep(-1);
        // Forgets the running project, so that one which ends while the page is closed isn't taken
        // for a fresh finish at the next visit. OnEnter handles that case through the queued
        // message.
        mRunningProjectID = null;
        UIManager.instance.HideHQ();
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        // Selects a project that has just been finished, so that the player sees its effect.
        if (!PlayersHeadquarters.projects.IsBuilding() && mRunningProjectID is { } finished)
        {
            // If project 7 was running and nothing is being built now, 7 becomes the target and
            // the memory is cleared. Later refreshes then leave the player's own choice alone.
            mTargetProjectId = finished;
            mRunningProjectID = null;
        }
        tree.Colour = UICharacterPortraitBody.PlayersStaffColours.Primary;
        var rows = AssignProjectsToRows();
        // Counts from 1 to the highest level in the table without gaps, so that a level without
        // projects still gets its column. Max needs at least one project and throws on an empty
        // list.
        var levels = Enumerable.Range(1, Projects.Max(project => project.hqLvl));
        tree.HeaderBackgroundColours =
        [
            .. levels.Select(level =>
                level <= PlayersHeadquarters.hqLevel
                    ? UIHQLevel.ColourOf(level)
                    : Theme.Mix(UIHQLevel.ColourOf(level), Theme.DarkerNavy, .65f))
        ];
        // Levels count from 1 but the tree's columns from 0, so a project of level 3 goes to
        // column 2. The headings in the last argument follow the same order.
        tree.Setup(
            Projects.Select(project => new ResearchStep(project.id, project.hqLvl - 1, rows[project.id], project.parent,
                ProjectIcons.Icon(project), project.name,
                ResearchTree.GetResearchState(PlayersHeadquarters.projects.GetState(project)))),
            [.. levels.Select(level => ($"{level}", level <= PlayersHeadquarters.hqLevel))]);
        mLastSecond = -1;
        // Comes after Setup, because the step to select must already be in the tree.
        tree.SelectStep(mTargetProjectId);
    }

    /// <summary>
    /// Assigns each project to a row of the tree: the row of the project that
    /// must be finished before it. If that row is taken, uses the next free one.
    /// </summary>
    private static Dictionary<int, int> AssignProjectsToRows()
    {
        // Maps a project's id to its row. It spans all levels, so that a project can look up the
        // row of its parent in an earlier column.
        var rows = new Dictionary<int, int>();
        // The levels are handled in ascending order, so a parent on a lower level already has its
        // row. A project whose parent isn't in the dictionary starts its search at row 0.
        foreach (var level in Projects.GroupBy(project => project.hqLvl).OrderBy(level => level.Key))
        {
            // New for each level, since two projects may share a row only if they are in different
            // columns.
            var usedRows = new HashSet<int>();
            foreach (var project in level)
            {
                // Add returns false for a taken row, and the loop then moves down. Say A and B of
                // level 1 have rows 0 and 1. On level 2, two projects that need A get rows 0 and
                // 1, and one that needs B wants row 1, finds it taken and gets row 2.
                var row = rows.GetValueOrDefault(project.parent, 0);
                while (!usedRows.Add(row)) row++;
                rows[project.id] = row;
            }
        }
        return rows;
    }

    private void OnProjectSelected(int id)
    {
        // Kept for the next Refresh, which would otherwise jump back to an older target after
        // rebuilding the tree.
        mTargetProjectId = id;
        var selectedProject = ProjectsManager.GetProject(id);
        projectSummary.SetActive(selectedProject != null);
        // 352 is the width given to the panel in Layout, so change both together, or the tree
        // reckons with the wrong covered area.
        tree.WidthCoveredByPanel = selectedProject != null ? 352 + Theme.WideGap : 0;
        if (selectedProject != null)
            projectSummary.Setup(selectedProject, PlayersHeadquarters.projects.GetState(selectedProject));
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        var running = PlayersHeadquarters.projects.GetProjectInProgress();
        // Despite its name, this holds the time left for the project, not the project itself.
        var project = PlayersHeadquarters.GetProjectTimeLeft();
        var upgradeTimeLeft = PlayersHeadquarters.GetUpgradeTimeLeft();
        // Stands before the early return below, so it runs on each frame and a project is
        // remembered as soon as it is seen.
        if (running != null) mRunningProjectID = running.ProjectID;
        var second = ServerTime.GetCurrentServerTimeUTCMS() / 1000;
        // The times are written in whole seconds, so the tree needs no new text until the server's
        // second changes.
        if (second == mLastSecond) return;
        mLastSecond = second;
        // Counted from 0 as in Refresh, the column with the number hqLevel is that of the next
        // level: at level 2, column 2 belongs to level 3. The empty text removes the time when no
        // extension is under way.
        tree.ShowColumnSubheading(PlayersHeadquarters.hqLevel,
            PlayersHeadquarters.isUpgrading ? GameUtility.FormatTimeSpan(upgradeTimeLeft) : "");
        // The share done is 1 minus the time left divided by the whole time: with 90 of 120
        // minutes left, it is 0.25. Math.Max keeps a project with a time of 0 from causing a
        // division by zero.
        if (running != null)
            tree.ShowProgress(GameUtility.FormatTimeSpan(project),
                1 - (float)(project.TotalMinutes
                    / Math.Max(1, ProjectsManager.GetProject(running.ProjectID)?.buildTimeMins ?? 1)));
    }
}

/// <summary>The selected project in detail: its effect and, below that, its cost.</summary>
public class UIProject : UIElement
{
    public PrizePicture picture;
    public Label nameText,
        descriptionText,
        buildTimeText,
        costMoneyText,
        costStaffText,
        staffAllocated,
        buildTimeRemaining,
        lockedLevelRequired;
    public UIHQLevel hqLevel;
    public Node idleObject, completeObject, inProgressObject, lockedObject;
    public UIPrimaryPurchaseButton buildProjectButton;
    public UIRushButton rushButton;
    public Button closeButton;
    /// <summary>
    /// The empty project and the Complete state are harmless starting values: until the first Setup
    /// there is no null to handle, and OnFrame writes no time.
    /// </summary>
    private Project mProject = new();
    private Project.State mState = Project.State.Complete;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out picture).Fill(0, 0, 0, 320);
        ui.Put<Graphic>("Fade", out var fade).AlongBottom(80, 319);
        fade.CatchesTouches = false;
        fade.Painter = static (canvas, rect) =>
            canvas.Fill(rect, ShapeUtility.Down(rect, Theme.DarkNavy.Alpha(0), Theme.DarkNavy));
        ui.Row(row => row.HQLevel(out hqLevel), 0).At(24, 20, 200, 26);
        ui.IconButton(out closeButton, "close", kind: ButtonKind.Borderless).Right(8, 8, 48, 48);
        ui.Column(column =>
        {
            column.TextLine(out nameText);
            column.Body(out descriptionText).ShrinkToFit(20);
            descriptionText.Style = TextStyles.Title with { Size = 32, LineHeight = 35 };
            descriptionText.Color = Theme.Bone;
            descriptionText.MaxLines = 2;
            column.Space();
            column.Column(costsColumn =>
            {
                costsColumn.ValueRow(out buildTimeText, Texts.ProjectTakes, "clock").Height(30);
                costsColumn.Line();
                costsColumn.ValueRow(out costMoneyText, Texts.Money, "cash").Height(30);
                costsColumn.Line();
                costsColumn.ValueRow(out costStaffText, Texts.Staff, "staff").Height(30);
            }, 3).FitToContent().GetNode(out idleObject);
            column.Column(progress =>
            {
                progress.ValueRow(out staffAllocated, Texts.StaffAtWork).Height(30);
                progress.Line();
                progress.Row(time =>
                {
                    time.TextLine(Texts.FinishedIn).Grow();
                    time.Countdown(out buildTimeRemaining);
                }).Height(44);
            }, 3).FitToContent().GetNode(out inProgressObject);
            column.Row(done =>
            {
                done.Icon("check", 20, TextColour.Good);
                done.Name(Texts.ProjectDone, TextColour.Good).Grow();
            }).Height(44).GetNode(out completeObject);
            column.Row(locked =>
            {
                locked.Icon("lock", 18, TextColour.Soft);
                locked.TextLine(out lockedLevelRequired, "", TextColour.Bone).Grow();
            }).Height(34).GetNode(out lockedObject);
            column.Space(10);
            column.Add(out buildProjectButton).Height(56);
            column.Add(out rushButton).Height(48);
        }, 4).AlongBottom(300, 20, 24, 24);
    }

    public void Setup(Project inProject, Project.State inState)
    {
        mProject = inProject;
        mState = inState;
        picture.Icon = ProjectIcons.Icon(inProject);
        picture.Colour = UICharacterPortraitBody.PlayersStaffColours.Primary;
        hqLevel.Setup(inProject.hqLvl);
        nameText.SetLocalisedText(inProject.name);
        descriptionText.SetLocalisedText(inProject.desc);
        // A project is locked because the factory's level is too low, the project before it is
        // missing, or another one is running. The text further down tells these apart.
        var locked = inState is Project.State.LockedHQ or Project.State.LockedPreqrequisites
            or Project.State.LockedOtherInProgress;
        completeObject.SetActive(inState == Project.State.Complete);
        inProgressObject.SetActive(inState == Project.State.InProgress);
        // Locked projects also show this block, so the player sees the price and the time before
        // he can start.
        idleObject.SetActive(inState is not (Project.State.Complete or Project.State.InProgress));
        lockedObject.SetActive(locked);
        buildTimeText.Text = GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(inProject.buildTimeMins));
        // The number after the team's bonuses, which can differ from the one in the table. The
        // costs and the button below both use it, so that they agree.
        var staff = PlayersHeadquarters.bonuses.GetProjectStaffCost(inProject.staff);
        var freeStaff = PlayersHeadquarters.GetAvalibleStaff();
        // If too few people are free, show only how many are needed, because "8 of 2 free" would make no sense.
        if (staff <= freeStaff)
            costStaffText.SetLocalisedText(Texts.StaffOfFree, staff, freeStaff);
        else
            GameUtility.SetOptionalTextIntValue(costStaffText, staff);
        costMoneyText.Text = GameUtility.Money(inProject.cost);
        // LockedHQ also counts as locked, so it has to be tested first to get the text with the
        // level in it.
        if (inState == Project.State.LockedHQ)
            lockedLevelRequired.SetLocalisedText(Texts.OpensWithFactoryLevel, inProject.hqLvl);
        else if (locked)
            lockedLevelRequired.SetLocalisedText(inState == Project.State.LockedOtherInProgress
                ? Texts.OtherProjectRuns
                : Texts.NeedsProjectBefore);
        // Idle shows this button and InProgress the one to rush. Locked and finished projects show
        // neither.
        buildProjectButton.SetActive(inState == Project.State.Idle);
        rushButton.SetActive(inState == Project.State.InProgress);
        if (inState == Project.State.InProgress)
        {
            ShowTimeLeft();
            GameUtility.SetOptionalTextIntValue(staffAllocated,
                PlayersHeadquarters.projects.GetProjectInProgress()?.StaffAllocated ?? 0, UIConstants.STAFF_BUSY_ICON);
            // Passes the methods for the time and the cost, not their present results, as both can
            // change while the button is on show.
            rushButton.Setup(Texts.RushProject, PlayersHeadquarters.GetProjectTimeLeft,
                PlayersHeadquarters.GetProjectRushCost, () => HeadquartersUpgrade.RushProject());
        }
        buildProjectButton.Setup(new() { title = Texts.StartProject, money = inProject.cost, staff = staff },
            StartProject, true);
        // Follows Setup so that this text has the last word on the button, whatever title the
        // purchase was given.
        buildProjectButton.title.SetLocalisedText(Texts.BeginProject);
    }

    /// <summary>
    /// The tweet is passed as a callback, so sending it is left to BuildProject and doesn't happen
    /// on the click itself.
    /// </summary>
    private void StartProject() => HeadquartersUpgrade.BuildProject(mProject.id,
        () => Game.instance.tweetManager.SendTweet((SourceEnum.Source)mProject.tweet, null,
            TweetsAboutPlayerTeam.AskToAllowNotifications));

    private void ShowTimeLeft() =>
        GameUtility.FormatTimeSpan(PlayersHeadquarters.GetProjectTimeLeft(), buildTimeRemaining);

    protected override void OnFrame()
    {
        if (mState == Project.State.InProgress && Game.IsActive()) ShowTimeLeft();
    }
}

/// <summary>Icons for the bonuses that the factory's projects and its engineers bring.</summary>
public static class ProjectIcons
{
    public static string Icon(Project project) => Icon(project.icon);
    /// <summary>
    /// Drops all up to and including the first hyphen, so "a-b-c" becomes "b-c". Without a hyphen
    /// IndexOf returns -1, the slice starts at 0 and the name stays whole.
    /// </summary>
    public static string Icon(string sprite) => sprite[(sprite.IndexOf('-') + 1)..];
}
