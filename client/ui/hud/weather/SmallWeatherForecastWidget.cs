using Change = WeatherLapData.WaterLevelChange;

/// <summary>What falls now, how much of it lies on the track, where that is going, and what comes next. A press shows more.</summary>
public class SmallWeatherForecastWidget : UIElement
{
    /// <summary>In seconds of the game's time.</summary>
    private const float weatherIconUpdateFrequency = 1;

    public UIWeatherIcon weatherIcon;
    public Label waterLevelPercentageLabel, waterChangingLabel, outlookLabel;
    public Icon outlookIcon, waterLevelIncreasing, waterLevelDecreasing;
    public Button viewForecastButton;
    private readonly WeatherLapData mNextWeatherLapData = new();
    private float mWeatherIconUpdateTimer;
    private int mLastWaterPercentage = -1;

    protected override void Layout(Ui ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        (row.Spacing, row.Across, row.PaddingLeft, row.PaddingRight, row.FitWidth) = (8, Align.Centre, 14, 14, true);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Panel;
        viewForecastButton = ui.Node.Add<Button>();
        ui.Add(out weatherIcon).Size(20, 20);
        ui.Text(out waterLevelPercentageLabel, "", Cut.NameS);
        ui.Icon(out waterLevelIncreasing, "up", 12).Hidden();
        ui.Icon(out waterLevelDecreasing, "down", 12).Hidden();
        ui.Small(out waterChangingLabel).Hidden();
        ui.Line();
        ui.Icon(out outlookIcon, "sun", 20);
        ui.Text(out outlookLabel, "", Cut.NameS);
    }

    protected override void OnCreate()
    {
        waterLevelIncreasing.Color = Theme.Tyres[(int)TyreSet.Compound.Wet];
        waterLevelDecreasing.Color = Theme.SunCore;
        viewForecastButton.Clicked.Add(() => UIManager.instance.dialogBoxManager.GetDialog<WeatherForecastDialogBox>()?.Show());
    }

    protected override void OnActivate() => (mWeatherIconUpdateTimer, mLastWaterPercentage) = (0, -1);

    protected override void OnFrame()
    {
        if (RaceDisplay.Race is not { } race || (mWeatherIconUpdateTimer -= Clock.Delta) > 0) return;
        mWeatherIconUpdateTimer = weatherIconUpdateFrequency;
        weatherIcon.SetIcon(race.GetRainAt(race.Progress), race.GetCloudAt(race.Progress));
        var percentage = (int)MathF.Round(Math.Clamp(race.TrackWater, 0, 1) * 100);
        if (percentage != mLastWaterPercentage)
        {
            mLastWaterPercentage = percentage;
            waterLevelPercentageLabel.Text = $"{percentage}%";
            waterLevelPercentageLabel.Color = WeatherGraph.ColourOf(race.TrackWater);
        }
        UpdateForecastUI(race);
    }

    private void UpdateForecastUI(IRaceView race)
    {
        mNextWeatherLapData.Setup(race.Lap, race.TrackWater, race.GetTrackWaterAt(Math.Max(0, race.Progress - .05f)));
        var change = mNextWeatherLapData.waterLevelChange;
        waterLevelIncreasing.SetActive(change is Change.Increasing or Change.IncreasingRapidly);
        waterLevelDecreasing.SetActive(change is Change.Decreasing or Change.DecreasingRapidly);
        waterChangingLabel.SetActive(change is Change.IncreasingRapidly or Change.DecreasingRapidly);
        if (waterChangingLabel.Node.ActiveSelf) waterChangingLabel.Say(WeatherLapData.NameOf(change));

        // The next lap on which it begins or stops to rain, as far as the team can see.
        var raining = IsRaining(race, race.Progress);
        var lap = Math.Max(1, race.Lap);
        var end = Math.Min(race.LapCount, lap + MiniWeatherForecastWidget.Range);
        while (lap < end && IsRaining(race, (float)lap / race.LapCount) == raining) lap++;
        var changes = lap < end;
        outlookIcon.Name = raining == changes ? "sun" : "rain";
        outlookIcon.Color = outlookIcon.Name == "rain" ? Theme.Tyres[(int)TyreSet.Compound.Wet] : Theme.SunCore;
        if (!changes && end < race.LapCount) outlookLabel.Say(Texts.WeatherHolds, MiniWeatherForecastWidget.Range);
        else if (!changes) outlookLabel.Say(raining ? Texts.RainToFinish : Texts.DryRace);
        else outlookLabel.Say(raining ? Texts.DryFromLap : Texts.RainFromLap, lap + 1);
    }

    private static bool IsRaining(IRaceView race, float at) => race.GetRainAt(Math.Min(1, at)) != SessionWeatherDetails.RainType.None;
}
