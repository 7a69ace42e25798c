/*
 * Measures in each championship how a reference team of middling strength fares against the
 * computer teams. Run simulates the requested number of races per championship in parallel and
 * averages the finishing places and points. Race builds the teams, the reference team and the grid
 * from a seed and runs one race. The race number serves as that seed, so a run with the same
 * arguments sets up the same races.
 */
using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// Lets a team of exactly the expected strength race in every championship. It should end around places 7 and 14; where it
/// doesn't, the field is too strong, too weak or too wide.
/// </summary>
public static class FieldTrial
{
    private const string Own = "own";

    /// <param name="ahead">How many points of performance the own cars are above the middle of the field.</param>
    public static void Run(int races, int ahead)
    {
        var content = new CareerContent();
        Console.WriteLine("championship             places of the own cars   strongest, middle, weakest rival   points a race");
        foreach (var series in content.Ladder.Series)
            foreach (var id in series.Championships)
            {
                var championship = content.Championship(id)!;
                // Row 0 is the own team; the rivals follow from row 1 by strength rank. Column 0
                // holds the average place of a team's better car, column 1 that of the other.
                var places = new double[ComputerTeams.Count + 1, 2];
                var points = 0.0;
                Parallel.For(0, races, new() { MaxDegreeOfParallelism = 4 }, seed =>
                {
                    var result = Race(content, championship, series.ID, seed, ahead);
                    // The lock guards the points as well as the places. The race itself runs
                    // outside it, so that races can overlap.
                    lock (places)
                    {
                        foreach (var team in result.Results)
                        {
                            var row = team.ID == Own ? 0 : ComputerTeams.TryParse(team.ID, out _, out var rival)
                                ? 1 + ComputerTeams.StrengthRank(id, rival) : throw new InvalidDataException(team.ID);
                            // Adding place / races each time leaves the average at the end: with
                            // 200 races, a 7th place adds 0.035.
                            places[row, 0] += Math.Min(team.D1Pos, team.D2Pos) / (double)races;
                            places[row, 1] += Math.Max(team.D1Pos, team.D2Pos) / (double)races;
                            if (row == 0) points += (Points(team.D1Pos) + Points(team.D2Pos)) / (double)races;
                        }
                    }
                });
                // Row 9 is printed as the strongest rival and row 1 as the weakest, so this needs
                // at least nine computer teams.
                Console.WriteLine($"{content.Ladder.Series.IndexOf(series) + 1}{ChampionshipData.ChampionshipClassLetter[(int)championship.Class]} ({id,2})     {Row(0),20}   {Row(9),12} {Row(5),12} {Row(1),12}   {points,6:0.0}");

                string Row(int row) => $"{places[row, 0]:0.0} {places[row, 1]:0.0}";
                // Places start at 1 and the table at index 0, hence the subtraction.
                int Points(int place) => content.Ladder.PointsDistribution.Find(table =>
                    table.DistributionType == Career.GameEnums.PointsDistribution.All)!.Points[place - 1];
            }
    }

    private static PlayfabPlayerResults Race(CareerContent content, ChampionshipData championship, int series, int seed, int ahead)
    {
        var rivals = Enumerable.Range(1, ComputerTeams.Count)
            .Select(rival => (Id: ComputerTeams.Id(championship.ID, rival),
            Stats: new ComputerTeams(content).Build(championship, series, rival, seed).GetRaceStats(series))).ToList();

        // Traits, pit stops and engines like anybody's; pace and drivers as the championship expects them.
        var own = Json.Read<TeamRaceStats>(Json.Write(rivals[seed % rivals.Count].Stats));
        var performance = (championship.PerformanceMin + championship.PerformanceMax) / 2 + ahead;
        var rating = (championship.DriverOVRMin + championship.DriverOVRMax) / 2;
        foreach (var car in new[] { own.Car1Stats, own.Car2Stats })
            (car.PERF, car.PERF01) = (performance, RaceTeam.Normalise(performance, content.Performance[series].PerformanceRange));
        // Both drivers share one object, so changing one later would change the other.
        own.Driver1Stats = own.Driver2Stats = new() { OR = rating, OV = rating, DF = rating, SM = rating, SP = rating,
            QL = rating, RS = rating };
        // A normalised performance of 0.5 and a rating of 60 give 50 + 60 = 110. Both cars are
        // equal, so the first stands for both.
        own.Q1 = own.Q2 = (int)Math.Round(100 * own.Car1Stats.PERF01) + rating;

        var teams = rivals.Prepend((Id: Own, Stats: own)).ToList();
        var luck = new Dice("trial", championship.ID, seed);
        // Luck only shifts the order. QPower keeps the value without it, so the grid needn't be
        // sorted by QPower.
        var cars = teams.SelectMany(team => new[] { (team.Id, Car: 1, Power: team.Stats.Q1),
            (team.Id, Car: 2, Power: team.Stats.Q2) })
            .OrderByDescending(car => car.Power + luck.Around(6))
                .Select((car, place) => new PlayfabQualifyingPlayerResult { playfabID = car.Id, carID = (short)car.Car,
                QPower = (short)car.Power, gridPos = (short)(place + 1) }).ToList();
        // The seed also walks through the calendar, so enough races cover all circuits of the
        // championship.
        return SimulatedRace.Run(content, championship, seed % championship.Races.Count,
            [.. teams.Select(team => new PlayFabTeamStats.JsonEntry { id = team.Id, RaceDeck = Json.Write(team.Stats) })], cars, seed);
    }
}
