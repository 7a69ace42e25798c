using System.Buffers.Binary;
using System.Runtime.InteropServices;

namespace MatchServer;

/// <summary>
/// Remembers the accepted login requests by their first bytes. A game encrypts every
/// request differently, so if one arrives twice, an attacker has recorded it to log in as
/// the player. If the server keeps its key for the next run, it also keeps these bytes.
/// </summary>
internal sealed class UsedLoginRequests
{
    private const int MaxFingerprintCount = 100_000, FingerprintSize = 16;

    private readonly string? _filePath;
    private readonly Action<string> _log;
    private readonly Lock _fileLock = new();
    private HashSet<UInt128> _latestFingerprints = [], _previousFingerprints = [];

    /// <param name="folder">
    /// The folder in which to save the used requests. Null if the server
    /// makes a new key for each run, because old requests are then useless.
    /// </param>
    public UsedLoginRequests(string? folder, Action<string> log)
    {
        _filePath = folder == null ? null : Path.Combine(folder, "matchserver.logins");
        _log = log;
        if (_filePath != null && File.Exists(_filePath))
            _previousFingerprints = [.. MemoryMarshal.Cast<byte, UInt128>(File.ReadAllBytes(_filePath))];
    }

    public static UInt128 GetFingerprint(byte[] request) => BinaryPrimitives.ReadUInt128LittleEndian(request);

    public bool Contains(UInt128 fingerprint) =>
        _latestFingerprints.Contains(fingerprint) || _previousFingerprints.Contains(fingerprint);

    /// <returns>Whether the request is new; false if it was used before.</returns>
    public bool Add(UInt128 fingerprint)
    {
        if (Contains(fingerprint)) return false;
        if (_latestFingerprints.Count >= MaxFingerprintCount)
        {
            _previousFingerprints = _latestFingerprints;
            _latestFingerprints = [];
        }
        _latestFingerprints.Add(fingerprint);
        return true;
    }

    /// <summary>
    /// Stores the first bytes of a request, so that they are still known after a restart. Disks can be
    /// slow, so this happens on the thread that decrypts the request, before the player is logged in.
    /// </summary>
    public void StoreFingerprint(UInt128 fingerprint)
    {
        if (_filePath == null) return;
        try
        {
            lock (_fileLock)
            {
                using var file = new FileStream(_filePath, FileMode.OpenOrCreate);
                // Writes after the last complete entry, because a crash may have left an incomplete one at the end.
                var end = file.Length / FingerprintSize * FingerprintSize;
                if (end >= 2 * MaxFingerprintCount * FingerprintSize)
                {
                    var latestFingerprints = new byte[MaxFingerprintCount * FingerprintSize];
                    file.Position = end - latestFingerprints.Length;
                    file.ReadExactly(latestFingerprints);
                    file.Position = 0;
                    file.Write(latestFingerprints);
                    file.SetLength(end = latestFingerprints.Length);
                }
                file.Position = end;
                file.Write(MemoryMarshal.AsBytes([fingerprint]));
            }
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // Only logs the error, so that players can log in even if the disk is full.
            _log($"The list of used logins can't be saved, so it will be lost at the next restart: {error.Message}");
        }
    }
}
