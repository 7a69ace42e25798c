using Change = WeatherLapData.WaterLevelChange;

/// <summary>One lap of a forecast: how much water, where that is going, and the tyre for it.</summary>
public class WeatherLapInformationBar : UIElement
{
    public Label lapLabel, waterOnTrackPercentageLabel;
    public Bar waterLevelSlider;
    public Icon waterLevelIncreasing, waterLevelDecreasing;
    public Node currentLapHighlight;
    public UITyreIcon tyre;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(60, 92);
        ui.Put<Graphic>("Current", out var highlight).Fill().As(out currentLapHighlight);
        highlight.CatchesTouches = false;
        highlight.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bone.Alpha(.1f), Theme.Corner);
        ui.Text(out lapLabel, "", Cut.NameS, Ink.Soft, Align.Centre).Along(18, 4);
        ui.Add(out tyre).Middle(26, 26, 0, -6);
        ui.Row(water =>
        {
            water.Icon(out waterLevelIncreasing, "up", 10);
            water.Icon(out waterLevelDecreasing, "down", 10);
            water.Small(out waterOnTrackPercentageLabel, "", Ink.Bone);
        }, 3, Align.Centre).AlongFoot(18, 12);
        ui.Bar(out waterLevelSlider, 4).AlongFoot(4, 6, 8, 8);
        waterLevelIncreasing.Color = Theme.Tyres[(int)Compound.Wet];
        waterLevelDecreasing.Color = Theme.SunCore;
    }

    public void Setup(WeatherLapData lap, bool isCurrentLap, bool isForecast, Compound dryTyre)
    {
        currentLapHighlight.SetActive(isCurrentLap);
        lapLabel.Text = lap.lap.ToString(Localisation.numberFormatter);
        ShowWater(lap.waterLevel);
        waterOnTrackPercentageLabel.SetActive(!isForecast);
        if (isForecast) waterLevelSlider.Color = Theme.Bone;
        waterLevelIncreasing.SetActive(lap.waterLevelChange is Change.Increasing or Change.IncreasingRapidly);
        waterLevelDecreasing.SetActive(lap.waterLevelChange is Change.Decreasing or Change.DecreasingRapidly);
        tyre.SetActive(true);
        tyre.SetTyre(GetReccomendedTyre(lap.waterLevel) switch { 0 => dryTyre, 1 => Compound.Intermediate, _ => Compound.Wet });
    }

    private void ShowWater(float water)
    {
        waterOnTrackPercentageLabel.Text = $"{Math.Clamp((int)MathF.Round(water * 100), 0, 100)}%";
        waterLevelSlider.Value = water;
        waterLevelSlider.Color = WeatherGraph.ColourOf(water);
    }

    /// <summary>Further ahead than the team can see.</summary>
    public void SetEmpty()
    {
        waterLevelSlider.Value = 0;
        foreach (var node in new[] { waterOnTrackPercentageLabel.Node, waterLevelIncreasing.Node, waterLevelDecreasing.Node, tyre.Node }) node.SetActive(false);
    }

    public void UpdateWithCurrentData() => ShowWater(RaceDisplay.Race?.TrackWater ?? 0);

    /// <summary>0 slick, 1 intermediate, 2 wet.</summary>
    public static int GetReccomendedTyre(float water) => (int)WeatherGraph.BestTread(water);
}

/// <summary>The laps from this one on, as far as the team can see.</summary>
public class MiniWeatherForecastWidget : UIElement
{
    private const int Bars = 9;
    private const float forecastAlpha = .5f, finalLapsAlpha = .2f;

    public WeatherLapInformationBar[] informationBar = [];
    private readonly WeatherLapData mLap = new();
    private int mLapNumberOnLastUpdate = -1;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        informationBar = row.Many<WeatherLapInformationBar>(Bars);
        foreach (var bar in informationBar) new Placed(bar.Node).Grow();
    }, 4).Fill();

    protected override void OnActivate() => mLapNumberOnLastUpdate = -1;

    /// <summary>In laps.</summary>
    public static int Range => RaceDisplay.Shown != null || !Game.IsActive() ? 3 : Game.instance.player.team.GetForecastingRangeLaps();

    protected override void OnFrame()
    {
        if (RaceDisplay.Race is not { } race) return;
        if (Math.Max(1, race.Lap) != mLapNumberOnLastUpdate) UpdateUI(race);
        informationBar[0].UpdateWithCurrentData();
    }

    public void UpdateUI(IRaceView race)
    {
        mLapNumberOnLastUpdate = Math.Max(1, race.Lap);
        var dry = race.PlayersCars().FirstOrDefault()?.Orders?.TyreOffer[0] ?? Compound.Soft;
        for (var i = 0; i < informationBar.Length; i++)
        {
            var lap = mLapNumberOnLastUpdate + i;
            informationBar[i].SetActive(lap <= race.LapCount);
            if (lap > race.LapCount) continue;
            mLap.Setup(lap, WaterOn(lap), WaterOn(lap - 1));
            informationBar[i].Setup(mLap, i == 0, i > 0, dry);
            if (i > Range) informationBar[i].SetEmpty();
            informationBar[i].Node.Rect.Fade = i == 0 ? 1 : i > Range ? finalLapsAlpha : forecastAlpha;
        }

        float WaterOn(int lap) => race.GetTrackWaterAt(Math.Clamp((float)lap / race.LapCount, 0, 1));
    }
}
