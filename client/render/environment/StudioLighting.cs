using System.Numerics;
using SkiaSharp;

/// <summary>Registers a lamp of the studio, so that <see cref="CVNLightmanager"/> finds it.</summary>
public sealed class CVNLight : Component
{
    public Light? light;

    /// <summary>All studio lamps that are on, in the order in which they were switched on.</summary>
    public static List<Light> allActiveLights => Services.Current.StudioLights;

    protected override void OnActivate()
    {
        light ??= Node.Get<Light>();
        if (light != null) allActiveLights.Add(light);
    }

    protected override void OnDeactivate()
    {
        if (light != null) allActiveLights.Remove(light);
    }
}

public sealed partial class Services
{
    internal List<Light> StudioLights { get; } = [];
}

/// <summary>Textures of the surroundings that are reflected in a studio. All materials use them.</summary>
public sealed class CVNLightingEnvironmentData
{
    public Texture? BRDFLookupTable, Irradiance, Radiance;

    public void ApplyGlobaly()
    {
        if (BRDFLookupTable != null) Material.GlobalValues.Set("_BRDFLUTTex", BRDFLookupTable);
        if (Irradiance != null) Material.GlobalValues.Set("_IrradianceTex", Irradiance);
        if (Radiance != null) Material.GlobalValues.Set("_RadianceTex", Radiance);
    }
}

/// <summary>
/// Tells all materials which studio lamps light them: the first three that shine
/// on the layer of this node. The colour of each lamp is packed into one number.
/// </summary>
public sealed class CVNLightmanager : Component
{
    public const int MAX_LIGHT_CAPACITY = 3;
    private const float steps = 128, valuesPerColourChannel = 129;

    public CVNLightingEnvironmentData? environmentLighting;
    public float lightCullInterval = 0.5f;
    public bool updateGlobalLightData = true;

    private readonly List<Light> mLights = [];
    private double lightCullTimer;

    protected override void OnFrame()
    {
        if (updateGlobalLightData)
        {
            CollectLightsForOwnLayer();
            Apply(Material.GlobalValues, mLights, "");
        }
        environmentLighting?.ApplyGlobaly();
    }

    private void CollectLightsForOwnLayer()
    {
        if (Clock.Time < lightCullTimer) return;
        lightCullTimer = Clock.Time + lightCullInterval;
        mLights.Clear();
        foreach (var light in CVNLight.allActiveLights)
            if ((light.Mask >> Node.Layer & 1) != 0)
                mLights.Add(light);
    }

    internal static void Apply(ShaderParameters values, IReadOnlyList<Light?> lights, string valueNamePrefix)
    {
        var packedColourPerLight = Vector4.Zero;
        var intensityPerLight = Vector4.Zero;
        for (var i = 0; i < MAX_LIGHT_CAPACITY; i++)
        {
            if (i >= lights.Count || lights[i] is not { } light) continue;
            values.Set($"{valueNamePrefix}_LightPosition{i}", GetPositionOrDirection(light));
            packedColourPerLight[i] = EncodedColour(light.Color);
            intensityPerLight[i] = light.Intensity;
        }
        values.Set($"{valueNamePrefix}_LightColour", packedColourPerLight);
        values.Set($"{valueNamePrefix}_LightIntensity", intensityPerLight);
    }

    /// <summary>
    /// The position of a lamp, followed by 1. For a directional one, the direction towards it, followed by 0.
    /// </summary>
    private static Vector4 GetPositionOrDirection(Light light) =>
        light.Kind == LightKind.Directional
            ? new(-light.Node.Transform.Forward, 0)
            : new(light.Node.Transform.Position, 1);

    /// <summary>
    /// Packs a colour into one number, so that a single vector holds the colours of
    /// all lamps. The shaders unpack it with <c>lampColor</c> in common.glsl.
    /// </summary>
    public static float EncodedColour(Vector3 colour) =>
        EncodeVector(Step(colour.X), Step(colour.Y), Step(colour.Z));

    private static float Step(float channel) => MathF.Floor(Math.Clamp(channel, 0, 1) * steps + 0.5f);

    public static float EncodeVector(float x, float y, float z) =>
        x + y * valuesPerColourChannel + z * valuesPerColourChannel * valuesPerColourChannel;

    public static Vector2 CalculateAttenuation(Light light) =>
        light.Kind == LightKind.Directional ? default : new(1 / Math.Max(light.Range * light.Range, 1e-5f), 0);

    public static void BuildLightData(int lightIndex, Light light, Vector4[] lightPositions, Vector4[] lightColours,
        Vector4[] lightAttenuations, Vector4[] lightSpotDirections)
    {
        lightColours[lightIndex] = new(light.Color * light.Intensity, light.Intensity);
        lightPositions[lightIndex] = GetPositionOrDirection(light);
        lightAttenuations[lightIndex] = new(CalculateAttenuation(light).X, 0, 0, 1);
    }
}

/// <summary>
/// Lights an object with lamps of its own: the first three on the nodes below it. Of
/// all other objects, only the floor of the studio shows the light of these lamps.
/// </summary>
public sealed class CVNLocallyLitObject : Component
{
    private const string OVERRIDE_LIGHTS_KEYWORD = "_OVERRIDE_LIGHTS";

    public CVNLight[] lights = [];
    public MeshRenderer[] renderers = [];
    public bool isDynamic;
    public CVNLightingEnvironmentData? environmentLighting;

    private readonly List<Material> mMaterials = [];
    private bool mIsInitialized;

    public bool isInitialized => mIsInitialized;

    public void Setup()
    {
        renderers =
        [
            .. Node.GetAllBelow<MeshRenderer>().Where(static renderer =>
                (renderer.Material ?? renderer.DetailLevels?[0].Material)?.Shader.Name == "CarPaint")
        ];
        lights = [.. Node.GetAllBelow<CVNLight>()];
        mMaterials.Clear();
        mMaterials.AddRange(renderers.Select(renderer => renderer.Material ?? renderer.DetailLevels?[0].Material)
            .OfType<Material>().Distinct());
        Switch(true);
        environmentLighting?.ApplyGlobaly();
        BuildAllLightData();
        mIsInitialized = true;
    }

    public void BuildAllLightData()
    {
        var own = Array.ConvertAll(lights, light => light.light);
        foreach (var renderer in renderers)
            CVNLightmanager.Apply(renderer.MaterialOverrides ??= new(), own, "_Override");
    }

    private void Switch(bool on)
    {
        foreach (var material in mMaterials) material.SetKeyword(OVERRIDE_LIGHTS_KEYWORD, on);
    }

    protected override void OnActivate()
    {
        if (!mIsInitialized) return;
        Switch(true);
        BuildAllLightData();
    }

    /// <summary>Switches the object's own lamps off, so that it is lit like everything else.</summary>
    protected override void OnDeactivate() => Switch(false);

    protected override void OnFrame()
    {
        if (mIsInitialized && isDynamic) BuildAllLightData();
    }
}

/// <summary>A lamp that all materials use as the sun.</summary>
public sealed class CVN_UpdateSunParams : Component
{
    protected override void OnFrame()
    {
        if (Node.Get<Light>() is { Running: true } light) SetSunShaderValues(light, Node.Scene?.Atmosphere);
    }

    internal static void SetSunShaderValues(Light sun, Atmosphere? atmosphere)
    {
        Material.GlobalValues.Set("_SunLightDir", new Vector4(-sun.Node.Transform.Forward, 0));
        Material.GlobalValues.Set("_SunLightColor", new Vector4(sun.Color, 1));
        if (atmosphere != null) Material.GlobalValues.Set("_AmbientLightColor", new Vector4(atmosphere.ZenithColor, 1));
    }
}

/// <summary>
/// Sets the brightness of the lamp on the same node whenever that node is switched on.
/// If <see cref="intensity"/> changes later, the lamp keeps its brightness until then.
/// </summary>
public sealed class SpotlightFix : Component
{
    public float intensity = 1;

    protected override void OnActivate()
    {
        if (Node.Get<Light>() is { } light) light.Intensity = intensity;
    }
}

/// <summary>Fog that belongs to one camera instead of the scene.</summary>
public sealed class CVN_Fog : Component
{
    public Vector3 _FogColor = new(0.5f, 0.68f, 0.92f), _FogSunColor = new(1, 0.94f, 0.82f);
    public float _Density = 0.0004f, _GlobalFogBrightness = 1;
    public Vector4 _SunDir = new(0, -1, 0, 0);

    /// <summary>
    /// Rays from the camera to the far corners of its view, one in each row: clockwise from the top left.
    /// </summary>
    public Matrix4x4 frustrumCorners { get; private set; } = Matrix4x4.Identity;

    private Atmosphere? mFogAtmosphere, mOriginalAtmosphere;

    public void SetSun(Node? inSun) => _SunDir = inSun == null ? new(0, -1, 0, 0) : new(inSun.Transform.Forward, 0);

    protected override void OnLateFrame()
    {
        if (Node.Get<Camera>() is not { } camera || Node.Scene is not { } scene) return;
        CalculateFrustumCorners(camera);
        // If the camera no longer has the atmosphere that was set here in the last
        // frame, the scene has replaced it. Add the fog to the new one.
        if (camera.Atmosphere != mFogAtmosphere || mFogAtmosphere == null) mOriginalAtmosphere = camera.Atmosphere;
        var atmosphere = mOriginalAtmosphere ?? scene.Atmosphere;
        camera.Atmosphere = mFogAtmosphere =
            atmosphere with
            {
                HazeColor = _FogColor * _GlobalFogBrightness,
                HazeColorNearSun = _FogSunColor * _GlobalFogBrightness, HazeDensity = _Density
            };
    }

    protected override void OnDeactivate()
    {
        if (Node.Get<Camera>() is { } camera && camera.Atmosphere == mFogAtmosphere)
            camera.Atmosphere = mOriginalAtmosphere;
        mFogAtmosphere = null;
    }

    public void CalculateFrustumCorners(Camera camera)
    {
        var transform = Node.Transform;
        var halfHeight = camera.NearDistance * MathF.Tan(camera.FieldOfView * MathF.PI / 360);
        var ahead = transform.Forward * camera.NearDistance;
        var right = transform.Right * (halfHeight * camera.AspectRatio);
        var up = transform.Up * halfHeight;
        var cornerDistance = (ahead - right + up).Length() * camera.FarDistance / camera.NearDistance;
        var corners = new[] { ahead - right + up, ahead + right + up, ahead + right - up, ahead - right - up };
        var matrix = Matrix4x4.Identity;
        for (var i = 0; i < corners.Length; i++)
        {
            var ray = Vector3.Normalize(corners[i]) * cornerDistance;
            (matrix[i, 0], matrix[i, 1], matrix[i, 2], matrix[i, 3]) = (ray.X, ray.Y, ray.Z, 0);
        }
        frustrumCorners = matrix;
    }
}

/// <summary>
/// Passes the sun's direction to two materials that draw fog. This is done only once, when
/// the component is switched on, so this fog costs less time than <see cref="CVN_Fog"/>.
/// </summary>
public sealed class CVN_Fog_Cheap : Component
{
    public Texture? Cubemap;
    public Material? VertexFog, VertexFog2;
    public Node? Sun;

    public Vector4 _SunDir { get; private set; }

    protected override void OnActivate()
    {
        _SunDir = Sun == null ? new(0, -1, 0, 0) : new(Sun.Transform.Forward, 0);
        foreach (var fogMaterial in new[] { VertexFog, VertexFog2 })
        {
            fogMaterial?.Set("_SunDir", _SunDir);
            if (Cubemap != null) fogMaterial?.Set("_CubeMap", Cubemap);
        }
    }
}

/// <summary>
/// Colours a group of flat figures by their distance from the middle of the group.
/// The inner ones can be darker, as if the outer ones cast shadows on them.
/// </summary>
public static class BillboardLighting
{
    /// <param name="aoFalloff">
    /// Returns the brightness of an object, from 0 to 1. Its argument is the object's distance
    /// from the middle of the group: 0 in the middle, 1 for the outermost object.
    /// </param>
    public static void ColourVerts(IReadOnlyList<MeshRenderer> objects, SKColor aoDark, SKColor aoBright,
        Func<float, float> aoFalloff)
    {
        if (objects.Count == 0) return;
        var middle = objects.Aggregate(Vector3.Zero, (sum, renderer) => sum + renderer.Node.Transform.Position)
            / objects.Count;
        var maxDistance = objects.Max(renderer => Vector3.Distance(renderer.Node.Transform.Position, middle));
        foreach (var renderer in objects)
        {
            if (renderer.Mesh is not { } mesh) continue;
            var distanceShare = maxDistance > 0
                ? Vector3.Distance(renderer.Node.Transform.Position, middle) / maxDistance
                : 1;
            var colour = Theme.Mix(aoDark, aoBright, Math.Clamp(aoFalloff(distanceShare), 0, 1));
            var vertices = mesh.Vertices.ToArray();
            foreach (ref var vertex in vertices.AsSpan())
                vertex.Color = (uint)(colour.Red | colour.Green << 8 | colour.Blue << 16 | colour.Alpha << 24);
            mesh.Update(vertices);
        }
    }
}
