using System.Numerics;

namespace Engine;

public enum Key
{
    None, Escape, Enter, Tab, Space, Backspace, Delete, Left, Right, Up, Down, Home, End, PageUp, PageDown, Shift, Control, Alt,
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    KeypadMultiply,
}

/// <summary>Pointer, keys and gestures of this frame. Points are in screen pixels, y up from the lower edge.</summary>
public static class Input
{
    /// <summary>How far one notch of the mouse wheel changes <see cref="Pinch"/>, in pixels.</summary>
    public const float WheelPinch = 60;

    private static InputState State => World.Current.Input;

    public static Vector2 Pointer => State.Flip(State.Position);

    /// <summary>Whether the mouse button or a finger is held down.</summary>
    public static bool Down => State.Down;

    /// <summary>Whether the pointer was pressed in this frame; <see cref="Released"/> is whether it was released.</summary>
    public static bool Pressed => State.Pressed;
    public static bool Released => State.Released;

    /// <summary>Whether the current press began on the interface, and not on the 3D scene. Stays set until the pointer is released.</summary>
    public static bool PointerOverUI => State.OverInterface;

    /// <summary>How far the pointer has moved since the last frame while held down outside the interface, in pixels.</summary>
    public static Vector2 Drag => State.Drag;

    /// <summary>
    /// How far two fingers have moved apart in this frame, in pixels. The
    /// mouse wheel counts, too, unless the pointer is over the interface.
    /// </summary>
    public static float Pinch => State.Pinch;

    /// <summary>Where a short touch outside the interface has ended in this frame; null if none has.</summary>
    public static Vector2? Tap => State.Tap;

    /// <summary>Whether the back key was released in this frame and nothing has handled it yet.</summary>
    public static bool Back => State.Back;

    /// <summary>
    /// Marks the back key as handled, so that one press closes only one dialog or screen. Returns whether there was a press to handle.
    /// </summary>
    public static bool UseBack()
    {
        var was = State.Back;
        State.Back = false;
        return was;
    }

    public static bool Held(Key key) => State.Keys.Contains(key);

    /// <summary>Whether the key was pressed in this frame. False while the player is typing in a text field.</summary>
    public static bool WasPressed(Key key) => State.NewKeys.Contains(key) && State.Focus is not TextInput;

    /// <summary>The front-most interface node that catches touches at a screen point; null if there is none.</summary>
    public static Node? HitTest(Vector2 point) => World.Current.Canvases.Hit(State.Flip(point));

    /// <summary>Raised when the player operates a control with the pointer or a key, before the control reacts.</summary>
    public static event Action<Control>? Operated
    {
        add => State.Operated += value;
        remove => State.Operated -= value;
    }

    /// <summary>The control that has the keyboard focus; null if none has.</summary>
    public static Control? Focus
    {
        get => State.Focus;
        set => State.SetFocus(value);
    }
}

/// <summary>The parts of a window that input needs besides its events, such as the clipboard.</summary>
internal interface IInputDevice
{
    string Clipboard { get; set; }
    void Vibrate(float strength, float seconds);
}

internal sealed class InputState(World world)
{
    private const float DragStart = 8;

    /// <summary>
    /// For this many seconds after a click, another click at the same position is ignored if
    /// a different control has appeared there, because the player hasn't noticed that control
    /// yet. A long frame counts as a short one, because it shows nothing until its end.
    /// </summary>
    private const float Unread = .25f, LongestFrame = .05f;

    private readonly Queue<Event> _events = new();
    private readonly PointerEvent _pointer = new();
    private PointerTarget? _hovered, _pressed, _dragTarget;
    private Node? _pressedNode;
    private Vector2 _pressPosition, _last;
    private double _pressTime;
    private PointerTarget? _clicked;
    private Vector2 _clickPosition;
    private float _sinceClick = Unread;
    private bool _dragging;

    public readonly HashSet<Key> Keys = [], NewKeys = [];
    public Vector2 Position = new(-1), Drag;
    public Vector2? Tap;
    public bool Down, Pressed, Released, OverInterface, Back;
    public float Pinch;
    public Control? Focus;
    public Action<Control>? Operated;
    public IInputDevice? Device;
    public bool HasGamepad;
    public string OwnClipboard = "";

    public enum What { Move, Press, Release, Wheel, Pinch, KeyDown, KeyUp, Type }

    public readonly record struct Event(What What, Vector2 At = default, float Amount = 0, Key Key = default, string? Text = null);

    public Vector2 Flip(Vector2 point) => new(point.X, world.Height - point.Y);

    /// <summary>Queues an input event of the window for the next frame. Its position is in pixels, y down from the upper edge.</summary>
    public void Add(Event happened)
    {
        _events.Enqueue(happened);

        // Hovering is shown at once; presses are handled in the next frame.
        if (happened.What == What.Move)
        {
            Position = happened.At;
            UpdateHover();
        }
    }

    public void BeginFrame()
    {
        Drag = default;
        Pinch = 0;
        Tap = null;
        Pressed = Released = Back = false;
        NewKeys.Clear();
        _sinceClick += Math.Min(world.Clock.RealDelta, LongestFrame);
        while (_events.TryDequeue(out var next)) Handle(next);
        UpdateHover();
    }

    /// <summary>
    /// Resets <see cref="OverInterface"/> after a press. That waits until the end of the frame
    /// in which the pointer is released, because other code still reads it in that frame.
    /// </summary>
    public void EndFrame()
    {
        if (!Down) OverInterface = false;
    }

    private void Handle(in Event next)
    {
        // While the window still shows the previous page, ignore new clicks and keys: they aren't meant for the new page.
        if (world.IsPictureHeld && next.What is not (What.Move or What.Release or What.KeyUp)) return;
        switch (next.What)
        {
            case What.Move: Move(next.At); break;
            case What.Press: Press(next.At); break;
            case What.Release: Release(next.At); break;
            case What.Wheel: Wheel(next.Amount); break;
            case What.Pinch: Pinch += next.Amount; break;
            case What.Type:
                if (!string.IsNullOrWhiteSpace(next.Text)) FocusLoneField();
                Focus?.Type(next.Text!);
                break;
            case What.KeyDown: KeyDown(next.Key); break;
            case What.KeyUp:
                if (Keys.Remove(next.Key) && next.Key == Key.Escape && !_swallowEscape) Back = !world.IsPictureHeld;
                if (next.Key == Key.Escape) _swallowEscape = false;
                break;
        }
    }

    private bool _swallowEscape;

    private void KeyDown(Key key)
    {
        var repeated = !Keys.Add(key);
        if (!repeated) NewKeys.Add(key);
        if (key == Key.V && Keys.Contains(Key.Control)) FocusLoneField();
        if (key == Key.Tab && !repeated) FocusNext(Keys.Contains(Key.Shift));
        else if (key == Key.Escape && Focus is TextInput)
        {
            // This press of Escape only takes the focus from the text field.
            _swallowEscape = true;
            SetFocus(null);
        }
        else if (Focus is TextInput or Slider) Focus.Key(key);
        // The focused control must still be clickable: a dialog may now cover the button that opened it.
        else if (key is Key.Enter or Key.Space && !repeated && Focus is { } control && world.CanClick(control.Node)) control.Operate();
    }

    private PointerEvent At(Vector2 point)
    {
        var from = _last;
        _last = point;
        _pointer.Position = Flip(point);
        _pointer.Delta = new(point.X - from.X, from.Y - point.Y);
        _pointer.Pressed = _pressedNode;
        _pointer.Scroll = 0;
        return _pointer;
    }

    private void Move(Vector2 point)
    {
        Position = point;
        var pointer = At(point);
        if (!Down) return;
        if (!OverInterface) Drag += pointer.Delta;
        if (!_dragging)
        {
            if (IsAt(_pressPosition, point)) return;
            _dragging = true;
            _dragTarget = Above(_pressedNode, static target => target.TakesDrags);
            if (_dragTarget == null) return;

            // If a list or another target takes over the drag, the pressed control isn't clicked.
            if (_dragTarget != _pressed)
            {
                _pressed?.OnPointerUp(pointer);
                _pressed = null;
            }
            pointer.Delta = Flip(point) - Flip(_pressPosition);
            _dragTarget.OnDragStart(pointer);
        }
        if (_dragTarget is { Running: true }) _dragTarget.OnDrag(pointer);
    }

    /// <summary>Whether two points are close enough to count as the same place, because the pointer moves a little during a click.</summary>
    private bool IsAt(Vector2 position, Vector2 point) => Vector2.Distance(position, point) < DragStart * Math.Max(1, world.Height / 720f);

    private void Press(Vector2 point)
    {
        if (Down) return;
        Position = _last = _pressPosition = point;
        Down = Pressed = true;
        _dragging = false;
        _pressTime = world.Clock.RealTime;
        _pressedNode = world.Canvases.Hit(point);
        OverInterface = _pressedNode != null;
        var hit = Above(_pressedNode, static target => target.TakesClicks);
        // If the first half of a double click has brought up another control at the same
        // place, ignore the second half: it could buy or delete something by accident.
        _pressed = hit == _clicked || _sinceClick >= Unread || !IsAt(_clickPosition, point) ? hit : null;
        if (Focus != null && Focus != hit) SetFocus(null);
        var pointer = At(point);
        _pressed?.OnPointerDown(pointer);

        // Pressing on a list that is still gliding stops it.
        if (Above(_pressedNode, static target => target.TakesDrags) is ScrollView view) view.StopMovement();
    }

    private void Release(Vector2 point)
    {
        if (!Down) return;
        if (point != Position) Move(point);
        Down = false;
        Released = true;
        var pointer = At(point);
        var pressed = _pressed;
        var drag = _dragTarget;
        _pressed = _dragTarget = null;
        if (pressed is { Running: true }) pressed.OnPointerUp(pointer);
        if (drag is { Running: true }) drag.OnDragEnd(pointer);
        if (!OverInterface)
        {
            if (!_dragging && world.Clock.RealTime - _pressTime < 0.4) Tap = Flip(point);
            return;
        }
        if (pressed is not { Running: true } || (drag != null && drag == pressed && pressed is not Control)) return;
        if (Above(world.Canvases.Hit(point), static target => target.TakesClicks) != pressed) return;
        (_clicked, _clickPosition, _sinceClick) = (pressed, point, 0);
        pressed.OnPointerClick(pointer);
    }

    private void Wheel(float notches)
    {
        var hit = world.Canvases.Hit(Position);
        if (Above(hit, static target => target.TakesScroll) is { } target)
        {
            var pointer = At(Position);
            pointer.Scroll = notches;
            target.OnScroll(pointer);
        }
        else if (hit == null) Pinch += notches * Input.WheelPinch;
    }

    private void UpdateHover()
    {
        var over = Down ? _pressed : Above(world.Canvases.Hit(Position), static target => target.TakesClicks);
        if (over == _hovered) return;
        if (_hovered.IsAlive()) _hovered.OnPointerExit();
        _hovered = over;
        over?.OnPointerEnter();
    }

    private static PointerTarget? Above(Node? node, Func<PointerTarget, bool> takes)
    {
        for (; node != null; node = node.Parent)
            foreach (var component in node.ComponentList)
                if (component is PointerTarget { Running: true } target && takes(target)) return target;
        return null;
    }

    // ---- Keyboard focus ----

    public void SetFocus(Control? control)
    {
        if (Focus == control) return;
        var before = Focus;
        Focus = control;
        before?.VisualState.Set(focus: false);
        (before as TextInput)?.FocusChanged(false);
        if (Focus != control || control == null) return;
        control.VisualState.Set(focus: true);
        (control as TextInput)?.FocusChanged(true);
    }

    /// <summary>When the player starts typing, gives the focus to the only text field on screen, so that he needn't click on it first.</summary>
    private void FocusLoneField()
    {
        if (Focus != null) return;
        var fields = world.Canvases.Sorted.Where(canvas => canvas.Running && canvas.IsRoot)
            .SelectMany(canvas => canvas.Node.Below<TextInput>(alsoInactive: false)).Where(field => field.AcceptsInput && world.CanClick(field.Node)).Take(2).ToArray();
        if (fields.Length != 1) return;
        SetFocus(fields[0]);
        fields[0].Key(Key.End);
    }

    /// <summary>
    /// Moves the focus to the next control that could be clicked, from front to back, and scrolls it into view. This is what Tab does.
    /// </summary>
    private void FocusNext(bool back)
    {
        var controls = Reachable();
        if (controls.Count == 0) return;
        var at = Focus == null ? -1 : controls.IndexOf(Focus);
        if (at < 0 && back) at = 0;
        var next = controls[(at + (back ? -1 : 1) + controls.Count) % controls.Count];
        SetFocus(next);
        ViewOf(next)?.Show(next.Node);
    }

    private List<Control> Reachable()
    {
        var controls = world.Canvases.Sorted.Where(canvas => canvas.Running && canvas.IsRoot).Reverse()
            .SelectMany(canvas => canvas.Node.Below<Control>(alsoInactive: false)).Where(control => control.AcceptsInput && control is not Scrollbar).ToList();
        var open = controls.Where(control => world.CanClick(control.Node)).ToHashSet();

        // Controls that are scrolled out of view can be reached, too, if another control in the same list can be clicked.
        var lists = open.Select(ViewOf).OfType<ScrollView>().ToHashSet();
        controls.RemoveAll(control => !open.Contains(control) && !(ViewOf(control) is { } list && lists.Contains(list)));
        return controls;
    }

    private static ScrollView? ViewOf(Control control) => control.Node.GetAbove<ScrollView>();
}
