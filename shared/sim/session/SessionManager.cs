/*
 * Runs one session from set-up to finish and holds the order of the cars. During set-up the race
 * manager supplies the championship and circuit, then has the length, gates and standings
 * prepared. StartSession shows the green flag, after which SimulationUpdate advances laps or time,
 * weather and game-mode data in each step. The flag controls the flow: None stops updates, and
 * Chequered makes each step check whether all cars have finished, which leads to EndSession. Other
 * classes read mStandings, whose first car is the leader.
 */
namespace VLTShared;

/// <summary>The current session: its flag, length, standings, best times and end.</summary>
public class SessionManager
{
    public enum Flag { None, Green, Yellow, Chequered, SafetyCar, VirtualSafetyCar, SafetyCarEnding }

    public enum EndCondition { Time, LapCount }

    private static readonly byte[] kEmptyData = [];

    /// <summary>Raised when the leader completes a lap.</summary>
    public Action? OnLeaderLapEnd;

    public readonly RaceDirector raceDirector = new();
    public readonly RaceRules raceRules = new();

    internal CircuitScene? mCircuit;
    internal Championship? mChampionship;
    internal RaceEventDetails? mEventDetails;
    internal ISessionAnalytics? mSessionAnalytics;
    internal EndCondition mEndCondition;
    internal Flag mFlag;
    internal Flag mPreviousFlag;
    internal int mYellowFlagSector;
    /// <summary>
    /// Is 0 until the first update, then the leader's lap counted from 1 and limited to lapCount.
    /// </summary>
    internal int mLap;
    internal int mLapCount;
    /// <summary>
    /// Time left in a timed session, counting down to 0. Sessions that end by laps do not use it.
    /// </summary>
    internal float mTime;
    internal float mDuration;
    internal float mFastestPitStop;
    internal GateInfo[] mGateInfo = [];
    internal GateInfo? mStartFinishGate;
    /// <summary>
    /// Ordered by position, with the leader at index 0. The standings property returns this same
    /// list, so changes made through it take effect here.
    /// </summary>
    internal readonly List<RacingVehicle> mStandings = new(VehicleManager.maxVehicleCount);
    internal RacingVehicle? mFastestLapVehicle;
    internal SessionTimer.LapData? mFastestLap;
    /// <summary>
    /// A value of 0 means that no time has been set for the sector yet.
    /// </summary>
    internal readonly float[] mFastestSector = new float[SessionTimer.sectorCount];
    internal float mNormalizedSessionTime;
    internal float mEstimatedLapTime;
    internal float mRaceDistance;
    internal bool mHasSessionEnded;
    public SessionWeatherDetails currentSessionWeather = null!;
    internal SessionDetails.SessionType mSessionType = SessionDetails.SessionType.Race;
    internal GameModeSetupData? mGameModeSetupData;
    internal GameModeRegularData? mGameModeRegularData;
    /// <summary>
    /// The serialized form is kept so that requests for the data between updates need not serialize
    /// it again.
    /// </summary>
    internal byte[]? mGameModeSetupDataCache;
    internal byte[]? mGameModeRegularDataCache;

    public CircuitScene circuit => mCircuit ?? throw new InvalidOperationException("The session has no circuit.");
    public bool isCircuitLoaded => mCircuit != null;
    /// <summary>
    /// Null before SetChampionship and after ClearReferences, despite the type, and the same goes
    /// for eventDetails.
    /// </summary>
    public Championship championship => mChampionship!;
    public RaceEventDetails eventDetails => mEventDetails!;
    public ISessionAnalytics? analytics => mSessionAnalytics;
    public EndCondition endCondition => mEndCondition;
    public Flag flag => mFlag;
    public Flag previousFlag => mPreviousFlag;
    public int yellowFlagSector { get => mYellowFlagSector; set => mYellowFlagSector = value; }
    public int lap => mLap;
    /// <summary>
    /// At least 1, so the current lap can never be limited to 0. GetRaceDuration and the race
    /// distance use the raw mLapCount instead.
    /// </summary>
    public int lapCount => Math.Max(1, mLapCount);
    public float time => mTime;
    public float fastestPitStop => mFastestPitStop;
    public List<RacingVehicle> standings => mStandings;
    public RacingVehicle? fastestLapVehicle => mFastestLapVehicle;
    public SessionTimer.LapData? fastestLap => mFastestLap;
    public bool hasSessionEnded => mHasSessionEnded;
    public SessionDetails.SessionType sessionType => mSessionType;

    /// <summary>
    /// Stays true after the finish, because the chequered flag remains until the session is
    /// prepared again or its references are cleared.
    /// </summary>
    public bool isSessionActive => mFlag != Flag.None;
    public bool isSafetyCarFlag => mFlag is Flag.SafetyCar or Flag.VirtualSafetyCar or Flag.SafetyCarEnding;

    public bool isOvertakingForbidden => isSafetyCarFlag || mFlag == Flag.Yellow;

    public bool IsSessionEnding() => mFlag == Flag.Chequered;

    /// <summary>
    /// Unlike isSafetyCarFlag, this leaves out SafetyCarEnding.
    /// </summary>
    public bool IsTimerRunning() => mFlag is Flag.Green or Flag.Yellow or Flag.SafetyCar or Flag.VirtualSafetyCar;

    /// <summary>
    /// Must come before SetChampionship, which sends the analytics its start event. Without
    /// analytics, those events are skipped.
    /// </summary>
    public void Start(ISessionAnalytics sessionAnalytics) => mSessionAnalytics = sessionAnalytics;

    public void Destroy() => UnloadCircuitScene();

    public void UnloadCircuitScene() => mCircuit = null;

    public void OnReturnToFrontEnd() => ClearReferences();

    /// <summary>
    /// Releases the circuit, cars and subscribers so that a finished race is not kept in memory
    /// through this object. Best sector and pit-stop times stay until PrepareForSession.
    /// </summary>
    public void ClearReferences()
    {
        OnLeaderLapEnd = null;
        mCircuit = null;
        mChampionship = null;
        mEventDetails = null;
        mGateInfo = [];
        mStartFinishGate = null;
        mFastestLapVehicle = null;
        mFastestLap = null;
        currentSessionWeather = null!;
        mStandings.Clear();
        // With no flag, SimulationUpdate returns at once and never touches the weather cleared
        // above.
        mFlag = Flag.None;
        raceDirector.ClearReferences();
    }

    // Set-up. The race manager calls these methods in this order.

    public void SetChampionship(Championship championship, RaceEventDetails eventDetails, RaceRules.RuleType[] rules)
    {
        // Both fields are set before the analytics is told, because OnStart receives this manager
        // and may read them.
        mChampionship = championship;
        mEventDetails = eventDetails;
        mSessionAnalytics?.OnStart(this);
        raceRules.PrepareForSession(rules);
    }

    public void SetCircuit(CircuitScene circuitScene) => mCircuit = circuitScene;

    /// <summary>
    /// Needs SetChampionship and SetCircuit first, since it reads eventDetails and circuit. It
    /// resets the state left by an earlier session.
    /// </summary>
    public void PrepareForSession()
    {
        mSessionType = eventDetails.currentSession.sessionType;
        mNormalizedSessionTime = 0f;
        // Cleared before CalculateSessionLength, which would otherwise take the current lap from a
        // leader of the earlier session instead of leaving it at 0.
        mStandings.Clear();
        mHasSessionEnded = false;
        mFlag = Flag.None;
        mPreviousFlag = Flag.None;

        // The layout comes first, because the race distance below is measured on the track path.
        circuit.SetTrackLayout(eventDetails.circuit.trackLayout, false);
        circuit.CalculateGridPositions();
        CalculateSessionLength();

        // Removes the earlier assignment, then gives each team the garage with its index in
        // gameData.teams.
        circuit.ClearPitGarageTeamAssignment();
        var teams = RaceManager.instance.gameData.teams;
        for (var i = 0; i < teams.Count; i++) circuit.AssignTeamToPitGarage(i, teams[i]);

        mFastestLapVehicle = null;
        mFastestLap = null;
        mFastestPitStop = 0f;
        Array.Clear(mFastestSector);

        var session = eventDetails.currentSession;
        // If the current session has already ended, the weather of the next one is used.
        currentSessionWeather = (session.hasEnded ? eventDetails.nextSession : session).sessionWeather;
        currentSessionWeather.LoadWeatherCurve();
        // Sets the weather for progress 0, so that it is valid before the first simulation step.
        currentSessionWeather.SimulationUpdate(0f);
    }

    /// <summary>
    /// Creates one timer per gate of the track. Race timers are sized for the greatest number of
    /// cars and all laps, so the lap count must already be known.
    /// </summary>
    public void PrepareTrackPaths()
    {
        mGateInfo = new GateInfo[circuit.GetTrackPath().data.gates.Count];
        for (var i = 0; i < mGateInfo.Length; i++)
        {
            mGateInfo[i] = new GateInfo();
            if (mSessionType == SessionDetails.SessionType.Race)
                mGateInfo[i].OnSessionStart(VehicleManager.maxVehicleCount, lapCount);
            else
                mGateInfo[i].Reset();
        }
        // Gate 0 is the start and finish line, so the track path needs at least one gate.
        mStartFinishGate = mGateInfo[0];
    }

    /// <summary>
    /// Orders the cars by qualifying position, then moves invisible bots behind the others. If
    /// places 1, 2 and 3 belong to car A, a bot and car B, the result is A first, B second and the
    /// bot third.
    /// </summary>
    public void SetStandings()
    {
        var race = RaceManager.instance;
        var vehicles = race.vehicleManager.vehicles;
        var grid = new RacingVehicle?[vehicles.Length];
        foreach (var vehicle in vehicles)
        {
            var position = race.qualifyingManager.GetPositionForCar(
                vehicle.driver.GetTeam()!.teamID, vehicle.driver.teamDriverID);
            // There are as many places as cars, and each car must have one to itself. Passing this
            // check for all cars therefore proves that no slot is null, which the loops below rely
            // on.
            if (position < 1 || position > grid.Length || grid[position - 1] != null)
                throw new InvalidDataException(
                    $"The grid has no place of its own for car {vehicle.id} (position {position}).");
            vehicle.stats.qualifyingPosition = position;
            grid[position - 1] = vehicle;
        }

        mStandings.Clear();
        // Two passes over the grid keep the qualifying order within each group.
        foreach (var vehicle in grid)
            if (!vehicle!.IsInvisibleBot())
                mStandings.Add(vehicle);
        foreach (var vehicle in grid)
            if (vehicle!.IsInvisibleBot())
                mStandings.Add(vehicle);
        // Replaces the positions stored above, which still counted the bots in between.
        for (var i = 0; i < mStandings.Count; i++) mStandings[i].stats.qualifyingPosition = i + 1;
        Debug.Log($"Standings Set -> {mStandings.Count} Vehicles");
    }

    /// <summary>
    /// Links each car to the leader and its neighbours. The first car has null ahead and the last
    /// has null behind.
    /// </summary>
    public void InformVehiclesOfTheirStandings()
    {
        RacingVehicle? carAhead = null;
        for (var i = 0; i < mStandings.Count; i++)
        {
            var vehicle = mStandings[i];
            vehicle.SetStandingsPosition(i + 1);
            var carBehind = i + 1 < mStandings.Count ? mStandings[i + 1] : null;
            // Sets the leader only when he has changed, because this runs in every simulation step.
            if (vehicle.leader != mStandings[0]) vehicle.leader = mStandings[0];
            if (vehicle.ahead != carAhead) vehicle.ahead = carAhead;
            if (vehicle.behind != carBehind) vehicle.behind = carBehind;
            carAhead = vehicle;
        }
    }

    public void SessionStarting()
    {
        // An error in the race director or game mode is logged and does not stop the start. If the
        // director fails, the set-up data of the game mode is not refreshed.
        try
        {
            raceDirector.OnSessionStarting();
            UpdateGameModeSetupData();
        }
        catch (Exception error)
        {
            Debug.LogError(error);
        }
        mLap = 0;
    }

    /// <summary>Starts the session when the lights go out.</summary>
    public void StartSession()
    {
        mSessionType = eventDetails.currentSession.sessionType;
        // Moves the session on from None, which lets SimulationUpdate run, and tells each car in
        // the standings about the change.
        SetDesiredFlag(Flag.Green);
        eventDetails.OnSessionStart();
        RaceManager.instance.time.SlowDownSimSpeed(DesignData.instance.sessionData.sessionInitialTimeScale);
    }

    // These methods update the session while it is running.

    public void SimulationUpdate()
    {
        if (mFlag == Flag.None) return;

        // The order matters: laps or time are advanced first, then the finish is checked, and only
        // then do the cars learn their positions. In the final step they thus receive the
        // standings that EndSession has just updated.
        raceDirector.SimulationUpdate();
        if (mEndCondition == EndCondition.LapCount)
            UpdateCurrentLap();
        else
            UpdateRemainingTime();
        if (mFlag == Flag.Chequered) EndSessionWhenAllHaveFinished();
        InformVehiclesOfTheirStandings();
        // The weather stands still once the session has ended.
        if (!mHasSessionEnded) currentSessionWeather.SimulationUpdate(GetNormalizedSessionTime());
        UpdateGameModeRegularData();
    }

    /// <summary>Changes the flag. After the chequered flag, it no longer changes.</summary>
    public void SetDesiredFlag(Flag desiredFlag)
    {
        // Setting the current flag again does nothing, so cars hear only of real changes and
        // mPreviousFlag keeps the flag that was different.
        if (desiredFlag == mFlag || mFlag == Flag.Chequered) return;

        mPreviousFlag = mFlag;
        mFlag = desiredFlag;
        foreach (var vehicle in mStandings) vehicle.OnFlagChange(mFlag, mPreviousFlag);
    }

    public void SetSessionEnding() => SetDesiredFlag(Flag.Chequered);

    /// <summary>
    /// Ends the race early once each visible car is out of it. A single car still racing prevents
    /// this, while invisible bots do not count.
    /// </summary>
    public void CheckIfSessionEnding()
    {
        foreach (var vehicle in RaceManager.instance.vehicleManager.vehicles)
            if (!vehicle.behaviourManager.isOutOfRace && !vehicle.IsInvisibleBot())
                return;
        SetDesiredFlag(Flag.Chequered);
    }

    public void EndSession()
    {
        // SimulationUpdate keeps reaching this method while the chequered flag is out, so the
        // check keeps the end events from being sent again.
        if (mHasSessionEnded) return;

        // Brings the order up to date before the end handlers run, since OnEndRace logs the result
        // from it.
        StandingsUpdater.UpdateStandings();
        mHasSessionEnded = true;
        eventDetails.OnSessionEnd();
        mSessionAnalytics?.OnSessionEnd();
        RaceManager.instance.OnEndRace();
    }

    // These methods store and return the best lap, sector and pit-stop times.

    public void PostLapTime(RacingVehicle vehicle)
    {
        if (vehicle.IsInvisibleBot()) return;
        // An equal time does not replace the record, so the car that set it first keeps it.
        if (mFastestLap != null && vehicle.timer.GetFastestLapTime() >= mFastestLap.time) return;
        mFastestLapVehicle = vehicle;
        mFastestLap = vehicle.timer.fastestLap;
    }

    public void PostSectorTime(RacingVehicle vehicle, int sector, float[] time)
    {
        // The first time is accepted whatever its length, because 0 stands for no time yet.
        if (time[sector] < mFastestSector[sector] || SimMathf.ApproximatelyZero(mFastestSector[sector]))
            mFastestSector[sector] = time[sector];
        vehicle.analytics?.OnSectorComplete(sector, time[sector]);
    }

    public void PostPitStopTime(RacingVehicle vehicle, float time)
    {
        // Here too, 0 means that no stop has been recorded.
        if (mFastestPitStop == 0f || time < mFastestPitStop) mFastestPitStop = time;
    }

    public float GetFastestSectorTime(int sector) => mFastestSector[sector];

    public void SetVehicleWithFastestLap(RacingVehicle? vehicle) => mFastestLapVehicle = vehicle;

    public RacingVehicle? GetVehicleWithFastestLap() => mFastestLapVehicle;

    public RacingVehicle? GetPlayerQualifyingLapVehicle() => null;

    // These methods only return information about the session.

    public RacingVehicle? GetLeader() => mStandings.Count > 0 ? mStandings[0] : null;

    public RacingVehicle? GetDriversCar(Driver driver)
    {
        foreach (var vehicle in mStandings)
            if (vehicle.driver == driver)
                return vehicle;
        return null;
    }

    /// <summary>
    /// The list is in race order, so the first car found is the team's best. The position returned
    /// is the one last given to the car. A team without a car gets int.MaxValue, which ranks behind
    /// any real position.
    /// </summary>
    public int GetHighestRankedDriverPositionForTeam(Team team)
    {
        for (var i = 0; i < mStandings.Count; i++)
            if (mStandings[i].driver.GetTeam() == team)
                return mStandings[i].standingsPosition;
        return int.MaxValue;
    }

    public GateInfo GetGateTimer(int gateID) => mGateInfo[gateID];

    public GateInfo? GetStartFinishGate() => mStartFinishGate;

    /// <summary>Progress of the session, 0 to 1. In a race it never falls, even when the lead changes.</summary>
    public float GetNormalizedSessionTime()
    {
        // Before the start, this is the 0 set by PrepareForSession.
        if (mFlag == Flag.None) return mNormalizedSessionTime;

        if (mEndCondition == EndCondition.LapCount)
        {
            // If the leader retires at 0.42 and the new one is at 0.41, the result stays at 0.42
            // until the new leader passes it.
            if (GetLeader() is { } leader)
                mNormalizedSessionTime = Math.Max(
                    mNormalizedSessionTime, leader.pathController.GetRaceDistanceUsingGates01());
        }
        else
        {
            // With a duration of 600 and 150 left, the result is 0.75. A duration of 0 counts as
            // complete, which also avoids dividing by zero.
            mNormalizedSessionTime = mDuration > 0f ? SimMathf.Clamp01((mDuration - mTime) / mDuration) : 1f;
        }
        return mNormalizedSessionTime;
    }

    /// <summary>
    /// A timed session rounds up, so 200 seconds at 90 per lap gives 3. By laps, the lap being
    /// driven is not counted: lap 48 of 50 gives 2, and the last lap gives 0.
    /// </summary>
    public int GetLapsRemaining() => mEndCondition == EndCondition.Time
        ? SimMathf.CeilToInt(mTime / mEstimatedLapTime)
        : lapCount - mLap;

    public float GetSessionDuration() => mEndCondition == EndCondition.LapCount ? GetRaceDuration() : mDuration;

    public float GetRaceDuration() => mEstimatedLapTime * mLapCount;

    public float GetRaceDistance() => mRaceDistance;

    // The next two methods return the data of the game mode, such
    // as which cars are eliminated, as it was at the last update.

    public MSG_Response_GameModeSetupData GetGameModeSetupData(Player? recipient) =>
        mGameModeSetupData == null || mGameModeSetupDataCache == null
            ? new((short)GameModeSetupDataType.SkipData, kEmptyData)
            : new((short)mGameModeSetupData.GetGameModeSetupDataType(), mGameModeSetupDataCache);

    public MSG_Response_GameModeRegularData GetGameModeRegularData(Player? recipient) =>
        mGameModeRegularData == null || mGameModeRegularDataCache == null
            ? new((short)GameModeRegularDataType.SkipData, kEmptyData)
            : new((short)mGameModeRegularData.GetGameModeRegularDataType(), mGameModeRegularDataCache);

    /// <summary>
    /// Elimination takes precedence over the team mode if both rules are active. With neither, the
    /// stored data is left as it is, while a director that returns null clears the cache.
    /// </summary>
    public void UpdateGameModeSetupData()
    {
        if (raceRules.IsRuleActive(RaceRules.RuleType.Elimination))
            mGameModeSetupData = raceDirector.eliminationModeDirector.TryGetSetupData();
        else if (raceRules.IsRuleActive(RaceRules.RuleType.TeamMode_2Teams))
            mGameModeSetupData = raceDirector.teamModeDirector.TryGetSetupData();
        else
            return;
        mGameModeSetupDataCache = mGameModeSetupData == null ? null : Serializer.Serialize(mGameModeSetupData);
    }

    /// <summary>
    /// Called in each simulation step, so it leaves at once unless the elimination rule is active.
    /// </summary>
    public void UpdateGameModeRegularData()
    {
        if (!raceRules.IsRuleActive(RaceRules.RuleType.Elimination)) return;
        mGameModeRegularData = raceDirector.eliminationModeDirector.TryGetRegularData();
        mGameModeRegularDataCache = mGameModeRegularData == null ? null : Serializer.Serialize(mGameModeRegularData);
    }

    private void CalculateSessionLength()
    {
        // Qualifying gets no running time: with both values at 0, its progress counts as complete
        // and the first update brings out the chequered flag.
        if (mSessionType == SessionDetails.SessionType.Qualifying)
        {
            mEndCondition = EndCondition.Time;
            mTime = 0f;
            mDuration = 0f;
            return;
        }

        mEndCondition = EndCondition.LapCount;
        CheckLapTimeEstimateIsDeterministic();
        mEstimatedLapTime = DesignData.instance.trackLayoutDesignData.TrackData.lapTimeSeconds;
        if (mEstimatedLapTime <= 0f)
            Debug.LogError(
                $"Estimated Lap Time Not Set For {Circuit.DebugConvertCircuitName(eventDetails.circuit.circuit)}, Layout {Circuit.DebugConvertCircuitLayout(eventDetails.circuit.trackLayout)}");
        mLap = 0;
        mLapCount = DesignData.instance.GetLapCount();
        // For example, a track length of 5000 over 50 laps gives 250000.
        mRaceDistance = circuit.GetTrackPath().data.length * mLapCount;
        SetCurrentLapFromLeader();
    }

    /// <summary>
    /// Logs an error if the lap-time model gives two results for
    /// the same car, because the pace of all cars depends on it.
    /// </summary>
    private void CheckLapTimeEstimateIsDeterministic()
    {
        var stats = new CarStats
        {
            topSpeed = 340f * VehicleConstants.kMilesPerHourToMetersPerSecond,
            acceleration = 12f,
            braking = 30f,
            lowSpeedCorners = 1f,
            mediumSpeedCorners = 1f,
            highSpeedCorners = 1f,
        };
        // Both results serve only this comparison. The lap time that the session uses comes from
        // the track data.
        var first = (float)SimulationLapTimeModel.EstimateLapTime(stats, circuit).TotalSeconds;
        var second = (float)SimulationLapTimeModel.EstimateLapTime(stats, circuit).TotalSeconds;
        if (!SimMathf.Approximately(first, second))
            Debug.LogError($"Lap time estimator differed on lap times... first run {first}, second run {second}");
    }

    private void SetCurrentLapFromLeader()
    {
        // The leader's completed laps plus one is the lap being driven: 49 completed of 50 gives
        // 50. After the finish, 50 completed would give 51, so the limit holds it at 50. Without
        // cars, the lap is unchanged.
        if (GetLeader() is { } leader) mLap = Math.Min(leader.timer.lap + 1, lapCount);
    }

    private void UpdateCurrentLap()
    {
        var previousLap = mLap;
        SetCurrentLapFromLeader();
        // The change from 0 to 1 is the start of the race, so the director first hears of a new
        // lap on lap 2.
        if (mLap == previousLap || mLap == 1) return;
        Debug.Log($"New Lap - {mLap}");
        raceDirector.OnNewLap();
    }

    private void UpdateRemainingTime()
    {
        // Counts down by one fixed step and stops at 0. Running out of time ends other sessions,
        // but not a race.
        mTime = Math.Max(mTime - GameTimer.baseSimulationDeltaTime, 0f);
        if (mFlag != Flag.Chequered && SimMathf.ApproximatelyZero(mTime)
            && mSessionType != SessionDetails.SessionType.Race)
            SetDesiredFlag(Flag.Chequered);
    }

    private void EndSessionWhenAllHaveFinished()
    {
        foreach (var vehicle in mStandings)
        {
            if (vehicle.timer.hasSeenChequeredFlag) continue;
            // One visible car still on its way to the line keeps the session open until a later
            // step.
            if (!vehicle.behaviourManager.isOutOfRace && !vehicle.IsInvisibleBot()) return;
            // Cars that are out and invisible bots may never reach the line, so they are marked as
            // finished here to avoid waiting for them.
            vehicle.timer.SetHasSeenChequredFlag();
        }
        EndSession();
    }
}
