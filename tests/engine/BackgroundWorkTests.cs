/*
 * Checks the two scheduling rules of BackgroundWork: a cap on how much runs at once, and a way
 * past the queue for urgent work. Timeouts make a stuck scheduler fail the test instead of hanging
 * it.
 */
using Engine;

namespace Tests;

public class BackgroundWorkTests
{
    [Fact]
    public async Task Background_work_uses_at_most_a_quarter_of_the_processor_cores()
    {
        var (busy, max) = (0, 0);
        var tasks = Enumerable.Range(0, 40).Select(_ => BackgroundWork.Start(() => Parallel.For(0, 8,
            BackgroundWork.ParallelLoopOptions, _ =>
            {
                var now = Interlocked.Increment(ref busy);
                // Raises max without a lock: if another thread changed it first, the exchange does
                // nothing and the loop retries with the newer value.
                for (var previousMax = max; now > previousMax; previousMax = max)
                    Interlocked.CompareExchange(ref max, now, previousMax);
                Thread.SpinWait(20_000);
                Interlocked.Decrement(ref busy);
            }))).ToArray();

        await Task.WhenAll(tasks).WaitAsync(TimeSpan.FromMinutes(2), TestContext.Current.CancellationToken);
        // With two cores 2 / 4 is 0, so the limit is lifted to 1.
        Assert.InRange(max, 1, Math.Max(1, Environment.ProcessorCount / 4));
    }

    [Fact]
    public async Task Urgent_background_work_does_not_wait_for_other_background_work()
    {
        using var gate = new ManualResetEventSlim();
        var blockingTasks = Enumerable.Range(0, Environment.ProcessorCount)
            .Select(_ => BackgroundWork.Start(() => gate.Wait(TimeSpan.FromMinutes(1)))).ToArray();

        Assert.Equal(7,
            await BackgroundWork.Start(() => 7, first: true)
                .WaitAsync(TimeSpan.FromSeconds(30), TestContext.Current.CancellationToken));
        gate.Set();
        // Wait returns true only if the gate opened before its timeout.
        Assert.All(await Task.WhenAll(blockingTasks), Assert.True);
    }
}
