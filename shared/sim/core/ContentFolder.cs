namespace VLTShared;

/// <summary>Finds the authored content: beside the program when it is installed, in the checkout otherwise.</summary>
public static class ContentFolder
{
    private static string? _root;

    /// <exception cref="DirectoryNotFoundException">There is no content folder at or above the program or the current folder.</exception>
    public static string Root
    {
        get => _root ??= Find();
        set => _root = value;
    }

    public static string Path(params ReadOnlySpan<string> parts) =>
        global::System.IO.Path.Combine([Root, .. parts]);

    private static string Find()
    {
        foreach (var start in new[] { AppContext.BaseDirectory, Environment.CurrentDirectory })
        {
            for (var folder = new DirectoryInfo(start); folder != null; folder = folder.Parent)
            {
                var content = global::System.IO.Path.Combine(folder.FullName, "content");
                if (Directory.Exists(content)) return content;
            }
        }
        throw new DirectoryNotFoundException(
            $"No folder \"content\" at or above {AppContext.BaseDirectory} or {Environment.CurrentDirectory}.");
    }
}
