/*
 * Holds fixed cards, faces and drivers for sample screens, and sets the few values that the game
 * itself has to hold. The driver list is calculated from the templates and portraits by index,
 * without random numbers, so an index gives the same name and stats in each run. Static fields are
 * initialised from top to bottom, so the templates and portraits must stay above Drivers.
 */
using Career;

/// <summary>
/// Sample data for everything that a screen shows, used for
/// pictures of screens, test scripts and the gallery of components.
/// </summary>
public static class SampleGameData
{
    public static void Fill()
    {
        Game.instance.titleDataManager.numberOfOnlinePlayers = 840;
        SampleShopAndCompetitions.Fill();
    }

    public static readonly StrategyCardData[] Strategies =
    [
        new("Early undercut", "New tyres are 8% quicker for their first two laps.", "Stop before your rival", 2, 0),
        new("Long first stint", "Old tyres lose a third less grip.", "Stop after your rival", 3, 1),
    ];

    /// <summary>
    /// Entry i is the face of driver template i. Both lists have twelve entries, so adding to only
    /// one would give later drivers faces that don't match their names.
    /// </summary>
    public static readonly PortraitLook[] SamplePortraits =
    [
        new() { Female = true, Head = 2, SkinTone = 2, Hair = 4, HairColour = 1 },
        new() { Female = true, Head = 1, SkinTone = 1, Hair = 3, HairColour = 4 },
        new() { Head = 4, SkinTone = 3, Hair = 5, HairColour = 1, Beard = 1 },
        new() { Head = 1, SkinTone = 1, Hair = 2, HairColour = 1 },
        new() { Head = 3, SkinTone = 1, Hair = 1, HairColour = 3, Beard = 3 },
        new() { Head = 4, SkinTone = 1, Hair = 2, HairColour = 5 },
        new() { Female = true, Head = 1, SkinTone = 2, Hair = 3, HairColour = 2 },
        new() { Female = true, Head = 1, SkinTone = 1, Hair = 2, HairColour = 5 },
        new() { Head = 1, SkinTone = 2, Hair = 1, HairColour = 1, Beard = 1 },
        new() { Head = 2, SkinTone = 1, Hair = 6, HairColour = 6, Beard = 4, Age = 2 },
        new() { Female = true, Head = 3, SkinTone = 1, Hair = 5, HairColour = 1 },
        new() { Head = 2, SkinTone = 3, Hair = 4, HairColour = 1 },
    ];

    private static readonly (string First, string Last, string Country, int[] Stats)[] DriverTemplates =
    [
        ("Yara", "Sabandi", "Morocco", [91, 84, 88, 92, 86, 87]),
        ("Freja", "Lindqvall", "Sweden", [80, 85, 79, 84, 88, 76]),
        ("Zane", "Okembe", "UK", [82, 70, 74, 79, 76, 81]),
        ("Akio", "Morisawa", "Japan", [68, 72, 81, 73, 70, 68]),
        ("Bastien", "Courvel", "France", [60, 66, 63, 67, 62, 66]),
        ("Caleb", "Winmore", "Australia", [59, 52, 55, 60, 58, 58]),
        ("Pilar", "Ondarra", "Spain", [55, 54, 57, 52, 56, 56]),
        ("Ines", "Halloran", "Ireland", [84, 71, 78, 80, 74, 77]),
        ("Mateo", "Quiroval", "Mexico", [74, 78, 70, 75, 72, 80]),
        ("Anders", "Redlund", "Denmark", [88, 90, 86, 89, 91, 84]),
        ("Mina", "Kobarai", "Japan", [64, 60, 71, 66, 63, 61]),
        ("Kwame", "Asantewa", "Ghana", [72, 76, 69, 71, 70, 74]),
    ];

    /// <summary>148 drivers: twelve written by hand, the rest varied from them.</summary>
    public static readonly DriverBalanceData[] Drivers =
    [
        .. Enumerable.Range(0, 148).Select(i =>
        {
            var (first, last, country, stats) = DriverTemplates[i % DriverTemplates.Length];
            // Counts the rounds through the templates. Driver 30 is Pilar in round 2: her stats
            // drop by 6, and Ondarra becomes Ondaril. The two new letters repeat only after twelve
            // rounds, and the last index, 147, is in round 12, so no full name occurs twice.
            var again = i / DriverTemplates.Length;
            var face = SamplePortraits[i % SamplePortraits.Length];
            // Stats stop falling at 30: in round 12, 91 becomes 55, but 52 becomes 30 and not 16.
            // The signing cost uses the template's first stat before that drop, so variants of a
            // driver cost the same: 82 leaves 5 when divided by 7, which gives 30 + 45 = 75. After
            // the first twelve, the series alternates between three drivers in 0 and three in 1.
            return new DriverBalanceData
            {
                FirstName = first,
                LastName = again == 0 ? last : last[..^2] + "aeiouy"[again % 6] + "nrls"[again % 4],
                mNationality = CountryList.Index(country),
                Stats = [.. stats.Select(stat => Math.Max(30, stat - again * 3))],
                Portrait = PortraitLookCodec.Encode(face, (i + again) % 10),
                TraitIds = [1],
                SigningCost = i == 1 ? 38 : 30 + stats[0] % 7 * 9,
                UnlockSeries = i < 12 ? 2 : i % 6 / 3,
                UnlockClass = 0,
            };
        })
    ];
}
