/// <summary>Holds everything still as long as something is waited for. Whoever waits says so only where that begins.</summary>
public class TalkingToPlayfabDialogBox : UIDialogBox
{
    private readonly List<Func<bool>> mWaits = [];

    protected override void Layout(Ui ui)
    {
        hideScreenCanvases = disableSessionCamera = hideCarRendererCameras = updateFinanceTopBar = false;
        ui.Waiting();
    }

    /// <summary>Mostly it is gone before there is anything to see, and the page or dialog that was asked for follows with its own sound.</summary>
    public override bool isHeard => false;

    /// <summary>It goes after whatever a frame has brought, and before the page below it is drawn.</summary>
    public override int FrameOrder => -15;

    /// <summary>From anywhere; without an interface nobody has to be held up.</summary>
    /// <param name="waits">Whether it is still under way.</param>
    public static void ShowWhile(Func<bool> waits)
    {
        if (!waits() || !UIManager.InstanceExists || UIManager.instance.dialogBoxManager?.GetDialog<TalkingToPlayfabDialogBox>() is not { } dialog) return;
        dialog.mWaits.Add(waits);
        dialog.Open();
        UIManager.instance.OnScreenRegainingFocus();
    }

    /// <summary>Whoever hears that something is done finds nothing in his way.</summary>
    public override bool IsActive() => base.IsActive() && mWaits.Exists(static waits => waits());

    protected override void OnLateFrame()
    {
        mWaits.RemoveAll(static waits => !waits());
        if (mWaits.Count == 0) Hide();
    }
}
