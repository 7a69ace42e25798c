using System.Numerics;

/// <summary>Measures how a car moves on screen in a race, from one frame to the next.</summary>
public sealed class CarMotionAnalyser(VisualVehicle car)
{
    /// <summary>Half the width and half the length of a usual car, in metres.</summary>
    private static readonly Vector2 AssumedHalfCarSize = new(0.95f, 2.7f);

    private readonly MeshRenderer _body = car.Node.GetAllBelow<MeshRenderer>().First();
    private Vector2 _halfCarSize, _velocity;
    private readonly MotionJitterDetector _sidewaysJitter = new(0.1f), _turnJitter = new(30 * MathF.PI / 180);
    private int _frameCount;

    public VisualVehicle Car => car;
    public Vector2 At { get; private set; }
    public Vector2 Heading { get; private set; }
    public bool IsInPits => car.vehicle.pathController.currentPathType != PathController.PathType.Track;

    /// <summary>The car's speed, in metres per second.</summary>
    public float Speed { get; private set; }

    /// <summary>The car's movement since the last frame, in metres.</summary>
    public Vector2 MovementSinceLastFrame { get; private set; }

    /// <summary>How far the car has turned since the last frame, in radians.</summary>
    public float TurnRadiansSinceLastFrame { get; private set; }

    /// <summary>
    /// How much faster the car is than in the last frame, in metres per second; negative if it is slower.
    /// </summary>
    public float SpeedGainSinceLastFrame { get; private set; }

    /// <summary>
    /// How far the car is from its expected position, in metres,
    /// beyond what steering, braking or accelerating could explain.
    /// </summary>
    public float ImpossibleMovementSinceLastFrame { get; private set; }

    /// <summary>
    /// How far the car has swerved one way and immediately back, in metres,
    /// without a bend in the track that demands it; 0 if it hasn't.
    /// </summary>
    public float SidewaysJitterMetres { get; private set; }

    /// <summary>
    /// How fast the car's nose has turned one way and immediately back, in radians per second; 0 if it hasn't.
    /// </summary>
    public float TurnJitterRadiansPerSecond { get; private set; }

    /// <summary>The angle between the car's nose and its direction of travel, in radians.</summary>
    public float SlipAngle => MovementSinceLastFrame == default ? 0 : MathF.Abs(Angle(Heading, MovementSinceLastFrame));

    /// <summary>
    /// Call while the car isn't on screen. It can then appear anywhere without this counting as a movement.
    /// </summary>
    public void Reset() => _frameCount = 0;

    /// <returns>Whether the car has been on screen for long enough to judge its movement.</returns>
    public bool Update(TrackGeometry track, float seconds, double time)
    {
        // Ignores cars that have been knocked out of the race, because
        // they are put into their garage from one frame to the next.
        if (!car.IsModelVisible || car.vehicle.pathController.currentPathType == PathController.PathType.GarageExit)
        {
            Reset();
            return false;
        }
        // Assumes a usual size if there is no window, because cars have no shape then.
        var bodyTransform = _body.SmoothedTransform;
        var mesh = _body.DetailLevels?[0].Mesh;
        var heading = new Vector2(bodyTransform.M31, bodyTransform.M33);
        var centre = Vector3.Transform(mesh?.Centre ?? default, bodyTransform);
        _halfCarSize =
            (mesh == null ? AssumedHalfCarSize : new Vector2(mesh.Max.X - mesh.Min.X, mesh.Max.Z - mesh.Min.Z) / 2)
            * heading.Length();
        heading = Vector2.Normalize(heading);
        var position = new Vector2(centre.X, centre.Z);
        MovementSinceLastFrame = position - At;
        TurnRadiansSinceLastFrame = Angle(Heading, heading);
        At = position;
        Heading = heading;
        var velocity = MovementSinceLastFrame / seconds;
        SpeedGainSinceLastFrame = velocity.Length() - Speed;
        ImpossibleMovementSinceLastFrame = ((velocity - _velocity).Length() - Speed / 2) * seconds;
        Speed = velocity.Length();
        var frame = Math.Max(seconds, Clock.RealDelta);
        var sidewaysMovement = _velocity == default ? 0 : GetSidewaysMovement(velocity, _velocity) * frame;
        var racingLineBend = GetRacingLineBend(track, Speed * frame);
        SidewaysJitterMetres =
            _sidewaysJitter.Update(
                sidewaysMovement - Math.Clamp(sidewaysMovement, Math.Min(0, racingLineBend),
                    Math.Max(0, racingLineBend)), time);
        TurnJitterRadiansPerSecond = _turnJitter.Update(TurnRadiansSinceLastFrame / seconds, time);
        _velocity = velocity;
        return ++_frameCount > 3;
    }

    /// <summary>
    /// Returns how far a movement goes sideways, compared with the direction of the previous movement.
    /// </summary>
    private static float GetSidewaysMovement(Vector2 direction, Vector2 last) =>
        (direction.X * last.Y - direction.Y * last.X) / last.Length();

    /// <summary>
    /// Returns how far the racing line bends sideways over this distance; in the pits, how far the pit lane
    /// bends. Cars that follow the bend swerve just as far, so this much swerving doesn't count as a fault.
    /// </summary>
    private float GetRacingLineBend(TrackGeometry track, float distance)
    {
        track.Distance(At, out var nearestPointIndex);
        if (nearestPointIndex < 0) return 0;
        var stepCount = Math.Max(1, (int)MathF.Round(distance / track.Spacing));
        var currentPoint = Line(0);
        var share = distance / (stepCount * track.Spacing);
        return GetSidewaysMovement(Line(stepCount) - currentPoint, currentPoint - Line(-stepCount)) * share * share;

        Vector2 Line(int ahead)
        {
            var i = track.Wrap(nearestPointIndex + ahead);
            var (right, _, lineOffset, pitLaneOffset) = track.GetOffsetsAcrossRoad(track.RoadMiddle[i], i);
            return track.RoadMiddle[i] + right * (IsInPits ? pitLaneOffset : lineOffset);
        }
    }

    private static float Angle(Vector2 from, Vector2 to) =>
        MathF.Atan2(to.X * from.Y - to.Y * from.X, Vector2.Dot(from, to));

    /// <summary>Returns how far the outlines of two cars overlap, in metres; negative if they don't.</summary>
    public static float GetOverlapMetres(CarMotionAnalyser one, CarMotionAnalyser other)
    {
        var offset = other.At - one.At;
        if (offset.LengthSquared() > 100) return -1;
        var min = float.MaxValue;
        foreach (var car in (ReadOnlySpan<CarMotionAnalyser>)[one, other])
        foreach (var axis in (ReadOnlySpan<Vector2>)[car.Heading, new(car.Heading.Y, -car.Heading.X)])
            min = Math.Min(min,
                one.GetHalfExtent(axis) + other.GetHalfExtent(axis) - MathF.Abs(Vector2.Dot(offset, axis)));
        return min;
    }

    private float GetHalfExtent(Vector2 axis) => _halfCarSize.Y * MathF.Abs(Vector2.Dot(axis, Heading))
        + _halfCarSize.X * MathF.Abs(Vector2.Dot(axis, new(Heading.Y, -Heading.X)));

    /// <summary>
    /// Returns how far the car's outer side is beyond the edge of the road, in metres; 0
    /// or less if it isn't. Doesn't check the side on which the pit lane branches off.
    /// </summary>
    public float GetDistanceOffRoad(TrackGeometry track)
    {
        if (IsInPits) return 0;
        var distance = track.Distance(At, out var nearestPointIndex);
        if (nearestPointIndex < 0) return distance;
        var sideOffset = Vector2.Dot(At - track.RoadMiddle[nearestPointIndex], track.Right[nearestPointIndex]);
        return sideOffset * track.Venue.Pits.Sign > 0 && track.GetPitLaneLateralOffset(nearestPointIndex) != null
            ? 0
            : MathF.Abs(sideOffset) + _halfCarSize.X - TrackGeometry.HalfRoadWidth;
    }
}
