/// <summary>
/// Lays out its children in two rows of equal height, with the first half above.
/// Up to three share a single row. If there is room left, they get wider.
/// </summary>
public sealed class TwoRows : Component
{
    private const int FitInOne = 3;
    private const float Narrowest = 224, Widest = 344, Gap = 16, Margin = 24;

    protected override void OnActivate() => Place();
    protected override void OnLateFrame() => Place();

    private void Place()
    {
        var (view, count, at) = (Node.Parent!.Rect, 0, 0);
        foreach (var child in Node.Children) count += child.ActiveSelf ? 1 : 0;
        if (count == 0) return;
        var rows = count <= FitInOne ? 1 : 2;
        var columns = (count + rows - 1) / rows;
        var height = (view.Height - Gap * (rows - 1)) / rows;
        var width = Math.Clamp((view.Width - Margin + Gap) / columns - Gap, Narrowest, Widest);
        foreach (var child in Node.Children)
        {
            if (!child.ActiveSelf) continue;
            var (x, y) = (at % columns * (width + Gap), at / columns * (height + Gap));
            var bounds = child.Rect.PlaceInParent;
            if (bounds.Left != x || bounds.Top != y || bounds.Width != width || bounds.Height != height) child.Rect.TopLeft(x, y, width, height);
            at++;
        }
        var wide = columns * (width + Gap) - Gap + Margin;
        if (Node.Rect.Width != wide) Node.Rect.Width = wide;
    }
}

/// <summary>Places its children like cars on a starting grid: two lanes, the lower one 40 further back.</summary>
public sealed class GridSlots : Component
{
    public float Width { get; set; } = 246;

    /// <summary>The greatest width of a slot. If there are only a few, they get wider to fill the room.</summary>
    public float Widest { get; set; } = 380;
    public float Gap { get; set; } = 16;
    public float SetBack { get; set; } = 40;

    protected override void OnActivate() => Place();
    protected override void OnLateFrame() => Place();

    private void Place()
    {
        var height = (Node.Parent!.Rect.Height - Gap) / 2;
        var columns = Math.Max(1, (Node.Children.Count(static child => child.ActiveSelf) + 1) / 2);
        var width = MathF.Floor(Math.Clamp((Node.Parent.Rect.Width - SetBack - 24 + Gap) / columns - Gap, Width, Widest));
        var shown = 0;
        foreach (var child in Node.Children)
        {
            if (!child.ActiveSelf) continue;
            var lane = shown % 2;
            var x = shown / 2 * (width + Gap) + lane * SetBack;
            var bounds = child.Rect.PlaceInParent;
            if (bounds.Left != x || bounds.Top != lane * (height + Gap) || bounds.Height != height || bounds.Width != width)
                child.Rect.TopLeft(x, lane * (height + Gap), width, height);
            shown++;
        }
        var wide = columns * (width + Gap) + SetBack + 24;
        if (Node.Rect.Width != wide) Node.Rect.Width = wide;
    }
}

/// <summary>Scales the large number on a result page to the height that the canvas leaves free, 248 at most.</summary>
internal sealed class FittedNumeral : Component
{
    protected override void OnActivate() => Fit();
    protected override void OnLateFrame() => Fit();

    private void Fit()
    {
        var height = Node.GetAbove<Canvas>()?.Size.Y ?? 720;
        var size = Math.Clamp(height - 472, 96, 248);
        var label = Get<Label>()!;
        if (label.Style.Size == size) return;
        label.Style = label.Style with { Size = size, LineHeight = size };
        Node.Rect.Height = size;
    }
}

/// <summary>Hides the least important part of a panel if the window is low.</summary>
internal sealed class DropsWhenLow : Component
{
    /// <summary>The part that is hidden. This component belongs to the part's parent.</summary>
    public Node What { get; set; } = null!;

    protected override void OnActivate() => Check();
    protected override void OnLateFrame() => Check();

    private void Check()
    {
        var room = (Node.GetAbove<Canvas>()?.Size.Y ?? 720) >= 690;
        if (What.ActiveSelf != room) What.SetActive(room);
    }
}

public static class DropExtensions
{
    /// <summary>Hides this part of a panel if the window is low.</summary>
    public static Placed Drops(this Placed placed)
    {
        placed.Node.Parent!.Add<DropsWhenLow>().What = placed.Node;
        return placed;
    }
}

/// <summary>Sun rays behind a result, with confetti in the team's colours in front of them.</summary>
public sealed class ResultSky : CachedGraphic
{
    public LogoLook Team { get; set; } = new("", "", "", Theme.Hex("138A84"), Theme.Bone, Theme.Hex("FF7A33"));

    /// <summary>Whether confetti falls, because there is something to celebrate.</summary>
    public bool Celebrates { get; set { field = value; Repaint(); } } = true;

    protected override void OnCreate() => new Ui(Node).Put("Confetti", out Confetti _).At(0, 0, 600, 500);

    protected override void Paint(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect box)
    {
        var horizon = box.Height * SkyArt.Evening.Bright.Horizon;
        SkyArt.Rays(canvas, new(0, 0, box.Width, horizon), new(264, horizon), Theme.SunCore.Alpha(.085f), 26);
    }
}

/// <summary>Pieces of confetti that fall and turn as long as <see cref="ResultSky.Celebrates"/> is set.</summary>
public sealed class Confetti : Graphic
{
    private const float Fading = 80;

    private readonly record struct Piece(float X, float Start, float Width, float Height, float Speed, float Turn, float Alpha);

    private readonly Piece[] _pieces;
    private ResultSky _sky = null!;
    private float _time;

    public Confetti()
    {
        CatchesTouches = false;
        var dice = new Random(5);
        _pieces = [.. Enumerable.Range(0, 70).Select(_ => new Piece(dice.NextSingle(), dice.NextSingle(), 5 + dice.NextSingle() * 9,
            14 + dice.NextSingle() * 26, 30 + dice.NextSingle() * 50, dice.NextSingle() * MathF.Tau, .35f + .4f * dice.NextSingle()))];
    }

    protected override float Spread => 8;

    protected override void OnCreate() => _sky = Node.GetAbove<ResultSky>()!;

    protected override void OnFrame()
    {
        if (!_sky.Celebrates) return;
        _time += Clock.RealDelta;
        Repaint();
    }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        if (!_sky.Celebrates) return;

        // The confetti has no pale colours, because a pale piece behind a name would look like one of its letters.
        var team = _sky.Team;
        SkiaSharp.SKColor[] colours = [team.Primary, team.Tertiary, Theme.Mix(team.Secondary, Theme.Dark0, .6f), Theme.Amber];
        for (var i = 0; i < _pieces.Length; i++)
        {
            var piece = _pieces[i];
            var y = (piece.Start * rect.Height + piece.Speed * _time) % rect.Height;
            var width = piece.Width * (.3f + .7f * MathF.Abs(MathF.Cos(piece.Turn + _time * piece.Speed / 30)));
            var shown = Math.Min(1, Math.Min(y, rect.Height - y) / Fading);
            using var shape = Shapes.LeanBox(Shapes.At(piece.X * rect.Width - width / 2, y - piece.Height / 2, width, piece.Height));
            canvas.Fill(shape, colours[i % colours.Length].Alpha(piece.Alpha * shown));
        }
    }
}
