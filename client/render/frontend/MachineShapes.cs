/*
 * Builds meshes of an engine, a gearbox, a brake and a spring with damper out of simple solids,
 * with a variant number that changes their shape and metals. Of picks the method for a kind of
 * machine; that method fills a new MeshBuilder through the piece methods and ends in Finish, which
 * smooths, shades and builds the mesh. Metal and Plain set the builder's paint, which stays until
 * it is set again, so the order of calls matters. Disc, Gear, Tube and Spiral work out points and
 * pass them on to Extrude, Ring or Skin. Calls share the shading kept in Shades.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>Models of engines and car parts for close views: about a metre long, standing on the ground round the origin.</summary>
public static class MachineShapes
{
    /// <summary>The number of shapes for each kind of part. A part gets a new one every five levels.</summary>
    public const int PartLooks = 5;

    /// <summary>
    /// Shading by "name variant", such as "engine 3". An entry is used again for a mesh in other
    /// colours, so the geometry may depend on the name and the variant but not on a colour.
    /// </summary>
    private static readonly System.Collections.Concurrent.ConcurrentDictionary<string, float[]> Shades = new();

    private static readonly SKColor Steel = new(190, 194, 206, 0), Iron = new(96, 100, 114, 0), Black = new(30, 31, 38, 0), Copper = new(206, 140, 92, 0), Gold = new(226, 180, 104, 0);

    /// <summary>A racing V6 with its turbo. The covers and the airbox have the first colour, the small details the second.</summary>
    public static Mesh Engine(SKColor first, SKColor second, int variant = 0)
    {
        // The caller's alpha is dropped, so that these colours have alpha 0 like the fixed metals
        // above.
        var (cover, trim) = (first.WithAlpha(0), second.WithAlpha(0));
        var b = new MeshBuilder();

        Crankcase(b);
        foreach (var side in (ReadOnlySpan<int>)[-1, 1]) Bank(b, side, cover, trim, variant);

        // The intake trumpets stand between the two banks of cylinders, below the airbox.
        Metal(b, Steel, .85f);
        // The trumpets stand at z -.22, 0 and .22, in line with the exhaust pipes in Bank. They
        // end at y .42 + .17 = .59, just below the airbox, which starts at .6.
        for (var i = 0; i < 3; i++)
            foreach (var x in (ReadOnlySpan<float>)[-.07f, .07f]) b.Lathe(new(x, .42f, -.22f + i * .22f), [new(.045f, 0), new(.038f, .1f), new(.058f, .17f)], 14);
        if (variant > 0) Airbox(b, cover, trim, variant);
        foreach (var x in (ReadOnlySpan<float>)[-.2f, .2f]) Tube(b, [new(x, .6f, -.32f), new(x, .6f, .3f)], .016f, 8);

        // The simplest engine has no turbo.
        if (variant > 0) Turbo(b);
        // Hoses must come directly after BeltDrive, because its first hose takes the paint that
        // BeltDrive leaves.
        BeltDrive(b, trim);
        Hoses(b, trim);
        return Finish(b, "engine", variant);
    }

    /// <summary>Adds the crankcase with its ribs, sump and end plates.</summary>
    private static void Crankcase(MeshBuilder b)
    {
        Metal(b, Iron, .5f);
        Extrude(b, [new(-.2f, .1f), new(.2f, .1f), new(.27f, .2f), new(.27f, .32f), new(.16f, .42f), new(-.16f, .42f), new(-.27f, .32f), new(-.27f, .2f)], -.36f, .36f);
        // Seven ribs from z -.33 to .33. They are .56 wide against .54 for the crankcase, so they
        // stand out at its sides. Box changes the colour only, so they keep the gloss set for the
        // iron.
        for (var i = 0; i < 7; i++) Box(b, Steel, new(0, .25f, -.33f + i * .11f), new(.56f, .1f, .02f));
        Metal(b, Black, .6f);
        Extrude(b, [new(-.16f, .02f), new(.16f, .02f), new(.2f, .1f), new(-.2f, .1f)], -.33f, .33f);
        Metal(b, Steel, .7f);
        // The end plates start exactly where the crankcase stops, at z .36 and -.36. If its length
        // changes, they must move with it.
        Extrude(b, [new(-.25f, .08f), new(.25f, .08f), new(.31f, .22f), new(.3f, .4f), new(.12f, .5f), new(-.12f, .5f), new(-.3f, .4f), new(-.31f, .22f)], .36f, .4f);
        Extrude(b, [new(-.23f, .1f), new(.23f, .1f), new(.29f, .22f), new(.28f, .38f), new(-.28f, .38f), new(-.29f, .22f)], -.4f, -.36f);
    }

    /// <summary>Adds one bank of the V6: three cylinders that lean out by 38 degrees, and their exhaust.</summary>
    private static void Bank(MeshBuilder b, int side, SKColor cover, SKColor trim, int variant)
    {
        // The sign of side goes into sin but not into cos, so the two banks lean opposite ways and
        // are mirror images.
        var (sin, cos) = MathF.SinCos(38 * MathF.PI / 180 * side);
        // Turns a point of the upright bank round (0, .3) and so leans it outwards. For side 1,
        // At(0, .35) gives about (.215, .576); for side -1 the x is -.215.
        Vector2 At(float x, float y) => new(cos * x + sin * y, .3f - sin * x + cos * y);
        Metal(b, Steel, .55f);
        Extrude(b, [At(-.1f, .04f), At(.1f, .04f), At(.1f, .26f), At(-.1f, .26f)], -.33f, .33f);
        // The fins are .012 wider on each side than the block and .01 longer at each end, so they
        // show as ridges.
        for (var fin = 0; fin < 4; fin++) Extrude(b, [At(-.112f, .08f + fin * .045f), At(.112f, .08f + fin * .045f), At(.112f, .095f + fin * .045f), At(-.112f, .095f + fin * .045f)], -.34f, .34f);
        Plain(b, cover, .9f);
        Extrude(b, [At(-.12f, .26f), At(.12f, .26f), At(.12f, .31f), At(.085f, .35f), At(-.085f, .35f), At(-.12f, .31f)], -.35f, .35f);
        Plain(b, trim, .8f);
        Extrude(b, [At(-.03f, .35f), At(.03f, .35f), At(.03f, .362f), At(-.03f, .362f)], -.3f, .3f);
        Metal(b, Steel, .9f);
        // Bolts at z -.3, -.1, .1 and .3, pointing along the lean of the bank. They start at .32,
        // inside the cover, whose slope is at about .333 there, and end at .35, so only the heads
        // show. The pattern "is var bolt" always matches and just names the point.
        for (var i = 0; i < 4; i++)
            foreach (var x in (ReadOnlySpan<float>)[-.1f, .1f])
                if (At(x, .32f) is var bolt) Tube(b, [new(bolt.X, bolt.Y, -.3f + i * .2f), new(bolt.X + sin * .03f, bolt.Y + cos * .03f, -.3f + i * .2f)], .013f, 6);

        // The exhaust: three pipes that join into one.
        Metal(b, (variant % 4) switch { 0 => Iron, 1 => Copper, 2 => Steel, _ => Gold }, .75f);
        for (var i = 0; i < 3; i++)
        {
            var z = -.22f + i * .22f;
            // Multiplying by side puts the port on the outer face of either bank: about (.204,
            // .382) on the right, and the same with a negative x on the left.
            var head = At(.11f * side, .19f);
            // The three pipes of a bank end at the same point, (.44, .14, .36) on the right. Only
            // their starts differ.
            Tube(b, Bend(new(head.X, head.Y, z), new(head.X + .13f * side, head.Y - .02f, z), new(.47f * side, .2f, z + .1f), new(.44f * side, .14f, .36f)), .034f, 12);
        }
        // The joined pipe starts at z .3, ahead of the meeting point at .36, and is thicker, .05
        // against .034, so the ends of the three pipes are hidden inside it.
        Tube(b, Bend(new(.44f * side, .14f, .3f), new(.44f * side, .13f, .44f), new(.36f * side, .2f, .52f), new(.15f * side, .3f, .55f)), .05f, 14);
    }

    /// <summary>Adds the airbox: long, short or in two halves. On the strongest engines it has a scoop.</summary>
    private static void Airbox(MeshBuilder b, SKColor cover, SKColor trim, int variant)
    {
        // The remainder makes the forms repeat: variant 4 is long like 1, 5 is in halves like 2,
        // and 3 is short. The last box ends at z .3 in each form, because the pipe from the turbo
        // arrives there.
        ReadOnlySpan<(float From, float To)> boxes = (variant % 3) switch { 1 => [(-.34f, .3f)], 2 => [(-.34f, -.06f), (.0f, .3f)], _ => [(-.24f, .3f)] };
        foreach (var (from, to) in boxes)
        {
            // The paint is set again for each box, because the stripes below change it.
            Plain(b, variant == 2 ? Black : cover, .92f);
            Extrude(b, [new(-.16f, .6f), new(.16f, .6f), new(.17f, .66f), new(.12f, .74f), new(.05f, .775f), new(-.05f, .775f), new(-.12f, .74f), new(-.17f, .66f)], from, to);
            Plain(b, trim, .85f);
            // A thin stripe along the sloping shoulder. It runs .005 past both ends of the box, so
            // that its end faces do not coincide with those of the box.
            Extrude(b, [new(-.125f, .735f), new(-.09f, .757f), new(-.075f, .767f), new(-.11f, .745f)], from - .005f, to + .005f);
            Extrude(b, [new(.09f, .757f), new(.125f, .735f), new(.11f, .745f), new(.075f, .767f)], from - .005f, to + .005f);
        }
        if (variant >= 5)
        {
            Plain(b, cover, .92f);
            // The scoop starts at y .76, below the top of the airbox at .775, so no gap shows
            // between them.
            Extrude(b, [new(-.08f, .76f), new(.08f, .76f), new(.065f, .88f), new(-.065f, .88f)], -.2f, .12f);
            Plain(b, Black, .3f);
            // A dark plate that stands .01 in front of the scoop looks like its opening; nothing
            // is cut out.
            Extrude(b, [new(-.055f, .79f), new(.055f, .79f), new(.045f, .865f), new(-.045f, .865f)], -.21f, -.19f);
        }
    }

    /// <summary>Adds the turbo at the back: its two spiral housings, and the pipe that feeds the airbox.</summary>
    private static void Turbo(MeshBuilder b)
    {
        Metal(b, Steel, .8f);
        Spiral(b, new(0, .34f, .56f), .13f, .062f);
        Metal(b, Black, .7f);
        Spiral(b, new(0, .34f, .7f), .11f, .05f);
        // The pipe leaves the rear housing, turns up and runs forward to z .3 at height .68, the
        // middle of the airbox's end face.
        Tube(b, Bend(new(0, .34f, .74f), new(0, .36f, .9f), new(0, .68f, .78f), new(0, .68f, .3f)), .055f, 14);
    }

    private static void BeltDrive(MeshBuilder b, SKColor trim)
    {
        Metal(b, Black, .5f);
        // Each pulley is three discs of equal thickness and shrinking radius. Each lies .015
        // further forward than the last, so all three can be seen from the front.
        foreach (var (x, y, radius) in (ReadOnlySpan<(float, float, float)>)[(0, .2f, .11f), (-.2f, .34f, .07f), (.2f, .34f, .07f), (0, .42f, .055f)])
        {
            Plain(b, Black, .4f);
            Disc(b, new(x, y, -.41f), radius, .05f);
            Metal(b, Steel, .9f);
            Disc(b, new(x, y, -.425f), radius * .72f, .05f);
            Plain(b, trim, .8f);
            Disc(b, new(x, y, -.44f), radius * .3f, .05f);
        }
        Plain(b, Black, .3f);
        // The belt runs just outside the pulleys: over the top one it is at .478, and that pulley
        // reaches .42 + .055 = .475. Moving a pulley means moving these points too.
        Tube(b, [new(-.07f, .11f, -.44f), new(-.265f, .32f, -.44f), new(-.22f, .405f, -.44f), new(0, .478f, -.44f), new(.22f, .405f, -.44f), new(.265f, .32f, -.44f), new(.07f, .11f, -.44f)], .012f, 6);
    }

    /// <summary>
    /// Adds two hoses from the front plate along the sides. The first sets no paint and so takes
    /// the black that BeltDrive set last.
    /// </summary>
    private static void Hoses(MeshBuilder b, SKColor trim)
    {
        Tube(b, Bend(new(.1f, .42f, -.37f), new(.3f, .55f, -.46f), new(.36f, .5f, -.2f), new(.33f, .4f, .1f)), .016f, 8);
        Plain(b, trim, .5f);
        Tube(b, Bend(new(-.1f, .42f, -.37f), new(-.3f, .56f, -.44f), new(-.37f, .5f, -.2f), new(-.33f, .42f, .05f)), .012f, 8);
    }

    /// <summary>Two shafts and their gears, one pair per speed.</summary>
    public static Mesh Gearbox(SKColor accent, int variant = 2)
    {
        var b = new MeshBuilder();
        Metal(b, Steel, .9f);
        Tube(b, [new(0, .3f, -.52f), new(0, .3f, .56f)], .045f, 18);
        Tube(b, [new(.4f, .3f, -.42f), new(.4f, .3f, .46f)], .04f, 18);
        // A better gearbox has more and thinner gears, of finer metal.
        var gears = 4 + variant;
        for (var i = 0; i < gears; i++)
        {
            // The value at runs from 0 for the first gear to 1 for the last. Six gears are .07
            // wide and about .148 apart, so neighbours on a shaft do not touch.
            var (at, width) = (i / (float)(gears - 1), .42f / gears);
            // The gears on the main shaft shrink from .27 to .138, while their partners grow from
            // .115 to .247.
            var (z, large) = (-.36f + .74f * at, .27f - .132f * at);
            // The accent colour goes to the middle gear alone. The other gears on this shaft are
            // iron for variant 0 and steel above that.
            Metal(b, i == gears / 2 ? accent.WithAlpha(0) : variant == 0 ? Iron : Steel, .6f + variant * .08f);
            Gear(b, new(0, .3f, z), large, 22 - (int)(8 * at), width, 0);
            Metal(b, i % 2 == 0 ? variant >= 3 ? Gold : variant >= 1 ? Copper : Iron : variant == 4 ? Black : Iron, .8f);
            // The two radii always add up to .385 and the shafts are .4 apart. Teeth reach .016
            // beyond each radius, so the pair overlaps by .017 and meshes. The partner is turned
            // by half a tooth.
            Gear(b, new(.4f, .3f, z), .385f - large, 12 + (int)(8 * at), width, .5f);
        }
        Metal(b, Iron, .6f);
        Extrude(b, [new(-.2f, .06f), new(.5f, .06f), new(.58f, .16f), new(.54f, .44f), new(.4f, .52f), new(-.06f, .56f), new(-.24f, .48f), new(-.28f, .16f)], .52f, .57f);
        return Finish(b, "gearbox", variant);
    }

    /// <summary>A drilled disc in its caliper.</summary>
    public static Mesh Brakes(SKColor accent, int variant = 2)
    {
        var b = new MeshBuilder();
        // The simplest disc is of iron, the best one of carbon. Better ones have more holes, which take more heat away.
        if (variant == 4) Plain(b, new SKColor(46, 47, 54, 0), .35f);
        else Metal(b, variant == 0 ? Iron : new SKColor(120, 122, 134, 0), .5f + .1f * variant);
        // The disc gets thicker with the variant, from .05 to .09. Half of that, at most .045,
        // must stay below the .05 where the caliper's halves begin.
        Ring(b, new(0, .46f, 0), .25f, .44f, .05f + .01f * variant);
        Plain(b, Black, .2f);
        // From 20 to 50 holes. They are small black discs; nothing is cut out of the ring.
        var holes = variant == 0 ? 0 : 10 + 10 * variant;
        for (var i = 0; i < holes; i++)
            foreach (var z in (ReadOnlySpan<float>)[-.037f, .037f])
            {
                // Every second hole is moved on by a tenth of a step, so that the pattern is less
                // even.
                var (sin, cos) = MathF.SinCos((i + (i % 2) * .1f) * MathF.Tau / holes);
                // The holes lie on four circles in turn, at .285, .322, .359 and .396, between the
                // disc's edges at .25 and .44.
                var far = .285f + i % 4 * .037f;
                Disc(b, new(sin * far, .46f + cos * far, z), .011f, .004f);
            }
        Metal(b, variant >= 3 ? Gold : Steel, .9f);
        // The hub reaches out to .26 and the disc starts at .25, so the two overlap and leave no
        // gap.
        Ring(b, new(0, .46f, -.04f), .1f, .26f, .1f);
        Plain(b, accent.WithAlpha(0), .85f);
        Ring(b, new(0, .46f, -.07f), .12f, .17f, .08f);
        for (var i = 0; i < 10; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 10);
            Metal(b, Steel, .95f);
            Disc(b, new(sin * .215f, .46f + cos * .215f, -.095f), .017f, .02f);
        }

        // The caliper reaches over the rim at the right.
        Plain(b, accent.WithAlpha(0), .92f);
        // Twelve pieces of 6.6 degrees cover the arc from 28 to 107.2 degrees. The arc is built in
        // pieces because Extrude fills a shape from its middle, which fails for a long curved one.
        for (var i = 0; i < 12; i++)
        {
            var (a, c) = ((28 + i * 6.6f) * MathF.PI / 180, (28 + (i + 1) * 6.6f) * MathF.PI / 180);
            // The first and last piece are narrower, from .32 to .46 in place of .29 to .49, which
            // tapers the ends of the caliper.
            var (inner, outer) = (.29f - (i is 0 or 11 ? -.03f : 0), .49f - (i is 0 or 11 ? .03f : 0));
            Extrude(b, [At(a, inner), At(a, outer), At(c, outer), At(c, inner)], -.13f, -.05f);
            Extrude(b, [At(a, inner), At(a, outer), At(c, outer), At(c, inner)], .05f, .13f);
            // The bridge between the two halves starts at .45, just beyond the disc's edge at .44.
            Extrude(b, [At(a, .45f), At(a, outer), At(c, outer), At(c, .45f)], -.05f, .05f);
        }
        // Angles in degrees, spread about the middle of the caliper's arc. Keep them between 28
        // and 107, or the pistons leave the caliper.
        ReadOnlySpan<float> pistons = variant switch { 0 => [67], 1 => [53, 81], 2 or 3 => [44, 67, 90], _ => [38, 57, 76, 95] };
        foreach (var degrees in pistons)
        {
            var at = At(degrees * MathF.PI / 180, .39f);
            Metal(b, Steel, .9f);
            Disc(b, new(at.X, at.Y, -.135f), .048f, .03f);
            Plain(b, Black, .5f);
            Disc(b, new(at.X, at.Y, -.15f), .028f, .03f);
        }
        return Finish(b, "brakes", variant);

        // The angle is counted from the top towards the right: 0 is straight above the centre and
        // 90 degrees gives (far, .46).
        static Vector2 At(float angle, float far) => new(MathF.Sin(angle) * far, .46f + MathF.Cos(angle) * far);
    }

    /// <summary>Spring and damper, with the damper's reservoir beside it.</summary>
    public static Mesh Suspension(SKColor accent, int variant = 2)
    {
        var b = new MeshBuilder();
        Metal(b, Steel, .92f);
        b.Lathe(new(0, .12f, 0), [new(.085f, 0), new(.085f, .36f), new(.07f, .38f), new(.035f, .385f), new(.035f, .78f)], 24);
        Metal(b, Iron, .7f);
        b.Lathe(new(0, .2f, 0), [new(.085f, 0), new(.15f, .005f), new(.15f, .03f), new(.085f, .035f)], 24);
        b.Lathe(new(0, .84f, 0), [new(.035f, 0), new(.15f, .005f), new(.15f, .035f), new(.05f, .05f), new(.05f, .1f)], 24);
        Plain(b, accent.WithAlpha(0), .9f);
        // With 190 points, even the longest coil of 8.2 turns has about 23 per turn. Many more
        // turns would make it look angular.
        var coil = new Vector3[190];
        for (var i = 0; i < coil.Length; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau * (5 + variant * .8f) / coil.Length);
            // The coil rises from .245 to nearly .83. With the thickness of the wire added, both
            // ends sink into the spring seats, whose faces are at .235 and .84.
            coil[i] = new(cos * .125f, .245f + .585f * i / coil.Length, sin * .125f);
        }
        Tube(b, coil, .028f - variant * .002f, 10);
        Metal(b, variant >= 3 ? Gold : variant >= 1 ? Copper : Iron, .85f);
        foreach (var y in (ReadOnlySpan<float>)[.07f, .98f])
        {
            Ring(b, new(0, y, 0), .03f, .075f, .08f);
            Metal(b, Steel, .9f);
            // The pin is thicker than the ring's hole, .034 against .03, and longer, .12 against
            // .08, so it fills the eye and stands out on both sides.
            Disc(b, new(0, y, 0), .034f, .12f);
        }
        // The simplest damper has no reservoir, the best one has two.
        if (variant == 0) return Finish(b, "suspension", variant);
        if (variant == 4)
        {
            Metal(b, Gold, .9f);
            b.Lathe(new(-.25f, .3f, 0), [new(0, 0), new(.04f, .01f), new(.046f, .03f), new(.046f, .3f), new(.03f, .32f), new(0, .325f)], 20);
            Plain(b, Black, .5f);
            Tube(b, Bend(new(-.25f, .62f, 0), new(-.25f, .72f, 0), new(-.1f, .62f, .1f), new(-.06f, .48f, .05f)), .014f, 8);
        }
        Metal(b, accent.WithAlpha(0), .85f);
        // The outline starts and ends at radius 0, which closes the reservoir at both ends.
        b.Lathe(new(.26f, .2f, 0), [new(0, 0), new(.05f, .01f), new(.058f, .03f), new(.058f, .36f), new(.04f, .38f), new(0, .385f)], 20);
        Plain(b, Black, .5f);
        // The hose starts just under the reservoir's top and ends about .078 from the axis, inside
        // the damper's body of radius .085, so neither end shows.
        Tube(b, Bend(new(.26f, .58f, 0), new(.26f, .7f, 0), new(.1f, .6f, .1f), new(.06f, .46f, .05f)), .016f, 8);
        return Finish(b, "suspension", variant);
    }

    /// <summary>
    /// Picks the model for a kind; a kind not named here gives the suspension. Only the engine uses
    /// the second colour. Its variant is not limited, since it works with remainders and
    /// thresholds, while the others are held to 0 to 4, the range their sizes are made for.
    /// </summary>
    public static Mesh Of(Machine kind, SKColor first, SKColor second, int variant = 0) => kind switch
    {
        Machine.Engine => Engine(first, second, variant),
        Machine.Gearbox => Gearbox(first, Math.Clamp(variant, 0, PartLooks - 1)),
        Machine.Brakes => Brakes(first, Math.Clamp(variant, 0, PartLooks - 1)),
        _ => Suspension(first, Math.Clamp(variant, 0, PartLooks - 1)),
    };

    // ---- Pieces ----

    private static void Metal(MeshBuilder b, SKColor colour, float gloss) => (b.Kind, b.Color, b.Gloss) = (SurfaceKind.Metal, colour, gloss);
    /// <summary>
    /// Like Metal, this adds nothing to the mesh. It must be called before the pieces that are to
    /// have the paint.
    /// </summary>
    private static void Plain(MeshBuilder b, SKColor colour, float gloss) => (b.Kind, b.Color, b.Gloss) = (SurfaceKind.Plain, colour, gloss);

    /// <summary>
    /// Ends every model: smooths, shades and builds it. The name and variant must identify the
    /// geometry, because they find the kept shading.
    /// </summary>
    private static Mesh Finish(MeshBuilder b, string name, int variant)
    {
        // Smoothing comes before the shading in both cases below, so kept values meet a mesh that
        // went through the same steps.
        b.Smooth(32);

        // The shading takes longest to calculate. It is kept, because it is the same in all colours.
        var shape = $"{name} {variant}";
        // Looking up and storing are separate steps. Two threads that both find nothing each
        // calculate the shading, and the one stored last is kept.
        if (Shades.TryGetValue(shape, out var lit)) b.Darken(lit);
        else Shades[shape] = b.DarkenCorners(.22f, ground: .3f, rays: 20);
        return b.Build(name);
    }

    /// <summary>
    /// Changes the colour only; the kind and gloss stay as the last Metal or Plain set them.
    /// </summary>
    private static void Box(MeshBuilder b, SKColor colour, Vector3 centre, Vector3 size)
    {
        b.Color = colour;
        b.Box(centre, size);
    }

    /// <summary>Extrudes a shape in x and y along z. Its points may be listed clockwise or anticlockwise.</summary>
    private static void Extrude(MeshBuilder b, ReadOnlySpan<Vector2> shape, float from, float to)
    {
        // Sums up twice the signed area, which is positive for anticlockwise points: (0,0), (1,0),
        // (1,1) gives 1.
        var area = 0f;
        for (var i = 0; i < shape.Length; i++)
        {
            var (p, q) = (shape[i], shape[(i + 1) % shape.Length]);
            area += p.X * q.Y - q.X * p.Y;
        }
        // The end faces are fans round the average of the points, so each edge must be visible
        // from there. A gear's outline works, a crescent does not.
        var middle = Vector2.Zero;
        foreach (var point in shape) middle += point / shape.Length;
        for (var i = 0; i < shape.Length; i++)
        {
            // For a clockwise shape each edge is reversed, so that the faces still point outwards.
            // This also needs from to be less than to.
            var (p, q) = area > 0 ? (shape[i], shape[(i + 1) % shape.Length]) : (shape[(i + 1) % shape.Length], shape[i]);
            b.Quad(b.Point(new(p, from)), b.Point(new(q, from)), b.Point(new(q, to)), b.Point(new(p, to)));
            b.Triangle(b.Point(new(middle, from)), b.Point(new(q, from)), b.Point(new(p, from)));
            b.Triangle(b.Point(new(middle, to)), b.Point(new(p, to)), b.Point(new(q, to)));
        }
    }

    /// <summary>
    /// Adds a flat cylinder with its axis along z. Small ones, up to radius .05, get 10 sides in
    /// place of 30 to save triangles.
    /// </summary>
    private static void Disc(MeshBuilder b, Vector3 centre, float radius, float thick)
    {
        var sides = radius > .05f ? 30 : 10;
        Span<Vector2> round = stackalloc Vector2[sides];
        for (var i = 0; i < sides; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / sides);
            round[i] = new(centre.X + cos * radius, centre.Y + sin * radius);
        }
        Extrude(b, round, centre.Z - thick / 2, centre.Z + thick / 2);
    }

    /// <summary>
    /// Adds a ring with its axis along z. It builds its own faces, because Extrude would fill the
    /// hole.
    /// </summary>
    private static void Ring(MeshBuilder b, Vector3 centre, float inner, float outer, float thick)
    {
        const int sides = 60;
        for (var i = 0; i < sides; i++)
        {
            var ((s0, c0), (s1, c1)) = (MathF.SinCos(i * MathF.Tau / sides), MathF.SinCos((i + 1) * MathF.Tau / sides));
            Vector3 P(float sin, float cos, float far, float z) => centre + new Vector3(cos * far, sin * far, z);
            var half = thick / 2;
            // In order: outer wall, inner wall, the face towards -z and the face towards +z. The
            // order of the corners differs so that each one faces out of the solid.
            Face(P(s0, c0, outer, -half), P(s1, c1, outer, -half), P(s1, c1, outer, half), P(s0, c0, outer, half));
            Face(P(s1, c1, inner, -half), P(s0, c0, inner, -half), P(s0, c0, inner, half), P(s1, c1, inner, half));
            Face(P(s0, c0, inner, -half), P(s1, c1, inner, -half), P(s1, c1, outer, -half), P(s0, c0, outer, -half));
            Face(P(s1, c1, inner, half), P(s0, c0, inner, half), P(s0, c0, outer, half), P(s1, c1, outer, half));
        }
        void Face(Vector3 p, Vector3 q, Vector3 r, Vector3 s) => b.Quad(b.Point(p), b.Point(q), b.Point(r), b.Point(s));
    }

    /// <summary>
    /// Adds a gear with four outline points per tooth. The turn is counted in teeth, so .5 moves
    /// the outline on by two points.
    /// </summary>
    private static void Gear(MeshBuilder b, Vector3 centre, float radius, int teeth, float thick, float turn)
    {
        Span<Vector2> edge = stackalloc Vector2[teeth * 4];
        for (var i = 0; i < edge.Length; i++)
        {
            var (sin, cos) = MathF.SinCos((i + turn * 4) * MathF.Tau / edge.Length);
            // Points 1 and 2 of each four form the tip and points 0 and 3 the gap: radius .27
            // gives .286 and .254.
            var far = radius + (i % 4 is 1 or 2 ? .016f : -.016f);
            edge[i] = new(centre.X + cos * far, centre.Y + sin * far);
        }
        Extrude(b, edge, centre.Z - thick / 2, centre.Z + thick / 2);
        var colour = b.Color;
        b.Color = Iron;
        // The iron ring is .008 thicker than the gear and so stands out .004 on each side. The
        // colour is put back afterwards for the caller.
        Ring(b, centre, radius * .42f, radius * .74f, thick + .008f);
        b.Color = colour;
    }

    /// <summary>Adds a pipe that winds round the z axis and gets wider: the housing of a turbo.</summary>
    private static void Spiral(MeshBuilder b, Vector3 centre, float radius, float width)
    {
        const int steps = 40, round = 12;
        var first = b.Count;
        for (var i = 0; i <= steps; i++)
        {
            // Slightly more than a full turn, so that the wide end overlaps the narrow start.
            var (sin, cos) = MathF.SinCos(i * MathF.Tau * 1.02f / steps);
            var pipe = width * (.45f + .55f * i / steps);
            var outward = new Vector3(cos, sin, 0);
            for (var j = 0; j <= round; j++)
            {
                var (s, c) = MathF.SinCos(j * MathF.Tau / round);
                // Adding pipe to the distance keeps the inner edge at radius - width all the way
                // round, while the outer edge moves out as the pipe widens.
                b.Point(centre + outward * (radius - width + pipe) + (outward * c + Vector3.UnitZ * s) * pipe);
            }
        }
        Skin(b, first, steps, round);
        // Fills the hole in the spiral: for radius .13 and width .062 the hole is .068 and this
        // disc .111, so it reaches into the pipe.
        Disc(b, centre, radius - width * .3f, width * 1.1f);
        var colour = b.Color;
        b.Color = Black;
        Disc(b, centre, radius * .36f, width * 2.3f);
        b.Color = colour;
    }

    /// <summary>
    /// Gives 17 points on a cubic Bézier curve from a to d. The curve is drawn towards b and c but
    /// does not normally pass through them; halfway, the weights are 1/8, 3/8, 3/8 and 1/8.
    /// </summary>
    private static Vector3[] Bend(Vector3 a, Vector3 b, Vector3 c, Vector3 d) => [.. Enumerable.Range(0, 17).Select(i =>
    {
        var (t, u) = (i / 16f, 1 - i / 16f);
        return a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t);
    })];

    /// <summary>
    /// Adds a round pipe with closed ends along a path. It needs at least two points, and the
    /// points before and after each one must differ, or the direction has no length to normalise.
    /// </summary>
    private static void Tube(MeshBuilder b, Vector3[] path, float radius, int round)
    {
        var first = b.Count;
        var side = default(Vector3);
        for (var i = 0; i < path.Length; i++)
        {
            // The direction runs from the point before to the point after, which splits the angle
            // at a bend. At the ends the point itself stands in for the missing neighbour.
            var along = Vector3.Normalize(path[Math.Min(i + 1, path.Length - 1)] - path[Math.Max(i - 1, 0)]);
            // Each ring of points starts at the same side as the one before, because otherwise the surface would be twisted.
            side = side == default ? Vector3.Cross(along, MathF.Abs(along.Y) < .9f ? Vector3.UnitY : Vector3.UnitX) : side - along * Vector3.Dot(side, along);
            // Removing the part along the path shortens the vector, so it is normalised again to
            // keep the pipe's radius.
            side = Vector3.Normalize(side);
            var up = Vector3.Cross(along, side);
            // The last point repeats the first, because Skin expects round + 1 points in each ring
            // and does not wrap round.
            for (var j = 0; j <= round; j++)
            {
                var (sin, cos) = MathF.SinCos(j * MathF.Tau / round);
                b.Point(path[i] + (side * cos + up * sin) * radius);
            }
        }
        Skin(b, first, path.Length - 1, round);
        // Closes both ends with a fan. The start is wound the other way round, so that both caps
        // face away from the pipe.
        foreach (var (end, back) in ((int, bool)[])[(0, true), (path.Length - 1, false)])
        {
            var middle = b.Point(path[end]);
            for (var j = 0; j < round; j++)
            {
                var (p, q) = (first + end * (round + 1) + j, first + end * (round + 1) + j + 1);
                b.Triangle(middle, back ? q : p, back ? p : q);
            }
        }
    }

    /// <summary>
    /// Joins steps + 1 rings of round + 1 points each into a surface. The points must have been
    /// added one after another from first on, with nothing in between.
    /// </summary>
    private static void Skin(MeshBuilder b, int first, int steps, int round)
    {
        for (var i = 0; i < steps; i++)
            for (var j = 0; j < round; j++)
            {
                var a = first + i * (round + 1) + j;
                // With 12 sides the first face uses first, first + 1, first + 14 and first + 13:
                // two neighbours and the same two in the next ring.
                b.Quad(a, a + 1, a + round + 2, a + round + 1);
            }
    }
}
