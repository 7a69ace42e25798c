using System.Collections.Concurrent;

namespace Career;

/// <summary>Generates names for the computer teams on leaderboards, and for new players' teams.</summary>
public static class TeamNameGenerator
{
    private static readonly string[] NameBeginnings =
    [
        "Ash", "Brim", "Calder", "Dun", "Elder", "Fen", "Gale", "Hollow", "Iron", "Juniper", "Kite", "Larch", "Moor",
        "North", "Osprey", "Pine", "Quarry", "Raven", "Salt", "Thorn"
    ];

    private static readonly string[] NameEndings =
    [
        "bridge Racing", " & Sons", "wick GP", " Motorsport", "ford Works", "gate Racing", " Speed", "mere Autosport",
        " Garage", "field Racing"
    ];

    private static readonly ConcurrentDictionary<string, int[]> ShuffledNameIndicesByTeamGroup = [];

    /// <summary>
    /// The name of a team in a group, such as a leaderboard. The first 200 teams of a group all have different names.
    /// </summary>
    public static string Name(string group, int number)
    {
        var order = ShuffledNameIndicesByTeamGroup.GetOrAdd(group, static group =>
        {
            // Players can request any group, even one that doesn't exist, so limit the size of the cache.
            if (ShuffledNameIndicesByTeamGroup.Count > 20) ShuffledNameIndicesByTeamGroup.Clear();
            int[] nameIndices = [.. Enumerable.Range(0, NameBeginnings.Length * NameEndings.Length)];
            new Dice("names", group).Shuffle(nameIndices);
            return nameIndices;
        });
        var name = order[number % order.Length];
        return NameBeginnings[name / NameEndings.Length] + NameEndings[name % NameEndings.Length];
    }

    public const int MaxNameLength = 16;
    private const int NameCandidatesPerPlayer = 30;

    /// <summary>The possible names of a player's team until he chooses one.</summary>
    public static IEnumerable<string> GetDefaultTeamNames(string player) =>
        Enumerable.Range((int)(Dice.Hash(player) % 1000), NameCandidatesPerPlayer)
            .Select(static number => Name("founded", number)).Where(static name => name.Length <= MaxNameLength);

    /// <summary>
    /// Whether the team still has one of its generated names. If so, the player can rename it once for free.
    /// </summary>
    public static bool IsDefaultTeamName(string name, string player) => GetDefaultTeamNames(player).Contains(name);
}
