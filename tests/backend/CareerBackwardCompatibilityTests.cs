using System.Reflection;
using System.Text.Json;
using System.Text.Json.Nodes;
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>Checks that data which earlier versions of the game have stored still works.</summary>
public class CareerBackwardCompatibilityTests
{
    /// <summary>
    /// If a key, a field or a type in a player's data gets another name or shape, careers lose at their next login
    /// what they have stored there. stored-values.json has an example of each value, with all its fields.
    /// </summary>
    [Fact]
    public void Stored_player_data_loses_nothing_when_it_is_read_and_saved_again()
    {
        var keys = new[] { typeof(PlayerDataKeys), typeof(PrivateDataKeys) }
            .SelectMany(type => type.GetFields(BindingFlags.Public | BindingFlags.Static))
            .Select(field => (PlayerDataKey)field.GetValue(null)!)
            .ToDictionary(key => key.Name, key => key.Type);
        var examples = File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "stored-values.json"));
        Assert.All(JsonNode.Parse(examples)!.AsObject(), example =>
        {
            var type = keys[example.Key];
            var savedAgain = JsonSerializer.SerializeToNode(Json.Read(example.Value!.ToJsonString(), type), type,
                Json.Options);
            Assert.Equal([], FindLosses(example.Value, savedAgain));
        });
    }

    /// <summary>Finds everything that is missing or different in the second value. It may have new fields.</summary>
    private static IEnumerable<string> FindLosses(JsonNode? before, JsonNode? after) => (before, after) switch
    {
        (JsonObject fields, JsonObject now) => fields.SelectMany(field => FindLosses(field.Value, now[field.Key])),
        (JsonArray items, JsonArray now) when items.Count == now.Count => items.Zip(now).SelectMany(pair =>
            FindLosses(pair.First, pair.Second)),
        _ => JsonNode.DeepEquals(before, after) ? [] : [$"{before?.GetPath()}: {before} is now {after}"]
    };

    [Fact]
    public void An_entry_fee_that_was_stored_without_its_championship_is_still_valid()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.CareerProgress.Championship = 1);
        InsertPlayerData(career, "$fee", """{"Mode":1,"MN":15,"PT":0,"EC":0}""");
        career.Call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Championship }));
    }

    [Fact]
    public void A_stored_event_race_result_without_a_date_counts_for_today()
    {
        using var career = new TestCareer();
        InsertPlayerData(career, "$outcome",
            """{"Mode":4,"Championship":0,"Series":0,"D1Pos":3,"D2Pos":4,"Event":1,"EventNumber":99}""");
        InsertPlayerData(career, "$resultState", "1");
        career.EditAccount(account => Assert.True(WeeklyEventFunctions.HasRacedToday(account)));
        career.Call(server => server.PostRace_ProcessResults());
        career.EditAccount(account => Assert.True(WeeklyEventFunctions.HasRacedToday(account)));
    }

    [Theory]
    [InlineData("2024.1.0.7", false)]
    [InlineData("2024.1.0", true)]
    public void A_player_leaves_his_friends_room_if_it_was_opened_in_another_version(string version, bool isStillInRoom)
    {
        using var career = new TestCareer();
        InsertPlayerData(career, "GroupData",
            $"{{\"groupCode\":\"ABCDEFGH\",\"gameVersion\":\"{version}\"}}");
        career.RestartServer();
        career.EditAccount(account =>
            Assert.Equal(isStillInRoom ? "ABCDEFGH" : "", MatchBackend.GetRoomCode(account.Player)));
    }

    [Fact]
    public void A_strategy_that_a_player_banned_in_an_earlier_game_version_stays_banned()
    {
        using var career = new TestCareer(series: 6);
        InsertPlayerData(career, "GMAData", Json.Write(new GMAPlayerData
        {
            LastSubmittedT7BanEnd = DayAndWeekCalculator.ToMilliseconds(
                DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(career.Clock.UtcNow) + 2)),
            LastSubmittedT7Strat = "MC7"
        }));
        career.RestartServer();
        career.Clock.ShiftTime(TimeSpan.FromDays(7));
        career.EditAccount(account => Assert.Contains("MC7", WeeklyStrategyBans.GetBannedStrategies(account, 6)));
    }

    private static void InsertPlayerData(TestCareer career, string key, string value) =>
        career.Server.Storage.Transaction(session =>
        {
            session.Execute("INSERT INTO data VALUES ($1, $2, $3)", career.Login.PlayerId, key, value);
            return true;
        });
}
