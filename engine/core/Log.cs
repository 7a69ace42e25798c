using System.Collections.Concurrent;

namespace Engine;

public enum LogLevel { Info, Warning, Error, Exception }

public readonly record struct LogLine(LogLevel Level, string Text, string StackTrace);

/// <summary>
/// The log of a world. All threads can write to it, but its receivers are always called on the game's thread: for lines
/// from other threads, at the start of the next frame. Errors and exceptions end the game. The engine therefore
/// logs its own problems as warnings, and only exceptions in the game's callbacks as exceptions.
/// </summary>
public static class Log
{
    public static void Info(string text) => Write(LogLevel.Info, text);

    public static void Warning(string text) => Write(LogLevel.Warning, text);

    public static void Error(string text) => Write(LogLevel.Error, text, Environment.StackTrace);

    public static void Exception(Exception error) =>
        Write(LogLevel.Exception, $"{error.GetType().Name}: {error.Message}", error.ToString());

    /// <summary>
    /// Logs a warning unless the same text was logged before. For problems that would be reported in every frame.
    /// </summary>
    public static void WarningOnce(string text) => Once(LogLevel.Warning, text);

    public static void InfoOnce(string text) => Once(LogLevel.Info, text);

    private static void Once(LogLevel level, string text)
    {
        if (!World.Exists || World.Current.Log.TryMarkAsLogged(text)) Write(level, text);
    }

    public static event Action<LogLine> Received
    {
        add => World.Current.Log.Received += value;
        remove => World.Current.Log.Received -= value;
    }

    private static void Write(LogLevel level, string text, string stack = "")
    {
        var line = new LogLine(level, text, stack);
        if (World.Exists)
            World.Current.Log.Write(line);
        else
            LogSink.Print(line);
    }
}

internal sealed class LogSink
{
    private readonly ConcurrentQueue<LogLine> _waitingLines = new();
    private readonly ConcurrentDictionary<string, bool> _loggedTexts = new();
    private readonly int _gameThreadId = Environment.CurrentManagedThreadId;
    private bool _isNotifying;

    public event Action<LogLine>? Received;

    /// <summary>The lowest level of lines that are also written to the terminal.</summary>
    public LogLevel MinPrintedLevel { get; set; } = LogLevel.Warning;

    public bool TryMarkAsLogged(string text) => _loggedTexts.TryAdd(text, true);

    public void Write(LogLine line)
    {
        if (line.Level >= MinPrintedLevel) Print(line);

        // Lines from other threads wait for the next frame. So do lines that are logged while the log's
        // receivers are called: a receiver that logs something would otherwise call itself for ever.
        if (Environment.CurrentManagedThreadId == _gameThreadId && !_isNotifying)
            NotifyReceivers(line);
        else
            _waitingLines.Enqueue(line);
    }

    public void DeliverWaitingLines()
    {
        for (var waitingCount = _waitingLines.Count;
            waitingCount > 0 && _waitingLines.TryDequeue(out var line);
            waitingCount--)
            NotifyReceivers(line);
    }

    private void NotifyReceivers(LogLine line)
    {
        _isNotifying = true;
        try
        {
            Received?.Invoke(line);
        }
        finally
        {
            _isNotifying = false;
        }
    }

    public static void Print(LogLine line)
    {
        Print(line.Level == LogLevel.Info ? line.Text : $"{line.Level}: {line.Text}");
        if (line.Level == LogLevel.Exception) Print(line.StackTrace);
    }

    /// <summary>
    /// Writes to the terminal. Errors are ignored, so that the game goes on if the
    /// terminal was closed, or if its output goes to a file and the disk is full.
    /// </summary>
    public static void Print(string text)
    {
        try
        {
            Console.Error.WriteLine(text);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
        }
    }
}
