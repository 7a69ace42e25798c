namespace Career;

public static class StaffRules
{
    /// <summary>
    /// The number of free staff. The others work on projects, parts and the custom engine, or for the drivers.
    /// </summary>
    public static int GetUnassignedStaffCount(GameContent content, HeadquartersData headquarters, PartsData parts,
        IEnumerable<DriverCardState?> drivers, CustomEngine? engine) =>
        content.Headquarters.staffData[headquarters.StaffLevel - 1].StaffAmount
        - (headquarters.ProjectInProgress?.StaffAllocated ?? 0)
        - parts.Building.Sum(partInProgress => partInProgress?.StaffAllocated ?? 0)
        - drivers.Sum(driver => driver?.Contract?.Staff ?? 0)
        - (engine?.Data.Building?.Staff ?? 0);
}
