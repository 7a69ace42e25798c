using System.Diagnostics;
using Backend;
using Career;
using ServiceTool;
using VLTShared;

namespace Tests;

/// <summary>What happens to stored careers after clock changes, crashes, faulty configuration, and updates.</summary>
public class StorageTests
{
    [Fact]
    public void A_clock_that_is_set_back_keeps_nobody_waiting()
    {
        using var career = new TestCareer();
        career.Clock.Move(TimeSpan.FromDays(3650));
        career.Restart();
        career.Call(server => server.Parts_BuildPart(new()));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 0 })).claimed);
        career.Clock.Move(TimeSpan.FromDays(-3650));
        career.Restart();
        career.Call(server => server.DailyLogin_CheckStatus());

        career.Clock.Move(TimeSpan.FromDays(1));
        Assert.True(career.Call(server => server.Retention_ClaimFreeReward()).claimed);
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 1 })).claimed);
        career.Call(server => server.Parts_FitPart(new() { Part = new() }));

        // Setting the clock back by an hour at midnight doesn't bring the same day's reward twice.
        career.Clock.Hold(Calendar.DayStart(Calendar.DayIndex(career.Clock.UtcNow) + 1).AddMinutes(30));
        Assert.True(career.Call(server => server.DailyLogin_Claim(new() { dayIndex = 2 })).claimed);
        foreach (var hours in new[] { -1, 1 })
        {
            career.Clock.Move(TimeSpan.FromHours(hours));
            Assert.False(career.Call(server => server.DailyLogin_CheckStatus()).readyToClaim);
        }
    }

    /// <summary>When the clock is set back, finish times are moved, too. Otherwise a part that takes seven minutes would take a day.</summary>
    [Fact]
    public void Work_takes_no_longer_than_when_it_began_after_the_clock_was_set_back()
    {
        using var career = new TestCareer(series: 6);
        career.ChangeRecord(call =>
        {
            call.Player[CurrencyType.Money] = 1_000_000_000;
            call.Player[CurrencyType.InstantResearchTokens] = 1;
            Array.Fill(call.Materials.DevItems, 9_999);
            (call.Headquarters.HQLevel, call.Headquarters.StaffLevel, call.Headquarters.Engineer!.contractRaces) = (9, 20, 8);
        });
        career.ChangeRecord(call => SponsorFunctions.Open(call.Sponsor, 0));
        career.Call(server => server.Parts_BuildPart(new()));
        career.Call(server => server.HQ_UpgradeHQLevel());
        career.Call(server => server.Projects_StartProject(new() { ProjectID = 10 }));
        career.Call(server => server.CustomEngine_ResearchUpgrade(new()));
        career.Call(server => server.Sponsor_GetOptions());
        career.Call(server => server.Sponsor_SelectOption(new()));
        var before = Waits();
        Assert.All(before, wait => Assert.InRange(wait, 1, 24 * 60 * 60_000));
        career.Clock.Move(TimeSpan.FromDays(-1));
        career.Restart();
        Assert.Equal(before, Waits());

        long[] Waits()
        {
            long[] ends = [];
            career.ChangeRecord(call => ends = [.. new[] { call.Parts.Building[0]!.EndTime, call.Headquarters.UpgradeTime, call.Headquarters.ProjectInProgress!.EndTime, call.Player.OwnEngine!.Data.Building!.EndTime, call.Sponsor.endTime }
                .Select(end => end - call.NowMs)]);
            return ends;
        }
    }

    [Fact]
    public void A_machine_that_thinks_it_is_1970_can_play()
    {
        using var career = new TestCareer();
        career.Clock.Move(new DateTime(1970, 1, 1, 0, 5, 0, DateTimeKind.Utc) - career.Clock.UtcNow);
        career.Restart();
        career.Race(1, 2);
    }

    [Fact]
    public void An_account_is_gone_when_the_time_to_reconsider_is_over()
    {
        using var career = new TestCareer();
        var (id, other) = (career.Login.PlayerId, SecondWindow());
        career.Call(server => server.GDPR_DeleteAccount());
        career.Clock.Move(TimeSpan.FromDays(29));
        career.Restart();
        Assert.Equal(id, career.Login.PlayerId);
        career.Clock.Move(TimeSpan.FromDays(2));
        career.Restart();
        Assert.True(career.Login.NewlyCreated);
        Assert.Equal(0, career.Query("SELECT count(*) FROM data WHERE player = $1", id));
        Assert.Equal(other, SecondWindow());

        string SecondWindow()
        {
            string? ticket = null;
            return ((LoginReply)career.Server.Handle(new LoginRequest("second-window"), ref ticket).Reply!).PlayerId;
        }
    }

    [Fact]
    public void An_account_goes_in_its_time_although_its_player_never_returns()
    {
        using var career = new TestCareer();
        career.Call(server => server.GDPR_DeleteAccount());
        career.SendRequest(new StartEventsRequest($"{Guid.NewGuid()}"));
        career.Clock.Move(TimeSpan.FromDays(31));
        string? ticket = null;
        career.Server.Handle(new LoginRequest("another-machine-01"), ref ticket);
        foreach (var table in new[] { "players WHERE id", "data WHERE player", "event_sources WHERE player" })
            Assert.Equal(0, career.Query($"SELECT count(*) FROM {table} = $1", career.Login.PlayerId));
    }

    /// <summary>
    /// When the last machine that opened a team is linked to another team, its player
    /// can neither open nor delete it any more. The server deletes it after a year.
    /// </summary>
    [Fact]
    public void A_team_that_no_machine_opens_any_more_goes_in_its_time()
    {
        using var career = new TestCareer();
        string? ticket = null;
        career.Server.Handle(new LoginRequest("another-machine-03"), ref ticket);
        career.Server.Handle(new LinkIdentityRequest("test-device", Moves: true), ref ticket);
        career.Clock.Move(TimeSpan.FromDays(366));
        career.Server.Handle(new LoginRequest("another-machine-03"), ref ticket);
        Assert.Equal(0, career.Query("SELECT count(*) FROM players WHERE id = $1", career.Login.PlayerId));
    }

    [Fact]
    public void A_second_window_keeps_its_team_though_it_was_there_before_the_first()
    {
        using var career = new TestCareer();
        using var server = new GameServer(new(Path.Combine(career.Folder, "new")));
        Assert.NotEqual(LogIn("second-window", hasFolder: false), LogIn("first-window", hasFolder: true));

        string LogIn(string device, bool hasFolder)
        {
            string? ticket = null;
            return ((LoginReply)server.Handle(new LoginRequest(device), ref ticket, hasFolder).Reply!).PlayerId;
        }
    }

    [Fact]
    public void An_account_that_goes_in_mid_race_keeps_nobody_else_from_his_result()
    {
        using var career = new TestCareer(series: 1);
        string? ticket = null;
        var gone = LogIn("another-machine-01");
        Call(server => server.GDPR_DeleteAccount());
        career.Clock.Move(TimeSpan.FromDays(30) - TimeSpan.FromMinutes(1));
        career.Restart();
        LogIn("another-machine-01");
        foreach (var call in new Action<Action<IServerFunctions>>[] { Call, career.Call })
        {
            call(server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
            call(server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        }
        var (matches, own) = (career.Server.Matches, career.Login.PlayerId);
        var plan = matches.Open("server", "match", matches.GetCriteria(own, GameModes.Exhibition)!, [gone, own]);
        career.Clock.Move(TimeSpan.FromHours(2));
        LogIn("another-machine-02");
        Assert.Equal(0, career.Query("SELECT count(*) FROM players WHERE id = $1", gone));
        matches.Store(plan, new() { Results = [.. plan.Teams.Select((team, i) => new PlayfabPlayerResults.TeamResults { ID = team.playerPlayfabID, D1Pos = 2 * i + 1, D2Pos = 2 * i + 2 })] });
        career.ChangeRecord(call => Assert.NotNull(RaceSettlement.Waiting(call)));

        string LogIn(string device) => ((LoginReply)career.Server.Handle(new LoginRequest(device, IsSeasoned: true), ref ticket).Reply!).PlayerId;
        void Call(Action<IServerFunctions> function) => ((FunctionReply)career.Server.Handle(FunctionCall.Of(function).AsRequest(), ref ticket).Reply!).Granted();
    }

    [Fact]
    public void A_call_that_breaks_keeps_nothing_and_hides_its_trace()
    {
        using var career = new TestCareer();
        var before = career.SendRequest(new GetReadOnlyDataRequest()).Data;
        career.ChangeRecord(call => call.Player.Set("Team", new TeamSerialized()));
        before["Team"] = career.SendRequest(new GetReadOnlyDataRequest(["Team"])).Data["Team"];
        var broken = career.CallUnchecked(server => server.Team_SetRaceTeam());
        Assert.Null(broken.FunctionResult);
        Assert.Matches(@"^Something went wrong \(code \d{6}\)\.$", broken.Error!.StackTrace);
        Assert.Equal(before, career.SendRequest(new GetReadOnlyDataRequest()).Data);
        Assert.Single(career.Log);
        career.Log.Clear();
    }

    [Fact]
    public void Published_configuration_wins_over_the_authored_in_the_version_that_it_names()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var titledata = Directory.CreateDirectory(Path.Combine(folder, "published", "titledata")).FullName;
        foreach (var (name, text) in new[] { ("LiveryStoreSettings_2024.1.0", "{\"showLockedItems\":true}"), ("LiveryStoreSettings_2023.1.0", "[2]"), ("LiveryStoreSettings", "[3]"), ("AssetBundleVersions_2024.1.0", "{}"), ("SeasonPassData", "[{ \"name\": \"Another\" }]"), ("BalanceDataFloatArray_2024.1.0", "{ \"WornPartMultiplier\": [0.5, 0.5, 0.5] }") })
            File.WriteAllText(Path.Combine(titledata, $"{name}.json"), text);
        // An operator may remove the rewards for invited friends.
        var gifts = System.Text.Json.Nodes.JsonNode.Parse(File.ReadAllText(Path.Combine(ContentFolder.Root, "titledata", "RetentionRewards.json")))!;
        gifts["facebookRewards"]!.AsArray().Clear();
        File.WriteAllText(Path.Combine(titledata, "RetentionRewards_2024.1.0.json"), gifts.ToJsonString());
        // An operator may also sell no packs, and leave their section out of the shop.
        var lists = System.Text.Json.Nodes.JsonNode.Parse(File.ReadAllText(Path.Combine(ContentFolder.Root, "titledata", "BalanceDataArray.json")))!;
        lists["StoreSegmentOrder"]!.AsArray().RemoveAt(0);
        File.WriteAllText(Path.Combine(titledata, "BalanceDataArray_2024.1.0.json"), lists.ToJsonString());
        var left = new List<string>();
        using (var backend = new EmbeddedBackend(new BackendOptions(folder) { PublishedFolder = Path.GetDirectoryName(titledata), Log = left.Add }))
        {
            Assert.Equal(3, left.Count);
            var data = TestCareer.SendRequest(backend, new LoginRequest("test-device")).Payload.TitleData;
            Assert.Equal("Another", VLTShared.Json.Read<SeasonPassData>(data["SeasonPassData"]).data.name);
            Assert.Equal("{\"showLockedItems\":true}", data["LiveryStoreSettings_2024.1.0"]);
            // Games calculate the values that they show with the published numbers, so the service has to use them, too.
            Assert.Equal([0.5f, 0.5f, 0.5f], backend.Server.Content.Fractions["WornPartMultiplier"]);
        }
        Directory.Delete(folder, recursive: true);
    }

    [Theory]
    [InlineData("TitleNews", "[\n  { \"NewsId\": \"pause\" \"Title\": \"\" }\n]", "TitleNews.json, line 2: ")]
    [InlineData("TitleNews", "[{ \"NewsId\": \"pause\", \"Body\": \"{ Noon }\" }]", "TitleNews.json: in the body of \"pause\": ")]
    [InlineData("TitleNews", "[{ \"NewsId\": \"pause\", \"Body\": \"{ \\\"Image\\\": null }\" }]", "'Image'")]
    [InlineData("EventData", "{\n \"id\": 1, \"durationDays\": 3 }", "EventData.json, line 2: The JSON property 'id'")]
    [InlineData("EventData", "{ \"data\": { \"id\": 99 } }", "Event 99 doesn't exist.")]
    [InlineData("EventData", "{ \"data\": { \"id\": 1, \"startDateUTCMS\": 1798855200, \"durationDays\": 3 } }", "milliseconds")]
    [InlineData("SeasonPassData", "[{ \"name\": \"Short\", \"levels\": 1 }]", "\"Short\" has 1 levels")]
    [InlineData("GMAVotesList", "[]", "It is empty.")]
    [InlineData("GMAVotesList", "[{ \"StratIds\": [\"MC4\"] }]", "not \"MC4\"")]
    [InlineData("TournamentRoster_2024.1.0", "[{ \"id\": 0 }]", "The file lacks the ID 1, the ID 2, the ID 3,")]
    [InlineData("BalanceDataFloatArray_2024.1.0", "{ \"WornPartMultiplier\": [1, 1] }", "WornPartMultiplier lacks row 3,")]
    [InlineData("DailyLoginRewards_2024.1.0", "{ \"data\": { \"0\": [{ \"reward\": { \"rewardType\": 200, \"rewardValue\": 9999 } }] } }", "The prize \"Livery 9999\" doesn't exist.")]
    [InlineData("TitleNews", "[{ \"Title\": \"A pause\", \"Title\": \"No pause\" }]", "Duplicate property 'Title'")]
    [InlineData("DownloadPage", "\"www.example.org\"", "isn't a web address")]
    [InlineData("BalanceData_2024.1.0", "{ \"NameChangeCost\": 5 }", "The file lacks ")]
    public void A_slip_in_published_configuration_is_told_at_the_start(string key, string text, string where)
    {
        using var career = new TestCareer();
        var folder = Path.Combine(career.Folder, "published");
        File.WriteAllText(Path.Combine(Directory.CreateDirectory(Path.Combine(folder, "titledata")).FullName, $"{key}.json"), text);
        var told = new List<string>();
        using var server = new GameServer(new(Path.Combine(career.Folder, "other")) { PublishedFolder = folder, Log = told.Add });
        Assert.Contains(where, Assert.Single(told));
        // The service starts in spite of the faulty configuration, so that players can log in.
        string? ticket = null;
        Assert.Null(server.Handle(new LoginRequest("test-device"), ref ticket).Error);
    }

    [Theory]
    [InlineData("another-machine", null)]
    [InlineData("test-device", "on a machine to which the first one's folder was copied")]
    public void A_game_that_stands_open_has_to_log_in_again_when_its_career_was_opened_elsewhere(string device, string? run)
    {
        using var career = new TestCareer();
        career.SendRequest(new LinkIdentityRequest("another-machine"));
        string? elsewhere = null;
        career.Server.Handle(new LoginRequest(device, Run: run), ref elsewhere);
        Assert.Equal(BackendErrorCode.NotLoggedIn, Assert.Throws<RequestFailedException>(() => career.Money).Error.Code);
        // Match servers reject the old game's ticket, too, so it can't take over a race that the player runs on the other machine.
        Assert.False(career.Server.IsPlayer(career.Login.PlayerId, career.Login.SessionTicket));
    }

    [Fact]
    public void A_service_of_an_older_version_drops_nothing_that_a_newer_one_has_noted()
    {
        using var career = new TestCareer();
        career.Call(server => server.Version_UpdateUserVersionData(new() { userVersionData = new() { userClientVersion = "2024.1.0" } }));
        career.Damage("""UPDATE data SET value = '"2024.2.0"' WHERE player = $1 AND key = '$playedVersion'""");
        // The older version can't even read this record.
        career.Damage("""UPDATE data SET value = '{"Later":1,"HQLevel":1.5,' || substr(value, 2) WHERE player = $1 AND key = 'Headquarters'""");
        career.Restart();
        Assert.Contains("Later", career.Login.Payload.ReadOnlyData["Headquarters"]);
    }

    [Fact]
    public void A_session_ends_when_nobody_uses_it()
    {
        using var career = new TestCareer();
        career.Clock.Move(TimeSpan.FromDays(31));
        Assert.Equal(BackendErrorCode.SessionExpired, Assert.Throws<RequestFailedException>(() => career.Money).Error.Code);
        career.Restart();
        Assert.Equal(300, career.Money);
    }

    [Fact]
    public void A_call_that_is_sent_again_happens_once()
    {
        using var career = new TestCareer();
        // The driver's patience ends with this refusal. If the call
        // were carried out twice, the second reply would be different.
        career.ChangeRecord(call => call.Driver(NewAccount.Drivers[0]).State.Patience = 1);
        foreach (var call in new Action<IServerFunctions>[]
        {
            server => server.Driver_PurchaseXP(new()), server => server.Driver_OfferContract(new() { DriverID = NewAccount.Drivers[0], Option0 = 1 }),
        })
        {
            var request = FunctionCall.Of(call).AsRequest(call.Method.Name);
            Assert.Equal(career.SendRequest(request).FunctionResult, career.SendRequest(request).FunctionResult);
        }
        var purchase = new PurchaseItemRequest("starter1", "PT", 10, CallId: "b");
        Assert.Equal(career.SendRequest(purchase).PT, career.SendRequest(purchase).PT);
        Assert.Equal(3, career.Tokens);
    }

    [Fact]
    public void Answers_that_are_kept_for_a_repeat_take_little_room_and_not_for_long()
    {
        using var career = new TestCareer();
        // These calls change nothing, so their replies aren't stored.
        for (var i = 0; i < 50; i++) Ask(server => server.GDPR_ExportAccount(), $"export{i}");
        Assert.Equal(0, career.Query("SELECT count(*) FROM replies"));

        career.ChangeRecord(call => call.Parts.CarParts.Car1[0].reliability--);
        for (var i = 0; i < 1000; i++) Ask(server => server.Parts_SwapParts(new()), $"swap{i}");
        Assert.InRange(career.Query("SELECT sum(length(reply)) FROM replies"), 100_000, 600_000);
        career.Clock.Move(TimeSpan.FromHours(2));
        string? ticket = null;
        career.Server.Handle(new LoginRequest("another-device"), ref ticket);
        Assert.Equal(0, career.Query("SELECT count(*) FROM replies"));

        void Ask(Action<IServerFunctions> function, string id) => career.SendRequest(FunctionCall.Of(function).AsRequest(id));
    }

    [Fact]
    public void A_thousand_accounts_leave_a_call_below_five_milliseconds()
    {
        using var career = new TestCareer();
        career.Server.Storage.Transaction(session =>
        {
            for (var i = 0; i < 1000; i++)
            {
                var player = PlayerRecord.Create(session, $"P{i}", career.Clock.UtcNow);
                NewAccount.Fill(new(career.Server, player));
                player.Save();
            }
            return true;
        });

        for (var i = 0; i < 30; i++) career.Race(1, 2);    // warm-up
        // Takes the shortest of a hundred runs, so that other programs on the machine don't matter.
        var best = Enumerable.Range(0, 100).Min(_ =>
        {
            var clock = Stopwatch.StartNew();
            career.Race(1, 2);
            return clock.Elapsed.TotalMilliseconds / 4;
        });
        Assert.InRange(best, 0, TestCareer.IsOnPostgres ? 50 : 5);
    }
}
