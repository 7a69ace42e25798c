/*
 * Measures the processor time, traffic and memory that a match server takes while simulated
 * players log in, race and collect prizes. Run keeps the servers and all players in one process,
 * where four threads step the players. Live moves a player on: without a guest, he settles his
 * last race and pays in IsReady; with one, he updates it, and Note books each change of stage.
 * Most figures are differences between two samples, one after the warm-up and one at the end. Then
 * the threads, the guests and the match server stop in that order, and the stored careers are
 * checked.
 */
using System.Diagnostics;
using System.Globalization;
using System.Net;
using Backend;
using Career;
using MatchServer;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>How a match server does with many players, who are made of nothing but the protocol and pay for each race like anybody.</summary>
public static class Crowd
{
    private const int Drivers = 4, RoomSize = 3;

    public sealed record Options(int Players, TimeSpan Span)
    {
        public BadLine Line { get; init; } = new();

        /// <summary>Somebody beside them does everything that is forbidden.</summary>
        public bool HasEnemy { get; init; }

        /// <summary>They meet in rooms of three, and race their friends.</summary>
        public bool HasRooms { get; init; }

        /// <summary>None for as many as a race has.</summary>
        public int? Laps { get; init; }
        public MatchTimes Times { get; init; } = new();
    }

    /// <summary>
    /// Lost counts guests, not people: a player who loses his way in two races counts twice.
    /// </summary>
    public sealed record Report(int Races, int Lost, List<string> Faults)
    {
        /// <summary>Of one core, by a match that runs.</summary>
        public double CoreShare { get; init; }
        public double BytesPerSecond { get; init; }
        public double PacketsPerSecond { get; init; }
        public int LongestDatagram { get; init; }
        public double LateFrames { get; init; }

        /// <summary>In milliseconds: the middle one, and one in a hundred.</summary>
        public (double Middle, double Slowest) Login { get; init; }

        /// <summary>From the queue to the grid, the last of them, in seconds.</summary>
        public double LastOnGrid { get; init; }
        public (long First, long Last) Memory { get; init; }

        /// <summary>
        /// A share of 0.02 prints as 50 matches a core. A share of 0, as when no match was seen,
        /// prints 0 instead of dividing by it.
        /// </summary>
        public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"""
            a match takes {CoreShare:0.00%} of a core: {(CoreShare > 0 ? 1 / CoreShare : 0):0} matches a core; {LateFrames:0.0%} of the frames late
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
        public MatchGuest? Guest;
        public MatchGuest.Stage Before;
        /// <summary>
        /// Seconds on the match server's clock. Before Rests, the player neither tries to enter a
        /// race nor talks to his room.
        /// </summary>
        public double Entered, Greeted, Rests;

        /// <summary>Of the room that he hosts.</summary>
        public string Code = "";
        public int Races;
        /// <summary>
        /// HasStopped allows one pit stop a race. IsHome means that a result waits to be collected,
        /// HasToPay that the next race isn't paid for yet.
        /// </summary>
        public bool HasStopped, IsHome, HasToPay;
        /// <summary>
        /// Of guests that are gone. Traffic adds the present guest's own counters to them, so the
        /// sums don't fall back when a race ends.
        /// </summary>
        public long Bytes, Packets;
    }

    public static Report Run(Options options, Action<string>? tell = null)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-crowd-").FullName;
        var (faults, logins, grids) = (new List<string>(), new List<double>(), new List<double>());
        var (lost, longest) = (0, 0);
        try
        {
            using var backend = new GameServer(new(folder) { Log = Fault });
            Player[] players = [.. Enumerable.Range(0, options.Players).Select(number => new Player(number))];
            foreach (var player in players) Register(player);
            using var server = new MatchServer.MatchServer(new(AddressOfRun(), backend.Matches, backend.Clock) { Laps = options.Laps, Times = options.Times, Log = Fault });
            var isOver = false;
            // His number follows the last player's, so his account is his own. As he isn't in
            // players, the sums and the final check leave him out.
            var villain = new Player(options.Players);
            if (options.HasEnemy) Register(villain);
            var enemy = options.HasEnemy ? new Enemy(server, () => IsFree(villain) && Pay(villain) ? (villain.Id, villain.Ticket!) : null) : null;
            // The name keeps these threads out of CpuOf("Match").
            Thread[] threads = [.. Enumerable.Range(0, Drivers).Select(share => new Thread(() => Drive(share)) { IsBackground = true, Name = "Players" })];
            foreach (var thread in threads) thread.Start();

            // Measured while everybody races.
            var watch = Stopwatch.StartNew();
            // Never set, so Wait just sleeps. The warm-up below ends when each player is racing or
            // has a result, or when the span is over, in which case no look is taken.
            using var pause = new ManualResetEventSlim();
            while (watch.Elapsed < options.Span && !Array.TrueForAll(players, player => player.Races > 0 || player.Before == MatchGuest.Stage.Racing)) pause.Wait(100);
            tell?.Invoke($"{server.Hub.MatchCount} matches after {watch.Elapsed.TotalSeconds:0} s");
            var (cpu, load, from, memory, traffic) = (CpuOf("Match"), server.Hub.Load.Total, watch.Elapsed, Memory(), Traffic());
            // Their quotient is the average number of running matches: counts of 9, 10 and 11 in
            // three looks give 10.
            var (matches, looks) = (0, 0);
            for (var next = 60; watch.Elapsed < options.Span; looks++)
            {
                pause.Wait(1000);
                matches += server.Hub.MatchCount;
                if (watch.Elapsed.TotalSeconds < next) continue;
                next += 60;
                tell?.Invoke($"{watch.Elapsed.TotalMinutes:0} min: {server.Hub.MatchCount} matches, {players.Sum(player => player.Races)} results, {lost} lost, {Memory() / 1e6:0} MB");
            }
            var seconds = (watch.Elapsed - from).TotalSeconds;
            var (cpuEnd, loadEnd, trafficEnd, memoryEnd) = (CpuOf("Match"), server.Hub.Load.Total, Traffic(), Memory());
            Volatile.Write(ref isOver, true);
            foreach (var thread in threads) thread.Join();
            enemy?.Dispose();
            foreach (var player in players) player.Guest?.Dispose();
            server.Dispose();

            foreach (var player in players)
            {
                // player.Races counts the results that he has collected, so the career has to hold
                // the same number.
                var races = backend.Change(player.Id, call => call.Player.Statistics["Races"]);
                if (races != player.Races) Fault($"Player {player.Number} was paid for {races} races and drove {player.Races}.");
                if (!IsFree(player)) Fault($"Player {player.Number} is still in a match.");
            }
            (logins, grids) = ([.. logins.Order()], [.. grids.Order()]);
            // Six CPU seconds in 60 s with 10 matches on average make a CoreShare of 0.1 / 10 =
            // 0.01. The logins are sorted above, so an index picks a rank: of 200, index 100 is
            // the middle one and 198 the slow one. Equal faults are listed once, and at most 20 in
            // all.
            return new(players.Sum(player => player.Races), lost, [.. faults.Distinct().Take(20)])
            {
                CoreShare = looks == 0 || matches == 0 ? 0 : (cpuEnd - cpu) / seconds / ((double)matches / looks),
                BytesPerSecond = (trafficEnd.Bytes - traffic.Bytes) / seconds / players.Length, PacketsPerSecond = (trafficEnd.Packets - traffic.Packets) / seconds / players.Length,
                LongestDatagram = longest, LateFrames = (loadEnd.Late - load.Late) / Math.Max(1.0, loadEnd.Frames - load.Frames),
                Login = logins.Count == 0 ? default : (logins[logins.Count / 2], logins[(int)(logins.Count * 0.99)]),
                LastOnGrid = grids.LastOrDefault(), Memory = (memory, memoryEnd),
            };

            (long Bytes, long Packets) Traffic() => (players.Sum(player => player.Bytes + (player.Guest?.BytesIn ?? 0)), players.Sum(player => player.Packets + (player.Guest?.PacketsIn ?? 0)));

            void Register(Player player)
            {
                var (reply, error) = backend.Handle(new LoginRequest($"crowd-{player.Number:00000}", IsSeasoned: true), ref player.Ticket);
                player.Id = ((LoginReply)(reply ?? throw new InvalidOperationException($"{error}"))).PlayerId;
                if (!options.HasRooms) Pay(player);
            }

            bool IsFree(Player player) => backend.Change(player.Id, call => !call.Player.Has(MatchDesk.MatchKey));

            bool Pay(Player player)
            {
                var answer = Json.Read<PayForRaceResult>(Call(player, server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition })));
                if (answer.RaceStillOn > 0) return false;
                Call(player, server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
                return true;
            }

            string Call(Player player, Action<IServerFunctions> function)
            {
                var call = FunctionCall.Of(function).AsRequest();
                var (done, failure) = backend.Handle(call, ref player.Ticket);
                var text = ((FunctionReply?)done)?.FunctionResult ?? "{}";
                if (failure != null || text.Contains("errorDetails")) Fault($"{call.Function}: {failure?.Message}{text}");
                return text;
            }

            void Drive(int share)
            {
                using var wait = new ManualResetEventSlim();
                // Thread 1 gets players 1, 5, 9 and so on. No two threads step the same player, so
                // Live changes his fields without a lock.
                Player[] own = [.. players.Where(player => player.Number % Drivers == share)];
                while (!Volatile.Read(ref isOver))
                {
                    var now = server.Now;
                    foreach (var player in own) Live(player, now);
                    wait.Wait(20);
                }
            }

            void Live(Player player, double now)
            {
                if (player.Guest is not { } guest)
                {
                    if (now < player.Rests || !IsReady(player, now)) return;
                    guest = player.Guest = new(server.Address, server.Certificate, player.Id, player.Ticket!,
                        options.HasRooms ? GameModes.PlayWithFriends : GameModes.Exhibition, options.Line, player.Number + player.Races * 1000);
                    (player.Entered, player.HasStopped) = (now, false);
                }
                guest.Update(now);
                // Has to follow Update, which can change the stage. When Note ends the guest, the
                // local variable still points to it, but its stage is then Home or Lost, so both
                // conditions below fail.
                if (guest.At != player.Before) Note(player, guest, now);
                if (guest.At == MatchGuest.Stage.InRoom && now >= player.Rests) Meet(player, guest, now);
                // A team's cars are looked up from index 2 * Team, so team 3 uses index 6. The
                // order goes out once a race, as soon as this car's currentLap is above 0.
                if (guest is { At: MatchGuest.Stage.Racing, News: { } news } && !player.HasStopped && news.carStates[2 * guest.Team] is { currentLap: > 0 })
                {
                    player.HasStopped = true;
                    guest.Say(now, MessageType.MATCH_order_PitVehicle, new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = (short)(2 * guest.Team), changeTyre = true, tyreOption = 2 });
                }
            }

            // Opens a room or comes into it, says that he is ready, and starts once everybody is.
            void Meet(Player player, MatchGuest guest, double now)
            {
                player.Rests = now + 1;
                // Players 3, 4 and 5 all get host 3. His Code is read here from other threads than
                // his own.
                var host = players[player.Number - player.Number % RoomSize];
                if (guest.Room is not { Id: > 0, Data: { } room })
                {
                    // While the code is unknown, the host asks for a room and the others wait.
                    // Once it is known, all of them join with it, even the host if he is no longer
                    // in the room.
                    if (host.Code.Length > 0) guest.Say(now, MessageType.GROUP_command_JoinGroup, new ORDJoinGroup { groupUniqueCode = host.Code });
                    else if (player == host) guest.Say(now, MessageType.GROUP_command_CreateGroup, new ORDCreateGroup());
                    return;
                }
                if (guest.Room.Code.Length > 0) player.Code = guest.Room.Code;
                if (room.state != GroupState.Lobby) return;
                // Sent again about every second while the room is in the lobby. The host sends no
                // such message, yet the start needs three ready slots, so a room with fewer
                // players doesn't start.
                if (player != host) guest.Say(now, MessageType.GROUP_command_Ready, new ORDReadyPlayerGroup { groupID = guest.Room.Id, isPlayerReady = true });
                else if (room.slots.Count(slot => slot is { status: GroupSlotStatus.Player, isReady: true }) == RoomSize)
                    guest.Say(now, MessageType.GROUP_command_StartRace, new ORDStartRaceGroup { groupID = guest.Room.Id });
            }

            // From the flag to the prizes, and into the next race.
            bool IsReady(Player player, double now)
            {
                player.Rests = now + 1;
                // Until the match has let go of him, he can neither collect nor pay. Without
                // rooms, a player who has already paid skips this check.
                if ((player.HasToPay || options.HasRooms) && !IsFree(player)) return false;
                if (player.IsHome)
                {
                    Call(player, server => server.PostRace_ProcessResults());
                    player.Races++;
                    player.IsHome = false;
                }
                if (!player.HasToPay) return true;
                // Even a payment that succeeds returns false below, so he enters on the next
                // attempt, a second later.
                player.HasToPay = !Pay(player);
                return false;
            }

            void Note(Player player, MatchGuest guest, double now)
            {
                // This one lock also guards grids and longest, which all the threads change.
                lock (logins)
                {
                    // Takes the time anew, because now was read at the start of the round and may
                    // be too old to time a login in milliseconds.
                    if (guest.At == MatchGuest.Stage.LoggingIn) player.Greeted = server.Now;
                    else if (guest.At is MatchGuest.Stage.Joining or MatchGuest.Stage.InRoom) logins.Add((server.Now - player.Greeted) * 1000);
                    else if (guest.At == MatchGuest.Stage.Setup) grids.Add(now - player.Entered);
                    longest = Math.Max(longest, guest.LongestDatagram);
                }
                player.Before = guest.At;
                if (guest.At is not (MatchGuest.Stage.Home or MatchGuest.Stage.Lost)) return;
                (player.Bytes, player.Packets) = (player.Bytes + guest.BytesIn, player.Packets + guest.PacketsIn);
                if (guest.At == MatchGuest.Stage.Lost) Interlocked.Increment(ref lost);
                guest.Dispose();
                (player.Guest, player.IsHome, player.HasToPay) = (null, guest.At == MatchGuest.Stage.Home, !options.HasRooms);
            }
        }
        finally
        {
            // The servers declared with using in the block are already disposed of here, so the
            // folder is no longer in use by them.
            Directory.Delete(folder, recursive: true);
        }

        void Fault(string text)
        {
            lock (faults) faults.Add(text);
        }
    }

    /// <summary>Runs beside each other must not meet.</summary>
    private static IPAddress AddressOfRun() => new([127, 99, (byte)(Environment.ProcessId / 250 % 250), (byte)(Environment.ProcessId % 250 + 1)]);

    /// <summary>
    /// Counts the managed memory of the whole process, players included, after a full collection,
    /// so that garbage doesn't count.
    /// </summary>
    private static long Memory() => GC.GetTotalMemory(forceFullCollection: true);

    /// <summary>Seconds that the threads of that name have worked, whoever else is busy on this machine.</summary>
    private static double CpuOf(string name)
    {
        var ticks = 0L;
        if (!OperatingSystem.IsLinux()) return 0;
        foreach (var thread in Directory.GetDirectories("/proc/self/task"))
            try
            {
                if (!File.ReadAllText(Path.Combine(thread, "comm")).StartsWith(name)) continue;
                var text = File.ReadAllText(Path.Combine(thread, "stat"));
                // The thread's name stands in brackets and may itself contain spaces or brackets,
                // so the split starts after the last one. Fields 11 and 12 are then the time in
                // user mode and in the kernel.
                var fields = text[(text.LastIndexOf(')') + 2)..].Split(' ');
                ticks += long.Parse(fields[11]) + long.Parse(fields[12]);
            }
            catch (IOException)
            {
                // It has just ended.
            }
        // Takes 100 clock ticks as a second, so 250 ticks give 2.5.
        return ticks / 100.0;
    }
}
