using Career;

namespace Backend;

/// <summary>A computer team's tournament race against a player, with the points that it scored.</summary>
public sealed class TournamentOpponentResult
{
    public int Tournament, Day, Team, Points;
}

/// <summary>
/// The computer teams of the tournaments. Each races twice a day, at its own hours, and scores by its
/// strength. If it has raced a player, that player's leaderboard shows the points from that race instead.
/// </summary>
public static class TournamentTeams
{
    public const int Count = 120;
    private const int RacesPerDay = 2;

    public static string GetName(int team) => TeamNameGenerator.Name(ComputerTeams.TournamentTeamGroupID, team);

    /// <summary>Every fourth team races late in the day, so that a player always finds opponents.</summary>
    private const int DaysBetweenEveningRaces = 4;

    /// <summary>The longest time that a match can take.</summary>
    private static readonly TimeSpan MaxRaceDuration = TimeSpan.FromMinutes(10);

    /// <summary>
    /// How much weaker a computer team is in a tournament race than in a championship
    /// race, in the unit of <see cref="ComputerTeams.Build"/>: from 1 for the weakest
    /// team to -4 for the strongest. A negative number makes the team stronger.
    /// </summary>
    public static double GetStrengthReduction(int team) =>
        WeakestTeamStrengthReduction - TeamStrengthSpread * (1 - (double)team / Count);

    private const double TeamStrengthSpread = 5, WeakestTeamStrengthReduction = 1;

    /// <summary>How many of its races a team has finished on a day of the tournament, by its own schedule.</summary>
    private static int CountFinishedRaces(int team, int tournament, int day, DateTime now)
    {
        var elapsedDays = (now - TournamentSchedule.GetRaceDayStart(tournament, day)).TotalDays;
        if (elapsedDays is <= 0 or >= 1) return elapsedDays <= 0 ? 0 : RacesPerDay;
        var hours = new Dice("hours", tournament, team, day);
        var first = 0.7 * hours.Next();
        var second = (team + day) % DaysBetweenEveningRaces == 0 ? 1 : first + (1 - first) * hours.Next();
        return (first <= elapsedDays ? 1 : 0) + (second <= elapsedDays ? 1 : 0);
    }

    /// <summary>How many of its races a team has finished today, including those against the player.</summary>
    public static int CountRacesToday(int team, int tournament, DateTime now,
        List<TournamentOpponentResult> opponentResults)
    {
        var day = TournamentSchedule.At(now).DayIndex;
        return Math.Min(RacesPerDay, CountFinishedRaces(team, tournament, day, now)
            + opponentResults.Count(race => (race.Tournament, race.Day, race.Team) == (tournament, day, team)));
    }

    /// <summary>Whether the team still has a race to run today.</summary>
    public static bool HasRaceLeftToday(int team, int tournament, DateTime now,
        List<TournamentOpponentResult> opponentResults)
    {
        var day = TournamentSchedule.At(now).DayIndex;
        var end = TournamentSchedule.GetRaceDayStart(tournament, day + 1).AddSeconds(-1);
        var then = now + MaxRaceDuration;
        return CountFinishedRaces(team, tournament, day, then < end ? then : end)
            + opponentResults.Count(race => (race.Tournament, race.Day, race.Team) == (tournament, day, team))
            < RacesPerDay;
    }

    /// <param name="team">0 for the strongest.</param>
    public static int GetPoints(int team, int tournament, DateTime now,
        List<TournamentOpponentResult> opponentResults) =>
        Enumerable.Range(0, TournamentSchedule.RaceDayCount)
            .Sum(day => GetPointsOfDay(team, tournament, day, now, opponentResults));

    public static int GetPointsOfDay(int team, int tournament, int day, DateTime now,
        List<TournamentOpponentResult> opponentResults)
    {
        var (points, open) = (0, RacesPerDay);
        foreach (var race in opponentResults)
        {
            if ((race.Tournament, race.Day, race.Team) != (tournament, day, team)) continue;
            points += race.Points;
            open--;
        }
        var random = new Dice("masters", tournament, team, day);
        for (var race = Math.Min(open, CountFinishedRaces(team, tournament, day, now)); race > 0; race--)
        {
            // The sum of these three random numbers is almost normally distributed, with a standard deviation of 5.
            var noise = random.NextDeviation(5) + random.NextDeviation(5) + random.NextDeviation(5);
            points += Math.Clamp((int)Math.Round(44 - 38.0 * team / Count + noise), 2, 47);
        }
        return points;
    }
}
