/// <summary>A real race behind the display, without a game around it.</summary>
public static class SampleRace
{
    /// <summary>
    /// Runs the race without drawing until lap 8 of 14, so that the display opens in the middle of
    /// it, then leaves the rest to Runner.
    /// </summary>
    public static void Show()
    {
        var race = new HeadlessRace(new RaceSetup(ECircuit.Tondela) { Laps = 14 }, new FieldOfTeams(), 5);
        while (race.Session.lap < 8 && !race.HasEnded) race.RunFrame();
        RaceDisplay.Shown = new SimulatedRaceView(race, number =>
        {
            // The modulo reuses names and faces when car numbers go beyond the samples.
            var driver = Samples.Drivers[number % Samples.Drivers.Length];
            return (driver.FirstName, driver.LastName, Samples.Faces[number % Samples.Faces.Length]);
        })
        {
            Traits = [Trait(TraitSource.Driver, "overtake", 119, 118), Trait(TraitSource.Strategy, "rain", 127, 126), Trait(TraitSource.Engine, "engine", 151, 150), Trait(TraitSource.Engine, "fuel", 81, 81, good: false)],
        };
        RaceDisplay.Shown.PlayersCars().First().Follow();
        new Node("SampleRace").Add<Runner>().Race = race;
    }

    /// <summary>
    /// Builds text keys from short numbers: 119 becomes KRD_Career_10000119. A good trait leaves
    /// NEG null instead of false.
    /// </summary>
    private static TraitView Trait(TraitSource source, string icon, int name, int text, bool good = true) => new(source,
        new RaceTrait(new() { ID = "SD1", I = icon, N = $"KRD_Career_{10000000 + name}", D = $"KRD_Career_{10000000 + text}", CD = $"KRD_Career_{10000000 + text}", NEG = good ? null : true }));

    /// <summary>Lets it go on while the display is open.</summary>
    private sealed class Runner : Component
    {
        /// <summary>
        /// Set right after the component is added, as OnFrame reads it without a check.
        /// </summary>
        public HeadlessRace Race = null!;

        protected override void OnFrame()
        {
            // Stands still once the race is over or no display is shown.
            if (!Race.HasEnded && RaceDisplay.Shown != null) Race.RunFrame();
        }
    }
}
