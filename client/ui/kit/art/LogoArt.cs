/*
 * Builds team badges by painting a background, its pattern, an emblem and a shine into a clipped
 * outline. TeamLogos reads each team's colours and part names into a LogoLook, and LogoArt.Draw
 * looks up the shapes with those names. An unknown background becomes a shield, while an unknown
 * pattern or emblem is left out.
 */
using SkiaSharp;

/// <summary>
/// What a team's badge looks like: the shape of its background, how the background is divided, and the emblem on it.
/// </summary>
public readonly record struct LogoLook(
    string BackgroundShape,
    string Emblem,
    string BackgroundPattern,
    SKColor Primary,
    SKColor Secondary,
    SKColor Tertiary);

/// <summary>Draws team badges in a square of 100, from the backgrounds and emblems in <c>logos.txt</c>.</summary>
public static class LogoArt
{
    /// <summary>
    /// Names have two words here, the kind and the part, as in "field shield" or "charge" with an
    /// emblem's name.
    /// </summary>
    private static readonly Lazy<Dictionary<string, SKPath>> Parts = new(() =>
        DrawingFileReader.Read("logos.txt", 2).ToDictionary(r => r.Key, r => DrawingFileReader.Path(r.Value)));

    public static IEnumerable<string> BackgroundNames => GetPartNames("field ");
    public static IEnumerable<string> EmblemNames => GetPartNames("charge ");

    private static IEnumerable<string> GetPartNames(string kind) =>
        Parts.Value.Keys.Where(k => k.StartsWith(kind)).Select(k => k[kind.Length..]);

    public static void Draw(SKCanvas canvas, in LogoLook look, SKRect box)
    {
        var size = Math.Min(box.Width, box.Height);
        var field = Parts.Value.GetValueOrDefault("field " + look.BackgroundShape) ?? Parts.Value["field shield"];
        canvas.Save();
        canvas.Translate(box.MidX - size / 2, box.MidY - size / 2);
        canvas.Scale(size / 100);

        canvas.Save();
        canvas.ClipPath(field, antialias: true);
        canvas.Fill(new SKRect(0, 0, 100, 100), look.Primary);
        switch (look.BackgroundPattern)
        {
            case "lean":
                // The dividing edge leans: it runs from 76 at the top to 51 at the bottom.
                using (var rightHalf = ShapeUtility.Polygon((76, 0, 0), (101, 0, 0), (101, 100, 0), (51, 100, 0)))
                    canvas.Fill(rightHalf, look.Tertiary);
                break;
            case "half":
                canvas.Fill(new SKRect(0, 66, 100, 100), look.Tertiary);
                break;
            case "band":
                canvas.Fill(new SKRect(0, 74, 100, 100), look.Tertiary);
                break;
        }
        if (Parts.Value.TryGetValue("charge " + look.Emblem, out var charge))
        {
            var scale = look.BackgroundShape switch { "lozenge" or "pennant" => .62f, "drop" => .76f, _ => .8f };
            canvas.Save();
            // The emblem shrinks towards the centre of the badge, but on a pennant towards a point
            // at height 20, which keeps it higher up: with scale .62, height 50 moves to 38.6.
            canvas.Scale(scale, scale, 50, look.BackgroundShape == "pennant" ? 20 : 50);
            canvas.Fill(charge, look.Primary.IsLight() ? look.Secondary : Theme.FromHex("FBF5EA"));
            canvas.Restore();
        }
        // Two stops share the middle, so white fades out completely before black begins.
        canvas.Fill(new SKRect(0, 0, 100, 100), SKShader.CreateLinearGradient(new(0, 0), new(0, 100),
            [SKColors.White.Alpha(.2f), SKColors.White.Alpha(0), SKColors.Black.Alpha(0), SKColors.Black.Alpha(.25f)],
            [0, .5f, .5f, 1], SKShaderTileMode.Clamp));
        canvas.Restore();

        // The edge is drawn after the clip has ended, which would otherwise cut off the outer half
        // of the line.
        canvas.Stroke(field, Theme.DarkestNavy.Alpha(.55f), 3);
        canvas.Restore();
    }
}

/// <summary>The ten teams' badges and colours.</summary>
public static class TeamLogos
{
    /// <summary>
    /// The name ends at the first space of a line, so spaces within it are written as underscores.
    /// Six words follow: three colours, then background, emblem and pattern.
    /// </summary>
    private static readonly Lazy<Dictionary<string, LogoLook>> LogosByTeam = new(() =>
        DrawingFileReader.Read("teams.txt").ToDictionary(r => r.Key.Replace('_', ' '), r =>
        {
            var words = r.Value.Split(' ');
            return new LogoLook(words[3], words[4], words[5], Theme.FromHex(words[0]), Theme.FromHex(words[1]),
                Theme.FromHex(words[2]));
        }));

    public static IReadOnlyCollection<string> TeamNames => LogosByTeam.Value.Keys;
    /// <summary>
    /// Throws for an unknown team, unlike Draw, which accepts unknown parts.
    /// </summary>
    public static LogoLook GetLogo(string team) => LogosByTeam.Value[team];
}
