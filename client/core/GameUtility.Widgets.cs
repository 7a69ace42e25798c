/*
 * Applies state to nodes, controls and graphics, and attaches or clears their listeners. The
 * single-item setters hold the alive check and, where there is one, the comparison with the
 * current value. The list overloads only loop and delegate to them, so a change to a single-item
 * rule reaches the lists too. Float values are compared within a tolerance, which means that a
 * small enough change is dropped. The touch test at the end is separate and works in buffers that
 * the caller owns.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Setters for widgets that screens call on every refresh. They ignore widgets
/// that are null or destroyed, and do nothing if the value hasn't changed.
/// </summary>
public static partial class GameUtility
{
    public const float defaultImageFillAmountIfDifferentToleranceTyres = 1 / 360f;
    /// <summary>
    /// Divides a slider's range into the smallest steps worth writing: with a range of 0 to 50, the
    /// tolerance is 50 / 1000 = 0.05.
    /// </summary>
    public const float defaultSliderIncrements = 1000;

    /// <summary>
    /// A group at 0.5 stays there when asked for 0.505. Fades should therefore compute alpha from
    /// their own progress, since adding tiny steps to the group's current alpha may never move it.
    /// </summary>
    private const float AlphaTolerance = 0.01f;

    public static void SetActive(Node? node, bool inIsActive)
    {
        if (node.IsAlive() && node.IsSelfActive != inIsActive) node.SetActive(inIsActive);
    }

    public static void SetActive(Component? component, bool inIsActive) => SetActive(component?.Node, inIsActive);

    public static void SetActive(IReadOnlyList<Node?>? nodes, bool inIsActive)
    {
        // For a null list, Count is null and the comparison is false, so the loop never runs.
        for (var i = 0; i < nodes?.Count; i++) SetActive(nodes[i], inIsActive);
    }

    public static void SetActive(IReadOnlyList<Component?>? components, bool inIsActive)
    {
        for (var i = 0; i < components?.Count; i++) SetActive(components[i], inIsActive);
    }

    /// <summary>Switches the node at the index on or off, and all others the opposite way.</summary>
    public static void SetActive(IReadOnlyList<Node?> nodes, bool inIsActive, int index)
    {
        // With three nodes and index 1, true gives off, on, off and false gives on, off, on. An
        // index outside the list, such as -1, sets every node to the opposite of inIsActive.
        for (var i = 0; i < nodes.Count; i++) SetActive(nodes[i], inIsActive == (i == index));
    }

    public static void ToggleActive(Node? node)
    {
        if (node.IsAlive()) node.SetActive(!node.IsSelfActive);
    }

    public static void SetInteractable(Control? control, bool inIsInteractable)
    {
        if (control.IsAlive() && control.Interactable != inIsInteractable) control.Interactable = inIsInteractable;
    }

    public static void SetInteractable(IReadOnlyList<Button?>? buttons, bool inIsInteractable)
    {
        for (var i = 0; i < buttons?.Count; i++) SetInteractable(buttons[i], inIsInteractable);
    }

    public static void SetCanvasGroupAlpha(CanvasGroup? group, float alpha)
    {
        if (group.IsAlive() && !MathsUtility.Approximately(group.Alpha, alpha, AlphaTolerance)) group.Alpha = alpha;
    }

    public static void SetSliderAmountIfDifferent(Slider? slider, float value, float steps = defaultSliderIncrements)
    {
        if (!slider.IsAlive()) return;
        // This has to come before the clamp, which would let NaN through. Infinities are caught
        // here too. The substitute 0 is then clamped, so a slider ranging from 5 to 10 ends up at
        // 5.
        if (!float.IsFinite(value))
        {
            Debug.LogError($"Cannot set {slider.Node.Name} slider to equal NAN!");
            value = 0;
        }
        value = Math.Clamp(value, slider.Min, slider.Max);
        if (!MathsUtility.Approximately(slider.Value, value, Math.Abs(slider.Max - slider.Min) / steps))
            slider.Value = value;
    }

    public static void SetNormalizedSliderAmountIfDifferent(Slider? slider, float value,
        float steps = defaultSliderIncrements)
    {
        value = Math.Clamp(value, 0, 1);
        // The normalized range is 1 wide, so the tolerance is simply 1 / steps, or 0.001 by
        // default.
        if (slider.IsAlive() && !MathsUtility.Approximately(slider.NormalizedValue, value, 1 / steps))
            slider.NormalizedValue = value;
    }

    public static void SetImageColour(Graphic? image, SKColor colour)
    {
        if (image.IsAlive()) image.Color = colour;
    }

    public static void SetImageColour(IReadOnlyList<Graphic?>? images, SKColor colour)
    {
        for (var i = 0; i < images?.Count; i++) SetImageColour(images[i], colour);
    }

    /// <summary>
    /// Labels can be passed on as graphics because IReadOnlyList is covariant.
    /// </summary>
    public static void SetTextColour(IReadOnlyList<Label?>? fields, SKColor colour) => SetImageColour(fields, colour);

    public static void AddOnClickListener(Button? button, Action? action)
    {
        if (button.IsAlive() && action != null) button.Clicked.Add(action);
    }

    public static void RemoveAllOnClickListeners(Button? button)
    {
        if (button.IsAlive()) button.Clicked.RemoveTemporaryListeners();
    }

    /// <summary>
    /// Removes the listeners that code has added to the controls in a node or below it. Listeners from the layout stay.
    /// </summary>
    public static void RemoveAllListeners(Node node)
    {
        foreach (var control in node.GetAllBelow<Control>())
        {
            // Each control type exposes its own event, so a new type with listeners needs its own
            // case; unmatched controls are skipped.
            switch (control)
            {
                case Button button:
                    button.Clicked.RemoveTemporaryListeners();
                    break;
                case Toggle toggle:
                    toggle.Changed.RemoveTemporaryListeners();
                    break;
                case Slider slider:
                    slider.Changed.RemoveTemporaryListeners();
                    break;
                case Dropdown dropdown:
                    dropdown.Changed.RemoveTemporaryListeners();
                    break;
            }
        }
    }

    /// <summary>
    /// Whether a touch is inside a node's rectangle. The caller passes the buffers, so that no memory is allocated.
    /// </summary>
    public static bool IsClickOnTapDetectOverlayObject(Vector2 touch, Node node, ref SKRect rectangle,
        Vector2[] corners)
    {
        // The array needs room for the corners, and its old contents are overwritten. Corners (10,
        // 20), (10, 60), (90, 60) give left 10, top 20, right 90 and bottom 60. SKRect excludes
        // its right and bottom edges, so a touch at x = 90 is outside.
        node.Rect.GetCorners(corners);
        rectangle = new SKRect(corners[0].X, corners[0].Y, corners[2].X, corners[1].Y);
        return rectangle.Contains(touch.X, touch.Y);
    }
}
