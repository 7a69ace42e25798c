using SkiaSharp;

/// <summary>
/// The largest area for a sponsor's name on a car seen from the side,
/// and the paint below it, which decides the colour of the letters.
/// </summary>
public readonly record struct LiverySponsorRect(SKRect Bounds, SKColor BackgroundColour)
{
    public static LiverySponsorRect On(in LiveryLook livery) => livery.Body switch
    {
        "GT" or "Stock" => new(new(204, 70, 276, 88), livery.Primary),
        "Endurance" or "Concept" => new(new(202, 70, 282, 86), livery.Primary),
        "Electric1" or "Electric3" => new(new(150, 80, 226, 97), GetSidepodColour(livery)),
        "Electric4" => new(new(172, 77, 246, 97), GetSidepodColour(livery)),
        _ => new(new(136, 74, 220, 94), GetSidepodColour(livery)),
    };

    public static SKColor GetSidepodColour(in LiveryLook livery) =>
        Theme.Mix(livery.Primary, Theme.DarkestNavy, .35f);

    /// <summary>Writes the sponsor's name as large as fits.</summary>
    public void DrawSponsorName(SKCanvas canvas, string sponsorName)
    {
        var size = Bounds.Height * .9f;
        size = Math.Min(size, size * Bounds.Width / Lettering.GetFont(900, size, true).MeasureText(sponsorName));
        Lettering.DrawCentred(canvas, sponsorName, Bounds.MidX, Bounds.MidY, 900, size,
            Theme.GetTextColourOn(BackgroundColour), isSlanted: true);
    }
}
