using System.Collections.Concurrent;

namespace Engine;

public enum LogLevel { Info, Warning, Error, Exception }

public readonly record struct LogLine(LogLevel Level, string Text, string Stack);

/// <summary>
/// One log for all threads. Receivers get lines on the game's thread: its own at once, those of
/// other threads at the start of the next frame. Errors and exceptions end the game, so the engine
/// reports its own problems as warnings, and only exceptions of the game's callbacks as such.
/// </summary>
public static class Log
{
    public static void Info(string text) => Write(LogLevel.Info, text);

    public static void Warning(string text) => Write(LogLevel.Warning, text);

    public static void Error(string text) => Write(LogLevel.Error, text, Environment.StackTrace);

    public static void Exception(Exception error) =>
        Write(LogLevel.Exception, $"{error.GetType().Name}: {error.Message}", error.ToString());

    /// <summary>A complaint that would repeat every frame is written once.</summary>
    public static void WarningOnce(string text) => Once(LogLevel.Warning, text);

    public static void InfoOnce(string text) => Once(LogLevel.Info, text);

    private static void Once(LogLevel level, string text)
    {
        if (!World.Exists || World.Current.Log.FirstTime(text)) Write(level, text);
    }

    public static event Action<LogLine> Received
    {
        add => World.Current.Log.Received += value;
        remove => World.Current.Log.Received -= value;
    }

    private static void Write(LogLevel level, string text, string stack = "")
    {
        var line = new LogLine(level, text, stack);
        if (World.Exists) World.Current.Log.Write(line);
        else LogSink.Print(line);
    }
}

internal sealed class LogSink
{
    private readonly ConcurrentQueue<LogLine> _fromOutside = new();
    private readonly ConcurrentDictionary<string, bool> _said = new();
    private readonly int _thread = Environment.CurrentManagedThreadId;
    private bool _telling;

    public event Action<LogLine>? Received;

    /// <summary>Lines also go to the terminal from this level on.</summary>
    public LogLevel Printed { get; set; } = LogLevel.Warning;

    public bool FirstTime(string text) => _said.TryAdd(text, true);

    public void Write(LogLine line)
    {
        if (line.Level >= Printed) Print(line);

        // Lines of other threads wait for the next frame, and so do those that a receiver logs: it would otherwise call itself for ever.
        if (Environment.CurrentManagedThreadId == _thread && !_telling) Tell(line);
        else _fromOutside.Enqueue(line);
    }

    public void Deliver()
    {
        for (var waiting = _fromOutside.Count; waiting > 0 && _fromOutside.TryDequeue(out var line); waiting--) Tell(line);
    }

    private void Tell(LogLine line)
    {
        _telling = true;
        try
        {
            Received?.Invoke(line);
        }
        finally
        {
            _telling = false;
        }
    }

    public static void Print(LogLine line)
    {
        Print(line.Level == LogLevel.Info ? line.Text : $"{line.Level}: {line.Text}");
        if (line.Level == LogLevel.Exception) Print(line.Stack);
    }

    /// <summary>
    /// Writes to the terminal. Failures are ignored, so that the game goes on if the
    /// terminal was closed, or if the disk is full to which a desktop writes this.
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
