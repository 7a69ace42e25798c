/// <summary>Runs the service to which several games can connect, without a window.</summary>
public sealed class RunDedicatedServerCommand : ICommand
{
    /// <summary>Empty, because <see cref="CommandLineOptions.Help"/> already explains this command.</summary>
    public string Help => "";

    public int? Run(CommandLineOptions options)
    {
        switch (options.Arguments)
        {
            case ["--serve"]:
                return DedicatedServer.Run(options.DedicatedServerOptions);
            case ["--serve", "--help"]:
                Console.WriteLine(DedicatedServer.HelpText);
                return 0;
            case ["--serve", var unknownOption, ..]:
                Console.Error.WriteLine(
                    $"Unknown server option: {unknownOption}. See {GameLauncher.ServiceCommand} --help.");
                return 2;
            default:
                return null;
        }
    }
}
