/// <summary>Asks or tells anything that needs no dialog of its own.</summary>
public class GenericConfirmationDialogBox : QuestionDialogBox
{
    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        sortOrder = 50;
        dialog.Title(out title);
        dialog.Body(out text);
        Answers(dialog);
    });
}
