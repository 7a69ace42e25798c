using VLTShared;

namespace Tests.CareerPages;

/// <summary>
/// Runs the whole game through the end of days, weeks and season passes, with scripts from tests/films. No message
/// may appear twice.
/// </summary>
public class EndOfDayWeekAndSeasonTests
{
    [Theory]
    [InlineData("mornings")]
    [InlineData("week")]
    [InlineData("pass-end")]
    [InlineData("new-parts")]
    [InlineData("event")]
    public void The_end_of_a_day_week_or_season_pass_causes_no_fault(string scriptName)
    {
        var folder = Directory.CreateTempSubdirectory("undercut-film-");
        using (var game = new StartedGame(Path.Combine(folder.FullName, "profile")))
        {
            FrameDrivenClock.Start();
            Assert.Empty(new ClickScriptRunner(game.World,
                    screen => UIManager.instance.ChangeScreen(Enum.Parse<UIScreenType>(screen)), folder.FullName)
                .Play(Path.Combine(ContentFolder.Root, "..", "tests", "films", $"{scriptName}.film")));
        }
        folder.Delete(recursive: true);
    }
}
