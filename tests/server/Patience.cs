using ServiceTool;

namespace Tests;

/// <summary>
/// Where a test moves the time itself, whole races would pass on a busy machine before a datagram arrives. So it waits for what players
/// are owed, though not for a server that is gone.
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
