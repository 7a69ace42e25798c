/// <summary>Asks whether adverts may be chosen by what the player does, or tells how to take that back.</summary>
public class GDPRDialogBox : QuestionDialogBox
{
    public enum Type { Android, TargetedAd, PreIDFA, RevokePerm }

    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out text);
        Answers(dialog);
    });

    public void Show(Type dialogType, Action? inCancelAction, Action? inConfirmAction)
    {
        var (heading, words, confirm, cancel) = dialogType switch
        {
            Type.RevokePerm => (Texts.AdsOnTitle, Texts.AdsOnInfo, Texts.Continue, Texts.Cancel),
            _ => (Texts.AdsOnTitle, Texts.AdsOnInfo, Texts.Continue, ""),
        };
        Show(inCancelAction, cancel, inConfirmAction, confirm, words, heading);
    }
}
