using System.Numerics;

/// <summary>A point that vehicles drive to, and the points to which they can drive from there.</summary>
public sealed class Waypoint : Component
{
    public enum WaypointType { Halt, Random, RandomNoRepeat }

    public enum DelayType { Fixed, Randomized }

    public WaypointType destinationType = WaypointType.RandomNoRepeat;
    public DelayType delay;

    /// <summary>
    /// The shortest and the longest time in seconds that a vehicle waits before it drives to this point.
    /// </summary>
    public float delayMin, delayMax;

    /// <summary>
    /// Whether a vehicle that waits here turns slowly towards its next point; otherwise it turns at once.
    /// </summary>
    public bool orientate;
    public Waypoint[] connections = [];

    /// <param name="origin">
    /// The point that the vehicle came from. Some kinds of waypoints never send it back there.
    /// </param>
    /// <returns>The next point; null if the route ends here.</returns>
    public Waypoint? GetNextPoint(Waypoint? origin) => destinationType switch
    {
        WaypointType.Random => PickRandomPoint(connections),
        WaypointType.RandomNoRepeat => PickRandomPoint([.. connections.Where(point => point != origin)]),
        _ => null,
    };

    private static Waypoint? PickRandomPoint(Waypoint[] points) =>
        points.Length == 0 ? null : points[RandomUtility.GetRandom(0, points.Length)];

    public float GetDelayTime() => delay == DelayType.Fixed
        ? delayMax
        : float.Lerp(delayMin, delayMax, RandomUtility.GetRandom01());
}

/// <summary>A vehicle that drives from one waypoint to the next for as long as there is one.</summary>
public sealed class WaypointAgent : Component
{
    public Waypoint? originPoint;

    /// <summary>The speed in metres per second.</summary>
    public float speed = 10;

    private Waypoint? mDestinationPoint;
    private double mStartTime, mDelayStartTime, mExpectedTime;
    private Quaternion mStartRotation, mEndRotation;

    protected override void OnActivate()
    {
        if (mDestinationPoint == null && originPoint is { } first) NextWaypoint(first);
    }

    public void NextWaypoint(Waypoint decisionWaypoint)
    {
        var next = decisionWaypoint.GetNextPoint(originPoint);
        originPoint = decisionWaypoint;
        mDestinationPoint = next;
        if (next == null) return;
        var offset = next.Node.Transform.Position - decisionWaypoint.Node.Transform.Position;
        mDelayStartTime = Clock.Time;
        mStartTime = Clock.Time + next.GetDelayTime();
        mExpectedTime = Math.Max(.01, offset.Length() / speed);
        mStartRotation = Node.Transform.Rotation;
        mEndRotation = Angles.GetLookRotation(offset);
        if (!decisionWaypoint.orientate) Node.Transform.Rotation = mEndRotation;
    }

    protected override void OnFrame()
    {
        if (originPoint is not { } from || mDestinationPoint is not { } to) return;
        if (Clock.Time <= mStartTime)
        {
            if (from.orientate)
                Node.Transform.Rotation = Quaternion.Slerp(mStartRotation, mEndRotation,
                    (float)Math.Clamp((Clock.Time - mDelayStartTime) / Math.Max(.01, mStartTime - mDelayStartTime), 0,
                        1));
            return;
        }
        var t = (float)Math.Clamp((Clock.Time - mStartTime) / mExpectedTime, 0, 1);
        Node.Transform.Position = Vector3.Lerp(from.Node.Transform.Position, to.Node.Transform.Position, t);
        Node.Transform.Rotation = mEndRotation;
        if (t >= 1) NextWaypoint(to);
    }
}
