using System.Collections.Concurrent;
using System.Text.Json.Serialization;
using Career;
using VLTShared;

namespace Backend;

/// <summary>The running match servers, and which of them a player's game connects to.</summary>
public sealed class MatchServerRegistry(GameServer server)
{
    private const string GameVersionSettingsKey = "VersionData", RoomServersKey = "GroupsServerData";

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
    /// The match servers of this process, with their last report and its
    /// time. They count as alive even if a report didn't reach the storage.
    /// </summary>
    private readonly ConcurrentDictionary<string, (MatchServerReport Report, TimeSpan At)> _localMatchServers = [];

    private sealed class RegisteredMatchServer
    {
        public MatchServerReport Report = null!;
        public string Letters = "";

        /// <summary>When the server last reported, in milliseconds since 1970.</summary>
        public long At;

        [JsonIgnore]
        public DateTime ReportTime
        {
            get => DayAndWeekCalculator.FromMilliseconds(At);
            set => At = DayAndWeekCalculator.ToMilliseconds(value);
        }
    }

    public string Report(MatchServerReport report)
    {
        report = report with { Version = server.GameVersion, RulesHash = server.TitleData.PublishedRulesHash };
        var isFirstReport = !_localMatchServers.ContainsKey(report.Instance);
        _localMatchServers[report.Instance] = (report, server.Clock.Elapsed);
        return server.Storage.Transaction(session => StoreReport(session, report, isFirstReport));
    }

    private string StoreReport(IDatabaseSession session, MatchServerReport report, bool isFirstReport)
    {
        var (servers, aliveServers, now) = FindServers(session);
        var own = servers.Find(knownServer => knownServer.Report.Instance == report.Instance);
        // If the careers are in a file, don't store a report that hasn't changed.
        // Only this process would read it, and it has the report in memory.
        if (server.Storage is SqliteStorage && own?.Report == report) return own.Letters;
        foreach (var knownServer in servers.Where(knownServer => knownServer != own))
            // Delete match servers that have been silent for a day. When a new server reports for the first
            // time, also delete the old server at its address, which it has probably replaced. If the old
            // one still runs, because two machines have the same host name, its next report adds it again.
            if ((isFirstReport && knownServer.Report.Address == report.Address)
                || (!aliveServers.Contains(knownServer)
                    && GetTimeSinceLastReport(knownServer, now) > SilentServerDeletionDelay))
                session.Execute("DELETE FROM meta WHERE key = $1", GetStorageKey(knownServer.Report.Instance));
            // If the storage was unavailable for a while, match servers that were
            // alive before count as just seen, so that they have time to report again.
            else if (aliveServers.Contains(knownServer) && GetTimeSinceLastReport(knownServer, now) > MaxServerSilence)
            {
                knownServer.ReportTime = now;
                session.Execute("UPDATE meta SET value = $2 WHERE key = $1",
                    GetStorageKey(knownServer.Report.Instance), Json.Write(knownServer));
            }
        // Two servers that started at the same moment may have chosen the same letters.
        var roomCodeLetters = own is { Letters.Length: RoomCodes.ServerLetterCount }
            && !servers.Exists(knownServer => knownServer != own && knownServer.Letters == own.Letters)
                ? own.Letters
                : ChooseRoomCodeLetters(servers);
        session.SetDatabaseMetadata(GetStorageKey(report.Instance),
            Json.Write(new RegisteredMatchServer
                { Report = report, ReportTime = now, Letters = roomCodeLetters }));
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
            session.Execute("DELETE FROM meta WHERE key = $1", GetStorageKey(instance));
            return true;
        });
    }

    private static string GetStorageKey(string instance) => $"matchserver/{instance}";

    private static TimeSpan GetTimeSinceLastReport(RegisteredMatchServer knownServer, DateTime now) =>
        (now - knownServer.ReportTime).Duration();

    /// <summary>
    /// Finds all match servers, those that are alive, and the storage's current time. A server is alive if it
    /// has reported within the last <see cref="MaxServerSilence"/>. If no server has, the storage was probably
    /// unavailable for a while. This time is then counted back from the latest report instead of from now. For
    /// this process's own servers, the reports in its memory count, and not those in the storage.
    /// </summary>
    private (List<RegisteredMatchServer> All, List<RegisteredMatchServer> Alive, DateTime Now) FindServers(
        IDatabaseSession session)
    {
        var time = session.Time();
        var servers = session.Query("SELECT value FROM meta WHERE key LIKE 'matchserver/%'",
            row => Json.Read<RegisteredMatchServer>(row.GetString(0)));
        var now = time();
        var from = servers.Exists(knownServer => GetTimeSinceLastReport(knownServer, now) <= MaxServerSilence)
            ? now
            : servers.Select(knownServer => knownServer.ReportTime).DefaultIfEmpty().Max();
        return (servers, servers.FindAll(IsAlive), now);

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

    public IEnumerable<MatchServerReport> FindAlive(IDatabaseSession session) => _localMatchServers.Values
        .Where(own => !IsExpired(own.At)).Select(own => own.Report)
        .Concat(FindServers(session).Alive.Select(knownServer => knownServer.Report))
        .DistinctBy(report => report.Instance);

    /// <summary>
    /// Whether a match server has this server's version, and so lets in its players. While
    /// several services are updated one after the other, some still have the old version.
    /// </summary>
    public bool HasSameVersion(MatchServerReport report) => report.Version == server.GameVersion;

    /// <summary>
    /// Whether the operator has published the same events, prizes and other rules for a match
    /// server as for this one. If not, a player who enters an event here would race in another one there.
    /// </summary>
    private bool HasSameRules(MatchServerReport report) => report.RulesHash == server.TitleData.PublishedRulesHash;

    /// <summary>
    /// The addresses of running match servers that have the same version as this one, but other published rules.
    /// </summary>
    public List<string> FindServersWithOtherRules(IDatabaseSession session) =>
    [
        .. FindAlive(session).Where(knownServer => HasSameVersion(knownServer) && !HasSameRules(knownServer))
            .Select(knownServer => knownServer.Address)
    ];

    /// <summary>
    /// Adds a match server to the remote configuration: the one that
    /// has the player's match, or else one for the race that he wants.
    /// </summary>
    public Dictionary<string, string> AddToConfig(IDatabaseSession session, string player,
        Dictionary<string, string> data)
    {
        data = AddLobbyServersToConfig(session, data);
        if (!data.TryGetValue(GameVersionSettingsKey, out var text)) return data;
        var playerMatch = session.Query("SELECT value FROM data WHERE player = $1 AND key = $2",
                row => Json.Read<MatchParticipation>(row.GetString(0)), player, PrivateDataKeys.CurrentMatch.Name)
            .FirstOrDefault();
        var servers = FindAlive(session).Where(HasSameVersion).ToArray();
        if ((Array.Find(servers, knownServer => knownServer.Instance == playerMatch?.Server)
                ?? ChooseServer(session, player, Array.FindAll(servers, HasSameRules))) is not { } chosenServer)
            return data;
        var settingsByGameVersion = Json.Read<Dictionary<string, VersionData?>>(text);
        foreach (var version in settingsByGameVersion.Values)
            if (version != null)
            {
                version.ServerDns = chosenServer.Address;
                version.ServerCertificate = chosenServer.Certificate;
                version.IsOnBackendMachine = IsOnThisMachine(chosenServer);
            }
        return new(data) { [GameVersionSettingsKey] = Json.Write(settingsByGameVersion) };
    }

    private bool IsOnThisMachine(MatchServerReport report) => _localMatchServers.ContainsKey(report.Instance);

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

    // ---- Room codes ----

    /// <summary>
    /// Chooses the letters with which all room codes of a match server end. No two servers have the same letters.
    /// </summary>
    private string ChooseRoomCodeLetters(List<RegisteredMatchServer> servers)
    {
        var random = server.CreateRandom();
        while (true)
        {
            var roomCodeLetters = string.Concat(Enumerable.Range(0, RoomCodes.ServerLetterCount)
                .Select(_ => RoomCodes.Alphabet[random.Next(RoomCodes.Alphabet.Length)]));
            if (!servers.Exists(knownServer => knownServer.Letters == roomCodeLetters)) return roomCodeLetters;
        }
    }

    /// <summary>
    /// Adds the addresses of all running match servers to the remote configuration, because
    /// each can have rooms. Games find the right server by the last letters of a room's code.
    /// </summary>
    private Dictionary<string, string> AddLobbyServersToConfig(IDatabaseSession session,
        Dictionary<string, string> data)
    {
        var key = server.TitleData.GetVersionedKey(RoomServersKey);
        // The game hasn't asked for the servers of rooms.
        if (!data.ContainsKey(key)) return data;
        return new(data)
        {
            [key] = Json.Write(new PWFCodeResolverData
            {
                data =
                [
                    .. FindServers(session).Alive.Where(knownServer => HasSameVersion(knownServer.Report))
                        .Select(knownServer => new PWFCodeResolverDataEntry
                        {
                            code = knownServer.Letters,
                            ipv4Address = knownServer.Report.Address,
                            certificate = knownServer.Report.Certificate,
                            IsOnBackendMachine = IsOnThisMachine(knownServer.Report),
                        })
                ],
            }),
        };
    }
}
