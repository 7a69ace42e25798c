namespace Backend;

/// <summary>The free space on the disk with the careers.</summary>
public static class DiskSpace
{
    private const long MinFreeBytes = 1 << 20;

    /// <returns>The free space in bytes.</returns>
    public static long GetFreeSpace(string folder) =>
        new DriveInfo(OperatingSystem.IsWindows() ? Path.GetPathRoot(Path.GetFullPath(folder))! : folder)
            .AvailableFreeSpace;

    public static StorageException CreateDiskFullException(Exception reason) =>
        new("The disk is full, so nothing can be saved. Free some space and try again.",
            Career.BackendErrorCode.StorageFull, reason);

    public static bool IsFull(string folder) => GetFreeSpace(folder) < MinFreeBytes;
}
