/*
 * Keeps two canvas groups and a set of colours in step with the Interactable state of a control:
 * OnCreate applies it once, and OnFrame calls UpdateObjects again only when it differs from the
 * last state applied.
 */
using SkiaSharp;

/// <summary>Shows another object, or other colours, while a control is disabled.</summary>
public class UISelectableInteractableStyle : Component
{
    public CanvasGroup? interactableObject, nonInteractableObject;
    public Label?[] textToColor = [];
    public Graphic?[] imagesToColor = [];
    public SKColor interactableColor = Theme.Bone, nonInteractableColor = Theme.FaintTextColour;
    /// <summary>
    /// The state last applied. UpdateObjects sets it on each call, so OnFrame doesn't repeat the
    /// work.
    /// </summary>
    private bool mInteractable = true;

    protected override void OnCreate()
    {
        if (Get<Control>() is { } control) UpdateObjects(control.Interactable);
    }

    protected override void OnFrame()
    {
        if (Get<Control>() is { } control && control.Interactable != mInteractable) UpdateObjects(control.Interactable);
    }

    public virtual void UpdateObjects(bool interactable)
    {
        mInteractable = interactable;
        Show(interactableObject, interactable);
        Show(nonInteractableObject, !interactable);
        var colour = interactable ? interactableColor : nonInteractableColor;
        GameUtility.SetImageColour(imagesToColor, colour);
        GameUtility.SetTextColour(textToColor, colour);

        static void Show(CanvasGroup? group, bool on)
        {
            if (group == null) return;
            // Both groups stay active. The one that is off is hidden by an alpha of 0 and lets
            // touches through.
            group.SetActive(true);
            GameUtility.SetCanvasGroupAlpha(group, on ? 1 : 0);
            group.CatchesTouches = on;
        }
    }
}
