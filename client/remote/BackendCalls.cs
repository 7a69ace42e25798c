using Career;

/// <summary>Calls of server functions, and what their answers have in common.</summary>
public static class BackendCalls
{
    /// <summary>Calls a server function: <c>Send(server => server.Driver_SkipCooldown(new() { DriverID = id }), result => …)</c>.</summary>
    /// <param name="done">Gets the reply when what was asked has been granted.</param>
    /// <param name="failed">It was refused, or there was no answer; the player has been told.</param>
    /// <param name="waits">Nothing else can be pressed until the answer is there.</param>
    /// <param name="error">Takes a call without an answer in place of the player and of <paramref name="failed"/>.</param>
    /// <param name="skip_queue">Sends it now, however many went out just before, and whatever still waits for its answer.</param>
    public static void Send<TReply>(Func<IServerFunctions, TReply> function, Action<TReply> done, Action? failed = null, bool waits = false,
        Action<BackendError>? error = null, PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, bool skip_queue = false) =>
        Send(function, (result, _) => done(result), failed, waits, error, priority, skip_queue);

    /// <summary>The same for whoever calls several functions and books their cost: <paramref name="done"/> also hears which one answered.</summary>
    public static void Send<TReply>(Func<IServerFunctions, TReply> function, Action<TReply, string> done, Action? failed = null, bool waits = false,
        Action<BackendError>? error = null, PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal, bool skip_queue = false)
    {
        var call = FunctionCall.Of(server => function(server));
        Send(call, reply =>
        {
            if (PlayFabUtils.TryDeserializeCloudScriptResult<TReply>(reply, out var result)) done(result, call.Function);
            else failed?.Invoke();
        }, waits, error ?? (broken =>
        {
            PlayFabUtils.OnErrorCallback(broken);
            failed?.Invoke();
        }), priority, skip_queue);
    }

    /// <summary>Calls a server function that answers nothing.</summary>
    /// <param name="answered">Also after a refusal, of which nobody has been told: <see cref="PlayFabUtils.CheckForError"/> does.</param>
    /// <param name="error">Takes a call without an answer; else the player is told.</param>
    public static void Send(Action<IServerFunctions> function, Action<FunctionReply>? answered = null, bool waits = false, Action<BackendError>? error = null,
        PlayFabUtils.Priority priority = PlayFabUtils.Priority.Normal) =>
        Send(FunctionCall.Of(function), answered, waits, error ?? PlayFabUtils.OnErrorCallback, priority, skip_queue: false);

    private static void Send(FunctionCall call, Action<FunctionReply>? answered, bool waits, Action<BackendError> error, PlayFabUtils.Priority priority, bool skip_queue)
    {
        TalkingToPlayfabDialogBox.ShowWhile(() => waits);
        PlayFabUtils.ExecuteCloudScript(call.Function, call.Request, reply =>
        {
            waits = false;
            answered?.Invoke(reply);
        }, broken =>
        {
            waits = false;
            error(broken);
        }, priority: priority, skip_queue: skip_queue);
    }

    /// <summary>The backend has taken the price and says what is left.</summary>
    public static void Pay(CurrencyType currency, int balance, TallyhornManager.VCPurchaseEvent reason)
    {
        TallyhornManager.SaveCurrencyDataSnapshot();
        Game.instance.financeManager.Set(currency, balance, forceUpdate: false, sendEvent: true);
        TallyhornManager.OnVirtualCurrencyPurchaseEvent(reason, currency, balance, true);
    }

    /// <summary>The same for a function that may bring something as well as cost it.</summary>
    /// <param name="function">Its name, which the booking carries.</param>
    /// <param name="money">What is left; none when it hasn't changed.</param>
    public static void Settle(string function, int? money, int? tokens)
    {
        foreach (var (currency, left) in new[] { (CurrencyType.Money, money), (CurrencyType.Tokens, tokens) })
        {
            if (left is not { } balance) continue;
            TallyhornManager.SaveCurrencyDataSnapshot();
            Game.instance.financeManager.Set(currency, balance, forceUpdate: false, sendEvent: true);
            TallyhornManager.OnVirtualCurrencyEvent(function, currency, balance, true);
        }
    }
}
