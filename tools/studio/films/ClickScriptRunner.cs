using System.Collections.Concurrent;
using System.Globalization;
using System.Reflection;
using Backend;
using Career;

/// <summary>
/// Plays the game as a script says, and saves a picture after each step. Each line of the script is
/// one of the <see cref="KnownSteps"/>; # starts a comment. If the script is <c>-</c>, a developer types
/// the steps on the console. Each typed step gets a reply, and a wrong one doesn't end the program.
/// </summary>
/// <param name="first">
/// The game in which the script begins. A step of the script can start more games, which join this one.
/// </param>
/// <param name="window">The window that draws races. Without one, the pictures show only the interface.</param>
public sealed class ClickScriptRunner(
    World first,
    Action<string> open,
    string outputFolder,
    GameWindow? window = null,
    RunningGame? run = null)
{
    public ClickScriptRunner(StandaloneUserInterface run, string outputFolder) : this(run.World, run.Open, outputFolder)
    {
    }

    public ClickScriptRunner(RunningGame run, string outputFolder, GameWindow? window = null) : this(run.World,
        OpenPage, outputFolder, window, run)
    {
    }

    // Each game has its own thread. This is the world of the game whose thread runs the current step.
    private static World world => World.Current;

    private const int Timeout = 300, MaxBeginnerBotFrames = 30 * 3600 * 10, CareerTierCount = 7;
    private readonly HashSet<(World, string)> _alreadyReadDialogs = [];
    private readonly Dictionary<World, InvariantChecker> _checkersByGame = [];
    private int _stepNumber;

    private InvariantChecker? Checker => _checkersByGame.GetValueOrDefault(world);

    /// <summary>The first game, and the games that have joined it.</summary>
    public GameInstanceGroup Games { get; } = new(first);

    /// <returns>
    /// A message for the step that failed; empty if all steps succeeded. The script ends at the first failure.
    /// </returns>
    public List<string> Play(string script)
    {
        Directory.CreateDirectory(outputFolder);
        using var gameInstances = Games;
        var failures = new List<string>();
        var number = 0;
        var isTypedOnConsole = script == "-";
        foreach (var line in isTypedOnConsole ? ReadTypedLines() : File.ReadLines(script))
        {
            number++;
            if (line.Trim() is not { Length: > 0 } step || step[0] == '#') continue;
            var (game, _) = ParseGameNumberAndCommand(step);
            var failure = Step(step);
            var picture = Path.Combine(outputFolder, $"{++_stepNumber:000}-{GetFileName(step)}.png");
            Games.In(game, () => SaveScreenshot(picture));
            if (isTypedOnConsole) Console.WriteLine(failure ?? picture);
            if (isTypedOnConsole || failure == null) continue;
            failures.Add($"{Path.GetFileName(script)}:{number}: {step}: {failure}");
            break;
        }
        return failures;
    }

    private (int Game, string Deed) ParseGameNumberAndCommand(string step) =>
        step.Split(": ", 2) is [var number, var command] && int.TryParse(number, out var game) && game >= 1
        && game <= Games.Count
            ? (game, command)
            : (1, step);

    private IEnumerable<string> ReadTypedLines()
    {
        var lines = new BlockingCollection<string>();
        new Thread(() =>
            {
                while (Console.ReadLine() is { } line) lines.Add(line);
                lines.CompleteAdding();
            })
            { IsBackground = true, Name = "Typed lines" }.Start();
        // With a window, the game runs in real time, because other players may take part. So it runs on while
        // the developer types nothing. Without a window, the game stands still until the next line is typed.
        var hasWindow = Services.Current.HasGameWindow;
        while (!lines.IsCompleted)
            if (lines.TryTake(out var line, hasWindow ? 0 : 100))
                yield return line;
            else if (hasWindow || window is { HasReceivedQuitSignal: true }) world.RunFrames(1);
    }

    private void SaveScreenshot(string file)
    {
        if (window == null || !world.HasWindow)
        {
            world.SavePng(file);
            return;
        }
        window.Step(1 / 30f);
        window.SavePng(file);
    }

    /// <returns>
    /// The reason why the step failed, or a fault that the checks after the step have found; null if there is neither.
    /// </returns>
    public string? Step(string step)
    {
        var (game, command) = ParseGameNumberAndCommand(step);
        return Games.In(game, () =>
        {
            var failure = TryStep(command);
            // If the step closes messages, forget the rewards that the checker still expects
            // to see on a page. The step closes the messages too quickly for the checker to
            // read them, and it would report that the player was never told of the rewards.
            if (command is "alone" or "read" or "home" || command.StartsWith("home or ", StringComparison.Ordinal))
                Checker?.MoneyGainsNotShownOnScreen.Clear();
            return failure;
        }) ?? FindBrokenInvariant();
    }

    /// <summary>
    /// Checks every game that the step "watch" has been used for, because one player's action can
    /// cause a fault in another player's game. Returns the first fault; null if there is none.
    /// </summary>
    private string? FindBrokenInvariant()
    {
        for (var game = 1; game <= Games.Count; game++)
            if (Games.In(game, () => Checker?.FindViolation()) is { } fault)
                return Games.Count == 1 ? fault : $"Game {game}: {fault}";
        return null;
    }

    /// <summary>
    /// Runs a step. If the script names a page or number that doesn't exist,
    /// or there is no career yet, the step fails, but the program goes on.
    /// </summary>
    private string? TryStep(string step)
    {
        try
        {
            return RunStep(step);
        }
        catch (Exception mistake) when (mistake is not OperationCanceledException
            && (!Game.IsActive() || mistake is InvalidDataException or FormatException or OverflowException
                or ArgumentException or BackendException))
        {
            return mistake.Message;
        }
    }

    private static int Number(string text, int min, int max) =>
        int.Parse(text) is var number && number >= min && number <= max
            ? number
            : throw new InvalidDataException($"{text} is not between {min} and {max}.");

    private static string GetFileName(string step) =>
        string.Concat(step.Take(40).Select(c => char.IsLetterOrDigit(c) ? c : '-')).Trim('-');

    private string? RunStep(string step)
    {
        foreach (var knownStep in KnownSteps)
        {
            var patternWords = knownStep.Pattern.Split(' ');
            var typedWords = step.Split(' ', patternWords.Length,
                StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
            if (typedWords.Length == patternWords.Length
                && patternWords.Zip(typedWords).All(patternAndTypedWord =>
                    char.IsUpper(patternAndTypedWord.First[0])
                    || patternAndTypedWord.First == patternAndTypedWord.Second))
                return knownStep.Run(typedWords);
        }
        return
            $"These are the steps:\n{string.Join('\n', KnownSteps.Select(knownStep => $"{knownStep.Pattern,-24}{knownStep.Help}"))}";
    }

    /// <param name="Pattern">
    /// What to write in the script. Words in capitals stand for values. The last value takes the rest of the line.
    /// </param>
    /// <param name="Run">
    /// Runs the step with the words of the script's line. Returns the reason if the step fails; otherwise null.
    /// </param>
    private sealed record KnownStep(string Pattern, string Help, Func<string[], string?> Run)
    {
        public KnownStep(string pattern, string help, Action<string[]> action) : this(pattern, help, typedWords =>
        {
            action(typedWords);
            return null;
        })
        {
        }
    }

    /// <summary>All steps that a script can use. If a line matches several of them, the first one is run.</summary>
    private KnownStep[] KnownSteps => field ??=
    [
        new("open PAGE", "opens a screen directly", a => open(a[1])),
        new("click CONTROL",
            "clicks a control, found by its \"text\", its name in the code, or its path: /HomeScreen/Button#2 is the third one with that name",
            a => Click(a[1])),
        new("press CONTROL", "clicks a control even if the tutorial covers it", a => ClickControlEvenIfCovered(a[1])),
        new("focus CONTROL", "gives a control the keyboard focus", a =>
        {
            Engine.Input.FocusedControl =
                FindControl(a[1])?.Get<Control>() ?? throw new InvalidDataException(NotFoundMessage);
            world.RunFrames(12);
        }),
        new("key KEY", "presses a key, such as Escape", a =>
        {
            Checker?.RecordStateBeforePress(null);
            world.TapKey(Enum.Parse<Key>(a[1], true));
            world.RunFrames(12);
        }),
        new("type code", "types the room code from the link that was copied last", _ =>
        {
            world.Type(DeeplinkListener.ExtractRoomCode(Clipboard.Text));
            world.RunFrames(2);
        }),
        new("type TEXT", "types into the focused control", a =>
        {
            world.Type(Unquote(a[1]));
            world.RunFrames(2);
        }),
        new("scroll NOTCHES", "turns the mouse wheel", a =>
        {
            world.ScrollWheel(Number(a[1]));
            world.RunFrames(20);
        }),
        new("drag X Y X Y", "drags the pointer from one position to another",
            a =>
            {
                world.DragPointer(Number(a[1]), Number(a[2]), Number(a[3]), Number(a[4]));
                world.RunFrames(12);
            }),
        new("wait SECONDS", "lets the game run for this long", a => RunSeconds(a[1])),
        new("until WHAT", "waits until something is true; takes the same as expect",
            a => WaitUntilMet(a[1]) ? null : "did not happen in time"),
        new("expect fits", "checks that no text is cut off",
            _ => PageThumbnailSheet.FindCurrentPageFaults("").FirstOrDefault()),
        new("expect WHAT", "checks for a \"text\" or screen PAGE; with no \"text\", checks that it is absent",
            a => world.RunUntil(() => IsConditionMet(a[1]), 30) ? null : $"not true; the screen shows {Seen()}"),
        new("shot NAME", "only saves a picture, like every step", _ => { }),
        new("size WIDTH HEIGHT", "resizes the window", a =>
        {
            var findButtonCoveredAfterResize =
                Checker == null ? null : GameInvariants.CreateUnreachableButtonCheck(world);
            var width = Number(a[1], 320, 7680);
            var height = Number(a[2], 200, 4320);
            // If there is a window, resizes it instead of the game's world. The world alone wouldn't
            // keep its new size, because the window gives it the window's size before each picture.
            if (window != null && world.HasWindow)
                window.Resize(width, height);
            else
                world.Resize(width, height);
            world.RunFrames(12);
            Checker?.Race.ForgetOpenedDriverPanel();
            // Waits a moment before it reports a covered control,
            // because a control may be covered briefly after a resize.
            return world.RunUntil(() => findButtonCoveredAfterResize?.Invoke() == null, MaxFramesToWaitForControl)
                ? null
                : findButtonCoveredAfterResize!();
        }),
        new("away MINUTES", "minimises the game for this long", a => MinimiseFor(TimeSpan.FromMinutes(Number(a[1])))),
        new("at pass", "minimises it until two minutes before the season pass ends",
            _ => MinimiseFor(Game.instance.seasonPassManager.GetSeasonPassEndTimeSpan() - TimeSpan.FromMinutes(2))),
        new("at event NAME", "minimises it until the first morning of the next such event, such as Electric Series",
            a => MinimiseFor(GetTimeUntilWeeklyEvent(a[2]))),
        new("at DAY HOUR", "minimises it until this time on the server, such as Monday 01:00", a =>
        {
            var now = Services.Current.Clock.UtcNow;
            var then = now.Date.AddDays(((int)Enum.Parse<DayOfWeek>(a[1]) - (int)now.DayOfWeek + 7) % 7)
                + TimeSpan.Parse(a[2]);
            MinimiseFor((then > now ? then : then.AddDays(7)) - now);
        }),
        new("over", "moves the clock past the next countdown on the screen", _ => MoveClockPastCountdown("")),
        new("over day", "moves the clock past the start of the next day", _ => MoveClockPastCountdown("day")),
        new("over work",
            "starts work in the factory and moves the clock past the next notification, except those for presents",
            _ => MoveClockPastCountdown("work")),
        new("over COUNTDOWN", "moves the clock past this countdown, such as /StoreScreen/Timer",
            a => MoveClockPastCountdown(a[1])),
        new("outage begins", "the backend stops responding", _ => FaultyBackend.Break()),
        new("outage ends", "the backend responds again", _ => FaultyBackend.Repair()),
        new("outage SECONDS", "the backend doesn't respond for this long", a =>
        {
            FaultyBackend.Break();
            RunSeconds(a[1]);
            FaultyBackend.Repair();
        }),
        new("line TROUBLE SECONDS",
            "late: replies take this long; deaf: requests are carried out, but replies get lost; patchy: one request in three is lost; silent: requests fail after this long",
            a => FaultyBackend.Break(Enum.Parse<FaultyBackend.ConnectionFault>(a[1], true), Number(a[2]))),
        new("line good", "the backend responds at once", _ => FaultyBackend.Repair()),
        new("flag FLAG", "sets a flag in a race; Yellow acts like debris on the track",
            a => ShowFlag(Enum.Parse<RaceFlag>(a[1]))),
        new("trial RACE", "starts a race of the introduction: 0 is the scripted first one, 1 and 2 are guided", a =>
        {
            StartTutorialRace(Number(a[1], 0, 2));
            return world.RunUntil(() => UIManager.instance.currentScreen is not HomeScreen, Timeout)
                ? null
                : "does not begin";
        }),
        new("learned STEP", "restarts the game with the introduction finished up to this step, such as 26",
            a => EditCareerAndRestartGame(account =>
                account.Player.Set(PlayerDataKeys.CHECKPOINT_DATA_KEY, int.Parse(a[1])))),
        new("series SERIES", "restarts the game with the career in this series", a =>
            EditCareerAndRestartGame(account =>
            {
                account.CareerProgress.Series = Number(a[1], 0, CareerTierCount - 1);
                account.CareerProgress.Championship =
                    account.CareerProgress.ChampInterview = account.Series.Championships[0];
                account.CareerProgress.HasJoinedSeries = true;
                account.GiveUnlockedCards();
            })),
        new("tier TIER SEED", "the same, with money, staff and materials, and with some kind of trouble",
            a => MoveCareerToTier(Number(a[1], 1, CareerTierCount),
                account => SampleStrugglingCareer.SetUpStrugglingCareer(account, new(int.Parse(a[2]))))),
        new("tier TIER", "the same without trouble", a => MoveCareerToTier(Number(a[1], 1, CareerTierCount))),
        new("veteran", "the same in the top tier, with everything unlocked, bought and learnt",
            _ => MoveCareerToTier(CareerTierCount, SampleCompletedCareer.CompleteCareer)),
        new("play free", "plays the introduction to its end, by pressing what the game suggests",
            _ => Play(() => BeginnerBot.IsTutorialOver)),
        new("play races NUMBER", "plays on like this for this number of races", a =>
        {
            var last = (Game.IsActive() ? Game.instance.playerRank.numTotalRaces : 0) + int.Parse(a[2]);
            return Play(() =>
                Game.instance.playerRank.numTotalRaces >= last && UIManager.instance.currentScreen is HomeScreen);
        }),
        new("play series SERIES", "plays on like this until the team reaches this series",
            a => Play(() =>
                UIManager.instance.currentScreen is HomeScreen
                && Game.instance.player.playerChampionshipData.currentSeriesID >= int.Parse(a[2]))),
        new("survive", "plays the introduction, with the game killed once",
            _ => new BeginnerBot(world,
                    pageDescription => RepeatedGameKillTest.KillProcessOnce(outputFolder, pageDescription))
                .PlayUntil(() => BeginnerBot.IsTutorialOver, MaxBeginnerBotFrames)),
        new("read", "collects and closes all dialogs on the home screen, and checks that none comes twice",
            _ => CloseDialogsAndFindFault()),
        new("home", "finishes the current race, then presses on until the home screen",
            _ => ContinueToHomeScreen(world) ? null : NotFoundMessage),
        new("home or PAGE", "the same, but stops at this screen if it comes first",
            a => ContinueToHomeScreen(world, $"{FindScreen(a[2])}") ? null : NotFoundMessage),
        new("alone", "closes all news and messages in front of the screen",
            _ => CloseMessageDialogs(world) ? null : $"does not end; the screen shows {Seen()}"),
        new("race KIND", "enters an Exhibition, Championship, Event or Tournament race and waits for its start",
            a => EnterRace(Enum.Parse<GameModes>(a[1], true))),
        new("laps NUMBER", "sets the length of races on the game's own match server; use it before that server starts",
            a =>
            {
                var configureMatchServer = Services.Current.ConfigureMatchServer;
                var laps = Number(a[1], 1, QuickRace.MaxLaps);
                Services.Current.ConfigureMatchServer = options =>
                    (configureMatchServer?.Invoke(options) ?? options) with { LapCount = laps };
            }),
        new("network held", "holds back all traffic with the match server until the next network step",
            _ => Games.Network.IsHoldingDatagrams = true),
        new("network good", "removes delay and losses", _ => RunStep("network 0 0")),
        new("network SECONDS SHARE", "sets the delay and the share of lost packets, such as .15 .05",
            a =>
            {
                Games.Network.IsHoldingDatagrams = false;
                Games.Network.DelaySeconds = Number(a[1]);
                Games.Network.LossShare = Number(a[2]);
            }),
        new("join",
            "starts another game that plays with the first. \"2: home\" runs home in the second game, while the others continue",
            _ => Games.StartGameInstance()),
        new("link", "opens the room link that was copied last in any of the games", _ =>
        {
            DeeplinkListener.instance!.OnDeeplink(Clipboard.Text);
            world.RunFrames(12);
        }),
        new("elsewhere", "continues the career on another machine", _ => SimulateLoginOnOtherMachine()),
        new("restart", "restarts the game", _ => App.instance.RestartGame(false, true)),
        new("close", "closes the game and starts it again", _ => Close()),
        new("watch", "from now on, checks after each step everything that must always be true",
            _ => { _checkersByGame[world] = new(world, Games); }),
        new("anew", "redraws the screen and checks that it looks the same",
            _ => GameInvariants.FindPageChangeAfterRefresh(world)),
    ];

    private static string NotFoundMessage => $"not found; the screen shows {Seen()}";

    private static void RunSeconds(string seconds) => world.RunFrames((int)MathF.Ceiling(Number(seconds) * 30));

    /// <summary>Reads a number such as 1.5. With a comma, it is refused; otherwise, 1,5 would mean 15.</summary>
    private static float Number(string word) =>
        float.Parse(word, NumberStyles.Float, CultureInfo.InvariantCulture);

    private static TimeSpan GetTimeUntilWeeklyEvent(string name)
    {
        var now = Services.Current.Clock.UtcNow;
        var then = DayAndWeekCalculator.GetWeekStart(DayAndWeekCalculator.WeekIndex(now) + 1).AddDays(1).AddHours(6);
        while (FaultyBackend.Server.TitleData.GetEvent(then).data.name != name)
        {
            then = then.AddDays(7);
            if (then > now.AddYears(1)) throw new InvalidDataException($"There is no event {name}.");
        }
        return then - now;
    }

    private void MinimiseFor(TimeSpan time)
    {
        Games.RunInAllGames(() => world.Pause(true));
        world.RunFrames(3);
        Games.RunInAllGames(() => Services.Current.Clock.ShiftTime(time));
        Games.RunInAllGames(() => world.Pause(false));
        world.RunFrames(3);
    }

    private static void OpenPage(string page)
    {
        UIManager.instance.ChangeScreen(FindScreen(page));
        world.RunFrames(12);
    }

    private static UIScreenType FindScreen(string name) =>
        Enum.TryParse<UIScreenType>(name, out var screen) && Enum.IsDefined(screen)
            ? screen
            : throw new InvalidDataException($"There is no screen {name}.");

    private string? Close()
    {
        if (run == null || window != null) return "only a whole game without a window can be closed and opened again";
        var hadChecker = _checkersByGame.Remove(world);
        run.Restart();
        FrameDrivenClock.Start();
        if (!ContinueToHomeScreen(world)) return $"not on the home screen; the screen shows {Seen()}";
        if (hadChecker) _checkersByGame[world] = new(world, Games);
        return null;
    }

    /// <summary>
    /// Opens the career on another machine. The next call of this game to the backend then fails, so the game restarts.
    /// </summary>
    private string? SimulateLoginOnOtherMachine()
    {
        const string machineName = "elsewhere";
        var ticket = (string?)null;
        var isOtherMachineLinked = false;
        var hasReply = false;
        PlayFabUtils.SendRequest(new LinkIdentityRequest(machineName), _ => isOtherMachineLinked = true);
        if (!world.RunUntil(() => isOtherMachineLinked, Timeout)) return "the career can't be opened elsewhere";
        FaultyBackend.Server.HandleRequest(new LoginRequest(machineName), ref ticket);
        FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => account.Player[CurrencyType.Money] += 1_000);
        BackendClient.Send(server => server.Championship_HasRaceFeesToRefund(), _ => hasReply = true);
        PlayfabErrorDialogBox? errorDialog = null;
        world.RunUntil(
            () => hasReply || (errorDialog = UIManager.instance.dialogBoxManager.openDialogs
                .OfType<PlayfabErrorDialogBox>().FirstOrDefault()) != null, Timeout * 3);
        errorDialog?.OnContinueButton();
        world.RunFrames(30);
        Checker?.IgnoreChangesSinceLastStep();
        return null;
    }

    /// <summary>
    /// Moves the clock to just before something ends, so that it ends while the player looks at the page.
    /// </summary>
    private void MoveClockPastCountdown(string target)
    {
        var clock = Services.Current.Clock;
        var notifications = App.instance.notifications;
        var day = DayAndWeekCalculator.DayIndex(clock.UtcNow);
        if (target == "work" && Game.IsLoaded)
        {
            StartFactoryProject();
            notifications.PlanReminders();
        }
        IEnumerable<DateTime> endTimes = target switch
        {
            "day" => [DayAndWeekCalculator.GetDayStart(DayAndWeekCalculator.DayIndex(clock.UtcNow) + 1)],
            // Leaves out the reminder to collect money. It is due every few hours, so the clock
            // would nearly always be moved to this reminder, and not to the end of any work.
            "work" => notifications.PlannedReminders
                .Where(entry => entry.Id != AppNotifications.MONEY_TO_COLLET_3_HOURS)
                .Select(entry => entry.Reminder.Due),
            ['/', ..] => ScreenContentReader.FindNode(target)?.Get<UITextCountdown>() is { } countdown
                ? [countdown.targetTime]
                : [],
            _ => ScreenContentReader.GetCountdowns(shouldIncludeClosedPages: !ScreenContentReader.GetCountdowns().Any())
                .Select(countdown => countdown.targetTime),
        };
        var left = endTimes.Select(end => end - clock.UtcNow).Where(left => left > TimeSpan.Zero)
            .DefaultIfEmpty(TimeSpan.FromMinutes(1)).Min();
        var end = clock.UtcNow + left;
        // Moves the clock by one week at a time, and lets the game call
        // the backend in between. Otherwise, its login would expire.
        for (var week = TimeSpan.FromDays(7); end - clock.UtcNow > week; world.RunFrames(20 * 30))
            clock.ShiftTime(week);
        if (end - clock.UtcNow is var timeLeft && timeLeft > TimeSpan.FromSeconds(4))
            clock.ShiftTime(timeLeft - TimeSpan.FromSeconds(4));
        world.RunFrames(8 * 30);
        // If a new day has begun, waits 20 more seconds, because the game loads the new day's content a little later.
        if (DayAndWeekCalculator.DayIndex(clock.UtcNow) != day) world.RunFrames(20 * 30);
    }

    /// <summary>
    /// Starts a project in the factory and refreshes the current page. After
    /// that, the page changes only once more: when the project ends.
    /// </summary>
    private static void StartFactoryProject()
    {
        if (Game.instance.headquarters.projects.IsBuilding() || FaultyBackend.Current.IsFaulty) return;
        var headquartersJson = FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account => Json.Write(SampleStrugglingCareer.StartNextFactoryProject(account)));
        Game.instance.headquarters.Setup(Json.Read<HeadquartersData>(headquartersJson));
        UIManager.instance.RefreshCurrentPage();
        world.RunFrames(30);
    }

    /// <summary>Enters a race of this kind: pays the fee, and waits on the home screen until the race begins.</summary>
    private string? EnterRace(GameModes kind)
    {
        var (run, entered) = (Game.instance, false);
        if (!run.stateManager.IsInState(EGameState.Frontend)) return "another race is running";
        if (kind == GameModes.Championship)
            run.player.playerChampionshipData.raceIndex = run.raceQueueManager.nextRaceIndex;
        else
            EmbeddedMatchServer.Open();
        if (kind == GameModes.Event && run.eventManager is { selectedTeamID: < 0 } eventManager
            && eventManager.GetEventChampionshipData() is { hasTeamSelect: true } data)
            eventManager.SelectTeam(eventManager.GetEventTeamData(data.teamIds[0])!, () => { });
        run.raceQueueManager.PayForRace(kind, () =>
        {
            run.raceQueueManager.EnterRaceQueue(kind);
            entered = true;
        });
        // If the player has left a match, the game asks him first whether he wants to return to it.
        if (!world.RunUntil(
            () => (entered && !run.stateManager.IsInState(EGameState.Frontend)) || FindQuestion() != null, 600 * 30))
            return $"does not begin; the screen shows {Seen()}";
        if (FindQuestion() is { } question)
        {
            world.RunUntil(() => world.Click(question.continueButton!.Node), MaxFramesToWaitForControl);
            // Allows the home screen, too: the player stays there if the match has ended or goes on without him.
            if (!world.RunUntil(() =>
                    (Game.IsActive() && Game.instance.stateManager.currentState?.IsSimulation() == true)
                    || UIManager.instance.currentScreen is PostRaceRewardsScreen, 120 * 30)
                && UIManager.instance.currentScreen is not HomeScreen)
                return $"does not continue; the screen shows {Seen()}";
        }
        Checker?.IgnoreChangesSinceLastStep();
        return null;

        static GenericConfirmationDialogBox? FindQuestion() => UIManager.instance.dialogBoxManager?.openDialogs
            .OfType<GenericConfirmationDialogBox>().FirstOrDefault();
    }

    private string? CloseDialogsAndFindFault()
    {
        while (true)
        {
            // Goes to the home screen first, because the game may have restarted
            // after some time in the background, or may show a message as a page.
            if (!ContinueToHomeScreen(world)) return $"not on the home screen; the screen shows {Seen()}";
            var manager = UIManager.instance.dialogBoxManager;
            if (!world.RunUntil(
                () => manager.openDialogs is [.., not TalkingToPlayfabDialogBox] || UIManager.instance.isChangingScreen,
                90))
                return null;
            if (manager.openDialogs is not [.., not TalkingToPlayfabDialogBox]) continue;

            var dialog = manager.openDialogs[^1];
            world.RunFrames(45);
            var name = dialog.GetType().Name;
            var dialogText = GetText(dialog);
            SaveScreenshot(Path.Combine(outputFolder, $"{++_stepNumber:000}-{name}.png"));
            // Fails if a dialog opens a second time with the same text. Offers
            // may come again, and so may daily presents on another day.
            if (name != nameof(OpenAppBundleDialogBox)
                && !_alreadyReadDialogs.Add((world,
                    $"{name} {(dialog is DailyLoginDialogBox ? DayAndWeekCalculator.DayIndex(Services.Current.Clock.UtcNow) : dialogText)}")))
                return $"{name} came twice: {dialogText}";

            if (dialog is DailyLoginDialogBox dailyRewardDialog
                && Array.Find(dailyRewardDialog.days, day => day.today.Active) is { } today)
            {
                world.Click(today.button.Node);
                world.RunUntil(() => !today.today.Active, 300);
            }
            Close(world, dialog);
            // Waits until the dialog closes, or until its text has changed and its button is enabled. A changed text
            // alone isn't enough: while the dialog pays out a reward, its numbers change, but its button is disabled.
            if (!world.RunUntil(() => !manager.openDialogs.Contains(dialog)
                || !dialog.Node.Active
                || (dialog.continueButton is not { Interactable: false } && GetText(dialog) != dialogText), 600))
                return $"{name} does not close";
        }

        static string GetText(UIDialogBox dialog) =>
            string.Join(' ',
                dialog.Node.GetAllBelow<Label>(shouldIncludeInactive: false)
                    .Where(label => label.Get<UITextCountdown>() == null).Select(label => label.VisibleText));
    }

    /// <summary>
    /// Lets a <see cref="BeginnerBot"/> play, and saves a picture of everything that he sees for the first time.
    /// </summary>
    private string? Play(Func<bool> isFinished) => RunBeginnerBot(novice =>
        novice.PlayUntil(() => Game.IsActive() && isFinished(), MaxBeginnerBotFrames));

    private string? RunBeginnerBot(Func<BeginnerBot, string?> play)
    {
        var pictureNumber = 0;
        return play(new(world, pageDescription =>
        {
            Console.WriteLine(pageDescription);
            SaveScreenshot(Path.Combine(outputFolder,
                $"{_stepNumber + 1:000}-{++pictureNumber:000}-{GetFileName(pageDescription)}.png"));
        }));
    }

    internal static bool ContinueToHomeScreen(World world, string pageToStopAt = "")
    {
        var frame = 0;
        var reader = new BeginnerBot(world, static _ => { });
        return world.RunUntil(() =>
        {
            if (UIManager.instance is not { isChangingScreen: false, currentScreen: { } screen } ui) return false;
            if (screen is HomeScreen || ui.currentScreenName == pageToStopAt) return true;
            if (++frame % 30 != 0) return false;
            if (reader.FollowLesson()) return false;
            // Closes the dialog that covers the page, because the page doesn't continue until then.
            ui.dialogBoxManager?.openDialogs.LastOrDefault()?.OnAndroidBackButton();
            // Selects a worn part, because this page doesn't continue without one.
            if (screen is PartsDecayScreen parts)
            {
                if (parts.continueButton.Interactable)
                    parts.continueButton.Click();
                else if (screen.Node.GetAllBelow<UIRepairablePartStat>(shouldIncludeInactive: false)
                        .FirstOrDefault(stat => stat.toggle is { Interactable: true, On: false }) is { } wornPart)
                    wornPart.toggle.On = true;
            }
            else if (ui.navigationBars?.GetTopBar(ui.navigationBars.GetActiveTopBar()) is { } topBar)
            {
                // Stays on the page while the player waits for a race, so that the race begins.
                if (world.CanClick(topBar.homeButton.Node) && !Game.instance.raceQueueManager.isInQueue)
                    topBar.OnHomeButton();
                else
                    topBar.OnContinueButton();
            }
            return false;
        }, 60_000);
    }

    /// <summary>
    /// Closes messages until none has appeared for two seconds. Their number differs from day to day.
    /// </summary>
    internal static bool CloseMessageDialogs(World world)
    {
        var (frame, framesWithoutMessage) = (0, 0);
        return world.RunUntil(() =>
        {
            if (!Game.IsLoaded || UIManager.instance.currentScreen is not { } screen
                || screen is TitleLoadingScreen)
                framesWithoutMessage = 0;
            else if (UIManager.instance.dialogBoxManager?.openDialogs is not { Count: > 0 })
                return ++framesWithoutMessage > 60;
            framesWithoutMessage = 0;
            if (++frame % 20 == 0 && UIManager.instance.dialogBoxManager?.openDialogs is [.., var messageDialog])
                Close(world, messageDialog);
            return false;
        }, 3_000);
    }

    /// <summary>Closes a dialog with the Escape key or, if it doesn't react to that, with its only button.</summary>
    private static void Close(World world, UIDialogBox dialog)
    {
        if (Array.Exists(dialog.backButtons, button => button.Node.Active))
            world.TapKey(Key.Escape);
        else if (dialog.continueButton is { } button) world.Click(button.Node);
    }

    private static void EditCareerAndRestartGame(Action<ServerFunctionCall> change)
    {
        FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID, change);
        App.instance.RestartGame(false, true);
    }

    internal static void MoveCareerToTier(int tier, Action<ServerFunctionCall>? furtherChange = null) =>
        EditCareerAndRestartGame(account =>
        {
            // Clears the results, because otherwise a player who moves down
            // would already have completed all classes of the lower tier.
            account.CareerProgress.Results.Clear();
            account.CareerProgress.ChampionshipPoints.Clear();
            NewAccount.StartInSeries(account, tier - 1);
            foreach (var engine in account.Content.Cards.Engines.Where(engine =>
                !engine.IsCustom && account.CareerProgress.IsItemUnlocked(account.Content, engine)))
                account.GiveInventoryItem(engine.ID);
            SampleCareer.MarkNewsAsRead(account);
            account.Player[CurrencyType.Money] = 90_000;
            account.Player[CurrencyType.Tokens] = 900;
            account.Player[CurrencyType.InstantResearchTokens] = 5;
            Array.Fill(account.Materials.DevItems, 900);
            var level = account.Content.Championship(account.CareerProgress.Championship)!.AvgBrakesLevel;
            foreach (var department in account.Parts.PartBuilder) department.Level = level;
            foreach (var part in account.Parts.CarParts.GetAllParts())
                SampleHeadquarters.SetCarPartLevel(account, part, level);
            var headquarters = account.Headquarters;
            headquarters.HQLevel = 10;
            headquarters.StaffLevel = 20;
            headquarters.Engineer!.contractRaces = 8;
            headquarters.CompletedProjects = [.. account.Content.Projects.Projects.Select(project => project.id)];
            FactoryRules.RecalculateHeadquartersBonuses(account);
            furtherChange?.Invoke(account);
        });

    /// <summary>Starts one of the first three races, which belong to the tutorial.</summary>
    public static void StartTutorialRace(int race)
    {
        var game = Game.instance;
        game.tutorialManager.sessionTutorialId = race;
        if (race > 0)
        {
            // Marks the tutorial as unfinished, because the backend
            // refuses these races to a player who has finished it.
            FaultyBackend.Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
                account => account.Player.Set(PlayerDataKeys.TUTORIALS_FINISHED_FLAG, false));
            game.player.playerChampionshipData.raceIndex = 2 * (race - 1);
            game.tutorialManager.LoadTutorialRace();
            return;
        }
        TutorialSessionState.DoPreLoad();
        game.player.team.SetupTutorialTeam(true);
        App.instance.stateManager.LoadAssetsAndSetStates(AppState.StateType.Playing, EGameState.TutorialSessionState);
    }

    /// <summary>
    /// Shows a flag in the race at once. Otherwise, a script would have to wait for one, and most races have none.
    /// </summary>
    internal static void ShowFlag(RaceFlag flag)
    {
        var race = Game.instance.localSimManager.localSimulation.raceManager;
        if (race?.vehicleManager.safetyVehicle is not { } safetyCar)
            throw new InvalidDataException("No race is running on this machine.");
        var safetyCarDirector = race.sessionManager.raceDirector.safetyCarDirector;
        switch (flag)
        {
            case RaceFlag.Yellow:
                safetyCarDirector.SetState(SafetyCarDirector.State.DebrisOnTrack);
                break;
            case RaceFlag.VirtualSafetyCar:
                safetyCarDirector.SetState(SafetyCarDirector.State.VirtualSafetyCar_Active);
                break;
            case RaceFlag.SafetyCar:
                // Ends any debris phase before the safety car phase begins,
                // because ending it later could also end the safety car phase.
                safetyCarDirector.SetState(SafetyCarDirector.State.InActive);
                race.sessionManager.SetDesiredFlag(flag);
                safetyCar.SendOut();
                Game.instance.RunCoroutine(ShowGreenFlagAfterSafetyCar());
                break;
            default:
                race.sessionManager.SetDesiredFlag(flag);
                break;
        }

        // Shows the green flag when the safety car returns to the pits. Race control doesn't
        // do this here, because the script has sent out the safety car, not race control.
        IEnumerator<Wait> ShowGreenFlagAfterSafetyCar()
        {
            do
                yield return Wait.NextFrame;
            while (!safetyCar.IsEnding() && race.sessionManager.flag != RaceFlag.Chequered);
            if (race.sessionManager.flag == RaceFlag.SafetyCar) race.sessionManager.SetDesiredFlag(RaceFlag.Green);
        }
    }

    /// <summary>
    /// Runs frames until a condition of the step "expect" is true. Returns false if this takes more
    /// than some hundred frames or, with a window, more than ten minutes. With a window, the game
    /// also waits for other threads, which build 3D models, and very many frames can pass meanwhile.
    /// </summary>
    private bool WaitUntilMet(string condition)
    {
        var stopwatch = System.Diagnostics.Stopwatch.StartNew();
        do
            if (world.RunUntil(() => IsConditionMet(condition), Timeout * 3))
                return true;
        while (window != null && stopwatch.Elapsed.TotalSeconds < 600);
        return false;
    }

    /// <summary>
    /// For how many frames a step waits for a disabled control before it fails. The buttons
    /// that lead into a race are disabled for the last two seconds before its start.
    /// </summary>
    private const int MaxFramesToWaitForControl = 90;

    private string? ClickControlEvenIfCovered(string controlSelector)
    {
        Node? target = null;
        if (!world.RunUntil(() => (target = FindControl(controlSelector)) is { Active: true } && !IsDisabled(target),
            MaxFramesToWaitForControl))
            return target is { Active: true } ? Closed : NotFoundMessage;
        Checker?.RecordStateBeforePress(target!.Get<Control>());
        world.ClickEvenIfCovered(target!);
        world.RunFrames(14);
        return null;
    }

    private string? Click(string controlSelector)
    {
        Node? target = null;

        bool IsClickable(Node? node) => node != null && world.CanClick(node) && !IsDisabled(node);
        // If the control can't be clicked, looks for another one with the same
        // text, because a page and the dialog that covers it may both have one.
        if (!world.RunUntil(() => IsClickable(target = FindControl(controlSelector)), MaxFramesToWaitForControl)
            && FindByText(controlSelector).FirstOrDefault(IsClickable) is { } other)
            target = other;
        if (target == null)
            return FindLabels(controlSelector).Any() ? $"that is a text: click \"{controlSelector}\"" : NotFoundMessage;
        if (!IsClickable(target))
            return IsDisabled(target) ? Closed : "something covers this control; use \"press\" to click it anyway";
        Checker?.RecordStateBeforePress(target.Get<Control>());
        world.Click(target);
        if (Checker is { } checker)
            checker.RunFramesAfterPress();
        else
            world.RunFrames(14);
        return null;
    }

    private const string Closed = "this control is disabled";

    private static bool IsDisabled(Node target) => target.Get<Control>() is { AcceptsInput: false };

    private bool IsConditionMet(string condition)
    {
        if (condition.StartsWith("no ")) return !IsConditionMet(condition[3..]);
        if (condition.StartsWith("screen ")) return UIManager.instance.currentScreenName == condition[7..];
        return FindLabels(Unquote(condition)).Any();
    }

    private static string Unquote(string text) => text.Trim('"');

    private static IEnumerable<Label> FindLabels(string text) => ScreenContentReader.RootNodes.Reverse()
        .SelectMany(root => root.GetAllBelow<Label>(shouldIncludeInactive: false))
        .Where(label => ScreenContentReader.IsVisible(label.Node)
            && string.Equals(label.VisibleText, text, StringComparison.Ordinal));

    /// <summary>
    /// Finds the controls that show a text, which is given in quotes.
    /// If the text isn't on a control, finds the text itself.
    /// </summary>
    private static IEnumerable<Node> FindByText(string controlSelector) =>
        controlSelector.StartsWith('"')
            ? FindLabels(Unquote(controlSelector))
                .Select(label => label.Node.FindInSelfOrAncestors<Control>()?.Node ?? label.Node)
            : [];

    /// <summary>
    /// Finds a control by its path, by its text in quotes, or by the name of its field
    /// in the open lesson, dialog, screen or bar. Returns null if there is none.
    /// </summary>
    internal static Node? FindControl(string controlSelector)
    {
        if (controlSelector.StartsWith('/')) return ScreenContentReader.FindNode(controlSelector);
        if (controlSelector.StartsWith('"')) return FindByText(controlSelector).FirstOrDefault();
        var manager = UIManager.instance;
        var topBar = manager.navigationBars is { } navBars ? navBars.GetTopBar(navBars.GetActiveTopBar()) : null;
        foreach (var place in new Component?[]
            {
                BeginnerBot.CurrentLesson, manager.dialogBoxManager?.openDialogs.LastOrDefault(), manager.currentScreen,
                topBar
            })
            if (place != null && Field(place, controlSelector) is { } controlNode)
                return controlNode;
        return null;
    }

    private static Node? Field(object owner, string path)
    {
        const BindingFlags anyMember = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        var currentObject = owner;
        foreach (var part in path.Split('.'))
        {
            var name = part.Split('[')[0];
            currentObject = currentObject?.GetType().GetField(name, anyMember)?.GetValue(currentObject)
                ?? currentObject?.GetType().GetProperty(name, anyMember)?.GetValue(currentObject);
            if (currentObject is System.Collections.IList list && part.Contains('['))
                currentObject = list[int.Parse(part.Split('[', ']')[1])];
        }
        return currentObject as Node ?? (currentObject as Component)?.Node;
    }

    private static string Seen() => string.Join(", ",
        ScreenContentReader.VisibleLabels.Select(label => $"\"{label.VisibleText}\"").Distinct().Take(40));
}
