/// <summary>Asks before the team is entered for a race by itself.</summary>
public class MastersNotificationDialogBox : QuestionDialogBox
{
    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Sign("tournament");
        dialog.Title(out title);
        dialog.Body(out text);
        Answers(dialog);
    });

    public void Show(Action? cancelAction, Action? confirmAction) =>
        Show(cancelAction, Texts.Cancel, confirmAction, Texts.EnterByItself, Texts.AutomaticEntryInfo, Texts.AutomaticEntryTitle);
}
