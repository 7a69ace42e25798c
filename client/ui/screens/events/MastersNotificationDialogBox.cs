/// <summary>Asks the player whether his team should enter the tournament's next race automatically.</summary>
public class MastersNotificationDialogBox : QuestionDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Sign("tournament");
        dialog.Title(out title);
        dialog.Body(out text);
        AddAnswerButtons(dialog);
    });

    public void Show(Action? cancelAction, Action? confirmAction) =>
        Show(cancelAction, Texts.Cancel, confirmAction, Texts.EnterByItself, Texts.AutomaticEntryInfo,
            Texts.AutomaticEntryTitle);
}
