/// <summary>
/// Lays out its children in two rows of equal height, with the first half of them in the upper row.
/// Up to three children share a single row. If there is room left, the children get wider.
/// </summary>
public sealed class TwoRowLayout : Component
{
    private const int MaxItemsInOneRow = 3;
    private const float MinChildWidth = 224, MaxChildWidth = 344, Gap = 16, Margin = 24;

    protected override void OnActivate() => LayoutChildren();
    protected override void OnLateFrame() => LayoutChildren();

    private void LayoutChildren()
    {
        var view = Node.Parent!.Rect;
        var count = 0;
        var index = 0;
        foreach (var child in Node.Children) count += child.IsSelfActive ? 1 : 0;
        if (count == 0) return;
        var rows = count <= MaxItemsInOneRow ? 1 : 2;
        var columnCount = (count + rows - 1) / rows;
        var height = (view.Height - Gap * (rows - 1)) / rows;
        var width = Math.Clamp((view.Width - Margin + Gap) / columnCount - Gap, MinChildWidth, MaxChildWidth);
        foreach (var child in Node.Children)
        {
            if (!child.IsSelfActive) continue;
            var x = index % columnCount * (width + Gap);
            var y = index / columnCount * (height + Gap);
            var bounds = child.Rect.AreaInParent;
            if (bounds.Left != x || bounds.Top != y || bounds.Width != width || bounds.Height != height)
                child.Rect.PlaceTopLeft(x, y, width, height);
            index++;
        }
        var totalWidth = columnCount * (width + Gap) - Gap + Margin;
        if (Node.Rect.Width != totalWidth) Node.Rect.Width = totalWidth;
    }
}

/// <summary>Places its children like cars on a starting grid: two lanes, the lower one 40 further back.</summary>
public sealed class StartingGridLayout : Component
{
    public float MinChildWidth { get; set; } = 246;

    /// <summary>
    /// The maximum width of a child. If there are only a few children, they get wider up to this limit.
    /// </summary>
    public float MaxChildWidth { get; set; } = 380;
    public float Gap { get; set; } = 16;
    public float LowerLaneIndent { get; set; } = 40;

    protected override void OnActivate() => LayoutChildren();
    protected override void OnLateFrame() => LayoutChildren();

    private void LayoutChildren()
    {
        var height = (Node.Parent!.Rect.Height - Gap) / 2;
        var columnCount = Math.Max(1, (Node.Children.Count(static child => child.IsSelfActive) + 1) / 2);
        var width = MathF.Floor(Math.Clamp((Node.Parent.Rect.Width - LowerLaneIndent - 24 + Gap) / columnCount - Gap,
            MinChildWidth, MaxChildWidth));
        var index = 0;
        foreach (var child in Node.Children)
        {
            if (!child.IsSelfActive) continue;
            var lane = index % 2;
            var x = index / 2 * (width + Gap) + lane * LowerLaneIndent;
            var bounds = child.Rect.AreaInParent;
            if (bounds.Left != x || bounds.Top != lane * (height + Gap) || bounds.Height != height
                || bounds.Width != width)
                child.Rect.PlaceTopLeft(x, lane * (height + Gap), width, height);
            index++;
        }
        var totalWidth = columnCount * (width + Gap) + LowerLaneIndent + 24;
        if (Node.Rect.Width != totalWidth) Node.Rect.Width = totalWidth;
    }
}

/// <summary>Fits the large number on a result page to the height of the window, up to a font size of 248.</summary>
internal sealed class ResultNumberFontScaler : Component
{
    protected override void OnActivate() => UpdateSize();
    protected override void OnLateFrame() => UpdateSize();

    private void UpdateSize()
    {
        var height = Node.FindInSelfOrAncestors<Canvas>()?.Size.Y ?? 720;
        var size = Math.Clamp(height - 472, 96, 248);
        var label = Get<Label>()!;
        if (label.Style.Size == size) return;
        label.Style = label.Style with { Size = size, LineHeight = size };
        Node.Rect.Height = size;
    }
}

/// <summary>Hides the least important part of a panel if the window isn't tall enough for all of it.</summary>
internal sealed class HeightDependentVisibility : Component
{
    /// <summary>
    /// The node that is hidden while the window isn't tall enough. It is a child of this component's node.
    /// </summary>
    public Node Target { get; set; } = null!;

    protected override void OnActivate() => UpdateVisibility();
    protected override void OnLateFrame() => UpdateVisibility();

    private void UpdateVisibility()
    {
        var isWindowTallEnough = (Node.FindInSelfOrAncestors<Canvas>()?.Size.Y ?? 720) >= 690;
        if (Target.IsSelfActive != isWindowTallEnough) Target.SetActive(isWindowTallEnough);
    }
}

public static class PlacedElementExtensions
{
    /// <summary>Hides this element if the window isn't tall enough for the whole panel.</summary>
    public static PlacedElement HideIfWindowTooShort(this PlacedElement element)
    {
        element.Node.Parent!.Add<HeightDependentVisibility>().Target = element.Node;
        return element;
    }
}

/// <summary>Sun rays behind a result, with confetti in the team's colours in front of them.</summary>
public sealed class ResultBackground : CachedGraphic
{
    public LogoLook Team { get; set; } = new("", "", "", Theme.FromHex("138A84"), Theme.Bone, Theme.FromHex("FF7A33"));

    /// <summary>Whether confetti falls, because there is something to celebrate.</summary>
    public bool HasConfetti
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    } = true;

    protected override void OnCreate() => new UIBuilder(Node).Put("Confetti", out Confetti _).At(0, 0, 600, 500);

    protected override void Paint(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect area)
    {
        var horizonY = area.Height * SkyArt.EveningSky.Bright.RelativeHorizonY;
        SkyArt.DrawRays(canvas, new(0, 0, area.Width, horizonY), new(264, horizonY), Theme.SunCore.Alpha(.085f), 26);
    }
}

/// <summary>
/// Pieces of confetti that fall and turn as long as <see cref="ResultBackground.HasConfetti"/> is set.
/// </summary>
public sealed class Confetti : Graphic
{
    private const float FadeDistance = 80;

    private readonly record struct ConfettiPiece(
        float X,
        float Start,
        float Width,
        float Height,
        float Speed,
        float StartAngle,
        float Alpha);

    private readonly ConfettiPiece[] _pieces;
    private ResultBackground _resultBackground = null!;
    private float _elapsedFallingSeconds;

    public Confetti()
    {
        CatchesTouches = false;
        var random = new Random(5);
        _pieces =
        [
            .. Enumerable.Range(0, 70).Select(_ => new ConfettiPiece(random.NextSingle(), random.NextSingle(),
                5 + random.NextSingle() * 9, 14 + random.NextSingle() * 26, 30 + random.NextSingle() * 50,
                random.NextSingle() * MathF.Tau, .35f + .4f * random.NextSingle()))
        ];
    }

    protected override float DrawMargin => 8;

    protected override void OnCreate() => _resultBackground = Node.FindInSelfOrAncestors<ResultBackground>()!;

    protected override void OnFrame()
    {
        if (!_resultBackground.HasConfetti) return;
        _elapsedFallingSeconds += Clock.RealDelta;
        Repaint();
    }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (!_resultBackground.HasConfetti) return;

        // The confetti has no pale colours, because a pale piece behind a name would look like one of its letters.
        var team = _resultBackground.Team;
        SkiaSharp.SKColor[] colours =
            [team.Primary, team.Tertiary, Theme.Mix(team.Secondary, Theme.DarkestNavy, .6f), Theme.Amber];
        for (var i = 0; i < _pieces.Length; i++)
        {
            var piece = _pieces[i];
            var y = (piece.Start * rect.Height + piece.Speed * _elapsedFallingSeconds) % rect.Height;
            var width = piece.Width
                * (.3f + .7f * MathF.Abs(MathF.Cos(piece.StartAngle + _elapsedFallingSeconds * piece.Speed / 30)));
            var opacity = Math.Min(1, Math.Min(y, rect.Height - y) / FadeDistance);
            using var shape = ShapeUtility.SlantedBox(ShapeUtility.At(piece.X * rect.Width - width / 2,
                y - piece.Height / 2, width, piece.Height));
            canvas.Fill(shape, colours[i % colours.Length].Alpha(piece.Alpha * opacity));
        }
    }
}
