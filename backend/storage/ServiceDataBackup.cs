using System.ComponentModel;
using System.Diagnostics;
using System.IO.Compression;
using Career;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// Backs up a service into one archive, from which it can be restored on another machine: its
/// careers, and the keys by which players' games recognise it. The service can go on running meanwhile.
/// </summary>
public static class ServiceDataBackup
{
    /// <summary>The folder with the careers, within a service's profile.</summary>
    public const string CareerFolder = "career";

    private const string CareerPath = $"{CareerFolder}/{SqliteStorage.FileName}";

    /// <exception cref="StorageException">There are no careers, or they can't be read.</exception>
    public static void Write(string profile, string file)
    {
        var source = Path.Combine(profile, CareerPath);
        if (!HasCareers(profile))
            throw new StorageException($"There are no careers in {profile}. Use --profile to name another folder.",
                BackendErrorCode.ItemNotFound);
        var (copy, newFile) = ($"{file}.careers", $"{file}.new");
        try
        {
            CareerBackups.Copy(source, copy);
            // Only the owner may read the archive, because with the keys in it anybody could pose as the service.
            using (var archive = new ZipArchive(new FileStream(newFile, OwnerOnlyFile.OwnerOnlyOptions),
                ZipArchiveMode.Create))
            {
                archive.CreateEntryFromFile(copy, CareerPath);
                // Add only the files with keys and certificates, because the folder
                // may also contain backups, even the one that is being written.
                foreach (var key in Directory.GetFiles(profile)
                    .Where(file => Path.GetExtension(file) is ".key" or ".logins" or ".pfx" or ".pem"))
                    archive.CreateEntryFromFile(key, Path.GetFileName(key));
            }
            File.Move(newFile, file, overwrite: true);
        }
        catch (SqliteException error) when (error.SqliteErrorCode == SqliteStorage.DiskFullCode)
        {
            throw new StorageException($"There isn't enough space for {file}, so there is no backup.",
                BackendErrorCode.StorageFull, error);
        }
        catch (SqliteException error)
        {
            throw new StorageException("The careers can't be read, so there is no backup.",
                BackendErrorCode.StorageDamaged, error);
        }
        finally
        {
            File.Delete(copy);
            File.Delete(newFile);
        }
    }

    /// <exception cref="UnauthorizedAccessException">The folder belongs to another user.</exception>
    private static bool HasCareers(string profile)
    {
        try
        {
            // File.Exists would also return false if this user may not read the folder.
            return Directory.GetFiles(Path.Combine(profile, CareerFolder), SqliteStorage.FileName).Length > 0;
        }
        catch (DirectoryNotFoundException)
        {
            return false;
        }
    }

    /// <summary>Restores a service from its backup. Existing careers and keys are kept under other names.</summary>
    /// <returns>Whether there were such files.</returns>
    /// <exception cref="StorageException">
    /// The service is still running, or the file isn't a backup of a service.
    /// </exception>
    public static bool Restore(string profile, string file, DateTime now)
    {
        // Open the file first, so that a wrong path leaves no empty folders behind.
        using var backup = File.OpenRead(file);
        var careerFolder = Path.Combine(profile, CareerFolder);
        var restoredPaths = new List<string>();
        var wereFilesReplaced = false;
        var existingFolder = Path.GetFullPath(careerFolder);
        for (; !Directory.Exists(existingFolder); existingFolder = Path.GetDirectoryName(existingFolder)!)
            restoredPaths.Add(existingFolder);
        var unpackedFolder = Directory.CreateDirectory(Path.Combine(profile, $"restoring-{now:yyyyMMdd-HHmmss}"))
            .FullName;
        try
        {
            using var careerFolderLock = Close(careerFolder);
            ZipFile.ExtractToDirectory(backup, unpackedFolder);
            if (!CareerBackups.IsReadable(Path.Combine(unpackedFolder, CareerPath)))
                throw new InvalidDataException("its careers can't be read");
            CareerBackups.EndLoginSessions(Path.Combine(unpackedFolder, CareerPath));
            foreach (var unpackedFile in Directory.GetFiles(unpackedFolder, "*", SearchOption.AllDirectories))
            {
                var place = Path.Combine(profile, Path.GetRelativePath(unpackedFolder, unpackedFile));
                // The latest changes may still be in the write-ahead log beside the career file, so that is moved, too.
                foreach (var suffix in (string[])["", "-wal", "-shm"])
                    if (File.Exists(place + suffix))
                    {
                        File.Move(place + suffix, $"{place}.replaced-{now:yyyyMMdd-HHmmss}{suffix}", overwrite: true);
                        wereFilesReplaced = true;
                    }
                File.Move(unpackedFile, place);
                restoredPaths.Add(place);
            }
            GiveToOwnerOf(existingFolder, [.. restoredPaths, careerFolderLock.Name]);
            return wereFilesReplaced;
        }
        catch (InvalidDataException error)
        {
            throw new StorageException($"{file} isn't a complete backup. Nothing was changed.",
                BackendErrorCode.StorageDamaged, error);
        }
        finally
        {
            Directory.Delete(unpackedFolder, recursive: true);
        }
    }

    /// <summary>
    /// If root restores a backup, gives the files to the owner of the service's folder. The
    /// service may run as another user, and couldn't open files that belong to root.
    /// </summary>
    private static void GiveToOwnerOf(string folder, string[] paths)
    {
        if (!OperatingSystem.IsLinux() || !Environment.IsPrivilegedProcess) return;
        try
        {
            using var chown = Process.Start("chown", [$"--reference={folder}", "--", .. paths]);
            chown.WaitForExit();
        }
        catch (Win32Exception)
        {
            // Small containers lack this program. They usually have no other users either.
        }
    }

    private static FileStream Close(string careerFolder)
    {
        try
        {
            return SqliteStorage.TakeLock(careerFolder);
        }
        catch (StorageException error) when (error.Code == BackendErrorCode.ServiceUnavailable)
        {
            throw new StorageException("The server is still running. Stop it first.", error.Code);
        }
    }
}
