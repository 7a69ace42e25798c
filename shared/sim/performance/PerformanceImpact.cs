namespace VLTShared;

/// <summary>
/// Something that costs a car time, such as fuel or worn tyres, in seconds per lap. A negative cost is a gain.
/// </summary>
public class PerformanceImpact
{
    protected RacingVehicle mVehicle = null!;
    protected ERSDesignData mERSDesignData = null!;
    protected CarPerformanceDesignData mCarPerformance = null!;
    protected float mTimeCost;
    protected bool mIsActive = true;
    protected bool mIsExperiencingCriticalIssue;

    /// <summary>The current session, cached because every update reads it.</summary>
    protected SessionManager mSession = null!;

    public bool isActive => mIsActive;
    public float timeCost => mTimeCost;
    public bool isExperiencingCriticalIssue => mIsExperiencingCriticalIssue;

    public virtual void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mSession = RaceManager.instance.sessionManager;
        mERSDesignData = DesignData.instance.ERSDesignData;
        mCarPerformance = DesignData.instance.carPerformance;
    }

    public virtual void RefreshDriverStatsContribution() { }

    public virtual void PrepareForSession() { }

    public virtual void OnSessionStart() { }

    public virtual void SimulationUpdate(float inDeltaTime) => mIsExperiencingCriticalIssue = false;

    public virtual void ClearTimeCost() => mTimeCost = 0;

    public void IncreaseTimeCost(float inTimeCost) => mTimeCost += inTimeCost;

    public void SetActive(bool inIsActive) => mIsActive = inIsActive;

    public void SetIsExperiencingCriticalIssue(bool inValue) => mIsExperiencingCriticalIssue = inValue;
}
