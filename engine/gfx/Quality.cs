namespace Engine;

/// <summary>How much the 3D picture may cost: 0 low, 1 medium, 2 high, 3 very high.</summary>
public static class Quality
{
    public static int Level
    {
        get => World.Current.QualityLevel;
        set => World.Current.QualityLevel = Math.Clamp(value, 0, 3);
    }

    internal static int ShadowMap => Level switch { 0 => 1024, 3 => 4096, _ => 2048 };
    internal static (int Width, int Height) Mirror(int width, int height) => Level switch
    {
        0 => (0, 0),
        1 => (512, 288),
        _ => (width / 2, height / 2),
    };

    /// <summary>Pixels drawn for one of the window.</summary>
    internal static float Scale(int height) => Level switch { 0 => Math.Min(1, 720f / height), 3 => 1.5f, _ => 1 };

    /// <summary>How far instanced things reach, against medium.</summary>
    internal static float Reach => Level switch { 0 => 0.5f, 1 => 1, 2 => 1.7f, _ => 4 };
}
