/*
 * Joins a beginning and an ending, both picked by one Dice made from the group and number.
 */
namespace Career;

/// <summary>What the computer teams of the boards are called.</summary>
public static class BoardTeams
{
    private static readonly string[] Beginnings =
        ["Ash", "Brim", "Calder", "Dun", "Elder", "Fen", "Gale", "Hollow", "Iron", "Juniper", "Kite", "Larch", "Moor",
            "North", "Osprey", "Pine", "Quarry", "Raven", "Salt", "Thorn"];

    /// <summary>
    /// Name adds no separator, so an ending that starts a new word brings its own space.
    /// </summary>
    private static readonly string[] Endings =
        ["bridge Racing", " & Sons", "wick GP", " Motorsport", "ford Works", "gate Racing", " Speed", "mere Autosport",
            " Garage", "field Racing"];

    /// <summary>
    /// 20 beginnings and 10 endings allow only 200 different names, so teams can share one.
    /// </summary>
    public static string Name(string group, int number)
    {
        var name = new Dice("name", group, number);
        return name.Pick(Beginnings) + name.Pick(Endings);
    }
}
