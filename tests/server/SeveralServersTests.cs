/*
 * Runs three backends and three match servers in one process on one PostgreSQL database, and
 * checks that players notice nothing when machines fail, differ in version or configuration, or
 * lose touch with each other. A test first skips itself if there is no database, then calls Start,
 * and then lets players act through Person and AddPlayer. Time stands still until RunSeconds or
 * RunUntil moves it, and only RunUntil also steps the servers and the clients. All servers write
 * to one list of log lines, which several tests expect to stay empty.
 */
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
    private sealed record Machine(GameServer Backend, Server MatchServer);

    /// <summary>
    /// xUnit creates a new instance of the class for each test, so folder, clocks, lists and
    /// database are never shared between tests.
    /// </summary>
    private readonly string _serverDataFolder = Directory.CreateTempSubdirectory("machines-").FullName;
    /// <summary>
    /// Only the third backend uses the clock that is ahead. All match servers, the storage of all
    /// backends and the simulated games use the first one.
    /// </summary>
    private readonly GameClock _clock = new(), _clockOneMinuteAhead = new();
    private readonly List<string> _logLines = [];
    /// <summary>
    /// The first list keeps all machines, so that indexes stay valid and everything can be
    /// disposed. The second has only those that RunUntil steps; a test makes a machine fail by
    /// removing it there.
    /// </summary>
    private readonly List<Machine> _machines = [], _runningMachines = [];
    private readonly List<MatchServerClient> _clients = [];
    private readonly ReplyWaiter _replyWaiter = new();
    /// <summary>
    /// Null if no PostgreSQL could be started. Start relies on it, so each test must check it
    /// before calling Start.
    /// </summary>
    private readonly PrivatePostgres? _postgres = PrivatePostgres.TryStart(Console.WriteLine);

    /// <param name="thirdMachineGameVersion">
    /// The version of the third machine's service; null if it is the same as on the other machines.
    /// </param>
    /// <param name="thirdMachinePublishedFolder">
    /// The folder with configuration that is published only for the third machine; null if there is none.
    /// </param>
    private void Start(int capacity = 100, string? thirdMachineGameVersion = null,
        string? thirdMachinePublishedFolder = null)
    {
        _clock.Hold(new DateTimeOffset(2026, 3, 4, 10, 0, 0, TimeSpan.Zero));
        // Sets the clock of the third machine a minute ahead, because
        // the clocks of several machines are never quite the same.
        _clockOneMinuteAhead.Hold(_clock.GetUtcNow().AddMinutes(1));
        // The numbers run from 1 to 3 but the list starts at 0, so the machine with number 3,
        // which has all the special settings, is _machines[2].
        for (var number = 1; number <= 3; number++)
        {
            // Each backend has its own data folder, as on separate machines; only the connection
            // string is the same. What one backend knows of another must therefore come from the
            // database.
            var backend = new GameServer(new(Path.Combine(_serverDataFolder, $"{number}"))
            {
                Clock = number == 3 ? _clockOneMinuteAhead : _clock,
                Log = _logLines.Add,
                OpenStorage = () => new PostgresStorage(_postgres!.ConnectionString, _clock),
                RequiredClientVersion =
                    number == 3 && thirdMachineGameVersion != null ? thirdMachineGameVersion : "2024.1.0",
                ConfigOverridesFolder = number == 3 ? thirdMachinePublishedFolder : null,
            });
            // The match server gets the Matches object of its own backend, and a random loopback
            // address, because all three run on one computer. With a manual clock, it advances
            // only when a test calls Step. Few laps and short stages keep the number of simulated
            // frames low.
            _machines.Add(new(backend, new(new(LoopbackAddressChooser.ChooseRandom(), backend.Matches, _clock)
            {
                HasManualClock = true, MaxPlayers = capacity, LapCount = 3, Log = _logLines.Add,
                StageDurations = new() { Setup = 3, Grid = 1, Lights = 1 }
            })));
        }
        _runningMachines.AddRange(_machines);
    }

    /// <summary>
    /// Moves both clocks by the same amount, so the third stays a minute ahead. No match server is
    /// stepped, so this alone is a time in which none of them does or reports anything.
    /// </summary>
    private void RunSeconds(double seconds)
    {
        foreach (var clock in new[] { _clock, _clockOneMinuteAhead }) clock.ShiftTime(TimeSpan.FromSeconds(seconds));
    }

    /// <summary>
    /// Simulates frames of a thirtieth of a second until the condition is met. The condition is
    /// checked first, so if it is already true, no time passes. The limit counts simulated time:
    /// 900 seconds are 27,000 frames, after which the test fails and shows the stages of the
    /// clients and the log.
    /// </summary>
    private void RunUntil(Func<bool> condition, double seconds = 900)
    {
        for (var frame = 0; !condition(); frame++)
        {
            _replyWaiter.PauseForReplies(_clients);
            Assert.True(frame < seconds * 30,
                $"{string.Join(", ", _clients.Select(client => client.CurrentStage))}\n{string.Join('\n', _logLines)}");
            RunSeconds(1 / 30.0);
            // The clocks have already moved when the servers are stepped, and the clients come
            // last, so in each frame they see the same new time as the servers.
            foreach (var machine in _runningMachines) machine.MatchServer.Step(1 / 30.0);
            foreach (var client in _clients) client.Update(_clock.GetUtcNow().ToUnixTimeMilliseconds() / 1000.0);
        }
    }

    private sealed class Person(string device)
    {
        /// <summary>
        /// A field and not a property, because HandleRequest takes it by reference. A login through
        /// any backend stores the new ticket here, and the following requests use it.
        /// </summary>
        public string? LoginTicket;
        public string Id = "";

        public T SendRequest<T>(GameServer backend, BackendRequest<T> request) where T : class
        {
            // Expects success: an error fails the test at once, so callers needn't check for one.
            // Each login also renews the ID, which is why a test that wants to compare IDs must
            // keep the old one.
            var (reply, error) = backend.HandleRequest(request, ref LoginTicket);
            Assert.Null(error);
            if (reply is LoginReply loginReply) Id = loginReply.PlayerId;
            return (T)reply!;
        }

        public void LogIn(GameServer backend) => SendRequest(backend, new LoginRequest(device, IsSeasoned: true));

        /// <summary>
        /// Returns the function's result as JSON text. Tests therefore compare with the strings
        /// "true" and "false" or search the text for a property.
        /// </summary>
        public string CallFunction(GameServer backend, Action<IServerFunctions> function) =>
            SendRequest(backend, ServerRequestBuilder.FromCall(function).ToRequest()).FunctionResult!;

        /// <summary>The match server to which the remote configuration directs the player's game.</summary>
        public VersionData GetMatchServerInfo(GameServer backend) =>
            Json.Read<Dictionary<string, VersionData?>>(SendRequest(backend, new GetTitleDataRequest(["VersionData"]))
                    .Data["VersionData"])
                .Values.First(version => version != null)!;
    }

    /// <summary>
    /// Logs in a player at this backend, pays his entry fee, and
    /// connects him to the match server that the backend names.
    /// </summary>
    private Person AddPlayer(GameServer backend, string name)
    {
        var person = new Person($"device-{name}");
        person.LogIn(backend);
        person.CallFunction(backend,
            server => server.Championship_PayForRace(new() { GameMode = (int)GameModes.Exhibition }));
        person.CallFunction(backend,
            server => server.Championship_GoRacing(new() { GameMode = (int)GameModes.Exhibition }));
        var server = person.GetMatchServerInfo(backend);
        // The connection needs the ID and the ticket from the login above. The address can be
        // parsed as an IP address because the match servers here are named by their loopback
        // addresses and not by host names.
        _clients.Add(new(IPAddress.Parse(server.ServerDns), server.ServerCertificate, person.Id, person.LoginTicket!));
        return person;
    }

    [Fact]
    public void If_one_of_three_machines_fails_its_players_get_their_fees_back_and_new_ones_use_the_other_machines()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        // With room for one player on each match server, three players must end up on three
        // different servers, so that the failure hits exactly one of them.
        Start(capacity: 1);
        var players = new List<Person>();
        // New players are directed to a match server that isn't full. So before the next player
        // joins, the previous player's server needs time to report that it is full.
        for (var i = 0; i < 3; i++)
        {
            players.Add(AddPlayer(_machines[i].Backend, $"early-{i}"));
            // The index ^1 means the client that AddPlayer has just added.
            RunUntil(() => _clients[^1].CurrentStage == MatchServerClient.Stage.Racing);
            var raceStart = _clock.UtcNow;
            RunUntil(() => _clock.UtcNow - raceStart > TimeSpan.FromSeconds(6));
        }
        Assert.All(_machines, machine => Assert.Single(machine.MatchServer.MessageRouter.Matches));

        var failedMachine = _machines[0];
        // The player on the failing server needn't be the one who logged in at that machine's
        // backend, since a backend may name any of the three servers. So the test asks a backend
        // that survives.
        var disconnectedPlayer = players.Single(person =>
            person.GetMatchServerInfo(_machines[1].Backend).ServerDns == failedMachine.MatchServer.Address.ToString());
        // From here on, RunUntil no longer steps this match server, and Dispose leaves out its
        // backend, which is disposed here already.
        _runningMachines.Remove(failedMachine);
        failedMachine.Backend.Dispose();
        var failureTime = _clock.UtcNow;
        // The failed server can't sign off. The others can only notice that its reports have
        // stopped, and 16 seconds must be enough for that.
        RunUntil(() => _clock.UtcNow - failureTime > TimeSpan.FromSeconds(16));

        // This player logs in at the third machine, but the second is asked for his server, so the
        // answer must come from shared data.
        var latePlayer = AddPlayer(_machines[2].Backend, "late");
        Assert.NotEqual(failedMachine.MatchServer.Address.ToString(),
            latePlayer.GetMatchServerInfo(_machines[1].Backend).ServerDns);
        Assert.Equal("true",
            disconnectedPlayer.CallFunction(_machines[1].Backend, server => server.Championship_HasRaceFeesToRefund()));
        // The players on the other match servers go on racing, and are still directed to their own matches.
        var otherPlayers = players.Where(person => person != disconnectedPlayer).ToArray();
        Assert.Equal(2,
            otherPlayers.Select(person => person.GetMatchServerInfo(_machines[2].Backend).ServerDns).Distinct()
                .Count());
        Assert.All(otherPlayers,
            person => Assert.Equal("false",
                person.CallFunction(_machines[1].Backend, server => server.Championship_HasRaceFeesToRefund())));
        // Players in a match can't enter a friends' lobby on another
        // server, because that would take them out of their match.
        Assert.All(otherPlayers, person => Assert.Null(_machines[2].Backend.Matches.EnterLobby(person.Id, "room")));
        // There are four clients, but the match of the disconnected player ended with his server.
        // The two unaffected players and the late one make three.
        RunUntil(() => _clients.Count(client => client.CurrentStage == MatchServerClient.Stage.Home) == 3);
        Assert.Empty(_logLines);
    }

    [Fact]
    public void Players_on_different_machines_can_meet_in_the_same_race()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        // This is the device that AddPlayer uses below for i = 2. The third player's account thus
        // exists before the first player joins, and his later login finds it instead of creating
        // it.
        new Person("device-2").LogIn(_machines[2].Backend);
        for (var i = 0; i < 3; i++)
        {
            AddPlayer(_machines[i].Backend, $"{i}");
            // Waits until the player's match server has reported that it is in use.
            var entered = _clock.UtcNow;
            RunUntil(() => _clock.UtcNow - entered > TimeSpan.FromSeconds(6));
        }
        RunUntil(() => _clients.TrueForAll(client => client.CurrentStage == MatchServerClient.Stage.Racing));
        // Being in a race isn't enough: all three clients must name the same match, although each
        // logged in at a different backend.
        Assert.Single(_clients.Select(client => client.Match!.matchUuid).Distinct());
    }

    [Fact]
    public void A_game_learns_which_match_server_it_can_also_reach_at_the_address_of_its_backend()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var player = AddPlayer(_machines[0].Backend, "player");
        foreach (var (backend, matchServer) in _machines)
        {
            // Logs the same player in at each backend in turn, which replaces his ticket, so that
            // each backend is asked with a ticket it issued itself.
            player.LogIn(backend);
            // Searches for the start of the key, so the test doesn't depend on what follows
            // GroupsServerData in it.
            var roomServers = Json.Read<PWFCodeResolverData>(player.SendRequest(backend, new GetTitleDataRequest())
                .Data.Single(entry => entry.Key.StartsWith("GroupsServerData", StringComparison.Ordinal)).Value).data;
            Assert.Equal(3, roomServers.Length);
            // Each backend lists all three servers but marks only its own. Single also fails if
            // two are marked.
            Assert.Equal($"{matchServer.Address}", roomServers.Single(server => server.IsOnBackendMachine).ipv4Address);
            var raceServer = player.GetMatchServerInfo(backend);
            // The server for races may be on any machine, so the mark must be true exactly if the
            // address is that of this backend's own match server.
            Assert.Equal(raceServer.ServerDns == $"{matchServer.Address}", raceServer.IsOnBackendMachine);
        }
    }

    [Fact]
    public void An_event_that_is_published_for_one_server_only_is_raced_on_that_server()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        // The file is written before Start, so the third backend finds it from the beginning. The
        // other two get no such folder.
        var publishedFolder = Path.Combine(_serverDataFolder, "published");
        Directory.CreateDirectory(Path.Combine(publishedFolder, "titledata"));
        File.WriteAllText(Path.Combine(publishedFolder, "titledata", "EventData.json"),
            """{ "state": 3, "data": { "id": 1, "enabled": true } }""");
        Start(thirdMachinePublishedFolder: publishedFolder);
        for (var i = 0; i < 3; i++)
        {
            var player = new Person($"device-{i}");
            player.LogIn(_machines[i].Backend);
            // The comparison works both ways: the player of the third machine must be sent to its
            // match server, and the players of the first two must not be.
            Assert.Equal(i == 2, player.GetMatchServerInfo(_machines[i].Backend).ServerDns
                == $"{_machines[2].MatchServer.Address}");
        }

        // Asks one machine which match servers follow other rules than its own. The result is
        // sorted because the order of database rows isn't part of the test.
        string[] FindOthers(int machine) =>
        [
            .. _machines[machine].Backend.Storage.Transaction(
                _machines[machine].Backend.Matches.MatchServers.FindServersWithOtherRules).Order()
        ];

        // The relation is mutual: the first machine sees only the third as different, and the
        // third sees both others.
        Assert.Equal([$"{_machines[2].MatchServer.Address}"], FindOthers(0));
        Assert.Equal(new[] { $"{_machines[0].MatchServer.Address}", $"{_machines[1].MatchServer.Address}" }.Order(),
            FindOthers(2));
    }

    [Fact]
    public void While_services_are_updated_one_by_one_no_player_is_sent_to_a_server_that_refuses_him()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        // Only the third machine demands the newer version; the first two still accept 2024.1.0.
        Start(thirdMachineGameVersion: "2024.2.0");
        var racer = AddPlayer(_machines[0].Backend, "racer");
        RunUntil(() => _clients[0].CurrentStage == MatchServerClient.Stage.Racing);
        var updatedMachine = _machines[2];
        // Joins all values of the title data, so the address of the updated server may not appear
        // in any entry, neither for races nor for lobbies.
        Assert.DoesNotContain($"{updatedMachine.MatchServer.Address}",
            string.Concat(racer.SendRequest(_machines[0].Backend, new GetTitleDataRequest()).Data.Values));

        // A player who updates his game during a race isn't led back into it, but still gets its result.
        racer.LogIn(updatedMachine.Backend);
        // The race is still running on another server, so there is nothing to refund, even though
        // this backend doesn't lead the player back into it.
        Assert.Equal("false",
            racer.CallFunction(updatedMachine.Backend, server => server.Championship_HasRaceFeesToRefund()));
        Assert.DoesNotContain("PlayerInRace",
            racer.SendRequest(updatedMachine.Backend, new GetReadOnlyDataRequest()).Data.Keys);
        RunUntil(() => _clients[0].CurrentStage == MatchServerClient.Stage.Home);
        // The condition sends a real request in each frame until the result appears. The race ran
        // on a machine with the old version, so the result reaches this backend through the
        // database. The JSON has the state as a number, hence the cast.
        RunUntil(() => racer.CallFunction(updatedMachine.Backend, server => server.PostRace_GetResultState())
            .Contains($"\"State\":{(int)RaceResultState.HasResult}"));
        Assert.Empty(_logLines);
    }

    [Fact]
    public void An_invitation_has_the_version_of_the_room_so_that_a_friend_with_another_one_is_not_asked_to_join()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start(thirdMachineGameVersion: "2024.2.0");
        Person host = new("device-host"), friend = new("device-friend");
        var (hostBackend, friendBackend) = (_machines[0].Backend, _machines[2].Backend);
        host.LogIn(hostBackend);
        friend.LogIn(friendBackend);
        Assert.NotNull(hostBackend.Matches.EnterLobby(host.Id, "room"));
        // Adds the friend directly to the host's stored account, without a request and its
        // confirmation.
        hostBackend.RunAs(host.Id,
            account => MatchBackend.GetFriends(account.Player).Add(new() { Id = friend.Id }));
        host.CallFunction(hostBackend, server => server.PushNotifications_SendGroupInvitationNotification(new()
            { groupUniqueCode = "room", targetPlayfabID = friend.Id }));
        // The friend reads the invitation from the backend with version 2024.2.0, but it must
        // carry 2024.1.0, the version of the host's backend, where the room was entered.
        Assert.Contains("\"GameVersion\":\"2024.1.0\"",
            friend.CallFunction(friendBackend, server => server.PushNotifications_GetGroupInvitations()));
    }

    [Fact]
    public void A_login_on_another_device_makes_the_old_ticket_invalid_for_all_services()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var left = new Person("device-left");
        left.LogIn(_machines[0].Backend);
        // Connects a second device with the same account, so the login below is one of the same
        // player and not of a new one.
        left.SendRequest(_machines[0].Backend, new LinkIdentityRequest("device-at-home"));
        new Person("device-at-home").LogIn(_machines[1].Backend);
        // The new login went through the second machine. The first, which issued the old ticket,
        // must learn of it from the database and not trust its own memory.
        Assert.False(_machines[0].Backend.IsLoginTicketOfPlayer(left.Id, left.LoginTicket!));
    }

    [Fact]
    public async Task A_player_who_cancels_the_deletion_of_his_account_at_the_last_moment_keeps_it()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var person = new Person("device-undecided");
        person.LogIn(_machines[0].Backend);
        person.CallFunction(_machines[0].Backend, server => server.GDPR_DeleteAccount());
        // Thirty days after the player has asked to delete his account, he can no longer
        // cancel that. On the third machine, whose clock is fast, this time is already over.
        RunSeconds(TimeSpan.FromDays(30).TotalSeconds - 30);
        // The ID is kept because the last login overwrites person.Id. The variable other needs a
        // value before the lambda captures it and sets the real task.
        var (id, other) = (person.Id, Task.CompletedTask);
        _machines[0].Backend.RunAs(id, account =>
        {
            // The deletion is cancelled inside the transaction, and the other login starts before
            // this is committed. That login runs on the machine for which the account is 30
            // seconds overdue, while 30 seconds remain here.
            new AccountFunctions(account).GDPR_RemoveDeletionRequest();
            other = Task.Run(() => new Person("device-next").LogIn(_machines[2].Backend));
            // Keeps the transaction open until the other login either waits for a lock or has
            // finished. Without this wait, the transaction could end before the two overlap, and
            // the test would prove nothing.
            while (!other.IsCompleted
                && account.Session.Query("SELECT count(*) FROM pg_locks WHERE NOT granted", row => row.GetInt64(0))[0]
                == 0) { }
        });
        // Must stay outside RunAs: the login may be waiting for a lock that is only released when
        // that transaction ends, so waiting for it inside would never finish.
        await other;
        person.LogIn(_machines[0].Backend);
        // If the account had been deleted, this device would have received a new one with another
        // ID.
        Assert.Equal(id, person.Id);
    }

    [Fact]
    public void An_outage_of_the_database_costs_no_player_his_race()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var person = AddPlayer(_machines[0].Backend, "patient");
        RunUntil(() => _clients[0].CurrentStage == MatchServerClient.Stage.Racing);
        // Any of the three servers may have been given the race. Single also makes sure that only
        // one of them runs a match.
        var machineHostingRace = _machines.Single(machine => machine.MatchServer.MessageRouter.Matches.Count == 1);
        // For a minute, no match server can report to the backend. The one that runs the player's race is the last
        // to report again. Until then, the backend must not treat the race as cancelled and offer a refund.
        RunSeconds(60);
        // False sorts before true, so the machine with the race comes last, after the two others
        // have already reported again.
        foreach (var machine in _machines.OrderBy(machine => machine == machineHostingRace))
        {
            // Steps only this server, by six seconds at once, so that it reports while the later
            // ones in the loop are still silent. The clocks stay where they are.
            machine.MatchServer.Step(6);
            person.LogIn(machine.Backend);
            Assert.Equal("false",
                person.CallFunction(machine.Backend, server => server.Championship_HasRaceFeesToRefund()));
        }
        RunUntil(() => _clients[0].CurrentStage == MatchServerClient.Stage.Home);
        RunUntil(() => machineHostingRace.MatchServer.MessageRouter.Matches.Count == 0);
        // The result must be stored in the player's account, where it waits to be processed, as
        // after a race without an outage.
        Assert.True(machineHostingRace.Backend.RunAs(person.Id,
            account => account.Player.Has(PrivateDataKeys.UnprocessedRaceResult)));
        Assert.Empty(_logLines);
    }

    [Fact]
    public void A_lobby_is_found_by_its_code_even_after_its_server_could_not_report_for_minutes()
    {
        Assert.SkipWhen(_postgres == null, "There is no PostgreSQL here.");
        Start();
        var friend = new Person("device-friend");
        var hostMachine = _machines[0];
        friend.LogIn(_machines[1].Backend);
        var code = GetCode(hostMachine);
        // Lets 180 seconds pass in 30 rounds of 6, in which only the other two machines are
        // stepped. They stay in the list, while the host's server becomes too old for it.
        for (var seconds = 0; seconds < 180; seconds += 6)
        {
            RunSeconds(6);
            foreach (var machine in _machines[1..]) machine.MatchServer.Step(6);
        }
        Assert.Null(GetCode(hostMachine));
        // One report must be enough to bring the server back, and with the same code, because
        // players may already have passed that code on to friends.
        hostMachine.MatchServer.Step(6);
        Assert.Equal(code, GetCode(hostMachine));

        // Two match servers with the same host name don't replace each other in the backend's list.
        ReportServersAndGetCodeEndings();
        // The round before this one only enters both servers in the list, so its result is
        // ignored. The two rounds from here on must agree.
        var endings = ReportServersAndGetCodeEndings();
        Assert.Equal(endings, ReportServersAndGetCodeEndings());

        // If they started at the same moment, their codes may end alike, but not for long.
        hostMachine.Backend.Storage.Transaction(session =>
        {
            // Forces the collision by writing the first server's ending over the second's in the
            // stored data. The quotes in the pattern limit the replacement to complete JSON
            // strings, so an ending that is part of a longer text stays as it is.
            session.Execute("UPDATE meta SET value = replace(value, $1, $2)", $"\"{endings[1]}\"", $"\"{endings[0]}\"");
            return true;
        });
        Assert.Distinct(ReportServersAndGetCodeEndings());

        // Reports two servers with different names, twin-0 and twin-1, but the same host name,
        // each through its own backend, and returns their endings in that order.
        string[] ReportServersAndGetCodeEndings() =>
        [
            .. _machines[1..].Select((machine, number) =>
                machine.Backend.Matches.Report(new($"twin-{number}", "club.example", "", 0, 1)))
        ];

        // Asks the second machine's backend about any machine, so the host's server is seen as
        // others see it. Returns null if the server isn't in the list.
        string? GetCode(Machine machine)
        {
            var data = friend.SendRequest(_machines[1].Backend, new GetTitleDataRequest()).Data
                .Single(entry => entry.Key.Contains("GroupsServerData")).Value;
            return Array.Find(Json.Read<PWFCodeResolverData>(data).data,
                entry => entry.ipv4Address == machine.MatchServer.Address.ToString())?.code;
        }
    }

    public void Dispose()
    {
        _clients.ForEach(client => client.Dispose());
        // Covers all machines, because a test that lets one fail disposes only its backend. If a
        // test was skipped before Start, the lists are empty and the loops do nothing.
        foreach (var machine in _machines) machine.MatchServer.Dispose();
        foreach (var machine in _runningMachines) machine.Backend.Dispose();
        // The database stops only after the backends that use it, and the folder is deleted last,
        // when no backend needs its files any more.
        _postgres?.Dispose();
        Directory.Delete(_serverDataFolder, recursive: true);
    }
}
