using System.Globalization;
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Writes to the log. Errors and exceptions end the session with the error dialog; everything
/// else is only logged. The simulation has a class of the same name for its own log.
/// </summary>
public static class Debug
{
    public static void Log(object? message, object? sourceObject = null) =>
        Engine.Log.Info(FormatMessage(message, sourceObject));

    public static void LogInfo(object? message, object? sourceObject = null) => Log(message, sourceObject);

    public static void LogWarning(object? message, object? sourceObject = null) =>
        Engine.Log.Warning(FormatMessage(message, sourceObject));

    public static void LogError(object? message, object? sourceObject = null) =>
        Engine.Log.Error(FormatMessage(message, sourceObject));

    public static void LogFormat(string format, params object?[] values) => Log(Fill(format, values));
    public static void LogWarningFormat(string format, params object?[] values) => LogWarning(Fill(format, values));
    public static void LogErrorFormat(string format, params object?[] values) => LogError(Fill(format, values));

    public static void LogFormat(Node sourceObject, string format, params object?[] values) =>
        Log(Fill(format, values), sourceObject);

    public static void LogWarningFormat(Node sourceObject, string format, params object?[] values) =>
        LogWarning(Fill(format, values), sourceObject);

    public static void LogErrorFormat(Node sourceObject, string format, params object?[] values) =>
        LogError(Fill(format, values), sourceObject);

    public static void LogCat(params object?[] items) => Log(string.Concat(items));
    public static void LogInfoCat(params object?[] items) => Log(string.Concat(items));
    public static void LogWarningCat(params object?[] items) => LogWarning(string.Concat(items));
    public static void LogErrorCat(params object?[] items) => LogError(string.Concat(items));

    public static void LogException(Exception exception, object? sourceObject = null) =>
        Engine.Log.Exception(exception);

    /// <summary>Logs an exception that the game can recover from, without ending the session.</summary>
    public static void LogExceptionSilent(Exception exception)
    {
        Log(exception.Message);
        Log(exception.StackTrace ?? "");
    }

    /// <summary>
    /// Does nothing: a call only documents an assumption. To check
    /// a condition, use <see cref="GameUtility.Assert(bool)"/>.
    /// </summary>
    public static void Assert(bool condition) { }

    public static void Assert(bool condition, object? message) { }
    public static void AssertFormat(bool condition, string message, params object?[] values) { }

    public static void Break() => DebugBreak();

    public static void DebugBreak()
    {
        if (System.Diagnostics.Debugger.IsAttached) System.Diagnostics.Debugger.Break();
    }

    public static void ClearDeveloperConsole()
    {
        if (!Console.IsOutputRedirected) Console.Clear();
    }

    public static bool developerConsoleVisible { get; set; }

    public static bool isDebugBuild =>
#if DEBUG
        true;
#else
        false;
#endif

    /// <summary>
    /// A line in the 3D world that helps with debugging. Any 3D view can draw it by handling <see cref="LineDrawn"/>.
    /// </summary>
    public readonly record struct Line(Vector3 Start, Vector3 End, SKColor Color, float Duration, bool DepthTest);

    public static event Action<Line>? LineDrawn;

    public static void DrawLine(Vector3 start, Vector3 end, SKColor? color = null, float duration = 0,
        bool depthTest = true) =>
        LineDrawn?.Invoke(new(start, end, color ?? SKColors.White, duration, depthTest));

    public static void DrawRay(Vector3 start, Vector3 direction, SKColor? color = null, float duration = 0,
        bool depthTest = true) =>
        DrawLine(start, start + direction, color, duration, depthTest);

    private static string Fill(string format, object?[] values) =>
        string.Format(CultureInfo.InvariantCulture, format, values);

    private static string FormatMessage(object? message, object? sourceObject)
    {
        var text = message?.ToString() ?? "";
        var node = sourceObject as Node ?? (sourceObject as Component)?.Node;
        return node == null ? text : $"{text} ({node.Path})";
    }
}
