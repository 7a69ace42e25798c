namespace VLTShared;

/// <summary>Stores which cars passed a gate, and when. All gaps between cars are calculated from this.</summary>
public class GateInfo
{
    public struct GateStandingsData
    {
        public RacingVehicle vehicle;
        public float time;
    }

    /// <summary>The times at which cars passed the gate on one lap, in order.</summary>
    public struct LapData
    {
        public GateStandingsData[] entries;
        public int index;
        public bool[] carsCrossed;
    }

    private readonly float[] mVehicleSessionTime = new float[VehicleManager.maxVehicleCount];
    /// <summary>
    /// The cars that passed in each lap; the first lap is 0. When a car crosses the
    /// finish line, that still belongs to the lap that ends there. Null except in races.
    /// </summary>
    private LapData[]? mLapData;
    private int mHighestLap;

    public GateInfo() => Array.Fill(mVehicleSessionTime, float.MaxValue);

    public int highestLap => mHighestLap;
    public LapData[]? lapData => mLapData;

    public void Reset() => mLapData = null;

    public void OnSessionStart(int vehicleCount, int lapCount)
    {
        mLapData = new LapData[lapCount + 1];
        for (var i = 0; i < mLapData.Length; i++)
            mLapData[i] = new()
            {
                entries = new GateStandingsData[vehicleCount],
                carsCrossed = new bool[VehicleManager.maxVehicleCount],
            };
    }

    public void PostSessionTime(RacingVehicle vehicle) =>
        PostSessionTime(vehicle, vehicle.timer.lap, vehicle.timer.sessionTime);

    public void PostSessionTime(RacingVehicle vehicle, int lap, float sessionTime)
    {
        var timer = vehicle.timer;
        if (!timer.hasCrossedStartLine || timer.hasSeenChequeredFlag) return;

        mVehicleSessionTime[vehicle.id] = sessionTime;
        mHighestLap = Math.Max(mHighestLap, lap);
        if (mLapData == null) return;
        if (lap >= mLapData.Length)
        {
            Debug.LogWarning(
                "Lap count is bigger than the number of registered laps, a vehicle possibly managed to do an extra lap after the race has finished");
            lap = mLapData.Length - 1;
        }

        ref var gateCrossingsInLap = ref mLapData[lap];
        if (gateCrossingsInLap.carsCrossed[vehicle.id]) return;
        gateCrossingsInLap.carsCrossed[vehicle.id] = true;
        var place = gateCrossingsInLap.index++;
        gateCrossingsInLap.entries[place] = new() { vehicle = vehicle, time = sessionTime };

        if (place == 0)
        {
            timer.SetGapToLeader(0);
            timer.SetGapToAhead(0);
            return;
        }
        ref var ahead = ref gateCrossingsInLap.entries[place - 1];
        var gap = sessionTime - ahead.time;
        timer.SetGapToAhead(gap);
        ahead.vehicle.timer.SetGapToBehind(gap);
        timer.SetGapToLeader(sessionTime - GetLeaderTime(gateCrossingsInLap, vehicle.leader));
    }

    /// <summary>
    /// Returns when the leader of the race passed this gate in a lap. Usually, this is the first car that passed the
    /// gate. The car in <paramref name="leader"/> comes from the standings, which can be a second old. It only counts
    /// if it passed more than a second after the first car, because the first car must then have lost the lead.
    /// </summary>
    private static float GetLeaderTime(in LapData gateCrossingsInLap, RacingVehicle? leader)
    {
        const float standingsDelaySeconds = 1;
        var first = gateCrossingsInLap.entries[0].time;
        for (var i = 1; i < gateCrossingsInLap.index; i++)
            if (gateCrossingsInLap.entries[i].vehicle == leader
                && gateCrossingsInLap.entries[i].time - first > standingsDelaySeconds)
                return gateCrossingsInLap.entries[i].time;
        return first;
    }

    public float GetTimeGapBetweenVehicles(Vehicle vehicle1, Vehicle vehicle2) =>
        GetTimeGapBetweenVehicles(GetVehicleSessionTime(vehicle1), vehicle2);

    public float GetTimeGapBetweenVehicles(float otherVehicleGateTime, Vehicle vehicle)
    {
        var vehicleGateTime = GetVehicleSessionTime(vehicle);
        if (otherVehicleGateTime == float.MaxValue || vehicleGateTime == float.MaxValue) return float.MaxValue;
        if (SimMathf.Approximately(otherVehicleGateTime, 0) || SimMathf.Approximately(vehicleGateTime, 0))
            return float.MaxValue;
        return SimMathf.Abs(otherVehicleGateTime - vehicleGateTime);
    }

    /// <summary>
    /// When a car last passed this gate; <see cref="float.MaxValue"/> if it hasn't yet, and for the safety car.
    /// </summary>
    public float GetVehicleSessionTime(Vehicle vehicle) =>
        vehicle is RacingVehicle ? mVehicleSessionTime[vehicle.id] : float.MaxValue;
}
