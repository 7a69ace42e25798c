using System.Numerics;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>Chooses the objects that each pass draws, and sorts them so that the graphics state changes as rarely as possible.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private static void FindPlanes(in Matrix4x4 m, Vector4[] planes)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        (planes[0], planes[1], planes[2], planes[3], planes[4], planes[5]) = (w + x, w - x, w + y, w - y, w + z, w - z);
        foreach (ref var plane in planes.AsSpan()) plane /= new Vector3(plane.X, plane.Y, plane.Z).Length();
    }

    /// <summary>
    /// Whether an object has to be drawn in this pass. In the shadow pass, its shadow
    /// has to reach the camera's view. The lower the sun, the longer the shadow.
    /// </summary>
    private bool IsInView(Vector3 centre, float radius) =>
        IsWithin(_planes, centre, radius) && (_kind != Kind.Shadow || IsWithin(_viewPlanes, centre, radius * _shadowReach));

    private static bool IsWithin(Vector4[] planes, Vector3 centre, float radius)
    {
        var at = new Vector4(centre, 1);
        foreach (ref readonly var plane in planes.AsSpan())
            if (Vector4.Dot(plane, at) < -radius) return false;
        return true;
    }

    /// <summary>Objects with the same mesh and material, drawn in one call however many there are.</summary>
    private sealed class InstanceBatch
    {
        public readonly List<Instance> Places = [];
        public float Nearest;
        public bool Shaded, Smooth;
    }

    private Instance[] _instances = new Instance[256];

    // There is one set of batches for each kind of pass, so that their lists are reused in
    // the next frame, and no buffer is filled while the graphics card still draws from it.
    private readonly Dictionary<(Mesh, Material), InstanceBatch>[] _batches = [[], [], []];
    private readonly uint[] _instanceBuffers = new uint[3];
    private readonly int[] _instanceBufferSizes = new int[3];

    /// <summary>The material that all objects without holes get in the shadow pass, where only their shape matters.</summary>
    private readonly Material _caster = new("Depth");

    private void AddAlike(Mesh mesh, Material material, float distance, bool shaded, bool smooth, in Matrix4x4 place)
    {
        ref var alike = ref CollectionsMarshal.GetValueRefOrAddDefault(_batches[(int)_kind], (mesh, material), out _);
        alike ??= new();
        if (alike.Places.Count == 0) (alike.Nearest, alike.Shaded, alike.Smooth) = (distance, shaded, smooth);
        alike.Nearest = Math.Min(alike.Nearest, distance);
        alike.Shaded |= shaded;
        alike.Smooth &= smooth;
        alike.Places.Add(new(place));
    }

    private void CollectAlike()
    {
        var total = 0;
        ref var buffer = ref _instanceBuffers[(int)_kind];
        foreach (var ((mesh, material), alike) in _batches[(int)_kind])
        {
            var count = alike.Places.Count;
            if (count == 0)
            {
                // Remove batches that weren't drawn this time: otherwise their meshes would stay in memory after the race.
                _batches[(int)_kind].Remove((mesh, material));
                continue;
            }
            if (_instances.Length < total + count) Array.Resize(ref _instances, (total + count) * 2);
            alike.Places.CopyTo(_instances, total);
            alike.Places.Clear();
            _items.Add(new Item { Key = Key(material, alike.Nearest), Mesh = mesh, Material = material, Shaded = alike.Shaded, Smooth = alike.Smooth, First = total, Count = count });
            total += count;
        }
        if (total == 0) return;
        Upload(_instances, total, ref buffer, ref _instanceBufferSizes[(int)_kind]);
        foreach (ref var item in CollectionsMarshal.AsSpan(_items))
            if (item.Count > 0) item.Buffer = buffer;
    }

    /// <summary>
    /// Whether an object lies within the area of the shadow map. Objects outside it use a cheaper shader, which doesn't read the map.
    /// </summary>
    private bool IsShaded(Vector3 centre, float radius)
    {
        if (_kind != Kind.Picture || !_hasShadows) return false;
        if (_rehearses) return true;
        var at = Vector3.Transform(centre, _shadowMatrix);
        return Math.Max(MathF.Abs(at.X), MathF.Abs(at.Y)) < 1 + radius / _shadowHalf;
    }

    private void Collect(World world, Camera camera)
    {
        _items.Clear();
        (_smoothLow, _smoothHigh) = (new(float.MaxValue), new(float.MinValue));
        var clock = world.Clock;
        foreach (var renderer in world.Stage.Renderers)
        {
            if (!renderer.Running || (camera.Mask >> renderer.Node.Layer & 1) == 0) continue;
            if (_kind == Kind.Shadow && !renderer.CastsShadows) continue;
            if (_kind == Kind.Mirror && !renderer.Mirrored) continue;
            var levels = renderer.Levels;
            var (mesh, material) = (renderer.Mesh ?? levels?[0].Mesh, renderer.Material ?? levels?[0].Material);
            if (mesh == null || material == null) continue;
            var place = renderer.Place(clock);
            var scale = MathF.Sqrt(Math.Max(Row(place.M11, place.M12, place.M13), Math.Max(Row(place.M21, place.M22, place.M23),
                Row(place.M31, place.M32, place.M33))));
            var centre = Vector3.Transform(mesh.Centre, place);
            if (!IsInView(centre, mesh.Radius * scale)) continue;
            var distance = Vector3.Distance(centre, _eye);
            if (levels == null) Add(mesh, material);
            else if (_rehearses)
                foreach (var one in levels) Add(one.Mesh, one.Material);
            else if (Level(camera, levels, mesh.Radius * 2 * scale * _pixelsPerUnit / Math.Max(0.1f, distance)) is >= 0 and var level) Add(levels[level].Mesh, levels[level].Material);

            void Add(Mesh mesh, Material material)
            {
                if (_kind == Kind.Shadow)
                {
                    if (material.Blending != Blending.None) return;
                    if (!material.HasHoles) material = _caster;
                }
                var shaded = IsShaded(centre, mesh.Radius * scale);
                var smooth = material.Blending == Blending.None ? HasSmoothEdges(centre, mesh.Radius * scale) : !LiesBelow(place.M42 + mesh.Max.Y * scale);
                if (smooth && material.Blending == Blending.None) MakeRoom(mesh, place);
                if ((material.DrawsTogether || material == _caster) && renderer.Overrides == null && !mesh.Uses32BitIndices)
                {
                    AddAlike(mesh, material, distance, shaded, smooth, place);
                    return;
                }
                _items.Add(new Item
                {
                    Key = Key(material, distance), Mesh = mesh, Material = material, Overrides = renderer.Overrides, Shaded = shaded, Smooth = smooth,
                    X = new(place.M11, place.M21, place.M31, place.M41), Y = new(place.M12, place.M22, place.M32, place.M42),
                    Z = new(place.M13, place.M23, place.M33, place.M43),
                });
            }
        }
        CollectAlike();
        foreach (var many in world.Stage.Instanced) Collect(many, camera);
        CollectionsMarshal.AsSpan(_items).Sort(static (a, b) => a.Key.CompareTo(b.Key));

        static float Row(float x, float y, float z) => x * x + y * y + z * z;
    }

    /// <summary>Whether an object is part of the large object with smooth edges, and not of the land round it.</summary>
    private bool HasSmoothEdges(Vector3 centre, float radius)
    {
        if (_kind != Kind.Picture || _smoothBox is not { } box) return false;
        var aside = Vector3.Abs(centre - box.Centre);
        return aside.X < box.Half.X && aside.Y < box.Half.Y && aside.Z < box.Half.Z && radius < box.Half.Length();
    }

    /// <summary>Whether an object lies below the large object with smooth edges, like a floor and the marks on it, and so can't hide it.</summary>
    private bool LiesBelow(float top) => _smoothBox is { } box && top < box.Centre.Y - box.Half.Y;

    /// <summary>
    /// Enlarges the area with smooth edges until it contains a mesh. Each pixel there costs
    /// as much as four others, so this measures the mesh's vertices and not its bounding box.
    /// </summary>
    private void MakeRoom(Mesh mesh, in Matrix4x4 place)
    {
        var whole = place * _view;
        foreach (ref readonly var vertex in mesh.Vertices)
        {
            var at = Vector4.Transform(vertex.Position, whole);

            // A point right in front of the camera can't be projected, so it counts as the whole picture.
            var (low, high) = at.W < 0.1f ? (-Vector2.One, Vector2.One) : (new Vector2(at.X, at.Y) / at.W, new Vector2(at.X, at.Y) / at.W);
            (_smoothLow, _smoothHigh) = (Vector2.Min(_smoothLow, low), Vector2.Max(_smoothHigh, high));
        }
    }

    /// <summary>
    /// The level of detail for an object that is this many pixels large, or -1 if it is too small to be drawn.
    /// Shadows and reflections take the next coarser one, shadows of small objects the coarsest. A slow machine takes
    /// coarser ones sooner, except for objects close to the camera, and where the picture shows one large object.
    /// </summary>
    private int Level(Camera camera, MeshLevel[] levels, float pixels)
    {
        var fine = _kind == Kind.Picture && Quality.ReductionLevel >= 2 && camera.SmoothEdges == null ? pixels / 2 : pixels;
        for (var i = 0; i < levels.Length; i++)
            if ((i == levels.Length - 1 ? pixels : fine) >= levels[i].FromPixels)
                return _kind == Kind.Shadow && i > 0 ? levels.Length - 1 : _kind == Kind.Picture ? i : Math.Min(i + 1, levels.Length - 1);
        return -1;
    }

    private void Collect(InstancedRenderer many, Camera camera)
    {
        if (!many.Running || (camera.Mask >> many.Node.Layer & 1) == 0 || many.Levels.Length == 0 || many.Instances.Length == 0) return;
        if ((_kind == Kind.Shadow && !many.CastsShadows) || (_kind == Kind.Mirror && !many.Mirrored)) return;
        var levels = many.Levels;
        var mesh = levels[0].Mesh;
        if (!IsInView((many.Low + many.High) / 2, Vector3.Distance(many.Low, many.High) / 2 + mesh.Radius * 3)) return;

        // First count the instances of each level of detail, then copy each into its level's part of the buffer.
        if (many.Sorted.Length < many.Instances.Length)
        {
            many.Sorted = new Instance[many.Instances.Length];
            many.Counts = new int[levels.Length * 2];
            many.Shaded = new bool[levels.Length];
        }
        var shaded = many.Shaded;
        Array.Clear(shaded);
        var counts = many.Counts.AsSpan(0, levels.Length);
        var starts = many.Counts.AsSpan(levels.Length, levels.Length);
        counts.Clear();
        var chosen = _chosen.Length < many.Instances.Length ? _chosen = new sbyte[many.Instances.Length] : _chosen;
        var reach = Quality.Reach;
        // Only hide obstructing objects if the camera is close to what it follows. From farther away, they hide little.
        var sight = many.HidesWhenObstructing && _kind == Kind.Picture && camera.Focus is { } focus && Vector3.Distance(focus, _eye) < 120 ? focus - _eye : default;
        for (var i = 0; i < many.Instances.Length; i++)
        {
            ref readonly var instance = ref many.Instances[i];
            var position = instance.Position;
            var scale = instance.Scale;
            chosen[i] = -1;
            if (!IsInView(position + mesh.Centre * scale, mesh.Radius * scale)) continue;
            var level = _rehearses ? i % levels.Length : Level(camera, levels, mesh.Radius * 2 * scale * _pixelsPerUnit * reach / Math.Max(0.1f, Vector3.Distance(position, _eye)));
            if (level < 0) continue;
            if (sight != default && IsInTheWay(instance, many.Whole ?? mesh, sight)) continue;
            chosen[i] = (sbyte)level;
            counts[level]++;
            shaded[level] = shaded[level] || IsShaded(position + mesh.Centre * scale, mesh.Radius * scale);
        }
        var total = 0;
        for (var level = 0; level < levels.Length; level++)
        {
            starts[level] = total;
            total += counts[level];
        }
        if (total == 0) return;
        for (var i = 0; i < many.Instances.Length; i++)
            if (chosen[i] >= 0) many.Sorted[starts[chosen[i]]++] = many.Instances[i];
        Upload(many.Sorted, total, ref many.Buffer, ref many.BufferSize);
        for (var level = 0; level < levels.Length; level++)
            if (counts[level] > 0)
            {
                var material = _kind == Kind.Shadow && !levels[level].Material.HasHoles ? _caster : levels[level].Material;
                _items.Add(new Item
                {
                    Key = Key(material, 0), Mesh = levels[level].Mesh, Material = material, Shaded = shaded[level], Buffer = many.Buffer,
                    First = starts[level] - counts[level], Count = counts[level],
                });
            }
    }

    /// <param name="sight">The vector from the camera to the object that it follows.</param>
    private bool IsInTheWay(in Instance instance, Mesh mesh, Vector3 sight)
    {
        // The camera follows an object, not a point: a mast in front of one end of a car hides it, too.
        const float extent = 2.4f;
        var radius = mesh.Radius * instance.Scale;
        var centre = instance.Transform(mesh.Centre) - _eye;
        // A treetop right in front of the camera hides everything, wherever the car is.
        if (centre.LengthSquared() < (radius + 5) * (radius + 5) && radius < 9) return true;
        var share = Math.Clamp(Vector3.Dot(centre, sight) / sight.LengthSquared(), 0, 0.92f);
        var beside = extent * share;
        return (centre - sight * share).LengthSquared() < (radius + beside) * (radius + beside) && instance.IsCrossed(mesh, _eye, _eye + sight * 0.92f, beside);
    }

    private sbyte[] _chosen = new sbyte[1024];

    private static void Upload(Instance[] data, int count, ref uint buffer, ref int size)
    {
        fixed (Instance* from = data)
        {
            if (size < count)
            {
                if (buffer != 0) Rlgl.UnloadVertexBuffer(buffer);
                size = Math.Min(data.Length, count * 2);
                buffer = Rlgl.LoadVertexBuffer(null, size * sizeof(Instance), true);
            }
            Rlgl.UpdateVertexBuffer(buffer, from, count * sizeof(Instance), 0);
        }
    }

    internal static void Free(ref uint buffer, ref int size)
    {
        if (buffer != 0 && World.Exists && World.Current.Renderer != null) Rlgl.UnloadVertexBuffer(buffer);
        (buffer, size) = (0, 0);
    }

    /// <summary>
    /// The sorting key of an object: by its material's order, then by material,
    /// then from near to far. Transparent objects come last, from far to near.
    /// </summary>
    private ulong Key(Material material, float distance)
    {
        var id = material.Number;
        var order = (ulong)(ushort)(material.Order + 0x8000);
        var share = (ulong)(uint)Math.Min(distance * 16, 0xFFFFFF);
        return material.Blending == Blending.None
            ? order << 40 | (ulong)id << 24 | share
            : 1ul << 63 | order << 40 | (0xFFFFFF - share) << 16 | id;
    }

    /// <param name="smooth">Whether to draw only objects with smooth edges, or only those without; null for all.</param>
    private void DrawItems(bool blended, bool? smooth = null)
    {
        Program? current = null;
        foreach (ref readonly var item in CollectionsMarshal.AsSpan(_items))
        {
            if (item.Key >> 63 != 0 != blended || (smooth ?? item.Smooth) != item.Smooth) continue;
            var program = Use(item, ref current);
            if (program == null) continue;
            if (item.Buffer != 0)
            {
                item.Mesh.DrawInstanced(item.Buffer, item.First, item.Count);
                continue;
            }
            // Most parts of a circuit have the same transform, and it is faster not to set it again.
            if (program.Standing != (item.X, item.Y, item.Z))
            {
                program.Standing = (item.X, item.Y, item.Z);
                program.Set("place", [item.X, item.Y, item.Z]);
            }
            item.Mesh.Draw();
        }
    }

    private Program? Use(in Item item, ref Program? current)
    {
        var material = item.Material;
        var program = material.Find(item.Shaded ? _shadedKeywords : _keywords, instanced: item.Buffer != 0, depth: _kind == Kind.Shadow);
        if (program.Id == 0) return null;
        if (program != current)
        {
            Rlgl.EnableShader(program.Id);
            current = program;
        }
        if (program.Pass != _pass)
        {
            program.Pass = _pass;
            program.Material = null;
            SetShared(program);
        }
        var version = material.Version + World.Current.MaterialGlobals.Version;
        if (program.Material != material || program.MaterialVersion != version || item.Overrides != null)
        {
            var unit = 0;
            program.Set("_Color", Vector4.One);
            World.Current.MaterialGlobals.Apply(program, ref unit);
            material.Apply(program, ref unit);
            item.Overrides?.Apply(program, ref unit);
            program.Material = item.Overrides == null ? material : null;
            program.MaterialVersion = version;
            if (_kind != Kind.Shadow) Gl.Set(Gl.CullFace, !material.TwoSided);
            if (material.Blending != Blending.None)
            {
                Gl.BlendFunc(Gl.SourceAlpha, Gl.OneMinusSourceAlpha);
                Gl.DepthMask(material.WritesDepth ?? false);
            }
            Gl.Set(Gl.PolygonOffsetFill, material.IsDecal || _kind == Kind.Shadow);
            if (material.IsDecal) Gl.PolygonOffset(-1, -2);
        }
        return program;
    }

    private void SetShared(Program program)
    {
        var atmosphere = _atmosphere;
        program.Set("viewProjection", _view);
        program.Set("eye", _eye);
        program.Set("seconds", (float)(World.Current.Clock.Time % 3600));
        if (_kind == Kind.Shadow) return;
        program.Set("sunDir", atmosphere.ToSun);
        program.Set("sunColor", atmosphere.Sun);
        program.Set("zenith", atmosphere.Zenith * atmosphere.SkyLight);
        program.Set("horizon", atmosphere.Horizon * atmosphere.SkyLight);
        program.Set("groundLight", atmosphere.Ground * atmosphere.SkyLight);
        program.Set("hazeColor", atmosphere.Haze);
        program.Set("hazeSun", atmosphere.HazeSun);
        program.Set("hazeDensity", atmosphere.HazeDensity);
        program.Set("exposure", atmosphere.Exposure);
        program.Set("lamps", atmosphere.Lamps);
        program.Set("wetness", atmosphere.Wetness);
        program.Set("skyScale", _skyScale);
        program.Set("screenSize", new Vector2(_size.Width, _size.Height));
        program.Set("skyMap", SkyUnit);
        program.Set("shadowMap", ShadowUnit);
        program.Set("noiseMap", NoiseUnit);
        program.Set("mirrorMap", MirrorUnit);
        program.Set("lightPlaces", _lightPlaces);
        program.Set("lightColors", _lightColors);
        program.Set("shadowInfo", _shadowInfo);
        program.Set("shadowMatrix", _shadowMatrix * ToUnit);
    }

    /// <summary>Converts coordinates from −1…1 to 0…1.</summary>
    private static readonly Matrix4x4 ToUnit = Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(0.5f, 0.5f, 0.5f);

    private Program? Start(string shader, string keywords)
    {
        var program = Shader.Named(shader).Variant(keywords);
        if (program.Id == 0) return null;
        Rlgl.EnableShader(program.Id);
        program.Pass = _pass;
        program.Material = null;
        SetShared(program);
        return program;
    }
}
