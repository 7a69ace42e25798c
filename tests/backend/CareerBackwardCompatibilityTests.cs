/*
 * Each test puts data of an older shape before the current code and checks that it is still
 * understood. The first two read stored examples and write them again, so a lost field shows as a
 * difference. The others create a TestCareer, change its stored rows by InsertPlayerData or SQL,
 * and then look at the account through EditAccount. Where a test also calls RestartServer, it does
 * so after the rows are written and before the result is checked.
 */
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
        // The static fields supply the keys by reflection, so a new field is covered without a
        // change here. Keys that are built by a method, such as Group("1"), have no field and must
        // be appended by hand. ToDictionary throws if two keys share a name.
        var keys = new[] { typeof(PlayerDataKeys), typeof(PrivateDataKeys) }
            .SelectMany(type => type.GetFields(BindingFlags.Public | BindingFlags.Static))
            .Select(field => (PlayerDataKey)field.GetValue(null)!)
            .Append(PrivateDataKeys.Group("1")).Append(PrivateDataKeys.PaidPeriods("Masters"))
            .Append(PrivateDataKeys.Archive<PlayerSeasonPassData>(PlayerDataKeys.SEASON_PASS_DATA))
            .ToDictionary(key => key.Name, key => key.Type);
        var examples = JsonNode.Parse(File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "stored-values.json")))!
            .AsObject();
        // Compares in both directions: a key without an example fails, and so does an example
        // whose key is gone. Both sides are sorted, because their order has no meaning.
        Assert.Equal(keys.Keys.Order(), examples.Select(example => example.Key).Order());
        Assert.All(examples, example =>
        {
            var type = keys[example.Key];
            // The value passes through the same type on its way in and out. A property that the
            // type doesn't know is dropped in between and is then missing from the result.
            var savedAgain = JsonSerializer.SerializeToNode(Json.Read(example.Value!.ToJsonString(), type), type,
                Json.Options);
            Assert.Equal([], FindDifferences(example.Value, savedAgain));
        });
    }

    /// <summary>
    /// Finds everything that differs between an example and what is saved after reading it. A new field also counts:
    /// it needs an example, otherwise nobody would notice when it is renamed later.
    /// </summary>
    private static IEnumerable<string> FindDifferences(JsonNode? before, JsonNode? after) => (before, after) switch
    {
        (JsonObject fields, JsonObject now) => fields.SelectMany(field => FindDifferences(field.Value, now[field.Key]))
            .Concat(now.Where(field => !fields.ContainsKey(field.Key))
                .Select(field => $"{fields.GetPath()}: the example lacks {field.Key}")),
        (JsonArray items, JsonArray now) when items.Count == now.Count => items.Zip(now).SelectMany(pair =>
            FindDifferences(pair.First, pair.Second)),
        _ => JsonNode.DeepEquals(before, after) ? [] : [$"{before?.GetPath()}: {before} is now {after}"]
    };

    /// <summary>The state of a card isn't stored under a key of the player's data, but with the card.</summary>
    [Fact]
    public void Stored_drivers_and_engines_lose_nothing_when_they_are_read_and_saved_again()
    {
        // Nearly all numbers differ from each other, so two fields that are swapped while reading
        // or writing don't go unnoticed.
        var driver = new Dictionary<string, string>
        {
            ["Stats"] = "[1,2,3,4,5,6]", ["TraitLevel"] = "7", ["Level"] = "8", ["XP"] = "9", ["Patience"] = "10",
            ["DealPoint"] = "11", ["Version"] = "12", ["Renew"] = "false", ["InHire"] = "true",
            ["TemporaryTraits"] = """[{"ID":13,"ET":14}]""", ["ContractRaceCount"] = "15", ["DealOffer"] = "[16]",
            ["Contract"] = """{"CarQuality":1,"Cost":17,"Staff":18,"Length":19}""",
        };
        Assert.Equal(driver, DriverCardState.Read(driver).ToItemCustomData());

        var engine = new Dictionary<string, string>
        {
            ["UpTraitIdxs"] = "[1]", ["ModesUnlocked"] = "[[2],null]", ["ModesCar1Choice"] = "[3]",
            ["ModesCar2Choice"] = "[4]", ["TSLevel"] = "5", ["RelLevel"] = "6", ["FELevel"] = "7",
        };
        Assert.Equal(engine, EngineCardState.Read(engine).ToItemCustomData());
    }

    [Fact]
    public void An_entry_fee_that_was_stored_without_its_championship_is_still_valid()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.CareerProgress.Championship = 1);
        // The stored fee names no championship, while the account is in championship 1. The call
        // below must accept it as the fee for that race.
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
        // Checked before and after the result is processed, because the race must count as today's
        // in both states.
        career.EditAccount(account => Assert.True(WeeklyEvents.HasRacedToday(account)));
        career.Call(server => server.PostRace_ProcessResults());
        career.EditAccount(account => Assert.True(WeeklyEvents.HasRacedToday(account)));
    }

    [Theory]
    [InlineData("2024.1.0.7", false)]
    [InlineData("2024.1.0", true)]
    public void A_player_leaves_his_friends_room_if_it_was_opened_in_another_version(string version, bool isStillInRoom)
    {
        using var career = new TestCareer();
        // The longer version number begins with the shorter one, so a comparison of beginnings
        // only would wrongly keep the player in the room.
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
        // The ban ends when the week after next begins. If it is week 10 now, the ban lasts until
        // week 12 starts, and the shift by seven days below leads to week 11, where it must still
        // apply.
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

    [Fact]
    public void A_team_that_an_earlier_version_left_without_a_name_gets_one()
    {
        using var career = new TestCareer();
        career.ExecuteSql("UPDATE players SET name = '', name_key = NULL");
        career.RestartServer();
        career.EditAccount(account => Assert.NotEqual("", account.Player.Name));
    }

    /// <summary>
    /// Writes the raw text straight into the table, past the typed keys, so a test can store a
    /// shape that the current types would no longer write. It is a plain INSERT of player, key and
    /// value.
    /// </summary>
    private static void InsertPlayerData(TestCareer career, string key, string value) =>
        career.Server.Storage.Transaction(session =>
        {
            session.Execute("INSERT INTO data VALUES ($1, $2, $3)", career.Login.PlayerId, key, value);
            return true;
        });
}
