/*
 * Runs the headquarters scene: it builds the factory, its land and its camera, and adjusts weather
 * and view in each frame. OnActivate calls Prepare, which calls Build the first time and again
 * when the team's colour or name has changed. Build starts the wall meshes as background work,
 * then gives HeadquartersBackground the current level and the nodes for finished buildings and
 * sites. LookAt sets a target that OnFrame glides towards. The helpers at the end add simple
 * shapes to a MeshBuilder and leave their colour set on it.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The team's factory in the evening, while people are still at work. Each level
/// adds a building; a crane and scaffolding stand where the next one will be.
/// </summary>
public sealed partial class FactoryScene : Component
{
    /// <summary>The position and size of the building that each level adds.</summary>
    private static readonly (Vector3 At, Vector3 Size)[] BuildingPositionsAndSizes =
    [
        (new(0, 0, 0), new(36, 9, 24)),
        (new(-31, 0, 3), new(20, 18, 20)),
        (new(6, 0, 31), new(46, 10, 20)),
        (new(33, 0, -1), new(22, 8, 20)),
        (new(-58, 0, -1), new(22, 15, 22)),
        (new(39, 0, 27), new(16, 12, 16)),
        (new(-56, 0, 29), new(22, 12, 22)),
        (new(-27, 0, 28), new(9, 36, 9)),
        (new(-50, 0, -44), new(48, 2, 24)),
        (new(-31, 0, -11.6f), new(19, 7, 9)),
    ];

    /// <summary>
    /// Counted from 1, so it means entry 6 of BuildingPositionsAndSizes. Distance compares the
    /// level with one less, because hqLevel is still 6 while level 7 is being built.
    /// </summary>
    private const int FactoryLevelWithSimulatorDome = 7;

    /// <summary>The light after sunset: the sun is behind the hills at the left, and the lamps are on.</summary>
    private static readonly Atmosphere EveningAtmosphere = Atmosphere.Dusk with
    {
        SunAzimuthDegrees = 13,
        SunElevationDegrees = 5.5f,
        Sun = new(6.6f, 3.1f, 1.9f),
        ZenithColor = new(.20f, .20f, .74f),
        HorizonColor = new(1.9f, .74f, .56f),
        GroundColor = new(.2f, .13f, .16f),
        HazeColor = new(.40f, .25f, .46f),
        HazeColorNearSun = new(4.2f, 1.7f, .6f),
        HazeDensity = .00045f,
        CloudCover = .3f,
        Exposure = .8f,
        SkyLightStrength = .52f,
        LampBrightness = .3f,
        HasMirroringGround = true,
    };

    private static readonly SKColor White = new(228, 226, 224),
        DarkGrey = new(62, 68, 92),
        RoofColour = new(104, 108, 128),
        Steel = new(150, 156, 172),
        Tarmac = new(70, 70, 82);

    /// <summary>
    /// Null until the first Build; Prepare takes that as the sign that nothing has been built yet.
    /// </summary>
    private HeadquartersBackground _background = null!;
    /// <summary>
    /// Together with _teamName, this records what the present meshes were built for. Prepare
    /// compares both with the current values.
    /// </summary>
    private SKColor _teamColour;
    private string _teamName = "";
    private FrontendCamera _orbitCamera = null!;
    private Vector3 _targetViewCentre;
    private FrontendWeather _weather = null!;
    private CVN_Fog _fog = null!;
    /// <summary>
    /// Entry i belongs to level i + 1 and is null if that level had not been reached when the scene
    /// was built. Null entries, and the empty array before the first Build, count as ready in
    /// areBuildingsReady.
    /// </summary>
    private Task<MeshBuilder>?[] _wallMeshes = [];

    /// <summary>The factory's scene; null until it has been shown once.</summary>
    public static FactoryScene? Current => SceneLoader.FindNode(UIHQSceneManager.HQ_SCENE)?.Get<FactoryScene>() is
        { camera: not null } scene
        ? scene
        : null;

    /// <summary>
    /// Set in Build. Current tests it for null to tell whether the scene has been built.
    /// </summary>
    public Camera camera { get; private set; } = null!;

    /// <summary>
    /// Whether the meshes of all finished buildings are ready, so that the factory can be shown without a delay.
    /// </summary>
    public bool areBuildingsReady =>
        !Array.Exists(_wallMeshes, static wallMeshTask => wallMeshTask is { IsCompleted: false });

    /// <summary>A point above the building that is under construction.</summary>
    public Vector3 ConstructionSiteTop =>
        BuildingPositionsAndSizes[
                Math.Clamp(Game.instance.headquarters.hqLevel, 1, BuildingPositionsAndSizes.Length - 1)] is var (
            sitePosition, size)
            ? sitePosition + new Vector3(0, size.Y + 4, 0)
            : default;

    /// <summary>How hard it rains, from 0 (dry) to 1 (heavy rain).</summary>
    public float RainStrength { get; set; }

    /// <summary>
    /// Can be called repeatedly, as it registers the scene if that hasn't been done. The
    /// HeadquartersBackground is added to the node before the FactoryScene, because Build fetches
    /// it from there.
    /// </summary>
    public static void RegisterScene()
    {
        if (!SceneLoader.IsRegistered(UIHQSceneManager.HQ_SCENE))
            SceneLoader.Register(UIHQSceneManager.HQ_SCENE,
                _ => new Node("Headquarters").Add<HeadquartersBackground>().Node.Add<FactoryScene>());
    }

    /// <summary>
    /// The weather sits on the scene's own node and not on a child, so it outlives the rebuilds in
    /// which Prepare destroys the children.
    /// </summary>
    protected override void OnCreate() => _weather = Node.Add<FrontendWeather>();

    protected override void OnActivate()
    {
        // Must come first, because Build creates _orbitCamera. The zoom is set again afterwards,
        // since an upgrade may have begun or ended without a rebuild.
        Prepare();
        _orbitCamera.zoom = Distance;
    }

    /// <summary>
    /// The camera's distance in metres. It is greater while the dome is
    /// being built, because the dome stands beside all other buildings.
    /// </summary>
    private static float Distance => Game.IsActive() && Game.instance.headquarters is
        { isUpgrading: true, hqLevel: FactoryLevelWithSimulatorDome - 1 }
        ? 222
        : 182;

    /// <summary>Moves the view to the given point between the buildings, smoothly or at once.</summary>
    public void LookAt(Vector3 target, bool isInstant)
    {
        // The view centre has a fixed height of 8 and lies a little to the side of the target:
        // (33, 0, -1) becomes (31, 8, -10).
        _targetViewCentre = new(target.X - 2, 8, target.Z - 9);
        if (!isInstant) return;
        // Jumping to the target leaves the Lerp in OnFrame no distance to cover; UpdatePosition
        // then moves the camera without waiting for the next frame.
        _orbitCamera.targetOffset = _targetViewCentre;
        RunFrameNow();
        _orbitCamera.UpdatePosition();
    }

    private void Prepare()
    {
        var colour = UICharacterPortraitBody.PlayersStaffColours.Primary;
        var name = Game.IsActive() ? Game.instance.player.teamName : "";
        if (_background != null && (colour, name) == (_teamColour, _teamName)) return;
        // Both values must be stored before Build runs, because the cars, vans, crew and crane
        // take their colour from _teamColour.
        _teamColour = colour;
        _teamName = name;
        // Loops over a copy, because destroying a child can change the list of children. Meshes
        // and textures are freed first, while the child still exists.
        foreach (var child in Node.Children.ToArray())
        {
            MeshAndTextureDisposer.Free(child);
            child.Destroy();
        }
        Build();
    }

    protected override void OnFrame()
    {
        // Rain below .4 counts as dry: .39 becomes 0, while .4 is passed on as it is. The fog uses
        // the same limit, so change both together.
        _weather.Setup(RainStrength < .4f ? 0 : RainStrength);

        // The fog is switched off while it rains, because rain has its own haze.
        _fog.Enabled = RainStrength < .4f;
        camera.Atmosphere = _weather.ApplyWeatherTo(EveningAtmosphere);
        // Covers a share of the remaining way in each frame, so the view slows down as it arrives:
        // with a Delta of 1/60 the share is 1/30. The limit of 1 keeps a long frame from
        // overshooting.
        _orbitCamera.targetOffset =
            Vector3.Lerp(_orbitCamera.targetOffset, _targetViewCentre, Math.Min(1, 2 * Clock.Delta));
    }

    private void Build()
    {
        _background = Node.Get<HeadquartersBackground>()!;
        // A function, so the level is read anew at each call. Until the headquarters has been
        // built in the tutorial, it reports level 0 and no upgrade.
        _background.state = () =>
            Game.instance.tutorialManager.hasBuiltHQ
                ? (Game.instance.headquarters.hqLevel, Game.instance.headquarters.isUpgrading)
                : (0, false);
        // The extra first entry stands for level 0, so the index equals the level. The others lie
        // at half the building's height: level 2 gives (-31, 9, 3).
        _background.hqBuildingCentres =
        [
            default,
            .. BuildingPositionsAndSizes.Select(buildingSite =>
                buildingSite.At + buildingSite.Size with { X = 0, Z = 0 } / 2)
        ];
        var factoryLevel = _background.state().Level;
        // Starts the walls before the land, so that they can be made while BuildLand works. At
        // level 3, entries 0 to 2 get a task and the rest stay null.
        _wallMeshes =
        [
            .. BuildingPositionsAndSizes.Select((_, level) =>
                level < factoryLevel ? BackgroundWork.Start(() => BuildWalls(level), first: true) : null)
        ];
        BuildLand();
        // Here, too, the index is the level, with an empty node for level 0. The buildings are
        // given as callbacks to CreateLazyNode.
        _background.hqLevels =
        [
            new Node("Nothing", Node), .. BuildingPositionsAndSizes.Select((buildingSite, i) =>
                CreateLazyNode($"Level {i + 1}", buildingSite.At, node => AddBuildingOfLevel(node, i)))
        ];
        // The first building has no site, so index 0 is the site of level 2 and the index is the
        // level to be reached minus 2. The names follow the level: "Site 2" to "Site 10".
        _background.hqUpgradingLevels =
        [
            .. BuildingPositionsAndSizes.Skip(1).Select((buildingSite, i) =>
                CreateLazyNode($"Site {i + 2}", buildingSite.At,
                    node => BuildConstructionSite(node, buildingSite.Size)))
        ];

        // Stays inactive until the camera, its controls and the fog are all set up.
        var cameraNode = new Node("Camera", Node, active: false);
        camera = cameraNode.Add<Camera>();
        camera.FieldOfView = 27;
        camera.Order = -10;
        camera.Shift = new(-.3f, -.2f);
        camera.ShouldSmoothAllEdges = true;
        _orbitCamera = cameraNode.Add<FrontendCamera>();
        _orbitCamera.playerControlled = true;
        _orbitCamera.zoom = Distance;
        // The limits must enclose both values of Distance, 182 and 222.
        _orbitCamera.minZoom = 120;
        _orbitCamera.maxZoom = 230;
        _orbitCamera.zoomSpeedModifier = 250;
        _orbitCamera.startingPitch = 11;
        // BuildWoods leaves out the trees on this side by the sine and cosine of the same angle; a
        // new yaw needs new factors there.
        _orbitCamera.startingYaw = 38;
        _orbitCamera.swingDirection = 38;
        _orbitCamera.minPitch = 7;
        _orbitCamera.swingAngle = 14;
        _fog = cameraNode.Add<CVN_Fog>();
        // The same colour as HazeColor in EveningAtmosphere, written out again; change both
        // together so that fog and haze match.
        _fog._FogColor = new(.40f, .25f, .46f);
        _fog._FogSunColor = EveningAtmosphere.HazeColorNearSun;
        _fog._Density = .0006f;
        cameraNode.SetActive(true);
    }

    // ---- Shapes ----

    /// <summary>Adds a box that stands on the given point.</summary>
    internal static void AddBox(MeshBuilder b, SKColor colour, Vector3 bottomMiddle, Vector3 size)
    {
        b.Color = colour;
        // The builder's box is placed by its centre, so the point is raised by half the height: a
        // box 3.6 high standing at 4 has its centre at 5.8.
        b.AddBox(bottomMiddle + new Vector3(0, size.Y / 2, 0), size);
    }

    /// <summary>
    /// Adds a flat pane to a wall: lit from behind, or dark glass. The given point is the middle of its lower edge.
    /// </summary>
    internal static void AddPane(MeshBuilder b, Vector3 bottomMiddle, Vector3 outward, float width, float height,
        SKColor colour, bool isLit = true)
    {
        // Half the pane's width, sideways along the wall; for an outward of -Z it points to +X.
        // The outward vector must be horizontal and of length 1, because a vertical one gives a
        // zero vector and a pane without area.
        var right = Vector3.Cross(outward, Vector3.UnitY) * width / 2;
        var topMiddle = bottomMiddle + new Vector3(0, height, 0);
        b.Color = colour;
        b.Surface = isLit ? SurfaceKind.Lamp : SurfaceKind.Glass;
        b.Gloss = isLit ? 0 : .9f;
        b.AddFace(topMiddle - right, topMiddle + right, bottomMiddle + right, bottomMiddle - right);
        // Surface and gloss stay set on the builder, so they are put back to keep the next shapes
        // from shining or looking like glass.
        b.Surface = SurfaceKind.Plain;
        b.Gloss = 0;
    }

    /// <summary>Adds a window. About half of the windows are lit.</summary>
    private static void AddWindow(MeshBuilder b, Vector3 bottomMiddle, Vector3 outward, float width, float height,
        int number)
    {
        // Mixes the number into a value from 0 to 8 without chance, so a window looks the same
        // after each rebuild. Values below 5 are lit: 14 gives 119 % 9 = 2, a lit window, and 3
        // gives 26 % 9 = 8, a dark one.
        var use = (number * 7 + number / 3 * 5 + number / 11) % 9;
        if (use < 5)
            AddPane(b, bottomMiddle, outward, width, height,
                use switch
                {
                    0 => new(246, 186, 112), 1 => new(222, 152, 88), 2 => new(178, 112, 72),
                    3 => new(250, 204, 140), _ => new(140, 86, 66)
                });
        else
            AddPane(b, bottomMiddle, outward, width, height, new(44, 52, 86), false);
    }

    internal static void AddWindows(MeshBuilder b, Vector3 bottomMiddle, Vector3 outward, float width, int floorCount,
        float high, float windowSpacing, int seed)
    {
        // Rounds down, but makes at least one window for a narrow wall. A width of 20 with a
        // spacing of 5 gives four, centred at -7.5, -2.5, 2.5 and 7.5; each is .3 narrower than
        // its share and sits .07 off the wall.
        var count = Math.Max(1, (int)(width / windowSpacing));
        var right = Vector3.Cross(outward, Vector3.UnitY);
        for (var floor = 0; floor < floorCount; floor++)
        for (var i = 0; i < count; i++)
            AddWindow(b,
                bottomMiddle + outward * .07f + right * ((i + .5f) / count - .5f) * width
                + new Vector3(0, floor * high + .45f, 0), outward, width / count - .3f, high - .95f,
                seed * 13 + floor * 17 + i * 3);
    }

    internal static void AddBeam(MeshBuilder b, SKColor colour, Vector3 from, Vector3 to, float thickness)
    {
        b.Color = colour;
        var part = new MeshBuilder { Color = colour };
        // The box is made along Z round the origin, then turned towards the end point and moved to
        // the middle. Turning must come before moving, or the beam would swing away from its
        // place. The two ends must differ, as their difference gives the direction.
        part.AddBox(default, new(thickness, thickness, Vector3.Distance(from, to)));
        b.Add(part,
            Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(to - from))
            * Matrix4x4.CreateTranslation((from + to) / 2));
    }

    internal static void AddLatticeBeam(MeshBuilder b, SKColor colour, Vector3 from, Vector3 to, float width)
    {
        var ahead = Vector3.Normalize(to - from);
        // For a nearly upright beam, such as the crane's mast, the cross product with the Y axis
        // would shrink to nothing and have no direction, so the X axis is used instead.
        var side = MathF.Abs(ahead.Y) > .9f ? Vector3.UnitX : Vector3.Normalize(Vector3.Cross(Vector3.UnitY, ahead));
        var up = Vector3.Cross(ahead, side);
        var (x, y) = (side * width / 2, up * width / 2);
        // The corners go round the square in order, so that the next index is a neighbouring
        // corner. The braces below rely on this.
        Vector3[] corners = [x + y, y - x, -x - y, x - y];
        foreach (var corner in corners) AddBeam(b, colour, from + corner, to + corner, .2f);
        // One step for each 1.3 widths, rounded down: the jib, 38 long and 1.3 wide, gets 22. A
        // beam shorter than one step gets no braces, and the divisions by steps aren't reached.
        var steps = (int)(Vector3.Distance(from, to) / width / 1.3f);
        for (var i = 0; i < steps; i++)
        {
            var a = Vector3.Lerp(from, to, i / (float)steps);
            var c = Vector3.Lerp(from, to, (i + 1) / (float)steps);
            // Each brace moves on by one corner, and the next step starts at the corner where it
            // ended: 0 to 1, then 1 to 2. The four braces of a step thus form four unbroken
            // spirals.
            for (var k = 0; k < 4; k++)
                AddBeam(b, colour, a + corners[(k + i) % 4], c + corners[(k + i + 1) % 4], .12f);
        }
    }
}
