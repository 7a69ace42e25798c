/// <summary>Tells a team that has come far enough that companies would pay for a place on its cars.</summary>
public class SponsorsUnlockedDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Sign("contract", Ink.Good);
        dialog.Title(Texts.SponsorsOpen);
        dialog.Body(Texts.SponsorsOpenInfo);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
    });

    public void Show() => Open();

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        Hide();
        Game.instance.popupNotificationQueue.ShowNextNotification();
    }
}
