namespace Career;

/// <summary>Calculates the tournament cycle: two days of countdown, then five days of racing.</summary>
public static class TournamentSchedule
{
    public const int TotalDays = 7,
        CountdownDays = 2,
        RaceDayCount = TotalDays - CountdownDays,
        RotatingTournamentCount = 4;

    public static TournamentData At(DateTime now)
    {
        var day = DayAndWeekCalculator.DayIndex(now);
        var tournamentIndex = Math.DivRem(day, TotalDays).Quotient;
        var dayInTournament = day % TotalDays;
        return new()
        {
            ID = tournamentIndex,
            Active = dayInTournament >= CountdownDays,
            RosterID = tournamentIndex % RotatingTournamentCount,
            TotalDays = TotalDays,
            TournamentDays = RaceDayCount,
            CountdownDays = Math.Max(0, CountdownDays - dayInTournament),
            DayIndex = Math.Max(0, dayInTournament - CountdownDays),
            GlobalIndex = dayInTournament,
        };
    }

    /// <summary>When a tournament's countdown begins, which is also the end of the previous tournament.</summary>
    public static DateTime Start(int tournament) => DayAndWeekCalculator.GetDayStart(tournament * TotalDays);

    public static DateTime GetRaceDayStart(int tournament, int day) => Start(tournament).AddDays(CountdownDays + day);
}
