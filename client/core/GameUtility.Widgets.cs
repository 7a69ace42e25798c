using SkiaSharp;

/// <summary>
/// Setters that screens call on every refresh: a target that is missing or destroyed is skipped, and one that already
/// is as asked is left alone.
/// </summary>
public static partial class GameUtility
{
    public const float defaultImageFillAmountIfDifferentTolerance = 1 / 512f;
    public const float defaultImageFillAmountIfDifferentToleranceTyres = 1 / 360f;
    public const float defaultSliderIncrements = 1000;

    private const float AlphaTolerance = 0.01f;

    public static void SetActive(Node? node, bool inIsActive)
    {
        if (node.IsAlive() && node.ActiveSelf != inIsActive) node.SetActive(inIsActive);
    }

    public static void SetActive(Component? component, bool inIsActive) => SetActive(component?.Node, inIsActive);

    public static void SetActive(IReadOnlyList<Node?>? nodes, bool inIsActive)
    {
        for (var i = 0; i < nodes?.Count; i++) SetActive(nodes[i], inIsActive);
    }

    public static void SetActive(IReadOnlyList<Component?>? components, bool inIsActive)
    {
        for (var i = 0; i < components?.Count; i++) SetActive(components[i], inIsActive);
    }

    /// <summary>Gives one entry the value and every other its opposite.</summary>
    public static void SetActive(IReadOnlyList<Node?> nodes, bool inIsActive, int index)
    {
        for (var i = 0; i < nodes.Count; i++) SetActive(nodes[i], inIsActive == (i == index));
    }

    /// <inheritdoc cref="SetActive(IReadOnlyList{Node}, bool, int)"/>
    public static void SetActive(IReadOnlyList<Component?> components, bool inIsActive, int index)
    {
        for (var i = 0; i < components.Count; i++) SetActive(components[i], inIsActive == (i == index));
    }

    public static void ToggleActive(Node? node)
    {
        if (node.IsAlive()) node.SetActive(!node.ActiveSelf);
    }

    public static void SetComponentActive(Component component, bool inIsActive) => component.Enabled = inIsActive;

    public static void SetInteractable(Control? control, bool inIsInteractable)
    {
        if (control.IsAlive() && control.Interactable != inIsInteractable) control.Interactable = inIsInteractable;
    }

    public static void SetInteractable(IReadOnlyList<Button?>? buttons, bool inIsInteractable)
    {
        for (var i = 0; i < buttons?.Count; i++) SetInteractable(buttons[i], inIsInteractable);
    }

    public static void SetInteractable(CanvasGroup? group, bool inIsInteractable)
    {
        if (group.IsAlive() && group.Interactable != inIsInteractable) group.Interactable = inIsInteractable;
    }

    public static void SetCanvasGroupAlpha(CanvasGroup? group, float alpha)
    {
        if (group.IsAlive() && !MathsUtility.Approximately(group.Alpha, alpha, AlphaTolerance)) group.Alpha = alpha;
    }

    public static void SetCanvasGroupAlpha(IReadOnlyList<CanvasGroup?>? groups, float alpha)
    {
        for (var i = 0; i < groups?.Count; i++) SetCanvasGroupAlpha(groups[i], alpha);
    }

    /// <summary>Whether the elements below catch touches.</summary>
    public static void SetCanvasGroupBlocksRaycasts(CanvasGroup? group, bool blocks)
    {
        if (group.IsAlive() && group.CatchesTouches != blocks) group.CatchesTouches = blocks;
    }

    public static void SetImageRaycastTarget(Image? image, bool isTarget)
    {
        if (image.IsAlive() && image.CatchesTouches != isTarget) image.CatchesTouches = isTarget;
    }

    public static void SetImageFillAmountIfDifferent(
        Image? image, float fill, float tolerance = defaultImageFillAmountIfDifferentTolerance)
    {
        if (!image.IsAlive())
        {
            Debug.LogWarning("Tried to set image fill on a null image!");
            return;
        }
        if (!float.IsFinite(fill))
        {
            Debug.LogError($"Cannot set {image.Node.Name} fill to equal NAN or Inf!");
            fill = 0;
        }
        fill = Math.Clamp(fill, 0, 1);
        if (!MathsUtility.Approximately(image.FillAmount, fill, tolerance)) image.FillAmount = fill;
    }

    public static void SetSliderAmountIfDifferent(Slider? slider, float value, float steps = defaultSliderIncrements)
    {
        if (!slider.IsAlive()) return;
        if (!float.IsFinite(value))
        {
            Debug.LogError($"Cannot set {slider.Node.Name} slider to equal NAN!");
            value = 0;
        }
        value = Math.Clamp(value, slider.Min, slider.Max);
        if (!MathsUtility.Approximately(slider.Value, value, Math.Abs(slider.Max - slider.Min) / steps)) slider.Value = value;
    }

    public static void SetNormalizedSliderAmountIfDifferent(Slider? slider, float value, float steps = defaultSliderIncrements)
    {
        value = Math.Clamp(value, 0, 1);
        if (slider.IsAlive() && !MathsUtility.Approximately(slider.Normalized, value, 1 / steps)) slider.Normalized = value;
    }

    /// <summary>Switches a toggle without telling one of its listeners.</summary>
    public static void SetValue(Toggle? toggle, bool isOn, Action<bool> listenerToSkip)
    {
        if (!toggle.IsAlive() || toggle.On == isOn) return;
        toggle.Changed.Remove(listenerToSkip);
        toggle.On = isOn;
        toggle.Changed.Add(listenerToSkip);
    }

    /// <returns>Whether it moved.</returns>
    public static bool SetSiblingIndex(Node node, int index)
    {
        if (node.Index == index) return false;
        node.MoveTo(node.Parent, index);
        return true;
    }

    /// <returns>Whether the parent changed.</returns>
    public static bool SetParent(Node node, Node? parent, bool keepWorldPosition = true)
    {
        if (node.Parent == parent) return false;
        var position = node.Rect.ScreenPosition;
        node.MoveTo(parent);
        if (keepWorldPosition) node.Rect.ScreenPosition = position;
        return true;
    }

    public static void SetSprite(Image? image, Sprite? sprite)
    {
        if (image.IsAlive() && sprite != null) image.Sprite = sprite;
    }

    public static void SetSprite(IReadOnlyList<Image?>? images, Sprite? sprite)
    {
        for (var i = 0; i < images?.Count; i++) SetSprite(images[i], sprite);
    }

    public static void SetImageColour(Graphic? image, SKColor colour)
    {
        if (image.IsAlive()) image.Color = colour;
    }

    public static void SetImageColour(IReadOnlyList<Graphic?>? images, SKColor colour)
    {
        for (var i = 0; i < images?.Count; i++) SetImageColour(images[i], colour);
    }

    public static void SetTextColour(Label? field, SKColor colour) => SetImageColour(field, colour);
    public static void SetTextColour(IReadOnlyList<Label?>? fields, SKColor colour) => SetImageColour(fields, colour);

    public static void AddOnClickListener(Button? button, Action? action)
    {
        if (button.IsAlive() && action != null) button.Clicked.Add(action);
    }

    /// <summary>Only removing all listeners removes this one.</summary>
    public static void AddOnClickListener<T>(Button? button, Action<T>? action, T value)
    {
        if (button.IsAlive() && action != null) button.Clicked.Add(() => action(value));
    }

    public static void AddOnClickListener(IReadOnlyList<Button?>? buttons, Action? action)
    {
        for (var i = 0; i < buttons?.Count; i++) AddOnClickListener(buttons[i], action);
    }

    public static void RemoveOnClickListener(Button? button, Action? action)
    {
        if (button.IsAlive() && action != null) button.Clicked.Remove(action);
    }

    public static void RemoveOnClickListener(IReadOnlyList<Button?>? buttons, Action? action)
    {
        for (var i = 0; i < buttons?.Count; i++) RemoveOnClickListener(buttons[i], action);
    }

    public static void RemoveAllOnClickListeners(Button? button)
    {
        if (button.IsAlive()) button.Clicked.RemoveAll();
    }

    public static void RemoveAllOnClickListeners(IReadOnlyList<Button?>? buttons)
    {
        for (var i = 0; i < buttons?.Count; i++) RemoveAllOnClickListeners(buttons[i]);
    }

    public static void AddToggleOnValueChangedListener(Toggle? toggle, Action<bool>? action)
    {
        if (toggle.IsAlive() && action != null) toggle.Changed.Add(action);
    }

    public static void RemoveToggleOnValueChangedListener(Toggle? toggle, Action<bool>? action)
    {
        if (toggle.IsAlive() && action != null) toggle.Changed.Remove(action);
    }

    public static void RemoveAllToggleOnValueChangedListeners(Toggle? toggle)
    {
        if (toggle.IsAlive()) toggle.Changed.RemoveAll();
    }

    /// <summary>Clears what code added to the controls of a node and below it; what the layout wired stays.</summary>
    public static void RemoveAllListeners(Node node)
    {
        foreach (var control in node.Below<Control>())
        {
            switch (control)
            {
                case Button button: button.Clicked.RemoveAll(); break;
                case Toggle toggle: toggle.Changed.RemoveAll(); break;
                case Slider slider: slider.Changed.RemoveAll(); break;
                case Dropdown dropdown: dropdown.Changed.RemoveAll(); break;
            }
        }
    }

    /// <summary>Controls make their own sounds.</summary>
    public static void AddClickSounds(Node node) { }

    public static bool ButtonIsClickable(Button? button) => button.IsAlive() && button.Interactable && button.Node.Active;
}
