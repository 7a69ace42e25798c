/// <summary>Plays a script on pages with sample data.</summary>
public sealed class FilmCommand : ICommand
{
    public string Help => "./play --film SCRIPT DIR            clicks, waits and expectations on pages with sample data; a picture per step";

    public int? Run(Options options)
    {
        if (options.Words is not ["--film", var script, var folder]) return null;
        using var run = options.StartInterface();
        return Report(new Film(run, folder).Play(script));
    }

    /// <summary>
    /// Turns failures into an exit code, 0 only for an empty list. FilmGameCommand ends here too,
    /// so both kinds of film report alike.
    /// </summary>
    public static int Report(List<string> failures)
    {
        failures.ForEach(Console.Error.WriteLine);
        return failures.Count == 0 ? 0 : 1;
    }
}

/// <summary>Plays a script in the whole game.</summary>
public sealed class FilmGameCommand : ICommand
{
    public string Help => """
        ./play --film-game SCRIPT DIR       the same in the whole game, from its start, with a new career or that of --profile; SCRIPT can be "-": what you type, and "help" tells all that there is; with xvfb-run -a in front the races are drawn too
        """;

    public int? Run(Options options)
    {
        if (options.Words is not ["--film-game", var script, var folder]) return null;
        // Must come before StartGame, which reads the profile chosen here. With --live, StartGame
        // is told that it has a window and so wouldn't pick a temporary career itself. A profile
        // named with --profile stays in use.
        options.LeaveCareerAlone();
        using var run = options.StartGame(options.IsLive);
        if (options.IsLive) RealTime.Start();
        else FilmClock.Start(repeats: true);
        if (options.Race is { } race) run.RaceAtOnce(race, alone: false);
        using var window = Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 } ? GameWindow.Open(run.World, "Undercut", hidden: true) : null;
        if (window == null && script == "-") Console.WriteLine("Races stay black without a display: xvfb-run -a in front draws them.");
        var listener = options.Heard == null ? null : Listener.Start();
        // Needs the open window, and must precede Play, whose frames it can interrupt.
        if (window != null) EndWhenAsked(run.World, window);
        List<string> failures;
        try
        {
            failures = new Film(run, folder, window).Play(script);
        }
        catch (OperationCanceledException asked)
        {
            // As when a player closes the game: what it has to send still leaves.
            window!.Run();
            // Ending a typed film is a normal way to leave, so it gives exit code 0. A script from
            // a file that is cut short counts as one failure and gives 1.
            failures = script == "-" ? [] : [asked.Message];
        }
        // An ended film gets here as well, so its recording is kept. A listener exists only if
        // Heard is set.
        listener?.Save(options.Heard!);
        return FilmCommand.Report(failures);
    }

    /// <summary>A step may last for minutes: it ends between two frames.</summary>
    private static void EndWhenAsked(World world, GameWindow window)
    {
        // The earlier pace is kept and still called, so its timing holds until the end is
        // requested.
        var (pace, isEnding) = (world.Pace, false);
        world.Pace = seconds =>
        {
            // Frames that run after the exception pass through here, so a request that still
            // stands can't throw again.
            if (isEnding) return seconds;
            if (!window.IsAskedToEnd) return pace?.Invoke(seconds) ?? seconds;
            isEnding = true;
            throw new OperationCanceledException("The film was ended before its end.");
        };
    }
}
