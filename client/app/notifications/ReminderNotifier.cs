using System.Runtime.InteropServices;
using System.Text.Json;

/// <summary>A notification that will be shown later, when the game's clock reaches a certain time.</summary>
public sealed record Reminder(DateTime Due, string Title, string Text);

/// <summary>
/// Runs while the game is closed, and shows each reminder when it is due, because desktops
/// can't do that by themselves. Ends with the last reminder, or when the game deletes the list.
/// </summary>
public static class ReminderNotifier
{
    private static readonly TimeSpan PollInterval = TimeSpan.FromSeconds(2), RetryDelay = TimeSpan.FromMinutes(1);
    private const int MaxFailureCount = 5, MaxNotificationFileBytes = 100_000;

    public static string GetShownNotificationsPath(string list) => Path.ChangeExtension(list, ".shown");

    /// <summary>Runs the notifier as a program of its own, which doesn't end when a console is closed.</summary>
    public static int RunAsBackgroundProcess(string list, TimeSpan ahead)
    {
        using var hangUpHandler = IgnoreSignal(PosixSignal.SIGHUP);
        using var interruptHandler = IgnoreSignal(PosixSignal.SIGINT);
        var clock = new GameClock();
        clock.ShiftTime(ahead);
        return Run(list, clock, new(DesktopNotifications.SessionBusAddress)).GetAwaiter().GetResult();

        static PosixSignalRegistration IgnoreSignal(PosixSignal signal) =>
            PosixSignalRegistration.Create(signal, context => context.Cancel = true);
    }

    public static async Task<int> Run(string list, GameClock clock, DesktopNotifications desktopNotifications)
    {
        var pendingReminders = ReadJsonList<Reminder>(list);
        var shownNotifications = new List<ShownNotification>();
        var failureCount = 0;
        while (pendingReminders.Count > 0 && File.Exists(list))
        {
            // When the machine wakes up after a night, several reminders may be due: they are shown together.
            var now = clock.UtcNow;
            var dueReminders = pendingReminders.FindAll(reminder => reminder.Due <= now);
            if (dueReminders.Count == 0)
            {
                var timeToNextReminder = pendingReminders.Min(reminder => reminder.Due) - now;
                await Task.Delay(timeToNextReminder < PollInterval ? timeToNextReminder : PollInterval)
                    .ConfigureAwait(false);
                continue;
            }
            if (await desktopNotifications
                    .Show(dueReminders[0].Title, string.Join('\n', dueReminders.Select(reminder => reminder.Text)))
                    .ConfigureAwait(false) is not { } notification)
            {
                if (++failureCount == MaxFailureCount) break;
                await Task.Delay(RetryDelay).ConfigureAwait(false);
                continue;
            }
            pendingReminders.RemoveAll(dueReminders.Contains);
            shownNotifications.Add(notification);
            WriteJsonList(GetShownNotificationsPath(list), shownNotifications);

            // When the player returns to the game, it deletes the list of reminders and closes the notifications that
            // it knows of. It may not know of the one that was shown just now, so close all notifications here, too.
            if (File.Exists(list)) continue;
            await desktopNotifications.Close(shownNotifications).ConfigureAwait(false);
            File.Delete(GetShownNotificationsPath(list));
        }
        File.Delete(list);
        return 0;
    }

    /// <summary>The entries of a file; none if it is damaged, or far larger than any that the game writes.</summary>
    public static List<T> ReadJsonList<T>(string file)
    {
        try
        {
            return new FileInfo(file) is { Exists: true, Length: < MaxNotificationFileBytes }
                ? JsonSerializer.Deserialize<List<T>>(File.ReadAllText(file)) ?? []
                : [];
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or JsonException)
        {
            return [];
        }
    }

    public static void WriteJsonList<T>(string file, List<T> entries) =>
        File.WriteAllText(file, JsonSerializer.Serialize(entries));
}
