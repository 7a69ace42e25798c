/// <summary>Nothing is sold to somebody who waits for a race.</summary>
public class PurchasesDisabledDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        sortOrder = 45;
        dialog.Sign("lock", Ink.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show() => Open();

    /// <summary>It says something of the dialog below, and goes with it.</summary>
    public static void HideWith()
    {
        if (UIManager.instance.dialogBoxManager.TryGetCachedDialog<PurchasesDisabledDialogBox>() is { } notice && notice.IsActive()) notice.Hide();
    }

    public override void OnBackButton() => Hide();
}
