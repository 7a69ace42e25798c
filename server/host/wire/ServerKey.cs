using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Career;

namespace MatchServer;

/// <summary>The key pair by which players know the true server. It is made at the first start; only its certificate leaves the machine.</summary>
public sealed class ServerKey : IDisposable
{
    private const string FileName = "matchserver.key";

    private readonly RSA _key;

    /// <param name="folder">None for a server that lasts no longer than this run.</param>
    public ServerKey(string? folder, DateTimeOffset now)
    {
        _key = RSA.Create(2048);
        var file = folder == null ? null : Path.Combine(folder, FileName);
        if (file != null && File.Exists(file)) _key.ImportFromPem(File.ReadAllText(file));
        else if (file != null) KeyFile.Write(file, Encoding.ASCII.GetBytes(_key.ExportPkcs8PrivateKeyPem()));
        using var certificate = new CertificateRequest("CN=Undercut match server", _key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)
            .CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        Certificate = certificate.ExportCertificatePem();
    }

    public string Certificate { get; }

    /// <returns>None for what was not meant for this server.</returns>
    public byte[]? Decrypt(byte[] bytes)
    {
        try
        {
            return bytes.Length == _key.KeySize / 8 ? _key.Decrypt(bytes, RSAEncryptionPadding.OaepSHA256) : null;
        }
        catch (CryptographicException)
        {
            return null;
        }
    }

    public byte[] Sign(byte[] bytes) => _key.SignData(bytes, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);

    public void Dispose() => _key.Dispose();
}
