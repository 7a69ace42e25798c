/// <summary>All nationalities. People are stored with the ID of their nationality; the first ID is 1.</summary>
public sealed class NationalitiesDatabase
{
    public const int NumEntries = 210;

    /// <summary>The countries that most people in racing come from.</summary>
    public static readonly Nationality.Country[] heritageCountries =
    [
        Nationality.Country.UK, Nationality.Country.UnitedStates, Nationality.Country.Japan,
        Nationality.Country.Italy, Nationality.Country.Ireland, Nationality.Country.Sweden,
        Nationality.Country.France, Nationality.Country.Finland, Nationality.Country.Germany,
        Nationality.Country.Australia, Nationality.Country.Austria, Nationality.Country.Brazil,
        Nationality.Country.Canada, Nationality.Country.China, Nationality.Country.India,
        Nationality.Country.Portugal, Nationality.Country.RussianFederation, Nationality.Country.Spain,
        Nationality.Country.Switzerland, Nationality.Country.Mexico, Nationality.Country.Denmark,
        Nationality.Country.Netherlands, Nationality.Country.Belgium, Nationality.Country.NewZealand,
        Nationality.Country.SouthAfrica,
    ];

    /// <summary>
    /// Countries from which new people sometimes come: less often than from
    /// <see cref="heritageCountries"/>, but more often than from all other countries.
    /// </summary>
    public static readonly Nationality.Country[] wildcardCountries =
    [
        Nationality.Country.Thailand, Nationality.Country.Argentina, Nationality.Country.Colombia,
        Nationality.Country.Egypt, Nationality.Country.HongKong, Nationality.Country.Iceland,
        Nationality.Country.SouthKorea, Nationality.Country.Turkey, Nationality.Country.Morocco,
        Nationality.Country.Greece, Nationality.Country.CzechRepublic, Nationality.Country.Estonia,
        Nationality.Country.Hungary, Nationality.Country.Norway, Nationality.Country.Singapore,
        Nationality.Country.Venezuela, Nationality.Country.Poland, Nationality.Country.Malaysia,
    ];

    /// <summary>
    /// The continent of each entry as one letter: Africa, aSia, Europe, North america, Oceania, south aMerica.
    /// </summary>
    private const string ContinentCodesOfNationalities =
        "SEAEANMEMOEENSSNEENASMEAMSEAASASANANAAMSMAAANENEEEANNSMANAAEAEOEEMAAEE" +
        "AENNONAAMNNSEESSSSESEANSSSAOSSSESAAAEEEEAASSAEOAANOEESENAAAOSEOONAAOSE" +
        "SSOSNOMMSEENSEEEANNNOEASAEAASEEOAASAESAMAEESSASAONASSOAEESNMNSOEMSOSAA";

    /// <summary>
    /// The numbers at the end of the entries' text keys, in the order of the entries. They are
    /// stored as ranges: the first number of a range, and how many numbers it contains.
    /// </summary>
    private static readonly (int First, int Count)[] TextIdRanges =
    [
        (10000883, 8), (10011107, 1), (10000891, 19), (11000003, 1), (10000910, 2), (10000915, 1), (10000913, 2),
        (10000916, 1), (10007601, 1), (10000917, 13), (10000932, 1), (10000930, 2), (10000933, 9), (10007602, 1),
        (10000942, 3), (10007603, 1), (10000945, 6), (11000004, 1), (10000951, 1), (10007865, 1), (10000952, 6),
        (10007604, 1), (10000958, 12), (10000971, 31), (10007866, 1), (10001002, 6), (10007605, 1), (10001008, 4),
        (10007606, 1), (10001012, 5), (11000002, 1), (10001017, 7), (10007607, 1), (10001024, 3), (10001026, 2),
        (10001029, 2), (10003618, 1), (10001031, 12), (10001044, 23), (10001069, 1), (10001067, 2), (10001070, 2),
        (10001070, 1), (10001072, 5), (10007608, 1), (10001077, 3),
    ];

    private readonly NationalitiesDBEntry[] mDatabaseEntries = new NationalitiesDBEntry[NumEntries];
    private readonly List<NationalitiesDBEntry> mNationalityByContinentCache = [];

    public NationalitiesDatabase()
    {
        var texts = TextIdRanges.SelectMany(run => Enumerable.Range(run.First, run.Count)).ToArray();
        var country = Nationality.Country.Afghanistan;
        for (var i = 0; i < NumEntries; i++, country++)
        {
            if (country == Nationality.Country.Scotland) country++; // Scotland has no entry: its people are British
            mDatabaseEntries[i] = new(i + 1, country, ParseContinent(ContinentCodesOfNationalities[i]),
                $"KRD_Nationalities_{texts[i]}");
        }
    }

    /// <summary>The last result of <see cref="GetNationalitiesByContinent"/>.</summary>
    public IReadOnlyList<NationalitiesDBEntry> currentNationalityByContinent => mNationalityByContinentCache;

    public NationalitiesDBEntry GetRandomNationality() => mDatabaseEntries[RandomUtility.GetRandom(0, NumEntries)];

    public NationalitiesDBEntry? GetNationalityByIndex(int index) =>
        index < NumEntries ? mDatabaseEntries[index] : null;

    public NationalitiesDBEntry? GetNationalityByID(int id) =>
        id is > 0 and <= NumEntries ? mDatabaseEntries[id - 1] : null;

    public NationalitiesDBEntry? GetNationalityByCountry(Nationality.Country inCountry) =>
        Array.Find(mDatabaseEntries, entry => entry.GetName() == inCountry);

    /// <summary>The nationalities of a continent. Every call returns the same list and overwrites it.</summary>
    public IReadOnlyList<NationalitiesDBEntry> GetNationalitiesByContinent(Nationality.Continent inContinent)
    {
        mNationalityByContinentCache.Clear();
        foreach (var entry in mDatabaseEntries)
        {
            // Skip these two entries, because Russia and the USA each have a second one under another name.
            if (entry.GetName() is Nationality.Country.Russia or Nationality.Country.USA) continue;
            if (entry.GetContinent() == inContinent) mNationalityByContinentCache.Add(entry);
        }
        return mNationalityByContinentCache;
    }

    private static Nationality.Continent ParseContinent(char letter) => letter switch
    {
        'A' => Nationality.Continent.Africa,
        'S' => Nationality.Continent.Asia,
        'E' => Nationality.Continent.Europe,
        'N' => Nationality.Continent.NorthAmerica,
        'O' => Nationality.Continent.Oceania,
        _ => Nationality.Continent.SouthAmerica,
    };

    public sealed class NationalitiesDBEntry(
        int id,
        Nationality.Country country,
        Nationality.Continent continent,
        string localisationID)
    {
        public int GetID() => id;
        public Nationality.Country GetName() => country;
        public Nationality.Continent GetContinent() => continent;
        public string GetLocalisationID() => localisationID;

        public Nationality nationality => new(country, continent);
    }
}
