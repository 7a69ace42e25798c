using System.Numerics;

/// <summary>The default distance and height, in metres, of the camera that circles a circuit.</summary>
public static class DefaultCameraSettings
{
    public const float defaultRadius = 1600, defaultHeight = 1500, worldGizmoPositionBias = -600;

    public static Vector3 GetPosition(Vector3 origin, float orbitDegrees)
    {
        var (sin, cos) = MathF.SinCos(orbitDegrees * SimMathf.Deg2Rad);
        return origin + new Vector3(sin * defaultRadius, defaultHeight - worldGizmoPositionBias, cos * defaultRadius);
    }
}
