using System.Numerics;

/// <summary>
/// A camera position and the point that it looks at, for views that don't circle the followed car.
/// In each frame, each kind of shot may provide one, or null if the normal view should be used.
/// </summary>
internal readonly record struct CameraShot(Vector3 Position, Vector3 LookAt, float Fov = CarLockCameraBehaviour.usualFov);

/// <summary>
/// The shots at the start, unless the player moves the camera: along the grid, then from behind his car until the lights have gone out.
/// </summary>
internal sealed class OpeningShot
{
    private const float cut = 2.7f, end = 7.1f;
    private bool mIsSkipped;

    /// <summary>Seconds since the first frame on the grid; null from a few seconds after the start.</summary>
    public static float? Passed => Game.IsActive() ? Game.instance.sessionManager.circuit?.startLights?.passed : null;

    public void Skip() => mIsSkipped = true;

    public CameraShot? Take(SessionCameraController camera)
    {
        mIsSkipped &= Passed != null;
        if (mIsSkipped || Passed is not (< end and var passed) || camera.target?.Transform is not { } car) return null;
        var session = Game.instance.sessionManager;
        if (session.standings is not [{ visualVehicle: not null } pole, ..]) return null;
        var (ahead, aside) = (car.Forward, car.Right * -(session.circuit!.visual?.Venue.Pits.Sign ?? 1));
        if (passed >= cut)
        {
            var progress = (passed - cut) / (end - cut);
            return Look(car.Position - ahead * (11.6f - 1.8f * progress) + aside * (1.5f * (1 - progress)) + new Vector3(0, 3.1f, 0), car.Position + ahead * 6 + new Vector3(0, 0.2f, 0), 42);
        }
        var t = passed / cut;
        t = t * t * (3 - 2 * t);
        var first = Vector3.Dot(pole.visualTransform.Position - car.Position, ahead) + 13;
        var position = car.Position + ahead * float.Lerp(first, 8.5f, t) + aside * 4.6f + new Vector3(0, 1.5f + 0.5f * t, 0);
        return Look(position, position - ahead * 10 - aside * (2.2f + 2.4f * t) - new Vector3(0, 1.1f, 0), 46);
    }

    /// <summary>
    /// Looks at a point 40 m ahead, because the sun's shadows are only drawn round that point. They are
    /// needed for the cars in front of the camera, not for the followed car at the end of the grid.
    /// </summary>
    private static CameraShot Look(Vector3 position, Vector3 at, float fov) => new(position, position + Vector3.Normalize(at - position) * 40, fov);
}

/// <summary>
/// Keeps the camera in the pit lane while a car that is out of the race
/// drives into its garage: behind the car there would be nothing but walls.
/// </summary>
internal static class GarageShot
{
    public static CameraShot? Take(SessionCameraController camera)
    {
        const float far = 60;
        if (camera.vehicle is not RacingVehicle { visualVehicle: not null, pathController.currentPathType: PathController.PathType.GarageEntry or PathController.PathType.GarageExit } car
            || !(car.vehicleData.isRetired || car.vehicleData.isEliminated) || Game.instance.sessionManager.circuit?.road is not { } road) return null;
        var (position, target) = (camera.Node.Transform.Position, camera.targetPosition);
        if (road.Distance(new(target.X, target.Z), out var nearest) < PitLane.BoxOffset) return null;
        // In online races, a car that drops out is moved straight to its garage, which can be far away.
        if (Vector3.Distance(position, target) > far)
        {
            position = road.At(nearest - 2, road.Venue.Pits.Sign * PitLane.LaneOffset, 3.5f);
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
    private RacingVehicle? mSkippedFor;
    private double mStaysUntil;
    private float mDrift;

    public void Skip() => mSkippedFor = mFinishing ?? mSkippedFor;

    public CameraShot? Take(SessionCameraController camera)
    {
        const float timeout = 2.2f;
        if (!Game.IsActive() || Game.instance.sessionManager is not { isSessionActive: true, circuit.road: { } road }
            || camera.vehicle is not RacingVehicle car || car == mSkippedFor || !(car.vehicleData.hasSeenChequeredFlag || car == mFinishing || IsOnLastMetres(car, road)))
        {
            (mFinishing, mDrift) = (null, 0);
            return null;
        }
        if (car != mFinishing)
        {
            // Jump to the finish line without a flight, which would only show walls and trees.
            camera.SetTransitioning(0);
            // If the player goes back to a car that has already finished, it is shown for a while, too.
            mStaysUntil = Clock.Time + timeout;
        }
        // Remembers the car: after the line it is no longer on its last metres, although its finish may not be reported yet.
        mFinishing = car;
        mDrift += Clock.Delta;
        if (car.vehicleData.hasSeenChequeredFlag && Clock.Time > mStaysUntil && car.driver.IsPlayersDriver()) GoToTeamMate(road);
        var side = road.Venue.Pits.Sign;
        return new(road.Along(38 - Math.Min(mDrift, 14) * 0.8f, side * 5.5f, 3.2f), road.Along(-12, side * -6.5f, 6.2f));
    }

    private void GoToTeamMate(TrackProfile road)
    {
        const float soonHome = 1200, justHome = 0.2f;
        var teamMate = Game.instance.vehicleManager.GetPlayerVehicles().FirstOrDefault(static car => car.vehicleData is { hasSeenChequeredFlag: false, isRetired: false });
        // Just after the line, the team-mate may have finished as well: in online races that is reported a moment later.
        if (teamMate == null || teamMate.pathController.GetDistanceAlongTrackPath01() < justHome) return;
        // If the team-mate is close to the line, wait for him there. The camera would have to come back as soon as it reached him.
        var arrives = IsOnLastMetres(teamMate, road);
        if (arrives) mFinishing = teamMate;
        if (arrives || !IsOnLastMetres(teamMate, road, soonHome)) App.instance.sessionCameraManager.SetTarget(teamMate, !arrives);
    }

    private static bool IsOnLastMetres(RacingVehicle car, TrackProfile track, float last = 420)
    {
        var session = Game.instance.sessionManager;
        if (car.vehicleData.currentLap < session.lapCount - 1 || !car.vehicleData.hasCrossedStartLine || car.pathController.currentPathType != PathController.PathType.Track) return false;
        // In online races the last lap is counted some metres before the line.
        if (car.pathController.GetDistanceAlongTrackPath01() < .5f) return false;
        // Use the car's reported position. The car on screen is a moment behind, so
        // the end of the last lap but one would be mistaken for the finish.
        track.Distance(new(car.position.x, car.position.z), out var nearest);
        return nearest >= 0 && track.Along(nearest) is < 0 and var along && along > -last;
    }
}
