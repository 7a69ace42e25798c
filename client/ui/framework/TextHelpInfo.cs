/// <summary>A short explanation that a small button opens, and the next touch anywhere closes.</summary>
public class TextHelpInfo : Component
{
    public Button? openButton;
    private bool mIsActive, mJustOpened, isSetup;

    public TextHelpInfo()
    {
        if (UIManager.InstanceExists) UIManager.RegisterTextHelpInfo(this);
    }

    protected override void OnRemove()
    {
        if (UIManager.InstanceExists) UIManager.UnRegisterTextHelpInfo(this);
    }

    public void Setup()
    {
        // Without a button nothing is marked as done, so Setup can be called again once there is
        // one. Later calls return here and don't add a second click handler.
        if (isSetup || openButton == null) return;
        isSetup = true;
        openButton.Clicked.AddPermanent(OnOpen);
        SetActive(false);
    }

    public void OnOpen() => SetActive(!mIsActive);

    public new virtual void SetActive(bool inActive)
    {
        mIsActive = mJustOpened = inActive;
        Node.SetActive(inActive);
    }

    protected override void OnLateFrame()
    {
        // The release that clicked the button may come in the same frame as the opening;
        // mJustOpened keeps it from closing the text at once.
        if (mIsActive && !mJustOpened && Input.WasPointerReleased) SetActive(false);
        mJustOpened = false;
    }
}
