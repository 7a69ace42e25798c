using Country = Nationality.Country;

/// <summary>
/// Chooses the countries of newly generated people, mostly countries with a tradition in motor racing.
/// </summary>
public sealed class RegenRules
{
    public enum RegenType { RacingHeritage, Wildcard, Other, Count }

    private readonly List<RegenType> mRegenList = new(100);
    private int mIndex;

    public Country GetRegenCountry()
    {
        var roll = RandomUtility.GetRandom01();
        if (roll < 0.85f) return PickCountry(NationalitiesDatabase.heritageCountries, "heritage");
        if (roll < 0.97f) return PickCountry(NationalitiesDatabase.wildcardCountries, "wildcard");

        Debug.Log("other");
        var country = (Country)RandomUtility.GetRandom(0, (int)Country.Count);
        while (!IsOtherCountry(country)) country = (Country)(((int)country + 1) % (int)Country.Count);
        return country;
    }

    private static Country PickCountry(Country[] countries, string kind)
    {
        Debug.Log(kind);
        return countries[RandomUtility.GetRandom(0, countries.Length)];
    }

    public static bool IsOtherCountry(Country country) =>
        country != Country.Scotland
        && !NationalitiesDatabase.heritageCountries.Contains(country)
        && !NationalitiesDatabase.wildcardCountries.Contains(country);

    /// <summary>
    /// Chooses which type of country a new person comes from. Every hundred people
    /// include a fixed number of each type, in random order.
    /// </summary>
    public RegenType GetRegenType()
    {
        if (mRegenList.Count == 0) Init();
        if (mIndex >= mRegenList.Count) Reset();
        return mRegenList[mIndex++];
    }

    public void Init()
    {
        mRegenList.Clear();
        mRegenList.AddRange(Enumerable.Repeat(RegenType.RacingHeritage, 85));
        mRegenList.AddRange(Enumerable.Repeat(RegenType.Wildcard, 12));
        mRegenList.AddRange(Enumerable.Repeat(RegenType.Other, 3));
        Reset();
    }

    public void Reset()
    {
        mIndex = 0;
        RandomUtility.Shuffle(mRegenList);
    }
}
