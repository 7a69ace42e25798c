/*
 * Checks two promises of BackgroundWork by keeping it busy: parallel loops started through it
 * share at most a quarter of the cores, or one, and work started with first: true finishes
 * although blocked work fills the queue.
 */
using Engine;

namespace Tests;

public class PreparationTests
{
    [Fact]
    public async Task What_pages_prepare_leaves_most_cores_to_the_picture()
    {
        var (busy, max) = (0, 0);
        var tasks = Enumerable.Range(0, 40).Select(_ => BackgroundWork.Start(() => Parallel.For(0, 8, BackgroundWork.Here, _ =>
        {
            var now = Interlocked.Increment(ref busy);
            // Another thread may raise max in between, so this reads it again until now no longer
            // exceeds it.
            for (var seen = max; now > seen; seen = max) Interlocked.CompareExchange(ref max, now, seen);
            Thread.SpinWait(20_000);
            Interlocked.Decrement(ref busy);
        }))).ToArray();

        await Task.WhenAll(tasks).WaitAsync(TimeSpan.FromMinutes(2), TestContext.Current.CancellationToken);
        Assert.InRange(max, 1, Math.Max(1, Environment.ProcessorCount / 4));
    }

    [Fact]
    public async Task Whoever_waits_for_one_thing_gets_it_before_the_others()
    {
        using var gate = new ManualResetEventSlim();
        // One blocking job per core; the 30 seconds allowed below end before their one-minute
        // timeout could free a place.
        var others = Enumerable.Range(0, Environment.ProcessorCount).Select(_ => BackgroundWork.Start(() => gate.Wait(TimeSpan.FromMinutes(1)))).ToArray();

        Assert.Equal(7, await BackgroundWork.Start(() => 7, first: true).WaitAsync(TimeSpan.FromSeconds(30), TestContext.Current.CancellationToken));
        gate.Set();
        Assert.All(await Task.WhenAll(others), Assert.True);
    }
}
