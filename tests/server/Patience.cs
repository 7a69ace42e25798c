using ServiceTool;

namespace Tests;

/// <summary>
/// Slows down tests that move the time themselves. On a busy machine, whole races would otherwise pass before a
/// datagram arrives. Waits while a player is owed an answer, but not for ever, because the server may be gone.
/// </summary>
public sealed class Patience
{
    private const int UsualFrames = 3, MostFrames = 40;

    private int _frames;

    public void Wait(IEnumerable<MatchGuest> guests)
    {
        _frames = guests.Any(static guest => guest.IsOwed) ? _frames + 1 : 0;
        if (_frames is > UsualFrames and < MostFrames) SpinWait.SpinUntil(static () => false, 20);
    }
}
