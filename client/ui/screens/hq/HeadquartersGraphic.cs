/*
 * Paints a factory scene whose tower grows with Level and whose workshop shows a car in Livery.
 * Paint sets up one coordinate system, 480 units wide, and the drawing helpers work in those units
 * from the ground line they are given. Depth comes from the order of the calls alone: trees, wind
 * tunnel, tower, workshop, yard and finally the lorry, so a later layer covers what it overlaps.
 * The helpers keep no state between calls, and DrawWorkshop is the one that reads a property.
 */
using SkiaSharp;

/// <summary>Draws the factory in the evening. It grows with its level.</summary>
public sealed class HeadquartersGraphic : CachedGraphic
{
    private static readonly SKColor WallColour = Theme.FromHex("454A6A"),
        ShadeColour = Theme.FromHex("262A41"),
        PoleAndTreeTrunkColour = Theme.FromHex("171A2A"),
        LitWindowColour = Theme.FromHex("FFD08A");

    /// <summary>
    /// Holds the level as given, and Paint limits it when it counts the floors. The initial 1 goes
    /// straight into the backing field, so the setter doesn't run for it.
    /// </summary>
    public int Level { get; set => SetAndInvalidate(ref field, value); } = 1;

    /// <summary>The car in the factory's doorway.</summary>
    public LiveryLook Livery { get; set => SetAndInvalidate(ref field, value); }

    /// <summary>
    /// Draws the factory at a width of 480 and scales it to the
    /// width of the widget. At that width, the ground is at y = 396.
    /// </summary>
    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        const float groundY = 396;
        var team = UICharacterPortraitBody.PlayersStaffColours.Primary;
        canvas.Translate(box.Left, box.Top);
        // Both axes use the scale of the width, so the scene fills a square: a box 960 wide gives
        // a scale of 2, with the ground 792 below the top of the box and the end of the yard at
        // 960. The height of the box plays no part. The translation comes first so that it isn't
        // scaled.
        canvas.Scale(box.Width / 480);
        DrawTrees(canvas, groundY);

        // Integer division adds a floor at each even level: level 1 gives 0 + 4 = 4 floors, levels
        // 2 and 3 give 5, and level 10 or more gives 9. With 9 floors the tower's top is at y = 96
        // and its badge starts at y = 8, so a tenth floor would push the badge above the picture.
        var floorCount = Math.Clamp(Level, 1, 10) / 2 + 4;
        // The tube ends at x = 96 but the tower starts at 62, so the tunnel has to be drawn first
        // for the tower to hide its right end.
        if (Level > 2) DrawWindTunnel(canvas, 6, groundY, team);
        DrawTower(canvas, 62, groundY, floorCount, team);
        DrawWorkshop(canvas, 268, groundY, team);

        // Draws the yard in front of the factory. Light from the factory's
        // doorway falls on it, and the team's lorry stands there.
        var yard = new SKRect(0, groundY, 480, groundY + 84);
        // The gradient holds its colour up to 84% of the width, about x = 403, and then fades out
        // toward the right edge.
        canvas.Fill(yard,
            ShapeUtility.HorizontalGradient(yard,
                [Theme.FromHex("221E2E"), Theme.FromHex("221E2E"), Theme.FromHex("221E2E").Alpha(0)], [0, .84f, 1]));
        // The light leaves the gate between x = 300 and 430 and spreads to 262 and 476 as it
        // fades. It has to follow the yard's fill, which would otherwise cover it.
        using (var glow = ShapeUtility.Polygon((300, groundY, 0), (430, groundY, 0), (476, groundY + 62, 0),
            (262, groundY + 62, 0)))
            canvas.Fill(glow,
                ShapeUtility.Down(new(0, groundY, 1, groundY + 62), LitWindowColour.Alpha(.42f),
                    LitWindowColour.Alpha(0)));
        for (var i = 0; i < 6; i++)
        {
            // The lines are 40 units apart at the top and 44 at the bottom, so they fan out toward
            // the viewer: the left edge of the first runs from x = 20 to 5, that of the last from
            // 220 to 225.
            using var parkingLine = ShapeUtility.Polygon((20 + i * 40, groundY + 14, 0), (22 + i * 40, groundY + 14, 0),
                (8 + i * 44, groundY + 52, 0), (5 + i * 44, groundY + 52, 0));
            canvas.Fill(parkingLine, Theme.Bone.Alpha(.14f));
        }
        // The lorry's top is at y = 380, 16 units above the ground line, so it must come after the
        // tower as well as the yard to stand in front of both.
        DrawLorry(canvas, 36, groundY + 40, team);
    }

    private static void DrawTrees(SKCanvas canvas, float groundY)
    {
        foreach (var (x, size) in (ReadOnlySpan<(float, float)>)[(14, 46), (40, 62), (252, 54), (446, 40)])
        {
            // The trunk reaches .6 of the size above the ground and the crown starts at .35, so
            // the two overlap without a gap. At size 40 the trunk is 24 high and the crown spans
            // 14 to 60.
            canvas.Fill(ShapeUtility.At(x - 2, groundY - size * .6f, 4, size * .6f), PoleAndTreeTrunkColour);
            canvas.Fill(ShapeUtility.At(x - size * .27f, groundY - size * 1.5f, size * .54f, size * 1.15f),
                ShapeUtility.Down(new(0, groundY - size * 1.5f, 1, groundY), Theme.FromHex("4A3A58"),
                    Theme.FromHex("241F33")), size * .27f);
        }
    }

    private static void DrawTower(SKCanvas canvas, float x, float groundY, int floorCount, SKColor team)
    {
        const float width = 186, side = 22, high = 32;
        // The extra 12 units are what remains around the window bands: the first starts 15 below
        // the top and the lowest ends 8 above the ground. Four floors give 396 - 128 - 12 = 256.
        var topY = groundY - floorCount * high - 12;
        canvas.Fill(new SKRect(x, topY, x + width, groundY),
            ShapeUtility.Down(new(0, topY, 1, groundY), WallColour, ShadeColour));

        // The side wall that faces west still has sun on it.
        using (var westWall = ShapeUtility.Polygon((x + width, topY, 0), (x + width + side, topY + 9, 0),
            (x + width + side, groundY, 0), (x + width, groundY, 0)))
            canvas.Fill(westWall,
                ShapeUtility.Down(new(0, topY, 1, groundY), Theme.FromHex("D98A62"), Theme.FromHex("5A3C4C")));
        for (var floor = 0; floor < floorCount; floor++)
        {
            var y = topY + 15 + floor * high;
            var glass = ShapeUtility.At(x + 9, y, width - 18, 21);
            canvas.Fill(glass, ShapeUtility.Down(glass, Theme.FromHex("2B3357"), Theme.FromHex("1B2038")), 1.5f);
            for (var windowIndex = 0; windowIndex < 8; windowIndex++)
            {
                var windowRect = ShapeUtility.At(x + 11 + windowIndex * 20.6f, y + 2, 18.4f, 17);
                // A fixed pattern, not a random one, keeps the windows the same on each repaint.
                // Values 0 to 3 are lit, 3 only dimly, and 4 to 6 stay dark; 1 adds a low block
                // and 2 a head and shoulders. The top floor is floor 0 and gives 0, 3, 6, 3, 6, 2,
                // 6, 2, so five of its eight windows are lit.
                var use = (floor * 5 + windowIndex * 3 + windowIndex / 3) % 7;
                if (use < 4)
                    canvas.Fill(windowRect,
                        ShapeUtility.Down(windowRect, LitWindowColour.Alpha(use == 3 ? .45f : .95f),
                            Theme.SunRim.Alpha(use == 3 ? .25f : .8f)), 1);
                if (use == 1)
                    canvas.Fill(ShapeUtility.At(windowRect.Left + 3, windowRect.Bottom - 6, 11, 6),
                        Theme.FromHex("6B4030").Alpha(.75f));
                if (use == 2) canvas.DrawDisc(windowRect.MidX, windowRect.Bottom - 8, 2.6f, Theme.FromHex("4A2C2C"));
                if (use == 2)
                    canvas.Fill(ShapeUtility.At(windowRect.MidX - 4, windowRect.Bottom - 6, 8, 6),
                        Theme.FromHex("4A2C2C"), 2);
            }
            canvas.Fill(ShapeUtility.At(x + width + 4, y + 8, side - 8, 15), Theme.FromHex("5A3242").Alpha(.7f), 1);
        }

        // The roof carries the team's colour and its badge.
        canvas.Fill(ShapeUtility.At(x - 5, topY - 8, width + side + 8, 11), team, 2);
        canvas.Fill(ShapeUtility.At(x - 5, topY - 8, width + side + 8, 1.5f), Theme.PanelEdgeHighlight.Alpha(.8f));
        canvas.Fill(ShapeUtility.At(x + width - 34, topY - 30, 26, 22), ShadeColour, 1);
        canvas.Fill(ShapeUtility.At(x + width - 18, topY - 58, 2, 30), ShadeColour);
        canvas.DrawDisc(x + width - 17, topY - 59, 2.4f, Theme.Bad);
        // The posts come before the badge, which hides their upper 12 units, and their feet reach
        // 2 units into the roof edge so that the badge looks mounted on it.
        foreach (var post in (ReadOnlySpan<float>)[x + 34, x + 82])
            canvas.Fill(ShapeUtility.At(post, topY - 26, 3, 20), PoleAndTreeTrunkColour);
        LogoArt.Draw(canvas, UICharacterPortraitBody.GetPlayersLogo(), ShapeUtility.At(x + 26, topY - 88, 66, 74));
    }

    private void DrawWorkshop(SKCanvas canvas, float x, float groundY, SKColor team)
    {
        const float width = 196, high = 118;
        var topY = groundY - high;
        // Four bays of 49 units make up the width of 196, so a change to either number needs the
        // other changed too. Each bay slopes up to the right and then drops straight down, which
        // gives a sawtooth roof with a lit strip at each high end.
        for (var i = 0; i < 4; i++)
        {
            using var roof = ShapeUtility.Polygon((x + i * 49, topY, 0), (x + i * 49 + 41, topY - 24, 0),
                (x + i * 49 + 49, topY - 24, 0), (x + i * 49 + 49, topY, 0));
            canvas.Fill(roof, ShapeUtility.Down(new(0, topY - 24, 1, topY), Theme.FromHex("B5705A"), WallColour));
            canvas.Fill(ShapeUtility.At(x + i * 49 + 42, topY - 21, 5, 19), LitWindowColour.Alpha(.7f));
        }
        canvas.Fill(ShapeUtility.At(x, topY, width, high),
            ShapeUtility.Down(new(0, topY, 1, groundY), WallColour, ShadeColour));
        canvas.Fill(ShapeUtility.At(x, topY, width, 13), team);
        canvas.Fill(ShapeUtility.At(x, topY, width, 1.5f), Theme.PanelEdgeHighlight.Alpha(.7f));

        var gate = ShapeUtility.At(x + 24, topY + 32, width - 48, high - 32);
        canvas.Fill(gate, ShapeUtility.Down(gate, Theme.FromHex("FFE3B0"), Theme.FromHex("D08A55")));
        for (var i = 0; i < 3; i++)
            canvas.Fill(ShapeUtility.At(gate.Left + 12 + i * 46, gate.Top + 8, 30, 3), SKColors.White.Alpha(.9f), 1);
        canvas.Fill(ShapeUtility.At(gate.Left, gate.Top - 9, gate.Width, 9),
            Theme.Mix(team, PoleAndTreeTrunkColour, .45f));
        // The car's own offset and scale must be undone afterwards, because the yard and the lorry
        // are drawn later in the 480-unit coordinates.
        canvas.Save();
        canvas.Translate(gate.Left + 8, groundY - 44);
        canvas.Scale(.33f);
        CarArt.Draw(canvas, Livery, 0);
        canvas.Restore();
    }

    /// <summary>Draws the wind tunnel, which the factory has from level 3 on.</summary>
    private static void DrawWindTunnel(SKCanvas canvas, float x, float groundY, SKColor team)
    {
        var tube = ShapeUtility.At(x - 20, groundY - 62, 110, 46);
        canvas.Fill(tube, ShapeUtility.Down(tube, Theme.FromHex("6A6F92"), ShadeColour), 23);
        for (var i = 0; i < 3; i++)
            canvas.Fill(ShapeUtility.At(x + 4 + i * 18, groundY - 62, 3, 46), PoleAndTreeTrunkColour.Alpha(.5f));
        canvas.Fill(ShapeUtility.At(x + 6, groundY - 18, 5, 18), PoleAndTreeTrunkColour);
        canvas.Fill(ShapeUtility.At(x + 40, groundY - 18, 5, 18), PoleAndTreeTrunkColour);
        canvas.Fill(ShapeUtility.At(x - 20, groundY - 42, 110, 4), team.Alpha(.8f));
    }

    private static void DrawLorry(SKCanvas canvas, float x, float bottomY, SKColor team)
    {
        canvas.Fill(ShapeUtility.At(x - 6, bottomY - 2, 190, 7), Theme.DarkestNavy.Alpha(.5f), 3.5f);
        var trailer = ShapeUtility.At(x, bottomY - 56, 130, 46);
        canvas.Fill(trailer,
            ShapeUtility.Down(trailer, Theme.Mix(team, SKColors.White, .12f),
                Theme.Mix(team, PoleAndTreeTrunkColour, .35f)), 2);
        canvas.Fill(ShapeUtility.At(x, bottomY - 56, 130, 1.5f), Theme.PanelEdgeHighlight.Alpha(.8f));
        using (var stripe = ShapeUtility.Polygon((x + 78, bottomY - 56, 0), (x + 96, bottomY - 56, 0),
            (x + 84, bottomY - 10, 0), (x + 66, bottomY - 10, 0)))
            canvas.Fill(stripe, Theme.Bone);
        using (var cab = ShapeUtility.Polygon((x + 136, bottomY - 48, 2), (x + 158, bottomY - 48, 5),
            (x + 172, bottomY - 28, 2), (x + 174, bottomY - 9, 2), (x + 136, bottomY - 9, 0)))
            canvas.Fill(cab, Theme.Bone);
        using (var windscreen = ShapeUtility.Polygon((x + 146, bottomY - 43, 1), (x + 157, bottomY - 43, 3),
            (x + 167, bottomY - 28, 1), (x + 146, bottomY - 28, 1)))
            canvas.Fill(windscreen, Theme.FromHex("28304C"));
        canvas.DrawDisc(x + 173, bottomY - 16, 2.4f, LitWindowColour);
        // The wheels come last so that they overlap the bodywork. The first three sit under the
        // trailer, which is 130 long, and the one at 154 under the cab.
        foreach (var wheelX in (ReadOnlySpan<float>)[20, 40, 108, 154])
        {
            canvas.DrawDisc(x + wheelX, bottomY - 7, 8, Theme.FromHex("0E0F18"));
            canvas.DrawDisc(x + wheelX, bottomY - 7, 3.4f, Theme.FromHex("8A90A8"));
        }
    }
}
