/// <summary>The countries in which players have to agree before they may be tracked (GDPR).</summary>
public sealed class GDPR_CountriesAsset
{
    /// <param name="code">The ISO 3166 country code, in capitals.</param>
    public sealed record CountryData(string region, string code);

    /// <summary>The response of a location service: the player's country.</summary>
    public sealed record CountryOuter(CountryData? country);

    public CountryData[] countries = [];

    public static GDPR_CountriesAsset instance => Services.Current.ConsentCountries ??=
        Json.Read<GDPR_CountriesAsset>(Content.LoadResource<string>("Data/ConsentCountries")!);

    public bool HasCountry(string code) => Array.Exists(countries, country => country.code == code);
}

public sealed partial class Services
{
    internal GDPR_CountriesAsset? ConsentCountries { get; set; }
}
