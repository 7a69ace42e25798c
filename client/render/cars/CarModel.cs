using System.Numerics;
using SkiaSharp;

/// <summary>
/// The 3D model of a car: its body, wheels that turn and steer, and a soft dark patch on the ground below it.
/// </summary>
public sealed class CarModel
{
    public readonly Node Node;
    public readonly string Body;
    public readonly MeshRenderer BodyRenderer;
    private readonly Material _highDetailMaterial, _lowDetailMaterial;
    private readonly Node[] _wheelPivots = new Node[4], _wheels = new Node[4];
    private readonly WheelLayout _wheelLayout;
    private readonly Node? _driverNode;
    private Compound? _tyreCompound;
    private float _wheelRollingAngle, _steeringAngle;
    private bool _areWheelsBlurred;
    private Texture? _liveryTexture;

    /// <param name="body">One of <see cref="CarMeshes.CarBodyTypes"/>.</param>
    public CarModel(Node parent, string body)
    {
        Node = new Node("Model", parent);
        Body = body;
        _wheelLayout = CarMeshes.GetWheelLayout(body);
        _highDetailMaterial = new Material("CarPaint");
        _highDetailMaterial.SetKeyword("BAKED", true);
        _lowDetailMaterial = _highDetailMaterial.Copy();
        _lowDetailMaterial.SetKeyword("FAR", true);
        BodyRenderer = Node.Add<MeshRenderer>();
        if (AreCarsDrawn) _driverNode = AddBodyAndDriverMeshes();

        var shadowPatch = new Node("ShadowPlane", Node).Add<MeshRenderer>();
        shadowPatch.Mesh = ShadowMesh.Value;
        shadowPatch.Material = Soft;
        shadowPatch.CastsShadows = false;
        shadowPatch.IsVisibleInReflections = false;
        if (AreCarsDrawn) FitShadowToBody(shadowPatch.Node.Transform);
        for (var i = 0; i < 4; i++)
        {
            var (front, side) = (i < 2, i % 2 == 0 ? -1 : 1);
            _wheelPivots[i] = new Node(front ? "FrontWheel" : "RearWheel", Node);
            _wheelPivots[i].Transform.LocalPosition =
                new(side * (front ? _wheelLayout.FrontX : _wheelLayout.RearX), _wheelLayout.Radius,
                    -(front ? _wheelLayout.FrontZ : _wheelLayout.RearZ));
            _wheels[i] = new Node("Wheel", _wheelPivots[i]);
            _wheels[i].Add<MeshRenderer>().IsVisibleInReflections = false;
        }
        UpdateWheels();
    }

    /// <summary>
    /// Whether cars are drawn. Without a window only their position and direction
    /// matter, and building their meshes would take seconds on a busy machine.
    /// </summary>
    private static bool AreCarsDrawn => World.Current.HasWindow;

    /// <returns>The node of the driver; null if he can't be seen.</returns>
    private Node? AddBodyAndDriverMeshes()
    {
        BodyRenderer.DetailLevels =
        [
            new(CarMeshes.Body(Body, 0), _highDetailMaterial, 185),
            new(CarMeshes.Body(Body, 1), _lowDetailMaterial, 75),
            new(CarMeshes.Body(Body, 2), _lowDetailMaterial, 0)
        ];
        if (CarMeshes.Driver(Body, 0) is not { } driverMesh) return null;
        var driver = new Node("Driver", Node);
        driver.Add<MeshRenderer>().DetailLevels =
        [
            new(driverMesh, _highDetailMaterial, 18),
            new(CarMeshes.Driver(Body, 1)!, _lowDetailMaterial, 7),
            new(CarMeshes.Driver(Body, 2)!, _lowDetailMaterial, 2)
        ];
        return driver;
    }

    /// <summary>The size of the soft shadow's mesh, in metres, which fits the largest car.</summary>
    private const float ShadowHalfWidth = 1.45f, ShadowHalfLength = 3.1f;

    /// <summary>Makes the soft shadow a little longer and wider than the car.</summary>
    private void FitShadowToBody(Transform shadow)
    {
        const float marginAtSides = 0.47f, marginAtEnds = 0.33f;
        var body = CarMeshes.Body(Body, 2);
        var halfWidth = Math.Max(body.Max.X, _wheelLayout.RearX + _wheelLayout.RearWidth / 2);
        shadow.LocalPosition = new(0, 0, body.Centre.Z);
        shadow.LocalScale = new((halfWidth + marginAtSides) / ShadowHalfWidth, 1,
            ((body.Max.Z - body.Min.Z) / 2 + marginAtEnds) / ShadowHalfLength);
    }

    private static readonly Lazy<Mesh> ShadowMesh = new(() =>
    {
        var builder = new MeshBuilder { Color = new SKColor(0, 0, 0, 200) };
        builder.Mark(new(0, 0.014f, 0), new(ShadowHalfWidth, 0, 0), new(0, 0, ShadowHalfLength), softEdgeWidth: 0);
        return builder.Build("patch");
    });

    // All cars share these materials, so that twenty shadows and eighty wheels are drawn in a few calls.
    private static readonly Material Soft =
            CreateSharedMaterial(new("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 5 }, "SOFT"),
        Tyre = CreateSharedMaterial(new("Surface"), "SIGNS");

    private static Material CreateSharedMaterial(Material material, string shaderKeyword)
    {
        material.UsesInstancing = true;
        material.SetKeyword(shaderKeyword, true);
        return material;
    }

    /// <summary>Shows a livery on the car. Several cars may share its texture.</summary>
    public void SetLivery(Texture picture, PaintFinish paintFinish)
    {
        _highDetailMaterial.Set("_Metallic", paintFinish.Metalness);
        if (_liveryTexture == picture) return;
        _liveryTexture = picture;
        _highDetailMaterial.Set("_MainTex", picture);
        _lowDetailMaterial.Set("_MainTex", picture);
    }

    /// <summary>Shows the edges of the rims in a colour of the livery, for cars that are seen from near by.</summary>
    public void SetRimColour(SKColor colour)
    {
        if (_rimMaterial == null)
        {
            _rimMaterial = new Material("Surface");
            for (var i = 0; i < 4; i++)
            {
                _wheels[i].Get<MeshRenderer>()!.IsVisibleInReflections = true;
                var rimRing = new Node("Trim", _wheels[i]).Add<MeshRenderer>();
                rimRing.Mesh = CarMeshes.GetRim(Body, i < 2);
                rimRing.Material = _rimMaterial;
                rimRing.CastsShadows = false;
                rimRing.IsVisibleInReflections = false;
            }
        }
        _rimMaterial.Set("_Color",
            new Vector4(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2),
                MathF.Pow(colour.Blue / 255f, 2), 1));
    }

    /// <summary>
    /// Sets how much of the scene's light reaches the car, from
    /// 0 to 1. At night, the car is brighter near a floodlight.
    /// </summary>
    public void Light(float share)
    {
        if (MathF.Abs(share - _receivedLightShare) < 0.02f) return;
        _receivedLightShare = share;
        _highDetailMaterial.Set("_Lit", share);
        _lowDetailMaterial.Set("_Lit", share);
    }

    private float _receivedLightShare = 1;
    private Material? _rimMaterial;

    /// <summary>The texture of the livery that the car shows now.</summary>
    public Texture? LiveryTexture => _liveryTexture;

    /// <summary>
    /// Shows a band of light across the car. From there to the tail, the car still shows the previous livery.
    /// </summary>
    /// <param name="lightOffsetFromCarCentre">Where the band is, in metres ahead of the middle of the car.</param>
    /// <param name="brightness">The brightness of the band; 0 removes it.</param>
    public void ShowLightSweepTransition(Texture? previousLiveryTexture, float lightOffsetFromCarCentre,
        float brightness)
    {
        foreach (var material in (Material[])[_highDetailMaterial, _lowDetailMaterial])
        {
            material.SetKeyword("SWEPT", brightness > 0);
            material.Set("_Sweep", new Vector2(lightOffsetFromCarCentre, brightness));
            if (brightness > 0 && (previousLiveryTexture ?? _liveryTexture) is { } last)
                material.Set("_LastTex", last);
            else
                material.Clear("_LastTex");
        }
    }

    /// <summary>Hides all of the car except its shadow on the ground, or shows it again.</summary>
    public void EnableBakeShadowMode(bool on)
    {
        foreach (var part in Node.GetAllBelow<MeshRenderer>())
            if (part.Node.Name != "ShadowPlane")
                part.Enabled = !on;
    }

    public void ToggleDriver(bool on) => _driverNode?.SetActive(on);

    /// <summary>Hides the wheels while a pit crew changes them, or shows them again.</summary>
    public void SetWheelsHidden(bool areHidden) => Array.ForEach(_wheels, wheel => wheel.SetActive(!areHidden));

    public void SetTyres(Compound compound)
    {
        if (compound == _tyreCompound) return;
        _tyreCompound = compound;
        UpdateWheels();
    }

    /// <summary>
    /// Shows blurred spokes at speed, because sharp ones would seem to stand still or to run backwards.
    /// </summary>
    private void ToggleBlurredWheels(bool areBlurred)
    {
        if (areBlurred == _areWheelsBlurred) return;
        _areWheelsBlurred = areBlurred;
        UpdateWheels();
    }

    private void UpdateWheels()
    {
        if (!AreCarsDrawn) return;
        for (var i = 0; i < 4; i++)
        {
            var front = i < 2;

            // Build both the sharp and the blurred wheel now, so that no frame of a race has to wait for one.
            var sharpWheel = CarMeshes.GetWheel(Body, front, _tyreCompound, 0);
            var blurredWheel = CarMeshes.GetWheel(Body, front, _tyreCompound, CarMeshes.BlurredWheelDetailLevel);
            _wheels[i].Get<MeshRenderer>()!.DetailLevels =
            [
                new(_areWheelsBlurred ? blurredWheel : sharpWheel, Tyre, 36),
                new(CarMeshes.GetWheel(Body, front, _tyreCompound, 1), Tyre, 12),
                new(CarMeshes.GetWheel(Body, front, _tyreCompound, 2), Tyre, 2),
            ];
        }
    }

    /// <summary>Turns and steers the wheels to match the car's movement.</summary>
    /// <param name="distance">How many metres the car has moved since the last frame.</param>
    /// <param name="yaw">How many degrees the car has turned to the right since the last frame.</param>
    public void RollWheels(float distance, float yaw)
    {
        const float maxSteeringAngle = 24, minMetresPerFrameToStartBlur = 0.8f, minMetresPerFrameToKeepBlur = 0.5f;
        ToggleBlurredWheels(distance
            > (_areWheelsBlurred ? minMetresPerFrameToKeepBlur : minMetresPerFrameToStartBlur));
        _wheelRollingAngle = (_wheelRollingAngle + distance / _wheelLayout.Radius * 180 / MathF.PI) % 360;
        if (distance > 0.05f)
        {
            var wheelbase = _wheelLayout.RearZ - _wheelLayout.FrontZ;
            var targetSteeringAngle = MathF.Atan(yaw * MathF.PI / 180 / distance * wheelbase) * 180 / MathF.PI * 1.6f;
            _steeringAngle += (Math.Clamp(targetSteeringAngle, -maxSteeringAngle, maxSteeringAngle) - _steeringAngle)
                * 0.3f;
        }
        for (var i = 0; i < 4; i++)
        {
            if (i < 2) _wheelPivots[i].Transform.LocalEulerAngles = new(0, _steeringAngle, 0);
            _wheels[i].Transform.LocalEulerAngles = new(_wheelRollingAngle, 0, 0);
        }
    }

    public Vector3 GetWheelPosition(int index) => _wheelPivots[index].Transform.Position;
}

/// <summary>The textures of the liveries that are in use. Each is painted only once.</summary>
public sealed class LiveryTextureCache
{
    private readonly Dictionary<(CarPaint, string, int), Texture> _textures = [];
    private readonly Dictionary<(CarPaint, string, int), Task<Texture>> _paintTasks = [];

    /// <summary>Whether a livery's texture is ready. The first call starts to paint it on another core.</summary>
    public bool IsTextureReady(CarPaint paint, string body, int size, bool first = false)
    {
        var key = (paint, body, size);
        if (_textures.ContainsKey(key)) return true;
        if (!_paintTasks.TryGetValue(key, out var paintTask))
            _paintTasks[key] = paintTask =
                BackgroundWork.Start(() => LiveryTexturePainter.PaintTexture(paint, body, size), first);
        if (!paintTask.IsCompleted) return false;
        Get(paint, body, size);
        return true;
    }

    public Texture Get(CarPaint paint, string body, int size)
    {
        var key = (paint, body, size);
        if (!_textures.TryGetValue(key, out var picture))
            _textures[key] = picture = _paintTasks.Remove(key, out var paintTask)
                ? paintTask.GetAwaiter().GetResult()
                : LiveryTexturePainter.PaintTexture(paint, body, size);
        return picture;
    }

    /// <summary>Frees all textures except those in <paramref name="keep"/>.</summary>
    public void Clear(IReadOnlySet<Texture>? keep = null)
    {
        foreach (var (key, picture) in _textures.ToArray())
        {
            if (keep?.Contains(picture) == true) continue;
            picture.Dispose();
            _textures.Remove(key);
        }
        _paintTasks.Clear();
    }
}
