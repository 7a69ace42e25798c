/// <summary>
/// The current race as displays read it: standings, laps, flag and weather. This class makes no
/// decisions: the simulation or the match server reports what happens in the race.
/// </summary>
public sealed partial class SessionManager
{
    public enum EndCondition { Time, LapCount }

    /// <summary>The flags, with the same numbers as in the simulation.</summary>
    public enum Flag { None, Green, Yellow, Chequered, SafetyCar, VirtualSafetyCar, SafetyCarEnding }

    /// <summary>
    /// The finishing position that the sponsor asks for, and the reward for it. The position is 0 if no sponsor pays.
    /// </summary>
    public struct SessionTarget
    {
        public int position, reward;
    }

    /// <summary>
    /// These are plain delegate fields, so subscribe with +=; a plain = would drop the other
    /// subscribers. ClearReferences empties them, so subscribe again for each race.
    /// </summary>
    public Action? OnFastestLapChanged, OnLeaderLapEnd, FlagChanged, OnSessionStart, OnSessionEnd;
    public Action<Driver>? OnDriverEliminated;

    public readonly CommentaryManager commentaryManager = new();
    public readonly RadioMessagesManager radioMessageManager = new();
    public readonly RaceRules raceRules = new();
    public readonly RaceDirector raceDirector = new();
    public EventResultsManager eventResultsManager { get; private set; } = new();
    public DesignDataManager designDataManager { get; private set; } = new();

    /// <summary>Takes the player's orders for a race on this machine; null in an online race.</summary>
    public ILocallySimulatedRace? localRace;

    public CircuitScene? mCircuit;
    private Scene? mCircuitScene;
    private Championship? mChampionship;
    public RaceEventDetails? mEventDetails;
    private QualifyingManager mQualifyingManager = new();
    private EndCondition mEndCondition;
    private Flag mFlag;
    private string mMatchUniqueID = "";
    public int mLap, mLapCount;
    private float mFastestPitStop, mFlagDuration01;
    private GateInfo[]? mGateInfo;
    /// <summary>
    /// The standings property hands out this same list, which is refilled in place and never
    /// replaced. Code that keeps it sees later changes, and must not loop over it while the order
    /// is being updated.
    /// </summary>
    public readonly List<RacingVehicle> mStandings = [];
    private RacingVehicle? mFastestLapVehicle;
    /// <summary>
    /// Starts at the largest float so that the first reported lap counts as faster. For pit stops
    /// and sectors, 0 plays this role and means that there is no time yet.
    /// </summary>
    private float mFastestLapTime = float.MaxValue;
    private int mFastestLapVehicleID = -1;
    private readonly float[] mFastestSector = new float[SessionTimer.sectorCount];
    public float mNormalizedSessionTime;
    private bool mHasSessionEnded, mCircuitActiveDeferred;
    private SessionTarget mTarget;

    /// <summary>
    /// Follows the flag alone. EndSession itself doesn't change the flag, so this can still be true
    /// after the race has ended; hasSessionEnded tells the two cases apart.
    /// </summary>
    public bool isSessionActive => mFlag != Flag.None;
    public bool isSafetyCarFlag => mFlag is Flag.SafetyCar or Flag.VirtualSafetyCar;
    public bool isCircuitLoaded => mCircuit != null;
    public bool isCircuitActive => mCircuit != null && mCircuit.Node.IsSelfActive;
    public SessionDetails.SessionType sessionType => SessionDetails.SessionType.Race;
    public CircuitScene? circuit => mCircuit;
    public Championship championship => mChampionship!;

    /// <summary>
    /// The race's circuit, length, weather and rules; null until <see cref="SetChampionship"/> was called.
    /// </summary>
    public RaceEventDetails eventDetails => mEventDetails!;
    public Flag flag => mFlag;
    public float time => 0;
    public int lap => mLap;
    public int lapCount => mLapCount;
    public bool hasSessionEnded => mHasSessionEnded;

    /// <summary>All cars in the order of their places.</summary>
    public List<RacingVehicle> standings => mStandings;
    public EndCondition endCondition => mEndCondition;
    public SessionTarget target => mTarget;
    public float flagDuration01 => mFlagDuration01;
    public int fastestLapVehicleID { get => mFastestLapVehicleID; set => mFastestLapVehicleID = value; }
    public float fastestLapTime => mFastestLapTime;
    public float fastestPitStop => mFastestPitStop;

    /// <summary>The interface through which displays read this race.</summary>
    public IReadOnlyRace view => mView ??= new(this);
    /// <summary>
    /// Created on first use and dropped by ClearReferences, so displays must fetch the view again
    /// for a new race instead of keeping the old object.
    /// </summary>
    private LiveRaceView? mView;

    // ---- Start and end ----

    public void Start()
    {
        eventResultsManager = new();
        eventResultsManager.Start();
        designDataManager.Start();
        mQualifyingManager = new();
        mQualifyingManager.Start(raceRules);
        CircuitSceneRegistration.Register();
    }

    public void Destroy() => UnloadCircuitScene();

    /// <summary>
    /// Releases the race director's resources even when no circuit is loaded. With a circuit, the
    /// camera manager lets go of its references before the scene is unloaded. A second call finds
    /// mCircuit null and stops after the first step.
    /// </summary>
    public void UnloadCircuitScene()
    {
        raceDirector.UnloadResources();
        if (mCircuit == null) return;
        if (App.IsActive()) App.instance.sessionCameraManager?.ClearReferences();
        if (mCircuitScene != null) SceneLoader.Unload(mCircuitScene.Name);
        mCircuit = null;
        mCircuitScene = null;
    }

    /// <summary>
    /// The order matters: ClearReferences sets mCircuit to null, after which UnloadCircuitScene
    /// would return before it unloads the scene.
    /// </summary>
    public void OnReturnToFrontEnd()
    {
        RaceLoader.instance.UnloadRace();
        ClearReferences();
    }

    public void ClearReferences()
    {
        NullAllActions();
        mCircuit = null;
        mChampionship = null;
        mEventDetails = null;
        mGateInfo = null;
        mView = null;
        localRace = null;
        mStandings.Clear();
        mFastestLapVehicle = null;
        eventResultsManager.Reset();
        mFlag = Flag.None;
        Game.instance.player.team.ClearStoredRacingVehicles();
        ClearPointsAndPrizeTables();
    }

    public void NullAllActions()
    {
        OnFastestLapChanged = OnLeaderLapEnd = FlagChanged = OnSessionStart = OnSessionEnd = null;
        OnDriverEliminated = null;
    }

    // ---- Setting up a race ----

    public void SetChampionship(Championship inChampionship)
    {
        mChampionship = inChampionship;
        mEventDetails = inChampionship.GetCurrentEventDetails();
        OnEventDetailsUpdated();
    }

    /// <summary>
    /// Resets the lap counters from mEventDetails, which must not be null. OnLeaderLapEnd is raised
    /// before the reset, so its subscribers still read the old lap and lap count.
    /// </summary>
    public void OnEventDetailsUpdated()
    {
        if (mLap != 0) OnLeaderLapEnd?.Invoke();
        mLap = 0;
        mLapCount = mEventDetails!.lapCount;
        mNormalizedSessionTime = 0;
        if (mEventDetails.circuit != null) mQualifyingManager.SetupTyreQualifyingPowersForSession();
    }

    public void SetCircuit(CircuitScene inCircuitSceneScript, Scene? inCircuitScene)
    {
        mCircuit = inCircuitSceneScript;
        mCircuitScene = inCircuitScene;
        if (App.IsActive()) App.instance.sessionCameraManager?.OnCircuitSceneLoaded();
        SetCircuitActive(false);
    }

    /// <summary>
    /// Also overwrites the deferred state, so a value stored earlier with SetCircuitActiveDeferred
    /// is lost. Without a circuit, nothing happens and the deferred state is kept.
    /// </summary>
    public void SetCircuitActive(bool inActive)
    {
        if (mCircuit == null) return;
        mCircuitActiveDeferred = inActive;
        mCircuit.Node.SetActive(inActive);
        if (!inActive || mCircuitScene == null) return;
        SceneLoader.Active = mCircuitScene;

        // Switch off the cameras in the circuit's scene, which are only needed for editing it.
        foreach (var root in mCircuitScene.Roots)
        {
            // A root that holds a camera is switched off itself; under other roots, only the nodes
            // with cameras are. ToArray finishes the search before the first node is switched off.
            if (root.Get<Camera>() != null)
                root.SetActive(false);
            else
                foreach (var camera in root.GetAllBelow<Camera>().ToArray())
                    camera.Node.SetActive(false);
        }
    }

    /// <summary>
    /// Only remembers the state; ApplyCiruitActiveDeferred puts it into effect later.
    /// </summary>
    public void SetCircuitActiveDeferred(bool inActive) => mCircuitActiveDeferred = inActive;
    public void ApplyCiruitActiveDeferred() => SetCircuitActive(mCircuitActiveDeferred);

    public void OnRaceRulesLoaded() => raceDirector.Start();

    public void SetSponsorObjective()
    {
        if (Game.instance.player.team.GetPlayerData() is { } record) mTarget.position = record.sponsorObjective;
        if (Game.instance.player.playerChampionshipData?.currentSeries is { } series)
            mTarget.reward = series.SponsorBonus;
    }

    /// <summary>Clears what is left from the last race, and gives the teams their pit garages.</summary>
    public void PrepareForSession()
    {
        mStandings.Clear();
        mNormalizedSessionTime = 0;
        // Subscribers to these two have to register after this call. The other actions keep their
        // subscribers.
        OnFastestLapChanged = FlagChanged = null;
        mHasSessionEnded = false;
        mFlag = Flag.None;
        mFlagDuration01 = 0;
        if (mCircuit != null)
        {
            // The layout comes first because AssignTeamToPitGarage takes the garages from the
            // layout in use. In the reverse order, teams would be left with garages of the
            // previous layout.
            mCircuit.SetTrackLayout(mEventDetails!.circuit.Layout, false);
            // Read the circuit's camera views again. When the circuit
            // was loaded, they may have been read for another layout.
            if (App.IsActive()) App.instance.sessionCameraManager?.OnCircuitSceneLoaded();
            mCircuit.ClearPitGarageTeamAssignment();
            for (var i = 0; i < mChampionship!.teams.Count; i++)
                mCircuit.AssignTeamToPitGarage(i, mChampionship.teams[i]);
        }
        mFastestLapVehicle = null;
        mFastestLapVehicleID = -1;
        mFastestPitStop = 0;
        mFastestLapTime = float.MaxValue;
        Array.Clear(mFastestSector);
        mEventDetails!.weather.PrepareForSession();
        commentaryManager.OnSessionStart();
        radioMessageManager.OnSessionStart();
    }

    /// <summary>
    /// Makes one record for each gate of the track and starts it with the race's lap count. The
    /// circuit and the lap count must be known by then, so call this after SetCircuit and
    /// SetChampionship.
    /// </summary>
    public void PrepareTrackPaths()
    {
        var gates = mCircuit!.GetTrackPath().data.gates;
        mGateInfo = new GateInfo[gates.Count];
        for (var i = 0; i < mGateInfo.Length; i++)
        {
            mGateInfo[i] = new();
            if (mEventDetails!.sessionType == SessionDetails.SessionType.Race)
                mGateInfo[i].OnSessionStart(VehicleManager.GetMaxVehicleCount(), mLapCount);
        }
    }

    /// <summary>Puts the cars in the order in which they qualified.</summary>
    public void SetStandings()
    {
        mStandings.Clear();
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
        {
            vehicle.mStandingsPosition = eventResultsManager.GetQualifyingPosition(vehicle);
            mStandings.Add(vehicle);
        }
        UpdateStandings();
    }

    /// <summary>
    /// Takes the order as given and doesn't write it to the cars, so a later UpdateStandings sorts
    /// by their own mStandingsPosition again.
    /// </summary>
    public void SetStandings(IEnumerable<RacingVehicle> inStandings)
    {
        // The copy is needed because inStandings may be mStandings itself or a query over it,
        // which Clear would empty.
        RacingVehicle[] copy = [.. inStandings];
        mStandings.Clear();
        mStandings.AddRange(copy);
    }

    public void StartSession()
    {
        OnSessionStart?.Invoke();
        mCircuit?.CalculateChevrons();
        Game.instance.player.team.ClearStoredRacingVehicles();
        raceDirector.StartSession();
        TallyhornManager.OnMatchStart();
    }

    public void SetEndCondition(EndCondition inCondition) => mEndCondition = inCondition;
    public void SetMatchUniqueID(string inMatchUUID) => mMatchUniqueID = inMatchUUID;

    // ---- Updates from the race ----

    public void UpdateSessionTime(int inLap, int inLapCount, float inNormalizedSessionTime)
    {
        // Raised for a change in either direction, and before the new values are stored: when lap
        // 4 becomes 5, subscribers still read 4.
        if (inLap != mLap) OnLeaderLapEnd?.Invoke();
        mLap = inLap;
        mLapCount = inLapCount;
        mNormalizedSessionTime = inNormalizedSessionTime;
    }

    public void UpdateSessionFlag(Flag inFlag, float inDuration01)
    {
        // Stored even if the flag stays the same, because the duration can change under one flag.
        // FlagChanged is raised only for a new flag, with both values already in place.
        mFlagDuration01 = inDuration01;
        if (inFlag == mFlag) return;
        mFlag = inFlag;
        FlagChanged?.Invoke();
    }

    public void PostFastestLap(float inTime, int inID)
    {
        // An equal time doesn't take the record, so the car that drove it first keeps it.
        if (inTime >= mFastestLapTime) return;
        mFastestLapTime = inTime;
        mFastestLapVehicleID = inID;
        OnFastestLapChanged?.Invoke();
    }

    /// <summary>
    /// Forgets the fastest lap. Call after a gap in the updates, during which a car may have driven a faster one.
    /// </summary>
    public void ClearFastestLap()
    {
        mFastestLapVehicle = null;
        mFastestLapVehicleID = -1;
        mFastestLapTime = 0;
    }

    public void PostPitStopTime(RacingVehicle inVehicle, float inTime)
    {
        // With stops of 2.8, 3.1 and 2.5, the stored value goes from 0 to 2.8, stays there, and
        // then becomes 2.5.
        if (mFastestPitStop == 0 || inTime < mFastestPitStop) mFastestPitStop = inTime;
    }

    public void PostSectorTime(RacingVehicle inVehicle, int inSector, float[] inTime)
    {
        if (inTime[inSector] < mFastestSector[inSector] || MathsUtility.ApproximatelyZero(mFastestSector[inSector]))
            mFastestSector[inSector] = inTime[inSector];
    }

    public void SetVehicleWithFastestLap(RacingVehicle? inVehicle) => mFastestLapVehicle = inVehicle;

    // ---- Frame by frame ----

    public void OnUpdate()
    {
        commentaryManager.OnUpdate();
        radioMessageManager.OnUpdate();
        raceDirector.OnUpdate();
    }

    /// <summary>
    /// While there is no flag, only the circuit is updated. EndSession comes before the cars learn
    /// their neighbours, so they get the final order. After the end, the weather stands still but
    /// the neighbours are still updated.
    /// </summary>
    public void SimulationUpdate()
    {
        if (mFlag != Flag.None)
        {
            if (HaveAllCarsFinished()) EndSession();
            InformVehiclesOfTheirStandings();
            if (!mHasSessionEnded) mEventDetails!.weather.SimulationUpdate(mNormalizedSessionTime);
        }
        mCircuit?.SimulationUpdate();
    }

    /// <summary>
    /// Whether all cars have finished. A retired car counts as finished as soon as all cars ahead of it have finished.
    /// </summary>
    private bool HaveAllCarsFinished()
    {
        // Goes from the leader backwards and stops at the first car still racing. If the first car
        // has finished, the second has retired and the third is running, the second is marked as
        // finished and the result is false. A retired car behind the running one stays unmarked
        // for now. An empty list gives false, so a race can't end before its cars are in the
        // standings.
        foreach (var vehicle in mStandings)
        {
            var data = vehicle.vehicleData;
            if (data.hasSeenChequeredFlag) continue;
            if (!data.isRetired) return false;
            data.hasSeenChequeredFlag = true;
        }
        return mStandings.Count > 0;
    }

    private void InformVehiclesOfTheirStandings()
    {
        // Each car first clears its own behind, and the next car then fills it in. With A, B and
        // C, B sets A.behind, C sets B.behind, and C keeps null.
        for (var i = 0; i < mStandings.Count; i++)
        {
            var vehicle = mStandings[i];
            vehicle.leader = mStandings[0];
            vehicle.ahead = i > 0 ? mStandings[i - 1] : null;
            vehicle.behind = null;
            if (i > 0) mStandings[i - 1].behind = vehicle;
        }
    }

    /// <summary>
    /// List.Sort isn't stable, so cars with the same mStandingsPosition may swap places with each
    /// other.
    /// </summary>
    public void UpdateStandings() =>
        mStandings.Sort(static (a, b) => a.mStandingsPosition.CompareTo(b.mStandingsPosition));

    /// <summary>Applies the last reported place of every car, even if it is still queued to be shown later.</summary>
    public void ApplyLastReportedPlaces()
    {
        // The list is sorted once, after the loop, because sorting it inside the loop would change
        // it during the enumeration and throw.
        foreach (var vehicle in mStandings) vehicle.ApplyLatestStandingsPlace();
        UpdateStandings();
    }

    public void EndSession()
    {
        // SimulationUpdate calls this again on each update after the last car has finished. The
        // guard keeps OnSessionEnd to one call per race, until PrepareForSession resets it.
        if (mHasSessionEnded) return;
        ApplyLastReportedPlaces();
        mHasSessionEnded = true;
        OnSessionEnd?.Invoke();
        // Cleared after OnSessionEnd, so its subscribers can still read gate times. The race state
        // called next gets null from GetGateTimer.
        mGateInfo = null;
        if (Game.instance.stateManager.currentState is IRaceInProgressState race) race.OnSessionEnd();
    }

    public void SetSessionEnding() { }

    // ---- Queries ----

    public RacingVehicle? GetLeader() => mStandings.Count > 0 ? mStandings[0] : null;

    public Driver? GetPlayerDriver(int inCarID) =>
        mStandings.Find(vehicle => vehicle.carID == inCarID && vehicle.driver.IsPlayersDriver())?.driver;

    public RacingVehicle? GetTeamMate(RacingVehicle inVehicle) =>
        mStandings.Find(other =>
            other.driver != inVehicle.driver && other.driver.GetSimTeamData() == inVehicle.driver.GetSimTeamData());

    /// <param name="inPosition">Counted from 0.</param>
    public IPerson? GetDriverInPosition(int inPosition) =>
        mStandings.Count > 0
            ? mStandings[inPosition].driver
            : eventResultsManager.GetQualifyingResult(inPosition)?.driver;

    /// <summary>
    /// Compares the places stored in the cars, not their indices in the list. A team without a car
    /// in the standings gives int.MaxValue, which callers have to expect.
    /// </summary>
    public int GetHighestRankedDriverPositionForTeam(SimulationTeamData? inTeam)
    {
        var best = int.MaxValue;
        foreach (var vehicle in mStandings)
            if (vehicle.driver.GetSimTeamData() == inTeam)
                best = Math.Min(best, vehicle.mStandingsPosition);
        return best;
    }

    /// <summary>
    /// The index counts from 0, so index 4 gives position 5. Without a player's car, the result is
    /// the number of cars, which is the last place, or 0 for an empty list.
    /// </summary>
    public int GetPositionOfHighestPlacedPlayerDriver() =>
        mStandings.FindIndex(vehicle => vehicle.driver.IsPlayersDriver()) is >= 0 and var index
            ? index + 1
            : mStandings.Count;

    /// <summary>
    /// Also true if no car belongs to the player, since then no car contradicts it.
    /// </summary>
    public bool HaveBothPlayerVehicleFinished() =>
        mStandings.TrueForAll(vehicle => vehicle.vehicleData.hasSeenChequeredFlag || !vehicle.driver.IsPlayersDriver());

    /// <summary>
    /// More than one lap must remain: in a race of 10 laps, lap 8 still allows it with 2 left, but
    /// lap 9 doesn't with 1 left.
    /// </summary>
    public bool CanPlayerForfeitRace() => Game.instance.titleDataManager.IsFeatureActive(FeatureToggle.ForfeitRace)
        && isSessionActive && !mHasSessionEnded && GetLapsRemaining() > 1
        && MultiplayerClient.instance.data.mGameMode is GameModes.Championship or GameModes.Exhibition
            or GameModes.PlayWithFriends
        && (Game.instance.stateManager.IsInState(EGameState.MultiplayerRaceState)
            || Game.instance.stateManager.IsInState(EGameState.LocalSimRaceState));

    /// <summary>
    /// The id decides, and the stored vehicle is only a cache. A vehicle given to
    /// SetVehicleWithFastestLap is therefore dropped if its id differs, and the standings are
    /// searched instead; the result is null if the car isn't there.
    /// </summary>
    public RacingVehicle? GetVehicleWithFastestLap() => mFastestLapVehicle?.id == mFastestLapVehicleID
        ? mFastestLapVehicle
        : mFastestLapVehicle = mStandings.Find(vehicle => vehicle.id == mFastestLapVehicleID);

    public float GetFastestSectorTime(int inSector) => mFastestSector[inSector];

    /// <summary>
    /// The lap is 0 until the first update, which is shown as lap 1.
    /// </summary>
    public string GetCurrentLapAndCounter() => Localisation.Format(Texts.LapOfLaps, Math.Max(mLap, 1), mLapCount);

    /// <returns>The times at which cars have passed this gate, a point along the lap; null outside a race.</returns>
    public GateInfo? GetGateTimer(int inGateID) => mGateInfo?[inGateID];

    /// <summary>
    /// Null before PrepareTrackPaths and again after EndSession.
    /// </summary>
    public GateInfo? GetStartFinishGate() => mGateInfo?[0];
    public int GetLapsRemaining() => mLapCount - mLap;
    public float GetNormalizedSessionTime() => mNormalizedSessionTime;
    public float GetSessionDuration() => GetRaceDuration();
    public float GetRaceDuration() => mLapCount * 120f;
    public bool IsTimerRunning() => mFlag is Flag.Green or Flag.Yellow or Flag.SafetyCar or Flag.VirtualSafetyCar;
    public bool IsSessionEnding() => mFlag == Flag.Chequered;
    public bool IsFirstPlayerEvent() => false;

    public int GetTyreQualifyingBoost(TyreSet.Compound inCompound) =>
        mQualifyingManager.GetTyreQualifyingBoost(inCompound);

    public bool isDifferentMatchUniqueID(string inMatchUUID) => inMatchUUID != mMatchUniqueID;
    public string GetMatchUniqueIDString() => mMatchUniqueID;
    /// <summary>
    /// Different ids can give the same number, and the cast can make it negative. To tell matches
    /// apart, use isDifferentMatchUniqueID, which compares the whole string.
    /// </summary>
    public int GetMatchUniqueID() => unchecked((int)Career.Dice.Hash(mMatchUniqueID));
}

/// <summary>
/// A state of the game in which a race runs. <see cref="OnSessionEnd"/> is called when the last car has finished.
/// </summary>
public interface IRaceInProgressState
{
    /// <summary>
    /// EndSession calls this after the subscribers of its own OnSessionEnd action, when the final
    /// places are applied and hasSessionEnded is already true.
    /// </summary>
    void OnSessionEnd();
}
