using System.Numerics;
using SkiaSharp;

/// <summary>How a car is painted: the design and colours of its livery, its number and its sponsors.</summary>
/// <param name="Design">
/// One of <see cref="LiveryTexturePainter.Designs"/>. With an unknown name, the car has a single colour.
/// </param>
/// <param name="Sponsor">
/// The name in the largest area on the car. Smaller areas show the <see cref="SecondarySponsor"/>.
/// </param>
public sealed record CarPaint(
    string Design,
    SKColor Primary,
    SKColor Secondary,
    SKColor Tertiary,
    int Number,
    string Sponsor)
{
    public PaintFinish SurfaceFinish { get; init; } = PaintFinish.Gloss;
    public string SecondarySponsor { get; init; } = Sponsor;
}

/// <summary>How paint reflects light. All values are from 0 to 1.</summary>
/// <param name="PrimaryColourSmoothness">How smooth the first colour is: 1 is glossy, 0 is matt.</param>
/// <param name="AccentColourSmoothness">How smooth the other colours are.</param>
/// <param name="Metalness">How metallic the paint is: metal reflects in its own colour.</param>
public readonly record struct PaintFinish(float PrimaryColourSmoothness, float AccentColourSmoothness, float Metalness)
{
    public static readonly PaintFinish Gloss = new(0.86f, 0.86f, 0);
}

/// <summary>
/// Paints the texture of a livery. The car's left side is at the top of the texture, its right
/// side below that, and the lowest fifth holds plain colours, the car's number and its sponsor.
/// </summary>
public static class LiveryTexturePainter
{
    public static readonly string[] Designs =
        ["Sweep", "Split", "Spear", "Halo", "Lattice", "Tide", "Bolt", "Shard", "Heritage", "Flurry"];

    private const float Length = 5.8f, UnwrappedCarSideHeight = 2.4f, CarSideTextureShare = 0.4f;
    private const int SolidColourAreaCount = 8;

    /// <param name="position">A point on the car, whose nose is towards -z.</param>
    public static Vector2 GetTextureCoordinates(Vector3 position, float side)
    {
        var u = position.Z / Length + 0.5f;
        var v = CarSideTextureShare * (1 - (position.Y + 1 - MathF.Abs(position.X)) / UnwrappedCarSideHeight);
        return side > 0 ? new(1 - u, v + CarSideTextureShare) : new(u, v);
    }

    /// <summary>
    /// The position of a plain colour in the texture: 0 to 2 are the
    /// livery's colours, 3 is the helmet, 4 the overalls, 5 the wing ends.
    /// </summary>
    public static Vector2 GetSolidColourPosition(int index) => new((index + 0.5f) / SolidColourAreaCount, 0.93f);

    /// <summary>
    /// Where the texture contains the lettering for the back of the car, in fractions of the
    /// texture's size: the car's number, dark on white, and the name of its sponsor, white on dark.
    /// </summary>
    public static readonly SKRect BackNumberArea = new(0.01f, 0.806f, 0.2f, 0.874f),
        BackSponsorArea = new(0.22f, 0.806f, 0.72f, 0.874f);

    /// <summary>Paints the colours of a livery, with their smoothness in the alpha channel.</summary>
    public static Texture PaintTexture(CarPaint carPaint, string body, int size)
    {
        var bitmap = new SKBitmap(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
        using (var canvas = new SKCanvas(bitmap)) Draw(canvas, carPaint, GetDecals(carPaint, body), size);

        const int smoothnessBitmapReduction = 4;
        using var smoothnessBitmap = new SKBitmap(new SKImageInfo(size / smoothnessBitmapReduction,
            size / smoothnessBitmapReduction, SKColorType.Rgba8888, SKAlphaType.Premul));
        var primarySmoothnessAsGrey = ToGrey(carPaint.SurfaceFinish.PrimaryColourSmoothness);
        var accentSmoothnessAsGrey = ToGrey(carPaint.SurfaceFinish.AccentColourSmoothness);
        using (var canvas = new SKCanvas(smoothnessBitmap))
            Draw(canvas,
                carPaint with
                {
                    Primary = primarySmoothnessAsGrey, Secondary = accentSmoothnessAsGrey,
                    Tertiary = accentSmoothnessAsGrey
                }, [], size / smoothnessBitmapReduction);
        var colours = System.Runtime.InteropServices.MemoryMarshal.CreateSpan(
            ref System.Runtime.InteropServices.MemoryMarshal.GetReference(bitmap.GetPixelSpan()), size * size * 4);
        var smoothness = smoothnessBitmap.GetPixelSpan();
        for (var y = 0; y < size; y++)
        for (var x = 0; x < size; x++)
            colours[(y * size + x) * 4 + 3] =
                smoothness[
                    (y / smoothnessBitmapReduction * smoothnessBitmap.Width + x / smoothnessBitmapReduction) * 4];
        return new Texture(bitmap).GenerateMipmaps();

        static SKColor ToGrey(float value) => new((byte)(value * 255), (byte)(value * 255), (byte)(value * 255));
    }

    private static void Draw(SKCanvas canvas, CarPaint carPaint,
        (string Text, float From, float To, float Low, float High)[] decals, int size)
    {
        canvas.Clear(carPaint.Primary);
        using var background = DrawDesignThumbnail(carPaint);
        for (var side = 0; side < 2; side++)
        {
            canvas.Save();
            canvas.ClipRect(new(0, side * CarSideTextureShare * size, size, (side + 1) * CarSideTextureShare * size));
            canvas.Save();
            // Draw in metres: x runs along the car, y up its side and over
            // the top. The right side is a mirror image of the left one.
            canvas.Translate(size / 2f, (side + 1) * CarSideTextureShare * size);
            canvas.Scale((side == 0 ? 1 : -1) * size / Length, -CarSideTextureShare * size / UnwrappedCarSideHeight);
            DrawDesign(canvas, carPaint);
            canvas.Restore();
            foreach (var (text, startZ, endZ, low, high) in decals)
            {
                var (left, right) = side == 0 ? (startZ, endZ) : (-endZ, -startZ);
                var textArea = new SKRect((left / Length + 0.5f) * size,
                    (CarSideTextureShare * (1 - high / UnwrappedCarSideHeight) + side * CarSideTextureShare) * size,
                    (right / Length + 0.5f) * size,
                    (CarSideTextureShare * (1 - low / UnwrappedCarSideHeight) + side * CarSideTextureShare) * size);
                var (textColour, outlineColour) = ChooseDecalColours(background, carPaint, startZ, endZ, low, high);
                CircuitTexturePainter.DrawFittedText(canvas, text, textColour, textArea, outlineColour);
            }
            canvas.Restore();
        }

        SKColor[] swatchColours =
        [
            carPaint.Primary, carPaint.Secondary, carPaint.Tertiary, carPaint.Tertiary,
            carPaint.Primary, carPaint.Secondary, SKColors.White, new(22, 24, 30)
        ];
        for (var i = 0; i < SolidColourAreaCount; i++)
        {
            using var fill = new SKPaint { Color = swatchColours[i] };
            canvas.DrawRect(i * size / (float)SolidColourAreaCount, 0.8f * size, size / (float)SolidColourAreaCount + 1,
                0.2f * size, fill);
        }
        DrawCarRearLabel(BackNumberArea, SKColors.White, new(20, 22, 28), $"{carPaint.Number}");
        DrawCarRearLabel(BackSponsorArea, new(20, 22, 28), SKColors.White, carPaint.Sponsor);

        void DrawCarRearLabel(SKRect bounds, SKColor colour, SKColor textColour, string text)
        {
            // Each livery is drawn twice: once in its colours, and once without decals, in shades of grey that say
            // how smooth the paint is. In the second image, make this label as smooth as the livery's first colour.
            using var fill = new SKPaint { Color = decals.Length > 0 ? colour : carPaint.Primary };
            var textArea = new SKRect(bounds.Left * size, bounds.Top * size, bounds.Right * size, bounds.Bottom * size);
            var background = textArea;
            background.Inflate(0.006f * size, 0.006f * size);
            canvas.DrawRect(background, fill);
            textArea.Inflate(-0.004f * size, 0);
            if (decals.Length > 0) CircuitTexturePainter.DrawFittedText(canvas, text, textColour, textArea);
        }
    }

    /// <summary>
    /// Draws a small image of the design without decals, to find out which colours are under a decal.
    /// </summary>
    private static SKBitmap DrawDesignThumbnail(CarPaint carPaint)
    {
        const int size = 96;
        var background = new SKBitmap(size, size);
        using var canvas = new SKCanvas(background);
        canvas.Clear(carPaint.Primary);
        canvas.Translate(size / 2f, size);
        canvas.Scale(size / Length, -size / UnwrappedCarSideHeight);
        DrawDesign(canvas, carPaint);
        return background;
    }

    /// <summary>
    /// The colours of a decal: light if most of the area under it is dark, dark if most
    /// of it is light, with an outline in the other colour if the area has both.
    /// </summary>
    private static (SKColor Ink, SKColor? Rim) ChooseDecalColours(SKBitmap background, CarPaint carPaint, float startZ,
        float endZ, float low, float high)
    {
        var (light, darkPixelCount) = (0, 0);
        for (var i = 0; i < 8; i++)
        for (var k = 0; k < 3; k++)
        {
            var z = startZ + (endZ - startZ) * (i + 0.5f) / 8;
            var heightOnCarSide = low + (high - low) * (k + 0.5f) / 3;
            var colour = background.GetPixel((int)((z / Length + 0.5f) * background.Width),
                (int)((1 - heightOnCarSide / UnwrappedCarSideHeight) * background.Height));
            if (GetBrightness(colour) > 0.3f)
                light++;
            else
                darkPixelCount++;
        }
        var darkColour = GetBrightness(carPaint.Secondary) < 0.12f ? carPaint.Secondary : new(20, 22, 28);
        var (textColour, other) = light <= darkPixelCount ? (SKColors.White, darkColour) : (darkColour, SKColors.White);
        return (textColour, Math.Min(light, darkPixelCount) > 3 ? other : null);
    }

    private static float GetBrightness(SKColor colour) =>
        0.25f * MathF.Pow(colour.Red / 255f, 2) + 0.65f * MathF.Pow(colour.Green / 255f, 2)
        + 0.1f * MathF.Pow(colour.Blue / 255f, 2);

    private static void DrawDesign(SKCanvas canvas, CarPaint carPaint)
    {
        using var second = new SKPaint { Color = carPaint.Secondary, IsAntialias = true };
        using var third = new SKPaint { Color = carPaint.Tertiary, IsAntialias = true };
        switch (carPaint.Design)
        {
            case "Sweep":
                Fill(second, "M-3 .2 C-1.6 .35 -.8 .2 0 .75 S1.7 1.5 3 1.7 L3 0 L-3 0 Z");
                Line(third, 0.07f, "M-3 .27 C-1.6 .42 -.8 .27 0 .82 S1.7 1.57 3 1.77");
                Fill(second, "M-3 1.12 L-2.2 1.3 L-2.2 2 L-3 2 Z");
                break;
            case "Split":
                Fill(second, "M.25 0 L.85 2.4 L3 2.4 L3 0 Z");
                Fill(third, "M.05 0 L.65 2.4 L.8 2.4 L.2 0 Z");
                Fill(third, "M-.15 0 L.45 2.4 L.52 2.4 L-.08 0 Z");
                break;
            case "Spear":
                Fill(second, "M-3 0 L-3 2.4 L-1.9 2.4 L-1 .95 L1.9 .62 L-.9 .5 Z");
                Line(third, 0.06f, "M-1.83 2.4 L-.94 1.02 L2 .66");
                Fill(third, "M2.1 0 L2.3 2.4 L3 2.4 L3 0 Z");
                break;
            case "Halo":
                Fill(second, "M-.75 0 L-.45 2.4 L.75 2.4 L.45 0 Z");
                Fill(third, "M-.95 0 L-.65 2.4 L-.53 2.4 L-.83 0 Z M.53 0 L.83 2.4 L.95 2.4 L.65 0 Z");
                Fill(second, "M-3 0 L-3 2.4 L-2.45 2.4 L-2.3 0 Z");
                break;
            case "Lattice":
                for (var i = 0; i < 5; i++)
                    Fill(i % 2 == 0 ? second : third,
                        FormattableString.Invariant(
                            $"M{1.1f + i * 0.34f} 0 L{1.6f + i * 0.34f} 2.4 L{1.76f + i * 0.34f} 2.4 L{1.26f + i * 0.34f} 0 Z"));
                Fill(second, "M-3 0 L-3 .48 L3 .3 L3 0 Z");
                Fill(third, "M-3 1.1 L-2.5 1.18 L-2.5 2 L-3 2 Z");
                break;
            case "Tide":
                // Draw three waves, each higher than the previous one, that break over the rear.
                Fill(third, "M-3 .62 C-2.2 .62 -1.9 .98 -1.2 .9 S-.2 .6 .5 1 S1.6 1.75 3 1.7 L3 0 L-3 0 Z");
                Fill(second, "M-3 .42 C-2.2 .42 -1.8 .74 -1.1 .68 S0 .42 .7 .78 S1.8 1.45 3 1.36 L3 0 L-3 0 Z");
                Fill(third,
                    "M-3 .16 C-2 .16 -1.6 .44 -.9 .4 S.2 .2 .9 .5 S2 1 3 .92 L3 .78 C2 .86 1.6 .5 .9 .36 S-.2 .08 -.9 .28 S-2 .04 -3 .04 Z");
                break;
            case "Bolt":
                Fill(second,
                    "M-3 1.5 L-1.3 1.28 L-1.5 .86 L.35 .98 L.1 .5 L3 .98 L3 0 L.9 0 L1.05 .3 L-.75 .16 L-.5 .62 L-2.3 .5 L-2.1 .9 L-3 1 Z");
                Fill(third,
                    "M-3 1.6 L-1.16 1.37 L-1.36 .95 L.5 1.07 L.26 .6 L3 1.07 L3 .98 L.1 .5 L.35 .98 L-1.5 .86 L-1.3 1.28 L-3 1.5 Z");
                break;
            case "Shard":
                // Draw splinters that seem to fly off the tail.
                Fill(second, "M3 0 L3 2.4 L1.5 2.4 L.2 1.35 L1.1 1.2 L-.6 .5 L1 .6 L.4 0 Z");
                Fill(third,
                    "M1.5 2.4 L.2 1.35 L.62 1.28 L1.9 2.4 Z M-.6 .5 L1.1 1.2 L.8 .92 Z M-1.5 .78 L-.7 1.02 L-1 .7 Z M-2.2 .3 L-1.3 .42 L-1.7 .18 Z");
                Fill(second, "M-.9 1.5 L-.2 1.74 L-.5 1.42 Z M-1.9 1.16 L-1.2 1.3 L-1.5 1.06 Z");
                break;
            case "Heritage":
                // Draw two stripes over the whole car, a coloured sill, and
                // a band round the nose, like those once painted by hand.
                Fill(second, "M-3 1.52 L3 1.72 L3 2.4 L-3 2.4 Z M-3 0 L3 0 L3 .26 L-3 .2 Z");
                Line(third, 0.045f, "M-3 1.44 L3 1.63");
                Line(third, 0.03f, "M-3 .28 L3 .35");
                Fill(third, "M-2.72 0 L-2.72 2.4 L-2.58 2.4 L-2.58 0 Z");
                break;
            case "Flurry":
                // Draw flakes that grow towards the tail until they touch each other.
                Fill(second, "M2.05 0 L2.3 2.4 L3 2.4 L3 0 Z");
                for (var column = 0; column < 24; column++)
                for (var row = 0; row < 10; row++)
                {
                    var z = -1.9f + column * .18f;
                    var distanceFromSill = row * .25f + column % 2 * .125f;
                    var size = .012f + .105f * MathF.Pow(column / 23f, 1.4f);
                    canvas.DrawCircle(z, distanceFromSill, size, (column * 7 + row * 3) % 11 == 0 ? third : second);
                }
                Line(third, 0.06f, "M2.05 0 L2.3 2.4");
                break;
        }

        void Fill(SKPaint paint, string path)
        {
            using var shape = SKPath.ParseSvgPathData(path);
            canvas.DrawPath(shape, paint);
        }

        void Line(SKPaint paint, float width, string path)
        {
            paint.IsStroke = true;
            paint.StrokeWidth = width;
            Fill(paint, path);
            paint.IsStroke = false;
        }
    }

    /// <summary>
    /// The texts on a car, and the area of each text in metres, measured along the car and up its side.
    /// </summary>
    private static (string Text, float From, float To, float Low, float High)[] GetDecals(CarPaint carPaint,
        string body)
    {
        var number = $"{carPaint.Number}";
        return body switch
        {
            "GrandPrix" =>
            [
                (carPaint.Sponsor, -0.12f, 0.74f, 0.615f, 0.748f),
                (carPaint.SecondarySponsor, 0.76f, 1.36f, 1.37f, 1.47f),
                (number, -1.95f, -1.55f, 1.14f, 1.34f), (number, 0.48f, 0.78f, 1.5f, 1.75f)
            ],
            "Electric1" =>
            [
                (number, -0.98f, -0.7f, 1.02f, 1.26f), (carPaint.Sponsor, -0.12f, 0.74f, 0.6f, 0.748f),
                (carPaint.SecondarySponsor, 1.98f, 2.42f, 1.16f, 1.28f)
            ],
            "Electric2" =>
            [
                (number, -0.98f, -0.7f, 1.02f, 1.26f), (carPaint.Sponsor, 0.1f, 0.88f, 0.6f, 0.715f),
                (carPaint.SecondarySponsor, 0.76f, 1.36f, 1.37f, 1.47f), (number, 0.48f, 0.78f, 1.5f, 1.75f)
            ],
            "Electric3" =>
            [
                (number, -0.98f, -0.7f, 1.02f, 1.26f), (carPaint.Sponsor, -0.02f, 0.84f, 0.78f, 0.93f),
                (carPaint.SecondarySponsor, 0.5f, 1.02f, 1.48f, 1.58f), (number, 1.4f, 1.8f, 0.88f, 1.12f)
            ],
            "Electric4" =>
            [
                (number, -0.98f, -0.7f, 1.02f, 1.26f), (carPaint.Sponsor, -0.34f, 0.5f, 0.9f, 1.08f),
                (carPaint.SecondarySponsor, 0.5f, 1.02f, 1.4f, 1.5f), (number, 1.98f, 2.34f, 0.36f, 0.62f)
            ],
            "Sixties" => [(number, -1.3f, -0.9f, 1.15f, 1.45f), (carPaint.Sponsor, -0.7f, 0.3f, 1.04f, 1.2f)],
            "Seventies" =>
            [
                (number, -0.94f, -0.66f, 0.78f, 1.02f), (carPaint.Sponsor, -0.6f, 0.06f, 0.8f, 0.98f),
                (carPaint.SecondarySponsor, 0.32f, 0.82f, 1.74f, 1.88f)
            ],
            "Eighties" =>
            [
                (number, -0.76f, -0.5f, 0.31f, 0.57f), (carPaint.Sponsor, -0.42f, 0.74f, 0.31f, 0.57f),
                (carPaint.SecondarySponsor, 1.88f, 2.4f, 1.2f, 1.4f)
            ],
            "Endurance" or "Concept" =>
            [
                (number, -0.1f, 0.5f, 0.32f, 0.72f), (carPaint.Sponsor, 0.62f, 1.18f, 0.62f, 0.78f),
                (carPaint.SecondarySponsor, -2.35f, -1.9f, 1.1f, 1.22f)
            ],
            _ =>
            [
                (number, -0.25f, 0.55f, 0.4f, 0.92f), (carPaint.Sponsor, -2f, -1f, 1.15f, 1.5f),
                (carPaint.SecondarySponsor, 1.5f, 2.3f, 0.72f, 0.92f)
            ],
        };
    }
}
