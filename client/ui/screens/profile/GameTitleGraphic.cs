using SkiaSharp;

/// <summary>The game's title, drawn on its first pages.</summary>
public sealed class GameTitleGraphic : CachedGraphic
{
    protected override void Paint(SKCanvas canvas, SKRect box) =>
        TitleScreenArt.Draw(canvas, box, SkyArt.EveningSky.Person.RelativeHorizonY);
}
