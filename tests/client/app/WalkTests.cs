namespace Tests;

public class WalkTests
{
    /// <summary>Presses 100 random controls. For longer runs, see <c>./play --press</c>.</summary>
    [Fact]
    public void Everything_holds_whatever_is_pressed()
    {
        var folder = Directory.CreateTempSubdirectory("undercut-found-");
        Assert.Equal(0, new Walks(seed: 7, folder.FullName).Go(new PageWalk(), presses: 100));
        folder.Delete(recursive: true);
    }
}
