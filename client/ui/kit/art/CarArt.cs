using SkiaSharp;

/// <summary>
/// Draws cars from the side, in a box of 400 by 120. The nose points to the right, and the light comes from there.
/// </summary>
public static class CarArt
{
    private static SKPath P(string data) => SKPath.ParseSvgPathData(data)!;

    /// <summary>The parts of a single-seater: of a modern one, unless others are given.</summary>
    private sealed class SingleSeater
    {
        public SKPath Floor = P("M64 99C150 94 280 96 356 100L368 104H70Z"),
            Nose = P("M246 64C288 68 336 80 384 96L362 101H232Z"),
            Body = P("M84 70C110 62 150 60 186 60L246 64C278 68 302 76 322 86L300 101H100L84 94Z"),
            EngineCover = P("M82 69C112 60 146 47 172 34 182 31 190 36 194 48L198 62 150 68Z"),
            Sidepod = P("M128 73C160 66 196 66 226 70L236 78 216 96 138 97Z"),
            RearWing = P("M28 30H66L78 62 74 72H40Z"),
            RearWingTop = P("M24 25H78L82 33H26Z"),
            UnpaintedParts = P("M66 52L100 62 98 69 64 62Z"),
            FrontWing = P("M336 93L394 96 399 105 326 104Z"),
            HaloOrRollHoop = P("M192 57C204 40 236 42 250 62"),
            Stripe = P("M206 60L226 61 190 101H164Z"),
            SunlitEdge = P("M82 69C112 60 146 47 172 34 180 31 186 33 189 38 160 48 120 62 88 70Z");

        /// <summary>The middle of the number, which is written on a part in the livery's second colour.</summary>
        public SKPoint Number = new(146, 57);
    }

    private static readonly SKPath None = new();
    private static readonly SingleSeater ModernCar = new(),
        SixtiesCar = new()
        {
            Floor = None, Nose = None, RearWing = None, RearWingTop = None, FrontWing = None,
            Body = P("M92 76C140 60 250 52 364 82 374 86 374 92 364 95 300 101 240 101 120 101L92 92Z"),
            EngineCover = P("M258 80A12 12 0 1 1 282 80A12 12 0 1 1 258 80Z"),
            Sidepod = P("M124 75C160 71 200 71 238 75L230 95H126Z"),
            UnpaintedParts = P("M22 74L112 66V72L22 81ZM116 70V43h8v27zm14 0V43h8v27zm14 0V43h8v27zm14 0V43h8v27z"),
            HaloOrRollHoop = P("M188 60V42H198V60"),
            Stripe = P("M338 60H352V104H338Z"),
            SunlitEdge = P("M92 76C140 60 250 52 364 82 250 57 140 65 92 80Z"),
            Number = new(270, 80),
        },
        SeventiesCar = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Body = P("M100 76L130 65 186 62 250 62C290 68 340 82 390 98L384 102H100L92 90Z"),
            EngineCover = P("M116 67C140 56 160 30 180 21L204 19 206 38 197 42 192 64 150 68Z"),
            RearWing = P("M20 34H78L76 52H22Z"),
            RearWingTop = P("M18 28H80L82 35H20Z"),
            UnpaintedParts = P("M48 50H57V72L104 68V76L48 82Z"),
            SunlitEdge = P("M130 60C150 46 164 28 180 21L204 19V22L182 25C168 32 152 50 130 60Z"),
            Number = new(177, 46),
        },
        EightiesCar = new()
        {
            Nose = None,
            Body = P("M84 75L110 67 236 64 250 63C290 70 344 84 388 97L384 101H100L84 95Z"),
            EngineCover = P("M96 70C130 64 160 56 186 46L202 44 206 62 150 68ZM256 74H280V93H256Z"),
            Sidepod = P("M122 74L146 72V60H166L172 70 242 68 248 78 240 97 124 98Z"),
            RearWing = P("M22 26H84L90 58 80 76H34Z"),
            RearWingTop = P("M18 19H86L90 28H20Z"),
            FrontWing = P("M334 90L398 90 402 105 324 104Z"),
            HaloOrRollHoop = P("M190 52L194 37H203L205 52"),
            SunlitEdge = P("M96 70C130 64 160 56 186 46L202 44V47L188 50C160 60 130 67 96 72Z"),
            Number = new(268, 84),
        };

    private static readonly SKPath GtCarBody =
        P("M24 78C26 66 44 62 70 60L112 36C140 26 196 26 222 38L262 60C310 64 360 72 374 84L372 100H26Z");
    private static readonly SKPath GtCarWindows = P("M120 42C146 33 190 33 214 43L240 60H104Z"),
        GtCarWing = P("M14 40H70L66 48H58L54 62H46L50 48H14Z"),
        GtCarStripe = P("M230 60L258 62 214 100H180Z");
    private static readonly SKPath EnduranceCarBody =
        P("M16 74C40 62 70 60 96 66L128 46C150 34 190 34 208 48L226 64C270 58 330 62 376 84L384 100H18Z");
    private static readonly SKPath EnduranceCarWindows = P("M140 48C156 40 182 40 196 50L206 62H132Z"),
        EnduranceCarFin = P("M30 30L128 42 120 58 34 66Z");

    /// <param name="hasDriver">Whether a driver sits in the car.</param>
    public static void Draw(SKCanvas canvas, in LiveryLook livery, int series, int number, bool isMoving = false,
        bool hasDriver = true)
    {
        using (var shadow = new SKPaint { Color = Theme.DarkestNavy.Alpha(.5f), IsAntialias = true })
            canvas.DrawOval(200, 112, 180, 6, shadow);
        var singleSeater = series switch { 3 => SixtiesCar, 4 => SeventiesCar, 5 => EightiesCar, _ => ModernCar };
        switch (series)
        {
            case 1:
                Closed(canvas, livery, GtCarBody, GtCarWindows, GtCarWing, 88, 304, isMoving);
                break;
            case 2:
                Closed(canvas, livery, EnduranceCarBody, EnduranceCarWindows, EnduranceCarFin, 76, 312, isMoving);
                break;
            default:
                Open(canvas, livery, singleSeater, isMoving, hasDriver);
                break;
        }
        if (number <= 0) return;
        var (position, background) =
            series is 1 or 2 ? (new(168, 80), livery.Primary) : (singleSeater.Number, livery.Secondary);
        Lettering.DrawCentred(canvas, number.ToString(), position.X, position.Y, 900, 14,
            Theme.GetTextColourOn(background), isSlanted: true);
    }

    /// <summary>Draws a car at speed, with lines of light behind it and its reflection on the road.</summary>
    public static void Race(SKCanvas canvas, float x, float y, float scale, in LiveryLook livery, int number,
        int series = 0)
    {
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(scale);

        for (var i = 0; i < 5; i++)
        {
            var (height, length) = (34 + i * 15, 300 + i * 37 % 130);
            var lightStreak = new SKRect(30 - length, height, 46 + i * 6, height + (i == 1 ? 3.4f : 1.6f));
            canvas.Fill(lightStreak,
                ShapeUtility.HorizontalGradient(lightStreak,
                    [Theme.Bad.Alpha(0), (i == 1 ? Theme.Bad : Theme.SunCore).Alpha(i == 1 ? .85f : .32f)]));
        }
        Draw(canvas, livery, series, number, isMoving: true);
        canvas.Restore();

        canvas.Save();
        canvas.Translate(x, y + 226 * scale);
        canvas.Scale(scale, -scale);
        using var reflectionPaint = new SKPaint { Color = SKColors.White.Alpha(.13f) };
        canvas.SaveLayer(reflectionPaint);
        Draw(canvas, livery, series, number, isMoving: true);
        canvas.Restore();
        canvas.Restore();
    }

    private static void Open(SKCanvas canvas, in LiveryLook livery, SingleSeater car, bool isMoving, bool hasDriver)
    {
        DrawWheel(canvas, 82, 86, 24, .75f, isMoving);
        DrawWheel(canvas, 306, 88, 22, .75f, isMoving);
        canvas.Fill(car.Floor, Theme.FromHex("14151F"));
        canvas.Fill(car.UnpaintedParts, Theme.FromHex("14151F"));
        canvas.Fill(car.RearWing, livery.Primary);
        canvas.Fill(car.RearWingTop, livery.Tertiary);
        canvas.Fill(car.Nose, livery.Tertiary);
        canvas.Fill(car.Body, livery.Primary);
        canvas.Save();
        canvas.ClipPath(car.Body, antialias: true);
        canvas.Fill(car.Stripe, livery.Tertiary);
        DrawBodyShading(canvas);
        canvas.Restore();
        canvas.Fill(car.EngineCover, livery.Secondary);
        canvas.Fill(car.SunlitEdge, Theme.PanelEdgeHighlight.Alpha(.45f));
        canvas.Fill(car.Sidepod, Theme.Mix(livery.Primary, Theme.DarkestNavy, .35f));
        canvas.Fill(car.FrontWing, livery.Secondary);
        if (hasDriver)
        {
            canvas.DrawDisc(217, 55, 8.5f, livery.Tertiary);
            canvas.Fill(ShapeUtility.At(217, 52, 9, 5), Theme.DarkestNavy, 2);
        }
        canvas.Stroke(car.HaloOrRollHoop, Theme.FromHex("14151F"), 4.5f);
        DrawWheel(canvas, 94, 88, 27, 1, isMoving);
        DrawWheel(canvas, 320, 90, 25, 1, isMoving);
    }

    private static void Closed(SKCanvas canvas, in LiveryLook livery, SKPath body, SKPath glass, SKPath wing,
        float rearWheelX, float front, bool isMoving)
    {
        canvas.Fill(wing, livery.Trim);
        canvas.Fill(body, livery.Primary);
        canvas.Save();
        canvas.ClipPath(body, antialias: true);
        canvas.Fill(GtCarStripe, livery.Tertiary);
        canvas.Fill(new SKRect(0, 90, 400, 104), livery.Secondary);
        DrawBodyShading(canvas);
        canvas.Restore();
        canvas.Fill(glass, Theme.FromHex("141826"));
        DrawWheel(canvas, rearWheelX, 92, 22, 1, isMoving);
        DrawWheel(canvas, front, 92, 22, 1, isMoving);
    }

    private static void DrawBodyShading(SKCanvas canvas) => canvas.Fill(new SKRect(0, 20, 400, 110),
        SKShader.CreateLinearGradient(new(0, 26), new(0, 104),
            [Theme.PanelEdgeHighlight.Alpha(.3f), SKColors.Transparent, Theme.DarkestNavy.Alpha(.45f)], [0, .45f, 1],
            SKShaderTileMode.Clamp));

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
