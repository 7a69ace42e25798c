using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Returns unused memory outside the .NET heap, where images are stored, to the
/// system. The C library on Linux keeps freed memory for later. Even a few small
/// pieces that are still in use can keep large gaps between them from being returned.
/// </summary>
public static class SystemMemory
{
    private const int TrimThresholdOption = -1, MemoryMapThresholdOption = -3;

    /// <summary>
    /// Makes the C library return large pieces of memory to the system as soon
    /// as they are freed. The smaller ones that each frame needs are reused.
    /// </summary>
    internal static void ReturnLargeBlocksAtOnce() => RunOnLinux(static () =>
    {
        SetAllocatorOption(MemoryMapThresholdOption, 2 << 20);
        SetAllocatorOption(TrimThresholdOption, 64 << 20);
    });

    /// <summary>Returns unused memory to the system. This takes some hundredths of a second, so call it when nothing moves on screen.</summary>
    public static void ReturnUnusedMemory()
    {
        // The .NET runtime also keeps freed memory, unless the garbage collection is an aggressive one.
        GC.Collect(2, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        GC.WaitForPendingFinalizers();
        if (World.Exists) World.Current.FreeUnusedGraphics();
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
