/// <summary>From the second tier on friends can race each other.</summary>
public class FriendsUnlockedDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Sign("friends", TextColour.Amber);
        dialog.Title(Texts.FriendsOpenTitle);
        dialog.Body(Texts.FriendsOpenInfo);
        dialog.Buttons(buttons => backButtons = [continueButton = buttons.Main(Texts.Okay).Button()]);
    });

    public void Show() => Open();
    public override void OnContinueButton() => Hide();
    public override void OnBackButton() => Hide();
}
