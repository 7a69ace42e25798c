using System.Numerics;

/// <summary>
/// Finds whom the followed car is fighting, and where a camera has to stand to have both in the picture: the rival beyond
/// the car, a little beside it.
/// </summary>
internal sealed class NearestFight
{
    // Metres. A rival is kept a little longer than he is looked for, and behind counts less than ahead.
    private const float near = 75, lost = 100, behindCounts = 1.35f, better = 0.6f;

    // Radians beside the line through both cars, and how far off the camera may be before it moves.
    private const float beside = 0.42f, alone = 0.5f, patience = 0.12f;

    private Vehicle? mRival;
    private float mPace;

    /// <summary>From the followed car towards the fight: where to look instead of straight at the car.</summary>
    public Vector3 Aside { get; private set; }

    public void Forget() => (mRival, Aside, mPace) = (null, default, 0);

    /// <summary>Turns the orbit, gently, towards the angle that shows the fight; without one, the road ahead.</summary>
    public float Turn(float angle, Vehicle car, float delta)
    {
        const float calm = 3, quick = 4, fastest = 1.6f, eased = 8, mostAside = 1.8f;
        var at = car.visualTransform.Position;
        Choose(car, at);
        var to = mRival == null ? car.visualTransform.Forward : mRival.visualTransform.Position - at;
        Aside += ((mRival == null ? default : Vector3.Normalize(to) * Math.Min(to.Length() * 0.2f, mostAside)) - Aside) * Math.Min(1, 1.5f * delta);
        var (behind, off) = (MathF.Atan2(-to.X, -to.Z), mRival == null ? alone : beside);
        var (left, right) = (MathF.IEEERemainder(behind - off - angle, MathF.Tau), MathF.IEEERemainder(behind + off - angle, MathF.Tau));
        var way = MathF.Abs(left) < MathF.Abs(right) ? left : right;
        way = MathF.Sign(way) * Math.Max(0, MathF.Abs(way) - patience);
        var wanted = Math.Clamp(way * (mRival == null ? calm : quick), -fastest, fastest);
        mPace += Math.Clamp(wanted - mPace, -eased * delta, eased * delta);
        return angle + mPace * delta;
    }

    private void Choose(Vehicle car, Vector3 at)
    {
        var current = mRival != null && Fights(mRival) ? Way(mRival) : float.MaxValue;
        if (current > lost) (mRival, current) = (null, near / better);
        foreach (var other in Game.instance.sessionManager.standings)
        {
            if (other == car || other == mRival || !Fights(other) || Way(other) >= current * better) continue;
            (mRival, current) = (other, Way(other));
        }

        bool Fights(Vehicle other) => other.visualVehicle is { Node.Active: true } && other.pathController.currentPathType == PathController.PathType.Track;

        // Along the road: whoever is just beyond the barrier, on the way back, fights nobody here.
        float Way(Vehicle other)
        {
            if (other.visualVehicle!.along is not { } there || car.visualVehicle!.along is not { } here || Game.instance.sessionManager.circuit?.road is not { } road) return float.MaxValue;
            var ahead = MathF.IEEERemainder(there - here, road.Shape.Length);
            return Math.Max(MathF.Abs(ahead), Vector3.Distance(other.visualTransform.Position, at)) * (ahead < 0 ? behindCounts : 1);
        }
    }
}
