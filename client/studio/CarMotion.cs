using System.Numerics;

/// <summary>Measures how a car moves on screen in a race, from one frame to the next.</summary>
public sealed class CarMotion(VisualVehicle car)
{
    /// <summary>Half the width and half the length of a usual car, in metres.</summary>
    private static readonly Vector2 Usual = new(0.95f, 2.7f);

    private readonly MeshRenderer _body = car.Node.Below<MeshRenderer>().First();
    private Vector2 _half, _velocity;
    private readonly JitterDetector _sway = new(0.1f), _wobble = new(30 * MathF.PI / 180);
    private int _pictures;

    public VisualVehicle Car => car;
    public Vector2 At { get; private set; }
    public Vector2 Nose { get; private set; }
    public bool IsInPits => car.vehicle.pathController.currentPathType != PathController.PathType.Track;

    /// <summary>In metres per second.</summary>
    public float Speed { get; private set; }

    /// <summary>How the car has moved since the last frame, in metres.</summary>
    public Vector2 Way { get; private set; }

    /// <summary>How far the car has turned since the last frame, in radians.</summary>
    public float Turn { get; private set; }

    /// <summary>How much faster the car is than in the last frame, in metres per second.</summary>
    public float Gain { get; private set; }

    /// <summary>How many metres the car is further from its expected position than steering, braking or accelerating could explain.</summary>
    public float Leap { get; private set; }

    /// <summary>How many metres the car has swerved one way and at once back, without a bend that demands it; 0 if it hasn't.</summary>
    public float Twitch { get; private set; }

    /// <summary>How fast the car's nose has turned one way and at once back, in radians per second; 0 if it hasn't.</summary>
    public float Wobble { get; private set; }

    /// <summary>The angle between the car's nose and its direction of travel, in radians.</summary>
    public float Slide => Way == default ? 0 : MathF.Abs(Angle(Nose, Way));

    /// <summary>Call while the car isn't on screen, because it can be anywhere when it appears again.</summary>
    public void Forget() => _pictures = 0;

    /// <returns>Whether the car has been on screen for long enough to judge its movement.</returns>
    public bool Look(TrackProfile road, float seconds, double time)
    {
        // A car that is knocked out of the race is put into its garage at once, which is no movement to judge.
        if (!car.IsSeen || car.vehicle.pathController.currentPathType == PathController.PathType.GarageExit)
        {
            Forget();
            return false;
        }
        // Without a window, a car has no shape, so a usual size is assumed.
        var (shown, mesh) = (_body.Shown, _body.Levels?[0].Mesh);
        var (nose, centre) = (new Vector2(shown.M31, shown.M33), Vector3.Transform(mesh?.Centre ?? default, shown));
        _half = (mesh == null ? Usual : new Vector2(mesh.Max.X - mesh.Min.X, mesh.Max.Z - mesh.Min.Z) / 2) * nose.Length();
        nose = Vector2.Normalize(nose);
        var at = new Vector2(centre.X, centre.Z);
        Way = at - At;
        Turn = Angle(Nose, nose);
        (At, Nose) = (at, nose);
        var velocity = Way / seconds;
        (Gain, Leap, Speed) = (velocity.Length() - Speed, ((velocity - _velocity).Length() - Speed / 2) * seconds, velocity.Length());
        var frame = Math.Max(seconds, Clock.RealDelta);
        var (aside, bend) = (_velocity == default ? 0 : Sideways(velocity, _velocity) * frame, Bend(road, Speed * frame));
        Twitch = _sway.Follow(aside - Math.Clamp(aside, Math.Min(0, bend), Math.Max(0, bend)), time);
        Wobble = _wobble.Follow(Turn / seconds, time);
        _velocity = velocity;
        return ++_pictures > 3;
    }

    /// <summary>How far a movement goes sideways, seen in the direction of the previous one.</summary>
    private static float Sideways(Vector2 direction, Vector2 last) => (direction.X * last.Y - direction.Y * last.X) / last.Length();

    /// <summary>
    /// How far the racing line itself goes sideways over this distance, or
    /// the pit lane for a car in the pits. A car may swerve by as much.
    /// </summary>
    private float Bend(TrackProfile road, float way)
    {
        road.Distance(At, out var nearest);
        if (nearest < 0) return 0;
        var pieces = Math.Max(1, (int)MathF.Round(way / road.Spacing));
        var (here, share) = (Line(0), way / (pieces * road.Spacing));
        return Sideways(Line(pieces) - here, here - Line(-pieces)) * share * share;

        Vector2 Line(int ahead)
        {
            var i = road.Wrap(nearest + ahead);
            var (right, _, line, lane) = road.Locate(road.Middle[i], i);
            return road.Middle[i] + right * (IsInPits ? lane : line);
        }
    }

    private static float Angle(Vector2 from, Vector2 to) => MathF.Atan2(to.X * from.Y - to.Y * from.X, Vector2.Dot(from, to));

    /// <summary>How far the outlines of two cars overlap, in metres; negative if they don't.</summary>
    public static float Overlap(CarMotion one, CarMotion other)
    {
        var between = other.At - one.At;
        if (between.LengthSquared() > 100) return -1;
        var min = float.MaxValue;
        foreach (var car in (ReadOnlySpan<CarMotion>)[one, other])
            foreach (var axis in (ReadOnlySpan<Vector2>)[car.Nose, new(car.Nose.Y, -car.Nose.X)])
                min = Math.Min(min, one.Reach(axis) + other.Reach(axis) - MathF.Abs(Vector2.Dot(between, axis)));
        return min;
    }

    private float Reach(Vector2 axis) => _half.Y * MathF.Abs(Vector2.Dot(axis, Nose)) + _half.X * MathF.Abs(Vector2.Dot(axis, new(Nose.Y, -Nose.X)));

    /// <summary>
    /// How far the car's outer side is beyond the edge of the road, in metres; 0
    /// or less if it isn't. Where the pit lane branches off, the road has no edge.
    /// </summary>
    public float BesideRoad(TrackProfile road)
    {
        if (IsInPits) return 0;
        var away = road.Distance(At, out var nearest);
        if (nearest < 0) return away;
        var off = Vector2.Dot(At - road.Middle[nearest], road.Right[nearest]);
        return off * road.Venue.Pits.Sign > 0 && road.PitLaneAt(nearest) != null ? 0 : MathF.Abs(off) + _half.X - TrackProfile.HalfRoad;
    }
}
