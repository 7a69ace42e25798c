using SkiaSharp;

public enum Surface { Panel, Dialog, Tile, Well, Row, Plain }

/// <summary>The background of elements: panels with a light top edge, sunken wells, and rows.</summary>
public sealed class SurfaceGraphic : OpaqueGraphic
{
    public Surface Kind { get; set { field = value; Repaint(); } }

    protected override bool IsDense => Kind is not (Surface.Well or Surface.Plain);

    protected override void Draw(SKCanvas canvas, SKRect rect) => Paint(canvas, rect, Kind);

    public static void Paint(SKCanvas canvas, SKRect rect, Surface kind)
    {
        switch (kind)
        {
            case Surface.Panel:
            case Surface.Dialog:
            case Surface.Tile:
                (kind == Surface.Dialog ? Shadow.Dialog : Shadow.Panel).Draw(canvas, rect);
                canvas.Fill(rect, Theme.Dark2.Alpha(kind == Surface.Dialog ? 1 : .94f), Theme.PanelCorner);
                var veil = new SKRect(rect.Left, rect.Top, rect.Right, rect.MidY);
                canvas.Save();
                canvas.ClipRect(veil);
                canvas.Fill(rect, Shapes.Down(veil, Theme.PanelVeil.Alpha(.6f), Theme.PanelVeil.Alpha(0)), Theme.PanelCorner);
                canvas.Restore();
                LastLight(canvas, rect);
                break;
            case Surface.Well: canvas.Fill(rect, Theme.Well, Theme.Corner); break;
            case Surface.Row: canvas.Fill(rect, Theme.Dark2.Alpha(.94f), Theme.Corner); break;
        }
    }

    /// <summary>Draws the evening light on the top edge of a panel.</summary>
    public static void LastLight(SKCanvas canvas, SKRect rect)
    {
        var edge = new SKRect(rect.Left + 8, rect.Top, rect.Right - 8, rect.Top + 1);
        if (edge.Width > 0)
            canvas.Fill(edge, Shapes.Across(edge, [Theme.LastLight.Alpha(.6f), Theme.LastLight.Alpha(.13f), Theme.LastLight.Alpha(0)], [0, .55f, 1]));
    }
}

/// <summary>A thin line between two rows.</summary>
public sealed class LineGraphic : Graphic
{
    public LineGraphic() => CatchesTouches = false;

    protected override void Draw(SKCanvas canvas, SKRect rect) =>
        canvas.Fill(rect.Width > rect.Height ? new SKRect(0, rect.MidY - .5f, rect.Width, rect.MidY + .5f) : new SKRect(rect.MidX - .5f, 0, rect.MidX + .5f, rect.Height), Theme.Line);
}

/// <summary>The evening sky behind a screen.</summary>
public sealed class SkyGraphic : CachedGraphic
{
    public SkyArt.Evening Evening { get; set { if (field != value) { field = value; Invalidate(); } } } = SkyArt.Evening.Usual;

    protected override void Paint(SKCanvas canvas, SKRect box) => SkyArt.Backdrop(canvas, box.Width, box.Height, Evening);

    /// <summary>
    /// Keeps the painted image while the sky isn't on screen, because it is the largest image of all, and most pages show it.
    /// </summary>
    protected override void OnDeactivate() { }
}

public enum Field { Quality, Dusk, Reward, Team }

/// <summary>The sky inside a panel, behind a face or a prize. Its bottom can fade into the panel below it.</summary>
public sealed class FieldGraphic : CachedGraphic
{
    public Field Kind { get; set { field = value; Invalidate(); } }
    public int Quality { get; set { if (field != value) { field = value; Invalidate(); } } }
    public SKColor Team { get; set { if (field != value) { field = value; Invalidate(); } } } = Theme.Hex("138A84");
    public float SunX { get; set { field = value; Invalidate(); } } = .5f;
    public float SunY { get; set { field = value; Invalidate(); } } = .62f;
    public float Sinks { get; set { field = value; Invalidate(); } }

    /// <summary>Whether the sky fills the top of a panel, so that only its upper corners are round.</summary>
    public bool Head { get; set { field = value; Invalidate(); } }
    public float Radius { get; set { field = value; Invalidate(); } }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        canvas.Save();
        if (Head || Radius > 0)
        {
            var radius = Radius > 0 ? Radius : Theme.PanelCorner;
            using var shape = new SKRoundRect(Head ? new SKRect(box.Left, box.Top, box.Right, box.Bottom + radius) : box, radius);
            canvas.ClipRoundRect(shape, antialias: true);
        }
        switch (Kind)
        {
            case Field.Quality: SkyArt.Field(canvas, box, Theme.Quality(Quality), SunX, SunY, Quality == 5); break;
            case Field.Dusk: SkyArt.Dusk(canvas, box, .8f, SunX, SunY); break;
            case Field.Reward:
                SkyArt.Dusk(canvas, box, .7f, SunX, SunY);
                SkyArt.Rays(canvas, box, new(box.MidX, box.Top + box.Height * .42f), Theme.Bone.Alpha(.1f), 17, .5f);
                break;
            case Field.Team: canvas.Fill(box, Shapes.Down(box, Theme.Mix(Team, Theme.Dark0, .42f), Team)); break;
        }
        if (Sinks > 0) SkyArt.SinkInto(canvas, box, Sinks, Theme.Hex("1B1D2C"));
        canvas.Restore();
        if (Head) SurfaceGraphic.LastLight(canvas, box);
    }
}
