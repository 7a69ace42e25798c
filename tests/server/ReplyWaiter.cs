using ServiceTool;

namespace Tests;

/// <summary>
/// Slows down tests that move the clock themselves while a player is waiting for the server's reply. Otherwise whole
/// races would pass on a busy machine before a datagram arrives. Stops waiting after some frames, because the server
/// may be gone.
/// </summary>
public sealed class ReplyWaiter
{
    private const int FramesBeforeWait = 3, MaxFrames = 40;

    private int _waitingFrames;

    public void Wait(IEnumerable<ProtocolClient> clients)
    {
        _waitingFrames = clients.Any(static client => client.IsAwaitingReply) ? _waitingFrames + 1 : 0;
        if (_waitingFrames is > FramesBeforeWait and < MaxFrames) SpinWait.SpinUntil(static () => false, 20);
    }
}
