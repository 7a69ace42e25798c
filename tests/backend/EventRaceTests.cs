using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Event races. The event changes every week, unless the operator has published one.</summary>
public class EventRaceTests
{
    private static readonly RequestPayForRace Entry = new() { GameMode = (int)GameModes.Event };

    [Fact]
    public void Each_week_has_another_event_from_Tuesday_to_Sunday_and_the_first_one_comes_again()
    {
        using var career = new TestCareer(series: 1);
        var (held, events) = (new List<int>(), career.Server.Content.Events.EventsData.Length);
        for (int first = Calendar.WeekIndex(career.Clock.UtcNow) + 1, week = first; week <= first + events; week++)
        {
            career.Clock.Hold(Calendar.WeekStart(week).AddHours(8));
            Assert.Equal(EventData.State.Announcement, CurrentEvent(career).state);
            Assert.Contains("no event", career.CallRefused(server => server.Championship_PayForRace(Entry)));
            for (var day = 0; day < 6; day++)
            {
                career.Clock.Hold(Calendar.WeekStart(week).AddDays(day + 1));
                Assert.Equal((EventData.State.Running, day, 6 - day), (CurrentEvent(career).state, CurrentEvent(career).raceIndex, CurrentEvent(career).daysUntilEnd));
                Assert.Equal(day < 5, EventClock.GoesOn(CurrentEvent(career), career.Clock.UtcNow));
            }
            held.Add(CurrentEvent(career).data.id);
        }
        Assert.Equal((events, held[0]), (held.Distinct().Count(), held[events]));
    }

    [Fact]
    public void A_race_counts_for_the_event_that_it_began_in_and_its_stars_stay_until_they_are_spent()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        var (number, end) = (EventClock.NumberOf(CurrentEvent(career)), Calendar.FromMilliseconds(CurrentEvent(career).data.startDateUTCMS).AddDays(6));
        // Nobody can enter shortly before the daily reset, because the day's last race has already begun.
        foreach (var late in new[] { end.AddDays(-1).AddMinutes(-1), end.AddMinutes(-2).AddSeconds(-1), end.AddMinutes(-1) })
        {
            career.Clock.Hold(late);
            Assert.Contains("last race", career.CallRefused(server => server.Championship_PayForRace(Entry)));
        }
        career.Clock.Hold(end.AddMinutes(-7));
        var plan = Enter(career);
        career.Clock.Hold(end.AddMinutes(2));
        var result = Finish(career, plan);
        Assert.Equal((number, 47, 47), (result.EventNumber, result.EventPts, result.Rewards!.EC));
        // Event races count neither in the career's statistics nor in the weekly ones.
        career.ChangeRecord(call => Assert.Equal((0, 0), (call.Player.Statistics["WeeklyRaces"], call.Player.Statistics["Races"])));
        Assert.Equal(47, career.SendRequest(new GetLeaderboardAroundPlayerRequest("EventPoints", Version: number)).Leaderboard.Single().StatValue);

        // Six weeks later the same event is held again: the player still has the stars that he won, and the leaderboard is empty.
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        Assert.Equal(47, career.Balances["EC"]);
        Assert.Equal(0, career.SendRequest(new GetLeaderboardAroundPlayerRequest("EventPoints")).Leaderboard.Single().StatValue);
        career.SendRequest(new PurchaseItemRequest("event_parts", "EC", 40, ShopRules.EventStore));
        Assert.Equal(7, career.Balances["EC"]);

        // The day's first race is free. The next one costs stars, which are paid back if the race doesn't take place.
        Store(career, Enter(career), 19, 20);
        career.Clock.Move(TimeSpan.FromMinutes(3));
        Assert.Contains("costs 10", career.CallRefused(server => server.Championship_PayForRace(Entry)));
        career.Call(server => server.PostRace_ProcessResults());
        career.Call(server => server.Championship_PayForRace(Entry));
        Assert.Equal(2, career.Balances["EC"]);
        career.Call(server => server.Championship_RefundRaceFees());
        career.Clock.Move(TimeSpan.FromDays(1));
        career.Call(server => server.Championship_PayForRace(Entry));
        Assert.Equal(12, career.Balances["EC"]);
    }

    [Fact]
    public void A_day_s_free_race_that_goes_badly_is_not_left_for_another_one()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        Enter(career);
        career.Call(server => server.PostRace_ForfeitRace());
        Assert.Contains("costs 10", career.CallRefused(server => server.Championship_PayForRace(Entry)));
    }

    [Fact]
    public void A_race_that_was_paid_for_in_stars_counts_when_it_is_given_up()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        career.ChangeRecord(call => (call.Player.Get<PlayerEventData>(EventFunctions.PlayedKey).lastPlayedDay, call.Player[CurrencyType.EventCurrency]) = (call.Day, 20));
        career.Call(server => server.Championship_PayForRace(Entry));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = Entry.GameMode }));
        career.Clock.Move(TimeSpan.FromMinutes(2));
        Assert.Equal(DilemmaFunctions.RacesBetween - 1, career.Call(server => server.PostRace_ForfeitRace()).DilemmaRaces);
    }

    /// <summary>When an event is held again, players get tokens in place of cosmetics that they already have.</summary>
    [Fact]
    public void A_ladder_pays_each_step_once_with_tokens_and_looks()
    {
        using var career = new TestCareer(series: 1);
        foreach (var instead in new[] { 0, 5 + 15 })
        {
            GoTo(career, eventData => eventData.id == 3);
            career.ChangeRecord(call =>
            {
                call.Driver("DC18").State.ContractRaceCount = call.Driver("DC40").State.ContractRaceCount = 8;
                SeasonPassFunctions.Current(call);    // pays the rewards that are left from the last season pass, before the tokens are counted
            });
            var steps = career.Server.Content.Events.LadderRewards.First(ladder => ladder.id == 3).levels;
            var (tokens, fees) = (career.Tokens, 0);
            List<CosmeticItem> looks = [];
            for (var race = 0; race < 8; race++)
            {
                career.Clock.Move(TimeSpan.FromMinutes(3));
                fees += 2;
                looks.AddRange(Finish(career, Enter(career)).Rewards!.CosmeticItems);
            }
            Assert.Equal(tokens - fees + instead + steps.Where(step => step.rewardType == EventRewardType.PaddockTokens).Sum(step => int.Parse(step.value)), career.Tokens);
            Assert.Equal(steps.Where(step => step.rewardType is EventRewardType.Motto or EventRewardType.Livery).Select(step => step.value), looks.Select(look => look.ItemID));
            Assert.Equal(instead, looks.Sum(look => int.Parse(look.Currency ?? "0")));
        }
    }

    [Fact]
    public void Each_event_is_raced_by_the_rules_that_its_name_promises()
    {
        using var career = new TestCareer(series: 1);
        Dictionary<string, string> rules = new() { ["Knockout Cup"] = "Elimination", ["Electric Series"] = "Electric", ["Back to Front"] = "Reverse" };
        foreach (var eventData in career.Server.Content.Events.EventsChampionshipData)
        {
            GoTo(career, other => other.id == eventData.id);
            if (eventData.hasTeamSelect) career.Call(server => server.Event_SelectTeam(new()));
            var plan = Enter(career);
            var (driven, promised) = (plan.CreateConfig(), SimContent.CreateConfig(new(Circuit.ECircuit.Tondela) { RuleSet = rules.GetValueOrDefault(eventData.name, SimContent.StandardRules) }));
            Assert.Equal((eventData.name, promised.rulesetJSON), (eventData.name, driven.rulesetJSON));
            Assert.Equal(promised.simulationDesignData.eventDesignData, driven.simulationDesignData.eventDesignData);
            Finish(career, plan);
        }
    }

    [Fact]
    public void Where_teams_are_lent_nobody_sits_in_two_of_them()
    {
        using var career = new TestCareer();
        var drivers = career.Server.Content.Events.EventsTeamsData.SelectMany(team => new[] { team.driversCar1[0], team.driversCar2[0] }).ToArray();
        Assert.Equal((20, 20), (drivers.Length, drivers.Distinct().Count()));
    }

    /// <summary>Events with lent teams pay for the final place on the leaderboard, because players win almost every race with these teams.</summary>
    [Fact]
    public void A_published_event_takes_the_place_of_all_others_lends_its_teams_and_pays_each_time_that_it_is_held()
    {
        using var career = new TestCareer();
        // A team that has only just reached the second series, with its first cars.
        career.ChangeRecord(call => call.CareerProgress.Series = EventClock.FirstSeries);
        var first = Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 1);
        career.Publish("EventData", new EventData
        {
            data = new() { id = 2, enabled = true, announce = true, repeatable = true, durationDays = 3, startDateUTCMS = Calendar.Milliseconds(first) },
        });
        var content = career.Server.Content.Events;
        for (var week = 0; week < 2; week++, first = first.AddDays(7))
        {
            career.Clock.Hold(first.AddHours(-30));
            Assert.Equal((EventData.State.Announcement, 2), (CurrentEvent(career).state, CurrentEvent(career).daysUntilStart));
            career.Clock.Hold(first.AddDays(1).AddHours(3));
            Assert.Equal((EventData.State.Running, 0), (CurrentEvent(career).state, CurrentEvent(career).daysUntilStart));
            if (week == 0) Assert.Contains("team", career.CallRefused(server => server.Championship_PayForRace(Entry)));

            // The player's choice among the lent teams is still valid in the next event, even if he has raced with his own team meanwhile.
            if (week == 0) career.Call(server => server.Event_SelectTeam(new() { teamIndex = 1 }));
            else career.ChangeRecord(call => EventFunctions.CheckTeam(call, new()));
            var plan = Enter(career);
            career.ChangeRecord(call => Assert.Equal(content.EventsTeamsData[1].driversCar1[0], EventFunctions.LentTeam(call.Player)!.Drivers[0].ItemId));
            Assert.Equal(EventFunctions.Find(career.Server.Content, 2)!.races[1].circuit, plan.Circuit);
            // With the star driver of the lent team, the player's team is the strongest.
            Assert.Equal(Array.FindIndex(plan.Teams, team => !team.isBot), Array.IndexOf(plan.Powers, plan.Powers.MaxBy(cars => cars.Sum())));
            Finish(career, plan);
            Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
            career.Clock.Hold(first.AddDays(3));
            Assert.Equal(EventData.State.Finished, CurrentEvent(career).state);
            var tokens = career.Tokens;
            var won = career.Call(server => server.Event_CollectRewards());
            Assert.Equal(tokens + content.LeaderboardRewards[0].brackets.First(bracket => bracket.bracketType == won.Bracket).tokens, won.Currencies!.PT);
            Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
        }
    }

    [Fact]
    public void A_weekend_s_event_pays_for_the_same_place_on_Monday_as_on_Sunday_night()
    {
        using var career = new TestCareer(series: 1);
        var monday = Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 1);
        career.Publish("EventData", new EventData { data = new() { id = 2, enabled = true, durationDays = 3, startDateUTCMS = Calendar.Milliseconds(monday.AddDays(-3)) } });
        career.Clock.Hold(monday.AddMinutes(-1));
        var number = EventClock.NumberOf(CurrentEvent(career));
        career.ChangeRecord(call => call.Player.Statistics.Set(EventFunctions.Board, 200, number));
        var place = Place();
        career.Clock.Hold(monday.AddHours(1));
        Assert.Equal(place, Place());

        int Place() => career.SendRequest(new GetLeaderboardAroundPlayerRequest(EventFunctions.Board, Version: number)).Leaderboard.Single().Position;
    }

    [Fact]
    public void An_event_that_makes_way_for_another_pays_once_and_neither_its_points_nor_its_fees_count_there()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        career.Call(server => server.Event_SelectTeam(new()));
        for (var race = 0; race < 6; race++) Finish(career, Enter(career));
        var (tokens, place) = (career.Tokens, career.SendRequest(new GetLeaderboardAroundPlayerRequest(EventFunctions.Board)).Leaderboard.Single());
        Assert.Equal(6 * 47, place.StatValue);
        career.Call(server => server.Championship_PayForRace(Entry));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = Entry.GameMode }));

        var file = career.Publish("EventData", new EventData { data = new() { id = 4, enabled = true, startDateUTCMS = CurrentEvent(career).data.startDateUTCMS, durationDays = 6 } });
        Assert.Equal((0, 4), (career.SendRequest(new GetLeaderboardAroundPlayerRequest(EventFunctions.Board)).Leaderboard.Single().StatValue, CurrentEvent(career).data.id));
        Assert.Null(career.Server.Matches.GetCriteria(career.Login.PlayerId, GameModes.Event));
        career.Call(server => server.Championship_RefundRaceFees());
        Assert.Equal(tokens, career.Tokens);
        // The computer teams still have the points from before, so the player's place is the same.
        var best = career.Server.Content.Events.LeaderboardRewards[0].brackets;
        Assert.Equal(BoardPlaces.BracketOf(best, place.Position, 81)!.tokens, career.Call(server => server.Event_CollectRewards()).Currencies!.PT - tokens);
        Assert.Equal(47, Finish(career, Enter(career)).TotalPoints);

        // Without the published file, the first event is held again. It has already paid its rewards.
        File.Delete(file);
        career.Restart();
        Assert.Equal(7 * 47, Finish(career, Enter(career)).TotalPoints);
        career.Clock.Move(TimeSpan.FromDays(6));
        Assert.Null(career.Call(server => server.Event_CollectRewards()).Currencies);
    }

    [Fact]
    public void Where_teams_are_lent_the_own_drivers_stay_at_home_and_so_do_their_contracts_their_traits_and_a_banned_strategy()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.hasTeamSelect);
        career.Call(server => server.Event_SelectTeam(new() { teamIndex = 2 }));
        var (experience, races) = (0, 0);
        career.ChangeRecord(call =>
        {
            call.Deck.Strategies[0].ItemId = GoverningBody.Banned(call, call.CareerProgress.Series).First();
            (experience, races) = Drivers(call);
        });
        var plan = Enter(career);
        var prizes = career.Server.Content.Payment("Exhibition0")!;
        Store(career, plan, 1, 2);
        var result = career.Call(server => server.PostRace_ProcessResults());
        Assert.Empty(result.DriverResults);
        Assert.Empty(result.TicksResult.driverContracts);
        // A trait of one of the lent drivers adds 120 to the prize money.
        Assert.Equal(prizes.PayFor(1) + prizes.PayFor(2) + 120, result.RewardsResult.RewardsDelta.MN);

        career.Clock.Move(TimeSpan.FromMinutes(3));
        Enter(career);
        career.Clock.Move(TimeSpan.FromMinutes(3));
        Assert.Empty(career.Call(server => server.PostRace_ForfeitRace()).driverContracts);
        career.ChangeRecord(call => Assert.Equal((experience, races), Drivers(call)));

        static (int, int) Drivers(ServerCall call) => (call.Deck.Drivers.Sum(seat => call.Driver(seat.ItemId).State.XP), call.Deck.Drivers.Sum(seat => call.Driver(seat.ItemId).State.ContractRaceCount!.Value));
    }

    [Fact]
    public void Whoever_races_in_the_next_event_first_still_gets_the_prize_of_the_last_one()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        career.Call(server => server.Event_SelectTeam(new()));
        Finish(career, Enter(career));
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        var tokens = career.Tokens;
        Finish(career, Enter(career));
        Assert.InRange(career.Tokens - tokens, 3, 30);
    }

    [Fact]
    public void An_event_has_one_winner_also_when_he_has_not_yet_come_back_to_the_result_of_his_last_race()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.rewardStructure == EventRewardStructureType.Leaderboard);
        var (id, number, own) = (CurrentEvent(career).data.id, EventClock.NumberOf(CurrentEvent(career)), career.Login.PlayerId);
        string? ticket = null;
        var second = ((LoginReply)career.Server.Handle(new LoginRequest("another-machine-01"), ref ticket).Reply!).PlayerId;
        foreach (var (player, points) in new[] { (own, 2000), (second, 2020) })
            career.Server.RunAs(player, call =>
            {
                call.Player.Statistics.Set(EventFunctions.Board, points, number);
                call.Player.Set(EventFunctions.PlayedKey, new PlayerEventData { lastPlayedEventID = id, lastPlayedLeaderboardVersion = number });
            });
        career.Call(server => server.Event_SelectTeam(new()));
        Store(career, Enter(career), 1, 2);
        career.Clock.Move(TimeSpan.FromDays(5));
        career.Server.RunAs(second, call => Assert.Equal(EventBracketPercentage.Top10, new EventFunctions(call).Event_CollectRewards().Bracket));
        Assert.Equal((47, 2047), career.Call(server => server.PostRace_ProcessResults()).RewardsResult is var result ? (result.EventPts, result.TotalPoints) : default);
        Assert.Equal(EventBracketPercentage.Top1, career.Call(server => server.Event_CollectRewards()).Bracket);
    }

    /// <summary>
    /// An event race can't begin so late that it would end after the event. Otherwise a player
    /// who had to wait for a full server could win the event after its first prize was paid.
    /// </summary>
    [Fact]
    public void No_race_of_an_event_ends_after_its_prizes_are_paid()
    {
        using var career = new TestCareer(series: 1);
        GoTo(career, eventData => eventData.isEventCurrencyPayment);
        var end = Calendar.FromMilliseconds(CurrentEvent(career).data.startDateUTCMS).AddDays(6);
        foreach (var (turn, isHeld) in new[] { (end.AddDays(-1), true), (end, false) })
        {
            career.Clock.Hold(turn.AddMinutes(-7));
            career.Call(server => server.Championship_PayForRace(Entry));
            career.Call(server => server.Championship_GoRacing(new() { GameMode = Entry.GameMode }));
            career.Clock.Move(TimeSpan.FromMinutes(2.5));
            Assert.NotNull(career.Server.Matches.GetCriteria(career.Login.PlayerId, GameModes.Event));
            career.Clock.Move(TimeSpan.FromMinutes(1));
            Assert.Equal(isHeld, career.Server.Matches.GetCriteria(career.Login.PlayerId, GameModes.Event) != null);
        }
    }

    private static EventData CurrentEvent(TestCareer career) => Json.Read<EventData>(career.SendRequest(new GetTitleDataRequest(["EventData"])).Data["EventData"]);

    /// <summary>Moves the clock to the second day of the next event of this kind.</summary>
    private static void GoTo(TestCareer career, Predicate<EventChampionshipData> kind)
    {
        do career.Clock.Hold(Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 1).AddDays(2).AddHours(8));
        while (!kind(EventFunctions.Find(career.Server.Content, CurrentEvent(career).data.id)!));
    }

    private static MatchPlan Enter(TestCareer career)
    {
        career.Call(server => server.Championship_PayForRace(Entry));
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Event }));
        return career.Server.Matches.Open("server", $"{Guid.NewGuid():N}", career.Server.Matches.GetCriteria(career.Login.PlayerId, GameModes.Event)!, [career.Login.PlayerId]);
    }

    private static RewardsResult Finish(TestCareer career, MatchPlan plan, int first = 1, int second = 2)
    {
        Store(career, plan, first, second);
        return career.Call(server => server.PostRace_ProcessResults()).RewardsResult;
    }

    private static void Store(TestCareer career, MatchPlan plan, int first, int second)
    {
        var places = new Queue<int>(Enumerable.Range(1, 20).Where(place => place != first && place != second));
        career.Server.Matches.Store(plan, new()
        {
            Results = [.. plan.Teams.Select(team => new PlayfabPlayerResults.TeamResults { ID = team.playerPlayfabID, D1Pos = team.isBot ? places.Dequeue() : first, D2Pos = team.isBot ? places.Dequeue() : second })],
        });
    }
}
