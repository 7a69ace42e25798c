using Career;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace MatchServer;

/// <summary>
/// Brings together players who want the same race. A race starts once ten have come, with
/// fewer if nobody has joined for a while, and at once if no other player is online.
/// </summary>
internal sealed class RaceQueue(Hub hub, MatchServer server, MatchServerOptions options) : IHubService
{
    private const int Places = SimulationLibrary.PlayerManager.maxPlayers;

    /// <summary>
    /// Seconds to wait after the last player has joined. A lost request to join is
    /// repeated after five seconds, so friends who come together still race each other.
    /// </summary>
    private const double AfterTheLast = 8;
    private const double AfterTheFirst = 20, LostAfter = 15;

    /// <summary>
    /// Seconds to wait for more players even when there are ten: tournaments and
    /// events open for everybody at the same moment, but some machines are slower.
    /// </summary>
    private const double AfterTheTenth = 2;

    /// <summary>Players in the queue send a ping every second. One who has been silent for this many seconds isn't put into a race.</summary>
    private const double SilentAfter = 4;

    private sealed class Group
    {
        public readonly List<PlayerSession> Players = [];
        public double First, Last;

        /// <summary>Whether no other player is online who could still join.</summary>
        public bool IsAlone;
    }

    private readonly Dictionary<MatchCriteria, Group> _groups = [];
    private readonly HashSet<string> _asking = [], _opening = [];

    public bool Contains(string player) => _opening.Contains(player) || _groups.Values.Any(group => group.Players.Exists(other => other.PlayerId == player));

    public bool Receive(PlayerSession session, NetworkPacket packet)
    {
        switch (packet.GetNetworkMessageType())
        {
            case MessageType.HUB_command_JoinQueue: Join(session, packet.ReadBody<ORDQueueJoin>()); return true;
            case MessageType.HUB_command_CancelQueue: Cancel(session); return true;
            case MessageType.PING_Queue:
                // Sends the details of the player's match on each ping, until his game joins the match.
                if (hub.MatchOf(session.PlayerId) is { IsOver: false } match) session.Send(MessageType.HUB_response_MatchDetails, NetworkMessage.Of(match.Details));
                else if (!Contains(session.PlayerId) && !_asking.Contains(session.PlayerId)) Answer(session, RSPQueueCancelStatus.NotInQueue);
                return true;
            default: return false;
        }
    }

    private static void Answer(PlayerSession session, RSPQueueJoinStatus status) =>
        session.Send(MessageType.HUB_response_JoinQueue, NetworkMessage.Of(new RSPQueueJoin { response = status }));

    private static void Answer(PlayerSession session, RSPQueueCancelStatus status) =>
        session.Send(MessageType.HUB_response_CancelQueue, NetworkMessage.Of(new RSPQueueCancel { response = status }));

    private void Join(PlayerSession session, ORDQueueJoin order)
    {
        var player = session.PlayerId;
        if (hub.MatchOf(player) is { IsOver: false }) Answer(session, RSPQueueJoinStatus.MatchInProgress);
        else if (server.IsRetiring) Answer(session, RSPQueueJoinStatus.ServiceUnavailable);
        else if (Contains(player)) Answer(session, RSPQueueJoinStatus.AlreadyInQueue);
        else if (!Enum.IsDefined((GameModes)order.gameMode)) Answer(session, RSPQueueJoinStatus.InvalidGameMode);
        else if (_asking.Add(player))
            server.RunInBackground(() => options.Backend.GetCriteria(player, (GameModes)order.gameMode), (criteria, failure) =>
            {
                // The player may have cancelled in the meantime.
                if (!_asking.Remove(player)) return;
                if (failure != null) Answer(session, RSPQueueJoinStatus.InternalServerError);
                else if (criteria == null) Answer(session, RSPQueueJoinStatus.InvalidGameModeSettings);
                else if (!Contains(player) && hub.Find(player) == session) Add(session, criteria);
            });
    }

    private void Add(PlayerSession session, MatchCriteria criteria)
    {
        if (!_groups.TryGetValue(criteria, out var group)) _groups[criteria] = group = new() { First = server.Now };
        group.Players.Add(session);
        (group.Last, group.IsAlone) = (server.Now, false);
        Answer(session, RSPQueueJoinStatus.Successfull);
        string[] players = [.. group.Players.Select(other => other.PlayerId)];
        server.RunInBackground(() => options.Backend.IsAnybodyElseAbout(players), (isBusy, failure) =>
            group.IsAlone = failure == null && !isBusy && group.Players.Count == players.Length);
    }

    private void Cancel(PlayerSession session)
    {
        // Too late: the player's race is already being opened, or has begun.
        if (_opening.Contains(session.PlayerId) || hub.MatchOf(session.PlayerId) is { IsOver: false }) Answer(session, RSPQueueCancelStatus.NotInQueue);
        else
        {
            _asking.Remove(session.PlayerId);
            Leave(session);
            Answer(session, RSPQueueCancelStatus.Successfull);
        }
    }

    public void Leave(PlayerSession session)
    {
        foreach (var group in _groups.Values) group.Players.RemoveAll(other => other.PlayerId == session.PlayerId);
    }

    public void Update(double now)
    {
        if (_groups.Count == 0) return;
        if (server.IsRetiring)
        {
            foreach (var player in _groups.Values.SelectMany(group => group.Players)) Answer(player, RSPQueueJoinStatus.ServiceUnavailable);
            _groups.Clear();
            return;
        }
        foreach (var (criteria, group) in _groups.ToArray())
        {
            group.Players.RemoveAll(player => now - player.LastHeard > LostAfter);
            var present = group.Players.FindAll(player => now - player.LastHeard < SilentAfter);
            var isDue = present.Count > 0 && (group.IsAlone || now - group.Last > AfterTheLast || now - group.First > AfterTheFirst
                || present.Count >= Places && (now - group.Last > AfterTheTenth || now - group.First > AfterTheLast));
            // Players are divided evenly between races, otherwise the eleventh would race alone.
            var races = (present.Count + Places - 1) / Places;
            if (isDue)
                foreach (var players in present.Chunk((present.Count + races - 1) / races)) Open(criteria, group, [.. players]);
            if (group.Players.Count == 0) _groups.Remove(criteria);
        }
    }

    private void Open(MatchCriteria criteria, Group group, List<PlayerSession> players)
    {
        group.Players.RemoveAll(players.Contains);
        string[] ids = [.. players.Select(player => player.PlayerId)];
        _opening.UnionWith(ids);
        server.RunInBackground(() => Match.Open(server, hub, options, criteria, ids), (match, failure) =>
        {
            _opening.ExceptWith(ids);
            if (match == null) server.Log($"A race couldn't be started: {failure}");
            else hub.Start(match);
            foreach (var player in players)
                if (match?.Players.Contains(player.PlayerId) != true) Answer(player, RSPQueueCancelStatus.NotInQueue);
        });
    }
}
