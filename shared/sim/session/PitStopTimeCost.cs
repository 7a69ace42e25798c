using System.Runtime.CompilerServices;
using TraitBonus = VLTShared.RaceTraitShared.TraitBonus;

namespace VLTShared;

/// <summary>
/// Calculates the time that a pit stop costs: the way through the pit lane, and the crew's work. Computer
/// teams plan with the more cautious <see cref="GameStatsConstants.pitStopAverageTimeLossBase"/>.
/// </summary>
public static class PitStopTimeCost
{
    /// <summary>
    /// How many seconds a lap an average car loses to the best possible car, because of fuel, wear and driver skill.
    /// </summary>
    private const float TypicalLapTimeGapToBestCar = 21;

    /// <summary>The seconds lost by stopping at the pit box, without the time to accelerate again.</summary>
    private const float PitBoxBrakingLossSeconds = 0.9f;

    /// <summary>
    /// The number of gates before a corner at which cars have already slowed down to the corner's speed.
    /// </summary>
    private const int GatesBetweenBrakingAndCorner = 2;

    /// <summary>The share of its braking power that a car uses in a corner that it has entered too fast.</summary>
    private const float AvailableBrakingShareInCorners = 0.2f;

    private static readonly ConditionalWeakTable<CircuitScene, StrongBox<(float Limit, float Seconds, float Halt)>>
        PitLaneTimeLossCache = [];

    /// <summary>
    /// How many seconds longer the way through the pits takes than staying on the track, without the crew's work.
    /// </summary>
    /// <param name="trackSpeedUnderFlag">
    /// The speed of the other cars in metres per second while a flag slows them down; null at race speed.
    /// </param>
    public static float GetSecondsLostInPitLane(CircuitScene circuit, float speedLimit,
        float? trackSpeedUnderFlag = null)
    {
        var limit = Math.Max(1, speedLimit);
        // Cached, because it is read in every frame but depends only on the circuit and the speed limit.
        ref var cachedTimeLoss = ref PitLaneTimeLossCache.GetOrCreateValue(circuit).Value;
        if (cachedTimeLoss.Limit != limit) cachedTimeLoss = CalculatePitLaneTimeLoss(circuit, limit);
        if (trackSpeedUnderFlag is not (> 0 and var speed)) return cachedTimeLoss.Seconds;

        var laneLength = circuit.pitlaneEntryPath.data.length + circuit.pitlanePath.data.length
            + circuit.pitlaneExitPath.data.length;
        return Math.Max(0, laneLength / limit + cachedTimeLoss.Halt - PathUtility.GetDistanceBetweenGates(
            circuit.GetTrackPath().data, circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID) / speed);
    }

    /// <summary>
    /// Compares an average car's time through the pits with its time on the track. Both are measured
    /// up to the next pit entry, because a car needs a while to regain its speed after a stop.
    /// </summary>
    private static (float Limit, float Seconds, float Halt) CalculatePitLaneTimeLoss(CircuitScene circuit, float limit)
    {
        var track = circuit.GetTrackPath().data;
        var exitPath = circuit.pitlaneExitPath.data;
        var entry = circuit.pitlaneEntryTrackPathID;
        var exitGateID = circuit.pitlaneExitTrackPathID;
        var car = CalculateTypicalCarStats(circuit);
        PathData.Gate[] lap = [.. track.gates.Skip(entry), .. track.gates.Take(entry)];
        var laps = GetRoadStretches([.. lap, .. lap], car);
        var arrivalSpeed = CalculateTimeAndEndSpeed(laps[..lap.Length], car, car.topSpeed).Speed;
        var lapSecondsWithoutPitStop = CalculateTimeAndEndSpeed(laps[lap.Length..], car, arrivalSpeed).Seconds;

        List<RoadStretch> pitLaneStretches =
        [
            .. GetRoadStretches(circuit.pitlaneEntryPath.data.gates, car),
            new(circuit.pitlanePath.data.length, limit, car.braking)
        ];
        var distanceAlongPitExit = 0f;
        foreach (var stretch in GetRoadStretches(exitPath.gates, car))
        {
            // The pit-lane speed limit ends halfway along the exit.
            pitLaneStretches.Add(distanceAlongPitExit < exitPath.length / 2
                ? stretch with { SpeedLimit = Math.Min(limit, stretch.SpeedLimit) }
                : stretch);
            distanceAlongPitExit += stretch.Length;
        }
        var pitLaneTimeAndEndSpeed = CalculateTimeAndEndSpeed(pitLaneStretches, car, arrivalSpeed);
        // Calculates the rest of the lap, after the pit exit, separately. Otherwise, the car would already brake in
        // the exit for the first corner on the track. In a race, it only does so once it is back on the track.
        var secondsToNextPitEntry =
            CalculateTimeAndEndSpeed(
                GetRoadStretches(lap[PathUtility.WrapIndex(exitGateID - entry, lap.Length)..], car), car,
                pitLaneTimeAndEndSpeed.Speed).Seconds;
        var stopAndRestartSeconds = PitBoxBrakingLossSeconds + limit / (2 * car.acceleration);
        return (limit,
            Math.Max(0,
                pitLaneTimeAndEndSpeed.Seconds + stopAndRestartSeconds + secondsToNextPitEntry
                - lapSecondsWithoutPitStop), stopAndRestartSeconds);
    }

    private static CarStats CalculateTypicalCarStats(CircuitScene circuit)
    {
        var best = DesignData.instance.carStatsData;
        var averageCarStats = new CarStats();
        PerformanceDirector.CalculatePerformancScalarForTimeImpact(new()
        {
            topSpeed = GameUtility.MilesPerHourToMetersPerSecond(best.topSpeedMph),
            acceleration = best.acceleration,
            braking = best.braking,
            lowSpeedCorners = 0.5f,
            mediumSpeedCorners = 0.5f,
            highSpeedCorners = 0.5f,
        }, circuit, TypicalLapTimeGapToBestCar, averageCarStats, out _, out _);
        return averageCarStats;
    }

    /// <summary>
    /// A stretch of road with its length, its highest speed, and the braking of a car that enters it too fast.
    /// </summary>
    private readonly record struct RoadStretch(float Length, float SpeedLimit, float Braking);

    private static List<RoadStretch> GetRoadStretches(IReadOnlyList<PathData.Gate> gates, CarStats car)
    {
        var stretches = new List<RoadStretch>();
        var limit = car.topSpeed;
        var braking = car.braking;
        for (var i = 0; i < gates.Count; i++)
        {
            if (gates[i].gateType == PathData.GateType.AccelerationZone)
            {
                limit = car.topSpeed;
                braking = car.braking;
            }
            if (FindCornerAhead(1) != null) braking = car.braking * AvailableBrakingShareInCorners;
            if (FindCornerAhead(GatesBetweenBrakingAndCorner) is { } corner)
                limit = SimulationLapTimeModel.GetClampedCorneringSpeed(car, corner);
            stretches.Add(new(gates[i].distance, limit, braking));

            PathData.Corner? FindCornerAhead(int steps) =>
                gates[Math.Min(i + steps, gates.Count - 1)] is { gateType: PathData.GateType.BrakingZone } gate
                    ? gate.corner
                    : null;
        }
        return stretches;
    }

    /// <returns>The time in seconds, and the speed at the end.</returns>
    private static (float Seconds, float Speed) CalculateTimeAndEndSpeed(List<RoadStretch> stretches, CarStats car,
        float speed)
    {
        var speeds = new float[stretches.Count + 1];
        speeds[0] = speed;
        for (var i = 0; i < stretches.Count; i++)
            speeds[i + 1] =
                Math.Min(Math.Min(stretches[i].SpeedLimit, stretches[Math.Min(i + 1, stretches.Count - 1)].SpeedLimit),
                    GetReachedSpeed(speeds[i], car.acceleration, stretches[i]));
        for (var i = stretches.Count - 1; i >= 0; i--)
            speeds[i] = Math.Min(speeds[i], GetReachedSpeed(speeds[i + 1], car.braking, stretches[i]));

        // The loop above may have lowered the speed at the start. Restore
        // the real one: a car that arrives too fast needs time to brake.
        speeds[0] = speed;
        var seconds = 0f;
        for (var i = 0; i < stretches.Count; i++)
        {
            speeds[i + 1] = Math.Max(speeds[i + 1], GetReachedSpeed(speeds[i], -stretches[i].Braking, stretches[i]));
            seconds += 2 * stretches[i].Length / (speeds[i] + speeds[i + 1]);
        }
        return (seconds, speeds[^1]);

        static float GetReachedSpeed(float speed, float acceleration, RoadStretch stretch) =>
            SimPhysicsUtility.GetCappedSpeedReachedOverDistance(stretch.Length, acceleration, speed, float.MaxValue, 0);
    }

    /// <param name="crewTyreChangeSeconds">Seconds that the team's crew needs for four tyres.</param>
    public static float GetTyreChangeSeconds(float crewTyreChangeSeconds, SessionRaceTraitsShared? traits) =>
        crewTyreChangeSeconds * Left(traits, TraitBonus.PIT_TYRE_PCT);

    public static float GetRepairSeconds(SessionRaceTraitsShared? traits) =>
        DesignData.instance.carPerformance.setup.pitstopRepairCarTimeCost * Left(traits, TraitBonus.PIT_REPAIR_PCT);

    /// <summary>
    /// The total duration of the crew's work in seconds, reduced by the car's
    /// traits. <paramref name="workSecondsBeforeTraits"/> already includes the crew's good or bad luck.
    /// </summary>
    public static float GetCrewWorkSecondsWithTraits(float workSecondsBeforeTraits, SessionRaceTraitsShared? traits) =>
        Math.Max(
            (workSecondsBeforeTraits - (traits?.GetBonusModifier(TraitBonus.PIT_TIME) ?? 0))
            * Left(traits, TraitBonus.PIT_PCT), 0.1f);

    /// <summary>The expected duration of the crew's work, in seconds.</summary>
    public static float EstimateCrewWorkSeconds(float crewTyreChangeSeconds, bool isChangingTyres, bool isRepairing,
        SessionRaceTraitsShared? traits)
    {
        var setup = DesignData.instance.carPerformance.setup;
        return GetCrewWorkSecondsWithTraits((isRepairing ? GetRepairSeconds(traits) : 0)
            + (isChangingTyres ? GetTyreChangeSeconds(crewTyreChangeSeconds, traits) : 0)
            + (setup.pitstopVariationMin + setup.pitstopVariationMax) / 2, traits);
    }

    private static float Left(SessionRaceTraitsShared? traits, TraitBonus timeSavingBonus) =>
        Math.Max(0, 1 - (traits?.GetBonusModifier(timeSavingBonus) ?? 0) / 100);
}
