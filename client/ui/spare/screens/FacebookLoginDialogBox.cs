/// <summary>
/// Explains what other players see if the player shows them his profile picture. He can't change this setting while he
/// waits for a race.
/// </summary>
public class FacebookLoginDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.LinkProfileTitle);
        dialog.Body(Texts.LinkProfileInfo);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.BeSeen).GetFirstButton());
    });

    public void Show()
    {
        continueButtonInteractable = !Game.instance.raceQueueManager.isInQueue;
        Open();
    }

    public override void OnContinueButton()
    {
        Hide();
        Game.instance.retentionRewards.facebookRewards.ToggleFacebookLoginState();
    }
}
