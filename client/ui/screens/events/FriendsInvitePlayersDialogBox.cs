using Career;

/// <summary>Lists the friends whom the player can invite into his room.</summary>
public class FriendsInvitePlayersDialogBox : UIDialogBox
{
    public FriendsListAdapter friendsList;
    public Button shareCodeButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutListDialog(dialog =>
    {
        dialog.Title(Texts.InviteFriends);
        dialog.Content.Add(out friendsList).Grow();
        friendsList.CreateRows<UIFriendAddPlayersPopup>();
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Button(out shareCodeButton, Texts.CopyLink, "", ButtonKind.Outlined);
        shareCodeButton.Clicked.AddPermanent(() => ShareWrapper.ShareCurrentLobbyCode());
    });

    public void Show()
    {
        Open();
        var friendsManager = Game.instance.facebookFriendsManager;
        ShowFriends(friendsManager.Friends);
        friendsManager.GetFriends(ShowFriends);
    }

    public void ShowFriends(IReadOnlyList<FriendData> friends) =>
        friendsList.SetItems([.. friends.OrderByDescending(friend => friend.LastLogin)]);

    /// <summary>
    /// Closes the list, and then asks for permission to show
    /// notifications, so that the player notices when friends invite him.
    /// </summary>
    public override void OnBackButton()
    {
        Hide();
        if (App.IsActive()) App.instance.pushNotifications.AskForPermission();
    }
}
