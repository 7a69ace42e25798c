using Career;

/// <summary>Manages the factory's research projects: those that are completed, running or available.</summary>
public sealed class ProjectsManager
{
    private HeadquartersData mData = new();

    private static List<Project> All => Game.instance.titleDataManager.careerBalancingTables.Projects.Projects;

    public void Setup(HeadquartersData inData)
    {
        mData = inData;
        ShowFinishedProject();
    }

    /// <summary>
    /// Tells the player that a project has been finished, even if this happened
    /// while the game was closed: the device remembers that a project was running.
    /// </summary>
    private void ShowFinishedProject()
    {
        var queue = Game.instance.popupNotificationQueue;
        var notificationType = PopupNotificationQueue.NotificationType.ProjectFinished;
        if (IsBuilding() == (Preferences.GetInt(PreferenceKeys.FactoryProjectRunningKey) == 1)) return;
        if (IsBuilding() || (UIManager.InstanceExists && UIManager.instance.currentScreen is HQProjectsScreen))
            MarkProjectAsAnnounced();
        else if (!queue.IsNotificationInQueue(notificationType)) queue.AddNotificationToQueue(notificationType);
    }

    public void MarkProjectAsAnnounced()
    {
        Preferences.SetInt(PreferenceKeys.FactoryProjectRunningKey, IsBuilding() ? 1 : 0);
        Preferences.Save();
    }

    public static Project? GetProject(int id) => All.Find(project => project.id == id);
    public ProjectInProgress? GetProjectInProgress() => mData.ProjectInProgress;
    public bool IsBuilding() => mData.ProjectInProgress != null;
    public bool IsProjectComplete(int id) => mData.CompletedProjects.Contains(id);

    /// <summary>Whether the factory is large enough for a project that hasn't been done yet.</summary>
    public bool CanBuildProject() =>
        All.Exists(project => project.hqLvl <= mData.HQLevel && !IsProjectComplete(project.id));

    public Project? lastProjectCompleted => mData.LastProject is { } last ? GetProject(last) : null;

    public Project.State GetState(Project project)
    {
        if (mData.HQLevel < project.hqLvl) return Project.State.LockedHQ;
        if (IsProjectComplete(project.id)) return Project.State.Complete;
        if (mData.ProjectInProgress?.ProjectID == project.id) return Project.State.InProgress;
        if (project.parent >= 0 && !IsProjectComplete(project.parent)) return Project.State.LockedPreqrequisites;
        return IsBuilding() ? Project.State.LockedOtherInProgress : Project.State.Idle;
    }
}
