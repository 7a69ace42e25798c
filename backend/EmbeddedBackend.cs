using Career;

namespace Backend;

/// <summary>
/// A game's connection to a backend in the same process. Requests wait for the next frame
/// and are carried out then, on the game's thread, never within the call that sends them.
/// </summary>
public sealed class EmbeddedBackend(GameServer server, bool ownsServer = false) : IGameBackend
{
    private readonly Queue<Action> _waitingRequests = [];
    private string? _sessionTicket;

    /// <summary>
    /// Starts a backend that only this game uses. Problems with the storage
    /// are reported in <see cref="GameServer.StorageProblemNotice"/>.
    /// </summary>
    /// <exception cref="StorageException">
    /// Another process uses the folder with the careers, or the folder can't be written to.
    /// </exception>
    public EmbeddedBackend(BackendOptions options) : this(new GameServer(options), ownsServer: true) { }

    public GameServer Server => server;
    public bool HasReliableOrderedDelivery => true;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply,
        Action<BackendError> onError) where TReply : class =>
        _waitingRequests.Enqueue(() =>
        {
            var (reply, error) = server.HandleRequest(request, ref _sessionTicket, ownsServer);
            if (error != null)
                onError(error);
            else
                onReply((TReply)reply!);
        });

    public void Update()
    {
        // Handle only the requests that are waiting now. If their
        // callbacks send new requests, those wait for the next frame.
        for (var count = _waitingRequests.Count; count > 0 && _waitingRequests.TryDequeue(out var request); count--)
            request();
    }

    public void EndLoginSession()
    {
        _waitingRequests.Clear();
        _sessionTicket = null;
    }

    public void Dispose()
    {
        _waitingRequests.Clear();
        if (ownsServer) server.Dispose();
    }
}
