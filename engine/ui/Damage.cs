/*
 * Walks the nodes of each shown canvas and returns a short list of rectangles to redraw. Find
 * numbers the pass, Visit places a node, and Content goes through its graphics and children. Look
 * compares each graphic with the note kept on it and hands old and new places to Add, which merges
 * them. The walk overwrites the notes, so the parts returned have to be drawn before the next
 * call; otherwise Reset is needed.
 */
using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Finds the parts of the interface that have changed since the last drawn frame, so that a ticking clock doesn't redraw
/// the whole screen. Compares the position and look of each graphic with those in that frame.
/// </summary>
internal sealed class Damage
{
    /// <summary>The position and look of a graphic in the last drawn frame.</summary>
    internal struct Note
    {
        public SKRect Place;
        /// <summary>
        /// Keeps the offset unrounded, so that a move by a fraction of a pixel counts even where
        /// the rounded Place stays the same.
        /// </summary>
        public Vector4 Turn;
        public float Alpha;
        public int Version, Order;
        public long Pass;
    }

    private const int MaxParts = 4;

    private List<Graphic> _before = [], _now = [];
    private readonly List<SKRect> _parts = [];
    private World _world = null!;
    private SKRect _screen;
    /// <summary>
    /// Shared by all instances, because the notes are kept on the graphics themselves. Passes get
    /// the numbers 3, 5, 7 and so on, so none has the 0 of a graphic that was never noted.
    /// </summary>
    private static long _passes = 1;
    private long _last, _pass, _picture = -1;
    private int _latest;
    /// <summary>
    /// True while a smoothed node is still short of its target. The next Find then walks the nodes
    /// even if the picture number is the same.
    /// </summary>
    private bool _moving;

    /// <summary>Makes the next frame redraw everything.</summary>
    public void Reset() => _picture = -1;

    public bool HasPicture => _picture >= 0;

    /// <summary>The parts of the screen that have to be redrawn, in pixels, rounded outwards; empty if nothing has changed.</summary>
    public List<SKRect> Find(World world)
    {
        _parts.Clear();
        var canvases = world.Canvases;
        var afresh = !HasPicture;
        // The returned list is reused, so its contents last only until the next call.
        if (!afresh && canvases.Picture == _picture && !_moving) return _parts;
        _picture = canvases.Picture;
        _world = world;
        _screen = new(0, 0, world.Width, world.Height);
        _moving = false;
        _last = _pass;
        _pass = Interlocked.Add(ref _passes, 2);
        _latest = -1;
        _now.Clear();
        foreach (var canvas in canvases.Shown)
        {
            var node = canvas.Node;
            var matrix = node.Rect.Matrix;
            node.Covers = Content(node, canvas.IsRoot ? canvas.Size : node.Rect.Size, matrix, 1, _screen);
        }
        // A graphic without a note from this pass was removed, hidden or clipped away, so what lay
        // behind it has to be redrawn.
        foreach (var graphic in _before)
            if (graphic.Drawn.Pass != _pass) Add(graphic.Drawn.Place);
        (_before, _now) = (_now, _before);
        // The walk is needed even when everything is redrawn, because it writes the notes that the
        // next frame is compared with.
        if (afresh)
        {
            _parts.Clear();
            _parts.Add(_screen);
        }
        return _parts;
    }

    private SKRect Visit(Node node, Vector2 parentSize, in Matrix3x2 above, float alpha, in SKRect clip)
    {
        if (node.Canvas is { } canvas && (!canvas.Enabled || canvas.OwnOrder)) return default;
        var rect = node.Rect;
        var own = CanvasTable.Opacity(node);
        // Leaving early gives the graphics below no note for this pass, so Find has their old
        // places redrawn.
        if (own <= CanvasTable.Unseen) return default;
        var bounds = rect.Place(parentSize);
        var matrix = rect.LocalMatrix(bounds);
        if (rect.Smooth && rect.IsPlain)
        {
            var corner = rect.Smoothed(new(matrix.M31, matrix.M32), _world.Clock);
            _moving |= corner.X != matrix.M31 || corner.Y != matrix.M32;
            (matrix.M31, matrix.M32) = (corner.X, corner.Y);
        }
        return Content(node, new(bounds.Width, bounds.Height), matrix * above, alpha * own, clip);
    }

    /// <returns>The area that the node and all below it cover, in pixels.</returns>
    private SKRect Content(Node node, Vector2 size, in Matrix3x2 matrix, float alpha, in SKRect clip)
    {
        var covered = default(SKRect);
        if (node.FirstGraphic != null)
        {
            foreach (var component in node.ComponentList)
                if (component is Graphic { Enabled: true } graphic) covered = Union(covered, Look(graphic, size, matrix, alpha, clip));
        }
        if (node.ChildList.Count > 0)
        {
            var inside = clip;
            // The node's clip limits its children only. Its own graphics were measured against the
            // clip from above.
            if (node.Clip is { Enabled: true } cut) inside = Intersect(clip, Bounds(cut.Area(size), matrix, 1));
            if (inside.Width > 0 && inside.Height > 0)
                foreach (var child in node.ChildList)
                    if (child.ActiveSelf) covered = Union(covered, Visit(child, size, matrix, alpha, inside));
        }
        node.Covers = covered;
        return covered;
    }

    private SKRect Look(Graphic graphic, Vector2 size, in Matrix3x2 matrix, float alpha, in SKRect clip)
    {
        var reach = graphic.Spread;
        var bounds = Intersect(clip, Bounds(new(-reach, -reach, size.X + reach, size.Y + reach), matrix, 4));
        if (bounds.Width <= 0 || bounds.Height <= 0) return default;
        ref var note = ref graphic.Drawn;
        var turn = new Vector4(matrix.M11, matrix.M12, matrix.M31, matrix.M32);
        // Unchanged graphics must have rising old indices, or their stacking has changed. If A, B,
        // C (0, 1, 2) become B, A, C, then B passes and sets the mark to 1, A fails with 0 and is
        // redrawn, and C passes with 2.
        var sameOrder = note.Order > _latest;
        if (note.Pass != _last || note.Version != graphic.Version || note.Alpha != alpha || note.Turn != turn
            || note.Place != bounds || !sameOrder)
        {
            // The old place is redrawn to erase the graphic there. A note from an older pass is
            // skipped, as that place was dealt with when the graphic vanished.
            if (note.Pass == _last) Add(note.Place);
            Add(bounds);
            graphic.PrepareSafely(new(size.X, size.Y), MathF.Sqrt(matrix.M11 * matrix.M11 + matrix.M12 * matrix.M12));
        }
        else _latest = note.Order;
        note = new() { Place = bounds, Turn = turn, Alpha = alpha, Version = graphic.Version, Order = _now.Count, Pass = _pass };
        _now.Add(graphic);
        return bounds;
    }

    /// <summary>
    /// Transforms all four corners, so that the box also encloses a rotated area. With a margin of
    /// 1, an extent from 10.3 to 20.2 becomes 9 to 22.
    /// </summary>
    private static SKRect Bounds(in SKRect area, in Matrix3x2 matrix, float margin)
    {
        var a = Vector2.Transform(new(area.Left, area.Top), matrix);
        var b = Vector2.Transform(new(area.Right, area.Top), matrix);
        var c = Vector2.Transform(new(area.Right, area.Bottom), matrix);
        var d = Vector2.Transform(new(area.Left, area.Bottom), matrix);
        var low = Vector2.Min(Vector2.Min(a, b), Vector2.Min(c, d));
        var high = Vector2.Max(Vector2.Max(a, b), Vector2.Max(c, d));
        return new(MathF.Floor(low.X - margin), MathF.Floor(low.Y - margin), MathF.Ceiling(high.X + margin), MathF.Ceiling(high.Y + margin));
    }

    /// <summary>
    /// Without an overlap the result has a negative width or height, so callers test for values of
    /// zero or less.
    /// </summary>
    private static SKRect Intersect(in SKRect a, in SKRect b) =>
        new(Math.Max(a.Left, b.Left), Math.Max(a.Top, b.Top), Math.Min(a.Right, b.Right), Math.Min(a.Bottom, b.Bottom));

    private static SKRect Union(in SKRect a, in SKRect b) => a.Width <= 0 ? b : b.Width <= 0 ? a
        : new(Math.Min(a.Left, b.Left), Math.Min(a.Top, b.Top), Math.Max(a.Right, b.Right), Math.Max(a.Bottom, b.Bottom));

    /// <summary>Adds a part to be redrawn. Parts that overlap or are close together are joined, so that only a few remain.</summary>
    private void Add(SKRect part)
    {
        part = Intersect(part, _screen);
        if (part.Width <= 0 || part.Height <= 0) return;
        for (var i = 0; i < _parts.Count; i++)
        {
            var joined = Union(_parts[i], part);
            // The pixels that neither part needs. Two squares of 100 by 100 with a gap of 100
            // waste 10,000 and are joined; with a gap of 300 they waste 30,000 and stay apart.
            var wasted = Area(joined) - Area(_parts[i]) - Area(part);
            if (!Touches(_parts[i], part) && wasted > 20_000 && _parts.Count < MaxParts) continue;
            // Once the list is full, a part that touches none is joined with the nearest whatever
            // the waste, so there are never more than MaxParts.
            if (!Touches(_parts[i], part) && _parts.Count >= MaxParts && Nearest(part) != i) continue;
            _parts.RemoveAt(i);
            // The joined part may now touch others, so it is added anew. Each round removes one
            // part first, so this ends.
            Add(joined);
            return;
        }
        _parts.Add(part);
    }

    private int Nearest(in SKRect part)
    {
        // Nearest means the part whose area grows least by the join, not the one at the shortest
        // distance.
        var (best, min) = (0, float.MaxValue);
        for (var i = 0; i < _parts.Count; i++)
        {
            var wasted = Area(Union(_parts[i], part)) - Area(_parts[i]);
            if (wasted < min) (best, min) = (i, wasted);
        }
        return best;
    }

    private static float Area(in SKRect rect) => rect.Width * rect.Height;

    /// <summary>
    /// Parts that only share an edge don't touch.
    /// </summary>
    internal static bool Touches(in SKRect a, in SKRect b) =>
        a.Left < b.Right && b.Left < a.Right && a.Top < b.Bottom && b.Top < a.Bottom;
}
