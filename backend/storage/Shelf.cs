namespace Backend;

/// <summary>
/// What belongs to a stretch of time, like a season pass or a tournament's engine, lies here while the clock shows another one. So a
/// clock that was wrong costs nothing, and what was paid stays paid when its time comes back.
/// </summary>
public static class Shelf
{
    private const int Kept = 8;

    public static Dictionary<int, T> On<T>(PlayerRecord player, string what) => player.Get<Dictionary<int, T>>($"$shelf{what}");

    /// <summary>Lays one record aside for another, which is none when there never was one for that time.</summary>
    public static T? Change<T>(PlayerRecord player, string what, int from, T record, int to) where T : class
    {
        var shelf = On<T>(player, what);
        shelf.Remove(to, out var found);
        shelf[from] = record;
        if (shelf.Count > Kept) shelf.Remove(shelf.Keys.Min());
        return found;
    }
}
