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
    private Vector2 _anchorMin = new(0.5f), _anchorMax = new(0.5f), _pivot = new(0.5f), _position, _sizeDelta = new(100);
    private Vector2 _shift, _zoom = Vector2.One;
    private float _turn, _fade = 1;

    // The area that a layout group has given to this rectangle, from the parent's top left corner, y down.
    private bool _placed;
    private SKRect _place;

    private long _sizeVersion = -1, _matrixVersion = -1;
    private Vector2 _size;
    private Matrix3x2 _matrix;

    internal Rect(Node node) => _node = node;

    internal bool HasWidth, HasHeight;
    internal float FitWidth = float.NaN, FitHeight = float.NaN;

    public Vector2 AnchorMin { get => _anchorMin; set => Set(ref _anchorMin, value); }
    public Vector2 AnchorMax { get => _anchorMax; set => Set(ref _anchorMax, value); }
    public Vector2 Pivot { get => _pivot; set => Set(ref _pivot, value); }

    /// <summary>The distance from the anchors to the pivot in canvas units, y up.</summary>
    public Vector2 Position { get => _position; set => Set(ref _position, value); }

    /// <summary>How much larger the rectangle is than the area between its anchors. If the anchors are at the same point, this is its size.</summary>
    public Vector2 SizeDelta
    {
        get => _sizeDelta;
        set
        {
            HasWidth = _anchorMin.X == _anchorMax.X;
            HasHeight = _anchorMin.Y == _anchorMax.Y;
            Set(ref _sizeDelta, value);
        }
    }

    /// <summary>
    /// Moves the drawn node without changing the layout; y points up. Meant for animations,
    /// like <see cref="Scale"/>, <see cref="Rotation"/> and <see cref="Fade"/>.
    /// </summary>
    public Vector2 Shift { get => _shift; set => SetPicture(ref _shift, value); }

    public Vector2 Scale { get => _zoom; set => SetPicture(ref _zoom, value); }

    /// <summary>The rotation round the pivot, in degrees anticlockwise.</summary>
    public float Rotation { get => _turn; set => SetPicture(ref _turn, value); }

    /// <summary>The opacity of this node and all below it, from 0 to 1. It is multiplied by that of their canvas groups.</summary>
    public float Fade { get => _fade; set => SetPicture(ref _fade, value); }

    /// <summary>Whether the node's motion is smoothed between logic frames. Meant for nodes that move in every frame.</summary>
    public bool Smooth { get; set; }

    public float Width { get => Size.X; set { HasWidth = true; Stretch(0, value); } }
    public float Height { get => Size.Y; set { HasHeight = true; Stretch(1, value); } }

    /// <summary>The current size. Inside a layout group, it is only updated by the next layout (see <see cref="Rebuild"/>).</summary>
    public Vector2 Size
    {
        get
        {
            var version = World.Current.Canvases.Version;
            if (_sizeVersion == version) return _size;
            _size = SizeIn(_placed || _node.Parent == null ? default : ParentSize);
            _sizeVersion = version;
            return _size;
        }
        set
        {
            Width = value.X;
            Height = value.Y;
        }
    }

    private Vector2 ParentSize => _node.Parent is { } parent ? parent.Rect.Size : default;

    private void Stretch(int axis, float size)
    {
        var delta = _sizeDelta;
        delta[axis] = size - (_anchorMax[axis] - _anchorMin[axis]) * (_node.Parent == null ? 0 : ParentSize[axis]);
        Set(ref _sizeDelta, delta);
    }

    // ---- Placing, measured from the parent's edges ----

    /// <summary>Fills the parent, except for the margins.</summary>
    public Rect Fill(float left = 0, float top = 0, float right = 0, float bottom = 0) =>
        Anchor(0, 0, 1, 1, 0.5f, 0.5f, (left - right) / 2, (bottom - top) / 2, -left - right, -top - bottom);

    public Rect TopLeft(float x, float y, float width, float height) =>
        Anchor(0, 1, 0, 1, 0, 1, x, -y, width, height);

    public Rect TopRight(float right, float y, float width, float height) =>
        Anchor(1, 1, 1, 1, 1, 1, -right, -y, width, height);

    public Rect BottomLeft(float x, float bottom, float width, float height) =>
        Anchor(0, 0, 0, 0, 0, 0, x, bottom, width, height);

    public Rect BottomRight(float right, float bottom, float width, float height) =>
        Anchor(1, 0, 1, 0, 1, 0, -right, bottom, width, height);

    /// <summary>Places the rectangle in the middle of the parent, moved right by x and down by y.</summary>
    public Rect Centre(float width, float height, float x = 0, float y = 0) =>
        Anchor(0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, x, -y, width, height);

    /// <summary>Places the rectangle at the middle of the parent's left edge.</summary>
    public Rect LeftCentre(float x, float width, float height, float y = 0) =>
        Anchor(0, 0.5f, 0, 0.5f, 0, 0.5f, x, -y, width, height);

    /// <summary>Places the rectangle along the parent's top edge, as wide as the parent except for the margins.</summary>
    public Rect AlongTop(float height, float y = 0, float left = 0, float right = 0) =>
        Anchor(0, 1, 1, 1, 0.5f, 1, (left - right) / 2, -y, -left - right, height);

    public Rect AlongBottom(float height, float bottom = 0, float left = 0, float right = 0) =>
        Anchor(0, 0, 1, 0, 0.5f, 0, (left - right) / 2, bottom, -left - right, height);

    public Rect AlongLeft(float width, float x = 0, float top = 0, float bottom = 0) =>
        Anchor(0, 0, 0, 1, 0, 0.5f, x, (bottom - top) / 2, width, -top - bottom);

    public Rect AlongRight(float width, float right = 0, float top = 0, float bottom = 0) =>
        Anchor(1, 0, 1, 1, 1, 0.5f, -right, (bottom - top) / 2, width, -top - bottom);

    private Rect Anchor(float minX, float minY, float maxX, float maxY, float pivotX, float pivotY, float x, float y,
        float width, float height)
    {
        var (before, hadWidth, hadHeight) = ((_anchorMin, _anchorMax, _pivot, _position, _sizeDelta), HasWidth, HasHeight);
        _anchorMin = new(minX, minY);
        _anchorMax = new(maxX, maxY);
        _pivot = new(pivotX, pivotY);
        _position = new(x, y);
        _sizeDelta = new(width, height);
        HasWidth = minX == maxX;
        HasHeight = minY == maxY;
        if (before != (_anchorMin, _anchorMax, _pivot, _position, _sizeDelta) || (hadWidth, hadHeight) != (HasWidth, HasHeight)) Touch();
        return this;
    }

    // ---- Position on screen and in other rectangles ----

    /// <summary>Writes the corners in screen pixels, y up from the lower edge: bottom left, top left, top right, bottom right.</summary>
    public void GetCorners(Span<Vector2> corners)
    {
        var size = Size;
        var matrix = Matrix;
        float height = World.Current.Height;
        corners[0] = Flip(Vector2.Transform(new(0, size.Y), matrix));
        corners[1] = Flip(Vector2.Transform(default, matrix));
        corners[2] = Flip(Vector2.Transform(new(size.X, 0), matrix));
        corners[3] = Flip(Vector2.Transform(size, matrix));

        Vector2 Flip(Vector2 point) => new(point.X, height - point.Y);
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
            var at = Vector2.Transform(new(_pivot.X * size.X, (1 - _pivot.Y) * size.Y), Matrix);
            return new(at.X, World.Current.Height - at.Y);
        }
        set
        {
            if (_node.Parent is not { } parent || !Matrix3x2.Invert(parent.Rect.Matrix, out var inverse)) return;
            var at = Vector2.Transform(new(value.X, World.Current.Height - value.Y), inverse);
            var size = parent.Rect.Size;
            var anchor = Vector2.Lerp(_anchorMin, _anchorMax, 0) + (_anchorMax - _anchorMin) * _pivot;
            Position = new Vector2(at.X, size.Y - at.Y) - anchor * size;
        }
    }

    /// <summary>Whether a screen point (in pixels, y up) lies inside the rectangle.</summary>
    public bool Contains(Vector2 screenPoint) =>
        ToLocal(screenPoint) is var at && at.X >= 0 && at.Y >= 0 && at.X <= Size.X && at.Y <= Size.Y;

    /// <summary>Converts a screen point (in pixels, y up) into this rectangle's units, from its top left corner, y down.</summary>
    public Vector2 ToLocal(Vector2 screenPoint) =>
        Matrix3x2.Invert(Matrix, out var inverse)
            ? Vector2.Transform(new(screenPoint.X, World.Current.Height - screenPoint.Y), inverse) : new(float.NaN);

    /// <summary>The area of another rectangle in this one's units, from its top left corner, y down.</summary>
    public SKRect PlaceOf(Rect other)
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
    public SKRect PlaceInParent => Place(_node.Parent == null ? default : ParentSize);

    /// <summary>Updates the layout that this rectangle belongs to now, instead of at the end of the frame.</summary>
    public void Rebuild() => World.Current.Canvases.LayoutNow(_node);

    /// <summary>The transform from this rectangle's units (from its top left corner, y down) to screen pixels (y down).</summary>
    internal Matrix3x2 Matrix
    {
        get
        {
            var version = World.Current.Canvases.Version;
            if (_matrixVersion == version) return _matrix;
            if (_node.Canvas is { IsRoot: true } canvas) _matrix = Matrix3x2.CreateScale(canvas.Scale);
            else if (_node.Parent is { } parent) _matrix = LocalMatrix(Place(parent.Rect.Size)) * parent.Rect.Matrix;
            else _matrix = LocalMatrix(Place(default));
            _matrixVersion = version;
            return _matrix;
        }
    }

    internal bool IsPlain => _turn == 0 && _zoom == Vector2.One;

    internal Matrix3x2 LocalMatrix(in SKRect bounds)
    {
        if (IsPlain) return Matrix3x2.CreateTranslation(bounds.Left + _shift.X, bounds.Top - _shift.Y);
        var pivot = new Vector2(_pivot.X * bounds.Width, (1 - _pivot.Y) * bounds.Height);
        return Matrix3x2.CreateTranslation(-pivot) * Matrix3x2.CreateScale(_zoom)
            * Matrix3x2.CreateRotation(-_turn * MathF.PI / 180)
            * Matrix3x2.CreateTranslation(pivot + new Vector2(bounds.Left + _shift.X, bounds.Top - _shift.Y));
    }

    internal Vector2 SizeIn(Vector2 parent)
    {
        if (_node.Canvas is { IsRoot: true } canvas) return canvas.Size;
        if (_placed) return new(_place.Width, _place.Height);
        var size = (_anchorMax - _anchorMin) * parent + _sizeDelta;
        if (!float.IsNaN(FitWidth)) size.X = FitWidth;
        if (!float.IsNaN(FitHeight)) size.Y = FitHeight;
        return size;
    }

    internal SKRect Place(Vector2 parent)
    {
        if (_placed) return _place;
        var size = SizeIn(parent);
        var pivot = (_anchorMin + (_anchorMax - _anchorMin) * _pivot) * parent + _position;
        var left = pivot.X - _pivot.X * size.X;
        var top = parent.Y - (pivot.Y + (1 - _pivot.Y) * size.Y);
        return new(left, top, left + size.X, top + size.Y);
    }

    internal void PlaceByGroup(float left, float top, float width, float height)
    {
        var bounds = new SKRect(left, top, left + width, top + height);
        if (_placed && _place == bounds) return;
        _placed = true;
        _place = bounds;
        World.Current.Canvases.Touch();
    }

    internal void LeaveGroup()
    {
        if (!_placed) return;
        _placed = false;
        World.Current.Canvases.Touch();
    }

    // ---- Changes ----

    private void Set(ref Vector2 field, Vector2 value)
    {
        if (field == value) return;
        field = value;
        Touch();
    }

    private void SetPicture<T>(ref T field, T value) where T : IEquatable<T>
    {
        if (field.Equals(value)) return;
        field = value;
        World.Current.Canvases.Touch();
    }

    private void Touch()
    {
        World.Current.Canvases.Touch();
        LayoutChanged(_node.Parent);
    }

    /// <summary>
    /// Marks the layout groups from this node upwards as changed, so that they
    /// place their children again. Call it when the size of a child has changed.
    /// </summary>
    internal static void LayoutChanged(Node? parent)
    {
        for (; parent?.Layout is { } group; parent = parent.Parent) group.Dirty = true;
    }

    // ---- Smooth motion ----

    private SKPoint _now, _before;
    private long _moved = -2;

    /// <summary>The position at which to draw the top left corner, smoothed between the last two logic frames.</summary>
    internal SKPoint Smoothed(SKPoint at, FrameClock clock)
    {
        if (_moved != clock.Frame)
        {
            _before = _moved == clock.Frame - 1 ? _now : at;
            _moved = clock.Frame;
        }
        _now = at;
        return new(_before.X + (at.X - _before.X) * clock.Blend, _before.Y + (at.Y - _before.Y) * clock.Blend);
    }
}
