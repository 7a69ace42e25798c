/*
 * Checks the context that a simulation runs in: its seed, its random numbers, its clock and its
 * log. Enter makes a context current until the returned object is disposed of, and the previous
 * one then comes back. Random draws and log calls find their state through the current context, so
 * the tests enter one before using them.
 */
using VLTShared;

namespace Tests;

public class SimContextTests
{
    /// <summary>
    /// Each call enters a fresh context, so the sequence starts from the beginning for the given
    /// seed.
    /// </summary>
    private static float[] Draw(int? seed)
    {
        using var _ = new SimContext(seed).Enter();
        return [.. Enumerable.Range(0, 20).Select(_ => SimRandomUtility.GetRandom(0f, 1f))];
    }

    [Fact]
    public void A_seed_gives_the_same_numbers_on_every_thread_at_once()
    {
        var expected = Draw(5);
        // Even iterations compare seed 5 with a result from before the loop, odd ones compare two
        // draws of seed 6. Numbers leaking between threads would break the sequences.
        Parallel.For(0, 50, i => Assert.Equal(i % 2 == 0 ? expected : Draw(6), Draw(i % 2 == 0 ? 5 : 6)));
        Assert.NotEqual(Draw(null), Draw(null));
    }

    [Fact]
    public void Leaving_a_race_brings_back_the_one_before()
    {
        var outer = new SimContext(1);
        using (outer.Enter())
        {
            using (new SimContext(2).Enter()) Assert.Equal(2, SimContext.Current.Seed);
            Assert.Same(outer, SimContext.Current);
        }
        Assert.Throws<InvalidOperationException>(() => SimContext.Current);
    }

    [Fact]
    public void Random_whole_numbers_keep_to_their_bounds()
    {
        using var _ = new SimContext(1).Enter();
        var draws = Enumerable.Range(0, 500).Select(_ => SimRandomUtility.GetRandomInc(1, 6)).ToList();
        // The upper bound of GetRandomInc is included, so 6 must occur. For GetRandom it is
        // excluded, which leaves 0 for the range 0 to 1; reversed bounds give the second argument.
        Assert.Equal([1, 2, 3, 4, 5, 6], draws.Distinct().Order());
        Assert.Equal(3, SimRandomUtility.GetRandom(10, 3));
        Assert.Equal(0, SimRandomUtility.GetRandom(0, 1));
    }

    [Fact]
    public void A_log_line_carries_time_thread_and_text_and_is_built_only_when_somebody_takes_it()
    {
        var clock = new GameClock();
        clock.Hold(new DateTimeOffset(2026, 12, 25, 13, 5, 9, 42, TimeSpan.Zero));
        using var _ = new SimContext(1, clock).Enter();
        var built = 0;
        // Counts how often the text is really built, since a skipped interpolation does not call
        // it.
        string Text() => $"x{++built}";

        // Nobody has registered a handler yet, so the text must not be built.
        Debug.Log($"{Text()}");
        Assert.Equal(0, built);

        List<(DebugLogLevel, string)> lines = [];
        Debug.RegisterDebugLogHandler((level, text) => lines.Add((level, text)));
        Debug.Log($"{Text()}");
        // From here on lines of the normal level are dropped, so neither the text nor the list
        // below may reach the handler.
        Debug.minimumLevel = DebugLogLevel.Warning;
        Debug.Log($"{Text()}");
        Debug.Log(new List<object?> { "a", null, 3 });

        Assert.Equal(1, built);
        var (level, line) = Assert.Single(lines);
        Assert.Equal(DebugLogLevel.Log, level);
        // Day and minute come from local time because the time zone can shift them, while the
        // month and the seconds stay the same.
        Assert.StartsWith($"[{clock.GetLocalNow().Day}/12/2026 ", line);
        Assert.EndsWith($":{clock.GetLocalNow():mm}:09,042] " + Thread.CurrentThread.Name + " [Sim] x1", line);
    }
}
