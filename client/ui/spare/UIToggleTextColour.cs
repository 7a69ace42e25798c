/*
 * Recolours texts and pictures on each change of the toggle, through a listener added once in
 * OnCreate, and again in OnActivate, which also catches a state that was set without an event.
 */
using SkiaSharp;

/// <summary>Colours texts and pictures by a toggle's state.</summary>
public class UIToggleTextColour : Component
{
    public Label?[] text = [];
    public Graphic?[] images = [];
    public SKColor selectedColor = Theme.TextOnLight, deselectedColor = Theme.SoftTextColour;

    protected override void OnCreate() => Get<Toggle>()?.Changed.AddPermanent(Colour);

    protected override void OnActivate()
    {
        if (Get<Toggle>() is { } toggle) Colour(toggle.On);
    }

    private void Colour(bool on)
    {
        GameUtility.SetTextColour(text, on ? selectedColor : deselectedColor);
        GameUtility.SetImageColour(images, on ? selectedColor : deselectedColor);
    }
}
