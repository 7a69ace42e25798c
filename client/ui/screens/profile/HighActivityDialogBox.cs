/// <summary>Says that the match server is full, and that the player waits until it lets him in.</summary>
public class HighActivityDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Title(Texts.LoginQueueTitle);
        dialog.Body(Texts.LoginQueueInfo);
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.LeaveQueue).GetFirstButton());
        // Nobody who gets impatient and presses Enter should lose his place.
        continueButton!.EnterKeyRole = EnterKeyRole.Choice;
    });

    private Action? _onLeaveQueue;

    /// <param name="onLeaveQueue">
    /// Runs when the player leaves the queue. Without it, he returns to the home screen and gets his fee back.
    /// </param>
    public void Show(Action? onLeaveQueue = null)
    {
        _onLeaveQueue = onLeaveQueue;
        Open();
    }

    /// <summary>Shows the dialog as long as the player is in the queue.</summary>
    public static void ShowWhileInQueue(bool inQueue, Action onLeaveQueue)
    {
        var dialogManager = UIManager.instance.dialogBoxManager;
        if (inQueue)
            dialogManager.GetDialog<HighActivityDialogBox>()?.Show(onLeaveQueue);
        else
            dialogManager.TryGetCachedDialog<HighActivityDialogBox>()?.Hide();
    }

    public override void OnContinueButton()
    {
        var onLeaveQueue = _onLeaveQueue ?? ServerMaintenanceDialogBox.CancelRaceAndGoHome;
        _onLeaveQueue = null;
        Hide();
        onLeaveQueue();
    }
}
