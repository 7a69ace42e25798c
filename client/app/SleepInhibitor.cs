using System.Diagnostics;
using System.Runtime.InteropServices;
using Tmds.DBus.Protocol;

/// <summary>
/// Keeps the screen from turning off while the game is in front,
/// because players watch a race without touching anything.
/// </summary>
/// <param name="messageBusAddress">Address of the D-Bus session on Linux; null if there is none.</param>
public sealed partial class SleepInhibitor(string? messageBusAddress)
{
    private const string Name = "org.freedesktop.ScreenSaver", Path = "/org/freedesktop/ScreenSaver";
    private const uint StayInEffectFlag = 0x80000000, SystemAndDisplayRequiredFlags = 3;

    private bool _isScreenKeptOn;
    private Process? _keepAwakeProcess;
    private Task<DBusConnection?> _keepAwakeConnection = Task.FromResult<DBusConnection?>(null);

    public void KeepScreenOn(bool shouldStayOn)
    {
        if (shouldStayOn == _isScreenKeptOn) return;
        _isScreenKeptOn = shouldStayOn;
        if (OperatingSystem.IsWindows())
            _ = SetThreadExecutionState(shouldStayOn
                ? StayInEffectFlag | SystemAndDisplayRequiredFlags
                : StayInEffectFlag);
        else if (OperatingSystem.IsMacOS())
        {
            _keepAwakeProcess?.Kill();
            _keepAwakeProcess = shouldStayOn
                ? Process.Start("/usr/bin/caffeinate", ["-d", "-w", $"{Environment.ProcessId}"])
                : null;
        }
        else if (messageBusAddress != null)
        {
            var previousConnection = _keepAwakeConnection;
            _keepAwakeConnection =
                Task.Run(() => RequestToKeepScreenOn(previousConnection, messageBusAddress, shouldStayOn));
        }
    }

    /// <summary>
    /// Asks a Linux desktop to keep the screen on, or to stop doing so.
    /// The request holds as long as the returned connection stays open.
    /// </summary>
    private static async Task<DBusConnection?> RequestToKeepScreenOn(Task<DBusConnection?> previousConnection,
        string messageBusAddress, bool shouldStayOn)
    {
        (await previousConnection.ConfigureAwait(false))?.Dispose();
        if (!shouldStayOn) return null;
        DBusConnection? connection = null;
        try
        {
            connection = new(messageBusAddress);
            await connection.ConnectAsync().ConfigureAwait(false);
            await connection.CallMethodAsync(CreateInhibitMessage(connection)).ConfigureAwait(false);
            return connection;
        }
        catch (Exception error) when (error is DBusExceptionBase or IOException or ArgumentException
            or ObjectDisposedException)
        {
            // Give up, because this desktop has no service that keeps the screen on.
            connection?.Dispose();
            return null;
        }
    }

    private static MessageBuffer CreateInhibitMessage(DBusConnection connection)
    {
        using var writer = connection.GetMessageWriter();
        writer.WriteMethodCallHeader(Name, Path, Name, "Inhibit", "ss");
        writer.WriteString("Undercut");
        writer.WriteString("Undercut");
        return writer.CreateMessage();
    }

    [LibraryImport("kernel32.dll")]
    private static partial uint SetThreadExecutionState(uint state);
}
