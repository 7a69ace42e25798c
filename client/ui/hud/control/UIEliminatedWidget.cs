/// <summary>Says that a car has been eliminated.</summary>
public class UIEliminatedWidget : UIElement
{
    public Label label;
    private ICarView? mVehicle;

    protected override void Layout(UIBuilder ui) => ui.Heading(out label).Fill().ShrinkToFit(14);

    /// <summary>
    /// Only stores the car. OnActivate writes the label, so call this before the widget is
    /// activated.
    /// </summary>
    public void Setup(ICarView vehicle) => mVehicle = vehicle;

    protected override void OnActivate()
    {
        if (mVehicle == null) return;
        label.SetLocalisedText(Texts.Eliminated, mVehicle.Driver);
        label.Color = Theme.Bad;
    }

    /// <summary>
    /// Forgets the car, so the next use needs Setup again.
    /// </summary>
    protected override void OnRemove() => mVehicle = null;
}
