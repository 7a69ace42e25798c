/*
 * Takes careers through clock jumps, restarts, deletions, published configuration, version
 * changes, repeated calls and moves to a database, and checks what players find afterwards. The
 * usual path is to prepare an account with EditAccount, shift career.Clock, and then restart the
 * server or log in, because that is when due corrections and deletions are carried out. Requests
 * go either through the career, which has its own login, or through Server.HandleRequest with a
 * ticket variable that a login fills, to act as another device. SQL statements prepare or count
 * rows directly. Tests that depend on one kind of storage skip themselves on the other.
 */
using System.Diagnostics;
using System.Reflection;
using Backend;
using Career;
using Microsoft.Data.Sqlite;
using ServiceTool;
using VLTShared;

namespace Tests;

/// <summary>What happens to stored careers after clock changes, crashes, faulty configuration, and updates.</summary>
public class StorageTests
{
    [Fact]
    public void Rewards_and_parts_stay_available_after_the_clock_was_set_back()
    {
        using var career = new TestCareer();
        // The part and both rewards below are stored with times ten years ahead. After the clock
        // is set back, these times lie in the far future.
        career.Clock.ShiftTime(TimeSpan.FromDays(3650));
        career.RestartServer();
        career.Call(server => server.Parts_BuildPart(new()));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 0 })).claimed);
        career.Clock.ShiftTime(TimeSpan.FromDays(-3650));
        career.RestartServer();
        career.Call(server => server.DailyLogin_CheckStatus());

        career.Clock.ShiftTime(TimeSpan.FromDays(1));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        // The first day was claimed in the future, and the second one follows normally. If the
        // stored day stayed ahead, the player would wait ten years for it.
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 1 })).claimed);
        // The part can be fitted only if its finish time was moved back together with the clock.
        career.Call(server => server.Parts_FitPart(new() { Part = new() }));

        // Setting the clock back by an hour at midnight doesn't bring the same day's reward twice.
        career.Clock.Hold(DayAndWeekCalculator.GetDayStart(DayAndWeekCalculator.DayIndex(career.Clock.UtcNow) + 1)
            .AddMinutes(30));
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 2 })).claimed);
        // The clock stands at 00:30, and the day's reward is taken. One hour back is 23:30 of the
        // previous day, and one hour forward is 00:30 again. Neither may offer a reward.
        foreach (var hours in new[] { -1, 1 })
        {
            career.Clock.ShiftTime(TimeSpan.FromHours(hours));
            Assert.False(career.Call(server => server.DailyLogin_CheckStatus()).readyToClaim);
        }
    }

    /// <summary>
    /// When the clock is set back, finish times are moved, too.
    /// Otherwise a part that takes seven minutes would take a day.
    /// </summary>
    [Fact]
    public void Setting_the_clock_back_does_not_prolong_running_work()
    {
        using var career = new TestCareer(series: 6);
        // Provides the means for the jobs below, so that each of them can be started and has a
        // finish time to compare.
        career.EditAccount(account =>
        {
            account.Player[CurrencyType.Money] = 1_000_000_000;
            account.Player[CurrencyType.InstantResearchTokens] = 1;
            Array.Fill(account.Materials.DevItems, 9_999);
            account.Headquarters.HQLevel = 9;
            account.Headquarters.StaffLevel = 20;
            account.Headquarters.Engineer!.contractRaces = 8;
        });
        career.EditAccount(account => account.Sponsor.OpenTier(0));
        career.Call(server => server.Parts_BuildPart(new()));
        career.Call(server => server.HQ_UpgradeHQLevel());
        career.Call(server => server.Projects_StartProject(new() { ProjectID = 10 }));
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        career.Call(server => server.Sponsor_GetOptions());
        career.Call(server => server.Sponsor_SelectOption(new()));
        var previousMillisecondsLeft = GetMillisecondsLeft();
        // Each job must really be running and end within a day. A time that was never set would be
        // far outside this range, and the comparison below would prove nothing.
        Assert.All(previousMillisecondsLeft, millisecondsLeft => Assert.InRange(millisecondsLeft, 1, 24 * 60 * 60_000));
        career.Clock.ShiftTime(TimeSpan.FromDays(-1));
        career.RestartServer();
        // The clock went back by 86,400,000 milliseconds. Finish times that stayed in place would
        // make each job last longer by that amount.
        Assert.Equal(previousMillisecondsLeft, GetMillisecondsLeft());

        // Returns the time left for the part, the headquarters upgrade, the project, the engine
        // and the sponsor, in this order. EditAccount serves only to reach the account here, and
        // its result leaves the callback through the outer variable.
        long[] GetMillisecondsLeft()
        {
            long[] remainingMilliseconds = [];
            career.EditAccount(account => remainingMilliseconds =
            [
                .. new[]
                    {
                        account.Parts.Building[0]!.EndTime, account.Headquarters.UpgradeTime,
                        account.Headquarters.ProjectInProgress!.EndTime,
                        account.Player.OwnEngine!.Data.Building!.EndTime, account.Sponsor.endTime
                    }
                    .Select(end => end - account.NowMs)
            ]);
            return remainingMilliseconds;
        }
    }

    [Fact]
    public void The_game_works_even_if_the_clock_shows_1970()
    {
        using var career = new TestCareer();
        // Moves the clock to five minutes after the start of Unix time. The current time is then
        // just 300,000 milliseconds, so a calculation that goes back by a day gets a negative one.
        career.Clock.ShiftTime(new DateTime(1970, 1, 1, 0, 5, 0, DateTimeKind.Utc) - career.Clock.UtcNow);
        career.RestartServer();
        career.Race(1, 2);
    }

    [Fact]
    public void An_account_is_deleted_thirty_days_after_the_request()
    {
        using var career = new TestCareer();
        var id = career.Login.PlayerId;
        // This second account shows at the end that the deletion affects no one else.
        var other = LogInAndGetOtherPlayerId();
        career.Call(server => server.GDPR_DeleteAccount());
        career.Clock.ShiftTime(TimeSpan.FromDays(29));
        career.RestartServer();
        // The restart has logged the player in again on day 29 and he still has his account. As
        // the next step shows, this login doesn't cancel the deletion.
        Assert.Equal(id, career.Login.PlayerId);
        // 29 + 2 = 31 days after the request, the deletion is due.
        career.Clock.ShiftTime(TimeSpan.FromDays(2));
        career.RestartServer();
        Assert.True(career.Login.NewlyCreated);
        // The login has created a new account for the same device, so the old ID is needed to look
        // for leftovers.
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM data WHERE player = $1", id));
        Assert.Equal(other, LogInAndGetOtherPlayerId());

        // A known device gets its existing account, so the same ID is returned for as long as that
        // account exists.
        string LogInAndGetOtherPlayerId()
        {
            string? ticket = null;
            return ((LoginReply)career.Server.HandleRequest(new LoginRequest("second-window"), ref ticket).Reply!)
                .PlayerId;
        }
    }

    [Fact]
    public void An_account_is_deleted_on_time_even_if_its_player_never_returns()
    {
        using var career = new TestCareer();
        career.Call(server => server.GDPR_DeleteAccount());
        // Adds a row to event_sources. Without it, the check of that table would succeed even if
        // the deletion overlooked it.
        career.SendRequest(new StartEventsRequest($"{Guid.NewGuid()}"));
        career.Clock.ShiftTime(TimeSpan.FromDays(31));
        string? ticket = null;
        // The login of any other player must carry out the deletion that is due. The career isn't
        // restarted, because that would log its own player in.
        career.Server.HandleRequest(new LoginRequest("another-machine-01"), ref ticket);
        // Each entry holds a table and the column with the player's ID, so the first one becomes
        // SELECT count(*) FROM players WHERE id = $1.
        foreach (var table in new[] { "players WHERE id", "data WHERE player", "event_sources WHERE player" })
            Assert.Equal(0, career.QueryNumber($"SELECT count(*) FROM {table} = $1", career.Login.PlayerId));
    }

    /// <summary>
    /// When no machine is linked to a team any more, its player can neither
    /// play nor delete it. The server deletes such a team after a year.
    /// </summary>
    [Fact]
    public void A_team_without_a_linked_device_is_deleted_after_a_year()
    {
        using var career = new TestCareer();
        string? ticket = null;
        career.Server.HandleRequest(new LoginRequest("another-machine-03"), ref ticket);
        // Moves the career's device to the other team. The first team keeps its data but has no
        // device left that could open it.
        career.Server.HandleRequest(new LinkIdentityRequest("test-device", Moves: true), ref ticket);
        career.Clock.ShiftTime(TimeSpan.FromDays(366));
        // As with other deletions that are due, a login is what sets this one off.
        career.Server.HandleRequest(new LoginRequest("another-machine-03"), ref ticket);
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM players WHERE id = $1", career.Login.PlayerId));
    }

    [Fact]
    public void Two_game_windows_have_different_teams_even_if_the_second_one_logs_in_first()
    {
        using var career = new TestCareer();
        // A folder of its own makes sure that no team exists when the first window logs in.
        using var server = new GameServer(new(Path.Combine(career.CareerFolder, "new")));
        // C# evaluates arguments from left to right, so the second window logs in first. The first
        // window may then open the career that was played last, but must not be given the one that
        // the second window has just started.
        Assert.NotEqual(LogInAndGetPlayerId("second-window", canOpenLastPlayedCareer: false),
            LogInAndGetPlayerId("first-window", canOpenLastPlayedCareer: true));

        string LogInAndGetPlayerId(string device, bool canOpenLastPlayedCareer)
        {
            string? ticket = null;
            return ((LoginReply)server.HandleRequest(new LoginRequest(device), ref ticket, canOpenLastPlayedCareer)
                .Reply!).PlayerId;
        }
    }

    [Fact]
    public void Other_players_get_their_results_even_if_an_account_is_deleted_during_the_race()
    {
        using var career = new TestCareer(series: 1);
        // LogIn and Call share this ticket, so Call acts for the player who logged in last.
        string? ticket = null;
        var deletedPlayer = LogIn("another-machine-01");
        Call(server => server.GDPR_DeleteAccount());
        // One minute before the deletion is due, so the player can still log in and start a race.
        career.Clock.ShiftTime(TimeSpan.FromDays(30) - TimeSpan.FromMinutes(1));
        career.RestartServer();
        // Makes the shared ticket that of the player whose account is about to be deleted, so that
        // Call enters him in the race.
        LogIn("another-machine-01");
        // Both players pay and start, one through the shared ticket and the other through the
        // career's own login.
        foreach (var callAsPlayer in new Action<Action<IServerFunctions>>[] { Call, career.Call })
        {
            callAsPlayer(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
            callAsPlayer(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        }
        var matchBackend = career.Server.Matches;
        var own = career.Login.PlayerId;
        var match = matchBackend.Open("server", "match", matchBackend.GetMatchCriteria(own, GameModes.Exhibition)!,
            [deletedPlayer, own]);
        // The deletion was a minute away and is now overdue. The next login carries it out while
        // the match is still open.
        career.Clock.ShiftTime(TimeSpan.FromHours(2));
        LogIn("another-machine-02");
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM players WHERE id = $1", deletedPlayer));
        // The match still lists both teams, although one player no longer exists. The first team
        // gets the positions 1 and 2, the second one 3 and 4.
        matchBackend.Store(match, new()
        {
            Results =
            [
                .. match.Teams.Select((team, i) =>
                    new PlayfabPlayerResults.TeamResults
                        { ID = team.playerPlayfabID, D1Pos = 2 * i + 1, D2Pos = 2 * i + 2 })
            ]
        });
        // The remaining player must find a result that waits to be settled.
        career.EditAccount(account => Assert.NotNull(RaceOutcomes.FindUnsettled(account)));

        string LogIn(string device) =>
            ((LoginReply)career.Server.HandleRequest(new LoginRequest(device, IsSeasoned: true), ref ticket).Reply!)
            .PlayerId;

        // Sends the call with the shared ticket. GetResultOrThrow makes a refused call fail the
        // test here instead of at a later assertion.
        void Call(Action<IServerFunctions> function) =>
            ((FunctionReply)career.Server.HandleRequest(ServerRequestBuilder.FromCall(function).ToRequest(), ref ticket)
                .Reply!).GetResultOrThrow();
    }

    [Fact]
    public void A_call_that_fails_changes_nothing_and_reveals_no_details()
    {
        using var career = new TestCareer();
        var previousPlayerData = career.SendRequest(new GetReadOnlyDataRequest()).Data;
        // An empty team in place of the stored one makes Team_SetRaceTeam fail below.
        career.EditAccount(account => account.Player.Set(PlayerDataKeys.DECK_NAME, new TeamSerialized()));
        // The test itself has changed the team, so the expected data takes over this one entry.
        // Any other difference after the failed call is then the work of that call.
        previousPlayerData["Team"] = career.SendRequest(new GetReadOnlyDataRequest(["Team"])).Data["Team"];
        var failedReply = career.CallAndGetReply(server => server.Team_SetRaceTeam());
        Assert.Null(failedReply.FunctionResult);
        // The player sees nothing but a six-digit code, and no type, message or path of the
        // exception.
        Assert.Matches(@"^Something went wrong \(code \d{6}\)\.$", failedReply.Error!.StackTrace);
        Assert.Equal(previousPlayerData, career.SendRequest(new GetReadOnlyDataRequest()).Data);
        // The failure must leave exactly one entry in the log for the operator.
        Assert.Single(career.Log);
        career.Log.Clear();
    }

    [Fact]
    public void Published_configuration_replaces_the_built_in_one_for_its_version()
    {
        var careerFolder = Directory.CreateTempSubdirectory("career-").FullName;
        var titleDataFolder = Directory.CreateDirectory(Path.Combine(careerFolder, "published", "titledata")).FullName;
        // The names cover a file for the running version, one for an earlier version, and some
        // without a version, so the test shows which of them the server picks.
        foreach (var (name, text) in new[]
            {
                ("LiveryStoreSettings_2024.1.0", "{\"showLockedItems\":true}"),
                ("LiveryStoreSettings_2023.1.0", "[2]"), ("LiveryStoreSettings", "[3]"),
                ("AssetBundleVersions_2024.1.0", "{}"),
                ("SeasonPassData", "[{ \"name\": \"Another\" }]"),
                ("BalanceDataFloatArray_2024.1.0", "{ \"WornPartMultiplier\": [0.5, 0.5, 0.5] }")
            })
            File.WriteAllText(Path.Combine(titleDataFolder, $"{name}.json"), text);
        // An operator may remove the rewards for invited friends.
        var gifts = System.Text.Json.Nodes.JsonNode.Parse(
            File.ReadAllText(Path.Combine(ContentFolder.Root, "titledata", "RetentionRewards.json")))!;
        // The list stays in the file but is empty, which the server has to accept.
        gifts["facebookRewards"]!.AsArray().Clear();
        File.WriteAllText(Path.Combine(titleDataFolder, "RetentionRewards_2024.1.0.json"), gifts.ToJsonString());
        // An operator may stop selling packs, and remove their section from the shop.
        var lists = System.Text.Json.Nodes.JsonNode.Parse(
            File.ReadAllText(Path.Combine(ContentFolder.Root, "titledata", "BalanceDataArray.json")))!;
        // Takes the first section out of the order and leaves the others as they are.
        lists["StoreSegmentOrder"]!.AsArray().RemoveAt(0);
        File.WriteAllText(Path.Combine(titleDataFolder, "BalanceDataArray_2024.1.0.json"), lists.ToJsonString());
        var left = new List<string>();
        // The backend is closed at the end of this block, before its folder is deleted. Files that
        // are still open can't be deleted on Windows.
        using (var backend = new EmbeddedBackend(new BackendOptions(careerFolder)
            { ConfigOverridesFolder = Path.GetDirectoryName(titleDataFolder), Log = left.Add }))
        {
            Assert.Equal(3, left.Count);
            var data = TestCareer.SendRequest(backend, new LoginRequest("test-device")).Payload.TitleData;
            // This file was published without a version in its name and is delivered under that
            // plain name.
            Assert.Equal("Another", VLTShared.Json.Read<SeasonPassData>(data["SeasonPassData"]).data.name);
            // The text is delivered exactly as published for this version. Neither the "[2]" of
            // the earlier version nor the "[3]" without a version may take its place.
            Assert.Equal("{\"showLockedItems\":true}", data["LiveryStoreSettings_2024.1.0"]);
            // Games calculate with the values that the operator has published, so the service must use the same ones.
            Assert.Equal([0.5f, 0.5f, 0.5f], backend.Server.Content.RemoteConfigFloatLists["WornPartMultiplier"]);
        }
        Directory.Delete(careerFolder, recursive: true);
    }

    [Theory]
    [InlineData("TitleNews", "[\n  { \"NewsId\": \"pause\" \"Title\": \"\" }\n]", "TitleNews.json, line 2: ")]
    [InlineData("TitleNews", "[{ \"NewsId\": \"pause\", \"Body\": \"{ Noon }\" }]",
        "TitleNews.json: in the body of \"pause\": ")]
    [InlineData("TitleNews", "[{ \"NewsId\": \"pause\", \"Body\": \"{ \\\"Image\\\": null }\" }]", "'Image'")]
    [InlineData("EventData", "{\n \"id\": 1, \"durationDays\": 3 }", "EventData.json, line 2: The JSON property 'id'")]
    [InlineData("EventData", "{ \"data\": { \"id\": 99 } }", "Event 99 doesn't exist.")]
    [InlineData("EventData", "{ \"data\": { \"id\": 1, \"startDateUTCMS\": 1798855200, \"durationDays\": 3 } }",
        "milliseconds")]
    [InlineData("SeasonPassData", "[{ \"name\": \"Short\", \"levels\": 1 }]", "\"Short\" has 1 levels")]
    [InlineData("SeasonPassData", "[{ \"name\": \"Short\" }, null]", "The file has null in place of row 2.")]
    [InlineData("UpsalePriority_2024.1.0", "{ \"Boot\": [[1, 2], null] }", "Boot has null in place of row 2.")]
    [InlineData("GMAVotesList", "[]", "It is empty.")]
    [InlineData("GMAVotesList", "[{ \"StratIds\": [\"MC4\"] }]", "not \"MC4\"")]
    [InlineData("RemovedDrivers_2024.1.0", "[{ \"GroupId\": 1, \"DriverIds\": [\"DC1\", \"DX9\"] }]",
        "Driver \"DX9\" doesn't exist.")]
    [InlineData("StatsTraits_2024.1.0", "[{ \"ID\": 7, \"BC\": true, \"B\": { \"PERF\": 1 } }]",
        "Trait 7 can't have both BC and the bonus PERF.")]
    [InlineData("TournamentRoster_2024.1.0", "[{ \"id\": 0 }]", "The file lacks the ID 1, the ID 2, the ID 3,")]
    [InlineData("TournamentRoster_2024.1.0",
        "[{ \"id\": 0, \"ruleset\": 2 }, { \"id\": 1 }, { \"id\": 2 }, { \"id\": 3 }]",
        "Tournament 0 has the ruleset 2, which doesn't exist.")]
    [InlineData("TournamentRoster_2024.1.0",
        "[{ \"id\": 0, \"ruleset\": 5, \"pointsDistribution\": 99 }, { \"id\": 1 }, { \"id\": 2 }, { \"id\": 3 }]",
        "Tournament 0 has the pointsDistribution 99, which doesn't exist.")]
    [InlineData("TournamentRoster_2024.1.0",
        "[{ \"id\": 0, \"ruleset\": 5, \"races\": [{\"circuit\": 99}] }, { \"id\": 1 }, { \"id\": 2 }, { \"id\": 3 }]",
        "Tournament 0 has a race on circuit 99, layout 0, which doesn't exist.")]
    [InlineData("TournamentRoster_2024.1.0",
        "[{ \"id\": 0, \"ruleset\": 5 }, { \"id\": 1 }, { \"id\": 2 }, { \"id\": 3 }]",
        "Tournament 0 has 0 races, but needs 5.")]
    [InlineData("BalanceDataFloatArray_2024.1.0", "{ \"WornPartMultiplier\": [1, 1] }",
        "WornPartMultiplier lacks row 3,")]
    [InlineData("PerformanceBalanceData_2024.1.0",
        "[{ \"PerformanceRange\": [1, 2] }, { \"PerformanceRange\": [2] }, {}, {}, {}, {}, {}]",
        "PerformanceRange in row 2 needs two numbers.")]
    [InlineData("DailyLoginRewards_2024.1.0",
        "{ \"data\": { \"0\": [{ \"reward\": { \"rewardType\": 200, \"rewardValue\": 9999 } }] } }",
        "The prize \"Livery 9999\" doesn't exist.")]
    [InlineData("TitleNews", "[{ \"Title\": \"A pause\", \"Title\": \"No pause\" }]", "Duplicate property 'Title'")]
    [InlineData("TitleNews", "[{ \"Body\": \"{ \\\"ExpiryTime\\\": \\\"28.12.2026\\\" }\" }]",
        "\"28.12.2026\" isn't a time")]
    [InlineData("TitleNews",
        "[{ \"NewsId\": \"old\", \"Body\": \"{ \\\"ExpiryTime\\\": \\\"2025-12-28T00:00:00Z\\\" }\" }]",
        "\"old\" is over")]
    [InlineData("EventData", "{ \"data\": { \"id\": 1, \"startDateUTCMS\": 1700000000000, \"durationDays\": 3 } }",
        "the event is over")]
    [InlineData("EventData", "{ \"data\": { \"startDateUTCMS\": 1800000000000, \"durationDays\": 259200000 } }",
        "durationDays must be between 1 and 365.")]
    [InlineData("EventData", "{ \"data\": { \"startDateUTCMS\": -1800000000000, \"durationDays\": 3 } }",
        "startDateUTCMS must be in milliseconds since 1970.")]
    [InlineData("ServerMaintenanceData_2024.1.0", "{ \"maintenance\": true }", "stop the server")]
    [InlineData("TitleNew", "[]", "the game has no data named TitleNew.")]
    [InlineData("TitleNews.json", "[]", "doesn't end in .json", ".txt")]
    [InlineData("DownloadPage", "\"www.example.org\"", "isn't a web address")]
    [InlineData("BalanceData_2024.1.0", "{ \"NameChangeCost\": 5 }", "The file lacks ")]
    public void Mistakes_in_published_configuration_are_reported_at_the_start(string key, string text,
        string expectedMessage, string extension = ".json")
    {
        using var career = new TestCareer();
        var configOverridesFolder = Path.Combine(career.CareerFolder, "published");
        File.WriteAllText(
            Path.Combine(Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata")).FullName,
                $"{key}{extension}"), text);
        var log = new List<string>();
        // This server has its own folder for careers and shares just the published files, so the
        // log contains nothing but its own messages.
        using var server = new GameServer(new(Path.Combine(career.CareerFolder, "other"))
            { ConfigOverridesFolder = configOverridesFolder, Log = log.Add });
        // One mistake must cause exactly one message, so that the operator isn't led astray by
        // errors that merely follow from it.
        Assert.Contains(expectedMessage, Assert.Single(log));
        // The service starts in spite of the faulty configuration, so that players can log in.
        string? ticket = null;
        Assert.Null(server.HandleRequest(new LoginRequest("test-device"), ref ticket).Error);
    }

    /// <summary>
    /// Each case gives the version of the server, a version that has used the careers before, and
    /// the version that must be reported. Null means that the server is new enough.
    /// </summary>
    [Theory]
    [InlineData("2024.1.0", "2024.2.0", "2024.2.0")]
    [InlineData("2024.1.0", "2024.1.1", null)] // Both versions can open each other's careers.
    [InlineData("2024.2.0", "2024.1.0", null)]
    public void A_server_knows_whether_it_is_too_old_for_its_careers(string version, string earlierVersion,
        string? expected)
    {
        using var career = new TestCareer();
        // Closes the first server, so that the careers are opened by the one with the version
        // under test alone.
        career.Backend.Dispose();
        using var server = career.OpenServer(version);
        Assert.Equal(expected, server.Storage.Transaction(session =>
        {
            // Leaves the mark of a server of that version. FindNewerVersion has to find it within
            // the same transaction.
            session.SetDatabaseMetadata($"version/{earlierVersion}", "0");
            return NewsGenerator.FindNewerVersion(session, server);
        }));
    }

    /// <summary>
    /// The second login comes either from another device that is linked to the same team, or from
    /// the same device with a different run. The latter happens when a copied folder brings the
    /// device's identity along.
    /// </summary>
    [Theory]
    [InlineData("another-machine", null)]
    [InlineData("test-device", "on a machine to which the first one's folder was copied")]
    public void A_game_must_log_in_again_after_its_career_was_opened_on_another_machine(string device, string? run)
    {
        using var career = new TestCareer();
        // Links the other device to this team. Without the link, its login would start a team of
        // its own and leave the open game alone.
        career.SendRequest(new LinkIdentityRequest("another-machine"));
        string? otherMachineLoginTicket = null;
        career.Server.HandleRequest(new LoginRequest(device, Run: run), ref otherMachineLoginTicket);
        // Reading the money sends a request with the first game's ticket, which the login above
        // must have ended.
        Assert.Equal(BackendErrorCode.NotLoggedIn,
            Assert.Throws<RequestFailedException>(() => career.Money).Error.Code);
        // Match servers also reject the ticket of the game that was logged out.
        // Otherwise, it could take over the player's race on the new machine.
        Assert.False(career.Server.IsLoginTicketOfPlayer(career.Login.PlayerId, career.Login.SessionTicket));
    }

    /// <summary>
    /// The flag tells whether the published file contains prices. One that doesn't must leave open
    /// games alone.
    /// </summary>
    [Theory]
    [InlineData("BalanceData_2024.1.0", true)]
    [InlineData("GMAVotesList", false)]
    public void An_open_game_must_log_in_again_once_other_prices_are_published(string key, bool containsPrices)
    {
        using var career = new TestCareer();
        var configOverridesFolder = Path.Combine(career.CareerFolder, "published");
        var titleDataFolder = Directory.CreateDirectory(Path.Combine(configOverridesFolder, "titledata")).FullName;
        // Copies the built-in file unchanged, with BalanceData.json as the source for
        // BalanceData_2024.1.0. Publishing it is enough to end the login, even though the values
        // are the same.
        File.Copy(Path.Combine(ContentFolder.Root, "titledata", $"{key.Split('_')[0]}.json"),
            Path.Combine(titleDataFolder, $"{key}.json"));
        // Keeps the ticket from before the publication, because Publish replaces the career's
        // login with a new one.
        string? openGame = career.Login.SessionTicket;
        career.Publish(configOverridesFolder);
        // The expected code is null if the file contains no prices, which means a reply without an
        // error.
        Assert.Equal(containsPrices ? BackendErrorCode.NotLoggedIn : null,
            career.Server.HandleRequest(new GetInventoryRequest(), ref openGame).Error?.Code);
        // The player may be in a race, which he can finish.
        Assert.True(career.Server.IsLoginTicketOfPlayer(career.Login.PlayerId, openGame!));
        // The next restart publishes nothing new, so the game that has logged in since can stay open.
        string? newGame = career.Login.SessionTicket;
        career.RestartServer();
        Assert.Null(career.Server.HandleRequest(new GetInventoryRequest(), ref newGame).Error);
    }

    [Fact]
    public void An_older_version_of_the_service_keeps_data_that_a_newer_one_has_stored()
    {
        using var career = new TestCareer();
        career.Call(server =>
            server.Version_UpdateUserVersionData(new() { userVersionData = new() { userClientVersion = "2024.1.0" } }));
        // Pretends that the career was last played with a newer version. The value is stored as
        // JSON, so the version needs double quotes within the SQL text.
        career.ExecuteSql("""UPDATE data SET value = '"2024.2.0"' WHERE player = $1 AND key = '$playedVersion'""");
        // A newer version has stored a fraction where this version expects a
        // whole number. This version can't read it, but must keep the record.
        career.ExecuteSql(
            """UPDATE data SET value = '{"Later":1,"HQLevel":1.5,' || substr(value, 2) WHERE player = $1 AND key = 'Headquarters'""");
        // The server now has to load a record that it can't read. Replacing it with a fresh one
        // would lose "Later", the entry that this version doesn't know.
        career.RestartServer();
        Assert.Contains("Later", career.Login.Payload.ReadOnlyData["Headquarters"]);
    }

    [Fact]
    public void A_login_session_ends_after_a_month_without_requests()
    {
        using var career = new TestCareer();
        career.Clock.ShiftTime(TimeSpan.FromDays(31));
        // The code differs from NotLoggedIn, so a game can tell a session that ran out from one
        // that was ended by another login.
        Assert.Equal(BackendErrorCode.SessionExpired,
            Assert.Throws<RequestFailedException>(() => career.Money).Error.Code);
        career.RestartServer();
        // The restart logs in again and finds the same career with the 300 money of a new account.
        Assert.Equal(300, career.Money);
    }

    [Fact]
    public void A_call_that_is_repeated_is_carried_out_only_once()
    {
        using var career = new TestCareer();
        // The driver's patience ends with this refusal. If the call
        // were carried out twice, the second reply would be different.
        career.EditAccount(account => account.Driver(NewAccount.Drivers[0]).State.Patience = 1);
        foreach (var call in new Action<IServerFunctions>[]
            {
                server => server.Driver_PurchaseXP(new()),
                server => server.Driver_OfferContract(new() { DriverID = NewAccount.Drivers[0], Option0 = 1 }),
            })
        {
            // The name of the lambda's method serves as the call's ID. It differs between the two
            // functions but is the same both times the request is sent, so the second one counts
            // as a repetition.
            var request = ServerRequestBuilder.FromCall(call).ToRequest(call.Method.Name);
            Assert.Equal(career.SendRequest(request).FunctionResult, career.SendRequest(request).FunctionResult);
        }
        var purchase = new PurchaseItemRequest("starter1", "PT", 10, CallId: "b");
        Assert.Equal(career.SendRequest(purchase).PT, career.SendRequest(purchase).PT);
        // Of 25 tokens, the experience costs 12 and the pack 10, which leaves 3. A call that was
        // carried out twice would have cost more.
        Assert.Equal(3, career.Tokens);
    }

    [Fact]
    public void Replies_stored_for_repeated_calls_take_little_space_and_are_deleted_soon()
    {
        using var career = new TestCareer();
        // Replies are stored so that a repeated call isn't carried out
        // twice. These calls change nothing, so they can simply run again.
        for (var i = 0; i < 50; i++) CallWithId(server => server.GDPR_ExportAccount(), $"export{i}");
        // Calls that change nothing must not leave a reply behind, even if they have an ID.
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM replies"));

        // Makes one part differ from the others, so that swapping changes the career. Otherwise
        // these calls would change nothing, either, and their replies wouldn't be stored.
        career.EditAccount(account => account.Parts.CarParts.Car1[0].reliability--);
        for (var i = 0; i < 1000; i++) CallWithId(server => server.Parts_SwapParts(new()), $"swap{i}");
        // A thousand replies may have 100 to 600 characters each on average. The lower limit
        // proves that they are stored at all, the upper one that they stay small.
        Assert.InRange(career.QueryNumber("SELECT sum(length(reply)) FROM replies"), 100_000, 600_000);

        // The last reply is kept longer: if the machine fell asleep before
        // this reply arrived, the game repeats the purchase the next day.
        career.Clock.ShiftTime(TimeSpan.FromMinutes(1));
        // A minute after the swaps, this purchase becomes the player's last call, whose reply has
        // to outlast theirs.
        var purchase = new PurchaseItemRequest("money_0_small", "PT", 10, CallId: "purchase");
        var tokens = career.SendRequest(purchase).PT;
        CleanUpAfter(TimeSpan.FromHours(10));
        // The replies of the thousand swaps are gone after ten hours, and the one for the purchase
        // is left.
        Assert.Equal(1, career.QueryNumber("SELECT count(*) FROM replies"));
        // The repeated purchase returns the same balance, so the answer came from the stored reply
        // and no tokens were taken again.
        Assert.Equal(tokens, career.SendRequest(purchase).PT);
        CleanUpAfter(TimeSpan.FromDays(31));
        // After another 31 days, even the last reply is deleted, so the table doesn't grow with
        // players who stay away.
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM replies"));

        // The clean-up runs along with a request. A login from another device sets it off without
        // a call from the player himself, whose last reply must remain the last one.
        void CleanUpAfter(TimeSpan time)
        {
            career.Clock.ShiftTime(time);
            string? ticket = null;
            career.Server.HandleRequest(new LoginRequest("another-device"), ref ticket);
        }

        void CallWithId(Action<IServerFunctions> function, string id) =>
            career.SendRequest(ServerRequestBuilder.FromCall(function).ToRequest(id));
    }

    [Fact]
    public void A_call_takes_less_than_five_milliseconds_even_with_a_thousand_accounts()
    {
        using var career = new TestCareer();
        // Creates the accounts directly in one transaction, which takes much less time than a
        // thousand logins.
        career.Server.Storage.Transaction(session =>
        {
            for (var i = 0; i < 1000; i++)
            {
                var player = PlayerRecord.Create(session, $"P{i}", career.Clock.UtcNow);
                NewAccount.Fill(new(career.Server, player));
                // Fill changes the record in memory, and Save writes it before the transaction
                // ends.
                player.Save();
            }
            return true;
        });

        for (var i = 0; i < 30; i++) career.Race(1, 2); // warm-up
        // Takes the shortest of a hundred runs, because other programs on the machine may slow down the others.
        var best = Enumerable.Range(0, 100).Min(_ =>
        {
            var stopwatch = Stopwatch.StartNew();
            career.Race(1, 2);
            // A race counts as four calls, so its time is divided by four.
            return stopwatch.Elapsed.TotalMilliseconds / 4;
        });
        Assert.InRange(best, 0, TestCareer.IsOnPostgres ? 50 : 5);
    }

    [Fact]
    public void No_call_reads_the_rows_of_all_players()
    {
        Assert.SkipWhen(TestCareer.IsOnPostgres, "PostgreSQL reads small tables without their indexes.");
        using var career = new TestCareer(series: 1);
        // A career file from an earlier version lacks the newest indexes.
        career.ExecuteSql("DROP INDEX replies_by_time; DROP INDEX event_sources_by_source");
        // The start has to create the two missing indexes again. Without them, the statements that
        // rely on them would show up as scans below.
        career.RestartServer();
        // These calls matter for the statements that they run, as the check below covers just what
        // the storage has prepared so far. A new query needs a call here that uses it.
        career.Race(1, 2);
        career.SendRequest(new GetLeaderboardRequest("PrizeMoney"));
        career.SendRequest(new ForgetEventsRequest($"{Guid.NewGuid()}"));
        career.Call(server => server.Friends_GetFriendsData());
        career.Call(server => server.GDPR_ExportAccount());
        career.Server.Matches.IsAnyPlayerOnlineExcept([career.Login.PlayerId]);

        // Reads a private field by its name. If the field is renamed, this still compiles but
        // fails when the test runs.
        var commands = (Dictionary<string, SqliteCommand>)typeof(SqliteStorage)
            .GetField("_preparedCommands", BindingFlags.NonPublic | BindingFlags.Instance)!
            .GetValue(career.Server.Storage)!;
        // ToArray copies the statements first. The EXPLAIN queries run through the same storage
        // and may add to the dictionary, which must not change while it is being enumerated.
        // Column 3 of SQLite's query plan holds the description of the step. The parameters are
        // left null, because the statements are planned but not carried out.
        var steps = commands.Values.Select(command => (Sql: command.CommandText, command.Parameters.Count)).ToArray()
            .Where(statement => statement.Sql.Split(' ')[0] is "SELECT" or "DELETE" or "UPDATE")
            .SelectMany(statement => career.Server.Storage.Transaction(session => session.Query(
                $"EXPLAIN QUERY PLAN {statement.Sql}", row => $"{row.GetString(3)}: {statement.Sql}",
                new object?[statement.Count])));
        // The hourly clean-up looks through the times of all stored replies, but not through the replies themselves.
        string[] allowedScans =
        [
            "SCAN meta", "SCAN pragma_", "SCAN (subquery", "SCAN kept", "SCAN data USING INDEX data_deletion",
            "SCAN old USING COVERING INDEX replies_by_time"
        ];
        // SQLite writes SCAN for a step that goes through a whole table or index, and SEARCH for
        // one that looks up a part of it. The text of the statement is appended to each step, so a
        // failure shows which query is to blame.
        Assert.DoesNotContain(steps,
            step => step.StartsWith("SCAN ") && !Array.Exists(allowedScans, scan => step.StartsWith(scan)));
    }

    [Fact]
    public async Task A_server_that_starts_waits_until_another_one_has_prepared_the_database()
    {
        Assert.SkipUnless(TestCareer.IsOnPostgres, "This needs a database.");
        var connection = TestCareer.Postgres!.ConnectionString;
        // Sets the database up once, so that both servers below find one that exists.
        new PostgresStorage(connection).Dispose();
        var otherStart = Task.CompletedTask;
        // The second server starts while the first one is still in its preparation, and must not
        // get past its own start until this callback has ended.
        new PostgresStorage(connection, prepare: session =>
        {
            // The constructor blocks while it waits, so it needs a thread of its own.
            otherStart = Task.Run(() => new PostgresStorage(connection).Dispose());
            // Give the other server enough time to start too early.
            session.Query("SELECT 1 FROM pg_sleep(0.5)", row => 0);
            Assert.False(otherStart.IsCompleted);
        }).Dispose();
        // Once the first server is ready, the other one has to finish as well. Awaiting it also
        // brings up an exception from its start.
        await otherStart;
    }

    [Fact]
    public async Task Careers_stay_in_their_file_if_the_first_player_of_the_database_is_just_beginning()
    {
        Assert.SkipUnless(TestCareer.IsOnPostgres, "This needs a database.");
        var folder = Path.Combine(Directory.CreateTempSubdirectory("service-").FullName,
            ServiceDataBackup.CareerFolder);
        // Opening and closing a server creates the career file that could be moved.
        new GameServer(new(folder)).Dispose();
        using (var everything = new PostgresStorage(TestCareer.Postgres!.ConnectionString))
            everything.Transaction(session =>
            {
                // A schema of its own keeps this test apart from the others, which use the same
                // database.
                session.Execute("CREATE SCHEMA joined");
                return true;
            });
        var connection = $"{TestCareer.Postgres.ConnectionString};Search Path=joined";
        using var database = new PostgresStorage(connection);
        // The transaction returns the running task instead of waiting for it. The move has to wait
        // for this transaction, so waiting for the move in here would block both forever.
        await database.Transaction(session =>
        {
            // This player isn't committed yet, so another connection can't see him. A move that
            // didn't wait would take the database for empty.
            session.Execute("INSERT INTO players (id, created) VALUES ('1', 1)");
            session.Query("SELECT 1", row => 0);
            var move = Task.Run(() =>
                CareerFileImport.OpenDatabase(connection, folder, new GameClock(), _ => { }, "2024.1.0").Dispose());
            // Give the move enough time to end too early.
            session.Query("SELECT 1 FROM pg_sleep(0.5)", row => 0);
            return move;
        });
        // The folder is still in place, so the careers weren't moved into a database that already
        // has a player.
        Assert.True(Directory.Exists(folder));
        Directory.Delete(Path.GetDirectoryName(folder)!, recursive: true);
    }

    [Fact]
    public void A_server_takes_its_careers_along_when_it_moves_from_a_file_to_an_empty_database()
    {
        Assert.SkipUnless(TestCareer.IsOnPostgres, "This needs a database.");
        // The career folder lies within a temporary one, so deleting the parent at the end also
        // removes whatever was put beside it.
        var folder = Path.Combine(Directory.CreateTempSubdirectory("service-").FullName,
            ServiceDataBackup.CareerFolder);
        var log = new List<string>();
        // The 5,000 money earned here make this career recognizable after the move.
        var expected = PlayIn(new(folder), 5000);
        using (var everything = new PostgresStorage(TestCareer.Postgres!.ConnectionString))
            everything.Transaction(session =>
            {
                session.Execute("CREATE SCHEMA moved");
                return true;
            });
        // The same ID, money and number of items must come from the database. Nothing is earned
        // this time, so that the values stay comparable.
        Assert.Equal(expected, PlayIn(new(folder) { OpenStorage = OpenDatabase }, 0));
        Assert.Contains("were moved", log[^1]);

        // Another server joins. Its own careers stay where they are.
        PlayIn(new(folder), 0);
        // The database already has players, so it has to keep its own career for this device and
        // ignore the new one in the folder.
        Assert.Equal(expected, PlayIn(new(folder) { OpenStorage = OpenDatabase }, 0));
        Assert.Contains("aren't used", log[^1]);
        Assert.True(Directory.Exists(folder));
        Directory.Delete(Path.GetDirectoryName(folder)!, recursive: true);

        // Opens the schema for this test with the folder as the source of the careers. Each server
        // that uses it as OpenStorage thus decides anew whether there is something to move.
        PostgresStorage OpenDatabase() => CareerFileImport.OpenDatabase(
            $"{TestCareer.Postgres!.ConnectionString};Search Path=moved", folder, new GameClock(), log.Add, "2024.1.0");

        // Returns the player's ID, money and number of items.
        static (string, int, int) PlayIn(BackendOptions options, int earnedMoney)
        {
            // The server is closed before the method returns, so the next one can open the same
            // careers.
            using var server = new GameServer(options);
            string? ticket = null;
            var login = (LoginReply)server.HandleRequest(new LoginRequest("test-device"), ref ticket).Reply!;
            // The money is added before the balance is read, so the returned amount includes it.
            return server.RunAs(login.PlayerId, account =>
            {
                account.Player.Earn(CurrencyType.Money, earnedMoney);
                return (login.PlayerId, account.Player.Money, account.Player.Items.Count);
            });
        }
    }
}
