using Career;

/// <summary>The factory: how large it is, who works there and what its research gives.</summary>
public sealed class Headquarters
{
    /// <summary>People have been hired, or have something else to do.</summary>
    public event Action? OnStaffUpdated;

    public HeadquartersData? data { get; private set; }
    public FrontendBonuses bonuses { get; } = new();
    public bool isReady { get; private set; }
    public bool mIsReady => isReady;

    private static CareerContent Career => Game.instance.titleDataManager.career;
    private static HeadquartersBalanceData Balance => Career.Headquarters;

    /// <summary>Every account has its factory from the first login on; without one the smallest stands in.</summary>
    public void OnResourcesLoaded() => Setup(Game.instance.userDataManager.headquartersData ?? new());

    public void Setup(HeadquartersData inHeadquarters)
    {
        data = inHeadquarters;
        bonuses.Setup(inHeadquarters);
        isReady = true;
        ProcessStaffChanges();
        TellFinishedProject();
    }

    /// <summary>A project may end while the game is closed, so the device remembers that one was running.</summary>
    private void TellFinishedProject()
    {
        var running = projectInProgress != null;
        if (running == (Preferences.GetInt(PreferenceKeys.HasProject) == 1)) return;
        if (!running && !(UIManager.InstanceExists && UIManager.instance.currentScreen is HQProjectsScreen))
            Game.instance.popupNotificationQueue.AddNotificationToQueue(PopupNotificationQueue.NotificationType.ProjectFinished, true);
        Preferences.SetInt(PreferenceKeys.HasProject, running ? 1 : 0);
        Preferences.Save();
    }

    public void ProcessStaffChanges() => OnStaffUpdated?.Invoke();

    public int hqLevel => data?.HQLevel ?? 1;
    public int staffLevel => data?.StaffLevel ?? 1;
    public Engineer? engineer => data?.Engineer;

    public static int GetStaffForLevel(int inLevel) => Balance.staffData[inLevel - 1].StaffAmount;
    public int GetCurrentStaff() => GetStaffForLevel(staffLevel);
    public int GetAssignedStaff() => GetCurrentStaff() - GetAvalibleStaff();

    /// <summary>Below 0 when more was promised than there are people.</summary>
    public int GetAvalibleStaff()
    {
        var game = Game.instance;
        return StaffRules.GetFree(Career, data ?? new(), game.partsManager.partsData, [game.player.team.driver1?.state, game.player.team.driver2?.state],
            game.userDataManager.customEngine);
    }

    // ---- Growing ----

    private static long Now => (long)(Services.Current.Clock.UtcNow + ServerTime.GetServerTimeOffset() - DateTime.UnixEpoch).TotalMilliseconds;

    public bool isUpgrading => data?.IsUpgrading == true;
    public bool isMaxLevel => hqLevel >= Balance.levelData.Length;
    public bool isMaxStaffLevel => staffLevel >= Balance.staffData.Length;

    public int GetUpgradeCost() => Balance.levelData[hqLevel - 1].UpgradeCost;
    public int GetRushCost() => RushRules.GetHeadquartersPrice(Career, data?.UpgradeTime ?? 0, Now);
    public TimeSpan GetUpgradeTimeLeft() => TimeSpan.FromMilliseconds((data?.UpgradeTime ?? 0) - Now);

    public int GetMaxStaffForHQLevel(int inLevel) => GetStaffForLevel(Balance.levelData[Math.Min(inLevel, Balance.levelData.Length) - 1].MaxStaffLevel);
    public int GetMaxStaffForCurrentHQLevel() => GetMaxStaffForHQLevel(hqLevel);

    /// <summary>The tier in which the next level opens.</summary>
    public int nextLevelOpensAt => isMaxLevel ? int.MaxValue : Balance.levelData[hqLevel].UnlocksAtTier;

    /// <summary>For so many more staff levels; what the player has agreed on with his canteen is taken off.</summary>
    public int GetStaffUpgradeCost(int inLevels) => bonuses.ModifyHireStaffCost(Balance.staffData.Skip(staffLevel - 1).Take(inLevels).Sum(row => row.UpgradeCost));

    // ---- Applicants for the lead engineer's post ----

    public int applicantSlots => Career.Engineers.applicantCount + bonuses.GetEngineerSlotsBonus();
    public int applicantCount => data?.Applicants.Count(applicant => applicant != null) ?? 0;
    public TimeSpan GetApplicantsTimeLeft() => TimeSpan.FromMilliseconds((data?.ApplicantRefreshTime ?? 0) - Now);

    // ---- Projects ----

    public ProjectInProgress? projectInProgress => data?.ProjectInProgress;
    public TimeSpan GetProjectTimeLeft() => TimeSpan.FromMilliseconds((projectInProgress?.EndTime ?? 0) - Now);
    public int GetProjectRushCost() => RushRules.GetProjectPrice(Career, projectInProgress?.EndTime ?? 0, Now);

    /// <summary>Whether the factory is large enough for one that has not been done.</summary>
    public bool hasProjectToBuild => Career.Projects.Projects.Exists(project => project.hqLvl <= hqLevel && data?.CompletedProjects.Contains(project.id) != true);

    /// <summary>The one that was finished last.</summary>
    public Project? lastProject => data?.LastProject is { } last ? Career.Projects.Projects.Find(project => project.id == last) : null;

    public Project.State GetState(Project project)
    {
        var done = data?.CompletedProjects ?? [];
        if (hqLevel < project.hqLvl) return Project.State.LockedHQ;
        if (done.Contains(project.id)) return Project.State.Complete;
        if (projectInProgress is { } running) return running.ProjectID == project.id ? Project.State.InProgress : Project.State.LockedOtherInProgress;
        return project.parent >= 0 && !done.Contains(project.parent) ? Project.State.LockedPreqrequisites : Project.State.Idle;
    }
}
