/*
 * Keeps a snapshot of the standings for each finished session, in separate lists for qualifying
 * and races. PostSessionResults copies the data from the cars of the session manager, so stored
 * values such as times and laps don't change as the simulation goes on. The query methods then
 * search these snapshots by driver or team. Each list is in the order of posting, which is why its
 * last entry is the latest session.
 */
namespace VLTShared;

/// <summary>The classified results of an event's finished sessions.</summary>
public class RaceEventResults
{
    /// <summary>
    /// The lookups return the first match, so the best-placed result is right only while the list
    /// keeps its finishing order.
    /// </summary>
    public class SessionResultData
    {
        /// <summary>The drivers' results, in the order of the classification.</summary>
        public List<ResultData> resultData = [];

        /// <summary>
        /// Gives null for a driver who has no entry in the session.
        /// </summary>
        public ResultData? GetResultForDriver(Driver inDriver) => resultData.Find(result => result.driver == inDriver);

        public bool hasTeam(Team inTeam) => resultData.Exists(result => result.team == inTeam);

        /// <summary>The result of the best-placed driver in a player's team; null if there is none.</summary>
        public ResultData? GetBestPlayerDriverResult() =>
            resultData.Find(result => result.team?.player.isPlayerControlled == true);
    }

    public class ResultData
    {
        public enum CarState
        {
            None,
            Retired,
        }

        public Driver? driver;
        public Team? team;
        /// <summary>Times in seconds.</summary>
        public float time, gapToLeader, bestLapTime;
        public int laps, gridPosition, position, points;
        public bool qualifyingPositionRecorded, sessionFastestLap;
        public CarState carState;

        public ResultData()
        {
        }

        public ResultData(ResultData other)
        {
            driver = other.driver;
            // Looks the team up again from the driver instead of copying it, so the copy shows the
            // team that the driver has now. Without a driver it is null.
            team = other.driver?.GetTeam();
            time = other.time;
            bestLapTime = other.bestLapTime;
            laps = other.laps;
            gridPosition = other.gridPosition;
            position = other.position;
            points = other.points;
            qualifyingPositionRecorded = other.qualifyingPositionRecorded;
            sessionFastestLap = other.sessionFastestLap;
            carState = other.carState;
        }
    }

    public List<SessionResultData> qualifyingSessions = [], raceSessions = [];

    /// <summary>Stores the standings as the session's result. Call when the session ends.</summary>
    public void PostSessionResults()
    {
        var session = RaceManager.instance.sessionManager;
        var results = new SessionResultData();
        for (var i = 0; i < session.standings.Count; i++)
        {
            var car = session.standings[i];
            // The standings are already sorted, so the index gives the position: index 0 is
            // position 1. A car without a fastest lap gets a best lap time of 0, which means no
            // time and must not be taken for the quickest.
            results.resultData.Add(new ResultData
            {
                position = i + 1,
                driver = car.driver,
                team = car.driver.GetTeam(),
                bestLapTime = car.timer.fastestLap?.time ?? 0,
                time = car.timer.sessionTime,
                laps = car.timer.lap,
                gridPosition = car.stats.qualifyingPosition,
                carState = car.behaviourManager.isRetired ? ResultData.CarState.Retired : ResultData.CarState.None,
                sessionFastestLap = car == session.fastestLapVehicle,
            });
        }

        // The type comes from the event's current session, so the event must not have moved on to
        // the next one yet.
        var isRace = RaceManager.instance.gameData.raceEventDetails.currentSession.sessionType
            == SessionDetails.SessionType.Race;
        (isRace ? raceSessions : qualifyingSessions).Add(results);
    }

    /// <summary>
    /// Call only after a session of that type has been posted, because taking the last element of
    /// an empty list throws. Null is returned only for a type outside the enum.
    /// </summary>
    public SessionResultData? GetLatestSessionResult(SessionDetails.SessionType inSessionType) => inSessionType switch
    {
        SessionDetails.SessionType.Race => raceSessions[^1],
        SessionDetails.SessionType.Qualifying => qualifyingSessions[^1],
        _ => null,
    };

    /// <summary>
    /// A driver without an entry gets a blank result instead of null. It can be told from a real
    /// one by its position of 0, since posted positions start at 1.
    /// </summary>
    public void GetTeamResults(
        Team inTeam, SessionResultData inSessionResultData, out ResultData driverOneResult,
        out ResultData driverTwoResult)
    {
        driverOneResult = inSessionResultData.GetResultForDriver(inTeam.GetDriver(Team.firstCar)) ?? new();
        driverTwoResult = inSessionResultData.GetResultForDriver(inTeam.GetDriver(Team.secondCar)) ?? new();
    }

    /// <summary>
    /// Empties the lists but keeps the list objects, so code that holds a reference to one of them
    /// sees it become empty.
    /// </summary>
    public void Reset()
    {
        qualifyingSessions.Clear();
        raceSessions.Clear();
    }
}

/// <summary>One place on the grid.</summary>
public class SimQualifyingResultsEntry
{
    public short teamID;
    /// <summary>The driver's index in his team, 0 or 1.</summary>
    public short teamDriverID;
}
