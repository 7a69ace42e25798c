using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using PathType = VLTShared.PathController.PathType;

namespace VLTShared;

/// <summary>
/// The positions of all cars of a race. They are stored in columns, so that each car can be
/// compared with all others at once. A set of cars is a number with a bit for each slot.
/// </summary>
internal sealed class CarPositionTable
{
    /// <summary>
    /// The safety car's slot. It comes after the race cars' slots, because
    /// the safety car has the same vehicle ID as the first race car.
    /// </summary>
    internal const int SafetyCarSlot = VehicleManager.maxVehicleCount;

    /// <summary>The number of slots, rounded up to whole vectors.</summary>
    internal const int SlotCount = 24;

    internal readonly Vehicle[] vehicles = new Vehicle[SlotCount];
    internal readonly float[] distances = new float[SlotCount];
    private readonly int[] mGates = new int[SlotCount];
    private readonly int[] mTrackGates = new int[SlotCount];
    private readonly uint[] mOnPath = new uint[(int)PathType.Count];

    /// <summary>
    /// The cars to which no other car keeps a distance, because they have
    /// finished, are out of the race, are giving way or have a critical issue.
    /// </summary>
    internal uint ignored { get; private set; }

    /// <summary>The cars on their way into the pits or out of them, which are still in the way of those on the track.</summary>
    internal uint crossing => mOnPath[(int)PathType.PitlaneEntry] | mOnPath[(int)PathType.PitlaneExit];

    internal static int SlotOf(Vehicle vehicle) => vehicle is RacingVehicle ? vehicle.id : SafetyCarSlot;

    internal void Add(int slot, Vehicle vehicle)
    {
        vehicles[slot] = vehicle;
        TellPath(slot, PathType.Track, PathType.Track);
    }

    internal void Tell(int slot, int gate, int trackGate, float distance)
    {
        mGates[slot] = gate;
        mTrackGates[slot] = trackGate;
        distances[slot] = distance;
    }

    internal void TellPath(int slot, PathType from, PathType to)
    {
        mOnPath[(int)from] &= ~(1u << slot);
        mOnPath[(int)to] |= 1u << slot;
    }

    internal void TellWhetherIgnored(int slot, bool isIgnored) =>
        ignored = isIgnored ? ignored | 1u << slot : ignored & ~(1u << slot);

    internal uint FindOn(PathType path) => mOnPath[(int)path];

    /// <summary>The cars that can get in the way of a car on this path.</summary>
    internal uint FindMeeting(PathType path) => path == PathType.Track ? FindOn(path) | crossing : FindOn(path);

    /// <summary>
    /// The cars, at or between two gates, that can get in the way of a
    /// car on this path. The first gate may lie before the start line.
    /// </summary>
    internal uint FindMeeting(PathType path, int first, int last)
    {
        // For the track, compares track gates, because cars that are
        // entering or leaving the pits count the gates of their own path.
        var gates = path == PathType.Track ? mTrackGates : mGates;
        var isAcrossLine = first > last;
        var low = Vector256.Create(isAcrossLine ? last + 1 : first);
        var high = Vector256.Create(isAcrossLine ? first - 1 : last);
        var between = 0u;
        var vectors = MemoryMarshal.Cast<int, Vector256<int>>(gates);
        for (var i = 0; i < vectors.Length; i++)
            between |= ToSet(Vector256.GreaterThanOrEqual(vectors[i], low) & Vector256.LessThanOrEqual(vectors[i], high), i);
        return FindMeeting(path) & (isAcrossLine ? ~between : between);
    }

    /// <summary>
    /// Converts the result of comparing one vector to a set of cars.
    /// <paramref name="index"/> is the vector's place in its column.
    /// </summary>
    internal static uint ToSet<T>(Vector256<T> comparison, int index) =>
        comparison.ExtractMostSignificantBits() << index * Vector256<float>.Count;
}
