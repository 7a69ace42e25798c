using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Backend;

/// <summary>
/// Where a service is found, as its players type it. Behind the "#" stands the fingerprint of its key: with it nobody has to
/// vouch for the service, and nobody can stand in for it.
/// </summary>
public static class ServiceAddress
{
    public static string Of(string host, int port, ServiceCertificate? certificate)
    {
        var name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        return certificate == null ? $"http://{name}:{port}/" : certificate.Pin is { } pin ? $"https://{name}:{port}/#{pin}" : $"https://{name}:{port}/";
    }

    /// <summary>Of the key: it stays when the certificate is renewed.</summary>
    public static string Fingerprint(X509Certificate2 certificate) => Convert.ToHexString(SHA256.HashData(certificate.PublicKey.ExportSubjectPublicKeyInfo()));

    /// <exception cref="FormatException">That is no address.</exception>
    public static (Uri Service, string? Fingerprint) Parse(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri) || uri.Scheme is not ("http" or "https"))
            throw new FormatException($"{address} is no address of a service; they look like http://127.0.0.1:7300/.");
        var fingerprint = uri.Fragment.TrimStart('#').ToUpperInvariant();
        return (new UriBuilder(uri) { Fragment = "" }.Uri, fingerprint == "" ? null : fingerprint);
    }

    /// <summary>The address of a file there, to be opened with the same care.</summary>
    public static string Within(string address, string file)
    {
        var (service, fingerprint) = Parse(address);
        return new UriBuilder(service) { Path = service.AbsolutePath + file, Fragment = fingerprint ?? "" }.Uri.AbsoluteUri;
    }

    /// <summary>With a fingerprint in the address, that service and no other is taken.</summary>
    /// <exception cref="FormatException">That is no address.</exception>
    public static HttpClient Connect(string address)
    {
        var (service, fingerprint) = Parse(address);
        var handler = new SocketsHttpHandler { UseCookies = false, AllowAutoRedirect = false, UseProxy = service.IsLoopback == false };
        if (fingerprint != null)
            handler.SslOptions.RemoteCertificateValidationCallback = (_, shown, _, _) => shown is X509Certificate2 certificate
                // Addresses that were given out earlier name the whole certificate.
                && (Fingerprint(certificate) == fingerprint || certificate.GetCertHashString(HashAlgorithmName.SHA256) == fingerprint);
        return new(handler) { BaseAddress = service };
    }
}
