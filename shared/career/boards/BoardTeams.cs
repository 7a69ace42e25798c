using System.Collections.Concurrent;

namespace Career;

/// <summary>Generates names for the computer teams on leaderboards, and for new players' teams.</summary>
public static class BoardTeams
{
    private static readonly string[] Beginnings =
        ["Ash", "Brim", "Calder", "Dun", "Elder", "Fen", "Gale", "Hollow", "Iron", "Juniper", "Kite", "Larch", "Moor",
            "North", "Osprey", "Pine", "Quarry", "Raven", "Salt", "Thorn"];

    private static readonly string[] Endings =
        ["bridge Racing", " & Sons", "wick GP", " Motorsport", "ford Works", "gate Racing", " Speed", "mere Autosport",
            " Garage", "field Racing"];

    private static readonly ConcurrentDictionary<string, int[]> Orders = [];

    /// <summary>The name of a team. No two teams of a group have the same one, as long as there are no more than 200.</summary>
    public static string Name(string group, int number)
    {
        var order = Orders.GetOrAdd(group, static group =>
        {
            // Players can request any group, even one that doesn't exist, so limit the size of the cache.
            if (Orders.Count > 20) Orders.Clear();
            int[] names = [.. Enumerable.Range(0, Beginnings.Length * Endings.Length)];
            new Dice("names", group).Shuffle(names);
            return names;
        });
        var name = order[number % order.Length];
        return Beginnings[name / Endings.Length] + Endings[name % Endings.Length];
    }

    public const int LongestName = 16;
    private const int Tries = 30;

    /// <summary>The possible names of a player's team until he chooses one.</summary>
    public static IEnumerable<string> Founded(string player) =>
        Enumerable.Range((int)(Dice.Hash(player) % 1000), Tries).Select(static number => Name("founded", number)).Where(static name => name.Length <= LongestName);

    /// <summary>Whether the team still has one of its generated names. If so, the player can rename it once for free.</summary>
    public static bool IsFounded(string name, string player) => Founded(player).Contains(name);
}
