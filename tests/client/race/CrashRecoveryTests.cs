using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>
/// Runs a game and its service in the same process, and kills one of them at some moment. The player must be able to
/// go on afterwards.
/// </summary>
public sealed class CrashRecoveryTests : IDisposable
{
    private const float Frame = 1 / 30f;

    /// <summary>What the player was doing when the game or the service was killed.</summary>
    public enum Activity { Queueing, Loading, ChoosingTyres, Racing }

    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-comeback-").FullName;
    private readonly List<string> _notes = [];
    private readonly Engine.World _world = new(new() { ContentFolder = ContentFolder.Root });
    private readonly GameClock _clock = new();
    private readonly GameServer _backend;
    private readonly BackendService _service;
    private MatchServer.MatchServer? _matches;

    public CrashRecoveryTests()
    {
        _clock.Hold(_clock.GetUtcNow());
        _backend = new(new(Path.Combine(_folder, "service")) { Clock = _clock, ClientVersion = VersionUtility.GetFullVersion(), Log = _notes.Add });
        _service = new(_backend, new ServiceOptions { FoundsSeasonedTeams = true });
        _matches = StartMatches();
        // Another player is online, so the queue waits for him.
        string? ticket = null;
        _backend.Handle(new LoginRequest("somebody-else"), ref ticket);
    }

    private MatchServer.MatchServer StartMatches() => EmbeddedMatchServer.StartHere(address => new(address, _backend.Matches, _backend.Clock)
    {
        IsStepped = true, Laps = 12, Times = new() { Setup = 10, Grid = 3 }, Log = _notes.Add,
    });

    private GameRun Start() => new(new() { Profile = Path.Combine(_folder, "game"), Backend = _service.Address, Language = "English", IsSeasoned = true });

    private void RunUntil(GameRun game, Func<bool> condition)
    {
        for (var frame = 0; !condition(); frame++)
        {
            Assert.True(frame < 12_000, $"{UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? global::Game.instance.stateManager.currentState?.type : null)}\n{string.Join('\n', _notes)}");
            game.World.RunFrames(1);
            _matches?.Step(Frame);
            _clock.Move(TimeSpan.FromSeconds(Frame));
        }
    }

    private static bool IsHome() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen };
    private static bool IsIn(EGameState state) => global::Game.IsActive() && global::Game.instance.stateManager.IsInState(state);

    private static bool Is(Activity moment) => moment switch
    {
        Activity.Queueing => MultiplayerClient.instance.managers.queueManager.status == MPManagerQueueStatus.inQueue,
        Activity.Loading => MultiplayerClient.instance.managers.queueManager.status == MPManagerQueueStatus.inMatch || IsIn(EGameState.MultiplayerResources),
        Activity.ChoosingTyres => IsIn(EGameState.MultiplayerSetupState),
        _ => IsIn(EGameState.MultiplayerRaceState) && RaceRun.Session.standings.Exists(car => car.speed > 0),
    };

    private void Enter(GameRun game, Activity moment)
    {
        RunUntil(game, IsHome);
        var paid = false;
        MultiplayerClient.instance.data.SetGameMode(GameModes.Exhibition);
        global::Game.instance.raceQueueManager.PayForRace(GameModes.Exhibition, () => paid = true);
        RunUntil(game, () => paid);
        global::Game.instance.player.playerChampionshipData.GoRacing();
        global::Game.instance.raceQueueManager.GoToRace();
        RunUntil(game, () => Is(moment));
    }

    [Theory]
    [InlineData(Activity.Queueing)]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    [InlineData(Activity.Racing)]
    public void A_game_that_was_killed_is_back_where_it_was(Activity moment)
    {
        using (var game = Start()) Enter(game, moment);
        using (var game = Start())
            if (moment == Activity.Queueing)
            {
                // The race doesn't begin without the player, and his entry fee is refunded.
                RunUntil(game, IsHome);
                RunUntil(game, () => UIManager.instance.dialogBoxManager.openDialogs.OfType<GenericConfirmationDialogBox>().Any());
                Assert.Empty(_matches!.Hub.Matches);
            }
            else
            {
                RunUntil(game, () => Is(Activity.Racing));
                Assert.Single(_matches!.Hub.Matches);
                // A player who gives up now is still told which fee he loses.
                var menu = UIManager.instance.currentScreen!.Node.Below<SessionHUDOptionsMenu>(alsoInactive: true).Single();
                menu.Show();
                Assert.NotEqual(GameUtility.Cash(0), menu.entryFeeLabel.Text);
            }
        Assert.Empty(_notes);
    }

    [Theory]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    public void A_line_that_breaks_before_the_start_leads_on_into_the_race(Activity moment)
    {
        using var game = Start();
        Enter(game, moment);
        var (silent, end) = (_matches, _clock.GetUtcNow().AddSeconds(16));
        _matches = null;
        RunUntil(game, () => _clock.GetUtcNow() >= end);
        _matches = silent;
        var wasHome = false;
        RunUntil(game, () => (wasHome |= IsHome()) || Is(Activity.Racing));
        Assert.False(wasHome);
    }

    [Theory]
    [InlineData(Activity.Queueing)]
    [InlineData(Activity.Loading)]
    [InlineData(Activity.ChoosingTyres)]
    [InlineData(Activity.Racing)]
    public void A_server_that_was_killed_leads_home_with_the_fee(Activity moment)
    {
        using var game = Start();
        Enter(game, moment);
        // The server reports nothing more, so after a while the backend takes it for dead.
        var dead = _matches!;
        _matches = null;
        _clock.Move(TimeSpan.FromSeconds(20));
        RunUntil(game, () =>
        {
            // A player who is waiting in the queue first has to close a message about the server's maintenance.
            UIManager.instance.dialogBoxManager?.openDialogs.OfType<ServerMaintenanceDialogBox>().FirstOrDefault()?.OnContinueButton();
            return IsHome();
        });
        Assert.True(_backend.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, call => new RaceEntryFunctions(call).Championship_HasRaceFeesToRefund()));
        dead.Dispose();
    }

    public void Dispose()
    {
        _matches?.Dispose();
        _service.Dispose();
        _backend.Dispose();
        _world.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}
