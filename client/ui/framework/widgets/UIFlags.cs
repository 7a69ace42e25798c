/// <summary>A country's flag.</summary>
public class Flag : UIElement
{
    public CountryFlagGraphic flagGraphic;

    protected override void Layout(UIBuilder ui) => flagGraphic = ui.Node.Add<CountryFlagGraphic>();

    /// <summary>Shows the flag of a country by its number, as stored with cards and circuits.</summary>
    public void SetNationality(int country) => SetNationality(CountryList.GetName(country));

    /// <summary>
    /// Shows the flag of a country by its enum value. <c>Count</c>, which means no country, changes nothing.
    /// </summary>
    public void SetNationality(Enum country) => SetNationality(country.ToString());

    public void SetNationality(string country)
    {
        if (country is "Count" or "") return;
        if (!CountryFlagArt.HasFlag(country)) Debug.LogWarning($"Flags-{country} Flag could not be found: {country}");
        flagGraphic.Country = country;
    }
}

/// <summary>The flag of a country in which there are races. For any other country, the previous flag stays.</summary>
public class FlagSession : UIElement
{
    public enum TrackFlags
    {
        Belgium, China, Canada, UK, Portugal, Italy, SouthAfrica, Germany, USA, Qatar, Brazil, Russia, Singapore,
        Australia, Japan, UnitedArabEmirates, Monaco, Netherlands, Bahrain, Count,
    }

    public CountryFlagGraphic flagIcon;

    protected override void Layout(UIBuilder ui) => ui.Put("Flag", out flagIcon).Fill();

    public void Setup(Enum country) => Setup(country.ToString());

    public void Setup(string country)
    {
        country = country switch { "UnitedStates" => "USA", "RussianFederation" => "Russia", _ => country };
        if (country != "Count" && Enum.TryParse<TrackFlags>(country, out _)) flagIcon.Country = country;
    }
}
