using System.Numerics;
using PathType = PathController.PathType;

/// <summary>
/// Decides where a car is drawn. In the simulation, cars are points that jump back and forth and pass through each other. So only their
/// position along the road is used. Across the road, the car follows its racing line, or moves beside it to make room for others. It
/// only moves sideways while it rolls forward, so that no car slides or turns on the spot, however low the frame rate.
/// </summary>
public sealed class Steering
{
    /// <summary>Metres from the middle of a car to its rear axle, which trails behind, and the radius of its tightest turn.</summary>
    private const float axle = 0.7f, minTurnRadius = 4;

    /// <summary>Seconds that a car needs to move sideways to another line.</summary>
    private const float laneChangeSeconds = 0.1f;

    /// <summary>
    /// The distances to keep between the middles of two cars that are side by side, and that are one behind the
    /// other, in metres; and how much earlier than that they begin to move apart.
    /// </summary>
    private const float beside = 4, behind = 5.9f, approachDistance = 30;

    /// <summary>How far from the middle of the road, and of the pit lane, a car is shown at most, in metres.</summary>
    private const float maxOffset = 6.4f, maxLaneOffset = 1.2f;

    // Positions across the road are metres to the right of its middle.
    private (float Line, float Lane, float Off) mGuides;
    private float mAlong, mSide, mLean, mWanted, mBack, mSlack, mWantedBack, mHeading;
    private Vector3 mAt, mSeen, mRight;
    private PathType mPath;

    /// <summary>How far the car has rolled since the last frame, in metres.</summary>
    public float rolled { get; private set; }

    /// <summary>Metres a second.</summary>
    public float speed { get; private set; }

    /// <summary>How far the car has turned to the right since the last frame, in radians.</summary>
    public float turned { get; private set; }

    /// <summary>How far the car has just moved aside. Cameras follow this part of its motion more slowly.</summary>
    public Vector3 swerve { get; private set; }

    /// <summary>Metres from the start line on the track; null in the pits.</summary>
    public float? along => IsOnRoad && mPath == PathType.Track ? mAlong : null;

    /// <summary>Metres from the middle of the road, as the race reports it; 0 in the pits.</summary>
    public float off => along == null ? 0 : mGuides.Off;

    private bool IsOnRoad => mRight != default;

    /// <summary>Call when the car is placed somewhere instead of driving there.</summary>
    public void Forget() => mRight = default;

    public static void Drive(IReadOnlyList<VisualVehicle> cars, TrackProfile track)
    {
        foreach (var car in cars) car.steering.Follow(car, track);
        MakeRoom(cars, track.Shape.Length);
        foreach (var car in cars) car.steering.Steer(car.Node.Transform);
    }

    /// <param name="car">Its node is at the position that the race reports or, during a pause, where the car was last drawn.</param>
    private void Follow(VisualVehicle car, TrackProfile track)
    {
        const float far = 30;
        var (at, ahead, path, last) = (car.Node.Transform.Position, car.Node.Transform.Forward, car.vehicle.pathController.currentPathType, mGuides);
        var distance = at == mSeen ? 0 : Vector3.Distance(at, mAt);
        var isPut = distance > far || !IsOnRoad;
        rolled = isPut ? 0 : distance;
        speed = rolled / Math.Max(Clock.Delta, 1e-3f);
        if (distance == 0 && car.Node.Active) return;
        var position = new Vector2(at.X, at.Z);
        if (isPut) (mSeen, mHeading) = (at, MathF.Atan2(ahead.X, ahead.Z));
        (mAt, mRight) = (at, default);
        if (!car.Node.Active || track.Distance(position, out var nearest) > far) return;
        (var right, mGuides.Off, mGuides.Line, mGuides.Lane) = track.Locate(position, nearest);
        (mRight, mAlong) = (new(right.X, 0, right.Y), nearest * track.Spacing + Vector2.Dot(position - track.Middle[nearest], track.Forward[nearest]));
        if (isPut) (mPath, mSide, mLean, mBack, last) = (path, mGuides.Off, 0, 0, mGuides);
        // The line that the car follows isn't straight, so the car moves sideways with it. Each path has its own line.
        var bend = Guide(mGuides, path) - Guide(last, path);
        if (path != mPath) mLean += (Guide(mGuides, mPath) - Guide(last, mPath) - bend) / distance;
        mPath = path;
        var (from, to) = Room();
        // A car that is already too far out isn't moved at once: it steers back.
        mSide = Math.Clamp(mSide + bend, Math.Min(mSide, from), Math.Max(mSide, to));
    }

    private static bool IsLane(PathType path) => path is PathType.PitlaneEntry or PathType.Pitlane or PathType.PitlaneExit;

    /// <summary>The line to follow: the racing line, the pit lane or, into boxes and garages, the reported position itself.</summary>
    private static float Guide((float Line, float Lane, float Off) at, PathType path) => path == PathType.Track ? at.Line : IsLane(path) ? at.Lane : at.Off;

    private (float From, float To) Room()
    {
        if (mPath == PathType.Track) return (-maxOffset, maxOffset);
        var guide = Guide(mGuides, mPath);
        var room = maxLaneOffset * Math.Max(0, 1 - MathF.Abs(guide - mGuides.Lane) / (PitLane.BoxOffset - PitLane.LaneOffset));
        return (guide - room, guide + room);
    }

    private void Want(float side)
    {
        var (from, to) = Room();
        mWanted = Math.Clamp(side, from, to);
    }

    /// <summary>Moves cars aside where they would come too close to each other on their lines.</summary>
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

    /// <summary>Metres along the road from one car to the other, as they are shown.</summary>
    private static float Ahead(Steering one, Steering other, float lap) => MathF.IEEERemainder(other.mAlong - one.mAlong, lap) + one.mBack - other.mBack;

    private static void Part(Steering one, Steering other, float lap)
    {
        const float gives = 0.25f;
        if (!one.IsOnRoad || !other.IsOnRoad) return;
        var ahead = Ahead(one, other, lap) + (other.speed - one.speed) * laneChangeSeconds;
        // Shrinks with the distance, and is negative for cars that are far apart, so that
        // neither has to jump back to its line when the other one is out of reach.
        var room = beside * Math.Min(1, (behind + approachDistance - MathF.Abs(ahead)) / approachDistance);
        var side = other.mSide < one.mSide ? -1 : 1;
        var missing = room - (other.mWanted - one.mWanted) * side;
        if (missing <= 0) return;
        // Move in small steps: otherwise, where there isn't enough room for all, the last pairs would take it.
        one.Want(one.mWanted - side * missing * gives);
        other.Want(other.mWanted + side * missing * gives);
    }

    /// <summary>Two cars fit side by side in the pit lane, but not three: a car that has no room beside the one ahead falls back behind it.</summary>
    private static void FallIn(Steering one, Steering other, float lap)
    {
        const float width = 2;
        if (!one.IsOnRoad || !other.IsOnRoad || !IsLane(one.mPath) || !IsLane(other.mPath) || MathF.Abs(other.mWanted - one.mWanted) >= width) return;
        var ahead = Ahead(one, other, lap);
        if (ahead < 0) other.mWantedBack = Math.Max(other.mWantedBack, one.mWantedBack + behind + ahead - one.mBack + other.mBack);
    }

    private void Steer(Transform seen)
    {
        // How many metres a car may move sideways and back for each metre driven. This
        // keeps it from darting across the road, and lets a car that falls back roll on.
        const float steepest = 0.15f, slowest = 0.5f, calm = 0.3f, shortest = 4;
        var lookAhead = shortest + speed * laneChangeSeconds;
        var (side, back, rear) = (mSide, mBack, mSeen - new Vector3(MathF.Sin(mHeading), 0, MathF.Cos(mHeading)) * axle);
        mSide = SimMathf.SmoothDamp(mSide, mWanted, ref mLean, lookAhead, steepest, rolled);
        mBack = SimMathf.SmoothDamp(mBack, mWantedBack, ref mSlack, lookAhead, slowest, rolled);
        var ahead = new Vector3(-mRight.Z, 0, mRight.X);
        swerve = (swerve + mRight * (mSide - side) - ahead * (mBack - back)) * (1 - CameraBehaviour.Share(calm));
        mSeen = mAt + mRight * (mSide - mGuides.Off) - ahead * mBack;
        var angle = MathF.IEEERemainder(MathF.Atan2(mSeen.X - rear.X, mSeen.Z - rear.Z) - mHeading, MathF.Tau);
        turned = Math.Clamp(angle, -rolled / minTurnRadius, rolled / minTurnRadius);
        mHeading += turned;
        (seen.Position, seen.Rotation) = (mSeen, Quaternion.CreateFromAxisAngle(Vector3.UnitY, mHeading));
    }
}
