using SkiaSharp;

public static class ValueBarArt
{
    /// <summary>Draws a bar with slanted ends.</summary>
    public static void Paint(SKCanvas canvas, SKRect box, float filled, SKColor colour, float change = 0,
        SKColor colourOfChange = default, SKColor? grooveColour = null)
    {
        using (var shape = ShapeUtility.SlantedBox(box, .5f)) canvas.Fill(shape, grooveColour ?? Theme.BarGroove);
        Part(canvas, box, 0, filled, colour);
        if (change != 0)
            Part(canvas, box, Math.Min(filled, filled - change), Math.Max(filled, filled - change), colourOfChange);
    }

    private static void Part(SKCanvas canvas, SKRect box, float from, float to, SKColor colour)
    {
        from = Math.Clamp(from, 0, 1);
        to = Math.Clamp(to, 0, 1);
        if (to - from < .0005f) return;
        using var part =
            ShapeUtility.SlantedBox(
                new SKRect(box.Left + from * box.Width, box.Top, box.Left + to * box.Width, box.Bottom), .5f);
        canvas.Fill(part, colour);
    }
}

/// <summary>A bar for a value. The part that was just gained or lost is highlighted at its end.</summary>
public sealed class ValueBar : Graphic
{
    public ValueBar()
    {
        CatchesTouches = false;
        Color = Theme.Bone;
    }

    /// <summary>The filled part, from 0 to 1.</summary>
    public float Value
    {
        get;
        set
        {
            value = float.IsNaN(value) ? 0 : Math.Clamp(value, 0, 1);
            if (field == value || (MathF.Abs(field - value) < 1 / 1024f && value is not (0 or 1))) return;
            field = value;
            Repaint();
        }
    }

    /// <summary>
    /// How much of the value was just gained; negative if it was lost. The bar shows this part in another colour.
    /// </summary>
    public float RecentChange { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// Whether the gained part is amber instead of green, as for the rewards of the race that has just ended.
    /// </summary>
    public bool ShowsGainInAmber
    {
        get;
        set
        {
            field = value;
            Repaint();
        }
    }

    /// <summary>
    /// The colour of the empty part. Use a light one over a dark picture, where
    /// an empty bar couldn't be seen, and a transparent one over another bar.
    /// </summary>
    public SKColor GrooveColour { get; set; } = Theme.BarGroove;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var changeColour = RecentChange < 0 ? Theme.Bad : ShowsGainInAmber ? Theme.Amber : Theme.Good;
        ValueBarArt.Paint(canvas, rect, Value, Color, RecentChange, changeColour, GrooveColour);
    }
}

/// <summary>A bar of equal pieces, for small numbers such as the races left on a contract.</summary>
public sealed class SegmentedBar : Graphic
{
    public SegmentedBar()
    {
        CatchesTouches = false;
        Color = Theme.Bone;
    }

    public int Count { get; set => SetAndRepaint(ref field, value); } = 4;
    public int FilledCount { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// The index of the first filled piece. The pieces before it stay
    /// empty, so that it is possible to fill only one in the middle.
    /// </summary>
    public int First { get; set => SetAndRepaint(ref field, value); }

    /// <summary>
    /// The colour of empty pieces. Use a pale one on a card that turns
    /// light when it is chosen, where dark pieces would look filled.
    /// </summary>
    public SKColor GrooveColour { get; set; } = Theme.BarGroove;

    /// <summary>Whether each piece is 9 wide and 16 high. Otherwise, the pieces fill the whole bar.</summary>
    public bool HasSmallSegments { get; set; }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        const float gap = 4;
        var width = HasSmallSegments ? 9 : (rect.Width - gap * (Count - 1)) / Math.Max(1, Count);
        var height = HasSmallSegments ? Math.Min(16, rect.Height) : rect.Height;
        var emptyColour = HasSmallSegments ? Color.Alpha(.17f) : GrooveColour;
        for (var i = 0; i < Count; i++)
        {
            using var piece = ShapeUtility.SlantedBox(
                ShapeUtility.At(i * (width + gap) + (HasSmallSegments ? 2 : 0), rect.MidY - height / 2, width, height),
                1);
            canvas.Fill(piece, i >= First && i < FilledCount ? Color : emptyColour);
        }
    }
}
