using SkiaSharp;

/// <summary>
/// The largest area for a sponsor's name on a car seen from the side,
/// and the paint below it, which decides the colour of the letters.
/// </summary>
public readonly record struct LiverySponsorRect(SKRect Bounds, SKColor BackgroundColour)
{
    public static LiverySponsorRect On(in LiveryLook livery, int series) => series switch
    {
        1 => new(new(204, 70, 276, 88), livery.Primary),
        2 => new(new(202, 70, 282, 86), livery.Primary),
        _ => new(new(136, 74, 220, 94), Theme.Mix(livery.Primary, Theme.DarkestNavy, .35f)),
    };

    /// <summary>Writes the sponsor's name as large as fits.</summary>
    public void DrawSponsorName(SKCanvas canvas, string sponsorName)
    {
        var size = Bounds.Height * .9f;
        size = Math.Min(size, size * Bounds.Width / Lettering.GetFont(900, size, true).MeasureText(sponsorName));
        Lettering.DrawCentred(canvas, sponsorName, Bounds.MidX, Bounds.MidY, 900, size,
            Theme.GetTextColourOn(BackgroundColour), isSlanted: true);
    }
}
