using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Races that are held for some days only: a published configuration brings one to life.</summary>
public class EventRaceTests
{
    private static readonly RequestPayForRace Entry = new() { GameMode = (int)GameModes.Event };

    [Fact]
    public void A_published_event_is_raced_where_it_says_and_pays_places_and_steps_once()
    {
        using var career = new TestCareer();
        Assert.Contains("no event", career.Refused("Championship_PayForRace", Entry));

        Directory.CreateDirectory(Path.Combine(career.Folder, "published", "titledata"));
        File.WriteAllText(Path.Combine(career.Folder, "published", "titledata", "EventData.json"),
            Json.Write(new EventData { state = EventData.State.Running, daysUntilEnd = 2, raceIndex = 1, data = new() { id = 1, enabled = true } }));
        career.Publish(Path.Combine(career.Folder, "published"));
        var tokens = career.Tokens;
        career.Call("Championship_PayForRace", Entry);
        career.Call("Championship_GoRacing", new RequestGoRacing { GameMode = (int)GameModes.Event });
        var held = career.Server.Content.Events.EventsChampionshipData[0];
        Assert.Equal(tokens - held.feeTokens, career.Tokens);

        var (id, desk) = (career.Login.PlayerId, career.Server.Matches);
        var plan = desk.Open("server", desk.GetWish(id, GameModes.Event)!, [id]);
        Assert.Equal(held.races[1].circuit, plan.Circuit);
        var places = new Queue<int>(Enumerable.Range(3, 18));
        desk.Store(plan, new()
        {
            Results = [.. plan.Teams.Select(team => new PlayfabPlayerResults.TeamResults { ID = team.playerPlayfabID, D1Pos = team.isBot ? places.Dequeue() : 1, D2Pos = team.isBot ? places.Dequeue() : 2 })],
        });
        var money = career.Money;
        var result = career.Call<PostRaceProcessingResult>("PostRace_ProcessResults").RewardsResult;

        // First and second place are worth 47 points: the ladder's first step lies at 40.
        var pay = career.Server.Content.Payment(career.Server.Content.Series(0)!.ExPerRacePayment)!;
        Assert.Equal((1, 47, pay.PayFor(1) + pay.PayFor(2) + 500), (result.EventID, result.EventPts, result.RewardsDelta.MN));
        Assert.Equal(money + result.RewardsDelta.MN, career.Money);
        Assert.Equal(47, career.Ask(new GetLeaderboardRequest("EventPoints")).Leaderboard.Single().StatValue);

        // Another event pays for places, and only when it is over.
        held.rewardStructure = EventRewardStructureType.Leaderboard;
        var events = career.Server.Content.Events;
        events.LeaderboardRewards =
        [
            new()
            {
                id = held.rewardID, brackets =
                [
                    new() { bracketType = EventBracketPercentage.Bottom25, money = 9 },
                    new() { bracketType = EventBracketPercentage.Top1, money = 70, rewards = [new() { type = EventRewardType.Logo, value = "44" }] },
                ],
            },
        ];
        money = career.Money;
        Assert.Null(career.Call<EventCosmeticRewards>("Event_CollectRewards").Currencies);
        File.WriteAllText(Path.Combine(career.Folder, "published", "titledata", "EventData.json"), Json.Write(new EventData { state = EventData.State.Finished }));
        career.Publish(Path.Combine(career.Folder, "published"));
        (career.Server.Content.Events.LeaderboardRewards, career.Server.Content.Events.EventsChampionshipData) = (events.LeaderboardRewards, events.EventsChampionshipData);
        var won = career.Call<EventCosmeticRewards>("Event_CollectRewards");
        Assert.Equal((EventBracketPercentage.Top1, "44", money + 70), (won.Bracket, won.Logos.Single(), career.Money));
        Assert.Null(career.Call<EventCosmeticRewards>("Event_CollectRewards").Currencies);
    }

    [Fact]
    public void An_event_with_a_first_day_moves_by_itself_lends_its_teams_and_pays_each_time_that_it_is_held()
    {
        using var career = new TestCareer();
        var (id, desk) = (career.Login.PlayerId, career.Server.Matches);
        var first = Calendar.WeekStart(Calendar.WeekIndex(career.Clock.UtcNow) + 1);
        Directory.CreateDirectory(Path.Combine(career.Folder, "published", "titledata"));
        File.WriteAllText(Path.Combine(career.Folder, "published", "titledata", "EventData.json"), Json.Write(new EventData
        {
            data = new() { id = 2, enabled = true, announce = true, repeatable = true, durationDays = 3, startDateUTCMS = Calendar.Milliseconds(first) },
        }));
        career.Publish(Path.Combine(career.Folder, "published"));
        desk = career.Server.Matches;
        for (var week = 0; week < 2; week++, first = first.AddDays(7))
        {
            career.Clock.Hold(first.AddHours(-30));
            Assert.Equal((EventData.State.Announcement, 2), At());
            career.Clock.Hold(first.AddDays(1).AddHours(3));
            Assert.Equal((EventData.State.Running, 0), At());
            if (week == 0) Assert.Contains("team", career.Refused("Championship_PayForRace", Entry));

            var lent = career.Call<TeamSerialized>("Event_SelectTeam", new RequestSelectEventTeam { teamIndex = 1 });
            career.Call("Championship_PayForRace", Entry);
            career.Call("Championship_GoRacing", new RequestGoRacing { GameMode = (int)GameModes.Event });
            var plan = desk.Open("server", desk.GetWish(id, GameModes.Event)!, [id]);
            Assert.Equal(career.Server.Content.Events.EventsChampionshipData[1].races[1].circuit, plan.Circuit);
            Assert.Equal(career.Server.Content.Events.EventsTeamsData[1].driversCar1[0], lent.Drivers[0].ItemId);
            // Nobody of this series comes near the star in the lent car.
            Assert.Equal(Array.FindIndex(plan.Teams, team => !team.isBot), Array.IndexOf(plan.Powers, plan.Powers.MaxBy(cars => cars.Sum())));
            var places = new Queue<int>(Enumerable.Range(3, 18));
            desk.Store(plan, new()
            {
                Results = [.. plan.Teams.Select(team => new PlayfabPlayerResults.TeamResults { ID = team.playerPlayfabID, D1Pos = team.isBot ? places.Dequeue() : 1, D2Pos = team.isBot ? places.Dequeue() : 2 })],
            });
            career.Call("PostRace_ProcessResults");
            Assert.Null(career.Call<EventCosmeticRewards>("Event_CollectRewards").Currencies);
            career.Clock.Hold(first.AddDays(3));
            Assert.Equal(EventData.State.Finished, At().State);
            var money = career.Money;
            Assert.Equal(money + 1500, career.Call<EventCosmeticRewards>("Event_CollectRewards").Currencies!.MN);
            Assert.Null(career.Call<EventCosmeticRewards>("Event_CollectRewards").Currencies);
        }

        (EventData.State State, int UntilStart) At() => Json.Read<EventData>(career.Ask(new GetTitleDataRequest(["EventData"])).Data["EventData"]) is var now ? (now.state, now.daysUntilStart) : default;
    }
}
