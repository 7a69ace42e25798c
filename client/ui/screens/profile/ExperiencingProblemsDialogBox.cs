/// <summary>Offers help to a player who isn't happy with the game.</summary>
public class ExperiencingProblemsDialogBox : UIDialogBox
{
    public Button getInContactButton;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Title(Texts.SomethingWrong);
        dialog.Body(Texts.ProblemsInfo);
        dialog.Buttons(buttons =>
        {
            // Only Cancel is registered as a back button, because the other button leads on to the
            // contact handler.
            backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()];
            getInContactButton = buttons.MainButton(Texts.GetInTouch).GetFirstButton();
        });
        // Connected once in Layout, so Show can be called repeatedly without adding the handler
        // again.
        getInContactButton.Clicked.AddPermanent(PreferencesScreen.OnGetInTouchButton);
    });

    public void Show() => Open();
}
