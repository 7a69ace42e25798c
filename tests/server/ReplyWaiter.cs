using ServiceTool;

namespace Tests;

/// <summary>
/// Makes a test pause in each frame while one of its players expects a reply from the server. Such a test moves the clock
/// itself, so without pauses whole races could pass on a busy machine before a datagram arrives. After some frames
/// without a reply, it no longer pauses, because the server may have stopped.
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
