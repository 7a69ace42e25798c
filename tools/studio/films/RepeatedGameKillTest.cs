using System.Diagnostics;
using System.Globalization;

/// <summary>Tests that a new player can finish the introduction although the game is killed again and again.</summary>
public static class RepeatedGameKillTest
{
    /// <summary>
    /// Kills this process, as a power cut would. Does so only once at each
    /// new page of the introduction, so that the next start gets further.
    /// </summary>
    public static void KillProcessOnce(string killLogFolder, string pageDescription)
    {
        var list = Path.Combine(killLogFolder, "killed.txt");
        if (File.Exists(list) && File.ReadLines(list).Contains(pageDescription)) return;
        File.AppendAllLines(list, [pageDescription]);
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{Clock.Time,5:0.0} s  {pageDescription}"));
        Console.Out.Flush();
        Process.GetCurrentProcess().Kill();
    }

    /// <summary>
    /// Plays the introduction, and kills the game whenever a new page
    /// appears. After each kill, starts the game again in a new process.
    /// </summary>
    public static int Run(string outputFolder)
    {
        Directory.CreateDirectory(outputFolder);
        var scriptPath = Path.Combine(outputFolder, "survive.film");
        File.WriteAllText(scriptPath, "survive\n");
        const int exitCodeWhenKilled = 137, maxStartCount = 200;
        for (var start = 1; start <= maxStartCount; start++)
        {
            var info = new ProcessStartInfo(Environment.ProcessPath!);
            if (Path.GetFileNameWithoutExtension(info.FileName) == "dotnet")
                info.ArgumentList.Add(Environment.GetCommandLineArgs()[0]);
            foreach (var argument in new[]
                {
                    "play", scriptPath, outputFolder,
                    "--newcomer", "--profile", Path.Combine(outputFolder, "profile"), "--seed", $"{start}"
                })
                info.ArgumentList.Add(argument);
            using var game = Process.Start(info)!;
            game.WaitForExit();
            if (game.ExitCode == exitCodeWhenKilled) continue;
            Console.WriteLine(game.ExitCode == 0
                ? $"The introduction was finished after {start} starts."
                : $"Start {start} failed with exit code {game.ExitCode}.");
            return game.ExitCode;
        }
        return 1;
    }
}

/// <summary>
/// Checks that the introduction for new players continues correctly if the game is killed at any of its steps.
/// </summary>
public sealed class TestTutorialCrashRecoveryCommand : IStudioCommand
{
    public string Usage => "survive DIR";
    public string Summary => "Plays the introduction and kills the game at each step, to check that it continues.";

    public int? Run(StudioOptions options) => options.Arguments is [var testOutputFolder]
        ? RepeatedGameKillTest.Run(Path.GetFullPath(testOutputFolder))
        : null;
}
