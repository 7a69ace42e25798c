using System.Text;

/// <summary>Keeps notes of what the game is doing, and writes them into a file when an error occurs.</summary>
public static class CrashReport
{
    public const string FileName = "last-error.txt";

    /// <summary>The report's path; null if the game keeps no files.</summary>
    public static string? FilePath =>
        World.Current.Options.SaveDataFolder is { } folder ? Path.Combine(folder, FileName) : null;

    public static void AddNote(string key, string value) => World.Current.CrashReportNotes[key] = value;

    /// <summary>Writes a report about an error into the player's data folder, so that he can send it in.</summary>
    public static void WriteReport(LogLine logLine)
    {
        if (FilePath is not { } file) return;
        var text = new StringBuilder();
        text.Append(new GameClock().UtcNow.ToString("u")).AppendLine();
        foreach (var (key, value) in World.Current.CrashReportNotes) text.Append(key).Append(": ").AppendLine(value);
        text.AppendLine().AppendLine(logLine.Text).AppendLine(logLine.StackTrace);
        // Replace the home folder, because its path contains the player's user name.
        if (Environment.GetFolderPath(Environment.SpecialFolder.UserProfile) is { Length: > 1 } homeFolder)
            text.Replace(homeFolder, "~");
        try
        {
            System.IO.File.WriteAllText(file, text.ToString());
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"{FileName} cannot be written: {error.Message}");
        }
    }
}
