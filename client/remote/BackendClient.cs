using Career;

/// <summary>Calls server functions on the backend, and updates the player's balances from their replies.</summary>
public static class BackendClient
{
    /// <summary>
    /// Calls a server function: <c>Send(server =>
    /// server.Driver_SkipCooldown(new() { DriverID = id }), result => …)</c>.
    /// </summary>
    /// <param name="onDone">Called with the result if the server granted the request.</param>
    /// <param name="onFailed">
    /// Called if the request was refused or, without <paramref name="onError"/>,
    /// if it failed with an error. Outside races, the player has been notified by then.
    /// </param>
    /// <param name="blocksInput">Whether all input is blocked until the reply arrives.</param>
    /// <param name="onError">
    /// Called instead of <paramref name="onFailed"/> if the request failed with an error,
    /// for example because the player's login has expired. The player isn't notified
    /// then. If there is no reply, the request is usually repeated until one arrives.
    /// </param>
    /// <param name="skip_queue">
    /// Whether to send the request at once, despite the limit on requests and without waiting for earlier replies.
    /// </param>
    public static void Send<TReply>(Func<IServerFunctions, TReply> function, Action<TReply> onDone,
        Action? onFailed = null, bool blocksInput = false, Action<BackendError>? onError = null,
        PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, bool skip_queue = false) =>
        Send(function, (result, _) => onDone(result), onFailed, blocksInput, onError, priority, skip_queue);

    /// <summary>
    /// Calls a server function, and also passes its name to <paramref name="onDone"/>,
    /// for callers that record the cost of several functions.
    /// </summary>
    public static void Send<TReply>(Func<IServerFunctions, TReply> function, Action<TReply, string> onDone,
        Action? onFailed = null, bool blocksInput = false, Action<BackendError>? onError = null,
        PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, bool skip_queue = false)
    {
        var call = ServerRequestBuilder.FromCall(server => function(server));
        Send(call, reply =>
        {
            if (PlayFabUtils.TryDeserializeCloudScriptResult<TReply>(reply, out var result))
                onDone(result, call.FunctionName);
            else
                onFailed?.Invoke();
        }, blocksInput, onError ?? (error =>
        {
            PlayFabUtils.OnErrorCallback(error);
            onFailed?.Invoke();
        }), priority, skip_queue);
    }

    /// <summary>Calls a server function that returns no data.</summary>
    /// <param name="onReply">
    /// Called with the reply, also after a refusal, which
    /// <see cref="PlayFabUtils.CheckForError"/> reports to the player.
    /// </param>
    /// <param name="onError">Called if there is no reply; if null, the player is notified.</param>
    public static void Send(Action<IServerFunctions> function, Action<FunctionReply>? onReply = null,
        bool blocksInput = false, Action<BackendError>? onError = null,
        PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, bool skip_queue = false) =>
        Send(ServerRequestBuilder.FromCall(function), onReply, blocksInput, onError ?? PlayFabUtils.OnErrorCallback,
            priority, skip_queue);

    private static void Send(ServerRequestBuilder call, Action<FunctionReply>? onReply, bool blocksInput,
        Action<BackendError> onError, PlayFabUtils.Priority priority, bool skip_queue)
    {
        TalkingToPlayfabDialogBox.ShowWhile(() => blocksInput);
        PlayFabUtils.ExecuteCloudScript(call.FunctionName, call.Request, reply =>
        {
            blocksInput = false;
            onReply?.Invoke(reply);
        }, error =>
        {
            blocksInput = false;
            onError(error);
        }, priority: priority, skip_queue: skip_queue);
    }

    /// <summary>Call when the backend has charged the player: updates his balance and records the purchase.</summary>
    public static void Pay(CurrencyType currency, int balance, TallyhornManager.VCPurchaseEvent reason)
    {
        TallyhornManager.SaveCurrencyDataSnapshot();
        Game.instance.financeManager.Set(currency, balance, shouldShowGainsAtOnce: false,
            shouldNotifyBalanceListeners: true);
        TallyhornManager.OnVirtualCurrencyPurchaseEvent(reason, currency, balance, true);
    }

    /// <summary>
    /// Updates the player's money and tokens after a server function
    /// that may pay as well as charge him, and records the change.
    /// </summary>
    /// <param name="function">The function's name, under which the change is recorded.</param>
    /// <param name="money">The new balance; null if it hasn't changed.</param>
    public static void UpdateBalancesAfterCall(string function, int? money, int? tokens)
    {
        foreach (var (currency, left) in new[] { (CurrencyType.Money, money), (CurrencyType.Tokens, tokens) })
        {
            if (left is not { } balance) continue;
            TallyhornManager.SaveCurrencyDataSnapshot();
            Game.instance.financeManager.Set(currency, balance, shouldShowGainsAtOnce: false,
                shouldNotifyBalanceListeners: true);
            TallyhornManager.OnVirtualCurrencyEvent(function, currency, balance, true);
        }
    }
}
