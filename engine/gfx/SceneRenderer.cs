using System.Numerics;
using System.Runtime.InteropServices;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Draws cameras: sun shadows first, then the mirror picture for wet ground, then everything from what hides much to the
/// sky, then what is blended. The window's picture gets its edges smoothed at the end.
/// </summary>
internal sealed unsafe class SceneRenderer : ISceneRenderer
{
    private enum Kind { Picture, Shadow, Mirror }

    private struct Item
    {
        public ulong Key;
        public Mesh Mesh;
        public Material Material;
        public MaterialValues? Overrides;
        public Vector4 X, Y, Z;
        public InstancedRenderer? Many;
        public int First, Count;
    }

    private const int SkyUnit = 12, ShadowUnit = 13, NoiseUnit = 14, MirrorUnit = 15;

    private readonly List<Camera> _cameras = [];
    private readonly List<Item> _items = [];
    private readonly Texture _noise = Noise.Make();
    private readonly SkyMaps _skies;
    private readonly Mesh _screen, _spot, _rain;
    private readonly Program _smooth;
    private RenderTexture? _picture, _mirror, _shadow;
    private readonly RenderTexture _emptyMirror;
    private readonly SampledFrame _sampled = new();
    private long _pass;

    // Of the pass that is being drawn.
    private Kind _kind;
    private Matrix4x4 _view, _shadowMatrix;
    private Vector4 _shadowInfo;
    private Vector3 _eye, _ahead, _across, _up;
    private float _pixelsPerUnit;
    private (int Width, int Height) _size;
    private Atmosphere _air = Atmosphere.Day;
    private string _keywords = "";
    private readonly Vector4[] _planes = new Vector4[6];
    private readonly Vector4[] _lightPlaces = new Vector4[3], _lightColors = new Vector4[3];
    private uint _skyTexture;
    private float _skyScale, _skyWay;

    public SceneRenderer()
    {
        World.Current.Renderer = this;
        _screen = Screen();
        _spot = SpotMesh();
        _rain = RainMesh();
        _smooth = Shader.Named("Smooth").Variant("");
        _skies = new SkyMaps(_screen);
        _emptyMirror = new RenderTexture(4, 4);
        Rlgl.EnableFramebuffer(_emptyMirror.Frame);
        Gl.ClearColor(0, 0, 0, 0);
        Gl.Clear(Gl.ColorBit);
        Rlgl.DisableFramebuffer();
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
        foreach (var camera in _cameras)
        {
            if (camera.Target != null)
            {
                Draw(world, camera);
                continue;
            }
            var scale = Quality.Scale(world.Height);
            var (width, height) = ((int)(world.Width * scale), (int)(world.Height * scale));
            if (_picture == null || _picture.PixelWidth != width || _picture.PixelHeight != height)
            {
                _picture?.Dispose();
                _picture = new RenderTexture(width, height);
            }
            Render(world, camera, _picture);
            last = camera;
        }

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
        Prepare();
        Render(world, camera, target);
        target.Finished();
        Rlgl.DisableFramebuffer();
        Gl.Viewport(0, 0, world.Width, world.Height);
        Restore();
    }

    /// <summary>The interface and the library have left their own state.</summary>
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
            // The little that shines through a panel is an even haze.
            var haze = _air.Tone(_air.Haze * 0.4f);
            Gl.ClearColor(haze.X, haze.Y, haze.Z, 1);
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

    // ---- What panels hide ----

    private readonly List<SKRectI> _hidden = [], _seen = [];

    private void FindHidden(World world)
    {
        _hidden.Clear();
        _seen.Clear();
        _seen.Add(new(0, 0, world.Width, world.Height));

        // A soft lens spreads what lies behind the panels over their edges.
        if (!_cameras.Exists(static camera => camera.Target == null) || _cameras.Exists(static camera => camera.TiltShift > 0)) return;
        foreach (var cover in world.Canvases.Covers)
        {
            var part = cover.Hidden;
            if (part.IsEmpty) continue;
            _hidden.Add(part);
            for (var i = _seen.Count - 1; i >= 0; i--)
            {
                var whole = _seen[i];
                if (!whole.IntersectsWith(part)) continue;
                _seen.RemoveAt(i);
                var (top, bottom) = (Math.Max(whole.Top, part.Top), Math.Min(whole.Bottom, part.Bottom));
                Keep(new(whole.Left, whole.Top, whole.Right, top));
                Keep(new(whole.Left, top, part.Left, bottom));
                Keep(new(part.Right, top, whole.Right, bottom));
                Keep(new(whole.Left, bottom, whole.Right, whole.Bottom));
            }
        }

        void Keep(SKRectI part)
        {
            if (part.Width > 0 && part.Height > 0) _seen.Add(part);
        }
    }

    /// <summary>Puts hidden parts nearest of all: the depth test then leaves out every pixel there.</summary>
    private void Hide(SKRectI part, SKRectI without)
    {
        var (height, scale) = (World.Current.Height, Quality.Scale(World.Current.Height));
        Gl.ClearDepth(0);
        Clear(without);
        foreach (var hidden in _hidden)
            Clear(new((int)MathF.Ceiling(hidden.Left * scale), (int)MathF.Ceiling((height - hidden.Bottom) * scale), (int)(hidden.Right * scale), (int)((height - hidden.Top) * scale)));
        Gl.ClearDepth(1);
        Gl.Scissor(part.Left, part.Top, part.Width, part.Height);

        void Clear(SKRectI one)
        {
            one.Intersect(part);
            if (one.IsEmpty) return;
            Gl.Scissor(one.Left, one.Top, one.Width, one.Height);
            Gl.Clear(Gl.DepthBit);
        }
    }

    internal static void Bind(int unit, uint texture)
    {
        Rlgl.ActiveTextureSlot(unit);
        Gl.BindTexture(texture);
    }

    // ---- One camera ----

    private void Render(World world, Camera camera, RenderTexture target)
    {
        _air = camera.Atmosphere ?? world.Scenes.Active.Atmosphere;
        (_skyTexture, _skyScale, _skyWay) = _skies.For(_air, _noise);
        var view = camera.View(smooth: true);
        var projection = camera.Projection();
        var (eye, ahead) = (camera.Eye, camera.Ahead);
        var area = camera.Viewport;
        var (width, height) = ((int)(target.PixelWidth * area.Z), (int)(target.PixelHeight * area.W));
        _pixelsPerUnit = height * projection.M22 / 2;
        FindLights(world, camera);

        var keywords = new List<string>(world.GlobalKeywords);
        if (_lightColors[0] != default) keywords.Add("POINT_LIGHTS");
        if (_air.Wetness > 0.01f) keywords.Add("WET");

        // 1. Sun shadows
        var shadows = camera.Shadows && Quality.Thrift < 4 && _air.Shadows > 0.02f && _air.Sun != default;
        if (shadows)
        {
            AimShadow(camera, eye, ahead);
            DrawShadows(world, camera);
            keywords.Add("SHADOWED");
        }
        _keywords = string.Join(' ', keywords);

        // 2. What stands on its head in wet ground
        var mirror = _emptyMirror;
        if ((_air.Wetness > 0.01f || _air.Studio || _air.Mirrors) && camera.MirrorHeight is { } floor)
            mirror = DrawMirror(world, camera, view, projection, eye, floor, width, height) ?? _emptyMirror;

        // 3. The picture
        Begin(Kind.Picture, view * projection, eye, view, (width, height));
        _ahead = ahead;
        BindShared(mirror);
        Collect(world, camera);
        var all = new SKRectI((int)(target.PixelWidth * area.X), (int)(target.PixelHeight * area.Y), 0, 0);
        (all.Right, all.Bottom) = (all.Left + width, all.Top + height);
        var sampled = camera.Target == null && (camera.SmoothEdges != null || Quality.Level >= 2) ? _sampled.For(target.PixelWidth, target.PixelHeight) : 0;
        var smooth = sampled == 0 ? default : Quality.Level >= 2 ? all : FindSmooth(camera.SmoothEdges!.Value, all);
        if (smooth != all) DrawPicture(world, camera, projection, target.Frame, all, all, without: smooth);
        if (!smooth.IsEmpty)
        {
            DrawPicture(world, camera, projection, sampled, all, smooth, without: default);
            _sampled.MixInto(target, smooth);
        }
    }

    /// <summary>Draws what has been collected. Rectangles are in pixels of the frame, their "top" is the lower edge.</summary>
    private void DrawPicture(World world, Camera camera, in Matrix4x4 projection, uint frame, SKRectI all, SKRectI part, SKRectI without)
    {
        _pass++;
        Rlgl.EnableFramebuffer(frame);
        Gl.Viewport(all.Left, all.Top, all.Width, all.Height);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(part.Left, part.Top, part.Width, part.Height);
        if (camera.Clear != CameraClear.Nothing)
        {
            var ground = camera.ClearColor;
            var share = ground.Alpha / 255f;
            Gl.ClearColor(ground.Red / 255f * share, ground.Green / 255f * share, ground.Blue / 255f * share, share);
            Gl.Clear(camera.Clear == CameraClear.Color ? Gl.ColorBit | Gl.DepthBit : Gl.DepthBit);
        }
        if (camera.Target == null) Hide(part, without);
        Gl.FrontFace(Gl.Clockwise);
        var blendedFrom = DrawItems(blended: false, 0);
        if (camera.Clear == CameraClear.Sky) DrawSky(projection, camera);

        // 4. Blended things
        Gl.DepthMask(false);
        Gl.Enable(Gl.Blend);
        DrawItems(blended: true, blendedFrom);
        DrawSpots(world, camera);
        if (_air.Rain > 0.01f && camera.Clear == CameraClear.Sky) DrawRain();
        Gl.Disable(Gl.Blend);
        Gl.DepthMask(true);
        Gl.Disable(Gl.ScissorTest);
    }

    /// <summary>The part of the picture in which a box stands.</summary>
    private SKRectI FindSmooth((Vector3 Centre, Vector3 Half) box, SKRectI all)
    {
        var (low, high) = (new Vector2(1), new Vector2(-1));
        for (var corner = 0; corner < 8; corner++)
        {
            var way = new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, (corner >> 2) * 2 - 1);
            var at = Vector4.Transform(new Vector4(box.Centre + way * box.Half, 1), _view);
            if (at.W < 0.1f) return all;
            var place = new Vector2(at.X, at.Y) / at.W;
            (low, high) = (Vector2.Min(low, place), Vector2.Max(high, place));
        }
        var size = new Vector2(all.Width, all.Height) / 2;
        (low, high) = ((Vector2.Max(low, -Vector2.One) + Vector2.One) * size, (Vector2.Min(high, Vector2.One) + Vector2.One) * size);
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
        FindPlanes(viewProjection);
    }

    private void BindShared(RenderTexture mirror)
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
                _air = _air with
                {
                    Sun = light.Color * light.Intensity, SunHeight = MathF.Asin(Math.Clamp(towards.Y, -1, 1)) * 180 / MathF.PI,
                    SunAzimuth = MathF.Atan2(towards.X, towards.Z) * 180 / MathF.PI,
                };
                continue;
            }
            if (found == 3) continue;
            _lightPlaces[found] = new(light.Node.Transform.Position, 1 / Math.Max(1e-5f, light.Range * light.Range));
            _lightColors[found++] = new(light.Color * light.Intensity, 1);
        }
    }

    // ---- Shadows ----

    private void AimShadow(Camera camera, Vector3 eye, Vector3 ahead)
    {
        var focus = camera.Focus ?? eye + ahead * 20;
        var half = Math.Clamp(1.35f * Vector3.Distance(eye, focus), 16, 90);
        var size = Quality.ShadowMap;
        if (_shadow == null || _shadow.PixelWidth != size)
        {
            _shadow?.Dispose();
            _shadow = RenderTexture.DepthMap(size);
        }
        var sun = _air.ToSun;
        var right = Vector3.Normalize(Vector3.Cross(MathF.Abs(sun.Y) > 0.99f ? Vector3.UnitZ : Vector3.UnitY, sun));
        var up = Vector3.Cross(sun, right);

        // Whole texels, or the edges of the shadows crawl.
        var texel = half * 2 / size;
        var x = MathF.Floor(Vector3.Dot(focus, right) / texel) * texel;
        var y = MathF.Floor(Vector3.Dot(focus, up) / texel) * texel;
        var z = Vector3.Dot(focus, sun);
        const float depth = 260;
        _shadowMatrix = new Matrix4x4(
            right.X / half, up.X / half, -sun.X / depth, 0,
            right.Y / half, up.Y / half, -sun.Y / depth, 0,
            right.Z / half, up.Z / half, -sun.Z / depth, 0,
            -x / half, -y / half, z / depth, 1);
        _shadowInfo = new(2.4f * half / size * 2, 0.9f / size, Math.Min(1, _air.Shadows), 0);
    }

    private void DrawShadows(World world, Camera camera)
    {
        _keywords = string.Join(' ', world.GlobalKeywords);
        Begin(Kind.Shadow, _shadowMatrix, camera.Eye, Matrix4x4.Identity, (_shadow!.PixelWidth, _shadow.PixelHeight));
        Rlgl.EnableFramebuffer(_shadow.Frame);
        Gl.Viewport(0, 0, _shadow.PixelWidth, _shadow.PixelHeight);
        Gl.Clear(Gl.DepthBit);
        Gl.Disable(Gl.CullFace);
        Gl.Enable(Gl.PolygonOffsetFill);
        Gl.PolygonOffset(1.5f, 3);
        Collect(world, camera);
        DrawItems(blended: false, 0);
        Gl.Disable(Gl.PolygonOffsetFill);
        Gl.Enable(Gl.CullFace);
    }

    // ---- Mirror ----

    private RenderTexture? DrawMirror(World world, Camera camera, in Matrix4x4 view, in Matrix4x4 projection, Vector3 eye, float floor,
        int width, int height)
    {
        var (wide, high) = Quality.Mirror(width, height);
        if (wide == 0 || eye.Y <= floor) return null;
        if (_mirror == null || _mirror.PixelWidth != wide || _mirror.PixelHeight != high)
        {
            _mirror?.Dispose();
            _mirror = new RenderTexture(wide, high);
        }
        var turned = Matrix4x4.CreateScale(1, -1, 1) * Matrix4x4.CreateTranslation(0, 2 * floor, 0) * view;
        var pixels = _pixelsPerUnit;
        _pixelsPerUnit = high * projection.M22 / 2;
        var keywords = _keywords;
        _keywords = $"{keywords.Replace("SHADOWED", "").Replace("WET", "")} MIRROR";
        Begin(Kind.Mirror, turned * projection, eye with { Y = 2 * floor - eye.Y }, view, (wide, high));
        Rlgl.EnableFramebuffer(_mirror.Frame);
        Gl.Viewport(0, 0, wide, high);
        Gl.ClearColor(0, 0, 0, 0);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        Gl.FrontFace(Gl.CounterClockwise);
        BindShared(_emptyMirror);
        Collect(world, camera);
        DrawItems(blended: false, 0);
        _keywords = keywords;
        _pixelsPerUnit = pixels;
        return _mirror;
    }

    // ---- Things ----

    private void FindPlanes(in Matrix4x4 m)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        _planes[0] = w + x;
        _planes[1] = w - x;
        _planes[2] = w + y;
        _planes[3] = w - y;
        _planes[4] = w + z;
        _planes[5] = w - z;
        for (var i = 0; i < 6; i++) _planes[i] /= new Vector3(_planes[i].X, _planes[i].Y, _planes[i].Z).Length();
    }

    private bool Sees(Vector3 centre, float radius)
    {
        var at = new Vector4(centre, 1);
        foreach (ref readonly var plane in _planes.AsSpan())
            if (Vector4.Dot(plane, at) < -radius) return false;
        return true;
    }

    private void Collect(World world, Camera camera)
    {
        _items.Clear();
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
            if (!Sees(centre, mesh.Radius * scale)) continue;
            var distance = Vector3.Distance(centre, _eye);
            if (levels != null)
            {
                var level = Level(levels, mesh.Radius * 2 * scale * _pixelsPerUnit / Math.Max(0.1f, distance));
                if (level < 0) continue;
                (mesh, material) = (levels[level].Mesh, levels[level].Material);
            }
            _items.Add(new Item
            {
                Key = Key(material, distance), Mesh = mesh, Material = material, Overrides = renderer.Overrides,
                X = new(place.M11, place.M21, place.M31, place.M41), Y = new(place.M12, place.M22, place.M32, place.M42),
                Z = new(place.M13, place.M23, place.M33, place.M43),
            });
        }
        foreach (var many in world.Stage.Instanced) Collect(many, camera);
        CollectionsMarshal.AsSpan(_items).Sort(static (a, b) => a.Key.CompareTo(b.Key));

        static float Row(float x, float y, float z) => x * x + y * y + z * z;
    }

    /// <summary>In the shadow and in the mirror the next coarser shape is fine enough.</summary>
    private int Level(MeshLevel[] levels, float pixels)
    {
        for (var i = 0; i < levels.Length; i++)
            if (pixels >= levels[i].FromPixels) return _kind == Kind.Picture && Quality.Thrift < 2 ? i : Math.Min(i + 1, levels.Length - 1);
        return -1;
    }

    private void Collect(InstancedRenderer many, Camera camera)
    {
        if (!many.Running || (camera.Mask >> many.Node.Layer & 1) == 0 || many.Levels.Length == 0 || many.Instances.Length == 0) return;
        if ((_kind == Kind.Shadow && !many.CastsShadows) || (_kind == Kind.Mirror && !many.Mirrored)) return;
        var levels = many.Levels;
        var mesh = levels[0].Mesh;
        if (!Sees((many.Low + many.High) / 2, Vector3.Distance(many.Low, many.High) / 2 + mesh.Radius * 3)) return;

        // First count, then put each into its level's part of the buffer.
        if (many.Sorted.Length < many.Instances.Length)
        {
            many.Sorted = new Instance[many.Instances.Length];
            many.Counts = new int[levels.Length * 2];
        }
        var counts = many.Counts.AsSpan(0, levels.Length);
        var starts = many.Counts.AsSpan(levels.Length, levels.Length);
        counts.Clear();
        var chosen = _chosen.Length < many.Instances.Length ? _chosen = new sbyte[many.Instances.Length] : _chosen;
        var reach = Quality.Reach;
        // Things far from the camera can't hide what it follows.
        var sight = many.GivesWay && _kind == Kind.Picture && camera.Focus is { } focus && Vector3.Distance(focus, _eye) < 120 ? focus - _eye : default;
        var sightLength = sight.LengthSquared();
        for (var i = 0; i < many.Instances.Length; i++)
        {
            ref readonly var instance = ref many.Instances[i];
            var position = instance.Position;
            var scale = instance.Scale;
            chosen[i] = -1;
            if (!Sees(position + mesh.Centre * scale, mesh.Radius * scale)) continue;
            var level = Level(levels, mesh.Radius * 2 * scale * _pixelsPerUnit * reach / Math.Max(0.1f, Vector3.Distance(position, _eye)));
            if (level < 0) continue;
            if (sightLength > 0)
            {
                var centre = instance.Transform(mesh.Centre) - _eye;
                var nearest = centre - sight * Math.Clamp(Vector3.Dot(centre, sight) / sightLength, 0, 0.92f);
                var room = mesh.Radius * scale;
                // A crown right before the lens hides everything, wherever the car is.
                if (centre.LengthSquared() < (room + 5) * (room + 5) && room < 9) continue;
                if (nearest.LengthSquared() < room * room && instance.IsCrossed(mesh, _eye, _eye + sight * 0.92f)) continue;
            }
            chosen[i] = (sbyte)level;
            counts[level]++;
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
                _items.Add(new Item
                {
                    Key = Key(levels[level].Material, 0), Mesh = levels[level].Mesh, Material = levels[level].Material, Many = many,
                    First = starts[level] - counts[level], Count = counts[level],
                });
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

    /// <summary>By order, then material, then near to far; blended things come last, far to near.</summary>
    private ulong Key(Material material, float distance)
    {
        var id = material.Number;
        var order = (ulong)(ushort)(material.Order + 0x8000);
        var way = (ulong)(uint)Math.Min(distance * 16, 0xFFFFFF);
        return material.Blending == Blending.None
            ? order << 40 | (ulong)id << 24 | way
            : 1ul << 63 | order << 40 | (0xFFFFFF - way) << 16 | id;
    }

    private int DrawItems(bool blended, int from)
    {
        var items = CollectionsMarshal.AsSpan(_items);
        Program? current = null;
        for (var i = from; i < items.Length; i++)
        {
            ref readonly var item = ref items[i];
            if (item.Key >> 63 != 0 != blended) return i;
            var program = Use(item, ref current);
            if (program == null) continue;
            if (item.Many != null)
            {
                item.Mesh.DrawInstanced(item.Many.Buffer, item.First, item.Count);
                continue;
            }
            ReadOnlySpan<Vector4> place = [item.X, item.Y, item.Z];
            program.Set("place", place);
            item.Mesh.Draw();
        }
        return items.Length;
    }

    private Program? Use(in Item item, ref Program? current)
    {
        var material = item.Material;
        var instanced = item.Many != null;
        var program = material.Find(_keywords, instanced, depth: _kind == Kind.Shadow);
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
                Gl.BlendFunc(material.Blending == Blending.Alpha ? Gl.SourceAlpha : Gl.One,
                    material.Blending == Blending.Additive ? Gl.One : Gl.OneMinusSourceAlpha);
                Gl.DepthMask(material.WritesDepth ?? false);
            }
            Gl.Set(Gl.PolygonOffsetFill, material.LiesOnTop || _kind == Kind.Shadow);
            if (material.LiesOnTop) Gl.PolygonOffset(-1, -2);
        }
        return program;
    }

    private void SetShared(Program program)
    {
        var air = _air;
        program.Set("viewProjection", _view);
        program.Set("eye", _eye);
        program.Set("seconds", (float)(World.Current.Clock.Time % 3600));
        if (_kind == Kind.Shadow) return;
        program.Set("sunDir", air.ToSun);
        program.Set("sunColor", air.Sun);
        program.Set("zenith", air.Zenith * air.SkyLight);
        program.Set("horizon", air.Horizon * air.SkyLight);
        program.Set("groundLight", air.Ground * air.SkyLight);
        program.Set("hazeColor", air.Haze);
        program.Set("hazeSun", air.HazeSun);
        program.Set("hazeDensity", air.HazeDensity);
        program.Set("exposure", air.Exposure);
        program.Set("lamps", air.Lamps);
        program.Set("wetness", air.Wetness);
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

    /// <summary>From −1…1 to 0…1.</summary>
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

    // ---- Sky, glows, rain ----

    private void DrawSky(in Matrix4x4 projection, Camera camera)
    {
        if (Start("Sky", _air.Studio ? "STUDIO" : "") is not { } program) return;
        var unit = 0;
        World.Current.MaterialGlobals.Apply(program, ref unit);
        Gl.DepthMask(false);
        Gl.Disable(Gl.CullFace);
        program.Set("aheadDir", _ahead - _across * (camera.Shift.X / projection.M11) - _up * (camera.Shift.Y / projection.M22));
        program.Set("acrossDir", _across / projection.M11);
        program.Set("upDir", _up / projection.M22);
        program.Set("cloudWay", _skyWay);
        program.Set("sunSize", _air.Clouds > 0.9f || _air.Studio ? 2 : 0.99988f);
        _screen.Draw();
    }

    private void DrawSpots(World world, Camera camera)
    {
        foreach (var spots in world.Stage.Spots)
        {
            if (!spots.Running || spots.List.Count == 0 || (camera.Mask >> spots.Node.Layer & 1) == 0) continue;
            var count = spots.List.Count;
            if (spots.Data.Length < count) spots.Data = new Instance[count * 2];
            var behind = 1 - world.Clock.Blend;
            for (var i = 0; i < count; i++)
            {
                var spot = spots.List[i];
                spots.Data[i] = new() { X = new(spot.Position - spot.Way * behind, spot.Size / 2), Tint = spot.Color };
            }
            if (!spots.Glows)
                spots.Data.AsSpan(0, count).Sort((a, b) => Distance(b).CompareTo(Distance(a)));
            Upload(spots.Data, count, ref spots.Buffer, ref spots.BufferSize);
            if (Start("Spot", spots.Glows ? "INSTANCED GLOWS" : "INSTANCED") is not { } program) return;
            program.Set("acrossDir", spots.Flat ? Vector3.UnitX : _across);
            program.Set("upDir", spots.Flat ? Vector3.UnitZ : _up);
            program.Set("fadeNear", spots.Flat ? 0 : spots.FadeNear);
            Gl.DepthMask(false);
            Gl.Disable(Gl.CullFace);
            Gl.BlendFunc(spots.Glows ? Gl.One : Gl.SourceAlpha, spots.Glows ? Gl.One : Gl.OneMinusSourceAlpha);
            _spot.DrawInstanced(spots.Buffer, 0, count);
        }

        float Distance(in Instance spot) => Vector3.DistanceSquared(new(spot.X.X, spot.X.Y, spot.X.Z), _eye);
    }

    private void DrawRain()
    {
        if (Start("Rain", "") is not { } program) return;
        program.Set("acrossDir", _across);
        program.Set("amount", _air.Rain);
        Gl.Disable(Gl.CullFace);
        Gl.BlendFunc(Gl.SourceAlpha, Gl.OneMinusSourceAlpha);
        _rain.Draw();
    }

    private static Mesh Screen()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(3, -1), new(-1, 3)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.Triangle(0, 1, 2);
        return builder.Build("screen");
    }

    private static Mesh SpotMesh()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.Quad(0, 1, 2, 3);
        return builder.Build("spot");
    }

    private static Mesh RainMesh()
    {
        var random = new Random(7);
        var builder = new MeshBuilder();
        for (var i = 0; i < 1500; i++)
        {
            var start = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle()) + new Vector3(0.001f);
            var kind = new Vector2(random.NextSingle(), random.NextSingle());
            builder.Quad(builder.Point(new(-1, 0, 0), kind, start), builder.Point(new(1, 0, 0), kind, start),
                builder.Point(new(1, 1, 0), kind, start), builder.Point(new(-1, 1, 0), kind, start));
        }
        return builder.Build("rain");
    }

    public void Dispose()
    {
        _picture?.Dispose();
        _mirror?.Dispose();
        _shadow?.Dispose();
        _emptyMirror.Dispose();
        _sampled.Dispose();
        _skies.Dispose();
        _noise.Dispose();
        foreach (var mesh in new[] { _screen, _spot, _rain }) mesh.Dispose();
    }
}
