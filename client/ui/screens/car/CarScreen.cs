/// <summary>
/// The player's two cars with their drivers and parts, and by how much a part is below the average of the other teams.
/// </summary>
public class CarScreen : UIScreen
{
    public UIMyTeamScreenCarObject carObject;
    public LiveryStoreDealsWidget liveryStoreWidget;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Cars;
        navBarSettings = new() { showContinueButton = false };
        page.Add(out carObject).Fill();
        page.Add(out liveryStoreWidget).BottomLeft(24, 16, 264, 56);
    });

    public override void Refresh()
    {
        base.Refresh();
        carObject.Setup();
        liveryStoreWidget.Setup();
    }
}
