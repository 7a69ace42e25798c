/*
 * Checks how asset bundles get from packed content through a service into a running game, and
 * which of them are refused. The larger tests copy the game's content, change it, pack it with the
 * separate bundle tool and start a game against a service that offers the result. A made-up word
 * in the profanity list then shows whose content the game uses. The other tests need no game: they
 * compare packed versions, or open and fetch bundles directly.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using VLTShared;

namespace Tests;

public sealed class AssetBundleTests : IDisposable
{
    /// <summary>
    /// xUnit creates an instance for each test case, so content, packed bundles and profiles never
    /// carry over from one case to the next.
    /// </summary>
    private readonly string _testFolder = Directory.CreateTempSubdirectory("undercut-bundles-").FullName;

    public void Dispose() => Directory.Delete(_testFolder, recursive: true);

    [Fact]
    public void The_game_downloads_asset_bundles_from_its_server_once_and_then_reuses_them()
    {
        var contentFolder = CopyGameContentFolder();
        var profile = Path.Combine(_testFolder, "profile");
        File.WriteAllText(Path.Combine(contentFolder, "bundles", "localisation", "ProfanityList.json"), "[\"zorbel\"]");
        var traits = Path.Combine(contentFolder, "bundles", "simbalancedata", TraitManager.RACE_TRAITS_SIM_DATA_FNAME);
        // Replace changes nothing if the shipped value is no longer 6. The check for 12.75 below
        // would then fail.
        File.WriteAllText(traits, File.ReadAllText(traits).Replace("\"TYRE_WEAR\":6", "\"TYRE_WEAR\":12.75"));
        var bundleFolder = Pack(contentFolder);
        Play(bundleFolder, () =>
        {
            Assert.True(ProfaneUtility.IsProfaneName("Zorbel"));
            Assert.Contains("12.75",
                System.Text.Encoding.UTF8.GetString(DesignDataManager.GetRaceTraitsDesignDataBytes()));
        });
        // Of the content bundles, only the two with changed files are downloaded. Ordinal order
        // puts the capital A first.
        Assert.Equal(["AssetBundles", "localisation_1", "simbalancedata_1"], GetDownloadedBundles());

        // The next start uses the asset bundles that were downloaded before.
        File.WriteAllText(Path.Combine(bundleFolder, "localisation_1"), "");
        // The service's copy of localisation_1 is empty now, so the word can only come from the
        // copy in the profile.
        Play(bundleFolder, () => Assert.True(ProfaneUtility.IsProfaneName("Zorbel")));
        // Without a bundle folder on the server, the game goes back to its own content, which
        // doesn't know the word, and clears the downloaded bundles. The folder must be empty for
        // the plain Directory.Delete below, which throws otherwise.
        Play(null, () => Assert.False(ProfaneUtility.IsProfaneName("Zorbel")));
        Assert.Empty(GetDownloadedBundles());

        // The game also starts if it can't store the bundles, because
        // the disk is full or another program uses the files.
        Directory.Delete(Path.Combine(profile, "bundles"));
        // A file in place of the folder makes storing a bundle fail without needing a full disk.
        File.WriteAllText(Path.Combine(profile, "bundles"), "");
        // Packs again because localisation_1 was emptied above.
        bundleFolder = Pack(contentFolder);
        Play(bundleFolder, () => Assert.True(ProfaneUtility.IsProfaneName("Zorbel")));

        string[] GetDownloadedBundles() =>
        [
            .. Directory.EnumerateFiles(Path.Combine(profile, "bundles"))
                .Select(file => Path.GetFileNameWithoutExtension(file)).Order(StringComparer.Ordinal)
        ];

        // Runs one session with the same profile folder each time, so downloads survive between
        // calls. The check runs before the game, the service and the server are closed, in that
        // order.
        void Play(string? serverBundleFolder, Action check)
        {
            using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"), serverBundleFolder);
            using var service = new Backend.BackendService(server, 0);
            using var game = new StartedGame(profile, new() { BackendAddress = service.Address }).WaitForHomeScreen();
            check();
        }
    }

    [Fact]
    public void An_interrupted_download_is_repeated()
    {
        var contentFolder = CopyGameContentFolder();
        File.WriteAllText(Path.Combine(contentFolder, "bundles", "localisation", "ProfanityList.json"), "[\"zorbel\"]");
        using var server = StartedGame.OpenServer(Path.Combine(_testFolder, "shared"), Pack(contentFolder));
        using var service = new Backend.BackendService(server, 0);
        using var proxy = new TcpListener(IPAddress.Loopback, 0);
        proxy.Start();
        var interruptedDownloadCount = 0;
        // Accepts connections in the background until disposing the proxy makes the pending accept
        // fail.
        _ = Task.Run(async () =>
        {
            while (true) _ = ForwardConnection(await proxy.AcceptTcpClientAsync());
        });
        using var game = new StartedGame(Path.Combine(_testFolder, "profile"),
            new() { BackendAddress = $"http://{proxy.LocalEndpoint}/" }).WaitForHomeScreen();
        Assert.True(ProfaneUtility.IsProfaneName("Zorbel"));
        // Four interruptions: the request for the content address once, then three downloads. The
        // game must have repeated each of them to know the word.
        Assert.Equal(4, interruptedDownloadCount);

        async Task ForwardConnection(TcpClient incomingClient)
        {
            using var serviceClient = new TcpClient();
            await serviceClient.ConnectAsync(IPAddress.Loopback, new Uri(service.Address).Port);
            var from = incomingClient.GetStream();
            var to = serviceClient.GetStream();
            var bytes = new byte[65536];
            // Replies pass through unchanged in the background, while the loop below inspects what
            // the game sends.
            _ = to.CopyToAsync(from);
            for (int length; (length = await from.ReadAsync(bytes)) > 0; await to.WriteAsync(bytes.AsMemory(0, length)))
            {
                var isDownload = bytes.AsSpan(0, length).StartsWith("GET"u8);
                // Here continue forwards the bytes, because the loop's last clause writes them to
                // the service. Everything passes after four interruptions. Before that, a GET is
                // always stopped, and another request only if it asks for the content address and
                // nothing was interrupted yet.
                if (interruptedDownloadCount == 4 || (!isDownload && (interruptedDownloadCount > 0
                    || bytes.AsSpan(0, length).IndexOf("/GetContentAddressRequest"u8) < 0)))
                    continue;
                interruptedDownloadCount++;
                // Interruptions 1 and 2 close the connection without a reply. Numbers 3 and 4
                // promise 500 bytes but send only the 4 of "half", so the game has to notice a
                // download that is cut short.
                if (interruptedDownloadCount > 2)
                    await from.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 500\r\n\r\nhalf"u8.ToArray());
                break;
            }
            incomingClient.Dispose();
        }
    }

    /// <summary>
    /// The version changes only with data and messages that game and service must have in common.
    /// After any other change, an operator can update the service without the games.
    /// </summary>
    [Theory]
    [InlineData("shared/Messages.cs", "class Order { public short ID, Car; }", true)]
    [InlineData("shared/Messages.cs", "// Of a player.\nclass Order\n{\n    public short ID;    // his own\n}\n",
        false)]
    [InlineData("content/circuits/Spa.json", "{\"length\":8}", true)]
    [InlineData("content/store/Deals.json", "[{\"price\":9,\"name\":\"KRD_Shop_1\"}]", false)]
    [InlineData("content/store/Deals.json", "[{\"price\":5,\"name\":\"KRD_Shop_2\"}]", true)]
    [InlineData("content/texts/Shop.csv", "KRD_Shop_1,Badge,Emblem", false)]
    [InlineData("content/resources/VLTVersion.txt", "2024.3.0", true)]
    public void The_game_version_changes_only_if_older_games_could_no_longer_use_the_service(string file, string text,
        bool isDifferentVersion)
    {
        Write("content/titledata/AssetBundleSegmentCount.json", "{}");
        Write("content/resources/VLTVersion.txt", "2024.2.0");
        // Pack receives only the content folder, yet the version depends on this file, so it has
        // to stay in a folder beside the content.
        Write("shared/Messages.cs", "class Order { public short ID; }");
        Write("content/circuits/Spa.json", "{\"length\":7}");
        Write("content/store/Deals.json", "[{\"price\":5,\"name\":\"KRD_Shop_1\"}]");
        Write("content/texts/Shop.csv", "KRD_Shop_1,Badge,Badge");
        // Must be read before the change is written, since both runs pack into the same folder and
        // replace Version.txt.
        var previousVersion = Version();
        Write(file, text);
        // For example, raising the price from 5 to 9 must keep the version, while renaming
        // KRD_Shop_1 to KRD_Shop_2 must change it.
        Assert.Equal(isDifferentVersion, Version() != previousVersion);

        string Version() => File.ReadAllText(Path.Combine(Pack(Path.Combine(_testFolder, "content")), "Version.txt"));

        void Write(string path, string fileText)
        {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(_testFolder, path))!);
            File.WriteAllText(Path.Combine(_testFolder, path), fileText);
        }
    }

    [Fact]
    public void An_asset_bundle_that_was_changed_is_not_opened()
    {
        var file = Path.Combine(_testFolder, "cardimages_1");
        File.Copy(ShippedBundles.GetPath("cardimages_1"), file);
        var digest = Convert.ToHexString(System.Security.Cryptography.SHA256.HashData(File.ReadAllBytes(file)));
        // Opening the untouched copy first proves that the digest fits, so the later exception can
        // only come from the changed byte. Disposing the bundle lets go of the file before it is
        // written to.
        AssetBundle.FromFile(file, digest).Dispose();
        using (var end = File.OpenWrite(file))
        {
            // Overwrites the fifth byte from the end. The length stays the same, so checking the
            // size alone wouldn't reveal the change.
            end.Seek(-5, SeekOrigin.End);
            end.WriteByte(1);
        }
        Assert.Throws<InvalidDataException>(() => AssetBundle.FromFile(file, digest));
    }

    /// <summary>
    /// The first name leads out of the target folder, and the second names no file. ThrowsAsync
    /// accepts only this exact exception type, so a download that fails for another reason doesn't
    /// pass as a refusal.
    /// </summary>
    [Theory]
    [InlineData("../preferences")]
    [InlineData("")]
    public async Task Invalid_asset_bundle_names_are_refused(string name) =>
        await Assert.ThrowsAsync<InvalidDataException>(() =>
            BundleCache.Fetch(_testFolder, name, 1, "file:///etc/hostname", "", new(), default));

    /// <summary>
    /// Tests edit this copy, so the content that other tests share stays unchanged. File.Copy
    /// doesn't overwrite, so call this only once per test.
    /// </summary>
    private string CopyGameContentFolder()
    {
        var contentFolder = Path.Combine(_testFolder, "content");
        Directory.CreateDirectory(Path.Combine(_testFolder, "shared"));
        foreach (var file in Directory.EnumerateFiles(ContentFolder.Root, "*", SearchOption.AllDirectories))
        {
            var copy = Path.Combine(contentFolder, Path.GetRelativePath(ContentFolder.Root, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
        return contentFolder;
    }

    private string Pack(string contentFolder)
    {
        // The tool is looked up relative to the test's own output folder. First throws if it
        // hasn't been built.
        var bundleTool = Directory.EnumerateFiles(Path.Combine(AppContext.BaseDirectory, "..", "..", "BundleTool"),
            "bundletool.dll", SearchOption.AllDirectories).First();
        var bundleFolder = Path.Combine(_testFolder, "packed");
        using var run = Process.Start("dotnet", [bundleTool, "pack", contentFolder, bundleFolder]);
        run.WaitForExit();
        // A failed run stops the test here, before it can go on with missing or old bundles.
        Assert.Equal(0, run.ExitCode);
        return bundleFolder;
    }
}
