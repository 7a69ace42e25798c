/// <summary>The dialog for all questions and notices that don't need a dialog of their own.</summary>
public class GenericConfirmationDialogBox : QuestionDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        AddAnswerButtons(dialog);
    });

    private static GenericConfirmationDialogBox? Free => UIManager.InstanceExists
        ? UIManager.instance.dialogBoxManager?.GetDialog<GenericConfirmationDialogBox>()
        : null;

    /// <summary>Shows a notice with one button.</summary>
    public static void ShowMessage(string title, string text, string button, Action? then = null) =>
        Free?.Show(null, null, then, button, text, title);

    /// <summary>
    /// Tells the player why a button does nothing. The notice belongs
    /// to the current page, and closes when the player leaves it.
    /// </summary>
    public static void ExplainUnavailableAction(string title, string text, string button)
    {
        ShowMessage(title, text, button);
        if (Free is { } notice) notice.closesWithPage = true;
    }

    /// <summary>Asks the player to confirm something. If he cancels, nothing happens.</summary>
    public static void Confirm(string title, string text, string button, Action? onConfirmed) =>
        Free?.Show(null, Texts.Cancel, onConfirmed, button, text, title);
}
