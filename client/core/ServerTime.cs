/// <summary>Converts between the device's clock and the backend's, on which all timers of the game are based.</summary>
public static partial class ServerTime
{
    public static readonly DateTime UnixEpoch = DateTime.UnixEpoch;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>How far the backend's clock is ahead of the device's; 0 until the backend has been asked.</summary>
    public static TimeSpan GetServerTimeOffset() => Services.Current.ServerTimeOffset;

    public static DateTime ConvertLocalTimeToServerTime(DateTime time) => time + GetServerTimeOffset();
    public static DateTime GetCurrentServerTime() => Now + GetServerTimeOffset();
    public static long GetCurrentServerTimeUTCMS() => (long)(GetCurrentServerTime() - UnixEpoch).TotalMilliseconds;

    /// <summary>Converts a time of the backend to the device's clock. Fractions of a second are dropped.</summary>
    public static DateTime GetCorrectedLocalTimeOffset(long inMillisecondsSinceDawnOfTime) =>
        GetCorrectedLocalTimeOffsetSeconds(inMillisecondsSinceDawnOfTime / 1000);

    public static DateTime GetCorrectedLocalTimeOffsetSeconds(long inSecondsSinceDawnOfTime) =>
        GetCorrectedLocalTimeOffset(UnixEpoch.AddSeconds(inSecondsSinceDawnOfTime));

    public static DateTime GetCorrectedLocalTimeOffset(DateTime time) => time - GetServerTimeOffset();
}

public sealed partial class Services
{
    public TimeSpan ServerTimeOffset { get; set; }
}

/// <summary>Converts between dates and the timestamps in milliseconds that the server uses.</summary>
public static class DateTimeUtility
{
    public static readonly DateTime UTC_START = DateTime.UnixEpoch;
    public const long HOUR_MS = 3_600_000;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>
    /// The time left until a date. <see cref="DateTime.MinValue"/>
    /// stands for no date, and gives <see cref="TimeSpan.MinValue"/>.
    /// </summary>
    public static TimeSpan GetTimeUntil(DateTime time) => time == DateTime.MinValue ? TimeSpan.MinValue : time - Now;

    public static DateTime SafeParse(string text, DateTime defaultTime) =>
        DateTime.TryParse(text, out var time) ? time : defaultTime;

    /// <summary>The whole seconds from now until a notification is due; negative if it is overdue.</summary>
    public static int GetNotificationTime(DateTime inTargetTime) => (int)(inTargetTime - Now).TotalSeconds;

    public static DateTime ConvertUTCMilliseconds(long time) => UTC_START.AddMilliseconds(time);
    public static long GetUTCMilliseconds(DateTime time) => (long)(time - UTC_START).TotalMilliseconds;
    public static long GetCurrentUTCMilliseconds() => GetUTCMilliseconds(Now);

    public static DateTime GetTodayAtHour(int hour, int dayOffset) => Now.Date.AddDays(dayOffset).AddHours(hour);
}
