/*
 * Calls backend functions by name to give or sell materials, forfeit a race and reset the career.
 * Materials and race ticks are taken from the reply once it can be deserialized; the reset only
 * waits for a reply and then restarts the game.
 */
using Career;

/// <summary>Materials for parts and engines: the first ones, and those that are bought.</summary>
public static class DevelopmentItems
{
    public const string DevItems_GiveInitialDevCurrency = "DevItems_GiveInitialDevCurrency_2024.1.0", DevItems_PurchaseDevItem = "DevItems_PurchaseDevItem_2024.1.0";

    public static void GiveInitialDevCurrency() => PlayFabUtils.ExecuteCloudScript(DevItems_GiveInitialDevCurrency, reply =>
    {
        // A reply that can't be read leaves the materials as they are.
        if (PlayFabUtils.TryDeserializeCloudScriptResult<DevelopmentCurency>(reply, out var materials)) Game.instance.userDataManager.SetDevCurrency(materials);
    }, PlayFabUtils.OnErrorCallback);

    public static void PurchaseDevItem(int type, int amount, Action<Payout>? finished)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        PlayFabUtils.ExecuteCloudScript(DevItems_PurchaseDevItem, new RequestPurchaseDevItem { DevItem = type, Amount = amount }, reply =>
        {
            // Hidden before the reply is read, so that the early return below doesn't leave the
            // dialog open.
            TalkingToPlayfabDialogBox.HideModal();
            if (!PlayFabUtils.TryDeserializeCloudScriptResult<PurchaseDevItemResults>(reply, out var result)) return;
            BackendCalls.Pay(CurrencyType.Tokens, result.PT, TallyhornManager.VCPurchaseEvent.DevCurrency);
            // Adding type to Material_Common1 needs the reward types to follow one another in the
            // order of DevItems: type 2 is the second member after Material_Common1 and reads
            // DevItems[2]. The value is the amount bought, the total what the backend now counts.
            var bought = Payout.Take(new GlobalPlayerResult
            {
                rewardType = GlobalPlayerReward.RewardType.Material_Common1 + type, rewardValue = amount, rewardTotalValue = result.DevCurrency.DevItems[type],
            });
            // Stored before the store is refreshed and the caller is told, so that both find the
            // new amounts.
            Game.instance.userDataManager.SetDevCurrency(result.DevCurrency);
            Game.instance.storeManager.RefreshStoreScreen();
            finished?.Invoke(bought);
        }, PlayFabUtils.OnErrorCallback);
    }
}

/// <summary>Both cars are withdrawn. What every race costs it costs all the same.</summary>
public static class ForfeitRace
{
    public const string PostRace_ForfeitRace = "PostRace_ForfeitRace_2024.1.0";

    public static void OnForfeitRace() => PlayFabUtils.ExecuteCloudScript(PostRace_ForfeitRace, reply =>
    {
        // Uses the same ApplyTicks as a race that was driven, so changes there also affect
        // forfeits.
        if (PlayFabUtils.TryDeserializeCloudScriptResult<PostRaceTicksResult>(reply, out var ticks)) PostRaceRewards.ApplyTicks(ticks);
    }, PlayFabUtils.OnErrorCallback);
}

/// <summary>Begins the career anew.</summary>
public static class ResetProgress
{
    public const string Function = "ResetProgress_2024.1.0";

    public static void ResetAccountProgrss()
    {
        TalkingToPlayfabDialogBox.ShowModal();
        // The reply's content is ignored; its arrival alone starts the restart, and an error goes
        // to the error callback instead.
        PlayFabUtils.ExecuteCloudScript(Function, _ => App.instance.RestartGame(false, true), PlayFabUtils.OnErrorCallback);
    }
}
