namespace Career;

/// <summary>
/// Writes a key to a file that only its owner can read, because anyone with the key can log
/// in as him. The file is replaced as a whole, so that a full disk can't leave half a key.
/// </summary>
public static class OwnerOnlyFile
{
    public static void Write(string file, ReadOnlySpan<byte> bytes)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        var temporaryFile = file + ".new";
        try
        {
            using (var stream = new FileStream(temporaryFile, OwnerOnlyOptions))
            {
                stream.Write(bytes);
                stream.Flush(flushToDisk: true);
            }
            File.Move(temporaryFile, file, overwrite: true);
        }
        catch
        {
            File.Delete(temporaryFile);
            throw;
        }
    }

    public static FileStreamOptions OwnerOnlyOptions => OperatingSystem.IsWindows()
        ? new() { Mode = FileMode.Create, Access = FileAccess.Write }
        : new()
        {
            Mode = FileMode.Create, Access = FileAccess.Write,
            UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite
        };
}
