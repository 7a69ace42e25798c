/*
 * Builds the outer shapes of four closed cars, and a cabin that two of them share, by sending
 * shapes to a CarMeshBuilder, with the nose at -z. The builder keeps a current material, so a Use
 * or Colour call must come before the shapes it paints and holds until another call changes it.
 * Each car's main surface is left open at the back, and AddTail then closes it, so both calls must
 * name the same cross-sections. Wings, lamps, mirrors and lettering follow as separate shapes, and
 * some small ones are left out at level of detail 2.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>The bodies of cars with a closed cabin: prototypes, GT cars and stock cars.</summary>
public static partial class CarMeshes
{
    private static void BuildEnduranceBody(CarMeshBuilder car)
    {
        (float, float)[] wheelArches = [(-1.5f, 0.395f), (1.6f, 0.395f)];
        car.AddBodySurface(new(CarBodyCrossSections.EnduranceCar[0]), wheelArches, (z, column) =>
        {
            // The z is the middle of a cell, and column counts segments of the cross-section up
            // from the lower edge, whatever the level of detail. With 3 cells per segment, cell 5
            // is asked as 5.5 / 3 = 1.83 and becomes carbon, while cell 6 is asked as 2.17 and is
            // painted.
            if (z < -2.5f && column < 2)
                car.UseCarbon();
            else
                car.UseLiveryPaint();
        }, isBackOpen: true);
        car.AddBodySurface(new(CarBodyCrossSections.EnduranceCar[1]), [], (z, column) =>
        {
            // The first half is the windscreen, the second the side windows in the lowest segment.
            // The limit of 0.3 leaves a painted strip below the windscreen at levels 0 and 1,
            // where the lowest cell is asked as 0.17 or 0.25. At level 2 it is asked as 0.5, so
            // the glass reaches the edge.
            var screen = (z < 0.08f && column > 0.3f) || (column < 1 && z is > -0.3f and < 0.95f);
            if (screen)
                car.UseGlass();
            else
                car.UseLiveryPaint();
        });
        car.UseCarbon().AddBox(0, 0.07f, -2.42f, 1.72f, 0.03f, 0.42f).AddBox(0, 0.07f, 0, 1.72f, 0.05f, 2.3f);
        // Add the tail. Its lamps run up the fenders, and between them the body is open above the diffuser.
        car.AddTail(new(CarBodyCrossSections.EnduranceCar[0]),
            [
                (-0.1f, -0.3f), (0, 0.02f), (0.1f, 0.06f), (0.34f, 0.07f), (0.44f, 0.02f), (0.72f, 0.02f),
                (0.8f, 0.06f), (1, 0.05f), (1, 0)
            ],
            [0, 0.56f, 0.68f, 0.76f, 0.94f, 1], (row, column) =>
            {
                // A cell is named after its lower row, so row 4 starts at share 0.44. Far models
                // visit only rows 0, 2, 4 and 6, and there row 4 stretches up to 0.8. The lamps
                // therefore survive at a distance only because row 4 is among their rows.
                if (row == 0 || (row is 3 or 4 && column < 2))
                    car.UseCarbon();
                else if ((row == 4 && column == 3) || (row is 3 or 4 or 5 && column == 2))
                    car.UseLampLight(RearLampColour);
                else
                    car.UseLiveryPaint();
            });
        AddFins(car, 0.15f, 2.34f, 0.62f, 5);
        if (car.LevelOfDetail < 2)
        {
            car.AddLettering(LiveryTexturePainter.BackSponsorArea, 0.415f, 2.452f, 0.78f, 0.1f);
            car.AddLettering(LiveryTexturePainter.BackNumberArea, 0.29f, 2.497f, 0.3f, 0.1f);
        }
        // Only the centre changes sign between the sides, because each box is symmetrical in x.
        // The lamps are 3.2 cm wide and 5.5 cm apart, which leaves gaps of 2.3 cm.
        for (var i = 0; i < 3; i++)
            foreach (var side in new[] { -1f, 1 })
                car.UseLampLight(HeadlampColour).AddRotatedBox(
                    new((0.67f + i * 0.055f) * side, 0.475f + i * 0.03f, -2.27f),
                    new(0.016f, 0, 0), new(0, 0.03f, -0.014f), new(0, 0.05f, 0.09f));
        if (car.LevelOfDetail < 2)
        {
            car.Colour(2).AddBall(new(0.72f, 0.84f, -0.62f), new(0.1f, 0.06f, 0.05f), isOnBothCarSides: true);
            // The upper end of the bar lies inside the mirror's ball, so no gap shows between
            // them.
            car.UseCarbon().AddBar(new(0.7f, 0.8f, -0.62f), new(0.62f, 0.52f, -0.6f), 0.014f, isOnBothCarSides: true);
        }
        // The back edge lies at about z = 2.14 + 0.32 * cos 8° = 2.46, so the flap that starts at
        // 2.4 overlaps it.
        car.Colour(1).AddWing(0.9f, 0.945f, 2.14f, 0.32f, 8, 0.03f);
        car.Colour(2).AddWing(0.89f, 1.0f, 2.4f, 0.12f, 38, 0.016f);
        car.Colour(5).AddBox(0.9f, 0.9f, 2.3f, 0.02f, 0.26f, 0.42f, isOnBothCarSides: true);
        // The tops of the supports, at 0.78 + 0.36 / 2 = 0.96, end inside the main wing.
        car.UseCarbon().AddBox(0.32f, 0.78f, 2.25f, 0.03f, 0.36f, 0.2f, isOnBothCarSides: true);
        car.UseLiveryPaint()
            .AddRotatedBox(new(0, 0.86f, 1.55f), new(0.012f, 0, 0), new(0, 0.13f, 0), new(0, -0.04f, 0.62f));
    }

    /// <summary>
    /// A smooth wedge below a bubble of glass, with lamps from side to side and a fin on each corner.
    /// </summary>
    private static void BuildConceptBody(CarMeshBuilder car)
    {
        (float, float)[] wheelArches = [(-1.5f, 0.395f), (1.6f, 0.395f)];
        // Without a callback, the surface takes whatever material is current when this method is
        // called.
        car.AddBodySurface(new(CarBodyCrossSections.ConceptCar[0]), wheelArches, isBackOpen: true);
        car.AddBodySurface(new(CarBodyCrossSections.ConceptCar[1]), [], (z, column) =>
        {
            // A painted spine runs from the roof to the tail.
            if (z > 1.5f || (z > 0.1f && column > 2))
                car.UseLiveryPaint();
            else
                car.UseGlass();
        });
        car.UseCarbon().AddBox(0, 0.09f, -2.42f, 1.6f, 0.03f, 0.36f).AddBox(0, 0.07f, 0, 1.72f, 0.05f, 2.3f);
        // The last row repeats share 1 with no depth, which leads the tail forward to the end of
        // the body. Depth also fades towards the corners: at column position 0.8, a row 0.08 m
        // deep keeps 1 - 0.5² = 75% of it, or 0.06 m, and at 1 nothing.
        car.AddTail(new(CarBodyCrossSections.ConceptCar[0]),
            [(-0.1f, -0.3f), (0, 0.02f), (0.4f, 0.08f), (0.62f, 0.05f), (0.74f, 0.05f), (1, 0.06f), (1, 0)],
            [0, 0.5f, 0.8f, 1], (row, _) =>
            {
                if (row is 0 or 2)
                    car.UseCarbon();
                else if (row == 3)
                    car.UseLampLight(RearLampColour);
                else
                    car.UseLiveryPaint();
            });
        AddFins(car, 0.15f, 2.34f, 0.62f, 7);
        // Panel draws a fan of triangles from one corner, so keep this outline convex. The order
        // of its points is free.
        car.Colour(1).Panel(0.84f, 0.02f, (1.75f, 0.78f), (2.3f, 1), (2.56f, 1.02f), (2.4f, 0.72f));
        car.UseLampLight(HeadlampColour).AddBox(0, 0.35f, -2.505f, 1.2f, 0.025f, 0.04f)
            .AddRotatedBox(new(0.7f, 0.35f, -2.464f), new(0.105f, 0, 0.042f), new(0, 0.0125f, 0), new(0, 0, 0.02f));
        // To mirror the bent end of the lamp strip, the x of its first vector must change sign
        // along with the centre, or the strip would bend forward. AddRotatedBox corrects the
        // handedness that this reverses.
        car.AddRotatedBox(new(-0.7f, 0.35f, -2.464f), new(-0.105f, 0, 0.042f), new(0, 0.0125f, 0), new(0, 0, 0.02f));
        // Shapes that far models need must be added above this line.
        if (car.LevelOfDetail > 1) return;
        car.AddLettering(LiveryTexturePainter.BackNumberArea, 0.37f, 2.51f, 0.3f, 0.1f);
        car.Colour(2).AddBox(0.92f, 0.78f, -0.62f, 0.16f, 0.05f, 0.07f, isOnBothCarSides: true);
        car.UseCarbon().AddBar(new(0.88f, 0.77f, -0.62f), new(0.68f, 0.66f, -0.6f), 0.012f, isOnBothCarSides: true);
    }

    private static void BuildGtBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.GTCar[0]), [(-1.36f, 0.385f), (1.32f, 0.385f)],
            (z, _) =>
            {
                if (z < -2.37f)
                    car.UseCarbon();
                else
                    car.UseLiveryPaint();
            }, isBackOpen: true);
        AddCabin(car, new(CarBodyCrossSections.GTCar[1]), -0.02f, 1.2f, 0.46f, 1.12f);
        car.UseCarbon().AddBox(0, 0.1f, -2.36f, 1.76f, 0.035f, 0.34f)
            .AddBox(0.93f, 0.12f, 0, 0.08f, 0.08f, 1.9f, isOnBothCarSides: true);
        car.UseFixedColour(new(12, 12, 15), gloss: 0.3f).AddBox(0, 0.36f, -2.36f, 1.02f, 0.2f, 0.1f);
        if (car.LevelOfDetail < 2)
        {
            car.UseFixedColour(new(14, 14, 18), gloss: 0.1f).AddRotatedBox(new(0.15f, 0.772f, -1.42f), new(0.1f, 0, 0),
                new(0, 0.008f, 0), new(0, 0.012f, 0.14f));
            car.AddRotatedBox(new(-0.15f, 0.772f, -1.42f), new(0.1f, 0, 0), new(0, 0.008f, 0), new(0, 0.012f, 0.14f));
            car.Colour(0).AddBall(new(0.98f, 0.94f, -0.38f), new(0.1f, 0.065f, 0.06f), isOnBothCarSides: true);
        }
        car.UseLampLight(HeadlampColour).AddRotatedBox(new(0.74f, 0.56f, -2.13f), new(0.085f, -0.02f, 0.05f),
            new(0, 0.05f, 0.04f), new(0.02f, 0.01f, -0.02f));
        // All three vectors are mirrored as well as the centre, because this lamp is slanted in
        // every direction. The lamp material is still current.
        car.AddRotatedBox(new(-0.74f, 0.56f, -2.13f), new(-0.085f, -0.02f, 0.05f), new(0, 0.05f, 0.04f),
            new(-0.02f, 0.01f, -0.02f));
        // Add the tail, with one band of light from corner to corner.
        car.AddTail(new(CarBodyCrossSections.GTCar[0]),
            [
                (-0.13f, -0.24f), (0, 0.03f), (0.1f, 0.09f), (0.36f, 0.1f), (0.42f, 0.04f),
                (0.7f, 0.03f), (0.76f, 0.03f), (0.82f, 0.07f), (1, 0.09f), (1.03f, 0.08f), (1, 0)
            ],
            [0, 0.6f, 0.9f, 1], (row, column) =>
            {
                // The carbon test comes first and stops at column 2, which leaves the corner cell
                // of row 4 for the lamp. The band is row 5, from share 0.7 to 0.76, and its ends
                // reach down the corners to 0.42.
                if (row == 0 || (row is 3 or 4 && column < 2))
                    car.UseCarbon();
                else if ((row == 5 && column < 2) || (row == 4 && column == 2))
                    car.UseLampLight(RearLampColour);
                else
                    car.UseLiveryPaint();
            });
        AddFins(car, 0.19f, 2.26f, 0.6f, 5);
        // AddExhaust leaves itself out at level 2, so it needs no check here.
        car.AddExhaust(0.2f, 0.33f, 2.43f, 0.05f, isOnBothCarSides: true);
        if (car.LevelOfDetail < 2)
        {
            car.AddLettering(LiveryTexturePainter.BackSponsorArea, 0.575f, 2.342f, 0.86f, 0.12f);
            car.AddLettering(LiveryTexturePainter.BackNumberArea, 0.39f, 2.405f, 0.26f, 0.1f);
        }
        car.Colour(1).AddWing(0.9f, 1.235f, 2.1f, 0.3f, 8, 0.028f);
        car.Colour(2).AddWing(0.89f, 1.285f, 2.36f, 0.1f, 38, 0.016f);
        car.Colour(5).AddBox(0.9f, 1.2f, 2.25f, 0.02f, 0.2f, 0.36f, isOnBothCarSides: true);
        car.UseCarbon().AddBox(0.34f, 1.06f, 2.2f, 0.03f, 0.34f, 0.16f, isOnBothCarSides: true);
    }

    private static void BuildStockCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.StockCar[0]), [(-1.42f, 0.4f), (1.4f, 0.4f)], isBackOpen: true);
        AddCabin(car, new(CarBodyCrossSections.StockCar[1]), -0.05f, 1.1f, 0.5f, 1.1f);
        car.UseCarbon().AddBox(0, 0.12f, -2.42f, 1.8f, 0.05f, 0.2f);
        // Add the tail: a heavy bumper, a dark panel with three
        // lamps on each side, and a spoiler on the edge of the boot.
        car.AddTail(new(CarBodyCrossSections.StockCar[0]),
            [
                (-0.1f, -0.2f), (0, 0.01f), (0.06f, 0.08f), (0.22f, 0.11f), (0.4f, 0.09f), (0.44f, 0.03f),
                (0.87f, 0.01f), (0.9f, 0.06f), (1.01f, 0.07f), (1, 0)
            ],
            [0, 0.6f, 0.92f, 1], (row, column) =>
            {
                // Rows 4 and 5 reach from share 0.4 to 0.87. Far models skip row 5 but stretch row
                // 4 to the same height, so the dark panel keeps its size.
                if (row == 0 || (row is 4 or 5 && column < 2))
                    car.UseFixedColour(new(20, 21, 26), gloss: 0.6f);
                else
                    car.UseLiveryPaint();
            });
        // Each lamp is a single flat quad and must stay behind the tail's surface to be seen. Each
        // one further out moves 4 mm forward, as the tail bends forward there too.
        for (var i = 0; i < 3; i++)
            car.UseLampLight(RearLampColour).AddRearFacingPanel(0.6f + i * 0.115f, 0.72f, 2.46f - i * 0.004f, 0.095f,
                0.2f, isOnBothCarSides: true);
        AddFins(car, 0.18f, 2.3f, 0.5f, 4);
        car.AddExhaust(0.66f, 0.2f, 2.47f, 0.05f, isOnBothCarSides: true);
        if (car.LevelOfDetail < 2)
        {
            car.AddLettering(LiveryTexturePainter.BackSponsorArea, 0.72f, 2.456f, 1.0f, 0.19f);
            car.AddLettering(LiveryTexturePainter.BackNumberArea, 0.43f, 2.534f, 0.46f, 0.19f);
        }
        car.Colour(1).AddRotatedBox(new(0, 1.045f, 2.4f), new(0.81f, 0, 0), new(0, 0.075f, 0.03f),
            new(0, -0.004f, 0.01f));
        car.Colour(2).AddBox(0.8f, 1.02f, 2.34f, 0.02f, 0.14f, 0.16f, isOnBothCarSides: true);
        car.UseFixedColour(new(12, 12, 15), gloss: 0.3f).AddBox(0, 0.4f, -2.47f, 0.96f, 0.16f, 0.05f);
        // These front lamps use a plain fixed colour, so their surface kind is not Lamp.
        car.UseFixedColour(new(244, 246, 250)).AddBox(0.62f, 0.52f, -2.46f, 0.3f, 0.11f, 0.05f, isOnBothCarSides: true);
        if (car.LevelOfDetail < 2)
            car.Colour(0).AddBall(new(1.02f, 0.98f, -0.45f), new(0.09f, 0.07f, 0.06f), isOnBothCarSides: true);
    }

    /// <summary>Adds a closed cabin, with glass all round except for pillars and roof.</summary>
    private static void AddCabin(CarMeshBuilder car, BodySurface surface, float screen, float roofEndZ,
        float middlePillarZ, float sideWindowsEndZ)
    {
        car.AddBodySurface(surface, [], (z, column) =>
        {
            var side = column < 1;
            // The middle of a cell decides, so edges of the glass snap to the mesh. With a middle
            // pillar at 0.46, cells centred from 0.41 to 0.51 stay painted. The limit of 1.2 keeps
            // paint beside the rear window only at level 0, where a cell is asked as 3.5 / 3 =
            // 1.17; at level 1 the same place is asked as 1.25 and becomes glass.
            var isGlass = side
                ? z > surface.Front + 0.32f && z < sideWindowsEndZ && MathF.Abs(z - middlePillarZ) > 0.05f
                : (z > surface.Front + 0.06f && z < screen)
                || (z > roofEndZ && z < surface.Back - 0.14f && column > 1.2f);
            if (isGlass)
                car.UseGlass();
            else
                car.UseLiveryPaint();
        }, isBackOpen: true);
    }
}
