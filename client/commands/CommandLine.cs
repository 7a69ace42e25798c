/// <summary>A command of the command line, such as <c>--help</c>.</summary>
public interface ICommand
{
    /// <summary>This command's lines in the output of <c>--help</c>; empty if it has none.</summary>
    string Help { get; }

    /// <returns>The exit code; null if the arguments don't ask for this command.</returns>
    int? Run(CommandLineOptions options);
}

/// <summary>Runs the command that the arguments ask for.</summary>
public static class CommandLine
{
    private static readonly ICommand[] Commands =
    [
        new StartGameCommand(),
        new ListRemindersCommand(),
        new ShowRemindersCommand(),
        new RunDedicatedServerCommand(),
    ];

    private static string Help =>
        $"{string.Join('\n', Commands.Select(command => command.Help).Where(help => help.Length > 0))}\n\n{CommandLineOptions.Help}";

    public static int Run(string[] args)
    {
        var options = new CommandLineOptions(args);
        if (options.FindOptionWithoutEffect() is { } fault)
        {
            Console.Error.WriteLine($"{fault} See {GameLauncher.GameCommand} --help.");
            return 2;
        }
        foreach (var command in Commands)
            if (command.Run(options) is { } exitCode)
                return exitCode;
        if (options.Arguments.Contains("--help"))
        {
            Console.WriteLine(GameLauncher.ReplaceScriptNamesInHelp(Help));
            return 0;
        }
        Console.Error.WriteLine(
            $"Unknown or incomplete: {string.Join(' ', options.Arguments)}. See {GameLauncher.GameCommand} --help.");
        return 2;
    }
}
