using Backend;
using Career;

/// <summary>
/// Lets other games on this machine use this game's backend, so that
/// they can race each other. Opens together with the match server.
/// </summary>
public sealed class SharedBackendHost : IDisposable
{
    private const string BackendAddressFileName = "neighbours";

    private readonly Task<BackendService?> _serviceTask;

    /// <param name="profile">The folder in which other games look for this game's address.</param>
    public SharedBackendHost(GameServer server, string profile) =>
        _serviceTask = Task.Run(() => Open(server, Path.Combine(profile, BackendAddressFileName)));

    private static BackendService? Open(GameServer server, string file)
    {
        // Uses the same port as last time, so that a game that was connected finds this one again after a restart.
        var previousPort = Read(file) is { } address ? new Uri(address).Port : 0;
        foreach (var port in new[] { previousPort, 0 })
        {
            BackendService? service = null;
            try
            {
                service = new(server, new ServiceOptions { Port = port, CanNewTeamsSkipFirstSeries = true });
                File.WriteAllText(file, service.Address);
                return service;
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException
                or System.Net.Sockets.SocketException)
            {
                // Another program uses the previous port, or Windows has reserved it, so try any free port. If that
                // also fails, or if the file with the address can't be written, other games can't join this one.
                service?.Dispose();
            }
        }
        return null;
    }

    /// <summary>
    /// Reads the address of a game's backend from the file that this game writes when it lets other games connect.
    /// </summary>
    /// <returns>Null if the file doesn't exist, or doesn't contain an address on this machine.</returns>
    public static string? Read(string file)
    {
        try
        {
            return File.ReadAllText(file) is var text && Uri.TryCreate(text, UriKind.Absolute, out var address)
                && address.IsLoopback
                    ? text
                    : null;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }

    public static string? ReadAddress(string profile) => Read(Path.Combine(profile, BackendAddressFileName));

    /// <summary>Blocks until other games can connect, or until opening the backend to them has failed.</summary>
    public void WaitUntilOpen() => _serviceTask.GetAwaiter().GetResult();

    public void Dispose() => _serviceTask.GetAwaiter().GetResult()?.Dispose();
}

/// <summary>
/// The backend inside another game on this machine. Until that game is open to others, all requests wait.
/// </summary>
/// <param name="profile">The other game's profile folder.</param>
/// <param name="shouldWaitForReplies">Whether frames wait for replies; see <see cref="RemoteBackend"/>.</param>
public sealed class BackendInOtherProcess(string profile, bool shouldWaitForReplies) : IGameBackend
{
    private const int BackendSearchIntervalMilliseconds = 500, ConnectionCheckIntervalMilliseconds = 2000;

    private readonly Queue<Action<IGameBackend>> _waitingRequests = [];
    private RemoteBackend? _backend;
    private Task<string?>? _addressSearchTask;
    private long _lastContactAttemptMilliseconds = -BackendSearchIntervalMilliseconds;

    public bool IsConnected => _backend != null;
    public bool IsReachable => _backend?.IsReachable ?? true;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
        where TReply : class
    {
        if (_backend != null)
            _backend.Send(request, onReply, onError);
        else
            _waitingRequests.Enqueue(backend => backend.Send(request, onReply, onError));
    }

    public void Update()
    {
        if (_backend == null)
            FindOtherGameInstance();
        else if (!shouldWaitForReplies && _backend.IsReachable
            && Environment.TickCount64 - _lastContactAttemptMilliseconds >= ConnectionCheckIntervalMilliseconds)
        {
            // Send a request regularly. During a race, no other request would
            // notice that the other game was closed, and the cars would drive on.
            _lastContactAttemptMilliseconds = Environment.TickCount64;
            _backend.Send(new GetServerTimeRequest(), _ => { }, _ => { });
        }
        _backend?.Update();
    }

    private void FindOtherGameInstance()
    {
        if (shouldWaitForReplies) _addressSearchTask ??= Task.Run(FindAddress);
        if (_addressSearchTask != null && (shouldWaitForReplies || _addressSearchTask.IsCompleted))
        {
            if (_addressSearchTask.GetAwaiter().GetResult() is { } address)
            {
                _backend = new(address, shouldWaitForReplies);
                while (_waitingRequests.TryDequeue(out var request)) request(_backend);
            }
            _addressSearchTask = null;
        }
        else if (_addressSearchTask == null && Environment.TickCount64 - _lastContactAttemptMilliseconds
            >= BackendSearchIntervalMilliseconds)
        {
            _lastContactAttemptMilliseconds = Environment.TickCount64;
            _addressSearchTask = Task.Run(FindAddress);
        }
    }

    /// <returns>The other game's address; null while it doesn't reply.</returns>
    private async Task<string?> FindAddress()
    {
        if (SharedBackendHost.ReadAddress(profile) is not { } address) return null;
        using var client = new BackendServiceClient(address, shouldUseLongTimeout: shouldWaitForReplies);
        return (await client.Send(new GetServerTimeRequest(), null)).Error?.Code == BackendErrorCode.NotLoggedIn
            ? address
            : null;
    }

    public void EndLoginSession()
    {
        _waitingRequests.Clear();
        _backend?.EndLoginSession();
    }

    public void Dispose() => _backend?.Dispose();

    /// <summary>Shows a dialog while this game waits for the other one.</summary>
    public IEnumerator<Wait> ShowWaitingDialog()
    {
        yield return Wait.Until(() =>
            IsConnected || (UIManager.instance.dialogBoxManager is { isReady: true } dialogManager
                && !dialogManager.IsDialogOpen()));
        if (IsConnected) yield break;
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>();
        dialog?.Show(null, null, World.Current.Quit, Texts.Quit, Texts.WaitingForNeighbour,
            Texts.WaitingForNeighbourTitle);
        yield return Wait.Until(() => IsConnected);
        dialog?.Hide();
    }
}
