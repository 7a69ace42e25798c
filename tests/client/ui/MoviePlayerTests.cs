namespace Tests.Interface;

public class MoviePlayerTests : InterfaceTest
{
    [Fact]
    public void Whoever_waits_for_a_film_hears_of_its_end_once()
    {
        var ends = 0;
        MoviePlayer.instance.Play("intro", () => ends++, inLoop: true);
        RunSeconds(5);
        Assert.True(ends == 1 && MoviePlayer.HasInstance);
        MoviePlayer.instance.Stop();
        Assert.False(MoviePlayer.HasInstance);

        MoviePlayer.instance.Play("intro", () => ends++);
        RunSeconds(1);
        Assert.Equal(1, ends);
        RunSeconds(1.5f);
        Assert.True(ends == 2 && !MoviePlayer.HasInstance);
    }
}
