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

    [Fact]
    public void Requests_that_wait_behind_a_slow_one_are_sent_before_the_game_restarts()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Late, 30);
        List<string> sentFunctionNames = [];
        FaultyBackend.Current.RequestSent += request =>
            sentFunctionNames.Add((request as ExecuteFunctionRequest)?.Function ?? "");
        BackendClient.Send(server => server.GDPR_RemoveDeletionRequest());
        ClientReports.ReportPlayerName("somebody");
        Assert.Single(sentFunctionNames);
        App.instance.RestartGame(false, true);
        game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300);
        Assert.StartsWith(nameof(IServerFunctions.Player_ReportName), sentFunctionNames[1]);
    }

    [Fact]
    public void A_request_that_fails_while_the_game_restarts_is_sent_again_before_the_next_login()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        FaultyBackend.Break(FaultyBackend.ConnectionFault.Silent, .2f);
        List<object> completedRequests = [];
        FaultyBackend.Current.RequestCompleted += completedRequests.Add;
        ClientReports.ReportPlayerName("somebody");
        App.instance.RestartGame(false, true);
        FaultyBackend.Repair();
        game.World.RunUntil(() => App.instance.stateManager.currentState is BootAppState, 300);
        Assert.StartsWith(nameof(IServerFunctions.Player_ReportName),
            (completedRequests.FirstOrDefault() as ExecuteFunctionRequest)?.Function);
    }

    [Fact]
    public void Ten_restarts_leak_no_memory_and_keep_the_saved_state()
    {
        using var game = new StartedGame(_profileFolder).WaitForHomeScreen();
        var careerSummary = StartedGame.CareerSummary;
        Restart();
        var memoryBeforeRestarts = Used();
        for (var i = 0; i < 10; i++) Restart();
        Assert.Equal(careerSummary, StartedGame.CareerSummary);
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
            for (var i = 0; i < 3; i++)
            {
                GC.Collect();
                GC.WaitForPendingFinalizers();
            }
            return GC.GetTotalMemory(true);
        }
    }
}
