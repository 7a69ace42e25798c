using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>
/// A game's connection to a <see cref="BackendService"/>. Replies wait until the game's next frame, which handles them.
/// </summary>
/// <param name="address">The service's address, as the service prints it at its start.</param>
/// <param name="shouldWaitForReplies">
/// Whether the game waits for each reply before it goes on. Used for automatic runs that nobody
/// watches, so that what happens in them doesn't depend on how fast the service replies.
/// </param>
public sealed class RemoteBackend(string address, bool shouldWaitForReplies = false) : IGameBackend
{
    private readonly BackendServiceClient _client = new(address, shouldUseLongTimeout: shouldWaitForReplies);
    private readonly ConcurrentQueue<Action> _pendingReplies = [];
    private volatile bool _isReachable = true;
    private long _lastConnectionCheckTime;
    private int _pendingCallCount;
    private string? _sessionTicket;

    /// <summary>
    /// The login that was sent last. Only its reply opens a session, because an earlier login may be answered after it.
    /// </summary>
    private object? _lastLoginRequest;
    private int _endedLoginSessionCount;

    public bool IsReachable => _isReachable;

    public string Address => address;

    /// <summary>
    /// Identifies the service. This is the fingerprint of its key, which stays the same if the service moves
    /// to another machine. If the address contains no fingerprint, it is the host name and port.
    /// </summary>
    public string ServiceId =>
        ServiceAddress.Parse(address) is { Fingerprint: { } key } ? key : new Uri(address).Authority;

    /// <summary>The service's host name or IP address.</summary>
    public string Host => new Uri(address).DnsSafeHost;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply,
        Action<BackendError> onError) where TReply : class
    {
        if (request is LoginRequest) _lastLoginRequest = request;
        _ = Post(request, request is LoginRequest ? null : _sessionTicket, _endedLoginSessionCount, onReply, onError);
        if (shouldWaitForReplies) SpinWait.SpinUntil(() => Volatile.Read(ref _pendingCallCount) == 0);
    }

    private async Task Post<TReply>(BackendRequest<TReply> request, string? ticket, int loginSessionNumber,
        Action<TReply> onReply, Action<BackendError> onError)
        where TReply : class
    {
        Interlocked.Increment(ref _pendingCallCount);
        var result = await _client.Send(request, ticket).ConfigureAwait(false);
        _isReachable = result.Error?.Code != BackendErrorCode.ServiceUnavailable;
        _pendingReplies.Enqueue(() =>
        {
            // The game has ended this session since it sent the request, so the reply is dropped.
            if (loginSessionNumber != _endedLoginSessionCount) return;
            if (result.Reply is not { } reply)
            {
                onError(result.Error!);
                return;
            }
            if (ReferenceEquals(request, _lastLoginRequest)) _sessionTicket = result.LoginTicket;
            onReply(reply);
        });
        Interlocked.Decrement(ref _pendingCallCount);
    }

    public void Update()
    {
        // Send a request every second while the connection is lost, to find out when the service
        // can be reached again. The game itself sends none until then.
        if (!_isReachable && Environment.TickCount64 - _lastConnectionCheckTime > 1000)
        {
            _lastConnectionCheckTime = Environment.TickCount64;
            Send(new GetServerTimeRequest(), _ => { }, _ => { });
        }
        for (var count = _pendingReplies.Count; count > 0 && _pendingReplies.TryDequeue(out var handleReply); count--)
            handleReply();
    }

    public void EndLoginSession()
    {
        _endedLoginSessionCount++;
        _sessionTicket = null;
    }

    public void Dispose() => _client.Dispose();
}
