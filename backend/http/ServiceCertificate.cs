using System.Net;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Backend;

/// <summary>The certificate that a service shows. A file that is renewed while it runs is taken up with the next connection.</summary>
public sealed class ServiceCertificate
{
    private const string OwnFile = "service.pfx";

    private readonly string _file, _host;
    private readonly Action<string> _log;
    private readonly Lock _turn = new();
    private byte[] _seen;
    private SslStreamCertificateContext _shown;

    /// <param name="file">The certificate with its key: .pfx, or .pem, where the key may also lie beside it as privkey.pem.</param>
    /// <exception cref="CryptographicException">The file holds no certificate, or no key for it.</exception>
    public ServiceCertificate(string file, string host, Action<string>? log = null)
    {
        (_file, _host, _log, _seen) = (file, host, log ?? (_ => { }), File.ReadAllBytes(file));
        _shown = Read(out var isTrusted);
        Pin = isTrusted ? null : ServiceAddress.Fingerprint(_shown.TargetCertificate);
    }

    /// <summary>Of the key, by which players know the service; none where every machine trusts the certificate anyway.</summary>
    public string? Pin { get; }

    public SslStreamCertificateContext Shown
    {
        get
        {
            lock (_turn) TakeUpNewer();
            return _shown;
        }
    }

    private void TakeUpNewer()
    {
        try
        {
            var bytes = File.ReadAllBytes(_file);
            if (bytes.AsSpan().SequenceEqual(_seen)) return;
            var newer = Read(out var isTrusted);
            _seen = bytes;
            if (Pin == null ? isTrusted : Pin == ServiceAddress.Fingerprint(newer.TargetCertificate))
            {
                _shown = newer;
                _log($"{_file} was renewed; it is valid until {newer.TargetCertificate.NotAfter:yyyy-MM-dd}.");
            }
            else _log($"{_file} has another key than the address that players have, so the certificate from before stays. Renew it with the same key.");
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or CryptographicException)
        {
            // It is being written. The next connection looks again.
        }
    }

    private SslStreamCertificateContext Read(out bool isTrusted)
    {
        var all = new X509Certificate2Collection();
        X509Certificate2 own;
        if (_file.EndsWith(".pem", StringComparison.OrdinalIgnoreCase))
        {
            var key = Path.Combine(Path.GetDirectoryName(_file)!, "privkey.pem");
            all.ImportFromPemFile(_file);
            using var read = X509Certificate2.CreateFromPemFile(_file, File.ReadAllText(_file).Contains("PRIVATE KEY") || !File.Exists(key) ? null : key);
            // Not every system can serve with a key that was only read.
            own = X509CertificateLoader.LoadPkcs12(read.Export(X509ContentType.Pfx), null);
        }
        else
        {
            all = X509CertificateLoader.LoadPkcs12CollectionFromFile(_file, null);
            own = all.FirstOrDefault(certificate => certificate.HasPrivateKey) ?? throw new CryptographicException($"{_file} holds no key.");
        }
        isTrusted = own.MatchesHostname(_host) && IsTrusted(own, all);
        return SslStreamCertificateContext.Create(own, all, offline: true);
    }

    private static bool IsTrusted(X509Certificate2 certificate, X509Certificate2Collection others)
    {
        using var chain = new X509Chain();
        (chain.ChainPolicy.RevocationMode, chain.ChainPolicy.DisableCertificateDownloads) = (X509RevocationMode.NoCheck, true);
        chain.ChainPolicy.ExtraStore.AddRange(others);
        return chain.Build(certificate);
    }

    /// <summary>The service's own, made at the first start and kept: players know its key.</summary>
    public static ServiceCertificate Own(string folder, string host, DateTimeOffset now)
    {
        var file = Path.Combine(folder, OwnFile);
        if (File.Exists(file)) return new(file, host);

        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest("CN=Undercut", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        if (IPAddress.TryParse(host, out var address)) names.AddIpAddress(address);
        else names.AddDnsName(host);
        request.CertificateExtensions.Add(names.Build());
        using var made = request.CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        Directory.CreateDirectory(folder);
        var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (var stream = new FileStream(file, options)) stream.Write(made.Export(X509ContentType.Pfx));
        return new(file, host);
    }
}
