/// <summary>What the desktop would tell.</summary>
public sealed class RemindersCommand : ICommand
{
    public string Help => "./play --reminders                  lists the notifications that you would get if you closed the game now";

    public int? Run(Options options)
    {
        if (options.Words is not ["--reminders"]) return null;
        using var run = options.StartGame();
        if (!run.Until(nameof(UIScreenType.HomeScreen))) return 1;
        App.instance.notifications.Plan();
        foreach (var (_, reminder) in App.instance.notifications.Scheduled) Console.WriteLine($"{reminder.Due:yyyy-MM-dd HH:mm:ss}  {reminder.Text}");
        return 0;
    }
}

/// <summary>Tells it when the time has come; the game leaves it behind when it closes.</summary>
public sealed class RemindCommand : ICommand
{
    public string Help => "";

    public int? Run(Options options) => options.Words is ["--remind", var list] ? Notifier.Stay(list, options.ClockAhead) : null;
}

/// <summary>The first steps, killed at each of them.</summary>
public sealed class SurviveCommand : ICommand
{
    public string Help => "./play --survive DIR                plays the introduction and kills the game at each step, to check that it continues";

    public int? Run(Options options) => options.Words is ["--survive", var folder] ? Survival.Run(Path.GetFullPath(folder)) : null;
}

/// <summary>All that people write and ask.</summary>
public sealed class PaddockCommand : ICommand
{
    public string Help => "./play --paddock 100                prints all posts and questions of a career of 100 races";

    public int? Run(Options options)
    {
        if (options.Words is not ["--paddock", var word] || !int.TryParse(word, out var races)) return null;
        options.LeaveCareerAlone();
        using var run = options.StartGame();
        if (!run.Until(nameof(UIScreenType.HomeScreen))) return 1;
        var repeats = Paddock.Read(run.World, races);
        Console.WriteLine($"{repeats} were repeated within twenty races.");
        return 0;
    }
}

/// <summary>How long frames take. Its line of help stands with the pictures of races.</summary>
public sealed class BenchCommand : ICommand
{
    public string Help => "";

    public int? Run(Options options) => options.Words switch
    {
        ["--bench-frames", .. var places] => FrameBenchmark.Run(places),
        ["--bench-race", .. var circuits] => RaceBenchmark.Run(circuits),
        ["--bench-motion", .. var words] => MotionBenchmark.Run(words, options.SeedOr(1)),
        ["--bench-memory", .. var circuits] => RaceMemory.Run(circuits),
        _ => null,
    };
}
