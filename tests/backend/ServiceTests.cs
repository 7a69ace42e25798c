/*
 * Puts the career server behind its HTTP service and talks to it as several clients at once, to
 * check what players see of each other and how tickets, certificates and health checks behave.
 * Where HTTP doesn't matter, the tests call the server's Handle directly and pass the ticket by
 * reference, so that a login can fill it for the calls that follow. The tests of killed services
 * and of strangers leave the work to Kills and Siege and judge the reports. A service is declared
 * after the career whose server it uses, so it is disposed first.
 */
using System.Diagnostics;
using Backend;
using Career;
using ServiceTool;

namespace Tests;

/// <summary>Many players at one service, friends and others.</summary>
public class ServiceTests
{
    [Fact]
    public void Several_games_share_one_server_over_loopback()
    {
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var other = new HttpBackend(service.Address);
        using var stranger = new HttpBackend(service.Address);

        // This client hasn't logged in. The career's own player is logged in at the same server,
        // but that must not help anyone else.
        Assert.Equal(BackendErrorCode.NotLoggedIn,
            Assert.Throws<AskFailed>(() => Wait(stranger, new GetInventoryRequest())).Error.Code);
        var login = Wait(other, new LoginRequest("another-device"));
        Assert.NotEqual(career.Login.PlayerId, login.PlayerId);
        Wait(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Equal("Night Shift", career.Ask(new GetPlayerProfileRequest(login.PlayerId)).DisplayName);

        // Others see how a player dresses, not what he owns.
        Assert.Equal(["CosmeticSelection", "LiveryID"],
            Wait(other, new GetReadOnlyDataRequest(PlayerId: career.Login.PlayerId)).Data.Keys.Order());
        // The name differs from the other player's "Night Shift" in case alone, so names have to
        // be compared without regard to it.
        var taken = Assert.Throws<AskFailed>(() => career.Ask(new UpdateDisplayNameRequest("night shift")));
        Assert.Equal(BackendErrorCode.NameTaken, taken.Error.Code);

        // Turns the callbacks of Send into a return value. Update is called until one of the
        // callbacks has set its variable, for ten seconds at most. Without an answer, the wait
        // ends in AskFailed.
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
    public void A_ticket_outlives_the_service_that_gave_it()
    {
        using var career = new TestCareer();
        string? ticket = null;
        career.Server.Handle(new LoginRequest("another-device"), ref ticket);
        career.Restart();
        Assert.NotNull(career.Server.Handle(new GetInventoryRequest(), ref ticket).Reply);
        // The ticket itself must not be found in the column of hashes.
        Assert.Equal(0, career.Query("SELECT count(*) FROM sessions WHERE hash = $1", ticket!));
        // The ticket still worked after the restart, so the refusal below can come from nothing
        // but this logout.
        career.Server.Logout(ticket!);
        Assert.Equal(BackendErrorCode.NotLoggedIn, career.Server.Handle(new GetInventoryRequest(), ref ticket).Error!.Code);
    }

    [Fact]
    public async Task Only_the_service_of_the_invitation_is_taken_for_it()
    {
        using var career = new TestCareer();
        var certificate = ServiceAddress.OwnCertificate(career.Folder, "localhost", TestCareer.Start);
        using var service = new BackendService(career.Server, new ServiceOptions { Host = "localhost", Certificate = certificate });
        using var first = new HttpCaller(service.Address);
        // The same service under another host name. The fingerprint after the # is unchanged, and
        // the login has to succeed here as well.
        using var second = new HttpCaller(service.Address.Replace("localhost", "127.0.0.1"));
        var players = new[] { await first.Ask(new LoginRequest("first-device"), null), await second.Ask(new LoginRequest("second-device"), null) };
        Assert.Equal(2, players.Select(answer => answer.Reply!.PlayerId).Distinct().Count());

        var (address, fingerprint) = ServiceAddress.Parse(service.Address);
        // Reversing the fingerprint keeps its length and characters, as "1A2B" becomes "B2A1". It
        // still looks like a fingerprint but no longer matches the certificate.
        using var deceived = new HttpCaller($"{address}#{new string([.. fingerprint!.Reverse()])}");
        Assert.Equal(BackendErrorCode.WrongServer, (await deceived.Ask(new LoginRequest("third-device"), null)).Error!.Code);
        // A second request for the certificate of this folder has to return the same one.
        // Otherwise addresses that were already handed out would lead to WrongServer.
        Assert.Equal(fingerprint, ServiceAddress.Fingerprint(ServiceAddress.OwnCertificate(career.Folder, "localhost", TestCareer.Start)));
    }

    [Fact]
    public async Task Its_health_is_that_of_its_storage()
    {
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var client = new HttpClient();
        Assert.Equal(200, (int)(await client.GetAsync(service.Address + "health", TestContext.Current.CancellationToken)).StatusCode);
        // The service keeps listening without its storage, so the caller gets a 503 rather than a
        // failed connection.
        career.Server.Dispose();
        Assert.Equal(503, (int)(await client.GetAsync(service.Address + "health", TestContext.Current.CancellationToken)).StatusCode);
    }

    [Fact]
    public void Two_hundred_buyers_at_once_get_what_the_purse_allows()
    {
        using var career = new TestCareer();
        // The purse holds 125 tokens. Ten purchases at 12 tokens take 120 and leave 5, too few for
        // an eleventh, so one sale too many or a lost update shows in the final pair.
        career.Arrange(call => call.Player[CurrencyType.Tokens] = 12 * 10 + 5);
        // On a database the second server stands for another machine.
        using var second = TestCareer.IsOnPostgres ? career.OpenServer() : null;
        string? ticket = null;
        career.Server.Handle(new LoginRequest("test-device"), ref ticket);
        var sold = 0;
        Parallel.For(0, 200, new ParallelOptions { MaxDegreeOfParallelism = 40 }, i =>
        {
            // Handle takes the ticket by reference, so each call needs its own copy. Otherwise
            // parallel calls would share one variable.
            var mine = ticket;
            var server = i % 2 == 0 ? career.Server : second ?? career.Server;
            var (reply, error) = server.Handle(new ExecuteFunctionRequest("Driver_PurchaseXP_2024.1.0", "{}", $"{i}"), ref mine);
            // A purchase that the purse can't pay for is no error, but a normal reply without "XP"
            // in its result. That is how the sales are told apart below.
            Assert.Null(error);
            if (((FunctionReply)reply!).FunctionResult!.Contains("XP")) Interlocked.Increment(ref sold);
        });
        Assert.Equal((10, 5), (sold, career.Tokens));
    }

    /// <summary>More of it: <c>servicetool kills 200</c>.</summary>
    [Fact]
    public async Task A_service_that_is_killed_loses_and_doubles_nothing()
    {
        using var postgres = TestCareer.IsOnPostgres ? PrivatePostgres.TryStart(Console.WriteLine) : null;
        var report = await Kills.Run(4, 1, postgres);
        Assert.Empty(report.Faults);
        // A run that did nothing would have no faults either, so at least one deed is required.
        Assert.InRange(report.Deeds, 1, int.MaxValue);
    }

    /// <summary>More of it: <c>servicetool siege 10</c>.</summary>
    [Fact]
    public async Task Nothing_that_strangers_send_reaches_the_player_beside_them()
    {
        var report = await Siege.Run(TimeSpan.FromSeconds(4), 1);
        Assert.Empty(report.Faults);
        Assert.InRange(report.HonestCalls, 1, int.MaxValue);
    }
}
