namespace Engine;

/// <summary>
/// Runs work in the background for a page that is already on screen, in the order in which it was requested.
/// It uses only a quarter of the processor cores. Without a graphics card, drawing needs the other cores.
/// </summary>
public static class BackgroundWork
{
    private static readonly TaskScheduler BackgroundScheduler =
        new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 4)).ConcurrentScheduler;

    /// <summary>The options for parallel loops in background work. They keep such a loop on the cores that the work may use.</summary>
    public static readonly ParallelOptions LoopOptions = new() { TaskScheduler = null };

    /// <param name="first">Whether the work is urgent. Urgent work doesn't wait for other work, and may run on any core.</param>
    public static Task<T> Start<T>(Func<T> work, bool first = false) =>
        Task.Factory.StartNew(work, CancellationToken.None, TaskCreationOptions.None, first ? TaskScheduler.Default : BackgroundScheduler);
}
