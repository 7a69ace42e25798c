using System.IO.Compression;
using Career;
using Microsoft.Data.Sqlite;

namespace Backend;

/// <summary>
/// All that a service needs to go on elsewhere, in one archive: its careers as they are at this moment, and the keys by which
/// players know it. It is made while the service runs.
/// </summary>
public static class ServiceBackup
{
    /// <summary>Where a service's profile has its careers.</summary>
    public const string CareerFolder = "career";

    private const string Careers = $"{CareerFolder}/{SqliteStorage.FileName}";

    /// <exception cref="StorageException">There is nothing to copy, or it doesn't read.</exception>
    public static void Write(string profile, string file)
    {
        var source = Path.Combine(profile, Careers);
        if (!File.Exists(source)) throw new StorageException($"There are no careers in {profile}. Use --profile to name another folder.", BackendErrorCode.ItemNotFound);
        var (copy, fresh) = ($"{file}.careers", $"{file}.new");
        try
        {
            CareerBackups.Copy(source, copy);
            // Only the owner may read the archive: whoever has the keys can pass for the service.
            using (var archive = new ZipArchive(new FileStream(fresh, KeyFile.ForOwner), ZipArchiveMode.Create))
            {
                archive.CreateEntryFromFile(copy, Careers);
                // Only these types of files, because backups may be in that folder, too, this one among them.
                foreach (var key in Directory.GetFiles(profile).Where(file => Path.GetExtension(file) is ".key" or ".logins" or ".pfx" or ".pem"))
                    archive.CreateEntryFromFile(key, Path.GetFileName(key));
            }
            File.Move(fresh, file, overwrite: true);
        }
        catch (SqliteException error)
        {
            throw new StorageException("The careers can't be read, so there is no backup.", BackendErrorCode.StorageDamaged, error);
        }
        finally
        {
            File.Delete(copy);
            File.Delete(fresh);
        }
    }

    /// <summary>Puts everything back where it was. What lies there now is kept under another name.</summary>
    /// <exception cref="StorageException">The service still runs, or that is no such archive.</exception>
    public static void Restore(string profile, string file, DateTime now)
    {
        var folder = Path.Combine(profile, CareerFolder);
        var unpacked = Directory.CreateDirectory(Path.Combine(profile, $"restoring-{now:yyyyMMdd-HHmmss}")).FullName;
        try
        {
            using var door = Close(folder);
            ZipFile.ExtractToDirectory(file, unpacked);
            if (!CareerBackups.IsReadable(Path.Combine(unpacked, Careers))) throw new InvalidDataException("its careers can't be read");
            CareerBackups.EndLogins(Path.Combine(unpacked, Careers));
            foreach (var found in Directory.GetFiles(unpacked, "*", SearchOption.AllDirectories))
            {
                var place = Path.Combine(profile, Path.GetRelativePath(unpacked, found));
                // The last changes to a career file may still be in the files beside it, so those go with it.
                foreach (var suffix in (string[])["", "-wal", "-shm"])
                    if (File.Exists(place + suffix)) File.Move(place + suffix, $"{place}.replaced-{now:yyyyMMdd-HHmmss}{suffix}", overwrite: true);
                File.Move(found, place);
            }
        }
        catch (InvalidDataException error)
        {
            throw new StorageException($"{file} isn't a complete backup. Nothing was changed.", BackendErrorCode.StorageDamaged, error);
        }
        finally
        {
            Directory.Delete(unpacked, recursive: true);
        }
    }

    private static FileStream Close(string folder)
    {
        try
        {
            return SqliteStorage.TakeLock(folder);
        }
        catch (StorageException error) when (error.Code == BackendErrorCode.ServiceUnavailable)
        {
            throw new StorageException("The server is still running. Stop it first.", error.Code);
        }
    }
}
