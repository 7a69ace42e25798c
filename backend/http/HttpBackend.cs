using System.Collections.Concurrent;
using System.Net;
using System.Text;
using Career;
using VLTShared;

namespace Backend;

/// <summary>A connection to a <see cref="BackendService"/>. Answers wait until the next frame takes them.</summary>
public sealed class HttpBackend(string address) : IGameBackend
{
    private readonly HttpClient _client = new() { BaseAddress = new(address), Timeout = TimeSpan.FromSeconds(20) };
    private readonly ConcurrentQueue<Action> _answers = [];
    private volatile bool _reachable = true;
    private long _asked;
    private string? _ticket;
    private int _generation;

    public bool IsReachable => _reachable;

    public void Send<TReply>(BackendRequest<TReply> request, Action<TReply> onReply,
        Action<BackendError> onError) where TReply : class =>
        _ = Post(request, request is LoginRequest ? null : _ticket, _generation, onReply, onError);

    private async Task Post<TReply>(BackendRequest<TReply> request, string? ticket, int generation, Action<TReply> onReply,
        Action<BackendError> onError)
        where TReply : class
    {
        var name = request.GetType().Name;
        try
        {
            using var message = new HttpRequestMessage(HttpMethod.Post, name)
            {
                Content = new StringContent(Json.Write<object>(request), Encoding.UTF8, "application/json"),
            };
            if (ticket != null) message.Headers.Add("Session", ticket);
            using var response = await _client.SendAsync(message).ConfigureAwait(false);
            _reachable = true;
            var text = await response.Content.ReadAsStringAsync().ConfigureAwait(false);
            if (response.StatusCode == HttpStatusCode.OK)
            {
                var reply = Json.Read<TReply>(text);
                var session = response.Headers.TryGetValues("Session", out var values) ? values.First() : null;
                Deliver(() =>
                {
                    if (request is LoginRequest) _ticket = session;
                    onReply(reply);
                });
            }
            else if (response.StatusCode == HttpStatusCode.UnprocessableEntity) Fail(Json.Read<BackendError>(text));
            else Fail(new() { Code = BackendErrorCode.InvalidAPIEndpoint,
                Message = $"The server answered {(int)response.StatusCode}.", Endpoint = name });
        }
        catch (Exception error) when (error is HttpRequestException or TaskCanceledException or System.Text.Json.JsonException or IOException)
        {
            _reachable = false;
            Fail(new() { Code = BackendErrorCode.ServiceUnavailable, Message = "The server doesn't answer.", Endpoint = name });
        }

        void Fail(BackendError error) => Deliver(() => onError(error));

        void Deliver(Action answer) => _answers.Enqueue(() =>
        {
            // An answer to a session that was given up is nobody's.
            if (generation == _generation) answer();
        });
    }

    public void Update()
    {
        // While the player waits for the connection, nobody else asks.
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
