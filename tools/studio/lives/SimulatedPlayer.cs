using Career;

/// <summary>
/// A simulated player who does everything that he can do with his account, in friends' rooms and in races, while
/// connections fail, and games and servers stop. Each of his steps is a line of text. So the steps can be
/// repeated to reproduce a fault, and reduced to those that cause it.
/// </summary>
public sealed partial class SimulatedPlayer : IDisposable
{
    private const float FrameSeconds = 1 / 30f;

    private readonly string _gameProfilesFolder;
    private readonly int _playerNumber, _seed;

    /// <summary>Which of the prepared careers the player has.</summary>
    private readonly int _careerNumber;
    private readonly SimulatedServers _service;
    private readonly SimulatedPlayerConnections _serverConnection;

    /// <summary>All players of this run, this one included.</summary>
    private readonly IReadOnlyList<SimulatedPlayer> _players;

    /// <summary>The races of each career that this player has opened, by the career's ID.</summary>
    private readonly Dictionary<string, EnteredRaceChecker> _raceCheckers = [];
    private readonly RaceOrderChecker _orderChecker;
    private readonly List<string> _errors = [];
    private readonly Dictionary<string, int> _pressCounts = [];
    private RunningGame _game = null!;
    private Services _services = null!;
    private string _careerId = "", _lastRoomLink = "", _enteredRaceKind = "";
    private int _frameCount;
    private float _secondsSinceLastFrame;
    private bool _isOtherPlayersTurn, _mustKeepConnectionsGood;

    /// <param name="players">All players of this run. This one is about to be added at the end.</param>
    public SimulatedPlayer(SimulatedServers service, string folder, int seed, IReadOnlyList<SimulatedPlayer> players)
    {
        _players = players;
        _playerNumber = players.Count;
        _careerNumber = (seed / SimulatedPlayerGroup.MaxPlayerCount + _playerNumber)
            % SimulatedPlayerGroup.MaxPlayerCount;
        _service = service;
        _gameProfilesFolder = folder;
        _seed = seed + _playerNumber;
        _serverConnection = service.GetPlayerConnections(_playerNumber);
        _orderChecker = new(_service, _serverConnection.Network);
        _serverConnection.CareerMayHaveChanged += CheckCall;
        Start();
    }

    private string OtherMachineId => $"another-machine-{_careerNumber}";

    /// <summary>
    /// Whether the player gives up a running race to return to the home screen. Otherwise, he waits until it has ended.
    /// </summary>
    private bool ShouldGiveUpRaces => (_seed >> _playerNumber) % 2 == 0;

    private static World World => World.Current;
    private static UIManager UI => UIManager.instance;
    private static bool IsReady => UIManager.InstanceExists
        && UI is { isReady: true, currentScreen: not null, dialogBoxManager: not null };
    private static IReadOnlyList<UIDialogBox> Dialogs =>
        UIManager.InstanceExists && UI.dialogBoxManager is { } dialogs ? dialogs.openDialogs : [];

    /// <summary>Null while no game is loaded.</summary>
    private static EGameState? State => Game.IsLoaded && App.instance.stateManager.currentState is PlayingAppState
        ? Game.instance.stateManager.currentState?.type
        : null;

    public string ScreenDescription =>
        $"{(IsReady ? $"{UI.currentScreenName} {InvariantChecker.GetDialogNames(Dialogs)}" : "")} {App.instance.stateManager.currentStateType} {State}";

    /// <summary>
    /// Brings the player's new career to where it can enter every kind of race and buy everything, and closes the game.
    /// </summary>
    public void Prepare()
    {
        if (ReturnToHomeScreen() is { } fault) throw new InvalidDataException(fault);
        var isSecondComputerLinkedToAccount = false;
        PlayFabUtils.SendRequest(new LinkIdentityRequest(OtherMachineId), _ => isSecondComputerLinkedToAccount = true);
        World.RunUntil(() => isSecondComputerLinkedToAccount);
        ClickScriptRunner.MoveCareerToTier(_careerNumber < 2 ? 5 : 7, account =>
        {
            SampleStrugglingCareer.SetUpStrugglingCareer(account, new(_careerNumber));
            foreach (var driver in account.CurrentTeam.Drivers)
                account.Driver(driver.ItemId).State.ContractRaceCount = 4;
            for (var type = CurrencyType.Money; type < CurrencyType.Count; type++) account.Player[type] = 1_000_000;
            Array.Fill(account.Materials.DevItems, 100_000);
            Backend.VipMemberships.GiveVipMembership(account, "viptoken_infinite", "ZC", null);
        });
        World.RunFrames(60);
        if (ReturnToHomeScreen() is { } second) throw new InvalidDataException(second);
        CloseGame(isGameKilled: false);
    }

    private void Start()
    {
        _game = new(new()
        {
            Profile = Path.Combine(_gameProfilesFolder, $"game-{_careerNumber}"),
            RandomSeed = _seed,
            Language = "English",
            ShouldNewTeamSkipFirstSeries = true,
            CreateBackend = () => _service.Connect(_serverConnection),
            OffsetFromSystemClock = _service.Now - new GameClock().GetUtcNow()
        });
        _services = Services.Current;
        _services.SignIn = new SignInOfferedWithoutWindow();
        _services.Clock.Hold(_service.Now);
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) _errors.Add(line.Text);
        };
        _game.World.FrameLengthAdjuster = seconds =>
        {
            if (!_isOtherPlayersTurn) _service.Step(seconds);
            SharedServers.Current.CareerServer = _service.CareerServer;
            SharedServers.Current.MatchServerHub = _service.MatchServerHub;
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
        CurrentRaceChecker?.MarkRaceAsInterrupted();
        if (!isGameKilled)
        {
            _game.World.Quit();
            _game.World.RunUntil(() => _game.World.ReadyToQuitChecks.TrueForAll(isReadyToQuit => isReadyToQuit()), 60);
        }
        _game.Dispose();
        _serverConnection.ForgetUndeliveredCalls();
    }

    private void OnFrameEnded()
    {
        _frameCount++;
        if (MultiplayerClient.instance.data.mPlayfabPlayerID is { Length: > 0 } careerId) _careerId = careerId;
        if (_careerId.Length > 0 && CurrentRaceChecker == null)
            _raceCheckers[_careerId] = new(_service, _serverConnection, _careerId);
        CurrentRaceChecker?.RecordShownResults();
        RecordShownCareerAndKey();
        Queue = State == EGameState.Frontend && Game.instance.raceQueueManager.isInQueue ? _enteredRaceKind : null;
        RoomLink = State == EGameState.Frontend && PlayWithFriends.IsPlayerInLobby()
            && PlayWithFriends.instance.dataManager.GetUniqueCode() is { Length: > 0 } code
                ? ShareWrapper.CreateLobbyLink(DeeplinkListener.LinkPrefix, code, PlayFabUtils.GetClientFullVersion())
                : null;
        _lastRoomLink = RoomLink ?? _lastRoomLink;
        IsRoomOnScreen = RoomLink != null && Dialogs.Count == 0 && UI.currentScreen is LobbyScreen;
        if (_frameCount % 15 != 0) return;
        _orderChecker.Update(_careerId, (_service.Now - DateTimeOffset.UnixEpoch).TotalSeconds);
        CheckScreen();
    }

    /// <summary>Checks the races of the career that is open; null until the first login.</summary>
    private EnteredRaceChecker? CurrentRaceChecker => _raceCheckers.GetValueOrDefault(_careerId);

    public IEnumerable<EnteredRaceChecker.EnteredRace> Races => _raceCheckers.Values.SelectMany(career => career.Races);
    public string RaceSummary => string.Join(", ", Races);

    /// <summary>
    /// An error of the game, a race that didn't end properly, an order that a car
    /// didn't follow, or an error in the servers' log; null if nothing is wrong.
    /// </summary>
    public string? Fault => _errors.FirstOrDefault()
        ?? _raceCheckers.Values.Select(career => career.Fault).FirstOrDefault(fault => fault != null)
        ?? _orderChecker.Fault
        ?? _serverConnection.Payments.Fault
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
            case "spend":
                Spend(Number(1));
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
            case "enter":
                EnterRaceWithTrouble(words[1]);
                break;
            case "order":
                _orderChecker.GiveOrder(Number(1), step.Split(' ')[2..]);
                World.RunFrames(3);
                break;
            case "link":
                if (Number(1) <= _players.Count && _players[Number(1) - 1]._lastRoomLink is { Length: > 0 } link)
                    DeeplinkListener.instance?.OnDeeplink(link);
                World.RunFrames(12);
                break;
            case "room":
                ChangeRoom(words[1], words.Length > 2 ? Number(2) : 0);
                break;
            case "account":
                UseAccount(words[1], words.Length > 2 ? Number(2) : 0);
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
                ChangeCareerServerConnection(Enum.Parse<ConnectionState>(words[1]), words.Length > 2 ? Number(2) : 0);
                break;
            case "down":
                foreach (var player in _players) player.CurrentRaceChecker?.MarkRaceAsInterrupted();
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

    /// <summary>The kind of race for which the player waits; null if he waits for none.</summary>
    private string? Queue { get; set; }

    /// <summary>Whether the match server has a race for the player's current career.</summary>
    public bool IsInMatch => _service.MatchServerHub?.GetPlayerLocation(_careerId).Race != null;

    /// <summary>The link to the room that the player is in; null if he is in none.</summary>
    public string? RoomLink { get; private set; }

    /// <summary>Whether the player looks at his room. He can also visit other pages while he is in it.</summary>
    public bool IsRoomOnScreen { get; private set; }

    /// <summary>Another player who waits for a race or in a room, if this one could join him; otherwise null.</summary>
    public SimulatedPlayer? JoinablePlayer => CanEnterRace
        ? _players.FirstOrDefault(player => player != this && (player.Queue ?? player.RoomLink) != null)
        : null;

    private static bool CanEnterRace => IsReady && State == EGameState.Frontend && Dialogs.Count == 0
        && UI.canChangeScreen
        && !PlayWithFriends.IsPlayerInLobby() && !Game.instance.raceQueueManager.isInQueue;

    /// <param name="delaySeconds">Seconds until the change, so that it can come in the middle of a later step.</param>
    private void ChangeCareerServerConnection(ConnectionState state, int delaySeconds)
    {
        if (delaySeconds == 0)
            _serverConnection.CareerServerConnection = state;
        else
            _service.RunAfter(delaySeconds, () =>
            {
                if (!_mustKeepConnectionsGood) _serverConnection.CareerServerConnection = state;
            });
    }

    private void SetConnectionFault(string faultName)
    {
        var network = _serverConnection.Network;
        if (faultName == "moved")
        {
            network.ChangePlayerPorts();
            return;
        }
        (network.IsHoldingDatagrams, network.DelaySeconds, network.LossShare) = faultName switch
        {
            "held" => (true, 0, 0),
            "dead" => (false, 0, 1),
            "lossy" => (false, .2, .3),
            "slow" => (false, 1.5, .1),
            _ => (false, 0d, 0d)
        };
        network.UploadQueueSeconds = faultName == "upload" ? 5 : 0;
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
        _lastOutageTime = _service.Now;
        World.RunFrames(3);
    }

    private void PlayOnOtherMachine()
    {
        CurrentRaceChecker?.MarkRaceAsInterrupted();
        string? ticket = null;
        _service.CareerServer?.HandleRequest(new LoginRequest(OtherMachineId), ref ticket);
        // Buys something there, so that this machine doesn't know how much money is left.
        var purchase = ServerRequestBuilder.FromCall(server =>
            server.DevItems_PurchaseDevItem(new() { DevItem = 1, Amount = 1 }));
        _service.CareerServer?.HandleRequest(purchase.ToRequest(), ref ticket);
    }

    private void Click(string path) => Click(ClickScriptRunner.FindControl(path));

    private void Click(Node? node)
    {
        if (node == null || !World.CanClick(node)) return;
        if (IsReady && UI.currentScreen is SessionHUD race && node == race.optionsMenu.confirmForfeitButton.Node)
            CurrentRaceChecker?.MarkRaceAsGivenUp();
        if (Dialogs is [.., ConnectionStatusDialogBox notice] && node == notice.leaveRaceButton.Node)
            CurrentRaceChecker?.MarkRaceAsLeft();
        // The player may have changed something in his room.
        _hostChoice = default;
        _serverConnection.Payments.RecordPress();
        World.Click(node);
        World.RunFrames(6);
    }

    /// <summary>Makes both connections good until the player's life ends.</summary>
    public void KeepConnectionsGood()
    {
        _mustKeepConnectionsGood = true;
        RestoreConnections();
    }

    public void RestoreConnections()
    {
        SetConnectionFault("good");
        _serverConnection.CareerServerConnection = ConnectionState.Good;
    }

    /// <summary>Enters an exhibition race, and checks that it begins.</summary>
    public string? StartExhibitionRace()
    {
        // A dialog tells the player if he first has to renew a contract or to replace a banned strategy.
        if (!UIHomeScreenRaceButton.IsTeamReady()) return Fault;
        // Nobody can enter in the last seconds before a start, so this may take several tries.
        for (var tryCount = 0; tryCount < 3 && !Game.instance.raceQueueManager.isInQueue; tryCount++)
        {
            EnterRace("exhibition");
            // The player has spent so much that he can't pay the entry fee. The game says so.
            if (World.RunUntil(() => Dialogs is [.., MoneyDialogBox], 10)) return Fault;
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

    /// <summary>
    /// Returns the player to the home screen and restarts his game. Then checks that all his
    /// races have ended properly, and that nothing is lost that he has done with his account.
    /// </summary>
    private string? End()
    {
        if (!World.RunUntil(() => _service.IsRunning, 120 * 30)) return "The service doesn't come back";
        World.RunFrames(10);
        if (ReturnHomeAndCheckCareer() is { } fault) return fault;
        var careerId = _careerId;
        // Closes the game, and lets a match that the player has left go on
        // until it ends. The computer drives his cars meanwhile.
        CloseGame(isGameKilled: false);
        // Gives a race with friends 20 seconds to begin, before the loop below waits until the player's race has
        // ended. Such a race can begin although he has left the friends' room, if the message about that was lost.
        _service.Pass(TimeSpan.FromSeconds(20));
        for (var left = 600 * 30; CurrentRaceChecker!.IsInMatch && left > 0; left--) _service.Step(FrameSeconds);
        Start();
        if (ReturnHomeAndCheckCareer() is { } second) return second;
        if (_careerId != careerId) return "After a restart, another team is open";
        CurrentRaceChecker.CheckAllRaces();
        return Fault ?? FindLostCareer();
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
    public static string? FindDifferenceFromBackend() =>
        FindCareerMismatchWithBackend(null!) ?? FindWrongMoneyInNavigationBars(null!);
}
