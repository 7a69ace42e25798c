namespace VLTShared;

/// <summary>One thing that costs a car time, in seconds per lap. A negative cost is a boost and offsets other costs.</summary>
public class PerformanceImpact
{
    protected RacingVehicle mVehicle = null!;
    protected ERSDesignData mERSDesignData = null!;
    protected CarPerformanceDesignData mCarPerformance = null!;
    protected float mTimeCost;
    protected bool mIsActive = true;
    protected bool mIsExperiencingCriticalIssue;

    /// <summary>The running session, kept here because every update asks it something.</summary>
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
