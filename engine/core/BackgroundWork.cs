namespace Engine;

/// <summary>
/// Runs work in the background for a page that is already on screen, in the order in which it was requested.
/// It uses only a quarter of the processor cores, because drawing needs the others on machines without a graphics card.
/// </summary>
public static class BackgroundWork
{
    private static readonly TaskScheduler BackgroundScheduler =
        new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 4))
            .ConcurrentScheduler;

    /// <summary>
    /// Pass these options to parallel loops in background work. Otherwise, such a loop would use all processor cores.
    /// </summary>
    public static readonly ParallelOptions ParallelLoopOptions = new() { TaskScheduler = null };

    /// <param name="first">
    /// Whether the work is urgent. Urgent work doesn't wait for other work, and may run on any core.
    /// </param>
    public static Task<T> Start<T>(Func<T> work, bool first = false) =>
        Task.Factory.StartNew(work, CancellationToken.None, TaskCreationOptions.None,
            first ? TaskScheduler.Default : BackgroundScheduler);
}
