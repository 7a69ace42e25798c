using System.Numerics;

/// <summary>
/// A camera position and the point that it looks at, for views that don't circle the followed car.
/// In each frame, each kind of shot may provide one, or null if the normal view should be used.
/// </summary>
internal readonly record struct CameraShot(Vector3 Position, Vector3 LookAt, float FieldOfView = CarLockCameraBehaviour.defaultFov);

/// <summary>
/// The shots at the start, unless the player moves the camera: along the grid, then from behind his car until the lights have gone out.
/// </summary>
internal sealed class OpeningShot
{
    private const float cutSeconds = 2.7f, end = 7.1f;
    private bool mIsSkipped;

    /// <summary>Seconds since the first frame on the grid; null from a few seconds after the start.</summary>
    public static float? SecondsOnGrid => Game.IsActive() ? Game.instance.sessionManager.circuit?.startLights?.elapsedSeconds : null;

    public void Skip() => mIsSkipped = true;

    public CameraShot? GetShot(SessionCameraController camera)
    {
        mIsSkipped &= SecondsOnGrid != null;
        if (mIsSkipped || SecondsOnGrid is not (< end and var seconds) || camera.target?.Transform is not { } car) return null;
        var session = Game.instance.sessionManager;
        if (session.standings is not [{ visualVehicle: not null } poleCar, ..]) return null;
        var (ahead, sideways) = (car.Forward, car.Right * -(session.circuit!.visual?.Venue.Pits.Sign ?? 1));
        if (seconds >= cutSeconds)
        {
            var progress = (seconds - cutSeconds) / (end - cutSeconds);
            return CreateShot(car.Position - ahead * (11.6f - 1.8f * progress) + sideways * (1.5f * (1 - progress)) + new Vector3(0, 3.1f, 0), car.Position + ahead * 6 + new Vector3(0, 0.2f, 0), 42);
        }
        var t = seconds / cutSeconds;
        t = t * t * (3 - 2 * t);
        var first = Vector3.Dot(poleCar.visualTransform.Position - car.Position, ahead) + 13;
        var position = car.Position + ahead * float.Lerp(first, 8.5f, t) + sideways * 4.6f + new Vector3(0, 1.5f + 0.5f * t, 0);
        return CreateShot(position, position - ahead * 10 - sideways * (2.2f + 2.4f * t) - new Vector3(0, 1.1f, 0), 46);
    }

    /// <summary>
    /// Looks at a point 40 m ahead, because the sun's shadows are only drawn round that point. They are
    /// needed for the cars in front of the camera, not for the followed car at the end of the grid.
    /// </summary>
    private static CameraShot CreateShot(Vector3 position, Vector3 lookAtPoint, float fov) => new(position, position + Vector3.Normalize(lookAtPoint - position) * 40, fov);
}

/// <summary>
/// Keeps the camera in the pit lane while a car that is out of the race
/// drives into its garage: behind the car there would be nothing but walls.
/// </summary>
internal static class GarageShot
{
    public static CameraShot? GetShot(SessionCameraController camera)
    {
        const float maxDistance = 60;
        if (camera.vehicle is not RacingVehicle { visualVehicle: not null, pathController.currentPathType: PathController.PathType.GarageEntry or PathController.PathType.GarageExit } car
            || !(car.vehicleData.isRetired || car.vehicleData.isEliminated) || Game.instance.sessionManager.circuit?.road is not { } road) return null;
        var (position, target) = (camera.Node.Transform.Position, camera.targetPosition);
        if (road.Distance(new(target.X, target.Z), out var nearestIndex) < PitLane.BoxOffset) return null;
        // In online races, a car that drops out is moved straight to its garage, which can be far away.
        if (Vector3.Distance(position, target) > maxDistance)
        {
            position = road.At(nearestIndex - 2, road.Venue.Pits.Sign * PitLane.LaneOffset, 3.5f);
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

    /// <summary>The car at whose finish the player moved the camera himself, so that this shot isn't shown for it.</summary>
    private RacingVehicle? mSkippedCar;
    private double mStayEndTime;
    private float mDriftSeconds;

    public void Skip() => mSkippedCar = mFinishing ?? mSkippedCar;

    public CameraShot? GetShot(SessionCameraController camera)
    {
        const float staySeconds = 2.2f;
        if (!Game.IsActive() || Game.instance.sessionManager is not { isSessionActive: true, circuit.road: { } road }
            || camera.vehicle is not RacingVehicle car || car == mSkippedCar || !(car.vehicleData.hasSeenChequeredFlag || car == mFinishing || IsOnLastMetres(car, road)))
        {
            (mFinishing, mDriftSeconds) = (null, 0);
            return null;
        }
        if (car != mFinishing)
        {
            // Jump to the finish line without a flight, which would only show walls and trees.
            camera.SetTransitioning(0);
            // If the player goes back to a car that has already finished, it is shown for a while, too.
            mStayEndTime = Clock.Time + staySeconds;
        }
        // Remembers the car: after the line it is no longer on its last metres, although its finish may not be reported yet.
        mFinishing = car;
        mDriftSeconds += Clock.Delta;
        if (car.vehicleData.hasSeenChequeredFlag && Clock.Time > mStayEndTime && car.driver.IsPlayersDriver()) SwitchToTeamMate(road);
        var side = road.Venue.Pits.Sign;
        return new(road.GetPositionAlongLap(38 - Math.Min(mDriftSeconds, 14) * 0.8f, side * 5.5f, 3.2f), road.GetPositionAlongLap(-12, side * -6.5f, 6.2f));
    }

    private void SwitchToTeamMate(TrackProfile road)
    {
        const float metresNearFinish = 1200, progressAfterFinish = 0.2f;
        var teamMate = Game.instance.vehicleManager.GetPlayerVehicles().FirstOrDefault(static car => car.vehicleData is { hasSeenChequeredFlag: false, isRetired: false });
        // Just after the line, the team-mate may have finished as well: in online races that is reported a moment later.
        if (teamMate == null || teamMate.pathController.GetDistanceAlongTrackPath01() < progressAfterFinish) return;
        // If the team-mate is close to the line, wait for him there. The camera would have to come back as soon as it reached him.
        var isArriving = IsOnLastMetres(teamMate, road);
        if (isArriving) mFinishing = teamMate;
        if (isArriving || !IsOnLastMetres(teamMate, road, metresNearFinish)) App.instance.sessionCameraManager.SetTarget(teamMate, !isArriving);
    }

    private static bool IsOnLastMetres(RacingVehicle car, TrackProfile track, float last = 420)
    {
        var session = Game.instance.sessionManager;
        if (car.vehicleData.currentLap < session.lapCount - 1 || !car.vehicleData.hasCrossedStartLine || car.pathController.currentPathType != PathController.PathType.Track) return false;
        // In online races the last lap is counted some metres before the line.
        if (car.pathController.GetDistanceAlongTrackPath01() < .5f) return false;
        // Use the car's reported position. The car on screen is a moment behind, so
        // the end of the last lap but one would be mistaken for the finish.
        track.Distance(new(car.position.x, car.position.z), out var nearestIndex);
        return nearestIndex >= 0 && track.GetPositionAlongLap(nearestIndex) is < 0 and var distanceToLine && distanceToLine > -last;
    }
}
