/*
 * Checks how a started game fetches asset bundles that were published after its release, keeps
 * them in its profile and refuses files that differ from what was published. The tests run the
 * external bundle tool to fill a publication folder, start a whole game with that folder as its
 * source, and then read values through the running game or list what the profile has kept.
 * Publications, changed content and profiles all lie in one temporary folder per test, which is
 * deleted at the end.
 */
using System.Diagnostics;
using VLTShared;

namespace Tests;

public sealed class BundleTests : IDisposable
{
    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-bundles-").FullName;

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    [Fact]
    public void A_bundle_that_came_out_later_is_downloaded_once_and_kept()
    {
        var published = Path.Combine(_folder, "published");
        Publish(published, "cardimages");
        var profile = Path.Combine(_folder, "profile");
        using (new StartedGame(profile, new() { Published = published }).AtHome())
            Assert.NotNull(AssetBundleManager.instance.GetAsset<string>("PlayerMottos", AssetBundleNames.CARD_IMAGES));
        Assert.Equal(["AssetBundles.V2", "cardimages_1.V2"], Kept(profile));

        // The next start takes what it has.
        File.WriteAllText(Path.Combine(published, "V2", "cardimages_1"), "");
        // Two files as before: the emptied publication has neither replaced nor removed what was
        // kept.
        using (new StartedGame(profile, new() { Published = published }).AtHome()) Assert.Equal(2, Kept(profile).Length);

        // Elsewhere, or after an update, another one bears the same number.
        var (content, fresh) = (CopyContent(), Path.Combine(_folder, "fresh"));
        // Changes the content but not the bundle's number, so a game that compared numbers alone
        // would keep the old file.
        File.AppendAllText(Path.Combine(content, "bundles", "cardimages", "PlayerMottos.json"), "// another");
        Publish(fresh, "cardimages", content);
        using (new StartedGame(profile, new() { Published = fresh }).AtHome())
            Assert.EndsWith("another", AssetBundleManager.instance.GetAsset<string>("PlayerMottos", AssetBundleNames.CARD_IMAGES));
        // Without a publication folder, the start clears the kept bundles but leaves their folder,
        // which Kept needs to exist.
        using (new StartedGame(profile).AtHome()) Assert.Empty(Kept(profile));
    }

    [Fact]
    public void What_came_out_later_holds_for_names_and_for_races()
    {
        var (content, published) = (CopyContent(), Path.Combine(_folder, "published"));
        File.WriteAllText(Path.Combine(content, "bundles", "localisation", "ProfanityList.json"), "[\"zorbel\"]");
        var traits = Path.Combine(content, "bundles", "simbalancedata", TraitManager.RACE_TRAITS_SIM_DATA_FNAME);
        // If the text to replace were missing, the file would stay as it is and the check for
        // 12.75 below would fail.
        File.WriteAllText(traits, File.ReadAllText(traits).Replace("\"TYRE_WEAR\":10", "\"TYRE_WEAR\":12.75"));
        Publish(published, "localisation", content);
        Publish(published, "simbalancedata", content);

        using var game = new StartedGame(Path.Combine(_folder, "profile"), new() { Published = published }).AtHome();
        Assert.True(ProfaneUtility.IsProfaneName("Zorbel"));
        Assert.Contains("12.75", System.Text.Encoding.UTF8.GetString(DesignDataManager.GetRaceTraitsDesignDataBytes()));
    }

    [Fact]
    public void A_bundle_that_is_not_the_published_one_is_not_opened()
    {
        var file = Path.Combine(_folder, "cardimages_1");
        File.Copy(ShippedBundles.File("cardimages_1"), file);
        var digest = Convert.ToHexString(System.Security.Cryptography.SHA256.HashData(File.ReadAllBytes(file)));
        AssetBundle.OfFile(file, digest).Dispose();
        // Overwrites the fifth byte from the end. The length stays the same, so the digest has to
        // reveal the change.
        using (var end = File.OpenWrite(file)) { end.Seek(-5, SeekOrigin.End); end.WriteByte(1); }
        Assert.Throws<InvalidDataException>(() => AssetBundle.OfFile(file, digest));
    }

    [Theory]
    [InlineData("../preferences")]
    [InlineData("")]
    public async Task Names_from_outside_become_no_paths(string name) =>
        await Assert.ThrowsAsync<InvalidDataException>(() => BundleCache.Fetch(_folder, name, 1, "file:///etc/hostname", "", new(), default));

    /// <summary>
    /// Works once per test, because File.Copy refuses to overwrite the files of an earlier copy.
    /// </summary>
    private string CopyContent()
    {
        var content = Path.Combine(_folder, "content");
        foreach (var file in Directory.EnumerateFiles(ContentFolder.Root, "*", SearchOption.AllDirectories))
        {
            var copy = Path.Combine(content, Path.GetRelativePath(ContentFolder.Root, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
        return content;
    }

    private static string[] Kept(string profile) =>
        [.. Directory.EnumerateFiles(Path.Combine(profile, "bundles")).Select(file => Path.GetFileName(file)).Order(StringComparer.Ordinal)];

    /// <summary>
    /// Runs the tool in a process of its own and waits for it, so the bundle is complete on return.
    /// Without a content folder, it publishes the shipped content. The tool must have been built
    /// before, or First throws.
    /// </summary>
    private static void Publish(string published, string bundle, string? content = null)
    {
        var tool = Directory.EnumerateFiles(Path.Combine(AppContext.BaseDirectory, "..", "..", "BundleTool"), "bundletool.dll", SearchOption.AllDirectories).First();
        using var run = Process.Start("dotnet", [tool, "publish", content ?? ContentFolder.Root, published, bundle]);
        run.WaitForExit();
        Assert.Equal(0, run.ExitCode);
    }
}
