using Career;

/// <summary>The factory: its level, its people, and the projects that make the whole team better for good.</summary>
public class HQScreen : UIScreen
{
    public HeadquartersPicture picture;
    public UIHeadquartersLevelWidget levelWidget;
    public UIHeadquartersStaffWidget staffWidget;
    public UIProject[] projects;
    public Label moreProjects, avalibleEngineers;
    public Button engineersButton;
    public ScrollView projectsScrollRect;

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.OneSubject(page =>
    {
        screenName = Texts.Factory;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        page.Subject(subject => subject.Put("Factory", out picture).Foot(-24, 0, 480, 480));
        page.Stats(list =>
        {
            list.Heading(Texts.Projects);
            list.Space(6);
            list.Scroll(out projectsScrollRect, rows =>
            {
                projects = rows.Many<UIProject>(8);
                rows.Body(out moreProjects);
            }, 0).Grow();
        });
        page.Upper(level => level.Add(out levelWidget).Grow());
        page.Lower(staff => staff.Add(out staffWidget).Grow());
        page.Second(out engineersButton, Texts.Engineers, "spanner").Label(out avalibleEngineers);
    });

    public override void OnStart()
    {
        base.OnStart();
        levelWidget.Changed = staffWidget.Changed = RefreshScreen;
        foreach (var project in projects) project.Changed = RefreshScreen;
        engineersButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.EngineerApplicationsScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        Setup();
        projectsScrollRect.Show(projects[0].Node);
    }

    public void RefreshScreen()
    {
        if (Node.Active) Setup();
    }

    private void Setup()
    {
        (picture.Level, picture.Livery) = (Factory.hqLevel, CarLooks.Of(Game.instance.player.team.GetLiveryData()));
        avalibleEngineers.Text = $"{Localisation.Localise(Texts.Engineers)}  {Factory.applicantCount}";
        levelWidget.Setup();
        staffWidget.Setup();

        // What can be done comes first; what has to wait for another project isn't worth a line yet.
        var all = Game.instance.titleDataManager.career.Projects.Projects;
        var shown = all.Select(project => (Project: project, State: Factory.GetState(project)))
            .Where(entry => entry.State is Project.State.InProgress or Project.State.Idle or Project.State.LockedOtherInProgress or Project.State.Complete)
            .OrderBy(entry => entry.State switch { Project.State.InProgress => 0, Project.State.Complete => 2, _ => 1 }).Take(projects.Length).ToList();
        for (var i = 0; i < projects.Length; i++)
        {
            projects[i].SetActive(i < shown.Count);
            if (i < shown.Count) projects[i].Setup(shown[i].Project, shown[i].State);
        }
        var next = all.Where(project => project.hqLvl > Factory.hqLevel).Select(project => project.hqLvl).DefaultIfEmpty().Min();
        moreProjects.SetActive(next > 0);
        moreProjects.Say(Texts.ProjectsAtLevel, next);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (levelWidget.upgradeFinished || Factory.GetApplicantsTimeLeft() < TimeSpan.Zero || Factory.projectInProgress != null && Factory.GetProjectTimeLeft() < TimeSpan.Zero) HeadquartersUpgrade.OnTimerExpired(RefreshScreen);
    }
}

/// <summary>The factory's level: what the next one brings, or how long it still takes.</summary>
public class UIHeadquartersLevelWidget : UIElement
{
    public enum Mode { Upgrade, Rush, Maxed }

    private const int FinishSeconds = 30, TooLateSeconds = 5;

    public Label levelNumber, staffCapacity, timeLeftText, lockedTier;
    public Node upgradeObject, inProgressObject, lockedOject, maxLevelObject;
    public UIPurchaseButton upgradeHqButton, rushButton;
    private Mode mMode;
    private int mLastTimeSeconds;

    public Action Changed { get; set; } = () => { };

    /// <summary>The time is over; the backend has to confirm it.</summary>
    public bool upgradeFinished { get; private set; }

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.Column(level =>
    {
        level.Heading(out levelNumber);
        level.Column(next =>
        {
            next.Fact(out staffCapacity, Texts.NextLevelGives, "staff").Tall(38);
            next.Row(locked =>
            {
                locked.Icon("lock", 18, Ink.Soft);
                locked.Words(out lockedTier, "", Ink.Bone).Grow();
            }).Tall(38).As(out lockedOject);
        }, 0).Fit().As(out upgradeObject);
        level.Row(work =>
        {
            work.Words(Texts.FactoryInWork).Grow();
            work.Clock(out timeLeftText);
        }, 12).Tall(50).As(out inProgressObject);
        level.Body(Texts.HighestLevel).As(out maxLevelObject);
        level.Space();
        level.Add(out upgradeHqButton).Tall(48);
        level.Add(out rushButton).Tall(48);
        rushButton.showFinanceDialogBox = false;
    }, 6).Fill();

    public void Setup()
    {
        mMode = Factory.isMaxLevel ? Mode.Maxed : Factory.isUpgrading ? Mode.Rush : Mode.Upgrade;
        (upgradeFinished, mLastTimeSeconds) = (false, -1);
        levelNumber.Say(Texts.Level, Factory.hqLevel);
        maxLevelObject.SetActive(mMode == Mode.Maxed);
        upgradeObject.SetActive(mMode == Mode.Upgrade);
        inProgressObject.SetActive(mMode == Mode.Rush);
        rushButton.SetActive(mMode == Mode.Rush);

        var opens = mMode == Mode.Upgrade ? Game.instance.titleDataManager.career.Headquarters.levelData[Factory.hqLevel].UnlocksAtTier : 0;
        var locked = Game.instance.player.playerChampionshipData.currentSeriesID < opens;
        lockedOject.SetActive(locked);
        lockedTier.Say(Texts.HomeOpensInTier, opens + 1);
        upgradeHqButton.SetActive(mMode == Mode.Upgrade && !locked);
        if (mMode == Mode.Rush) ShowTimeLeft();
        else if (mMode == Mode.Upgrade)
        {
            staffCapacity.Say(Texts.StaffCapacityGain, Factory.GetMaxStaffForHQLevel(Factory.hqLevel + 1) - Factory.GetMaxStaffForCurrentHQLevel());
            upgradeHqButton.Setup(new() { title = Texts.UpgradeFactory, money = Factory.GetUpgradeCost(), transactionType = Transaction.Type.Debit }, () => HeadquartersUpgrade.UpgradeHQ(Changed), true);
            upgradeHqButton.title.Say(Texts.LevelUp);
        }
    }

    private void ShowTimeLeft()
    {
        var left = Factory.GetUpgradeTimeLeft();
        if ((int)left.TotalSeconds == mLastTimeSeconds) return;
        mLastTimeSeconds = (int)left.TotalSeconds;
        upgradeFinished = left <= TimeSpan.Zero;
        timeLeftText.Text = RaceClock.Text(upgradeFinished ? TimeSpan.Zero : left);
        rushButton.Setup(new() { title = left.TotalSeconds <= FinishSeconds ? Texts.FinishNow : Texts.HalveTime, tokens = Factory.GetRushCost(), transactionType = Transaction.Type.Debit },
            () => HeadquartersUpgrade.RushHQ(Changed), true);
        rushButton.SetInteractable(left.TotalSeconds > TooLateSeconds);
    }

    protected override void OnFrame()
    {
        if (mMode == Mode.Rush && Game.IsActive()) ShowTimeLeft();
    }
}

/// <summary>How many people work here, and how many more there is room for.</summary>
public class UIHeadquartersStaffWidget : UIElement
{
    public Label currentStaff, avalibleStaff;
    public Segments staffIcons;
    public Node noStaffToHireObject;
    public UIPurchaseButton upgradeStaffButton;

    public Action Changed { get; set; } = () => { };

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui) => ui.Column(staff =>
    {
        staff.Row(head =>
        {
            head.Heading(Texts.Staff).Grow();
            head.Heading(out currentStaff);
        }).Tall(30);
        staff.Segments(out staffIcons, 10);
        staff.Fact(out avalibleStaff, Texts.FreeStaff, "staff").Tall(38);
        staff.Space();
        staff.Body(Texts.FactoryFull).As(out noStaffToHireObject);
        staff.Add(out upgradeStaffButton).Tall(48);
    }, 6).Fill();

    public void Setup()
    {
        var (now, room) = (Factory.GetCurrentStaff(), Factory.GetMaxStaffForCurrentHQLevel());
        currentStaff.Text = $"{now} / {room}";
        (staffIcons.Count, staffIcons.Filled) = (Math.Max(1, room / 10), now / 10);
        GameUtility.SetOptionalTextIntValue(avalibleStaff, Math.Max(0, Factory.GetAvalibleStaff()), UIConstants.STAFF_ICON);
        noStaffToHireObject.SetActive(now >= room && !Factory.isMaxStaffLevel);
        upgradeStaffButton.SetActive(now < room);
        if (now >= room) return;
        upgradeStaffButton.Setup(new() { title = Texts.HireStaff, money = Factory.GetStaffUpgradeCost(1), transactionType = Transaction.Type.Debit }, () => HeadquartersUpgrade.UpgradeStaff(1, OnStaffUpgraded), true);
        upgradeStaffButton.title.Say(Texts.StaffCapacityGain, Headquarters.GetStaffForLevel(Factory.staffLevel + 1) - now);
    }

    private void OnStaffUpgraded()
    {
        AudioManager.instance.rewardingJingle.Play();
        Changed();
    }
}

/// <summary>One project: what it brings, and what it takes.</summary>
public class UIProject : UIElement
{
    private const int FinishSeconds = 30;

    public Label nameText, descriptionText, buildTimeText;
    public Node idleObject, completeObject;
    public UIPurchaseButton buildProjectButton, rushButton;
    private Project mProject = new();
    private Project.State mState = Project.State.Complete;
    private int mLastTimeSeconds;

    public Action Changed { get; set; } = () => { };

    private static Headquarters Factory => Game.instance.headquarters;

    protected override void Layout(Ui ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        (column.Spacing, column.FitHeight, column.PaddingTop, column.PaddingBottom) = (4, true, 8, 10);
        ui.Row(head =>
        {
            head.Name(out nameText).Grow().Shrinks(14);
            head.Words(out buildTimeText).As(out idleObject);
            head.Name(Texts.ProjectDone, Ink.Good).As(out completeObject);
        }, 8).Tall(24);
        ui.Small(out descriptionText);
        ui.Add(out buildProjectButton).Tall(44);
        ui.Add(out rushButton).Tall(44);
        rushButton.showFinanceDialogBox = false;
    }

    public void Setup(Project inProject, Project.State inState)
    {
        (mProject, mState, mLastTimeSeconds) = (inProject, inState, -1);
        nameText.Say(inProject.name);
        descriptionText.Say(inProject.desc);
        completeObject.SetActive(inState == Project.State.Complete);
        idleObject.SetActive(inState != Project.State.Complete);
        buildProjectButton.SetActive(inState == Project.State.Idle);
        rushButton.SetActive(inState == Project.State.InProgress);
        if (inState == Project.State.InProgress) ShowTimeLeft();
        else buildTimeText.Text = GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(inProject.buildTimeMins));
        if (inState != Project.State.Idle) return;
        buildProjectButton.Setup(new()
        {
            title = Texts.StartProject, money = inProject.cost, staff = Factory.bonuses.GetProjectStaffCost(inProject.staff), transactionType = Transaction.Type.Debit,
        }, () => HeadquartersUpgrade.StartProject(mProject.id, Changed), true);
        buildProjectButton.title.Say(Texts.BeginProject);
    }

    private void ShowTimeLeft()
    {
        var left = Factory.GetProjectTimeLeft();
        if ((int)left.TotalSeconds == mLastTimeSeconds) return;
        mLastTimeSeconds = (int)left.TotalSeconds;
        buildTimeText.Text = RaceClock.Text(left > TimeSpan.Zero ? left : TimeSpan.Zero);
        rushButton.Setup(new() { title = left.TotalSeconds <= FinishSeconds ? Texts.FinishNow : Texts.HalveTime, tokens = Factory.GetProjectRushCost(), transactionType = Transaction.Type.Debit },
            () => HeadquartersUpgrade.RushProject(Changed), true);
    }

    protected override void OnFrame()
    {
        if (mState == Project.State.InProgress && Game.IsActive()) ShowTimeLeft();
    }
}
