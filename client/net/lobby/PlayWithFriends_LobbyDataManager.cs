/// <summary>The room's shared data: the race, its options, and the countdown to it.</summary>
public sealed class PlayWithFriends_LobbyDataManager(PlayWithFriends_LobbyManager manager)
{
    public const int raceStartDurationTimer = 15000;
    private const long None = -1;

    private PlayWithFriends_RaceDetails mRaceDetails = new();
    private PWFLobbyOptions mLobbyOptions = new();
    private long mStartRaceTimeMS = None, mCurrentServerTimeMS = None;

    /// <summary>
    /// The fraction of a millisecond that was left after the last frame. Without it, the countdown would run slow.
    /// </summary>
    private float mCountdownRoundingErrorMS;

    /// <summary>
    /// Whether the player has left the race, but the server doesn't know yet.
    /// Until it does, the room page already shows him as outside the race.
    /// </summary>
    public bool mIsLeavingRace { get; private set; }

    public GroupState mState { get; private set; }

    public void Reset()
    {
        mRaceDetails = new();
        mState = GroupState.Lobby;
        mStartRaceTimeMS = None;
        mCurrentServerTimeMS = None;
        mIsLeavingRace = false;
    }

    /// <summary>
    /// Call when the player leaves a race while his connection is lost. The server is told once the
    /// connection is back; otherwise the room would send the player into the race again.
    /// </summary>
    public void LeaveRaceAndTellServerLater() => mIsLeavingRace = PlayWithFriends.IsPlayerInLobby();

    /// <summary>
    /// Advances the countdown to the race. The server's time is only read when
    /// the countdown begins; from then on, the game counts by itself.
    /// </summary>
    public void OnUpdate()
    {
        if (mCurrentServerTimeMS < 1) return;
        mCountdownRoundingErrorMS += Clock.Delta * 1000;
        mCurrentServerTimeMS += (int)mCountdownRoundingErrorMS;
        mCountdownRoundingErrorMS -= (int)mCountdownRoundingErrorMS;
        if (mCurrentServerTimeMS < mStartRaceTimeMS) return;
        mStartRaceTimeMS = None;
        mCurrentServerTimeMS = None;
        manager.listener?.RaceStarted();
    }

    public void Sync(RSPGroupData room)
    {
        if (room.state == GroupState.Lobby && (mState != GroupState.Lobby || mIsLeavingRace)) RequestMissedResult();
        mIsLeavingRace &= room.state == GroupState.Race;
        if (mIsLeavingRace)
        {
            MultiplayerClient.instance.network.SendMessage(MessageType.MATCH_order_QuitGame,
                NetworkMessage.FromBody(new ORDQuitGame()));
            room.state = GroupState.Lobby;
        }
        if (SetNewState(room.state))
        {
            if (room.state is GroupState.Queue or GroupState.InQueue or GroupState.Race)
            {
                if (mStartRaceTimeMS < 0)
                {
                    mStartRaceTimeMS = room.startRaceTimeUTCMS;
                    mCurrentServerTimeMS = room.serverTimeUTCMS;
                    manager.listener?.OnRaceStart();
                }
            }
            // Stop the countdown, because the race was cancelled or is over.
            else
            {
                mStartRaceTimeMS = None;
                mCurrentServerTimeMS = None;
            }
        }
        // Keep the host's latest choice until the server has confirmed it. Otherwise the
        // server's older state would replace it, and then be sent back to the server.
        if (room.raceDetails != null && !manager.actionManager.raceDetailsAction.IsAwaitingReply)
            SyncRaceDetails(room.raceDetails);
        if (room.lobbyOptions != null && !manager.actionManager.lobbyOptionsAction.IsAwaitingReply)
            SyncLobbyOptions(room.lobbyOptions);
    }

    /// <summary>
    /// Requests the result of a race that may have ended without the player, because
    /// his connection was lost or his machine was asleep. The room page then shows the
    /// result. Without this request, the result of the next race would replace it.
    /// </summary>
    private static void RequestMissedResult()
    {
        PostRaceRewards.TryAndProcessRaceResults();
        // Asks several times if necessary, because the room reports the end of a race before the result is stored.
        PostRaceRewards.WaitForRaceResults(() => { }, () => { });
    }

    public bool SetNewState(GroupState state)
    {
        if (mState == state) return false;
        mState = state;
        return true;
    }

    public bool SyncRaceDetails(PWFRaceDetails details)
    {
        if (mRaceDetails.Equals(details)) return false;
        mRaceDetails.Update(details);
        manager.listener?.OnRaceDetailsUpdate(mRaceDetails.GetRaceDetails_Cloned());
        return true;
    }

    public bool SyncLobbyOptions(PWFLobbyOptions options)
    {
        if (mLobbyOptions.Equals(options)) return false;
        mLobbyOptions = options;
        manager.listener?.OnLobbyOptionsUpdate(options.Clone());
        return true;
    }

    /// <summary>Repeats the last event of the countdown for a page that opened after it.</summary>
    public void CheckLobbyStatus()
    {
        if (mState is GroupState.Queue or GroupState.InQueue)
            manager.listener?.OnRaceStart();
        else if (mState == GroupState.Race) manager.listener?.RaceStarted();
    }

    public float GetRaceStartTimeRemainingSec() => Math.Max(0, (mStartRaceTimeMS - mCurrentServerTimeMS) / 1000f);

    public float GetRaceStartTimeRemainingNormalized() =>
        Math.Clamp((mStartRaceTimeMS - mCurrentServerTimeMS) / (float)raceStartDurationTimer, 0, 1);

    public PlayWithFriends_RaceDetails GetRaceDetails() => mRaceDetails;
    public PWFLobbyOptions GetLobbyOptions_Cloned() => mLobbyOptions.Clone();
    public bool UsingInvisibleBots() => mLobbyOptions.friendsOnly;
}
