namespace VLTShared;

/// <summary>A car's position and direction. Setting them also moves the car's collision circle.</summary>
public class PathTransform
{
    private SimVector3 mPosition, mForward = SimVector3.forward, mRight = SimVector3.right;
    private CollisionBounds? mCollisionBounds;

    public SimVector3 position => mPosition;
    public SimVector3 forward => mForward;
    public SimVector3 right => mRight;

    public void SetCollisionBounds(CollisionBounds bounds)
    {
        mCollisionBounds = bounds;
        bounds.SetTransform(this);
    }

    public void SetPosition(SimVector3 p) => mPosition = p;

    public void SetForward(SimVector3 f)
    {
        mForward = f.normalized;
        mRight = new(-mForward.z, 0, mForward.x);
    }

    public void Copy(PathTransform other)
    {
        mPosition = other.mPosition;
        mForward = other.mForward;
        mRight = other.mRight;
        if (other.mCollisionBounds is not { } bounds) return;

        if (mCollisionBounds == null) SetCollisionBounds(new());
        mCollisionBounds!.SetRadius(bounds.GetRadius());
    }
}

/// <summary>
/// Stores a car's position and direction after the last two steps, to interpolate between them
/// for display. The result is only calculated on demand, because most steps are never shown.
/// </summary>
public class PathTransformInterpolator
{
    private readonly record struct Placement(SimVector3 Position, SimVector3 Forward);

    private Placement mPrevious, mTarget;
    private float mInterpolationShare = 1;

    public SimVector3 position => SimVector3.Lerp(mPrevious.Position, mTarget.Position, mInterpolationShare);
    public SimVector3 forward => SimVector3
        .Lerp(mPrevious.Forward.normalized, mTarget.Forward.normalized, mInterpolationShare).normalized;

    /// <summary>
    /// Shows the car at its current position at once, instead of interpolating from the previous one.
    /// </summary>
    public void SetTransform(Vehicle vehicle)
    {
        mPrevious = mTarget = GetPositionAndDirection(vehicle);
        mInterpolationShare = 1;
    }

    public void UpdateTarget(Vehicle vehicle)
    {
        mPrevious = mTarget;
        mTarget = GetPositionAndDirection(vehicle);
    }

    public void Interpolate(float t) => mInterpolationShare = t;

    private static Placement GetPositionAndDirection(Vehicle vehicle) =>
        new(vehicle.transform.position, vehicle.pathController.racingLinePosition.forward);
}
