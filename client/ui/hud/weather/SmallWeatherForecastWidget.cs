/// <summary>
/// The weather icon, the water level, whether it is rising or falling, and
/// whether the track will be dry in a few laps. A press opens the forecast.
/// </summary>
public class SmallWeatherForecastWidget : UIElement
{
    /// <summary>The time between two updates of the weather icon, in seconds of game time.</summary>
    private const float weatherIconUpdateFrequency = 1;
    /// <summary>
    /// Added to the leader's lap, plus one, to find the point in the race whose water level decides
    /// the forecast icon.
    /// </summary>
    private const int forecastLapCount = 2;

    /// <summary>
    /// Up to this water level, the track counts as damp, not wet. 0 is a dry track, 1 the highest water level.
    /// </summary>
    private const float DampWaterLevel = .05f;

    public UIWeatherIcon weatherIcon;
    public Label waterLevelPercentageLabel, waterChangingLabel;
    public Icon forecastIcon, waterLevelChange;
    public ValueBar waterLevelSlider;
    public Button viewForecastButton;
    /// <summary>
    /// Counts down in game time; the readouts are refreshed once it reaches zero or less.
    /// </summary>
    private float mWeatherIconUpdateTimer;
    /// <summary>
    /// The last forecast, or null if there has been none since the widget was activated.
    /// </summary>
    private bool? mWillBeDry;
    private Node mForecastNode = null!;
    private Animator weatherIconChangeAnimator = null!;

    protected override void Layout(UIBuilder ui)
    {
        var row = ui.Node.Add<HorizontalGroup>();
        row.Spacing = 8;
        row.CrossAxisAlignment = Align.Centre;
        row.PaddingLeft = 14;
        row.PaddingRight = 14;
        row.ShouldFitContentWidth = true;
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        // The button sits on the widget's own node, so the whole row can be pressed, not just an
        // icon.
        viewForecastButton = ui.Node.Add<Button>();
        ui.ControlHighlight();
        ui.Add(out weatherIcon).Size(20, 20);
        ui.Text(out waterLevelPercentageLabel, "", TextStyles.NameSmall);
        ui.Icon(out waterLevelChange, "neutral", 12);
        ui.Small(out waterChangingLabel);
        ui.Row(forecastRow =>
        {
            forecastRow.Icon("forward", 14, TextColour.Faint);
            forecastRow.Icon(out forecastIcon, "sun", 20);
        }, 8).GetNode(out mForecastNode);
        // Taken out of the horizontal group, so that the bar runs below the row instead of
        // becoming another item in it.
        ui.Bar(out waterLevelSlider, 3).IgnoreLayout().AlongBottom(3, 0, 8, 8);
        weatherIconChangeAnimator = forecastIcon.Node.Add<Animator>();
        weatherIconChangeAnimator.Add("WeatherUpdate", CommonNodeAnimations.Pop);
    }

    /// <summary>
    /// The dialog is looked up at each press; if there is none, the press does nothing.
    /// </summary>
    protected override void OnCreate() => viewForecastButton.Clicked.Add(() =>
        UIManager.instance.dialogBoxManager.GetDialog<WeatherForecastDialogBox>()?.Show());

    protected override void OnActivate()
    {
        // Zero makes the first frame with a race refresh at once, instead of showing old values
        // for up to a second.
        mWeatherIconUpdateTimer = 0;
        mWillBeDry = null;
    }

    protected override void OnFrame()
    {
        // Without a race, the check stops before the subtraction, so the timer stands still.
        if (RaceHudUtility.Race is not { } race || (mWeatherIconUpdateTimer -= Clock.Delta) > 0) return;
        mWeatherIconUpdateTimer = weatherIconUpdateFrequency;
        weatherIcon.SetIcon(race.GetRainAtRaceProgress(race.RaceProgress),
            race.GetCloudAtRaceProgress(race.RaceProgress));
        waterLevelPercentageLabel.Text = WeatherGraph.FormatWater(race.TrackWater);
        waterLevelSlider.Value = race.TrackWater;
        // The colour stands for the tread that loses the least time at this water level, so it
        // changes in steps, not gradually.
        waterLevelPercentageLabel.Color = waterLevelSlider.Color = WeatherGraph.GetBestTreadColour(race.TrackWater);
        UpdateForecastUI(race);
    }

    private void UpdateForecastUI(IReadOnlyRace race)
    {
        var change = WeatherLapData.GetCurrentWaterLevelChange(race);
        WeatherLapData.Show(waterLevelChange, change);
        waterChangingLabel.SetLocalisedText(WeatherLapData.GetTextKey(change));

        // With the leader on lap 5 of 50, this reads the water at 8 / 50 = 0.16 of the race. Near
        // the finish the clamp holds it at 1, the end of the race. The cast prevents an integer
        // division, which would give 0 for most of the race.
        var water = race.GetTrackWaterAtRaceProgress(
            Math.Clamp((float)(race.LeaderLap + forecastLapCount + 1) / race.LapCount, 0, 1));
        var willBeDry = water <= 0;
        // A level of 0 shows the sun and .2 the water icon, but .03 hides the forecast, because
        // the track is then neither dry nor wet.
        mForecastNode.SetActive(willBeDry || water > DampWaterLevel);
        (forecastIcon.Name, forecastIcon.Color) =
            willBeDry ? ("sun", Theme.SunCore) : ("water", Theme.Tyres[(int)TyreSet.Compound.Wet]);
        // Plays only when the forecast flips between dry and not dry. The null check keeps the
        // first update after activation still.
        if (mWillBeDry != null && mWillBeDry != willBeDry) weatherIconChangeAnimator.Play("WeatherUpdate");
        mWillBeDry = willBeDry;
    }
}
