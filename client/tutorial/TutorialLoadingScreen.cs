/// <summary>Covers the page while the tutorial waits for the backend or for the next page.</summary>
public sealed class TutorialLoadingScreen : UIElement
{
    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Waiting();
    }

    public void Show() => SetActive(true);
    public void Hide() => SetActive(false);
}
