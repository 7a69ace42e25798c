/*
 * Builds two complete scenes in code, so that tests can render them without asset files. Build
 * makes the race track: its helpers each hang one part below a common root, and cars, road, trees
 * and grandstand take their places from Line, which turns a distance along the bend and a sideways
 * offset into a point. BuildShowroom makes a lone car from the same car, wheel and shadow meshes.
 * Both keep the root inactive until everything hangs below it and activate it last. The geometry
 * is generated with MeshBuilder, where colour and surface are set before the points they apply to.
 */
using System.Numerics;
using Engine;
using SkiaSharp;

namespace Tests;

/// <summary>
/// A 3D scene for tests: a bend with cars, trees and a grandstand,
/// which shows light, shadow, haze, sky and a wet road together.
/// </summary>
internal static class RaceTestScene
{
    /// <summary>
    /// Build picks from these with the car's index modulo their count, so car 10 has the colour of
    /// car 0 again.
    /// </summary>
    private static readonly SKColor[] CarColours =
    [
        new(0xFFF2B32A), new(0xFF2F62EA), new(0xFF138A84), new(0xFFD0303A), new(0xFF8A5AC4), new(0xFFDCD9D2),
        new(0xFF8FC63F), new(0xFFEF6FA6), new(0xFF4CC3E6), new(0xFFB9743A),
    ];

    /// <summary>
    /// Maps a distance t along the bend and an offset across it to a point at height 0. The
    /// circle's centre is (-150, 0, 0), so Line(0) is the origin and the road starts out along +Z.
    /// A positive offset enlarges the radius and leads to the outside. t is in metres only on the
    /// centre line: at an offset of 36, a step of 1 covers 186 / 150 = 1.24 m.
    /// </summary>
    private static Vector3 Line(float t, float sideOffset = 0)
    {
        // A long left-hand bend of 150 m radius.
        var angle = t / 150;
        var radius = 150 + sideOffset;
        return new(-150 + radius * MathF.Cos(angle), 0, radius * MathF.Sin(angle));
    }

    public static (Camera Camera, List<Node> Cars) Build(int carCount = 20)
    {
        // The root stays inactive while nodes and renderers are added and configured, and is
        // switched on at the end, when no renderer lacks its mesh or material any more.
        var root = new Node("Stage", null, active: false);
        AddGround(root);
        AddRoad(root);
        AddTrees(root);
        AddGrandstand(root);
        var carNodes = new List<Node>();
        // The cars share these three meshes, the wheel meshes and the shadow; only the paint is
        // made anew for each car, because it holds the colour.
        var levels = Enumerable.Range(0, 3).Select(Car).ToArray();
        var wheels = new[] { CreateWheel(20), CreateWheel(8) };
        var tyre = new Material("Surface");
        var shadowMesh = CreateShadowMesh();
        var shadowMaterial = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 5 };
        shadowMaterial.SetKeyword("SOFT", true);
        for (var i = 0; i < carCount; i++)
        {
            var car = new Node($"Car{i}", root);
            PlaceCar(car, i, 0);
            var body = car.Add<MeshRenderer>();
            var closeUpCarMaterial = new Material("CarPaint");
            closeUpCarMaterial.Set("_PrimaryColor", CarColours[i % CarColours.Length]);
            // Copy is called after the colour is set, since the distant material gets no colour of
            // its own here, and before FAR is set, which the close-up level must not have.
            var distantCarMaterial = closeUpCarMaterial.Copy();
            distantCarMaterial.SetKeyword("FAR", true);
            body.DetailLevels =
            [
                new(levels[0], closeUpCarMaterial, 185), new(levels[1], distantCarMaterial, 75),
                new(levels[2], distantCarMaterial, 0)
            ];
            var carShadow = new Node("Patch", car).Add<MeshRenderer>();
            carShadow.Mesh = shadowMesh;
            carShadow.Material = shadowMaterial;
            carShadow.CastsShadows = false;
            carShadow.IsVisibleInReflections = false;
            foreach (var (x, z) in new[] { (-.8f, 1.6f), (.8f, 1.6f), (-.8f, -1.6f), (.8f, -1.6f) })
            {
                var wheel = new Node("Wheel", car).Add<MeshRenderer>();
                wheel.DetailLevels = [new(wheels[0], tyre, 20), new(wheels[1], tyre, 4)];
                // The height of the hub equals the radius of the wheel, .36, so the tyre just
                // touches the ground. CreateWheel builds the wheel around the Y axis; the turn by
                // 90 degrees about Z lays that axis across the car.
                wheel.Node.Transform.LocalPosition = new(x, .36f, z);
                wheel.Node.Transform.LocalEulerAngles = new(0, 0, 90);
            }
            carNodes.Add(car);
        }
        var camera = new Node("Camera", root).Add<Camera>();
        camera.Node.Transform.Position = Line(-8, 3) + new Vector3(0, 4.4f, -8);
        camera.Node.Transform.LookAt(Line(14, -1) + new Vector3(0, 1, 0));
        // This is where car 0 stands: PlaceCar gives it t = 6 and, as sin(0) is 0, no sideways
        // offset.
        camera.FocusPoint = Line(6);
        root.SetActive(true);
        return (camera, carNodes);
    }

    /// <summary>
    /// Puts a car on the road from its index and the distance it has covered. Cars stand 11 apart,
    /// so car 3 with distance 0 is at t = 39. The offset depends only on the index and stays within
    /// 2.5 m of the centre line, so a car keeps its lane when a test calls this again with another
    /// distance.
    /// </summary>
    public static void PlaceCar(Node car, int index, float distance)
    {
        var t = 6 + index * 11 + distance;
        var sideOffset = MathF.Sin(index * 1.3f) * 2.5f;
        car.Transform.Position = Line(t, sideOffset);
        // The direction runs from t to t - 1, against the growth of t, and so towards the end of
        // the road where Build puts the camera.
        car.Transform.Rotation = Angles.GetLookRotation(Line(t - 1, sideOffset) - Line(t, sideOffset));
    }

    /// <summary>Creates a scene with a single car on a polished floor.</summary>
    public static Camera BuildShowroom()
    {
        var root = new Node("Studio", null, active: false);
        var car = new Node("Car", root).Add<MeshRenderer>();
        car.Mesh = Car(0);
        car.Material = new Material("CarPaint");
        car.Material.Set("_PrimaryColor", new SKColor(0xFF2F62EA));
        foreach (var (x, z) in new[] { (-.8f, 1.6f), (.8f, 1.6f), (-.8f, -1.6f), (.8f, -1.6f) })
        {
            var wheel = new Node("Wheel", car.Node).Add<MeshRenderer>();
            wheel.Mesh = CreateWheel(28);
            wheel.Material = new Material("Surface");
            wheel.Node.Transform.LocalPosition = new(x, .36f, z);
            wheel.Node.Transform.LocalEulerAngles = new(0, 0, 90);
        }
        var builder = new MeshBuilder();
        builder.AddDisc(default, 14);
        var floor = new Node("Floor", root).Add<MeshRenderer>();
        floor.Mesh = builder.Build("floor");
        floor.Material = new Material("StudioFloor") { Blending = Blending.Alpha };
        floor.IsVisibleInReflections = false;
        floor.CastsShadows = false;
        var carShadow = new Node("Patch", root).Add<MeshRenderer>();
        carShadow.Mesh = CreateShadowMesh();
        carShadow.Material = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 5 };
        carShadow.IsVisibleInReflections = false;
        carShadow.CastsShadows = false;
        carShadow.Material.SetKeyword("SOFT", true);
        // This value goes into the static GlobalValues and not into a material of this scene, so
        // it isn't bound to the nodes built here.
        Material.GlobalValues.Set("_Glow", new Vector3(.10f, .20f, .9f));
        var camera = new Node("Camera", root).Add<Camera>();
        camera.FieldOfView = 31;
        camera.Atmosphere = Atmosphere.Showroom;
        // Turns an arm of 8.6 m around the car. The negative pitch lifts its end: the arm becomes
        // about (5.24, 1.20, 6.71), and with the .75 added below, the camera stands at a height of
        // about 1.95 and looks slightly down.
        var rotation = Quaternion.CreateFromYawPitchRoll(38 * MathF.PI / 180, -8 * MathF.PI / 180, 0);
        camera.Node.Transform.Position = Vector3.Transform(new(0, 0, 8.6f), rotation) + new Vector3(0, .75f, 0);
        camera.Node.Transform.LookAt(new(0, .75f, 0));
        camera.FocusPoint = default(Vector3);
        root.SetActive(true);
        return camera;
    }

    private static void AddGround(Node root)
    {
        var builder = new MeshBuilder { Color = SKColors.White };
        const int verticesFromMiddleToEdge = 40;
        for (var z = -verticesFromMiddleToEdge; z <= verticesFromMiddleToEdge; z++)
        for (var x = -verticesFromMiddleToEdge; x <= verticesFromMiddleToEdge; x++)
        {
            var position = new Vector2(GetGroundVertexCoordinate(x), GetGroundVertexCoordinate(z));
            // The land is flat up to 420 m from the origin, which includes the whole road, as that
            // stays within about 308 m. Beyond, it rises by 0.14 per metre up to 90, which is
            // reached after some 643 m. The sine and cosine then scale this by 0.3 to 1.
            var distanceIntoHills = MathF.Max(0, position.Length() - 420);
            var hillHeight = MathF.Min(distanceIntoHills * 0.14f, 90)
                * (0.65f + 0.35f * MathF.Sin(position.X * 0.004f) * MathF.Cos(position.Y * 0.005f));
            // The ground lies 12 cm below height 0, so that it doesn't coincide with the road
            // surface.
            builder.Point(new(position.X, -0.12f + hillHeight, position.Y));
        }
        for (var z = 0; z < verticesFromMiddleToEdge * 2; z++)
        for (var x = 0; x < verticesFromMiddleToEdge * 2; x++)
        {
            // A row has 81 vertices, stored in the order of the loops above. For z = 1 and x = 2,
            // a is 83, and the quad joins 83, 164, 165 and 84.
            var a = z * (verticesFromMiddleToEdge * 2 + 1) + x;
            builder.AddQuad(a, a + verticesFromMiddleToEdge * 2 + 1, a + verticesFromMiddleToEdge * 2 + 2, a + 1);
        }
        var ground = new Node("Ground", root).Add<MeshRenderer>();
        ground.Mesh = builder.Build("ground");
        ground.Material = new Material("Ground") { Order = 50 };
        ground.Material.Set("_GroundMap", CreateGroundTexture());
        // Start in X, start in Z and side length of the square that the texture covers.
        // CreateGroundTexture uses the same numbers for its pixels, so change them together.
        ground.Material.Set("_GroundArea", new Vector3(-650, -500, 1000));
        ground.CastsShadows = ground.IsVisibleInReflections = false;

        // Spaces the vertices closely near the middle and widely outside, so that few of them
        // reach far. The first step is 18.09 m, the last about 439 m, and index 40 lies at 6480 m.
        // The sign keeps both sides symmetrical.
        static float GetGroundVertexCoordinate(int i) =>
            MathF.Sign(i) * (MathF.Abs(i) * 18 + MathF.Pow(MathF.Abs(i), 3) * 0.09f);
    }

    /// <summary>
    /// Creates the texture of the ground. Its red and green channels contain the distance to the edge of the gravel
    /// and of the asphalt, the blue one the brightness of the grass, and alpha how much light the trees let through.
    /// </summary>
    private static Texture CreateGroundTexture()
    {
        const int size = 1024;
        var pixels = new byte[size * size * 4];
        Parallel.For(0, size, y =>
        {
            for (var x = 0; x < size; x++)
            {
                // Position relative to the centre of the bend, hence the + 150. Its length minus
                // the radius is the same sideways offset that Line takes.
                var position = new Vector2(-650 + x * 1000f / size + 150, -500 + y * 1000f / size);
                var trackOffset = position.Length() - 150;
                // Positive between offsets of 11 and 27, so there is gravel only on the outside of
                // the bend, beginning where the asphalt ends.
                var distanceInsideGravel = MathF.Min(trackOffset - 11, 27 - trackOffset);
                var distanceInsideAsphalt = 11 - MathF.Abs(trackOffset);
                // Stripes 6.5 m wide alternate in brightness up to 34 m from the centre line.
                // Inside the bend the floor is negative and the remainder of an odd number is -1,
                // so comparing with 0 still separates even from odd.
                var grassBrightness = MathF.Abs(trackOffset) < 34 && (int)MathF.Floor(trackOffset / 6.5f) % 2 == 0
                    ? 0.62f
                    : 0.42f;
                var byteIndex = (y * size + x) * 4;
                pixels[byteIndex] = Distance(distanceInsideGravel);
                pixels[byteIndex + 1] = Distance(distanceInsideAsphalt);
                pixels[byteIndex + 2] = (byte)(grassBrightness * 255);
                // AddTrees plants from 36 outwards and from -30 inwards, so the shade begins 2 m
                // behind the first trees.
                pixels[byteIndex + 3] = (byte)(trackOffset is > 38 or < -32 ? 120 : 255);
            }
        });
        return Texture.FromBytes(size, size, pixels);

        // Stores a signed distance in a byte: the edge is at 127, and 8 m or more inside or
        // outside give 255 or 0. 4 m inside give 191.
        static byte Distance(float metres) => (byte)Math.Clamp(127.5f + metres / 8 * 127.5f, 0, 255);
    }

    private static void AddRoad(Node root)
    {
        var roadMeshBuilder = new MeshBuilder { Color = new SKColor(80, 81, 85) };
        var kerbMeshBuilder = new MeshBuilder();
        var lineMeshBuilder = new MeshBuilder();
        // Steps of 4 are exact in a float, so the end of one piece and the start of the next pass
        // equal values to Line and meet without a gap.
        for (var t = -100f; t < 420; t += 4)
        {
            AddStrip(roadMeshBuilder, t, t + 4, -7.6f, 7.6f, 0, 0, alpha: 200);
            for (var k = 0; k < 2; k++)
            {
                kerbMeshBuilder.Color = k == 0 ? new SKColor(0xFFD8262C) : new SKColor(0xFFF0EEE8);
                // Red and white pieces of 2 m alternate on the inside of the bend. The kerb
                // reaches 10 cm over the road's edge at -7.6 and lies 5 to 7 cm higher.
                AddStrip(kerbMeshBuilder, t + k * 2, t + k * 2 + 2, -8.95f, -7.5f, .05f, .07f, alpha: 255);
            }
            lineMeshBuilder.Color = new SKColor(0xFFF0EEE8);
            foreach (var side in new[] { -7.12f, 7.12f })
            {
                var first = lineMeshBuilder.Count;
                foreach (var (distance, lineOffset) in new[] { (t, -.56f), (t, .56f), (t + 4, .56f), (t + 4, -.56f) })
                    lineMeshBuilder.Point(Line(distance, side + lineOffset) + new Vector3(0, .01f, 0),
                        new(lineOffset, 0), Vector3.UnitY);
                // Point takes no such values, so the four vertices just added are replaced by
                // changed copies. first marks where they begin, as the builder holds the lines of
                // all pieces.
                for (var i = first; i < lineMeshBuilder.Count; i++)
                    lineMeshBuilder.Vertices[i] = lineMeshBuilder.Vertices[i] with
                    {
                        AmbientLightFraction = .11f, PackedSurfaceAndGloss = 1000
                    };
                // The points run around the quad, near edge first. Taking them as 0, 3, 2, 1 gives
                // the same winding as a, d, c, b in AddStrip.
                lineMeshBuilder.AddQuad(first, first + 3, first + 2, first + 1);
            }
        }
        Add("Road", roadMeshBuilder, new Material("Road") { Order = 10 });
        var kerbMaterial = new Material("Road") { Order = 10 };
        kerbMaterial.SetKeyword("FLAT_COLOR", true);
        Add("Kerbs", kerbMeshBuilder, kerbMaterial);
        Add("Lines", lineMeshBuilder, new Material("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 1 });

        void Add(string name, MeshBuilder builder, Material material)
        {
            var part = new Node(name, root).Add<MeshRenderer>();
            part.Mesh = builder.Build(name);
            part.Material = material;
            part.CastsShadows = part.IsVisibleInReflections = false;
        }

        static void AddStrip(MeshBuilder builder, float from, float to, float left, float right, float leftHeight,
            float rightHeight, byte alpha)
        {
            builder.Color = builder.Color.WithAlpha(alpha);
            var a = builder.Point(Line(from, left) + new Vector3(0, leftHeight, 0), new(left, from), Vector3.UnitY);
            var b = builder.Point(Line(from, right) + new Vector3(0, rightHeight, 0), new(right, from), Vector3.UnitY);
            var c = builder.Point(Line(to, right) + new Vector3(0, rightHeight, 0), new(right, to), Vector3.UnitY);
            var d = builder.Point(Line(to, left) + new Vector3(0, leftHeight, 0), new(left, to), Vector3.UnitY);
            builder.AddQuad(a, d, c, b);
        }
    }

    private static void AddTrees(Node root)
    {
        // The fixed seed gives the same forest in each run. Each tree draws its numbers in a set
        // order, so an added or moved call to NextSingle changes the trees that follow.
        var random = new Random(3);
        var places = new List<Instance>();
        while (places.Count < 3000)
        {
            var t = random.NextSingle() * 500 - 80;
            var sideOffset = random.NextSingle() < 0.5f
                ? 36 + random.NextSingle() * 90
                : -30 - random.NextSingle() * 60;
            var position = Line(t, sideOffset);
            var size = 0.75f + random.NextSingle() * 0.6f;
            var brightness = 0.75f + random.NextSingle() * 0.5f;
            // System.Numerics applies the left matrix first: the tree is scaled and turned around
            // its own foot, then moved. In another order, its place would be scaled or turned as
            // well.
            places.Add(new Instance(
                Matrix4x4.CreateScale(size) * Matrix4x4.CreateRotationY(random.NextSingle() * 6)
                * Matrix4x4.CreateTranslation(position), new(brightness, brightness, brightness * 0.9f, 1)));
        }
        var material = new Material("Surface") { Order = 20 };
        var trees = new Node("Trees", root).Add<InstancedRenderer>();
        trees.Instances = [.. places];
        trees.DetailLevels =
        [
            new(CreateTree(10, 5), material, 120), new(CreateTree(6, 3), material, 30),
            new(CreateTree(4, 2), material, 6)
        ];
        trees.IsVisibleInReflections = true;
    }

    /// <summary>
    /// Makes a trunk and a spherical crown as profiles of radius and height turned around the Y
    /// axis. The crown has a radius of 2.9 around a height of 5.4, so it begins at 2.5 and hides
    /// the top of the trunk at 3. The counts only coarsen the crown; the trunk keeps five sides.
    /// </summary>
    private static Mesh CreateTree(int sideCount, int ringCount)
    {
        var builder = new MeshBuilder { Color = new SKColor(0xFF5A4630) };
        builder.AddRoundShape(default, [new(.28f, 0), new(.2f, 3)], 5);
        builder.Color = new SKColor(0xFF7F9A3C);
        var profile = new Vector2[ringCount + 1];
        for (var i = 0; i <= ringCount; i++)
        {
            var angle = MathF.PI * i / ringCount;
            profile[i] = new(MathF.Sin(angle) * 2.9f, 5.4f - MathF.Cos(angle) * 2.9f);
        }
        // In floats, the sine of pi isn't quite 0. Setting both ends to 0 closes the crown exactly
        // on its axis.
        profile[0].X = profile[ringCount].X = 0;
        builder.AddRoundShape(default, profile, sideCount);
        builder.SmoothShading(80);
        for (var i = 0; i < builder.Count; i++)
        {
            // Darkens the tree towards its foot: .25 up to a height of 2.75, about .63 in the
            // middle of the crown, and 1 from 8 upwards.
            var vertex = builder.Vertices[i];
            builder.Vertices[i] = vertex with
            {
                AmbientLightFraction = Math.Clamp((vertex.Position.Y - 1) / 7, .25f, 1)
            };
        }
        return builder.Build("tree");
    }

    private static void AddGrandstand(Node root)
    {
        var builder = new MeshBuilder { Color = new SKColor(0xFFC9CCD2) };
        builder.AddBox(new(0, 2, 0), new(6, 4, 40));
        builder.Color = new SKColor(0xFFD0303A);
        builder.AddBox(new(-2, 11, 0), new(12, 1.2f, 42));
        builder.Color = new SKColor(0xFFE8E8EA);
        // Four pillars, at -18, -6, 6 and 18. They reach from 3.5 to 10.5 and so end inside the
        // stand below and the roof above, without gaps.
        for (var z = -18; z <= 18; z += 12) builder.AddBox(new(2, 7, z), new(.3f, 7, .3f));
        builder.Color = new SKColor(0xFFFFF3C4);
        // Set last, because it applies to the boxes added from here on: only the strip of light
        // under the roof's edge is a lamp.
        builder.Surface = SurfaceKind.Lamp;
        builder.AddBox(new(-7.9f, 10.1f, 0), new(.2f, .4f, 30));
        builder.BakeAmbientOcclusion(6);
        var grandstand = new Node("Stand", root).Add<MeshRenderer>();
        grandstand.Mesh = builder.Build("stand");
        grandstand.Material = new Material("Surface");
        grandstand.Node.Transform.Position = Line(70, 34);
        grandstand.Node.Transform.Rotation = Angles.GetLookRotation(Line(71, 34) - Line(70, 34));
    }

    /// <summary>
    /// Builds one half of the body as a grid of points, interpolated between the sections along the
    /// car and between the four points of each section, and then mirrors it. Level 0 has 31 rows of
    /// 16 points, level 1 has 13 of 7, and any other level 7 of 4, which are just the points of the
    /// table.
    /// </summary>
    private static Mesh Car(int level)
    {
        // Cross-sections of one half of the car, from nose to tail.
        // Each begins at the sill and ends in the middle of the roof.
        (float Z, Vector2[] Points)[] sections =
        [
            (2.4f, [new(.5f, .2f), new(.55f, .3f), new(.4f, .4f), new(0, .42f)]),
            (1.9f, [new(.85f, .12f), new(.92f, .4f), new(.75f, .6f), new(0, .62f)]),
            (.9f, [new(.9f, .12f), new(.95f, .5f), new(.8f, .78f), new(0, .84f)]),
            (.3f, [new(.9f, .12f), new(.95f, .55f), new(.7f, 1.02f), new(0, 1.12f)]),
            (-.6f, [new(.9f, .12f), new(.96f, .56f), new(.68f, 1.05f), new(0, 1.16f)]),
            (-1.5f, [new(.92f, .14f), new(1, .56f), new(.82f, .85f), new(0, .92f)]),
            (-2.3f, [new(.8f, .25f), new(.9f, .56f), new(.75f, .76f), new(0, .8f)]),
        ];
        var builder = new MeshBuilder { Color = SKColors.White, Gloss = .86f };
        var subdivisionCount = level == 0 ? 5 : level == 1 ? 2 : 1;
        var rows = (sections.Length - 1) * subdivisionCount + 1;
        var columnCount = 3 * subdivisionCount + 1;
        for (var row = 0; row < rows; row++)
        for (var column = 0; column < columnCount; column++)
        {
            Vector3 At(int section)
            {
                // The curve needs a neighbour on both sides; at nose and tail, the end section
                // serves as its own.
                section = Math.Clamp(section, 0, sections.Length - 1);
                var points = sections[section].Points;
                // The limit of 2 keeps the last column in the last span, with u = 1. With 5
                // subdivisions, column 7 gives k = 1 and u = .4.
                var k = Math.Min(column / subdivisionCount, 2);
                var u = column / (float)subdivisionCount - k;
                // Past the middle of the roof, the next point is the mirrored third one, so the
                // curve crosses the middle level and the two halves meet without a ridge. Before
                // the sill, the first point is repeated.
                Vector2 P(int i) => i > 3 ? points[2] with { X = -points[2].X } : points[Math.Max(i, 0)];
                return new(CatmullRom(P(k - 1), P(k), P(k + 1), P(k + 2), u), sections[section].Z);
            }

            var s = Math.Min(row / subdivisionCount, sections.Length - 2);
            var v = row / (float)subdivisionCount - s;
            var p0 = At(s - 1);
            var p1 = At(s);
            var p2 = At(s + 1);
            var p3 = At(s + 2);
            // The same curve as CatmullRom, written out for three dimensions. It passes through
            // the sections themselves: v = 0 gives p1 and v = 1 gives p2.
            var point = 0.5f * (2 * p1 + (p2 - p0) * v + (2 * p0 - 5 * p1 + 4 * p2 - p3) * v * v
                + (3 * p1 - p0 - 3 * p2 + p3) * v * v * v);
            // Glass is chosen per vertex by height and length. The middle of the roof, at 1.12 and
            // 1.16, stays painted. Even the coarsest level keeps two glass vertices in each half,
            // at heights of 1.02 and 1.05.
            var isGlass = point.Y > .86f && point.Y < 1.08f && point.Z < .8f && point.Z > -1.2f;
            builder.Color = isGlass ? new SKColor(20, 22, 28, 0) : SKColors.White;
            builder.Surface = isGlass ? SurfaceKind.Glass : SurfaceKind.Plain;
            builder.Point(point);
        }
        for (var row = 0; row + 1 < rows; row++)
        for (var column = 0; column + 1 < columnCount; column++)
        {
            var a = row * columnCount + column;
            builder.AddQuad(a, a + columnCount, a + columnCount + 1, a + 1);
        }
        // Mirroring comes first, so that shading and occlusion are worked out for the whole body
        // and not for an open half.
        builder.AddMirrorImage();
        builder.SmoothShading();
        builder.BakeAmbientOcclusion();
        return builder.Build("car");

        static Vector2 CatmullRom(Vector2 a, Vector2 b, Vector2 c, Vector2 d, float t) =>
            0.5f * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t * t * t);
    }

    private static Mesh CreateWheel(int sideCount)
    {
        var builder = new MeshBuilder { Color = new SKColor(30, 30, 33) };
        // The profile begins and ends on the axis, which closes both sides of the wheel. The steps
        // from .34 to .36 bevel its edges.
        builder.AddRoundShape(default,
            [new(0, -.16f), new(.34f, -.16f), new(.36f, -.12f), new(.36f, .12f), new(.34f, .16f), new(0, .16f)],
            sideCount);
        builder.SmoothShading();
        return builder.Build("wheel");
    }

    private static Mesh CreateShadowMesh()
    {
        var builder = new MeshBuilder { Color = new SKColor(0, 0, 0, 190) };
        // At .012, the patch lies just above the road at 0 and the painted lines at .01.
        builder.Mark(new(0, .012f, 0), new(1.45f, 0, 0), new(0, 0, 3.1f), softEdgeWidth: 0);
        return builder.Build("patch");
    }
}
