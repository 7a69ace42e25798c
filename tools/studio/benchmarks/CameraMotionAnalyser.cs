using System.Numerics;

/// <summary>Measures how the camera of a race moves from one frame to the next.</summary>
public sealed class CameraMotionAnalyser
{
    private readonly List<MeshRenderer> _walls;
    private readonly Queue<(double Time, float Yaw)> _recentYaws = [];
    private Vector3 _cameraPosition, _carPosition;
    private Quaternion _cameraRotation;
    private object? _previousCameraShotKey;
    private readonly MotionJitterDetector _yawJitter = new(8);
    private float _previousYaw;

    public CameraMotionAnalyser(CircuitScene circuit) =>
        _walls =
        [
            .. circuit.visual?.Root.GetAllBelow<MeshRenderer>().Where(part =>
                part.Node.Name is "Wall" or "PitWall" or "Garages" && part.Mesh != null) ?? []
        ];

    /// <summary>How far the camera has turned since the last frame, in degrees.</summary>
    public float TurnDegreesSinceLastFrame { get; private set; }

    /// <summary>How far the camera has turned within the last second, in degrees.</summary>
    public float TurnDegreesInLastSecond { get; private set; }

    /// <summary>
    /// How fast the camera has turned one way and immediately back, in degrees per second; 0 if it hasn't.
    /// </summary>
    public float YawJitter { get; private set; }

    /// <summary>How far the camera has moved relative to its car since the last frame, in metres.</summary>
    public float JumpDistance { get; private set; }
    public bool IsCarInView { get; private set; }
    public bool IsCarBehindWall { get; private set; }

    /// <summary>
    /// Call when the camera changes to another shot, so that the jump between the two isn't measured.
    /// </summary>
    public void Reset() => _previousCameraShotKey = null;

    /// <returns>
    /// Whether the camera still shows the same shot of a car as in the last frame, so that its movement can be judged.
    /// </returns>
    public bool Update(float seconds, double time)
    {
        var controller = SessionCameraController.instance;
        if (controller is not { type: SessionCameraController.Behaviour.CarLock, vehicle.visualVehicle: { } car })
        {
            Reset();
            return false;
        }
        var behaviour = controller.GetBehaviour(controller.type);
        var shot = (car, behaviour.lookAtPoint != null);
        var camera = controller.GetCamera();
        var (cameraPosition, rotation) = camera.SmoothedPose;
        var carPosition = car.Node.GetAllBelow<MeshRenderer>().First().SmoothedTransform.Translation;
        var ahead = Vector3.Transform(Vector3.UnitZ, rotation);
        var yaw = MathF.Atan2(ahead.X, ahead.Z) * 180 / MathF.PI;
        var isSameShot = shot.Equals(_previousCameraShotKey) && behaviour.lookAtPoint == null;
        if (!isSameShot)
        {
            _previousYaw = yaw;
            _yawJitter.Reset();
            _recentYaws.Clear();
        }

        TurnDegreesSinceLastFrame =
            2 * MathF.Acos(Math.Clamp(MathF.Abs(Quaternion.Dot(rotation, _cameraRotation)), 0, 1)) * 180 / MathF.PI;
        JumpDistance = (cameraPosition - _cameraPosition - (carPosition - _carPosition)).Length();
        YawJitter = _yawJitter.Update(MathF.IEEERemainder(yaw - _previousYaw, 360) / seconds, time);
        while (_recentYaws.TryPeek(out var oldestYaw) && time - oldestYaw.Time > 1) _recentYaws.Dequeue();
        TurnDegreesInLastSecond = _recentYaws.Count == 0
            ? 0
            : _recentYaws.Max(then => MathF.Abs(MathF.IEEERemainder(yaw - then.Yaw, 360)));
        _recentYaws.Enqueue((time, yaw));
        IsCarInView = camera.ToViewport(car.modelPosition) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 };
        IsCarBehindWall = IsBehindWall(carPosition with { Y = 0.9f }, cameraPosition);
        _cameraPosition = cameraPosition;
        _carPosition = carPosition;
        _cameraRotation = rotation;
        _previousYaw = yaw;
        _previousCameraShotKey = shot;
        // Doesn't judge the camera while it moves to another car, because it may move at any speed then.
        return isSameShot && !controller.isTransitioning;
    }

    private bool IsBehindWall(Vector3 from, Vector3 to)
    {
        var offset = to - from;
        foreach (var wall in _walls)
        {
            var mesh = wall.Mesh!;
            var toWall = mesh.Centre - from;
            if ((toWall - offset * Math.Clamp(Vector3.Dot(toWall, offset) / offset.LengthSquared(), 0, 1))
                .LengthSquared() > mesh.Radius * mesh.Radius)
                continue;
            var corners = mesh.Vertices;
            var order = mesh.Indices;
            for (var i = 0; i < order.Length; i += 3)
                if (IntersectsTriangle(from, offset, corners[order[i]].Position, corners[order[i + 1]].Position,
                    corners[order[i + 2]].Position))
                    return true;
        }
        return false;
    }

    /// <summary>Whether a movement passes through a triangle, such as one of a wall.</summary>
    private static bool IntersectsTriangle(Vector3 from, Vector3 direction, Vector3 a, Vector3 b, Vector3 c)
    {
        var (one, other) = (b - a, c - a);
        var perpendicular = Vector3.Cross(direction, other);
        var size = Vector3.Dot(one, perpendicular);
        if (MathF.Abs(size) < 1e-9f) return false;
        var offsetFromCorner = from - a;
        var u = Vector3.Dot(offsetFromCorner, perpendicular) / size;
        if (u is < 0 or > 1) return false;
        var up = Vector3.Cross(offsetFromCorner, one);
        var v = Vector3.Dot(direction, up) / size;
        return v >= 0 && u + v <= 1 && Vector3.Dot(other, up) / size is > 0 and < 1;
    }
}
