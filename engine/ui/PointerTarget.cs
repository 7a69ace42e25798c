using System.Numerics;

namespace Engine;

/// <summary>Positions are in screen pixels, y up from the lower edge.</summary>
public sealed class PointerEvent
{
    public Vector2 Position { get; internal set; }

    /// <summary>Since the last event, in pixels.</summary>
    public Vector2 Delta { get; internal set; }

    /// <summary>Notches of the wheel, up is positive.</summary>
    public float Scroll { get; internal set; }

    /// <summary>What the pointer stood on when it went down.</summary>
    public Node? Pressed { get; internal set; }
}

/// <summary>
/// Hears the pointer on its node and below it. An event goes to the nearest target at or above what was hit that takes
/// events of its kind.
/// </summary>
public abstract class PointerTarget : Component
{
    /// <summary>Presses and clicks.</summary>
    public virtual bool TakesClicks => true;
    public virtual bool TakesDrags => false;
    public virtual bool TakesScroll => false;

    protected internal virtual void OnPointerEnter() { }
    protected internal virtual void OnPointerExit() { }
    protected internal virtual void OnPointerDown(PointerEvent pointer) { }
    protected internal virtual void OnPointerUp(PointerEvent pointer) { }
    protected internal virtual void OnPointerClick(PointerEvent pointer) { }
    protected internal virtual void OnDragStart(PointerEvent pointer) { }
    protected internal virtual void OnDrag(PointerEvent pointer) { }
    protected internal virtual void OnDragEnd(PointerEvent pointer) { }
    protected internal virtual void OnScroll(PointerEvent pointer) { }
}
