using System.Numerics;
using SkiaSharp;

/// <summary>The bodies of electric single-seaters.</summary>
public static partial class CarMeshes
{
    private static void BuildElectricCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.64f, 0.44f));
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar[1]), []);
        car.AddBodySurface(new(CarBodyCrossSections.ElectricCar[2]), []);
        car.Colour(0).AddWing(0.84f, 0.11f, -2.76f, 0.34f, 6, 0.03f, 0.34f);
        // Add arched plates outside the front wheels, and fins that carry the rear wing.
        car.Colour(1).Panel(0.86f, 0.02f, (-2.56f, 0.07f), (-2.46f, 0.36f), (-2.2f, 0.58f), (-1.84f, 0.64f),
            (-1.9f, 0.52f), (-2.1f, 0.34f), (-2.12f, 0.07f));
        foreach (var side in new[] { -1f, 1 })
        {
            car.Colour(1).AddRotatedBox(new(0.56f * side, 0.78f, 2.12f), new(0.24f * side, 0.16f, 0.06f),
                new(-0.01f * side, 0.014f, 0), new(0, 0.02f, 0.17f));
        }
        car.Colour(0).Panel(0.87f, 0.02f, (0.98f, 0.16f), (1.0f, 0.46f), (1.2f, 0.62f), (1.7f, 0.74f), (2.16f, 0.72f),
            (2.0f, 0.62f), (1.6f, 0.56f), (1.22f, 0.3f), (1.12f, 0.16f));
        car.UseCarbon().AddBox(0, 0.06f, 0.2f, 1.6f, 0.04f, 2.4f).AddBox(0, 0.14f, 2.1f, 1.1f, 0.05f, 0.6f);
        car.UseLampLight(new(60, 220, 240));
        Vector3[] haloPoints =
            [new(0.3f, 0.76f, 0.42f), new(0.28f, 0.82f, 0), new(0.17f, 0.845f, -0.38f), new(0, 0.845f, -0.52f)];
        for (var i = 0; i < 3; i++) car.AddBar(haloPoints[i], haloPoints[i + 1], 0.028f, isOnBothCarSides: true);
        car.UseCarbon().AddBar(haloPoints[3], new(0, 0.66f, -0.7f), 0.024f);
        car.UseLampLight(RearLampColour).AddBox(0, 0.33f, 2.37f, 0.07f, 0.2f, 0.04f);
        if (car.LevelOfDetail > 1) return;
        car.UseCarbon();
        foreach (var z in new[] { -1.52f, 1.5f })
        foreach (var offset in new[] { -0.3f, 0.3f })
            car.AddBar(new(0.62f, 0.42f, z), new(0.16f, 0.42f, z + offset), 0.018f, isOnBothCarSides: true);
        car.Colour(2).AddBall(new(0.52f, 0.74f, -0.44f), new(0.09f, 0.05f, 0.03f), isOnBothCarSides: true);
    }
}
