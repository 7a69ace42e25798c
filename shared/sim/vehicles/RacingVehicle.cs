/*
 * Joins the components of one race car and passes events on to them. The constructor sets up the
 * driving simulation, then starts the session components with this car. SimulationUpdate advances
 * timer, path, path state, strategy and setup in a fixed order and moves the car last, while
 * Update recalculates the laps behind the leader. Gate, straight, corner and flag events go to the
 * base class first and then to the components concerned. The standings position is kept with two
 * older values, one for positionImproved and one for commentary, which SetStandingsPosition
 * maintains.
 */
namespace VLTShared;

/// <summary>A team's race car, with all its components for a session.</summary>
public sealed class RacingVehicle : Vehicle
{
    private const float kOvertakingBrakeFactor = 1.25f;
    private const float kPreviousPlaceUpdateIntervalSeconds = 60f;
    private const float kCommentaryCooldownSeconds = 5f;

    public Driver driver;
    public RacingVehicle? leader;
    public RacingVehicle? ahead;
    public RacingVehicle? behind;
    public RaceEventResults.ResultData? resultData;
    public int carID;
    public Car car;

    internal readonly SessionTimer mTimer = new();
    internal readonly SessionStats mStats = new();
    internal readonly SessionStrategy mStrategy = new();
    internal readonly SessionStints mStints = new();
    internal readonly SessionEvents mSessionEvents = new();
    internal readonly SessionSetup mSetup = new();
    internal readonly ERSController mERSController = new();
    internal readonly AttackModeController mAttackModeController = new();
    internal readonly FanBoostController mFanBoostController = new();
    internal readonly TeamModeBoostController mTeamModeBoostController = new();
    internal readonly SessionRaceTraits mSessionRaceTraits = new();
    internal IVehicleAnalytics? mAnalytics;

    internal int mStandingsPosition;
    internal int mPreviousStandingsPosition;
    internal int mPreviousStandingsPositionForCommentary;
    internal float mTimeUntilNextPreviousPositionUpdate;
    internal int mLapsBehindLeader;
    /// <summary>
    /// The laps of the leader and of this car, in that order, at the last calculation of
    /// mLapsBehindLeader in a race.
    /// </summary>
    internal readonly int[] mCacheValidationData = new int[2];
    internal float mCommentaryCooldown;
    internal bool mWaitingForCooldown;
    internal bool mIsInvisibleBot;
    internal float mSpeedTrapSpeed;
    internal RaceEventResults.ResultData? mSessionData = new();
    internal readonly Player mPlayer;

    public RacingVehicle(int id, int carID, Driver driver, Car car)
    {
        this.carID = carID;
        this.id = id;
        this.driver = driver;
        this.car = car;
        name = driver.shortName;
        enabled = true;
        // The driver must belong to a team here. The player and the bot flag are set before the
        // components start, because these receive a reference to the car while it is still being
        // built.
        var team = driver.GetTeam()!;
        mPlayer = team.player;
        mIsInvisibleBot = team.isBot && race.gameData.GetPWFFriendsOnlyFlag();

        InitialiseDrivingSimulation();
        mSessionEvents.Start(this);
        mStrategy.Start(this);
        mSetup.Start(this);
        mSessionRaceTraits.Start(this);
        mERSController.Start(this);
        mAttackModeController.Start(this);
        mFanBoostController.Start(this);
        mTeamModeBoostController.Start(this);
        mTimer.Start(this);
        mStats.Start(this);
        mStints.Start(this);
    }

    public SessionTimer timer => mTimer;
    public SessionStats stats => mStats;
    public SessionStrategy strategy => mStrategy;
    public SessionStints stints => mStints;
    public SessionSetup setup => mSetup;
    public IVehicleAnalytics? analytics => mAnalytics;
    public int previousPositionForCommentary => mPreviousStandingsPositionForCommentary;
    public int standingsPosition => mStandingsPosition;
    public int previousStandingsPosition => mPreviousStandingsPosition;
    public int sessionSetupCount => 0;
    public bool isFavourite => false;
    public SessionEvents sessionEvents => mSessionEvents;
    public float speedTrapSpeed => mSpeedTrapSpeed;
    public RaceEventResults.ResultData sessionData { get => mSessionData ??= new(); set => mSessionData = value; }
    public int standingsDelta => mPreviousStandingsPositionForCommentary - mStandingsPosition;
    public bool positionImproved => mStandingsPosition < mPreviousStandingsPosition;
    public ERSController ERSController => mERSController;
    public AttackModeController attackModeController => mAttackModeController;
    public FanBoostController fanBoostController => mFanBoostController;
    public TeamModeBoostController teamModeBoostController => mTeamModeBoostController;
    public SessionRaceTraits raceTraits => mSessionRaceTraits;
    public Player player => mPlayer;

    public void SetAnalytics(IVehicleAnalytics analytics)
    {
        mAnalytics = analytics;
        analytics.Start(this);
    }

    public override void PrepareForSession()
    {
        base.PrepareForSession();
        mERSController.PrepareForSession();
    }

    public override void Update() => CalculateLapsBehindLeader();

    public override void SimulationUpdate()
    {
        base.SimulationUpdate();
        mSessionRaceTraits.SimulationUpdate();
        mTimeUntilNextPreviousPositionUpdate -= GameTimer.baseSimulationDeltaTime;
        mTimer.SimulationUpdate();
        // The path controller goes before the path state manager, because states such as
        // PitboxEntry read its previous and next gate in the same step. Move comes last, so the
        // car moves after the other updates of the step.
        mPathController.SimulationUpdate();
        mPathStateManager.SimulationUpdate();
        mStrategy.SimulationUpdate();
        mSetup.SimulationUpdate();
        if (mERSController.isActive) mERSController.SimulationUpdate();
        if (mAttackModeController.isActive) mAttackModeController.SimulationUpdate();
        mFanBoostController.SimulationUpdate();
        Move();
    }

    public override float GetTopSpeed() => mPerformance.GetTopSpeed();

    public override float GetBraking()
    {
        // mBraking can raise the braking above the performance value but not lower it. With 20 and
        // 24 the result is 24, or 30 while overtaking.
        var strongestBraking = SimMathf.Max(mPerformance.GetBraking(), mBraking);
        return mBehaviourManager.currentBehaviourType == AIBehaviourStateManager.Behaviour.Overtaking
            ? strongestBraking * kOvertakingBrakeFactor
            : strongestBraking;
    }

    /// <summary>
    /// Here the smaller value wins, so mAcceleration can only hold the car back.
    /// </summary>
    public override float GetAcceleration() => SimMathf.Min(mPerformance.GetAcceleration(), mAcceleration);

    public override bool HandleMessage(Vehicle sender, AIMessage.Type type, object? data) =>
        mBehaviourManager.HandleMessage(sender, type, data);

    public override bool HasRunWide() => false;

    public override void OnFlagChange(SessionManager.Flag flag, SessionManager.Flag previousFlag)
    {
        base.OnFlagChange(flag, previousFlag);
        mStrategy.OnFlagChanged(flag, previousFlag);
        mERSController.OnFlagChanged(flag);
    }

    public override void OnEnterGate(int gateID, PathData.GateType gateType)
    {
        base.OnEnterGate(gateID, gateType);
        mBehaviourManager.OnEnterGate(gateID, gateType);
        mSessionEvents.OnEnterGate(gateID, gateType);
        mStrategy.OnEnterGate(gateID, gateType);
        mERSController.OnEnterGate(gateID, gateType);
        mAttackModeController.OnEnterGate(gateID, gateType);
        mFanBoostController.OnEnterGate(gateID, gateType);
        mTeamModeBoostController.OnEnterGate(gateID, gateType);
    }

    public override void OnEnterStraight(PathData.Straight straight)
    {
        base.OnEnterStraight(straight);
        mBehaviourManager.OnEnterStraight(straight);
    }

    public override void OnEnterCorner(PathData.Corner corner)
    {
        base.OnEnterCorner(corner);
        mBehaviourManager.OnEnterCorner(corner);
    }

    /// <summary>
    /// Tests the chequered flag, forbidden overtaking and team orders in turn, then the behaviour
    /// of both cars. A null vehicle can't be passed under the first two and otherwise depends on
    /// CanAttackVehicle alone, as does a vehicle that is not a RacingVehicle.
    /// </summary>
    public override bool CanPassVehicle(Vehicle? vehicle)
    {
        if (mTimer.hasSeenChequeredFlag) return vehicle != null && vehicle.mPerformance.IsExperiencingCriticalIssue();

        // While overtaking is forbidden, only cars with a critical issue may be passed.
        if (race.sessionManager.isOvertakingForbidden)
            return vehicle != null && vehicle.mPerformance.IsExperiencingCriticalIssue();

        var canAttack = mBehaviourManager.CanAttackVehicle();
        if (vehicle is not RacingVehicle other) return canAttack;

        // A car that has let its team-mate pass must not overtake him again straight away.
        if (mStrategy.teamOrders == SessionStrategy.TeamOrders.AllowTeamMateThrough
            && other.mPlayer.mTeamIndex == mPlayer.mTeamIndex
            && !other.mPerformance.IsExperiencingCriticalIssue()
            && other.mTimer.lap == mTimer.lap)
            return false;

        // Passing is possible even when this car can't attack, provided the other can't defend.
        // The lap comparison above limits the team order to cars on the same lap, so a lapped
        // team-mate can still be passed.
        return canAttack || !other.mBehaviourManager.CanDefendVehicle();
    }

    public override void SetEligibilityForPathSpaceAvoidance(bool value)
    {
        if (!mTimer.hasSeenChequeredFlag) base.SetEligibilityForPathSpaceAvoidance(value);
    }

    public void LogSpeedTrapSpeed() => mSpeedTrapSpeed = speed;

    public bool IsInvisibleBot() => mIsInvisibleBot;

    /// <summary>
    /// Stores a new place and, at most once every 60 seconds of an active session, the place held
    /// before it. Going from 6 to 5 with the timer expired makes the previous place 6, so
    /// positionImproved is true; once the timer expires again, an unchanged 5 replaces it and
    /// positionImproved turns false.
    /// </summary>
    public void SetStandingsPosition(int position)
    {
        // Has to run before mStandingsPosition is overwritten, since it compares the new place
        // with the old one.
        HandleCommentary(position);
        if (!race.sessionManager.isSessionActive)
        {
            mPreviousStandingsPosition = position;
        }
        else if (position != mPreviousStandingsPosition && mTimeUntilNextPreviousPositionUpdate < 0f)
        {
            mTimeUntilNextPreviousPositionUpdate = kPreviousPlaceUpdateIntervalSeconds;
            mPreviousStandingsPosition = mStandingsPosition;
        }
        mStandingsPosition = position;
    }

    /// <summary>
    /// Holds the place that commentary compares with until the standings have been steady for 5
    /// seconds. A car that goes from 5 to 4 and, 2 seconds later, to 3 keeps 5 as its starting
    /// value, so standingsDelta reads 2; each change restarts the countdown.
    /// </summary>
    public void HandleCommentary(int position)
    {
        if (mPreviousStandingsPositionForCommentary == 0) mPreviousStandingsPositionForCommentary = position;

        if (!mWaitingForCooldown)
        {
            mPreviousStandingsPositionForCommentary = mStandingsPosition;
            mCommentaryCooldown = kCommentaryCooldownSeconds;
            mWaitingForCooldown = true;
        }
        else if (position != mStandingsPosition)
        {
            mCommentaryCooldown = kCommentaryCooldownSeconds;
        }

        // One frame's time is taken off per call, so the method has to be called once per frame
        // for the cooldown to last 5 seconds.
        mCommentaryCooldown -= race.time.mFrameDeltaTime;
        if (mCommentaryCooldown <= 0f) mWaitingForCooldown = false;
    }

    public int CalculateLapsBehindLeader()
    {
        var session = race.sessionManager;
        var first = session.GetLeader();
        if (session.sessionType != SessionDetails.SessionType.Race || first == null)
        {
            mLapsBehindLeader = 0;
            return 0;
        }

        // The gap is a share of the race distance, and 1 / lapCount is the share of one lap. With
        // 50 laps, a gap of 0.05 is 2.5 laps, which rounds down to 2.
        var gap = first.mPathController.GetRaceDistanceTraveled01() - mPathController.GetRaceDistanceTraveled01();
        mLapsBehindLeader = SimMathf.FloorToInt(gap / (1f / session.lapCount));
        mCacheValidationData[0] = first.mTimer.lap;
        mCacheValidationData[1] = mTimer.lap;
        return mLapsBehindLeader;
    }

    public int GetLapsBehindLeader()
    {
        var first = race.sessionManager.GetLeader();
        // The cached value counts as current until the leader or this car is on another lap.
        // Without a leader there is nothing to compare, so the last value is returned.
        var isCachedValueCurrent = first == null
            || (mCacheValidationData[0] == first.mTimer.lap && mCacheValidationData[1] == mTimer.lap);
        return isCachedValueCurrent ? mLapsBehindLeader : CalculateLapsBehindLeader();
    }
}
