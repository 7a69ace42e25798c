using System.Numerics;

/// <summary>Measures how a race's camera moves on screen, from one frame to the next.</summary>
public sealed class CameraMotion
{
    private readonly List<MeshRenderer> _walls;
    private readonly Queue<(double Time, float Yaw)> _lastSecond = [];
    private Vector3 _at, _car;
    private Quaternion _turn;
    private object? _shot;
    private readonly JitterDetector _swing = new(8);
    private float _yaw;

    public CameraMotion(CircuitScene circuit) =>
        _walls = [.. circuit.visual?.Root.Below<MeshRenderer>().Where(part => part.Node.Name is "Wall" or "PitWall" or "Garages" && part.Mesh != null) ?? []];

    /// <summary>How far the camera has turned since the last frame, in degrees.</summary>
    public float Turn { get; private set; }

    /// <summary>How far the camera has turned within the last second, in degrees.</summary>
    public float TurnInSecond { get; private set; }

    /// <summary>How fast the camera has turned one way and at once back, in degrees per second; 0 if it hasn't.</summary>
    public float Twitch { get; private set; }

    /// <summary>How far the camera has moved relative to its car since the last frame, in metres.</summary>
    public float Jump { get; private set; }
    public bool IsCarInPicture { get; private set; }
    public bool IsCarHidden { get; private set; }

    /// <summary>Call when the next frame belongs to another shot.</summary>
    public void Forget() => _shot = null;

    /// <returns>Whether the camera goes on with the same shot of a car, so that its movement can be judged.</returns>
    public bool Look(float seconds, double time)
    {
        var controller = SessionCameraController.instance;
        if (controller is not { type: SessionCameraController.Behaviour.CarLock, vehicle.visualVehicle: { } car })
        {
            Forget();
            return false;
        }
        var behaviour = controller.GetBehaviour(controller.type);
        var shot = (car, behaviour.lookAt != null);
        var (camera, ((at, rotation), position)) = (controller.GetCamera(), (controller.GetCamera().Shown, car.Node.Below<MeshRenderer>().First().Shown.Translation));
        var ahead = Vector3.Transform(Vector3.UnitZ, rotation);
        var yaw = MathF.Atan2(ahead.X, ahead.Z) * 180 / MathF.PI;
        var goesOn = shot.Equals(_shot) && behaviour.lookAt == null;
        if (!goesOn)
        {
            _yaw = yaw;
            _swing.Forget();
            _lastSecond.Clear();
        }

        Turn = 2 * MathF.Acos(Math.Clamp(MathF.Abs(Quaternion.Dot(rotation, _turn)), 0, 1)) * 180 / MathF.PI;
        Jump = (at - _at - (position - _car)).Length();
        Twitch = _swing.Follow(MathF.IEEERemainder(yaw - _yaw, 360) / seconds, time);
        while (_lastSecond.TryPeek(out var oldest) && time - oldest.Time > 1) _lastSecond.Dequeue();
        TurnInSecond = _lastSecond.Count == 0 ? 0 : _lastSecond.Max(then => MathF.Abs(MathF.IEEERemainder(yaw - then.Yaw, 360)));
        _lastSecond.Enqueue((time, yaw));
        IsCarInPicture = camera.ToViewport(car.shownAt) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 };
        IsCarHidden = IsBehindWall(position with { Y = 0.9f }, at);
        (_at, _car, _turn, _yaw, _shot) = (at, position, rotation, yaw, shot);
        // The camera isn't judged while it moves to another car, because it may be as fast as it wants then.
        return goesOn && !controller.isTransitioning;
    }

    private bool IsBehindWall(Vector3 from, Vector3 to)
    {
        var offset = to - from;
        foreach (var wall in _walls)
        {
            var mesh = wall.Mesh!;
            var off = mesh.Centre - from;
            if ((off - offset * Math.Clamp(Vector3.Dot(off, offset) / offset.LengthSquared(), 0, 1)).LengthSquared() > mesh.Radius * mesh.Radius) continue;
            var corners = mesh.Vertices;
            var order = mesh.Indices;
            for (var i = 0; i < order.Length; i += 3)
                if (Meets(from, offset, corners[order[i]].Position, corners[order[i + 1]].Position, corners[order[i + 2]].Position)) return true;
        }
        return false;
    }

    /// <summary>Whether a movement passes through a triangle, such as one of a wall.</summary>
    private static bool Meets(Vector3 from, Vector3 direction, Vector3 a, Vector3 b, Vector3 c)
    {
        var (one, other) = (b - a, c - a);
        var across = Vector3.Cross(direction, other);
        var size = Vector3.Dot(one, across);
        if (MathF.Abs(size) < 1e-9f) return false;
        var off = from - a;
        var u = Vector3.Dot(off, across) / size;
        if (u is < 0 or > 1) return false;
        var up = Vector3.Cross(off, one);
        var v = Vector3.Dot(direction, up) / size;
        return v >= 0 && u + v <= 1 && Vector3.Dot(other, up) / size is > 0 and < 1;
    }
}
