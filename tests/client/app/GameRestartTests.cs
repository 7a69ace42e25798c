/*
 * Checks what survives when a running game restarts itself: changes that could not be sent, the
 * career and the amount of memory in use. Each test brings a whole game to the home screen, breaks
 * the connection or restarts the game, and then compares the state of the new game with what was
 * done in the old one. FaultyBackend stands between game and backend, so a test can cut the line
 * and listen to the requests.
 */
using Career;

namespace Tests;

/// <summary>
/// Tests in this collection never run in parallel with other tests, because they measure the memory in use.
/// </summary>
[CollectionDefinition("Alone", DisableParallelization = true)]
public sealed class NonParallelTestCollection;

[Collection("Alone")]
public sealed class GameRestartTests : IDisposable
{
    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-restart-").FullName;

    public void Dispose() => Directory.Delete(_profileFolder, recursive: true);

    /// <summary>
    /// If the connection is lost, a restarted game says so and waits with its login
    /// until the player's changes from before the restart have arrived.
    /// </summary>
    [Fact]
    public void Changes_from_before_a_restart_on_a_dead_line_arrive_in_order_before_the_new_login()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        FaultyBackend.Break();
        // Odd numbers give true and even ones false, so the ninth and last change leaves the
        // setting at true.
        for (var i = 1; i <= 9; i++) Game.instance.userDataManager.SetHideTeamInfo(i % 2 == 1);
        List<object> sentRequests = [];
        FaultyBackend.Current.RequestSent += sentRequests.Add;
        game.LetMachineSleepForMinutes(6);
        Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState
            && UIManager.instance.dialogBoxManager is { isReady: true } dialogManager
            && dialogManager.openDialogs is [NoInternetConnectionDialogBox], 900));
        // Gives the waiting game time in which it could wrongly send a login.
        game.World.RunFrames(300);
        Assert.DoesNotContain(sentRequests, request => request is LoginRequest);
        // Forgets the failed attempts, so that the list below holds just what was sent after the
        // repair.
        sentRequests.Clear();
        FaultyBackend.Repair();
        var reconnectionTime = Engine.Clock.RealTime;
        game.WaitForHomeScreen();
        // The failed attempts don't count towards the limit on requests, which would delay the start.
        Assert.InRange(Engine.Clock.RealTime - reconnectionTime, 0, 5);
        Assert.True(Game.instance.userDataManager.hideTeamInfo);
        // TakeWhile stops at the first login, so a change that arrived after it would be missing
        // here.
        Assert.Equal([true, false, true, false, true, false, true, false, true],
            sentRequests.TakeWhile(request => request is not LoginRequest).OfType<ExecuteFunctionRequest>()
                .Where(call => call.Function.StartsWith(nameof(IServerFunctions.Team_SetHideTeamInfo)))
                .Select(call => call.ArgumentJson.Contains("\"Display\":true")));
        Assert.Empty(UIManager.instance.dialogBoxManager.openDialogs.OfType<NoInternetConnectionDialogBox>());
    }

    [Fact]
    public void Changes_from_before_a_restart_are_kept_if_the_player_closes_the_game_before_it_has_logged_in()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        FaultyBackend.Break();
        Game.instance.userDataManager.SetHideTeamInfo(true);
        game.LetMachineSleepForMinutes(6);
        // The game has to be back in its boot state, with the change still unsent, before it is
        // restarted a second time.
        Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 900));
        FaultyBackend.Repair();
        game.Run.Restart();
        game.WaitForHomeScreen();
        Assert.True(Game.instance.userDataManager.hideTeamInfo);
    }

    [Fact]
    public void Ten_restarts_leak_no_memory_and_keep_the_saved_state()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        var careerSummary = StartedGame.CareerSummary;
        // One restart comes before the first measurement, so that memory which is taken once and
        // then kept doesn't count as a leak.
        Restart();
        var memoryBeforeRestarts = Used();
        for (var i = 0; i < 10; i++) Restart();
        Assert.Equal(careerSummary, StartedGame.CareerSummary);
        // The limit is one million bytes for all ten restarts together, or about 100,000 for each.
        Assert.InRange(Used(), 0, memoryBeforeRestarts + 1_000_000);

        void Restart()
        {
            App.instance.RestartGame(false, true);
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300),
                StartedGame.ScreenName);
            game.WaitForHomeScreen();
        }

        static long Used()
        {
            // Objects with finalizers are freed only by a collection after their finalizer has
            // run, so one round isn't enough.
            for (var i = 0; i < 3; i++)
            {
                GC.Collect();
                GC.WaitForPendingFinalizers();
            }
            return GC.GetTotalMemory(true);
        }
    }
}
