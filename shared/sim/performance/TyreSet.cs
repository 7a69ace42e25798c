/*
 * Tracks how much of a tyre set's life is left and what that costs per lap. The condition runs
 * from 1 to 0 as a share of the summed length of three ranges; wear in metres lowers it, and
 * GetTimeCost finds the range that it falls in. Start must run before the temperature, cliff and
 * tread costs are read, and the range lengths must be set before wear is applied. Subclasses
 * supply the compound and tread, which select the design data and the grip curve.
 */
namespace VLTShared;

/// <summary>
/// A set of tyres and its wear. The distance that the tyres last is divided into three parts: the car is fastest in the
/// first part, and slowest in the last one.
/// </summary>
public partial class TyreSet
{
    public const int sTreadCount = 3;

    /// <summary>
    /// Used up in the opposite order of declaration: new tyres start in the high range and end in
    /// the low one.
    /// </summary>
    private readonly TyreSetPerformanceRange mLowPerformanceRange = new();
    private readonly TyreSetPerformanceRange mMediumPerformanceRange = new();
    private readonly TyreSetPerformanceRange mHighPerformanceRange = new();
    /// <summary>
    /// Share of GetMaxDistance that is left, not a distance. SetCondition keeps it between 0 and 1.
    /// </summary>
    private float mCondition;
    private float mPunctureTimer;
    /// <summary>
    /// Compared with the sum of baseSimulationDeltaTime while the tyres are fully worn.
    /// </summary>
    private readonly float mPunctureDuration = 60;
    private bool mIsPunctured;
    private SessionStrategy.TyreOption mTyreOption = SessionStrategy.TyreOption.First;
    /// <summary>
    /// Null until Start has run.
    /// </summary>
    private TyreCompoundDesignData mCompoundDesignData = null!;
    private RacingVehicle mVehicle = null!;

    public TyreSetPerformanceRange lowPerformanceRange => mLowPerformanceRange;
    public TyreSetPerformanceRange mediumPerformanceRange => mMediumPerformanceRange;
    public TyreSetPerformanceRange highPerformanceRange => mHighPerformanceRange;
    public bool isPunctured => mIsPunctured;

    public SessionStrategy.TyreOption tyreOption
    {
        get => mTyreOption;
        set => mTyreOption = value;
    }

    /// <summary>
    /// The new set has neither a vehicle nor design data yet, so the caller has to call Start. A
    /// compound without a case gives null.
    /// </summary>
    public static TyreSet? CreateTyreSet(Compound inCompound) => inCompound switch
    {
        Compound.UltraSoft => new UltraSoftTyreSet(),
        Compound.SuperSoft => new SuperSoftTyreSet(),
        Compound.Soft => new SoftTyreSet(),
        Compound.Medium => new MediumTyreSet(),
        Compound.Hard => new HardTyreSet(),
        Compound.Intermediate => new IntermediateTyreSet(),
        Compound.Wet => new WetTyreSet(),
        Compound.HyperSoft => new HyperSoftTyreSet(),
        Compound.SuperHard => new SuperHardTyreSet(),
        Compound.AllWeather => new AllWeatherTyreSet(),
        _ => null,
    };

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        SetCondition(1);
        SetTyreDesignData();
    }

    /// <summary>
    /// GetCompound is virtual, so each subclass loads the data of its own compound.
    /// </summary>
    private void SetTyreDesignData() => mCompoundDesignData = DesignDataManager.GetCompoundData(GetCompound());

    /// <summary>
    /// SuperSoftTyreSet relies on this default and doesn't override it.
    /// </summary>
    public virtual Compound GetCompound() => Compound.SuperSoft;

    public virtual Tread GetTread() => Tread.Slick;

    public virtual string GetName() => "";

    public virtual string GetShortName() => "";

    /// <summary>
    /// A fixed figure for each compound. The wear calculation ignores it and takes the tyres' life
    /// from the three ranges.
    /// </summary>
    public virtual float GetDurabilityForUI() => 0;

    public void SimulationUpdate()
    {
        // Tyres with any life left can't puncture here. Once they are worn out, the timer has to
        // exceed the duration, not just reach it.
        if (!SimMathf.ApproximatelyZero(mCondition)) return;

        mPunctureTimer += GameTimer.baseSimulationDeltaTime;
        if (mPunctureTimer > mPunctureDuration) mIsPunctured = true;
    }

    /// <summary>
    /// Wear beyond the end of the tyres' life is dropped, so the condition never turns negative.
    /// </summary>
    public void SetCondition(float inCondition) => mCondition = SimMathf.Clamp01(inCondition);

    public float GetCondition() => mCondition;

    /// <summary>
    /// Turns metres into a share of the whole life: 5 km of wear on tyres that last 100 km lowers
    /// the condition by 0.05. The total length is the divisor, so it must not be 0.
    /// </summary>
    public void ApplyTyreWear(float inWearDistance) => SetCondition(mCondition - inWearDistance / GetMaxDistance());

    /// <summary>
    /// Here the wear is already a share of the condition: 0.02 takes the same 2% of a full life
    /// from short-lived and durable tyres.
    /// </summary>
    public void ApplyTyreWearFromLockUp(float inWear) => SetCondition(mCondition - inWear);

    public float GetMaxDistance() =>
        mHighPerformanceRange.maxDistance + mMediumPerformanceRange.maxDistance + mLowPerformanceRange.maxDistance;

    /// <summary>
    /// Metres of wear, not of driving: a car whose wear is lower than its driven distance gets
    /// further than this.
    /// </summary>
    public float GetTyreDistance() => GetMaxDistance() * mCondition;

    public float GetOptimalTyreDistance() => GetMaxDistance() * mCondition;

    /// <summary>
    /// Ignores the current condition, so it gives the range of a new set. Both lengths must be in
    /// the same unit; 100 km on a 5 km lap gives 20 laps.
    /// </summary>
    public static float CalculateLapRangeOfTyre(TyreSet inTyreSet, float inLapLength) =>
        inTyreSet.GetMaxDistance() / inLapLength;

    /// <summary>
    /// The distance that the tyres still last, estimated from the driver's
    /// smoothness and the car's traits, but not from the current driving style.
    /// </summary>
    public float GetTyreDistanceIncludingEstimatedWearRate()
    {
        var tyres = DesignData.instance.tyreData;
        // Uses the same smoothness and trait factors as TyrePerformance.CalculateTyreWear. Change
        // both together, or the estimate drifts away from the real wear.
        var wear = SimMathf.Lerp(tyres.lowRatingDriverSmoothnessTyreWear, tyres.highRatingDriverSmoothnessTyreWear,
            mVehicle.driver.stats.smoothness);
        if (mVehicle.raceTraits is { } traits)
            wear *= 1 - traits.GetBonusModifier(RaceTraitShared.TraitBonus.TYRE_WEAR) / 100;
        // Turns the wear rate into extra range: a rate of 1 leaves the distance as it is, and 0.8
        // stretches it by a factor of 1.2.
        return GetMaxDistance() * mCondition * (2 - wear);
    }

    public float GetTimeCost() => GetTimeCost(mCondition);

    private float GetTimeCost(float inCondition)
    {
        // With ranges of 40, 30 and 30 km, condition 0.7 means 30 km used and the high range's
        // cost. At 0.6 exactly 40 km are used, which already counts as medium, and 0.25 means 75
        // km and the low range.
        var usedDistance = GetMaxDistance() * (1 - inCondition);
        if (usedDistance < mHighPerformanceRange.maxDistance) return mHighPerformanceRange.timeCost;
        if (usedDistance < mHighPerformanceRange.maxDistance + mMediumPerformanceRange.maxDistance)
            return mMediumPerformanceRange.timeCost;
        return mLowPerformanceRange.timeCost;
    }

    public bool IsInLowPerformanceRange() =>
        GetMaxDistance() * (1 - mCondition) > mHighPerformanceRange.maxDistance + mMediumPerformanceRange.maxDistance;

    public float GetTemperatureTimeCost()
    {
        var temperature = mVehicle.race.sessionManager.currentSessionWeather.temperature;
        // Too cold costs as much as too hot. With an optimum of 30, a temperature of 18, a maximum
        // change of 10 and 0.05 s per degree, the difference of 12 is cut to 10 and costs 0.5 s.
        var distance = Math.Abs(mCompoundDesignData.optimalTemperature - temperature);
        return SimMathf.Clamp(distance, 0, mCompoundDesignData.maxTemperatureChange)
            * mCompoundDesignData.timeCostPerDegree;
    }

    public float GetCliffConditionTimeCost() => mCompoundDesignData.cliffConditionTimeCost;

    public float GetWrongTreadForWaterLevelTimeCost() => mCompoundDesignData.wrongTreadForWaterLevelTimeCost;

    public float GetCliffCondition() => 0;

    /// <summary>
    /// Estimates how many seconds per lap the tyres will cost because of their wear when the car
    /// has driven this many more metres on them. The distance is rounded up to whole laps.
    /// </summary>
    public float GetEstimatedTimeCostForDistance(float inDistance)
    {
        var lapLength = GameUtility.MilesToMeters(
            RaceManager.instance.sessionManager.eventDetails.circuit.trackLengthMiles);
        // Counts each driven metre as a full metre of wear, without driver, driving style or
        // traits.
        var wearPerLap = lapLength / GetMaxDistance();
        // A local copy, so that the estimate doesn't wear the real tyres.
        var condition = mCondition;
        var cost = 0f;
        // 12 km on a 5 km lap are 2.4 laps, so three are simulated. A distance of 0 runs no lap
        // and returns 0, not the current cost.
        for (var laps = SimMathf.CeilToInt(inDistance / lapLength); laps > 0; laps--)
        {
            condition = SimMathf.Clamp01(condition - wearPerLap);
            // Replaced on each lap, not summed: the result is the cost of the last lap.
            cost = GetTimeCost(condition);
            if (SimMathf.ApproximatelyZero(condition)) cost += GetCliffConditionTimeCost();
        }
        return cost;
    }
}

/// <summary>A range of a tyre's life with a constant time cost.</summary>
public class TyreSetPerformanceRange
{
    private float mTimeCost;
    private float mMaxDistance;

    public float maxDistance => mMaxDistance;
    public float timeCost => mTimeCost;

    /// <summary>
    /// Stores metres, so it needs the session's circuit to be known. It sets the same field as
    /// SetMaxDistance, and the later call wins.
    /// </summary>
    public void SetMaxLaps(float inMaxLaps) => mMaxDistance = inMaxLaps * GameUtility.MilesToMeters(
        RaceManager.instance.sessionManager.eventDetails.circuit.trackLengthMiles);

    /// <summary>Sets how far a car drives in this part of the tyres' life, in metres.</summary>
    public void SetMaxDistance(float inLengthInMetres) => mMaxDistance = inLengthInMetres;

    public void SetTimeCost(float inSecondsLostPerLap) => mTimeCost = inSecondsLostPerLap;
}

/// <summary>
/// A further compound needs its own subclass like this one and a case in CreateTyreSet.
/// </summary>
public class UltraSoftTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.UltraSoft;
    public override string GetShortName() => "U";
    public override float GetDurabilityForUI() => 0.16f;
}

public class SuperSoftTyreSet : TyreSet
{
    public override float GetDurabilityForUI() => 0.36f;
}

public class SoftTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.Soft;
    public override string GetShortName() => "S";
    public override float GetDurabilityForUI() => 0.48f;
}

public class MediumTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.Medium;
    public override string GetShortName() => "M";
    public override float GetDurabilityForUI() => 0.6f;
}

public class HardTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.Hard;
    public override string GetShortName() => "H";
    public override float GetDurabilityForUI() => 0.8f;
}

public class IntermediateTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.Intermediate;
    /// <summary>
    /// Selects the light tread's water range in TyrePerformance and makes the TREADED_TYRE_PERF
    /// bonus count.
    /// </summary>
    public override Tread GetTread() => Tread.LightTread;
    public override string GetShortName() => "I";
    public override float GetDurabilityForUI() => 0.8f;
}

public class WetTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.Wet;
    /// <summary>
    /// Selects the heavy tread's water range, with the same bonus for treaded tyres.
    /// </summary>
    public override Tread GetTread() => Tread.HeavyTread;
    public override string GetShortName() => "W";
    public override float GetDurabilityForUI() => 0.8f;
}

public class HyperSoftTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.HyperSoft;
    public override float GetDurabilityForUI() => 0.6f;
}

public class SuperHardTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.SuperHard;
    public override float GetDurabilityForUI() => 0.6f;
}

public class AllWeatherTyreSet : TyreSet
{
    public override Compound GetCompound() => Compound.AllWeather;
    public override string GetShortName() => "M";
    public override float GetDurabilityForUI() => 1;
}
