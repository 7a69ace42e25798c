namespace VLTShared;

/// <summary>
/// A car's strategy: whether it races on, heads for its pit box or returns to the garage.
/// A computer-driven car follows its pit plan, a player's car follows the player's orders.
/// </summary>
public partial class SessionStrategy
{
    public enum Status
    {
        NoActionRequired = 0, Pitting = 1, ReturningToGarage = 2, WaitingForSetupCompletion = 3, PitThruPenalty = 4,
    }

    public enum PitStrategy { Safe = 0, Balanced = 1, Fast = 2 }

    public enum PitOrder { Tyres = 0, Refuel = 1, CancelPit = 2, FixCondition = 3 }

    public enum TeamOrders { Race = 0, AllowTeamMateThrough = 1 }

    public static readonly RaceTraitShared.TraitBonus[] positivePitTraits =
    [
        RaceTraitShared.TraitBonus.PIT_FUEL_PCT,
        RaceTraitShared.TraitBonus.PIT_PCT,
        RaceTraitShared.TraitBonus.PIT_REPAIR_PCT,
        RaceTraitShared.TraitBonus.PIT_TIME,
        RaceTraitShared.TraitBonus.PIT_TYRE_PCT,
        RaceTraitShared.TraitBonus.PASSIVE_PIT_REPAIR,
    ];

    /// <summary>How many gates before the pit-lane entry the computer decides whether to stop.</summary>
    private const int TrackGatesFromPitDecisionToEntry = 10;

    private RacingVehicle mVehicle = null!;
    private Status mStatus = Status.NoActionRequired;
    private Status mQueuedStatus = Status.NoActionRequired;
    private Status mPreviousStatus = Status.NoActionRequired;
    private PitStrategy mPitStrategy = PitStrategy.Balanced;
    private TeamOrders mTeamOrders = TeamOrders.Race;
    private readonly List<PitOrder> mPitOrders = [];
    private readonly List<TyreSet.Compound> mTyreHistory = [];
    private bool mUsedTeamOrders;
    private int mOrderedLapCount;
    private int mPitlaneDriveTrough;
    private readonly SessionStints.ReasonForStint mReasonForPreviousPit = SessionStints.ReasonForStint.None;
    private readonly StrategyMistakes mStrategyMistakes = new();
    private readonly AIPitPlan mPitPlan = new();

    private RaceManager mRace = null!;
    private SessionManager mSession = null!;
    private TargetPointSteeringBehaviour mTargetPointBehaviour = null!;

    public Status status => mStatus;
    public PitStrategy pitStrategy => mPitStrategy;
    public List<TyreSet.Compound> tyreHistory => mTyreHistory;
    public TeamOrders teamOrders => mTeamOrders;
    public List<PitOrder> pitOrders => mPitOrders;
    public bool isServingPitLanePenalty => mPitlaneDriveTrough > 0;
    public Status previousStatus => mPreviousStatus;
    public bool usedTeamOrders => mUsedTeamOrders;
    public SessionStints.ReasonForStint reasonForPreviousPit => mReasonForPreviousPit;
    public float tyreWearChassisImpact => mTyreWearLapCountChassisImpact;
    public StrategyMistakes strategyMistakes => mStrategyMistakes;
    public AIPitPlan pitPlan => mPitPlan;

    /// <summary>
    /// After how many laps of a practice or qualifying run the car returns to the garage; 0 for no such order.
    /// </summary>
    public int orderedLapCount
    {
        get => mOrderedLapCount;
        set => mOrderedLapCount = value;
    }

    private bool isOnTrackPath => mVehicle.pathController.currentPathType == PathController.PathType.Track;
    private bool isOnPitboxEntry => mVehicle.pathController.currentPathType == PathController.PathType.PitboxEntry;
    private bool isRace => mSession.sessionType == SessionDetails.SessionType.Race;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        mRace = RaceManager.instance;
        mSession = mRace.sessionManager;
        mTargetPointBehaviour = inVehicle.steeringManager.GetBehaviour<TargetPointSteeringBehaviour>()!;
        SetChassisTyreImpact();
        SetOfferedTyreCompounds();
        mStrategyMistakes.OnStart(inVehicle.player.GetTeam().strategyType);
    }

    public void OnLoad() { }

    /// <summary>Sets the status. Ignored for a car that is returning to its garage or has been eliminated.</summary>
    public void SetStatus(Status inStatus)
    {
        if (mStatus == Status.ReturningToGarage || mVehicle.behaviourManager.isEliminated) return;

        if (inStatus == Status.NoActionRequired && !isOnPitboxEntry && isServingPitLanePenalty &&
            mSession.flag == SessionManager.Flag.Green)
            inStatus = Status.PitThruPenalty;
        if (inStatus == Status.WaitingForSetupCompletion) RefreshPitOrders();

        mPreviousStatus = mStatus;
        mStatus = inStatus;

        if (inStatus == Status.ReturningToGarage)
            DriveTowardsGarage();
        else if (inStatus == Status.Pitting)
            mTargetPointBehaviour.SetTargetPath(PathController.PathType.PitlaneEntry);
        else
            mTargetPointBehaviour.ClearTarget();

        if (mStatus == Status.ReturningToGarage && !mVehicle.behaviourManager.isOutOfRace)
        {
            mVehicle.behaviourManager.ChangeBehaviour(AIBehaviourStateManager.Behaviour.InOutLap);
            mVehicle.timer.MarkCurrentLapAsInLap();
        }
    }

    public void SimulationUpdate()
    {
        if (mQueuedStatus != Status.NoActionRequired && isOnTrackPath) ApplyQueueOrders();

        switch (mStatus)
        {
            case Status.NoActionRequired:
                if (ShouldReturnToGarage()) ReturnToGarage();
                break;
            case Status.Pitting:
                if (mSession.flag == SessionManager.Flag.Chequered) CancelPit();
                break;
            case Status.ReturningToGarage
                when isOnTrackPath && mTargetPointBehaviour.state == TargetPointSteeringBehaviour.State.None:
                DriveTowardsGarage();
                break;
            case Status.WaitingForSetupCompletion:
                WaitForSetupCompletion();
                break;
            case Status.PitThruPenalty:
                if (isOnTrackPath && mTargetPointBehaviour.state == TargetPointSteeringBehaviour.State.None)
                    mTargetPointBehaviour.SetTargetPath(PathController.PathType.PitlaneEntry);
                break;
        }
    }

    /// <summary>
    /// Sends the car towards its garage. A car that has already passed
    /// its garage leaves the pits and drives another lap first.
    /// </summary>
    private void DriveTowardsGarage()
    {
        if (isOnTrackPath)
            mTargetPointBehaviour.SetTargetPath(PathController.PathType.PitlaneEntry);
        else if (mVehicle.pathController.currentPathType == PathController.PathType.Pitlane)
            mTargetPointBehaviour.SetTargetPath(PathController.PathType.GarageEntry);
    }

    private bool ShouldReturnToGarage() =>
        (!isRace && (mVehicle.performance.fuel.IsOutOfFuel() || HasCompletedOrderedLapCount())) ||
        (mVehicle.timer.hasSeenChequeredFlag && !mVehicle.behaviourManager.isOutOfRace);

    public void WaitForSetupCompletion()
    {
        if (mVehicle.setup.state != SessionSetup.State.Setup) return;
        _finishedServiceCount++;
        SendOutOnTrack();
        SetStatus(Status.NoActionRequired);
    }

    public void SendOutOnTrack()
    {
        // Only a car in the garage has to be sent out. A car in its
        // pit box leaves by itself as soon as the crew has finished.
        if (mVehicle.pathState.IsInState(PathStateManager.StateType.Garage))
            mVehicle.pathState.ChangeState(PathStateManager.StateType.GarageExit);
    }

    public void ReturnToGarage() => SetStatus(Status.ReturningToGarage);

    public void SetToNoActionRequired() => SetStatus(Status.NoActionRequired);

    public bool IsGoingToPit() => mStatus is Status.Pitting or Status.ReturningToGarage;

    public bool HasPitOrder(PitOrder pitOrder) => mPitOrders.Contains(pitOrder);

    public bool HasCompletedOrderedLapCount() => mOrderedLapCount != 0 && mOrderedLapCount == mVehicle.timer.lap;

    public void LogTyreToHistory() => mTyreHistory.Add(mVehicle.setup.tyreSet.GetCompound());

    public void SetPitStrategy(PitStrategy inStrategy) => mPitStrategy = inStrategy;

    public void OnEnterGate(int inGateID, PathData.GateType inGateType)
    {
        if (!isRace) return;
        if (inGateType == PathData.GateType.Sector) UpdateDrivingStyleAndEngineModes();

        // Once a lap, checks whether a computer-driven car needs to pit. DoesVehicleNeedToPit counts the
        // laps by its calls, so it is also called for a car that is already on its way to the pits.
        if (inGateID == mSession.circuit.pitlaneEntryTrackPathID - TrackGatesFromPitDecisionToEntry && isOnTrackPath &&
            mSession.raceRules.IsRuleActive(RaceRules.RuleType.Pitting) && mVehicle.player.LetAIDecisionMaking() &&
            DoesVehicleNeedToPit() && !IsGoingToPit())
            PlanPitstop();
    }

    public bool DoesVehicleNeedToPit()
    {
        if (mVehicle.behaviourManager.isOutOfRace || !mVehicle.timer.hasCrossedStartLine) return false;
        return mPitPlan.IsReadyToPit() || IsFuelTooLowForNextLap();
    }

    private int lapsAfterCurrentLap => mSession.lapCount - mVehicle.timer.lap - 1;

    /// <summary>
    /// Whether the fuel won't last another lap. The pit plan only considers
    /// tyres, but a small tank can be empty before the next planned stop.
    /// </summary>
    private bool IsFuelTooLowForNextLap()
    {
        var fuel = mVehicle.performance.fuel;
        return mSession.raceRules.IsRuleActive(RaceRules.RuleType.Refuelling) && lapsAfterCurrentLap > 0 &&
            fuel.GetFuelLapsRemainingAtPit() < fuel.GetFuelBurnRate(fuel.GetBestEngineModeForFuelRecovery());
    }

    public void PlanPitstop()
    {
        if (mVehicle.behaviourManager.isOutOfRace) return;

        SetAIPitOrder(PitOrder.Tyres);
        if (mSession.raceRules.IsRuleActive(RaceRules.RuleType.Refuelling)) SetAIPitOrder(PitOrder.Refuel);
        if (mVehicle.performance.carCondition.IsConditionGoingToRunOutBeforeSessionEnd())
            SetAIPitOrder(PitOrder.FixCondition);

        mPitStrategy = SimRandomUtility.GetRandom01() switch
        {
            < 0.1f => PitStrategy.Fast,
            < 0.4f => PitStrategy.Safe,
            _ => PitStrategy.Balanced,
        };
        Pit();
    }

    public void SetAIPitOrder(PitOrder pitOrder)
    {
        mPitOrders.Add(pitOrder);
        switch (pitOrder)
        {
            case PitOrder.Tyres:
                SetAITargetTyres();
                break;
            case PitOrder.Refuel:
                mVehicle.setup.SetTargetFuelLevel(1.15f * lapsAfterCurrentLap + 0.7f);
                break;
            case PitOrder.FixCondition:
                mVehicle.setup.SetTargetCarRepair(true);
                break;
            case PitOrder.CancelPit:
                CancelPit();
                break;
        }
    }

    /// <summary>
    /// Sets the tyres for the next stop according to the pit plan.
    /// If the plan has no further tyres, the current choice stays.
    /// </summary>
    public void SetAITargetTyres()
    {
        if (mPitPlan.GetNextTyreSet() is { } tyres) mVehicle.setup.SetTargetTyres(tyres);
    }

    public void Pit()
    {
        mVehicle.setup.OnPitQueued();
        SetStatus(Status.Pitting);
    }

    /// <summary>
    /// Call when the safety car comes out. A computer-driven car that is short of tyres or fuel for
    /// the rest of the race stops now, because a pit stop costs less time behind the safety car.
    /// </summary>
    public void OnSafetyCarEvent()
    {
        if (!mVehicle.player.LetAIDecisionMaking() || IsGoingToPit() || !isOnTrackPath) return;

        var distanceLeft = SimMathf.Clamp01(1 - mVehicle.pathController.GetRaceDistanceTraveled01()) * mSession.lapCount
            *
            GameUtility.MilesToMeters(mSession.eventDetails.circuit.trackLengthMiles);
        var tyres = mVehicle.setup.tyreSet;
        var fuel = mVehicle.performance.fuel;
        var needsTyres = tyres.GetCondition() < 0.35f && distanceLeft > tyres.GetOptimalTyreDistance();
        var needsFuel = mSession.raceRules.IsRuleActive(RaceRules.RuleType.Refuelling) &&
            fuel.GetNormalisedFuelLevel() < 0.35f && fuel.GetFuelDistance() < distanceLeft;
        if ((needsTyres && mPitPlan.TryPlanEarlierPitStop()) || needsFuel) PlanPitstop();
    }

    public void OnFlagChanged(SessionManager.Flag inFlag, SessionManager.Flag inPreviousFlag)
    {
        if (inFlag == SessionManager.Flag.Green)
        {
            if (!isOnPitboxEntry && isServingPitLanePenalty) SetStatus(Status.PitThruPenalty);
        }
        else if (mStatus == Status.PitThruPenalty && isOnTrackPath)
        {
            SetStatus(Status.NoActionRequired);
        }
        if (IsAnySafetyCarFlag(inFlag) || IsAnySafetyCarFlag(inPreviousFlag)) UpdateDrivingStyleAndEngineModes();
    }

    private static bool IsAnySafetyCarFlag(SessionManager.Flag inFlag) => inFlag is SessionManager.Flag.SafetyCar or
        SessionManager.Flag.VirtualSafetyCar or SessionManager.Flag.SafetyCarEnding;

    public void UpdateDrivingStyleAndEngineModes()
    {
        if (!mVehicle.player.LetAIDecisionMaking()) return;

        var performance = mVehicle.performance;
        if (!mVehicle.pathState.IsInPitlaneArea() && !mVehicle.timer.hasSeenChequeredFlag)
        {
            performance.drivingStyle.SetRacingAIDrivingStyle();
            performance.fuel.SetRacingAIEngineMode();
            if (!IsAnySafetyCarFlag(mSession.flag)) return;
        }
        performance.drivingStyle.SetDrivingStyle(DrivingStyle.Conserve);
        performance.fuel.SetEngineMode(EngineMode.Low, false);
    }

    public void OnExitPitlane()
    {
        mPitOrders.Clear();
        if (mStatus == Status.PitThruPenalty && mPitlaneDriveTrough > 0) mPitlaneDriveTrough--;
        SetStatus(Status.NoActionRequired);
        mPitPlan.MoveToNextStint();
    }

    /// <summary>
    /// Cancels the pit stop. A car with worn-out tyres comes in anyway, unless the race ends with this lap.
    /// </summary>
    public void CancelPit()
    {
        if (SimMathf.ApproximatelyZero(mVehicle.setup.tyreSet.GetCondition())
            && mSession.flag != SessionManager.Flag.Chequered)
            return;
        mPitOrders.Clear();
        SetStatus(Status.NoActionRequired);
    }

    public void RefreshPitOrders()
    {
        // The list can shrink in this loop, because CancelPit clears it.
        for (var i = 0; i < mPitOrders.Count; i++)
            if (mPitOrders[i] == PitOrder.CancelPit)
                CancelPit();
    }

    public void SetTeamOrders(TeamOrders newTeamOrders)
    {
        if (newTeamOrders == mTeamOrders) return;
        mTeamOrders = newTeamOrders;
        mUsedTeamOrders = true;
        mVehicle.analytics?.OnTeamOrder(newTeamOrders);
    }

    public void PitLaneDriveTrough()
    {
        mPitlaneDriveTrough++;
        if (mStatus == Status.NoActionRequired && mSession.flag == SessionManager.Flag.Green)
            SetStatus(Status.PitThruPenalty);
    }

    /// <summary>
    /// Stores a status that the car gets as soon as it is on the track and has nothing else to do. Returns
    /// false and stores nothing if its current status isn't one of <paramref name="inAllowedCurrentStatuses"/>.
    /// </summary>
    public bool QueueStatus(Status inStatus, IReadOnlyList<Status> inAllowedCurrentStatuses)
    {
        if (!inAllowedCurrentStatuses.Contains(mStatus)) return false;
        mQueuedStatus = inStatus;
        return true;
    }

    public void ApplyQueueOrders()
    {
        if (mStatus != Status.NoActionRequired || mQueuedStatus == Status.NoActionRequired) return;
        SetStatus(mQueuedStatus);
        RemoveQueuedOrder();
    }

    public void RemoveQueuedOrder() => mQueuedStatus = Status.NoActionRequired;

    public bool HasQueuedOrderToPit() => mQueuedStatus is Status.Pitting or Status.ReturningToGarage;

    public float CalculateMinimumDistanceRequiredForNextValidPitEntry()
    {
        var track = mSession.circuit.GetTrackPath().data;
        var lastPitDecisionGateID =
            PathUtility.WrapIndex(mSession.circuit.pitlaneEntryTrackPathID - 5, track.gateCount);
        var path = mVehicle.pathController.GetCurrentPathData();
        var previousGateID = mVehicle.pathController.GetPreviousGate()?.id ?? 0;
        return PathUtility.GetDistanceBetweenGates(path, previousGateID,
                Math.Min(lastPitDecisionGateID, path.gateCount - 1)) +
            PathUtility.GetDistanceBetweenGates(track, lastPitDecisionGateID, 0) + track.length;
    }
}
