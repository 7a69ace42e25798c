/*
 * Rewrites the data of one career through a ServerFunctionCall, so that drivers, balances,
 * materials and headquarters end up in awkward but repeatable states. The caller's Random makes
 * all choices, so the same seed and the same order of draws give the same career.
 * StartNextFactoryProject can follow, as it picks a project from those not yet completed.
 */
using Backend;
using Career;

/// <summary>
/// Gives a career random problems that players have, but developers
/// rarely test: expired contracts, little money, or few staff.
/// </summary>
public static class SampleStrugglingCareer
{
    public static void SetUpStrugglingCareer(ServerFunctionCall call, Random random)
    {
        foreach (var driverSlot in call.CurrentTeam.Drivers)
        {
            var state = call.Driver(driverSlot.ItemId).State;
            // The upper bound of Next is exclusive: half of the contracts have expired, the others
            // last 1 to 7 races.
            state.ContractRaceCount = random.Next(2) == 0 ? 0 : random.Next(1, 8);
            state.IsWillingToRenewContract = random.Next(2) == 0;
            state.XP = random.Next(3) * 4000;
        }
        call.Player[CurrencyType.Money] = ChooseOne(400, 5_000, 90_000);
        call.Player[CurrencyType.Tokens] = ChooseOne(3, 60, 900);
        Array.Fill(call.Materials.DevItems, ChooseOne(0, 300));
        var headquarters = call.Headquarters;
        headquarters.StaffLevel = random.Next(1, 20);
        headquarters.HQLevel = random.Next(3, 10);
        if (headquarters.Engineer is { } engineer) engineer.contractRaces = random.Next(4);
        // At headquarters level 5, projects below level 4 count as completed, so levels 1 to 3 are
        // done.
        headquarters.CompletedProjects =
        [
            .. call.Content.Projects.Projects.Where(project => project.hqLvl < headquarters.HQLevel - 1)
                .Select(project => project.id)
        ];
        // Comes after the headquarters values are set, so that the bonuses are worked out from the
        // new ones.
        FactoryRules.RecalculateHeadquartersBonuses(call);

        int ChooseOne(params int[] amounts) => amounts[random.Next(amounts.Length)];
    }

    /// <summary>
    /// Starts the factory's next project with half of its free staff, unless a project is already running.
    /// </summary>
    public static HeadquartersData StartNextFactoryProject(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        // Find takes the first uncompleted project in content order.
        if (call.CareerProgress.Series >= call.Number("StaffUnlockTier")
            && call.Content.Projects.Projects.Find(project => !headquarters.CompletedProjects.Contains(project.id)) is
                { } next)
            headquarters.ProjectInProgress ??= new()
            {
                ProjectID = next.id,
                StaffAllocated = FactoryRules.GetUnassignedStaffCount(call) / 2,
                EndTime = call.MinutesFromNow(next.buildTimeMins)
            };
        return headquarters;
    }
}
