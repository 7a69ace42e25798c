using System.Diagnostics;
using System.Text.RegularExpressions;

/// <summary>
/// The commands that start the game and the service. In a copy of the
/// sources these are scripts, in a released archive the game's own program.
/// </summary>
public static partial class GameLauncher
{
    private const string GameScript = "./play", ServiceScript = "./serve";
    private static readonly string PackagedGameCommand = OperatingSystem.IsWindows() ? @".\undercut" : "./undercut";

    private static readonly bool IsPackaged = Path.GetFileNameWithoutExtension(Environment.ProcessPath) != "dotnet";

    public static string GameCommand => IsPackaged ? PackagedGameCommand : GameScript;
    public static string ServiceCommand => IsPackaged ? $"{PackagedGameCommand} --serve" : ServiceScript;

    /// <summary>Returns what a process needs to start this program again with other arguments.</summary>
    public static ProcessStartInfo CreateRestartInfo(params string[] arguments) =>
        new(Environment.ProcessPath!, IsPackaged ? arguments : [typeof(GameLauncher).Assembly.Location, .. arguments]);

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
