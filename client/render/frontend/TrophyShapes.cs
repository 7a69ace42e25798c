/*
 * Derives each trophy from the position of its name in CupNames, its tier, which sets the height,
 * the stem's knots, the bowl's shape and the colour. Outline gives the profile, GetHandlePath
 * hangs a handle on points of that profile, and Build spins and sweeps both into one mesh on a
 * plinth. Outline and GetHandlePath measure heights from the top of the plinth; Build adds
 * PlinthHeight.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Builds the 3D models of the trophies, one for each tier. The higher the
/// tier, the taller the cup, the richer its stem and the finer its metal.
/// </summary>
public static class TrophyShapes
{
    /// <summary>The names of the cups, from the lowest tier to the highest.</summary>
    public static readonly string[] CupNames =
        ["CopperCup", "BronzeCup", "SteelCup", "SilverCup", "GoldCup", "GoldVase", "PlatinumVase"];

    /// <summary>
    /// In the order of CupNames and of the same length, because both are read with the same index.
    /// </summary>
    private static readonly SKColor[] MetalColours =
    [
        new(196, 118, 84), new(205, 142, 74), new(150, 160, 182), new(196, 202, 216), new(236, 184, 72),
        new(246, 190, 64), new(152, 180, 194)
    ];

    private const int CircleSegmentCount = 56;
    private const float PlinthRadius = .5f, PlinthHeight = .3f;

    /// <summary>
    /// IndexOf gives -1 for an unknown name, which becomes 0, so such a name gets the lowest cup
    /// instead of an exception.
    /// </summary>
    private static int Index(string name) => Math.Max(0, Array.IndexOf(CupNames, name));

    public static SKColor GetMetalColour(string name) => MetalColours[Index(name)];

    /// <summary>
    /// The outline of the cup above its plinth, as points of radius and height, from the bottom to the rim.
    /// </summary>
    public static Vector2[] Outline(string name)
    {
        var tier = Index(name);
        // From tier 0 to tier 6 the stem grows from .42 to .72 and the bowl from .82 to 1.12. The
        // last two tiers are narrower vases.
        var stemHeight = .42f + tier * .05f;
        var bowlHeight = .82f + tier * .05f;
        var width = tier >= 5 ? .44f : .56f;
        var points = new List<Vector2> { new(.4f, 0), new(.4f, .05f), new(.3f, .1f), new(.12f, .2f), new(.075f, .3f) };

        // The stem has one more knot for every second tier.
        var stemBulgeCount = 1 + tier / 2;
        for (var i = 0; i < stemBulgeCount; i++)
        {
            // Centres the knots in equal parts of the stem. Tier 2 has two knots on .52, at .43
            // and .69. Each swells from radius .07 to .145 and back.
            var stemBulgeCentreY = .3f + stemHeight * (i + .5f) / stemBulgeCount;
            for (var step = -2; step <= 2; step++)
                points.Add(new(.07f + .075f * MathF.Cos(step * MathF.PI / 4), stemBulgeCentreY + step * .022f));
        }
        var bowlBottom = .3f + stemHeight;
        for (var step = 0; step <= 14; step++)
        {
            var t = step / 14f;
            // A cup widens quickly and then ever more slowly up to the rim. A vase is widest at
            // about two thirds of its height, then narrows to .44 - .12 = .32.
            var radius = tier >= 5
                ? .08f + (width - .08f) * MathF.Pow(MathF.Sin(MathF.Min(1, t * 1.35f) * MathF.PI / 2), .8f)
                - .12f * MathF.Max(0, t - .62f) / .38f
                : .08f + (width - .08f) * MathF.Pow(t, .42f);
            points.Add(new(radius, bowlBottom + bowlHeight * t));
        }
        // The two lip points come after the 15 of the bowl. GetHandlePath counts from the end of
        // this list, so adding points here shifts its handles.
        var rimPoint = points[^1];
        points.Add(rimPoint + new Vector2(.045f, .02f));
        points.Add(rimPoint + new Vector2(.045f, .05f));
        return [.. points];
    }

    /// <summary>The middle line of the right handle, from the rim down to the bowl.</summary>
    public static Vector2[] GetHandlePath(string name)
    {
        var (outline, tier) = (Outline(name), Index(name));
        var rimPoint = outline[^3];
        // Bowl step 5 for a vase, step 6 for a cup, because ^3 is step 14.
        var low = outline[^(tier >= 5 ? 12 : 11)];
        var handleWidth = tier >= 5 ? .3f : .36f;
        return
        [
            .. Enumerable.Range(0, 19).Select(i =>
            {
                var t = i / 18f;
                var from = Vector2.Lerp(rimPoint - new Vector2(.03f, .1f), low, t);
                // At t = 1 the float sine is slightly below zero, and a fractional power of that
                // would be NaN; hence the Max. The second term lifts the upper half of the handle
                // and lowers the other.
                return from + new Vector2(handleWidth * MathF.Pow(MathF.Max(0, MathF.Sin(t * MathF.PI)), .7f),
                    .1f * MathF.Sin(t * MathF.PI * 2));
            })
        ];
    }

    public static Mesh Build(string name)
    {
        var outline = Array.ConvertAll(Outline(name), point => point + new Vector2(0, PlinthHeight));
        var cupMesh = new MeshBuilder { Surface = SurfaceKind.Metal, Gloss = .93f, Color = GetMetalColour(name) };
        var rimPoint = outline[^1];
        // Past the lip the profile turns inwards and down to the axis, .55 below the rim, which
        // makes the cup hollow.
        cupMesh.AddRoundShape(default, [
            .. outline, rimPoint - new Vector2(.03f, 0), rimPoint - new Vector2(.06f, .05f),
            new(rimPoint.X * .7f, rimPoint.Y - .45f), new(0, rimPoint.Y - .55f)
        ], CircleSegmentCount);
        var handlePath = Array.ConvertAll(GetHandlePath(name), point => point + new Vector2(0, PlinthHeight));
        foreach (var side in new[] { 1, -1 })
            AddTube(cupMesh, Array.ConvertAll(handlePath, point => new Vector3(point.X * side, point.Y, 0)), .034f);

        cupMesh.Surface = SurfaceKind.Plain;
        cupMesh.Color = new SKColor(34, 30, 40, 0);
        cupMesh.Gloss = .8f;
        cupMesh.AddRoundShape(default, [
            new(PlinthRadius, 0), new(PlinthRadius, PlinthHeight - .06f),
            new(PlinthRadius - .06f, PlinthHeight), new(0, PlinthHeight)
        ], CircleSegmentCount);
        // The handles' points have no normals of their own, so this waits until all shapes are
        // added.
        cupMesh.SmoothShading(50);
        return cupMesh.Build(name);
    }

    /// <summary>
    /// Sweeps a ring along the path and leaves the ends open. The path must lie in a plane of
    /// constant z, without repeated neighbours, or the normalised vectors become NaN.
    /// </summary>
    private static void AddTube(MeshBuilder to, Vector3[] path, float radius)
    {
        const int pointsPerRing = 10;
        var first = to.Count;
        for (var i = 0; i < path.Length; i++)
        {
            // Uses both neighbours for a smooth bend; the end points have only one. As the ring
            // follows from this direction, the mirrored handle keeps its faces outwards.
            var direction = Vector3.Normalize(path[Math.Min(i + 1, path.Length - 1)] - path[Math.Max(i - 1, 0)]);
            var acrossDirection = Vector3.Normalize(Vector3.Cross(direction, Vector3.UnitZ));
            for (var j = 0; j <= pointsPerRing; j++)
            {
                var (sin, cos) = MathF.SinCos(j * MathF.Tau / pointsPerRing);
                to.Point(path[i] + (acrossDirection * cos + Vector3.UnitZ * sin) * radius);
            }
        }
        for (var i = 0; i + 1 < path.Length; i++)
        for (var j = 0; j < pointsPerRing; j++)
        {
            // A ring has 11 points, the last on top of the first to close it. For i = 2 and j = 3,
            // a is first + 25 and b is first + 36.
            var a = first + i * (pointsPerRing + 1) + j;
            var b = a + pointsPerRing + 1;
            to.AddQuad(a, a + 1, b + 1, b);
        }
    }
}
