/// <summary>Asks or tells anything that needs no dialog of its own.</summary>
public class GenericConfirmationDialogBox : QuestionDialogBox
{
    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        Answers(dialog);
    });
}
