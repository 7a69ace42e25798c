/*
 * Queues usage events in memory, sends them in signed packages, and stores unsent ones in a file
 * between runs. Start loads and erases that file, Stop writes it, and in between Update has to be
 * called repeatedly: it first handles a finished answer, then sends the next package if the pause
 * is over. Events are either in _events or in _sending, so a failed or interrupted package can go
 * back to the front of the queue. CollectorHandler passes a request to the backend and turns the
 * reply into an HTTP status, by which Finish decides whether to retry, drop or forget the package.
 */
using System.Globalization;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

/// <summary>Under which name and with which key an installation sends.</summary>
public sealed record EnvironmentProperties(string ApiKey, string HmacKey);

/// <summary>
/// Brings events to their collector: queues them, packs neighbours into one signed text, and keeps what didn't arrive. Lives
/// on the game's thread and only while the player lets it.
/// </summary>
/// <param name="folder">Keeps the queue while the game is closed.</param>
public sealed class Tallyhorn(string? folder, string userId, HttpMessageHandler handler) : IDisposable
{
    public const int eventsPerPackage = 20, transmissionInterval = 5000;

    /// <summary>Where nothing gets through for weeks, the oldest go.</summary>
    private const int MostEvents = 5000, LargestFile = 10_000_000;

    private static readonly TimeSpan LongestPause = TimeSpan.FromMinutes(5);

    /// <summary>
    /// Both JSON texts have to be objects, because CreateBody cuts off their opening brace to put
    /// its own fields first. timeCreated is in ticks, not milliseconds.
    /// </summary>
    public sealed record Event(string globalParametersJson, string type, string json, long timeCreated);

    private readonly HttpClient _http = new(handler) { Timeout = TimeSpan.FromSeconds(30) };
    private List<Event> _events = [];
    private (List<Event> Package, Task<HttpResponseMessage> Answer)? _sending;
    /// <summary>
    /// In seconds by the same clock as the argument of Update. At 0, the first package needn't
    /// wait.
    /// </summary>
    private double _next;
    private TimeSpan _pause = TimeSpan.FromMilliseconds(transmissionInterval);
    private long _last;

    public EnvironmentProperties? Environment { get; set; }
    public string SessionId { get; set; } = "";
    public bool Started { get; private set; }

    /// <summary>Packages that the collector would never take.</summary>
    public int Dropped { get; private set; }

    public int Waiting => _events.Count + (_sending?.Package.Count ?? 0);

    private string? File => FileIn(folder);
    private static string? FileIn(string? folder) => folder == null ? null : Path.Combine(folder, "Tallyhorn.data");

    // ---- Life ----

    public void Start()
    {
        if (Started) return;
        Started = true;
        // Without a folder the path is null, for which Exists returns false, so nothing is loaded.
        if (!System.IO.File.Exists(File)) return;
        try
        {
            // Stored events go before those queued ahead of Start, which keeps the oldest first. A
            // file that is too large isn't read, but is still erased below.
            if (new FileInfo(File).Length <= LargestFile)
                _events = [.. (JsonSerializer.Deserialize<List<Event?>>(System.IO.File.ReadAllText(File)) ?? []).OfType<Event>().Where(IsWhole), .. _events];
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or JsonException)
        {
            Debug.LogWarning($"Usage events of an earlier run can't be read: {error.Message}");
        }

        // A game that is killed must not send them a second time.
        Erase(folder);
    }

    /// <summary>
    /// Null fields fail these patterns too, so a damaged entry is left out here instead of breaking
    /// CreateBody later.
    /// </summary>
    private static bool IsWhole(Event entry) => entry is { globalParametersJson: ['{', ..], type.Length: > 0, json: ['{', ..] };

    public void Stop()
    {
        if (!Started) return;
        Started = false;
        // The answer to this package won't be looked at any more, so its events count as unsent.
        if (_sending is { } sending) PutBack(sending.Package);
        _sending = null;
        if (File == null || _events.Count == 0) return;
        try
        {
            // Written under another name and then moved, so that a game killed while writing
            // leaves no half-written file under the real name.
            System.IO.File.WriteAllText(File + ".new", JsonSerializer.Serialize(_events));
            System.IO.File.Move(File + ".new", File, true);
            // Reached only if the file was written. Otherwise the events stay in memory, and a
            // later Start of this object continues with them.
            _events.Clear();
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Usage events can't be kept: {error.Message}");
        }
    }

    /// <summary>Nothing stays on this machine.</summary>
    public static void Erase(string? folder)
    {
        if (FileIn(folder) is not { } file) return;
        try
        {
            System.IO.File.Delete(file);
            // Remains if the game was killed between writing and moving.
            System.IO.File.Delete(file + ".new");
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Usage events can't be deleted: {error.Message}");
        }
    }

    /// <summary>
    /// This also disposes the handler that was passed to the constructor.
    /// </summary>
    public void Dispose() => _http.Dispose();

    // ---- Queue ----

    public void Queue(string type, string json)
    {
        // The collector tells events apart by their time.
        _last = Math.Max(Services.Current.Clock.UtcNow.Ticks, _last + TimeSpan.TicksPerMillisecond);
        // CreateBody rounds times down to milliseconds, so _last grows by at least one: two events
        // queued within millisecond 1000 get 1000 and 1001. The session is stored with the event,
        // because SessionId may change before it is sent.
        _events.Add(new(EventJson.Write([new("user_id", userId), new("session_id", SessionId)]), type, json, _last));
        if (_events.Count > MostEvents) _events.RemoveRange(0, _events.Count - MostEvents);
    }

    private List<Event> ExtractPackage()
    {
        // The queue must not be empty. A package has its global parameters only once, so it ends
        // where they change: of 30 events, the first 12 from one session, it takes 12; if all 30
        // are from one session, it takes 20.
        var count = 1;
        while (count < Math.Min(_events.Count, eventsPerPackage) && _events[count].globalParametersJson == _events[0].globalParametersJson) count++;
        var package = _events[..count];
        _events.RemoveRange(0, count);
        return package;
    }

    private void PutBack(List<Event> package) => _events.InsertRange(0, package);

    // ---- Sending ----

    /// <param name="now">Running time in seconds.</param>
    public void Update(double now)
    {
        if (_sending is ({ } package, { IsCompleted: true } answer))
        {
            _sending = null;
            Finish(package, answer);
            // Has to follow Finish, which sets the pause. The pause therefore counts from the
            // answer, not from the sending.
            _next = now + _pause.TotalSeconds;
        }
        // Only one package is under way at a time. Without an Environment events just wait in the
        // queue.
        if (!Started || _sending != null || now < _next || _events.Count == 0 || Environment is not { } environment) return;
        var next = ExtractPackage();
        _sending = (next, Post(CreateBody(next, Services.Current.Clock.UtcNow.Ticks), environment));
    }

    private Task<HttpResponseMessage> Post(string body, EnvironmentProperties environment)
    {
        var request = new HttpRequestMessage(HttpMethod.Post, $"https://{environment.ApiKey}.events.localhost/") { Content = new StringContent(body, Encoding.UTF8) };
        request.Headers.Add("Accept", "application/json");
        request.Headers.Add("apikey", environment.ApiKey);
        // The signature covers exactly the UTF-8 bytes that are sent, so the body must not be
        // changed after this.
        request.Headers.Add("checksum", Convert.ToBase64String(HMACSHA1.HashData(Encoding.UTF8.GetBytes(environment.HmacKey), Encoding.UTF8.GetBytes(body))));
        return _http.SendAsync(request);
    }

    private void Finish(List<Event> package, Task<HttpResponseMessage> answer)
    {
        // A request that failed or timed out has no status. It is treated as an unavailable
        // service, so its events are kept.
        var status = answer.IsCompletedSuccessfully ? answer.GetAwaiter().GetResult().StatusCode : HttpStatusCode.ServiceUnavailable;
        if (status is HttpStatusCode.RequestTimeout or HttpStatusCode.TooManyRequests or >= HttpStatusCode.InternalServerError)
        {
            PutBack(package);
            // Failures in a row lead to pauses of 10, 20, 40, 80, 160 and then 300 seconds. Any
            // other outcome returns to 5.
            _pause = _pause * 2 < LongestPause ? _pause * 2 : LongestPause;
            return;
        }
        _pause = TimeSpan.FromMilliseconds(transmissionInterval);
        // Other client errors would come again with the same package, so it isn't put back.
        if (status >= HttpStatusCode.BadRequest) Dropped++;
    }

    /// <summary>One line of JSON, with the events of each type together.</summary>
    public static string CreateBody(IReadOnlyCollection<Event> package, long now)
    {
        var body = new StringBuilder(128 + package.Sum(entry => 128 + entry.json.Length));
        // The package must not be empty. Without its opening brace, the stored object continues
        // the one begun here and also closes it.
        body.Append(CultureInfo.InvariantCulture, $"{{\"global_parameters\":{{\"timestamp\":{Milliseconds(now)},{package.First().globalParametersJson[1..]},\"events\":{{");
        var type = "";
        // Sorting gives each type a single array, as a JSON key shouldn't appear twice: b, a, b
        // becomes one array for a and one for b. The sort is stable, so events of a type keep
        // their order.
        foreach (var entry in package.OrderBy(entry => entry.type, StringComparer.Ordinal))
        {
            if (entry.type != type) body.Append(type == "" ? "" : "],").Append(EventJson.Quote(entry.type)).Append(":[");
            else body.Append(',');
            type = entry.type;
            body.Append(CultureInfo.InvariantCulture, $"{{\"timestamp\":{Milliseconds(entry.timeCreated)},\"event_age\":{Milliseconds(now - entry.timeCreated)}");
            // The event's own fields follow the two above. For an empty object only the closing
            // brace is left, and a comma before it would be invalid JSON.
            var rest = entry.json[1..].TrimStart();
            body.Append(rest.StartsWith('}') ? "" : ",").Append(rest);
        }
        return body.Append("]}}").ToString();

        static long Milliseconds(long ticks) => ticks / TimeSpan.TicksPerMillisecond;
    }
}

/// <summary>Hands packages to the backend that keeps the career, whichever that is, and to nobody else.</summary>
public sealed class CollectorHandler : HttpMessageHandler
{
    protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request, CancellationToken cancellationToken)
    {
        var answer = new TaskCompletionSource<HttpResponseMessage>();
        // The client cancels after its 30 seconds. A reply may still come later, so all outcomes
        // use TrySet: the first counts, and the others do nothing.
        cancellationToken.Register(() => answer.TrySetCanceled(cancellationToken));
        using var body = new StreamReader(request.Content!.ReadAsStream(cancellationToken));
        // Only the two headers and the body are passed on; the request's address isn't used.
        PlayFabUtils.Backend.Send(new Career.EventPackageRequest(Header("apikey"), Header("checksum"), body.ReadToEnd()),
            _ => answer.TrySetResult(new(HttpStatusCode.OK)), error => answer.TrySetResult(new(StatusOf(error.Code))));
        return answer.Task;

        string Header(string name) => request.Headers.GetValues(name).First();
    }

    /// <summary>Only what the collector itself has refused is lost.</summary>
    private static HttpStatusCode StatusOf(int code) => code switch
    {
        Career.BackendErrorCode.InvalidRequest => HttpStatusCode.BadRequest,
        Career.BackendErrorCode.APIClientRequestRateLimitExceeded => HttpStatusCode.TooManyRequests,
        _ => HttpStatusCode.ServiceUnavailable,
    };
}
