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
    /// <summary>What one notch of the wheel counts as a pinch, in pixels of spread.</summary>
    public const float WheelPinch = 60;

    private static InputState State => World.Current.Input;

    public static Vector2 Pointer => State.Flip(State.Position);

    /// <summary>The pointer is held down.</summary>
    public static bool Down => State.Down;

    /// <summary>It went down, or up, in this frame.</summary>
    public static bool Pressed => State.Pressed;
    public static bool Released => State.Released;

    /// <summary>The press began on the interface; kept until the pointer is lifted.</summary>
    public static bool PointerOverUI => State.OverInterface;

    /// <summary>How far the pointer has moved since the last frame while held down outside the interface, in pixels.</summary>
    public static Vector2 Drag => State.Drag;

    /// <summary>Spread of two fingers, or the wheel, outside the interface's own scrolling.</summary>
    public static float Pinch => State.Pinch;

    /// <summary>Where a short touch outside the interface has ended in this frame; null if none has.</summary>
    public static Vector2? Tap => State.Tap;

    /// <summary>The back key was let go in this frame and nobody has used it up yet.</summary>
    public static bool Back => State.Back;

    /// <summary>Takes the back key, so that one press closes one thing.</summary>
    public static bool UseBack()
    {
        var was = State.Back;
        State.Back = false;
        return was;
    }

    public static bool Held(Key key) => State.Keys.Contains(key);

    /// <summary>The key went down in this frame, and no control has the keyboard.</summary>
    public static bool WasPressed(Key key) => State.NewKeys.Contains(key) && State.Focus is not TextInput;

    /// <summary>The front-most node that would catch a touch there.</summary>
    public static Node? HitTest(Vector2 point) => World.Current.Canvases.Hit(State.Flip(point));

    /// <summary>A person has operated a control, by pointer or by key; raised before the control acts.</summary>
    public static event Action<Control>? Operated
    {
        add => State.Operated += value;
        remove => State.Operated -= value;
    }

    /// <summary>The control that receives the keyboard.</summary>
    public static Control? Focus
    {
        get => State.Focus;
        set => State.SetFocus(value);
    }
}

/// <summary>What a window offers besides events.</summary>
internal interface IInputDevice
{
    string Clipboard { get; set; }
    void Vibrate(float strength, float seconds);
}

internal sealed class InputState(World world)
{
    private const float DragStart = 8;

    /// <summary>
    /// The seconds that a player needs to see what a click has brought up: until then, another click at the same
    /// place isn't meant for it. A long frame counts as a short one, because it shows nothing until its end.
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
    public int Vibrations;
    public string OwnClipboard = "";

    public enum What { Move, Press, Release, Wheel, Pinch, KeyDown, KeyUp, Type }

    public readonly record struct Event(What What, Vector2 At = default, float Amount = 0, Key Key = default, string? Text = null);

    public Vector2 Flip(Vector2 point) => new(point.X, world.Height - point.Y);

    /// <summary>Points arrive in pixels, y down, as windows give them.</summary>
    public void Add(Event happened)
    {
        _events.Enqueue(happened);

        // Controls show at once that the pointer is over them; what a press does waits for the frame.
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
    /// Forgets that a press began on the interface, but only at the end of the frame
    /// in which the pointer is lifted: in that frame, others still ask for it.
    /// </summary>
    public void EndFrame()
    {
        if (!Down) OverInterface = false;
    }

    private void Handle(in Event next)
    {
        // While the window still shows the last page, clicks and keys aren't meant for the new one.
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
            // Leaving a field is all that this press does.
            _swallowEscape = true;
            SetFocus(null);
        }
        else if (Focus is TextInput or Slider) Focus.Key(key);
        // A dialog may now lie in front of the button that opened it.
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

            // A drag that something else takes over, like a list, is no click.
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

    /// <summary>Whether two points count as the same place: a hand that presses moves a little.</summary>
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
        // A double click is meant for one control. If its first half has brought up
        // another one there, the second half is ignored: it would pay, or delete, unasked.
        _pressed = hit == _clicked || _sinceClick >= Unread || !IsAt(_clickPosition, point) ? hit : null;
        if (Focus != null && Focus != hit) SetFocus(null);
        var pointer = At(point);
        _pressed?.OnPointerDown(pointer);

        // A finger on a gliding list stops it.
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

    /// <summary>Where there is only one field to type in, nobody has to click on it first.</summary>
    private void FocusLoneField()
    {
        if (Focus != null) return;
        var fields = world.Canvases.Sorted.Where(canvas => canvas.Running && canvas.IsRoot)
            .SelectMany(canvas => canvas.Node.Below<TextInput>(alsoInactive: false)).Where(field => field.AcceptsInput && world.CanClick(field.Node)).Take(2).ToArray();
        if (fields.Length != 1) return;
        SetFocus(fields[0]);
        fields[0].Key(Key.End);
    }

    /// <summary>Tab goes through all that a pointer could reach, from the front to the back, and scrolls there.</summary>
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

        // What is scrolled out of sight counts as long as its list can be touched.
        var lists = open.Select(ViewOf).OfType<ScrollView>().ToHashSet();
        controls.RemoveAll(control => !open.Contains(control) && !(ViewOf(control) is { } list && lists.Contains(list)));
        return controls;
    }

    private static ScrollView? ViewOf(Control control) => control.Node.GetAbove<ScrollView>();
}
