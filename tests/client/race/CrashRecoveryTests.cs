/*
 * Runs the game, the backend and a match server in one process, breaks one of them off at a chosen
 * moment and checks where the player ends up. EnterRace brings a game to the wanted Activity, and
 * RunUntil is what moves game, match server and clock forward together. Setting _matchServer to
 * null makes the server fall silent, because RunUntil then no longer steps it. The profile folder
 * and the backend outlive a single game, so a second game can pick up what the first one left.
 */
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// Kills the game or the match server before or during a race. The player must be able to go on afterwards.
/// </summary>
public sealed class CrashRecoveryTests : IDisposable
{
    /// <summary>
    /// Time that the match server and the clock advance with each frame of the game.
    /// </summary>
    private const float FrameSeconds = 1 / 30f;

    /// <summary>What the player was doing when the game or the match server was killed.</summary>
    public enum Activity { Queueing, Loading, ChoosingTyres, Racing }

    private readonly string _testFolder = Directory.CreateTempSubdirectory("undercut-comeback-").FullName;
    /// <summary>
    /// Shared by the backend and the match server. RunUntil prints the lines when it gives up, and
    /// the test of a crashed game requires that there are none.
    /// </summary>
    private readonly List<string> _logLines = [];
    private readonly Engine.World _world = new(new() { ContentFolder = ContentFolder.Root });
    private readonly GameClock _clock = new();
    private readonly GameServer _backend;
    private readonly BackendService _service;
    private MatchServer.MatchServer? _matchServer;

    public CrashRecoveryTests()
    {
        // Pins the clock to the present moment, from which the tests move it on with ShiftTime.
        _clock.Hold(_clock.GetUtcNow());
        _backend = new(new(Path.Combine(_testFolder, "service"))
            { Clock = _clock, RequiredClientVersion = VersionUtility.GetFullVersion(), Log = _logLines.Add });
        _service = new(_backend, new ServiceOptions { CanNewTeamsSkipFirstSeries = true });
        // Needs _backend, whose matches and clock the match server shares.
        _matchServer = StartMatchServer();
        // Another player is online, so the queue waits for him.
        string? ticket = null;
        _backend.HandleRequest(new LoginRequest("somebody-else"), ref ticket);
    }

    private MatchServer.MatchServer StartMatchServer() => EmbeddedMatchServer.StartOnThisMachine(address =>
        new(address, _backend.Matches, _backend.Clock)
        {
            HasManualClock = true, LapCount = 12, StageDurations = new() { Setup = 10, Grid = 3 }, Log = _logLines.Add,
        });

    private RunningGame Start() => new(new()
    {
        Profile = Path.Combine(_testFolder, "game"), BackendAddress = _service.Address,
        Language = "English", ShouldNewTeamSkipFirstSeries = true
    });

    /// <summary>
    /// Checks the condition before each frame, so a condition that already holds costs no time. It
    /// gives up after 12,000 frames, which are 400 s on the clock, and then reports the current
    /// screen, the game state and the log.
    /// </summary>
    private void RunUntil(RunningGame game, Func<bool> condition)
    {
        for (var frame = 0; !condition(); frame++)
        {
            Assert.True(frame < 12_000,
                $"{UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? global::Game.instance.stateManager.currentState?.type : null)}\n{string.Join('\n', _logLines)}");
            game.World.RunFrames(1);
            _matchServer?.Step(FrameSeconds);
            _clock.ShiftTime(TimeSpan.FromSeconds(FrameSeconds));
        }
    }

    /// <summary>
    /// Also false while the screen is still changing or while there is no UIManager, since the
    /// pattern doesn't match null.
    /// </summary>
    private static bool IsOnHomeScreen() =>
        UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };

    private static bool IsInState(EGameState state) =>
        global::Game.IsActive() && global::Game.instance.stateManager.IsInState(state);

    /// <summary>
    /// Racing is the default case. The race state alone isn't enough for it: at least one car must
    /// be moving, so waiting on the grid doesn't count.
    /// </summary>
    private static bool Is(Activity playerActivity) => playerActivity switch
    {
        Activity.Queueing => MultiplayerClient.instance.managers.queueManager.status == MPManagerQueueStatus.inQueue,
        Activity.Loading => MultiplayerClient.instance.managers.queueManager.status == MPManagerQueueStatus.inMatch
            || IsInState(EGameState.MultiplayerResources),
        Activity.ChoosingTyres => IsInState(EGameState.MultiplayerSetupState),
        _ => IsInState(EGameState.MultiplayerRaceState)
            && RaceTestFixture.Session.standings.Exists(car => car.speed > 0),
    };

    private void EnterRace(RunningGame game, Activity activityToReach)
    {
        RunUntil(game, IsOnHomeScreen);
        var paid = false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        // The payment is confirmed through the callback, so frames must run until paid is set.
        // Only then does the player go to the race.
        global::Game.instance.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
        RunUntil(game, () => paid);
        global::Game.instance.player.playerChampionshipData.GoRacing();
        global::Game.instance.raceQueueManager.GoToRace();
        RunUntil(game, () => Is(activityToReach));
    }

    [Theory]
    [InlineData(Activity.Queueing)]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    [InlineData(Activity.Racing)]
    public void After_a_crash_of_the_game_the_player_is_back_where_he_was(Activity playerActivity)
    {
        // The first game is disposed in the middle of the activity. Until the second one runs,
        // neither the match server nor the clock moves, because only RunUntil advances them.
        using (var game = Start()) EnterRace(game, playerActivity);
        using (var game = Start())
            if (playerActivity == Activity.Queueing)
            {
                // The race doesn't begin without the player, and his entry fee is refunded.
                RunUntil(game, IsOnHomeScreen);
                RunUntil(game,
                    () => UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>().Any());
                Assert.Empty(_matchServer!.MessageRouter.Matches);
            }
            else
            {
                RunUntil(game, () => Is(Activity.Racing));
                // The player must be back in the match he left, without a second one having been
                // opened for him.
                Assert.Single(_matchServer!.MessageRouter.Matches);
                // A player who gives up now is still told which fee he loses.
                var menu = UIManager.instance.currentScreen!.Node
                    .GetAllBelow<SessionHUDOptionsMenu>(shouldIncludeInactive: true).Single();
                menu.Show();
                Assert.NotEqual(GameUtility.Cash(0), menu.entryFeeLabel.Text);
            }
        Assert.Empty(_logLines);
    }

    [Theory]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    public void A_connection_that_is_lost_before_the_start_does_not_keep_the_player_from_the_race(
        Activity playerActivity)
    {
        using var game = Start();
        EnterRace(game, playerActivity);
        var silentServer = _matchServer;
        // The server is silent for 16 s, or about 480 frames, while the game and the clock go on.
        // Afterwards the same server object is stepped again, with its match still in it.
        var end = _clock.GetUtcNow().AddSeconds(16);
        _matchServer = null;
        RunUntil(game, () => _clock.GetUtcNow() >= end);
        _matchServer = silentServer;
        var wasOnHomeScreen = false;
        // The home screen ends the wait too, so a player who is thrown out fails the test at once
        // rather than after the frame limit. The flag remembers which of the two ended it.
        RunUntil(game, () => (wasOnHomeScreen |= IsOnHomeScreen()) || Is(Activity.Racing));
        Assert.False(wasOnHomeScreen);
    }

    [Theory]
    [InlineData(Activity.Queueing)]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    [InlineData(Activity.Racing)]
    public void After_a_crash_of_the_server_the_player_returns_home_and_gets_his_entry_fee_back(Activity playerActivity)
    {
        using var game = Start();
        EnterRace(game, playerActivity);
        // The match server no longer reports to the backend, so after a while the backend treats it as failed.
        var killedServer = _matchServer!;
        _matchServer = null;
        _clock.ShiftTime(TimeSpan.FromSeconds(20));
        // Taken after the shift of 20 s, so the 45 s allowed below cover only the time that passes
        // in RunUntil.
        var crashTime = _clock.GetUtcNow();
        RunUntil(game, () =>
        {
            // A player who is waiting in the queue first has to close a message about the server's maintenance.
            UIManager.instance.dialogBoxManager?.openDialogs.OfType<ServerMaintenanceDialogBox>().FirstOrDefault()
                ?.OnContinueButton();
            return IsOnHomeScreen();
        });
        Assert.InRange((_clock.GetUtcNow() - crashTime).TotalSeconds, 0, 45);
        // Asks the backend, under the player's account, whether a fee is waiting to be refunded.
        // It doesn't look at his balance.
        Assert.True(_backend.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => new RaceEntryFunctions(account).Championship_HasRaceFeesToRefund()));
        // The field is null by now, so Dispose can't reach this server.
        killedServer.Dispose();
    }

    /// <summary>
    /// The servers go before the world, and the folder goes last because the backend was given a
    /// path inside it.
    /// </summary>
    public void Dispose()
    {
        _matchServer?.Dispose();
        _service.Dispose();
        _backend.Dispose();
        _world.Dispose();
        Directory.Delete(_testFolder, recursive: true);
    }
}
