/*
 * Supplies a nationality object with no data behind it. Each instance property returns a constant,
 * so instances differ only by reference, and that is what == and != test. CompareTo and
 * GetHashCode give the same answer for every instance. GetContinentStringID stands apart: it is a
 * static mapping from a Continent value to a string ID and needs no instance.
 */
namespace VLTShared;

/// <summary>
/// A placeholder for nationalities, which the simulation doesn't need: all drivers have the same one.
/// </summary>
public class Nationality : IComparable<Nationality>
{
    /// <summary>
    /// The values are numbered alphabetically from 0, which is not the order of the string IDs, so
    /// GetContinentStringID needs a case for each of them.
    /// </summary>
    public enum Continent
    {
        Africa,
        Asia,
        Europe,
        NorthAmerica,
        Oceania,
        SouthAmerica,
    }

    /// <summary>
    /// Each value gets its number from its place in the list, starting with Afghanistan as 0.
    /// Inserting a name shifts the numbers of all names after it, which matters wherever a country
    /// is kept or sent as a number.
    /// </summary>
    public enum Country
    {
        Afghanistan, Albania, Algeria, Andorra, Angola, AntiguaandBarbuda, Argentina, Armenia, Aruba, Australia,
        Austria, Azerbaijan, Bahamas, Bahrain, Bangladesh, Barbados, Belarus, Belgium, Belize, Benin, Bhutan,
        Bolivia, BosniaandHerzegovina, Botswana, Brazil, Brunei, Bulgaria, Burkina, Burma, Burundi, Cambodia,
        Cameroon, Canada, CapeVerde, CaymanIslands, CentralAfricanRepublic, Chad, Chile, China, Colombia, Comoros,
        Congo, CongoDemocraticRepublicof, CostaRica, Croatia, Cuba, Cyprus, CzechRepublic, Denmark, Djibouti,
        Dominica, DominicanRepublic, EastTimor, Ecuador, Egypt, ElSalvador, EquatorialGuinea, Eritrea, Estonia,
        Ethiopia, FaroeIslands, Fiji, Finland, France, FrenchGuiana, Gabon, Gambia, Georgia, Germany, Ghana, Greece,
        Grenada, Guam, Guatemala, Guinea, GuineaBissau, Guyana, Haiti, Honduras, HongKong, Hungary, Iceland, India,
        Indonesia, Iran, Iraq, Ireland, Israel, Italy, IvoryCoast, Jamaica, Japan, Jordan, Kazakhstan, Kenya,
        Kiribati, Kuwait, Kyrgyzstan, Laos, Latvia, Lebanon, Lesotho, Liberia, Libya, Liechtenstein, Lithuania,
        Luxembourg, Macedonia, Madagascar, Malawi, Malaysia, Maldives, Mali, Malta, MarshallIslands, Mauritania,
        Mauritius, Mexico, Micronesia, Moldova, Monaco, Mongolia, Montenegro, Montserrat, Morocco, Mozambique,
        Namibia, Nauru, Nepal, Netherlands, NewCaledonia, NewZealand, Nicaragua, Niger, Nigeria, NorthernMariana,
        NorthKorea, Norway, Oman, Pakistan, Palau, Panama, PapuaNewGuinea, Paraguay, Peru, Philippines, Poland,
        Portugal, PuertoRico, Qatar, Romania, RussianFederation, Rwanda, SaintKittsandNevis, SaintLucia,
        SaintVincentandtheGrenadines, Samoa, SanMarino, SaoTomeandPrincipe, SaudiArabia, Senegal, Serbia,
        Seychelles, SierraLeone, Singapore, Slovakia, Slovenia, SolomonIslands, Somalia, SouthAfrica, SouthKorea,
        SouthSudan, Spain, SriLanka, Sudan, Suriname, Swaziland, Sweden, Switzerland, Syria, Tajikistan, Tanzania,
        Thailand, Togo, Tonga, TrinidadandTobago, Tunisia, Turkey, Turkmenistan, Tuvalu, Uganda, UK, Ukraine,
        UnitedArabEmirates, UnitedStates, Uruguay, Uzbekistan, Vanuatu, VaticanCity, Venezuela, Vietnam,
        WallisandFutuna, Yemen, Zambia, Zimbabwe,
    }

    public Continent continent => Continent.Europe;

    public Country country => Country.Portugal;

    public int id => 0;

    public string localisedCountry => "";

    public override bool Equals(object? other) => false;

    /// <summary>
    /// Built on the constant id, so every instance has the hash code 0.
    /// </summary>
    public override int GetHashCode() => id;

    /// <summary>
    /// Null sorts before any instance, as is usual for IComparable. Two instances always tie, so a
    /// stable sort keeps their order.
    /// </summary>
    public virtual int CompareTo(Nationality? other) => other is null ? 1 : 0;

    /// <summary>
    /// Compares references without calling Equals, so two nulls are equal and an instance is equal
    /// to itself.
    /// </summary>
    public static bool operator ==(Nationality? a, Nationality? b) => ReferenceEquals(a, b);

    public static bool operator !=(Nationality? a, Nationality? b) => !ReferenceEquals(a, b);

    /// <summary>
    /// The ID can't be calculated from the enum number: Africa is 0 and ends in 874, while Europe
    /// is 2 and ends in 871. A number outside the enum, such as 6, gives "Error" instead of an
    /// exception.
    /// </summary>
    public static string GetContinentStringID(Continent inContinent) => inContinent switch
    {
        Continent.Africa => "CVN_10000874",
        Continent.Asia => "CVN_10000875",
        Continent.Europe => "CVN_10000871",
        Continent.NorthAmerica => "CVN_10000872",
        Continent.Oceania => "CVN_10000876",
        Continent.SouthAmerica => "CVN_10000873",
        _ => "Error",
    };
}
