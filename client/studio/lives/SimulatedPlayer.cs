using Career;

/// <summary>
/// A simulated player who goes from race to race while connections fail, and games and servers stop. Each of his
/// steps is a line of text. So the steps can be repeated to reproduce a fault, and reduced to those that cause it.
/// </summary>
public sealed class SimulatedPlayer : IDisposable
{
    private const float FrameSeconds = 1 / 30f;

    /// <summary>
    /// In frames: how long one screen may stay unchanged while the player returns
    /// to the home screen, and how long the whole return may take.
    /// </summary>
    private const int MaxStuckFrames = 90 * 30, MaxFramesToReachHome = 15 * 60 * 30;

    private static readonly string[] WeightedRaceKinds =
    [
        "championship", "championship", "exhibition", "exhibition", "event", "event", "tournament", "tournament",
        "friends", "friends", "friends"
    ];
    private static readonly string[] VisitedPages =
    [
        nameof(UIScreenType.HQScreen), nameof(UIScreenType.CalendarScreen),
        nameof(UIScreenType.RaceEventsScreen), nameof(UIScreenType.CreateLobbyScreen), nameof(UIScreenType.GarageScreen)
    ];

    private readonly string _gameProfilesFolder;
    private readonly int _playerNumber, _seed;
    private readonly SimulatedServers _service;
    private readonly SimulatedPlayerConnections _serverConnection;
    private readonly EnteredRaceChecker _raceChecker;
    private readonly List<string> _errors = [];
    private readonly Dictionary<string, int> _pressCounts = [];
    private RunningGame _game = null!;
    private Services _services = null!;
    private string _roomLink = "", _enteredRaceKind = "";
    private (string What, int Since) _raceMismatchWithBackend;
    private int _frameCount;
    private float _secondsSinceLastFrame;
    private bool _isOtherPlayersTurn;

    /// <param name="number">The player's number, counted from 0.</param>
    public SimulatedPlayer(SimulatedServers service, string folder, int seed, int number)
    {
        _service = service;
        _gameProfilesFolder = folder;
        _seed = seed + number;
        _playerNumber = number;
        _serverConnection = service.GetPlayerConnections(number);
        _raceChecker = new(_service, _serverConnection);
        Start();
    }

    private string OtherMachineId => $"another-machine-{_playerNumber}";

    /// <summary>
    /// Whether the player gives up a running race to return to the home screen. Otherwise, he waits until it has ended.
    /// </summary>
    private bool ShouldGiveUpRaces => (_seed >> _playerNumber) % 2 == 0;

    private static World World => World.Current;
    private static UIManager UI => UIManager.instance;
    private static bool IsReady => UIManager.InstanceExists
        && UI is { isReady: true, currentScreen: not null, dialogBoxManager: not null };
    private static IReadOnlyList<UIDialogBox> Dialogs => UI.dialogBoxManager.openDialogs;
    private static EGameState? State =>
        Game.IsActiveAndComplete() && App.instance.stateManager.currentState is PlayingAppState
            ? Game.instance.stateManager.currentState?.type
            : null;

    public string ScreenDescription =>
        $"{(IsReady ? $"{UI.currentScreenName} {InvariantChecker.GetDialogNames(Dialogs)}" : "")} {App.instance.stateManager.currentStateType} {State}";

    /// <summary>Brings the player's new career to where it can enter every kind of race, and closes the game.</summary>
    public void Prepare()
    {
        if (ReturnToHomeScreen() is { } fault) throw new InvalidDataException(fault);
        var isSecondComputerLinkedToAccount = false;
        PlayFabUtils.SendRequest(new LinkIdentityRequest(OtherMachineId), _ => isSecondComputerLinkedToAccount = true);
        World.RunUntil(() => isSecondComputerLinkedToAccount);
        ClickScriptRunner.MoveCareerToTier(5,
            account => Backend.RewardFunctions.GiveVipMembership(account, "viptoken_infinite", "ZC", null));
        World.RunFrames(60);
        if (ReturnToHomeScreen() is { } second) throw new InvalidDataException(second);
        CloseGame(isGameKilled: false);
    }

    private void Start()
    {
        _game = new(new()
        {
            Profile = Path.Combine(_gameProfilesFolder, $"game-{_playerNumber}"),
            RandomSeed = _seed,
            Language = "English",
            ShouldNewTeamSkipFirstSeries = true,
            CreateBackend = () => _service.Connect(_serverConnection),
            OffsetFromSystemClock = _service.Now - new GameClock().GetUtcNow()
        });
        _services = Services.Current;
        _services.Clock.Hold(_service.Now);
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) _errors.Add(line.Text);
        };
        _game.World.FrameLengthAdjuster = seconds =>
        {
            if (!_isOtherPlayersTurn) _service.Step(seconds);
            Services.Current.SharedServer = _service.CareerServer;
            Services.Current.SharedMatchMessageRouter = _service.MatchServerHub;
            SynchroniseClock();
            return seconds;
        };
        _game.World.FrameEnded += OnFrameEnded;
    }

    /// <summary>Makes this player's game the one that runs on this thread.</summary>
    public void ActivateGame()
    {
        World.Current = _game.World;
        Services.Current = _services;
    }

    /// <summary>Runs the player's game while another player acts.</summary>
    public void Idle(float seconds)
    {
        ActivateGame();
        var frame = IsRacing ? 3 * FrameSeconds : FrameSeconds;
        if ((_secondsSinceLastFrame += seconds) < frame - .001f) return;
        _secondsSinceLastFrame = 0;
        _isOtherPlayersTurn = true;
        World.RunFrame(frame);
        _isOtherPlayersTurn = false;
    }

    /// <summary>Sets the game's clock to the service's time.</summary>
    private void SynchroniseClock() =>
        Services.Current.Clock.ShiftTime(_service.Now - Services.Current.Clock.GetUtcNow());

    private void CloseGame(bool isGameKilled)
    {
        _raceChecker.MarkRaceAsInterrupted();
        if (!isGameKilled)
        {
            _game.World.Quit();
            _game.World.RunUntil(() => _game.World.ReadyToQuitChecks.TrueForAll(isReadyToQuit => isReadyToQuit()), 60);
        }
        _game.Dispose();
    }

    private void OnFrameEnded()
    {
        _frameCount++;
        _raceChecker.Id = MultiplayerClient.instance.data.mPlayfabPlayerID is { Length: > 0 } id ? id : _raceChecker.Id;
        _raceChecker.RecordShownResults();
        if (IsReady && UI.currentScreen is LobbyScreen { lobbyCode.Text: { Length: > 0 } code })
            _roomLink = ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, code,
                PlayFabUtils.GetClientFullVersion());
        Queue = State == EGameState.Frontend && Game.instance.raceQueueManager.isInQueue ? _enteredRaceKind : null;
        RoomLink = State == EGameState.Frontend && PlayWithFriends.IsPlayerInLobby() ? _roomLink : null;
        if (_frameCount % 15 == 0) Compare();
    }

    /// <summary>
    /// Checks that the race on screen is the one that the backend has stored
    /// for the player. Reports a difference only if it lasts.
    /// </summary>
    private void Compare()
    {
        var difference = "";
        // An error message may cover the race: the game restarts once the player has closed it.
        if (_service.IsRunning
            && _serverConnection is { CareerServerConnection: ConnectionState.Good, Network.IsUnstable: false }
            && State is >= EGameState.MultiplayerSetupState and < EGameState.MultiplayerRaceEndState
            && !Dialogs.Any(dialog => dialog is PlayfabErrorDialogBox))
        {
            var shownMatchId = Game.instance.sessionManager.GetMatchUniqueIDString();
            if (_raceChecker.Races.Find(race => race.Match == shownMatchId) is { HasPlayerReturnedHome: true })
                difference = "He is back in a race that he has given up";
            else if (_raceChecker.UnfinishedRace?.Match != shownMatchId)
                difference =
                    $"He seems to be in a race, and is in {(_raceChecker.UnfinishedRace == null ? "none" : "another one")}";
        }
        if (difference != _raceMismatchWithBackend.What)
            _raceMismatchWithBackend = (difference, _frameCount);
        else if (difference.Length > 0 && _frameCount - _raceMismatchWithBackend.Since > 45 * 30)
            _errors.Add($"{difference}: {ScreenDescription}");
    }

    public string RaceSummary => string.Join(", ", _raceChecker.Races);
    public IReadOnlyList<EnteredRaceChecker.EnteredRace> Races => _raceChecker.Races;

    /// <summary>
    /// An error of the game, a race that didn't end properly, or
    /// an error in the servers' log; null if nothing is wrong.
    /// </summary>
    public string? Fault => _errors.FirstOrDefault()
        ?? _raceChecker.Fault
        ?? _service.ServerLog.Find(logLine =>
            logLine.Contains("unexpected error") || logLine.Contains("couldn't be started")
            || logLine.Contains("couldn't be finished"));

    // ---- Steps ----

    /// <returns>What went wrong; null if nothing did.</returns>
    public string? RunStep(string step)
    {
        var words = step.Split(' ', 3);
        int Number(int index) => int.Parse(words[index]);
        switch (words[0])
        {
            case "wait":
                Wait(Number(1));
                break;
            case "click":
                Click(step[6..]);
                break;
            case "key":
                World.TapKey(Enum.Parse<Key>(words[1]));
                World.RunFrames(6);
                break;
            case "race":
                EnterRace(words[1]);
                break;
            case "page":
                if (CanEnterRace) UI.ChangeScreen(Enum.Parse<UIScreenType>(words[1]));
                World.RunFrames(15);
                break;
            case "on":
                Click(FindMainButton());
                break;
            case "home":
                ReturnToHomeScreen(20 * 30);
                break;
            case "retire":
                RetireFromRace();
                break;
            case "slot":
                SkipToRaceStart();
                break;
            case "drive":
                DriveRace(Number(1));
                break;
            case "link":
                DeeplinkListener.instance?.OnDeeplink(Friend?.RoomLink ?? _roomLink);
                World.RunFrames(12);
                break;
            case "away":
                MinimiseGame(TimeSpan.FromMinutes(Number(1)));
                break;
            case "day":
                MoveClock(DayAndWeekCalculator.GetDayStart(DayAndWeekCalculator.DayIndex(_service.Now.UtcDateTime) + 1)
                    - _service.Now.UtcDateTime - TimeSpan.FromSeconds(3));
                World.RunFrames(6 * 30);
                break;
            case "close" or "kill":
                CloseGame(words[0] == "kill");
                _service.Pass(TimeSpan.FromSeconds(Number(1)));
                Start();
                break;
            case "restart":
                App.instance.RestartGame(false, true);
                World.RunFrames(6);
                break;
            case "elsewhere":
                PlayOnOtherMachine();
                break;
            case "net":
                SetConnectionFault(words[1]);
                break;
            case "post":
                _serverConnection.CareerServerConnection = Enum.Parse<ConnectionState>(words[1]);
                break;
            case "down":
                _raceChecker.MarkRaceAsInterrupted();
                Friend?._raceChecker.MarkRaceAsInterrupted();
                _service.SimulateOutage(words[1] is "service" or "power", words[1] is "power" or "crash", Number(2));
                World.RunFrames(6);
                break;
            case "shot":
                World.SavePng(words[1]);
                break;
            case "end":
                return End();
            default:
                throw new InvalidDataException(step);
        }
        return Fault;
    }

    /// <summary>
    /// The other simulated player, whose races and rooms this player can join; null while there is only one player.
    /// </summary>
    public SimulatedPlayer? Friend { get; set; }

    /// <summary>The kind of race for which the player waits; null if he waits for none.</summary>
    public string? Queue { get; private set; }

    /// <summary>The link to the room that the player is in; null if he is in none.</summary>
    public string? RoomLink { get; private set; }

    /// <summary>Whether the other player waits for a race or in a room, and this one could join him.</summary>
    public bool CanJoinFriend => CanEnterRace && (Friend?.Queue ?? Friend?.RoomLink) != null;

    private static bool CanEnterRace => IsReady && State == EGameState.Frontend && Dialogs.Count == 0
        && UI.canChangeScreen
        && !PlayWithFriends.IsPlayerInLobby() && !Game.instance.raceQueueManager.isInQueue;

    private void SetConnectionFault(string faultName)
    {
        var network = _serverConnection.Network;
        if (faultName == "moved")
            network.ChangePlayerPorts();
        else
            (network.IsHoldingDatagrams, network.DelaySeconds, network.LossShare) = faultName switch
            {
                "held" => (true, 0, 0),
                "dead" => (false, 0, 1),
                "lossy" => (false, .2, .3),
                _ => (false, 0d, 0d)
            };
    }

    /// <summary>
    /// Lets time pass for the servers while the game stands still, then sets the game's clock to their time.
    /// </summary>
    private void MoveClock(TimeSpan time)
    {
        if (time > TimeSpan.Zero) _service.Pass(time);
        SynchroniseClock();
    }

    private void MinimiseGame(TimeSpan time)
    {
        World.Pause(true);
        World.RunFrames(2);
        MoveClock(time);
        World.Pause(false);
        World.RunFrames(3);
    }

    private void PlayOnOtherMachine()
    {
        _raceChecker.MarkRaceAsInterrupted();
        string? ticket = null;
        _service.CareerServer?.HandleRequest(new LoginRequest(OtherMachineId), ref ticket);
    }

    /// <summary>Opens the page for this kind of race, and presses the button that enters it.</summary>
    private void EnterRace(string kind)
    {
        if (!CanEnterRace) return;
        _enteredRaceKind = kind;
        if (UI.currentScreen is not HomeScreen) UI.ChangeScreen(UIScreenType.HomeScreen);
        World.RunUntil(() => UI is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: HomeScreen },
            600);
        if (UI.currentScreen is not HomeScreen homeScreen) return;
        if (kind == "event" && Game.instance.eventManager is { selectedTeamID: < 0 } eventManager
            && eventManager.GetEventChampionshipData() is { hasTeamSelect: true } data)
            eventManager.SelectTeam(eventManager.GetEventTeamData(data.teamIds[0])!, () => { });
        if (kind == "championship")
            World.Click(homeScreen.CareerRaceButton.Node);
        else
            UI.ChangeScreen(kind switch
            {
                "event" => UIScreenType.EventsScreen,
                "tournament" => UIScreenType.MastersEventScreen,
                "friends" => UIScreenType.CreateLobbyScreen,
                _ => UIScreenType.ExhibitionRaceScreen
            });
        var entryButtonText = Localisation.Localise(kind == "friends" ? Texts.OpenRoom : Texts.EnterRace);
        Node? entryButton = null;
        World.RunUntil(HasDialogOrEntryButton, 600);
        // Waits half a second, because a press right after the last one would count as a double click.
        World.RunFrames(15);
        // On the first visit, an explanation covers the page. It has
        // to be closed first, with one press for each of its parts.
        for (var pressesLeft = 8;
            pressesLeft > 0 && entryButton != null && Dialogs.Count == 0 && !World.CanClick(entryButton);
            pressesLeft--)
        {
            Click(FindMainButton());
            World.RunFrames(15);
        }
        if (entryButton != null && Dialogs.Count == 0) World.Click(entryButton);
        World.RunFrames(6);

        bool HasDialogOrEntryButton() => Dialogs.Any(dialog => dialog is not TalkingToPlayfabDialogBox)
            || (UI is { isChangingScreen: false, isScreenFadeActive: false }
                && (entryButton = ScreenContentReader.GetClickableControls(World)
                    .Find(control => ScreenContentReader.GetText(control.Node) == entryButtonText)?.Node) != null);
    }

    /// <summary>If the player is waiting for a race, skips the time until it begins.</summary>
    private void SkipToRaceStart()
    {
        if (State != EGameState.Frontend || !Game.instance.raceQueueManager.isInQueue) return;
        MoveClock(Game.instance.raceQueueManager.GetTimeToRace() - TimeSpan.FromSeconds(7));
        World.RunFrames(10 * 30);
    }

    /// <summary>Presses buttons until the race runs, then lets it run for some seconds.</summary>
    private void DriveRace(int seconds)
    {
        SkipToRaceStart();
        for (var left = 120; left > 0 && State > EGameState.Frontend && !IsRacing; left--)
        {
            Click(FindMainButton());
            World.RunFrames(24);
        }
        Wait(seconds);
    }

    /// <summary>Lets seconds pass. In a race, each frame is three times as long, because nobody watches it.</summary>
    private static void Wait(float seconds)
    {
        while (seconds > 0)
        {
            var frame = IsRacing ? 3 * FrameSeconds : FrameSeconds;
            World.RunFrame(frame);
            seconds -= frame;
        }
    }

    private static bool IsRacing => State is EGameState.MultiplayerRaceState or EGameState.LocalSimRaceState;

    private void RetireFromRace()
    {
        if (!IsReady || UI.currentScreen is not SessionHUD race) return;
        foreach (var button in new[]
            { race.MenuOptionsButton, race.optionsMenu.forfeitRaceButton, race.optionsMenu.confirmForfeitButton })
        {
            if (!World.RunUntil(() => World.CanClick(button.Node), 20)) return;
            Click(button.Node);
            World.RunFrames(4);
        }
    }

    private void Click(string path) => Click(ClickScriptRunner.FindControl(path));

    private void Click(Node? node)
    {
        if (node == null || !World.CanClick(node)) return;
        if (IsReady && UI.currentScreen is SessionHUD race && node == race.optionsMenu.confirmForfeitButton.Node)
            _raceChecker.MarkRaceAsGivenUp();
        World.Click(node);
        World.RunFrames(6);
    }

    // ---- Home ----

    /// <summary>
    /// The button that leads on from the page; null if there is none. In a friend's
    /// room, it is the toggle that tells the others that the player is ready.
    /// </summary>
    private static Node? FindMainButton() => ScreenContentReader.GetClickableControls(World).Find(control =>
        control.Node.Get<ButtonGraphic>()?.Kind == ButtonKind.Main
        || (IsReady && UI.currentScreen is LobbyScreen { readyToggle: { On: false } ready } && control == ready))?.Node;

    /// <summary>
    /// Presses buttons until the player is on the home screen and
    /// nothing more pops up there. Returns what went wrong, or null.
    /// </summary>
    private string? ReturnToHomeScreen(int maxFrames = MaxFramesToReachHome)
    {
        var framesOnHomeScreen = 0;
        var place = "";
        var lastChangeFrame = _frameCount;
        for (var from = _frameCount; _frameCount - from < maxFrames;)
        {
            World.RunFrame(IsRacing ? 3 * FrameSeconds : FrameSeconds);
            if (Fault != null) return Fault;
            if (CanEnterRace && UI is { isChangingScreen: false, currentScreen: HomeScreen }
                && Game.instance.popupNotificationQueue is { HasUnshownNotifications: false })
            {
                if (++framesOnHomeScreen > 90) return null;
                continue;
            }
            framesOnHomeScreen = 0;
            var now =
                $"{ScreenDescription} {(State >= EGameState.Frontend && Game.instance.sessionManager is { isSessionActive: true } session ? session.view.RaceProgress : 0)}";
            if (now != place)
            {
                place = now;
                lastChangeFrame = _frameCount;
            }
            else if (_frameCount - lastChangeFrame > MaxStuckFrames)
            {
                World.SavePng(Path.Combine(Path.GetTempPath(), $"undercut-stuck-{_seed}.png"));
                return
                    $"He is stuck: {ScreenDescription} {string.Join(" | ", ScreenContentReader.GetClickableControls(World).Select(control => ScreenContentReader.GetPath(control.Node)))}";
            }
            if (_frameCount % 20 == 0 && IsReady && !UI.isChangingScreen) PressButtonTowardsHomeScreen();
        }
        return $"There is no way home: {ScreenDescription}";
    }

    private void PressButtonTowardsHomeScreen()
    {
        var clickableControls = ScreenContentReader.GetClickableControls(World);
        if (Dialogs.Count > 0)
        {
            PressLeastUsedControl(clickableControls.Where(control => control.Node.IsAtOrBelow(Dialogs[^1].Node)));
            return;
        }
        switch (UI.currentScreen)
        {
            case SessionHUD { optionsMenu: { Node.Active: true } menu }:
                PressLeastUsedControl([menu.resumeButton, menu.cancelForfeitButton]);
                return;
            case SessionHUD:
                if (ShouldGiveUpRaces) RetireFromRace();
                return;
            case HomeScreen:
                PressLeastUsedControl(clickableControls.Where(control =>
                    ScreenContentReader.GetText(control.Node) is var text
                    && (text == Localisation.Localise(Texts.LeaveQueue)
                        || text == Localisation.Localise(Texts.LeaveLobby))));
                return;
            case PartsDecayScreen decayScreen when !decayScreen.continueButton.Interactable:
                PressLeastUsedControl(clickableControls.Where(control =>
                    control is Toggle { On: false } && control.Node.IsAtOrBelow(decayScreen.Node)));
                return;
        }
        var topBar = UI.navigationBars.GetTopBar(UI.navigationBars.GetActiveTopBar());
        if (State == EGameState.Frontend
            && clickableControls.Find(control =>
                    control == topBar?.homeButton || control == topBar?.lobbyCancelButton
                    || control == topBar?.backButton)
                is { } homeButton)
            PressLeastUsedControl([homeButton]);
        else if (FindMainButton() is { } on) PressLeastUsedControl([on.Get<Control>()!]);
    }

    private void PressLeastUsedControl(IEnumerable<Control> choices)
    {
        if (choices.Where(control => World.CanClick(control.Node))
                .MinBy(control => _pressCounts.GetValueOrDefault(ScreenContentReader.GetPath(control.Node))) is not
            { } control)
            return;
        var path = ScreenContentReader.GetPath(control.Node);
        _pressCounts[path] = _pressCounts.GetValueOrDefault(path) + 1;
        Click(control.Node);
    }

    public void RestoreConnections()
    {
        SetConnectionFault("good");
        _serverConnection.CareerServerConnection = ConnectionState.Good;
    }

    /// <summary>
    /// Returns the player to the home screen and restarts his game. Then checks that
    /// all his races have ended properly, and that he can enter another one.
    /// </summary>
    private string? End()
    {
        if (!World.RunUntil(() => _service.IsRunning, 120 * 30)) return "The service doesn't come back";
        World.RunFrames(10);
        _pressCounts.Clear();
        if (ReturnToHomeScreen() is { } fault) return fault;
        // Closes the game, and lets a match that the player has left go on
        // until it ends. The computer drives his cars meanwhile.
        CloseGame(isGameKilled: false);
        // Gives a race with friends 20 seconds to begin, before the loop below waits until the player's race has
        // ended. Such a race can begin although he has left the friends' room, if the message about that was lost.
        _service.Pass(TimeSpan.FromSeconds(20));
        for (var left = 600 * 30; _raceChecker.IsInMatch && left > 0; left--) _service.Step(FrameSeconds);
        Start();
        _pressCounts.Clear();
        if (ReturnToHomeScreen() is { } second) return second;
        World.RunUntil(() => Services.Current.BackendCallTracker is { Open: 0, mRequestQueue.Count: 0 }, 300);
        _raceChecker.CheckAllRaces();
        return Fault
            ?? (GameInvariants.FindDifferenceFromBackend() is { } difference
                ? $"The game differs from the service: {difference}"
                : null) ?? EnterAnotherRace();
    }

    /// <summary>Checks that another race can begin, whatever has happened before.</summary>
    private string? EnterAnotherRace()
    {
        // Nobody can enter in the last seconds before a start, so this may take several tries.
        for (var tryCount = 0; tryCount < 3 && !Game.instance.raceQueueManager.isInQueue; tryCount++)
        {
            EnterRace("exhibition");
            // Closes an open dialog only if the player hasn't entered
            // the race. Otherwise, the dialog counts down to the start.
            if (!World.RunUntil(() => Game.instance.raceQueueManager.isInQueue, 90) && Dialogs.Count > 0
                && ReturnToHomeScreen() is { } fault)
                return fault;
        }
        SkipToRaceStart();
        return World.RunUntil(() => State == EGameState.MultiplayerSetupState, 120 * 30)
            ? Fault
            : Fault ?? $"The next race doesn't begin: {ScreenDescription}";
    }

    // ---- Random steps ----

    public string Next(Random random)
    {
        if (CanJoinFriend && random.Next(4) > 0) return Friend!.RoomLink != null ? "link" : $"race {Friend.Queue}";
        var isConnectionBad = _serverConnection.CareerServerConnection != ConnectionState.Good
            || _serverConnection.Network is { LossShare: > 0 } or { IsHoldingDatagrams: true };
        switch (random.Next(isConnectionBad ? 60 : 140))
        {
            case < 4:
                return $"net {PickOne("held", "dead", "lossy", "moved", "moved")}";
            case < 11:
                return $"post {PickOne("Silent", "Uneven", "Uneven", "Deaf", "Patchy", "Patchy")}";
            case < 13:
                return $"{PickOne("close", "kill", "kill")} {random.Next(1, 60)}";
            case < 14:
                return $"away {PickOne("1", "2", "6", "12", "600")}";
            case < 15 when random.Next(2) == 0:
                return "elsewhere";
            case < 16:
                return $"down {PickOne("service", "power", "matches", "crash")} {random.Next(1, 40)}";
            case < 17 when random.Next(3) == 0:
                return "day";
            case < 24 when _serverConnection.CareerServerConnection != ConnectionState.Good:
                return "post Good";
            case < 30 when isConnectionBad:
                return "net good";
        }
        if (!IsReady || State == null) return $"wait {random.Next(1, 8)}";
        if (_roomLink.Length > 0 && random.Next(25) == 0) return "link";
        if (UI.currentScreen is CreateLobbyScreen && random.Next(3) > 0) return "wait 4";
        if (Dialogs is [.., RaceStartDialogBox] && random.Next(4) > 0) return $"drive {random.Next(5, 30)}";
        if (Dialogs is [.., var front])
            return random.Next(6) switch
            {
                0 => $"wait {random.Next(1, 30)}",
                < 4 when front is not (OfferDialogBox or FinanceDialogBox) => ChooseClick(control =>
                    control.Node.IsAtOrBelow(front.Node)) ?? "wait 2",
                _ => State == EGameState.Frontend ? "home" : "wait 3"
            };
        if (IsRacing) return random.Next(5) < 2 ? "retire" : $"wait {random.Next(2, 90)}";
        if (State != EGameState.Frontend)
            return random.Next(8) switch
            {
                0 => $"wait {random.Next(1, 15)}",
                1 => ChooseClick(control => ScreenContentReader.GetText(control.Node).Length > 0 && control is Button)
                    ?? "wait 3",
                < 5 => "on",
                _ => $"drive {random.Next(1, 30)}"
            };
        if (Game.instance.raceQueueManager.isInQueue)
            return random.Next(12) switch
            {
                0 => ChooseClick(control =>
                    ScreenContentReader.GetText(control.Node) == Localisation.Localise(Texts.LeaveQueue)) ?? "wait 1",
                1 => $"wait {random.Next(1, 20)}",
                2 => $"page {PickOne(VisitedPages)}",
                < 7 => "slot",
                _ => $"drive {random.Next(1, 30)}"
            };
        if (UI.currentScreen is LobbyScreen)
            return random.Next(10) switch
            {
                0 => "key Escape",
                1 => "home",
                2 => ChooseClick(control => control.Node.IsAtOrBelow(UI.currentScreen.Node)) ?? "wait 1",
                < 5 => $"wait {random.Next(1, 10)}",
                _ => "on"
            };
        if (UI.currentScreen is PostRaceRewardsScreen or PostRaceMaterialsScreen or PartsDecayScreen
            or LeaderboardScreen)
            return random.Next(6) switch
            {
                0 => "key Escape",
                1 => $"wait {random.Next(1, 20)}",
                2 => "home",
                _ => "on"
            };
        return random.Next(14) switch
        {
            0 => $"page {PickOne(VisitedPages)}", 1 => $"wait {random.Next(1, 10)}", 2 => "key Escape",
            _ => $"race {PickOne(WeightedRaceKinds)}"
        };

        string PickOne(params string[] choices) => choices[random.Next(choices.Length)];

        string? ChooseClick(Func<Control, bool> isSuitable) =>
            ScreenContentReader.GetClickableControls(World).FindAll(control => isSuitable(control)) is
                { Count: > 0 } clickableControls
                ? $"click {ScreenContentReader.GetPath(clickableControls[random.Next(clickableControls.Count)].Node)}"
                : null;
    }

    public void Dispose()
    {
        ActivateGame();
        _game.Dispose();
    }
}

public static partial class GameInvariants
{
    /// <summary>
    /// Finds a value of the career that differs between the game and the backend; null if there
    /// is none. Call when the player is on the home screen and no call to the backend is under way.
    /// </summary>
    public static string? FindDifferenceFromBackend() => FindCareerMismatchWithBackend(null!);
}
