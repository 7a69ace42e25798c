/*
 * Feeds hand-written packets to PacketValidator and checks its verdict, where null means accepted
 * and a text names the fault. One test covers the message body, the other the packet's first bytes
 * and its sender.
 */
using System.Net;

namespace Tests;

/// <summary>
/// Invalid packets must be rejected, because anybody can send a game packets that look like those of the match
/// server.
/// </summary>
public sealed class PacketValidatorTests
{
    /// <summary>
    /// Rows that expect null must be accepted, which shows that the validator doesn't simply refuse
    /// everything. The first and fourth rows differ only in 0900 and 0A00, and that alone turns a
    /// valid message into an underflow.
    /// </summary>
    [Theory]
    [InlineData("0A00 0900 00000000 01000000 07", null)]
    [InlineData("0A00 0000", null)] // a packet that only contains its message type
    [InlineData("0A00 0A00 00000000 01000000 07 08", "Network Message - Message Length does not match")]
    [InlineData("0A00 0A00 00000000 01000000 07", "Message Length - Underflow Exception")]
    [InlineData("0A00 FFFF 00000000", "Message Length - Underflow Exception")]
    [InlineData("FFFF 0000", "Short is Negative")]
    [InlineData("FF7F 0000", "Short is too big")]
    [InlineData("0900 0000", "Type not defined")]
    [InlineData("0A00 0400 00000040", "Null Counter Array - Length is Too Big")]
    [InlineData("1A04 0E00 00000000 0300 000000000000F83F", null)]
    [InlineData("1A04 0F00 00000000 0300 000000000000F83F 00", null)]
    [InlineData("1A04 0E00 00000000 FF7F 000000000000F83F", "Pong ID - Is Too Big")]
    [InlineData("1A04 0E00 00000000 0300 000000000000F8BF", "Server Time - Negative Value")]
    [InlineData("F401 0C00 00000000 000000000000F07F", "Timestamp Message - Server Time - Is Too Big")]
    [InlineData("F401 0400 00000000", "Server Time Stamp is too big")]
    public void Invalid_messages_are_rejected_before_they_are_read(string body, string? expectedFault)
    {
        // The spaces only group the digits for the reader; Convert.FromHexString would throw on
        // them.
        var fault = PacketValidator.ValidatePacketData(Convert.FromHexString(body.Replace(" ", "")));
        // Only the end of the text is compared, so the validator may put details before it. A
        // missing fault fails where one is expected.
        Assert.True(expectedFault == null ? fault == null : fault?.EndsWith(expectedFault) == true, fault);
    }

    [Fact]
    public void Only_packets_from_the_match_server_are_accepted()
    {
        var server = new IPEndPoint(IPAddress.Loopback, 8000);
        Assert.Null(PacketValidator.ValidateServerPacket([1, 0, 5], server, server));
        // Each case spoils one thing: a single byte, a different first byte, or the accepted
        // packet sent from another port of the same address.
        foreach (var (packet, from) in new (byte[], int)[] { ([1], 8000), ([3, 0], 8000), ([1, 0, 5], 8001) })
            Assert.NotNull(
                PacketValidator.ValidateServerPacket(packet, new IPEndPoint(IPAddress.Loopback, from), server));
    }
}
