using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>Finds the parts of the 3D picture that are hidden by panels of the interface, so that they aren't drawn.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private readonly List<SKRectI> _hidden = [], _seen = [];

    private void FindHidden(World world)
    {
        _hidden.Clear();
        _seen.Clear();
        _seen.Add(new(0, 0, world.Width, world.Height));

        // With tilt-shift, draw everything: the blur spreads what is behind the panels over their edges.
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

    /// <summary>Sets the depth of the hidden parts to the nearest value, so that the depth test skips every pixel there.</summary>
    private void Hide(SKRectI part)
    {
        var (height, scale) = (World.Current.Height, _scale);
        Gl.ClearDepth(0);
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
}
