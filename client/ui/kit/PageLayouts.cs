/// <summary>
/// Shares its children out over two rows of equal height, the first half above. As many as fit side by side stand in one row,
/// and what room is left makes them wider.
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
            var place = child.Rect.PlaceInParent;
            if (place.Left != x || place.Top != y || place.Width != width || place.Height != height) child.Rect.TopLeft(x, y, width, height);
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

    /// <summary>A few slots share the room.</summary>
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
            var place = child.Rect.PlaceInParent;
            if (place.Left != x || place.Top != lane * (height + Gap) || place.Height != height || place.Width != width)
                child.Rect.TopLeft(x, lane * (height + Gap), width, height);
            shown++;
        }
        var wide = columns * (width + Gap) + SetBack + 24;
        if (Node.Rect.Width != wide) Node.Rect.Width = wide;
    }
}

/// <summary>The result numeral: as high as the canvas leaves room for, at most 248.</summary>
internal sealed class GivesWay : Component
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

/// <summary>Leaves out what matters least in low windows.</summary>
internal sealed class DropsWhenLow : Component
{
    /// <summary>Set on the parent of what goes.</summary>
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
    /// <summary>The one part of a panel that low windows go without.</summary>
    public static Placed Drops(this Placed placed)
    {
        placed.Node.Parent!.Add<DropsWhenLow>().What = placed.Node;
        return placed;
    }
}

/// <summary>Sun rays and leaning confetti in the team's colours behind a result.</summary>
public sealed class ResultSky : StillPicture
{
    public LogoLook Team { get; set { if (field != value) { field = value; Changed(); } } } = new("", "", "", Theme.Hex("138A84"), Theme.Bone, Theme.Hex("FF7A33"));

    /// <summary>Confetti falls for whoever has something to celebrate.</summary>
    public bool Celebrates { get; set { if (field != value) { field = value; Changed(); } } } = true;

    protected override void Paint(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect box)
    {
        var horizon = box.Height * SkyArt.Evening.Bright.Horizon;
        var sky = new SkiaSharp.SKRect(0, 0, box.Width, horizon);
        SkyArt.Rays(canvas, sky, new(264, horizon), Theme.SunCore.Alpha(.085f), 26);
        if (!Celebrates) return;
        var random = new Random(5);

        // A pale piece behind a name would read as a letter of it.
        SkiaSharp.SKColor[] colours = [Team.Primary, Team.Tertiary, Theme.Mix(Team.Secondary, Theme.Ink0, .6f), Theme.Amber];
        for (var i = 0; i < 70; i++)
        {
            var (x, y) = (random.NextSingle() * 600, random.NextSingle() * horizon);
            using var piece = Shapes.LeanBox(Shapes.At(x, y, 5 + random.NextSingle() * 9, 14 + random.NextSingle() * 26));
            canvas.Fill(piece, colours[i % colours.Length].Alpha(.35f + .4f * random.NextSingle()));
        }
    }
}
