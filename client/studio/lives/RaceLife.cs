using Career;

/// <summary>
/// A player who goes from race to race while connections fail, and games and servers stop. Each of his
/// steps is a line of text, so that a list of steps can be repeated, also without those that don't matter.
/// </summary>
public sealed class RaceLife : IDisposable
{
    private const float Frame = 1 / 30f;

    /// <summary>In frames: how long the game may stand still on the way home, and how long the whole way may take.</summary>
    private const int Stuck = 90 * 30, LongestWay = 15 * 60 * 30;

    private static readonly string[] Kinds = ["championship", "championship", "exhibition", "exhibition", "event", "event", "tournament", "tournament", "friends", "friends", "friends"];
    private static readonly string[] Pages = [nameof(UIScreenType.HQScreen), nameof(UIScreenType.CalendarScreen), nameof(UIScreenType.RaceEventsScreen), nameof(UIScreenType.CreateLobbyScreen), nameof(UIScreenType.GarageScreen)];

    private readonly string _folder;
    private readonly int _number, _seed;
    private readonly StagedService _service;
    private readonly Line _line;
    private readonly RaceLedger _ledger;
    private readonly List<string> _errors = [];
    private readonly Dictionary<string, int> _pressed = [];
    private GameRun _game = null!;
    private Services _run = null!;
    private string _link = "", _kind = "";
    private (string What, int Since) _wrong;
    private int _frames;
    private float _idle;
    private bool _isIdle;

    /// <param name="number">The player's number, counted from 0.</param>
    public RaceLife(StagedService service, string folder, int seed, int number)
    {
        (_service, _folder, _seed, _number) = (service, folder, seed + number, number);
        _line = service.LineOf(number);
        _ledger = new(_service, _line);
        Start();
    }

    private string Elsewhere => $"another-machine-{_number}";

    /// <summary>Whether the player gives up the races that he is in when he goes home.</summary>
    private bool GivesUp => (_seed >> _number) % 2 == 0;

    private static World World => World.Current;
    private static UIManager UI => UIManager.instance;
    private static bool IsReady => UIManager.InstanceExists && UI is { isReady: true, currentScreen: not null, dialogBoxManager: not null };
    private static IReadOnlyList<UIDialogBox> Dialogs => UI.dialogBoxManager.openDialogs;
    private static EGameState? State => Game.IsActiveAndComplete() && App.instance.stateManager.currentState is PlayingAppState ? Game.instance.stateManager.currentState?.type : null;

    public string Where => $"{(IsReady ? $"{UI.currentScreenName} {InvariantChecker.Names(Dialogs)}" : "")} {App.instance.stateManager.currentStateType} {State}";

    /// <summary>Brings the player's new career to where it can enter every kind of race, and closes the game.</summary>
    public void Prepare()
    {
        if (ComeHome() is { } fault) throw new InvalidDataException(fault);
        var isLinked = false;
        PlayFabUtils.SendRequest(new LinkIdentityRequest(Elsewhere), _ => isLinked = true);
        World.RunUntil(() => isLinked);
        Film.GoToTier(5, call => Backend.RewardFunctions.GiveMembership(call, "viptoken_infinite", "ZC", null));
        World.RunFrames(60);
        if (ComeHome() is { } second) throw new InvalidDataException(second);
        Leave(isKilled: false);
    }

    private void Start()
    {
        _game = new(new() { Profile = Path.Combine(_folder, $"game-{_number}"), Seed = _seed, Language = "English", IsSeasoned = true, Connect = () => _service.Connect(_line), ClockAhead = _service.Now - new GameClock().GetUtcNow() });
        _run = Services.Current;
        _run.Clock.Hold(_service.Now);
        Log.Received += line =>
        {
            if (line.Level >= LogLevel.Error) _errors.Add(line.Text);
        };
        _game.World.Pace = seconds =>
        {
            if (!_isIdle) _service.Step(seconds);
            (Services.Current.SharedServer, Services.Current.SharedMatches) = (_service.Careers, _service.Matches);
            Follow();
            return seconds;
        };
        _game.World.FrameEnded += See;
    }

    /// <summary>Makes this player's game the one that runs on this thread.</summary>
    public void Act() => (World.Current, Services.Current) = (_game.World, _run);

    /// <summary>Runs the player's game while another player acts.</summary>
    public void Idle(float seconds)
    {
        Act();
        var frame = IsRacing ? 3 * Frame : Frame;
        if ((_idle += seconds) < frame - .001f) return;
        (_idle, _isIdle) = (0, true);
        World.Frame(frame);
        _isIdle = false;
    }

    /// <summary>Sets the game's clock to the service's time.</summary>
    private void Follow() => Services.Current.Clock.Move(_service.Now - Services.Current.Clock.GetUtcNow());

    private void Leave(bool isKilled)
    {
        _ledger.CutOff();
        if (!isKilled)
        {
            _game.World.Quit();
            _game.World.RunUntil(() => _game.World.ClosingWork.TrueForAll(ended => ended()), 60);
        }
        _game.Dispose();
    }

    private void See()
    {
        _frames++;
        _ledger.Id = MultiplayerClient.instance.data.mPlayfabPlayerID is { Length: > 0 } id ? id : _ledger.Id;
        _ledger.See();
        if (IsReady && UI.currentScreen is LobbyScreen { lobbyCode.Text: { Length: > 0 } code }) _link = ShareWrapper.LobbyLink(DeeplinkListener.LinkPrefix, code, PlayFabUtils.GetClientFullVersion());
        Queue = State == EGameState.Frontend && Game.instance.raceQueueManager.isInQueue ? _kind : null;
        Room = State == EGameState.Frontend && PlayWithFriends.IsPlayerInLobby() ? _link : null;
        if (_frames % 15 == 0) Compare();
    }

    /// <summary>Checks that the race on screen is the one in which the service has the player. For some seconds, they may differ.</summary>
    private void Compare()
    {
        var what = "";
        if (_service.IsUp && _line is { Post: Post.Good, Network.IsTroubled: false } && State is >= EGameState.MultiplayerSetupState and < EGameState.MultiplayerRaceEndState)
        {
            var seen = Game.instance.sessionManager.GetMatchUniqueIDString();
            if (_ledger.Races.Find(race => race.Match == seen) is { HasLeft: true }) what = "He is back in a race that he has given up";
            else if (_ledger.Open?.Match != seen) what = $"He seems to be in a race, and is in {(_ledger.Open == null ? "none" : "another one")}";
        }
        if (what != _wrong.What) _wrong = (what, _frames);
        else if (what.Length > 0 && _frames - _wrong.Since > 45 * 30) _errors.Add($"{what}: {Where}");
    }

    public string Told => string.Join(", ", _ledger.Races);
    public IEnumerable<string> Matches => _ledger.Races.Select(race => race.Match).Where(match => match.Length > 0).Distinct();

    /// <summary>An error of the game, a race that didn't end properly, or a complaint of the service; null if nothing is wrong.</summary>
    public string? Fault => _errors.FirstOrDefault() ?? _ledger.Fault ?? _service.Notes.Find(note => note.Contains("unexpected error") || note.Contains("couldn't be started") || note.Contains("couldn't be finished"));

    // ---- Steps ----

    /// <returns>What went wrong; null if nothing did.</returns>
    public string? Do(string step)
    {
        var words = step.Split(' ', 3);
        int Number(int at) => int.Parse(words[at]);
        switch (words[0])
        {
            case "wait": Wait(Number(1)); break;
            case "click": Click(step[6..]); break;
            case "key": World.TapKey(Enum.Parse<Key>(words[1])); World.RunFrames(6); break;
            case "race": Enter(words[1]); break;
            case "page": if (IsFree) UI.ChangeScreen(Enum.Parse<UIScreenType>(words[1])); World.RunFrames(15); break;
            case "on": Click(GoOn()); break;
            case "home": ComeHome(20 * 30); break;
            case "retire": Retire(); break;
            case "slot": GoToSlot(); break;
            case "drive": Drive(Number(1)); break;
            case "link": DeeplinkListener.instance?.OnDeeplink(Friend?.Room ?? _link); World.RunFrames(12); break;
            case "away": Sleep(TimeSpan.FromMinutes(Number(1))); break;
            case "day": MoveClock(Calendar.DayStart(Calendar.DayIndex(_service.Now.UtcDateTime) + 1) - _service.Now.UtcDateTime - TimeSpan.FromSeconds(3)); World.RunFrames(6 * 30); break;
            case "close" or "kill": Leave(words[0] == "kill"); _service.Pass(TimeSpan.FromSeconds(Number(1))); Start(); break;
            case "restart": App.instance.RestartGame(false, true); World.RunFrames(6); break;
            case "elsewhere": PlayElsewhere(); break;
            case "net": Spoil(words[1]); break;
            case "post": _line.Post = Enum.Parse<Post>(words[1]); break;
            case "down": _ledger.CutOff(); Friend?._ledger.CutOff(); _service.GoDown(words[1] is "service" or "power", words[1] is "power" or "crash", Number(2)); World.RunFrames(6); break;
            case "shot": World.SavePng(words[1]); break;
            case "end": return End();
            default: throw new InvalidDataException(step);
        }
        return Fault;
    }

    /// <summary>The other player; null while there is none.</summary>
    public RaceLife? Friend { get; set; }

    /// <summary>The kind of race for which the player waits; null if he waits for none.</summary>
    public string? Queue { get; private set; }

    /// <summary>The link to the room that the player is in; null if he is in none.</summary>
    public string? Room { get; private set; }

    /// <summary>Whether the other player waits for a race or in a room, and this one could join him.</summary>
    public bool CanFollow => IsFree && (Friend?.Queue ?? Friend?.Room) != null;

    private static bool IsFree => IsReady && State == EGameState.Frontend && Dialogs.Count == 0 && UI.canChangeScreen && !PlayWithFriends.IsPlayerInLobby() && !Game.instance.raceQueueManager.isInQueue;

    private void Spoil(string how)
    {
        var network = _line.Network;
        if (how == "moved") network.MovePlayers();
        else (network.IsHeld, network.Delay, network.Loss) = how switch { "held" => (true, 0, 0), "dead" => (false, 0, 1), "lossy" => (false, .2, .3), _ => (false, 0d, 0d) };
    }

    /// <summary>Lets time pass for the service, without frames of the game.</summary>
    private void MoveClock(TimeSpan time)
    {
        if (time > TimeSpan.Zero) _service.Pass(time);
        Follow();
    }

    private void Sleep(TimeSpan time)
    {
        World.Pause(true);
        World.RunFrames(2);
        MoveClock(time);
        World.Pause(false);
        World.RunFrames(3);
    }

    private void PlayElsewhere()
    {
        _ledger.CutOff();
        string? ticket = null;
        _service.Careers?.Handle(new LoginRequest(Elsewhere), ref ticket);
    }

    /// <summary>Opens the page for this kind of race, and presses the button that enters it.</summary>
    private void Enter(string kind)
    {
        if (!IsFree) return;
        _kind = kind;
        if (UI.currentScreen is not HomeScreen) UI.ChangeScreen(UIScreenType.HomeScreen);
        World.RunUntil(() => UI is { isChangingScreen: false, isScreenFadeActive: false, currentScreen: HomeScreen }, 600);
        if (UI.currentScreen is not HomeScreen home) return;
        if (kind == "event" && Game.instance.eventManager is { selectedTeamID: < 0 } seats && seats.GetEventChampionshipData() is { hasTeamSelect: true } data)
            seats.SelectTeam(seats.GetEventTeamData(data.teamIds[0])!, () => { });
        if (kind == "championship") World.Click(home.CareerRaceButton.Node);
        else UI.ChangeScreen(kind switch { "event" => UIScreenType.EventsScreen, "tournament" => UIScreenType.MastersEventScreen, "friends" => UIScreenType.CreateLobbyScreen, _ => UIScreenType.ExhibitionRaceScreen });
        var words = Localisation.Localise(kind == "friends" ? Texts.OpenRoom : Texts.EnterRace);
        Node? door = null;
        World.RunUntil(HasDoor, 600);
        // A press right after the last one would count as a double click.
        World.RunFrames(15);
        // On the first visit, an explanation covers the page. It has to be closed first, with one press for each of its parts.
        for (var presses = 8; presses > 0 && door != null && Dialogs.Count == 0 && !World.CanClick(door); presses--)
        {
            Click(GoOn());
            World.RunFrames(15);
        }
        if (door != null && Dialogs.Count == 0) World.Click(door);
        World.RunFrames(6);

        bool HasDoor() => Dialogs.Any(dialog => dialog is not TalkingToPlayfabDialogBox)
            || UI is { isChangingScreen: false, isScreenFadeActive: false } && (door = ScreenInspector.Controls(World).Find(control => ScreenInspector.TextOf(control.Node) == words)?.Node) != null;
    }

    /// <summary>If the player is waiting for a race, skips the time until it begins.</summary>
    private void GoToSlot()
    {
        if (State != EGameState.Frontend || !Game.instance.raceQueueManager.isInQueue) return;
        MoveClock(Game.instance.raceQueueManager.GetTimeToRace() - TimeSpan.FromSeconds(7));
        World.RunFrames(10 * 30);
    }

    /// <summary>Presses buttons until the race runs, then lets it run for some seconds.</summary>
    private void Drive(int seconds)
    {
        GoToSlot();
        for (var left = 120; left > 0 && State > EGameState.Frontend && !IsRacing; left--)
        {
            Click(GoOn());
            World.RunFrames(24);
        }
        Wait(seconds);
    }

    /// <summary>Lets seconds pass. In a race, each frame is three times as long, because nobody watches it.</summary>
    private static void Wait(float seconds)
    {
        while (seconds > 0)
        {
            var frame = IsRacing ? 3 * Frame : Frame;
            World.Frame(frame);
            seconds -= frame;
        }
    }

    private static bool IsRacing => State is EGameState.MultiplayerRaceState or EGameState.LocalSimRaceState;

    private void Retire()
    {
        if (!IsReady || UI.currentScreen is not SessionHUD race) return;
        foreach (var button in new[] { race.MenuOptionsButton, race.optionsMenu.forfeitRaceButton, race.optionsMenu.confirmForfeitButton })
        {
            if (!World.RunUntil(() => World.CanClick(button.Node), 20)) return;
            Click(button.Node);
            World.RunFrames(4);
        }
    }

    private void Click(string path) => Click(Film.Find(path));

    private void Click(Node? node)
    {
        if (node == null || !World.CanClick(node)) return;
        if (IsReady && UI.currentScreen is SessionHUD race && node == race.optionsMenu.confirmForfeitButton.Node) _ledger.Retire();
        World.Click(node);
        World.RunFrames(6);
    }

    // ---- Home ----

    /// <summary>The main button of the page, in a friend's room the one that says that the player is ready; null if there is none.</summary>
    private static Node? GoOn() => ScreenInspector.Controls(World).Find(control => control.Node.Get<ButtonFace>()?.Kind == ButtonKind.Main
        || IsReady && UI.currentScreen is LobbyScreen { readyToggle: { On: false } ready } && control == ready)?.Node;

    /// <summary>Presses buttons until the player is on the home screen and nothing more pops up there. Returns what went wrong, or null.</summary>
    private string? ComeHome(int timeout = LongestWay)
    {
        var (quiet, place, since) = (0, "", _frames);
        for (var from = _frames; _frames - from < timeout;)
        {
            World.Frame(IsRacing ? 3 * Frame : Frame);
            if (Fault != null) return Fault;
            if (IsFree && UI is { isChangingScreen: false, currentScreen: HomeScreen } && Game.instance.popupNotificationQueue is { HasUnshownNotifications: false })
            {
                if (++quiet > 90) return null;
                continue;
            }
            quiet = 0;
            var now = $"{Where} {(State >= EGameState.Frontend && Game.instance.sessionManager is { isSessionActive: true } session ? session.view.Progress : 0)}";
            if (now != place) (place, since) = (now, _frames);
            else if (_frames - since > Stuck)
            {
                World.SavePng(Path.Combine(Path.GetTempPath(), $"undercut-stuck-{_seed}.png"));
                return $"He is stuck: {Where} {string.Join(" | ", ScreenInspector.Controls(World).Select(control => ScreenInspector.PathOf(control.Node)))}";
            }
            if (_frames % 20 == 0 && IsReady && !UI.isChangingScreen) PressHome();
        }
        return $"There is no way home: {Where}";
    }

    private void PressHome()
    {
        var open = ScreenInspector.Controls(World);
        if (Dialogs.Count > 0)
        {
            Press(open.Where(control => control.Node.IsBelow(Dialogs[^1].Node)));
            return;
        }
        switch (UI.currentScreen)
        {
            case SessionHUD { optionsMenu: { Node.Active: true } menu }: Press([menu.resumeButton, menu.cancelForfeitButton]); return;
            case SessionHUD:
                if (GivesUp) Retire();
                return;
            case HomeScreen: Press(open.Where(control => ScreenInspector.TextOf(control.Node) is var text && (text == Localisation.Localise(Texts.LeaveQueue) || text == Localisation.Localise(Texts.LeaveLobby)))); return;
            case PartsDecayScreen worn when !worn.continueButton.Interactable: Press(open.Where(control => control is Toggle { On: false } && control.Node.IsBelow(worn.Node))); return;
        }
        var bar = UI.navigationBars.GetTopBar(UI.navigationBars.GetActiveTopBar());
        if (State == EGameState.Frontend && open.Find(control => control == bar?.homeButton || control == bar?.lobbyCancelButton || control == bar?.backButton) is { } door) Press([door]);
        else if (GoOn() is { } on) Press([on.Get<Control>()!]);
    }

    private void Press(IEnumerable<Control> choice)
    {
        if (choice.Where(control => World.CanClick(control.Node)).MinBy(control => _pressed.GetValueOrDefault(ScreenInspector.PathOf(control.Node))) is not { } control) return;
        var path = ScreenInspector.PathOf(control.Node);
        _pressed[path] = _pressed.GetValueOrDefault(path) + 1;
        Click(control.Node);
    }

    public void Repair()
    {
        Spoil("good");
        _line.Post = Post.Good;
    }

    /// <summary>
    /// Brings the player home, starts his game once more,
    /// and checks that all races have ended properly and that another one can begin.
    /// </summary>
    private string? End()
    {
        if (!World.RunUntil(() => _service.IsUp, 120 * 30)) return "The service doesn't come back";
        World.RunFrames(10);
        _pressed.Clear();
        if (ComeHome() is { } fault) return fault;
        // If the player has left a match, the computer still drives it to its end.
        Leave(isKilled: false);
        for (var left = 600 * 30; _ledger.IsInMatch && left > 0; left--) _service.Step(Frame);
        Start();
        _pressed.Clear();
        if (ComeHome() is { } second) return second;
        World.RunUntil(() => Services.Current.BackendCalls is { Open: 0, mRequestQueue.Count: 0 }, 300);
        _ledger.Settle();
        return Fault ?? (Invariants.Unlike() is { } unlike ? $"The game differs from the service: {unlike}" : null) ?? RaceOnceMore();
    }

    /// <summary>Checks that another race can begin, whatever has happened before.</summary>
    private string? RaceOnceMore()
    {
        // Nobody can enter in the last seconds before a start, so this may take several tries.
        for (var tries = 0; tries < 3 && !Game.instance.raceQueueManager.isInQueue; tries++)
        {
            Enter("exhibition");
            // Once he has entered, the dialog that is open counts down to the start.
            if (!World.RunUntil(() => Game.instance.raceQueueManager.isInQueue, 90) && Dialogs.Count > 0 && ComeHome() is { } fault) return fault;
        }
        GoToSlot();
        return World.RunUntil(() => State == EGameState.MultiplayerSetupState, 120 * 30) ? Fault : Fault ?? $"The next race doesn't begin: {Where}";
    }

    // ---- Random steps ----

    public string Next(Random dice)
    {
        if (CanFollow && dice.Next(4) > 0) return Friend!.Room != null ? "link" : $"race {Friend.Queue}";
        var isBad = _line.Post != Post.Good || _line.Network is { Loss: > 0 } or { IsHeld: true };
        switch (dice.Next(isBad ? 45 : 90))
        {
            case < 4: return $"net {Pick("held", "dead", "lossy", "moved", "moved")}";
            case < 11: return $"post {Pick("Silent", "Uneven", "Uneven", "Deaf", "Patchy", "Patchy")}";
            case < 13: return $"{Pick("close", "kill", "kill")} {dice.Next(1, 60)}";
            case < 14: return $"away {Pick("1", "2", "6", "12", "600")}";
            case < 15 when dice.Next(2) == 0: return "elsewhere";
            case < 16: return $"down {Pick("service", "power", "matches", "crash")} {dice.Next(1, 40)}";
            case < 17 when dice.Next(3) == 0: return "day";
            case < 24 when _line.Post != Post.Good: return "post Good";
            case < 30 when isBad: return "net good";
        }
        if (!IsReady || State == null) return $"wait {dice.Next(1, 8)}";
        if (_link.Length > 0 && dice.Next(25) == 0) return "link";
        if (Dialogs is [.., RaceStartDialogBox] && dice.Next(4) > 0) return $"drive {dice.Next(5, 30)}";
        if (Dialogs is [.., var front])
            return dice.Next(6) switch { 0 => $"wait {dice.Next(1, 30)}", < 4 when front is not (OfferDialogBox or FinanceDialogBox) => Any(control => control.Node.IsBelow(front.Node)) ?? "wait 2", _ => State == EGameState.Frontend ? "home" : "wait 3" };
        if (IsRacing) return dice.Next(5) < 2 ? "retire" : $"wait {dice.Next(2, 90)}";
        if (State != EGameState.Frontend)
            return dice.Next(8) switch { 0 => $"wait {dice.Next(1, 15)}", 1 => Any(control => ScreenInspector.TextOf(control.Node).Length > 0 && control is Button) ?? "wait 3", < 5 => "on", _ => $"drive {dice.Next(1, 30)}" };
        if (Game.instance.raceQueueManager.isInQueue)
            return dice.Next(12) switch { 0 => Any(control => ScreenInspector.TextOf(control.Node) == Localisation.Localise(Texts.LeaveQueue)) ?? "wait 1", 1 => $"wait {dice.Next(1, 20)}", 2 => $"page {Pick(Pages)}", < 7 => "slot", _ => $"drive {dice.Next(1, 30)}" };
        if (UI.currentScreen is LobbyScreen or PostRaceRewardsScreen or PostRaceMaterialsScreen or PartsDecayScreen or LeaderboardScreen) return dice.Next(6) switch { 0 => "key Escape", 1 => $"wait {dice.Next(1, 20)}", 2 => "home", _ => "on" };
        return dice.Next(14) switch { 0 => $"page {Pick(Pages)}", 1 => $"wait {dice.Next(1, 10)}", 2 => "key Escape", _ => $"race {Pick(Kinds)}" };

        string Pick(params string[] choice) => choice[dice.Next(choice.Length)];
        string? Any(Func<Control, bool> fits) => ScreenInspector.Controls(World).FindAll(control => fits(control)) is { Count: > 0 } open ? $"click {ScreenInspector.PathOf(open[dice.Next(open.Count)].Node)}" : null;
    }

    public void Dispose()
    {
        Act();
        _game.Dispose();
    }
}

public static partial class Invariants
{
    /// <summary>
    /// A value of the career that differs between game and service; null if
    /// there is none. Call when the player is at home and no call is under way.
    /// </summary>
    public static string? Unlike() => Differing(null!);
}
