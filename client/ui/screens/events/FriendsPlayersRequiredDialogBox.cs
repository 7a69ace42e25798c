/// <summary>Tells the host that he can't start a race alone, unless he is a gold member.</summary>
public class FriendsPlayersRequiredDialogBox : UIDialogBox
{
    public RoomCodeGraphic lobbyCode;
    public Button findOutMoreButton, shareCodeButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.MorePlayersTitle);
        dialog.Body(Texts.MorePlayersInfo);
        dialog.Content.Put("Code", out lobbyCode).Height(60);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Buttons(buttons =>
        {
            findOutMoreButton = buttons.Second(Texts.FindOutMore).GetFirstButton();
            shareCodeButton = buttons.MainButton(Texts.CopyLink).GetFirstButton();
        });
        // Both handlers are attached here, with the layout, and not in Show, which would add them
        // again at every opening.
        findOutMoreButton.Clicked.AddPermanent(OnFindOutMoreButton);
        shareCodeButton.Clicked.AddPermanent(() => ShareWrapper.ShareCurrentLobbyCode());
    });

    public void Show()
    {
        // Reads the code at each opening, because the layout is built without one and the player
        // may be in a different room by then.
        lobbyCode.Text = PlayWithFriends.instance.dataManager.GetUniqueCode();
        Open();
    }

    private void OnFindOutMoreButton()
    {
        // Closes this dialog before the store opens at its memberships.
        Hide();
        StoreScreen.OpenWithMemberships();
    }
}
