namespace Engine;

public static class Gamepad
{
    public static bool Connected => World.Current.Input.HasGamepad;
}

/// <summary>Short shakes of the gamepad. Without one nothing happens, and the wish still counts.</summary>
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
