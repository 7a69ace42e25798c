/*
 * Sends two requests to the backend and stores the material state from each reply in the user
 * data; a purchase also pays its tokens and hands the resulting payout to the caller.
 */
using Career;

/// <summary>Requests materials for parts and engines: those that a new player gets, and those that he buys.</summary>
public static class DevelopmentItems
{
    public static void GiveInitialDevCurrency() =>
        BackendClient.Send(server => server.DevItems_GiveInitialDevCurrency(),
            Game.instance.userDataManager.SetDevCurrency);

    public static void PurchaseDevItem(int type, int amount, Action<Payout>? onFinished) =>
        BackendClient.Send(server => server.DevItems_PurchaseDevItem(new() { DevItem = type, Amount = amount }),
            result =>
            {
                BackendClient.Pay(CurrencyType.Tokens, result.PT, TallyhornManager.VCPurchaseEvent.DevCurrency);
                // The reward type is an offset from the first material, so type 2 becomes
                // Material_Common1 + 2.
                var payout = Payout.Apply(new GlobalPlayerResult
                {
                    rewardType = GlobalPlayerReward.RewardType.Material_Common1 + type,
                    rewardValue = amount,
                    rewardTotalValue = result.DevCurrency.DevItems[type],
                });
                // Stored before onFinished runs, so the callback reads the new amounts.
                Game.instance.userDataManager.SetDevCurrency(result.DevCurrency);
                Game.instance.storeManager.RefreshStoreScreen();
                onFinished?.Invoke(payout);
            }, blocksInput: true);
}
