using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Text;
using System.Text.Json;
using Career;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Http;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.AspNetCore.Server.Kestrel.Https;
using Microsoft.Extensions.DependencyInjection;
using Microsoft.Extensions.Hosting;
using VLTShared;

namespace Backend;

/// <summary>
/// The options of a backend service: its port and host name, its certificate, and the limits for callers.
/// </summary>
public sealed record ServiceOptions
{
    /// <summary>The port to listen on; 0 for any free port.</summary>
    public int Port { get; init; }

    /// <summary>
    /// The host name under which players' games reach the service; null if only this machine may use it.
    /// </summary>
    public string? PublicHostName { get; init; }

    /// <summary>The certificate for encrypted connections (HTTPS); null for plain HTTP.</summary>
    public ServiceCertificate? Certificate { get; init; }

    /// <summary>
    /// The highest number of calls a second from all logged-in players at one address together.
    /// Callers at that address who aren't logged in share another limit of the same size.
    /// </summary>
    public int MaxCallsPerSecondPerAddress { get; init; } = 1000;

    /// <summary>
    /// The highest number of calls a second from one player, or from
    /// one caller who isn't logged in. Only floods of calls reach it.
    /// </summary>
    public int MaxCallsPerSecondPerPlayer { get; init; } = 200;

    /// <summary>
    /// The highest number of open connections from one address. It is
    /// high because all players in a school or café share an address.
    /// </summary>
    public int MaxConnectionsPerAddress { get; init; } = 2000;

    /// <summary>
    /// The highest number of new accounts a minute from one address. Players who have an account can still log in.
    /// </summary>
    public int MaxNewAccountsPerMinute { get; init; } = 60;

    /// <summary>
    /// The highest number of new accounts a day from one address: enough
    /// for a whole school, and too few to fill the disk in a month.
    /// </summary>
    public int MaxNewAccountsPerDay { get; init; } = 1000;

    /// <summary>
    /// How many bytes of usage events are accepted from one address in a day.
    /// Each account has a limit, too, but anybody can create more accounts.
    /// </summary>
    public int MaxUsageEventBytesPerDay { get; init; } = 200_000_000;

    /// <summary>Whether new teams may skip the first series and begin in a later one.</summary>
    public bool CanNewTeamsSkipFirstSeries { get; init; }
}

/// <summary>
/// The backend for many games, over HTTP. Games post each request as JSON to a path
/// that is named after the request's type. A header contains the session's ticket.
/// </summary>
public sealed class BackendService : IDisposable
{
    private const int MaxRequestBytes = 1 << 20, MaxConnections = 20_000;
    private const string AssetBundleUrlPath = "/bundles/";
    private static readonly TimeSpan Timeout = TimeSpan.FromSeconds(10);

    /// <summary>JSON options for reading requests. A request that lacks a required value is refused.</summary>
    private static readonly JsonSerializerOptions StrictJsonOptions = new(Json.Options)
    {
        RespectRequiredConstructorParameters = true,
        RespectNullableAnnotations = true
    };

    private readonly GameServer _server;
    private readonly ServiceOptions _options;
    private readonly WebApplication _webApplication;
    private readonly AddressRateLimiter _playerRateLimiter, _anonymousRateLimiter;
    private readonly CallQuota[] _accountCreationQuotas;
    private readonly CallQuota _wrongRecoveryKeyCounter = new(TimeSpan.FromMinutes(10), int.MaxValue),
        _usageEventQuota,
        _accountExportQuota = new(TimeSpan.FromMinutes(1), 5);

    /// <summary>
    /// The limits for calls that are processed at the same time: for each player, for
    /// each address, and in total. Processing more at once wouldn't be faster, because
    /// a player's calls wait for his record anyway, and all calls share the processor.
    /// </summary>
    private readonly ConcurrencyLimiter _playerConcurrencyLimiter = new(1),
        _addressConcurrencyLimiter = new(Environment.ProcessorCount),
        _totalConcurrencyLimiter = new(4 * Environment.ProcessorCount);

    private readonly Lock _healthLock = new();
    private Task<bool> _healthCheck = Task.FromResult(true);
    private long _answeredCallCount;

    /// <summary>
    /// The service's address, which players enter in their game. If their computers don't trust the certificate,
    /// the address contains the fingerprint of its key, so that nobody else can pose as the service.
    /// </summary>
    public string Address { get; }

    /// <summary>How many calls were answered since the start.</summary>
    public long AnsweredCallCount => Interlocked.Read(ref _answeredCallCount);

    public BackendService(GameServer server, int port) : this(server, new ServiceOptions { Port = port }) { }

    /// <exception cref="IOException">The port is taken.</exception>
    public BackendService(GameServer server, ServiceOptions options)
    {
        _server = server;
        _options = options;
        _playerRateLimiter = CreateRateLimiter();
        _anonymousRateLimiter = CreateRateLimiter();
        _accountCreationQuotas =
        [
            new(TimeSpan.FromMinutes(1), options.MaxNewAccountsPerMinute),
            new(TimeSpan.FromDays(1), options.MaxNewAccountsPerDay)
        ];
        _usageEventQuota = new(TimeSpan.FromDays(1), options.MaxUsageEventBytesPerDay);

        var builder = WebApplication.CreateEmptyBuilder(new());
        builder.WebHost.UseKestrelCore().ConfigureKestrel(ConfigureWebServer);
        builder.Services.Configure<HostOptions>(host => host.ShutdownTimeout = Timeout);
        builder.Services.AddSingleton<IHostLifetime, ServiceLifetime>();
        _webApplication = builder.Build();
        _webApplication.Run(ProcessRequest);
        try
        {
            _webApplication.StartAsync().GetAwaiter().GetResult();
        }
        catch (SocketException error)
        {
            throw new IOException($"TCP port {options.Port} can't be used.", error);
        }
        Address = ServiceAddress.Create(options.PublicHostName ?? "127.0.0.1",
            new Uri(_webApplication.Urls.First()).Port, options.Certificate);
    }

    /// <summary>
    /// Keeps the web server running until it is closed. The default lifetime would
    /// intercept Ctrl+C and SIGTERM, which the program itself has to handle.
    /// </summary>
    private sealed class ServiceLifetime : IHostLifetime
    {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }

    private AddressRateLimiter CreateRateLimiter() => new(_server.Clock, _options.MaxCallsPerSecondPerAddress,
        _options.MaxCallsPerSecondPerPlayer);

    private void ConfigureWebServer(KestrelServerOptions kestrel)
    {
        var connections = new ConnectionLimiter(_options.MaxConnectionsPerAddress);
        kestrel.AddServerHeader = false;
        kestrel.Limits.MaxRequestBodySize = MaxRequestBytes;
        kestrel.Limits.MaxConcurrentConnections = MaxConnections;
        kestrel.Limits.RequestHeadersTimeout = Timeout;
        kestrel.Limits.KeepAliveTimeout = TimeSpan.FromMinutes(2);
        kestrel.Limits.MinRequestBodyDataRate = new(bytesPerSecond: 1000, gracePeriod: TimeSpan.FromSeconds(5));
        kestrel.Limits.Http2.MaxStreamsPerConnection = 32;
        // Without a host name, only this machine can connect.
        if (_options.PublicHostName == null)
            kestrel.Listen(IPAddress.Loopback, _options.Port, ConfigureListener);
        else
            kestrel.ListenAnyIP(_options.Port, ConfigureListener);

        void ConfigureListener(ListenOptions listenOptions)
        {
            listenOptions.Use(connections.CreateMiddleware);
            if (_options.Certificate is { } certificate)
                listenOptions.UseHttps(new TlsHandshakeCallbackOptions
                {
                    OnConnection = _ =>
                        new(new SslServerAuthenticationOptions
                            { ServerCertificateContext = certificate.CurrentCertificate })
                });
        }
    }

    private async Task ProcessRequest(HttpContext context)
    {
        try
        {
            var from = $"{IPAddressUtility.GetHouseholdPrefix(context.Connection.RemoteIpAddress)}";
            if (context.Request.Method == "GET")
            {
                await Show(context, from);
                return;
            }
            // When a game closes, it leaves before the replies to the player's last changes arrive. So carry out
            // the calls of a caller who has left, too, but only for a while, to keep abandoned calls from piling up.
            // A waiting login is dropped at once, because it would end the session of the player's next game.
            var isLogin = context.Request.Path == "/" + nameof(LoginRequest);
            using var abandonment = new CancellationTokenSource();
            using var departure = context.RequestAborted.Register(() =>
                abandonment.CancelAfter(isLogin ? TimeSpan.Zero : Timeout));
            var (status, text, ticket) = await HandleRequest(context.Request, from, abandonment.Token);
            context.Response.StatusCode = status;
            context.Response.ContentType = "application/json";
            if (ticket != null) context.Response.Headers["Session"] = ticket;
            var body = Encoding.UTF8.GetBytes(text);
            context.Response.ContentLength = body.Length;
            await context.Response.Body.WriteAsync(body);
        }
        catch (Microsoft.AspNetCore.Http.BadHttpRequestException error)
        {
            // The request was too long or came too slowly.
            if (!context.Response.HasStarted) context.Response.StatusCode = error.StatusCode;
        }
        catch (Exception error) when (error is IOException or OperationCanceledException)
        {
            // The caller has closed the connection. His game sends the request again.
        }
    }

    /// <summary>Answers GET requests: for bundles, and for the service's health.</summary>
    private async Task Show(HttpContext context, string from)
    {
        var path = context.Request.Path.Value!;
        if (!_anonymousRateLimiter.TryAcceptCall(from, context.Connection.Id))
            context.Response.StatusCode = 429;
        else if (path == "/health")
            context.Response.StatusCode = await IsHealthy() ? 200 : 503;
        else if (path.StartsWith(AssetBundleUrlPath, StringComparison.Ordinal)
            && _server.TitleData.FindBundleFile(path[AssetBundleUrlPath.Length..]) is { } file)
            await context.Response.SendFileAsync(file, context.RequestAborted);
        else
            context.Response.StatusCode = 404;
    }

    /// <summary>Whether the storage works. Callers who ask at the same time share one check.</summary>
    private Task<bool> IsHealthy()
    {
        lock (_healthLock)
            return _healthCheck.IsCompleted ? _healthCheck = Task.Run(_server.Storage.IsAvailable) : _healthCheck;
    }

    private async Task<(int Status, string Text, string? Ticket)> HandleRequest(HttpRequest request, string from,
        CancellationToken cancellationToken)
    {
        // Browsers don't let web pages post JSON to other addresses without
        // permission, so this check keeps web pages from calling the service.
        if (request.Method != "POST" || request.ContentType?.StartsWith("application/json") != true
            || request.ContentLength is not (>= 0 and <= MaxRequestBytes))
            return (400, "{}", null);
        if (!RequestTypes.ByName.TryGetValue(request.Path.Value!.TrimStart('/'), out var type))
            return (404, "{}", null);
        // Limit calls by player only if the server already knows the caller's ticket. Otherwise limit
        // them by connection, because anybody can make up a new ticket for each call.
        string? ticket = request.Headers["Session"];
        var player = _server.FindLoginTicketOwner(ticket);
        var caller = player ?? request.HttpContext.Connection.Id;
        if (!(player != null ? _playerRateLimiter : _anonymousRateLimiter).TryAcceptCall(from, caller))
        {
            // Wait a second before refusing the call. Callers repeat a refused call,
            // so that refusing it at once would make a flood of calls even faster.
            await Task.Delay(1000, cancellationToken);
            return CreateRateLimitReply("That is more than anybody can ask for. Try again.", type);
        }

        object body;
        try
        {
            body = await JsonSerializer.DeserializeAsync(request.Body, type, StrictJsonOptions, cancellationToken)
                ?? throw new JsonException();
            // Check the entries of lists, too, because the deserialiser
            // doesn't notice if a required value is missing there.
            RequestReader.CheckRequiredValues(body);
        }
        catch (Exception error) when (error is JsonException or RefusedException)
        {
            return (400, "{}", null);
        }

        if (IsCallOf(nameof(IServerFunctions.GDPR_ExportAccount)))
        {
            // Limit the number of account exports, because each may take
            // as long as a hundred other calls. Refused games try again.
            if (_accountExportQuota.IsUsedUp(from))
                return CreateRateLimitReply("Too many want that now. Try again in a minute.", type);
            _accountExportQuota.Count(from);
        }
        if (body is EventPackageRequest or EventCounterRequest || IsCallOf(nameof(IServerFunctions.Analytics_Log)))
        {
            // When games get this error code, they delete the usage
            // events that they wanted to send, instead of trying again.
            if (_usageEventQuota.IsUsedUp(from))
                return CreateRefusal(BackendErrorCode.InvalidRequest, "No more usage events are kept today.", type);
            _usageEventQuota.Count(from, (int)request.ContentLength);
        }

        var reply = await _playerConcurrencyLimiter.RunWithinLimit(caller, () =>
            _addressConcurrencyLimiter.RunWithinLimit(from, () =>
                _totalConcurrencyLimiter.RunWithinLimit("", () =>
                        Task.FromResult(body is LoginRequest login ? LogIn(login, from) : ExecuteRequest(body, ticket)),
                    cancellationToken), cancellationToken), cancellationToken);
        Interlocked.Increment(ref _answeredCallCount);
        if (reply.Status != 200 && (body is FindCareerRequest
            || (body is LoginRequest one && RecoveryKeys.IsRecoveryKeyIdentity(one.DeviceId))))
            await Task.Delay(Math.Min(MaxWrongKeyDelayMs, 125 << Math.Min(10, _wrongRecoveryKeyCounter.Count(from))),
                cancellationToken);
        return reply;

        bool IsCallOf(string function) => body is ExecuteFunctionRequest functionRequest
            && functionRequest.Function.StartsWith(function, StringComparison.Ordinal);
    }

    /// <summary>
    /// The longest time that the reply to a wrong recovery key is delayed, in milliseconds. The
    /// delay doubles with each wrong key from an address, so that nobody can try out many keys.
    /// </summary>
    private const int MaxWrongKeyDelayMs = 15_000;

    private (int Status, string Text, string? Ticket) ExecuteRequest(object request, string? ticket)
    {
        var (reply, error) = _server.HandleRequest(request, ref ticket);
        if (request is GetContentAddressRequest addressRequest && reply is ContentAddressReply file)
            file.Url = AssetBundleUrlPath[1..] + addressRequest.Key;
        if (error != null) return (422, Json.Write(error), null);
        return (200, Json.Write(reply), request is LoginRequest ? ticket : null);
    }

    private (int Status, string Text, string? Ticket) LogIn(LoginRequest login, string from)
    {
        if (!_options.CanNewTeamsSkipFirstSeries) login = login with { IsSeasoned = false };
        var full = login.CreateAccount && Array.Exists(_accountCreationQuotas, quota => quota.IsUsedUp(from));
        string? ticket = null;
        var (reply, error) = _server.HandleRequest(full ? login with { CreateAccount = false } : login, ref ticket);
        if (full && error?.Code == BackendErrorCode.AccountNotFound)
            return CreateRefusal(BackendErrorCode.OverLimit,
                "Too many new teams start from your network. Try again later.", typeof(LoginRequest));
        if (reply is LoginReply { NewlyCreated: true })
            foreach (var quota in _accountCreationQuotas)
                quota.Count(from);
        return error != null ? (422, Json.Write(error), null) : (200, Json.Write(reply), ticket);
    }

    private static (int, string, string?) CreateRateLimitReply(string message, Type request) =>
        CreateRefusal(BackendErrorCode.APIClientRequestRateLimitExceeded, message, request);

    private static (int, string, string?) CreateRefusal(int code, string message, Type request) =>
        (422, Json.Write(new BackendError { Code = code, Message = message, Endpoint = request.Name }), null);

    /// <summary>Accepts no more calls, and finishes those that are running.</summary>
    public void Dispose()
    {
        _webApplication.StopAsync().GetAwaiter().GetResult();
        ((IDisposable)_webApplication).Dispose();
    }
}
