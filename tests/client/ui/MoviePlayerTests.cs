/*
 * Plays a movie at thirty frames per second and counts how often its end is reported and when its
 * player disappears.
 */
namespace Tests.Interface;

public class MoviePlayerTests : InterfaceTest
{
    [Fact]
    public void The_end_of_a_movie_is_reported_only_once_even_if_the_movie_loops()
    {
        var endCount = 0;
        MoviePlayer.instance.Play("intro", () => endCount++, inLoop: true);
        RunSeconds(5);
        // Unlooped, this movie ends within 2.5 seconds (see below), so five seconds cover a
        // repetition.
        Assert.True(endCount == 1 && MoviePlayer.HasInstance);
        MoviePlayer.instance.Stop();
        Assert.False(MoviePlayer.HasInstance);

        MoviePlayer.instance.Play("intro", () => endCount++);
        RunSeconds(1);
        Assert.Equal(1, endCount);
        RunSeconds(1.5f);
        Assert.True(endCount == 2 && !MoviePlayer.HasInstance);
    }
}
