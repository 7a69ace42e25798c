/*
 * Checks that restarting the game leaks neither saved static state nor memory. One warm-up restart
 * comes first, so that what is allocated once does not count as growth; the memory in use is
 * measured after it. Ten more restarts may then add at most 1,000,000 bytes.
 */
namespace Tests;

/// <summary>Excludes these tests from running in parallel, because they compare the memory in use.</summary>
[CollectionDefinition("Alone", DisableParallelization = true)]
public sealed class NotParallel;

[Collection("Alone")]
public sealed class RestartTests : IDisposable
{
    private readonly string _profile = Directory.CreateTempSubdirectory("undercut-restart-").FullName;

    public void Dispose() => Directory.Delete(_profile, recursive: true);

    [Fact]
    public void Ten_restarts_leave_nothing_behind()
    {
        using var game = new StartedGame(_profile).WaitForHome();
        var before = StartedGame.SavedState;
        Restart();
        var memory = Used();
        for (var i = 0; i < 10; i++) Restart();
        Assert.Equal(before, StartedGame.SavedState);
        Assert.InRange(Used(), 0, memory + 1_000_000);

        void Restart()
        {
            App.instance.RestartGame(false, true);
            // The test waits for the boot state first, because the home screen from before the
            // restart could otherwise satisfy the next wait.
            Assert.True(game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300), StartedGame.Screen);
            game.WaitForHome();
        }

        static long Used()
        {
            // Finalizers can release further objects, which only a later collection frees, hence
            // the repeated rounds.
            for (var i = 0; i < 3; i++)
            {
                GC.Collect();
                GC.WaitForPendingFinalizers();
            }
            return GC.GetTotalMemory(true);
        }
    }
}
