/// <summary>Lets the host remove a player from the room, for now or for good.</summary>
public class KickPlayerDialogBox : UIDialogBox
{
    public Label text;
    public Toggle banToggle;
    /// <summary>
    /// Set by Show and read when the continue button is pressed, since that handler takes no
    /// arguments.
    /// </summary>
    private PWFGroupSlot? mTargetPlayerSlot;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Title(out text);
        // The title contains a player's name, which must appear as it is and not be read as
        // formatting.
        text.IsPlainText = true;
        dialog.Content.Row(row =>
        {
            row.Switch(out banToggle);
            row.Body(Texts.AlsoBan).Grow();
        }, 16).Height(52);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            continueButton = buttons.DangerButton(Texts.RemoveMember).GetFirstButton();
        });
    });

    public void Show(PWFGroupSlot slot)
    {
        mTargetPlayerSlot = slot;
        text.Text = Localisation.Format(Texts.KickTitle, GetPlayerName(slot));
        // The dialog keeps its switch between uses, so a ban chosen for one player would otherwise
        // be preselected for the next.
        banToggle.SetWithoutEvent(false);
        Open();
    }

    private static string GetPlayerName(PWFGroupSlot slot) => slot.playerData?.DisplayName ?? "";

    public override void OnContinueButton()
    {
        Hide();
        // Without a slot that holds a player, the dialog just closes. The local variable also ties
        // the ban confirmation below to this slot, even if Show is called for another one in the
        // meantime.
        if (mTargetPlayerSlot is not { isPlayer: true } target) return;
        var lobbyManager = PlayWithFriends.instance.lobbyManager;
        // Removing takes effect at once, while a ban needs a second confirmation; cancelling that
        // one neither bans nor removes the player.
        if (!banToggle.On)
            lobbyManager.KickGroupMember(target.playfabID);
        else
            GenericConfirmationDialogBox.Confirm(Texts.BanTitle,
                Localisation.Format(Texts.BanInfo, GetPlayerName(target)), Texts.Ban,
                () => lobbyManager.BanGroupMember(target.playfabID));
    }
}
