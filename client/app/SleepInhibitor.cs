using System.Diagnostics;
using System.Runtime.InteropServices;
using Tmds.DBus.Protocol;

/// <summary>Keeps the screen from turning off while the game is in front, because players watch a race without touching anything.</summary>
/// <param name="bus">Address of the D-Bus session on Linux; null if there is none.</param>
public sealed partial class SleepInhibitor(string? bus)
{
    private const string Name = "org.freedesktop.ScreenSaver", Path = "/org/freedesktop/ScreenSaver";
    private const uint UntilToldOtherwise = 0x80000000, SystemAndDisplay = 3;

    private bool _isKept;
    private Process? _caffeinate;
    private Task<DBusConnection?> _inhibition = Task.FromResult<DBusConnection?>(null);

    public void Keep(bool lit)
    {
        if (lit == _isKept) return;
        _isKept = lit;
        if (OperatingSystem.IsWindows()) _ = SetThreadExecutionState(lit ? UntilToldOtherwise | SystemAndDisplay : UntilToldOtherwise);
        else if (OperatingSystem.IsMacOS())
        {
            _caffeinate?.Kill();
            _caffeinate = lit ? Process.Start("/usr/bin/caffeinate", ["-d", "-w", $"{Environment.ProcessId}"]) : null;
        }
        else if (bus != null)
        {
            var before = _inhibition;
            _inhibition = Task.Run(() => Inhibit(before, bus, lit));
        }
    }

    /// <summary>
    /// Asks a Linux desktop to keep the screen on, or to stop doing so.
    /// The request holds as long as the returned connection stays open.
    /// </summary>
    private static async Task<DBusConnection?> Inhibit(Task<DBusConnection?> before, string bus, bool lit)
    {
        (await before.ConfigureAwait(false))?.Dispose();
        if (!lit) return null;
        DBusConnection? line = null;
        try
        {
            line = new(bus);
            await line.ConnectAsync().ConfigureAwait(false);
            await line.CallMethodAsync(Message(line)).ConfigureAwait(false);
            return line;
        }
        catch (Exception error) when (error is DBusExceptionBase or IOException or ArgumentException or ObjectDisposedException)
        {
            // This desktop has no screen saver service.
            line?.Dispose();
            return null;
        }
    }

    private static MessageBuffer Message(DBusConnection line)
    {
        using var writer = line.GetMessageWriter();
        writer.WriteMethodCallHeader(Name, Path, Name, "Inhibit", "ss");
        writer.WriteString("Undercut");
        writer.WriteString("Undercut");
        return writer.CreateMessage();
    }

    [LibraryImport("kernel32.dll")]
    private static partial uint SetThreadExecutionState(uint state);
}
