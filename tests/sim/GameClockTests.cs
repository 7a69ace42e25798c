/*
 * Checks that a held clock moves only on request.
 */
using VLTShared;

namespace Tests;

public class GameClockTests
{
    [Fact]
    public void A_held_clock_advances_only_when_it_is_moved()
    {
        var clock = new GameClock();
        var noon = new DateTimeOffset(2030, 1, 1, 12, 0, 0, TimeSpan.Zero);
        clock.Hold(noon);
        var previousElapsedTime = clock.Elapsed;
        clock.ShiftTime(TimeSpan.FromSeconds(5));
        Assert.Equal(noon.AddSeconds(5), clock.GetUtcNow());
        // Hold changes the date without adding to Elapsed, so only the five shifted seconds count.
        clock.Hold(noon.AddHours(1));
        Assert.Equal(TimeSpan.FromSeconds(5), clock.Elapsed - previousElapsedTime);
    }
}
