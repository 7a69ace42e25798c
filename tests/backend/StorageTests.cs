using System.Diagnostics;
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>What happens to careers when things go wrong.</summary>
public class StorageTests
{
    [Fact]
    public void A_second_game_on_the_same_profile_is_told_so()
    {
        using var career = new TestCareer();
        var refused = Assert.Throws<StorageException>(() => new GameServer(new(career.Folder)));
        Assert.Contains("already open", refused.Message);
        Assert.Equal(300, career.Money);
    }

    [Theory]
    [InlineData(8192)]
    [InlineData(0)]
    public void A_damaged_or_emptied_file_is_kept_and_the_career_goes_on_from_its_copy(int damage)
    {
        using var career = new TestCareer();
        career.Race(1, 2);
        career.Backend.Dispose();
        var file = Path.Combine(career.Folder, SqliteStorage.FileName);
        using (var stream = File.OpenWrite(file))
        {
            stream.Write(new byte[damage]);
            if (damage == 0) stream.SetLength(0);
        }

        career.Restart();
        Assert.Contains("goes on from the copy", career.Server.Notice!.Message);
        Assert.True(File.Exists(career.Server.Notice.KeptCopy));
        Assert.False(career.Login.NewlyCreated);
        Assert.Equal(1, career.Ask(new GetStatisticsRequest(["Races"])).Statistics.Single().Value);
    }

    [Fact]
    public void A_game_that_dies_in_mid_call_finds_everything_as_it_was_before()
    {
        using var career = new TestCareer();
        career.Call("Championship_PayForRace", new RequestPayForRace { GameMode = 1 });
        var left = Directory.CreateTempSubdirectory("career-").FullName;
        career.Arrange(call =>
        {
            call.Player.Earn(CurrencyType.Money, 5000);
            call.Player.Save();
            // What a killed process leaves behind.
            foreach (var file in Directory.GetFiles(career.Folder, SqliteStorage.FileName + "*"))
                File.Copy(file, Path.Combine(left, Path.GetFileName(file)));
        });

        using (var backend = new EmbeddedBackend(new BackendOptions(left) { Clock = career.Clock }))
        {
            var login = TestCareer.Ask(backend, new LoginRequest("test-device"));
            Assert.Null(backend.Server.Notice);
            Assert.Equal((career.Login.PlayerId, 292), (login.PlayerId, login.Payload.VirtualCurrency["MN"]));
            // The race that never started is paid back.
            TestCareer.Ask(backend, new ExecuteFunctionRequest("Championship_RefundRaceFees" + ServerFunctionAttribute.Suffix, "{}"));
            Assert.Equal(300, TestCareer.Ask(backend, new GetInventoryRequest()).VirtualCurrency["MN"]);
        }
        Directory.Delete(left, recursive: true);
    }

    [Fact]
    public void A_full_disk_refuses_with_its_reason_and_loses_nothing()
    {
        using var career = new TestCareer();
        var pages = career.Query("PRAGMA page_count");
        career.Query($"PRAGMA max_page_count = {pages}");
        var full = Assert.Throws<AskFailed>(() =>
        {
            for (var i = 0; i < 200; i++)
                career.Call("Tutorials_OnTooltipSeen",
                    new RequestOnTooltipSeen { tooltips = [.. Enumerable.Range(1000 * i, 400)] });
            for (var i = 0; i < 200; i++) career.Race(1, 2);
        });
        Assert.Equal(BackendErrorCode.StorageFull, full.Error.Code);
        Assert.Contains("disk is full", full.Error.Message);

        career.Query("PRAGMA max_page_count = 1000000");
        career.Log.Clear();
        career.Call("Championship_RefundRaceFees");
        career.Race(1, 2);
    }

    [Fact]
    public void A_clock_that_is_set_back_keeps_nobody_waiting()
    {
        using var career = new TestCareer();
        career.Clock.Move(TimeSpan.FromDays(3650));
        career.Restart();
        career.Call("Parts_BuildPart", new RequestBuildPart());
        Assert.True(career.Call<RetentionFreeClaimResponse>("Retention_ClaimFreeReward").claimed);
        career.Clock.Move(TimeSpan.FromDays(-3650));
        career.Restart();

        career.Clock.Move(TimeSpan.FromDays(1));
        Assert.True(career.Call<RetentionFreeClaimResponse>("Retention_ClaimFreeReward").claimed);
        career.Call("Parts_FitPart", new RequestFitPart { Part = new() });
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
        var id = career.Login.PlayerId;
        career.Call("GDPR_DeleteAccount");
        career.Clock.Move(TimeSpan.FromDays(29));
        career.Restart();
        Assert.Equal(id, career.Login.PlayerId);
        career.Clock.Move(TimeSpan.FromDays(2));
        career.Restart();
        Assert.True(career.Login.NewlyCreated);
        Assert.Equal(0, career.Query("SELECT count(*) FROM data WHERE player = $1", id));
    }

    [Fact]
    public void A_call_that_breaks_keeps_nothing_and_hides_its_trace()
    {
        using var career = new TestCareer();
        var before = career.Ask(new GetReadOnlyDataRequest()).Data;
        var broken = career.Ask(new ExecuteFunctionRequest("Parts_BuildPart_2024.1.0", "{\"PartId\": \"many\"}"));
        Assert.Null(broken.FunctionResult);
        Assert.Matches(@"^Something went wrong \(code \d{6}\)\.$", broken.Error!.StackTrace);
        Assert.Equal(before, career.Ask(new GetReadOnlyDataRequest()).Data);
        Assert.Single(career.Log);
        career.Log.Clear();
    }

    [Fact]
    public void What_was_published_later_is_found_by_its_key_and_nothing_else_is()
    {
        var folder = Directory.CreateTempSubdirectory("career-").FullName;
        var published = Path.Combine(folder, "published");
        Directory.CreateDirectory(Path.Combine(published, "V2"));
        Directory.CreateDirectory(Path.Combine(published, "titledata"));
        File.WriteAllText(Path.Combine(published, "V2", "cardimages_1"), "new");
        File.WriteAllText(Path.Combine(published, "titledata", "AssetBundleVersions.json"), "{ \"cardimages_1\": 2 }");
        using (var backend = new EmbeddedBackend(new BackendOptions(folder) { PublishedFolder = published }))
        {
            var login = TestCareer.Ask(backend, new LoginRequest("test-device"));
            Assert.Equal("{\"cardimages_1\":2}", login.Payload.TitleData["AssetBundleVersions_2024.1.0"]);
            Assert.Equal("new", File.ReadAllText(new Uri(TestCareer.Ask(backend,
                new GetContentAddressRequest("V2/cardimages_1")).Url).LocalPath));
            foreach (var key in new[] { "../" + SqliteStorage.FileName, "/etc/hostname", "V2", "" })
                Assert.Equal(BackendErrorCode.ItemNotFound,
                    Assert.Throws<AskFailed>(() => TestCareer.Ask(backend, new GetContentAddressRequest(key))).Error.Code);
        }
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public void A_session_ends_when_nobody_uses_it()
    {
        using var career = new TestCareer();
        career.Clock.Move(TimeSpan.FromDays(31));
        Assert.Equal(BackendErrorCode.SessionExpired, Assert.Throws<AskFailed>(() => career.Money).Error.Code);
        career.Restart();
        Assert.Equal(300, career.Money);
    }

    [Fact]
    public void A_call_that_is_sent_again_happens_once()
    {
        using var career = new TestCareer();
        var call = new ExecuteFunctionRequest("Driver_PurchaseXP_2024.1.0", "{}", CallId: "a");
        Assert.Equal(career.Ask(call).FunctionResult, career.Ask(call).FunctionResult);
        Assert.Equal(13, career.Tokens);
    }

    [Fact]
    public void Several_games_share_one_server_over_loopback()
    {
        var free = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        free.Start();
        var port = ((System.Net.IPEndPoint)free.LocalEndpoint).Port;
        free.Stop();
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, port);
        using var other = new HttpBackend(service.Address);
        using var stranger = new HttpBackend(service.Address);

        Assert.Equal(BackendErrorCode.NotLoggedIn,
            Assert.Throws<AskFailed>(() => Wait(stranger, new GetInventoryRequest())).Error.Code);
        var login = Wait(other, new LoginRequest("another-device"));
        Assert.NotEqual(career.Login.PlayerId, login.PlayerId);
        Wait(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Equal("Night Shift", career.Ask(new GetPlayerProfileRequest(login.PlayerId)).DisplayName);

        // Others see how a player dresses, not what he owns.
        Assert.Equal(["CosmeticSelection", "LiveryID"],
            Wait(other, new GetReadOnlyDataRequest(PlayerId: career.Login.PlayerId)).Data.Keys.Order());
        var taken = Assert.Throws<AskFailed>(() => career.Ask(new UpdateDisplayNameRequest("night shift")));
        Assert.Equal(BackendErrorCode.NameTaken, taken.Error.Code);

        static TReply Wait<TReply>(IGameBackend backend, BackendRequest<TReply> request) where TReply : class
        {
            TReply? answer = null;
            BackendError? failure = null;
            backend.Send(request, reply => answer = reply, error => failure = error);
            var patience = Stopwatch.StartNew();
            while (answer == null && failure == null && patience.Elapsed < TimeSpan.FromSeconds(10)) backend.Update();
            return answer ?? throw new AskFailed(failure!);
        }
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

        for (var i = 0; i < 30; i++) career.Race(1, 2);    // warm
        // The quickest of a hundred: what else runs on the machine doesn't count.
        var best = Enumerable.Range(0, 100).Min(_ =>
        {
            var clock = Stopwatch.StartNew();
            career.Race(1, 2);
            return clock.Elapsed.TotalMilliseconds / 4;
        });
        Assert.InRange(best, 0, 5);
    }
}
