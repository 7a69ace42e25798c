/// <summary>The event library's own log. It is only written with <c>--trace-events</c>.</summary>
public sealed class TallyhornLogger
{
    /// <summary>Whether the log is written; set by the command line for the whole run of the game.</summary>
    public static bool Enabled { get; set; }

    public bool LogErrors { get; set; } = Enabled;
    public bool LogWarnings { get; set; } = Enabled;
    public bool LogInfo { get; set; } = Enabled;

    public void Info(string line) => Write(LogInfo, line);
    public void Warning(string line) => Write(LogWarnings, line);

    /// <summary>Logs an error of the event library. It doesn't count as an error of the game, which would end the game.</summary>
    public void Error(string line) => Write(LogErrors, line);

    private static void Write(bool on, string line)
    {
        if (on) Console.WriteLine($"Tallyhorn: {line}");
    }
}
