using System.Net;
using Backend;
using Career;
using VLTShared;

namespace ServiceTool;

/// <summary>
/// Simulates many days of a service as fast as the machine can. Every day all players race, and the
/// service is killed once, during the race or after it. The database is also unavailable for a minute,
/// or a page of its file is damaged. The players' careers then show whether anything was lost.
/// </summary>
public sealed class EnduranceTest : IDisposable
{
    private const double FrameSeconds = 1 / 30.0, DatabaseOutageSeconds = 60, MaxRaceSeconds = 900;

    private static readonly DateTimeOffset FirstDay = new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero);

    public sealed record Report(int Races, int RefundCount, List<string> Faults);

    private sealed class Player(int number)
    {
        public readonly string DeviceId = $"days-{number:00000}";
        public string? LoginTicket;
        public string Id = "";
        public MatchServerClient? MatchClient;
        public int Races, Money, EntryFee;
    }

    private readonly GameClock _clock = new();
    private readonly PrivatePostgres? _postgres;
    private readonly Player[] _players;
    private readonly List<string> _faults = [];
    private string _careerFolder = "";
    private GameServer _backend = null!;
    private MatchServer.MatchServer _matchServer = null!;
    private int _refundCount;

    private EnduranceTest(int players, PrivatePostgres? postgres)
    {
        _postgres = postgres;
        _players = [.. Enumerable.Range(0, players).Select(number => new Player(number))];
        _clock.Hold(FirstDay);
        Start(null);
        foreach (var player in _players)
        {
            LogIn(player, isNew: true);
            _backend.MakeRich(player.Id);
            player.Money = _backend.RunAs(player.Id, call => call.Player.Money);
        }
    }

    /// <param name="postgres">The database server; null to keep careers in a file.</param>
    public static Report Run(int players, int days, PrivatePostgres? postgres, Action<string>? reportProgress = null)
    {
        using var run = new EnduranceTest(players, postgres);
        for (var day = 0; day < days; day++)
        {
            run.SimulateDay(day);
            reportProgress?.Invoke(
                $"day {day + 1}: {run._players.Sum(player => player.Races)} races, {run._refundCount} fees given back, {run._faults.Count} faults");
        }
        return new(run._players.Sum(player => player.Races), run._refundCount, run._faults);
    }

    private void SimulateDay(int day)
    {
        _clock.Hold(FirstDay.AddDays(day));
        foreach (var player in _players)
        {
            LogIn(player);
            // A new day can bring the player some money. So it is no fault
            // if he has more than the evening before, only if he has less.
            player.Money = Math.Max(player.Money, _backend.RunAs(player.Id, call => call.Player.Money));
        }
        var isServiceKilledInRace = day % 2 == 1;
        Race();
        // Interrupts the database after 20 to 95 seconds, a different
        // time each day, so that different parts of the race are tested.
        SimulateSeconds(20 + day % 4 * 25);
        InterruptDatabase();
        if (isServiceKilledInRace)
        {
            SimulateServerCrash();
            foreach (var player in _players)
            {
                LogIn(player);
                // If the race's result was stored before the service was killed, the player
                // gets his prizes. Otherwise, he gets his fee back.
                if (HasStoredKey(player, PrivateDataKeys.UnprocessedRaceResult))
                    CollectPrizes(player);
                else if (Call(player, server => server.Championship_HasRaceFeesToRefund()))
                {
                    Call(player, server => server.Championship_RefundRaceFees());
                    _refundCount++;
                }
                else
                    ReportFault(player, "has neither race nor fee");
                Compare(player);
            }
            Race();
        }
        RunUntil(() => Array.TrueForAll(_players, player => !HasStoredKey(player, PrivateDataKeys.CurrentMatch)),
            "results");
        if (!isServiceKilledInRace) SimulateServerCrash();
        foreach (var player in _players)
        {
            LogIn(player);
            CollectPrizes(player);
            Compare(player);
        }
    }

    private void Race()
    {
        foreach (var player in _players)
        {
            Call(player, server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
            player.EntryFee = player.Money - _backend.RunAs(player.Id, call => call.Player.Money);
            Call(player, server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
            player.MatchClient?.Dispose();
            player.MatchClient = new(_matchServer.Address, _matchServer.Certificate, player.Id, player.LoginTicket!);
        }
        RunUntil(
            () => Array.TrueForAll(_players,
                player => player.MatchClient!.CurrentStage >= MatchServerClient.Stage.Racing), "the start");
    }

    /// <summary>
    /// Stops the database for a while, or damages its file. Then logs in all players
    /// again, and checks that the race of each player is still stored.
    /// </summary>
    private void InterruptDatabase()
    {
        if (_postgres == null)
            CareerFileCorruptor.DamageLoginSessionTable(_backend, _careerFolder);
        else
        {
            _postgres.Kill();
            SimulateSeconds(DatabaseOutageSeconds);
            _postgres.Start();
        }
        foreach (var player in _players)
        {
            LogIn(player);
            if (!HasStoredKey(player, PrivateDataKeys.CurrentMatch)
                && !HasStoredKey(player, PrivateDataKeys.UnprocessedRaceResult))
                ReportFault(player, "lost his race with the database");
        }
    }

    private void CollectPrizes(Player player)
    {
        if (!HasStoredKey(player, PrivateDataKeys.UnprocessedRaceResult))
        {
            ReportFault(player, "has no result");
            return;
        }
        player.Money += Call(player, server => server.PostRace_ProcessResults()).RewardsResult.RewardsDelta.MN!.Value
            - player.EntryFee;
        player.Races++;
    }

    private void Compare(Player player)
    {
        var (races, money) = _backend.RunAs(player.Id, call => (call.Player.Statistics["Races"], call.Player.Money));
        if ((races, money) != (player.Races, player.Money))
            ReportFault(player, $"has {races} races and {money}, not {player.Races} and {player.Money}");
        player.Races = races;
        player.Money = money;
    }

    private void ReportFault(Player player, string message) =>
        _faults.Add($"{_clock.UtcNow:yyyy-MM-dd HH:mm:ss}: {player.DeviceId} {message}.");

    // ---- the service ----

    private void Start(IPAddress? address)
    {
        if (_careerFolder == "") _careerFolder = Directory.CreateTempSubdirectory("undercut-days-").FullName;
        _backend = new(new(_careerFolder)
        {
            Clock = _clock, Log = ReportUnexpectedErrors,
            OpenStorage = _postgres == null ? null : () => new PostgresStorage(_postgres.ConnectionString, _clock)
        });
        _matchServer = new(new(address ?? LoopbackAddressChooser.ChooseRandom(), _backend.Matches, _clock)
        {
            HasManualClock = true,
            LapCount = 3,
            StageDurations = new() { Setup = 3, Grid = 1, Lights = 1 },
            Log = ReportUnexpectedErrors,
        });

        void ReportUnexpectedErrors(string text)
        {
            if (text.Contains("unexpected error")) _faults.Add(text);
        }
    }

    /// <summary>
    /// Restarts the service as if it had been killed. The new service starts with a copy of
    /// the career files that was made before the old service could close them properly.
    /// </summary>
    private void SimulateServerCrash()
    {
        var address = _matchServer.Address;
        var left = Directory.CreateTempSubdirectory("undercut-days-").FullName;
        var previousFolder = _careerFolder;
        foreach (var file in Directory.GetFiles(previousFolder, SqliteStorage.FileName + "*"))
            File.Copy(file, Path.Combine(left, Path.GetFileName(file)));
        _backend.Dispose();
        _matchServer.Dispose();
        Directory.Delete(previousFolder, recursive: true);
        _careerFolder = left;
        Start(address);
    }

    private void SimulateSeconds(double seconds)
    {
        for (var end = _clock.UtcNow.AddSeconds(seconds); _clock.UtcNow < end;) Step();
    }

    private void Step()
    {
        _clock.ShiftTime(TimeSpan.FromSeconds(FrameSeconds));
        _matchServer.Step(FrameSeconds);
        foreach (var player in _players)
            player.MatchClient?.Update(_clock.GetUtcNow().ToUnixTimeMilliseconds() / 1000.0);
    }

    private void RunUntil(Func<bool> condition, string description)
    {
        for (var frame = 0; frame % 30 > 0 || !condition(); frame++)
        {
            if (frame * FrameSeconds > MaxRaceSeconds)
                throw new TimeoutException(
                    $"Nobody comes to {description}: {string.Join(", ", _players.Select(player => player.MatchClient?.CurrentStage))}");
            Step();
        }
    }

    // ---- its players ----

    private void LogIn(Player player, bool isNew = false)
    {
        var login = SendRequest(player, new LoginRequest(player.DeviceId, IsSeasoned: true));
        if (login.NewlyCreated != isNew) ReportFault(player, "lost his career");
        player.Id = login.PlayerId;
    }

    private bool HasStoredKey(Player player, PlayerDataKey key) =>
        _backend.RunAs(player.Id, call => call.Player.Has(key));

    private TReply SendRequest<TReply>(Player player, BackendRequest<TReply> request) where TReply : class
    {
        using var neverSetEvent = new ManualResetEventSlim();
        for (var attempt = 0;; attempt++)
        {
            var (reply, error) = _backend.HandleRequest(request, ref player.LoginTicket);
            if (error == null) return (TReply)reply!;
            if (!BackendErrorCode.IsTransient(error.Code) || attempt > HeadlessPlayer.MaxCallAttempts)
                throw new CallRefusedException(request.GetType().Name, error.ToString());
            neverSetEvent.Wait(50);
        }
    }

    private T Call<T>(Player player, Func<IServerFunctions, T> function) =>
        Json.Read<T>(SendRequest(player, ServerRequestBuilder.FromCall(server => function(server)).ToRequest())
            .GetResultOrThrow());

    private void Call(Player player, Action<IServerFunctions> function) =>
        SendRequest(player, ServerRequestBuilder.FromCall(function).ToRequest()).GetResultOrThrow();

    public void Dispose()
    {
        foreach (var player in _players) player.MatchClient?.Dispose();
        _matchServer.Dispose();
        _backend.Dispose();
        Directory.Delete(_careerFolder, recursive: true);
    }
}
