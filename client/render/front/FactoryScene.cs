/*
 * Builds the factory from code: land, ten buildings, a building site for each but the first,
 * traffic and a camera. On activation Prepare compares the team's colour and name with those of
 * the last build, and runs Build again only if they differ. Sites, the switch in Piece and the
 * lists given to HeadquartersBackground share one order, so they must change together. Shapes
 * collect in a MeshBuilder, whose colour and kind stay set until changed, and Show turns it into a
 * node. In each frame OnFrame passes the rain on to the weather, the mist and the camera.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The team's factory in the evening, people still at work. Every level adds a piece; where the next one comes, a crane
/// turns over scaffolding.
/// </summary>
public sealed class FactoryScene : Component
{
    /// <summary>Where each level's piece stands and how much room it takes.</summary>
    private static readonly (Vector3 At, Vector3 Size)[] Sites =
    [
        (new(0, 0, 0), new(36, 9, 24)), (new(-31, 0, 3), new(20, 18, 20)), (new(6, 0, 31), new(46, 10, 20)), (new(33, 0, -1), new(22, 8, 20)),
        (new(-58, 0, -1), new(22, 15, 22)), (new(39, 0, 27), new(16, 12, 16)), (new(-56, 0, 29), new(22, 12, 22)), (new(-27, 0, 28), new(9, 36, 9)),
        (new(-50, 0, -44), new(48, 2, 24)), (new(-31, 0, -11.6f), new(19, 7, 9)),
    ];

    /// <summary>
    /// Counted from 1 like hqLevel, so the dome is entry 6 of Sites and is under construction while
    /// hqLevel is 6.
    /// </summary>
    private const int DomeLevel = 7;

    /// <summary>The sun has just gone behind the hills at the left; the lamps are on.</summary>
    private static readonly Atmosphere Evening = Atmosphere.Dusk with
    {
        SunAzimuth = 13, SunHeight = 5.5f, Sun = new(6.6f, 3.1f, 1.9f), Zenith = new(.20f, .20f, .74f), Horizon = new(1.9f, .74f, .56f), Ground = new(.2f, .13f, .16f),
        Haze = new(.40f, .25f, .46f), HazeSun = new(4.2f, 1.7f, .6f), HazeDensity = .00045f, Clouds = .3f, Exposure = .8f, SkyLight = .52f, Lamps = .3f, Mirrors = true,
    };

    private static readonly SKColor White = new(228, 226, 224), Dark = new(62, 68, 92), Roof = new(104, 108, 128), Steel = new(150, 156, 172), Tarmac = new(70, 70, 82);

    /// <summary>
    /// Null until the first Build; Prepare takes that as the sign that nothing stands yet.
    /// </summary>
    private HeadquartersBackground _background = null!;
    /// <summary>
    /// Colour and name of the last build. The meshes have them baked in, so a change of either
    /// needs a new build.
    /// </summary>
    private SKColor _team;
    private string _name = "";
    private FrontendCamera _orbit = null!;
    private FrontendWeather _weather = null!;
    private CVN_Fog _mist = null!;

    /// <summary>None until it has been shown once.</summary>
    public static FactoryScene? Current => Scenes.FindNode(UIHQSceneManager.HQ_SCENE)?.Get<FactoryScene>() is { camera: not null } scene ? scene : null;

    /// <summary>
    /// Null until the first Build, and replaced by each later one. Ask for it again after an
    /// activation instead of keeping it.
    /// </summary>
    public Camera camera { get; private set; } = null!;

    /// <summary>Over whatever is being built.</summary>
    public Vector3 SiteTop => Sites[Math.Clamp(Game.instance.headquarters.hqLevel, 1, Sites.Length - 1)] is var (at, size) ? at + new Vector3(0, size.Y + 4, 0) : default;

    /// <summary>0 to 1: dry, light rain or heavy rain.</summary>
    public float Rain { get; set; }

    public static void Register()
    {
        // HeadquartersBackground is added before this component, because Build fetches it from the
        // same node and relies on finding it. The check lets Register be called more than once.
        if (!Scenes.IsRegistered(UIHQSceneManager.HQ_SCENE)) Scenes.Register(UIHQSceneManager.HQ_SCENE, _ => new Node("Headquarters").Add<HeadquartersBackground>().Node.Add<FactoryScene>());
    }

    /// <summary>
    /// The weather sits on the scene's own node, not on a child, so it outlives the rebuilds in
    /// Prepare, which destroy the children.
    /// </summary>
    protected override void OnCreate() => _weather = Node.Add<FrontendWeather>();

    protected override void OnActivate()
    {
        Prepare();
        // Set on each activation, because Prepare often returns without building, while the
        // upgrade that Distance looks at may have begun or ended since.
        _orbit.zoom = Distance;
    }

    /// <summary>The dome comes beside everything that stands: one steps back to see its crane.</summary>
    private static float Distance => Game.IsActive() && Game.instance.headquarters is { isUpgrading: true, hqLevel: DomeLevel - 1 } ? 222 : 182;

    /// <summary>
    /// Brings the scene up to date with the player's team. Everything that hangs below this node is
    /// thrown away and built anew; nothing is recoloured in place.
    /// </summary>
    private void Prepare()
    {
        var colour = UICharacterPortraitBody.PlayersColours()?.Primary ?? Theme.Amber;
        var name = Game.IsActive() ? Game.instance.player.teamName : "";
        // The first test matters on the very first call: without it, a team whose colour and name
        // equal the initial field values would never get a factory.
        if (_background != null && (colour, name) == (_team, _name)) return;
        (_team, _name) = (colour, name);
        // Goes through a copy, since destroying a child takes it out of the list. Free comes
        // before Destroy, while the child is still whole.
        foreach (var child in Node.Children.ToArray())
        {
            CircuitResources.Free(child);
            child.Destroy();
        }
        Build();
    }

    protected override void OnFrame()
    {
        // Rain below .4 counts as dry and is passed on as 0. From .4 on the value goes through
        // unscaled, so the weather starts at .4 and not at 0. The mist below uses the same limit;
        // change both together.
        _weather.Setup(Rain < .4f ? 0 : Rain);

        // Rain brings its own haze.
        _mist.Enabled = Rain < .4f;
        // Starts from Evening each time and not from the camera's last atmosphere, so changes
        // can't pile up from frame to frame. When the mist is on, its late frame puts its own haze
        // on top of what is set here.
        camera.Atmosphere = _weather.Over(Evening);
    }

    private void Build()
    {
        _background = Node.Get<HeadquartersBackground>()!;
        // A callback, so the background reads the level at the moment it asks. Until the
        // tutorial's headquarters is built it gets level 0, which is the empty node in hqLevels.
        _background.state = () => Game.instance.tutorialManager.hasBuiltHQ ? (Game.instance.headquarters.hqLevel, Game.instance.headquarters.isUpgrading) : (0, false);
        // Entry 0 belongs to level 0. The others are the middle of each building at half its
        // height: the offices at (-31, 0, 3), 18 high, give (-31, 9, 3).
        _background.hqLevelCentres = [default, .. Sites.Select(site => site.At + site.Size with { X = 0, Z = 0 } / 2)];
        Land();
        // The empty node in front makes the index equal to the level: hqLevels[1] is the workshop,
        // Sites[0].
        _background.hqLevels = [new Node("Nothing", Node), .. Sites.Select((_, i) => Piece(i))];
        // There is no empty entry here, and the first building has no site. Entry 0 is therefore
        // the site of level 2, the one to show while level 1 is being upgraded.
        _background.hqUpgradingLevels = [.. Sites.Skip(1).Select(Site)];

        // Created switched off, so that the components on it are activated only by the SetActive
        // at the end, after their settings are in place.
        var eye = new Node("Camera", Node, active: false);
        camera = eye.Add<Camera>();
        (camera.FieldOfView, camera.Order, camera.Shift, camera.SmoothEdges) = (27, -10, new(-.3f, -.2f), (new(-8, 12, 6), new(75, 26, 60)));
        // The starting zoom is the same Distance that OnActivate sets again later; the limits of
        // 120 and 230 leave room for both of its values, 182 and 222.
        _orbit = eye.Add<FrontendCamera>();
        (_orbit.playerControlled, _orbit.zoom, _orbit.minZoom, _orbit.maxZoom) = (true, Distance, 120, 230);
        (_orbit.startingPitch, _orbit.startingYaw, _orbit.minPitch, _orbit.turnsWithin, _orbit.targetOffset) = (11, 38, 7, 14, new(-12, 8, 6));
        // The mist has the same colours as the haze of Evening but is denser, .0006 against
        // .00045.
        _mist = eye.Add<CVN_Fog>();
        (_mist._FogColor, _mist._FogSunColor, _mist._Density) = (new(.40f, .25f, .46f), Evening.HazeSun, .0006f);
        eye.SetActive(true);
    }

    // ---- Pieces ----

    private Node Piece(int level)
    {
        // The level counts from 0 here, as in Sites, while the node's name counts from 1. The
        // shape is built around the origin and the node moves it to its place, so each building
        // method can work with its size alone.
        var b = new MeshBuilder();
        var (at, size) = Sites[level];
        switch (level)
        {
            case 0: Workshop(b, size); break;
            case 1: Offices(b, size); break;
            case 2: Tunnel(b, size); break;
            case 3: Dock(b, size); break;
            case 4: Studio(b, size); break;
            case 5: EngineHouse(b, size); break;
            case 6: Dome(b, size); break;
            case 7: Tower(b, size); break;
            case 8: TestTrack(b, size); break;
            // Takes entry 9, the last one. A new entry in Sites needs its own case before this
            // one, or it becomes a second atrium.
            default: Atrium(b, size); break;
        }
        b.Smooth(30);
        b.DarkenCorners(5, rays: 20);
        var node = new Node($"Level {level + 1}", Node);
        node.Transform.LocalPosition = at;
        Show(node, "Walls", b, CircuitModel.Plain(2));
        if (level is 0 or 1) Name(node, level);
        // The antenna turns, so it can't be part of the walls' mesh and gets a node of its own
        // below the tower.
        if (level == 7) Antenna(node, size.Y);
        return node;
    }

    /// <summary>
    /// Makes one child node with one mesh and one material. It returns the renderer so that the
    /// caller can go on setting it up, as Land does with Mirrored.
    /// </summary>
    internal static MeshRenderer Show(Node parent, string name, MeshBuilder builder, Material material, bool shadows = true)
    {
        var part = new Node(name, parent).Add<MeshRenderer>();
        (part.Mesh, part.Material, part.CastsShadows) = (builder.Build(name), material, shadows);
        return part;
    }

    /// <summary>The team's name over the gate, its badge on the offices' roof.</summary>
    private void Name(Node piece, int level)
    {
        var board = new MeshBuilder { Occlusion = 1 };
        if (level == 0)
        {
            // The coloured band over the gates ends at z = -12.25, so the board at -12.35 hangs
            // just in front of it. It measures 18 by 1.9, a ratio of 9.47; the picture of 1024 by
            // 108 has nearly the same, so the letters aren't stretched.
            board.Face(new(-9, 8.4f, -12.35f), new(9, 8.4f, -12.35f), new(9, 6.5f, -12.35f), new(-9, 6.5f, -12.35f));
            // Dark letters on a light team colour, white ones on a dark colour, so that the name
            // can be read either way.
            var ink = _team.IsLight() ? new SKColor(24, 26, 34) : SKColors.White;
            Show(piece, "Name", board, CircuitModel.Pictured(TrackSigns.PaintSign(_name.ToUpperInvariant(), _team, ink, 1024, 108), 3, "LIT_FROM_INSIDE"), false);
            return;
        }
        // Stands on the roof at height 18, just in front of the two posts that Offices puts at z =
        // -9.2. If the offices change in height or depth, these fixed numbers must follow.
        board.Face(new(-4, 26, -9.4f), new(4, 26, -9.4f), new(4, 18, -9.4f), new(-4, 18, -9.4f));
        var logo = UICharacterPortraitBody.PlayersLogo();
        var paint = CircuitModel.Pictured(Texture.Paint(512, 512, canvas => LogoArt.Draw(canvas, logo, Shapes.At(16, 16, 480, 480)), transparent: true), 3, "LIT_FROM_INSIDE");
        paint.Keyword("CUTOUT", true);
        // The badge stands free above the roof, so the turning camera can also see it from behind.
        paint.TwoSided = true;
        Show(piece, "Badge", board, paint, false);
    }

    /// <summary>The first hall: saw-tooth roof, and a gate through which one sees the cars being built.</summary>
    private void Workshop(MeshBuilder b, Vector3 size)
    {
        // The front of each building looks towards -Z, where the road and the camera's starting
        // place are.
        var (w, h, d) = (size.X, size.Y, size.Z);
        Box(b, White, new(0, 0, 0), new(w, h, d));
        Box(b, _team, new(0, h - 2.7f, -d / 2 - .1f), new(w + .3f, 2.3f, .3f));
        for (var i = 0; i < 5; i++)
        {
            // Five teeth of equal width, 36 / 5 = 7.2. Each has its steep side at x0, 3.2 above
            // the wall, and slopes down to the wall's height at x1.
            var (x0, x1) = (-w / 2 + i * w / 5, -w / 2 + (i + 1) * w / 5);
            b.Color = Roof;
            b.Face(new(x0, h + 3.2f, d / 2), new(x1, h, d / 2), new(x1, h, -d / 2), new(x0, h + 3.2f, -d / 2));
            b.Color = Steel;
            // Closes the front gable, a triangle. Quad wants four corners, so the last one is
            // given twice. The next line does the same at the back, with the corners in the
            // opposite direction because it faces the other way.
            b.Quad(b.Point(new(x0, h + 3.2f, -d / 2)), b.Point(new(x1, h, -d / 2)), b.Point(new(x0, h, -d / 2)), b.Point(new(x0, h, -d / 2)));
            b.Quad(b.Point(new(x1, h, d / 2)), b.Point(new(x0, h + 3.2f, d / 2)), b.Point(new(x0, h, d / 2)), b.Point(new(x0, h, d / 2)));
            // Six windows in the steep side of each tooth, .06 in front of it. The number passed
            // last differs from pane to pane, so that lit and dark ones mix.
            for (var k = 0; k < 6; k++) Window(b, new(x0 - .06f, h + .3f, (k - 2.5f) * d / 6.2f), -Vector3.UnitX, d / 6.2f - .3f, 2.5f, i * 5 + k * 3);
        }
        // Three gates; behind them it is as bright as day.
        foreach (var x in (ReadOnlySpan<float>)[-11.5f, 0, 11.5f])
        {
            // Each gate is a stack of flat layers, each a little nearer to the viewer: the frame
            // ends .27 before the wall, the bright pane is at .3, the strip of light at .36 and
            // the silhouettes begin at .4. Layers at equal depth would flicker.
            Box(b, Dark, new(x, 0, -d / 2 - .12f), new(9.8f, 5.7f, .3f));
            Pane(b, new(x, 0, -d / 2 - .3f), -Vector3.UnitZ, 9, 5.2f, new(250, 186, 112));
            Pane(b, new(x, 4.3f, -d / 2 - .36f), -Vector3.UnitZ, 7, .3f, new(255, 250, 236));
            // A car on its stand, and somebody beside it.
            Box(b, new SKColor(86, 52, 44), new(x - .4f, .7f, -d / 2 - .5f), new(4.6f, .7f, .2f));
            Box(b, new SKColor(86, 52, 44), new(x + .6f, 1.3f, -d / 2 - .5f), new(1.5f, .5f, .2f));
            foreach (var wheel in (ReadOnlySpan<float>)[-2.1f, 1.6f]) Box(b, new SKColor(50, 32, 34), new(x + wheel, .35f, -d / 2 - .52f), new(.95f, .95f, .2f));
            Box(b, new SKColor(74, 42, 40), new(x + 3.4f, 0, -d / 2 - .5f), new(.5f, 1.75f, .2f));
        }
        Windows(b, new(-w / 2, 3, 0), -Vector3.UnitX, d - 2, 1, 3, 3, 7);
        Windows(b, new(w / 2, 3, 0), Vector3.UnitX, d - 2, 1, 3, 3, 3);
    }

    private void Offices(MeshBuilder b, Vector3 size)
    {
        var (w, h, d) = (size.X, size.Y, size.Z);
        Box(b, Dark, default, new(w, h, d));
        // Six slabs for five storeys, since the last one closes the top. They stand out half a
        // unit from the dark core on each side, so the windows lie between them.
        for (var floor = 0; floor <= 5; floor++) Box(b, White, new(0, floor * h / 5 - .25f, 0), new(w + 1, .5f, d + 1));
        foreach (var side in (ReadOnlySpan<Vector3>)[-Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitX, Vector3.UnitZ])
        {
            // Half the building's extent in the direction of this side. The width of the wall is
            // the other extent: a side that faces along Z is w wide.
            var half = side.X == 0 ? d / 2 : w / 2;
            Windows(b, side * half, side, (side.X == 0 ? w : d) - .6f, 5, h / 5, 2.4f, side.X == 0 ? 11 : 5);
        }
        Box(b, _team, new(0, h, 0), new(w + 1.4f, .9f, d + 1.4f));
        // The roof is smaller than the coloured band but .2 higher, so it shows inside the band
        // without sharing a surface with it.
        Box(b, Roof, new(0, h + .2f, 0), new(w, .9f, d));
        Box(b, Steel, new(5, h + .9f, 4), new(5, 2.2f, 6));
        Box(b, Steel, new(-4, h + .9f, 5), new(3, 1.4f, 3));
        // Posts that carry the badge added by Name.
        foreach (var x in (ReadOnlySpan<float>)[-2.6f, 2.6f]) Box(b, Dark, new(x, h, -9.2f), new(.25f, 3, .25f));
    }

    /// <summary>Air goes round in a closed loop of pipe, wide at the fan and narrow at the car.</summary>
    private void Tunnel(MeshBuilder b, Vector3 size)
    {
        // The loop has straights of 2 * half = 26 and bends with a radius of turn = 6. What is
        // taken off the size leaves room for the pipe's thickness.
        var (half, turn) = (size.X / 2 - 10, size.Z / 2 - 4);
        // A multiple of 7, so that the last ring, which lies on the first one, is also a coloured
        // one and the seam doesn't show.
        const int steps = 56, sides = 14;
        // The numbers of the pipe's points count from here, so the method also works on a builder
        // that already has points.
        var first = b.Count;
        for (var i = 0; i <= steps; i++)
        {
            var (at, ahead, share) = Loop(i % steps / (float)steps, half, turn);
            // The radius goes from 4.1 at a share of .25 down to 2.6 at .75. Squaring the cosine
            // term keeps the wide part short.
            var radius = 2.6f + 1.5f * MathF.Pow(.5f + .5f * MathF.Cos((share - .25f) * MathF.Tau), 2);
            // The horizontal direction at right angles to the pipe, pointing out of the loop:
            // travel along +X on the front straight gives -Z.
            var out1 = new Vector3(ahead.Z, 0, -ahead.X);
            var ring = i % 7 == 0;
            b.Color = ring ? _team : new SKColor(198, 200, 210);
            // One point more than there are sides: the last lies on the first, so each ring is
            // closed without wrapping its numbers.
            for (var j = 0; j <= sides; j++)
            {
                var (sin, cos) = MathF.SinCos(j * MathF.Tau / sides);
                // The middle of the pipe is 5 above the ground, which leaves .65 below the widest
                // possible ring, 4.1 + .25.
                b.Point(at + (out1 * cos + Vector3.UnitY * sin) * (radius + (ring ? .25f : 0)) + new Vector3(0, 5, 0));
            }
            if (i % 7 == 3) Box(b, Dark, at, new(1, 3, 1));
        }
        // Feet lie between the rings of points, so their numbers are counted.
        var places = new List<int>();
        for (var i = first; i < b.Count; i++) places.Add(i);
        var rings = new List<int>();
        for (int i = 0, at = first; i <= steps; i++)
        {
            rings.Add(at);
            // A ring takes 15 points, and the box of a foot behind it takes 24 more. Rings 0 to 3
            // begin at 0, 15, 30 and 45, but ring 4 at 84. This must match the loop above: a
            // different foot, or feet at other rings, would join the wrong points.
            at += sides + 1 + (i % 7 == 3 ? 24 : 0);
        }
        // Joins each ring with the next by 14 quads.
        for (var i = 0; i < steps; i++)
            for (var j = 0; j < sides; j++) b.Quad(rings[i] + j, rings[i] + j + 1, rings[i + 1] + j + 1, rings[i + 1] + j);

        Box(b, White, new(0, 0, -turn), new(17, 9, 9));
        Box(b, _team, new(0, 8, -turn), new(17.4f, 1.2f, 9.4f));
        Windows(b, new(0, 3.4f, -turn - 4.5f), -Vector3.UnitZ, 15, 1, 3, 2.4f, 2);
    }

    /// <summary>
    /// Returns the point at a share of the way round, a loop of two straights and two half circles,
    /// with the direction of travel there. It starts at the left end of the front straight and runs
    /// towards +X. With half 13 and turn 6 the way is 89.7 long; a share of .5 is 44.8, less 26 for
    /// the straight leaves the whole right bend, so the point is (13, 0, 6).
    /// </summary>
    private static (Vector3 At, Vector3 Ahead, float Share) Loop(float share, float half, float turn)
    {
        var length = 4 * half + MathF.Tau * turn;
        var way = share * length;
        if (way < 2 * half) return (new(-half + way, 0, -turn), Vector3.UnitX, share);
        // After each section its length is taken off, so that the next one can count from its own
        // start.
        way -= 2 * half;
        if (way < MathF.PI * turn)
        {
            var (sin, cos) = MathF.SinCos(way / turn);
            return (new(half + sin * turn, 0, -cos * turn), new(cos, 0, sin), share);
        }
        way -= MathF.PI * turn;
        if (way < 2 * half) return (new(half - way, 0, turn), -Vector3.UnitX, share);
        way -= 2 * half;
        // The left bend takes whatever remains. A share of 1 would end at the starting point, give
        // or take rounding; callers wrap to 0 instead, so that both ends match exactly.
        var (s, c) = MathF.SinCos(way / turn);
        return (new(-half - s * turn, 0, c * turn), new(-c, 0, -s), share);
    }

    /// <summary>Where the lorries are loaded for the next race.</summary>
    private void Dock(MeshBuilder b, Vector3 size)
    {
        var (w, h, d) = (size.X, size.Y, size.Z);
        Box(b, White, default, new(w, h, d));
        Box(b, _team, new(0, h - 1.2f, 0), new(w + .4f, 1.2f, d + .4f));
        Box(b, Roof, new(0, h - .4f, 0), new(w - .6f, .7f, d - .6f));
        for (var i = 0; i < 4; i++)
        {
            // Four gates at x = -7.8, -2.6, 2.6 and 7.8. Only the third is open and lit.
            var x = -w / 2 + 3.2f + i * 5.2f;
            Pane(b, new(x, .9f, -d / 2 - .1f), -Vector3.UnitZ, 3.8f, 4.2f, i == 2 ? new(255, 208, 140) : new(98, 104, 128), i == 2);
        }
        Box(b, Steel, new(0, 5.3f, -d / 2 - 1.2f), new(w, .25f, 2.6f));
        // A lorry reaches 7.9 behind its origin, so at 9 before the wall its tail ends 1.1 short
        // of it. The cab points away from the building.
        Lorry(b, new(-7.4f, 0, -d / 2 - 9));
        Lorry(b, new(3, 0, -d / 2 - 9));
    }

    private void Lorry(MeshBuilder b, Vector3 at)
    {
        Box(b, new SKColor(30, 32, 42), at + new Vector3(0, .6f, .4f), new(2.3f, .5f, 15));
        Box(b, _team, at + new Vector3(0, 1.1f, 2.2f), new(2.6f, 2.9f, 11.4f));
        // A stripe round the trailer, .02 larger on each side so that it isn't hidden in the
        // trailer's own surface.
        Box(b, White, at + new Vector3(0, 2.1f, 2.2f), new(2.64f, .5f, 11.44f));
        Box(b, White, at + new Vector3(0, .8f, -5.4f), new(2.5f, 2.9f, 2.4f));
        Pane(b, at + new Vector3(0, 2.2f, -6.65f), -Vector3.UnitZ, 2.2f, 1.1f, new(40, 46, 70), false);
        foreach (var x in (ReadOnlySpan<float>)[-.9f, .9f]) Pane(b, at + new Vector3(x, 1, -6.68f), -Vector3.UnitZ, .4f, .3f, new(255, 236, 190));
        foreach (var z in (ReadOnlySpan<float>)[-5.2f, 4.4f, 5.7f, 7])
            foreach (var x in (ReadOnlySpan<float>)[-1.12f, 1.12f]) Box(b, new SKColor(22, 22, 28), at + new Vector3(x, 0, z), new(.35f, 1, 1));
    }

    /// <summary>The designers sit in a round house of glass.</summary>
    private void Studio(MeshBuilder b, Vector3 size)
    {
        var (r, h) = (size.X / 2, size.Y);
        b.Color = Dark;
        // Lathe turns a profile of radius and height round the upright axis. This one is the dark
        // core behind the windows.
        b.Lathe(default, [new(r - 1.2f, 0), new(r - 1.2f, h)], 40);
        for (var floor = 0; floor <= 4; floor++)
        {
            b.Color = floor == 4 ? _team : White;
            // Each slab is .25 wider than the one below, so the house opens upwards. The fifth, in
            // the team's colour, is the roof.
            var (y, wide) = (floor * h / 4, r - .2f + floor * .25f);
            b.Lathe(new(0, y, 0), [new(wide - 2, -.3f), new(wide, -.3f), new(wide, .3f), new(0, .3f)], 40);
        }
        for (var floor = 0; floor < 4; floor++)
            for (var i = 0; i < 26; i++)
            {
                var (sin, cos) = MathF.SinCos(i * MathF.Tau / 26);
                var out1 = new Vector3(sin, 0, cos);
                // Flat windows .08 in front of the round core. At a radius of 9.88 each of the 26
                // has 2.39 of the circumference, so a width of 2.2 leaves a small gap between
                // neighbours.
                Window(b, out1 * (r - 1.12f) + new Vector3(0, floor * h / 4 + .5f, 0), out1, 2.2f, h / 4 - .9f, floor * 31 + i * 7);
            }
        b.Color = Leaf;
        // Begins at h + .3, the upper side of the top slab.
        b.Lathe(new(0, h + .3f, 0), [new(r - 2, 0), new(r - 3, .5f), new(0, .8f)], 24);
    }

    private static readonly SKColor Leaf = new(92, 118, 66);

    private void EngineHouse(MeshBuilder b, Vector3 size)
    {
        var (w, h, d) = (size.X, size.Y, size.Z);
        Box(b, new SKColor(150, 92, 82), default, new(w, h - 2, d));
        Box(b, Roof, new(0, h - 2, 0), new(w + .6f, .7f, d + .6f));
        Windows(b, new(0, 1.4f, -d / 2), -Vector3.UnitZ, w - 2, 2, 4, 2.8f, 4);
        Windows(b, new(-w / 2, 1.4f, 0), -Vector3.UnitX, d - 2, 2, 4, 2.8f, 9);
        for (var i = 0; i < 3; i++)
        {
            b.Color = Steel;
            // Three chimneys that get narrower up to a wider rim. Their foot is at the top of the
            // wall, inside the roof slab.
            b.Lathe(new(-4.5f + i * 4.5f, h - 2, 3), [new(1, 0), new(.9f, 9), new(1.1f, 9.1f), new(1.1f, 9.6f), new(.7f, 9.6f)], 12);
            b.Color = _team;
            // The coloured ring has to be wider than the chimney: at 6.4 that has narrowed to a
            // radius of .93, against 1.06 here.
            b.Lathe(new(-4.5f + i * 4.5f, h - 2, 3), [new(1.06f, 6.4f), new(1.04f, 7.4f)], 12);
        }
    }

    /// <summary>Drivers learn the next circuit here.</summary>
    private void Dome(MeshBuilder b, Vector3 size)
    {
        var r = size.X / 2;
        b.Color = White;
        // Nine points over a quarter circle, from (r, 2) at the foot to (0, size.Y) at the top.
        // The pattern only gives names to sine and cosine; it matches each time, so the default is
        // never taken.
        b.Lathe(default, [.. Enumerable.Range(0, 9).Select(i => MathF.SinCos(i * MathF.PI / 16) is var (sin, cos) ? new Vector2(cos * r, 2 + sin * (size.Y - 2)) : default)], 36);
        b.Lathe(default, [new(r + .5f, 0), new(r + .5f, 2.2f), new(r - .4f, 2.2f)], 36);
        b.Kind = SurfaceKind.Lamp;
        b.Color = _team;
        b.Lathe(default, [new(r + .56f, 1.2f), new(r + .56f, 1.7f)], 36);
        // The kind stays set in the builder, so without this whatever is added later would glow as
        // well.
        b.Kind = SurfaceKind.Plain;
    }

    private void Tower(MeshBuilder b, Vector3 size)
    {
        var (w, h) = (size.X, size.Y);
        Box(b, White, default, new(w - 3, h - 6, w - 3));
        Box(b, _team, new(0, 0, -w / 2 + 1.4f), new(1.6f, h - 6, .3f));
        // The cabin begins 2 below the end of the shaft, so no gap can open between them.
        Box(b, Dark, new(0, h - 8, 0), new(w, 5, w));
        // Windows on three sides; the back has none.
        foreach (var side in (ReadOnlySpan<Vector3>)[-Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitX]) Windows(b, side * w / 2 + new Vector3(0, h - 7.6f, 0), side, w - .4f, 1, 4.2f, 2, 1);
        Box(b, White, new(0, h - 3, 0), new(w + 1, .6f, w + 1));
        Box(b, Steel, new(0, h - 2.4f, 0), new(.25f, 9, .25f));
        Pane(b, new(0, h + 6.4f, -.2f), -Vector3.UnitZ, .5f, .5f, new(255, 70, 60));
    }

    /// <summary>Listens to the cars out on the test track, always round and round.</summary>
    private static void Antenna(Node tower, float height)
    {
        var dish = new MeshBuilder();
        Beam(dish, Steel, default, new(0, 1.6f, 0), .3f);
        Lattice(dish, Steel, new(-3.4f, 1.8f, 0), new(3.4f, 1.8f, 0), .7f);
        Box(dish, White, new(0, 1.1f, .45f), new(6.4f, 1.4f, .15f));
        dish.Smooth(30);
        var mast = new Node("Antenna", tower);
        // The roof slab of the tower ends at height - 2.4, so the antenna stands on it. Both
        // numbers must change together.
        mast.Transform.LocalPosition = new(2.2f, height - 2.4f, 2.2f);
        Show(mast, "Dish", dish, CircuitModel.Plain(2), false);
        mast.Add<AutoRotate>().velocity = 48;
    }

    /// <summary>Where new parts drive their first metres.</summary>
    private void TestTrack(MeshBuilder b, Vector3 size)
    {
        // Bends with a radius of 9 and straights of 24, from a size of 48 by 24.
        var (half, turn) = (size.X / 2 - size.Z / 2, size.Z / 2 - 3);
        for (var i = 0; i < 72; i++)
        {
            var (a, da, _) = Loop(i / 72f, half, turn);
            // The end of each piece is the start of the next. The modulo brings piece 71 back to
            // the first point, so the track closes.
            var (c, dc, _) = Loop((i + 1) % 72 / 72f, half, turn);
            var (oa, oc) = (new Vector3(da.Z, 0, -da.X), new Vector3(dc.Z, 0, -dc.X));
            Strip(Tarmac, -3, 3, .05f);
            // The kerb lies along the outer edge, a little higher than the tarmac so that the two
            // don't share a plane. 72 is even, so the two colours still alternate where the loop
            // closes.
            Strip(i % 2 == 0 ? White : _team, 3, 3.8f, .09f);

            void Strip(SKColor colour, float from, float to, float high)
            {
                b.Color = colour;
                var up = new Vector3(0, high, 0);
                b.Face(c + oc * from + up, c + oc * to + up, a + oa * to + up, a + oa * from + up);
            }
        }
    }

    private void Atrium(MeshBuilder b, Vector3 size)
    {
        var (w, h, d) = (size.X, size.Y, size.Z);
        for (var i = 0; i < 12; i++)
        {
            var x = -w / 2 + i * w / 12;
            for (var k = 0; k < 8; k++)
            {
                // The eight strips run over half an ellipse, from the front foot (angle 0) over
                // the ridge at height h to the back foot (angle π).
                var ((s0, c0), (s1, c1)) = (MathF.SinCos(k * MathF.PI / 8), MathF.SinCos((k + 1) * MathF.PI / 8));
                // One pane in four is dark, and the dark ones move up by one from bay to bay:
                // strips 0 and 4 in bay 0, 1 and 5 in bay 1. This gives slanting rows.
                var lit = (i * 3 + k) % 4 != 0;
                (b.Kind, b.Color) = lit ? (SurfaceKind.Lamp, new SKColor(214, 162, 104)) : (SurfaceKind.Glass, new SKColor(70, 78, 112));
                b.Face(new(x + .15f, s1 * h, -c1 * d / 2), new(x + w / 12, s1 * h, -c1 * d / 2), new(x + w / 12, s0 * h, -c0 * d / 2), new(x + .15f, s0 * h, -c0 * d / 2));
            }
        }
        b.Kind = SurfaceKind.Plain;
    }

    // ---- Sites ----

    /// <summary>A slab, the first floors in scaffolding, and a crane over it.</summary>
    private Node Site((Vector3 At, Vector3 Size) site, int index)
    {
        var (at, size) = site;
        var b = new MeshBuilder();
        // The shell reaches three quarters of the finished height, kept between 6 and 14. The
        // tower's 27 becomes 14 and gives four floors; the track's 1.5 becomes 6 and gives two.
        var (w, h, d) = (size.X, Math.Clamp(size.Y * .75f, 6, 14), size.Z);
        Box(b, new SKColor(150, 146, 142), default, new(w, .6f, d));
        var floors = (int)MathF.Ceiling(h / 4);
        for (var floor = 0; floor < floors; floor++)
        {
            // The top floor is only partly laid. Its slab is shifted to the left by half of what
            // is missing, so its left edge stays in line with the floors below.
            var reach = floor == floors - 1 ? .6f : 1;
            Box(b, new SKColor(168, 162, 156), new(-w * (1 - reach) / 2, floor * 4 + 3.6f, 0), new(w * reach - 2, .4f, d - 2));
            // Columns stand every 5 units, also where the top slab is still missing.
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5) Box(b, new SKColor(150, 146, 142), new(x, floor * 4, -d / 2 + 2), new(.6f, 3.6f, .6f));
            for (var x = -w / 2 + 2; x <= w / 2 - 2; x += 5) Box(b, new SKColor(150, 146, 142), new(x, floor * 4, d / 2 - 2), new(.6f, 3.6f, .6f));
            foreach (var x in (ReadOnlySpan<float>)[-w / 4, w / 5]) Pane(b, new(x, floor * 4 + 3, 0), -Vector3.UnitZ, 1.4f, .4f, new(255, 244, 214));
        }

        // Poles, boards and rails on the two sides that one sees first; their shadows would only flicker.
        b.Smooth(30);
        var node = new Node($"Site {index + 2}", Node);
        node.Transform.LocalPosition = at;
        Show(node, "Site", b, CircuitModel.Plain(2));
        // A second builder, because the scaffolding is shown without shadows and so needs a
        // renderer of its own.
        b = new();
        // The poles end 1.5 above the last floor. The highest rail is 1 above it, so it stays
        // below their ends.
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
        // Four braces, each climbing the full height over a quarter of the width, a little in
        // front of the poles.
        for (var i = 0; i < 4; i++) Beam(b, Steel, new((i / 4f - .5f) * w, 0, -d / 2 - 1.1f), new((i / 4f - .25f) * w, high, -d / 2 - 1.1f), .1f);
        b.Smooth(30);
        Show(node, "Scaffolding", b, CircuitModel.Plain(2), false);
        // The crane stands to the right of the building and clears the finished one by at least
        // 14: 32 for the offices, 50 for the tower, and 30 for low ones.
        Crane(node, new(w / 2 + 2.5f, 0, d / 4), Math.Max(30, size.Y + 14));
        return node;
    }

    private void Crane(Node site, Vector3 foot, float height)
    {
        // Mast and arm are separate meshes on separate nodes, since only the arm turns.
        var mast = new MeshBuilder();
        var paint = new SKColor(232, 226, 214);
        Box(mast, new SKColor(120, 118, 120), default, new(4, 1, 4));
        Lattice(mast, paint, default, new(0, height, 0), 1.6f);
        mast.Smooth(30);
        var node = new Node("Crane", site);
        node.Transform.LocalPosition = foot;
        Show(node, "Mast", mast, CircuitModel.Plain(2), false);

        // Built round the point where it sits on the mast, so that turning the node swings it
        // about the mast. The long end points to +Z, the counterweight to -Z.
        var arm = new MeshBuilder();
        Lattice(arm, paint, new(0, .8f, -8), new(0, .8f, 30), 1.3f);
        Box(arm, _team, new(0, -1.6f, 1.5f), new(1.8f, 2, 2));
        Box(arm, new SKColor(110, 108, 112), new(0, -1.8f, -7.4f), new(2, 2.6f, 2.4f));
        Beam(arm, Steel, new(0, 1.4f, 0), new(0, 6.5f, 0), .35f);
        foreach (var z in (ReadOnlySpan<float>)[-7.5f, 15, 27]) Beam(arm, Steel, new(0, 6.5f, 0), new(0, 1.4f, z), .12f);
        // The rope hangs 11 below the arm. With masts of 30 or more the load stays above the first
        // floors, which reach 16 at most.
        Beam(arm, Dark, new(0, .2f, 21), new(0, -11, 21), .12f);
        Box(arm, Steel, new(0, -11.6f, 21), new(.5f, .5f, 7));
        Pane(arm, new(0, 6.4f, -.2f), -Vector3.UnitZ, .6f, .6f, new(255, 70, 60));
        arm.Smooth(30);
        var jib = new Node("Jib", node);
        (jib.Transform.LocalPosition, jib.Transform.LocalEulerAngles) = (new(0, height, 0), new(0, 238, 0));
        Show(jib, "Arm", arm, CircuitModel.Plain(2), false);
        // Swings sets the angle anew in each frame, around the same 238 degrees as above.
        jib.Add<Swings>();
    }

    /// <summary>A crane's arm, slowly to and fro.</summary>
    private sealed class Swings : Component
    {
        /// <summary>
        /// Goes between 214 and 262 degrees; a full swing takes 2π / .12, about 52 units of
        /// Clock.Time. The angle comes from the time alone, so it doesn't depend on the frame rate.
        /// </summary>
        protected override void OnFrame() => Node.Transform.LocalEulerAngles = new(0, 238 + 24 * (float)Math.Sin(Clock.Time * .12), 0);
    }

    // ---- Land ----

    private void Land()
    {
        // A fixed seed gives the same land at each rebuild. Grass and trees draw from the same
        // sequence, so one more draw for the grass moves all the trees.
        var random = new Random(7);
        var grass = new MeshBuilder();
        const int cells = 40;
        for (var z = 0; z <= cells; z++)
            for (var x = 0; x <= cells; x++)
            {
                // Finer in the middle, out to the hills.
                var (u, v) = (x * 2f / cells - 1, z * 2f / cells - 1);
                // The cubic term packs the points towards the middle: the first step from there is
                // about 8 units wide, the last one before the edge about 74.
                var at = new Vector2(u * (.25f + .75f * u * u), v * (.25f + .75f * v * v)) * 620;
                var shade = .82f + random.NextSingle() * .18f;
                grass.Color = new SKColor((byte)(96 * shade), (byte)(144 * shade), (byte)(112 * shade));
                // Lies .06 below the yard so that the yard covers it. Beyond 120 from the middle
                // it sinks by .01 per unit, down to -7.6 in the corners.
                grass.Point(new(at.X, -.06f - Math.Max(0, at.Length() - 120) * .01f, at.Y), default, Vector3.UnitY);
            }
        for (var z = 0; z < cells; z++)
            for (var x = 0; x < cells; x++)
            {
                // Each row has cells + 1 points, so the point in the next row is 41 further on.
                // The grass points must be the first in the builder.
                var a = z * (cells + 1) + x;
                grass.Quad(a, a + cells + 1, a + cells + 2, a + 1);
            }
        Show(Node, "Grass", grass, CircuitModel.Plain(21), false).Mirrored = false;

        // The yard shines like the pit lane; a road leads to it.
        var yard = new MeshBuilder();
        void Slab(float left, float front, float right, float back) => yard.Face(new(left, 0, back), new(right, 0, back), new(right, 0, front), new(left, 0, front));
        // The three slabs meet edge to edge and don't overlap; at equal height, overlapping ones
        // would flicker.
        Slab(-46, -26, 50, 46);
        Slab(-74, -18, -46, 44);
        Slab(-20, -130, -11, -26);
        var stone = new Material("StudioFloor") { Order = 20 };
        stone.Keyword("OUTDOORS", true);
        Show(Node, "Yard", yard, stone, false).Mirrored = false;

        var kerbs = new MeshBuilder();
        // Two kerbs along the front edge of the yard, from -11 to 50 and from -46 to -20. The gap
        // between them is the width of the road.
        Box(kerbs, White, new(19.5f, 0, -26), new(61, .25f, .4f));
        Box(kerbs, White, new(-33, 0, -26), new(26, .25f, .4f));
        foreach (var x in (ReadOnlySpan<float>)[-20f, -11]) Box(kerbs, White, new(x, 0, -78), new(.35f, .2f, 104));
        // Nine lines for eight parking bays, 2.9 apart.
        for (var i = 0; i < 9; i++) Box(kerbs, White, new(-45 + i * 2.9f, .01f, -22.6f), new(.14f, .04f, 5));
        SKColor[] paints = [new(178, 60, 56), new(70, 98, 160), new(206, 204, 206), new(52, 56, 70), _team, new(150, 150, 160), new(196, 150, 70)];
        for (var i = 0; i < 8; i++)
        {
            // Two bays stay empty.
            if (i is 3 or 6) continue;
            // Half a bay to the right of the line with the same number, so the car stands in the
            // middle.
            var at = new Vector3(-43.5f + i * 2.9f, 0, -22.6f);
            Box(kerbs, paints[i % paints.Length], at + new Vector3(0, .3f, 0), new(1.9f, .7f, 4.3f));
            Box(kerbs, new SKColor(36, 40, 58), at + new Vector3(0, 1, .2f), new(1.6f, .5f, 2.2f));
            foreach (var x in (ReadOnlySpan<float>)[-.85f, .85f])
                foreach (var z in (ReadOnlySpan<float>)[-1.4f, 1.4f]) Box(kerbs, new SKColor(20, 20, 26), at + new Vector3(x, 0, z), new(.3f, .65f, .7f));
        }
        kerbs.Smooth(30);
        Show(Node, "Kerbs", kerbs, CircuitModel.Plain(3));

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
            // Each lamp gets a glow at its head and a wide, flat pool of light just above the
            // ground, where it doesn't sink into the yard.
            glow.Add(post, 7, new(1, .86f, .62f, .5f));
            pools.Add(post with { Y = .1f }, 26, new(1, .78f, .5f, .16f));
        }

        Vector3[] people = [new(-9, 0, -15), new(-8, 0, -15.6f), new(1, 0, -16), new(14, 0, -14.5f), new(22, 0, -15), new(23, 0, -14), new(29, 0, -17), new(-26, 0, -12), new(-24.6f, 0, -12.4f), new(-48, 0, -16), new(-50, 0, -15)];
        CircuitModel.BuildCrew(Node, [.. people.Select(at => (at, _team))]);

        Traffic();

        // Woods all round, none before the factory.
        var (round, firs) = (new List<Instance>(), new List<Instance>());
        // Counts only the trees that found a place; a rejected one is drawn again. Larger
        // forbidden areas therefore make the rest of the woods denser.
        while (round.Count + firs.Count < 560)
        {
            // The product of two random numbers leans towards 0, so more trees stand near the
            // inner limit of 62 than far out.
            var (angle, far) = (random.NextSingle() * MathF.Tau, 62 + random.NextSingle() * random.NextSingle() * 330);
            var at = new Vector2(MathF.Sin(angle) * far * 1.15f - 6, MathF.Cos(angle) * far + 6);
            // Keeps free the yard, the road and the side the camera looks from. The last test cuts
            // off all beyond 46 in that direction: .62 and .79 are sine and cosine of 38 degrees,
            // the starting yaw in Build, so they should change together.
            if (at.X is > -78 and < 56 && at.Y is > -56 and < 50 || at.X is > -27 and < -4 && at.Y < 0 || at.X * .62f + at.Y * .79f < -46) continue;
            var size = .75f + random.NextSingle() * .8f;
            var shade = .75f + random.NextSingle() * .35f;
            (random.NextSingle() < .62f ? firs : round).Add(new Instance(Matrix4x4.CreateScale(size) * Matrix4x4.CreateRotationY(angle * 9) * Matrix4x4.CreateTranslation(at.X, -.1f, at.Y), new(shade * .42f, shade * .5f, shade * .8f, 1)));
        }
        foreach (var (kind, places) in new[] { (Scenery.TreeKind.Round, round), (Scenery.TreeKind.Fir, firs) })
        {
            var trees = new Node($"{kind}Trees", Node).Add<InstancedRenderer>();
            (trees.Instances, trees.Mirrored) = ([.. places], false);
            trees.Levels = [new(CircuitModel.Tree(kind, 0), CircuitModel.Plain(20), 60), new(CircuitModel.Tree(kind, 1), CircuitModel.Plain(20), 30), new(CircuitModel.Tree(kind, 2), CircuitModel.Plain(20), 3)];
        }

        for (var line = 0; line < 3; line++)
        {
            var hills = new MeshBuilder { Color = line switch { 0 => new SKColor(54, 58, 66), 1 => new SKColor(62, 56, 82), _ => new SKColor(74, 62, 98) }, Occlusion = .8f };
            // Three rings, one behind the other, with radii of 430, 760 and 1090 and heights up to
            // 15, 42 and 69, so each can show above the one before.
            var (radius, height) = (430 + line * 330f, 15 + line * 27f);
            for (var i = 0; i < 90; i++)
            {
                var (a, c) = (Top(i), Top(i + 1));
                // The lower edge at -12 is below the lowest corner of the grass, so no gap shows
                // under the hills.
                hills.Quad(hills.Point(a), hills.Point(c), hills.Point(c with { Y = -12 }), hills.Point(a with { Y = -12 }));
            }
            var material = CircuitModel.Plain(25);
            material.TwoSided = true;
            Show(Node, "Hills", hills, material, false).Mirrored = false;

            Vector3 Top(int i)
            {
                var angle = MathF.Tau * (i % 90) / 90;
                // The waves add up to .5 at most, so the rise stays between 0 and 1. Their whole
                // numbers per turn make the ring close, and the line shifts them so that the three
                // ridges differ.
                var rise = .5f + .28f * MathF.Sin(angle * 4 + line * 1.3f) + .16f * MathF.Sin(angle * 11 + line * 2) + .06f * MathF.Sin(angle * 27 + line);
                return new(MathF.Sin(angle) * radius, height * rise, MathF.Cos(angle) * radius);
            }
        }
    }

    /// <summary>Somebody always comes or goes: along the road, and from gate to gate.</summary>
    private void Traffic()
    {
        // A chain from the end of the road to the gates; each point is joined only with its
        // neighbours.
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
            // An end has a single neighbour, so turning back must be possible there; in the middle
            // there is another way to go on.
            points[i].destinationType = ends ? Waypoint.WaypointType.Random : Waypoint.WaypointType.RandomNoRepeat;
            (points[i].delay, points[i].delayMin, points[i].delayMax, points[i].orientate) = (Waypoint.DelayType.Randomized, ends ? 0 : .3f, ends ? .2f : 2.5f, true);
        }
        // The start is an index into places and into points, so a van stands where its agent
        // begins.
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
            // Switched off until the agent knows its starting point and speed.
            var node = new Node("Van", Node, active: false);
            node.Transform.LocalPosition = places[start];
            Show(node, "Body", van, CircuitModel.Plain(3));
            var driver = node.Add<WaypointAgent>();
            (driver.originPoint, driver.speed) = (points[start], fast);
            node.SetActive(true);
        }
    }

    // ---- Shapes ----

    /// <summary>Stands on its place.</summary>
    internal static void Box(MeshBuilder b, SKColor colour, Vector3 foot, Vector3 size)
    {
        b.Color = colour;
        // The builder wants the middle of a box, so the foot is raised by half the height: a box 9
        // high at 0 has its middle at 4.5.
        b.Box(foot + new Vector3(0, size.Y / 2, 0), size);
    }

    /// <summary>Flat on a wall, standing on its place; lit from behind, or dark glass.</summary>
    internal static void Pane(MeshBuilder b, Vector3 foot, Vector3 outward, float width, float height, SKColor colour, bool lit = true)
    {
        // Half the width, sideways along the wall. The outward direction must be level and of
        // length 1: pointing straight up it would give zero here and a pane without area.
        var right = Vector3.Cross(outward, Vector3.UnitY) * width / 2;
        var top = foot + new Vector3(0, height, 0);
        (b.Color, b.Kind, b.Gloss) = (colour, lit ? SurfaceKind.Lamp : SurfaceKind.Glass, lit ? 0 : .9f);
        // Corners clockwise from the top left, as in the other faces. Kind and gloss are set back
        // afterwards but the colour isn't, so whoever adds a shape next must set its own.
        b.Face(top - right, top + right, foot + right, foot - right);
        (b.Kind, b.Gloss) = (SurfaceKind.Plain, 0);
    }

    /// <summary>Somebody is still there behind every other one.</summary>
    private static void Window(MeshBuilder b, Vector3 foot, Vector3 outward, float width, float height, int number)
    {
        // Mixes the number into 0 to 8 without chance, so the same windows are lit after each
        // rebuild. 0 to 4 are lit in different tones, the rest dark: number 5 gives 35 + 5 + 0 =
        // 40, remainder 4, lit; number 1 gives 7, dark.
        var use = (number * 7 + number / 3 * 5 + number / 11) % 9;
        if (use < 5) Pane(b, foot, outward, width, height, use switch { 0 => new(246, 186, 112), 1 => new(222, 152, 88), 2 => new(178, 112, 72), 3 => new(250, 204, 140), _ => new(140, 86, 66) });
        else Pane(b, foot, outward, width, height, new(44, 52, 86), false);
    }

    internal static void Windows(MeshBuilder b, Vector3 foot, Vector3 outward, float width, int floors, float high, float bay, int seed)
    {
        // As many windows as fit, but at least one, spread over the whole width: 19.4 with a bay
        // of 2.4 gives 8, each 2.425 apart and .3 narrower than that. They start .45 above the
        // floor and end .5 below the next.
        var (count, right) = (Math.Max(1, (int)(width / bay)), Vector3.Cross(outward, Vector3.UnitY));
        for (var floor = 0; floor < floors; floor++)
            for (var i = 0; i < count; i++)
                Window(b, foot + outward * .07f + right * ((i + .5f) / count - .5f) * width + new Vector3(0, floor * high + .45f, 0), outward, width / count - .3f, high - .95f, seed * 13 + floor * 17 + i * 3);
    }

    internal static void Beam(MeshBuilder b, SKColor colour, Vector3 from, Vector3 to, float thick)
    {
        b.Color = colour;
        var part = new MeshBuilder { Color = colour };
        // Laid along Z round the origin, then turned towards the target and moved to the middle
        // between both ends, in that order. The ends must differ, or there is no direction to turn
        // to.
        part.Box(default, new(thick, thick, Vector3.Distance(from, to)));
        b.Add(part, Matrix4x4.CreateFromQuaternion(Angles.Look(to - from)) * Matrix4x4.CreateTranslation((from + to) / 2));
    }

    internal static void Lattice(MeshBuilder b, SKColor colour, Vector3 from, Vector3 to, float wide)
    {
        var ahead = Vector3.Normalize(to - from);
        // For an upright lattice such as a mast the cross product with the Y axis would vanish, so
        // X is taken as the side.
        var side = MathF.Abs(ahead.Y) > .9f ? Vector3.UnitX : Vector3.Normalize(Vector3.Cross(Vector3.UnitY, ahead));
        var up = Vector3.Cross(ahead, side);
        var (x, y) = (side * wide / 2, up * wide / 2);
        Vector3[] corners = [x + y, y - x, -x - y, x - y];
        foreach (var corner in corners) Beam(b, colour, from + corner, to + corner, .2f);
        // Each step is about 1.3 times as long as the lattice is wide: the crane's arm, 38 long
        // and 1.3 wide, gets 22. A very short one gets none and keeps only its four long beams.
        var steps = (int)(Vector3.Distance(from, to) / wide / 1.3f);
        for (var i = 0; i < steps; i++)
        {
            var (a, c) = (Vector3.Lerp(from, to, i / (float)steps), Vector3.Lerp(from, to, (i + 1) / (float)steps));
            // Each brace goes to the next corner, and the following step begins where it ended, so
            // four braces wind round the lattice without a break.
            for (var k = 0; k < 4; k++) Beam(b, colour, a + corners[(k + i) % 4], c + corners[(k + i + 1) % 4], .12f);
        }
    }
}
