/*
 * Builds and caches the meshes of car bodies, drivers, rim edges and wheels, and holds the wheel
 * sizes of each class. Body, Driver, Wheel and Trim look up a key in a concurrent dictionary of
 * Lazy meshes, so a builder runs on the first request and later callers share its result. Bodies
 * are assembled on a CarBody, whose current material applies to the parts added next. Wheels are
 * turned around the y axis and then laid over onto x. PrepareTyres fills the wheel cache from a
 * background task. In the coordinates, y points up and the nose lies at negative z.
 */
using System.Collections.Concurrent;
using System.Numerics;
using SkiaSharp;

/// <summary>The positions and sizes of the wheels on one class of car.</summary>
public readonly record struct WheelPlan(float FrontZ, float RearZ, float FrontX, float RearX, float Radius, float FrontWidth, float RearWidth, int Spokes)
{
    /// <summary>Whether covers hide the spokes.</summary>
    public bool IsCovered => Spokes == 0;
    /// <summary>
    /// Wheels with many spokes get thin ones: 10 or 12 spokes are 0.026 wide, 5 spokes are 0.05.
    /// AddSpokes uses this for the sharp wheel and BlurredSpokes for the blurred one, so both
    /// change together.
    /// </summary>
    public float SpokeWidth => Spokes > 8 ? 0.026f : 0.05f;
}

/// <summary>The meshes of all classes of cars. Each is built once and shared by all cars of its class.</summary>
public static class CarShapes
{
    /// <summary>
    /// Wheels, Make and Driver switch on these names. "GrandPrix" has no arm in Wheels or Make and
    /// relies on their defaults, so a name missing there gets its wheels and body.
    /// </summary>
    public static readonly string[] Classes = ["GrandPrix", "Endurance", "GT", "Electric", "Stock", "Retro", "Concept"];

    /// <summary>
    /// Holds drivers too, under keys such as "Retro driver". GetOrAdd may run its factory twice
    /// when threads race, but that creates just a spare Lazy, which is dropped before it builds
    /// anything.
    /// </summary>
    private static readonly ConcurrentDictionary<(string, int), Lazy<Mesh>> Bodies = [];

    /// <summary>
    /// The z positions are repeated in the body methods, for the arches or the suspension, and must
    /// be changed in both places. The arches of Endurance, GT and Stock are 0.04 larger than the
    /// wheel's radius, for example 0.385 around the GT's 0.345.
    /// </summary>
    public static WheelPlan Wheels(string body) => body switch
    {
        "Endurance" or "Concept" => new(-1.5f, 1.6f, 0.80f, 0.80f, 0.355f, 0.31f, 0.33f, 12),
        "GT" => new(-1.36f, 1.32f, 0.845f, 0.845f, 0.345f, 0.29f, 0.31f, 10),
        "Electric" => new(-1.52f, 1.5f, 0.735f, 0.725f, 0.335f, 0.235f, 0.26f, 5),
        "Stock" => new(-1.42f, 1.4f, 0.835f, 0.835f, 0.36f, 0.30f, 0.30f, 5),
        "Retro" => new(-1.22f, 1.18f, 0.72f, 0.73f, 0.33f, 0.22f, 0.34f, 5),
        _ => new(-1.78f, 1.78f, 0.80f, 0.78f, 0.36f, 0.34f, 0.42f, 0),
    };

    /// <param name="level">0 near, 1 middle, 2 far.</param>
    public static Mesh Body(string body, int level) => Bodies.GetOrAdd((body, level), key => new(() => Make(key.Item1, key.Item2))).Value;

    private static Mesh Make(string body, int level)
    {
        var car = new CarBody(level);
        switch (body)
        {
            // The concept car shares the endurance body, and the flag makes that method stop
            // before the rear wing.
            case "Endurance" or "Concept": Endurance(car, body == "Concept"); break;
            case "GT": Gt(car); break;
            case "Stock": Stock(car); break;
            case "Electric": Electric(car); break;
            case "Retro": Retro(car); break;
            default: GrandPrix(car); break;
        }
        return car.Build($"{body} {level}");
    }

    /// <summary>The driver; null for closed cars, in which he can't be seen.</summary>
    public static Mesh? Driver(string body, int level) => body switch
    {
        "GrandPrix" => Driver(body, level, 0.705f, 0.04f),
        "Electric" => Driver(body, level, 0.74f, 0.02f),
        "Retro" => Driver(body, level, 0.78f, 0.1f),
        _ => null,
    };

    /// <summary>
    /// The key leaves out y and z, so each class must keep to a single pair of them, as the switch
    /// above does. A second position under the same name would return the mesh of the first.
    /// </summary>
    private static Mesh Driver(string body, int level, float y, float z) => Bodies.GetOrAdd(($"{body} driver", level), key => new(() =>
    {
        var driver = new CarBody(level);
        driver.Colour(3).Ball(new(0, y, z), new(0.145f, 0.15f, 0.16f));
        if (level < 2)
        {
            driver.Glass().Ball(new(0, y + 0.01f, z - 0.035f), new(0.125f, 0.06f, 0.14f));
            driver.Colour(4, 0.3f).Ball(new(0, y - 0.2f, z + 0.05f), new(0.24f, 0.13f, 0.15f));
        }
        return driver.Build($"{key}");
    })).Value;

    private static readonly SKColor RearLamp = new(214, 26, 26);

    /// <summary>Adds the fins of a diffuser.</summary>
    private static void Fins(CarBody car, float y, float z, float half, int count)
    {
        if (car.Level > 0) return;
        // The factor runs from -1 to 1, so the outer fins stand at -half and half. The stock car's
        // 4 fins with half = 0.5 come to about -0.5, -0.17, 0.17 and 0.5. The count must be at
        // least 2, since 1 would make the divisor zero.
        for (var i = 0; i < count; i++) car.Own(new(52, 54, 62), gloss: 0.4f).Box(half * (2f * i / (count - 1) - 1), y, z, 0.016f, 0.13f, 0.3f);
    }

    /// <summary>Makes the next cell of the body dark if it belongs to the open cockpit, otherwise painted.</summary>
    private static void Cockpit(CarBody car, float z, float column, float front, float back)
    {
        // Each cell must choose a material, because the previous cell's stays in force otherwise.
        // Cells exactly at front or back are painted.
        if (column > 3 && z > front && z < back) car.Own(new(18, 18, 22), gloss: 0.2f);
        else car.Painted();
    }

    private static void GrandPrix(CarBody car)
    {
        car.Skin(new(CarTables.GrandPrix[0]), [], (z, column) => Cockpit(car, z, column, -0.6f, 0.44f));
        car.Skin(new(CarTables.GrandPrix[1]), []);
        car.Skin(new(CarTables.GrandPrix[2]), []);
        car.Own(new(10, 10, 13), gloss: 0.1f).Box(0.53f, 0.44f, -0.3f, 0.32f, 0.2f, 0.012f, both: true);
        var near = car.Level == 0;
        // Front wing: swept, with flaps that rise towards the end plates.
        car.Painted().Wing(0.9f, 0.085f, -2.98f, 0.26f, 4, 0.018f, 0.26f);
        car.Colour(1).Wing(0.89f, 0.125f, -2.78f, 0.15f, 16, 0.014f, 0.26f, 0.13f);
        if (car.Level < 2) car.Colour(2).Wing(0.89f, 0.17f, -2.66f, 0.13f, 28, 0.012f, 0.26f, 0.16f);
        car.Colour(0).Panel(0.9f, 0.016f, (-2.8f, 0.05f), (-2.72f, 0.15f), (-2.5f, 0.27f), (-2.32f, 0.29f), (-2.24f, 0.2f), (-2.2f, 0.045f));
        // Rear wing.
        car.Colour(0).Wing(0.5f, 0.85f, 2.2f, 0.31f, 10, 0.025f);
        car.Colour(1).Wing(0.5f, 0.945f, 2.42f, 0.2f, 30, 0.02f);
        car.Colour(0).Panel(0.505f, 0.018f, (2.14f, 0.7f), (2.12f, 0.92f), (2.2f, 1.02f), (2.64f, 1.03f), (2.68f, 0.74f), (2.6f, 0.42f), (2.42f, 0.4f), (2.34f, 0.6f));
        car.Carbon().Box(0, 0.6f, 2.3f, 0.05f, 0.5f, 0.14f);
        if (near) car.Carbon().Wing(0.48f, 0.44f, 2.25f, 0.2f, 12);
        // Floor.
        car.Carbon().Box(0, 0.055f, 0.3f, 1.58f, 0.04f, 2.5f);
        // The plate is given by its centre and three vectors for its extents, which lets it slope:
        // here it rises by 0.06 for 0.45 of length. It takes the carbon of the floor above.
        car.Plate(new(0, 0.1f, 1.95f), new(0.62f, 0, 0), new(0, 0.02f, -0.003f), new(0, 0.06f, 0.45f));
        // Halo.
        car.Carbon();
        // Four points give three bars on each side. The last point lies at x = 0, so the two
        // halves join there and the strut that follows needs no mirrored copy.
        Vector3[] halo = [new(0.3f, 0.73f, 0.42f), new(0.29f, 0.79f, 0.02f), new(0.18f, 0.815f, -0.36f), new(0, 0.815f, -0.5f)];
        for (var i = 0; i < 3; i++) car.Bar(halo[i], halo[i + 1], 0.028f, both: true);
        car.Bar(halo[3], new(0, 0.64f, -0.68f), 0.024f);
        // Level 2 has no suspension, lamps or exhaust; whatever follows is for levels 0 and 1.
        if (car.Level > 1) return;
        foreach (var (z, y) in new[] { (-1.78f, 0.36f), (1.78f, 0.36f) })
        {
            // The arms reach further inwards at the rear, to x = 0.12 instead of 0.18. Their
            // heights are offsets from y = 0.36, the wheel's radius and so the height of its
            // centre. The bars still use the carbon that was set for the halo.
            var inner = z < 0 ? 0.18f : 0.12f;
            foreach (var shift in new[] { -0.34f, 0.3f })
            {
                car.Bar(new(0.68f, y + 0.1f, z), new(inner, y + 0.12f, z + shift), 0.016f, both: true);
                car.Bar(new(0.68f, y - 0.12f, z), new(inner, y - 0.13f, z + shift), 0.016f, both: true);
            }
        }
        car.Colour(1).Ball(new(0.56f, 0.72f, -0.42f), new(0.09f, 0.05f, 0.03f), both: true);
        car.Carbon().Bar(new(0.5f, 0.71f, -0.41f), new(0.24f, 0.63f, -0.38f), 0.01f, both: true);
        car.Own(new(244, 208, 58)).Box(0, 1.0f, 0.42f, 0.12f, 0.05f, 0.1f);
        car.Lamp(RearLamp).Box(0, 0.34f, 2.48f, 0.09f, 0.14f, 0.03f).Face(0.505f, 0.83f, 2.69f, 0.03f, 0.26f, both: true);
        car.Exhaust(0, 0.5f, 2.36f, 0.05f);
        car.Own(new(20, 20, 24), gloss: 0.2f).Ball(new(0, 0.85f, 0.36f), new(0.09f, 0.07f, 0.03f));
    }

    private static void Endurance(CarBody car, bool concept)
    {
        (float, float)[] arches = [(-1.5f, 0.395f), (1.6f, 0.395f)];
        // The skin is left open at the back, and the call of Tail below closes it with the same
        // table. If one of them changes to another table, the edges no longer belong together.
        car.Skin(new(CarTables.Endurance[0]), arches, (z, column) => { if (z < -2.5f && column < 2) car.Carbon(); else car.Painted(); }, openBack: true);
        car.Skin(new(CarTables.Endurance[1]), [], (z, column) =>
        {
            // && binds tighter than ||, so there are two separate areas of glass: one ahead of z =
            // 0.08 above column 0.3, and one along the sides, below column 1, between -0.3 and
            // 0.95. At z = 0.5, column 0.5 is glass but column 1.5 is painted roof.
            var screen = z < 0.08f && column > 0.3f || column < 1 && z is > -0.3f and < 0.95f;
            if (screen) car.Glass(); else car.Painted();
        });
        car.Carbon().Box(0, 0.07f, -2.42f, 1.72f, 0.03f, 0.42f).Box(0, 0.07f, 0, 1.72f, 0.05f, 2.3f);
        // The lamps run up the fenders. Between them, the body is open above the diffuser.
        car.Tail(new(CarTables.Endurance[0]), [(-0.1f, -0.3f), (0, 0.02f), (0.1f, 0.06f), (0.34f, 0.07f), (0.44f, 0.02f), (0.72f, 0.02f), (0.8f, 0.06f), (1, 0.05f), (1, 0)], [0, 0.56f, 0.68f, 0.76f, 0.94f, 1], (row, column) =>
        {
            // The carbon test comes first and takes all of row 0 and the middle columns 0 and 1 of
            // rows 3 and 4. The lamps are then column 2 in rows 3 to 5, plus column 3 in row 4,
            // which makes the light wider at that height.
            if (row == 0 || row is 3 or 4 && column < 2) car.Carbon();
            else if (row == 4 && column == 3 || row is 3 or 4 or 5 && column == 2) car.Lamp(RearLamp);
            else car.Painted();
        });
        Fins(car, 0.15f, 2.34f, 0.62f, 5);
        if (car.Level < 2)
        {
            car.Write(LiverySheet.SponsorPlate, 0.415f, 2.452f, 0.78f, 0.1f);
            car.Write(LiverySheet.NumberPlate, 0.29f, 2.497f, 0.3f, 0.1f);
        }
        var lights = new SKColor(250, 250, 255);
        // Each lamp is further out, higher and further back than the one before, to follow the
        // fender. The first lies at (0.72, 0.435, -2.33) and the third at (0.81, 0.475, -2.18).
        foreach (var i in new[] { 0, 1, 2 }) car.Lamp(lights).Box(0.72f + i * 0.045f, 0.435f + i * 0.02f, -2.33f + i * 0.075f, 0.035f, 0.12f, 0.1f, both: true);
        if (car.Level < 2)
        {
            car.Colour(2).Ball(new(0.72f, 0.84f, -0.62f), new(0.1f, 0.06f, 0.05f), both: true);
            car.Carbon().Bar(new(0.7f, 0.8f, -0.62f), new(0.62f, 0.52f, -0.6f), 0.014f, both: true);
        }
        // Parts for both classes belong above this line; the wing, its supports and the fin below
        // are for the endurance car alone.
        if (concept) return;
        car.Colour(1).Wing(0.9f, 0.945f, 2.14f, 0.32f, 8, 0.03f);
        car.Colour(2).Wing(0.89f, 1.0f, 2.4f, 0.12f, 38, 0.016f);
        car.Colour(5).Box(0.9f, 0.9f, 2.3f, 0.02f, 0.26f, 0.42f, both: true);
        car.Carbon().Box(0.32f, 0.78f, 2.25f, 0.03f, 0.36f, 0.2f, both: true);
        car.Painted().Plate(new(0, 0.86f, 1.55f), new(0.012f, 0, 0), new(0, 0.13f, 0), new(0, -0.04f, 0.62f));
    }

    private static void Gt(CarBody car)
    {
        // Each arch is a pair of the wheel's z and the radius of the opening. The back stays open
        // for the call of Tail below.
        car.Skin(new(CarTables.GT[0]), [(-1.36f, 0.385f), (1.32f, 0.385f)], (z, _) => { if (z < -2.37f) car.Carbon(); else car.Painted(); }, openBack: true);
        Cabin(car, new(CarTables.GT[1]), -0.02f, 1.2f, 0.46f, 1.12f);
        car.Carbon().Box(0, 0.1f, -2.36f, 1.76f, 0.035f, 0.34f).Box(0.93f, 0.12f, 0, 0.08f, 0.08f, 1.9f, both: true);
        car.Own(new(12, 12, 15), gloss: 0.3f).Box(0, 0.36f, -2.36f, 1.02f, 0.2f, 0.1f);
        if (car.Level < 2)
        {
            car.Own(new(14, 14, 18), gloss: 0.1f).Plate(new(0.15f, 0.772f, -1.42f), new(0.1f, 0, 0), new(0, 0.008f, 0), new(0, 0.012f, 0.14f));
            // This repeats the plate above on the other side and keeps its dark material, so no
            // call may change the material in between.
            car.Plate(new(-0.15f, 0.772f, -1.42f), new(0.1f, 0, 0), new(0, 0.008f, 0), new(0, 0.012f, 0.14f));
            car.Colour(0).Ball(new(0.98f, 0.94f, -0.38f), new(0.1f, 0.065f, 0.06f), both: true);
        }
        car.Lamp(new(250, 250, 255)).Plate(new(0.74f, 0.56f, -2.13f), new(0.085f, -0.02f, 0.05f), new(0, 0.05f, 0.04f), new(0.02f, 0.01f, -0.02f));
        // Plates are mirrored by hand: x changes its sign in the centre and in each extent that
        // has one, while y and z stay. Changing one lamp means changing the other in the same way.
        car.Plate(new(-0.74f, 0.56f, -2.13f), new(-0.085f, -0.02f, 0.05f), new(0, 0.05f, 0.04f), new(-0.02f, 0.01f, -0.02f));
        // One band of light from corner to corner.
        car.Tail(new(CarTables.GT[0]), [(-0.13f, -0.24f), (0, 0.03f), (0.1f, 0.09f), (0.36f, 0.1f), (0.42f, 0.04f), (0.7f, 0.03f), (0.76f, 0.03f), (0.82f, 0.07f), (1, 0.09f), (1.03f, 0.08f), (1, 0)], [0, 0.6f, 0.9f, 1], (row, column) =>
        {
            // In the middle columns 0 and 1, row 5 is lit above the carbon of rows 3 and 4. In
            // column 2 the light moves down to row 4, and row 5 is painted.
            if (row == 0 || row is 3 or 4 && column < 2) car.Carbon();
            else if (row == 5 && column < 2 || row == 4 && column == 2) car.Lamp(RearLamp);
            else car.Painted();
        });
        Fins(car, 0.19f, 2.26f, 0.6f, 5);
        car.Exhaust(0.2f, 0.33f, 2.43f, 0.05f, both: true);
        if (car.Level < 2)
        {
            car.Write(LiverySheet.SponsorPlate, 0.575f, 2.342f, 0.86f, 0.12f);
            car.Write(LiverySheet.NumberPlate, 0.39f, 2.405f, 0.26f, 0.1f);
        }
        car.Colour(1).Wing(0.9f, 1.235f, 2.1f, 0.3f, 8, 0.028f);
        car.Colour(2).Wing(0.89f, 1.285f, 2.36f, 0.1f, 38, 0.016f);
        car.Colour(5).Box(0.9f, 1.2f, 2.25f, 0.02f, 0.2f, 0.36f, both: true);
        car.Carbon().Box(0.34f, 1.06f, 2.2f, 0.03f, 0.34f, 0.16f, both: true);
    }

    private static void Stock(CarBody car)
    {
        car.Skin(new(CarTables.Stock[0]), [(-1.42f, 0.4f), (1.4f, 0.4f)], openBack: true);
        Cabin(car, new(CarTables.Stock[1]), -0.05f, 1.1f, 0.5f, 1.1f);
        car.Carbon().Box(0, 0.12f, -2.42f, 1.8f, 0.05f, 0.2f);
        // A heavy bumper, a dark panel with three lamps on each side, and the blade on the edge of the boot.
        car.Tail(new(CarTables.Stock[0]), [(-0.1f, -0.2f), (0, 0.01f), (0.06f, 0.08f), (0.22f, 0.11f), (0.4f, 0.09f), (0.44f, 0.03f), (0.87f, 0.01f), (0.9f, 0.06f), (1.01f, 0.07f), (1, 0)], [0, 0.6f, 0.92f, 1], (row, column) =>
        {
            // Rows 4 and 5 are dark in columns 0 and 1, as a background. The lamps are not part of
            // this surface; the loop below puts them in front of it.
            if (row == 0 || row is 4 or 5 && column < 2) car.Own(new(20, 21, 26), gloss: 0.6f);
            else car.Painted();
        });
        // From the first lamp to the third, x grows from 0.6 to 0.83 and z shrinks from 2.46 to
        // 2.452, so the outer lamps sit slightly further forward.
        for (var i = 0; i < 3; i++) car.Lamp(RearLamp).Face(0.6f + i * 0.115f, 0.72f, 2.46f - i * 0.004f, 0.095f, 0.2f, both: true);
        Fins(car, 0.18f, 2.3f, 0.5f, 4);
        car.Exhaust(0.66f, 0.2f, 2.47f, 0.05f, both: true);
        if (car.Level < 2)
        {
            car.Write(LiverySheet.SponsorPlate, 0.72f, 2.456f, 1.0f, 0.19f);
            car.Write(LiverySheet.NumberPlate, 0.43f, 2.534f, 0.46f, 0.19f);
        }
        car.Colour(1).Plate(new(0, 1.045f, 2.4f), new(0.81f, 0, 0), new(0, 0.075f, 0.03f), new(0, -0.004f, 0.01f));
        car.Colour(2).Box(0.8f, 1.02f, 2.34f, 0.02f, 0.14f, 0.16f, both: true);
        car.Own(new(12, 12, 15), gloss: 0.3f).Box(0, 0.4f, -2.47f, 0.96f, 0.16f, 0.05f);
        car.Own(new(244, 246, 250)).Box(0.62f, 0.52f, -2.46f, 0.3f, 0.11f, 0.05f, both: true);
        if (car.Level < 2) car.Colour(0).Ball(new(1.02f, 0.98f, -0.45f), new(0.09f, 0.07f, 0.06f), both: true);
    }

    /// <summary>Adds a closed cabin, with glass all round except for pillars and roof.</summary>
    private static void Cabin(CarBody car, Loft loft, float screen, float roofEnd, float pillar, float lastWindow)
    {
        car.Skin(loft, [], (z, column) =>
        {
            var side = column < 1;
            // Columns below 1 are the sides, where the glass leaves a painted pillar of 0.05 to
            // each side of its middle: the GT's at 0.46 covers 0.41 to 0.51. Elsewhere, the
            // windscreen ends at screen and the rear window starts at roofEnd. The limit column >
            // 1.2 applies to the rear window alone, because && binds tighter than ||.
            var glass = side
                ? z > loft.Front + 0.32f && z < lastWindow && MathF.Abs(z - pillar) > 0.05f
                : z > loft.Front + 0.06f && z < screen || z > roofEnd && z < loft.Back - 0.14f && column > 1.2f;
            if (glass) car.Glass(); else car.Painted();
        }, openBack: true);
    }

    private static void Electric(CarBody car)
    {
        car.Skin(new(CarTables.Electric[0]), [], (z, column) => Cockpit(car, z, column, -0.64f, 0.44f));
        car.Skin(new(CarTables.Electric[1]), []);
        car.Skin(new(CarTables.Electric[2]), []);
        car.Colour(0).Wing(0.84f, 0.11f, -2.76f, 0.34f, 6, 0.03f, 0.34f);
        // Arched plates outside the front wheels, fins that carry the rear wing.
        car.Colour(1).Panel(0.86f, 0.02f, (-2.56f, 0.07f), (-2.46f, 0.36f), (-2.2f, 0.58f), (-1.84f, 0.64f), (-1.9f, 0.52f), (-2.1f, 0.34f), (-2.12f, 0.07f));
        foreach (var side in new[] { -1f, 1 })
        {
            // Multiplying x by side mirrors the plate, in its centre and in both extents that lean
            // along x.
            car.Colour(1).Plate(new(0.56f * side, 0.78f, 2.12f), new(0.24f * side, 0.16f, 0.06f), new(-0.01f * side, 0.014f, 0), new(0, 0.02f, 0.17f));
        }
        car.Colour(0).Panel(0.87f, 0.02f, (0.98f, 0.16f), (1.0f, 0.46f), (1.2f, 0.62f), (1.7f, 0.74f), (2.16f, 0.72f), (2.0f, 0.62f), (1.6f, 0.56f), (1.22f, 0.3f), (1.12f, 0.16f));
        car.Carbon().Box(0, 0.06f, 0.2f, 1.6f, 0.04f, 2.4f).Box(0, 0.14f, 2.1f, 1.1f, 0.05f, 0.6f);
        car.Lamp(new(60, 220, 240));
        Vector3[] halo = [new(0.3f, 0.76f, 0.42f), new(0.28f, 0.82f, 0), new(0.17f, 0.845f, -0.38f), new(0, 0.845f, -0.52f)];
        for (var i = 0; i < 3; i++) car.Bar(halo[i], halo[i + 1], 0.028f, both: true);
        // The sides of the halo are lit, so the strut has to switch back to carbon first.
        car.Carbon().Bar(halo[3], new(0, 0.66f, -0.7f), 0.024f);
        car.Lamp(RearLamp).Box(0, 0.33f, 2.37f, 0.07f, 0.2f, 0.04f);
        if (car.Level > 1) return;
        // The rear lamp was added last, and without this call the suspension would be drawn as a
        // lamp as well.
        car.Carbon();
        foreach (var z in new[] { -1.52f, 1.5f })
            foreach (var shift in new[] { -0.3f, 0.3f }) car.Bar(new(0.62f, 0.42f, z), new(0.16f, 0.42f, z + shift), 0.018f, both: true);
        car.Colour(2).Ball(new(0.52f, 0.74f, -0.44f), new(0.09f, 0.05f, 0.03f), both: true);
    }

    private static void Retro(CarBody car)
    {
        car.Skin(new(CarTables.Retro[0]), [], (z, column) =>
        {
            // The three tests cover separate stretches of z, but Cockpit has to come last because
            // it sets a material for each cell it gets, painted if nothing else.
            if (z > 0.62f && column > 1.5f) car.Metal();
            else if (z < -1.99f) car.Own(new(14, 14, 18));
            else Cockpit(car, z, column, -0.5f, 0.45f);
        });
        car.Glass().Plate(new(0, 0.76f, -0.5f), new(0.19f, 0, 0), new(0, 0.09f, 0.06f), new(0, 0.002f, -0.004f));
        car.Own(new(176, 34, 30), gloss: 0.5f).Box(0.1f, 0.6f, 0.92f, 0.13f, 0.14f, 0.5f, both: true);
        // Four pipes stand on each side, at z = 0.74, 0.87, 1.0 and 1.13, and each leans outwards
        // by 0.01. They are left out at level 2.
        if (car.Level < 2)
            for (var i = 0; i < 4; i++) car.Metal().Bar(new(0.09f, 0.66f, 0.74f + i * 0.13f), new(0.1f, 0.86f, 0.74f + i * 0.13f), 0.032f, both: true);
        car.Metal().Bar(new(0.16f, 0.46f, 1.1f), new(0.2f, 0.56f, 2.2f), 0.05f, both: true);
        // The uprights of the hoop are mirrored. The bar across the top already reaches from one
        // side to the other, so it is added once.
        car.Metal().Bar(new(0.17f, 0.6f, 0.5f), new(0.12f, 0.96f, 0.52f), 0.02f, both: true).Bar(new(-0.12f, 0.96f, 0.52f), new(0.12f, 0.96f, 0.52f), 0.02f);
        if (car.Level > 1) return;
        foreach (var z in new[] { -1.22f, 1.18f })
            foreach (var shift in new[] { -0.25f, 0.25f })
            {
                car.Metal().Bar(new(0.62f, 0.42f, z), new(0.16f, 0.44f, z + shift), 0.014f, both: true);
                car.Bar(new(0.62f, 0.24f, z), new(0.16f, 0.24f, z + shift), 0.014f, both: true);
            }
        car.Metal().Ball(new(0.42f, 0.72f, -0.42f), new(0.07f, 0.05f, 0.025f), both: true);
    }

    // ---- Wheels ----

    private static readonly ConcurrentDictionary<(string, bool, Compound?, int), Lazy<Mesh>> Tyres = [];
    /// <summary>
    /// Keeps one task for each class, so repeated calls of PrepareTyres start no further work. Even
    /// if two tasks ran for a class, they would share the Lazy entries in Tyres and build each
    /// wheel once.
    /// </summary>
    private static readonly ConcurrentDictionary<string, Task> Preparing = [];

    /// <summary>Builds the wheels for all compounds on another core, so that no frame has to wait when a car changes its tyres.</summary>
    public static void PrepareTyres(string body) => Preparing.GetOrAdd(body, key => Task.Run(() =>
    {
        // This covers the named compounds but not null, so the grey wheels are built when they are
        // first asked for. If a frame needs a wheel that this task is still building, its Lazy
        // makes the frame wait instead of building a second one.
        foreach (var compound in Enum.GetValues<Compound>())
            foreach (var front in (bool[])[true, false])
                for (var level = 0; level <= Blurred; level++) Wheel(key, front, compound, level);
    }));
    /// <summary>
    /// Compound and level are missing from this key because the ring has the same shape for all of
    /// them.
    /// </summary>
    private static readonly ConcurrentDictionary<(string, bool), Lazy<Mesh>> Trims = [];

    /// <summary>
    /// This must stay the number right after the last ordinary level, because PrepareTyres counts
    /// from 0 up to it and treats each number as a level to build.
    /// </summary>
    public const int Blurred = 3;

    /// <summary>The edge of a rim, in white, so that it can be tinted in a colour of the livery.</summary>
    public static Mesh Trim(string body, bool front) => Trims.GetOrAdd((body, front), key => new(() =>
    {
        // The shares 0.66 and 0.72 must equal those in BuildWheel, or the ring would not sit on
        // the rim. For a GT's front wheel, the rim is 0.345 * 0.72 = 0.248 and half the width is
        // 0.145.
        var plan = Wheels(key.Item1);
        var (w, rim) = ((key.Item2 ? plan.FrontWidth : plan.RearWidth) / 2, plan.Radius * (plan.IsCovered ? 0.66f : 0.72f));
        var ring = new MeshBuilder { Color = SKColors.White, Gloss = 0.5f };
        // The ring lies slightly outside the wheel's own surface, at 0.975 to 0.985 of the half
        // width where the rim's edge is at 0.97. At the same depth, the two would flicker or hide
        // each other.
        ring.Lathe(default, [new(rim * 1.01f, w * 0.985f), new(rim * 0.93f, w * 0.975f)], 40);
        ring.Lathe(default, [new(rim * 0.93f, -w * 0.975f), new(rim * 1.01f, -w * 0.985f)], 40);
        ring.Smooth(35);
        var turned = new MeshBuilder();
        turned.Add(ring, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return turned.Build("trim");
    })).Value;

    /// <summary>
    /// The width of the coloured band on a tyre, as a share of the wheel's radius. Softer
    /// tyres have a wider band, for players who can't tell their colours apart.
    /// </summary>
    private static float Band(Compound? compound) => compound switch
    {
        Compound.HyperSoft or Compound.UltraSoft or Compound.SuperSoft => 0.16f,
        Compound.Soft => 0.145f,
        Compound.Hard or Compound.SuperHard => 0.07f,
        _ => 0.1f,
    };

    /// <summary>A wheel whose axle lies along x. Its side shows the compound's colour; grey if that is null, as in the studio.</summary>
    /// <param name="level">0 near, 1 middle, 2 far; <see cref="Blurred"/> is for near wheels that turn too fast to see their spokes.</param>
    public static Mesh Wheel(string body, bool front, Compound? compound, int level) =>
        Tyres.GetOrAdd((body, front, compound, level), _ => new(() => BuildWheel(Wheels(body), front, compound, level))).Value;

    /// <summary>
    /// The wheel is shaped around the y axis: first the tread, then both sides from the outside in,
    /// then the spokes. It is turned onto the x axis at the end.
    /// </summary>
    private static Mesh BuildWheel(WheelPlan plan, bool front, Compound? compound, int level)
    {
        var (radius, w) = (plan.Radius, (front ? plan.FrontWidth : plan.RearWidth) / 2);
        // The blurred wheel has the same outline as the sharp one, so swapping them at speed
        // changes just what is inside the rim.
        var isNear = level is 0 or Blurred;
        var sides = isNear ? 40 : level == 1 ? 14 : 7;
        // Here band is the inner radius of the coloured ring, which starts at 0.9 of the radius. A
        // GT's front wheel with soft tyres has a ring from 0.311 to 0.260, around a rim of 0.248.
        // Shares in Band must stay below 0.18, or the ring would reach over the rim of a wheel
        // with open spokes.
        var (rim, band) = (radius * (plan.IsCovered ? 0.66f : 0.72f), radius * (0.9f - Band(compound)));
        var b = new MeshBuilder { Color = new SKColor(34, 34, 38), Gloss = 0.22f };
        // The profile runs from one side across the tread to the other, as pairs of radius and
        // height. Near wheels get an extra point at each shoulder to look round.
        b.Lathe(default, isNear
            ? [new(radius * 0.91f, -w), new(radius * 0.985f, -w * 0.9f), new(radius, -w * 0.7f), new(radius, w * 0.7f), new(radius * 0.985f, w * 0.9f), new(radius * 0.91f, w)]
            : [new(radius * 0.91f, -w), new(radius, -w * 0.8f), new(radius, w * 0.8f), new(radius * 0.91f, w)], sides);
        foreach (var side in new[] { -1f, 1 })
        {
            // Coloured bands are marked as signs, while the grey one for null stays plain. The
            // kind is set back right after the ring so that the rubber and rim don't inherit it.
            if (compound != null) b.Kind = SurfaceKind.Sign;
            // The compound's number is the index into Theme.Tyres, so the colours there must be in
            // the order of the enum.
            Ring(compound is { } known ? Theme.Tyres[(int)known] : new SKColor(200, 204, 212), radius * 0.9f, band, w, w * 1.005f);
            b.Kind = SurfaceKind.Plain;
            if (!isNear)
            {
                // From further away, a single dark disc from the band to the hub, slightly hollow,
                // replaces the rim and spokes.
                Ring(new SKColor(28, 29, 33), band, 0, w, w * 0.86f);
                continue;
            }
            Ring(new SKColor(30, 30, 34), band, rim, w * 1.005f, w * 0.97f);
            Ring(new SKColor(150, 154, 162), rim, rim * 0.95f, w * 0.97f, w * 0.86f);
            if (plan.IsCovered)
            {
                // A dished cover, with the nut in the middle.
                (b.Kind, b.Gloss) = (SurfaceKind.Metal, 0.5f);
                // The cover bulges out from 0.86 to 0.97 of the half width and falls back to 0.82
                // at the hub, where the nut stands out again at 0.9.
                Ring(new SKColor(48, 50, 58), rim * 0.95f, rim * 0.5f, w * 0.86f, w * 0.97f);
                Ring(new SKColor(30, 31, 37), rim * 0.5f, rim * 0.2f, w * 0.97f, w * 0.82f);
                Ring(new SKColor(214, 186, 96), rim * 0.2f, 0, w * 0.9f, w * 0.92f);
                (b.Kind, b.Gloss) = (SurfaceKind.Plain, 0.22f);
            }
            else
            {
                // This dark disc lies behind the spokes, which sit at 0.84 of the half width, and
                // closes the gaps between them.
                Ring(new SKColor(22, 23, 27), rim * 0.95f, 0, w * 0.82f, w * 0.7f);
                // Three flat rings stand in for the spokes, each with one shade, taken at its
                // outer edge. They meet at 0.7 and 0.42 of the rim, so no gap shows.
                if (level == Blurred)
                    foreach (var (outer, inner) in new[] { (0.95f, 0.7f), (0.7f, 0.42f), (0.42f, 0f) }) Ring(BlurredSpokes(plan, rim * outer), rim * outer, rim * inner, w * 0.84f, w * 0.84f);
            }
            // The sign of side * w puts the spokes on this side of the wheel. The blurred level
            // gets none, as its rings already show them.
            if (level == 0) AddSpokes(b, plan, rim, side * w);

            void Ring(SKColor colour, float outer, float inner, float from, float to)
            {
                b.Color = colour;
                // The second side negates the heights and also swaps the two points. This way, the
                // profiles of both sides run in the same direction as the tread, from the lower
                // hub outwards and back in to the upper hub, which keeps their surfaces facing
                // outwards.
                if (side > 0) b.Lathe(default, [new(outer, from), new(inner, to)], sides);
                else b.Lathe(default, [new(inner, -to), new(outer, -from)], sides);
            }
        }
        // Smoothing comes after the last part and before the turn. The quarter turn around z then
        // moves the axle from y to x, as callers expect.
        b.Smooth(35);
        var turned = new MeshBuilder();
        turned.Add(b, Matrix4x4.CreateRotationZ(MathF.PI / 2));
        return turned.Build("wheel");
    }

    /// <summary>The colour of blurred spokes: the average of spokes and gaps, which is brighter near the hub.</summary>
    private static SKColor BlurredSpokes(WheelPlan plan, float radius)
    {
        // Spokes cover a share of count * width / (2 * pi * radius) of a circle around the hub.
        // The division by pi is done here and the one by 2 * radius below.
        var share = plan.Spokes * plan.SpokeWidth / MathF.PI;
        // The shade goes from 24 for gaps to 144 for solid metal, so it fits a byte. For a GT's
        // front wheel with 10 spokes, the three rings come to 45, 52 and 71 from the rim inwards.
        // The clamp matters near the hub, where the spokes would cover more than the whole circle.
        var shade = (byte)(24 + 120 * Math.Clamp(share / (2 * radius), 0, 1));
        return new(shade, shade, shade);
    }

    private static void AddSpokes(MeshBuilder b, WheelPlan plan, float rim, float at)
    {
        // Covered wheels have 0 spokes in their plan, so they get 10 dark blades on the cover
        // instead. This also keeps the division by the count below from meeting zero.
        var spokes = plan.IsCovered ? 10 : plan.Spokes;
        for (var i = 0; i < spokes; i++)
        {
            var spoke = new MeshBuilder { Color = plan.IsCovered ? new SKColor(24, 25, 30) : new SKColor(158, 162, 170), Kind = SurfaceKind.Metal, Gloss = 0.6f };
            // The blades sit at 0.925 of the half width, on the bulging cover, and the spokes at
            // 0.84, just in front of the dark disc. As at carries the sign of the side, one
            // formula serves both.
            if (plan.IsCovered) spoke.Box(new(rim * 0.72f, at * 0.925f, 0), new(rim * 0.34f, 0.012f, 0.014f));
            else spoke.Box(new(rim * 0.46f, at * 0.84f, 0), new(rim * 0.96f, 0.03f, plan.SpokeWidth));
            // Spokes are turned around y because the wheel hasn't been laid over yet. With 5 of
            // them, they stand 72 degrees apart.
            b.Add(spoke, Matrix4x4.CreateRotationY(MathF.Tau * i / spokes));
        }
    }
}
