/// <summary>
/// A file that the build makes out of the content. Time stamps don't tell whether it is still good: a sheet may be brought back
/// with its old one, or change while it is read. So it is made each time, and what is built from it only follows when it differs.
/// </summary>
public static class BuiltFile
{
    public static void Write(string path, byte[] content)
    {
        if (!File.Exists(path) || !File.ReadAllBytes(path).AsSpan().SequenceEqual(content)) File.WriteAllBytes(path, content);
    }
}
