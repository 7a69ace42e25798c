using System.Collections.Concurrent;
using VLTShared;

namespace Tests;

/// <summary>Two whole games, each on a thread of its own, frame by frame beside each other. The second one keeps its team in the first.</summary>
public sealed class TwoGames : IDisposable
{
    /// <summary>A game with its thread; whatever is asked of it happens there, between two frames.</summary>
    public sealed class Player : IDisposable
    {
        private readonly BlockingCollection<Action> _work = [];
        private readonly Thread _thread;
        private GameRun _run = null!;
        private readonly List<string> _errors = [];

        public Player(RunOptions options)
        {
            _thread = new(() =>
            {
                foreach (var work in _work.GetConsumingEnumerable()) work();
            }) { Name = options.Profile, IsBackground = true };
            _thread.Start();
            Do(() =>
            {
                _run = new(options);
                Engine.Log.Received += line =>
                {
                    if (line.Level >= Engine.LogLevel.Warning) LastWarning = line.Text;
                    if (line.Level >= Engine.LogLevel.Error) _errors.Add(line.Text);
                };
            });
        }

        public string LastWarning { get; private set; } = "";

        public Task<T> Start<T>(Func<T> work)
        {
            var done = new TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
            _work.Add(() =>
            {
                try
                {
                    done.SetResult(work());
                }
                catch (Exception error)
                {
                    done.SetException(error);
                }
            });
            return done.Task;
        }

        public T Ask<T>(Func<T> question) => Start(question).GetAwaiter().GetResult();

        public void Do(Action work) => Ask(() =>
        {
            work();
            return true;
        });

        public Task<bool> Frame() => Start(() =>
        {
            _run.World.Frames(1);
            return true;
        });

        public void Click(Func<Engine.Component> control) => Assert.True(Ask(() => _run.World.Click(control())), Where);

        public string Where => Ask(() => $"{UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? global::Game.instance.stateManager.currentState?.type : null)}, "
            + $"{string.Join(' ', UIManager.instance.dialogBoxManager?.openDialogs.Select(dialog => dialog.GetType().Name) ?? [])} {LastWarning}");

        public void CheckErrors() => Assert.Empty(_errors);

        public void Dispose()
        {
            Do(() => _run.Dispose());
            _work.CompleteAdding();
            _thread.Join();
        }
    }

    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-friends-").FullName;

    public TwoGames()
    {
        Host = new(new() { Profile = Path.Combine(_folder, "one"), Seed = 5, Language = "English", IsSeasoned = true });
        Until(() => Stands<HomeScreen>(Host), Host);
        Host.Do(Greeted);
        Host.Do(() => Services.Current.MatchLaps = 2);
        // The door for others opens with the page of rooms.
        Host.Do(() => UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen));
        Until(() => Stands<CreateLobbyScreen>(Host), Host);
        Guest = NewGuest();
        Until(() => Stands<HomeScreen>(Guest));
        Guest.Do(Greeted);
    }

    /// <summary>The day begins with a present.</summary>
    private static void Greeted() => UIManager.instance.dialogBoxManager.HideAll(true);

    public Player NewGuest() => new(new() { Profile = Path.Combine(_folder, "two"), Seed = 6, Language = "English", Neighbour = Path.Combine(_folder, "one") });

    public Player Host { get; }
    public Player Guest { get; set; } = null!;

    public static bool Stands<T>(Player player) where T : UIScreen => player.Ask(() => UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: T });

    /// <summary>Lets both games run until something holds.</summary>
    public void Until(Func<bool> holds, params Player[] players)
    {
        if (players.Length == 0) players = [Host, Guest];
        using var pause = new ManualResetEventSlim();
        for (var frame = 0; ; frame++)
        {
            if (frame % 5 == 0 && holds()) break;
            Assert.True(frame < 20_000, string.Join("\n", players.Select(player => player.Where)));
            Task.WhenAll(players.Select(player => player.Frame())).GetAwaiter().GetResult();
            // The second game's backend is on the network.
            pause.Wait(1);
        }
        foreach (var player in players) player.CheckErrors();
    }

    public void Dispose()
    {
        Guest?.Dispose();
        Host.Dispose();
        Directory.Delete(_folder, recursive: true);
    }
}

public class FriendsRaceTests
{
    private static T Page<T>() where T : UIScreen => (T)UIManager.instance.currentScreen!;
    private static PlayWithFriends Rooms => PlayWithFriends.instance;

    [Fact]
    public void Two_games_meet_in_a_room_race_and_come_back_to_it()
    {
        using var games = new TwoGames();
        var (host, guest) = (games.Host, games.Guest);
        host.Click(() => Page<CreateLobbyScreen>().createLobbyButton);
        games.Until(() => TwoGames.Stands<LobbyScreen>(host));
        var code = host.Ask(() => Page<LobbyScreen>().lobbyCode.Text);

        guest.Do(() => UIManager.instance.ChangeScreen(UIScreenType.CreateLobbyScreen));
        games.Until(() => TwoGames.Stands<CreateLobbyScreen>(guest));
        guest.Do(() => Page<CreateLobbyScreen>().lobbyCode.Text = code);
        guest.Click(() => Page<CreateLobbyScreen>().joinLobbyButton);
        games.Until(() => TwoGames.Stands<LobbyScreen>(guest) && host.Ask(() => Rooms.lobbyManager.groupManager.GetPlayersCount()) == 2);
        Assert.False(host.Ask(() => Page<LobbyScreen>().raceButton.Interactable));

        for (var race = 0; race < 2; race++)
        {
            guest.Click(() => Page<LobbyScreen>().readyToggle);
            games.Until(() => host.Ask(() => Page<LobbyScreen>().raceButton.Interactable));
            host.Click(() => Page<LobbyScreen>().raceButton);
            games.Until(() => IsRacing(host) && IsRacing(guest));
            Assert.Equal(host.Ask(Match), guest.Ask(Match));
            games.Until(() => IsOver(host) && IsOver(guest));
            Assert.Equal(host.Ask(Places), guest.Ask(Places));
            games.Until(() =>
            {
                GoOn(host);
                GoOn(guest);
                return TwoGames.Stands<LobbyScreen>(host) && TwoGames.Stands<LobbyScreen>(guest);
            });
            games.Until(() => host.Ask(() => Rooms.lobbyManager.groupManager.GetSlots_Real()[1].status) == GroupSlotStatus.Player);
        }
    }

    private static bool IsIn(TwoGames.Player player, EGameState state) => player.Ask(() => global::Game.instance.stateManager.IsInState(state));
    private static bool IsRacing(TwoGames.Player player) => IsIn(player, EGameState.MultiplayerRaceState);
    private static bool IsOver(TwoGames.Player player) => IsIn(player, EGameState.MultiplayerPostRaceState);
    private static string Match() => MultiplayerGame.instance.circuitDetails!.matchUuid;

    /// <summary>By team, as both must see it.</summary>
    private static string Places() => string.Join(", ", global::Game.instance.sessionManager.standings.Select(car => car.id));

    /// <summary>Presses through the pages after the race, now and then.</summary>
    private static void GoOn(TwoGames.Player player) => player.Do(() =>
    {
        if (Engine.Clock.Frame % 30 >= 5 || UIManager.instance is not { isChangingScreen: false, currentScreen: not LobbyScreen, navigationBars: { } bars }) return;
        UIManager.instance.dialogBoxManager?.openDialogs.OfType<TweetDialogBox>().FirstOrDefault()?.OnBackButton();
        bars.GetTopBar(bars.GetActiveTopBar())?.OnContinueButton();
    });
}
