/*
 * Turns a landmark kind into mesh geometry around the origin, with the ground at height 0. Build
 * picks one method for the kind, which adds shapes to the shared builder b and returns fixed
 * placement numbers; an unlisted kind adds nothing and returns (10, 0). A Ferris wheel or windmill
 * gets only its standing part there, and BuildTurningPart adds the rest, modelled around its own
 * hub, which belongs at the returned Hub. Shapes take the colour, surface and ambient light last
 * set on b, so the order of statements matters. Code that changes the surface or ambient light
 * sets it back afterwards, because the next shape would inherit it.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>Builds the 3D models of landmarks, each centred on the origin.</summary>
/// <param name="b">The mesh builder to which the models are added.</param>
/// <param name="seed">Changes the shape of mountains, so that no two are alike.</param>
public sealed class LandmarkShapes(MeshBuilder b, int seed)
{
    private static readonly SKColor Stone = new(214, 200, 172),
        Iron = new(112, 92, 78),
        GlassBlue = new(96, 128, 160),
        Rust = new(176, 88, 56),
        LeafGreen = new(86, 116, 66);

    /// <returns>
    /// The radius in metres that the landmark needs, and how many metres
    /// beyond the track it stands; 0 is directly beside the track.
    /// </returns>
    public (float Reach, float Beyond) Build(Scenery.LandmarkKind kind) => kind switch
    {
        Scenery.LandmarkKind.Pagoda => BuildPagoda(),
        Scenery.LandmarkKind.Bridge => BuildBridge(),
        Scenery.LandmarkKind.Balloons => BuildBalloons(),
        Scenery.LandmarkKind.Chapel => BuildChapel(),
        Scenery.LandmarkKind.Palace => BuildPalace(),
        Scenery.LandmarkKind.Castle => BuildCastle(),
        Scenery.LandmarkKind.TableMountain => BuildTableMountain(),
        Scenery.LandmarkKind.TvTower => BuildTvTower(),
        Scenery.LandmarkKind.Buttes => BuildRockButtes(),
        Scenery.LandmarkKind.TorchTower => BuildTorchTower(),
        Scenery.LandmarkKind.SugarLoaf => BuildSugarLoafMountain(),
        Scenery.LandmarkKind.Dome => BuildDome(),
        Scenery.LandmarkKind.DeckTowers => BuildTowersWithRoofDeck(),
        Scenery.LandmarkKind.RedRock => BuildRedRock(),
        Scenery.LandmarkKind.FerrisWheel => BuildFerrisWheelFrame(),
        Scenery.LandmarkKind.Spire => BuildSpireTower(),
        Scenery.LandmarkKind.Yachts => BuildYachts(),
        Scenery.LandmarkKind.Windmill => BuildWindmillTower(),
        Scenery.LandmarkKind.SailTowers => BuildSailShapedTowers(),
        Scenery.LandmarkKind.Pyramid => BuildPyramid(),
        Scenery.LandmarkKind.Volcano => BuildVolcano(),
        Scenery.LandmarkKind.Arena => Arena(),
        Scenery.LandmarkKind.IronTower => BuildIronTower(),
        Scenery.LandmarkKind.Airliner => BuildAirliner(),
        _ => (10, 0),
    };

    /// <summary>Builds the part of a landmark that turns.</summary>
    /// <returns>The centre of the rotation, and its speed in degrees per second.</returns>
    public (Vector3 Hub, float Pace) BuildTurningPart(Scenery.LandmarkKind kind) =>
        kind == Scenery.LandmarkKind.FerrisWheel ? BuildFerrisWheelCabins() : BuildWindmillSails();

    /// <summary>
    /// Six storeys of 7 m, each 1.3 m narrower in radius than the one below, so the radius falls
    /// from 11 to 4.5. The widest eave is 11 * 1.45 = 15.95 m, just inside the reach of 17.
    /// </summary>
    private (float Reach, float Beyond) BuildPagoda()
    {
        for (var i = 0; i < 6; i++)
        {
            var (y, r) = (i * 7f, 11f - i * 1.3f);
            b.Color = new SKColor(168, 44, 34);
            b.AddRoundShape(new(0, y, 0), [new(r * 0.8f, 0), new(r * 0.8f, 5)], 8);
            b.Color = new SKColor(52, 74, 66);
            // The roof starts 0.4 m below the top of the 5 m wall, which hides the joint, and ends
            // at 4.6 + 2.4 = 7 m, exactly where the next storey begins.
            b.AddRoundShape(new(0, y + 4.6f, 0), [new(r * 0.7f, 0), new(r * 1.45f, 0.5f), new(r * 0.85f, 2.4f)], 8);
        }
        // 42 is the top of the last roof: 5 * 7 + 4.6 + 2.4. It must change with the number or
        // height of the storeys.
        b.AddRoundShape(new(0, 42, 0), [new(0.8f, 0), new(0.3f, 9)], 6);
        return (17, 0);
    }

    private (float Reach, float Beyond) BuildBridge()
    {
        AddBox(new SKColor(150, 156, 160), 0, 19, 0, 900, 2.4f, 14);
        foreach (var x in new[] { -190f, 190 })
        {
            foreach (var z in new[] { -6f, 6 }) AddBox(new SKColor(58, 116, 92), x, -6, z, 6, 92, 4);
            AddBox(new SKColor(58, 116, 92), x, 78, 0, 6, 5, 14);
            AddBox(new SKColor(58, 116, 92), x, 46, 0, 6, 4, 14);
        }
        // Each step draws 20 m of cable as a straight piece. The last one starts at 420 and ends
        // at 440, where the cable is back at its lowest height.
        for (var x = -440; x < 440; x += 20)
        {
            var from = GetBridgeCableHeight(x);
            var to = GetBridgeCableHeight(x + 20);
            foreach (var z in new[] { -6f, 6 }) AddBeam(new(x, from, z), new(x + 20, to, z), 0.7f);
            // The hanger runs from 20 m, inside the deck, up to the cable. Its height stays
            // positive because the cable is never lower than 25 m.
            AddBox(new SKColor(90, 140, 118), x, 20, 6, 0.5f, from - 20, 0.5f);
        }
        return (30, 240);
    }

    private (float Reach, float Beyond) BuildBalloons()
    {
        SKColor[] balloonColours =
        [
            new(220, 52, 48), new(250, 196, 40), new(40, 120, 210), new(244, 244, 240), new(240, 120, 40),
            new(90, 170, 80), new(150, 80, 180)
        ];
        for (var i = 0; i < 7; i++)
        {
            // Turning 2.4 radians per balloon while the distance grows scatters them without a
            // visible pattern. The remainder is taken before the sum, so the heights are 26, 63,
            // 42, 79, 58, 37 and 74 m.
            var position = new Vector3(MathF.Sin(i * 2.4f) * (30 + i * 22), 26 + i * 37 % 58,
                MathF.Cos(i * 2.4f) * (30 + i * 20));
            // A round shape gets a single colour, so the envelope is stacked from three bands of 6
            // m. The colour steps by 3 through a list of 7, which gives the bands of one balloon
            // three different colours.
            for (var k = 0; k < 3; k++)
            {
                b.Color = balloonColours[(i + k * 3) % balloonColours.Length];
                var (low, high) = (k * 6f, k * 6f + 6);
                b.AddRoundShape(position,
                [
                    new(GetBalloonRadius(low), low), new(GetBalloonRadius((low + high) / 2), (low + high) / 2),
                    new(GetBalloonRadius(high), high)
                ], 14);
            }
            b.Color = new SKColor(120, 84, 52);
            // MeshBuilder.AddBox takes the centre of the box, unlike the AddBox of this class, so
            // the basket hangs from 4.9 to 3.1 m below the envelope.
            b.AddBox(position + new Vector3(0, -4, 0), new(2.2f, 1.8f, 2.2f));
        }
        return (12, 0);
    }

    private (float Reach, float Beyond) BuildChapel()
    {
        AddBox(new SKColor(244, 240, 230), 0, 0, 0, 11, 8, 20);
        b.Color = new SKColor(188, 92, 58);
        b.AddRoundShape(new(0, 8, 0), [new(9.5f, 0), new(0, 5)], 4);
        AddBox(new SKColor(244, 240, 230), 8, 0, -7, 6, 24, 6);
        // This is 0.2 m wider than the tower, so it shows as a dark opening on the two sides that
        // face along x.
        AddBox(new SKColor(64, 70, 90), 8, 19, -7, 6.2f, 3, 2.4f);
        b.Color = new SKColor(188, 92, 58);
        b.AddRoundShape(new(8, 24, -7), [new(5, 0), new(0, 6)], 4);
        return (17, 0);
    }

    private (float Reach, float Beyond) BuildPalace()
    {
        AddBox(new SKColor(236, 206, 150), 0, 0, 0, 84, 15, 15);
        foreach (var x in new[] { -36f, 36 }) AddBox(new SKColor(236, 206, 150), x, 0, 6, 14, 18, 26);
        AddBox(new SKColor(244, 224, 180), 0, 0, 3, 22, 20, 20);
        b.Color = new SKColor(86, 122, 112);
        b.AddRoundShape(new(0, 20, 2), [new(10, 0), new(9, 5), new(5, 9), new(1.4f, 10), new(0.9f, 15)], 16);
        // The windows reach 0.3 m out of the front wall, which lies at z = 7.5. Those at x = -6, 0
        // and 6 vanish inside the deeper middle block.
        for (var x = -30; x <= 30; x += 6) AddBox(new SKColor(88, 96, 116), x, 4, 7.6f, 2.2f, 7, 0.4f);
        return (44, 0);
    }

    private (float Reach, float Beyond) BuildCastle()
    {
        foreach (var (x, z, r, h) in new[]
            { (-18f, -12f, 5f, 25f), (18, -12, 5, 25), (-18, 12, 5, 21), (18, 12, 5, 21), (2, 0, 7, 38) })
        {
            b.Color = new SKColor(166, 158, 146);
            // The wall tapers to 92% of its radius, then juts out to 112% for a 3 m parapet. The
            // cone above starts at h + 3 and must stay wider than that parapet to cover it.
            b.AddRoundShape(new(x, 0, z),
                [new(r, 0), new(r * 0.92f, h), new(r * 1.12f, h + 0.4f), new(r * 1.12f, h + 3)], 12);
            b.Color = new SKColor(72, 78, 98);
            b.AddRoundShape(new(x, h + 3, z), [new(r * 1.25f, 0), new(0, r * 2)], 12);
        }
        // The walls meet at x = ±18 and z = ±12, the centres of the corner towers, so the towers
        // hide the corners.
        foreach (var z in new[] { -12f, 12 }) AddBox(new SKColor(158, 150, 138), 0, 0, z, 36, 14, 2.4f);
        foreach (var x in new[] { -18f, 18 }) AddBox(new SKColor(158, 150, 138), x, 0, 0, 2.4f, 14, 24);
        return (26, 0);
    }

    private (float Reach, float Beyond) BuildTableMountain()
    {
        // The flat top comes from the last two rings: over 0.54 * 700 = 378 m towards the middle,
        // the ground rises only from 232.8 to 240 m. The cliff is the step before it, about 41 m
        // up for 21 m inwards.
        AddMountain(700, 240, [1, .78f, .62f, .57f, .54f, 0], [0, .22f, .45f, .8f, .97f, 1],
            [LeafGreen, LeafGreen, new(120, 116, 92), new(148, 136, 120), new(128, 130, 102), new(118, 126, 92)]);
        return (300, 980);
    }

    private (float Reach, float Beyond) BuildTvTower()
    {
        AddRoundShape(new SKColor(206, 208, 212), 14, new(7, 0), new(4.2f, 60), new(3.4f, 118));
        AddRoundShape(new SKColor(228, 230, 234), 18, new(3.4f, 112), new(10, 120), new(11, 126), new(9, 131),
            new(3, 137));
        // A band of glass just outside the pod. At height 121.5 the pod has a radius of 10.25 m
        // and the band 10.4; with a smaller radius the band would disappear inside.
        AddRoundShape(new SKColor(52, 70, 100), 18, new(10.4f, 121.5f), new(11.3f, 125));
        AddRoundShape(new SKColor(200, 48, 44), 8, new(1.5f, 136), new(1.1f, 158));
        AddRoundShape(SKColors.White, 8, new(1.1f, 158), new(0.5f, 186));
        return (13, 0);
    }

    private (float Reach, float Beyond) BuildRockButtes()
    {
        // The base is r * 1.9 and the plateau 0.48 of that, so r is roughly the radius of the flat
        // top (0.91 r), not of the foot. The different x values also give each butte its own
        // gullies.
        foreach (var (x, z, r, h) in new[] { (-260f, 40f, 110f, 118f), (20, -60, 76, 150), (250, 90, 140, 96) })
            AddMountain(r * 1.9f, h, [1, .7f, .55f, .5f, .48f, 0], [0, .22f, .38f, .7f, .98f, 1],
                [Rust, Rust, new(198, 108, 68), new(180, 84, 54), new(204, 120, 78), new(190, 108, 74)], new(x, 0, z));
        return (200, 620);
    }

    private (float Reach, float Beyond) BuildTorchTower()
    {
        AddRoundShape(new SKColor(88, 106, 132), 10, new(17, 0), new(13, 60), new(11, 110), new(13, 150), new(19, 176));
        // The radii follow the waist of the tower: 17.2 m at height 6, down to 11.2 m at height
        // 106, then 1.5 m more per ring up to 18.1 m at height 166. Changing the tower's profile
        // means changing these numbers too.
        for (var i = 0; i < 17; i++)
            AddRingOfLitWindows(i * 10 + 6, i < 11 ? 17.2f - i * 0.6f : 10.6f + (i - 11) * 1.5f,
                new SKColor(255, 196, 110));
        AddRingOfLitWindows(177, 19.6f, new SKColor(255, 150, 60));
        return (22, 0);
    }

    private (float Reach, float Beyond) BuildSugarLoafMountain()
    {
        foreach (var (x, z, r, h) in new[] { (0f, 0f, 170f, 300f), (-330, 60, 230, 170), (300, 120, 200, 130) })
            AddMountain(r * 1.5f, h, [1, .8f, .68f, .54f, .3f, 0], [0, .3f, .58f, .82f, .96f, 1],
                [LeafGreen, LeafGreen, new(126, 122, 104), new(134, 128, 114), new(104, 122, 78), LeafGreen],
                new(x, 0, z));
        return (260, 700);
    }

    private (float Reach, float Beyond) BuildDome()
    {
        AddRoundShape(new SKColor(236, 240, 244), 28, new(58, 0), new(62, 9), new(58, 17), new(44, 27), new(22, 33),
            new(0, 35));
        for (var i = 0; i < 14; i++)
        {
            // SinCos returns the sine first, so angle 0 points along +z. The struts lean inwards
            // from a radius of 70 m on the ground to 56 m at height 21, where the dome itself is
            // about 52 m in radius.
            var (x, z) = MathF.SinCos(i * MathF.Tau / 14);
            b.Color = new SKColor(60, 130, 200);
            AddBeam(new(x * 70, 0, z * 70), new(x * 56, 21, z * 56), 1.5f);
        }
        return (72, 0);
    }

    private (float Reach, float Beyond) BuildTowersWithRoofDeck()
    {
        foreach (var x in new[] { -42f, 0, 42 })
        {
            AddBox(new SKColor(128, 144, 168), x, 0, 0, 15, 118, 26);
            // Sixteen rows, from 5 to 110 m. The strips are centred 0.1 m outside the wall at z =
            // ±13 and 0.3 m deep, so their backs sink into the wall and their fronts stand clear
            // of it.
            for (var y = 5; y < 115; y += 7) AddLamp(x, y, 13.1f, 13, 2.2f, 0.3f);
            for (var y = 5; y < 115; y += 7) AddLamp(x, y, -13.1f, 13, 2.2f, 0.3f);
        }
        AddBox(new SKColor(226, 230, 236), 4, 118, 0, 132, 5, 30);
        AddLamp(4, 118.5f, 15.2f, 130, 1.2f, 0.3f);
        AddLamp(4, 118.5f, -15.2f, 130, 1.2f, 0.3f);
        return (64, 0);
    }

    private (float Reach, float Beyond) BuildRedRock()
    {
        AddMountain(400, 95, [1, .84f, .78f, .7f, .5f, 0], [0, .3f, .68f, .9f, .98f, 1],
            [Rust, new(190, 92, 56), new(200, 100, 62), new(188, 92, 58), new(196, 104, 68), new(196, 108, 72)]);
        return (240, 640);
    }

    /// <summary>
    /// The legs meet at height 47, which must equal the height of the hub that
    /// BuildFerrisWheelCabins returns. At the top they stand at z = ±4, which leaves room for the
    /// wheel between them, as its cabins reach only to ±2.2.
    /// </summary>
    private (float Reach, float Beyond) BuildFerrisWheelFrame()
    {
        foreach (var z in new[] { -4f, 4 })
        foreach (var x in new[] { -17f, 17 })
        {
            b.Color = new SKColor(232, 236, 242);
            AddBeam(new(x, 0, z * 2), new(0, 47, z), 1.3f);
        }
        AddBox(new SKColor(206, 60, 56), 0, 0, 0, 30, 5, 14);
        return (46, 0);
    }

    private (float Reach, float Beyond) BuildSpireTower()
    {
        for (var i = 0; i < 9; i++)
        {
            var r = 30 - i * 3.1f;
            b.Color = i % 2 == 0 ? new SKColor(176, 190, 208) : new SKColor(150, 168, 192);
            // Each tier ends in a ledge that slopes inwards and rises 1 m into the next tier. On
            // the first one it runs to 0.7 * 30 = 21 m, well inside the next wall at 26.9 m, so no
            // gap shows.
            b.AddRoundShape(new(0, i * 36, 0), [new(r, 0), new(r * 0.97f, 36), new(r * 0.7f, 37)], 6);
        }
        AddRoundShape(new SKColor(214, 222, 232), 6, new(3, 322), new(0.6f, 410));
        return (60, 460);
    }

    private (float Reach, float Beyond) BuildYachts()
    {
        // Rows of nine, 26 m apart, with 44 m between the rows; the third row has eight. The
        // remainders act as repeatable randomness: up to 6 m of sideways shift, and sizes from 0.7
        // to 1.51. The longest hull is therefore 39.3 m and still fits between the rows.
        for (var i = 0; i < 26; i++)
        {
            var x = i % 9 * 26f - 104 + i * 5 % 7;
            var z = i / 9 * 44f;
            var size = 0.7f + i * 7 % 10 * 0.09f;
            b.Color = i % 5 == 3 ? new SKColor(34, 52, 92) : SKColors.White;
            b.AddBox(new(x, 1.2f * size, z), new(6 * size, 2.8f * size, 26 * size));
            b.Color = SKColors.White;
            b.AddBox(new(x, 3.9f * size, z - 2), new(5 * size, 2.4f * size, 15 * size));
            b.AddBox(new(x, 6 * size, z - 3), new(4 * size, 1.8f * size, 8 * size));
            b.Color = new SKColor(40, 56, 84);
            b.AddBox(new(x, 4.1f * size, z - 2), new(5.1f * size, 0.8f * size, 13 * size));
            b.Color = new SKColor(210, 214, 220);
            b.AddBox(new(x, 10 * size, z), new(0.3f, 8 * size, 0.3f));
        }
        return (100, 0);
    }

    private (float Reach, float Beyond) BuildWindmillTower()
    {
        AddRoundShape(new SKColor(150, 96, 70), 10, new(6.4f, 0), new(5.2f, 9), new(4.2f, 18));
        AddRoundShape(new SKColor(62, 68, 62), 10, new(4.8f, 18), new(3.2f, 21), new(0, 22.4f));
        // The gallery around the tower. Its inner edge, with a radius of 5 m at height 8.6, lies
        // just inside the wall (about 5.25 m), so the two join without a gap.
        AddRoundShape(SKColors.White, 10, new(7.6f, 8), new(7.6f, 8.5f), new(5, 8.6f));
        return (15, 0);
    }

    private (float Reach, float Beyond) BuildSailShapedTowers()
    {
        foreach (var x in new[] { -26f, 26 })
            for (var i = 0; i < 12; i++)
            {
                // The depth shrinks along a square root, slowly at first and then faster, from 34
                // m to 11.8 m on the top floor. Moving the centre by (34 - depth) / 2 keeps one
                // face at z = 17 on each floor, so only the opposite side curves: it goes from -17
                // to 5.2.
                var depth = 34 * MathF.Sqrt(1 - i / 12.5f);
                AddBox(i % 2 == 0 ? GlassBlue : new(196, 206, 216), x, i * 13, (34 - depth) / 2, 9, 13, depth);
                AddLamp(x + (x < 0 ? 4.6f : -4.6f), i * 13 + 4, (34 - depth) / 2, 0.3f, 1.6f, depth * 0.9f);
            }
        // The walkways are 46 m long but the gap between the towers is 43 m, so each end is sunk
        // 1.5 m into a wall.
        foreach (var y in new[] { 40f, 74, 106 }) AddBox(new SKColor(206, 212, 220), 0, y, 6, 46, 2.4f, 3);
        return (42, 0);
    }

    private (float Reach, float Beyond) BuildPyramid()
    {
        for (var i = 0; i < 7; i++)
            AddBox(i % 2 == 0 ? Stone : new(190, 172, 140), 0, i * 5, 0, 78 - i * 10, 5, 78 - i * 10);
        AddBox(new SKColor(222, 208, 180), 0, 0, 33, 12, 2, 14);
        // The stairs climb 2.5 m for every 2.5 m inwards, the same slope as the terraces, which
        // step in by 5 m per 5 m of height. Fourteen steps end at 35 m, where the temple stands.
        for (var i = 0; i < 14; i++) AddBox(new SKColor(232, 220, 194), 0, i * 2.5f, 42 - i * 2.5f, 12, 2.5f, 2.6f);
        AddBox(new SKColor(176, 70, 52), 0, 35, 0, 12, 7, 12);
        return (50, 0);
    }

    private (float Reach, float Beyond) BuildVolcano()
    {
        // The last ring makes the crater: it is narrower than the rim but lower, 399 m against 420
        // m. Its radius is not 0, so the bottom stays open, hidden from the ground by the rim.
        AddMountain(900, 420, [1, .66f, .4f, .22f, .1f, .06f], [0, .18f, .45f, .78f, 1, .95f],
            [LeafGreen, LeafGreen, new(96, 104, 84), new(150, 154, 160), new(238, 242, 248), new(90, 76, 70)]);
        return (300, 1250);
    }

    private (float Reach, float Beyond) Arena()
    {
        for (var i = 0; i < 30; i++)
        {
            var angle = i * MathF.Tau / 30;
            var (x, z) = MathF.SinCos(angle);
            // Bays 5 to 11 have only two storeys, which gives the arena its broken side.
            var storeyCount = i is > 4 and < 12 ? 2 : 4;
            for (var level = 0; level < storeyCount; level++)
            {
                // Rotation comes before translation, so each arch turns on its own spot to face
                // outwards. The ring is an ellipse of 44 by 36 m. Arches are 9.7 m wide and at
                // most about 9.2 m apart, so neighbours overlap and close the ring.
                var archTransform = Matrix4x4.CreateRotationY(angle)
                    * Matrix4x4.CreateTranslation(x * 44, level * 9, z * 36);
                var archBuilder = new MeshBuilder { Color = Stone };
                archBuilder.AddBox(new(-3.6f, 4, 0), new(2.4f, 8, 5));
                archBuilder.AddBox(new(3.6f, 4, 0), new(2.4f, 8, 5));
                archBuilder.AddBox(new(0, 8.2f, 0), new(9.7f, 1.9f, 5.6f));
                archBuilder.SmoothShading(30);
                b.Add(archBuilder, archTransform);
            }
        }
        // Darkens only the bowl inside the walls; the value goes back to 1 right after it.
        b.AmbientLightFraction = 0.6f;
        AddRoundShape(new SKColor(176, 156, 124), 24, new(40, 0), new(40, 16), new(20, 2), new(0, 1));
        b.AmbientLightFraction = 1;
        return (50, 0);
    }

    private (float Reach, float Beyond) BuildIronTower()
    {
        foreach (var x in new[] { -1f, 1 })
        foreach (var z in new[] { -1f, 1 })
            for (var i = 0; i < 12; i++)
            {
                var from = GetTowerLegOffset(i * 12);
                var to = GetTowerLegOffset(i * 12 + 12);
                b.Color = Iron;
                AddBeam(new(x * from, i * 12, z * from), new(x * to, i * 12 + 12, z * to), 3.6f - i * 0.22f);
                // This brace crosses to the leg with the opposite z, and the next one to the leg
                // with the opposite x. Since all four legs do the same, the braces form an X on
                // each face of the tower.
                AddBeam(new(x * from, i * 12, z * from), new(x * to, i * 12 + 12, -z * to), 0.9f);
                AddBeam(new(x * from, i * 12, z * from), new(-x * to, i * 12 + 12, z * to), 0.9f);
            }
        // The platforms use the same curve as the legs, so they follow its shape: at height 30 the
        // legs are 16.2 m from the axis and the platform is 39.3 m wide, which covers them.
        foreach (var y in new[] { 30f, 64 })
            AddBox(new SKColor(132, 110, 92), 0, y, 0, GetTowerLegOffset(y) * 2 + 7, 3, GetTowerLegOffset(y) * 2 + 7);
        AddRoundShape(Iron, 6, new(3.4f, 142), new(2.6f, 150), new(0.4f, 176));
        return (36, 0);
    }

    private (float Reach, float Beyond) BuildAirliner()
    {
        b.Color = SKColors.White;
        var body = new MeshBuilder { Color = SKColors.White };
        body.AddRoundShape(default, [new(0, 0), new(1.6f, 2), new(2.3f, 7), new(2.3f, 32), new(1.2f, 40), new(0, 43)],
            14);
        // Round shapes are built upright, so the body is made separately and laid down. The
        // rotation turns +y into +z, which puts the nose at z = -20 and the tail at z = 23, with
        // the axis 4.6 m above the ground.
        b.Add(body, Matrix4x4.CreateRotationX(MathF.PI / 2) * Matrix4x4.CreateTranslation(0, 4.6f, -20));
        AddBox(new SKColor(206, 212, 220), 0, 3.6f, 1, 42, 0.6f, 6);
        AddBox(new SKColor(206, 212, 220), 0, 5, 19, 15, 0.5f, 3.4f);
        AddBox(new SKColor(200, 40, 52), 0, 6.4f, 19, 0.6f, 8.4f, 5);
        foreach (var x in new[] { -13f, -7, 7, 13 }) AddBox(new SKColor(150, 158, 170), x, 1.7f, -2.4f, 1.8f, 1.8f, 5);
        foreach (var (x, z) in new[] { (0f, -14f), (-3, 4), (3, 4) })
            AddBox(new SKColor(44, 48, 58), x, 0, z, 0.7f, 3, 1);
        // Add a long, curved terminal behind the aircraft.
        for (var i = -7; i <= 7; i++)
            AddBox(i % 2 == 0 ? new(212, 202, 178) : new(196, 186, 164), i * 14, 0, i * i * 0.8f - 56, 14.4f, 16, 14);
        AddBox(new SKColor(120, 128, 140), 0, 11, -44, 120, 0.8f, 14);
        return (108, 0);
    }

    private (Vector3 Hub, float Pace) BuildFerrisWheelCabins()
    {
        const int cabinCount = 24;
        for (var i = 0; i < cabinCount; i++)
        {
            // The sine is y and the cosine x, so the wheel stands upright in the xy-plane with its
            // hub at the origin. Each pass draws the rim from this cabin to the next, 15 degrees
            // on, and the last pass closes the circle.
            var ((y, x), (y2, x2)) = (MathF.SinCos(i * MathF.Tau / cabinCount),
                MathF.SinCos((i + 1) * MathF.Tau / cabinCount));
            b.Color = new SKColor(238, 240, 246);
            foreach (var z in new[] { -2f, 2 }) AddBeam(new(x * 40, y * 40, z), new(x2 * 40, y2 * 40, z), 0.9f);
            AddBeam(default, new(x * 40, y * 40, 0), 0.4f);
            b.Surface = SurfaceKind.Lamp;
            b.Color = (i % 3) switch
            {
                0 => new(255, 90, 120),
                1 => new(90, 200, 255),
                _ => new(255, 220, 110),
            };
            b.AddBox(new(x * 43, y * 43, 0), new(3.4f, 3.4f, 4.4f));
            b.Surface = SurfaceKind.Plain;
        }
        // 47 is where the legs of BuildFerrisWheelFrame meet. At 2.4 degrees per second a full
        // turn takes 150 seconds.
        return (new(0, 47, 0), 2.4f);
    }

    private (Vector3 Hub, float Pace) BuildWindmillSails()
    {
        for (var i = 0; i < 4; i++)
        {
            var (y, x) = MathF.SinCos(i * MathF.PI / 2);
            b.Color = new SKColor(110, 78, 54);
            AddBeam(default, new(x * 13, y * 13, 0), 0.4f);
            b.Color = new SKColor(240, 234, 220);
            // Boxes cannot be tilted here, so the width and height swap between horizontal and
            // vertical arms; this works only for multiples of 90 degrees. The shift of 1.1 m is at
            // right angles to the arm and turns with it, so each sail hangs on the same side of
            // its arm. For the first arm the cloth covers x from 2.4 to 12.8 and y from 0.1 to
            // 2.1.
            b.AddBox(new(x * 7.6f - y * 1.1f, y * 7.6f + x * 1.1f, 0.1f),
                new(MathF.Abs(x) * 10.4f + MathF.Abs(y) * 2, MathF.Abs(y) * 10.4f + MathF.Abs(x) * 2, 0.15f));
        }
        // The hub must stay on the cap of BuildWindmillTower, which spans heights 18 to 22.4. At
        // 18.5 the cap has a radius of about 4.5 m, so z = 5 is just in front of it.
        return (new(0, 18.5f, 5), 26);
    }

    /// <summary>
    /// An arc of a sine over the 18 m of the envelope: 2.4 m at the open bottom, 8.6 m at about
    /// height 8, and almost 0 at the top. The limit of pi stops the radius from becoming negative.
    /// </summary>
    private static float GetBalloonRadius(float height) =>
        8.6f * MathF.Sin(MathF.Min(MathF.PI, 0.28f + height / 18 * 2.86f));

    /// <summary>
    /// The distance of a leg from the axis along x and along z: 32 m on the ground, about 16 m at
    /// height 30 and 3.7 m at height 144. The exponential gives the curved outline.
    /// </summary>
    private static float GetTowerLegOffset(float height) => 3 + 29 * MathF.Exp(-height / 38);

    private static float GetBridgeCableHeight(float x)
    {
        // Squaring this below gives a parabola between the towers, from 25 m in the middle to 83 m
        // at x = ±190. Outside them the square cancels the root, leaving a straight line down to
        // 25 m at ±440; x = 315 gives 54 m. Max avoids the root of a negative number beyond the
        // ends.
        var on = MathF.Abs(x) < 190 ? x / 190 : MathF.Sqrt(Math.Max(0, (440 - MathF.Abs(x)) / 250));
        return 25 + 58 * on * on;
    }

    /// <summary>
    /// Adds a shape around the vertical axis through the origin. Each profile point holds a radius
    /// and a height, listed from one end of the outline to the other.
    /// </summary>
    private void AddRoundShape(SKColor colour, int sideCount, params ReadOnlySpan<Vector2> profile)
    {
        b.Color = colour;
        b.AddRoundShape(default, profile, sideCount);
    }

    /// <summary>
    /// Here y is the underside of the box, while x and z are its middle, so things can be stood on
    /// a given height.
    /// </summary>
    private void AddBox(SKColor colour, float x, float y, float z, float width, float height, float depth)
    {
        b.Color = colour;
        b.AddBox(new(x, y + height / 2, z), new(width, height, depth));
    }

    private void AddLamp(float x, float y, float z, float width, float height, float depth)
    {
        b.Surface = SurfaceKind.Lamp;
        AddBox(new SKColor(255, 236, 190), x, y, z, width, height, depth);
        b.Surface = SurfaceKind.Plain;
    }

    /// <summary>Adds a ring of lit windows.</summary>
    private void AddRingOfLitWindows(float height, float radius, SKColor colour)
    {
        b.Color = colour;
        b.Surface = SurfaceKind.Lamp;
        // Ten sides, like the torch tower, so that the flat sides of the ring run parallel to its
        // walls.
        b.AddRoundShape(new(0, height, 0), [new(radius, 0), new(radius, 1.6f)], 10);
        b.Surface = SurfaceKind.Plain;
    }

    /// <summary>
    /// Builds a box along +z from the origin, turns it towards the target and then moves it to the
    /// start; the other order would swing it around the origin. The colour is whatever b has at the
    /// time of the call. The two ends must differ, because a zero offset has no direction.
    /// </summary>
    private void AddBeam(Vector3 from, Vector3 to, float thickness)
    {
        var part = new MeshBuilder { Color = b.Color };
        var offset = to - from;
        part.AddBox(new(0, 0, offset.Length() / 2), new(thickness, thickness, offset.Length()));
        part.SmoothShading(30);
        b.Add(part, Matrix4x4.CreateFromQuaternion(Angles.GetLookRotation(offset)) * Matrix4x4.CreateTranslation(from));
    }

    /// <summary>
    /// Adds a mountain, built from rings of points, with gullies in its sides. Its
    /// lowest ring lies deep in the ground, because the land around it may slope down.
    /// </summary>
    private void AddMountain(float radius, float height, float[] ringRadiusShares, float[] ringHeightShares,
        SKColor[] colours, Vector3 position = default)
    {
        const int sideCount = 34;
        // The builder may already hold points, so the quads below must count from here.
        var first = b.Count;
        for (var ring = 0; ring < ringRadiusShares.Length; ring++)
        for (var side = 0; side < sideCount; side++)
        {
            var (x, z) = MathF.SinCos(side * MathF.Tau / sideCount);
            // Three waves move the points in and out by at most 24%. The seed and the position
            // shift only the strongest one, and the ring number shifts the second, so the gullies
            // wander as they go up.
            var roughness = 1 + 0.11f * MathF.Sin(side * 1.9f + seed + position.X)
                + 0.08f * MathF.Sin(side * 4.3f + ring) + 0.05f * MathF.Sin(side * 7.7f);
            b.Color = colours[ring];
            // The same wave as the second one above, so points that are pulled inwards also get
            // darker, down to 0.64, which makes the gullies look deep.
            b.AmbientLightFraction = 0.82f + 0.18f * MathF.Sin(side * 4.3f + ring);
            b.Point(position + new Vector3(x * radius * ringRadiusShares[ring] * roughness,
                height * ringHeightShares[ring] * (1 + 0.03f * MathF.Sin(side * 2.7f)) - (ring == 0 ? 240 : 0),
                z * radius * ringRadiusShares[ring] * roughness));
        }
        b.AmbientLightFraction = 1;
        for (var ring = 0; ring + 1 < ringRadiusShares.Length; ring++)
        for (var side = 0; side < sideCount; side++)
        {
            // Points are stored ring by ring, 34 to a ring, so adding sideCount gives the point
            // above. The remainder joins the last side to the first: for side 33 of ring 0, a is
            // first + 33 and c is first.
            var a = first + ring * sideCount + side;
            var c = first + ring * sideCount + (side + 1) % sideCount;
            b.AddQuad(a, c, c + sideCount, a + sideCount);
        }
    }
}
