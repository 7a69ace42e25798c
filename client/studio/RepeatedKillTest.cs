using System.Diagnostics;
using System.Globalization;

/// <summary>Tests that a new player can finish the introduction although the game is killed again and again.</summary>
public static class RepeatedKillTest
{
    /// <summary>
    /// Kills this process, as a power cut would. Does so only once at each
    /// new page of the introduction, so that the next start gets further.
    /// </summary>
    public static void KillProcessOnce(string folder, string moment)
    {
        var list = Path.Combine(folder, "killed.txt");
        if (File.Exists(list) && File.ReadLines(list).Contains(moment)) return;
        File.AppendAllLines(list, [moment]);
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{Clock.Time,5:0.0} s  {moment}"));
        Console.Out.Flush();
        Process.GetCurrentProcess().Kill();
    }

    /// <summary>
    /// Plays the introduction, and kills the game whenever a new page appears. After each kill, starts the game again in a new process.
    /// </summary>
    public static int Run(string folder)
    {
        Directory.CreateDirectory(folder);
        var scriptPath = Path.Combine(folder, "survive.film");
        File.WriteAllText(scriptPath, "survive\n");
        const int exitCodeWhenKilled = 137, maxStartCount = 200;
        for (var start = 1; start <= maxStartCount; start++)
        {
            var info = new ProcessStartInfo(Environment.ProcessPath!);
            if (Path.GetFileNameWithoutExtension(info.FileName) == "dotnet") info.ArgumentList.Add(Environment.GetCommandLineArgs()[0]);
            foreach (var argument in new[] { "--film-game", scriptPath, folder, "--newcomer", "--profile", Path.Combine(folder, "profile"), "--seed", $"{start}" }) info.ArgumentList.Add(argument);
            using var game = Process.Start(info)!;
            game.WaitForExit();
            if (game.ExitCode == exitCodeWhenKilled) continue;
            Console.WriteLine(game.ExitCode == 0 ? $"The introduction was finished after {start} starts." : $"Start {start} failed with exit code {game.ExitCode}.");
            return game.ExitCode;
        }
        return 1;
    }
}
