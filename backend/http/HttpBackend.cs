using System.Collections.Concurrent;
using Career;

namespace Backend;

/// <summary>A game's connection to a <see cref="BackendService"/>. Replies are kept until the next frame takes them.</summary>
/// <param name="address">The service's address, as the service prints it at its start.</param>
/// <param name="holdsFrames">Whether the game waits for each reply before it goes on. For fast runs that nobody watches: replies then take no frames, however busy the machine is, and requests stay in order.</param>
public sealed class HttpBackend(string address, bool holdsFrames = false) : IGameBackend
{
    private readonly ServiceClient _client = new(address, isPatient: holdsFrames);
    private readonly ConcurrentQueue<Action> _answers = [];
    private volatile bool _reachable = true;
    private long _asked;
    private int _pendingCalls;
    private string? _ticket;
    private int _generation;

    public bool IsReachable => _reachable;

    /// <summary>
    /// Identifies the service: by the fingerprint of its key if the address has one, because a service can move to another machine.
    /// </summary>
    public string Service => ServiceAddress.Parse(address) is { Fingerprint: { } key } ? key : new Uri(address).Authority;

    /// <summary>The service's host name or IP address.</summary>
    public string Host => new Uri(address).DnsSafeHost;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply,
        Action<BackendError> onError) where TReply : class
    {
        _ = Post(request, request is LoginRequest ? null : _ticket, _generation, onReply, onError);
        if (holdsFrames) SpinWait.SpinUntil(() => Volatile.Read(ref _pendingCalls) == 0);
    }

    private async Task Post<TReply>(BackendRequest<TReply> request, string? ticket, int generation, Action<TReply> onReply,
        Action<BackendError> onError)
        where TReply : class
    {
        Interlocked.Increment(ref _pendingCalls);
        var answer = await _client.Send(request, ticket).ConfigureAwait(false);
        _reachable = answer.Error?.Code != BackendErrorCode.ServiceUnavailable;
        _answers.Enqueue(() =>
        {
            // The game has ended this session since it sent the request, so the reply is dropped.
            if (generation != _generation) return;
            if (answer.Reply is not { } reply)
            {
                onError(answer.Error!);
                return;
            }
            if (request is LoginRequest) _ticket = answer.Ticket;
            onReply(reply);
        });
        Interlocked.Decrement(ref _pendingCalls);
    }

    public void Update()
    {
        // While the connection is lost, the game sends no requests. So send one
        // here every second, to find out when the service can be reached again.
        if (!_reachable && Environment.TickCount64 - _asked > 1000)
        {
            _asked = Environment.TickCount64;
            Send(new GetServerTimeRequest(), _ => { }, _ => { });
        }
        for (var count = _answers.Count; count > 0 && _answers.TryDequeue(out var answer); count--) answer();
    }

    public void ForgetSession()
    {
        _generation++;
        _ticket = null;
    }

    public void Dispose() => _client.Dispose();
}
