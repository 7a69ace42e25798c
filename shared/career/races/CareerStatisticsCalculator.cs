namespace Career;

/// <summary>
/// Calculates what a race adds to the career statistics. The backend
/// adds it to the stored statistics, and the game to its own copy.
/// </summary>
public static class CareerStatisticsCalculator
{
    /// <param name="isTutorialRace">Whether this is one of the tutorial's races.</param>
    public static IEnumerable<(string Statistic, int Amount)> GetIncreases(RewardsResult race, bool isTutorialRace)
    {
        if (!race.StoredResults) return [];
        int[] places = [race.D1P, race.D2P];
        return
        [
            ("WeeklyRaces", 1),
            ("Races", 1),
            ("GuidedRaces", isTutorialRace ? 1 : 0),
            ("TotalPlacements", race.Pos),
            ("Points", Math.Max(0, race.Pts)),
            ("Pitstops", race.Pits),
            ("Wins", places.Contains(1) ? 1 : 0),
            ("Pole Positions", race.P ? 1 : 0),
            ("Podiums", places.Count(place => place is >= 1 and <= 3)),
        ];
    }
}
