/// <summary>A navigation bar over the screens.</summary>
public abstract class UIBarBase : UIElement
{
    protected Canvas? mCanvas;

    public Canvas? canvas => mCanvas;
    public virtual void OnUnload() => mCanvas = null;

    public void SetupCanvasCamera()
    {
        mCanvas = Node.FindInSelfOrAncestors<Canvas>();
        if (mCanvas != null) UIManager.instance.SetupCanvasCamera(mCanvas);
    }
}

/// <summary>The bar at the lower edge, with one layout for normal displays and one for those with a notch.</summary>
public sealed class UIBottomBar : UIBarBase
{
    public Node session, sessionIphoneX;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Box().AlongBottom(48).GetNode(out session);
        ui.Box().AlongBottom(48, 0, 44, 44).Hidden().GetNode(out sessionIphoneX);
    }

    public void OnStart()
    {
        SetupCanvasCamera();
        Node.SetActive(false);
    }

    public void Setup(NavigationBarSettings settings)
    {
        session.SetActive(settings.showBottomBar);
        sessionIphoneX.SetActive(false);
    }
}
