using System.Numerics;

namespace Engine;

/// <summary>
/// Scrolls its <see cref="Content"/> by drag, mouse wheel or code. The content is
/// anchored to the top left corner, and its <c>Rect.Position</c> is the scroll position.
/// Add a <see cref="ClippingArea"/> to the same node to hide what is outside the view.
/// </summary>
public sealed class ScrollView : PointerTarget
{
    private Vector2 _velocity, _remainingWheelDistance, _viewSize;
    private Node? _content;
    private bool _isDragging;
    private Vector2 _lastReportedPosition = new(float.NaN);
    private Scrollbar? _scrollbar;

    public override bool AcceptsClicks => false;
    public override bool AcceptsDrags => true;
    public override bool AcceptsScrolling => true;

    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;

    /// <summary>Whether the content keeps gliding after a flick.</summary>
    public bool HasInertia { get; set; } = true;

    /// <summary>
    /// How many seconds the content takes to spring back after it was dragged beyond its end; 0 stops it at the end.
    /// </summary>
    public float SpringBackSeconds { get; set; } = 0.1f;

    public float ScrollDistancePerNotch { get; set; } = 72;

    /// <summary>Raised after every movement, with the <see cref="NormalizedPosition"/>.</summary>
    public SubscribableEvent<Vector2> Changed { get; } = new();

    public bool IsDragging => _isDragging;

    /// <summary>
    /// The node that is scrolled, created on first use: as wide
    /// as the view in vertical lists, as high in horizontal ones.
    /// </summary>
    public Node Content
    {
        get
        {
            if (_content != null) return _content;
            _content = new Node("Content", Node);
            if (Vertical && !Horizontal)
                _content.Rect.PlaceAlongTop(0);
            else if (Horizontal && !Vertical)
                _content.Rect.PlaceAlongLeft(0);
            else
                _content.Rect.PlaceTopLeft(0, 0, 0, 0);
            SetupContentRect();
            return _content;
        }
        set
        {
            _content = value;
            SetupContentRect();
        }
    }

    private void SetupContentRect()
    {
        var rect = _content!.Rect;
        rect.IsInterpolatedBetweenFrames = true;
        if (Horizontal) rect.Pivot = new(0, rect.Pivot.Y);
        if (Vertical) rect.Pivot = new(rect.Pivot.X, 1);
    }

    public Scrollbar? Bar
    {
        get => _scrollbar;
        set
        {
            _scrollbar = value;
            if (value == null) return;
            value.Axis = Vertical ? Axis.Vertical : Axis.Horizontal;
            value.Changed.AddPermanent(share =>
            {
                if (MathF.Abs((Vertical ? NormalizedPosition.Y : NormalizedPosition.X) - share) < 1e-4f) return;
                _velocity = _remainingWheelDistance = default;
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
            var excessSize = Content.Rect.Size - Node.Rect.Size;
            return new(excessSize.X < 1 ? 0 : excessSize.X, excessSize.Y < 1 ? 0 : excessSize.Y);
        }
    }

    /// <summary>The scroll position from 0 to 1: x is 0 at the left end, y is 1 at the top.</summary>
    public Vector2 NormalizedPosition
    {
        get
        {
            var range = Range;
            var offset = Offset;
            return new(range.X > 0 ? offset.X / range.X : 0, range.Y > 0 ? 1 - offset.Y / range.Y : 1);
        }
        set
        {
            var range = Range;
            Offset = new(value.X * range.X, (1 - value.Y) * range.Y);
        }
    }

    public float NormalizedY
    {
        get => NormalizedPosition.Y;
        set => NormalizedPosition = new(NormalizedPosition.X, value);
    }
    public float NormalizedX
    {
        get => NormalizedPosition.X;
        set => NormalizedPosition = new(value, NormalizedPosition.Y);
    }

    /// <summary>The distance scrolled from the top left, in canvas units, y down.</summary>
    public Vector2 Offset
    {
        get
        {
            var position = Content.Rect.Position;
            return new(Horizontal ? -position.X : 0, Vertical ? position.Y : 0);
        }
        set
        {
            var position = Content.Rect.Position;
            Content.Rect.Position = new(Horizontal ? -value.X : position.X, Vertical ? value.Y : position.Y);
        }
    }

    public void StopMovement() => _velocity = _remainingWheelDistance = default;

    /// <summary>Scrolls just far enough to bring a node of the content into view.</summary>
    public void Show(Node node, float margin = 16)
    {
        Content.Rect.UpdateLayout();
        var nodePosition = GetPositionInContent(node);
        var size = node.Rect.Size;
        var view = Node.Rect.Size;
        var to = Offset;
        to.X = Math.Clamp(to.X, nodePosition.X + size.X + margin - view.X,
            Math.Max(nodePosition.X - margin, nodePosition.X + size.X + margin - view.X));
        to.Y = Math.Clamp(to.Y, nodePosition.Y + size.Y + margin - view.Y,
            Math.Max(nodePosition.Y - margin, nodePosition.Y + size.Y + margin - view.Y));
        StopMovement();
        Offset = Vector2.Clamp(to, default, Range);
    }

    /// <summary>A node's upper left corner, relative to that of the content.</summary>
    private Vector2 GetPositionInContent(Node node)
    {
        var corner = Vector2.Zero;
        for (var current = node; current != null && current != Content; current = current.Parent)
            corner += new Vector2(current.Rect.AreaInParent.Left, current.Rect.AreaInParent.Top);
        return corner;
    }

    /// <summary>
    /// Called when the view's size has changed. If a switched-on toggle was in view before, it stays in view.
    /// </summary>
    private void OnViewResized()
    {
        var (previousSize, now) = (_viewSize, Node.Rect.Size);
        _viewSize = now;
        if ((now.X < previousSize.X || now.Y < previousSize.Y)
            && Content.GetAllBelow<Toggle>(shouldIncludeInactive: false)
                .Find(toggle => toggle.On && WasInView(toggle.Node)) is { } selectedToggle)
            Show(selectedToggle.Node);

        bool WasInView(Node node)
        {
            var nodeMiddle = GetPositionInContent(node) + node.Rect.Size / 2 - Offset;
            return nodeMiddle.X >= 0 && nodeMiddle.Y >= 0 && nodeMiddle.X < previousSize.X
                && nodeMiddle.Y < previousSize.Y;
        }
    }

    protected internal override void OnDragStart(PointerEvent pointer)
    {
        _isDragging = true;
        StopMovement();
    }

    protected internal override void OnDrag(PointerEvent pointer)
    {
        var scale = Node.FindInSelfOrAncestors<Canvas>()?.Scale ?? 1;
        var by = new Vector2(-pointer.Delta.X, pointer.Delta.Y) / scale;
        var range = Range;
        var from = Offset;
        var to = from + new Vector2(ReduceDragBeyondEnd(from.X, by.X, range.X),
            ReduceDragBeyondEnd(from.Y, by.Y, range.Y));
        Offset = SpringBackSeconds > 0 ? to : Vector2.Clamp(to, default, range);
        _dragDistance += by;

        // Beyond the end, the content follows the pointer less and less.
        static float ReduceDragBeyondEnd(float position, float by, float range)
        {
            var distanceBeyondEnd = position < 0 ? -position : position > range ? position - range : 0;
            return by / (1 + distanceBeyondEnd / 40);
        }
    }

    private Vector2 _dragDistance;

    protected internal override void OnDragEnd(PointerEvent pointer)
    {
        _isDragging = false;
        // A flick may last only a frame or two, so include the last frame in the
        // speed. If the pointer slowed down in this frame, keep the earlier speed.
        var previousVelocity = _velocity;
        MeasureDragSpeed();
        if (!HasInertia)
            _velocity = default;
        else if (previousVelocity.LengthSquared() > _velocity.LengthSquared()) _velocity = previousVelocity;
    }

    /// <summary>
    /// Measures the speed of the drag. It is averaged, so that a slow end of the movement doesn't stop a flick.
    /// </summary>
    private void MeasureDragSpeed()
    {
        var seconds = Math.Max(Clock.RealDelta, 1e-4f);
        _velocity = Vector2.Lerp(_velocity, new Vector2(-_dragDistance.X, _dragDistance.Y) / seconds,
            1 - MathF.Pow(0.5f, seconds * 30));
        _dragDistance = default;
    }

    protected internal override void OnDeactivate()
    {
        _isDragging = false;
        StopMovement();
    }

    protected internal override void OnScroll(PointerEvent pointer)
    {
        _velocity = default;
        if (Vertical)
            _remainingWheelDistance.Y -= pointer.WheelNotches * ScrollDistancePerNotch;
        else
            _remainingWheelDistance.X -= pointer.WheelNotches * ScrollDistancePerNotch;
    }

    private Vector2 Direction => Vertical ? Vector2.UnitY : Vector2.UnitX;

    internal bool CanScroll => Running && Range * Direction != default;

    /// <summary>Scrolls almost as far as the view is long, or to one of the ends.</summary>
    internal void ScrollByKey(Key key)
    {
        var page = Node.Rect.Size * .9f;
        _velocity = default;
        _remainingWheelDistance = Direction * key switch
        {
            Key.PageUp => _remainingWheelDistance - page,
            Key.PageDown => _remainingWheelDistance + page,
            Key.Home => -Range,
            _ => Range,
        };
    }

    protected internal override void OnLateFrame()
    {
        if (_content == null) return;
        if (_viewSize != Node.Rect.Size) OnViewResized();
        var seconds = Math.Max(Clock.RealDelta, 1e-4f);
        var range = Range;
        var currentOffset = Offset;
        var to = currentOffset;
        if (_isDragging)
            MeasureDragSpeed();
        else
        {
            if (_velocity != default)
            {
                to += new Vector2(-_velocity.X, _velocity.Y) * seconds;
                _velocity *= MathF.Pow(0.135f, seconds);
                if (_velocity.LengthSquared() < 25) _velocity = default;
            }
            if (_remainingWheelDistance != default)
            {
                var step = _remainingWheelDistance * Math.Min(1, seconds * 12);
                if (_remainingWheelDistance.LengthSquared() < 1) step = _remainingWheelDistance;
                _remainingWheelDistance -= step;
                to += step;
                var clampedOffset = Vector2.Clamp(to, default, range);
                if (clampedOffset != to) _remainingWheelDistance = default;
                to = clampedOffset;
            }
            to = Return(to, range, seconds);
        }
        if (to != currentOffset) Offset = to;
        ReportScroll(range);
    }

    private Vector2 Return(Vector2 position, Vector2 range, float seconds)
    {
        var clampedPosition = Vector2.Clamp(position, default, range);
        if (clampedPosition == position) return position;
        var offset = clampedPosition - position;
        if (SpringBackSeconds <= 0 || offset.LengthSquared() < 0.25f)
        {
            _velocity = default;
            return clampedPosition;
        }
        _velocity *= 0.5f;
        return position + offset * Math.Min(1, seconds / SpringBackSeconds * 1.2f);
    }

    private void ReportScroll(Vector2 range)
    {
        if (Bar != null)
        {
            var view = Node.Rect.Size;
            Bar.RelativeHandleLength =
                Vertical ? view.Y / Math.Max(1, view.Y + range.Y) : view.X / Math.Max(1, view.X + range.X);
        }
        var now = NormalizedPosition;
        if (now == _lastReportedPosition) return;
        _lastReportedPosition = now;
        if (Bar != null) Bar.Value = Vertical ? now.Y : now.X;
        Changed.Raise(now);
    }
}
