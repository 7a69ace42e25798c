/*
 * Keeps the content bundles open by name and brings them to the versions that the title data asks
 * for. OnPlayFabConnected reads those versions and loads the manifest; in ReadyToDownload,
 * DownloadAssetBundles can load the rest with their dependencies, which ends in Finished. Start
 * takes each bundle from the shipped files or through the cache and puts it in mLoads, from where
 * the coroutine Collect moves it to mAssetBundles, which the asset lookups read. Without published
 * versions, the content folders are opened directly and the state goes straight to Finished.
 */
using System.Security.Cryptography;
using Career;
using VLTShared;

public static class AssetBundleNames
{
    public const string CARD_BALANCE_DATA = "cardbalancedata", CARD_IMAGES = "cardimages", CIRCUIT_DATA = "circuitdata",
        LIVERIES = "liveriesdata", VEHICLES = "vehicledata", SIM_BALANCE_DATA = "simbalancedata", LOCALISATION_DATA = "localisation",
        FELIVERY_DATA = "feliverydata", STOCKLIVERY_DATA = "stockliverydata", CONCEPTLIVERY_DATA = "conliverydata",
        RETROLIVERY_DATA = "retroliverydata", EVENT_DATA = "eventdata", TOURNAMENT_DATA = "tournamentdata", COUNTRY_DATA = "countrydata";

    /// <summary>
    /// These are prefixes without a segment number. OpenShipped opens one folder for each of them.
    /// </summary>
    public static readonly IReadOnlyList<string> assetBundlesToLoad =
    [
        CARD_BALANCE_DATA, CARD_IMAGES, CIRCUIT_DATA, LIVERIES, VEHICLES, SIM_BALANCE_DATA, LOCALISATION_DATA, FELIVERY_DATA,
        STOCKLIVERY_DATA, CONCEPTLIVERY_DATA, RETROLIVERY_DATA, EVENT_DATA, TOURNAMENT_DATA, COUNTRY_DATA,
    ];
}

/// <summary>
/// The game's content comes in bundles. Those that shipped with the game serve as long as the remote configuration names
/// the same version; newer ones are downloaded once and kept. Each is checked against the manifest before it is opened.
/// </summary>
public sealed class AssetBundleManager : IDisposable
{
    /// <summary>
    /// OpenShipped skips ReadyToDownload. When a load fails for good, the state stays where it was,
    /// so Finished is reached only through OpenShipped or a completed download run.
    /// </summary>
    public enum State { PlayfabDisconnected, CheckingVersionData, ReadyToDownload, Finished }

    public const string MANIFEST_BUNDLE_NAME = "AssetBundles", Manifest = "AssetBundleManifest";

    /// <summary>
    /// Work may already be completed when the record is made, as it is for shipped files. Their
    /// Progress is a fresh one that no download fills.
    /// </summary>
    private sealed record Load(string Name, uint Version, Task<AssetBundle> Work, DownloadProgress Progress);

    /// <summary>
    /// The keys are full segment names such as "cardimages_1"; only the manifest has no number.
    /// </summary>
    private readonly Dictionary<string, AssetBundle> mAssetBundles = new(StringComparer.Ordinal);
    private readonly List<Load> mLoads = [];
    /// <summary>
    /// Cancelled in Dispose and not renewed, so a disposed manager can't finish another load.
    /// DestroyInstance drops it, and the next use of instance creates a new one.
    /// </summary>
    private readonly CancellationTokenSource mCancel = new();
    private AssetBundleManifest mAssetManifest = new();
    /// <summary>
    /// Both are keyed by full segment name, while the segment counts below are keyed by prefix. A
    /// name leaves the local versions once loading it has failed.
    /// </summary>
    private Dictionary<string, uint> mAssetBundleVersions = [], mLocalAssetBundleVersions = [];
    private Dictionary<string, int> mAssetBundlePrefixSegments = [];

    public static AssetBundleManager instance => Services.Current.AssetBundles ??= new();

    public static void DestroyInstance()
    {
        // Reads the service directly, because the instance property would create a manager only to
        // dispose of it.
        Services.Current.AssetBundles?.Dispose();
        Services.Current.AssetBundles = null;
    }

    public State state { get; private set; }

    /// <summary>What is still on its way.</summary>
    public string Pending => string.Join(", ", mLoads.Select(load => load.Name));

    /// <summary>All bundles straight from the authored folder: for tests and tools that run without a login.</summary>
    public static AssetBundleManager OpenAuthored()
    {
        DestroyInstance();
        instance.OpenShipped();
        return instance;
    }

    private void OpenShipped()
    {
        foreach (var name in AssetBundleNames.assetBundlesToLoad)
        {
            // Each folder counts as a single segment, so that Segments and the lookups work as
            // they do for downloaded bundles.
            mAssetBundlePrefixSegments[name] = 1;
            mAssetBundles[name + "_1"] = AssetBundle.OfFolder(ContentFolder.Path("bundles", name));
        }
        SetState(State.Finished);
    }

    // ---- Bringing them up to date ----

    public void OnPlayFabConnected()
    {
        SetState(State.CheckingVersionData);
        var title = Game.instance.titleDataManager;
        mAssetBundleVersions = title.GetDataOrDefault<Dictionary<string, uint>>("AssetBundleVersions", null!) ?? [];
        mAssetBundlePrefixSegments = title.GetDataOrDefault<Dictionary<string, int>>("AssetBundleSegmentCount", null!) ?? [];
        if (mAssetBundleVersions.Count == 0 && mAssetBundlePrefixSegments.Count == 0)
        {
            // Nothing was published after the game: all of it lies beside the program.
            OpenShipped();
            return;
        }
        // Only one of the two tables is there, so neither way of loading can go on, and the state
        // stays at CheckingVersionData.
        if (mAssetBundleVersions.Count == 0 || mAssetBundlePrefixSegments.Count == 0)
        {
            Debug.LogError("Could not get bundle version data from playfab!");
            return;
        }
        mLocalAssetBundleVersions = ShippedBundles.Versions();
        // The manifest has to come first and alone, because Start and DownloadAssetBundles look up
        // the digests and dependencies of the other bundles in it.
        Begin([MANIFEST_BUNDLE_NAME], () =>
        {
            mAssetManifest = mAssetBundles[MANIFEST_BUNDLE_NAME].Find<AssetBundleManifest>(Manifest) ?? new();
            SetState(State.ReadyToDownload);
        });
    }

    public void DownloadAssetBundles(IReadOnlyList<string> inBundleNames)
    {
        var names = new List<string>();
        foreach (var prefix in inBundleNames)
        {
            // Segments count from 1: a prefix with two segments gives "cardimages_1" and
            // "cardimages_2", each followed by the dependencies that the manifest lists for it.
            for (var n = 1; n <= Segments(prefix); n++)
            {
                names.Add($"{prefix}_{n}");
                names.AddRange(mAssetManifest.Bundles.GetValueOrDefault(names[^1])?.Dependencies ?? []);
            }
        }
        // Bundles can share a dependency. Begin skips only what is already open, not what is on
        // its way, so without Distinct such a bundle would be loaded twice.
        Begin([.. names.Distinct()], () => SetState(State.Finished));
    }

    private void SetState(State next)
    {
        state = next;
        Debug.Log($"Asset bundle manager entered state: {next}");
    }

    private int Segments(string prefix)
    {
        if (mAssetBundlePrefixSegments.TryGetValue(prefix, out var count)) return count;
        Debug.LogError($"The remote configuration does not say how many parts the bundle {prefix} has.");
        // With 0, the loops over the segments do nothing for this prefix.
        return 0;
    }

    private void Begin(string[] names, Action done)
    {
        foreach (var name in names)
            if (!mAssetBundles.ContainsKey(name)) Start(name);
        // Runs even if nothing had to be started, because done is called from there.
        App.instance.Run(Collect(done));
    }

    private void Start(string name)
    {
        if (!mAssetBundleVersions.TryGetValue(name, out var version))
        {
            Debug.LogError($"Could not fetch asset bundle version for bundle {name}. Not found in playfab dictionary!\n Have you forgotten to update the title data JSON?");
            return;
        }
        // Null is passed only for the manifest, which can't contain its own digest.
        var digest = name == MANIFEST_BUNDLE_NAME ? null : mAssetManifest.Bundles.GetValueOrDefault(name)?.SHA256 ?? "";
        // The versions must be equal, not just recent enough: with local version 3, a request for
        // 4 is downloaded, and so is a request for 2.
        if (mLocalAssetBundleVersions.TryGetValue(name, out var local) && local == version)
        {
            var file = ShippedBundles.File(name);
            Add(Open(() => AssetBundle.OfFile(file, digest)), new());
        }
        else
        {
            // The message shows local version 0 if the bundle has no local version, because
            // TryGetValue then sets the default.
            Debug.Log($"Skipping local asset bundle {name}. Local version {local}, requested version {version}");
            Download(name, version, digest);
        }

        void Add(Task<AssetBundle> work, DownloadProgress progress) => mLoads.Add(new(name, version, work, progress));
    }

    /// <summary>What lies beside the program takes less time to read than a thread to start.</summary>
    private static Task<AssetBundle> Open(Func<AssetBundle> open)
    {
        try
        {
            return Task.FromResult(open());
        }
        catch (Exception error) when (error is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            // The failure is kept in the task, so that Collect handles a bad shipped file in the
            // same place as a failed download. Other exceptions go straight to the caller.
            return Task.FromException<AssetBundle>(error);
        }
    }

    private void Download(string name, uint version, string? digest)
    {
        var address = new TaskCompletionSource<string>();
        var progress = new DownloadProgress();
        var (cache, cancel) = (BundleCache.Folder, mCancel.Token);
        // A cached version needs no address, so the task below can start on it without asking the
        // backend.
        if (BundleCache.Has(cache, name, version)) address.SetResult("");
        else
        {
            PlayFabUtils.Ask(new GetContentAddressRequest($"V{version}/{name}"), reply => address.TrySetResult(reply.Url), error =>
            {
                // Awaiting the cancelled address also ends the bundle's own task as cancelled, so
                // Collect sees the failure and doesn't wait for ever.
                address.TrySetCanceled();
                PlayFabUtils.OnErrorCallback(error);
            });
        }
        mLoads.Add(new(name, version, Task.Run(async () => await BundleCache.Fetch(cache, name, version, await address.Task, digest, progress, cancel)), progress));
    }

    private IEnumerator<Wait> Collect(Action done)
    {
        // This wait keeps done out of the call to Begin, even if every bundle was read at once.
        yield return Wait.Frame;
        while (mLoads.Count > 0)
        {
            // Goes backwards because entries are removed on the way. A retry is added at the end:
            // if entry 1 of 0 to 2 fails, its replacement becomes entry 2 and is looked at in the
            // next round.
            for (var i = mLoads.Count - 1; i >= 0; i--)
            {
                var load = mLoads[i];
                // Only completed tasks are read below, so GetResult doesn't block the frame.
                if (!load.Work.IsCompleted) continue;
                if (load.Work.IsCompletedSuccessfully)
                {
                    mAssetBundles[load.Name] = load.Work.GetAwaiter().GetResult();
                    mLoads.RemoveAt(i);
                }
                else
                {
                    // A damaged copy of the game's own is no reason to stop while the same can be downloaded.
                    var reason = load.Work.Exception?.InnerException?.Message ?? "given up";
                    mLoads.RemoveAt(i);
                    // Remove succeeds only once for each name. With the entry gone, Start chooses
                    // the download, and if that fails too, the loading ends below.
                    if (mLocalAssetBundleVersions.Remove(load.Name))
                    {
                        Debug.LogWarning($"The shipped bundle {load.Name} cannot be used ({reason}); downloading it.");
                        Start(load.Name);
                        continue;
                    }
                    if (!mCancel.IsCancellationRequested)
                        Debug.LogError($"Failed To Find Asset Bundle: {load.Name} Version number {load.Version} in PlayFab! {reason}");
                    // One bundle that can't be had ends the whole run: done isn't called, and
                    // loads that haven't been collected stay in Pending.
                    yield break;
                }
            }
            if (mLoads.Count > 0) yield return Wait.Frame;
        }
        // The manager may have been disposed during the last wait; then its state must not move
        // on.
        if (!mCancel.IsCancellationRequested) done();
    }

    /// <summary>Only what is downloaded counts; without any, all of it has arrived.</summary>
    public void GetDownloadProgress(out ulong outTotalDownloadSize, out float outOverallPercentage)
    {
        var (total, arrived) = (0L, 0L);
        foreach (var load in mLoads) (total, arrived) = (total + load.Progress.Total, arrived + load.Progress.Arrived);
        outTotalDownloadSize = (ulong)total;
        // A fraction from 0 to 1 despite the name. Two downloads with 30 of 100 and 10 of 100
        // bytes give a total of 200 and a result of 0.2. Collected loads have left the list and no
        // longer count.
        outOverallPercentage = total == 0 ? 1 : (float)arrived / total;
    }

    public void Dispose()
    {
        // Cancelling comes first, so that Collect neither reports the stopped downloads as errors
        // nor calls done.
        mCancel.Cancel();
        foreach (var bundle in mAssetBundles.Values) bundle.Dispose();
        mAssetBundles.Clear();
    }

    // ---- Assets ----

    public bool HasUpToDateBundleSegment(string inBundleName) => mAssetBundles.ContainsKey(inBundleName);

    public AssetBundle? GetAssetBundle(string inBundle)
    {
        // Needs the full segment name. A missing bundle is logged as an error, so use
        // HasUpToDateBundleSegment just to ask whether it is there.
        if (mAssetBundles.TryGetValue(inBundle, out var bundle)) return bundle;
        Debug.LogError($"Asset bundle {inBundle} not loaded!");
        return null;
    }

    /// <summary>A record, a text, bytes or a picture by its name, from whichever part of the bundle holds it.</summary>
    public T? GetAsset<T>(string inName, string inBundleName) where T : class
    {
        // The manifest has no segment count, so Segments would log an error for it and return 0.
        if (inBundleName == MANIFEST_BUNDLE_NAME) return GetAsset<T>(inName, inBundleName, 1);
        // The lowest segment that has the asset wins. A segment that isn't open is logged and
        // passed over.
        for (var n = 1; n <= Segments(inBundleName); n++)
            if (GetAsset<T>(inName, inBundleName, n) is { } found) return found;
        return null;
    }

    public T? GetAsset<T>(string inName, string inBundleName, int inBundleIdentifier) where T : class =>
        GetAssetBundle(SegmentName(inBundleName, inBundleIdentifier))?.Find<T>(inName);

    /// <summary>
    /// Find is tried with every name in the segment, and OfType drops the nulls from assets that
    /// are not a T. The array is empty if the segment isn't open.
    /// </summary>
    public T[] GetAllAssets<T>(string inBundleName, int inBundleIdentifier) where T : class =>
        GetAssetBundle(SegmentName(inBundleName, inBundleIdentifier)) is { } bundle ? [.. bundle.Names.Select(bundle.Find<T>).OfType<T>()] : [];

    private static string SegmentName(string bundle, int segment) => bundle == MANIFEST_BUNDLE_NAME ? bundle : $"{bundle}_{segment}";

    /// <summary>The same on a later frame; nothing is called when there is no such asset.</summary>
    public IEnumerator<Wait> GetAssetAsync<T>(string inName, string inBundleName, Action<T> callback) where T : class
    {
        yield return Wait.Frame;
        // The lookup happens after the wait, so it depends on which bundles are open then, not at
        // the time of the call.
        if (GetAsset<T>(inName, inBundleName) is { } found) callback(found);
    }

    public void UnLoadAssetBundle(string inBundle, bool inKeepAssetsInUse)
    {
        // Takes the full segment name. The versions and segment counts stay, so a later
        // DownloadAssetBundles can load the bundle again.
        if (mAssetBundles.Remove(inBundle, out var bundle)) bundle.Dispose();
    }
}

public sealed partial class Services
{
    public AssetBundleManager? AssetBundles { get; set; }
}
