/*
 * Decides from two saved records, one for a race and one for a group of friends, whether the
 * player can return, and starts that return. GetReconnectionStatus has to run first, since it
 * loads both records; the validity checks and the TryTrigger methods work on those loaded copies.
 * SetupGroupReconnectData can supply the group record instead. The Reset methods send requests to
 * the backend and leave the local copies alone.
 */
using System.Net;
using Career;

/// <summary>Takes a player whose game was closed during a match back into it at the next start.</summary>
public sealed class MultiplayerReconnect
{
    public enum ReconnectStatus { None, NormalReconnect, GroupReconnect }

    private PlayerReconnectNormalData? mNormalReconnectData;
    private PlayerReconnectGroupData? mGroupReconnectData;

    /// <summary>
    /// A snapshot from the last GetReconnectionStatus call. SetupGroupReconnectData doesn't update
    /// it.
    /// </summary>
    public ReconnectStatus mReconnectStatus { get; private set; }
    public PlayerReconnectNormalData? GetNormalReconnectData() => mNormalReconnectData;
    public PlayerReconnectGroupData? GetGroupReconnectData() => mGroupReconnectData;

    public void GetReconnectionStatus(Action<ReconnectStatus>? callback)
    {
        var data = Game.instance.userDataManager;
        mNormalReconnectData = data.GetDataOrDefault(PlayerDataKeys.playerInRaceFlag);
        mGroupReconnectData = data.GetDataOrDefault(PlayerDataKeys.groupFlag);
        // The group is checked first, so it wins if both records are valid.
        mReconnectStatus = IsGroupReconnectDataValid() ? ReconnectStatus.GroupReconnect
            : IsNormalReconnectDataValid() ? ReconnectStatus.NormalReconnect
            : ReconnectStatus.None;
        callback?.Invoke(mReconnectStatus);
    }

    /// <param name="callback">
    /// Receives the address of the match's server; null if the player is in no match any more.
    /// </param>
    public static void FindMatchServer(Action<string?> callback) => PlayFabUtils.SendRequest(
        new GetReadOnlyDataRequest([PlayerDataKeys.playerInRaceFlag.Name]),
        reply => callback(reply.Data.TryGetValue(PlayerDataKeys.playerInRaceFlag.Name, out var text)
            ? Json.Read<PlayerReconnectNormalData>(text).clusterIPAddress
            : null), _ => { });

    /// <summary>
    /// A missing record fails the pattern and gives false. The address must be a literal IP
    /// address, because TryParse looks up no host names.
    /// </summary>
    public bool IsNormalReconnectDataValid() => mNormalReconnectData is
            { raceFlag: true, gameMode: not (int)GameModes.NotSet } race
        && IPAddress.TryParse(race.clusterIPAddress, out _);

    /// <summary>
    /// The versions must match exactly, so a group saved before a game update can't be rejoined
    /// after it.
    /// </summary>
    public bool IsGroupReconnectDataValid() => mGroupReconnectData is { gameVersion.Length: > 0 } group
        && PlayWithFriends_CodeResolver.IsUniqueCodeValid(group.groupCode)
        && group.gameVersion == PlayFabUtils.GetClientFullVersion();

    /// <summary>
    /// Nothing is checked here; TryTriggerGroupReconnect rejects an invalid code or version later.
    /// </summary>
    public void SetupGroupReconnectData(string code, string gameVersion) =>
        mGroupReconnectData = new() { groupCode = code, gameVersion = gameVersion };

    public bool TryTriggerNormalReconnect()
    {
        if (!IsNormalReconnectDataValid()) return false;
        var data = MultiplayerClient.instance.data;
        // The flag and game mode must be set before the matchmaking state starts, because the
        // queue's join request reads both. With the flag set, it names no circuit.
        data.SetIsReconnectingToRace(true);
        data.SetGameMode((GameModes)mNormalReconnectData!.gameMode);
        Game.instance.player.team.OnPreSession();
        Game.instance.stateManager.SetState(EGameState.MultiplayerMatchmaking,
            GameStateManager.StateChangeType.NoScreenChange, false);
        return true;
    }

    /// <summary>
    /// Returns false and changes nothing if the record is invalid. Unlike the return to a race,
    /// this doesn't set the reconnecting flag, and the game mode is fixed.
    /// </summary>
    public bool TryTriggerGroupReconnect()
    {
        if (!IsGroupReconnectDataValid()) return false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.PlayWithFriends);
        Game.instance.player.team.OnPreSession();
        Game.instance.stateManager.SetState(EGameState.MultiplayerJoinLobbyState,
            GameStateManager.StateChangeType.CheckForFadedScreenChange, false);
        return true;
    }

    /// <summary>
    /// The loaded record stays, so IsNormalReconnectDataValid gives the same answer until
    /// GetReconnectionStatus reads the data again.
    /// </summary>
    public void ResetNormalReconnectPlayerFlag(Action? callback) =>
        BackendClient.Send(
            server => server.RaceSetup_SetPlayersInRaceFlag(new()
                { playfabIDs = [MultiplayerClient.instance.data.mPlayfabPlayerID] }), _ => callback?.Invoke());

    /// <summary>
    /// The callback runs after success and after failure, so the caller can continue in both cases.
    /// </summary>
    public void ResetGroupReconnectPlayerFlag(Action? callback) => BackendClient.Send(
        server => server.Servers_ClearGroupDataSingle(new() { id = MultiplayerClient.instance.data.mPlayfabPlayerID }),
        _ => callback?.Invoke(), onError: error =>
        {
            // Continue even after an error, because the player would otherwise be stuck on the loading page.
            PlayFabUtils.OnErrorCallback(error);
            callback?.Invoke();
        });
}
