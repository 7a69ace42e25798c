using Engine;

namespace Tests;

/// <summary>
/// Runs the whole game with a new account and takes it to a race on this machine. A logged error fails the test.
/// </summary>
public sealed class RaceRun : IDisposable
{
    /// <summary>
    /// The game's clock at the start of every run: a Wednesday. It is fixed,
    /// because daily rewards and the races of the day depend on the date.
    /// </summary>
    public static readonly DateTimeOffset FirstDay = new(2026, 3, 4, 10, 0, 0, TimeSpan.Zero);

    private readonly string _profile = Directory.CreateTempSubdirectory("undercut-race-").FullName;
    private readonly int _seed;
    private GameRun _run = null!;
    private readonly List<string> _errors = [];
    private static string _lastWarning = "";
    private DateTimeOffset _now = FirstDay;

    private readonly bool _firstSteps, _isSeasoned;

    private FaultyNetwork? _network;
    private Action? _eachFrame;

    /// <param name="firstSteps">Whether to begin with the guided first steps, where a newcomer chooses his car. Otherwise the run begins at home.</param>
    /// <param name="isSeasoned">Whether the team begins in the second tier, where races other than the championship's are open, too.</param>
    public RaceRun(int seed = 5, bool firstSteps = false, bool isSeasoned = false)
    {
        (_seed, _firstSteps, _isSeasoned) = (seed, firstSteps, isSeasoned);
        Start();
    }

    /// <summary>Closes the game's window, and starts the game again.</summary>
    public void Close()
    {
        _run.World.Quit();
        Assert.True(_run.World.RunUntil(() => _run.World.ClosingWork.TrueForAll(ended => ended()), 60));
        Assert.Empty(_errors);
        Restart();
    }

    /// <summary>Starts the game again, as if its process had been killed.</summary>
    public void Restart()
    {
        _now = Services.Current.Clock.GetUtcNow();
        _run.Dispose();
        Start();
    }

    public void MoveClock() => MoveClock(TimeSpan.FromMinutes(15));
    public void MoveClock(TimeSpan pause) => Services.Current.Clock.Move(pause);

    /// <summary>
    /// The time until the next event for which the condition holds, up to
    /// noon on its Wednesday, so that the day doesn't end during the test.
    /// </summary>
    /// <param name="from">The time at which to begin the search. By default, the running game's time.</param>
    public static TimeSpan UntilEvent(Predicate<Career.EventChampionshipData> kind, DateTimeOffset? from = null)
    {
        var (events, now) = (new Career.CareerContent().Events, (from ?? Services.Current.Clock.GetUtcNow()).UtcDateTime);
        var noon = Career.Calendar.WeekStart(Career.Calendar.WeekIndex(now) + 1).AddDays(2.5);
        while (!Array.Exists(events.EventsChampionshipData, eventData => kind(eventData) && eventData.id == Career.EventClock.Turn(events.EventsData, noon).data.id)) noon = noon.AddDays(7);
        return noon - now;
    }

    private void Start()
    {
        _run = new(new() { Profile = _profile, Seed = _seed, Language = "English", ClockAhead = _now - new VLTShared.GameClock().GetUtcNow(), FirstSteps = _firstSteps, IsSeasoned = _isSeasoned });
        Services.Current.Clock.Hold(_now);
        FilmClock.Start();
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error || line.Text.StartsWith(SpecialStringsGenderTable.SaidOfNobody, StringComparison.Ordinal)) _errors.Add(line.Text);
            if (line.Level >= LogLevel.Warning) _lastWarning = line.Text;
        };
        Assert.True(_run.RunUntil(_firstSteps ? "TutorialChooseCarScreen" : "HomeScreen"), Where);
    }

    public static Game Game => Game.instance;
    public static SessionManager Session => Game.sessionManager;
    public static IRaceView View => Session.view;

    /// <summary>The race in the simulation, as opposed to what the game shows of it.</summary>
    public static VLTShared.RaceManager SimulatedRace => Game.localSimManager.localSimulation.raceManager;

    private static string Where => $"The game stands at {UIManager.instance.currentScreenName}, {(global::Game.IsActive() ? Game.stateManager.currentState?.type : null)}. {_lastWarning}";

    /// <summary>Starts a race, and runs it until the lights go out.</summary>
    public void Race(QuickRace race)
    {
        _run.RaceAtOnce(race);
        RunUntil(() => Game.stateManager.IsInState(EGameState.LocalSimRaceState));
    }

    /// <summary>Switches the safety car off, so that a test can predict what a pit stop costs, or where a car will be.</summary>
    public void KeepGreen() => SimulatedRace.sessionManager.raceDirector.safetyCarDirector.SetState(VLTShared.SafetyCarDirector.State.InActive);

    /// <summary>Connects the game to its next match over a faulty network.</summary>
    /// <param name="eachFrame">Called in every frame of <see cref="RunUntil"/>; changes the network's faults.</param>
    public void UseFaultyNetwork(int laps, Action<FaultyNetwork> eachFrame) => Services.Current.ConfigureMatchServer = options =>
    {
        var network = _network = new(options.Address);
        _eachFrame = () =>
        {
            eachFrame(network);
            network.Step(Clock.RealDelta);
        };
        return options with { Laps = laps, PublicName = network.Address.ToString() };
    };

    /// <summary>Pays the entry fee for the career's next race in this game mode, and goes on to the race.</summary>
    /// <param name="choosesTyres">Whether to choose tyres and go on into the race; otherwise the method returns on the page where tyres are chosen.</param>
    public void CareerRace(VLTShared.GameModes mode = VLTShared.GameModes.Championship, EGameState? until = null, bool choosesTyres = true)
    {
        // All races except the championship's run on the game's own match server.
        var (paid, isMatch) = (false, mode != VLTShared.GameModes.Championship);
        if (isMatch) EmbeddedMatchServer.Open();
        MultiplayerClient.instance.data.SetGameMode(mode);
        Game.player.playerChampionshipData.raceIndex = 0;
        Game.raceQueueManager.PayForRace(mode, () => paid = true);
        RunUntil(() => paid);
        if (isMatch) Game.player.playerChampionshipData.GoRacing();
        Game.raceQueueManager.GoToRace();
        foreach (var screen in new[] { "CircuitOverviewScreen", "TyreSelectScreen" })
        {
            RunUntil(() => UIManager.instance is { isChangingScreen: false } ui && ui.currentScreenName == screen);
            if (screen == "TyreSelectScreen" && !choosesTyres) return;
            Game.stateManager.OnContinueButton();
        }
        RunUntil(() => Game.stateManager.IsInState(until ?? (isMatch ? EGameState.MultiplayerRaceState : EGameState.LocalSimRaceState)));
    }

    /// <summary>
    /// Leaves the match like a player who has lost the connection and doesn't wait for it. The match goes on to its end without him.
    /// </summary>
    public void LeaveMatch()
    {
        var notice = UIManager.instance.dialogBoxManager.GetDialog<ConnectionStatusDialogBox>()!;
        notice.Show();
        notice.leaveButton.Click();
        RunUntil(() => UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen });
        // Closing the match server first runs its matches to their end.
        Services.Current.EmbeddedMatchServer!.Dispose();
        Services.Current.EmbeddedMatchServer = null;
    }

    public void RunUntil(Func<bool> condition, int frames = 20_000)
    {
        Assert.True(_run.World.RunUntil(() =>
        {
            Repair();
            _eachFrame?.Invoke();
            return condition();
        }, frames), Where);
        Assert.Empty(_errors);
    }

    /// <summary>After a race, the game may ask which worn part the engineer should repair. Chooses the first one, so that the game goes on.</summary>
    private void Repair()
    {
        if (!UIManager.InstanceExists || UIManager.instance is not { isChangingScreen: false, currentScreen: PartsDecayScreen worn }) return;
        if (worn.continueButton.Interactable) _run.World.Click(worn.continueButton.Node);
        else if (worn.Node.Below<UIWornStat>(alsoInactive: false).FirstOrDefault(stat => stat.toggle is { Interactable: true, On: false }) is { } first) first.toggle.On = true;
    }

    /// <summary>Waits for the next confirmation dialog. News dialogs that open before it are closed.</summary>
    public GenericConfirmationDialogBox Notice()
    {
        GenericConfirmationDialogBox? notice = null;
        RunUntil(() =>
        {
            var open = UIManager.instance.dialogBoxManager.openDialogs;
            open.FirstOrDefault(dialog => dialog is NewsDialogBox or GmaNewBanDialogBox)?.Hide();
            return (notice = open.OfType<GenericConfirmationDialogBox>().FirstOrDefault()) != null;
        }, 600);
        return notice!;
    }

    /// <summary>Clicks a button once it can be clicked.</summary>
    public void Press(Button button)
    {
        RunUntil(() => _run.World.CanClick(button.Node));
        _run.World.Click(button.Node);
    }

    /// <summary>Presses Continue once a second until the condition holds.</summary>
    public void ContinueUntil(Func<bool> there)
    {
        var bars = UIManager.instance.navigationBars;
        RunUntil(() =>
        {
            if (there()) return true;
            ClosePost();
            if (Clock.Frame % 30 == 0 && !UIManager.instance.isChangingScreen) bars.GetTopBar(bars.GetActiveTopBar())?.OnContinueButton();
            return false;
        });
    }

    public void Frame() => _run.World.RunFrames(1);

    private readonly Dictionary<string, int> _wrongFor = [];

    /// <summary>Fails if a value on screen differs from the race for too many frames in a row. Call once per frame.</summary>
    /// <param name="frames">For how many frames in a row each value may be wrong.</param>
    public void CheckShown(IEnumerable<(string What, string? Wrong)> shown, int frames = 60)
    {
        foreach (var (what, wrong) in shown)
        {
            _wrongFor[what] = wrong == null ? 0 : _wrongFor.GetValueOrDefault(what) + 1;
            Assert.True(_wrongFor[what] < frames, wrong);
        }
    }

    /// <summary>Runs the race until the podium, and calls <paramref name="eachFrame"/> after every frame.</summary>
    public void ToPodium(Action? eachFrame = null) => RunUntil(() =>
    {
        if (Game.stateManager.currentState is IRaceState) eachFrame?.Invoke();
        return Game.stateManager.IsInState(EGameState.LocalSimPostRaceState) || Game.stateManager.IsInState(EGameState.MultiplayerPostRaceState);
    }, 60_000);

    private static void ClosePost() => UIManager.instance.dialogBoxManager?.openDialogs.OfType<TweetDialogBox>().FirstOrDefault()?.OnBackButton();

    /// <summary>Presses Continue until the page <typeparamref name="T"/> is open, and returns it.</summary>
    public T Continue<T>() where T : UIScreen
    {
        RunUntil(() => UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false, currentScreen.hasFocus: true }, 600);
        // The first press skips the page's counting animation, and the second one leaves the page. A driver's post about a new skill may open first.
        var (page, frame) = (UIManager.instance.currentScreen, 0);
        RunUntil(() =>
        {
            ClosePost();
            if (frame++ % 30 == 0 && UIManager.instance is { isChangingScreen: false } ui && ui.currentScreen == page) ui.navigationBars.postRaceTopBar.OnContinueButton();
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
        _run.Dispose();
        Directory.Delete(_profile, recursive: true);
    }
}
