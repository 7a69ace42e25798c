/*
 * Draws an animated or static effect over a picture, with one branch of Draw for each shader name.
 * On finds or creates the child node that carries the overlay, and its caller then sets Material.
 * Draw chooses the branch by the material's ShaderName and reads the other parameters from the
 * material by name. A value changed inside the material does not pass through the Material setter,
 * so CardVisualEffects and GreyscaleElement call Repaint themselves after such a change. Without a
 * material, or with an unknown shader name, nothing is drawn.
 */
using SkiaSharp;

/// <summary>An element in front of a picture that draws a graphic effect on it, such as a shine.</summary>
public sealed class ShaderOverlay : Graphic
{
    public ShaderOverlay() => CatchesTouches = false;

    public UIShaderMaterial? Material { get; set => SetAndRepaint(ref field, value); }

    /// <summary>Returns the overlay of a picture. It is created when it is first needed.</summary>
    public static ShaderOverlay On(Node picture)
    {
        // The child's name is the key: a second call finds the same node, so overlays do not pile
        // up on a picture.
        var node = picture.Children.FirstOrDefault(child => child.Name == "Effect") ?? new Node("Effect", picture);
        node.Rect.Fill();
        return node.GetOrAdd<ShaderOverlay>();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (Material is not { } values) return;
        // The remainder is taken before the cast, because a large float can no longer hold the
        // small steps between frames.
        var time = (float)(Clock.Time % 3600);
        canvas.ClipRect(rect);
        switch (values.ShaderName)
        {
            case "UI/Flag":
                // Each fold is a third of the picture wide and moves right by up to one fold
                // before it starts again. Fold -1 fills the gap at the left edge. At the restart
                // each fold is replaced by its neighbour in the same place, so no jump is seen.
                for (var i = -1; i < 4; i++)
                {
                    var x = rect.Left + rect.Width * ((i + time * .35f % 1) / 3);
                    var flagFold = new SKRect(x, rect.Top, x + rect.Width / 3, rect.Bottom);
                    canvas.Fill(flagFold,
                        ShapeUtility.HorizontalGradient(flagFold,
                        [
                            SKColors.White.Alpha(0), SKColors.White.Alpha(.16f), SKColors.Black.Alpha(.16f),
                            SKColors.Black.Alpha(0)
                        ]));
                }
                break;
            case "UI/Glow":
                // The strength swings between .10 and .34, so the glow never goes out completely.
                var light = .22f + .12f * MathF.Sin(time * 3);
                canvas.Fill(rect,
                    SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), Math.Min(rect.Width, rect.Height) * .5f,
                        [Theme.SunCore.Alpha(light), Theme.SunCore.Alpha(0)], null, SKShaderTileMode.Clamp));
                break;
            case "UI/Pulse":
                Pulse(canvas, rect, values);
                break;
            case "UI/Holographic":
                // The position of the shine depends on the card's position
                // on the screen, so the shine moves with the card.
                var cardArea = values.GetVector("_CardScaleOffset");
                // For a card at X 500 and Y 400, 900 / 600 is 1.5, the remainder is .5, and the
                // shine is shifted by half the width.
                var shineOffset = (cardArea.X + cardArea.Y) / 600 % 1 * rect.Width;
                using (var paint = new SKPaint { BlendMode = SKBlendMode.Screen })
                {
                    // Mirror repeats the colours in reverse beyond the ends of the gradient, so
                    // the strip uncovered by the shift is filled without a hard edge.
                    paint.Shader = SKShader.CreateLinearGradient(new(rect.Left - shineOffset, rect.Top),
                        new(rect.Right - shineOffset, rect.Bottom),
                        [
                            Theme.ColoursByRarity[3].Light.Alpha(.18f), Theme.ColoursByRarity[1].Light.Alpha(.05f),
                            Theme.SunCore.Alpha(.2f), Theme.ColoursByRarity[4].Light.Alpha(.05f)
                        ], null, SKShaderTileMode.Mirror);
                    canvas.DrawRect(rect, paint);
                }
                break;
            case "UI/Greyscale":
                // This blend mode takes only the saturation from the paint, and grey has none. The
                // brightness of the picture stays, and alpha sets the strength: 1 removes the
                // colours, .5 half of them.
                using (var greyPaint = new SKPaint
                    {
                        BlendMode = SKBlendMode.Saturation, Color = SKColors.Gray.Alpha(values.GetFloat("_SliderValue"))
                    })
                    canvas.DrawRect(rect, greyPaint);
                break;
            case "UI/Digit":
                // The cast cuts off the fraction, so 7.9 is still drawn as 7.
                Lettering.DrawCentred(canvas, $"{(int)values.GetFloat("_FrameNumber")}", rect.MidX, rect.MidY, 900,
                    rect.Height, Colour(values));
                break;
            case "UI/Separator":
                Lettering.DrawCentred(canvas, ":", rect.MidX, rect.MidY, 900, rect.Height, Colour(values));
                break;
        }
    }

    /// <summary>
    /// W is the opacity; if it is not above zero, the colour counts as not set and Theme.Bone is
    /// used. The square root brightens the components, roughly as a conversion from linear light
    /// does: .25 becomes .5, which gives 127.
    /// </summary>
    private static SKColor Colour(UIShaderMaterial values) => values.GetVector("_Color") is { W: > 0 } c
        ? new((byte)(MathF.Sqrt(c.X) * 255), (byte)(MathF.Sqrt(c.Y) * 255), (byte)(MathF.Sqrt(c.Z) * 255),
            (byte)(c.W * 255))
        : Theme.Bone;

    private static void Pulse(SKCanvas canvas, SKRect rect, UIShaderMaterial values)
    {
        var length = values.GetFloat("_AnimationLength");
        // A length of zero or less would spoil the division, so the front then stays at the start.
        var front = length <= 0 ? 0 : values.GetFloat("_PulseTime") / length;
        var tailLength = Math.Max(.01f, values.GetFloat("_TailLength"));
        SKColor[] colours = [SKColors.White.Alpha(0), SKColors.White.Alpha(.45f), SKColors.White.Alpha(0)];
        // The stops are the end of the tail, the bright front and a short edge ahead of it. With
        // time .5, length 2 and tail .2, they are .05, .25 and .27.
        float[] gradientStops = [Math.Max(0, front - tailLength), front, Math.Min(1, front + .02f)];
        // Direction 1 runs downwards, 2 to the right, and other values outwards from the centre.
        // There, .71 of the longer side is just over half the diagonal of a square, so the circle
        // reaches the corners.
        using var shader = (int)values.GetFloat("_Direction") switch
        {
            1 => SKShader.CreateLinearGradient(new(0, rect.Top), new(0, rect.Bottom), colours, gradientStops,
                SKShaderTileMode.Clamp),
            2 => SKShader.CreateLinearGradient(new(rect.Left, 0), new(rect.Right, 0), colours, gradientStops,
                SKShaderTileMode.Clamp),
            _ => SKShader.CreateRadialGradient(new(rect.MidX, rect.MidY), Math.Max(rect.Width, rect.Height) * .71f,
                colours, gradientStops, SKShaderTileMode.Clamp),
        };
        canvas.Fill(rect, shader);
    }
}
