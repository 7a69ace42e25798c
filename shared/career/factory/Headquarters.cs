namespace Career;

/// <summary>
/// The player's headquarters, stored under the key "Headquarters". The
/// reply to every headquarters function contains the complete data.
/// </summary>
public class HeadquartersData
{
    public int HQLevel = 1, StaffLevel = 1;
    public Engineer? Engineer;
    public Engineer?[] Applicants = [];
    public bool IsUpgrading;
    public long UpgradeTime = -1;
    public bool UpgradeAd;
    public long ApplicantRefreshTime = -1;
    public int[] CompletedProjects = [];
    /// <summary>
    /// The values of the player's bonuses, indexed by
    /// <see cref="Career.FrontendBonuses.Type"/>; null for those that he doesn't have.
    /// </summary>
    public List<int?> FrontendBonuses = [];
    public ProjectInProgress? ProjectInProgress;
    public int? LastProject;
}

public class ProjectInProgress
{
    public int ProjectID;
    public long EndTime;
    public int StaffAllocated;
    public bool Ad;
}

public class HeadquartersBalanceData
{
    public HQLevelsData[] levelData = [];
    public HQStaffCostsData[] staffData = [];
    public int costToRushHQPerHourLeft, minCostToRushHQ = 25, costToRushProjectPerHourLeft, minCostToRushProject = 10;
}

public class HQLevelsData
{
    public int UpgradeCost, UpgradeTime, MaxStaffLevel, UnlocksAtTier;
}

public class HQStaffCostsData
{
    public int StaffAmount, UpgradeCost;
}

/// <summary>All headquarters projects: the asset "ProjectData".</summary>
public class ProjectDataAsset
{
    public List<Project> Projects = [];
}

public class Project
{
    public enum State { Idle, InProgress, Complete, LockedHQ, LockedPreqrequisites, LockedOtherInProgress, Locked }

    public int id;
    public string name = "", desc = "", icon = "";
    public int hqLvl, buildTimeMins, cost, staff, bonus = -1, bonusVal, tweet;
    public string notification = "";
    /// <summary>The ID of the project that has to be complete before this one can start; -1 for none.</summary>
    public int parent = -1;
}
