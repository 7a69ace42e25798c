using System.Numerics;

namespace Engine;

public enum PadButton { South, East, West, North, Up, Down, Left, Right, LeftShoulder, RightShoulder, Start, Select }

/// <summary>The first gamepad. Its east button is also the back key.</summary>
public static class Gamepad
{
    private static GamepadState State => World.Current.Input.Gamepad;

    public static bool Connected => State.Connected;
    public static Vector2 LeftStick => Dead(State.Left);
    public static Vector2 RightStick => Dead(State.Right);
    public static bool Held(PadButton button) => State.Held.Contains(button);
    public static bool Pressed(PadButton button) => State.Pressed.Contains(button);

    private static Vector2 Dead(Vector2 stick) => State.Connected && stick.Length() > 0.15f ? stick : default;
}

/// <summary>Short shakes of the gamepad. Without one nothing happens, and the last wish can still be asked for.</summary>
public static class Vibration
{
    public static void Play(float strength, float seconds)
    {
        var input = World.Current.Input;
        input.Vibrations++;
        input.Device?.Vibrate(Math.Clamp(strength, 0, 1), seconds);
    }

    /// <summary>How often it was asked for in this run.</summary>
    public static int Count => World.Current.Input.Vibrations;
}

internal sealed class GamepadState
{
    public readonly HashSet<PadButton> Held = [], Pressed = [];
    public bool Connected;
    public Vector2 Left, Right;

    public void Press(PadButton button)
    {
        Held.Add(button);
        Pressed.Add(button);
    }

    public void Release(PadButton button) => Held.Remove(button);
}
