/*
 * Gives a new person a first and last name drawn from name files that match the nationality.
 * GenerateName looks up the country and calls GetNameFile, which loads one file, or two separately
 * drawn ones for a country in Mixed, into mNames and mSeperateFisrtNames. It then draws names from
 * them until ValidateName accepts the result. The two fields carry state from GetNameFile to the
 * end of GenerateName, so a builder has to finish one person before it starts the next.
 */
using Career;
using Country = Nationality.Country;

/// <summary>Generates names for new people that suit their country.</summary>
public sealed class NameBuilder
{
    /// <summary>
    /// Names that mustn't be generated, because they are jokes when said aloud,
    /// or offensive. An empty last name blocks the first name altogether.
    /// </summary>
    private static readonly (string First, string Last)[] mBlockedNames =
    [
        ("Adolf", ""), ("Adolfo", ""), ("Benito", ""), ("Dick", ""), ("Fanny", ""), ("Randy", ""), ("Willy", ""),
        ("Osama", ""), ("Saddam", ""), ("Gaylord", ""), ("Dong", "Wang"), ("Long", "Dong"), ("Jack", "Flint"),
        ("Harry", "Baals"), ("Ben", "Doon"), ("Phil", "Graves"), ("Rusty", "Birch"), ("Rose", "Bush"),
        ("Holly", "Wood"), ("Robin", "Banks"), ("Hazel", "Birch"), ("Iris", "Flint"), ("Sandy", "Beech"),
        ("Cliff", "Hanger"), ("Hugh", "Mann"), ("Paige", "Turner"), ("Justin", "Case"), ("Bill", "Board"),
        ("Stan", "Still"), ("Anita", "Bath"), ("Barb", "Dwyer"), ("Chris", "Cross"), ("Ella", "Vader"),
        ("Mona", "Lisa"), ("Bo", "Ring"), ("Ming", "Ming"), ("Min", "Min"), ("Bin", "Bin"), ("Song", "Song"),
        ("An", "An"),
    ];

    /// <summary>
    /// Countries whose names come from several files. For each person,
    /// one file is drawn for the surname, and one for the first name.
    /// </summary>
    private static readonly Dictionary<Country, Func<string>> Mixed = new()
    {
        [Country.Aruba] = () => ChooseNameFile("Netherlands", "Colombia"),
        [Country.Bahamas] = () => ChooseNameFile("England", "Jamaica"),
        [Country.CentralAfricanRepublic] = () => ChooseNameFile("Kenya", "France"),
        [Country.Cyprus] = () => ChooseNameFile("Turkey", "Greece"),
        [Country.Guinea] = () => ChooseNameFile("France", "Niger"),
        [Country.IvoryCoast] = () => ChooseNameFile("France", "Niger"),
        [Country.Mali] = () => ChooseNameFile("France", "Niger"),
        [Country.Macedonia] = () => ChooseNameFile("Albania", "Turkey"),
        [Country.Malawi] = () => ChooseNameFile("Niger", "Jamaica"),
        [Country.Malta] = () => ChooseNameFile("England", "Italy"),
        [Country.MarshallIslands] = () => ChooseNameFile("England", "Tuvalu"),
        [Country.Mexico] = () => ChooseNameFile("Mexico", "Spain"),
        [Country.Canada] = () => ChooseNameFile("England", "France", 0.7f),
        [Country.HongKong] = () => ChooseNameFile("China", "HongKong", 0.6f),
        [Country.NewZealand] = () => ChooseNameFile("New Zealand", "Australia", 0.25f),
        [Country.Seychelles] = () => ChooseNameFile("France", "England", 0.75f),
        [Country.Singapore] = () => ChooseNameFile("China", "Malaysia", 0.75f),
        [Country.UK] = () => ChooseNameFile("England", "Scotland", 0.75f),
        [Country.Uruguay] = () => ChooseNameFile("Spain", "Uruguay", 0.75f),
        [Country.Venezuela] = () => ChooseNameFile("Spain", "Venezuela", 0.75f),
        [Country.SaintKittsandNevis] = () =>
            RandomUtility.GetRandom01() < 0.25f ? "Ireland" : ChooseNameFile("France", "Jamaica"),
        [Country.Suriname] = () =>
            RandomUtility.GetRandom01() < 0.33f ? "Netherlands" : ChooseNameFile("India", "Kenya"),
    };

    /// <summary>
    /// The files with people's names that several countries share. Each line begins
    /// with the name of a file; the countries that use this file follow. Any other
    /// country has a file with its own name, unless it is in <see cref="Mixed"/>.
    /// </summary>
    private const string CountriesSharingPersonNames = """
        Angola CapeVerde EquatorialGuinea GuineaBissau Mozambique Namibia SaoTomeandPrincipe
        Bosnia BosniaandHerzegovina
        Denmark FaroeIslands Greenland
        Egypt Algeria Bahrain Chad Comoros Djibouti Eritrea Iraq Jordan Kuwait Lebanon Libya Mauritania Oman Palestine Qatar SaudiArabia Somalia Syria Tunisia UnitedArabEmirates Yemen
        England Belize Dominica Guyana SaintLucia SaintVincentandtheGrenadines Scotland SouthSudan
        France Benin Burkina BurkinaFaso Cameroon Congo FrenchGuiana Gabon Haiti Luxembourg Madagascar Mauritius Monaco NewCaledonia Vanuatu WallisandFutuna
        Germany Liechtenstein
        India Bangladesh Maldives
        Iran Afghanistan
        Italy SanMarino VaticanCity
        Jamaica AntiguaandBarbuda Barbados CaymanIslands Grenada Liberia Montserrat PapuaNewGuinea Samoa TrinidadandTobago
        Kenya CongoDemocraticRepublicof Rwanda Senegal SierraLeone Sudan Swaziland Tanzania Togo Uganda Zambia Zimbabwe
        Lithuainia Lithuania
        Malaysia Brunei
        Myanmar Burma
        Niger Burundi Gambia Ghana Lesotho Nigeria
        Philippines NorthernMariana
        Portugal EastTimor
        Romania Moldova
        Russia Azerbaijan Belarus Kyrgyzstan RussianFederation Uzbekistan
        Serbia Montenegro
        SouthAfrica Botswana
        Spain Andorra Bolivia Chile CostaRica Cuba DominicanRepublic Ecuador ElSalvador Guatemala Honduras Nicaragua Panama Paraguay Peru PuertoRico
        Thailand Laos
        Turkmenistan Tajikistan
        Tuvalu Fiji Micronesia Nauru Palau SolomonIslands Tonga
        USA Guam UnitedStates
        """;

    /// <summary>
    /// Turns each line around, so that a country leads to its file: "Iran Afghanistan" becomes
    /// Afghanistan → Iran. TrimEnd removes a carriage return that would otherwise stick to the last
    /// country of a line. A country may appear after only one file name, because ToDictionary
    /// throws on a duplicate key, and then the class can't be used at all. Countries must be
    /// spelled like the enum members, since they are looked up by ToString.
    /// </summary>
    private static readonly Dictionary<string, string> NameFilesByCountry = CountriesSharingPersonNames.Split('\n')
        .Select(line => line.TrimEnd().Split(' '))
        .SelectMany(fileAndCountries => fileAndCountries[1..].Select(country => (country, file: fileAndCountries[0])))
        .ToDictionary(pair => pair.country, pair => pair.file);

    /// <summary>
    /// Filled by GetNameFile. If mSeperateFisrtNames is null, both names come from mNames;
    /// otherwise mNames supplies only the surname.
    /// </summary>
    private CountryNamesObject? mNames, mSeperateFisrtNames;

    /// <summary>
    /// Each call draws anew. With 0.7 for Canada, the surname and the first name are both English
    /// in 49% of cases (0.7 × 0.7), both French in 9%, and mixed in the other 42%.
    /// </summary>
    private static string ChooseNameFile(string first, string second, float firstFileChance = 0.5f) =>
        RandomUtility.GetRandom01() < firstFileChance ? first : second;

    /// <summary>
    /// Nationality and Gender must be set beforehand, as they decide which names are drawn. A null
    /// person is ignored.
    /// </summary>
    public void GenerateName(EngineerCreationData? person)
    {
        if (person == null) return;
        // A nationality that isn't in the database becomes Country.Count, for which
        // GetPersonNamesFile returns the English file.
        GetNameFile(Services.Current.PeopleGenerationData.nationalitiesDatabase.GetNationalityByID(person.Nationality)
            ?.GetName() ?? Country.Count);
        // Without a names object there is nothing to draw from, so the person keeps the names he
        // had.
        if (mNames == null)
        {
            Debug.LogWarning($"There are no names for the nationality {person.Nationality}");
            return;
        }

        // Both names are drawn again after a refusal, as a block often concerns the pair. The loop
        // only ends if the loaded files can produce a pair that isn't blocked.
        do
        {
            // This also covers a mixed country whose second file gave no object: both names then
            // come from the first.
            if (mSeperateFisrtNames == null)
                mNames.GenerateName(person);
            else
            {
                person.FirstName = mSeperateFisrtNames.GetFirstName((Person.Gender)person.Gender);
                person.LastName = mNames.GetSurname((Person.Gender)person.Gender);
            }
        } while (!ValidateName(person));

        // Releases the loaded names; the next person's are loaded afresh by GetNameFile.
        mNames = mSeperateFisrtNames = null;
    }

    /// <summary>
    /// Only prepares the two fields; GenerateName does the drawing.
    /// </summary>
    public void GetNameFile(Country country)
    {
        // Without this, first names left over from a mixed country would be used for a country
        // with a single file.
        mSeperateFisrtNames = null;
        // Mixed has to be checked first, because GetPersonNamesFile doesn't know about it and
        // would return "Aruba" for Aruba instead of one of its two files.
        if (Mixed.TryGetValue(country, out var chooseFile))
        {
            mNames = CountryNamesObject.Load(chooseFile());
            // The second call is a separate draw, so it may choose the same file as the first or
            // the other one.
            mSeperateFisrtNames = CountryNamesObject.Load(chooseFile());
        }
        else
            mNames = CountryNamesObject.Load(GetPersonNamesFile(country));
    }

    /// <summary>The name of the file with a country's names; the English one for an unknown country.</summary>
    public static string GetPersonNamesFile(Country country) =>
        !Enum.IsDefined(country) || country == Country.Count
            ? "England"
            : NameFilesByCountry.GetValueOrDefault(country.ToString(), country.ToString());

    /// <summary>
    /// Returns false for a blocked name. Whole names are compared, ignoring case: "rose bush" is
    /// refused, but "Rose Birch" passes, because only the surname "Bush" is listed for Rose.
    /// FirstName must not be null.
    /// </summary>
    public bool ValidateName(EngineerCreationData person)
    {
        foreach (var (first, last) in mBlockedNames)
        {
            // The search goes on after a mismatch, since the same first name may be listed again
            // with another surname.
            if (!person.FirstName.Equals(first, StringComparison.OrdinalIgnoreCase)) continue;
            if (last.Length == 0 || person.LastName.Equals(last, StringComparison.OrdinalIgnoreCase)) return false;
        }
        return true;
    }
}
