using System.Diagnostics;
using System.Globalization;

/// <summary>
/// Collects the reminders that the desktop is to show later, and hands
/// them to a <see cref="ReminderNotifier"/> when the game closes.
/// </summary>
/// <param name="reminderFolder">Folder for the lists of reminders; null to show none after the game has closed.</param>
public sealed class AndroidNotificationManager(string? reminderFolder, DesktopNotifications desktopNotifications)
{
    private readonly List<(int Id, Reminder Reminder)> _plannedReminders = [];

    /// <summary>The planned reminders with their IDs, earliest first.</summary>
    public IEnumerable<(int Id, Reminder Reminder)> PlannedReminders =>
        _plannedReminders.OrderBy(entry => entry.Reminder.Due);

    private static GameClock CurrentClock => Services.Current.Clock;

    public void Initialize() => Debug.Log("App Notifications: Initialized sucessfully.");

    public void ScheduleNotification(int triggerInSeconds, string title, string text, int id, int badgeNumber)
    {
        _plannedReminders.RemoveAll(entry => entry.Id == id);
        _plannedReminders.Add((id, new(CurrentClock.UtcNow.AddSeconds(triggerInSeconds), title, text)));
    }

    /// <summary>Stops the notifier, and closes the notifications that it has shown.</summary>
    public void ClearAllNotifications()
    {
        _plannedReminders.Clear();
        if (!Directory.Exists(reminderFolder)) return;
        try
        {
            foreach (var list in Directory.GetFiles(reminderFolder, "*.json")) File.Delete(list);
            var shownNotifications = new List<ShownNotification>();
            foreach (var file in Directory.GetFiles(reminderFolder, "*.shown"))
            {
                shownNotifications.AddRange(ReminderNotifier.ReadJsonList<ShownNotification>(file));
                File.Delete(file);
            }
            if (shownNotifications.Count > 0) _ = Task.Run(() => desktopNotifications.Close(shownNotifications));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Old notifications can't be cancelled: {error.Message}");
        }
    }

    /// <summary>
    /// Call when the game is paused or closed. Starts a notifier that shows the reminders when they are due.
    /// </summary>
    public void HandOverRemindersToNotifier()
    {
        if (reminderFolder == null || desktopNotifications.MessageBusAddress is not { } messageBusAddress
            || _plannedReminders.Count == 0)
            return;
        try
        {
            Directory.CreateDirectory(reminderFolder);
            var list = Path.Combine(reminderFolder, $"{Guid.NewGuid():N}.json");
            ReminderNotifier.WriteJsonList(list, [.. PlannedReminders.Select(entry => entry.Reminder)]);
            StartReminderProcess(list, messageBusAddress);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException
            or System.ComponentModel.Win32Exception)
        {
            Debug.LogWarning($"Notifications can't be scheduled: {error.Message}");
        }
    }

    private static void StartReminderProcess(string list, string messageBusAddress)
    {
        var ahead = CurrentClock.UtcNow - new GameClock().UtcNow;
        var start = GameLauncher.CreateRestartInfo("--remind", list, "--clock",
            string.Create(CultureInfo.InvariantCulture, $"{ahead.TotalMinutes:0.####}m"));
        // Redirect the notifier's input and output, because otherwise
        // it would block the console from which the game was started.
        start.RedirectStandardInput = start.RedirectStandardOutput = start.RedirectStandardError = true;
        start.Environment["DBUS_SESSION_BUS_ADDRESS"] = messageBusAddress;
        Process.Start(start)?.Dispose();
    }
}
