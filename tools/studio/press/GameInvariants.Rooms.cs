using Backend;
using MatchServer;
using VLTShared;

/// <summary>
/// This part of the invariants checks that friends see the same room and
/// drive in the same race, whatever they press at the same moment.
/// </summary>
public static partial class GameInvariants
{
    /// <summary>
    /// How many frames the game may wait for a race to begin. If it hasn't
    /// returned the player to the home screen by then, he would wait for ever.
    /// </summary>
    private const int MaxFramesToWaitForRace = 120 * 30;

    /// <summary>The number of frames within which a room notices that a member doesn't answer any more.</summary>
    private const int FramesUntilRoomNoticesMissingPlayer = 20 * 30;

    private delegate string? FriendsRoomCheck(PlayerLocation location, PlayWithFriends playWithFriends);

    private static PlayerLocation? LocationOnMatchServer =>
        Game.IsLoaded && App.instance.stateManager.currentState is PlayingAppState
            ? FaultyBackend.MatchServerHub?.GetPlayerLocation(MultiplayerClient.instance.data.mPlayfabPlayerID)
            : null;

    /// <summary>
    /// Checks a friends' room, but only between races. Also skips the check while the player is
    /// returning to his room, and until the match server knows that he has left a race.
    /// </summary>
    private static string? CheckBetweenRaces(FriendsRoomCheck check) =>
        LocationOnMatchServer is { } location && Game.instance.stateManager.IsInState(EGameState.Frontend)
        && Open<FriendsLobbyReconnectDialogBox>() == null
        && !PlayWithFriends.instance.lobbyManager.dataManager.mIsLeavingRace
            ? check(location, PlayWithFriends.instance)
            : null;

    private static Func<InvariantChecker, string?> CreateCheckBetweenRaces(FriendsRoomCheck check) =>
        _ => CheckBetweenRaces(check);

    /// <summary>
    /// Finds a difference between what the player sees of his friends' room and what the match server knows. Such
    /// a difference may last for some seconds.
    /// </summary>
    public static string? FindRoomFault() => CheckBetweenRaces(static (location, playWithFriends) =>
        FindRoomMismatchWithServer(location, playWithFriends)
        ?? FindWronglyOpenLobbyScreen(location, playWithFriends)
        ?? FindDepartedPlayer(location)
        ?? FindMemberOutsideRace(location, playWithFriends));

    private static string? FindRoomMismatchWithServer(PlayerLocation location, PlayWithFriends playWithFriends)
    {
        if (!playWithFriends.mIsPlayerInLobby) return null;
        if (location.Room is not var (code, state)) return "the player is in none";
        if (playWithFriends.dataManager.GetUniqueCode() != code) return "the player is in another one";
        var lobbyManager = playWithFriends.lobbyManager;
        return FindDifference("Room",
                DescribeRoom(lobbyManager.dataManager.mState, lobbyManager.GetRaceDetails(),
                    lobbyManager.GetLobbyOptions(),
                    lobbyManager.GetGroupData().Select(slot => (slot.playfabID, slot.status, slot.isReady))),
                DescribeRoom(state.state, state.raceDetails, state.lobbyOptions,
                    state.slots.Select(slot => (slot.playfabID, slot.status, slot.isReady))))
            ?? (state.state == GroupState.Queue && Open<RaceStartDialogBox>() == null
                ? "it counts down, and nobody says so"
                : null);

        static object DescribeRoom(GroupState state, PWFRaceDetails race, PWFLobbyOptions options,
            IEnumerable<(string Player, GroupSlotStatus Status, bool IsReady)> slots) =>
            new
            {
                State = $"{state}", Race = race, Options = options, Slots = slots.Select(slot => $"{slot}").ToArray()
            };
    }

    private static string? FindWronglyOpenLobbyScreen(PlayerLocation location, PlayWithFriends playWithFriends) =>
        UIManager.instance.currentScreen is LobbyScreen or PlayWithFriendsTrackSetupScreen
        && !playWithFriends.mIsPlayerInLobby && Dialogs.Count == 0
            ? UIManager.instance.currentScreenName
            : null;

    private static string? FindDepartedPlayerStillInRoom(InvariantChecker checker) => checker.ReportLastingFault(
        nameof(FindDepartedPlayerStillInRoom),
        LocationOnMatchServer is { } location ? FindDepartedPlayer(location) : null,
        FramesUntilRoomNoticesMissingPlayer);

    /// <summary>Finds a player who has left his room, although the room still counts him as present.</summary>
    private static string? FindDepartedPlayer(PlayerLocation location) =>
        location.Room is var (_, room) && !PlayWithFriends.instance.mIsPlayerInLobby
        && Array.Exists(room.slots,
            slot => slot.status == GroupSlotStatus.Player
                && slot.playfabID == MultiplayerClient.instance.data.mPlayfabPlayerID)
            ? $"he is on {UIManager.instance.currentScreenName}, and his room counts him as present"
            : null;

    /// <summary>Finds a player who is on another page although the friends in his room are racing.</summary>
    private static string? FindMemberOutsideRace(PlayerLocation location, PlayWithFriends playWithFriends) =>
        location.Room is (_, { state: GroupState.Race }) && Dialogs.Count == 0
            ? $"he is on {UIManager.instance.currentScreenName}"
            : null;

    private static string? FindUnreturnedFee(PlayerLocation location, PlayWithFriends playWithFriends)
    {
        if (UIManager.instance.currentScreen is not HomeScreen || Dialogs.Count > 0
            || location is not { Race: null, IsInQueue: false } || Game.instance.raceQueueManager.isInQueue)
            return null;
        return ReadBackend(account => account.Player.Has(PrivateDataKeys.EntryFee)
            ? Json.Write(account.Player.Get(PrivateDataKeys.EntryFee))
            : null);
    }

    private static string? FindEndlessWait(InvariantChecker checker) => checker.ReportLastingFault(
        nameof(FindEndlessWait),
        LocationOnMatchServer is { } location && Game.instance.stateManager.currentState is { type: var state }
        && Open<ServerMaintenanceDialogBox>() == null // The player has to close this message first.
        && (state is EGameState.MultiplayerMatchmaking or EGameState.MultiplayerResources
                or EGameState.MultiplayerSetupState or EGameState.MultiplayerJoinLobbyState
            || (location is { Race: null, IsInQueue: false }
                && state is > EGameState.MultiplayerSetupState and < EGameState.MultiplayerRaceEndState))
            ? $"{state}"
            : null, MaxFramesToWaitForRace);

    private static string? FindRaceResultMismatchWithServer(InvariantChecker checker)
    {
        if (LocationOnMatchServer?.Race?.Results is not { } results || Game.instance.stateManager.currentState is not
            { type: EGameState.MultiplayerPostRaceState })
            return null;
        var storedPlayerIds = results.Results.SelectMany(team => new[] { (team.D1Pos, team.ID), (team.D2Pos, team.ID) })
            .OrderBy(car => car.Item1).Select(car => car.ID);
        var shownPlayerIds =
            Game.instance.sessionManager.eventResultsManager.driverResults.Select(car =>
                car.teamFrontend.GetPlayfabID());
        return shownPlayerIds.SequenceEqual(storedPlayerIds)
            ? null
            : $"{string.Join(' ', shownPlayerIds)} here, {string.Join(' ', storedPlayerIds)} there";
    }
}
