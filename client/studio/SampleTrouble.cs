using Backend;
using Career;

/// <summary>A career in one of the states into which players get themselves, and to which nobody thinks of going: contracts over, no money, few people.</summary>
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
        Housekeeping.RefreshBonuses(call);
        if (call.Place.Series >= call.Number("StaffUnlockTier")) SetToWork(call, dice);

        int OneOf(params int[] amounts) => amounts[dice.Next(amounts.Length)];
    }

    /// <summary>Some of the people: one after the other they are free again.</summary>
    private static void SetToWork(ServerCall call, Random dice)
    {
        var (factory, crew) = (call.Headquarters, FactoryFunctions.FreeStaff(call) / 5);
        if (call.Content.Projects.Projects.Find(project => !factory.CompletedProjects.Contains(project.id)) is { } next)
            factory.ProjectInProgress = new() { ProjectID = next.id, StaffAllocated = crew, EndTime = SomeTime() };
        for (var type = PartType.Brakes; type < PartType.Count; type++)
        {
            var level = call.Parts.PartBuilder[(int)type].Level;
            var part = PartsRules.Built(call.Content, type, level, call.Bonuses);
            part.isNew = true;
            call.Parts.Building[(int)type] = new() { Part = part, Level = level, StaffAllocated = crew, EndTime = SomeTime() };
        }

        long SomeTime() => call.InMinutes(dice.Next(5, 50));
    }
}
