using System.Numerics;

namespace Engine;

/// <summary>
/// What the pointer does: its position, movement and wheel. Positions are in screen pixels, y up from the lower edge.
/// </summary>
public sealed class PointerEvent
{
    public Vector2 Position { get; internal set; }

    /// <summary>The movement since the last event, in pixels.</summary>
    public Vector2 Delta { get; internal set; }

    /// <summary>How far the mouse wheel was turned, in notches; up is positive.</summary>
    public float WheelNotches { get; internal set; }

    /// <summary>The node under the pointer when it was pressed.</summary>
    public Node? PressedNode { get; internal set; }
}

/// <summary>
/// Receives pointer events on its node and those below it. Each event goes to the nearest
/// target, at or above the node under the pointer, that accepts events of its kind.
/// </summary>
public abstract class PointerTarget : Component
{
    /// <summary>Whether this target receives presses and clicks.</summary>
    public virtual bool AcceptsClicks => true;
    public virtual bool AcceptsDrags => false;
    public virtual bool AcceptsScrolling => false;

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
