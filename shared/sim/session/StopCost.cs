using System.Runtime.CompilerServices;
using TraitBonus = VLTShared.RaceTraitShared.TraitBonus;

namespace VLTShared;

/// <summary>
/// What a stop costs: the way through the pits, and the work there. Displays and the radio ask here, the crew works by it.
/// Computer teams plan with more, by <see cref="GameStatsConstants.pitStopAverageTimeLossBase"/>: they are cautious.
/// </summary>
public static class StopCost
{
    private static readonly CarStats UsualCar = new()
    {
        topSpeed = 340 * VehicleConstants.kMilesPerHourToMetersPerSecond, acceleration = 12, braking = 30,
        lowSpeedCorners = 1, mediumSpeedCorners = 1, highSpeedCorners = 1,
    };

    private static readonly ConditionalWeakTable<CircuitScene, StrongBox<(float Limit, float Seconds)>> Lanes = [];

    /// <summary>Seconds that driving through takes longer than staying on the track.</summary>
    /// <param name="fieldSpeed">What the others drive where all are held back, in metres a second; none at race speed.</param>
    public static float OfLane(CircuitScene circuit, float speedLimit, float? fieldSpeed = null)
    {
        var limit = Math.Max(1, speedLimit);
        if (fieldSpeed is > 0 and var speed)
        {
            var lane = circuit.pitlaneEntryPath.data.length + circuit.pitlanePath.data.length + circuit.pitlaneExitPath.data.length;
            return Math.Max(0, lane / limit - PathUtility.GetDistanceBetweenGates(
                circuit.GetTrackPath().data, circuit.pitlaneEntryTrackPathID, circuit.pitlaneExitTrackPathID) / speed);
        }

        // Asked for in every frame, and it changes only with the circuit and its rules.
        ref var known = ref Lanes.GetOrCreateValue(circuit).Value;
        if (known.Limit != limit) known = (limit, Math.Max(0, DriveThrough(circuit, limit)));
        return known.Seconds;
    }

    /// <summary>As cars drive it: they brake late on the way in, and keep to the limit until halfway out.</summary>
    private static float DriveThrough(CircuitScene circuit, float limit)
    {
        var track = circuit.GetTrackPath().data;
        var (entry, exit) = (track.gates[circuit.pitlaneEntryTrackPathID], track.gates[circuit.pitlaneExitTrackPathID]);
        var way = new SimulationLapTimeModel.StraightZoneData();
        way.SetupStraightZoneData(SimulationLapTimeModel.EstimateSpeedIntoGate(entry, track, UsualCar), limit, circuit.pitlaneEntryPath.data.length, UsualCar);
        var seconds = way.GetTotalStraightTime().TotalSeconds;

        var halfExit = circuit.pitlaneExitPath.data.length / 2;
        way.SetupStraightZoneData(limit, halfExit, UsualCar);
        seconds += (circuit.pitlanePath.data.length + halfExit) / limit + way.GetTotalStraightTime().TotalSeconds;
        return (float)(seconds - SimulationLapTimeModel.CalculateTimeBetweenGates(entry, exit, circuit, UsualCar, false).TotalSeconds);
    }

    /// <param name="crewTime">Seconds that the team's crew needs for four tyres.</param>
    public static float OfTyres(float crewTime, SessionRaceTraitsShared? traits) => crewTime * Left(traits, TraitBonus.PIT_TYRE_PCT);

    public static float OfRepair(SessionRaceTraitsShared? traits) =>
        DesignData.instance.carPerformance.setup.pitstopRepairCarTimeCost * Left(traits, TraitBonus.PIT_REPAIR_PCT);

    /// <summary>All of the work, with what went well or badly.</summary>
    public static float OfWork(float work, SessionRaceTraitsShared? traits) =>
        Math.Max((work - (traits?.GetBonusModifier(TraitBonus.PIT_TIME) ?? 0)) * Left(traits, TraitBonus.PIT_PCT), 0.1f);

    /// <summary>What to expect of a crew before it has begun.</summary>
    public static float Expect(float crewTime, bool changesTyres, bool repairs, SessionRaceTraitsShared? traits)
    {
        var setup = DesignData.instance.carPerformance.setup;
        return OfWork((repairs ? OfRepair(traits) : 0) + (changesTyres ? OfTyres(crewTime, traits) : 0)
            + (setup.pitstopVariationMin + setup.pitstopVariationMax) / 2, traits);
    }

    private static float Left(SessionRaceTraitsShared? traits, TraitBonus percentageSaved) =>
        Math.Max(0, 1 - (traits?.GetBonusModifier(percentageSaved) ?? 0) / 100);
}
