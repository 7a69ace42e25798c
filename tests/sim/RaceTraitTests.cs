/*
 * Runs simulated races with hand-written trait JSON and checks what the traits do to cars, drivers
 * and driving styles. StartRaceWithTraits gives trait IDs to the two cars of the first team, while
 * two of the tests build their own JSON and race. A test then reads a value at once or advances
 * the race by frames, up to a condition or to the end. Where no exact number is known, the same
 * race is run with and without the bonus and the results are compared. A race holds resources, so
 * tests dispose of it with using.
 */
using System.Text.Json;
using VLTShared;

namespace Tests;

public class RaceTraitTests
{
    /// <summary>
    /// Traits 1 and 2 share LAP_TIME but have different conditions, so their sum shows which of
    /// them is active. Trait 4 deliberately names a bonus that does not exist. The tests refer to
    /// these IDs and amounts, so change both together.
    /// </summary>
    private const string Traits = """
        [
          { "ID": 1, "BonusesVals": { "LAP_TIME": 0.1, "PIT_TIME": 2 }, "ConditionsBools": { "FIRST_PIT": true } },
          { "ID": 2, "BonusesVals": { "LAP_TIME": 0.2 }, "ConditionsBools": { "WET_TRACK": true } },
          { "ID": 3, "BonusesVals": { "TMOV": 20 } },
          { "ID": 5, "BonusesVals": { "TMRS": 20 } },
          { "ID": 4, "BonusesBools": { "SUPER_ATTACK": true, "NO_SUCH_BONUS": true } },
          { "ID": 300007, "BonusesVals": { "LAP_TIME": 1 }, "ConditionsVals": { "FIRST_N_LAPS": 1 } }
        ]
        """;

    /// <summary>
    /// Car 0 receives the first list and car 1 the second, with no traits if it is null. Other
    /// teams are left as TestRace makes them.
    /// </summary>
    private static TestRace StartRaceWithTraits(int[] first, int[]? second = null) => new(
        traits: Traits, players: 1, editTeam: (i, team) =>
        {
            if (i == 0)
            {
                team.Car1Traits = first;
                team.Car2Traits = second ?? [];
            }
        });

    [Theory]
    [InlineData(0, 1)]
    [InlineData(1, 0)]
    public void A_trait_that_improves_the_team_mates_start_already_works_when_the_race_starts(int carWithTrait,
        int teamMatesCar)
    {
        // No frame is run before the value is read, so the bonus must already be in the driver's
        // stats once the race has been built.
        Assert.True(Starts([5]) > Starts([]));

        float Starts(int[] traits)
        {
            using var race = carWithTrait == 0 ? StartRaceWithTraits(traits) : StartRaceWithTraits([], traits);
            return race.Car(teamMatesCar).driver.stats.starts;
        }
    }

    [Fact]
    public void The_bonus_of_a_trait_counts_only_while_its_conditions_are_met()
    {
        // ID 99 has no entry in the JSON and must not disturb the sums. Before any stop on a dry
        // track only trait 1 applies, giving 0.1; without regard to conditions it is 0.1 + 0.2 =
        // 0.3.
        using var race = StartRaceWithTraits([1, 2, 99]);
        var car = race.Car(0);
        var traits = car.raceTraits;
        Assert.Equal(0.1f, traits.GetBonusModifier(RaceTraitShared.TraitBonus.LAP_TIME), 3);
        Assert.Equal(0.3f, traits.GetNetModifierIgnoreConditions(RaceTraitShared.TraitBonus.LAP_TIME), 3);
        // A bonus is a gain, so it enters the time cost with its sign reversed: 0.1 becomes -0.1.
        Assert.Equal(-0.1f,
            car.performance.GetPerformanceImpact(SessionPerformance.Impacts.RaceTraitsPerformance)!.timeCost, 3);

        // The stop is ordered once the first lap is complete. After it has been counted, one more
        // frame lets the traits be judged again; FIRST_PIT no longer holds, so the PIT_TIME bonus
        // of 2 drops to 0.
        race.RunUntil(() => car.timer.lap == 1);
        car.strategy.OrderPitStop(true, SessionStrategy.TyreOption.Second, false, false, 0);
        race.RunUntil(() => car.timer.stops == 1);
        race.Race.RunFrame();
        Assert.Equal(0, traits.GetBonusModifier(RaceTraitShared.TraitBonus.PIT_TIME));
    }

    /// <summary>
    /// The last column selects both the moment of measurement and the value that is measured in
    /// MeasureAdvantage.
    /// </summary>
    [Theory]
    [InlineData("\"BEST_RACE_STARTS\": true", "", "way")]
    [InlineData("\"POWER_MODE\": true", "\"STARTING_CHARGE\": 10", "charge")]
    [InlineData("\"POWER_MODE\": true", "\"ERS_HARVEST\": 33", "charge")]
    [InlineData("\"NO_TYRE_WEAR\": true", "", "tyres")]
    [InlineData("", "\"TYRE_PERF\": 50", "grip")]
    [InlineData("", "\"TYRE_WEAR\": 10", "tyres")]
    [InlineData("", "\"FUEL_BURN_RATE\": 5", "fuel")]
    [InlineData("", "\"PIT_PCT\": 8", "crew")]
    [InlineData("", "\"PIT_REPAIR_PCT\": 25", "crew")]
    [InlineData("", "\"PASSIVE_PIT_REPAIR\": 10", "care")]
    public void Each_trait_gives_a_car_the_advantage_that_it_promises(string booleanBonusesJson,
        string numericBonusesJson, string advantage)
    {
        // For "charge" the comparison race keeps the boolean bonus, so the difference comes from
        // the numeric one alone. In the other cases it is run with a trait that has no bonuses.
        Assert.True(MeasureAdvantage(booleanBonusesJson, numericBonusesJson)
            > MeasureAdvantage(advantage == "charge" ? booleanBonusesJson : "", ""));

        float MeasureAdvantage(string booleanBonusesJson, string numericBonusesJson)
        {
            using var race = new TestRace(
                traits:
                $$"""[{ "ID": 1, "BonusesBools": { {{booleanBonusesJson}} }, "BonusesVals": { {{numericBonusesJson}} } }]""",
                players: 1,
                // All drivers have a skill of 0 for starts. Otherwise other cars could
                // start just as well by chance, and later hold this car up.
                editTeam: (team, stats) =>
                {
                    // The first car of team 0 alone carries the trait.
                    stats.Car1Traits = team == 0 ? [1] : [];
                    stats.Driver1Stats!.RS = 0;
                });
            var car = race.Car(0);
            // A start shows within 3 seconds and charge is read after 20, while the other effects
            // get two full laps to build up.
            race.RunUntil(() => advantage switch
            {
                "way" => race.Race.Seconds > 3, "charge" => race.Race.Seconds > 20, _ => car.timer.lap == 2
            });
            // A larger result has to mean a better car, so crew time and tyre time cost are
            // negated.
            return advantage switch
            {
                "way" => car.distanceCovered, "charge" => car.ERSController.GetCharge01(),
                "tyres" => car.setup.tyreSet.GetCondition(),
                "fuel" => car.performance.fuel.GetFuelDistance(), "crew" => -car.setup.EstimateCrewWorkTime(true, true),
                "care" => GetConditionAfterPitStop(car.performance.carCondition),
                _ => -car.performance.GetPerformanceImpact(SessionPerformance.Impacts.Tyres)!.timeCost,
            };
        }

        // The damage comes first so that the repair made when a stop completes has something to
        // restore. The condition that remains then shows the size of that repair.
        static float GetConditionAfterPitStop(CarCondition condition)
        {
            condition.ReduceCarCondition(0.3f);
            condition.OnPitComplete();
            return condition.carConditionNormalized;
        }
    }

    [Fact]
    public void The_simulation_judges_the_conditions_of_traits_correctly()
    {
        // Indexed by car ID; 0 means that the car has not been in the pit lane after its first
        // lap.
        var lastPitLaps = new int[20];
        // Each trait condition sets one bit of a bonus value that has no
        // effect in the race, so that the test can read which conditions hold.
        (string Name, Func<RacingVehicle, SessionManager, bool> Holds)[] conditions =
        [
            ("FIRST_LAP", (car, _) => car.timer.lap == 0),
            ("LAST_LAP", (car, race) => car.timer.lap + 1 >= race.lapCount),
            ("RACE_FIRST_HALF", (_, race) => race.GetNormalizedSessionTime() < 0.5f),
            ("WET_TRACK", (_, race) => race.currentSessionWeather.GetNormalizedTrackWater() > 0),
            ("LEADER", (car, race) => race.standings[0] == car),
            ("PODIUM", (car, race) => race.standings.IndexOf(car) < 3),
            ("BEHIND_TEAMMATE",
                (car, race) => race.standings.FindIndex(other => other.id / 2 == car.id / 2)
                    < race.standings.IndexOf(car)),
            ("FIRST_PIT", (car, _) => car.timer.stops == 0),
            ("OUT_LAP", (car, _) => lastPitLaps[car.id] > 0 && lastPitLaps[car.id] == car.timer.lap),
        ];
        // Bonuses of active traits add up, and distinct powers of two keep the sum readable. If
        // just FIRST_LAP (bit 0) and WET_TRACK (bit 3) hold, the value is 1 + 8 = 9. The position
        // in the list fixes the bit as well as the ID.
        var traits = conditions.Select((condition, i) =>
            $$"""{ "ID": {{i + 1}}, "BonusesVals": { "FORECASTING": {{1 << i}} }, "ConditionsBools": { "{{condition.Name}}": true } }""");
        // Both cars of all teams carry the full set of traits, so leaders and followers are
        // checked in the same race.
        using var race = new TestRace(new RaceDefinition(Circuit.ECircuit.Tondela) { Laps = 8, WeatherCurve = 2 },
            traits: $"[{string.Join(',', traits)}]",
            editTeam: (_, team) => team.Car1Traits = team.Car2Traits = [.. Enumerable.Range(1, conditions.Length)]);
        // Counts consecutive wrong steps per car and condition; one correct step sets the count
        // back to 0.
        var stepsSinceCorrectJudgement = new int[20, conditions.Length];
        var seenConditionStates = new HashSet<(int, bool)>();
        race.Race.RunToEnd(() =>
        {
            foreach (var car in race.Cars)
            {
                // This must come before the skip below, because OUT_LAP needs the lap of a car
                // that is still in the pit lane.
                if (car.pathController.IsOnPitlanePath()) lastPitLaps[car.id] = car.timer.lap;
                if (car.behaviourManager.isOutOfRace || car.timer.hasSeenChequeredFlag
                    || car.pathController.IsOnPitlanePath())
                    continue;
                var fulfilledConditionBits =
                    (int)car.raceTraits.GetBonusModifier(RaceTraitShared.TraitBonus.FORECASTING);
                for (var i = 0; i < conditions.Length; i++)
                {
                    var isMet = conditions[i].Holds(car, race.Session);
                    // Records the expected state, not the simulation's answer, for the coverage
                    // check after the race.
                    seenConditionStates.Add((i, isMet));
                    // The simulation updates the standings only once a second, so it may notice up to a
                    // second late that a condition which depends on the standings has changed.
                    stepsSinceCorrectJudgement[car.id, i] = (fulfilledConditionBits >> i & 1) == 1 == isMet
                        ? 0
                        : stepsSinceCorrectJudgement[car.id, i] + 1;
                    // With 60 wrong steps in a row the delay is no longer excused.
                    Assert.True(stepsSinceCorrectJudgement[car.id, i] < 60,
                        $"{conditions[i].Name} on lap {car.timer.lap}");
                }
            }
        });
        // Nine conditions with two states make 18 pairs. Without this check, a condition that
        // stayed true or false all race could pass without its change being tested.
        Assert.Equal(2 * conditions.Length, seenConditionStates.Count);
    }

    /// <summary>
    /// Trait 3 sits on car 1 and its 20 points raise car 0's overtaking by 0.2, while its own
    /// driver gains nothing.
    /// </summary>
    [Fact]
    public void A_trait_that_improves_the_team_mates_skill_works_for_the_whole_race()
    {
        using var raceWithoutTraits = StartRaceWithTraits([], []);
        using var race = StartRaceWithTraits([], [3]);
        // Several frames show that the bonus neither disappears nor piles up: it has to be 0.2
        // still, not 0.6.
        for (var i = 0; i < 3; i++) race.Race.RunFrame();
        Assert.Equal(raceWithoutTraits.Car(0).driver.stats.overtaking + 0.2f, race.Car(0).driver.stats.overtaking, 3);
        Assert.Equal(raceWithoutTraits.Car(1).driver.stats.overtaking, race.Car(1).driver.stats.overtaking, 3);
    }

    [Fact]
    public void A_driving_style_from_a_trait_replaces_the_normal_one()
    {
        // Trait 4 brings SUPER_ATTACK, so a request for the normal Attack must not take effect.
        using var race = StartRaceWithTraits([4, 300007]);
        var style = race.Car(0).performance.drivingStyle;
        style.SetDrivingStyle(DrivingStyle.Attack);
        Assert.NotEqual(DrivingStyle.Attack, style.mode);
        style.SetDrivingStyle(DrivingStyle.SuperAttack);
        Assert.Equal(DrivingStyle.SuperAttack, style.mode);

        // An unknown boolean bonus is logged and the race still starts, unlike an unknown numeric
        // bonus or condition, which the next test expects to throw.
        Assert.Contains(race.Race.LoggedProblems, line => line.Contains("NO_SUCH_BONUS"));
        Assert.Equal("300007", race.Car(0).raceTraits.GetStrategyID());
    }

    [Theory]
    [InlineData("""[{ "ID": 1, "BonusesVals": { "NO_SUCH": 1 } }]""")]
    [InlineData("""[{ "ID": 1, "ConditionsBools": { "NO_SUCH": true } }]""")]
    public void A_trait_with_an_unknown_bonus_or_condition_is_rejected(string json) =>
        Assert.Throws<JsonException>(() =>
            new RaceTraitManager().Start(global::System.Text.Encoding.UTF8.GetBytes(json)));
}
