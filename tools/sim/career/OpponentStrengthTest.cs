using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// Lets a team of exactly the expected strength race in every championship. Its cars should finish around places
/// 7 and 14. If they don't, the computer teams are too strong, too weak or too different from each other.
/// </summary>
public static class OpponentStrengthTest
{
    /// <param name="ahead">How many points of performance the player's cars are above the middle of the field.</param>
    public static void Run(int races, int ahead)
    {
        using var matches = new SampleMatches();
        Console.WriteLine(
            "championship             places of your cars      strongest, median, weakest rival   points a race");
        foreach (var kind in RaceKind.GetChampionships(matches.Content))
        {
            var places = new double[ComputerTeams.Count + 1, 2];
            var points = 0.0;
            var preparedMatches = Enumerable.Range(0, races).Select(_ => matches.Create(kind, ahead)).ToArray();
            Parallel.ForEach(preparedMatches, new() { MaxDegreeOfParallelism = 4 }, match =>
            {
                var results = match.Run();
                lock (places)
                {
                    for (var team = 0; team < results.Length; team++)
                    {
                        var (car1, car2) = results[team];
                        var strengthRank = 0;
                        if (ComputerTeams.TryParseTeamID(match.GetTeamId(team), out _, out var computerTeamNumber))
                            strengthRank = 1 + ComputerTeams.GetWeakerTeamCount(kind.Championship, computerTeamNumber);
                        places[strengthRank, 0] += Math.Min(car1, car2) / (double)races;
                        places[strengthRank, 1] += Math.Max(car1, car2) / (double)races;
                        if (strengthRank == 0) points += match.GetPoints(results[team]) / (double)races;
                    }
                }
            });
            Console.WriteLine(
                $"{kind.Name,-11}{FormatAveragePlaces(0),20}   {FormatAveragePlaces(9),12} {FormatAveragePlaces(5),12} {FormatAveragePlaces(1),12}   {points,6:0.0}");

            string FormatAveragePlaces(int strengthRank) =>
                $"{places[strengthRank, 0]:0.0} {places[strengthRank, 1]:0.0}";
        }
    }
}
