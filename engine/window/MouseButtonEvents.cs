using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Receives presses and releases of the left mouse button, and movements of the wheel, directly from X11, Windows or
/// macOS. The window library only reports once per frame whether the button is down and how far the wheel was turned
/// last. It misses the short clicks of touchpads and remote desktops, and most steps of a fast wheel or a touchpad.
/// </summary>
internal static unsafe partial class MouseButtonEvents
{
    private const int ButtonPressEvent = 4, ButtonReleaseEvent = 5, LeftButton = 1;

    /// <summary>
    /// X11 reports each notch of the wheel as a press of one of these buttons: up, down, left and right.
    /// </summary>
    private const int FirstWheelButton = 4, LastWheelButton = 7;

    // Offsets in the XButtonEvent of a 64-bit system.
    private const int XByteOffset = 64, YByteOffset = 68, ButtonByteOffset = 84;

    public readonly record struct ButtonChange(bool IsDown, int X, int Y);

    private static readonly List<ButtonChange> PendingButtonChanges = [];
    private static float _pendingWheelNotches;
    private static bool _isRecordingWheel;
    private static delegate* unmanaged[Cdecl]<nint, byte*, byte*, int> _originalX11EventReader;

    /// <summary>Starts recording clicks and the wheel in the window of the current thread. Does nothing on Wayland.</summary>
    public static void StartRecordingClicks()
    {
        PendingButtonChanges.Clear();
        _pendingWheelNotches = 0;
        _isRecordingWheel = !OperatingSystem.IsLinux();
        if (OperatingSystem.IsWindows())
            _originalWindowProcedure = SetWindowLongPtrW((nint)Raylib_cs.Raylib.GetWindowHandle(), WindowProcedureIndex,
                (nint)(delegate* unmanaged<nint, uint, nint, nint, nint>)&ReceiveWindowMessage);
        if (OperatingSystem.IsMacOS()) HookMacView();
        if (!OperatingSystem.IsLinux() || !Environment.Is64BitProcess
            || !NativeLibrary.TryLoad("libGLX.so.0", out var glxLibrary)
            || !NativeLibrary.TryGetExport(glxLibrary, "glXGetCurrentDisplay", out var current)
            || !NativeLibrary.TryLoad("libX11.so.6", out var x11Library)
            || !NativeLibrary.TryGetExport(x11Library, "XESetWireToEvent", out var set))
            return;
        var x11Connection = ((delegate* unmanaged[Cdecl]<nint>)current)();
        if (x11Connection == 0) return;
        foreach (var kind in new[] { ButtonPressEvent, ButtonReleaseEvent })
            _originalX11EventReader =
                ((delegate* unmanaged[Cdecl]<nint, int, delegate* unmanaged[Cdecl]<nint, byte*, byte*, int>,
                    delegate* unmanaged[Cdecl]<nint, byte*, byte*, int>>)set)(x11Connection, kind, &Read);
        _isRecordingWheel = true;
    }

    /// <summary>Returns the presses and releases since the last call, in their order.</summary>
    public static ButtonChange[] TakeButtonChanges()
    {
        if (PendingButtonChanges.Count == 0) return [];
        ButtonChange[] changes = [.. PendingButtonChanges];
        PendingButtonChanges.Clear();
        return changes;
    }

    /// <summary>Returns how far the wheel was turned since the last call, in notches; up is positive.</summary>
    public static float TakeWheelNotches()
    {
        if (!_isRecordingWheel) return Raylib_cs.Raylib.GetMouseWheelMove();
        var notches = _pendingWheelNotches;
        _pendingWheelNotches = 0;
        return notches;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Read(nint x11Connection, byte* decodedEventData, byte* receivedEventData)
    {
        var shouldKeepEvent = _originalX11EventReader(x11Connection, decodedEventData, receivedEventData);
        var button = *(int*)(decodedEventData + ButtonByteOffset);
        var isPress = *(int*)decodedEventData == ButtonPressEvent;
        if (isPress && button is >= FirstWheelButton and <= LastWheelButton)
            _pendingWheelNotches += button % 2 == 0 ? 1 : -1;
        if (button == LeftButton)
            PendingButtonChanges.Add(new(isPress,
                *(int*)(decodedEventData + XByteOffset), *(int*)(decodedEventData + YByteOffset)));
        return shouldKeepEvent;
    }

    private const int WindowProcedureIndex = -4,
        LeftButtonDownMessage = 0x201,
        LeftButtonUpMessage = 0x202,
        WheelMessage = 0x20A,
        HorizontalWheelMessage = 0x20E;
    private static nint _originalWindowProcedure;

    [UnmanagedCallersOnly]
    private static nint ReceiveWindowMessage(nint window, uint message, nint keys, nint place)
    {
        if (message is LeftButtonDownMessage or LeftButtonUpMessage)
            PendingButtonChanges.Add(new(message == LeftButtonDownMessage, (short)place, (short)(place >> 16)));
        var result = CallWindowProcW(_originalWindowProcedure, window, message, keys, place);
        if (message is WheelMessage or HorizontalWheelMessage)
            _pendingWheelNotches += Raylib_cs.Raylib.GetMouseWheelMove();
        return result;
    }

    [LibraryImport("user32")]
    private static partial nint SetWindowLongPtrW(nint window, int index, nint value);

    [LibraryImport("user32")]
    private static partial nint CallWindowProcW(nint windowProcedure, nint window, uint message, nint keys, nint place);

    private const string ObjectiveCLibrary = "/usr/lib/libobjc.A.dylib";
    private static delegate* unmanaged<nint, nint, nint, void> _originalMouseDown,
        _originalMouseUp,
        _originalScrollWheel;

    /// <summary>
    /// Receives the clicks on macOS. All windows of the library use the same view class, so one hook is enough.
    /// </summary>
    private static void HookMacView()
    {
        if (_originalMouseDown != null) return;
        _originalMouseDown = ReplaceMethod("mouseDown:", &RecordMousePress);
        _originalMouseUp = ReplaceMethod("mouseUp:", &RecordMouseRelease);
        _originalScrollWheel = ReplaceMethod("scrollWheel:", &RecordWheel);

        static delegate* unmanaged<nint, nint, nint, void> ReplaceMethod(string methodName,
            delegate* unmanaged<nint, nint, nint, void> by) =>
            (delegate* unmanaged<nint, nint, nint, void>)SetObjectiveCMethodImplementation(
                GetObjectiveCMethod(GetObjectiveCClass("GLFWContentView"), GetObjectiveCSelector(methodName)),
                (nint)by);

        [UnmanagedCallersOnly]
        static void RecordMousePress(nint view, nint name, nint eventData)
        {
            PendingButtonChanges.Add(new(true, Raylib_cs.Raylib.GetMouseX(), Raylib_cs.Raylib.GetMouseY()));
            _originalMouseDown(view, name, eventData);
        }

        [UnmanagedCallersOnly]
        static void RecordMouseRelease(nint view, nint name, nint eventData)
        {
            PendingButtonChanges.Add(new(false, Raylib_cs.Raylib.GetMouseX(), Raylib_cs.Raylib.GetMouseY()));
            _originalMouseUp(view, name, eventData);
        }

        [UnmanagedCallersOnly]
        static void RecordWheel(nint view, nint name, nint eventData)
        {
            _originalScrollWheel(view, name, eventData);
            _pendingWheelNotches += Raylib_cs.Raylib.GetMouseWheelMove();
        }
    }

    [LibraryImport(ObjectiveCLibrary, EntryPoint = "objc_getClass", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint GetObjectiveCClass(string name);

    [LibraryImport(ObjectiveCLibrary, EntryPoint = "sel_registerName", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint GetObjectiveCSelector(string methodName);

    [LibraryImport(ObjectiveCLibrary, EntryPoint = "class_getInstanceMethod")]
    private static partial nint GetObjectiveCMethod(nint kind, nint name);

    [LibraryImport(ObjectiveCLibrary, EntryPoint = "method_setImplementation")]
    private static partial nint SetObjectiveCMethodImplementation(nint method, nint code);
}
