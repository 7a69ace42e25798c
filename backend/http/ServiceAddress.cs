using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Backend;

/// <summary>
/// Where a service is found, as its players type it. Behind the "#" stands the fingerprint of its certificate: with it nobody
/// has to vouch for the service, and nobody can stand in for it.
/// </summary>
public static class ServiceAddress
{
    private const string CertificateFile = "service.pfx";

    public static string Of(string host, int port, X509Certificate2? certificate)
    {
        var name = host.Contains(':') && !host.StartsWith('[') ? $"[{host}]" : host;
        return certificate == null ? $"http://{name}:{port}/" : $"https://{name}:{port}/#{Fingerprint(certificate)}";
    }

    public static string Fingerprint(X509Certificate certificate) => certificate.GetCertHashString(HashAlgorithmName.SHA256);

    /// <exception cref="FormatException">That is no address.</exception>
    public static (Uri Service, string? Fingerprint) Parse(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri) || uri.Scheme is not ("http" or "https"))
            throw new FormatException($"{address} is no address of a service; they look like http://127.0.0.1:7300/.");
        var fingerprint = uri.Fragment.TrimStart('#').ToUpperInvariant();
        return (new UriBuilder(uri) { Fragment = "" }.Uri, fingerprint == "" ? null : fingerprint);
    }

    /// <summary>The service's own certificate, made at the first start and kept: players have its fingerprint.</summary>
    public static X509Certificate2 OwnCertificate(string folder, string host, DateTimeOffset now)
    {
        var file = Path.Combine(folder, CertificateFile);
        if (File.Exists(file)) return X509CertificateLoader.LoadPkcs12FromFile(file, null);

        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest("CN=Undercut", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        if (IPAddress.TryParse(host, out var address)) names.AddIpAddress(address);
        else names.AddDnsName(host);
        request.CertificateExtensions.Add(names.Build());
        using var made = request.CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        var bytes = made.Export(X509ContentType.Pfx);
        Directory.CreateDirectory(folder);
        var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (var stream = new FileStream(file, options)) stream.Write(bytes);
        return X509CertificateLoader.LoadPkcs12(bytes, null);
    }
}
