using Career;

/// <summary>What calls about the player's cards have in common.</summary>
internal static class BackendCalls
{
    /// <param name="waits">Nothing else can be pressed until the answer is there.</param>
    public static void Send<T>(string function, RequestBase request, Action<T> done, Action? failed = null, bool waits = false) where T : class
    {
        if (waits) TalkingToPlayfabDialogBox.ShowModal();
        PlayFabUtils.ExecuteCloudScript(function, request, reply =>
        {
            if (waits) TalkingToPlayfabDialogBox.HideModal();
            if (PlayFabUtils.TryDeserializeCloudScriptResult<T>(reply, out var result)) done(result);
            else failed?.Invoke();
        }, error =>
        {
            PlayFabUtils.OnErrorCallback(error);
            if (waits) TalkingToPlayfabDialogBox.HideModal();
            failed?.Invoke();
        });
    }

    /// <summary>The backend has taken the price and says what is left.</summary>
    public static void Pay(CurrencyType currency, int balance, TallyhornManager.VCPurchaseEvent reason)
    {
        TallyhornManager.SaveCurrencyDataSnapshot();
        Game.instance.financeManager.Set(currency, balance, forceUpdate: false, sendEvent: true);
        TallyhornManager.OnVirtualCurrencyPurchaseEvent(reason, currency, balance, true);
    }

    /// <summary>The same for a function that may bring something as well as cost it.</summary>
    public static void Settle(CurrencyType currency, int balance, string function)
    {
        TallyhornManager.SaveCurrencyDataSnapshot();
        Game.instance.financeManager.Set(currency, balance, forceUpdate: false, sendEvent: true);
        TallyhornManager.OnVirtualCurrencyEvent(function, currency, balance, true);
    }
}
