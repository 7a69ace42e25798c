using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>Draws the shadow map: the scene as seen from the sun.</summary>
internal sealed unsafe partial class SceneRenderer
{
    /// <summary>How strongly shadows and reflections are drawn: from 1 if the camera is close to its focus, down to 0 if it is far away.</summary>
    private static float Nearness(Camera camera)
    {
        const float full = 180, none = 300;
        return camera.Focus is { } focus ? Math.Clamp((none - Vector3.Distance(camera.Eye, focus)) / (none - full), 0, 1) : 1;
    }

    private void AimShadow(Camera camera, Vector3 eye, Vector3 ahead)
    {
        var focus = camera.Focus ?? eye + ahead * 20;
        var half = _shadowHalf = Math.Clamp(1.1f * Vector3.Distance(eye, focus), 14, 80);
        // Move the middle of the shadow map a little beyond the focus, because shadows behind the camera can't be seen.
        focus += new Vector3(ahead.X, 0, ahead.Z) * (0.25f * half);
        var size = Quality.ShadowMap;
        if (_shadow == null || _shadow.PixelWidth != size)
        {
            _shadow?.Dispose();
            _shadow = RenderTexture.DepthMap(size);
        }
        var sun = _atmosphere.ToSun;
        _shadowReach = 1 + 2 * MathF.Sqrt(Math.Max(0, 1 - sun.Y * sun.Y)) / Math.Max(0.05f, sun.Y);
        var right = Vector3.Normalize(Vector3.Cross(MathF.Abs(sun.Y) > 0.99f ? Vector3.UnitZ : Vector3.UnitY, sun));
        var up = Vector3.Cross(sun, right);

        // Move the shadow map by whole texels only, otherwise the edges of the shadows flicker when the camera moves.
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
        _shadowInfo = new(2.4f * half / size * 2, 0.9f / size, Math.Min(1, _atmosphere.Shadows) * Nearness(camera), 0);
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
        DrawItems(blended: false);
        Gl.Disable(Gl.PolygonOffsetFill);
        Gl.Enable(Gl.CullFace);
    }
}
