/*
 * Sends a headquarters request to the backend, shows a waiting dialog until it is answered or
 * fails, and copies the parts that the reply contains into the running game.
 */
using Career;

/// <summary>Asks the factory for something. Each answer brings it whole.</summary>
public static class HeadquartersUpgrade
{
    public const string Engineer_RenewEngineer = "Engineer_RenewEngineer_2024.1.0";

    /// <summary>Without a race engineer's contract nothing can be built.</summary>
    public static void RenewEngineer(Action? finished) => Ask(Engineer_RenewEngineer, new RequestBase(), finished);

    private static void Ask(string function, RequestBase request, Action? finished)
    {
        var waiting = UIManager.instance.dialogBoxManager.GetDialog<TalkingToPlayfabDialogBox>();
        waiting?.Show();
        // Money and tokens in the reply are new balances, not differences; null leaves the old
        // value. The callback finished runs last, so it sees the updated game, and is skipped on
        // failure.
        BackendCalls.Send<HeadquartersResponse>(function, request, result =>
        {
            waiting?.Hide();
            var game = Game.instance;
            if (result.HQData != null) game.headquarters.Setup(result.HQData);
            if (result.MN is { } money) game.financeManager.SetMoney(money);
            if (result.PT is { } tokens) game.financeManager.SetTokens(tokens);
            finished?.Invoke();
        }, () => waiting?.Hide());
    }
}
