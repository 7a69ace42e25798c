/// <summary>Shows developers an unhandled exception, and where it was thrown.</summary>
public class UIUnhandledExceptionWarningDialogBox : UIDialogBox
{
    public Label descriptionLabel;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Sign("warning", TextColour.Bad);
        dialog.Title(Texts.ErrorTitle);
        dialog.Body(out descriptionLabel);
        // A stack trace can have far more lines than a dialog has room for, so the label is
        // limited to 14.
        descriptionLabel.MaxLines = 14;
        dialog.Buttons(buttons => backButtons = [buttons.MainButton(Texts.Ok).GetFirstButton()]);
    });

    /// <summary>
    /// Sets the text before opening, so the dialog never appears with the previous trace.
    /// </summary>
    public void ShowWarning(string stackTrace)
    {
        descriptionLabel.Text = stackTrace;
        Open();
    }
}
