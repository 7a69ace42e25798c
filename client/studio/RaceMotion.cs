/// <summary>Checks each frame of a race, and counts movements that no car and no camera should make.</summary>
public sealed class RaceMotion
{
    private const float Degree = MathF.PI / 180;

    /// <summary>The length, in seconds, of the races for which the limits were set.</summary>
    private const float Usual = 180;

    /// <summary>
    /// The factor by which <see cref="News"/> raises the limits. They were set for 60 frames
    /// per second; at 30, cars make room for each other only half as often.
    /// </summary>
    private const float Allowance = 2;

    /// <summary>
    /// For how many seconds from the start the camera isn't checked, because it
    /// introduces the cars then or, without a window, is still being set up.
    /// </summary>
    private const float Opening = 3;

    private readonly MotionFault
        _beside = new("cars beside the road", "s", 2), _inEachOther = new("cars in each other on the track", "s", 2.5f), _inEachOtherInPits = new("cars in each other in the pits", "s", 1.5f),
        _slides = new("cars slide", "s", 1.5f), _turnsOnSpot = new("cars turn on the spot", "s", 0.3f), _twitches = new("cars twitch sideways", "times", 200),
        _wobbles = new("cars turn to and fro", "times", 450), _uneven = new("cars change their pace at once", "times", 550), _leaps = new("cars leap", "times", 0),
        _whirls = new("camera turns by 100° within a second", "s", 1), _cameraTwitches = new("camera turns to and fro", "times", 6), _jerks = new("camera turns by 3° at once", "times", 3),
        _jumps = new("camera jumps", "times", 0), _loses = new("the followed car is out of the picture", "s", 0.5f), _hidden = new("the followed car is behind a wall", "s", 1);

    private readonly List<CarMotion> _cars = [];
    private readonly List<CarMotion> _seen = [];
    private CameraMotion? _camera;
    private double _time;

    public IReadOnlyList<MotionFault> Faults => [_beside, _inEachOther, _inEachOtherInPits, _slides, _turnsOnSpot, _twitches, _wobbles, _uneven, _leaps, _whirls, _cameraTwitches, _jerks, _jumps, _loses, _hidden];

    /// <summary>
    /// The faults that have just exceeded their limits, with an allowance for low frame rates. A
    /// short race is allowed as much as a usual one. Overlaps in the pits don't count: the simulation
    /// keeps no distance there, so when half the field stops at once, cars drive through each other.
    /// </summary>
    public IEnumerable<MotionFault> News => Faults.Where(fault => fault != _inEachOtherInPits && fault.IsNews(Allowance * Math.Max(1, (float)_time / Usual)));

    /// <summary>Call after each frame.</summary>
    /// <param name="seconds">Seconds since the last frame.</param>
    /// <param name="isGuess">Whether no updates arrive, so that the cars' positions are guessed: they may be anywhere, but still mustn't leap.</param>
    public void Look(float seconds, bool isGuess = false)
    {
        // A match covers its picture while it corrects the cars' positions. When the picture is back, everything is somewhere else.
        if (!IsSeen || MultiplayerGame.instance.resyncFade.Cover > 0)
        {
            foreach (var car in _cars) car.Forget();
            _camera?.Forget();
            return;
        }
        _time += seconds;
        var session = Game.instance.sessionManager;
        if (_cars.Count == 0) _cars.AddRange(session.standings.Select(vehicle => new CarMotion(vehicle.visualVehicle!)));
        _seen.Clear();
        foreach (var car in _cars)
            if (car.Look(session.circuit!.road!, seconds, _time)) _seen.Add(car);
        if (isGuess) _camera?.Forget();
        foreach (var car in _seen) Judge(car, seconds, isGuess);
        if (isGuess) return;
        for (var i = 0; i < _seen.Count; i++)
            for (var k = i + 1; k < _seen.Count; k++)
                if (CarMotion.Overlap(_seen[i], _seen[k]) is > 0.02f and var deep)
                    (_seen[i].IsInPits && _seen[k].IsInPits ? _inEachOtherInPits : _inEachOther).Add(seconds, deep, "m", $"{Where(_seen[i])}, and {Name(_seen[k])}");
        _camera ??= new(session.circuit!);
        if (_camera.Look(seconds, _time) && _time > Opening) Judge(_camera, seconds);
    }

    /// <summary>Whether the race runs and is on screen. Some dialogs pause it, others cover it, and it stops when the player leaves it.</summary>
    private static bool IsSeen => App.instance.stateManager.IsCurrentState(AppState.StateType.Playing) && Game.instance.stateManager is { isChangingState: false, currentState: IRaceState or TutorialSessionState } && !LocalSimRaceState.IsCovered
        && RaceDisplay.ViewDeltaTime > 0 && SessionCameraController.instance.GetCamera().Enabled;

    private void Judge(CarMotion car, float seconds, bool isGuess)
    {
        const float walking = 3, tightest = 4, fast = 60, braking = 600, power = 330, leap = 1.5f;
        if (car.Leap > leap) _leaps.Add(1, car.Leap, "m", Where(car));
        if (isGuess) return;
        var frame = Math.Max(seconds, Clock.RealDelta);
        if (car.BesideRoad(Game.instance.sessionManager.circuit!.road!) is > 0 and var off) _beside.Add(seconds, off, "m", Where(car));
        if (car.Speed > walking && car.Slide > 12 * Degree) _slides.Add(seconds, car.Slide / Degree, "°", Where(car));
        if (MathF.Abs(car.Turn) > car.Way.Length() / tightest + 0.2f * Degree) _turnsOnSpot.Add(seconds, MathF.Abs(car.Turn) / Degree, "° in a picture", Where(car));
        if (car.Speed > fast && car.Twitch > 0) _twitches.Add(1, car.Twitch, "m", Where(car));
        if (car.Wobble > 0) _wobbles.Add(1, car.Wobble / Degree, "°/s", Where(car));
        if (car.Gain > power * frame || car.Gain < -braking * frame) _uneven.Add(1, MathF.Abs(car.Gain), "m/s", Where(car));
    }

    private void Judge(CameraMotion camera, float seconds)
    {
        const float usual = 1 / 60f;
        var where = Where(_cars.Find(car => car.Car == SessionCameraController.instance.vehicle!.visualVehicle)!);
        if (camera.TurnInSecond > 100) _whirls.Add(seconds, camera.TurnInSecond, "°", where);
        if (camera.Twitch > 0) _cameraTwitches.Add(1, camera.Twitch, "°/s", where);
        if (camera.Turn > 3 * Math.Max(1, seconds / usual)) _jerks.Add(1, camera.Turn, "°", where);
        if (camera.Jump > 2) _jumps.Add(1, camera.Jump, "m", where);
        if (!camera.IsCarInPicture) _loses.Add(seconds, seconds, "s", where);
        if (camera.IsCarHidden) _hidden.Add(seconds, seconds, "s", where);
    }

    private string Where(CarMotion car) =>
        $"{Name(car)} at {_time:0.0} s, {(car.IsInPits ? "in the pits" : $"{car.Car.along:0} m after the line")}, {car.Speed:0} m/s";

    private static string Name(CarMotion car) => car.Car.vehicle is RacingVehicle racing ? racing.driver.lastName : car.Car.vehicle.name;
}
