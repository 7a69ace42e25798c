using System.Numerics;

/// <summary>The room that a car claims beside others; none while it stands in the pits, where crews and others are close.</summary>
public sealed class AvoidanceCollider
{
    private const float mDefaultAvoidanceColliderRadius = 1.4f;

    /// <summary>Cars closer than this stand beside each other, and begin to make room so many metres before.</summary>
    private const float length = 5.9f, approach = 13, approachInPits = 4;

    /// <summary>Whoever comes up fast is made room for so many seconds before.</summary>
    private const float soon = 0.35f;

    /// <summary>In metres from the middle: further out a car would stand on the grass.</summary>
    private const float edge = 6.4f;

    /// <summary>From the middle of the pit lane, as far as the people at its wall and before the boxes leave room.</summary>
    private const float towardsWall = 1.1f, towardsBoxes = 1.3f;
    private const float fastest = 27, slowest = 0.3f, steepest = 0.4f, comesBack = 0.94f;
    private const int rounds = 6;

    public float radius { get; private set; } = mDefaultAvoidanceColliderRadius;

    public void Update(PathController.PathType inPathType, float speed)
    {
        const float walking = 3, inPits = 1.1f;
        radius = inPathType == PathController.PathType.Track ? mDefaultAvoidanceColliderRadius : speed > walking ? inPits : 0;
    }

    /// <summary>
    /// Moves cars that share a piece of road apart. Each starts where it was steering to, so whoever goes round on the left
    /// stays there, and finds back to its line when it is alone.
    /// </summary>
    public static void Separate(IReadOnlyList<VisualVehicle> cars, float[] aside)
    {
        for (var i = 0; i < cars.Count; i++) aside[i] = KeepOnRoad(cars[i], cars[i].wantedAside * comesBack);
        for (var round = 0; round < rounds; round++)
            for (var i = 0; i < cars.Count; i++)
                for (var k = i + 1; k < cars.Count; k++) Part(cars[i], cars[k], ref aside[i], ref aside[k]);
        for (var i = 0; i < cars.Count; i++)
        {
            // Whoever hardly rolls can't leap aside.
            var most = Math.Min(fastest, slowest + steepest * cars[i].shownSpeed) * Clock.Delta;
            aside[i] = Math.Clamp(aside[i], cars[i].wantedAside - most, cars[i].wantedAside + most);
        }
    }

    private static void Part(VisualVehicle one, VisualVehicle other, ref float oneAside, ref float otherAside)
    {
        var room = one.avoidanceCollider.radius + other.avoidanceCollider.radius;
        if (one.avoidanceCollider.radius <= 0 || other.avoidanceCollider.radius <= 0 || !one.Node.Active || !other.Node.Active) return;
        // Where they will be when they have steered there.
        var (gains, nears) = (other.shownSpeed - one.shownSpeed, (other.across - one.across) * VisualVehicle.steersIn);
        var (place, between) = (one.Node.Transform, other.Node.Transform.Position - one.Node.Transform.Position);
        var ahead = Vector3.Dot(between, place.Forward) + gains * VisualVehicle.steersIn;
        var least = one.along == null && other.along == null ? approachInPits : approach;
        var (along, reach) = (MathF.Abs(ahead), Math.Max(least, -MathF.Sign(ahead) * gains * soon));
        if (along > length + reach) return;
        // In a corner one car stands at an angle to the other, and its nose or tail comes closer than its middle.
        var moved = otherAside - oneAside + nears;
        var (seen, seenBack) = (Vector3.Dot(between, place.Right) + moved, Vector3.Dot(between, other.Node.Transform.Right) + moved);
        var missing = room * Math.Min(1, (length + reach - along) / reach) - Math.Min(MathF.Abs(seen), MathF.Abs(seenBack));
        if (missing <= 0) return;
        var side = seen + seenBack < 0 ? -1 : 1;
        oneAside = KeepOnRoad(one, oneAside - side * missing / 2);
        otherAside = KeepOnRoad(other, otherAside + side * missing / 2);
    }

    /// <summary>Three can't drive side by side through the pits: whoever has no room beside the one before him falls back.</summary>
    public static void Line(IReadOnlyList<VisualVehicle> cars, float[] aside, float[] back)
    {
        const float width = 2, most = 9;
        const int longest = 3;
        Array.Clear(back);
        for (var round = 0; round < longest; round++)
            for (var i = 0; i < cars.Count; i++)
                for (var k = 0; k < cars.Count && CanFallBack(cars[i]); k++)
                {
                    if (i == k || !CanFallBack(cars[k])) continue;
                    var (place, between) = (cars[i].Node.Transform, cars[k].Node.Transform.Position - cars[i].Node.Transform.Position);
                    var ahead = Vector3.Dot(between, place.Forward);
                    // Whoever has fallen back stays behind.
                    if (ahead + cars[i].back - cars[k].back is var seen && (seen > 0 || seen == 0 && k < i)) continue;
                    if (MathF.Abs(Vector3.Dot(between, place.Right) + aside[k] - aside[i]) < width && back[i] + length + ahead is < most and var needed) back[k] = Math.Max(back[k], needed);
                }
    }

    private static bool CanFallBack(VisualVehicle car) => car.avoidanceCollider.radius > 0 && car.Node.Active && IsInLane(car);

    private static bool IsInLane(VisualVehicle car) => car.vehicle.pathController.currentPathType is PathController.PathType.PitlaneEntry or PathController.PathType.Pitlane or PathController.PathType.PitlaneExit;

    public static float KeepOnRoad(VisualVehicle car, float aside)
    {
        if (car.along != null) return Math.Clamp(aside, Math.Min(0, -edge - car.fromMiddle), Math.Max(0, edge - car.fromMiddle));
        var (left, right) = Game.instance.sessionManager.circuit?.road?.Venue.Pits.Side == Side.Left ? (towardsBoxes, towardsWall) : (towardsWall, towardsBoxes);
        if (IsInLane(car)) return Math.Clamp(aside, Math.Min(0, -left - car.besideLane), Math.Max(0, right - car.besideLane));
        // Nobody stops beside his box.
        var share = Math.Max(0, 1 - MathF.Abs(car.besideLane) / (PitLane.BoxOffset - PitLane.LaneOffset));
        return Math.Clamp(aside, -left * share, right * share);
    }
}
