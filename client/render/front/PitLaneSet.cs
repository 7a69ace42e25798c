/*
 * Builds a pit lane out of meshes and lights that hang from one node, laid out around the car's
 * place at the origin. The constructor makes the fixed scenery once: ground, rival garages, pit
 * wall, stand and hills. The player's own garage, sign and crew stay empty until SetOwner is
 * called, which replaces them whenever the name or colour changes. Player and rivals share the
 * same garage geometry, which Place moves from garage coordinates into those of the set.
 */
using System.Numerics;
using SkiaSharp;
using Matrix4x4 = System.Numerics.Matrix4x4;

/// <summary>The pit lane on the evening before a race: where the player's car waits while nobody drives.</summary>
internal sealed class PitLaneSet
{
    /// <summary>
    /// Distances from the origin along x. The doors lie on the negative side, at x = -15, the pit
    /// wall and the stand on the positive side, at 9 and 32.
    /// </summary>
    private const float Door = 15, Wall = 9, Stand = 32;

    /// <summary>The player's garage is a little behind the car, so that its sign stands in the picture.</summary>
    private const float OwnGarage = -16, Spacing = 26;
    /// <summary>
    /// Own is the player's slot in the row. Slot i lies at z = OwnGarage + (i - Own) * Spacing, so
    /// the row runs from -94 for slot 0 to 62 for slot 6, with slot 3 at -16.
    /// </summary>
    private const int Own = 3, Garages = 7;

    /// <summary>Beside the player's door and on the wall behind it.</summary>
    public static readonly Vector3[] SignPlaces = [new(.1f - Door, 2.4f, OwnGarage - 11.2f), new(.1f - Door, 2.4f, OwnGarage + 11.2f), new(-8.8f - Door, 2.4f, OwnGarage)];

    /// <summary>The sun has almost gone and looks along the pit lane.</summary>
    public static readonly Atmosphere Evening = Atmosphere.Dusk with
    {
        SunAzimuth = 186, SunHeight = 7, Sun = new(7.4f, 3.5f, 1.5f), Zenith = new(.16f, .17f, .50f), Horizon = new(1.02f, .52f, .50f),
        Ground = new(.17f, .11f, .14f), Haze = new(.62f, .36f, .44f), HazeSun = new(2.6f, 1.15f, .42f), HazeDensity = .0011f, Clouds = .5f, Exposure = .74f, SkyLight = .44f,
        Mirrors = true,
    };

    public readonly Node Node;

    /// <summary>Mechanics before the player's door, out of the way of whoever walks round the car: where, and where they look.</summary>
    private static readonly (Vector3 At, Vector3 Towards)[] Crew =
    [
        (new(1.6f - Door, 0, OwnGarage + 6.8f), default), (new(1.1f - Door, 0, OwnGarage + 7.9f), new(-Door, 0, OwnGarage + 6)),
        (new(-2.6f - Door, 0, OwnGarage - 1.5f), new(-5 - Door, 0, OwnGarage - 4)), (new(-3.4f - Door, 0, OwnGarage + 2.8f), default),
        (new(.9f - Door, 0, OwnGarage - 7.4f), new(0, 0, OwnGarage)),
    ];

    /// <summary>
    /// These have no mesh or material until the first SetOwner. Later calls swap their contents and
    /// keep the nodes.
    /// </summary>
    private readonly MeshRenderer _front, _sign;
    private Node? _crew;
    /// <summary>
    /// Starts with a null name, so the first SetOwner with a real name gets past the comparison
    /// there.
    /// </summary>
    private (string, SKColor) _owner;

    public PitLaneSet(Node parent)
    {
        Node = new Node("PitLane", parent);

        // The car stands a little across the lane, so that the building leads the eye into the evening.
        Node.Transform.LocalEulerAngles = new(0, 14, 0);
        Ground();
        Building();
        Opposite();
        (_front, _sign) = (Part("OwnGarage"), Part("OwnSign"));
        _sign.Mirrored = _front.Mirrored = true;

        // The light of the open door falls on the car.
        var lamp = new Node("DoorLight", Node).Add<Light>();
        (lamp.Kind, lamp.Color, lamp.Intensity, lamp.Range) = (LightKind.Point, new Vector3(1, .80f, .58f), 4.6f, 19);
        lamp.Node.Transform.LocalPosition = new(-6.5f, 4.4f, 1.5f);
        var inside = new Node("GarageLight", Node).Add<Light>();
        (inside.Kind, inside.Color, inside.Intensity, inside.Range) = (LightKind.Point, new Vector3(1, .84f, .62f), 4.2f, 15);
        inside.Node.Transform.LocalPosition = new(-4.5f - Door, 3.3f, OwnGarage);
    }

    /// <summary>Name and colour over the door behind the car.</summary>
    public void SetOwner(string name, SKColor colour)
    {
        if (_owner == (name, colour)) return;
        _owner = (name, colour);
        // Each change builds new meshes and paints a new sign texture, so the previous ones are
        // disposed of before their references are overwritten. On the first call there is nothing
        // to dispose of yet.
        _front.Mesh?.Dispose();
        _sign.Mesh?.Dispose();
        _sign.Material?.GetTexture("_MainTex")?.Dispose();
        var (body, sign) = Garage(OwnGarage, colour);
        (_front.Mesh, _front.Material) = (body.Build("garage"), CircuitModel.Plain(2));
        (_sign.Mesh, _sign.Material) = (sign.Build("sign"), SignOf(name, colour));
        _crew?.Destroy();
        _crew = new Node("Crew", Node);
        // BuildCrew is given positions and colours but no directions. The loop below therefore
        // overwrites the matrices, and relies on instance i belonging to Crew[i].
        var (people, kits) = CircuitModel.BuildCrew(_crew, [.. Crew.Select(one => (one.At, colour))]);
        for (var i = 0; i < Crew.Length; i++)
        {
            var (at, towards) = Crew[i];
            // Turn first, then move to the spot, then apply the set's own transform. A default
            // Towards is the origin, so that mechanic looks at the car. The set's transform is
            // baked in here: if Node moves later, the crew's matrices don't follow until they are
            // rebuilt.
            var place = Matrix4x4.CreateFromQuaternion(Angles.Look(towards - at)) * Matrix4x4.CreateTranslation(at) * Node.Transform.World;
            (people.Instances[i], kits.Instances[i]) = (new(place, people.Instances[i].Tint), new(place));
        }
    }

    private MeshRenderer Part(string name) => new Node(name, Node).Add<MeshRenderer>();

    /// <summary>
    /// Fixed scenery casts no shadows. The player's garage and sign come straight from Part and
    /// keep the renderer's default.
    /// </summary>
    private void Add(string name, MeshBuilder builder, Material material, bool mirrored = false)
    {
        var part = Part(name);
        (part.Mesh, part.Material, part.Mirrored, part.CastsShadows) = (builder.Build(name), material, mirrored, false);
    }

    private void Ground()
    {
        var ground = new MeshBuilder();
        ground.Disc(default, 400, 24);
        var material = new Material("StudioFloor") { Order = 20 };
        material.Keyword("OUTDOORS", true);
        Add("Ground", ground, material);
    }

    /// <summary>x leads into the garages, z along the lane.</summary>
    private static Matrix4x4 Place(float z) => new(-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -Door, 0, z, 1);

    /// <summary>
    /// Both meshes come back already placed in the set, so callers must not apply Place again. The
    /// sign is separate because its painted picture needs a material of its own.
    /// </summary>
    private static (MeshBuilder Body, MeshBuilder Sign) Garage(float z, SKColor colour)
    {
        var part = new MeshBuilder();
        CircuitModel.Garage(part, colour);
        part.Smooth(30);
        var body = new MeshBuilder();
        body.Add(part, Place(z));
        var letters = new MeshBuilder { Occlusion = 0.95f };
        // Place mirrors x, so positive x leads into the garage and negative x towards the lane.
        // Here -0.16 becomes 0.16 - 15 = -14.84, just in front of the door.
        CircuitModel.Sign(letters, -0.16f, 4.75f, 3.62f, 9.2f, -1);
        var sign = new MeshBuilder();
        sign.Add(letters, Place(z));
        return (body, sign);
    }

    private static Material SignOf(string name, SKColor colour)
    {
        // Weighted brightness, from 0 to 2550, picks readable letters. Pure red gives 765 and gets
        // white ink, pure green gives 1530 and gets dark ink.
        var ink = colour.Red * 3 + colour.Green * 6 + colour.Blue > 1300 ? new SKColor(24, 26, 34) : SKColors.White;
        return CircuitModel.Pictured(TrackSigns.PaintSign(name.ToUpperInvariant(), colour, ink, 1024, 64), 3, "LIT_FROM_INSIDE");
    }

    private void Building()
    {
        var body = new MeshBuilder();
        var glass = new MeshBuilder { Color = new SKColor(255, 214, 150), Kind = SurfaceKind.Lamp };
        for (var i = 0; i < Garages; i++)
        {
            var z = OwnGarage + (i - Own) * Spacing;
            var pane = new MeshBuilder { Color = new SKColor(38, 40, 70), Kind = SurfaceKind.Glass, Gloss = 0.9f };
            // The length of 26 equals Spacing, so neighbouring panes meet without a gap. Change
            // both together.
            pane.Box(new(1.4f, 6.6f, 0), new(0.2f, 3, 26));
            body.Add(pane, Place(z));
            // The player's slot gets its pane but no garage, because SetOwner supplies that.
            if (i == Own) continue;
            // Indexed by slot, so the rival at index 3 gets no garage here.
            var team = Career.Rivals.All[i];
            var colour = SKColor.Parse(team.Primary);
            var (garage, sign) = Garage(z, colour);
            body.Add(garage, Matrix4x4.Identity);
            Add("Sign", sign, SignOf(team.Name, colour), mirrored: true);
        }
        Add("Garages", body, CircuitModel.Plain(2), mirrored: true);
    }

    /// <summary>The pit wall, the straight behind it, a full stand and the land.</summary>
    private void Opposite()
    {
        var wall = new MeshBuilder { Color = new SKColor(214, 216, 224) };
        wall.Box(new(Wall, 0.5f, 0), new(0.4f, 1, 320));
        // Colour and kind apply to the boxes added after them, so the order of these lines decides
        // how each box looks.
        wall.Color = new SKColor(70, 74, 90);
        wall.Box(new(Stand + 12.6f, 5, 0), new(0.5f, 14, 180));
        wall.Box(new(Stand + 6, 12.4f, 0), new(15, 0.3f, 182));
        wall.Box(new(Stand - 0.4f, 1, 0), new(0.4f, 2.4f, 180));
        for (var z = -90; z <= 90; z += 30) wall.Box(new(Stand + 1.4f, 7, z), new(0.4f, 10.6f, 0.4f));
        wall.Kind = SurfaceKind.Lamp;
        wall.Color = new SKColor(255, 244, 220);
        for (var z = -84; z <= 84; z += 12) wall.Box(new(Stand + 2, 12.1f, z), new(0.5f, 0.12f, 3));
        Add("PitWall", wall, CircuitModel.Plain(3), mirrored: true);

        var boards = new MeshBuilder { Occlusion = 0.9f };
        for (var i = 0; i < 26; i++)
        {
            // Boards are 7.6 long at steps of 8, which leaves gaps of 0.4. The rows of the painted
            // picture repeat in turn.
            var (z, row) = (-104 + i * 8f, i % TrackSigns.Boards);
            var (top, foot) = (row / (float)TrackSigns.Boards, (row + 1) / (float)TrackSigns.Boards);
            // The wall's face is at Wall - 0.2. The boards stand 0.02 in front of it, so that the
            // surfaces don't coincide.
            boards.Face(new(Wall - 0.22f, 0.92f, z + 7.6f), new(Wall - 0.22f, 0.92f, z), new(Wall - 0.22f, 0.1f, z), new(Wall - 0.22f, 0.1f, z + 7.6f), new(0, top), new(1, foot));
        }
        Add("Boards", boards, CircuitModel.Pictured(TrackSigns.PaintBoards(), 3), mirrored: true);

        var crowd = new MeshBuilder { Occlusion = 0.7f };
        // Six sloping faces fill the seven posts' spans: the last starts at z = 60 and ends at 90.
        for (var z = -90f; z < 90; z += 30)
            crowd.Face(new(Stand + 12, 9, z + 30), new(Stand + 12, 9, z), new(Stand, 2.1f, z), new(Stand, 2.1f, z + 30));
        Add("Crowd", crowd, CircuitModel.Pictured(TrackSigns.PaintCrowd(), 4, "STIRS"));

        // Hills all round, one line behind the other.
        for (var line = 0; line < 2; line++)
        {
            var hills = new MeshBuilder { Color = line == 0 ? new SKColor(58, 50, 66) : new SKColor(74, 62, 84), Occlusion = 0.8f };
            var (radius, height) = (330 + line * 420f, 26 + line * 52f);
            for (var i = 0; i < 72; i++)
            {
                var (a, b) = (Top(i), Top(i + 1));
                // The lower edge lies below the ground, so no gap shows under the hills.
                hills.Quad(hills.Point(a), hills.Point(b), hills.Point(b with { Y = -2 }), hills.Point(a with { Y = -2 }));
            }
            var material = CircuitModel.Plain(25);
            material.TwoSided = true;
            Add("Hills", hills, material);

            Vector3 Top(int i)
            {
                // The remainder makes point 72 equal point 0, which closes the ring.
                var angle = MathF.Tau * (i % 72) / 72;
                // Stays between 0.1 and 1, so the ridge never sinks to the ground. Whole multiples
                // of the angle keep the waves continuous round the ring, and line shifts them so
                // that the two ridges differ.
                var rise = 0.55f + 0.25f * MathF.Sin(angle * 5 + line) + 0.2f * MathF.Sin(angle * 11 + line * 2);
                return new(MathF.Sin(angle) * radius, height * rise, MathF.Cos(angle) * radius);
            }
        }
    }
}
