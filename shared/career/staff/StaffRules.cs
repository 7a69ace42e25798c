namespace Career;

public static class StaffRules
{
    /// <summary>
    /// The number of free staff. The others work on projects, parts and the custom engine, or for the drivers.
    /// </summary>
    public static int GetUnassignedStaffCount(GameContent content, HeadquartersData headquarters, PartsData parts,
        ReadOnlySpan<DriverCardState?> drivers, CustomEngine? engine)
    {
        var count = content.Headquarters.staffData[headquarters.StaffLevel - 1].StaffAmount
            - (headquarters.ProjectInProgress?.StaffAllocated ?? 0) - (engine?.Data.Building?.Staff ?? 0);
        // Loops instead of Sum, because the navigation bars call this in every frame, and Sum allocates memory.
        foreach (var partInProgress in parts.Building) count -= partInProgress?.StaffAllocated ?? 0;
        foreach (var driver in drivers) count -= driver?.Contract?.Staff ?? 0;
        return count;
    }
}
