using System.Numerics;

/// <summary>A map of the world, centred on one circuit.</summary>
public sealed class CircuitsMap : UIElement
{
    private static readonly Vector2 MapSize = new(2300, 862.5f), SeaMargin = new(800, 500);

    public UIMapController mapController;

    /// <summary>The marks of all circuits on the map, in the order of <see cref="ECircuit"/>.</summary>
    public Node[] circuitPoints;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Night", out Graphic nightBackground).Fill();
        nightBackground.Painter = (canvas, view) => canvas.Fill(view, Theme.DarkestNavy.Alpha(.8f));
        ui.Put("Scroll", out ScrollView view).Fill();
        view.Horizontal = true;
        // There is sea around the map, so that circuits at its edge can be centred, too.
        view.Content.Rect.Size = MapSize + 2 * SeaMargin;
        var map = new UIBuilder(view.Content);
        map.Put("World", out WorldMap world).At(SeaMargin.X, SeaMargin.Y, MapSize.X, MapSize.Y);
        world.Color = Theme.NeutralBackgroundColour;
        world.CatchesTouches = false;
        circuitPoints = new Node[(int)ECircuit.Count];
        for (var i = 0; i < circuitPoints.Length; i++)
        {
            var position = SeaMargin + WorldMap.GetPosition((ECircuit)i) * MapSize;
            map.Put("Point", out Graphic point).At(position.X - 36, position.Y - 36, 72, 72).Hidden();
            point.Painter = DrawCircuitMark;
            point.CatchesTouches = false;
            circuitPoints[i] = point.Node;
        }
        ui.Put("Shade", out Graphic darkeningOverlay).Fill();
        darkeningOverlay.Painter = DarkenTopAndBottom;
        darkeningOverlay.CatchesTouches = false;
        ui.Box().Centre(1, 1).GetNode(out var centre);

        // The map's controller uses its fields as soon as it becomes
        // active, so the map stays inactive until these fields are set.
        view.Node.SetActive(false);
        mapController = view.Node.Add<UIMapController>();
        mapController.scrollRect = view;
        mapController.scrollTransform = view.Node;
        mapController.contentRect = view.Content;
        mapController.centeringTarget = centre;
        (mapController.yOffset, mapController.canvasGroup) = (0, view.Content.GetOrAdd<CanvasGroup>());
        view.Node.SetActive(true);
    }

    /// <summary>Darkens the top and the bottom of the map, so that the texts there can be read.</summary>
    private static void DarkenTopAndBottom(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect view)
    {
        var head = new SkiaSharp.SKRect(0, 0, view.Width, 150);
        var bottomArea = new SkiaSharp.SKRect(0, view.Height - 210, view.Width, view.Height);
        canvas.Fill(head, ShapeUtility.Down(head, Theme.DarkestNavy, Theme.DarkestNavy.Alpha(0)));
        canvas.Fill(bottomArea, ShapeUtility.Down(bottomArea, Theme.DarkestNavy.Alpha(0), Theme.DarkestNavy));
    }

    private static void DrawCircuitMark(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect box)
    {
        canvas.DrawDisc(box.MidX, box.MidY, 34, Theme.Amber.Alpha(.14f));
        canvas.DrawDisc(box.MidX, box.MidY, 20, Theme.Amber.Alpha(.3f));
        canvas.DrawDisc(box.MidX, box.MidY, 9, Theme.Amber);
        canvas.DrawDisc(box.MidX, box.MidY, 3.5f, Theme.DarkestNavy);
    }

    private Node? _shownCircuit;
    private Vector2 _viewSize;

    /// <summary>Centres the circuit again when the window's size has changed.</summary>
    protected override void OnLateFrame()
    {
        if (_shownCircuit == null || _viewSize == Node.Rect.Size) return;
        _viewSize = Node.Rect.Size;
        mapController.CenterOnNode(_shownCircuit, true);
    }

    public void Show(int circuit, bool animate)
    {
        _shownCircuit = circuitPoints[circuit];
        _viewSize = Node.Rect.Size;
        for (var i = 0; i < circuitPoints.Length; i++) circuitPoints[i].SetActive(i == circuit);
        mapController.CenterOnNode(circuitPoints[circuit], animate);
    }
}
