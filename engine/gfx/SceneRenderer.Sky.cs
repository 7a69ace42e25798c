using System.Numerics;

namespace Engine;

/// <summary>Draws the sky, glows and smoke, and the rain in front of the camera.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private void DrawSky(in Matrix4x4 projection, Camera camera)
    {
        if (Start("Sky", _atmosphere.Studio ? "STUDIO" : _atmosphere.Zenith.Y < .02f ? "STARS" : "") is not { } program) return;
        var unit = 0;
        World.Current.MaterialGlobals.Apply(program, ref unit);
        Gl.DepthMask(false);
        Gl.Disable(Gl.CullFace);
        program.Set("aheadDir", _ahead - _across * (camera.Shift.X / projection.M11) - _up * (camera.Shift.Y / projection.M22));
        program.Set("acrossDir", _across / projection.M11);
        program.Set("upDir", _up / projection.M22);
        program.Set("cloudWay", _skyOffset);
        program.Set("sunSize", _atmosphere.Clouds > 0.9f || _atmosphere.Studio ? 2 : 0.99988f);
        _screen.Draw();
    }

    private void DrawSpots(World world, Camera camera)
    {
        foreach (var spots in world.Stage.Spots)
        {
            if (!spots.Running || spots.List.Count == 0 || (camera.Mask >> spots.Node.Layer & 1) == 0) continue;
            var count = spots.List.Count;
            if (spots.Data.Length < count) spots.Data = new Instance[count * 2];
            var behind = 1 - world.Clock.Blend;
            for (var i = 0; i < count; i++)
            {
                var spot = spots.List[i];
                spots.Data[i] = new() { X = new(spot.Position - spot.Way * behind, spot.Size / 2), Tint = spot.Color };
            }
            if (!spots.Glows)
                spots.Data.AsSpan(0, count).Sort((a, b) => Distance(b).CompareTo(Distance(a)));
            Upload(spots.Data, count, ref spots.Buffer, ref spots.BufferSize);
            if (Start("Spot", spots.Glows ? "INSTANCED GLOWS" : "INSTANCED") is not { } program) return;
            program.Set("acrossDir", spots.Flat ? Vector3.UnitX : _across);
            program.Set("upDir", spots.Flat ? Vector3.UnitZ : _up);
            program.Set("fadeNear", spots.Flat ? 0 : spots.FadeNear);
            Gl.DepthMask(false);
            Gl.Disable(Gl.CullFace);
            Gl.BlendFunc(spots.Glows ? Gl.One : Gl.SourceAlpha, spots.Glows ? Gl.One : Gl.OneMinusSourceAlpha);
            _spot.DrawInstanced(spots.Buffer, 0, count);
        }

        float Distance(in Instance spot) => Vector3.DistanceSquared(new(spot.X.X, spot.X.Y, spot.X.Z), _eye);
    }

    private void DrawRain()
    {
        if (Start("Rain", "") is not { } program) return;
        program.Set("acrossDir", _across);
        program.Set("amount", _atmosphere.Rain);
        Gl.Disable(Gl.CullFace);
        Gl.BlendFunc(Gl.SourceAlpha, Gl.OneMinusSourceAlpha);
        _rain.Draw();
    }

    private static Mesh Screen()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(3, -1), new(-1, 3)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.Triangle(0, 1, 2);
        return builder.Build("screen");
    }

    private static Mesh SpotMesh()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.Quad(0, 1, 2, 3);
        return builder.Build("spot");
    }

    private static Mesh RainMesh()
    {
        var random = new Random(7);
        var builder = new MeshBuilder();
        for (var i = 0; i < 1500; i++)
        {
            var start = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle()) + new Vector3(0.001f);
            var kind = new Vector2(random.NextSingle(), random.NextSingle());
            builder.Quad(builder.Point(new(-1, 0, 0), kind, start), builder.Point(new(1, 0, 0), kind, start),
                builder.Point(new(1, 1, 0), kind, start), builder.Point(new(-1, 1, 0), kind, start));
        }
        return builder.Build("rain");
    }
}
