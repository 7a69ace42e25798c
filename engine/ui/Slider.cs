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

    public override bool AcceptsDrags => true;

    public SubscribableEvent<float> Changed { get; } = new();

    public float Min
    {
        get;
        set
        {
            field = value;
            Value = _value;
        }
    }
    public float Max
    {
        get;
        set
        {
            field = value;
            Value = _value;
        }
    } = 1;

    /// <summary>Whether only whole numbers can be chosen.</summary>
    public bool HasWholeNumbersOnly { get; set; }

    public Axis Axis { get; set; }

    /// <summary>The distance that the middle of the knob keeps from both ends, in canvas units.</summary>
    public float EndMargin { get; set; }

    public float Value
    {
        get => _value;
        set => Set(value, shouldRaiseEvent: true);
    }

    /// <summary>The value's position between minimum and maximum, from 0 to 1.</summary>
    public float NormalizedValue
    {
        get => Max > Min ? (_value - Min) / (Max - Min) : 0;
        set => Value = Min + (Max - Min) * Math.Clamp(value, 0, 1);
    }

    public void SetWithoutEvent(float value) => Set(value, shouldRaiseEvent: false);

    private void Set(float value, bool shouldRaiseEvent)
    {
        value = Math.Clamp(HasWholeNumbersOnly ? MathF.Round(value) : value, Min, Math.Max(Min, Max));
        if (float.IsNaN(value) || _value == value) return;
        _value = value;
        Repaint();
        if (shouldRaiseEvent) Changed.Raise(value);
    }

    protected internal override void OnPointerDown(PointerEvent pointer)
    {
        base.OnPointerDown(pointer);
        MoveToPointer(pointer.Position);
    }

    protected internal override void OnDrag(PointerEvent pointer) => MoveToPointer(pointer.Position);

    private void MoveToPointer(Vector2 point)
    {
        if (!AcceptsInput) return;
        var localPoint = Node.Rect.ToLocal(point);
        var size = Node.Rect.Size;
        NormalizedValue = Axis == Axis.Horizontal
            ? (localPoint.X - EndMargin) / Math.Max(1, size.X - 2 * EndMargin)
            : 1 - (localPoint.Y - EndMargin) / Math.Max(1, size.Y - 2 * EndMargin);
    }

    internal override void Key(Key key)
    {
        var step = HasWholeNumbersOnly ? 1 : (Max - Min) / 20;
        if (key is Engine.Key.Right or Engine.Key.Up)
            Value += step;
        else if (key is Engine.Key.Left or Engine.Key.Down) Value -= step;
    }
}

/// <summary>
/// Shows and sets how far a scroll view is scrolled: 1 is the
/// top of a vertical view, or the right end of a horizontal one.
/// </summary>
public sealed class Scrollbar : Control
{
    private float _value = 1, _relativeHandleLength = 1;

    public override bool AcceptsDrags => true;

    public SubscribableEvent<float> Changed { get; } = new();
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

    /// <summary>
    /// The length of the handle as a share of the bar, which shows how much of the content is in view.
    /// </summary>
    public float RelativeHandleLength
    {
        get => _relativeHandleLength;
        set
        {
            value = Math.Clamp(value, 0.05f, 1);
            if (_relativeHandleLength == value) return;
            _relativeHandleLength = value;
            Repaint();
        }
    }

    protected internal override void OnPointerDown(PointerEvent pointer)
    {
        base.OnPointerDown(pointer);
        MoveToPointer(pointer.Position);
    }

    protected internal override void OnDrag(PointerEvent pointer) => MoveToPointer(pointer.Position);

    private void MoveToPointer(Vector2 point)
    {
        if (!AcceptsInput || _relativeHandleLength >= 1) return;
        var localPoint = Node.Rect.ToLocal(point);
        var share = Axis == Axis.Vertical ? 1 - localPoint.Y / Node.Rect.Height : localPoint.X / Node.Rect.Width;
        Value = (share - _relativeHandleLength / 2) / (1 - _relativeHandleLength);
    }
}
