using System.Diagnostics;
using System.Globalization;
using Backend;
using Career;
using MatchServer;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// Measures how a match server copes with many players. They only speak the
/// network protocol, without a game, but pay for each race like real players.
/// </summary>
public sealed class LoadTest : IDisposable
{
    private const int Drivers = 4, RoomSize = 3;

    /// <summary>
    /// One player in ten is already racing when the others log in. The number of these early
    /// players is rounded down to a multiple of 30, so that no room and no race is split.
    /// </summary>
    private const int Early = 10, Together = 30;

    public sealed record Options(int Players, TimeSpan Span)
    {
        public NetworkFaults Line { get; init; } = new();

        /// <summary>Whether an <see cref="HostileClient"/> attacks the server meanwhile.</summary>
        public bool HasEnemy { get; init; }

        /// <summary>Whether the players meet in rooms of three and race against these friends.</summary>
        public bool HasRooms { get; init; }

        /// <summary>The number of laps of each race; null for the usual number.</summary>
        public int? Laps { get; init; }
        public MatchTimes Times { get; init; } = new();
    }

    public sealed record Report(int Races, int Lost, List<string> Faults)
    {
        /// <summary>The processor time of a running match, as a share of one core.</summary>
        public double CoreShare { get; init; }
        public double BytesPerSecond { get; init; }
        public double PacketsPerSecond { get; init; }
        public int LongestDatagram { get; init; }
        public double LateFrames { get; init; }

        /// <summary>The share of late frames while most of the players were logging in.</summary>
        public double LateWhileEntering { get; init; }

        /// <summary>The duration of logins in milliseconds: the median, and the value that one login in a hundred exceeds.</summary>
        public (double Middle, double Slowest) Login { get; init; }

        /// <summary>The longest time in seconds between a player's login and his place on the grid.</summary>
        public double LastOnGrid { get; init; }
        public (long First, long Last) Memory { get; init; }

        public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"""
            a match takes {CoreShare:0.00%} of a core: {(CoreShare > 0 ? 1 / CoreShare : 0):0} matches a core; {LateFrames:0.00%} of the frames late, {LateWhileEntering:0.00%} while they came in
            a player takes {BytesPerSecond / 1000:0.0} kB and {PacketsPerSecond:0.0} packets a second, the longest {LongestDatagram} bytes
            login {Login.Middle:0} ms, {Login.Slowest:0} ms once in a hundred; the last one was on the grid after {LastOnGrid:0} s
            {Races} results stored; {Lost} players lost their way; memory {Memory.First / 1e6:0} MB, at the end {Memory.Last / 1e6:0} MB
            """);
    }

    private sealed class Player(int number)
    {
        public int Number => number;
        public string Id = "";
        public string? Ticket;
        public ProtocolClient? Guest;
        public ProtocolClient.Stage Before;
        public double Entered, Greeted, Rests;

        /// <summary>The code of the room that the player hosts; empty if he hosts none.</summary>
        public string Code = "";
        public int Races;
        public bool HasStopped, IsHome, HasToPay;
        public long Bytes, Packets;
    }

    private readonly Options _options;
    private readonly GameServer _backend;
    private readonly MatchServer.MatchServer _server;
    private readonly Player[] _players;
    private readonly HostileClient? _enemy;
    private readonly List<string> _faults = [];
    private readonly List<double> _logins = [], _grids = [];
    private int _lost, _longest;
    private volatile bool _isOver;

    private LoadTest(Options options, string folder)
    {
        _options = options;
        _backend = new(new(folder) { Log = ReportFault });
        _players = [.. Enumerable.Range(0, options.Players).Select(number => new Player(number))];
        foreach (var player in _players) Register(player);
        _server = new(new(LoopbackAddress.Choose(), _backend.Matches, _backend.Clock) { Laps = options.Laps, Times = options.Times, Log = Log });
        if (!options.HasEnemy) return;
        var villain = new Player(options.Players);
        Register(villain);
        _enemy = new(_server, () => IsFree(villain) && Pay(villain) ? (villain.Id, villain.Ticket!) : null);
    }

    private void Log(string text)
    {
        // The server has to ignore the attacker's packets, so its messages about them aren't faults.
        if (!_options.HasEnemy || !text.Contains("was ignored")) ReportFault(text);
    }

    public static Report Run(Options options, Action<string>? report = null)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-crowd-").FullName;
        try
        {
            using var crowd = new LoadTest(options, folder);
            return crowd.Measure(report);
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    public void Dispose()
    {
        _server.Dispose();
        _backend.Dispose();
    }

    private Report Measure(Action<string>? report)
    {
        Player[] early = _players[..(_players.Length / Early / Together * Together)], crowd = _players[early.Length..];
        foreach (var player in crowd) player.Rests = double.PositiveInfinity;
        Thread[] threads = [.. Enumerable.Range(0, Drivers).Select(share => new Thread(() => Drive(share)) { IsBackground = true, Name = "Players" })];
        foreach (var thread in threads) thread.Start();

        using var pause = new ManualResetEventSlim();
        var watch = Stopwatch.StartNew();
        while (watch.Elapsed < _options.Span && !AllRace(early)) pause.Wait(100);
        watch.Restart();
        var (before, second) = (_server.Hub.Load.Total, _server.Now);
        for (var i = 0; i < crowd.Length; i++) crowd[i].Rests = second + (double)i / crowd.Length;
        while (watch.Elapsed < _options.Span && !AllRace(_players)) pause.Wait(100);
        report?.Invoke($"{_server.Hub.MatchCount} matches after {watch.Elapsed.TotalSeconds:0} s");
        // Measuring the memory pauses all threads, so the frames that are late because of it aren't counted.
        var (entered, memory) = (_server.Hub.Load.Total, Memory());
        pause.Wait(500);

        // The measurements begin here, when all players are racing.
        var (cpu, load, from, traffic) = (CpuOfMatches(), _server.Hub.Load.Total, watch.Elapsed, Traffic());
        var (matches, looks) = (0, 0);
        for (var next = 60; watch.Elapsed < _options.Span; looks++)
        {
            pause.Wait(1000);
            matches += _server.Hub.MatchCount;
            if (watch.Elapsed.TotalSeconds < next) continue;
            next += 60;
            report?.Invoke($"{watch.Elapsed.TotalMinutes:0} min: {_server.Hub.MatchCount} matches, {_players.Sum(player => player.Races)} results, {_lost} lost, {GC.GetTotalMemory(false) / 1e6:0} MB");
        }
        var seconds = (watch.Elapsed - from).TotalSeconds;
        var (cpuEnd, loadEnd, trafficEnd, memoryEnd) = (CpuOfMatches(), _server.Hub.Load.Total, Traffic(), Memory());
        _isOver = true;
        foreach (var thread in threads) thread.Join();
        _enemy?.Dispose();
        foreach (var player in _players) player.Guest?.Dispose();
        _server.Dispose();

        foreach (var player in _players) Check(player);
        _logins.Sort();
        return new(_players.Sum(player => player.Races), _lost, [.. _faults.Distinct().Take(20)])
        {
            CoreShare = looks == 0 || matches == 0 ? 0 : (cpuEnd - cpu) / seconds / ((double)matches / looks),
            BytesPerSecond = (trafficEnd.Bytes - traffic.Bytes) / seconds / _players.Length, PacketsPerSecond = (trafficEnd.Packets - traffic.Packets) / seconds / _players.Length,
            LongestDatagram = _longest, LateFrames = Late(load, loadEnd), LateWhileEntering = Late(before, entered),
            Login = _logins.Count == 0 ? default : (_logins[_logins.Count / 2], _logins[(int)(_logins.Count * 0.99)]),
            LastOnGrid = _grids.DefaultIfEmpty().Max(), Memory = (memory, memoryEnd),
        };
    }

    private static bool AllRace(Player[] players) => Array.TrueForAll(players, player => player.Races > 0 || player.Before == ProtocolClient.Stage.Racing);

    private static double Late((long Frames, long Late, double) from, (long Frames, long Late, double) to) => (to.Late - from.Late) / Math.Max(1.0, to.Frames - from.Frames);

    private (long Bytes, long Packets) Traffic() =>
        (_players.Sum(player => player.Bytes + (player.Guest?.BytesIn ?? 0)), _players.Sum(player => player.Packets + (player.Guest?.PacketsIn ?? 0)));

    private void Check(Player player)
    {
        var races = _backend.RunAs(player.Id, call => call.Player.Statistics["Races"]);
        if (races != player.Races) ReportFault($"Player {player.Number} was paid for {races} races and drove {player.Races}.");
        if (!IsFree(player)) ReportFault($"Player {player.Number} is still in a match.");
    }

    private void ReportFault(string text)
    {
        lock (_faults) _faults.Add(text);
    }

    // ---- The players ----

    private void Register(Player player)
    {
        var (reply, error) = _backend.Handle(new LoginRequest($"crowd-{player.Number:00000}", IsSeasoned: true), ref player.Ticket);
        player.Id = ((LoginReply)(reply ?? throw new InvalidOperationException($"{error}"))).PlayerId;
        if (!_options.HasRooms) Pay(player);
    }

    private bool IsFree(Player player) => _backend.RunAs(player.Id, call => !call.Player.Has(MatchBackend.MatchKey));

    private bool Pay(Player player)
    {
        var answer = Json.Read<PayForRaceResult>(Call(player, server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition })));
        if (answer.RaceStillOn > 0) return false;
        Call(player, server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        return true;
    }

    private string Call(Player player, Action<IServerFunctions> function)
    {
        var call = FunctionCall.Of(function).AsRequest();
        var (done, failure) = _backend.Handle(call, ref player.Ticket);
        var reply = done as FunctionReply;
        if ((failure?.Message ?? reply?.GetRefusal() ?? reply?.Error?.StackTrace) is { } reason) ReportFault($"{call.Function}: {reason}");
        return reply?.FunctionResult ?? "{}";
    }

    private void Drive(int share)
    {
        using var wait = new ManualResetEventSlim();
        Player[] own = [.. _players.Where(player => player.Number % Drivers == share)];
        for (var look = 0; !_isOver; look++)
        {
            var now = _server.Now;
            // Players who are logging in are updated every time, otherwise their login would seem to take longer than it does.
            foreach (var player in own)
                if (look % 10 == 0 || player.Guest is { CurrentStage: ProtocolClient.Stage.Greeting or ProtocolClient.Stage.LoggingIn }) Live(player, now);
            wait.Wait(2);
        }
    }

    private void Live(Player player, double now)
    {
        if (player.Guest is not { } client)
        {
            if (now < player.Rests || !IsReady(player, now)) return;
            client = player.Guest = new(_server.Address, _server.Certificate, player.Id, player.Ticket!,
                _options.HasRooms ? GameModes.PlayWithFriends : GameModes.Exhibition, _options.Line, player.Number + player.Races * 1000);
            (player.Entered, player.HasStopped) = (now, false);
        }
        client.Update(now);
        if (client.CurrentStage != player.Before) Log(player, client, now);
        if (client.CurrentStage == ProtocolClient.Stage.InRoom && now >= player.Rests) Meet(player, client, now);
        if (client is { CurrentStage: ProtocolClient.Stage.Racing, LatestState: { } news } && !player.HasStopped && news.carStates[2 * client.Team] is { currentLap: > 0 })
        {
            player.HasStopped = true;
            client.SendMessage(now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = (short)(2 * client.Team), changeTyre = true, tyreOption = 2 });
        }
    }

    /// <summary>Opens or joins a friends' room, reports that the player is ready, and starts the race once all members are.</summary>
    private void Meet(Player player, ProtocolClient client, double now)
    {
        player.Rests = now + 1;
        var host = _players[player.Number - player.Number % RoomSize];
        if (client.Room is not { Id: > 0, Data: { } room })
        {
            if (host.Code.Length > 0) client.SendMessage(now, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = host.Code });
            else if (player == host) client.SendMessage(now, MessageType.GROUP_command_CreateGroup, new ORDCreateGroup());
            return;
        }
        if (client.Room.Code.Length > 0) player.Code = client.Room.Code;
        if (room.state != GroupState.Lobby) return;
        if (player != host) client.SendMessage(now, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = client.Room.Id, isPlayerReady = true });
        else if (room.slots.Count(slot => slot is { status: GroupSlotStatus.Player, isReady: true }) == RoomSize)
            client.SendMessage(now, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = client.Room.Id });
    }

    /// <summary>
    /// Whether the player can go to the match server again. Before that,
    /// he collects the prizes of his last race and pays for the next one.
    /// </summary>
    private bool IsReady(Player player, double now)
    {
        player.Rests = now + 1;
        if ((player.HasToPay || _options.HasRooms) && !IsFree(player)) return false;
        if (player.IsHome)
        {
            Call(player, server => server.PostRace_ProcessResults());
            player.Races++;
            player.IsHome = false;
        }
        if (!player.HasToPay) return true;
        player.HasToPay = !Pay(player);
        return false;
    }

    private void Log(Player player, ProtocolClient client, double now)
    {
        lock (_logins)
        {
            if (client.CurrentStage == ProtocolClient.Stage.LoggingIn) player.Greeted = _server.Now;
            else if (client.CurrentStage is ProtocolClient.Stage.Joining or ProtocolClient.Stage.InRoom) _logins.Add((_server.Now - player.Greeted) * 1000);
            else if (client.CurrentStage == ProtocolClient.Stage.Setup) _grids.Add(now - player.Entered);
            _longest = Math.Max(_longest, client.LongestDatagram);
        }
        player.Before = client.CurrentStage;
        if (client.CurrentStage is not (ProtocolClient.Stage.Home or ProtocolClient.Stage.Lost)) return;
        (player.Bytes, player.Packets) = (player.Bytes + client.BytesIn, player.Packets + client.PacketsIn);
        if (client.CurrentStage == ProtocolClient.Stage.Lost) Interlocked.Increment(ref _lost);
        client.Dispose();
        (player.Guest, player.IsHome, player.HasToPay) = (null, client.CurrentStage == ProtocolClient.Stage.Home, !_options.HasRooms);
    }

    // ---- The machine ----

    private static long Memory() => GC.GetTotalMemory(forceFullCollection: true);

    /// <summary>Processor time of the threads that run matches, in seconds; 0 on systems other than Linux.</summary>
    private static double CpuOfMatches()
    {
        var ticks = 0L;
        if (!OperatingSystem.IsLinux()) return 0;
        foreach (var thread in Directory.GetDirectories("/proc/self/task"))
            try
            {
                if (!File.ReadAllText(Path.Combine(thread, "comm")).StartsWith("Match")) continue;
                var text = File.ReadAllText(Path.Combine(thread, "stat"));
                var fields = text[(text.LastIndexOf(')') + 2)..].Split(' ');
                ticks += long.Parse(fields[11]) + long.Parse(fields[12]);
            }
            catch (IOException)
            {
                // The thread has ended since the folder was listed.
            }
        return ticks / 100.0;
    }
}
