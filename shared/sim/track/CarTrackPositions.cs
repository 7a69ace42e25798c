using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using PathType = VLTShared.PathController.PathType;

namespace VLTShared;

/// <summary>
/// The positions of all cars of a race. Each car has a slot with the same index in all arrays, so that
/// it can be compared with all other cars at once. A bit mask of cars has one bit for each slot.
/// </summary>
internal sealed class CarTrackPositions
{
    /// <summary>
    /// The safety car's slot. It comes after the race cars' slots, because
    /// the safety car has the same vehicle ID as the first race car.
    /// </summary>
    internal const int SafetyCarSlot = VehicleManager.maxVehicleCount;

    /// <summary>
    /// The number of slots: enough for all cars, rounded up to a multiple of 8, because 8 cars are compared at a time.
    /// </summary>
    internal const int CarSlotCount = 24;

    internal readonly Vehicle[] vehicles = new Vehicle[CarSlotCount];
    internal readonly float[] distancesAlongPath = new float[CarSlotCount];
    private readonly int[] mGates = new int[CarSlotCount];
    private readonly int[] mTrackGateIds = new int[CarSlotCount];
    private readonly uint[] mCarsMaskByPath = new uint[(int)PathType.Count];

    /// <summary>
    /// The cars to which no other car keeps a distance, because they have
    /// finished, are out of the race, are giving way or have a critical issue.
    /// </summary>
    internal uint ignoredCarsMask { get; private set; }

    /// <summary>
    /// The cars on their way into the pits or out of them, which are still in the way of those on the track.
    /// </summary>
    internal uint carsEnteringOrLeavingPitsMask =>
        mCarsMaskByPath[(int)PathType.PitlaneEntry] | mCarsMaskByPath[(int)PathType.PitlaneExit];

    internal static int GetSlot(Vehicle vehicle) => vehicle is RacingVehicle ? vehicle.id : SafetyCarSlot;

    internal void Add(int slot, Vehicle vehicle)
    {
        vehicles[slot] = vehicle;
        MoveCarToPath(slot, PathType.Track, PathType.Track);
    }

    internal void SetPosition(int slot, int currentPathGate, int trackGateBesideCar, float distance)
    {
        mGates[slot] = currentPathGate;
        mTrackGateIds[slot] = trackGateBesideCar;
        distancesAlongPath[slot] = distance;
    }

    internal void MoveCarToPath(int slot, PathType from, PathType to)
    {
        mCarsMaskByPath[(int)from] &= ~(1u << slot);
        mCarsMaskByPath[(int)to] |= 1u << slot;
    }

    internal void SetIgnoredByOtherCars(int slot, bool isIgnored) =>
        ignoredCarsMask = isIgnored ? ignoredCarsMask | 1u << slot : ignoredCarsMask & ~(1u << slot);

    internal uint GetCarsOnPathMask(PathType path) => mCarsMaskByPath[(int)path];

    /// <summary>The cars that can get in the way of a car on this path.</summary>
    internal uint FindPossibleObstaclesMask(PathType path) => path == PathType.Track
        ? GetCarsOnPathMask(path) | carsEnteringOrLeavingPitsMask
        : GetCarsOnPathMask(path);

    /// <summary>
    /// The cars between two gates that can get in the way of a car on this path.
    /// The first gate may lie before the start line and the last one after it.
    /// </summary>
    internal uint FindPossibleObstaclesMask(PathType path, int first, int last)
    {
        // Cars in the pit-lane entry or exit can be in the way of a car on the track. The gates there have
        // numbers of their own, so for a car on the track, this uses the track gate beside each other car.
        var gates = path == PathType.Track ? mTrackGateIds : mGates;
        var isAcrossStartLine = first > last;
        var low = Vector256.Create(isAcrossStartLine ? last + 1 : first);
        var high = Vector256.Create(isAcrossStartLine ? first - 1 : last);
        var carsBetweenGatesMask = 0u;
        var gateIdVectors = MemoryMarshal.Cast<int, Vector256<int>>(gates);
        for (var i = 0; i < gateIdVectors.Length; i++)
            carsBetweenGatesMask |=
                ConvertVectorToCarsMask(
                    Vector256.GreaterThanOrEqual(gateIdVectors[i], low)
                    & Vector256.LessThanOrEqual(gateIdVectors[i], high), i);
        return FindPossibleObstaclesMask(path) & (isAcrossStartLine ? ~carsBetweenGatesMask : carsBetweenGatesMask);
    }

    /// <summary>
    /// Converts the result of a vector comparison to a bit mask of cars: those for which the comparison
    /// is true. <paramref name="index"/> is the index of the compared vector in its array.
    /// </summary>
    internal static uint ConvertVectorToCarsMask<T>(Vector256<T> comparison, int index) =>
        comparison.ExtractMostSignificantBits() << index * Vector256<float>.Count;
}
