/*
 * Builds and caches the meshes of cars and their drivers at several levels of detail. Body and the
 * public Driver look up a name and level in BodyMeshes, and the first request for such a key runs
 * a builder. BuildBody picks a method by class, which adds parts to a CarMeshBuilder before Build
 * turns them into a mesh. A material chosen on that builder applies to the parts that follow, so
 * the order of calls matters. In the coordinates, y points up, x runs across the car and the nose
 * lies at negative z.
 */
using System.Collections.Concurrent;
using System.Numerics;
using SkiaSharp;

/// <summary>The meshes of all classes of cars. Each is built once and shared by all cars of its class.</summary>
public static partial class CarMeshes
{
    /// <summary>
    /// These names must match the cases of BuildBody exactly. "GrandPrix" has no case there and is
    /// built by the default branch, so a new name without a case would get that body too.
    /// </summary>
    public static readonly string[] CarBodyTypes =
    [
        "GrandPrix", "Endurance", "GT", "Electric1", "Electric2", "Electric3", "Electric4", "Stock", "Sixties",
        "Seventies", "Eighties", "Concept"
    ];

    /// <summary>
    /// Drivers are stored here as well, under the body's name with " driver" added. If two threads
    /// ask for the same new key, GetOrAdd may create two Lazy objects but hands both threads the
    /// stored one, so the mesh is built once. A Lazy also keeps its builder's exception, so a
    /// failed build throws again on later requests.
    /// </summary>
    private static readonly ConcurrentDictionary<(string, int), Lazy<Mesh>> BodyMeshes = [];

    /// <param name="level">
    /// The level of detail: 0 for cars close to the camera, 1 for cars further away, 2 for distant ones.
    /// </param>
    public static Mesh Body(string body, int level) =>
        BodyMeshes.GetOrAdd((body, level), key => new(() => BuildBody(key.Item1, key.Item2))).Value;

    /// <summary>
    /// The level goes into the new builder, and the part methods read it back as LevelOfDetail to
    /// leave out small parts.
    /// </summary>
    private static Mesh BuildBody(string body, int level)
    {
        var car = new CarMeshBuilder(level);
        switch (body)
        {
            case "Endurance":
                BuildEnduranceBody(car);
                break;
            case "Concept":
                BuildConceptBody(car);
                break;
            case "GT":
                BuildGtBody(car);
                break;
            case "Stock":
                BuildStockCarBody(car);
                break;
            case "Electric1":
                BuildFirstElectricCarBody(car);
                break;
            case "Electric2":
                BuildSecondElectricCarBody(car);
                break;
            case "Electric3":
                BuildThirdElectricCarBody(car);
                break;
            case "Electric4":
                BuildFourthElectricCarBody(car);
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
            // An unknown name gets this body too, but as a separate mesh, because the cache key
            // holds the name as it was passed in.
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
        "Electric1" or "Electric2" or "Electric3" or "Electric4" => Driver(body, level, 0.74f, 0.02f),
        "Sixties" => Driver(body, level, 0.78f, 0.1f),
        "Seventies" => Driver(body, level, 0.75f, 0.04f),
        "Eighties" => Driver(body, level, 0.74f, 0.02f),
        _ => null,
    };

    /// <summary>
    /// The position of the head, y and z, is not part of the cache key. That works because the
    /// public Driver passes one fixed pair for each class; with varying values, the first pair
    /// would win.
    /// </summary>
    private static Mesh Driver(string body, int level, float y, float z) => BodyMeshes.GetOrAdd(
        ($"{body} driver", level), key => new(() =>
        {
            var driver = new CarMeshBuilder(level);
            driver.Colour(3).AddBall(new(0, y, z), new(0.145f, 0.15f, 0.16f));
            // At level 2 the driver is just the ball of his head.
            if (level < 2)
            {
                driver.UseGlass().AddBall(new(0, y + 0.01f, z - 0.035f), new(0.125f, 0.06f, 0.14f));
                driver.Colour(4, 0.3f).AddBall(new(0, y - 0.2f, z + 0.05f), new(0.24f, 0.13f, 0.15f));
            }
            return driver.Build($"{key}");
        })).Value;

    private static readonly SKColor HeadlampColour = new(250, 250, 255), RearLampColour = new(214, 26, 26);

    /// <summary>Adds the fins of a diffuser.</summary>
    private static void AddFins(CarMeshBuilder car, float y, float z, float halfWidth, int count)
    {
        // Fins are spread evenly from -halfWidth to halfWidth: with 5 fins and 0.62, they stand at
        // -0.62, -0.31, 0, 0.31 and 0.62. The count must be at least 2, because a single fin would
        // divide zero by zero.
        if (car.LevelOfDetail > 0) return;
        for (var i = 0; i < count; i++)
            car.UseFixedColour(new(52, 54, 62), gloss: 0.4f)
                .AddBox(halfWidth * (2f * i / (count - 1) - 1), y, z, 0.016f, 0.13f, 0.3f);
    }

    /// <summary>Makes the next cell of the body dark if it belongs to the open cockpit, otherwise painted.</summary>
    private static void ChooseCockpitOrBodyMaterial(CarMeshBuilder car, float z, float column, float front, float back)
    {
        // Both ends of the cockpit are exclusive. The painted branch has to set its material too,
        // or the cells after the cockpit would stay dark.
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
        // The points of a panel are pairs of z and y, so this outline is drawn as seen from the
        // side. It stands at x = 0.9, where the main plane of the wing ends.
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
        // This sloping plate sets no material and takes the carbon of the floor, so it must stay
        // behind that call.
        car.AddRotatedBox(new(0, 0.1f, 1.95f), new(0.55f, 0, 0), new(0, 0.02f, -0.003f), new(0, 0.06f, 0.45f));
        car.UseCarbon();
        // The points run along one side from back to front. The last has x = 0, so the mirrored
        // halves meet there, and the single strut below starts from it.
        Vector3[] haloPoints =
            [new(0.3f, 0.73f, 0.42f), new(0.29f, 0.79f, 0.02f), new(0.18f, 0.815f, -0.36f), new(0, 0.815f, -0.5f)];
        for (var i = 0; i < 3; i++) car.AddBar(haloPoints[i], haloPoints[i + 1], 0.028f, isOnBothCarSides: true);
        car.AddBar(haloPoints[3], new(0, 0.64f, -0.68f), 0.024f);
        // The most distant level ends here. Parts that must be visible from afar, such as the
        // wings, have to be added above.
        if (car.LevelOfDetail > 1) return;
        foreach (var (z, y) in new[] { (-1.78f, 0.36f), (1.78f, 0.36f) })
        {
            // The front axle is the one with negative z. Each wheel gets an upper and a lower pair
            // of bars that spread towards the body: the front upper ones run from z = -1.78 to
            // -2.12 and -1.48.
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
}
