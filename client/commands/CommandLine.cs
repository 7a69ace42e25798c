/// <summary>A command of the command line, such as <c>--help</c>.</summary>
public interface ICommand
{
    /// <summary>This command's lines in the output of <c>--help</c>; empty if it has none.</summary>
    string Help { get; }

    /// <returns>The exit code; null if the arguments don't ask for this command.</returns>
    int? Run(Options options);
}

/// <summary>Runs the command that the arguments ask for.</summary>
public static class CommandLine
{
    private static readonly ICommand[] Commands =
    [
        new PlayCommand(), new UntilCommand(), new GalleryCommand(), new ShotCommand(), new ContactSheetCommand(), new FilmCommand(), new FilmGameCommand(), new PressCommand(), new LivesCommand(),
        new RemindersCommand(), new SurviveCommand(), new PaddockCommand(), new WinnersCommand(), new BenchCommand(), new RemindCommand(), new ServeCommand(),
    ];

    private static string Help => $"{string.Join('\n', Commands.Select(command => command.Help).Where(help => help.Length > 0))}\n\n{Options.Help}";

    public static int Run(string[] args)
    {
        var options = new Options(args);
        if (options.Arguments is ["--help"])
        {
            Console.WriteLine(StartCommand.Explain($"{Help}\n\n{RacePictures.Help}"));
            return 0;
        }
        foreach (var command in Commands)
            if (command.Run(options) is { } exitCode) return exitCode;
        Console.Error.WriteLine(StartCommand.Explain(Help));
        return 2;
    }
}
