/*
 * Builds and keeps the backgrounds behind the live garage view, and supplies the light that
 * belongs to each. FrontendCarDisplay passes the same BackdropType to Show and GetAtmosphere, so
 * that the objects and the sky match. Show hides the old scenery, then either switches a kept node
 * on again or creates one, lays the ground and runs one builder for the type. The builders fill
 * MeshBuilders and hang the results below _currentScenery, and they read _teamColour, so both
 * fields have to be set before they run. They work in a common local frame: X is sideways, Z is
 * the distance straight ahead, and a face with normal -Z looks back at the garage.
 */
using System.Numerics;
using SkiaSharp;
using BackdropType = FrontendCarDisplay.BackdropType;

/// <summary>
/// The scenery that is seen through the open gate of the player's garage. Each championship series
/// has its own: first the team's yard, later for example a forest, a pit lane at night or a harbour.
/// </summary>
internal sealed class GarageScenery(Node parent)
{
    /// <summary>
    /// The direction in which the camera looks at first, in degrees. All scenery is built in this direction.
    /// </summary>
    public const float Ahead = 218;

    /// <summary>
    /// Shared by several builders, so a change here recolours vans, walls, posts and fences in more
    /// than one scenery.
    /// </summary>
    private static readonly SKColor White = new(226, 224, 222), DarkGrey = new(58, 62, 84), Steel = new(150, 156, 172);

    /// <summary>The light just after sunset: the sun is behind the hills, straight ahead of the gate.</summary>
    private static readonly Atmosphere EveningAtmosphere = Atmosphere.Dusk with
    {
        SunAzimuthDegrees = 209,
        SunElevationDegrees = 2,
        Sun = new(3.8f, 1.6f, .6f),
        ZenithColor = new(.05f, .06f, .30f),
        HorizonColor = new(1.7f, .62f, .26f),
        GroundColor = new(.06f, .13f, .50f),
        HazeColor = new(.10f, .08f, .24f),
        HazeColorNearSun = new(.48f, .18f, .25f),
        HazeDensity = .0007f,
        SunlitCloudColor = new(1.3f, .46f, .36f),
        ShadedCloudColor = new(.10f, .09f, .22f),
        CloudCover = .42f,
        Exposure = .74f,
        SkyLightStrength = .2f,
        LampBrightness = .5f,
        HasMirroringGround = true,
    };

    /// <summary>
    /// Holds the sceneries built so far, all in the colour _teamColour. At most one of their nodes
    /// is active.
    /// </summary>
    private readonly Dictionary<BackdropType, Node> _sceneryByType = [];
    /// <summary>
    /// The scenery shown now or last, and the parent of whatever a builder creates. It is null
    /// until the first Show.
    /// </summary>
    private Node? _currentScenery;
    private SKColor _teamColour;

    /// <summary>
    /// Each case copies the evening light and replaces only the values it names. Unused, HQ and
    /// Arena fall through to the plain evening. The result depends on the type alone, so it can be
    /// asked for before the scenery has been built.
    /// </summary>
    public static Atmosphere GetAtmosphere(BackdropType type) => type switch
    {
        BackdropType.Forest => EveningAtmosphere with
        {
            ZenithColor = new(.04f, .09f, .19f), HorizonColor = new(1.4f, .66f, .28f),
            HazeColor = new(.08f, .09f, .18f), HazeDensity = .003f
        },
        BackdropType.Night => EveningAtmosphere with
        {
            ZenithColor = new(.012f, .018f, .07f),
            HorizonColor = new(.09f, .09f, .24f),
            Sun = new(.30f, .38f, .74f),
            SunElevationDegrees = 24,
            HazeColor = new(.03f, .03f, .09f),
            HazeColorNearSun = new(.06f, .06f, .14f),
            SunlitCloudColor = new(.1f, .1f, .2f),
            CloudCover = .2f,
            SkyLightStrength = .8f
        },
        BackdropType.Desert => EveningAtmosphere with
        {
            ZenithColor = new(.07f, .07f, .22f), HorizonColor = new(1.9f, .66f, .22f),
            HazeColor = new(.2f, .09f, .16f)
        },
        BackdropType.City => EveningAtmosphere with
        {
            ZenithColor = new(.03f, .035f, .17f), HorizonColor = new(1.4f, .36f, .40f),
            HazeColor = new(.14f, .06f, .2f), HazeDensity = .0012f
        },
        BackdropType.Harbour => EveningAtmosphere with
        {
            ZenithColor = new(.03f, .08f, .19f), HorizonColor = new(1.7f, .68f, .26f),
            HazeColor = new(.12f, .1f, .2f)
        },
        _ => EveningAtmosphere,
    };

    /// <summary>
    /// Only switches the node off and keeps its meshes, so that a later Show of the same type is
    /// cheap. Does nothing before the first Show.
    /// </summary>
    public void Hide() => _currentScenery?.SetActive(false);

    /// <summary>
    /// Gives up every kept scenery, whether shown or not. Afterwards _currentScenery still refers
    /// to a destroyed node, so the caller has to replace it at once, as Show does.
    /// </summary>
    private void Clear()
    {
        foreach (var place in _sceneryByType.Values)
        {
            // Freeing is handed the node, so it comes before the node is destroyed.
            MeshAndTextureDisposer.Free(place);
            place.Destroy();
        }
        // Without this, Show would find a destroyed node under its type and switch it on instead
        // of building a new one.
        _sceneryByType.Clear();
    }

    /// <summary>
    /// Shows the scenery of this type. It is built once and then kept, because
    /// pages often switch between the factory and the place where the team races.
    /// </summary>
    public void Show(BackdropType type, SKColor team)
    {
        // Has to come first: the field is overwritten below, and after that the old scenery could
        // no longer be reached to switch it off.
        Hide();
        // The team's colour is baked into the meshes, so a new colour makes all kept sceneries out
        // of date, not just the one asked for.
        if (_teamColour != team) Clear();
        _teamColour = team;
        // The lookup writes straight into the field: the kept node if there is one, otherwise null
        // until the new node is assigned below.
        if (_sceneryByType.TryGetValue(type, out _currentScenery))
        {
            _currentScenery.SetActive(true);
            return;
        }
        // The node is assigned before anything is built, because AddGround and the builders attach
        // their meshes to this field.
        _sceneryByType[type] = _currentScenery = new Node($"{type}", parent);
        // Turns the local Z axis into the camera's first direction, so that the builders can place
        // things by distance ahead and offset to the side. AddTrees reads the node's world matrix,
        // so the turn must be set before it runs.
        _currentScenery.Transform.LocalEulerAngles = new(0, Ahead, 0);
        // Used for the land, and mixed into the colour of the hills behind it. HQ, Arena, Night
        // and Unused share the last colour.
        SKColor landColour = type switch
        {
            BackdropType.Desert => new(104, 72, 74),
            BackdropType.Harbour => new(40, 62, 84),
            BackdropType.City => new(70, 70, 84),
            BackdropType.Forest => new(44, 64, 58),
            _ => new(44, 52, 66),
        };
        // The slabs end in front of the objects that stand on open land: the desert's freight is
        // at Z 30 and the nearest tents are at about 35, both beyond 24. In the yard, 42 reaches
        // the front of the shed. The other sceneries have paving far past the track.
        var slabRadius = type switch
        {
            BackdropType.Forest or BackdropType.Desert => 24,
            BackdropType.HQ => 42,
            _ => 160,
        };
        AddGround(landColour, slabRadius);
        switch (type)
        {
            case BackdropType.HQ:
                BuildTeamYard();
                break;
            case BackdropType.Forest:
                BuildForestCamp();
                break;
            case BackdropType.Desert:
                Desert();
                break;
            case BackdropType.City:
                City();
                break;
            case BackdropType.Harbour:
                Harbour();
                break;
            // Arena, Night and Unused all get the pit lane. Each still has its own node, because
            // the type is the key, and Night differs by its light.
            default:
                BuildPitLane();
                break;
        }
    }

    /// <param name="isVisibleInReflections">
    /// Whether the floor reflects the shape. Switched off for shapes with
    /// many small lights, whose reflections would distract from the car.
    /// </param>
    private void Show(string name, MeshBuilder builder, bool isVisibleInReflections = true)
    {
        // Smoothing changes the builder, so it is done before the builder is handed over to be
        // shown.
        builder.SmoothShading(30);
        FactoryScene.Show(_currentScenery!, name, builder, CircuitModel.CreatePlainMaterial(2), false)
            .IsVisibleInReflections = isVisibleInReflections;
    }

    /// <summary>
    /// The position is the middle of the underside, so Y 0 stands on the ground and the depth
    /// extends half to each side. For example, the shed at Z 47 with a depth of 10 has its front at
    /// Z 42, which is where its windows go.
    /// </summary>
    private static void AddBox(MeshBuilder b, SKColor colour, Vector3 bottomCentre, Vector3 size) =>
        FactoryScene.AddBox(b, colour, bottomCentre, size);

    /// <summary>Adds slabs in front of the gate, the land behind them, and hills all round.</summary>
    private void AddGround(SKColor landColour, float slabRadius)
    {
        var slabMesh = new MeshBuilder();
        slabMesh.AddDisc(default, slabRadius, 48);
        FactoryScene.Show(_currentScenery!, "Yard", slabMesh, FactoryScene.CreateConcreteSlabMaterial(), false)
            .IsVisibleInReflections = false;
        // Lies .12 below the slabs, so that the two discs don't flicker where they overlap. Its
        // radius of 900 reaches beyond both rows of hills, at 480 and 780.
        var landMesh = new MeshBuilder { Color = landColour };
        landMesh.AddDisc(new(0, -.12f, 0), 900, 48);
        FactoryScene.Show(_currentScenery!, "Land", landMesh, CircuitModel.CreatePlainMaterial(21), false)
            .IsVisibleInReflections = false;
        for (var hillRow = 0; hillRow < 2; hillRow++)
        {
            // The rows are up to 22 and 62 high. The factor below runs from 0 to 1, since .5 is
            // changed by at most .3 and .2. The whole multiples 5 and 13 make it repeat after a
            // full turn, so the ring closes without a step, and hillRow shifts the waves so that
            // the ridges don't line up. The further row takes more of the bluish colour: .85
            // instead of .6.
            var height = 22 + hillRow * 40f;
            FactoryScene.AddHills(_currentScenery!,
                Theme.Mix(landColour, new SKColor(52, 48, 92), .6f + .25f * hillRow), 72, 480 + hillRow * 300, -2,
                angle => height * (.5f + .3f * MathF.Sin(angle * 5 + hillRow)
                    + .2f * MathF.Sin(angle * 13 + hillRow * 2)));
        }
    }

    /// <summary>Builds the team's own yard: a fence, the team's only van, and a shed with lit windows.</summary>
    private void BuildTeamYard()
    {
        var b = new MeshBuilder();
        AddBox(b, DarkGrey, new(-20, 0, 47), new(24, 4.6f, 10));
        // The coloured band is slightly wider than the shed and stands out in front of its wall,
        // so the two surfaces never coincide.
        AddBox(b, _teamColour, new(-20, 3.9f, 41.9f), new(24.2f, .8f, .3f));
        FactoryScene.AddWindows(b, new(-20, .6f, 42), -Vector3.UnitZ, 22, 1, 3, 2.9f, 5);
        AddVan(b, new(12, 0, 27));
        // The posts stand 3 apart from -46 to 44. The three rails are single boxes 92 long,
        // centred on 0, and so run from -46 to 46.
        for (var x = -46; x < 46; x += 3) AddBox(b, Steel, new(x, 0, 44), new(.12f, 1.9f, .12f));
        foreach (var y in (ReadOnlySpan<float>)[.5f, 1.1f, 1.7f]) AddBox(b, Steel, new(0, y, 44), new(92, .07f, .07f));
        AddLampPosts(-6, 17, 23, 40, 6.5f);
        Show("Yard", b);
        AddTrees(70, 260, 150, .4f, 3);
    }

    /// <summary>
    /// The position is the point on the ground below the van's middle. Only the side that faces the
    /// garage has a window, a light and wheels, so a van that is turned round would look
    /// unfinished.
    /// </summary>
    private void AddVan(MeshBuilder b, Vector3 position)
    {
        AddBox(b, _teamColour, position + new Vector3(0, .4f, 0), new(5.6f, 2.1f, 2.1f));
        // Sticks out .02 beyond the body on each side. The panes at -1.08 are in turn .01 in front
        // of this stripe, whose face is at -1.07.
        AddBox(b, White, position + new Vector3(0, 1.2f, 0), new(5.64f, .3f, 2.14f));
        FactoryScene.AddPane(b, position + new Vector3(2, 1.55f, -1.08f), -Vector3.UnitZ, 1.1f, .7f, new(34, 40, 60),
            false);
        FactoryScene.AddPane(b, position + new Vector3(-2.55f, .8f, -1.08f), -Vector3.UnitZ, .2f, .3f,
            new(255, 70, 50));
        foreach (var x in (ReadOnlySpan<float>)[-1.8f, 1.8f])
            AddBox(b, new SKColor(20, 20, 26), position + new Vector3(x, 0, -.9f), new(.8f, .8f, .4f));
    }

    /// <summary>
    /// Puts posts at every step from the first position to the last, including the last if a step
    /// lands on it: -6 to 17 in steps of 23 gives two posts. The posts get a mesh of their own, so
    /// that only they are left out of the reflections, not the caller's other shapes.
    /// </summary>
    private void AddLampPosts(float from, float to, float spacing, float z, float high)
    {
        var b = new MeshBuilder();
        for (var x = from; x <= to; x += spacing)
        {
            AddBox(b, DarkGrey, new(x, 0, z), new(.2f, high, .2f));
            FactoryScene.AddPane(b, new(x, high - .3f, z - .2f), -Vector3.UnitZ, 1.6f, .24f, new(255, 226, 176));
        }
        Show("LampPosts", b, isVisibleInReflections: false);
    }

    /// <summary>
    /// Builds the pit lane: the team's stand on the pit wall, the straight behind it, and a full grandstand.
    /// </summary>
    private void BuildPitLane()
    {
        var b = new MeshBuilder();
        // The wall is .4 deep, so its front is at Z 20.8. The advertising boards below are placed
        // at 20.78, just clear of it.
        AddBox(b, White, new(0, 0, 21), new(240, 1, .4f));
        AddBox(b, new SKColor(214, 216, 224), new(0, .012f, 12.6f), new(240, .01f, .16f));
        AddBox(b, DarkGrey, new(-2.5f, 0, 20), new(6.4f, 1.1f, 1.2f));
        AddBox(b, _teamColour, new(-2.5f, 2.75f, 19.8f), new(7, .28f, 2.2f));
        foreach (var x in (ReadOnlySpan<float>)[-5.8f, .8f]) AddBox(b, Steel, new(x, 0, 20.4f), new(.12f, 2.8f, .12f));
        // Five screens, from -4.9 to -.1, are centred on the stand at -2.5 and alternate between
        // blue and orange.
        for (var i = 0; i < 5; i++)
            FactoryScene.AddPane(b, new(-4.9f + i * 1.2f, 1.3f, 19.7f), -Vector3.UnitZ, 1.05f, .66f,
                i % 2 == 0 ? new(104, 160, 255) : new(255, 190, 96));
        AddBox(b, DarkGrey, new(62, 0, 58), new(96, 15, .5f));
        AddBox(b, DarkGrey, new(62, 14, 51), new(98, .3f, 15));
        AddLampPosts(-64, 8, 18, 42, 12);
        Show("PitWall", b);

        var advertisingBoards = new MeshBuilder { AmbientLightFraction = .9f };
        for (var i = 0; i < 16; i++)
        {
            var x = -64 + i * 8f;
            // Each board shows one horizontal strip of the shared texture and starts again at the
            // first strip when they run out. The boards are 7.6 wide and start 8 apart, which
            // leaves gaps of .4.
            var row = i % CircuitTexturePainter.AdvertisingBoardCount;
            advertisingBoards.AddFace(new(x, .92f, 20.78f), new(x + 7.6f, .92f, 20.78f), new(x + 7.6f, .1f, 20.78f),
                new(x, .1f, 20.78f), new(0, row / (float)CircuitTexturePainter.AdvertisingBoardCount),
                new(1, (row + 1f) / CircuitTexturePainter.AdvertisingBoardCount));
        }
        FactoryScene.Show(_currentScenery!, "Boards", advertisingBoards,
            CircuitModel.CreateTexturedMaterial(CircuitTexturePainter.PaintAdvertisingBoards(), 3), false);
        var crowdMesh = new MeshBuilder { AmbientLightFraction = .7f };
        // Three sloping faces, at 14, 44 and 74, rise from the front row at Z 45 to the back row
        // at Z 57, below the grandstand's roof.
        for (var x = 14f; x < 104; x += 30)
            crowdMesh.AddFace(new(x, 10, 57), new(x + 30, 10, 57), new(x + 30, 2.1f, 45), new(x, 2.1f, 45));
        FactoryScene.Show(_currentScenery!, "Crowd", crowdMesh,
                CircuitModel.CreateTexturedMaterial(CircuitTexturePainter.PaintCrowd(), 4, "STIRS"), false)
            .IsVisibleInReflections = false;
    }

    /// <summary>
    /// Lays out the camp near the origin and moves it as a whole at the end, so the Z values here
    /// are 20 less than the final distances. The trees are added separately and are not moved.
    /// </summary>
    private void BuildForestCamp()
    {
        var b = new MeshBuilder();
        for (var i = 0; i < 4; i++)
        {
            // Add a tent in the team's colours. Tents serve as garages here.
            var x = -27 + i * 11f;
            foreach (var side in (ReadOnlySpan<float>)[-4.4f, 4.4f])
            foreach (var z in (ReadOnlySpan<float>)[15, 22])
                AddBox(b, Steel, new(x + side, 0, z), new(.16f, 3.1f, .16f));

            // The tent's fabric glows, because there are lamps below it.
            var tentColour = i % 2 == 0 ? _teamColour : White;
            // Surface, Color and AmbientLightFraction stay set on the builder and apply to
            // whatever is added next, so each part has to set or reset them.
            b.Surface = SurfaceKind.Lamp;
            b.Color = Theme.Mix(tentColour, Theme.DarkestNavy, .52f);
            // The pairs go round the edge of the roof in one direction, which gives all four sides
            // the same winding. Keep that order when changing the outline.
            foreach (var (from, to) in new[]
                {
                    (new Vector2(-4.7f, 14.7f), new Vector2(4.7f, 14.7f)), (new(4.7f, 14.7f), new(4.7f, 22.3f)),
                    (new(4.7f, 22.3f), new(-4.7f, 22.3f)), (new(-4.7f, 22.3f), new(-4.7f, 14.7f))
                })
            {
                // The peak is above the middle of the tent: 18.5 is halfway between 14.7 and 22.3.
                // It is passed twice because each side is a triangle, but AddFace takes four
                // corners.
                var peak = new Vector3(x, 5.2f, 18.5f);
                b.AddFace(peak, peak, new(x + to.X, 3, to.Y), new(x + from.X, 3, from.Y));
            }
            b.Surface = SurfaceKind.Plain;
            AddLitWall(b, new(196, 134, 88), new(x, 0, 21.6f), 8.6f, 2.9f);
            // AddLitWall leaves the surface plain, so it is set to glow again for the ceiling,
            // which closes the tent at the height of its eaves.
            b.Surface = SurfaceKind.Lamp;
            b.Color = Theme.Mix(tentColour, new SKColor(150, 124, 100), .7f);
            b.AddFace(new(x - 4.6f, 3, 22.2f), new(x + 4.6f, 3, 22.2f), new(x + 4.6f, 3, 14.8f),
                new(x - 4.6f, 3, 14.8f));
            b.Surface = SurfaceKind.Plain;
            FactoryScene.AddPane(b, new(x, 2.7f, 18), -Vector3.UnitZ, 3.4f, .14f, new(255, 246, 222));

            // Add tyres, a bench and a cabinet in front of the light.
            b.AmbientLightFraction = 3;
            AddBox(b, new SKColor(176, 72, 60), new(x - 2.9f, 0, 20.6f), new(1.6f, 1.1f, .8f));
            AddBox(b, Steel, new(x + .4f, .8f, 20.4f), new(2.6f, .1f, .9f));
            foreach (var legX in (ReadOnlySpan<float>)[-.7f, 1.5f])
                AddBox(b, DarkGrey, new(x + legX, 0, 20.4f), new(.1f, .8f, .7f));
            // The tyres are .34 high and stacked .37 apart, so a thin gap separates them.
            for (var tyre = 0; tyre < 3; tyre++)
                AddBox(b, new SKColor(34, 34, 42), new(x + 3.1f, tyre * .37f, 20.4f), new(.72f, .34f, .72f));
            // The same builder is used for the next tent and the lanterns, which would otherwise
            // be brightened as well.
            b.AmbientLightFraction = 1;
        }
        // The line is 44 long with four bays, so its posts are 11 apart, like the tents. They
        // stand at -33, -22, -11, 0 and 11, beside the tents or in the gaps between them. Change
        // both spacings together.
        AddLanterns(b, new(-33, 4.1f, 13.4f), new(11, 4.1f, 13.4f));
        var tentMesh = new MeshBuilder();
        // Moves the tents and lanterns 20 further away and 6 to the side, past the edge of the
        // slabs.
        tentMesh.Add(b, Matrix4x4.CreateTranslation(-6, 0, 20));
        Show("Tents", tentMesh);
        AddTrees(50, 190, 420, .78f, 8);
    }

    /// <summary>Adds a wall with a lamp in front of it: bright in the middle, warm and dim at its ends.</summary>
    private static void AddLitWall(MeshBuilder b, SKColor colour, Vector3 bottomCentre, float width, float height)
    {
        const int wallSegmentCount = 8;
        b.Surface = SurfaceKind.Lamp;
        for (var i = 0; i <= wallSegmentCount; i++)
        {
            var x = (i / (float)wallSegmentCount - .5f) * width;
            // Falls from 1 in the middle to about .41 at the ends: there x is half the width, so
            // the divisor is 1 + 32 / 4 = 9, and .34 + .66 / 9 = .41. The foot of the wall gets
            // .55 of that.
            var brightness = .34f + .66f / (1 + 8 * x * x / (width * width) * 4);
            b.Color = Theme.Mix(new SKColor(40, 26, 34), colour, brightness);
            var topVertex = b.Point(bottomCentre + new Vector3(x, height, 0), default, -Vector3.UnitZ);
            b.Color = Theme.Mix(new SKColor(40, 26, 34), colour, brightness * .55f);
            b.Point(bottomCentre + new Vector3(x, 0, 0), default, -Vector3.UnitZ);
            // Each column adds two points, top then bottom, so the previous column's are at
            // topVertex - 2 and topVertex - 1. The first column has none before it. An extra point
            // added inside the loop would break these indices.
            if (i > 0) b.AddQuad(topVertex - 2, topVertex, topVertex + 1, topVertex - 1);
        }
        b.Surface = SurfaceKind.Plain;
    }

    /// <summary>Adds small lamps on a line that sags between its posts.</summary>
    private static void AddLanterns(MeshBuilder b, Vector3 from, Vector3 to)
    {
        const int bayCount = 4, lampsPerBay = 7;
        // Runs through 28 steps and includes the last, so that the line ends with a post. Every
        // seventh step is a post, which leaves six lamps in each bay.
        for (var i = 0; i <= bayCount * lampsPerBay; i++)
        {
            var lampPosition = Vector3.Lerp(from, to, i / (float)(bayCount * lampsPerBay));
            if (i % lampsPerBay == 0)
            {
                // Reaches from the ground up to the line, so the line's height is also the post's
                // length.
                AddBox(b, Steel, lampPosition with { Y = 0 }, new(.1f, lampPosition.Y, .1f));
                continue;
            }
            // Runs from -1 to 1 between two posts, and the square makes the line sag as a
            // parabola. The lamp next to a post hangs .59 below the line, and those nearest the
            // middle .98.
            var positionInBay = i % lampsPerBay / (float)lampsPerBay * 2 - 1;
            FactoryScene.AddPane(b, lampPosition - new Vector3(0, .8f * (1 - positionInBay * positionInBay) + .2f, 0),
                -Vector3.UnitZ, .2f, .2f, new(255, 214, 140));
        }
    }

    private void Desert()
    {
        var b = new MeshBuilder();
        // The fixed seed gives the same desert each time it is built. The stones draw from the
        // same sequence after the hills, so one more or one fewer draw above moves everything that
        // follows.
        var random = new Random(4);
        for (var i = 0; i < 16; i++)
        {
            // Spreads the table mountains about 20 degrees apart from -162 to 142 degrees, where 0
            // is straight ahead. Sine therefore gives X and cosine gives Z.
            var angle = (i / 16f - .5f) * MathF.Tau * .9f;
            var distance = 130 + random.NextSingle() * 260;
            var width = 24 + random.NextSingle() * 44;
            var high = 22 + random.NextSingle() * 46;
            b.Color = Theme.Mix(new SKColor(196, 104, 66), new SKColor(150, 84, 78), random.NextSingle());
            // The outline goes from the foot up to the middle of the top: a slope of rubble, a
            // small ledge, a steep cliff and an almost flat top. It starts at -1 so that the foot
            // is sunk into the land, which lies at -.12.
            b.AddRoundShape(new(MathF.Sin(angle) * distance, -1, MathF.Cos(angle) * distance),
            [
                new(width * 1.5f, 0), new(width * 1.1f, high * .34f), new(width * .84f, high * .4f),
                new(width * .8f, high * .94f), new(width * .7f, high), new(0, high * 1.02f)
            ], 11);
        }
        // Add boxes of air freight, which stand in the sand below the lamps.
        foreach (var x in (ReadOnlySpan<float>)[-13, 12])
        {
            AddBox(b, DarkGrey, new(x, 0, 30), new(4, 1.1f, 1.4f));
            AddBox(b, _teamColour, new(x, 1.1f, 30), new(3.4f, .5f, 1.1f));
        }
        AddLampPosts(-10, 15, 25, 31, 6);
        for (var i = 0; i < 26; i++)
        {
            b.Color = new SKColor(150, 112, 84);
            b.AddRoundShape(new(random.NextSingle() * 150 - 85, -.2f, 34 + random.NextSingle() * 80),
                [new(.7f + random.NextSingle() * 1.6f, 0), new(.6f, .9f), new(0, 1.1f)], 6);
        }
        Show("Desert", b);
    }

    private void City()
    {
        var b = new MeshBuilder();
        var random = new Random(11);
        for (var i = 0; i < 46; i++)
        {
            var row = i % 3;
            // The integer division is intended: three buildings in a row of i share a column, one
            // in each row of the city. Columns are 21 apart and shifted by up to 5, so neighbours
            // start at least 16 apart and can't overlap at a width below 15.
            var x = (i / 3 - 7.5f) * 21 + random.NextSingle() * 5;
            var z = 88 + row * 40 + random.NextSingle() * 8;
            var width = 11 + random.NextSingle() * 4;
            // Rows further back are taller, 46 to 80 in the last against 16 to 50 in the first, so
            // that they show above those in front.
            var high = 16 + row * 15 + random.NextSingle() * 34;
            AddBox(b, Theme.Mix(DarkGrey, new SKColor(96, 84, 116), random.NextSingle()), new(x, 0, z),
                new(width, high, width));
            FactoryScene.AddWindows(b, new(x, .4f, z - width / 2), -Vector3.UnitZ, width - 1, (int)(high / 3.4f), 3.4f,
                2.4f, i);
            // Puts windows on the side wall that faces the middle of the view, which is the one
            // seen from the garage: the left wall of buildings on the right, and the other way
            // round.
            FactoryScene.AddWindows(b, new(x - MathF.Sign(x) * width / 2, .4f, z), new(-MathF.Sign(x), 0, 0), width - 1,
                (int)(high / 3.4f), 3.4f, 2.6f, i + 50);
            if (i % 5 == 0) FactoryScene.AddPane(b, new(x, high, z), -Vector3.UnitZ, .7f, .7f, new(255, 74, 62));
        }
        // Add the wall, the fence and the lamps of the street circuit, which runs past the garage.
        AddBox(b, White, new(0, 0, 17), new(150, 1, .5f));
        for (var i = 0; i < 38; i++)
        {
            AddBox(b, i % 2 == 0 ? _teamColour : White, new(-74 + i * 4f, .15f, 16.7f), new(3.9f, .7f, .1f));
            // The posts start at Y 1, on top of the wall, and end at 3.6. The wires below are
            // strung within that height.
            AddBox(b, Steel, new(-74 + i * 4f, 1, 17), new(.1f, 2.6f, .1f));
        }
        for (var y = 1.4f; y < 3.6f; y += .44f) AddBox(b, Steel, new(0, y, 17), new(150, .04f, .04f));
        for (var x = -60; x <= 40; x += 20)
        {
            AddBox(b, DarkGrey, new(x, 0, 20), new(.25f, 9, .25f));
            FactoryScene.AddPane(b, new(x, 8.7f, 19.8f), -Vector3.UnitZ, 1.8f, .3f, new(255, 236, 200));
        }
        // The wall and the fence share this mesh with the windows, so they aren't reflected
        // either.
        Show("City", b, isVisibleInReflections: false);
    }

    private void Harbour()
    {
        var b = new MeshBuilder();
        SKColor[] containerColours =
            [new(178, 72, 58), new(62, 106, 150), _teamColour, new(206, 160, 84), new(122, 130, 142)];
        for (var i = 0; i < 26; i++)
        {
            // Eleven columns are filled floor by floor: 13 becomes column 2 on floor 1, at X -30.8
            // and Y 2.6. Columns 6 and 7 stay empty on all floors, and 4 and 5 are one container
            // high.
            var (column, floor) = (i % 11, i / 11);
            // Leave out the containers in front of the gate, so that the water stays in view.
            if (((column * 7 + floor * 3) % 5 == 0 && floor > 0) || column is 6 or 7 || (column is 4 or 5 && floor > 0))
                continue;
            // Gives 3 halfway between two lamps and 7 right at a lamp. The first column, 2 from
            // its lamp, gets about 6.4.
            b.AmbientLightFraction = 3 + 4 * GetLamplight(-44 + column * 6.6f);
            AddBox(b, containerColours[(i * 3 + floor) % containerColours.Length],
                new(-44 + column * 6.6f, floor * 2.6f, 33 + column % 2 * .6f), new(6.1f, 2.5f, 2.5f));
        }
        b.AmbientLightFraction = 3.4f;

        // Add cranes above a ship with lit windows.
        foreach (var x in (ReadOnlySpan<float>)[-40, -6, 30])
        {
            // The legs lean inwards, from 5 on either side of the crane's middle at the ground to
            // 3 at the top.
            foreach (var legX in (ReadOnlySpan<float>)[-5, 5])
                FactoryScene.AddLatticeBeam(b, new SKColor(204, 96, 64), new(x + legX, 0, 47),
                    new(x + legX * .6f, 26, 47), 1.2f);
            // The jib reaches from Z 34 to 84 and so spans the ship, whose hull lies between 65
            // and 83.
            FactoryScene.AddLatticeBeam(b, new SKColor(204, 96, 64), new(x, 26, 34), new(x, 27, 84), 1.6f);
            AddBox(b, White, new(x, 22.5f, 45), new(3, 2.4f, 3));
            FactoryScene.AddPane(b, new(x, 28, 47), -Vector3.UnitZ, .8f, .8f, new(255, 74, 62));
        }
        AddBox(b, new SKColor(44, 48, 66), new(-14, -1, 74), new(120, 9, 18));
        AddBox(b, new SKColor(150, 62, 54), new(-14, -1, 64.9f), new(120, 2.4f, .3f));
        // The containers stand on the deck at Y 8. The remainder runs through 0, 2, 1, so the
        // stacks are one, three and two containers high in turn.
        for (var i = 0; i < 14; i++)
            AddBox(b, containerColours[(i * 2 + 1) % containerColours.Length], new(-60 + i * 6.4f, 8, 74),
                new(6.1f, 2.6f + i * 5 % 3 * 2.6f, 12));
        AddBox(b, White, new(0, 8, 72), new(13, 15, 14));
        FactoryScene.AddWindows(b, new(0, 9, 65), -Vector3.UnitZ, 12, 4, 3.4f, 1.7f, 3);
        for (var x = -66f; x < 40; x += 4.4f)
            FactoryScene.AddPane(b, new(x, 4.4f, 64.7f), -Vector3.UnitZ, .8f, .8f, new(250, 204, 140));
        b.AmbientLightFraction = 1;
        // The lamps' start of -46 and spacing of 16 are repeated in GetLamplight. Change them
        // together, or the bright containers will no longer be next to the lamps.
        for (var x = -46; x <= 34; x += 16)
        {
            AddBox(b, DarkGrey, new(x, 0, 21), new(.3f, 10, .3f));
            FactoryScene.AddPane(b, new(x, 9.7f, 20.8f), -Vector3.UnitZ, 2, .3f, new(255, 236, 200));
        }
        Show("Harbour", b);

        // The light of the quay's lamps at this position, from 0 to 1. The lamps stand 16 m apart.
        static float GetLamplight(float x) => MathF.Pow(MathF.Cos((x + 46) / 16 * MathF.PI), 2);
    }

    /// <param name="firShare">The share of firs, from 0 to 1.</param>
    /// <param name="brightness">
    /// The brightness of the trees: about 1 for almost black ones, 8 for clearly visible ones.
    /// </param>
    private void AddTrees(float from, float to, int count, float firShare, float brightness = 1)
    {
        // The fixed seed grows the same wood whenever a scenery is rebuilt, for example after a
        // change of the team's colour.
        var random = new Random(5);
        var otherTrees = new List<Instance>();
        var firTrees = new List<Instance>();
        for (var i = 0; i < count; i++)
        {
            var angle = (random.NextSingle() - .5f) * MathF.Tau;
            // Multiplying two random numbers crowds the trees towards the near edge: the average
            // is a quarter of the way, or about 118 for 70 to 260. Trees in the gap below are
            // dropped and not replaced, so fewer than count are planted.
            var distance = from + random.NextSingle() * random.NextSingle() * (to - from);

            // Leave out trees in front of the sunset.
            if (MathF.Abs(angle + .1f) < .24f) continue;
            // Distant trees are lighter, as if in mist, because otherwise a wood would look like a dark wall.
            var treeBrightness = (.75f + random.NextSingle() * .35f) * (.7f + 1.9f * (distance - from) / (to - from))
                * brightness;
            // Scales and turns the tree about its own trunk before moving it; in another order it
            // would swing round the garage. The turn is derived from the angle, so neighbouring
            // trees don't look alike. The node's world matrix is applied last, because the
            // instances are given their place in the world.
            var place = Matrix4x4.CreateScale(.8f + random.NextSingle() * .8f)
                * Matrix4x4.CreateRotationY(angle * 9)
                * Matrix4x4.CreateTranslation(MathF.Sin(angle) * distance, -.1f, MathF.Cos(angle) * distance);
            (random.NextSingle() < firShare ? firTrees : otherTrees).Add(new(
                place * _currentScenery!.Transform.WorldMatrix,
                new(treeBrightness * .2f, treeBrightness * .34f, treeBrightness * .62f, 1)));
        }
        FactoryScene.AddTrees(_currentScenery!, otherTrees, firTrees);
    }
}
