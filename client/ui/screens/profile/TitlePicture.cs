using SkiaSharp;

/// <summary>The game's name over the first pages.</summary>
public sealed class TitlePicture : CachedGraphic
{
    protected override void Paint(SKCanvas canvas, SKRect box) => TitleArt.Draw(canvas, box, SkyArt.Evening.Person.Horizon);
}
