using System.Text.Json;
using VLTShared;

namespace Tests;

public class RaceTraitTests
{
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

    private static TestRace With(int[] first, int[]? second = null) => new(
        traits: Traits, players: 1, edit: (i, team) =>
        {
            if (i == 0) (team.Car1Traits, team.Car2Traits) = (first, second ?? []);
        });

    [Theory]
    [InlineData(0, 1)]
    [InlineData(1, 0)]
    public void What_a_driver_gives_to_his_team_mates_start_is_there_when_the_lights_go_out(int giver, int taker)
    {
        Assert.True(Starts([5]) > Starts([]));

        float Starts(int[] traits)
        {
            using var race = giver == 0 ? With(traits) : With([], traits);
            return race.Car(taker).driver.stats.starts;
        }
    }

    [Fact]
    public void A_bonus_counts_only_while_its_conditions_hold()
    {
        using var race = With([1, 2, 99]);
        var car = race.Car(0);
        var traits = car.raceTraits;
        Assert.Equal(0.1f, traits.GetBonusModifier(RaceTraitShared.TraitBonus.LAP_TIME), 3);
        Assert.Equal(0.3f, traits.GetNetModifierIgnoreConditions(RaceTraitShared.TraitBonus.LAP_TIME), 3);
        Assert.Equal(-0.1f, car.performance.GetImpact(SessionPerformance.Impacts.RaceTraitsPerformance)!.timeCost, 3);

        race.RunUntil(() => car.timer.lap == 1);
        car.strategy.OrderPit(true, SessionStrategy.TyreOption.Second, false, false, 0);
        race.RunUntil(() => car.timer.stops == 1);
        race.Race.RunFrame();
        Assert.Equal(0, traits.GetBonusModifier(RaceTraitShared.TraitBonus.PIT_TIME));
    }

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
    public void A_trait_gives_its_car_what_the_same_car_lacks_without_it(string truths, string values, string gains)
    {
        Assert.True(Figure(truths, values) > Figure(gains == "charge" ? truths : "", ""));

        float Figure(string truths, string values)
        {
            using var race = new TestRace(traits: $$"""[{ "ID": 1, "BonusesBools": { {{truths}} }, "BonusesVals": { {{values}} } }]""", players: 1,
                // No driver has the skill for starts. Otherwise others could start as well by luck, and hold this car up later on.
                edit: (team, stats) => (stats.Car1Traits, stats.Driver1Stats!.RS) = (team == 0 ? [1] : [], 0));
            var car = race.Car(0);
            race.RunUntil(() => gains switch { "way" => race.Race.Seconds > 3, "charge" => race.Race.Seconds > 20, _ => car.timer.lap == 2 });
            return gains switch
            {
                "way" => car.distanceCovered, "charge" => car.ERSController.GetCharge01(), "tyres" => car.setup.tyreSet.GetCondition(),
                "fuel" => car.performance.fuel.GetFuelDistance(), "crew" => -car.setup.ExpectTime(true, true), "care" => AfterStop(car.performance.carCondition),
                _ => -car.performance.GetImpact(SessionPerformance.Impacts.Tyres)!.timeCost,
            };
        }

        static float AfterStop(CarCondition condition)
        {
            condition.ReduceCarCondition(0.3f);
            condition.OnPitComplete();
            return condition.carConditionNormalized;
        }
    }

    [Fact]
    public void A_condition_holds_while_it_is_as_it_says()
    {
        var stopped = new int[20];
        // Each trait condition sets one bit of a bonus value that has no effect in the race, so that the test can read which conditions hold.
        (string Name, Func<RacingVehicle, SessionManager, bool> Holds)[] conditions =
        [
            ("FIRST_LAP", (car, _) => car.timer.lap == 0), ("LAST_LAP", (car, race) => car.timer.lap + 1 >= race.lapCount),
            ("RACE_FIRST_HALF", (_, race) => race.GetNormalizedSessionTime() < 0.5f), ("WET_TRACK", (_, race) => race.currentSessionWeather.GetNormalizedTrackWater() > 0),
            ("LEADER", (car, race) => race.standings[0] == car), ("PODIUM", (car, race) => race.standings.IndexOf(car) < 3),
            ("BEHIND_TEAMMATE", (car, race) => race.standings.FindIndex(other => other.id / 2 == car.id / 2) < race.standings.IndexOf(car)),
            ("FIRST_PIT", (car, _) => car.timer.stops == 0), ("OUT_LAP", (car, _) => stopped[car.id] > 0 && stopped[car.id] == car.timer.lap),
        ];
        var traits = conditions.Select((condition, i) => $$"""{ "ID": {{i + 1}}, "BonusesVals": { "FORECASTING": {{1 << i}} }, "ConditionsBools": { "{{condition.Name}}": true } }""");
        using var race = new TestRace(new RaceSetup(Circuit.ECircuit.Tondela) { Laps = 8, WeatherCurve = 2 }, traits: $"[{string.Join(',', traits)}]",
            edit: (_, team) => team.Car1Traits = team.Car2Traits = [.. Enumerable.Range(1, conditions.Length)]);
        var (wrongFor, seen) = (new int[20, conditions.Length], new HashSet<(int, bool)>());
        race.Race.RunToEnd(() =>
        {
            foreach (var car in race.Cars)
            {
                if (car.pathController.IsOnPitlanePath()) stopped[car.id] = car.timer.lap;
                if (car.behaviourManager.isOutOfRace || car.timer.hasSeenChequeredFlag || car.pathController.IsOnPitlanePath()) continue;
                var lit = (int)car.raceTraits.GetBonusModifier(RaceTraitShared.TraitBonus.FORECASTING);
                for (var i = 0; i < conditions.Length; i++)
                {
                    var holds = conditions[i].Holds(car, race.Session);
                    seen.Add((i, holds));
                    // A condition may be wrong for up to a second, because standings are up to a second old.
                    wrongFor[car.id, i] = (lit >> i & 1) == 1 == holds ? 0 : wrongFor[car.id, i] + 1;
                    Assert.True(wrongFor[car.id, i] < 60, $"{conditions[i].Name} on lap {car.timer.lap}");
                }
            }
        });
        Assert.Equal(2 * conditions.Length, seen.Count);
    }

    [Fact]
    public void A_gift_to_the_team_mate_reaches_him_and_stays()
    {
        using var plain = With([], []);
        using var race = With([], [3]);
        for (var i = 0; i < 3; i++) race.Race.RunFrame();
        Assert.Equal(plain.Car(0).driver.stats.overtaking + 0.2f, race.Car(0).driver.stats.overtaking, 3);
        Assert.Equal(plain.Car(1).driver.stats.overtaking, race.Car(1).driver.stats.overtaking, 3);
    }

    [Fact]
    public void A_driving_style_from_a_trait_takes_the_place_of_the_ordinary_one()
    {
        using var race = With([4, 300007]);
        var style = race.Car(0).performance.drivingStyle;
        style.SetDrivingStyle(DrivingStyle.Attack);
        Assert.NotEqual(DrivingStyle.Attack, style.mode);
        style.SetDrivingStyle(DrivingStyle.SuperAttack);
        Assert.Equal(DrivingStyle.SuperAttack, style.mode);

        Assert.Contains(race.Race.Complaints, line => line.Contains("NO_SUCH_BONUS"));
        Assert.Equal("300007", race.Car(0).raceTraits.GetStrategyID());
    }

    [Theory]
    [InlineData("""[{ "ID": 1, "BonusesVals": { "NO_SUCH": 1 } }]""")]
    [InlineData("""[{ "ID": 1, "ConditionsBools": { "NO_SUCH": true } }]""")]
    public void An_unknown_name_that_would_change_what_a_trait_is_worth_is_refused(string json) =>
        Assert.Throws<JsonException>(() => new RaceTraitManager().Start(global::System.Text.Encoding.UTF8.GetBytes(json)));
}
