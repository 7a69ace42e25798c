using Career;

/// <summary>The player's factory: its level, its staff, and the bonuses from its research.</summary>
public sealed class Headquarters
{
    /// <summary>Raised when people may have been hired or given other work.</summary>
    public event Action? OnStaffUpdated;

    public HeadquartersData? data { get; private set; }
    public FrontendBonuses bonuses { get; } = new();
    public EngineerManager engineerManager { get; }
    public ProjectsManager projects { get; } = new();
    public bool isReady { get; private set; }
    public bool mIsReady => isReady;

    public Headquarters() => engineerManager = new(bonuses);

    private static GameContent BalancingTables => Game.instance.titleDataManager.careerBalancingTables;
    private static HeadquartersBalanceData BalanceData => BalancingTables.Headquarters;

    /// <summary>
    /// Sets up the factory from the data that came with the login; without such data, the team has the smallest
    /// factory. For a new team, also generates its first engineer. The game doesn't open before he is ready.
    /// </summary>
    public void OnResourcesLoaded()
    {
        Setup(Game.instance.userDataManager.headquartersData ?? new());
        if (engineerManager.engineer is not { IsUnnamed: true }) return;
        isReady = false;
        HeadquartersUpgrade.InitializeHQ();
    }

    public void Setup(HeadquartersData inHeadquarters)
    {
        data = inHeadquarters;
        bonuses.Setup(inHeadquarters);
        engineerManager.Setup(inHeadquarters);
        isReady = true;
        ProcessStaffChanges();
        projects.Setup(inHeadquarters);
    }

    public void ProcessStaffChanges() => OnStaffUpdated?.Invoke();

    public int hqLevel => data?.HQLevel ?? 1;
    public int staffLevel => data?.StaffLevel ?? 1;

    public static int GetStaffForLevel(int inLevel) => BalanceData.staffData[inLevel - 1].StaffAmount;
    public int GetCurrentStaff() => GetStaffForLevel(staffLevel);
    public int GetAssignedStaff() => GetCurrentStaff() - GetAvalibleStaff();

    /// <summary>The number of staff without work. Negative if more people are at work than the team has.</summary>
    public int GetAvalibleStaff()
    {
        var game = Game.instance;
        return StaffRules.GetUnassignedStaffCount(BalancingTables, data ?? new(), game.partsManager.partsData,
            [game.player.team.driver1?.state, game.player.team.driver2?.state], game.userDataManager.customEngine);
    }

    // ---- Growing ----

    /// <summary>The tier from which the team has a factory with staff.</summary>
    internal static int StaffUnlockTier => Game.instance.titleDataManager.balanceDataTable.staffUnlockTier;
    internal static bool IsOpen => Game.instance.player.playerChampionshipData.currentSeriesID >= StaffUnlockTier;

    public bool isUpgrading => data?.IsUpgrading == true;
    public bool isMaxLevel => hqLevel >= BalanceData.levelData.Length;
    public bool isMaxStaffLevel => staffLevel >= BalanceData.staffData.Length;

    public int GetUpgradeCost() => BalanceData.levelData[hqLevel - 1].UpgradeCost;

    public int GetRushCost() =>
        BuildTimeReductionRules.GetHeadquartersRushPrice(BalancingTables, data?.UpgradeTime ?? 0,
            ServerTime.GetCurrentServerTimeUTCMS());

    public TimeSpan GetUpgradeTimeLeft() =>
        TimeSpan.FromMilliseconds((data?.UpgradeTime ?? 0) - ServerTime.GetCurrentServerTimeUTCMS());

    public int GetMaxStaffForHQLevel(int inLevel) =>
        GetStaffForLevel(BalanceData.levelData[Math.Min(inLevel, BalanceData.levelData.Length) - 1].MaxStaffLevel);

    public int GetMaxStaffForCurrentHQLevel() => GetMaxStaffForHQLevel(hqLevel);

    /// <summary>The tier that the player has to reach before the factory's next level can be built.</summary>
    public int nextLevelUnlockTier => isMaxLevel ? int.MaxValue : BalanceData.levelData[hqLevel].UnlocksAtTier;

    /// <summary>The price of adding this many staff levels, less the discount from the factory's projects.</summary>
    public int GetStaffUpgradeCost(int inLevelCount) => bonuses.ModifyHireStaffCost(BalanceData.staffData
        .Skip(staffLevel - 1).Take(inLevelCount).Sum(row => row.UpgradeCost));

    // ---- Projects ----

    public TimeSpan GetProjectTimeLeft() =>
        TimeSpan.FromMilliseconds((projects.GetProjectInProgress()?.EndTime ?? 0)
            - ServerTime.GetCurrentServerTimeUTCMS());

    public int GetProjectRushCost() => BuildTimeReductionRules.GetProjectRushPrice(BalancingTables,
        projects.GetProjectInProgress()?.EndTime ?? 0, ServerTime.GetCurrentServerTimeUTCMS());
}
