/// <summary>Says that a car is in its garage.</summary>
public class UISessionInGarageWidget : UIElement
{
    public Label label;
    /// <summary>
    /// Read only in OnActivate, so Setup has to come before the widget is activated; a later call
    /// affects the text only at the next activation. While this is null, the text is set without a
    /// driver.
    /// </summary>
    private ICarView? mVehicle;

    protected override void Layout(UIBuilder ui)
    {
        ui.Text(out label, "", TextStyles.NameSmall, TextColour.Soft, Align.Centre).Fill(2, 0, 2).ShrinkToFit(11);
        label.Wrap = true;
        label.Vertical = Align.Centre;
    }

    public void Setup(ICarView vehicle) => mVehicle = vehicle;
    public void CleanUpReferences() => mVehicle = null;

    protected override void OnActivate() =>
        label.SetLocalisedText(Texts.InTheGarage,
            mVehicle == null || RaceHudUtility.IsSampleRace
                ? null
                : Game.instance.vehicleManager.GetVehicle(mVehicle.Number)?.driver);
}
