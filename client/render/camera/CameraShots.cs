using System.Numerics;

/// <summary>What the camera shows while it doesn't circle the followed car. Each kind of shot is asked in each frame and has one or none.</summary>
internal readonly record struct CameraShot(Vector3 Position, Vector3 LookAt, float Fov = CarLockCameraBehaviour.usualFov);

/// <summary>How the race is opened, unless the player wants to look around: along the grid, then behind his car, under the lights.</summary>
internal sealed class OpeningShot
{
    private const float cut = 2.7f, end = 7.1f;
    private bool mIsSkipped;

    /// <summary>Seconds since the first frame on the grid; none after the start.</summary>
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
            var way = (passed - cut) / (end - cut);
            return Look(car.Position - ahead * (11.6f - 1.8f * way) + aside * (1.5f * (1 - way)) + new Vector3(0, 3.1f, 0), car.Position + ahead * 6 + new Vector3(0, 0.2f, 0), 42);
        }
        var t = passed / cut;
        t = t * t * (3 - 2 * t);
        var first = Vector3.Dot(pole.visualTransform.Position - car.Position, ahead) + 13;
        var position = car.Position + ahead * float.Lerp(first, 8.5f, t) + aside * 4.6f + new Vector3(0, 1.5f + 0.5f * t, 0);
        return Look(position, position - ahead * 10 - aside * (2.2f + 2.4f * t) - new Vector3(0, 1.1f, 0), 46);
    }

    /// <summary>Light and shadow belong to the cars before the lens, not to the followed one at the end of the grid.</summary>
    private static CameraShot Look(Vector3 position, Vector3 at, float fov) => new(position, position + Vector3.Normalize(at - position) * 40, fov);
}

/// <summary>The camera stays in the pit lane and looks after a car that drives into its garage: behind it there would be nothing but walls.</summary>
internal static class GarageShot
{
    public static CameraShot? Take(SessionCameraController camera)
    {
        const float far = 60;
        if (camera.vehicle is not RacingVehicle { visualVehicle: not null, pathController.currentPathType: PathController.PathType.GarageEntry or PathController.PathType.GarageExit } car
            || !(car.vehicleData.isRetired || car.vehicleData.isEliminated) || Game.instance.sessionManager.circuit?.road is not { } road) return null;
        var (position, target) = (camera.Node.Transform.Position, camera.targetPosition);
        if (road.Distance(new(target.X, target.Z), out var nearest) < PitLane.BoxOffset) return null;
        // In matches it is there at once, from wherever it drove.
        if (Vector3.Distance(position, target) > far)
        {
            position = road.At(nearest - 2, road.Venue.Pits.Sign * PitLane.LaneOffset, 3.5f);
            camera.SetTransitioning(0);
        }
        return new(position, target);
    }
}

/// <summary>
/// The camera waits at the line for a car on its last metres, where flag, fireworks and the others are; then it goes to
/// the team mate who still races.
/// </summary>
internal sealed class FinishShot
{
    private RacingVehicle? mFinishing;

    /// <summary>Whoever looked around at its finish sees it from where he likes.</summary>
    private RacingVehicle? mSkippedFor;
    private double mStaysUntil;
    private float mDrift;

    public void Skip() => mSkippedFor = mFinishing ?? mSkippedFor;

    public CameraShot? Take(SessionCameraController camera)
    {
        const float patience = 2.2f;
        if (!Game.IsActive() || Game.instance.sessionManager is not { isSessionActive: true, circuit.road: { } road }
            || camera.vehicle is not RacingVehicle car || car == mSkippedFor || !(car.vehicleData.hasSeenChequeredFlag || car == mFinishing || IsOnLastMetres(car, road)))
        {
            (mFinishing, mDrift) = (null, 0);
            return null;
        }
        if (car != mFinishing)
        {
            // A cut: between the car and the line there are only walls and trees. For the next car the camera is there already.
            camera.SetTransitioning(0);
            // Whoever looks back at the one that is home sees it for a while, too.
            mStaysUntil = Clock.Time + patience;
        }
        // Between the line and the news of its flag the car is on no last metres any more.
        mFinishing = car;
        mDrift += Clock.Delta;
        if (car.vehicleData.hasSeenChequeredFlag && Clock.Time > mStaysUntil && car.driver.IsPlayersDriver()) GoToTeamMate(road);
        var side = road.Venue.Pits.Sign;
        return new(road.Along(38 - Math.Min(mDrift, 14) * 0.8f, side * 5.5f, 3.2f), road.Along(-12, side * -6.5f, 6.2f));
    }

    private void GoToTeamMate(TrackProfile road)
    {
        const float soonHome = 1200, justHome = 0.2f;
        var mate = Game.instance.vehicleManager.GetPlayerVehicles().FirstOrDefault(static car => car.vehicleData is { hasSeenChequeredFlag: false, isRetired: false });
        // In a race that runs elsewhere the news of its flag may be on its way.
        if (mate == null || mate.pathController.GetDistanceAlongTrackPath01() < justHome) return;
        // One that is nearly there is awaited: the camera would hardly have come to it when it has to be back.
        var arrives = IsOnLastMetres(mate, road);
        if (arrives) mFinishing = mate;
        if (arrives || !IsOnLastMetres(mate, road, soonHome)) App.instance.sessionCameraManager.SetTarget(mate, !arrives);
    }

    private static bool IsOnLastMetres(RacingVehicle car, TrackProfile track, float last = 420)
    {
        var session = Game.instance.sessionManager;
        if (car.vehicleData.currentLap < session.lapCount - 1 || !car.vehicleData.hasCrossedStartLine || car.pathController.currentPathType != PathController.PathType.Track) return false;
        // In a race that runs elsewhere the last lap is counted some metres before the line.
        if (car.pathController.GetDistanceAlongTrackPath01() < .5f) return false;
        // Where the race has it: what is shown comes a moment later and would end the lap before last a second time.
        track.Distance(new(car.position.x, car.position.z), out var nearest);
        return nearest >= 0 && track.Along(nearest) is < 0 and var along && along > -last;
    }
}
