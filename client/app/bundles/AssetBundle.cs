using System.IO.Compression;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using Career;
using SkiaSharp;

/// <summary>The list of all asset bundles, with the dependencies and the SHA-256 of each.</summary>
public sealed class AssetBundleManifest
{
    public sealed class BundleInfo
    {
        public string[] Dependencies = [];
        public string SHA256 = "";
    }

    public Dictionary<string, BundleInfo> Bundles = new(StringComparer.Ordinal);
}

public sealed class DownloadProgress
{
    public long TotalBytes, ReceivedBytes;
}

/// <summary>
/// An asset bundle: named pieces of data from one file or folder. They
/// contain no code, and their names are only used to look them up.
/// </summary>
public sealed class AssetBundle : IDisposable
{
    private readonly Dictionary<string, Func<byte[]>> _fileReadersByName = new(StringComparer.Ordinal);
    private readonly Dictionary<(string, Type), object> _loadedAssets = [];
    private IDisposable? _archive;

    public IEnumerable<string> AssetNames =>
        _fileReadersByName.Keys.Select(Path.GetFileNameWithoutExtension).Distinct().OfType<string>();

    /// <exception cref="InvalidDataException">The file doesn't have this SHA-256, or isn't a valid bundle.</exception>
    public static AssetBundle FromFile(string file, string? digest) =>
        Read(Path.GetFileName(file), File.ReadAllBytes(file), digest);

    /// <param name="digest">
    /// The SHA-256 that the data must have; null for the manifest, which lists those of all other bundles.
    /// </param>
    /// <exception cref="InvalidDataException">The data doesn't have this SHA-256, or isn't a valid bundle.</exception>
    public static AssetBundle Read(string name, byte[] bytes, string? digest)
    {
        if (digest != null && !Convert.ToHexString(SHA256.HashData(bytes))
            .Equals(digest, StringComparison.OrdinalIgnoreCase))
            throw new InvalidDataException($"{name} is damaged, or isn't the published version.");
        var bundle = new AssetBundle();
        var zip = new ZipArchive(new MemoryStream(bytes));
        bundle._archive = zip;
        foreach (var entry in zip.Entries)
            bundle._fileReadersByName[entry.FullName] = () =>
            {
                using var stream = entry.Open();
                using var copy = new MemoryStream();
                stream.CopyTo(copy);
                return copy.ToArray();
            };
        return bundle;
    }

    public static AssetBundle FromFolder(string folder)
    {
        var bundle = new AssetBundle();
        if (Directory.Exists(folder))
            foreach (var file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories))
                bundle._fileReadersByName[Path.GetRelativePath(folder, file).Replace('\\', '/')] =
                    () => File.ReadAllBytes(file);
        return bundle;
    }

    public T? FindAsset<T>(string name) where T : class
    {
        if (_loadedAssets.TryGetValue((name, typeof(T)), out var loadedAsset)) return (T)loadedAsset;
        var fileReader = _fileReadersByName.GetValueOrDefault(name)
            ?? _fileReadersByName.GetValueOrDefault(name + ".json")
            ?? _fileReadersByName.GetValueOrDefault(name + ".png")
            ?? _fileReadersByName.GetValueOrDefault(name + ".txt")
            ?? _fileReadersByName.GetValueOrDefault(name + ".bytes");
        if (fileReader == null) return null;
        var asset = DecodeAsset(typeof(T), fileReader()) as T;
        if (asset != null) _loadedAssets[(name, typeof(T))] = asset;
        return asset;
    }

    private const string SceneExtension = ".scene";
    public IEnumerable<string> ScenePaths =>
        _fileReadersByName.Keys.Where(name => name.EndsWith(SceneExtension, StringComparison.Ordinal));

    /// <summary>Reads the whole bundle now, so that no file has to be read while its content is on screen.</summary>
    public void LoadAll()
    {
        foreach (var name in _fileReadersByName.Keys)
            if (!_loadedAssets.ContainsKey((name, typeof(byte[]))))
                _loadedAssets[(name, typeof(byte[]))] = _fileReadersByName[name]();
    }

    public void ClearLoadedAssets() => _loadedAssets.Clear();

    private static object? DecodeAsset(Type type, byte[] bytes)
    {
        if (type == typeof(byte[])) return bytes;
        if (type == typeof(SKImage)) return SKImage.FromEncodedData(bytes);
        if (type == typeof(Sprite))
            return SKImage.FromEncodedData(bytes) is { } picture ? new ImageSprite(picture) : null;
        var text = System.Text.Encoding.UTF8.GetString(bytes).TrimStart('\uFEFF');
        return type == typeof(string) ? text : Json.Read(text, type);
    }

    public void Dispose() => _archive?.Dispose();
}

/// <summary>The asset bundles that were shipped with the game.</summary>
public static class ShippedBundles
{
    public const string VersionsFileName = "AssetBundleVersions.json";

    public static string Folder { get; } =
        Path.Combine(AppContext.BaseDirectory, AssetBundleManager.MANIFEST_BUNDLE_NAME);

    public static string GetPath(string name) => Path.Combine(Folder, name);

    public static AssetBundleVersionsAsset? ReadVersions()
    {
        var file = Path.Combine(Folder, VersionsFileName);
        if (System.IO.File.Exists(file)) return Json.ReadFile<AssetBundleVersionsAsset>(file);
        Debug.LogError($"Could not load local asset bundle versions file from {file}");
        return null;
    }
}

/// <summary>
/// Asset bundles that were published after the game. They are
/// downloaded once, and stored next to the player's settings.
/// </summary>
public static class BundleCache
{
    public static string Folder =>
        Path.Combine(World.Current.Options.SaveDataFolder ?? Path.Combine(Path.GetTempPath(), "undercut"), "bundles");

    private static string GetPath(string folder, string name, uint version) =>
        Path.Combine(folder, $"{name}.V{version}");

    /// <summary>
    /// Whether a bundle's name is safe to use in a path. Names come
    /// from the remote configuration, so only plain ones are allowed.
    /// </summary>
    private static bool IsSafeName(string name) => name == AssetBundleManager.MANIFEST_BUNDLE_NAME
        || (name.Length > 0 && name.All(c => c is >= 'a' and <= 'z' or >= '0' and <= '9' or '_'));

    /// <summary>
    /// Deletes all downloaded bundles except <paramref name="keptBundles"/>. The game doesn't need them
    /// any more, because the service doesn't list them or they now come with the game.
    /// </summary>
    public static void DeleteAllExcept(IEnumerable<(string Name, uint Version)> keptBundles)
    {
        if (!Directory.Exists(Folder)) return;
        foreach (var outdatedFile in Directory.EnumerateFiles(Folder)
            .Except(keptBundles.Select(bundle => GetPath(Folder, bundle.Name, bundle.Version))))
            try
            {
                System.IO.File.Delete(outdatedFile);
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                // Keep the file for now, because Windows can't delete it
                // while another program reads it. The next start tries again.
            }
    }

    /// <param name="digest">
    /// The SHA-256 that the file must have. A stored file with another one is ignored, because
    /// different services may use the same version numbers. Null to always download the file.
    /// </param>
    public static async Task<AssetBundle> Fetch(string folder, string name, uint version, string url, string? digest,
        DownloadProgress progress, CancellationToken cancel)
    {
        if (!IsSafeName(name)) throw new InvalidDataException($"\"{name}\" isn't a valid bundle name.");
        var file = GetPath(folder, name, version);
        if (digest != null && System.IO.File.Exists(file))
            try
            {
                return AssetBundle.FromFile(file, digest);
            }
            catch (Exception error) when (error is InvalidDataException or IOException or UnauthorizedAccessException)
            {
                // The stored file is damaged or another version, so download the right one.
            }

        using var receivedData = new MemoryStream();
        using (var httpClient = new Uri(url).IsFile ? null : Backend.ServiceAddress.CreateClient(url))
        await using (var source = await Open(httpClient, new Uri(url), progress, cancel))
        {
            var buffer = new byte[64 * 1024];
            // A lost connection isn't always reported, so the download ends when no data has come for a while.
            using var inactivityTimeout = CancellationTokenSource.CreateLinkedTokenSource(cancel);
            inactivityTimeout.CancelAfter(MaxTimeWithoutData);
            progress.ReceivedBytes = 0;
            for (int byteCount;
                (byteCount = await source.ReadAsync(buffer, inactivityTimeout.Token)) > 0;
                inactivityTimeout.CancelAfter(MaxTimeWithoutData))
            {
                receivedData.Write(buffer, 0, byteCount);
                progress.ReceivedBytes += byteCount;
            }
        }
        var bundle = AssetBundle.Read(name, receivedData.ToArray(), digest);
        Save(file, receivedData.ToArray());
        return bundle;
    }

    private static void Save(string file, byte[] bytes)
    {
        try
        {
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            System.IO.File.WriteAllBytes($"{file}.part", bytes);
            System.IO.File.Move($"{file}.part", file, overwrite: true);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // The disk is full, or another program is reading the old file. The next start downloads the bundle again.
        }
    }

    private static readonly TimeSpan MaxTimeWithoutData = TimeSpan.FromSeconds(20);

    /// <summary>Whether the next try may succeed, because the connection broke or the service was too busy.</summary>
    public static bool IsTransient(Exception? error) =>
        error is HttpRequestException
            {
                StatusCode: null or HttpStatusCode.TooManyRequests or >= HttpStatusCode.InternalServerError
            }
            or HttpIOException or IOException { InnerException: SocketException };

    private static async Task<Stream> Open(HttpClient? httpClient, Uri url, DownloadProgress progress,
        CancellationToken cancel)
    {
        if (httpClient == null)
        {
            var stream = System.IO.File.OpenRead(url.LocalPath);
            progress.TotalBytes = stream.Length;
            return stream;
        }
        httpClient.Timeout = MaxTimeWithoutData;
        var reply = await httpClient.GetAsync("", HttpCompletionOption.ResponseHeadersRead, cancel);
        reply.EnsureSuccessStatusCode();
        progress.TotalBytes = reply.Content.Headers.ContentLength ?? 0;
        return await reply.Content.ReadAsStreamAsync(cancel);
    }
}
