using System.Diagnostics;
using System.Reflection;
using System.Text.RegularExpressions;

/// <summary>
/// The commands that start the game and the service. In a copy of the
/// sources these are scripts, in a released archive the game's own program.
/// </summary>
public static partial class GameLauncher
{
    private const string GameScript = "./play", ServiceScript = "./serve";
    private static readonly string PackagedGameCommand = OperatingSystem.IsWindows() ? @".\undercut" : "./undercut";

    private static readonly bool IsRunByDotnet = Path.GetFileNameWithoutExtension(Environment.ProcessPath) == "dotnet";

    // Asks for the entry assembly, too, because "dotnet test" runs the game's tests as a program of their own.
    private static readonly bool IsPackaged =
        !IsRunByDotnet && Assembly.GetEntryAssembly() == typeof(GameLauncher).Assembly;

    public static string GameCommand => IsPackaged ? PackagedGameCommand : GameScript;
    public static string ServiceCommand => IsPackaged ? $"{PackagedGameCommand} --serve" : ServiceScript;

    /// <summary>Returns what a process needs to start the game again with other arguments.</summary>
    public static ProcessStartInfo CreateRestartInfo(params string[] arguments)
    {
        if (IsPackaged) return new(Environment.ProcessPath!, arguments);
        var dotnet = IsRunByDotnet ? Environment.ProcessPath! : "dotnet";
        return new(dotnet, [typeof(GameLauncher).Assembly.Location, .. arguments]);
    }

    /// <summary>
    /// Replaces the commands in a help text by those that work in this copy of the game, and keeps its columns aligned.
    /// </summary>
    public static string ReplaceScriptNamesInHelp(string help) =>
        IsPackaged
            ? Option().Replace(help, $"{PackagedGameCommand}$1").Replace(GameScript, PackagedGameCommand)
                .Replace(ServiceScript, ServiceCommand)
            : help;

    [GeneratedRegex(@"\./play(.*?) {4}(?=  )")]
    private static partial Regex Option();
}
