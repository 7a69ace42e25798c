using System.Numerics;

/// <summary>
/// A special view that replaces the usual one for a while, for example at the
/// finish line: the position of the camera, and the point that it looks at.
/// </summary>
internal readonly record struct CameraShot(
    Vector3 Position,
    Vector3 LookAtPoint,
    float FieldOfView = CarLockCameraBehaviour.defaultFov);

/// <summary>
/// The views at the start: first along the grid, then from behind the followed
/// car until the race is on. They end early if the player moves the camera.
/// </summary>
internal sealed class OpeningShot
{
    private const float chaseViewStartTime = 2.7f, chaseViewEndTime = 7.1f;
    private bool mIsSkipped;

    /// <summary>Seconds since the first frame on the grid; null from a few seconds after the start.</summary>
    public static float? ElapsedSecondsOnGrid => Game.IsActive()
        ? Game.instance.sessionManager.circuit?.startLights?.secondsSinceSequenceStart
        : null;

    public void Skip() => mIsSkipped = true;

    public CameraShot? GetShot(SessionCameraController camera)
    {
        mIsSkipped &= ElapsedSecondsOnGrid != null;
        if (mIsSkipped || ElapsedSecondsOnGrid is not (< chaseViewEndTime and var seconds)
            || camera.target?.Transform is not { } car)
            return null;
        var session = Game.instance.sessionManager;
        if (session.standings is not [{ visualVehicle: not null } poleCar, ..]) return null;
        var ahead = car.Forward;
        var sideways = car.Right * -(session.circuit!.visual?.Venue.Pits.Sign ?? 1);
        if (seconds >= chaseViewStartTime)
        {
            var progress = (seconds - chaseViewStartTime) / (chaseViewEndTime - chaseViewStartTime);
            return CreateShot(
                car.Position - ahead * (11.6f - 1.8f * progress) + sideways * (1.5f * (1 - progress))
                + new Vector3(0, 3.1f, 0), car.Position + ahead * 6 + new Vector3(0, 0.2f, 0), 42);
        }
        var t = seconds / chaseViewStartTime;
        t = t * t * (3 - 2 * t);
        var first = Vector3.Dot(poleCar.visualTransform.Position - car.Position, ahead) + 13;
        var position = car.Position + ahead * float.Lerp(first, 8.5f, t) + sideways * 4.6f
            + new Vector3(0, 1.5f + 0.5f * t, 0);
        return CreateShot(position, position - ahead * 10 - sideways * (2.2f + 2.4f * t) - new Vector3(0, 1.1f, 0), 46);
    }

    /// <summary>
    /// Creates a view whose focus is 40 m in front of the camera. The sun's shadows are
    /// only drawn round the focus, and have to reach the cars in front of the camera.
    /// </summary>
    private static CameraShot CreateShot(Vector3 position, Vector3 lookAtPoint, float fov) =>
        new(position, position + Vector3.Normalize(lookAtPoint - position) * 40, fov);
}

/// <summary>
/// Keeps the camera in the pit lane while a car that is out of the race
/// drives into its garage. A camera behind the car would only show walls.
/// </summary>
internal static class GarageShot
{
    public static CameraShot? GetShot(SessionCameraController camera)
    {
        const float maxDistance = 60;
        if (camera.vehicle is not RacingVehicle
            {
                visualVehicle: not null,
                pathController.currentPathType: PathController.PathType.GarageEntry
                or PathController.PathType.GarageExit
            } car
            || !(car.vehicleData.isRetired || car.vehicleData.isEliminated)
            || Game.instance.sessionManager.circuit?.road is not { } road)
            return null;
        var position = camera.Node.Transform.Position;
        var target = camera.targetPosition;
        if (road.Distance(new(target.X, target.Z), out var nearestTrackPieceIndex) < PitLane.RoadMiddleToPitBoxMetres)
            return null;
        // In online races, a car that drops out is moved straight to
        // its garage. If that is far away, the camera jumps there.
        if (Vector3.Distance(position, target) > maxDistance)
        {
            position = road.At(nearestTrackPieceIndex - 2, road.Venue.Pits.Sign * PitLane.RoadMiddleToLaneMetres, 3.5f);
            camera.SetTransitioning(0);
        }
        return new(position, target);
    }
}

/// <summary>
/// Keeps the camera at the finish line, with the flag, the fireworks and the other cars, while the
/// followed car drives its last metres. Then the camera goes to the team-mate if he is still racing.
/// </summary>
internal sealed class FinishShot
{
    private RacingVehicle? mFinishing;

    /// <summary>
    /// The last car for which the player left the view of the finish line
    /// by moving the camera. This view isn't shown for the car again.
    /// </summary>
    private RacingVehicle? mCarWithSkippedFinishShot;
    private double mSwitchToTeamMateTime;
    private float mSecondsSinceShotStart;

    public void Skip() => mCarWithSkippedFinishShot = mFinishing ?? mCarWithSkippedFinishShot;

    public CameraShot? GetShot(SessionCameraController camera)
    {
        const float minFinishShotSeconds = 2.2f;
        if (!Game.IsActive() || Game.instance.sessionManager is not { isSessionActive: true, circuit.road: { } road }
            || camera.vehicle is not RacingVehicle car || car == mCarWithSkippedFinishShot
            || !(car.vehicleData.hasSeenChequeredFlag || car == mFinishing || IsOnLastMetres(car, road)))
        {
            mFinishing = null;
            mSecondsSinceShotStart = 0;
            return null;
        }
        if (car != mFinishing)
        {
            // Jump to the finish line, because a flight there would only show walls and trees.
            camera.SetTransitioning(0);
            // Stay at the finish line for a while, even if the player has chosen a car that finished long ago.
            mSwitchToTeamMateTime = Clock.Time + minFinishShotSeconds;
        }
        // Remember the car, because its finish may only be reported a moment after it has crossed the line.
        mFinishing = car;
        mSecondsSinceShotStart += Clock.Delta;
        if (car.vehicleData.hasSeenChequeredFlag && Clock.Time > mSwitchToTeamMateTime && car.driver.IsPlayersDriver())
            SwitchToTeamMate(road);
        var side = road.Venue.Pits.Sign;
        return new(road.GetPositionAlongLap(38 - Math.Min(mSecondsSinceShotStart, 14) * 0.8f, side * 5.5f, 3.2f),
            road.GetPositionAlongLap(-12, side * -6.5f, 6.2f));
    }

    private void SwitchToTeamMate(TrackGeometry road)
    {
        const float minMetresToFinish = 1200, minLapProgress = 0.2f;
        var teamMate = Game.instance.vehicleManager.GetPlayerVehicles()
            .FirstOrDefault(static car => car.vehicleData is
                { hasSeenChequeredFlag: false, isRetired: false, isEliminated: false });
        // Don't follow a team-mate who has only just crossed the line. He may have finished
        // the race as well, because online races report a finish a moment later.
        if (teamMate == null || teamMate.pathController.GetDistanceAlongTrackPath01() < minLapProgress) return;
        // If the team-mate is about to finish, wait for him at the line.
        // A camera that flew to him would have to come back at once.
        var isTeamMateFinishing = IsOnLastMetres(teamMate, road);
        if (isTeamMateFinishing) mFinishing = teamMate;
        if (isTeamMateFinishing || !IsOnLastMetres(teamMate, road, minMetresToFinish))
            App.instance.sessionCameraManager.SetTarget(teamMate, !isTeamMateFinishing);
    }

    private static bool IsOnLastMetres(RacingVehicle car, TrackGeometry track, float last = 420)
    {
        var session = Game.instance.sessionManager;
        if (car.vehicleData.currentLap < session.lapCount - 1 || !car.vehicleData.hasCrossedStartLine
            || car.pathController.currentPathType != PathController.PathType.Track)
            return false;
        // A car in the first half of a lap isn't near the finish. Check this first,
        // because online races already count the last lap some metres before the line.
        if (car.pathController.GetDistanceAlongTrackPath01() < .5f) return false;
        // Use the car's position in the simulation, because the car is drawn a moment late. When its last lap
        // begins, it is still drawn just before the finish line, and would seem to be about to finish the race.
        track.Distance(new(car.position.x, car.position.z), out var nearestTrackPieceIndex);
        return nearestTrackPieceIndex >= 0
            && track.GetPositionAlongLap(nearestTrackPieceIndex) is < 0 and var positionAlongLap
            && positionAlongLap > -last;
    }
}
