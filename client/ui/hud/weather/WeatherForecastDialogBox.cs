/// <summary>The dialog with the weather graph of the whole race, and the tyres that suit it.</summary>
public class WeatherForecastDialogBox : UIDialogBox
{
    public NewWeatherForecastWidget weatherForecast;
    public Button closeButton;

    /// <summary>The icon of the best tyres for the next laps.</summary>
    public UITyreIcon tyre;
    public Label tread, waterOnTrack;
    private Label _waterLabel = null!, _waterLevelTrendLabel = null!;
    private Icon _waterLevelChangeIcon = null!;
    /// <summary>
    /// Counts down in OnFrame. Refresh sets it back to 1, so the refresh in Show also restarts the
    /// interval.
    /// </summary>
    private float _secondsUntilRefresh;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(640, 0, dialog =>
    {
        hideScreenCanvases = false;
        disableSessionCamera = false;
        dialog.Title(Texts.WaterOnTrack);
        dialog.Close(out closeButton);
        dialog.Content.Row(now =>
        {
            now.Add(out tyre).Size(48, 48);
            tyre.useLargeIcons = true;
            now.Column(texts =>
            {
                texts.Heading(out tread);
                texts.Small(out waterOnTrack);
            }, -2).Pad(8, 0, 0, 0).Grow();
            now.Icon(out _waterLevelChangeIcon, "neutral", 16);
            now.TextLine(out _waterLevelTrendLabel);
            now.Heading(out _waterLabel);
        }, 8).Pad(16, 0, 20, 0).Height(76).On(Surface.Row);
        dialog.Content.Add(out weatherForecast);
        weatherForecast.IsAlwaysOpen = true;
        weatherForecast.needleOffset = 200;
        dialog.Content.Add<MiniWeatherForecastWidget>().Height(92);
        // The array takes the button itself, so this has to come after Close has assigned
        // closeButton.
        backButtons = [closeButton];
    });

    /// <summary>
    /// Without a race the dialog stays closed. The graph and the texts are filled before Open, so
    /// the dialog doesn't appear with old values.
    /// </summary>
    public void Show()
    {
        if (RaceHudUtility.Race is not { } race) return;
        weatherForecast.Setup();
        Refresh(race);
        Open();
    }

    private void Refresh(IReadOnlyRace race)
    {
        _secondsUntilRefresh = 1;
        var change = WeatherLapData.GetCurrentWaterLevelChange(race);
        WeatherLapData.Show(_waterLevelChangeIcon, change);
        _waterLevelTrendLabel.SetLocalisedText(WeatherLapData.GetTextKey(change));
        _waterLabel.Text = WeatherGraph.FormatWater(race.TrackWater);
        // The tread is judged over several laps ahead, not just by the water now: the race's water
        // lookup is passed in as a function of race progress. The result is then matched to a
        // compound that is available in this race.
        var best = WrongTreadTimeLosses.GetBestTreadForLaps(WeatherGraph.LapsAheadForTyreAdvice, race.RaceProgress,
            race.LapCount, race.GetTrackWaterAtRaceProgress);
        var set = WeatherGraph.GetCompoundFor(best, WeatherGraph.GetAvailableCompounds(race));
        tyre.SetTyre(set);
        // Slick compounds share one text for dry tyres, while the others are shown by their own
        // name.
        tread.SetLocalisedText(TyreSet.GetTread(set) == Tread.Slick ? Texts.Dry : TyreSet.GetNameKey(set));
        waterOnTrack.SetLocalisedText(Texts.WaterOf,
            new StringVariableParser
                { stringValue1 = TyrePerformanceUtility.FormatRecommendedTrackWater(TyreSet.GetTread(set)) });
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        weatherForecast.UpdateWeather();
        // The countdown runs before the race is checked, so it keeps falling while there is no
        // race, and the first frame with a race refreshes at once.
        if ((_secondsUntilRefresh -= Clock.Delta) <= 0 && RaceHudUtility.Race is { } race) Refresh(race);
    }
}
