/*
 * Runs a headless race up to a chosen lap, publishes it as the view that RaceDisplay shows, and
 * adds a node whose component then advances the same race, shared through the static _race field,
 * by one step per frame.
 */
using VLTShared;

/// <summary>A real race behind the display, without a game around it.</summary>
public static class SampleRace
{
    private static HeadlessRace? _race;

    public static void Show(int laps = 14, int untilLap = 8, int weather = -1, int seed = 5)
    {
        _race = new HeadlessRace(new RaceSetup(VLTShared.Circuit.ECircuit.Tondela) { Laps = laps, WeatherCurve = weather }, new FieldOfTeams(), seed);
        while (_race.Session.lap < untilLap && !_race.HasEnded) _race.RunFrame();
        // The modulo wraps the car number, so numbers beyond the sample lists reuse drivers and
        // faces.
        RaceDisplay.Shown = new SimulatedRaceView(_race, 0, number =>
        {
            var driver = Samples.Drivers[number % Samples.Drivers.Length];
            return (driver.FirstName, driver.LastName, Samples.Faces[number % Samples.Faces.Length]);
        });
        RaceDisplay.Shown.PlayersCars().First().Follow();
        new Node("SampleRace").Add<Runner>();
    }

    /// <summary>Lets it go on while the display is open.</summary>
    private sealed class Runner : Component
    {
        protected override void OnFrame()
        {
            if (_race is { HasEnded: false } && RaceDisplay.Shown != null) _race.RunFrame();
        }
    }
}
