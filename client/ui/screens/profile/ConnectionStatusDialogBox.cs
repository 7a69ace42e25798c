/// <summary>
/// Shown while the connection to the match server is slow or lost. If it is only slow, the
/// player can still race, so the notice is small. If it is lost, a dialog covers the race.
/// </summary>
public class ConnectionStatusDialogBox : UIDialogBox
{
    public Button leaveRaceButton;
    public Node connectionLostNotice, connectionSlowNotice;
    private Label mReasonLabel = null!;
    private bool mOnScreen, mIsConnectionLost;

    protected override void Layout(UIBuilder ui)
    {
        hideScreenCanvases = disableSessionCamera = false;
        ui.Box(connectionLostBox => connectionLostBox.LayoutNoticeDialog(dialog =>
        {
            dialog.Sign("warning", TextColour.Amber);
            dialog.Title(Texts.NoConnectionTitle);
            dialog.Body(out mReasonLabel, Texts.ConnectionAwaited);
            dialog.Buttons(buttons => buttons.Second(Texts.Leave).GetComponent(out leaveRaceButton));
        }), "Lost").GetNode(out connectionLostNotice);
        // This notice doesn't disturb the race: it is at the top, beside
        // the lap and the weather, and it doesn't react to clicks.
        ui.Row(slowConnectionNotice =>
        {
            slowConnectionNotice.Icon("warning", 18, TextColour.Amber);
            slowConnectionNotice.TextLine(Texts.SlowConnection, TextColour.Bone).ShrinkToFit(13).Grow();
        }, 10).Pad(16, 0, 12, 0).Right(240, 16, 370, 48).On(Surface.Panel).GetNode(out connectionSlowNotice);
        connectionSlowNotice.GetOrAdd<CanvasGroup>().CatchesTouches = false;
    }

    protected override void OnCreate()
    {
        base.OnCreate();
        leaveRaceButton.Clicked.Add(() =>
        {
            PlayWithFriends.instance.lobbyManager.dataManager.LeaveRaceAndTellServerLater();
            MatchPhaseState.ShowHomeScreen();
        });
    }

    public override bool ProcessesButtonInput() => mIsConnectionLost;

    /// <summary>Call again while the dialog is open, because the page may change or the race may begin meanwhile.</summary>
    public void Show(bool isConnectionLost = true)
    {
        mReasonLabel.SetLocalisedText(MultiplayerTime.instance.sync.hasRaceStarted
            ? Texts.ComputerDrivesOn
            : Texts.ConnectionAwaited);
        // While the player chooses tyres, the small notice stays hidden: it would cover
        // the weather forecast, and it is about orders, which he can't give yet.
        connectionSlowNotice.SetActive(!isConnectionLost
            && UIManager.instance.currentScreen is not ITyreChoiceScreen);
        if (mOnScreen && mIsConnectionLost == isConnectionLost) return;
        mOnScreen = true;
        mIsConnectionLost = isConnectionLost;
        connectionLostNotice.SetActive(isConnectionLost);
        Open();
    }

    public override void Hide()
    {
        if (!mOnScreen) return;
        mOnScreen = false;
        base.Hide();
    }
}
