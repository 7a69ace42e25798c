using Career;

/// <summary>Asks for the key that opens a career from another machine.</summary>
public class EnterRecoveryKeyDialogBox : QuestionDialogBox
{
    public TextInput keyInputField;

    /// <summary>The entered key, written in the way that the backend expects; empty if the text isn't a key.</summary>
    public string Key => RecoveryKeys.Read(keyInputField.Text) ?? "";

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        dialog.Content.Input(out keyInputField, "XXXXX-XXXXX-XXXXX-XXXXX");
        AddAnswerButtons(dialog);
        keyInputField.Changed.AddPermanent(_ => continueButtonInteractable = Key != "");
        keyInputField.Submitted.AddPermanent(_ => continueButton?.Click());
    });

    public override void Show(Action? inCancelAction, string? inCancelID, Action? inConfirmAction, string? inConfirmID,
        string? inTextID, string? inTitleID)
    {
        keyInputField.Text = "";
        continueButtonInteractable = false;
        base.Show(inCancelAction, inCancelID, inConfirmAction, inConfirmID, inTextID, inTitleID);
        Input.FocusedControl = keyInputField;
    }
}
