using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Career;

namespace MatchServer;

/// <summary>
/// The key pair that proves to players that they have reached the true server.
/// It is made at the first start; only its certificate leaves the machine.
/// </summary>
public sealed class ServerKeyPair : IDisposable
{
    public const string FileName = "matchserver.key";

    private readonly RSA _keyPair;

    /// <param name="folder">The folder in which the key is kept; null to make a new one for this run only.</param>
    public ServerKeyPair(string? folder, DateTimeOffset now)
    {
        _keyPair = RSA.Create(2048);
        var file = folder == null ? null : Path.Combine(folder, FileName);
        if (file != null && File.Exists(file))
            _keyPair.ImportFromPem(File.ReadAllText(file));
        else if (file != null) OwnerOnlyFile.Write(file, Encoding.ASCII.GetBytes(_keyPair.ExportPkcs8PrivateKeyPem()));
        using var certificate = new CertificateRequest("CN=Undercut match server", _keyPair, HashAlgorithmName.SHA256,
                RSASignaturePadding.Pkcs1)
            .CreateSelfSigned(now.AddDays(-1), now.AddYears(20));
        Certificate = certificate.ExportCertificatePem();
    }

    public string Certificate { get; }

    /// <returns>The decrypted bytes; null if they weren't encrypted for this server.</returns>
    public byte[]? Decrypt(byte[] bytes)
    {
        try
        {
            return bytes.Length == _keyPair.KeySize / 8
                ? _keyPair.Decrypt(bytes, RSAEncryptionPadding.OaepSHA256)
                : null;
        }
        catch (CryptographicException)
        {
            return null;
        }
    }

    public byte[] Sign(byte[] bytes) => _keyPair.SignData(bytes, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);

    public void Dispose() => _keyPair.Dispose();
}
