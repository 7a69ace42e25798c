/// <summary>Nothing is sold to somebody who waits for a race.</summary>
public class PurchasesDisabledDialogBox : UIDialogBox
{
    protected override void Layout(Ui ui) => ui.Notice(dialog =>
    {
        dialog.Sign("lock", Ink.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).Button()]);
    });

    public void Show() => Open();

    /// <summary>It says something of the dialog below, and goes with it, unless the page below sells, too.</summary>
    public static void HideWith()
    {
        var ui = UIManager.instance;
        if (ui.dialogBoxManager?.TryGetCachedDialog<PurchasesDisabledDialogBox>() is not { } notice || !notice.IsActive()) return;
        if (!Game.instance.raceQueueManager.isInQueue || ui.currentScreen is not { navBarSettings.showPurchaseDisabledWarning: true }) notice.Hide();
    }

    public override void OnBackButton() => Hide();
}
