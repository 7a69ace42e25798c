namespace VLTShared;

/// <summary>Where a car is and where it heads; takes its collision circle along.</summary>
public class PathTransform
{
    private SimVector3 mPosition, mForward = SimVector3.forward, mRight = SimVector3.right;
    private CollisionBounds? mCollisionBounds;

    public SimVector3 position => mPosition;
    public SimVector3 forward => mForward;
    public SimVector3 right => mRight;

    public void SetCollisionBounds(CollisionBounds bounds) => mCollisionBounds = bounds;

    public void SetPosition(SimVector3 p)
    {
        mPosition = p;
        mCollisionBounds?.SetPosition(p);
    }

    public void SetForward(SimVector3 f)
    {
        mForward = f.normalized;
        mRight = SimVector3.Cross(mForward, SimVector3.up);
    }

    public void Copy(PathTransform other)
    {
        mPosition = other.mPosition;
        mForward = other.mForward;
        mRight = other.mRight;
        if (other.mCollisionBounds is not { } bounds) return;

        mCollisionBounds ??= new();
        mCollisionBounds.SetPosition(mPosition);
        mCollisionBounds.SetRadius(bounds.GetRadius());
    }
}

/// <summary>Keeps a car's placement after the last two steps, so that it can be shown in between.</summary>
public class PathTransformInterpolator
{
    private readonly PathTransform mPrevious = new(), mTarget = new(), mCurrent = new();

    public SimVector3 position => mCurrent.position;
    public SimVector3 forward => mCurrent.forward;

    /// <summary>Puts the car here at once, without a glide from where it was.</summary>
    public void SetTransform(Vehicle vehicle)
    {
        CopyCar(mTarget, vehicle);
        mPrevious.Copy(mTarget);
        mCurrent.Copy(mTarget);
    }

    public void UpdateTarget(Vehicle vehicle)
    {
        mPrevious.Copy(mTarget);
        CopyCar(mTarget, vehicle);
    }

    public void Interpolate(float t)
    {
        mCurrent.SetPosition(SimVector3.Lerp(mPrevious.position, mTarget.position, t));
        mCurrent.SetForward(SimVector3.Lerp(mPrevious.forward, mTarget.forward, t));
    }

    private static void CopyCar(PathTransform transform, Vehicle vehicle)
    {
        transform.Copy(vehicle.transform);
        transform.SetForward(vehicle.pathController.racingLinePosition.forward);
    }
}
