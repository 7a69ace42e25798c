/*
 * Paints a car from back to front with the outlines that CarArt keeps for each body name. Draw
 * lays down the shadow, chooses between DrawClosedCar and DrawSingleSeater, and adds the number
 * last so that nothing covers it. Race calls Draw twice, once for the car and once flipped for its
 * reflection. Both kinds of car share DrawBodyShading, which relies on the caller's clip, and
 * DrawWheel. Later shapes cover earlier ones, so the order of the calls decides which part is in
 * front.
 */
using SkiaSharp;

/// <summary>
/// Draws cars from the side, in a box of 400 by 120. The nose points to the right, and the light comes from there.
/// </summary>
public static partial class CarArt
{
    /// <param name="hasDriver">Whether a driver sits in the car. He can't be seen in a closed one.</param>
    public static void Draw(SKCanvas canvas, in LiveryLook livery, int number, bool isMoving = false,
        bool hasDriver = true)
    {
        // The shadow spans y 106 to 118. The near wheels touch the ground at y 115, or 114 on a
        // closed car, so they stand inside it.
        using (var shadow = new SKPaint { Color = Theme.DarkestNavy.Alpha(.5f), IsAntialias = true })
            canvas.DrawOval(200, 112, 180, 6, shadow);
        // A dictionary throws on a null key, so a livery without a body must not reach the lookups
        // as null.
        var body = livery.Body ?? "";
        if (ClosedCars.TryGetValue(body, out var closedCar))
        {
            DrawClosedCar(canvas, livery, closedCar, isMoving);
            // This spot is on the main colour, left of the stripe and above the lower band that
            // begins at y 90, so the text colour is chosen against Primary.
            DrawNumber(canvas, number, new(168, 80), livery.Primary);
        }
        else
        {
            var singleSeater = SingleSeaters.GetValueOrDefault(body, ModernCar);
            DrawSingleSeater(canvas, livery, singleSeater, isMoving, hasDriver);
            // A single-seater brings its own position, because the part in the second colour
            // differs: "Sixties" has it on a disc around (270, 80), "Electric4" on the rear
            // fender.
            DrawNumber(canvas, number, singleSeater.Number, livery.Secondary);
        }
    }

    private static void DrawNumber(SKCanvas canvas, int number, SKPoint position, SKColor background)
    {
        // Zero or a negative number means that the car has none. The background isn't painted
        // here; it only decides which text colour is readable, so it must match what lies below.
        if (number > 0)
            Lettering.DrawCentred(canvas, number.ToString(), position.X, position.Y, 900, 14,
                Theme.GetTextColourOn(background), isSlanted: true);
    }

    /// <summary>Draws a car at speed, with lines of light behind it and its reflection on the road.</summary>
    public static void Race(SKCanvas canvas, float x, float y, float scale, in LiveryLook livery, int number)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(scale);

        for (var i = 0; i < 5; i++)
        {
            // The multiplication comes before the remainder, so the lengths are 300, 337, 374, 411
            // and 318 at heights 34 to 94: uneven, but the same in each frame.
            var (height, length) = (34 + i * 15, 300 + i * 37 % 130);
            var lightStreak = new SKRect(30 - length, height, 46 + i * 6, height + (i == 1 ? 3.4f : 1.6f));
            canvas.Fill(lightStreak,
                ShapeUtility.HorizontalGradient(lightStreak,
                    [Theme.Bad.Alpha(0), (i == 1 ? Theme.Bad : Theme.SunCore).Alpha(i == 1 ? .85f : .32f)]));
        }
        Draw(canvas, livery, number, isMoving: true);
        canvas.Restore();

        canvas.Save();
        // The flip turns a height h into 226 - h, so the mirror line is at 113, just above the
        // bottom of the wheels. The reflection therefore touches the car without a gap.
        canvas.Translate(x, y + 226 * scale);
        canvas.Scale(scale, -scale);
        using var reflectionPaint = new SKPaint { Color = SKColors.White.Alpha(.13f) };
        // The layer fades the finished car as a whole. If each part were faded by itself, the
        // parts behind would show through. The two calls of Restore below end first the layer,
        // then the flip.
        canvas.SaveLayer(reflectionPaint);
        Draw(canvas, livery, number, isMoving: true);
        canvas.Restore();
        canvas.Restore();
    }

    private static void DrawSingleSeater(SKCanvas canvas, in LiveryLook livery, SingleSeater car, bool isMoving,
        bool hasDriver)
    {
        // The wheels on the far side come first, so that the car hides most of them. They end at y
        // 110 instead of 115 and are darker, which makes them look further away.
        DrawWheel(canvas, 82, 86, 24, .75f, isMoving);
        DrawWheel(canvas, 306, 88, 22, .75f, isMoving);
        canvas.Fill(car.Floor, Theme.FromHex("14151F"));
        canvas.Fill(car.UnpaintedParts, Theme.FromHex("14151F"));
        canvas.Fill(car.RearWing, livery.Primary);
        canvas.Fill(car.RearWingTop, livery.Tertiary);
        canvas.Fill(car.Nose, livery.Tertiary);
        canvas.Fill(car.Body, livery.Primary);
        canvas.Save();
        // Without this clip, the shading would tint the whole width of the box. It must end before
        // the engine cover and the wings, which reach beyond the body.
        canvas.ClipPath(car.Body, antialias: true);
        canvas.Fill(car.Stripe, livery.Tertiary);
        DrawBodyShading(canvas);
        canvas.Restore();
        canvas.Fill(car.EngineCover, livery.Secondary);
        canvas.Fill(car.SunlitEdge, Theme.PanelEdgeHighlight.Alpha(.45f));
        canvas.Fill(car.Sidepod, LiverySponsorRect.GetSidepodColour(livery));
        canvas.Fill(car.FrontWing, livery.Secondary);
        // The head has the same place in each single-seater, so a new body needs its cockpit near
        // x 217. The halo is stroked afterwards and passes in front of the head.
        if (hasDriver)
        {
            canvas.DrawDisc(217, 55, 8.5f, livery.Tertiary);
            canvas.Fill(ShapeUtility.At(217, 52, 9, 5), Theme.DarkestNavy, 2);
        }
        canvas.Stroke(car.HaloOrRollHoop, Theme.FromHex("14151F"), 4.5f);
        canvas.Stroke(car.Lights, Theme.FromHex("3CDCF0"), 3.5f);
        canvas.Fill(car.Fenders, livery.Secondary);
        // Subtracting the radius keeps the wheels on the ground at y 115 whatever their size: with
        // 27, the rear centre is at 88, and the front one at 90 with radius 25.
        DrawWheel(canvas, 94, 115 - car.WheelRadius, car.WheelRadius, 1, isMoving);
        DrawWheel(canvas, 320, 117 - car.WheelRadius, car.WheelRadius - 2, 1, isMoving);
        canvas.Fill(car.WheelPlate, livery.Primary);
    }

    private static void DrawClosedCar(SKCanvas canvas, in LiveryLook livery, ClosedCar car, bool isMoving)
    {
        canvas.Fill(car.Wing, livery.Trim);
        canvas.Fill(car.Body, livery.Primary);
        canvas.Save();
        canvas.ClipPath(car.Body, antialias: true);
        canvas.Fill(ClosedCarStripe, livery.Tertiary);
        canvas.Fill(new SKRect(0, 90, 400, 104), livery.Secondary);
        DrawBodyShading(canvas);
        canvas.Restore();
        canvas.Fill(car.Windows, Theme.FromHex("141826"));
        DrawWheel(canvas, car.RearWheelX, 92, 22, 1, isMoving);
        DrawWheel(canvas, car.FrontWheelX, 92, 22, 1, isMoving);
    }

    /// <summary>
    /// Light at the top fades to nothing at about y 61, and darkness grows from there down to y
    /// 104. It fills a plain rectangle, so call it only while the canvas is clipped to the body.
    /// </summary>
    private static void DrawBodyShading(SKCanvas canvas) => canvas.Fill(new SKRect(0, 20, 400, 110),
        SKShader.CreateLinearGradient(new(0, 26), new(0, 104),
            [Theme.PanelEdgeHighlight.Alpha(.3f), SKColors.Transparent, Theme.DarkestNavy.Alpha(.45f)], [0, .45f, 1],
            SKShaderTileMode.Clamp));

    /// <summary>
    /// The other sizes are fractions of the radius, so a wheel keeps its proportions. A light below
    /// 1, used for the far wheels, also makes the amber ring more transparent.
    /// </summary>
    private static void DrawWheel(SKCanvas canvas, float x, float y, float radius, float light, bool isSpinning)
    {
        canvas.DrawDisc(x, y, radius, Theme.Mix(Theme.DarkestNavy, Theme.FromHex("17171F"), light));
        using var ringPaint = new SKPaint
            { IsAntialias = true, Style = SKPaintStyle.Stroke, StrokeWidth = 1.6f, Color = Theme.Amber.Alpha(light) };
        if (isSpinning)
        {
            // At speed, the spokes of a wheel can't be seen, so draw only rings.
            ringPaint.Color = Theme.Amber.Alpha(light * .62f);
            canvas.DrawCircle(x, y, radius * .82f, ringPaint);
            var blurredSpokes = new SKRect(x - radius * .58f, y - radius * .58f, x + radius * .58f, y + radius * .58f);
            canvas.Fill(blurredSpokes,
                SKShader.CreateRadialGradient(new(x, y), radius * .58f,
                    [Theme.FromHex("8A90A8"), Theme.FromHex("5A6078"), Theme.FromHex("3A3F56")], [0, .45f, 1],
                    SKShaderTileMode.Clamp), radius * .58f);
            canvas.DrawDisc(x, y, radius * .16f, Theme.FromHex("FF7A33"));
            return;
        }
        // Angles run clockwise from the right, so the two arcs cover the top and the bottom and
        // leave gaps of 60 degrees at the sides.
        canvas.DrawArc(new SKRect(x - radius * .82f, y - radius * .82f, x + radius * .82f, y + radius * .82f), -150,
            120, false, ringPaint);
        canvas.DrawArc(new SKRect(x - radius * .82f, y - radius * .82f, x + radius * .82f, y + radius * .82f), 30, 120,
            false, ringPaint);
        canvas.DrawDisc(x, y, radius * .58f, Theme.FromHex("2C3044"));
        using var spokePaint = new SKPaint { IsAntialias = true, StrokeWidth = 1.4f, Color = Theme.FromHex("8A90A8") };
        for (var i = 0; i < 10; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 10);
            canvas.DrawLine(x, y, x + cos * radius * .56f, y + sin * radius * .56f, spokePaint);
        }
        canvas.DrawDisc(x, y, radius * .16f, Theme.FromHex("FF7A33"));
    }
}
