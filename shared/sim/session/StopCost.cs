using System.Runtime.CompilerServices;
using TraitBonus = VLTShared.RaceTraitShared.TraitBonus;

namespace VLTShared;

/// <summary>
/// Calculates the time that a pit stop costs: the way through the pit lane, and the crew's work. Computer
/// teams plan with the more cautious <see cref="GameStatsConstants.pitStopAverageTimeLossBase"/>.
/// </summary>
public static class StopCost
{
    /// <summary>How many seconds a lap an average car loses to the best possible car, because of fuel, wear and driver skill.</summary>
    private const float UsualTimeCost = 21;

    /// <summary>The seconds lost by stopping at the pit box, without the time to accelerate again.</summary>
    private const float Halting = 0.9f;

    /// <summary>The number of gates before a corner at which cars have already slowed down to the corner's speed.</summary>
    private const int SlowBefore = 2;

    /// <summary>The share of its braking power that a car uses in a corner that it has entered too fast.</summary>
    private const float BrakingInCorner = 0.2f;

    private static readonly ConditionalWeakTable<CircuitScene, StrongBox<(float Limit, float Seconds, float Halt)>> Lanes = [];

    /// <summary>How many seconds longer the way through the pits takes than staying on the track, without the crew's work.</summary>
    /// <param name="fieldSpeed">The speed of the other cars in metres per second while a flag slows them down; null at race speed.</param>
    public static float OfLane(CircuitScene circuit, float speedLimit, float? fieldSpeed = null)
    {
        var limit = Math.Max(1, speedLimit);
        // Cached, because it is read in every frame but depends only on the circuit and the speed limit.
        ref var known = ref Lanes.GetOrCreateValue(circuit).Value;
        if (known.Limit != limit) known = CompareWays(circuit, limit);
        if (fieldSpeed is not (> 0 and var speed)) return known.Seconds;

        var lane = circuit.pitlaneEntryPath.data.length + circuit.pitlanePath.data.length + circuit.pitlaneExitPath.data.length;
        return Math.Max(0, lane / limit + known.Halt - PathUtility.GetDistanceBetweenGates(
            circuit.GetTrackPath().data, circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID) / speed);
    }

    /// <summary>
    /// Compares an average car's time through the pits with its time on the track,
    /// up to the next pit entry, because after a stop the car is slower for a while.
    /// </summary>
    private static (float Limit, float Seconds, float Halt) CompareWays(CircuitScene circuit, float limit)
    {
        var (track, wayOut) = (circuit.GetTrackPath().data, circuit.pitlaneExitPath.data);
        var (entry, exit) = (circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID);
        var car = FindUsualCar(circuit);
        PathData.Gate[] lap = [.. track.gates.Skip(entry), .. track.gates.Take(entry)];
        var laps = Road([.. lap, .. lap], car);
        var arriving = Drive(laps[..lap.Length], car, car.topSpeed).Speed;
        var staying = Drive(laps[lap.Length..], car, arriving).Seconds;

        List<Stretch> lane = [.. Road(circuit.pitlaneEntryPath.data.gates, car), new(circuit.pitlanePath.data.length, limit, car.braking)];
        var way = 0f;
        foreach (var stretch in Road(wayOut.gates, car))
        {
            // The pit-lane speed limit ends halfway along the exit.
            lane.Add(way < wayOut.length / 2 ? stretch with { Limit = Math.Min(limit, stretch.Limit) } : stretch);
            way += stretch.Length;
        }
        var through = Drive(lane, car, arriving);
        // Calculates the rest of the lap on its own, because a car only
        // slows down for the next corner once it is back on the track.
        var rest = Drive(Road(lap[PathUtility.WrapIndex(exit - entry, lap.Length)..], car), car, through.Speed).Seconds;
        var halt = Halting + limit / (2 * car.acceleration);
        return (limit, Math.Max(0, through.Seconds + halt + rest - staying), halt);
    }

    private static CarStats FindUsualCar(CircuitScene circuit)
    {
        var (best, usual) = (DesignData.instance.carStatsData, new CarStats());
        PerformanceDirector.CalculatePerformancScalarForTimeImpact(new()
        {
            topSpeed = GameUtility.MilesPerHourToMetersPerSecond(best.topSpeedMph), acceleration = best.acceleration, braking = best.braking,
            lowSpeedCorners = 0.5f, mediumSpeedCorners = 0.5f, highSpeedCorners = 0.5f,
        }, circuit, UsualTimeCost, usual, out _, out _);
        return usual;
    }

    /// <summary>A stretch of road with its length, its highest speed, and the braking of a car that enters it too fast.</summary>
    private readonly record struct Stretch(float Length, float Limit, float Braking);

    private static List<Stretch> Road(IReadOnlyList<PathData.Gate> gates, CarStats car)
    {
        var (road, limit, braking) = (new List<Stretch>(), car.topSpeed, car.braking);
        for (var i = 0; i < gates.Count; i++)
        {
            if (gates[i].gateType == PathData.GateType.AccelerationZone) (limit, braking) = (car.topSpeed, car.braking);
            if (CornerAfter(1) != null) braking = car.braking * BrakingInCorner;
            if (CornerAfter(SlowBefore) is { } corner) limit = SimulationLapTimeModel.GetClampedCorneringSpeed(car, corner);
            road.Add(new(gates[i].distance, limit, braking));

            PathData.Corner? CornerAfter(int steps) =>
                gates[Math.Min(i + steps, gates.Count - 1)] is { gateType: PathData.GateType.BrakingZone } gate ? gate.corner : null;
        }
        return road;
    }

    /// <returns>The time in seconds, and the speed at the end.</returns>
    private static (float Seconds, float Speed) Drive(List<Stretch> road, CarStats car, float speed)
    {
        var speeds = new float[road.Count + 1];
        speeds[0] = speed;
        for (var i = 0; i < road.Count; i++)
            speeds[i + 1] = Math.Min(Math.Min(road[i].Limit, road[Math.Min(i + 1, road.Count - 1)].Limit), Reach(speeds[i], car.acceleration, road[i]));
        for (var i = road.Count - 1; i >= 0; i--) speeds[i] = Math.Min(speeds[i], Reach(speeds[i + 1], car.braking, road[i]));

        // Sets the first speed again, because a car that starts too fast for the road ahead needs time to brake.
        speeds[0] = speed;
        var seconds = 0f;
        for (var i = 0; i < road.Count; i++)
        {
            speeds[i + 1] = Math.Max(speeds[i + 1], Reach(speeds[i], -road[i].Braking, road[i]));
            seconds += 2 * road[i].Length / (speeds[i] + speeds[i + 1]);
        }
        return (seconds, speeds[^1]);

        static float Reach(float speed, float rate, Stretch way) =>
            SimPhysicsUtility.GetCappedSpeedReachedOverDistance(way.Length, rate, speed, float.MaxValue, 0);
    }

    /// <param name="crewTime">Seconds that the team's crew needs for four tyres.</param>
    public static float OfTyres(float crewTime, SessionRaceTraitsShared? traits) => crewTime * Left(traits, TraitBonus.PIT_TYRE_PCT);

    public static float OfRepair(SessionRaceTraitsShared? traits) =>
        DesignData.instance.carPerformance.setup.pitstopRepairCarTimeCost * Left(traits, TraitBonus.PIT_REPAIR_PCT);

    /// <summary>
    /// The total duration of the crew's work in seconds, reduced by the car's
    /// traits. <paramref name="work"/> already includes the crew's good or bad luck.
    /// </summary>
    public static float OfWork(float work, SessionRaceTraitsShared? traits) =>
        Math.Max((work - (traits?.GetBonusModifier(TraitBonus.PIT_TIME) ?? 0)) * Left(traits, TraitBonus.PIT_PCT), 0.1f);

    /// <summary>The expected duration of the crew's work, in seconds.</summary>
    public static float Expect(float crewTime, bool changesTyres, bool repairs, SessionRaceTraitsShared? traits)
    {
        var setup = DesignData.instance.carPerformance.setup;
        return OfWork((repairs ? OfRepair(traits) : 0) + (changesTyres ? OfTyres(crewTime, traits) : 0)
            + (setup.pitstopVariationMin + setup.pitstopVariationMax) / 2, traits);
    }

    private static float Left(SessionRaceTraitsShared? traits, TraitBonus percentageSaved) =>
        Math.Max(0, 1 - (traits?.GetBonusModifier(percentageSaved) ?? 0) / 100);
}
