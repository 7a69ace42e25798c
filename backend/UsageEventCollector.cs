using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Career;

namespace Backend;

/// <summary>A stored usage event: one action of a player.</summary>
public sealed record StoredUsageEvent(DateTime At, string Type, string Session, string Body);

/// <summary>
/// Stores the usage events of players who have consented. If a package is sent
/// twice, because the reply got lost, its events are stored only once.
/// </summary>
public static class UsageEventCollector
{
    private const int MaxBodyLength = 200_000,
        MaxEventsPerPackage = 20,
        MaxTypeLength = 50,
        MaxInstallationsPerPlayer = 10;

    public static UsageEventSigningKeyReply Start(IDatabaseSession session, string player, StartEventsRequest request)
    {
        if (!Guid.TryParse(request.Source, out _))
            throw CreateInvalidRequestError("The installation's ID isn't valid.");
        if (FindSigningKey(session, player, request.Source) is { } existingKey) return new() { Key = existingKey };
        if (session.Query("SELECT count(*) FROM event_sources WHERE player = $1", row => row.GetInt64(0), player)[0]
            >= MaxInstallationsPerPlayer)
            throw CreateInvalidRequestError("This player has too many installations.");
        var key = new Guid(RandomNumberGenerator.GetBytes(16)).ToString();
        session.Execute("INSERT INTO event_sources VALUES ($1, $2, $3)", player, request.Source, key);
        return new() { Key = key };
    }

    /// <summary>
    /// Deletes the usage events of an installation in all careers that were played on
    /// it, because its player has withdrawn his consent. No further proof is needed that
    /// the request is his, because only his game knows the installation's secret ID.
    /// </summary>
    public static EmptyReply DeleteEvents(IDatabaseSession session, ForgetEventsRequest request)
    {
        foreach (var player in session.Query("SELECT player FROM event_sources WHERE source = $1",
            row => row.GetString(0), request.Source))
        {
            session.LockPlayerRecord(player);
            session.Execute("DELETE FROM events WHERE player = $1 AND source = $2", player, request.Source);
        }
        session.Execute("DELETE FROM event_sources WHERE source = $1", request.Source);
        return new();
    }

    public static UsageEventPackageReply StorePackage(IDatabaseSession session, string player,
        EventPackageRequest package)
    {
        if (package.Body.Length > MaxBodyLength) throw CreateInvalidRequestError("The package is too large.");
        if (FindSigningKey(session, player, package.Source) is not { } key || !IsSigned(package, key))
            throw CreateInvalidRequestError("The package isn't signed by a known installation.");
        foreach (var entry in Read(package)) Store(session, player, package.Source, entry);
        DeleteOldEvents(session, player, package.Body.Length);
        return new()
        {
            Answer =
                $$"""{"content":[{"type":"user_property","name":"recorded_since","value":"{{GetFirstEventTime(session, player, package.Source):yyyy-MM-dd}}"}]}"""
        };
    }

    private static DateTime GetFirstEventTime(IDatabaseSession session, string player, string source) =>
        session.Query("SELECT min(at) FROM events WHERE player = $1 AND source = $2", row => row.GetTime(0), player,
            source)[0];

    /// <summary>
    /// <see cref="MaxTotalCharacters"/> limits the total length of a player's
    /// stored events. <see cref="OverheadCharactersPerEvent"/> is added to the
    /// length of each event's text, because its time and type take space, too.
    /// </summary>
    private const int MaxTotalCharacters = 10_000_000, OverheadCharactersPerEvent = 100;

    /// <param name="addedTextLength">
    /// How many characters were just added. Adding up the length of all events takes long, so it is
    /// done only after some calls, chosen at random. The more characters were added, the likelier it is.
    /// </param>
    private static void DeleteOldEvents(IDatabaseSession session, string player, int addedTextLength)
    {
        if (RandomNumberGenerator.GetInt32(MaxBodyLength) < addedTextLength)
            session.Execute(
                "DELETE FROM events WHERE player = $1 AND at <= (SELECT max(at) FROM (SELECT at, sum(length(body) + $3) OVER (ORDER BY at DESC) AS size "
                + "FROM events WHERE player = $1) AS kept WHERE size > $2)", player, MaxTotalCharacters,
                OverheadCharactersPerEvent);
    }

    private const int MaxMetricReportCharacters = 2_000;

    /// <summary>Stores a game's report on how well the sending of events works.</summary>
    public static EmptyReply Count(IDatabaseSession session, string player, EventCounterRequest counter, DateTime now)
    {
        if (counter.Body.Length > MaxMetricReportCharacters || FindSigningKey(session, player, counter.Source) == null)
            throw CreateInvalidRequestError("The counter doesn't come from a known installation.");
        string name;
        try
        {
            name = (string)JsonNode.Parse(counter.Body)!["events"]![0]!["name"]!;
        }
        catch (Exception error) when (error is JsonException or InvalidOperationException or NullReferenceException
            or ArgumentException)
        {
            throw CreateInvalidRequestError("The counter has the wrong format.");
        }
        Store(session, player, counter.Source,
            new(now, name.Length <= MaxTypeLength ? name : name[..MaxTypeLength], "", counter.Body));
        DeleteOldEvents(session, player, counter.Body.Length);
        return new();
    }

    private static void Store(IDatabaseSession session, string player, string source, StoredUsageEvent entry) =>
        session.Execute("INSERT INTO events VALUES ($1, $2, $3, $4, $5, $6) ON CONFLICT DO NOTHING", player, source,
            entry.At, entry.Type, entry.Session, entry.Body);

    private const int MaxLogEntriesPerRequest = 101;

    /// <summary>
    /// Stores the game's logs with the usage events. The logs of players who haven't consented are ignored.
    /// </summary>
    public static void Log(ServerFunctionCall call, string source, List<AnalyticsLog> logs)
    {
        var (session, player) = (call.Session, call.Player.Id);
        if (FindSigningKey(session, player, source) == null) return;
        var (timeMs, addedTextLength) = (call.NowMs, 0);
        foreach (var log in logs.Take(MaxLogEntriesPerRequest).Where(log =>
            log.category is { Length: > 0 and < MaxTypeLength } && log.json is { Length: < 10_000 }))
        {
            Store(session, player, source,
                new(DayAndWeekCalculator.FromMilliseconds(timeMs++),
                    $"log {log.category}"[..Math.Min(MaxTypeLength, log.category.Length + 4)], "", log.json));
            addedTextLength += log.json.Length;
        }
        DeleteOldEvents(session, player, addedTextLength);
    }

    public static List<StoredUsageEvent> GetEvents(IDatabaseSession session, string player) =>
        session.Query("SELECT at, type, session, body FROM events WHERE player = $1 ORDER BY at", Read, player);

    /// <summary>The tutorial steps that each installation has finished, in order.</summary>
    public static List<int[]> GetFinishedTutorialStepsByInstallation(IDatabaseSession session) =>
    [
        .. session.Query("SELECT player, source, body FROM events WHERE type = 'tutorial_step' ORDER BY at",
                row => (Player: row.GetString(0), Source: row.GetString(1),
                    Step: (int?)JsonNode.Parse(row.GetString(2))!["step_id"]))
            .GroupBy(entry => (entry.Player, entry.Source), entry => entry.Step ?? 0)
            .Select(steps => steps.Distinct().ToArray()),
    ];

    public static List<StoredUsageEvent> GetEvents(IDatabaseSession session) =>
        session.Query("SELECT at, type, session, body FROM events ORDER BY at", Read);

    private static StoredUsageEvent Read(System.Data.Common.DbDataReader row) =>
        new(row.GetTime(0), row.GetString(1), row.GetString(2), row.GetString(3));

    /// <summary>
    /// The key with which an installation signs its usage events; null if the installation is unknown. Also locks the
    /// player until the transaction ends, so that his events can't be deleted while new ones are being stored.
    /// </summary>
    private static string? FindSigningKey(IDatabaseSession session, string player, string source)
    {
        session.LockPlayerRecord(player);
        return session.Query("SELECT key FROM event_sources WHERE player = $1 AND source = $2", row => row.GetString(0),
            player, source).FirstOrDefault();
    }

    private static bool IsSigned(EventPackageRequest package, string key) => CryptographicOperations.FixedTimeEquals(
        Encoding.UTF8.GetBytes(ComputeChecksum(package.Body, key)), Encoding.UTF8.GetBytes(package.Checksum));

    public static string ComputeChecksum(string body, string key) =>
        Convert.ToBase64String(HMACSHA1.HashData(Encoding.UTF8.GetBytes(key), Encoding.UTF8.GetBytes(body)));

    /// <summary>All events of a package. If one of them is malformed, the whole package is refused.</summary>
    private static List<StoredUsageEvent> Read(EventPackageRequest package)
    {
        try
        {
            var whole = JsonNode.Parse(package.Body)!.AsObject();
            var sender = whole["global_parameters"]!.AsObject();
            if ((string?)sender["user_id"] != package.Source)
                throw CreateInvalidRequestError("The package belongs to another installation.");
            var session = (string?)sender["session_id"] ?? "";
            var events = new List<StoredUsageEvent>();
            foreach (var (type, list) in whole["events"]!.AsObject())
            foreach (var entry in list!.AsArray())
            {
                var body = entry!.AsObject();
                var eventTime = new DateTime((long)body["timestamp"]! * TimeSpan.TicksPerMillisecond, DateTimeKind.Utc);
                body.Remove("timestamp");
                body.Remove("event_age");
                events.Add(new(eventTime, type, session, body.ToJsonString()));
            }
            if (events.Count > MaxEventsPerPackage || session.Length > 36
                || events.Exists(entry => entry.Type.Length is 0 or > MaxTypeLength))
                throw CreateInvalidRequestError("The package has the wrong format.");
            return events;
        }
        catch (Exception error) when (error is JsonException or InvalidOperationException or FormatException
            or NullReferenceException or ArgumentException or OverflowException)
        {
            throw CreateInvalidRequestError("The package has the wrong format.");
        }
    }

    private static BackendException CreateInvalidRequestError(string reason) =>
        new(BackendErrorCode.InvalidRequest, reason);
}
