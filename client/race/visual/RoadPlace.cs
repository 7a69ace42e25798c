using System.Numerics;
using PathType = PathController.PathType;

/// <summary>
/// Where across the road a car is seen. The race steers its cars to and fro from one step to the next, and measures the room beside the
/// racing line more generously than the road is wide. So they go gently to their place beside the line or the way through the pits, and
/// what is too far out is drawn back to the edge. Only into boxes and garages they go as they are steered.
/// </summary>
public sealed class RoadPlace
{
    /// <summary>As far from the middle of the road as a car is ever seen, and as far from its way through the pits.</summary>
    private const float edge = 6.6f, laneside = 1.5f;

    private Vector3? mPlaced;
    private PathType mPath;

    /// <summary>By how much its place beside its guide changes in a second.</summary>
    private float mSwing;

    /// <summary>Racing line, pit lane and the car's place in the race, to the right of the middle of the road.</summary>
    private (float Line, float Lane, float Off) mGuides;

    /// <summary>Metres from the start line, on the track; none in the pits.</summary>
    public float? along { get; private set; }

    /// <summary>To the right of the middle of the road, in metres, as the car is shown.</summary>
    public float fromMiddle { get; private set; }

    /// <summary>To the right of the way through the pits.</summary>
    public float besideLane => fromMiddle - mGuides.Lane;

    /// <summary>Metres a second to the right.</summary>
    public float across { get; private set; }

    /// <summary>From the middle, as the race has it.</summary>
    public float off => along == null ? 0 : mGuides.Off;

    /// <summary>How much of the scene's light there is.</summary>
    public float light { get; private set; } = 1;

    /// <summary>Metres a second. Slower cars, in a jam, get aside only as they roll.</summary>
    public const float agile = 60;

    /// <param name="place">Where the race has the car, or where it was shown last.</param>
    /// <returns>Where it is shown.</returns>
    public Vector3 Follow(Vector3 place, PathType path, TrackProfile track)
    {
        const float gently = 0.7f, gentlyInPits = 0.25f, near = 30;
        var passed = Clock.SmoothDelta;
        if (place == mPlaced || passed <= 0) return place;
        var last = mPlaced ?? place;
        var isPut = mPlaced == null || Vector3.DistanceSquared(place, last) > near * near;
        (along, mPlaced, light) = (null, null, 1);
        if (track.Distance(new(place.X, place.Z), out var nearest) > near) return place;

        var (right, now, line, lane) = track.Locate(new(place.X, place.Z), nearest);
        // Nobody drives so far aside from one picture to the next.
        if (isPut || MathF.Abs(now - mGuides.Off) > edge) (fromMiddle, across, mSwing, mPath, mGuides) = (now, 0, 0, path, (line, lane, now));
        var isOnTrack = path == PathType.Track;
        if (isOnTrack) (along, light) = (nearest * track.Spacing, track.Floodlight(nearest));
        var (was, guide) = path switch
        {
            PathType.Track => (mGuides.Line, line),
            PathType.PitlaneEntry or PathType.Pitlane or PathType.PitlaneExit => (mGuides.Lane, lane),
            _ => (mGuides.Off, now),
        };
        var (beside, wanted) = (Beside(fromMiddle, was), isOnTrack ? Beside(Narrow(now), guide) : Math.Clamp(now - guide, -laneside, laneside));
        if (path != mPath) mSwing = (Beside(fromMiddle + across * passed, guide) - beside) / passed;
        var rolled = MathF.Abs((place.Z - last.Z) * right.X - (place.X - last.X) * right.Y);
        beside = isOnTrack ? SimMathf.SmoothDamp(beside, wanted, ref mSwing, gently, float.MaxValue, Math.Min(passed, rolled / agile))
            : SimMathf.SmoothDamp(beside, wanted, ref mSwing, gentlyInPits, float.MaxValue, passed);
        var shown = isOnTrack ? edge * (guide + beside * edge) / (edge + guide * beside) : guide + beside;
        (across, fromMiddle, mPath, mGuides) = ((shown - fromMiddle) / passed, shown, path, (line, lane, now));
        place += new Vector3(right.X, 0, right.Y) * (shown - now);
        mPlaced = place;
        return place;

        // On the road a share of the room between line and edge: however the line swings, nobody gets beyond.
        float Beside(float at, float guide)
        {
            if (!isOnTrack) return at - guide;
            at = Math.Clamp(at, -edge, edge);
            return (at - guide) * edge / (edge * edge - at * guide);
        }
    }

    /// <summary>The more the further.</summary>
    private static float Narrow(float off)
    {
        const float free = 4.8f, soft = 2.4f;
        return MathF.Abs(off) < free ? off : MathF.CopySign(edge - (edge - free) * MathF.Exp((free - MathF.Abs(off)) / soft), off);
    }
}
