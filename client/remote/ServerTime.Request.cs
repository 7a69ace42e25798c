using Career;

public static partial class ServerTime
{
    /// <summary>Whether the backend's time is known, and no new request for it is open.</summary>
    public static bool isReady => Services.Current.IsServerTimeKnown;

    /// <summary>
    /// The machine's clock minus the time for which the game has run. This
    /// only changes when the clock is set, or when the machine was asleep.
    /// </summary>
    private static DateTime Set => Now - Services.Current.Clock.Elapsed;

    /// <summary>Measures the difference between the backend's clock and this machine's.</summary>
    public static void GetServerTime() => RequestTime(() => { }, PlayFabUtils.OnErrorCallback);

    /// <summary>Asks for the backend's time again if the machine's clock has been set.</summary>
    public static void CheckClockChange()
    {
        if (!isReady || (Set - Services.Current.GameStartTimeBySystemClock).Duration() < TimeSpan.FromSeconds(1)
            || !Services.Current.IsOnline)
            return;
        var previousOffset = GetServerTimeOffset();
        RequestTime(() =>
        {
            // Refresh the page, because its countdowns were computed with the old difference between the clocks.
            if ((GetServerTimeOffset() - previousOffset).Duration() > TimeSpan.FromSeconds(1)
                && Game.IsActiveAndComplete()
                && Game.instance.stateManager.IsInState(EGameState.Frontend) && !UIManager.instance.isChangingScreen)
                UIManager.instance.RefreshCurrentPage();
        }, static _ => Services.Current.IsServerTimeKnown = true);
    }

    /// <summary>
    /// Asks for the backend's time. Repeats the request while the backend is
    /// busy or out of reach, because the game can't start without the time.
    /// </summary>
    /// <param name="onFailed">
    /// Called if the backend refuses the request. It isn't repeated then, but the next login asks for the time again.
    /// </param>
    private static void RequestTime(Action onDone, Action<BackendError> onFailed)
    {
        var callTracker = Services.Current.BackendCallTracker;
        var game = Services.Current.BackendCallTracker.Game;
        (Services.Current.IsServerTimeKnown, Services.Current.GameStartTimeBySystemClock) = (false, Set);
        var requestTime = Now;
        PlayFabUtils.SendRequest(new GetServerTimeRequest(), reply =>
        {
            Services.Current.IsServerTimeKnown = true;
            // The reply may be delayed, for instance if the machine was asleep.
            // Ignore any difference between the clocks that this delay can explain.
            var min = reply.Time - Now;
            var max = reply.Time - requestTime;
            // Keep the game's clock slightly behind the backend's. If it were ahead, the game would begin
            // a new day too early, and the backend would still send the data of the previous day.
            var offsetToStayBehindServer = (max < TimeSpan.Zero ? max : TimeSpan.Zero) - TimeSpan.FromSeconds(1);
            Services.Current.ServerTimeOffset = min > offsetToStayBehindServer ? min : offsetToStayBehindServer;
            onDone();
        }, error =>
        {
            if (BackendErrorCode.IsTransient(error.Code) && App.IsActive())
                App.instance.Run(RequestAgain());
            else
                onFailed(error);
        });

        IEnumerator<Wait> RequestAgain()
        {
            yield return Wait.Seconds(PlayFabUtils.RETRY_WAIT);
            if (game == callTracker.Game) RequestTime(onDone, onFailed);
        }
    }
}

public sealed partial class Services
{
    internal bool IsServerTimeKnown { get; set; }
    internal DateTime GameStartTimeBySystemClock { get; set; }
}
