using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The memory beside the runtime's own, where pictures lie. The C library on Linux keeps what is freed for the next one, and what
/// is still in use between the gaps holds all of them.
/// </summary>
public static class SystemMemory
{
    private const int TrimThreshold = -1, MapThreshold = -3;

    /// <summary>Large pieces get pages of their own, which go back when they are freed. What single frames need stays in the heap.</summary>
    internal static void KeepLargePiecesApart() => Ask(static () =>
    {
        SetOption(MapThreshold, 2 << 20);
        SetOption(TrimThreshold, 64 << 20);
    });

    /// <summary>Takes some hundredths of a second: for moments in which nothing moves.</summary>
    public static void GiveBack()
    {
        // The runtime, too, keeps what it has freed unless it is told that nothing else follows.
        GC.Collect(2, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        GC.WaitForPendingFinalizers();
        if (World.Exists) World.Current.ForgetPictures();
        Ask(static () => Trim(0));
    }

    private static void Ask(Action action)
    {
        if (!OperatingSystem.IsLinux()) return;
        try
        {
            action();
        }
        catch (Exception error) when (error is EntryPointNotFoundException or DllNotFoundException)
        {
            // Other C libraries have no such options, and don't need them.
        }
    }

    [DllImport("libc", EntryPoint = "mallopt")]
    private static extern int SetOption(int option, int value);

    [DllImport("libc", EntryPoint = "malloc_trim")]
    private static extern int Trim(nuint kept);
}
