/// <summary>The water level of a lap, and how it has changed since the previous lap.</summary>
public sealed class WeatherLapData
{
    public enum WaterLevelChange { None, Increasing, IncreasingRapidly, Decreasing, DecreasingRapidly }

    public const float minimumChangeValue = .01f, rapidChangeValue = .1f;

    private static readonly string[] WaterLevelChangeTextKeys =
    [
        Texts.WaterSteady, Texts.WaterIncreasing, Texts.WaterIncreasingRapidly, Texts.WaterDecreasing,
        Texts.WaterDecreasingRapidly
    ];

    public int lap { get; private set; }
    public float waterLevel { get; private set; }
    public WaterLevelChange waterLevelChange { get; private set; }

    public void Setup(int inLap, float inWaterLevel, float inPreviousWaterLevel)
    {
        lap = inLap;
        waterLevel = inWaterLevel;
        waterLevelChange = inLap == 0
            ? WaterLevelChange.None
            : (inWaterLevel - inPreviousWaterLevel) switch
            {
                > rapidChangeValue => WaterLevelChange.IncreasingRapidly,
                > minimumChangeValue => WaterLevelChange.Increasing,
                < -rapidChangeValue => WaterLevelChange.DecreasingRapidly,
                < -minimumChangeValue => WaterLevelChange.Decreasing,
                _ => WaterLevelChange.None,
            };
    }

    /// <summary>Whether the water level on the track is rising or falling now, and how quickly.</summary>
    public static WaterLevelChange GetCurrentWaterLevelChange(IReadOnlyRace race)
    {
        var data = new WeatherLapData();
        data.Setup(race.LeaderLap, race.TrackWater,
            race.GetTrackWaterAtRaceProgress(Math.Max(0, race.RaceProgress - .05f)));
        return data.waterLevelChange;
    }

    /// <summary>The text key for a change of the water level.</summary>
    public static string GetTextKey(WaterLevelChange change) => WaterLevelChangeTextKeys[(int)change];

    /// <summary>Shows a change of the water level as an arrow, or as a double arrow if it is rapid.</summary>
    public static void Show(Icon icon, WaterLevelChange change) => (icon.Name, icon.Color) = change switch
    {
        WaterLevelChange.Increasing => ("up", Theme.Tyres[(int)Compound.Wet]),
        WaterLevelChange.IncreasingRapidly => ("attack", Theme.Tyres[(int)Compound.Wet]),
        WaterLevelChange.Decreasing => ("down", Theme.SunCore),
        WaterLevelChange.DecreasingRapidly => ("conserve", Theme.SunCore),
        _ => ("neutral", Theme.SoftTextColour),
    };
}

public class UIWeatherIcon : UIElement
{
    /// <summary>
    /// One icon for each kind of weather, in this order: clear, overcast, overcast
    /// with rain, cloudy with light rain, cloudy with more rain, cloudy, stormy.
    /// </summary>
    public string[] weatherIcons = ["sun", "cloud", "rain", "rain", "rain", "cloud", "storm"];
    private Icon mImage = null!;

    protected override void Layout(UIBuilder ui) => ui.Icon(out mImage, "sun", 24).Fill();

    public void SetIcon(RainType rain, CloudType cloud)
    {
        var index = cloud switch
        {
            CloudType.Clear => 0,
            CloudType.Overcast => rain == RainType.None ? 1 : 2,
            CloudType.Cloudy => rain switch { RainType.None => 5, RainType.Light => 3, _ => 4 },
            CloudType.Stormy => 6,
            _ => -1,
        };
        if (index < 0) return;
        mImage.Name = weatherIcons[index];
        mImage.Color = mImage.Name switch
        {
            "sun" => Theme.SunCore, "cloud" => Theme.SoftTextColour, _ => Theme.Tyres[(int)TyreSet.Compound.Wet]
        };
    }
}
