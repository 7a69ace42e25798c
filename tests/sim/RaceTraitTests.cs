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
    public void A_trait_gives_its_car_what_the_same_car_lacks_without_it(string truths, string values, string gains)
    {
        Assert.True(Figure(truths, values) > Figure(gains == "charge" ? truths : "", ""));

        float Figure(string truths, string values)
        {
            using var race = new TestRace(traits: $$"""[{ "ID": 1, "BonusesBools": { {{truths}} }, "BonusesVals": { {{values}} } }]""", players: 1,
                edit: (team, stats) => stats.Car1Traits = team == 0 ? [1] : []);
            var car = race.Car(0);
            race.RunUntil(() => gains is "way" or "charge" ? race.Race.Seconds > 20 : car.timer.lap == 3);
            return gains switch
            {
                "way" => car.distanceCovered, "charge" => car.ERSController.GetCharge01(), "tyres" => car.setup.tyreSet.GetCondition(),
                _ => -car.performance.GetImpact(SessionPerformance.Impacts.Tyres)!.timeCost,
            };
        }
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
