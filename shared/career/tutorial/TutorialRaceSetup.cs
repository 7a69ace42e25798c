/*
 * Builds race statistics for the tutorial's teams and sorts their cars into a starting grid. The
 * player's team and the computer teams take different ways into CreateStats, which produces the
 * same structure for both. Qualify then splits each team into two cars, adds the tyre bonus to
 * GetQualifyingPower and sorts by the sum, highest first. The sort is stable, so cars with equal
 * power keep the order of the team list, first car before second. Grid positions and car IDs count
 * from 1, while car indices count from 0.
 */
using VLTShared;

namespace Career;

/// <summary>A computer team in the tutorial's races.</summary>
public class TutorialSimTeamData
{
    public string teamName = "", avatar = "";
    public int tierID, championshipID;
    /// <summary>
    /// Only the item IDs of the drivers and engines are read here; levels, upgrades and strategies
    /// have no effect on the statistics.
    /// </summary>
    public TeamSerialized team = new();
    public int car1Perf, car2Perf, car1Rel, car2Rel, skill;
    public float pitTime;
}

/// <summary>
/// The teams and the grid of the tutorial's races. The player's cars are as fast as the
/// configuration says, whatever cards and parts he has, and nothing is random.
/// </summary>
public static class TutorialRaceSetup
{
    public const int OpponentTeamCount = 9;

    /// <summary>
    /// Each car gets this same array, whatever modes its engine card offers, so its elements must
    /// not be changed.
    /// </summary>
    private static readonly int[] Modes = [(int)EngineMode.High, (int)EngineMode.Medium, (int)EngineMode.Low];

    /// <summary>
    /// Both cars get the same performance, and the first car's pit time applies to both.
    /// Reliability still comes from each car's own setup.
    /// </summary>
    public static TeamRaceStats GetPlayerTeamPerformance(GameContent content, RaceTeam team, int performance) =>
        CreateStats(content, team, [performance, performance], [team.GetReliability(0), team.GetReliability(1)],
            team.GetPitTime(0));

    public static TeamRaceStats GetOpponentTeamPerformance(GameContent content, TutorialSimTeamData data)
    {
        // The cars exist so that CreateStats can read driver stats, fuel efficiency and IDs. The
        // null-forgiving operator checks nothing, so each ID must exist in the game content.
        var cars = Enumerable.Range(0, 2).Select(i => new RaceCar
        {
            Driver = content.Driver(data.team.Drivers[i].ItemId)!, Engine = content.Engine(data.team.Engines[i].ItemId)!
        }).ToArray();
        return CreateStats(content, new(content, cars[0], cars[1]), [data.car1Perf, data.car2Perf],
            [data.car1Rel, data.car2Rel], data.pitTime);
    }

    /// <summary>
    /// The arrays are indexed by car and need two entries. Performance, reliability and pit time
    /// come from the caller; the rest is read from the team's cars.
    /// </summary>
    private static TeamRaceStats CreateStats(GameContent content, RaceTeam team, int[] performance, int[] reliability,
        float pitTime)
    {
        return new() { Car1Stats = Car(0), Car2Stats = Car(1), Driver1Stats = Driver(0), Driver2Stats = Driver(1) };

        TeamRaceStats.CarRaceStats Car(int car) => new()
        {
            PERF = performance[car],
            PERF01 = RaceTeam.NormalisePerformance(performance[car], content.Performance[0].PerformanceRange),
            REL = reliability[car],
            PIT = pitTime,
            FE = team.GetFuelEfficiency(car),
            EM = Modes,
            EngineId = team.Cars[car].Engine.ID,
            DriverId = team.Cars[car].Driver.ID,
        };

        TeamRaceStats.DriverRaceStats Driver(int car)
        {
            var own = team.Cars[car];
            return new()
            {
                OV = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Overtaking),
                DF = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Defending),
                SM = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Smoothness),
                SP = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Race),
                QL = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Qualifying),
                RS = own.GetStatWithUpgrades(DriverBalanceData.DriverStats.Starts),
            };
        }
    }

    /// <summary>A car's qualifying power, without its tyres.</summary>
    public static int GetQualifyingPower(TeamRaceStats stats, int car)
    {
        // Index 0 selects the first car and any other value the second. The driver statistics must
        // be set, as CreateStats does.
        var (driver, own) = car == 0 ? (stats.Driver1Stats!, stats.Car1Stats) : (stats.Driver2Stats!, stats.Car2Stats);
        // A driver with QL 40 in a car with PERF01 0.657 gets 40 + 65 = 105, as the fraction is
        // rounded down.
        return driver.QL + (int)MathF.Floor(own.PERF01 * 100);
    }

    /// <param name="getTyrePowerByTeamAndCar">
    /// Returns the qualifying bonus from a car's tyres, by the team's ID and the car's index, 0 or 1.
    /// </param>
    public static List<PlayfabQualifyingPlayerResult> Qualify(IReadOnlyList<(string Id, TeamRaceStats Stats)> teams,
        Func<string, int, int> getTyrePowerByTeamAndCar) =>
    [
        .. teams.SelectMany(team => new[] { (team.Id, Car: 0, team.Stats), (team.Id, Car: 1, team.Stats) })
            .Select(car => (car.Id, car.Car,
                Power: GetQualifyingPower(car.Stats, car.Car) + getTyrePowerByTeamAndCar(car.Id, car.Car)))
            .OrderByDescending(car => car.Power)
            .Select((car, place) => new PlayfabQualifyingPlayerResult
            {
                playfabID = car.Id, carID = (short)(car.Car + 1), QPower = (short)car.Power,
                gridPos = (short)(place + 1)
            }),
    ];
}
