using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

/// <summary>
/// Encrypts the messages between the game and the match server. The game generates the key. Only
/// the server with the private key of the certificate can read it, and proves that by signing it.
/// </summary>
public sealed class MultiplayerSecurity
{
    private const int authCodeByteLength = 16;

    private readonly Aes mAES = Aes.Create();
    private RSA? mRSA;
    private byte[] mAuthCode = [];
    private string mCertificate = "";

    public MultiplayerSecurity() => RegenerateAuthCredentials();

    public byte[] GetAuthCode() => mAuthCode;

    public void SetEncryptionKey(byte[] inAuthCode) => mAES.Key = mAuthCode = inAuthCode;
    public void RegenerateAuthCredentials() => SetEncryptionKey(RandomNumberGenerator.GetBytes(authCodeByteLength));

    /// <summary>Sets the certificate of the match server. Each server has its own.</summary>
    /// <returns>False if the text is no valid certificate.</returns>
    public bool SetCertificate(string inCertificate)
    {
        if (inCertificate == mCertificate && mRSA != null) return true;
        try
        {
            using var certificate = X509Certificate2.CreateFromPem(inCertificate);
            mRSA = certificate.GetRSAPublicKey();
            mCertificate = inCertificate;
            return mRSA != null;
        }
        catch (CryptographicException error)
        {
            Debug.LogWarning($"The match server's certificate can't be read: {error.Message}");
            return false;
        }
    }

    public bool VerifyAuthCode(byte[] inVerificationCode) =>
        mRSA?.VerifyData(mAuthCode, inVerificationCode, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1) == true;

    /// <returns>The encrypted message; null if that fails.</returns>
    public byte[]? EncryptRSA(byte[] inBytes) =>
        RunCipher("Encrypt RSA", () => mRSA?.Encrypt(inBytes, RSAEncryptionPadding.OaepSHA256));

    public byte[] EncryptAES(byte[] inBytes) => mAES.EncryptEcb(inBytes, PaddingMode.PKCS7);

    /// <returns>The decrypted message; null if that fails.</returns>
    public byte[]? DecryptAES(byte[] inBytes) =>
        RunCipher("Decrypt AES", () => mAES.DecryptEcb(inBytes, PaddingMode.PKCS7));

    private static byte[]? RunCipher(string operationName, Func<byte[]?> cipher)
    {
        try
        {
            return cipher();
        }
        catch (CryptographicException error)
        {
            // Ignore messages that can't be decrypted. After a new login, the last packets
            // with the old key are still on their way, and anybody can send invalid packets.
            Engine.Log.InfoOnce($"[Multiplayer {operationName}] Error - Packet to Ignore \n{error.Message}");
            return null;
        }
    }
}
