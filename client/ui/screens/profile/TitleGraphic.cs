using SkiaSharp;

/// <summary>The game's title, drawn on its first pages.</summary>
public sealed class TitleGraphic : CachedGraphic
{
    protected override void Paint(SKCanvas canvas, SKRect box) => TitleArt.Draw(canvas, box, SkyArt.EveningSky.Person.Horizon);
}
