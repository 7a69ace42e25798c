using Engine;

namespace Tests;

/// <summary>
/// Runs the whole game with a new account and takes it to a race on this machine. A logged error fails the test.
/// </summary>
public sealed class RaceTestFixture : IDisposable
{
    /// <summary>
    /// The game's clock at the start of every run: a Wednesday. It is fixed,
    /// because daily rewards and the races of the day depend on the date.
    /// </summary>
    public static readonly DateTimeOffset StartTime = new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero);

    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-race-").FullName;
    private readonly int _seed;
    private RunningGame _runningGame = null!;
    private readonly List<string> _errors = [];
    private static string _lastWarning = "";
    private DateTimeOffset _nextGameLaunchTime = StartTime;

    private readonly bool _hasTutorial, _hasExperiencedTeam;

    private FaultyNetwork? _network;
    private Action? _onFrame;

    /// <param name="hasTutorial">
    /// Whether to begin with the tutorial, where a new player chooses his car, or on the home screen.
    /// </param>
    /// <param name="hasExperiencedTeam">
    /// Whether the team begins in the second tier, where not only the championship's races are open.
    /// </param>
    public RaceTestFixture(int seed = 5, bool hasTutorial = false, bool hasExperiencedTeam = false)
    {
        _seed = seed;
        _hasTutorial = hasTutorial;
        _hasExperiencedTeam = hasExperiencedTeam;
        Start();
    }

    /// <summary>Closes the game's window, and starts the game again.</summary>
    public void CloseAndRestartGame()
    {
        _runningGame.World.Quit();
        Assert.True(
            _runningGame.World.RunUntil(() => _runningGame.World.ReadyToQuitChecks.TrueForAll(hasEnded => hasEnded()),
                60));
        Assert.Empty(_errors);
        RestartGame();
    }

    /// <summary>Starts the game again, as if its process had been killed.</summary>
    public void RestartGame()
    {
        _nextGameLaunchTime = Services.Current.Clock.GetUtcNow();
        _runningGame.Dispose();
        Start();
    }

    public void AdvanceClock() => AdvanceClock(TimeSpan.FromMinutes(15));
    public void AdvanceClock(TimeSpan duration) => Services.Current.Clock.ShiftTime(duration);

    /// <summary>
    /// Finds the next event of the given kind, and returns the time until noon on the Wednesday of
    /// the event's week. A test that starts at noon is over before the day ends.
    /// </summary>
    /// <param name="from">The time at which to begin the search. By default, the running game's time.</param>
    public static TimeSpan GetTimeUntilEvent(Predicate<Career.EventChampionshipData> kind, DateTimeOffset? from = null)
    {
        var events = new Career.GameContent().WeeklyEvents;
        var now = (from ?? Services.Current.Clock.GetUtcNow()).UtcDateTime;
        var noon = Career.DayAndWeekCalculator.GetWeekStart(Career.DayAndWeekCalculator.WeekIndex(now) + 1)
            .AddDays(2.5);
        while (!Array.Exists(events.EventsChampionshipData,
            eventData =>
                kind(eventData)
                && eventData.id == Career.EventSchedule.GetEventOfWeek(events.EventsData, noon).data.id))
            noon = noon.AddDays(7);
        return noon - now;
    }

    private void Start()
    {
        _runningGame = new(new()
        {
            Profile = _profileFolder, RandomSeed = _seed, Language = "English",
            OffsetFromSystemClock = _nextGameLaunchTime - new VLTShared.GameClock().GetUtcNow(),
            StartsWithTutorial = _hasTutorial, ShouldNewTeamSkipFirstSeries = _hasExperiencedTeam
        });
        Services.Current.Clock.Hold(_nextGameLaunchTime);
        FrameDrivenClock.Start();
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error || line.Text.StartsWith(SpecialStringsGenderTable.TextAboutNobodyWarning,
                StringComparison.Ordinal))
                _errors.Add(line.Text);
            if (line.Level >= LogLevel.Warning) _lastWarning = line.Text;
        };
        Assert.True(_runningGame.RunUntil(_hasTutorial ? "TutorialChooseCarScreen" : "HomeScreen"),
            GameStateDescription);
    }

    public static Game Game => Game.instance;
    public static SessionManager Session => Game.sessionManager;
    public static IReadOnlyRace View => Session.view;

    /// <summary>The race in the simulation, as opposed to what the game shows of it.</summary>
    public static VLTShared.RaceManager SimulatedRace => Game.localSimManager.localSimulation.raceManager;

    private static string GameStateDescription =>
        $"The game stands at {UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? Game.stateManager.currentState?.type : null)}. {_lastWarning}";

    /// <summary>Starts a race, and runs it until the lights go out.</summary>
    public void Race(QuickRace race)
    {
        _runningGame.StartRaceAtOnce(race);
        RunUntil(() => Game.stateManager.IsInState(EGameState.LocalSimRaceState));
    }

    /// <summary>
    /// Switches the safety car off. Otherwise a test couldn't predict
    /// how much time a pit stop costs, or where a car will be.
    /// </summary>
    public void DisableSafetyCar() =>
        SimulatedRace.sessionManager.raceDirector.safetyCarDirector.SetState(VLTShared.SafetyCarDirector.State
            .InActive);

    /// <summary>Connects the game to its next match over a faulty network.</summary>
    /// <param name="onFrame">Called in every frame of <see cref="RunUntil"/>; changes the network's faults.</param>
    public void UseFaultyNetwork(int laps, Action<FaultyNetwork> onFrame) => Services.Current.ConfigureMatchServer =
        options =>
        {
            var network = _network = new(options.Address);
            _onFrame = () =>
            {
                onFrame(network);
                network.Step(Clock.RealDelta);
            };
            return options with { LapCount = laps, PublicHostName = network.ListeningAddress.ToString() };
        };

    /// <summary>Pays the entry fee for the career's next race in this game mode, and goes on to the race.</summary>
    /// <param name="shouldChooseTyres">
    /// Whether to choose tyres and go on into the race; otherwise
    /// the method returns on the page where tyres are chosen.
    /// </param>
    public void StartCareerRace(VLTShared.GameModes mode = VLTShared.GameModes.Championship,
        EGameState? targetState = null, bool shouldChooseTyres = true)
    {
        var paid = false;
        // All races except the championship's run on the game's own match server.
        var isOnMatchServer = mode != VLTShared.GameModes.Championship;
        if (isOnMatchServer) EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(mode);
        Game.player.playerChampionshipData.raceIndex = 0;
        Game.raceQueueManager.PayForRace(mode, () => paid = true);
        RunUntil(() => paid);
        if (isOnMatchServer) Game.player.playerChampionshipData.GoRacing();
        Game.raceQueueManager.GoToRace();
        foreach (var screen in new[] { "CircuitOverviewScreen", "TyreSelectScreen" })
        {
            RunUntil(() => UIManager.instance is { isChangingScreen: false } ui && ui.currentScreenName == screen);
            if (screen == "TyreSelectScreen" && !shouldChooseTyres) return;
            Game.stateManager.OnContinueButton();
        }
        RunUntil(() =>
            Game.stateManager.IsInState(targetState
                ?? (isOnMatchServer ? EGameState.MultiplayerRaceState : EGameState.LocalSimRaceState)));
    }

    /// <summary>
    /// Leaves the match like a player who has lost the connection and
    /// doesn't want to wait. The match goes on to its end without him.
    /// </summary>
    public void LeaveMatch()
    {
        var connectionDialog = UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
        connectionDialog.Show();
        connectionDialog.leaveRaceButton.Click();
        RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // Closing the match server first runs its matches to their end.
        Services.Current.EmbeddedMatchServer!.Dispose();
        Services.Current.EmbeddedMatchServer = null;
    }

    public void RunUntil(Func<bool> condition, int maxFrames = 20_000)
    {
        Assert.True(_runningGame.World.RunUntil(() =>
        {
            Repair();
            _onFrame?.Invoke();
            return condition();
        }, maxFrames), GameStateDescription);
        Assert.Empty(_errors);
    }

    /// <summary>
    /// After a race, the game may ask which worn part the engineer
    /// should repair. Chooses the first one, so that the game goes on.
    /// </summary>
    private void Repair()
    {
        if (!UIManager.InstanceExists || UIManager.instance is not
            { isChangingScreen: false, currentScreen: PartsDecayScreen wornPartsScreen })
            return;
        if (wornPartsScreen.continueButton.Interactable)
            _runningGame.World.Click(wornPartsScreen.continueButton.Node);
        else if (wornPartsScreen.Node.GetAllBelow<UIRepairablePartStat>(shouldIncludeInactive: false)
                .FirstOrDefault(stat => stat.toggle is { Interactable: true, On: false }) is { } first)
            first.toggle.On = true;
    }

    /// <summary>Waits for the next confirmation dialog. News dialogs that open before it are closed.</summary>
    public GenericConfirmationDialogBox WaitForMessage()
    {
        GenericConfirmationDialogBox? messageDialog = null;
        RunUntil(() =>
        {
            var open = UIManager.instance.dialogBoxManager.openDialogs;
            open.FirstOrDefault(dialog => dialog is NewsDialogBox or GmaNewBanDialogBox)?.Hide();
            return (messageDialog = open.OfType<GenericConfirmationDialogBox>().FirstOrDefault()) != null;
        }, 600);
        return messageDialog!;
    }

    /// <summary>Waits until a button can be clicked, and clicks it.</summary>
    public void Press(Button button)
    {
        RunUntil(() => _runningGame.World.CanClick(button.Node));
        _runningGame.World.Click(button.Node);
    }

    /// <summary>Presses Continue once a second until the condition holds.</summary>
    public void PressContinueUntil(Func<bool> condition)
    {
        var navigationBars = UIManager.instance.navigationBars;
        RunUntil(() =>
        {
            if (condition()) return true;
            CloseSocialPostDialog();
            if (Clock.FrameNumber % 30 == 0 && !UIManager.instance.isChangingScreen)
                navigationBars.GetTopBar(navigationBars.GetActiveTopBar())?.OnContinueButton();
            return false;
        });
    }

    public void RunFrame() => _runningGame.World.RunFrames(1);

    private readonly Dictionary<string, int> _framesSinceValueWasCorrect = [];

    /// <summary>
    /// Fails if a value on screen differs from the race for too many frames in a row. Call once per frame.
    /// </summary>
    /// <param name="maxFramesWithWrongValue">For how many frames in a row each value may be wrong.</param>
    public void AssertNoLastingDisplayFaults(IEnumerable<(string What, string? Wrong)> shownValues,
        int maxFramesWithWrongValue = 60)
    {
        foreach (var (valueName, fault) in shownValues)
        {
            _framesSinceValueWasCorrect[valueName] =
                fault == null ? 0 : _framesSinceValueWasCorrect.GetValueOrDefault(valueName) + 1;
            Assert.True(_framesSinceValueWasCorrect[valueName] < maxFramesWithWrongValue, fault);
        }
    }

    /// <summary>Runs the race until the podium, and calls <paramref name="onFrame"/> after every frame.</summary>
    public void RunToPodium(Action? onFrame = null) => RunUntil(() =>
    {
        if (Game.stateManager.currentState is IRaceInProgressState) onFrame?.Invoke();
        return Game.stateManager.IsInState(EGameState.LocalSimPostRaceState)
            || Game.stateManager.IsInState(EGameState.MultiplayerPostRaceState);
    }, 60_000);

    private static void CloseSocialPostDialog() => UIManager.instance.dialogBoxManager?.openDialogs
        .OfType<TweetDialogBox>().FirstOrDefault()?.OnBackButton();

    /// <summary>Presses Continue until the page <typeparamref name="T"/> is open, and returns it.</summary>
    public T Continue<T>() where T : UIScreen
    {
        RunUntil(
            () => UIManager.instance is
                { isChangingScreen: false, isScreenFadeActive: false, currentScreen.hasFocus: true }, 600);
        // The first press skips the page's counting animation, and the second
        // one leaves the page. A driver's post about a new skill may open first.
        var (page, frame) = (UIManager.instance.currentScreen, 0);
        RunUntil(() =>
        {
            CloseSocialPostDialog();
            if (frame++ % 30 == 0 && UIManager.instance is { isChangingScreen: false } ui && ui.currentScreen == page)
                ui.navigationBars.postRaceTopBar.OnContinueButton();
            return UIManager.instance is { isChangingScreen: false, currentScreen: T };
        });
        return CurrentScreen<T>();
    }

    public T CurrentScreen<T>() where T : UIScreen
    {
        RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: T });
        return (T)UIManager.instance.currentScreen!;
    }

    public void Home()
    {
        Game.stateManager.OnContinueButton();
        CurrentScreen<HomeScreen>();
    }

    public void Dispose()
    {
        _network?.Dispose();
        _runningGame.Dispose();
        Directory.Delete(_profileFolder, recursive: true);
    }
}
