using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Backend;

/// <summary>
/// The address of a service, as players enter it. If their computers don't trust its certificate,
/// the fingerprint of the service's key follows after a "#", and proves that the service is genuine.
/// </summary>
public static class ServiceAddress
{
    private static readonly TimeSpan NextConnectionAttemptDelay = TimeSpan.FromSeconds(0.25);

    public static string Create(string host, int port, ServiceCertificate? certificate)
    {
        var name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        if (certificate == null) return $"http://{name}:{port}/";
        return certificate.KeyFingerprint is { } pin
            ? $"https://{name}:{port}/#{pin}"
            : $"https://{name}:{port}/";
    }

    /// <summary>
    /// The fingerprint of the certificate's key, which stays the same when the certificate is renewed.
    /// </summary>
    public static string GetFingerprint(X509Certificate2 certificate) =>
        Convert.ToHexString(SHA256.HashData(certificate.PublicKey.ExportSubjectPublicKeyInfo()));

    /// <exception cref="FormatException">The text isn't a server address.</exception>
    public static (Uri Service, string? Fingerprint) Parse(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri) || uri.Scheme is not ("http" or "https"))
            throw new FormatException(
                $"{address} isn't a server address. Server addresses look like http://127.0.0.1:7300/.");
        var fingerprint = uri.Fragment.TrimStart('#').ToUpperInvariant();
        return (new UriBuilder(uri) { Fragment = "" }.Uri, fingerprint == "" ? null : fingerprint);
    }

    /// <summary>
    /// The address of a file on the service. It contains the fingerprint of the
    /// service's key, too, so that a download from another server is refused.
    /// </summary>
    public static string GetFileAddress(string address, string file)
    {
        var (serviceUri, fingerprint) = Parse(address);
        return new UriBuilder(serviceUri) { Path = serviceUri.AbsolutePath + file, Fragment = fingerprint ?? "" }.Uri
            .AbsoluteUri;
    }

    /// <summary>
    /// A client for the service. With a fingerprint in the address, it accepts only the service that has this key.
    /// </summary>
    /// <exception cref="FormatException">The text isn't a server address.</exception>
    public static HttpClient CreateClient(string address)
    {
        var (serviceUri, fingerprint) = Parse(address);
        var handler = new SocketsHttpHandler
            { UseCookies = false, AllowAutoRedirect = false, UseProxy = serviceUri.IsLoopback == false };
        var client = new ServiceHttpClient(handler) { BaseAddress = serviceUri };
        handler.ConnectCallback = async (context, cancellationToken) =>
            new Connection(await OpenConnection(context, cancellationToken).ConfigureAwait(false), client);
        if (fingerprint != null)
            handler.SslOptions.RemoteCertificateValidationCallback = (_, presentedCertificate, _, _) =>
                presentedCertificate is X509Certificate2 certificate
                // Also accept the fingerprint of the whole certificate,
                // because addresses from earlier versions contain that one.
                && (GetFingerprint(certificate) == fingerprint
                    || certificate.GetCertHashString(HashAlgorithmName.SHA256) == fingerprint);
        return client;
    }

    private sealed class ServiceHttpClient(SocketsHttpHandler handler) : HttpClient(handler)
    {
        public bool IsClosing { get; private set; }

        protected override void Dispose(bool disposing)
        {
            IsClosing = true;
            base.Dispose(disposing);
        }
    }

    /// <summary>
    /// A connection that is closed when a request times out. It then drops unsent
    /// data, because the game sends the request again. When the game itself closes,
    /// the system still delivers unsent data: it may hold the player's last changes.
    /// </summary>
    private sealed class Connection(Socket socket, ServiceHttpClient client) : NetworkStream(socket, ownsSocket: true)
    {
        protected override void Dispose(bool disposing)
        {
            if (disposing && !client.IsClosing && Socket.Connected) Socket.LingerState = new(true, 0);
            base.Dispose(disposing);
        }
    }

    /// <summary>
    /// Connects to a host name. Some of its IP addresses may be unreachable and not answer for minutes. So each
    /// gets only a short head start before the next one is tried in parallel, and the first that answers is used.
    /// </summary>
    private static async Task<Socket> OpenConnection(SocketsHttpConnectionContext context,
        CancellationToken cancellationToken)
    {
        var left = new Queue<IPAddress>(await Dns.GetHostAddressesAsync(context.DnsEndPoint.Host, cancellationToken)
            .ConfigureAwait(false));
        using var attemptCancellation = CancellationTokenSource.CreateLinkedTokenSource(cancellationToken);
        var connectionAttempts = new List<Task<Socket>>();
        try
        {
            while (true)
            {
                if (left.TryDequeue(out var next))
                    connectionAttempts.Add(OpenConnection(next, context.DnsEndPoint.Port, attemptCancellation.Token));
                if (await Task.WhenAny([
                        .. connectionAttempts,
                        .. left.Count > 0
                            ? [Task.Delay(NextConnectionAttemptDelay, cancellationToken)]
                            : Array.Empty<Task>()
                    ]).ConfigureAwait(false)
                    is not Task<Socket> done)
                    continue;
                connectionAttempts.Remove(done);
                if (done.IsCompletedSuccessfully || left.Count + connectionAttempts.Count == 0)
                    return await done.ConfigureAwait(false);
            }
        }
        finally
        {
            await attemptCancellation.CancelAsync().ConfigureAwait(false);
            foreach (var other in connectionAttempts) _ = CloseSpareConnection(other);
        }
    }

    private static async Task CloseSpareConnection(Task<Socket> spareConnection)
    {
        try
        {
            (await spareConnection.ConfigureAwait(false)).Dispose();
        }
        catch (Exception error) when (error is SocketException or OperationCanceledException)
        {
            // This IP address couldn't be reached, or another one has answered first.
        }
    }

    private static async Task<Socket> OpenConnection(IPAddress address, int port, CancellationToken attemptCancellation)
    {
        var socket = new Socket(address.AddressFamily, SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try
        {
            await socket.ConnectAsync(address, port, attemptCancellation).ConfigureAwait(false);
            return socket;
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }
}
