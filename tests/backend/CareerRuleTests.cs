/*
 * Checks the rules of the game by calling them directly, without a server or a career. Simple
 * rules get tables of inputs and results, mostly at the limits where a result changes. The race
 * tests build cars with Car, put two of them into a RaceTeam and read the ratings that follow from
 * engine, parts, drivers and traits. Tests of drivers, materials and computer teams run over the
 * game's own content, so a change of that content can fail them too.
 */
using Backend;
using Career;
using static Career.DriverBalanceData;

namespace Tests;

public class CareerRuleTests
{
    /// <summary>
    /// All tests share this content, because xUnit creates a new instance of the class for each
    /// test and would otherwise load it each time. Tests must therefore not modify it.
    /// </summary>
    private static readonly GameContent Content = new();

    [Fact]
    public void The_bonuses_of_a_replaced_engineer_end()
    {
        // The position in the list is the bonus type. Setup must replace the whole list: type 1
        // had a bonus of 3, the new engineer has none for it, and the result is 0, not 3.
        var bonuses = new FrontendBonuses(new() { FrontendBonuses = [null, 3] });
        bonuses.Setup(new() { FrontendBonuses = [2, null] });
        Assert.Equal((2, 0), (bonuses.GetBonus(0), bonuses.GetBonus((FrontendBonuses.Type)1)));
    }

    /// <summary>
    /// A positive percentage lowers the cost and a negative one raises it. The percentage is
    /// limited to the range from -100 to 100, so 150 makes the cost 0 instead of negative, and -150
    /// only doubles it. The result is a whole number: 999 less 10 percent is 899.1, which gives
    /// 899.
    /// </summary>
    [Theory]
    [InlineData(1000, 15, 850)]
    [InlineData(1000, -15, 1150)]
    [InlineData(1000, 150, 0)]
    [InlineData(1000, -150, 2000)]
    [InlineData(999, 10, 899)]
    [InlineData(999, 0, 999)]
    public void A_bonus_changes_a_cost_by_at_most_100_percent(int cost, int percentage, int result) =>
        Assert.Equal(result, FrontendBonuses.ModifyCostByPercentage(cost, percentage));

    [Fact]
    public void An_event_ends_with_its_last_day_unless_it_has_no_start_date()
    {
        // A start of 0 is a real date, 1 January 1970, and not a missing one. Two days of
        // 86,400,000 ms each end at midnight on 3 January, the first moment after the event.
        var weekend = new EventDataEntry { startDateUTCMS = 0, durationDays = 2 };
        Assert.Equal(172_800_000, weekend.GetEndDateUTCMS());
        Assert.Equal(new DateTime(1970, 1, 3), weekend.EndTime);

        // Without a start, the end is -1 in milliseconds and null as a date, so callers must check
        // for these before they compare times.
        var withoutDate = new EventDataEntry { durationDays = 2 };
        Assert.Equal(-1, withoutDate.GetEndDateUTCMS());
        Assert.Null(withoutDate.EndTime);
    }

    /// <summary>
    /// The price falls in proportion to the points: 250 of 1000 points take a quarter off 400,
    /// which leaves 300. More points than needed must not make it negative.
    /// </summary>
    [Theory]
    [InlineData(0, 400)]
    [InlineData(250, 300)]
    [InlineData(1000, 0)]
    [InlineData(5000, 0)]
    public void Points_won_in_races_lower_the_price_of_a_car_until_it_is_free(int points, int price) =>
        Assert.Equal(price, VehiclePricing.Price(new() { paddockTokens = 400, racePoints = 1000 }, points));

    /// <summary>
    /// Class numbers fall as the player rises, so class 2 is completed once the highest class is 1.
    /// A later series opens the card whatever the class is, and an earlier series keeps it closed
    /// even at class 0.
    /// </summary>
    [Theory]
    [InlineData(2, 2, 3, 2, true)] // the card belongs to an earlier series
    [InlineData(2, 2, 2, 1, true)] // the card's class has been completed
    [InlineData(2, 2, 2, 2, false)] // the player is still in the card's class
    [InlineData(2, 2, 1, 0, false)]
    [InlineData(0, 9, 0, 1, true)] // cards of series 0 and class 9 are open from the start
    public void A_card_is_unlocked_when_its_championship_class_is_completed(int requiredSeries, int requiredClass,
        int series, int highestClass, bool open) =>
        Assert.Equal(open, Unlocks.IsItemUnlocked(requiredSeries, requiredClass, series, highestClass));

    /// <summary>Beside each material, the game shows the first series in which the player can find it.</summary>
    [Fact]
    public void Materials_are_found_in_every_championship_of_the_series_that_the_game_shows()
    {
        // The full rule looks at series and class, but the game shows only the series. Both must
        // agree for each championship, so a material whose class requirement closes it in some
        // championship of its own series fails here.
        foreach (var series in Content.Ladder.Series)
        foreach (var championship in series.Championships.Select(id => Content.Championship(id)!))
            Assert.All(Content.BalancingValues.DevelopmentItemBalance, material => Assert.Equal(
                series.ID >= material.unlocksAtSeries,
                Unlocks.IsItemUnlocked(material.unlocksAtSeries, (int)material.unlocksAtClass, series.ID,
                    (int)championship.Class)));
    }

    /// <summary>
    /// Index 0 is the good trait RS0 and index 1 the bad trait DS20. A good trait is inactive until
    /// its index is upgraded, and a bad one is active until then. Upgrading only index 1 therefore
    /// leaves no active trait at all.
    /// </summary>
    [Theory]
    [InlineData(new int[0], new[] { "DS20" })]
    [InlineData(new[] { 0 }, new[] { "RS0", "DS20" })]
    [InlineData(new[] { 1 }, new string[0])]
    [InlineData(new[] { 0, 1 }, new[] { "RS0" })]
    public void An_upgrade_activates_a_good_engine_trait_and_removes_a_bad_one(int[] upgradedTraitIndices,
        string[] active) =>
        Assert.Equal(active.Select(TraitIds.GetTraitIDFromDesignString),
            RaceCarBuilder.GetActiveTraitIds(Content,
                new()
                {
                    Traits = [TraitIds.GetTraitIDFromDesignString("RS0"), TraitIds.GetTraitIDFromDesignString("DS20")]
                }, new() { UpgradedTraitIndices = [.. upgradedTraitIndices] }));

    [Theory]
    [InlineData("2026-03-04 01:59:59", "2026-03-04 02:00:00")]
    [InlineData("2026-03-04 02:00:00", "2026-03-05 02:00:00")]
    [InlineData("2026-12-31 23:00:00", "2027-01-01 02:00:00")]
    public void A_new_day_begins_at_two_in_the_morning(string now, string next)
    {
        // Parse returns a time without a kind. SpecifyKind marks it as UTC without shifting the
        // clock, which ToUniversalTime would do on a computer in another time zone.
        var from = DateTime.SpecifyKind(DateTime.Parse(now), DateTimeKind.Utc);
        // The expected time has no kind, which doesn't matter, because DateTime equality compares
        // only the ticks. At exactly 02:00:00 the new day has already begun, so the next one is 24
        // hours away.
        Assert.Equal(DateTime.Parse(next), DayAndWeekCalculator.GetNextDailyTickTime(from));
        // The day index must change at the same moment as the tick, by exactly one, even across
        // the end of a year.
        Assert.Equal(DayAndWeekCalculator.DayIndex(from) + 1,
            DayAndWeekCalculator.DayIndex(DayAndWeekCalculator.GetNextDailyTickTime(from)));
    }

    /// <summary>
    /// The result is the index of the last level reached, with -1 for none. Reaching the exact
    /// number is enough: 299 points give level 1, and 300 give level 2.
    /// </summary>
    [Theory]
    [InlineData(0, -1)]
    [InlineData(10, 0)]
    [InlineData(299, 1)]
    [InlineData(300, 2)]
    public void Event_points_unlock_reward_levels(int points, int level) =>
        Assert.Equal(level, new EventLadderRewardData
            {
                levels = [new() { pointsRequired = 10 }, new() { pointsRequired = 100 }, new() { pointsRequired = 300 }]
            }
            .GetCompletedLevelForPoints(points));

    [Fact]
    public void Races_start_at_fixed_intervals_counted_from_midnight()
    {
        // 10:07:30 is 36,450 seconds after midnight, and 36,450 / 600 = 60.75. Slot 60 is
        // therefore running, and the next start is at 61 * 600 = 36,600 seconds, which is 10:10.
        // The returned slot is the one that ends at the returned start.
        var (start, slot) = DayAndWeekCalculator.GetNextTimeSlot(new(2026, 3, 4, 10, 7, 30, DateTimeKind.Utc), 600);
        Assert.Equal((new DateTime(2026, 3, 4, 10, 10, 0), 60), (start, slot));
    }

    /// <summary>
    /// All drivers get the same contract offer. The higher a driver's overall rating is, the more he demands:
    /// <paramref name="maxDriverRatingToSign"/> is the last rating at which he still accepts. It differs from driver
    /// to driver, because some want more money and others a shorter contract.
    /// </summary>
    [Theory]
    [InlineData("DC18", 71)]
    [InlineData("DC40", 59)]
    [InlineData("DC41", 75)]
    public void Drivers_value_the_same_contract_offer_differently(string driver, int maxDriverRatingToSign)
    {
        // The last three numbers are pay, staff and length, in the order that the negotiation test
        // below uses.
        var offerRating = DriverCareerRules.RateOffer(driver, new(1, 2, 1, 2));
        Assert.True(offerRating
            >= Content.BalancingValues.GetContractTermsForOverallRating(maxDriverRatingToSign)!.DealPoint);
        // Together with the check above, this fixes the exact limit: DC18 signs at a rating of 71
        // and refuses at 72. The table of terms must also have an entry for the rating after the
        // limit, or the test ends with an exception.
        Assert.True(offerRating < Content.BalancingValues.GetContractTermsForOverallRating(maxDriverRatingToSign + 1)!
            .DealPoint);
    }

    /// <summary>
    /// After each refusal, the player makes two improvements to his offer, always in what the driver wants most.
    /// In this way, he can sign every driver before the driver's patience ends.
    /// </summary>
    [Fact]
    public void Every_driver_signs_if_the_player_follows_his_wishes() => Assert.All(Content.Cards.Drivers, driver =>
    {
        var terms = new CareerDriver(Content, driver.ID, new()).ContractTerms;
        var pay = 0;
        var staff = 0;
        var length = 2;
        // Each pass stands for one refused offer and costs one patience. An offer is accepted as
        // soon as its rating reaches DealPoint, so an opening offer that is good enough skips the
        // loop.
        for (var patienceLeft = terms.BasePatience;
            DriverCareerRules.RateOffer(driver.ID, new(1, pay, staff, length)) < terms.DealPoint;
            patienceLeft--)
        {
            // A refusal at a patience of 1 is the last one. With a patience of 3, the player can
            // improve his offer after the first and second refusals, and the third offer must
            // succeed.
            Assert.True(patienceLeft > 1, $"{driver.ID} leaves.");
            // The question is asked again for the second step, because the first improvement can
            // change what the driver wants most.
            for (var step = 0; step < 2; step++)
                switch (DriverCareerRules.GetMostWantedOfferImprovement(driver.ID, new(1, pay, staff, length)))
                {
                    case ContractPriority.Pay:
                        pay++;
                        break;
                    case ContractPriority.Staff:
                        staff++;
                        break;
                    // Every other priority is answered with a shorter contract, which is why the
                    // length starts at 2 and only goes down.
                    default:
                        length--;
                        break;
                }
        }
    });

    /// <summary>
    /// Engine and part values are the same for each car, so cars differ only by driver and traits.
    /// Each call returns a new object, which lets a test change one car without affecting another.
    /// </summary>
    private static RaceCar Car(string driver, params string[] traits) => new()
    {
        Driver = Content.Driver(driver)!, DriverTraitIds = [.. traits.Select(TraitIds.GetTraitIDFromDesignString)],
        Engine = Content.Engine("EC0")!,
        PartsPerformance = 6, PartsReliability = 210, PitTime = 3,
    };

    [Fact]
    public void A_cars_ratings_are_calculated_from_its_engine_and_parts_and_driver()
    {
        var team = new RaceTeam(Content, Car("DC18"), Car("DC40"));
        Assert.Equal((196, 69, 50), (team.GetPerformance(0), team.GetReliability(0), team.GetFuelEfficiency(0)));
        Assert.Equal(0.3f, team.GetPerformance01(0, 0), 3);
        // Qualifying power is the sum of a share from the car and a share from the driver, here 30
        // + 45 = 75.
        const int carPower = 30, driverPower = 45;
        Assert.Equal(carPower + driverPower, team.GetQualifyingPower(0, 0));
    }

    [Theory]
    [InlineData(1, 2, 17)]
    [InlineData(99, 1, 17)]
    [InlineData(99, 30, 6)]
    [InlineData(36, 35, 1)]
    [InlineData(98, 99, 1)]
    public void A_sponsor_expects_a_better_place_from_a_stronger_team(int car1, int car2, int place)
    {
        // The nine rivals have 18 cars whose powers are 20 to 37, each occurring once. With the
        // player's two cars, the field has 20 places.
        var field = Enumerable.Range(0, 9).Select(i => new PrepareTeamData
                { PlayFabId = $"{i}", Car1QPower = 20 + 2 * i, Car2QPower = 21 + 2 * i })
            .Append(new() { PlayFabId = "player", Car1QPower = car1, Car2QPower = car2 }).ToList();
        // The expected places fit the place of the player's weaker car minus 3, but at least 1.
        // With 99 and 30, eight cars are stronger than the weaker one, and a tie counts in the
        // player's favour, so place 9 gives target 6. With 98 and 99, place 2 would give -1 and
        // becomes 1.
        Assert.Equal(place, SponsorTargetRules.GetTargetPlace(field, "player", -3));
        // A player who isn't in the field has no place, which is reported as 0.
        Assert.Equal(0, SponsorTargetRules.GetTargetPlace(field, "spectator", 0));
    }

    [Fact]
    public void Drivers_traits_improve_their_skills_their_team_mate_and_their_pit_stops()
    {
        var team = new RaceTeam(Content, Car("DC18", "DS3", "DS54"), Car("DC40", "DS63"));
        const int overtaking = 54, overtakingBoost = 8;
        Assert.Equal(overtaking + overtakingBoost, team.GetDriverStat(0, DriverStats.Overtaking));
        // The rating of car 0 includes a bonus from the trait of the other car's driver: 48 + 1 +
        // 3 = 52.
        const int rating = 48, ownTraitBoost = 1, teamMatesTraitBoost = 3;
        Assert.Equal(rating + ownTraitBoost + teamMatesTraitBoost, team.GetDriverOverallRating(0));
        Assert.Equal(2.5f, team.GetPitTime(0), 3);
    }

    [Fact]
    public void Every_trait_has_its_stated_effect()
    {
        // Each entry tells where the effect of a bonus can be measured. Most look at car 0, which
        // carries the trait, but TMRATING must show on the other car. The pit time is multiplied
        // by -10, because a bonus of 5 tenths shortens it by 0.5 and the difference should come
        // out as +5.
        Dictionary<string, Func<RaceTeam, double>> valueGettersByBonus = new()
        {
            ["OV"] = team => team.GetDriverStat(0, DriverStats.Overtaking),
            ["DF"] = team => team.GetDriverStat(0, DriverStats.Defending),
            ["SM"] = team => team.GetDriverStat(0, DriverStats.Smoothness),
            ["SP"] = team => team.GetDriverStat(0, DriverStats.Race),
            ["QLY"] = team => team.GetDriverStat(0, DriverStats.Qualifying),
            ["RS"] = team => team.GetDriverStat(0, DriverStats.Starts),
            ["PERF"] = team => team.GetPerformance(0),
            ["REL"] = team => team.GetReliability(0),
            ["PIT_TIME_TENTHS"] = team => -10 * team.GetPitTime(0),
            ["RATING"] = team => team.GetDriverOverallRating(0),
            ["TMRATING"] = team => team.GetDriverOverallRating(1),
        };
        Assert.All(Content.StatsTraitsById.Values.Where(trait => trait is { SN: false, BC: null, EN: null }), trait =>
        {
            var car = Car("DC18");
            car.DriverTraitIds = [trait.ID];
            // Two teams that differ only in this trait are compared, so the difference is the
            // effect of the trait alone. Bonuses without an entry in the dictionary are skipped.
            foreach (var (bonus, value) in trait.B)
                if (valueGettersByBonus.TryGetValue(bonus, out var getValue))
                    Assert.Equal(value,
                        getValue(new(Content, car, Car("DC40"))) - getValue(new(Content, Car("DC18"), Car("DC40"))), 3);
            // Contract bonuses act on the driver's costs, not on the car. Both costs start at 100,
            // so a percentage equals the amount it takes off, and a trait without such a bonus
            // counts as 0 and leaves 100.
            var driver = new CareerDriver(Content, "DC18",
                new() { Contract = new() { Cost = 100 }, TemporaryTraits = [new() { ID = trait.ID }] });
            Assert.Equal(
                (100 - trait.B.GetValueOrDefault("CONTRACTCOST"), 100 - trait.B.GetValueOrDefault("CONTRACT_COST_PCT")),
                (driver.RenewalCost, driver.GetSigningCost(100, default)));
        });
    }

    [Fact]
    public void Traits_with_conditions_take_both_cars_into_account()
    {
        var first = Car("DC18", "DS60");
        var second = Car("DC40", "DS57");
        // The first trait needs the better car, and both cars are equal.
        Assert.Equal(0, new RaceTeam(Content, first, second).TraitBonus(0, "SP"));
        // The second one needs a team-mate from the same country.
        Assert.Equal(0, new RaceTeam(Content, first, second).TraitBonus(1, "RATING"));
        // One point is enough to make the first car the better one. Each check builds a new
        // RaceTeam, so it sees the cars as they are at that moment.
        first.PartsPerformance++;
        Assert.Equal(10, new RaceTeam(Content, first, second).TraitBonus(0, "SP"));
        // The same driver in both cars is the simplest pair from one country.
        Assert.Equal(4, new RaceTeam(Content, first, Car("DC18", "DS57")).TraitBonus(1, "RATING"));
    }

    [Fact]
    public void Only_computer_teams_cars_sometimes_start_with_low_reliability()
    {
        // The deck is made from the same team under two IDs below, first its own computer team ID
        // and then an ordinary one, so only the ID can explain a different result.
        var team = new ComputerTeams(Content).Build(Content.Championship(10)!, 3, 1, 7);
        int[] unreliableCarCounts =
        [
            .. new[] { ComputerTeams.Id(10, 1), "somebody" }.Select(id => Enumerable.Range(1, 1000)
                .Count(race =>
                    VLTShared.Json
                        .Read<VLTShared.TeamRaceStats>(
                            RaceTeamBuilder.CreateRaceDeck(id, team, 3, (ulong)race).RaceDeck)
                        .Car2Stats!.REL < 50))
        ];
        // Between 1.5 and 4.5 percent of the 1000 races may have a second car with a reliability
        // below 50. For the other ID, not a single one may.
        Assert.InRange(unreliableCarCounts[0], 15, 45);
        Assert.Equal(0, unreliableCarCounts[1]);
    }

    [Fact]
    public void Computer_teams_are_always_the_same_and_fit_their_championship()
    {
        var championship = Content.Championship(10)!;
        // Team numbers start at 1, so teams[0] is team 1.
        var teams = Enumerable.Range(1, ComputerTeams.Count)
            .Select(teamNumber => new ComputerTeams(Content).Build(championship, 3, teamNumber, 7)).ToArray();
        // Ratings may lie slightly outside the championship's range, by 2 for the car and, in the
        // next check, by 3 below or 6 above for the driver.
        Assert.All(teams, team => Assert.InRange(team.GetPerformance(0), championship.PerformanceMin - 2,
            championship.PerformanceMax + 2));
        Assert.All(teams, team => Assert.InRange(team.GetDriverOverallRating(0), championship.DriverOVRMin - 3,
            championship.DriverOVRMax + 6));
        // A separate ComputerTeams object must build the same team from the same arguments, so
        // nothing may depend on earlier calls.
        Assert.Equal(teams[0].GetCarAndDriverRatings(3).Q1,
            new ComputerTeams(Content).Build(championship, 3, 1, 7).GetCarAndDriverRatings(3).Q1);

        // A driver whom the player has hired no longer drives for a computer team, and no driver drives for two teams.
        string[] Drivers(params string[] hiredDrivers) =>
        [
            .. Enumerable.Range(1, ComputerTeams.Count)
                .SelectMany(teamNumber =>
                    new ComputerTeams(Content).Build(championship, 3, teamNumber, 7, 0, hiredDrivers).Cars)
                .Select(car => car.Driver.ID)
        ];

        var left = teams[3].Cars[0].Driver.ID;
        // Intersect returns each ID once. The count is one less than the number of seats only if
        // no driver appears twice in the first line-up and all but the hired one are still there.
        Assert.Equal(Drivers().Length - 1, Drivers(left).Distinct().Intersect(Drivers()).Count());
        Assert.DoesNotContain(left, Drivers(left));

        // Other players' games receive the team in another format, from which they must compute the same skill.
        var deck = new ComputerTeams(Content).SerialiseTeam(teams[0]);
        // The other format holds the driver's ID and his upgrades instead of finished skills.
        // Index 3 of the upgrades belongs to the Race skill, and basic value plus upgrade must
        // give the skill used here.
        Assert.Equal(teams[0].Cars[0].GetStatWithUpgrades(DriverStats.Race),
            Content.Driver(deck.Drivers[0].ItemId)!.GetStat(DriverStats.Race) + deck.Drivers[0].Upgrades[3]);
    }

    [Fact]
    public void A_driver_card_can_be_written_and_read_again_even_with_invalid_values()
    {
        var card = new DriverCardState
        {
            Level = 3, Stats = [1, 2, 3, 4, 5, 6], ContractRaceCount = 7, DealOffer = [50, 1, 2, 3, 4],
            IsHiringPending = true, IsWillingToRenewContract = false
        };
        var data = card.ToItemCustomData();
        // Both cards are compared as JSON, which covers all values that are written, including the
        // lists.
        Assert.Equal(VLTShared.Json.Write(card), VLTShared.Json.Write(DriverCardState.Read(data)));

        // Unusable values are replaced one by one instead of making the whole card unreadable: a
        // list of the wrong length becomes six zeros, and a text that isn't a number becomes 0.
        // True with a capital letter must still be read as true.
        data["Stats"] = "[1,2]";
        data["XP"] = "many";
        data["InHire"] = "True";
        var restoredCard = DriverCardState.Read(data);
        Assert.Equal([0, 0, 0, 0, 0, 0], restoredCard.Stats);
        Assert.Equal((0, true), (restoredCard.XP, restoredCard.IsHiringPending));
    }
}
