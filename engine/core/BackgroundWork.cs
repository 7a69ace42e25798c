namespace Engine;

/// <summary>
/// Work that other cores do for a page that is already on screen, in the order in which it was
/// requested. It gets a quarter of the cores: without a graphics card, drawing needs the others.
/// </summary>
public static class BackgroundWork
{
    private static readonly TaskScheduler Few =
        new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 4)).ConcurrentScheduler;

    /// <summary>Options for parallel loops within this work: they use only the cores that the work itself may use.</summary>
    public static readonly ParallelOptions Here = new() { TaskScheduler = null };

    /// <param name="first">Whether something waits for exactly this: it then overtakes all the others and may run on any core.</param>
    public static Task<T> Start<T>(Func<T> make, bool first = false) =>
        Task.Factory.StartNew(make, CancellationToken.None, TaskCreationOptions.None, first ? TaskScheduler.Default : Few);
}
