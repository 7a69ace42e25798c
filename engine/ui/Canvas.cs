using System.Numerics;
using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine;

/// <summary>
/// Draws the interface nodes below its own node, over the whole screen. Canvases with a
/// higher sorting order are in front. A disabled canvas neither draws nor takes input.
/// </summary>
public sealed class Canvas : Component
{
    private int _sortingOrder;

    public int SortingOrder
    {
        get => _sortingOrder;
        set
        {
            if (_sortingOrder == value) return;
            _sortingOrder = value;
            World.Current.Canvases.ShouldSortCanvases = true;
            World.Current.Canvases.MarkLayoutChanged();
        }
    }

    /// <summary>
    /// Whether a canvas inside another one has a sorting order of
    /// its own. Otherwise it is drawn as a part of the outer one.
    /// </summary>
    public bool HasOwnSortingOrder { get; set; }

    /// <summary>
    /// Screen pixels per canvas unit. Pages are laid out for 1280 by 720 units, which fit into a window of any shape.
    /// </summary>
    public float Scale => Math.Min(World.Current.Width / 1280f, World.Current.Height / 720f);

    /// <summary>The size of the screen in canvas units.</summary>
    public Vector2 Size => new Vector2(World.Current.Width, World.Current.Height) / Scale;

    internal bool IsRoot => Node.Parent == null || Node.Parent.FindInSelfOrAncestors<Canvas>() == null;

    protected internal override void OnActivate() => World.Current.Canvases.Add(this);

    protected internal override void OnDeactivate() => World.Current.Canvases.Remove(this);
}

/// <summary>Sets the opacity of all nodes below it, and whether they take input.</summary>
public sealed class CanvasGroup : Component
{
    private float _alpha = 1;

    public float Alpha
    {
        get => _alpha;
        set
        {
            if (_alpha == value) return;
            _alpha = value;
            if (Node != null) World.Current.Canvases.Repaint();
        }
    }

    /// <summary>Whether controls on this node and its descendants react to input.</summary>
    public bool Interactable
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            if (Node != null) CanvasManager.RepaintWithChildren(Node);
        }
    } = true;

    /// <summary>
    /// Whether this node and its descendants catch touches. If not, touches reach what is behind them.
    /// </summary>
    public bool CatchesTouches { get; set; } = true;

    /// <summary>Whether this group ignores the canvas groups above it.</summary>
    public bool IgnoresParentGroups { get; set; }
}

/// <summary>Clips all nodes below it to its rectangle: outside, they are neither drawn nor clickable.</summary>
public sealed class ClippingArea : Component
{
    public float CornerRadius { get; set; }

    /// <summary>How far nodes stay visible beyond each edge of this node's rectangle, in canvas units.</summary>
    public SKRect OuterMargins { get; set; }

    internal SKRect GetClipRect(Vector2 size) => new(-OuterMargins.Left, -OuterMargins.Top, size.X + OuterMargins.Right,
        size.Y + OuterMargins.Bottom);
}

internal sealed class CanvasManager
{
    private readonly List<Canvas> _canvases = [];
    private readonly List<ControlVisualState> _statesInTransition = [];
    private long _lastHandledLayoutChangeNumber = -1;

    public readonly SubscribableEvent<int> FlyingIconArrived = new();

    public readonly List<OpaqueGraphic> OpaqueGraphics = [];

    /// <summary>Counts the changes of positions and sizes, so that values computed from them can be cached.</summary>
    public long LayoutChangeCount { get; private set; }

    /// <summary>Counts all visible changes of the interface.</summary>
    public long VisibleChangeCount { get; private set; }

    public bool ShouldSortCanvases;

    public IReadOnlyList<Canvas> SortedCanvases => Sort();

    private List<Canvas> Sort()
    {
        if (!ShouldSortCanvases) return _canvases;
        ShouldSortCanvases = false;

        // Canvases with the same sorting order stay in the order in which they were created.
        _canvases.Sort(static (a, b) =>
            a.SortingOrder != b.SortingOrder ? a.SortingOrder.CompareTo(b.SortingOrder) : a.Id.CompareTo(b.Id));
        return _canvases;
    }

    public void MarkLayoutChanged()
    {
        LayoutChangeCount++;
        VisibleChangeCount++;
    }

    public void Repaint() => VisibleChangeCount++;

    public static void RepaintWithChildren(Node node)
    {
        foreach (var component in node.ComponentList)
            if (component is Graphic graphic)
                graphic.Repaint();
        foreach (var child in node.ChildList) RepaintWithChildren(child);
    }

    public void Add(Canvas canvas)
    {
        _canvases.Add(canvas);
        ShouldSortCanvases = true;
    }

    public void Remove(Canvas canvas) => _canvases.Remove(canvas);

    public void StartVisualStateTransition(ControlVisualState state)
    {
        if (!_statesInTransition.Contains(state)) _statesInTransition.Add(state);
    }

    public void AdvanceVisualStateTransitions(float seconds)
    {
        for (var i = _statesInTransition.Count - 1; i >= 0; i--)
        {
            if (!_statesInTransition[i].Advance(seconds)) _statesInTransition.RemoveAt(i);
        }
    }

    public void Layout()
    {
        // Repeat the layout until nothing changes, because placing children can change the layout of nodes below them.
        for (var iteration = 0; iteration < 4 && _lastHandledLayoutChangeNumber != LayoutChangeCount; iteration++)
        {
            _lastHandledLayoutChangeNumber = LayoutChangeCount;
            foreach (var canvas in SortedCanvases)
                if (canvas.IsRoot)
                    Layout(canvas.Node, canvas.Size);
        }
        _lastHandledLayoutChangeNumber = LayoutChangeCount;
    }

    public void LayoutNow(Node node)
    {
        var root = node;
        while (root.Parent is { } parent) root = parent;
        for (var iteration = 0; iteration < 4; iteration++)
        {
            var previousChangeCount = LayoutChangeCount;
            Layout(root, root.Rect.Size);
            if (previousChangeCount == LayoutChangeCount) return;
        }
    }

    private static void Layout(Node node, Vector2 size)
    {
        if (node.Layout is { Enabled: true } group) group.ArrangeChildren(size);
        var children = node.ChildList;
        for (var i = 0; i < children.Count; i++)
        {
            var child = children[i];
            if (!child.IsSelfActive) continue;
            var rect = child.Rect;
            if (child.Layout is { Enabled: true } own) own.FitToContent(rect, size);
            Layout(child, rect.ComputeSize(size));
        }
    }

    /// <summary>The canvases that are drawn on their own and not as part of another one, from back to front.</summary>
    public List<Canvas> VisibleCanvases
    {
        get
        {
            _visibleCanvases.Clear();
            foreach (var canvas in CollectionsMarshal.AsSpan(Sort()))
                if (canvas.Running && (canvas.IsRoot || canvas.HasOwnSortingOrder) && !IsHiddenByParent(canvas.Node))
                    _visibleCanvases.Add(canvas);
            return _visibleCanvases;
        }
    }

    private readonly List<Canvas> _visibleCanvases = [];

    /// <param name="part">
    /// The part of the screen to draw, in pixels; null for all of it. For a
    /// part, call <see cref="ChangedAreaFinder.FindChangedAreas"/> first, which computes the area of each node.
    /// </param>
    public void Draw(World world, SKCanvas target, SKRect? part = null)
    {
        _areaToDraw = part;
        foreach (var canvas in VisibleCanvases)
        {
            if (part is { } areaToDraw && !ChangedAreaFinder.Overlaps(canvas.Node.LastDrawnArea, areaToDraw)) continue;
            target.Save();
            if (canvas.IsRoot)
            {
                target.Scale(canvas.Scale);
                DrawContent(world, target, canvas.Node, canvas.Size);
            }
            else
            {
                target.Concat(ToSkia(canvas.Node.Rect.MatrixToScreen));
                DrawContent(world, target, canvas.Node, canvas.Node.Rect.Size);
            }
            target.Restore();
        }
        _areaToDraw = null;
    }

    private SKRect? _areaToDraw;

    internal static bool IsHiddenByParent(Node node)
    {
        for (var ancestor = node.Parent; ancestor != null; ancestor = ancestor.Parent)
            if (ancestor.Canvas is { Enabled: false })
                return true;
        return false;
    }

    internal const float MaxInvisibleOpacity = .002f;

    internal static float GetOpacity(Node node) =>
        node.Rect.Opacity * (node.Group is { Enabled: true } group ? group.Alpha : 1);

    private void DrawNode(World world, SKCanvas target, Node node, Vector2 parentSize)
    {
        if (node.Canvas is { } canvas && (!canvas.Enabled || canvas.HasOwnSortingOrder)) return;
        if (_areaToDraw is { } part && !ChangedAreaFinder.Overlaps(node.LastDrawnArea, part)) return;
        var rect = node.Rect;
        var alpha = GetOpacity(node);
        if (alpha <= MaxInvisibleOpacity) return;

        var bounds = rect.ComputeArea(parentSize);
        var size = new Vector2(bounds.Width, bounds.Height);
        target.Save();
        if (!rect.HasNoScaleOrRotation)
            target.Concat(ToSkia(rect.GetMatrixInParent(bounds)));
        else
        {
            var corner = new SKPoint(bounds.Left + rect.Shift.X, bounds.Top - rect.Shift.Y);
            if (rect.IsInterpolatedBetweenFrames) corner = rect.GetInterpolatedTopLeft(corner, world.Clock);
            target.Translate(corner.X, corner.Y);
        }

        // Shadows reach beyond a node's rectangle, so only nodes that are far outside the drawn area are skipped.
        var isLeaf = node.ChildList.Count == 0;
        var areaWithShadows = SKRect.Inflate(new(0, 0, size.X, size.Y), 80, 80);
        if (!(isLeaf || node.ClipArea is { Enabled: true }) || !target.QuickReject(areaWithShadows))
        {
            if (alpha < 0.998f)
            {
                using var paint = new SKPaint { Color = SKColors.White.WithAlpha((byte)(alpha * 255 + 0.5f)) };
                // Each layer needs a texture of its own on the graphics card, so keep it as small as possible.
                if (_areaToDraw != null)
                    target.SaveLayer(target.TotalMatrix.Invert().MapRect(node.LastDrawnArea), paint);
                else if (isLeaf)
                    target.SaveLayer(areaWithShadows, paint);
                else
                    target.SaveLayer(paint);
            }
            DrawContent(world, target, node, size);
            if (alpha < 0.998f) target.Restore();
        }
        target.Restore();
    }

    private void DrawContent(World world, SKCanvas target, Node node, Vector2 size)
    {
        var area = new SKRect(0, 0, size.X, size.Y);

        // A graphic may move the canvas and leave it moved, so that the node's
        // children move, too: a pressed button moves down with its label.
        if (node.FirstGraphic != null)
        {
            var components = node.ComponentList;
            for (var i = 0; i < components.Count; i++)
                if (components[i] is Graphic { Enabled: true } graphic)
                    graphic.DrawOrDisableOnError(target, area);
        }

        var children = node.ChildList;
        if (children.Count == 0) return;
        var clip = node.ClipArea is { Enabled: true } enabledClip ? enabledClip : null;
        if (clip != null)
        {
            target.Save();
            var clipRect = clip.GetClipRect(size);
            if (clip.CornerRadius > 0)
            {
                using var roundedRect = new SKRoundRect(clipRect, clip.CornerRadius);
                target.ClipRoundRect(roundedRect, antialias: true);
            }
            else
                target.ClipRect(clipRect);
        }
        for (var i = 0; i < children.Count; i++)
            if (children[i].IsSelfActive)
                DrawNode(world, target, children[i], size);
        if (clip != null) target.Restore();
    }

    internal static SKMatrix ToSkia(in Matrix3x2 m) => new(m.M11, m.M21, m.M31, m.M12, m.M22, m.M32, 0, 0, 1);

    /// <summary>The front-most node that catches a touch at a point in pixels, y down.</summary>
    public Node? FindTouchedNode(Vector2 point)
    {
        var canvases = SortedCanvases;
        for (var i = canvases.Count - 1; i >= 0; i--)
        {
            var canvas = canvases[i];
            if (!canvas.Running || (!canvas.IsRoot && !canvas.HasOwnSortingOrder) || IsHiddenByParent(canvas.Node))
                continue;
            if (!AreTouchesAllowed(canvas.Node.Parent)) continue;
            if (FindTouchedNode(canvas.Node, point, root: true) is { } hit) return hit;
        }
        return null;
    }

    private static bool AreTouchesAllowed(Node? node)
    {
        for (; node != null; node = node.Parent)
        {
            if (node.Group is not { Enabled: true } group) continue;
            if (!group.CatchesTouches) return false;
            if (group.IgnoresParentGroups) return true;
        }
        return true;
    }

    private static Node? FindTouchedNode(Node node, Vector2 point, bool root, bool canCatchTouches = true)
    {
        if (!node.IsSelfActive) return null;
        if (!root && ((node.Canvas is { } canvas && (!canvas.Enabled || canvas.HasOwnSortingOrder))
            || GetOpacity(node) <= MaxInvisibleOpacity))
            return null;
        if (node.Group is { Enabled: true } group)
            canCatchTouches = group.CatchesTouches && (canCatchTouches || group.IgnoresParentGroups);
        bool isInside = false, isVisible = true;
        if (Matrix3x2.Invert(node.Rect.MatrixToScreen, out var inverse))
        {
            var localPoint = Vector2.Transform(point, inverse);
            var size = node.Rect.Size;
            isInside = localPoint.X >= 0 && localPoint.Y >= 0 && localPoint.X < size.X && localPoint.Y < size.Y;
            if (node.ClipArea is { Enabled: true } clip)
                isVisible = clip.GetClipRect(size).Contains(localPoint.X, localPoint.Y);
        }
        if (!isVisible) return null;
        for (var i = node.ChildList.Count - 1; i >= 0; i--)
            if (FindTouchedNode(node.ChildList[i], point, root: false, canCatchTouches) is { } hit)
                return hit;
        return isInside && canCatchTouches && HasTouchTarget(node) ? node : null;
    }

    private static bool HasTouchTarget(Node node)
    {
        foreach (var component in node.ComponentList)
            if (component is PointerTarget { Enabled: true } or Graphic { Enabled: true, CatchesTouches: true })
                return true;
        return false;
    }
}
