using SkiaSharp;

/// <summary>The game's title, drawn on its first pages.</summary>
public sealed class TitlePicture : CachedGraphic
{
    protected override void Paint(SKCanvas canvas, SKRect box) => TitleArt.Draw(canvas, box, SkyArt.Evening.Person.Horizon);
}
