using System.Numerics;

/// <summary>
/// Finds the car with which the followed car is fighting, and from where a camera sees both:
/// with the rival behind the followed car, and a little beside it.
/// </summary>
internal sealed class NearestFight
{
    // Metres along the road.
    private const float ahead = 75, behind = 55;

    /// <summary>
    /// Seconds that the camera waits before it turns from a fight ahead to one behind, or back:
    /// a rival who has just been overtaken is behind the car, but the next one is soon ahead.
    /// </summary>
    private const float switchSeconds = 3;

    private bool mIsLookingBack;
    private float mOtherSideSeconds;

    /// <summary>The offset from the followed car to the point that the camera should look at, which lies towards the fight.</summary>
    public Vector3 LookOffset { get; private set; }

    public void Reset() => (mIsLookingBack, mOtherSideSeconds) = (false, 0);

    /// <summary>Call instead of <see cref="Off"/> while there is no fight to show, or the player looks elsewhere.</summary>
    public void StopShowingFight(float delta)
    {
        Reset();
        MoveLookOffset(default, delta);
    }

    /// <summary>How far the orbit has to turn to show the fight; without one, the road ahead.</summary>
    public float Off(float angle, Vehicle car, TrackProfile road, float delta)
    {
        // Radians beside the line along the road, and how far off the camera may be before it moves.
        const float sideAngle = 0.46f, patience = 0.12f, maxOffset = 1.8f;
        var (carAhead, carBehind) = (FindNearestCar(car, road, 1, ahead), FindNearestCar(car, road, -1, behind));
        mOtherSideSeconds = (carAhead == null && carBehind != null) == mIsLookingBack ? 0 : mOtherSideSeconds + delta;
        if (mOtherSideSeconds > switchSeconds) (mIsLookingBack, mOtherSideSeconds) = (!mIsLookingBack, 0);
        var offset = (mIsLookingBack ? carBehind : carAhead)?.visualTransform.Position - car.visualTransform.Position ?? default;
        MoveLookOffset(offset == default ? default : Vector3.Normalize(offset) * Math.Min(offset.Length() * 0.2f, maxOffset), delta);

        var from = GetRoadDirection(car, road) + (mIsLookingBack ? 0 : MathF.PI);
        var (left, right) = (MathF.IEEERemainder(from - sideAngle - angle, MathF.Tau), MathF.IEEERemainder(from + sideAngle - angle, MathF.Tau));
        var angleToTurn = MathF.Abs(left) < MathF.Abs(right) ? left : right;
        return MathF.Sign(angleToTurn) * Math.Max(0, MathF.Abs(angleToTurn) - patience);
    }

    private void MoveLookOffset(Vector3 targetOffset, float delta) => LookOffset += (targetOffset - LookOffset) * Math.Min(1, 1.5f * delta);

    /// <summary>
    /// The general direction of the road at the car, in radians. It changes
    /// before a bend begins, so that the camera needn't hurry in the bend.
    /// </summary>
    private static float GetRoadDirection(Vehicle car, TrackProfile road) =>
        car.visualVehicle?.trackDistance is { } distance ? road.GeneralDirection[road.Wrap((int)(distance / road.Spacing))] : MathF.Atan2(car.visualTransform.Forward.X, car.visualTransform.Forward.Z);

    /// <summary>
    /// The nearest car ahead or behind, measured along the road: one just beyond the
    /// barrier, on another part of the lap, is no rival. Null if none is within reach.
    /// </summary>
    private static Vehicle? FindNearestCar(Vehicle car, TrackProfile road, int side, float maxDistance)
    {
        Vehicle? nearestCar = null;
        if (car.visualVehicle?.trackDistance is not { } ownDistance) return null;
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other == car || other.visualVehicle is not { Node.Active: true, trackDistance: { } otherDistance } || other.pathController.currentPathType != PathController.PathType.Track) continue;
            var distance = MathF.IEEERemainder(otherDistance - ownDistance, road.Shape.Length) * side;
            if (distance < 0 || Math.Max(distance, Vector3.Distance(other.visualTransform.Position, car.visualTransform.Position)) is var separation && separation >= maxDistance) continue;
            (nearestCar, maxDistance) = (other, separation);
        }
        return nearestCar;
    }
}
