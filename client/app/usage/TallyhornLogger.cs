/// <summary>What the event library says of itself. Players never see it; <c>--trace-events</c> does.</summary>
public sealed class TallyhornLogger
{
    /// <summary>For a whole run of the game, from its command line.</summary>
    public static bool Enabled { get; set; }

    public bool LogErrors { get; set; } = Enabled;
    public bool LogWarnings { get; set; } = Enabled;
    public bool LogInfo { get; set; } = Enabled;

    public void Info(string line) => Write(LogInfo, line);
    public void Warning(string line) => Write(LogWarnings, line);

    /// <summary>Never an error of the game: that would end it.</summary>
    public void Error(string line) => Write(LogErrors, line);

    private static void Write(bool on, string line)
    {
        if (on) Console.WriteLine($"Tallyhorn: {line}");
    }
}
