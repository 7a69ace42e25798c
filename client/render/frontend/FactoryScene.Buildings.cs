/*
 * Builds the factory's buildings, one for each level, from boxes, round shapes and faces in local
 * coordinates. AddBuildingOfLevel fetches walls that were prepared earlier or makes them with
 * BuildWalls, which picks the method for the level and then smooths and shades the result. Show
 * turns a builder into a visible child node. Signs and the antenna get nodes of their own, since
 * they need another material or have to move. The wind tunnel and the test track both take their
 * course from Loop. The builder keeps its colour and surface between calls, so methods that change
 * the surface set it back.
 */
using System.Numerics;
using SkiaSharp;

public sealed partial class FactoryScene
{
    /// <summary>
    /// Creates a node whose contents are only built when it is first shown. This saves
    /// time, because most factories have only a few of all possible buildings.
    /// </summary>
    private Node CreateLazyNode(string name, Vector3 position, Action<Node> build)
    {
        // The node has to start inactive. Build is only set after Add has returned, and OnCreate
        // must not run before that.
        var node = new Node(name, Node, active: false);
        node.Transform.LocalPosition = position;
        node.Add<LazyNodeContent>().Build = build;
        return node;
    }

    /// <summary>
    /// Carries the build step until the node is first shown, when OnCreate runs it on the
    /// component's own node.
    /// </summary>
    private sealed class LazyNodeContent : Component
    {
        public Action<Node> Build { private get; set; } = null!;

        protected override void OnCreate() => Build(Node);
    }

    private void AddBuildingOfLevel(Node node, int level)
    {
        // If a task for these walls exists, this waits until it has finished, and an exception in
        // it comes out here. Without one, the walls are built on the spot.
        Show(node, "Walls", _wallMeshes[level]?.GetAwaiter().GetResult() ?? BuildWalls(level),
            CircuitModel.CreatePlainMaterial(2));
        // Lets go of the finished builder once its mesh exists. A later call for the same level
        // would build the walls again.
        _wallMeshes[level] = null;
        if (level is 0 or 1) AddNameOrBadge(node, level);
        if (level == 7) AddAntenna(node, BuildingPositionsAndSizes[level].Size.Y);
    }

    private MeshBuilder BuildWalls(int level)
    {
        var b = new MeshBuilder();
        // The level must be a valid index here, even though the switch below sends every level it
        // doesn't name to the atrium.
        var size = BuildingPositionsAndSizes[level].Size;
        switch (level)
        {
            case 0:
                AddWorkshop(b, size);
                break;
            case 1:
                AddOffices(b, size);
                break;
            case 2:
                AddWindTunnel(b, size);
                break;
            case 3:
                AddLoadingDock(b, size);
                break;
            case 4:
                AddDesignStudio(b, size);
                break;
            case 5:
                AddEngineHouse(b, size);
                break;
            case 6:
                AddSimulatorDome(b, size);
                break;
            case 7:
                AddTower(b, size);
                break;
            case 8:
                AddTestTrack(b, size);
                break;
            default:
                AddAtrium(b, size);
                break;
        }
        // Both steps work on the whole building at once, so they come after the last piece has
        // been added.
        b.SmoothShading(30);
        b.BakeAmbientOcclusion(5, rayCount: 20);
        return b;
    }

    internal static MeshRenderer Show(Node parent, string name, MeshBuilder builder, Material material,
        bool castsShadows = true)
    {
        var part = new Node(name, parent).Add<MeshRenderer>();
        part.Mesh = builder.Build(name);
        part.Material = material;
        part.CastsShadows = castsShadows;
        return part;
    }

    /// <summary>Puts the team's name over the gate, and its badge on the roof of the offices.</summary>
    private void AddNameOrBadge(Node buildingNode, int level)
    {
        var board = new MeshBuilder { AmbientLightFraction = 1 };
        if (level == 0)
        {
            // The sign is 18 by 1.9, a ratio of about 9.5, and the texture of 1024 by 108 has the
            // same one. Change both together, or the letters will look stretched.
            board.AddFace(new(-9, 8.4f, -12.35f), new(9, 8.4f, -12.35f), new(9, 6.5f, -12.35f), new(-9, 6.5f, -12.35f));
            // Dark letters on a light team colour and white ones on a dark colour keep the name
            // readable.
            var colour = _teamColour.IsLight() ? new SKColor(24, 26, 34) : SKColors.White;
            Show(buildingNode, "Name", board, CircuitModel.CreateTexturedMaterial(
                CircuitTexturePainter.PaintSign(_teamName.ToUpperInvariant(), _teamColour, colour, 1024, 108), 3,
                "LIT_FROM_INSIDE"), false);
            return;
        }
        board.AddFace(new(-4, 26, -9.4f), new(4, 26, -9.4f), new(4, 18, -9.4f), new(-4, 18, -9.4f));
        var logo = UICharacterPortraitBody.GetPlayersLogo();
        // The logo is drawn with a margin of 16 pixels on each side, as 16 + 480 + 16 = 512. The
        // board is square like the texture.
        var badgeMaterial = CircuitModel.CreateTexturedMaterial(
            Texture.CreateByDrawing(512, 512, canvas => LogoArt.Draw(canvas, logo, ShapeUtility.At(16, 16, 480, 480)),
                isTransparent: true), 3, "LIT_FROM_INSIDE");
        // The texture is transparent around the logo, so the cutout keyword and the two-sided
        // setting let the badge stand free on the roof and be seen from behind.
        badgeMaterial.SetKeyword("CUTOUT", true);
        badgeMaterial.IsTwoSided = true;
        Show(buildingNode, "Badge", board, badgeMaterial, false);
    }

    /// <summary>
    /// Builds the first hall, with a saw-tooth roof, and a gate through which one sees the cars being built.
    /// </summary>
    private void AddWorkshop(MeshBuilder b, Vector3 size)
    {
        var w = size.X;
        var h = size.Y;
        var d = size.Z;
        AddBox(b, White, new(0, 0, 0), new(w, h, d));
        AddBox(b, _teamColour, new(0, h - 2.7f, -d / 2 - .1f), new(w + .3f, 2.3f, .3f));
        // Each of the five teeth is w / 5 wide. It is highest at its left edge, x0, at h + 3.2,
        // and slopes down to h at x1, where the next one rises again.
        for (var i = 0; i < 5; i++)
        {
            var x0 = -w / 2 + i * w / 5;
            var x1 = -w / 2 + (i + 1) * w / 5;
            b.Color = RoofColour;
            b.AddFace(new(x0, h + 3.2f, d / 2), new(x1, h, d / 2), new(x1, h, -d / 2), new(x0, h + 3.2f, -d / 2));
            b.Color = Steel;
            // The gable is a triangle, but AddQuad takes four points, so the last one is given
            // twice and the second half has no area. The back gable lists its points the other way
            // round, so that it faces backwards.
            b.AddQuad(b.Point(new(x0, h + 3.2f, -d / 2)), b.Point(new(x1, h, -d / 2)), b.Point(new(x0, h, -d / 2)),
                b.Point(new(x0, h, -d / 2)));
            b.AddQuad(b.Point(new(x1, h, d / 2)), b.Point(new(x0, h + 3.2f, d / 2)), b.Point(new(x0, h, d / 2)),
                b.Point(new(x0, h, d / 2)));
            for (var k = 0; k < 6; k++)
                AddWindow(b, new(x0 - .06f, h + .3f, (k - 2.5f) * d / 6.2f), -Vector3.UnitX, d / 6.2f - .3f, 2.5f,
                    i * 5 + k * 3);
        }
        // Add three open gates, brightly lit from inside.
        foreach (var x in (ReadOnlySpan<float>)[-11.5f, 0, 11.5f])
        {
            // Everything at the gate is a thin layer in front of the solid wall, each further out
            // than the last: frame, bright pane, lamp, then car and mechanic. The dark boxes stand
            // out against the pane as if seen in a lit hall. An inner layer moved outwards would
            // cover the others.
            AddBox(b, DarkGrey, new(x, 0, -d / 2 - .12f), new(9.8f, 5.7f, .3f));
            AddPane(b, new(x, 0, -d / 2 - .3f), -Vector3.UnitZ, 9, 5.2f, new(250, 186, 112));
            AddPane(b, new(x, 4.3f, -d / 2 - .36f), -Vector3.UnitZ, 7, .3f, new(255, 250, 236));
            // Add a car on its stand, and a mechanic beside it.
            AddBox(b, new SKColor(86, 52, 44), new(x - .4f, .7f, -d / 2 - .5f), new(4.6f, .7f, .2f));
            AddBox(b, new SKColor(86, 52, 44), new(x + .6f, 1.3f, -d / 2 - .5f), new(1.5f, .5f, .2f));
            foreach (var wheelX in (ReadOnlySpan<float>)[-2.1f, 1.6f])
                AddBox(b, new SKColor(50, 32, 34), new(x + wheelX, .35f, -d / 2 - .52f), new(.95f, .95f, .2f));
            AddBox(b, new SKColor(74, 42, 40), new(x + 3.4f, 0, -d / 2 - .5f), new(.5f, 1.75f, .2f));
        }
        AddWindows(b, new(-w / 2, 3, 0), -Vector3.UnitX, d - 2, 1, 3, 3, 7);
        AddWindows(b, new(w / 2, 3, 0), Vector3.UnitX, d - 2, 1, 3, 3, 3);
    }

    private void AddOffices(MeshBuilder b, Vector3 size)
    {
        var w = size.X;
        var h = size.Y;
        var d = size.Z;
        AddBox(b, DarkGrey, default, new(w, h, d));
        // Five storeys need six slabs, one below each storey and one on top. They are .5 wider
        // than the walls on each side, so they show as bands between the rows of windows.
        for (var floor = 0; floor <= 5; floor++)
            AddBox(b, White, new(0, floor * h / 5 - .25f, 0), new(w + 1, .5f, d + 1));
        foreach (var side in (ReadOnlySpan<Vector3>)[-Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitX, Vector3.UnitZ])
        {
            // A wall that faces along z lies d / 2 from the middle and is w wide, and for a wall
            // that faces along x it is the reverse.
            var halfDepth = side.X == 0 ? d / 2 : w / 2;
            AddWindows(b, side * halfDepth, side, (side.X == 0 ? w : d) - .6f, 5, h / 5, 2.4f, side.X == 0 ? 11 : 5);
        }
        AddBox(b, _teamColour, new(0, h, 0), new(w + 1.4f, .9f, d + 1.4f));
        AddBox(b, RoofColour, new(0, h + .2f, 0), new(w, .9f, d));
        AddBox(b, Steel, new(5, h + .9f, 4), new(5, 2.2f, 6));
        AddBox(b, Steel, new(-4, h + .9f, 5), new(3, 1.4f, 3));
        // The posts stand right behind the badge, which AddNameOrBadge puts at z = -9.4, so they
        // have to move with it.
        foreach (var x in (ReadOnlySpan<float>)[-2.6f, 2.6f]) AddBox(b, DarkGrey, new(x, h, -9.2f), new(.25f, 3, .25f));
    }

    /// <summary>Builds the wind tunnel: a closed loop of pipe, wide at the fan and narrow at the car.</summary>
    private void AddWindTunnel(MeshBuilder b, Vector3 size)
    {
        var halfStraightLength = size.X / 2 - 10;
        var turnRadius = size.Z / 2 - 4;
        const int steps = 56, sideCount = 14;
        var first = b.Count;
        for (var i = 0; i <= steps; i++)
        {
            // The remainder puts the last ring, 56, in exactly the place of ring 0, which closes
            // the pipe.
            var (ringPosition, ahead, share) = Loop(i % steps / (float)steps, halfStraightLength, turnRadius);
            // Squaring the cosine makes the wide part short and the narrow part long: the radius
            // is 4.1 at a share of .25, about 2.98 at 0 and .5, and 2.6 at .75.
            var radius = 2.6f + 1.5f * MathF.Pow(.5f + .5f * MathF.Cos((share - .25f) * MathF.Tau), 2);
            // Turns the direction of travel by a quarter, so that it points away from the middle
            // of the loop. Heading along positive x on the side at -turnRadius, it gives negative
            // z.
            var outward = new Vector3(ahead.Z, 0, -ahead.X);
            // Every seventh ring is coloured and .25 thicker. As 56 is a multiple of seven, the
            // last ring matches the first; another number of steps could leave a visible seam.
            var isColouredRing = i % 7 == 0;
            b.Color = isColouredRing ? _teamColour : new SKColor(198, 200, 210);
            for (var j = 0; j <= sideCount; j++)
            {
                var (sin, cos) = MathF.SinCos(j * MathF.Tau / sideCount);
                b.Point(ringPosition + (outward * cos + Vector3.UnitY * sin) * (radius + (isColouredRing ? .25f : 0))
                    + new Vector3(0, 5, 0));
            }
            // The support is added after the points of its ring, which stay together. It still
            // shifts all later rings, and the loop below has to allow for that.
            if (i % 7 == 3) AddBox(b, DarkGrey, ringPosition, new(1, 3, 1));
        }
        // Find the first point of each ring of the pipe. The rings aren't evenly spaced
        // in the mesh, because the points of the pipe's supports lie between them.
        var ringStartIndices = new List<int>();
        for (int i = 0, ringPosition = first; i <= steps; i++)
        {
            ringStartIndices.Add(ringPosition);
            // A ring takes 15 points and a support 24, four for each of its six faces. Ring 3
            // starts at first + 45, but ring 4 at first + 84 rather than first + 60. The test for
            // 3 must be the same as in the loop above.
            ringPosition += sideCount + 1 + (i % 7 == 3 ? 24 : 0);
        }
        for (var i = 0; i < steps; i++)
        for (var j = 0; j < sideCount; j++)
            b.AddQuad(ringStartIndices[i] + j, ringStartIndices[i] + j + 1, ringStartIndices[i + 1] + j + 1,
                ringStartIndices[i + 1] + j);

        // The middle of the first straight of the loop runs through this hall, at z = -turnRadius.
        AddBox(b, White, new(0, 0, -turnRadius), new(17, 9, 9));
        AddBox(b, _teamColour, new(0, 8, -turnRadius), new(17.4f, 1.2f, 9.4f));
        AddWindows(b, new(0, 3.4f, -turnRadius - 4.5f), -Vector3.UnitZ, 15, 1, 3, 2.4f, 2);
    }

    private static (Vector3 At, Vector3 Ahead, float Share) Loop(float share, float halfStraightLength,
        float turnRadius)
    {
        // The course is two straights of 2 * halfStraightLength and two half circles. Each block
        // below handles one of them and takes its length off the distance before the next. With a
        // half length of 10 and a radius of 5 the course is 71.4 long: a share of .25 lies 17.9
        // along the first straight at (7.9, 0, -5), and .4 lies in the first turn near (15, 0,
        // .7).
        var length = 4 * halfStraightLength + MathF.Tau * turnRadius;
        var distance = share * length;
        if (distance < 2 * halfStraightLength)
            return (new(-halfStraightLength + distance, 0, -turnRadius), Vector3.UnitX, share);
        distance -= 2 * halfStraightLength;
        if (distance < MathF.PI * turnRadius)
        {
            var (sin, cos) = MathF.SinCos(distance / turnRadius);
            return (new(halfStraightLength + sin * turnRadius, 0, -cos * turnRadius), new(cos, 0, sin), share);
        }
        distance -= MathF.PI * turnRadius;
        if (distance < 2 * halfStraightLength)
            return (new(halfStraightLength - distance, 0, turnRadius), -Vector3.UnitX, share);
        distance -= 2 * halfStraightLength;
        // No test is needed for the last half circle. A share above 1 would run on round it, so
        // callers use a remainder to get back to 0.
        var (s, c) = MathF.SinCos(distance / turnRadius);
        return (new(-halfStraightLength - s * turnRadius, 0, c * turnRadius), new(-c, 0, -s), share);
    }

    /// <summary>Builds the dock where lorries are loaded for the next race.</summary>
    private void AddLoadingDock(MeshBuilder b, Vector3 size)
    {
        var w = size.X;
        var h = size.Y;
        var d = size.Z;
        AddBox(b, White, default, new(w, h, d));
        AddBox(b, _teamColour, new(0, h - 1.2f, 0), new(w + .4f, 1.2f, d + .4f));
        AddBox(b, RoofColour, new(0, h - .4f, 0), new(w - .6f, .7f, d - .6f));
        for (var i = 0; i < 4; i++)
        {
            // The gates are 5.2 apart, and only the third is lit. The lorries below are 10.4
            // apart, the distance between every second gate.
            var x = -w / 2 + 3.2f + i * 5.2f;
            AddPane(b, new(x, .9f, -d / 2 - .1f), -Vector3.UnitZ, 3.8f, 4.2f,
                i == 2 ? new(255, 208, 140) : new(98, 104, 128), i == 2);
        }
        AddBox(b, Steel, new(0, 5.3f, -d / 2 - 1.2f), new(w, .25f, 2.6f));
        AddLorry(b, new(-7.4f, 0, -d / 2 - 9));
        AddLorry(b, new(3, 0, -d / 2 - 9));
    }

    private void AddLorry(MeshBuilder b, Vector3 position)
    {
        AddBox(b, new SKColor(30, 32, 42), position + new Vector3(0, .6f, .4f), new(2.3f, .5f, 15));
        AddBox(b, _teamColour, position + new Vector3(0, 1.1f, 2.2f), new(2.6f, 2.9f, 11.4f));
        // The stripe is .02 wider than the trailer on each side, because with equal sizes the two
        // surfaces would coincide.
        AddBox(b, White, position + new Vector3(0, 2.1f, 2.2f), new(2.64f, .5f, 11.44f));
        AddBox(b, White, position + new Vector3(0, .8f, -5.4f), new(2.5f, 2.9f, 2.4f));
        // The lorry faces negative z, away from the dock. The window lies .05 in front of the cab
        // and the headlights .08.
        AddPane(b, position + new Vector3(0, 2.2f, -6.65f), -Vector3.UnitZ, 2.2f, 1.1f, new(40, 46, 70), false);
        foreach (var x in (ReadOnlySpan<float>)[-.9f, .9f])
            AddPane(b, position + new Vector3(x, 1, -6.68f), -Vector3.UnitZ, .4f, .3f, new(255, 236, 190));
        foreach (var z in (ReadOnlySpan<float>)[-5.2f, 4.4f, 5.7f, 7])
        foreach (var x in (ReadOnlySpan<float>)[-1.12f, 1.12f])
            AddBox(b, new SKColor(22, 22, 28), position + new Vector3(x, 0, z), new(.35f, 1, 1));
    }

    /// <summary>Builds the design studio, a round glass building.</summary>
    private void AddDesignStudio(MeshBuilder b, Vector3 size)
    {
        var (r, h) = (size.X / 2, size.Y);
        b.Color = DarkGrey;
        b.AddRoundShape(default, [new(r - 1.2f, 0), new(r - 1.2f, h)], 40);
        for (var floor = 0; floor <= 4; floor++)
        {
            b.Color = floor == 4 ? _teamColour : White;
            // Each floor reaches .25 further out than the one below, from r - .2 at the ground to
            // r + .8 at the roof.
            var (y, width) = (floor * h / 4, r - .2f + floor * .25f);
            // The underside is only a rim 2 wide, as the dark core hides the rest. At the roof it
            // ends at r - 1.2, exactly at the core, so a wider roof would also need a wider rim.
            b.AddRoundShape(new(0, y, 0), [new(width - 2, -.3f), new(width, -.3f), new(width, .3f), new(0, .3f)], 40);
        }
        for (var floor = 0; floor < 4; floor++)
        for (var i = 0; i < 26; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / 26);
            var outward = new Vector3(sin, 0, cos);
            // The windows sit .08 outside the core, which has a radius of r - 1.2, and turn with
            // the wall.
            AddWindow(b, outward * (r - 1.12f) + new Vector3(0, floor * h / 4 + .5f, 0), outward, 2.2f, h / 4 - .9f,
                floor * 31 + i * 7);
        }
        b.Color = LeafGreen;
        b.AddRoundShape(new(0, h + .3f, 0), [new(r - 2, 0), new(r - 3, .5f), new(0, .8f)], 24);
    }

    private static readonly SKColor LeafGreen = new(92, 118, 66);

    private void AddEngineHouse(MeshBuilder b, Vector3 size)
    {
        var w = size.X;
        var h = size.Y;
        var d = size.Z;
        AddBox(b, new SKColor(150, 92, 82), default, new(w, h - 2, d));
        AddBox(b, RoofColour, new(0, h - 2, 0), new(w + .6f, .7f, d + .6f));
        AddWindows(b, new(0, 1.4f, -d / 2), -Vector3.UnitZ, w - 2, 2, 4, 2.8f, 4);
        AddWindows(b, new(-w / 2, 1.4f, 0), -Vector3.UnitX, d - 2, 2, 4, 2.8f, 9);
        for (var i = 0; i < 3; i++)
        {
            b.Color = Steel;
            b.AddRoundShape(new(-4.5f + i * 4.5f, h - 2, 3),
                [new(1, 0), new(.9f, 9), new(1.1f, 9.1f), new(1.1f, 9.6f), new(.7f, 9.6f)], 12);
            b.Color = _teamColour;
            // The coloured band is a separate shell about .13 outside the chimney, which is only
            // some .93 wide there.
            b.AddRoundShape(new(-4.5f + i * 4.5f, h - 2, 3), [new(1.06f, 6.4f), new(1.04f, 7.4f)], 12);
        }
    }

    /// <summary>Builds the dome of the simulator, in which drivers learn the next circuit.</summary>
    private void AddSimulatorDome(MeshBuilder b, Vector3 size)
    {
        var r = size.X / 2;
        b.Color = White;
        // Nine points trace a quarter of an ellipse from (r, 2) up to the top at size.Y. The
        // pattern "is var" always matches and only names the two results, so the default is never
        // used.
        b.AddRoundShape(default, [
            .. Enumerable.Range(0, 9).Select(i =>
                MathF.SinCos(i * MathF.PI / 16) is var (sin, cos)
                    ? new Vector2(cos * r, 2 + sin * (size.Y - 2))
                    : default)
        ], 36);
        // The base rises to 2.2 and then turns inwards to r - .4, which covers the lower edge of
        // the dome at a height of 2.
        b.AddRoundShape(default, [new(r + .5f, 0), new(r + .5f, 2.2f), new(r - .4f, 2.2f)], 36);
        b.Surface = SurfaceKind.Lamp;
        b.Color = _teamColour;
        b.AddRoundShape(default, [new(r + .56f, 1.2f), new(r + .56f, 1.7f)], 36);
        // The lamp surface would otherwise stay in force for whatever is added to this builder
        // next.
        b.Surface = SurfaceKind.Plain;
    }

    private void AddTower(MeshBuilder b, Vector3 size)
    {
        // The tower is square, so only the width and height of the size count.
        var (w, h) = (size.X, size.Y);
        AddBox(b, White, default, new(w - 3, h - 6, w - 3));
        AddBox(b, _teamColour, new(0, 0, -w / 2 + 1.4f), new(1.6f, h - 6, .3f));
        // The cabin starts 2 below the top of the shaft, so the shaft reaches into it and no gap
        // can show.
        AddBox(b, DarkGrey, new(0, h - 8, 0), new(w, 5, w));
        foreach (var side in (ReadOnlySpan<Vector3>)[-Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitX])
            AddWindows(b, side * w / 2 + new Vector3(0, h - 7.6f, 0), side, w - .4f, 1, 4.2f, 2, 1);
        AddBox(b, White, new(0, h - 3, 0), new(w + 1, .6f, w + 1));
        AddBox(b, Steel, new(0, h - 2.4f, 0), new(.25f, 9, .25f));
        AddPane(b, new(0, h + 6.4f, -.2f), -Vector3.UnitZ, .5f, .5f, new(255, 70, 60));
    }

    /// <summary>Adds the antenna, which receives data from cars on the test track and turns all the time.</summary>
    private static void AddAntenna(Node tower, float height)
    {
        var dishBuilder = new MeshBuilder();
        AddBeam(dishBuilder, Steel, default, new(0, 1.6f, 0), .3f);
        AddLatticeBeam(dishBuilder, Steel, new(-3.4f, 1.8f, 0), new(3.4f, 1.8f, 0), .7f);
        AddBox(dishBuilder, White, new(0, 1.1f, .45f), new(6.4f, 1.4f, .15f));
        dishBuilder.SmoothShading(30);
        var mastNode = new Node("Antenna", tower);
        // The antenna turns, so it can't be part of the walls, which are a single mesh. The height
        // of -2.4 below the top is the upper side of the roof slab, which starts at h - 3 and is
        // .6 thick.
        mastNode.Transform.LocalPosition = new(2.2f, height - 2.4f, 2.2f);
        Show(mastNode, "Dish", dishBuilder, CircuitModel.CreatePlainMaterial(2), false);
        mastNode.Add<AutoRotate>().velocity = 48;
    }

    /// <summary>Builds the track on which new parts are tested.</summary>
    private void AddTestTrack(MeshBuilder b, Vector3 size)
    {
        var halfStraightLength = size.X / 2 - size.Z / 2;
        var turnRadius = size.Z / 2 - 3;
        for (var i = 0; i < 72; i++)
        {
            var (a, startDirection, _) = Loop(i / 72f, halfStraightLength, turnRadius);
            // Neighbouring pieces calculate their shared end from the same share, so they meet
            // without a gap. The remainder brings the last piece back to share 0.
            var (c, endDirection, _) = Loop((i + 1) % 72 / 72f, halfStraightLength, turnRadius);
            var outwardDirectionAtStart = new Vector3(startDirection.Z, 0, -startDirection.X);
            var outwardDirectionAtEnd = new Vector3(endDirection.Z, 0, -endDirection.X);
            AddStrip(Tarmac, -3, 3, .05f);
            // The edge alternates between two colours, which only works out at the seam because 72
            // is even. It lies at .09 and the tarmac at .05, so both stay clear of the ground.
            AddStrip(i % 2 == 0 ? White : _teamColour, 3, 3.8f, .09f);

            void AddStrip(SKColor colour, float from, float to, float high)
            {
                b.Color = colour;
                var up = new Vector3(0, high, 0);
                b.AddFace(c + outwardDirectionAtEnd * from + up, c + outwardDirectionAtEnd * to + up,
                    a + outwardDirectionAtStart * to + up, a + outwardDirectionAtStart * from + up);
            }
        }
    }

    private void AddAtrium(MeshBuilder b, Vector3 size)
    {
        var w = size.X;
        var h = size.Y;
        var d = size.Z;
        for (var i = 0; i < 12; i++)
        {
            var x = -w / 2 + i * w / 12;
            for (var k = 0; k < 8; k++)
            {
                // Eight flat panels follow half an ellipse over the hall, from the ground at -d /
                // 2 over the top at h down to d / 2. Each of the 12 bays leaves .15 free at its
                // start as a joint.
                var ((startSin, startCos), (endSin, endCos)) =
                    (MathF.SinCos(k * MathF.PI / 8), MathF.SinCos((k + 1) * MathF.PI / 8));
                // One panel in four stays dark. The factor 3 moves the dark ones by one place from
                // bay to bay: 0 and 4 in the first, 1 and 5 in the second.
                var isLit = (i * 3 + k) % 4 != 0;
                (b.Surface, b.Color) =
                    isLit
                        ? (SurfaceKind.Lamp, new SKColor(214, 162, 104))
                        : (SurfaceKind.Glass, new SKColor(70, 78, 112));
                b.AddFace(new(x + .15f, endSin * h, -endCos * d / 2), new(x + w / 12, endSin * h, -endCos * d / 2),
                    new(x + w / 12, startSin * h, -startCos * d / 2), new(x + .15f, startSin * h, -startCos * d / 2));
            }
        }
        b.Surface = SurfaceKind.Plain;
    }
}
