/// <summary>What the game can be asked to do when it starts.</summary>
public static class CommandLine
{
    /// <summary>
    /// Several of the words that Run understands aren't listed here, such as --bench-race, --remind
    /// and what only a service takes. Whoever adds a case to Run has to add its line here by hand.
    /// </summary>
    private const string Help = """
        ./play                              the game
        ./play --join                       a second game on this machine: its team races against the first game's
        ./play --race 4 --laps 5 --weather rain      straight into a race at a circuit (0 to 23, or its name); dry, rain or any
        ./play LINK                         into a friend's room, by the link that the room copies
        ./play --until HomeScreen           starts without a window, ends once that screen stands, and says how long it took
        ./play --gallery                    every component in every state, live
        ./play --shot NAME FILE.png         one screen or dialog with sample data
        ./play --contact-sheet FILE.png     every screen and dialog
        ./play --film SCRIPT DIR            clicks, waits and expectations on pages with sample data; a picture per step
        ./play --film-game SCRIPT DIR       the same in the whole game, from its start, with a new career or that of --profile; "away 6" leaves it for six minutes; SCRIPT can be "-": what you type
        ./play --reminders                  what the desktop would tell if the game were closed now, and when
        ./play --survive DIR                a newcomer's first steps, with the game killed at each of them
        ./play --paddock 100                what people write and ask in a career of so many races
        ./play --winners                    pictures of the teams that won the last tournament

        --founded                  a new career begins at home, without the first steps; whatever runs without a window does so anyway,
        --newcomer                 unless it is told to begin with them

        --size 1280x720   --language German   --seed 1   --profile DIR   --clock +1d
        --listen FILE.wav          writes what would be heard and prints what commentary and radio say (with --until or --film-game)
        --trace-boot               tells what each part of the start waits for
        --trace-match              tells after a match what went over the line to its server
        --trace-events             tells which usage events leave the game, once they may
        --watch-pause              complains of whatever changes in the career while the game is minimised
        --live                     films in real time, for matches with other games
        --seasoned                 a new team begins in the second series
        --join=DIR                 joins the game with that profile
        --backend ADDRESS          plays on a service that others share; ./serve prints its address
        --serve                    is such a service, without a window; --serve --help lists what it can be told
        --published DIR            bundles and configuration that came out after the game (tools/bundles)
        """;

    /// <summary>
    /// Works in two passes: the first loop takes out each option with its value and leaves the
    /// other words in order in a list, then the second switch matches that list as a whole. So
    /// options may stand anywhere, even between a command and its arguments: "--until --seed 3
    /// HomeScreen" still matches as "--until HomeScreen". The cases here return 0 for success, 1
    /// when something didn't come about or a check found faults, and 2 for a command line that
    /// can't be understood; WithWindow adds 3 for a game that can't run.
    /// </summary>
    public static int Run(string[] args)
    {
        // The seed stays null unless it is given, because the two kinds of run treat that
        // differently: pages with sample data fall back to 1, while the game is handed the null.
        var (width, height, language, seed, profile) = (1280, 720, (string?)null, (int?)null, (string?)null);
        var (ahead, isSized) = (TimeSpan.Zero, false);
        var (published, heard) = ((string?)null, (string?)null);
        var (race, laps, weather) = ((string?)null, 5, QuickRaceWeather.Any);
        var backend = (string?)null;
        var (neighbour, isSeasoned, isLive) = ((string?)null, false, false);
        // Null means that nobody asked for either, and StartGame decides by the kind of run.
        var firstSteps = (bool?)null;
        var service = new ServeOptions();
        var command = new List<string>();
        // Declared outside the try block because the error message below needs to know how far
        // reading came.
        var at = 0;
        try
        {
            // Each case that takes a value moves on to it with ++at, so that the loop's own step
            // then goes past the value. A missing value runs off the end of the array, which the
            // handler below turns into a message.
            for (; at < args.Length; at++)
            {
                switch (args[at])
                {
                    case "--size" when args[++at].Split('x') is [var w, var h]: (width, height, isSized) = (int.Parse(w), int.Parse(h), true); break;
                    case "--language":
                        language = args[++at];
                        // Ignores upper and lower case. The second check is needed because
                        // TryParse also accepts numbers, and names of languages that the game may
                        // not have.
                        if (Enum.TryParse<DeviceLanguage>(language, true, out var known) && Localisation.IsValidLanguage(known)) break;
                        Console.Error.WriteLine($"The game doesn't speak {language}. It speaks {string.Join(", ", Localisation.supportedLanguages)}.");
                        return 2;
                    case "--seed": seed = int.Parse(args[++at]); break;
                    case "--profile": profile = args[++at]; break;
                    // ReadTime takes the last character as the unit, where whatever is neither d
                    // nor h counts as minutes, and multiplies it by the number before: "+90m"
                    // becomes 90 times one minute, an hour and a half.
                    case "--clock": ahead = ReadTime(args[++at]); break;
                    // The result of Parse isn't kept, as the game gets the text itself. The call
                    // lets an address that can't be read end here, with a message, instead of
                    // after the game has started.
                    case "--backend": backend = args[++at]; Backend.ServiceAddress.Parse(backend); break;
                    case "--join": neighbour = RunOptions.UsualProfile; break;
                    case var join when join.StartsWith("--join="): neighbour = join["--join=".Length..]; break;
                    case "--seasoned": isSeasoned = true; break;
                    case "--live": isLive = true; break;
                    // Services that were set up earlier are started with the port right behind.
                    case "--serve" when at + 1 < args.Length && ushort.TryParse(args[at + 1], out var port):
                        // Only a number from 0 to 65535 right behind --serve gets here. With
                        // "--serve 70000" both words end up in the command, which is then refused
                        // as something that a service can't be told.
                        service = service with { Port = port };
                        // Adds the word --serve itself and leaves the index at the port, which the
                        // loop then steps over.
                        command.Add(args[at++]);
                        break;
                    case "--port": service = service with { Port = ushort.Parse(args[++at]) }; break;
                    case "--public": service = service with { Host = args[++at] }; break;
                    case "--certificate": service = service with { Certificate = args[++at] }; break;
                    // Paths are made absolute while the options are read, so that they don't
                    // depend on the working directory later on.
                    case "--backup": service = service with { Backup = Path.GetFullPath(args[++at]) }; break;
                    case "--restore": service = service with { Restore = Path.GetFullPath(args[++at]) }; break;
                    case "--database": service = service with { Database = args[++at] }; break;
                    case "--founded": firstSteps = false; break;
                    case "--newcomer": firstSteps = true; break;
                    // The switches for traces are static and are set while reading, so they are on
                    // before any run is created, whichever command follows.
                    case "--trace-boot": BootTrace.Enabled = true; break;
                    case "--trace-match": TrafficLogger.Enabled = true; break;
                    case "--watch-pause": CVN.Utils.SaveMonitor.Enabled = true; break;
                    case "--trace-events": TallyhornLogger.Enabled = true; break;
                    case "--published": published = Path.GetFullPath(args[++at]); break;
                    case "--listen": heard = Path.GetFullPath(args[++at]); break;
                    case "--race": race = args[++at]; break;
                    // Numbers out of range are moved to the nearest limit instead of being
                    // refused: "--laps 0" drives one lap.
                    case "--laps": laps = Math.Clamp(int.Parse(args[++at]), 1, QuickRace.MostLaps); break;
                    case "--weather": weather = Enum.Parse<QuickRaceWeather>(args[++at], true); break;
                    // Unknown options land here, too. They are only refused when no pattern of the
                    // second switch fits.
                    default: command.Add(args[at]); break;
                }
            }
        }
        catch (Exception error) when (error is FormatException or OverflowException or ArgumentException or IndexOutOfRangeException)
        {
            // If the index is still within the array, the value was there but couldn't be read:
            // "--seed x" gives "--seed does not take x." If it is past the end, the last word was
            // an option without its value: "--seed" alone gives "--seed needs a value."
            Console.Error.WriteLine(at < args.Length ? $"{args[at - 1]} does not take {args[at]}." : $"{args[^1]} needs a value.");
            return 2;
        }

        // Both local functions read the variables when they are called, not here. That is why some
        // commands below can still fill in a profile before they start the game.
        InterfaceRun Start() => new(width, height, language, seed ?? 1, profile);
        // A game that joins another one gets the second profile unless one was named, so that the
        // two don't share a career. Since && binds tighter than ??, the whole chain behind ?? is
        // the default for the first steps: they are shown only with a window, without a race or a
        // neighbour, and not to a seasoned team.
        GameRun StartGame(bool hasWindow = false) => new(new() { HasWindow = hasWindow, Width = width, Height = height, Language = language, Seed = seed, Profile = profile ?? (neighbour == null ? null : RunOptions.SecondProfile), ClockAhead = ahead, Published = published, Backend = backend, Neighbour = neighbour, IsSeasoned = isSeasoned, FirstSteps = firstSteps ?? hasWindow && race == null && neighbour == null && !isSeasoned });

        switch (command)
        {
            // The condition holds for the empty list as well, which is the plain start of the
            // game. A single word that isn't a link, like "--gallery", fails it and goes on to the
            // cases below.
            case [] or [_] when command.TrueForAll(word => word.StartsWith(DeeplinkListener.LinkPrefix, StringComparison.Ordinal)):
                return WithWindow(isSized, () => StartGame(true), run => run.World, run =>
                {
                    foreach (var link in command) DeeplinkListener.instance?.OnDeeplink(link);
                    if (race != null) run.RaceAtOnce(QuickRace.At(race, laps, weather));
                });
            case ["--gallery"]:
                return WithWindow(isSized, () => new InterfaceRun(width, height, language, seed ?? 1, profile, live: true), run => run.World, _ => Gallery.Open(tabs: true));
            case ["--until", var screen]:
                using (var run = StartGame())
                {
                    // Starts after the game was created, so the seconds of work that are printed
                    // don't include that.
                    var watch = System.Diagnostics.Stopwatch.StartNew();
                    if (race != null) run.RaceAtOnce(QuickRace.At(race, laps, weather));
                    // Has to listen before the game runs on, or the beginning would be missing
                    // from the recording.
                    var listener = heard == null ? null : Listener.Start();
                    // Waiting gets a far higher limit with a race, 900 instead of 60, because the
                    // screen may only come after it.
                    var stands = run.Until(screen, race == null ? 60 : 900);
                    listener?.Save(heard!);
                    // The invariant culture keeps the decimal point the same on every machine.
                    Console.WriteLine(stands
                        ? string.Create(System.Globalization.CultureInfo.InvariantCulture, $"{screen} after {Clock.Time:0.0} s, {Clock.Time - App.instance.stateManager.GetState<BootAppState>()!.ShownWaits:0.0} s beside what is meant to be read; {watch.Elapsed.TotalSeconds:0.0} s of work")
                        : $"{screen} does not open; there is {UIManager.instance.currentScreenName}.");
                    return stands ? 0 : 1;
                }
            case ["--bench-race", .. var circuits]:
                return RaceBenchmark.Run(circuits);
            // Must stand before the general case for --shot, which would match these names, too.
            // These pictures need no InterfaceRun.
            case ["--shot", var name, var file] when RacePictures.IsPicture(name):
                RacePictures.Save(name, file, width, height);
                return 0;
            case ["--shot", var name, var file]:
                SampleFactory.IsBusy = true;
                using (var run = Start())
                {
                    run.Open(name);
                    run.World.SavePng(file);
                }
                return 0;
            case ["--contact-sheet", var file]:
                SampleFactory.IsBusy = true;
                using (var run = Start())
                {
                    var pages = ContactSheet.Open(run);
                    // The sheet is saved before the complaints decide the exit code, so there is a
                    // picture to look at even when the command fails.
                    ContactSheet.Save(file, pages);
                    foreach (var complaint in pages.SelectMany(page => page.Complaints)) Console.WriteLine(complaint);
                    return pages.Any(page => page.Complaints.Count > 0) ? 1 : 0;
                }
            case ["--film", var script, var folder]:
                using (var run = Start())
                {
                    var failures = new Film(run, folder).Play(script);
                    failures.ForEach(Console.Error.WriteLine);
                    return failures.Count == 0 ? 0 : 1;
                }
            case ["--film-game", var script, var folder]:
                // Films press and pay for whatever they like: never in the player's own career.
                profile ??= Directory.CreateTempSubdirectory("undercut-").FullName;
                // A live film starts the game as if it had a window, so its new career begins with
                // the first steps unless something else rules them out.
                using (var run = StartGame(isLive))
                {
                    // Either one acts on the running game's world or clock, so it has to come
                    // after StartGame. Normally time passes with the frames, but other players'
                    // games wouldn't keep up with that, so live films run in real time.
                    if (isLive) RealTime.Start();
                    else FilmClock.Start();
                    if (race != null) run.RaceAtOnce(QuickRace.At(race, laps, weather), alone: false);
                    // Without a display the film plays with no window at all. As it is declared
                    // after the run, the window is disposed before the world that it shows.
                    using var window = Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 } ? GameWindow.Open(run.World, "Undercut", hidden: true) : null;
                    var listener = heard == null ? null : Listener.Start();
                    var failures = new Film(run.World, screen => UIManager.instance.ChangeScreen(Enum.Parse<UIScreenType>(screen)), folder, window).Play(script);
                    listener?.Save(heard!);
                    failures.ForEach(Console.Error.WriteLine);
                    return failures.Count == 0 ? 0 : 1;
                }
            case ["--reminders"]:
                using (var run = StartGame())
                {
                    // The career has to be open before anything can be planned for it; if the home
                    // screen doesn't come, nothing is printed.
                    if (!run.Until(nameof(UIScreenType.HomeScreen))) return 1;
                    App.instance.notifications.Plan();
                    foreach (var (_, reminder) in App.instance.notifications.Scheduled) Console.WriteLine($"{reminder.Due:yyyy-MM-dd HH:mm:ss}  {reminder.Text}");
                    return 0;
                }
            case ["--winners"]:
                using (var run = StartGame())
                {
                    if (!run.Until(nameof(UIScreenType.HomeScreen))) return 1;
                    var scene = TournamentWinnerScene.Open();
                    run.World.Until(() => scene.isDone, 3_000);
                    Console.WriteLine(TournamentWinnerScene.PictureFolder);
                    return 0;
                }
            case ["--paddock", var races]:
                // A career that has just begun: what was written before would be missing here.
                profile ??= Directory.CreateTempSubdirectory("undercut-").FullName;
                // Has to follow the line that fills in the profile, or the game would open the
                // usual career.
                using (var run = StartGame())
                {
                    if (!run.Until(nameof(UIScreenType.HomeScreen))) return 1;
                    var repeats = Paddock.Read(run.World, int.Parse(races));
                    Console.WriteLine($"{repeats} came twice within twenty races.");
                    return 0;
                }
            case ["--survive", var folder]:
                return Survival.Run(Path.GetFullPath(folder));
            case ["--remind", var list]:
                return Notifier.Stay(list, ahead);
            case ["--serve"]:
                // What the options collected for a service is used only here. Without --profile, a
                // service takes its own usual folder, not that of the game.
                return ServiceRun.Run(service with { Profile = Path.GetFullPath(profile ?? ServiceRun.UsualProfile), ClockAhead = ahead, Published = published });
            // Has to come before the next case, whose pattern would also match --help and refuse
            // it.
            case ["--serve", "--help"]:
                Console.WriteLine(ServiceRun.Help);
                return 0;
            case ["--serve", var unknown, ..]:
                Console.Error.WriteLine($"A service can't be told {unknown}. {StartCommand.Service} --help lists what it can.");
                return 2;
            case ["--help"]:
                Console.WriteLine(StartCommand.Explain($"{Help}\n{RacePictures.Help}"));
                return 0;
            default:
                // Goes to the error output with code 2, whereas help that was asked for goes to
                // the standard output and counts as success.
                Console.Error.WriteLine(StartCommand.Explain(Help));
                return 2;
        }
    }

    /// <summary>
    /// Takes the start as a function, not a finished run, so that exceptions while the game starts
    /// are caught here as well. The type parameter lets the game and the gallery share this, as
    /// each tells by itself where its world is.
    /// </summary>
    private static int WithWindow<TRun>(bool isSized, Func<TRun> start, Func<TRun, World> world, Action<TRun> begin) where TRun : IDisposable
    {
        try
        {
            using var run = start();
            using var window = GameWindow.Open(world(run), "Undercut");
            // A size given on the command line wins over the remembered place. Without either, the
            // window stays as it was opened.
            if (!isSized && WindowMemory.Read() is { } place) window.Restore(place);
            // Links and races are handed over only now, when the window stands, but before its
            // loop begins.
            begin(run);
            window.Run();
            // Reached only after the window's loop has ended normally; an exception leaves the
            // remembered place as it was.
            WindowMemory.Keep(window.Left);
            return 0;
        }
        catch (Backend.StorageException problem)
        {
            // Whoever started it by its icon sees no console.
            Console.Error.WriteLine(problem.Message);
            // By now the window and the run are disposed, since leaving the try block ended both,
            // so the problem is shown by a run of its own.
            ProblemRun.Show(problem);
            return 3;
        }
        catch (Exception known) when (known is NoDisplayException or InvalidDataException or DirectoryNotFoundException)
        {
            // These are told on the console only; without a display, there would be no window to
            // show them in.
            Console.Error.WriteLine(known.Message);
            return 3;
        }
    }

    /// <summary>Like +1d, +90m or +12h.</summary>
    private static TimeSpan ReadTime(string text) => double.Parse(text[..^1]) * (text[^1] switch
    {
        'd' => TimeSpan.FromDays(1),
        'h' => TimeSpan.FromHours(1),
        _ => TimeSpan.FromMinutes(1),
    });
}
