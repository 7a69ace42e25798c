/*
 * Checks the rules of the game mostly as plain calculations, without a running server or a test
 * career. The first tests cover prices, unlocking, calendar and contracts; the later ones build
 * RaceTeam objects with the Car helper or through ComputerTeams and compare their figures. They
 * share one static CareerContent, from which cards, traits, championships and contract rows are
 * read. The last test takes a driver card through its text form and back.
 */
using Backend;
using Career;
using static Career.DriverBalanceData;

namespace Tests;

public class RuleTests
{
    /// <summary>
    /// A single instance serves all tests of the class, so a test that altered it would change the
    /// results of others.
    /// </summary>
    private static readonly CareerContent Content = new();

    /// <summary>
    /// The percentage is held between -100 and 100: 150 makes the cost 0, not negative, and -150
    /// only doubles it. A fraction is dropped, so 999 less 10 percent is 899.1 and becomes 899.
    /// </summary>
    [Theory]
    [InlineData(1000, 15, 850)]
    [InlineData(1000, -15, 1150)]
    [InlineData(1000, 150, 0)]
    [InlineData(1000, -150, 2000)]
    [InlineData(999, 10, 899)]
    [InlineData(999, 0, 999)]
    public void A_percentage_makes_a_cost_cheaper_or_dearer_within_limits(int cost, int percentage, int result) =>
        Assert.Equal(result, FrontendBonuses.ModifyCostByPercentage(cost, percentage));

    /// <summary>
    /// The price falls in proportion to the points. With 250 of 1000 points a quarter of 400 is
    /// taken off, which leaves 300. Points beyond 1000 must not push the price below zero.
    /// </summary>
    [Theory]
    [InlineData(0, 400)]
    [InlineData(250, 300)]
    [InlineData(1000, 0)]
    [InlineData(5000, 0)]
    public void Each_point_makes_a_car_cheaper_until_it_is_free(int points, int price) =>
        Assert.Equal(price, VehicleRules.Price(new() { paddockTokens = 400, racePoints = 1000 }, points));

    /// <summary>
    /// Classes count downwards, so a class is completed when highestClass is below unlockClass.
    /// That counts only within the card's own series: in the fourth row class 0 is below 2, but
    /// series 1 comes before series 2 and the card stays closed.
    /// </summary>
    [Theory]
    [InlineData(2, 2, 3, 2, true)]    // the card belongs to an earlier series
    [InlineData(2, 2, 2, 1, true)]    // the card's class has been completed
    [InlineData(2, 2, 2, 2, false)]    // the player is still in the card's class
    [InlineData(2, 2, 1, 0, false)]
    [InlineData(0, 9, 0, 1, true)]    // cards of series 0 and class 9 are open from the start
    public void A_card_opens_when_its_class_is_completed(int unlockSeries, int unlockClass, int series, int highestClass, bool open) =>
        Assert.Equal(open, Unlocks.IsUnlocked(unlockSeries, unlockClass, series, highestClass));

    /// <summary>
    /// The numbers in upgraded are positions in the engine's list of traits: 0 is RS0, a good one,
    /// and 1 is DS20, a bad one. Without upgrades only DS20 works; with both upgraded only RS0
    /// does.
    /// </summary>
    [Theory]
    [InlineData(new int[0], new[] { "DS20" })]
    [InlineData(new[] { 0 }, new[] { "RS0", "DS20" })]
    [InlineData(new[] { 1 }, new string[0])]
    [InlineData(new[] { 0, 1 }, new[] { "RS0" })]
    public void Good_traits_of_an_engine_begin_with_their_upgrade_and_bad_ones_end_with_it(int[] upgraded, string[] active) =>
        Assert.Equal(active.Select(TraitIds.GetTraitIDFromDesignString), PlayerDeck.ActiveTraits(Content,
            new() { Traits = [TraitIds.GetTraitIDFromDesignString("RS0"), TraitIds.GetTraitIDFromDesignString("DS20")] }, new() { UpTraitIdxs = [.. upgraded] }));

    /// <summary>
    /// At exactly 02:00:00 the next change is already that of the following day, so the tick never
    /// returns the moment it was given. The last row crosses the end of a year.
    /// </summary>
    [Theory]
    [InlineData("2026-03-04 01:59:59", "2026-03-04 02:00:00")]
    [InlineData("2026-03-04 02:00:00", "2026-03-05 02:00:00")]
    [InlineData("2026-12-31 23:00:00", "2027-01-01 02:00:00")]
    public void The_day_turns_at_two(string now, string next)
    {
        // Parse leaves the kind unspecified, so it is set to UTC by hand. The comparison below is
        // unaffected, since equality of DateTime ignores the kind.
        var from = DateTime.SpecifyKind(DateTime.Parse(now), DateTimeKind.Utc);
        Assert.Equal(DateTime.Parse(next), Calendar.GetNextDailyTickTime(from));
        // The day index must rise by exactly one at the tick, so that both calendar functions
        // agree on when a day begins.
        Assert.Equal(Calendar.DayIndex(from) + 1, Calendar.DayIndex(Calendar.GetNextDailyTickTime(from)));
    }

    /// <summary>
    /// Levels count from zero and -1 means that none is completed. A threshold is reached with
    /// exactly its points: 299 completes the level at 100, which is index 1, and 300 completes
    /// index 2.
    /// </summary>
    [Theory]
    [InlineData(0, -1)]
    [InlineData(10, 0)]
    [InlineData(299, 1)]
    [InlineData(300, 2)]
    public void Points_of_an_event_climb_its_ladder(int points, int level) =>
        Assert.Equal(level, new EventLadderRewardData { levels = [new() { pointsRequired = 10 }, new() { pointsRequired = 100 }, new() { pointsRequired = 300 }] }
            .GetCompletedLevelForPoints(points));

    [Fact]
    public void Races_start_on_a_grid_that_begins_anew_at_midnight()
    {
        // The grid has steps of 600 seconds. 10:07:30 is 607.5 minutes after midnight and lies in
        // step 60, which began at 10:00. The race starts when that step ends, at 10:10.
        var (start, slot) = Calendar.NextSlot(new(2026, 3, 4, 10, 7, 30, DateTimeKind.Utc), 600);
        Assert.Equal((new DateTime(2026, 3, 4, 10, 10, 0), 60), (start, slot));
    }

    /// <summary>The highest rating at which drivers accept a medium offer. It depends on what the driver wants.</summary>
    [Theory]
    [InlineData("DC18", 71)]
    [InlineData("DC40", 59)]
    [InlineData("DC41", 75)]
    public void Drivers_judge_the_same_offer_by_their_taste(string driver, int highestRating)
    {
        // The offer is pay 2, staff 1 and length 2. It must reach the deal point of the given
        // rating and miss that of the next, which marks the exact limit.
        var worth = DriverRules.RateOffer(driver, 1, 2, 1, 2);
        Assert.True(worth >= Content.Balance.ContractRow(highestRating)!.DealPoint);
        Assert.True(worth < Content.Balance.ContractRow(highestRating + 1)!.DealPoint);
    }

    /// <summary>
    /// If the player improves his offer by two steps after each refusal, he can sign every driver before the driver's patience ends.
    /// </summary>
    [Fact]
    public void Whoever_listens_to_a_driver_signs_him() => Assert.All(Content.Cards.Drivers, driver =>
    {
        var terms = DriverRules.GetContractTerms(Content, driver.ID, new());
        // The talks begin with the lowest pay and staff and a length of 2, so each driver has to
        // be won over from there.
        var (pay, staff, length) = (0, 0, 2);
        // Each pass stands for one refused offer and uses up one point of patience. The loop ends
        // as soon as the rating of the offer reaches the driver's deal point.
        for (var timeout = terms.BasePatience; DriverRules.RateOffer(driver.ID, 1, pay, staff, length) < terms.DealPoint; timeout--)
        {
            Assert.True(timeout > 1, $"{driver.ID} leaves.");
            // The wish is asked again before the second step, because the first improvement may
            // change what the driver misses most. Any wish other than pay or staff shortens the
            // contract.
            for (var step = 0; step < 2; step++)
                switch (DriverRules.GetWish(driver.ID, pay, staff, length))
                {
                    case DriverTaste.Pay: pay++; break;
                    case DriverTaste.Staff: staff++; break;
                    default: length--; break;
                }
        }
    });

    /// <summary>
    /// Cars from this helper differ only in driver and traits, so differences between two teams
    /// come from those alone. Each call creates a new car, which a test may alter freely.
    /// </summary>
    private static RaceCar Car(string driver, params string[] traits) => new()
    {
        Driver = Content.Driver(driver)!, DriverTraits = [.. traits.Select(TraitIds.GetTraitIDFromDesignString)],
        Engine = Content.Engine("EC0")!,
        PartsPerformance = 6, PartsReliability = 210, PitTime = 3,
    };

    [Fact]
    public void A_new_team_stands_in_the_middle_of_its_first_field()
    {
        var team = new RaceTeam(Content, Car("DC18"), Car("DC40"));
        Assert.Equal((196, 69, 50), (team.GetPerformance(0), team.GetReliability(0), team.GetFuelEfficiency(0)));
        Assert.Equal(0.3f, team.GetPerformance01(0, 0), 3);
        Assert.Equal(30 + 45, team.GetQualifyingPower(0, 0));
    }

    [Theory]
    [InlineData(1, 2, 17)]
    [InlineData(99, 1, 17)]
    [InlineData(99, 30, 6)]
    [InlineData(36, 35, 1)]
    [InlineData(98, 99, 1)]
    public void A_sponsor_asks_the_weak_for_less_than_the_strong(int car1, int car2, int place)
    {
        // Nine rivals have powers from 20 to 36 in the first car and 21 to 37 in the second, which
        // makes 20 cars with the player's two.
        var field = Enumerable.Range(0, 9).Select(i => new PrepareTeamData { PlayFabId = $"{i}", Car1QPower = 20 + 2 * i, Car2QPower = 21 + 2 * i })
            .Append(new() { PlayFabId = "player", Car1QPower = car1, Car2QPower = car2 }).ToList();
        // The place of the player's weaker car counts, moved by -3 and never better than 1. With
        // 99 and 30, eight cars are stronger than 30, so it is ninth and the target is 6; the
        // rival with equal power doesn't count against it. With 98 and 99 the weaker car is
        // second, and 2 - 3 is raised to 1.
        Assert.Equal(place, SponsorTarget.Of(field, "player", -3));
        // A player who isn't in the field gets 0, which is no place at all.
        Assert.Equal(0, SponsorTarget.Of(field, "spectator", 0));
    }

    [Fact]
    public void Traits_help_their_driver_his_team_mate_and_the_stop()
    {
        var team = new RaceTeam(Content, Car("DC18", "DS3", "DS54"), Car("DC40", "DS63"));
        Assert.Equal(54 + 8, team.GetDriverStat(0, DriverStats.Overtaking));
        Assert.Equal(48 + 1 + 3, team.GetDriverOverall(0));    // his own trait lifts the mean by one, the team-mate's by three
        // The helper gives every car a pit time of 3, so the traits together save five tenths.
        Assert.Equal(2.5f, team.GetPitTime(0), 3);
    }

    [Fact]
    public void Every_trait_adds_what_stands_on_it()
    {
        // Maps the name of a bonus to the figure it should move. The pit time is multiplied by
        // -10, because a bonus in tenths makes the time shorter: 5 tenths turn 3 into 2.5, and -25
        // less -30 is 5.
        Dictionary<string, Func<RaceTeam, double>> figures = new()
        {
            ["OV"] = team => team.GetDriverStat(0, DriverStats.Overtaking), ["DF"] = team => team.GetDriverStat(0, DriverStats.Defending),
            ["SM"] = team => team.GetDriverStat(0, DriverStats.Smoothness), ["SP"] = team => team.GetDriverStat(0, DriverStats.Race),
            ["QLY"] = team => team.GetDriverStat(0, DriverStats.Qualifying), ["RS"] = team => team.GetDriverStat(0, DriverStats.Starts),
            ["PERF"] = team => team.GetPerformance(0), ["REL"] = team => team.GetReliability(0), ["PIT_TIME_TENTHS"] = team => -10 * team.GetPitTime(0),
            ["RATING"] = team => team.GetDriverOverall(0), ["TMRATING"] = team => team.GetDriverOverall(1),
        };
        Assert.All(Content.StatsTraits.Values.Where(trait => trait is { SN: false, BC: null, EN: null }), trait =>
        {
            var car = Car("DC18");
            car.DriverTraits = [trait.ID];
            // Two teams are compared that differ only in this trait. A bonus whose name is missing
            // from figures is skipped, so a new kind of bonus is measured only once it has an
            // entry there.
            foreach (var (bonus, value) in trait.B)
                if (figures.TryGetValue(bonus, out var figure)) Assert.Equal(value, figure(new(Content, car, Car("DC40"))) - figure(new(Content, Car("DC18"), Car("DC40"))), 3);
            // With a cost of 100, a reduction by an amount and one by a percentage are both simply
            // subtracted from 100. A trait without such a bonus must leave the cost at 100.
            var card = new DriverCardState { Contract = new() { Cost = 100 }, TemporaryTraits = [new() { ID = trait.ID }] };
            Assert.Equal((100 - trait.B.GetValueOrDefault("CONTRACTCOST"), 100 - trait.B.GetValueOrDefault("CONTRACT_COST_PCT")),
                (DriverRules.GetRenewalCost(Content, "DC18", card), DriverRules.GetSigningCost(Content, "DC18", card, 100, default)));
        });
    }

    [Fact]
    public void Conditions_of_traits_are_judged_on_both_cars()
    {
        var (first, second) = (Car("DC18", "DS60"), Car("DC40", "DS57"));
        Assert.Equal(0, new RaceTeam(Content, first, second).TraitBonus(0, "SP"));    // this trait needs the better car, and both cars are equal
        Assert.Equal(0, new RaceTeam(Content, first, second).TraitBonus(1, "RATING"));    // this trait needs a team-mate from the same country
        // The team is built anew for each check. One more point of performance is enough to make
        // the first car the better one.
        first.PartsPerformance++;
        Assert.Equal(10, new RaceTeam(Content, first, second).TraitBonus(0, "SP"));
        // Putting the same driver into both cars is a simple way to get two drivers from one
        // country.
        Assert.Equal(4, new RaceTeam(Content, first, Car("DC18", "DS57")).TraitBonus(1, "RATING"));
    }

    [Fact]
    public void Now_and_then_a_computer_car_starts_a_race_in_trouble_and_never_a_player_s()
    {
        var team = new ComputerTeams(Content).Build(Content.Championship(10)!, 3, 1, 7);
        // The same team is raced 1000 times under the id of a computer team and under an unknown
        // one, with the race number as the only change. A reliability below 50 in the second car
        // counts as trouble.
        int[] inTrouble = [.. new[] { ComputerTeams.Id(10, 1), "somebody" }.Select(id => Enumerable.Range(1, 1000)
            .Count(race => VLTShared.Json.Read<VLTShared.TeamRaceStats>(Teams.RaceDeck(id, team, 3, (ulong)race).RaceDeck).Car2Stats!.REL < 50))];
        // Trouble should strike in about three races of a hundred. The wide range allows for
        // chance.
        Assert.InRange(inTrouble[0], 15, 45);
        Assert.Equal(0, inTrouble[1]);
    }

    [Fact]
    public void Computer_teams_stay_themselves_and_within_their_championship()
    {
        var championship = Content.Championship(10)!;
        var teams = Enumerable.Range(1, ComputerTeams.Count)
            .Select(rival => new ComputerTeams(Content).Build(championship, 3, rival, 7)).ToArray();
        Assert.All(teams, team => Assert.InRange(team.GetPerformance(0), championship.PerformanceMin - 2,
            championship.PerformanceMax + 2));
        Assert.All(teams, team => Assert.InRange(team.GetDriverOverall(0), championship.DriverOVRMin - 3,
            championship.DriverOVRMax + 6));
        // Building the same rival again from the same values must give the same result, so a
        // computer team can be rebuilt instead of remembered.
        Assert.Equal(teams[0].GetRaceStats(3).Q1, new ComputerTeams(Content).Build(championship, 3, 1, 7).GetRaceStats(3).Q1);

        // A driver whom the player has hired no longer drives against him, and nobody drives for two teams.
        string[] Drivers(params string[] hired) => [.. Enumerable.Range(1, ComputerTeams.Count)
            .SelectMany(rival => new ComputerTeams(Content).Build(championship, 3, rival, 7, 0, hired).Cars).Select(car => car.Driver.ID)];
        var left = teams[3].Cars[0].Driver.ID;
        // Distinct and Intersect would lose an entry for any driver who sat in two cars. One fewer
        // than the full field therefore shows both that no driver appears twice and that hiring
        // one leaves the others in the championship.
        Assert.Equal(Drivers().Length - 1, Drivers(left).Distinct().Intersect(Drivers()).Count());
        Assert.DoesNotContain(left, Drivers(left));

        // The deck, which is sent to other players' games, has the same value.
        var deck = new ComputerTeams(Content).Deck(teams[0]);
        // The deck carries a card's item id and upgrades rather than finished figures. The basic
        // race value of the content plus the upgrade at index 3 must give the value the team
        // itself uses.
        Assert.Equal(teams[0].Cars[0].BaseStat(DriverStats.Race),
            Content.Driver(deck.Drivers[0].ItemId)!.GetStat(DriverStats.Race) + deck.Drivers[0].Upgrades[3]);
    }

    [Fact]
    public void A_driver_card_keeps_its_state_through_text_and_survives_bad_values()
    {
        var card = new DriverCardState { Level = 3, Stats = [1, 2, 3, 4, 5, 6], ContractRaceCount = 7, DealOffer = [50, 1, 2, 3, 4], InHire = true, Renew = false };
        var data = card.Write();
        // Both cards are compared as JSON, which covers their written contents in one step, lists
        // included.
        Assert.Equal(VLTShared.Json.Write(card), VLTShared.Json.Write(DriverCardState.Read(data)));

        // A list of the wrong length is replaced by six zeros as a whole, not filled up, and an
        // unreadable number becomes 0. The capital letter in "True" must still be understood.
        data["Stats"] = "[1,2]";
        data["XP"] = "many";
        data["InHire"] = "True";
        var read = DriverCardState.Read(data);
        Assert.Equal([0, 0, 0, 0, 0, 0], read.Stats);
        Assert.Equal((0, true), (read.XP, read.InHire));
    }
}
