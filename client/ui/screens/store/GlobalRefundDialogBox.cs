/*
 * Shows a gift of money and books it when the player collects it. Show takes the displayed amount
 * from the balance table, while the amount that is booked comes with the server's answer.
 */
using Career;

/// <summary>Gives the player a present of money from the makers of the game.</summary>
public class GlobalRefundDialogBox : UIDialogBox
{
    public RewardCell gift;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Panel.Add(out gift).AlongTop(220, 60, 48, 48).IgnoreLayout();
        dialog.Content.Space(300);
        dialog.Title(Texts.GiftTitle, isCentred: true);
        dialog.Body(Texts.GiftText);
        dialog.Action(out continueButton, Texts.Collect);
    });

    public void Show()
    {
        gift.Setup(
            RewardLooks.Currency(CurrencyType.Money, Game.instance.titleDataManager.balanceDataTable.refundAmount),
            RewardState.NotReached);
        continueButtonInteractable = true;
        Open();
    }

    public override void OnContinueButton()
    {
        // Switched off before the request goes out, so that a second press can't send another.
        // After a result, the dialog leaves its closing to the flight of the money.
        continueButtonInteractable = false;
        BackendClient.Send(server => server.DeveloperGift_Collect(), result =>
        {
            var money = Payout.Apply(result);
            Game.instance.userDataManager.SetDevGifts(result.gifts);
            money.FlyToWallet(gift.Node, Hide);
        }, Hide, blocksInput: true);
    }
}
