using System.Numerics;

namespace Engine;

/// <summary>
/// Scrolls its <see cref="Content"/> by drag, mouse wheel or code. The content is anchored to the top left corner, and its
/// <c>Rect.Position</c> is the scroll position. Add a <see cref="Clip"/> to the same node to hide what is outside the view.
/// </summary>
public sealed class ScrollView : PointerTarget
{
    private Vector2 _velocity, _wheel, _view;
    private Node? _content;
    private bool _dragging;
    private Vector2 _lastReported = new(float.NaN);
    private Scrollbar? _bar;

    public override bool TakesClicks => false;
    public override bool TakesDrags => true;
    public override bool TakesScroll => true;

    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;

    /// <summary>Whether the content keeps gliding after a flick.</summary>
    public bool Inertia { get; set; } = true;

    /// <summary>How many seconds the content takes to spring back after it was dragged beyond its end; 0 stops it at the end.</summary>
    public float Elasticity { get; set; } = 0.1f;

    public float WheelStep { get; set; } = 72;

    /// <summary>Raised after every movement, with the <see cref="NormalizedPosition"/>.</summary>
    public Signal<Vector2> Changed { get; } = new();

    public bool Dragging => _dragging;

    /// <summary>The node that is scrolled, created on first use: as wide as the view in vertical lists, as high in horizontal ones.</summary>
    public Node Content
    {
        get
        {
            if (_content != null) return _content;
            _content = new Node("Content", Node);
            if (Vertical && !Horizontal) _content.Rect.AlongTop(0);
            else if (Horizontal && !Vertical) _content.Rect.AlongLeft(0);
            else _content.Rect.TopLeft(0, 0, 0, 0);
            Hang();
            return _content;
        }
        set
        {
            _content = value;
            Hang();
        }
    }

    private void Hang()
    {
        var rect = _content!.Rect;
        rect.Smooth = true;
        if (Horizontal) rect.Pivot = new(0, rect.Pivot.Y);
        if (Vertical) rect.Pivot = new(rect.Pivot.X, 1);
    }

    public Scrollbar? Bar
    {
        get => _bar;
        set
        {
            _bar = value;
            if (value == null) return;
            value.Axis = Vertical ? Axis.Vertical : Axis.Horizontal;
            value.Changed.AddPermanent(share =>
            {
                if (MathF.Abs((Vertical ? NormalizedPosition.Y : NormalizedPosition.X) - share) < 1e-4f) return;
                _velocity = _wheel = default;
                NormalizedPosition = Vertical ? new(NormalizedPosition.X, share) : new(share, NormalizedPosition.Y);
            });
        }
    }

    /// <summary>
    /// How much larger the content is than the view, which is how far it can scroll.
    /// Less than a unit is ignored, because it comes from rounding to whole pixels.
    /// </summary>
    public Vector2 Range
    {
        get
        {
            var beyond = Content.Rect.Size - Node.Rect.Size;
            return new(beyond.X < 1 ? 0 : beyond.X, beyond.Y < 1 ? 0 : beyond.Y);
        }
    }

    /// <summary>The scroll position from 0 to 1: x is 0 at the left end, y is 1 at the top.</summary>
    public Vector2 NormalizedPosition
    {
        get
        {
            var range = Range;
            var at = Offset;
            return new(range.X > 0 ? at.X / range.X : 0, range.Y > 0 ? 1 - at.Y / range.Y : 1);
        }
        set
        {
            var range = Range;
            Offset = new(value.X * range.X, (1 - value.Y) * range.Y);
        }
    }

    public float NormalizedY { get => NormalizedPosition.Y; set => NormalizedPosition = new(NormalizedPosition.X, value); }
    public float NormalizedX { get => NormalizedPosition.X; set => NormalizedPosition = new(value, NormalizedPosition.Y); }

    /// <summary>The distance scrolled from the top left, in canvas units, y down.</summary>
    public Vector2 Offset
    {
        get
        {
            var at = Content.Rect.Position;
            return new(Horizontal ? -at.X : 0, Vertical ? at.Y : 0);
        }
        set
        {
            var at = Content.Rect.Position;
            Content.Rect.Position = new(Horizontal ? -value.X : at.X, Vertical ? value.Y : at.Y);
        }
    }

    public void StopMovement() => _velocity = _wheel = default;

    /// <summary>Scrolls just far enough to bring a node of the content into view.</summary>
    public void Show(Node node, float margin = 16)
    {
        Content.Rect.Rebuild();
        var (at, size, view) = (PlaceOf(node), node.Rect.Size, Node.Rect.Size);
        var to = Offset;
        to.X = Math.Clamp(to.X, at.X + size.X + margin - view.X, Math.Max(at.X - margin, at.X + size.X + margin - view.X));
        to.Y = Math.Clamp(to.Y, at.Y + size.Y + margin - view.Y, Math.Max(at.Y - margin, at.Y + size.Y + margin - view.Y));
        StopMovement();
        Offset = Vector2.Clamp(to, default, Range);
    }

    /// <summary>A node's upper left corner, relative to that of the content.</summary>
    private Vector2 PlaceOf(Node node)
    {
        var corner = Vector2.Zero;
        for (var at = node; at != null && at != Content; at = at.Parent) corner += new Vector2(at.Rect.PlaceInParent.Left, at.Rect.PlaceInParent.Top);
        return corner;
    }

    /// <summary>Called when the view's size has changed. If a switched-on toggle was in view before, it stays in view.</summary>
    private void FollowSize()
    {
        var (before, now) = (_view, Node.Rect.Size);
        _view = now;
        if ((now.X < before.X || now.Y < before.Y) && Content.Below<Toggle>(alsoInactive: false).Find(toggle => toggle.On && WasSeen(toggle.Node)) is { } chosen) Show(chosen.Node);

        bool WasSeen(Node node)
        {
            var middle = PlaceOf(node) + node.Rect.Size / 2 - Offset;
            return middle.X >= 0 && middle.Y >= 0 && middle.X < before.X && middle.Y < before.Y;
        }
    }

    protected internal override void OnDragStart(PointerEvent pointer)
    {
        _dragging = true;
        StopMovement();
    }

    protected internal override void OnDrag(PointerEvent pointer)
    {
        var scale = Node.GetAbove<Canvas>()?.Scale ?? 1;
        var by = new Vector2(-pointer.Delta.X, pointer.Delta.Y) / scale;
        var range = Range;
        var from = Offset;
        var to = from + new Vector2(Pull(from.X, by.X, range.X), Pull(from.Y, by.Y, range.Y));
        Offset = Elasticity > 0 ? to : Vector2.Clamp(to, default, range);
        _dragged += by;

        // Beyond the end, the content follows the pointer less and less.
        static float Pull(float at, float by, float range)
        {
            var beyond = at < 0 ? -at : at > range ? at - range : 0;
            return by / (1 + beyond / 40);
        }
    }

    private Vector2 _dragged;

    protected internal override void OnDragEnd(PointerEvent pointer)
    {
        _dragging = false;
        // On a slow machine a flick lasts only a frame or two, so measure the last frame, too, unless the pointer slowed down in it.
        var before = _velocity;
        Measure();
        if (!Inertia) _velocity = default;
        else if (before.LengthSquared() > _velocity.LengthSquared()) _velocity = before;
    }

    /// <summary>Measures the speed of the drag. It is averaged, so that a slow end of the movement doesn't stop a flick.</summary>
    private void Measure()
    {
        var seconds = Math.Max(Clock.RealDelta, 1e-4f);
        _velocity = Vector2.Lerp(_velocity, new Vector2(-_dragged.X, _dragged.Y) / seconds, 1 - MathF.Pow(0.5f, seconds * 30));
        _dragged = default;
    }

    protected internal override void OnDeactivate()
    {
        _dragging = false;
        StopMovement();
    }

    protected internal override void OnScroll(PointerEvent pointer)
    {
        _velocity = default;
        if (Vertical) _wheel.Y -= pointer.Scroll * WheelStep;
        else _wheel.X -= pointer.Scroll * WheelStep;
    }

    protected internal override void OnLateFrame()
    {
        if (_content == null) return;
        if (_view != Node.Rect.Size) FollowSize();
        var seconds = Math.Max(Clock.RealDelta, 1e-4f);
        var range = Range;
        var at = Offset;
        var to = at;
        if (_dragging) Measure();
        else
        {
            if (_velocity != default)
            {
                to += new Vector2(-_velocity.X, _velocity.Y) * seconds;
                _velocity *= MathF.Pow(0.135f, seconds);
                if (_velocity.LengthSquared() < 25) _velocity = default;
            }
            if (_wheel != default)
            {
                var step = _wheel * Math.Min(1, seconds * 12);
                if (_wheel.LengthSquared() < 1) step = _wheel;
                _wheel -= step;
                to += step;
                var inside = Vector2.Clamp(to, default, range);
                if (inside != to) _wheel = default;
                to = inside;
            }
            to = Return(to, range, seconds);
        }
        if (to != at) Offset = to;
        ReportScroll(range);
    }

    private Vector2 Return(Vector2 at, Vector2 range, float seconds)
    {
        var inside = Vector2.Clamp(at, default, range);
        if (inside == at) return at;
        var offset = inside - at;
        if (Elasticity <= 0 || offset.LengthSquared() < 0.25f)
        {
            _velocity = default;
            return inside;
        }
        _velocity *= 0.5f;
        return at + offset * Math.Min(1, seconds / Elasticity * 1.2f);
    }

    private void ReportScroll(Vector2 range)
    {
        if (Bar != null)
        {
            var view = Node.Rect.Size;
            Bar.Size = Vertical ? view.Y / Math.Max(1, view.Y + range.Y) : view.X / Math.Max(1, view.X + range.X);
        }
        var now = NormalizedPosition;
        if (now == _lastReported) return;
        _lastReported = now;
        if (Bar != null) Bar.Value = Vertical ? now.Y : now.X;
        Changed.Raise(now);
    }
}
