using ServiceTool;

namespace Tests;

/// <summary>
/// Slows down tests that move the time themselves. On a busy machine, whole races would otherwise pass before a
/// datagram arrives. Waits while a player is owed an answer, but not for ever, because the server may be gone.
/// </summary>
public sealed class ReplyWaiter
{
    private const int UsualFrames = 3, MaxFrames = 40;

    private int _frames;

    public void Wait(IEnumerable<ProtocolClient> clients)
    {
        _frames = clients.Any(static client => client.IsAwaitingReply) ? _frames + 1 : 0;
        if (_frames is > UsualFrames and < MaxFrames) SpinWait.SpinUntil(static () => false, 20);
    }
}
