namespace VLTShared;

/// <summary>Finds the content folder: next to the program if it is installed, otherwise in the repository.</summary>
public static class ContentFolder
{
    private static string? _root;

    /// <exception cref="DirectoryNotFoundException">
    /// No content folder was found in the program's folder, the current folder or their parents.
    /// </exception>
    public static string Root
    {
        get => _root ??= FindRoot();
        set => _root = value;
    }

    public static string Path(params ReadOnlySpan<string> parts) =>
        global::System.IO.Path.Combine([Root, .. parts]);

    private static string FindRoot()
    {
        foreach (var start in new[] { AppContext.BaseDirectory, Environment.CurrentDirectory })
        {
            for (var folder = new DirectoryInfo(start); folder != null; folder = folder.Parent)
            {
                var contentPath = global::System.IO.Path.Combine(folder.FullName, "content");
                if (Directory.Exists(contentPath)) return contentPath;
            }
        }
        throw new DirectoryNotFoundException(
            $"No folder \"content\" at or above {AppContext.BaseDirectory} or {Environment.CurrentDirectory}.");
    }
}
