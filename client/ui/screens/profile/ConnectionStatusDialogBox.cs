/// <summary>The connection to the match server is poor; it goes when that is over.</summary>
public class ConnectionStatusDialogBox : UIDialogBox
{
    public Button leaveButton;
    private Label _reason = null!;
    private bool mOnScreen;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 83;
        hideScreenCanvases = disableSessionCamera = false;
        dialog.Sign("warning", Ink.Amber);
        dialog.Title(Texts.NoConnectionTitle);
        dialog.Body(out _reason, Texts.ConnectionAwaited);
        dialog.Buttons(buttons => buttons.Second(Texts.Leave).Part(out leaveButton));
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        leaveButton.Clicked.Add(MatchPhaseState.GoHome);
    }

    public void Show()
    {
        if (mOnScreen) return;
        mOnScreen = true;
        _reason.Say(Game.IsActive() && Game.instance.sessionManager.isSessionActive ? Texts.ComputerDrivesOn : Texts.ConnectionAwaited);
        Open();
    }

    public override void Hide()
    {
        if (!mOnScreen) return;
        mOnScreen = false;
        base.Hide();
    }
}
