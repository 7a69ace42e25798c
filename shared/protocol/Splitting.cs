/*
 * Cuts a long message into numbered pieces that fit into datagrams, and joins them again on the
 * receiving side. SplitMessage gives all pieces of a message the same id. For each piece that
 * arrives, ReceivePacket finds or creates the entry with that id, stores the piece by its index
 * and passes on the joined message once no slot is empty. Messages that stay incomplete are kept
 * until RemoveOldMessages drops them.
 */
using System.Collections.Concurrent;
using VLTShared;
using MessageType = VLTShared.NetworkPacketMessage.MessageType;

namespace VLTShared
{
    /// <summary>A piece of a message that is too long for one datagram.</summary>
    public class SplitMessage : NetworkPacketMessage
    {
        /// <summary>The id of the whole message, the same in all its pieces.</summary>
        public short ID;
        public short messageType, currentIndex, totalPacketCount;
        public byte[] message = [];
    }
}

namespace SimulationLibrary
{
    public static class MessageSplitter
    {
        private static int mSplitMessagesID;

        public static bool ShouldSplitMessage(byte[] inBytes) => inBytes.Length > NetworkPacket.maxUDPPacketSplitSize;

        public static SplitMessage[] SplitMessage(byte[] inBytes, MessageType inType)
        {
            // The ids run from 1 to 32767 and then start again: the first call gives 0 % 32767 + 1
            // = 1, and so does the 32768th, with 32767 % 32767 + 1. The cast to uint keeps them
            // positive after the counter overflows.
            var id = (short)((uint)(Interlocked.Increment(ref mSplitMessagesID) - 1) % short.MaxValue + 1);
            // 1000 bytes become pieces of 480, 480 and 40 bytes; an empty message gives no pieces.
            byte[][] pieces = [.. inBytes.Chunk(NetworkPacket.maxUDPPacketSplitSize)];
            return
            [
                .. pieces.Select((piece, i) => new SplitMessage
                {
                    ID = id, messageType = (short)inType, currentIndex = (short)i,
                    totalPacketCount = (short)pieces.Length,
                    message = piece,
                })
            ];
        }
    }

    /// <summary>A split message of which only some pieces have arrived so far.</summary>
    internal sealed class MessageMergerEntry(long player, SplitMessage first, DateTimeOffset now)
    {
        private const double MaxOldTimerMS = 60_000;

        private readonly byte[]?[] mAllSplitMessages = new byte[]?[first.totalPacketCount];
        private DateTimeOffset mLastUpdateTime = now;

        public void AddSplitMessage(SplitMessage part, DateTimeOffset arrivalTime)
        {
            if (part.currentIndex < 0 || part.currentIndex >= mAllSplitMessages.Length)
                throw new InvalidDataException(
                    $"Piece {part.currentIndex} of a message in {mAllSplitMessages.Length}.");
            // A duplicate only overwrites its own slot, so it can't make the message look
            // complete, but it does restart the time limit.
            mAllSplitMessages[part.currentIndex] = part.message;
            mLastUpdateTime = arrivalTime;
        }

        public bool IsReady() => Array.TrueForAll(mAllSplitMessages, piece => piece != null);

        public bool CanBeRemoved(DateTimeOffset currentTime) =>
            (currentTime - mLastUpdateTime).TotalMilliseconds > MaxOldTimerMS;

        /// <summary>
        /// Call this only once IsReady is true, because an empty slot would throw. Joining by index
        /// restores the order of the bytes.
        /// </summary>
        public NetworkPacket Build() => new NetworkPacket().Setup(player, (MessageType)first.messageType,
            new NetworkMessage([.. mAllSplitMessages.SelectMany(piece => piece!)]));
    }

    /// <summary>Joins the pieces of split messages, in whatever order they arrive.</summary>
    public sealed class MessageMerger
    {
        private const int MaxSplitMessageEntries = 100;

        private readonly ConcurrentDictionary<short, MessageMergerEntry> allSplitMessages = [];

        private static DateTimeOffset Now => SimContext.CurrentClock.GetUtcNow();

        /// <param name="onMerged">Called with the complete message when its last piece has arrived.</param>
        public void ReceivePacket(NetworkPacket inPacket, Action<NetworkPacket> onMerged)
        {
            var part = inPacket.Read<SplitMessage>();
            if (part.totalPacketCount < 1) throw new InvalidDataException("A message in no pieces.");
            var entry = allSplitMessages.GetOrAdd(part.ID, _ => new(inPacket.GetPlayerID(), part, Now));
            entry.AddSplitMessage(part, Now);
            // If several threads find the entry ready, only the one that removes it calls
            // onMerged, so the message is passed on once.
            if (entry.IsReady() && allSplitMessages.TryRemove(part.ID, out _)) onMerged(entry.Build());
        }

        public void RemoveOldMessages()
        {
            // Below 100 entries even old ones stay; from then on, those without a new piece for
            // more than 60 seconds are dropped.
            if (allSplitMessages.Count < MaxSplitMessageEntries) return;
            foreach (var (id, entry) in allSplitMessages)
                if (entry.CanBeRemoved(Now))
                    allSplitMessages.TryRemove(id, out _);
        }
    }
}
