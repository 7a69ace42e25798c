using Backend;
using Career;

/// <summary>
/// Gives a career random problems that players have, but developers
/// rarely test: expired contracts, little money, or few staff.
/// </summary>
public static class SampleTrouble
{
    public static void Arrange(ServerCall call, Random dice)
    {
        foreach (var seat in call.Deck.Drivers)
        {
            var state = call.Driver(seat.ItemId).State;
            (state.ContractRaceCount, state.Renew, state.XP) = (dice.Next(2) == 0 ? 0 : dice.Next(1, 8), dice.Next(2) == 0, dice.Next(3) * 4000);
        }
        call.Player[CurrencyType.Money] = OneOf(400, 5_000, 90_000);
        call.Player[CurrencyType.Tokens] = OneOf(3, 60, 900);
        Array.Fill(call.Materials.DevItems, OneOf(0, 300));
        var factory = call.Headquarters;
        (factory.StaffLevel, factory.HQLevel) = (dice.Next(1, 20), dice.Next(3, 10));
        if (factory.Engineer is { } engineer) engineer.contractRaces = dice.Next(4);
        factory.CompletedProjects = [.. call.Content.Projects.Projects.Where(project => project.hqLvl < factory.HQLevel - 1).Select(project => project.id)];
        CareerUpkeep.RefreshBonuses(call);

        int OneOf(params int[] amounts) => amounts[dice.Next(amounts.Length)];
    }

    /// <summary>Starts the factory's next project with half of its free staff, unless a project is already running.</summary>
    public static HeadquartersData SetToWork(ServerCall call)
    {
        var factory = call.Headquarters;
        if (call.CareerProgress.Series >= call.Number("StaffUnlockTier") && call.Content.Projects.Projects.Find(project => !factory.CompletedProjects.Contains(project.id)) is { } next)
            factory.ProjectInProgress ??= new() { ProjectID = next.id, StaffAllocated = FactoryFunctions.FreeStaff(call) / 2, EndTime = call.InMinutes(next.buildTimeMins) };
        return factory;
    }
}
