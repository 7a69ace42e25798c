using SkiaSharp;

/// <summary>Draws skies: the evening sky behind every screen, and the coloured background behind a person.</summary>
public static class SkyArt
{
    /// <summary>
    /// The evening sky behind a screen: how far down the horizon is, how bright
    /// the light is, and how far to the right the sun has set, all from 0 to 1.
    /// </summary>
    public readonly record struct EveningSky(float RelativeHorizonY, float Light, float RelativeSunX)
    {
        public static readonly EveningSky Default = new(.65f, .62f, .9f);
        public static readonly EveningSky Bright = new(.72f, .95f, .2f);
        public static readonly EveningSky Person = new(.72f, .82f, .17f);
        public static readonly EveningSky Shop = new(.597f, .66f, .12f);
        public static readonly EveningSky Grid = new(.208f, .95f, .78f);
    }

    private static readonly (float X, float Y)[] FarHills =
    [
        (0, .42f), (.06f, .7f), (.12f, .55f), (.2f, .95f), (.31f, .6f), (.38f, .72f), (.47f, .62f),
        (.55f, .9f), (.62f, .58f), (.68f, .62f), (.75f, 1f), (.86f, .55f), (.95f, .88f), (1, .7f)
    ];

    public static void DrawBackdrop(SKCanvas canvas, float width, float height, EveningSky sky)
    {
        var horizonY = height * sky.RelativeHorizonY;
        var nightColour = Theme.FromHex("0E0F1A");
        SKColor ApplyLight(SKColor colour) => Theme.Mix(nightColour, colour, sky.Light);

        canvas.Fill(new SKRect(0, 0, width, horizonY + 1),
            SKShader.CreateLinearGradient(new(0, 0), new(0, horizonY),
                [.. Theme.SkyColours.Select((c, i) => i == 0 ? c : ApplyLight(c))], Theme.SkyColourPositions,
                SKShaderTileMode.Clamp));
        canvas.Save();
        canvas.ClipRect(new SKRect(0, 0, width, horizonY));
        var sunX = width * sky.RelativeSunX;
        var glowRadius = height * .62f;
        canvas.Fill(new SKRect(sunX - glowRadius, horizonY - glowRadius, sunX + glowRadius, horizonY),
            SKShader.CreateRadialGradient(new(sunX, horizonY), glowRadius,
                [Theme.SunCore.Alpha(.34f * sky.Light), Theme.SunRim.Alpha(.2f * sky.Light), Theme.SunRim.Alpha(0)],
                [0, .3f, 1], SKShaderTileMode.Clamp));
        canvas.Restore();

        DrawHills(canvas, width, horizonY, height * .1f, ApplyLight(Theme.FromHex("4E3356")));

        // The tarmac reflects the evening light at the horizon, and gets darker towards the viewer.
        canvas.Fill(new SKRect(0, horizonY, width, height), SKShader.CreateLinearGradient(new(0, horizonY),
            new(0, height),
            sky.RelativeHorizonY > .3f
                ?
                [
                    ApplyLight(Theme.FromHex("4A3036")), ApplyLight(Theme.FromHex("261F30")), Theme.FromHex("141423"),
                    Theme.FromHex("0D0E18")
                ]
                : [Theme.FromHex("211D2D"), Theme.FromHex("1A1827"), Theme.FromHex("151522"), Theme.FromHex("10111C")],
            [0, .2f, .42f, 1], SKShaderTileMode.Clamp));
        using (var guardRail = ShapeUtility.Polygon((0, horizonY + height * .085f, 0),
            (width, horizonY + height * .052f, 0), (width, horizonY + height * .062f, 0),
            (0, horizonY + height * .098f, 0)))
            canvas.Fill(guardRail, Theme.Bone.Alpha((sky.RelativeHorizonY > .3f ? .13f : .025f) * sky.Light));
        if (sky.RelativeHorizonY > .3f) DrawTracksideLights(canvas, width, height, horizonY, sky.Light);
    }

    private static void DrawHills(SKCanvas canvas, float width, float horizonY, float maxHeight, SKColor colour)
    {
        using var builder = new SKPathBuilder();
        builder.MoveTo(0, horizonY + 1);
        foreach (var (x, y) in FarHills) builder.LineTo(x * width, horizonY - y * maxHeight);
        builder.LineTo(width, horizonY + 1);
        builder.Close();
        using var hills = builder.Detach();
        canvas.Fill(hills, colour);
    }

    /// <summary>Draws lamps far behind the pit wall, out of focus.</summary>
    private static void DrawTracksideLights(SKCanvas canvas, float width, float height, float horizonY, float light)
    {
        var seed = 7u;
        float Next() => (seed = seed * 1664525 + 1013904223) / (float)uint.MaxValue;
        SKColor[] colours =
            [Theme.FromHex("FF8A4C"), Theme.FromHex("7C86FF"), Theme.FromHex("FFE0B0"), Theme.FromHex("E56FA6")];
        for (var i = 0; i < 26; i++)
        {
            var nearnessToViewer = Next();
            var x = Next() * width;
            var y = horizonY + height * (.01f + nearnessToViewer * nearnessToViewer * .2f);
            canvas.DrawDisc(x, y, (3 + nearnessToViewer * 9) * height / 720,
                colours[i % 4].Alpha((.06f + .1f * Next()) * light));
        }
    }

    /// <summary>Draws sun rays from a point, for rewards and the best cards.</summary>
    /// <param name="count">How many rays a whole circle would have. One of them points straight up.</param>
    /// <param name="circleShare">
    /// How far the rays spread to each side of the one that points up, as a share of half a circle.
    /// </param>
    public static void DrawRays(SKCanvas canvas, SKRect box, SKPoint from, SKColor colour, int count = 11,
        float circleShare = 1)
    {
        canvas.Save();
        canvas.ClipRect(box);
        var rayLength = box.Width + box.Height;
        var to = (int)(circleShare * count / 2);
        for (var i = -to; i <= to; i++)
        {
            if (i == to && to * 2 == count) break;
            var angle = i * MathF.Tau / count - MathF.PI / 2;
            var halfAngle = MathF.Tau / count * .22f;
            var (startSin, startCos) = MathF.SinCos(angle - halfAngle);
            var (endSin, endCos) = MathF.SinCos(angle + halfAngle);
            using var builder = new SKPathBuilder();
            builder.MoveTo(from);
            builder.LineTo(from.X + startCos * rayLength, from.Y + startSin * rayLength);
            builder.LineTo(from.X + endCos * rayLength, from.Y + endSin * rayLength);
            builder.Close();
            using var ray = builder.Detach();
            canvas.Fill(ray, colour);
        }
        canvas.Restore();
    }

    /// <summary>
    /// Draws the background behind a person or a prize. Its colours show how rare the card or the prize is.
    /// </summary>
    public static void Field(SKCanvas canvas, SKRect box, RarityColours quality, float sunX = .5f, float sunY = .62f,
        bool hasRays = false)
    {
        canvas.Fill(box, ShapeUtility.Down(box, quality.Dark, quality.Medium));
        if (hasRays)
            DrawRays(canvas, box, new(box.Left + box.Width * sunX, box.Top + box.Height * sunY),
                Theme.SunCore.Alpha(.2f), 13, .35f);
        var centre = new SKPoint(box.Left + box.Width * sunX, box.Top + box.Height * sunY);
        canvas.Fill(box,
            SKShader.CreateRadialGradient(centre, box.Height * .7f,
                [quality.Light.Alpha(.53f), quality.Light.Alpha(.24f), quality.Light.Alpha(0)], [0, .5f, 1],
                SKShaderTileMode.Clamp));
    }

    /// <summary>Draws a piece of the evening sky inside a panel, such as behind the next race or a reward.</summary>
    public static void DrawSkyInPanel(SKCanvas canvas, SKRect box, float light = .8f, float sunX = .5f,
        float sunY = .75f)
    {
        var nightColour = Theme.DarkNavy;
        canvas.Fill(box, SKShader.CreateLinearGradient(new(0, box.Top), new(0, box.Bottom),
            [
                Theme.FromHex("20244A"), Theme.Mix(nightColour, Theme.SkyColours[1], light),
                Theme.Mix(nightColour, Theme.SkyColours[2], light),
                Theme.Mix(nightColour, Theme.SkyColours[3], light * .8f)
            ],
            [0, .35f, .72f, 1], SKShaderTileMode.Clamp));
        var centre = new SKPoint(box.Left + box.Width * sunX, box.Top + box.Height * sunY);
        canvas.Fill(box,
            SKShader.CreateRadialGradient(centre, box.Width * .5f,
                [Theme.SunRim.Alpha(.62f * light), Theme.SunRim.Alpha(.3f * light), Theme.SunRim.Alpha(0)],
                [0, .42f, 1], SKShaderTileMode.Clamp));
    }

    /// <summary>Fades the bottom of a picture into the colour of the panel below it.</summary>
    public static void FadeIntoPanel(SKCanvas canvas, SKRect box, float height, SKColor panel)
    {
        var bottomArea = new SKRect(box.Left, box.Bottom - height, box.Right, box.Bottom + .5f);
        canvas.Fill(bottomArea, ShapeUtility.Down(bottomArea, panel.WithAlpha(0), panel));
    }
}
