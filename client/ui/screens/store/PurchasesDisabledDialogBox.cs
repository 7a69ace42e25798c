/// <summary>Says that the player can't buy anything while he waits for a race.</summary>
public class PurchasesDisabledDialogBox : UIDialogBox
{
    protected override void Layout(UIBuilder ui) => ui.LayoutNoticeDialog(dialog =>
    {
        dialog.Sign("lock", TextColour.Bad);
        dialog.Title(Texts.PurchasesWaitTitle);
        dialog.Body(Texts.PurchasesWait);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Ok).GetFirstButton()]);
    });

    public void Show() => Open();

    public static void ShowOrHide(bool isNeeded)
    {
        if (isNeeded)
            UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
        else
            HideUnlessPageSellsItems();
    }

    /// <summary>
    /// Call when a dialog that sells something closes. Hides this notice, unless the
    /// page behind that dialog also sells something and therefore still needs the notice.
    /// </summary>
    public static void HideUnlessPageSellsItems()
    {
        var ui = UIManager.instance;
        if (ui.dialogBoxManager?.TryGetCachedDialog<PurchasesDisabledDialogBox>() is not { } dialog
            || !dialog.IsActive())
            return;
        if (!Game.instance.raceQueueManager.isInQueue || ui.currentScreen is not
            { navBarSettings.showPurchaseDisabledWarning: true })
            dialog.Hide();
    }
}
