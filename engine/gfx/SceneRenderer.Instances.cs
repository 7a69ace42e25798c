using System.Numerics;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// This part of the renderer chooses the objects that each pass draws, and
/// sorts them so that the graphics state changes as rarely as possible.
/// </summary>
internal sealed unsafe partial class SceneRenderer
{
    private static void FindFrustumPlanes(in Matrix4x4 m, Vector4[] planes)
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
        IsWithinPlanes(_passFrustumPlanes, centre, radius) && (_passKind != PassKind.Shadow
            || IsWithinPlanes(_cameraFrustumPlanes, centre, radius * _shadowLengthFactor));

    private static bool IsWithinPlanes(Vector4[] planes, Vector3 centre, float radius)
    {
        var position = new Vector4(centre, 1);
        foreach (ref readonly var plane in planes.AsSpan())
            if (Vector4.Dot(plane, position) < -radius)
                return false;
        return true;
    }

    /// <summary>Objects with the same mesh and material, drawn in one call however many there are.</summary>
    private sealed class InstanceBatch
    {
        public readonly List<Instance> Instances = [];
        public float NearestDistance;
        public bool IsInShadowMap, IsAntialiased;
    }

    private Instance[] _instances = new Instance[256];

    // There is one set of batches for each kind of pass, so that their lists are reused in
    // the next frame, and no buffer is filled while the graphics card still draws from it.
    private readonly Dictionary<(Mesh, Material), InstanceBatch>[] _instanceBatchesByPass = [[], [], []];
    private readonly uint[] _instanceBufferIds = new uint[3];
    private readonly int[] _instanceBufferCapacities = new int[3];

    /// <summary>
    /// The material that all objects without holes get in the shadow pass, where only their shape matters.
    /// </summary>
    private readonly Material _shadowMaterial = new("Depth");

    private void AddToBatch(Mesh mesh, Material material, float distance, bool isInShadowMap, bool isAntialiased,
        in Matrix4x4 place)
    {
        ref var batch =
            ref CollectionsMarshal.GetValueRefOrAddDefault(_instanceBatchesByPass[(int)_passKind], (mesh, material),
                out _);
        batch ??= new();
        if (batch.Instances.Count == 0)
        {
            batch.NearestDistance = distance;
            batch.IsInShadowMap = isInShadowMap;
            batch.IsAntialiased = isAntialiased;
        }
        batch.NearestDistance = Math.Min(batch.NearestDistance, distance);
        batch.IsInShadowMap |= isInShadowMap;
        batch.IsAntialiased &= isAntialiased;
        batch.Instances.Add(new(place));
    }

    private void CollectInstanceBatches()
    {
        var total = 0;
        ref var buffer = ref _instanceBufferIds[(int)_passKind];
        foreach (var ((mesh, material), batch) in _instanceBatchesByPass[(int)_passKind])
        {
            var count = batch.Instances.Count;
            if (count == 0)
            {
                // Remove batches that weren't drawn this time: otherwise
                // their meshes would stay in memory after the race.
                _instanceBatchesByPass[(int)_passKind].Remove((mesh, material));
                continue;
            }
            if (_instances.Length < total + count) Array.Resize(ref _instances, (total + count) * 2);
            batch.Instances.CopyTo(_instances, total);
            batch.Instances.Clear();
            _objectsToDraw.Add(new Item
            {
                Key = Key(material, batch.NearestDistance), Mesh = mesh, Material = material,
                IsInShadowMap = batch.IsInShadowMap, IsAntialiased = batch.IsAntialiased, First = total, Count = count
            });
            total += count;
        }
        if (total == 0) return;
        UploadInstances(_instances, total, ref buffer, ref _instanceBufferCapacities[(int)_passKind]);
        foreach (ref var item in CollectionsMarshal.AsSpan(_objectsToDraw))
            if (item.Count > 0)
                item.InstanceBufferId = buffer;
    }

    /// <summary>
    /// Whether an object lies within the area of the shadow map. Objects
    /// outside it use a cheaper shader, which doesn't read the map.
    /// </summary>
    private bool IsInShadowMap(Vector3 centre, float radius)
    {
        if (_passKind != PassKind.Picture || !_hasShadows) return false;
        if (_isPreparingShaders) return true;
        var position = Vector3.Transform(centre, _shadowMatrix);
        return Math.Max(MathF.Abs(position.X), MathF.Abs(position.Y)) < 1 + radius / _shadowMapHalfSizeMetres;
    }

    private void Collect(World world, Camera camera)
    {
        _objectsToDraw.Clear();
        _antialiasedAreaMinCorner = new(float.MaxValue);
        _antialiasedAreaMaxCorner = new(float.MinValue);
        var clock = world.Clock;
        foreach (var renderer in world.ActiveSceneComponents.MeshRenderers)
        {
            if (!renderer.Running || (camera.Mask >> renderer.Node.Layer & 1) == 0) continue;
            if (_passKind == PassKind.Shadow && !renderer.CastsShadows) continue;
            if (_passKind == PassKind.Mirror && !renderer.IsVisibleInReflections) continue;
            var levels = renderer.DetailLevels;
            var mesh = renderer.Mesh ?? levels?[0].Mesh;
            var material = renderer.Material ?? levels?[0].Material;
            if (mesh == null || material == null) continue;
            var place = renderer.GetSmoothedTransform(clock);
            var scale = MathF.Sqrt(Math.Max(GetLengthSquared(place.M11, place.M12, place.M13),
                Math.Max(GetLengthSquared(place.M21, place.M22, place.M23),
                    GetLengthSquared(place.M31, place.M32, place.M33))));
            var centre = Vector3.Transform(mesh.Centre, place);
            if (!IsInView(centre, mesh.Radius * scale)) continue;
            var distance = Vector3.Distance(centre, _eyePosition);
            if (levels == null)
                Add(mesh, material);
            else if (_isPreparingShaders)
                foreach (var one in levels)
                    Add(one.Mesh, one.Material);
            else if (Level(camera, levels, mesh.Radius * 2 * scale * _focalLengthInPixels / Math.Max(0.1f, distance)) is
                >= 0 and var level)
                Add(levels[level].Mesh, levels[level].Material);

            void Add(Mesh mesh, Material material)
            {
                if (_passKind == PassKind.Shadow)
                {
                    if (material.Blending != Blending.None) return;
                    if (!material.HasHoles) material = _shadowMaterial;
                }
                var isInShadowMap = IsInShadowMap(centre, mesh.Radius * scale);
                var isAntialiased = material.Blending == Blending.None
                    ? IsObjectAntialiased(centre, mesh.Radius * scale)
                    : !IsBelowAntialiasedObjects(place.M42 + mesh.Max.Y * scale);
                if (isAntialiased && material.Blending == Blending.None) IncludeInAntialiasedArea(mesh, place);
                if ((material.UsesInstancing || material == _shadowMaterial) && renderer.MaterialOverrides == null
                    && !mesh.Uses32BitIndices)
                {
                    AddToBatch(mesh, material, distance, isInShadowMap, isAntialiased, place);
                    return;
                }
                _objectsToDraw.Add(new Item
                {
                    Key = Key(material, distance),
                    Mesh = mesh,
                    Material = material,
                    MaterialOverrides = renderer.MaterialOverrides,
                    IsInShadowMap = isInShadowMap,
                    IsAntialiased = isAntialiased,
                    TransformColumnX = new(place.M11, place.M21, place.M31, place.M41),
                    TransformColumnY = new(place.M12, place.M22, place.M32, place.M42),
                    TransformColumnZ = new(place.M13, place.M23, place.M33, place.M43),
                });
            }
        }
        CollectInstanceBatches();
        foreach (var instancedRenderer in world.ActiveSceneComponents.InstancedRenderers)
            Collect(instancedRenderer, camera);
        CollectionsMarshal.AsSpan(_objectsToDraw).Sort(static (a, b) => a.Key.CompareTo(b.Key));

        static float GetLengthSquared(float x, float y, float z) => x * x + y * y + z * z;
    }

    /// <summary>
    /// Whether an object lies within the camera's
    /// <see cref="Camera.AntialiasedObjectBounds"/>, and so gets smooth edges.
    /// </summary>
    private bool IsObjectAntialiased(Vector3 centre, float radius)
    {
        if (_passKind != PassKind.Picture || _antialiasedObjectBounds is not { } box) return false;
        var offset = Vector3.Abs(centre - box.Centre);
        return offset.X < box.Half.X && offset.Y < box.Half.Y && offset.Z < box.Half.Z && radius < box.Half.Length();
    }

    /// <summary>
    /// Whether an object lies below the camera's <see cref="Camera.AntialiasedObjectBounds"/>,
    /// such as the floor, and so can't hide what is in it.
    /// </summary>
    private bool IsBelowAntialiasedObjects(float otherObjectTop) =>
        _antialiasedObjectBounds is { } box && otherObjectTop < box.Centre.Y - box.Half.Y;

    /// <summary>
    /// Enlarges the area with smooth edges until it contains a mesh. The area is computed from the mesh's vertices and
    /// not from its bounding box, so that it stays small: drawing a pixel there takes four times as long as elsewhere.
    /// </summary>
    private void IncludeInAntialiasedArea(Mesh mesh, in Matrix4x4 place)
    {
        var whole = place * _viewProjection;
        foreach (ref readonly var vertex in mesh.Vertices)
        {
            var clipPosition = Vector4.Transform(vertex.Position, whole);

            // A point right in front of the camera can't be projected.
            // To be safe, assume that the mesh covers the whole picture.
            var (low, high) = clipPosition.W < 0.1f
                ? (-Vector2.One, Vector2.One)
                : (new Vector2(clipPosition.X, clipPosition.Y) / clipPosition.W,
                    new Vector2(clipPosition.X, clipPosition.Y) / clipPosition.W);
            _antialiasedAreaMinCorner = Vector2.Min(_antialiasedAreaMinCorner, low);
            _antialiasedAreaMaxCorner = Vector2.Max(_antialiasedAreaMaxCorner, high);
        }
    }

    /// <summary>
    /// The index of the level of detail for an object that is <paramref name="pixels"/> pixels large on screen, or −1
    /// if it is too small to be drawn. Shadows and reflections use coarser levels than the picture. On a slow
    /// machine, an object has to be twice as large for the same level, except in pictures that show one large object.
    /// </summary>
    private int Level(Camera camera, MeshDetailLevel[] levels, float pixels)
    {
        var assumedSizeInPixels =
            _passKind == PassKind.Picture && Quality.DetailReductionLevel >= 2 && camera.AntialiasedObjectBounds == null
                ? pixels / 2
                : pixels;
        var lastLevel = levels.Length - 1;
        for (var i = 0; i <= lastLevel; i++)
        {
            var sizeInPixels = i == lastLevel ? pixels : assumedSizeInPixels;
            if (sizeInPixels >= levels[i].MinSizeInPixels)
            {
                if (_passKind == PassKind.Picture) return i;
                return _passKind == PassKind.Shadow && i > 0 ? lastLevel : Math.Min(i + 1, lastLevel);
            }
        }
        return -1;
    }

    private void Collect(InstancedRenderer instancedRenderer, Camera camera)
    {
        if (!instancedRenderer.Running || (camera.Mask >> instancedRenderer.Node.Layer & 1) == 0
            || instancedRenderer.DetailLevels.Length == 0 || instancedRenderer.Instances.Length == 0)
            return;
        if ((_passKind == PassKind.Shadow && !instancedRenderer.CastsShadows)
            || (_passKind == PassKind.Mirror && !instancedRenderer.IsVisibleInReflections))
            return;
        if (!IsInView((instancedRenderer.Low + instancedRenderer.High) / 2,
            Vector3.Distance(instancedRenderer.Low, instancedRenderer.High) / 2
            + instancedRenderer.DetailLevels[0].Mesh.Radius * 3))
            return;
        ChooseDetailLevels(instancedRenderer, camera);
        AddInstancesByDetailLevel(instancedRenderer);
    }

    /// <summary>Chooses each instance's level of detail, and counts the instances of each level.</summary>
    private void ChooseDetailLevels(InstancedRenderer instancedRenderer, Camera camera)
    {
        var levels = instancedRenderer.DetailLevels;
        var mesh = levels[0].Mesh;
        if (instancedRenderer.InstancesSortedByDetailLevel.Length < instancedRenderer.Instances.Length)
        {
            instancedRenderer.InstancesSortedByDetailLevel = new Instance[instancedRenderer.Instances.Length];
            instancedRenderer.InstanceCountsByDetailLevel = new int[levels.Length * 2];
            instancedRenderer.IsDetailLevelInShadowMap = new bool[levels.Length];
        }
        var isInShadowMap = instancedRenderer.IsDetailLevelInShadowMap;
        Array.Clear(isInShadowMap);
        var instanceCounts = instancedRenderer.InstanceCountsByDetailLevel.AsSpan(0, levels.Length);
        instanceCounts.Clear();
        var chosenDetailLevels = _chosenDetailLevels.Length < instancedRenderer.Instances.Length
            ? _chosenDetailLevels = new sbyte[instancedRenderer.Instances.Length]
            : _chosenDetailLevels;
        var distanceFactor = Quality.DrawDistanceFactor;
        // Only hide obstructing objects if the camera is close to what it follows. From farther away, they hide little.
        var vectorToFocusPoint = instancedRenderer.IsHiddenWhenBlockingView && _passKind == PassKind.Picture
            && camera.FocusPoint is { } focusPoint && Vector3.Distance(focusPoint, _eyePosition) < 120
                ? focusPoint - _eyePosition
                : default;
        for (var i = 0; i < instancedRenderer.Instances.Length; i++)
        {
            ref readonly var instance = ref instancedRenderer.Instances[i];
            var position = instance.Position;
            var scale = instance.Scale;
            chosenDetailLevels[i] = -1;
            if (!IsInView(position + mesh.Centre * scale, mesh.Radius * scale)) continue;
            var level = _isPreparingShaders
                ? i % levels.Length
                : Level(camera, levels,
                    mesh.Radius * 2 * scale * _focalLengthInPixels * distanceFactor
                    / Math.Max(0.1f, Vector3.Distance(position, _eyePosition)));
            if (level < 0) continue;
            if (vectorToFocusPoint != default
                && IsBlockingView(instance, instancedRenderer.ParentObjectMesh ?? mesh, vectorToFocusPoint))
                continue;
            chosenDetailLevels[i] = (sbyte)level;
            instanceCounts[level]++;
            isInShadowMap[level] =
                isInShadowMap[level] || IsInShadowMap(position + mesh.Centre * scale, mesh.Radius * scale);
        }
    }

    /// <summary>Copies each instance into its level's part of the buffer, and adds each level to what is drawn.</summary>
    private void AddInstancesByDetailLevel(InstancedRenderer instancedRenderer)
    {
        var levels = instancedRenderer.DetailLevels;
        var instanceCounts = instancedRenderer.InstanceCountsByDetailLevel.AsSpan(0, levels.Length);
        var starts = instancedRenderer.InstanceCountsByDetailLevel.AsSpan(levels.Length, levels.Length);
        var total = 0;
        for (var level = 0; level < levels.Length; level++)
        {
            starts[level] = total;
            total += instanceCounts[level];
        }
        if (total == 0) return;
        for (var i = 0; i < instancedRenderer.Instances.Length; i++)
            if (_chosenDetailLevels[i] >= 0)
                instancedRenderer.InstancesSortedByDetailLevel[starts[_chosenDetailLevels[i]]++] =
                    instancedRenderer.Instances[i];
        UploadInstances(instancedRenderer.InstancesSortedByDetailLevel, total, ref instancedRenderer.InstanceBufferId,
            ref instancedRenderer.InstanceBufferCapacity);
        for (var level = 0; level < levels.Length; level++)
            if (instanceCounts[level] > 0)
            {
                var material = _passKind == PassKind.Shadow && !levels[level].Material.HasHoles
                    ? _shadowMaterial
                    : levels[level].Material;
                _objectsToDraw.Add(new Item
                {
                    Key = Key(material, 0),
                    Mesh = levels[level].Mesh,
                    Material = material,
                    IsInShadowMap = instancedRenderer.IsDetailLevelInShadowMap[level],
                    InstanceBufferId = instancedRenderer.InstanceBufferId,
                    First = starts[level] - instanceCounts[level],
                    Count = instanceCounts[level],
                });
            }
    }

    /// <param name="vectorToFocusPoint">The vector from the camera to the object that it follows.</param>
    private bool IsBlockingView(in Instance instance, Mesh mesh, Vector3 vectorToFocusPoint)
    {
        // Check a whole circle round the point that the camera follows, so
        // that an object in front of only one end of the car is found, too.
        const float focusRadius = 2.4f;
        var radius = mesh.Radius * instance.Scale;
        var centre = instance.Transform(mesh.Centre) - _eyePosition;
        // An object right in front of the camera, such as a treetop, always blocks the view, wherever the car is.
        if (centre.LengthSquared() < (radius + 5) * (radius + 5) && radius < 9) return true;
        var share = Math.Clamp(Vector3.Dot(centre, vectorToFocusPoint) / vectorToFocusPoint.LengthSquared(), 0, 0.92f);
        var viewConeRadius = focusRadius * share;
        return (centre - vectorToFocusPoint * share).LengthSquared()
            < (radius + viewConeRadius) * (radius + viewConeRadius)
            && instance.IntersectsLine(mesh, _eyePosition, _eyePosition + vectorToFocusPoint * 0.92f, viewConeRadius);
    }

    private sbyte[] _chosenDetailLevels = new sbyte[1024];

    private static void UploadInstances(Instance[] data, int count, ref uint buffer, ref int size)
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
        buffer = 0;
        size = 0;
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

    /// <param name="areObjectsAntialiased">
    /// True draws only the objects with smooth edges, false only the others, and null all.
    /// </param>
    private void DrawObjects(bool isTransparent, bool? areObjectsAntialiased = null)
    {
        ShaderProgram? current = null;
        foreach (ref readonly var item in CollectionsMarshal.AsSpan(_objectsToDraw))
        {
            if (item.Key >> 63 != 0 != isTransparent
                || (areObjectsAntialiased ?? item.IsAntialiased) != item.IsAntialiased)
                continue;
            var program = UseProgram(item, ref current);
            if (program == null) continue;
            if (item.InstanceBufferId != 0)
            {
                item.Mesh.DrawInstanced(item.InstanceBufferId, item.First, item.Count);
                continue;
            }
            // Set the transform only if it differs from the last one: most
            // parts of a circuit have the same, and setting it takes time.
            if (program.LastTransform != (item.TransformColumnX, item.TransformColumnY, item.TransformColumnZ))
            {
                program.LastTransform = (item.TransformColumnX, item.TransformColumnY, item.TransformColumnZ);
                program.Set("place", [item.TransformColumnX, item.TransformColumnY, item.TransformColumnZ]);
            }
            item.Mesh.Draw();
        }
    }

    private ShaderProgram? UseProgram(in Item item, ref ShaderProgram? current)
    {
        var material = item.Material;
        var program = material.FindProgram(item.IsInShadowMap ? _shaderKeywordsInShadowMap : _shaderKeywords,
            isInstanced: item.InstanceBufferId != 0, depth: _passKind == PassKind.Shadow);
        if (program.Id == 0) return null;
        if (program != current)
        {
            Rlgl.EnableShader(program.Id);
            current = program;
        }
        if (program.Pass != _currentPassId)
        {
            program.Pass = _currentPassId;
            program.LastAppliedMaterial = null;
            SetSharedShaderValues(program);
        }
        var version = material.Version + World.Current.GlobalShaderParameters.Version;
        if (program.LastAppliedMaterial != material || program.LastAppliedMaterialVersion != version
            || item.MaterialOverrides != null)
        {
            var textureUnit = 0;
            program.Set("_Color", Vector4.One);
            World.Current.GlobalShaderParameters.Apply(program, ref textureUnit);
            material.Apply(program, ref textureUnit);
            item.MaterialOverrides?.Apply(program, ref textureUnit);
            program.LastAppliedMaterial = item.MaterialOverrides == null ? material : null;
            program.LastAppliedMaterialVersion = version;
            if (_passKind != PassKind.Shadow) Gl.Set(Gl.CullFace, !material.IsTwoSided);
            if (material.Blending != Blending.None)
            {
                Gl.BlendFunc(Gl.SourceAlpha, Gl.OneMinusSourceAlpha);
                Gl.DepthMask(material.WritesDepth ?? false);
            }
            Gl.Set(Gl.PolygonOffsetFill, material.IsDecal || _passKind == PassKind.Shadow);
            if (material.IsDecal) Gl.PolygonOffset(-1, -2);
        }
        return program;
    }

    private void SetSharedShaderValues(ShaderProgram program)
    {
        var atmosphere = _atmosphere;
        program.Set("viewProjection", _viewProjection);
        program.Set("eye", _eyePosition);
        program.Set("seconds", (float)(World.Current.Clock.Time % 3600));
        if (_passKind == PassKind.Shadow) return;
        program.Set("sunDir", atmosphere.SunDirection);
        program.Set("sunColor", atmosphere.Sun);
        program.Set("zenith", atmosphere.ZenithColor * atmosphere.SkyLightStrength);
        program.Set("horizon", atmosphere.HorizonColor * atmosphere.SkyLightStrength);
        program.Set("groundLight", atmosphere.GroundColor * atmosphere.SkyLightStrength);
        program.Set("hazeColor", atmosphere.HazeColor);
        program.Set("hazeSun", atmosphere.HazeColorNearSun);
        program.Set("hazeDensity", atmosphere.HazeDensity);
        program.Set("exposure", atmosphere.Exposure);
        program.Set("lamps", atmosphere.LampBrightness);
        program.Set("wetness", atmosphere.RoadWetness);
        program.Set("skyScale", _skyBrightnessScale);
        program.Set("screenSize", new Vector2(_passSize.Width, _passSize.Height));
        program.Set("skyMap", SkyTextureUnit);
        program.Set("shadowMap", ShadowTextureUnit);
        program.Set("noiseMap", NoiseTextureUnit);
        program.Set("mirrorMap", MirrorTextureUnit);
        program.Set("lightPlaces", _lightPositions);
        program.Set("lightColors", _lightColors);
        program.Set("shadowInfo", _shadowSamplingParameters);
        program.Set("shadowMatrix", _shadowMatrix * ClipToTextureMatrix);
    }

    /// <summary>Converts coordinates from −1…1 to 0…1.</summary>
    private static readonly Matrix4x4 ClipToTextureMatrix =
        Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(0.5f, 0.5f, 0.5f);

    private ShaderProgram? Start(string shader, string keywords)
    {
        var program = Shader.FindByName(shader).GetProgram(keywords);
        if (program.Id == 0) return null;
        Rlgl.EnableShader(program.Id);
        program.Pass = _currentPassId;
        program.LastAppliedMaterial = null;
        SetSharedShaderValues(program);
        return program;
    }
}
