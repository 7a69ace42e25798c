/// <summary>Prints the reminders that the desktop would show if the game were closed now.</summary>
public sealed class ListRemindersCommand : ICommand
{
    public string Help =>
        "./play --reminders                  lists the notifications that you would get if you closed the game now";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--reminders"]) return null;
        using var run = options.StartGame();
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) return 1;
        App.instance.notifications.PlanReminders();
        foreach (var (_, reminder) in App.instance.notifications.PlannedReminders)
            Console.WriteLine($"{reminder.Due:yyyy-MM-dd HH:mm:ss}  {reminder.Text}");
        return 0;
    }
}

/// <summary>
/// Keeps running after the game has closed, and shows its reminders as notifications when they are due.
/// </summary>
public sealed class ShowRemindersCommand : ICommand
{
    public string Help => "";

    public int? Run(CommandLineOptions options) =>
        options.Arguments is ["--remind", var list]
            ? ReminderNotifier.RunAsBackgroundProcess(list, options.OffsetFromSystemClock)
            : null;
}

/// <summary>
/// Checks that the introduction for new players continues correctly if the game is killed at any of its steps.
/// </summary>
public sealed class TestTutorialCrashRecoveryCommand : ICommand
{
    public string Help =>
        "./play --survive DIR                plays the introduction and kills the game at each step, to check that it continues";

    public int? Run(CommandLineOptions options) => options.Arguments is ["--survive", var testOutputFolder]
        ? RepeatedGameKillTest.Run(Path.GetFullPath(testOutputFolder))
        : null;
}

/// <summary>Prints all posts and questions that appear during a career, and counts repetitions.</summary>
public sealed class PrintStoryTextsCommand : ICommand
{
    public string Help => "./play --paddock 100                prints all posts and questions of a career of 100 races";

    public int? Run(CommandLineOptions options)
    {
        if (options.Arguments is not ["--paddock", var raceCountText]
            || !int.TryParse(raceCountText, out var raceCount) || raceCount < 1)
            return null;
        options.UseTemporaryCareer();
        using var run = options.StartGame();
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) return 1;
        var repeatedTextCount = CareerNewsPrinter.Read(run.World, raceCount);
        Console.WriteLine($"{repeatedTextCount} were repeated within twenty races.");
        return 0;
    }
}

/// <summary>Measures frame times, motion and memory. Explained in <see cref="RacePictureSaver.HelpText"/>.</summary>
public sealed class RunBenchmarksCommand : ICommand
{
    public string Help => "";

    public int? Run(CommandLineOptions options) => options.Arguments switch
    {
        ["--bench-frames", .. var places] => FrameBenchmark.Run(places),
        ["--bench-race", .. var circuits] => RaceBenchmark.Run(circuits),
        ["--bench-motion", .. var arguments] => RaceMotionTest.Run(arguments, options.GetSeedOrDefault(1)),
        ["--bench-memory", .. var circuits] => RaceMemoryBenchmark.Run(circuits),
        _ => null,
    };
}
