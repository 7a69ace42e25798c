namespace Career;

/// <summary>Calculates the tournament cycle: two days of countdown, then five days of racing.</summary>
public static class TournamentClock
{
    public const int TotalDays = 7, CountdownDays = 2, RaceDays = TotalDays - CountdownDays, Rosters = 4;

    public static TournamentData At(DateTime now)
    {
        var day = Calendar.DayIndex(now);
        var (cycle, at) = (Math.DivRem(day, TotalDays).Quotient, day % TotalDays);
        return new()
        {
            ID = cycle, Active = at >= CountdownDays, RosterID = cycle % Rosters, TotalDays = TotalDays,
            TournamentDays = RaceDays,
            CountdownDays = Math.Max(0, CountdownDays - at), DayIndex = Math.Max(0, at - CountdownDays),
            GlobalIndex = at,
        };
    }

    /// <summary>When a tournament's countdown begins, which is also the end of the previous tournament.</summary>
    public static DateTime Start(int tournament) => Calendar.DayStart(tournament * TotalDays);

    public static DateTime RaceDay(int tournament, int day) => Start(tournament).AddDays(CountdownDays + day);
}
