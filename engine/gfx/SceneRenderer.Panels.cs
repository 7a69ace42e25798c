using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// This part of the renderer finds the areas of the 3D picture
/// that panels of the interface hide, so that they aren't drawn.
/// </summary>
internal sealed unsafe partial class SceneRenderer
{
    private readonly List<SKRectI> _hiddenSceneAreas = [], _visibleSceneAreas = [];

    private void FindAreasHiddenByPanels(World world)
    {
        _hiddenSceneAreas.Clear();
        _visibleSceneAreas.Clear();
        _visibleSceneAreas.Add(new(0, 0, world.Width, world.Height));

        // With tilt-shift, don't leave out the areas behind panels: the blur
        // spreads their colours into the visible picture around the panels.
        if (!_cameras.Exists(static camera => camera.Target == null)
            || _cameras.Exists(static camera => camera.TiltShiftStrength > 0))
            return;
        foreach (var opaqueGraphic in world.Canvases.OpaqueGraphics)
        {
            var part = opaqueGraphic.Hidden;
            if (part.IsEmpty) continue;
            _hiddenSceneAreas.Add(part);
            for (var i = _visibleSceneAreas.Count - 1; i >= 0; i--)
            {
                var whole = _visibleSceneAreas[i];
                if (!whole.IntersectsWith(part)) continue;
                _visibleSceneAreas.RemoveAt(i);
                var top = Math.Max(whole.Top, part.Top);
                var bottom = Math.Min(whole.Bottom, part.Bottom);
                AddVisibleArea(new(whole.Left, whole.Top, whole.Right, top));
                AddVisibleArea(new(whole.Left, top, part.Left, bottom));
                AddVisibleArea(new(part.Right, top, whole.Right, bottom));
                AddVisibleArea(new(whole.Left, bottom, whole.Right, whole.Bottom));
            }
        }

        void AddVisibleArea(SKRectI part)
        {
            if (part.Width > 0 && part.Height > 0) _visibleSceneAreas.Add(part);
        }
    }

    /// <summary>
    /// Keeps the camera from drawing behind panels of the interface, within a part of the picture. To do that,
    /// it sets the depth behind the panels to the nearest value, so that the depth test skips every pixel there.
    /// </summary>
    private void Hide(SKRectI part)
    {
        var height = World.Current.Height;
        var scale = _resolutionScale;
        Gl.ClearDepth(0);
        foreach (var hidden in _hiddenSceneAreas)
            Clear(new((int)MathF.Ceiling(hidden.Left * scale), (int)MathF.Ceiling((height - hidden.Bottom) * scale),
                (int)(hidden.Right * scale), (int)((height - hidden.Top) * scale)));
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

    internal static void BindTexture(int textureUnit, uint texture)
    {
        Rlgl.ActiveTextureSlot(textureUnit);
        Gl.BindTexture(texture);
    }
}
