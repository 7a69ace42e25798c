using System.Numerics;
using SkiaSharp;

public sealed partial class CircuitModel
{
    private Vector2 Centre => (Track.Low + Track.High) / 2;

    /// <summary>Metres from the nearest wall of the road outward; negative between the walls, 200 if the road is far away.</summary>
    private float Clearance(Vector2 at)
    {
        var distance = Track.Distance(at, out var nearest);
        if (nearest < 0) return 200;
        var side = Vector2.Dot(at - Track.Middle[nearest], Track.Right[nearest]) < 0 ? 0 : 1;
        return distance - Track.Wall[side][nearest];
    }

    /// <summary>Metres from the shore out to sea; negative on land.</summary>
    private float Offshore(Vector2 at)
    {
        if (_scenery.Water is not { } from) return -1000;
        var (x, z) = MathF.SinCos(from * MathF.PI / 180);
        var direction = new Vector2(x, z);
        var extent = 0f;
        foreach (var corner in (ReadOnlySpan<Vector2>)[Track.Low, Track.High, new(Track.Low.X, Track.High.Y), new(Track.High.X, Track.Low.Y)])
            extent = Math.Max(extent, Vector2.Dot(corner - Centre, direction));
        return Vector2.Dot(at - Centre, direction) - extent - 20 + 30 * (Waves(at, 120) - 0.5f);
    }

    private bool IsWater(Vector2 at) => Offshore(at) > -12;

    private float HeightAt(Vector2 at)
    {
        var shore = Offshore(at);
        if (shore > 0 && Clearance(at) > 12) return -Math.Min(shore * 0.12f, 9) - 0.12f;
        var far = Track.FarDistance(at);
        var mountains = _scenery.Kind == Scenery.Setting.Mountains;
        var rise = Fade(130, mountains ? 1500 : 1000, far) * (1 - Fade(-400, 0, shore));
        var swell = 0.25f + 0.9f * Waves(at, 380) + 0.3f * Waves(at, 130);
        return -0.12f + rise * _scenery.Hills * (mountains ? 430 : 135) * swell + Fade(1500, 4500, far) * _scenery.Hills * 120 * Waves(at, 900);
    }

    /// <param name="Cover">The texture that shows what covers the ground round the track.</param>
    /// <param name="Area">The corner (x, y) and the size (z) of the area that the texture covers, in metres.</param>
    private readonly record struct Land(MeshBuilder[] Pieces, Texture Cover, Vector3 Area);

    /// <summary>Calculates hills, what covers them and where trees stand. It doesn't touch the scene, so any core can do it.</summary>
    private Land LayOutLand()
    {
        const int half = 46;
        var builder = new MeshBuilder();
        var centre = Centre;
        var snow = _scenery.Kind == Scenery.Setting.Mountains;
        var (width, depth) = ((Track.High.X - Track.Low.X) / 2 + 200, (Track.High.Y - Track.Low.Y) / 2 + 200);
        for (var z = -half; z <= half; z++)
            for (var x = -half; x <= half; x++)
            {
                var at = centre + new Vector2(Spread(x, width), Spread(z, depth));
                var height = HeightAt(at);
                builder.Color = SKColors.White;
                if (snow && height > 130) builder.Color = new SKColor(150, 148, 146).WithAlpha((byte)(255 * (1 - Fade(130, 210, height))));
                if (snow && height > 250) builder.Color = new SKColor(236, 240, 248, 0);
                // There are fields in other colours between the woods.
                else if (_scenery.Kind is Scenery.Setting.Countryside)
                    builder.Color = new SKColor(156, 146, 80).WithAlpha((byte)(255 - 150 * Fade(0.5f, 0.72f, Waves(at, 210)) * Fade(4, 14, height)));
                builder.Point(new(at.X, height, at.Y));
            }
        for (var z = 0; z < half * 2; z++)
            for (var x = 0; x < half * 2; x++)
            {
                var a = z * (half * 2 + 1) + x;
                builder.Quad(a, a + half * 2 + 1, a + half * 2 + 2, a + 1);
            }
        builder.Smooth(180);
        // Split the land, because most of it is behind the camera, and shadows only fall on the pieces near by.
        const int square = 12, squares = (half * 2 + square - 1) / square;
        var pieces = builder.Split(triangle => triangle / 2 / (half * 2) / square * squares + triangle / 2 % (half * 2) / square);
        var size = Math.Max(Track.High.X - Track.Low.X, Track.High.Y - Track.Low.Y) + 280;
        var corner = centre - new Vector2(size / 2);
        return new([.. pieces], PaintGround(corner, size), new(corner, size));

        // The grid of the land is even near the track. Further away its cells become larger and larger, up to the horizon.
        static float Spread(int i, float inner)
        {
            const int even = 30;
            var steps = Math.Min(Math.Abs(i), even) * inner / even;
            var beyond = Math.Max(0, Math.Abs(i) - even);
            return MathF.Sign(i) * (steps + beyond * inner / even + MathF.Pow(beyond, 3) * 1.7f);
        }
    }

    private void BuildGround(Land land)
    {
        var ground = new Material("Ground") { Order = 50 };
        ground.Set("_GroundMap", land.Cover);
        ground.Set("_GroundArea", land.Area);
        ground.Set("_Outside", IsFloodlit ? UnlitBrightness : 1);
        var (dark, light, gravel) = _scenery.Ground switch
        {
            Scenery.GroundKind.DryGrass => (new Vector3(.085f, .105f, .030f), new Vector3(.215f, .215f, .075f), new Vector3(.50f, .42f, .30f)),
            Scenery.GroundKind.Sand => (new(.34f, .235f, .125f), new(.56f, .42f, .25f), new(.60f, .48f, .32f)),
            Scenery.GroundKind.Rock => (new(.105f, .088f, .070f), new(.27f, .22f, .17f), new(.42f, .37f, .31f)),
            Scenery.GroundKind.Concrete => (new(.105f, .11f, .11f), new(.185f, .185f, .18f), HasLawns ? new(.085f, .135f, .032f) : new(.42f, .38f, .31f)),
            _ => (new(.052f, .098f, .020f), new(.142f, .185f, .044f), new(.50f, .42f, .30f)),
        };
        ground.Set("_Dark", dark);
        ground.Set("_Light", light);
        ground.Set("_Gravel", gravel);
        foreach (var piece in land.Pieces) Add("Ground", piece, ground);
        if (_scenery.Water != null) BuildSea();
    }

    private void BuildSea()
    {
        var (sea, centre) = (new MeshBuilder(), Centre);
        const float reach = 9000;
        sea.Face(new(centre.X - reach, -1.1f, centre.Y + reach), new(centre.X + reach, -1.1f, centre.Y + reach), new(centre.X + reach, -1.1f, centre.Y - reach), new(centre.X - reach, -1.1f, centre.Y - reach));
        var water = new Material("Water") { Order = 55 };
        water.Set("_Color", _scenery.Kind == Scenery.Setting.Coast ? new Vector4(.02f, .11f, .13f, 1) : new Vector4(.016f, .05f, .075f, 1));
        Add("Water", sea, water);
        var shallows = new Node("Shallows", _parent);
        (shallows.Transform.LocalPosition, shallows.Transform.LocalScale) = (new(centre.X, -1.1f, centre.Y), new(2400, 20, 2400));
        shallows.Add<WaterVolume>().WaterMaterial = [water];
    }

    /// <summary>How bright the land is at night where no floodlight reaches it.</summary>
    private const float UnlitBrightness = 0.2f;

    /// <summary>Paints the texture of the ground: gravel, asphalt, lighter and darker grass, and the shade of trees.</summary>
    private Texture PaintGround(Vector2 corner, float area)
    {
        const int size = 2048;
        var pixels = new byte[size * size * 4];
        // Paint it in squares. All pixels of a square share one search for the pieces of track that may be the nearest.
        const int square = 32;
        var scale = area / size;
        var half = square * scale * 0.7072f;
        Parallel.For(0, size / square * (size / square), BackgroundWork.Here, number =>
        {
            var (left, top) = (number % (size / square) * square, number / (size / square) * square);
            var middle = corner + new Vector2(left + square / 2, top + square / 2) * scale;
            var near = Track.Near(middle, 60 + half, half * 2);
            var (w00, w10, w01, w11) = (Waves(middle - new Vector2(half), 90), Waves(middle + new Vector2(half, -half), 90), Waves(middle + new Vector2(-half, half), 90), Waves(middle + new Vector2(half), 90));
            for (var pixelInSquare = 0; pixelInSquare < square * square; pixelInSquare++)
            {
                var (x, y) = (left + pixelInSquare % square, top + pixelInSquare / square);
                var at = corner + new Vector2(x + 0.5f, y + 0.5f) * scale;
                var (distance, nearest) = Track.Nearest(at, near);
                var on = (at - middle) / (2 * half) + new Vector2(0.5f);
                var ground = new Ground(-8, -8, 0.25f + 0.5f * float.Lerp(float.Lerp(w00, w10, on.X), float.Lerp(w01, w11, on.X), on.Y));
                if (nearest >= 0 && distance < 60) ground = BesideRoad(ground, at, nearest);
                var beyond = nearest < 0 || distance >= 60 ? 60 : distance - Track.Wall[SideOf(at, nearest)][nearest] - 14;
                if (HasStreets && beyond > 0) ground = InTown(ground, at, beyond);
                var shade = IsFloodlit ? (1 - (1 - UnlitBrightness) * Fade(16, 48, nearest < 0 ? 60 : distance)) * (nearest < 0 ? 1 : Track.Floodlight(nearest)) : 1;
                var pixel = (y * size + x) * 4;
                pixels[pixel] = Encode(ground.Gravel);
                pixels[pixel + 1] = Encode(ground.Asphalt);
                pixels[pixel + 2] = (byte)(Math.Clamp(ground.Light, 0, 1) * 255);
                pixels[pixel + 3] = (byte)(shade * 255);
            }
        });
        _shade = (pixels, corner, area, size);
        foreach (var (at, radius) in PlantTrees()) Shade(at, radius);
        _shade = default;
        return Texture.FromBytes(size, size, pixels);

        static byte Encode(float metres) => (byte)Math.Clamp(127.5f + metres / 8 * 127.5f, 0, 255);
    }

    /// <summary>What covers the ground at one position.</summary>
    /// <param name="Gravel">How many metres inside an area of gravel the position is; negative outside.</param>
    /// <param name="Asphalt">How many metres inside an area of asphalt the position is; negative outside.</param>
    /// <param name="Light">How light grass is here, from 0 to 1.</param>
    private readonly record struct Ground(float Gravel, float Asphalt, float Light);

    private int SideOf(Vector2 at, int nearest) => Vector2.Dot(at - Track.Middle[nearest], Track.Right[nearest]) < 0 ? 0 : 1;

    private Ground BesideRoad(Ground ground, Vector2 at, int nearest)
    {
        var (gravel, _, light) = ground;
        var right = Vector2.Dot(at - Track.Middle[nearest], Track.Right[nearest]);
        var side = right < 0 ? 0 : 1;
        // Interpolate between two pieces of track, or the edges of the gravel would have steps. Pieces are further apart outside a bend.
        var on = Vector2.Dot(at - Track.Middle[nearest], Track.Forward[nearest]) / (Track.Spacing * Math.Max(0.3f, 1 - Track.Curve[nearest] * right));
        var next = Track.Wrap(on < 0 ? nearest - 1 : nearest + 1);
        on = Math.Min(MathF.Abs(on), 1);
        var (off, wall, run) = (MathF.Abs(right), float.Lerp(Track.Wall[side][nearest], Track.Wall[side][next], on), float.Lerp(Track.RunOff[side][nearest], Track.RunOff[side][next], on));
        var asphalt = 7.8f + 3.1f * Fade(0.1f, 0.5f, run) - off;
        if (IsWalledIn) asphalt = wall + 1 - off;
        else if (run > 0.05f && wall > 15)
        {
            // Asphalt begins under the edge of the road. Otherwise there would be a strip of grass that is too narrow for this texture
            // and would look like dashes. The asphalt widens in a straight line up to the wall; gravel is in areas with round ends.
            if (_scenery.RunOff == Scenery.RunOffKind.Asphalt) asphalt = Math.Max(asphalt, Math.Min(off - 7, 7 + (wall - 6) * Math.Clamp((run - 0.06f) / 0.4f, 0, 1) - off));
            else gravel = Math.Min(off - 11.2f, wall - 1.4f - off) - (1 - Fade(0.1f, 0.45f, run)) * 9;
        }
        if (SignOf(side) == (int)Venue.Pits.Sign && Track.PitLaneAt(nearest) is { } lane)
            asphalt = Math.Max(asphalt, lane > PitLane.LaneOffset - 0.2f ? 36 - off : 4 - MathF.Abs(off - lane));
        // The grass is mown in bands along the road.
        if (off < wall) light = (int)MathF.Floor(off / 6.5f) % 2 == 0 ? 0.66f : 0.44f;
        else if (HasLawns) gravel = Math.Min(off - wall - 2.5f, wall + 13 - off);
        else if ((HasStreets || _scenery.Kind == Scenery.Setting.Airfield) && off < wall + 14) asphalt = Math.Max(asphalt, Math.Min(off - wall, wall + 14 - off));
        return new(gravel, asphalt, light);
    }

    /// <summary>Whether there are lawns instead of gravel: in a paved town with walls right beside the road.</summary>
    private bool HasLawns => HasStreets && IsWalledIn && _scenery.Ground == Scenery.GroundKind.Concrete;

    /// <param name="beyond">The distance to the edge of the town, in metres.</param>
    private Ground InTown(Ground ground, Vector2 at, float beyond)
    {
        // Yards are paved lighter or darker.
        var block = InBlocks(at);
        var yard = MathF.Sin(MathF.Floor(block.X) * 12.99f + MathF.Floor(block.Y) * 78.23f) * 437.6f;
        yard -= MathF.Floor(yard);
        var (street, lawn) = (Street(at), ground.Gravel);
        if (HasLawns) (lawn, street) = (yard > 0.4f ? Math.Min(-street, beyond) - 2.5f : -8, Math.Min(street, beyond - 1.5f));
        return new(lawn, Math.Max(ground.Asphalt, street), 0.3f + yard * 0.65f);
    }

    private (byte[] Pixels, Vector2 Corner, float Area, int Size) _shade;

    /// <summary>Paints a tree's shadow into the texture of the ground. Real shadows of so many leaves would take too long to draw.</summary>
    private void Shade(Vector2 at, float radius)
    {
        var (pixels, corner, area, size) = _shade;
        var sun = LightOf(Venue, 0, 0).ToSun;
        var shift = -new Vector2(sun.X, sun.Z) / Math.Max(0.35f, sun.Y) * 4;
        var middle = (at + shift - corner) * (size / area);
        var reach = radius * size / area;
        for (var y = (int)(middle.Y - reach); y <= middle.Y + reach; y++)
            for (var x = (int)(middle.X - reach); x <= middle.X + reach; x++)
            {
                if (x < 0 || y < 0 || x >= size || y >= size) continue;
                var share = Vector2.Distance(new(x, y), middle) / reach;
                if (share >= 1) continue;
                ref var value = ref pixels[(y * size + x) * 4 + 3];
                value = (byte)Math.Min(value, 90 + 165 * Fade(0.55f, 1, share));
            }
    }

    // ---- Trees ----

    private readonly Dictionary<Scenery.TreeKind, List<Instance>> _trees = [];

    private List<(Vector2, float)> PlantTrees()
    {
        var planted = new List<(Vector2, float)>();
        var reach = (Track.High - Track.Low) / 2 + new Vector2(230);
        var wanted = (int)(7000 * _scenery.TreeCover);
        for (var tries = 0; tries < wanted * 6 && planted.Count < wanted; tries++)
        {
            // Most trees stand near the road.
            var beside = _random.Next(Track.Count);
            var distance = 13 + MathF.Pow(_random.NextSingle(), 1.7f) * 120;
            var spot = Track.At(beside, _random.Next(2) == 0 ? distance : -distance);
            var at = _random.NextSingle() < 0.12f
                ? Centre + new Vector2((_random.NextSingle() * 2 - 1) * reach.X, (_random.NextSingle() * 2 - 1) * reach.Y) : new(spot.X, spot.Z);
            var clear = Clearance(at);
            if (clear < 5.5f || IsWater(at) || HasStreets && clear > 12 && Street(at) > -1) continue;
            // Trees stand in groups, with room in between.
            var grove = Waves(at, 62) * 0.6f + Waves(at, 170) * 0.5f;
            if (grove < 0.42f + 0.3f * _random.NextSingle() - _scenery.TreeCover * 0.35f || !IsFree(at, 3)) continue;
            var kind = _scenery.Trees[(int)(Waves(at, 47) * 7 + _random.NextSingle() * 1.3f) % _scenery.Trees.Length];
            var size = 0.75f + _random.NextSingle() * 0.6f;
            var shade = (0.72f + _random.NextSingle() * 0.5f) * (IsFloodlit ? 1 - (1 - UnlitBrightness) * Fade(8, 46, clear) : 1);
            if (!_trees.TryGetValue(kind, out var list)) _trees[kind] = list = [];
            list.Add(new Instance(Matrix4x4.CreateScale(size) * Matrix4x4.CreateRotationY(_random.NextSingle() * 6) * Matrix4x4.CreateTranslation(at.X, HeightAt(at), at.Y),
                new(shade * (0.72f + _random.NextSingle() * 0.3f), shade * 0.95f, shade * 0.85f, 1)));
            planted.Add((at, kind is Scenery.TreeKind.Column or Scenery.TreeKind.Palm ? 2.2f : 4.2f * size));
        }
        return planted;
    }

    private void BuildTrees()
    {
        foreach (var (kind, places) in _trees)
        {
            var (material, further) = (Plain(20), Plain(20));
            material.Keyword("SWAYS", true);
            material.Keyword("LEAVES", true);
            further.Keyword("LEAVES", true);
            var trees = new Node($"{kind}Trees", Root).Add<InstancedRenderer>();
            trees.Instances = [.. places];
            trees.Levels = [new(Tree(kind, 0), material, 165), new(Tree(kind, 1), further, 42), new(Tree(kind, 2), Plain(20), 20), new(Tree(kind, 3), Plain(20), 9)];
            (trees.Mirrored, trees.HidesWhenObstructing) = (false, true);
        }
        if (_scenery.Woods <= 0) return;

        // Distant woods consist only of treetops. No camera gets near enough to show that the trunks are missing.
        var woods = new List<Instance>();
        var reach = Track.High - Track.Low + new Vector2(1500);
        var fir = _scenery.Trees.Contains(Scenery.TreeKind.Fir);
        for (var tries = 0; tries < 9000 && woods.Count < 2400 * _scenery.Woods + 120; tries++)
        {
            var at = Centre + new Vector2((_random.NextSingle() - 0.5f) * 1.3f * reach.X, (_random.NextSingle() - 0.5f) * 1.3f * reach.Y);
            if (Track.FarDistance(at) < 175 || IsWater(at) || Waves(at, 230) < 0.66f - _scenery.Woods * 0.4f) continue;
            var height = HeightAt(at);
            if (height > 210) continue;
            var shade = (0.7f + _random.NextSingle() * 0.35f) * (IsFloodlit ? UnlitBrightness : 1);
            woods.Add(new Instance(Matrix4x4.CreateScale(0.8f + _random.NextSingle() * 0.7f, 0.85f + _random.NextSingle() * 0.4f, 0.8f + _random.NextSingle() * 0.7f)
                * Matrix4x4.CreateRotationY(_random.NextSingle() * 6) * Matrix4x4.CreateTranslation(at.X, height - 2, at.Y), new(shade, shade, shade, 1)));
        }
        if (woods.Count > 0) AddInstanced("Woods", woods, false, false,
            new(Wood(fir, 12), Plain(22), 340), new(Wood(fir, 6), Plain(22), 130), new(Wood(fir, 4), Plain(22), 45), new(Wood(fir, 2), Plain(22), 6));
    }

    private static Mesh Wood(bool fir, int cells)
    {
        var random = new Random(5);
        var b = new MeshBuilder { Color = fir ? new SKColor(72, 96, 58) : new SKColor(112, 138, 60) };
        for (var z = 0; z <= cells; z++)
            for (var x = 0; x <= cells; x++)
            {
                var at = new Vector2(x - cells / 2f, z - cells / 2f) * (67f / cells) + new Vector2(random.NextSingle() - 0.5f, random.NextSingle() - 0.5f) * 3;
                var rim = 1 - Fade(22, 34, at.Length());
                var crown = (x + z) % 2 == 0 ? 1 : fir ? 0.55f : 0.72f;
                b.Occlusion = rim < 0.1f ? 0.3f : (x + z) % 2 == 0 ? 1 : 0.5f;
                b.Point(new(at.X, rim * (9 * crown + random.NextSingle() * 2) - (1 - rim) * 4, at.Y));
            }
        for (var z = 0; z < cells; z++)
            for (var x = 0; x < cells; x++)
            {
                var a = z * (cells + 1) + x;
                b.Quad(a, a + cells + 1, a + cells + 2, a + 1);
            }
        // With so few faces, treetops only look right if they are round.
        b.Smooth(fir && cells > 6 ? 30 : 75);
        return b.Build("wood");
    }

    /// <summary>Adds the crown of a tree, made of several lumps; from far away one is enough.</summary>
    private static void Crown(MeshBuilder b, int level)
    {
        ReadOnlySpan<(Vector3 At, float Radius)> lumps = level switch
        {
            0 => [(new(0, 5.3f, 0), 2.45f), (new(1.75f, 4.5f, 0.7f), 1.75f), (new(-1.6f, 4.9f, 0.9f), 1.8f), (new(-0.5f, 4.4f, -1.8f), 1.7f), (new(0.5f, 6.9f, -0.3f), 1.6f)],
            1 => [(new(0.4f, 5.7f, 0.2f), 2.6f), (new(-1f, 4.6f, -0.4f), 2.4f)],
            _ => [(new(0, 5.3f, 0), 2.9f)],
        };
        var (rings, sides) = level switch { 0 => (5, 8), 1 => (4, 6), 2 => (3, 6), _ => (2, 5) };
        var profile = new Vector2[rings + 1];
        foreach (var (at, radius) in lumps)
        {
            for (var i = 0; i <= rings; i++)
            {
                var (s, c) = MathF.SinCos(MathF.PI * i / rings);
                profile[i] = new(i == 0 || i == rings ? 0 : s * radius, -c * radius * 0.92f);
            }
            b.Lathe(at, profile, sides);
        }
    }

    internal static Mesh Tree(Scenery.TreeKind kind, int level)
    {
        var b = new MeshBuilder { Color = new SKColor(0xFF5A4630), Occlusion = 0.7f };
        var sides = level switch { 0 => 12, 1 => 8, 2 => 6, _ => 4 };
        switch (kind)
        {
            case Scenery.TreeKind.Fir:
                if (level < 2) b.Lathe(default, [new(0.24f, 0), new(0.18f, 2)], 5);
                b.Color = new SKColor(74, 104, 62);
                for (var i = 0; i < (level >= 2 ? 1 : 3); i++)
                {
                    var (bottom, top, width) = level >= 2 ? (1.4f, 11f, 2.6f) : (1.4f + i * 2.6f, 5.8f + i * 2.7f, 2.7f - i * 0.65f);
                    // Only the nearest level has an underside, because only a camera right below the tree sees it.
                    b.Lathe(default, level == 0 ? [new(0, bottom + 0.5f), new(width, bottom), new(0, top)] : [new(width, bottom), new(0, top)], sides);
                }
                break;
            case Scenery.TreeKind.Column:
                if (level < 2) b.Lathe(default, [new(0.22f, 0), new(0.2f, 1.3f)], 5);
                b.Color = new SKColor(62, 92, 48);
                b.Lathe(default, level switch
                {
                    0 => [new(0, 0.8f), new(0.6f, 1), new(0.98f, 2), new(1.15f, 4), new(1.02f, 6.6f), new(0.7f, 9.2f), new(0, 11.4f)],
                    1 => [new(0, 1f), new(0.85f, 1.5f), new(1.15f, 4), new(0.9f, 8), new(0, 11.4f)],
                    _ => [new(0, 0.4f), new(1.1f, 4), new(0, 11)],
                }, sides);
                break;
            case Scenery.TreeKind.Palm:
                b.Color = new SKColor(140, 112, 78);
                b.Lathe(default, [new(0.3f, 0), new(0.2f, 4), new(0.17f, 8.2f)], level >= 2 ? 3 : 6);
                b.Color = new SKColor(104, 140, 58);
                b.Occlusion = 0.95f;
                for (var leaf = 0; leaf < level switch { 0 => 11, 1 => 7, 2 => 5, _ => 4 }; leaf++)
                {
                    var (s, c) = MathF.SinCos(leaf * 2.4f);
                    var (out1, across) = (new Vector3(s, 0, c), new Vector3(c, 0, -s) * 0.55f);
                    var (root, bend, tip) = (new Vector3(0, 8.2f, 0), out1 * 1.9f + new Vector3(0, 9.1f, 0), out1 * 3.6f + new Vector3(0, 7.4f, 0));
                    foreach (var turned in new[] { 1f, -1 })
                    {
                        var w = across * turned;
                        b.Quad(b.Point(root), b.Point(bend - w), b.Point(tip), b.Point(bend + w));
                    }
                }
                break;
            default:
                if (level < 2) b.Lathe(default, [new(0.3f, 0), new(0.2f, 3)], 5);
                b.Color = new SKColor(0xFF789A42);
                Crown(b, level);
                break;
        }
        b.Smooth(kind == Scenery.TreeKind.Fir ? 50 : 80);
        for (var i = 0; i < b.Count; i++)
        {
            var vertex = b.Vertices[i];
            var light = kind == Scenery.TreeKind.Palm ? 0.95f : Math.Clamp((vertex.Position.Y - 0.5f) / 7, 0.25f, 1);
            // Treetops get ragged edges, but trunks and palm leaves don't. On firs, only the lower edges of the cones are ragged.
            var isThin = new Vector2(vertex.Position.X, vertex.Position.Z).Length() < 0.31f;
            var hangs = kind == Scenery.TreeKind.Palm || isThin && vertex.Position.Y <= 3 ? 0 : kind == Scenery.TreeKind.Fir ? 0.66f : 1;
            var end = kind != Scenery.TreeKind.Fir ? 1 : vertex.Normal.Y < -0.3f ? 0 : isThin ? 1 : 0.1f;
            b.Vertices[i] = vertex with { Occlusion = light, Uv = new(hangs, end) };
        }
        return b.Build("tree");
    }
}
