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
        ("Adolf", ""), ("Adolfo", ""), ("Benito", ""), ("Dick", ""), ("Fanny", ""), ("Randy", ""), ("Willy", ""), ("Osama", ""),
        ("Saddam", ""), ("Gaylord", ""), ("Dong", "Wang"), ("Long", "Dong"),
        ("Jack", "Flint"), ("Harry", "Baals"), ("Ben", "Doon"), ("Phil", "Graves"),
        ("Rusty", "Birch"), ("Rose", "Bush"), ("Holly", "Wood"), ("Robin", "Banks"), ("Hazel", "Birch"), ("Iris", "Flint"),
        ("Sandy", "Beech"), ("Cliff", "Hanger"), ("Hugh", "Mann"), ("Paige", "Turner"), ("Justin", "Case"),
        ("Bill", "Board"), ("Stan", "Still"), ("Anita", "Bath"), ("Barb", "Dwyer"), ("Chris", "Cross"), ("Ella", "Vader"),
        ("Mona", "Lisa"), ("Bo", "Ring"), ("Ming", "Ming"), ("Min", "Min"), ("Bin", "Bin"), ("Song", "Song"), ("An", "An"),
    ];

    /// <summary>
    /// Countries whose names come from several files. For each person, one file is drawn for the surname, and one for the first name.
    /// </summary>
    private static readonly Dictionary<Country, Func<string>> Mixed = new()
    {
        [Country.Aruba] = () => Either("Netherlands", "Colombia"),
        [Country.Bahamas] = () => Either("England", "Jamaica"),
        [Country.CentralAfricanRepublic] = () => Either("Kenya", "France"),
        [Country.Cyprus] = () => Either("Turkey", "Greece"),
        [Country.Guinea] = () => Either("France", "Niger"),
        [Country.IvoryCoast] = () => Either("France", "Niger"),
        [Country.Mali] = () => Either("France", "Niger"),
        [Country.Macedonia] = () => Either("Albania", "Turkey"),
        [Country.Malawi] = () => Either("Niger", "Jamaica"),
        [Country.Malta] = () => Either("England", "Italy"),
        [Country.MarshallIslands] = () => Either("England", "Tuvalu"),
        [Country.Mexico] = () => Either("Mexico", "Spain"),
        [Country.Canada] = () => Either("England", "France", 0.7f),
        [Country.HongKong] = () => Either("China", "HongKong", 0.6f),
        [Country.NewZealand] = () => Either("New Zealand", "Australia", 0.25f),
        [Country.Seychelles] = () => Either("France", "England", 0.75f),
        [Country.Singapore] = () => Either("China", "Malaysia", 0.75f),
        [Country.UK] = () => Either("England", "Scotland", 0.75f),
        [Country.Uruguay] = () => Either("Spain", "Uruguay", 0.75f),
        [Country.Venezuela] = () => Either("Spain", "Venezuela", 0.75f),
        [Country.SaintKittsandNevis] = () => RandomUtility.GetRandom01() < 0.25f ? "Ireland" : Either("France", "Jamaica"),
        [Country.Suriname] = () => RandomUtility.GetRandom01() < 0.33f ? "Netherlands" : Either("India", "Kenya"),
    };

    /// <summary>
    /// Files with names that several countries share. Each line has the name of the
    /// file, then the countries. A country that isn't listed has a file of its own.
    /// </summary>
    private const string Shared = """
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

    private static readonly Dictionary<string, string> Files = Shared.Split('\n')
        .Select(line => line.TrimEnd().Split(' '))
        .SelectMany(words => words[1..].Select(country => (country, file: words[0])))
        .ToDictionary(pair => pair.country, pair => pair.file);

    private CountryNamesObject? mNames, mSeperateFisrtNames;

    private static string Either(string first, string second, float chance = 0.5f) =>
        RandomUtility.GetRandom01() < chance ? first : second;

    public void GenerateName(EngineerCreationData? person)
    {
        if (person == null) return;
        GetNameFile(Services.Current.Database.nationalitiesDatabase.GetNationalityByID(person.Nationality)?.GetName() ?? Country.Count);
        if (mNames == null)
        {
            Debug.LogWarning($"There are no names for the nationality {person.Nationality}");
            return;
        }

        do
        {
            if (mSeperateFisrtNames == null) mNames.GenerateName(person);
            else
            {
                person.FirstName = mSeperateFisrtNames.GetFirstName((Person.Gender)person.Gender);
                person.LastName = mNames.GetSurname((Person.Gender)person.Gender);
            }
        }
        while (!ValidateName(person));

        mNames = mSeperateFisrtNames = null;
    }

    public void GetNameFile(Country country)
    {
        mSeperateFisrtNames = null;
        if (Mixed.TryGetValue(country, out var draw))
        {
            mNames = CountryNamesObject.Load(draw());
            mSeperateFisrtNames = CountryNamesObject.Load(draw());
        }
        else mNames = CountryNamesObject.Load(FileOf(country));
    }

    /// <summary>The name of the file with a country's names; the English one for an unknown country.</summary>
    public static string FileOf(Country country) =>
        !Enum.IsDefined(country) || country == Country.Count ? "England" : Files.GetValueOrDefault(country.ToString(), country.ToString());

    public bool ValidateName(EngineerCreationData person)
    {
        foreach (var (first, last) in mBlockedNames)
        {
            if (!person.FirstName.Equals(first, StringComparison.OrdinalIgnoreCase)) continue;
            if (last.Length == 0 || person.LastName.Equals(last, StringComparison.OrdinalIgnoreCase)) return false;
        }
        return true;
    }
}
