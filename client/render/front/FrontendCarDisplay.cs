/*
 * Runs the studio, whose nodes, scene camera and still camera are all built in OnCreate. Live,
 * ShowRealtime switches the scene camera on, sets its part of the window and the background, and
 * dresses the car; OnFrame then keeps light and glow up to date. For pictures, RenderViewAngle
 * borrows the same car, draws it once through the still camera and puts the live state back. The
 * car itself keeps one figure for each body and swaps paint on it.
 */
using System.Numerics;
using Career;
using SkiaSharp;

/// <summary>The studio: a car on a polished floor, seen live behind a screen or drawn into pictures.</summary>
public sealed class FrontendCarDisplay : Component
{
    public enum DisplayMode { Scene, Target, Reveal }
    public enum BackgroundType { Hidden, Default, Simple, Tutorial, ConceptCar }
    public enum BackdropType { Unused, HQ, Arena, Forest, Night, Desert, City, Harbour, Count }

    public FrontendCustomizedCar customizedCar = null!;
    public FrontendCamera sceneCamera = null!;
    public SideCamera sideCamera = null!;

    private MeshRenderer mFloor = null!;
    private PitLaneSet mPitLane = null!;
    private BackgroundType mSelectedBackground = BackgroundType.Default;
    /// <summary>
    /// True between ShowRealtime and HideRealtime. It decides whether the light is updated and
    /// whether a picture has to give the car its paint back.
    /// </summary>
    private bool mIsSceneShown;
    private RenderTexture? mLoadingScreenTexture;
    private float mWeather;

    public Camera camera => sceneCamera.Get<Camera>()!;
    public bool isLoadingScreenRendered => mLoadingScreenTexture != null;
    public RenderTexture? GetLoadingScreenTexture() => mLoadingScreenTexture;

    protected override void OnCreate()
    {
        customizedCar = new Node("CustomizedCar", Node).Add<FrontendCustomizedCar>();
        mFloor = new Node("Floor", Node).Add<MeshRenderer>();
        var disc = new MeshBuilder();
        disc.Disc(default, 14);
        (mFloor.Mesh, mFloor.Material, mFloor.Mirrored, mFloor.CastsShadows) =
            (disc.Build("floor"), new Material("StudioFloor") { Blending = Blending.Alpha }, false, false);
        mPitLane = new PitLaneSet(Node);
        // The node starts inactive so that the settings below are in place before FrontendCamera's
        // OnActivate copies zoom, pitch and yaw from them.
        var view = new Node("SceneCamera", Node, active: false);
        var lens = view.Add<Camera>();
        (lens.FieldOfView, lens.Atmosphere, lens.Order, lens.SmoothEdges) = (31, Atmosphere.Room, -10, true);
        sceneCamera = view.Add<FrontendCamera>();
        (sceneCamera.playerControlled, sceneCamera.zoom, sceneCamera.minZoom, sceneCamera.maxZoom) = (true, 8.6f, 7, 11);
        (sceneCamera.startingPitch, sceneCamera.startingYaw, sceneCamera.targetOffset) = (8, 218, new(0, 0.55f, 0));
        var side = new Node("SideCamera", Node);
        var still = side.Add<Camera>();
        (still.FieldOfView, still.Enabled, still.Clear, still.ClearColor) = (26, false, CameraClear.Color, SKColors.Transparent);
        // Pictures on cards want more light than the dark room.
        still.Atmosphere = Atmosphere.Room with { Exposure = 0.88f, Zenith = Atmosphere.Room.Zenith * 2.1f, Horizon = Atmosphere.Room.Horizon * 2.1f, Ground = Atmosphere.Room.Ground * 2.1f };
        still.MirrorHeight = null;
        sideCamera = side.Add<SideCamera>();
    }

    /// <summary>Once, when the studio has been loaded.</summary>
    public void Setup()
    {
        // Without a livery for the player no picture is drawn, and isLoadingScreenRendered stays
        // false.
        if (CarRenderManager.instance.GetPlayerLiveryData() is not { } livery) return;
        customizedCar.SetLivery(livery, true);
        PrerenderLoadingScreen(livery);
    }

    // ---- Live ----

    /// <param name="pixelRect">Where on the window the car is shown, as shares of it (x, y from below, width, height).</param>
    public void ShowRealtime(BackgroundType background, bool setActiveScene, LiveryPropertiesEntry? livery, Vector4? pixelRect = null, bool isViewportRect = true)
    {
        mIsSceneShown = true;
        SetMode(DisplayMode.Scene);
        UpdateCameraRect(pixelRect, isViewportRect);
        SetBackground(background);
        if (livery != null) customizedCar.SetLivery(livery, true);
    }

    public void ShowReveal(LiveryPropertiesEntry livery)
    {
        ShowRealtime(BackgroundType.Tutorial, true, livery);
        // Comes after ShowRealtime has switched the camera on, as activation would overwrite the
        // speed and zoom that Reveal sets.
        SetMode(DisplayMode.Reveal);
    }

    public void HideRealtime()
    {
        mIsSceneShown = false;
        sceneCamera.SetActive(false);
    }

    public void SetMode(DisplayMode mode)
    {
        // Pictures are drawn by the side camera alone, so this mode leaves the live one as it is.
        if (mode == DisplayMode.Target) return;
        sceneCamera.Node.SetActive(true);
        // A revealed car turns faster and comes closer.
        if (mode == DisplayMode.Reveal) sceneCamera.Reveal();
    }

    public void SetBackground(BackgroundType type)
    {
        mSelectedBackground = type;
        // Default shows the pit lane, Hidden shows neither ground, and the remaining three show
        // the round floor. White is set every time but counts only for Simple, the one type that
        // clears to a colour and not to the sky.
        mPitLane.Node.SetActive(type == BackgroundType.Default);
        mFloor.Node.SetActive(type is not (BackgroundType.Hidden or BackgroundType.Default));
        camera.Clear = type == BackgroundType.Simple ? CameraClear.Color : CameraClear.Sky;
        camera.ClearColor = SKColors.White;
    }

    public void UpdateCameraRect(Vector4? rect, bool isViewportRect = true)
    {
        var (width, height) = ((float)World.Current.Width, (float)World.Current.Height);
        // No rectangle means the whole window. Shares are taken as they are and pixels are divided
        // by the window's size: in 1920 by 1080, (960, 0, 960, 540) becomes (0.5, 0, 0.5, 0.5).
        camera.Viewport = rect is not { } r ? new(0, 0, 1, 1) : isViewportRect ? r : new(r.X / width, r.Y / height, r.Z / width, r.W / height);
    }

    public void SetWeather(float value) => mWeather = value;
    public void SetBackdrop(int index) => mFloor.Material!.Set("_BackdropIndex", new Vector4(index, 8, 0, 0));
    /// <summary>
    /// A camera can be switched off at any time, but on only while the scene is shown.
    /// </summary>
    public void ToggleAllCameras(bool on) => sceneCamera.SetActive(on && mIsSceneShown);
    public void RefreshCameraSettings() { }
    public void RenderFrame() => camera.DrawNow();
    public void PreloadVehicles() => customizedCar.PreloadVehicles();
    public bool CanEnableReflections() => mSelectedBackground == BackgroundType.Default;

    protected override void OnFrame()
    {
        // Written anew each live frame, so a change of background or weather shows at once and any
        // other value put on this camera's Atmosphere is lost.
        if (mIsSceneShown) camera.Atmosphere = (mSelectedBackground == BackgroundType.Default ? PitLaneSet.Evening : Atmosphere.Room) with { Wetness = mWeather };
        var glow = customizedCar.paint?.Primary ?? SKColors.White;
        if (mPitLane.Node.ActiveSelf) mPitLane.SetOwner(Game.IsActive() ? Game.instance.player.teamName : "", glow);
        // Squaring the channels roughly turns screen values into linear light: 200 gives 0.615,
        // and 0.554 after the last factor. A car without paint counts as white and gives 0.9 in
        // each channel.
        Material.Globals.Set("_Glow", new Vector3(MathF.Pow(glow.Red / 255f, 2), MathF.Pow(glow.Green / 255f, 2), MathF.Pow(glow.Blue / 255f, 2)) * 0.9f);
    }

    // ---- Pictures ----

    /// <summary>Draws one livery from an angle. Without a graphics card the picture stays empty.</summary>
    public RenderTexture RenderViewAngle(SideCamera.Angles angle, LiveryPropertiesEntry livery, RenderTexture target, RenderTexture? shadowTarget = null,
        Vector3[]? frontWheels = null, Vector3[]? backWheels = null, bool blurWheels = false, int sheet = FrontendCustomizedCar.LargeSheet)
    {
        // Drawing changes the background's ground, the node's activity and the car's livery, so
        // all three are noted first. Background and activity are restored in any case, the livery
        // only while the scene is live; otherwise the car goes on wearing what was pictured.
        var (background, active, shown) = (mSelectedBackground, Node.ActiveSelf, customizedCar.livery);
        Node.SetActive(true);
        mFloor.Node.SetActive(false);
        customizedCar.SetLivery(livery, false, sheet: sheet);
        var lens = sideCamera.Get<Camera>()!;
        sideCamera.SetTarget(customizedCar.carBounds, angle);
        sideCamera.RepositionCamera(sideCamera.CalculateDistance(customizedCar.carBounds, angle, target.Width / target.Height));
        lens.Target = target;
        lens.DrawNow();
        // Wheels 0 and 1 go to the front array and 2 and 3 to the back one, so an array that is
        // passed needs room for two. They are measured while car and camera still stand as
        // pictured.
        for (var i = 0; i < 2; i++)
        {
            if (frontWheels != null) frontWheels[i] = lens.ToViewport(customizedCar.WheelPlace(i));
            if (backWheels != null) backWheels[i] = lens.ToViewport(customizedCar.WheelPlace(i + 2));
        }
        lens.Target = null;
        SetBackground(background);
        Node.SetActive(active);
        // Whoever stands in the studio live keeps his own paint.
        if (mIsSceneShown && shown != null) customizedCar.SetLivery(shown, true);
        return target;
    }

    public void RenderThumbnail(RenderTexture target, RenderTexture? shadowTarget, LiveryPropertiesEntry livery) =>
        RenderViewAngle(SideCamera.Angles.RivalA, livery, target, shadowTarget);

    private void PrerenderLoadingScreen(LiveryPropertiesEntry livery)
    {
        const int size = 1024;
        // The texture is made once and drawn over on later calls, so whoever holds it sees the new
        // picture.
        mLoadingScreenTexture ??= new RenderTexture(size, size);
        RenderViewAngle(SideCamera.Angles.RivalA, livery, mLoadingScreenTexture);
    }

    /// <summary>Three cars side by side, the winner in the middle and in front.</summary>
    public void RenderPodium(RenderTexture target, LiveryPropertiesEntry? first, LiveryPropertiesEntry? second, LiveryPropertiesEntry? third)
    {
        var active = Node.ActiveSelf;
        Node.SetActive(true);
        // The usual car shows one body at a time, so each place gets a car of its own, which lives
        // only until the picture is drawn. A missing livery leaves its place empty. The winner
        // stands two metres nearer to the camera than the others.
        customizedCar.SetActive(false);
        var cars = new List<Node>();
        foreach (var (livery, x, z) in new[] { (first, 0f, 1.6f), (second, -3.4f, -0.4f), (third, 3.4f, -0.4f) })
        {
            if (livery == null) continue;
            var car = new Node("PodiumCar", Node).Add<FrontendCustomizedCar>();
            car.Node.Transform.Position = new(x, 0, z);
            car.SetLivery(livery, true);
            cars.Add(car.Node);
        }
        var lens = sideCamera.Get<Camera>()!;
        (lens.Target, lens.FieldOfView) = (target, 34);
        lens.Node.Transform.Position = new(0, 2.6f, 14);
        lens.Node.Transform.LookAt(new(0, 0.5f, 0));
        lens.DrawNow();
        lens.Target = null;
        cars.ForEach(car => car.Destroy());
        customizedCar.SetActive(true);
        Node.SetActive(active);
    }
}

/// <summary>A car that can wear any livery. Bodies are made when first needed and kept.</summary>
public sealed class FrontendCustomizedCar : Component
{
    public const int LargeSheet = 2048;

    private readonly Dictionary<string, CarFigure> mBodies = [];
    private CarFigure? mSelected;

    public LiveryPropertiesEntry? livery { get; private set; }
    public CarPaint? paint { get; private set; }
    /// <summary>
    /// Measured on the first level of the shell, in the mesh's own coordinates without the node's
    /// position. Before the first SetLivery it is all zero.
    /// </summary>
    public (Vector3 Centre, Vector3 Size) carBounds => mSelected?.Shell.Levels is [var near, ..] ? (near.Mesh.Centre, near.Mesh.Max - near.Mesh.Min) : default;
    public Vector3 WheelPlace(int index) => mSelected?.WheelPlace(index) ?? default;

    public void SetLivery(LiveryPropertiesEntry inLivery, bool inForce, bool inUsePodiumOffset = false, int sheet = LargeSheet)
    {
        var manager = CarRenderManager.instance;
        // The same entry compares equal even after it has been edited in place, so a caller that
        // changed it must force the new paint.
        if (inLivery == livery && !inForce) return;
        livery = inLivery;
        var body = manager.GetBody(inLivery);
        if (!mBodies.TryGetValue(body, out var figure))
        {
            mBodies[body] = figure = new CarFigure(Node, body);
            figure.SetTyres(new SKColor(200, 204, 212));
            figure.Roll(0, 0);
        }
        // All figures share one node, so the others have to be switched off or two bodies would
        // stand in each other.
        foreach (var other in mBodies.Values) other.Node.SetActive(other == figure);
        mSelected = figure;
        paint = manager.GetPaint(inLivery);
        figure.Wear(manager.GetPicture(paint, body, sheet));
    }

    public void PreloadVehicles()
    {
        // This makes no CarFigure; SetLivery still does that when a body is first worn.
        foreach (var body in CarShapes.Classes) _ = CarShapes.Body(body, 0);
    }
}
