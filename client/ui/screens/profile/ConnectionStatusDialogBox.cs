/// <summary>The connection to the match server is poor; it goes when that is over.</summary>
public class ConnectionStatusDialogBox : UIDialogBox
{
    private bool mOnScreen;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 83;
        hideScreenCanvases = disableSessionCamera = false;
        dialog.Sign("warning", Ink.Amber);
        dialog.Title(Texts.NoConnectionTitle);
        dialog.Body(Texts.ConnectionAwaited);
    });

    public void Show()
    {
        if (mOnScreen) return;
        mOnScreen = true;
        Open();
    }

    public override void Hide()
    {
        if (!mOnScreen) return;
        mOnScreen = false;
        base.Hide();
    }
}
