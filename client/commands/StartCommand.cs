using System.Diagnostics;
using System.Text.RegularExpressions;

/// <summary>
/// What to type to start the game and the service: their scripts in a
/// copy of the sources, the game's own program in a released archive.
/// </summary>
public static partial class StartCommand
{
    private const string GameScript = "./play", ServiceScript = "./serve";
    private static readonly string Packaged = OperatingSystem.IsWindows() ? @".\undercut" : "./undercut";

    private static readonly bool IsPackaged = Path.GetFileNameWithoutExtension(Environment.ProcessPath) != "dotnet";

    public static string Game => IsPackaged ? Packaged : GameScript;
    public static string Service => IsPackaged ? $"{Packaged} --serve" : ServiceScript;

    /// <summary>How to start this program again with other arguments.</summary>
    public static ProcessStartInfo Again(params string[] words) =>
        new(Environment.ProcessPath!, IsPackaged ? words : [typeof(StartCommand).Assembly.Location, .. words]);

    /// <summary>Puts the commands that work here into a help text, and keeps its columns aligned.</summary>
    public static string Explain(string help) =>
        IsPackaged ? Option().Replace(help, $"{Packaged}$1").Replace(GameScript, Packaged).Replace(ServiceScript, Service) : help;

    [GeneratedRegex(@"\./play(.*?) {4}(?=  )")]
    private static partial Regex Option();
}
