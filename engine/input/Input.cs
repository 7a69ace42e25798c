using System.Numerics;

namespace Engine;

public enum Key
{
    None, Escape, Enter, Tab, Space, Backspace, Delete, Left, Right, Up, Down, Home, End, PageUp, PageDown, Shift,
    Control, Alt, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Digit0, Digit1, Digit2,
    Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9, F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    KeypadMultiply,
}

/// <summary>Pointer, keys and gestures of this frame. Points are in screen pixels, y up from the lower edge.</summary>
public static class Input
{
    /// <summary>How far one notch of the mouse wheel changes <see cref="PinchDistance"/>, in pixels.</summary>
    public const float PinchPixelsPerWheelNotch = 60;

    private static InputState State => World.Current.Input;

    public static Vector2 PointerPosition => State.FlipY(State.Position);

    /// <summary>Whether the mouse button or a finger is held down.</summary>
    public static bool Down => State.Down;

    /// <summary>Whether the mouse button or a finger was pressed down in this frame.</summary>
    public static bool WasPointerPressed => State.WasPointerPressed;
    public static bool WasPointerReleased => State.WasPointerReleased;

    /// <summary>
    /// Whether the current press began on the interface, and not
    /// on the 3D scene. Stays set until the pointer is released.
    /// </summary>
    public static bool IsPressOnInterface => State.IsPressOnInterface;

    /// <summary>
    /// How far the pointer has moved since the last frame while held down outside the interface, in pixels.
    /// </summary>
    public static Vector2 DragDistance => State.DragDistance;

    /// <summary>
    /// How far two fingers have moved apart in this frame, in pixels. Turning the
    /// mouse wheel changes this value, too, unless the pointer is over the interface.
    /// </summary>
    public static float PinchDistance => State.PinchDistance;

    /// <summary>
    /// The position of a tap (a short touch or click) outside the
    /// interface that ended in this frame; null if there was none.
    /// </summary>
    public static Vector2? TapPosition => State.TapPosition;

    /// <summary>Whether the back key was released in this frame and nothing has handled it yet.</summary>
    public static bool Back => State.Back;

    /// <summary>
    /// Marks the back key as handled, so that one press closes only one
    /// dialog or screen. Returns whether there was a press to handle.
    /// </summary>
    public static bool ConsumeBackKeyPress()
    {
        var wasPressed = State.Back;
        State.Back = false;
        return wasPressed;
    }

    public static bool IsHeld(Key key) => State.Keys.Contains(key);

    /// <summary>Whether the key was pressed in this frame. False while the player is typing in a text field.</summary>
    public static bool WasPressed(Key key) =>
        State.NewlyPressedKeys.Contains(key) && State.FocusedControl is not TextInput;

    /// <summary>The front-most interface node that catches touches at a screen point; null if there is none.</summary>
    public static Node? FindNodeAt(Vector2 point) => World.Current.Canvases.FindTouchedNode(State.FlipY(point));

    /// <summary>
    /// Raised when the player operates a control with the pointer or a key, before the control reacts.
    /// </summary>
    public static event Action<Control>? ControlClicked
    {
        add => State.ControlClicked += value;
        remove => State.ControlClicked -= value;
    }

    /// <summary>The control that has the keyboard focus; null if none has.</summary>
    public static Control? FocusedControl
    {
        get => State.FocusedControl;
        set => State.SetFocus(value);
    }
}

/// <summary>Gives access to the clipboard, and to the vibration of the gamepad.</summary>
internal interface IInputDevice
{
    string Clipboard { get; set; }
    void Vibrate(float strength, float seconds);
}

internal sealed class InputState(World world)
{
    private const float MinDragDistance = 8;

    /// <summary>
    /// In seconds: how long a control that has just come into view ignores the Enter key, and clicks in the place of
    /// the previous click. The player hasn't noticed it yet, and could pay for something although he only means to
    /// press the previous control twice. Some people take this long for a double click.
    /// </summary>
    private const float SecondsUntilNewControlClickable = .45f;

    /// <summary>
    /// In seconds: a frame that takes longer only counts as this long in <see cref="VisibleTime"/>.
    /// </summary>
    private const float MaxFrameSeconds = .05f;

    private readonly Queue<Event> _events = new();
    private readonly PointerEvent _pointerEvent = new();
    private PointerTarget? _hoveredTarget, _pressedTarget, _draggedTarget;
    private Node? _pressedNode;
    private Vector2 _pressPosition, _lastPosition;
    private double _pressStartTime;
    private PointerTarget? _clickedTarget;
    private Vector2 _clickPosition = new(float.NegativeInfinity);
    private double _clickTime;
    private Control? _keyPressedControl;
    private double _keyPressTime, _pageChangeTime;
    private bool _isDragging;

    /// <summary>
    /// The seconds since the start in which the player could see changes. This clock stands still while the window
    /// shows the previous page, and a long frame counts as <see cref="MaxFrameSeconds"/>.
    /// </summary>
    public double VisibleTime { get; private set; }

    public readonly HashSet<Key> Keys = [], NewlyPressedKeys = [];
    public Vector2 Position = new(-1), DragDistance;
    public Vector2? TapPosition;
    public bool Down, WasPointerPressed, WasPointerReleased, IsPressOnInterface, Back;
    public float PinchDistance;
    public Control? FocusedControl;

    /// <summary>The control that has the focus, or had it last; null if none has had it on this page.</summary>
    public Control? LastFocusedControl;

    public Action<Control>? ControlClicked;
    public IInputDevice? Device;
    public bool HasGamepad;
    public string LocalClipboard = "";

    public enum EventKind { Move, Press, Release, Wheel, Pinch, KeyDown, KeyUp, Type }

    public readonly record struct Event(
        EventKind Kind,
        Vector2 At = default,
        float Amount = 0,
        Key Key = default,
        string? Text = null);

    public Vector2 FlipY(Vector2 point) => new(point.X, world.Height - point.Y);

    /// <summary>
    /// Queues an input event of the window for the next frame. Its position is in pixels, y down from the upper edge.
    /// </summary>
    public void Add(Event inputEvent)
    {
        _events.Enqueue(inputEvent);

        // Hovering is shown at once; presses are handled in the next frame.
        if (inputEvent.Kind == EventKind.Move)
        {
            Position = inputEvent.At;
            UpdateHover();
        }
    }

    public void BeginFrame()
    {
        DragDistance = default;
        PinchDistance = 0;
        TapPosition = null;
        WasPointerPressed = WasPointerReleased = Back = false;
        NewlyPressedKeys.Clear();
        if (!world.IsDisplayFrozen) VisibleTime += Math.Min(world.Clock.RealDelta, MaxFrameSeconds);
        while (_events.TryDequeue(out var next)) HandleEvent(next);
        UpdateHover();
    }

    /// <summary>
    /// Resets <see cref="IsPressOnInterface"/> after a press, but only at the end of the frame in
    /// which the pointer was released, because other code still reads the value in that frame.
    /// </summary>
    public void EndFrame()
    {
        if (!Down) IsPressOnInterface = false;
    }

    private void HandleEvent(in Event next)
    {
        // While the window still shows the previous page, ignore
        // new clicks and keys: they aren't meant for the new page.
        if (world.IsDisplayFrozen && next.Kind is not (EventKind.Move or EventKind.Release or EventKind.KeyUp)) return;
        switch (next.Kind)
        {
            case EventKind.Move:
                MovePointer(next.At);
                break;
            case EventKind.Press:
                Press(next.At);
                break;
            case EventKind.Release:
                Release(next.At);
                break;
            case EventKind.Wheel:
                HandleWheel(next.Amount);
                break;
            case EventKind.Pinch:
                PinchDistance += next.Amount;
                break;
            case EventKind.Type:
                if (!string.IsNullOrWhiteSpace(next.Text)) FocusTextFieldIfOnlyOne();
                OperableFocusedControl?.Type(next.Text!);
                break;
            case EventKind.KeyDown:
                HandleKeyDown(next.Key);
                break;
            case EventKind.KeyUp:
                if (Keys.Remove(next.Key) && next.Key == Key.Escape && !_shouldIgnoreEscape)
                    Back = !world.IsDisplayFrozen;
                if (next.Key == Key.Escape) _shouldIgnoreEscape = false;
                break;
        }
    }

    private bool _shouldIgnoreEscape;

    /// <summary>
    /// The control with the focus. Null if a click couldn't operate it either, because
    /// it is disabled or a dialog has opened over it: then keys aren't meant for it.
    /// </summary>
    private Control? OperableFocusedControl =>
        FocusedControl is { AcceptsInput: true } control && world.CanClick(control.Node) ? control : null;

    private void HandleKeyDown(Key key)
    {
        var isRepeated = !Keys.Add(key);
        // While one of these keys is held, it only acts once, because another page may have opened meanwhile.
        if (isRepeated && key is Key.Enter or Key.Space) return;
        if (!isRepeated) NewlyPressedKeys.Add(key);
        if (key == Key.Backspace || (key == Key.V && Keys.Contains(Key.Control))) FocusTextFieldIfOnlyOne();
        var focusedControl = OperableFocusedControl;
        if (key == Key.Tab)
            FocusNext(Keys.Contains(Key.Shift));
        else if (key == Key.Escape && focusedControl is TextInput)
        {
            // This press of Escape only takes the focus from the text field. It must not close the page, too.
            _shouldIgnoreEscape = true;
            SetFocus(null);
        }
        else if (focusedControl is Slider || (focusedControl is TextInput && key != Key.Enter))
            focusedControl.Key(key);
        else if (key is Key.Enter or Key.Space && focusedControl != null)
        {
            // Enter chooses an answer, and pressed again confirms it, instead of taking the choice back.
            var isChosenAnswer = focusedControl is Toggle { On: true, Group: not null };
            PressUnlessTooSoon((key == Key.Enter && isChosenAnswer ? FindOnlyAnswer() : null) ?? focusedControl);
        }
        else if (key == Key.Enter && FindOnlyAnswer() is { } button)
            PressUnlessTooSoon(button);
        else if (key is Key.PageUp or Key.PageDown or Key.Home or Key.End && FindListForKeys() is { } list)
        {
            list.ScrollByKey(key);
            // A key that scrolls a list doesn't also move the camera.
            Keys.Remove(key);
        }
    }

    /// <summary>Presses a control for a key, unless the player can't have noticed yet what it does now.</summary>
    private void PressUnlessTooSoon(Control control)
    {
        if (IsTooSoonToPress(control, _keyPressedControl, _keyPressTime)) return;
        _keyPressedControl = control;
        _keyPressTime = VisibleTime;
        // In a text field, Enter submits the text. A press would only give it the focus.
        if (control is TextInput)
            control.Key(Key.Enter);
        else
            control.HandlePlayerPress();
    }

    /// <summary>
    /// Whether the player can't have noticed yet that a target has come into view, or that his last press has switched
    /// it. He only means to press the previous target twice, and could pay for something or take his choice back.
    /// </summary>
    private bool IsTooSoonToPress(PointerTarget? target, PointerTarget? lastPressedTarget, double lastPressTime)
    {
        var appearanceTime = (target as Control)?.AppearanceTime ?? 0;
        if (target == lastPressedTarget && appearanceTime < lastPressTime)
            // The second half of a double click doesn't take back what the first half has done.
            return IsRecent(lastPressTime)
                && target is Toggle { Group: null or { CanAllBeOff: true } } or Button { IsSwitch: true };
        return IsRecent(appearanceTime) || IsRecent(lastPressTime) || IsRecent(_pageChangeTime);
    }

    private bool IsRecent(double time) => VisibleTime - time < SecondsUntilNewControlClickable;

    /// <summary>Call when another page opens or a dialog closes.</summary>
    public void OnPageChanged()
    {
        _pageChangeTime = VisibleTime;
        // On the new page, the Tab key begins with the first control.
        LastFocusedControl = null;
    }

    /// <summary>
    /// Finds the list that the page keys scroll: that of the focused control, the one under the pointer, or else the
    /// largest one in view. Null if the middle of the window shows a 3D scene, because these keys may move its camera.
    /// </summary>
    private ScrollView? FindListForKeys()
    {
        if (OperableFocusedControl is { } control && FindScrollView(control) is { CanScroll: true } focusedList)
            return focusedList;
        if (world.Canvases.FindTouchedNode(Position)?.FindInSelfOrAncestors<ScrollView>() is
            { CanScroll: true } hoveredList)
            return hoveredList;
        if (world.ActiveSceneComponents.Cameras.Count > 0
            && world.Canvases.FindTouchedNode(new(world.Width / 2f, world.Height / 2f)) == null)
            return null;
        return world.Canvases.SortedCanvases.Where(canvas => canvas.Running && canvas.IsRoot)
            .SelectMany(canvas => canvas.Node.GetAllBelow<ScrollView>(shouldIncludeInactive: false))
            .Where(list => list.CanScroll && world.CanClick(list.Node))
            .MaxBy(list => list.Node.Rect.Width * list.Node.Rect.Height);
    }

    /// <summary>
    /// Finds the button that Enter presses without the focus: the main one, such as
    /// "Continue" below some news. Null if there are other buttons to choose from.
    /// </summary>
    private Button? FindOnlyAnswer()
    {
        var buttons = FindReachableControls().OfType<Button>()
            .Where(button => button.EnterKeyRole != EnterKeyRole.Ignored).ToArray();
        return buttons is [{ EnterKeyRole: EnterKeyRole.Main } button] && world.CanClick(button.Node) ? button : null;
    }

    private PointerEvent At(Vector2 point)
    {
        var from = _lastPosition;
        _lastPosition = point;
        _pointerEvent.Position = FlipY(point);
        _pointerEvent.Delta = new(point.X - from.X, from.Y - point.Y);
        _pointerEvent.PressedNode = _pressedNode;
        _pointerEvent.WheelNotches = 0;
        return _pointerEvent;
    }

    private void MovePointer(Vector2 point)
    {
        Position = point;
        var pointerEvent = At(point);
        if (!Down) return;
        if (!IsPressOnInterface) DragDistance += pointerEvent.Delta;
        if (!_isDragging)
        {
            if (IsSamePosition(_pressPosition, point)) return;
            _isDragging = true;
            _draggedTarget = FindOwnOrAncestorTarget(_pressedNode, static target => target.AcceptsDrags);
            if (_draggedTarget == null) return;

            // If a list or another target takes over the drag, the pressed control isn't clicked.
            if (_draggedTarget != _pressedTarget)
            {
                _pressedTarget?.OnPointerUp(pointerEvent);
                _pressedTarget = null;
            }
            pointerEvent.Delta = FlipY(point) - FlipY(_pressPosition);
            _draggedTarget.OnDragStart(pointerEvent);
        }
        if (_draggedTarget is { Running: true }) _draggedTarget.OnDrag(pointerEvent);
    }

    /// <summary>
    /// Whether two points are so close that they count as the same
    /// position, because the pointer moves a little during a click.
    /// </summary>
    private bool IsSamePosition(Vector2 position, Vector2 point) =>
        Vector2.Distance(position, point) < MinDragDistance * Math.Max(1, world.Height / 720f);

    private void Press(Vector2 point)
    {
        if (Down) return;
        Position = _lastPosition = _pressPosition = point;
        Down = WasPointerPressed = true;
        _isDragging = false;
        _pressStartTime = world.Clock.RealTime;
        _pressedNode = world.Canvases.FindTouchedNode(point);
        IsPressOnInterface = _pressedNode != null;
        var hit = FindOwnOrAncestorTarget(_pressedNode, static target => target.AcceptsClicks);
        _pressedTarget = IsMeantForPreviousTarget(hit, point) ? null : hit;
        if (FocusedControl != null && FocusedControl != hit) SetFocus(null);
        var pointerEvent = At(point);
        _pressedTarget?.OnPointerDown(pointerEvent);

        // If the list under the pointer is still scrolling after a swipe, stop it.
        if (FindOwnOrAncestorTarget(_pressedNode, static target => target.AcceptsDrags) is ScrollView view)
            view.StopMovement();
    }

    /// <summary>
    /// Whether a click was meant for what was here a moment ago: it is the second half of a double click, or a dialog
    /// has just opened by itself. It could buy, delete or answer something by accident, so it is ignored.
    /// </summary>
    private bool IsMeantForPreviousTarget(PointerTarget? hit, Vector2 point) =>
        (IsSamePosition(_clickPosition, point) && IsTooSoonToPress(hit, _clickedTarget, _clickTime))
        || (hit is Control { AppearsByItself: true } control
            && IsSamePosition(control.PointerPositionAtAppearance, point)
            && IsRecent(control.AppearanceTime));

    /// <summary>Whether a click would be ignored now, because the player can't have noticed yet what is here.</summary>
    public bool IgnoresClickAt(Vector2 point) => IsMeantForPreviousTarget(
        FindOwnOrAncestorTarget(world.Canvases.FindTouchedNode(point), static target => target.AcceptsClicks), point);

    private void Release(Vector2 point)
    {
        if (!Down) return;
        if (point != Position) MovePointer(point);
        Down = false;
        WasPointerReleased = true;
        var pointerEvent = At(point);
        var pressedTarget = _pressedTarget;
        var draggedTarget = _draggedTarget;
        _pressedTarget = _draggedTarget = null;
        if (pressedTarget is { Running: true }) pressedTarget.OnPointerUp(pointerEvent);
        if (draggedTarget is { Running: true }) draggedTarget.OnDragEnd(pointerEvent);
        if (!IsPressOnInterface)
        {
            if (!_isDragging && world.Clock.RealTime - _pressStartTime < 0.4) TapPosition = FlipY(point);
            return;
        }
        if (pressedTarget is not { Running: true }
            || (draggedTarget != null && draggedTarget == pressedTarget && pressedTarget is not Control))
            return;
        if (FindOwnOrAncestorTarget(world.Canvases.FindTouchedNode(point), static target => target.AcceptsClicks)
            != pressedTarget)
            return;
        _clickedTarget = pressedTarget;
        _clickPosition = point;
        _clickTime = VisibleTime;
        pressedTarget.OnPointerClick(pointerEvent);
    }

    private void HandleWheel(float notches)
    {
        var hit = world.Canvases.FindTouchedNode(Position);
        if (FindOwnOrAncestorTarget(hit, static target => target.AcceptsScrolling) is { } target)
        {
            var pointerEvent = At(Position);
            pointerEvent.WheelNotches = notches;
            target.OnScroll(pointerEvent);
        }
        else if (hit == null) PinchDistance += notches * Input.PinchPixelsPerWheelNotch;
    }

    private void UpdateHover()
    {
        var pointedTarget =
            Down
                ? _pressedTarget
                : FindOwnOrAncestorTarget(world.Canvases.FindTouchedNode(Position),
                    static target => target.AcceptsClicks);
        if (pointedTarget == _hoveredTarget) return;
        if (_hoveredTarget.IsAlive()) _hoveredTarget.OnPointerExit();
        _hoveredTarget = pointedTarget;
        pointedTarget?.OnPointerEnter();
    }

    private static PointerTarget? FindOwnOrAncestorTarget(Node? node, Func<PointerTarget, bool> isWantedTarget)
    {
        for (; node != null; node = node.Parent)
            foreach (var component in node.ComponentList)
                if (component is PointerTarget { Running: true } target && isWantedTarget(target))
                    return target;
        return null;
    }

    public void SetFocus(Control? control)
    {
        if (FocusedControl == control) return;
        var previousControl = FocusedControl;
        FocusedControl = control;
        LastFocusedControl = control ?? previousControl;
        previousControl?.VisualState.Set(focus: false);
        (previousControl as TextInput)?.OnFocusChanged(false);
        if (FocusedControl != control || control == null) return;
        control.VisualState.Set(focus: true);
        (control as TextInput)?.OnFocusChanged(true);
    }

    /// <summary>
    /// When the player starts typing, gives the focus to the only
    /// text field on screen, so that he needn't click on it first.
    /// </summary>
    private void FocusTextFieldIfOnlyOne()
    {
        if (OperableFocusedControl != null) return;
        var fields = world.Canvases.SortedCanvases.Where(canvas => canvas.Running && canvas.IsRoot)
            .SelectMany(canvas => canvas.Node.GetAllBelow<TextInput>(shouldIncludeInactive: false))
            .Where(field => field.AcceptsInput && world.CanClick(field.Node)).Take(2).ToArray();
        if (fields.Length != 1) return;
        SetFocus(fields[0]);
        fields[0].MoveCaretToEnd();
    }

    /// <summary>
    /// Moves the keyboard focus to the next control that the player can
    /// use, and scrolls this control into view. The Tab key does this.
    /// </summary>
    /// <param name="back">Whether to move to the previous control instead, as Shift and Tab do.</param>
    private void FocusNext(bool back)
    {
        // If the control that the player pressed is now disabled or hidden, such as an answer
        // during a race, he continues from its place, and not from the beginning of the page.
        var start = FocusedControl ?? (LastFocusedControl is { Running: false } hidden ? hidden : null);
        var controls = FindReachableControls(start);
        if (controls.Count == 0) return;
        var index = start == null ? -1 : controls.IndexOf(start);
        if (index < 0 && back) index = 0;
        var next = controls[(index + (back ? -1 : 1) + controls.Count) % controls.Count];
        if (next == start) return;
        SetFocus(next);
        // The player has chosen the next control himself, so it may be pressed at once.
        _keyPressedControl = next;
        _keyPressTime = VisibleTime - SecondsUntilNewControlClickable;
        if (next is TextInput { HasFixedCaret: false } field) field.SelectAll();
        FindScrollView(next)?.Show(next.Node);
    }

    /// <summary>Lists the controls that the Tab key reaches, in this order.</summary>
    /// <param name="extraControl">A control to list even if it can't be reached; null if there is none.</param>
    private List<Control> FindReachableControls(Control? extraControl = null)
    {
        var controls = world.Canvases.SortedCanvases.Where(canvas => canvas.Running && canvas.IsRoot).Reverse()
            .SelectMany(canvas => canvas.Node.GetAllBelow<Control>(shouldIncludeInactive: extraControl != null))
            .Where(control => control == extraControl || (control.AcceptsInput && control is not Scrollbar))
            .OrderBy(control => control.IsLastInTabOrder).ToList();
        var open = controls.Where(control => world.CanClick(control.Node)).ToHashSet();

        // The Tab key also reaches controls that can't be clicked because they are scrolled out of view. But if no
        // control in a list can be clicked, something else covers the list, such as a dialog, and Tab skips all of it.
        var lists = open.Select(FindScrollView).OfType<ScrollView>().ToHashSet();
        controls.RemoveAll(control => control != extraControl && !open.Contains(control)
            && !(FindScrollView(control) is { } list && lists.Contains(list)));
        // If a dialog covers the extra control and all others around it, Tab begins with the dialog's first control.
        if (extraControl != null && !open.Any(control => FindCanvas(control) == FindCanvas(extraControl)))
            controls.Remove(extraControl);
        return controls;

        static Canvas? FindCanvas(Control control) => control.Node.FindInSelfOrAncestors<Canvas>();
    }

    private static ScrollView? FindScrollView(Control control) => control.Node.FindInSelfOrAncestors<ScrollView>();
}
