using SkiaSharp;

/// <summary>
/// The weather of the last laps and the next ones. Below it is the range of water levels for each kind of tyre.
/// </summary>
public class WeatherForecastWidget : UIElement
{
    private const int PastLapCount = 6, BarCount = 11;

    public WeatherLapInformationBar[] informationBar;

    /// <summary>The line between the current lap and the forecast.</summary>
    public Node forecastingLine;
    public Graphic bestWaterRangePerTyre;
    private readonly WeatherLapData mLapData = new();
    private int mLapNumberOnLastUpdate = -1;

    protected override void Layout(UIBuilder ui)
    {
        ui.Row(row =>
        {
            row.Put<Graphic>("Now", out var line).Size(2, 80).GetNode(out forecastingLine);
            line.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Amber);
            informationBar = row.AddMany<WeatherLapInformationBar>(BarCount);
            foreach (var lapBar in informationBar) new PlacedElement(lapBar.Node).Grow();
        }, 4).Fill(0, 0, 0, 20);
        ui.Put("Bands", out bestWaterRangePerTyre).AlongBottom(12);
        bestWaterRangePerTyre.Painter = PaintBestWaterRangePerTyre;
    }

    /// <summary>
    /// Draws a scale for the water on the track, from dry at the left to very wet at the right. A coloured
    /// band for each kind of tyre covers the part of the scale for which these tyres are best.
    /// </summary>
    private static void PaintBestWaterRangePerTyre(SKCanvas canvas, SKRect rect)
    {
        canvas.Fill(rect, Theme.DarkestNavy, 3);
        foreach (var tread in new[] { Tread.Slick, Tread.LightTread, Tread.HeavyTread })
        {
            var (from, to) = TyrePerformanceUtility.GetRecommendedTrackWater(tread);
            canvas.Fill(
                ShapeUtility.At(rect.Left + rect.Width * from / 101, rect.Top, rect.Width * (to + 1 - from) / 101,
                    rect.Height), WeatherGraph.GetBestTreadColour(from / 100f).Alpha(.7f), 3);
        }
    }

    protected override void OnActivate() => mLapNumberOnLastUpdate = -1;

    protected override void OnFrame()
    {
        if (RaceHudUtility.Race is { } race && Math.Max(1, race.LeaderLap) != mLapNumberOnLastUpdate) UpdateUI(race);
    }

    public void UpdateUI(IReadOnlyRace race)
    {
        mLapNumberOnLastUpdate = Math.Max(1, race.LeaderLap);
        var first = Math.Max(1, mLapNumberOnLastUpdate - PastLapCount);
        var last = Math.Min(mLapNumberOnLastUpdate + MiniWeatherForecastWidget.Range, race.LapCount);
        var offer = WeatherGraph.GetAvailableCompounds(race);
        for (var i = 0; i < informationBar.Length; i++)
        {
            var lap = first + i;
            informationBar[i].SetActive(lap <= last);
            if (lap > last) continue;
            mLapData.Setup(lap, race.GetTrackWaterAtRaceProgress((float)lap / race.LapCount),
                race.GetTrackWaterAtRaceProgress((float)(lap - 1) / race.LapCount));
            informationBar[i].Setup(mLapData, lap == mLapNumberOnLastUpdate, lap > mLapNumberOnLastUpdate, offer);
        }
        // Puts the line between the bars of this lap and the next.
        forecastingLine.MoveToFront();
        foreach (var bar in informationBar.Skip(mLapNumberOnLastUpdate - first + 1)) bar.Node.MoveToFront();
    }
}
