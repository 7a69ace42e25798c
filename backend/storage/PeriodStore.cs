namespace Backend;

/// <summary>
/// Keeps a player's records of other periods than the current one, such as earlier season passes or tournaments. If the
/// clock was wrong for a while, his progress returns as soon as the clock is right again, and rewards aren't paid twice.
/// </summary>
public static class PeriodStore
{
    private const int MaxPeriods = 8;

    public static Dictionary<int, T> On<T>(PlayerRecord player, string name) => player.Get<Dictionary<int, T>>($"$shelf{name}");

    /// <summary>
    /// Stores the record of the period that was current, and returns
    /// the stored record of the new one; null if there is none.
    /// </summary>
    public static T? SwitchPeriod<T>(PlayerRecord player, string name, int from, T record, int to) where T : class
    {
        var storedRecords = On<T>(player, name);
        storedRecords.Remove(to, out var targetRecord);
        storedRecords[from] = record;
        if (storedRecords.Count > MaxPeriods) storedRecords.Remove(storedRecords.Keys.Min());
        return targetRecord;
    }
}
