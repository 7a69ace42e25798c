using System.Collections.Concurrent;
using Career;
using VLTShared;

namespace Backend;

/// <summary>The match that a player is in, with the fee that he has paid for it.</summary>
public sealed class MatchParticipation
{
    public string Id = "", Server = "";
    public PaidFee Fee = new();
    public RaceEntryTicket Ticket = new();

    /// <summary>
    /// Whether the match server runs inside the player's own game, so that the match ends when he closes it.
    /// </summary>
    public bool IsAtHome;
}

/// <summary>
/// The backend's side of races between players: sets them up for
/// the match servers, keeps the entry fees and takes the results.
/// </summary>
public sealed partial class MatchBackend(GameServer server, string? contentFolder) : IMatchServerBackend
{
    private const string MatchServerStorageKeyPrefix = "matchserver/",
        GameVersionSettingsKey = "VersionData";
    private const int MaxTeamsPerRace = 10;

    /// <summary>
    /// A match server that hasn't reported for this long counts as stopped. Its races can't be finished any more.
    /// </summary>
    private static readonly TimeSpan MaxServerSilence = TimeSpan.FromSeconds(15);

    /// <summary>
    /// All room codes of a match server end with the same letters. If the server is silent
    /// for this long, another one may get its letters. Until then, friends can still use
    /// the codes, in case the server was only asleep or cut off from the storage.
    /// </summary>
    private static readonly TimeSpan SilentServerDeletionDelay = TimeSpan.FromDays(1);

    /// <summary>
    /// How recently a player must have been active to count as online. His session
    /// stores its last use only every few minutes, so this period must be longer.
    /// </summary>
    private static readonly TimeSpan OnlinePlayerTimeout = TimeSpan.FromMinutes(8);

    private readonly Lazy<CircuitDataAsset> _circuits = new(() => Json.ReadFile<CircuitDataAsset>(
        Path.Combine(contentFolder ?? ContentFolder.Root, "bundles", "circuitdata", "CircuitData.json")));
    private readonly Lazy<ClimateDesignData> _climates = new(() =>
        ClimateDesignData.Read(RaceBalancingValues.GetBalancingFile("Climates_DesignData.xml")));

    /// <summary>
    /// The match servers of this process, with their last report and its
    /// time. They count as alive even if a report didn't reach the storage.
    /// </summary>
    private readonly ConcurrentDictionary<string, (MatchServerReport Report, TimeSpan At)> _localMatchServers = [];

    private sealed class RegisteredMatchServer
    {
        public MatchServerReport Report = null!;
        public long At;
        public string Letters = "";
    }

    // ---- Servers ----

    public string Report(MatchServerReport report)
    {
        report = report with { Version = server.GameVersion };
        var isFirstReport = !_localMatchServers.ContainsKey(report.Instance);
        _localMatchServers[report.Instance] = (report, server.Clock.Elapsed);
        return server.Storage.Transaction(session => StoreReport(session, report, isFirstReport));
    }

    private string StoreReport(IDatabaseSession session, MatchServerReport report, bool isFirstReport)
    {
        var (servers, aliveServers, now) = FindServers(session);
        var own = MatchServerStorageKeyPrefix + report.Instance;
        // If the careers are in a file, don't store a report that hasn't changed.
        // Only this process would read it, and it has the report in memory.
        if (server.Storage is SqliteStorage && servers.Find(knownServer => knownServer.Key == own).Server is { } same
            && same.Report == report)
            return same.Letters;
        foreach (var (key, knownServer) in servers.Where(knownServer => knownServer.Key != own))
            // Delete match servers that have been silent for a day. When a new server reports for the first
            // time, also delete the old server at its address, which it has probably replaced. If the old
            // one still runs, because two machines have the same host name, its next report adds it again.
            if ((isFirstReport && knownServer.Report.Address == report.Address)
                || (!aliveServers.Contains(knownServer)
                    && GetTimeSinceLastReport(knownServer, now) > SilentServerDeletionDelay))
                session.Execute("DELETE FROM meta WHERE key = $1", key);
            // If the storage was unavailable for a while, match servers that were
            // alive before count as just seen, so that they have time to report again.
            else if (aliveServers.Contains(knownServer) && GetTimeSinceLastReport(knownServer, now) > MaxServerSilence)
            {
                knownServer.At = DayAndWeekCalculator.ToMilliseconds(now);
                session.Execute("UPDATE meta SET value = $2 WHERE key = $1", key, Json.Write(knownServer));
            }
        var roomCodeLetters = ChooseRoomCodeSuffixForServer(own, servers);
        session.SetDatabaseMetadata(MatchServerStorageKeyPrefix + report.Instance,
            Json.Write(new RegisteredMatchServer
                { Report = report, At = DayAndWeekCalculator.ToMilliseconds(now), Letters = roomCodeLetters }));
        return roomCodeLetters;
    }

    /// <summary>
    /// Deletes all match servers from the storage, because they
    /// stopped with the process that had the career file open before.
    /// </summary>
    public void CloseAll() => server.Storage.Transaction(session =>
    {
        session.Execute("DELETE FROM meta WHERE key LIKE 'matchserver/%'");
        return true;
    });

    /// <summary>Removes a match server from the list. Call when the server stops.</summary>
    public void Close(string instance)
    {
        _localMatchServers.TryRemove(instance, out _);
        server.Storage.Transaction(session =>
        {
            session.Execute("DELETE FROM meta WHERE key = $1", MatchServerStorageKeyPrefix + instance);
            return true;
        });
    }

    private static List<(string Key, RegisteredMatchServer Server)> ReadServers(IDatabaseSession session) =>
        session.Query("SELECT key, value FROM meta WHERE key LIKE 'matchserver/%'",
            row => (row.GetString(0), Json.Read<RegisteredMatchServer>(row.GetString(1))));

    private static TimeSpan GetTimeSinceLastReport(RegisteredMatchServer knownServer, DateTime now) =>
        (now - DayAndWeekCalculator.FromMilliseconds(knownServer.At)).Duration();

    /// <summary>
    /// Finds all match servers, those that are alive, and the storage's current time. A server is alive if it
    /// has reported within the last <see cref="MaxServerSilence"/>. If no server has, the storage was probably
    /// unavailable for a while. This time is then counted back from the latest report instead of from now. For
    /// this process's own servers, the reports in its memory count, and not those in the storage.
    /// </summary>
    private (List<(string Key, RegisteredMatchServer Server)> All, HashSet<RegisteredMatchServer> Living, DateTime Now)
        FindServers(IDatabaseSession session)
    {
        var time = session.Time();
        var (servers, now) = (ReadServers(session), time());
        var from = servers.Exists(knownServer => GetTimeSinceLastReport(knownServer.Server, now) <= MaxServerSilence)
            ? now
            : DayAndWeekCalculator.FromMilliseconds(servers.Select(knownServer => knownServer.Server.At)
                .DefaultIfEmpty().Max());
        return (servers, [.. servers.Select(knownServer => knownServer.Server).Where(IsAlive)], now);

        bool IsAlive(RegisteredMatchServer knownServer) =>
            _localMatchServers.TryGetValue(knownServer.Report.Instance, out var own)
                ? !IsExpired(own.At)
                : GetTimeSinceLastReport(knownServer, from) <= MaxServerSilence;
    }

    /// <summary>
    /// Whether a server of this process hasn't reported for too long. Time that
    /// the machine has slept doesn't count, because its servers slept, too.
    /// </summary>
    private bool IsExpired(TimeSpan last) => server.Clock.Elapsed - last > MaxServerSilence;

    private IEnumerable<MatchServerReport> FindAliveServers(IDatabaseSession session) => _localMatchServers.Values
        .Where(own => !IsExpired(own.At)).Select(own => own.Report)
        .Concat(FindServers(session).Living.Select(knownServer => knownServer.Report))
        .DistinctBy(report => report.Instance);

    /// <summary>
    /// Whether a match server has this server's version, and so lets in its players. While
    /// several services are updated one after the other, some still have the old version.
    /// </summary>
    private bool HasSameVersion(MatchServerReport report) => report.Version == server.GameVersion;

    /// <summary>
    /// Adds a match server to the remote configuration: the one that
    /// has the player's match, or else one for the race that he wants.
    /// </summary>
    public Dictionary<string, string> AddMatchServerToConfig(IDatabaseSession session, string player,
        Dictionary<string, string> data)
    {
        data = AddLobbyServersToConfig(session, data);
        if (!data.TryGetValue(GameVersionSettingsKey, out var text)) return data;
        var playerMatch = session.Query("SELECT value FROM data WHERE player = $1 AND key = $2",
                row => Json.Read<MatchParticipation>(row.GetString(0)), player, PrivateDataKeys.CurrentMatch.Name)
            .FirstOrDefault();
        var servers = FindAliveServers(session).Where(HasSameVersion).ToArray();
        if ((Array.Find(servers, knownServer => knownServer.Instance == playerMatch?.Server)
                ?? ChooseServer(session, player, servers)) is not { } chosenServer)
            return data;
        var settingsByGameVersion = Json.Read<Dictionary<string, VersionData?>>(text);
        foreach (var version in settingsByGameVersion.Values)
            if (version != null)
            {
                version.ServerDns = chosenServer.Address;
                version.ServerCertificate = chosenServer.Certificate;
            }
        return new(data) { [GameVersionSettingsKey] = Json.Write(settingsByGameVersion) };
    }

    /// <summary>
    /// Chooses a match server for a player. All who have paid for the same race get the same
    /// one, otherwise they would never meet. Different races prefer different servers, to share
    /// the work. Players who haven't paid get the emptiest server. Full servers are skipped.
    /// </summary>
    private MatchServerReport? ChooseServer(IDatabaseSession session, string player, MatchServerReport[] servers)
    {
        var open = Array.FindAll(servers, knownServer => knownServer.Players < knownServer.Capacity);
        if (open.Length < 2 || PlayerRecord.Find(session, player, server.Clock.UtcNow) is not { } own
            || !own.Has(PrivateDataKeys.EntryFee))
            return servers.MinBy(knownServer => (double)knownServer.Players / knownServer.Capacity);
        var race = $"{own.Get(PrivateDataKeys.EntryFee).Mode} {own.CareerProgress.Series}";
        return open.MinBy(knownServer => Dice.Hash($"{race} {knownServer.Instance}"));
    }

    // ---- Players ----

    public bool IsLoginTicketOfPlayer(string id, string ticket) => server.IsLoginTicketOfPlayer(id, ticket);

    public MatchCriteria? GetMatchCriteria(string player, GameModes mode) =>
        server.RunAs(player, call => FindMatchCriteria(call, mode));

    private MatchCriteria? FindMatchCriteria(ServerFunctionCall call, GameModes mode)
    {
        if (!RaceEntryFunctions.CanRace(call, mode) || !RaceEntryFunctions.HasContractedDrivers(call, mode))
            return null;
        var ticket = call.Player.Get(PrivateDataKeys.RaceTicket);
        return mode switch
        {
            GameModes.Championship => new MatchCriteria(mode, ticket.Series, ticket.Championship, ticket.RaceIndex),
            // Check again whether the player can enter the tournament,
            // because a new day may have begun since he paid the fee.
            GameModes.Tournament => TournamentFunctions.FindEntryObstacle(call) == null
                ? new(mode, ticket.Series, -1, TournamentSchedule.At(call.Now).DayIndex)
                : null,
            GameModes.Event => WeeklyEventFunctions.CanRaceBegin(call)
                ? new(mode, ticket.Series, -1, WeeklyEventFunctions.GetTodaysRaceIndex(server))
                : null,
            _ => new(mode, ticket.Series, -1, -1),
        };
    }

    /// <remarks>
    /// Reads at most one online player more than the list contains. That
    /// is enough to find one who isn't in the list, if there is any. For the
    /// empty text in the query, see <see cref="GameServer.CountOnlinePlayers"/>.
    /// </remarks>
    public bool IsAnyPlayerOnlineExcept(IReadOnlyCollection<string> players) => server.Storage.Transaction(session =>
        session.Query(
                "SELECT DISTINCT player || '' FROM sessions WHERE used > $1 LIMIT $2", row => row.GetString(0),
                DayAndWeekCalculator.ToMilliseconds(server.Clock.UtcNow - OnlinePlayerTimeout), players.Count + 1)
            .Exists(player => !players.Contains(player)));

    // ---- Matches ----

    public MatchSetup Open(string serverInstance, string id, MatchCriteria criteria, IReadOnlyList<string> players) =>
        server.Storage.Transaction(session =>
        {
            var now = server.Clock.UtcNow;
            // Players are always locked in the same order, so that two matches never wait for each other.
            foreach (var player in players.Order(StringComparer.Ordinal)) session.LockPlayerRecord(player);
            ServerFunctionCall[] participants =
            [
                .. players.Select(id =>
                    new ServerFunctionCall(server,
                        PlayerRecord.Find(session, id, now)
                        ?? throw new InvalidOperationException($"There is no player {id}.")))
            ];
            // Leave out players whose paid fee isn't for this race any more, for example because
            // it has just been refunded. The race of a tournament is different each day. If a new
            // day has just begun, all players are left out, and the match doesn't take place.
            if (criteria.Lobby == null)
                participants = Array.FindAll(participants,
                    participant => FindMatchCriteria(participant, criteria.Mode) == criteria);
            if (participants.Length == 0) throw new NoEligiblePlayersException();
            var match = CreateMatchSetup(id, criteria, participants, out var teams);
            var host = FindAliveServers(session).FirstOrDefault(knownServer => knownServer.Instance == serverInstance);
            foreach (var participant in participants)
            {
                var (fee, ticket) = criteria.Lobby != null
                    ? EnterFriendsRace(participant, match)
                    : (participant.Player.Get(PrivateDataKeys.EntryFee),
                        participant.Player.Get(PrivateDataKeys.RaceTicket));
                if (criteria.Mode is GameModes.Tournament or GameModes.Event)
                    ticket.Started = DayAndWeekCalculator.ToMilliseconds(now);
                if (criteria.Mode == GameModes.Event)
                    ((ticket.Event, ticket.EventNumber), ticket.Lent) =
                        (WeeklyEventFunctions.GetCurrentEventOccurrence(server),
                            WeeklyEventFunctions.FindLentTeam(participant.Player));
                if (ticket.Lent == null)
                    ticket.Drivers = [.. participant.CurrentTeam.Drivers.Select(driverInCar => driverInCar.ItemId)];
                ticket.Objective = Array.Find(match.Teams, team => team.playerPlayfabID == participant.Player.Id)!
                    .sponsorObjective;
                participant.Player.Set(PrivateDataKeys.CurrentMatch,
                    new MatchParticipation
                    {
                        Id = match.Id, Server = serverInstance, Fee = fee, Ticket = ticket,
                        IsAtHome = host?.Host == participant.Player.Id
                    });
                participant.Player.Set(PrivateDataKeys.OpponentTeams, teams);
                StoreMatchToRejoin(participant, criteria.Mode, host?.Address);
                if (criteria.Lobby == null) participant.Player.Remove(PrivateDataKeys.EntryFee);
                participant.Player.Remove(PrivateDataKeys.RaceTicket);
                participant.Player.Save();
            }
            if (criteria.Lobby != null) RecordAsFriends(participants);
            return match;
        });

    /// <summary>Sets up a match: chooses its circuit, rules, opponents and weather, and builds the teams.</summary>
    /// <param name="opponentTeams">The teams as every player sees them.</param>
    private MatchSetup CreateMatchSetup(string id, MatchCriteria criteria, ServerFunctionCall[] players,
        out List<OpponentData> opponentTeams)
    {
        var content = server.Content;
        var seed = server.CreateRandom().NextUInt64() | 1;
        var random = new Dice(seed);
        var series = content.Series(criteria.Series)
            ?? throw new InvalidOperationException($"There is no series {criteria.Series}.");
        var championship = FindChampionship(criteria, series, players[0].CareerProgress);
        var tournament = criteria.Mode == GameModes.Tournament
            ? TournamentFunctions.GetRoster(server, TournamentSchedule.At(server.Clock.UtcNow).RosterID)
            : null;
        var eventData = criteria.Mode == GameModes.Event ? WeeklyEventFunctions.GetRunningEvent(server) : null;

        var raceCalendar = tournament?.races ?? eventData?.races ?? GetRaceCalendar(championship, series);
        var race = ChooseRace(criteria, raceCalendar, random);
        var circuit = _circuits.Value.Find(race.circuit, race.layout)
            ?? throw new InvalidOperationException($"There is no circuit {race.circuit}.");
        var ruleset = content.Ruleset(tournament?.ruleset ?? eventData?.ruleset
            ?? (criteria.Mode == GameModes.Championship || series.Ruleset == 0
                ? championship.Ruleset
                : series.Ruleset));
        var teamIds = ChooseTeams(players, championship, tournament != null, random);
        var teams = BuildTeams(teamIds, players, series, eventData, out opponentTeams);

        var match = new MatchSetup
        {
            Id = id,
            Criteria = criteria,
            Seed = seed,
            Circuit = race.circuit,
            Layout = race.layout,
            Length = criteria.Lobby?.Details.raceLength ?? championship.RaceLength,
            LobbyOptions = criteria.Lobby == null ? [] : Serializer.Serialize(criteria.Lobby.Options),
            Ruleset = ruleset?.id ?? 1,
            Rules = [.. ruleset?.ParseRuleFlags() ?? []],
            SimulationBalancingFileName = ruleset?.designDataXML ?? "",
            WeatherCurve = ChooseWeather(circuit, random,
                eventData is { isWet: true } ? 0 : criteria.Lobby?.Details.weatherSetup),
            ComputerTeamSkillLevels =
                Array.ConvertAll(teamIds, id => (short)RaceTeamBuilder.GetComputerTeamSkillLevel(id)),
            QualifyingPowerByTeamAndCar = Array.ConvertAll(teams,
                team => new[]
                    { team.GetQualifyingPower(0, criteria.Series), team.GetQualifyingPower(1, criteria.Series) }),
            TeamsJson = Json.Write(teamIds
                .Zip(teams, (id, team) => RaceTeamBuilder.CreateRaceDeck(id, team, criteria.Series, seed)).ToArray()),
        };
        match.Teams =
            AssignRivalsAndSponsorTargets(teamIds, match, GetSponsorTargetOffset(criteria, championship, series));
        return match;
    }

    private ChampionshipData FindChampionship(MatchCriteria criteria, SeriesData series,
        PlayerChampionshipData progress)
    {
        var id = criteria.Championship;
        if (id < 0) id = progress.HasJoinedSeries ? progress.Championship : series.Championships[0];
        return server.Content.Championship(id)!;
    }

    private List<ChampionshipData.CircuitAndLayout> GetRaceCalendar(ChampionshipData championship, SeriesData series) =>
        championship.Races.Count > 0
            ? championship.Races
            : server.Content.Championship(series.Championships[0])!.Races;

    /// <summary>
    /// The race that the room has chosen, or the given one from the calendar. Without either, a random one from there.
    /// </summary>
    private static ChampionshipData.CircuitAndLayout ChooseRace(MatchCriteria criteria,
        List<ChampionshipData.CircuitAndLayout> raceCalendar, Dice random)
    {
        if (criteria.Lobby is { Details: var roomDetails })
            return new() { circuit = roomDetails.circuitName, layout = roomDetails.circuitLayout };
        return criteria.Race >= 0 && criteria.Race < raceCalendar.Count
            ? raceCalendar[criteria.Race]
            : random.Pick(raceCalendar);
    }

    /// <summary>The IDs of the players and of the computer teams that fill the other places, in random order.</summary>
    private static string[] ChooseTeams(ServerFunctionCall[] players, ChampionshipData championship, bool isTournament,
        Dice random)
    {
        var computerTeamCount = MaxTeamsPerRace - players.Length;
        var computerTeamIds = isTournament
            ? TournamentFunctions.ChooseComputerTeams(players, championship, computerTeamCount, random)
            : [.. ComputerTeams.Ids(championship.ID)];
        random.Shuffle(computerTeamIds);
        string[] ids = [.. players.Select(player => player.Player.Id), .. computerTeamIds.Take(computerTeamCount)];
        random.Shuffle(ids);
        return ids;
    }

    /// <param name="opponentTeams">The teams as every player sees them.</param>
    private RaceTeam[] BuildTeams(string[] ids, ServerFunctionCall[] players, SeriesData series,
        EventChampionshipData? eventData, out List<OpponentData> opponentTeams)
    {
        var content = server.Content;
        var hiredDrivers = players.SelectMany(player => player.CurrentTeam.Drivers).Select(driver => driver.ItemId);
        // Where an event lends teams, each computer team gets a different one that no player has chosen.
        var eventTeams = new Queue<EventSelectTeamData>(eventData?.hasTeamSelect != true
            ? []
            : content.WeeklyEvents.EventsTeamsData
                .Where(team => !Array.Exists(players,
                    player => player.Player.Get(PlayerDataKeys.PLAYER_EVENT_LIVERY_ID) == team.liveryID)));
        var opponentTeamList = opponentTeams = [];
        return Array.ConvertAll(ids, id =>
        {
            var own = Array.Find(players, player => player.Player.Id == id);
            var deck = own == null || eventData == null ? null : WeeklyEventFunctions.FindLentTeam(own.Player);
            var team = own == null
                ? RaceTeamBuilder.BuildTeam(players[0], id, hiredDrivers)
                : RaceTeamBuilder.BuildPlayerTeam(own, own.Player, deck);
            var eventTeam = own == null && eventTeams.TryDequeue(out var free) ? free : null;
            if (eventTeam != null)
                ComputerTeams.ReplaceDrivers(team, content.Driver(eventTeam.driversCar1[0])!,
                    content.Driver(eventTeam.driversCar2[0])!);
            opponentTeamList.Add(
                RaceTeamBuilder.CreateOpponentData(content, id, team, series, own?.Player, deck, eventData));
            if (eventTeam != null) opponentTeamList[^1].ProfileInfo.LiveryID = eventTeam.liveryID;
            return team;
        });
    }

    private int GetSponsorTargetOffset(MatchCriteria criteria, ChampionshipData championship, SeriesData series)
    {
        if (criteria.Mode == GameModes.Championship) return championship.SponsorObjectiveOffset;
        // The offset takes into account whether the championship has a reversed grid. Outside a
        // championship, only races with a normal grid have a target. So use the offset of the
        // series' first championship, which has a normal grid, too.
        return server.Content.Championship(series.Championships[0])!.SponsorObjectiveOffset;
    }

    /// <summary>The teams of the race, each with its rival and its sponsor's target.</summary>
    private static RSPPlayerData[] AssignRivalsAndSponsorTargets(string[] ids, MatchSetup plan, int offset)
    {
        var criteria = plan.Criteria;
        var teams = ids.Select((id, i) => new PrepareTeamData
        {
            PlayFabId = id,
            Car1QPower = plan.QualifyingPowerByTeamAndCar[i][0], Car2QPower = plan.QualifyingPowerByTeamAndCar[i][1]
        }).ToList();
        var rivalIndices = ChooseRivalForEachTeam(plan.QualifyingPowerByTeamAndCar,
            team => criteria.Lobby != null && IsComputerTeam(ids[team]));
        return
        [
            .. ids.Select((id, i) => new RSPPlayerData
            {
                playerPlayfabID = id, isBot = IsComputerTeam(id), playerTeamIndex = (short)i,
                rivalTeamIndex = (short)rivalIndices[i],
                sponsorObjective = IsComputerTeam(id) || criteria.Lobby != null || criteria.Mode == GameModes.Event
                    ? (short)0
                    : (short)SponsorTargetRules.GetTargetPlace(teams, id, offset),
            })
        ];

        static bool IsComputerTeam(string id) => ComputerTeams.TryParseTeamID(id, out _, out _);
    }

    /// <summary>For each team the index of its rival: the team nearest to it in strength.</summary>
    /// <param name="isUnwantedRival">
    /// Whether a team becomes a rival only if no other is left, like the computer teams in races of friends.
    /// </param>
    private static int[] ChooseRivalForEachTeam(int[][] qualifyingPowerByTeamAndCar, Func<int, bool> isUnwantedRival)
    {
        int[] order =
        [
            .. Enumerable.Range(0, qualifyingPowerByTeamAndCar.Length).OrderBy(isUnwantedRival)
                .ThenBy(team => qualifyingPowerByTeamAndCar[team].Sum())
        ];
        var rivalIndices = new int[qualifyingPowerByTeamAndCar.Length];
        for (var i = 0; i < order.Length; i++) rivalIndices[order[i]] = order[Math.Min(i ^ 1, order.Length - 1)];
        return rivalIndices;
    }

    /// <param name="requestedWeather">0 for a wet race, 1 for a dry one; anything else leaves it to chance.</param>
    private int ChooseWeather(CircuitEntry circuit, Dice random, int? requestedWeather = null)
    {
        if (requestedWeather == 0) return random.Pick(GetRainyWeatherCurveIndices(circuit));
        if (requestedWeather == 1) return -1;
        var climate = _climates.Value.ClimateData[circuit.Climate];
        return climate.canRain && climate.allowableCurves.Count > 0 && random.Chance(circuit.RainChance)
            ? random.Pick(climate.allowableCurves)
            : -1;
    }

    public RSPPlayerQualifyingData[] Qualify(MatchSetup match, short[][] tyres, TyreSet.Tread tread)
    {
        var qualifyingResults = RaceFunctions.Qualify(match.Seed, server.Content.Ruleset(match.Ruleset), tread,
            match.Teams.Select((team, i) =>
                (new PlayfabQualifyingPlayerData { playfabID = team.playerPlayfabID, tyreA = tyres[i][0], tyreB = tyres[i][1] },
                    match.QualifyingPowerByTeamAndCar[i])));
        if (match.Criteria.Lobby is { Options.friendsOnly: true }) PlaceComputerTeamsLast(qualifyingResults);
        return
        [
            .. match.Teams.Select((team, i) => new RSPPlayerQualifyingData
            {
                playerPlayfabID = team.playerPlayfabID,
                playerTeamIndex = (short)i,
                car1SelectionTyre = tyres[i][0],
                car2SelectionTyre = tyres[i][1],
                car1QualifyingPower = qualifyingResults[2 * i].QPower,
                car2QualifyingPower = qualifyingResults[2 * i + 1].QPower,
                car1QualifyingPosition = qualifyingResults[2 * i].gridPos,
                car2QualifyingPosition = qualifyingResults[2 * i + 1].gridPos,
            })
        ];
    }

    // ---- The end of a match ----

    /// <summary>
    /// Settles the match for each player who is still in it. A player whose record can't be read is skipped,
    /// so that the others don't have to wait. His turn comes when the match server tries again.
    /// </summary>
    private void EndMatchForEachPlayer(MatchSetup match, Action<ServerFunctionCall, MatchParticipation> settle)
    {
        UnreadableRecordException? unreadableRecord = null;
        foreach (var team in match.Teams.Where(team => !team.isBot))
            try
            {
                server.RunAs(team.playerPlayfabID, call =>
                {
                    if (!call.Player.Has(PrivateDataKeys.CurrentMatch)
                        || call.Player.Get(PrivateDataKeys.CurrentMatch) is not { } own
                        || own.Id != match.Id)
                        return;
                    settle(call, own);
                    End(call);
                });
            }
            catch (BackendException exception) when (exception.Code == BackendErrorCode.AccountNotFound)
            {
                // The player's account was deleted during the race, so there is nothing to settle for him.
            }
            catch (UnreadableRecordException record)
            {
                unreadableRecord = record;
            }
        // A player's record couldn't be read. If it has been repaired now, throw the exception,
        // so that the match server tries again and the match is settled for him, too. If it
        // can't be repaired, the match ends without him, and only the operator can help him.
        if (unreadableRecord != null && server.Repair(unreadableRecord) == null) throw unreadableRecord;
    }

    private static void End(ServerFunctionCall call)
    {
        call.Player.Remove(PrivateDataKeys.CurrentMatch);
        call.Player.Remove(PrivateDataKeys.OpponentTeams);
        call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
    }

    public void Store(MatchSetup match, PlayfabPlayerResults results) => EndMatchForEachPlayer(match, (call, own) =>
    {
        if (Array.Find(results.Results, team => team.ID == call.Player.Id) is { } team)
        {
            var outcome = PostRaceFunctions.CreateOutcome(team, results.Results);
            if (own.Ticket.Mode == GameModes.Tournament)
                outcome.Tournament = TournamentFunctions.ScoreRace(call, own.Ticket, outcome, results.Results);
            PostRaceFunctions.StoreOutcome(call, own.Ticket, outcome);
        }
    });

    public void Cancel(MatchSetup match) => EndMatchForEachPlayer(match, RefundFee);

    /// <summary>
    /// Lets the player get back his entry fee after his match was cancelled. Stores the fee as if
    /// he were still waiting for the race. His game then finds this fee, and requests the refund.
    /// </summary>
    private static void RefundFee(ServerFunctionCall call, MatchParticipation own)
    {
        if (!call.Player.Has(PrivateDataKeys.EntryFee)) call.Player.Set(PrivateDataKeys.EntryFee, own.Fee);
    }

    public bool IsPlayerInMatch(MatchSetup match, string player) =>
        server.RunAs(player, call => IsCallerInMatch(match, call));

    private static bool IsCallerInMatch(MatchSetup match, ServerFunctionCall call) =>
        call.Player.Has(PrivateDataKeys.CurrentMatch)
        && call.Player.Get(PrivateDataKeys.CurrentMatch).Id == match.Id;

    public void RemovePlayer(MatchSetup match, string player) => server.RunAs(player, call =>
    {
        // Record that the player has given up the race. His own game reports this, too, but its call may arrive later.
        if (IsCallerInMatch(match, call)) new PostRaceFunctions(call).ForfeitRace();
    });

    /// <returns>The match that the player has left; null if he was in none.</returns>
    public static MatchParticipation? LeaveMatch(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.CurrentMatch)) return null;
        var own = call.Player.Get(PrivateDataKeys.CurrentMatch);
        if (own.Ticket.Mode == GameModes.Tournament) TournamentFunctions.RecordForfeitedRace(call, own.Ticket);
        if (own.Ticket.Mode == GameModes.Event) WeeklyEventFunctions.RecordForfeitedRace(call, own.Ticket);
        End(call);
        return own;
    }

    /// <summary>Makes the player's game return to his match when it starts.</summary>
    private static void StoreMatchToRejoin(ServerFunctionCall call, GameModes mode, string? address) => call.Player.Set(
        PlayerDataKeys.playerInRaceFlag, new PlayerReconnectNormalData
        {
            // The game only returns to a race if this is a valid IP address. If the server's address is a name, store
            // 0.0.0.0, which stands for any server. The game finds the real address in the remote configuration.
            raceFlag = true, gameMode = (int)mode,
            clusterIPAddress = System.Net.IPAddress.TryParse(address, out _) ? address : "0.0.0.0",
        });

    /// <summary>Takes the player out of a match whose server has stopped, because that match will never end.</summary>
    /// <returns>Whether the player is in no match any more.</returns>
    public bool RemoveFromStoppedMatch(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.CurrentMatch))
        {
            call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
            return true;
        }
        var own = call.Player.Get(PrivateDataKeys.CurrentMatch);
        if (FindAliveServers(call.Player.Session).FirstOrDefault(knownServer => knownServer.Instance == own.Server) is
            { } server)
        {
            if (HasSameVersion(server))
                StoreMatchToRejoin(call, own.Ticket.Mode, server.Address);
            // The player's game was updated meanwhile and can't return
            // to that server: the computer drives on without him.
            else
                call.Player.Remove(PlayerDataKeys.playerInRaceFlag);
            return false;
        }
        // If the match server ran inside the player's own game, he may have closed the
        // game because he was losing. In a tournament, the race then counts as given up,
        // otherwise he could race again. In all other cases, his entry fee is refunded.
        if (own is { IsAtHome: true, Ticket.Mode: GameModes.Tournament })
        {
            TournamentFunctions.RecordForfeitedRace(call, own.Ticket);
            call.Player.Set(PrivateDataKeys.InterruptedRace, 1);
        }
        else
            RefundFee(call, own);
        End(call);
        return true;
    }
}
