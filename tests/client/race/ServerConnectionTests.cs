/*
 * Feeds the multiplayer client hand-made replies and packets, and checks what it concludes about
 * latency, the shared clock, the connection, the queue and lobbies. No match server runs: tests
 * call the managers' receiving methods directly, and time passes only when a test runs a frame.
 * The timing tests go through RunForSeconds, which keeps the multiplayer clock in step with the
 * frames. Timestamps in messages are in milliseconds, whereas MultiplayerTime counts in seconds,
 * hence the many factors of 1000.
 */
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests;

/// <summary>How the game judges its connection to a match server.</summary>
public sealed class ServerConnectionTests : GameTestContext
{
    private static NetworkStatusManager Status => MultiplayerClient.instance.network.statusManager;

    /// <summary>
    /// Passes the whole time in a single long frame, then updates the multiplayer clock by hand so
    /// that it has moved on before the next check.
    /// </summary>
    private void RunForSeconds(double seconds)
    {
        World.RunFrame((float)seconds);
        MultiplayerTime.instance.OnUpdate();
    }

    /// <summary>
    /// Expected values are met within 2 ms. In the last case the mean of all five replies would be
    /// 269, but without the 900 it is 111.25, which lies between 108 and 112.
    /// </summary>
    [Theory]
    [InlineData(0, 100, 110, 120)] // too few replies for an average
    [InlineData(500, 500, 500, 500, 500)]
    [InlineData(110, 100, 110, 120, 115, 900)] // a single slow reply doesn't count
    public void The_quality_of_a_connection_depends_on_its_usual_response_times(int expectedLatencyMs,
        params int[] latencies)
    {
        foreach (var latency in latencies)
        {
            var pingNumber = Status.ReservePing();
            RunForSeconds(latency / 1000.0);
            var now = MultiplayerTime.instance.time;
            // The pong carries the server's time halfway through the round trip. For a latency of
            // 100 ms that is 50 ms ago, so adding half the round trip gives exactly the present
            // time, and the clock must not move.
            Status.ReceivePong(pingNumber, (now - latency / 2000.0) * 1000);
            Assert.Equal(now, MultiplayerTime.instance.time, 0.001);
        }
        Assert.InRange(Status.GetStandardDeviationAverageMS(30), expectedLatencyMs - 2, expectedLatencyMs + 2);
    }

    /// <summary>
    /// Only the part of an error that exceeds the uncertainty is corrected: 20.5 seconds off with
    /// an uncertainty of 20 gives a jump of 0.5. An error of 0.04 is left alone even when the
    /// uncertainty is zero.
    /// </summary>
    [Theory]
    [InlineData(0.04, 0)] // such differences are normal on an unstable connection, and mustn't make cars jump
    [InlineData(0.5, 0.5)]
    [InlineData(20.5, 0.5, 20)] // a reply that was held up for 40 seconds
    public void The_games_clock_jumps_only_if_it_is_far_off(double clockErrorSeconds, double expectedJumpSeconds,
        double uncertaintySeconds = 0)
    {
        var previousTime = MultiplayerTime.instance.time;
        MultiplayerTime.instance.Synchronise((previousTime + clockErrorSeconds) * 1000, uncertaintySeconds * 1000);
        Assert.Equal(previousTime + expectedJumpSeconds, MultiplayerTime.instance.time, 0.001);
    }

    [Fact]
    public void Correcting_a_slow_clock_is_not_mistaken_for_a_lost_connection()
    {
        Status.Start();
        var first = Status.ReservePing();
        var next = Status.ReservePing();
        // The server's clock is 60 seconds ahead, far more than the 20 seconds or so of silence
        // that count as a lost connection. A jump mistaken for silence would therefore show up as
        // a disconnection.
        var server = MultiplayerTime.instance.time + 60;
        RunForSeconds(0.2);
        Status.ReceivePong(first, (server + 0.1) * 1000);
        // This ping was reserved before the first pong moved the clock by a minute, yet its round
        // trip must still count as 0.2 seconds and not as 60.2. Half of that added to the server's
        // stamp gives server + 0.2.
        Status.ReceivePong(next, (server + 0.1) * 1000);
        Assert.Equal(server + 0.2, MultiplayerTime.instance.time, 0.001);
        Status.CheckConnectionStatus();
        Assert.Equal(NetworkClientStatusType.Connected, Status.clientStatus);
    }

    /// <summary>
    /// The limit lies between 19.9 and 20.1 seconds without a packet. The handler is attached
    /// before Start, so a report made by Start itself would be noticed too.
    /// </summary>
    [Fact]
    public void A_silent_server_is_reported_as_disconnected_once_and_as_connected_after_a_packet()
    {
        var reportedStatuses = new List<NetworkClientStatusType>();
        Status.OnClientStatusChange += reportedStatuses.Add;
        Status.Start();
        RunForSeconds(19.9);
        Status.CheckConnectionStatus();
        Assert.Empty(reportedStatuses);

        RunForSeconds(0.2);
        Status.CheckConnectionStatus();
        // The second check finds the same silence and must not report it again.
        Status.CheckConnectionStatus();
        Status.UpdateLastPacketReceivedTime();
        Status.CheckConnectionStatus();
        Assert.Equal([NetworkClientStatusType.Disconnected, NetworkClientStatusType.Connected], reportedStatuses);
    }

    /// <summary>
    /// Anybody can send unencrypted packets in a match server's name. So the game accepts
    /// only those messages without encryption that a server sends before a login.
    /// </summary>
    [Theory]
    [InlineData(MessageType.SERVICE_response_status, true)]
    [InlineData(MessageType.HUB_response_CancelQueue, false)]
    public void Without_encryption_only_messages_that_are_sent_before_a_login_are_accepted(MessageType type,
        bool isAccepted)
    {
        Status.Start();
        // The silence is already long enough for a disconnection, so the check below finds a
        // connected client only if the packet was accepted and counted as a sign of life. A
        // refused packet must not keep the connection alive.
        RunForSeconds(20.1);
        new MultiplayerMessagesProcessor(MultiplayerClient.instance).ProcessPacket(new(ServerPacketEncryptionMode.None,
            ServerPacket.CreateBody(type, [])));
        Status.CheckConnectionStatus();
        Assert.Equal(isAccepted, Status.clientStatus == NetworkClientStatusType.Connected);
    }

    /// <summary>
    /// Simulates a missing network by sending to the broadcast address. The socket refuses this
    /// address, just as it refuses every address when there is no network.
    /// </summary>
    [Fact]
    public void Without_a_network_the_player_does_not_wait_in_the_queue_for_ever()
    {
        var client = MultiplayerClient.instance;
        var queue = MultiplayerClient.instance.managers.queueManager;
        client.network.SetTarget(System.Net.IPAddress.Broadcast);
        client.data.SetSessionID(1);
        queue.SetState(MPManagerQueueState.SkipQueue);
        var seconds = 0;
        // Each pass is one second of game time, and the queue is updated by hand after the frame.
        // The limit of 100 ends the loop if the queue never gives up, and the test then fails
        // instead of hanging.
        for (; queue.status == MPManagerQueueStatus.inQueue && seconds < 100; seconds++)
        {
            World.RunFrame(1);
            queue.OnUpdate();
        }
        // Stops the client before the assertion, so that it is stopped even if the test fails.
        client.network.ForceStopClient(true);
        Assert.Equal((MPManagerQueueStatus.InQueue_TimeOut, 5), (queue.status, seconds));
    }

    /// <summary>The match may end before the game has been told which match it is in.</summary>
    [Theory]
    [InlineData(RSPQueueJoinStatus.Successfull)]
    [InlineData(RSPQueueJoinStatus.MatchInProgress)]
    public void A_player_whose_match_no_longer_exists_stops_waiting_for_it(RSPQueueJoinStatus joinStatus)
    {
        var queue = MultiplayerClient.instance.managers.queueManager;
        queue.SetState(MPManagerQueueState.JoinQueue);
        Receive(MessageType.HUB_response_JoinQueue, new RSPQueueJoin { response = joinStatus });
        // The server answers that the player isn't in the queue. After either reply to the join
        // request, this must end the wait with an error.
        Receive(MessageType.HUB_response_CancelQueue,
            new RSPQueueCancel { response = RSPQueueCancelStatus.NotInQueue });
        Assert.Equal(MPManagerQueueStatus.CancelQueue_InQueueError, queue.status);

        void Receive(MessageType type, object body) =>
            queue.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.FromBody(body)));
    }

    /// <summary>
    /// The refusal arrives as a second reply to the same join request, when the first has already
    /// put the player in the queue. So the queue must go on handling join replies while it waits.
    /// </summary>
    [Fact]
    public void A_player_who_waits_for_a_race_learns_that_the_server_is_stopping()
    {
        var queue = MultiplayerClient.instance.managers.queueManager;
        queue.SetState(MPManagerQueueState.JoinQueue);
        foreach (var response in new[] { RSPQueueJoinStatus.Successfull, RSPQueueJoinStatus.ServiceUnavailable })
            queue.OnMessageReceived(new NetworkPacket().Setup(0, MessageType.HUB_response_JoinQueue,
                NetworkMessage.FromBody(new RSPQueueJoin { response = response })));
        Assert.Equal(MPManagerQueueStatus.ServiceUnavailable_Error, queue.status);
    }

    /// <summary>
    /// Counts how often an attempt to reconnect is announced to it; the test needs none of the
    /// other callbacks.
    /// </summary>
    private sealed class ReconnectHandler : IPWFReconnectGroupHandler
    {
        public int AttemptCount;
        public void OnClientLobbyReconnectSuccess(VLTShared.RSPJoinGroupStatus status) { }
        public void OnClientReconnectAttemptStart() => AttemptCount++;
        public void OnClientLobbyReconnectError(PlayWithFriendsError error) { }
        public void OnClientLobbyReconnectCancelled() { }
    }

    /// <summary>
    /// Packets may arrive out of order, so a message about a lobby is ignored if a newer one has already arrived.
    /// </summary>
    [Fact]
    public void Outdated_messages_about_a_lobby_neither_cancel_the_race_nor_repeat_the_chat()
    {
        var playWithFriends = PlayWithFriends.instance;
        playWithFriends.OnStart();
        playWithFriends.SetPlayerInLobby(true);
        playWithFriends.lobbyManager.Start();
        // The newer message comes first. If the older one were applied, the state would fall back
        // from Queue to Lobby and the chat's time from 2000 to 1000.
        foreach (var (time, state) in new[] { (2000, GroupState.Queue), (1000, GroupState.Lobby) })
        {
            Receive(MessageType.GROUP_response_GroupData,
                new RSPGroupData { serverTimeUTCMS = time, startRaceTimeUTCMS = 17_000, state = state });
            Receive(MessageType.GROUP_response_sync_Chat, new RSPChatSyncGroup { lastChatUpdateTimeMS = time });
        }
        Assert.Equal((GroupState.Queue, 2000),
            (playWithFriends.lobbyManager.dataManager.mState,
                playWithFriends.lobbyManager.chatManager.lastChatUpdateTimeMS));

        void Receive(MessageType type, object body) =>
            playWithFriends.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.FromBody(body)));
    }

    /// <summary>
    /// The server's reply to the host's change arrives before a state of the lobby that was sent earlier.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_confirmed_change_is_not_undone_by_an_older_state_of_the_lobby(bool isMemberRemoved)
    {
        var playWithFriends = PlayWithFriends.instance;
        playWithFriends.OnStart();
        playWithFriends.SetPlayerInLobby(true);
        var lobbyManager = playWithFriends.lobbyManager;
        lobbyManager.Start();
        // The game holds true while both states sent below say false, so this option shows whether
        // a state was applied, also in the case where a member is removed.
        lobbyManager.dataManager.SyncLobbyOptions(new() { friendsOnly = true });
        if (isMemberRemoved)
        {
            lobbyManager.actionManager.kickAction.Start("guest");
            Receive(MessageType.GROUP_response_KickMember,
                new RSPKickGroupMember { playerPlayfabID = "guest", serverTimeUTCMS = 2000 });
        }
        else
        {
            lobbyManager.actionManager.lobbyOptionsAction.Start();
            Receive(MessageType.GROUP_response_LobbyOptions,
                new RSPLobbyOptionsGroup { choiceID = 1, serverTimeUTCMS = 2000 });
        }
        // The confirmation carries the time 2000, so a state from 1999 is outdated and one from
        // 2001 is applied. The second check matters as much as the first: a confirmation must not
        // block later states.
        ReceiveState(1999);
        Assert.True(lobbyManager.GetLobbyOptions().friendsOnly);
        ReceiveState(2001);
        Assert.False(lobbyManager.GetLobbyOptions().friendsOnly);

        void ReceiveState(long time) => Receive(MessageType.GROUP_response_GroupData,
            new RSPGroupData { serverTimeUTCMS = time, lobbyOptions = new() { friendsOnly = false } });

        void Receive(MessageType type, object body) =>
            playWithFriends.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.FromBody(body)));
    }

    /// <summary>
    /// A first handler that was still served after Reset would be told of a second attempt and
    /// count 2. The 1 of the next handler shows that a new attempt can begin after Reset.
    /// </summary>
    [Fact]
    public void The_game_stops_reconnecting_to_a_lobby_that_the_player_has_left()
    {
        var playWithFriends = PlayWithFriends.instance;
        var first = new ReconnectHandler();
        var next = new ReconnectHandler();
        playWithFriends.lobbyManager.reconnectManager.Reconnect(first);
        playWithFriends.Reset();
        playWithFriends.lobbyManager.reconnectManager.Reconnect(next);
        Assert.Equal((1, 1), (first.AttemptCount, next.AttemptCount));
    }
}
