/*
 * Drives a pop-up with two states, closed and open, which Hide and ShowTab switch between. ShowTab
 * only requests the watch for taps. OnLateFrame then starts it, and passes later taps to
 * checkClose, which subclasses can override to decide what a tap does. The penalty message reuses
 * this cycle, but ignores such taps and also leaves its parent's layout while closed.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>A pop-up that a button opens, and a tap anywhere else closes.</summary>
public class UIDriverInfoWidgetTab : UIElement
{
    public Button openButton;
    public Node tabContent;
    public Button[] closeButtons = [];
    protected ICarView? mVehicle;
    /// <summary>
    /// ShowTab sets the first flag, and the next OnLateFrame trades it for the second. Hide clears
    /// both, so a closed pop-up doesn't react to taps.
    /// </summary>
    private bool setCheckCloseInFrame, mIsWaitingForTap;
    private readonly Vector2[] preAllocWorldSpaceCorners = new Vector2[4];
    private SKRect preAllocScreenRect;

    public bool isOpen => tabContent.IsSelfActive;

    protected override void OnCreate()
    {
        openButton.Clicked.Add(ShowTab);
        foreach (var button in closeButtons) button.Clicked.Add(Hide);
    }

    public virtual void Setup(ICarView vehicle, UISessionDriverWidget? owner)
    {
        mVehicle = vehicle;
        Hide();
    }

    /// <summary>
    /// Activating the element again closes a pop-up that was left open and drops its pending tap
    /// check.
    /// </summary>
    protected override void OnActivate() => Hide();

    public virtual void ShowNotificationIcon() => openButton.SetActive(true);

    public virtual void Hide()
    {
        openButton.Interactable = true;
        tabContent.SetActive(false);
        setCheckCloseInFrame = mIsWaitingForTap = false;
    }

    public virtual void ShowTab()
    {
        tabContent.SetActive(true);
        openButton.Interactable = false;
        setCheckCloseInFrame = true;
    }

    /// <summary>
    /// Closes the pop-up on a tap, but not in the frame in which it was opened, because that tap has opened it.
    /// </summary>
    protected override void OnLateFrame()
    {
        // This test has to come before the flag is set below. If ShowTab runs in frame 10 before
        // this method, frame 10 only sets the flag, and frame 11 is the first whose tap can close
        // the pop-up.
        if (mIsWaitingForTap && Input.TapPosition is { } position) checkClose(position.X, position.Y);
        if (!setCheckCloseInFrame) return;
        setCheckCloseInFrame = false;
        mIsWaitingForTap = true;
    }

    protected virtual void checkClose(float x, float y)
    {
        if (!GameUtility.IsClickOnTapDetectOverlayObject(new(x, y), tabContent, ref preAllocScreenRect,
            preAllocWorldSpaceCorners))
            Hide();
    }
}

/// <summary>Shows a penalty that the stewards have given to a car. Stays open until the player closes it.</summary>
public class UIPenaltyMessage : UIDriverInfoWidgetTab
{
    public Label messageText, headerText;
    public Button closeButton;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 60;
        ui.ClickableBox(out openButton, flagBox => flagBox.Icon("flag", 22, TextColour.Bad).Centre(22, 22),
            ButtonKind.Icon).At(0, 12, 48, 48);
        ui.Box(message =>
        {
            message.Put<Graphic>("Colour", out var field).AlongLeft(52);
            field.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Bad, Theme.CornerRadius);
            message.Icon("flag", 22, TextColour.OnLightBackground).At(15, 19, 22, 22);
            message.Name(out headerText, Texts.PenaltyDriveThrough).AlongTop(22, 9, 64, 52);
            message.Small(out messageText, Texts.PenaltyDriveThroughInfo).AlongTop(18, 32, 64, 52);
            message.IconButton(out closeButton, "close", 32, ButtonKind.Borderless).Right(8, 14, 32, 32);
        }).On(Surface.Panel).GetNode(out tabContent);
        openButton.SetActive(false);
    }

    protected override void OnCreate()
    {
        // Layout has to run first, because it assigns both buttons. The base class connects
        // openButton and closeButtons, which Layout leaves empty, so closeButton is connected
        // here.
        base.OnCreate();
        closeButton.Clicked.Add(Hide);
    }

    public override void Hide()
    {
        // Hides the flag too, until ShowNotificationIcon activates it again.
        openButton.SetActive(false);
        base.Hide();
        Node.GetOrAdd<LayoutElement>().ShouldIgnoreLayout = true;
    }

    public override void ShowTab()
    {
        base.ShowTab();
        Node.GetOrAdd<LayoutElement>().ShouldIgnoreLayout = false;
        AudioManager.instance.radioMessage.Play();
    }

    /// <summary>
    /// OnLateFrame still calls this for taps, and the empty body keeps the message open.
    /// </summary>
    protected override void checkClose(float x, float y) { }
}
