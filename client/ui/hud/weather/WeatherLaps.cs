/// <summary>
/// One lap of the weather forecast: the water level, whether it rises or falls, and the tyres for it.
/// </summary>
public class WeatherLapInformationBar : UIElement
{
    public Label lapLabel, waterOnTrackPercentageLabel;
    public ValueBar waterLevelSlider;
    public Icon waterLevelChange;
    public Node currentLapHighlight;
    public UITyreIcon[] tyreImages;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(60, 92);
        ui.Put<Graphic>("Current", out var highlight).Fill().GetNode(out currentLapHighlight);
        highlight.CatchesTouches = false;
        highlight.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bone.Alpha(.1f), Theme.CornerRadius);
        ui.Text(out lapLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.Centre).AlongTop(18, 4);
        ui.Row(row =>
        {
            // Setup fills these three icons with the compounds that suit the lap's water level.
            tyreImages = row.AddMany<UITyreIcon>(3);
            foreach (var tyre in tyreImages) new PlacedElement(tyre.Node).Size(18, 18);
        }, 1, Align.Centre).AlongTop(26, 27);
        ui.Row(water =>
        {
            water.Icon(out waterLevelChange, "neutral", 12);
            water.Small(out waterOnTrackPercentageLabel, "", TextColour.Bone);
        }, 3, Align.Centre).AlongBottom(18, 12);
        ui.Bar(out waterLevelSlider, 4).AlongBottom(4, 6, 8, 8);
    }

    /// <summary>
    /// Fills the bar from the lap's values and keeps no reference to the lap, because the caller
    /// reuses the same object for the next bar.
    /// </summary>
    public void Setup(WeatherLapData lap, bool isCurrentLap, bool isForecast, IReadOnlyList<Compound>? offer)
    {
        currentLapHighlight.SetActive(isCurrentLap);
        lapLabel.Text = lap.lap.ToString(Localisation.numberFormatter);
        ShowWaterLevel(lap.waterLevel);
        waterOnTrackPercentageLabel.SetActive(!isForecast);
        // Has to follow ShowWaterLevel, which sets the colour of the best tread. A forecast bar
        // replaces it with a neutral one.
        if (isForecast) waterLevelSlider.Color = Theme.Bone;
        waterLevelChange.SetActive(isCurrentLap || isForecast);
        WeatherLapData.Show(waterLevelChange, lap.waterLevelChange);
        UIBuilder.Fill(tyreImages, WeatherGraph.GetCompoundsFor(WeatherGraph.GetBestTread(lap.waterLevel), offer),
            static (tyre, set) => tyre.SetTyre(set));
    }

    private void ShowWaterLevel(float water)
    {
        waterOnTrackPercentageLabel.Text = WeatherGraph.FormatWater(water);
        waterLevelSlider.Value = water;
        waterLevelSlider.Color = WeatherGraph.GetBestTreadColour(water);
    }

    /// <summary>
    /// Hides the water level and the tyres of a lap that is further ahead than the team's forecast reaches.
    /// </summary>
    public void SetEmpty()
    {
        // The lap number stays visible. Setup shows the arrow and fills the tyres again, so this
        // has to be called after it.
        waterLevelSlider.Value = 0;
        foreach (var node in new[] { waterOnTrackPercentageLabel.Node, waterLevelChange.Node }) node.SetActive(false);
        foreach (var tyre in tyreImages) tyre.SetActive(false);
    }

    /// <summary>
    /// Updates only the water level and the arrow. The tyres and the lap number stay as the last
    /// Setup left them.
    /// </summary>
    public void UpdateWithCurrentData()
    {
        if (RaceHudUtility.Race is not { } race) return;
        ShowWaterLevel(race.TrackWater);
        WeatherLapData.Show(waterLevelChange, WeatherLapData.GetCurrentWaterLevelChange(race));
    }
}

/// <summary>A short weather forecast for the next laps, as far ahead as the team's forecast reaches.</summary>
public class MiniWeatherForecastWidget : UIElement
{
    private const int BarCount = 9;
    /// <summary>
    /// The first opacity is for laps within the forecast range, the second for laps beyond it.
    /// </summary>
    private const float forecastAlpha = .5f, finalLapsAlpha = .2f;

    public WeatherLapInformationBar[] informationBar = [];
    /// <summary>
    /// One object serves all bars in turn, as each bar copies what it needs during Setup.
    /// </summary>
    private readonly WeatherLapData mLap = new();
    /// <summary>
    /// The lap number is at least 1 when compared, so -1 never matches and forces a rebuild in the
    /// next frame with a race.
    /// </summary>
    private int mLapNumberOnLastUpdate = -1;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        informationBar = row.AddMany<WeatherLapInformationBar>(BarCount);
        foreach (var lapWeather in informationBar) new PlacedElement(lapWeather.Node).Grow();
    }, 4).Fill();

    protected override void OnActivate() => mLapNumberOnLastUpdate = -1;

    /// <summary>How many laps ahead the team's forecast reaches.</summary>
    public static int Range =>
        RaceHudUtility.IsSampleRace ? 3 : Game.instance.player.team.GetForecastingRangeLaps();

    protected override void OnFrame()
    {
        if (RaceHudUtility.Race is not { } race) return;
        // The bars are rebuilt only when the leader's lap changes. Lap 0, before the first lap,
        // counts as lap 1.
        if (Math.Max(1, race.LeaderLap) != mLapNumberOnLastUpdate) UpdateUI(race);
        // Runs after a rebuild too, so the first bar shows the live water level instead of the
        // value for the end of its lap.
        informationBar[0].UpdateWithCurrentData();
    }

    public void UpdateUI(IReadOnlyRace race)
    {
        mLapNumberOnLastUpdate = Math.Max(1, race.LeaderLap);
        var offer = WeatherGraph.GetAvailableCompounds(race);
        for (var i = 0; i < informationBar.Length; i++)
        {
            var lap = mLapNumberOnLastUpdate + i;
            // Bars past the end of the race are hidden. With 50 laps and the leader on lap 45, the
            // first six bars show laps 45 to 50 and the last three disappear.
            informationBar[i].SetActive(lap <= race.LapCount);
            if (lap > race.LapCount) continue;
            mLap.Setup(lap, GetWaterOnLap(lap), GetWaterOnLap(lap - 1));
            informationBar[i].Setup(mLap, i == 0, i > 0, offer);
            // With a range of 3, bars 0 to 3 keep their values and bars 4 to 8 are emptied.
            if (i > Range) informationBar[i].SetEmpty();
            informationBar[i].Node.Rect.Opacity = i == 0 ? 1 : i > Range ? finalLapsAlpha : forecastAlpha;
        }

        // Turns a lap into a share of the race. The cast prevents integer division: lap 12 of 48
        // gives .25, not 0. For lap 1 the previous lap is 0, which is the start of the race.
        float GetWaterOnLap(int lap) => race.GetTrackWaterAtRaceProgress(Math.Clamp((float)lap / race.LapCount, 0, 1));
    }
}
