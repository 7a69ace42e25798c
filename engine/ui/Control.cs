using System.Numerics;

namespace Engine;

/// <summary>
/// How a control looks while it is hovered, pressed and so on. Each value moves smoothly
/// between 0 and 1 within four logic frames. Controls are drawn from these values alone.
/// </summary>
public sealed class ControlVisualState
{
    private const float TransitionSeconds = 4 / 30f;

    private float _hoverAmount, _pressAmount, _toggleOnAmount, _focusAmount, _disabledAmount;
    private long _transitionlessFrameNumber = -1;

    private readonly Control _control;

    internal ControlVisualState(Control control) => _control = control;

    public bool Hovered { get; private set; }
    public bool Pressed { get; private set; }
    public bool IsOn { get; private set; }
    public bool Focused { get; private set; }
    public bool IsDisabled { get; private set; }

    public float HoverAmount => EaseOut(_hoverAmount);
    public float PressAmount => EaseOut(_pressAmount);

    /// <summary>How far a toggle's switch has moved on screen, from 0 (off) to 1 (on).</summary>
    public float ToggleAnimationProgress => EaseOut(_toggleOnAmount);
    public float FocusAmount => EaseOut(_focusAmount);
    public float DisabledAmount => EaseOut(_disabledAmount);

    /// <summary>Sets a state without any input, for images that show a control in all its states.</summary>
    public void ForceState(bool hover = false, bool press = false, bool focus = false)
    {
        Hovered = hover;
        Pressed = press;
        Focused = focus;
        FinishTransitions();
    }

    /// <summary>
    /// Marks the control as new, so that states set in this frame are shown at once, without a transition.
    /// </summary>
    internal void SkipTransitionsThisFrame()
    {
        _transitionlessFrameNumber = Clock.FrameNumber;
        FinishTransitions();
    }

    /// <summary>Ends all transitions at once.</summary>
    public void FinishTransitions()
    {
        Advance(1);
        _control.Repaint();
    }

    internal void Set(bool? hover = null, bool? press = null, bool? on = null, bool? focus = null,
        bool? disabled = null)
    {
        var previousStates = (Hovered, Pressed, IsOn, Focused, IsDisabled);
        Hovered = hover ?? Hovered;
        Pressed = press ?? Pressed;
        IsOn = on ?? IsOn;
        Focused = focus ?? Focused;
        IsDisabled = disabled ?? IsDisabled;
        if (previousStates == (Hovered, Pressed, IsOn, Focused, IsDisabled)) return;
        if (Clock.FrameNumber == _transitionlessFrameNumber)
            FinishTransitions();
        else
            World.Current.Canvases.StartVisualStateTransition(this);
    }

    internal bool Advance(float seconds)
    {
        _control.Repaint();
        var step = seconds / TransitionSeconds;
        var isChanging = Step(ref _hoverAmount, Hovered && !IsDisabled)
            | Step(ref _pressAmount, Pressed && !IsDisabled);
        return isChanging | Step(ref _toggleOnAmount, IsOn) | Step(ref _focusAmount, Focused)
            | Step(ref _disabledAmount, IsDisabled);

        bool Step(ref float value, bool up)
        {
            var target = up ? 1f : 0f;
            if (value == target) return false;
            value = up ? Math.Min(1, value + step) : Math.Max(0, value - step);
            return value != target;
        }
    }

    private static float EaseOut(float t) => 1 - (1 - t) * (1 - t);
}

/// <summary>Something in the interface that the player can operate, such as a button or a toggle.</summary>
public abstract class Control : PointerTarget
{
    private bool _isInteractable = true;

    public ControlVisualState VisualState { get; }

    /// <summary>
    /// Whether the control can appear while the player is about to click something else in its place, such as
    /// the buttons of a dialog that opens during a race. It then ignores clicks for a moment.
    /// </summary>
    public bool AppearsByItself { get; set; }

    /// <summary>
    /// Whether the Tab key reaches the control only after all others. For the
    /// button that completes a page, and for what is beside more important controls.
    /// </summary>
    public bool IsLastInTabOrder { get; set; }

    /// <summary>When the control was last shown, as <see cref="InputState.VisibleTime"/>.</summary>
    internal double AppearanceTime { get; private set; }

    /// <summary>Where the pointer was when the control was last shown, in screen pixels.</summary>
    internal Vector2 PointerPositionAtAppearance { get; private set; }

    protected Control() => VisualState = new ControlVisualState(this);

    /// <summary>
    /// Whether the control itself takes input. A canvas group above
    /// it can still block that: see <see cref="AcceptsInput"/>.
    /// </summary>
    public bool Interactable
    {
        get => _isInteractable;
        set
        {
            if (_isInteractable == value) return;
            _isInteractable = value;
            UpdateDisabledLook();
            OnInteractableChanged();
        }
    }

    /// <summary>
    /// Whether the control reacts to input: it is active, and neither it nor a canvas group above it is disabled.
    /// </summary>
    public bool AcceptsInput
    {
        get
        {
            if (!_isInteractable || !Running) return false;
            for (var node = Node; node != null; node = node.Parent)
            {
                if (node.Group is not { Enabled: true } group) continue;
                if (!group.Interactable) return false;
                if (group.IgnoresParentGroups) return true;
            }
            return true;
        }
    }

    protected virtual void OnInteractableChanged() { }

    /// <summary>Redraws the control and everything on it.</summary>
    internal void Repaint()
    {
        if (Node != null) CanvasManager.RepaintWithChildren(Node);
    }

    protected internal override void OnActivate()
    {
        UpdateDisabledLook();
        VisualState.SkipTransitionsThisFrame();
        AppearanceTime = World.Current.Input.VisibleTime;
        PointerPositionAtAppearance = World.Current.Input.Position;
    }

    protected internal override void OnDeactivate()
    {
        VisualState.Set(hover: false, press: false, focus: false);
        if (Input.FocusedControl == this) Input.FocusedControl = null;
    }

    protected internal override void OnPointerEnter() => VisualState.Set(hover: true);
    protected internal override void OnPointerExit() => VisualState.Set(hover: false, press: false);
    protected internal override void OnPointerDown(PointerEvent pointer) => VisualState.Set(press: AcceptsInput);
    protected internal override void OnPointerUp(PointerEvent pointer) => VisualState.Set(press: false);

    protected internal override void OnPointerClick(PointerEvent pointer) => HandlePlayerPress();

    internal void HandlePlayerPress()
    {
        if (!AcceptsInput) return;
        World.Current.Input.ControlClicked?.Invoke(this);
        OnPress();
    }

    /// <summary>Called when the control is clicked, or when Enter or Space is pressed while it has the focus.</summary>
    protected virtual void OnPress() { }

    /// <summary>
    /// Operates the control as if the player had clicked it. Returns false if it doesn't accept input.
    /// </summary>
    public bool Click()
    {
        if (!AcceptsInput) return false;
        OnPress();
        return true;
    }

    internal virtual void Key(Key key) { }
    internal virtual void Type(string text) { }

    private void UpdateDisabledLook() => VisualState.Set(disabled: !_isInteractable);
}

/// <summary>
/// What a button means for the Enter key while no control has the focus. Enter
/// then presses the main button, unless there is another one to choose.
/// </summary>
public enum EnterKeyRole
{
    /// <summary>The player may want this button, so Enter doesn't press the main one beside it.</summary>
    Choice,

    /// <summary>The button that leads on, such as "Continue".</summary>
    Main,

    /// <summary>
    /// Doesn't count as a choice, and is never pressed by Enter: a cross, a price, the wallet or a row with details.
    /// </summary>
    Ignored,
}

public sealed class Button : Control
{
    public SubscribableEvent Clicked { get; } = new();

    public EnterKeyRole EnterKeyRole { get; set; }

    /// <summary>
    /// Whether a second press takes the first one back, as on a button that
    /// opens and closes a panel. A double click then counts as one press.
    /// </summary>
    public bool IsSwitch { get; set; }

    protected override void OnPress() => Clicked.Raise();
}

/// <summary>
/// A switch that is on or off. Setting <see cref="On"/> raises
/// <see cref="Changed"/> if the value changes, also when code sets it.
/// </summary>
public sealed class Toggle : Control
{
    private bool _isOn;
    private ToggleGroup? _group;

    public SubscribableEvent<bool> Changed { get; } = new();

    /// <summary>Raised when the toggle is clicked but stays on, because one toggle of its group has to be on.</summary>
    public SubscribableEvent PressedWhileOn { get; } = new();

    public bool On
    {
        get => _isOn;
        set => Set(value, shouldRaiseEvent: true);
    }

    public ToggleGroup? Group
    {
        get => _group;
        set
        {
            if (_group == value) return;
            _group?.Members.Remove(this);
            _group = value;
            if (value == null) return;
            value.Members.Add(this);
            if (_isOn) value.SwitchOthersOff(this, shouldRaiseEvents: true);
        }
    }

    /// <summary>Switches the toggle without raising <see cref="Changed"/>.</summary>
    public void SetWithoutEvent(bool on) => Set(on, shouldRaiseEvent: false);

    private void Set(bool on, bool shouldRaiseEvent)
    {
        if (_isOn == on) return;

        // If one toggle of the group always has to be on, don't switch off the only one that is on.
        if (!on && _group is { CanAllBeOff: false } && !_group.IsAnotherToggleOn(this)) return;
        _isOn = on;
        VisualState.Set(on: on);

        // Switch off the other toggles first, so that they raise their events before this one does.
        if (on) _group?.SwitchOthersOff(this, shouldRaiseEvent);
        if (shouldRaiseEvent) Changed.Raise(on);
    }

    internal void SwitchOff(bool shouldRaiseEvent)
    {
        if (!_isOn) return;
        _isOn = false;
        VisualState.Set(on: false);
        if (shouldRaiseEvent) Changed.Raise(false);
    }

    protected override void OnPress()
    {
        var wasOn = _isOn;
        On = !On;
        if (wasOn && _isOn) PressedWhileOn.Raise();
    }
}

/// <summary>A group of toggles of which only one can be on.</summary>
public sealed class ToggleGroup : Component
{
    internal readonly List<Toggle> Members = [];

    public IReadOnlyList<Toggle> Toggles => Members;

    /// <summary>Whether all toggles may be off. Otherwise a click can't switch off the one that is on.</summary>
    public bool CanAllBeOff { get; set; }

    public Toggle? SelectedToggle
    {
        get
        {
            foreach (var toggle in Members)
                if (toggle.On)
                    return toggle;
            return null;
        }
    }

    internal bool IsAnotherToggleOn(Toggle excludedToggle)
    {
        foreach (var toggle in Members)
            if (toggle != excludedToggle && toggle.On)
                return true;
        return false;
    }

    internal void SwitchOthersOff(Toggle excludedToggle, bool shouldRaiseEvents)
    {
        for (var i = 0; i < Members.Count; i++)
            if (Members[i] != excludedToggle)
                Members[i].SwitchOff(shouldRaiseEvents);
    }
}
