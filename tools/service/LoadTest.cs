/*
 * Puts a match server under the load of many simulated players and returns the measured figures as
 * a report. Run creates a backend and a match server in this process, with the career data in a
 * temporary folder, and MeasureLoad then drives the test from the calling thread. A few player
 * threads meanwhile take each of their players round a loop: connect, race, collect the prizes,
 * pay and connect again. MeasureLoad compares counters read before and after the measurement, so
 * the threads have to run until the second reading. Only when they have ended are the clients and
 * the server disposed and the stored races checked.
 */
using System.Diagnostics;
using System.Globalization;
using Backend;
using Career;
using MatchServer;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// Measures how a match server copes with many players. The players are simulated: no game runs
/// for them, but they send the same messages as games, and pay for each race.
/// </summary>
public sealed class LoadTest : IDisposable
{
    /// <summary>
    /// Players are assigned to threads by number modulo 4 and to rooms by number divided by 3. The
    /// three friends of a room therefore always belong to different threads: players 3, 4 and 5 are
    /// updated by threads 3, 0 and 1.
    /// </summary>
    private const int PlayerThreadCount = 4, RoomSize = 3;

    /// <summary>
    /// One player in ten is already racing when all others log in. The number of these early players is
    /// rounded down to a multiple of 30, so that they fill whole races and friends' rooms.
    /// </summary>
    private const int PlayersPerWarmUpPlayer = 10, WarmUpPlayerBatchSize = 30;

    /// <summary>
    /// Duration limits two periods in turn: the wait for the early players, and then the logins and
    /// the measurement together. Slow logins thus shorten the measurement. With friends' rooms,
    /// PlayerCount has to be a multiple of three, because a host starts the race only when three
    /// players are ready.
    /// </summary>
    public sealed record Options(int PlayerCount, TimeSpan Duration)
    {
        public NetworkFaults Line { get; init; } = new();

        /// <summary>Whether a <see cref="HostileClient"/> attacks the server during the test.</summary>
        public bool HasAttacker { get; init; }

        /// <summary>
        /// Whether the players form groups of three friends. Each group meets in a room of its own and races there.
        /// </summary>
        public bool ShouldRaceInFriendsRooms { get; init; }

        /// <summary>The number of laps of each race; null for the usual number.</summary>
        public int? LapCount { get; init; }
        public MatchStageDurations PhaseDurations { get; init; } = new();
    }

    /// <summary>
    /// Races and FailedRaceAttemptCount cover the whole test, the rates only the time after the
    /// logins. Faults holds at most 20 different messages.
    /// </summary>
    public sealed record Report(int Races, int FailedRaceAttemptCount, List<string> Faults)
    {
        /// <summary>The processor time of a running match, as a share of one core.</summary>
        public double ProcessorCoresPerMatch { get; init; }
        /// <summary>
        /// What one player receives on average; the packets that he sends aren't counted.
        /// </summary>
        public double BytesPerSecond { get; init; }
        public double PacketsPerSecond { get; init; }
        public int LongestDatagramLength { get; init; }
        public double ShareOfLateFrames { get; init; }

        /// <summary>
        /// The share of the match server's frames that were late while most of the players were logging in.
        /// </summary>
        public double ShareOfLateFramesDuringLogins { get; init; }

        /// <summary>
        /// The duration of logins in milliseconds: the median, and the value that one login in a hundred exceeds.
        /// </summary>
        public (double Middle, double Slowest) Login { get; init; }

        /// <summary>The longest time in seconds between a player's login and his place on the grid.</summary>
        public double MaxSecondsFromConnectionToGrid { get; init; }
        /// <summary>
        /// The managed memory of the whole process after a full collection, so it includes the
        /// backend and the simulated players.
        /// </summary>
        public (long First, long Last) MemoryBytes { get; init; }

        /// <summary>
        /// The number of matches a core is the inverse of the share: 0.02 of a core gives 50
        /// matches. It is shown as 0 when no processor time was measured, as on systems other than
        /// Linux.
        /// </summary>
        public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"""
            a match takes {ProcessorCoresPerMatch:0.00%} of a core: {(ProcessorCoresPerMatch > 0 ? 1 / ProcessorCoresPerMatch : 0):0} matches a core; {ShareOfLateFrames:0.00%} of the frames late, {ShareOfLateFramesDuringLogins:0.00%} while they came in
            a player takes {BytesPerSecond / 1000:0.0} kB and {PacketsPerSecond:0.0} packets a second, the longest {LongestDatagramLength} bytes
            login {Login.Middle:0} ms, {Login.Slowest:0} ms once in a hundred; the last one was on the grid after {MaxSecondsFromConnectionToGrid:0} s
            {Races} results stored; {FailedRaceAttemptCount} players lost their way; memory {MemoryBytes.First / 1e6:0} MB, at the end {MemoryBytes.Last / 1e6:0} MB
            """);
    }

    /// <summary>
    /// After the start, the fields are written only by the thread that owns the player, so they
    /// have no lock. MeasureLoad reads some of them from its own thread, and guests read their
    /// host's HostedRoomCode from theirs.
    /// </summary>
    private sealed class Player(int number)
    {
        public int Number => number;
        public string Id = "";
        /// <summary>
        /// This has to be a field, because HandleRequest takes it by reference and can replace it.
        /// </summary>
        public string? LoginTicket;
        public MatchServerClient? MatchClient;
        /// <summary>
        /// The last stage that Log has handled. A difference from the client's current stage is
        /// what triggers the next call of Log.
        /// </summary>
        public MatchServerClient.Stage PreviousStage;
        /// <summary>
        /// Times in seconds on the match server's clock. NextActionTime holds a player back:
        /// infinity keeps him waiting until MeasureLoad lets him in, and later it spaces his
        /// attempts one second apart.
        /// </summary>
        public double ConnectionStartTime, LoginStartTime, NextActionTime;

        /// <summary>The code of the room that the player hosts; empty if he hosts none.</summary>
        public string HostedRoomCode = "";
        public int Races;
        public bool HasStopped, HasPrizesToCollect, HasToPayEntryFee;
        /// <summary>
        /// Totals of the connections that have ended. GetTraffic adds the counts of the current
        /// one.
        /// </summary>
        public long ReceivedBytes, ReceivedPacketCount;
    }

    private readonly Options _options;
    private readonly GameServer _backend;
    private readonly MatchServer.MatchServer _server;
    private readonly Player[] _players;
    private readonly HostileClient? _attacker;
    private readonly List<string> _faults = [];
    /// <summary>
    /// The lock on _loginMilliseconds guards both lists and _longestDatagramLength while the player
    /// threads run.
    /// </summary>
    private readonly List<double> _loginMilliseconds = [], _secondsFromConnectionToGrid = [];
    private int _failedRaceAttemptCount, _longestDatagramLength;
    private volatile bool _isTestOver;

    private LoadTest(Options options, string careerFolder)
    {
        _options = options;
        _backend = new(new(careerFolder) { Log = ReportFault });
        _players = [.. Enumerable.Range(0, options.PlayerCount).Select(number => new Player(number))];
        foreach (var player in _players) RegisterPlayer(player);
        _server = new(new(LoopbackAddressChooser.ChooseRandom(), _backend.Matches, _backend.Clock)
        {
            LapCount = options.LapCount, StageDurations = options.PhaseDurations, Log = Log
        });
        if (!options.HasAttacker) return;
        // His number lies just past the end of _players, so his ID is unique, but no player thread
        // updates him and no figure includes his races.
        var serverAttacker = new Player(options.PlayerCount);
        RegisterPlayer(serverAttacker);
        // Runs on the attacker's thread. Null means that he can't race yet; the attacker then goes
        // on flooding and asks again in his next round.
        _attacker = new(_server,
            () => HasNoMatch(serverAttacker) && Pay(serverAttacker)
                ? (serverAttacker.Id, serverAttacker.LoginTicket!)
                : null);
    }

    private void Log(string text)
    {
        // The server has to ignore the attacker's packets, so its messages about them aren't faults.
        if (!_options.HasAttacker || !text.Contains("was ignored")) ReportFault(text);
    }

    public static Report Run(Options options, Action<string>? reportProgress = null)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-crowd-").FullName;
        try
        {
            // The test is disposed when the try block is left, and thus before the folder is
            // deleted, in which the backend keeps its files.
            using var test = new LoadTest(options, folder);
            return test.MeasureLoad(reportProgress);
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    public void Dispose()
    {
        // MeasureLoad has already disposed the server unless it threw an exception, so the
        // server's Dispose has to allow a second call.
        _server.Dispose();
        _backend.Dispose();
    }

    private Report MeasureLoad(Action<string>? reportProgress)
    {
        // The integer divisions round down: of 1000 players, 1000 / 10 / 30 * 30 = 90 are early.
        // With fewer than 300 players nobody is, and the wait for them below ends at once.
        Player[] earlyPlayers =
                _players[..(_players.Length / PlayersPerWarmUpPlayer / WarmUpPlayerBatchSize * WarmUpPlayerBatchSize)],
            laterPlayers = _players[earlyPlayers.Length..];
        // This has to happen before the threads start, or they would connect these players
        // immediately. The early players keep the time 0 and connect in the first round.
        foreach (var player in laterPlayers) player.NextActionTime = double.PositiveInfinity;
        Thread[] threads =
        [
            .. Enumerable.Range(0, PlayerThreadCount).Select(share => new Thread(() => SimulatePlayersOfThread(share))
                { IsBackground = true, Name = "Players" })
        ];
        foreach (var thread in threads) thread.Start();

        using var neverSetEvent = new ManualResetEventSlim();
        var stopwatch = Stopwatch.StartNew();
        while (stopwatch.Elapsed < _options.Duration && !AreAllRacing(earlyPlayers)) neverSetEvent.Wait(100);
        stopwatch.Restart();
        // Together with the reading after the logins, this gives the share of late frames while
        // players came in.
        var loadBeforeLogins = _server.MessageRouter.Load.TotalLoad;
        var second = _server.Now;
        // Spreads the logins evenly over one second: 910 later players become due about 1.1 ms
        // apart.
        for (var i = 0; i < laterPlayers.Length; i++)
            laterPlayers[i].NextActionTime = second + (double)i / laterPlayers.Length;
        while (stopwatch.Elapsed < _options.Duration && !AreAllRacing(_players)) neverSetEvent.Wait(100);
        reportProgress?.Invoke(
            $"{_server.MessageRouter.MatchCount} matches after {stopwatch.Elapsed.TotalSeconds:0} s");
        var entered = _server.MessageRouter.Load.TotalLoad;
        // Measures the memory before the main measurement begins,
        // because this pauses all threads and makes frames late.
        var memoryAtStart = MeasureMemory();
        // Gives the server half a second to recover from the collection, so that the frames it
        // delayed don't count in the measurement.
        neverSetEvent.Wait(500);

        // The measurements begin here, when all players are racing.
        var processorSecondsAtStart = GetCpuSecondsOfMatchThreads();
        var load = _server.MessageRouter.Load.TotalLoad;
        var from = stopwatch.Elapsed;
        var trafficAtStart = GetTraffic();
        // The number of matches changes as races end and begin, so it is sampled once a second and
        // averaged.
        var (matchCountSum, measurementCount) = (0, 0);
        // The stopwatch has been running since the logins began, so the minutes reported include
        // them.
        for (var next = 60; stopwatch.Elapsed < _options.Duration; measurementCount++)
        {
            neverSetEvent.Wait(1000);
            matchCountSum += _server.MessageRouter.MatchCount;
            if (stopwatch.Elapsed.TotalSeconds < next) continue;
            next += 60;
            reportProgress?.Invoke(
                $"{stopwatch.Elapsed.TotalMinutes:0} min: {_server.MessageRouter.MatchCount} matches, {_players.Sum(player => player.Races)} results, {_failedRaceAttemptCount} lost, {GC.GetTotalMemory(false) / 1e6:0} MB");
        }
        // All final readings come before the memory is measured and the players stop, since both
        // would distort them.
        var seconds = (stopwatch.Elapsed - from).TotalSeconds;
        var processorSecondsAtEnd = GetCpuSecondsOfMatchThreads();
        var loadAtEnd = _server.MessageRouter.Load.TotalLoad;
        var trafficAtEnd = GetTraffic();
        var memoryAtEnd = MeasureMemory();
        // The order matters: the player threads have to end before their clients are disposed, and
        // the attacker's thread before the server it uses. The server comes last, but before the
        // check of the stored races, which reports anyone who is still in a match.
        _isTestOver = true;
        foreach (var thread in threads) thread.Join();
        _attacker?.Dispose();
        foreach (var player in _players) player.MatchClient?.Dispose();
        _server.Dispose();

        foreach (var player in _players) VerifyStoredRaceCount(player);
        // The report picks values by index, so the list has to be sorted: of 250 logins, it takes
        // numbers 125 and 247, counted from 0. No lock is needed, as the player threads have
        // ended.
        _loginMilliseconds.Sort();
        // Processor time is divided by the duration and by the average number of matches: 300 s of
        // it in 600 s with 100 matches is 0.005 of a core for each. Without a sample or a match,
        // the result is 0 instead of a division by zero.
        return new(_players.Sum(player => player.Races), _failedRaceAttemptCount, [.. _faults.Distinct().Take(20)])
        {
            ProcessorCoresPerMatch = measurementCount == 0 || matchCountSum == 0
                ? 0
                : (processorSecondsAtEnd - processorSecondsAtStart) / seconds
                / ((double)matchCountSum / measurementCount),
            BytesPerSecond = (trafficAtEnd.Bytes - trafficAtStart.Bytes) / seconds / _players.Length,
            PacketsPerSecond = (trafficAtEnd.Packets - trafficAtStart.Packets) / seconds / _players.Length,
            LongestDatagramLength = _longestDatagramLength, ShareOfLateFrames = GetLateFrameShare(load, loadAtEnd),
            ShareOfLateFramesDuringLogins = GetLateFrameShare(loadBeforeLogins, entered),
            Login = _loginMilliseconds.Count == 0
                ? default
                : (_loginMilliseconds[_loginMilliseconds.Count / 2],
                    _loginMilliseconds[(int)(_loginMilliseconds.Count * 0.99)]),
            MaxSecondsFromConnectionToGrid = _secondsFromConnectionToGrid.DefaultIfEmpty().Max(),
            MemoryBytes = (memoryAtStart, memoryAtEnd),
        };
    }

    /// <summary>
    /// A player with a finished race counts too, because he may be between two races at this
    /// moment. An empty array gives true.
    /// </summary>
    private static bool AreAllRacing(Player[] players) => Array.TrueForAll(players,
        player => player.Races > 0 || player.PreviousStage == MatchServerClient.Stage.Racing);

    /// <summary>
    /// Both readings are running totals, so their difference covers just the time between them: 30
    /// late of 6000 frames is 0.005. The minimum of 1 avoids a division by zero if no frame has
    /// passed.
    /// </summary>
    private static double GetLateFrameShare((long Frames, long Late, double) from,
        (long Frames, long Late, double) to) =>
        (to.Late - from.Late) / Math.Max(1.0, to.Frames - from.Frames);

    /// <summary>
    /// Adding ended and current connections keeps the sum from dropping back when a player gets a
    /// new client.
    /// </summary>
    private (long Bytes, long Packets) GetTraffic() =>
        (_players.Sum(player => player.ReceivedBytes + (player.MatchClient?.ReceivedBytes ?? 0)),
            _players.Sum(player => player.ReceivedPacketCount + (player.MatchClient?.ReceivedPacketCount ?? 0)));

    private void VerifyStoredRaceCount(Player player)
    {
        // The backend's own count has to match the number of times that the player collected
        // prizes. This holds only once nobody plays any more.
        var races = _backend.RunAs(player.Id, call => call.Player.Statistics["Races"]);
        if (races != player.Races)
            ReportFault($"Player {player.Number} was paid for {races} races and drove {player.Races}.");
        if (!HasNoMatch(player)) ReportFault($"Player {player.Number} is still in a match.");
    }

    private void ReportFault(string text)
    {
        lock (_faults) _faults.Add(text);
    }

    // ---- The players ----

    private void RegisterPlayer(Player player)
    {
        // Calls the backend directly, without a network, and stores the ticket in the player.
        var (reply, error) = _backend.HandleRequest(new LoginRequest($"crowd-{player.Number:00000}", IsSeasoned: true),
            ref player.LoginTicket);
        // Without a player the test makes no sense, so a failed login throws an exception, while
        // later failures are only recorded as faults.
        player.Id = ((LoginReply)(reply ?? throw new InvalidOperationException($"{error}"))).PlayerId;
        // The first race is paid for here, so that a player can connect as soon as he is due.
        // Races in friends' rooms are never paid for.
        if (!_options.ShouldRaceInFriendsRooms) Pay(player);
    }

    private bool HasNoMatch(Player player) =>
        _backend.RunAs(player.Id, call => !call.Player.Has(PrivateDataKeys.CurrentMatch));

    private bool Pay(Player player)
    {
        var payment = Json.Read<PayForRaceResult>(CallAndGetResultJson(player,
            server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition })));
        // The last race isn't settled yet. Nothing is recorded as a fault; the caller has to try
        // again later.
        if (payment.RaceStillOn > 0) return false;
        CallAndGetResultJson(player,
            server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        return true;
    }

    private string CallAndGetResultJson(Player player, Action<IServerFunctions> function)
    {
        var call = ServerRequestBuilder.FromCall(function).ToRequest();
        var (done, failure) = _backend.HandleRequest(call, ref player.LoginTicket);
        var reply = done as FunctionReply;
        // Takes the first reason there is: the failure of the request, the refusal by the
        // function, or its stack trace. It is only recorded, so that one failed call doesn't end
        // the test.
        if ((failure?.Message ?? reply?.GetRefusalReason() ?? reply?.Error?.StackTrace) is { } reason)
            ReportFault($"{call.Function}: {reason}");
        // An empty object lets the caller parse the result even after a failure.
        return reply?.FunctionResult ?? "{}";
    }

    private void SimulatePlayersOfThread(int share)
    {
        using var neverSetEvent = new ManualResetEventSlim();
        // Each player belongs to exactly one thread: player 6 to thread 2, as 6 % 4 = 2.
        Player[] own = [.. _players.Where(player => player.Number % PlayerThreadCount == share)];
        for (var updateNumber = 0; !_isTestOver; updateNumber++)
        {
            // All players of a round get the same time, which can be slightly old for the last of
            // them. Log therefore reads the clock again to measure logins.
            var now = _server.Now;
            // Updates a player ten times as often while he is logging in.
            // Otherwise, his login would seem to take longer than it does.
            foreach (var player in own)
                if (updateNumber % 10 == 0 || player.MatchClient is
                    { CurrentStage: MatchServerClient.Stage.Connecting or MatchServerClient.Stage.LoggingIn })
                    UpdatePlayer(player, now);
            // Nobody sets this event, so it is just a pause of 2 ms. A player who isn't logging in
            // is updated every tenth round, after 20 ms or more.
            neverSetEvent.Wait(2);
        }
    }

    private void UpdatePlayer(Player player, double now)
    {
        if (player.MatchClient is not { } client)
        {
            if (now < player.NextActionTime || !IsReady(player, now)) return;
            // The last argument changes with each finished race: player 7 gets 7 at first, and
            // 2007 after two races.
            client = player.MatchClient = new(_server.Address, _server.Certificate, player.Id, player.LoginTicket!,
                _options.ShouldRaceInFriendsRooms ? GameModes.PlayWithFriends : GameModes.Exhibition, _options.Line,
                player.Number + player.Races * 1000);
            player.ConnectionStartTime = now;
            player.HasStopped = false;
        }
        client.Update(now);
        // Log may dispose the client and remove it from the player. The conditions below then
        // fail, because the stage is Home or Failed.
        if (client.CurrentStage != player.PreviousStage) Log(player, client, now);
        if (client.CurrentStage == MatchServerClient.Stage.InFriendsRoom && now >= player.NextActionTime)
            UpdatePlayerInRoom(player, client, now);
        // Orders one pit stop in each race, for the team's first car, once it is on a lap above 0.
        // Each team has two consecutive cars, so team 3 has cars 6 and 7, and the order is for car
        // 6.
        if (client is { CurrentStage: MatchServerClient.Stage.Racing, LatestState: { } latestState }
            && !player.HasStopped && latestState.carStates[2 * client.Team] is { currentLap: > 0 })
        {
            player.HasStopped = true;
            client.SendMessage(now, MessageType.MATCH_order_PitVehicle,
                new MSG_ORDER_PitVehicle
                    { orderID = 1, vehicleID = (short)(2 * client.Team), changeTyre = true, tyreOption = 2 });
        }
    }

    /// <summary>
    /// Opens or joins a friends' room, reports that the player is ready, and starts the race once all members are.
    /// </summary>
    private void UpdatePlayerInRoom(Player player, MatchServerClient client, double now)
    {
        // Limits the player to one step a second. A request without effect is simply repeated a
        // second later.
        player.NextActionTime = now + 1;
        // The host is the player whose number is rounded down to a multiple of three: player 6 for
        // players 6, 7 and 8. This works because a player's number is also his index.
        var host = _players[player.Number - player.Number % RoomSize];
        if (client.Room is not { Id: > 0, Data: { } room })
        {
            // Guests wait until their host's thread has stored a code. The code is kept after a
            // race, so the host then joins his old room by its code, too, instead of creating
            // another.
            if (host.HostedRoomCode.Length > 0)
                client.SendMessage(now, MessageType.GROUP_command_JoinGroup,
                    new ORDJoinGroup { groupUniqueCode = host.HostedRoomCode });
            else if (player == host)
                client.SendMessage(now, MessageType.GROUP_command_CreateGroup, new ORDCreateGroup());
            return;
        }
        if (client.Room.Code.Length > 0) player.HostedRoomCode = client.Room.Code;
        if (room.state != GroupState.Lobby) return;
        // The host never reports himself ready, yet all three slots have to be ready before he
        // starts the race. This relies on the server showing his slot as ready.
        if (player != host)
            client.SendMessage(now, MessageType.GROUP_command_Ready,
                new ORDReadyPlayerGroup { groupID = client.Room.Id, isPlayerReady = true });
        else if (room.slots.Count(slot => slot is { status: GroupSlotStatus.Player, isReady: true }) == RoomSize)
            client.SendMessage(now, MessageType.GROUP_command_StartRace,
                new ORDStartRaceGroup { groupID = client.Room.Id });
    }

    /// <summary>
    /// Collects the prizes of the player's last race, and pays for his next one. Returns
    /// whether this is done, so that he can connect to the match server again.
    /// </summary>
    private bool IsReady(Player player, double now)
    {
        player.NextActionTime = now + 1;
        // After a race, the player has to wait until the backend has released his match. Someone
        // who has just paid skips this check, as he is about to enter the match he paid for.
        if ((player.HasToPayEntryFee || _options.ShouldRaceInFriendsRooms) && !HasNoMatch(player)) return false;
        if (player.HasPrizesToCollect)
        {
            CallAndGetResultJson(player, server => server.PostRace_ProcessResults());
            player.Races++;
            player.HasPrizesToCollect = false;
        }
        if (!player.HasToPayEntryFee) return true;
        // Even a successful payment returns false. The player connects at his next attempt, a
        // second later; if the payment failed, that attempt pays again.
        player.HasToPayEntryFee = !Pay(player);
        return false;
    }

    private void Log(Player player, MatchServerClient client, double now)
    {
        // All player threads add to these lists, so they take turns.
        lock (_loginMilliseconds)
        {
            // A login lasts from the stage LoggingIn until the player is in the queue or among the
            // friends' rooms.
            if (client.CurrentStage == MatchServerClient.Stage.LoggingIn)
                player.LoginStartTime = _server.Now;
            else if (client.CurrentStage is MatchServerClient.Stage.JoiningQueue
                or MatchServerClient.Stage.InFriendsRoom)
                _loginMilliseconds.Add((_server.Now - player.LoginStartTime) * 1000);
            else if (client.CurrentStage == MatchServerClient.Stage.Setup)
                _secondsFromConnectionToGrid.Add(now - player.ConnectionStartTime);
            _longestDatagramLength = Math.Max(_longestDatagramLength, client.LongestReceivedDatagramLength);
        }
        player.PreviousStage = client.CurrentStage;
        // Only the two final stages go on from here: the connection is over, and the player is
        // prepared for his next one.
        if (client.CurrentStage is not (MatchServerClient.Stage.Home or MatchServerClient.Stage.Failed)) return;
        // The counts have to be saved before the client is dropped, or they would be missing from
        // the traffic.
        player.ReceivedBytes += client.ReceivedBytes;
        player.ReceivedPacketCount += client.ReceivedPacketCount;
        if (client.CurrentStage == MatchServerClient.Stage.Failed) Interlocked.Increment(ref _failedRaceAttemptCount);
        client.Dispose();
        player.MatchClient = null;
        // Only a race that ended at Home brings prizes. After a failure, the player goes straight
        // on to the next payment, and Races stays as it is.
        player.HasPrizesToCollect = client.CurrentStage == MatchServerClient.Stage.Home;
        player.HasToPayEntryFee = !_options.ShouldRaceInFriendsRooms;
    }

    // ---- The machine ----

    private static long MeasureMemory() => GC.GetTotalMemory(forceFullCollection: true);

    /// <summary>Processor time of the threads that run matches, in seconds; 0 on systems other than Linux.</summary>
    private static double GetCpuSecondsOfMatchThreads()
    {
        var processorTicks = 0L;
        if (!OperatingSystem.IsLinux()) return 0;
        foreach (var threadFolder in Directory.GetDirectories("/proc/self/task"))
            try
            {
                // Selects the threads by name, so the figure depends on the match threads having
                // names that begin with "Match".
                if (!File.ReadAllText(Path.Combine(threadFolder, "comm")).StartsWith("Match")) continue;
                var text = File.ReadAllText(Path.Combine(threadFolder, "stat"));
                // The thread's name stands in brackets and may itself contain spaces or brackets,
                // so the text is split only after the last one. Index 0 is then the thread's
                // state, and 11 and 12 are its user and system time.
                var fields = text[(text.LastIndexOf(')') + 2)..].Split(' ');
                processorTicks += long.Parse(fields[11]) + long.Parse(fields[12]);
            }
            catch (IOException)
            {
                // Skips this thread, because it has ended in the meantime and its files are gone.
            }
        // Linux reports these times in ticks of a hundredth of a second: 250 user and 50 system
        // ticks make 3 s.
        return processorTicks / 100.0;
    }
}
