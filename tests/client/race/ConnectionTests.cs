/*
 * Plays the server's part against the client's network singletons: the tests feed in made-up pongs
 * and packets, let time pass in long frames, and check what the connection status, the multiplayer
 * clock, the queue and the lobbies make of it. Status and clock depend on each other, because a
 * pong serves both to measure latency and to set the clock. Silence is only judged when a test
 * calls CheckConnectionStatus.
 */
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests;

/// <summary>How the game judges its connection to a match server.</summary>
public sealed class ConnectionTests : TestRun
{
    private static NetworkStatusManager Status => MultiplayerClient.instance.network.statusManager;

    /// <summary>
    /// The whole span passes as a single frame. The multiplayer clock is updated by hand after it,
    /// so that a test which then reads the time finds the span included.
    /// </summary>
    private void RunSeconds(double seconds)
    {
        World.Frame((float)seconds);
        MultiplayerTime.instance.OnUpdate();
    }

    [Theory]
    [InlineData(0, 100, 110, 120)]    // too few replies for an average
    [InlineData(500, 500, 500, 500, 500)]
    [InlineData(110, 100, 110, 120, 115, 900)]    // a single slow reply doesn't count
    public void It_goes_by_how_long_answers_usually_take(int expected, params int[] latencies)
    {
        foreach (var latency in latencies)
        {
            var ping = Status.ReservePing();
            RunSeconds(latency / 1000.0);
            var now = MultiplayerTime.instance.time;
            // The reply carries the server's time at the middle of the round trip. With a latency
            // of 100 ms it is stamped 50 ms ago, so adding half the latency gives the present
            // time, and the clock must stay where it is.
            Status.ReceivePong(ping, (now - latency / 2000.0) * 1000);
            Assert.Equal(now, MultiplayerTime.instance.time, 0.001);
        }
        // In the last case the plain mean of all five latencies would be 269 ms. Without the 900
        // it is 111.25 ms, which lies within 2 ms of the expected 110.
        Assert.InRange(Status.GetStandardDeviationAverageMS(30), expected - 2, expected + 2);
    }

    [Theory]
    [InlineData(0.04, 0)]    // such differences are normal on an unstable connection, and mustn't make cars jump
    [InlineData(0.5, 0.5)]
    public void Its_clock_leaps_only_where_it_is_far_off(double off, double leap)
    {
        var before = MultiplayerTime.instance.time;
        // Follow takes milliseconds, while time is in seconds. No frame runs before the assertion,
        // so only an immediate leap would show.
        MultiplayerTime.instance.Follow((before + off) * 1000);
        Assert.Equal(before + leap, MultiplayerTime.instance.time, 0.001);
    }

    [Fact]
    public void A_clock_that_was_a_minute_slow_is_set_once_and_tells_of_no_silence()
    {
        Status.Start();
        // Both pings leave at the same moment, by a local clock that is 60 s behind the server's.
        var (first, next, server) = (Status.ReservePing(), Status.ReservePing(), MultiplayerTime.instance.time + 60);
        RunSeconds(0.2);
        Status.ReceivePong(first, (server + 0.1) * 1000);
        // Both replies took 0.2 s and were stamped halfway, so the right time is now server + 0.2.
        // The first reply has already moved the clock; a send time left on the old clock would
        // make this round trip look a minute long.
        Status.ReceivePong(next, (server + 0.1) * 1000);
        Assert.Equal(server + 0.2, MultiplayerTime.instance.time, 0.001);
        // The leap of 60 s is longer than the silence that breaks a connection, so it must not be
        // taken for time without packets.
        Status.CheckConnectionStatus();
        Assert.Equal(NetworkClientStatusType.Connected, Status.clientStatus);
    }

    [Fact]
    public void Silence_breaks_the_connection_once_and_a_packet_mends_it()
    {
        var told = new List<NetworkClientStatusType>();
        Status.OnClientStatusChange += told.Add;
        Status.Start();
        RunSeconds(19.9);
        Status.CheckConnectionStatus();
        // The limit lies between 19.9 s, which is still tolerated here, and the 20.1 s reached
        // below.
        Assert.Empty(told);

        RunSeconds(0.2);
        Status.CheckConnectionStatus();
        // The second check meets the same silence and must not report it again, or the list would
        // hold Disconnected twice.
        Status.CheckConnectionStatus();
        Status.UpdateLastPacketReceivedTime();
        Status.CheckConnectionStatus();
        Assert.Equal([NetworkClientStatusType.Disconnected, NetworkClientStatusType.Connected], told);
    }

    /// <summary>
    /// Without encryption, the game only accepts messages that a match server
    /// sends before a login, because anybody can send such packets in its name.
    /// </summary>
    [Theory]
    [InlineData(MessageType.SERVICE_response_status, true)]
    [InlineData(MessageType.HUB_response_CancelQueue, false)]
    public void In_clear_the_server_is_heard_only_with_what_it_tells_strangers(MessageType type, bool isHeard)
    {
        Status.Start();
        RunSeconds(20.1);
        // Only a message that is accepted ends the 20.1 s of silence. If it is ignored, the check
        // that follows still finds the silence too long.
        new MultiplayerMessagesProcessor(MultiplayerClient.instance).ProcessPacket(new(ServerPacketEncryptionMode.None, ServerPacket.BodyOf(type, [])));
        Status.CheckConnectionStatus();
        Assert.Equal(isHeard, Status.clientStatus == NetworkClientStatusType.Connected);
    }

    /// <summary>The socket refuses to send to the broadcast address, as it refuses every address when there is no network.</summary>
    [Fact]
    public void Without_a_network_nobody_waits_in_the_queue_for_ever()
    {
        var (client, queue) = (MultiplayerClient.instance, MultiplayerClient.instance.managers.queueManager);
        client.network.SetTarget(System.Net.IPAddress.Broadcast);
        client.data.SetSessionID(1);
        queue.SetState(MPManagerQueueState.SkipQueue);
        var seconds = 0;
        // Each round lasts one second, and the queue has to give up after five. The cap of 100
        // turns endless waiting into a failed assertion instead of a test that hangs.
        for (; queue.status == MPManagerQueueStatus.inQueue && seconds < 100; seconds++)
        {
            World.Frame(1);
            queue.OnUpdate();
        }
        // Stops the client before the assertion, since a failing assertion throws and would skip
        // this call.
        client.network.ForceStopClient(true);
        Assert.Equal((MPManagerQueueStatus.InQueue_TimeOut, 5), (queue.status, seconds));
    }

    /// <summary>The match may end before the game has been told which match it is in.</summary>
    [Theory]
    [InlineData(RSPQueueJoinStatus.Successfull)]
    [InlineData(RSPQueueJoinStatus.MatchInProgress)]
    public void Whoever_hears_that_no_race_awaits_him_any_more_waits_no_longer(RSPQueueJoinStatus joined)
    {
        var queue = MultiplayerClient.instance.managers.queueManager;
        queue.SetState(MPManagerQueueState.JoinQueue);
        Hear(MessageType.HUB_response_JoinQueue, new RSPQueueJoin { response = joined });
        Hear(MessageType.HUB_response_CancelQueue, new RSPQueueCancel { response = RSPQueueCancelStatus.NotInQueue });
        Assert.Equal(MPManagerQueueStatus.CancelQueue_InQueueError, queue.status);

        void Hear(MessageType type, object body) => queue.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.Of(body)));
    }

    private sealed class ReconnectHandler : IPWFReconnectGroupHandler
    {
        /// <summary>
        /// Counts the attempts announced to this handler, so that a test can tell which of two
        /// handlers was called.
        /// </summary>
        public int Attempts;
        public void OnClientLobbyReconnectSuccess(VLTShared.RSPJoinGroupStatus status) { }
        public void OnClientReconnectAttemptStart() => Attempts++;
        public void OnClientLobbyReconnectError(PlayWithFriendsError error) { }
        public void OnClientLobbyReconnectCancelled() { }
    }

    /// <summary>
    /// Packets may arrive out of order, so a message about a lobby is ignored if a newer one has already arrived.
    /// </summary>
    [Fact]
    public void What_a_room_says_late_calls_off_no_race_and_repeats_no_line()
    {
        var rooms = PlayWithFriends.instance;
        rooms.OnStart();
        rooms.SetPlayerInLobby(true);
        rooms.lobbyManager.Start();
        // The newer message comes first. If the late one were accepted, the state would end as
        // Lobby and the chat time as 1000.
        foreach (var (time, state) in new[] { (2000, GroupState.Queue), (1000, GroupState.Lobby) })
        {
            Hear(MessageType.GROUP_response_GroupData, new RSPGroupData { serverTimeUTCMS = time, startRaceTimeUTCMS = 17_000, state = state });
            Hear(MessageType.GROUP_response_sync_Chat, new RSPChatSyncGroup { lastChatUpdateTimeMS = time });
        }
        Assert.Equal((GroupState.Queue, 2000), (rooms.lobbyManager.dataManager.mState, rooms.lobbyManager.chatManager.lastChatUpdateTimeMS));

        void Hear(MessageType type, object body) => rooms.OnMessageReceived(new NetworkPacket().Setup(0, type, NetworkMessage.Of(body)));
    }

    [Fact]
    public void A_room_that_the_player_has_left_is_looked_for_no_more()
    {
        var rooms = PlayWithFriends.instance;
        var (first, next) = (new ReconnectHandler(), new ReconnectHandler());
        rooms.lobbyManager.reconnectManager.Reconnect(first);
        // Has to end the search begun for the first handler, so that the next Reconnect starts its
        // own attempt and each handler hears of exactly one.
        rooms.Reset();
        rooms.lobbyManager.reconnectManager.Reconnect(next);
        Assert.Equal((1, 1), (first.Attempts, next.Attempts));
    }
}
