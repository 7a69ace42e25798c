using System.Numerics;
using Career;
using DataType = TutorialVehicleStateController.TutorialVehicleDataType;

/// <summary>The paths that one car drives in a scripted race, one for each stage of the race.</summary>
public sealed class SessionTutorialSplineHolder
{
    public Spline[] animationSplines = [];
    public int GetClipCount() => animationSplines.Length;
}

/// <summary>Runs a scripted race: moves its cars through the stages, and updates the race display.</summary>
public sealed class SessionTutorialInstance : ILocallySimulatedRace
{
    public int sessionTutorialID = -1;
    public SessionTutorialSplineHolder[] tutorialSplines = [];

    /// <summary>The index of the car that the camera follows in each stage.</summary>
    private int[] mCameraTargetCarIndices = [];
    private ScriptedRace mRace = new();
    private readonly List<TutorialVehicleStateController> mTutorialStateControllers = [];
    private Action? onAnimationComplete;
    private int mStageToPrepare = -1;
    private bool mIsRunning, mPlayQueued;

    private static SessionManager Session => Game.instance.sessionManager;

    public bool GetIsRunning() => mIsRunning || mStageToPrepare != -1 || mPlayQueued;
    public int GetAnimationStepCount() => tutorialSplines.Length == 0 ? 0 : tutorialSplines[0].GetClipCount();

    /// <summary>
    /// Ignores all orders of the player except his choice of tyres, because the cars follow a script.
    /// </summary>
    public void ReceiveOrder(MultiplayerOrder order)
    {
        if (order is ORDPitVehicle { changeTyre: true } pitStopOrder
            && mTutorialStateControllers.ElementAtOrDefault(order.targetVehicleID) is { } controller)
            controller.chosenTyres = TyreSet.GetTyreCompound((TyreOption)pitStopOrder.tyreOption);
    }

    public float? EstimatePitTime(int car, bool shouldChangeTyres, bool shouldRepair) => null;

    // ---- Loading the script ----

    public static ScriptedRace ReadFirstRace() =>
        Json.ReadFile<ScriptedRace>(ContentFolder.Path("tutorial", "FirstRace.json"));

    public void Load(ScriptedRace inRace)
    {
        mRace = inRace;
        mCameraTargetCarIndices = [.. inRace.Stages.Select(stage => stage.Follow)];
        tutorialSplines =
        [
            .. Enumerable.Range(0, inRace.Stages[0].Cars.Count).Select(car => new SessionTutorialSplineHolder
            {
                animationSplines = [.. inRace.Stages.Select(stage => Read(stage.Cars[car]))],
            })
        ];
        ValidateSteps();
        foreach (var carPaths in tutorialSplines)
            for (var stage = 1; stage < carPaths.GetClipCount(); stage++)
                carPaths.animationSplines[stage - 1].Next = carPaths.animationSplines[stage];
        ExtendBeyondFinish(tutorialSplines[mCameraTargetCarIndices[^1]].animationSplines[^1]);
    }

    /// <summary>
    /// Extends a path beyond the finish line. The race ends when the car's calculated position
    /// reaches the end of the path, but the car on screen follows a little later. Without the
    /// extension, the race would end before the player sees the car cross the line.
    /// </summary>
    private static void ExtendBeyondFinish(Spline path)
    {
        const float extraDistance = 200;
        var previousPoint = path.ControlPoints[^2];
        var finishPoint = path.ControlPoints[^1];
        var addedPoint = path.Add(finishPoint.Position
            + Vector3.Normalize(finishPoint.Position - previousPoint.Position) * extraDistance);
        (addedPoint.VehicleStateWhenReached = new(addedPoint.Distance)).Set(DataType.SplineSpeed,
            finishPoint.VehicleStateWhenReached!.GetValue(DataType.SplineSpeed));
    }

    private static Spline Read(ScriptedCarPath scriptedPath)
    {
        var spline = new Spline();
        for (var i = 0; i < scriptedPath.X.Length; i++)
        {
            var point = spline.Add(new(scriptedPath.X[i], 0, scriptedPath.Z[i]));
            (point.VehicleStateWhenReached = new(point.Distance)).Set(DataType.SplineSpeed, scriptedPath.Speed[i]);
        }
        foreach (var carStateChange in scriptedPath.Marks)
        {
            var point = spline.ControlPoints[carStateChange.Point];
            var state = point.VehicleStateWhenReached!;
            state.Set(DataType.Fuel, carStateChange.Fuel);
            state.Set(DataType.FuelDelta, carStateChange.FuelDelta);
            state.Set(DataType.TyrePct, carStateChange.Tyres);
            state.Set(DataType.Reliability, carStateChange.Condition);
            state.Set(DataType.TyreCompound, carStateChange.Compound);
            state.Set(DataType.EngineMode, carStateChange.EngineMode);
            state.Set(DataType.DrivingStyle, carStateChange.DrivingStyle);
            state.Set(DataType.Pause, carStateChange.Pause);
            if (carStateChange.Path != null || carStateChange.Lap != null)
                point.CarRouteChange = new()
                    { path = (PathController.PathType?)carStateChange.Path, lap = carStateChange.Lap };
            if (carStateChange.Stop is { } pitStop)
                point.PitStopDetails = new() { pitDuration = pitStop.Duration, compoundIndex = pitStop.Compound };
            if (carStateChange.Standings is { } standings)
                point.StandingsWhenReached = new()
                {
                    carIDStandingsOrder = standings.Places, lapNumber = standings.Lap,
                    normalizedSessionTime = standings.Time
                };
        }
        return spline;
    }

    /// <exception cref="InvalidDataException">
    /// The number of cars is wrong, or a car doesn't have a path for each stage.
    /// </exception>
    public void ValidateSteps()
    {
        var stages = GetAnimationStepCount();
        if (stages < 1 || tutorialSplines.Length != 2 * TutorialSessionState.sessionTeamCount
            || Array.Exists(tutorialSplines, carPaths => carPaths.GetClipCount() != stages))
            throw new InvalidDataException($"The scripted race has {tutorialSplines.Length} cars and {stages} stages.");
    }

    // ---- Stages ----

    public void Setup()
    {
        mTutorialStateControllers.Clear();
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
        {
            var carPathFollower = new SplineFollower();
            carPathFollower.OnEndReached += static carPathFollower => carPathFollower.Pause();
            carPathFollower.OnControlPointReached += OnControlPointReached;
            var controller = new TutorialVehicleStateController();
            controller.Setup(vehicle, carPathFollower);
            mTutorialStateControllers.Add(controller);
        }
    }

    /// <param name="stage">The number of the stage, from 1.</param>
    public void PrepareStage(int stage) => mStageToPrepare = TryPrepareStage(stage) ? -1 : stage;

    public bool TryPrepareStage(int stage)
    {
        // Returns false until the circuit has been loaded, because the cars and the camera can't be placed before.
        if (!Session.isCircuitLoaded || mTutorialStateControllers.Count != tutorialSplines.Length) return false;
        for (var i = 0; i < mTutorialStateControllers.Count; i++)
        {
            var controller = mTutorialStateControllers[i];
            var spline = tutorialSplines[i].animationSplines[stage - 1];
            // Put the car on this stage's road (the track or the pit lane)
            // first, because its position is measured along that road.
            if (spline.ControlPoints[0].CarRouteChange is { } routeChange) controller.ApplyRouteChange(routeChange);
            controller.Prepare(spline);
            controller.PlaceCarOnPath(0);
            if (spline.ControlPoints[0].StandingsWhenReached is { } standings) Show(standings);
        }
        SwitchCameraTo(mCameraTargetCarIndices[stage - 1]);
        if (mPlayQueued) PlayState();
        return true;
    }

    /// <summary>
    /// Switches the camera to this car at once, because a camera flight would lead through grandstands and trees.
    /// </summary>
    private void SwitchCameraTo(int car)
    {
        if (!App.IsActive() || App.instance.sessionCameraManager is not { } cameraManager
            || mTutorialStateControllers[car].vehicle is not { visualVehicle: { } visualCar } vehicle)
            return;
        if (cameraManager.target != visualCar.Node) cameraManager.SetTarget(vehicle, false);
    }

    public void PlayCurrentState(Action callback)
    {
        onAnimationComplete = callback;
        if (mStageToPrepare == -1)
            PlayState();
        else
            mPlayQueued = true;
    }

    public void PlayState()
    {
        mPlayQueued = false;
        foreach (var controller in mTutorialStateControllers) controller.PlayCurrentSpline();
        mIsRunning = true;
    }

    // ---- Updates in each frame ----

    /// <summary>
    /// Advances the scripted race by one frame. Call before the cars on screen are
    /// updated, because that update keeps them on the road and away from each other.
    /// </summary>
    public void Step()
    {
        foreach (var controller in mTutorialStateControllers) controller.Update(Clock.Delta, mRace.Pace);
        UpdateGaps();
        if (mIsRunning) EndStageWhenCarsFinished();
        if (mStageToPrepare != -1 && TryPrepareStage(mStageToPrepare)) mStageToPrepare = -1;
    }

    private void EndStageWhenCarsFinished()
    {
        if (mTutorialStateControllers.Exists(controller =>
            !controller.isFinished && controller.splineController.IsPlaying))
            return;
        mIsRunning = false;
        var callback = onAnimationComplete;
        callback?.Invoke();
        if (!mIsRunning && !mPlayQueued) onAnimationComplete = null;
    }

    /// <summary>
    /// Updates each car's gap to the leader: the time that the car needs for the distance between them. All
    /// cars are within half a lap of each other, so the distance also tells which of two cars is ahead.
    /// </summary>
    private void UpdateGaps()
    {
        if (Session.standings is not [var leader, ..]) return;
        foreach (var controller in mTutorialStateControllers)
        {
            var path = controller.vehicle.pathController;
            var behind = leader.pathController.GetDistanceAlongTrackPath01() - path.GetDistanceAlongTrackPath01();
            controller.vehicle.timer.gapToLeader =
                controller.GetSecondsToDrive((behind - MathF.Round(behind)) * path.lapLength) * mRace.Pace;
        }
    }

    private void OnControlPointReached(SplineFollower follower, Spline.ControlPoint point)
    {
        var controller = mTutorialStateControllers.Find(other => other.splineController == follower)!;
        if (point.CarRouteChange is { } routeChange) controller.ApplyRouteChange(routeChange);
        if (point.VehicleStateWhenReached is { } state) controller.ProcessVehicleState(state);
        if (point.PitStopDetails is { } pitStop) controller.ProcessVehiclePit(pitStop);
        if (point.StandingsWhenReached is { } standings) Show(standings);
    }

    private void Show(TutorialStandingsState state)
    {
        if (state.SetsStandings)
        {
            foreach (var vehicle in Session.standings)
                vehicle.mStandingsPosition =
                    vehicle.vehicleData.standingsPosition = state.carIDStandingsOrder[vehicle.id];
            Session.UpdateStandings();
        }
        Session.UpdateSessionTime(Math.Min(state.lapNumber, Session.lapCount), Session.lapCount,
            state.normalizedSessionTime);
        // Shows the chequered flag when the leader has finished.
        if (state.lapNumber > Session.lapCount) Session.UpdateSessionFlag(SessionManager.Flag.Chequered, 0);
        Session.eventDetails.weather.SimulationUpdate(state.normalizedSessionTime);
    }
}
