namespace VLTShared;

/// <summary>
/// A car's current performance: its own stats, reduced by everything that costs it
/// time. While the car races, this is only recalculated when it passes a track gate.
/// </summary>
public class SessionPerformance
{
    public enum Impacts
    {
        DriverForm = 0, DriverPerformance = 1, DrivingStyle = 2, Fuel = 3, Tyres = 4, CarCondition = 5,
        WaterOnTrack = 6, RaceTraitsPerformance = 7, ERSPerformance = 8, AttackModePerformance = 9,
        TeamPerformance = 10, FanBoostPerformance = 11, TeamModeBoostPerformance = 12, Count = 13,
    }

    public enum PerformanceState { Racing = 0, RaceStart = 1, Neutral = 2 }

    public enum RaceStartType { Average = 0, Great = 1, Poor = 2 }

    private readonly DriverSessionForm mDriverForm = new();
    private readonly DriverPerformance mDriverPerformance = new();
    private readonly DrivingStylePerformance mDrivingStyle = new();
    private readonly Fuel mFuel = new();
    private readonly WaterOnTrackPerformance mWaterOnTrackPerformance = new();
    private readonly TyrePerformance mTyrePerformance = new();
    private readonly CarCondition mCarCondition = new();
    private readonly TeamPerformance mTeamPerformance = new();
    private readonly RaceTraitPerformance mRaceTraitPerformance = new();
    private readonly ERSPerformance mERSPerformance = new();
    private readonly AttackModePerformance mAttackModePerformance = new();
    private readonly FanBoostPerformance mFanBoostPerformance = new();
    private readonly TeamModeBoostPerformance mTeamModeBoostPerformance = new();

    /// <summary>
    /// Everything that costs the car time, indexed by <see cref="Impacts"/>. All null for the safety car.
    /// </summary>
    private readonly PerformanceImpact?[] mPerformanceImpacts = new PerformanceImpact?[(int)Impacts.Count];

    private Vehicle mVehicle = null!;
    private RacingVehicle? mRacingVehicle;
    private SafetyVehicle? mSafetyVehicle;
    private SimContext mContext = null!;
    private SessionManager mSession = null!;

    private readonly CarStats mCarStats = new();
    private readonly CarStats mRacingPerformance = new();
    private readonly CarStats mRaceStartPerformance = new();
    private readonly CarStats mNeutralPerformance = new();
    private readonly CarStats mCurrentPerformance = new();

    private PerformanceState mPerformanceState;
    private RaceStartType mRaceStartType;
    private float mEstimatedBestLapTime;
    private float mCarStatsMultiplier = 1;
    private float mTimeSinceLastUpdate;
    private bool mIsExperiencingCriticalIssue;
    private bool mRefreshCarStats;
    private bool mIsCurrentPerformanceUpToDate;

    public DrivingStyle drivingStyleMode => mDrivingStyle.mode;
    public DrivingStylePerformance drivingStyle => mDrivingStyle;
    public Fuel fuel => mFuel;
    public DriverSessionForm driverForm => mDriverForm;
    public CarStats currentPerformance => mCurrentPerformance;
    public RaceStartType raceStartType => mRaceStartType;
    public SafetyVehicle? safetyVehicle => mSafetyVehicle;
    public TyrePerformance tyrePerformance => mTyrePerformance;
    public CarCondition carCondition => mCarCondition;
    public RaceTraitPerformance raceTraitPerformance => mRaceTraitPerformance;
    public CarStats carStats => mCarStats;
    public float estimatedBestLapTime => mEstimatedBestLapTime;

    /// <summary>
    /// Returns one of the things that cost the car time, such as fuel
    /// or worn tyres. For logs and tests. Null for the safety car.
    /// </summary>
    public PerformanceImpact? GetPerformanceImpact(Impacts inImpactType) => mPerformanceImpacts[(int)inImpactType];

    public void Start(Vehicle inVehicle)
    {
        SetVehicle(inVehicle);
        mContext = SimContext.Current;
        mSession = RaceManager.instance.sessionManager;
        SetPerformanceState(PerformanceState.Racing);
        if (mRacingVehicle == null) return;

        CalculateCarStats();

        var data = DesignData.instance;
        var car = data.carPerformance;
        RegisterPerformanceImpact(Impacts.DriverForm, mDriverForm, car.driverForm.isActive);
        RegisterPerformanceImpact(Impacts.DriverPerformance, mDriverPerformance, car.driverPerformance.isActive);
        RegisterPerformanceImpact(Impacts.DrivingStyle, mDrivingStyle, car.drivingStyle.isActive);
        RegisterPerformanceImpact(Impacts.Fuel, mFuel, car.fuel.isActive);
        RegisterPerformanceImpact(Impacts.WaterOnTrack, mWaterOnTrackPerformance, car.trackWater.isActive);
        RegisterPerformanceImpact(Impacts.Tyres, mTyrePerformance, data.tyreData.isActive);
        RegisterPerformanceImpact(Impacts.CarCondition, mCarCondition, car.carCondition.isActive);
        RegisterPerformanceImpact(Impacts.RaceTraitsPerformance, mRaceTraitPerformance, true);
        RegisterPerformanceImpact(Impacts.ERSPerformance, mERSPerformance, true);
        RegisterPerformanceImpact(Impacts.AttackModePerformance, mAttackModePerformance, true);
        RegisterPerformanceImpact(Impacts.TeamPerformance, mTeamPerformance, true);
        RegisterPerformanceImpact(Impacts.FanBoostPerformance, mFanBoostPerformance, true);
        RegisterPerformanceImpact(Impacts.TeamModeBoostPerformance, mTeamModeBoostPerformance, true);
    }

    private void RegisterPerformanceImpact(Impacts inImpactType, PerformanceImpact inPerformanceImpact, bool inIsActive)
    {
        mPerformanceImpacts[(int)inImpactType] = inPerformanceImpact;
        inPerformanceImpact.Start(mRacingVehicle!);
        inPerformanceImpact.SetActive(inIsActive);
    }

    public void OnLoad(Vehicle inVehicle)
    {
        SetVehicle(inVehicle);
        mRefreshCarStats = true;
    }

    private void SetVehicle(Vehicle inVehicle)
    {
        mVehicle = inVehicle;
        mRacingVehicle = inVehicle as RacingVehicle;
        mSafetyVehicle = inVehicle as SafetyVehicle;
    }

    public void PrepareForSession()
    {
        if (mRacingVehicle != null)
        {
            foreach (var impact in mPerformanceImpacts)
                if (impact is { isActive: true })
                    impact.PrepareForSession();
            UpdateRacingPerformance();
        }
        mNeutralPerformance.Copy(mSession.raceDirector.performanceDirector.averageCarStats);
    }

    public void OnSessionStart()
    {
        foreach (var impact in mPerformanceImpacts)
            if (impact is { isActive: true })
                impact.OnSessionStart();
    }

    public void SimulationUpdate()
    {
        if (mRacingVehicle != null)
        {
            mCarCondition.SimulationUpdate();
            if (mRefreshCarStats)
            {
                mRefreshCarStats = false;
                CalculateCarStats();
            }
        }
        mTimeSinceLastUpdate += GameTimer.baseSimulationDeltaTime;
        UpdateCurrentPerformance();
    }

    public void OnEnterGate() => UpdateRacingPerformance();

    public void OnNewLap() { }

    public void SetPerformanceState(PerformanceState inState)
    {
        mPerformanceState = inState;
        mIsCurrentPerformanceUpToDate = false;
        UpdateCurrentPerformance();
        mVehicle.speedManager.GetController<TrackLayoutSpeedController>()?.CalculateNextCornerTargetSpeed();
    }

    public void SetRaceStartType(RaceStartType inType, float inStartStatValue01)
    {
        mRaceStartType = inType;
        // Average, great and poor starts only differ in the driver's reaction
        // time. The acceleration after that doesn't depend on the type of start.
        var scale = inType is RaceStartType.Average or RaceStartType.Great or RaceStartType.Poor
            ? SimMathf.Clamp01(0.75f + SimMathf.Lerp(0, 0.2f, inStartStatValue01))
            : 0;
        mRaceStartPerformance.Copy(mNeutralPerformance);
        mRaceStartPerformance.Scale(scale);
        // Updates the time costs now, so that fuel and tyres slow the car
        // on the first lap too. Otherwise it would be the fastest lap.
        UpdateRacingPerformance();
        mRaceStartPerformance.ScaleSessionPerformance(mCarStatsMultiplier,
            DesignData.instance.carStatsData.statScalingForTimeCosts);
    }

    public float GetTopSpeed() => mCurrentPerformance.topSpeed;

    public float GetAcceleration() => mCurrentPerformance.acceleration;

    public float GetBraking() => mCurrentPerformance.braking;

    public float GetBraking01() => SimMathf.InverseLerp(
        mContext.WorstPossibleCarStats.braking, mContext.BestPossibleCarStats.braking, mCurrentPerformance.braking);

    public bool IsExperiencingCriticalIssue() => mIsExperiencingCriticalIssue;

    public CarStats GetRacingPerformance()
    {
        UpdateRacingPerformance();
        return mRacingPerformance;
    }

    /// <summary>Updates everything that costs the car time, and returns the sum in seconds per lap.</summary>
    public float CalculateCurrentPerformanceImpactCost()
    {
        var total = 0f;
        foreach (var impact in mPerformanceImpacts)
        {
            if (impact is not { isActive: true }) continue;
            impact.SimulationUpdate(mTimeSinceLastUpdate);
            total += impact.timeCost;
            if (impact.isExperiencingCriticalIssue) mIsExperiencingCriticalIssue = true;
        }
        return total;
    }

    private void UpdateRacingPerformance()
    {
        if (mRacingVehicle == null || mRacingVehicle.timer.hasSeenChequeredFlag) return;

        mIsExperiencingCriticalIssue = false;
        var total = CalculateCurrentPerformanceImpactCost();
        mRacingPerformance.Copy(mCarStats);
        mCarStatsMultiplier = GetSlowdownFactor(total);
        mRacingPerformance.ScaleSessionPerformance(mCarStatsMultiplier,
            DesignData.instance.carStatsData.statScalingForTimeCosts);
        mTimeSinceLastUpdate = 0;
        mIsCurrentPerformanceUpToDate = false;
    }

    /// <summary>
    /// Calculates by which factor the car's stats have to be reduced so that it loses the given
    /// number of seconds per lap. The factor is never above 1, even for a negative time cost.
    /// </summary>
    private float GetSlowdownFactor(float inSecondsLostPerLap)
    {
        var lap = mEstimatedBestLapTime;
        var slowdownShare = Math.Min(1 - SimMathf.Clamp01(lap / (inSecondsLostPerLap + lap)), 0.7f);
        var factor = mSession.raceDirector.performanceDirector.FetchPerformanceImpactForTimeImpact(inSecondsLostPerLap);
        return Math.Max(factor == 0 ? 1 : SimMathf.Clamp01((1 - slowdownShare) / factor), 1e-10f);
    }

    private void UpdateCurrentPerformance()
    {
        if (mRacingVehicle is { timer.hasSeenChequeredFlag: true }) return;

        switch (mPerformanceState)
        {
            case PerformanceState.Racing:
                if (mIsCurrentPerformanceUpToDate) return;
                mIsCurrentPerformanceUpToDate = true;
                mCurrentPerformance.Copy(mRacingPerformance);
                break;
            case PerformanceState.Neutral:
                mCurrentPerformance.Copy(mNeutralPerformance);
                break;
            case PerformanceState.RaceStart:
                mCurrentPerformance.Copy(mRaceStartPerformance);
                if (mRacingVehicle is { timer.hasCrossedStartLine: true })
                    mCurrentPerformance.Lerp(mRacingPerformance,
                        mVehicle.pathController.GetDistanceAlongPath01(PathController.PathType.Track));
                break;
        }
    }

    /// <summary>
    /// Calculates the car's stats from its performance rating. They lie between those of the best and the worst
    /// possible car. The field spread is how many seconds per lap the worst car is slower than the best one.
    /// </summary>
    public void CalculateCarStats()
    {
        var team = mRacingVehicle!.driver.GetTeam();
        var data = DesignData.instance;
        var best = mContext.BestPossibleCarStats;
        var worstStats = mContext.WorstPossibleCarStats;
        var delta = mContext.BestMinusWorstCarStats;

        best.topSpeed = GameUtility.MilesPerHourToMetersPerSecond(data.carStatsData.topSpeedMph);
        best.acceleration = data.carStatsData.acceleration;
        best.braking = data.carStatsData.braking;
        best.lowSpeedCorners = best.mediumSpeedCorners = best.highSpeedCorners = 1;

        var lap = EstimateLapTime(best);
        var lapTimeSpreadSeconds = GetConfiguredLapTimeSpread(team);
        worstStats.Copy(best);
        worstStats.Scale(SimMathf.Clamp01(lap / (lapTimeSpreadSeconds + lap)));
        worstStats.lowSpeedCorners = worstStats.mediumSpeedCorners = worstStats.highSpeedCorners = 0;

        delta.Copy(best);
        delta.Subtract(worstStats);
        // On some circuits, engineTimeCostBonus reduces the difference in top speed between the best and the worst
        // car. If it is greater than lapTimeSpreadSeconds, which can happen in races with friends, the difference
        // is 0. Without this limit, it would be negative, and the best car would have the lowest top speed.
        delta.topSpeed *= Math.Max(0,
            1 - data.trackLayoutDesignData.TrackData.engineTimeCostBonus / lapTimeSpreadSeconds);

        if (data.carStatsData.isActive)
            SetCarStats(mCarStats, mRacingVehicle);
        else
            mCarStats.Copy(best);

        mEstimatedBestLapTime = EstimateLapTime(mCarStats);

        var raceDirector = mSession.raceDirector;
        raceDirector.RegisterCarPerformanceStats(mCarStats);
        raceDirector.performanceDirector.RegisterPerformanceStat(team.car1Stats.PERF);
        raceDirector.performanceDirector.RegisterPerformanceStat(team.car2Stats.PERF);
    }

    private float EstimateLapTime(CarStats inStats) =>
        (float)SimulationLapTimeModel.EstimateLapTime(inStats, mSession.circuit).TotalSeconds;

    private static float GetConfiguredLapTimeSpread(Team inTeam)
    {
        var game = RaceManager.instance.gameData;
        if (!game.IsPlayWithFriendsRace()) return Math.Max(inTeam.fieldSpreadInSeconds, 1);
        return Math.Max(0.1f, game.IsPWFPerformanceSliderEnabled()
            ? game.GetPWFLerpPerformanceValue()
            : game.GetPWFAbsolutePerformanceValue());
    }

    public static void SetCarStats(CarStats inStats, RacingVehicle inVehicle)
    {
        var team = inVehicle.driver.GetTeam();
        SetStatsFromPerformance(inStats, (inVehicle.carID == 0 ? team.car1Stats : team.car2Stats).PERF01);
    }

    /// <summary>
    /// Calculates the car's stats for a race with friends. They depend on how the car's performance rating compares
    /// with the highest one in the race. The room's host can limit how many seconds per lap the cars differ.
    /// </summary>
    public void FlattenCarStatsForPlayWithFriendsMode()
    {
        var performanceDirector = mSession.raceDirector.performanceDirector;
        var team = mRacingVehicle!.driver.GetTeam();
        var rating = (mRacingVehicle.carID == 0 ? team.car1Stats : team.car2Stats).PERF;
        var range = performanceDirector.highestPerformanceStat - performanceDirector.lowestPerformanceStat;
        // If no car has a rating, all cars are equal.
        SetStatsFromPerformance(mCarStats,
            range == 0 ? 1 : (rating - performanceDirector.lowestPerformanceStat) / range);
        // If the room's host has limited the gaps between the cars, all cars take corners equally
        // well. Otherwise weak cars would lose seconds in corners, however small the gaps should be.
        if (RaceManager.instance.gameData.IsPWFPerformanceSliderEnabled())
            mCarStats.lowSpeedCorners = mCarStats.mediumSpeedCorners = mCarStats.highSpeedCorners = 1;
        mEstimatedBestLapTime = EstimateLapTime(mCarStats);
    }

    private static void SetStatsFromPerformance(CarStats inStats, float inNormalizedPerformance)
    {
        var context = SimContext.Current;
        var worstStats = context.WorstPossibleCarStats;
        var delta = context.BestMinusWorstCarStats;
        inStats.topSpeed = worstStats.topSpeed + inNormalizedPerformance * delta.topSpeed;
        inStats.acceleration = worstStats.acceleration + inNormalizedPerformance * delta.acceleration;
        inStats.braking = worstStats.braking + inNormalizedPerformance * delta.braking;
        inStats.lowSpeedCorners = inStats.mediumSpeedCorners = inStats.highSpeedCorners = inNormalizedPerformance;
    }

    /// <summary>The speed in metres per second at which a car with these stats takes the corner.</summary>
    public static float GetSpeedForCorner(CarStats inPerformanceStats, PathData.Corner inCorner)
    {
        var stats = inPerformanceStats;
        return inCorner.type switch
        {
            PathData.Corner.Type.HighSpeed => SimMathf.Lerp(0.68f, 0.76f, stats.highSpeedCorners * inCorner.speed)
                * stats.topSpeed * 0.9f,
            PathData.Corner.Type.MediumSpeed => SimMathf.Lerp(0.44f, 0.60f, stats.mediumSpeedCorners * inCorner.speed)
                * 0.9f * GetCorneringTopSpeed(stats),
            PathData.Corner.Type.LowSpeed => SimMathf.Lerp(0.24f, 0.40f, stats.lowSpeedCorners * inCorner.speed) * 0.9f
                * GetCorneringTopSpeed(stats),
            _ => 0,
        };
    }

    // In slow and medium corners, a car's speed depends only partly on its own top speed:
    // half comes from the best possible car, so that a weak engine costs less time there.
    private static float GetCorneringTopSpeed(CarStats inStats) =>
        0.5f * GameUtility.MilesPerHourToMetersPerSecond(DesignData.instance.carStatsData.topSpeedMph)
        + 0.5f * inStats.topSpeed;
}
