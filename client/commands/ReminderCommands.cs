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
