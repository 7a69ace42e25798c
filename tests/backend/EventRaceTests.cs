/*
 * Tests event races from the schedule and the entry fee to points, places and prizes. Most tests
 * move the clock into a suitable event with MoveClockToEvent, enter with EnterRace, which pays and
 * opens a match, and end it with FinishRace, which stores the places and collects the result.
 * Store alone leaves the result uncollected, for tests that look at the time between. The server
 * reads the career's clock, so entries, ends and prizes depend on where the clock was last put. An
 * event that lends teams needs Event_SelectTeam before the first entry.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Event races. The event changes every week, unless the operator has published one.</summary>
public class EventRaceTests
{
    /// <summary>
    /// Entry by event mode alone. The server works out from its clock which event is meant, so one
    /// request serves all tests.
    /// </summary>
    private static readonly RequestPayForRace EventEntryRequest = new() { GameMode = (int)GameModes.Event };

    [Fact]
    public void A_different_event_is_held_each_week_from_Tuesday_to_Sunday_until_the_first_one_is_repeated()
    {
        using var career = new TestCareer(series: 1);
        var heldEventIds = new List<int>();
        var events = career.Server.Content.WeeklyEvents.EventsData.Length;
        // Starts with the next whole week and runs one week more than there are events, because
        // the extra week has to bring the first event back.
        for (int first = DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 1, week = first;
            week <= first + events;
            week++)
        {
            // Eight hours into the week the event is only announced, and entry is refused.
            career.Clock.Hold(DayAndWeekCalculator.GetWeekStart(week).AddHours(8));
            Assert.Equal(EventData.State.Announcement, GetCurrentEvent(career).state);
            Assert.Contains("no event",
                career.CallAndGetRefusal(server => server.Championship_PayForRace(EventEntryRequest)));
            for (var day = 0; day < 6; day++)
            {
                // Day 0 is the second day of the week. From there raceIndex counts up from 0 to 5
                // while daysUntilEnd counts down from 6 to 1.
                career.Clock.Hold(DayAndWeekCalculator.GetWeekStart(week).AddDays(day + 1));
                Assert.Equal((EventData.State.Running, day, 6 - day),
                    (GetCurrentEvent(career).state, GetCurrentEvent(career).raceIndex,
                        GetCurrentEvent(career).daysUntilEnd));
                // False only on the sixth and last day, when no race day follows.
                Assert.Equal(day < 5, EventSchedule.IsRunningTomorrow(GetCurrentEvent(career), career.Clock.UtcNow));
            }
            heldEventIds.Add(GetCurrentEvent(career).data.id);
        }
        // With n events the list has n + 1 entries: n different ones, and the entry at index n
        // equal to the first.
        Assert.Equal((events, heldEventIds[0]), (heldEventIds.Distinct().Count(), heldEventIds[events]));
    }

    [Fact]
    public void Nobody_can_enter_an_event_after_the_last_race_of_the_day_has_begun()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        // An event lasts six days from its start, so this is the moment at which it is over.
        var end = GetCurrentEvent(career).data.StartTime.AddDays(6);
        // The first time is a minute before the fifth day ends, which shows that the limit applies
        // to a day within the event, too. The others lie 2:01 and 1:00 minutes before the end of
        // the event.
        foreach (var refusedEntryTime in new[]
            { end.AddDays(-1).AddMinutes(-1), end.AddMinutes(-2).AddSeconds(-1), end.AddMinutes(-1) })
        {
            career.Clock.Hold(refusedEntryTime);
            Assert.Contains("last race",
                career.CallAndGetRefusal(server => server.Championship_PayForRace(EventEntryRequest)));
        }
    }

    [Fact]
    public void An_event_race_counts_for_the_event_in_which_it_began_and_event_currency_never_expires()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        // Notes the number while the event still runs. After the end, the current event may be
        // another one, and the board could no longer be asked for by its number.
        var number = EventSchedule.GetOccurrenceNumber(GetCurrentEvent(career));
        var end = GetCurrentEvent(career).data.StartTime.AddDays(6);
        // Enters seven minutes before the end and finishes two minutes after it, so the result
        // arrives when the event is over but must still carry its number.
        career.Clock.Hold(end.AddMinutes(-7));
        var match = EnterRace(career);
        career.Clock.Hold(end.AddMinutes(2));
        var result = FinishRace(career, match);
        Assert.Equal((number, 47, 47), (result.EventNumber, result.EventPts, result.Rewards!.EC));
        // Event races count neither in the career's statistics nor in the weekly ones.
        career.EditAccount(account =>
            Assert.Equal((0, 0), (account.Player.Statistics["WeeklyRaces"], account.Player.Statistics["Races"])));
        Assert.Equal(47,
            career.SendRequest(new GetLeaderboardAroundPlayerRequest("EventPoints", Version: number)).Leaderboard
                .Single().StatValue);

        // Six weeks later the same event is held again: the player still
        // has the stars that he won, and the leaderboard is empty.
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        Assert.Equal(47, career.Balances["EC"]);
        // Without a version the request means the board of the current occurrence, which has no
        // points of this player yet.
        Assert.Equal(0,
            career.SendRequest(new GetLeaderboardAroundPlayerRequest("EventPoints")).Leaderboard.Single().StatValue);
        career.SendRequest(new PurchaseItemRequest("event_parts", "EC", 40, ShopRules.EventStoreId));
        // The 47 stars won weeks ago pay the price of 40, which leaves 7.
        Assert.Equal(7, career.Balances["EC"]);
    }

    [Fact]
    public void The_first_event_race_of_a_day_is_free_and_the_next_one_costs_stars_which_can_be_refunded()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        // Seven stars are fewer than the fee of 10, so the second entry can succeed only once the
        // first race's reward has been collected.
        career.EditAccount(account => account.Player[CurrencyType.EventCurrency] = 7);
        // Stores the result without collecting it, so the balance is still 7 at the refused entry.
        Store(career, EnterRace(career), 19, 20);
        career.Clock.ShiftTime(TimeSpan.FromMinutes(3));
        Assert.Contains("costs 10",
            career.CallAndGetRefusal(server => server.Championship_PayForRace(EventEntryRequest)));
        career.Call(server => server.PostRace_ProcessResults());
        career.Call(server => server.Championship_PayForRace(EventEntryRequest));
        // The places 19 and 20 bring 5 stars: 7 + 5 - 10 = 2.
        Assert.Equal(2, career.Balances["EC"]);
        career.Call(server => server.Championship_RefundRaceFees());
        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        career.Call(server => server.Championship_PayForRace(EventEntryRequest));
        // The refund brings the balance from 2 back to 12. On the next day the entry is free
        // again, so it stays 12.
        Assert.Equal(12, career.Balances["EC"]);
    }

    [Fact]
    public void Giving_up_the_days_free_event_race_does_not_make_the_next_one_free()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        // Entering already uses up the free race of the day, and giving up doesn't return it.
        EnterRace(career);
        career.Call(server => server.PostRace_ForfeitRace());
        Assert.Contains("costs 10",
            career.CallAndGetRefusal(server => server.Championship_PayForRace(EventEntryRequest)));
    }

    [Fact]
    public void A_race_that_was_paid_for_with_stars_counts_even_if_it_is_given_up()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        career.EditAccount(account =>
        {
            // Marks the day's free race as used, so that the entry below takes 10 of the 20 stars.
            account.Player.Get(PlayerDataKeys.PLAYER_EVENT_DATA).lastPlayedDay =
                account.Day;
            account.Player[CurrencyType.EventCurrency] = 20;
        });
        career.Call(server => server.Championship_PayForRace(EventEntryRequest));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = EventEntryRequest.GameMode }));
        career.Clock.ShiftTime(TimeSpan.FromMinutes(2));
        // The count of races until the next dilemma has gone down by one, as it does for a race
        // that counts.
        Assert.Equal(DilemmaBuilder.RacesBetweenDilemmas - 1,
            career.Call(server => server.PostRace_ForfeitRace()).DilemmaRaces);
    }

    /// <summary>When an event is held again, players get tokens in place of cosmetics that they already have.</summary>
    [Fact]
    public void Each_reward_for_event_points_is_given_once()
    {
        using var career = new TestCareer(series: 1);
        // The first round wins the cosmetics, and the second holds the same event again. The two
        // cosmetics owned by then are replaced by 5 and 15 tokens, 20 in all.
        foreach (var tokensForOwnedCosmetics in new[] { 0, 5 + 15 })
        {
            MoveClockToEvent(career, eventData => eventData.id == 3);
            career.EditAccount(account =>
            {
                // Gives both drivers contracts for eight races, as many as the loop below runs in
                // each round.
                account.Driver("DC18").State.ContractRaceCount = account.Driver("DC40").State.ContractRaceCount = 8;
                // Pays the rewards that are left from the last season pass, before the tokens are counted.
                SeasonPasses.GetCurrentProgress(account);
            });
            var steps = career.Server.Content.WeeklyEvents.LadderRewards.First(rewardLadder => rewardLadder.id == 3)
                .levels;
            // The starting balance is taken only after old season pass rewards were paid, or they
            // would be counted as event rewards.
            var (tokens, totalFees) = (career.Tokens, 0);
            List<CosmeticItem> wonCosmetics = [];
            for (var race = 0; race < 8; race++)
            {
                career.Clock.ShiftTime(TimeSpan.FromMinutes(3));
                // Each entry costs 2 tokens here, so the eight races take 16.
                totalFees += 2;
                wonCosmetics.AddRange(FinishRace(career, EnterRace(career)).Rewards!.CosmeticItems);
            }
            // The balance must be the old one minus the fees, plus the token steps of the ladder
            // and the replacements for owned cosmetics. A step paid twice or left out would change
            // the sum.
            Assert.Equal(tokens - totalFees + tokensForOwnedCosmetics
                + steps.Where(step => step.rewardType == EventRewardType.PaddockTokens)
                    .Sum(step => int.Parse(step.value)), career.Tokens);
            // Compares the order as well: cosmetics must come in the order of the ladder's steps.
            // In the second round they are listed again, although tokens are paid for them.
            Assert.Equal(
                steps.Where(step => step.rewardType is EventRewardType.Motto or EventRewardType.Livery)
                    .Select(step => step.value), wonCosmetics.Select(cosmetic => cosmetic.ItemID));
            // Currency is null for a cosmetic that is new to the player and counts as 0. In the
            // second round it holds the tokens given instead.
            Assert.Equal(tokensForOwnedCosmetics, wonCosmetics.Sum(cosmetic => int.Parse(cosmetic.Currency ?? "0")));
        }
    }

    /// <summary>
    /// Runs with a player weaker than all computer teams, whose power begins at 100, and with one
    /// of power 500. Both must get the same two places, so the player's power has no influence on
    /// them.
    /// </summary>
    [Theory]
    [InlineData(1)]
    [InlineData(500)]
    public void The_strongest_start_last_in_a_reversed_grid_but_players_in_the_middle(int playersPower)
    {
        // Lists each team twice, once per car. Power rises by 30 from team to team, so this list
        // is already the expected grid, weakest first.
        string[] computerCars = [.. ComputerTeams.Ids(0).SelectMany(id => new[] { id, id })];
        var teams = ComputerTeams.Ids(0).Select((id, i) => (Id: id, Power: 100 + 30 * i))
            .Append((Id: "player", Power: playersPower));
        var grid = Qualifying.Qualify(1, new() { pitting = true, qualifying = 11 }, TyreSet.Tread.Slick,
            teams.Select(team => (new PlayfabQualifyingPlayerData { playfabID = team.Id, tyreA = 1, tyreB = 1 },
                new[] { team.Power, team.Power })));
        // The player's cars stand tenth and eleventh. Nine cars are ahead of them, so the computer
        // team in the middle has one car on either side.
        Assert.Equal([.. computerCars[..9], "player", "player", .. computerCars[9..]],
            grid.OrderBy(car => car.gridPos).Select(car => car.playfabID));
    }

    /// <summary>The names of the events with rules of their own, and of these rules.</summary>
    private static readonly Dictionary<string, string> RuleSetsByEvent = new()
        { ["Knockout Cup"] = "Elimination", ["Electric Series"] = "Electric", ["Back to Front"] = "Reverse" };

    [Fact]
    public void Each_event_uses_the_race_rules_that_fit_its_name()
    {
        using var career = new TestCareer(series: 1);
        foreach (var eventData in career.Server.Content.WeeklyEvents.EventsChampionshipData)
        {
            MoveClockToEvent(career, other => other.id == eventData.id);
            // Events that lend a team refuse an entry until one has been chosen.
            if (eventData.hasTeamSelect) career.Call(server => server.Event_SelectTeam(new()));
            var match = EnterRace(career);
            var raceConfig = match.CreateSimulationConfig();
            // The circuit here is arbitrary, because only the rule set and its event design data
            // are compared. Events without rules of their own fall back to the standard rule set.
            var expectedConfig = RaceBalancingValues.CreateSimulationConfig(
                new(Circuit.ECircuit.Tondela)
                {
                    RuleSet = RuleSetsByEvent.GetValueOrDefault(eventData.name, RaceBalancingValues.StandardRuleSetName)
                });
            // The name stands on both sides so that a failure tells which event has the wrong
            // rules.
            Assert.Equal((eventData.name, expectedConfig.rulesetJSON), (eventData.name, raceConfig.rulesetJSON));
            Assert.Equal(expectedConfig.simulationDesignData.eventDesignData,
                raceConfig.simulationDesignData.eventDesignData);
            // Ends the race, so that no entry is left open when the clock goes on to the next
            // event.
            FinishRace(career, match);
        }
    }

    [Fact]
    public void In_events_without_pit_stops_one_set_of_tyres_lasts_even_a_driver_who_attacks_all_race()
    {
        var content = new GameContent();
        var events = Array.FindAll(content.WeeklyEvents.EventsChampionshipData,
            eventData => !content.Ruleset(eventData.ruleset)!.pitting);
        // Without this check the loops below would pass without testing anything if no event went
        // without pit stops.
        Assert.NotEmpty(events);
        foreach (var eventData in events)
        foreach (var race in eventData.races)
        foreach (var length in new[] { RaceSessionLength.Short, RaceSessionLength.Medium, RaceSessionLength.Long })
        {
            var circuit = (Circuit.ECircuit)race.circuit;
            // Reads the rule set by the event's name and throws if it is missing, so an event
            // without pit stops must also be listed in RuleSetsByEvent.
            var simulation = new HeadlessRace(
                new(circuit, race.layout, length) { RuleSet = RuleSetsByEvent[eventData.name] },
                new TeamGeneratorOptions(), seed: 1);
            // The scope has to be entered before DesignData.instance is read, so that the values
            // belong to this simulation.
            using var scope = simulation.Context.Enter();
            // Multiplies the wear of a driver with low smoothness by that of attacking. Dividing
            // the tyres' range by it gives the distance they last: a factor of 1.25 would turn 100
            // km into 80.
            var wear = DesignData.instance.tyreData.lowRatingDriverSmoothnessTyreWear
                * DesignData.instance.carPerformance.drivingStyle.attackTyreWearRate;
            var tyreLifeInMetres = simulation.Race.vehicleManager.vehicles[0].setup.tyreSet.GetMaxDistance() / wear;
            var lapLengthInMetres = simulation.Race.circuitScene.GetTrackPath().data.length;
            Assert.True(tyreLifeInMetres >= simulation.Session.lapCount * lapLengthInMetres,
                $"{circuit} {race.layout}, {length}: tyres last "
                + $"{tyreLifeInMetres / lapLengthInMetres:0.0} of {simulation.Session.lapCount} laps.");
        }
    }

    [Fact]
    public void Teams_lent_by_an_event_share_no_drivers()
    {
        using var career = new TestCareer();
        // Takes the first driver listed for each car. Two per team and 20 in all means ten teams,
        // and 20 different IDs mean that no two cars share a driver.
        var drivers = career.Server.Content.WeeklyEvents.EventsTeamsData
            .SelectMany(team => new[] { team.driversCar1[0], team.driversCar2[0] }).ToArray();
        Assert.Equal((20, 20), (drivers.Length, drivers.Distinct().Count()));
    }

    /// <summary>
    /// The event in this test lends each player a team. It pays its rewards
    /// when it is over, for the player's place on its leaderboard.
    /// </summary>
    [Fact]
    public void A_published_event_replaces_all_others_and_pays_its_rewards_each_time_it_is_held()
    {
        using var career = new TestCareer();
        // Starts with a team that has just reached the second series and still has its first cars.
        career.EditAccount(account => account.CareerProgress.Series = EventSchedule.FirstSeriesWithEvents);
        // The start of the next week, so the event is still ahead when it is published. The loop
        // moves this date on by a week for the second time it is held.
        var first = DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 1);
        career.Publish("EventData", new EventData
        {
            data = new()
            {
                id = 2, enabled = true, announce = true, repeatable = true, durationDays = 3,
                // Midnight, as whoever looks up the number for a date gets it.
                StartTime = first.Date
            },
        });
        var weeklyEvents = career.Server.Content.WeeklyEvents;
        for (var week = 0; week < 2; week++, first = first.AddDays(7))
        {
            // Thirty hours are more than one day, and they count as two days until the start.
            career.Clock.Hold(first.AddHours(-30));
            Assert.Equal((EventData.State.Announcement, 2),
                (GetCurrentEvent(career).state, GetCurrentEvent(career).daysUntilStart));
            // The second day of the event, so the race entered below must be the one at index 1 of
            // the championship.
            career.Clock.Hold(first.AddDays(1).AddHours(3));
            Assert.Equal((EventData.State.Running, 0),
                (GetCurrentEvent(career).state, GetCurrentEvent(career).daysUntilStart));
            // Only in the first week has the player no team yet. In the second, the earlier choice
            // must still hold, or EnterRace would fail.
            if (week == 0)
                Assert.Contains("team",
                    career.CallAndGetRefusal(server => server.Championship_PayForRace(EventEntryRequest)));

            // In the next event, the player still has the borrowed team that
            // he chose, even if he has raced with his own team meanwhile.
            if (week == 0)
                career.Call(server => server.Event_SelectTeam(new() { teamIndex = 1 }));
            else
                career.EditAccount(account => WeeklyEvents.PrepareTeamForEvent(account, new()));
            var match = EnterRace(career);
            // Index 1 is the team chosen in the first week. This must hold in the second week as
            // well, after the player's own team was put back into use.
            career.EditAccount(account => Assert.Equal(weeklyEvents.EventsTeamsData[1].driversCar1[0],
                WeeklyEvents.FindLentTeam(account.Player)!.Drivers[0].ItemId));
            Assert.Equal(WeeklyEvents.FindChampionship(career.Server.Content, 2)!.races[1].circuit,
                match.Circuit);
            // The team that the player has borrowed has a star driver, so it is the strongest in the race.
            Assert.Equal(Array.FindIndex(match.Teams, team => !team.isBot),
                Array.IndexOf(match.QualifyingPowerByTeamAndCar,
                    match.QualifyingPowerByTeamAndCar.MaxBy(carPowers => carPowers.Sum())));
            FinishRace(career, match);
            // While the event runs, the call answers without currencies, since the place is not
            // final.
            Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
            // Exactly three days after the start, which is the duration published above.
            career.Clock.Hold(first.AddDays(3));
            Assert.Equal(EventData.State.Finished, GetCurrentEvent(career).state);
            // Read after the entry fee was paid and before the prize, so the difference is the
            // prize alone.
            var tokens = career.Tokens;
            var prizes = career.Call(server => server.Event_CollectRewards());
            // Currencies.PT is the new balance and not the amount won, so the old balance is added
            // to the tokens of the bracket.
            Assert.Equal(
                tokens + weeklyEvents.LeaderboardRewards[0].brackets
                    .First(bracket => bracket.bracketType == prizes.Bracket).tokens, prizes.Currencies!.PT);
            Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
        }
    }

    [Fact]
    public void A_place_in_an_event_does_not_change_after_the_event_has_ended()
    {
        using var career = new TestCareer(series: 1);
        // The event begins three days before this Monday and lasts three days, so it ends exactly
        // when the week changes.
        var monday = DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 1);
        career.Publish("EventData", new EventData
        {
            data = new()
            {
                id = 2, enabled = true, durationDays = 3,
                StartTime = monday.AddDays(-3)
            }
        });
        // The clock must be inside the event before its number is read. One minute before the end
        // is the last look at the place while the event still runs.
        career.Clock.Hold(monday.AddMinutes(-1));
        var number = EventSchedule.GetOccurrenceNumber(GetCurrentEvent(career));
        career.EditAccount(account => account.Player.Statistics.Set(WeeklyEvents.LeaderboardName, 200, number));
        var place = GetPlace();
        career.Clock.Hold(monday.AddHours(1));
        Assert.Equal(place, GetPlace());

        // Asks for the event's own board by number, so both calls mean the same event although the
        // second comes after its end.
        int GetPlace() =>
            career.SendRequest(
                    new GetLeaderboardAroundPlayerRequest(WeeklyEvents.LeaderboardName, Version: number))
                .Leaderboard.Single().Position;
    }

    [Fact]
    public void A_replaced_event_pays_its_rewards_once_and_its_points_do_not_count_for_the_new_event()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        // Chosen once for this event. The six races below are all run with the borrowed team.
        career.Call(server => server.Event_SelectTeam(new()));
        for (var race = 0; race < 6; race++) FinishRace(career, EnterRace(career));
        // The balance before the seventh entry. The refund further down must lead back to it.
        var tokens = career.Tokens;
        var place = career.SendRequest(new GetLeaderboardAroundPlayerRequest(WeeklyEvents.LeaderboardName))
            .Leaderboard.Single();
        Assert.Equal(6 * TestCareer.PointsForFirstAndSecond, place.StatValue);
        // Leaves a seventh race paid for and waiting, but not opened, so that the event is
        // replaced while the player is in the queue.
        career.Call(server => server.Championship_PayForRace(EventEntryRequest));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = EventEntryRequest.GameMode }));

        // The new event has the same start as the old one and differs by its id, so the board must
        // not be chosen by date alone.
        var file = career.Publish("EventData", new EventData
        {
            data = new()
            {
                id = 4, enabled = true,
                startDateUTCMS = GetCurrentEvent(career).data.startDateUTCMS, durationDays = 6
            }
        });
        Assert.Equal((0, 4),
            (career.SendRequest(new GetLeaderboardAroundPlayerRequest(WeeklyEvents.LeaderboardName)).Leaderboard.Single().StatValue,
                GetCurrentEvent(career).data.id));
        // The waiting race belonged to the replaced event and may no longer be matched. Its fee
        // comes back with the refund below.
        Assert.Null(career.Server.Matches.GetMatchCriteria(career.Login.PlayerId, GameModes.Event));
        career.Call(server => server.Championship_RefundRaceFees());
        Assert.Equal(tokens, career.Tokens);
        // The player still gets the prize for his place in the
        // replaced event, because each event has its own leaderboard.
        var best = career.Server.Content.WeeklyEvents.LeaderboardRewards[0].brackets;
        // The bracket follows from the place noted before the replacement, among 81 entries. PT is
        // a balance, so the earlier one is subtracted to get the prize.
        Assert.Equal(LeaderboardPrizeBrackets.GetBracket(best, place.Position, 81)!.tokens,
            career.Call(server => server.Event_CollectRewards()).Currencies!.PT - tokens);
        // The points of one race only: the six races of the replaced event don't count here.
        Assert.Equal(TestCareer.PointsForFirstAndSecond, FinishRace(career, EnterRace(career)).TotalPoints);

        // If the operator deletes the file of the new event, the
        // replaced event continues, but doesn't pay its rewards again.
        File.Delete(file);
        // The restart makes the server read the published data again, now without the deleted
        // file.
        career.RestartServer();
        // Six races from before the replacement and this one make seven. The refunded entry and
        // the race in the new event add nothing.
        Assert.Equal(7 * TestCareer.PointsForFirstAndSecond, FinishRace(career, EnterRace(career)).TotalPoints);
        career.Clock.ShiftTime(TimeSpan.FromDays(6));
        Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
    }

    [Fact]
    public void Races_with_a_borrowed_team_do_not_affect_the_players_own_drivers()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.hasTeamSelect);
        career.Call(server => server.Event_SelectTeam(new() { teamIndex = 2 }));
        var (experience, races) = (0, 0);
        career.EditAccount(account =>
        {
            // Puts a banned strategy into the player's own team. The entry below must still
            // succeed, because the borrowed team races.
            account.CurrentTeam.Strategies[0].ItemId =
                WeeklyStrategyBans.GetBannedStrategies(account, account.CareerProgress.Series).First();
            (experience, races) = Drivers(account);
        });
        var match = EnterRace(career);
        var prizes = career.Server.Content.FindRacePrizeTable("Exhibition0")!;
        // Stores and collects separately, since FinishRace returns only the rewards and this test
        // needs the drivers' results and contracts, too.
        Store(career, match, 1, 2);
        var result = career.Call(server => server.PostRace_ProcessResults());
        Assert.Empty(result.DriverResults);
        Assert.Empty(result.TicksResult.driverContracts);
        // A trait of one of the borrowed drivers adds 120 to the prize money.
        Assert.Equal(prizes.GetPrizeMoney(1) + prizes.GetPrizeMoney(2) + 120, result.RewardsResult.RewardsDelta.MN);

        // The same must hold for a race that is given up, which takes another path through the
        // server than a finished one.
        career.Clock.ShiftTime(TimeSpan.FromMinutes(3));
        EnterRace(career);
        career.Clock.ShiftTime(TimeSpan.FromMinutes(3));
        Assert.Empty(career.Call(server => server.PostRace_ForfeitRace()).driverContracts);
        career.EditAccount(account => Assert.Equal((experience, races), Drivers(account)));

        // Adds up experience and remaining contract races of the player's own drivers. It is
        // called before and after the borrowed team's two races, and the sums must not change. A
        // driver without a contract count would make it throw.
        static (int, int) Drivers(ServerFunctionCall account) =>
            (account.CurrentTeam.Drivers.Sum(driverInCar => account.Driver(driverInCar.ItemId).State.XP),
                account.CurrentTeam.Drivers.Sum(driverInCar =>
                    account.Driver(driverInCar.ItemId).State.ContractRaceCount!.Value));
    }

    [Fact]
    public void The_prize_of_an_event_is_paid_even_if_the_player_has_entered_the_next_event()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        career.Call(server => server.Event_SelectTeam(new()));
        FinishRace(career, EnterRace(career));
        // Goes on to an event paid with stars without collecting the prize of the first one.
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        var tokens = career.Tokens;
        FinishRace(career, EnterRace(career));
        // The prize for the first event arrives with the entry and race in the second. Its size
        // depends on the place reached, so only a range is checked.
        Assert.InRange(career.Tokens - tokens, 3, 30);
    }

    [Fact]
    public void A_race_result_counts_for_the_event_ranking_before_the_player_has_collected_it()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        var id = GetCurrentEvent(career).data.id;
        var number = EventSchedule.GetOccurrenceNumber(GetCurrentEvent(career));
        var own = career.Login.PlayerId;
        string? ticket = null;
        // Logs in a second player on the same server, because the ranking has to be seen from both
        // sides.
        var second =
            ((LoginReply)career.Server.HandleRequest(new LoginRequest("another-machine-01"), ref ticket).Reply!)
            .PlayerId;
        // The second player leads by 20 points. The 47 from the race below turn this round: 2000 +
        // 47 = 2047 against 2020.
        foreach (var (player, points) in new[] { (own, 2000), (second, 2020) })
            career.Server.RunAs(player, account =>
            {
                // Points are written under the event's number, and the last played event is set
                // with them, so that both players count as participants of this occurrence.
                account.Player.Statistics.Set(WeeklyEvents.LeaderboardName, points, number);
                account.Player.Set(PlayerDataKeys.PLAYER_EVENT_DATA,
                    new LastPlayedEvent { lastPlayedEventID = id, lastPlayedLeaderboardVersion = number });
            });
        career.Call(server => server.Event_SelectTeam(new()));
        // The result is only stored. The player doesn't collect it until the second player has
        // been given a prize.
        Store(career, EnterRace(career), 1, 2);
        // From the second day of the event, five days lead past its end, so prizes can be paid.
        career.Clock.ShiftTime(TimeSpan.FromDays(5));
        // The second player collects first and must get the lower bracket already, although the
        // race that overtook him hasn't been collected yet.
        career.Server.RunAs(second,
            account => Assert.Equal(EventBracketPercentage.Top10,
                new WeeklyEventFunctions(account).Event_CollectRewards().Bracket));
        Assert.Equal((47, 2047),
            career.Call(server => server.PostRace_ProcessResults()).RewardsResult is var result
                ? (result.EventPts, result.TotalPoints)
                : default);
        Assert.Equal(EventBracketPercentage.Top1, career.Call(server => server.Event_CollectRewards()).Bracket);
    }

    /// <summary>
    /// An event race can't begin so late that it would end after the event. Otherwise a player could enter in
    /// time, wait because the match server is full, and win the event after its first prize was already paid.
    /// </summary>
    [Fact]
    public void No_event_race_can_end_after_the_events_prizes_were_paid()
    {
        using var career = new TestCareer(series: 1);
        MoveClockToEvent(career, eventData => eventData.isEventCurrencyPayment);
        var end = GetCurrentEvent(career).data.StartTime.AddDays(6);
        // The fifth day's end comes first, because the event goes on after it and a late race does
        // no harm. At the event's own end the waiting race must be dropped.
        foreach (var (dayEnd, canRace) in new[] { (end.AddDays(-1), true), (end, false) })
        {
            // Seven minutes before the end, entry is still allowed in both cases. What differs is
            // how long the race may wait for a match.
            career.Clock.Hold(dayEnd.AddMinutes(-7));
            career.Call(server => server.Championship_PayForRace(EventEntryRequest));
            career.Call(server => server.Championship_GoRacing(new() { GameMode = EventEntryRequest.GameMode }));
            // Now 4.5 minutes are left, and the race can still be matched. One minute later 3.5
            // are left, and on the last day that is too few, so the limit lies between the two.
            career.Clock.ShiftTime(TimeSpan.FromMinutes(2.5));
            Assert.NotNull(career.Server.Matches.GetMatchCriteria(career.Login.PlayerId, GameModes.Event));
            career.Clock.ShiftTime(TimeSpan.FromMinutes(1));
            Assert.Equal(canRace,
                career.Server.Matches.GetMatchCriteria(career.Login.PlayerId, GameModes.Event) != null);
        }
    }

    /// <summary>
    /// Reads the event as a client gets it, from title data. Day, state and remaining time follow
    /// the clock, so callers ask again after moving it.
    /// </summary>
    private static EventData GetCurrentEvent(TestCareer career) =>
        Json.Read<EventData>(career.SendRequest(new GetTitleDataRequest(["EventData"])).Data["EventData"]);

    /// <summary>Moves the clock to the second day of the next event of this kind.</summary>
    private static void MoveClockToEvent(TestCareer career, Predicate<EventChampionshipData> kind)
    {
        // Moves at least one week on, even if the current event already fits, so a second call
        // reaches a later occurrence. The loop ends only at a match, so the kind must fit some
        // event in the schedule.
        do
            career.Clock.Hold(DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 1)
                .AddDays(2).AddHours(8));
        while (!kind(WeeklyEvents.FindChampionship(career.Server.Content, GetCurrentEvent(career).data.id)!));
    }

    /// <summary>
    /// Needs a clock inside a running event, enough currency for the fee and, where the event lends
    /// teams, a chosen one. It opens the match for this player alone under a new random name, so
    /// the other teams are computer teams.
    /// </summary>
    private static MatchSetup EnterRace(TestCareer career)
    {
        career.Call(server => server.Championship_PayForRace(EventEntryRequest));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Event }));
        return career.Server.Matches.Open("server", $"{Guid.NewGuid():N}",
            career.Server.Matches.GetMatchCriteria(career.Login.PlayerId, GameModes.Event)!, [career.Login.PlayerId]);
    }

    /// <summary>
    /// Stores the places and collects the result at once. By default the player's cars come first
    /// and second.
    /// </summary>
    private static RewardsResult FinishRace(TestCareer career, MatchSetup match, int first = 1, int second = 2)
    {
        Store(career, match, first, second);
        return career.Call(server => server.PostRace_ProcessResults()).RewardsResult;
    }

    /// <summary>
    /// Acts as the match server that reports a finished race. The player collects the result later
    /// with PostRace_ProcessResults.
    /// </summary>
    private static void Store(TestCareer career, MatchSetup match, int first, int second)
    {
        // The places left for computer teams, in rising order. With the player on 1 and 2, the
        // first computer team gets 3 and 4, the next 5 and 6. The 18 places suffice for nine
        // computer teams, and a tenth would find the queue empty and throw.
        var places = new Queue<int>(Enumerable.Range(1, 20).Where(place => place != first && place != second));
        career.Server.Matches.Store(match, new()
        {
            Results =
            [
                .. match.Teams.Select(team => new PlayfabPlayerResults.TeamResults
                {
                    ID = team.playerPlayfabID,
                    D1Pos = team.isBot ? places.Dequeue() : first, D2Pos = team.isBot ? places.Dequeue() : second
                })
            ],
        });
    }
}
