using System.Numerics;

/// <summary>The values of a car on which its engine sound depends.</summary>
public readonly record struct AudibleCar(
    int Id,
    Vector3 Position,
    Vector3 Velocity,
    bool IsInPitLane,
    bool IsEngineRunning = true);

/// <summary>
/// The engine sounds of the followed car and the four nearest ones. Races run faster
/// than real time, so the gearbox has only four wide gears; electric cars have one.
/// </summary>
public sealed class RaceEngineSounds
{
    private const int Max = 5;
    private const float SpeedOfSound = 343;

    /// <summary>Seconds in which an engine's sound fades in or out.</summary>
    private const float Fade = 0.3f;

    /// <summary>
    /// Seconds that an engine's sound lags behind when the car gets faster. Cars reach their top
    /// speed in a moment, so the sound would otherwise hold one note along the whole straight.
    /// </summary>
    private const float AccelerationSoundLagSeconds = 1.5f;

    /// <summary>
    /// Seconds that the sound lags behind when the car brakes. Otherwise its pitch would drop by an octave at once.
    /// </summary>
    private const float BrakingSoundLagSeconds = 0.25f;

    /// <summary>Seconds that the clutch needs to engage or disengage in first gear.</summary>
    private const float ClutchEngagementSeconds = 0.5f;

    private readonly SoundLibrary _library;
    private readonly Dictionary<int, CarEngineSound> _engineSoundsByCar = [];
    private readonly List<(float Distance, AudibleCar Car)> _nearestCars = [];

    public RaceEngineSounds(SoundLibrary library) => _library = library;

    /// <summary>The speed in metres per second at which the highest gear reaches its maximum revs.</summary>
    public float TopSpeed { get; set; } = 90;

    /// <summary>
    /// The volume of all engines, from 0 to 1. It follows the zoom, as the cars' background sound does.
    /// </summary>
    public float Volume { get; set; } = 1;

    private sealed class CarEngineSound(RunningEngine engine, float speed, int gear)
    {
        public readonly RunningEngine Engine = engine;
        public int Gear = gear;

        /// <summary>
        /// Rises from 0 to 1 while the car is among the nearest ones, and then
        /// falls again, so that no engine sound starts or stops abruptly.
        /// </summary>
        public float VolumeFactor;
        public bool IsAmongNearestCars;
        public float Speed = speed, SecondsSinceShift = 1, ThrottleLiftSecondsLeft, ThrottleBlipSecondsLeft, ClutchSlip;

        /// <summary>
        /// Sets the engine's revs and load for a speed in metres per second, and changes gears where needed.
        /// </summary>
        public void UpdateEngineAndGear(float speed, float topSpeed, int gearCount, bool isPitLimiterOn, float seconds,
            double now)
        {
            var isStanding = speed < 2;
            speed = float.Lerp(Speed, speed,
                Math.Min(1, seconds / (speed > Speed ? AccelerationSoundLagSeconds : BrakingSoundLagSeconds)));
            var acceleration = seconds > 0 ? (speed - Speed) / seconds : 0;
            Speed = speed;
            SecondsSinceShift += seconds;
            ThrottleLiftSecondsLeft -= seconds;
            ThrottleBlipSecondsLeft -= seconds;
            float GetTopSpeedInGear(int gear) => topSpeed * MathF.Pow(0.72f, gearCount - gear);
            if (Gear < gearCount && acceleration > 0 && speed > 0.98f * GetTopSpeedInGear(Gear)
                && SecondsSinceShift > 0.3f)
            {
                Gear++;
                SecondsSinceShift = 0;
                ThrottleLiftSecondsLeft = 0.05f;
            }
            else if (Gear > 1 && speed < 0.88f * GetTopSpeedInGear(Gear - 1) && SecondsSinceShift > 0.18f)
            {
                Gear--;
                SecondsSinceShift = 0;
                ThrottleBlipSecondsLeft = 0.08f;
            }

            // In the pit lane, let the engine stutter as if a speed limiter kept interrupting
            // its power. A car that stands in its pit box idles without the limiter.
            Engine.IsSpeedLimiterOn = isPitLimiterOn && !isStanding;
            if (isStanding || ThrottleLiftSecondsLeft > 0)
                Engine.Load = 0;
            else if (ThrottleBlipSecondsLeft > 0)
                Engine.Load = 0.8f;
            else if (acceleration > 1)
                Engine.Load = 1;
            else if (acceleration < -3)
                Engine.Load = 0;
            else
                // In corners, let the sound of the engine's load rise and
                // fall, because drivers don't hold the throttle still.
                Engine.Load = 0.42f + 0.22f * MathF.Sin((float)(now * 9 % Math.Tau) + Engine.Seed);
            var isClutchSlipping = Gear == 1 && !isStanding && !isPitLimiterOn && acceleration > 1;
            ClutchSlip = Math.Clamp(ClutchSlip + (isClutchSlipping ? seconds : -seconds) / ClutchEngagementSeconds, 0,
                1);
            Engine.EngineSpeedFraction = Math.Max(Math.Min(1.02f, speed / GetTopSpeedInGear(Gear)), 0.62f * ClutchSlip);
        }

        /// <summary>
        /// Fades the engine out where it was last heard, on the left or right. Its direction isn't updated any more,
        /// because the listener may already be at another part of the track.
        /// </summary>
        /// <returns>False once nothing is left to hear.</returns>
        public bool FadeOut(float seconds)
        {
            var left = VolumeFactor > 0 ? Math.Max(0, 1 - seconds / Fade / VolumeFactor) : 0;
            Engine.Left *= left;
            Engine.Right *= left;
            return (VolumeFactor -= seconds / Fade) > -0.5f;
        }
    }

    public void Update(ReadOnlySpan<AudibleCar> cars, int followedCarId, Vector3 right, float seconds)
    {
        if (cars.IsEmpty || Volume <= 0)
        {
            Stop(seconds);
            return;
        }
        var followedCar = cars[0];
        foreach (var car in cars)
            if (car.Id == followedCarId)
                followedCar = car;
        // Play the sounds as they are heard from above the followed car, wherever the camera is.
        var listenerPosition = followedCar.Position + new Vector3(0, 15, 0);

        _nearestCars.Clear();
        foreach (var car in cars)
            if (car.IsEngineRunning)
                _nearestCars.Add((
                    Vector3.Distance(car.Position, listenerPosition) + (car.Id == followedCar.Id ? -1000 : 0), car));
        _nearestCars.Sort(static (a, b) => a.Distance.CompareTo(b.Distance));
        if (_nearestCars.Count > Max) _nearestCars.RemoveRange(Max, _nearestCars.Count - Max);

        var gearCount = _library.CarClass == "electric" ? 1 : 4;
        var haveEnginesChanged = false;
        foreach (var engineSound in _engineSoundsByCar.Values) engineSound.IsAmongNearestCars = false;
        foreach (var (_, car) in _nearestCars)
        {
            if (!_engineSoundsByCar.TryGetValue(car.Id, out var engineSound))
            {
                _engineSoundsByCar[car.Id] = engineSound =
                    new CarEngineSound(new RunningEngine(_library.Engine, car.Id), car.Velocity.Length(), gearCount);
                haveEnginesChanged = true;
            }
            engineSound.IsAmongNearestCars = true;
        }

        foreach (var car in cars)
        {
            if (!_engineSoundsByCar.TryGetValue(car.Id, out var engineSound) || !engineSound.IsAmongNearestCars)
                continue;
            engineSound.VolumeFactor = Math.Clamp(engineSound.VolumeFactor + seconds / Fade, 0, 1);
            engineSound.UpdateEngineAndGear(car.Velocity.Length(), TopSpeed, gearCount, car.IsInPitLane, seconds,
                Clock.Time);

            var offset = car.Position - listenerPosition;
            var distance = Math.Max(1, offset.Length());
            var recedingSpeed = Vector3.Dot(car.Velocity - followedCar.Velocity, offset) / distance;
            engineSound.Engine.EngineSpeedFraction *=
                Math.Clamp(SpeedOfSound / (SpeedOfSound + recedingSpeed), 0.88f, 1.12f);
            engineSound.Engine.LowPassCutoffFrequency = 16_000 / (1 + distance / 18);
            var angle = (Math.Clamp(Vector3.Dot(offset, right) / distance, -1, 1) * 0.85f + 1) * MathF.PI / 4;
            var carVolume = 27 / (12 + distance) * Volume * engineSound.VolumeFactor;
            engineSound.Engine.Left = MathF.Cos(angle) * 1.41421f * carVolume;
            engineSound.Engine.Right = MathF.Sin(angle) * 1.41421f * carVolume;
        }
        foreach (var (id, engineSound) in _engineSoundsByCar)
            if (!engineSound.IsAmongNearestCars && !engineSound.FadeOut(seconds))
                haveEnginesChanged |= _engineSoundsByCar.Remove(id);
        if (haveEnginesChanged)
            Sound.Engines = [.. _engineSoundsByCar.Values.Select(engineSound => engineSound.Engine)];
    }

    /// <summary>Fades out all engines and removes them. Called in every frame without a race.</summary>
    public void Stop(float seconds)
    {
        if (_engineSoundsByCar.Count == 0) return;
        var isAnyAudible = false;
        foreach (var engineSound in _engineSoundsByCar.Values) isAnyAudible |= engineSound.FadeOut(seconds);
        if (isAnyAudible) return;
        _engineSoundsByCar.Clear();
        Sound.Engines = [];
    }
}
