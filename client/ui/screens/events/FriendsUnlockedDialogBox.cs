/// <summary>Tells the player that he can race with friends from now on. The second tier unlocks this.</summary>
public class FriendsUnlockedDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("friends", TextColour.Amber);
        dialog.Title(Texts.FriendsOpenTitle);
        dialog.Body(Texts.FriendsOpenInfo);
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Okay).GetFirstButton()]);
    });

    public void Show() => Open();
}
