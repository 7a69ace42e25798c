using System.Numerics;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Draws the pictures of all cameras. For each: the shadow map, the reflections in wet ground, solid
/// objects, the sky, and transparent objects. At the end, the edges in the window's picture are smoothed.
/// </summary>
internal sealed unsafe partial class SceneRenderer : ISceneRenderer
{
    private enum Kind { Picture, Shadow, Mirror }

    private struct Item
    {
        public ulong Key;
        public Mesh Mesh;
        public Material Material;
        public MaterialValues? Overrides;
        public Vector4 X, Y, Z;

        /// <summary>The buffer with the positions of many instances; 0 for a single object.</summary>
        public uint Buffer;
        public int First, Count;
        public bool Shaded, Smooth;
    }

    private const int SkyUnit = 12, ShadowUnit = 13, NoiseUnit = 14, MirrorUnit = 15;

    private readonly List<Camera> _cameras = [];
    private readonly List<Item> _items = [];
    private readonly Texture _noise = Noise.Make();
    private readonly SkyMaps _skies;
    private readonly Mesh _screen, _spot, _rain;
    private readonly Program _smooth;
    private RenderTexture? _picture, _mirror, _polished, _shadow;
    private readonly Texture _emptyMirror = Texture.FromBytes(4, 4, new byte[4 * 4 * 4]);
    private readonly MultisampleBuffer _multisampled = new();
    private long _pass;

    /// <summary>The camera whose picture the window showed last, and whether a camera has drawn into a texture since.</summary>
    private Camera? _shown;
    private bool _drewOther;
    private Vector3 _behindPanels;
    private float _scale;

    // The state of the current pass.
    private Kind _kind;
    private Matrix4x4 _view, _shadowMatrix;
    private Vector4 _shadowInfo;
    private Vector3 _eye, _ahead, _across, _up;
    private float _pixelsPerUnit;
    private (int Width, int Height) _size;
    private Atmosphere _atmosphere = Atmosphere.Day;
    private string _keywords = "", _shadedKeywords = "";
    private bool _hasShadows, _rehearses;
    private float _shadowHalf, _shadowReach;
    private (Vector3 Centre, Vector3 Half)? _smoothBox;
    private Vector2 _smoothLow, _smoothHigh;
    private readonly Vector4[] _planes = new Vector4[6], _viewPlanes = new Vector4[6];
    private readonly Vector4[] _lightPlaces = new Vector4[3], _lightColors = new Vector4[3];
    private uint _skyTexture;
    private float _skyScale, _skyOffset;

    public SceneRenderer()
    {
        World.Current.Renderer = this;
        _screen = Screen();
        _spot = SpotMesh();
        _rain = RainMesh();
        _smooth = Shader.Named("Smooth").Variant("");
        _skies = new SkyMaps(_screen);
    }

    // ---- Cameras ----

    public void Draw(World world)
    {
        _cameras.Clear();
        foreach (var camera in world.Stage.Cameras)
            if (camera.Running) _cameras.Add(camera);
        _cameras.Sort(static (a, b) => a.Order != b.Order ? a.Order.CompareTo(b.Order) : a.Id.CompareTo(b.Id));
        Prepare();
        FindHidden(world);
        Camera? last = null;
        var (drewOther, drewNew) = (_drewOther, false);
        foreach (var camera in _cameras)
        {
            if (camera.Target is { } target)
            {
                // In each frame, only draw into one texture that is still empty, so that a page with many of them opens without a jerk.
                if (drewNew && !target.HasPicture && !world.DrawsInFull) continue;
                drewNew |= !target.HasPicture;
                Draw(world, camera);
                continue;
            }
            _scale = Quality.Scale(world.Height, camera.SmoothEdges != null);
            var (width, height) = ((int)(world.Width * _scale), (int)(world.Height * _scale));
            if (_picture == null || _picture.PixelWidth != width || _picture.PixelHeight != height)
            {
                _picture?.Dispose();
                (_picture, _shown) = (new RenderTexture(width, height), null);
            }

            // If a slow machine has just drawn a single picture into a texture, let the window repeat
            // its last picture: that is less noticeable than a frame that takes half as long again.
            if (!drewOther || last != null || camera != _shown || !world.ResolutionScaler.IsBusy)
            {
                Render(world, camera, _picture);
                _behindPanels = _atmosphere.Tone(_atmosphere.Haze * 0.4f);
            }
            last = camera;
        }
        (_shown, _drewOther) = (last, false);

        Rlgl.DisableFramebuffer();
        Gl.Viewport(0, 0, world.Width, world.Height);
        if (last != null) Smooth(_picture!, last);
        else
        {
            Gl.ClearColor(0, 0, 0, 1);
            Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        }
        Restore();
    }

    public void Draw(World world, Camera camera)
    {
        if (camera.Target is not { } target) return;
        _drewOther = true;
        Prepare();
        Render(world, camera, target);
        target.Finished();
        Rlgl.DisableFramebuffer();
        Gl.Viewport(0, 0, world.Width, world.Height);
        Restore();
    }

    /// <summary>Resets the graphics state that the interface and the library have left behind.</summary>
    private static void Prepare()
    {
        for (var unit = 0u; unit < 16; unit++) Gl.ClearSampler(unit);
        Gl.Disable(Gl.ScissorTest);
        Gl.Disable(Gl.StencilTest);
        Gl.Disable(Gl.Blend);
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        Gl.DepthLessOrEqual();
        Gl.DepthMask(true);
        Gl.ColorMask(true);
        Gl.CullBack();
    }

    private static void Restore()
    {
        Gl.Disable(Gl.CullFace);
        Gl.Disable(Gl.DepthTest);
        Gl.FrontFace(Gl.CounterClockwise);
        Rlgl.DisableVertexArray();
        Rlgl.DisableShader();
        Rlgl.ActiveTextureSlot(0);
    }

    private void Smooth(RenderTexture picture, Camera camera)
    {
        var program = camera.TiltShift > 0 ? Shader.Named("Smooth").Variant("TILTED") : _smooth;
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        if (_hidden.Count > 0)
        {
            // Fill the area behind panels with an even haze instead of the scene, because panels let only a little of it through.
            Gl.ClearColor(_behindPanels.X, _behindPanels.Y, _behindPanels.Z, 1);
            Gl.Clear(Gl.ColorBit);
        }
        Rlgl.EnableShader(program.Id);
        Bind(0, picture.Id);
        program.Set("picture", 0);
        program.Set("pixel", new Vector2(1f / picture.PixelWidth, 1f / picture.PixelHeight));
        if (camera.TiltShift > 0)
        {
            program.Set("focus", camera.Focus is { } focus ? camera.ToViewport(focus).Y : 0.5f);
            program.Set("softness", new Vector2(camera.TiltShift * picture.PixelHeight / picture.PixelWidth, camera.TiltShift));
        }
        Gl.Enable(Gl.ScissorTest);
        foreach (var part in _seen)
        {
            Gl.Scissor(part.Left, World.Current.Height - part.Bottom, part.Width, part.Height);
            _screen.Draw();
        }
        Gl.Disable(Gl.ScissorTest);
    }

    // ---- One camera ----

    private void Render(World world, Camera camera, RenderTexture target)
    {
        _atmosphere = camera.Atmosphere ?? world.Scenes.Active.Atmosphere;
        (_skyTexture, _skyScale, _skyOffset) = _skies.For(_atmosphere, _noise);
        var view = camera.View(smooth: true);
        var projection = camera.Projection();
        var (eye, ahead) = (camera.Eye, camera.Ahead);
        var area = camera.Viewport;
        var (width, height) = ((int)(target.PixelWidth * area.Z), (int)(target.PixelHeight * area.W));
        _pixelsPerUnit = height * projection.M22 / 2;
        FindLights(world, camera);
        _rehearses = camera.Rehearses;

        var keywords = new List<string>(world.GlobalKeywords);
        if (_lightColors[0] != default) keywords.Add("POINT_LIGHTS");
        if (_atmosphere.Wetness > 0.01f) keywords.Add("WET");
        var isMap = world.MaterialGlobals.GetFloat("_Map") > 0;
        if (isMap) keywords.Add("MAPPED");

        // 1. Sun shadows
        var shadows = camera.Shadows && Quality.ReductionLevel < 4 && _atmosphere.Shadows > 0.02f && _atmosphere.Sun != default && Nearness(camera) > 0;
        if (shadows)
        {
            FindPlanes(view * projection, _viewPlanes);
            AimShadow(camera, eye, ahead);
            DrawShadows(world, camera);
        }
        _hasShadows = shadows;
        _keywords = string.Join(' ', keywords);
        _shadedKeywords = $"{_keywords} SHADOWED";

        // 2. Reflections in wet ground, except on maps
        var mirror = _emptyMirror;
        if (!isMap && (_atmosphere.Wetness > 0.01f || _atmosphere.Studio || _atmosphere.Mirrors) && camera.MirrorHeight is { } floor && Nearness(camera) > 0)
            mirror = DrawMirror(world, camera, view, projection, eye, floor, width, height) ?? _emptyMirror;

        // 3. The picture
        Begin(Kind.Picture, view * projection, eye, view, (width, height));
        _ahead = ahead;
        BindShared(mirror);
        var samplesAll = Quality.Level >= 2 || camera.SmoothPicture;
        var sampled = camera.Target == null && (samplesAll || camera.SmoothEdges != null && Quality.HasEdges) ? _multisampled.For(target.PixelWidth, target.PixelHeight) : 0;
        _smoothBox = sampled != 0 && !samplesAll ? camera.SmoothEdges : null;
        Collect(world, camera);
        var all = new SKRectI((int)(target.PixelWidth * area.X), (int)(target.PixelHeight * area.Y), 0, 0);
        (all.Right, all.Bottom) = (all.Left + width, all.Top + height);
        var smooth = samplesAll ? default : FindSmooth(all);
        StartPicture(camera, sampled != 0 && samplesAll ? sampled : target.Frame, all);
        DrawSolids(camera, projection, smooth.IsEmpty ? null : false);
        if (!smooth.IsEmpty) DrawSmooth(world, camera, target, sampled, all, smooth);

        // 4. Transparent objects
        DrawBlended(world, camera, smooth.IsEmpty ? null : true);
        if (sampled != 0 && samplesAll) _multisampled.MixInto(target, all);
    }

    /// <summary>
    /// Draws the large object with smooth edges, using several samples per pixel, only in the part of the picture that it
    /// covers. The background is copied there first: without a graphics card, hidden samples cost as much as visible ones.
    /// </summary>
    private void DrawSmooth(World world, Camera camera, RenderTexture target, uint sampled, SKRectI all, SKRectI smooth)
    {
        Gl.DepthMask(false);
        Gl.Enable(Gl.Blend);
        DrawItems(blended: true, smooth: false);
        Gl.Disable(Gl.Blend);
        Gl.DepthMask(true);
        _multisampled.TakeFrom(target, smooth);
        Continue(sampled, all, smooth);
        DrawItems(blended: false, smooth: true);
        DrawBlended(world, camera, smooth: true);
        _multisampled.MixInto(target, smooth);

        // This part of the picture is finished. Set its depth to the nearest value, so that nothing else is drawn over it.
        Continue(target.Frame, all, smooth);
        Gl.ClearDepth(0);
        Gl.Clear(Gl.DepthBit);
        Gl.ClearDepth(1);
        Gl.Scissor(all.Left, all.Top, all.Width, all.Height);
    }

    /// <summary>Begins a camera's picture in a framebuffer. The rectangle is in pixels; its "top" is the lower edge.</summary>
    private void StartPicture(Camera camera, uint frame, SKRectI all)
    {
        Continue(frame, all, all);
        if (camera.Clear != CameraClear.Nothing)
        {
            var ground = camera.ClearColor;
            var share = ground.Alpha / 255f;
            Gl.ClearColor(ground.Red / 255f * share, ground.Green / 255f * share, ground.Blue / 255f * share, share);
            Gl.Clear(camera.Clear == CameraClear.Color ? Gl.ColorBit | Gl.DepthBit : Gl.DepthBit);
        }
        if (camera.Target == null) Hide(all);
    }

    private void Continue(uint frame, SKRectI all, SKRectI part)
    {
        _pass++;
        Rlgl.EnableFramebuffer(frame);
        Gl.Viewport(all.Left, all.Top, all.Width, all.Height);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(part.Left, part.Top, part.Width, part.Height);
        Gl.FrontFace(Gl.Clockwise);
    }

    private void DrawSolids(Camera camera, in Matrix4x4 projection, bool? smooth)
    {
        DrawItems(blended: false, smooth);
        if (camera.Clear == CameraClear.Sky) DrawSky(projection, camera);
        Gl.DepthMask(true);
    }

    private void DrawBlended(World world, Camera camera, bool? smooth = null)
    {
        Gl.DepthMask(false);
        Gl.Enable(Gl.Blend);
        DrawItems(blended: true, smooth);
        DrawSpots(world, camera);
        if (_atmosphere.Rain > 0.01f && camera.Clear == CameraClear.Sky) DrawRain();
        Gl.Disable(Gl.Blend);
        Gl.DepthMask(true);
        Gl.Disable(Gl.ScissorTest);
    }

    /// <summary>The part of the picture that the objects with smooth edges cover, in pixels.</summary>
    private SKRectI FindSmooth(SKRectI all)
    {
        var size = new Vector2(all.Width, all.Height) / 2;
        var (low, high) = ((Vector2.Max(_smoothLow, -Vector2.One) + Vector2.One) * size, (Vector2.Min(_smoothHigh, Vector2.One) + Vector2.One) * size);
        return low.X >= high.X || low.Y >= high.Y ? default
            : new(all.Left + (int)low.X, all.Top + (int)low.Y, all.Left + (int)MathF.Ceiling(high.X), all.Top + (int)MathF.Ceiling(high.Y));
    }

    private void Begin(Kind kind, in Matrix4x4 viewProjection, Vector3 eye, in Matrix4x4 view, (int, int) size)
    {
        _kind = kind;
        _pass++;
        _view = viewProjection;
        _eye = eye;
        _size = size;
        _across = new(view.M11, view.M21, view.M31);
        _up = new(view.M12, view.M22, view.M32);
        FindPlanes(viewProjection, _planes);
    }

    private void BindShared(Texture mirror)
    {
        Bind(SkyUnit, _skyTexture);
        if (_shadow != null) Bind(ShadowUnit, _shadow.Id);
        Bind(NoiseUnit, _noise.Id);
        Bind(MirrorUnit, mirror.Id);
    }

    private void FindLights(World world, Camera camera)
    {
        Array.Clear(_lightColors);
        Array.Clear(_lightPlaces);
        var found = 0;
        foreach (var light in world.Stage.Lights)
        {
            if (!light.Running || light.Local || (light.Mask & camera.Mask) == 0) continue;
            if (light.Kind == LightKind.Directional)
            {
                var towards = -light.Node.Transform.Forward;
                _atmosphere = _atmosphere with
                {
                    Sun = light.Color * light.Intensity,
                    SunHeight = MathF.Asin(Math.Clamp(towards.Y, -1, 1)) * 180 / MathF.PI,
                    SunAzimuth = MathF.Atan2(towards.X, towards.Z) * 180 / MathF.PI,
                };
                continue;
            }
            if (found == 3) continue;
            _lightPlaces[found] = new(light.Node.Transform.Position, 1 / Math.Max(1e-5f, light.Range * light.Range));
            _lightColors[found++] = new(light.Color * light.Intensity, 1);
        }
    }

    public void Forget()
    {
        _multisampled.Forget();
        _skies.Forget(unused: 30);
    }

    public void Dispose()
    {
        _picture?.Dispose();
        _mirror?.Dispose();
        _polished?.Dispose();
        _shadow?.Dispose();
        _emptyMirror.Dispose();
        _multisampled.Dispose();
        _skies.Dispose();
        _noise.Dispose();
        foreach (var mesh in new[] { _screen, _spot, _rain }) mesh.Dispose();

        // Clear all references to the scene, because meshes that outlive the window still refer to this renderer.
        _cameras.Clear();
        _items.Clear();
        foreach (var alike in _batches) alike.Clear();
        for (var kind = 0; kind < _instanceBuffers.Length; kind++) Free(ref _instanceBuffers[kind], ref _instanceBufferSizes[kind]);
        Shader.Forget(this);
    }
}
