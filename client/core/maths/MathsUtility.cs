/// <summary>Tolerant comparisons and roundings.</summary>
public static partial class MathsUtility
{
    public static bool Approximately(float a, float b) =>
        Math.Abs(b - a) < Math.Max(1e-6f * Math.Max(Math.Abs(a), Math.Abs(b)), 8 * float.Epsilon);

    public static bool Approximately(float a, float b, float tolerance) => Math.Abs(a - b) <= tolerance;
    public static bool ApproximatelyZero(float a) => a > -1e-5 && a < 1e-5;
    public static float RoundToDecimal(float value) => MathF.Round(value * 10) / 10;
}
