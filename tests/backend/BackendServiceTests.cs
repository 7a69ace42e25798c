using System.Diagnostics;
using System.Diagnostics.Metrics;
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Backend;
using Career;
using ServiceTool;

namespace Tests;

/// <summary>
/// Tests the backend service that many players share: logins, calls, its certificate, floods and crashes.
/// </summary>
public class BackendServiceTests
{
    [Fact]
    public void Several_games_can_use_one_service()
    {
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var other = new RemoteBackend(service.Address, shouldWaitForReplies: true);
        using var loggedOutBackend = new RemoteBackend(service.Address, shouldWaitForReplies: true);

        Assert.Equal(BackendErrorCode.NotLoggedIn,
            Assert.Throws<RequestFailedException>(() => SendAndWait(loggedOutBackend, new GetInventoryRequest())).Error
                .Code);
        var loginReply = SendAndWait(other, new LoginRequest("another-device"));
        Assert.NotEqual(career.Login.PlayerId, loginReply.PlayerId);
        SendAndWait(other, new UpdateDisplayNameRequest("Night Shift"));
        Assert.Equal("Night Shift", career.SendRequest(new GetPlayerProfileRequest(loginReply.PlayerId)).DisplayName);

        // Other players can read which cosmetics a player has chosen, but not which ones he owns.
        Assert.Equal(["CosmeticSelection", "LiveryID"],
            SendAndWait(other, new GetReadOnlyDataRequest(PlayerId: career.Login.PlayerId)).Data.Keys.Order());
        var refusal =
            Assert.Throws<RequestFailedException>(() =>
                career.SendRequest(new UpdateDisplayNameRequest("night shift")));
        Assert.Equal(BackendErrorCode.NameTaken, refusal.Error.Code);

        static TReply SendAndWait<TReply>(IGameBackend backend, BackendRequest<TReply> request) where TReply : class
        {
            TReply? result = null;
            BackendError? failure = null;
            backend.Send(request, reply => result = reply, error => failure = error);
            backend.Update();
            return result ?? throw new RequestFailedException(failure!);
        }
    }

    [Fact]
    public void A_game_reconnects_when_its_service_runs_again()
    {
        using var career = new TestCareer();
        var service = new BackendService(career.Server, 0);
        using var game = new RemoteBackend(service.Address, shouldWaitForReplies: true);
        service.Dispose();
        game.Send(new GetServerTimeRequest(), _ => { }, _ => { });
        Assert.False(game.IsReachable);
        using var again = new BackendService(career.Server, new Uri(service.Address).Port);
        game.Update();
        Assert.True(game.IsReachable);
    }

    [Fact]
    public void A_login_ticket_stays_valid_after_a_restart_of_the_service()
    {
        using var career = new TestCareer();
        string? ticket = null;
        career.Server.HandleRequest(new LoginRequest("another-device"), ref ticket);
        career.RestartServer();
        Assert.NotNull(career.Server.HandleRequest(new GetInventoryRequest(), ref ticket).Reply);
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM sessions WHERE hash = $1", ticket!));
    }

    [Fact]
    public async Task A_game_connects_only_to_the_service_whose_fingerprint_is_in_the_invitation()
    {
        using var career = new TestCareer();
        var certificate = new ServiceCertificate(career.CareerFolder, "localhost", TestCareer.Start);
        using var service = new BackendService(career.Server,
            new ServiceOptions { PublicHostName = "localhost", Certificate = certificate });
        using var first = new BackendServiceClient(service.Address);
        using var second = new BackendServiceClient(service.Address.Replace("localhost", "127.0.0.1"));
        var players = new[]
        {
            await first.Send(new LoginRequest("first-device"), null),
            await second.Send(new LoginRequest("second-device"), null)
        };
        Assert.Equal(2, players.Select(loginResult => loginResult.Reply!.PlayerId).Distinct().Count());

        var (address, fingerprint) = ServiceAddress.Parse(service.Address);
        using var clientWithWrongFingerprint =
            new BackendServiceClient($"{address}#{new string([.. fingerprint!.Reverse()])}");
        Assert.Equal(BackendErrorCode.WrongServer,
            (await clientWithWrongFingerprint.Send(new LoginRequest("third-device"), null)).Error!.Code);
        Assert.Equal(fingerprint,
            new ServiceCertificate(career.CareerFolder, "localhost", TestCareer.Start).KeyFingerprint);
    }

    [Fact]
    public async Task A_renewed_certificate_is_used_at_once_and_players_can_still_connect_to_the_service()
    {
        using var career = new TestCareer();
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        using var otherKey = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var file = Path.Combine(Directory.CreateDirectory(career.CareerFolder).FullName, "service.pem");
        var first = RenewCertificate(key);
        var log = new List<string>();
        using var service = new BackendService(career.Server,
            new ServiceOptions { PublicHostName = "localhost", Certificate = Open() });
        // Invitations from earlier versions contain the fingerprint of the whole certificate,
        // not of its key. They must work until the certificate is renewed.
        var serviceAddresses = new[] { service.Address, $"{service.Address.Split('#')[0]}#{first}" };
        Assert.Equal([first, first], await GetCertificatesByAddress());
        // While a certificate is being renewed, its key may not match it for a moment.
        // The service keeps the previous certificate until the key matches.
        RenewCertificate(key, otherKey);
        Assert.Equal([first, first], await GetCertificatesByAddress());
        Assert.Contains("belongs to another certificate", Assert.Single(log));
        var second = RenewCertificate(key);
        Assert.Equal([second, null], await GetCertificatesByAddress());
        RenewCertificate(otherKey);
        Assert.Equal([second, null], await GetCertificatesByAddress());
        // If a renewed certificate has a different key, the service warns
        // its operator. It keeps the old certificate, even after a restart.
        Assert.Contains("a different key", log[^1]);
        Assert.Equal(service.Address.Split('#')[1], Open().KeyFingerprint);

        ServiceCertificate Open() => new(career.CareerFolder, "localhost", TestCareer.Start, file, log.Add);

        string RenewCertificate(ECDsa certificateKey, ECDsa? mismatchedKey = null)
        {
            using var newCertificate = new CertificateRequest("CN=localhost", certificateKey, HashAlgorithmName.SHA256)
                .CreateSelfSigned(DateTimeOffset.UnixEpoch, TestCareer.Start.AddYears(9));
            File.WriteAllText(file,
                newCertificate.ExportCertificatePem() + "\n"
                + (mismatchedKey ?? certificateKey).ExportPkcs8PrivateKeyPem());
            return newCertificate.GetCertHashString(HashAlgorithmName.SHA256);
        }

        async Task<string?[]> GetCertificatesByAddress() => await Task.WhenAll(
            serviceAddresses.Select(async serviceAddress =>
            {
                using var game = new BackendServiceClient(serviceAddress);
                var loginResult = await game.Send(new LoginRequest("test-device"), null);
                return loginResult.Reply == null ? null : await GetServedCertificate();
            }));

        async Task<string> GetServedCertificate()
        {
            using var connection = new TcpClient("localhost", new Uri(service.Address).Port);
            await using var tlsStream = new SslStream(connection.GetStream(), false, (_, _, _, _) => true);
            await tlsStream.AuthenticateAsClientAsync("localhost");
            return tlsStream.RemoteCertificate!.GetCertHashString(HashAlgorithmName.SHA256);
        }
    }

    [Fact]
    public void A_certificate_that_replaces_the_services_own_makes_it_warn_that_earlier_addresses_stop_working()
    {
        var folder = Directory.CreateTempSubdirectory("service-").FullName;
        var log = new List<string>();
        var ownCertificate = new ServiceCertificate(folder, "localhost", TestCareer.Start);
        _ = new ServiceCertificate(Path.Combine(folder, "other"), "localhost", TestCareer.Start);
        _ = new ServiceCertificate(folder, "localhost", TestCareer.Start, Path.Combine(folder, "other", "service.pfx"),
            log.Add);
        Assert.Contains($"#{ownCertificate.KeyFingerprint}", Assert.Single(log));
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public async Task Games_can_download_bundles_from_the_service_but_no_other_files()
    {
        var folder = Directory.CreateTempSubdirectory("service-").FullName;
        File.WriteAllText(Path.Combine(folder, "cardimages_1"), "new");
        File.WriteAllText(Path.Combine(folder, "AssetBundleVersions.json"),
            "{ \"bundleVersions\": [{ \"first\": \"cardimages_1\", \"second\": 2 }] }");
        using (var server = new GameServer(new(Path.Combine(folder, "career")) { AssetBundlesFolder = folder }))
        using (var service = new BackendService(server,
            new ServiceOptions
            {
                PublicHostName = "localhost",
                Certificate = new ServiceCertificate(folder, "localhost", TestCareer.Start)
            }))
        using (var game = new BackendServiceClient(service.Address.Replace("localhost", "127.0.0.1")))
        {
            var (loginReply, _, ticket) = await game.Send(new LoginRequest("test-device"), null);
            Assert.Equal("{\"cardimages_1\":2}", loginReply!.Payload.TitleData["AssetBundleVersions_2024.1.0"]);
            var url = (await game.Send(new GetContentAddressRequest("V2/cardimages_1"), ticket)).Reply!.Url;
            using var downloadClient = ServiceAddress.CreateClient(url);
            Assert.Equal("new", await downloadClient.GetStringAsync("", TestContext.Current.CancellationToken));
            foreach (var other in new[]
                { "service.pfx", "V2/../service.pfx", "V2/%2e%2e/service.pfx", "V1/cardimages_1", "V2", "" })
                Assert.Equal(404,
                    (int)(await downloadClient.GetAsync(new Uri(new Uri(url), "/bundles/" + other),
                        TestContext.Current.CancellationToken)).StatusCode);
        }
        Directory.Delete(folder, recursive: true);
    }

    [Fact]
    public async Task A_player_is_served_while_others_at_his_IP_address_flood_the_service()
    {
        using var career = new TestCareer();
        using var service = new BackendService(career.Server,
            new ServiceOptions { MaxCallsPerSecondPerAddress = 200, MaxCallsPerSecondPerPlayer = 50 });
        using var game = new BackendServiceClient(service.Address);
        var first = (await game.Send(new LoginRequest("first-device"), null)).LoginTicket!;
        var second = (await game.Send(new LoginRequest("second-device"), null)).LoginTicket!;

        // Floods the service with calls from two sources at once: one makes up
        // a new ticket for each call, the other is a player who has logged in.
        var floodTasks = Task.WhenAll(FloodUntilRefused(i => $"made-up-{i}"), FloodUntilRefused(_ => first));
        do
            Assert.NotNull((await game.Send(new GetServerTimeRequest(), second)).Reply);
        while (await Task.WhenAny(floodTasks, Task.Delay(50, TestContext.Current.CancellationToken)) != floodTasks);
        await floodTasks;

        // Floods the service until it refuses a call. That may take several
        // attempts, because a slow machine can't answer so many calls in a second.
        async Task FloodUntilRefused(Func<int, string> ticket)
        {
            for (var isRefused = false; !isRefused;)
                isRefused = (await Task.WhenAll(Enumerable.Range(0, 400)
                        .Select(i => game.Send(new GetServerTimeRequest(), ticket(i)))))
                    .Any(result => result.Error?.Code == BackendErrorCode.APIClientRequestRateLimitExceeded);
        }
    }

    /// <summary>
    /// Counts the requests that services in this process have received and not yet answered. A test
    /// can wait for them, however slow the machine is. Create the counter before the first request.
    /// </summary>
    private sealed class OpenRequestCounter : IDisposable
    {
        private readonly MeterListener _listener = new();
        private long _count;

        public OpenRequestCounter()
        {
            _listener.InstrumentPublished = static (instrument, listener) =>
            {
                if (instrument.Name == "http.server.active_requests") listener.EnableMeasurementEvents(instrument);
            };
            _listener.SetMeasurementEventCallback<long>((_, change, _, _) => Interlocked.Add(ref _count, change));
            _listener.Start();
        }

        public async Task WaitUntilOpen(int count, int maxSeconds = 120)
        {
            for (var stopwatch = Stopwatch.StartNew(); Interlocked.Read(ref _count) != count;)
            {
                Assert.True(stopwatch.Elapsed.TotalSeconds < maxSeconds, $"{_count} requests are open, not {count}.");
                await Task.Delay(10, TestContext.Current.CancellationToken);
            }
        }

        public void Dispose() => _listener.Dispose();
    }

    /// <summary>
    /// A transaction that locks a player's record until it is disposed, so that the player's calls have to wait.
    /// </summary>
    private sealed class LongTransaction : IDisposable
    {
        private readonly ManualResetEventSlim _hasBegun = new(), _mayEnd = new();
        private readonly Thread _thread;

        public LongTransaction(TestCareer career, string playerId)
        {
            _thread = new(() => career.Server.Storage.Transaction(session =>
            {
                session.LockPlayerRecord(playerId);
                session.Query("SELECT 1", row => 0); // PostgreSQL sets the lock only with the next query.
                _hasBegun.Set();
                _mayEnd.Wait();
                return true;
            }));
            _thread.Start();
            _hasBegun.Wait();
        }

        public void Dispose()
        {
            _mayEnd.Set();
            _thread.Join();
        }
    }

    [Fact]
    public async Task A_player_who_sends_many_requests_does_not_delay_others()
    {
        Assert.SkipUnless(TestCareer.IsOnPostgres, "In a file all work waits for each other.");
        using var requests = new OpenRequestCounter();
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var game = new BackendServiceClient(service.Address, shouldUseLongTimeout: true);
        var busyPlayerLogin = await game.Send(new LoginRequest("first-device"), null);
        var otherPlayerLogin = await game.Send(new LoginRequest("second-device"), null);
        Task floodTask;
        using (new LongTransaction(career, busyPlayerLogin.Reply!.PlayerId))
        {
            floodTask = Task.WhenAll(Enumerable.Range(0, 150)
                .Select(_ => game.Send(new GetInventoryRequest(), busyPlayerLogin.LoginTicket)));
            await requests.WaitUntilOpen(150);
            Assert.NotNull((await game.Send(new GetInventoryRequest(), otherPlayerLogin.LoginTicket)).Reply);
        }
        await floodTask;
    }

    /// <summary>
    /// After a call has timed out, the game may have repeated it or gone on without it, so the call mustn't arrive
    /// any more. But when the game closes, the call must still arrive, because it may hold the player's last changes.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public async Task A_slow_call_still_arrives_after_the_game_closes_but_not_after_the_call_times_out(
        bool isGameClosing)
    {
        // The socket's buffer is so small that it only takes the beginning of the call. The rest
        // can only arrive later, when the game has already closed or stopped waiting.
        using var listener = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp)
            { ReceiveBufferSize = 4000 };
        listener.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        listener.Listen();
        using var game = ServiceAddress.CreateClient($"http://{listener.LocalEndPoint}/");
        using var requestBody = new RequestBody(30_000);
        var sendTask = game.PostAsync("", requestBody, TestContext.Current.CancellationToken);
        await Task.WhenAny(requestBody.Written, sendTask);
        if (isGameClosing)
            game.Dispose();
        else
            game.CancelPendingRequests(); // as when a call times out
        await Assert.ThrowsAsync<TaskCanceledException>(() => sendTask);
        using var acceptedConnection = await listener.AcceptAsync(TestContext.Current.CancellationToken);
        var receivedByteCount = 0;
        try
        {
            while (await acceptedConnection.ReceiveAsync(new byte[10_000], TestContext.Current.CancellationToken) is > 0
                and var count)
                receivedByteCount += count;
        }
        catch (SocketException)
        {
            // The game has closed the connection, so no more bytes arrive.
        }
        if (isGameClosing)
            Assert.InRange(receivedByteCount, 30_000, 31_000);
        else
            Assert.InRange(receivedByteCount, 1, 29_999);
    }

    private sealed class RequestBody(int byteCount) : ByteArrayContent(new byte[byteCount])
    {
        private readonly TaskCompletionSource _written = new();

        /// <summary>Completes when the game has handed the whole body over to the system.</summary>
        public Task Written => _written.Task;

        protected override async Task SerializeToStreamAsync(Stream stream, TransportContext? context,
            CancellationToken cancellationToken)
        {
            await base.SerializeToStreamAsync(stream, context, cancellationToken);
            _written.SetResult();
        }
    }

    /// <summary>
    /// A game that closes waits only two seconds for replies. If the service
    /// is busy for longer, it must still carry out the player's last changes.
    /// </summary>
    [Fact]
    public async Task The_service_carries_out_a_waiting_call_even_if_the_game_has_closed()
    {
        using var requests = new OpenRequestCounter();
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var game = new BackendServiceClient(service.Address, shouldUseLongTimeout: true);
        var (login, _, ticket) = await game.Send(new LoginRequest("another-device"), null);
        await requests.WaitUntilOpen(0);
        using (new LongTransaction(career, login!.PlayerId))
        {
            // One of these calls waits for the storage, and the other one for its turn.
            _ = game.Send(new UpdateDisplayNameRequest("Night Shift"), ticket);
            _ = game.Send(new UpdateAvatarUrlRequest("https://localhost/owl.png"), ticket);
            await requests.WaitUntilOpen(2);
            // Give the service time to read both calls, and then to notice that the game has closed.
            await Task.Delay(1000, TestContext.Current.CancellationToken);
            game.Dispose();
            await Task.Delay(300, TestContext.Current.CancellationToken);
        }
        await requests.WaitUntilOpen(0);
        var profile = career.SendRequest(new GetPlayerProfileRequest(login.PlayerId));
        Assert.Equal(("Night Shift", "https://localhost/owl.png"), (profile.DisplayName, profile.AvatarUrl));
    }

    /// <summary>
    /// A login ends the session of the player's previous game. If the service is busy for
    /// long, a login of a game that has closed must not end the session of the next game.
    /// </summary>
    [Fact]
    public async Task A_waiting_login_is_dropped_if_the_game_has_closed()
    {
        const int earlierLoginCount = 20;
        using var requests = new OpenRequestCounter();
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var otherGame = new BackendServiceClient(service.Address, shouldUseLongTimeout: true);
        using var game = new BackendServiceClient(service.Address, shouldUseLongTimeout: true);
        var (login, _, ticket) = await otherGame.Send(new LoginRequest("another-device"), null);
        await requests.WaitUntilOpen(0);
        Task earlierLogins;
        using (new LongTransaction(career, login!.PlayerId))
        {
            // The service carries out a player's calls one after another, so the last login has to wait for these.
            earlierLogins = Task.WhenAll(Enumerable.Range(0, earlierLoginCount)
                .Select(_ => otherGame.Send(new LoginRequest("another-device"), ticket)));
            await requests.WaitUntilOpen(earlierLoginCount);
            _ = game.Send(new LoginRequest("device-of-closed-game"), ticket);
            await requests.WaitUntilOpen(earlierLoginCount + 1);
            game.Dispose();
            // The service gives up other calls, too, but only ten seconds after the game has closed.
            await requests.WaitUntilOpen(earlierLoginCount, maxSeconds: 8);
        }
        await earlierLogins;
        Assert.Equal(BackendErrorCode.AccountNotFound,
            (await otherGame.Send(new LoginRequest("device-of-closed-game", false), null)).Error?.Code);
    }

    /// <summary>
    /// A game sends a call again if it arrived too slowly. But a call that the service
    /// can't read fails: if it was repeated for ever, all later changes would wait for it.
    /// The reply may also be the error page of a proxy, in any character set.
    /// </summary>
    [Theory]
    [InlineData("404 Not Found", false)]
    [InlineData("408 Request Timeout", true)]
    [InlineData("502 Bad Gateway", true)]
    [InlineData("200 OK", true)]
    public async Task Only_calls_that_the_service_can_read_are_worth_repeating(string status, bool isWorthRepeating)
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var game = new BackendServiceClient($"http://{listener.LocalEndpoint}/");
        var callTask = game.Send(new GetServerTimeRequest(), null);
        using var connection = await listener.AcceptTcpClientAsync(TestContext.Current.CancellationToken);
        var stream = connection.GetStream();
        await stream.ReadExactlyAsync(new byte[100], TestContext.Current.CancellationToken);
        var reply = $"HTTP/1.1 {status}\r\nContent-Type: text/html; charset=windows-1252\r\n"
            + "Content-Length: 5\r\n\r\nError";
        await stream.WriteAsync(Encoding.ASCII.GetBytes(reply), TestContext.Current.CancellationToken);
        Assert.Equal(isWorthRepeating, BackendErrorCode.IsTransient((await callTask).Error!.Code));
    }

    [Fact]
    public async Task A_call_is_worth_repeating_if_the_connection_breaks_while_it_is_being_encrypted()
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var game = new BackendServiceClient($"https://{listener.LocalEndpoint}/#{new string('A', 64)}");
        var callTask = game.Send(new GetServerTimeRequest(), null);
        (await listener.AcceptTcpClientAsync(TestContext.Current.CancellationToken)).Dispose();
        Assert.True(BackendErrorCode.IsTransient((await callTask).Error!.Code));
    }

    /// <summary>
    /// A restarted game logs in again. If an earlier login, which may have been for another career, is
    /// answered after that, the game must not go on with its session, and so change the other career.
    /// </summary>
    [Fact]
    public async Task Only_the_last_login_counts_even_if_an_earlier_one_is_answered_later()
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var game = new RemoteBackend($"http://{listener.LocalEndpoint}/");
        var (connections, replyCount) = (new List<TcpClient>(), 0);
        for (var login = 0; login < 2; login++)
        {
            game.Send(new LoginRequest($"device-{login}"), _ => replyCount++, error => Assert.Fail(error.Message));
            connections.Add(await listener.AcceptTcpClientAsync(TestContext.Current.CancellationToken));
        }
        foreach (var login in (int[])[1, 0])
        {
            var stream = connections[login].GetStream();
            var previousReplyCount = replyCount;
            await stream.ReadExactlyAsync(new byte[100], TestContext.Current.CancellationToken);
            var reply =
                $"HTTP/1.1 200 OK\r\nSession: ticket-{login}\r\nConnection: close\r\nContent-Length: 2\r\n\r\n{{}}";
            await stream.WriteAsync(Encoding.ASCII.GetBytes(reply), TestContext.Current.CancellationToken);
            for (; replyCount == previousReplyCount; game.Update())
                await Task.Delay(10, TestContext.Current.CancellationToken);
        }
        game.Send(new GetServerTimeRequest(), _ => { }, _ => { });
        connections.Add(await listener.AcceptTcpClientAsync(TestContext.Current.CancellationToken));
        using var request = new StreamReader(connections[2].GetStream());
        string? line;
        while ((line = await request.ReadLineAsync(TestContext.Current.CancellationToken))?.StartsWith("Session:")
            == false) { }
        Assert.Equal("Session: ticket-1", line);
        connections.ForEach(connection => connection.Dispose());
    }

    private sealed class ManualTimeProvider : TimeProvider
    {
        public long Second;
        public override long TimestampFrequency => 1;
        public override long GetTimestamp() => Second;
    }

    [Fact]
    public void Calls_are_limited_for_each_IP_address_and_shared_fairly_among_its_players()
    {
        var timer = new ManualTimeProvider();
        var limiter = new AddressRateLimiter(timer, maxCallsPerSecondPerAddress: 1000, maxCallsPerSecondPerCaller: 200);
        Assert.Equal(150, CountAcceptedCalls("school", 30, 5));
        for (timer.Second = 1; timer.Second < 4; timer.Second++)
        {
            Assert.InRange(CountAcceptedCalls("school", 10, 5000, "flood"), 500, 850);
            Assert.Equal(150, CountAcceptedCalls("school", 30, 5));
            Assert.Equal(1000, CountAcceptedCalls("thief", 3000, 5));
        }
        Assert.Equal(200, CountAcceptedCalls("home", 1, 5000));

        int CountAcceptedCalls(string address, int callerCount, int callsPerCaller, string name = "") =>
            Enumerable.Range(0, callerCount).Sum(callerIndex =>
                Enumerable.Range(0, callsPerCaller).Count(_ => limiter.TryAcceptCall(address, $"{name}{callerIndex}")));
    }

    [Fact]
    public async Task The_service_reports_itself_healthy_only_while_its_storage_works()
    {
        using var career = new TestCareer();
        using var service = new BackendService(career.Server, 0);
        using var client = new HttpClient();
        Assert.Equal(200,
            (int)(await client.GetAsync(service.Address + "health", TestContext.Current.CancellationToken)).StatusCode);
        career.Server.Dispose();
        Assert.Equal(503,
            (int)(await client.GetAsync(service.Address + "health", TestContext.Current.CancellationToken)).StatusCode);
    }

    [Fact]
    public void Simultaneous_purchases_never_spend_more_than_the_player_has()
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.Player[CurrencyType.Tokens] = 12 * 10 + 5);
        // If the tests use a shared database, a second server handles
        // half of the purchases, as if it ran on another machine.
        using var second = TestCareer.IsOnPostgres ? career.OpenServer() : null;
        string? ticket = null;
        career.Server.HandleRequest(new LoginRequest("test-device"), ref ticket);
        var soldCount = 0;
        Parallel.For(0, 200, new ParallelOptions { MaxDegreeOfParallelism = 40 }, i =>
        {
            var ticketCopy = ticket;
            var server = i % 2 == 0 ? career.Server : second ?? career.Server;
            var (reply, error) =
                server.HandleRequest(
                    ServerRequestBuilder.FromCall(server => server.Driver_PurchaseXP(new())).ToRequest($"{i}"),
                    ref ticketCopy);
            Assert.Null(error);
            if (((FunctionReply)reply!).FunctionResult!.Contains("XP")) Interlocked.Increment(ref soldCount);
        });
        Assert.Equal((10, 5), (soldCount, career.Tokens));
    }

    /// <summary>A short run of the crash test. For a longer one, use <c>servicetool kills 200</c>.</summary>
    [Fact]
    public async Task Nothing_is_lost_or_done_twice_when_the_service_is_killed()
    {
        using var postgres = TestCareer.IsOnPostgres ? PrivatePostgres.TryStart(Console.WriteLine) : null;
        var report = await BackendCrashTest.Run(4, 1, postgres);
        Assert.Empty(report.Faults);
        Assert.InRange(report.ActionCount, 1, int.MaxValue);
    }

    /// <summary>A short run of the endurance test. For a longer one, use <c>servicetool days 30 200</c>.</summary>
    [Fact]
    public void No_race_is_lost_when_the_service_is_killed_or_the_database_fails()
    {
        using var postgres = TestCareer.IsOnPostgres ? PrivatePostgres.TryStart(Console.WriteLine) : null;
        var report = EnduranceTest.Run(3, 2, postgres);
        Assert.Empty(report.Faults);
        Assert.Equal((6, 3), (report.Races, report.RefundCount));
    }

    /// <summary>A short run of the attack test. For a longer one, use <c>servicetool siege 10</c>.</summary>
    [Fact]
    public async Task Attackers_do_not_disturb_honest_players()
    {
        var report = await ServiceAttackTest.Run(TimeSpan.FromSeconds(4), 1);
        Assert.Empty(report.Faults);
        Assert.InRange(report.Races, 1, int.MaxValue);
        Assert.Equal(0, report.RefusedCallCount);
    }
}
