/// <summary>Asks the player to confirm the cost of a driver's contract before it is paid.</summary>
public class ConfirmContractPopup : UIDialogBox
{
    public Label driverName;
    public UIPrimaryPurchaseButton purchaseButton;
    private Action? mOnConfirmAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("contract");
        dialog.Title(out driverName);
        dialog.Content.Add(out purchaseButton).Height(56);
        dialog.Buttons(buttons => backButtons = [buttons.Second(Texts.Cancel).GetFirstButton()]);
        purchaseButton.showFinanceDialogBox = false;
        driverName.IsPlainText = true;
    });

    public void Show(DriverInventoryItem driver, Action onConfirm)
    {
        Open();
        mOnConfirmAction = onConfirm;
        driverName.Text = driver.name;
        purchaseButton.Setup(driver.renewalPurchase, OnPurchaseButton, true);
        SetWaitingForReply(false);
        Input.FocusedControl = purchaseButton.button;
    }

    /// <summary>
    /// Runs the caller's action, and leaves the dialog open. The caller closes the dialog when the backend has replied.
    /// </summary>
    private void OnPurchaseButton()
    {
        SetWaitingForReply(true);
        mOnConfirmAction?.Invoke();
    }

    private void SetWaitingForReply(bool isWaitingForReply)
    {
        backButtonInteractable = !isWaitingForReply;
        purchaseButton.SetInteractable(!isWaitingForReply);
    }

    protected override void OnDeactivate() => mOnConfirmAction = null;
}
