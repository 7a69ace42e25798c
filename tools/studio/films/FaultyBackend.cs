using Backend;
using Career;

/// <summary>
/// The game's connection to the backend, with faults that can be switched on for tests: lost or slow calls and replies.
/// </summary>
public sealed class FaultyBackend : IGameBackend
{
    public enum ConnectionFault
    {
        None,

        /// <summary>Calls don't reach the backend, so they fail.</summary>
        Silent,

        /// <summary>Calls take longer than usual.</summary>
        Late,

        /// <summary>The backend carries out each call, but its reply gets lost.</summary>
        Deaf,

        /// <summary>One call in three gets lost.</summary>
        Patchy,
    }

    private readonly IGameBackend _backend;
    private readonly List<(double Due, Action Deliver)> _delayedActions = [];
    private readonly Random _random = new(1);
    private ConnectionFault _currentFault;
    private float _delaySeconds;
    private bool _isConnectionLost;

    private FaultyBackend(IGameBackend backend) => _backend = backend;

    public static FaultyBackend Current => Services.Current.Backend as FaultyBackend
        ?? (FaultyBackend)(Services.Current.Backend = new FaultyBackend(Services.Current.Backend!));

    /// <summary>
    /// The backend server in this process. If games play together in a
    /// <see cref="GameInstanceGroup"/>, all use the server of the first game.
    /// </summary>
    public static GameServer Server => SharedServers.Current.CareerServer
        ?? ((EmbeddedBackend)(Services.Current.Backend is FaultyBackend backend
            ? backend._backend
            : Services.Current.Backend!)).Server;

    /// <summary>The match server in this process; null until it is open.</summary>
    public static MatchServer.MessageRouter? MatchServerHub => SharedServers.Current.MatchServerHub
        ?? Services.Current.EmbeddedMatchServer?.MessageRouter;

    /// <param name="seconds">
    /// Seconds until a reply arrives or, if calls get lost, until the game gives up waiting for it.
    /// </param>
    public static void Break(ConnectionFault fault = ConnectionFault.Silent, float seconds = 0)
    {
        Current._currentFault = fault;
        Current._delaySeconds = seconds;
        Current._isConnectionLost = fault == ConnectionFault.Silent && seconds == 0;
    }

    public static void Repair()
    {
        var backend = Current;
        backend._currentFault = ConnectionFault.None;
        backend._isConnectionLost = false;
        if (backend.RequestSent == null && backend._delayedActions.Count == 0)
            Services.Current.Backend = backend._backend;
    }

    public bool IsFaulty => _currentFault != ConnectionFault.None || _delayedActions.Count > 0;
    public bool IsReachable => !_isConnectionLost && _backend.IsReachable;

    /// <summary>
    /// <c>RequestSent</c> is raised when the game sends a request, <c>RequestCompleted</c>
    /// when the backend has carried it out, even if the reply gets lost.
    /// </summary>
    public event Action<object>? RequestSent, RequestCompleted;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError)
        where TReply : class
    {
        RequestSent?.Invoke(request);
        var fault = _currentFault;
        if (fault == ConnectionFault.Patchy)
            fault = _random.Next(3) == 0 ? ConnectionFault.Silent : ConnectionFault.None;
        switch (fault)
        {
            // If calls get lost and no delay is set, they fail at once, as without a connection.
            case ConnectionFault.Silent when _delaySeconds == 0:
                MainThread.Post(Fail);
                break;
            case ConnectionFault.Silent:
                Delay(Fail);
                break;
            case ConnectionFault.Late:
                Delay(() => Pass(onReply, onError));
                break;
            case ConnectionFault.Deaf:
                Pass(_ => Delay(Fail), _ => Delay(Fail));
                break;
            default:
                _isConnectionLost = false;
                Pass(onReply, onError);
                break;
        }

        void Pass(Action<TReply> onSuccess, Action<BackendError> onFailed) => _backend.Send(request, reply =>
        {
            RequestCompleted?.Invoke(request);
            onSuccess(reply);
        }, onFailed);

        void Fail()
        {
            _isConnectionLost = _currentFault != ConnectionFault.None;
            onError(new()
            {
                Code = BackendErrorCode.ServiceUnavailable, Message = "The server doesn't respond.",
                Endpoint = request.GetType().Name
            });
        }
    }

    private void Delay(Action action) => _delayedActions.Add((Clock.RealTime + _delaySeconds, action));

    public void Update()
    {
        foreach (var dueAction in _delayedActions.FindAll(one => one.Due <= Clock.RealTime))
        {
            _delayedActions.Remove(dueAction);
            dueAction.Deliver();
        }
        _backend.Update();
    }

    public void EndLoginSession()
    {
        _delayedActions.Clear();
        _backend.EndLoginSession();
    }

    public void Dispose() => _backend.Dispose();
}
