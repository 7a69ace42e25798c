using System.Numerics;

/// <summary>The values of a car on which its engine sound depends.</summary>
public readonly record struct HeardCar(int Id, Vector3 Position, Vector3 Velocity, bool InPitLane, bool Runs = true);

/// <summary>
/// The engine sounds of the followed car and the four nearest ones. Races run faster
/// than real time, so the gearbox has only four wide gears; electric cars have one.
/// </summary>
public sealed class RaceEngines
{
    private const int Max = 5;
    private const float SpeedOfSound = 343;

    /// <summary>Seconds in which an engine's sound fades in or out.</summary>
    private const float Fade = 0.3f;

    /// <summary>
    /// Seconds that an engine's sound lags behind when the car gets faster. Cars reach their top
    /// speed in a moment, so the sound would otherwise hold one note along the whole straight.
    /// </summary>
    private const float RunsUpFor = 1.5f;

    /// <summary>Seconds that the sound lags behind when the car brakes. Otherwise its pitch would drop by an octave at once.</summary>
    private const float RunsDownFor = 0.25f;

    /// <summary>Seconds in which the clutch of the first gear takes hold or lets go.</summary>
    private const float Clutch = 0.5f;

    private readonly SoundLibrary _library;
    private readonly Dictionary<int, Gearbox> _cars = [];
    private readonly List<(float Distance, HeardCar Car)> _near = [];

    public RaceEngines(SoundLibrary library) => _library = library;

    /// <summary>The speed in metres per second at which the highest gear reaches its maximum revs.</summary>
    public float TopSpeed { get; set; } = 90;

    /// <summary>The volume of all engines, from 0 to 1. It follows the zoom, as the cars' background sound does.</summary>
    public float Volume { get; set; } = 1;

    private sealed class Gearbox(RunningEngine engine, float speed, int gear)
    {
        public readonly RunningEngine Engine = engine;
        public int Gear = gear;

        /// <summary>Grows to 1 while the car is among the nearest, and back to 0: an engine never begins or ends at once.</summary>
        public float Presence;
        public bool IsNear;
        public float Speed = speed, Shifted = 1, Lift, Blip, Slip;

        /// <summary>Sets the engine's revs and load for a speed in metres per second, and changes gears where needed.</summary>
        public void Drive(float speed, float top, int gears, bool limiter, float seconds, double now)
        {
            var stands = speed < 2;
            speed = float.Lerp(Speed, speed, Math.Min(1, seconds / (speed > Speed ? RunsUpFor : RunsDownFor)));
            var gain = seconds > 0 ? (speed - Speed) / seconds : 0;
            Speed = speed;
            Shifted += seconds;
            Lift -= seconds;
            Blip -= seconds;
            float Reach(int gear) => top * MathF.Pow(0.72f, gears - gear);
            if (Gear < gears && gain > 0 && speed > 0.98f * Reach(Gear) && Shifted > 0.3f) (Gear, Shifted, Lift) = (Gear + 1, 0, 0.05f);
            else if (Gear > 1 && speed < 0.88f * Reach(Gear - 1) && Shifted > 0.18f) (Gear, Shifted, Blip) = (Gear - 1, 0, 0.08f);

            // A car that stands in its box idles. On the way there, the pit lane's speed limiter keeps interrupting the power.
            Engine.Limits = limiter && !stands;
            Engine.Load = stands ? 0 : Lift > 0 ? 0 : Blip > 0 ? 0.8f : gain > 1 ? 1 : gain < -3 ? 0
                // In corners, the load goes up and down, because drivers don't hold the throttle still.
                : 0.42f + 0.22f * MathF.Sin((float)(now * 9 % Math.Tau) + Engine.Seed);
            var slips = Gear == 1 && !stands && !limiter && gain > 1;
            Slip = Math.Clamp(Slip + (slips ? seconds : -seconds) / Clutch, 0, 1);
            Engine.Rev = Math.Max(Math.Min(1.02f, speed / Reach(Gear)), 0.62f * Slip);
        }

        /// <summary>
        /// Fades the engine out on the side where it was last heard. The listener may
        /// already be at the other end of the track, so its position isn't updated.
        /// </summary>
        /// <returns>False once nothing is left to hear.</returns>
        public bool Leave(float seconds)
        {
            var left = Presence > 0 ? Math.Max(0, 1 - seconds / Fade / Presence) : 0;
            Engine.Left *= left;
            Engine.Right *= left;
            return (Presence -= seconds / Fade) > -0.5f;
        }
    }

    public void Update(ReadOnlySpan<HeardCar> cars, int followed, Vector3 right, float seconds)
    {
        if (cars.IsEmpty || Volume <= 0)
        {
            Stop(seconds);
            return;
        }
        var center = cars[0];
        foreach (var car in cars)
            if (car.Id == followed) center = car;
        // The listener is above the followed car, wherever the camera is.
        var ear = center.Position + new Vector3(0, 15, 0);

        _near.Clear();
        foreach (var car in cars)
            if (car.Runs) _near.Add((Vector3.Distance(car.Position, ear) + (car.Id == center.Id ? -1000 : 0), car));
        _near.Sort(static (a, b) => a.Distance.CompareTo(b.Distance));
        if (_near.Count > Max) _near.RemoveRange(Max, _near.Count - Max);

        var gears = _library.CarClass == "electric" ? 1 : 4;
        var changed = false;
        foreach (var box in _cars.Values) box.IsNear = false;
        foreach (var (_, car) in _near)
        {
            if (!_cars.TryGetValue(car.Id, out var box))
            {
                _cars[car.Id] = box = new Gearbox(new RunningEngine(_library.Engine, car.Id), car.Velocity.Length(), gears);
                changed = true;
            }
            box.IsNear = true;
        }

        foreach (var car in cars)
        {
            if (!_cars.TryGetValue(car.Id, out var box) || !box.IsNear) continue;
            box.Presence = Math.Clamp(box.Presence + seconds / Fade, 0, 1);
            box.Drive(car.Velocity.Length(), TopSpeed, gears, car.InPitLane, seconds, Clock.Time);

            var offset = car.Position - ear;
            var distance = Math.Max(1, offset.Length());
            var leaving = Vector3.Dot(car.Velocity - center.Velocity, offset) / distance;
            box.Engine.Rev *= Math.Clamp(SpeedOfSound / (SpeedOfSound + leaving), 0.88f, 1.12f);
            box.Engine.Cut = 16_000 / (1 + distance / 18);
            var angle = (Math.Clamp(Vector3.Dot(offset, right) / distance, -1, 1) * 0.85f + 1) * MathF.PI / 4;
            var gain = 27 / (12 + distance) * Volume * box.Presence;
            box.Engine.Left = MathF.Cos(angle) * 1.41421f * gain;
            box.Engine.Right = MathF.Sin(angle) * 1.41421f * gain;
        }
        foreach (var (id, box) in _cars)
            if (!box.IsNear && !box.Leave(seconds)) changed |= _cars.Remove(id);
        if (changed) Sound.Engines = [.. _cars.Values.Select(box => box.Engine)];
    }

    /// <summary>Fades out all engines and removes them. Called in every frame without a race.</summary>
    public void Stop(float seconds)
    {
        if (_cars.Count == 0) return;
        var heard = false;
        foreach (var box in _cars.Values) heard |= box.Leave(seconds);
        if (heard) return;
        _cars.Clear();
        Sound.Engines = [];
    }
}
