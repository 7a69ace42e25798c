/// <summary>Greets the player once after an update that brought something new to race with.</summary>
public class UpdateDialogBox : UIDialogBox
{
    /// <summary>
    /// The answer is a constant, so a caller that asks here first is never told to greet the
    /// player.
    /// </summary>
    public static bool HasContentUpdateMessage() => false;

    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Title(Texts.UpdateThanks);
        dialog.Buttons(buttons => backButtons = [buttons.Main(Texts.Continue).Button()]);
    });

    public void Show()
    {
        // The key is set before the dialog opens, so it doesn't depend on the player pressing the
        // button.
        Preferences.SetText(PlayFabUtils.contentUpdateKey, "True");
        Open();
    }

    /// <summary>
    /// The only button is listed in backButtons, so pressing it and going back both lead on to the
    /// choice of a car.
    /// </summary>
    public override void OnBackButton()
    {
        Hide();
        UIManager.instance.ChangeScreen(UIScreenType.TutorialChooseCarScreen);
    }
}

/// <summary>For those who work on the game: what broke, and where.</summary>
public class UIUnhandledExceptionWarningDialogBox : UIDialogBox
{
    public Label descriptionLabel;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        sortOrder = 94;
        dialog.Sign("warning", Ink.Bad);
        dialog.Title(Texts.ErrorTitle);
        dialog.Body(out descriptionLabel);
        // Stack traces can be very long, so the limit keeps the dialog's height bounded.
        descriptionLabel.MaxLines = 14;
        dialog.Buttons(buttons => backButtons = [buttons.Main(Texts.Ok).Button()]);
    });

    public void ShowWarning(string stackTrace)
    {
        descriptionLabel.Text = stackTrace;
        Open();
    }

    public override void OnBackButton() => Hide();
}
