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
    private const float lasting = 3;

    private bool mLooksBack;
    private float mOtherwise;

    /// <summary>The offset from the followed car to the point that the camera should look at, which lies towards the fight.</summary>
    public Vector3 Aside { get; private set; }

    public void Forget() => (mLooksBack, mOtherwise) = (false, 0);

    /// <summary>Call instead of <see cref="Off"/> while there is no fight to show, or the player looks elsewhere.</summary>
    public void Leave(float delta)
    {
        Forget();
        LookAside(default, delta);
    }

    /// <summary>How far the orbit has to turn to show the fight; without one, the road ahead.</summary>
    public float Off(float angle, Vehicle car, TrackProfile road, float delta)
    {
        // Radians beside the line along the road, and how far off the camera may be before it moves.
        const float beside = 0.46f, patience = 0.12f, maxOffset = 1.8f;
        var (before, after) = (Nearest(car, road, 1, ahead), Nearest(car, road, -1, behind));
        mOtherwise = (before == null && after != null) == mLooksBack ? 0 : mOtherwise + delta;
        if (mOtherwise > lasting) (mLooksBack, mOtherwise) = (!mLooksBack, 0);
        var offset = (mLooksBack ? after : before)?.visualTransform.Position - car.visualTransform.Position ?? default;
        LookAside(offset == default ? default : Vector3.Normalize(offset) * Math.Min(offset.Length() * 0.2f, maxOffset), delta);

        var from = Course(car, road) + (mLooksBack ? 0 : MathF.PI);
        var (left, right) = (MathF.IEEERemainder(from - beside - angle, MathF.Tau), MathF.IEEERemainder(from + beside - angle, MathF.Tau));
        var off = MathF.Abs(left) < MathF.Abs(right) ? left : right;
        return MathF.Sign(off) * Math.Max(0, MathF.Abs(off) - patience);
    }

    private void LookAside(Vector3 wanted, float delta) => Aside += (wanted - Aside) * Math.Min(1, 1.5f * delta);

    /// <summary>
    /// The general direction of the road at the car, in radians. It changes
    /// before a bend begins, so that the camera needn't hurry in the bend.
    /// </summary>
    private static float Course(Vehicle car, TrackProfile road) =>
        car.visualVehicle?.along is { } along ? road.Course[road.Wrap((int)(along / road.Spacing))] : MathF.Atan2(car.visualTransform.Forward.X, car.visualTransform.Forward.Z);

    /// <summary>
    /// The nearest car ahead or behind, measured along the road: one just beyond the
    /// barrier, on another part of the lap, is no rival. Null if none is within reach.
    /// </summary>
    private static Vehicle? Nearest(Vehicle car, TrackProfile road, int side, float reach)
    {
        Vehicle? nearest = null;
        if (car.visualVehicle?.along is not { } here) return null;
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other == car || other.visualVehicle is not { Node.Active: true, along: { } there } || other.pathController.currentPathType != PathController.PathType.Track) continue;
            var distance = MathF.IEEERemainder(there - here, road.Shape.Length) * side;
            if (distance < 0 || Math.Max(distance, Vector3.Distance(other.visualTransform.Position, car.visualTransform.Position)) is var far && far >= reach) continue;
            (nearest, reach) = (other, far);
        }
        return nearest;
    }
}
