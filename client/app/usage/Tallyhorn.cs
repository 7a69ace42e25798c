using System.Globalization;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

/// <summary>The API key and the signing key with which an installation sends its usage events.</summary>
public sealed record EnvironmentProperties(string ApiKey, string HmacKey);

/// <summary>
/// Sends usage events to their collector: queues them, packs several into one signed text, and
/// keeps those that didn't arrive. Runs on the game's thread, and only with the player's consent.
/// </summary>
public sealed class Tallyhorn : IDisposable
{
    public const int eventsPerPackage = 20, transmissionInterval = 5000;

    /// <summary>
    /// At most <see cref="MaxQueuedEvents"/> events wait to be sent; if there are more, the oldest are dropped.
    /// The file with events of an earlier run is ignored if it has more than <see cref="MaxFileBytes"/> bytes.
    /// </summary>
    private const int MaxQueuedEvents = 5000, MaxFileBytes = 10_000_000;

    private static readonly TimeSpan MaxSendInterval = TimeSpan.FromMinutes(5);

    public sealed record Event(string globalParametersJson, string type, string json, long timeCreated);

    /// <param name="OnReply">Gets the reply; null for the packages that are sent regularly.</param>
    private sealed record PendingEventPackage(
        List<Event> Events,
        Task<HttpResponseMessage> ReplyTask,
        Action<TransmitResponse>? OnReply,
        bool IsPeriodicSend);

    private readonly string? _usageEventQueueFolder;
    private readonly string _userId;
    private readonly HttpClient _httpClient;
    private readonly List<PendingEventPackage> _pendingPackages = [];
    private List<Event> _events = [];
    private double _nextSendTimeSeconds;
    private TimeSpan _sendInterval = TimeSpan.FromMilliseconds(transmissionInterval);
    private long _lastEventTicks;

    /// <param name="folder">The folder that keeps the queue while the game is closed; null for none.</param>
    public Tallyhorn(string? folder, string userId, HttpMessageHandler handler)
    {
        _usageEventQueueFolder = folder;
        _userId = userId;
        _httpClient = new(handler) { Timeout = TimeSpan.FromSeconds(30) };
        ReceivedAnalyticsProperties = new(folder, Logger);
        MetricsReporter = new(_httpClient);
    }

    public TallyhornLogger Logger { get; } = new();
    public TallyhornDatadogReporter MetricsReporter { get; }
    public ServerContentPersistence ReceivedAnalyticsProperties { get; }

    /// <summary>Null until the backend has handed out a key; until then all events wait.</summary>
    private EnvironmentProperties? ApiCredentials { get; set; }
    public string SessionId { get; set; } = "";
    public bool Started { get; private set; }

    /// <summary>How many packages were dropped because the collector refused them.</summary>
    public int DroppedEventPackageCount { get; private set; }

    public int UnsentUsageEventCount =>
        _events.Count + _pendingPackages.Sum(pendingPackage => pendingPackage.Events.Count);

    private string? UsageEventQueuePath => GetUsageEventQueuePath(_usageEventQueueFolder);

    private static string? GetUsageEventQueuePath(string? folder) =>
        folder == null ? null : Path.Combine(folder, "Tallyhorn.data");

    /// <summary>
    /// Decides by chance whether to send an event of which only a percentage is needed. Doesn't use the game's
    /// random numbers. Otherwise the same seed would give another race when the player agrees to usage events.
    /// </summary>
    public static bool ShouldQueue(int percentage) =>
        percentage == 100 || RandomNumberGenerator.GetInt32(100) < percentage;

    // ---- Start and stop ----

    public void Setup(EnvironmentProperties environment)
    {
        if (ApiCredentials == null) MetricsReporter.SendCounterMetric("tech_init", .1f);
        ApiCredentials = environment;
    }

    public void Start()
    {
        if (Started) return;
        Started = true;
        if (!System.IO.File.Exists(UsageEventQueuePath)) return;
        try
        {
            if (new FileInfo(UsageEventQueuePath).Length <= MaxFileBytes)
                _events =
                [
                    .. (JsonSerializer.Deserialize<List<Event?>>(System.IO.File.ReadAllText(UsageEventQueuePath)) ?? [])
                    .OfType<Event>().Where(IsValidStoredEvent),
                    .. _events
                ];
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or JsonException)
        {
            Debug.LogWarning($"Usage events of an earlier run can't be read: {error.Message}");
        }

        // Delete the stored events now, so that they aren't sent twice
        // if the game is killed before it stores the remaining ones.
        DeleteFile(UsageEventQueuePath);
        Logger.Info($"{_events.Count} events deserialized");
    }

    /// <summary>
    /// Whether a stored event is complete and meant for this collector. Each collector
    /// has its own ID for the player, so events with another ID are dropped.
    /// </summary>
    private bool IsValidStoredEvent(Event entry) =>
        entry is { globalParametersJson: ['{', ..], type.Length: > 0, json: ['{', ..] }
        && entry.globalParametersJson.Contains(_userId);

    public void Stop()
    {
        if (!Started) return;
        Started = false;
        foreach (var pendingEventPackage in _pendingPackages.ToArray()) Requeue(pendingEventPackage);
        if (UsageEventQueuePath == null || _events.Count == 0) return;
        try
        {
            System.IO.File.WriteAllText(UsageEventQueuePath + ".new", JsonSerializer.Serialize(_events));
            System.IO.File.Move(UsageEventQueuePath + ".new", UsageEventQueuePath, true);
            _events.Clear();
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Usage events can't be saved: {error.Message}");
        }
    }

    /// <summary>
    /// Deletes the usage events that are stored on this machine and haven't been sent yet. Also
    /// deletes what the server that collects these events has told the game about the player.
    /// </summary>
    public static void DeleteStoredEvents(string? folder)
    {
        DeleteFile(GetUsageEventQueuePath(folder));
        DeleteFile(ServerContentPersistence.GetFilePath(folder));
    }

    private static void DeleteFile(string? file)
    {
        if (file == null) return;
        try
        {
            System.IO.File.Delete(file);
            System.IO.File.Delete(file + ".new");
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Usage events can't be deleted: {error.Message}");
        }
    }

    public void Dispose() => _httpClient.Dispose();

    // ---- Queue ----

    private Event Create(string type, string json)
    {
        // Each event needs a different time, because the collector identifies events by it.
        _lastEventTicks = Math.Max(Services.Current.Clock.UtcNow.Ticks, _lastEventTicks + TimeSpan.TicksPerMillisecond);
        if (SessionId == "") MetricsReporter.SendCounterMetric("invalid_event_key", 1, ("missing_key", "session_id"));
        return new(EventJson.WriteObject([new("user_id", _userId), new("session_id", SessionId)]), type, json,
            _lastEventTicks);
    }

    public void Queue(string type, string json)
    {
        var entry = Create(type, json);
        Logger.Info($"Event queued: {type} {json}");

        // The start of a session is sent at once, so that it counts even if the player closes the game right away.
        if (type is "init" or "client_init" && Started && ApiCredentials is { } environment)
            Send([entry], environment, null, false);
        else
            Queue(entry);
    }

    private void Queue(Event entry)
    {
        _events.Add(entry);
        if (_events.Count > MaxQueuedEvents) _events.RemoveRange(0, _events.Count - MaxQueuedEvents);
    }

    public void TransmitWithResponse(string type, string json, Action<TransmitResponse> callback)
    {
        var entry = Create(type, json);
        if (Started && ApiCredentials is { } environment)
        {
            Send([entry], environment, callback, false);
            return;
        }
        Queue(entry);
        callback(new(TransmitResponseError.SenderNotReady));
    }

    private List<Event> DequeueUsageEventPackage()
    {
        var count = 1;
        while (count < Math.Min(_events.Count, eventsPerPackage)
            && _events[count].globalParametersJson == _events[0].globalParametersJson)
            count++;
        var dequeuedEvents = _events[..count];
        _events.RemoveRange(0, count);
        return dequeuedEvents;
    }

    // ---- Sending ----

    /// <param name="now">Running time in seconds.</param>
    public void Update(double now)
    {
        foreach (var pendingPackage in _pendingPackages.FindAll(pendingPackage => pendingPackage.ReplyTask.IsCompleted))
        {
            ProcessPackageReply(pendingPackage);
            if (pendingPackage.IsPeriodicSend) _nextSendTimeSeconds = now + _sendInterval.TotalSeconds;
        }
        if (Started && now >= _nextSendTimeSeconds && _events.Count > 0
            && ApiCredentials is { } environment
            && !_pendingPackages.Exists(pendingPackage => pendingPackage.IsPeriodicSend))
            Send(DequeueUsageEventPackage(), environment, null, true);
    }

    private void Send(List<Event> events, EnvironmentProperties environment, Action<TransmitResponse>? callback,
        bool isScheduledSend)
    {
        Logger.Info($"Transmitting {events.Count} events");
        _pendingPackages.Add(new(events,
            Post(CreateRequestBody(events, Services.Current.Clock.UtcNow.Ticks), environment), callback,
            isScheduledSend));
    }

    private Task<HttpResponseMessage> Post(string body, EnvironmentProperties environment)
    {
        var request = new HttpRequestMessage(HttpMethod.Post, $"https://{environment.ApiKey}.events.localhost/")
            { Content = new StringContent(body, Encoding.UTF8) };
        request.Headers.Add("Accept", "application/json");
        request.Headers.Add("apikey", environment.ApiKey);
        request.Headers.Add("checksum",
            Convert.ToBase64String(HMACSHA1.HashData(Encoding.UTF8.GetBytes(environment.HmacKey),
                Encoding.UTF8.GetBytes(body))));
        return _httpClient.SendAsync(request);
    }

    /// <summary>
    /// Puts the events of a package back at the front of the queue, and
    /// reports to the package's callback that the events weren't sent.
    /// </summary>
    private void Requeue(PendingEventPackage pendingPackage)
    {
        _pendingPackages.Remove(pendingPackage);
        _events.InsertRange(0, pendingPackage.Events);
        pendingPackage.OnReply?.Invoke(new(TransmitResponseError.FailedToTransmit));
    }

    private void ProcessPackageReply(PendingEventPackage pendingPackage)
    {
        if (!pendingPackage.ReplyTask.IsCompletedSuccessfully)
        {
            Logger.Info("Unable to reach Tallyhorn server, going to requeue events");
            MetricsReporter.ReportException("Transmit",
                pendingPackage.ReplyTask.Exception?.InnerException?.GetType().Name ?? nameof(TimeoutException));
            RequeueAndWait();
            return;
        }
        using var reply = pendingPackage.ReplyTask.GetAwaiter().GetResult();
        var status = reply.StatusCode;
        Logger.Info($"The collector answered {(int)status}");
        if (status != HttpStatusCode.OK)
            MetricsReporter.SendCounterMetric("evt_http_req_status", 1, ("status_code", $"{(int)status}"));
        if (status is HttpStatusCode.RequestTimeout or HttpStatusCode.TooManyRequests
            or >= HttpStatusCode.InternalServerError)
        {
            RequeueAndWait();
            return;
        }
        _pendingPackages.Remove(pendingPackage);
        _sendInterval = TimeSpan.FromMilliseconds(transmissionInterval);
        if (status >= HttpStatusCode.BadRequest) DroppedEventPackageCount++;
        Read(reply, pendingPackage);

        void RequeueAndWait()
        {
            Requeue(pendingPackage);
            _sendInterval = _sendInterval * 2 < MaxSendInterval ? _sendInterval * 2 : MaxSendInterval;
        }
    }

    private void Read(HttpResponseMessage reply, PendingEventPackage pendingPackage)
    {
        using var text = new StreamReader(reply.Content.ReadAsStream());
        var response = ServerResponse.Read(text.ReadToEnd(), _userId,
            pendingPackage.Events.Select(entry => entry.type).ToHashSet(), Logger);
        if (response != null) ReceivedAnalyticsProperties.StoreAndNotifySubscribers(response);
        pendingPackage.OnReply?.Invoke(new(
            response == null ? TransmitResponseError.FailedToParseResponseFromServer : TransmitResponseError.None,
            response));
    }

    /// <summary>The body of a request: one line of JSON, in which the events are grouped by their type.</summary>
    public static string CreateRequestBody(IReadOnlyCollection<Event> events, long now)
    {
        var body = new StringBuilder(128 + events.Sum(entry => 128 + entry.json.Length));
        body.Append(CultureInfo.InvariantCulture,
            $"{{\"global_parameters\":{{\"timestamp\":{ToMilliseconds(now)},{events.First().globalParametersJson[1..]},\"events\":{{");
        var type = "";
        foreach (var entry in events.OrderBy(entry => entry.type, StringComparer.Ordinal))
        {
            if (entry.type != type)
                body.Append(type == "" ? "" : "],").Append(EventJson.Quote(entry.type)).Append(":[");
            else
                body.Append(',');
            type = entry.type;
            body.Append(CultureInfo.InvariantCulture,
                $"{{\"timestamp\":{ToMilliseconds(entry.timeCreated)},\"event_age\":{ToMilliseconds(now - entry.timeCreated)}");
            var remainingJson = entry.json[1..].TrimStart();
            body.Append(remainingJson.StartsWith('}') ? "" : ",").Append(remainingJson);
        }
        return body.Append("]}}").ToString();

        static long ToMilliseconds(long ticks) => ticks / TimeSpan.TicksPerMillisecond;
    }
}

/// <summary>Sends usage events only to the backend that stores the career.</summary>
public sealed class UsageEventBackendForwarder(string source) : HttpMessageHandler
{
    protected override Task<HttpResponseMessage> SendAsync(HttpRequestMessage request,
        CancellationToken cancellationToken)
    {
        var completion = new TaskCompletionSource<HttpResponseMessage>();
        cancellationToken.Register(() => completion.TrySetCanceled(cancellationToken));
        using var body = new StreamReader(request.Content!.ReadAsStream(cancellationToken));
        if (request.RequestUri!.Host == TallyhornDatadog.Host)
            PlayFabUtils.Backend.Send(new Career.EventCounterRequest(source, body.ReadToEnd()),
                _ => completion.TrySetResult(new(HttpStatusCode.OK)), OnRefused);
        else
            PlayFabUtils.Backend.Send(
                new Career.EventPackageRequest(Header("apikey"), Header("checksum"), body.ReadToEnd()),
                reply => completion.TrySetResult(new(HttpStatusCode.OK) { Content = new StringContent(reply.Answer) }),
                OnRefused);
        return completion.Task;

        void OnRefused(Career.BackendError error) => completion.TrySetResult(new(GetStatusForBackendError(error.Code)));

        string Header(string name) => request.Headers.GetValues(name).First();
    }

    /// <summary>
    /// The HTTP status for an error of the backend. The sender drops the events
    /// after a <c>BadRequest</c>, and sends them again after any other status.
    /// </summary>
    private static HttpStatusCode GetStatusForBackendError(int code) => code switch
    {
        Career.BackendErrorCode.InvalidRequest => HttpStatusCode.BadRequest,
        Career.BackendErrorCode.APIClientRequestRateLimitExceeded => HttpStatusCode.TooManyRequests,
        _ => HttpStatusCode.ServiceUnavailable,
    };
}
