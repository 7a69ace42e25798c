/*
 * Fails if random input on the game page, with a fixed seed, causes any fault.
 */
namespace Tests;

public class RandomClickTests
{
    /// <summary>Presses 100 random controls. For longer runs, see <c>./studio press</c>.</summary>
    [Fact]
    public void Pressing_random_controls_causes_no_fault()
    {
        var folder = Directory.CreateTempSubdirectory("undercut-found-");
        Assert.Equal(0,
            new RandomInputTestRunner(seed: 7, folder.FullName).FindFaults(new GamePageRandomInputTest(),
                pressCount: 100));
        // Reached only if the assertion holds, so a failed run leaves its folder behind.
        folder.Delete(recursive: true);
    }
}
