/// <summary>
/// Shown while the connection to the room is lost. The game tries
/// to restore it until it succeeds or the player leaves the room.
/// </summary>
public class FriendsLobbyReconnectDialogBox : UIDialogBox
{
    public Label title, description;

    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("warning", TextColour.Amber);
        dialog.Title(out title);
        dialog.Body(out description);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.LeaveLobby).GetFirstButton()]);
    });

    public void Show()
    {
        title.SetLocalisedText(Texts.ReconnectTitle);
        // If the dialog is already open, it keeps its text, which says why the last attempt failed.
        if (IsActive()) return;
        description.SetLocalisedText(Texts.ReconnectInfo);
        Open();
    }

    public void DisplayError(PlayWithFriendsError error)
    {
        title.SetLocalisedText(Texts.ReconnectTitle);
        description.SetLocalisedText(ServerMaintenanceDialogBox.GetReconnectErrorText(error));
        if (!IsActive()) Open();
    }

    public override void OnBackButton()
    {
        Hide();
        PlayWithFriends.instance.lobbyManager.reconnectManager.Stop(true);
    }
}
