/*
 * Pins the bytes that messages and packets turn into, and tests the code that carries them: a
 * player's encrypted session, the splitting and merging of long messages, the pools that reuse
 * objects, and the loop that repeats a request. The expected bytes are written out as hex, so a
 * changed order, width or byte order of fields fails here. Each test builds what it needs, but the
 * pools are static, so what a test returns to them outlives it.
 */
using System.Net;
using System.Security.Cryptography;
using MatchServer;
using SimulationLibrary;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace Tests;

/// <summary>
/// The binary format of network messages. It must not change, because games of other versions read the messages, too.
/// </summary>
public class NetworkFormatTests
{
    /// <summary>
    /// Each row pairs a message with its bytes; the spaces only separate fields and are removed
    /// before the comparison. Numbers start with their lowest byte, so the two-byte id 3 is 0300. A
    /// byte array follows its four-byte length: [7] becomes 01000000 07. Four zero bytes come first
    /// in each row, even for a message without any other content.
    /// </summary>
    public static TheoryData<object, string> SampleMessages => new()
    {
        { new NetworkMessage(NetworkMessage.empty), "00000000 01000000 00" },
        { new TimestampMessage { serverTimeStamp = 1.5, message = [7] }, "00000000 000000000000F83F 01000000 07" },
        { new PingMessage { id = 3 }, "00000000 0300" },
        { new PongMessage { id = 3, serverTime = 1.5 }, "00000000 0300 000000000000F83F" },
        {
            new PingExtendedMessage { id = 1, messageType = MessageType.PING_Setup, message = [9] },
            "00000000 0100 EA03 01000000 09"
        },
        { new MSG_PING_Setup { stage = PingSetupStage.RegularData }, "00000000 0200" },
        { new MSG_ACK_Setup(), "00000000" },
        {
            new MSG_ORDER_PitVehicle { orderID = 1, vehicleID = 2, changeTyre = true, tyreOption = 11, targetFuel = 1 },
            "00000000 0100 0200 01 0B00 00 00 0000803F"
        },
        {
            new MSG_ORDER_SetStrategy { orderID = 1, vehicleID = 2, engineMode = 3, drivingStyle = 4, teamOrder = 5 },
            "00000000 0100 0200 0300 0400 0500"
        },
        { new MSG_ORDER_QuitGame { orderID = 1 }, "00000000 0100" },
        // A message's own fields come before those that it inherits.
        {
            new MSG_ORDER_PitData_Acknowledgement { orderID = 1, vehicleID = 2, totalPitTime = 1, tyreCompound = 6 },
            "00000000 0200 0000803F 000080BF 000080BF 000080BF 0600 000080BF 0100"
        },
        { new ORDQueueJoin { gameMode = 2, championshipID = 3 }, "00000000 0200 0000 0300 0000 0000" },
        {
            new RSPAuthRequestSuccess
                { verificationCode = [1], response = RSPAuthSuccessStatus.MatchInProgress, playerSessionID = 5 },
            "00000000 01000000 01 0200 0500000000000000"
        },
        {
            new RSPMatchDetails
            {
                // A weatherCurve of -1 becomes FFFF, while matchID takes eight bytes. The string
                // is written like an array, with a four-byte length before its characters: "u" is
                // 01000000 75.
                name = 1, layout = 2, weatherCurve = -1, raceLength = 1, rulesetID = 3, matchID = 4, matchUuid = "u"
            },
            "00000000 0100 0200 FFFF 0100 0300 0400000000000000 01000000 75"
        },
    };

    /// <summary>
    /// Without enumeration at discovery, the runner needn't turn the message objects into text to
    /// list the rows as separate tests. Convert.ToHexString writes capital letters, so the rows
    /// must do so, too.
    /// </summary>
    [Theory]
    [MemberData(nameof(SampleMessages), DisableDiscoveryEnumeration = true)]
    public void Messages_contain_their_fields_in_a_fixed_order(object message, string bytes) =>
        Assert.Equal(bytes.Replace(" ", ""), Convert.ToHexString(Serializer.Serialize(message)));

    [Fact]
    public void Packets_show_their_sender_but_their_content_is_encrypted()
    {
        var packet = new NetworkPacket().Setup(5, MessageType.PING_Queue, [1, 2, 3]);
        // Without encryption, the parts are the player ID in eight bytes, then the packet number
        // 7, the message type, the body length 3 and the body.
        Assert.Equal("0500000000000000" + "0700" + "E803" + "0300" + "010203",
            Convert.ToHexString(packet.toBytes(null, 7)));
        // With invalidMessageID, the number is left out entirely instead of being written as a
        // special value, so the packet is two bytes shorter.
        Assert.Equal("0500000000000000" + "E803" + "0300" + "010203",
            Convert.ToHexString(packet.toBytes(null, NetworkPacket.invalidMessageID)));
        // Reversing the bytes stands for encryption and shows what is encrypted: type, length and
        // body come out backwards as one block, while the player ID stays readable in front.
        Assert.Equal("0500000000000000" + "030201" + "0003" + "03E8",
            Convert.ToHexString(packet.toBytes(bytes => [.. bytes.Reverse()], -1)));
        // A client packet without content is only its two-byte type; no length of zero follows.
        Assert.Equal("0200", Convert.ToHexString(new ClientPacket(ClientPacketType.ServiceHealth, []).toBytes()));
        Assert.Equal("0100" + "1E00" + "0100" + "05",
            Convert.ToHexString(new ServerPacket(ServerPacketEncryptionMode.AES,
                ServerPacket.CreateBody(MessageType.HUB_response_RequestAuth, [5])).toBytes()));
        // The length field FFFF promises something other than the single byte that follows.
        // Assert.Throws accepts only this exact exception type, so an index error from reading
        // past the end would fail the test.
        Assert.Throws<InvalidDataException>(() =>
            new NetworkPacket().ReadMessageByteArray([0, 0, 0xFF, 0xFF, 1], NetworkPacket.Mode.Client));
    }

    /// <summary>
    /// Both rows are encrypted with the player's real key, so decryption succeeds and only the
    /// content can give them away. The first has 9 body bytes although its header says 8; the
    /// second has a fitting length but the type 777.
    /// </summary>
    [Theory]
    [InlineData(MessageType.PING_Race, 9)]
    [InlineData((MessageType)777, 8)]
    public void Random_data_that_looks_like_a_packet_does_not_block_the_players_real_packets(MessageType type,
        int bodyLength)
    {
        using var cipher = Aes.Create();
        var session = new PlayerSession(5, "player", cipher.Key, new(IPAddress.Loopback, 1), null!);

        // Writes the header as number, type and the fixed length 8, and then as many zero bytes as
        // requested. Any length except 8 therefore contradicts the header.
        byte[] CreatePacket(short number, MessageType messageType, int length) =>
            cipher.EncryptEcb(
            [
                .. BitConverter.GetBytes(number), .. BitConverter.GetBytes((short)messageType), 8, 0,
                .. new byte[length]
            ], PaddingMode.PKCS7);

        Assert.NotNull(session.Open(CreatePacket(1, MessageType.PING_Race, 8), 0, out _));
        // The number 9000 is far ahead of the real ones. If the session remembered it from a
        // rejected packet, the genuine packet 2 below could seem long out of date.
        Assert.Null(session.Open(CreatePacket(9000, type, bodyLength), 0, out var isGenuine));
        Assert.False(isGenuine);
        Assert.NotNull(session.Open(CreatePacket(2, MessageType.PING_Race, 8), 0, out _));
    }

    /// <summary>
    /// The server accepts each packet only once. Otherwise an attacker
    /// who has recorded a player's packets could repeat his orders.
    /// </summary>
    [Theory]
    [InlineData(new[] { 1, 3, 2, 3, 1, 2, 4 }, new[] { 1, 3, 2, 4 })]
    [InlineData(new[] { 32766, 1, 32767, 32766, 2, 1 },
        new[] { 32766, 1, 32767, 2 })] // packet numbers start again at 1 after 32767
    [InlineData(new[] { 1, 900, 1, 899, 900 }, new[] { 1, 900, 899 })]
    public void Each_packet_is_accepted_only_once_in_whatever_order_packets_arrive(int[] sentNumbers,
        int[] acceptedNumbers)
    {
        using var cipher = Aes.Create();
        var session = new PlayerSession(5, "player", cipher.Key, new(IPAddress.Loopback, 1), null!);

        byte[] CreatePacket(int number) => cipher.EncryptEcb([
            .. BitConverter.GetBytes((short)number),
            .. BitConverter.GetBytes((short)MessageType.PING_Race), 8, 0, .. new byte[8]
        ], PaddingMode.PKCS7);

        // The filter itself feeds the session, one packet after the other, so the order of
        // sentNumbers matters and a second enumeration would send everything again. In the first
        // row, the second 3 and the second 1 are dropped, which leaves 1, 3, 2, 4.
        Assert.Equal(acceptedNumbers,
            sentNumbers.Where(number => session.Open(CreatePacket(number), 0, out _) != null));
    }

    /// <summary>
    /// The rows surround the limit of 480 bytes for a piece: 480 still fits into one, 481 needs a
    /// second for its last byte, and 960 fills two exactly.
    /// </summary>
    [Theory]
    [InlineData(480, 1), InlineData(481, 2), InlineData(960, 2)]
    public void Long_messages_are_sent_in_pieces_that_can_arrive_in_any_order(int length, int pieceCount)
    {
        var output = new SimulationOutput();
        // The values wrap after 255, so the byte at index 480, where the second piece starts, is
        // 224 and not 0. Pieces joined in the wrong order would thus give a different body.
        byte[] body = [.. Enumerable.Range(0, length).Select(i => (byte)i)];
        output.SendMessage(MultiplayerServer.serverTeamID, MessageType.WRAPPER_command_SetupPlayers, new(body));
        Assert.Equal(pieceCount, output.outputMessages.Count);
        if (pieceCount == 1) return;

        var merged = new List<NetworkPacket>();
        var messageMerger = new MessageMerger();
        // Hands over the last piece first. The merger must call merged.Add only once, with the
        // whole message, and not for each piece.
        foreach (var piece in output.outputMessages.Reverse()) messageMerger.ReceivePacket(piece, merged.Add);
        var whole = Assert.Single(merged);
        Assert.Equal((MessageType.WRAPPER_command_SetupPlayers, MultiplayerServer.serverTeamID),
            (whole.GetNetworkMessageType(), whole.GetPlayerID()));
        Assert.Equal(body, whole.Read<NetworkMessage>().message);
    }

    [Fact]
    public void A_packet_that_is_returned_twice_is_reused_once_and_without_its_old_data()
    {
        // If the pool stored the packet twice, the next two calls would give one object to two
        // users, who would overwrite each other's data.
        var packet = NetworkPacketPool.GetPacket().Setup(5, MessageType.PING_Queue, [1]);
        NetworkPacketPool.ReturnPacket(packet);
        NetworkPacketPool.ReturnPacket(packet);
        var first = NetworkPacketPool.GetPacket();
        var second = NetworkPacketPool.GetPacket();
        Assert.NotSame(first, second);
        Assert.Equal((false, NetworkPacket.invalidPlayerID, MessageType.Invalid),
            (first.isValid(), first.GetPlayerID(), first.GetNetworkMessageType()));
    }

    [Fact]
    public void A_reused_update_of_the_cars_contains_no_old_data()
    {
        var sentState = new MSG_Update_RegularState();
        // Fills 16 of the 20 places, so the message also has places without a sent car.
        for (var i = 0; i < 16; i++)
            sentState.carStates[i] = new()
                { ID = i, currentLap = 3, fuelLapDelta = 1.25f, isPitting = true, fanBoostMode = 2 };
        var message = RegularUpdateMessagePool.Get();
        // Keeps the message's own state objects, in order to check below that reading fills them
        // instead of replacing them, and that returning the message resets them.
        var places = message.carStates.ToArray();
        Assert.Equal(20, places.Distinct().Count());
        Assert.Same(message, BitSerializer.Deserialize(message, BitSerializer.Serialize(sentState)));
        Assert.Equal(Json.Write(sentState), Json.Write(message));
        Assert.Same(places[15], message.carStates[15]);

        var stateCopy = NetworkStatePool<RegularNetworkState>.Get();
        // The copy must be made before the message is returned, because that clears the original
        // state. It must keep its values afterwards, so it can't share data with the original.
        stateCopy.Clone(message.carStates[15]!);
        RegularUpdateMessagePool.Return(message, true);
        Assert.Equal(Json.Write(sentState.carStates[15]), Json.Write(stateCopy));
        Assert.Equal(Json.Write(new RegularNetworkState()), Json.Write(places[15]));
        // Whatever the last use left in a message, the next user must find an object in each
        // place.
        Assert.DoesNotContain(null, RegularUpdateMessagePool.Get().carStates);
    }

    [Fact]
    public void A_request_is_repeated_until_it_times_out()
    {
        var sendTimesInSeconds = new List<int>();
        var timeoutTimesInSeconds = new List<int>();
        var second = 0;
        // The handlers capture the variable second and not its value, so each call notes the
        // second that the loop below has reached.
        var loop = new MultiplayerMessageLoop(new()
        {
            timeoutMessageMaxCounter = 3, serverMessageTypes = [MessageType.PONG],
            timeoutHandler = () => timeoutTimesInSeconds.Add(second),
            sendMessageHandler = _ =>
            {
                sendTimesInSeconds.Add(second);
                return true;
            },
        });
        loop.Start();
        for (second = 1; second <= 16; second++) loop.OnUpdate(1);
        // The request goes out at once and then every five seconds. After three repeats without a
        // reply, at second 16, the timeout is reported, yet the request is still sent in that
        // second.
        Assert.Equal([1, 6, 11, 16], sendTimesInSeconds);
        Assert.Equal([16], timeoutTimesInSeconds);
        // PONG is among the serverMessageTypes, so it counts as the reply. The counter must return
        // to 0, and the loop must still run despite the earlier timeout.
        loop.OnMessageReceived(new NetworkPacket().Setup(0, MessageType.PONG, [0]));
        for (; second <= 21; second++) loop.OnUpdate(1);
        Assert.Equal((0, true), (loop.loopTimeoutCounter, loop.isRunning));
    }
}
