/*
 * Runs short scripts of text steps against a group of two simulated players and fails at the first
 * step that reports a problem. The constructor prepares the players' data in a temporary folder
 * before it creates the group from that same folder. Each test then passes its steps to Play, and
 * one also compares the summary of the race.
 */
using Engine;
using VLTShared;

namespace Tests;

/// <summary>
/// Two players, each with a game of his own, carry out fixed lists
/// of steps. <c>./studio lives</c> chooses the steps at random.
/// </summary>
public sealed class TwoPlayerScenarioTests : IDisposable
{
    private readonly string _testFolder = Directory.CreateTempSubdirectory("undercut-lives-").FullName;
    private readonly World _engineWorld = new(new() { ContentFolder = ContentFolder.Root });
    private readonly SimulatedPlayerGroup _players;

    public TwoPlayerScenarioTests()
    {
        var now = new DateTimeOffset(2026, 3, 6, 12, 0, 0, TimeSpan.Zero);
        SimulatedPlayerGroup.Prepare(_testFolder, now, playerCount: 2);
        // The group starts an hour after the time for which its data was prepared. The fixed seed
        // and date keep runs comparable.
        _players = new(_testFolder, seed: 1, now.AddHours(1));
    }

    private void Play(params string[] steps)
    {
        // RunStep returns null on success. Any other result appears in the failure message, and
        // the remaining steps are not run.
        foreach (var step in steps) Assert.Null(_players.RunStep(step));
    }

    [Fact]
    public void Both_players_enter_the_tournament_and_meet_in_its_race()
    {
        Play("home", "2: home", "race tournament", "2: race tournament", "slot", "2: kill 1", "2: home");
        Assert.Equal("Tournament None | Tournament None, 1 together", _players.RaceSummary);
    }

    [Fact]
    public void The_server_reports_no_error_when_the_day_of_a_race_ends_while_players_wait() =>
        Play("home", "2: home", "race tournament", "day", "2: drive 17");

    [Fact]
    public void Choices_reach_the_right_team_in_order_if_the_machine_sleeps_while_another_team_is_opened() =>
        Play("home", "account secure", "home", "post Uneven", "account hide 1", "account open 0", "away 6",
            "post Good", "end");

    public void Dispose()
    {
        // The folder goes last, after the players who work in it.
        _players.Dispose();
        _engineWorld.Dispose();
        Directory.Delete(_testFolder, recursive: true);
    }
}
