/*
 * Walks the visible canvases in drawing order and compares each graphic's bounds, transform,
 * opacity, version and order with the state stored on it by the previous search. Differences
 * become a short list of pixel rectangles, and graphics that were not met again add the area they
 * used to cover. On the way down, each node gets its LastDrawnArea, which CanvasManager.Draw reads
 * to skip nodes outside the part being drawn, so the search has to run before a partial draw. Its
 * rules for hidden nodes, clipping and interpolated positions have to match those of
 * CanvasManager, or the areas won't fit what is drawn.
 */
using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Finds the parts of the interface that have changed since the last drawn frame, so that a ticking clock
/// doesn't redraw the whole screen. Compares the position and look of each graphic with those in that frame.
/// </summary>
internal sealed class ChangedAreaFinder
{
    /// <summary>The position and look of a graphic in the last drawn frame.</summary>
    internal struct DrawnState
    {
        public SKRect Area;
        public Vector4 Transform;
        public float Alpha;
        public int Version, Order;
        /// <summary>
        /// Equals the finder's previous search number only if that search met the graphic;
        /// otherwise the other fields are out of date.
        /// </summary>
        public long SeenInSearchNumber;
    }

    private const int MaxChangedAreas = 4;

    private List<Graphic> _previousGraphics = [], _currentGraphics = [];
    private readonly List<SKRect> _changedAreas = [];
    private World _world = null!;
    private SKRect _screenArea;
    /// <summary>
    /// Shared by all finders, so that a state stored by one finder is not mistaken for the previous
    /// search of another. Assigned numbers start at 3 and therefore differ from the 0 of a graphic
    /// never met.
    /// </summary>
    private static long _lastAssignedSearchNumber = 1;
    private long _previousSearchNumber, _currentSearchNumber, _changeCountWhenLastDrawn = -1;
    private int _drawOrderOfLastUnchangedGraphic;
    /// <summary>
    /// Interpolated nodes move with the clock without raising VisibleChangeCount, so the search
    /// must go on while one is away from its final position.
    /// </summary>
    private bool _hasMovingNodes;

    /// <summary>Makes the next frame redraw everything.</summary>
    public void Reset() => _changeCountWhenLastDrawn = -1;

    public bool HasDrawnFrame => _changeCountWhenLastDrawn >= 0;

    /// <summary>
    /// The parts of the screen that have to be redrawn, in pixels, rounded outwards; empty if nothing has changed.
    /// </summary>
    public List<SKRect> FindChangedAreas(World world)
    {
        // The same list is returned each time, so a result is valid only until the next call.
        _changedAreas.Clear();
        var canvases = world.Canvases;
        var shouldRedrawAll = !HasDrawnFrame;
        if (!shouldRedrawAll && canvases.VisibleChangeCount == _changeCountWhenLastDrawn && !_hasMovingNodes)
            return _changedAreas;
        // Stored before the search, so changes counted while it runs lead to another search next
        // time.
        _changeCountWhenLastDrawn = canvases.VisibleChangeCount;
        _world = world;
        _screenArea = new(0, 0, world.Width, world.Height);
        _hasMovingNodes = false;
        _previousSearchNumber = _currentSearchNumber;
        _currentSearchNumber = Interlocked.Add(ref _lastAssignedSearchNumber, 2);
        _drawOrderOfLastUnchangedGraphic = -1;
        _currentGraphics.Clear();
        foreach (var canvas in canvases.VisibleCanvases)
        {
            var node = canvas.Node;
            var matrix = node.Rect.MatrixToScreen;
            node.LastDrawnArea = Content(node, canvas.IsRoot ? canvas.Size : node.Rect.Size, matrix, 1, _screenArea);
        }
        // Graphics that were removed, hidden or clipped away have not received the current number.
        // What they covered must be redrawn without them.
        foreach (var graphic in _previousGraphics)
            if (graphic.LastDrawnState.SeenInSearchNumber != _currentSearchNumber)
                Add(graphic.LastDrawnState.Area);
        (_previousGraphics, _currentGraphics) = (_currentGraphics, _previousGraphics);
        // Even for a full redraw the search has to run first, because it prepares the graphics and
        // stores the states that the next frame is compared with.
        if (shouldRedrawAll)
        {
            _changedAreas.Clear();
            _changedAreas.Add(_screenArea);
        }
        return _changedAreas;
    }

    private SKRect CompareNode(Node node, Vector2 parentSize, in Matrix3x2 parentMatrix, float alpha,
        in SKRect clipArea)
    {
        if (node.Canvas is { } canvas && (!canvas.Enabled || canvas.HasOwnSortingOrder)) return default;
        var rect = node.Rect;
        var own = CanvasManager.GetOpacity(node);
        if (own <= CanvasManager.MaxInvisibleOpacity) return default;
        var bounds = rect.ComputeArea(parentSize);
        var matrix = rect.GetMatrixInParent(bounds);
        if (rect.IsInterpolatedBetweenFrames && rect.HasNoScaleOrRotation)
        {
            // Uses the same interpolated corner as DrawNode. Once it equals the final corner, the
            // node no longer keeps the search going.
            var corner = rect.GetInterpolatedTopLeft(new(matrix.M31, matrix.M32), _world.Clock);
            _hasMovingNodes |= corner.X != matrix.M31 || corner.Y != matrix.M32;
            matrix.M31 = corner.X;
            matrix.M32 = corner.Y;
        }
        return Content(node, new(bounds.Width, bounds.Height), matrix * parentMatrix, alpha * own, clipArea);
    }

    /// <returns>The area that the node and all below it cover, in pixels.</returns>
    private SKRect Content(Node node, Vector2 size, in Matrix3x2 matrix, float alpha, in SKRect clipArea)
    {
        var drawnArea = default(SKRect);
        if (node.FirstGraphic != null)
        {
            foreach (var component in node.ComponentList)
                if (component is Graphic { Enabled: true } graphic)
                    drawnArea = Union(drawnArea, CompareGraphic(graphic, size, matrix, alpha, clipArea));
        }
        if (node.ChildList.Count > 0)
        {
            var childClipArea = clipArea;
            // The clip applies only to children, because DrawContent draws the node's own graphics
            // before it clips.
            if (node.ClipArea is { Enabled: true } enabledClip)
                childClipArea = Intersect(clipArea, TransformBounds(enabledClip.GetClipRect(size), matrix, 1));
            if (childClipArea.Width > 0 && childClipArea.Height > 0)
                foreach (var child in node.ChildList)
                    if (child.IsSelfActive)
                        drawnArea = Union(drawnArea, CompareNode(child, size, matrix, alpha, childClipArea));
        }
        node.LastDrawnArea = drawnArea;
        return drawnArea;
    }

    private SKRect CompareGraphic(Graphic graphic, Vector2 size, in Matrix3x2 matrix, float alpha, in SKRect clipArea)
    {
        var drawMargin = graphic.DrawMargin;
        var bounds = Intersect(clipArea,
            TransformBounds(new(-drawMargin, -drawMargin, size.X + drawMargin, size.Y + drawMargin), matrix, 4));
        // Returns without storing a state, so a graphic that has just left the clip area counts as
        // not met and its old area is redrawn.
        if (bounds.Width <= 0 || bounds.Height <= 0) return default;
        ref var lastDrawnState = ref graphic.LastDrawnState;
        var transform = new Vector4(matrix.M11, matrix.M12, matrix.M31, matrix.M32);
        // Detects changed stacking. If A, B, C had orders 0, 1, 2 and now come as A, C, B, then A
        // and C pass, but B fails because 1 is not above 2, so only B is redrawn. Removing or
        // inserting a graphic leaves the others ascending.
        var isSameOrder = lastDrawnState.Order > _drawOrderOfLastUnchangedGraphic;
        if (lastDrawnState.SeenInSearchNumber != _previousSearchNumber || lastDrawnState.Version != graphic.Version
            || lastDrawnState.Alpha != alpha || lastDrawnState.Transform != transform
            || lastDrawnState.Area != bounds || !isSameOrder)
        {
            // A moved graphic needs both areas: the old one to erase it and the new one to show
            // it.
            if (lastDrawnState.SeenInSearchNumber == _previousSearchNumber) Add(lastDrawnState.Area);
            Add(bounds);
            // The second argument is the length of a horizontal canvas unit in pixels, which stays
            // right under rotation: at scale 1.5 turned by 90 degrees, M11 is 0 and M12 is 1.5,
            // giving 1.5.
            graphic.PrepareOrDisableOnError(new(size.X, size.Y),
                MathF.Sqrt(matrix.M11 * matrix.M11 + matrix.M12 * matrix.M12));
        }
        else
            _drawOrderOfLastUnchangedGraphic = lastDrawnState.Order;
        // Writes through the reference into the graphic. The version is read after preparing, so a
        // change made there counts as drawn.
        lastDrawnState = new()
        {
            Area = bounds, Transform = transform, Alpha = alpha, Version = graphic.Version,
            Order = _currentGraphics.Count, SeenInSearchNumber = _currentSearchNumber
        };
        _currentGraphics.Add(graphic);
        return bounds;
    }

    /// <summary>
    /// All four corners are needed because rotation can make any of them the outermost. The margin
    /// is in pixels, added after the transform: 10 by 10 units at scale 1.25 with margin 1 reach
    /// from -1 to 14.
    /// </summary>
    private static SKRect TransformBounds(in SKRect area, in Matrix3x2 matrix, float margin)
    {
        var a = Vector2.Transform(new(area.Left, area.Top), matrix);
        var b = Vector2.Transform(new(area.Right, area.Top), matrix);
        var c = Vector2.Transform(new(area.Right, area.Bottom), matrix);
        var d = Vector2.Transform(new(area.Left, area.Bottom), matrix);
        var low = Vector2.Min(Vector2.Min(a, b), Vector2.Min(c, d));
        var high = Vector2.Max(Vector2.Max(a, b), Vector2.Max(c, d));
        return new(MathF.Floor(low.X - margin), MathF.Floor(low.Y - margin), MathF.Ceiling(high.X + margin),
            MathF.Ceiling(high.Y + margin));
    }

    /// <summary>
    /// Without an overlap the result has a negative width or height, so callers must check both.
    /// </summary>
    private static SKRect Intersect(in SKRect a, in SKRect b) =>
        new(Math.Max(a.Left, b.Left), Math.Max(a.Top, b.Top), Math.Min(a.Right, b.Right), Math.Min(a.Bottom, b.Bottom));

    private static SKRect Union(in SKRect a, in SKRect b)
    {
        // An empty area must not take part, or its zero corner would stretch the result to the top
        // left of the screen.
        if (a.Width <= 0) return b;
        if (b.Width <= 0) return a;
        return new(Math.Min(a.Left, b.Left), Math.Min(a.Top, b.Top), Math.Max(a.Right, b.Right),
            Math.Max(a.Bottom, b.Bottom));
    }

    /// <summary>
    /// Adds a part to be redrawn. Parts that overlap or are close together are joined, so that only a few remain.
    /// </summary>
    private void Add(SKRect part)
    {
        part = Intersect(part, _screenArea);
        if (part.Width <= 0 || part.Height <= 0) return;
        for (var i = 0; i < _changedAreas.Count; i++)
        {
            var joinedArea = Union(_changedAreas[i], part);
            // Pixels redrawn needlessly if both are joined. Two 100 by 100 squares 100 apart waste
            // 10,000 and are joined; 300 apart they waste 30,000 and stay separate while there is
            // room.
            var extraPixels = GetArea(joinedArea) - GetArea(_changedAreas[i]) - GetArea(part);
            if (!Overlaps(_changedAreas[i], part) && extraPixels > 20_000 && _changedAreas.Count < MaxChangedAreas)
                continue;
            // With the list full, a separate part joins the area that grows least, which keeps the
            // count within MaxChangedAreas.
            if (!Overlaps(_changedAreas[i], part) && _changedAreas.Count >= MaxChangedAreas
                && FindNearestArea(part) != i)
                continue;
            _changedAreas.RemoveAt(i);
            // The joined area may now touch others, so it is added anew. Each round removes one
            // entry first, so the recursion ends, and the remaining areas don't overlap.
            Add(joinedArea);
            return;
        }
        _changedAreas.Add(part);
    }

    /// <summary>
    /// Nearest means the least growth in pixels, not the shortest distance. The first of equals
    /// wins.
    /// </summary>
    private int FindNearestArea(in SKRect part)
    {
        var (best, min) = (0, float.MaxValue);
        for (var i = 0; i < _changedAreas.Count; i++)
        {
            var extraPixels = GetArea(Union(_changedAreas[i], part)) - GetArea(_changedAreas[i]);
            if (extraPixels < min)
            {
                best = i;
                min = extraPixels;
            }
        }
        return best;
    }

    private static float GetArea(in SKRect rect) => rect.Width * rect.Height;

    /// <summary>
    /// Areas that only share an edge, such as 0 to 10 and 10 to 20, don't overlap.
    /// </summary>
    internal static bool Overlaps(in SKRect a, in SKRect b) =>
        a.Left < b.Right && b.Left < a.Right && a.Top < b.Bottom && b.Top < a.Bottom;
}
