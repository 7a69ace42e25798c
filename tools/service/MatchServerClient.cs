/*
 * Steps one UDP client of a match server through its stages, each time the caller passes the
 * current time to Update. Update first delivers the datagrams that are due, and HandleDatagram
 * changes CurrentStage according to the replies. Then it sends the request of the current stage,
 * at once after a change and otherwise every second, so that a lost request or reply only costs
 * time. Datagrams of both directions wait in one list, where loss, delay and duplication are
 * simulated. Nothing moves between calls of Update: SendMessage only queues a datagram, and a
 * later Update puts it on the socket.
 */
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace ServiceTool;

/// <summary>
/// A bad connection: the shares of datagrams that get lost or arrive twice, and the delay in seconds.
/// </summary>
public sealed record NetworkFaults(double LossShare = 0, double DelaySeconds = 0, double DuplicateShare = 0);

/// <summary>
/// Plays on a match server without a game, by speaking only its network protocol: logs in,
/// queues, loads, chooses tyres, orders a pit stop, and asks for the history of the race.
/// </summary>
public sealed class MatchServerClient : IDisposable
{
    /// <summary>
    /// Connecting has to stay first, because the constructor doesn't set CurrentStage and so relies
    /// on the default value. In Home and Failed, Update still receives messages but sends no
    /// requests of its own.
    /// </summary>
    public enum Stage
    {
        Connecting, LoggingIn, InLoginQueue, InFriendsRoom, JoiningQueue, Queueing, Loading, Setup, Racing, Home, Failed
    }

    private readonly Socket _socket;
    private readonly IPEndPoint _serverAddress;
    private readonly RSA _serverPublicKey;
    private readonly Aes _cipher = Aes.Create();
    /// <summary>
    /// Sent to the server in the login request. Afterwards, it encrypts the messages of both
    /// directions, and the server proves its identity by signing it.
    /// </summary>
    private readonly byte[] _sessionKey;
    private readonly string _playerId, _loginTicket;
    private readonly GameModes _mode;
    private readonly NetworkFaults _simulatedNetworkFaults;
    private readonly Random _random;
    /// <summary>
    /// At is the delivery time on the caller's clock. IsOut decides what delivery means: sending
    /// the bytes through the socket, or handling them as a received datagram.
    /// </summary>
    private readonly List<(double At, byte[] Bytes, bool IsOut)> _datagramsOnTheWay = [];
    private readonly byte[] _buffer = new byte[2048];
    /// <summary>
    /// Both are -1 until the server assigns them: the ticket when it puts the player in the login
    /// queue, the session when the login succeeds.
    /// </summary>
    private long _loginSessionId = -1, _loginQueueTicket = -1;
    private short _packetNumber, _lastPingId;
    /// <summary>
    /// 0 means that the next Update sends without waiting.
    /// </summary>
    private double _nextSendTime;
    /// <summary>
    /// The part of the setup data that the next setup ping asks for. It has a meaning only in the
    /// Setup stage.
    /// </summary>
    private PingSetupStage _matchSetupStage;
    private int _notInMatchReplyCount;
    private bool _isAwaitingPong;

    /// <summary>
    /// Prepares the keys and the socket but sends nothing. The first datagram is queued by the
    /// first Update and leaves with the second.
    /// </summary>
    public MatchServerClient(IPAddress server, string certificate, string player, string ticket,
        GameModes mode = GameModes.Exhibition, NetworkFaults? faults = null, int seed = 1, IPAddress? from = null)
    {
        _serverAddress = new(server, 8000);
        _playerId = player;
        _loginTicket = ticket;
        _mode = mode;
        _simulatedNetworkFaults = faults ?? new();
        // With the same seed and the same sequence of datagrams, the same ones get lost,
        // duplicated and delayed.
        _random = new(seed);
        // The certificate has to contain an RSA key, because GetRSAPublicKey returns null for
        // other kinds.
        _serverPublicKey = X509Certificate2.CreateFromPem(certificate).GetRSAPublicKey()!;
        // The 16 bytes select AES-128. The field and the cipher must hold the same key, because
        // the server learns it from the field.
        _sessionKey = _cipher.Key = RandomNumberGenerator.GetBytes(16);
        _socket = new(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp) { Blocking = false };
        // Port 0 lets the system choose a free port, so many clients can share one address.
        _socket.Bind(new IPEndPoint(from ?? IPAddress.Loopback, 0));
    }

    public Stage CurrentStage { get; private set; }
    public RSPMatchDetails? Match { get; private set; }
    public MSG_Response_ResourceData? RaceScheduleAndTeams { get; private set; }
    public RSPPlayerQualifyingData[]? Grid { get; private set; }
    public MSG_Update_RaceHistory? LastRaceHistory { get; private set; }
    /// <summary>
    /// Can be read only after the server has sent the resource data, which lists the player. The
    /// team's cars have the indices 2 * Team and 2 * Team + 1 in the race state.
    /// </summary>
    public int Team => Array.Find(RaceScheduleAndTeams!.playerData, team => team.playerPlayfabID == _playerId)!
        .playerTeamIndex;

    /// <summary>The friends' room that the player is in, as the server last described it.</summary>
    public (long Id, string Code, RSPGroupData? Data) Room { get; private set; } = (0, "", null);

    /// <summary>The number of messages received, by type.</summary>
    public Dictionary<MessageType, int> ReceivedMessageCounts { get; } = [];
    /// <summary>
    /// This and the next two count what the socket delivers, before simulated loss and duplication.
    /// ReceivedMessageCounts counts what is left after them.
    /// </summary>
    public long ReceivedBytes { get; private set; }
    public int ReceivedPacketCount { get; private set; }
    public int LongestReceivedDatagramLength { get; private set; }
    public MSG_Update_RegularState? LatestState { get; private set; }

    /// <summary>
    /// Whether the player is waiting for a reply that is sure to arrive. Always false
    /// on a bad connection, because any reply may get lost there.
    /// </summary>
    public bool IsAwaitingReply => _simulatedNetworkFaults == new NetworkFaults()
        && (_isAwaitingPong || CurrentStage is Stage.Connecting or Stage.LoggingIn or Stage.JoiningQueue);

    /// <summary>Called for every message that arrives, before the player reacts to it.</summary>
    public Action<MessageType, NetworkPacket>? OnMessageReceived;

    /// <summary>The types of messages of which the next one gets lost on its way to the player.</summary>
    public HashSet<MessageType> MessagesToLose { get; } = [];

    /// <summary>Called for every datagram that is sent.</summary>
    public Action<byte[]>? OnDatagramSent;

    /// <summary>
    /// The time is in seconds. With a friends' room, it must count from the same moment as the
    /// room's start time, because the two are compared.
    /// </summary>
    public void Update(double now)
    {
        // Comes before the check of the stage, so that a reply that has just arrived is followed
        // by the next stage's request in the same call.
        ReceiveDatagrams(now);
        if (CurrentStage is Stage.Home or Stage.Failed || now < _nextSendTime) return;
        // Has to precede the switch, because EnterStage may set the time back to 0 there.
        _nextSendTime = now + 1;
        switch (CurrentStage)
        {
            case Stage.Connecting:
                Send(now, new ClientPacket(ClientPacketType.ServiceHealth, []).toBytes());
                break;
            case Stage.LoggingIn:
                // The request has to fit into a single RSA block. With a 2048-bit key and this
                // padding, for example, that is 256 - 2 * 32 - 2 = 190 bytes.
                var request = Serializer.Serialize(new ORDAuthRequest
                    { authCode = _sessionKey, playfabSessionID = _loginTicket, playfabID = _playerId });
                Send(now,
                    new ClientPacket(ClientPacketType.Handshake,
                        _serverPublicKey.Encrypt(request, RSAEncryptionPadding.OaepSHA256)).toBytes());
                break;
            case Stage.InLoginQueue:
                // Doesn't use GetNextPingId, so waiting in the login queue doesn't count as
                // awaiting a reply.
                Send(now,
                    new ClientPacket(ClientPacketType.SessionMessage,
                        new SessionPacket(_loginQueueTicket, MessageType.PING_LoginQueue,
                            new PingMessage { id = ++_lastPingId }).toBytes(1, null)).toBytes());
                break;
            // Has to stand before the case of the ping, which would also match. The room's start
            // time is in milliseconds: 5000 is reached when the time is 5. The player then skips
            // JoiningQueue and sends no request to join.
            case Stage.InFriendsRoom when Room.Data is { state: not GroupState.Lobby } room
                && now * 1000 >= room.startRaceTimeUTCMS:
                EnterStage(Stage.Queueing);
                break;
            // Without a room, the ID is 0 and nothing is sent. The caller has to create or join
            // one through SendMessage.
            case Stage.InFriendsRoom when Room.Id > 0:
                SendMessage(now, MessageType.GROUP_PING, new PINGGroup { groupID = Room.Id });
                break;
            case Stage.JoiningQueue:
                SendMessage(now, MessageType.HUB_command_JoinQueue, new ORDQueueJoin { gameMode = (short)_mode });
                break;
            case Stage.Queueing:
                Ping(now, MessageType.PING_Queue);
                break;
            case Stage.Loading:
                // There is nothing to load here, so the client reports at once that it is done.
                Ping(now, MessageType.PING_Resources, new MSG_PING_Resources { completionPercentage = 100 });
                break;
            case Stage.Setup:
                Ping(now, MessageType.PING_Setup, new MSG_PING_Setup { stage = _matchSetupStage });
                break;
            case Stage.Racing:
                Ping(now, MessageType.PING_Race);
                // Asked again every second, in addition to the ping, until the history arrives and
                // ends the stage.
                if (HasFinishedRace()) SendMessage(now, MessageType.MATCH_command_SyncRaceData);
                break;
        }
    }

    /// <summary>Whether each of the player's two cars has finished or retired.</summary>
    private bool HasFinishedRace() => LatestState != null
        && Array.TrueForAll(LatestState.carStates[(2 * Team)..(2 * Team + 2)],
            static car => car is { hasSeenChequeredFlag: true } or { carConditionNormalized: 0 });

    private void Ping(double now, MessageType type) => SendMessage(now, type, new PingMessage { id = GetNextPingId() },
        shouldWrapInNetworkMessage: false);

    /// <summary>
    /// Carries a body inside the ping, with the type that the ping would otherwise have had itself.
    /// </summary>
    private void Ping(double now, MessageType type, object body) =>
        SendMessage(now, MessageType.PING_Extended,
            new PingExtendedMessage { id = GetNextPingId(), messageType = type, message = Serializer.Serialize(body) },
            shouldWrapInNetworkMessage: false);

    private short GetNextPingId()
    {
        _isAwaitingPong = true;
        // The IDs run from 0 to 32766: after 32766 comes 32767 % 32767 = 0. The sum is an int, so
        // it can't overflow.
        return _lastPingId = (short)((_lastPingId + 1) % short.MaxValue);
    }

    /// <summary>
    /// Without wrapping, the body must itself be a NetworkPacketMessage and not null, as it is for
    /// pings. With wrapping, null stands for an empty message.
    /// </summary>
    public void SendMessage(double now, MessageType type, object? body = null, bool shouldWrapInNetworkMessage = true)
    {
        var message = !shouldWrapInNetworkMessage ? (NetworkPacketMessage)body!
            : body == null ? new NetworkMessage(NetworkMessage.empty)
            : NetworkMessage.FromBody(body);
        // The numbers run from 1 to 32767 and then start at 1 again, because 32767 % 32767 + 1 =
        // 1. So 0 is never sent.
        _packetNumber = (short)(_packetNumber % short.MaxValue + 1);
        var packet = new NetworkPacket().Setup(_loginSessionId, type, message)
            .toBytes(bytes => _cipher.EncryptEcb(bytes, PaddingMode.PKCS7), _packetNumber);
        Send(now, new ClientPacket(ClientPacketType.NetworkMessage, packet).toBytes());
    }

    // ---- The connection ----

    public void Send(double now, byte[] bytes)
    {
        // Comes before the simulated faults, so the callback sees a datagram once, even if it then
        // gets lost or duplicated.
        OnDatagramSent?.Invoke(bytes);
        QueueDatagram(now, bytes, true);
    }

    private void QueueDatagram(double now, byte[] bytes, bool isOutgoing)
    {
        // Each copy is lost and delayed on its own, so one of two may still arrive. NextDouble is
        // below 1 and may be 0, so a share of 0 never strikes and a share of 1 always does. The
        // delay varies by a fifth: 0.1 seconds become 0.08 to 0.12, so datagrams can overtake each
        // other.
        for (var copyCount = _random.NextDouble() < _simulatedNetworkFaults.DuplicateShare ? 2 : 1;
            copyCount > 0;
            copyCount--)
            if (_random.NextDouble() >= _simulatedNetworkFaults.LossShare)
                _datagramsOnTheWay.Add((now + _simulatedNetworkFaults.DelaySeconds * (0.8 + 0.4 * _random.NextDouble()),
                    bytes, isOutgoing));
    }

    private void ReceiveDatagrams(double now)
    {
        while (_socket.Available > 0)
        {
            int length;
            try
            {
                length = _socket.Receive(_buffer);
            }
            catch (SocketException)
            {
                break; // the server can't be reached
            }
            ReceivedBytes += length;
            ReceivedPacketCount++;
            LongestReceivedDatagramLength = Math.Max(LongestReceivedDatagramLength, length);
            // The range makes a copy, which is needed because the next datagram overwrites the
            // buffer.
            QueueDatagram(now, _buffer[..length], false);
        }
        // Goes through a copy of the list, because the loop removes entries and a callback may add
        // some by sending a message. Datagrams that are due in the same call are delivered in the
        // order in which they were queued, whatever their exact times.
        foreach (var (deliveryTime, bytes, isOutgoing) in _datagramsOnTheWay.ToArray())
        {
            if (deliveryTime > now) continue;
            // Removed before it is handled, so that an exception can't cause a second delivery.
            // Two copies with the same time are equal, and then it doesn't matter which one goes
            // first.
            _datagramsOnTheWay.Remove((deliveryTime, bytes, isOutgoing));
            if (!isOutgoing)
                HandleDatagram(ServerPacket.Read(bytes));
            else
                try
                {
                    _socket.SendTo(bytes, _serverAddress);
                }
                catch (SocketException)
                {
                    // The datagram is lost, as may happen on any network.
                }
        }
    }

    /// <returns>
    /// The decrypted message; null if it was encrypted for an earlier connection, which this one has replaced.
    /// </returns>
    private byte[]? Decrypt(ServerPacket datagram)
    {
        try
        {
            return datagram.encryptionMode == ServerPacketEncryptionMode.AES
                ? _cipher.DecryptEcb(datagram.message, PaddingMode.PKCS7)
                : datagram.message;
        }
        catch (CryptographicException)
        {
            return null;
        }
    }

    /// <summary>
    /// Many cases check the stage, so that a duplicate or late reply can't move the player back or
    /// start a step twice.
    /// </summary>
    private void HandleDatagram(ServerPacket datagram)
    {
        if (Decrypt(datagram) is not { } body) return;
        var packet = new NetworkPacket().ReadMessageByteArray(body, NetworkPacket.Mode.Client);
        var type = packet.GetNetworkMessageType();
        // Remove is true only if the type was in the set, so just one message is dropped for each
        // entry. It is neither counted nor reported.
        if (MessagesToLose.Remove(type)) return;
        ReceivedMessageCounts[type] = ReceivedMessageCounts.GetValueOrDefault(type) + 1;
        OnMessageReceived?.Invoke(type, packet);
        switch (type)
        {
            case MessageType.SERVICE_response_status when CurrentStage == Stage.Connecting:
                EnterStage(Stage.LoggingIn);
                break;
            case MessageType.AUTH_response_LoginQueue when CurrentStage == Stage.LoggingIn:
                _loginQueueTicket = packet.ReadBody<RSPAuthRequestQueue>().sessionTicket;
                EnterStage(Stage.InLoginQueue);
                break;
            case MessageType.AUTH_response_Success when CurrentStage is Stage.LoggingIn or Stage.InLoginQueue:
                var loginReply = packet.ReadBody<RSPAuthRequestSuccess>();
                // The signature covers the key that this client chose, so it shows that the sender
                // has the certificate's private key and answers this client. If it doesn't match,
                // the exception leaves through Update.
                if (!_serverPublicKey.VerifyData(_sessionKey, loginReply.verificationCode, HashAlgorithmName.SHA256,
                    RSASignaturePadding.Pkcs1))
                    throw new InvalidDataException("That is not the server.");
                _loginSessionId = loginReply.playerSessionID;
                EnterStage(_mode == GameModes.PlayWithFriends ? Stage.InFriendsRoom : Stage.JoiningQueue);
                break;
            case MessageType.GROUP_response_CreateGroup:
                var createRoomReply = packet.ReadBody<RSPCreateGroup>();
                Room = (createRoomReply.groupID, createRoomReply.groupUniqueCode, createRoomReply.groupData);
                break;
            // Replies with a higher status are refusals and leave the room as it was.
            case MessageType.GROUP_response_JoinGroup when packet.ReadBody<RSPJoinGroup>() is
                { response: <= RSPJoinGroupStatus.InGroup_InRace } joinRoomReply:
                Room = (joinRoomReply.groupID, "", joinRoomReply.groupData);
                break;
            case MessageType.GROUP_response_GroupData:
                // Keeps the ID and the code, because this message brings only the data.
                Room = Room with { Data = packet.ReadBody<RSPGroupData>() };
                break;
            case MessageType.GROUP_response_Kicked or MessageType.GROUP_response_Banned:
                Room = (0, "", null);
                break;
            case MessageType.AUTH_response_Error:
                EnterStage(Stage.Failed);
                break;
            // Gives up only after the third reply that the player has no match, because
            // the first ones may still be late replies to pings from his previous race.
            case MessageType.MATCH_response_NoMatchFound
                when CurrentStage is Stage.Loading or Stage.Setup or Stage.Racing:
                if (++_notInMatchReplyCount == 3) EnterStage(Stage.Failed);
                break;
            case MessageType.PONG:
                // Only the answer to the latest ping ends the wait. After pings 7 and 8, for
                // example, a pong for 7 changes nothing and one for 8 clears the flag.
                _isAwaitingPong &= packet.Read<PongMessage>().id != _lastPingId;
                break;
            case MessageType.HUB_response_RequestAuth:
                // Applies in any stage. The login is repeated with the same key, and the player
                // then continues from the queue or the friends' room, not from where he was.
                EnterStage(Stage.LoggingIn);
                break;
            case MessageType.HUB_response_JoinQueue when CurrentStage == Stage.JoiningQueue:
                EnterStage(packet.ReadBody<RSPQueueJoin>().response <= RSPQueueJoinStatus.MatchInProgress
                    ? Stage.Queueing
                    : Stage.Failed);
                break;
            case MessageType.HUB_response_CancelQueue when CurrentStage == Stage.Queueing:
                EnterStage(Stage.Failed);
                break;
            case MessageType.HUB_response_MatchDetails when CurrentStage == Stage.Queueing:
                Match = packet.ReadBody<RSPMatchDetails>();
                // Replies about the previous match must not count against the new one.
                _notInMatchReplyCount = 0;
                EnterStage(Stage.Loading);
                break;
            case MessageType.MATCH_response_ResourceData when CurrentStage == Stage.Loading:
                RaceScheduleAndTeams = packet.ReadBody<MSG_Response_ResourceData>();
                _matchSetupStage = PingSetupStage.QualifyingResults;
                EnterStage(Stage.Setup);
                break;
            case MessageType.MATCH_response_Setup_QualifyingResults when CurrentStage == Stage.Setup:
                Grid = Serializer.Deserialize(new MSG_Response_Setup_QualifyingResults(),
                    packet.Read<TimestampMessage>().message)!.qualifyingResults;
                // The stage stays Setup while its three parts are fetched in turn, so EnterStage
                // isn't called, and the next line has to bring the next request forward itself.
                _matchSetupStage = PingSetupStage.FrequentData;
                _nextSendTime = 0;
                break;
            case MessageType.MATCH_response_Setup_FrequentData when CurrentStage == Stage.Setup:
                _matchSetupStage = PingSetupStage.RegularData;
                _nextSendTime = 0;
                break;
            case MessageType.MATCH_response_Setup_RegularData when CurrentStage == Stage.Setup:
                // The contents of this reply and the one before aren't read. They only show that
                // the server has got this far.
                EnterStage(Stage.Racing);
                break;
            case MessageType.MATCH_update_RegularUpdate:
                // An update proves that the player is in a match, so only replies without an
                // update between them add up to giving up.
                _notInMatchReplyCount = 0;
                LatestState = BitSerializer.Deserialize(new MSG_Update_RegularState(),
                    packet.Read<TimestampMessage>().message);
                break;
            case MessageType.MATCH_response_SyncRaceData:
                LastRaceHistory =
                    BitSerializer.Deserialize(new MSG_Update_RaceHistory(), packet.Read<NetworkMessage>().message);
                EnterStage(Stage.Home);
                break;
        }
    }

    /// <summary>Takes the player back to his friends' room after the race.</summary>
    public void ReturnToRoom()
    {
        // Marks the room as waiting for players. Otherwise, its last known state would still be
        // the start of the previous race, and the client would enter another race at once.
        if (Room.Data is { } room) room.state = GroupState.Lobby;
        // The room's ID is kept, so its pings resume, and the server's next description of the
        // room decides when the next race starts.
        EnterStage(Stage.InFriendsRoom);
    }

    private void EnterStage(Stage stage)
    {
        CurrentStage = stage;
        // Makes the new stage's request go out without the usual wait of a second.
        _nextSendTime = 0;
    }

    public void Dispose()
    {
        // Datagrams that are still waiting in the list are not sent any more.
        _socket.Dispose();
        _serverPublicKey.Dispose();
        _cipher.Dispose();
    }
}
