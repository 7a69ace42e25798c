namespace Career;

/// <summary>The fixed hours by which everything daily and weekly turns. All times are server time, UTC.</summary>
public static class Calendar
{
    public const int DailyTickHour = 2;

    /// <summary>
    /// A Monday's tick; days and weeks are counted from here. Machines whose clock has lost its way begin in 1970: even
    /// there no count is below nothing.
    /// </summary>
    private static readonly DateTime FirstTick = new(1968, 1, 1, DailyTickHour, 0, 0, DateTimeKind.Utc);

    /// <summary>How many ticks have passed: what "today" means for shops, deals and calendars.</summary>
    public static int DayIndex(DateTime now) => (int)Math.Floor((now - FirstTick).TotalDays);

    public static int WeekIndex(DateTime now) => (int)Math.Floor((now - FirstTick).TotalDays / 7);

    public static DateTime DayStart(int dayIndex) => FirstTick.AddDays(dayIndex);
    public static DateTime WeekStart(int weekIndex) => FirstTick.AddDays(7 * weekIndex);

    /// <summary>The week of the boards, and of the races that home counts, ends with Sunday, two hours before all else that is weekly turns. Prizes are counted until three.</summary>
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
