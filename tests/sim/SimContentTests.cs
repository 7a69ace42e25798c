/*
 * Checks the game data that ships with the simulation: balance per circuit layout, XML design
 * documents, engine modes, weather curves, traits, rule sets and generated teams. Documents come
 * from SimContent and are loaded into DesignData.instance or compared as sets of full leaf names.
 * Tests that load into DesignData.instance first enter a SimContext, which stays current until the
 * method ends. Load before reading, because the values checked are those of the last document
 * loaded.
 */
using VLTShared;

namespace Tests;

public class SimContentTests
{
    /// <summary>
    /// Takes the lengths from the enum, so a new race length is tested without a change here.
    /// </summary>
    public static TheoryData<RaceSessionLength> Lengths => [.. Enum.GetValues<RaceSessionLength>()];

    [Theory]
    [MemberData(nameof(Lengths))]
    public void Every_layout_has_its_balance_for_a_race_of(RaceSessionLength length)
    {
        using var _ = new SimContext(1).Enter();
        // Count marks the end of the enum and is not a circuit itself.
        for (var circuit = Circuit.ECircuit.Ardennes; circuit < Circuit.ECircuit.Count; circuit++)
        {
            for (var layout = 0; layout < CircuitBuilder.Venue(circuit).Layouts.Length; layout++)
            {
                var config = SimContent.CreateConfig(new RaceSetup(circuit, layout, length));
                // Lap count and tyre data below belong to this layout once its config has been
                // loaded.
                DesignData.instance.LoadBalanceData(config);

                var tyres = DesignData.instance.trackLayoutTyresDesignData.trackTyreData;
                var laps = DesignData.instance.GetLapCount();
                Assert.InRange(laps, 5, 9);
                // Trial races offer no medium tyres.
                var soft = tyres.softTyres.lapCount - (length == RaceSessionLength.Tutorial ? 1 : 0);
                // Softer tyres must last fewer laps, and even the hardest fewer than the race, so
                // that no set reaches the finish. With one lap taken off for Tutorial, soft and
                // medium may be equal there: 4 and 4 pass as 3 < 4.
                Assert.True(
                    soft < tyres.mediumTyres.lapCount && tyres.mediumTyres.lapCount < tyres.hardTyres.lapCount
                    && tyres.hardTyres.lapCount < laps,
                    $"{circuit} {layout}: {tyres.softTyres.lapCount}, {tyres.mediumTyres.lapCount}, {tyres.hardTyres.lapCount} of {laps} laps");
            }
        }
    }

    [Fact]
    public void Layouts_written_side_by_side_keep_their_own_lap_time()
    {
        var layouts = CircuitBuilder.Venue(Circuit.ECircuit.Ardennes).Layouts;
        // Neighbouring iterations write different layouts at the same time. If they shared a
        // document, one could read the lap time of another; Single also fails if the element is
        // missing or occurs twice.
        Parallel.For(0, 2000, i =>
        {
            var document = DesignData.ReadDocument(SimContent.WriteLayout(Circuit.ECircuit.Ardennes, i % layouts.Length));
            Assert.Equal(layouts[i % layouts.Length].LapTimeSeconds, (float)document.Descendants("LapTimeSeconds").Single());
        });
    }

    [Fact]
    public void The_generic_document_names_every_value_there_is()
    {
        static HashSet<string> Paths(byte[] document) =>
            [.. DesignData.GetLeaves(DesignData.ReadDocument(document)).Select(DesignData.GetNodeFullName)];

        // Takes the names in a freshly created DesignData and removes those in the generic
        // document. Exactly two may remain, so a new value has to be added to the XML or to this
        // list.
        var missing = Paths(DesignData.ToBytes(new DesignData())).Except(Paths(SimContent.GetFile("GenericDesignData.xml")));
        Assert.Equal(["DesignData.CarPerformance.CriticalCarPart.CriticalPartTimeCosts.TimeCostForRank", "DesignData.raceRuleData"], missing);
    }

    [Fact]
    public void Partial_documents_change_only_what_exists()
    {
        // A leaf in a partial document takes effect by overriding one of the same full name. A
        // misspelt name would go unnoticed in a race, so it is looked up in the generic set here.
        var generic = DesignData.GetLeaves(DesignData.ReadDocument(SimContent.GetFile("GenericDesignData.xml")))
            .Select(DesignData.GetNodeFullName).ToHashSet();
        foreach (var file in SimContent.SessionLengthFiles.Concat(["ElectricRuleSet.xml", "EliminationRuleSet.xml"]))
        {
            var leaves = DesignData.GetLeaves(DesignData.ReadDocument(SimContent.GetFile(file))).Select(DesignData.GetNodeFullName);
            Assert.All(leaves, leaf => Assert.True(generic.Contains(leaf), $"{file}: {leaf} changes nothing."));
        }
    }

    [Fact]
    public void Engine_modes_all_differ()
    {
        using var _ = new SimContext(1).Enter();
        DesignData.instance.LoadGenericDesignData(SimContent.GetFile("GenericDesignData.xml"));
        var modes = Enumerable.Range(0, (int)EngineMode.Count)
            .Select(mode => DesignData.instance.carPerformance.fuel.engineModes.GetEngineModeData((EngineMode)mode)!)
            .ToList();
        // Modes are compared by their JSON, so two with equal values would collapse into one and
        // lower the count.
        Assert.Equal(modes.Count, modes.Select(mode => Json.Write(mode)).Distinct().Count());
        // The list was built in enum order, which is why the mode can serve as its index. Medium
        // is the reference with a burn rate of 1.
        Assert.Equal(1, modes[(int)EngineMode.Medium].fuelBurnRate);
    }

    [Fact]
    public void Weather_curves_bring_rain_and_traits_parse()
    {
        using var _ = new SimContext(1).Enter();
        // Samples 101 points from 0 to 1 inclusive; one at or above the threshold is enough.
        for (var i = 0; i < SimContent.WeatherCurveNames.Count; i++)
        {
            var config = new MSG_Wrapper_SetupDesignDataConfig { simulationDesignData = new() { weatherData = SimContent.GetWeatherCurve(i) } };
            var curve = WeatherConverter.ParseWeather(config);
            Assert.Contains(Enumerable.Range(0, 101), t => curve.weatherCurve.Evaluate(t / 100f) >= SessionWeatherDetails.RAIN_THRESHOLD);
        }

        // Start has to parse the JSON before a trait can be looked up by ID.
        var traits = new RaceTraitManager();
        traits.Start(SimContent.GetFile("RaceTraitsRedisData.json"));
        Assert.NotNull(traits.GetTraitByID(SimContent.GetTraits(11)[0]));
        Assert.All(SimContent.RuleSets.Keys, name => Assert.NotEmpty(SimContent.GetRules(name)));
    }

    [Fact]
    public void Teams_line_up_in_twenty_places_and_repeat_with_their_seed()
    {
        var field = new FieldOfTeams { Qualifying = RaceRules.QualifyingType.Reverse };
        // A new generator is used for the second draw, because the first has already used up part
        // of its random sequence.
        var config = new TeamGenerator(3).Create(field);
        Assert.Equal(Json.Write(config), Json.Write(new TeamGenerator(3).Create(field)));

        // Ten teams with two cars each must fill places 1 to 20; sorting exposes gaps and
        // duplicates alike.
        var places = config.qualifyingResults.SelectMany(team => new int[] { team.car1QualifyingPosition, team.car2QualifyingPosition });
        Assert.Equal(Enumerable.Range(1, 20), places.Order());

        using var _ = new SimContext(1).Enter();
        var teams = PlayFabTeamStats.Convert(config).players;
        Assert.Equal(10, teams.Count);
        Assert.All(teams, team => Assert.Contains((int)EngineMode.Medium, team.RaceDeck.Car1Stats.EM));
    }
}
