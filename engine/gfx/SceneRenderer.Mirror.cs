/*
 * Draws the scene upside down about a horizontal plane, into a texture that the picture pass
 * samples as a reflection. DrawReflections shares its pass fields with the rest of the renderer:
 * it saves the shader keywords and the focal length, replaces them for its own pass and puts them
 * back before returning. The other fields stay changed until the BeginPass of the picture sets
 * them again. Wet roads get the sharp texture, while other floors get the small copy that
 * BlurReflection makes from it.
 */
using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>This part of the renderer draws the reflections in wet ground and polished floors.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private static readonly (int Width, int Height) BlurredReflectionSize = (256, 144);

    private RenderTexture? DrawReflections(World world, Camera camera, in Matrix4x4 view, in Matrix4x4 projection,
        Vector3 eye, float floor, int width, int height)
    {
        var (mirrorWidth, mirrorHeight) = Quality.GetReflectionTextureSize(width, height);
        // From a camera at or below the floor, the surface isn't visible from above. On null,
        // Render binds the empty texture.
        if (mirrorWidth == 0 || eye.Y <= floor) return null;
        var isRoadWet = _atmosphere.RoadWetness > 0.01f;
        if (!isRoadWet)
        {
            mirrorWidth = 2 * BlurredReflectionSize.Width;
            mirrorHeight = 2 * BlurredReflectionSize.Height;
        }
        if (_mirrorTexture == null || _mirrorTexture.PixelWidth != mirrorWidth
            || _mirrorTexture.PixelHeight != mirrorHeight)
        {
            _mirrorTexture?.Dispose();
            _mirrorTexture = new RenderTexture(mirrorWidth, mirrorHeight);
        }
        // A point at height y moves to 2 * floor - y: with the floor at 1, height 3 becomes -1.
        var mirroredView = Matrix4x4.CreateScale(1, -1, 1) * Matrix4x4.CreateTranslation(0, 2 * floor, 0) * view;
        var pixels = _focalLengthInPixels;
        _focalLengthInPixels = mirrorHeight * projection.M22 / 2;
        var keywords = _shaderKeywords;
        _shaderKeywords = $"{keywords.Replace("WET", "")} MIRROR";
        BeginPass(PassKind.Mirror, mirroredView * projection, eye with { Y = 2 * floor - eye.Y }, view,
            (mirrorWidth, mirrorHeight));
        Rlgl.EnableFramebuffer(_mirrorTexture.Framebuffer);
        Gl.Viewport(0, 0, mirrorWidth, mirrorHeight);
        Gl.ClearColor(0, 0, 0, 0);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        // Mirroring reverses the winding of triangles, so the front side is the opposite of the
        // one Continue sets.
        Gl.FrontFace(Gl.CounterClockwise);
        // The mirror texture is the target now, and OpenGL doesn't allow sampling it meanwhile.
        BindSharedTextures(_emptyMirrorTexture);
        Collect(world, camera);
        DrawObjects(isTransparent: false);

        _shaderKeywords = keywords;
        _focalLengthInPixels = pixels;
        return isRoadWet ? _mirrorTexture : BlurReflection(_mirrorTexture);
    }

    /// <summary>Blurs the reflections in polished floors. Reflections in wet roads stay sharp.</summary>
    private RenderTexture BlurReflection(RenderTexture mirror)
    {
        _blurredMirrorTexture ??= new RenderTexture(BlurredReflectionSize.Width, BlurredReflectionSize.Height);
        var program = Shader.FindByName("Polish").GetProgram("");
        Rlgl.EnableFramebuffer(_blurredMirrorTexture.Framebuffer);
        Gl.Viewport(0, 0, _blurredMirrorTexture.PixelWidth, _blurredMirrorTexture.PixelHeight);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        Rlgl.EnableShader(program.Id);
        BindTexture(0, mirror.Id);
        program.Set("picture", 0);
        _screenMesh.Draw();
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        return _blurredMirrorTexture;
    }
}
