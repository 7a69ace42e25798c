using Career;

namespace Backend;

/// <summary>A computer team's tournament race against a player, with the points that it scored.</summary>
public sealed class MetInTournament { public int Tournament, Day, Team, Points; }

/// <summary>
/// The computer teams of the tournaments. Each races twice a day, at its own hours, and scores by its
/// strength. If it has raced a player, that player's leaderboard shows the points from that race instead.
/// </summary>
public static class TournamentTeams
{
    public const int Count = 120;
    private const int RacesPerDay = 2;

    public static string Name(int team) => BoardTeams.Name(ComputerTeams.TournamentGroup, team);

    /// <summary>Every fourth team races late in the day, so that a player always finds opponents.</summary>
    private const int Late = 4;

    /// <summary>The longest time that a match can take.</summary>
    private static readonly TimeSpan LongestRace = TimeSpan.FromMinutes(10);

    /// <summary>
    /// How much weaker a team is than in a championship, in the unit of <see cref="ComputerTeams.Build"/>;
    /// below 0 for stronger teams. Only the last teams are as slow as in a championship, or slower: a
    /// player who climbs the leaderboard meets better cars, until they are as good as his own.
    /// </summary>
    public static double Milder(int team) => LastMilder - BestAhead * (1 - (double)team / Count);

    private const double BestAhead = 5, LastMilder = 1;

    /// <summary>How many of its races a team has finished on a day of the tournament, by its own schedule.</summary>
    private static int Raced(int team, int tournament, int day, DateTime now)
    {
        var gone = (now - TournamentClock.RaceDay(tournament, day)).TotalDays;
        if (gone is <= 0 or >= 1) return gone <= 0 ? 0 : RacesPerDay;
        var hours = new Dice("hours", tournament, team, day);
        var first = 0.7 * hours.Next();
        var second = (team + day) % Late == 0 ? 1 : first + (1 - first) * hours.Next();
        return (first <= gone ? 1 : 0) + (second <= gone ? 1 : 0);
    }

    /// <summary>How many of its races a team has finished today, including those against the player.</summary>
    public static int RacedToday(int team, int tournament, DateTime now, List<MetInTournament> met)
    {
        var day = TournamentClock.At(now).DayIndex;
        return Math.Min(RacesPerDay, Raced(team, tournament, day, now) + met.Count(race => (race.Tournament, race.Day, race.Team) == (tournament, day, team)));
    }

    /// <summary>Whether the team still has a race to run today.</summary>
    public static bool IsFree(int team, int tournament, DateTime now, List<MetInTournament> met)
    {
        var day = TournamentClock.At(now).DayIndex;
        var end = TournamentClock.RaceDay(tournament, day + 1).AddSeconds(-1);
        var then = now + LongestRace;
        return Raced(team, tournament, day, then < end ? then : end)
            + met.Count(race => (race.Tournament, race.Day, race.Team) == (tournament, day, team)) < RacesPerDay;
    }

    /// <param name="team">0 for the strongest.</param>
    public static int Points(int team, int tournament, DateTime now, List<MetInTournament> met) =>
        Enumerable.Range(0, TournamentClock.RaceDays).Sum(day => PointsOfDay(team, tournament, day, now, met));

    public static int PointsOfDay(int team, int tournament, int day, DateTime now, List<MetInTournament> met)
    {
        var (points, open) = (0, RacesPerDay);
        foreach (var race in met)
        {
            if ((race.Tournament, race.Day, race.Team) != (tournament, day, team)) continue;
            points += race.Points;
            open--;
        }
        var random = new Dice("masters", tournament, team, day);
        for (var race = Math.Min(open, Raced(team, tournament, day, now)); race > 0; race--)
        {
            // Three uniform draws add up to almost a normal distribution, with a deviation of 5.
            var noise = random.Around(5) + random.Around(5) + random.Around(5);
            points += Math.Clamp((int)Math.Round(44 - 38.0 * team / Count + noise), 2, 47);
        }
        return points;
    }
}
