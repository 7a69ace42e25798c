/// <summary>
/// The current weather, the water on the track, and what changes first within the range of the forecast.
/// </summary>
public sealed class WeatherForecastRow(UIBuilder row)
{
    /// <summary>
    /// Field initialisers run from top to bottom, and each adds widgets to the row. The order of
    /// these three fields is therefore the order on the screen.
    /// </summary>
    private readonly (UIWeatherIcon Icon, Label Label) mCurrentWeatherWidgets = LayoutIconAndLabel(row);
    private readonly Label mWaterLabel = LayoutWaterLabel(row);
    private readonly (UIWeatherIcon Icon, Label Label) mNextWeatherWidgets = LayoutIconAndLabel(row);

    private static Label LayoutWaterLabel(UIBuilder row)
    {
        row.TextLine(out var label);
        return label;
    }

    private static (UIWeatherIcon, Label) LayoutIconAndLabel(UIBuilder row)
    {
        row.Add(out UIWeatherIcon icon).Size(22, 22);
        row.TextLine(out var label, "", TextColour.Bone);
        return (icon, label);
    }

    public void Setup()
    {
        var session = Game.instance.sessionManager;
        var weather = session.eventDetails.weather;
        // At least 1, because lap numbers are divided by this.
        var laps = Math.Max(1, session.lapCount);
        var visibleLapCount = Math.Min(laps, MiniWeatherForecastWidget.Range);
        var isRainingNow = IsRaining(0);
        Show(mCurrentWeatherWidgets, 0, isRainingNow ? Texts.RainNow : Texts.DryNow);
        var water = (int)MathF.Round(100 * weather.GetInitialWetness());
        mWaterLabel.SetActive(water > 0);
        mWaterLabel.SetLocalisedText(Texts.WaterOf, new StringVariableParser { stringValue1 = $"{water}%" });
        // Finds the first lap whose rain differs from now. The search starts at 1, so a result of
        // 0 can only mean that nothing changes.
        var change = Enumerable.Range(1, visibleLapCount).FirstOrDefault(lap => IsRaining(lap) != isRainingNow);
        // Even if the rain stays as it is, the track gets wetter or drier.
        var waterChange = weather.GetNormalizedTrackWaterAtNormalizedTime((float)visibleLapCount / laps)
            - weather.GetInitialWetness();
        // The first match wins: a change of rain, then a clear trend of the water, then a dry race
        // if the forecast reaches the end, and otherwise steady weather. A change after 4 laps is
        // announced for lap 5, hence the + 1.
        if (change > 0)
            Show(mNextWeatherWidgets, change, isRainingNow ? Texts.DryFromLap : Texts.RainFromLap, change + 1);
        else if (Math.Abs(waterChange) > visibleLapCount * WeatherLapData.minimumChangeValue)
            Show(mNextWeatherWidgets, 0, waterChange > 0 ? Texts.WaterIncreasing : Texts.WaterDecreasing);
        else if (visibleLapCount == laps && !isRainingNow)
            Show(mNextWeatherWidgets, 0, Texts.DryRace);
        else
            Show(mNextWeatherWidgets, 0, Texts.WeatherHolds, visibleLapCount);

        RainType GetRain(int lap) => weather.GetRainAtNormalizedTime((float)lap / laps);
        bool IsRaining(int lap) => GetRain(lap) != RainType.None;

        void Show((UIWeatherIcon Icon, Label Label) part, int lap, string text, int number = 0)
        {
            // Texts without a change pass lap 0, so their icon repeats the current weather.
            part.Icon.SetIcon(GetRain(lap), weather.GetCloudAtNormalizedTime((float)lap / laps));
            part.Label.SetLocalisedText(text, number);
        }
    }
}
