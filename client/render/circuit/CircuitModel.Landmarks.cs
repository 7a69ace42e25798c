using System.Numerics;

/// <summary>
/// This part of the class builds the venue's landmark, such as a castle or a volcano.
/// The landmark makes each circuit easy to recognise from far away and from above.
/// </summary>
public sealed partial class CircuitModel
{
    private void BuildLandmark()
    {
        var kind = _scenery.Landmark;
        if (kind == Scenery.LandmarkKind.None) return;
        var b = new MeshBuilder();
        var (landmarkRadius, distanceBeyondTrack) = new LandmarkShapes(b, _scenery.Seed).Build(kind);
        b.SmoothShading(kind is Scenery.LandmarkKind.SugarLoaf or Scenery.LandmarkKind.TableMountain
            or Scenery.LandmarkKind.Volcano
            or Scenery.LandmarkKind.RedRock or Scenery.LandmarkKind.Buttes
            ? 60
            : 34);
        if (FindLandmarkPosition(landmarkRadius, distanceBeyondTrack,
                kind is Scenery.LandmarkKind.Bridge or Scenery.LandmarkKind.Yachts) is not { } position)
            return;

        Track.Distance(position, out var nearestTrackPieceIndex);
        var directionToTrack = nearestTrackPieceIndex >= 0
            ? Track.RoadMiddle[nearestTrackPieceIndex] - position
            : Centre - position;
        var place = Matrix4x4.CreateFromQuaternion(
                Angles.GetLookRotation(new(directionToTrack.X, 0, directionToTrack.Y)))
            * Matrix4x4.CreateTranslation(position.X, IsWater(position) ? -1.1f : GetLandHeight(position) - 0.3f,
                position.Y);
        var one = AddInstancedRenderer("Landmark", [new Instance(place)], b.Build("landmark"), CreatePlainMaterial(6),
            distanceBeyondTrack == 0, true);
        one.IsHiddenWhenBlockingView = false;
        _occupiedAreas.Add((position, landmarkRadius));
        if (kind is Scenery.LandmarkKind.FerrisWheel or Scenery.LandmarkKind.Windmill)
            AddTurningPartOfLandmark(kind, place);
    }

    /// <summary>
    /// Finds a position for a landmark: right beside the road or, if <paramref name="distanceBeyondTrack"/>
    /// isn't 0, that many metres outside the circuit. Null if there is none.
    /// </summary>
    private Vector2? FindLandmarkPosition(float landmarkRadius, float distanceBeyondTrack, bool isOnWater)
    {
        if (distanceBeyondTrack > 0)
        {
            // Put the landmark where cars drive towards it on the main
            // straight. If the sea prevents that, try other directions.
            var ahead = Track.Forward[0];
            for (var attempt = 0; attempt < 12; attempt++)
            {
                var (sin, cos) = MathF.SinCos((attempt + 1) / 2 * (attempt % 2 == 0 ? 0.5f : -0.5f));
                var direction = new Vector2(ahead.X * cos + ahead.Y * sin, ahead.Y * cos - ahead.X * sin);
                var candidate = Centre + direction * ((Track.High - Track.Low).Length() / 2 + distanceBeyondTrack);
                if (IsWater(candidate) == isOnWater) return candidate;
            }
            return null;
        }
        var (best, bestPosition) = (float.MaxValue, (Vector2?)null);
        for (var x = Track.Low.X - 260; x < Track.High.X + 260; x += 14)
        for (var y = Track.Low.Y - 260; y < Track.High.Y + 260; y += 14)
        {
            var position = new Vector2(x, y);
            var clear = GetDistanceOutsideWalls(position) - landmarkRadius - 7;
            // Also check the estimated distance to the road, because the distance to the walls
            // can be calculated too large where the road is more than 40 m away.
            if (clear < 0 || Track.EstimateDistanceToRoad(position) < landmarkRadius + 19
                || IsWater(position) != isOnWater || !IsAreaFree(position, landmarkRadius))
                continue;
            // Prefer positions near the road and the middle of the
            // circuit, where the landmark is in view most often.
            var cost = clear + Vector2.Distance(position, Centre) * 0.12f;
            if (cost < best)
            {
                best = cost;
                bestPosition = position;
            }
        }
        return bestPosition;
    }

    /// <summary>Adds the part of the landmark that turns.</summary>
    private void AddTurningPartOfLandmark(Scenery.LandmarkKind kind, Matrix4x4 place)
    {
        var b = new MeshBuilder();
        var (hubPosition, pace) = new LandmarkShapes(b, _scenery.Seed).BuildTurningPart(kind);
        b.SmoothShading(30);
        var wheelRenderer = new Node("LandmarkWheel", _currentParent).Add<MeshRenderer>();
        wheelRenderer.Mesh = b.Build("landmark wheel");
        wheelRenderer.Material = CreatePlainMaterial(6);
        Matrix4x4.Decompose(place, out _, out var rotation, out _);
        wheelRenderer.Node.Transform.Position = Vector3.Transform(hubPosition, place);
        wheelRenderer.Node.Transform.Rotation = rotation;
        wheelRenderer.Node.Add<RotatingLandmarkPart>().DegreesPerSecond = pace;
    }
}

public sealed class RotatingLandmarkPart : Component
{
    public float DegreesPerSecond { get; set; }
    private Quaternion? _startRotation;
    private float _angle;

    protected override void OnFrame()
    {
        _startRotation ??= Node.Transform.Rotation;
        _angle = (_angle + DegreesPerSecond * Clock.Delta) % 360;
        Node.Transform.Rotation =
            _startRotation.Value * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, _angle * MathF.PI / 180);
    }
}
