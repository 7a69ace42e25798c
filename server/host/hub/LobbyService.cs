using System.Security.Cryptography;
using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// The rooms in which friends meet, agree on a race, start it and return after it. The server
/// decides what a player may do, whatever his game claims. It identifies him by his session.
/// </summary>
internal sealed class LobbyService(Hub hub, MatchServer server, MatchServerOptions options) : IHubService
{
    private const int WrongCodes = 5, ChatLines = 6, FewestStarters = 2;
    private const double Countdown = 15, EmptyFor = 60, ReturnsWithin = 300, PauseForGuessers = 60, UpdateInterval = 0.1, HostsSilently = 30;

    private readonly Dictionary<string, Lobby> _byCode = [], _byPlayer = [];
    private readonly Dictionary<string, (int Count, double Since)> _wrongCodes = [];
    private readonly HashSet<string> _asking = [];
    private long _lastId;
    private double _next;

    /// <summary>
    /// The letters at the end of every room code on this server, by which
    /// games find the server. Empty until the backend has assigned them.
    /// </summary>
    public string Letters { get; set; } = "";

    public bool Contains(string player) => _byPlayer.ContainsKey(player);

    /// <returns>The code of the player's room, and the room as he sees it; null if he is in none.</returns>
    public (string Code, RSPGroupData Room)? Look(string player) => _byPlayer.GetValueOrDefault(player) is { } room ? (room.Code, Describe(room, player)) : null;

    /// <summary>Does nothing, because a member keeps his place when his connection is lost. After a while he is shown as disconnected.</summary>
    public void Leave(PlayerSession session) { }

    private static long Milliseconds(double time) => (long)(time * 1000);

    private bool IsRacing(string player) => hub.MatchOf(player) is { IsRun: false };
    private bool IsBusy(string player) => IsRacing(player) || hub.IsInQueue(player);

    private GroupSlotStatus StatusOf(LobbyMember member) => member.GetStatus(server.Now, IsBusy(member.Player));

    // ---- Received messages ----

    public bool Receive(PlayerSession session, NetworkPacket packet)
    {
        var type = packet.GetNetworkMessageType();
        // The race of the player's room is being set up, so this ping isn't for the race queue. His game will ask again.
        if (type == MessageType.PING_Queue)
            return _byPlayer.GetValueOrDefault(session.PlayerId) is { State: GroupState.Queue or GroupState.InQueue } waiting
                && Array.Exists(waiting.Starters, member => member.Player == session.PlayerId);
        if (type is < MessageType.GROUP_command_CreateGroup or > MessageType.GROUP_response_Kicked) return false;
        switch (type)
        {
            case MessageType.GROUP_command_CreateGroup: Create(session); return true;
            case MessageType.GROUP_command_JoinGroup: Join(session, packet.ReadBody<ORDJoinGroup>().groupUniqueCode ?? ""); return true;
            case MessageType.GROUP_PING: HandlePing(session, packet.ReadBody<PINGGroup>()); return true;
            case MessageType.GROUP_command_LeaveLobby:
                if (OwnLobby(session, packet.ReadBody<ORDLeaveGroupLobby>().groupID) is { } left) Remove(left, session.PlayerId);
                Answer(session, MessageType.GROUP_response_LeaveLobby, new RSPLeaveGroupLobby());
                return true;
            case MessageType.GROUP_command_Ready: GetReady(session, packet.ReadBody<ORDReadyPlayerGroup>()); return true;
            case MessageType.GROUP_command_Chat: Chat(session, packet.ReadBody<ORDChatGroup>()); return true;
            case MessageType.GROUP_command_RaceDetails: SetRace(session, packet.ReadBody<ORDRaceDetailsGroup>()); return true;
            case MessageType.GROUP_command_LobbyOptions: SetOptions(session, packet.ReadBody<ORDLobbyOptionsGroup>()); return true;
            case MessageType.GROUP_command_KickMember:
                var kicked = packet.ReadBody<ORDKickGroupMember>();
                SendOut(session, kicked.groupID, kicked.playerPlayfabID, false);
                Answer(session, MessageType.GROUP_response_KickMember, new RSPKickGroupMember { playerPlayfabID = kicked.playerPlayfabID ?? "" });
                return true;
            case MessageType.GROUP_command_BanMember:
                var banned = packet.ReadBody<ORDBanGroupMember>();
                SendOut(session, banned.groupID, banned.playerPlayfabID, true);
                Answer(session, MessageType.GROUP_response_BanMember, new RSPBanGroupMember { playerPlayfabID = banned.playerPlayfabID ?? "" });
                return true;
            case MessageType.GROUP_command_StartRace: Start(session, packet.ReadBody<ORDStartRaceGroup>().groupID); return true;
            default: return true;
        }
    }

    private void GetReady(PlayerSession session, ORDReadyPlayerGroup order)
    {
        // Once the countdown is running, nobody can hold up the race any more.
        if (OwnLobby(session, order.groupID) is { State: GroupState.Lobby or GroupState.Race } room && !room.IsHost(session.PlayerId))
            (room.Find(session.PlayerId)!.IsReady, room.HasChanges) = (order.isPlayerReady, true);
        Answer(session, MessageType.GROUP_response_Ready, new RSPReadyPlayerGroup());
    }

    private void SetRace(PlayerSession session, ORDRaceDetailsGroup order)
    {
        if (HostedLobby(session, order.groupID) is { } room && IsRace(order.raceDetails)) (room.Race, room.HasChanges) = (order.raceDetails, true);
        Answer(session, MessageType.GROUP_response_RaceDetails, new RSPRaceDetailsGroup());
    }

    private void SetOptions(PlayerSession session, ORDLobbyOptionsGroup order)
    {
        if (HostedLobby(session, order.groupID) is { } room && order.options is { } options && float.IsFinite(options.performanceNormalized))
        {
            options.performanceNormalized = Math.Clamp(options.performanceNormalized, 0, options.performanceEnabled ? 1 : PWFLobbyOptions.performanceMaxRange);
            (room.Options, room.HasChanges) = (options, true);
        }
        session.Send(MessageType.GROUP_response_LobbyOptions, new NetworkMessage(NetworkMessage.empty));
    }

    private static void Answer(PlayerSession session, MessageType type, object body) => session.Send(type, NetworkMessage.Of(body));

    private Lobby? OwnLobby(PlayerSession session, long id) => _byPlayer.GetValueOrDefault(session.PlayerId) is { } lobby && lobby.Id == id ? lobby : null;

    /// <summary>The player's room, if he is its host and no race is about to start, so that he may change things; otherwise null.</summary>
    private Lobby? HostedLobby(PlayerSession session, long id) =>
        OwnLobby(session, id) is { State: GroupState.Lobby or GroupState.Race } lobby && lobby.IsHost(session.PlayerId) ? lobby : null;

    private bool IsRace(PWFRaceDetails? race) => race is { weatherSetup: >= 0 and <= 2, raceLength: >= 0 and <= 2 }
        && options.Backend.LobbyCircuits.Any(circuit => circuit.CircuitEnum == race.circuitName && circuit.Layout == race.circuitLayout);

    // ---- Joining and leaving ----

    private void Create(PlayerSession session)
    {
        var player = session.PlayerId;
        if (Letters == "" || _asking.Contains(player)) return;    // the game asks again
        // The game also asks again if the answer was lost. The player then already has a room to himself.
        if (_byPlayer.GetValueOrDefault(player) is { } before && before.IsHost(player) && before.Members.Count == 1) Welcome(before);
        else if (IsBusy(player)) Answer(session, MessageType.GROUP_response_CreateGroup, new RSPCreateGroup());
        else
        {
            var code = NewCode();
            Enter(session, code, (pass, failure) =>
            {
                if (pass == null)
                {
                    var why = failure == null ? RSPCreateGroupStatus.Failed_Playfab : RSPCreateGroupStatus.Failed_ServerInternalError;
                    Answer(session, MessageType.GROUP_response_CreateGroup, new RSPCreateGroup { response = why });
                    return;
                }
                var circuit = new Dice(pass.Luck).Pick(options.Backend.LobbyCircuits);
                var lobby = new Lobby(++_lastId, code, new PWFRaceDetails().Setup(false, circuit.CircuitEnum, circuit.Layout, 2, (int)RaceSessionLength.Short));
                _byCode[code] = lobby;
                Add(lobby, player, pass);
                Welcome(lobby);
            });
        }

        void Welcome(Lobby lobby) => Answer(session, MessageType.GROUP_response_CreateGroup, new RSPCreateGroup
        {
            groupID = lobby.Id, response = RSPCreateGroupStatus.Success, groupUniqueCode = lobby.Code, groupData = Describe(lobby, player),
        });
    }

    /// <summary>A random code that nobody can guess.</summary>
    private string NewCode()
    {
        string code;
        do code = RandomNumberGenerator.GetString(RoomCodes.Alphabet, RoomCodes.OfRoom) + Letters;
        while (_byCode.ContainsKey(code));
        return code;
    }

    /// <summary>
    /// Asks the backend whether the player may race with friends. The backend also stores
    /// the room's code, so that his game finds the way back to the room after a crash.
    /// </summary>
    private void Enter(PlayerSession session, string code, Action<LobbyPass?, Exception?> then)
    {
        var player = session.PlayerId;
        _asking.Add(player);
        server.RunInBackground(() => options.Backend.EnterLobby(player, code), (pass, failure) =>
        {
            _asking.Remove(player);
            if (failure != null) server.Log($"A player couldn't enter a room: {failure.Message}");
            then(pass, failure);
        });
    }

    private void Add(Lobby lobby, string player, LobbyPass pass)
    {
        if (_byPlayer.GetValueOrDefault(player) is { } before) Remove(before, player);
        lobby.Members.Add(new(player, pass, server.Now));
        lobby.Kicked.Remove(player);
        _byPlayer[player] = lobby;
        (lobby.Alive, lobby.HasChanges) = (server.Now, true);
    }

    private void Join(PlayerSession session, string code)
    {
        var player = session.PlayerId;
        if (_asking.Contains(player)) return;
        if (_byPlayer.GetValueOrDefault(player) is { } own && own.Code == code)
        {
            var member = own.Find(player)!;
            member.Heard = server.Now;
            member.Said.Clear();
            Reply(IsRacing(player) ? RSPJoinGroupStatus.InGroup_InRace : RSPJoinGroupStatus.InGroup_InLobby, own);
            own.HasChanges = true;
            return;
        }
        var lobby = Find(player, code);
        if (JoinError(lobby, player) is { } reason)
        {
            Reply(reason);
            return;
        }
        Enter(session, code, (pass, failure) =>
        {
            // Another player may have taken the last place meanwhile.
            var why = pass != null ? JoinError(_byCode.GetValueOrDefault(code), player)
                : failure == null ? RSPJoinGroupStatus.Failed_PlayfabError : RSPJoinGroupStatus.Failed_ServerInternalError;
            if (why != null)
            {
                Forget(player, code);
                Reply(why.Value);
                return;
            }
            Add(lobby!, player, pass!);
            Reply(RSPJoinGroupStatus.Success, lobby);
        });

        void Reply(RSPJoinGroupStatus status, Lobby? room = null) => Answer(session, MessageType.GROUP_response_JoinGroup, new RSPJoinGroup
        {
            groupID = room?.Id ?? -1, response = status, groupData = room == null ? null : Describe(room, player),
        });
    }

    /// <summary>The room with this code, or null. A player who has guessed too often gets null for a while, even for rooms that exist.</summary>
    private Lobby? Find(string player, string code)
    {
        var (count, since) = _wrongCodes.GetValueOrDefault(player);
        if (server.Now - since > PauseForGuessers) (count, since) = (0, server.Now);
        if (count >= WrongCodes) return null;
        if (_byCode.TryGetValue(code, out var lobby)) return lobby;
        _wrongCodes[player] = (count + 1, since);
        return null;
    }

    private RSPJoinGroupStatus? JoinError(Lobby? lobby, string player) => lobby switch
    {
        null => RSPJoinGroupStatus.Failed_GroupNotFound,
        _ when lobby.Banned.Contains(player) => RSPJoinGroupStatus.Failed_Banned,
        { State: not GroupState.Lobby } => RSPJoinGroupStatus.Failed_GroupInRace,
        { Members.Count: >= Lobby.Places } => RSPJoinGroupStatus.Failed_GroupFull,
        _ => IsBusy(player) ? RSPJoinGroupStatus.Failed_ServerInternalError : null,
    };

    private void Forget(string player, string code) => server.RunInBackground(() =>
    {
        options.Backend.LeaveLobby(player, code);
        return true;
    }, (_, _) => { });

    /// <summary>Removes a player from his room. If he was the host, the next member takes over.</summary>
    private void Remove(Lobby lobby, string player)
    {
        lobby.Members.RemoveAll(member => member.Player == player);
        if (_byPlayer.GetValueOrDefault(player) == lobby) _byPlayer.Remove(player);
        lobby.HasChanges = true;
        Forget(player, lobby.Code);
        if (lobby.Members.Count == 0) Close(lobby);
    }

    private void Close(Lobby lobby)
    {
        _byCode.Remove(lobby.Code);
        lobby.State = GroupState.Disbanded;
        foreach (var member in lobby.Members.ToArray()) Remove(lobby, member.Player);
    }

    private void SendOut(PlayerSession host, long id, string? player, bool forGood)
    {
        if (HostedLobby(host, id) is not { } lobby || player == null || player == host.PlayerId || lobby.Find(player) == null) return;
        (forGood ? lobby.Banned : lobby.Kicked).Add(player);
        Remove(lobby, player);
        if (hub.Find(player) is { } session && !IsBusy(player)) SendEnd(lobby, session);
    }

    private static void SendEnd(Lobby lobby, PlayerSession session) => session.Send(
        lobby.Banned.Contains(session.PlayerId) ? MessageType.GROUP_response_Banned : MessageType.GROUP_response_Kicked, new NetworkMessage(NetworkMessage.empty));

    // ---- In the room ----

    private void HandlePing(PlayerSession session, PINGGroup ping)
    {
        var player = session.PlayerId;
        if (OwnLobby(session, ping.groupID) is not { } lobby)
        {
            if (_byCode.Values.FirstOrDefault(other => other.Id == ping.groupID) is { } left && (left.Banned.Contains(player) || left.Kicked.Contains(player))) SendEnd(left, session);
            // The room no longer exists, or the player is no longer in it. His game learns that by logging in again.
            else session.Send(MessageType.HUB_response_RequestAuth, new NetworkMessage(NetworkMessage.empty));
            return;
        }
        var member = lobby.Find(player)!;
        var before = StatusOf(member);
        member.Heard = lobby.Alive = server.Now;
        if (!IsBusy(player)) member.IsOut = false;
        if (StatusOf(member) != before) lobby.HasChanges = true;
        Answer(session, MessageType.GROUP_response_GroupData, Describe(lobby, player));
        if (lobby.GetLines(ping.lastChatUpdateTimeMS, Milliseconds(server.Now)) is { } lines) Answer(session, MessageType.GROUP_response_sync_Chat, lines);
    }

    private void Chat(PlayerSession session, ORDChatGroup order)
    {
        if (OwnLobby(session, order.groupID) is not { } lobby || order.chatOption is < 0 or >= ChatLines) return;
        var member = lobby.Find(session.PlayerId)!;
        if (!member.Said.Contains(order.chatMessageID))
        {
            // The player sends too many chat lines at once. His game sends this one again a little later.
            if (!member.Talk.Take(server.Now)) return;
            member.Said.Add(order.chatMessageID);
            lobby.Say(session.PlayerId, order.chatOption, Milliseconds(server.Now));
        }
        Answer(session, MessageType.GROUP_response_Chat, new RSPChatGroup { chatMessageID = order.chatMessageID });
    }

    /// <summary>The state of the room for one of its members. Members who aren't in its race are shown no race.</summary>
    private RSPGroupData Describe(Lobby lobby, string player) => new()
    {
        slots = [.. Enumerable.Range(0, Lobby.Places).Select(place => place >= lobby.Members.Count ? new RSPGroupDataSlot() : new()
        {
            playfabID = lobby.Members[place].Player, status = StatusOf(lobby.Members[place]), isReady = place == 0 || lobby.Members[place].IsReady,
        })],
        state = lobby.State == GroupState.Race && !IsRacing(player)
            || lobby.State is GroupState.Queue or GroupState.InQueue && !Array.Exists(lobby.Starters, member => member.Player == player) ? GroupState.Lobby : lobby.State,
        raceDetails = lobby.Race, lobbyOptions = lobby.Options, serverTimeUTCMS = Milliseconds(server.Now), startRaceTimeUTCMS = lobby.Start < 0 ? -1 : Milliseconds(lobby.Start),
    };

    // ---- The race ----

    /// <param name="isSure">Whether the host's membership has just been checked with the backend.</param>
    private void Start(PlayerSession host, long id, bool isSure = false)
    {
        if (_asking.Contains(host.PlayerId)) return;    // the answer is on its way
        if (HostedLobby(host, id) is { State: GroupState.Lobby } lobby)
        {
            var status = lobby.Members.ConvertAll(StatusOf);
            LobbyMember[] starters = [.. lobby.Members.Where((_, place) => status[place] == GroupSlotStatus.Player)];
            if (!status.Contains(GroupSlotStatus.PlayerReserved) && starters.Skip(1).All(member => member.IsReady))
            {
                if (MayStart(starters)) (lobby.State, lobby.Start, lobby.Starters) = (GroupState.Queue, server.Now + Countdown, starters);
                else if (!isSure)
                {
                    AskAgain(host, lobby);
                    return;
                }
            }
            lobby.HasChanges = true;
        }
        Answer(host, MessageType.GROUP_response_StartRace, new RSPStartRaceGroup());
    }

    /// <summary>
    /// Checks the host's membership with the backend again: if he has bought one since he entered the room, he may also race alone.
    /// </summary>
    private void AskAgain(PlayerSession host, Lobby lobby) => Enter(host, lobby.Code, (pass, _) =>
    {
        if (lobby.Find(host.PlayerId) is not { } member) Forget(host.PlayerId, lobby.Code);
        else if (pass != null) member.Pass = pass;
        Start(host, lobby.Id, isSure: true);
    });

    private static bool MayStart(LobbyMember[] starters) => starters.Length >= FewestStarters || starters is [{ Pass.MayRaceAlone: true }];

    public void Update(double now)
    {
        if (now < _next) return;
        _next = now + UpdateInterval / 2;
        foreach (var lobby in _byCode.Values.ToArray()) Update(lobby, now);
        if (_wrongCodes.Count > 1000)
            foreach (var (player, _) in _wrongCodes.Where(entry => now - entry.Value.Since > PauseForGuessers).ToArray()) _wrongCodes.Remove(player);
    }

    private void Update(Lobby lobby, double now)
    {
        switch (lobby.State)
        {
            case GroupState.Queue:
                lobby.Starters = [.. lobby.Starters.Where(lobby.Members.Contains)];
                if (!MayStart(lobby.Starters) || server.IsRetiring) CancelStart(lobby);
                // The last race's result has to be stored first, because the next match takes its place.
                else if (now >= lobby.Start && !Array.Exists(lobby.Starters, member => hub.MatchOf(member.Player) is { IsOver: false })) Open(lobby);
                break;
            case GroupState.Race when lobby.Match!.IsRun:
                foreach (var member in lobby.Starters)
                {
                    member.RaceEnded = now;
                    // Players who were disconnected before the end of the race don't keep the others waiting.
                    member.IsOut &= hub.Find(member.Player) is { } session && now - session.LastHeard < LobbyMember.SilentAfter;
                }
                (lobby.Alive, lobby.Match) = (now, null);
                CancelStart(lobby);
                break;
        }
        if (lobby.State is GroupState.Lobby && now - lobby.Alive > (lobby.Members.Exists(member => member.IsOut) ? ReturnsWithin : EmptyFor))
        {
            Close(lobby);
            return;
        }
        // A host who has lost his connection must not hold up the others, so the next connected member takes over.
        if (lobby.State == GroupState.Lobby && now - lobby.Members[0].Heard > HostsSilently && StatusOf(lobby.Members[0]) == GroupSlotStatus.PlayerDisconnected
            && lobby.Members.FindIndex(member => StatusOf(member) == GroupSlotStatus.Player) is > 0 and var next)
        {
            var host = lobby.Members[next];
            lobby.Members.RemoveAt(next);
            lobby.Members.Insert(0, host);
            lobby.HasChanges = true;
        }
        if (lobby is { HasChanges: false, HasNewChat: false } || now - lobby.Told < UpdateInterval) return;
        SendUpdate(lobby, now);
    }

    /// <summary>Sends changes of the room to its members at once, instead of waiting until they ask.</summary>
    private void SendUpdate(Lobby lobby, double now)
    {
        foreach (var member in lobby.Members)
        {
            if (hub.Find(member.Player) is not { } session || IsBusy(member.Player)) continue;
            if (lobby.HasChanges) Answer(session, MessageType.GROUP_response_GroupData, Describe(lobby, member.Player));
            if (lobby.HasNewChat && lobby.GetLines(-1, Milliseconds(now)) is { } lines) Answer(session, MessageType.GROUP_response_sync_Chat, lines);
        }
        (lobby.HasChanges, lobby.HasNewChat, lobby.Told) = (false, false, now);
    }

    private static void CancelStart(Lobby lobby) => (lobby.State, lobby.Start, lobby.Starters, lobby.HasChanges) = (GroupState.Lobby, -1, [], true);

    private void Open(Lobby lobby)
    {
        lobby.State = GroupState.InQueue;
        var criteria = new MatchCriteria(GameModes.PlayWithFriends, lobby.Starters[0].Pass.Series, -1, -1) { Lobby = new(lobby.Race, lobby.Options) };
        var starters = lobby.Starters;
        string[] players = [.. starters.Select(member => member.Player)];
        server.RunInBackground(() => Match.Open(server, hub, options, criteria, players), (match, failure) =>
        {
            if (match == null)
            {
                server.Log($"A race with friends couldn't be started: {failure}");
                CancelStart(lobby);
                return;
            }
            hub.Start(match);
            foreach (var member in starters) (member.IsOut, member.IsReady) = (true, false);
            (lobby.State, lobby.Match, lobby.HasChanges) = (GroupState.Race, match, true);
        });
    }
}
