/// <summary>The times at which cars have passed a gate. Gates are points along the lap.</summary>
public sealed class GateInfo
{
    public record struct GateStandingsData(RacingVehicle vehicle, float time);

    public sealed class LapData
    {
        /// <summary>
        /// In the order of passing: the first entry is the first car through the gate on that lap.
        /// </summary>
        public readonly List<GateStandingsData> entries = [];
    }

    private List<LapData> mLapData = [];
    private readonly Dictionary<int, float> mVehicleSessionTime = [];
    private int mHighestLap, mVehicleCount;

    public int highestLap => mHighestLap;
    public List<LapData> lapData => mLapData;

    /// <summary>
    /// With no laps left, PostSessionTime ignores all times until OnSessionStart runs again.
    /// </summary>
    public void Reset() => mLapData = [];

    public void OnSessionStart(int inVehicleCount, int inLapCount)
    {
        mVehicleCount = inVehicleCount;
        // One list more than there are laps, so that lap numbers from 0 to inLapCount are valid
        // indexes.
        mLapData = [.. Enumerable.Range(0, inLapCount + 1).Select(_ => new LapData())];
    }

    /// <summary>Does nothing: gaps are reported by the simulation or the match server.</summary>
    public void PostSessionTime(RacingVehicle inVehicle) { }

    public void PostSessionTime(RacingVehicle inVehicle, int inLap, float inSessionTime)
    {
        // Without any laps, the index below would become -1.
        if (inVehicle.vehicleData is not { hasCrossedStartLine: true, hasSeenChequeredFlag: false }
            || mLapData.Count == 0)
            return;
        // Set before inLap is capped, so it can exceed the last index of lapData.
        mHighestLap = Math.Max(mHighestLap, inLap);
        if (inLap >= mLapData.Count)
        {
            Debug.LogWarning(
                "Lap count is bigger than the number of registered laps, a vehicle possibly managed to do an extra lap after the race has finished");
            inLap = mLapData.Count - 1;
        }
        var entries = mLapData[inLap].entries;
        // Once the list is full, the car's gaps stay unchanged too.
        if (entries.Count == mVehicleCount) return;
        entries.Add(new(inVehicle, inSessionTime));

        var timer = inVehicle.timer;
        timer.gapToLeader = inSessionTime - entries[0].time;
        timer.gapToAhead = 0;
        // The car itself is now the last entry, so the one before it is the car ahead, whose
        // gapToBehind is set as well. After times of 80, 81.5 and 82.1, the third car is 2.1
        // behind the leader and 0.6 behind the second.
        if (entries.Count > 1)
            timer.gapToAhead = entries[^2].vehicle.timer.gapToBehind = inSessionTime - entries[^2].time;
    }

    public float GetTimeGapBetweenVehicles(Vehicle inVehicle1, Vehicle inVehicle2) =>
        mVehicleSessionTime.TryGetValue(inVehicle1.id, out var first)
        && mVehicleSessionTime.TryGetValue(inVehicle2.id, out var second)
        && Math.Min(Math.Abs(first), Math.Abs(second)) > 0.00001f
            ? Math.Abs(first - second)
            : float.MaxValue;
}
