using Backend;
using Career;

/// <summary>The game's connection to the backend, which can be made bad on purpose.</summary>
public sealed class FaultyBackend : IGameBackend
{
    public enum Trouble
    {
        None,

        /// <summary>Calls don't reach the backend, and fail.</summary>
        Silent,

        /// <summary>Calls take longer than usual.</summary>
        Late,

        /// <summary>The backend carries out each call, but its reply gets lost.</summary>
        Deaf,

        /// <summary>One call in three gets lost.</summary>
        Patchy,
    }

    private readonly IGameBackend _backend;
    private readonly List<(double Due, Action Deliver)> _underway = [];
    private readonly Random _luck = new(1);
    private Trouble _trouble;
    private float _seconds;
    private bool _isLost;

    private FaultyBackend(IGameBackend backend) => _backend = backend;

    public static FaultyBackend Current => Services.Current.Backend as FaultyBackend ?? (FaultyBackend)(Services.Current.Backend = new FaultyBackend(Services.Current.Backend!));

    /// <summary>The backend server in this process: that of this game, or of the first game in its <see cref="GameGroup"/>.</summary>
    public static GameServer Server => Services.Current.SharedServer ?? ((EmbeddedBackend)(Services.Current.Backend is FaultyBackend backend ? backend._backend : Services.Current.Backend!)).Server;

    /// <summary>The match server in this process; null until it is open.</summary>
    public static MatchServer.Hub? Matches => Services.Current.SharedMatches ?? Services.Current.EmbeddedMatchServer?.Hub;

    /// <param name="seconds">Seconds until a reply comes, or until the game gives up waiting for it.</param>
    public static void Break(Trouble trouble = Trouble.Silent, float seconds = 0) =>
        (Current._trouble, Current._seconds, Current._isLost) = (trouble, seconds, trouble == Trouble.Silent && seconds == 0);

    public static void Repair()
    {
        var backend = Current;
        (backend._trouble, backend._isLost) = (Trouble.None, false);
        if (backend.Asked == null && backend._underway.Count == 0) Services.Current.Backend = backend._backend;
    }

    public bool IsBad => _trouble != Trouble.None || _underway.Count > 0;
    public bool IsReachable => !_isLost && _backend.IsReachable;

    /// <summary>
    /// The first event is raised when the game makes a call, the second one when
    /// the backend has carried the call out, whether or not its reply arrives.
    /// </summary>
    public event Action<object>? Asked, Done;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class
    {
        Asked?.Invoke(request);
        switch (_trouble != Trouble.Patchy ? _trouble : _luck.Next(3) == 0 ? Trouble.Silent : Trouble.None)
        {
            // Without a connection, calls don't wait, but fail at once.
            case Trouble.Silent when _seconds == 0: MainThread.Post(Fail); break;
            case Trouble.Silent: Delay(Fail); break;
            case Trouble.Late: Delay(() => Pass(onReply, onError)); break;
            case Trouble.Deaf: Pass(_ => Delay(Fail), _ => Delay(Fail)); break;
            default:
                _isLost = false;
                Pass(onReply, onError);
                break;
        }

        void Pass(Action<TReply> onAnswered, Action<BackendError> onFailed) => _backend.Send(request, reply =>
        {
            Done?.Invoke(request);
            onAnswered(reply);
        }, onFailed);

        void Fail()
        {
            _isLost = _trouble != Trouble.None;
            onError(new() { Code = BackendErrorCode.ServiceUnavailable, Message = "The server doesn't respond.", Endpoint = request.GetType().Name });
        }
    }

    private void Delay(Action deliver) => _underway.Add((Clock.RealTime + _seconds, deliver));

    public void Update()
    {
        foreach (var due in _underway.FindAll(one => one.Due <= Clock.RealTime))
        {
            _underway.Remove(due);
            due.Deliver();
        }
        _backend.Update();
    }

    public void ForgetSession()
    {
        _underway.Clear();
        _backend.ForgetSession();
    }

    public void Dispose() => _backend.Dispose();
}
