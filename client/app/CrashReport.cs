using System.Text;

/// <summary>What the game was doing, kept for the moment when it breaks.</summary>
public static class CrashReport
{
    public const string FileName = "last-error.txt";

    public static void Note(string key, string value) => Services.Current.CrashNotes[key] = value;

    /// <summary>Beside the player's other files, so that he can send it along.</summary>
    public static void Write(LogLine line)
    {
        if (World.Current.Options.DataFolder is not { } folder) return;
        var text = new StringBuilder();
        text.Append(Services.Current.Clock.UtcNow.ToString("u")).AppendLine();
        foreach (var (key, value) in Services.Current.CrashNotes) text.Append(key).Append(": ").AppendLine(value);
        text.AppendLine().AppendLine(line.Text).AppendLine(line.Stack);
        try
        {
            File.WriteAllText(Path.Combine(folder, FileName), text.ToString());
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"{FileName} cannot be written: {error.Message}");
        }
    }
}

public sealed partial class Services
{
    public SortedDictionary<string, string> CrashNotes { get; } = new(StringComparer.Ordinal);
}
