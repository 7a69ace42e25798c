/*
 * Builds the scenery round the car at home, one place at a time, as a tree of nodes under the
 * given parent. Show is the way in: it wakes the place that stands already if nothing has changed,
 * or else frees it, sets the new root and team colour, lays the ground and calls the one method
 * that builds the type. These builders read _place and _team, so both must be set before they run.
 * They work in the place's own coordinates, with the car near the origin and +Z ahead of the
 * camera. Hide keeps the tree for the next Show.
 */
using System.Numerics;
using SkiaSharp;
using BackdropType = FrontendCarDisplay.BackdropType;
using Matrix4x4 = System.Numerics.Matrix4x4;

/// <summary>
/// Where the player's car waits at home. A team begins in a yard before its workshop; with each series it comes to a larger
/// place. Two of them are the pit lane, by day's end and at night.
/// </summary>
internal sealed class HomePlaces(Node parent)
{
    /// <summary>The way in which the camera looks first; everything is built along it.</summary>
    private const float Ahead = 218;

    private static readonly SKColor White = new(226, 224, 222), Dark = new(58, 62, 84), Steel = new(150, 156, 172);

    private static readonly Atmosphere Evening = PitLaneSet.Evening;

    private Node? _place;
    /// <summary>
    /// What _place was built from. Show compares it with the new wish to tell whether the standing
    /// place will still do.
    /// </summary>
    private (BackdropType Type, string Name, SKColor Team) _shown;
    private SKColor _team;

    /// <summary>
    /// Ask this before Show, which has no arm for these three types and would build the harbour for
    /// them.
    /// </summary>
    public static bool IsPitLane(BackdropType type) => type is BackdropType.Unused or BackdropType.Arena or BackdropType.Night;

    /// <summary>
    /// Each arm copies Evening and replaces only what it names, so a change to PitLaneSet.Evening
    /// reaches the other places too. Night, for one, names no SunAzimuth and keeps that of Evening.
    /// </summary>
    public static Atmosphere LightOf(BackdropType type) => type switch
    {
        BackdropType.HQ => Evening with { Sun = new(2.7f, 1.3f, .8f), Zenith = new(.16f, .18f, .58f), Horizon = new(1.15f, .56f, .48f), SunAzimuth = 110, SunHeight = 9, SkyLight = .3f, Exposure = .56f, Lamps = .1f },
        BackdropType.Forest => Evening with { Zenith = new(.16f, .27f, .46f), Horizon = new(.62f, .66f, .62f), Sun = new(4.2f, 3.1f, 1.8f), SunAzimuth = 150, SunHeight = 14, Haze = new(.34f, .42f, .46f), HazeDensity = .0062f, SkyLight = .58f },
        BackdropType.Night => Evening with { Zenith = new(.02f, .03f, .10f), Horizon = new(.10f, .09f, .22f), Ground = new(.04f, .04f, .08f), Sun = new(.34f, .42f, .80f), SunHeight = 34, Haze = new(.06f, .06f, .14f), HazeSun = new(.1f, .1f, .2f), Clouds = .2f, Lamps = 1, SkyLight = .5f, Exposure = .92f },
        BackdropType.Desert => Evening with { Zenith = new(.24f, .30f, .62f), Horizon = new(1.9f, .92f, .46f), Ground = new(.42f, .24f, .14f), Sun = new(8.6f, 4.4f, 1.9f), SunAzimuth = 128, SunHeight = 13, Haze = new(.90f, .46f, .28f), HazeDensity = .0016f, Clouds = .15f, SkyLight = .52f },
        BackdropType.City => Evening with { Zenith = new(.07f, .08f, .30f), Horizon = new(.86f, .34f, .52f), Sun = new(4.6f, 2.2f, 2f), SunAzimuth = 92, SunHeight = 11, Haze = new(.32f, .18f, .36f), HazeDensity = .0022f, Lamps = .8f, SkyLight = .46f },
        BackdropType.Harbour => Evening with { Zenith = new(.08f, .18f, .38f), Horizon = new(1.15f, .60f, .40f), Ground = new(.08f, .12f, .18f), Sun = new(6.6f, 3.2f, 1.5f), SunAzimuth = 104, SunHeight = 13, Haze = new(.36f, .32f, .40f), HazeDensity = .0015f, Lamps = .5f },
        _ => Evening,
    };

    public void Hide() => _place?.SetActive(false);

    public void Show(BackdropType type, string name, SKColor team)
    {
        // Name and colour count as well as type, because they are built into the sign and the
        // meshes: a new team colour alone means building everything again.
        if (_place != null && _shown == (type, name, team))
        {
            _place.SetActive(true);
            return;
        }
        if (_place != null)
        {
            // Free is handed the old tree while it still stands, so it comes before Destroy.
            CircuitResources.Free(_place);
            _place.Destroy();
        }
        (_shown, _team) = ((type, name, team), team);
        _place = new Node($"{type}", parent);
        // Turns the place so that its +Z lies where the scene camera looks, which starts at yaw
        // 218 too; the two numbers have to change together. It must be done before the builders
        // run, because Trees multiplies the world transform into its instances.
        _place.Transform.LocalEulerAngles = new(0, Ahead, 0);
        Ground(type switch
        {
            BackdropType.Desert => new(198, 142, 92), BackdropType.Harbour => new(40, 62, 84), BackdropType.City => new(70, 70, 84), BackdropType.Forest => new(74, 100, 74), _ => new(96, 134, 100),
        }, type == BackdropType.City ? 220 : 60);
        switch (type)
        {
            case BackdropType.HQ: Yard(name); break;
            case BackdropType.Forest: Woods(); break;
            case BackdropType.Desert: Desert(); break;
            case BackdropType.City: City(); break;
            default: Harbour(); break;
        }
    }

    private void Show(string name, MeshBuilder builder, bool shadows = true)
    {
        builder.Smooth(30);
        FactoryScene.Show(_place!, name, builder, CircuitModel.Plain(2), shadows);
    }

    /// <summary>
    /// The foot is the middle of the underside: the box grows upwards from it and half its size to
    /// each side. A foot at z 23 with a depth of 16 thus puts the front at 15.
    /// </summary>
    private static void Box(MeshBuilder b, SKColor colour, Vector3 foot, Vector3 size) => FactoryScene.Box(b, colour, foot, size);

    /// <summary>Slabs under the car, the land behind them, and hills round it.</summary>
    private void Ground(SKColor land, float slabs)
    {
        var yard = new MeshBuilder();
        yard.Disc(default, slabs, 48);
        var stone = new Material("StudioFloor") { Order = 20 };
        stone.Keyword("OUTDOORS", true);
        FactoryScene.Show(_place!, "Yard", yard, stone, false).Mirrored = false;

        // Wherever it is, somebody has put a lamp beside the car.
        var lamp = new Node("CarLight", _place).Add<Light>();
        (lamp.Kind, lamp.Color, lamp.Intensity, lamp.Range) = (LightKind.Point, new Vector3(1, .84f, .64f), 2.6f, 16);
        lamp.Node.Transform.LocalPosition = new(-4.5f, 4.6f, -3.5f);
        // The land lies 0.12 below the slabs, so the two discs do not fight for the same height.
        // Its 900 metres reach past both rings of hills, at 480 and 780.
        var around = new MeshBuilder { Color = land };
        around.Disc(new(0, -.12f, 0), 900, 48);
        FactoryScene.Show(_place!, "Land", around, CircuitModel.Plain(21), false).Mirrored = false;
        for (var line = 0; line < 2; line++)
        {
            var hills = new MeshBuilder { Color = Theme.Mix(land, new SKColor(86, 74, 112), .55f + .25f * line), Occlusion = .8f };
            var (radius, height) = (480 + line * 300f, 22 + line * 40f);
            for (var i = 0; i < 72; i++)
            {
                // Each piece ends at the point where the next begins, and the remainder in Top
                // makes point 72 the same as point 0, so the ring closes. The lower edge at -2 is
                // hidden under the land.
                var (a, b) = (Top(i), Top(i + 1));
                hills.Quad(hills.Point(a), hills.Point(b), hills.Point(b with { Y = -2 }), hills.Point(a with { Y = -2 }));
            }
            var material = CircuitModel.Plain(25);
            material.TwoSided = true;
            FactoryScene.Show(_place!, "Hills", hills, material, false).Mirrored = false;

            Vector3 Top(int i)
            {
                var angle = MathF.Tau * (i % 72) / 72;
                // The factor stays between 0 and 1, as 0.5 is moved by at most 0.3 and 0.2, so no
                // hilltop sinks below zero. Whole waves, 5 and 13 to the round, let the ends meet,
                // and line shifts them so that the two rings differ. In the first ring point 0 is
                // 11 high.
                return new(MathF.Sin(angle) * radius, height * (.5f + .3f * MathF.Sin(angle * 5 + line) + .2f * MathF.Sin(angle * 13 + line * 2)), MathF.Cos(angle) * radius);
            }
        }
    }

    /// <summary>The first workshop: two gates, a van, and the lamps on over the door.</summary>
    private void Yard(string name)
    {
        // So far to the right that its gates stand beside the car.
        const float Beside = 10;
        var b = new MeshBuilder();
        Box(b, White, new(-2, 0, 23), new(38, 6.4f, 16));
        Box(b, _team, new(-2, 5, 14.9f), new(38.2f, 1.5f, .3f));
        Box(b, Dark, new(-2, 6.4f, 23), new(39, .4f, 17));
        // Each layer stands a little nearer to the camera than the last: gate front at 14.775, lit
        // pane at 14.7, light strip at 14.64, shelves and figure at 14.55. Whatever is moved back
        // behind its neighbour disappears.
        foreach (var x in (ReadOnlySpan<float>)[-13, -3])
        {
            Box(b, Dark, new(x, 0, 14.9f), new(8.6f, 4.7f, .25f));
            FactoryScene.Pane(b, new(x, 0, 14.7f), -Vector3.UnitZ, 7.9f, 4.3f, new(250, 190, 118));
            FactoryScene.Pane(b, new(x, 3.6f, 14.64f), -Vector3.UnitZ, 6, .25f, new(255, 250, 236));
            // Shelves and somebody at the bench.
            Box(b, new SKColor(92, 56, 46), new(x - 2.6f, 0, 14.6f), new(1.8f, 2.4f, .1f));
            Box(b, new SKColor(74, 42, 40), new(x + 1.6f, 0, 14.6f), new(.5f, 1.75f, .1f));
            Box(b, new SKColor(92, 56, 46), new(x + 2.6f, .8f, 14.6f), new(1.8f, .2f, .1f));
        }
        FactoryScene.Windows(b, new(9, 1.1f, 15), -Vector3.UnitZ, 12, 1, 3, 2.9f, 5);

        // The van that still does all journeys, and what lies about in a yard.
        Box(b, _team, new(-22.5f, .5f, 11), new(2.3f, 2.1f, 5.6f));
        Box(b, White, new(-22.5f, 1.4f, 11), new(2.34f, .35f, 5.64f));
        Box(b, new SKColor(34, 40, 60), new(-22.5f, 1.6f, 8.15f), new(2, .8f, .1f));
        foreach (var z in (ReadOnlySpan<float>)[9.2f, 12.8f])
            foreach (var x in (ReadOnlySpan<float>)[-23.5f, -21.5f]) Box(b, new SKColor(20, 20, 26), new(x, 0, z), new(.35f, .9f, .9f));
        // Five tyres in two layers: i % 3 picks the place in the row and the whole part of i / 3
        // the layer. Number 4 lies at x 6.5 and height 0.4, just above the 0.38 of the tyre below.
        for (var i = 0; i < 5; i++)
        {
            b.Color = new SKColor(26, 26, 32);
            b.Lathe(new(5.6f + i % 3 * .9f, i / 3 * .4f, 13.6f), [new(.36f, 0), new(.36f, .38f), new(0, .38f)], 14);
        }
        // The workshop is built round its own middle and moved as a whole. The sign and the lamp
        // are made apart from this mesh, so they add Beside themselves.
        var moved = new MeshBuilder();
        moved.Add(b, Matrix4x4.CreateTranslation(Beside, 0, 0));
        Show("Workshop", moved);
        var board = new MeshBuilder { Occlusion = 1 };
        board.Face(new(Beside - 16, 6.35f, 14.7f), new(Beside, 6.35f, 14.7f), new(Beside, 5.15f, 14.7f), new(Beside - 16, 5.15f, 14.7f));
        var ink = _team.IsLight() ? new SKColor(24, 26, 34) : SKColors.White;
        FactoryScene.Show(_place!, "Name", board, CircuitModel.Pictured(TrackSigns.PaintSign(name.ToUpperInvariant(), _team, ink, 1024, 76), 3, "LIT_FROM_INSIDE"), false);
        Lamp(new(Beside - 8, 4.6f, 12), 16);
        Trees(34, 150, 240, .4f);
    }

    private void Woods()
    {
        var b = new MeshBuilder();
        for (var i = 0; i < 4; i++)
        {
            // Tents in the team's colours stand for garages here.
            var x = -27 + i * 11f;
            foreach (var side in (ReadOnlySpan<float>)[-4.4f, 4.4f])
                foreach (var z in (ReadOnlySpan<float>)[15, 22]) Box(b, Steel, new(x + side, 0, z), new(.16f, 3.1f, .16f));
            b.Color = i % 2 == 0 ? _team : White;
            // Goes round the four edges of the roof, corner to corner. Each edge makes a triangle
            // with the peak, which is passed twice because Face takes four corners.
            foreach (var (from, to) in new[] { (new Vector2(-4.7f, 14.7f), new Vector2(4.7f, 14.7f)), (new(4.7f, 14.7f), new(4.7f, 22.3f)), (new(4.7f, 22.3f), new(-4.7f, 22.3f)), (new(-4.7f, 22.3f), new(-4.7f, 14.7f)) })
            {
                var peak = new Vector3(x, 5.2f, 18.5f);
                b.Face(peak, peak, new(x + to.X, 3, to.Y), new(x + from.X, 3, from.Y));
            }
            Box(b, Dark, new(x, 0, 21.6f), new(8.6f, 2.9f, .1f));
            (b.Kind, b.Color) = (SurfaceKind.Lamp, Theme.Mix(b.Color, new SKColor(122, 108, 96), .8f));
            b.Face(new(x - 4.6f, 3, 22.2f), new(x + 4.6f, 3, 22.2f), new(x + 4.6f, 3, 14.8f), new(x - 4.6f, 3, 14.8f));
            // Kind stays on the builder until it is changed, so without this the lamps' surface
            // would pass to everything built after it.
            b.Kind = SurfaceKind.Plain;
            FactoryScene.Pane(b, new(x, 2.7f, 18), -Vector3.UnitZ, 3.4f, .14f, new(255, 246, 222));
            Box(b, new SKColor(150, 62, 54), new(x - 2.6f, 0, 20.6f), new(1.6f, 1.1f, .8f));
            Lamp(new(x, 2.5f, 17), 9);
        }
        Show("Tents", b);
        Trees(27, 190, 620, .78f);
    }

    private void Desert()
    {
        var b = new MeshBuilder();
        // A fixed seed gives the same desert each time. Hills and stones draw from one sequence,
        // so one more or one fewer draw in the first loop moves all that follows.
        var random = new Random(4);
        for (var i = 0; i < 16; i++)
        {
            // The hills stand about 20 degrees apart, from -162 to 142, with number 8 straight
            // ahead; the gap left over lies behind the camera's first view. They are 130 to 390
            // metres away.
            var (angle, far) = ((i / 16f - .5f) * MathF.Tau * .9f, 130 + random.NextSingle() * 260);
            var (wide, high) = (24 + random.NextSingle() * 44, 22 + random.NextSingle() * 46);
            b.Color = Theme.Mix(new SKColor(196, 104, 66), new SKColor(150, 84, 78), random.NextSingle());
            // The pairs are radius and height from the foot up: a slope to a third of the height,
            // a narrow ledge, a steep wall and a nearly flat top that closes at radius 0. The foot
            // starts at -1, below the land.
            b.Lathe(new(MathF.Sin(angle) * far, -1, MathF.Cos(angle) * far), [new(wide * 1.5f, 0), new(wide * 1.1f, high * .34f), new(wide * .84f, high * .4f), new(wide * .8f, high * .94f), new(wide * .7f, high), new(0, high * 1.02f)], 11);
        }
        // A roof against the sun, and lamps that go on under it.
        Box(b, White, new(-8, 5, 20), new(40, .5f, 10));
        Box(b, _team, new(-8, 4.6f, 14.9f), new(40.2f, 1, .3f));
        for (var x = -26; x <= 10; x += 12) Box(b, Steel, new(x, 0, 20), new(.6f, 5, .6f));
        for (var x = -22; x <= 6; x += 7) FactoryScene.Pane(b, new(x, 4.7f, 17), -Vector3.UnitZ, 4, .16f, new(255, 246, 222));
        foreach (var x in (ReadOnlySpan<float>)[-20, -9, 2])
        {
            Box(b, Dark, new(x, 0, 22), new(4, 1.1f, 1.4f));
            Box(b, _team, new(x, 1.1f, 22), new(3.4f, .5f, 1.1f));
            Lamp(new(x, 4, 18), 12);
        }
        for (var i = 0; i < 26; i++)
        {
            b.Color = new SKColor(150, 112, 84);
            b.Lathe(new(random.NextSingle() * 150 - 85, -.2f, 34 + random.NextSingle() * 80), [new(.7f + random.NextSingle() * 1.6f, 0), new(.6f, .9f), new(0, 1.1f)], 6);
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
            // Three rows deep: i % 3 is the row, i / 3 the column, and the sixteenth column has
            // only its front house. Rows begin at z 88, 128 and 168, and each is 15 higher than
            // the one before, from 16 to 50 in front up to 46 to 80 at the back, so that the back
            // ones show over the front.
            var (x, z) = ((i / 3 - 7.5f) * 21 + random.NextSingle() * 5, 88 + row * 40 + random.NextSingle() * 8);
            var (wide, high) = (11 + random.NextSingle() * 4, 16 + row * 15 + random.NextSingle() * 34);
            Box(b, Theme.Mix(Dark, new SKColor(96, 84, 116), random.NextSingle()), new(x, 0, z), new(wide, high, wide));
            FactoryScene.Windows(b, new(x, .4f, z - wide / 2), -Vector3.UnitZ, wide - 1, (int)(high / 3.4f), 3.4f, 2.4f, i);
            // These windows are on the side wall that looks towards the middle of the street. Sign
            // would give no direction at x 0, but the columns nearest to it lie between -10.5 and
            // -5.5 and from 10.5 up.
            FactoryScene.Windows(b, new(x - MathF.Sign(x) * wide / 2, .4f, z), new(-MathF.Sign(x), 0, 0), wide - 1, (int)(high / 3.4f), 3.4f, 2.6f, i + 50);
            if (i % 5 == 0) FactoryScene.Pane(b, new(x, high, z), -Vector3.UnitZ, .7f, .7f, new(255, 74, 62));
        }
        // The street circuit runs past: wall, fence and lamps.
        Box(b, White, new(0, 0, 17), new(150, 1, .5f));
        for (var i = 0; i < 38; i++)
        {
            Box(b, i % 2 == 0 ? _team : White, new(-74 + i * 4f, .15f, 16.7f), new(3.9f, .7f, .1f));
            Box(b, Steel, new(-74 + i * 4f, 1, 17), new(.1f, 2.6f, .1f));
        }
        for (var y = 1.4f; y < 3.6f; y += .44f) Box(b, Steel, new(0, y, 17), new(150, .04f, .04f));
        for (var x = -60; x <= 40; x += 20)
        {
            Box(b, Dark, new(x, 0, 20), new(.25f, 9, .25f));
            FactoryScene.Pane(b, new(x, 8.7f, 19.8f), -Vector3.UnitZ, 1.8f, .3f, new(255, 236, 200));
            Lamp(new(x, 8.4f, 19), 13);
        }
        Show("City", b);
    }

    private void Harbour()
    {
        var b = new MeshBuilder();
        SKColor[] paints = [new(178, 72, 58), new(62, 106, 150), _team, new(206, 160, 84), new(122, 130, 142)];
        for (var i = 0; i < 26; i++)
        {
            var (column, floor) = (i % 11, i / 11);
            // The and binds before the or: columns 6 and 7 stay free on every floor, which leaves
            // a gap in the row, while the remainder test takes single boxes out of the upper
            // floors only. On floor 1, column 1 gives 10 and is left out.
            if ((column * 7 + floor * 3) % 5 == 0 && floor > 0 || column is 6 or 7) continue;
            Box(b, paints[(i * 3 + floor) % paints.Length], new(-44 + column * 6.6f, floor * 2.6f, 33 + column % 2 * .6f), new(6.1f, 2.5f, 2.5f));
        }
        // Cranes over a ship whose crew is still up.
        foreach (var x in (ReadOnlySpan<float>)[-40, -6, 30])
        {
            foreach (var leg in (ReadOnlySpan<float>)[-5, 5]) FactoryScene.Lattice(b, new SKColor(204, 96, 64), new(x + leg, 0, 47), new(x + leg * .6f, 26, 47), 1.2f);
            FactoryScene.Lattice(b, new SKColor(204, 96, 64), new(x, 26, 34), new(x, 27, 84), 1.6f);
            Box(b, White, new(x, 22.5f, 45), new(3, 2.4f, 3));
            FactoryScene.Pane(b, new(x, 28, 47), -Vector3.UnitZ, .8f, .8f, new(255, 74, 62));
        }
        // The hull reaches from -1 to 8, and that is why cargo and bridge below stand at height 8.
        Box(b, new SKColor(44, 48, 66), new(-14, -1, 74), new(120, 9, 18));
        Box(b, new SKColor(150, 62, 54), new(-14, -1, 64.9f), new(120, 2.4f, .3f));
        // The remainder is taken before the last product, so the stacks repeat as one, three and
        // two boxes high: 2.6, 7.8 and 5.2.
        for (var i = 0; i < 14; i++) Box(b, paints[(i * 2 + 1) % paints.Length], new(-60 + i * 6.4f, 8, 74), new(6.1f, 2.6f + i * 5 % 3 * 2.6f, 12));
        Box(b, White, new(38, 8, 74), new(10, 15, 14));
        FactoryScene.Windows(b, new(38, 9, 67), -Vector3.UnitZ, 9, 4, 3.4f, 1.8f, 3);
        for (var x = -46; x <= 34; x += 16)
        {
            Box(b, Dark, new(x, 0, 21), new(.3f, 10, .3f));
            FactoryScene.Pane(b, new(x, 9.7f, 20.8f), -Vector3.UnitZ, 2, .3f, new(255, 236, 200));
            Lamp(new(x, 9, 20), 13);
        }
        Show("Harbour", b);
    }

    /// <summary>A glow in the air, and its light on the ground.</summary>
    private void Lamp(Vector3 at, float reach)
    {
        var lamp = new Node("Lamp", _place).Add<Light>();
        (lamp.Kind, lamp.Color, lamp.Intensity, lamp.Range) = (LightKind.Point, new Vector3(1, .82f, .58f), 2.6f, reach);
        // The place is local, so the lamp turns with the scenery and goes when the place is
        // destroyed.
        lamp.Node.Transform.LocalPosition = at;
    }

    /// <param name="firs">How many of them are firs.</param>
    private void Trees(float from, float to, int count, float firs)
    {
        var random = new Random(5);
        var kinds = new[] { new List<Instance>(), new List<Instance>() };
        for (var i = 0; i < count; i++)
        {
            // The product of two random numbers is 0.25 on average, which crowds the trees near
            // the inner edge: between 34 and 150 the mean distance is 63 and not 92. None stands
            // closer than from.
            var (angle, far) = ((random.NextSingle() - .5f) * MathF.Tau, from + random.NextSingle() * random.NextSingle() * (to - from));
            var shade = .75f + random.NextSingle() * .35f;
            // Size, then turn, then place: in another order the distance would be scaled or the
            // tree swung round the car. Nine times the angle makes neighbours face different ways.
            var place = Matrix4x4.CreateScale(.8f + random.NextSingle() * .8f) * Matrix4x4.CreateRotationY(angle * 9) * Matrix4x4.CreateTranslation(MathF.Sin(angle) * far, -.1f, MathF.Cos(angle) * far);
            // The share of firs lies between 0 and 1; 0.78 of 620 makes about 484. The world
            // transform is taken here once, so moving the place later would not change these
            // matrices.
            kinds[random.NextSingle() < firs ? 0 : 1].Add(new(place * _place!.Transform.World, new(shade * .5f, shade * .62f, shade * .7f, 1)));
        }
        foreach (var (kind, places) in new[] { (Scenery.TreeKind.Fir, kinds[0]), (Scenery.TreeKind.Round, kinds[1]) })
        {
            var trees = new Node($"{kind}Trees", _place).Add<InstancedRenderer>();
            (trees.Instances, trees.Mirrored) = ([.. places], false);
            trees.Levels = [new(CircuitModel.Tree(kind, 0), CircuitModel.Plain(20), 60), new(CircuitModel.Tree(kind, 1), CircuitModel.Plain(20), 3)];
        }
    }
}
