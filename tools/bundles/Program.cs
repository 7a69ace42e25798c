using System.IO.Compression;
using System.Security.Cryptography;
using System.Text.Json;

// Packs the folders of content/bundles into the files that the game opens and the content service offers.

const string Manifest = "AssetBundles";

switch (args)
{
    case ["pack", var content, var output]:
        Pack(content, output);
        return 0;
    case ["publish", var content, var published, var bundle]:
        Publish(content, published, bundle);
        return 0;
    default:
        Console.Error.WriteLine("""
            bundletool pack CONTENT OUTPUT                 what ships with the game
            bundletool publish CONTENT PUBLISHED BUNDLE    one bundle anew, for games of this version that are out already
            """);
        return 2;
}

static void Pack(string content, string output)
{
    Directory.CreateDirectory(output);
    var versions = Read<Dictionary<string, uint>>(content, "AssetBundleVersions");
    var (entries, sums) = (new Dictionary<string, object>(), new Dictionary<string, uint>());
    foreach (var (name, segment, count) in Segments(content))
    {
        if (!versions.ContainsKey(name)) throw new InvalidDataException($"content/titledata/AssetBundleVersions.json does not list {name}.");
        var packed = Zip(Path.Combine(output, name), Path.Combine(content, "bundles", name[..name.LastIndexOf('_')]), segment, count);
        (entries[name], sums[name]) = (Entry(packed), BitConverter.ToUInt32(SHA256.HashData(packed)));
    }
    WriteManifest(Path.Combine(output, Manifest), entries);
    BuiltFile.Write(Path.Combine(output, "AssetBundleVersions.json"), JsonSerializer.SerializeToUtf8Bytes(new
    {
        bundleVersions = versions.Select(entry => new { first = entry.Key, second = entry.Value, third = sums.GetValueOrDefault(entry.Key) }),
    }));
}

static void Publish(string content, string published, string bundle)
{
    // Under the name by which games of this version ask for it: those of others have other bundles.
    var release = File.ReadAllText(Path.Combine(content, "resources", "VLTVersion.txt")).Split('.');
    var list = Path.Combine(Directory.CreateDirectory(Path.Combine(published, "titledata")).FullName, $"AssetBundleVersions_{release[0]}.{release[1]}.0.json");
    var isFirst = !File.Exists(list);
    var versions = isFirst ? Read<Dictionary<string, uint>>(content, "AssetBundleVersions") : JsonSerializer.Deserialize<Dictionary<string, uint>>(File.ReadAllText(list))!;
    // Whatever else has changed in the content since then isn't published by this.
    var entries = isFirst ? [] : ReadManifest(Path.Combine(published, $"V{versions[Manifest]}", Manifest));
    foreach (var (name, segment, count) in Segments(content))
    {
        var isNew = name.StartsWith(bundle + "_", StringComparison.Ordinal);
        if (!isNew && !isFirst) continue;
        var folder = isNew ? Next(name) : Directory.CreateTempSubdirectory("undercut-publish").FullName;
        entries[name] = Entry(Zip(Path.Combine(folder, name), Path.Combine(content, "bundles", name[..name.LastIndexOf('_')]), segment, count));
        if (!isNew) Directory.Delete(folder, recursive: true);
    }
    WriteManifest(Path.Combine(Next(Manifest), Manifest), entries);
    File.WriteAllText(list, JsonSerializer.Serialize(versions));

    // What was published for an earlier version may lie there under the same number.
    string Next(string name)
    {
        do versions[name]++;
        while (File.Exists(Path.Combine(published, $"V{versions[name]}", name)));
        return Directory.CreateDirectory(Path.Combine(published, $"V{versions[name]}")).FullName;
    }
}

static Dictionary<string, object> ReadManifest(string file)
{
    using var zip = ZipFile.OpenRead(file);
    using var stream = zip.Entries[0].Open();
    return JsonSerializer.Deserialize<Dictionary<string, Dictionary<string, object>>>(stream)!["Bundles"];
}

static T Read<T>(string content, string key) => JsonSerializer.Deserialize<T>(File.ReadAllText(Path.Combine(content, "titledata", $"{key}.json")))!;

static IEnumerable<(string Name, int Segment, int Count)> Segments(string content) =>
    Read<Dictionary<string, int>>(content, "AssetBundleSegmentCount")
        .SelectMany(bundle => Enumerable.Range(1, bundle.Value).Select(n => ($"{bundle.Key}_{n}", n, bundle.Value)));

static object Entry(byte[] file) => new { Dependencies = Array.Empty<string>(), SHA256 = Convert.ToHexString(SHA256.HashData(file)) };

// The same content gives the same bytes, so that hashes only change with it.
static byte[] Zip(string target, string folder, int segment, int count)
{
    var files = Directory.Exists(folder) ? Directory.GetFiles(folder, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal).ToArray() : [];
    return Write(target, files.Where((_, i) => i % count == segment - 1)
        .Select(file => (Path.GetRelativePath(folder, file).Replace('\\', '/'), File.ReadAllBytes(file))));
}

static void WriteManifest(string target, Dictionary<string, object> entries) =>
    Write(target, [("AssetBundleManifest.json", JsonSerializer.SerializeToUtf8Bytes(new { Bundles = entries }))]);

static byte[] Write(string target, IEnumerable<(string Name, byte[] Bytes)> files)
{
    using var memory = new MemoryStream();
    using (var zip = new ZipArchive(memory, ZipArchiveMode.Create, leaveOpen: true))
        foreach (var (name, bytes) in files)
        {
            var entry = zip.CreateEntry(name, CompressionLevel.Fastest);
            entry.LastWriteTime = new DateTimeOffset(2000, 1, 1, 0, 0, 0, TimeSpan.Zero);
            using var stream = entry.Open();
            stream.Write(bytes);
        }
    var packed = memory.ToArray();
    BuiltFile.Write(target, packed);
    return packed;
}
