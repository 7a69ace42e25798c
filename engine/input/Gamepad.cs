namespace Engine;

public static class Gamepad
{
    public static bool Connected => World.Current.Input.HasGamepad;
}

/// <summary>Short vibrations of the gamepad. Without a gamepad nothing happens.</summary>
public static class Vibration
{
    public static void Play(float strength, float seconds) =>
        World.Current.Input.Device?.Vibrate(Math.Clamp(strength, 0, 1), seconds);
}
