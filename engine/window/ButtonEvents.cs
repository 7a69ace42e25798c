using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Receives presses and releases of the left mouse button directly from X11, Windows or macOS. The window library only
/// reports once per frame whether the button is down, and so misses the short clicks of touchpads and remote desktops.
/// </summary>
internal static unsafe partial class ButtonEvents
{
    private const int Press = 4, Release = 5, Left = 1;

    // Offsets in the XButtonEvent of a 64-bit system.
    private const int AtX = 64, AtY = 68, AtButton = 84;

    public readonly record struct Change(bool IsDown, int X, int Y);

    private static readonly List<Change> Pending = [];
    private static delegate* unmanaged[Cdecl]<nint, byte*, byte*, int> _read;

    /// <summary>Starts recording the clicks in the window of the current thread. Does nothing on Wayland.</summary>
    public static void Watch()
    {
        Pending.Clear();
        if (OperatingSystem.IsWindows())
            _receive = SetWindowLongPtrW((nint)Raylib_cs.Raylib.GetWindowHandle(), Receiver, (nint)(delegate* unmanaged<nint, uint, nint, nint, nint>)&Receive);
        if (OperatingSystem.IsMacOS()) WatchViews();
        if (!OperatingSystem.IsLinux() || !Environment.Is64BitProcess
            || !NativeLibrary.TryLoad("libGLX.so.0", out var glx) || !NativeLibrary.TryGetExport(glx, "glXGetCurrentDisplay", out var current)
            || !NativeLibrary.TryLoad("libX11.so.6", out var x11) || !NativeLibrary.TryGetExport(x11, "XESetWireToEvent", out var set)) return;
        var display = ((delegate* unmanaged[Cdecl]<nint>)current)();
        if (display == 0) return;
        foreach (var kind in new[] { Press, Release })
            _read = ((delegate* unmanaged[Cdecl]<nint, int, delegate* unmanaged[Cdecl]<nint, byte*, byte*, int>, delegate* unmanaged[Cdecl]<nint, byte*, byte*, int>>)set)(display, kind, &Read);
    }

    /// <summary>Returns the presses and releases since the last call, in their order.</summary>
    public static Change[] Take()
    {
        if (Pending.Count == 0) return [];
        Change[] changes = [.. Pending];
        Pending.Clear();
        return changes;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Read(nint display, byte* happened, byte* wire)
    {
        var isKept = _read(display, happened, wire);
        if (*(int*)(happened + AtButton) == Left) Pending.Add(new(*(int*)happened == Press, *(int*)(happened + AtX), *(int*)(happened + AtY)));
        return isKept;
    }

    private const int Receiver = -4, LeftDown = 0x201, LeftUp = 0x202;
    private static nint _receive;

    [UnmanagedCallersOnly]
    private static nint Receive(nint window, uint message, nint keys, nint place)
    {
        if (message is LeftDown or LeftUp) Pending.Add(new(message == LeftDown, (short)place, (short)(place >> 16)));
        return CallWindowProcW(_receive, window, message, keys, place);
    }

    [LibraryImport("user32")]
    private static partial nint SetWindowLongPtrW(nint window, int what, nint value);

    [LibraryImport("user32")]
    private static partial nint CallWindowProcW(nint receiver, nint window, uint message, nint keys, nint place);

    private const string ObjectiveC = "/usr/lib/libobjc.A.dylib";
    private static delegate* unmanaged<nint, nint, nint, void> _press, _release;

    /// <summary>Receives the clicks on macOS. All windows of the library use the same view class, so one hook is enough.</summary>
    private static void WatchViews()
    {
        if (_press != null) return;
        _press = Replace("mouseDown:", &Press);
        _release = Replace("mouseUp:", &Release);

        static delegate* unmanaged<nint, nint, nint, void> Replace(string method, delegate* unmanaged<nint, nint, nint, void> by) =>
            (delegate* unmanaged<nint, nint, nint, void>)SetImplementation(GetMethod(GetClass("GLFWContentView"), GetName(method)), (nint)by);

        [UnmanagedCallersOnly]
        static void Press(nint view, nint name, nint happened)
        {
            Pending.Add(new(true, Raylib_cs.Raylib.GetMouseX(), Raylib_cs.Raylib.GetMouseY()));
            _press(view, name, happened);
        }

        [UnmanagedCallersOnly]
        static void Release(nint view, nint name, nint happened)
        {
            Pending.Add(new(false, Raylib_cs.Raylib.GetMouseX(), Raylib_cs.Raylib.GetMouseY()));
            _release(view, name, happened);
        }
    }

    [LibraryImport(ObjectiveC, EntryPoint = "objc_getClass", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint GetClass(string name);

    [LibraryImport(ObjectiveC, EntryPoint = "sel_registerName", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint GetName(string method);

    [LibraryImport(ObjectiveC, EntryPoint = "class_getInstanceMethod")]
    private static partial nint GetMethod(nint kind, nint name);

    [LibraryImport(ObjectiveC, EntryPoint = "method_setImplementation")]
    private static partial nint SetImplementation(nint method, nint code);
}
