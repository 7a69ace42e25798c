using System.Net;
using System.Text;
using System.Text.Json;
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// One server for several games on the same machine, over HTTP on loopback: the same requests, the same answers. A request
/// is posted as JSON to the path of its name; the session's ticket travels in the header.
/// </summary>
public sealed class BackendService : IDisposable
{
    private const int MaxRequestBytes = 1 << 20;

    /// <summary>A request that lacks a value is refused here, before anything works with it.</summary>
    private static readonly JsonSerializerOptions Whole = new(Json.Options) { RespectRequiredConstructorParameters = true,
        RespectNullableAnnotations = true };

    private readonly GameServer _server;
    private readonly HttpListener _listener = new();

    public string Address { get; }

    public BackendService(GameServer server, int port)
    {
        _server = server;
        // Only this machine can reach it, and only under this very name.
        Address = $"http://127.0.0.1:{port}/";
        _listener.Prefixes.Add(Address);
        _listener.Start();
        _ = Listen();
    }

    private async Task Listen()
    {
        while (_listener.IsListening)
        {
            HttpListenerContext context;
            try
            {
                context = await _listener.GetContextAsync();
            }
            catch (Exception error) when (error is HttpListenerException or ObjectDisposedException or InvalidOperationException)
            {
                return;    // stopped
            }
            _ = Answer(context);
        }
    }

    private async Task Answer(HttpListenerContext context)
    {
        try
        {
            var (status, text, ticket) = await Handle(context.Request);
            context.Response.StatusCode = status;
            context.Response.ContentType = "application/json";
            if (ticket != null) context.Response.Headers["Session"] = ticket;
            await context.Response.OutputStream.WriteAsync(Encoding.UTF8.GetBytes(text));
            context.Response.Close();
        }
        catch (Exception error) when (error is HttpListenerException or IOException or ObjectDisposedException)
        {
            // The caller has gone; it will ask again.
        }
    }

    private async Task<(int Status, string Text, string? Ticket)> Handle(HttpListenerRequest request)
    {
        // A page in a browser can't post JSON to another address unasked, so this keeps such pages out.
        if (request.HttpMethod != "POST" || request.ContentType?.StartsWith("application/json") != true
            || request.ContentLength64 is < 0 or > MaxRequestBytes) return (400, "{}", null);
        if (!BackendWire.Requests.TryGetValue(request.Url!.AbsolutePath.TrimStart('/'), out var type)) return (404, "{}", null);

        using var reader = new StreamReader(request.InputStream, Encoding.UTF8);
        var body = await reader.ReadToEndAsync();
        object wish;
        try
        {
            wish = JsonSerializer.Deserialize(body, type, Whole) ?? throw new JsonException();
        }
        catch (JsonException)
        {
            return (400, "{}", null);
        }
        var ticket = request.Headers["Session"];
        var (reply, error) = _server.Handle(wish, ref ticket);
        return error != null ? (422, Json.Write(error), null) : (200, Json.Write(reply), ticket);
    }

    public void Dispose() => _listener.Close();
}
