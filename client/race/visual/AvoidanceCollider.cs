using System.Numerics;

/// <summary>The room that a car claims beside others. In the pit lane, where cars stand close, it claims none.</summary>
public sealed class AvoidanceCollider
{
    private const float mDefaultAvoidanceColliderRadius = 1.08f, avoidanceShrinkTimerLength = 0.25f, length = 5.7f, mergesOver = 1.6f;

    private PathController.PathType mPreviousPathType;
    private double mAvoidanceRadiusTimer = double.MinValue;

    public float radius { get; private set; } = mDefaultAvoidanceColliderRadius;

    public void Update(PathController.PathType inPathType)
    {
        var now = Clock.Time;
        var t = (float)Math.Clamp((now - mAvoidanceRadiusTimer) / avoidanceShrinkTimerLength, 0, 1);
        if (inPathType == PathController.PathType.PitlaneExit) radius = t * mDefaultAvoidanceColliderRadius;
        else if (inPathType == PathController.PathType.PitlaneEntry) radius = (1 - t) * mDefaultAvoidanceColliderRadius;
        if (inPathType == mPreviousPathType) return;
        mPreviousPathType = inPathType;
        if (inPathType is PathController.PathType.PitlaneEntry or PathController.PathType.PitlaneExit) mAvoidanceRadiusTimer = now;
    }

    /// <summary>Tells each car how far it has to move to the right for all others.</summary>
    public static void Separate(IReadOnlyList<VisualVehicle> cars, float[] aside)
    {
        Array.Clear(aside);
        for (var i = 0; i < cars.Count; i++)
        {
            var (own, place) = (cars[i].avoidanceCollider.radius, cars[i].Node.Transform);
            if (own <= 0 || !cars[i].Node.Active) continue;
            var (at, right, ahead) = (place.Position, place.Right, place.Forward);
            for (var k = i + 1; k < cars.Count; k++)
            {
                var other = cars[k].avoidanceCollider.radius;
                if (other <= 0 || !cars[k].Node.Active) continue;
                var between = cars[k].Node.Transform.Position - at;
                var along = MathF.Abs(Vector3.Dot(between, ahead));
                if (along > length) continue;
                var across = Vector3.Dot(between, right);
                var missing = own + other - MathF.Abs(across);
                if (missing <= 0) continue;
                var push = missing / 2 * Math.Min(1, (length - along) / mergesOver) * (across < 0 ? -1 : 1);
                aside[i] -= push;
                aside[k] += push;
            }
        }
    }
}
