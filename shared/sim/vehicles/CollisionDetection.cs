/*
 * Decides from two circles on the ground plane whether cars touch and how far apart their edges
 * are. The static tests read each circle through CollisionBounds, which takes its centre from an
 * attached path transform or from the last SetPosition call. The radius has to be set with
 * SetRadius before a test, because the tests only read the stored values.
 */
namespace VLTShared;

/// <summary>A car's collision shape: a circle on the ground that moves with the car.</summary>
public class CollisionBounds
{
    private PathTransform? mTransform;
    private SimVector2 mPosition;
    internal float mRadius;
    internal float mSqrRadius;

    public void SetPosition(SimVector3 position) => mPosition = new SimVector2(position.x, position.z);

    public SimVector2 GetPosition()
    {
        // With a transform attached, its position overwrites the stored one on each call, so a
        // value given to SetPosition only lasts while there is none.
        if (mTransform != null) SetPosition(mTransform.position);
        return mPosition;
    }

    internal void SetTransform(PathTransform transform) => mTransform = transform;

    public void SetRadius(float radius)
    {
        mRadius = radius;
        mSqrRadius = radius * radius;
    }

    public float GetRadius() => mRadius;

    public float GetSqrRadius() => mSqrRadius;
}

public struct CollisionResult
{
    public bool intersecting;
    public SimVector2 collisionResponse;
}

public static class CollisionDetection
{
    public static CollisionResult Intersects(CollisionBounds bounds1, CollisionBounds bounds2)
    {
        var offset = bounds2.GetPosition() - bounds1.GetPosition();
        var differenceOfSquares = offset.sqrMagnitude - (bounds1.GetSqrRadius() + bounds2.GetSqrRadius());
        var intersecting = differenceOfSquares < 0f;
        return new CollisionResult
        {
            intersecting = intersecting,
            collisionResponse = intersecting ? offset.normalized * differenceOfSquares : SimVector2.zero,
        };
    }

    /// <summary>The distance between the edges of two circles in metres; negative if they overlap.</summary>
    public static float GetCollisionResponseMagnitude(CollisionBounds bounds1, CollisionBounds bounds2) =>
        (bounds2.GetPosition() - bounds1.GetPosition()).magnitude - (bounds1.GetRadius() + bounds2.GetRadius());
}
