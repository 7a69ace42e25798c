namespace Tests;

public class RandomPressTests
{
    /// <summary>Presses 100 random controls. For longer runs, see <c>./play --press</c>.</summary>
    [Fact]
    public void Pressing_random_controls_causes_no_fault()
    {
        var folder = Directory.CreateTempSubdirectory("undercut-found-");
        Assert.Equal(0, new RandomWalkRunner(seed: 7, folder.FullName).FindFaults(new PageWalk(), pressCount: 100));
        folder.Delete(recursive: true);
    }
}
