namespace Career;

public static class Rounding
{
    /// <summary>Rounds an amount of money to two significant digits; below 100, to a whole number.</summary>
    public static int Two(double x)
    {
        if (x < 100) return (int)Math.Round(x, MidpointRounding.ToEven);
        var roundingStep = Math.Pow(10, Math.Floor(Math.Log10(x)) - 1);
        return (int)(Math.Round(x / roundingStep, MidpointRounding.ToEven) * roundingStep);
    }
}
