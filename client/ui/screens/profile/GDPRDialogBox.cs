/// <summary>
/// Explains which data is stored for adverts, and asks whether adverts may be personalised.
/// If the player has already agreed to this, asks whether he wants to withdraw his consent.
/// </summary>
public class GDPRDialogBox : QuestionDialogBox
{
    public enum Type { Android, TargetedAd, PreIDFA, RevokePerm }

    public Node MoneyIconObject;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Sign("cash", TextColour.Good).GetNode(out MoneyIconObject);
        dialog.Title(out title);
        dialog.Body(out text);
        AddAnswerButtons(dialog);
    });

    public void Show(Type dialogType, Action? inCancelAction, Action? inConfirmAction)
    {
        var (heading, message, confirm, cancel) = dialogType switch
        {
            Type.Android => (Texts.DataUseTitle, Texts.DataUseInfo, Texts.Ok, ""),
            Type.TargetedAd => (Texts.AdsConsentTitle, Texts.AdsConsentInfo, Texts.Allow, Texts.NoThanks),
            Type.PreIDFA => (Texts.TrackingTitle, Texts.TrackingInfo, Texts.Allow, Texts.NoThanks),
            _ => (Texts.AdsConsentTitle, Texts.AdsRevokeInfo, Texts.KeepIt, Texts.TurnOff),
        };
        MoneyIconObject.SetActive(dialogType != Type.Android);
        Show(inCancelAction, cancel, inConfirmAction, confirm, message, heading);
    }
}
