using System.Numerics;
using SkiaSharp;

// The objects along the road: walls with advertising boards, the fence, lamps and marshals.
public sealed partial class CircuitModel
{
    private const float WallHeight = 1.05f, WallThickness = 0.35f, FenceHeight = 2.6f;

    /// <summary>Whether the road is a street between walls, without grass or gravel.</summary>
    private bool IsWalledIn => _scenery.RunOff == Scenery.RunOffKind.Walls;

    private static int SignOf(int side) => side == 0 ? -1 : 1;

    private float WallAt(int side, int i) => Track.Wall[side][Track.Wrap(i)];

    private void BuildWalls()
    {
        var concrete = Plain(2);
        var boards = Pictured(TrackSigns.PaintBoards(), 2);
        var (fence, posts) = (Pictured(TrackSigns.PaintFence(), 8), Plain(8));
        fence.TwoSided = true;
        foreach (var material in new[] { fence, posts })
        {
            foreach (var keyword in new[] { "BLENDED", "FADES_NEAR" }) material.Keyword(keyword, true);
            material.Blending = Blending.Alpha;
        }
        for (var side = 0; side < 2; side++)
        {
            BuildWall(side, concrete);
            BuildFence(side, boards, fence, posts);
        }
        BuildMarshals(concrete);
        BuildOutline();
    }

    private void BuildWall(int side, Material concrete)
    {
        var sign = SignOf(side);
        foreach (var (from, to) in Runs(i => WallAt(side, i) is < 26 or > 27.1f || Track.PitLaneAt(i) == null || Venue.Pits.Sign != sign))
        {
            var run = from / 12 % 5;
            var builder = new MeshBuilder { Color = run < 2 ? new SKColor(214, 216, 220) : run == 2 ? new SKColor(38, 48, 74) : new SKColor(190, 194, 202) };
            Extrude(builder, from, to, i =>
            {
                var inner = sign * WallAt(side, i);
                var outer = inner + sign * WallThickness;
                var (left, right) = sign > 0 ? (inner, outer) : (outer, inner);
                return [new(left, -0.2f), new(left, WallHeight), new(right, WallHeight), new(right, -0.2f)];
            }, k => k == 1 ? 1 : 0.8f);

            // Adds stacks of tyres where cars could hit the wall at high speed.
            foreach (var (start, end) in Runs(i => i >= from && i < to && Track.RunOff[side][i] > 0.62f && !IsWalledIn))
                Extrude(builder, start, end, i =>
                {
                    builder.Color = i / 3 % 2 == 0 ? new SKColor(34, 34, 38) : i / 3 % 4 == 1 ? new SKColor(200, 32, 46) : White;
                    var inner = sign * (WallAt(side, i) - 1.1f);
                    var outer = sign * (WallAt(side, i) - 0.1f);
                    return sign > 0 ? [new(inner, -0.2f), new(inner, 0.95f), new(outer, 0.95f)] : [new(outer, 0.95f), new(inner, 0.95f), new(inner, -0.2f)];
                }, k => k == (sign > 0 ? 0 : 1) ? 0.6f : 0.9f);
            Add("Wall", builder, concrete, shadows: true, mirrored: true);
        }
    }

    private void BuildFence(int side, Material boards, Material fence, Material steel)
    {
        var sign = SignOf(side);
        var signs = new MeshBuilder();
        var wire = new MeshBuilder();
        var posts = new List<Instance>();
        for (var i = 0; i + 3 <= Track.Count; i += 3)
        {
            if (Venue.Pits.Sign == sign && Track.PitLaneAt(i) != null)
            {
                // In front of the garages the boards are on the pit wall, which the cars pass.
                if (i / 9 % 3 == 1 && Track.Along(i) > Venue.Pits.LaneStart && Track.Along(i + 3) < Venue.Pits.LaneEnd)
                    Board(signs, i, i + 3, side, (i / 27 * 5 + _scenery.Seed) % TrackSigns.Boards, 10);
                continue;
            }
            // Boards alternate with stretches of bare concrete.
            if (i / 12 % 5 is 0 or 1 or 3) Board(signs, i, i + 3, side, (i / 12 * 7 + side * 3 + _scenery.Seed) % TrackSigns.Boards);
            if (!(IsWalledIn || Track.RunOff[side][i] > 0.3f || i % 96 < 40)) continue;
            for (var k = i; k < i + 3; k++)
            {
                var (a, b) = (Track.At(k, sign * (WallAt(side, k) + 0.5f), WallHeight + FenceHeight), Track.At(k + 1, sign * (WallAt(side, k + 1) + 0.5f), WallHeight + FenceHeight));
                var down = new Vector3(0, FenceHeight, 0);
                wire.Face(a, b, b - down, a - down, new(k * 2, 0), new(k * 2 + 2, 1.3f));
            }
            posts.Add(new(Matrix4x4.CreateTranslation(Track.At(i, sign * (WallAt(side, i) + 0.55f), WallHeight + 1.3f))));
        }
        if (signs.Count > 0) Split("Boards", signs, boards, true);
        if (wire.Count > 0) Split("Fence", wire, fence, false);
        if (posts.Count == 0) return;
        var post = new MeshBuilder { Color = new SKColor(176, 180, 188) };
        post.Box(default, new(0.1f, 2.7f, 0.1f));
        AddInstanced("Posts", posts, false, false, new MeshLevel(post.Build("post"), steel, 5));

        void Split(string name, MeshBuilder whole, Material material, bool mirrored)
        {
            foreach (var piece in whole.Split(triangle => triangle / 256)) Add(name, piece, material, mirrored: mirrored);
        }
    }

    /// <param name="wall">The board's distance from the middle of the road in metres; null if it is on the circuit's own wall.</param>
    private void Board(MeshBuilder builder, int from, int to, int side, int row, float? wall = null)
    {
        const float top = 1.02f, bottom = 0.06f;
        var sign = SignOf(side);
        var (v0, v1) = (row / (float)TrackSigns.Boards, (row + 1) / (float)TrackSigns.Boards);
        // The text on a board reads from left to right when seen from the road.
        for (var k = from; k < to; k++)
        {
            var (u0, u1) = ((k - from) / (float)(to - from), (k + 1 - from) / (float)(to - from));
            var (a, b) = (Track.At(k, sign * ((wall ?? WallAt(side, k)) - 0.03f), top), Track.At(k + 1, sign * ((wall ?? WallAt(side, k + 1)) - 0.03f), top));
            var down = new Vector3(0, top - bottom, 0);
            if (sign < 0) builder.Face(a, b, b - down, a - down, new(u0, v0), new(u1, v1));
            else builder.Face(b, a, a - down, b - down, new(1 - u1, v0), new(1 - u0, v1));
        }
    }

    /// <summary>Places the lamp masts, and marshals in front of their huts.</summary>
    private void BuildMarshals(Material material)
    {
        var (masts, huts, marshals) = (new List<Instance>(), new List<Instance>(), new List<(Vector3, SKColor)>());
        for (var i = TrackProfile.FirstMast; i < Track.Count; i += TrackProfile.MastSpacing)
        {
            var number = i / TrackProfile.MastSpacing;
            var side = number % 2;
            if (Track.PitLaneAt(i) != null && (Venue.Pits.Sign > 0 ? 1 : 0) == side) side = 1 - side;
            var sign = SignOf(side);
            var off = WallAt(side, i) + 5;
            var foot = Track.At(i, sign * off);
            if (Track.Distance(new(foot.X, foot.Z), out _) < off - 1.5f) continue;
            masts.Add(new(Matrix4x4.CreateTranslation(foot)));
            _lamps.Add(foot + new Vector3(0, 24.2f, 0));
            if (number % 2 != 0) continue;
            var beside = WallAt(side, i + 6) + 2.2f;
            var away = new Vector3(Track.Right[Track.Wrap(i + 6)].X, 0, Track.Right[Track.Wrap(i + 6)].Y) * sign;
            huts.Add(new(Matrix4x4.CreateFromQuaternion(Angles.Look(away)) * Matrix4x4.CreateTranslation(Track.At(i + 6, sign * beside))));
            for (var k = 0; k < 3; k++) marshals.Add((Track.At(i + 7 + k, sign * (beside - 0.9f + k % 2 * 0.6f)), new SKColor(244, 120, 30)));
        }
        if (masts.Count > 0) AddInstanced("Masts", masts, Mast(), material, false, true);
        if (huts.Count > 0) AddInstanced("Huts", huts, Hut(), material, true, true);
        BuildCrew(Root, [.. marshals]);
    }

    private static Mesh Mast()
    {
        var mast = new MeshBuilder { Color = new SKColor(150, 156, 166) };
        mast.Box(new(0, 12, 0), new(0.35f, 24, 0.35f));
        (mast.Color, mast.Kind) = (new SKColor(235, 236, 240), SurfaceKind.Lamp);
        mast.Box(new(0, 24.2f, 0), new(2.4f, 0.9f, 2.4f));
        return mast.Build("mast");
    }

    private static Mesh Hut()
    {
        var hut = new MeshBuilder { Color = new SKColor(236, 122, 34) };
        hut.Box(new(0, 1.3f, 0), new(2.2f, 2.8f, 2.2f));
        hut.Color = new SKColor(52, 58, 72);
        hut.Box(new(0, 2.9f, 0), new(2.8f, 0.2f, 2.8f));
        hut.Box(new(0, 1.7f, 0), new(2.26f, 0.8f, 1.6f));
        return hut.Build("hut");
    }
}
