/*
 * Checks what depends on the simulation context that the current thread has entered: random
 * numbers, the clock and the log. Each test enters a SimContext and leaves it by disposing the
 * scope, after which the previous context, if there was one, is current again.
 */
using VLTShared;

namespace Tests;

public class SimulationRandomnessAndLogTests
{
    private static float[] GetRandomNumbers(int? seed)
    {
        using var _ = new SimContext(seed).Enter();
        return [.. Enumerable.Range(0, 20).Select(_ => SimRandomUtility.GetRandom(0f, 1f))];
    }

    [Fact]
    public void A_seed_gives_the_same_random_numbers_on_all_threads()
    {
        var expectedNumbers = GetRandomNumbers(5);
        // Even turns draw with seed 5 and odd ones with seed 6, at the same time. A generator
        // shared between threads would mix up the two sequences.
        Parallel.For(0, 50,
            i => Assert.Equal(i % 2 == 0 ? expectedNumbers : GetRandomNumbers(6),
                GetRandomNumbers(i % 2 == 0 ? 5 : 6)));
        Assert.NotEqual(GetRandomNumbers(null), GetRandomNumbers(null));
    }

    [Fact]
    public void Leaving_a_simulation_context_restores_the_previous_one()
    {
        var outerContext = new SimContext(1);
        using (outerContext.Enter())
        {
            using (new SimContext(2).Enter()) Assert.Equal(2, SimContext.Current.Seed);
            Assert.Same(outerContext, SimContext.Current);
        }
        Assert.Throws<InvalidOperationException>(() => SimContext.Current);
    }

    [Fact]
    public void Random_whole_numbers_stay_within_their_limits()
    {
        using var _ = new SimContext(1).Enter();
        var randomNumbers = Enumerable.Range(0, 500).Select(_ => SimRandomUtility.GetRandomInc(1, 6)).ToList();
        Assert.Equal([1, 2, 3, 4, 5, 6], randomNumbers.Distinct().Order());
        // With the limits reversed, the second one is returned. The upper limit itself is
        // excluded, so 0 to 1 leaves only 0, unlike GetRandomInc above.
        Assert.Equal(3, SimRandomUtility.GetRandom(10, 3));
        Assert.Equal(0, SimRandomUtility.GetRandom(0, 1));
    }

    [Fact]
    public void A_log_line_has_time_thread_and_text_and_is_built_only_if_a_listener_wants_it()
    {
        var clock = new GameClock();
        clock.Hold(new DateTimeOffset(2026, 12, 25, 13, 5, 9, 42, TimeSpan.Zero));
        using var _ = new SimContext(1, clock).Enter();
        var builtTextCount = 0;
        string Text() => $"x{++builtTextCount}";

        Debug.Log($"{Text()}");
        Assert.Equal(0, builtTextCount);

        List<(DebugLogLevel, string)> lines = [];
        Debug.RegisterDebugLogHandler((level, text) => lines.Add((level, text)));
        Debug.Log($"{Text()}");
        // Both messages after this are below the minimum level, so the text isn't built a second
        // time and the handler gets no second line.
        Debug.minimumLevel = DebugLogLevel.Warning;
        Debug.Log($"{Text()}");
        Debug.Log(new List<object?> { "a", null, 3 });

        Assert.Equal(1, builtTextCount);
        var (level, line) = Assert.Single(lines);
        Assert.Equal(DebugLogLevel.Log, level);
        // Day and minute are read from the clock because the local time zone can shift them, but
        // not the month or the seconds.
        Assert.StartsWith($"[{clock.GetLocalNow().Day}/12/2026 ", line);
        Assert.EndsWith($":{clock.GetLocalNow():mm}:09,042] " + Thread.CurrentThread.Name + " [Sim] x1", line);
    }
}
