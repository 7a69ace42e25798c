using System.Globalization;

/// <summary>Checks each frame of a race, and counts the unnatural movements of cars and camera.</summary>
public sealed class RaceMotionChecker
{
    private const float RadiansPerDegree = MathF.PI / 180;

    /// <summary>
    /// In seconds: the length of the races for which the limits for unnatural
    /// movements were set. Longer races have higher limits.
    /// </summary>
    private const float UsualRaceSeconds = 180;

    /// <summary>
    /// Doubles the limits for unnatural movements, because they were set for races at 60 frames per second.
    /// At 30 frames, cars make room for each other only half as often, so more such movements happen.
    /// </summary>
    private const float AllowedFaultsMultiplierAt30Fps = 2;

    /// <summary>
    /// For how many seconds after the start the camera isn't checked. During
    /// this time, it introduces the cars or, without a window, isn't set up yet.
    /// </summary>
    private const float UncheckedSecondsAfterStart = 3;

    private readonly MotionFaultCounter
        _carBesideRoadFault = new("cars beside the road", "s", 2),
        _carOverlapOnTrackFault = new("cars in each other on the track", "s", 2.5f),
        _carOverlapInPitsFault = new("cars in each other in the pits", "s", 2.5f),
        _carSlideFault = new("cars slide", "s", 1.5f),
        _turnOnTheSpotFault = new("cars turn on the spot", "s", 0.3f),
        _sidewaysJitterFault = new("cars twitch sideways", "times", 200),
        _turnJitterFault = new("cars turn to and fro", "times", 450),
        _suddenSpeedChangeFault = new("cars change their pace at once", "times", 550),
        _carJumpFault = new("cars leap", "times", 0),
        _fastCameraTurnFault = new("camera turns by 100° within a second", "s", 1),
        _cameraJitterFault = new("camera turns to and fro", "times", 6),
        _suddenCameraTurnFault = new("camera turns by 3° at once", "times", 3),
        _cameraJumpFault = new("camera jumps", "times", 0),
        _carOutOfViewFault = new("the followed car is out of the picture", "s", 0.5f),
        _carBehindWallFault = new("the followed car is behind a wall", "s", 1);

    private readonly List<CarMotionAnalyser> _carAnalysers = [];
    private readonly List<CarMotionAnalyser> _visibleCarAnalysers = [];
    private CameraMotionAnalyser? _cameraMotion;
    private double _raceTime;

    public IReadOnlyList<MotionFaultCounter> Faults =>
    [
        _carBesideRoadFault, _carOverlapOnTrackFault, _carOverlapInPitsFault, _carSlideFault, _turnOnTheSpotFault,
        _sidewaysJitterFault, _turnJitterFault, _suddenSpeedChangeFault, _carJumpFault, _fastCameraTurnFault,
        _cameraJitterFault, _suddenCameraTurnFault, _cameraJumpFault, _carOutOfViewFault, _carBehindWallFault
    ];

    /// <summary>
    /// The faults that have exceeded their limits since the last call. The limits are raised for
    /// low frame rates and for long races. Overlaps in the pits are ignored, because the simulation
    /// keeps no distance there: when many cars stop at once, they drive through each other.
    /// </summary>
    public IEnumerable<MotionFaultCounter> News => Faults.Where(fault => fault != _carOverlapInPitsFault
        && fault.IsAboveLimitForFirstTime(AllowedFaultsMultiplierAt30Fps
            * Math.Max(1, (float)_raceTime / UsualRaceSeconds)));

    /// <summary>Call after each frame.</summary>
    /// <param name="seconds">Seconds since the last frame.</param>
    /// <param name="arePositionsExtrapolated">
    /// Whether the match server sends no updates, so that the cars' positions
    /// are guessed. Such cars may be anywhere, but still mustn't jump.
    /// </param>
    public void Update(float seconds, bool arePositionsExtrapolated = false)
    {
        // Measures nothing while a match corrects the positions of all cars. The
        // cars then jump, but the player doesn't see it, because the race is covered.
        if (!IsRaceVisible || MultiplayerGame.instance.resyncSceneFade.CoverOpacity > 0)
        {
            foreach (var car in _carAnalysers) car.Reset();
            _cameraMotion?.Reset();
            return;
        }
        _raceTime += seconds;
        var session = Game.instance.sessionManager;
        if (_carAnalysers.Count == 0)
            _carAnalysers.AddRange(session.standings.Select(vehicle => new CarMotionAnalyser(vehicle.visualVehicle!)));
        _visibleCarAnalysers.Clear();
        foreach (var car in _carAnalysers)
            if (car.Update(session.circuit!.road!, seconds, _raceTime))
                _visibleCarAnalysers.Add(car);
        if (arePositionsExtrapolated) _cameraMotion?.Reset();
        foreach (var car in _visibleCarAnalysers) CheckMotion(car, seconds, arePositionsExtrapolated);
        if (arePositionsExtrapolated) return;
        for (var i = 0; i < _visibleCarAnalysers.Count; i++)
        for (var k = i + 1; k < _visibleCarAnalysers.Count; k++)
            if (CarMotionAnalyser.GetOverlapMetres(_visibleCarAnalysers[i], _visibleCarAnalysers[k]) is > 0.02f
                and var overlap)
                (_visibleCarAnalysers[i].IsInPits && _visibleCarAnalysers[k].IsInPits
                        ? _carOverlapInPitsFault
                        : _carOverlapOnTrackFault)
                    .Add(seconds, overlap, "m",
                        $"{DescribeSituation(_visibleCarAnalysers[i])}, and {Name(_visibleCarAnalysers[k])}");
        _cameraMotion ??= new(session.circuit!);
        if (_cameraMotion.Update(seconds, _raceTime) && _raceTime > UncheckedSecondsAfterStart)
            CheckMotion(_cameraMotion, seconds);
    }

    /// <summary>
    /// Whether the race is running and visible. It isn't while a
    /// dialog pauses or covers it, or after the player has left it.
    /// </summary>
    private static bool IsRaceVisible => App.instance.stateManager.IsCurrentState(AppState.StateType.Playing)
        && Game.instance.stateManager is
            { isChangingState: false, currentState: IRaceInProgressState or TutorialSessionState }
        && !LocalSimRaceState.IsRaceCoveredByDialog
        && RaceHudUtility.UnpausedDeltaTime > 0 && SessionCameraController.instance.GetCamera().Enabled;

    private void CheckMotion(CarMotionAnalyser car, float seconds, bool arePositionsExtrapolated)
    {
        const float walkingSpeed = 3,
            minTurnRadius = 4,
            minDistanceOffRoad = 0.1f,
            highSpeed = 60,
            suddenSpeedLossPerSecond = 600,
            suddenSpeedGainPerSecond = 400,
            maxUnexplainedMovement = 1.5f;
        if (car.ImpossibleMovementSinceLastFrame > maxUnexplainedMovement)
            _carJumpFault.Add(1, car.ImpossibleMovementSinceLastFrame, "m", DescribeSituation(car));
        if (arePositionsExtrapolated) return;
        var frame = Math.Max(seconds, Clock.RealDelta);
        if (car.GetDistanceOffRoad(Game.instance.sessionManager.circuit!.road!) is > minDistanceOffRoad
            and var distance)
            _carBesideRoadFault.Add(seconds, distance, "m", DescribeSituation(car));
        if (car.Speed > walkingSpeed && car.SlipAngle > 12 * RadiansPerDegree)
            _carSlideFault.Add(seconds, car.SlipAngle / RadiansPerDegree, "°", DescribeSituation(car));
        if (MathF.Abs(car.TurnRadiansSinceLastFrame)
            > car.MovementSinceLastFrame.Length() / minTurnRadius + 0.2f * RadiansPerDegree)
            _turnOnTheSpotFault.Add(seconds, MathF.Abs(car.TurnRadiansSinceLastFrame) / RadiansPerDegree,
                "° in a picture", DescribeSituation(car));
        if (car.Speed > highSpeed && car.SidewaysJitterMetres > 0)
            _sidewaysJitterFault.Add(1, car.SidewaysJitterMetres, "m", DescribeSituation(car));
        if (car.TurnJitterRadiansPerSecond > 0)
            _turnJitterFault.Add(1, car.TurnJitterRadiansPerSecond / RadiansPerDegree, "°/s", DescribeSituation(car));
        if (car.SpeedGainSinceLastFrame > suddenSpeedGainPerSecond * frame
            || car.SpeedGainSinceLastFrame < -suddenSpeedLossPerSecond * frame)
            _suddenSpeedChangeFault.Add(1, MathF.Abs(car.SpeedGainSinceLastFrame), "m/s", DescribeSituation(car));
    }

    private void CheckMotion(CameraMotionAnalyser camera, float seconds)
    {
        const float usualFrameSeconds = 1 / 60f;
        var situation =
            DescribeSituation(_carAnalysers.Find(car =>
                car.Car == SessionCameraController.instance.vehicle!.visualVehicle)!);
        if (camera.TurnDegreesInLastSecond > 100)
            _fastCameraTurnFault.Add(seconds, camera.TurnDegreesInLastSecond, "°", situation);
        if (camera.YawJitter > 0) _cameraJitterFault.Add(1, camera.YawJitter, "°/s", situation);
        if (camera.TurnDegreesSinceLastFrame > 3 * Math.Max(1, seconds / usualFrameSeconds))
            _suddenCameraTurnFault.Add(1, camera.TurnDegreesSinceLastFrame, "°", situation);
        if (camera.JumpDistance > 2) _cameraJumpFault.Add(1, camera.JumpDistance, "m", situation);
        if (!camera.IsCarInView) _carOutOfViewFault.Add(seconds, seconds, "s", situation);
        if (camera.IsCarBehindWall) _carBehindWallFault.Add(seconds, seconds, "s", situation);
    }

    private string DescribeSituation(CarMotionAnalyser car) => string.Create(CultureInfo.InvariantCulture,
        $"{Name(car)} at {_raceTime:0.0} s, {(car.IsInPits ? "in the pits" : $"{car.Car.distanceAlongTrack:0} m after the line")}, {car.Speed:0} m/s");

    private static string Name(CarMotionAnalyser car) =>
        car.Car.vehicle is RacingVehicle racing ? racing.driver.lastName : car.Car.vehicle.name;
}
