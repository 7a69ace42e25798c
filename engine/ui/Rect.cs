using System.Numerics;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The rectangle of an interface node. Anchors are shares of the parent's size, y up; <see cref="Position"/>
/// is the distance from the anchor to the pivot. The placing methods below are easier to use, because they
/// measure from the parent's edges. Setting a value that hasn't changed costs nothing.
/// </summary>
public sealed class Rect
{
    private readonly Node _node;
    private Vector2 _anchorMin = new(0.5f),
        _anchorMax = new(0.5f),
        _pivot = new(0.5f),
        _position,
        _sizeBeyondAnchors = new(100);
    private Vector2 _shift, _scale = Vector2.One;
    private float _rotation, _opacity = 1;

    // The area that a layout group has given to this rectangle, from the parent's top left corner, y down.
    private bool _isPlacedByLayoutGroup;
    private SKRect _areaFromLayoutGroup;

    private long _cachedSizeVersion = -1, _cachedMatrixVersion = -1;
    private Vector2 _size;
    private Matrix3x2 _matrixToScreen;

    internal Rect(Node node) => _node = node;

    internal bool HasFixedWidth, HasFixedHeight;
    internal float ContentWidth = float.NaN, ContentHeight = float.NaN;

    public Vector2 AnchorMin { get => _anchorMin; set => Set(ref _anchorMin, value); }
    public Vector2 AnchorMax { get => _anchorMax; set => Set(ref _anchorMax, value); }
    public Vector2 Pivot { get => _pivot; set => Set(ref _pivot, value); }

    /// <summary>The distance from the anchors to the pivot in canvas units, y up.</summary>
    public Vector2 Position { get => _position; set => Set(ref _position, value); }

    /// <summary>
    /// How much larger the rectangle is than the area between its
    /// anchors. If the anchors are at the same point, this is its size.
    /// </summary>
    public Vector2 SizeBeyondAnchors
    {
        get => _sizeBeyondAnchors;
        set
        {
            HasFixedWidth = _anchorMin.X == _anchorMax.X;
            HasFixedHeight = _anchorMin.Y == _anchorMax.Y;
            Set(ref _sizeBeyondAnchors, value);
        }
    }

    /// <summary>
    /// Moves the drawn node without changing the layout; y points up. Meant for animations,
    /// like <see cref="Scale"/>, <see cref="Rotation"/> and <see cref="Opacity"/>.
    /// </summary>
    public Vector2 Shift { get => _shift; set => SetAndRedraw(ref _shift, value); }

    public Vector2 Scale { get => _scale; set => SetAndRedraw(ref _scale, value); }

    /// <summary>The rotation round the pivot, in degrees anticlockwise.</summary>
    public float Rotation { get => _rotation; set => SetAndRedraw(ref _rotation, value); }

    /// <summary>
    /// The opacity of this node and all below it, from 0 to 1. It is multiplied by that of their canvas groups.
    /// </summary>
    public float Opacity { get => _opacity; set => SetAndRedraw(ref _opacity, value); }

    /// <summary>
    /// Whether the node's motion is smoothed between logic frames. Meant for nodes that move in every frame.
    /// </summary>
    public bool IsInterpolatedBetweenFrames { get; set; }

    public float Width
    {
        get => Size.X;
        set
        {
            HasFixedWidth = true;
            SetSizeAlongAxis(0, value);
        }
    }
    public float Height
    {
        get => Size.Y;
        set
        {
            HasFixedHeight = true;
            SetSizeAlongAxis(1, value);
        }
    }

    /// <summary>
    /// The current size. Inside a layout group, it is only updated by the next layout (see <see cref="UpdateLayout"/>).
    /// </summary>
    public Vector2 Size
    {
        get
        {
            var version = World.Current.Canvases.LayoutChangeCount;
            if (_cachedSizeVersion == version) return _size;
            _size = ComputeSize(_isPlacedByLayoutGroup || _node.Parent == null ? default : ParentSize);
            _cachedSizeVersion = version;
            return _size;
        }
        set
        {
            Width = value.X;
            Height = value.Y;
        }
    }

    private Vector2 ParentSize => _node.Parent is { } parent ? parent.Rect.Size : default;

    private void SetSizeAlongAxis(int axis, float size)
    {
        var delta = _sizeBeyondAnchors;
        delta[axis] = size - (_anchorMax[axis] - _anchorMin[axis]) * (_node.Parent == null ? 0 : ParentSize[axis]);
        Set(ref _sizeBeyondAnchors, delta);
    }

    /// <summary>Fills the parent, except for the margins.</summary>
    public Rect Fill(float leftMargin = 0, float topMargin = 0, float rightMargin = 0, float bottomMargin = 0) =>
        SetAnchors(0, 0, 1, 1, 0.5f, 0.5f, (leftMargin - rightMargin) / 2, (bottomMargin - topMargin) / 2,
            -leftMargin - rightMargin, -topMargin - bottomMargin);

    public Rect PlaceTopLeft(float x, float y, float width, float height) =>
        SetAnchors(0, 1, 0, 1, 0, 1, x, -y, width, height);

    public Rect PlaceTopRight(float rightMargin, float y, float width, float height) =>
        SetAnchors(1, 1, 1, 1, 1, 1, -rightMargin, -y, width, height);

    public Rect PlaceBottomLeft(float x, float bottomMargin, float width, float height) =>
        SetAnchors(0, 0, 0, 0, 0, 0, x, bottomMargin, width, height);

    public Rect PlaceBottomRight(float rightMargin, float bottomMargin, float width, float height) =>
        SetAnchors(1, 0, 1, 0, 1, 0, -rightMargin, bottomMargin, width, height);

    /// <summary>Places the rectangle in the middle of the parent, moved right by x and down by y.</summary>
    public Rect PlaceInCentre(float width, float height, float x = 0, float y = 0) =>
        SetAnchors(0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, x, -y, width, height);

    /// <summary>Places the rectangle at the middle of the parent's left edge.</summary>
    public Rect PlaceLeftCentre(float x, float width, float height, float y = 0) =>
        SetAnchors(0, 0.5f, 0, 0.5f, 0, 0.5f, x, -y, width, height);

    /// <summary>
    /// Places the rectangle along the parent's top edge, as wide as the parent except for the margins.
    /// </summary>
    public Rect PlaceAlongTop(float height, float y = 0, float leftMargin = 0, float rightMargin = 0) =>
        SetAnchors(0, 1, 1, 1, 0.5f, 1, (leftMargin - rightMargin) / 2, -y, -leftMargin - rightMargin, height);

    public Rect PlaceAlongBottom(float height, float bottomMargin = 0, float leftMargin = 0, float rightMargin = 0) =>
        SetAnchors(0, 0, 1, 0, 0.5f, 0, (leftMargin - rightMargin) / 2, bottomMargin, -leftMargin - rightMargin,
            height);

    public Rect PlaceAlongLeft(float width, float x = 0, float topMargin = 0, float bottomMargin = 0) =>
        SetAnchors(0, 0, 0, 1, 0, 0.5f, x, (bottomMargin - topMargin) / 2, width, -topMargin - bottomMargin);

    public Rect PlaceAlongRight(float width, float rightMargin = 0, float topMargin = 0, float bottomMargin = 0) =>
        SetAnchors(1, 0, 1, 1, 1, 0.5f, -rightMargin, (bottomMargin - topMargin) / 2, width, -topMargin - bottomMargin);

    private Rect SetAnchors(float minX, float minY, float maxX, float maxY, float pivotX, float pivotY, float x,
        float y, float width, float height)
    {
        var previousLayout = (_anchorMin, _anchorMax, _pivot, _position, _sizeBeyondAnchors);
        var hadFixedWidth = HasFixedWidth;
        var hadFixedHeight = HasFixedHeight;
        _anchorMin = new(minX, minY);
        _anchorMax = new(maxX, maxY);
        _pivot = new(pivotX, pivotY);
        _position = new(x, y);
        _sizeBeyondAnchors = new(width, height);
        HasFixedWidth = minX == maxX;
        HasFixedHeight = minY == maxY;
        if (previousLayout != (_anchorMin, _anchorMax, _pivot, _position, _sizeBeyondAnchors)
            || (hadFixedWidth, hadFixedHeight) != (HasFixedWidth, HasFixedHeight))
            MarkLayoutChanged();
        return this;
    }

    /// <summary>
    /// Writes the corners in screen pixels, y up from the lower edge: bottom left, top left, top right, bottom right.
    /// </summary>
    public void GetCorners(Span<Vector2> corners)
    {
        var size = Size;
        var matrix = MatrixToScreen;
        float height = World.Current.Height;
        corners[0] = FlipY(Vector2.Transform(new(0, size.Y), matrix));
        corners[1] = FlipY(Vector2.Transform(default, matrix));
        corners[2] = FlipY(Vector2.Transform(new(size.X, 0), matrix));
        corners[3] = FlipY(Vector2.Transform(size, matrix));

        Vector2 FlipY(Vector2 point) => new(point.X, height - point.Y);
    }

    /// <summary>The middle of the rectangle in screen pixels, y up.</summary>
    public Vector2 Middle
    {
        get
        {
            Span<Vector2> corners = stackalloc Vector2[4];
            GetCorners(corners);
            return (corners[0] + corners[2]) / 2;
        }
    }

    /// <summary>The pivot's position in screen pixels, y up. Setting it moves the rectangle.</summary>
    public Vector2 ScreenPosition
    {
        get
        {
            var size = Size;
            var pivotPosition = Vector2.Transform(new(_pivot.X * size.X, (1 - _pivot.Y) * size.Y), MatrixToScreen);
            return new(pivotPosition.X, World.Current.Height - pivotPosition.Y);
        }
        set
        {
            if (_node.Parent is not { } parent || !Matrix3x2.Invert(parent.Rect.MatrixToScreen, out var inverseMatrix))
                return;
            var pivotPosition = Vector2.Transform(new(value.X, World.Current.Height - value.Y), inverseMatrix);
            var size = parent.Rect.Size;
            var anchor = Vector2.Lerp(_anchorMin, _anchorMax, 0) + (_anchorMax - _anchorMin) * _pivot;
            Position = new Vector2(pivotPosition.X, size.Y - pivotPosition.Y) - anchor * size;
        }
    }

    /// <summary>Whether a screen point (in pixels, y up) lies inside the rectangle.</summary>
    public bool Contains(Vector2 screenPoint) =>
        ToLocal(screenPoint) is var localPoint && localPoint.X >= 0 && localPoint.Y >= 0 && localPoint.X <= Size.X
        && localPoint.Y <= Size.Y;

    /// <summary>
    /// Converts a screen point (in pixels, y up) into this rectangle's units, from its top left corner, y down.
    /// </summary>
    public Vector2 ToLocal(Vector2 screenPoint) =>
        Matrix3x2.Invert(MatrixToScreen, out var inverseMatrix)
            ? Vector2.Transform(new(screenPoint.X, World.Current.Height - screenPoint.Y), inverseMatrix)
            : new(float.NaN);

    /// <summary>
    /// The area that another rectangle covers, in the units of this rectangle,
    /// and measured from the top left corner of this rectangle, y down.
    /// </summary>
    public SKRect ConvertToLocalArea(Rect other)
    {
        Span<Vector2> corners = stackalloc Vector2[4];
        other.GetCorners(corners);
        var (from, to) = (ToLocal(corners[1]), ToLocal(corners[3]));
        return new(from.X, from.Y, to.X, to.Y);
    }

    /// <summary>
    /// This rectangle's area in its parent, from the parent's top left corner,
    /// y down. Shift, scale and rotation by animations aren't included.
    /// </summary>
    public SKRect AreaInParent => ComputeArea(_node.Parent == null ? default : ParentSize);

    /// <summary>
    /// Immediately updates the layout that this rectangle belongs to. Otherwise that happens at the end of the frame.
    /// </summary>
    public void UpdateLayout() => World.Current.Canvases.LayoutNow(_node);

    /// <summary>
    /// The transform from this rectangle's units (from its top left corner, y down) to screen pixels (y down).
    /// </summary>
    internal Matrix3x2 MatrixToScreen
    {
        get
        {
            var version = World.Current.Canvases.LayoutChangeCount;
            if (_cachedMatrixVersion == version) return _matrixToScreen;
            if (_node.Canvas is { IsRoot: true } canvas)
                _matrixToScreen = Matrix3x2.CreateScale(canvas.Scale);
            else if (_node.Parent is { } parent)
                _matrixToScreen = GetMatrixInParent(ComputeArea(parent.Rect.Size)) * parent.Rect.MatrixToScreen;
            else
                _matrixToScreen = GetMatrixInParent(ComputeArea(default));
            _cachedMatrixVersion = version;
            return _matrixToScreen;
        }
    }

    internal bool HasNoScaleOrRotation => _rotation == 0 && _scale == Vector2.One;

    internal Matrix3x2 GetMatrixInParent(in SKRect bounds)
    {
        if (HasNoScaleOrRotation) return Matrix3x2.CreateTranslation(bounds.Left + _shift.X, bounds.Top - _shift.Y);
        var pivot = new Vector2(_pivot.X * bounds.Width, (1 - _pivot.Y) * bounds.Height);
        return Matrix3x2.CreateTranslation(-pivot) * Matrix3x2.CreateScale(_scale)
            * Matrix3x2.CreateRotation(-_rotation * MathF.PI / 180)
            * Matrix3x2.CreateTranslation(pivot + new Vector2(bounds.Left + _shift.X, bounds.Top - _shift.Y));
    }

    internal Vector2 ComputeSize(Vector2 parent)
    {
        if (_node.Canvas is { IsRoot: true } canvas) return canvas.Size;
        if (_isPlacedByLayoutGroup) return new(_areaFromLayoutGroup.Width, _areaFromLayoutGroup.Height);
        var size = (_anchorMax - _anchorMin) * parent + _sizeBeyondAnchors;
        if (!float.IsNaN(ContentWidth)) size.X = ContentWidth;
        if (!float.IsNaN(ContentHeight)) size.Y = ContentHeight;
        return size;
    }

    internal SKRect ComputeArea(Vector2 parent)
    {
        if (_isPlacedByLayoutGroup) return _areaFromLayoutGroup;
        var size = ComputeSize(parent);
        var pivot = (_anchorMin + (_anchorMax - _anchorMin) * _pivot) * parent + _position;
        var left = pivot.X - _pivot.X * size.X;
        var top = parent.Y - (pivot.Y + (1 - _pivot.Y) * size.Y);
        return new(left, top, left + size.X, top + size.Y);
    }

    internal void SetAreaFromLayoutGroup(float left, float top, float width, float height)
    {
        var bounds = new SKRect(left, top, left + width, top + height);
        if (_isPlacedByLayoutGroup && _areaFromLayoutGroup == bounds) return;
        _isPlacedByLayoutGroup = true;
        _areaFromLayoutGroup = bounds;
        World.Current.Canvases.MarkLayoutChanged();
    }

    internal void LeaveGroup()
    {
        if (!_isPlacedByLayoutGroup) return;
        _isPlacedByLayoutGroup = false;
        World.Current.Canvases.MarkLayoutChanged();
    }

    private void Set(ref Vector2 field, Vector2 value)
    {
        if (field == value) return;
        field = value;
        MarkLayoutChanged();
    }

    private void SetAndRedraw<T>(ref T field, T value) where T : IEquatable<T>
    {
        if (field.Equals(value)) return;
        field = value;
        World.Current.Canvases.MarkLayoutChanged();
    }

    private void MarkLayoutChanged()
    {
        World.Current.Canvases.MarkLayoutChanged();
        MarkLayoutGroupsChanged(_node.Parent);
    }

    /// <summary>
    /// Marks the layout groups from this node upwards as changed, so that they
    /// place their children again. Call it when the size of a child has changed.
    /// </summary>
    internal static void MarkLayoutGroupsChanged(Node? parent)
    {
        for (; parent?.Layout is { } group; parent = parent.Parent) group.NeedsArranging = true;
    }

    private SKPoint _topLeftInCurrentFrame, _topLeftInPreviousFrame;
    private long _lastTopLeftUpdateFrame = -2;

    /// <summary>
    /// The position at which to draw the top left corner, smoothed between the last two logic frames.
    /// </summary>
    internal SKPoint GetInterpolatedTopLeft(SKPoint corner, FrameClock clock)
    {
        if (_lastTopLeftUpdateFrame != clock.FrameNumber)
        {
            _topLeftInPreviousFrame =
                _lastTopLeftUpdateFrame == clock.FrameNumber - 1 ? _topLeftInCurrentFrame : corner;
            _lastTopLeftUpdateFrame = clock.FrameNumber;
        }
        _topLeftInCurrentFrame = corner;
        return new(_topLeftInPreviousFrame.X + (corner.X - _topLeftInPreviousFrame.X) * clock.InterpolationFactor,
            _topLeftInPreviousFrame.Y + (corner.Y - _topLeftInPreviousFrame.Y) * clock.InterpolationFactor);
    }
}
