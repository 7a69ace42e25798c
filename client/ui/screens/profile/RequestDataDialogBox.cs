/*
 * Adds an e-mail field to the question dialog and lets the player confirm only while the field
 * holds text that parses as an address.
 */
using System.Net.Mail;

/// <summary>
/// Asks for the player's e-mail address before his data is written to a file or his account is deleted.
/// </summary>
public class RequestDataDialogBox : QuestionDialogBox
{
    public TextInput emailInputField;

    public string emailAddress => emailInputField.Text;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        dialog.Content.Input(out emailInputField, "name@example.com");
        AddAnswerButtons(dialog);
        emailInputField.Changed.AddPermanent(OnEmailChanged);
    });

    public override void Show(Action? inCancelAction, string? inCancelID, Action? inConfirmAction, string? inConfirmID,
        string? inTextID, string? inTitleID)
    {
        emailInputField.Text = "";
        // Turns the confirm button off for the empty field, without relying on the assignment
        // above to raise Changed.
        OnEmailChanged("");
        base.Show(inCancelAction, inCancelID, inConfirmAction, inConfirmID, inTextID, inTitleID);
        Input.FocusedControl = emailInputField;
    }

    private void OnEmailChanged(string email) => continueButtonInteractable = IsEmailValid(email);

    /// <summary>
    /// Checks only the form, not whether the mailbox exists. TryCreate returns false for bad text
    /// instead of throwing.
    /// </summary>
    public static bool IsEmailValid(string address) => MailAddress.TryCreate(address, out _);
}
