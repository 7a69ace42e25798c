using System.Numerics;

/// <summary>How a car of a race is seen to move, from one picture to the next.</summary>
public sealed class CarMotion(VisualVehicle car)
{
    /// <summary>Half of a car, across and along.</summary>
    private static readonly Vector2 Usual = new(0.95f, 2.7f);

    private readonly MeshRenderer _body = car.Node.Below<MeshRenderer>().First();
    private Vector2 _half, _velocity;
    private readonly ToAndFro _sway = new(0.1f), _wobble = new(30 * MathF.PI / 180);
    private int _pictures;

    public VisualVehicle Car => car;
    public Vector2 At { get; private set; }
    public Vector2 Nose { get; private set; }
    public bool IsInPits => car.vehicle.pathController.currentPathType != PathController.PathType.Track;

    /// <summary>Metres a second.</summary>
    public float Speed { get; private set; }

    /// <summary>Since the last picture.</summary>
    public Vector2 Way { get; private set; }

    /// <summary>Radians since then.</summary>
    public float Turn { get; private set; }

    /// <summary>Metres a second by which it goes faster than in the last picture.</summary>
    public float Gain { get; private set; }

    /// <summary>Metres by which it is farther from where it would have come than any car can steer, brake or accelerate.</summary>
    public float Leap { get; private set; }

    /// <summary>Metres by which it goes to one side and, at once, back to the other, without a bend that asks for it.</summary>
    public float Twitch { get; private set; }

    /// <summary>Radians a second by which its nose turns and, at once, turns back.</summary>
    public float Wobble { get; private set; }

    /// <summary>Radians between its nose and its way.</summary>
    public float Slide => Way == default ? 0 : MathF.Abs(Angle(Nose, Way));

    /// <summary>It may be anywhere when it is seen again.</summary>
    public void Forget() => _pictures = 0;

    /// <returns>Whether it can be told how it moves.</returns>
    public bool Look(TrackProfile road, float seconds, double time)
    {
        // Who is knocked out is in his garage at once.
        if (!car.IsSeen || car.vehicle.pathController.currentPathType == PathController.PathType.GarageExit)
        {
            Forget();
            return false;
        }
        // Where nobody looks it has no shape.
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

    /// <summary>By how much a way goes to the side of the last one.</summary>
    private static float Sideways(Vector2 way, Vector2 last) => (way.X * last.Y - way.Y * last.X) / last.Length();

    /// <summary>The same for somebody who follows the racing line, or the way through the pits: in a double bend that swings over at once, too.</summary>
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

    /// <summary>How deep the outlines of two cars are in each other, in metres; none below 0.</summary>
    public static float Overlap(CarMotion one, CarMotion other)
    {
        var between = other.At - one.At;
        if (between.LengthSquared() > 100) return -1;
        var least = float.MaxValue;
        foreach (var car in (ReadOnlySpan<CarMotion>)[one, other])
            foreach (var axis in (ReadOnlySpan<Vector2>)[car.Nose, new(car.Nose.Y, -car.Nose.X)])
                least = Math.Min(least, one.Reach(axis) + other.Reach(axis) - MathF.Abs(Vector2.Dot(between, axis)));
        return least;
    }

    private float Reach(Vector2 axis) => _half.Y * MathF.Abs(Vector2.Dot(axis, Nose)) + _half.X * MathF.Abs(Vector2.Dot(axis, new(Nose.Y, -Nose.X)));

    /// <summary>How far its outer side is over the edge of the road, in metres. Where the pit lane comes and goes there is none.</summary>
    public float BesideRoad(TrackProfile road)
    {
        if (IsInPits) return 0;
        var away = road.Distance(At, out var nearest);
        if (nearest < 0) return away;
        var off = Vector2.Dot(At - road.Middle[nearest], road.Right[nearest]);
        return off * road.Venue.Pits.Sign > 0 && road.PitLaneAt(nearest) != null ? 0 : MathF.Abs(off) + _half.X - TrackProfile.HalfRoad;
    }
}
