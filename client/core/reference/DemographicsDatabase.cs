/*
 * Turns a text table of weights into entries and draws a random head type from the one that fits a
 * nationality. The table is parsed whenever a database object is created, one entry for each line
 * in the same order. GetHeadForNationality takes the first entry that matches by country or
 * continent and lets it make the weighted draw. This relies on the countries standing before the
 * continents in the table.
 */
using static Nationality;

/// <summary>
/// How common each of the twelve types of head is in a country.
/// If a country isn't listed, its continent's values are used.
/// </summary>
public sealed class DemographicsDatabase
{
    /// <summary>
    /// Equals the table's 49 countries and 6 continents. It isn't calculated, so change it along
    /// with the table.
    /// </summary>
    public const int NumEntries = 55;

    /// <summary>
    /// The position links an ID to its column in the table: the tenth number of a line belongs to
    /// head 47, not 10. Changing the order here would give the weights to other heads.
    /// </summary>
    private static readonly byte[] PortraitHeadIDs = [1, 2, 3, 4, 5, 6, 7, 8, 9, 47, 48, 49];

    /// <summary>How common each head type is, in thousandths: first for countries, then for continents.</summary>
    private const string PortraitHeadFrequenciesByCountry = """
        UK 300 300 270 10 10 10 20 5 5 30 30 10
        USA 600 100 100 50 50 30 10 10 5 10 25 10
        Japan 5 5 1 2 2 2 480 400 100 1 1 1
        Italy 400 320 90 40 20 10 10 10 5 50 35 10
        Ireland 640 120 60 30 20 20 20 10 10 30 30 10
        Sweden 850 40 20 10 10 10 10 10 10 10 10 10
        France 480 170 120 40 40 40 20 15 5 30 30 10
        Finland 850 40 20 10 10 10 10 10 10 10 10 10
        Germany 640 120 60 30 20 20 20 10 10 30 30 10
        Australia 560 150 90 40 30 20 30 20 10 20 20 10
        Austria 640 120 60 30 20 20 20 10 10 30 30 10
        Brazil 180 250 190 80 90 60 15 10 5 50 50 20
        Canada 560 150 90 40 30 20 30 20 10 20 20 10
        China 5 5 1 2 2 2 490 390 100 1 1 1
        India 5 5 20 5 100 120 10 1 10 200 320 204
        Portugal 400 320 90 40 20 10 10 10 5 50 35 10
        Russia 700 90 30 20 10 10 60 30 10 20 10 10
        Spain 400 320 90 40 20 10 10 10 5 50 35 10
        Switzerland 640 120 60 30 20 20 20 10 10 30 30 10
        Mexico 90 330 280 40 40 20 10 10 20 70 70 20
        Denmark 850 40 20 10 10 10 10 10 10 10 10 10
        Netherlands 640 120 60 30 20 20 20 10 10 30 30 10
        Belgium 480 170 120 40 40 40 20 15 5 30 30 10
        NewZealand 479 170 111 60 50 30 20 20 10 20 20 10
        SouthAfrica 250 60 40 110 220 200 10 10 10 30 30 30
        Thailand 5 5 5 5 5 5 240 420 270 10 20 10
        Jamaica 5 5 5 120 340 400 5 5 5 5 5 100
        Argentina 420 290 100 30 20 10 10 10 10 50 40 10
        Colombia 160 310 200 60 70 50 10 10 10 50 50 20
        Cuba 200 220 120 80 140 120 5 5 10 40 40 20
        Egypt 40 180 160 30 60 50 5 5 10 130 230 100
        HongKong 5 5 1 2 2 2 490 390 100 1 1 1
        Iceland 850 40 20 10 10 10 10 10 10 10 10 10
        SouthKorea 5 5 1 2 2 2 490 390 100 1 1 1
        Turkey 260 340 100 20 10 10 20 20 10 110 80 20
        Morocco 60 220 150 30 60 40 5 5 10 140 210 70
        Greece 400 320 90 40 20 10 10 10 5 50 35 10
        Bulgaria 400 320 90 40 20 10 10 10 5 50 35 10
        Vietnam 5 5 5 5 5 5 240 420 270 10 20 10
        Cyprus 400 320 90 40 20 10 10 10 5 50 35 10
        CzechRepublic 640 120 60 30 20 20 20 10 10 30 30 10
        Estonia 850 40 20 10 10 10 10 10 10 10 10 10
        Georgia 380 330 80 30 20 10 20 20 10 50 40 10
        Hungary 640 120 60 30 20 20 20 10 10 30 30 10
        Norway 850 40 20 10 10 10 10 10 10 10 10 10
        Pakistan 10 40 60 5 60 60 5 5 5 200 340 210
        Singapore 60 40 20 10 10 10 420 220 80 40 60 30
        Venezuela 160 310 200 60 70 50 10 10 10 50 50 20
        Poland 640 120 60 30 20 20 20 10 10 30 30 10
        Africa 5 5 200 100 100 5 5 5 5 270 200 100
        Europe 270 110 100 100 100 100 5 5 5 100 100 5
        NorthAmerica 350 200 130 100 10 10 20 20 10 50 50 50
        SouthAmerica 50 330 200 100 50 5 5 5 50 100 100 5
        Oceania 50 200 100 200 50 50 50 50 100 50 50 50
        Asia 5 5 5 5 5 5 400 260 200 50 50 10
        """;

    /// <summary>
    /// The raw string has no line break after its last row and no indentation, so each piece starts
    /// with a name and none is empty, which Read couldn't parse.
    /// </summary>
    private readonly DemographicsDBEntry[] mDatabaseEntries =
        [.. PortraitHeadFrequenciesByCountry.Split('\n').Select(Read)];

    public IReadOnlyList<DemographicsDBEntry> entries => mDatabaseEntries;

    /// <summary>A random head type; 0 if neither the country nor the continent is listed.</summary>
    public byte GetHeadForNationality(Nationality nationality)
    {
        // A country's entry has Continent.Count as its continent, and a continent's entry has
        // Country.Count as its country, so each normally matches by one side only. Were the
        // continents first, they would hide the countries' own values.
        foreach (var entry in mDatabaseEntries)
            if (entry.GetCountry() == nationality.country || entry.GetContinent() == nationality.continent)
                return entry.GetHead(nationality.country, nationality.continent);
        // No head type has the ID 0, so callers can tell this result from a real one.
        return 0;
    }

    private static DemographicsDBEntry Read(string line)
    {
        // A space left at the end would become an empty word, which int.Parse rejects.
        var words = line.TrimEnd().Split(' ');
        float[] headTypeShares = [.. words[1..].Select(word => int.Parse(word) / 1000f)];
        // The name is tried as a country first. If it is neither a country nor a continent,
        // Enum.Parse throws, so a misspelt name stops the database from being created. The total
        // is given as 1, so the numbers of a line should add up to 1000, as those of the UK do.
        return Enum.TryParse<Country>(words[0], out var country)
            ? new(country, Continent.Count, headTypeShares, 1)
            : new(Country.Count, Enum.Parse<Continent>(words[0]), headTypeShares, 1);
    }

    /// <summary>
    /// The shares are in the order of PortraitHeadIDs, and the total is the upper end of the draw.
    /// Get throws for an ID that isn't in that array.
    /// </summary>
    public sealed class DemographicsDBEntry(Country country, Continent continent, float[] headTypeShares, float total)
    {
        public Country GetCountry() => country;
        public Continent GetContinent() => continent;
        public float GetTotal() => total;

        /// <summary>The share of people who have this head type, from 0 to 1.</summary>
        public float Get(int head) => headTypeShares[Array.IndexOf(PortraitHeadIDs, (byte)head)];

        public byte GetHead(Country inCountry, Continent inContinent)
        {
            // The roll is compared with a running sum. For the UK, 0.65 is above 0.3 and 0.6 but
            // below 0.87, so the third type is chosen.
            var roll = RandomUtility.GetRandom01() * total;
            var sum = 0f;
            for (var i = 0; i < headTypeShares.Length; i++)
            {
                sum += headTypeShares[i];
                // Because the comparison is strict, a type with a share of 0 can't be chosen here,
                // even by a roll of 0.
                if (roll < sum) return PortraitHeadIDs[i];
            }
            // Use the last type if none was chosen: because of rounding, the
            // twelve weights may add up to slightly less than the total.
            return PortraitHeadIDs[^1];
        }
    }
}
