using System.Net;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Career;

namespace Backend;

/// <summary>
/// The certificate of a service. If its file is renewed while the service runs, new
/// connections use the new certificate. If players' computers don't trust the certificate,
/// their games recognise the service by the certificate's key instead. A new certificate
/// with another key is then ignored, because those games would refuse to connect.
/// </summary>
public sealed class ServiceCertificate
{
    private readonly string _latestCertificateFile, _pinnedCertificateFile, _host;
    private readonly Action<string> _log;
    private readonly Lock _renewalLock = new();
    private byte[] _lastFileContent;
    private SslStreamCertificateContext _currentCertificate;

    /// <param name="folder">
    /// The folder for the certificate that the service creates itself. If players' computers don't trust the
    /// certificate in <paramref name="file"/>, the service stores a copy of it here. Players' games recognise the
    /// service by the key of this copy, so the service goes on using the copy if the file later contains another key.
    /// </param>
    /// <param name="file">
    /// The operator's certificate with its key: a .pfx file, or a .pem file, whose key may
    /// also be beside it in privkey.pem. Null if the service creates its own certificate.
    /// </param>
    /// <exception cref="CryptographicException">The file holds no certificate, or no key for it.</exception>
    public ServiceCertificate(string folder, string host, DateTimeOffset now, string? file = null,
        Action<string>? log = null)
    {
        var ownCertificateFile = Path.Combine(folder, "service.pfx");
        _pinnedCertificateFile = file == null ? ownCertificateFile : Path.Combine(folder, "certificate.pfx");
        _host = host;
        _log = log ?? (_ => { });
        if (file == null && !File.Exists(_pinnedCertificateFile)) CreateOwnCertificate(now);
        _latestCertificateFile = file ?? _pinnedCertificateFile;
        _lastFileContent = File.ReadAllBytes(_latestCertificateFile);
        // Find out whether players' computers trust the certificate. If they don't, the address
        // that players use has to contain a fingerprint of its key. Ignore that the certificate may
        // have expired: it will usually be renewed, and the address shouldn't change until then.
        _currentCertificate =
            ReadAtStart(_latestCertificateFile, out var isTrusted, X509VerificationFlags.IgnoreNotTimeValid);
        WarnAboutEarlierAddress(ownCertificateFile);
        if (isTrusted)
        {
            WarnAboutEarlierAddress(_pinnedCertificateFile);
            return;
        }

        if (!File.Exists(_pinnedCertificateFile))
            OwnerOnlyFile.Write(_pinnedCertificateFile,
                _currentCertificate.TargetCertificate.Export(X509ContentType.Pfx));
        else if (ReadAtStart(_pinnedCertificateFile, out _) is var pinnedCertificate
            && GetKeyFingerprint(pinnedCertificate) != GetKeyFingerprint(_currentCertificate))
        {
            _currentCertificate = pinnedCertificate;
            WarnAboutDifferentKey();
        }
        KeyFingerprint = GetKeyFingerprint(_currentCertificate);
    }

    private static string GetKeyFingerprint(SslStreamCertificateContext certificate) =>
        ServiceAddress.GetFingerprint(certificate.TargetCertificate);

    private void WarnAboutDifferentKey() =>
        _log(
            $"{_latestCertificateFile} has a different key than the one in the address that players use, so the server keeps the old certificate. "
            + $"To use the new one, delete {_pinnedCertificateFile}, restart the server, and give all players the new address.");

    /// <summary>
    /// Warns the operator if players may still have an address with the fingerprint of an earlier
    /// certificate: their games refuse any other key, even that of a trusted certificate.
    /// </summary>
    private void WarnAboutEarlierAddress(string earlierCertificateFile)
    {
        if (!File.Exists(earlierCertificateFile)) return;
        string earlierFingerprint;
        try
        {
            earlierFingerprint = GetKeyFingerprint(Read(earlierCertificateFile, out _));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or CryptographicException)
        {
            // The service no longer needs this file, so it can start without it.
            return;
        }
        if (earlierFingerprint == GetKeyFingerprint(_currentCertificate)) return;
        _log(
            $"Players whose address ends in #{earlierFingerprint} can't connect, because {_latestCertificateFile} has a different key. "
            + $"Give them the new address, and then delete {earlierCertificateFile}.");
    }

    /// <summary>
    /// The fingerprint of the key by which players know the service;
    /// null if every machine trusts the certificate anyway.
    /// </summary>
    public string? KeyFingerprint { get; }

    /// <summary>
    /// When the certificate expires: then nobody can connect until
    /// it is renewed. Null if players know the service by its key.
    /// </summary>
    public DateTime? End => KeyFingerprint == null ? CurrentCertificate.TargetCertificate.NotAfter : null;

    /// <summary>Why the certificate's file couldn't be read last time; null if it could.</summary>
    public string? ReadError { get; private set; }

    public SslStreamCertificateContext CurrentCertificate
    {
        get
        {
            lock (_renewalLock) LoadRenewedCertificate();
            return _currentCertificate;
        }
    }

    private void LoadRenewedCertificate()
    {
        // The service uses the certificate that it has created itself. Nobody renews that one.
        if (_latestCertificateFile == _pinnedCertificateFile) return;
        var isTrusted = false;
        try
        {
            var bytes = File.ReadAllBytes(_latestCertificateFile);
            var renewedCertificate = bytes.AsSpan().SequenceEqual(_lastFileContent)
                ? null
                : Read(_latestCertificateFile, out isTrusted);
            _lastFileContent = bytes;
            ReadError = null;
            if (renewedCertificate == null) return;
            if (KeyFingerprint == null ? isTrusted : KeyFingerprint == GetKeyFingerprint(renewedCertificate))
            {
                _currentCertificate = renewedCertificate;
                _log(
                    $"The server now uses the renewed certificate in {_latestCertificateFile}, valid until {renewedCertificate.TargetCertificate.NotAfter:yyyy-MM-dd}.");
            }
            else if (KeyFingerprint != null)
                WarnAboutDifferentKey();
            else
                _log(
                    $"Other machines wouldn't trust the new certificate in {_latestCertificateFile} for {_host}, so the server keeps the old one, valid until {_currentCertificate.TargetCertificate.NotAfter:yyyy-MM-dd}. "
                    + "Install a trusted one before that date and before you restart the server; otherwise all players need a new address.");
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or CryptographicException)
        {
            // The file is probably just being written. The next connection tries to read it again.
            var obstacle =
                $"The new certificate in {_latestCertificateFile} can't be used yet, so the server keeps the old one: {error.Message}";
            if (obstacle != ReadError) _log(ReadError = obstacle);
        }
    }

    /// <summary>Reads a certificate. If that fails, the error says which file is wrong and what to do.</summary>
    private SslStreamCertificateContext ReadAtStart(string file, out bool isTrusted,
        X509VerificationFlags ignoredErrors = X509VerificationFlags.NoFlag)
    {
        try
        {
            return Read(file, out isTrusted, ignoredErrors);
        }
        catch (CryptographicException error)
        {
            var advice = file == _pinnedCertificateFile
                ? "Restore it from a backup, or delete it and give all players the new address."
                : "Use a .pem file, with the key in it or in privkey.pem next to it, or a .pfx file without a password.";
            throw new CryptographicException($"There is no usable certificate with its key in {file}. {advice}", error);
        }
    }

    private SslStreamCertificateContext Read(string file, out bool isTrusted,
        X509VerificationFlags ignoredErrors = X509VerificationFlags.NoFlag)
    {
        var certificates = new X509Certificate2Collection();
        X509Certificate2 own;
        if (file.EndsWith(".pem", StringComparison.OrdinalIgnoreCase))
        {
            var keyFile = Path.Combine(Path.GetDirectoryName(file)!, "privkey.pem");
            certificates.ImportFromPemFile(file);
            using var pemCertificate = ReadPem(file,
                File.ReadAllText(file).Contains("PRIVATE KEY") || !File.Exists(keyFile) ? file : keyFile);
            // Not every system can use a key that was read from a .pem file, so it is exported and imported again.
            own = X509CertificateLoader.LoadPkcs12(pemCertificate.Export(X509ContentType.Pfx), null,
                X509KeyStorageFlags.Exportable);
        }
        else
        {
            certificates =
                X509CertificateLoader.LoadPkcs12CollectionFromFile(file, null, X509KeyStorageFlags.Exportable);
            own = certificates.FirstOrDefault(certificate => certificate.HasPrivateKey)
                ?? throw new CryptographicException($"{file} contains no private key.");
        }
        isTrusted = own.MatchesHostname(_host) && IsTrusted(own, certificates, ignoredErrors);
        return SslStreamCertificateContext.Create(own, certificates, offline: true);
    }

    private static X509Certificate2 ReadPem(string file, string keyFile)
    {
        try
        {
            return X509Certificate2.CreateFromPemFile(file, keyFile);
        }
        catch (ArgumentException)
        {
            throw new CryptographicException($"The private key in {keyFile} belongs to another certificate.");
        }
    }

    /// <summary>
    /// Whether this machine trusts the certificate. Players' computers usually trust the same authorities.
    /// </summary>
    private static bool IsTrusted(X509Certificate2 certificate, X509Certificate2Collection otherCertificates,
        X509VerificationFlags ignoredErrors)
    {
        using var chain = new X509Chain();
        chain.ChainPolicy.RevocationMode = X509RevocationMode.NoCheck;
        chain.ChainPolicy.DisableCertificateDownloads = true;
        chain.ChainPolicy.ExtraStore.AddRange(otherCertificates);
        chain.ChainPolicy.VerificationFlags = ignoredErrors;
        return chain.Build(certificate);
    }

    private void CreateOwnCertificate(DateTimeOffset now)
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest("CN=Undercut", key, HashAlgorithmName.SHA256);
        var hostNameBuilder = new SubjectAlternativeNameBuilder();
        if (IPAddress.TryParse(_host, out var address))
            hostNameBuilder.AddIpAddress(address);
        else
            hostNameBuilder.AddDnsName(_host);
        request.CertificateExtensions.Add(hostNameBuilder.Build());
        using var ownCertificate = request.CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        OwnerOnlyFile.Write(_pinnedCertificateFile, ownCertificate.Export(X509ContentType.Pfx));
    }
}
