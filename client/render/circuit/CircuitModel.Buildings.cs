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
                _taken.Add((new(middle.X, middle.Z), 17));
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
        // Once more for whoever comes from behind or flies over it.
        sign1.Face(new(half, 10.6f, 12.9f), new(-half, 10.6f, 12.9f), new(-half, 7.8f, 12.9f), new(half, 7.8f, 12.9f), default, new(0.5f, 1));
        sign1.Face(new(-half, 12.7f, 8.6f), new(half, 12.7f, 8.6f), new(half, 12.7f, 4.6f), new(-half, 12.7f, 4.6f), default, new(0.5f, 1));
        // And at both ends, which cars come towards.
        const float end = StandWidth / 2 + 0.23f;
        sign1.Face(new(end, 2.1f, 1), new(end, 2.1f, 12.2f), new(end, 1, 12.2f), new(end, 1, 1), default, new(0.5f, 1));
        sign1.Face(new(-end, 2.1f, 12.2f), new(-end, 2.1f, 1), new(-end, 1, 1), new(-end, 1, 12.2f), default, new(0.5f, 1));

        var name = TrackSigns.Sponsor(_scenery.Seed);
        var colour = SKColor.Parse(_scenery.Kerbs);
        Many("Stands", structure, body.Build("stand"), Plain(3), true, true);
        Many("Crowd", structure, crowd.Build("crowd"), Pictured(TrackSigns.PaintCrowd(), 3, "STIRS"), false, true);
        Many("StandSigns", structure, sign1.Build("stand sign"), Pictured(Texture.Paint(2048, 84, canvas =>
        {
            canvas.Clear(colour);
            TrackSigns.Write(canvas, name, SKColors.White, new(160, 14, 900, 70));
            TrackSigns.Write(canvas, name, SKColors.White, new(1148, 14, 1888, 70));
        }), 3), false, true);

        // Long boxes only fit where the wall hardly bends.
        bool Bends(int i, int sign) => MathF.Abs(Track.Curve[i]) < 0.011f && MathF.Abs(Track.Curve[Track.Wrap(i + 4)]) < 0.012f && MathF.Abs(Track.Curve[Track.Wrap(i - 4)]) < 0.012f
            && MathF.Abs(Track.Wall[sign < 0 ? 0 : 1][Track.Wrap(i + 4)] - Track.Wall[sign < 0 ? 0 : 1][Track.Wrap(i - 4)]) < 7;
    }

    /// <summary>A wall that rises with the rows, with a light edge on it.</summary>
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

    /// <summary>People stand upright on steps, each row a strip of the crowd's picture: lying on the slope they would be stripes.</summary>
    private static void BuildRows(MeshBuilder crowd, float half)
    {
        const int rows = 8;
        const float top = 9, back = 12, rise = 0.8625f, depth = 1.4375f, people = 1.02f;
        // The light of the whole slope, whichever way the strips face.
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

    private InstancedRenderer Many(string name, List<Instance> places, Mesh mesh, Material material, bool shadows, bool mirrored)
    {
        var many = new Node(name, _parent).Add<InstancedRenderer>();
        (many.Instances, many.Levels, many.CastsShadows, many.Mirrored, many.GivesWay) = ([.. places], [new(mesh, material, 2)], shadows, mirrored, true);
        return many;
    }

    /// <summary>The bridge over the start line wears the circuit's name.</summary>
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
        // In pieces, so that whatever stands before the followed car can give way.
        var top = new Instance(Matrix4x4.CreateTranslation(0, 7.6f, 0) * place);
        Many("GantryFeet", [.. new[] { -10.1f, 10.1f }.Select(x => new Instance(Matrix4x4.CreateTranslation(x, 0, 0) * place))], foot.Build("gantry foot"), Plain(3), true, true);
        Many("Gantry", [top], beam.Build("gantry"), Plain(3), true, true);
        Many("GantrySign", [top], sign.Build("gantry sign"), Pictured(TrackSigns.PaintSign(_name.ToUpperInvariant(), SKColor.Parse(_scenery.Kerbs), SKColors.White, 1024, 90), 3), false, true);
        _taken.Add((new(at.X, at.Z), 8));
    }

    // ---- Pits ----

    private void BuildPits()
    {
        var pits = Venue.Pits;
        var sign = (int)pits.Sign;
        var paint = new Material("Mark") { Blending = Blending.Alpha, LiesOnTop = true, Order = 1 };
        var marks = new MeshBuilder { Color = White };
        for (var i = 0; i < Track.Count; i++)
        {
            var along = Track.Along(i);
            if (along < pits.LaneStart || along > pits.LaneEnd) continue;
            Line(marks, i, sign * 11.3f, 0.09f, White);
            Line(marks, i, sign * 18.2f, 0.09f, White);
        }
        foreach (var (from, to) in Runs(i => Track.Along(i) >= pits.LaneStart && Track.Along(i) <= pits.LaneEnd))
        {
            var wall = new MeshBuilder { Color = new SKColor(226, 228, 232) };
            Extrude(wall, from, to, _ => sign > 0
                ? [new(10, -0.2f), new(10, 1.05f), new(10.4f, 1.05f), new(10.4f, -0.2f)]
                : [new(-10.4f, -0.2f), new(-10.4f, 1.05f), new(-10, 1.05f), new(-10, -0.2f)], k => k == 1 ? 1 : 0.8f);
            Add("PitWall", wall, Plain(2), true, true);
            // The lane is a road of its own, as flat and as dark.
            var lane = new MeshBuilder { Color = new SKColor(86, 87, 92, 40) };
            for (var i = from; i < to; i++) Slab(lane, i * Track.Spacing, (i + 1) * Track.Spacing, sign * 7.6f, -0.004f, sign * 25.7f, -0.004f);
            Add("PitLane", lane, new Material("Road") { Order = 11 });
        }

        var walls = new MeshBuilder();
        var glass = new MeshBuilder { Color = new SKColor(30, 44, 78), Kind = SurfaceKind.Glass, Gloss = 0.9f };
        var (crew, stands) = (new List<Instance>(), new List<Instance>());
        for (var i = 0; i < PitLane.Garages; i++)
        {
            var middle = pits.FirstGarage + i * PitLane.GarageSpacing;
            var (name, colour) = i < _teams.Length ? _teams[i] : ("RACE CONTROL", new SKColor(60, 66, 82));
            var forward = Track.Shape.Forward(middle);
            var (f, o) = (new Vector3(forward.X, 0, forward.Y), new Vector3(forward.Y, 0, -forward.X) * sign);
            var at = Track.Along(middle, sign * PitLane.DoorOffset);
            // x leads into the garage, z along the lane.
            var place = new Matrix4x4(o.X, o.Y, o.Z, 0, 0, 1, 0, 0, f.X, f.Y, f.Z, 0, at.X, at.Y, at.Z, 1);
            _taken.Add((new(at.X, at.Z), 18));
            var part = new MeshBuilder();
            Garage(part, colour);
            part.Smooth(30);
            walls.Add(part, place);
            part = new MeshBuilder { Color = glass.Color, Kind = SurfaceKind.Glass, Gloss = 0.9f };
            part.Box(new(1.4f, 6.6f, 0), new(0.2f, 3, 26));
            glass.Add(part, place);

            var ink = colour.Red * 3 + colour.Green * 6 + colour.Blue > 1300 ? new SKColor(24, 26, 34) : SKColors.White;
            var letters = new MeshBuilder { Occlusion = 0.95f };
            Sign(letters, -0.16f, 4.75f, 3.62f, 9.2f, sign);
            letters.Occlusion = 0.7f;
            Sign(letters, 8.8f, 2.9f, 1.9f, 4.4f, sign);
            var moved = new MeshBuilder();
            moved.Add(letters, place);
            Add("GarageSign", moved, Pictured(TrackSigns.PaintSign(name.ToUpperInvariant(), colour, ink, 1024, 64), 4), mirrored: true);

            marks.Color = White;
            var box = Track.Along(middle, sign * PitLane.BoxOffset, 0.013f);
            foreach (var edge in new[] { -1.7f, 1.7f }) marks.Mark(box + o * edge, f * 4, o * 0.07f, 0.2f);
            foreach (var edge in new[] { -4f, 4 }) marks.Mark(box + f * edge, o * 1.77f, f * 0.07f, 0.2f);
            marks.Color = colour;
            marks.Mark(box + f * 2.6f, o * 1.1f, f * 0.22f, 0.2f);

            for (var k = 0; k < 5; k++)
            {
                var stand = new Vector3(1.2f + _random.NextSingle() * 5, 0, -7.5f + k * 3.6f + _random.NextSingle());
                var turn = Matrix4x4.CreateRotationY(_random.NextSingle() * MathF.Tau);
                crew.Add(new Instance(turn * Matrix4x4.CreateTranslation(Vector3.Transform(stand, place)), Tint(colour)));
            }
            stands.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.Look(o)) * Matrix4x4.CreateTranslation(Vector3.Transform(new(-14.1f, 0, 0), place)), Tint(colour)));
            for (var k = 0; k < 3; k++)
                crew.Add(new Instance(Matrix4x4.CreateFromQuaternion(Angles.Look(-o)) * Matrix4x4.CreateTranslation(Vector3.Transform(new(-13.2f, 0.1f, -1.4f + k * 1.4f), place)), Tint(colour)));
        }
        var concrete = Plain(4);
        var perGarage = walls.Triangles / PitLane.Garages;
        foreach (var three in walls.Split(triangle => triangle / (perGarage * 3))) Add("Garages", three, concrete, true, true);
        Add("PitGlass", glass, Plain(4), false, true);
        Add("PitMarks", marks, paint);
        // Command stands at the pit wall, each by itself, so that it gives way to whoever watches a stop.
        var desk = new MeshBuilder { Color = new SKColor(48, 54, 70) };
        desk.Box(new(0, 1.3f, -0.1f), new(5, 0.2f, 1.1f));
        foreach (var x in new[] { -2.4f, 2.4f }) desk.Box(new(x, 1.5f, 0.2f), new(0.12f, 3, 0.12f));
        desk.Smooth(30);
        var roof = new MeshBuilder { Color = SKColors.White };
        roof.Box(new(0, 3.1f, 0), new(5.4f, 0.25f, 2));
        roof.Smooth(30);
        Many("CommandStands", [.. stands.Select(one => one with { Tint = Vector4.One })], desk.Build("command stand"), Plain(4), true, true);
        Many("CommandRoofs", stands, roof.Build("command roof"), Plain(4), true, true);
        var people = Many("Crew", crew, Person(false), Plain(5), false, false);
        people.Levels = [new(Person(false), Plain(5), 12), new(Person(true), Plain(5), 3)];
        // Helmets, gloves and boots are the same for all.
        Many("CrewHelmets", [.. crew.Select(one => one with { Tint = Vector4.One })], Kit(), Plain(5), false, false).Levels = [new(Kit(), Plain(5), 20), new(Helmet(), Plain(5), 5)];
    }

    /// <summary>TrackSigns on a wall that looks back to the lane.</summary>
    internal static void Sign(MeshBuilder builder, float x, float top, float bottom, float half, int sign)
    {
        // On the right of the track the lane runs from right to left for whoever looks into the garages.
        var (left, right) = sign > 0 ? (half, -half) : (-half, half);
        var (a, b) = (new Vector3(x, top, left), new Vector3(x, top, right));
        var (c, d) = (new Vector3(x, bottom, right), new Vector3(x, bottom, left));
        if (sign > 0) builder.Face(a, b, c, d);
        // The builder turns faces round that are placed in a mirror.
        else builder.Face(b, a, d, c, new(1, 0), new(0, 1));
    }

    internal static void Garage(MeshBuilder part, SKColor colour)
    {
        var light = new SKColor(222, 225, 230);
        part.Color = light;
        // Between the doors, back and ceiling.
        part.Box(new(4.5f, 2.3f, 11.1f), new(9, 4.8f, 3.8f));
        part.Box(new(4.5f, 2.3f, -11.1f), new(9, 4.8f, 3.8f));
        foreach (var z in new[] { -11.1f, 11.1f })
        {
            part.Color = new SKColor(78, 84, 104);
            part.Box(new(0, 3, z), new(0.06f, 3.4f, 3.8f));
            part.Color = colour;
            part.Box(new(0, 1.24f, z), new(0.1f, 0.14f, 3.8f));
        }
        part.Occlusion = 0.62f;
        part.Color = colour;
        part.Box(new(9.1f, 2.3f, 0), new(0.4f, 4.8f, 18.4f));
        part.Occlusion = 0.35f;
        part.Color = new SKColor(60, 64, 74);
        part.Box(new(4.5f, 4.2f, 0), new(9, 0.9f, 18.4f));
        part.Occlusion = 0.6f;
        part.Color = new SKColor(120, 124, 134);
        part.Box(new(4.4f, -0.02f, 0), new(9.2f, 0.06f, 18.4f));
        part.Color = new SKColor(40, 42, 50);
        part.Box(new(8, 0.6f, -6), new(1.2f, 1.2f, 3));
        part.Box(new(8, 0.9f, 5.5f), new(1.4f, 1.8f, 2));
        part.Occlusion = 1;
        part.Kind = SurfaceKind.Lamp;
        part.Color = new SKColor(255, 250, 236);
        foreach (var z in new[] { -6f, 0, 6 }) part.Box(new(4.5f, 3.72f, z), new(5, 0.08f, 0.4f));
        part.Kind = SurfaceKind.Plain;
        part.Color = colour;
        part.Box(new(-0.02f, 4.2f, 0), new(0.2f, 1.2f, 18.6f));
        // Terrace, floor of glass, roof.
        part.Color = new SKColor(232, 234, 238);
        part.Box(new(3.2f, 4.95f, 0), new(12.4f, 0.35f, 26));
        part.Color = new SKColor(96, 104, 122);
        part.Box(new(5.6f, 6.6f, 0), new(7.4f, 3, 26));
        part.Box(new(-2.9f, 5.9f, 0), new(0.06f, 0.06f, 26));
        foreach (var z in new[] { -12.9f, -4.3f, 4.3f }) part.Box(new(-2.9f, 5.5f, z), new(0.07f, 0.9f, 0.07f));
        part.Color = White;
        foreach (var z in new[] { -13f, 0 }) part.Box(new(0.9f, 6.6f, z), new(0.4f, 3, 0.4f));
        part.Color = new SKColor(214, 217, 222);
        part.Box(new(3.4f, 8.3f, 0), new(13.6f, 0.5f, 26));
        // The boom that carries hoses to the box, behind the car for whoever watches a stop, and below the team's name.
        part.Color = colour;
        part.Box(new(-1.4f, 2.9f, 0), new(3, 0.16f, 0.3f));
        part.Box(new(-2.8f, 2.9f, 0), new(0.3f, 0.16f, 6.4f));
        part.Color = new SKColor(26, 28, 34);
        foreach (var z in new[] { -3f, 3 }) part.Box(new(-2.8f, 2.15f, z), new(0.07f, 1.5f, 0.07f));
    }

    /// <summary>People whose places change, in their team's colours.</summary>
    public static (InstancedRenderer People, InstancedRenderer Kits) BuildCrew(Node parent, (Vector3 At, SKColor Colour)[] crew, bool kneels = false)
    {
        var people = new Node("People", parent).Add<InstancedRenderer>();
        people.Instances = [.. crew.Select(one => new Instance(Matrix4x4.CreateTranslation(one.At), Tint(one.Colour)))];
        people.Levels = kneels ? [new(Kneeling(), Plain(5), 3)] : [new(Person(false), Plain(5), 12), new(Person(true), Plain(5), 3)];
        people.CastsShadows = true;
        var kits = new Node("Kits", parent).Add<InstancedRenderer>();
        kits.Instances = [.. crew.Select(one => new Instance(Matrix4x4.CreateTranslation(one.At)))];
        kits.Levels = kneels ? [new(KneelingKit(), Plain(5), 5)] : [new(Kit(), Plain(5), 20), new(Helmet(), Plain(5), 5)];
        return (people, kits);
    }

    private static Vector4 Tint(SKColor colour) => new(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2), MathF.Pow(colour.Blue / 255f, 2), 1);

    /// <summary>Somebody in overalls; the tint colours them.</summary>
    private static Mesh Person(bool far)
    {
        var b = new MeshBuilder { Color = SKColors.White, Occlusion = 0.85f };
        if (far)
        {
            b.Box(new(0, 0.75f, 0), new(0.42f, 1.5f, 0.28f));
        }
        else
        {
            foreach (var x in new[] { -0.12f, 0.12f }) b.Lathe(new(x, 0, 0), [new(0.07f, 0.05f), new(0.085f, 0.45f), new(0.1f, 0.88f)], 6);
            var (body, arm) = (new MeshBuilder { Occlusion = 0.85f }, new MeshBuilder { Occlusion = 0.85f });
            body.Lathe(default, [new(0.17f, 0), new(0.16f, 0.18f), new(0.2f, 0.48f), new(0.15f, 0.57f), new(0.07f, 0.63f)], 8);
            b.Add(body, Matrix4x4.CreateScale(1.12f, 1, 0.84f) * Matrix4x4.CreateTranslation(0, 0.85f, 0));

            // Arms grow out of the shoulders and hang a little off the body.
            arm.Lathe(default, [new(0.045f, 0), new(0.06f, 0.28f), new(0.078f, 0.5f), new(0.05f, 0.58f), new(0, 0.6f)], 6);
            foreach (var side in new[] { -1, 1 }) b.Add(arm, Matrix4x4.CreateRotationZ(0.17f * side) * Matrix4x4.CreateTranslation(0.3f * side, 0.82f, 0.05f));
        }
        b.Smooth(70);
        return b.Build("person");
    }

    /// <summary>On one knee, leaning forward, both arms at the wheel.</summary>
    private static Mesh Kneeling()
    {
        var b = new MeshBuilder { Color = SKColors.White, Occlusion = 0.85f };
        b.Box(new(0.13f, 0.09f, -0.2f), new(0.17f, 0.17f, 0.5f));
        b.Box(new(0.13f, 0.28f, 0.02f), new(0.18f, 0.4f, 0.2f));
        b.Box(new(-0.13f, 0.24f, 0.34f), new(0.16f, 0.48f, 0.17f));
        b.Box(new(-0.13f, 0.46f, 0.14f), new(0.18f, 0.18f, 0.5f));
        b.Lathe(new(0, 0.42f, 0.02f), [new(0.19f, 0), new(0.18f, 0.2f), new(0.23f, 0.5f), new(0.09f, 0.62f)], 8);
        foreach (var x in new[] { -0.24f, 0.24f }) b.Box(new(x, 0.78f, 0.32f), new(0.12f, 0.13f, 0.56f));
        b.Smooth(60);
        return b.Build("kneeling person");
    }

    private static Mesh KneelingKit()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        b.Lathe(new(0, 1.02f, 0.08f), [new(0, 0), new(0.1f, 0.03f), new(0.14f, 0.13f), new(0.1f, 0.25f), new(0, 0.29f)], 8);
        b.Color = new SKColor(24, 26, 32);
        b.Box(new(0, 1.15f, 0.18f), new(0.19f, 0.07f, 0.1f));
        b.Box(new(0.13f, 0.08f, -0.5f), new(0.12f, 0.14f, 0.14f));
        b.Box(new(-0.13f, 0.05f, 0.4f), new(0.12f, 0.1f, 0.28f));
        foreach (var x in new[] { -0.24f, 0.24f }) b.Box(new(x, 0.78f, 0.64f), new(0.12f, 0.13f, 0.13f));
        b.Smooth(45);
        return b.Build("kneeling kit");
    }

    /// <summary>What is left of the kit from far away.</summary>
    private static Mesh Helmet()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        b.Box(new(0, 1.62f, 0), new(0.24f, 0.28f, 0.24f));
        return b.Build("helmet");
    }

    private static Mesh Kit()
    {
        var b = new MeshBuilder { Color = new SKColor(240, 242, 246) };
        b.Lathe(new(0, 1.48f, 0), [new(0, 0), new(0.1f, 0.03f), new(0.14f, 0.13f), new(0.1f, 0.25f), new(0, 0.29f)], 8);
        b.Color = new SKColor(24, 26, 32);
        b.Box(new(0, 1.62f, 0.1f), new(0.19f, 0.07f, 0.1f));
        b.Box(new(0, 1.1f, 0), new(0.36f, 0.07f, 0.25f));
        foreach (var x in new[] { -0.12f, 0.12f }) b.Box(new(x, 0.05f, 0.04f), new(0.12f, 0.1f, 0.28f));
        foreach (var x in new[] { -0.3f, 0.3f }) b.Box(new(x, 0.79f, 0.06f), new(0.09f, 0.13f, 0.1f));
        b.Smooth(45);
        return b.Build("kit");
    }

    // ---- Houses ----

    private bool HasStreets => _scenery.Kind is Scenery.Setting.City or Scenery.Setting.Harbour;

    /// <summary>Streets cross each other between blocks of this size; they run along with the main straight.</summary>
    private static readonly Vector2 CityBlock = new(66, 47);
    private const float StreetHalf = 4.5f;

    /// <summary>On the town's own axes, in blocks.</summary>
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

    /// <summary>How far inside a street; below 0 beside it.</summary>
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
                // A tower has its block for itself, the others share one, wall to wall.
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
            _taken.Add((at, town ? 11 : size));
            var colour = plaster[_random.Next(plaster.Length)];
            var tint = new Vector4(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2), MathF.Pow(colour.Blue / 255f, 2), 1);
            var height = 0.7f + _random.NextSingle() * 0.8f;
            var place = new Instance(Matrix4x4.CreateScale(1, height, 1) * Matrix4x4.CreateRotationY(turn) * Matrix4x4.CreateTranslation(at.X, HeightAt(at) - 0.4f, at.Y), tint);
            (tall > 0.8f ? towers : tall > 0.35f ? blocks : houses).Add(place);
        }
        var windows = Pictured(TrackSigns.PaintWindows(_scenery.Seed), 6, "LIT_WINDOWS");
        if (IsFloodlit) windows.Set("_Color", new Vector4(.26f, .28f, .38f, 1));
        if (houses.Count > 0) Many("Houses", houses, House(11, 6, 8, 1, true), windows, false, true);
        if (blocks.Count > 0) Many("Blocks", blocks, House(26, 17, 18, 2, false), windows, true, true);
        if (towers.Count > 0) Many("Towers", towers, House(21, 58, 21, 6, false), windows, true, true);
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
        // The picture's frame colour, between the windows.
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
