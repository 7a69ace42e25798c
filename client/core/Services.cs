using VLTShared;

/// <summary>
/// All that lives as long as one run of the game. The static names (<c>Localisation</c>, <c>RandomUtility</c>, ...)
/// answer from the one of their thread, so tests run side by side. Each area adds what it owns in its own file.
/// </summary>
public sealed partial class Services(GameClock? clock = null, int? seed = null)
{
    [ThreadStatic] private static Services? _current;

    public static Services Current
    {
        get => _current ?? throw new InvalidOperationException(
            "No game runs on this thread. Start one with Services.Current = new Services().");
        set => _current = value;
    }

    public static bool Exist => _current != null;

    public GameClock Clock { get; } = clock ?? new GameClock();

    /// <summary>The run's chance. The same seed repeats the run.</summary>
    public Random Random { get; } = new(seed ?? (clock ?? new GameClock()).UtcNow.Ticks.GetHashCode());
}
