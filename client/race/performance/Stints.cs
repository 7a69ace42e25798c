/// <summary>A run on one set of tyres with one car setup: its laps, times and settings.</summary>
public sealed class SetupStintData
{
    private TyreSet.Compound mTyreCompound = TyreSet.Compound.Soft;
    private float mTyreCondition;
    private GearSettings mGearSettings = GearSettings.Neutral;
    private AeroSettings mAeroSettings = AeroSettings.Neutral;
    private int mLapCount;
    /// <summary>
    /// The total is kept beside the average so that each new average comes from the full sum, not
    /// from an average that has already been rounded.
    /// </summary>
    private float mTotalTime, mAverageLapTime;

    /// <summary>
    /// Count comes last so that its value equals the number of real settings, here 3. Add new
    /// settings before it, and don't use it as a setting.
    /// </summary>
    public enum GearSettings { Acceleration, Neutral, TopSpeed, Count }

    public enum AeroSettings { MaxStraights, IncreasedStraights, Neutral, IncreasedCornering, MaxCornering, Count }

    public TyreSet.Compound tyreCompound => mTyreCompound;
    public float tyreCondition => mTyreCondition;
    public GearSettings gearSettings => mGearSettings;
    public AeroSettings aeroSettings => mAeroSettings;
    public int lapCount => mLapCount;
    public float averageLapTime => mAverageLapTime;

    public void StartStint(RacingVehicle inVehicle) { }

    public void SetupStintFromSimulation(TyreSet.Compound inCompound, float inLapTime, GearSettings inGears,
        AeroSettings inAero)
    {
        mTyreCompound = inCompound;
        mGearSettings = inGears;
        mAeroSettings = inAero;
        // No condition is passed in for this first lap, so a random one stands in until
        // PostLapInfo overwrites it with a given value.
        mTyreCondition = RandomUtility.GetRandom(0.5f, 0.8f);
        mTotalTime = inLapTime;
        mAverageLapTime = inLapTime;
        // The lap time passed in counts as the stint's first lap. Whatever the object held before
        // is overwritten, so it can be used again for another stint.
        mLapCount = 1;
    }

    /// <summary>
    /// Adds one finished lap and works out the average anew. After a first lap of 90 s, a lap of 92
    /// s gives a total of 182 s over 2 laps, so an average of 91 s. The count goes up before the
    /// division, which therefore never divides by zero.
    /// </summary>
    public void PostLapInfo(float inLapTime, float inTyreCondition)
    {
        mTyreCondition = inTyreCondition;
        mTotalTime += inLapTime;
        mLapCount++;
        mAverageLapTime = mTotalTime / mLapCount;
    }
}

/// <summary>A drive through the pit lane that the stewards have ordered.</summary>
public class PenaltyDriveThru
{
    public enum PenaltyState { PenaltyGiven, PenaltyCleared }

    public enum PenaltyCause { Collision, Count }

    /// <summary>
    /// A new penalty counts as cleared until SetState gives it.
    /// </summary>
    private PenaltyState mState = PenaltyState.PenaltyCleared;

    public PenaltyState state => mState;
    public void SetState(PenaltyState inState) => mState = inState;
    public virtual void Apply(RacingVehicle inVehicle) { }
    public virtual string GetDescription() => "";
}

public static class SessionPenalty
{
    public enum State { None, UnderInvestigation, Cleared, Underway }
}

/// <summary>The stints of a race: the laps that a car drives on one set of tyres.</summary>
public static class SessionStints
{
    public sealed class SessionStintData
    {
        public TyreSet.Compound tyreCompound = TyreSet.Compound.Soft;
        public int lapCount, startingLap;
        public bool changedTyres;
    }
}
