using System.Numerics;
using SkiaSharp;

/// <summary>
/// A 3D view of an engine or a car part, in the light of the
/// garage. If there is no 3D picture, a drawing takes its place.
/// </summary>
public sealed class CarPartView : UIElement
{
    /// <summary>
    /// How many seconds to wait for the 3D model before a drawing takes its place.
    /// Usually the model is ready sooner, and the drawing would only flicker.
    /// </summary>
    private const float Timeout = .5f;
    private static readonly Atmosphere Light = Atmosphere.Showroom with
    {
        Exposure = .64f,
        SunAzimuthDegrees = 62,
        SunElevationDegrees = 34,
        Sun = new(4.2f, 2.5f, 1.4f),
        HorizonColor = new(.40f, .30f, .34f),
        ZenithColor = new(.20f, .24f, .40f),
        GroundColor = new(.06f, .05f, .09f),
    };

    /// <summary>
    /// The lights: cold light from the ceiling, evening light from behind, and a little light from the viewer.
    /// </summary>
    private static readonly (Vector3 From, Vector3 Colour, float Strength)[] Lamps =
    [
        (new(-.3f, .9f, .1f), new(.68f, .82f, 1), .8f), (new(.75f, .3f, .6f), new(1, .5f, .22f), 1.7f),
        (new(-.6f, .35f, -.7f), new(1, .95f, .88f), .55f)
    ];

    public Image image;
    private PartOrTrophyPicture _drawing = null!;
    private Node _sceneRoot = null!;
    private Camera _camera = null!;
    private CameraRotate _cameraRotation = null!;
    private GenericOrbitCamera _orbitCamera = null!;
    private MeshRenderer _modelRenderer = null!, _shadowRenderer = null!;
    private (PartOrTrophy Kind, SKColor First, SKColor Second, int Look)? _shownPart;
    private (float Width, float Height, float Scale) _imageSize;
    private Task<Mesh>? _meshTask;
    private float _secondsWaitedForModel;

    /// <summary>The direction from which the engine or car part is seen, in degrees.</summary>
    public float Yaw { get; set; } = 38;
    /// <summary>How far the engine or car part swings to each side, in degrees.</summary>
    public float ModelSwingDegrees { get; set; } = 14;
    public float Pitch { get; set; } = 16;

    /// <summary>
    /// Whether the machine is drawn only once, and then stands still. Set this on tiles and
    /// cards: there are so many of them that drawing all in each frame would take too long.
    /// </summary>
    public bool ShouldDrawOnlyOnce { get; set; }

    /// <summary>Whether the player can turn the engine or car part, to look at it from any side.</summary>
    public bool CanBeTurned { get; set; }

    /// <summary>Whether the engine or car part turns round all the time, as on pages that present a new one.</summary>
    public bool IsRotating
    {
        get;
        set
        {
            field = value;
            _cameraRotation.Enabled = value;
        }
    }

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Drawn", out _drawing).Fill();
        _drawing.Top = SKColors.Transparent;
        _drawing.BackgroundBottomColour = SKColors.Transparent;
        ui.Put("Machine", out image).Fill();
        image.CatchesTouches = false;
        image.SetActive(false);
        _sceneRoot = new Node("Machine", null, active: false);
        _modelRenderer = new Node("Model", _sceneRoot).Add<MeshRenderer>();
        _modelRenderer.Material = SetShaderLights(new Material("CarPaint"));
        _shadowRenderer = new Node("Shadow", _modelRenderer.Node).Add<MeshRenderer>();
        _shadowRenderer.Material = new Material("Mark") { Blending = Blending.Alpha, IsDecal = true };
        _shadowRenderer.CastsShadows = false;
        _shadowRenderer.Material.SetKeyword("SOFT", true);
        _camera = new Node("Camera", _sceneRoot).Add<Camera>();
        _cameraRotation = _camera.Node.Add<CameraRotate>();
        _cameraRotation.target = _sceneRoot;
        _cameraRotation.RotationSpeed = 26;
        _cameraRotation.Enabled = false;
        _orbitCamera = _camera.Node.Add<GenericOrbitCamera>();
        _orbitCamera.Enabled = false;
        _orbitCamera.defaultYaw = 90;
        _orbitCamera.pitchClamp = new(4, 60);
        _orbitCamera.orbitSpeedModifier = new(.12f, .08f);
        _orbitCamera.autoOrbitSpeed = 0;
        _camera.FieldOfView = 22;
        _camera.Clear = CameraBackground.Color;
        _camera.ClearColor = SKColors.Transparent;
        _camera.Atmosphere = Light;
        _camera.ReflectingFloorHeight = null;
    }

    private static Material SetShaderLights(Material material)
    {
        material.SetKeyword("_OVERRIDE_LIGHTS", true);
        var (colours, strengths) = (Vector4.Zero, Vector4.Zero);
        for (var i = 0; i < Lamps.Length; i++)
        {
            material.Set($"_Override_LightPosition{i}", new Vector4(Vector3.Normalize(Lamps[i].From), 0));
            colours[i] = CVNLightmanager.EncodedColour(Lamps[i].Colour);
            strengths[i] = Lamps[i].Strength;
        }
        material.Set("_Override_LightColour", colours);
        material.Set("_Override_LightIntensity", strengths);
        return material;
    }

    /// <summary>
    /// Shows a car part of the player's team, in the team's colour. Its shape changes every five levels.
    /// </summary>
    public void ShowPartInPlayersColours(PartOrTrophy part, int level = 0) =>
        Show(part, UICharacterPortraitBody.PlayersStaffColours.Primary, Theme.Bone, level / 5);

    /// <param name="variant">Which shape to show, for engines and parts that have several; 0 is the first.</param>
    public void Show(PartOrTrophy kind, SKColor mainColour, SKColor detailColour, int variant = 0)
    {
        if (_shownPart == (kind, mainColour, detailColour, variant)) return;
        _shownPart = (kind, mainColour, detailColour, variant);
        _drawing.Kind = kind;
        _drawing.MainColour = mainColour;
        SetMesh(null);
        // Create the large model of a page before the small ones on
        // its tiles, because the player looks at the large one first.
        _meshTask = World.Current.HasWindow
            ? BackgroundWork.Start(() => EngineAndPartMeshes.CreateMesh(kind, mainColour, detailColour, variant),
                first: !ShouldDrawOnlyOnce)
            : null;
    }

    /// <summary>Shows the 3D model; null while it is still being made.</summary>
    private void SetMesh(Mesh? mesh)
    {
        _modelRenderer.Mesh?.Dispose();
        _shadowRenderer.Mesh?.Dispose();
        // Forget the picture's size, so that AimCamera creates a new,
        // empty picture. The old one still shows the previous model.
        _modelRenderer.Mesh = mesh;
        _shadowRenderer.Mesh = mesh == null ? null : CreateShadow(mesh);
        _imageSize = default;
        _camera.Enabled = mesh != null;
        AimCamera();
    }

    private static Mesh CreateShadow(Mesh mesh)
    {
        var middle = (mesh.Min + mesh.Max) / 2;
        var halfSize = (mesh.Max - mesh.Min) * .52f;
        var builder = new MeshBuilder { Color = new SKColor(0, 0, 0, 170) };
        builder.Mark(middle with { Y = mesh.Min.Y - .01f }, new(halfSize.X, 0, 0), new(0, 0, halfSize.Z),
            softEdgeWidth: 0);
        return builder.Build("machine's shadow");
    }

    protected override void OnActivate()
    {
        // Puts the 3D model far below the scene, and away from the
        // models of other views, so that its camera sees nothing else.
        _sceneRoot.Transform.Position = new(40 * (Node.GetHashCode() % 64), -600, 40 * (Node.GetHashCode() / 64 % 64));
        _sceneRoot.SetActive(true);
        _orbitCamera.defaultPitch = Pitch;
        _orbitCamera.Enabled = CanBeTurned;
        _secondsWaitedForModel = 0;
        AimCamera();
    }

    protected override void OnDeactivate()
    {
        _sceneRoot.SetActive(false);
        image.Sprite = null;
        _camera.Target?.Dispose();
        _camera.Target = null;
        _imageSize = default;
        image.SetActive(false);
    }

    protected override void OnRemove()
    {
        _modelRenderer.Mesh?.Dispose();
        _shadowRenderer.Mesh?.Dispose();
        _sceneRoot.Destroy();
    }

    protected override void OnFrame()
    {
        if (_meshTask is { IsCompletedSuccessfully: true } finishedTask)
        {
            _meshTask = null;
            SetMesh(finishedTask.GetAwaiter().GetResult());
        }
        var isImageLost = _camera.Target is { MayHaveLostContent: true };
        _camera.Enabled |= isImageLost;
        if (ShouldDrawOnlyOnce && !_camera.Enabled && _camera.Target != null && image.Node.Rect.Opacity >= 1) return;
        AimCamera();
        var angle = Yaw + (ShouldDrawOnlyOnce || IsRotating
            ? 0
            : ModelSwingDegrees * (float)Math.Sin(Clock.RealTime * .35));
        _modelRenderer.Node.Transform.LocalEulerAngles = new(0, angle, 0);

        // Centre the model, so that it turns round its own middle.
        if (_modelRenderer.Mesh is { } mesh)
            _modelRenderer.Node.Transform.LocalPosition = -Vector3.Transform(((mesh.Min + mesh.Max) / 2) with { Y = 0 },
                Angles.FromEuler(new(0, angle, 0)));
        var isModelDrawn = _modelRenderer.Mesh != null && _camera.Target is { HasContent: true } && !isImageLost;
        _secondsWaitedForModel = isModelDrawn ? 0 : _secondsWaitedForModel + Clock.CappedDelta;
        // If the 3D picture is ready as soon as the page opens, show it at once. If it is ready
        // later, fade it in. But if a 2D drawing has taken its place in the meantime, replace the
        // drawing at once. Until there is a 3D picture, an opacity of 0 means that it will fade in.
        image.SetActive(_modelRenderer.Mesh != null && _camera.Target != null);
        if (!isModelDrawn)
            image.Node.Rect.Opacity = _secondsWaitedForModel > CarViewImage.FadeInDelaySeconds ? 0 : 1;
        else if (_drawing.Node.IsSelfActive)
            image.Node.Rect.Opacity = 1;
        else
            image.Node.Rect.Opacity = Math.Min(1,
                image.Node.Rect.Opacity + Clock.CappedDelta * CarViewImage.FadeInOpacityPerSecond);
        _drawing.SetActive(!isModelDrawn && (!World.Current.HasWindow || _secondsWaitedForModel > Timeout));
        if (ShouldDrawOnlyOnce && isModelDrawn) _camera.Enabled = false;
    }

    /// <summary>
    /// Places the camera so that it sees the whole model. If the size on
    /// screen has changed, first creates a new picture to draw into.
    /// </summary>
    private void AimCamera()
    {
        (float Width, float Height, float Scale) size = (Node.Rect.Width, Node.Rect.Height,
            Node.FindInSelfOrAncestors<Canvas>()?.Scale ?? 1);
        if (_modelRenderer.Mesh is not { } mesh || size.Width < 16 || size.Height < 16 || !_sceneRoot.IsSelfActive)
            return;
        if (_imageSize != size)
        {
            _imageSize = size;
            _camera.Enabled = true;
            _camera.Target?.Dispose();
            _camera.Target = new RenderTexture((int)(size.Width * size.Scale), (int)(size.Height * size.Scale), 2);
            image.Sprite = _camera.Target;
        }
        // While the camera circles the model, don't put it back to where it started.
        else if (IsRotating) return;
        var (low, high) = (mesh.Min, mesh.Max);
        var middle = (low + high) / 2;
        var width = MathF.Max(high.X - low.X, high.Z - low.Z) * 1.12f;
        var tan = MathF.Tan(_camera.FieldOfView * MathF.PI / 360);
        var (sin, cos) = MathF.SinCos(Pitch * MathF.PI / 180);
        // A machine that turns round needs more height in the picture: the camera looks
        // down at it, so the end that points to the viewer appears lower than the rest.
        var height = (high.Y - low.Y) * 1.14f + (IsRotating ? width * sin : 0);
        var distance = MathF.Max(width / (size.Width / size.Height), height) / 2 / tan + width * .4f;
        var target = _sceneRoot.Transform.Position + new Vector3(0, middle.Y, 0);
        _camera.FocusPoint = target;
        if (CanBeTurned)
        {
            _orbitCamera.focusPoint = target;
            _orbitCamera.distance = distance;
            return;
        }
        _camera.Node.Transform.Position = target + new Vector3(0, sin, -cos) * distance;
        _camera.Node.Transform.LookAt(target);
    }
}

/// <summary>The sun behind the person or thing that a page is about, in the colours of its quality.</summary>
public sealed class DecorativeSun : Graphic
{
    public DecorativeSun() => CatchesTouches = false;

    public RarityColours Colours
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    } = Theme.ColoursByRarity[0];

    /// <summary>
    /// The centre of the sun, measured from the middle of the top edge, or
    /// from the top left corner if <see cref="IsAnchoredToLeft"/> is set.
    /// </summary>
    public Vector2 SunCentre { get; set => SetAndRepaint(ref field, value); } = new(0, 282);
    public bool IsAnchoredToLeft { get; set; }
    public float Radius { get; set; } = 150;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var centre = new SKPoint((IsAnchoredToLeft ? rect.Left : rect.MidX) + SunCentre.X, SunCentre.Y);
        canvas.Save();
        canvas.ClipRect(rect);
        SkyArt.DrawRays(canvas, rect, centre, Colours.Light.Alpha(.07f), 22);
        canvas.Fill(rect,
            SKShader.CreateRadialGradient(centre, Radius * 2.2f,
                [Colours.Light.Alpha(.7f), Colours.Medium.Alpha(.42f), Colours.Medium.Alpha(0)], [0, .42f, 1],
                SKShaderTileMode.Clamp));
        var sun = ShapeUtility.At(centre.X - Radius, centre.Y - Radius, Radius * 2, Radius * 2);
        canvas.Fill(sun,
            ShapeUtility.Down(sun, Theme.Mix(Colours.Light, Colours.Medium, .35f),
                Theme.Mix(Colours.Medium, Colours.Dark, .25f)), Radius);
        canvas.Restore();
    }
}
