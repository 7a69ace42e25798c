/// <summary>The country and continent that a person is from.</summary>
public sealed class Nationality(Nationality.Country inCountry, Nationality.Continent inContinent)
{
    /// <summary>
    /// Both fields can be written, but NationalitiesDBEntry builds a new Nationality each time its
    /// nationality is read, so a change here affects only this object and not the table. Nothing
    /// checks that the continent suits the country.
    /// </summary>
    public Continent continent = inContinent;
    public Country country = inCountry;

    /// <summary>
    /// <c>Count</c> means no continent. <see cref="DemographicsDatabase"/>
    /// uses it in entries that are for a single country.
    /// </summary>
    public enum Continent { Africa, Asia, Europe, NorthAmerica, Oceania, SouthAmerica, Count }

    /// <summary>In the order of <c>content/ui/flags.txt</c>. <c>Count</c> means no country.</summary>
    public enum Country
    {
        /// <summary>
        /// The order fixes the stored IDs: NationalitiesDatabase counts up from Afghanistan and
        /// pairs each country with the next continent letter and text number. Moving or inserting a
        /// name shifts all later pairs. Afghanistan has the value 0 and the ID 1.
        /// </summary>
        Afghanistan, Albania, Algeria, Andorra, Angola, AntiguaandBarbuda, Argentina, Armenia, Aruba, Australia,
        Austria, Azerbaijan, Bahamas, Bahrain, Bangladesh, Barbados, Belarus, Belgium, Belize, Benin, Bhutan,
        /// <summary>
        /// Burkina and BurkinaFaso are two values with an entry each, and a search by continent
        /// returns both.
        /// </summary>
        Bolivia, BosniaandHerzegovina, Botswana, Brazil, Brunei, Bulgaria, Burkina, BurkinaFaso, Burma, Burundi,
        Cambodia, Cameroon, Canada, CapeVerde, CaymanIslands, CentralAfricanRepublic, Chad, Chile, China, Colombia,
        Comoros, Congo, CongoDemocraticRepublicof, CostaRica, Croatia, Cuba, Cyprus, CzechRepublic, Denmark,
        Djibouti, Dominica, DominicanRepublic, EastTimor, Ecuador, Egypt, ElSalvador, EquatorialGuinea, Eritrea,
        Estonia, Ethiopia, FaroeIslands, Fiji, Finland, France, FrenchGuiana, Gabon, Gambia, Georgia, Germany,
        Ghana, Greece, Greenland, Grenada, Guam, Guatemala, Guinea, GuineaBissau, Guyana, Haiti, Honduras,
        HongKong, Hungary, Iceland, India, Indonesia, Iran, Iraq, Ireland, Israel, Italy, IvoryCoast, Jamaica,
        Japan, Jordan, Kazakhstan, Kenya, Kiribati, Kuwait, Kyrgyzstan, Laos, Latvia, Lebanon, Lesotho, Liberia,
        Libya, Liechtenstein, Lithuania, Luxembourg, Macedonia, Madagascar, Malawi, Malaysia, Maldives, Mali,
        Malta, MarshallIslands, Mauritania, Mauritius, Mexico, Micronesia, Moldova, Monaco, Mongolia, Montenegro,
        Montserrat, Morocco, Mozambique, Namibia, Nauru, Nepal, Netherlands, NewCaledonia, NewZealand, Nicaragua,
        Niger, Nigeria, NorthernMariana, NorthKorea, Norway, Oman, Pakistan, Palau, Palestine, Panama,
        /// <summary>
        /// Russia and RussianFederation both have entries, but searches by continent leave out
        /// Russia. USA and UnitedStates work likewise, with USA left out.
        /// </summary>
        PapuaNewGuinea, Paraguay, Peru, Philippines, Poland, Portugal, PuertoRico, Qatar, Romania, Russia,
        RussianFederation, Rwanda, SaintKittsandNevis, SaintLucia, SaintVincentandtheGrenadines, Samoa, SanMarino,
        /// <summary>
        /// The constructor of NationalitiesDatabase steps over Scotland, so looking it up by
        /// country gives null. Up to SaudiArabia (value 163, ID 164) an ID is the value plus one;
        /// from Senegal (value 165, ID 165) the two are equal.
        /// </summary>
        SaoTomeandPrincipe, SaudiArabia, Scotland, Senegal, Serbia, Seychelles, SierraLeone, Singapore, Slovakia,
        Slovenia, SolomonIslands, Somalia, SouthAfrica, SouthKorea, SouthSudan, Spain, SriLanka, Sudan, Suriname,
        Swaziland, Sweden, Switzerland, Syria, Tajikistan, Tanzania, Thailand, Togo, Tonga, TrinidadandTobago,
        Tunisia, Turkey, Turkmenistan, Tuvalu, Uganda, UK, Ukraine, UnitedArabEmirates, UnitedStates, Uruguay, USA,
        Uzbekistan, Vanuatu, VaticanCity, Venezuela, Vietnam, WallisandFutuna, Yemen, Zambia, Zimbabwe, Count,
    }
}
