using Career;

/// <summary>Tells the player that a friend has invited him to a race.</summary>
public class FriendsInviteDialogBox : UIDialogBox
{
    public Label message;
    public UITeamLogo logo;
    private PWFInviteData mInviteData = new();

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Content.Row(row => row.Add(out logo).Size(72, 72)).Height(72);
        dialog.Title(out message);
        message.IsPlainText = true;
        message.MaxLines = 3;
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.DismissInvitation).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.JoinRoom).GetFirstButton();
        });
    });

    public void Setup(PWFInviteData invitation)
    {
        mInviteData = invitation;
        logo.badge.Look = CosmeticLooks.GetTeamLogo(invitation.SenderPlayfabID, invitation.SenderDisplayName,
            invitation.Cosmetics);
        logo.Setup(invitation.SenderPlayfabID, invitation.AvatarURL, (VIPStatus)invitation.VIPStatus);
        message.Text = Localisation.Format(Texts.LobbyInvite, invitation.SenderDisplayName);
    }

    public void Show() => Open();

    public override void OnContinueButton()
    {
        Hide();
        PlayWithFriends.instance.invitesManager.ClearQueue();
        // Saves the invitation as a link that the player can follow later. He may have to drive another race first, if
        // it has begun while this dialog was open.
        DeeplinkListener.instance?.SaveInvitationAsDeeplink(mInviteData);
    }

    /// <summary>
    /// Lets the next invitation be shown. This is also needed if the game
    /// restarts and closes the dialog before the player has answered.
    /// </summary>
    protected override void OnDeactivate() => PlayWithFriends.sInstance?.invitesManager.InvitationClosed();
}
