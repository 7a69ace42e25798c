using SimulationLibrary;
using ClientCar = RacingVehicle;

/// <summary>
/// Runs a race that is simulated on this machine: advances the simulation, copies its state to the game's
/// cars, and passes it the player's orders. Cars have the same indexes in the game and in the simulation.
/// </summary>
/// <param name="getSimulation">Returns the current simulation: each race creates a new one.</param>
public sealed class LocalRaceRunner(Func<TutorialSimulation> getSimulation) : ILocallySimulatedRace
{
    private const float mRegulateStateCooldownTime = 0.5f;

    private readonly RegularNetworkState mState = new();
    private float mRegulateStateTimer;

    private static SessionManager Session => Game.instance.sessionManager;
    private static VehicleManager Cars => Game.instance.vehicleManager;

    private RaceManager Race => getSimulation().raceManager;

    /// <summary>Starts the race as the start lights go out.</summary>
    public void StartRace()
    {
        getSimulation().StartRace();
        Session.localRace = this;
        Update(true);
        // Let the timer for complete updates expire, so that the
        // first frame of the race copies the whole state of the cars.
        mRegulateStateTimer = mRegulateStateCooldownTime;
    }

    /// <summary>Simulates one frame of the race and copies the result onto the game's cars.</summary>
    public void Update(bool forceRegularUpdate)
    {
        var wasRunning = getSimulation().state == SimulationState.Race;
        getSimulation().UpdateSimulation(GameTimer.deltaTime);
        var hasJustEnded = wasRunning && getSimulation().state == SimulationState.EndRace;
        Session.SimulationUpdate();
        Cars.SimulationUpdate();
        var flag = Session.flag;
        FrequentUpdate();
        mRegulateStateTimer += GameTimer.deltaTime;
        var hasNewFlag = Session.flag != flag;
        if (mRegulateStateTimer < mRegulateStateCooldownTime && !forceRegularUpdate && !hasJustEnded && !hasNewFlag)
            return;
        mRegulateStateTimer = 0;
        RegularUpdate();
        // Update the standings at once when the flag changes, because
        // the winner is announced as soon as the chequered flag is out.
        if (hasNewFlag) Session.UpdateStandings();
    }

    // ---- In every frame: positions and speeds ----

    public void FrequentUpdate()
    {
        var race = Race;
        for (var i = 0; i < race.vehicleManager.vehicleCount; i++)
            if (Cars.GetVehicle(i) is { } car)
                CopyMotion(race.vehicleManager.GetVehicle(i)!, car);
        if (race.vehicleManager.safetyVehicle is { } leader && Cars.safetyVehicle is { } safetyCar)
            CopyPosition(leader, safetyCar);

        var session = race.sessionManager;
        Session.UpdateSessionTime(session.lap, session.lapCount, session.GetNormalizedSessionTime());
        Session.UpdateSessionFlag((SessionManager.Flag)session.flag,
            session.raceDirector.safetyCarDirector.stateDuration01);
    }

    private static void CopyPosition(SimVehicle from, Vehicle to)
    {
        var ahead = from.transform.forward;
        to.SetPosition(from.transform.position, from.transformInterpolator.position);
        to.SetRotation(SimMathf.NormalizeEulerAngle01(MathF.Atan2(ahead.x, ahead.z) * SimMathf.Rad2Deg));
        to.speed = from.speed;
        to.pathController.UpdateCurrentPath((PathController.PathType)from.pathController.currentPathType,
            from.pathController.GetPreviousGate()?.id ?? 0);
    }

    private void CopyMotion(SimRacingVehicle from, ClientCar to)
    {
        var data = to.vehicleData;
        CopyPosition(from, to);
        data.UpdateStrategyStatusTutorialSim(from.strategy.status);
        data.SetCurrentBehaviour(from.behaviourManager.currentBehaviourType);
        to.pathController.SetDistanceOnTrackPath01(from.transform.position);

        // If a lap has just ended, copy its time in this frame, because the lap is recorded now.
        if (from.timer.lap <= to.timer.lapData.Count) return;
        mState.UpdateState(from);
        CopyTimes(from, to);
    }

    // ---- Twice a second: the values that displays show ----

    public void RegularUpdate()
    {
        var race = Race;
        for (var i = 0; i < race.vehicleManager.vehicleCount; i++)
            if (Cars.GetVehicle(i) is { } car)
                CopyStateExceptMotion(race.vehicleManager.GetVehicle(i)!, car);
    }

    private void CopyStateExceptMotion(SimRacingVehicle from, ClientCar to)
    {
        var (data, state) = (to.vehicleData, mState);
        state.UpdateState(from);
        data.UpdateTyresFuelAndCondition(state);
        to.mStandingsPosition = data.standingsPosition = from.standingsPosition;
        CopyTimes(from, to);

        data.UpdateEngineModeAndDrivingStyleTutorialSim(state.engineMode, state.drivingStyle, state.teamOrders);
        data.SetERSModeTutorialSim((ERSController.Mode)state.ERSMode);
        data.SetAttackModeTutorialSim((AttackModeController.Mode)state.attackMode);
        data.SetFanBoostModeTutorialSim((FanBoostController.Mode)state.fanBoostMode);
        data.ERSCharge01 = from.ERSController.GetCharge01();
        data.attackModeCharge01 = from.attackModeController.GetCharge01();
        data.fanBoostTime01 = from.fanBoostController.GetRemainingTime01();
    }

    private void CopyTimes(SimRacingVehicle from, ClientCar to)
    {
        var data = to.vehicleData;
        data.UpdateHasStartedAndFinished(mState);
        data.UpdateLaps(mState);
        if (from.timer.fastestLap is { } fastestLap) data.fastestLapTime = fastestLap.time;
        to.timer.gapToLeader = mState.gapToLeader;
    }

    // ---- Orders ----

    public float? EstimatePitTime(int car, bool shouldChangeTyres, bool shouldRepair) =>
        Race.vehicleManager.GetVehicle(car)?.setup.EstimateCrewWorkTime(shouldChangeTyres, shouldRepair);

    /// <summary>Applies an order of the player at once.</summary>
    public void ReceiveOrder(MultiplayerOrder order)
    {
        var player = Race.gameData.teams.Find(team => !team.isBot)!.player;
        if (order.ExecuteOrder(player) is MSG_ORDER_PitData_Acknowledgement pitStop)
            Cars.GetVehicle(pitStop.vehicleID)?.vehicleData.UpdatePitStop(pitStop);
    }
}
