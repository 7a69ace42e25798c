/*
 * Filters the simulation's log lines, formats them and passes them to a handler. The handler and
 * the minimum level come from the SimContext of the current race, with a shared handler as the
 * fallback. All the logging methods end in Internal_Log, which checks the level and adds the time,
 * thread name and prefix. Interpolated strings take a separate route: the compiler creates a
 * LogInterpolatedStringHandler, whose constructor asks IsLogged before any text is put together.
 */
using System.Collections;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text;

namespace VLTShared;

/// <summary>
/// Ordered by severity, because IsLogged compares the values. Log must stay the zero value, as it
/// is the level that a new SimContext starts with.
/// </summary>
public enum DebugLogLevel
{
    Log,
    Warning,
    AssertFail,
    Error,
}

/// <summary>
/// The simulation's log. Each line goes to the handler that the host has registered, and is
/// only built if it is needed. Each race has its own handler; threads without a race share one.
/// </summary>
public static class Debug
{
    public delegate void LogMessageHandler(DebugLogLevel level, string text);

    public const string LOG_MESSAGE_PREFIX = " [Sim] ";
    public const string LOG_DATE_FORMAT = "[dd/MM/yyyy HH:mm:ss,fff] ";

#pragma warning disable CS0649, CS0169 // Never raised by the simulation; hosts may still subscribe to it.
    public static LogMessageHandler? onDebugErrorLogged;
#pragma warning restore CS0649, CS0169

    private static LogMessageHandler? _logHandlerOutsideRaces;

    /// <summary>
    /// Also falls back to the shared handler if there is a race but it has no handler of its own.
    /// </summary>
    public static LogMessageHandler? onDebugLogged => SimContext.CurrentOrNull?.LogHandler ?? _logHandlerOutsideRaces;

    /// <summary>Lines below this level are dropped before their text is built.</summary>
    public static DebugLogLevel minimumLevel
    {
        // Only a race stores a level. Without one, the lowest level applies and nothing is
        // filtered out.
        get => SimContext.CurrentOrNull?.MinimumLogLevel ?? DebugLogLevel.Log;
        set => SimContext.Current.MinimumLogLevel = value;
    }

    /// <summary>
    /// Registers for the current race if the calling thread has one, so a host must call this
    /// inside the race's context to get that race's lines. A later call replaces the handler.
    /// </summary>
    public static void RegisterDebugLogHandler(LogMessageHandler handler)
    {
        if (handler == null) throw new ArgumentException("RegisterDebugLogHandler -> Handler is Null");

        if (SimContext.CurrentOrNull is { } context)
            context.LogHandler = handler;
        else
            _logHandlerOutsideRaces = handler;
    }

    public static bool IsLogged(DebugLogLevel level) => onDebugLogged != null && level >= minimumLevel;

    /// <summary>
    /// With format set to false, the text reaches the handler as it is, without time, thread name
    /// or prefix.
    /// </summary>
    public static void Internal_Log(DebugLogLevel level, string text, bool format)
    {
        if (!IsLogged(level)) return;

        if (format)
        {
            var builder = StringBuilderPool.Get();
            builder.Append(
                    SimContext.CurrentClock.GetLocalNow().ToString(LOG_DATE_FORMAT, CultureInfo.InvariantCulture))
                .Append(Thread.CurrentThread.Name).Append(LOG_MESSAGE_PREFIX).Append(text);
            // The text must be copied out before the builder goes back to the pool, where another
            // caller may reuse it.
            text = builder.ToString();
            StringBuilderPool.Return(builder);
        }
        onDebugLogged!(level, text);
    }

    public static void Log(string text) => Internal_Log(DebugLogLevel.Log, text, true);

    /// <summary>Logs an interpolated string, which is only built if the line is logged.</summary>
    public static void Log(ref LogInterpolatedStringHandler<NormalLogLevel> text)
    {
        // If the line isn't logged, the handler was never given a text builder, so its text
        // mustn't be read.
        if (text.ShouldBeLogged) Internal_Log(DebugLogLevel.Log, text.ToStringAndClear(), true);
    }

    public static void Log(object? value) => Internal_Log(DebugLogLevel.Log, StringGetValueOf(value), true);

    public static void Log(IList? values) => LogValues(DebugLogLevel.Log, values);

    /// <summary>
    /// The pattern is filled in only if the line is logged, but the caller still evaluates the
    /// values.
    /// </summary>
    public static void LogFormat(string pattern, params ReadOnlySpan<object?> values) =>
        LogPattern(DebugLogLevel.Log, pattern, values);

    public static void LogWarning(string text) => Internal_Log(DebugLogLevel.Warning, text, true);

    /// <inheritdoc cref="Log(ref LogInterpolatedStringHandler{NormalLogLevel})"/>
    public static void LogWarning(ref LogInterpolatedStringHandler<WarningLogLevel> text)
    {
        if (text.ShouldBeLogged) Internal_Log(DebugLogLevel.Warning, text.ToStringAndClear(), true);
    }

    public static void LogWarningFormat(string pattern, params ReadOnlySpan<object?> values) =>
        LogPattern(DebugLogLevel.Warning, pattern, values);

    public static void LogError(string text) => Internal_Log(DebugLogLevel.Error, text, true);

    public static void LogError(IList? values) => LogValues(DebugLogLevel.Error, values);

    public static void LogErrorFormat(string pattern, params ReadOnlySpan<object?> values) =>
        LogPattern(DebugLogLevel.Error, pattern, values);

    /// <summary>
    /// Writes three lines, and only the first has the time and prefix. An exception that was never
    /// thrown has no stack trace, so its last line is empty.
    /// </summary>
    public static void LogError(Exception? error)
    {
        if (error == null) return;
        Internal_Log(DebugLogLevel.Error, "-- > Error StackStrace < --", true);
        Internal_Log(DebugLogLevel.Error, error.Message, false);
        Internal_Log(DebugLogLevel.Error, error.StackTrace ?? "", false);
    }

    public static void Assert(bool condition)
    {
    }

    public static void Assert(bool condition, string text)
    {
    }

    public static void Assert(bool condition, string text, params ReadOnlySpan<object?> values)
    {
    }

    public static string StringGetValueOf(object? value) => value?.ToString() ?? "Null";

    private static void LogValues(DebugLogLevel level, IList? values)
    {
        // Checks the level here as well, to avoid joining the values for nothing. They are joined
        // without a separator: 1, 2 and 3 become "123".
        if (values == null || values.Count == 0 || !IsLogged(level)) return;

        var text = new StringBuilder();
        foreach (var value in values) text.Append(StringGetValueOf(value));
        Internal_Log(level, text.ToString(), true);
    }

    private static void LogPattern(DebugLogLevel level, string pattern, ReadOnlySpan<object?> values)
    {
        if (IsLogged(level)) Internal_Log(level, string.Format(CultureInfo.CurrentCulture, pattern, values), true);
    }
}

/// <summary>
/// Lets a type stand for a level. The compiler calls the constructor of the string handler itself,
/// so the level comes in as a type argument.
/// </summary>
public interface IHasLogLevel
{
    static abstract DebugLogLevel Level { get; }
}

public readonly struct NormalLogLevel : IHasLogLevel
{
    public static DebugLogLevel Level => DebugLogLevel.Log;
}

public readonly struct WarningLogLevel : IHasLogLevel
{
    public static DebugLogLevel Level => DebugLogLevel.Warning;
}

/// <summary>An interpolated text for the log. It's only built if lines of its level are logged.</summary>
[InterpolatedStringHandler]
public ref struct LogInterpolatedStringHandler<TLine> where TLine : IHasLogLevel
{
    private DefaultInterpolatedStringHandler _text;

    /// <summary>
    /// When isLogged is false, the compiler skips all the Append calls, and the expressions inside
    /// the string aren't evaluated either. They mustn't have side effects that the simulation
    /// needs.
    /// </summary>
    public LogInterpolatedStringHandler(int literalLength, int formattedCount, out bool isLogged)
    {
        ShouldBeLogged = isLogged = Debug.IsLogged(TLine.Level);
        if (isLogged) _text = new DefaultInterpolatedStringHandler(literalLength, formattedCount);
    }

    public bool ShouldBeLogged { get; }

    public void AppendLiteral(string text) => _text.AppendLiteral(text);

    public void AppendFormatted<T>(T value) => _text.AppendFormatted(value);

    public void AppendFormatted<T>(T value, string? format) => _text.AppendFormatted(value, format);

    public void AppendFormatted(ReadOnlySpan<char> value) => _text.AppendFormatted(value);

    /// <summary>
    /// Also gives the rented buffer back, so it should be called once, after the last part is
    /// appended.
    /// </summary>
    public string ToStringAndClear() => _text.ToStringAndClear();
}

public sealed partial class SimContext
{
    /// <summary>
    /// Null until a handler is registered within this race; until then its lines go to the shared
    /// handler.
    /// </summary>
    public Debug.LogMessageHandler? LogHandler { get; set; }

    public DebugLogLevel MinimumLogLevel { get; set; }
}
