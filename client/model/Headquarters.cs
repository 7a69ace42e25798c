using Career;

/// <summary>The factory: how large it is, who works there and what its research gives. Its own pages are still to come.</summary>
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
    }

    public void ProcessStaffChanges() => OnStaffUpdated?.Invoke();

    public int hqLevel => data?.HQLevel ?? 1;
    public int staffLevel => data?.StaffLevel ?? 1;
    public Engineer? engineer => data?.Engineer;

    /// <summary>What the race engineer adds beside his stats.</summary>
    public EngineerBonus? GetEngineerBonus() => engineer == null ? null : Career.Engineers.GetBonus(engineer.bonusID);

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
}
