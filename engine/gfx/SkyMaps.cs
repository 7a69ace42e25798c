using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>
/// Keeps pictures of the sky for the last few atmospheres. When the weather changes, a
/// new picture is drawn in strips over several frames, and shown when it is complete.
/// </summary>
internal sealed class SkyMaps(Mesh screen) : IDisposable
{
    private const int Size = 1024, Strips = 4;

    /// <summary>
    /// Clouds move without being redrawn, because the sky shows its picture with an offset. Before
    /// the offset is so large that the clouds no longer match the light, a new picture replaces it.
    /// </summary>
    private const float Wind = 0.022f, Farthest = 0.3f;

    private sealed class Map
    {
        public Atmosphere Air = null!;
        public readonly RenderTexture Picture = RenderTexture.WithMipmaps(Size, Size);
        public int Strip;
        public float Way;
        public long Used;
    }

    private readonly List<Map> _maps = [];
    private long _clock;

    private static float Scale(Atmosphere atmosphere) => atmosphere.Studio ? 12 : 3;

    public (uint Texture, float Scale, float Way) For(Atmosphere atmosphere, Texture noise)
    {
        _clock++;
        if (_maps.Exists(static map => map.Picture.MayBeLost)) Dispose();
        var way = atmosphere.Studio ? 0 : (float)(World.Current.Clock.Time % 36000) * Wind * atmosphere.CloudSpeed;
        Map? nearest = null;
        var min = float.MaxValue;
        foreach (var map in _maps)
        {
            if (map.Strip < Strips) continue;
            var difference = Difference(map.Air, atmosphere) + Math.Min(MathF.Abs(way - map.Way), Farthest * 2) * 0.05f / Farthest;
            if (difference >= min) continue;
            min = difference;
            nearest = map;
        }
        if (nearest == null || min > 0.6f)
        {
            // No existing picture is similar to this sky, so draw a new one at once.
            nearest = Free(null);
            (nearest.Air, nearest.Way, nearest.Strip) = (atmosphere, way, 0);
            while (nearest.Strip < Strips) Draw(nearest, noise);
        }
        else if (min > 0.05f)
        {
            var next = _maps.Find(static map => map.Strip < Strips);
            if (next == null)
            {
                next = Free(nearest);
                (next.Air, next.Way, next.Strip) = (atmosphere, way, 0);
            }
            Draw(next, noise);
        }
        nearest.Used = _clock;
        Forget(unused: 900);
        return (nearest.Picture.Id, Scale(nearest.Air), way - nearest.Way);
    }

    /// <summary>Frees pictures of the sky that haven't been shown for a while.</summary>
    /// <param name="unused">For how many pictures they must have been unused. Each picture of a camera counts.</param>
    public void Forget(int unused)
    {
        for (var i = _maps.Count - 1; i >= 0; i--)
        {
            if (_maps[i] is not { Strip: Strips } map || _clock - map.Used < unused) continue;
            map.Picture.Dispose();
            _maps.RemoveAt(i);
        }
    }

    private Map Free(Map? except)
    {
        if (_maps.Count < 4)
        {
            _maps.Add(new Map());
            return _maps[^1];
        }
        Map? oldest = null;
        foreach (var map in _maps)
            if (map != except && (oldest == null || map.Used < oldest.Used)) oldest = map;
        return oldest!;
    }

    private static float Difference(Atmosphere a, Atmosphere b)
    {
        if (ReferenceEquals(a, b)) return 0;
        if (a.Studio != b.Studio) return 10;
        return MathF.Abs(a.Clouds - b.Clouds) + (Vector3.Distance(a.Zenith, b.Zenith) + Vector3.Distance(a.Horizon, b.Horizon)) * 0.7f
            + Vector3.Distance(a.CloudLit, b.CloudLit) * 0.3f + Vector3.Distance(a.ToSun, b.ToSun) * 2 + Vector3.Distance(a.Sun, b.Sun) * 0.1f;
    }

    private void Draw(Map map, Texture noise)
    {
        var program = Shader.Named("SkyMap").Variant(map.Air.Studio ? "STUDIO" : "");
        if (program.Id == 0)
        {
            map.Strip = Strips;
            return;
        }
        var atmosphere = map.Air;
        Rlgl.EnableFramebuffer(map.Picture.Frame);
        Gl.Viewport(0, 0, Size, Size);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(0, Size / Strips * map.Strip, Size, Size / Strips);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        Gl.Disable(Gl.Blend);
        Rlgl.EnableShader(program.Id);
        SceneRenderer.Bind(0, noise.Id);
        program.Set("noiseMap", 0);
        program.Set("sunDir", atmosphere.ToSun);
        program.Set("sunColor", atmosphere.Sun);
        program.Set("zenith", atmosphere.Zenith);
        program.Set("horizon", atmosphere.Horizon);
        program.Set("cloudLit", atmosphere.CloudLit);
        program.Set("cloudDark", atmosphere.CloudDark);
        program.Set("clouds", atmosphere.Clouds);
        program.Set("drift", 0.37f);
        program.Set("way", map.Way);
        program.Set("skyScale", Scale(atmosphere));
        screen.Draw();
        Gl.Disable(Gl.ScissorTest);
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        Rlgl.DisableFramebuffer();
        if (++map.Strip == Strips) map.Picture.Finished();
    }

    public void Dispose()
    {
        foreach (var map in _maps) map.Picture.Dispose();
        _maps.Clear();
    }
}
