using Career;

/// <summary>Fills the race display with a simulated race that runs without the rest of the game.</summary>
public static class SampleRace
{
    /// <param name="weather">
    /// An index into <see cref="RaceBalancingValues.WeatherCurveNames"/>; -1 is a dry race.
    /// </param>
    public static void Show(int weather = -1)
    {
        var race = new HeadlessRace(new RaceDefinition(ECircuit.Tondela) { Laps = 14, WeatherCurve = weather },
            new TeamGeneratorOptions(), 5);
        while (race.Session.lap < 8 && !race.HasEnded) race.RunFrame();
        RaceHudUtility.DisplayedRaceOverride = new SimulatedRaceView(race, number =>
        {
            var driver = SampleGameData.Drivers[number % SampleGameData.Drivers.Length];
            return (driver.FirstName, driver.LastName,
                SampleGameData.SamplePortraits[number % SampleGameData.SamplePortraits.Length]);
        })
        {
            Traits =
            [
                Trait(TraitSource.Driver, "DS1"), Trait(TraitSource.Strategy, "MR10"), Trait(TraitSource.Engine, "ER1"),
                Trait(TraitSource.Driver, "DS20")
            ],
        };
        RaceHudUtility.DisplayedRaceOverride.GetPlayersCars().First().FollowWithCamera();
        new Node("SampleRace").Add<RaceRunner>().Race = race;
    }

    private static TraitWithSource Trait(TraitSource source, string id) => new(source,
        new RaceTrait(new[] { "statsTraitsData", "raceTraitsData" }
            .SelectMany(file =>
                Json.ReadFile<List<TraitText>>(ContentFolder.Path("bundles", "cardbalancedata", $"{file}.json")))
            .First(trait => trait.ID == id)));

    /// <summary>Keeps the simulated race running while the display is open.</summary>
    private sealed class RaceRunner : Component
    {
        public HeadlessRace Race = null!;

        protected override void OnFrame()
        {
            if (!Race.HasEnded && RaceHudUtility.DisplayedRaceOverride != null) Race.RunFrame();
        }
    }
}
