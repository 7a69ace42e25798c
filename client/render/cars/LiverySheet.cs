using System.Numerics;
using SkiaSharp;

/// <summary>The colours and the design that a car wears.</summary>
/// <param name="Design">Sweep, Split, Spear, Halo or Lattice; what is unknown gives a plain car.</param>
public sealed record CarPaint(string Design, SKColor Primary, SKColor Secondary, SKColor Tertiary, int Number, string Sponsor)
{
    public PaintFinish Finish { get; init; } = PaintFinish.Gloss;
}

/// <summary>How paint takes the light, each from 0 to 1.</summary>
/// <param name="Smooth">Of the first colour; matt paint is rough.</param>
/// <param name="SecondSmooth">Of the others.</param>
/// <param name="Metal">Mirrors in its own colour.</param>
public readonly record struct PaintFinish(float Smooth, float SecondSmooth, float Metal)
{
    public static readonly PaintFinish Gloss = new(0.86f, 0.86f, 0);
}

/// <summary>
/// The picture that a livery is painted on. One rule maps a whole car to it without seams: its left side lies above its
/// right side, the lowest fifth holds plain colours.
/// </summary>
public static class LiverySheet
{
    private const float Length = 5.8f, Girth = 2.4f, Half = 0.4f;
    private const int Swatches = 8;

    /// <param name="at">With the nose to -z.</param>
    public static Vector2 Place(Vector3 at, float side)
    {
        var u = at.Z / Length + 0.5f;
        var v = Half * (1 - (at.Y + 1 - MathF.Abs(at.X)) / Girth);
        return side > 0 ? new(1 - u, v + Half) : new(u, v);
    }

    /// <summary>0 to 2: the livery's colours; 3 helmet, 4 overalls, 5 wing ends.</summary>
    public static Vector2 Swatch(int index) => new((index + 0.5f) / Swatches, 0.93f);

    /// <summary>The colours, and in place of their opacity how smooth they are.</summary>
    public static Texture Paint(CarPaint look, string body, int size)
    {
        var sheet = new SKBitmap(new SKImageInfo(size, size, SKColorType.Rgba8888, SKAlphaType.Premul));
        using (var canvas = new SKCanvas(sheet)) Draw(canvas, look, Decals(look, body), size);

        const int coarser = 4;
        using var finish = new SKBitmap(new SKImageInfo(size / coarser, size / coarser, SKColorType.Rgba8888, SKAlphaType.Premul));
        var (first, others) = (Grey(look.Finish.Smooth), Grey(look.Finish.SecondSmooth));
        using (var canvas = new SKCanvas(finish)) Draw(canvas, look with { Primary = first, Secondary = others, Tertiary = others }, [], size / coarser);
        var colours = System.Runtime.InteropServices.MemoryMarshal.CreateSpan(ref System.Runtime.InteropServices.MemoryMarshal.GetReference(sheet.GetPixelSpan()), size * size * 4);
        var smoothness = finish.GetPixelSpan();
        for (var y = 0; y < size; y++)
            for (var x = 0; x < size; x++)
                colours[(y * size + x) * 4 + 3] = smoothness[(y / coarser * finish.Width + x / coarser) * 4];
        return new Texture(sheet);

        static SKColor Grey(float value) => new((byte)(value * 255), (byte)(value * 255), (byte)(value * 255));
    }

    private static void Draw(SKCanvas canvas, CarPaint look, (string Text, float From, float To, float Low, float High)[] decals, int size)
    {
        canvas.Clear(look.Primary);
        using var ground = Ground(look);
        for (var side = 0; side < 2; side++)
        {
            canvas.Save();
            canvas.ClipRect(new(0, side * Half * size, size, (side + 1) * Half * size));
            canvas.Save();
            // Drawn in metres along the car and up its girth; the right side is a mirror of the left one.
            canvas.Translate(side == 0 ? size / 2f : size / 2f, (side + 1) * Half * size);
            canvas.Scale((side == 0 ? 1 : -1) * size / Length, -Half * size / Girth);
            Pattern(canvas, look);
            canvas.Restore();
            foreach (var (text, z0, z1, low, high) in decals)
            {
                var (left, right) = side == 0 ? (z0, z1) : (-z1, -z0);
                var box = new SKRect((left / Length + 0.5f) * size, (Half * (1 - high / Girth) + side * Half) * size,
                    (right / Length + 0.5f) * size, (Half * (1 - low / Girth) + side * Half) * size);
                TrackSigns.Write(canvas, text, InkOn(ground, look, z0, z1, low, high), box);
            }
            canvas.Restore();
        }

        SKColor[] swatches = [look.Primary, look.Secondary, look.Tertiary, look.Tertiary, look.Primary, look.Secondary, SKColors.White, new(22, 24, 30)];
        for (var i = 0; i < Swatches; i++)
        {
            using var fill = new SKPaint { Color = swatches[i] };
            canvas.DrawRect(i * size / (float)Swatches, 0.8f * size, size / (float)Swatches + 1, 0.2f * size, fill);
        }
    }

    /// <summary>The design alone, small: it tells what lies under a decal.</summary>
    private static SKBitmap Ground(CarPaint look)
    {
        const int size = 96;
        var ground = new SKBitmap(size, size);
        using var canvas = new SKCanvas(ground);
        canvas.Clear(look.Primary);
        canvas.Translate(size / 2f, size);
        canvas.Scale(size / Length, -size / Girth);
        Pattern(canvas, look);
        return ground;
    }

    /// <summary>Light on dark paint, dark on light, whichever covers more of the place.</summary>
    private static SKColor InkOn(SKBitmap ground, CarPaint look, float z0, float z1, float low, float high)
    {
        var (light, dark) = (0, 0);
        for (var i = 0; i < 8; i++)
            for (var k = 0; k < 3; k++)
            {
                var (z, girth) = (z0 + (z1 - z0) * (i + 0.5f) / 8, low + (high - low) * (k + 0.5f) / 3);
                var colour = ground.GetPixel((int)((z / Length + 0.5f) * ground.Width), (int)((1 - girth / Girth) * ground.Height));
                if (Brightness(colour) > 0.3f) light++;
                else dark++;
            }
        return light <= dark ? SKColors.White : Brightness(look.Secondary) < 0.12f ? look.Secondary : new(20, 22, 28);
    }

    private static float Brightness(SKColor colour) =>
        0.25f * MathF.Pow(colour.Red / 255f, 2) + 0.65f * MathF.Pow(colour.Green / 255f, 2) + 0.1f * MathF.Pow(colour.Blue / 255f, 2);

    private static void Pattern(SKCanvas canvas, CarPaint look)
    {
        using var second = new SKPaint { Color = look.Secondary, IsAntialias = true };
        using var third = new SKPaint { Color = look.Tertiary, IsAntialias = true };
        switch (look.Design)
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
                for (var i = 0; i < 5; i++) Fill(i % 2 == 0 ? second : third, FormattableString.Invariant($"M{1.1f + i * 0.34f} 0 L{1.6f + i * 0.34f} 2.4 L{1.76f + i * 0.34f} 2.4 L{1.26f + i * 0.34f} 0 Z"));
                Fill(second, "M-3 0 L-3 .48 L3 .3 L3 0 Z");
                Fill(third, "M-3 1.1 L-2.5 1.18 L-2.5 2 L-3 2 Z");
                break;
        }

        void Fill(SKPaint paint, string path)
        {
            using var shape = SKPath.ParseSvgPathData(path);
            canvas.DrawPath(shape, paint);
        }

        void Line(SKPaint paint, float width, string path)
        {
            (paint.IsStroke, paint.StrokeWidth) = (true, width);
            Fill(paint, path);
            paint.IsStroke = false;
        }
    }

    /// <summary>What is written where, in metres: along the car, and up its girth.</summary>
    private static (string Text, float From, float To, float Low, float High)[] Decals(CarPaint look, string body)
    {
        var number = $"{look.Number}";
        return body switch
        {
            "GrandPrix" or "Electric" =>
                [(look.Sponsor, 0.05f, 1.05f, 0.62f, 0.86f), (look.Sponsor, 0.8f, 1.75f, 1.3f, 1.48f), (number, -1.95f, -1.55f, 1.14f, 1.34f), (number, 0.48f, 0.78f, 1.5f, 1.75f)],
            "Retro" => [(number, -1.3f, -0.9f, 1.15f, 1.45f), (look.Sponsor, -0.7f, 0.3f, 1.04f, 1.2f)],
            "Endurance" => [(number, -0.1f, 0.5f, 0.55f, 0.95f), (look.Sponsor, 0.62f, 1.18f, 0.62f, 0.78f), (look.Sponsor, -2.35f, -1.9f, 1.02f, 1.14f)],
            _ => [(number, -0.25f, 0.55f, 0.4f, 0.92f), (look.Sponsor, -2f, -1f, 1.15f, 1.5f), (look.Sponsor, 1.5f, 2.3f, 0.72f, 0.92f)],
        };
    }
}
