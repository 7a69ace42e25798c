/// <summary>Converts between the device's clock and the backend's, which all timers of the game are written in.</summary>
public static partial class ServerTime
{
    public static readonly DateTime UnixEpoch = DateTime.UnixEpoch;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>What the backend's clock is ahead; 0 until it was asked.</summary>
    public static TimeSpan GetServerTimeOffset() => Services.Current.ServerTimeOffset;

    public static DateTime ConvertLocalTimeToServerTime(DateTime time) => time + GetServerTimeOffset();
    public static DateTime GetCurrentServerTime() => Now + GetServerTimeOffset();
    public static long GetCurrentServerTimeUTCMS() => (long)(GetCurrentServerTime() - UnixEpoch).TotalMilliseconds;

    /// <summary>A moment of the backend on the device's clock. Parts of seconds are dropped.</summary>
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

/// <summary>Dates and the millisecond timestamps of server data.</summary>
public static class DateTimeUtility
{
    public static readonly DateTime UTC_START = DateTime.UnixEpoch;
    public const long HOUR_MS = 3_600_000;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <summary>The smallest time span for a moment that there is none of.</summary>
    public static TimeSpan Until(DateTime time) => time == DateTime.MinValue ? TimeSpan.MinValue : time - Now;

    public static DateTime SafeParse(string text, DateTime defaultTime) => DateTime.TryParse(text, out var time) ? time : defaultTime;

    /// <summary>Whole seconds from now; negative for what is past.</summary>
    public static int GetNotificationTime(DateTime inTargetTime) => (int)(inTargetTime - Now).TotalSeconds;

    public static DateTime ConvertUTCMilliseconds(long time) => UTC_START.AddMilliseconds(time);
    public static long GetUTCMilliseconds(DateTime time) => (long)(time - UTC_START).TotalMilliseconds;
    public static long GetCurrentUTCMilliseconds() => GetUTCMilliseconds(Now);

    public static DateTime GetTodayAtHour(int hour, int dayOffset) => Now.Date.AddDays(dayOffset).AddHours(hour);
}
