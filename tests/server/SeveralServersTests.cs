using System.Net;
using Backend;
using Career;
using ServiceTool;
using VLTShared;
using Server = MatchServer.MatchServer;

namespace Tests;

/// <summary>Three machines, each with a backend and a match server. They share only a database.</summary>
public sealed class SeveralServersTests : IDisposable
{
    private sealed record Machine(GameServer Backend, Server Matches);

    private readonly string _folder = Directory.CreateTempSubdirectory("machines-").FullName;
    private readonly GameClock _clock = new(), _fast = new();
    private readonly List<string> _notes = [];
    private readonly List<Machine> _machines = [], _running = [];
    private readonly List<ProtocolClient> _clients = [];
    private readonly ReplyWaiter _patience = new();
    private readonly PrivatePostgres? _postgres = PrivatePostgres.TryStart(Console.WriteLine);

    /// <param name="newest">The version of the third machine's service; null if it is the same as the others'.</param>
    private void Start(int capacity = 100, string? newest = null)
    {
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        // The clocks of several machines are never quite the same.
        _fast.Hold(_clock.GetUtcNow().AddMinutes(1));
        for (var number = 1; number <= 3; number++)
        {
            var backend = new GameServer(new(Path.Combine(_folder, $"{number}"))
            {
                Clock = number == 3 ? _fast : _clock, Log = _notes.Add, Storage = () => new PostgresStorage(_postgres!.Address, _clock), ClientVersion = number == 3 && newest != null ? newest : "2024.1.0",
            });
            _machines.Add(new(backend, new(new(LoopbackAddress.Choose(), backend.Matches, _clock) { IsStepped = true, Capacity = capacity, Laps = 3, Log = _notes.Add, Times = new() { Setup = 3, Grid = 1, Lights = 1 } })));
        }
        _running.AddRange(_machines);
    }

    private void RunSeconds(double seconds)
    {
        foreach (var clock in new[] { _clock, _fast }) clock.Move(TimeSpan.FromSeconds(seconds));
    }

    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var frame = 0; !condition(); frame++)
        {
            _patience.Wait(_clients);
            Assert.True(frame < seconds * 30, $"{string.Join(", ", _clients.Select(client => client.CurrentStage))}\n{string.Join('\n', _notes)}");
            RunSeconds(1 / 30.0);
            foreach (var machine in _running) machine.Matches.Step(1 / 30.0);
            foreach (var client in _clients) client.Update(_clock.GetUtcNow().ToUnixTimeMilliseconds() / 1000.0);
        }
    }

    private sealed class Person(string device)
    {
        public string? Ticket;
        public string Id = "";

        public T Ask<T>(GameServer backend, BackendRequest<T> request) where T : class
        {
            var (reply, error) = backend.Handle(request, ref Ticket);
            Assert.Null(error);
            if (reply is LoginReply login) Id = login.PlayerId;
            return (T)reply!;
        }

        public void LogIn(GameServer backend) => Ask(backend, new LoginRequest(device, IsSeasoned: true));

        public string Call(GameServer backend, Action<IServerFunctions> function) => Ask(backend, FunctionCall.Of(function).AsRequest()).FunctionResult!;

        /// <summary>The match server to which the remote configuration directs the player's game.</summary>
        public VersionData Direct(GameServer backend) =>
            Json.Read<Dictionary<string, VersionData?>>(Ask(backend, new GetTitleDataRequest(["VersionData"])).Data["VersionData"]).Values.First(version => version != null)!;
    }

    /// <summary>Logs in a player who pays at this machine's backend, and joins the match server that it names.</summary>
    private Person Enter(GameServer backend, string name)
    {
        var person = new Person($"device-{name}");
        person.LogIn(backend);
        person.Call(backend, server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        person.Call(backend, server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var server = person.Direct(backend);
        _clients.Add(new(IPAddress.Parse(server.ServerDns), server.ServerCertificate, person.Id, person.Ticket!));
        return person;
    }

    [Fact]
    public void When_one_of_three_dies_its_players_get_their_fees_back_and_new_ones_go_elsewhere()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start(capacity: 1);
        var people = new List<Person>();
        // Each player is directed to a match server that isn't full, once the full ones have reported that they are.
        for (var i = 0; i < 3; i++)
        {
            people.Add(Enter(_machines[i].Backend, $"early-{i}"));
            RunUntil(() => _clients[^1].CurrentStage == ProtocolClient.Stage.Racing);
            var reported = _clock.UtcNow;
            RunUntil(() => _clock.UtcNow - reported > TimeSpan.FromSeconds(6));
        }
        Assert.All(_machines, machine => Assert.Single(machine.Matches.Hub.Matches));

        var dead = _machines[0];
        var lost = people.Single(person => person.Direct(_machines[1].Backend).ServerDns == dead.Matches.Address.ToString());
        _running.Remove(dead);
        dead.Backend.Dispose();
        var died = _clock.UtcNow;
        RunUntil(() => _clock.UtcNow - died > TimeSpan.FromSeconds(16));

        var late = Enter(_machines[2].Backend, "late");
        Assert.NotEqual(dead.Matches.Address.ToString(), late.Direct(_machines[1].Backend).ServerDns);
        Assert.Equal("true", lost.Call(_machines[1].Backend, server => server.Championship_HasRaceFeesToRefund()));
        // The players on the other match servers go on racing, and are still directed to their own matches.
        var others = people.Where(person => person != lost).ToArray();
        Assert.Equal(2, others.Select(person => person.Direct(_machines[2].Backend).ServerDns).Distinct().Count());
        Assert.All(others, person => Assert.Equal("false", person.Call(_machines[1].Backend, server => server.Championship_HasRaceFeesToRefund())));
        // They can't enter a friends' lobby on another server, because that would take them out of their match.
        Assert.All(others, person => Assert.Null(_machines[2].Backend.Matches.EnterLobby(person.Id, "room")));
        RunUntil(() => _clients.Count(client => client.CurrentStage == ProtocolClient.Stage.Home) == 3);
        Assert.Empty(_notes);
    }

    [Fact]
    public void Whoever_wants_the_same_race_meets_there_also_from_different_machines()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        new Person("device-2").LogIn(_machines[2].Backend);
        for (var i = 0; i < 3; i++)
        {
            Enter(_machines[i].Backend, $"{i}");
            // Waits until the player's match server has reported that it is in use.
            var entered = _clock.UtcNow;
            RunUntil(() => _clock.UtcNow - entered > TimeSpan.FromSeconds(6));
        }
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == ProtocolClient.Stage.Racing));
        Assert.Single(_clients.Select(client => client.Match!.matchUuid).Distinct());
    }

    [Fact]
    public void Services_that_are_updated_one_after_the_other_send_nobody_to_a_server_that_refuses_him()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start(newest: "2024.2.0");
        var racer = Enter(_machines[0].Backend, "racer");
        RunUntil(() => _clients[0].CurrentStage == ProtocolClient.Stage.Racing);
        var updated = _machines[2];
        Assert.DoesNotContain($"{updated.Matches.Address}", string.Concat(racer.Ask(_machines[0].Backend, new GetTitleDataRequest()).Data.Values));

        // A player who updates his game during a race isn't led back into it, but still gets its result.
        racer.LogIn(updated.Backend);
        Assert.Equal("false", racer.Call(updated.Backend, server => server.Championship_HasRaceFeesToRefund()));
        Assert.DoesNotContain("PlayerInRace", racer.Ask(updated.Backend, new GetReadOnlyDataRequest()).Data.Keys);
        RunUntil(() => _clients[0].CurrentStage == ProtocolClient.Stage.Home);
        RunUntil(() => racer.Call(updated.Backend, server => server.PostRace_GetResultState()).Contains($"\"State\":{(int)RaceResultState.HasResult}"));
        Assert.Empty(_notes);
    }

    [Fact]
    public void The_game_that_was_left_takes_no_race_back_through_another_service()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var left = new Person("device-left");
        left.LogIn(_machines[0].Backend);
        left.Ask(_machines[0].Backend, new LinkIdentityRequest("device-at-home"));
        new Person("device-at-home").LogIn(_machines[1].Backend);
        Assert.False(_machines[0].Backend.IsPlayer(left.Id, left.Ticket!));
    }

    [Fact]
    public async Task Whoever_keeps_his_account_at_the_last_moment_has_it_though_another_service_clears_up()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var person = new Person("device-undecided");
        person.LogIn(_machines[0].Backend);
        person.Call(_machines[0].Backend, server => server.GDPR_DeleteAccount());
        // Thirty days after the player has asked to delete his account, he can no longer
        // cancel that. On the third machine, whose clock is fast, this time is already over.
        RunSeconds(TimeSpan.FromDays(30).TotalSeconds - 30);
        var (id, other) = (person.Id, Task.CompletedTask);
        _machines[0].Backend.RunAs(id, call =>
        {
            new AccountFunctions(call).GDPR_RemoveDeletionRequest();
            other = Task.Run(() => new Person("device-next").LogIn(_machines[2].Backend));
            while (!other.IsCompleted && call.Session.Query("SELECT count(*) FROM pg_locks WHERE NOT granted", row => row.GetInt64(0))[0] == 0) { }
        });
        await other;
        person.LogIn(_machines[0].Backend);
        Assert.Equal(id, person.Id);
    }

    [Fact]
    public void A_database_that_was_away_costs_nobody_his_race()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var person = Enter(_machines[0].Backend, "patient");
        RunUntil(() => _clients[0].CurrentStage == ProtocolClient.Stage.Racing);
        var home = _machines.Single(machine => machine.Matches.Hub.Matches.Count == 1);
        // For a minute, no match server could report to the backend. The first to report again are those that don't run the player's race.
        RunSeconds(60);
        foreach (var machine in _machines.OrderBy(machine => machine == home))
        {
            machine.Matches.Step(6);
            person.LogIn(machine.Backend);
            Assert.Equal("false", person.Call(machine.Backend, server => server.Championship_HasRaceFeesToRefund()));
        }
        RunUntil(() => _clients[0].CurrentStage == ProtocolClient.Stage.Home);
        RunUntil(() => home.Matches.Hub.Matches.Count == 0);
        Assert.True(home.Backend.RunAs(person.Id, call => call.Player.Has(RaceSettlement.OutcomeKey)));
        Assert.Empty(_notes);
    }

    [Fact]
    public void A_room_is_found_by_its_code_also_after_its_server_could_not_report_for_minutes()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var (friend, home) = (new Person("device-friend"), _machines[0]);
        friend.LogIn(_machines[1].Backend);
        var code = CodeOf(home);
        for (var seconds = 0; seconds < 180; seconds += 6)
        {
            RunSeconds(6);
            foreach (var machine in _machines[1..]) machine.Matches.Step(6);
        }
        Assert.Null(CodeOf(home));
        home.Matches.Step(6);
        Assert.Equal(code, CodeOf(home));

        // Two match servers with the same host name don't replace each other in the backend's list, either.
        ReportTwins();
        Assert.Equal(ReportTwins(), ReportTwins());

        string[] ReportTwins() => [.. _machines[1..].Select((machine, number) => machine.Backend.Matches.Report(new($"twin-{number}", "club.example", "", 0, 1)))];

        string? CodeOf(Machine machine)
        {
            var data = friend.Ask(_machines[1].Backend, new GetTitleDataRequest()).Data.Single(entry => entry.Key.Contains("GroupsServerData")).Value;
            return Array.Find(Json.Read<PWFCodeResolverData>(data).data, entry => entry.ipv4Address == machine.Matches.Address.ToString())?.code;
        }
    }

    public void Dispose()
    {
        _clients.ForEach(client => client.Dispose());
        foreach (var machine in _machines) machine.Matches.Dispose();
        foreach (var machine in _running) machine.Backend.Dispose();
        _postgres?.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}
