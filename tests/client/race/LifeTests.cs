/*
 * Runs two players' games through a scripted tournament in a temporary folder and checks the
 * summary of what both were told.
 */
using Engine;
using VLTShared;

namespace Tests;

public class LifeTests
{
    /// <summary>Plays a fixed list of steps. <c>./play --lives</c> plays random ones.</summary>
    [Fact]
    public void Both_players_enter_the_tournament_and_meet_in_its_race()
    {
        var folder = Directory.CreateTempSubdirectory("undercut-lives-").FullName;
        var now = new DateTimeOffset(2026, 3, 6, 12, 0, 0, TimeSpan.Zero);
        using var host = new World(new() { ContentFolder = ContentFolder.Root });
        TwoLives.Prepare(folder, now);
        // Disposed at the end of this block, before the folder it works in is deleted.
        using (var lives = new TwoLives(folder, seed: 1, now.AddHours(1)))
        {
            // The steps build on each other, so their order matters. Each must return null before
            // the next one runs.
            foreach (var step in new[] { "home", "2: home", "race tournament", "2: race tournament", "slot", "2: kill 1", "2: home" }) Assert.Null(lives.Do(step));
            Assert.Equal("Tournament None | Tournament None, 1 together", lives.Told);
        }
        Directory.Delete(folder, recursive: true);
    }
}
