using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>What stands on its head in wet ground and polished floors.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private RenderTexture? DrawMirror(World world, Camera camera, in Matrix4x4 view, in Matrix4x4 projection, Vector3 eye, float floor,
        int width, int height)
    {
        var (wide, high) = Quality.Mirror(width, height);
        if (wide == 0 || eye.Y <= floor) return null;
        if (_mirror == null || _mirror.PixelWidth != wide || _mirror.PixelHeight != high)
        {
            _mirror?.Dispose();
            _mirror = RenderTexture.WithMipmaps(wide, high);
        }
        var turned = Matrix4x4.CreateScale(1, -1, 1) * Matrix4x4.CreateTranslation(0, 2 * floor, 0) * view;
        var pixels = _pixelsPerUnit;
        _pixelsPerUnit = high * projection.M22 / 2;
        var keywords = _keywords;
        _keywords = $"{keywords.Replace("WET", "")} MIRROR";
        Begin(Kind.Mirror, turned * projection, eye with { Y = 2 * floor - eye.Y }, view, (wide, high));
        Rlgl.EnableFramebuffer(_mirror.Frame);
        Gl.Viewport(0, 0, wide, high);
        Gl.ClearColor(0, 0, 0, 0);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        Gl.FrontFace(Gl.CounterClockwise);
        BindShared(_emptyMirror);
        Collect(world, camera);
        DrawItems(blended: false);

        // Polished floors read it blurred, wet roads don't.
        if (_air.Wetness <= 0.01f) _mirror.Finished();
        _keywords = keywords;
        _pixelsPerUnit = pixels;
        return _mirror;
    }
}
