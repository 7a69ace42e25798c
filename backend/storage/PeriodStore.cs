namespace Backend;

/// <summary>
/// Keeps records that belong to a period, like a season pass or a tournament's engine, while the clock
/// shows another one. If only the clock was wrong, nothing is lost, and what was paid stays paid.
/// </summary>
public static class PeriodStore
{
    private const int Kept = 8;

    public static Dictionary<int, T> On<T>(PlayerRecord player, string name) => player.Get<Dictionary<int, T>>($"$shelf{name}");

    /// <summary>Stores the record of one period, and returns that of another one; null if there is none.</summary>
    public static T? Change<T>(PlayerRecord player, string name, int from, T record, int to) where T : class
    {
        var shelf = On<T>(player, name);
        shelf.Remove(to, out var found);
        shelf[from] = record;
        if (shelf.Count > Kept) shelf.Remove(shelf.Keys.Min());
        return found;
    }
}
