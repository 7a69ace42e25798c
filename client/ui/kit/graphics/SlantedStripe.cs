using SkiaSharp;

/// <summary>A leaning stripe in a team's colour.</summary>
public sealed class SlantedStripe : Graphic
{
    public SlantedStripe() => CatchesTouches = false;

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        using var stripe = ShapeUtility.SlantedBox(rect);
        canvas.Fill(stripe, Color);
    }
}
