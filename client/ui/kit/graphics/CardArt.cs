/*
 * Paints the pictures of prizes, cars, races and ranks. Each CachedGraphic subclass here only
 * describes its picture in Paint; the base class records those calls when it is prepared or drawn,
 * and turns the recording into an image on another thread. Paint therefore reads the properties on
 * the calling thread, and may leave the canvas clipped or transformed, because each recording has
 * a canvas of its own. The box starts at (0, 0), and much of the art uses fixed design coordinates
 * that are scaled to fit it. PrizePicture leaves its drawing to PrizeArt, whose prizes stand on y
 * = 0 and grow towards negative y.
 */
using SkiaSharp;

/// <summary>A picture of a prize, such as stacks of money, crates or tokens, in front of a light background.</summary>
public sealed class PrizePicture : CachedGraphic
{
    /// <summary>
    /// The icon also selects the kind of prize: "cash" gives banknotes unless HasCrate is set,
    /// other names give tokens, and an empty string leaves only the background.
    /// </summary>
    public string Icon { get; set => SetAndInvalidate(ref field, value); } = "";
    public SKColor Colour { get; set => SetAndInvalidate(ref field, value); } = Theme.Good;

    /// <summary>How much money or how many tokens the picture shows, from 1 to 3.</summary>
    public int Amount { get; set => SetAndInvalidate(ref field, value); } = 1;
    public bool HasCrate
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }
    public ShopBundleScenery Scenery { get; set => SetAndInvalidate(ref field, value); }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // The rounded rectangle reaches 8 units below the box, so its lower corners curve in
        // beneath the picture rather than at its lower edge. The clip stays on for everything that
        // follows.
        using (var head = new SKRoundRect(new SKRect(0, 0, box.Width, box.Height + 8), Theme.PanelCornerRadius))
            canvas.ClipRoundRect(head, antialias: true);
        if (Scenery != ShopBundleScenery.None)
            ShopBundleArt.DrawScenery(canvas, box, Scenery);
        else
            PrizeArt.DrawBackground(canvas, box, Theme.Mix(Theme.FromHex("20223E"), Colour, .08f),
                Theme.Mix(Theme.FromHex("292D48"), Colour, .2f), Colour);
        // A large picture has text above the prize. Darken the background there, so that the text can be read.
        var isLarge = box.Height > 240;
        if (isLarge && Scenery != ShopBundleScenery.None)
        {
            // In a box 300 high the gradient runs from y = 60 to y = 150. It ends with alpha 0
            // where the filled area ends, so that no edge shows across the scenery.
            var textBottom = box.Height * .2f;
            var prizeMiddle = box.Height * .5f;
            canvas.Fill(new SKRect(0, 0, box.Width, prizeMiddle),
                ShapeUtility.Down(new SKRect(0, textBottom, 1, prizeMiddle), Theme.DarkerNavy.Alpha(.86f),
                    Theme.DarkerNavy.Alpha(0)));
        }
        // Moves the origin to the middle of the floor, where the PrizeArt methods expect it. They
        // are designed for 224 by 154 units: a box of that size gets scale 1, while one of 224 by
        // 308 counts as large and gets min(1, 2) * .82 = .82.
        canvas.Translate(box.MidX, box.Height * (isLarge ? .72f : .66f));
        canvas.Scale(Math.Min(box.Width / 224, box.Height / 154) * (isLarge ? .82f : 1));
        if (Icon.Length == 0) return;
        // The shadow grows with the number of piles: its half width is 60 for an amount of 1, 72
        // for 2 and 84 for 3. It has to be drawn first, so that the prize covers it.
        PrizeArt.Floor(canvas, Icon == "cash" ? 60 * (.8f + Amount * .2f) : 56);
        if (HasCrate)
            PrizeArt.DrawCrate(canvas, Icon, Colour);
        else if (Icon == "cash")
            PrizeArt.DrawBanknotes(canvas, Amount);
        else
            PrizeArt.DrawPrizeIcons(canvas, Icon, Colour, Amount);
    }
}

/// <summary>Draws prizes from flat shapes with one lit edge and a soft shadow.</summary>
public static class PrizeArt
{
    /// <summary>
    /// Lays a round glow over the vertical gradient. The glow is centred at 70 % of the height,
    /// near where the prize stands, and is fully transparent half a box width away; Clamp keeps it
    /// so beyond that.
    /// </summary>
    public static void DrawBackground(SKCanvas canvas, SKRect box, SKColor topColour, SKColor bottomColour,
        SKColor glowColour)
    {
        canvas.Fill(box, ShapeUtility.Down(box, topColour, bottomColour));
        canvas.Fill(box, SKShader.CreateRadialGradient(new(box.MidX, box.Top + box.Height * .7f), box.Width * .5f,
            [glowColour.Alpha(.45f), glowColour.Alpha(0)], null, SKShaderTileMode.Clamp));
    }

    /// <summary>
    /// Draws the shadow under a prize around y = 4, from -2 to 10, so that it shows a little behind
    /// and mostly in front of the line on which the prize stands.
    /// </summary>
    public static void Floor(SKCanvas canvas, float halfWidth)
    {
        using var paint = new SKPaint { Color = Theme.DarkestNavy.Alpha(.55f), IsAntialias = true };
        canvas.DrawOval(0, 4, halfWidth, 6, paint);
    }

    /// <summary>
    /// Each pile has the x of its middle and its number of notes. Amounts other than 1 and 2 give
    /// the three large piles. Notes are drawn from the bottom up, 8 units apart, so that each one
    /// covers part of the top side of the note below it.
    /// </summary>
    public static void DrawBanknotes(SKCanvas canvas, int amount)
    {
        (float X, int High)[] piles = amount switch
        {
            1 => [(-21, 3), (21, 4)], 2 => [(-38, 4), (0, 6), (38, 5)], _ => [(-38, 5), (0, 9), (38, 6)]
        };
        foreach (var (x, high) in piles)
            for (var i = 0; i < high; i++)
            {
                var y = -i * 8f;
                var banknote = ShapeUtility.At(x - 20, y - 8, 38, 7);
                using var topSide = ShapeUtility.Polygon((banknote.Left + 4, banknote.Top - 3, 0),
                    (banknote.Right + 4, banknote.Top - 3, 0), (banknote.Right, banknote.Top + 1, 0),
                    (banknote.Left, banknote.Top + 1, 0));
                canvas.Fill(topSide, Theme.FromHex("A5E07C"));
                // The two greens alternate, because notes of one colour would merge into a single
                // block.
                canvas.Fill(banknote, Theme.FromHex(i % 2 == 0 ? "5FA84A" : "6DB855"));
                canvas.Fill(ShapeUtility.At(x - 5, y - 10, 9, 9), Theme.Bone);
            }
    }

    /// <summary>Draws up to three tokens: one in front, the others smaller and darker behind it.</summary>
    public static void DrawPrizeIcons(SKCanvas canvas, string icon, SKColor colour, int amount)
    {
        // The tokens at the back come first, so that the front one covers them. An amount of 3
        // puts one on the left (i = 1) and one on the right (i = 2); with 1 or less the loop
        // doesn't run and only the front token appears.
        for (var i = 1; i < amount; i++)
        {
            // Without saving and restoring, the second token would be moved and scaled from the
            // position of the first, and the front token would be displaced too.
            canvas.Save();
            canvas.Translate(i % 2 == 1 ? -24 : 24, -4);
            canvas.Scale(.84f);
            DrawPrizeIcon(canvas, icon, Theme.Mix(colour, Theme.DarkNavy, .3f));
            canvas.Restore();
        }
        DrawPrizeIcon(canvas, icon, colour);
    }

    private static void DrawPrizeIcon(SKCanvas canvas, string icon, SKColor colour)
    {
        // The darker copy is 68 units wide and the bright one 64, with the same top. The dark one
        // thus shows 2 units on each side and 4 below, which makes the token look thick.
        IconArt.Draw(canvas, icon, ShapeUtility.At(-34, -70, 68, 68), Theme.Mix(colour, Theme.DarkestNavy, .25f));
        IconArt.Draw(canvas, icon, ShapeUtility.At(-32, -70, 64, 64), colour);
    }

    public static void DrawCrate(SKCanvas canvas, string icon, SKColor colour)
    {
        // The side and the lid reach 10 units to the right and 14 up from this front, and share
        // its edges. Change the front's size here and both follow, but the icon has coordinates of
        // its own, centred on the front at x = -6.
        var front = ShapeUtility.At(-46, -58, 80, 58);
        using var side = ShapeUtility.Polygon((front.Right, front.Top, 0), (front.Right + 10, front.Top - 14, 0),
            (front.Right + 10, -12, 0), (front.Right, 0, 0));
        using var lid = ShapeUtility.Polygon((front.Left, front.Top, 0), (front.Left + 10, front.Top - 14, 0),
            (front.Right + 10, front.Top - 14, 0), (front.Right, front.Top, 0));
        canvas.Fill(side, Theme.Mix(colour, Theme.DarkestNavy, .5f));
        canvas.Fill(lid, Theme.Mix(colour, SKColors.White, .25f));
        canvas.Fill(front, Theme.Mix(colour, Theme.DarkestNavy, .22f));
        canvas.Fill(new SKRect(front.Left, front.Top, front.Right, front.Top + 8),
            Theme.Mix(colour, Theme.DarkestNavy, .05f));
        IconArt.Draw(canvas, icon, ShapeUtility.At(-23, -44, 34, 34), Theme.Bone);
    }
}

/// <summary>A racing car from the side, in its livery: for lists, cards and shops.</summary>
public sealed class CarPicture : CachedGraphic
{
    public LiveryLook Livery { get; set => SetAndInvalidate(ref field, value); } = LiveryLook.Default;

    public int Number { get; set => SetAndInvalidate(ref field, value); } = 1;
    public string Sponsor { get; set => SetAndInvalidate(ref field, value); } = "";

    /// <summary>
    /// Whether a driver sits in the car. Set it to false for pictures
    /// that present only the car, such as those of liveries.
    /// </summary>
    public bool HasDriver { get; set => SetAndInvalidate(ref field, value); } = true;
    /// <summary>
    /// Also governs the car's number: when this is false, Paint passes 0 instead of Number and
    /// leaves out the sponsor's name.
    /// </summary>
    public bool ShowsSponsors { get; set => SetAndInvalidate(ref field, value); } = true;

    /// <summary>Shows the car of a team, in the team's livery.</summary>
    public void Show(Team team, int number)
    {
        Livery = TeamBadgesAndColours.LiveryOf(team);
        Number = number;
    }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // The car is designed for 400 by 120 units and is fitted into the box without distortion.
        // A box of 200 by 120 gives scale .5 and moves the car down by 60 - 30 = 30, which centres
        // it.
        var scale = Math.Min(box.Width / 400, box.Height / 120);
        canvas.Translate(box.MidX - 200 * scale, box.MidY - 60 * scale);
        canvas.Scale(scale);
        CarArt.Draw(canvas, Livery, ShowsSponsors ? Number : 0, hasDriver: HasDriver);
        // Has to follow the car, which would otherwise cover the name, and relies on the car's
        // coordinates still being set on the canvas.
        if (ShowsSponsors && Sponsor.Length > 0) LiverySponsorRect.On(Livery).DrawSponsorName(canvas, Sponsor);
    }
}

/// <summary>Racing cars in the evening light, with the player's car in the lead. For panels about races.</summary>
public sealed class RacePicture : CachedGraphic
{
    private static readonly LiveryLook[] RivalLiveries =
    [
        new(Theme.FromHex("D0303A"), Theme.FromHex("F4EFE6"), Theme.FromHex("16181F"), Theme.DarkerNavy),
        new(Theme.FromHex("F2B32A"), Theme.FromHex("22242E"), Theme.FromHex("E8452C"), Theme.DarkerNavy)
    ];

    public LiveryLook Livery { get; set => SetAndInvalidate(ref field, value); } =
        new(Theme.FromHex("138A84"), Theme.FromHex("F2EDE2"), Theme.FromHex("FF7A33"), Theme.DarkerNavy);

    /// <summary>The height of the area at the bottom that is kept dark for texts.</summary>
    public float DarkAreaHeight { get; set; } = 60;

    public void Show(Career.LiveryPropertiesEntry? livery) => Livery = CarAppearanceLookup.GetLiveryLook(livery);

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        using (var corners = new SKRoundRect(box, Theme.PanelCornerRadius))
            canvas.ClipRoundRect(corners, antialias: true);
        var scale = Math.Min(box.Width / 800, box.Height / 480);
        // The horizon is a fraction of the height, measured up from the dark area. With a box of
        // 800 by 480 and a dark area of 60, it is (480 - 60 - 96) / 480 = .675, which is y = 324,
        // and roadY becomes 262.
        var horizon = (box.Height - DarkAreaHeight - 96 * scale) / box.Height;
        canvas.Save();
        canvas.Translate(box.Left, box.Top);
        SkyArt.DrawBackdrop(canvas, box.Width, box.Height, new(horizon, .95f, .3f));
        TitleScreenArt.DrawRoadLightStreaks(canvas, new(0, 0, box.Width, box.Height), box.Height * horizon, scale);
        var roadY = box.Height * horizon - 62 * scale;
        // The cars are drawn from the farthest and smallest to the player's, so that nearer ones
        // cover those behind. The "with" expression makes a copy, so the shared RivalLiveries keep
        // their own Body.
        CarArt.Race(canvas, box.MidX - 430 * scale, roadY - 12 * scale, .62f * scale,
            RivalLiveries[1] with { Body = Livery.Body }, 8);
        CarArt.Race(canvas, box.MidX - 190 * scale, roadY, .74f * scale, RivalLiveries[0] with { Body = Livery.Body },
            11);
        CarArt.Race(canvas, box.MidX + 20 * scale, roadY + 18 * scale, .96f * scale, Livery, 1);
        canvas.Restore();
        SkyArt.FadeIntoPanel(canvas, box, DarkAreaHeight + 40, Theme.DarkNavy);
    }
}

/// <summary>The player's car on the road that runs behind a page.</summary>
public sealed class BackgroundCarPicture : CachedGraphic
{
    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // The livery is read only while painting, so a new one shows when the picture is next
        // painted, for example after a deactivation has released the image. Outside an active game
        // the render manager isn't touched and the lookup gets null.
        var livery = Game.IsActive() ? CarRenderManager.instance.GetPlayerLiveryData() : null;
        CarArt.Race(canvas, box.Right - 620, box.Top + 18, 1.2f, CarAppearanceLookup.GetLiveryLook(livery), 1);
    }
}

/// <summary>
/// The badge of a rank, in the colour of a metal, with a bar for
/// each step within the rank. The player's current rank shines.
/// </summary>
public sealed class RankBadge : CachedGraphic
{
    /// <summary>
    /// Both paths use the badge's design space of 100 by 120 units. All badges share them, so they
    /// must not be changed or disposed of here.
    /// </summary>
    private static readonly SKPath Shield =
        SKPath.ParseSvgPathData("M50 2L92 16V58C92 86 72 104 50 116 28 104 8 86 8 58V16Z")!;
    private static readonly SKPath Crown = SKPath.ParseSvgPathData("M24 34L37 46 50 26 63 46 76 34 71 66H29Z")!;

    public SKColor MetalColour { get; set => SetAndInvalidate(ref field, value); } = Theme.Bronze;
    public int BarCount { get; set => SetAndInvalidate(ref field, value); }
    public bool IsShining { get; set => SetAndInvalidate(ref field, value); }

    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        if (IsShining)
        {
            canvas.Fill(box,
                SKShader.CreateRadialGradient(new(box.MidX, box.MidY), box.Width * .62f,
                    [MetalColour.Alpha(.5f), MetalColour.Alpha(.16f), MetalColour.Alpha(0)], [0, .5f, 1],
                    SKShaderTileMode.Clamp));
            // The rays need a layer of their own: DstIn multiplies what is already in the layer by
            // the gradient's alpha, so the rays fade outwards. Without the layer, the glow beneath
            // would be faded as well.
            canvas.SaveLayer();
            SkyArt.DrawRays(canvas, box, new(box.MidX, box.MidY), MetalColour.Alpha(.16f), 18);
            using var fade = new SKPaint { BlendMode = SKBlendMode.DstIn };
            fade.Shader = SKShader.CreateRadialGradient(new(box.MidX, box.MidY), box.Width * .62f,
                [SKColors.Black, SKColors.Black.Alpha(0)], SKShaderTileMode.Clamp);
            canvas.DrawRect(box, fade);
            canvas.Restore();
        }
        // The factor .86 leaves room around the shield for its shadow and the glow. A box of 100
        // by 120 gives scale .86 and a left offset of 50 - 43 = 7.
        var size = Math.Min(box.Width / 100, box.Height / 120) * .86f;
        canvas.Translate(box.MidX - 50 * size, box.MidY - 60 * size);
        canvas.Scale(size);
        using (var shadow = new SKPaint
            {
                Color = Theme.DarkestNavy.Alpha(.5f), IsAntialias = true,
                MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 4)
            })
        {
            canvas.Save();
            canvas.Translate(0, 4);
            canvas.DrawPath(Shield, shadow);
            canvas.Restore();
        }
        var light = Theme.Mix(MetalColour, SKColors.White, .38f);
        var darkColour = Theme.Mix(MetalColour, Theme.DarkestNavy, .5f);
        canvas.Fill(Shield,
            SKShader.CreateLinearGradient(new(92, 2), new(8, 116), [light, MetalColour, darkColour], [0, .42f, 1],
                SKShaderTileMode.Clamp));

        // Draw a darker field inside the rim, with its left half in the shade.
        canvas.Save();
        // Scales around (50, 59), the middle of the shield, so that the rim is equally wide on the
        // left and right: the edge at x = 8 moves to 50 - 42 * .84 = 14.72.
        canvas.Translate(50, 59);
        canvas.Scale(.84f);
        canvas.Translate(-50, -59);
        canvas.Fill(Shield,
            ShapeUtility.Down(new(0, 0, 1, 118), Theme.Mix(MetalColour, Theme.DarkerNavy, .55f),
                Theme.Mix(MetalColour, Theme.DarkestNavy, .8f)));
        // Keeps the shade of the left half, a plain rectangle, inside the smaller shield. The
        // Restore below lifts the clip and the scaling before the crown is drawn.
        canvas.ClipPath(Shield, antialias: true);
        canvas.Fill(new SKRect(0, 0, 50, 120), Theme.DarkestNavy.Alpha(.16f));
        canvas.Restore();

        canvas.Fill(Crown,
            SKShader.CreateLinearGradient(new(76, 26), new(24, 66), [light, MetalColour], SKShaderTileMode.Clamp));
        // Puts a disc on each point of the crown; the middle point is higher than the outer two.
        foreach (var x in (ReadOnlySpan<float>)[24, 50, 76]) canvas.DrawDisc(x, x == 50 ? 25 : 33, 3.4f, light);
        for (var step = 0; step < BarCount; step++)
        {
            // Each bar takes 13 units, 10 for itself and 3 as a gap, and the row is centred on x =
            // 50. Three bars start at 32, 45 and 58 and end at 68. A count of 0 draws none.
            using var bar =
                ShapeUtility.SlantedBox(ShapeUtility.At(50 - BarCount * 6.5f + step * 13 + 1.5f, 75, 10, 12), 1);
            canvas.Fill(bar, light);
        }
    }
}
