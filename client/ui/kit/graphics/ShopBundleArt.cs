/*
 * Paints the backdrop of a shop bundle, chosen by a ShopBundleScenery value. DrawScenery looks up
 * three colours in Light, paints the background, derives two more shades and hands them all to a
 * new Scene, whose Draw picks the method for that scenery. The Scene draws in coordinates that
 * start at the box's top left corner, with sizes mostly given as fractions of its width and
 * height. Afterwards DrawScenery shades the floor over the objects and restores the canvas.
 * Positions and colours follow from loop counters instead of random numbers, so a scenery looks
 * the same at each repaint.
 */
using SkiaSharp;

/// <summary>The scenery that is drawn behind a bundle in the shop. Each kind of bundle has its own.</summary>
public enum ShopBundleScenery
{
    /// <summary>
    /// The numeric value is the row in Light, so the order here and there must agree. A new member
    /// needs a row at the same place, and a case in Scene.Draw if it is to have objects.
    /// </summary>
    None, Storeroom, Vault, Paddock, Garage, Grid, Podium, CityAtNight, Seaside, Meadow, NightStint, Tunnel, Laurels,
    Straight, Corner, Storm,
}

/// <summary>Draws the scenery behind bundles, from a few flat shapes in the evening light.</summary>
public static class ShopBundleArt
{
    /// <summary>
    /// One row for each member of ShopBundleScenery, in the same order, with None first. A value
    /// without a row makes DrawScenery fail with an index out of range.
    /// </summary>
    private static readonly (string Top, string Foot, string Glow)[] Light =
    [
        ("20223E", "292D48", "83D457"),
        ("1C2136", "3A3F58", "9FB4D8"),
        ("2A1830", "5A2A3C", "FF8F6B"),
        ("17283A", "2C5048", "A5E07C"),
        ("1B2742", "35507A", "8FC7FF"),
        ("251C3E", "7A3A48", "FFC65E"),
        ("2E1B46", "8A3F5C", "FFD98A"),
        ("0E1B34", "17506A", "5EF0E0"),
        ("2B3566", "E08A5A", "FFD08A"),
        ("2C4A5A", "D8A860", "FFE7A8"),
        ("0C1022", "27304E", "FFE39A"),
        ("2A1420", "8A2A2A", "FF7A45"),
        ("2A2440", "6A5030", "FFD873"),
        ("142A44", "2A6A9A", "9FE0FF"),
        ("1E2C3A", "4A6A4A", "D8F08A"),
        ("101118", "343848", "C8CEE0"),
    ];

    /// <summary>
    /// The position of item <paramref name="i"/>, from 0 to 1. The
    /// items are spread evenly, but without a visible pattern.
    /// </summary>
    private static (float X, float Y) GetScatteredPosition(int i) => ((i * .7548777f) % 1, (i * .569840f) % 1);

    public static void DrawScenery(SKCanvas canvas, SKRect box, ShopBundleScenery place)
    {
        var topColour = Theme.FromHex(Light[(int)place].Top);
        var bottomColour = Theme.FromHex(Light[(int)place].Foot);
        var glowColour = Theme.FromHex(Light[(int)place].Glow);
        PrizeArt.DrawBackground(canvas, box, topColour, bottomColour, glowColour);
        var w = box.Width;
        var h = box.Height;
        // The floor starts at 70% of the height. The scenes stand their objects on this line, and
        // the shading below begins at it.
        var floor = box.Height * .7f;
        var darkColour = Theme.Mix(topColour, Theme.DarkestNavy, .35f);
        var highlightColour = Theme.Mix(bottomColour, glowColour, .3f);
        canvas.Save();
        // The clip uses the caller's coordinates, so it has to come before Translate. It is needed
        // because several scenes draw past the edges on purpose, such as the first tent of the
        // paddock, which starts at -.06 of the width.
        canvas.ClipRect(box);
        canvas.Translate(box.Left, box.Top);
        new Scene(canvas, w, h, floor, topColour, bottomColour, glowColour, darkColour, highlightColour).Draw(place);
        // Darken the floor in the same way in every scenery.
        canvas.Fill(new SKRect(0, floor, w, h),
            ShapeUtility.Down(new SKRect(0, floor, 1, h), Theme.DarkestNavy.Alpha(.12f), Theme.DarkestNavy.Alpha(.5f)));
        canvas.Restore();
    }

    /// <summary>Draws the objects of a scenery, such as shelves, garage doors or trees, in its colours.</summary>
    private sealed class Scene(
        SKCanvas canvas,
        float w,
        float h,
        float floor,
        SKColor topColour,
        SKColor bottomColour,
        SKColor glowColour,
        SKColor darkColour,
        SKColor highlightColour)
    {
        public void Draw(ShopBundleScenery place)
        {
            // None has no case, so it shows only the background and the shaded floor.
            switch (place)
            {
                case ShopBundleScenery.Storeroom:
                    DrawStoreroom();
                    break;
                case ShopBundleScenery.Vault:
                    DrawVault();
                    break;
                case ShopBundleScenery.Paddock:
                    DrawPaddock();
                    break;
                case ShopBundleScenery.Garage:
                    Garage();
                    break;
                case ShopBundleScenery.Grid:
                    Grid();
                    break;
                case ShopBundleScenery.Podium:
                    Podium();
                    break;
                case ShopBundleScenery.CityAtNight:
                    DrawCityAtNight();
                    break;
                case ShopBundleScenery.Seaside:
                    DrawSeaside();
                    break;
                case ShopBundleScenery.Meadow:
                    DrawMeadow();
                    break;
                case ShopBundleScenery.NightStint:
                    DrawNightStint();
                    break;
                case ShopBundleScenery.Tunnel:
                    DrawTunnel();
                    break;
                case ShopBundleScenery.Laurels:
                    DrawLaurels();
                    break;
                case ShopBundleScenery.Straight:
                    Straight();
                    break;
                case ShopBundleScenery.Corner:
                    Corner();
                    break;
                case ShopBundleScenery.Storm:
                    DrawStorm();
                    break;
            }
        }

        private void DrawStoreroom()
        {
            for (var shelf = 0; shelf < 3; shelf++)
            {
                // The shelves are at .2, .4 and .6 of the height, all above the floor.
                var y = h * (.2f + shelf * .2f);
                for (var i = 0; i < 12; i++)
                {
                    // The products are evaluated from left to right in whole numbers before the
                    // fraction is applied: for i = 1, 7 % 4 = 3, so the width is .045 + .024 =
                    // .069 of w. This varies the boxes without random numbers.
                    var width = w * (.045f + i * 7 % 4 * .008f);
                    // At most .07 + 3 * .022 = .136 of the height, less than the .2 between
                    // shelves, so a box does not reach the shelf above.
                    var high = h * (.07f + (i * 5 + shelf * 3) % 4 * .022f);
                    canvas.Fill(ShapeUtility.At(w * i / 12f + 4, y - high, width, high),
                        Theme.Mix(darkColour, highlightColour, (i + shelf) % 3 * .18f + .08f), 2);
                }
                canvas.Fill(ShapeUtility.At(0, y, w, 3), highlightColour.Alpha(.5f));
            }
        }

        private void DrawVault()
        {
            // Goes from the largest disc to the smallest, because each is painted over the one
            // before. The radii are .52, .39, .26 and .13 of the height, and the alternating
            // colours leave visible rings.
            for (var ring = 4; ring > 0; ring--)
                canvas.DrawDisc(w / 2, h * .42f, h * .13f * ring,
                    ring % 2 == 0 ? darkColour.Alpha(.55f) : highlightColour.Alpha(.28f));
            for (var i = 0; i < 12; i++)
            {
                // Twelve dots, 30 degrees apart. Their distance of .46 of the height from the
                // centre puts them on the outermost ring, between .39 and .52.
                var (sin, cos) = MathF.SinCos(i * MathF.PI / 6);
                canvas.DrawDisc(w / 2 + cos * h * .46f, h * .42f + sin * h * .46f, h * .02f, glowColour.Alpha(.6f));
            }
        }

        private void DrawPaddock()
        {
            for (var i = 0; i < 4; i++)
            {
                // Tents are .24 wide and start .28 apart, which leaves gaps of .04. The last one
                // ends at 1.02 of the width and is cut off by the clip.
                var x = w * (i * .28f - .06f);
                FillPolygon(darkColour.Alpha(.8f), x, floor, x, h * .42f, x + w * .12f, h * .24f, x + w * .24f,
                    h * .42f, x + w * .24f, floor);
                // Covers the right side of the tent just drawn, from the ridge down, so that it
                // looks lit from there.
                FillPolygon(highlightColour.Alpha(.5f), x + w * .12f, h * .24f, x + w * .24f, h * .42f, x + w * .24f,
                    floor, x + w * .16f, floor);
            }
        }

        private void Garage()
        {
            for (var i = 0; i < 3; i++)
            {
                // The doors start at .04, .37 and .70 of the width and reach from .18 of the
                // height down to the floor.
                var door = ShapeUtility.At(w * (.04f + i * .33f), h * .18f, w * .27f, floor - h * .18f);
                canvas.Fill(door, darkColour.Alpha(.8f), 3);
                for (var slat = 1; slat < 4; slat++)
                    canvas.Fill(ShapeUtility.At(door.Left, door.Top + slat * h * .05f, door.Width, 1.5f),
                        highlightColour.Alpha(.5f));
                canvas.Fill(ShapeUtility.At(door.Left, h * .11f, door.Width, 4), glowColour.Alpha(.75f));
            }
        }

        private void Grid()
        {
            canvas.Fill(ShapeUtility.At(w * .16f, h * .1f, w * .68f, h * .16f), darkColour, 4);
            // The lamps are centred on the panel, with the third at .5 of the width. The first
            // four are lit and the last is dark.
            for (var i = 0; i < 5; i++)
                canvas.DrawDisc(w * (.24f + i * .13f), h * .18f, h * .05f,
                    i < 4 ? Theme.FromHex("FF4A3A") : Theme.FromHex("5A2028"));
            // The marks are .10 wide and .24 apart at the floor line, but .12 wide and .27 apart
            // at the bottom edge, so they seem to come towards the viewer.
            for (var i = 0; i < 4; i++)
                FillPolygon(Theme.Bone.Alpha(.3f), w * (.1f + i * .24f), floor + 4, w * (.2f + i * .24f), floor + 4,
                    w * (.17f + i * .27f - .03f), h, w * (.05f + i * .27f - .03f), h);
        }

        private void Podium()
        {
            SkyArt.DrawRays(canvas, new(0, 0, w, h), new(w / 2, floor), glowColour.Alpha(.13f), 18);
            for (var i = 0; i < 44; i++)
            {
                // Each piece of confetti needs its own Save and Restore, or the moves and turns
                // would add up. Moving before turning makes the piece, which is centred on the
                // origin, spin about its own middle. Multiplying Y by floor keeps the centres
                // above the floor.
                canvas.Save();
                canvas.Translate(GetScatteredPosition(i).X * w, GetScatteredPosition(i).Y * floor);
                canvas.RotateDegrees(i * 37);
                canvas.Fill(ShapeUtility.At(-3, -1.5f, 6, 3),
                    Theme.FromHex(new[] { "FFC65E", "FF7A45", "F6EFE3", "7FE0D2" }[i % 4]).Alpha(.75f));
                canvas.Restore();
            }
        }

        private void DrawCityAtNight()
        {
            for (var i = 0; i < 13; i++)
            {
                // The towers are between .2 and .5 of the height; i * 7 % 5 gives neighbours
                // different heights.
                var (x, high) = (w * i / 13f, h * (.2f + i * 7 % 5 * .075f));
                canvas.Fill(ShapeUtility.At(x, floor - high, w / 13f - 2, high), darkColour.Alpha(.85f));
                for (var k = 0; k < 5; k++)
                    if ((i * 3 + k * 5) % 4 == 0)
                        canvas.Fill(ShapeUtility.At(x + 4 + k % 2 * 6, floor - high + 6 + k * 9, 3, 4),
                            glowColour.Alpha(.75f));
            }
            canvas.Fill(ShapeUtility.At(0, floor, w, 2), glowColour.Alpha(.9f));
        }

        private void DrawSeaside()
        {
            canvas.DrawDisc(w * .68f, h * .42f, h * .15f, glowColour.Alpha(.9f));
            // Drawn after the sun, whose lower edge is at .57 of the height, so the sea from .5
            // down hides its bottom and it seems to be setting.
            canvas.Fill(ShapeUtility.At(0, h * .5f, w, floor - h * .5f), Theme.Mix(topColour, bottomColour, .35f));
            for (var i = 0; i < 7; i++)
                canvas.Fill(
                    ShapeUtility.At(w * (.6f - i % 3 * .05f), h * .53f + i * h * .025f, w * (.16f + i % 3 * .1f), 1.6f),
                    glowColour.Alpha(.6f));
            FillPolygon(darkColour, 0, h * .34f, w * .14f, h * .37f, w * .3f, h * .5f, w * .36f, floor, 0, floor);
        }

        private void DrawMeadow()
        {
            canvas.DrawDisc(w * .25f, h * .26f, h * .11f, glowColour);
            FillPolygon(Theme.Mix(bottomColour, topColour, .55f), 0, h * .5f, w * .3f, h * .36f, w * .62f, h * .52f, w,
                h * .4f, w, floor, 0, floor);
            for (var i = 0; i < 9; i++)
            {
                var (x, y) = (w * (.05f + i * .115f), floor - 2);
                // Width and height both depend on h, so the trees keep their shape in a wide box.
                // Their heights repeat as .14, .19 and .24.
                FillPolygon(darkColour, x, y, x + h * .035f, y - h * (.14f + i % 3 * .05f), x + h * .07f, y);
            }
        }

        private void DrawNightStint()
        {
            // The factor .5 keeps the stars in the upper half. Their radii repeat as .6, 1 and
            // 1.4.
            for (var i = 0; i < 30; i++)
                canvas.DrawDisc(GetScatteredPosition(i).X * w, GetScatteredPosition(i).Y * h * .5f, .6f + i % 3 * .4f,
                    Theme.Bone.Alpha(.7f));
            for (var lampPostIndex = 0; lampPostIndex < 4; lampPostIndex++)
            {
                canvas.Fill(ShapeUtility.At(w * (.12f + lampPostIndex * .25f), h * .32f, 2, floor - h * .32f),
                    darkColour);
                // The added 1 centres the lamp on its post, which is 2 wide.
                canvas.DrawDisc(w * (.12f + lampPostIndex * .25f) + 1, h * .32f, h * .02f, glowColour);
            }
        }

        private void DrawTunnel()
        {
            for (var i = 0; i < 7; i++)
            {
                // Each arch is .74 times the size of the one before. Since its sides and its top
                // are scaled around the middle of the floor line, the arches shrink towards that
                // point like a tunnel seen from inside. The line gets thinner too, from 6, but
                // stays wider than 1.
                var archScale = MathF.Pow(.74f, i);
                canvas.Outline(
                    ShapeUtility.At(w / 2 - w * .56f * archScale, floor - h * .66f * archScale, w * 1.12f * archScale,
                        h * archScale), i % 2 == 0 ? glowColour.Alpha(.55f) : darkColour, 5 * archScale + 1,
                    h * .2f * archScale);
            }
        }

        private void DrawLaurels()
        {
            SkyArt.DrawRays(canvas, new(0, 0, w, h), new(w / 2, h * .45f), glowColour.Alpha(.1f), 24);
            // Leave the middle of the top empty, because the offer's name and its countdown are there.
            for (var i = 0; i < 6; i++)
                foreach (var side in new[] { -1, 1 })
                {
                    // Y points down, so PI / 2 is the bottom of the wreath. The leaves climb from
                    // there on both sides, from .35 to 1.7 radians away, and so end just above the
                    // middle of the wreath. Side mirrors both the position and the tilt.
                    var angle = MathF.PI / 2 + side * (.35f + i * .27f);
                    canvas.Save();
                    canvas.Translate(w / 2 + MathF.Cos(angle) * h * .43f, h * .42f + MathF.Sin(angle) * h * .38f);
                    canvas.RotateRadians(angle + side * .9f);
                    using (var leafPaint = new SKPaint { Color = glowColour.Alpha(.6f), IsAntialias = true })
                        canvas.DrawOval(0, 0, h * .055f, h * .02f, leafPaint);
                    canvas.Restore();
                }
        }

        private void Straight()
        {
            for (var i = 0; i < 16; i++)
            {
                var y = h * (.08f + i * .055f);
                canvas.Fill(
                    ShapeUtility.At(w * (i * 29 % 60 / 100f - .1f), y, w * (.25f + i * 13 % 5 * .1f), 1.5f + i % 3),
                    glowColour.Alpha(.14f + i % 4 * .09f), 2);
            }
        }

        private void Corner()
        {
            for (var i = 0; i < 14; i++)
            {
                // Negative angles lie above the centre, which is below the box at 1.15 of its
                // height. Each piece ends at the angle where the next begins, so the kerb has no
                // gaps.
                var (from, to) = (-2.7f + i * .17f, -2.7f + (i + 1) * .17f);
                var (innerRadius, outerRadius) = (w * .5f, w * .56f);
                // The corners go round the piece, inner, outer, outer, inner, so that its outline
                // does not cross itself.
                FillPolygon(i % 2 == 0 ? Theme.FromHex("D8453A").Alpha(.85f) : Theme.Bone.Alpha(.8f),
                    w * .55f + MathF.Cos(from) * innerRadius, h * 1.15f + MathF.Sin(from) * innerRadius,
                    w * .55f + MathF.Cos(from) * outerRadius, h * 1.15f + MathF.Sin(from) * outerRadius,
                    w * .55f + MathF.Cos(to) * outerRadius, h * 1.15f + MathF.Sin(to) * outerRadius,
                    w * .55f + MathF.Cos(to) * innerRadius, h * 1.15f + MathF.Sin(to) * innerRadius);
            }
        }

        private void DrawStorm()
        {
            // Two mirrored fans of triangles. With each layer the tips move inwards and down, from
            // .46 to .19 of the width away from x, so later layers cover only part of the earlier
            // ones and the alternating shades show as stripes.
            for (var layer = 0; layer < 7; layer++)
                foreach (var side in new[] { -1, 1 })
                {
                    var x = w / 2 + side * w * .06f;
                    var y = h * (.62f - layer * .012f);
                    FillPolygon(Theme.Mix(darkColour, highlightColour, layer % 2 == 0 ? .05f : .6f), x, y,
                        x + side * w * (.46f - layer * .045f), h * (.08f + layer * .07f),
                        x + side * w * (.34f - layer * .04f), h * (.3f + layer * .06f));
                }
        }

        /// <summary>
        /// Takes x and y in turn, for as many corners as needed. The number of values must be even:
        /// a single one left over makes point[1] fail.
        /// </summary>
        private void FillPolygon(SKColor colour, params float[] points)
        {
            using var polygon = ShapeUtility.Polygon([.. points.Chunk(2).Select(point => (point[0], point[1], 0f))]);
            canvas.Fill(polygon, colour);
        }
    }
}
