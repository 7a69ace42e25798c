using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    private const float StandWidth = 33, StandDepth = 13;

    private void BuildStands()
    {
        var structure = new List<Instance>();
        var straight = new List<int>();
        for (var side = 0; side < 2; side++)
        {
            var sign = side == 0 ? -1 : 1;
            for (var i = 0; i < Track.Count;)
            {
                var along = Track.Along(i);
                var main = along is > -330 and < 190 && Venue.Pits.Sign != sign;
                var corner = Track.RunOff[side][i] > 0.5f || Track.RunOff[side][Track.Wrap(i + 12)] > 0.5f;
                var wanted = main ? 0.25f + _scenery.Stands : corner ? _scenery.Stands * 0.75f : _scenery.Stands * 0.08f;
                var off = Track.Wall[side][i] + 4.5f;
                var (middle, back) = (Track.At(i, sign * (off + 6)), Track.At(i, sign * (off + StandDepth)));
                var fits = (Venue.Pits.Sign != sign || Track.PitLaneAt(i) == null)
                    && Track.Distance(new(back.X, back.Z), out _) > off + StandDepth - 3 && Bends(i, sign) && IsFree(new(middle.X, middle.Z), 15);
                if (!fits || _random.NextSingle() > wanted)
                {
                    i += 5;
                    continue;
                }
                var foot = Track.At(i, sign * off);
                var away = new Vector3(Track.Right[i].X, 0, Track.Right[i].Y) * sign;
                structure.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.Look(away)) * Matrix4x4.CreateTranslation(foot)));
                _occupied.Add((new(middle.X, middle.Z), 17));
                i += main ? 9 : 10;
            }
        }
        if (structure.Count == 0) return;

        var body = new MeshBuilder { Color = new SKColor(206, 210, 218) };
        body.Box(new(0, 1, 0.2f), new(StandWidth, 2.3f, 0.4f));
        foreach (var x in new[] { -StandWidth / 2, StandWidth / 2 }) BuildSide(body, x);
        body.Color = new SKColor(168, 178, 194);
        body.Box(new(0, 6, 12.6f), new(StandWidth, 12, 0.5f));
        body.Color = White;
        foreach (var x in new[] { -15.6f, 0, 15.6f }) body.Box(new(x, 7.2f, 2), new(0.35f, 10.4f, 0.35f));
        body.Color = new SKColor(60, 66, 82);
        body.Box(new(0, 12.5f, 6), new(StandWidth + 1, 0.3f, 15));
        body.DarkenCorners(6, rays: 24);

        var crowd = new MeshBuilder();
        const float half = StandWidth / 2 - 0.3f;
        BuildRows(crowd, half);
        var sign1 = new MeshBuilder();
        sign1.Face(new(-half - 0.8f, 13.1f, -1.6f), new(half + 0.8f, 13.1f, -1.6f), new(half + 0.8f, 11.7f, -1.6f), new(-half - 0.8f, 11.7f, -1.6f));
        // The name once more on the back and the roof, for cameras behind the stand or above it.
        sign1.Face(new(half, 10.6f, 12.9f), new(-half, 10.6f, 12.9f), new(-half, 7.8f, 12.9f), new(half, 7.8f, 12.9f), default, new(0.5f, 1));
        sign1.Face(new(-half, 12.7f, 8.6f), new(half, 12.7f, 8.6f), new(half, 12.7f, 4.6f), new(-half, 12.7f, 4.6f), default, new(0.5f, 1));
        // The name also stands on both ends of the stand, which drivers see as they approach.
        const float end = StandWidth / 2 + 0.23f;
        sign1.Face(new(end, 2.1f, 1), new(end, 2.1f, 12.2f), new(end, 1, 12.2f), new(end, 1, 1), default, new(0.5f, 1));
        sign1.Face(new(-end, 2.1f, 12.2f), new(-end, 2.1f, 1), new(-end, 1, 1), new(-end, 1, 12.2f), default, new(0.5f, 1));

        var name = TrackSigns.Sponsor(_scenery.Seed);
        var colour = SKColor.Parse(_scenery.Kerbs);
        AddInstanced("Stands", structure, body.Build("stand"), Plain(3), true, true);
        AddInstanced("Crowd", structure, crowd.Build("crowd"), Pictured(TrackSigns.PaintCrowd(), 3, "STIRS"), false, true);
        AddInstanced("StandSigns", structure, sign1.Build("stand sign"), Pictured(Texture.Paint(2048, 84, canvas =>
        {
            canvas.Clear(colour);
            TrackSigns.Write(canvas, name, SKColors.White, new(160, 14, 900, 70));
            TrackSigns.Write(canvas, name, SKColors.White, new(1148, 14, 1888, 70));
        }), 3), false, true);

        // Long boxes only fit where the wall hardly bends.
        bool Bends(int i, int sign) => MathF.Abs(Track.Curve[i]) < 0.011f && MathF.Abs(Track.Curve[Track.Wrap(i + 4)]) < 0.012f && MathF.Abs(Track.Curve[Track.Wrap(i - 4)]) < 0.012f
            && MathF.Abs(Track.Wall[sign < 0 ? 0 : 1][Track.Wrap(i + 4)] - Track.Wall[sign < 0 ? 0 : 1][Track.Wrap(i - 4)]) < 7;
    }

    /// <summary>Adds the side wall of a stand, which rises with the rows and has a light edge.</summary>
    private static void BuildSide(MeshBuilder body, float x)
    {
        const float front = 0.4f, back = 12.4f, low = 2.3f, high = 10.1f, edge = 0.4f;
        var (left, right) = (x - 0.2f, x + 0.2f);
        body.Color = new SKColor(176, 184, 198);
        Wall(0, low, high);
        body.Color = White;
        Wall(1, low + edge, high + edge);
        body.Face(new(right, low + edge, front), new(left, low + edge, front), new(left, high + edge, back), new(right, high + edge, back));

        void Wall(int from, float atFront, float atBack)
        {
            var (foot, footBack) = from == 0 ? (0, 0) : (low, high);
            body.Face(new(right, atFront, front), new(right, atBack, back), new(right, footBack, back), new(right, foot, front));
            body.Face(new(left, atBack, back), new(left, atFront, front), new(left, foot, front), new(left, footBack, back));
            body.Face(new(left, atFront, front), new(right, atFront, front), new(right, foot, front), new(left, foot, front));
        }
    }

    /// <summary>
    /// Adds the crowd on a stand. Each row is an upright strip of the crowd's
    /// texture: if the texture lay on the slope, people would look like stripes.
    /// </summary>
    private static void BuildRows(MeshBuilder crowd, float half)
    {
        const int rows = 8;
        const float top = 9, back = 12, rise = 0.8625f, depth = 1.4375f, people = 1.02f;
        // All strips are lit like the whole slope, whichever way they face.
        var normal = Vector3.Normalize(new(0, 0.86f, -0.5f));
        for (var row = 0; row < rows; row++)
        {
            var (floor, front) = (top - (row + 1) * rise, back - (row + 1) * depth);
            crowd.Occlusion = 0.4f;
            Strip(new(0, floor, front + depth), new(0, floor, front), (row + 0.965f) / rows, (row + 0.985f) / rows);
            Strip(new(0, floor, front), new(0, floor - rise, front), (row + 0.965f) / rows, (row + 0.985f) / rows);
            crowd.Occlusion = 0.86f;
            Strip(new(0, floor + people, front), new(0, floor, front), (row + 0.1f) / rows, (row + 0.84f) / rows);
        }

        void Strip(Vector3 far, Vector3 near, float from, float to)
        {
            var side = new Vector3(half, 0, 0);
            crowd.Quad(crowd.Point(far - side, new(0, from), normal), crowd.Point(far + side, new(1, from), normal), crowd.Point(near + side, new(1, to), normal), crowd.Point(near - side, new(0, to), normal));
        }
    }

    private InstancedRenderer AddInstanced(string name, List<Instance> places, Mesh mesh, Material material, bool shadows, bool mirrored) =>
        AddInstanced(name, places, shadows, mirrored, new MeshLevel(mesh, material, 2));

    private InstancedRenderer AddInstanced(string name, List<Instance> places, bool shadows, bool mirrored, params MeshLevel[] levels)
    {
        var many = new Node(name, _parent).Add<InstancedRenderer>();
        (many.Instances, many.Levels, many.CastsShadows, many.Mirrored, many.HidesWhenObstructing) = ([.. places], levels, shadows, mirrored, true);
        return many;
    }

    /// <summary>Builds the bridge over the start line, with the circuit's name on it.</summary>
    private void BuildGantry()
    {
        var (ahead, at) = (Track.Ahead(0), Track.At(0, 0));
        var place = Matrix4x4.CreateFromQuaternion(Angles.Look(ahead)) * Matrix4x4.CreateTranslation(at + ahead * 6);
        var foot = new MeshBuilder { Color = new SKColor(44, 50, 66) };
        foot.Box(new(0, 4, 0), new(0.6f, 8.4f, 0.9f));
        foot.Smooth(30);
        var beam = new MeshBuilder { Color = new SKColor(44, 50, 66) };
        beam.Box(new(0, 0, 0.25f), new(20.8f, 1.9f, 1));
        beam.Smooth(30);
        var (left, right) = (-10.2f, 10.2f);
        var sign = new MeshBuilder { Occlusion = 1 };
        sign.Face(new(left, 0.9f, -0.3f), new(right, 0.9f, -0.3f), new(right, -0.9f, -0.3f), new(left, -0.9f, -0.3f));
        sign.Face(new(right, 0.9f, 0.8f), new(left, 0.9f, 0.8f), new(left, -0.9f, 0.8f), new(right, -0.9f, 0.8f));
        // Built in pieces, so that only the pieces that hide the followed car from the camera are left out.
        var top = new Instance(Matrix4x4.CreateTranslation(0, 7.6f, 0) * place);
        AddInstanced("GantryFeet", [.. new[] { -10.1f, 10.1f }.Select(x => new Instance(Matrix4x4.CreateTranslation(x, 0, 0) * place))], foot.Build("gantry foot"), Plain(3), true, true);
        AddInstanced("Gantry", [top], beam.Build("gantry"), Plain(3), true, true);
        AddInstanced("GantrySign", [top], sign.Build("gantry sign"), Pictured(TrackSigns.PaintSign(_name.ToUpperInvariant(), SKColor.Parse(_scenery.Kerbs), SKColors.White, 1024, 90), 3), false, true);
        _occupied.Add((new(at.X, at.Z), 8));
    }

    // ---- Houses ----

    private bool HasStreets => _scenery.Kind is Scenery.Setting.City or Scenery.Setting.Harbour;

    /// <summary>The size of a block in metres. The streets between blocks run parallel to the main straight, and across it.</summary>
    private static readonly Vector2 CityBlock = new(66, 47);
    private const float StreetHalf = 4.5f;

    /// <summary>Converts a position to coordinates along the town's streets, counted in blocks.</summary>
    private Vector2 InBlocks(Vector2 at)
    {
        var (along, from) = (Track.Forward[0], at - Centre);
        return new Vector2(Vector2.Dot(from, along), Vector2.Dot(from, new(along.Y, -along.X))) / CityBlock;
    }

    private Vector2 FromBlocks(Vector2 blocks)
    {
        var (along, from) = (Track.Forward[0], blocks * CityBlock);
        return Centre + along * from.X + new Vector2(along.Y, -along.X) * from.Y;
    }

    /// <summary>How many metres inside a street a position is; negative beside the street.</summary>
    private float Street(Vector2 at)
    {
        var blocks = InBlocks(at);
        var off = Vector2.Abs(blocks - new Vector2(MathF.Round(blocks.X), MathF.Round(blocks.Y))) * CityBlock;
        return StreetHalf - Math.Min(off.X, off.Y);
    }

    private void BuildTown()
    {
        var town = HasStreets;
        var count = (int)(_scenery.Buildings * (town ? 420 : 130));
        if (count == 0) return;
        var (houses, blocks, towers) = (new List<Instance>(), new List<Instance>(), new List<Instance>());
        SKColor[] plaster = [.. new[] { "EFE6D6", "E4D2B8", "D8C9C0", "F2EFE8", "C9B49A", "B9C2CC", "D9A88A" }.Select(SKColor.Parse)];
        var centre = (Track.Low + Track.High) / 2;
        var reach = (Track.High - Track.Low).Length() / 2 + 260;
        var built = new HashSet<Vector2>();
        for (var tries = 0; tries < count * 7 && houses.Count + blocks.Count + towers.Count < count; tries++)
        {
            var at = centre + new Vector2(_random.NextSingle() * 2 - 1, _random.NextSingle() * 2 - 1) * reach;
            float tall = 0, turn;
            if (town)
            {
                // A tower has a block to itself; other houses share one, wall to wall.
                var (inside, chance) = (InBlocks(at), _random.NextSingle());
                var corner = new Vector2(MathF.Floor(inside.X), MathF.Floor(inside.Y));
                tall = Waves(at, 330) * 0.5f + chance * 0.62f;
                var plot = tall > 0.8f ? corner + new Vector2(0.5f) : corner + new Vector2(inside.X - corner.X < 0.5f ? 0.288f : 0.712f, inside.Y - corner.Y < 0.5f ? 0.3f : 0.7f);
                if (built.Contains(corner + new Vector2(0.5f)) || tall > 0.8f && built.Contains(corner) || !built.Add(plot)) continue;
                built.Add(corner);
                at = FromBlocks(plot);
                turn = MathF.Atan2(Track.Forward[0].X, Track.Forward[0].Y) + MathF.PI / 2;
            }
            else turn = Track.Distance(at, out var nearest) >= 0 && nearest >= 0 ? MathF.Atan2(Track.Forward[nearest].X, Track.Forward[nearest].Y) : MathF.Floor(_random.NextSingle() * 4) * MathF.PI / 2;
            var size = tall > 0.35f ? 17f : 9;
            if (Clearance(at) is var away && (away < size + 4 || !town && away < 60) || IsWater(at) || !IsFree(at, town ? 2 : size)) continue;
            _occupied.Add((at, town ? 11 : size));
            var colour = plaster[_random.Next(plaster.Length)];
            var tint = new Vector4(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2), MathF.Pow(colour.Blue / 255f, 2), 1);
            var height = 0.7f + _random.NextSingle() * 0.8f;
            var place = new Instance(Matrix4x4.CreateScale(1, height, 1) * Matrix4x4.CreateRotationY(turn) * Matrix4x4.CreateTranslation(at.X, HeightAt(at) - 0.4f, at.Y), tint);
            (tall > 0.8f ? towers : tall > 0.35f ? blocks : houses).Add(place);
        }
        var windows = Pictured(TrackSigns.PaintWindows(_scenery.Seed), 6, "LIT_WINDOWS");
        if (IsFloodlit) windows.Set("_Color", new Vector4(.26f, .28f, .38f, 1));
        if (houses.Count > 0) AddInstanced("Houses", houses, House(11, 6, 8, 1, true), windows, false, true);
        if (blocks.Count > 0) AddInstanced("Blocks", blocks, House(26, 17, 18, 2, false), windows, true, true);
        if (towers.Count > 0) AddInstanced("Towers", towers, House(21, 58, 21, 6, false), windows, true, true);
    }

    private static Mesh House(float width, float height, float depth, int storeys, bool roof)
    {
        var b = new MeshBuilder { Color = SKColors.White };
        var (w, d) = (width / 2, depth / 2);
        var to = new Vector2(MathF.Round(width / 14) * 0.5f + 0.25f, storeys * 0.375f);
        Vector3[] corners = [new(-w, 0, -d), new(w, 0, -d), new(w, 0, d), new(-w, 0, d)];
        var up = new Vector3(0, height, 0);
        for (var i = 0; i < 4; i++)
        {
            var (a, c) = (corners[i], corners[(i + 1) % 4]);
            b.Face(a + up, c + up, c, a, default, to);
        }
        // A point of the texture between the windows, for surfaces without windows.
        var plain = new Vector2(0.01f, 0.01f);
        if (!roof)
        {
            b.Color = new SKColor(150, 152, 160);
            b.Face(corners[3] + up, corners[2] + up, corners[1] + up, corners[0] + up, plain, plain);
        }
        else
        {
            b.Color = new SKColor(176, 92, 66);
            var (r0, r1) = (new Vector3(-w, height + 3, 0), new Vector3(w, height + 3, 0));
            b.Face(r0, r1, corners[1] + up, corners[0] + up, plain, plain);
            b.Face(r1, r0, corners[3] + up, corners[2] + up, plain, plain);
            b.Color = SKColors.White;
            foreach (var (a, c, top) in new[] { (corners[1], corners[2], r1), (corners[3], corners[0], r0) })
            {
                var normal = Vector3.Normalize(Vector3.Cross(c - top, a - top));
                b.Triangle(b.Point(top, plain, -normal), b.Point(c + up, plain, -normal), b.Point(a + up, plain, -normal));
            }
        }
        return b.Build("house");
    }
}
