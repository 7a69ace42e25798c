namespace Engine;

public static class Gamepad
{
    public static bool Connected => World.Current.Input.HasGamepad;
}

/// <summary>Short vibrations of the gamepad. Without a gamepad nothing happens, but <see cref="Count"/> goes up all the same.</summary>
public static class Vibration
{
    public static void Play(float strength, float seconds)
    {
        var input = World.Current.Input;
        input.Vibrations++;
        input.Device?.Vibrate(Math.Clamp(strength, 0, 1), seconds);
    }

    /// <summary>How many vibrations were requested in this run.</summary>
    public static int Count => World.Current.Input.Vibrations;
}
