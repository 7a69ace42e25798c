using Career;

namespace Backend;

/// <summary>The traits that drivers have only for some time.</summary>
public static class TemporaryTraits
{
    /// <summary>How many minutes the trait with this ID lasts.</summary>
    public static int GetDurationMinutes(ServerFunctionCall call, int trait) =>
        call.Content.StatsTraitsById.GetValueOrDefault(trait)?.DUR ?? 60;

    /// <summary>Gives a driver a temporary trait, which replaces his previous one.</summary>
    /// <param name="number">The trait's number in the content: 20 stands for the trait DS20.</param>
    /// <returns>The driver's temporary traits; empty if the player doesn't have this driver.</returns>
    public static List<TemporaryTrait> Give(ServerFunctionCall call, string driver, int number)
    {
        if (call.Player.Driver(driver) is not { } owned) return [];
        var id = TraitIds.GetTraitIDFromDesignString($"DS{number}");
        owned.State.TemporaryTraits =
            [new() { ID = id, ET = call.MinutesFromNow(GetDurationMinutes(call, id)) / 1000 }];
        return owned.State.TemporaryTraits;
    }
}
