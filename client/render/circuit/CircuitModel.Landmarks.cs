using System.Numerics;

/// <summary>Builds the landmark of the venue, so that no two circuits look alike from far away or from above.</summary>
public sealed partial class CircuitModel
{
    private void BuildLandmark()
    {
        var kind = _scenery.Landmark;
        if (kind == Scenery.LandmarkKind.None) return;
        var b = new MeshBuilder();
        var (reach, beyond) = new LandmarkShapes(b, _scenery.Seed).Build(kind);
        b.Smooth(kind is Scenery.LandmarkKind.SugarLoaf or Scenery.LandmarkKind.TableMountain or Scenery.LandmarkKind.Volcano or Scenery.LandmarkKind.RedRock or Scenery.LandmarkKind.Buttes ? 60 : 34);
        if (FindPlace(reach, beyond, kind is Scenery.LandmarkKind.Bridge or Scenery.LandmarkKind.Yachts) is not { } at) return;

        Track.Distance(at, out var nearest);
        var towards = nearest >= 0 ? Track.Middle[nearest] - at : Centre - at;
        var place = Matrix4x4.CreateFromQuaternion(Angles.Look(new(towards.X, 0, towards.Y)))
            * Matrix4x4.CreateTranslation(at.X, IsWater(at) ? -1.1f : HeightAt(at) - 0.3f, at.Y);
        var one = AddInstanced("Landmark", [new Instance(place)], b.Build("landmark"), Plain(6), beyond == 0, true);
        one.HidesWhenObstructing = false;
        _occupied.Add((at, reach));
        if (kind is Scenery.LandmarkKind.FerrisWheel or Scenery.LandmarkKind.Windmill) AddWheel(kind, place);
    }

    /// <summary>
    /// Finds a position for a landmark: right beside the road or, if <paramref name="beyond"/>
    /// isn't 0, that many metres outside the circuit. Null if there is none.
    /// </summary>
    private Vector2? FindPlace(float reach, float beyond, bool afloat)
    {
        if (beyond > 0)
        {
            // Cars should drive towards it on the main straight. If it can't stand there because of the sea, try other directions.
            var ahead = Track.Forward[0];
            for (var turn = 0; turn < 12; turn++)
            {
                var (sin, cos) = MathF.SinCos((turn + 1) / 2 * (turn % 2 == 0 ? 0.5f : -0.5f));
                var direction = new Vector2(ahead.X * cos + ahead.Y * sin, ahead.Y * cos - ahead.X * sin);
                var far = Centre + direction * ((Track.High - Track.Low).Length() / 2 + beyond);
                if (IsWater(far) == afloat) return far;
            }
            return null;
        }
        var (best, found) = (float.MaxValue, (Vector2?)null);
        for (var x = Track.Low.X - 260; x < Track.High.X + 260; x += 14)
            for (var y = Track.Low.Y - 260; y < Track.High.Y + 260; y += 14)
            {
                var at = new Vector2(x, y);
                var clear = Clearance(at) - reach - 7;
                // More than 40 m from the road, the clearance is only an estimate, which can be too large.
                if (clear < 0 || Track.FarDistance(at) < reach + 19 || IsWater(at) != afloat || !IsFree(at, reach)) continue;
                // The nearer to the road and to the middle of the circuit, the more often it will be in view.
                var worth = clear + Vector2.Distance(at, Centre) * 0.12f;
                if (worth < best) (best, found) = (worth, at);
            }
        return found;
    }

    /// <summary>Adds the part of the landmark that turns.</summary>
    private void AddWheel(Scenery.LandmarkKind kind, Matrix4x4 place)
    {
        var b = new MeshBuilder();
        var (hub, pace) = new LandmarkShapes(b, _scenery.Seed).BuildWheel(kind);
        b.Smooth(30);
        var wheel = new Node("LandmarkWheel", _parent).Add<MeshRenderer>();
        (wheel.Mesh, wheel.Material) = (b.Build("landmark wheel"), Plain(6));
        Matrix4x4.Decompose(place, out _, out var rotation, out _);
        (wheel.Node.Transform.Position, wheel.Node.Transform.Rotation) = (Vector3.Transform(hub, place), rotation);
        wheel.Node.Add<TurningWheel>().DegreesPerSecond = pace;
    }
}

public sealed class TurningWheel : Component
{
    public float DegreesPerSecond { get; set; }
    private Quaternion? _start;
    private float _angle;

    protected override void OnFrame()
    {
        _start ??= Node.Transform.Rotation;
        _angle = (_angle + DegreesPerSecond * Clock.Delta) % 360;
        Node.Transform.Rotation = _start.Value * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, _angle * MathF.PI / 180);
    }
}
