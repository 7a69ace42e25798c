/// <summary>Holds everything still while the backend is being asked. One hide closes it, unless somebody has said that he still waits.</summary>
public class TalkingToPlayfabDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui)
    {
        hideScreenCanvases = disableSessionCamera = hideCarRendererCameras = updateFinanceTopBar = false;
        ui.Waiting();
    }

    /// <summary>Mostly it is gone before there is anything to see, and the page or dialog that was asked for follows with its own sound.</summary>
    public override bool isHeard => false;

    public void Show() => Open();
    public void Close() => Hide();

    /// <summary>From anywhere; without an interface nobody has to be held up.</summary>
    public static void ShowModal()
    {
        if (UIManager.InstanceExists) UIManager.instance.dialogBoxManager?.GetDialog<TalkingToPlayfabDialogBox>()?.Show();
    }

    public static void HideModal()
    {
        if (UIManager.InstanceExists && Services.Current.BackendCalls.Awaited == 0) UIManager.instance.dialogBoxManager?.TryGetCachedDialog<TalkingToPlayfabDialogBox>()?.Hide();
    }

    /// <summary>Stays until as many are done: behind a lost line the answer that comes first is often another one's.</summary>
    public static void Await()
    {
        Services.Current.BackendCalls.Awaited++;
        ShowModal();
    }

    public static void Done()
    {
        var calls = Services.Current.BackendCalls;
        calls.Awaited = Math.Max(0, calls.Awaited - 1);
        HideModal();
    }
}
