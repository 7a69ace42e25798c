/// <summary>The log of the library that sends usage events. It is only written with <c>./studio play --trace-events</c>.</summary>
public sealed class TallyhornLogger
{
    /// <summary>Whether the log is written; set by the command line for the whole run of the game.</summary>
    public static bool Enabled { get; set; }

    public bool LogErrors { get; set; } = Enabled;
    public bool LogWarnings { get; set; } = Enabled;
    public bool LogInfo { get; set; } = Enabled;

    public void Info(string message) => WriteIf(LogInfo, message);
    public void Warning(string message) => WriteIf(LogWarnings, message);

    /// <summary>Logs an error of the library. Unlike an error in the game's own log, it doesn't end the game.</summary>
    public void Error(string message) => WriteIf(LogErrors, message);

    private static void WriteIf(bool on, string message)
    {
        if (on) Console.WriteLine($"Tallyhorn: {message}");
    }
}
