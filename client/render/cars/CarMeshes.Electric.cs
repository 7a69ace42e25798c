using System.Numerics;
using SkiaSharp;

/// <summary>
/// The bodies of four generations of electric single-seaters. All have parts that glow in the same blue.
/// </summary>
public static partial class CarMeshes
{
    private static readonly SKColor ElectricGlowColour = new(60, 220, 240);

    /// <summary>A slim car with open wheels, an open cockpit and its battery in a box behind the driver.</summary>
    private static void BuildFirstElectricCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar1[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.64f, 0.4f));
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar1[1]), [], (_, _) => car.Colour(1));
        AddWithDarkFront(car, CarBodyCrossSections.ElectricCar1[2]);
        AddWindscreen(car, 0.66f, -0.62f);

        // Add the lights and cooling fins of the battery, and the roll hoop.
        car.UseLampLight(ElectricGlowColour)
            .AddBar(new(0.33f, 0.67f, 0.58f), new(0.3f, 0.6f, 1.2f), 0.018f, isOnBothCarSides: true)
            .AddBar(new(0.17f, 0.6f, 0.46f), new(0.12f, 0.98f, 0.5f), 0.022f, isOnBothCarSides: true)
            .AddBar(new(-0.12f, 0.98f, 0.5f), new(0.12f, 0.98f, 0.5f), 0.022f);
        if (car.LevelOfDetail < 2)
            for (var i = 0; i < 5; i++)
                car.UseCarbon().AddBox(0, 0.68f - i * 0.014f, 0.78f + i * 0.11f, 0.5f, 0.05f, 0.03f);

        // Add the wings and the floor.
        car.Colour(0).AddWing(0.84f, 0.1f, -2.66f, 0.3f, 5, 0.022f, 0.16f);
        car.Colour(2).AddWing(0.83f, 0.15f, -2.42f, 0.15f, 22, 0.014f, 0.16f, 0.2f);
        car.Colour(1).Panel(0.85f, 0.018f, (-2.56f, 0.06f), (-2.5f, 0.2f), (-2.28f, 0.3f), (-2.02f, 0.3f),
            (-2.06f, 0.06f));
        car.Colour(0).AddWing(0.62f, 0.8f, 1.98f, 0.34f, 10, 0.026f);
        car.Colour(2).AddWing(0.62f, 0.9f, 2.24f, 0.17f, 32, 0.018f);
        car.UseLiveryPaint().Panel(0.625f, 0.018f, (1.9f, 0.66f), (1.94f, 0.88f), (2.1f, 1f), (2.46f, 1.02f),
            (2.44f, 0.74f),
            (2.2f, 0.6f));
        car.UseCarbon().AddRotatedBox(new(0.13f, 0.57f, 1.98f), new(0.012f, 0, 0), new(0, 0.24f, 0.08f),
            new(0, 0, 0.09f));
        car.AddRotatedBox(new(-0.13f, 0.57f, 1.98f), new(0.012f, 0, 0), new(0, 0.24f, 0.08f), new(0, 0, 0.09f));
        car.AddBox(0, 0.065f, 0.3f, 1.3f, 0.03f, 1.9f);
        AddElectricCarDetails(car, "Electric1", 0.55f, 2.11f);
    }

    /// <summary>A car with a halo, a fin on its back, plates at the wheels and two tail planes in a V.</summary>
    private static void BuildSecondElectricCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar2[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.64f, 0.44f));
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar2[1]), []);
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar2[2]), []);
        car.Colour(0).AddWing(0.84f, 0.11f, -2.76f, 0.34f, 6, 0.03f, 0.34f);
        // Add arched plates outside the front wheels, and fins that carry the rear wing.
        car.Colour(1).Panel(0.86f, 0.02f, (-2.56f, 0.07f), (-2.46f, 0.36f), (-2.2f, 0.58f), (-1.84f, 0.64f),
            (-1.9f, 0.52f), (-2.1f, 0.34f), (-2.12f, 0.07f));
        foreach (var side in new[] { -1f, 1 })
            car.Colour(1).AddRotatedBox(new(0.425f * side, 0.69f, 2.1f), new(0.375f * side, 0.25f, 0.08f),
                new(-0.01f * side, 0.014f, 0), new(0, 0.02f, 0.17f));
        car.Colour(0).Panel(0.87f, 0.02f, (0.98f, 0.16f), (1.0f, 0.46f), (1.2f, 0.62f), (1.7f, 0.74f), (2.16f, 0.72f),
            (2.0f, 0.62f), (1.6f, 0.56f), (1.22f, 0.3f), (1.12f, 0.16f));
        car.UseCarbon().AddBox(0, 0.06f, 0.12f, 1.6f, 0.04f, 2.24f).AddBox(0, 0.06f, 1.32f, 1f, 0.04f, 0.16f);
        AddHaloAndDiffuser(car);
        AddElectricCarDetails(car, "Electric2", 0.52f, 2.37f);
    }

    /// <summary>
    /// An arrowhead: the body widens to a deck above the rear wheels, with an upright fin on each side.
    /// </summary>
    private static void BuildThirdElectricCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar3[0]), [],
            (z, column) =>
            {
                // The hull is dark below the deck.
                if (z > 1.1f && column < 2)
                    car.UseCarbon();
                else
                    ChooseCockpitOrBodyMaterial(car, z, column, -0.64f, 0.44f);
            });
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar3[1]), []);
        car.Colour(1).AddWing(0.84f, 0.1f, -2.86f, 0.3f, 5, 0.024f, 0.72f);
        car.Colour(2).Panel(0.85f, 0.018f, (-2.26f, 0.06f), (-2.1f, 0.2f), (-1.9f, 0.22f), (-1.9f, 0.06f));
        car.Colour(1).Panel(0.88f, 0.02f, (1.5f, 0.72f), (2.05f, 1.02f), (2.5f, 1.02f), (2.36f, 0.74f));
        car.UseCarbon().AddBox(0, 0.06f, 0.3f, 1.2f, 0.04f, 2.2f);
        car.UseLampLight(ElectricGlowColour)
            .AddBar(new(0.89f, 0.64f, 1.02f), new(0.89f, 0.745f, 2.32f), 0.014f, isOnBothCarSides: true);
        AddHaloAndDiffuser(car);
        AddElectricCarDetails(car, "Electric3", 0.52f, 2.22f);
    }

    /// <summary>
    /// A slim hull between four fenders in the shape of drops, the rear ones joined by a glowing tail.
    /// </summary>
    private static void BuildFourthElectricCarBody(CarMeshBuilder car)
    {
        var wheels = GetWheelLayout("Electric4");
        var archRadius = wheels.Radius + 0.04f;
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar4[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.64f, 0.44f));
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar4[1]), [(wheels.FrontZ, archRadius)]);
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar4[2]), [(wheels.RearZ, archRadius)]);
        car.Colour(1).AddWing(0.74f, 0.2f, -2.6f, 0.34f, 4, 0.024f, 0.4f);
        car.Colour(1).AddWing(0.74f, 0.46f, 2.36f, 0.26f, 8, 0.026f);
        car.UseCarbon().AddBox(0, 0.06f, 0f, 1.3f, 0.04f, 2f);
        car.UseLampLight(ElectricGlowColour).AddBox(0, 0.5f, 2.63f, 1.4f, 0.025f, 0.02f);
        AddHaloAndDiffuser(car);
        AddElectricCarDetails(car, "Electric4", 0.52f, 2.5f);
    }

    /// <summary>Adds a halo that glows, and a diffuser.</summary>
    private static void AddHaloAndDiffuser(CarMeshBuilder car)
    {
        car.UseCarbon().AddRotatedBox(new(0, 0.11f, 1.8f), new(0.5f, 0, 0), new(0, 0.016f, -0.004f),
            new(0, 0.06f, 0.42f));
        car.UseLampLight(ElectricGlowColour);
        Vector3[] haloPoints =
            [new(0.3f, 0.76f, 0.42f), new(0.28f, 0.82f, 0), new(0.17f, 0.845f, -0.38f), new(0, 0.845f, -0.52f)];
        for (var i = 0; i < 3; i++)
        {
            // Let the bars overlap, so that there are no gaps at the bends.
            var overlap = Vector3.Normalize(haloPoints[i + 1] - haloPoints[i]) * 0.01f;
            car.AddBar(haloPoints[i] - overlap, haloPoints[i + 1] + overlap, 0.028f, isOnBothCarSides: true);
        }
        car.UseCarbon().AddBar(haloPoints[3], new(0, 0.66f, -0.7f), 0.024f);
    }

    /// <summary>Adds the rear lamp, the suspension and the mirrors.</summary>
    private static void AddElectricCarDetails(CarMeshBuilder car, string body, float mirrorX, float rearLampZ)
    {
        car.UseLampLight(RearLampColour).AddBox(0, 0.33f, rearLampZ, 0.07f, 0.2f, 0.04f);
        if (car.LevelOfDetail > 1) return;
        var wheels = GetWheelLayout(body);
        car.UseCarbon();
        foreach (var z in new[] { wheels.FrontZ, wheels.RearZ })
        foreach (var offset in new[] { -0.3f, 0.3f })
            car.AddBar(new(0.62f, 0.42f, z), new(0.16f, 0.3f, z + offset), 0.018f, isOnBothCarSides: true);
        car.AddBar(new(mirrorX - 0.04f, 0.73f, -0.43f), new(0.28f, 0.63f, -0.4f), 0.01f, isOnBothCarSides: true);
        car.Colour(2).AddBall(new(mirrorX, 0.74f, -0.44f), new(0.09f, 0.05f, 0.03f), isOnBothCarSides: true);
    }
}
