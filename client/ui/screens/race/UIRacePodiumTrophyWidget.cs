/*
 * Renders a turning trophy with its own camera into a texture, which an image on the page
 * displays; a flat drawing stands in when the world has no window. Activation runs Setup, which
 * makes the texture, then builds the model for the player's series and places the camera to fit
 * it. OnFrame turns the model, and OnDeactivate releases the texture, so the next activation makes
 * a new one. TrophyGraphic paints the flat version from the same TrophyShapes data.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// The trophy of the player's tier, which turns in the evening sun. On machines without 3D, it is a still image.
/// </summary>
public class UIRacePodiumTrophyWidget : UIElement
{
    private const float RotationDegreesPerSecond = 24, ResolutionScale = 1.5f;

    /// <summary>
    /// The trophy's position, far below the rest of the 3D world, so that the camera sees nothing else.
    /// </summary>
    private static readonly Vector3 TrophyWorldPosition = new(0, -400, 0);
    private static readonly Atmosphere Light = Atmosphere.Showroom with
    {
        Exposure = .8f,
        Sun = new(3.1f, 2.5f, 1.9f),
        HorizonColor = new(.62f, .4f, .3f),
        ZenithColor = new(.3f, .3f, .46f),
        GroundColor = new(.12f, .08f, .1f),
        IsPhotoStudio = false,
    };

    public Node trophyPosition;
    public Image trophyImage;
    public Camera trophyCamera;
    public string[] rankedTrophyModels = TrophyShapes.CupNames;
    private TrophyGraphic _drawnTrophy = null!;
    private Node? _trophyModel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Drawn", out _drawnTrophy).Fill();
        _drawnTrophy.SetActive(!World.Current.HasWindow);
        ui.Put("Trophy", out trophyImage).Fill();
        trophyImage.CatchesTouches = false;
        // The node has no parent and starts inactive; Setup switches it on, and OnDeactivate
        // switches it off again.
        trophyPosition = new Node("TrophyPosition", null, active: false);
        trophyPosition.Transform.Position = TrophyWorldPosition;
        trophyCamera = new Node("TrophyCamera", trophyPosition).Add<Camera>();
        trophyCamera.FieldOfView = 24;
        trophyCamera.Clear = CameraBackground.Color;
        trophyCamera.ClearColor = SKColors.Transparent;
        trophyCamera.Atmosphere = Light;
        trophyCamera.ReflectingFloorHeight = null;
    }

    protected override void OnActivate() => Setup();

    public void Setup()
    {
        if (!Game.IsActive()) return;
        trophyPosition.SetActive(true);
        var (width, height) = GetCarPixelRect();
        // Setup can run again while a texture is still held, so the old one is released before its
        // reference is overwritten.
        trophyCamera.Target?.Dispose();
        // An image of 200 by 300 gets a texture of 300 by 450. GetCarPixelRect returns at least 16
        // for both sides, so the texture can't be empty even if the layout has no size yet.
        trophyCamera.Target = new RenderTexture((int)(width * ResolutionScale), (int)(height * ResolutionScale));
        trophyImage.Sprite = trophyCamera.Target;
        CreateTrophyModel();
    }

    /// <returns>
    /// The width and height of the trophy's picture, in the units of the
    /// page's layout. Despite the method's name, no car is measured.
    /// </returns>
    public (float Width, float Height) GetCarPixelRect() => (Math.Max(16, trophyImage.Node.Rect.Width),
        Math.Max(16, trophyImage.Node.Rect.Height));

    public void CreateTrophyModel()
    {
        // A series ID outside the array takes the nearest end: with four names, ID 6 gives index
        // 3. The array needs at least one name, because Clamp throws if its maximum is below its
        // minimum.
        var name = rankedTrophyModels[
            Math.Clamp(Game.instance.player.playerChampionshipData.currentSeriesID, 0, rankedTrophyModels.Length - 1)];
        _drawnTrophy.TrophyName = name;
        _trophyModel?.Destroy();
        _trophyModel = new Node(name, trophyPosition);
        var trophyRenderer = _trophyModel.Add<MeshRenderer>();
        var metalMaterial = new Material("CarPaint");
        metalMaterial.Set("_PrimaryColor", TrophyShapes.GetMetalColour(name));
        metalMaterial.Set("_Metallic", 1f);
        metalMaterial.Set("_Roughness", .12f);
        // The mesh must be set before the camera is placed below, because MeasureTarget reads its
        // bounds.
        trophyRenderer.Mesh = TrophyShapes.Build(name);
        trophyRenderer.Material = metalMaterial;
        trophyRenderer.CastsShadows = false;
        trophyCamera.Node.Transform.Position = TrophyWorldPosition + CalculateCameraDistance();
        trophyCamera.Node.Transform.LookAt(TrophyWorldPosition
            + new Vector3(0, MeasureTarget(trophyPosition).Centre.Y, 0));
        trophyCamera.FocusPoint = TrophyWorldPosition;
    }

    /// <summary>The camera's distance from the trophy: as near as possible while all of it is visible.</summary>
    public Vector3 CalculateCameraDistance()
    {
        var (centre, size) = MeasureTarget(trophyPosition);
        var (width, height) = GetCarPixelRect();
        // The field of view is taken as vertical, so the width is turned into the height it would
        // need: a width of 1 in an image half as wide as it is high counts as 2.
        var largestSize = Math.Max(size.X / (width / height), size.Y);
        // Half the size over the tangent of half the angle gives the distance at which it fills
        // the view, and the depth is added on top. A largest size of 2 and a depth of 1 give 1 /
        // tan 12° + 1, about 5.7.
        var distance = largestSize * .5f / MathF.Tan(trophyCamera.FieldOfView * .5f * MathF.PI / 180) + size.Z;
        return new(0, centre.Y + distance * .12f, distance);
    }

    /// <summary>
    /// Joins the meshes' own bounds without applying the nodes' positions or rotations. If no mesh
    /// is found, low stays above high and the result is a zero centre and size.
    /// </summary>
    public static (Vector3 Centre, Vector3 Size) MeasureTarget(Node target)
    {
        var low = new Vector3(float.MaxValue);
        var high = new Vector3(float.MinValue);
        foreach (var part in target.GetAllBelow<MeshRenderer>())
            if (part.Mesh is { } mesh)
            {
                low = Vector3.Min(low, mesh.Min);
                high = Vector3.Max(high, mesh.Max);
            }
        return low.X > high.X ? default : ((low + high) / 2, high - low);
    }

    /// <summary>
    /// The angle comes from the clock and not from a running sum, so the frame rate doesn't affect
    /// the speed. After 20 seconds it is 480 % 360 = 120 degrees; a full turn takes 15.
    /// </summary>
    protected override void OnFrame()
    {
        if (_trophyModel != null)
            _trophyModel.Transform.LocalEulerAngles =
                new(0, (float)(Clock.RealTime * RotationDegreesPerSecond % 360), 0);
    }

    protected override void OnDeactivate()
    {
        trophyPosition.SetActive(false);
        // The image lets go of the texture before it is disposed.
        trophyImage.Sprite = null;
        trophyCamera.Target?.Dispose();
        trophyCamera.Target = null;
    }

    /// <summary>
    /// The node lies outside this widget's own tree, so it has to be destroyed here.
    /// </summary>
    protected override void OnRemove() => trophyPosition.Destroy();
}

/// <summary>Draws the trophy without 3D: a cup made of flat shapes, lit by the low sun from one side.</summary>
public sealed class TrophyGraphic : CachedGraphic
{
    public string TrophyName { get; set => SetAndInvalidate(ref field, value); } = TrophyShapes.CupNames[0];

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        const float plinthHeight = .3f, halfWidth = .5f;
        var outline = TrophyShapes.Outline(TrophyName);
        var metalColour = TrophyShapes.GetMetalColour(TrophyName);
        // One unit of the shape becomes this many pixels. For an outline 1.6 high in a box of 100
        // by 200, it is the smaller of 200 / 2 and 100 / 2, so 50.
        var scale = Math.Min(box.Height / (outline[^1].Y + plinthHeight + .1f), box.Width / 2);
        canvas.Translate(box.MidX, box.Bottom);
        // The negative factor makes Y point upwards from the bottom centre of the box, as the
        // outline expects.
        canvas.Scale(scale, -scale);
        canvas.Fill(new SKRect(-halfWidth, 0, halfWidth, plinthHeight), Theme.FromHex("241F2C"), .03f);
        canvas.Translate(0, plinthHeight);

        using var metalShader = SKShader.CreateLinearGradient(new(-.62f, 0), new(.62f, 0),
            [
                Theme.Mix(metalColour, Theme.DarkestNavy, .55f), Theme.Mix(metalColour, Theme.DarkestNavy, .2f),
                Theme.Mix(metalColour, SKColors.White, .55f),
                metalColour, Theme.Mix(metalColour, Theme.DarkestNavy, .35f),
                Theme.Mix(metalColour, Theme.PanelEdgeHighlight, .5f)
            ],
            [0, .22f, .36f, .52f, .86f, 1], SKShaderTileMode.Clamp);
        using var cupPaint = new SKPaint { IsAntialias = true, Shader = metalShader };
        using var handlePaint = new SKPaint
        {
            IsAntialias = true, Shader = metalShader, Style = SKPaintStyle.Stroke, StrokeWidth = .07f,
            StrokeCap = SKStrokeCap.Round
        };
        // The handles are drawn first, so that the cup covers them where they overlap. Their
        // points are mirrored, not the canvas, so the light stays on the same side for both.
        foreach (var side in new[] { 1, -1 })
        {
            using var handleBuilder = new SKPathBuilder();
            var handlePoints = TrophyShapes.GetHandlePath(TrophyName);
            handleBuilder.MoveTo(handlePoints[0].X * side, handlePoints[0].Y);
            foreach (var point in handlePoints.Skip(1)) handleBuilder.LineTo(point.X * side, point.Y);
            using var handlePath = handleBuilder.Detach();
            canvas.DrawPath(handlePath, handlePaint);
        }
        using var builder = new SKPathBuilder();
        builder.MoveTo(outline[0].X, outline[0].Y);
        foreach (var point in outline.Skip(1)) builder.LineTo(point.X, point.Y);
        // The outline describes one half of the cup; going back through it with X negated adds the
        // other half.
        foreach (var point in outline.Reverse()) builder.LineTo(-point.X, point.Y);
        builder.Close();
        using var cupPath = builder.Detach();
        canvas.DrawPath(cupPath, cupPaint);
    }
}
