using System.Diagnostics;
using System.Text.RegularExpressions;

/// <summary>What to type for the game and the service: beside their sources a script each, in an archive the game itself.</summary>
public static partial class StartCommand
{
    private const string GameScript = "./play", ServiceScript = "./serve";
    private static readonly string Packaged = OperatingSystem.IsWindows() ? @".\undercut" : "./undercut";

    private static readonly bool IsPackaged = Path.GetFileNameWithoutExtension(Environment.ProcessPath) != "dotnet";

    public static string Game => IsPackaged ? Packaged : GameScript;
    public static string Service => IsPackaged ? $"{Packaged} --serve" : ServiceScript;

    /// <summary>This program once more, told something else.</summary>
    public static ProcessStartInfo Again(params string[] words) =>
        new(Environment.ProcessPath!, IsPackaged ? words : [typeof(StartCommand).Assembly.Location, .. words]);

    /// <summary>A list of options as it holds here. What they mean stays in its column.</summary>
    public static string Explain(string help) =>
        IsPackaged ? Option().Replace(help, $"{Packaged}$1").Replace(GameScript, Packaged).Replace(ServiceScript, Service) : help;

    [GeneratedRegex(@"\./play(.*?) {4}(?=  )")]
    private static partial Regex Option();
}
