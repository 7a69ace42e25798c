using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Tells a Linux desktop that the window fills the screen. The window library only removes the frame and asks for the
/// screen's size, so that GNOME's top bar would stay visible, and tiling desktops wouldn't enlarge the window at all.
/// </summary>
internal static unsafe partial class FullScreenRequest
{
    private const int ClientMessageEvent = 33, XEventFieldCount = 24, ProgramIDShift = 18;
    private const nint SubstructureEvents = 1 << 19 | 1 << 20;

    private static nint _window;

    /// <summary>
    /// Tells the desktop once, as soon as the window has the focus, because that is how it is found. Some desktops take
    /// the focus away for a moment while they remove the frame.
    /// </summary>
    public static void Begin()
    {
        if (!OperatingSystem.IsLinux() || _window != 0) return;
        _ = XGetInputFocus(glXGetCurrentDisplay(), out var window, out _);
        // X numbers the objects of each program in a range of its own, so that this detects windows of other programs.
        if (window >> ProgramIDShift != glXGetCurrentDrawable() >> ProgramIDShift) return;
        _window = window;
        Send(shouldFill: true);
    }

    public static void End()
    {
        if (_window != 0) Send(shouldFill: false);
        _window = 0;
    }

    private static void Send(bool shouldFill)
    {
        var connection = glXGetCurrentDisplay();
        // The fields of an XClientMessageEvent on a 64-bit system.
        var message = stackalloc nint[XEventFieldCount];
        message[0] = ClientMessageEvent;
        message[4] = _window;
        message[5] = XInternAtom(connection, "_NET_WM_STATE", 0);
        message[6] = 32;
        message[7] = shouldFill ? 1 : 0;
        message[8] = XInternAtom(connection, "_NET_WM_STATE_FULLSCREEN", 0);
        message[10] = 1;
        _ = XSendEvent(connection, XDefaultRootWindow(connection), 0, SubstructureEvents, message);
    }

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDisplay();

    [LibraryImport("libGL.so.1")]
    private static partial nint glXGetCurrentDrawable();

    [LibraryImport("libX11.so.6")]
    private static partial int XGetInputFocus(nint connection, out nint window, out int revertTo);

    [LibraryImport("libX11.so.6", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint XInternAtom(nint connection, string name, int mustExist);

    [LibraryImport("libX11.so.6")]
    private static partial nint XDefaultRootWindow(nint connection);

    [LibraryImport("libX11.so.6")]
    private static partial int XSendEvent(nint connection, nint window, int propagate, nint eventMask, nint* message);
}
