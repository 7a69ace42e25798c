namespace Backend;

/// <summary>
/// Keeps records that belong to a period, like a season pass or a tournament's engine, while the clock
/// shows another one. If only the clock was wrong, nothing is lost, and what was paid stays paid.
/// </summary>
public static class PeriodStore
{
    private const int Kept = 8;

    public static Dictionary<int, T> On<T>(PlayerRecord player, string what) => player.Get<Dictionary<int, T>>($"$shelf{what}");

    /// <summary>Puts the record of one period on the shelf, and takes that of another one from it; null if there is none.</summary>
    public static T? Change<T>(PlayerRecord player, string what, int from, T record, int to) where T : class
    {
        var shelf = On<T>(player, what);
        shelf.Remove(to, out var found);
        shelf[from] = record;
        if (shelf.Count > Kept) shelf.Remove(shelf.Keys.Min());
        return found;
    }
}
