namespace Career;

/// <summary>
/// A file that only its owner may read: whoever has it can pass for him. It is there whole or not at all, since half a key on a full
/// disk would lock him out.
/// </summary>
public static class KeyFile
{
    public static void Write(string file, ReadOnlySpan<byte> bytes)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        var fresh = file + ".new";
        try
        {
            using (var stream = new FileStream(fresh, ForOwner))
            {
                stream.Write(bytes);
                stream.Flush(flushToDisk: true);
            }
            File.Move(fresh, file, overwrite: true);
        }
        catch
        {
            File.Delete(fresh);
            throw;
        }
    }

    public static FileStreamOptions ForOwner => OperatingSystem.IsWindows() ? new() { Mode = FileMode.Create, Access = FileAccess.Write }
        : new() { Mode = FileMode.Create, Access = FileAccess.Write, UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite };
}
