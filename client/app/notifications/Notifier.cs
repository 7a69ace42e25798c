using System.Runtime.InteropServices;
using System.Text.Json;

/// <summary>One thing to tell, by the game's clock.</summary>
public sealed record Reminder(DateTime Due, string Title, string Text);

/// <summary>
/// Waits beside the closed game and shows each reminder at its time, because desktops know no "later". It ends with the last
/// one, or when the game takes its list away.
/// </summary>
public static class Notifier
{
    private static readonly TimeSpan Look = TimeSpan.FromSeconds(2), TryAgain = TimeSpan.FromMinutes(1);
    private const int Attempts = 5, LargestList = 100_000;

    public static string ShownBy(string list) => Path.ChangeExtension(list, ".shown");

    /// <summary>As a program of its own, which a closed console doesn't end.</summary>
    public static int Stay(string list, TimeSpan ahead)
    {
        using var hangUp = OnlyOnRequest(PosixSignal.SIGHUP);
        using var interrupt = OnlyOnRequest(PosixSignal.SIGINT);
        var clock = new GameClock();
        clock.Move(ahead);
        return Run(list, clock, new(DesktopNotifications.UsualBus)).GetAwaiter().GetResult();

        static PosixSignalRegistration OnlyOnRequest(PosixSignal signal) => PosixSignalRegistration.Create(signal, context => context.Cancel = true);
    }

    public static async Task<int> Run(string list, GameClock clock, DesktopNotifications desktop)
    {
        var (waiting, shown, failures) = (Read<Reminder>(list), new List<ShownNotification>(), 0);
        while (waiting.Count > 0 && File.Exists(list))
        {
            // After a night asleep the machine finds several due: they are told at once.
            var now = clock.UtcNow;
            var due = waiting.FindAll(reminder => reminder.Due <= now);
            if (due.Count == 0)
            {
                var left = waiting.Min(reminder => reminder.Due) - now;
                await Task.Delay(left < Look ? left : Look).ConfigureAwait(false);
                continue;
            }
            if (await desktop.Show(due[0].Title, string.Join('\n', due.Select(reminder => reminder.Text))).ConfigureAwait(false) is not { } notification)
            {
                if (++failures == Attempts) break;
                await Task.Delay(TryAgain).ConfigureAwait(false);
                continue;
            }
            waiting.RemoveAll(due.Contains);
            shown.Add(notification);
            Write(ShownBy(list), shown);

            // The game came back in this very moment, and may not have seen it.
            if (File.Exists(list)) continue;
            await desktop.Close(shown).ConfigureAwait(false);
            File.Delete(ShownBy(list));
        }
        File.Delete(list);
        return 0;
    }

    /// <summary>Nothing of a file that is damaged, or far larger than any of ours.</summary>
    public static List<T> Read<T>(string file)
    {
        try
        {
            return new FileInfo(file) is { Exists: true, Length: < LargestList } ? JsonSerializer.Deserialize<List<T>>(File.ReadAllText(file)) ?? [] : [];
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException or JsonException)
        {
            return [];
        }
    }

    public static void Write<T>(string file, List<T> entries) => File.WriteAllText(file, JsonSerializer.Serialize(entries));
}
