/*
 * Supplies the facts about machine and build that Init, ClientInit and the metrics of
 * TallyhornDatadog fill in by themselves; apart from the constants, they are worked out at each
 * access.
 */
using System.Runtime.InteropServices;

/// <summary>What usage events tell about the machine: its type, but nothing that identifies it.</summary>
public static class TallyhornDefaults
{
    /// <summary>
    /// The metrics cut the version at the hyphen and split the rest at the dots, which gives 1, 0
    /// and 0.
    /// </summary>
    public const string BundleId = "undercut", ClientModuleVersion = "1.0.0-desktop";

    public static string ClientGameVersion => VersionUtility.GetVersion();
    public static string DeviceArchitecture => $"{RuntimeInformation.ProcessArchitecture}";
    public static double DeviceDisplayHeight => World.Current.Height;
    public static double DeviceDisplayWidth => World.Current.Width;
    public static string DeviceLanguage => DeviceLanguages.GetLanguageCode(DeviceLanguages.Current);
    public static int DeviceNrCores => Environment.ProcessorCount;

    /// <summary>The machine's memory in megabytes.</summary>
    public static long DeviceRam => GC.GetGCMemoryInfo().TotalAvailableMemoryBytes >> 20;
    public static string OsVersion => RuntimeInformation.OSDescription;
    public static string Platform => OperatingSystem.IsWindows() ? "windows"
        : OperatingSystem.IsMacOS() ? "osx"
        : OperatingSystem.IsLinux() ? "linux"
        : "?";
    public static string DeviceType => $"Unknown (platform=\"{Platform}\")";
    public static string Timezone => FormatTimezone(TimeZoneInfo.Local.GetUtcOffset(Services.Current.Clock.UtcNow));

    /// <summary>
    /// The hh:mm format of a TimeSpan leaves out the sign, so it's written separately: an offset of
    /// minus three and a half hours gives GMT-03:30, and zero gives GMT+00:00.
    /// </summary>
    public static string FormatTimezone(TimeSpan offset) =>
        $"GMT{(offset < TimeSpan.Zero ? '-' : '+')}{offset:hh\\:mm}";
}
