using System.Numerics;

namespace Engine;

public enum Axis { Horizontal, Vertical }

/// <summary>
/// A slider for choosing a number. Setting <see cref="Value"/> raises
/// <see cref="Changed"/> if the value changes, also when code sets it.
/// </summary>
public sealed class Slider : Control
{
    private float _value;

    public override bool TakesDrags => true;

    public Signal<float> Changed { get; } = new();

    public float Min { get; set { field = value; Value = _value; } }
    public float Max { get; set { field = value; Value = _value; } } = 1;

    /// <summary>Whether only whole numbers can be chosen.</summary>
    public bool Whole { get; set; }

    public Axis Axis { get; set; }

    /// <summary>The distance that the middle of the knob keeps from both ends, in canvas units.</summary>
    public float Inset { get; set; }

    public float Value
    {
        get => _value;
        set => Set(value, raise: true);
    }

    /// <summary>The value's position between minimum and maximum, from 0 to 1.</summary>
    public float Normalized
    {
        get => Max > Min ? (_value - Min) / (Max - Min) : 0;
        set => Value = Min + (Max - Min) * Math.Clamp(value, 0, 1);
    }

    public void SetQuietly(float value) => Set(value, raise: false);

    private void Set(float value, bool raise)
    {
        value = Math.Clamp(Whole ? MathF.Round(value) : value, Min, Math.Max(Min, Max));
        if (float.IsNaN(value) || _value == value) return;
        _value = value;
        Repaint();
        if (raise) Changed.Raise(value);
    }

    protected internal override void OnPointerDown(PointerEvent pointer)
    {
        base.OnPointerDown(pointer);
        Follow(pointer.Position);
    }

    protected internal override void OnDrag(PointerEvent pointer) => Follow(pointer.Position);

    private void Follow(Vector2 point)
    {
        if (!AcceptsInput) return;
        var at = Node.Rect.ToLocal(point);
        var size = Node.Rect.Size;
        Normalized = Axis == Axis.Horizontal
            ? (at.X - Inset) / Math.Max(1, size.X - 2 * Inset)
            : 1 - (at.Y - Inset) / Math.Max(1, size.Y - 2 * Inset);
    }

    internal override void Key(Key key)
    {
        var step = Whole ? 1 : (Max - Min) / 20;
        if (key is Engine.Key.Right or Engine.Key.Up) Value += step;
        else if (key is Engine.Key.Left or Engine.Key.Down) Value -= step;
    }
}

/// <summary>Shows and sets the position of a scroll view: 1 is the top, or the right end of a horizontal one.</summary>
public sealed class Scrollbar : Control
{
    private float _value = 1, _size = 1;

    public override bool TakesDrags => true;

    public Signal<float> Changed { get; } = new();
    public Axis Axis { get; set; } = Axis.Vertical;

    public float Value
    {
        get => _value;
        set
        {
            value = Math.Clamp(value, 0, 1);
            if (float.IsNaN(value) || _value == value) return;
            _value = value;
            Repaint();
            Changed.Raise(value);
        }
    }

    /// <summary>The length of the handle as a share of the bar, which shows how much of the content is in view.</summary>
    public float Size
    {
        get => _size;
        set
        {
            value = Math.Clamp(value, 0.05f, 1);
            if (_size == value) return;
            _size = value;
            Repaint();
        }
    }

    protected internal override void OnPointerDown(PointerEvent pointer)
    {
        base.OnPointerDown(pointer);
        Follow(pointer.Position);
    }

    protected internal override void OnDrag(PointerEvent pointer) => Follow(pointer.Position);

    private void Follow(Vector2 point)
    {
        if (!AcceptsInput || _size >= 1) return;
        var at = Node.Rect.ToLocal(point);
        var share = Axis == Axis.Vertical ? 1 - at.Y / Node.Rect.Height : at.X / Node.Rect.Width;
        Value = (share - _size / 2) / (1 - _size);
    }
}
