using SkiaSharp;

/// <summary>
/// A car's state in the race: laps, tyres, fuel, condition and orders, as displays, commentary and radio read them.
/// </summary>
public sealed class MultiplayerVehicleData
{
    public TyreSet tyreSet = new();
    public float carConditionNormalized;

    /// <summary>
    /// The number of completed laps. It decreases only if the game
    /// has counted a lap too early because updates were missing.
    /// </summary>
    public int currentLap;
    public int currentSector, lastPitStopLap, stops;
    public int engineMode = (int)EngineMode.Medium, drivingStyle = (int)DrivingStyle.Neutral;
    public bool hasSeenChequeredFlag, hasCrossedStartLine;
    public readonly Fuel fuel = new();
    public float ERSCharge01;
    public ERSController.Mode ERSMode;
    public AttackModeController.Mode attackMode;
    public float attackModeCharge01;
    public FanBoostController.Mode fanBoostMode;
    public float fanBoostTime01 = 1;
    public Behaviour mCurrentBehaviour = Behaviour.Count;
    public SessionStrategy.Status currentStrategyStatus;
    public float fastestLapTime = float.MaxValue, currentLapTime;
    public int standingsPosition;
    public float sessionTime, lastLapTime;

    /// <summary>The number of the lap whose time is <see cref="lastLapTime"/>.</summary>
    public int lastLap;
    public int teamOrders;

    /// <summary>Seconds that the ordered pit stop will take: in total, and for tyres, fuel and repair.</summary>
    public float totalPitTime, tyrePitTime, fuelPitTime, repairTimeImpact;

    /// <summary>The tyres ordered for the next stop; <c>Count</c> if none are.</summary>
    public int targetCompound = (int)TyreSet.Compound.Count;
    public float targetFuelNormalized;

    private RacingVehicle? mVehicle;

    /// <summary>When the match server sent the strategy status that is on screen, by its clock.</summary>
    private double mStrategyStatusTime;

    public void Start(RacingVehicle inVehicle)
    {
        mVehicle = inVehicle;
        tyreSet = TyreSet.CreateTyreSet(TyreSet.Compound.Soft);
        fuel.Start(inVehicle);
    }

    public void OnSessionStart()
    {
        currentLap = lastLap = standingsPosition = lastPitStopLap = stops = 0;
        fuel.SetFuelTankCapacity();
        hasSeenChequeredFlag = hasCrossedStartLine = false;
        sessionTime = lastLapTime = currentLapTime = 0;
    }

    public void SimulationUpdate()
    {
        if (Game.instance.sessionManager.isSessionActive && !hasSeenChequeredFlag && !isRetired)
            sessionTime += GameTimer.simulationDeltaTime;
    }

    // ---- Updates from both online and local races ----

    public void UpdateTyreSet(TyreSet.Compound inCompound, float inCondition)
    {
        if (tyreSet.mCompound != inCompound) tyreSet = TyreSet.CreateTyreSet(inCompound);
        tyreSet.SetCondition(inCondition);
    }

    public void UpdateCurrentLap(int inCurrentLap) => currentLap = Math.Max(currentLap, inCurrentLap);

    public void SetCurrentBehaviour(Behaviour inBehaviour)
    {
        if (inBehaviour == mCurrentBehaviour) return;
        OnBehaviourChanged(inBehaviour);
        mCurrentBehaviour = inBehaviour;
    }

    private void OnBehaviourChanged(Behaviour inBehaviour)
    {
        if (inBehaviour == Behaviour.Eliminated && mVehicle != null)
            Game.instance.sessionManager.raceDirector.eliminationModeDirector.TryEliminateDriver(mVehicle);
    }

    /// <summary>Updates the car's tyres, fuel and condition.</summary>
    public void UpdateTyresFuelAndCondition(RegularNetworkState inState)
    {
        UpdateTyreSet((TyreSet.Compound)inState.tyreCompound, inState.tyreCondition);
        fuel.fuelLapCount = inState.fuelLapCount;
        fuel.fuelLapDelta = inState.fuelLapDelta;
        carConditionNormalized = inState.carConditionNormalized;
    }

    public void UpdateHasStartedAndFinished(RegularNetworkState inState)
    {
        hasSeenChequeredFlag = inState.hasSeenChequeredFlag;
        hasCrossedStartLine = inState.hasCrossedStartLine;
    }

    public void UpdateLaps(RegularNetworkState inState)
    {
        currentLapTime = inState.currentLapTime;
        lastLap = inState.currentLap;
        lastLapTime = inState.lastLapTime;
        currentSector = inState.currentSector;
        UpdateCurrentLap(inState.currentLap);
        // After the game's clock is set back, an update from before the stop is shown again. Ignore
        // its older lap, because the stop would otherwise count twice.
        if (inState.lastPitStopLap > lastPitStopLap)
        {
            stops++;
            lastPitStopLap = inState.lastPitStopLap;
        }
        if (lastLapTime > 0)
        {
            fastestLapTime = Math.Min(lastLapTime, fastestLapTime);
            if (mVehicle != null) Game.instance.sessionManager.PostFastestLap(lastLapTime, mVehicle.id);
        }
        fuel.isFuelLocked = inState.isFuelLocked;
    }

    /// <summary>Updates how long the ordered pit stop will take.</summary>
    public void UpdatePitStop(MSG_ORDER_PitData_Acknowledgement inStop)
    {
        totalPitTime = inStop.totalPitTime;
        tyrePitTime = inStop.tyrePitTime;
        fuelPitTime = inStop.fuelPitTime;
        repairTimeImpact = inStop.repairTimeImpact;
        targetCompound = inStop.tyreCompound;
        targetFuelNormalized = inStop.targetFuelLevel;
    }

    // ---- From the match server: ignored while an order of the player is newer ----

    private bool CanUpdateStateForMultiplayerOrder(double serverUpdateTime, MultiplayerOrder.Group inGroup)
    {
        if (mVehicle?.driver.IsPlayersDriver() != true) return true;
        var orders = MultiplayerClient.instance.network.orders;
        return orders.GetMostRecentEntry(inGroup, mVehicle.id) == null
            && !(orders.GetLastAckedEntry(inGroup, mVehicle.id)?.timeOfConfirmation >= serverUpdateTime);
    }

    public void UpdateEngineModeAndDrivingStyle(double serverUpdateTime, int inEngineMode, int inDrivingStyle,
        int inTeamOrders)
    {
        if ((engineMode, drivingStyle, teamOrders) == (inEngineMode, inDrivingStyle, inTeamOrders)
            || !CanUpdateStateForMultiplayerOrder(serverUpdateTime, MultiplayerOrder.Group.Strategy))
            return;
        UpdateEngineModeAndDrivingStyleTutorialSim(inEngineMode, inDrivingStyle, inTeamOrders);
        mVehicle!.targetVehicleData.engineMode = inEngineMode;
    }

    public void SetERSMode(double serverUpdateTime, ERSController.Mode inMode)
    {
        if (CanUpdateStateForMultiplayerOrder(serverUpdateTime, MultiplayerOrder.Group.ERS)) ERSMode = inMode;
    }

    public void SetAttackMode(double serverUpdateTime, AttackModeController.Mode inMode)
    {
        if (CanUpdateStateForMultiplayerOrder(serverUpdateTime, MultiplayerOrder.Group.AttackMode)) attackMode = inMode;
    }

    public void SetFanBoostMode(double serverUpdateTime, FanBoostController.Mode inMode)
    {
        if (CanUpdateStateForMultiplayerOrder(serverUpdateTime, MultiplayerOrder.Group.FanBoostMode))
            fanBoostMode = inMode;
    }

    /// <summary>
    /// Whether the match server had received the player's latest order about a pit stop before it
    /// sent the update that is on screen. Until then, nobody knows whether the car follows the order.
    /// </summary>
    public bool isLatestPitOrderInUpdate =>
        CanUpdateStateForMultiplayerOrder(mStrategyStatusTime, MultiplayerOrder.Group.Pit);

    public void UpdateStrategyStatus(double serverUpdateTime, SessionStrategy.Status inStatus)
    {
        mStrategyStatusTime = serverUpdateTime;
        if (isLatestPitOrderInUpdate) currentStrategyStatus = inStatus;
    }

    // ---- From the race on this machine ----

    public void UpdateEngineModeAndDrivingStyleTutorialSim(int inEngineMode, int inDrivingStyle, int inTeamOrders)
    {
        engineMode = inEngineMode;
        drivingStyle = inDrivingStyle;
        teamOrders = inTeamOrders;
    }

    public void SetERSModeTutorialSim(ERSController.Mode inMode) => ERSMode = inMode;
    public void SetAttackModeTutorialSim(AttackModeController.Mode inMode) => attackMode = inMode;
    public void SetFanBoostModeTutorialSim(FanBoostController.Mode inMode) => fanBoostMode = inMode;
    public void UpdateStrategyStatusTutorialSim(SessionStrategy.Status inStatus) => currentStrategyStatus = inStatus;

    public void OnCrossingStartFinishLine() { }

    // ---- Queries ----

    public Behaviour currentBehaviour => mCurrentBehaviour;
    public bool isRetired => mCurrentBehaviour == Behaviour.Retired;
    public bool IsOutofRace => isRetired;
    public bool isEliminated => mCurrentBehaviour == Behaviour.Eliminated;
    public bool IsGoingToPit() => currentStrategyStatus == SessionStrategy.Status.Pitting;
    public bool IsInActiveERSMode() => ERSMode is >= ERSController.Mode.Hybrid and <= ERSController.Mode.PushToPass;

    private PathController.PathType Path => mVehicle?.pathController.currentPathType ?? PathController.PathType.Count;
    public bool IsInGarageArea() => Path is PathController.PathType.GarageEntry or PathController.PathType.GarageExit;

    public bool IsInPitBoxArea() =>
        Path is >= PathController.PathType.PitboxEntry and <= PathController.PathType.GarageExit;

    public bool IsInPitlaneArea() =>
        Path is >= PathController.PathType.Pitlane and <= PathController.PathType.GarageExit;

    public float GetDrivingStyleTyreWearRateImpact() => GetTyreWearRate((DrivingStyle)drivingStyle);

    public static float GetTyreWearRate(DrivingStyle style)
    {
        var styles = DesignData.instance.carPerformance.drivingStyle;
        return style switch
        {
            DrivingStyle.Attack => styles.attackTyreWearRate,
            DrivingStyle.Neutral => styles.neutralTyreWearRate,
            DrivingStyle.Conserve => styles.conserveTyreWearRate,
            DrivingStyle.SuperAttack => styles.superAttackTyreWearRate,
            DrivingStyle.SuperConserve => styles.superConserveTyreWearRate,
            _ => 0,
        };
    }

    /// <summary>The car's condition after a repair, which never exceeds the reliability it was built with.</summary>
    public float GetCarConditionRepairedNormalized()
    {
        var repairedCondition = carConditionNormalized + 0.5f;
        if (mVehicle?.driver.IsPlayersDriver() != true) return Math.Clamp(repairedCondition, 0, 1);
        return Math.Min(repairedCondition,
            Game.instance.player.team.GetStat(Career.CarStat.Reliability, mVehicle.carID) / 100f);
    }

    public SKColor GetCarConditionColor() => GetCarConditionColor(carConditionNormalized);
    public SKColor GetCarConditionTextColor() => GetCarConditionTextColor(carConditionNormalized);

    public static SKColor GetCarConditionColor(float inCondition) => GetCarConditionColorIndex(inCondition) switch
    {
        0 => UIConstants.conditionColor1,
        1 => UIConstants.conditionColor2,
        2 => UIConstants.conditionColor3,
        3 => UIConstants.conditionColor4,
        4 => UIConstants.conditionColor5,
        _ => UIConstants.conditionColor6,
    };

    /// <summary>A text colour that is readable on the colour for this condition.</summary>
    public static SKColor GetCarConditionTextColor(float inCondition) =>
        GetCarConditionColor(inCondition).IsLight() ? UIColors.instance.darkText : UIColors.instance.lightText;

    private static int GetCarConditionColorIndex(float condition) => condition switch
    {
        >= 0.75f => 0, >= 0.5f => 1, >= 0.25f => 2, >= 0.2f => 3, >= 0.1f => 4, _ => 5
    };
}
