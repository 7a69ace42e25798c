using System.Numerics;

/// <summary>
/// A smooth path through points. Distances along the path are the sums of the straight distances between its points.
/// </summary>
public sealed class Spline
{
    /// <summary>A point of the path, with what changes for a car that reaches it.</summary>
    public sealed class ControlPoint(Vector3 position, float distance)
    {
        public readonly Vector3 Position = position;
        public readonly float Distance = distance;
        public TutorialVehicleState? VehicleStateWhenReached;
        public TutorialVehiclePitState? PitStopDetails;
        public TutorialStandingsState? StandingsWhenReached;
        public ScriptedCarRouteChange? CarRouteChange;
    }

    public readonly List<ControlPoint> ControlPoints = [];

    /// <summary>The path that begins where this one ends; null if there is none.</summary>
    public Spline? Next;

    public float Length => ControlPoints.Count == 0 ? 0 : ControlPoints[^1].Distance;

    public ControlPoint Add(Vector3 position)
    {
        var distance = ControlPoints.Count == 0 ? 0 : Length + Vector3.Distance(ControlPoints[^1].Position, position);
        ControlPoints.Add(new(position, distance));
        return ControlPoints[^1];
    }

    /// <param name="lastPassedPointIndex">The index of the last point before the distance.</param>
    /// <returns>The position, and the direction of the path there.</returns>
    public (Vector3 Place, Vector3 Ahead) At(float distance, int lastPassedPointIndex)
    {
        var from = Point(lastPassedPointIndex);
        var to = Point(lastPassedPointIndex + 1);
        if (to.Distance <= from.Distance) return (from.Position, default);
        var t = Math.Clamp((distance - from.Distance) / (to.Distance - from.Distance), 0, 1);
        var a = Point(lastPassedPointIndex - 1).Position;
        var b = from.Position;
        var c = to.Position;
        var d = Point(lastPassedPointIndex + 2).Position;
        return (b + (c - a + (2 * a - 5 * b + 4 * c - d + (3 * (b - c) + d - a) * t) * t) * (t / 2),
            c - a + (2 * (2 * a - 5 * b + 4 * c - d) + 3 * (3 * (b - c) + d - a) * t) * t);
    }

    private ControlPoint Point(int index) => ControlPoints[Math.Clamp(index, 0, ControlPoints.Count - 1)];
}

/// <summary>Moves along a spline, and reports each point that it passes. At the end it stays where it is.</summary>
public sealed class SplineFollower
{
    private int _lastPassedPointIndex = -1;

    public event Action<SplineFollower, Spline.ControlPoint>? OnControlPointReached;
    public event Action<SplineFollower>? OnEndReached;

    public Spline? Spline { get; private set; }
    public bool IsPlaying { get; private set; }

    /// <summary>
    /// The speed in metres per real second. It is higher than the speed of a
    /// racing car, because the scripted race is played faster than in real time.
    /// </summary>
    public float Speed = 800;

    /// <summary>The distance from the start of the path, in metres.</summary>
    public float DistanceFromStart { get; private set; }

    public void SetPath(Spline spline)
    {
        Spline = spline;
        DistanceFromStart = 0;
        _lastPassedPointIndex = -1;
        IsPlaying = false;
    }

    public void Play() => IsPlaying = Spline != null;
    public void Pause() => IsPlaying = false;

    public (Vector3 Place, Vector3 Ahead) CurrentPose =>
        Spline!.At(DistanceFromStart, Math.Max(_lastPassedPointIndex, 0));

    public void Update(float delta)
    {
        if (!IsPlaying || Spline is not { } path) return;
        DistanceFromStart = Math.Min(DistanceFromStart + Speed * delta, path.Length);
        while (_lastPassedPointIndex + 1 < path.ControlPoints.Count
            && path.ControlPoints[_lastPassedPointIndex + 1].Distance <= DistanceFromStart)
            OnControlPointReached?.Invoke(this, path.ControlPoints[++_lastPassedPointIndex]);
        if (DistanceFromStart >= path.Length) OnEndReached?.Invoke(this);
    }
}
