/*
 * Keeps one car's clocks, lap and sector records, pit stops and gaps during a session. Start has
 * to attach the vehicle first, because the session is looked up through it. SimulationUpdate then
 * advances the clocks by one fixed step, and the calls for sector ends, gates, the pit lane and
 * the finish line turn those clocks into records. OnCrossingStartFinishLine ties this together: it
 * registers the finished lap, may ask for the chequered flag, and replaces currentLap. Once
 * hasSeenChequeredFlag is set, further laps, sectors, gates and pit stops are not recorded.
 */
namespace VLTShared;

/// <summary>A car's times: laps, sectors, pit stops and gaps.</summary>
public class SessionTimer
{
    public enum SectorStatus { NoStatus, Slower, DriverFastest, SessionFastest }

    /// <summary>The times and events of one lap. Sector times count from the start of the lap.</summary>
    public class LapData
    {
        /// <summary>
        /// Cumulative times, where zero means the sector isn't finished yet. A lap with splits of
        /// 30, 32 and 33 seconds holds 30, 62 and 95, so the last entry equals the lap time.
        /// </summary>
        public readonly float[] sector = new float[sectorCount];
        public float time;
        public bool isOutLap;
        public bool isInLap;
        public bool isFormationLap;
        /// <summary>
        /// Written when the lap becomes the car's fastest, or at each registered lap while
        /// DESIGN_DEBUG is on. Otherwise it stays 0, which then doesn't mean worn-out tyres.
        /// </summary>
        public float normalizedTyreRemaining;

        // The following values are only recorded while RaceManager.DESIGN_DEBUG is on.
        public float endLapFuelLapsRemaining;
        public EngineMode endLapEngineMode;
        public DrivingStyle endLapDrivingStyle;
        public float estimatedLapTime;
        public float performanceTimeImpact;
        public float lapModelTime;

        /// <summary>
        /// Doesn't look at isFormationLap. Formation laps stay out of lapData because
        /// ShouldRegisterLapTime rejects them.
        /// </summary>
        public bool isActiveLap => !isOutLap && !isInLap;
    }

    /// <summary>
    /// One visit to the pit lane. OnEnterPitlane creates it, SimulationUpdate adds to its two
    /// running times, and OnExitPitlane files it in pitstopData.
    /// </summary>
    public class PitstopData
    {
        public int lapNumber;
        public int entrancePosition;
        public int exitPosition;
        public float estimatedPitStopTime;
        public float pitlaneTime;
        public float stopTime;
        public bool isChangingTyres;
        public short newTyreSet;
    }

    public const int sectorCount = 3;
    private const int kMaxTrackGatesPassedPerStep = 10;

    /// <summary>
    /// Null until Start runs, so members that reach the session or the car's parts fail before
    /// that.
    /// </summary>
    internal RacingVehicle mVehicle = null!;
    public readonly List<LapData> lapData = [];
    public LapData currentLap = new();
    public LapData? lastLap;
    /// <summary>
    /// The best cumulative time at the end of each sector, with zero for none yet. The entries may
    /// come from different laps.
    /// </summary>
    public readonly float[] fastestSector = new float[sectorCount];
    /// <summary>
    /// Index of the sector finished last, not the one being driven.
    /// </summary>
    public int currentSector;
    public int lapOfFastestTime;
    public TyreSet? fastestLapTyre;
    public LapData? fastestLap;
    public bool wasLastLapAnOutLap;
    public readonly List<PitstopData> pitstopData = [];
    public PitstopData currentPitstop = new();
    public float fastestPitStop;
    public float sessionDistanceTraveled;
    public float sessionTimePenalty;
    public float sessionTime;
    /// <summary>
    /// Time gained or lost against the previous registered lap at the same sector end; negative
    /// means faster.
    /// </summary>
    public float pace;
    public int lastActiveGateID;
    public bool hasSeenChequeredFlag;
    public bool hasCrossedStartLine;
    public float outLapTime;
    internal float mGapToLeader;
    internal float mGapToAhead;
    internal float mGapToBehind;
    internal int mDistanceTraveledUpdateThisFrame;
    public GateInfo? lastGatePassed;

    /// <summary>
    /// Counts registered laps, so it rises inside RegisterLap. Code that runs after it on the same
    /// crossing already sees the new number.
    /// </summary>
    public int lap => lapData.Count;
    public int stops => pitstopData.Count;
    /// <summary>
    /// Changes on pit entry, whereas stops rises on exit. It is 0 before the first visit.
    /// </summary>
    public int lastPitStopLap => currentPitstop.lapNumber;
    /// <summary>
    /// The sector after the last finished one, wrapping at the line: after index 2 comes (2 + 1) %
    /// 3 = 0.
    /// </summary>
    public int sectorVehicleIsIn => (currentSector + 1) % sectorCount;
    public bool hasGonePastPitLaneEntry => session.circuit.pitlaneEntryTrackPathID < lastActiveGateID;
    public float gapToLeader => mGapToLeader;
    public float gapToAhead => mGapToAhead;
    public float gapToBehind => mGapToBehind;
    public bool isVisibleInQualiStandings { get; set; }

    private SessionManager session => mVehicle.race.sessionManager;
    private bool isRace => session.sessionType == SessionDetails.SessionType.Race;

    public void SetGapToLeader(float gap) => mGapToLeader = gap;

    public void SetGapToAhead(float gap) => mGapToAhead = gap;

    public void SetGapToBehind(float gap) => mGapToBehind = gap;

    public void Start(RacingVehicle vehicle) => mVehicle = vehicle;

    public void SimulationUpdate()
    {
        const float step = GameTimer.baseSimulationDeltaTime;
        // Reset before the flag check, so the count in UpdateDistanceTraveled covers a single step
        // even while no flag is out.
        mDistanceTraveledUpdateThisFrame = 0;
        var flag = session.flag;
        if (flag == SessionManager.Flag.None) return;

        var isOutOfRace = mVehicle.mBehaviourManager.isOutOfRace;
        var isInPitArea = mVehicle.mPathStateManager.IsInPitlaneArea();
        // The lap clock also runs for a car that is out of the race, unlike sessionTime below.
        currentLap.time += step;
        if (!hasSeenChequeredFlag && !isOutOfRace) sessionTime += step;
        if (isInPitArea) currentPitstop.pitlaneTime += step;
        if (mVehicle.mPathStateManager.mPathStateGroup == PathStateManager.PathStateGroup.InPitbox)
            currentPitstop.stopTime += step;

        if (flag == SessionManager.Flag.Chequered && !hasSeenChequeredFlag)
            CheckForChequeredFlag(isOutOfRace, isInPitArea);
    }

    public void SetHasSeenChequredFlag()
    {
        // Ends the timed part of the session for this car and slows it down. The flag set here is
        // what makes the recording methods return early.
        mVehicle.SetEligibilityForPathSpaceAvoidance(false);
        hasSeenChequeredFlag = true;
        mVehicle.performance.fuel.SetEngineMode(EngineMode.Low, false);
        mVehicle.performance.drivingStyle.SetDrivingStyle(DrivingStyle.Conserve);
    }

    public bool ShouldRegisterLapTime()
    {
        // In a race, out-laps and laps that end in the pit lane count too, because race distance
        // includes them. In other sessions such laps give no time.
        if (hasSeenChequeredFlag || currentLap.isFormationLap) return false;
        return isRace || (!mVehicle.mPathStateManager.IsInPitlaneArea() && !currentLap.isOutLap);
    }

    public void OnCrossingStartFinishLine()
    {
        // A car that broke down on its last lap and rolls over the line hasn't finished.
        if (hasSeenChequeredFlag || mVehicle.mBehaviourManager.isOutOfRace) return;

        hasCrossedStartLine = true;
        var finished = currentLap;
        wasLastLapAnOutLap = finished.isOutLap;
        // The first out-lap is rounded up to whole tens of seconds, so 73 seconds adds 80. This
        // runs before RegisterLap, which could raise lap above 0.
        if (finished.isOutLap && lap == 0) outLapTime += SimMathf.Ceil(finished.time / 10f) * 10f;

        // The first crossing, right after the start from the grid, ends no lap.
        if (ShouldRegisterLapTime()
            && mVehicle.distanceCovered
            > 0.5f * mVehicle.pathController.GetPathData(PathController.PathType.Track).length)
            RegisterLap(finished);

        // Uses the lap count that RegisterLap has just raised. lap - 1 is therefore the zero-based
        // index of the lap just finished.
        if (isRace)
        {
            if (lap >= session.lapCount) session.SetDesiredFlag(SessionManager.Flag.Chequered);
            if (session.raceRules.IsRuleActive(RaceRules.RuleType.Elimination))
                session.raceDirector.eliminationModeDirector.TryEliminateVehicles(GetPlaceAtLapEnd(), lap - 1);
        }
        if (session.flag == SessionManager.Flag.Chequered)
        {
            // The clock moves in whole steps, so the part of the step after the line is taken off
            // again. It must happen while the car is still near the line, before its time is
            // compared.
            sessionTime -= GetTimeSinceStartLine();
            SetHasSeenChequredFlag();
        }

        // A car told to pit that is still on the track path has missed the pits, so the in-lap
        // carries over to the next lap. Outside a race, the lap after anything but an out-lap is
        // an in-lap: out-lap, timed lap, in-lap.
        var isNextLapAnInLap =
            (finished.isInLap && mVehicle.pathController.currentPathType == PathController.PathType.Track)
            || (!isRace && !finished.isOutLap);
        // lapData may hold this same object, so clearing the flag also makes the stored lap pass
        // isActiveLap, unless it was an out-lap.
        if (isNextLapAnInLap) finished.isInLap = false;
        if (hasSeenChequeredFlag) lastLap ??= finished;

        // Replaced last, because the steps above still read the finished lap through currentLap or
        // finished.
        currentLap = new LapData { isInLap = isNextLapAnInLap };
        if (!isRace && mVehicle.pathState.IsInPitlaneArea()) MarkCurrentLapAsOutLap();
    }

    public void OnSectorEnd()
    {
        if (!ShouldRegisterLapTime()) return;

        // The first empty slot tells which sector has ended, so the calls must come in track
        // order. With all slots filled, nothing is recorded.
        var sector = Array.FindIndex(currentLap.sector, SimMathf.ApproximatelyZero);
        if (sector < 0) return;

        var time = currentLap.time;
        currentLap.sector[sector] = time;
        // Compares with the last stored lap, so the current lap must not be in lapData yet.
        // RegisterLap keeps to this order.
        pace = lapData.Count > 0 ? time - lapData[^1].sector[sector] : 0f;
        if (time < fastestSector[sector] || SimMathf.ApproximatelyZero(fastestSector[sector]))
        {
            fastestSector[sector] = time;
            session.PostSectorTime(mVehicle, sector, fastestSector);
        }
        currentSector = sector;
    }

    public void UpdateDistanceTraveled(PathController.Path path)
    {
        if (!hasCrossedStartLine || hasSeenChequeredFlag || mVehicle.mBehaviourManager.isOutOfRace) return;

        // Grows by one per call, so it is a count rather than a length. The eleventh call within
        // one step logs a warning but still counts.
        sessionDistanceTraveled++;
        if (++mDistanceTraveledUpdateThisFrame > kMaxTrackGatesPassedPerStep)
            Debug.LogWarning(
                $"Distance travelled has been updated an unexpected amount this frame. {mDistanceTraveledUpdateThisFrame} times.");
    }

    public void OnPassingGate(int gateID)
    {
        if (hasSeenChequeredFlag) return;
        // Kept up to date in all sessions, while the gate timers below are for races.
        lastActiveGateID = gateID;
        if (!isRace) return;
        lastGatePassed = session.GetGateTimer(gateID);
        lastGatePassed.PostSessionTime(mVehicle);
    }

    // These methods measure the car's pit stops.

    public void OnEnterPitlane()
    {
        // A fresh object leaves earlier stops in pitstopData untouched. lap + 1 is the number of
        // the lap being driven: with 4 laps registered, the stop belongs to lap 5.
        currentPitstop = new PitstopData { entrancePosition = mVehicle.standingsPosition, lapNumber = lap + 1 };
        mVehicle.analytics?.OnEnterPitLane();
    }

    public void OnExitPitlane()
    {
        currentPitstop.exitPosition = mVehicle.standingsPosition;
        // After the flag the exit position is still noted, but the visit starts no stint and isn't
        // counted as a stop.
        if (hasSeenChequeredFlag) return;
        mVehicle.stints.StartNewStint(mVehicle.strategy.reasonForPreviousPit, currentPitstop.isChangingTyres);
        pitstopData.Add(currentPitstop);
        mVehicle.analytics?.OnExitPitLane();
    }

    public void OnEnterPitbox() { }

    public void OnExitPitbox() { }

    public void PostFastestPitStop(PitstopData data)
    {
        // Zero stands for no stop yet. The session receives each posted time, whether or not it is
        // this car's best.
        if (fastestPitStop == 0f || data.stopTime < fastestPitStop) fastestPitStop = data.stopTime;
        session.PostPitStopTime(mVehicle, data.stopTime);
    }

    // These methods mark the current lap as a special one, such as an in-lap or an out-lap.

    public void MarkCurrentLapAsInLap() => MarkCurrentLap(isInLap: true);

    public void MarkCurrentLapAsOutLap()
    {
        MarkCurrentLap(isOutLap: true);
        // Restarts the total for the first out-lap; the rounded time is added when that lap
        // reaches the line.
        if (lap == 0) outLapTime = 0f;
    }

    public void MarkCurrentLapAsFormationLap() => MarkCurrentLap(isFormationLap: true);

    // These methods only return times and gaps.

    public float GetFastestLapTime() => fastestLap?.time ?? 0f;

    /// <summary>
    /// Adds up registered laps, so the lap in progress and unregistered out-laps are left out.
    /// </summary>
    public float GetTotalSessionTime()
    {
        var sum = 0f;
        foreach (var data in lapData) sum += data.time;
        return sum;
    }

    public LapData? GetPreviousLapData() => lapData.Count > 0 ? lapData[^1] : null;

    public LapData? GetPreviousActiveLapData() => lapData.FindLast(data => data.isActiveLap);

    public bool HasSetLapTime() => lapData.Count > 0;

    /// <summary>
    /// Tests the car's own best first, since a time that isn't its own best can't be the session's
    /// best.
    /// </summary>
    public SectorStatus GetSectorStatus(int sector)
    {
        var time = FindSectorTime(sector);
        if (SimMathf.ApproximatelyZero(time)) return SectorStatus.NoStatus;
        if (!SimMathf.Approximately(time, fastestSector[sector])) return SectorStatus.Slower;
        return SimMathf.Approximately(time, session.GetFastestSectorTime(sector))
            ? SectorStatus.SessionFastest
            : SectorStatus.DriverFastest;
    }

    /// <summary>
    /// Positive when the target is ahead: 12.5 seconds behind the leader against 9.0 gives 3.5. A
    /// place outside the standings gives 0.
    /// </summary>
    public float GetGapToPosition(int standingsPlace) =>
        FindCarAtPlace(standingsPlace) is { } target ? mGapToLeader - target.timer.mGapToLeader : 0f;

    /// <summary>
    /// Compares this car with the best lap of the car at the given place; positive means slower. It
    /// uses the current lap once a sector is finished, and the previous lap until then.
    /// </summary>
    public float GetSectorDeltaToPosition(int standingsPlace)
    {
        var hasFirstSectorTime = !SimMathf.ApproximatelyZero(currentLap.sector[0]);
        // Outside a race, an out-lap offers no useful time, nor does the lap after it until its
        // first sector ends.
        if (!isRace && (currentLap.isOutLap || (wasLastLapAnOutLap && !hasFirstSectorTime))) return 0f;
        if (FindCarAtPlace(standingsPlace) is not { } target) return 0f;

        // With no fastest lap in the session, there is only a comparison with the best sectors,
        // shown against first place.
        if (session.GetVehicleWithFastestLap() == null) return standingsPlace == 1 ? FindDeltaToBestSectors() : 0f;

        var targetCarFastestLap = target.timer.fastestLap;
        if (hasFirstSectorTime && targetCarFastestLap != null)
        {
            // Takes the latest finished sector. Times are cumulative, so one subtraction gives the
            // whole difference so far: 61.2 - 60.8 = 0.4.
            for (var i = sectorCount - 1; i >= 0; i--)
                if (!SimMathf.ApproximatelyZero(currentLap.sector[i]))
                    return currentLap.sector[i] - targetCarFastestLap.sector[i];
            return 0f;
        }

        var previous = GetPreviousLapData();
        // Comparing the fastest lap with itself would give 0, so the lead over the car behind is
        // returned as a negative number instead.
        if (target == mVehicle && previous != null && previous == fastestLap && mVehicle.behind is { } carBehind)
            return -carBehind.timer.mGapToAhead;
        return previous != null && targetCarFastestLap != null
            ? previous.sector[^1] - targetCarFastestLap.sector[^1]
            : 0f;
    }

    private void CheckForChequeredFlag(bool isOutOfRace, bool isInPitArea)
    {
        // In a race, running cars take the flag at the line. Retired cars are handled here because
        // OnCrossingStartFinishLine ignores them.
        if (isRace)
        {
            if (isOutOfRace) SetHasSeenChequredFlag();
        }
        else if (isInPitArea)
        {
            SetHasSeenChequredFlag();
        }
        else if (currentLap.isOutLap && mVehicle.strategy.status != SessionStrategy.Status.ReturningToGarage)
        {
            // An out-lap can't lead to a timed lap any more. Cars on other laps are left to run to
            // the line or into the pits.
            mVehicle.strategy.ReturnToGarage();
        }
    }

    /// <summary>
    /// Expects finished to be currentLap, because OnSectorEnd writes the last sector time there.
    /// The lap is stored before the other systems are told about it.
    /// </summary>
    private void RegisterLap(LapData finished)
    {
        OnSectorEnd();
        if (RaceManager.DESIGN_DEBUG) RecordCarStateAtLapEnd(finished);
        lapData.Add(finished);
        mVehicle.stints.PostStintLapInfo();
        // A strict comparison, so an equal time leaves the earlier lap as the fastest.
        if (fastestLap == null || finished.time < fastestLap.time) RegisterFastestLap(finished);
        mVehicle.strategy.strategyMistakes.OnNewLap();
        if (isRace && session.flag != SessionManager.Flag.Chequered && session.GetLeader() == mVehicle)
            session.OnLeaderLapEnd?.Invoke();
        mVehicle.analytics?.OnLapComplete(finished);
    }

    private void RegisterFastestLap(LapData finished)
    {
        fastestLap = finished;
        finished.normalizedTyreRemaining = mVehicle.setup.tyreSet.GetCondition();
        // The lap is already stored, so this is one-based: the third registered lap gives 3.
        lapOfFastestTime = lap;
        fastestLapTyre = mVehicle.setup.tyreSet;
        session.PostLapTime(mVehicle);
        // Outside a race a new best lap can change the order, so the standings are rebuilt before
        // the cars are informed.
        if (isRace) return;
        StandingsUpdater.UpdateStandings();
        session.InformVehiclesOfTheirStandings();
    }

    private void RecordCarStateAtLapEnd(LapData finished)
    {
        var performance = mVehicle.performance;
        finished.normalizedTyreRemaining = mVehicle.setup.tyreSet.GetCondition();
        finished.endLapFuelLapsRemaining = performance.fuel.GetFuelLapsRemainingFloat();
        finished.endLapEngineMode = performance.fuel.engineMode;
        finished.endLapDrivingStyle = performance.drivingStyleMode;
        finished.performanceTimeImpact = performance.CalculateCurrentPerformanceImpactCost();
        finished.lapModelTime =
            (float)SimulationLapTimeModel.EstimateLapTime(performance.currentPerformance, session.circuit).TotalSeconds;
        finished.estimatedLapTime = performance.estimatedBestLapTime + finished.performanceTimeImpact;
    }

    /// <summary>
    /// Writes all three flags, so marking a lap as one kind clears the others.
    /// </summary>
    private void MarkCurrentLap(bool isInLap = false, bool isOutLap = false, bool isFormationLap = false)
    {
        currentLap.isInLap = isInLap;
        currentLap.isOutLap = isOutLap;
        currentLap.isFormationLap = isFormationLap;
    }

    /// <summary>
    /// The seconds since the car crossed the start line, at most one simulation
    /// step. Used to rank cars that cross the line in the same step.
    /// </summary>
    private float GetTimeSinceStartLine()
    {
        var startLineGate = mVehicle.pathController.GetPathData(PathController.PathType.Track).gates[0];
        // Projects the offset from the gate onto the gate's normal, which ignores sideways
        // position. The speed is taken as at least 1, so a stationary car causes no division by
        // zero.
        var distance = SimVector3.Dot(mVehicle.transform.position - startLineGate.position, startLineGate.normal);
        return SimMathf.Clamp(distance / SimMathf.Max(mVehicle.speed, 1), 0, GameTimer.baseSimulationDeltaTime);
    }

    /// <summary>
    /// The car's place at the end of this lap: the number of cars
    /// that have completed the lap so far, including this one.
    /// </summary>
    private int GetPlaceAtLapEnd()
    {
        var count = 0;
        foreach (var vehicle in mVehicle.race.vehicleManager.vehicles)
            if (vehicle.timer.lap >= lap)
                count++;
        return count;
    }

    private float FindSectorTime(int sector)
    {
        if (!isRace && (currentLap.isOutLap || mVehicle.pathState.IsInPitlaneArea())) return 0f;
        // The previous lap's times stay in use until the first sector of this lap ends. After
        // that, sectors still to come read 0, which GetSectorStatus reports as NoStatus.
        if (!SimMathf.ApproximatelyZero(currentLap.sector[0])) return currentLap.sector[sector];
        if (!isRace && wasLastLapAnOutLap) return currentLap.sector[sector];
        return GetPreviousLapData()?.sector[sector] ?? 0f;
    }

    private float FindDeltaToBestSectors()
    {
        for (var i = sectorCount - 1; i >= 0; i--)
        {
            var best = session.GetFastestSectorTime(i);
            // Goes back from the last sector to the latest one that has both a current time and a
            // session best.
            if (!SimMathf.ApproximatelyZero(currentLap.sector[i]) && !SimMathf.ApproximatelyZero(best))
                return currentLap.sector[i] - best;
        }
        return 0f;
    }

    private RacingVehicle? FindCarAtPlace(int position)
    {
        var standings = session.standings;
        // Places start at 1 and list indexes at 0. Callers get null for a place that doesn't
        // exist.
        return position >= 1 && position <= standings.Count ? standings[position - 1] : null;
    }
}
