using System.Numerics;
using Raylib_cs;

namespace Engine;

/// <summary>This part of the renderer draws the shadow map: the scene as seen from the sun.</summary>
internal sealed unsafe partial class SceneRenderer
{
    /// <summary>
    /// How strongly shadows and reflections are drawn: from 1 if the
    /// camera is close to its focus, down to 0 if it is far away.
    /// </summary>
    private static float GetShadowStrength(Camera camera)
    {
        const float full = 180, none = 300;
        return camera.FocusPoint is { } focusPoint
            ? Math.Clamp((none - Vector3.Distance(camera.EyePosition, focusPoint)) / (none - full), 0, 1)
            : 1;
    }

    private void UpdateShadowMatrix(Camera camera, Vector3 eye, Vector3 ahead)
    {
        var focusPoint = camera.FocusPoint ?? eye + ahead * 20;
        var halfSize = _shadowMapHalfSizeMetres = Math.Clamp(1.1f * Vector3.Distance(eye, focusPoint), 14, 80);
        // Move the middle of the shadow map a little beyond the focus, because shadows behind the camera can't be seen.
        focusPoint += new Vector3(ahead.X, 0, ahead.Z) * (0.25f * halfSize);
        var size = Quality.ShadowMapSize;
        if (_shadowMap == null || _shadowMap.PixelWidth != size)
        {
            _shadowMap?.Dispose();
            _shadowMap = RenderTexture.CreateDepthMap(size);
        }
        var sunDirection = _atmosphere.SunDirection;
        _shadowLengthFactor = 1 + 2 * MathF.Sqrt(Math.Max(0, 1 - sunDirection.Y * sunDirection.Y))
            / Math.Max(0.05f, sunDirection.Y);
        var right = Vector3.Normalize(Vector3.Cross(MathF.Abs(sunDirection.Y) > 0.99f ? Vector3.UnitZ : Vector3.UnitY,
            sunDirection));
        var up = Vector3.Cross(sunDirection, right);

        // Move the shadow map by whole texels only, otherwise the edges of the shadows flicker when the camera moves.
        var texelSize = halfSize * 2 / size;
        var x = MathF.Floor(Vector3.Dot(focusPoint, right) / texelSize) * texelSize;
        var y = MathF.Floor(Vector3.Dot(focusPoint, up) / texelSize) * texelSize;
        var z = Vector3.Dot(focusPoint, sunDirection);
        const float depth = 260;
        _shadowMatrix = new Matrix4x4(
            right.X / halfSize, up.X / halfSize, -sunDirection.X / depth, 0,
            right.Y / halfSize, up.Y / halfSize, -sunDirection.Y / depth, 0,
            right.Z / halfSize, up.Z / halfSize, -sunDirection.Z / depth, 0,
            -x / halfSize, -y / halfSize, z / depth, 1);
        _shadowSamplingParameters = new(2.4f * halfSize / size * 2, 0.9f / size,
            Math.Min(1, _atmosphere.ShadowStrength) * GetShadowStrength(camera), 0);
    }

    private void DrawShadows(World world, Camera camera)
    {
        _shaderKeywords = string.Join(' ', world.GlobalShaderKeywords);
        BeginPass(PassKind.Shadow, _shadowMatrix, camera.EyePosition, Matrix4x4.Identity,
            (_shadowMap!.PixelWidth, _shadowMap.PixelHeight));
        Rlgl.EnableFramebuffer(_shadowMap.Framebuffer);
        Gl.Viewport(0, 0, _shadowMap.PixelWidth, _shadowMap.PixelHeight);
        Gl.Clear(Gl.DepthBit);
        Gl.Disable(Gl.CullFace);
        Gl.Enable(Gl.PolygonOffsetFill);
        Gl.PolygonOffset(1.5f, 3);
        Collect(world, camera);
        DrawObjects(isTransparent: false);
        Gl.Disable(Gl.PolygonOffsetFill);
        Gl.Enable(Gl.CullFace);
    }
}
