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
    private int _order;

    public int SortingOrder
    {
        get => _order;
        set
        {
            if (_order == value) return;
            _order = value;
            World.Current.Canvases.Unsorted = true;
            World.Current.Canvases.Touch();
        }
    }

    /// <summary>Whether a canvas inside another one has a sorting order of its own. Otherwise it is drawn as a part of the outer one.</summary>
    public bool OwnOrder { get; set; }

    /// <summary>Screen pixels per canvas unit. Pages are laid out for 1280 by 720 units, which fit into a window of any shape.</summary>
    public float Scale => Math.Min(World.Current.Width / 1280f, World.Current.Height / 720f);

    /// <summary>The size of the screen in canvas units.</summary>
    public Vector2 Size => new Vector2(World.Current.Width, World.Current.Height) / Scale;

    internal bool IsRoot => Node.Parent == null || Node.Parent.GetAbove<Canvas>() == null;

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

    /// <summary>Whether the controls below react to input.</summary>
    public bool Interactable
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            if (Node != null) CanvasTable.RepaintBelow(Node);
        }
    } = true;

    /// <summary>Whether the nodes below catch touches. If not, touches reach what is behind them.</summary>
    public bool CatchesTouches { get; set; } = true;

    /// <summary>Whether this group ignores the canvas groups above it.</summary>
    public bool IgnoresParents { get; set; }
}

/// <summary>Clips all nodes below it to its rectangle: outside, they are neither drawn nor clickable.</summary>
public sealed class Clip : Component
{
    public float Radius { get; set; }

    /// <summary>How far nodes may extend beyond each edge of the rectangle before they are clipped.</summary>
    public SKRect Reach { get; set; }

    internal SKRect Area(Vector2 size) => new(-Reach.Left, -Reach.Top, size.X + Reach.Right, size.Y + Reach.Bottom);
}

internal sealed class CanvasTable
{
    private readonly List<Canvas> _canvases = [];
    private readonly List<ControlVisualState> _moving = [];
    private long _laidOut = -1;

    public readonly Signal<int> Arrivals = new();

    public readonly List<OpaqueGraphic> Covers = [];

    /// <summary>Counts the changes of positions and sizes, so that values computed from them can be cached.</summary>
    public long Version { get; private set; }

    /// <summary>Counts all visible changes of the interface.</summary>
    public long Picture { get; private set; }

    public bool Unsorted;

    public IReadOnlyList<Canvas> Sorted => Sort();

    private List<Canvas> Sort()
    {
        if (!Unsorted) return _canvases;
        Unsorted = false;

        // Canvases with the same sorting order stay in the order in which they were created.
        _canvases.Sort(static (a, b) =>
            a.SortingOrder != b.SortingOrder ? a.SortingOrder.CompareTo(b.SortingOrder) : a.Id.CompareTo(b.Id));
        return _canvases;
    }

    public void Touch()
    {
        Version++;
        Picture++;
    }

    public void Repaint() => Picture++;

    public static void RepaintBelow(Node node)
    {
        foreach (var component in node.ComponentList)
            if (component is Graphic graphic) graphic.Repaint();
        foreach (var child in node.ChildList) RepaintBelow(child);
    }

    public void Add(Canvas canvas)
    {
        _canvases.Add(canvas);
        Unsorted = true;
    }

    public void Remove(Canvas canvas) => _canvases.Remove(canvas);

    public void Move(ControlVisualState state)
    {
        if (!_moving.Contains(state)) _moving.Add(state);
    }

    public void AdvanceLooks(float seconds)
    {
        for (var i = _moving.Count - 1; i >= 0; i--)
        {
            if (!_moving[i].Advance(seconds)) _moving.RemoveAt(i);
        }
    }

    // ---- Layout ----

    public void Layout()
    {
        // Placing children can change the layout of nodes below them; a few rounds are always enough.
        for (var round = 0; round < 4 && _laidOut != Version; round++)
        {
            _laidOut = Version;
            foreach (var canvas in Sorted)
                if (canvas.IsRoot) Layout(canvas.Node, canvas.Size);
        }
        _laidOut = Version;
    }

    public void LayoutNow(Node node)
    {
        var root = node;
        while (root.Parent is { } parent) root = parent;
        for (var round = 0; round < 4; round++)
        {
            var before = Version;
            Layout(root, root.Rect.Size);
            if (before == Version) return;
        }
    }

    private static void Layout(Node node, Vector2 size)
    {
        if (node.Layout is { Enabled: true } group) group.ArrangeIn(size);
        var children = node.ChildList;
        for (var i = 0; i < children.Count; i++)
        {
            var child = children[i];
            if (!child.ActiveSelf) continue;
            var rect = child.Rect;
            if (child.Layout is { Enabled: true } own) own.Fit(rect, size);
            Layout(child, rect.SizeIn(size));
        }
    }

    // ---- Drawing ----

    /// <summary>The canvases that are drawn on their own and not as part of another one, from back to front.</summary>
    public List<Canvas> Shown
    {
        get
        {
            _shown.Clear();
            foreach (var canvas in CollectionsMarshal.AsSpan(Sort()))
                if (canvas.Running && (canvas.IsRoot || canvas.OwnOrder) && !HiddenAbove(canvas.Node)) _shown.Add(canvas);
            return _shown;
        }
    }

    private readonly List<Canvas> _shown = [];

    /// <param name="part">
    /// The part of the screen to draw, in pixels; null for all of it. For a
    /// part, call <see cref="Damage.Find"/> first, which computes the area of each node.
    /// </param>
    public void Draw(World world, SKCanvas target, SKRect? part = null)
    {
        _part = part;
        foreach (var canvas in Shown)
        {
            if (part is { } only && !Damage.Touches(canvas.Node.Covers, only)) continue;
            target.Save();
            if (canvas.IsRoot)
            {
                target.Scale(canvas.Scale);
                DrawContent(world, target, canvas.Node, canvas.Size);
            }
            else
            {
                target.Concat(ToSkia(canvas.Node.Rect.Matrix));
                DrawContent(world, target, canvas.Node, canvas.Node.Rect.Size);
            }
            target.Restore();
        }
        _part = null;
    }

    private SKRect? _part;

    internal static bool HiddenAbove(Node node)
    {
        for (var above = node.Parent; above != null; above = above.Parent)
            if (above.Canvas is { Enabled: false }) return true;
        return false;
    }

    internal const float Unseen = .002f;

    internal static float Opacity(Node node) => node.Rect.Fade * (node.Group is { Enabled: true } group ? group.Alpha : 1);

    private void DrawNode(World world, SKCanvas target, Node node, Vector2 parentSize)
    {
        if (node.Canvas is { } canvas && (!canvas.Enabled || canvas.OwnOrder)) return;
        if (_part is { } part && !Damage.Touches(node.Covers, part)) return;
        var rect = node.Rect;
        var alpha = Opacity(node);
        if (alpha <= Unseen) return;

        var bounds = rect.Place(parentSize);
        var size = new Vector2(bounds.Width, bounds.Height);
        target.Save();
        if (!rect.IsPlain) target.Concat(ToSkia(rect.LocalMatrix(bounds)));
        else
        {
            var corner = new SKPoint(bounds.Left + rect.Shift.X, bounds.Top - rect.Shift.Y);
            if (rect.Smooth) corner = rect.Smoothed(corner, world.Clock);
            target.Translate(corner.X, corner.Y);
        }

        // Shadows reach beyond a node's rectangle, so only nodes that are far outside the drawn area are skipped.
        var leaf = node.ChildList.Count == 0;
        var reach = SKRect.Inflate(new(0, 0, size.X, size.Y), 80, 80);
        if (!(leaf || node.Clip is { Enabled: true }) || !target.QuickReject(reach))
        {
            if (alpha < 0.998f)
            {
                using var paint = new SKPaint { Color = SKColors.White.WithAlpha((byte)(alpha * 255 + 0.5f)) };
                // Each layer needs a texture of its own on the graphics card, so keep it as small as possible.
                if (_part != null) target.SaveLayer(target.TotalMatrix.Invert().MapRect(node.Covers), paint);
                else if (leaf) target.SaveLayer(reach, paint);
                else target.SaveLayer(paint);
            }
            DrawContent(world, target, node, size);
            if (alpha < 0.998f) target.Restore();
        }
        target.Restore();
    }

    private void DrawContent(World world, SKCanvas target, Node node, Vector2 size)
    {
        var area = new SKRect(0, 0, size.X, size.Y);

        // If a graphic transforms the canvas without restoring it, that also applies to its children: labels move down with their pressed button.
        if (node.FirstGraphic != null)
        {
            var components = node.ComponentList;
            for (var i = 0; i < components.Count; i++)
                if (components[i] is Graphic { Enabled: true } graphic) graphic.DrawSafely(target, area);
        }

        var children = node.ChildList;
        if (children.Count == 0) return;
        var clip = node.Clip is { Enabled: true } cut ? cut : null;
        if (clip != null)
        {
            target.Save();
            var cutTo = clip.Area(size);
            if (clip.Radius > 0)
            {
                using var round = new SKRoundRect(cutTo, clip.Radius);
                target.ClipRoundRect(round, antialias: true);
            }
            else target.ClipRect(cutTo);
        }
        for (var i = 0; i < children.Count; i++)
            if (children[i].ActiveSelf) DrawNode(world, target, children[i], size);
        if (clip != null) target.Restore();
    }

    private static SKMatrix ToSkia(in Matrix3x2 m) => new(m.M11, m.M21, m.M31, m.M12, m.M22, m.M32, 0, 0, 1);

    // ---- Pointer ----

    /// <summary>The front-most node that catches a touch at a point in pixels, y down.</summary>
    public Node? Hit(Vector2 point)
    {
        var canvases = Sorted;
        for (var i = canvases.Count - 1; i >= 0; i--)
        {
            var canvas = canvases[i];
            if (!canvas.Running || (!canvas.IsRoot && !canvas.OwnOrder) || HiddenAbove(canvas.Node)) continue;
            if (!TakesTouches(canvas.Node.Parent)) continue;
            if (Hit(canvas.Node, point, root: true) is { } hit) return hit;
        }
        return null;
    }

    private static bool TakesTouches(Node? node)
    {
        for (; node != null; node = node.Parent)
        {
            if (node.Group is not { Enabled: true } group) continue;
            if (!group.CatchesTouches) return false;
            if (group.IgnoresParents) return true;
        }
        return true;
    }

    private static Node? Hit(Node node, Vector2 point, bool root, bool caught = true)
    {
        if (!node.ActiveSelf) return null;
        if (!root && (node.Canvas is { } canvas && (!canvas.Enabled || canvas.OwnOrder) || Opacity(node) <= Unseen)) return null;
        if (node.Group is { Enabled: true } group) caught = group.CatchesTouches && (caught || group.IgnoresParents);
        bool inside = false, seen = true;
        if (Matrix3x2.Invert(node.Rect.Matrix, out var inverse))
        {
            var at = Vector2.Transform(point, inverse);
            var size = node.Rect.Size;
            inside = at.X >= 0 && at.Y >= 0 && at.X < size.X && at.Y < size.Y;
            if (node.Clip is { Enabled: true } clip) seen = clip.Area(size).Contains(at.X, at.Y);
        }
        if (!seen) return null;
        for (var i = node.ChildList.Count - 1; i >= 0; i--)
            if (Hit(node.ChildList[i], point, root: false, caught) is { } hit) return hit;
        return inside && caught && Catches(node) ? node : null;
    }

    private static bool Catches(Node node)
    {
        foreach (var component in node.ComponentList)
            if (component is PointerTarget { Enabled: true } or Graphic { Enabled: true, CatchesTouches: true }) return true;
        return false;
    }
}
