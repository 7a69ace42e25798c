namespace Engine;

/// <summary>
/// Runs work in the background for a page that is already on screen, in the order in which it was requested.
/// Only a quarter of the cores is used, because without a graphics card, drawing needs the others.
/// </summary>
public static class BackgroundWork
{
    private static readonly TaskScheduler BackgroundScheduler =
        new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 4)).ConcurrentScheduler;

    /// <summary>Options for parallel loops inside this work, which limit them to the same cores.</summary>
    public static readonly ParallelOptions LoopOptions = new() { TaskScheduler = null };

    /// <param name="first">Whether this is urgent: it then doesn't wait for other work, and may run on any core.</param>
    public static Task<T> Start<T>(Func<T> work, bool first = false) =>
        Task.Factory.StartNew(work, CancellationToken.None, TaskCreationOptions.None, first ? TaskScheduler.Default : BackgroundScheduler);
}
