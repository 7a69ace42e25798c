/*
 * Builds the ground round the factory and all that stands on it, and the site of the building in
 * progress. BuildLand runs its steps in turn: grass, yard, kerbs, lamps, crew, traffic, woods and
 * hills. One seeded Random goes through the grass and then the woods, so their order decides where
 * the trees stand. BuildConstructionSite is called separately with the size of one building, and
 * ends with BuildCrane. The steps mostly gather shapes in a MeshBuilder and hand it to Show with a
 * parent node. AddTrees, AddHills and CreateConcreteSlabMaterial use no state of the scene, so
 * other scenes can call them.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class FactoryScene
{
    // ---- Sites ----

    /// <summary>
    /// Builds the construction site of the next building: a slab, the first floors in scaffolding, and a crane.
    /// </summary>
    private void BuildConstructionSite(Node node, Vector3 size)
    {
        var b = new MeshBuilder();
        var w = size.X;
        // The shell reaches three quarters of the final height, within 6 to 14 metres. With
        // storeys of 4 metres that gives two to four floors: a building 18 high gets 13.5, which
        // rounds up to 4 floors.
        var h = Math.Clamp(size.Y * .75f, 6, 14);
        var d = size.Z;
        AddBox(b, new SKColor(150, 146, 142), default, new(w, .6f, d));
        var floorCount = (int)MathF.Ceiling(h / 4);
        for (var floor = 0; floor < floorCount; floor++)
        {
            // The top floor is 60 percent built. Shifting its slab by -w * .2 keeps its left edge
            // in line with the floors below: for w = 20 it spans -9 to 1, and a full floor spans
            // -9 to 9.
            var builtShareOfFloor = floor == floorCount - 1 ? .6f : 1;
            AddBox(b, new SKColor(168, 162, 156), new(-w * (1 - builtShareOfFloor) / 2, floor * 4 + 3.6f, 0),
                new(w * builtShareOfFloor - 2, .4f, d - 2));
            // A column of 3.6 and a slab of .4 add up to the storey height of 4, so each floor
            // starts where the slab below ends. Change these numbers together.
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5)
                AddBox(b, new SKColor(150, 146, 142), new(x, floor * 4, -d / 2 + 2), new(.6f, 3.6f, .6f));
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5)
                AddBox(b, new SKColor(150, 146, 142), new(x, floor * 4, d / 2 - 2), new(.6f, 3.6f, .6f));
            foreach (var x in (ReadOnlySpan<float>)[-w / 4, w / 5])
                AddPane(b, new(x, floor * 4 + 3, 0), -Vector3.UnitZ, 1.4f, .4f, new(255, 244, 214));
        }

        // Add the scaffolding: poles, boards and rails on the two sides that
        // face the camera. It casts no shadows, because they would flicker.
        b.SmoothShading(30);
        // The shell goes to Show before the scaffolding is begun in a new builder, because the
        // shadow setting holds for a whole mesh.
        Show(node, "Site", b, CircuitModel.CreatePlainMaterial(2));
        b = new();
        var high = floorCount * 4 + 1.5f;
        for (var i = 0; i <= 8; i++)
        {
            // Nine poles stand at shares from -.5 to .5 of each side, so the first and the last
            // are at the corners.
            var share = i / 8f - .5f;
            AddBeam(b, Steel, new(share * w, 0, -d / 2 - 1), new(share * w, high, -d / 2 - 1), .16f);
            AddBeam(b, Steel, new(-w / 2 - 1, 0, share * d), new(-w / 2 - 1, high, share * d), .16f);
        }
        for (var y = 2f; y < high; y += 2)
        {
            AddBox(b, new SKColor(186, 140, 92), new(0, y, -d / 2 - .6f), new(w + 1, .12f, 1));
            AddBox(b, new SKColor(186, 140, 92), new(-w / 2 - .6f, y, 0), new(1, .12f, d + 1));
            AddBeam(b, Steel, new(-w / 2 - 1, y + 1, -d / 2 - 1), new(w / 2, y + 1, -d / 2 - 1), .1f);
            AddBeam(b, Steel, new(-w / 2 - 1, y + 1, -d / 2 - 1), new(-w / 2 - 1, y + 1, d / 2), .1f);
        }
        // Four diagonal braces, each a quarter of the width, follow one another from corner to
        // corner. They lie .1 in front of the poles, so that they don't run through them.
        for (var i = 0; i < 4; i++)
            AddBeam(b, Steel, new((i / 4f - .5f) * w, 0, -d / 2 - 1.1f), new((i / 4f - .25f) * w, high, -d / 2 - 1.1f),
                .1f);
        b.SmoothShading(30);
        Show(node, "Scaffolding", b, CircuitModel.CreatePlainMaterial(2), false);
        // The crane stands 2.5 metres outside the slab. Its mast is at least 30 high and rises 14
        // above the finished building if that is more: 32 for a building 18 high, 50 for one of
        // 36.
        BuildCrane(node, new(w / 2 + 2.5f, 0, d / 4), Math.Max(30, size.Y + 14));
    }

    /// <summary>
    /// Builds two nested nodes: the mast stands still, and the jib is a child at its top, so that
    /// CraneSwing can turn the arm without touching the mast.
    /// </summary>
    private void BuildCrane(Node constructionSite, Vector3 position, float height)
    {
        var mastBuilder = new MeshBuilder();
        var craneColour = new SKColor(232, 226, 214);
        AddBox(mastBuilder, new SKColor(120, 118, 120), default, new(4, 1, 4));
        AddLatticeBeam(mastBuilder, craneColour, default, new(0, height, 0), 1.6f);
        mastBuilder.SmoothShading(30);
        var node = new Node("Crane", constructionSite);
        node.Transform.LocalPosition = position;
        Show(node, "Mast", mastBuilder, CircuitModel.CreatePlainMaterial(2), false);

        var armBuilder = new MeshBuilder();
        // The arm is modelled round the jib's origin, which lies on the axis of the mast. It
        // reaches 8 metres back and 30 forward along Z, so a turn about Y pivots it at the mast.
        AddLatticeBeam(armBuilder, craneColour, new(0, .8f, -8), new(0, .8f, 30), 1.3f);
        AddBox(armBuilder, _teamColour, new(0, -1.6f, 1.5f), new(1.8f, 2, 2));
        AddBox(armBuilder, new SKColor(110, 108, 112), new(0, -1.8f, -7.4f), new(2, 2.6f, 2.4f));
        AddBeam(armBuilder, Steel, new(0, 1.4f, 0), new(0, 6.5f, 0), .35f);
        foreach (var z in (ReadOnlySpan<float>)[-7.5f, 15, 27])
            AddBeam(armBuilder, Steel, new(0, 6.5f, 0), new(0, 1.4f, z), .12f);
        // The rope and its load belong to the arm's mesh and turn with it. The load hangs 11.6
        // below the jib, so at 18.4 metres on a mast of 30.
        AddBeam(armBuilder, DarkGrey, new(0, .2f, 21), new(0, -11, 21), .12f);
        AddBox(armBuilder, Steel, new(0, -11.6f, 21), new(.5f, .5f, 7));
        AddPane(armBuilder, new(0, 6.4f, -.2f), -Vector3.UnitZ, .6f, .6f, new(255, 70, 60));
        armBuilder.SmoothShading(30);
        var armNode = new Node("Jib", node);
        (armNode.Transform.LocalPosition, armNode.Transform.LocalEulerAngles) = (new(0, height, 0), new(0, 238, 0));
        Show(armNode, "Arm", armBuilder, CircuitModel.CreatePlainMaterial(2), false);
        armNode.Add<CraneSwing>();
    }

    /// <summary>Swings a crane's arm slowly to and fro.</summary>
    private sealed class CraneSwing : Component
    {
        /// <summary>
        /// The angle is worked out afresh from the clock instead of being added up, so it can't
        /// drift. It runs between 214 and 262 degrees, and one full swing takes 2π / .12, about 52
        /// units of Clock.Time. The middle, 238, is also the start angle in BuildCrane; change both
        /// together.
        /// </summary>
        protected override void OnFrame() =>
            Node.Transform.LocalEulerAngles = new(0, 238 + 24 * (float)Math.Sin(Clock.Time * .12), 0);
    }

    // ---- Land ----

    private void BuildLand()
    {
        // The fixed seed gives the same land on each build. Grass draws one number for each of its
        // 41 * 41 points before BuildWoods draws its own, so a change to the grass grid also moves
        // the trees.
        var random = new Random(7);
        Grass(random);
        BuildYard();
        BuildKerbsAndParkedCars();
        BuildLampPosts();
        Vector3[] peoplePositions =
        [
            new(-9, 0, -15), new(-8, 0, -15.6f), new(1, 0, -16), new(14, 0, -14.5f), new(22, 0, -15), new(23, 0, -14),
            new(29, 0, -17), new(-26, 0, -12), new(-24.6f, 0, -12.4f), new(-48, 0, -16), new(-50, 0, -15)
        ];
        CircuitModel.BuildCrew(Node, [.. peoplePositions.Select(position => (position, _teamColour))]);
        BuildTraffic();
        BuildWoods(random);
        for (var hillRow = 0; hillRow < 3; hillRow++)
        {
            // The rows are 15, 42 and 69 metres high at most and stand at radii of 430, 760 and
            // 1090, so the farther ones show above the nearer ones.
            var height = 15 + hillRow * 27f;
            AddHills(Node, hillRow switch { 0 => new(54, 58, 66), 1 => new(62, 56, 82), _ => new(74, 62, 98) }, 90,
                430 + hillRow * 330, -12,
                angle => height * (.5f + .28f * MathF.Sin(angle * 4 + hillRow * 1.3f)
                    + .16f * MathF.Sin(angle * 11 + hillRow * 2) + .06f * MathF.Sin(angle * 27 + hillRow)));
        }
    }

    /// <summary>
    /// Makes a square of 1240 metres a side from 41 by 41 points, then joins them into quads by
    /// index.
    /// </summary>
    private void Grass(Random random)
    {
        var grassBuilder = new MeshBuilder();
        const int cellCount = 40;
        for (var z = 0; z <= cellCount; z++)
        for (var x = 0; x <= cellCount; x++)
        {
            // Put the points of the grass mesh close together near
            // the factory, and further apart towards the hills.
            var u = x * 2f / cellCount - 1;
            var v = z * 2f / cellCount - 1;
            // The cubic curve keeps -1, 0 and 1 in place but pulls the points between them
            // inwards. The cells are about 8 metres wide in the middle and about 74 at the edge.
            var position = new Vector2(u * (.25f + .75f * u * u), v * (.25f + .75f * v * v)) * 620;
            var shade = .82f + random.NextSingle() * .18f;
            grassBuilder.Color = new SKColor((byte)(96 * shade), (byte)(144 * shade), (byte)(112 * shade));
            // The grass lies .06 below the yard, so that the two surfaces don't share a plane.
            // Beyond 120 metres it drops by 1 centimetre a metre, to about -5 at a distance of
            // 620. The Y of the flat position is Z in the scene.
            grassBuilder.Point(new(position.X, -.06f - Math.Max(0, position.Length() - 120) * .01f, position.Y),
                default, Vector3.UnitY);
        }
        for (var z = 0; z < cellCount; z++)
        for (var x = 0; x < cellCount; x++)
        {
            // The index relies on the points being added row by row to an empty builder. For z = 1
            // and x = 2, a is 43, and the quad joins 43, 84, 85 and 44.
            var a = z * (cellCount + 1) + x;
            grassBuilder.AddQuad(a, a + cellCount + 1, a + cellCount + 2, a + 1);
        }
        Show(Node, "Grass", grassBuilder, CircuitModel.CreatePlainMaterial(21), false).IsVisibleInReflections = false;
    }

    /// <summary>Builds the paved yard, which reflects what stands on it, and the road that leads there.</summary>
    private void BuildYard()
    {
        var yardBuilder = new MeshBuilder();
        // The three slabs meet at x = -46 and z = -26 without overlapping. All lie at height 0, so
        // an overlap would put two faces in the same plane.
        AddSlab(-46, -26, 50, 46);
        AddSlab(-74, -18, -46, 44);
        AddSlab(-20, -130, -11, -26);
        Show(Node, "Yard", yardBuilder, CreateConcreteSlabMaterial(), false).IsVisibleInReflections = false;

        void AddSlab(float left, float front, float right, float back) => yardBuilder.AddFace(new(left, 0, back),
            new(right, 0, back), new(right, 0, front), new(left, 0, front));
    }

    /// <summary>Adds kerbs round the yard and along the road, and parked cars.</summary>
    private void BuildKerbsAndParkedCars()
    {
        var kerbAndCarBuilder = new MeshBuilder();
        // The two front kerbs run from -11 to 50 and from -46 to -20. The gap between them is
        // exactly the width of the road, whose own kerbs start there.
        AddBox(kerbAndCarBuilder, White, new(19.5f, 0, -26), new(61, .25f, .4f));
        AddBox(kerbAndCarBuilder, White, new(-33, 0, -26), new(26, .25f, .4f));
        foreach (var x in (ReadOnlySpan<float>)[-20f, -11])
            AddBox(kerbAndCarBuilder, White, new(x, 0, -78), new(.35f, .2f, 104));
        // Nine lines bound eight parking bays, 2.9 metres apart. They start .01 above the yard, so
        // that they stay visible on it.
        for (var i = 0; i < 9; i++)
            AddBox(kerbAndCarBuilder, White, new(-45 + i * 2.9f, .01f, -22.6f), new(.14f, .04f, 5));
        SKColor[] carColours =
        [
            new(178, 60, 56), new(70, 98, 160), new(206, 204, 206), new(52, 56, 70), _teamColour, new(150, 150, 160),
            new(196, 150, 70)
        ];
        for (var i = 0; i < 8; i++)
        {
            // Bays 3 and 6 stay empty, which leaves six cars. There are seven colours for eight
            // bays, so the modulo gives bay 7 the colour of bay 0.
            if (i is 3 or 6) continue;
            var position = new Vector3(-43.5f + i * 2.9f, 0, -22.6f);
            AddBox(kerbAndCarBuilder, carColours[i % carColours.Length], position + new Vector3(0, .3f, 0),
                new(1.9f, .7f, 4.3f));
            AddBox(kerbAndCarBuilder, new SKColor(36, 40, 58), position + new Vector3(0, 1, .2f), new(1.6f, .5f, 2.2f));
            foreach (var x in (ReadOnlySpan<float>)[-.85f, .85f])
            foreach (var z in (ReadOnlySpan<float>)[-1.4f, 1.4f])
                AddBox(kerbAndCarBuilder, new SKColor(20, 20, 26), position + new Vector3(x, 0, z),
                    new(.3f, .65f, .7f));
        }
        kerbAndCarBuilder.SmoothShading(30);
        Show(Node, "Kerbs", kerbAndCarBuilder, CircuitModel.CreatePlainMaterial(3));
    }

    /// <summary>
    /// Builds all poles as one mesh. Each position is that of the lamp, at height 7; the foot of
    /// the pole is the same point with Y set to 0.
    /// </summary>
    private void BuildLampPosts()
    {
        Vector3[] lampPositions =
        [
            new(-22, 7, -40), new(-22, 7, -64), new(-9, 7, -52), new(-9, 7, -30), new(14, 7, -26), new(34, 7, -26),
            new(-47, 7, -19)
        ];
        var poleBuilder = new MeshBuilder();
        foreach (var post in lampPositions)
        {
            AddBeam(poleBuilder, DarkGrey, post with { Y = 0 }, post, .22f);
            AddPane(poleBuilder, post + new Vector3(0, -.1f, -.3f), -Vector3.UnitZ, 1.2f, .35f, new(255, 240, 206));
        }
        poleBuilder.SmoothShading(30);
        Show(Node, "Posts", poleBuilder, CircuitModel.CreatePlainMaterial(3));
        var glowRenderer = new Node("Glow", Node).Add<SoftParticleRenderer>();
        // The pools of light need a renderer of their own, because IsFlatOnGround is set for a
        // whole renderer and the glow at the lamps must not lie flat.
        var groundGlowRenderer = new Node("Pools", Node).Add<SoftParticleRenderer>();
        glowRenderer.IsGlowing = true;
        groundGlowRenderer.IsGlowing = true;
        groundGlowRenderer.IsFlatOnGround = true;
        foreach (var post in lampPositions)
        {
            glowRenderer.Add(post, 7, new(1, .86f, .62f, .5f));
            groundGlowRenderer.Add(post with { Y = .1f }, 26, new(1, .78f, .5f, .16f));
        }
    }

    /// <summary>Adds trees all round the factory, but none in front of it.</summary>
    private void BuildWoods(Random random)
    {
        var roundTrees = new List<Instance>();
        var firs = new List<Instance>();
        // Draws places until 560 are accepted. A refused place doesn't count, so the refused areas
        // must leave room within the range of distances, or the loop won't end.
        while (roundTrees.Count + firs.Count < 560)
        {
            var angle = random.NextSingle() * MathF.Tau;
            // The product of two random numbers is mostly small (.25 on average), so the wood is
            // dense near the factory and thins out up to 392 metres.
            var distance = 62 + random.NextSingle() * random.NextSingle() * 330;
            var position = new Vector2(MathF.Sin(angle) * distance * 1.15f - 6, MathF.Cos(angle) * distance + 6);
            // Refuses the yard with a margin, a strip along the road, and the side in front. .62
            // and .79 are the sine and cosine of 38 degrees, the camera's starting yaw, so keep
            // them in step with it. The point (0, -100) gives -79, which is below -46, and gets no
            // tree.
            if ((position.X is > -78 and < 56 && position.Y is > -56 and < 50)
                || (position.X is > -27 and < -4 && position.Y < 0)
                || position.X * .62f + position.Y * .79f < -46)
                continue;
            var size = .75f + random.NextSingle() * .8f;
            var treeBrightness = .75f + random.NextSingle() * .35f;
            (random.NextSingle() < .62f ? firs : roundTrees).Add(new Instance(
                Matrix4x4.CreateScale(size) * Matrix4x4.CreateRotationY(angle * 9)
                * Matrix4x4.CreateTranslation(position.X, -.1f, position.Y),
                new(treeBrightness * .42f, treeBrightness * .5f, treeBrightness * .8f, 1)));
        }
        AddTrees(Node, roundTrees, firs);
    }

    /// <summary>Adds vans that drive all the time: along the road, and from gate to gate.</summary>
    private void BuildTraffic()
    {
        // A chain from the far end of the road, through the gate, to the yard. The vans start at
        // indices into this array, so a change of its order moves them.
        Vector3[] places =
            [new(-14, 0, -124), new(-14, 0, -34), new(-13, 0, -18.5f), new(1, 0, -19), new(14, 0, -19.5f)];
        var points = Array.ConvertAll(places, position =>
        {
            var node = new Node("Waypoint", Node);
            node.Transform.LocalPosition = position;
            return node.Add<Waypoint>();
        });
        for (var i = 0; i < points.Length; i++)
        {
            var isEnd = i == 0 || i == points.Length - 1;
            // The points are joined in a second pass, because each one needs its neighbours to
            // exist. An inner point leads both ways; an end leads back to its single neighbour.
            points[i].connections = i == 0 ? [points[1]]
                : isEnd ? [points[i - 1]]
                : [points[i - 1], points[i + 1]];
            points[i].destinationType = isEnd ? Waypoint.WaypointType.Random : Waypoint.WaypointType.RandomNoRepeat;
            points[i].delay = Waypoint.DelayType.Randomized;
            points[i].delayMin = isEnd ? 0 : .3f;
            points[i].delayMax = isEnd ? .2f : 2.5f;
            points[i].orientate = true;
        }
        foreach (var (vanColour, start, speed) in new[] { (White, 0, 9f), (_teamColour, 3, 3.4f) })
        {
            // The van's front points to +Z: the body ends at 1.4 and the bonnet at 2.4. Windscreen
            // and lamps sit .02 in front of these faces, so that they don't share a plane with
            // them.
            var vanBuilder = new MeshBuilder();
            AddBox(vanBuilder, vanColour, new(0, .4f, -.3f), new(1.9f, 1.5f, 3.4f));
            AddBox(vanBuilder, vanColour, new(0, .4f, 1.9f), new(1.8f, .8f, 1));
            AddPane(vanBuilder, new(0, 1.25f, 1.42f), Vector3.UnitZ, 1.6f, .6f, new(40, 46, 70), false);
            foreach (var x in (ReadOnlySpan<float>)[-.65f, .65f])
                AddPane(vanBuilder, new(x, .7f, 2.42f), Vector3.UnitZ, .35f, .25f, new(255, 236, 190));
            foreach (var x in (ReadOnlySpan<float>)[-.65f, .65f])
                AddPane(vanBuilder, new(x, .7f, -2.02f), -Vector3.UnitZ, .3f, .22f, new(255, 60, 44));
            foreach (var z in (ReadOnlySpan<float>)[-1.2f, 1.5f])
            foreach (var x in (ReadOnlySpan<float>)[-.85f, .85f])
                AddBox(vanBuilder, new SKColor(20, 20, 26), new(x, 0, z), new(.3f, .65f, .65f));
            vanBuilder.SmoothShading(30);
            // The node stays inactive until the agent has its start point and speed, so that it
            // doesn't become active without them.
            var node = new Node("Van", Node, active: false);
            node.Transform.LocalPosition = places[start];
            Show(node, "Body", vanBuilder, CircuitModel.CreatePlainMaterial(3));
            var driver = node.Add<WaypointAgent>();
            driver.originPoint = points[start];
            driver.speed = speed;
            node.SetActive(true);
        }
    }

    // ---- Land that other scenes have, too ----

    /// <summary>The material of a floor of concrete slabs that reflects everything on it.</summary>
    internal static Material CreateConcreteSlabMaterial()
    {
        var slabMaterial = new Material("StudioFloor") { Order = 20 };
        slabMaterial.SetKeyword("OUTDOORS", true);
        return slabMaterial;
    }

    internal static void AddTrees(Node parent, List<Instance> roundTrees, List<Instance> firs)
    {
        // Each kind gets its own renderer, because the meshes in DetailLevels hold for all
        // instances of a renderer.
        foreach (var (kind, places) in new[] { (Scenery.TreeKind.Round, roundTrees), (Scenery.TreeKind.Fir, firs) })
        {
            var treeRenderer = new Node($"{kind}Trees", parent).Add<InstancedRenderer>();
            treeRenderer.Instances = [.. places];
            treeRenderer.IsVisibleInReflections = false;
            treeRenderer.DetailLevels =
            [
                new(CircuitModel.BuildTree(kind, 0), CircuitModel.CreatePlainMaterial(20), 60),
                new(CircuitModel.BuildTree(kind, 1), CircuitModel.CreatePlainMaterial(20), 30),
                new(CircuitModel.BuildTree(kind, 2), CircuitModel.CreatePlainMaterial(20), 3)
            ];
        }
    }

    /// <summary>Adds a ring of hills on the horizon.</summary>
    /// <param name="height">The height of the hills in metres, by the angle in radians.</param>
    internal static void AddHills(Node parent, SKColor colour, int hillSegmentCount, float radius, float bottomHeight,
        Func<float, float> height)
    {
        var hillBuilder = new MeshBuilder { Color = colour, AmbientLightFraction = .8f };
        for (var i = 0; i < hillSegmentCount; i++)
        {
            var (a, b) = (Top(i), Top(i + 1));
            // Each segment adds four points of its own, so neighbouring segments share no points
            // and meet because Top gives the same result for both.
            hillBuilder.AddQuad(hillBuilder.Point(a), hillBuilder.Point(b),
                hillBuilder.Point(b with { Y = bottomHeight }), hillBuilder.Point(a with { Y = bottomHeight }));
        }
        var material = CircuitModel.CreatePlainMaterial(25);
        material.IsTwoSided = true;
        Show(parent, "Hills", hillBuilder, material, false).IsVisibleInReflections = false;

        Vector3 Top(int i)
        {
            // The modulo turns the last index back into 0, so the ring closes exactly. With 90
            // segments each one covers 4 degrees, counted from +Z towards +X.
            var angle = MathF.Tau * (i % hillSegmentCount) / hillSegmentCount;
            return new(MathF.Sin(angle) * radius, height(angle), MathF.Cos(angle) * radius);
        }
    }
}
