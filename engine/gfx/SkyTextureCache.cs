using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>
/// Keeps pictures of the sky for the last few atmospheres. When the weather changes, a
/// new picture is drawn in strips over several frames, and shown when it is complete.
/// </summary>
internal sealed class SkyTextureCache(Mesh screen) : IDisposable
{
    private const int TextureSize = 1024, StripsPerSkyMap = 4;

    /// <summary>
    /// Clouds move without being redrawn: the picture of the sky is shifted by <see cref="WindSpeed"/>
    /// per second. Once it is shifted by <see cref="MaxCloudScrollBeforeRedraw"/>, the clouds no
    /// longer match the light, and a new picture is drawn.
    /// </summary>
    private const float WindSpeed = 0.022f, MaxCloudScrollBeforeRedraw = 0.3f;

    private sealed class SkyMap
    {
        public Atmosphere DrawnAtmosphere = null!;
        public readonly RenderTexture Texture = RenderTexture.CreateWithMipmaps(TextureSize, TextureSize);
        public int TextureStripsDrawnSoFar;
        public float CloudScrollOffset;
        public long Used;
    }

    private readonly List<SkyMap> _skyMaps = [];
    private long _skyMapRequestCount;

    private static float GetBrightnessScale(Atmosphere atmosphere) => atmosphere.IsPhotoStudio ? 12 : 3;

    public (uint Texture, float Scale, float Way) GetSkyMap(Atmosphere atmosphere, Texture noiseTexture)
    {
        _skyMapRequestCount++;
        if (_skyMaps.Exists(static map => map.Texture.MayHaveLostContent)) Dispose();
        var cloudOffset = atmosphere.IsPhotoStudio
            ? 0
            : (float)(World.Current.Clock.Time % 36000) * WindSpeed * atmosphere.CloudSpeed;
        SkyMap? bestMap = null;
        var min = float.MaxValue;
        foreach (var map in _skyMaps)
        {
            if (map.TextureStripsDrawnSoFar < StripsPerSkyMap) continue;
            var difference = GetDifference(map.DrawnAtmosphere, atmosphere)
                + Math.Min(MathF.Abs(cloudOffset - map.CloudScrollOffset), MaxCloudScrollBeforeRedraw * 2) * 0.05f
                / MaxCloudScrollBeforeRedraw;
            if (difference >= min) continue;
            min = difference;
            bestMap = map;
        }
        if (bestMap == null || min > 0.6f)
        {
            // No existing picture is similar to this sky, so draw a new one at once.
            bestMap = Free(null);
            bestMap.DrawnAtmosphere = atmosphere;
            bestMap.CloudScrollOffset = cloudOffset;
            bestMap.TextureStripsDrawnSoFar = 0;
            while (bestMap.TextureStripsDrawnSoFar < StripsPerSkyMap) Draw(bestMap, noiseTexture);
        }
        else if (min > 0.05f)
        {
            var next = _skyMaps.Find(static map => map.TextureStripsDrawnSoFar < StripsPerSkyMap);
            if (next == null)
            {
                next = Free(bestMap);
                next.DrawnAtmosphere = atmosphere;
                next.CloudScrollOffset = cloudOffset;
                next.TextureStripsDrawnSoFar = 0;
            }
            // Count drawing as use. Otherwise, the finished picture would be freed below, before it is ever shown.
            next.Used = _skyMapRequestCount;
            Draw(next, noiseTexture);
        }
        bestMap.Used = _skyMapRequestCount;
        FreeUnusedMaps(minFramesSinceUse: 900);
        return (bestMap.Texture.Id, GetBrightnessScale(bestMap.DrawnAtmosphere),
            cloudOffset - bestMap.CloudScrollOffset);
    }

    /// <summary>Frees the textures of skies that no camera has shown for a while.</summary>
    /// <param name="minFramesSinceUse">
    /// A texture is freed once all cameras together have drawn this many pictures without it.
    /// </param>
    public void FreeUnusedMaps(int minFramesSinceUse)
    {
        for (var i = _skyMaps.Count - 1; i >= 0; i--)
        {
            if (_skyMaps[i] is not { TextureStripsDrawnSoFar: StripsPerSkyMap } map
                || _skyMapRequestCount - map.Used < minFramesSinceUse)
                continue;
            map.Texture.Dispose();
            _skyMaps.RemoveAt(i);
        }
    }

    private SkyMap Free(SkyMap? mapToKeep)
    {
        if (_skyMaps.Count < 4)
        {
            _skyMaps.Add(new SkyMap());
            return _skyMaps[^1];
        }
        SkyMap? leastRecentlyUsedMap = null;
        foreach (var map in _skyMaps)
            if (map != mapToKeep && (leastRecentlyUsedMap == null || map.Used < leastRecentlyUsedMap.Used))
                leastRecentlyUsedMap = map;
        return leastRecentlyUsedMap!;
    }

    private static float GetDifference(Atmosphere a, Atmosphere b)
    {
        if (ReferenceEquals(a, b)) return 0;
        if (a.IsPhotoStudio != b.IsPhotoStudio) return 10;
        return MathF.Abs(a.CloudCover - b.CloudCover) + (Vector3.Distance(a.ZenithColor, b.ZenithColor)
                + Vector3.Distance(a.HorizonColor, b.HorizonColor)) * 0.7f
            + Vector3.Distance(a.SunlitCloudColor, b.SunlitCloudColor) * 0.3f
            + Vector3.Distance(a.SunDirection, b.SunDirection) * 2 + Vector3.Distance(a.Sun, b.Sun) * 0.1f;
    }

    private void Draw(SkyMap map, Texture noiseTexture)
    {
        var program = Shader.FindByName("SkyMap").GetProgram(map.DrawnAtmosphere.IsPhotoStudio ? "STUDIO" : "");
        if (program.Id == 0)
        {
            map.TextureStripsDrawnSoFar = StripsPerSkyMap;
            return;
        }
        var atmosphere = map.DrawnAtmosphere;
        Rlgl.EnableFramebuffer(map.Texture.Framebuffer);
        Gl.Viewport(0, 0, TextureSize, TextureSize);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(0, TextureSize / StripsPerSkyMap * map.TextureStripsDrawnSoFar, TextureSize,
            TextureSize / StripsPerSkyMap);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        Gl.Disable(Gl.Blend);
        Rlgl.EnableShader(program.Id);
        SceneRenderer.BindTexture(0, noiseTexture.Id);
        program.Set("noiseMap", 0);
        program.Set("sunDir", atmosphere.SunDirection);
        program.Set("sunColor", atmosphere.Sun);
        program.Set("zenith", atmosphere.ZenithColor);
        program.Set("horizon", atmosphere.HorizonColor);
        program.Set("cloudLit", atmosphere.SunlitCloudColor);
        program.Set("cloudDark", atmosphere.ShadedCloudColor);
        program.Set("clouds", atmosphere.CloudCover);
        program.Set("drift", 0.37f);
        program.Set("way", map.CloudScrollOffset);
        program.Set("skyScale", GetBrightnessScale(atmosphere));
        screen.Draw();
        Gl.Disable(Gl.ScissorTest);
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        Rlgl.DisableFramebuffer();
        if (++map.TextureStripsDrawnSoFar == StripsPerSkyMap) map.Texture.Finished();
    }

    public void Dispose()
    {
        foreach (var map in _skyMaps) map.Texture.Dispose();
        _skyMaps.Clear();
    }
}
