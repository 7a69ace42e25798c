using System.Net;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Career;

namespace Backend;

/// <summary>
/// The certificate of a service. If its file is renewed while the service runs, new connections use
/// the new one. If players' computers don't trust the certificate, players recognise the service by
/// its key instead, so the service then keeps that key, even if the file gets another one.
/// </summary>
public sealed class ServiceCertificate
{
    private readonly string _file, _known, _host;
    private readonly Action<string> _log;
    private readonly Lock _turn = new();
    private byte[] _seen;
    private SslStreamCertificateContext _current;

    /// <param name="folder">The folder with the certificate whose key players know.</param>
    /// <param name="file">The certificate with its key: a .pfx file, or a .pem file, whose key may also be beside it in privkey.pem. Null to create a certificate once and keep it.</param>
    /// <exception cref="CryptographicException">The file holds no certificate, or no key for it.</exception>
    public ServiceCertificate(string folder, string host, DateTimeOffset now, string? file = null, Action<string>? log = null)
    {
        (_known, _host, _log) = (Path.Combine(folder, file == null ? "service.pfx" : "certificate.pfx"), host, log ?? (_ => { }));
        if (file == null && !File.Exists(_known)) MakeOwn(now);
        _file = file ?? _known;
        _seen = File.ReadAllBytes(_file);
        // An expired certificate still counts as trusted, because it will usually be renewed. So the service's address stays the same.
        _current = Read(_file, out var isTrusted, X509VerificationFlags.IgnoreNotTimeValid);
        if (isTrusted) return;

        if (!File.Exists(_known)) KeyFile.Write(_known, _current.TargetCertificate.Export(X509ContentType.Pfx));
        else if (Read(_known, out _) is var known && Key(known) != Key(_current))
        {
            _current = known;
            WarnOfOtherKey();
        }
        Pin = Key(_current);
    }

    private static string Key(SslStreamCertificateContext certificate) => ServiceAddress.Fingerprint(certificate.TargetCertificate);

    private void WarnOfOtherKey() => _log($"{_file} has a different key than the one in the address that players use, so the server keeps the old certificate. "
        + $"To use the new one, delete {_known}, restart the server, and give all players the new address.");

    /// <summary>The fingerprint of the key by which players know the service; null if every machine trusts the certificate anyway.</summary>
    public string? Pin { get; }

    /// <summary>When the certificate expires: then nobody can connect until it is renewed. Null if players know the service by its key.</summary>
    public DateTime? End => Pin == null ? Shown.TargetCertificate.NotAfter : null;

    /// <summary>Why the certificate's file couldn't be read last time; null if it could.</summary>
    public string? Obstacle { get; private set; }

    public SslStreamCertificateContext Shown
    {
        get
        {
            lock (_turn) TakeUpNewer();
            return _current;
        }
    }

    private void TakeUpNewer()
    {
        if (_file == _known) return;
        var isTrusted = false;
        try
        {
            var bytes = File.ReadAllBytes(_file);
            var newer = bytes.AsSpan().SequenceEqual(_seen) ? null : Read(_file, out isTrusted);
            (_seen, Obstacle) = (bytes, null);
            if (newer == null) return;
            if (Pin == null ? isTrusted : Pin == Key(newer))
            {
                _current = newer;
                _log($"The server now uses the renewed certificate in {_file}, valid until {newer.TargetCertificate.NotAfter:yyyy-MM-dd}.");
            }
            else if (Pin != null) WarnOfOtherKey();
            else _log($"Other machines wouldn't trust the new certificate in {_file} for {_host}, so the server keeps the old one, valid until {_current.TargetCertificate.NotAfter:yyyy-MM-dd}. "
                + "Install a trusted one before that date and before you restart the server; otherwise all players need a new address.");
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or CryptographicException)
        {
            // The file is probably just being written. The next connection tries to read it again.
            var obstacle = $"The new certificate in {_file} can't be used yet, so the server keeps the old one: {error.Message}";
            if (obstacle != Obstacle) _log(Obstacle = obstacle);
        }
    }

    private SslStreamCertificateContext Read(string file, out bool isTrusted, X509VerificationFlags overlooked = X509VerificationFlags.NoFlag)
    {
        var all = new X509Certificate2Collection();
        X509Certificate2 own;
        if (file.EndsWith(".pem", StringComparison.OrdinalIgnoreCase))
        {
            var key = Path.Combine(Path.GetDirectoryName(file)!, "privkey.pem");
            all.ImportFromPemFile(file);
            using var read = ReadPem(file, File.ReadAllText(file).Contains("PRIVATE KEY") || !File.Exists(key) ? file : key);
            // Not every system can use a key that was read from a .pem file, so it is exported and imported again.
            own = X509CertificateLoader.LoadPkcs12(read.Export(X509ContentType.Pfx), null, X509KeyStorageFlags.Exportable);
        }
        else
        {
            all = X509CertificateLoader.LoadPkcs12CollectionFromFile(file, null, X509KeyStorageFlags.Exportable);
            own = all.FirstOrDefault(certificate => certificate.HasPrivateKey) ?? throw new CryptographicException($"{file} contains no private key.");
        }
        isTrusted = own.MatchesHostname(_host) && IsTrusted(own, all, overlooked);
        return SslStreamCertificateContext.Create(own, all, offline: true);
    }

    private static X509Certificate2 ReadPem(string file, string key)
    {
        try
        {
            return X509Certificate2.CreateFromPemFile(file, key);
        }
        catch (ArgumentException)
        {
            throw new CryptographicException($"The private key in {key} belongs to another certificate.");
        }
    }

    private static bool IsTrusted(X509Certificate2 certificate, X509Certificate2Collection others, X509VerificationFlags overlooked)
    {
        using var chain = new X509Chain();
        (chain.ChainPolicy.RevocationMode, chain.ChainPolicy.DisableCertificateDownloads) = (X509RevocationMode.NoCheck, true);
        chain.ChainPolicy.ExtraStore.AddRange(others);
        chain.ChainPolicy.VerificationFlags = overlooked;
        return chain.Build(certificate);
    }

    private void MakeOwn(DateTimeOffset now)
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest("CN=Undercut", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        if (IPAddress.TryParse(_host, out var address)) names.AddIpAddress(address);
        else names.AddDnsName(_host);
        request.CertificateExtensions.Add(names.Build());
        using var made = request.CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        KeyFile.Write(_known, made.Export(X509ContentType.Pfx));
    }
}
