/// <summary>The countries in which players have to agree before anybody may track what they look at.</summary>
public sealed class GDPR_CountriesAsset
{
    /// <param name="code">As ISO 3166 writes it, in capitals.</param>
    public sealed record CountryData(string region, string code);

    /// <summary>What a location service answers.</summary>
    public sealed record CountryOuter(CountryData? country);

    public CountryData[] countries = [];

    public static GDPR_CountriesAsset instance => Services.Current.ConsentCountries ??= Json.Read<GDPR_CountriesAsset>(Content.Resource<string>("Data/ConsentCountries")!);

    public bool HasCountry(string code) => Array.Exists(countries, country => country.code == code);
}

public sealed partial class Services
{
    internal GDPR_CountriesAsset? ConsentCountries { get; set; }
}
