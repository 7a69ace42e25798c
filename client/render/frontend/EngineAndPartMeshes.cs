/*
 * Turns a kind of part, its colours and a variant number into a finished mesh made of simple
 * solids. CreateMesh picks one of the four public builders. Each starts a fresh MeshBuilder, adds
 * its pieces one after another and hands it to FinishMesh, which smooths, shades and builds it.
 * The builder carries the current surface, colour and gloss from one piece to the next, so the
 * order of the UseMetal and UsePaint calls matters as much as the pieces themselves. The solids
 * come mainly from Extrude, AddRing and AddTube. The only changing state that outlives a call is
 * the cache of shading.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Builds 3D models of engines and car parts for close views. They
/// are about a metre long and stand on the ground at the origin.
/// </summary>
public static class EngineAndPartMeshes
{
    /// <summary>
    /// The number of different shapes for each kind of part. The shape of a part changes every five levels.
    /// </summary>
    public const int ShapesPerCarPartType = 5;

    /// <summary>
    /// Holds the result of the ambient occlusion for each shape built so far, under a key such as
    /// "brakes 3". Entries are never removed, and a concurrent dictionary lets several threads
    /// build meshes at once.
    /// </summary>
    private static readonly System.Collections.Concurrent.ConcurrentDictionary<string, float[]> ShadingByShapeName =
        new();

    /// <summary>
    /// These have alpha 0, and the colours that callers pass in are also brought to alpha 0 before
    /// use, so that the pieces of a mesh agree in it.
    /// </summary>
    private static readonly SKColor Steel = new(190, 194, 206, 0),
        Iron = new(96, 100, 114, 0),
        Black = new(30, 31, 38, 0),
        Copper = new(206, 140, 92, 0),
        Gold = new(226, 180, 104, 0);

    /// <summary>
    /// A racing V6 with its turbo. The covers and the airbox have the first colour, the small details the second.
    /// </summary>
    public static Mesh Engine(SKColor first, SKColor second, int variant = 0)
    {
        var coverColour = first.WithAlpha(0);
        var trimColour = second.WithAlpha(0);
        var b = new MeshBuilder();

        AddCrankcase(b);
        // The sign mirrors the whole bank: -1 makes it lean towards negative x and 1 towards
        // positive x.
        foreach (var side in (ReadOnlySpan<int>)[-1, 1]) AddCylinderBank(b, side, coverColour, trimColour, variant);

        // Add the intake trumpets between the two banks of cylinders, below the airbox.
        UseMetal(b, Steel, .85f);
        // The three pairs stand at z = -.22, 0 and .22, the same depths at which AddCylinderBank
        // starts its exhaust pipes. Move both together.
        for (var i = 0; i < 3; i++)
            foreach (var x in (ReadOnlySpan<float>)[-.07f, .07f])
                b.AddRoundShape(new(x, .42f, -.22f + i * .22f), [new(.045f, 0), new(.038f, .1f), new(.058f, .17f)], 14);
        if (variant > 0) AddAirbox(b, coverColour, trimColour, variant);
        // These two rails set no surface, so they take what was used last: the steel of the
        // trumpets for variant 0, the trim paint for 1 to 4, and the black of the scoop from 5 on.
        foreach (var x in (ReadOnlySpan<float>)[-.2f, .2f])
            AddTube(b, [new(x, .6f, -.32f), new(x, .6f, .3f)], .016f, 8);

        // The simplest engine has no turbo.
        if (variant > 0) AddTurbo(b);
        // This has to run before AddHoses, because it ends with black paint and the first hose is
        // drawn in that paint.
        AddBeltDrive(b, trimColour);
        AddHoses(b, trimColour);
        return FinishMesh(b, "engine", variant);
    }

    /// <summary>Adds the crankcase with its ribs, sump and end plates.</summary>
    private static void AddCrankcase(MeshBuilder b)
    {
        UseMetal(b, Iron, .5f);
        Extrude(b,
        [
            new(-.2f, .1f), new(.2f, .1f), new(.27f, .2f), new(.27f, .32f), new(.16f, .42f), new(-.16f, .42f),
            new(-.27f, .32f), new(-.27f, .2f)
        ], -.36f, .36f);
        // The ribs are .56 wide and the block at most .54, so each rib stands out by .01 on both
        // sides. Only the colour changes here; the metal surface and the gloss of .5 stay as they
        // were set for the block.
        for (var i = 0; i < 7; i++) AddBox(b, Steel, new(0, .25f, -.33f + i * .11f), new(.56f, .1f, .02f));
        UseMetal(b, Black, .6f);
        Extrude(b, [new(-.16f, .02f), new(.16f, .02f), new(.2f, .1f), new(-.2f, .1f)], -.33f, .33f);
        UseMetal(b, Steel, .7f);
        // The end plates start exactly where the block ends, at z = .36 and -.36. They are wider
        // than it (.31 and .29 from the middle against .27), which leaves a visible rim.
        Extrude(b,
        [
            new(-.25f, .08f), new(.25f, .08f), new(.31f, .22f), new(.3f, .4f), new(.12f, .5f), new(-.12f, .5f),
            new(-.3f, .4f), new(-.31f, .22f)
        ], .36f, .4f);
        Extrude(b,
            [new(-.23f, .1f), new(.23f, .1f), new(.29f, .22f), new(.28f, .38f), new(-.28f, .38f), new(-.29f, .22f)],
            -.4f, -.36f);
    }

    /// <summary>Adds one bank of the V6: three cylinders that lean out by 38 degrees, and their exhaust.</summary>
    private static void AddCylinderBank(MeshBuilder b, int side, SKColor coverColour, SKColor trimColour, int variant)
    {
        var (sin, cos) = MathF.SinCos(38 * MathF.PI / 180 * side);
        // Turns a point from the bank's own upright frame into the engine's, by rotating it about
        // (0, .3). For side 1, At(0, .35) gives about (.215, .576): up along the bank becomes up
        // and outwards. Pieces of the bank can therefore be written as if it stood straight.
        Vector2 At(float x, float y) => new(cos * x + sin * y, .3f - sin * x + cos * y);
        UseMetal(b, Steel, .55f);
        Extrude(b, [At(-.1f, .04f), At(.1f, .04f), At(.1f, .26f), At(-.1f, .26f)], -.33f, .33f);
        // Four fins, each .015 thick and .045 apart, fill the heights .08 to .23 of a block that
        // runs from .04 to .26. They are .012 wider on each side and .01 longer at each end,
        // otherwise they would vanish inside it.
        for (var fin = 0; fin < 4; fin++)
            Extrude(b, [
                At(-.112f, .08f + fin * .045f), At(.112f, .08f + fin * .045f),
                At(.112f, .095f + fin * .045f), At(-.112f, .095f + fin * .045f)
            ], -.34f, .34f);
        UsePaint(b, coverColour, .9f);
        Extrude(b,
            [At(-.12f, .26f), At(.12f, .26f), At(.12f, .31f), At(.085f, .35f), At(-.085f, .35f), At(-.12f, .31f)],
            -.35f, .35f);
        UsePaint(b, trimColour, .8f);
        Extrude(b, [At(-.03f, .35f), At(.03f, .35f), At(.03f, .362f), At(-.03f, .362f)], -.3f, .3f);
        UseMetal(b, Steel, .9f);
        // The pattern "is var" always matches and only gives the rotated point a name. Each bolt
        // then runs .03 along (sin, cos), which is the direction in which the bank leans, so it
        // stands square to the cover.
        for (var i = 0; i < 4; i++)
            foreach (var x in (ReadOnlySpan<float>)[-.1f, .1f])
                if (At(x, .32f) is var boltPosition)
                    AddTube(b, [
                        new(boltPosition.X, boltPosition.Y, -.3f + i * .2f),
                        new(boltPosition.X + sin * .03f, boltPosition.Y + cos * .03f, -.3f + i * .2f)
                    ], .013f, 6);

        // Add the exhaust: three pipes that join into one.
        UseMetal(b, (variant % 4) switch { 0 => Iron, 1 => Copper, 2 => Steel, _ => Gold }, .75f);
        for (var i = 0; i < 3; i++)
        {
            var z = -.22f + i * .22f;
            var head = At(.11f * side, .19f);
            // The three pipes leave their cylinders at different depths but share the end point
            // (.44, .14, .36), mirrored for the other side. The wider pipe below starts a little
            // earlier, at z = .3, so it swallows their ends and hides the joint.
            AddTube(b, CreateCurvedPath(new(head.X, head.Y, z), new(head.X + .13f * side, head.Y - .02f, z),
                new(.47f * side, .2f, z + .1f), new(.44f * side, .14f, .36f)), .034f, 12);
        }
        AddTube(b,
            CreateCurvedPath(new(.44f * side, .14f, .3f), new(.44f * side, .13f, .44f), new(.36f * side, .2f, .52f),
                new(.15f * side, .3f, .55f)), .05f, 14);
    }

    /// <summary>Adds the airbox: long, short or in two halves. On the strongest engines it has a scoop.</summary>
    private static void AddAirbox(MeshBuilder b, SKColor coverColour, SKColor trimColour, int variant)
    {
        // The layout follows the remainder by three, so variant 4 is long like 1, variant 5 is
        // split like 2, and variant 3 is short. Each layout ends at z = .3, because that is where
        // the pipe from AddTurbo arrives. The black cover is for variant 2 alone, not for 5.
        ReadOnlySpan<(float From, float To)> airboxZRanges = (variant % 3) switch
        {
            1 => [(-.34f, .3f)], 2 => [(-.34f, -.06f), (.0f, .3f)], _ => [(-.24f, .3f)]
        };
        foreach (var (from, to) in airboxZRanges)
        {
            UsePaint(b, variant == 2 ? Black : coverColour, .92f);
            Extrude(b,
            [
                new(-.16f, .6f), new(.16f, .6f), new(.17f, .66f), new(.12f, .74f), new(.05f, .775f), new(-.05f, .775f),
                new(-.12f, .74f), new(-.17f, .66f)
            ], from, to);
            UsePaint(b, trimColour, .85f);
            // The stripes lie just above the sloping faces and run .005 past both ends of the box,
            // so that their end faces don't share a plane with those of the box.
            Extrude(b, [new(-.125f, .735f), new(-.09f, .757f), new(-.075f, .767f), new(-.11f, .745f)], from - .005f,
                to + .005f);
            Extrude(b, [new(.09f, .757f), new(.125f, .735f), new(.11f, .745f), new(.075f, .767f)], from - .005f,
                to + .005f);
        }
        if (variant >= 5)
        {
            UsePaint(b, coverColour, .92f);
            Extrude(b, [new(-.08f, .76f), new(.08f, .76f), new(.065f, .88f), new(-.065f, .88f)], -.2f, .12f);
            UsePaint(b, Black, .3f);
            // The dark mouth is a thin block around the front face of the scoop at z = -.2. It
            // sticks out by .01 and so covers that face without a real hole.
            Extrude(b, [new(-.055f, .79f), new(.055f, .79f), new(.045f, .865f), new(-.045f, .865f)], -.21f, -.19f);
        }
    }

    /// <summary>Adds the turbo at the back: its two spiral housings, and the pipe that feeds the airbox.</summary>
    private static void AddTurbo(MeshBuilder b)
    {
        UseMetal(b, Steel, .8f);
        AddSpiral(b, new(0, .34f, .56f), .13f, .062f);
        UseMetal(b, Black, .7f);
        AddSpiral(b, new(0, .34f, .7f), .11f, .05f);
        // AddSpiral puts back the colour it found, so this pipe is still the black metal of the
        // second housing. It ends at z = .3 and y = .68, at the back face of the airbox.
        AddTube(b, CreateCurvedPath(new(0, .34f, .74f), new(0, .36f, .9f), new(0, .68f, .78f), new(0, .68f, .3f)),
            .055f, 14);
    }

    private static void AddBeltDrive(MeshBuilder b, SKColor trimColour)
    {
        UseMetal(b, Black, .5f);
        // Each pulley is three discs of the same thickness, each smaller and .015 further forward
        // than the last. Their front faces lie at z = -.435, -.45 and -.465, so every smaller disc
        // shows in front of the larger one.
        foreach (var (x, y, radius) in (ReadOnlySpan<(float, float, float)>)
            [(0, .2f, .11f), (-.2f, .34f, .07f), (.2f, .34f, .07f), (0, .42f, .055f)])
        {
            UsePaint(b, Black, .4f);
            AddDisc(b, new(x, y, -.41f), radius, .05f);
            UseMetal(b, Steel, .9f);
            AddDisc(b, new(x, y, -.425f), radius * .72f, .05f);
            UsePaint(b, trimColour, .8f);
            AddDisc(b, new(x, y, -.44f), radius * .3f, .05f);
        }
        UsePaint(b, Black, .3f);
        // The points follow the rims of the pulleys listed above by hand, for example y = .478 for
        // the top one, whose rim is at .42 + .055. A pulley that moves or grows needs new points
        // here.
        AddTube(b, [
            new(-.07f, .11f, -.44f), new(-.265f, .32f, -.44f), new(-.22f, .405f, -.44f), new(0, .478f, -.44f),
            new(.22f, .405f, -.44f), new(.265f, .32f, -.44f), new(.07f, .11f, -.44f)
        ], .012f, 6);
    }

    private static void AddHoses(MeshBuilder b, SKColor trimColour)
    {
        AddTube(b,
            CreateCurvedPath(new(.1f, .42f, -.37f), new(.3f, .55f, -.46f), new(.36f, .5f, -.2f), new(.33f, .4f, .1f)),
            .016f, 8);
        UsePaint(b, trimColour, .5f);
        AddTube(b,
            CreateCurvedPath(new(-.1f, .42f, -.37f), new(-.3f, .56f, -.44f), new(-.37f, .5f, -.2f),
                new(-.33f, .42f, .05f)), .012f, 8);
    }

    /// <summary>A gearbox: two shafts with their gears, one pair for each speed.</summary>
    public static Mesh Gearbox(SKColor accentColour, int variant = 2)
    {
        var b = new MeshBuilder();
        UseMetal(b, Steel, .9f);
        AddTube(b, [new(0, .3f, -.52f), new(0, .3f, .56f)], .045f, 18);
        AddTube(b, [new(.4f, .3f, -.42f), new(.4f, .3f, .46f)], .04f, 18);
        // A better gearbox has more and thinner gears, of finer metal.
        var gearCount = 4 + variant;
        for (var i = 0; i < gearCount; i++)
        {
            // Runs from 0 for the first pair to 1 for the last. It needs at least two gears, which
            // the smallest variant, 0, meets with four.
            var share = i / (float)(gearCount - 1);
            var width = .42f / gearCount;
            var z = -.36f + .74f * share;
            // The large gear shrinks from .27 to .138 while its partner grows, as the two radii
            // add up to .385. The shafts are .4 apart and teeth reach .016 beyond the radius, so
            // the teeth of a pair overlap by .017.
            var largeRadius = .27f - .132f * share;
            var largeGearMetal = variant == 0 ? Iron : Steel;
            UseMetal(b, i == gearCount / 2 ? accentColour.WithAlpha(0) : largeGearMetal, .6f + variant * .08f);
            // The cast cuts the same fraction in both gears of a pair, so their teeth always add
            // up to 34: 22 and 12 at one end, 14 and 20 at the other.
            AddGear(b, new(0, .3f, z), largeRadius, 22 - (int)(8 * share), width, 0);
            var otherMetal = variant == 4 ? Black : Iron;
            UseMetal(b, i % 2 == 0 ? GetMetalOfVariant(variant) : otherMetal, .8f);
            AddGear(b, new(.4f, .3f, z), .385f - largeRadius, 12 + (int)(8 * share), width, .5f);
        }
        UseMetal(b, Iron, .6f);
        Extrude(b,
        [
            new(-.2f, .06f), new(.5f, .06f), new(.58f, .16f), new(.54f, .44f), new(.4f, .52f), new(-.06f, .56f),
            new(-.24f, .48f), new(-.28f, .16f)
        ], .52f, .57f);
        return FinishMesh(b, "gearbox", variant);
    }

    /// <summary>A brake: a drilled disc in its caliper.</summary>
    public static Mesh Brakes(SKColor accentColour, int variant = 2)
    {
        var b = new MeshBuilder();
        // The simplest disc is of iron, the best one of carbon. Better ones have more holes, which take more heat away.
        if (variant == 4)
            UsePaint(b, new SKColor(46, 47, 54, 0), .35f);
        else
            UseMetal(b, variant == 0 ? Iron : new SKColor(120, 122, 134, 0), .5f + .1f * variant);
        AddRing(b, new(0, .46f, 0), .25f, .44f, .05f + .01f * variant);
        UsePaint(b, Black, .2f);
        var holeCount = variant == 0 ? 0 : 10 + 10 * variant;
        for (var i = 0; i < holeCount; i++)
            foreach (var z in (ReadOnlySpan<float>)[-.037f, .037f])
            {
                var (sin, cos) = MathF.SinCos((i + (i % 2) * .1f) * MathF.Tau / holeCount);
                // The distance steps through .285, .322, .359 and .396 and then starts again,
                // which keeps the holes between the hub's edge at .26 and the disc's edge at .44.
                var distance = .285f + i % 4 * .037f;
                AddDisc(b, new(sin * distance, .46f + cos * distance, z), .011f, .004f);
            }
        UseMetal(b, variant >= 3 ? Gold : Steel, .9f);
        // The hub reaches .01 further out than the inner edge of the disc, which closes the gap
        // between them.
        AddRing(b, new(0, .46f, -.04f), .1f, .26f, .1f);
        UsePaint(b, accentColour.WithAlpha(0), .85f);
        AddRing(b, new(0, .46f, -.07f), .12f, .17f, .08f);
        for (var i = 0; i < 10; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 10);
            UseMetal(b, Steel, .95f);
            AddDisc(b, new(sin * .215f, .46f + cos * .215f, -.095f), .017f, .02f);
        }

        // Add the caliper, which reaches over the right edge of the disc.
        UsePaint(b, accentColour.WithAlpha(0), .92f);
        for (var i = 0; i < 12; i++)
        {
            // The caliper is a fan of 12 pieces of 6.6 degrees, from 28 to 107.2 degrees, measured
            // from straight up towards positive x. Each piece ends at the angle where the next
            // begins.
            var a = (28 + i * 6.6f) * MathF.PI / 180;
            var c = (28 + (i + 1) * 6.6f) * MathF.PI / 180;
            // The first and last pieces are .03 shorter at both edges, from .32 to .46 instead of
            // .29 to .49, which gives the caliper stepped ends.
            var innerRadius = .29f - (i is 0 or 11 ? -.03f : 0);
            var outerRadius = .49f - (i is 0 or 11 ? .03f : 0);
            // Each piece has a front cheek, a back cheek and a bridge. The bridge starts at radius
            // .45, just beyond the disc's .44, and the cheeks leave .1 between them for a disc
            // that is at most .09 thick.
            Extrude(b, [At(a, innerRadius), At(a, outerRadius), At(c, outerRadius), At(c, innerRadius)], -.13f, -.05f);
            Extrude(b, [At(a, innerRadius), At(a, outerRadius), At(c, outerRadius), At(c, innerRadius)], .05f, .13f);
            Extrude(b, [At(a, .45f), At(a, outerRadius), At(c, outerRadius), At(c, .45f)], -.05f, .05f);
        }
        // The angles are spread about the middle of the caliper, near 67 degrees, and must stay
        // within its 28 to 107 degrees.
        ReadOnlySpan<float> pistonAngles =
            variant switch { 0 => [67], 1 => [53, 81], 2 or 3 => [44, 67, 90], _ => [38, 57, 76, 95] };
        foreach (var degrees in pistonAngles)
        {
            var pistonPosition = At(degrees * MathF.PI / 180, .39f);
            UseMetal(b, Steel, .9f);
            AddDisc(b, new(pistonPosition.X, pistonPosition.Y, -.135f), .048f, .03f);
            UsePaint(b, Black, .5f);
            AddDisc(b, new(pistonPosition.X, pistonPosition.Y, -.15f), .028f, .03f);
        }
        return FinishMesh(b, "brakes", variant);

        static Vector2 At(float angle, float distance) =>
            new(MathF.Sin(angle) * distance, .46f + MathF.Cos(angle) * distance);
    }

    /// <summary>A suspension strut: a spring and a damper, with the damper's reservoir beside it.</summary>
    public static Mesh Suspension(SKColor accentColour, int variant = 2)
    {
        var b = new MeshBuilder();
        UseMetal(b, Steel, .92f);
        b.AddRoundShape(new(0, .12f, 0),
            [new(.085f, 0), new(.085f, .36f), new(.07f, .38f), new(.035f, .385f), new(.035f, .78f)], 24);
        UseMetal(b, Iron, .7f);
        b.AddRoundShape(new(0, .2f, 0), [new(.085f, 0), new(.15f, .005f), new(.15f, .03f), new(.085f, .035f)], 24);
        b.AddRoundShape(new(0, .84f, 0),
            [new(.035f, 0), new(.15f, .005f), new(.15f, .035f), new(.05f, .05f), new(.05f, .1f)], 24);
        UsePaint(b, accentColour.WithAlpha(0), .9f);
        var coilPath = new Vector3[190];
        for (var i = 0; i < coilPath.Length; i++)
        {
            // The spring has 5 turns at variant 0 and 8.2 at variant 4, always within the same
            // height. The wire gets thinner to match, from .028 to .02, so that neighbouring turns
            // don't touch: at variant 4 they are about .071 apart and .04 thick.
            var (sin, cos) = MathF.SinCos(i * MathF.Tau * (5 + variant * .8f) / coilPath.Length);
            coilPath[i] = new(cos * .125f, .245f + .585f * i / coilPath.Length, sin * .125f);
        }
        AddTube(b, coilPath, .028f - variant * .002f, 10);
        UseMetal(b, GetMetalOfVariant(variant), .85f);
        foreach (var y in (ReadOnlySpan<float>)[.07f, .98f])
        {
            AddRing(b, new(0, y, 0), .03f, .075f, .08f);
            UseMetal(b, Steel, .9f);
            AddDisc(b, new(0, y, 0), .034f, .12f);
        }
        // The simplest damper has no reservoir, the best one has two.
        if (variant == 0) return FinishMesh(b, "suspension", variant);
        // The second reservoir stands on the other side, at negative x. The one further down is
        // added for each variant from 1 up.
        if (variant == 4)
        {
            UseMetal(b, Gold, .9f);
            b.AddRoundShape(new(-.25f, .3f, 0),
                [new(0, 0), new(.04f, .01f), new(.046f, .03f), new(.046f, .3f), new(.03f, .32f), new(0, .325f)], 20);
            UsePaint(b, Black, .5f);
            AddTube(b,
                CreateCurvedPath(new(-.25f, .62f, 0), new(-.25f, .72f, 0), new(-.1f, .62f, .1f),
                    new(-.06f, .48f, .05f)), .014f, 8);
        }
        UseMetal(b, accentColour.WithAlpha(0), .85f);
        b.AddRoundShape(new(.26f, .2f, 0),
            [new(0, 0), new(.05f, .01f), new(.058f, .03f), new(.058f, .36f), new(.04f, .38f), new(0, .385f)], 20);
        UsePaint(b, Black, .5f);
        AddTube(b, CreateCurvedPath(new(.26f, .58f, 0), new(.26f, .7f, 0), new(.1f, .6f, .1f), new(.06f, .46f, .05f)),
            .016f, 8);
        return FinishMesh(b, "suspension", variant);
    }

    /// <summary>
    /// The engine gets its variant unchanged, because its rules work with remainders and
    /// thresholds. The others are clamped to 0 to 4, the range their sizes and counts are written
    /// for. Any kind not named here becomes a suspension, and the second colour only matters for
    /// the engine.
    /// </summary>
    public static Mesh CreateMesh(PartOrTrophy kind, SKColor first, SKColor second, int variant = 0) => kind switch
    {
        PartOrTrophy.Engine => Engine(first, second, variant),
        PartOrTrophy.Gearbox => Gearbox(first, Math.Clamp(variant, 0, ShapesPerCarPartType - 1)),
        PartOrTrophy.Brakes => Brakes(first, Math.Clamp(variant, 0, ShapesPerCarPartType - 1)),
        _ => Suspension(first, Math.Clamp(variant, 0, ShapesPerCarPartType - 1)),
    };

    // ---- Pieces ----

    private static SKColor GetMetalOfVariant(int variant) => variant switch
    {
        >= 3 => Gold,
        >= 1 => Copper,
        _ => Iron,
    };

    /// <summary>
    /// Stays in force for all later pieces until the next call, or until something sets the colour
    /// alone, as AddBox does.
    /// </summary>
    private static void UseMetal(MeshBuilder b, SKColor colour, float gloss)
    {
        b.Surface = SurfaceKind.Metal;
        b.Color = colour;
        b.Gloss = gloss;
    }

    private static void UsePaint(MeshBuilder b, SKColor colour, float gloss)
    {
        b.Surface = SurfaceKind.Plain;
        b.Color = colour;
        b.Gloss = gloss;
    }

    private static Mesh FinishMesh(MeshBuilder b, string name, int variant)
    {
        // Smoothing comes before the shading in both branches below, so that stored and new
        // shading belong to the same points.
        b.SmoothShading(32);

        // The shading takes longest to calculate. It doesn't depend on
        // the colours, so it is only calculated once for each shape.
        var shapeName = $"{name} {variant}";
        // Stored shading only fits a mesh with the same points in the same order. The geometry may
        // therefore depend on the name and variant but never on a colour; anything else that
        // changes the shape must go into the key. Two threads that both miss will both calculate,
        // and the later result stays.
        if (ShadingByShapeName.TryGetValue(shapeName, out var shading))
            b.Darken(shading);
        else
            ShadingByShapeName[shapeName] = b.BakeAmbientOcclusion(.22f, lightBlockedByGround: .3f, rayCount: 20);
        return b.Build(name);
    }

    private static void AddBox(MeshBuilder b, SKColor colour, Vector3 centre, Vector3 size)
    {
        b.Color = colour;
        b.AddBox(centre, size);
    }

    /// <summary>Extrudes a shape in x and y along z. Its points may be listed clockwise or anticlockwise.</summary>
    private static void Extrude(MeshBuilder b, ReadOnlySpan<Vector2> shape, float from, float to)
    {
        // Adds up to twice the signed area, which is positive for an anticlockwise outline. The
        // unit square listed anticlockwise gives 2, and listed clockwise -2.
        var area = 0f;
        for (var i = 0; i < shape.Length; i++)
        {
            var (p, q) = (shape[i], shape[(i + 1) % shape.Length]);
            area += p.X * q.Y - q.X * p.Y;
        }
        var shapeCentre = Vector2.Zero;
        // The caps are fans of triangles around the average of the points, so that point must see
        // every edge of the outline. Shapes with deep notches would get overlapping triangles.
        foreach (var point in shape) shapeCentre += point / shape.Length;
        for (var i = 0; i < shape.Length; i++)
        {
            // Swapping the ends of each edge makes a clockwise outline run anticlockwise, so the
            // faces look outwards either way. This also relies on "from" being smaller than "to";
            // the other order would turn the solid inside out.
            var (p, q) = area > 0
                ? (shape[i], shape[(i + 1) % shape.Length])
                : (shape[(i + 1) % shape.Length], shape[i]);
            b.AddQuad(b.Point(new(p, from)), b.Point(new(q, from)), b.Point(new(q, to)), b.Point(new(p, to)));
            b.AddTriangle(b.Point(new(shapeCentre, from)), b.Point(new(q, from)), b.Point(new(p, from)));
            b.AddTriangle(b.Point(new(shapeCentre, to)), b.Point(new(p, to)), b.Point(new(q, to)));
        }
    }

    private static void AddDisc(MeshBuilder b, Vector3 centre, float radius, float thickness)
    {
        // Small discs such as bolts and holes make do with 10 sides, which saves points where the
        // corners are hardly seen.
        var sideCount = radius > .05f ? 30 : 10;
        Span<Vector2> circle = stackalloc Vector2[sideCount];
        for (var i = 0; i < sideCount; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / sideCount);
            circle[i] = new(centre.X + cos * radius, centre.Y + sin * radius);
        }
        Extrude(b, circle, centre.Z - thickness / 2, centre.Z + thickness / 2);
    }

    private static void AddRing(MeshBuilder b, Vector3 centre, float innerRadius, float outerRadius,
        float thicknessAlongZ)
    {
        const int sideCount = 60;
        for (var i = 0; i < sideCount; i++)
        {
            var ((startSin, startCos), (endSin, endCos)) = (MathF.SinCos(i * MathF.Tau / sideCount),
                MathF.SinCos((i + 1) * MathF.Tau / sideCount));

            Vector3 P(float sin, float cos, float distance, float z) =>
                centre + new Vector3(cos * distance, sin * distance, z);

            var halfThickness = thicknessAlongZ / 2;
            // Four faces close each segment: the outer wall, the inner wall, the front and the
            // back. The inner wall and the back list start and end the other way round, because
            // they face the opposite way.
            AddFace(P(startSin, startCos, outerRadius, -halfThickness), P(endSin, endCos, outerRadius, -halfThickness),
                P(endSin, endCos, outerRadius, halfThickness), P(startSin, startCos, outerRadius, halfThickness));
            AddFace(P(endSin, endCos, innerRadius, -halfThickness), P(startSin, startCos, innerRadius, -halfThickness),
                P(startSin, startCos, innerRadius, halfThickness), P(endSin, endCos, innerRadius, halfThickness));
            AddFace(P(startSin, startCos, innerRadius, -halfThickness), P(endSin, endCos, innerRadius, -halfThickness),
                P(endSin, endCos, outerRadius, -halfThickness), P(startSin, startCos, outerRadius, -halfThickness));
            AddFace(P(endSin, endCos, innerRadius, halfThickness), P(startSin, startCos, innerRadius, halfThickness),
                P(startSin, startCos, outerRadius, halfThickness), P(endSin, endCos, outerRadius, halfThickness));
        }

        void AddFace(Vector3 p, Vector3 q, Vector3 r, Vector3 s) =>
            b.AddQuad(b.Point(p), b.Point(q), b.Point(r), b.Point(s));
    }

    private static void AddGear(MeshBuilder b, Vector3 centre, float radius, int toothCount, float thickness,
        float rotationInTeeth)
    {
        Span<Vector2> outline = stackalloc Vector2[toothCount * 4];
        for (var i = 0; i < outline.Length; i++)
        {
            var (sin, cos) = MathF.SinCos((i + rotationInTeeth * 4) * MathF.Tau / outline.Length);
            // Every tooth has four points: low, high, high, low. Half a tooth of rotation thus
            // shifts the outline by two points.
            var distance = radius + (i % 4 is 1 or 2 ? .016f : -.016f);
            outline[i] = new(centre.X + cos * distance, centre.Y + sin * distance);
        }
        Extrude(b, outline, centre.Z - thickness / 2, centre.Z + thickness / 2);
        // AddRing draws with the builder's current colour, so the gear's own colour is kept aside
        // and put back for the caller. The ring is .008 thicker than the gear and shows by .004 on
        // each face.
        var colour = b.Color;
        b.Color = Iron;
        AddRing(b, centre, radius * .42f, radius * .74f, thickness + .008f);
        b.Color = colour;
    }

    /// <summary>Adds a pipe that winds round the z axis and gets wider: the housing of a turbo.</summary>
    private static void AddSpiral(MeshBuilder b, Vector3 centre, float radius, float width)
    {
        const int steps = 40, pointsPerRing = 12;
        var first = b.Count;
        for (var i = 0; i <= steps; i++)
        {
            // Slightly more than a full turn, so that the wide end of the pipe overlaps its narrow
            // start.
            var (sin, cos) = MathF.SinCos(i * MathF.Tau * 1.02f / steps);
            var pipeRadius = width * (.45f + .55f * i / steps);
            var outwardDirection = new Vector3(cos, sin, 0);
            for (var j = 0; j <= pointsPerRing; j++)
            {
                var (s, c) = MathF.SinCos(j * MathF.Tau / pointsPerRing);
                // The inner edge stays at radius - width while the pipe widens outwards. With .13
                // and .062 it lies at .068, and the outer edge grows from about .124 to .192.
                b.Point(centre + outwardDirection * (radius - width + pipeRadius)
                    + (outwardDirection * c + Vector3.UnitZ * s) * pipeRadius);
            }
        }
        ConnectRings(b, first, steps, pointsPerRing);
        AddDisc(b, centre, radius - width * .3f, width * 1.1f);
        var colour = b.Color;
        b.Color = Black;
        AddDisc(b, centre, radius * .36f, width * 2.3f);
        b.Color = colour;
    }

    /// <summary>
    /// Samples a cubic Bézier curve at 17 points. The path starts exactly at a and ends exactly at
    /// d, while b and c only pull it towards them; halfway, the four weigh 1/8, 3/8, 3/8 and 1/8.
    /// </summary>
    private static Vector3[] CreateCurvedPath(Vector3 a, Vector3 b, Vector3 c, Vector3 d) =>
    [
        .. Enumerable.Range(0, 17).Select(i =>
        {
            var (t, u) = (i / 16f, 1 - i / 16f);
            return a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t);
        })
    ];

    /// <summary>
    /// Needs a path of at least two points, and the neighbours of a point must not coincide,
    /// because a direction of length zero can't be normalized.
    /// </summary>
    private static void AddTube(MeshBuilder b, Vector3[] path, float radius, int pointsPerRing)
    {
        var first = b.Count;
        var side = default(Vector3);
        for (var i = 0; i < path.Length; i++)
        {
            // An inner point takes the direction between its two neighbours, which shares a bend
            // evenly between both sides. The first and last points have one neighbour and use that
            // piece alone.
            var direction = Vector3.Normalize(path[Math.Min(i + 1, path.Length - 1)] - path[Math.Max(i - 1, 0)]);
            // Each ring of points starts at the same side as the one
            // before, because otherwise the surface would be twisted.
            if (side == default)
                side = Vector3.Cross(direction, MathF.Abs(direction.Y) < .9f ? Vector3.UnitY : Vector3.UnitX);
            else
                side -= direction * Vector3.Dot(side, direction);
            side = Vector3.Normalize(side);
            var up = Vector3.Cross(direction, side);
            // The last point of a ring repeats the place of the first, so ConnectRings never has
            // to wrap round to the start.
            for (var j = 0; j <= pointsPerRing; j++)
            {
                var (sin, cos) = MathF.SinCos(j * MathF.Tau / pointsPerRing);
                b.Point(path[i] + (side * cos + up * sin) * radius);
            }
        }
        ConnectRings(b, first, path.Length - 1, pointsPerRing);
        // The caps reuse the points of the first and last ring. Their triangles run in opposite
        // directions, so that both face away from the pipe.
        foreach (var (end, back) in ((int, bool)[])[(0, true), (path.Length - 1, false)])
        {
            var endCentreVertex = b.Point(path[end]);
            for (var j = 0; j < pointsPerRing; j++)
            {
                var p = first + end * (pointsPerRing + 1) + j;
                var q = first + end * (pointsPerRing + 1) + j + 1;
                b.AddTriangle(endCentreVertex, back ? q : p, back ? p : q);
            }
        }
    }

    /// <summary>
    /// Expects steps + 1 rings stored one after another from "first", each with pointsPerRing + 1
    /// points and nothing in between. With 12 points per ring, the first quad joins points 0, 1, 14
    /// and 13.
    /// </summary>
    private static void ConnectRings(MeshBuilder b, int first, int steps, int pointsPerRing)
    {
        for (var i = 0; i < steps; i++)
        for (var j = 0; j < pointsPerRing; j++)
        {
            var a = first + i * (pointsPerRing + 1) + j;
            b.AddQuad(a, a + 1, a + pointsPerRing + 2, a + pointsPerRing + 1);
        }
    }
}
