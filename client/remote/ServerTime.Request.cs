using Career;

public static partial class ServerTime
{
    /// <summary>Whether the backend has told its time since the last question.</summary>
    public static bool isReady => Services.Current.ServerTimeIsKnown;

    /// <summary>Where the clock stands beside the time that the game has run. That changes when somebody sets it.</summary>
    private static DateTime Set => Now - Services.Current.Clock.Ran;

    /// <summary>Measures by how much the backend's clock is ahead.</summary>
    public static void GetServerTime() => Ask(() => { }, PlayFabUtils.OnErrorCallback);

    /// <summary>Asks anew when the machine's clock has been set.</summary>
    public static void Watch()
    {
        if (!isReady || (Set - Services.Current.ServerTimeAskedAt).Duration() < TimeSpan.FromSeconds(1) || !Services.Current.IsOnline) return;
        var before = GetServerTimeOffset();
        Ask(() =>
        {
            // What a page counts down to was reckoned by the clock before.
            if ((GetServerTimeOffset() - before).Duration() > TimeSpan.FromSeconds(1) && Game.IsActiveAndComplete()
                && Game.instance.stateManager.IsInState(EGameState.Frontend) && !UIManager.instance.isChangingScreen) UIManager.instance.RefreshCurrentPage();
        }, static _ => Services.Current.ServerTimeIsKnown = true);
    }

    /// <summary>No start goes on without that, so a lost answer is asked for again.</summary>
    /// <param name="failed">There will be none: the next login asks.</param>
    private static void Ask(Action done, Action<BackendError> failed)
    {
        var (calls, game) = (Services.Current.BackendCalls, Services.Current.BackendCalls.Game);
        (Services.Current.ServerTimeIsKnown, Services.Current.ServerTimeAskedAt) = (false, Set);
        var asked = Now;
        PlayFabUtils.Ask(new GetServerTimeRequest(), reply =>
        {
            Services.Current.ServerTimeIsKnown = true;
            // Much may pass before the answer, when the machine sleeps: what can be explained by waiting is no difference of the clocks.
            var (least, most) = (reply.Time - Now, reply.Time - asked);
            // Rather a little late than early: at the day's turn the backend would still tell of the old day.
            var latest = (most < TimeSpan.Zero ? most : TimeSpan.Zero) - TimeSpan.FromSeconds(1);
            Services.Current.ServerTimeOffset = least > latest ? least : latest;
            done();
        }, error =>
        {
            if (BackendErrorCode.IsPassing(error.Code) && App.IsActive()) App.instance.Run(AskAgain());
            else failed(error);
        });

        IEnumerator<Wait> AskAgain()
        {
            yield return Wait.Seconds(PlayFabUtils.RETRY_WAIT);
            if (game == calls.Game) Ask(done, failed);
        }
    }
}

public sealed partial class Services
{
    internal bool ServerTimeIsKnown { get; set; }
    internal DateTime ServerTimeAskedAt { get; set; }
}
