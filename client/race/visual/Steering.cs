using System.Numerics;
using PathType = PathController.PathType;

/// <summary>
/// Drives a car to where the race has it. The race knows cars as points, which go to and fro from step to step, and through each other.
/// Along the road a car is seen where the race says. Across it, it keeps to its line, or beside it where others need room, and gets there
/// over so many metres: nobody slides or turns where he stands, however few pictures are drawn.
/// </summary>
public sealed class Steering
{
    /// <summary>Metres from the middle of a car to the axle that it drags along, and to the middle of its tightest turn.</summary>
    private const float axle = 0.7f, tightest = 4;

    /// <summary>Seconds that a car needs to get to another line.</summary>
    private const float soon = 0.1f;

    /// <summary>Metres between the middles of two cars, beside and behind each other, and on which they begin to make that room.</summary>
    private const float beside = 4, behind = 5.9f, approach = 30;

    /// <summary>As far from the middle of the road, and of the pit lane, as a car is ever seen.</summary>
    private const float edge = 6.4f, laneside = 1.2f;

    // What lies across the road is measured to the right of its middle.
    private (float Line, float Lane, float Off) mGuides;
    private float mAlong, mSide, mLean, mWanted, mBack, mSlack, mWantedBack, mHeading;
    private Vector3 mAt, mSeen, mRight;
    private PathType mPath;

    /// <summary>Metres since the last frame.</summary>
    public float rolled { get; private set; }

    /// <summary>Metres a second.</summary>
    public float speed { get; private set; }

    /// <summary>Radians to the right since the last frame.</summary>
    public float turned { get; private set; }

    /// <summary>How far it has just left its way. A camera takes more time for that.</summary>
    public Vector3 swerve { get; private set; }

    /// <summary>Metres from the start line, on the track; none in the pits.</summary>
    public float? along => IsOnRoad && mPath == PathType.Track ? mAlong : null;

    /// <summary>From the middle of the road, as the race has it.</summary>
    public float off => along == null ? 0 : mGuides.Off;

    private bool IsOnRoad => mRight != default;

    /// <summary>The car is put somewhere, and has not driven there.</summary>
    public void Forget() => mRight = default;

    public static void Drive(IReadOnlyList<VisualVehicle> cars, TrackProfile track)
    {
        foreach (var car in cars) car.steering.Follow(car, track);
        MakeRoom(cars, track.Shape.Length);
        foreach (var car in cars) car.steering.Steer(car.Node.Transform);
    }

    /// <param name="car">It is where the race has put it or, while the race stands still, where it was seen last.</param>
    private void Follow(VisualVehicle car, TrackProfile track)
    {
        const float far = 30;
        var (at, ahead, path, last) = (car.Node.Transform.Position, car.Node.Transform.Forward, car.vehicle.pathController.currentPathType, mGuides);
        var way = at == mSeen ? 0 : Vector3.Distance(at, mAt);
        var isPut = way > far || !IsOnRoad;
        rolled = isPut ? 0 : way;
        speed = rolled / Math.Max(Clock.Delta, 1e-3f);
        if (way == 0 && car.Node.Active) return;
        var place = new Vector2(at.X, at.Z);
        if (isPut) (mSeen, mHeading) = (at, MathF.Atan2(ahead.X, ahead.Z));
        (mAt, mRight) = (at, default);
        if (!car.Node.Active || track.Distance(place, out var nearest) > far) return;
        (var right, mGuides.Off, mGuides.Line, mGuides.Lane) = track.Locate(place, nearest);
        (mRight, mAlong) = (new(right.X, 0, right.Y), nearest * track.Spacing + Vector2.Dot(place - track.Middle[nearest], track.Forward[nearest]));
        if (isPut) (mPath, mSide, mLean, mBack, last) = (path, mGuides.Off, 0, 0, mGuides);
        // What it follows goes over to one side itself, and on another path does so differently.
        var bend = Guide(mGuides, path) - Guide(last, path);
        if (path != mPath) mLean += (Guide(mGuides, mPath) - Guide(last, mPath) - bend) / way;
        mPath = path;
        var (from, to) = Room();
        // Whoever is too far out steers back.
        mSide = Math.Clamp(mSide + bend, Math.Min(mSide, from), Math.Max(mSide, to));
    }

    private static bool IsLane(PathType path) => path is PathType.PitlaneEntry or PathType.Pitlane or PathType.PitlaneExit;

    /// <summary>The racing line, the way through the pits, or wherever the race steers: into boxes and garages.</summary>
    private static float Guide((float Line, float Lane, float Off) at, PathType path) => path == PathType.Track ? at.Line : IsLane(path) ? at.Lane : at.Off;

    private (float From, float To) Room()
    {
        if (mPath == PathType.Track) return (-edge, edge);
        var guide = Guide(mGuides, mPath);
        var room = laneside * Math.Max(0, 1 - MathF.Abs(guide - mGuides.Lane) / (PitLane.BoxOffset - PitLane.LaneOffset));
        return (guide - room, guide + room);
    }

    private void Want(float side)
    {
        var (from, to) = Room();
        mWanted = Math.Clamp(side, from, to);
    }

    /// <summary>All want to drive on their lines, and push each other aside where they come too close.</summary>
    private static void MakeRoom(IReadOnlyList<VisualVehicle> cars, float lap)
    {
        const int rounds = 40;
        foreach (var car in cars)
        {
            car.steering.Want(Guide(car.steering.mGuides, car.steering.mPath));
            car.steering.mWantedBack = 0;
        }
        for (var round = 0; round < rounds; round++)
            for (var i = 0; i < cars.Count; i++)
                for (var k = i + 1; k < cars.Count; k++) Part(cars[i].steering, cars[k].steering, lap);
        for (var round = 0; round < rounds; round++)
            foreach (var one in cars)
                foreach (var other in cars) FallIn(one.steering, other.steering, lap);
    }

    /// <summary>Metres from where one is seen to the other.</summary>
    private static float Ahead(Steering one, Steering other, float lap) => MathF.IEEERemainder(other.mAlong - one.mAlong, lap) + one.mBack - other.mBack;

    private static void Part(Steering one, Steering other, float lap)
    {
        const float gives = 0.25f;
        if (!one.IsOnRoad || !other.IsOnRoad) return;
        var ahead = Ahead(one, other, lap) + (other.speed - one.speed) * soon;
        // Far apart it is less than none: there they may still change sides, and nobody has to leap back to his line when the other is gone.
        var room = beside * Math.Min(1, (behind + approach - MathF.Abs(ahead)) / approach);
        var side = other.mSide < one.mSide ? -1 : 1;
        var missing = room - (other.mWanted - one.mWanted) * side;
        if (missing <= 0) return;
        // Little by little: else those who come last would take all the room where there isn't enough.
        one.Want(one.mWanted - side * missing * gives);
        other.Want(other.mWanted + side * missing * gives);
    }

    /// <summary>Three can't drive side by side through the pits: whoever has no room beside the one before him falls in behind.</summary>
    private static void FallIn(Steering one, Steering other, float lap)
    {
        const float width = 2;
        if (!one.IsOnRoad || !other.IsOnRoad || !IsLane(one.mPath) || !IsLane(other.mPath) || MathF.Abs(other.mWanted - one.mWanted) >= width) return;
        var ahead = Ahead(one, other, lap);
        if (ahead < 0) other.mWantedBack = Math.Max(other.mWantedBack, one.mWantedBack + behind + ahead - one.mBack + other.mBack);
    }

    private void Steer(Transform seen)
    {
        // Metres aside and back for each that it rolls: nobody darts across the road, and whoever falls back drives on.
        const float steepest = 0.15f, slowest = 0.5f, calm = 0.3f, shortest = 4;
        var lookAhead = shortest + speed * soon;
        var (side, back, rear) = (mSide, mBack, mSeen - new Vector3(MathF.Sin(mHeading), 0, MathF.Cos(mHeading)) * axle);
        mSide = SimMathf.SmoothDamp(mSide, mWanted, ref mLean, lookAhead, steepest, rolled);
        mBack = SimMathf.SmoothDamp(mBack, mWantedBack, ref mSlack, lookAhead, slowest, rolled);
        var ahead = new Vector3(-mRight.Z, 0, mRight.X);
        swerve = (swerve + mRight * (mSide - side) - ahead * (mBack - back)) * (1 - CameraBehaviour.Share(calm));
        mSeen = mAt + mRight * (mSide - mGuides.Off) - ahead * mBack;
        var turn = MathF.IEEERemainder(MathF.Atan2(mSeen.X - rear.X, mSeen.Z - rear.Z) - mHeading, MathF.Tau);
        turned = Math.Clamp(turn, -rolled / tightest, rolled / tightest);
        mHeading += turned;
        (seen.Position, seen.Rotation) = (mSeen, Quaternion.CreateFromAxisAngle(Vector3.UnitY, mHeading));
    }
}
