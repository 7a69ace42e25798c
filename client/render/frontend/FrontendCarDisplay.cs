using System.Numerics;
using Career;
using SkiaSharp;

/// <summary>The studio: a car on a polished floor, shown live behind a page or drawn into pictures.</summary>
public sealed partial class FrontendCarDisplay : Component
{
    public enum DisplayMode { Scene, Target, Reveal }

    public enum BackgroundType { Hidden, Default, Simple, Tutorial, ConceptCar }

    public enum BackdropType { Unused, HQ, Arena, Forest, Night, Desert, City, Harbour, Count }

    /// <summary>
    /// Pages with their own view of the car: its offset from the middle of the window, and the camera's distance.
    /// </summary>
    private static readonly (string Screen, Vector2 Place, float Zoom)[] CarViewsByScreen =
    [
        ("HomeScreen", new(-.2f, .02f), 11),
        ("GarageScreen", new(-.3f, .1f), 8.6f),
        ("LiveryScreen", new(0, .12f), 8.2f),
        ("LiveryStoreScreen", new(0, .12f), 8.2f),
        ("PlayerScreen", new(.42f, .24f), 11.5f),
        ("PartDesignSelectionScreen", new(-.6f, .1f), 15.5f),
        ("EngineUpgradeScreen", new(-.6f, .1f), 15.5f),
        ("TutorialChooseCarScreen", new(.06f, .02f), 7.2f),
        ("CreateLobbyScreen", new(-.42f, .06f), 9.4f),
        ("ExhibitionRaceScreen", new(-.4f, .04f), 10.6f),
        ("SponsorsScreen", new(-.34f, .04f), 9.8f),
        ("HireStaffScreen", new(-.3f, .14f), 9.8f),
        ("EventsSelectTeamScreen", new(-.32f, -.2f), 10.6f),
        ("ChampionshipPromotionScreen", new(-.59f, 0), 14),
    ];

    public PodiumDisplay podiumDisplay = null!;

    /// <summary>The studio itself; hidden while the podium is drawn.</summary>
    public Node frontendDisplay = null!;
    public FrontendCustomizedCar customizedCar = null!;
    public Node screenCameraParent = null!;
    public FrontendCamera sceneCamera = null!;
    public SideCamera sideCamera = null!;
    public SKColor backgroundMaskColor = SKColors.Transparent;
    public int loadingScreenSize = 1024;
    public MeshRenderer[] garageSigns = [];
    public Material[] signMaterials = [];

    /// <summary>The weather of each <see cref="BackgroundType"/>; null for rooms, which have none.</summary>
    public FrontendWeather?[] backgroundWeather = [];

    private readonly Dictionary<string, FrontendCamera> mScreenCameras = [];
    private FrontendCamera? mSelectedScreenCamera;
    private MeshRenderer mFloor = null!;
    private TeamGarage mGarage = null!;
    private GarageScenery mGarageScenery = null!;
    private BackdropType mBackdrop;
    private BackgroundType mSelectedBackground = BackgroundType.Default;
    private bool mIsSceneShown;
    private RenderTexture? mLoadingScreenTexture;

    /// <summary>The camera through which the car is shown live.</summary>
    public Camera camera => _revealRailCamera.Node.IsSelfActive
        ? revealCamera
        : (mSelectedScreenCamera ?? sceneCamera).Get<Camera>()!;
    public bool isLoadingScreenRendered => mLoadingScreenTexture != null;
    public RenderTexture? GetLoadingScreenTexture() => mLoadingScreenTexture;

    protected override void OnCreate()
    {
        frontendDisplay = new Node("FrontendDisplay", Node);
        customizedCar = new Node("CustomizedCar", frontendDisplay).Add<FrontendCustomizedCar>();
        mFloor = new Node("Floor", frontendDisplay).Add<MeshRenderer>();
        var floorMesh = new MeshBuilder();
        floorMesh.AddDisc(default, 14);
        mFloor.Mesh = floorMesh.Build("floor");
        mFloor.Material = new Material("StudioFloor") { Blending = Blending.Alpha };
        mFloor.IsVisibleInReflections = false;
        mFloor.CastsShadows = false;
        mGarage = new TeamGarage(frontendDisplay);
        mGarageScenery = new GarageScenery(frontendDisplay);
        backgroundWeather = [null, new Node("Weather", frontendDisplay).Add<FrontendWeather>()];
        CreateStudioLamps();
        podiumDisplay = new Node("Podium", Node, active: false).Add<PodiumDisplay>();

        sceneCamera = CreateOrbitCamera("SceneCamera", Node, default, 8.6f);
        CreateRevealCamera();
        screenCameraParent = new Node("ScreenCameras", Node);
        foreach (var (screen, position, zoom) in CarViewsByScreen)
            mScreenCameras[screen] = CreateOrbitCamera(screen, screenCameraParent, position, zoom);
        sideCamera = CreateStillCamera("SideCamera", 26).Node.Add<SideCamera>();
        sideCamera.Setup();
        podiumDisplay.Prepare(CreateStillCamera("PodiumCamera", 34));
    }

    private static FrontendCamera CreateOrbitCamera(string name, Node parent, Vector2 position, float zoom)
    {
        var node = new Node(name, parent, active: false);
        var camera = node.Add<Camera>();
        camera.FieldOfView = 31;
        camera.Atmosphere = Atmosphere.Showroom;
        camera.Order = -10;
        camera.Shift = position;
        camera.AntialiasedObjectBounds = (new(0, 0.76f, 0), new(1.2f, 0.73f, 3.1f));
        var orbitingCamera = node.Add<FrontendCamera>();
        orbitingCamera.playerControlled = true;
        orbitingCamera.zoom = zoom;
        orbitingCamera.minZoom = zoom - 1.6f;
        orbitingCamera.maxZoom = zoom + 2.4f;
        orbitingCamera.startingPitch = 8;
        orbitingCamera.startingYaw = 218;
        orbitingCamera.swingDirection = 218;
        orbitingCamera.targetOffset = new(0, 0.55f, 0);
        return orbitingCamera;
    }

    /// <summary>
    /// Creates a camera that only draws when asked, and without a background. It has
    /// its own light, because pictures on cards have to be brighter than the dark room.
    /// </summary>
    private Camera CreateStillCamera(string name, float fieldOfView)
    {
        var camera = new Node(name, Node).Add<Camera>();
        camera.FieldOfView = fieldOfView;
        camera.Enabled = false;
        camera.Clear = CameraBackground.Color;
        camera.ClearColor = backgroundMaskColor;
        camera.ReflectingFloorHeight = null;
        camera.Atmosphere = Atmosphere.Showroom with
        {
            Exposure = 0.88f, ZenithColor = Atmosphere.Showroom.ZenithColor * 2.1f,
            HorizonColor = Atmosphere.Showroom.HorizonColor * 2.1f, GroundColor = Atmosphere.Showroom.GroundColor * 2.1f
        };
        return camera;
    }

    /// <summary>Call once, when the studio has been loaded.</summary>
    public void Setup()
    {
        if (CarRenderManager.instance.GetPlayerLiveryData() is not { } livery) return;
        customizedCar.SetLivery(livery, true);
        PrerenderLoadingScreen(livery);
    }

    // ---- Live ----

    /// <param name="pixelRect">
    /// The part of the window that shows the car: x, y from below, width and height, as
    /// shares of the window, or in pixels if <paramref name="isViewportRect"/> is false.
    /// </param>
    public void ShowRealtime(BackgroundType background, bool setActiveScene, LiveryPropertiesEntry? livery,
        Vector4? pixelRect = null, bool isViewportRect = true)
    {
        mIsSceneShown = true;
        RefreshCameraSettings();
        SetMode(DisplayMode.Scene);
        UpdateCameraRect(pixelRect, isViewportRect);
        mBackdrop = BackdropType.Unused;
        SetBackground(background);
        if (livery == null) return;
        _nextLivery = null;
        customizedCar.SetLivery(livery, true);
    }

    public void ShowReveal(LiveryPropertiesEntry livery)
    {
        ShowRealtime(BackgroundType.Tutorial, true, livery);
        SetMode(DisplayMode.Reveal);
        Light();
    }

    public void HideRealtime()
    {
        EndVisualEffects();
        mIsSceneShown = false;
        sceneCamera.Node.SetActive(false);
        mSelectedScreenCamera?.Node.SetActive(false);
        mSelectedScreenCamera = null;
    }

    public void SetMode(DisplayMode mode)
    {
        if (mode == DisplayMode.Target) return;
        SelectScreenCamera(mode != DisplayMode.Reveal && UIManager.InstanceExists
            ? UIManager.instance.currentScreenName
            : "");
        if (mode != DisplayMode.Reveal) return;
        RevealFromDark();
        StartRevealCameraMove();
    }

    /// <summary>Switches to the page's own camera, or to the default camera if the page has none.</summary>
    private void SelectScreenCamera(string screen)
    {
        mSelectedScreenCamera?.Node.SetActive(false);
        mSelectedScreenCamera = mScreenCameras.GetValueOrDefault(screen);
        sceneCamera.Node.SetActive(mSelectedScreenCamera == null);
        if (mSelectedScreenCamera is not { } selected) return;

        // The player keeps his view of the car when he goes from the garage to the liveries and back.
        var other = screen switch
        {
            "GarageScreen" => "LiveryScreen",
            "LiveryScreen" => "GarageScreen",
            _ => "",
        };
        if (mScreenCameras.TryGetValue(other, out var last))
        {
            selected.startingPitch = last.pitch == 40 ? last.startingPitch : last.pitch;
            selected.startingYaw = last.yaw;
        }
        selected.Node.SetActive(true);
    }

    public void SetBackground(BackgroundType type)
    {
        mSelectedBackground = type;
        ShowBackdrop();
        mFloor.Node.SetActive(type is not (BackgroundType.Hidden or BackgroundType.Default));
        camera.Clear = type == BackgroundType.Simple ? CameraBackground.Color : CameraBackground.Sky;
        camera.ClearColor = SKColors.White;

        // In the garage, light comes from all sides, so the car casts no shadow, but has a dark
        // patch below it. The camera only turns a little, so that the garage's gate stays in view.
        var isInGarage = type == BackgroundType.Default;
        camera.HasShadows = !isInGarage;
        if (camera.Get<FrontendCamera>() is { } orbitingCamera) orbitingCamera.swingAngle = isInGarage ? 22 : 0;
        if (mIsSceneShown) Light();
    }

    public void UpdateCameraRect(Vector4? rect, bool isViewportRect = true)
    {
        var width = (float)World.Current.Width;
        var height = (float)World.Current.Height;
        if (rect is not { } r)
            camera.Viewport = new(0, 0, 1, 1);
        else
            camera.Viewport = isViewportRect ? r : new(r.X / width, r.Y / height, r.Z / width, r.W / height);
    }

    /// <summary>Sets the rain, from 0 (clear) to 1 (pouring), if the background has a sky.</summary>
    public void SetWeather(float value) => backgroundWeather.ElementAtOrDefault((int)mSelectedBackground)?.Setup(value);

    /// <summary>
    /// Returns the scenery that is shown behind the car during a championship
    /// series: from the team's own yard (series 0) to a harbour (series 6).
    /// </summary>
    public static BackdropType GetBackdropOfSeries(int series) =>
        (BackdropType)Math.Clamp(series + 1, (int)BackdropType.HQ, (int)BackdropType.Harbour);

    /// <summary>Sets the <see cref="BackdropType"/> behind the car until another page shows the car.</summary>
    public void SetBackdrop(int index)
    {
        mBackdrop = (BackdropType)index;
        ShowBackdrop();
    }

    private void ShowBackdrop()
    {
        var isInGarage = mIsSceneShown && mSelectedBackground == BackgroundType.Default;
        mGarage.Node.SetActive(isInGarage);
        if (!isInGarage)
        {
            mGarageScenery.Hide();
            return;
        }
        var team = UICharacterPortraitBody.PlayersStaffColours.Primary;
        mGarage.SetTeam(Game.IsActive() ? Game.instance.player.teamName : "", team);
        mGarageScenery.Show(place, team);
    }

    /// <summary>
    /// The scenery behind the car. If the page hasn't chosen one, it is the scenery of the team's current series.
    /// </summary>
    private BackdropType place => mBackdrop == BackdropType.Unused && Game.IsActiveAndComplete()
        ? GetBackdropOfSeries(Game.instance.player.playerChampionshipData.currentSeriesID)
        : mBackdrop;

    public void ToggleAllCameras(bool on) => camera.Node.SetActive(on && mIsSceneShown);

    /// <summary>
    /// Lets the floor reflect the car, except at low quality: what is reflected has to be drawn twice.
    /// </summary>
    public void RefreshCameraSettings()
    {
        float? floor = GraphicsQualitySettings.GetCurrentSetting() == QualityLevel.Low ? null : 0;
        foreach (var view in mScreenCameras.Values.Append(sceneCamera))
            view.Get<Camera>()!.ReflectingFloorHeight = floor;
    }

    public void RenderFrame() => camera.DrawNow();
    public static void PreloadVehicles() => FrontendCustomizedCar.PreloadVehicles();
    public bool CanEnableReflections() => mSelectedBackground == BackgroundType.Default;

    protected override void OnFrame()
    {
        UpdateVisualEffects();
        UpdateStudioLamps();
        if (mIsSceneShown) Light();
        var glowColour = customizedCar.paint?.Primary ?? SKColors.White;
        Material.GlobalValues.Set("_Glow",
            new Vector3(MathF.Pow(glowColour.Red / 255f, 2), MathF.Pow(glowColour.Green / 255f, 2),
                MathF.Pow(glowColour.Blue / 255f, 2)) * 0.9f);
    }

    /// <summary>
    /// Sets the light for the camera that shows the car. Also called when a page opens
    /// in the middle of a frame, because that frame is drawn before the next update.
    /// </summary>
    private void Light()
    {
        var atmosphere = mSelectedBackground == BackgroundType.Default
            ? GarageScenery.GetAtmosphere(place)
            : Atmosphere.Showroom;
        atmosphere = backgroundWeather.ElementAtOrDefault((int)mSelectedBackground)?.ApplyWeatherTo(atmosphere)
            ?? atmosphere;
        camera.Atmosphere = atmosphere with { Exposure = atmosphere.Exposure * GetRoomBrightness() };
    }

    // ---- Signs ----

    /// <summary>Hangs a picture on the walls of the player's garage; null takes it down.</summary>
    /// <param name="spriteRect">
    /// The part of the texture that is shown, in pixels (x, y, width, height); the whole texture if null.
    /// </param>
    public void ApplySignTextures(Texture? texture, Vector4? spriteRect = null)
    {
        if (garageSigns.Length == 0 && texture != null) BuildGarageSigns();
        foreach (var garageSign in garageSigns) garageSign.Node.SetActive(texture != null);
        if (texture == null) return;
        var part = spriteRect is { } r
            ? new Vector4(r.X / texture.Width, r.Y / texture.Height, r.Z / texture.Width, r.W / texture.Height)
            : new Vector4(0, 0, 1, 1);
        foreach (var material in signMaterials)
        {
            material.Set("_MainTex", texture);
            material.Set("_SpriteRect", part);
        }
    }

    private Sprite? mGarageSignSprite;
    private Texture? mGarageSignTexture;

    /// <summary>
    /// Hangs a sprite of the interface on the walls of the player's
    /// garage, in the size of the signs; null takes it down.
    /// </summary>
    public void ApplySignUITextures(Sprite? sprite)
    {
        const int size = 512, edgeWidth = 8;
        if (sprite == null || sprite == mGarageSignSprite)
        {
            ApplySignTextures(sprite == null ? null : mGarageSignTexture);
            return;
        }
        var previousTexture = mGarageSignTexture;
        mGarageSignSprite = sprite;
        mGarageSignTexture = Texture.CreateByDrawing(size, size, canvas =>
            sprite.Draw(canvas, ShapeUtility.At(edgeWidth, edgeWidth, size - 2 * edgeWidth, size - 2 * edgeWidth),
                SKColors.White), isTransparent: true);
        ApplySignTextures(mGarageSignTexture);
        previousTexture?.Dispose();
    }

    private void BuildGarageSigns()
    {
        var signMaterial = new Material("Surface") { Blending = Blending.Alpha };
        foreach (var keyword in new[] { "TEXTURED", "BLENDED", "LIT_FROM_INSIDE" })
            signMaterial.SetKeyword(keyword, true);
        signMaterial.Set("_Color", new Vector4(1, 1, 1, 1));
        signMaterials = [signMaterial];
        garageSigns =
        [
            .. TeamGarage.SignPositions.Select(place =>
            {
                var position = place.At;
                var rightOffset = place.Right * .85f;
                var up = Vector3.UnitY * .85f;
                var board = new MeshBuilder();
                board.AddFace(position - rightOffset + up, position + rightOffset + up, position + rightOffset - up,
                    position - rightOffset - up);
                var garageSign = new Node("Sign", mGarage.Node).Add<MeshRenderer>();
                garageSign.Mesh = board.Build("sign");
                garageSign.Material = signMaterial;
                garageSign.CastsShadows = false;
                return garageSign;
            })
        ];
    }

    // ---- Pictures ----

    private long mFrameNumberOfLatestPicture = -2;

    /// <summary>
    /// Whether another picture of a car may be drawn in this frame. Some pages show thirty pictures, and
    /// each takes a while. So only one is drawn per frame, or one in two frames while a car is shown live.
    /// </summary>
    public bool TryStartDrawingCarPicture()
    {
        if (Clock.FrameNumber < mFrameNumberOfLatestPicture + (mIsSceneShown ? 2 : 1)) return false;
        mFrameNumberOfLatestPicture = Clock.FrameNumber;
        return true;
    }

    /// <summary>Draws one livery from an angle. Without a graphics card the picture stays empty.</summary>
    public RenderTexture RenderViewAngle(SideCamera.Angles angle, LiveryPropertiesEntry livery, RenderTexture target,
        RenderTexture? shadowTarget = null, Vector3[]? frontWheels = null, Vector3[]? backWheels = null,
        bool blurWheels = false, int textureSize = FrontendCustomizedCar.LargeTextureSize, int number = 1,
        bool driver = true)
    {
        var background = mSelectedBackground;
        var active = Node.IsSelfActive;
        var shownLivery = customizedCar.livery;
        Node.SetActive(true);
        SetBackground(BackgroundType.Hidden);
        customizedCar.ShowLightSweepTransition(null, 0, 0);
        customizedCar.SetLivery(livery, false, textureSize: textureSize, number: number);
        var camera = sideCamera.Get<Camera>()!;
        sideCamera.SetTarget(customizedCar.carBounds, angle);
        sideCamera.RepositionCamera(sideCamera.CalculateDistance(customizedCar.carBounds, angle,
            target.Width / target.Height));
        camera.Target = target;
        customizedCar.ToggleDriver(driver);
        camera.DrawNow();
        customizedCar.ToggleDriver(false);
        for (var i = 0; i < 2; i++)
        {
            if (frontWheels != null) frontWheels[i] = camera.ToViewport(customizedCar.GetWheelPosition(i));
            if (backWheels != null) backWheels[i] = camera.ToViewport(customizedCar.GetWheelPosition(i + 2));
        }
        camera.Target = null;
        SetBackground(background);
        Node.SetActive(active);
        // If a page shows the car live, restore the livery that the car had before this picture was drawn.
        if (mIsSceneShown && shownLivery != null) customizedCar.SetLivery(shownLivery, true);
        UpdateCarLightSweep();
        return target;
    }

    /// <summary>Draws one livery from its front corner, without a driver.</summary>
    public void RenderThumbnail(RenderTexture target, RenderTexture? shadowTarget, LiveryPropertiesEntry livery) =>
        RenderViewAngle(SideCamera.Angles.RivalA, livery, target, shadowTarget, driver: false);

    private void PrerenderLoadingScreen(LiveryPropertiesEntry livery)
    {
        mLoadingScreenTexture ??= new RenderTexture(loadingScreenSize, loadingScreenSize);
        RenderThumbnail(mLoadingScreenTexture, null, livery);
    }

    private readonly Dictionary<(SideCamera.Angles, int Number), RenderTexture> mPrerenderedCarImages = [];

    /// <summary>
    /// The picture of the player's first or second car that is shown during a race; null if none was drawn.
    /// </summary>
    public RenderTexture? GetPrerenderedCarImage(SideCamera.Angles angle, int number) =>
        mPrerenderedCarImages.GetValueOrDefault((angle, number));

    /// <summary>
    /// The positions of both front wheels in the picture of the car's right side, as
    /// shares of the picture's size. The left wheel is hidden behind the right one.
    /// </summary>
    public Vector3[] frontWheelPositionsInImage { get; } = new Vector3[2];
    public Vector3[] backWheelPositionsInImage { get; } = new Vector3[2];

    /// <summary>
    /// Draws the pictures of the player's cars that the pages of a race show. Call before the circuit is loaded:
    /// it is in the same 3D world as the displayed car, and would appear in the background of the pictures.
    /// </summary>
    public void PrerenderCarsForRacePages(LiveryPropertiesEntry livery)
    {
        PrerenderLoadingScreen(livery);
        foreach (var (angle, number, width, height)
            in new[]
            {
                (SideCamera.Angles.Topdown, 1, 64, 128), (SideCamera.Angles.RightSide, 1, 340, 112),
                (SideCamera.Angles.RightSide, 2, 340, 112)
            })
        {
            if (!mPrerenderedCarImages.TryGetValue((angle, number), out var picture))
                mPrerenderedCarImages[(angle, number)] = picture = new RenderTexture(width, height, 2);
            if (angle == SideCamera.Angles.RightSide)
                RenderViewAngle(angle, livery, picture, frontWheels: frontWheelPositionsInImage,
                    backWheels: backWheelPositionsInImage,
                    textureSize: number == 1
                        ? FrontendCustomizedCar.LargeTextureSize
                        : FrontendCustomizedCar.PodiumTextureSize, number: number);
            else
                RenderViewAngle(angle, livery, picture);
        }
        CarRenderManager.instance.CleanupTextureCache(null);
    }

    /// <summary>Draws the podium: three cars side by side, the winner in the middle and in front.</summary>
    public void RenderPodium(RenderTexture target, LiveryPropertiesEntry? first, LiveryPropertiesEntry? second,
        LiveryPropertiesEntry? third)
    {
        var active = Node.IsSelfActive;
        Node.SetActive(true);
        frontendDisplay.SetActive(false);
        podiumDisplay.Render(target, first, second, third);
        frontendDisplay.SetActive(true);
        Node.SetActive(active);
    }
}
