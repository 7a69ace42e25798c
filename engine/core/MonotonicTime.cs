using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A clock that can't be set, and keeps running while the machine sleeps. The system's
/// clock jumps when it is corrected, and the usual stopwatches stop during sleep.
/// </summary>
public static partial class MonotonicTime
{
    private const int LinuxBootTimeClock = 7, MacMonotonicClock = 6;

    public static TimeSpan Now
    {
        get
        {
            if (OperatingSystem.IsWindows()) return TimeSpan.FromMilliseconds(GetTickCount64());
            var clock = OperatingSystem.IsMacOS() ? MacMonotonicClock : LinuxBootTimeClock;
            return GetTime(clock, out var time) == 0
                ? TimeSpan.FromSeconds((long)time.Seconds) + TimeSpan.FromMicroseconds(time.Nanoseconds / 1000)
                : TimeSpan.FromMilliseconds(Environment.TickCount64);
        }
    }

    [StructLayout(LayoutKind.Sequential)]
    private struct NativeTimespec
    {
        public nint Seconds, Nanoseconds;
    }

    [LibraryImport("libc", EntryPoint = "clock_gettime")]
    private static partial int GetTime(int clockId, out NativeTimespec time);

    [LibraryImport("kernel32")]
    private static partial ulong GetTickCount64();
}
