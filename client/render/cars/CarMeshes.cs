using System.Collections.Concurrent;
using System.Numerics;
using SkiaSharp;

/// <summary>The positions and sizes of the wheels on one class of car.</summary>
public readonly record struct WheelLayout(
    float FrontZ,
    float RearZ,
    float FrontX,
    float RearX,
    float Radius,
    float FrontWidth,
    float RearWidth,
    int SpokeCount)
{
    /// <summary>Whether covers hide the spokes.</summary>
    public bool HasWheelCovers => SpokeCount == 0;
    public float SpokeWidth => SpokeCount > 8 ? 0.026f : 0.05f;
}

/// <summary>The meshes of all classes of cars. Each is built once and shared by all cars of its class.</summary>
public static partial class CarMeshes
{
    public static readonly string[] CarBodyTypes =
        ["GrandPrix", "Endurance", "GT", "Electric", "Stock", "Sixties", "Seventies", "Eighties", "Concept"];

    private static readonly ConcurrentDictionary<(string, int), Lazy<Mesh>> BodyMeshes = [];

    public static WheelLayout GetWheelLayout(string body) => body switch
    {
        "Endurance" or "Concept" => new(-1.5f, 1.6f, 0.80f, 0.80f, 0.355f, 0.31f, 0.33f, 12),
        "GT" => new(-1.36f, 1.32f, 0.845f, 0.845f, 0.345f, 0.29f, 0.31f, 10),
        "Electric" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 5),
        "Stock" => new(-1.42f, 1.4f, 0.835f, 0.835f, 0.36f, 0.30f, 0.30f, 5),
        "Sixties" => new(-1.22f, 1.18f, 0.72f, 0.73f, 0.33f, 0.22f, 0.34f, 5),
        "Seventies" => new(-1.32f, 1.26f, 0.74f, 0.72f, 0.335f, 0.25f, 0.42f, 4),
        "Eighties" => new(-1.55f, 1.45f, 0.84f, 0.77f, 0.34f, 0.32f, 0.46f, 16),
        _ => new(-1.78f, 1.78f, 0.80f, 0.78f, 0.36f, 0.34f, 0.42f, 0),
    };

    /// <param name="level">
    /// The level of detail: 0 for cars close to the camera, 1 for cars further away, 2 for distant ones.
    /// </param>
    public static Mesh Body(string body, int level) =>
        BodyMeshes.GetOrAdd((body, level), key => new(() => BuildBody(key.Item1, key.Item2))).Value;

    private static Mesh BuildBody(string body, int level)
    {
        var car = new CarMeshBuilder(level);
        switch (body)
        {
            case "Endurance" or "Concept":
                Endurance(car, body == "Concept");
                break;
            case "GT":
                BuildGtBody(car);
                break;
            case "Stock":
                BuildStockCarBody(car);
                break;
            case "Electric":
                BuildElectricCarBody(car);
                break;
            case "Sixties":
                BuildSixtiesCarBody(car);
                break;
            case "Seventies":
                BuildSeventiesCarBody(car);
                break;
            case "Eighties":
                BuildEightiesCarBody(car);
                break;
            default:
                BuildGrandPrixBody(car);
                break;
        }
        return car.Build($"{body} {level}");
    }

    /// <summary>The driver; null for closed cars, in which he can't be seen.</summary>
    public static Mesh? Driver(string body, int level) => body switch
    {
        "GrandPrix" => Driver(body, level, 0.705f, 0.04f),
        "Electric" => Driver(body, level, 0.74f, 0.02f),
        "Sixties" => Driver(body, level, 0.78f, 0.1f),
        "Seventies" => Driver(body, level, 0.75f, 0.04f),
        "Eighties" => Driver(body, level, 0.74f, 0.02f),
        _ => null,
    };

    private static Mesh Driver(string body, int level, float y, float z) => BodyMeshes.GetOrAdd(
        ($"{body} driver", level), key => new(() =>
        {
            var driver = new CarMeshBuilder(level);
            driver.Colour(3).AddBall(new(0, y, z), new(0.145f, 0.15f, 0.16f));
            if (level < 2)
            {
                driver.UseGlass().AddBall(new(0, y + 0.01f, z - 0.035f), new(0.125f, 0.06f, 0.14f));
                driver.Colour(4, 0.3f).AddBall(new(0, y - 0.2f, z + 0.05f), new(0.24f, 0.13f, 0.15f));
            }
            return driver.Build($"{key}");
        })).Value;

    private static readonly SKColor RearLampColour = new(214, 26, 26);

    /// <summary>Adds the fins of a diffuser.</summary>
    private static void AddFins(CarMeshBuilder car, float y, float z, float halfWidth, int count)
    {
        if (car.LevelOfDetail > 0) return;
        for (var i = 0; i < count; i++)
            car.UseFixedColour(new(52, 54, 62), gloss: 0.4f)
                .AddBox(halfWidth * (2f * i / (count - 1) - 1), y, z, 0.016f, 0.13f, 0.3f);
    }

    /// <summary>Makes the next cell of the body dark if it belongs to the open cockpit, otherwise painted.</summary>
    private static void ChooseCockpitOrBodyMaterial(CarMeshBuilder car, float z, float column, float front, float back)
    {
        if (column > 3 && z > front && z < back)
            car.UseFixedColour(new(18, 18, 22), gloss: 0.2f);
        else
            car.UseLiveryPaint();
    }

    private static void BuildGrandPrixBody(CarMeshBuilder car)
    {
        car.AddBodySurface(new(CarBodyCrossSections.GrandPrixCar[0]), [],
            (z, column) => ChooseCockpitOrBodyMaterial(car, z, column, -0.6f, 0.44f));
        car.AddBodySurface(new(CarBodyCrossSections.GrandPrixCar[1]), []);
        car.AddBodySurface(new(CarBodyCrossSections.GrandPrixCar[2]), []);
        car.UseFixedColour(new(10, 10, 13), gloss: 0.1f)
            .AddBox(0.53f, 0.44f, -0.3f, 0.32f, 0.2f, 0.012f, isOnBothCarSides: true);
        var isNearCamera = car.LevelOfDetail == 0;
        // Add the front wing. It is swept, and its flaps rise towards the end plates.
        car.UseLiveryPaint().AddWing(0.9f, 0.085f, -2.98f, 0.26f, 4, 0.018f, 0.26f);
        car.Colour(1).AddWing(0.89f, 0.125f, -2.78f, 0.15f, 16, 0.014f, 0.26f, 0.13f);
        if (car.LevelOfDetail < 2) car.Colour(2).AddWing(0.89f, 0.17f, -2.66f, 0.13f, 28, 0.012f, 0.26f, 0.16f);
        car.Colour(0).Panel(0.9f, 0.016f, (-2.8f, 0.05f), (-2.72f, 0.15f), (-2.5f, 0.27f), (-2.32f, 0.29f),
            (-2.24f, 0.2f), (-2.2f, 0.045f));
        // Add the rear wing.
        car.Colour(0).AddWing(0.5f, 0.85f, 2.2f, 0.31f, 10, 0.025f);
        car.Colour(1).AddWing(0.5f, 0.945f, 2.42f, 0.2f, 30, 0.02f);
        car.Colour(0).Panel(0.505f, 0.018f, (2.14f, 0.7f), (2.12f, 0.92f), (2.2f, 1.02f), (2.64f, 1.03f),
            (2.68f, 0.74f), (2.6f, 0.42f), (2.42f, 0.4f), (2.34f, 0.6f));
        car.UseCarbon().AddBox(0, 0.6f, 2.3f, 0.05f, 0.5f, 0.14f);
        if (isNearCamera) car.UseCarbon().AddWing(0.48f, 0.44f, 2.25f, 0.2f, 12);
        // Add the floor of the car.
        car.UseCarbon().AddBox(0, 0.055f, 0.3f, 1.58f, 0.04f, 2.5f);
        car.AddRotatedBox(new(0, 0.1f, 1.95f), new(0.62f, 0, 0), new(0, 0.02f, -0.003f), new(0, 0.06f, 0.45f));
        car.UseCarbon();
        Vector3[] haloPoints =
            [new(0.3f, 0.73f, 0.42f), new(0.29f, 0.79f, 0.02f), new(0.18f, 0.815f, -0.36f), new(0, 0.815f, -0.5f)];
        for (var i = 0; i < 3; i++) car.AddBar(haloPoints[i], haloPoints[i + 1], 0.028f, isOnBothCarSides: true);
        car.AddBar(haloPoints[3], new(0, 0.64f, -0.68f), 0.024f);
        if (car.LevelOfDetail > 1) return;
        foreach (var (z, y) in new[] { (-1.78f, 0.36f), (1.78f, 0.36f) })
        {
            var suspensionInnerX = z < 0 ? 0.18f : 0.12f;
            foreach (var offset in new[] { -0.34f, 0.3f })
            {
                car.AddBar(new(0.68f, y + 0.1f, z), new(suspensionInnerX, y + 0.12f, z + offset), 0.016f,
                    isOnBothCarSides: true);
                car.AddBar(new(0.68f, y - 0.12f, z), new(suspensionInnerX, y - 0.13f, z + offset), 0.016f,
                    isOnBothCarSides: true);
            }
        }
        car.Colour(1).AddBall(new(0.56f, 0.72f, -0.42f), new(0.09f, 0.05f, 0.03f), isOnBothCarSides: true);
        car.UseCarbon().AddBar(new(0.5f, 0.71f, -0.41f), new(0.24f, 0.63f, -0.38f), 0.01f, isOnBothCarSides: true);
        car.UseFixedColour(new(244, 208, 58)).AddBox(0, 1.0f, 0.42f, 0.12f, 0.05f, 0.1f);
        car.UseLampLight(RearLampColour).AddBox(0, 0.34f, 2.48f, 0.09f, 0.14f, 0.03f)
            .AddRearFacingPanel(0.505f, 0.83f, 2.69f, 0.03f, 0.26f, isOnBothCarSides: true);
        car.AddExhaust(0, 0.5f, 2.36f, 0.05f);
        car.UseFixedColour(new(20, 20, 24), gloss: 0.2f).AddBall(new(0, 0.85f, 0.36f), new(0.09f, 0.07f, 0.03f));
    }

    private static void Endurance(CarMeshBuilder car, bool concept)
    {
        (float, float)[] wheelArches = [(-1.5f, 0.395f), (1.6f, 0.395f)];
        car.AddBodySurface(new(CarBodyCrossSections.EnduranceCar[0]), wheelArches, (z, column) =>
        {
            if (z < -2.5f && column < 2)
                car.UseCarbon();
            else
                car.UseLiveryPaint();
        }, isBackOpen: true);
        car.AddBodySurface(new(CarBodyCrossSections.EnduranceCar[1]), [], (z, column) =>
        {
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
        var lights = new SKColor(250, 250, 255);
        foreach (var i in new[] { 0, 1, 2 })
            car.UseLampLight(lights).AddBox(0.72f + i * 0.045f, 0.435f + i * 0.02f, -2.33f + i * 0.075f, 0.035f, 0.12f,
                0.1f, isOnBothCarSides: true);
        if (car.LevelOfDetail < 2)
        {
            car.Colour(2).AddBall(new(0.72f, 0.84f, -0.62f), new(0.1f, 0.06f, 0.05f), isOnBothCarSides: true);
            car.UseCarbon().AddBar(new(0.7f, 0.8f, -0.62f), new(0.62f, 0.52f, -0.6f), 0.014f, isOnBothCarSides: true);
        }
        if (concept) return;
        car.Colour(1).AddWing(0.9f, 0.945f, 2.14f, 0.32f, 8, 0.03f);
        car.Colour(2).AddWing(0.89f, 1.0f, 2.4f, 0.12f, 38, 0.016f);
        car.Colour(5).AddBox(0.9f, 0.9f, 2.3f, 0.02f, 0.26f, 0.42f, isOnBothCarSides: true);
        car.UseCarbon().AddBox(0.32f, 0.78f, 2.25f, 0.03f, 0.36f, 0.2f, isOnBothCarSides: true);
        car.UseLiveryPaint()
            .AddRotatedBox(new(0, 0.86f, 1.55f), new(0.012f, 0, 0), new(0, 0.13f, 0), new(0, -0.04f, 0.62f));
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
        car.UseLampLight(new(250, 250, 255)).AddRotatedBox(new(0.74f, 0.56f, -2.13f), new(0.085f, -0.02f, 0.05f),
            new(0, 0.05f, 0.04f), new(0.02f, 0.01f, -0.02f));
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
                if (row == 0 || (row is 3 or 4 && column < 2))
                    car.UseCarbon();
                else if ((row == 5 && column < 2) || (row == 4 && column == 2))
                    car.UseLampLight(RearLampColour);
                else
                    car.UseLiveryPaint();
            });
        AddFins(car, 0.19f, 2.26f, 0.6f, 5);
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
                if (row == 0 || (row is 4 or 5 && column < 2))
                    car.UseFixedColour(new(20, 21, 26), gloss: 0.6f);
                else
                    car.UseLiveryPaint();
            });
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

    // ---- Wheels ----

    private static readonly ConcurrentDictionary<(string, bool, Compound?, int), Lazy<Mesh>> Tyres = [];
    private static readonly ConcurrentDictionary<string, Task> WheelMeshTasks = [];

    /// <summary>
    /// Builds the wheels for all compounds on another core, so that no frame has to wait when a car changes its tyres.
    /// </summary>
    public static void PrepareWheels(string body) => WheelMeshTasks.GetOrAdd(body, key => Task.Run(() =>
    {
        foreach (var compound in Enum.GetValues<Compound>())
        foreach (var front in (bool[])[true, false])
            for (var level = 0; level <= BlurredWheelDetailLevel; level++)
                GetWheel(key, front, compound, level);
    }));

    private static readonly ConcurrentDictionary<(string, bool), Lazy<Mesh>> RimMeshes = [];

    public const int BlurredWheelDetailLevel = 3;

    /// <summary>The edge of a rim, in white, so that it can be tinted in a colour of the livery.</summary>
    public static Mesh GetRim(string body, bool front) => RimMeshes.GetOrAdd((body, front), key => new(() =>
    {
        var wheelSpecification = GetWheelLayout(key.Item1);
        var w = (key.Item2 ? wheelSpecification.FrontWidth : wheelSpecification.RearWidth) / 2;
        var rimRadius = wheelSpecification.Radius * (wheelSpecification.HasWheelCovers ? 0.66f : 0.72f);
        var ringBuilder = new MeshBuilder { Color = SKColors.White, Gloss = 0.5f };
        ringBuilder.AddRoundShape(default, [new(rimRadius * 1.01f, w * 0.985f), new(rimRadius * 0.93f, w * 0.975f)],
            40);
        ringBuilder.AddRoundShape(default, [new(rimRadius * 0.93f, -w * 0.975f), new(rimRadius * 1.01f, -w * 0.985f)],
            40);
        ringBuilder.SmoothShading(35);
        var uprightRimBuilder = new MeshBuilder();
        uprightRimBuilder.Add(ringBuilder, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return uprightRimBuilder.Build("trim");
    })).Value;

    /// <summary>
    /// The width of the coloured band on a tyre, as a share of the wheel's radius. Softer
    /// tyres have a wider band, for players who can't tell their colours apart.
    /// </summary>
    private static float GetTyreBandWidth(Compound? compound) => compound switch
    {
        Compound.HyperSoft or Compound.UltraSoft or Compound.SuperSoft => 0.16f,
        Compound.Soft => 0.145f,
        Compound.Hard or Compound.SuperHard => 0.07f,
        _ => 0.1f,
    };

    /// <summary>
    /// A wheel whose axle lies along x. A band on the tyre has the
    /// colour of the compound; it is grey if no compound is given.
    /// </summary>
    /// <param name="level">
    /// The level of detail: 0 for wheels close to the camera, 1 for wheels further away, 2 for distant
    /// ones. <see cref="BlurredWheelDetailLevel"/> is for close wheels that turn too fast to see their spokes.
    /// </param>
    public static Mesh GetWheel(string body, bool front, Compound? compound, int level) =>
        Tyres.GetOrAdd((body, front, compound, level),
            _ => new(() => BuildWheel(GetWheelLayout(body), front, compound, level))).Value;

    private static Mesh BuildWheel(WheelLayout wheelSpecification, bool front, Compound? compound, int level)
    {
        var radius = wheelSpecification.Radius;
        var w = (front ? wheelSpecification.FrontWidth : wheelSpecification.RearWidth) / 2;
        var isNearCamera = level is 0 or BlurredWheelDetailLevel;
        var sideCount = isNearCamera ? 40 : level == 1 ? 14 : 7;
        var rimRadius = radius * (wheelSpecification.HasWheelCovers ? 0.66f : 0.72f);
        var bandRadius = radius * (0.9f - GetTyreBandWidth(compound));
        var b = new MeshBuilder { Color = new SKColor(34, 34, 38), Gloss = 0.22f };
        b.AddRoundShape(default, isNearCamera
                ?
                [
                    new(radius * 0.91f, -w), new(radius * 0.985f, -w * 0.9f), new(radius, -w * 0.7f),
                    new(radius, w * 0.7f),
                    new(radius * 0.985f, w * 0.9f), new(radius * 0.91f, w)
                ]
                : [new(radius * 0.91f, -w), new(radius, -w * 0.8f), new(radius, w * 0.8f), new(radius * 0.91f, w)],
            sideCount);
        foreach (var side in new[] { -1f, 1 })
        {
            if (compound != null) b.Surface = SurfaceKind.Sign;
            AddRing(compound is { } shownCompound ? Theme.Tyres[(int)shownCompound] : new SKColor(200, 204, 212),
                radius * 0.9f, bandRadius, w, w * 1.005f);
            b.Surface = SurfaceKind.Plain;
            if (!isNearCamera)
            {
                AddRing(new SKColor(28, 29, 33), bandRadius, 0, w, w * 0.86f);
                continue;
            }
            AddRing(new SKColor(30, 30, 34), bandRadius, rimRadius, w * 1.005f, w * 0.97f);
            AddRing(new SKColor(150, 154, 162), rimRadius, rimRadius * 0.95f, w * 0.97f, w * 0.86f);
            if (wheelSpecification.HasWheelCovers)
            {
                // Add a dished wheel cover, with the wheel nut in the middle.
                b.Surface = SurfaceKind.Metal;
                b.Gloss = 0.5f;
                AddRing(new SKColor(48, 50, 58), rimRadius * 0.95f, rimRadius * 0.5f, w * 0.86f, w * 0.97f);
                AddRing(new SKColor(30, 31, 37), rimRadius * 0.5f, rimRadius * 0.2f, w * 0.97f, w * 0.82f);
                AddRing(new SKColor(214, 186, 96), rimRadius * 0.2f, 0, w * 0.9f, w * 0.92f);
                b.Surface = SurfaceKind.Plain;
                b.Gloss = 0.22f;
            }
            else
            {
                AddRing(new SKColor(22, 23, 27), rimRadius * 0.95f, 0, w * 0.82f, w * 0.7f);
                if (level == BlurredWheelDetailLevel)
                    foreach (var (outerEdge, innerEdge) in new[] { (0.95f, 0.7f), (0.7f, 0.42f), (0.42f, 0f) })
                        AddRing(GetBlurredSpokeColour(wheelSpecification, rimRadius * outerEdge),
                            rimRadius * outerEdge, rimRadius * innerEdge, w * 0.84f, w * 0.84f);
            }
            if (level == 0) AddSpokes(b, wheelSpecification, rimRadius, side * w);

            void AddRing(SKColor colour, float outerEdge, float innerEdge, float from, float to)
            {
                b.Color = colour;
                if (side > 0)
                    b.AddRoundShape(default, [new(outerEdge, from), new(innerEdge, to)], sideCount);
                else
                    b.AddRoundShape(default, [new(innerEdge, -to), new(outerEdge, -from)], sideCount);
            }
        }
        b.SmoothShading(35);
        var rotatedWheelBuilder = new MeshBuilder();
        rotatedWheelBuilder.Add(b, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return rotatedWheelBuilder.Build("wheel");
    }

    /// <summary>The colour of blurred spokes: the average of spokes and gaps, which is brighter near the hub.</summary>
    private static SKColor GetBlurredSpokeColour(WheelLayout wheelSpecification, float radius)
    {
        var share = wheelSpecification.SpokeCount * wheelSpecification.SpokeWidth / MathF.PI;
        var shade = (byte)(24 + 120 * Math.Clamp(share / (2 * radius), 0, 1));
        return new(shade, shade, shade);
    }

    private static void AddSpokes(MeshBuilder b, WheelLayout wheelSpecification, float rimRadius, float sideOffset)
    {
        var spokeCount = wheelSpecification.HasWheelCovers ? 10 : wheelSpecification.SpokeCount;
        for (var i = 0; i < spokeCount; i++)
        {
            var spokeBuilder = new MeshBuilder
            {
                Color = wheelSpecification.HasWheelCovers ? new SKColor(24, 25, 30) : new SKColor(158, 162, 170),
                Surface = SurfaceKind.Metal, Gloss = 0.6f
            };
            if (wheelSpecification.HasWheelCovers)
                spokeBuilder.AddBox(new(rimRadius * 0.72f, sideOffset * 0.925f, 0),
                    new(rimRadius * 0.34f, 0.012f, 0.014f));
            else
                spokeBuilder.AddBox(new(rimRadius * 0.46f, sideOffset * 0.84f, 0),
                    new(rimRadius * 0.96f, 0.03f, wheelSpecification.SpokeWidth));
            b.Add(spokeBuilder, Matrix4x4.CreateRotationY(MathF.Tau * i / spokeCount));
        }
    }
}
