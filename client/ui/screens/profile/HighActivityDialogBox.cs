/// <summary>So many want to race that there is a queue before the queue.</summary>
public class HighActivityDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Title(Texts.LoginQueueTitle);
        dialog.Body(Texts.LoginQueueInfo);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.LeaveQueue).Button());
    });

    private Action? _leave;

    /// <param name="leave">For whoever has had enough of waiting; without it he goes home with his fee.</param>
    public void Show(Action? leave = null)
    {
        _leave = leave;
        Open();
    }

    /// <summary>Stands as long as the queue does.</summary>
    public static void ShowWhile(bool inQueue, Action leave)
    {
        var dialogs = UIManager.instance.dialogBoxManager;
        if (inQueue) dialogs.GetDialog<HighActivityDialogBox>()?.Show(leave);
        else dialogs.TryGetCachedDialog<HighActivityDialogBox>()?.Hide();
    }

    public override void OnContinueButton()
    {
        var leave = _leave ?? ServerMaintenanceDialogBox.BackHome;
        _leave = null;
        Hide();
        leave();
    }
}
