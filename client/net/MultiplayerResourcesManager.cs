/// <summary>
/// Guides the player from loading a match's resources to having its teams set up, while pings tell
/// the server how far the game is. The caller moves through the states with SetState, which picks
/// the matching status; SetStatus starts or stops the ping loop and informs the current game state.
/// The server's resource data arrives as a reply during the pinging, sets the synced time and the
/// teams, and ends the loop with WaitingTeamsLoad. State holds the caller's progress and survives a
/// new login, whereas status also reflects replies, errors and timeouts.
/// </summary>
public enum MPManagerResourcesState { Iddle, LoadingResources, LoadingTeams, LoadedAllResources }

public enum MPManagerResourcesStatus
{
    Iddle, inLoadingResources, inLoadingTeams, WaitingTeamsLoad, inSetup, RaceEnded, NoRaceFound, Resources_Error,
    Timeout
}

/// <summary>Reports the loading progress to the match server, and receives the match's timetable and teams.</summary>
public sealed class MultiplayerResourcesManager : MatchServerRequester
{
    private readonly MultiplayerMessageLoop mLoadingResourcesLoop;

    /// <summary>
    /// PING_Resources names the loop's message, but OnSendMessageHandler sends it wrapped in a
    /// PING_Extended message.
    /// </summary>
    public MultiplayerResourcesManager(MultiplayerClient client) : base(client) => mLoadingResourcesLoop = Loop(new()
    {
        clientMessageType = MessageType.PING_Resources, sendMessageIntervalSeconds = 1, timeoutMaxTimeSec = 90,
        serverMessageTypes =
        [
            MessageType.PONG, MessageType.MATCH_response_ResourceData,
            MessageType.MATCH_response_MatchEnded, MessageType.MATCH_response_NoMatchFound,
            MessageType.HUB_response_RequestAuth
        ],
        sendMessageHandler = OnSendMessageHandler, receivedMessageHandler = OnReceivedMessageHandler,
        timeoutHandler = () => SetStatus(MPManagerResourcesStatus.Timeout),
        // No limit on attempts, because a player can still join the running race when his connection is back.
        timeoutMessageMaxCounter = 0,
    });

    public MPManagerResourcesState state { get; private set; }
    public MPManagerResourcesStatus status { get; private set; }

    public bool SetState(MPManagerResourcesState inState)
    {
        if (state == inState) return false;
        state = inState;
        SetStatus(inState switch
        {
            MPManagerResourcesState.LoadingResources => MPManagerResourcesStatus.inLoadingResources,
            MPManagerResourcesState.LoadingTeams => MPManagerResourcesStatus.inLoadingTeams,
            MPManagerResourcesState.LoadedAllResources => MPManagerResourcesStatus.inSetup,
            _ => MPManagerResourcesStatus.Iddle,
        });
        return true;
    }

    /// <summary>
    /// Only inLoadingResources starts the loop. inLoadingTeams and Resources_Error leave it as it
    /// is: pings go on while teams load, and a loop stopped for a failed login stays stopped. The
    /// other statuses stop it.
    /// </summary>
    public bool SetStatus(MPManagerResourcesStatus inStatus)
    {
        if (status == inStatus) return false;
        status = inStatus;
        if (inStatus == MPManagerResourcesStatus.inLoadingResources)
            mLoadingResourcesLoop.Start();
        else if (inStatus is not (MPManagerResourcesStatus.inLoadingTeams or MPManagerResourcesStatus.Resources_Error))
            mLoadingResourcesLoop.Stop();
        PassToCurrentGameState(new MultiplayerStageMSG_Resources_OnStatusChange(inStatus));
        return true;
    }

    /// <summary>
    /// Progress has two steps, 0 and 100, and depends on the order of the enum: LoadingResources
    /// (1) is below LoadingTeams (2) and gives 0, while LoadedAllResources (3) gives 100. It is
    /// read from the state, so a player who logs in again while loading teams still reports 100,
    /// although the status is back at inLoadingResources.
    /// </summary>
    private bool OnSendMessageHandler(MessageType inType) => Network.SendMessage(MessageType.PING_Extended,
        Network.statusManager.GetNewExtendedPingMessage(inType,
            new MSG_PING_Resources
                { completionPercentage = (short)(state >= MPManagerResourcesState.LoadingTeams ? 100 : 0) }));

    private bool OnReceivedMessageHandler(NetworkPacket inPacket, MessageType inType)
    {
        if (state == MPManagerResourcesState.Iddle) return false;
        switch (inType)
        {
            case MessageType.HUB_response_RequestAuth:
                if (!ServerLogin.TryBeginRelogin()) return false;
                // Only the status goes idle, not the state, or the progress would be lost and
                // replies ignored. This stops the loop and makes inLoadingResources a real change
                // after the login, which starts it again.
                SetStatus(MPManagerResourcesStatus.Iddle);
                LogInAgain(() => SetStatus(MPManagerResourcesStatus.inLoadingResources),
                    _ => SetStatus(MPManagerResourcesStatus.Resources_Error));
                break;
            // Once the teams are being set up, further copies of the data are ignored. If the
            // player's own ID isn't in the list, FindIndex gives -1 and the colour goes to
            // PLAYER_TEAM_INDEX.
            case MessageType.MATCH_response_ResourceData when status != MPManagerResourcesStatus.WaitingTeamsLoad:
                var matchData = inPacket.ReadBody<MSG_Response_ResourceData>();
                // The whole message is checked before anything is changed, so bad data leaves
                // time, colours and teams untouched. With a TEAM_COUNT of 10, for example, 1 to 10
                // entries with indices 0 to 9 would pass.
                if (matchData.playerData.Length is 0 or > TeamManager.TEAM_COUNT
                    || matchData.playerData.Any(team => team.playerTeamIndex is < 0 or >= TeamManager.TEAM_COUNT))
                    return false;
                Client.time.sync.SetupSyncedTime(matchData);
                // Set the colours of the players' teams first. SetupTeams
                // then gives the computer teams their own colours.
                Game.instance.championship.GivePlayerColourToTeam(
                    Array.FindIndex(matchData.playerData,
                            team => team.playerPlayfabID == MultiplayerClient.instance.data.mPlayfabPlayerID) is >= 0
                        and var own
                        ? matchData.playerData[own].playerTeamIndex
                        : TeamManager.PLAYER_TEAM_INDEX);
                Game.instance.teamManager.SetupTeams(matchData.playerData);
                // This stops the pings and closes the case above to repeated data.
                SetStatus(MPManagerResourcesStatus.WaitingTeamsLoad);
                break;
            case MessageType.MATCH_response_NoMatchFound:
                SetStatus(MPManagerResourcesStatus.NoRaceFound);
                break;
            case MessageType.MATCH_response_MatchEnded:
                SetStatus(MPManagerResourcesStatus.RaceEnded);
                break;
        }
        // PONG has no case of its own and simply ends here as handled.
        return true;
    }
}
