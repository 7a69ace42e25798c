namespace Career;

/// <summary>
/// Calculates what a race adds to the career statistics. The backend stores them, and the game updates its own copy in the same way.
/// </summary>
public static class RaceStatisticIncreases
{
    /// <param name="isGuided">Whether this is one of the guided first races.</param>
    public static IEnumerable<(string Statistic, int Amount)> GetIncreases(RewardsResult race, bool isGuided)
    {
        if (!race.StoredResults) return [];
        int[] places = [race.D1P, race.D2P];
        return
        [
            ("WeeklyRaces", 1), ("Races", 1), ("GuidedRaces", isGuided ? 1 : 0), ("TotalPlacements", race.Pos), ("Points", Math.Max(0, race.Pts)), ("Pitstops", race.Pits),
            ("Wins", places.Contains(1) ? 1 : 0), ("Pole Positions", race.P ? 1 : 0), ("Podiums", places.Count(place => place is >= 1 and <= 3)),
        ];
    }
}
