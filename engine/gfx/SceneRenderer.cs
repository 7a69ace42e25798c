/*
 * Turns the running cameras into pictures, either for a whole frame with Draw(World) or for one
 * texture with Draw(World, Camera). Both reset the OpenGL state with Prepare, let Render do the
 * shadow, mirror and picture passes in that order, and hand the state back with
 * RestoreGraphicsState. Cameras without a texture share _sceneTexture, which DrawSmoothedToWindow
 * then draws into the window, except behind panels. The passes hand data on through fields rather
 * than arguments, so BeginPass must come before the Collect and DrawObjects of its pass.
 */
using System.Numerics;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Draws the pictures of all cameras. For each camera, it draws the shadow map, the reflections in wet ground, solid
/// objects, the sky, and transparent objects. At the end, the edges in the window's picture are smoothed.
/// </summary>
internal sealed unsafe partial class SceneRenderer : ISceneRenderer
{
    private enum PassKind { Picture, Shadow, Mirror }

    /// <summary>
    /// Three columns are enough for the transform, because the fourth column of an affine matrix is
    /// always (0, 0, 0, 1).
    /// </summary>
    private struct Item
    {
        public ulong Key;
        public Mesh Mesh;
        public Material Material;
        public ShaderParameters? MaterialOverrides;
        public Vector4 TransformColumnX, TransformColumnY, TransformColumnZ;

        /// <summary>The buffer with the positions of many instances; 0 for a single object.</summary>
        public uint InstanceBufferId;
        public int First, Count;
        public bool IsInShadowMap, IsAntialiased;
    }

    /// <summary>
    /// The last four of the 16 units that Prepare resets. Other parameters count their units up
    /// from 0, as in DrawSky, so the shared textures stay bound as long as a program uses no more
    /// than 12 of its own.
    /// </summary>
    private const int SkyTextureUnit = 12, ShadowTextureUnit = 13, NoiseTextureUnit = 14, MirrorTextureUnit = 15;

    private readonly List<Camera> _cameras = [];
    private readonly List<Item> _objectsToDraw = [];
    private readonly Texture _noiseTexture = Noise.CreateTexture();
    private readonly SkyTextureCache _skyTextureCache;
    private readonly Mesh _screenMesh, _particleMesh, _rainMesh;
    private readonly ShaderProgram _edgeSmoothingProgram;
    private RenderTexture? _sceneTexture, _mirrorTexture, _blurredMirrorTexture, _shadowMap;
    /// <summary>
    /// Bound where there is no reflection, and during the mirror pass itself.
    /// </summary>
    private readonly Texture _emptyMirrorTexture = Texture.FromBytes(4, 4, new byte[4 * 4 * 4]);
    private readonly MultisampleBuffer _multisampleBuffer = new();
    /// <summary>
    /// Goes up in BeginPass and again in each Continue, so a single picture can use several
    /// numbers. Only compare it for equality.
    /// </summary>
    private long _currentPassId;

    /// <summary>The camera whose picture the window showed last.</summary>
    private Camera? _cameraLastShownInWindow;
    /// <summary>
    /// Set by Draw(World, Camera) and cleared at the end of Draw(World). At the start of a frame,
    /// it therefore tells whether a texture was drawn since the last one.
    /// </summary>
    private bool _hasDrawnToTexture;
    /// <summary>
    /// Already tone-mapped, because it goes straight to the window. It is kept between frames for
    /// when the last picture is shown again.
    /// </summary>
    private Vector3 _colorBehindInterfacePanels;
    /// <summary>
    /// Pixels of the scene texture per pixel of the window. Hide uses it to convert the areas of
    /// panels.
    /// </summary>
    private float _resolutionScale;

    // The fields below are set again for each camera or rendering pass.
    private PassKind _passKind;
    private Matrix4x4 _viewProjection, _shadowMatrix;
    private Vector4 _shadowSamplingParameters;
    private Vector3 _eyePosition, _forwardDirection, _rightDirection, _upDirection;
    private float _focalLengthInPixels;
    private (int Width, int Height) _passSize;
    private Atmosphere _atmosphere = Atmosphere.Day;
    private string _shaderKeywords = "", _shaderKeywordsInShadowMap = "";
    private bool _hasShadows, _isPreparingShaders;
    private float _shadowMapHalfSizeMetres, _shadowLengthFactor;
    private (Vector3 Centre, Vector3 Half)? _antialiasedObjectBounds;
    private Vector2 _antialiasedAreaMinCorner, _antialiasedAreaMaxCorner;
    private readonly Vector4[] _passFrustumPlanes = new Vector4[6], _cameraFrustumPlanes = new Vector4[6];
    /// <summary>
    /// Unused slots are zero. In a used slot, W of the position holds 1 / range², and W of the
    /// colour is 1.
    /// </summary>
    private readonly Vector4[] _lightPositions = new Vector4[3], _lightColors = new Vector4[3];
    private uint _skyTexture;
    private float _skyBrightnessScale, _cloudScrollOffset;

    public SceneRenderer()
    {
        World.Current.Renderer = this;
        _screenMesh = CreateScreenMesh();
        _particleMesh = CreateParticleMesh();
        _rainMesh = CreateRainMesh();
        _edgeSmoothingProgram = Shader.FindByName("Smooth").GetProgram("");
        // The cache draws with the screen mesh, so the mesh must exist first. It still belongs to
        // this renderer, which disposes of it after the cache.
        _skyTextureCache = new SkyTextureCache(_screenMesh);
    }

    public void Draw(World world)
    {
        _cameras.Clear();
        foreach (var camera in world.ActiveSceneComponents.Cameras)
            if (camera.Running)
                _cameras.Add(camera);
        // Cameras that come later draw over earlier ones in the shared texture. The Id decides
        // between equal orders, because List.Sort isn't stable and could swap them from frame to
        // frame.
        _cameras.Sort(static (a, b) => a.Order != b.Order ? a.Order.CompareTo(b.Order) : a.Id.CompareTo(b.Id));
        Prepare();
        FindAreasHiddenByPanels(world);
        Camera? last = null;
        // Copied before the loop, because cameras with a texture set the field in there, too.
        var hadDrawnToTexture = _hasDrawnToTexture;
        var hasDrawnNewTexture = false;
        foreach (var camera in _cameras)
        {
            if (camera.Target is { } target)
            {
                // Per frame, draw only one texture that is still empty.
                // Otherwise, a page with many of them would freeze when it opens.
                if (hasDrawnNewTexture && !target.HasContent && !world.IsFullDetailForced) continue;
                // Textures that already have content are still redrawn. If three are empty, they
                // fill up over three frames.
                hasDrawnNewTexture |= !target.HasContent;
                Draw(world, camera);
                continue;
            }
            _resolutionScale = Quality.Scale(world.Height, camera.AntialiasedObjectBounds != null);
            var width = (int)(world.Width * _resolutionScale);
            var height = (int)(world.Height * _resolutionScale);
            if (_sceneTexture == null || _sceneTexture.PixelWidth != width || _sceneTexture.PixelHeight != height)
            {
                _sceneTexture?.Dispose();
                _sceneTexture = new RenderTexture(width, height);
                // The new texture has no picture to show again. Null makes the test below fail, so
                // the camera is rendered.
                _cameraLastShownInWindow = null;
            }

            // If frames are slow, and Camera.DrawNow has already drawn a texture for this frame, such
            // as the car on a card, don't draw the window's 3D picture, too. The window then shows
            // its last picture again. Players notice that less than a frame that takes 50 % longer.
            if (!hadDrawnToTexture || last != null || camera != _cameraLastShownInWindow
                || !world.ResolutionScaler.HasNoSpareFrameTime)
            {
                // Two window cameras A and B are both rendered in each frame: the last one shown
                // was B, which differs from A, and when B's turn comes, last is already set.
                Render(world, camera, _sceneTexture);
                _colorBehindInterfacePanels = _atmosphere.ApplyToneMapping(_atmosphere.HazeColor * 0.4f);
            }
            last = camera;
        }
        _cameraLastShownInWindow = last;
        _hasDrawnToTexture = false;

        Rlgl.DisableFramebuffer();
        Gl.Viewport(0, 0, world.Width, world.Height);
        if (last != null)
            DrawSmoothedToWindow(_sceneTexture!, last);
        else
        {
            Gl.ClearColor(0, 0, 0, 1);
            Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        }
        RestoreGraphicsState();
    }

    /// <summary>
    /// Draws one camera's texture, also between frames. It does nothing for a camera without a
    /// target. Afterwards the window's framebuffer and viewport are set again, so that the
    /// interface can go on drawing.
    /// </summary>
    public void Draw(World world, Camera camera)
    {
        if (camera.Target is not { } target) return;
        _hasDrawnToTexture = true;
        Prepare();
        Render(world, camera, target);
        target.Finished();
        Rlgl.DisableFramebuffer();
        Gl.Viewport(0, 0, world.Width, world.Height);
        RestoreGraphicsState();
    }

    /// <summary>Resets the OpenGL settings that the drawing of the interface has left behind.</summary>
    private static void Prepare()
    {
        // A sampler bound to a unit overrides the filter and wrap settings of the texture there.
        for (var textureUnit = 0u; textureUnit < 16; textureUnit++) Gl.ClearSampler(textureUnit);
        Gl.Disable(Gl.ScissorTest);
        Gl.Disable(Gl.StencilTest);
        Gl.Disable(Gl.Blend);
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        Gl.SetDepthTestToLessOrEqual();
        // The masks apply to Gl.Clear as well: with depth writing off, the depth buffer would keep
        // its old values.
        Gl.DepthMask(true);
        Gl.ColorMask(true);
        Gl.CullBackFaces();
    }

    /// <summary>
    /// Leaves the state in which the interface draws: no culling, no depth test, and no mesh or
    /// shader of the scene still bound.
    /// </summary>
    private static void RestoreGraphicsState()
    {
        Gl.Disable(Gl.CullFace);
        Gl.Disable(Gl.DepthTest);
        Gl.FrontFace(Gl.CounterClockwise);
        Rlgl.DisableVertexArray();
        Rlgl.DisableShader();
        Rlgl.ActiveTextureSlot(0);
    }

    private void DrawSmoothedToWindow(RenderTexture picture, Camera camera)
    {
        var program = camera.TiltShiftStrength > 0
            ? Shader.FindByName("Smooth").GetProgram("TILTED")
            : _edgeSmoothingProgram;
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        if (_hiddenSceneAreas.Count > 0)
        {
            // Fill the area behind panels with an even haze instead of
            // the scene, because panels let only a little of it through.
            Gl.ClearColor(_colorBehindInterfacePanels.X, _colorBehindInterfacePanels.Y, _colorBehindInterfacePanels.Z,
                1);
            // The scissor test is still off here, so this fills the whole window. The visible
            // parts are then drawn over it.
            Gl.Clear(Gl.ColorBit);
        }
        Rlgl.EnableShader(program.Id);
        BindTexture(0, picture.Id);
        program.Set("picture", 0);
        program.Set("pixel", new Vector2(1f / picture.PixelWidth, 1f / picture.PixelHeight));
        if (camera.TiltShiftStrength > 0)
        {
            program.Set("focus", camera.FocusPoint is { } focusPoint ? camera.ToViewport(focusPoint).Y : 0.5f);
            // The factor for X makes the blur equally wide in both directions. With strength 0.01
            // and 1600 x 900 pixels, X is 0.005625 and Y is 0.01, which is 9 pixels each.
            program.Set("softness",
                new Vector2(camera.TiltShiftStrength * picture.PixelHeight / picture.PixelWidth,
                    camera.TiltShiftStrength));
        }
        Gl.Enable(Gl.ScissorTest);
        foreach (var part in _visibleSceneAreas)
        {
            // The areas count from the top, but OpenGL from the bottom: in a window 1000 pixels
            // high, a part with its Bottom at 300 starts at 700. The mesh covers the whole window,
            // and the scissor cuts it to the part.
            Gl.Scissor(part.Left, World.Current.Height - part.Bottom, part.Width, part.Height);
            _screenMesh.Draw();
        }
        Gl.Disable(Gl.ScissorTest);
    }

    /// <summary>
    /// Draws one camera into its part of the target. Prepare must have run before. The steps depend
    /// on each other: lights decide about keywords and shadows, and the shadow map and the
    /// reflections must be finished before the picture pass samples them.
    /// </summary>
    private void Render(World world, Camera camera, RenderTexture target)
    {
        _atmosphere = camera.Atmosphere ?? world.Scenes.Active.Atmosphere;
        (_skyTexture, _skyBrightnessScale, _cloudScrollOffset) = _skyTextureCache.GetSkyMap(_atmosphere, _noiseTexture);
        var view = camera.GetViewMatrix(shouldSmoothMovement: true);
        var projection = camera.GetProjectionMatrix();
        var (eye, ahead) = (camera.EyePosition, camera.Ahead);
        var area = camera.Viewport;
        var width = (int)(target.PixelWidth * area.Z);
        var height = (int)(target.PixelHeight * area.W);
        // The height in pixels of something one unit tall at distance 1. With 1000 pixels and M22
        // = 2, that is 1000.
        _focalLengthInPixels = height * projection.M22 / 2;
        // Must come before the tests below: it fills _lightColors and can replace the sun in
        // _atmosphere.
        FindLights(world, camera);
        _isPreparingShaders = camera.IsPreparingShaders;

        var keywords = new List<string>(world.GlobalShaderKeywords);
        // Lights fill the slots from 0, so the first one tells whether there are any. Even a black
        // light counts, because its W is 1.
        if (_lightColors[0] != default) keywords.Add("POINT_LIGHTS");
        if (_atmosphere.RoadWetness > 0.01f) keywords.Add("WET");
        var isMapView = world.GlobalShaderParameters.GetFloat("_Map") > 0;
        if (isMapView) keywords.Add("MAPPED");

        // 1. Draw the shadow map of the sun.
        var hasShadows = camera.HasShadows && Quality.DetailReductionLevel < 4 && _atmosphere.ShadowStrength > 0.02f
            && _atmosphere.Sun != default && GetShadowStrength(camera) > 0;
        if (hasShadows)
        {
            // The shadow pass fills _passFrustumPlanes with the view of the sun, so the planes of
            // the camera get an array of their own.
            FindFrustumPlanes(view * projection, _cameraFrustumPlanes);
            UpdateShadowMatrix(camera, eye, ahead);
            DrawShadows(world, camera);
        }
        _hasShadows = hasShadows;
        // Set only after DrawShadows, which replaces the field with the global keywords alone.
        _shaderKeywords = string.Join(' ', keywords);
        _shaderKeywordsInShadowMap = $"{_shaderKeywords} SHADOWED";

        // 2. Draw the reflections in wet ground and polished floors, but not while the circuit is shown as a map.
        var reflectionTexture = _emptyMirrorTexture;
        if (!isMapView && (_atmosphere.RoadWetness > 0.01f || _atmosphere.IsPhotoStudio
                || _atmosphere.HasMirroringGround)
            && camera.ReflectingFloorHeight is { } floor && GetShadowStrength(camera) > 0)
            reflectionTexture = DrawReflections(world, camera, view, projection, eye, floor, width, height)
                ?? _emptyMirrorTexture;

        // 3. Draw the solid objects and the sky.
        BeginPass(PassKind.Picture, view * projection, eye, view, (width, height));
        _forwardDirection = ahead;
        BindSharedTextures(reflectionTexture);
        // There are two ways to smooth edges. Either the whole picture is drawn into the
        // multisample buffer and copied at the end, or only the area around one object is. Cameras
        // that draw into a texture use neither.
        var isFullyMultisampled = Quality.Level >= 2 || camera.ShouldSmoothAllEdges;
        var multisampleFramebuffer = camera.Target == null
            && (isFullyMultisampled || (camera.AntialiasedObjectBounds != null && Quality.HasTimeForSmoothEdges))
                ? _multisampleBuffer.GetFramebuffer(target.PixelWidth, target.PixelHeight)
                : 0;
        _antialiasedObjectBounds =
            multisampleFramebuffer != 0 && !isFullyMultisampled ? camera.AntialiasedObjectBounds : null;
        Collect(world, camera);
        var cameraArea = new SKRectI((int)(target.PixelWidth * area.X), (int)(target.PixelHeight * area.Y), 0, 0);
        // Derived from the rounded width and height, so that the area has exactly the size given
        // to BeginPass.
        cameraArea.Right = cameraArea.Left + width;
        cameraArea.Bottom = cameraArea.Top + height;
        var smoothEdgesArea = isFullyMultisampled ? default : GetAreaToAntialias(cameraArea);
        StartDrawing(camera,
            multisampleFramebuffer != 0 && isFullyMultisampled ? multisampleFramebuffer : target.Framebuffer,
            cameraArea);
        // Null makes no difference between objects. False leaves out those that
        // DrawAntialiasedObjects draws afterwards.
        DrawSolidObjects(camera, projection, smoothEdgesArea.IsEmpty ? null : false);
        if (!smoothEdgesArea.IsEmpty)
            DrawAntialiasedObjects(world, camera, target, multisampleFramebuffer, cameraArea, smoothEdgesArea);

        // 4. Draw the transparent objects.
        DrawTransparentObjects(world, camera, smoothEdgesArea.IsEmpty ? null : true);
        if (multisampleFramebuffer != 0 && isFullyMultisampled) _multisampleBuffer.CopyTo(target, cameraArea);
    }

    /// <summary>
    /// Draws the object in the camera's <see cref="Camera.AntialiasedObjectBounds"/> with
    /// several samples per pixel, but only in the part of the picture that it covers. What is
    /// behind it isn't drawn again, but copied from the picture, which has one sample per pixel.
    /// </summary>
    private void DrawAntialiasedObjects(World world, Camera camera, RenderTexture target, uint multisampleFramebuffer,
        SKRectI cameraArea, SKRectI smoothEdgesArea)
    {
        // The other transparent objects must be in the picture before it is copied, otherwise they
        // would be missing behind the smoothed object.
        Gl.DepthMask(false);
        Gl.Enable(Gl.Blend);
        DrawObjects(isTransparent: true, areObjectsAntialiased: false);
        Gl.Disable(Gl.Blend);
        Gl.DepthMask(true);
        _multisampleBuffer.CopyFrom(target, smoothEdgesArea);
        Continue(multisampleFramebuffer, cameraArea, smoothEdgesArea);
        DrawObjects(isTransparent: false, areObjectsAntialiased: true);
        DrawTransparentObjects(world, camera, areObjectsAntialiased: true);
        _multisampleBuffer.CopyTo(target, smoothEdgesArea);

        // This part of the picture is finished. Set its depth to
        // the nearest value, so that nothing else is drawn over it.
        Continue(target.Framebuffer, cameraArea, smoothEdgesArea);
        Gl.ClearDepth(0);
        Gl.Clear(Gl.DepthBit);
        // Later clears expect the farthest value again. With 0, everything drawn after them would
        // fail the depth test.
        Gl.ClearDepth(1);
        // Back to the whole area of the camera, because the transparent objects that follow can
        // lie anywhere in it.
        Gl.Scissor(cameraArea.Left, cameraArea.Top, cameraArea.Width, cameraArea.Height);
    }

    /// <summary>
    /// Starts drawing a camera's picture into a framebuffer. The area is in pixels. Its <c>Top</c>
    /// is the lower edge of the picture, because OpenGL counts from the bottom.
    /// </summary>
    private void StartDrawing(Camera camera, uint frame, SKRectI cameraArea)
    {
        Continue(frame, cameraArea, cameraArea);
        if (camera.Clear != CameraBackground.Nothing)
        {
            var backgroundColor = camera.ClearColor;
            var share = backgroundColor.Alpha / 255f;
            // The colour is multiplied by its own opacity: red 200 with alpha 128 becomes 0.784 *
            // 0.502 = 0.394.
            Gl.ClearColor(backgroundColor.Red / 255f * share, backgroundColor.Green / 255f * share,
                backgroundColor.Blue / 255f * share, share);
            // The scissor set by Continue limits this to the camera's area, so other cameras'
            // parts of a shared texture survive. With a sky, clearing the depth is enough, because
            // the sky covers the old colours.
            Gl.Clear(camera.Clear == CameraBackground.Color ? Gl.ColorBit | Gl.DepthBit : Gl.DepthBit);
        }
        // Must follow the clear, which would otherwise reset the depth behind the panels. Only the
        // window has panels in front of it.
        if (camera.Target == null) Hide(cameraArea);
    }

    /// <summary>
    /// Switches to another framebuffer within a pass without clearing it. The viewport remains that
    /// of the whole camera, so the objects keep their place while the scissor limits drawing to the
    /// part.
    /// </summary>
    private void Continue(uint frame, SKRectI cameraArea, SKRectI part)
    {
        _currentPassId++;
        Rlgl.EnableFramebuffer(frame);
        Gl.Viewport(cameraArea.Left, cameraArea.Top, cameraArea.Width, cameraArea.Height);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(part.Left, part.Top, part.Width, part.Height);
        Gl.FrontFace(Gl.Clockwise);
    }

    private void DrawSolidObjects(Camera camera, in Matrix4x4 projection, bool? areObjectsAntialiased)
    {
        DrawObjects(isTransparent: false, areObjectsAntialiased);
        // The sky comes after the solid objects, so that the depth test can skip the pixels they
        // cover. It turns depth writing off, hence the next line.
        if (camera.Clear == CameraBackground.Sky) DrawSky(projection, camera);
        Gl.DepthMask(true);
    }

    /// <summary>
    /// The depth test stays on, so solid objects still hide transparent ones. Writing depth is off,
    /// so that transparent objects don't cut holes into those drawn after them. The scissor test is
    /// off on return, and whoever draws on must set it again, as Continue does.
    /// </summary>
    private void DrawTransparentObjects(World world, Camera camera, bool? areObjectsAntialiased = null)
    {
        Gl.DepthMask(false);
        Gl.Enable(Gl.Blend);
        DrawObjects(isTransparent: true, areObjectsAntialiased);
        DrawParticles(world, camera);
        if (_atmosphere.RainStrength > 0.01f && camera.Clear == CameraBackground.Sky) DrawRain();
        Gl.Disable(Gl.Blend);
        Gl.DepthMask(true);
        Gl.Disable(Gl.ScissorTest);
    }

    /// <summary>The part of the picture that the objects with smooth edges cover, in pixels.</summary>
    private SKRectI GetAreaToAntialias(SKRectI cameraArea)
    {
        // Converts corners from the range -1 to 1 into pixels. In an area 800 pixels wide, -0.5
        // becomes 200 and 0.25 becomes 500. The lower corner is rounded down and the upper one up,
        // so that partly covered pixels are included. An object outside the picture gives an empty
        // area.
        var size = new Vector2(cameraArea.Width, cameraArea.Height) / 2;
        var low = (Vector2.Max(_antialiasedAreaMinCorner, -Vector2.One) + Vector2.One) * size;
        var high = (Vector2.Min(_antialiasedAreaMaxCorner, Vector2.One) + Vector2.One) * size;
        return low.X >= high.X || low.Y >= high.Y
            ? default
            : new(cameraArea.Left + (int)low.X, cameraArea.Top + (int)low.Y,
                cameraArea.Left + (int)MathF.Ceiling(high.X), cameraArea.Top + (int)MathF.Ceiling(high.Y));
    }

    /// <summary>
    /// The view is passed separately because it only supplies the right and up directions. The
    /// mirror pass gives the view that isn't mirrored, and the shadow pass gives the identity
    /// matrix.
    /// </summary>
    private void BeginPass(PassKind kind, in Matrix4x4 viewProjection, Vector3 eye, in Matrix4x4 view, (int, int) size)
    {
        _passKind = kind;
        _currentPassId++;
        _viewProjection = viewProjection;
        _eyePosition = eye;
        _passSize = size;
        // The columns of a view matrix hold the axes of the camera in world space.
        _rightDirection = new(view.M11, view.M21, view.M31);
        _upDirection = new(view.M12, view.M22, view.M32);
        FindFrustumPlanes(viewProjection, _passFrustumPlanes);
    }

    private void BindSharedTextures(Texture reflectionTexture)
    {
        BindTexture(SkyTextureUnit, _skyTexture);
        // There is no shadow map until a camera with shadows has been drawn.
        if (_shadowMap != null) BindTexture(ShadowTextureUnit, _shadowMap.Id);
        BindTexture(NoiseTextureUnit, _noiseTexture.Id);
        BindTexture(MirrorTextureUnit, reflectionTexture.Id);
    }

    /// <summary>
    /// Collects the sun and up to three other lights that share a mask bit with the camera. If
    /// there are several directional lights, the last one is the sun.
    /// </summary>
    private void FindLights(World world, Camera camera)
    {
        Array.Clear(_lightColors);
        Array.Clear(_lightPositions);
        var lightCount = 0;
        foreach (var light in world.ActiveSceneComponents.Lights)
        {
            if (!light.Running || light.IsOnlyForAssignedObjects || (light.Mask & camera.Mask) == 0) continue;
            if (light.Kind == LightKind.Directional)
            {
                var directionToSun = -light.Node.Transform.Forward;
                // The copy made by "with" leaves the atmosphere of the camera or scene unchanged.
                // A direction with Y = 0.5 gives an elevation of 30 degrees, and one along +X an
                // azimuth of 90. The clamp matters because rounding can push Y just above 1, where
                // Asin returns NaN.
                _atmosphere = _atmosphere with
                {
                    Sun = light.Color * light.Intensity,
                    SunElevationDegrees = MathF.Asin(Math.Clamp(directionToSun.Y, -1, 1)) * 180 / MathF.PI,
                    SunAzimuthDegrees = MathF.Atan2(directionToSun.X, directionToSun.Z) * 180 / MathF.PI,
                };
                continue;
            }
            // Not a break, because a directional light may still follow.
            if (lightCount == 3) continue;
            // Range 10 gives 0.01. The lower limit avoids a division by zero for range 0.
            _lightPositions[lightCount] =
                new(light.Node.Transform.Position, 1 / Math.Max(1e-5f, light.Range * light.Range));
            _lightColors[lightCount++] = new(light.Color * light.Intensity, 1);
        }
    }

    public void FreeUnusedTextures()
    {
        _multisampleBuffer.Release();
        _skyTextureCache.FreeUnusedMaps(minFramesSinceUse: 30);
    }

    /// <summary>
    /// The textures that are created on demand may still be null here. The empty mirror texture is
    /// never stored in _mirrorTexture, so it isn't disposed of twice.
    /// </summary>
    public void Dispose()
    {
        _sceneTexture?.Dispose();
        _mirrorTexture?.Dispose();
        _blurredMirrorTexture?.Dispose();
        _shadowMap?.Dispose();
        _emptyMirrorTexture.Dispose();
        _multisampleBuffer.Dispose();
        _skyTextureCache.Dispose();
        _noiseTexture.Dispose();
        foreach (var mesh in new[] { _screenMesh, _particleMesh, _rainMesh }) mesh.Dispose();

        // Clear all references to the scene. Some meshes outlive the window and
        // refer to this renderer, which would keep the whole scene in memory.
        _cameras.Clear();
        _objectsToDraw.Clear();
        foreach (var batches in _instanceBatchesByPass) batches.Clear();
        for (var kind = 0; kind < _instanceBufferIds.Length; kind++)
            Free(ref _instanceBufferIds[kind], ref _instanceBufferCapacities[kind]);
        Shader.RemovePrograms(this);
    }
}
