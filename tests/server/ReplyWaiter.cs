using ServiceTool;

namespace Tests;

/// <summary>
/// Makes a test pause in each frame while one of its players expects a reply from the server. Such a test
/// moves the clock itself, so without pauses whole races could pass on a busy machine before a datagram
/// arrives. After some frames without a reply, it no longer pauses, because the server may have stopped.
/// </summary>
public sealed class ReplyWaiter
{
    private const int FramesBeforeFirstPause = 3, FramesBeforeGivingUp = 40;

    private int _framesWithoutReply;

    public void PauseForReplies(IEnumerable<MatchServerClient> clients)
    {
        _framesWithoutReply = clients.Any(static client => client.IsAwaitingReply) ? _framesWithoutReply + 1 : 0;
        if (_framesWithoutReply is > FramesBeforeFirstPause and < FramesBeforeGivingUp)
            SpinWait.SpinUntil(static () => false, 20);
    }
}
