namespace SimTool;

public static class Format
{
    /// <summary>Seconds as 1:23.4, or 58.2 below a minute.</summary>
    public static string Time(float seconds) =>
        seconds < 60 ? $"{seconds:0.0}" : $"{(int)seconds / 60}:{seconds % 60:00.0}";
}
