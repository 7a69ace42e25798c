using System.Net;
using System.Security.Authentication;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Career;
using VLTShared;

namespace Backend;

/// <summary>The result of a request: the reply, or the error if it failed.</summary>
public readonly record struct RequestResult<TReply>(TReply? Reply, BackendError? Error, string? LoginTicket = null)
    where TReply : class;

/// <summary>Sends requests to a <see cref="BackendService"/>. Any thread may use it.</summary>
public sealed class BackendServiceClient : IDisposable
{
    private readonly string _address;
    private readonly HttpClient _client;

    private static readonly TimeSpan Timeout = TimeSpan.FromSeconds(20), AutomatedRunTimeout = TimeSpan.FromMinutes(10);

    /// <param name="address">The service's address, as the service prints it at its start.</param>
    /// <param name="shouldUseLongTimeout">
    /// Whether to wait up to ten minutes for a reply instead of
    /// 20 seconds. Used for automatic runs that nobody watches.
    /// </param>
    /// <exception cref="FormatException">The text isn't a server address.</exception>
    public BackendServiceClient(string address, bool shouldUseLongTimeout = false)
    {
        _address = address;
        _client = ServiceAddress.CreateClient(address);
        _client.Timeout = shouldUseLongTimeout ? AutomatedRunTimeout : Timeout;
    }

    public async Task<RequestResult<TReply>> Send<TReply>(BackendRequest<TReply> request, string? ticket)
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
            // The service writes UTF-8. ReadAsStringAsync would throw an exception if the reply
            // is the error page of a proxy in a character set that .NET doesn't know.
            var text = Encoding.UTF8.GetString(await response.Content.ReadAsByteArrayAsync().ConfigureAwait(false));
            return response.StatusCode switch
            {
                HttpStatusCode.OK => new(AddHostToDownloadAddress(Json.Read<TReply>(text)), null,
                    response.Headers.TryGetValues("Session", out var values) ? values.First() : null),
                HttpStatusCode.UnprocessableEntity => new(null, Json.Read<BackendError>(text)),
                HttpStatusCode.BadRequest or HttpStatusCode.NotFound => Failed(BackendErrorCode.NotSupported,
                    "The server can't read this request."),
                // For instance 408, if the request arrived too slowly on a bad connection. It is worth sending again.
                var status => Failed(BackendErrorCode.ServiceUnavailable, $"The server answered {(int)status}."),
            };
        }
        // The certificate is wrong. If the connection merely breaks while it is being encrypted, for instance
        // because the service stops, HttpClient reports a secure connection error, too, but with another cause.
        catch (HttpRequestException error) when (error.InnerException is AuthenticationException certificateError)
        {
            // .NET names what is wrong with the certificate only in this text. If its date
            // is all that is wrong, the address is right.
            return certificateError.Message.EndsWith($": {X509ChainStatusFlags.NotTimeValid}")
                ? Failed(BackendErrorCode.CertificateNotValid,
                    "The server's certificate has expired, or this machine's date is wrong.")
                : Failed(BackendErrorCode.WrongServer,
                    "The server at this address isn't the one you were invited to.");
        }
        catch (Exception error) when (error is HttpRequestException or TaskCanceledException
            or System.Text.Json.JsonException or IOException)
        {
            return Failed(BackendErrorCode.ServiceUnavailable, "The server doesn't answer.");
        }

        RequestResult<TReply> Failed(int code, string message) =>
            new(null, new() { Code = code, Message = message, Endpoint = name });
    }

    /// <summary>
    /// Completes the download address in a reply. The service sends only a
    /// path, because it doesn't know under which host name the game reaches it.
    /// </summary>
    private TReply AddHostToDownloadAddress<TReply>(TReply reply)
    {
        if (reply is ContentAddressReply file) file.Url = ServiceAddress.GetFileAddress(_address, file.Url);
        return reply;
    }

    public void Dispose() => _client.Dispose();
}
