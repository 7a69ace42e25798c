using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.RegularExpressions;

// Packs the folders of content/bundles into the files that games open. Also writes a version number for games and
// services: they only work together if they have the same one.

const string ManifestBundleName = "AssetBundles";

if (args is not ["pack", var contentFolder, var output])
{
    Console.Error.WriteLine("bundletool pack CONTENT OUTPUT");
    return 2;
}

var versionFile = Path.Combine(contentFolder, "resources", "VLTVersion.txt");
var version = File.Exists(versionFile) ? File.ReadAllText(versionFile).Trim() : "";
if (!Regex.IsMatch(version, @"^\d+\.\d+\.\d+$"))
{
    Console.Error.WriteLine(
        $"{versionFile}(1): error VERSION1: There must be a version like 2024.1.0, not \"{version}\".");
    return 1;
}

Directory.CreateDirectory(output);
var (entries, versionsOfBundles) = (new Dictionary<string, object>(), new List<object>());
var bundleListing = "";
foreach (var (bundle, count) in JsonSerializer.Deserialize<Dictionary<string, int>>(
    File.ReadAllText(Path.Combine(contentFolder, "titledata", "AssetBundleSegmentCount.json")))!)
{
    var folder = Path.Combine(contentFolder, "bundles", bundle);
    var files = Directory.Exists(folder) ? FindFiles(folder, "*").Order(StringComparer.Ordinal).ToArray() : [];
    for (var n = 1; n <= count; n++)
        Pack($"{bundle}_{n}",
        [
            .. files.Where((_, i) => i % count == n - 1).Select(file =>
                (Path.GetRelativePath(folder, file).Replace('\\', '/'), File.ReadAllBytes(file)))
        ]);
}
Pack(ManifestBundleName, [("AssetBundleManifest.json", JsonSerializer.SerializeToUtf8Bytes(new { Bundles = entries }))],
    bundleListing);
GeneratedFileWriter.WriteIfChanged(Path.Combine(output, "AssetBundleVersions.json"),
    JsonSerializer.SerializeToUtf8Bytes(new { bundleVersions = versionsOfBundles }));

GeneratedFileWriter.WriteIfChanged(Path.Combine(output, "Version.txt"),
    Encoding.ASCII.GetBytes($"{version}.{Number(ReadVersionHashInput(contentFolder)) % 1_000_000}"));
return 0;

// Computes a bundle's version from its content, so that nobody has to raise it by hand. Doesn't
// use the packed file, because packing may give a different file on another machine.
void Pack(string name, (string Name, byte[] Bytes)[] files, string? textToHash = null)
{
    var zippedFiles = Zip(files);
    GeneratedFileWriter.WriteIfChanged(Path.Combine(output, name), zippedFiles);
    textToHash ??=
        string.Concat(files.Select(file => $"{file.Name} {Convert.ToHexString(SHA256.HashData(file.Bytes))} "));
    bundleListing += $"{name} {textToHash}";
    var hash = SHA256.HashData(zippedFiles);
    entries[name] = new { Dependencies = Array.Empty<string>(), SHA256 = Convert.ToHexString(hash) };
    versionsOfBundles.Add(new { first = name, second = Number(textToHash), third = BitConverter.ToUInt32(hash) });
}

static int Number(string textToHash) =>
    (int)(BitConverter.ToUInt32(SHA256.HashData(Encoding.UTF8.GetBytes(textToHash))) >> 1);

// Leaves out hidden files, because macOS creates a .DS_Store in every folder that is opened in Finder.
static IEnumerable<string> FindFiles(string folder, string pattern) =>
    Directory.EnumerateFiles(folder, pattern, SearchOption.AllDirectories)
        .Where(file => !Path.GetFileName(file).StartsWith('.'));

// Returns the text from which the version number is calculated. It contains everything that
// must be the same in a game and its service: the shared code, and the content files that both
// read. Comments and white space are left out. The service sends other content to the games.
// Only the text keys in it are included, because a game can't show texts that it doesn't have.
static string ReadVersionHashInput(string contentFolder)
{
    var sharedFileContents = FindFiles(Path.Combine(contentFolder, "..", "shared"), "*.cs")
        .Select(file => Regex.Replace(File.ReadAllText(file), @"(?<!\S)//.*", "")).ToList();
    var textKeys = new SortedSet<string>(StringComparer.Ordinal);
    foreach (var folder in Directory.EnumerateDirectories(contentFolder))
    foreach (var file in FindFiles(folder, "*").Where(file => !file.EndsWith(".md", StringComparison.Ordinal)))
        switch (Path.GetFileName(folder))
        {
            case "texts" or "ui" or "sounds" or "tutorial" or "resources" or "published":
                break;
            case "bundles" or "titledata" or "store" or "dilemmas":
                textKeys.UnionWith(Regex.Matches(File.ReadAllText(file), @"KRD_\w+").Select(text => text.Value));
                break;
            default:
                sharedFileContents.Add(File.ReadAllText(file));
                break;
        }
    return string.Concat(sharedFileContents.Select(text => Regex.Replace(text, @"\s", "")).Order(StringComparer.Ordinal)
        .Concat(textKeys));
}

static byte[] Zip((string Name, byte[] Bytes)[] files)
{
    using var zipStream = new MemoryStream();
    using (var zip = new ZipArchive(zipStream, ZipArchiveMode.Create, leaveOpen: true))
        foreach (var (name, bytes) in files)
        {
            var entry = zip.CreateEntry(name, CompressionLevel.Fastest);
            entry.LastWriteTime = new DateTimeOffset(2000, 1, 1, 0, 0, 0, TimeSpan.Zero);
            using var stream = entry.Open();
            stream.Write(bytes);
        }
    return zipStream.ToArray();
}
