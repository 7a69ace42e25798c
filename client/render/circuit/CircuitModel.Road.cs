using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    private static readonly SKColor White = new(240, 238, 232);

    private void BuildRoad()
    {
        var asphalt = new Material("Road") { Order = 10 };
        var flat = new Material("Road") { Order = 10 };
        flat.Keyword("FLAT_COLOR", true);
        var paint = new Material("Mark") { Blending = Blending.Alpha, LiesOnTop = true, Order = 1 };
        var tone = _scenery.RunOff == Scenery.RunOffKind.Walls ? new SKColor(76, 77, 82) : new SKColor(81, 82, 87);
        var kerbColour = SKColor.Parse(_scenery.Kerbs);

        foreach (var (from, to) in Chunks())
        {
            var road = new MeshBuilder();
            var lines = new MeshBuilder();
            for (var i = from; i < to; i++)
            {
                var next = Track.Wrap(i + 1);
                var (a, d) = (RoadPoint(i, -TrackProfile.HalfRoad), RoadPoint(i, TrackProfile.HalfRoad));
                var (b, c) = (RoadPoint(next, -TrackProfile.HalfRoad, i + 1), RoadPoint(next, TrackProfile.HalfRoad, i + 1));
                road.Quad(a, b, c, d);
                Line(lines, i, -7.12f, 0.11f);
                Line(lines, i, 7.12f, 0.11f);
            }
            Add("Road", road, asphalt);
            Add("Lines", lines, paint);

            int RoadPoint(int index, float right, int? along = null)
            {
                road.Color = tone.WithAlpha((byte)(Track.Heat[index] * 255));
                return road.Point(Track.At(index, right), new(right - Track.Racing[index], (along ?? index) * Track.Spacing), Vector3.UnitY);
            }
        }

        for (var side = 0; side < 2; side++)
        {
            var sign = side == 0 ? -1 : 1;
            foreach (var (from, to) in Runs(i => Track.Kerb[side][i], 40))
            {
                var kerbs = new MeshBuilder();
                for (var i = from; i < to; i++)
                    for (var half = 0; half < 2; half++)
                    {
                        kerbs.Color = ((i * 2 + half) & 1) == 0 ? kerbColour : White;
                        var (start, end) = ((i + half * 0.5f) * Track.Spacing, (i + half * 0.5f + 0.5f) * Track.Spacing);
                        Slab(kerbs, start, end, sign * 7.45f, 0.012f, sign * 8.9f, 0.07f);
                        Slab(kerbs, start, end, sign * 8.9f, 0.07f, sign * 9.05f, -0.14f);
                    }
                Add("Kerbs", kerbs, flat);
            }
        }
        BuildGrid(paint);
    }

    /// <summary>A flat piece across the track between two distances along it, facing up.</summary>
    private void Slab(MeshBuilder builder, float from, float to, float left, float leftHeight, float right, float rightHeight)
    {
        if (left > right) (left, leftHeight, right, rightHeight) = (right, rightHeight, left, leftHeight);
        var a = builder.Point(Track.Along(from, left, leftHeight), default, Vector3.UnitY);
        var b = builder.Point(Track.Along(to, left, leftHeight), default, Vector3.UnitY);
        var c = builder.Point(Track.Along(to, right, rightHeight), default, Vector3.UnitY);
        var d = builder.Point(Track.Along(from, right, rightHeight), default, Vector3.UnitY);
        builder.Quad(a, b, c, d);
    }

    /// <summary>A white line along one piece of the track.</summary>
    private void Line(MeshBuilder builder, int index, float right, float half)
    {
        const float margin = 0.45f;
        builder.Color = White;
        var first = builder.Count;
        foreach (var (at, across) in (ReadOnlySpan<(int, float)>)[(index, -half - margin), (index + 1, -half - margin), (index + 1, half + margin), (index, half + margin)])
        {
            var point = builder.Point(Track.At(at, right + across, 0.012f), new(across, 0), Vector3.UnitY);
            builder.Vertices[point] = builder.Vertices[point] with { Occlusion = half, Surface = 1000 };
        }
        builder.Quad(first, first + 1, first + 2, first + 3);
    }

    /// <summary>The finish line.</summary>
    private void BuildGrid(Material paint)
    {
        var marks = new MeshBuilder { Color = White };
        var ahead = Track.Ahead(0);
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        for (var row = 0; row < 2; row++)
            for (var i = 0; i < 19; i++)
            {
                marks.Color = (i + row) % 2 == 0 ? White : new SKColor(22, 24, 30);
                marks.Mark(Track.Along(row * 0.8f, -7.2f + i * 0.8f, 0.013f), right * 0.4f, ahead * 0.4f, 0.12f);
            }
        Add("Grid", marks, paint);
    }

    // ---- Walls ----

    private void BuildWalls()
    {
        var concrete = Plain(2);
        var boards = Pictured(TrackSigns.PaintBoards(), 2);
        var fence = Pictured(TrackSigns.PaintFence(), 8, "BLENDED");
        fence.Keyword("FADES_NEAR", true);
        (fence.Blending, fence.TwoSided) = (Blending.Alpha, true);
        var streets = _scenery.RunOff == Scenery.RunOffKind.Walls;
        const float height = 1.05f, thick = 0.35f;
        var post = new MeshBuilder { Color = new SKColor(176, 180, 188) };
        post.Box(default, new(0.1f, 2.7f, 0.1f));

        for (var side = 0; side < 2; side++)
        {
            var (sign, wall) = (side == 0 ? -1 : 1, Track.Wall[side]);
            float At(int i) => wall[Track.Wrap(i)];
            foreach (var (from, to) in Runs(i => At(i) < 26 || At(i) > 27.1f || Track.PitLaneAt(i) == null || Venue.Pits.Sign != sign))
            {
                var run = from / 12 % 5;
                var builder = new MeshBuilder { Color = run < 2 ? new SKColor(214, 216, 220) : run == 2 ? new SKColor(38, 48, 74) : new SKColor(190, 194, 202) };
                Extrude(builder, from, to, i =>
                {
                    var inner = sign * At(i);
                    var outer = inner + sign * thick;
                    var (left, right) = sign > 0 ? (inner, outer) : (outer, inner);
                    return [new(left, -0.2f), new(left, height), new(right, height), new(right, -0.2f)];
                }, k => k == 1 ? 1 : 0.8f);

                // Tyres where cars arrive fast.
                foreach (var (start, end) in Runs(i => i >= from && i < to && Track.RunOff[side][i] > 0.62f && !streets))
                    Extrude(builder, start, end, i =>
                    {
                        builder.Color = i / 3 % 2 == 0 ? new SKColor(34, 34, 38) : i / 3 % 4 == 1 ? new SKColor(200, 32, 46) : White;
                        var inner = sign * (At(i) - 1.1f);
                        var outer = sign * (At(i) - 0.1f);
                        return sign > 0 ? [new(inner, -0.2f), new(inner, 0.95f), new(outer, 0.95f)] : [new(outer, 0.95f), new(inner, 0.95f), new(inner, -0.2f)];
                    }, k => k == (sign > 0 ? 0 : 1) ? 0.6f : 0.9f);
                Add("Wall", builder, concrete, shadows: true, mirrored: true);
            }

            var signs = new MeshBuilder();
            var wire = new MeshBuilder();
            var posts = new List<Instance>();
            for (var i = 0; i + 3 <= Track.Count; i += 3)
            {
                if (Venue.Pits.Sign == sign && Track.PitLaneAt(i) != null) continue;
                // Runs of boards, then bare concrete.
                if (i / 12 % 5 is 0 or 1 or 3)
                {
                    var row = (i / 12 * 7 + side * 3 + _scenery.Seed) % TrackSigns.Boards;
                    Board(signs, i, i + 3, sign, At, row);
                }
                if (!(streets || Track.RunOff[side][i] > 0.3f || i % 96 < 40)) continue;
                for (var k = i; k < i + 3; k++)
                {
                    var (a, b) = (Track.At(k, sign * (At(k) + 0.5f), height + 2.6f), Track.At(k + 1, sign * (At(k + 1) + 0.5f), height + 2.6f));
                    var down = new Vector3(0, 2.6f, 0);
                    wire.Face(a, b, b - down, a - down, new(k * 2, 0), new(k * 2 + 2, 1.3f));
                }
                posts.Add(new(System.Numerics.Matrix4x4.CreateTranslation(Track.At(i, sign * (At(i) + 0.55f), height + 1.3f))));
            }
            if (signs.Count > 0) Split("Boards", signs, boards, true);
            if (wire.Count > 0) Split("Fence", wire, fence, false);
            if (posts.Count > 0) Many("Posts", posts, post.Build("post"), concrete, false, false).Levels = [new(post.Build("post"), concrete, 5)];
        }

        // Lamps and boxes for the marshals.
        var mast = new MeshBuilder { Color = new SKColor(150, 156, 166) };
        mast.Box(new(0, 12, 0), new(0.35f, 24, 0.35f));
        (mast.Color, mast.Kind) = (new SKColor(235, 236, 240), SurfaceKind.Lamp);
        mast.Box(new(0, 24.2f, 0), new(2.4f, 0.9f, 2.4f));
        var hut = new MeshBuilder { Color = new SKColor(236, 122, 34) };
        hut.Box(new(0, 1.3f, 0), new(2.2f, 2.8f, 2.2f));
        hut.Color = new SKColor(52, 58, 72);
        hut.Box(new(0, 2.9f, 0), new(2.8f, 0.2f, 2.8f));
        hut.Box(new(0, 1.7f, 0), new(2.26f, 0.8f, 1.6f));
        var (masts, huts, marshals) = (new List<Instance>(), new List<Instance>(), new List<(Vector3, SKColor)>());
        for (var i = 10; i < Track.Count; i += 42)
        {
            var side = i / 42 % 2;
            if (Track.PitLaneAt(i) != null && (Venue.Pits.Sign > 0 ? 1 : 0) == side) side = 1 - side;
            var sign = side == 0 ? -1 : 1;
            var off = Track.Wall[side][i] + 5;
            if (Track.Distance(new(Track.At(i, sign * off).X, Track.At(i, sign * off).Z), out _) < off - 1.5f) continue;
            var foot = Track.At(i, sign * off);
            masts.Add(new(System.Numerics.Matrix4x4.CreateTranslation(foot)));
            _lamps.Add(foot + new Vector3(0, 24.2f, 0));
            if (i % 84 != 10) continue;
            var beside = Track.Wall[side][Track.Wrap(i + 6)] + 2.2f;
            var away = new Vector3(Track.Right[Track.Wrap(i + 6)].X, 0, Track.Right[Track.Wrap(i + 6)].Y) * sign;
            huts.Add(new(System.Numerics.Matrix4x4.CreateFromQuaternion(Angles.Look(away)) * System.Numerics.Matrix4x4.CreateTranslation(Track.At(i + 6, sign * beside))));
            for (var k = 0; k < 3; k++) marshals.Add((Track.At(i + 7 + k, sign * (beside - 0.9f + k % 2 * 0.6f)), new SKColor(244, 120, 30)));
        }
        if (masts.Count > 0) Many("Masts", masts, mast.Build("mast"), concrete, false, true);
        if (huts.Count > 0) Many("Huts", huts, hut.Build("hut"), concrete, true, true);
        BuildCrew(Root, [.. marshals]);
        BuildOutline();

        void Split(string name, MeshBuilder whole, Material material, bool mirrored)
        {
            foreach (var piece in whole.Split(triangle => triangle / 256)) Add(name, piece, material, mirrored: mirrored);
        }
    }

    /// <summary>Draws the track like a map, for whoever looks at it from high above.</summary>
    private void BuildOutline()
    {
        var outline = new MeshBuilder();
        foreach (var (half, colour) in new[] { (11f, new SKColor(14, 18, 28, 215)), (6.5f, new SKColor(246, 242, 230)) })
        {
            outline.Color = colour;
            var first = outline.Count;
            for (var i = 0; i <= Track.Count; i++)
                foreach (var side in new[] { -half, half })
                {
                    var point = outline.Point(Track.At(i, side, half > 8 ? 0.3f : 0.5f), new(side, 0), Vector3.UnitY);
                    outline.Vertices[point] = outline.Vertices[point] with { Occlusion = half, Surface = 1000 };
                }
            for (var i = 0; i < Track.Count; i++)
            {
                var a = first + i * 2;
                outline.Quad(a, a + 2, a + 3, a + 1);
            }
        }
        // The start line, as on every map of the circuit.
        outline.Color = Theme.Amber;
        outline.Mark(Track.At(0, 0, 0.6f), new Vector3(Track.Right[0].X, 0, Track.Right[0].Y) * 17, Track.Ahead(0) * 4.5f);
        var paint = new Material("Mark") { Blending = Blending.Alpha, LiesOnTop = true, Order = 8 };
        paint.Keyword("DRAWN", true);
        var line = Add("Outline", outline, paint);
        line.Node.Add<TrackOutline>().Line = line;
    }

    private void Board(MeshBuilder builder, int from, int to, int sign, Func<int, float> wall, int row)
    {
        const float top = 1.02f, bottom = 0.06f;
        var (v0, v1) = (row / (float)TrackSigns.Boards, (row + 1) / (float)TrackSigns.Boards);
        // Reads from left to right for those on the road.
        for (var k = from; k < to; k++)
        {
            var (u0, u1) = ((k - from) / (float)(to - from), (k + 1 - from) / (float)(to - from));
            var (a, b) = (Track.At(k, sign * (wall(k) - 0.03f), top), Track.At(k + 1, sign * (wall(k + 1) - 0.03f), top));
            var down = new Vector3(0, top - bottom, 0);
            if (sign < 0) builder.Face(a, b, b - down, a - down, new(u0, v0), new(u1, v1));
            else builder.Face(b, a, a - down, b - down, new(1 - u1, v0), new(1 - u0, v1));
        }
    }
}
