using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>Draws the reflections in wet ground and polished floors.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private static readonly (int Width, int Height) PolishedSize = (256, 144);

    private RenderTexture? DrawMirror(World world, Camera camera, in Matrix4x4 view, in Matrix4x4 projection, Vector3 eye, float floor,
        int width, int height)
    {
        var (wide, high) = Quality.Mirror(width, height);
        if (wide == 0 || eye.Y <= floor) return null;
        var isWet = _atmosphere.Wetness > 0.01f;
        if (!isWet) (wide, high) = (2 * PolishedSize.Width, 2 * PolishedSize.Height);
        if (_mirror == null || _mirror.PixelWidth != wide || _mirror.PixelHeight != high)
        {
            _mirror?.Dispose();
            _mirror = new RenderTexture(wide, high);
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

        _keywords = keywords;
        _pixelsPerUnit = pixels;
        return isWet ? _mirror : Polish(_mirror);
    }

    /// <summary>Blurs a reflection for polished floors. Those in wet roads are sharp.</summary>
    private RenderTexture Polish(RenderTexture mirror)
    {
        _polished ??= new RenderTexture(PolishedSize.Width, PolishedSize.Height);
        var program = Shader.Named("Polish").Variant("");
        Rlgl.EnableFramebuffer(_polished.Frame);
        Gl.Viewport(0, 0, _polished.PixelWidth, _polished.PixelHeight);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        Rlgl.EnableShader(program.Id);
        Bind(0, mirror.Id);
        program.Set("picture", 0);
        _screen.Draw();
        Gl.Enable(Gl.DepthTest);
        Gl.Enable(Gl.CullFace);
        return _polished;
    }
}
