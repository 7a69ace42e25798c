using SkiaSharp;

/// <summary>
/// Draws the emblems of championships in a square of 100, from <c>cups.txt</c>. Each tier
/// has an emblem of its own. All other races share a plain emblem with an icon on it.
/// </summary>
public static class ChampionshipEmblemArt
{
    public const string Friends = "RacewithFriends", Tournament = "SeriesLogos-MastersLeague";
    private const string Tier = "Logos-Series_";

    private static readonly Lazy<Dictionary<string, SKPath>> Parts =
        new(() => DrawingFileReader.Read("cups.txt", 2).ToDictionary(r => r.Key, r => DrawingFileReader.Path(r.Value)));

    /// <summary>
    /// Finds the emblem with this name; null if there is none.
    /// For the name of an icon, creates an emblem with that icon.
    /// </summary>
    public static Sprite? FindEmblem(string name)
    {
        if (name.StartsWith(Tier, StringComparison.Ordinal) && int.TryParse(name[Tier.Length..], out var tier)
            && tier >= 1 && tier <= Theme.Series.Length)
            return Sign(canvas => DrawTierEmblem(canvas, tier));
        return name switch
        {
            Friends => CreateIconEmblem("friends", Theme.FromHex("8FD66B")),
            Tournament => CreateIconEmblem("tournament", Theme.FromHex("B48CFF")),
            _ when IconArt.HasIcon(name) => CreateIconEmblem(name, Theme.FromHex("FFC65E")),
            _ => null,
        };

        Sprite CreateIconEmblem(string icon, SKColor colour) => Sign(canvas =>
        {
            DrawBackground(canvas, Parts.Value["field 1"], colour);
            IconArt.Draw(canvas, icon, ShapeUtility.At(24, 24, 52, 52), Theme.Bone);
        });

        Sprite Sign(Action<SKCanvas> draw) => new DrawnSprite(100, 100, (canvas, box, tint) =>
            {
                var size = Math.Min(box.Width, box.Height);
                using var fadePaint = new SKPaint { Color = SKColors.White.WithAlpha(tint.Alpha) };
                // Emblems of locked championships are drawn pale.
                if (tint.Alpha < 255)
                    canvas.SaveLayer(fadePaint);
                else
                    canvas.Save();
                canvas.Translate(box.MidX - size / 2, box.MidY - size / 2);
                canvas.Scale(size / 100);
                draw(canvas);
                canvas.Restore();
            })
            { Name = name };
    }

    private static void DrawTierEmblem(SKCanvas canvas, int tier)
    {
        var colour = Theme.Series[tier - 1];
        DrawBackground(canvas, Parts.Value[$"field {tier}"], colour);
        canvas.Fill(Parts.Value[$"light {tier}"], Theme.Bone);
        canvas.Fill(Parts.Value[$"glow {tier}"], colour);
    }

    /// <summary>Draws the background of an emblem: a dark field with a rim, both in shades of one colour.</summary>
    private static void DrawBackground(SKCanvas canvas, SKPath field, SKColor colour)
    {
        const float innerScale = .88f;
        canvas.Fill(field, colour);
        canvas.Save();
        canvas.Scale(innerScale, innerScale, 50, 50);
        canvas.Fill(field,
            ShapeUtility.Down(new(0, 0, 100, 100), Theme.Mix(Theme.DarkerNavy, colour, .42f),
                Theme.Mix(Theme.DarkerNavy, colour, .12f)));
        canvas.Restore();
    }
}
