/// <summary>A command of <c>./studio</c>.</summary>
public interface IStudioCommand
{
    /// <summary>The name of the command and its arguments, such as "shot NAME FILE.png".</summary>
    string Usage { get; }

    /// <summary>What the command does, in one line.</summary>
    string Summary { get; }

    /// <summary>Explains the command's arguments and options, each on its own line.</summary>
    string Details => "";

    /// <returns>The exit code; null if arguments are missing or unknown.</returns>
    int? Run(StudioOptions options);
}

/// <summary>Runs the command that the arguments ask for.</summary>
public static class StudioCommands
{
    /// <summary>
    /// A command can be found and listed only if it is in this table. The order here is the order
    /// in the help text, and if two commands had the same name, the first would run.
    /// </summary>
    private static readonly (string Title, IStudioCommand[] Commands)[] Groups =
    [
        ("Pictures", [
            new ScreenshotCommand(), new ScreenshotAllPagesCommand(), new OpenWidgetGalleryCommand(),
            new SaveTournamentWinnerImagesCommand()
        ]),
        ("Scripts", [new RunClickScriptCommand(), new RunClickScriptInGameCommand(), new RunUntilScreenCommand()]),
        ("Searches for faults", [
            new PressRandomButtonsCommand(), new RandomCareersCommand(), new TestTutorialCrashRecoveryCommand(),
            new PrintStoryTextsCommand()
        ]),
        ("Measurements", [
            new MeasureFrameTimesCommand(), new MeasureRaceFrameTimesCommand(), new CheckRaceMotionCommand(),
            new MeasureRaceMemoryCommand()
        ]),
    ];

    /// <summary>
    /// Returns 0 after printing help, 2 after a usage error, and otherwise the command's own exit
    /// code. Exceptions pass through to the caller, which prints their message and also returns 2.
    /// </summary>
    public static int Run(string[] args)
    {
        if (args is [] or ["help"] or ["--help"] or ["-h"]) return PrintAllCommands();
        // Turns "help shot" into "shot --help", so that both take the same path below. A lone
        // "help" has already returned, so a name always follows here.
        if (args[0] == "help") args = [.. args[1..], "--help"];

        var name = args[0];
        // The first word of the usage text is the command's name, so changing that word renames
        // the command.
        var command = Groups.SelectMany(group => group.Commands)
            .FirstOrDefault(command => command.Usage.Split(' ')[0] == name);
        if (command == null) return Fail($"There is no command '{name}'. './studio help' lists them all.");
        // Comes before the options are parsed, so that help appears even if another option is
        // invalid.
        if (args.Contains("--help") || args.Contains("-h"))
        {
            Console.WriteLine($"{command.Summary}\n\n  ./studio {command.Usage}");
            if (command.Details.Length > 0) Console.WriteLine($"      {command.Details.Replace("\n", "\n      ")}");
            return 0;
        }

        var options = new StudioOptions(args[1..]);
        // The command runs only if no fault is found in the options. Its null result, for missing
        // or unknown arguments, becomes an error message and exit code 2.
        return options.FindOptionWithoutEffect() is { } fault
            ? Fail(fault)
            : command.Run(options) ?? Fail(
                $"Unknown or incomplete: {string.Join(' ', args)}.\n'./studio help {name}' shows how it is used.");
    }

    private static int PrintAllCommands()
    {
        Console.WriteLine("Takes pictures of the game, plays it by scripts or at random, and measures it.");
        foreach (var (title, commands) in Groups)
        {
            Console.WriteLine($"\n{title}:");
            // Pads the usage to 26 characters to align the summaries; a longer usage pushes its
            // summary to the right.
            foreach (var command in commands) Console.WriteLine($"  ./studio {command.Usage,-26} {command.Summary}");
        }
        Console.WriteLine($"\n{StudioOptions.HelpText}\n\n'./studio help COMMAND' explains its arguments.");
        return 0;
    }

    private static int Fail(string message)
    {
        Console.Error.WriteLine(message);
        return 2;
    }
}
