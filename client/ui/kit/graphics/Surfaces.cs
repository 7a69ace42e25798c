using SkiaSharp;

public enum Surface { Panel, Dialog, Tile, SunkenArea, Row, Plain }

/// <summary>
/// Draws the background of an element, depending on its kind: for example, panels have a shadow and a light top edge.
/// </summary>
public sealed class UIElementBackground : OpaqueGraphic
{
    public Surface Kind
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    protected override bool IsOpaque => Kind is not (Surface.SunkenArea or Surface.Plain);

    protected override void Draw(SKCanvas canvas, SKRect rect) => Paint(canvas, rect, Kind);

    public static void Paint(SKCanvas canvas, SKRect rect, Surface kind)
    {
        switch (kind)
        {
            case Surface.Panel:
            case Surface.Dialog:
            case Surface.Tile:
                (kind == Surface.Dialog ? Shadow.Dialog : Shadow.Panel).Draw(canvas, rect);
                canvas.Fill(rect, Theme.DarkNavy.Alpha(kind == Surface.Dialog ? 1 : .94f), Theme.PanelCornerRadius);
                var upperHalf = new SKRect(rect.Left, rect.Top, rect.Right, rect.MidY);
                canvas.Save();
                canvas.ClipRect(upperHalf);
                canvas.Fill(rect,
                    ShapeUtility.Down(upperHalf, Theme.PanelTopTint.Alpha(.6f), Theme.PanelTopTint.Alpha(0)),
                    Theme.PanelCornerRadius);
                canvas.Restore();
                DrawEdgeLight(canvas, rect);
                break;
            case Surface.SunkenArea:
                canvas.Fill(rect, Theme.SunkenBackground, Theme.CornerRadius);
                break;
            case Surface.Row:
                canvas.Fill(rect, Theme.DarkNavy.Alpha(.94f), Theme.CornerRadius);
                break;
        }
    }

    /// <summary>Draws the evening light on the top edge of a panel.</summary>
    public static void DrawEdgeLight(SKCanvas canvas, SKRect rect)
    {
        var edge = new SKRect(rect.Left + 8, rect.Top, rect.Right - 8, rect.Top + 1);
        if (edge.Width > 0)
            canvas.Fill(edge,
                ShapeUtility.HorizontalGradient(edge,
                [
                    Theme.PanelEdgeHighlight.Alpha(.6f), Theme.PanelEdgeHighlight.Alpha(.13f),
                    Theme.PanelEdgeHighlight.Alpha(0)
                ], [0, .55f, 1]));
    }
}

/// <summary>A thin line between two rows.</summary>
public sealed class LineGraphic : Graphic
{
    public LineGraphic() => CatchesTouches = false;

    protected override void Draw(SKCanvas canvas, SKRect rect) =>
        canvas.Fill(rect.Width > rect.Height
            ? new SKRect(0, rect.MidY - .5f, rect.Width, rect.MidY + .5f)
            : new SKRect(rect.MidX - .5f, 0, rect.MidX + .5f, rect.Height), Theme.LineColour);
}

/// <summary>The evening sky behind a screen.</summary>
public sealed class SkyGraphic : CachedGraphic
{
    public SkyArt.EveningSky Sky { get; set => SetAndInvalidate(ref field, value); } = SkyArt.EveningSky.Default;

    protected override void Paint(SKCanvas canvas, SKRect box) =>
        SkyArt.DrawBackdrop(canvas, box.Width, box.Height, Sky);

    /// <summary>
    /// Does nothing, so that the painted image stays in memory while the sky is hidden.
    /// Most pages show the same sky, and painting such a large image again would take long.
    /// </summary>
    protected override void OnDeactivate() { }
}

public enum PanelGradientKind { Rarity, Dusk, Reward, TeamColour }

/// <summary>The sky inside a panel, behind a face or a prize. Its bottom can fade into the panel below it.</summary>
public sealed class PanelGradientBackground : CachedGraphic
{
    public PanelGradientKind Kind
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }
    public int Quality { get; set => SetAndInvalidate(ref field, value); }
    public SKColor Team { get; set => SetAndInvalidate(ref field, value); } = Theme.FromHex("138A84");
    public float SunX
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    } = .5f;
    public float SunY
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    } = .62f;
    public float FadeHeight
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }

    /// <summary>
    /// Whether this sky is at the top of a panel. Only its upper corners are then round, like those of the panel.
    /// </summary>
    public bool Head
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }
    public float CornerRadius
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        if (Head || CornerRadius > 0)
        {
            var radius = CornerRadius > 0 ? CornerRadius : Theme.PanelCornerRadius;
            using var shape =
                new SKRoundRect(Head ? new SKRect(box.Left, box.Top, box.Right, box.Bottom + radius) : box, radius);
            canvas.ClipRoundRect(shape, antialias: true);
        }
        switch (Kind)
        {
            case PanelGradientKind.Rarity:
                SkyArt.Field(canvas, box, Theme.GetRarityColours(Quality), SunX, SunY, Quality == 5);
                break;
            case PanelGradientKind.Dusk:
                SkyArt.DrawSkyInPanel(canvas, box, .8f, SunX, SunY);
                break;
            case PanelGradientKind.Reward:
                SkyArt.DrawSkyInPanel(canvas, box, .7f, SunX, SunY);
                SkyArt.DrawRays(canvas, box, new(box.MidX, box.Top + box.Height * .42f), Theme.Bone.Alpha(.1f), 17,
                    .5f);
                break;
            case PanelGradientKind.TeamColour:
                canvas.Fill(box, ShapeUtility.Down(box, Theme.Mix(Team, Theme.DarkestNavy, .42f), Team));
                break;
        }
        if (FadeHeight > 0) SkyArt.FadeIntoPanel(canvas, box, FadeHeight, Theme.FromHex("1B1D2C"));
        canvas.Restore();
        if (Head) UIElementBackground.DrawEdgeLight(canvas, box);
    }
}
