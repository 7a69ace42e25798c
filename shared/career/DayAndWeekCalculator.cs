namespace Career;

/// <summary>
/// Calculates the daily and weekly ticks, at which shops, deals and events change. All times are server time in UTC.
/// </summary>
public static class DayAndWeekCalculator
{
    public const int DayStartHour = 2;

    /// <summary>
    /// The start of the Monday from which days and weeks are counted. It lies before 1970, because
    /// a computer's clock returns to 1970 when it is reset, and no count may be negative.
    /// </summary>
    private static readonly DateTime FirstWeekStart = new(1968, 1, 1, DayStartHour, 0, 0, DateTimeKind.Utc);

    /// <summary>The number of the current game day. A game day begins at 2 a.m. UTC and not at midnight.</summary>
    public static int DayIndex(DateTime now) => (int)Math.Floor((now - FirstWeekStart).TotalDays);

    public static int WeekIndex(DateTime now) => (int)Math.Floor((now - FirstWeekStart).TotalDays / 7);

    public static DateTime GetDayStart(int dayIndex) => FirstWeekStart.AddDays(dayIndex);
    public static DateTime GetWeekStart(int weekIndex) => FirstWeekStart.AddDays(7 * weekIndex);

    /// <summary>
    /// The number of the current leaderboard week. The home screen counts the player's races for the same week.
    /// A leaderboard week ends at midnight between Sunday and Monday, two hours before the weekly tick.
    /// </summary>
    public static int GetLeaderboardWeekIndex(DateTime now) => WeekIndex(now.AddHours(DayStartHour));

    public static DateTime GetLeaderboardWeekStart(int week) => GetWeekStart(week).AddHours(-DayStartHour);
    public static DateTime GetLeaderboardPrizeTime(int week) => GetLeaderboardWeekStart(week + 1).AddHours(3);

    /// <summary>
    /// The time of the next daily tick, with which a new day begins in
    /// the game. For the exact time of a tick, returns the one after it.
    /// </summary>
    public static DateTime GetNextDailyTickTime(DateTime from, int tickHour = DayStartHour)
    {
        var day = from.Hour >= tickHour ? from.Date.AddDays(1) : from.Date;
        return DateTime.SpecifyKind(day.AddHours(tickHour), DateTimeKind.Utc);
    }

    public static long ToMilliseconds(DateTime time) => (long)(time - DateTime.UnixEpoch).TotalMilliseconds;
    public static DateTime FromMilliseconds(long time) => DateTime.UnixEpoch.AddMilliseconds(time);

    /// <summary>
    /// Divides the day into time slots of equal length, starting at midnight. Returns the start of the
    /// next slot, and the number of the current slot, which selects a race from a rotation.
    /// </summary>
    public static (DateTime Start, int Slot) GetNextTimeSlot(DateTime now, int slotSeconds)
    {
        var slot = (int)((now - now.Date).TotalSeconds / slotSeconds);
        return (now.Date.AddSeconds(slotSeconds * (slot + 1L)), slot);
    }
}
