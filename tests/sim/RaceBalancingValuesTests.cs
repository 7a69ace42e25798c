/*
 * Checks the balancing data that the simulation reads: tyre life, lap times, engine modes,
 * weather, traits, rules and generated teams. Some tests compare the XML files with each other or
 * with the fields of DesignData, others load them and inspect the resulting values. Tests that use
 * DesignData.instance or convert data for the simulation enter a SimContext first and leave it
 * when they end.
 */
using VLTShared;

namespace Tests;

public class RaceBalancingValuesTests
{
    /// <summary>
    /// Takes the values from the enum, so a new race length is tested without a change here.
    /// </summary>
    public static TheoryData<RaceSessionLength> SessionLengths => [.. Enum.GetValues<RaceSessionLength>()];

    [Theory]
    [MemberData(nameof(SessionLengths))]
    public void Tyres_last_for_a_suitable_number_of_laps_on_every_circuit_layout(RaceSessionLength length)
    {
        using var _ = new SimContext(1).Enter();
        // Count is the end marker of the enum, so the loop covers each circuit from Ardennes up to
        // the one before it.
        for (var circuit = Circuit.ECircuit.Ardennes; circuit < Circuit.ECircuit.Count; circuit++)
        {
            for (var layout = 0; layout < CircuitBuilder.GetVenue(circuit).Layouts.Length; layout++)
            {
                var config = RaceBalancingValues.CreateSimulationConfig(new RaceDefinition(circuit, layout, length));
                // Has to run before the values are read, because they come from the layout that
                // was loaded last.
                DesignData.instance.LoadBalanceData(config);

                var tyres = DesignData.instance.trackLayoutTyresDesignData.trackTyreData;
                var laps = DesignData.instance.GetLapCount();
                Assert.InRange(laps, 5, 9);
                // Tutorial races offer no medium tyres, so soft ones may last as long as medium ones would.
                var softTyreLaps = tyres.softTyres.lapCount - (length == RaceSessionLength.Tutorial ? 1 : 0);
                // Harder tyres must last longer, and even the hardest must not last the whole
                // race, so that a stop is needed. In a tutorial, 3 laps for both soft and medium
                // tyres pass, because 3 - 1 is less than 3.
                Assert.True(
                    softTyreLaps < tyres.mediumTyres.lapCount && tyres.mediumTyres.lapCount < tyres.hardTyres.lapCount
                    && tyres.hardTyres.lapCount < laps,
                    $"{circuit} {layout}: {tyres.softTyres.lapCount}, {tyres.mediumTyres.lapCount}, {tyres.hardTyres.lapCount} of {laps} laps");
            }
        }
    }

    [Fact]
    public void Balancing_files_created_in_parallel_contain_the_lap_times_of_their_own_circuit_layouts()
    {
        var layouts = CircuitBuilder.GetVenue(Circuit.ECircuit.Ardennes).Layouts;
        // The remainder gives neighbouring iterations different layouts, so threads that shared
        // any state while writing would mix up their lap times.
        Parallel.For(0, 2000, i =>
        {
            var layoutDocument =
                DesignData.ReadDocument(
                    RaceBalancingValues.WriteLayoutBalancingXml(Circuit.ECircuit.Ardennes, i % layouts.Length));
            Assert.Equal(layouts[i % layouts.Length].LapTimeSeconds,
                (float)layoutDocument.Descendants("LapTimeSeconds").Single());
        });
    }

    [Fact]
    public void The_base_balancing_file_contains_every_balancing_value_of_the_simulation()
    {
        static HashSet<string> GetValueNames(byte[] designDataXml) =>
            [.. DesignData.GetLeafElements(DesignData.ReadDocument(designDataXml)).Select(DesignData.GetNodeFullName)];

        // Finds values that a new DesignData writes but the base file lacks. A new field must be
        // added to that file, or to the exceptions below if it's meant to be absent.
        var missingValues = GetValueNames(DesignData.ToBytes(new DesignData()))
            .Except(GetValueNames(RaceBalancingValues.GetBalancingFile("GenericDesignData.xml")));
        Assert.Equal(
        [
            "DesignData.CarPerformance.CriticalCarPart.CriticalPartTimeCosts.TimeCostForRank", "DesignData.raceRuleData"
        ], missingValues);
    }

    [Fact]
    public void Every_value_in_a_race_length_or_rule_set_file_also_exists_in_the_base_file()
    {
        // This is the opposite direction: a name that exists only in a special file, such as a
        // misspelt one, is reported together with its file.
        var generic = DesignData
            .GetLeafElements(DesignData.ReadDocument(RaceBalancingValues.GetBalancingFile("GenericDesignData.xml")))
            .Select(DesignData.GetNodeFullName).ToHashSet();
        foreach (var file in RaceBalancingValues.BalancingFilesByRaceLength.Concat([
                "ElectricRuleSet.xml", "EliminationRuleSet.xml"
            ]))
        {
            var valueNames = DesignData
                .GetLeafElements(DesignData.ReadDocument(RaceBalancingValues.GetBalancingFile(file)))
                .Select(DesignData.GetNodeFullName);
            Assert.All(valueNames,
                valueName => Assert.True(generic.Contains(valueName), $"{file}: {valueName} changes nothing."));
        }
    }

    [Fact]
    public void All_engine_modes_are_different()
    {
        using var _ = new SimContext(1).Enter();
        DesignData.instance.LoadGenericDesignData(RaceBalancingValues.GetBalancingFile("GenericDesignData.xml"));
        var modes = Enumerable.Range(0, (int)EngineMode.Count)
            .Select(mode => DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData((EngineMode)mode)!)
            .ToList();
        // Comparing the modes as JSON finds two with the same values even though they are separate
        // objects.
        Assert.Equal(modes.Count, modes.Select(mode => Json.Write(mode)).Distinct().Count());
        Assert.Equal(1, modes[(int)EngineMode.Medium].fuelBurnRate);
    }

    [Fact]
    public void Every_weather_curve_brings_rain_and_all_traits_and_rules_can_be_read()
    {
        using var _ = new SimContext(1).Enter();
        for (var i = 0; i < RaceBalancingValues.WeatherCurveNames.Count; i++)
        {
            var config = new MSG_Wrapper_SetupDesignDataConfig
                { simulationDesignData = new() { weatherData = RaceBalancingValues.GetWeatherCurve(i) } };
            var curve = WeatherConverter.ParseWeather(config);
            // Samples the curve at 101 points from 0 to 1. A single one at or above the threshold
            // is enough.
            Assert.Contains(Enumerable.Range(0, 101),
                t => curve.weatherCurve.Evaluate(t / 100f) >= SessionWeatherDetails.RAIN_THRESHOLD);
        }

        var traits = new RaceTraitManager();
        traits.Start(RaceBalancingValues.GetBalancingFile("RaceTraitsRedisData.json"));
        // Looks up an ID from the game's own list, which fails if the list and the trait file
        // don't match.
        Assert.NotNull(traits.GetTraitByID(RaceBalancingValues.GetTraitIds(11)[0]));
        Assert.All(RaceBalancingValues.RuleSetDescriptions.Keys,
            name => Assert.NotEmpty(RaceBalancingValues.GetRules(name)));
    }

    [Fact]
    public void Twenty_cars_get_different_grid_places_and_a_seed_always_gives_the_same_teams()
    {
        var field = new TeamGeneratorOptions { Qualifying = RaceRules.QualifyingType.Reverse };
        var config = new TeamGenerator(3).Create(field);
        // Uses two generators with the same seed, since a second call on one generator could
        // continue its random sequence.
        Assert.Equal(Json.Write(config), Json.Write(new TeamGenerator(3).Create(field)));

        var places = config.qualifyingResults.SelectMany(team => new int[]
            { team.car1QualifyingPosition, team.car2QualifyingPosition });
        // Sorting the places and comparing them with 1 to 20 reveals gaps as well as duplicates.
        Assert.Equal(Enumerable.Range(1, 20), places.Order());

        using var _ = new SimContext(1).Enter();
        var teams = PlayFabTeamStats.Convert(config).players;
        Assert.Equal(10, teams.Count);
        Assert.All(teams, team => Assert.Contains((int)EngineMode.Medium, team.RaceDeck.Car1Stats.EM));
    }
}
