/// <summary>
/// Checks whether the player's match still exists while the match server doesn't answer. If only the player's
/// own connection is down, the match goes on, and he is back in it as soon as he is online.
/// </summary>
/// <param name="phase">The phase of the match to which the check belongs.</param>
/// <param name="isLeaving">Whether the player has chosen to leave the match; null if he can't do so in this phase.</param>
public sealed class LostMatchCheck(GameState phase, Func<bool>? isLeaving = null)
{
    private const float MatchQueryIntervalSeconds = 5;

    private double mNextMatchQueryTime;

    private bool IsLeaving => isLeaving?.Invoke() == true;

    /// <summary>
    /// Whether the player has already left this phase. When the backend can be reached again, it replies
    /// to all waiting requests at once, and the first reply may have taken the player to another state.
    /// </summary>
    private bool HasLeftPhase => IsLeaving || Game.instance.stateManager.currentState != phase
        || !App.instance.stateManager.IsCurrentState(AppState.StateType.Playing);

    /// <summary>Call in each frame of the phase.</summary>
    public void Update()
    {
        if (!IsLeaving && MultiplayerClient.instance.network.statusManager.clientStatus
            == NetworkClientStatusType.Disconnected)
            LeaveIfMatchIsOver(false);
    }

    /// <summary>
    /// Asks the backend whether the match still exists. If the match was cancelled, the player gets his
    /// entry fee back and returns to the home screen. If the match has ended without him or has moved to
    /// another server, the game restarts, and then shows the result or takes him back into the match.
    /// </summary>
    /// <param name="isMatchUnknownToServer">Whether the match server has said that it doesn't know the match.</param>
    public void LeaveIfMatchIsOver(bool isMatchUnknownToServer)
    {
        if (Clock.RealTime < mNextMatchQueryTime) return;
        // Send no second request before the backend has answered the first one. The first one is repeated anyway
        // until the connection is back, and then any further requests would delay those that the player makes.
        mNextMatchQueryTime = double.PositiveInfinity;
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(), hasFeeToRefund =>
        {
            ScheduleNextQuery();
            if (HasLeftPhase) return;
            if (hasFeeToRefund)
                MatchPhaseState.ShowHomeScreen();
            else if (isMatchUnknownToServer)
                App.instance.RestartGame(false, true);
            else
                MultiplayerReconnect.FindMatchServer(address =>
                {
                    if (!HasLeftPhase && !MultiplayerClient.instance.network.IsCurrentServer(address))
                        App.instance.RestartGame(false, true);
                });
        }, ScheduleNextQuery, onError: error =>
        {
            ScheduleNextQuery();
            MatchServerRequester.TellPlayerIfLoggedOut(error);
        });

        void ScheduleNextQuery() => mNextMatchQueryTime = Clock.RealTime + MatchQueryIntervalSeconds;
    }
}
