using System.Numerics;
using PathType = PathController.PathType;

/// <summary>
/// Decides where a car is drawn. In the simulation, cars are points that jump back and forth and
/// pass through each other. So only their position along the road is used. Across the road, the
/// car follows its racing line, or moves beside it to make room for others. It only moves sideways
/// while it rolls forward, so that no car slides or turns on the spot, however low the frame rate.
/// </summary>
public sealed class CarMotionSmoother
{
    /// <summary>
    /// Metres from the middle of a car to its rear axle, which trails behind, and the radius of its tightest turn.
    /// </summary>
    private const float centreToRearAxleDistance = 0.7f, minTurnRadius = 4;

    /// <summary>Seconds that a car needs to move sideways to another line.</summary>
    private const float laneChangeSeconds = 0.1f;

    /// <summary>
    /// The smallest distances between the middles of two cars, in metres: first side
    /// by side, then one behind the other. Two cars begin to make room for each
    /// other <c>swerveStartDistance</c> metres before they would come too close.
    /// </summary>
    private const float minSidewaysDistance = 4, minFollowingDistance = 5.9f, swerveStartDistance = 30;

    /// <summary>How far from the middle of the road, and of the pit lane, a car is shown at most, in metres.</summary>
    private const float maxDistanceFromRoadMiddle = 6.4f, maxDistanceFromPitLaneMiddle = 1.2f;

    // Positions across the road are metres to the right of its middle.
    private (float Line, float Lane, float Off) mOffsetsFromRoadMiddle;
    private float mDistanceAlongRoad,
        mSideOffset,
        mSideOffsetChangePerMetre,
        mTargetSideOffset,
        mMetresBehindSimulation,
        mDropBackPerMetreDriven,
        mTargetMetresBehindSimulation,
        mHeading;
    private Vector3 mReportedPosition, mShownPosition, mRoadRightDirection;
    private PathType mPath;

    /// <summary>How far the car has rolled since the last frame, in metres.</summary>
    public float distanceSinceLastFrame { get; private set; }

    /// <summary>The speed at which the car moves on screen, in metres per second.</summary>
    public float speed { get; private set; }

    /// <summary>How far the car has turned to the right since the last frame, in radians.</summary>
    public float headingChangeSinceLastFrame { get; private set; }

    /// <summary>
    /// How far the car has recently moved aside to make room for other
    /// cars. Cameras follow this part of its motion more slowly.
    /// </summary>
    public Vector3 swerveOffset { get; private set; }

    /// <summary>Metres from the start line on the track; null in the pits.</summary>
    public float? distanceAlongTrack => IsRoadDirectionKnown && mPath == PathType.Track ? mDistanceAlongRoad : null;

    /// <summary>Metres from the middle of the road, as the race reports it; 0 in the pits.</summary>
    public float offsetFromRoadMiddle => distanceAlongTrack == null ? 0 : mOffsetsFromRoadMiddle.Off;

    private bool IsRoadDirectionKnown => mRoadRightDirection != default;
    private bool CanBeDrawnFurtherBack => IsRoadDirectionKnown && (mPath == PathType.Track || IsPitLane(mPath));

    /// <summary>Call when the car is moved to another position at once instead of driving there.</summary>
    public void ForgetRoadDirection() => mRoadRightDirection = default;

    public static void UpdateCars(IReadOnlyList<VisualVehicle> cars, TrackGeometry track)
    {
        foreach (var car in cars) car.motionSmoother.FollowReportedPosition(car, track);
        KeepCarsApart(cars, track.Shape.Length);
        foreach (var car in cars) car.motionSmoother.UpdateDrawnPosition(car.Node.Transform);
    }

    /// <param name="car">
    /// The car to move. Before this call, the race has put the car's node at its position in the simulation. During a
    /// pause, the race doesn't move the node. It is then still where the car was last drawn, and the car stands still.
    /// </param>
    private void FollowReportedPosition(VisualVehicle car, TrackGeometry track)
    {
        const float minJumpDistance = 30;
        var reportedPosition = car.Node.Transform.Position;
        var ahead = car.Node.Transform.Forward;
        var path = car.vehicle.pathController.currentPathType;
        var last = mOffsetsFromRoadMiddle;
        var distance = reportedPosition == mShownPosition ? 0 : Vector3.Distance(reportedPosition, mReportedPosition);
        var hasJumped = distance > minJumpDistance || !IsRoadDirectionKnown;
        distanceSinceLastFrame = hasJumped ? 0 : distance;
        speed = distanceSinceLastFrame / Math.Max(Clock.Delta, 1e-3f);
        if (distance == 0 && car.Node.Active) return;
        var position = new Vector2(reportedPosition.X, reportedPosition.Z);
        if (hasJumped)
        {
            mShownPosition = reportedPosition;
            mHeading = MathF.Atan2(ahead.X, ahead.Z);
        }
        mReportedPosition = reportedPosition;
        mRoadRightDirection = default;
        if (!car.Node.Active || track.Distance(position, out var nearestTrackPieceIndex) > minJumpDistance) return;
        (var right, mOffsetsFromRoadMiddle.Off, mOffsetsFromRoadMiddle.Line, mOffsetsFromRoadMiddle.Lane) =
            track.GetOffsetsAcrossRoad(position, nearestTrackPieceIndex);
        mRoadRightDirection = new(right.X, 0, right.Y);
        mDistanceAlongRoad = nearestTrackPieceIndex * track.Spacing
            + Vector2.Dot(position - track.RoadMiddle[nearestTrackPieceIndex], track.Forward[nearestTrackPieceIndex]);
        if (hasJumped)
        {
            mPath = path;
            mSideOffset = mOffsetsFromRoadMiddle.Off;
            mSideOffsetChangePerMetre = 0;
            mMetresBehindSimulation = 0;
            last = mOffsetsFromRoadMiddle;
        }
        // Move the car sideways together with the line that it follows,
        // because this line isn't always parallel to the road.
        var sideOffsetChange =
            SelectSideOffsetForPath(mOffsetsFromRoadMiddle, path) - SelectSideOffsetForPath(last, path);
        if (path != mPath)
            mSideOffsetChangePerMetre +=
                (SelectSideOffsetForPath(mOffsetsFromRoadMiddle, mPath) - SelectSideOffsetForPath(last, mPath)
                    - sideOffsetChange) / distance;
        mPath = path;
        var (from, to) = GetSideOffsetRange();
        // If the car is already too far from the middle, don't move it back at once. It steers back gradually.
        mSideOffset = Math.Clamp(mSideOffset + sideOffsetChange, Math.Min(mSideOffset, from),
            Math.Max(mSideOffset, to));
    }

    private static bool IsPitLane(PathType path) =>
        path is PathType.PitlaneEntry or PathType.Pitlane or PathType.PitlaneExit;

    /// <summary>
    /// Returns the line that a car follows, in metres to the right of the middle of the road:
    /// the racing line on the track, or the pit lane in the pits. On other paths, such as the
    /// way into a pit box, the line goes through the car's position in the simulation.
    /// </summary>
    private static float SelectSideOffsetForPath((float Line, float Lane, float Off) offsetsFromRoadMiddle,
        PathType path) =>
        path == PathType.Track ? offsetsFromRoadMiddle.Line
        : IsPitLane(path) ? offsetsFromRoadMiddle.Lane
        : offsetsFromRoadMiddle.Off;

    private (float From, float To) GetSideOffsetRange()
    {
        if (mPath == PathType.Track) return (-maxDistanceFromRoadMiddle, maxDistanceFromRoadMiddle);
        var pathSideOffset = SelectSideOffsetForPath(mOffsetsFromRoadMiddle, mPath);
        var maxDistanceFromPath = maxDistanceFromPitLaneMiddle
            * Math.Max(0,
                1 - MathF.Abs(pathSideOffset - mOffsetsFromRoadMiddle.Lane)
                / (PitLane.RoadMiddleToPitBoxMetres - PitLane.RoadMiddleToLaneMetres));
        return (pathSideOffset - maxDistanceFromPath, pathSideOffset + maxDistanceFromPath);
    }

    private void SetTargetSideOffset(float side)
    {
        var (from, to) = GetSideOffsetRange();
        mTargetSideOffset = Math.Clamp(side, from, to);
    }

    /// <summary>Moves cars aside where they would come too close to each other on their lines.</summary>
    private static void KeepCarsApart(IReadOnlyList<VisualVehicle> cars, float lap)
    {
        const int iterationCount = 40;
        foreach (var car in cars)
        {
            car.motionSmoother.SetTargetSideOffset(SelectSideOffsetForPath(car.motionSmoother.mOffsetsFromRoadMiddle,
                car.motionSmoother.mPath));
            car.motionSmoother.mTargetMetresBehindSimulation = 0;
        }
        for (var iteration = 0; iteration < iterationCount; iteration++)
        for (var i = 0; i < cars.Count; i++)
        for (var k = i + 1; k < cars.Count; k++)
            MoveApart(cars[i].motionSmoother, cars[k].motionSmoother, lap);
        // Most of the time, no car has to fall back, and the first iteration is the last one.
        for (var (iteration, hasChanged) = (0, true); iteration < iterationCount && hasChanged; iteration++)
        {
            hasChanged = false;
            foreach (var one in cars)
            foreach (var other in cars)
                hasChanged |= KeepOtherCarBehind(one.motionSmoother, other.motionSmoother, lap);
        }
    }

    /// <summary>
    /// How many metres the other car is ahead along the road, where the cars are drawn; negative if it is behind.
    /// </summary>
    private static float Ahead(CarMotionSmoother one, CarMotionSmoother other, float lap) =>
        MathF.IEEERemainder(other.mDistanceAlongRoad - one.mDistanceAlongRoad, lap) + one.mMetresBehindSimulation
        - other.mMetresBehindSimulation;

    private static void MoveApart(CarMotionSmoother one, CarMotionSmoother other, float lap)
    {
        const float correctionSharePerIteration = 0.25f;
        if (!one.IsRoadDirectionKnown || !other.IsRoadDirectionKnown) return;
        var ahead = Ahead(one, other, lap) + (other.speed - one.speed) * laneChangeSeconds;
        // The further one car is ahead of the other, the less they move aside for each other.
        // So they return to their own lines gradually after overtaking, instead of jumping back.
        var neededSidewaysSpace = minSidewaysDistance * Math.Min(1,
            (minFollowingDistance + swerveStartDistance - MathF.Abs(ahead)) / swerveStartDistance);
        var side = other.mSideOffset < one.mSideOffset ? -1 : 1;
        var missingSidewaysSpace = neededSidewaysSpace - (other.mTargetSideOffset - one.mTargetSideOffset) * side;
        if (missingSidewaysSpace <= 0) return;
        // Move the two cars apart by only a part of the missing space. All pairs of
        // cars are handled in turn, many times, so the rest follows later. In this
        // way, the cars share the road fairly where it is too narrow for all of them.
        one.SetTargetSideOffset(one.mTargetSideOffset - side * missingSidewaysSpace * correctionSharePerIteration);
        other.SetTargetSideOffset(other.mTargetSideOffset + side * missingSidewaysSpace * correctionSharePerIteration);
    }

    /// <summary>
    /// Only two cars fit side by side in the pit lane, and four on the track.
    /// A car that has no room beside the one ahead falls back behind it.
    /// </summary>
    /// <returns>Whether the other car has to fall back further than before this call.</returns>
    private static bool KeepOtherCarBehind(CarMotionSmoother one, CarMotionSmoother other, float lap)
    {
        const float widthInPits = 2, widthOnTrack = 3;
        if (!one.CanBeDrawnFurtherBack || !other.CanBeDrawnFurtherBack || IsPitLane(one.mPath) != IsPitLane(other.mPath)
            || MathF.Abs(other.mTargetSideOffset - one.mTargetSideOffset)
            >= (IsPitLane(one.mPath) ? widthInPits : widthOnTrack))
            return false;
        var ahead = Ahead(one, other, lap);
        var metresBehindSimulation = one.mTargetMetresBehindSimulation + minFollowingDistance + ahead
            - one.mMetresBehindSimulation + other.mMetresBehindSimulation;
        if (ahead >= 0 || metresBehindSimulation <= other.mTargetMetresBehindSimulation) return false;
        other.mTargetMetresBehindSimulation = metresBehindSimulation;
        return true;
    }

    private void UpdateDrawnPosition(Transform carTransform)
    {
        // Limit how many metres a car moves sideways, or falls back, for each metre that it drives.
        // Otherwise it would dart across the road, or would seem to stand still while it falls back.
        const float maxSideOffsetChangePerMetre = 0.15f,
            maxDropBackPerMetreDriven = 0.5f,
            swerveDecayAt30Fps = 0.3f,
            minLookAheadDistance = 4;
        var lookAheadDistance = minLookAheadDistance + speed * laneChangeSeconds;
        var side = mSideOffset;
        var back = mMetresBehindSimulation;
        var rearAxlePosition = mShownPosition
            - new Vector3(MathF.Sin(mHeading), 0, MathF.Cos(mHeading)) * centreToRearAxleDistance;
        mSideOffset = SimMathf.SmoothDamp(mSideOffset, mTargetSideOffset, ref mSideOffsetChangePerMetre,
            lookAheadDistance, maxSideOffsetChangePerMetre, distanceSinceLastFrame);
        mMetresBehindSimulation = SimMathf.SmoothDamp(mMetresBehindSimulation, mTargetMetresBehindSimulation,
            ref mDropBackPerMetreDriven, lookAheadDistance, maxDropBackPerMetreDriven, distanceSinceLastFrame);
        var ahead = new Vector3(-mRoadRightDirection.Z, 0, mRoadRightDirection.X);
        swerveOffset = (swerveOffset + mRoadRightDirection * (mSideOffset - side)
                - ahead * (mMetresBehindSimulation - back))
            * (1 - CameraBehaviour.GetSmoothingFactor(swerveDecayAt30Fps));
        mShownPosition = mReportedPosition + mRoadRightDirection * (mSideOffset - mOffsetsFromRoadMiddle.Off)
            - ahead * mMetresBehindSimulation;
        var angle = MathF.IEEERemainder(
            MathF.Atan2(mShownPosition.X - rearAxlePosition.X, mShownPosition.Z - rearAxlePosition.Z) - mHeading,
            MathF.Tau);
        headingChangeSinceLastFrame = Math.Clamp(angle, -distanceSinceLastFrame / minTurnRadius,
            distanceSinceLastFrame / minTurnRadius);
        mHeading += headingChangeSinceLastFrame;
        carTransform.Position = mShownPosition;
        carTransform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, mHeading);
    }
}
