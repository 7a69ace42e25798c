/*
 * Checks the weather rules at three levels: the sorting of a number into a kind of rain, the
 * packed form of a weather curve, and whole simulated races. The race tests build a race
 * definition, and the shower test steps its race forward with conditions, so its checks must stay
 * in the order in which the weather unfolds.
 */
using VLTShared;
using Rain = VLTShared.SessionWeatherDetails.RainType;

namespace Tests;

public class WeatherTests
{
    /// <summary>
    /// 0.39999 is still dry and 0.4 is light rain, so a threshold belongs to the kind that it
    /// begins.
    /// </summary>
    [Theory]
    [InlineData(0.39999f, Rain.None)]
    [InlineData(0.4f, Rain.Light)]
    [InlineData(0.55f, Rain.Medium)]
    [InlineData(0.7f, Rain.Heavy)]
    [InlineData(0.95f, Rain.Monsooon)]
    public void Each_kind_of_rain_begins_at_its_threshold(float weather, Rain expected) =>
        Assert.Equal(expected, SessionWeatherDetails.GetRainType(weather));

    [Fact]
    public void A_weather_curve_with_one_keyframe_takes_52_bytes_and_can_be_read_again()
    {
        var curve = new WeatherCurve
        {
            trackWaterCurve = new SimAnimationCurve([new SimKeyframe(1, 0.25f)]),
            weatherCurve = new SimAnimationCurve([new SimKeyframe(1, 0.12345f)]),
        };
        var bytes = Serializer.Serialize(new WeatherConverter.SimpleWeatherCurve(curve));
        Assert.Equal(52, bytes.Length);

        // The only keyframe is at time 1 but is read at 0, so its value must also hold before it.
        // 0.12345 comes back as 0.123, because packing keeps fewer decimals.
        var loadedCurve = Serializer.Deserialize(new WeatherConverter.SimpleWeatherCurve(), bytes)!.Parse();
        Assert.Equal((0.25f, 0.123f), (loadedCurve.trackWaterCurve.Evaluate(0), loadedCurve.weatherCurve.Evaluate(0)));
    }

    [Fact]
    public void A_shower_is_forecast_before_it_falls_and_most_cars_then_change_to_rain_tyres()
    {
        // A race definition takes a curve's position in this list, not its name.
        var showerCurveIndex = RaceBalancingValues.WeatherCurveNames.ToList().IndexOf("Passing shower");
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela)
            { WeatherCurve = showerCurveIndex, Laps = 9 });
        var weather = race.Session.currentSessionWeather;
        race.RunUntil(() => race.Session.GetNormalizedSessionTime() > 0.05f);
        Assert.Equal(Rain.None, weather.GetRain());
        Assert.NotEqual(Rain.None, weather.GetNextRainChange());
        Assert.True(weather.GetNextRainChangeTime() > 0);

        race.RunUntil(() => weather.GetNormalizedTrackWater() > 0.3f);
        var firstWetLap = race.Session.lap;
        // Two more laps give the cars time to stop for tyres.
        race.RunUntil(() => race.Session.lap == firstWetLap + 2);
        var carCountOnRainTyres =
            race.Session.standings.Count(car => car.setup.tyreSet.GetTread() != TyreSet.Tread.Slick);
        Assert.InRange(carCountOnRainTyres, 17, 20);
    }

    [Fact]
    public void A_race_without_weather_data_is_dry()
    {
        var design = RaceBalancingValues.CreateSimulationConfig(new RaceDefinition(Circuit.ECircuit.Tondela)
            { WeatherCurve = 0 });
        // Must happen before the race is created from this config.
        design.simulationDesignData.weatherData = null;
        var race = new HeadlessRace(design, new TeamGenerator(1).Create(new TeamGeneratorOptions()), 1);
        Assert.Contains(race.LoggedProblems, line => line.Contains("Couldn't Load Weather"));
        Assert.Equal(0, race.Session.currentSessionWeather.GetNormalizedTrackWater());
    }
}
