using SkiaSharp;

/// <summary>
/// Gives everything on a button another colour, or only another opacity, while the button is disabled.
/// </summary>
public class ApplyButtonStateToChildren : Component
{
    public SKColor enabledColor = SKColors.White, disabledColor = SKColors.White;
    public bool affectAlphaOnly;
    private bool? mIsInteractable;

    protected override void OnLateFrame()
    {
        if (Get<Button>() is not { } button || button.Interactable == mIsInteractable) return;
        mIsInteractable = button.Interactable;
        var colour = button.Interactable ? enabledColor : disabledColor;
        foreach (var graphic in Node.GetAllBelow<Graphic>())
            if (graphic.Node != Node)
                graphic.Color = affectAlphaOnly ? graphic.Color.WithAlpha(colour.Alpha) : colour;
    }
}
