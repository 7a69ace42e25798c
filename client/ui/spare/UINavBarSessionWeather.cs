/// <summary>The weather of a race, as an icon and a word.</summary>
public sealed class UINavBarSessionWeather : UIElement
{
    public UIWeatherIcon weatherIcon;
    public Label weatherTypeLabel;
    public Slider waterSlider;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(row =>
        {
            row.Add(out weatherIcon).Size(22, 22);
            row.Name(out weatherTypeLabel).Grow();
        }).Fill(12, 0, 12);
        // Laid out hidden, though OnFrame keeps its value up to date.
        ui.Slider(out waterSlider).AlongBottom(4).Hidden();
    }

    protected override void OnFrame()
    {
        // Without a race the last icon and text stay.
        if (RaceHudUtility.Race is not { } race) return;
        var cloud = race.GetCloudAtRaceProgress(race.RaceProgress);
        // Rain and cloud are both read at the same race progress, so the icon and the word
        // describe the same moment.
        weatherIcon.SetIcon(race.GetRainAtRaceProgress(race.RaceProgress), cloud);
        // The word is the cloud value's own string, not a localised text.
        weatherTypeLabel.Text = $"{cloud}";
        GameUtility.SetSliderAmountIfDifferent(waterSlider, race.TrackWater);
    }
}
