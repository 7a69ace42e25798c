/// <summary>Runs the service to which several games can connect, without a window.</summary>
public sealed class RunServiceCommand : ICommand
{
    /// <summary>Empty, because <see cref="CommandLineOptions.Help"/> already explains this command.</summary>
    public string Help => "";

    public int? Run(CommandLineOptions options)
    {
        switch (options.Arguments)
        {
            case ["--serve"]: return ServiceRun.Run(options.ServiceStartOptions);
            case ["--serve", "--help"]:
                Console.WriteLine(ServiceRun.HelpText);
                return 0;
            case ["--serve", var unknownOption, ..]:
                Console.Error.WriteLine($"Unknown server option: {unknownOption}. See {LaunchCommands.ServiceCommand} --help.");
                return 2;
            default: return null;
        }
    }
}
