/*
 * Makes every request fail while it is installed: Begin wraps the current backend, which must not
 * be null, and End puts the wrapped one back. Updates, forgetting the session and disposal still
 * reach the wrapped backend.
 */
using Career;

/// <summary>For a while nobody answers, as on a journey through a tunnel.</summary>
public sealed class Outage : IGameBackend
{
    private readonly IGameBackend _backend;

    private Outage(IGameBackend backend) => _backend = backend;

    public static void Begin() => Services.Current.Backend = new Outage(Services.Current.Backend!);

    public static void End()
    {
        // Does nothing without an outage. After two calls of Begin, one End removes only the outer
        // layer.
        if (Services.Current.Backend is Outage outage) Services.Current.Backend = outage._backend;
    }

    public bool IsReachable => false;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply, Action<BackendError> onError) where TReply : class =>
        MainThread.Post(() => onError(new() { Code = BackendErrorCode.ServiceUnavailable, Message = "Nobody answers.", Endpoint = request.GetType().Name }));

    public void Update() => _backend.Update();
    public void ForgetSession() => _backend.ForgetSession();
    public void Dispose() => _backend.Dispose();
}
