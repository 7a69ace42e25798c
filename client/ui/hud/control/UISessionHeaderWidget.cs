/// <summary>
/// Shows the lap (or the time, if the session ends by time), how much of the session is over, and the weather.
/// </summary>
public class UISessionHeaderWidget : UIElement
{
    public Label lapLabel;
    public ValueBar timeBar;
    public SmallWeatherForecastWidget weather;
    private int mLapNumber = -1, mTime = -1;
    private Label mLapCaption = null!;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Row(lap =>
        {
            lap.TextLine(out mLapCaption, Texts.Lap);
            lap.Countdown(out lapLabel);
        }, 10).Pad(14, 0, 18, 0).Height(48).On(Surface.Panel).GetNode(out var panel);
        new UIBuilder(panel).Bar(out timeBar, 3).IgnoreLayout().AlongBottom(3, 0, 8, 8);
        row.Add(out weather).Height(48);
    }, 8).Fill();

    protected override void OnActivate()
    {
        mLapNumber = mTime = -1;
        mLapCaption.SetActive(RaceHudUtility.Race?.Time == null);

        // Hide the forecast for electric cars, because they have only one kind
        // of tyres. The weather graph still appears when the track gets wet.
        weather.SetActive(RaceHudUtility.Race is not { HasElectricCars: true });
    }

    protected override void OnFrame() => UpdateHeader();

    public void UpdateHeader()
    {
        if (RaceHudUtility.Race is not { } race) return;
        timeBar.Value = race.RaceProgress;
        if (race.Time is { } elapsedSeconds)
        {
            var seconds = (int)MathF.Round(elapsedSeconds);
            if (seconds != mTime) lapLabel.Text = GameUtility.GetSessionTimeText(mTime = seconds);
            return;
        }
        if (race.LeaderLap == mLapNumber) return;
        mLapNumber = race.LeaderLap;
        lapLabel.Text = $"{Math.Max(1, mLapNumber)} <size=60%>/ {race.LapCount}</size>";
    }
}
