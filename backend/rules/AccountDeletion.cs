using Career;

namespace Backend;

/// <summary>Schedules the deletion of accounts, and finds those that are due.</summary>
public static class AccountDeletion
{
    public const string DeletionTag = "GDPR_DELETE";

    /// <summary>Has the account deleted after this delay, unless the deletion is already scheduled.</summary>
    public static void ScheduleDeletion(ServerFunctionCall call, TimeSpan delay)
    {
        call.Player.Tag(DeletionTag, true);
        if (!call.Player.Has(PrivateDataKeys.DeletionTime))
            call.Player.Set(PrivateDataKeys.DeletionTime, call.FromNow(delay));
    }

    /// <summary>
    /// Whether the account is due for deletion: the time in which the player could still keep it is over.
    /// </summary>
    public static bool IsDueForDeletion(PlayerRecord player, DateTime now) =>
        IsDue(player.Get(PrivateDataKeys.DeletionTime), now);

    private static bool IsDue(long deletionTime, DateTime now) =>
        deletionTime > 0 && deletionTime <= DayAndWeekCalculator.ToMilliseconds(now);

    public static List<string> FindAccountsToDelete(IDatabaseSession session, DateTime now) =>
    [
        .. session.Query($"SELECT player, value FROM data WHERE key = '{PrivateDataKeys.DeletionTime.Name}'",
                row => (Player: row.GetString(0), Due: row.GetString(1)))
            .Where(entry => long.TryParse(entry.Due, out var dueTime) && IsDue(dueTime, now))
            .Select(entry => entry.Player).Order(StringComparer.Ordinal),
    ];
}
