namespace Career;

/// <summary>The fixed hours at which everything daily and weekly changes. All times are server time, UTC.</summary>
public static class Calendar
{
    public const int DailyTickHour = 2;

    /// <summary>
    /// A Monday's tick, from which days and weeks are counted. It lies before 1970, to which
    /// a machine's clock returns when it loses the time, so that no count is ever negative.
    /// </summary>
    private static readonly DateTime FirstTick = new(1968, 1, 1, DailyTickHour, 0, 0, DateTimeKind.Utc);

    /// <summary>How many ticks have passed: what "today" means for shops, deals and calendars.</summary>
    public static int DayIndex(DateTime now) => (int)Math.Floor((now - FirstTick).TotalDays);

    public static int WeekIndex(DateTime now) => (int)Math.Floor((now - FirstTick).TotalDays / 7);

    public static DateTime DayStart(int dayIndex) => FirstTick.AddDays(dayIndex);
    public static DateTime WeekStart(int weekIndex) => FirstTick.AddDays(7 * weekIndex);

    /// <summary>
    /// The week of the boards, and of the races that the home screen counts. It ends with Sunday, two
    /// hours before everything else that is weekly changes. Prizes are computed until three o'clock.
    /// </summary>
    public static int BoardWeek(DateTime now) => WeekIndex(now.AddHours(DailyTickHour));

    public static DateTime BoardStart(int week) => WeekStart(week).AddHours(-DailyTickHour);
    public static DateTime BoardCounted(int week) => BoardStart(week + 1).AddHours(3);

    /// <summary>The tick after a moment; a moment exactly on a tick belongs to the day that begins.</summary>
    public static DateTime GetNextDailyTickTime(DateTime from, int tickHour = DailyTickHour)
    {
        var day = from.Hour >= tickHour ? from.Date.AddDays(1) : from.Date;
        return DateTime.SpecifyKind(day.AddHours(tickHour), DateTimeKind.Utc);
    }

    public static long Milliseconds(DateTime time) => (long)(time - DateTime.UnixEpoch).TotalMilliseconds;
    public static DateTime FromMilliseconds(long time) => DateTime.UnixEpoch.AddMilliseconds(time);

    /// <summary>
    /// The next start on a clock grid that begins anew at midnight, and the number of the running slot, which tells whose
    /// turn it is in a list of races.
    /// </summary>
    public static (DateTime Start, int Slot) NextSlot(DateTime now, int slotSeconds)
    {
        var slot = (int)((now - now.Date).TotalSeconds / slotSeconds);
        return (now.Date.AddSeconds(slotSeconds * (slot + 1L)), slot);
    }
}
