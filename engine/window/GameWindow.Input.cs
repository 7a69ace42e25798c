/*
 * Turns raylib's input state and queues into calls on the world. ReadInput first replays recorded
 * mouse clicks, then passes on the current pointer position and button, the wheel, keys, typed
 * characters and finally the gamepad. Keys translates raylib's keys into the engine's, while
 * _isPointerDown and _pointerPosition carry over between calls to detect changes.
 */
using Raylib_cs;

namespace Engine;

// Passes the input of mouse, keyboard and gamepad to the world.
public sealed partial class GameWindow
{
    private bool _isPointerDown;
    private (int X, int Y) _pointerPosition = (-1, -1);
    private readonly List<Key> _keysToRelease = [];

    private static readonly (KeyboardKey Raylib, Key Own)[] Keys = MapKeys();

    private static (KeyboardKey, Key)[] MapKeys()
    {
        var map = new List<(KeyboardKey, Key)>
        {
            (KeyboardKey.LeftShift, Key.Shift),
            (KeyboardKey.RightShift, Key.Shift),
            (KeyboardKey.LeftControl, Key.Control),
            (KeyboardKey.RightControl, Key.Control),
            (KeyboardKey.LeftAlt, Key.Alt),
            (KeyboardKey.KpEnter, Key.Enter),
            (KeyboardKey.KpMultiply, Key.KeypadMultiply),
        };
        // Macs copy and paste with the Command key.
        if (OperatingSystem.IsMacOS())
            map.AddRange([(KeyboardKey.LeftSuper, Key.Control), (KeyboardKey.RightSuper, Key.Control)]);
        for (var digit = 0; digit < 10; digit++) map.Add((KeyboardKey.Zero + digit, Key.Digit0 + digit));
        // The remaining keys are paired by name; one that raylib names differently gets no entry
        // here. Digits need the loop above, because raylib calls them Zero to Nine.
        foreach (var own in Enum.GetValues<Key>())
            if (own is not (Key.None or Key.Shift or Key.Control or Key.Alt)
                && Enum.TryParse<KeyboardKey>(own.ToString(), out var key))
                map.Add((key, own));
        return [.. map];
    }

    private void ReadInput()
    {
        // Converts window coordinates to the world's: a world 1920 wide in a window 1280 wide
        // gives 1.5, so x = 100 becomes 150. The minimum of 1 prevents a division by zero.
        var pixelsPerPoint = _world.Width / (float)Math.Max(1, Raylib.GetScreenWidth());
        foreach (var (isDown, x, y) in MouseButtonEvents.TakeButtonChanges())
        {
            _world.MovePointer(x * pixelsPerPoint, y * pixelsPerPoint);
            SetPointerButton(isDown);
        }
        var pointerPosition = (Raylib.GetMouseX(), Raylib.GetMouseY());
        if (pointerPosition != _pointerPosition)
        {
            _pointerPosition = pointerPosition;
            _world.MovePointer(pointerPosition.Item1 * pixelsPerPoint, pointerPosition.Item2 * pixelsPerPoint);
        }
        // Brings the button in line with its present state after the replay, and is the only
        // source of clicks when none were recorded.
        SetPointerButton(Raylib.IsMouseButtonDown(MouseButton.Left));
        var wheelNotches = MouseButtonEvents.TakeWheelNotches();
        if (wheelNotches != 0) _world.ScrollWheel(wheelNotches);
        for (var key = (KeyboardKey)Raylib.GetKeyPressed();
            key != KeyboardKey.Null;
            key = (KeyboardKey)Raylib.GetKeyPressed())
        {
            if (key == KeyboardKey.F11) ToggleFullScreen();
            var own = Array.Find(Keys, mapping => mapping.Raylib == key).Own;
            if (own == Key.None) continue;
            _world.PressKey(own);
            // If the key was pressed and released between two frames,
            // release it below, because raylib doesn't report this release.
            if (!Raylib.IsKeyDown(key) && !Raylib.IsKeyReleased(key)) _keysToRelease.Add(own);
        }
        // Must follow the loop above, so that a key pressed and released within one frame reaches
        // the world as a press first.
        foreach (var (key, own) in Keys)
        {
            if (Raylib.IsKeyPressedRepeat(key)) _world.PressKey(own);
            if (Raylib.IsKeyReleased(key)) _world.ReleaseKey(own);
        }
        foreach (var own in _keysToRelease) _world.ReleaseKey(own);
        _keysToRelease.Clear();
        // Characters have a queue of their own, so their order relative to the frame's key presses
        // is lost: keys go first.
        for (var codePoint = Raylib.GetCharPressed(); codePoint != 0; codePoint = Raylib.GetCharPressed())
            _world.Type(char.ConvertFromUtf32(codePoint));
        ReadGamepad();
    }

    private void SetPointerButton(bool isDown)
    {
        // Recorded and polled states overlap. After a replayed press, a poll that still finds the
        // button down ends here instead of pressing twice.
        if (isDown == _isPointerDown) return;
        _isPointerDown = isDown;
        if (isDown)
            _world.PressPointer();
        else
            _world.ReleasePointer();
    }

    /// <summary>Reads the gamepad. Its right-hand action button works like Escape.</summary>
    private void ReadGamepad()
    {
        _world.Input.HasGamepad = Raylib.IsGamepadAvailable(0);
        if (!_world.Input.HasGamepad) return;
        if (Raylib.IsGamepadButtonPressed(0, GamepadButton.RightFaceRight)) _world.PressKey(Key.Escape);
        if (Raylib.IsGamepadButtonReleased(0, GamepadButton.RightFaceRight)) _world.ReleaseKey(Key.Escape);
    }

    string IInputDevice.Clipboard
    {
        // Being non-null, an empty result keeps Clipboard.Text from falling back to the local
        // clipboard.
        get => Raylib.GetClipboardText_() ?? "";
        set => Raylib.SetClipboardText(value);
    }

    void IInputDevice.Vibrate(float strength, float seconds)
    {
        if (Raylib.IsGamepadAvailable(0)) Raylib.SetGamepadVibration(0, strength, strength, seconds);
    }
}
