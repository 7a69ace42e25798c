using System.Numerics;
using SkiaSharp;

/// <summary>The bodies of single-seaters of earlier decades.</summary>
public static partial class CarMeshes
{
    private static readonly SKColor OpeningColour = new(14, 14, 18);

    /// <summary>The middle of the label with the car's number, with a margin above and below the number.</summary>
    private static readonly SKRect NoseNumberArea =
        SKRect.Inflate(LiveryTexturePainter.BackNumberArea, -0.045f, 0.005f);

    /// <summary>A cigar between narrow wheels, with an open engine and its trumpets behind the driver.</summary>
    private static void BuildSixtiesCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.SixtiesCar[0]), [], (z, column) =>
        {
            if (z > 0.62f && column > 1.5f)
                car.UseMetal();
            else if (z < -1.99f)
                car.UseFixedColour(OpeningColour);
            else
                ChooseCockpitOrBodyMaterial(car, z, column, -0.5f, 0.45f);
        });
        AddWindscreen(car, 0.76f, -0.5f);
        AddEngine(car, 0.6f, 0.92f);
        if (car.LevelOfDetail < 2)
            for (var i = 0; i < 4; i++)
                car.UseMetal().AddBar(new(0.09f, 0.66f, 0.74f + i * 0.13f), new(0.1f, 0.86f, 0.74f + i * 0.13f), 0.032f,
                    isOnBothCarSides: true);
        car.UseMetal().AddBar(new(0.16f, 0.46f, 1.1f), new(0.2f, 0.56f, 2.2f), 0.05f, isOnBothCarSides: true);
        AddRollHoop(car, 0.96f, 0.5f);
        AddSuspension(car, "Sixties", 0.44f);
        if (car.LevelOfDetail < 2)
            car.UseMetal().AddBall(new(0.42f, 0.72f, -0.42f), new(0.07f, 0.05f, 0.025f), isOnBothCarSides: true)
                .AddBar(new(0.4f, 0.7f, -0.41f), new(0.28f, 0.62f, -0.38f), 0.01f, isOnBothCarSides: true);
    }

    /// <summary>A wedge with a flat nose, a tall airbox above an open engine, and a wing on a single post.</summary>
    private static void BuildSeventiesCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.SeventiesCar[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.56f, 0.42f));
        foreach (var part in CarBodyCrossSections.SeventiesCar[1..]) AddWithDarkFront(car, part);
        AddWindscreen(car, 0.63f, -0.52f);

        // Add the engine, the gearbox and the exhausts.
        AddEngine(car, 0.45f, 0.92f);
        car.UseFixedColour(new(62, 65, 72), SurfaceKind.Metal, 0.6f).AddBox(0, 0.3f, 0.95f, 0.34f, 0.26f, 0.8f)
            .AddBox(0, 0.32f, 1.6f, 0.18f, 0.2f, 0.6f);
        car.UseMetal().AddBar(new(0.24f, 0.4f, 0.7f), new(0.17f, 0.5f, 1.9f), 0.045f, isOnBothCarSides: true);
        car.AddExhaust(0.17f, 0.5f, 2.04f, 0.055f, isOnBothCarSides: true);

        // Add the wings.
        car.Colour(1).AddWing(0.76f, 0.12f, -2.2f, 0.3f, 8, 0.022f, innerX: 0.28f);
        car.Colour(0).Panel(0.765f, 0.018f, (-2.24f, 0.06f), (-2.22f, 0.2f), (-1.86f, 0.24f), (-1.84f, 0.06f));
        car.Colour(1).AddWing(0.56f, 0.87f, 1.66f, 0.42f, 10, 0.03f);
        car.Colour(2).AddWing(0.56f, 0.945f, 2.02f, 0.12f, 36, 0.016f);
        car.Colour(0).Panel(0.565f, 0.018f, (1.62f, 0.76f), (1.62f, 1.0f), (2.16f, 1.06f), (2.16f, 0.8f));
        car.UseMetal().AddBox(0, 0.62f, 1.84f, 0.04f, 0.5f, 0.2f);
        AddSuspension(car, "Seventies", 0.26f);
        if (car.LevelOfDetail < 2)
        {
            car.Colour(0).AddBall(new(0.48f, 0.68f, -0.42f), new(0.08f, 0.05f, 0.03f), isOnBothCarSides: true);
            car.UseMetal().AddBar(new(0.46f, 0.66f, -0.41f), new(0.33f, 0.54f, -0.4f), 0.01f, isOnBothCarSides: true);
            car.AddLettering(NoseNumberArea, 0.31f, -1.75f, -0.3f, 0.105f, 0.42f);
        }
    }

    /// <summary>A low, wide wedge with flat side pods, turbo intakes, wide slicks and large wings.</summary>
    private static void BuildEightiesCarBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.EightiesCar[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.6f, 0.38f));
        foreach (var part in CarBodyCrossSections.EightiesCar[1..]) AddWithDarkFront(car, part);
        AddWindscreen(car, 0.57f, -0.58f);
        AddRollHoop(car, 0.95f, 0.42f);
        car.UseCarbon().AddBox(0, 0.06f, 0.2f, 1.6f, 0.04f, 2.1f);

        // Add the wings.
        car.Colour(1).AddWing(0.96f, 0.08f, -2.62f, 0.38f, 5, 0.022f, innerX: 0.1f);
        car.Colour(2).AddWing(0.95f, 0.135f, -2.26f, 0.18f, 22, 0.016f, innerX: 0.16f);
        car.Colour(0).Panel(0.965f, 0.018f, (-2.68f, 0.04f), (-2.66f, 0.2f), (-2.1f, 0.29f), (-2.04f, 0.04f));
        car.Colour(1).AddWing(0.58f, 0.9f, 1.84f, 0.42f, 10, 0.03f);
        car.Colour(2).AddWing(0.58f, 0.99f, 2.22f, 0.24f, 32, 0.02f);
        car.UseLiveryPaint().Panel(0.585f, 0.018f, (1.82f, 0.72f), (1.82f, 1.05f), (2.44f, 1.13f), (2.46f, 0.5f),
            (2.1f, 0.46f));
        car.UseCarbon().AddBox(0, 0.6f, 2.05f, 0.05f, 0.6f, 0.2f);
        AddSuspension(car, "Eighties", 0.24f);
        car.AddExhaust(0.24f, 0.36f, 1.95f, 0.06f, isOnBothCarSides: true);
        car.UseLampLight(RearLampColour).AddBox(0, 0.32f, 2.18f, 0.1f, 0.12f, 0.03f);
        if (car.LevelOfDetail < 2)
        {
            car.Colour(0).AddBox(0.42f, 0.6f, -0.42f, 0.18f, 0.09f, 0.06f, isOnBothCarSides: true);
            car.AddLettering(NoseNumberArea, 0.322f, -1.75f, -0.2f, 0.085f, 0.42f);
            for (var i = 0; i < 5; i++)
                car.UseFixedColour(OpeningColour).AddBox(0.6f, 0.482f, -0.45f + i * 0.09f, 0.28f, 0.012f, 0.04f,
                    isOnBothCarSides: true);
        }
    }

    /// <summary>Adds a surface whose front end is dark, because it is an opening for air or a headrest.</summary>
    private static void AddWithDarkFront(CarMeshBuilder car, string crossSections)
    {
        var surface = new BodySurface(crossSections);
        car.AddBodySurface(surface, [], (z, _) =>
        {
            if (z > surface.Front)
                car.UseLiveryPaint();
            else
                car.UseFixedColour(OpeningColour, gloss: 0.1f);
        });
    }

    /// <summary>Adds a low windscreen that is bent round the front of the cockpit.</summary>
    private static void AddWindscreen(CarMeshBuilder car, float y, float z)
    {
        var up = new Vector3(0, 0.06f, 0.045f);
        var thickness = new Vector3(0, 0.002f, -0.004f);
        car.UseGlass().AddRotatedBox(new(0, y, z), new(0.12f, 0, 0), up, thickness);
        foreach (var side in new[] { -1f, 1 })
            car.AddRotatedBox(new(0.175f * side, y - 0.01f, z + 0.05f), new(0.055f * side, -0.01f, 0.05f), up,
                thickness);
    }

    private static void AddRollHoop(CarMeshBuilder car, float y, float z) => car.UseMetal()
        .AddBar(new(0.17f, y - 0.36f, z), new(0.12f, y, z + 0.02f), 0.02f, isOnBothCarSides: true)
        .AddBar(new(-0.12f, y, z + 0.02f), new(0.12f, y, z + 0.02f), 0.02f);

    /// <summary>Adds the red covers of an open engine.</summary>
    private static void AddEngine(CarMeshBuilder car, float y, float z) => car
        .UseFixedColour(new(176, 34, 30), gloss: 0.5f).AddBox(0.1f, y, z, 0.13f, 0.14f, 0.5f, isOnBothCarSides: true);

    /// <summary>Adds two pairs of thin metal arms to each wheel.</summary>
    /// <param name="upperArmY">The height at which the upper arms meet the body.</param>
    private static void AddSuspension(CarMeshBuilder car, string body, float upperArmY)
    {
        if (car.LevelOfDetail > 1) return;
        var wheels = GetWheelLayout(body);
        car.UseMetal();
        foreach (var (x, z) in new[] { (wheels.FrontX, wheels.FrontZ), (wheels.RearX, wheels.RearZ) })
        foreach (var offset in new[] { -0.25f, 0.25f })
            car.AddBar(new(x - 0.1f, 0.42f, z), new(0.16f, upperArmY, z + offset), 0.014f, isOnBothCarSides: true)
                .AddBar(new(x - 0.1f, 0.24f, z), new(0.16f, 0.24f, z + offset), 0.014f, isOnBothCarSides: true);
    }
}
