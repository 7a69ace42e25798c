using System.Diagnostics;
using System.Net.Http.Headers;
using System.Net.Sockets;
using System.Text;
using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>
/// Attacks a service on this machine in many ways at once, and checks
/// that honest players at the same IP address can still play normally.
/// </summary>
public sealed class ServiceAttackTest : IDisposable
{
    /// <param name="RefusedCallCount">
    /// How often the service refused a call by an honest player, so that he had to repeat it.
    /// </param>
    /// <param name="MedianResponseMilliseconds">
    /// The median response time. Each race counts once, with the average of its calls.
    /// </param>
    /// <param name="Percentile99ResponseMilliseconds">
    /// The 99th percentile of the response times, measured in the same way.
    /// </param>
    public sealed record Report(
        int AttackCount,
        int Races,
        int RefusedCallCount,
        double MedianResponseMilliseconds,
        double Percentile99ResponseMilliseconds,
        List<string> Faults);

    private const int HonestPlayerCount = 5;

    private static readonly string[] HostileTexts =
    [
        "'; DROP TABLE players; --", "\" OR 1=1 --", "../../../../etc/passwd", "..\\..\\career.db", "$(reboot)",
        "\u202Eevil", "a\0b", "{{7*7}}", "%00", "<b>x</b>", new('x', 100_000), "null", "-1", "999999999999999999999",
    ];

    private readonly TimeSpan _testDuration, _pauseAfterAttack;
    private readonly string _careerFolder = Directory.CreateTempSubdirectory("undercut-siege-").FullName;
    private readonly GameClock _clock = new();
    private readonly GameServer _server;
    private readonly BackendService _service;
    private readonly BackendServiceClient _honestClient, _hostileClient;
    private readonly HeadlessPlayer[] _honestPlayers;
    private readonly Stopwatch _stopwatch = new();
    private readonly List<string> _log = [], _faults = [];
    private readonly List<double> _averageCallMillisecondsByRace = [];
    private int _attackCount;

    private ServiceAttackTest(TimeSpan duration, TimeSpan pauseAfterAttack)
    {
        _testDuration = duration;
        _pauseAfterAttack = pauseAfterAttack;
        _server = new(new(_careerFolder)
        {
            Clock = _clock, Log = text =>
            {
                lock (_log) _log.Add(text);
            }
        });
        _service = new(_server, 0);
        _honestClient = new(_service.Address, shouldUseLongTimeout: true);
        _hostileClient = new(_service.Address);
        _honestPlayers =
        [
            .. Enumerable.Range(0, HonestPlayerCount)
                .Select(number => new HeadlessPlayer($"an-honest-player-{number}", _honestClient))
        ];
    }

    /// <param name="pauseAfterAttack">
    /// How long attackers wait after each attack, and players after each race. A
    /// longer pause leaves more of the machine to other work.
    /// </param>
    public static async Task<Report> Run(TimeSpan duration, ulong seed, TimeSpan pauseAfterAttack = default)
    {
        using var test = new ServiceAttackTest(duration, pauseAfterAttack);
        return await test.RunAttacks(seed);
    }

    public void Dispose()
    {
        _honestClient.Dispose();
        _hostileClient.Dispose();
        _service.Dispose();
        _server.Dispose();
        Directory.Delete(_careerFolder, recursive: true);
    }

    private async Task<Report> RunAttacks(ulong seed)
    {
        foreach (var player in _honestPlayers)
        {
            await player.LogIn();
            _server.MakeRich(player.PlayerId);
        }
        _stopwatch.Start();
        Func<Dice, Task>[] attackMethods =
        [
            SendManyRequests, SendForgedRequests, RepeatRequest, ImpersonateHonestPlayer,
            SendIncompleteRequest, SendHugeRequest, SendInvalidArguments, LogInAsNewPlayer
        ];
        var attackTasks = attackMethods
            .Select((attackMethod, i) => Task.Run(() => Attack(attackMethod, new("siege", seed, i)))).ToList();
        await Task.WhenAll(_honestPlayers.Select(player => Task.Run(() => PlayRaces(player))));
        await Task.WhenAll(attackTasks);
        if (!_server.Storage.IsAvailable()) ReportFault("The storage doesn't answer.");
        lock (_log)
            _faults.AddRange(_log.Where(line => line.Contains("unexpected error (") && !line.Contains("JsonException"))
                .DistinctBy(line => line.Split('(')[0]));
        _averageCallMillisecondsByRace.Sort();
        return new(_attackCount, _averageCallMillisecondsByRace.Count,
            _honestPlayers.Sum(player => player.RepeatedCallCount),
            _averageCallMillisecondsByRace[_averageCallMillisecondsByRace.Count / 2],
            _averageCallMillisecondsByRace[(int)(_averageCallMillisecondsByRace.Count * 0.99)], _faults);
    }

    private async Task Attack(Func<Dice, Task> attackMethod, Dice random)
    {
        while (_stopwatch.Elapsed < _testDuration)
        {
            try
            {
                await attackMethod(random);
            }
            catch (Exception error) when (error is IOException or SocketException or HttpRequestException
                or TaskCanceledException)
            {
                // The service has closed the connection. The attacker continues with his next attack.
            }
            Interlocked.Increment(ref _attackCount);
            await Task.Delay(_pauseAfterAttack);
        }
    }

    private async Task PlayRaces(HeadlessPlayer player)
    {
        while (_stopwatch.Elapsed < _testDuration)
        {
            var previousInventory = await player.SendRequest(new GetInventoryRequest());
            _clock.ShiftTime(TimeSpan.FromMinutes(3));
            var started = _stopwatch.Elapsed;
            var race = await player.Race(19, 20);
            lock (_averageCallMillisecondsByRace)
                _averageCallMillisecondsByRace.Add((_stopwatch.Elapsed - started).TotalMilliseconds / 4);
            var currentInventory = await player.SendRequest(new GetInventoryRequest());
            if (race.RewardsResult.Rewards!.MN != currentInventory.VirtualCurrency["MN"])
                ReportFault(
                    $"The purse holds {currentInventory.VirtualCurrency["MN"]}, not {race.RewardsResult.Rewards.MN}.");
            if (previousInventory.Inventory.Count > currentInventory.Inventory.Count) ReportFault("Cards are gone.");
            // Waits for half a second, because real players don't race more often. The service must answer
            // all calls of such a player, whatever other requests come from the same IP address.
            await Task.Delay(_pauseAfterAttack + TimeSpan.FromMilliseconds(500));
        }
    }

    // ---- Ways to attack ----

    private async Task SendManyRequests(Dice random)
    {
        var attacker = new HeadlessPlayer("the-flood-" + random.Next(5), _hostileClient);
        await attacker.LogIn();
        var ticket = (await _hostileClient.Send(new LoginRequest("the-flood-" + random.Next(5)), null)).LoginTicket;
        await Task.WhenAll(Enumerable.Range(0, 200)
            .Select(_ => _hostileClient.Send(new GetInventoryRequest(), ticket)));
    }

    private async Task SendForgedRequests(Dice random)
    {
        var ticket = (await _hostileClient.Send(new LoginRequest("the-forger"), null)).LoginTicket;
        var previousInventory = (await _hostileClient.Send(new GetInventoryRequest(), ticket)).Reply;
        foreach (var price in new[] { 0, 1, -1000, int.MinValue })
            await _hostileClient.Send(
                new PurchaseItemRequest("money_0_small", random.Pick(["PT", "MN", "EC", "XX"]), price,
                    random.Pick([null!, "DailyDeals", "Default"])), ticket);
        await _hostileClient.Send(ServerRequestBuilder.FromCall(server =>
                server.PostRace_LocalSimPlayerResult(new() { message = Json.Write(HeadlessPlayer.Result("x", 1, 2)) }))
            .ToRequest(), ticket);
        var currentInventory = (await _hostileClient.Send(new GetInventoryRequest(), ticket)).Reply;
        if (previousInventory != null && currentInventory != null
            && currentInventory.VirtualCurrency["MN"] + currentInventory.VirtualCurrency["PT"]
            > previousInventory.VirtualCurrency["MN"] + previousInventory.VirtualCurrency["PT"])
            ReportFault("A forged request paid.");
    }

    private async Task RepeatRequest(Dice random)
    {
        var ticket = (await _hostileClient.Send(new LoginRequest("the-parrot"), null)).LoginTicket;
        var call = ServerRequestBuilder.FromCall(server => server.Retention_ClaimFreeReward())
            .ToRequest($"{random.NextUInt64()}");
        var results = await Task.WhenAll(Enumerable.Range(0, 20).Select(_ => _hostileClient.Send(call, ticket)));
        // Counts only replies that paid out the reward, because only a second payment is a fault.
        // The service may refuse some of the repeated calls.
        if (results.Select(result => result.Reply?.FunctionResult).OfType<string>().Distinct()
            .Count(text => Json.Read<RetentionFreeClaimResponse>(text).claimed) > 1)
            ReportFault("A replayed call was paid twice.");
    }

    private async Task ImpersonateHonestPlayer(Dice random)
    {
        var ticket = (await _hostileClient.Send(new LoginRequest("the-impostor"), null)).LoginTicket;
        var data = (await _hostileClient.Send(new GetReadOnlyDataRequest(null, _honestPlayers[0].PlayerId), ticket))
            .Reply?.Data;
        if (data?.Keys.Except(["LiveryID", "EventLiveryID", "CosmeticSelection", "CustomEngine"]).Any() == true)
            ReportFault("A stranger reads what isn't his.");
        if ((await _hostileClient.Send(new GetPlayerProfileRequest(_honestPlayers[0].PlayerId), ticket)).Reply
            ?.ContactEmail != null)
            ReportFault("A stranger reads the address.");
        await _hostileClient.Send(ServerRequestBuilder.FromCall(server => server.ResetProgress()).ToRequest()
            with
            {
                ArgumentJson = Json.Write(new RequestBase { currentPlayerId = _honestPlayers[0].PlayerId })
            }, ticket);
        if ((await _hostileClient.Send(new GetInventoryRequest(), _honestPlayers[0].PlayerId)).Reply != null)
            ReportFault("An id passes for a ticket.");
    }

    private async Task SendIncompleteRequest(Dice random)
    {
        using var socket = new TcpClient();
        await socket.ConnectAsync("127.0.0.1", new Uri(_service.Address).Port);
        await socket.GetStream().WriteAsync(Encoding.ASCII.GetBytes(random.Pick([
            "POST /LoginRequest HTTP/1.1\r\nHost: x\r\nContent-Type: application/json\r\nContent-Length: 500\r\n\r\n{",
            "POST /Log", "GET", "\0\0\0\0", ""
        ])));
        // After the incomplete request, keeps a quarter of the connections open for two
        // seconds, so that the service has to cope with clients that send nothing more.
        await Task.Delay(random.Chance(25) ? 2000 : 5);
    }

    private async Task SendHugeRequest(Dice random)
    {
        using var client = new HttpClient();
        using var hugeBody = new ByteArrayContent(new byte[random.Pick([900_000, 5_000_000])]);
        hugeBody.Headers.ContentType = new MediaTypeHeaderValue("application/json");
        (await client.PostAsync(_service.Address + "LoginRequest", hugeBody)).Dispose();
    }

    private async Task SendInvalidArguments(Dice random)
    {
        var ticket = (await _hostileClient.Send(new LoginRequest("garbage-" + random.Next(5)), null)).LoginTicket;
        var hostileText = random.Pick(HostileTexts);
        var name = (await _hostileClient.Send(new UpdateDisplayNameRequest(hostileText), ticket)).Reply?.DisplayName;
        if (name != null && name.Any(char.IsControl)) ReportFault($"{name} is no name.");
        if ((await _hostileClient.Send(new GetContentAddressRequest(hostileText), ticket)).Reply != null)
            ReportFault($"{hostileText} is no content.");
        await _hostileClient.Send(new UpdateAvatarUrlRequest("https://x/" + hostileText), ticket);
        await _hostileClient.Send(
            new GetLeaderboardRequest(hostileText, int.MaxValue, int.MinValue, random.Next(9) - 4), ticket);
        await _hostileClient.Send(new GetPlayerProfileRequest(hostileText), ticket);
        await _hostileClient.Send(new GetTitleDataRequest([null!]), ticket);
        var function = random.Pick([.. ServerFunctionTable.All.Values]);
        var argument = random.Pick([
            "null", "[]", "{", new('[', 5000), "{\"players\":[null,null]}", "{\"PlayFabIds\":null}",
            .. function.Request?.GetFields().Select(field =>
                $"{{\"{field.Name}\":{random.Pick(["null", "[null]", "1e99", Json.Write(hostileText)])}}}") ?? []
        ]);
        await _hostileClient.Send(new ExecuteFunctionRequest(function.Name, argument, hostileText), ticket);
    }

    private async Task LogInAsNewPlayer(Dice random) =>
        await _hostileClient.Send(new LoginRequest($"stranger-{random.NextUInt64()}"), null);

    private void ReportFault(string message)
    {
        lock (_faults)
            if (!_faults.Contains(message))
                _faults.Add(message);
    }
}
