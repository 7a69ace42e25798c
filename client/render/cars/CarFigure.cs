using System.Numerics;
using SkiaSharp;

/// <summary>The 3D model of a car: its body, wheels that turn and steer, and a soft dark patch on the ground below it.</summary>
public sealed class CarFigure
{
    public readonly Node Node;
    public readonly string Body;
    public readonly MeshRenderer Shell;
    private readonly Material _nearMaterial, _farMaterial;
    private readonly Node[] _pivots = new Node[4], _wheels = new Node[4];
    private readonly WheelPlan _plan;
    private readonly Node? _driver;
    private Compound? _compound;
    private float _turned, _steer;
    private bool _blurred;
    private Texture? _picture;

    /// <param name="body">One of <see cref="CarShapes.Classes"/>.</param>
    public CarFigure(Node parent, string body)
    {
        (Node, Body, _plan) = (new Node("Model", parent), body, CarShapes.Wheels(body));
        _nearMaterial = new Material("CarPaint");
        _nearMaterial.Keyword("BAKED", true);
        _farMaterial = _nearMaterial.Copy();
        _farMaterial.Keyword("FAR", true);
        Shell = Node.Add<MeshRenderer>();
        if (IsSeen) _driver = AddShapes();

        var patch = new Node("ShadowPlane", Node).Add<MeshRenderer>();
        (patch.Mesh, patch.Material, patch.CastsShadows, patch.Mirrored) = (Patch.Value, Soft, false, false);
        for (var i = 0; i < 4; i++)
        {
            var (front, side) = (i < 2, i % 2 == 0 ? -1 : 1);
            _pivots[i] = new Node(front ? "FrontWheel" : "RearWheel", Node);
            _pivots[i].Transform.LocalPosition = new(side * (front ? _plan.FrontX : _plan.RearX), _plan.Radius, -(front ? _plan.FrontZ : _plan.RearZ));
            _wheels[i] = new Node("Wheel", _pivots[i]);
            _wheels[i].Add<MeshRenderer>().Mirrored = false;
        }
        ShowWheels();
    }

    /// <summary>
    /// Whether cars are drawn. Without a window only their position and direction
    /// count, and building their meshes would take seconds on a busy machine.
    /// </summary>
    private static bool IsSeen => World.Current.HasWindow;

    /// <returns>The node of the driver; null if he can't be seen.</returns>
    private Node? AddShapes()
    {
        Shell.Levels = [new(CarShapes.Body(Body, 0), _nearMaterial, 185), new(CarShapes.Body(Body, 1), _farMaterial, 75), new(CarShapes.Body(Body, 2), _farMaterial, 0)];
        if (CarShapes.Driver(Body, 0) is not { } shape) return null;
        var driver = new Node("Driver", Node);
        driver.Add<MeshRenderer>().Levels = [new(shape, _nearMaterial, 18), new(CarShapes.Driver(Body, 1)!, _farMaterial, 7), new(CarShapes.Driver(Body, 2)!, _farMaterial, 2)];
        return driver;
    }

    private static readonly Lazy<Mesh> Patch = new(() =>
    {
        var builder = new MeshBuilder { Color = new SKColor(0, 0, 0, 200) };
        builder.Mark(new(0, 0.014f, 0), new(1.45f, 0, 0), new(0, 0, 3.1f), margin: 0);
        return builder.Build("patch");
    });

    // All cars share these materials, so that twenty shadows and eighty wheels are drawn in a few calls.
    private static readonly Material Soft = Together(new("Mark") { Blending = Blending.Alpha, IsDecal = true, Order = 5 }, "SOFT"), Tyre = Together(new("Surface"), "SIGNS");

    private static Material Together(Material material, string keyword)
    {
        material.DrawsTogether = true;
        material.Keyword(keyword, true);
        return material;
    }

    /// <summary>Shows a livery on the car. Several cars may share its texture.</summary>
    public void Wear(Texture picture, PaintFinish finish)
    {
        _nearMaterial.Set("_Metallic", finish.Metal);
        if (_picture == picture) return;
        _picture = picture;
        _nearMaterial.Set("_MainTex", picture);
        _farMaterial.Set("_MainTex", picture);
    }

    /// <summary>Shows the edges of the rims in a colour of the livery, for cars that are seen from near by.</summary>
    public void SetTrim(SKColor colour)
    {
        if (_trim == null)
        {
            _trim = new Material("Surface");
            for (var i = 0; i < 4; i++)
            {
                _wheels[i].Get<MeshRenderer>()!.Mirrored = true;
                var ring = new Node("Trim", _wheels[i]).Add<MeshRenderer>();
                (ring.Mesh, ring.Material, ring.CastsShadows, ring.Mirrored) = (CarShapes.Trim(Body, i < 2), _trim, false, false);
            }
        }
        _trim.Set("_Color", new Vector4(MathF.Pow(colour.Red / 255f, 2), MathF.Pow(colour.Green / 255f, 2), MathF.Pow(colour.Blue / 255f, 2), 1));
    }

    /// <summary>Sets how much of the scene's light reaches the car, from 0 to 1: at night it drives from one lamp to the next.</summary>
    public void Light(float share)
    {
        if (MathF.Abs(share - _light) < 0.02f) return;
        _light = share;
        _nearMaterial.Set("_Lit", share);
        _farMaterial.Set("_Lit", share);
    }

    private float _light = 1;
    private Material? _trim;

    /// <summary>The texture of the livery that the car shows now.</summary>
    public Texture? Picture => _picture;

    /// <summary>Shows a band of light across the car. From there to the tail, the car still shows the previous livery.</summary>
    /// <param name="at">Where the band is, in metres ahead of the middle of the car.</param>
    /// <param name="bright">The brightness of the band; 0 removes it.</param>
    public void Sweep(Texture? before, float at, float bright)
    {
        foreach (var paint in (Material[])[_nearMaterial, _farMaterial])
        {
            paint.Keyword("SWEPT", bright > 0);
            paint.Set("_Sweep", new Vector2(at, bright));
            if (bright > 0 && (before ?? _picture) is { } last) paint.Set("_LastTex", last);
            else paint.Clear("_LastTex");
        }
    }

    /// <summary>Hides all of the car except its shadow on the ground, or shows it again.</summary>
    public void EnableBakeShadowMode(bool on)
    {
        foreach (var part in Node.Below<MeshRenderer>())
            if (part.Node.Name != "ShadowPlane") part.Enabled = !on;
    }

    public void ToggleDriver(bool on) => _driver?.SetActive(on);

    /// <summary>Hides or shows the wheels: while a crew changes them, the car stands on its jacks.</summary>
    public void TakeWheelsOff(bool off) => Array.ForEach(_wheels, wheel => wheel.SetActive(!off));

    public void SetTyres(Compound compound)
    {
        if (compound == _compound) return;
        _compound = compound;
        ShowWheels();
    }

    /// <summary>Shows blurred spokes at speed, because sharp ones would seem to stand still or to run backwards.</summary>
    private void ToggleBlurredWheels(bool blurred)
    {
        if (blurred == _blurred) return;
        _blurred = blurred;
        ShowWheels();
    }

    private void ShowWheels()
    {
        if (!IsSeen) return;
        for (var i = 0; i < 4; i++)
        {
            var front = i < 2;

            // Both wheels are built now, so that no frame of a race has to wait for one.
            var (still, fast) = (CarShapes.Wheel(Body, front, _compound, 0), CarShapes.Wheel(Body, front, _compound, CarShapes.Blurred));
            _wheels[i].Get<MeshRenderer>()!.Levels =
            [
                new(_blurred ? fast : still, Tyre, 36), new(CarShapes.Wheel(Body, front, _compound, 1), Tyre, 12),
                new(CarShapes.Wheel(Body, front, _compound, 2), Tyre, 2),
            ];
        }
    }

    /// <summary>Turns and steers the wheels to match the car's movement.</summary>
    /// <param name="distance">Metres since the last frame.</param>
    /// <param name="yaw">Degrees that it has turned meanwhile, to the right.</param>
    public void Roll(float distance, float yaw)
    {
        const float maxSteer = 24, blurredFrom = 0.8f, sharpBelow = 0.5f;
        ToggleBlurredWheels(distance > (_blurred ? sharpBelow : blurredFrom));
        _turned = (_turned + distance / _plan.Radius * 180 / MathF.PI) % 360;
        if (distance > 0.05f)
        {
            var wheelbase = _plan.RearZ - _plan.FrontZ;
            var wanted = MathF.Atan(yaw * MathF.PI / 180 / distance * wheelbase) * 180 / MathF.PI * 1.6f;
            _steer += (Math.Clamp(wanted, -maxSteer, maxSteer) - _steer) * 0.3f;
        }
        for (var i = 0; i < 4; i++)
        {
            if (i < 2) _pivots[i].Transform.LocalEulerAngles = new(0, _steer, 0);
            _wheels[i].Transform.LocalEulerAngles = new(_turned, 0, 0);
        }
    }

    public Vector3 WheelPlace(int index) => _pivots[index].Transform.Position;
}

/// <summary>The textures of the liveries that are in use. Each is painted only once.</summary>
public sealed class LiveryPictures
{
    private readonly Dictionary<(CarPaint, string, int), Texture> _pictures = [];
    private readonly Dictionary<(CarPaint, string, int), Task<Texture>> _painting = [];

    /// <summary>Whether a livery's texture is ready. The first call starts to paint it on another core.</summary>
    public bool IsPainted(CarPaint look, string body, int size, bool first = false)
    {
        var key = (look, body, size);
        if (_pictures.ContainsKey(key)) return true;
        if (!_painting.TryGetValue(key, out var painting)) _painting[key] = painting = BackgroundWork.Start(() => LiverySheet.Paint(look, body, size), first);
        if (!painting.IsCompleted) return false;
        Get(look, body, size);
        return true;
    }

    public Texture Get(CarPaint look, string body, int size)
    {
        var key = (look, body, size);
        if (!_pictures.TryGetValue(key, out var picture))
            _pictures[key] = picture = _painting.Remove(key, out var painting) ? painting.GetAwaiter().GetResult() : LiverySheet.Paint(look, body, size);
        return picture;
    }

    /// <summary>Frees all textures except those in <paramref name="keep"/>.</summary>
    public void Clear(IReadOnlySet<Texture>? keep = null)
    {
        foreach (var (key, picture) in _pictures.ToArray())
        {
            if (keep?.Contains(picture) == true) continue;
            picture.Dispose();
            _pictures.Remove(key);
        }
        _painting.Clear();
    }
}
