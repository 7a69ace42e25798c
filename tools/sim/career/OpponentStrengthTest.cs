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
        var content = new GameContent();
        Console.WriteLine(
            "championship             places of your cars      strongest, median, weakest rival   points a race");
        foreach (var series in content.Ladder.Series)
        foreach (var id in series.Championships)
        {
            var championship = content.Championship(id)!;
            var places = new double[ComputerTeams.Count + 1, 2];
            var points = 0.0;
            Parallel.For(0, races, new() { MaxDegreeOfParallelism = 4 }, seed =>
            {
                var result = Race(content, championship, series.ID, seed, ahead);
                lock (places)
                {
                    foreach (var team in result.Results)
                    {
                        var teamIndex = 0;
                        if (team.ID != ChampionshipRaceBuilder.PlayerTeamId)
                        {
                            if (!ComputerTeams.TryParseTeamID(team.ID, out _, out var computerTeamNumber))
                                throw new InvalidDataException(team.ID);
                            teamIndex = 1 + ComputerTeams.GetWeakerTeamCount(id, computerTeamNumber);
                        }
                        places[teamIndex, 0] += Math.Min(team.D1Pos, team.D2Pos) / (double)races;
                        places[teamIndex, 1] += Math.Max(team.D1Pos, team.D2Pos) / (double)races;
                        if (teamIndex == 0) points += (Points(team.D1Pos) + Points(team.D2Pos)) / (double)races;
                    }
                }
            });
            Console.WriteLine(
                $"{content.Ladder.Series.IndexOf(series) + 1}{ChampionshipData.ChampionshipClassLetter[(int)championship.Class]} ({id,2})     {FormatAveragePlacesOfTeam(0),20}   {FormatAveragePlacesOfTeam(9),12} {FormatAveragePlacesOfTeam(5),12} {FormatAveragePlacesOfTeam(1),12}   {points,6:0.0}");

            string FormatAveragePlacesOfTeam(int teamIndex) => $"{places[teamIndex, 0]:0.0} {places[teamIndex, 1]:0.0}";
            int Points(int place) => content.Points(Career.GameEnums.PointsDistribution.All)!.GetPoints(place);
        }
    }

    private static PlayfabPlayerResults Race(GameContent content, ChampionshipData championship, int series, int seed,
        int ahead)
    {
        var race =
            new ChampionshipRaceBuilder(content, championship, series, seed, ahead).Prepare(
                seed % championship.Races.Count);
        race.RunToEnd();
        return race.BuildResults();
    }
}
