/// <summary>
/// Writes a file that the build generates from the content, but only if it differs from the existing
/// one, so that nothing else has to be built again. Time stamps can't show whether the file is up to
/// date, because a text sheet may be restored with its old time stamp, or change while it is read.
/// </summary>
public static class GeneratedFileWriter
{
    public static void WriteIfChanged(string path, byte[] content)
    {
        if (!File.Exists(path) || !File.ReadAllBytes(path).AsSpan().SequenceEqual(content))
            File.WriteAllBytes(path, content);
    }
}
