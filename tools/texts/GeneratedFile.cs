/// <summary>
/// A file that the build makes from the content. Time stamps don't tell whether it is still up to
/// date: a sheet may be restored with its old one, or change while it is read. So the content is built
/// each time, and the file is only written if it differs, so that nothing else has to be built again.
/// </summary>
public static class GeneratedFile
{
    public static void Write(string path, byte[] content)
    {
        if (!File.Exists(path) || !File.ReadAllBytes(path).AsSpan().SequenceEqual(content)) File.WriteAllBytes(path, content);
    }
}
