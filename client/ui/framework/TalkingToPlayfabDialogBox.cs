/// <summary>
/// Blocks all input while the game waits for something. The caller
/// only opens it: it closes by itself when the wait is over.
/// </summary>
public class TalkingToPlayfabDialogBox : UIDialogBox
{
    private readonly List<Func<bool>> _stayOpenConditions = [];

    protected override void Layout(UIBuilder ui)
    {
        hideScreenCanvases = disableSessionCamera = hideCarRendererCameras = updateFinanceTopBar = false;
        ui.Waiting();
    }

    /// <summary>
    /// Whether the dialog has a sound. It has none, because it is usually gone
    /// before it can be seen, and the next page or dialog has its own sound.
    /// </summary>
    public override bool hasSound => false;

    /// <summary>
    /// Updates the dialog before the page below it, so that the page can be refreshed as soon as the dialog closes.
    /// </summary>
    public override int FrameCallbackOrder => -15;

    /// <summary>
    /// Shows this dialog until the wait is over. Does nothing if
    /// there is no interface, so it can be called from anywhere.
    /// </summary>
    /// <param name="isWaiting">Returns whether the game still has to wait. Called in every frame.</param>
    public static void ShowWhile(Func<bool> isWaiting)
    {
        if (!isWaiting() || !UIManager.InstanceExists
            || UIManager.instance.dialogBoxManager?.GetDialog<TalkingToPlayfabDialogBox>() is not { } dialog)
            return;
        dialog._stayOpenConditions.Add(isWaiting);
        dialog.Open();
        UIManager.instance.OnScreenRegainingFocus();
    }

    /// <summary>
    /// Whether the game is still waiting. When the wait is over, this is false at once, although the dialog
    /// closes a moment later. This way, the dialog doesn't block what the caller does next.
    /// </summary>
    public override bool IsActive() => base.IsActive() && _stayOpenConditions.Exists(static isWaiting => isWaiting());

    protected override void OnLateFrame()
    {
        _stayOpenConditions.RemoveAll(static isWaiting => !isWaiting());
        if (_stayOpenConditions.Count == 0) Hide();
    }
}
