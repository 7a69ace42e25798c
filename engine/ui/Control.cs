namespace Engine;

/// <summary>
/// How a control looks while it is hovered, pressed and so on. Each value moves smoothly
/// between 0 and 1 within four logic frames. Controls are drawn from these values alone.
/// </summary>
public sealed class ControlVisualState
{
    private const float Duration = 4 / 30f;

    private float _hover, _press, _on, _focus, _disabled;
    private long _cameIn = -1;

    private readonly Control _control;

    internal ControlVisualState(Control control) => _control = control;

    public bool Hovered { get; private set; }
    public bool Pressed { get; private set; }
    public bool IsOn { get; private set; }
    public bool Focused { get; private set; }
    public bool IsDisabled { get; private set; }

    public float Hover => Ease(_hover);
    public float Press => Ease(_press);

    /// <summary>Whether a toggle is switched on, from 0 to 1.</summary>
    public float On => Ease(_on);
    public float Focus => Ease(_focus);
    public float Disabled => Ease(_disabled);

    /// <summary>Sets a state without any input, for images that show a control in all its states.</summary>
    public void Force(bool hover = false, bool press = false, bool focus = false)
    {
        (Hovered, Pressed, Focused) = (hover, press, focus);
        Finish();
    }

    /// <summary>Marks the control as new, so that states set in this frame are shown at once, without a transition.</summary>
    internal void Appear()
    {
        _cameIn = Clock.Frame;
        Finish();
    }

    /// <summary>Ends all transitions at once.</summary>
    public void Finish()
    {
        Advance(1);
        _control.Repaint();
    }

    internal void Set(bool? hover = null, bool? press = null, bool? on = null, bool? focus = null, bool? disabled = null)
    {
        var before = (Hovered, Pressed, IsOn, Focused, IsDisabled);
        Hovered = hover ?? Hovered;
        Pressed = press ?? Pressed;
        IsOn = on ?? IsOn;
        Focused = focus ?? Focused;
        IsDisabled = disabled ?? IsDisabled;
        if (before == (Hovered, Pressed, IsOn, Focused, IsDisabled)) return;
        if (Clock.Frame == _cameIn) Finish();
        else World.Current.Canvases.Move(this);
    }

    internal bool Advance(float seconds)
    {
        _control.Repaint();
        var step = seconds / Duration;
        var moving = Step(ref _hover, Hovered && !IsDisabled) | Step(ref _press, Pressed && !IsDisabled);
        return moving | Step(ref _on, IsOn) | Step(ref _focus, Focused) | Step(ref _disabled, IsDisabled);

        bool Step(ref float value, bool up)
        {
            var target = up ? 1f : 0f;
            if (value == target) return false;
            value = up ? Math.Min(1, value + step) : Math.Max(0, value - step);
            return value != target;
        }
    }

    private static float Ease(float t) => 1 - (1 - t) * (1 - t);
}

/// <summary>Something in the interface that the player can operate, such as a button or a toggle.</summary>
public abstract class Control : PointerTarget
{
    private bool _interactable = true;

    public ControlVisualState VisualState { get; }

    protected Control() => VisualState = new ControlVisualState(this);

    /// <summary>Whether the control itself takes input; canvas groups above it can still refuse. See <see cref="AcceptsInput"/>.</summary>
    public bool Interactable
    {
        get => _interactable;
        set
        {
            if (_interactable == value) return;
            _interactable = value;
            UpdateDisabled();
            OnInteractableChanged();
        }
    }

    /// <summary>Whether the control reacts to input: it is active, and neither it nor a canvas group above it is disabled.</summary>
    public bool AcceptsInput
    {
        get
        {
            if (!_interactable || !Running) return false;
            for (var node = Node; node != null; node = node.Parent)
            {
                if (node.Group is not { Enabled: true } group) continue;
                if (!group.Interactable) return false;
                if (group.IgnoresParents) return true;
            }
            return true;
        }
    }

    protected virtual void OnInteractableChanged() { }

    /// <summary>Redraws the control and everything on it.</summary>
    internal void Repaint()
    {
        if (Node != null) CanvasTable.RepaintBelow(Node);
    }

    protected internal override void OnActivate()
    {
        UpdateDisabled();
        VisualState.Appear();
    }

    protected internal override void OnDeactivate()
    {
        VisualState.Set(hover: false, press: false, focus: false);
        if (Input.Focus == this) Input.Focus = null;
    }

    protected internal override void OnPointerEnter() => VisualState.Set(hover: true);
    protected internal override void OnPointerExit() => VisualState.Set(hover: false, press: false);
    protected internal override void OnPointerDown(PointerEvent pointer) => VisualState.Set(press: AcceptsInput);
    protected internal override void OnPointerUp(PointerEvent pointer) => VisualState.Set(press: false);

    protected internal override void OnPointerClick(PointerEvent pointer) => Operate();

    internal void Operate()
    {
        if (!AcceptsInput) return;
        World.Current.Input.Operated?.Invoke(this);
        Press();
    }

    /// <summary>Called when the control is clicked, or when Enter or Space is pressed while it has the focus.</summary>
    protected virtual void Press() { }

    /// <summary>Operates the control as if the player had clicked it. Returns false if it doesn't accept input.</summary>
    public bool Click()
    {
        if (!AcceptsInput) return false;
        Press();
        return true;
    }

    internal virtual void Key(Key key) { }
    internal virtual void Type(string text) { }

    private void UpdateDisabled() => VisualState.Set(disabled: !_interactable);
}

public sealed class Button : Control
{
    public Signal Clicked { get; } = new();

    protected override void Press() => Clicked.Raise();
}

/// <summary>A switch that is on or off. Setting <see cref="On"/> raises <see cref="Changed"/> if the value changes, also when code sets it.</summary>
public sealed class Toggle : Control
{
    private bool _on;
    private ToggleGroup? _group;

    public Signal<bool> Changed { get; } = new();

    /// <summary>Raised when the toggle is clicked but stays on, because one toggle of its group has to be on.</summary>
    public Signal PressedAgain { get; } = new();

    public bool On
    {
        get => _on;
        set => Set(value, raise: true);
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
            if (_on) value.SwitchOthersOff(this, raise: true);
        }
    }

    /// <summary>Switches the toggle without raising <see cref="Changed"/>.</summary>
    public void SetQuietly(bool on) => Set(on, raise: false);

    private void Set(bool on, bool raise)
    {
        if (_on == on) return;

        // If one toggle of the group has to be on, the last one can't be switched off.
        if (!on && _group is { AllowOff: false } && !_group.AnyOther(this)) return;
        _on = on;
        VisualState.Set(on: on);

        // The toggles that are switched off raise their events before this one.
        if (on) _group?.SwitchOthersOff(this, raise);
        if (raise) Changed.Raise(on);
    }

    internal void SwitchOff(bool raise)
    {
        if (!_on) return;
        _on = false;
        VisualState.Set(on: false);
        if (raise) Changed.Raise(false);
    }

    protected override void Press()
    {
        var was = _on;
        On = !On;
        if (was && _on) PressedAgain.Raise();
    }
}

/// <summary>A group of toggles of which only one can be on.</summary>
public sealed class ToggleGroup : Component
{
    internal readonly List<Toggle> Members = [];

    public IReadOnlyList<Toggle> Toggles => Members;

    /// <summary>Whether all toggles may be off. Otherwise a click can't switch off the one that is on.</summary>
    public bool AllowOff { get; set; }

    public Toggle? Current
    {
        get
        {
            foreach (var toggle in Members)
                if (toggle.On) return toggle;
            return null;
        }
    }

    internal bool AnyOther(Toggle except)
    {
        foreach (var toggle in Members)
            if (toggle != except && toggle.On) return true;
        return false;
    }

    internal void SwitchOthersOff(Toggle except, bool raise)
    {
        for (var i = 0; i < Members.Count; i++)
            if (Members[i] != except) Members[i].SwitchOff(raise);
    }
}
