using System.Numerics;
using SkiaSharp;

public sealed partial class FactoryScene
{
    // ---- Sites ----

    /// <summary>Builds the construction site of the next building: a slab, the first floors in scaffolding, and a crane.</summary>
    private void Site(Node node, Vector3 size)
    {
        var b = new MeshBuilder();
        var (w, h, d) = (size.X, Math.Clamp(size.Y * .75f, 6, 14), size.Z);
        Box(b, new SKColor(150, 146, 142), default, new(w, .6f, d));
        var floors = (int)MathF.Ceiling(h / 4);
        for (var floor = 0; floor < floors; floor++)
        {
            var reach = floor == floors - 1 ? .6f : 1;
            Box(b, new SKColor(168, 162, 156), new(-w * (1 - reach) / 2, floor * 4 + 3.6f, 0), new(w * reach - 2, .4f, d - 2));
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5) Box(b, new SKColor(150, 146, 142), new(x, floor * 4, -d / 2 + 2), new(.6f, 3.6f, .6f));
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5) Box(b, new SKColor(150, 146, 142), new(x, floor * 4, d / 2 - 2), new(.6f, 3.6f, .6f));
            foreach (var x in (ReadOnlySpan<float>)[-w / 4, w / 5]) Pane(b, new(x, floor * 4 + 3, 0), -Vector3.UnitZ, 1.4f, .4f, new(255, 244, 214));
        }

        // The scaffolding: poles, boards and rails on the two sides that face the camera. It has no shadows, because they would flicker.
        b.Smooth(30);
        Show(node, "Site", b, CircuitModel.Plain(2));
        b = new();
        var high = floors * 4 + 1.5f;
        for (var i = 0; i <= 8; i++)
        {
            var share = i / 8f - .5f;
            Beam(b, Steel, new(share * w, 0, -d / 2 - 1), new(share * w, high, -d / 2 - 1), .16f);
            Beam(b, Steel, new(-w / 2 - 1, 0, share * d), new(-w / 2 - 1, high, share * d), .16f);
        }
        for (var y = 2f; y < high; y += 2)
        {
            Box(b, new SKColor(186, 140, 92), new(0, y, -d / 2 - .6f), new(w + 1, .12f, 1));
            Box(b, new SKColor(186, 140, 92), new(-w / 2 - .6f, y, 0), new(1, .12f, d + 1));
            Beam(b, Steel, new(-w / 2 - 1, y + 1, -d / 2 - 1), new(w / 2, y + 1, -d / 2 - 1), .1f);
            Beam(b, Steel, new(-w / 2 - 1, y + 1, -d / 2 - 1), new(-w / 2 - 1, y + 1, d / 2), .1f);
        }
        for (var i = 0; i < 4; i++) Beam(b, Steel, new((i / 4f - .5f) * w, 0, -d / 2 - 1.1f), new((i / 4f - .25f) * w, high, -d / 2 - 1.1f), .1f);
        b.Smooth(30);
        Show(node, "Scaffolding", b, CircuitModel.Plain(2), false);
        Crane(node, new(w / 2 + 2.5f, 0, d / 4), Math.Max(30, size.Y + 14));
    }

    private void Crane(Node site, Vector3 foot, float height)
    {
        var mast = new MeshBuilder();
        var paint = new SKColor(232, 226, 214);
        Box(mast, new SKColor(120, 118, 120), default, new(4, 1, 4));
        Lattice(mast, paint, default, new(0, height, 0), 1.6f);
        mast.Smooth(30);
        var node = new Node("Crane", site);
        node.Transform.LocalPosition = foot;
        Show(node, "Mast", mast, CircuitModel.Plain(2), false);

        var arm = new MeshBuilder();
        Lattice(arm, paint, new(0, .8f, -8), new(0, .8f, 30), 1.3f);
        Box(arm, _team, new(0, -1.6f, 1.5f), new(1.8f, 2, 2));
        Box(arm, new SKColor(110, 108, 112), new(0, -1.8f, -7.4f), new(2, 2.6f, 2.4f));
        Beam(arm, Steel, new(0, 1.4f, 0), new(0, 6.5f, 0), .35f);
        foreach (var z in (ReadOnlySpan<float>)[-7.5f, 15, 27]) Beam(arm, Steel, new(0, 6.5f, 0), new(0, 1.4f, z), .12f);
        Beam(arm, Dark, new(0, .2f, 21), new(0, -11, 21), .12f);
        Box(arm, Steel, new(0, -11.6f, 21), new(.5f, .5f, 7));
        Pane(arm, new(0, 6.4f, -.2f), -Vector3.UnitZ, .6f, .6f, new(255, 70, 60));
        arm.Smooth(30);
        var jib = new Node("Jib", node);
        (jib.Transform.LocalPosition, jib.Transform.LocalEulerAngles) = (new(0, height, 0), new(0, 238, 0));
        Show(jib, "Arm", arm, CircuitModel.Plain(2), false);
        jib.Add<Swings>();
    }

    /// <summary>Swings a crane's arm slowly to and fro.</summary>
    private sealed class Swings : Component
    {
        protected override void OnFrame() => Node.Transform.LocalEulerAngles = new(0, 238 + 24 * (float)Math.Sin(Clock.Time * .12), 0);
    }

    // ---- Land ----

    private void Land()
    {
        var random = new Random(7);
        Grass(random);
        Yard();
        Kerbs();
        LampPosts();
        Vector3[] people = [new(-9, 0, -15), new(-8, 0, -15.6f), new(1, 0, -16), new(14, 0, -14.5f), new(22, 0, -15), new(23, 0, -14), new(29, 0, -17), new(-26, 0, -12), new(-24.6f, 0, -12.4f), new(-48, 0, -16), new(-50, 0, -15)];
        CircuitModel.BuildCrew(Node, [.. people.Select(at => (at, _team))]);
        Traffic();
        Woods(random);
        for (var line = 0; line < 3; line++)
        {
            var height = 15 + line * 27f;
            Hills(Node, line switch { 0 => new(54, 58, 66), 1 => new(62, 56, 82), _ => new(74, 62, 98) }, 90, 430 + line * 330, -12,
                angle => height * (.5f + .28f * MathF.Sin(angle * 4 + line * 1.3f) + .16f * MathF.Sin(angle * 11 + line * 2) + .06f * MathF.Sin(angle * 27 + line)));
        }
    }

    private void Grass(Random random)
    {
        var grass = new MeshBuilder();
        const int cells = 40;
        for (var z = 0; z <= cells; z++)
            for (var x = 0; x <= cells; x++)
            {
                // The grid is finer in the middle, and reaches out to the hills.
                var (u, v) = (x * 2f / cells - 1, z * 2f / cells - 1);
                var at = new Vector2(u * (.25f + .75f * u * u), v * (.25f + .75f * v * v)) * 620;
                var shade = .82f + random.NextSingle() * .18f;
                grass.Color = new SKColor((byte)(96 * shade), (byte)(144 * shade), (byte)(112 * shade));
                grass.Point(new(at.X, -.06f - Math.Max(0, at.Length() - 120) * .01f, at.Y), default, Vector3.UnitY);
            }
        for (var z = 0; z < cells; z++)
            for (var x = 0; x < cells; x++)
            {
                var a = z * (cells + 1) + x;
                grass.Quad(a, a + cells + 1, a + cells + 2, a + 1);
            }
        Show(Node, "Grass", grass, CircuitModel.Plain(21), false).Mirrored = false;
    }

    /// <summary>The paved yard, which reflects what stands on it, and the road that leads there.</summary>
    private void Yard()
    {
        var yard = new MeshBuilder();
        Slab(-46, -26, 50, 46);
        Slab(-74, -18, -46, 44);
        Slab(-20, -130, -11, -26);
        Show(Node, "Yard", yard, Slabs(), false).Mirrored = false;

        void Slab(float left, float front, float right, float back) => yard.Face(new(left, 0, back), new(right, 0, back), new(right, 0, front), new(left, 0, front));
    }

    /// <summary>Adds kerbs round the yard and along the road, and parked cars.</summary>
    private void Kerbs()
    {
        var kerbs = new MeshBuilder();
        Box(kerbs, White, new(19.5f, 0, -26), new(61, .25f, .4f));
        Box(kerbs, White, new(-33, 0, -26), new(26, .25f, .4f));
        foreach (var x in (ReadOnlySpan<float>)[-20f, -11]) Box(kerbs, White, new(x, 0, -78), new(.35f, .2f, 104));
        for (var i = 0; i < 9; i++) Box(kerbs, White, new(-45 + i * 2.9f, .01f, -22.6f), new(.14f, .04f, 5));
        SKColor[] paints = [new(178, 60, 56), new(70, 98, 160), new(206, 204, 206), new(52, 56, 70), _team, new(150, 150, 160), new(196, 150, 70)];
        for (var i = 0; i < 8; i++)
        {
            if (i is 3 or 6) continue;
            var at = new Vector3(-43.5f + i * 2.9f, 0, -22.6f);
            Box(kerbs, paints[i % paints.Length], at + new Vector3(0, .3f, 0), new(1.9f, .7f, 4.3f));
            Box(kerbs, new SKColor(36, 40, 58), at + new Vector3(0, 1, .2f), new(1.6f, .5f, 2.2f));
            foreach (var x in (ReadOnlySpan<float>)[-.85f, .85f])
                foreach (var z in (ReadOnlySpan<float>)[-1.4f, 1.4f]) Box(kerbs, new SKColor(20, 20, 26), at + new Vector3(x, 0, z), new(.3f, .65f, .7f));
        }
        kerbs.Smooth(30);
        Show(Node, "Kerbs", kerbs, CircuitModel.Plain(3));
    }

    private void LampPosts()
    {
        Vector3[] posts = [new(-22, 7, -40), new(-22, 7, -64), new(-9, 7, -52), new(-9, 7, -30), new(14, 7, -26), new(34, 7, -26), new(-47, 7, -19)];
        var poles = new MeshBuilder();
        foreach (var post in posts)
        {
            Beam(poles, Dark, post with { Y = 0 }, post, .22f);
            Pane(poles, post + new Vector3(0, -.1f, -.3f), -Vector3.UnitZ, 1.2f, .35f, new(255, 240, 206));
        }
        poles.Smooth(30);
        Show(Node, "Posts", poles, CircuitModel.Plain(3));
        var (glow, pools) = (new Node("Glow", Node).Add<SpotRenderer>(), new Node("Pools", Node).Add<SpotRenderer>());
        (glow.Glows, pools.Glows, pools.Flat) = (true, true, true);
        foreach (var post in posts)
        {
            glow.Add(post, 7, new(1, .86f, .62f, .5f));
            pools.Add(post with { Y = .1f }, 26, new(1, .78f, .5f, .16f));
        }
    }

    /// <summary>Adds trees all round the factory, but none in front of it.</summary>
    private void Woods(Random random)
    {
        var (round, firs) = (new List<Instance>(), new List<Instance>());
        while (round.Count + firs.Count < 560)
        {
            var (angle, far) = (random.NextSingle() * MathF.Tau, 62 + random.NextSingle() * random.NextSingle() * 330);
            var at = new Vector2(MathF.Sin(angle) * far * 1.15f - 6, MathF.Cos(angle) * far + 6);
            if (at.X is > -78 and < 56 && at.Y is > -56 and < 50 || at.X is > -27 and < -4 && at.Y < 0 || at.X * .62f + at.Y * .79f < -46) continue;
            var size = .75f + random.NextSingle() * .8f;
            var shade = .75f + random.NextSingle() * .35f;
            (random.NextSingle() < .62f ? firs : round).Add(new Instance(Matrix4x4.CreateScale(size) * Matrix4x4.CreateRotationY(angle * 9) * Matrix4x4.CreateTranslation(at.X, -.1f, at.Y), new(shade * .42f, shade * .5f, shade * .8f, 1)));
        }
        Trees(Node, round, firs);
    }

    /// <summary>Adds vans that drive all the time: along the road, and from gate to gate.</summary>
    private void Traffic()
    {
        Vector3[] places = [new(-14, 0, -124), new(-14, 0, -34), new(-13, 0, -18.5f), new(1, 0, -19), new(14, 0, -19.5f)];
        var points = Array.ConvertAll(places, at =>
        {
            var node = new Node("Waypoint", Node);
            node.Transform.LocalPosition = at;
            return node.Add<Waypoint>();
        });
        for (var i = 0; i < points.Length; i++)
        {
            var ends = i == 0 || i == points.Length - 1;
            points[i].connections = i == 0 ? [points[1]] : ends ? [points[i - 1]] : [points[i - 1], points[i + 1]];
            points[i].destinationType = ends ? Waypoint.WaypointType.Random : Waypoint.WaypointType.RandomNoRepeat;
            (points[i].delay, points[i].delayMin, points[i].delayMax, points[i].orientate) = (Waypoint.DelayType.Randomized, ends ? 0 : .3f, ends ? .2f : 2.5f, true);
        }
        foreach (var (paint, start, fast) in new[] { (White, 0, 9f), (_team, 3, 3.4f) })
        {
            var van = new MeshBuilder();
            Box(van, paint, new(0, .4f, -.3f), new(1.9f, 1.5f, 3.4f));
            Box(van, paint, new(0, .4f, 1.9f), new(1.8f, .8f, 1));
            Pane(van, new(0, 1.25f, 1.42f), Vector3.UnitZ, 1.6f, .6f, new(40, 46, 70), false);
            foreach (var x in (ReadOnlySpan<float>)[-.65f, .65f]) Pane(van, new(x, .7f, 2.42f), Vector3.UnitZ, .35f, .25f, new(255, 236, 190));
            foreach (var x in (ReadOnlySpan<float>)[-.65f, .65f]) Pane(van, new(x, .7f, -2.02f), -Vector3.UnitZ, .3f, .22f, new(255, 60, 44));
            foreach (var z in (ReadOnlySpan<float>)[-1.2f, 1.5f])
                foreach (var x in (ReadOnlySpan<float>)[-.85f, .85f]) Box(van, new SKColor(20, 20, 26), new(x, 0, z), new(.3f, .65f, .65f));
            van.Smooth(30);
            var node = new Node("Van", Node, active: false);
            node.Transform.LocalPosition = places[start];
            Show(node, "Body", van, CircuitModel.Plain(3));
            var driver = node.Add<WaypointAgent>();
            (driver.originPoint, driver.speed) = (points[start], fast);
            node.SetActive(true);
        }
    }

    // ---- Land that other scenes have, too ----

    /// <summary>The material of a floor of concrete slabs that reflects everything on it.</summary>
    internal static Material Slabs()
    {
        var stone = new Material("StudioFloor") { Order = 20 };
        stone.Keyword("OUTDOORS", true);
        return stone;
    }

    internal static void Trees(Node parent, List<Instance> round, List<Instance> firs)
    {
        foreach (var (kind, places) in new[] { (Scenery.TreeKind.Round, round), (Scenery.TreeKind.Fir, firs) })
        {
            var trees = new Node($"{kind}Trees", parent).Add<InstancedRenderer>();
            (trees.Instances, trees.Mirrored) = ([.. places], false);
            trees.Levels = [new(CircuitModel.Tree(kind, 0), CircuitModel.Plain(20), 60), new(CircuitModel.Tree(kind, 1), CircuitModel.Plain(20), 30), new(CircuitModel.Tree(kind, 2), CircuitModel.Plain(20), 3)];
        }
    }

    /// <summary>Adds a ring of hills on the horizon.</summary>
    /// <param name="height">The height of the hills in metres, by the angle in radians.</param>
    internal static void Hills(Node parent, SKColor colour, int pieces, float radius, float bottom, Func<float, float> height)
    {
        var hills = new MeshBuilder { Color = colour, Occlusion = .8f };
        for (var i = 0; i < pieces; i++)
        {
            var (a, b) = (Top(i), Top(i + 1));
            hills.Quad(hills.Point(a), hills.Point(b), hills.Point(b with { Y = bottom }), hills.Point(a with { Y = bottom }));
        }
        var material = CircuitModel.Plain(25);
        material.TwoSided = true;
        Show(parent, "Hills", hills, material, false).Mirrored = false;

        Vector3 Top(int i)
        {
            var angle = MathF.Tau * (i % pieces) / pieces;
            return new(MathF.Sin(angle) * radius, height(angle), MathF.Cos(angle) * radius);
        }
    }
}
