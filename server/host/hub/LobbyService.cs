using System.Security.Cryptography;
using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// The rooms in which friends meet, agree on a race, start it and return after it. The server
/// decides what a player may do, whatever his game claims. It identifies him by his session.
/// </summary>
internal sealed class LobbyService(MessageRouter router, MatchServer server, MatchServerOptions options)
    : IMatchmakingService
{
    private const int MaxWrongCodes = 5, PresetChatLineCount = 6, MinRaceParticipants = 2;
    private const double CountdownSeconds = 15,
        MaxEmptyRoomSeconds = 60,
        MaxBreakAfterRaceSeconds = 1800,
        WrongCodePauseSeconds = 60,
        UpdateIntervalSeconds = 0.1,
        MaxHostSilenceSeconds = 30;

    private readonly Dictionary<string, Lobby> _lobbiesByCode = [], _lobbiesByPlayer = [];
    private readonly Dictionary<string, (int Count, double Since)> _wrongCodeCounts = [];

    /// <summary>
    /// For each player about whom the backend is being asked whether he may
    /// enter a room: the code of the room that he has asked for last.
    /// </summary>
    private readonly Dictionary<string, string> _latestRequestedCodes = [];
    private long _lastRoomId;
    private double _nextUpdateTime;

    /// <summary>
    /// The letters at the end of every room code on this server, by which
    /// games find the server. Empty until the backend has assigned them.
    /// </summary>
    public string RoomCodeSuffix { get; set; } = "";

    public bool Contains(string player) => _lobbiesByPlayer.ContainsKey(player);

    /// <returns>The code of the player's room, and the room as he sees it; null if he is in none.</returns>
    public (string Code, RSPGroupData Room)? FindRoom(string player) =>
        _lobbiesByPlayer.GetValueOrDefault(player) is { } lobby ? (lobby.Code, CreateGroupData(lobby, player)) : null;

    /// <summary>
    /// Does nothing, because a player who loses his connection stays
    /// in his room. After a while, he is shown as disconnected.
    /// </summary>
    public void OnSessionEnded(PlayerSession session) { }

    private static long ToMilliseconds(double time) => (long)(time * 1000);

    private bool IsRacing(string player) => router.FindMatch(player) is { IsRaceFinished: false };
    private bool IsRacingOrQueued(string player) => IsRacing(player) || router.IsInQueue(player);

    private bool IsGameOpen(string player) => router.FindSession(player) is { } session
        && server.Now - session.LastPacketTime < LobbyMember.DisconnectedAfterSeconds;

    private GroupSlotStatus GetMemberStatus(LobbyMember member) =>
        member.GetStatus(server.Now, IsRacingOrQueued(member.Player), IsGameOpen(member.Player));

    // ---- Received messages ----

    public bool TryHandleMessage(PlayerSession session, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        // While the race of the player's room is being set up, ignore what his game asks the race queue. The queue
        // would reply that he isn't in it or can't join it, and his game would stop waiting for the race.
        if (type == MessageType.PING_Queue || (type == MessageType.HUB_command_JoinQueue
            && packet.ReadBody<ORDQueueJoin>().gameMode == (short)GameModes.PlayWithFriends))
            return _lobbiesByPlayer.GetValueOrDefault(session.PlayerId) is
                    { State: GroupState.Queue or GroupState.InQueue } waitingLobby
                && Array.Exists(waitingLobby.RaceParticipants, member => member.Player == session.PlayerId);
        switch (type)
        {
            case MessageType.GROUP_command_CreateGroup:
                Create(session);
                return true;
            case MessageType.GROUP_command_JoinGroup:
                Join(session, packet.ReadBody<ORDJoinGroup>().groupUniqueCode ?? "");
                return true;
            case MessageType.GROUP_PING:
                HandlePing(session, packet.ReadBody<PINGGroup>());
                return true;
            case MessageType.GROUP_command_LeaveLobby:
                if (FindOwnLobby(session, packet.ReadBody<ORDLeaveGroupLobby>().groupID) is { } left)
                    Remove(left, session.PlayerId);
                SendReply(session, MessageType.GROUP_response_LeaveLobby, new RSPLeaveGroupLobby());
                return true;
            case MessageType.GROUP_command_Ready:
                SetReady(session, packet.ReadBody<ORDReadyPlayerGroup>());
                return true;
            case MessageType.GROUP_command_Chat:
                Chat(session, packet.ReadBody<ORDChatGroup>());
                return true;
            case MessageType.GROUP_command_RaceDetails:
                SetRaceDetails(session, packet.ReadBody<ORDRaceDetailsGroup>());
                return true;
            case MessageType.GROUP_command_LobbyOptions:
                SetOptions(session, packet.ReadBody<ORDLobbyOptionsGroup>());
                return true;
            case MessageType.GROUP_command_KickMember:
                var kickOrder = packet.ReadBody<ORDKickGroupMember>();
                KickOrBan(session, kickOrder.groupID, kickOrder.playerPlayfabID, false);
                Confirm(session, kickOrder.groupID, MessageType.GROUP_response_KickMember,
                    new RSPKickGroupMember { playerPlayfabID = kickOrder.playerPlayfabID ?? "" });
                return true;
            case MessageType.GROUP_command_BanMember:
                var banOrder = packet.ReadBody<ORDBanGroupMember>();
                KickOrBan(session, banOrder.groupID, banOrder.playerPlayfabID, true);
                Confirm(session, banOrder.groupID, MessageType.GROUP_response_BanMember,
                    new RSPBanGroupMember { playerPlayfabID = banOrder.playerPlayfabID ?? "" });
                return true;
            case MessageType.GROUP_command_StartRace:
                Start(session, packet.ReadBody<ORDStartRaceGroup>().groupID);
                return true;
            default:
                return false;
        }
    }

    private void SetReady(PlayerSession session, ORDReadyPlayerGroup order)
    {
        // Ignores changes by the race's participants once the countdown
        // is running, so that no player can hold up the race any more.
        if (FindOwnLobby(session, order.groupID) is { } lobby && lobby.FindMember(session.PlayerId) is { } member
            && (lobby.State == GroupState.Race || !lobby.RaceParticipants.Contains(member))
            && !lobby.IsHost(session.PlayerId)
            && session.TryMakeChoice(MessageType.GROUP_command_Ready, order.choiceID))
            member.IsReady = order.isPlayerReady;
        Confirm(session, order.groupID, MessageType.GROUP_response_Ready,
            new RSPReadyPlayerGroup { choiceID = order.choiceID });
    }

    private void SetRaceDetails(PlayerSession session, ORDRaceDetailsGroup order)
    {
        if (FindHostedLobby(session, order.groupID) is { } lobby && IsValidRace(order.raceDetails)
            && session.TryMakeChoice(MessageType.GROUP_command_RaceDetails, order.choiceID))
            lobby.Race = order.raceDetails;
        Confirm(session, order.groupID, MessageType.GROUP_response_RaceDetails,
            new RSPRaceDetailsGroup { choiceID = order.choiceID });
    }

    private void SetOptions(PlayerSession session, ORDLobbyOptionsGroup order)
    {
        if (FindHostedLobby(session, order.groupID) is { } lobby && order.options is { } options
            && float.IsFinite(options.performanceNormalized)
            && session.TryMakeChoice(MessageType.GROUP_command_LobbyOptions, order.choiceID))
        {
            options.performanceNormalized = Math.Clamp(options.performanceNormalized, 0,
                options.performanceEnabled ? 1 : PWFLobbyOptions.performanceMaxRange);
            lobby.Options = options;
        }
        Confirm(session, order.groupID, MessageType.GROUP_response_LobbyOptions,
            new RSPLobbyOptionsGroup { choiceID = order.choiceID });
    }

    /// <summary>
    /// Confirms a member's request, and sends all members the state of the
    /// room. He needs it, because his game ignores older ones from now on.
    /// </summary>
    private void Confirm(PlayerSession session, long lobbyId, MessageType type, RSPGroupConfirmation reply)
    {
        if (FindOwnLobby(session, lobbyId) is { } lobby)
        {
            reply.serverTimeUTCMS = lobby.CreateMessageTime(ToMilliseconds(server.Now));
            lobby.HasChanges = true;
        }
        SendReply(session, type, reply);
    }

    private static void SendReply(PlayerSession session, MessageType type, object body) =>
        session.Send(type, NetworkMessage.FromBody(body));

    private Lobby? FindOwnLobby(PlayerSession session, long id) =>
        _lobbiesByPlayer.GetValueOrDefault(session.PlayerId) is { } lobby && lobby.Id == id ? lobby : null;

    /// <summary>
    /// The player's room if he may change it: he is its host, and no race is about to start. Otherwise null.
    /// </summary>
    private Lobby? FindHostedLobby(PlayerSession session, long id) =>
        FindOwnLobby(session, id) is { State: GroupState.Lobby or GroupState.Race } lobby
        && lobby.IsHost(session.PlayerId)
            ? lobby
            : null;

    private bool IsValidRace(PWFRaceDetails? race) => race is
        {
            weatherSetup: >= 0 and <= 2,
            raceLength: >= (short)RaceSessionLength.Short and <= (short)RaceSessionLength.Long
        }
        && options.Backend.LobbyCircuits.Any(circuit =>
            circuit.CircuitEnum == race.circuitName && circuit.Layout == race.circuitLayout);

    // ---- Joining and leaving ----

    private void Create(PlayerSession session)
    {
        var player = session.PlayerId;
        if (RoomCodeSuffix == "" || _latestRequestedCodes.ContainsKey(player))
            return; // the backend hasn't answered yet; the player's game will ask again
        // If the player is already alone in a room of his own, his game has probably missed the reply
        // to its last request. So sends that reply again instead of creating another room.
        if (_lobbiesByPlayer.GetValueOrDefault(player) is { } previousLobby && previousLobby.IsHost(player)
            && previousLobby.Members.Count == 1)
            SendCreatedLobby(previousLobby);
        else if (IsRacingOrQueued(player))
            SendReply(session, MessageType.GROUP_response_CreateGroup, new RSPCreateGroup());
        else
        {
            var code = CreateRoomCode();
            RequestLobbyEntry(session, code, (entryReply, failure) =>
            {
                if (entryReply == null)
                {
                    var errorStatus = failure == null
                        ? RSPCreateGroupStatus.Failed_Playfab
                        : RSPCreateGroupStatus.Failed_ServerInternalError;
                    SendReply(session, MessageType.GROUP_response_CreateGroup,
                        new RSPCreateGroup { response = errorStatus });
                    return;
                }
                var circuit = new Dice(entryReply.CircuitChoiceSeed).Pick(options.Backend.LobbyCircuits);
                var lobby = new Lobby(++_lastRoomId, code,
                    new PWFRaceDetails().Setup(false, circuit.CircuitEnum, circuit.Layout, 2,
                        (int)RaceSessionLength.Short));
                _lobbiesByCode[code] = lobby;
                Add(lobby, player, entryReply);
                SendCreatedLobby(lobby);
            });
        }

        void SendCreatedLobby(Lobby lobby) => SendReply(session, MessageType.GROUP_response_CreateGroup,
            new RSPCreateGroup
            {
                groupID = lobby.Id,
                response = RSPCreateGroupStatus.Success,
                groupUniqueCode = lobby.Code,
                groupData = CreateGroupData(lobby, player),
            });
    }

    /// <summary>A random code that nobody can guess.</summary>
    private string CreateRoomCode()
    {
        string code;
        do
            code = RandomNumberGenerator.GetString(RoomCodes.Alphabet, RoomCodes.RoomLetterCount) + RoomCodeSuffix;
        while (_lobbiesByCode.ContainsKey(code));
        return code;
    }

    /// <summary>
    /// Asks the backend whether the player may race with friends. The backend also stores
    /// the room's code, so that his game finds the way back to the room after a crash.
    /// </summary>
    private void RequestLobbyEntry(PlayerSession session, string code, Action<EnterLobbyReply?, Exception?> then)
    {
        var player = session.PlayerId;
        _latestRequestedCodes[player] = code;
        server.RunInBackground(() => options.Backend.EnterLobby(player, code), (entryReply, failure) =>
        {
            _latestRequestedCodes.Remove(player, out var latestCode);
            if (failure != null) server.Log($"A player couldn't enter a room: {failure.Message}");
            if (latestCode == code)
            {
                then(entryReply, failure);
                return;
            }
            // The player has asked for another room in the meantime, so he doesn't enter this one.
            if (_lobbiesByPlayer.GetValueOrDefault(player)?.Code != code) ReportPlayerLeftRoom(player, code);
            if (router.FindSession(player) is { } currentSession) Join(currentSession, latestCode!);
        });
    }

    private void Add(Lobby lobby, string player, EnterLobbyReply entryReply)
    {
        if (_lobbiesByPlayer.GetValueOrDefault(player) is { } previousLobby) Remove(previousLobby, player);
        lobby.Members.Add(new(player, entryReply, server.Now));
        lobby.KickedPlayers.Remove(player);
        _lobbiesByPlayer[player] = lobby;
        lobby.LastActivityTime = server.Now;
        lobby.HasChanges = true;
    }

    private void Join(PlayerSession session, string code)
    {
        var player = session.PlayerId;
        if (_latestRequestedCodes.ContainsKey(player))
        {
            _latestRequestedCodes[player] = code; // handled when the backend has answered the previous request
            return;
        }
        if (_lobbiesByPlayer.GetValueOrDefault(player) is { } own && own.Code == code)
        {
            own.MarkAsPresent(own.FindMember(player)!, server.Now);
            SendJoinReply(IsRacing(player) ? RSPJoinGroupStatus.InGroup_InRace : RSPJoinGroupStatus.InGroup_InLobby,
                own);
            own.HasChanges = true;
            return;
        }
        var lobby = FindLobby(player, code);
        if (GetJoinError(lobby, player) is { } reason)
        {
            SendJoinReply(reason);
            return;
        }
        RequestLobbyEntry(session, code, (entryReply, failure) =>
        {
            // Checks again whether the player may join, because the room may have filled up in the meantime.
            var errorStatus = entryReply != null ? GetJoinError(_lobbiesByCode.GetValueOrDefault(code), player)
                : failure == null ? RSPJoinGroupStatus.Failed_PlayfabError
                : RSPJoinGroupStatus.Failed_ServerInternalError;
            if (errorStatus != null)
            {
                ReportPlayerLeftRoom(player, code);
                SendJoinReply(errorStatus.Value);
                return;
            }
            Add(lobby!, player, entryReply!);
            SendJoinReply(RSPJoinGroupStatus.Success, lobby);
        });

        void SendJoinReply(RSPJoinGroupStatus status, Lobby? room = null) => SendReply(session,
            MessageType.GROUP_response_JoinGroup, new RSPJoinGroup
            {
                groupID = room?.Id ?? -1,
                response = status,
                groupData = room == null ? null : CreateGroupData(room, player),
            });
    }

    /// <summary>
    /// The room with this code, or null. A player who has guessed
    /// too often gets null for a while, even for rooms that exist.
    /// </summary>
    private Lobby? FindLobby(string player, string code)
    {
        var (count, firstGuessTime) = _wrongCodeCounts.GetValueOrDefault(player);
        if (server.Now - firstGuessTime > WrongCodePauseSeconds)
        {
            count = 0;
            firstGuessTime = server.Now;
        }
        if (count >= MaxWrongCodes) return null;
        if (_lobbiesByCode.TryGetValue(code, out var lobby)) return lobby;
        _wrongCodeCounts[player] = (count + 1, firstGuessTime);
        return null;
    }

    private RSPJoinGroupStatus? GetJoinError(Lobby? lobby, string player) => lobby switch
    {
        null => RSPJoinGroupStatus.Failed_GroupNotFound,
        _ when lobby.BannedPlayers.Contains(player) => RSPJoinGroupStatus.Failed_Banned,
        { State: not GroupState.Lobby } => RSPJoinGroupStatus.Failed_GroupInRace,
        { Members.Count: >= Lobby.MaxMembers } => RSPJoinGroupStatus.Failed_GroupFull,
        _ => IsRacingOrQueued(player) ? RSPJoinGroupStatus.Failed_ServerInternalError : null,
    };

    private void ReportPlayerLeftRoom(string player, string code) => server.RunInBackground(() =>
    {
        options.Backend.LeaveLobby(player, code);
        return true;
    }, (_, _) => { });

    /// <summary>Removes a player from his room, if he is in one.</summary>
    public void Remove(string player)
    {
        if (_lobbiesByPlayer.GetValueOrDefault(player) is { } lobby) Remove(lobby, player);
    }

    /// <summary>Removes a player from his room. If he was the host, the next member takes over.</summary>
    private void Remove(Lobby lobby, string player)
    {
        lobby.Members.RemoveAll(member => member.Player == player);
        if (_lobbiesByPlayer.GetValueOrDefault(player) == lobby) _lobbiesByPlayer.Remove(player);
        lobby.HasChanges = true;
        ReportPlayerLeftRoom(player, lobby.Code);
        if (lobby.Members.Count == 0) Close(lobby);
    }

    private void Close(Lobby lobby)
    {
        _lobbiesByCode.Remove(lobby.Code);
        lobby.State = GroupState.Disbanded;
        foreach (var member in lobby.Members.ToArray()) Remove(lobby, member.Player);
    }

    private void KickOrBan(PlayerSession host, long id, string? player, bool isBan)
    {
        if (FindHostedLobby(host, id) is not { } lobby || player == null || player == host.PlayerId
            || lobby.FindMember(player) == null)
            return;
        (isBan ? lobby.BannedPlayers : lobby.KickedPlayers).Add(player);
        Remove(lobby, player);
        if (router.FindSession(player) is { } session && !IsRacingOrQueued(player)) SendRemovalMessage(lobby, session);
    }

    private static void SendRemovalMessage(Lobby lobby, PlayerSession session) => session.Send(
        lobby.BannedPlayers.Contains(session.PlayerId)
            ? MessageType.GROUP_response_Banned
            : MessageType.GROUP_response_Kicked, new NetworkMessage(NetworkMessage.empty));

    // ---- In the room ----

    private void HandlePing(PlayerSession session, PINGGroup ping)
    {
        var player = session.PlayerId;
        if (FindOwnLobby(session, ping.groupID) is not { } lobby)
        {
            if (_lobbiesByCode.Values.FirstOrDefault(other => other.Id == ping.groupID) is { } left
                && (left.BannedPlayers.Contains(player) || left.KickedPlayers.Contains(player)))
                SendRemovalMessage(left, session);
            // Asks the player to log in again, because his game then notices that he is no longer in this room.
            else
                session.Send(MessageType.HUB_response_RequestAuth, new NetworkMessage(NetworkMessage.empty));
            return;
        }
        var member = lobby.FindMember(player)!;
        var previousStatus = GetMemberStatus(member);
        lobby.MarkAsPresent(member, server.Now);
        member.HasSeenRoom = true;
        if (!IsRacingOrQueued(player)) member.IsAwayAtRace = false;
        if (GetMemberStatus(member) != previousStatus) lobby.HasChanges = true;
        SendReply(session, MessageType.GROUP_response_GroupData, CreateGroupData(lobby, player));
        if (lobby.GetChatLines(ping.lastChatUpdateTimeMS, ToMilliseconds(server.Now)) is { } chatLines)
            SendReply(session, MessageType.GROUP_response_sync_Chat, chatLines);
    }

    private void Chat(PlayerSession session, ORDChatGroup order)
    {
        if (FindOwnLobby(session, order.groupID) is not { } lobby || order.chatOption is < 0 or >= PresetChatLineCount)
            return;
        var member = lobby.FindMember(session.PlayerId)!;
        if (!member.SentChatMessageIds.Contains(order.chatMessageID))
        {
            // If the player sends too many chat lines at once, ignores this one and doesn't confirm it.
            // His game repeats a line until it is confirmed, so the line only arrives a little later.
            if (!member.ChatLimit.TryTakeToken(server.Now)) return;
            member.SentChatMessageIds.Add(order.chatMessageID);
            lobby.AddChatLine(session.PlayerId, order.chatOption, ToMilliseconds(server.Now));
        }
        SendReply(session, MessageType.GROUP_response_Chat, new RSPChatGroup { chatMessageID = order.chatMessageID });
    }

    /// <summary>
    /// The state of the room for one of its members. Members who aren't in its race are shown no race.
    /// </summary>
    private RSPGroupData CreateGroupData(Lobby lobby, string player) => new()
    {
        slots =
        [
            .. Enumerable.Range(0, Lobby.MaxMembers).Select(place => place >= lobby.Members.Count
                ? new RSPGroupDataSlot()
                : new()
                {
                    playfabID = lobby.Members[place].Player,
                    status = GetMemberStatus(lobby.Members[place]),
                    isReady = place == 0 || lobby.Members[place].IsReady,
                })
        ],
        state = (lobby.State == GroupState.Race && !IsRacing(player))
            || (lobby.State is GroupState.Queue or GroupState.InQueue
                && !Array.Exists(lobby.RaceParticipants, member => member.Player == player))
                ? GroupState.Lobby
                : lobby.State,
        raceDetails = lobby.Race, lobbyOptions = lobby.Options,
        serverTimeUTCMS = lobby.CreateMessageTime(ToMilliseconds(server.Now)),
        startRaceTimeUTCMS = lobby.Start < 0 ? -1 : ToMilliseconds(lobby.Start),
    };

    // ---- The race ----

    /// <param name="isVipStatusUpToDate">Whether the host's membership has just been checked with the backend.</param>
    private void Start(PlayerSession host, long id, bool isVipStatusUpToDate = false)
    {
        // The backend hasn't answered the host's last request yet.
        if (_latestRequestedCodes.ContainsKey(host.PlayerId)) return;
        if (FindHostedLobby(host, id) is { State: GroupState.Lobby } lobby)
        {
            var status = lobby.Members.ConvertAll(GetMemberStatus);
            LobbyMember[] participants =
                [.. lobby.Members.Where((_, place) => status[place] == GroupSlotStatus.Player)];
            if (!status.Contains(GroupSlotStatus.PlayerReserved) && participants.Skip(1).All(member => member.IsReady))
            {
                if (CanStart(participants))
                {
                    lobby.State = GroupState.Queue;
                    lobby.Start = server.Now + CountdownSeconds;
                    lobby.RaceParticipants = participants;
                }
                else if (!isVipStatusUpToDate)
                {
                    RecheckVipMembership(host, lobby);
                    return;
                }
            }
        }
        Confirm(host, id, MessageType.GROUP_response_StartRace, new RSPStartRaceGroup());
    }

    /// <summary>
    /// Checks the host's membership with the backend again: if he has
    /// bought one since he entered the room, he may also race alone.
    /// </summary>
    private void RecheckVipMembership(PlayerSession host, Lobby lobby) => RequestLobbyEntry(host, lobby.Code,
        (entryReply, _) =>
        {
            if (lobby.FindMember(host.PlayerId) is not { } member)
                ReportPlayerLeftRoom(host.PlayerId, lobby.Code);
            else if (entryReply != null) member.EntryReply = entryReply;
            Start(host, lobby.Id, isVipStatusUpToDate: true);
        });

    private static bool CanStart(LobbyMember[] participants) => participants.Length >= MinRaceParticipants
        || participants is [{ EntryReply.CanRaceAlone: true }];

    public void Update(double now)
    {
        if (now < _nextUpdateTime) return;
        _nextUpdateTime = now + UpdateIntervalSeconds / 2;
        foreach (var lobby in _lobbiesByCode.Values.ToArray()) Update(lobby, now);
        if (_wrongCodeCounts.Count > 1000)
            foreach (var (player, _) in _wrongCodeCounts.Where(entry => now - entry.Value.Since > WrongCodePauseSeconds)
                .ToArray())
                _wrongCodeCounts.Remove(player);
    }

    private void Update(Lobby lobby, double now)
    {
        switch (lobby.State)
        {
            case GroupState.Queue:
                // Members who had no connection when the race was started
                // still take part if they are back, and ready, in time.
                lobby.RaceParticipants =
                [
                    .. lobby.Members.Where(member => lobby.RaceParticipants.Contains(member)
                        || (member.IsReady && GetMemberStatus(member) == GroupSlotStatus.Player))
                ];
                if (!CanStart(lobby.RaceParticipants) || server.IsClosedToNewRaces)
                    CancelRaceStart(lobby);
                // Waits until the last race's result has been stored,
                // because a player can only be in one match at a time.
                else if (now >= lobby.Start && !Array.Exists(lobby.RaceParticipants,
                    member => router.FindMatch(member.Player) is { IsOver: false }))
                    Open(lobby);
                break;
            case GroupState.Race when lobby.Match!.IsRaceFinished:
                foreach (var member in lobby.RaceParticipants)
                {
                    member.RaceEnded = now;
                    // Players who were disconnected before the end of the race don't keep the others waiting.
                    member.IsAwayAtRace &= IsGameOpen(member.Player);
                }
                lobby.LastActivityTime = now;
                lobby.Match = null;
                CancelRaceStart(lobby);
                break;
        }
        if (lobby.State is GroupState.Lobby
            && now - lobby.LastActivityTime > (lobby.Members.Exists(member => member.IsAwayAtRace)
                ? MaxBreakAfterRaceSeconds
                : MaxEmptyRoomSeconds))
        {
            Close(lobby);
            return;
        }
        // If a player's game never asks for the state of the room, it has missed the reply that let him in.
        if (lobby.Members.Find(member => !member.HasSeenRoom && now - member.LastPingTime > MaxEmptyRoomSeconds) is
            { } missing)
        {
            Remove(lobby, missing.Player);
            return;
        }
        // A host who has lost his connection must not hold up the others, so the next connected member takes over.
        if (lobby.State == GroupState.Lobby && now - lobby.Members[0].LastPingTime > MaxHostSilenceSeconds
            && GetMemberStatus(lobby.Members[0]) == GroupSlotStatus.PlayerDisconnected
            && lobby.Members.FindIndex(member => GetMemberStatus(member) == GroupSlotStatus.Player) is > 0 and var next)
        {
            var host = lobby.Members[next];
            lobby.Members.RemoveAt(next);
            lobby.Members.Insert(0, host);
            lobby.HasChanges = true;
        }
        if (lobby is { HasChanges: false, HasNewChat: false } || now - lobby.LastBroadcastTime < UpdateIntervalSeconds)
            return;
        SendUpdate(lobby, now);
    }

    /// <summary>Sends changes of the room to its members at once, instead of waiting until they ask.</summary>
    private void SendUpdate(Lobby lobby, double now)
    {
        foreach (var member in lobby.Members)
        {
            if (router.FindSession(member.Player) is not { } session || IsRacingOrQueued(member.Player)) continue;
            if (lobby.HasChanges)
                SendReply(session, MessageType.GROUP_response_GroupData, CreateGroupData(lobby, member.Player));
            if (lobby.HasNewChat && lobby.GetChatLines(-1, ToMilliseconds(now)) is { } chatLines)
                SendReply(session, MessageType.GROUP_response_sync_Chat, chatLines);
        }
        lobby.HasChanges = false;
        lobby.HasNewChat = false;
        lobby.LastBroadcastTime = now;
    }

    private static void CancelRaceStart(Lobby lobby)
    {
        lobby.State = GroupState.Lobby;
        lobby.Start = -1;
        lobby.RaceParticipants = [];
        lobby.HasChanges = true;
    }

    private void Open(Lobby lobby)
    {
        lobby.State = GroupState.InQueue;
        var criteria = new MatchCriteria(GameModes.PlayWithFriends, lobby.RaceParticipants[0].EntryReply.Series, -1, -1)
            { Lobby = new(lobby.Race, lobby.Options) };
        var participants = lobby.RaceParticipants;
        string[] players = [.. participants.Select(member => member.Player)];
        server.RunInBackground(() => Match.Open(server, router, options, criteria, players), (match, failure) =>
        {
            if (match == null)
            {
                server.Log($"A race with friends couldn't be started: {failure}");
                CancelRaceStart(lobby);
                return;
            }
            router.Start(match);
            foreach (var member in participants)
            {
                member.IsAwayAtRace = true;
                member.IsReady = false;
            }
            lobby.State = GroupState.Race;
            lobby.Match = match;
            lobby.HasChanges = true;
        });
    }
}
