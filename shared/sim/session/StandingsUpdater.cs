/*
 * Rebuilds the session's standings list in place from the vehicle list. SimulationUpdate counts
 * down with the simulation steps and calls UpdateStandings, which chooses between two orders:
 * fastest lap in qualifying, race position otherwise. Both clear the list and insert the cars one
 * at a time, at the index that FindInsertIndex returns for cars that players can see. Only the
 * qualifying order also writes the gaps to the timers.
 */
namespace VLTShared;

/// <summary>Sorts the session's standings about once a second.</summary>
public static class StandingsUpdater
{
    private const float kUpdateIntervalSeconds = 1f;

    public static void SimulationUpdate()
    {
        var context = SimContext.Current;
        context.secondsToNextStandingsUpdate -= GameTimer.baseSimulationDeltaTime;
        // Sorts only once the countdown is below zero, and then restarts it at the full interval:
        // with steps of 0.3 s, updates would come 1.2 s apart.
        if (context.secondsToNextStandingsUpdate >= 0f || RaceManager.instance.sessionManager.hasSessionEnded) return;
        UpdateStandings();
        context.secondsToNextStandingsUpdate = kUpdateIntervalSeconds;
    }

    /// <summary>
    /// Sorts at once, whatever the countdown says. The race order is frozen after the end of the
    /// session, the qualifying order is not.
    /// </summary>
    public static void UpdateStandings()
    {
        var session = RaceManager.instance.sessionManager;
        if (session.sessionType == SessionDetails.SessionType.Qualifying)
            OrderStandingsByFastestLap();
        else if (!session.hasSessionEnded) OrderStandingsByPosition();
    }

    public static void OrderStandingsByPosition()
    {
        var race = RaceManager.instance;
        var standings = race.sessionManager.standings;
        standings.Clear();
        foreach (var vehicle in race.vehicleManager.vehicles)
        {
            var place = standings.Count;
            if (!vehicle.IsInvisibleBot())
            {
                // Cars that players can't see come after all other cars.
                place = standings.FindInsertIndex(vehicle,
                    static (own, other) => other.IsInvisibleBot() || IsAhead(own, other));
            }
            standings.Insert(place, vehicle);
        }
    }

    public static void OrderStandingsByFastestLap()
    {
        var race = RaceManager.instance;
        var standings = race.sessionManager.standings;
        standings.Clear();
        foreach (var vehicle in race.vehicleManager.vehicles)
        {
            var place = standings.Count;
            if (!vehicle.IsInvisibleBot())
            {
                // A car with a lap time goes before the first one that is slower or has no time,
                // and behind one with an equal time. A car without a lap time is placed by team
                // and last name.
                place = vehicle.timer.HasSetLapTime()
                    ? standings.FindInsertIndex(vehicle,
                        static (own, other) => other.IsInvisibleBot() || HasSlowerLap(other, own))
                    : standings.FindInsertIndex(vehicle,
                        static (own, other) => HasNoLapTime(other) && IsSortedAfter(other, own));
            }
            standings.Insert(place, vehicle);
        }

        // Needs the finished order, as gaps refer to neighbours. With laps of 80.0, 80.4 and 81.0
        // s, the third car is 1.0 s behind the leader and 0.6 s behind the car ahead. The first
        // car and cars without a time get 0.
        for (var i = 0; i < standings.Count; i++)
        {
            var timer = standings[i].timer;
            var hasGapToCarAhead = i > 0 && !HasNoLapTime(standings[i]);
            timer.SetGapToLeader(hasGapToCarAhead
                ? timer.GetFastestLapTime() - standings[0].timer.GetFastestLapTime()
                : 0f);
            timer.SetGapToAhead(hasGapToCarAhead
                ? timer.GetFastestLapTime() - standings[i - 1].timer.GetFastestLapTime()
                : 0f);
        }
    }

    /// <summary>Whether a car ranks ahead of another in the race.</summary>
    private static bool IsAhead(RacingVehicle vehicle, RacingVehicle otherVehicle)
    {
        SessionTimer vehicleTimer = vehicle.timer, otherTimer = otherVehicle.timer;
        // The checks go from strong to weak: laps, start line, chequered flag, distance, share of
        // the lap. A later one counts only if those before it did not decide.
        if (vehicleTimer.lap < otherTimer.lap) return false;

        var isAhead = vehicleTimer.lap > otherTimer.lap
            || (vehicleTimer.hasCrossedStartLine && !otherTimer.hasCrossedStartLine);
        if (isAhead) return true;

        bool isVehicleOutOfRace = vehicle.behaviourManager.isOutOfRace,
            isOtherVehicleOutOfRace = otherVehicle.behaviourManager.isOutOfRace;
        if (!isVehicleOutOfRace && vehicleTimer.hasSeenChequeredFlag && otherTimer.hasSeenChequeredFlag)
            isAhead = isOtherVehicleOutOfRace || vehicleTimer.sessionTime < otherTimer.sessionTime;

        // Once this car has seen the chequered flag, distance no longer counts, unless both cars
        // are out of the race.
        if (isAhead || (vehicleTimer.hasSeenChequeredFlag && !(isVehicleOutOfRace && isOtherVehicleOutOfRace)))
            return isAhead;

        var haveBothStarted = vehicleTimer.hasCrossedStartLine && otherTimer.hasCrossedStartLine;
        if (haveBothStarted && vehicleTimer.sessionDistanceTraveled > otherTimer.sessionDistanceTraveled) return true;
        var isTie = haveBothStarted && vehicleTimer.sessionDistanceTraveled == otherTimer.sessionDistanceTraveled;
        var hasNeitherStarted = !vehicleTimer.hasCrossedStartLine && !otherTimer.hasCrossedStartLine;
        return (isTie || hasNeitherStarted) && GetCompletedLapShare(vehicle) > GetCompletedLapShare(otherVehicle);
    }

    /// <summary>
    /// A car at 0.002 whose next gate is 0 counts as 1.002, and so ranks before one at 0.99.
    /// </summary>
    private static float GetCompletedLapShare(RacingVehicle vehicle)
    {
        var path = vehicle.pathController;
        var distance = path.GetDistanceAlongPath01(PathController.PathType.Track);
        // Just before the start line, the nearest point on the racing line can already lie beyond it. The
        // car would then count as being at the beginning of the lap. So this adds 1, which is a whole lap.
        return distance < 0.5f && path.GetPath(PathController.PathType.Track).nextGateId == 0 ? distance + 1 : distance;
    }

    private static bool HasNoLapTime(RacingVehicle vehicle) =>
        SimMathf.ApproximatelyZero(vehicle.timer.GetFastestLapTime());

    private static bool HasSlowerLap(RacingVehicle vehicle, RacingVehicle otherVehicle) =>
        HasNoLapTime(vehicle) || vehicle.timer.GetFastestLapTime() > otherVehicle.timer.GetFastestLapTime();

    /// <summary>
    /// Ordinal comparison gives the same order whatever the machine's language settings. The driver
    /// must have a team.
    /// </summary>
    private static bool IsSortedAfter(RacingVehicle vehicle, RacingVehicle otherVehicle)
    {
        var teamComparison = string.CompareOrdinal(vehicle.driver.GetTeam()!.name, otherVehicle.driver.GetTeam()!.name);
        return teamComparison > 0 || (teamComparison == 0
            && string.CompareOrdinal(vehicle.driver.lastName, otherVehicle.driver.lastName) > 0);
    }

    /// <summary>
    /// Scans from the front and returns the count when nothing matches, so that Insert appends the
    /// car.
    /// </summary>
    private static int FindInsertIndex(
        this List<RacingVehicle> standings, RacingVehicle vehicle, Func<RacingVehicle, RacingVehicle, bool> isBefore)
    {
        for (var i = 0; i < standings.Count; i++)
            if (isBefore(vehicle, standings[i]))
                return i;
        return standings.Count;
    }
}
