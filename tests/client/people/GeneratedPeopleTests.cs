/*
 * Checks the reference tables from which people are generated, and the people that come out of
 * them. The tests reach the tables for nationalities, demographics, portraits and names through
 * Databases. Some look up single entries with known answers, others go through a whole table or
 * generate many people and check counts and proportions. Two tests also require a log without
 * warnings, so a problem that is only logged fails them as well.
 */
using Career;
using Country = Nationality.Country;

namespace Tests;

public class GeneratedPeopleTests : GameTestContext
{
    private static ReferenceDatabases Databases => Services.Current.PeopleGenerationData;

    [Theory]
    [InlineData(1, Country.Afghanistan)]
    [InlineData(165, Country.Senegal)] // Scotland has a flag, but no people of its own
    [InlineData(210, Country.Zimbabwe)]
    public void Each_nationality_number_always_stands_for_the_same_country(int id, Country country)
    {
        // Looks the country up in both directions, so the number and the country have to lead to
        // each other.
        Assert.Equal(country, Databases.nationalitiesDatabase.GetNationalityByID(id)!.GetName());
        Assert.Equal(id, Databases.nationalitiesDatabase.GetNationalityByCountry(country)!.GetID());
    }

    [Fact]
    public void Every_nationality_belongs_to_only_one_continent()
    {
        var nationalities = Databases.nationalitiesDatabase;
        // The counts are in the order of the enum's values. The last value has no nationalities.
        Assert.Equal([55, 45, 49, 27, 18, 14, 0],
            Enum.GetValues<Nationality.Continent>()
                .Select(continent => nationalities.GetNationalitiesByContinent(continent).Count));
        // Numbers run from 1 to 210. The ones just outside give null instead of an exception.
        Assert.Null(nationalities.GetNationalityByID(0));
        Assert.Null(nationalities.GetNationalityByID(211));
        Assert.Null(nationalities.GetNationalityByCountry(Country.Scotland));
    }

    [Fact]
    public void Every_nationality_has_a_translated_name()
    {
        // This lookup goes by index, which starts at 0, unlike the nationality numbers, which
        // start at 1.
        for (var i = 0; i < NationalitiesDatabase.NumEntries; i++)
            Assert.DoesNotContain("KRD_",
                Localisation.Localise(Databases.nationalitiesDatabase.GetNationalityByIndex(i)!.GetLocalisationID()));
    }

    [Fact]
    public void The_probabilities_of_all_portrait_heads_add_up_to_one_in_every_country()
    {
        Assert.Equal(DemographicsDatabase.NumEntries, Databases.demographicsDatabase.entries.Count);
        // The ids of the heads have a gap between 9 and 47. A head missing from this list would
        // make the sum less than one wherever it has a share.
        byte[] headTypeIds = [1, 2, 3, 4, 5, 6, 7, 8, 9, 47, 48, 49];
        // The shares are fractions, so their sum is compared to four decimal places only.
        foreach (var entry in Databases.demographicsDatabase.entries)
            Assert.Equal(1, headTypeIds.Sum(head => entry.Get(head)), 4);
    }

    [Theory]
    [InlineData(10, Person.Gender.Male, 0, "")]
    [InlineData(10, Person.Gender.Female, 0, "Hair-FemaleHairV1_Colour1")]
    [InlineData(1, Person.Gender.Female, 0, "Heads-FemaleHeadV1_Tone1_Age1")]
    [InlineData(49, Person.Gender.Female, 2, "Heads-FemaleHeadV4_Tone3_Age3")]
    [InlineData(46, Person.Gender.Male, 0, "Glasses-MaleGoldGlassesV1")]
    [InlineData(22, Person.Gender.Female, 0, null)]
    [InlineData(0, Person.Gender.Male, 0, null)]
    public void The_texture_for_a_part_of_a_portrait_depends_on_gender_and_age(byte group, Person.Gender gender,
        int level, string? texture)
    {
        Assert.Equal(265, PortraitsDatabase.NumEntries);
        // A missing entry becomes null through the ?. operator, as expected for groups 22 and 0.
        // Levels start at 0 while the names count from 1, so level 2 gives Tone3_Age3.
        Assert.Equal(texture, Databases.portraitManager.GetPortraitEntry(group, gender, level)?.GetTexture());
    }

    [Fact]
    public void A_thousand_generated_people_are_mostly_different_and_all_have_a_face()
    {
        var people = Enumerable.Range(0, 1000).Select(_ => new EngineerCreationData().RollData()).ToList();

        // Names are drawn at random, so up to 20 repetitions among the thousand are accepted.
        Assert.InRange(people.Select(person => $"{person.FirstName} {person.LastName}").Distinct().Count(), 980, 1000);
        Assert.DoesNotContain(people,
            person => person.FirstName is "" or "NO NAME" || person.LastName is "" or "NO NAME");
        // Arrays are compared by reference, so Distinct would count every portrait as different.
        // Hex strings compare the bytes.
        Assert.InRange(people.Select(person => Convert.ToHexString(person.PortraitData)).Distinct().Count(), 600, 1000);
        Assert.All(people, person => Assert.NotNull(PortraitData.Generate(person.PortraitData).head));
        // The portrait of anyone younger than 33 must use the first age level, 0.
        Assert.DoesNotContain(people,
            person => person.Age < 33 && person.PortraitData[(int)PortraitData.PortraitCodeIndex.Age] != 0);
        Assert.DoesNotContain(LogLines, line => line.Level >= Engine.LogLevel.Warning);
    }

    [Fact]
    public void Every_country_has_enough_names()
    {
        foreach (var country in Enum.GetValues<Country>())
        {
            // The result isn't needed. The call is made so that a warning from it appears in the
            // log, which is checked at the end.
            Databases.nameBuilder.GetNameFile(country);
            var names = CountryNamesObject.Load(NameBuilder.GetPersonNamesFile(country));
            if (names == null) continue; // this country's names are taken from other countries' files
            // Counts different names only, so repeated entries don't help a file to reach the
            // minimum.
            Assert.True(
                names.m_Male.Distinct().Count() >= 60 && names.m_Female.Distinct().Count() >= 60
                && names.m_Surnames.Distinct().Count() >= 100, country.ToString());
        }
        Assert.DoesNotContain(LogLines, line => line.Level >= Engine.LogLevel.Warning);
    }

    [Theory]
    [InlineData("Russia", "Orlov", "Orlova")]
    [InlineData("Poland", "Wolski", "Wolska")]
    [InlineData("Iceland", "Einarsson", "Einarsdóttir")]
    [InlineData("CzechRepublic", "Novotný", "Novotná")]
    [InlineData("Sweden", "Lindgren", "Lindgren")]
    public void Women_get_the_female_form_of_a_surname(string file, string surname, string femaleSurname)
    {
        var names = CountryNamesObject.Load(file)!;
        // The two lists run in parallel: the female form has the same index as the surname. A
        // surname missing from the file gives index -1, and the access throws.
        Assert.Equal(femaleSurname, names.m_FemaleSurnames[names.m_Surnames.IndexOf(surname)]);
    }

    /// <summary>
    /// One forbidden name is enough to reject the person, whether it is the first or the last. The
    /// spellings "adolf" and "BANKS" show that case makes no difference.
    /// </summary>
    [Theory]
    [InlineData("adolf", "Lindgren", false)]
    [InlineData("Robin", "BANKS", false)]
    [InlineData("Robin", "Lindgren", true)]
    public void Some_names_are_never_generated(string first, string last, bool isAllowed) =>
        Assert.Equal(isAllowed,
            Databases.nameBuilder.ValidateName(new EngineerCreationData { FirstName = first, LastName = last }));

    /// <summary>
    /// Both cases use the same first and last name, so only the nationality can change the order.
    /// </summary>
    [Theory]
    [InlineData(Country.China, "Mei Zhihui")]
    [InlineData(Country.Chile, "Zhihui Mei")]
    public void In_some_countries_the_family_name_comes_first(Country country, string name) => Assert.Equal(name,
        new EngineerCreationData
        {
            FirstName = "Zhihui",
            LastName = "Mei",
            Nationality = Databases.nationalitiesDatabase.GetNationalityByCountry(country)!.GetID(),
        }.FullName());

    [Fact]
    public void New_people_come_from_racing_countries_in_fixed_proportions()
    {
        // Independent random draws would rarely give exactly 85, 12 and 3. The types have to be
        // dealt like cards from a deck of 100, so the test needs exactly 100 draws.
        var deck = Enumerable.Range(0, 100).Select(_ => Databases.regenRules.GetRegenType()).CountBy(type => type)
            .ToDictionary();
        Assert.Equal([85, 12, 3],
        [
            deck[RegenRules.RegenType.RacingHeritage], deck[RegenRules.RegenType.Wildcard],
            deck[RegenRules.RegenType.Other]
        ]);
    }
}
