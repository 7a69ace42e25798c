/*
 * Keeps the starting grid of a race and, after the finish, turns the final standings into scored
 * lists of drivers and teams. Reset empties everything for a new race; the grid is then filled by
 * CreateQualifyingResults or SetQualifyingResults. That has to happen before SetResults, because
 * each driver entry looks up its own starting place through the session while it is being
 * constructed. The entries also copy the gap, the stops and the fastest lap at that moment, so
 * they don't follow later changes in the session. The lookups and the lists per car read these
 * results or the teams' present data.
 */
using Career;

/// <summary>A driver's result in the race.</summary>
public sealed class RaceResultDriverEntry(
    RacingVehicle inVehicle,
    DriverInventoryItem? inDriverCard,
    Team inTeam,
    int inPoints)
{
    public DriverInventoryItem? driverCard = inDriverCard;
    public readonly Team teamFrontend = inTeam;
    /// <summary>
    /// The driver as the race knows them, not the card. Lookups by car use its teamDriverID, so a
    /// later SetTeam on this object would change which car the entry belongs to.
    /// </summary>
    public readonly Driver driver = inVehicle.driver;
    public readonly int vehicleServerID = inVehicle.id, racePoints = inPoints;
    public int racePosition;
    /// <summary>
    /// Counted from 1; -1 if the grid has no entry for this car.
    /// </summary>
    public readonly int qualifyingPosition =
        Game.instance.sessionManager.eventResultsManager.GetQualifyingPosition(inVehicle);
    /// <summary>The gap to the winner as the standings showed it at the finish; empty for eliminated cars.</summary>
    public readonly string gap = inVehicle.vehicleData switch
    {
        { isRetired: true } => Localisation.Localise(Texts.Retired),
        { isEliminated: true } => "",
        _ => RaceHudUtility.FormatGap(Game.instance.sessionManager.view,
            Game.instance.sessionManager.view.Cars[inVehicle.id]),
    };

    public readonly int stops = Game.instance.sessionManager.view.Cars[inVehicle.id].PitStopCount;
    /// <summary>
    /// If no car has set a fastest lap, the comparison with null gives false for every entry.
    /// </summary>
    public readonly bool fastestLap = Game.instance.sessionManager.GetVehicleWithFastestLap()?.id == inVehicle.id;
}

/// <summary>A team's result in the race: the points of both cars together.</summary>
public sealed class RaceResultTeamEntry(Team inTeam, int inPoints, int inTopDriverPos)
{
    public readonly Team team = inTeam;
    public readonly int points = inPoints, topDriverPos = inTopDriverPos;

    /// <summary>
    /// More points come first; with equal points, the team whose best car finished further ahead.
    /// Two teams with 18 points and best places 2 and 4 are listed in that order.
    /// </summary>
    public static int Compare(RaceResultTeamEntry a, RaceResultTeamEntry b) =>
        a.points != b.points ? b.points.CompareTo(a.points) : a.topDriverPos.CompareTo(b.topDriverPos);
}

/// <summary>
/// Holds no starting place of its own: the place is the entry's index in the results array plus 1.
/// </summary>
public sealed class QualifyingResultsEntry
{
    public Team team = null!;
    public int carID;
    public DriverInventoryItem? driver;
    public float time;
    public LiveryPropertiesEntry? liveryData;
}

/// <summary>A car on the qualifying map.</summary>
public sealed record QualifyingVehicleData(
    Team team,
    int carID,
    DriverInventoryItem? driver,
    LiveryPropertiesEntry? liveryData);

/// <summary>
/// The results of the current race: those of qualifying, and after the finish those of the drivers and teams.
/// </summary>
public sealed class EventResultsManager
{
    private const int Cars = 20;

    private List<RaceResultTeamEntry> mTeamResults = [];
    private List<RaceResultDriverEntry> mDriverResults = [];
    private QualifyingResultsEntry?[] mQualifyingResults = new QualifyingResultsEntry?[Cars];

    /// <summary>The tyres that the player chose to start on; each a <see cref="TyreOption"/>.</summary>
    public int playerCar1OptionIndex, playerCar2OptionIndex;

    /// <summary>The teams' results, best team first.</summary>
    public List<RaceResultTeamEntry> teamResults => mTeamResults;

    /// <summary>The drivers' results, in finishing order.</summary>
    public List<RaceResultDriverEntry> driverResults => mDriverResults;

    public void Start() => Reset();

    /// <summary>
    /// Leaves the qualifying results and the tyre choices alone, unlike Reset. New lists are
    /// assigned instead of clearing the old ones, so a list that a caller already holds keeps its
    /// entries.
    /// </summary>
    public void ClearResults()
    {
        mTeamResults = [];
        mDriverResults = [];
    }

    public void Reset()
    {
        mTeamResults = [];
        mDriverResults = [];
        mQualifyingResults = new QualifyingResultsEntry?[Cars];
        // A player who doesn't choose in time gets the tyres that the crew picks for this race.
        playerCar1OptionIndex = playerCar2OptionIndex = (int)TyreOption.AutoPick;
    }

    /// <summary>
    /// Every index other than 0 gives the choice for the second car.
    /// </summary>
    public int GetTyreOptionChoice(int inCarIndex) => inCarIndex == 0 ? playerCar1OptionIndex : playerCar2OptionIndex;

    private static IEnumerable<Team> Teams => Game.instance.teamManager.teams.OfType<Team>();

    // ---- Qualifying ----

    public void CreateQualifyingResults()
    {
        // Slots that no car fills stay null, for example when a team without qualifying data is
        // skipped, so readers have to expect gaps.
        mQualifyingResults = new QualifyingResultsEntry?[Cars];
        foreach (var team in Teams)
        {
            if (team.GetQualifyingData() == null) continue;
            for (var car = 0; car < Team.CAR_COUNT; car++)
            {
                var position = car == 0 ? team.GetCar1QualificationPosition() : team.GetCar2QualificationPosition();
                // Checked before the place becomes an index: 1 goes to slot 0 and 20 to slot 19,
                // while 0 or 21 would fall outside the array.
                if (position is < 1 or > Cars)
                    throw new InvalidDataException($"{team.teamName} starts from place {position}.");
                // The time is random and unrelated to the place. Only the slot says who starts
                // where, so sorting by time would scramble the grid.
                mQualifyingResults[position - 1] = new()
                {
                    team = team, carID = car, driver = team.GetCar(car).driver, liveryData = team.GetLiveryData(),
                    time = RandomUtility.GetRandom(1f, 120f),
                };
            }
        }
    }

    /// <summary>
    /// Two cars for each team, in the order of the teams and not of the grid. Teams without
    /// qualifying data are included here.
    /// </summary>
    public QualifyingVehicleData[] CreateQualifyingVehicleData() =>
    [
        .. Teams.SelectMany(team => new[]
        {
            CreateQualifyingData(team, 0, team.driver1, team.GetLiveryData()),
            CreateQualifyingData(team, 1, team.driver2, team.GetLiveryData()),
        })
    ];

    public static QualifyingVehicleData CreateQualifyingData(Team inTeam, int inCarID, DriverInventoryItem? inDriver,
        LiveryPropertiesEntry? inLivery) =>
        new(inTeam, inCarID, inDriver, inLivery);

    /// <summary>
    /// Keeps the caller's array itself, so later changes to it show up here as well.
    /// </summary>
    public void SetQualifyingResults(QualifyingResultsEntry?[] inResults) => mQualifyingResults = inResults;
    public QualifyingResultsEntry?[] GetQualifyingResults() => mQualifyingResults;

    /// <param name="inPosition">Counted from 1.</param>
    public QualifyingResultsEntry? GetQualifyingResult(int inPosition) =>
        mQualifyingResults.ElementAtOrDefault(inPosition - 1);

    /// <summary>
    /// Goes from the car's race team to the Team that the grid entries refer to; -1 if there is no
    /// such team.
    /// </summary>
    public int GetQualifyingPosition(RacingVehicle inVehicle) =>
        Game.instance.teamManager.GetTeamFromSimData(inVehicle.driver.GetSimTeamData()) is { } team
            ? GetQualifyingPosition(team, inVehicle.carID)
            : -1;

    public int GetQualifyingPosition(Team inTeam, int inCarID) =>
        FindQualifyingPosition(entry => entry.team == inTeam && entry.carID == inCarID);

    public int GetQualifyingPosition(Team inTeam, DriverInventoryItem inDriver) =>
        FindQualifyingPosition(entry => entry.team == inTeam && entry.driver == inDriver);

    /// <summary>
    /// Skips empty slots and turns the index into a place: a match in slot 4 gives 5, no match
    /// gives -1.
    /// </summary>
    private int FindQualifyingPosition(Predicate<QualifyingResultsEntry> isMatch) =>
        Array.FindIndex(mQualifyingResults, entry => entry != null && isMatch(entry)) is >= 0 and var index
            ? index + 1
            : -1;

    // ---- The race ----

    /// <summary>
    /// Adds the results of all cars in these standings to the lists. Call <see cref="Reset"/> before a new race.
    /// </summary>
    public void SetResults(IReadOnlyList<RacingVehicle> inStandings)
    {
        var session = Game.instance.sessionManager;
        var teams = session.championship.teams;
        // Both arrays are indexed by teamID, not by a team's place in the list, so every teamID
        // has to be below the number of teams.
        var points = new int[teams.Count];
        var best = new int[teams.Count];
        // Starting from the highest value lets the first car of a team set its best place through
        // Math.Min. A team without a car in the standings keeps it and so sorts last among teams
        // with equal points.
        Array.Fill(best, int.MaxValue);
        var mode = MultiplayerClient.instance.data.mGameMode;
        for (var i = 0; i < inStandings.Count; i++)
        {
            var vehicle = inStandings[i];
            var teamSimulationData = vehicle.driver.GetSimTeamData()!;
            var team = Game.instance.teamManager.GetTeamFromSimData(teamSimulationData)!;
            // The index in the standings decides the place, so the caller has to pass the cars in
            // finishing order.
            var positionPoints = session.GetPointsForPosition(i + 1, mode, null);
            points[teamSimulationData.teamID] += positionPoints;
            best[teamSimulationData.teamID] = Math.Min(best[teamSimulationData.teamID], i + 1);
            mDriverResults.Add(new(vehicle, team.GetCar(vehicle.driver.teamDriverID).driver, team, positionPoints)
                { racePosition = i + 1 });
        }
        foreach (var teamSimulationData in teams)
            if (Game.instance.teamManager.GetTeamFromSimData(teamSimulationData) is { } team)
                mTeamResults.Add(new(team, points[teamSimulationData.teamID], best[teamSimulationData.teamID]));
        // Sorting waits until both cars of each team have been added up. Two teams can't share a
        // best place, so only teams without any car can tie completely.
        mTeamResults.Sort(RaceResultTeamEntry.Compare);
    }

    /// <summary>
    /// Compares team numbers, whereas GetRaceResult compares the Team itself.
    /// </summary>
    private IEnumerable<RaceResultDriverEntry> GetTeamResults(Team team) =>
        mDriverResults.Where(entry => entry.teamFrontend.simTeamData?.teamID == team.simTeamData?.teamID);

    public RaceResultDriverEntry? GetDriverEntry(Team inTeam, int inDriverIndex) => GetTeamResults(inTeam)
        .FirstOrDefault(entry => entry.driver.teamDriverID == inDriverIndex);

    public RaceResultDriverEntry? GetRaceResult(Team inTeam, int inCarID) =>
        mDriverResults.Find(entry => entry.teamFrontend == inTeam && entry.driver.teamDriverID == inCarID);

    public RaceResultDriverEntry GetRaceResult(int inIndex) => mDriverResults[inIndex];

    /// <summary>
    /// The lowest place wins; null if the team has no entries.
    /// </summary>
    public RaceResultDriverEntry? GetBestResultForTeam(Team inTeam) =>
        GetTeamResults(inTeam).MinBy(entry => entry.racePosition);

    // ---- Lists with one value for each of a team's two cars ----

    public List<string> GetDriverIds(Team team) =>
        [.. GetForBothCars(car => GetRaceResult(team, car)?.driverCard?.itemId ?? "")];

    /// <summary>
    /// A missing card becomes an empty string instead of being left out, so the index in the list
    /// remains the car's number.
    /// </summary>
    public static List<string> GetStrategyIds(Team team) =>
        [.. GetForBothCars(car => team.GetCar(car).strategy?.itemId ?? "")];

    public static List<string> GetEngineIds(Team team) =>
        [.. GetForBothCars(car => team.GetCar(car).engine?.itemId ?? "")];

    public static List<int> GetQualifyingPower(Team team) => [team.Q1, team.Q2];

    public static List<int> GetCarPerformance(Team team) =>
        [.. GetForBothCars(car => team.GetStat(CarStat.Performance, car))];

    public static List<int> GetQualifyingPositions(Team team) =>
        [team.GetCar1QualificationPosition(), team.GetCar2QualificationPosition()];

    /// <summary>
    /// 0 means that the car has no result, as real places start at 1.
    /// </summary>
    public List<int> GetRacePositions(Team team) =>
        [.. GetForBothCars(car => GetRaceResult(team, car)?.racePosition ?? 0)];

    /// <summary>
    /// Unlike its neighbours, this list doesn't go by car: it has five values that describe the
    /// team's one livery, or none if there is no livery. Readers have to go by their order.
    /// </summary>
    public static List<string> GetCarLiveries(Team team) => team.GetLiveryData() is { } livery
        ? [$"{livery.ID}", livery.LiveryID, livery.VariationID, $"{livery.VehicleID}", $"{livery.ID}_{livery.LiveryID}"]
        : [];

    /// <summary>
    /// Car 0 comes first, then car 1; the lists built from this rely on that order.
    /// </summary>
    private static IEnumerable<T> GetForBothCars<T>(Func<int, T> of) => [of(0), of(1)];
}
