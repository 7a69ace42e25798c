namespace Engine;

/// <summary>
/// What other cores make ready for a page that is already seen, in the order in which it was asked for. A quarter of them may do
/// that: where no graphics card draws, the picture needs the others.
/// </summary>
public static class Preparation
{
    private static readonly TaskScheduler Few =
        new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, Math.Max(1, Environment.ProcessorCount / 4)).ConcurrentScheduler;

    /// <summary>Loops that run beside each other stay on the cores of the task that began them.</summary>
    public static readonly ParallelOptions Here = new() { TaskScheduler = null };

    /// <param name="first">Somebody waits for just this: it passes all the others, on any core.</param>
    public static Task<T> Start<T>(Func<T> make, bool first = false) =>
        Task.Factory.StartNew(make, CancellationToken.None, TaskCreationOptions.None, first ? TaskScheduler.Default : Few);
}
