using System.Buffers.Binary;
using System.Runtime.InteropServices;

namespace MatchServer;

/// <summary>
/// Remembers the first bytes of each login request that was accepted. A game encrypts every
/// request anew, so one that comes a second time was recorded by somebody else, who would take
/// the player's place with it. If the server's key is kept for the next run, so are these bytes.
/// </summary>
internal sealed class UsedRequests
{
    private const int Max = 100_000, Size = 16;

    private readonly string? _file;
    private readonly Action<string> _report;
    private readonly Lock _writing = new();
    private HashSet<UInt128> _latest = [], _before = [];

    /// <param name="folder">The folder of the server's key; null if every run makes a new key.</param>
    public UsedRequests(string? folder, Action<string> note)
    {
        (_file, _report) = (folder == null ? null : Path.Combine(folder, "matchserver.logins"), note);
        if (_file != null && File.Exists(_file)) _before = [.. MemoryMarshal.Cast<byte, UInt128>(File.ReadAllBytes(_file))];
    }

    public static UInt128 MarkOf(byte[] request) => BinaryPrimitives.ReadUInt128LittleEndian(request);

    public bool Contains(UInt128 mark) => _latest.Contains(mark) || _before.Contains(mark);

    /// <returns>Whether the request is new; false if it was used before.</returns>
    public bool Add(UInt128 mark)
    {
        if (Contains(mark)) return false;
        if (_latest.Count >= Max) (_before, _latest) = (_latest, []);
        _latest.Add(mark);
        return true;
    }

    /// <summary>
    /// Stores the first bytes of a request, so that they are still known after a restart. Disks can be
    /// slow, so this happens on the thread that decrypts the request, before the player is logged in.
    /// </summary>
    public void Keep(UInt128 mark)
    {
        if (_file == null) return;
        try
        {
            lock (_writing)
            {
                using var file = new FileStream(_file, FileMode.OpenOrCreate);
                // A crash may have left an incomplete entry at the end.
                var end = file.Length / Size * Size;
                if (end >= 2 * Max * Size)
                {
                    var latest = new byte[Max * Size];
                    file.Position = end - latest.Length;
                    file.ReadExactly(latest);
                    file.Position = 0;
                    file.Write(latest);
                    file.SetLength(end = latest.Length);
                }
                file.Position = end;
                file.Write(MemoryMarshal.AsBytes([mark]));
            }
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // Players can log in even if the disk is full.
            _report($"The list of used logins can't be saved, so it will be lost at the next restart: {error.Message}");
        }
    }
}
