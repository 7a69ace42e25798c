using System.Text;

/// <summary>Texts of durations, lap times, gaps and the session clock. All floats are seconds.</summary>
public static partial class GameUtility
{
    /// <summary>Writes the remaining time in its two largest units, such as days and hours; never below 0.</summary>
    public static void FormatTimeSpan(TimeSpan duration, StringBuilder builder)
    {
        var (key, first, second) = duration switch
        {
            { Days: >= 1 } => (Texts.DurationDaysHours, duration.Days, duration.Hours),
            { Hours: >= 1 } => (Texts.DurationHoursMinutes, duration.Hours, duration.Minutes),
            { Minutes: >= 1 } => (Texts.DurationMinutesSeconds, duration.Minutes, duration.Seconds),
            _ => (Texts.DurationSeconds, Math.Max(duration.Seconds, 0), 0),
        };
        Localisation.Localise(builder, key, new StringVariableParser { intValue1 = first, intValue2 = second });
    }

    public static string FormatTimeSpan(TimeSpan duration)
    {
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        FormatTimeSpan(duration, wrapper.stringBuilder);
        return wrapper.stringBuilder.ToString();
    }

    /// <summary>
    /// Whether the number of whole seconds has changed since the last call.
    /// Labels don't need this, because they ignore a text that they already show.
    /// </summary>
    public static bool HasSecondChanged(this TimeSpan left, ref int last)
    {
        if ((int)left.TotalSeconds == last) return false;
        last = (int)left.TotalSeconds;
        return true;
    }

    /// <summary>Writes a duration in whole weeks, days or hours.</summary>
    public static string FormatTimeSpanWeeks(TimeSpan duration)
    {
        if (duration.TotalDays >= 7)
            return FormatCount(Math.Max(1, Math.Round(Math.Round(duration.TotalDays) / 7)), Texts.OneWeek, Texts.Weeks);
        if (duration.TotalDays >= 1) return FormatCount(Math.Round(duration.TotalDays), Texts.OneDay, Texts.Days);
        if (duration.TotalHours >= 1) return FormatCount(Math.Round(duration.TotalHours), Texts.OneHour, Texts.Hours);
        return Localisation.Localise(Texts.UnderOneHour);

        static string FormatCount(double count, string singularKey, string pluralKey) =>
            Localisation.Format(count == 1 ? singularKey : pluralKey, (int)count);
    }

    public static string GetLapTimeText(float inLapTime, bool inIsCurrentLap = false)
    {
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        GetLapTimeText(wrapper.stringBuilder, inLapTime, inIsCurrentLap);
        return wrapper.stringBuilder.ToString();
    }

    /// <summary>Writes a lap time: "1:23.456", or "1:23.4" while the lap isn't finished.</summary>
    public static void GetLapTimeText(StringBuilder builder, float inLapTime, bool inIsCurrentLap = false)
    {
        if (MathsUtility.Approximately(inLapTime, 0))
        {
            builder.Append("0.0");
            return;
        }

        var minutes = (int)(inLapTime / 60);
        var whole = (int)inLapTime;
        var milliseconds = GetMilliseconds(inLapTime - whole);
        if (minutes != 0)
            Format(builder, "0:00.000", minutes, whole % 60, milliseconds, isMilliseconds: true);
        else
            Format(builder, "0.000", whole, milliseconds, isMilliseconds: true);

        if (inIsCurrentLap) builder.Length -= 2;
    }

    public static string GetGapTimeText(float inTimeGap, bool trimTo1DecimalPlace = false)
    {
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        GetGapTimeText(wrapper.stringBuilder, inTimeGap, trimTo1DecimalPlace);
        return wrapper.stringBuilder.ToString();
    }

    /// <summary>Writes the gap between two cars: "+0.345", or "+0.3" with one decimal place.</summary>
    public static void GetGapTimeText(StringBuilder builder, float inTimeGap, bool trimTo1DecimalPlace = false)
    {
        var magnitude = Math.Abs(inTimeGap);
        builder.Append(inTimeGap > 0 || MathsUtility.ApproximatelyZero(inTimeGap) ? '+' : '-');

        var whole = (int)magnitude;
        Format(builder, Localisation.GetLapTimeFormatting(true), whole, GetMilliseconds(magnitude - whole),
            isMilliseconds: true);

        if (trimTo1DecimalPlace) builder.Length -= 2;
    }

    public static string GetSessionTimeText(float inTime)
    {
        using var wrapper = GlobalStringBuilderPool.GetBuilderSafe();
        GetSessionTimeText(wrapper.stringBuilder, inTime);
        return wrapper.stringBuilder.ToString();
    }

    /// <summary>Writes the time of a session: "9:05", or "1:5:03" from one hour on.</summary>
    public static void GetSessionTimeText(StringBuilder builder, float inTime)
    {
        HoursMinutesSeconds(inTime, out var hours, out var minutes, out var seconds);
        if (hours == 0)
            Format(builder, "0:00", minutes, seconds, isMilliseconds: false);
        else
            Format(builder, "0:0:00", hours, minutes, seconds, isMilliseconds: false);
    }

    /// <summary>
    /// The difference between two times after both have been rounded to one decimal
    /// place, as they are shown: 6.3 and 5.4 are 0.9 apart, whatever their other digits.
    /// </summary>
    public static float GetDisplayedDifference(float newSeconds, float oldSeconds)
    {
        return (float)(RoundAsDisplayed(newSeconds) - RoundAsDisplayed(oldSeconds));

        // Convert to decimal before rounding, like the displayed text. As a float,
        // 5.35 is stored as slightly less, and would be rounded to 5.3.
        static decimal RoundAsDisplayed(float seconds) =>
            Math.Round((decimal)seconds, 1, MidpointRounding.AwayFromZero);
    }

    /// <summary>A number of seconds with its unit, such as "4.0 s", in the player's language.</summary>
    public static string FormatSeconds(float seconds) =>
        Localisation.Localise(Texts.PitStopSeconds, new StringVariableParser { floatValue1 = seconds });

    public static void HoursMinutesSeconds(float inSeconds, out int hours, out int minutes, out int seconds)
    {
        hours = ExtractTimeUnits(ref inSeconds, 3600);
        minutes = ExtractTimeUnits(ref inSeconds, 60);
        seconds = ExtractTimeUnits(ref inSeconds, 1);
    }

    private static int ExtractTimeUnits(ref float seconds, int unitSeconds)
    {
        var count = (int)(seconds / unitSeconds);
        seconds -= count * unitSeconds;
        return count;
    }

    private static int GetMilliseconds(float fraction) => (int)(fraction * 1000);
}
