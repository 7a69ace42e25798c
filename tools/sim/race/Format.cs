namespace SimTool;

public static class Format
{
    /// <summary>Formats a time in seconds as "1:23.4", or as "58.2" if it is less than a minute.</summary>
    public static string Time(float seconds) =>
        seconds < 60 ? $"{seconds:0.0}" : $"{(int)seconds / 60}:{seconds % 60:00.0}";
}
