using SkiaSharp;

/// <summary>
/// Draws tyres: a ring with a letter that shows compound and wear, or the whole wheel for large pictures.
/// </summary>
public static class TyreArt
{
    private const string MakerName = "OROVAL";
    private const int GrooveCount = 48;

    /// <summary>
    /// Draws the ring and the letter of a compound. The ring shows how much of the
    /// tread is left: <paramref name="left"/> is that share, clockwise from the top.
    /// </summary>
    /// <param name="small">
    /// Whether the letter fills the whole ring, so that players can read it in narrow rows.
    /// Colour-blind players need the letter to tell the compounds apart.
    /// </param>
    public static void Draw(SKCanvas canvas, int compound, SKRect box, float left = 1, bool small = false)
    {
        var colour = Theme.Tyres[compound];
        var size = Math.Min(box.Width, box.Height);
        canvas.Save();
        canvas.Translate(box.MidX - size / 2, box.MidY - size / 2);
        canvas.Scale(size / 40);
        canvas.DrawDisc(20, 20, 20, Theme.DarkestNavy);
        using var ringPaint = new SKPaint
        {
            IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = small ? 5 : 3.6f, Color = colour.Alpha(.22f)
        };
        var radius = small ? 17.5f : 17;
        canvas.DrawCircle(20, 20, radius, ringPaint);
        ringPaint.Color = colour;
        canvas.DrawArc(new SKRect(20 - radius, 20 - radius, 20 + radius, 20 + radius), -90,
            360 * Math.Clamp(left, 0, 1), false, ringPaint);
        if (!small) canvas.DrawDisc(20, 20, 12, Theme.FromHex("23263A"));
        var text = Theme.TyreLetters[compound];
        Lettering.DrawCentred(canvas, text, 20, 20, 800, (text.Length > 1 ? 13 : 16) * (small ? 1.5f : 1), colour);
        canvas.Restore();
    }

    /// <summary>
    /// Draws a whole wheel with its tyre: two arcs in the colour of the compound, the maker's name, and ten spokes.
    /// </summary>
    public static void DrawWheel(SKCanvas canvas, int compound, SKRect box)
    {
        var colour = Theme.Tyres[compound];
        var size = Math.Min(box.Width, box.Height);
        canvas.Save();
        canvas.Translate(box.MidX, box.MidY);
        canvas.Scale(size / 264);
        canvas.Fill(new SKRect(-132, -132, 132, 132),
            SKShader.CreateRadialGradient(new(0, 0), 132,
                [Theme.FromHex("262839"), Theme.FromHex("1B1C29"), Theme.FromHex("0E0F18")], [.5f, .82f, 1],
                SKShaderTileMode.Clamp), 132);
        using var paint = new SKPaint { IsAntialias = true, Style = SKPaintStyle.Stroke };
        // Intermediate tyres have fine grooves, wet tyres deep ones, and all-weather tyres both in turn.
        float[] grooveDepths = (Compound)compound switch
        {
            Compound.Intermediate => [8], Compound.Wet => [14], Compound.AllWeather => [8, 14], _ => []
        };
        for (var i = 0; i < GrooveCount && grooveDepths.Length > 0; i++)
        {
            var depth = grooveDepths[i % grooveDepths.Length];
            canvas.Save();
            canvas.RotateDegrees(i * 360f / GrooveCount);
            canvas.Fill(ShapeUtility.At(-depth / 3 - 1, -133, depth / 1.5f + 2, depth + 1), Theme.DarkestNavy);
            canvas.Restore();
        }
        paint.StrokeWidth = 3;
        paint.Shader = SKShader.CreateSweepGradient(new(0, 0),
        [
            Theme.PanelEdgeHighlight.Alpha(0), Theme.PanelEdgeHighlight.Alpha(.0f), Theme.PanelEdgeHighlight.Alpha(.5f),
            Theme.PanelEdgeHighlight.Alpha(0)
        ], [0, .72f, .86f, 1]);
        canvas.DrawCircle(0, 0, 129, paint);
        paint.Shader = null;

        paint.Color = colour;
        paint.StrokeWidth = 9;
        var arcBounds = new SKRect(-110, -110, 110, 110);
        canvas.DrawArc(arcBounds, -56, 112, false, paint);
        canvas.DrawArc(arcBounds, 124, 112, false, paint);
        Lettering.DrawCentred(canvas, MakerName, 0, -106, 800, 24, colour);
        canvas.Save();
        canvas.RotateDegrees(180);
        Lettering.DrawCentred(canvas, MakerName, 0, -106, 800, 24, colour);
        canvas.Restore();

        canvas.DrawDisc(0, 0, 84, Theme.FromHex("B9BFD2"));
        canvas.DrawDisc(0, 0, 80, Theme.FromHex("171924"));
        using var spoke = ShapeUtility.Polygon((-3, -24, 1), (3, -24, 1), (4.4f, -52, 1), (-4.4f, -52, 1));
        for (var i = 0; i < 10; i++)
        {
            canvas.Save();
            canvas.RotateDegrees(i * 36);
            canvas.Fill(spoke, i % 2 == 0 ? Theme.FromHex("9BA1B8") : Theme.FromHex("777D96"));
            canvas.Restore();
        }
        canvas.DrawDisc(0, 0, 24, Theme.FromHex("9BA1B8"));
        canvas.DrawDisc(0, 0, 21, Theme.FromHex("23263A"));
        canvas.DrawDisc(0, 0, 12, Theme.FromHex("FF7A33"));
        canvas.Restore();
    }
}
