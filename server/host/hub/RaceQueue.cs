using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// Brings together players who want the same race. A race starts once ten have come, with
/// fewer if nobody has joined for a while, and at once if no other player is online.
/// </summary>
internal sealed class RaceQueue(MessageRouter router, MatchServer server, MatchServerOptions options)
    : IMatchmakingService
{
    private const int MaxPlayers = SimulationLibrary.PlayerManager.maxPlayers;

    /// <summary>
    /// How many seconds a race waits after the last player has joined the queue. A game repeats a lost request to
    /// join after five seconds. The race waits longer than that, so that friends who join together race each other.
    /// </summary>
    private const double WaitAfterLastJoinSeconds = 8;
    private const double MaxWaitAfterFirstJoinSeconds = 20, DisconnectedAfterSeconds = 15;

    /// <summary>
    /// How many seconds to wait for more players after the last one has joined, even if there are already
    /// enough for a full race. When a tournament opens, players with slow machines join a little later.
    /// Without this delay, the others would already have left the queue, and the latecomers would race alone.
    /// </summary>
    private const double WaitForLatecomersSeconds = 2;

    /// <summary>
    /// How many seconds a player in the queue may be silent and
    /// still be put into a race. His game sends a ping every second.
    /// </summary>
    private const double MaxPlayerSilenceSeconds = 4;

    private sealed class Group
    {
        public readonly List<PlayerSession> Players = [];
        public double First, Last;

        /// <summary>Whether no other player is online who could still join.</summary>
        public bool IsNobodyElseOnline;
    }

    private readonly Dictionary<MatchCriteria, Group> _groupsByCriteria = [];
    private readonly HashSet<string> _playersInRacesBeingSetUp = [];

    /// <summary>The requests to join the queue about which the backend is still being asked, by player.</summary>
    private readonly Dictionary<string, ORDQueueJoin> _pendingJoinRequests = [];

    public bool Contains(string player) =>
        _playersInRacesBeingSetUp.Contains(player)
        || _groupsByCriteria.Values.Any(group => group.Players.Exists(other => other.PlayerId == player));

    public bool TryHandleMessage(PlayerSession session, NetworkPacket packet)
    {
        switch (packet.GetNetworkMessageType())
        {
            case MessageType.HUB_command_JoinQueue:
                Join(session, packet.ReadBody<ORDQueueJoin>());
                return true;
            case MessageType.HUB_command_CancelQueue:
                Cancel(session);
                return true;
            case MessageType.PING_Queue:
                // Sends the details of the player's match on each ping, until his game joins the match.
                if (router.FindMatch(session.PlayerId) is { IsOver: false } match)
                    session.Send(MessageType.HUB_response_MatchDetails,
                        NetworkMessage.FromBody(match.RaceSettingsMessage));
                else if (!Contains(session.PlayerId) && !_pendingJoinRequests.ContainsKey(session.PlayerId))
                    SendReply(session, RSPQueueCancelStatus.NotInQueue);
                return true;
            default:
                return false;
        }
    }

    private static void SendReply(PlayerSession session, RSPQueueJoinStatus status) =>
        session.Send(MessageType.HUB_response_JoinQueue,
            NetworkMessage.FromBody(new RSPQueueJoin { response = status }));

    private static void SendReply(PlayerSession session, RSPQueueCancelStatus status) =>
        session.Send(MessageType.HUB_response_CancelQueue,
            NetworkMessage.FromBody(new RSPQueueCancel { response = status }));

    private void Join(PlayerSession session, ORDQueueJoin order)
    {
        var player = session.PlayerId;
        if (router.FindMatch(player) is { IsOver: false })
            SendReply(session, RSPQueueJoinStatus.MatchInProgress);
        else if (server.IsClosedToNewRaces)
            SendReply(session, RSPQueueJoinStatus.ServiceUnavailable);
        else if (Contains(player))
            SendReply(session, RSPQueueJoinStatus.AlreadyInQueue);
        else if (!Enum.IsDefined((GameModes)order.gameMode))
            SendReply(session, RSPQueueJoinStatus.InvalidGameMode);
        // Games repeat their request until it is answered. A repeated one must not replace
        // the first, because no answer of a slow backend would ever count.
        else if (_pendingJoinRequests.TryAdd(player, order))
            server.RunInBackground(() => options.Backend.GetMatchCriteria(player, (GameModes)order.gameMode),
                (criteria, failure) =>
                {
                    // Does nothing if the player has cancelled this request. He may already have made another one.
                    if (_pendingJoinRequests.GetValueOrDefault(player) != order) return;
                    _pendingJoinRequests.Remove(player);
                    if (failure != null)
                        SendReply(session, RSPQueueJoinStatus.InternalServerError);
                    else if (criteria == null)
                        SendReply(session, RSPQueueJoinStatus.InvalidGameModeSettings);
                    else if (!Contains(player) && router.FindSession(player) == session) Add(session, criteria);
                });
    }

    private void Add(PlayerSession session, MatchCriteria criteria)
    {
        // A player who waits for another race is no longer in his friends' room, although his game may not have been
        // able to say so. If he stayed in it, his friends couldn't start their race, because the room would wait for
        // his return. Games that have logged in again also ask for the room's own race in this way; they stay in the
        // room.
        if (criteria.Mode != GameModes.PlayWithFriends) router.RemoveFromRoom(session.PlayerId);
        if (!_groupsByCriteria.TryGetValue(criteria, out var group))
            _groupsByCriteria[criteria] = group = new() { First = server.Now };
        group.Players.Add(session);
        group.Last = server.Now;
        group.IsNobodyElseOnline = false;
        SendReply(session, RSPQueueJoinStatus.Successfull);
        string[] players = [.. group.Players.Select(other => other.PlayerId)];
        server.RunInBackground(() => options.Backend.IsAnyPlayerOnlineExcept(players), (isAnybodyElseOnline, failure) =>
            group.IsNobodyElseOnline =
                failure == null && !isAnybodyElseOnline && group.Players.Count == players.Length);
    }

    private void Cancel(PlayerSession session)
    {
        // It is too late to leave the queue, because the player's race is already being set up or has begun.
        if (_playersInRacesBeingSetUp.Contains(session.PlayerId)
            || router.FindMatch(session.PlayerId) is { IsOver: false })
            SendReply(session, RSPQueueCancelStatus.NotInQueue);
        else
        {
            _pendingJoinRequests.Remove(session.PlayerId);
            OnSessionEnded(session);
            SendReply(session, RSPQueueCancelStatus.Successfull);
        }
    }

    public void OnSessionEnded(PlayerSession session)
    {
        foreach (var group in _groupsByCriteria.Values)
            group.Players.RemoveAll(other => other.PlayerId == session.PlayerId);
    }

    public void Update(double now)
    {
        if (_groupsByCriteria.Count == 0) return;
        if (server.IsClosedToNewRaces)
        {
            foreach (var player in _groupsByCriteria.Values.SelectMany(group => group.Players))
                SendReply(player, RSPQueueJoinStatus.ServiceUnavailable);
            _groupsByCriteria.Clear();
            return;
        }
        foreach (var (criteria, group) in _groupsByCriteria.ToArray())
        {
            group.Players.RemoveAll(player => now - player.LastPacketTime > DisconnectedAfterSeconds);
            var presentPlayers = group.Players.FindAll(player => now - player.LastPacketTime < MaxPlayerSilenceSeconds);
            var isRaceDue = presentPlayers.Count > 0 && (group.IsNobodyElseOnline
                || now - group.Last > WaitAfterLastJoinSeconds || now - group.First > MaxWaitAfterFirstJoinSeconds
                || (presentPlayers.Count >= MaxPlayers && (now - group.Last > WaitForLatecomersSeconds
                    || now - group.First > WaitAfterLastJoinSeconds)));
            // Players are divided evenly between races, otherwise the eleventh would race alone.
            var races = (presentPlayers.Count + MaxPlayers - 1) / MaxPlayers;
            if (isRaceDue)
            {
                foreach (var players in presentPlayers.Chunk((presentPlayers.Count + races - 1) / races))
                    Open(criteria, group, [.. players]);
                // A silent player may be left in the group. The waiting time starts anew,
                // otherwise all players who join after him would each get a race at once, alone.
                group.First = group.Last = now;
            }
            if (group.Players.Count == 0) _groupsByCriteria.Remove(criteria);
        }
    }

    private void Open(MatchCriteria criteria, Group group, List<PlayerSession> players)
    {
        group.Players.RemoveAll(players.Contains);
        string[] ids = [.. players.Select(player => player.PlayerId)];
        _playersInRacesBeingSetUp.UnionWith(ids);
        server.RunInBackground(() => Match.Open(server, router, options, criteria, ids), (match, failure) =>
        {
            _playersInRacesBeingSetUp.ExceptWith(ids);
            if (match != null)
                router.Start(match);
            else if (failure is not NoEligiblePlayersException) server.Log($"A race couldn't be started: {failure}");
            foreach (var player in players)
                if (match?.Players.Contains(player.PlayerId) != true)
                    SendReply(player, RSPQueueCancelStatus.NotInQueue);
        });
    }
}
