/// <summary>A country's flag.</summary>
public class Flag : UIElement
{
    public FlagSign sign;

    protected override void Layout(Ui ui) => sign = ui.Node.Add<FlagSign>();

    /// <summary>By the number with which cards and circuits name their country.</summary>
    public void SetNationality(int country) => SetNationality(Countries.ByIndex(country));

    /// <summary>By a value of the table of countries; "no country" changes nothing.</summary>
    public void SetNationality(Enum country) => SetNationality(country.ToString());

    public void SetNationality(string country)
    {
        if (country is "Count" or "") return;
        if (!FlagArt.Has(country)) Debug.LogWarning($"Flags-{country} Flag could not be found: {country}");
        sign.Country = country;
    }
}

/// <summary>The flag of a country in which there are races; any other leaves the last one.</summary>
public class FlagSession : UIElement
{
    public enum TrackFlags
    {
        Belgium, China, Canada, UK, Portugal, Italy, SouthAfrica, Germany, USA, Qatar, Brazil, Russia, Singapore, Australia,
        Japan, UnitedArabEmirates, Monaco, Netherlands, Bahrain, Count,
    }

    public FlagSign flagIcon;

    protected override void Layout(Ui ui) => ui.Put("Flag", out flagIcon).Fill();

    public void Setup(Enum country) => Setup(country.ToString());

    public void Setup(string country)
    {
        country = country switch { "UnitedStates" => "USA", "RussianFederation" => "Russia", _ => country };
        if (country != "Count" && Enum.TryParse<TrackFlags>(country, out _)) flagIcon.Country = country;
    }
}
