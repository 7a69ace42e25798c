/// <summary>Says that a car is in its garage.</summary>
public class UISessionInGarageWidget : UIElement
{
    public Label label;
    private ICarView? mVehicle;

    protected override void Layout(Ui ui)
    {
        ui.Text(out label, "", Cut.NameS, Ink.Soft, Align.Centre).Fill(2, 0, 2).Shrinks(11);
        (label.Wrap, label.Vertical) = (true, Align.Centre);
    }

    public void Setup(ICarView vehicle) => mVehicle = vehicle;
    public void CleanUpReferences() => mVehicle = null;

    protected override void OnActivate() =>
        label.Say(Texts.InTheGarage, mVehicle == null || RaceDisplay.Shown != null || !Game.IsActive() ? null : Game.instance.vehicleManager.GetVehicle(mVehicle.Number)?.driver);
}
