using Career;
using VLTShared;

namespace SimTool;

/// <summary>
/// The computer teams of a championship, and a reference team with the
/// strength that is expected there: the middle of the championship's range.
/// </summary>
public sealed class ChampionshipRaceBuilder
{
    public const string PlayerTeamId = "own";

    private readonly GameContent _content;
    private readonly ChampionshipData _championship;
    private readonly int _seed;

    /// <param name="ahead">How many points of performance the player's cars are above the middle of the field.</param>
    public ChampionshipRaceBuilder(GameContent content, ChampionshipData championship, int series, int seed,
        int ahead = 0)
    {
        _content = content;
        _championship = championship;
        _seed = seed;
        var rivalTeams = Enumerable.Range(1, ComputerTeams.Count)
            .Select(computerTeamNumber => (Id: ComputerTeams.Id(championship.ID, computerTeamNumber),
                Stats: new ComputerTeams(content).Build(championship, series, computerTeamNumber, seed)
                    .GetCarAndDriverRatings(series))).ToList();

        // The reference team has the traits, pit stops and engines of a computer team, but average cars and drivers.
        var own = Json.Read<TeamRaceStats>(Json.Write(rivalTeams[seed % rivalTeams.Count].Stats));
        var performance = (championship.PerformanceMin + championship.PerformanceMax) / 2 + ahead;
        var rating = (championship.DriverOVRMin + championship.DriverOVRMax) / 2;
        foreach (var car in new[] { own.Car1Stats, own.Car2Stats })
        {
            car.PERF = performance;
            car.PERF01 = RaceTeam.NormalisePerformance(performance, content.Performance[series].PerformanceRange);
        }
        own.Driver1Stats = Driver();
        own.Driver2Stats = Driver();
        own.Q1 = own.Q2 = (int)Math.Round(100 * own.Car1Stats.PERF01) + rating;
        Teams = [(PlayerTeamId, own), .. rivalTeams];

        TeamRaceStats.DriverRaceStats Driver() =>
            new() { OR = rating, OV = rating, DF = rating, SM = rating, SP = rating, QL = rating, RS = rating };
    }

    /// <summary>
    /// All teams. To test other teams, change their statistics here
    /// before you call <see cref="Prepare"/>, which creates the race.
    /// </summary>
    public List<(string Id, TeamRaceStats Stats)> Teams { get; }

    public HeadlessRace Prepare(int race)
    {
        var random = new Dice("trial", _championship.ID, _seed);
        var grid = Teams.SelectMany(team => new[]
                { (team.Id, Car: 1, Power: team.Stats.Q1), (team.Id, Car: 2, Power: team.Stats.Q2) })
            .OrderByDescending(car => car.Power + random.NextDeviation(6))
            .Select((car, place) => new PlayfabQualifyingPlayerResult
            {
                playfabID = car.Id, carID = (short)car.Car,
                QPower = (short)car.Power, gridPos = (short)(place + 1)
            }).ToList();
        return CareerRaceSimulator.Prepare(_content, _championship, race,
        [
            .. Teams.Select(team => new PlayFabTeamStats.JsonEntry { id = team.Id, RaceDeck = Json.Write(team.Stats) })
        ], grid, _seed);
    }
}
