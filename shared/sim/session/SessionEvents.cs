/*
 * Builds up two running totals of mistake risk for one car, one for spins and one for lock-ups.
 * Each new gate adds the same sum to both, made from weather, tyres, driving style, engine mode,
 * behaviour and nearby rivals. IsReadyTo reports when a total has passed its limit, and
 * EventActivated resets it once the mistake has happened. A breakdown by cause is kept alongside
 * the totals for the log. Start must supply the vehicle before the first gate.
 */
using System.Text;
using Behaviour = VLTShared.AIBehaviourStateManager.Behaviour;

namespace VLTShared;

/// <summary>Calculates at each gate how close a driver is to a spin or a lock-up.</summary>
public class SessionEvents
{
    /// <summary>
    /// The values serve as row numbers in mPointsPerType, so Count must stay last.
    /// </summary>
    public enum EventType { SpinOut, LockUp, Count }

    /// <summary>
    /// The order must match the indexes 0 to 5 that UpdatePoints writes, because LogReport takes
    /// its labels from here.
    /// </summary>
    public enum PointsType { Weather, Tyre, DrivingStyle, EngineMode, AIBehaviourType, ClosestVehiclesPressure, Count }

    private const int kPointsTypeCount = (int)PointsType.Count;
    private const float kMistakeRiskChangeInPits = -0.1f;
    /// <summary>
    /// Both totals receive the same sums, so the lower limit is passed sooner. At a steady 5 points
    /// per gate from zero, a lock-up is ready after 81 gates and a spin after 201, since a total
    /// must exceed its limit.
    /// </summary>
    private const float mSpinOutPointsLimit = 1000f;
    private const float mLockUpPointsLimit = 400f;

    internal float mSpinOutPoints;
    internal float mLockUpPoints;
    internal RacingVehicle mVehicle = null!;
    /// <summary>
    /// Starts at 0, so a car whose first reported gate is gate 0 gains no points there.
    /// </summary>
    internal int mPreviousGate;
    /// <summary>
    /// Holds one row of six causes per event: indexes 0 to 5 for spins and 6 to 11 for lock-ups.
    /// </summary>
    internal readonly float[] mPointsPerType = new float[(int)EventType.Count * kPointsTypeCount];

    public float spinOutPoints => mSpinOutPoints;
    public float lockUpPoints => mLockUpPoints;

    /// <summary>
    /// Light or no rain lowers the risk: a dry track without rain gives -2. With heavy rain, water
    /// at 0.8 and rain at 0.8, the result is 0.8 + 0.4 + 2 = 3.2.
    /// </summary>
    public static float GetPointsForWeatherType(SessionWeatherDetails weather) =>
        weather.GetNormalizedTrackWater() + weather.GetNormalizedRain() * 0.5f
        + (weather.GetRain() is SessionWeatherDetails.RainType.Heavy or SessionWeatherDetails.RainType.Monsooon
            ? 2f
            : -2f);

    public void Start(RacingVehicle vehicle) => mVehicle = vehicle;

    public void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        // Repeated calls for the same gate are ignored, so risk grows with distance covered and
        // not with the number of calls.
        if (gateID == mPreviousGate) return;
        mPreviousGate = gateID;
        UpdatePoints();
    }

    public bool IsReadyTo(EventType eventType) => eventType == EventType.SpinOut
        ? mSpinOutPoints > mSpinOutPointsLimit
        : mLockUpPoints > mLockUpPointsLimit;

    /// <summary>
    /// Resets only the total of the event that happened, and the other keeps building. LogReport
    /// then clears the matching breakdown.
    /// </summary>
    public void EventActivated(EventType eventType)
    {
        if (eventType == EventType.SpinOut)
            mSpinOutPoints = 0f;
        else
            mLockUpPoints = 0f;
        LogReport(eventType);
    }

    public void LogReport(EventType type)
    {
        var reportText = new StringBuilder().Append(type).Append(" {").Append(mVehicle.driver.lastName).Append("} : ");
        for (var i = 0; i < kPointsTypeCount; i++)
        {
            // The reference makes the assignment below clear the array element itself, so the next
            // report starts from zero.
            ref var points = ref mPointsPerType[(int)type * kPointsTypeCount + i];
            reportText.Append((PointsType)i).Append(": ").Append(points).Append(" | ");
            points = 0f;
        }
        Debug.LogFormat("{0}", reportText.ToString());
    }

    private void UpdatePoints()
    {
        // Away from the track, style and engine each count as a small fixed reduction, while
        // weather, tyres and behaviour still count in full.
        var isCarOnTrack = mVehicle.mPathController.currentPathType == PathController.PathType.Track;
        var weather = GetPointsForWeatherType(mVehicle.race.sessionManager.currentSessionWeather);
        var tyre = GetMistakeRiskFromTyres();
        var style = isCarOnTrack
            ? GetMistakeRiskFromDrivingStyle(mVehicle.mPerformance.drivingStyleMode)
            : kMistakeRiskChangeInPits;
        var engine = isCarOnTrack
            ? GetMistakeRiskFromEngineMode(mVehicle.mPerformance.fuel.engineMode)
            : kMistakeRiskChangeInPits;
        var behaviour = GetMistakeRiskFromCarBehaviour(mVehicle.mBehaviourManager.currentBehaviourType);
        var riskFromRivalPressure = GetMistakeRiskFromRivalPressure(isCarOnTrack);

        for (var type = 0; type < (int)EventType.Count; type++)
        {
            var points = mPointsPerType.AsSpan(type * kPointsTypeCount, kPointsTypeCount);
            points[0] += weather;
            points[1] += tyre;
            points[2] += style;
            points[3] += engine;
            points[4] += behaviour;
            points[5] += riskFromRivalPressure;
        }

        var sum = weather + tyre + style + engine + behaviour + riskFromRivalPressure;
        // The floor of zero stops a calm spell from saving up credit against later risk. The
        // breakdown has no such floor, so its causes need not add up to the total.
        mSpinOutPoints = Math.Max(0f, mSpinOutPoints + sum);
        mLockUpPoints = Math.Max(0f, mLockUpPoints + sum);
    }

    private float GetMistakeRiskFromTyres()
    {
        var tyres = mVehicle.mSetup.tyreSet;
        var recommendedTread = mVehicle.mStrategy.pitPlan.GetBestTreadForLaps(mVehicle.race.sessionManager.lap, 3);
        // Worn tyres and too little tread raise the risk. Condition 1 with suitable tread gives 1,
        // while condition 0.4 with a tread two steps below the recommended one gives 2 - 0.4 + 2 =
        // 3.6. More tread than recommended costs nothing.
        return 2f - tyres.GetCondition() + Math.Max(0, (int)recommendedTread - (int)tyres.GetTread());
    }

    private static float GetMistakeRiskFromDrivingStyle(DrivingStyle style) => style switch
    {
        DrivingStyle.Attack => 0.5f,
        DrivingStyle.Neutral => -0.05f,
        DrivingStyle.Conserve => -0.5f,
        _ => 0f,
    };

    private static float GetMistakeRiskFromEngineMode(EngineMode mode) => mode switch
    {
        EngineMode.SuperOvertake => 1f,
        EngineMode.Overtake => 0.5f,
        EngineMode.Low => -1f,
        _ => 0f,
    };

    private static float GetMistakeRiskFromCarBehaviour(Behaviour behaviour) => behaviour switch
    {
        Behaviour.Racing => -0.2f,
        Behaviour.Overtaking => 5f,
        Behaviour.Defending => 4f,
        Behaviour.SafetyFlag => -10f,
        _ => 0f,
    };

    private float GetMistakeRiskFromRivalPressure(bool isCarOnTrack)
    {
        if (!isCarOnTrack) return -0.5f;
        var timer = mVehicle.mTimer;
        // The leader gets the same 0.25 as a car less than 2 behind the one ahead. A close car
        // behind adds another 0.25, and a speed below 50 takes off 1, so a slow car under pressure
        // from both sides ends at -0.5.
        var pressure = timer.gapToLeader <= 0f || timer.gapToAhead < 2f ? 0.25f : 0f;
        if (timer.gapToBehind < 2f) pressure += 0.25f;
        if (mVehicle.speed < 50f) pressure -= 1f;
        return pressure;
    }
}
