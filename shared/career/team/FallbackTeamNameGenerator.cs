namespace Career;

/// <summary>Generates names for teams without a name, or whose name must not be shown.</summary>
public static class FallbackTeamNameGenerator
{
    private static readonly string[] First =
    [
        "Amber", "Northern", "Silver", "Falcon", "Harbour", "Granite", "Violet", "Summit", "Copper", "Meridian",
        "Winter", "Atlas", "Cobalt", "Ember", "Lunar", "Willow"
    ];
    private static readonly string[] Second =
        ["Racing", "Motors", "Works", "Autosport", "Engineering", "Dynamics", "Speedworks", "Garage"];

    private static readonly string[] Names =
        [.. First.SelectMany(first => Second.Select(second => $"{first} {second}"))];

    public static string ChooseRandomName(Random random) => Names[(int)(random.NextDouble() * (Names.Length - 1))];

    /// <summary>A replacement for a team name that must not be shown. A team always gets the same one.</summary>
    public static string GetReplacementName(string id) =>
        ChooseRandomName(new Random(id.Aggregate(17, static (hash, letter) => unchecked(hash * 31 + letter))));
}
