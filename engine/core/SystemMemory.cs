using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Gives memory that the game has freed back to the operating system. On Linux, the C library
/// would otherwise keep most of the freed memory outside the .NET heap, where images are stored.
/// </summary>
public static class SystemMemory
{
    private const int MallocTrimThresholdOption = -1, MallocMmapThresholdOption = -3;

    /// <summary>
    /// Makes the C library return large pieces of memory to the system as soon
    /// as they are freed. The smaller ones that each frame needs are reused.
    /// </summary>
    internal static void ConfigureMemoryReturnToSystem() => RunOnLinux(static () =>
    {
        SetAllocatorOption(MallocMmapThresholdOption, 2 << 20);
        SetAllocatorOption(MallocTrimThresholdOption, 64 << 20);
    });

    /// <summary>
    /// Returns unused memory to the system. This takes some hundredths
    /// of a second, so call it when nothing moves on screen.
    /// </summary>
    public static void ReturnUnusedMemory()
    {
        // Collect garbage in the aggressive mode, because the .NET runtime would otherwise keep the freed memory, too.
        GC.Collect(2, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        GC.WaitForPendingFinalizers();
        if (World.Exists) World.Current.FreeUnusedGraphicsMemory();
        RunOnLinux(static () => TrimHeap(0));
    }

    private static void RunOnLinux(Action action)
    {
        if (!OperatingSystem.IsLinux()) return;
        try
        {
            action();
        }
        catch (Exception error) when (error is EntryPointNotFoundException or DllNotFoundException)
        {
            // Do nothing if another C library is used: it lacks these functions, and doesn't need them.
        }
    }

    [DllImport("libc", EntryPoint = "mallopt")]
    private static extern int SetAllocatorOption(int option, int value);

    [DllImport("libc", EntryPoint = "malloc_trim")]
    private static extern int TrimHeap(nuint bytesToKeep);
}
