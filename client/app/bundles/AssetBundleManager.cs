/*
 * Loads the game's asset bundles into memory and answers lookups in them. After the login,
 * OnPlayFabConnected reads the shipped and the remote versions and loads the manifest alone. Its
 * arrival allows the state ReadyToDownload, and DownloadAssetBundles then updates the rest with
 * the manifest's digests and dependencies. Each request becomes a batch of segment names; a
 * segment comes from the shipped files if the versions match, or else through BundleCache, and
 * both paths end in UpdateDownloadBatch. Loaded segments are kept in mAssetBundles, which the
 * lookups read. The state becomes Finished when a batch ends and no other batch or local load is
 * open.
 */
using Career;

/// <summary>
/// These are prefixes, not keys of a loaded bundle: GetSegmentName turns "cardimages" into
/// "cardimages_1", "cardimages_2" and so on. They are also the keys of the remote segment counts
/// and the folder names that OpenBundlesFromSourceFolder reads.
/// </summary>
public static class AssetBundleNames
{
    public const string CARD_BALANCE_DATA = "cardbalancedata",
        CARD_IMAGES = "cardimages",
        CIRCUIT_DATA = "circuitdata",
        LIVERIES = "liveriesdata",
        VEHICLES = "vehicledata",
        SIM_BALANCE_DATA = "simbalancedata",
        LOCALISATION_DATA = "localisation",
        FELIVERY_DATA = "feliverydata",
        STOCKLIVERY_DATA = "stockliverydata",
        CONCEPTLIVERY_DATA = "conliverydata",
        RETROLIVERY_DATA = "retroliverydata",
        EVENT_DATA = "eventdata",
        TOURNAMENT_DATA = "tournamentdata",
        COUNTRY_DATA = "countrydata";

    /// <summary>
    /// OpenBundlesFromSourceFolder opens just the names in this list, so a new constant must be
    /// added here too. A name listed twice would make its ToDictionary call throw.
    /// </summary>
    public static readonly IReadOnlyList<string> assetBundlesToLoad =
    [
        CARD_BALANCE_DATA, CARD_IMAGES, CIRCUIT_DATA, LIVERIES, VEHICLES, SIM_BALANCE_DATA, LOCALISATION_DATA,
        FELIVERY_DATA, STOCKLIVERY_DATA, CONCEPTLIVERY_DATA, RETROLIVERY_DATA, EVENT_DATA, TOURNAMENT_DATA,
        COUNTRY_DATA,
    ];
}

/// <summary>
/// Loads the game's asset bundles. Those that shipped with the game are used as long
/// as the remote configuration names the same version; newer ones are downloaded
/// once and stored. Each is checked against the manifest before it is opened.
/// </summary>
public sealed class AssetBundleManager : IDisposable
{
    /// <summary>
    /// A new manager starts as PlayfabDisconnected. TrySetState guards the steps to ReadyToDownload
    /// and Finished, while CheckingVersionData can be entered from any state, so a later login
    /// starts the sequence again.
    /// </summary>
    public enum State { PlayfabDisconnected, CheckingVersionData, ReadyToDownload, Finished }

    /// <summary>
    /// The manifest's name is a special case throughout: it has no segment number, needs no entry
    /// in the segment counts and has no digest. It is also the name of the folder with the shipped
    /// bundles.
    /// </summary>
    public const string MANIFEST_BUNDLE_NAME = "AssetBundles", ManifestAssetName = "AssetBundleManifest";
    private const string VERSIONLESS_VERSIONLESS_PLAYFAB_TITLE_DATA_BUNDLE_VERSIONS = "AssetBundleVersions";
    private const string VERSIONLESS_PLAYFAB_TITLE_DATA_BUNDLE_SEGMENT_COUNT = "AssetBundleSegmentCount";

    public static string PLAYFAB_TITLE_DATA_BUNDLE_VERSIONS =>
        PlayFabUtils.SanitizeTitleDataKey(VERSIONLESS_VERSIONLESS_PLAYFAB_TITLE_DATA_BUNDLE_VERSIONS);
    public static string PLAYFAB_TITLE_DATA_BUNDLE_SEGMENT_COUNT =>
        PlayFabUtils.SanitizeTitleDataKey(VERSIONLESS_PLAYFAB_TITLE_DATA_BUNDLE_SEGMENT_COUNT);

    /// <summary>
    /// Keys are full segment names. A key that is present means that the bundle is loaded; no
    /// version is kept or compared here.
    /// </summary>
    private readonly Dictionary<string, AssetBundle> mAssetBundles = new(StringComparer.Ordinal);
    /// <summary>
    /// Holds unfinished batches only. FinishBatch removes them, and Finished is refused while one
    /// is left.
    /// </summary>
    private readonly Dictionary<Guid, AssetBundleDownloadBatch> mDownloadBatches = [];
    /// <summary>
    /// Shipped bundles that have been read but whose callback is still due in the next frame.
    /// </summary>
    private readonly List<LocalAssetBundleLoader> mLocalAsyncLoads = [];
    private readonly CancellationTokenSource mCancellation = new();
    /// <summary>
    /// Null until the manifest bundle has loaded; until then no bundle has known dependencies.
    /// </summary>
    private AssetBundleManifest? mAssetManifest;
    private Dictionary<string, uint>? mAssetBundleVersions;
    private Dictionary<string, int>? mAssetBundlePrefixSegments;
    private AssetBundleVersionsAsset? mLocalAssetBundleVersions;
    private State mState;

    /// <summary>
    /// Creates the manager on first use, one for each Services object.
    /// </summary>
    public static AssetBundleManager instance => Services.Current.AssetBundles ??= new();

    public static void DestroyInstance()
    {
        // Dispose comes first, so that running downloads and pending callbacks of the old manager
        // stop before the next use of instance creates a new one.
        Services.Current.AssetBundles?.Dispose();
        Services.Current.AssetBundles = null;
    }

    public State state => mState;

    /// <summary>The names of the bundles that are still being loaded.</summary>
    public string PendingBundleNames => string.Join(", ",
        mDownloadBatches.Values.SelectMany(batch => batch.mAssetBundlesInBatch)
            .Where(bundle => !bundle.Value).Select(bundle => bundle.Key));

    /// <summary>
    /// Opens all bundles directly from the source folder, for tests and tools that run without a login.
    /// </summary>
    public static AssetBundleManager OpenBundlesFromSourceFolder()
    {
        // Drops any earlier manager, so that the uses of instance below fill a fresh one.
        DestroyInstance();
        // Gives each bundle one segment, because without a login there is no remote count and
        // GetSegmentCount would return 0, which makes GetAsset find nothing.
        instance.mAssetBundlePrefixSegments = AssetBundleNames.assetBundlesToLoad.ToDictionary(name => name, _ => 1);
        foreach (var name in AssetBundleNames.assetBundlesToLoad)
            instance.mAssetBundles[GetSegmentName(name, 1)] =
                AssetBundle.FromFolder(ContentFolder.Path("bundles", name));
        // Set directly, because TrySetState accepts Finished only from ReadyToDownload, and this
        // manager is still PlayfabDisconnected.
        instance.mState = State.Finished;
        return instance;
    }

    private void TrySetState(State inState)
    {
        // A refused change is silently ignored, so callers can try a step without checking whether
        // it is due. ReadyToDownload needs the manifest and both version lists; Finished needs
        // every batch and local load to be done.
        var refused = inState switch
        {
            State.Finished => mState != State.ReadyToDownload || mDownloadBatches.Count > 0
                || mLocalAsyncLoads.Count > 0,
            State.ReadyToDownload => mState != State.CheckingVersionData || mAssetManifest == null
                || mAssetBundleVersions is not { Count: > 0 }
                || mLocalAssetBundleVersions == null,
            _ => false,
        };
        if (refused) return;
        mState = inState;
        Debug.Log($"Asset bundle manager entered state: {inState}");
    }

    // ---- Current versions ----

    /// <summary>
    /// Begins to update the asset bundles. Call after the login, because their current versions are only known then.
    /// </summary>
    public void OnPlayFabConnected()
    {
        TrySetState(State.CheckingVersionData);
        mLocalAssetBundleVersions = ShippedBundles.ReadVersions();
        mAssetBundleVersions =
            GetTitleDataOrDefault<Dictionary<string, uint>?>(PLAYFAB_TITLE_DATA_BUNDLE_VERSIONS, null);
        if (mAssetBundleVersions == null) Debug.LogError("Could not get bundle version data from playfab!");
        mAssetBundlePrefixSegments =
            GetTitleDataOrDefault<Dictionary<string, int>?>(PLAYFAB_TITLE_DATA_BUNDLE_SEGMENT_COUNT, null);
        if (mAssetBundlePrefixSegments == null) Debug.LogError("Could not get cache reset flag from playfab!");
        // Runs after both version lists are read, because it compares them. With shipped version 4
        // and remote version 5, the stored V5 file is kept; once version 5 is shipped, that file
        // is deleted too.
        BundleCache.DeleteAllExcept((mAssetBundleVersions ?? [])
            .Where(bundle => GetLocalVersion(bundle.Key) != bundle.Value).Select(bundle => (bundle.Key, bundle.Value)));
        // The manifest goes first and alone, because the dependencies and digests of the other
        // bundles come from it.
        UpdateAssetBundles([MANIFEST_BUNDLE_NAME]);
    }

    /// <summary>
    /// Returns -1 for a bundle that wasn't shipped. Compared with a uint, both sides widen to long,
    /// so -1 never equals a remote version, not even 0 or 4294967295.
    /// </summary>
    private int GetLocalVersion(string name) => mLocalAssetBundleVersions?.GetEntryForBundle(name)?.second ?? -1;

    /// <summary>
    /// Reads a JSON text from the title data that came with the login reply. A missing login, a
    /// missing key and malformed JSON are logged and give the default value.
    /// </summary>
    public T GetTitleDataOrDefault<T>(string inKey, T inDefaultValue)
    {
        if (App.instance.playfabAccountManager.TryGetPlayfabLoginData()?.Payload.TitleData
                .GetValueOrDefault(inKey) is not { } text)
        {
            Debug.Log($"[AssetBundleManager] GetTitleDataOrDefault - Key not found - {inKey}");
            return inDefaultValue;
        }
        try
        {
            return JsonHelper.FromJson<T>(text);
        }
        catch (System.Text.Json.JsonException error)
        {
            Debug.Log(
                $"[AssetBundleManager] GetTitleDataOrDefault - Wrong data format - key - {inKey} - data - {text}");
            Debug.LogError(error.Message);
            return inDefaultValue;
        }
    }

    private uint GetCurrentBundleVersionNumber(string inAssetBundleName)
    {
        if (mAssetBundleVersions?.TryGetValue(inAssetBundleName, out var version) == true) return version;
        Debug.LogError(
            $"Could not fetch asset bundle version for bundle {inAssetBundleName}. Not found in playfab dictionary!\n Have you forgotten to update the title data JSON?");
        return 0;
    }

    /// <summary>
    /// Segments are numbered from 1 to this count. An unknown prefix gives 0, so the loops over its
    /// segments don't run at all.
    /// </summary>
    private int GetSegmentCount(string bundleNamePrefix)
    {
        if (bundleNamePrefix == MANIFEST_BUNDLE_NAME) return 1;
        if (mAssetBundlePrefixSegments?.TryGetValue(bundleNamePrefix, out var count) == true) return count;
        Debug.LogError($"The remote configuration does not say how many parts the bundle {bundleNamePrefix} has.");
        return 0;
    }

    private static string GetSegmentName(string bundle, int segment) =>
        bundle == MANIFEST_BUNDLE_NAME ? bundle : $"{bundle}_{segment}";

    /// <summary>
    /// The SHA-256 that a bundle's file must have. Null for the manifest, which lists the SHA-256 of
    /// all other bundles. Empty for a bundle that isn't on this list, so that no file is accepted for it.
    /// </summary>
    private string? GetDigest(string name) => name == MANIFEST_BUNDLE_NAME
        ? null
        : mAssetManifest?.Bundles.GetValueOrDefault(name)?.SHA256 ?? "";

    // ---- Updating the bundles ----

    public void DownloadAssetBundles(IReadOnlyList<string> inBundleNames)
    {
        // Has an effect only if the state is still CheckingVersionData; FinishBatch normally made
        // this step when the manifest arrived.
        TrySetState(State.ReadyToDownload);
        UpdateAssetBundles(inBundleNames);
    }

    private void UpdateAssetBundles(IReadOnlyList<string> inBundleNames)
    {
        // With no names there is no batch whose end could change the state, so Finished is tried
        // here.
        if (inBundleNames.Count == 0)
        {
            TrySetState(State.Finished);
            return;
        }
        var batch = new AssetBundleDownloadBatch();
        mDownloadBatches[batch.mGuid] = batch;
        // Only the last name starts the batch, so that all segments and dependencies are collected
        // before the first one is loaded.
        for (var i = 0; i < inBundleNames.Count; i++)
            UpdateAssetBundle(inBundleNames[i], i == inBundleNames.Count - 1, batch.mGuid);
    }

    private void UpdateAssetBundle(string inBundlePrefix, bool inStartDownloadImmediately, Guid inBatchGuid)
    {
        var batch = mDownloadBatches[inBatchGuid];
        for (var n = 1; n <= GetSegmentCount(inBundlePrefix); n++)
        {
            var name = GetSegmentName(inBundlePrefix, n);
            batch.Add(name);
            // Adds the dependencies listed for this segment, without following theirs. One that is
            // already in the batch is kept once, with a warning.
            foreach (var dependency in mAssetManifest?.Bundles.GetValueOrDefault(name)?.Dependencies ?? [])
                batch.Add(dependency);
        }
        if (inStartDownloadImmediately) KickOffBatchDownload(batch);
    }

    private void KickOffBatchDownload(AssetBundleDownloadBatch inDownloadBatch)
    {
        // Loops over a copy of the names, because DownloadAssetBundleSegment can mark a name as
        // done in the same dictionary during the loop.
        foreach (var name in inDownloadBatch.mAssetBundlesInBatch.Keys.ToArray())
            if (!TryLoadLocalBundle(name))
                DownloadAssetBundleSegment(name, inDownloadBatch.mGuid);
        // A batch stays empty if its prefixes have no known segments. No bundle would ever arrive
        // to end it, so it ends here. Otherwise the flag is set only after the loop, because
        // DownloadAssetBundleSegment would take this batch for one that already loads the name,
        // and start no download.
        if (inDownloadBatch.mAssetBundlesInBatch.Count == 0)
            FinishBatch(inDownloadBatch);
        else
            inDownloadBatch.mDownloadInProgress = true;
    }

    /// <summary>
    /// Returns false if the shipped file has another version, is missing or fails its digest; the
    /// caller then downloads the bundle.
    /// </summary>
    private bool TryLoadLocalBundle(string inName)
    {
        var version = GetCurrentBundleVersionNumber(inName);
        var localVersion = GetLocalVersion(inName);
        if (localVersion != version)
        {
            Debug.Log(
                $"Skipping local asset bundle {inName}. Local version {localVersion}, requested version {version}");
            return false;
        }
        var loader = new LocalAssetBundleLoader();
        if (!loader.TryLoadBundleAsync(inName, GetDigest(inName), OnLocalBundleLoaded)) return false;
        // Adding the loader after the call is early enough, because its callback comes in the next
        // frame at the earliest.
        mLocalAsyncLoads.Add(loader);
        return true;
    }

    private void OnLocalBundleLoaded(LocalAssetBundleLoader loader, AssetBundle bundle)
    {
        // The order matters: UpdateDownloadBatch takes a name that isn't in mAssetBundles for a
        // failure, and Finished is refused while this loader is still listed.
        AddAssetBundleToLoadedList(loader.mBundleName, bundle);
        mLocalAsyncLoads.Remove(loader);
        UpdateDownloadBatch(loader.mBundleName);
    }

    private void DownloadAssetBundleSegment(string inBundleName, Guid inBatchGuid)
    {
        if (HasUpToDateBundleSegment(inBundleName) || mDownloadBatches.Values.Any(batch =>
            batch.mDownloadInProgress && batch.mAssetBundlesInBatch.ContainsKey(inBundleName)))
        {
            UpdateDownloadBatch(inBundleName);
            return;
        }
        var version = GetCurrentBundleVersionNumber(inBundleName);
        var progress = new DownloadProgress();
        // The entry shares the progress object with the download, which is how GetDownloadProgress
        // sees the bytes arrive.
        mDownloadBatches[inBatchGuid].inProgressDownloads.Add(new(inBundleName, progress));
        RequestDownloadAddress(inBundleName, version, progress);
    }

    private void RequestDownloadAddress(string name, uint version, DownloadProgress progress)
    {
        // Asks the service for the file's address, by a key such as V5/cardimages_1, and starts
        // the download when the reply comes.
        PlayFabUtils.SendRequest(new GetContentAddressRequest($"V{version}/{name}"),
            reply => App.instance.Run(Download(name, version, reply.Url, progress)), error =>
            {
                if (BackendErrorCode.IsTransient(error.Code))
                {
                    App.instance.Run(RetryWhenOnline(name, version, progress));
                    return;
                }
                if (error.Code == BackendErrorCode.ItemNotFound)
                    error.Message =
                        $"The game's file {name} is missing or damaged, and there is no other copy. Install the game again.";
                PlayFabUtils.OnErrorCallback(error);
            });
    }

    /// <summary>
    /// Waits until the game is online again, and then repeats the download. The start of the game waits for it.
    /// </summary>
    private IEnumerator<Wait> RetryWhenOnline(string name, uint version, DownloadProgress progress)
    {
        yield return Wait.Seconds(PlayFabUtils.RETRY_WAIT);
        yield return Wait.Until(() => Services.Current.IsOnline);
        // A disposed manager stops here. Otherwise a new address is requested, with the same
        // progress object, so the entry in the batch stays valid.
        if (!mCancellation.IsCancellationRequested) RequestDownloadAddress(name, version, progress);
    }

    private IEnumerator<Wait> Download(string name, uint version, string url, DownloadProgress progress)
    {
        Debug.Log($"Fetching asset bundle: {name}");
        // Both values are read here, in the coroutine, and not on the pool thread that runs Fetch.
        var (folder, digest) = (BundleCache.Folder, GetDigest(name));
        var request = Task.Run(() =>
            BundleCache.Fetch(folder, name, version, url, digest, progress, mCancellation.Token));
        while (!request.IsCompleted) yield return Wait.NextFrame;
        // Must come before the next check: after it, a canceled task can only mean a timeout, such
        // as 20 seconds without data, and that is worth another try.
        if (mCancellation.IsCancellationRequested) yield break;
        if (request.IsCanceled || BundleCache.IsTransient(request.Exception?.InnerException))
        {
            App.instance.Run(RetryWhenOnline(name, version, progress));
            yield break;
        }
        // A failed download adds nothing to mAssetBundles, and this is how UpdateDownloadBatch
        // below recognises the failure.
        if (request.IsCompletedSuccessfully)
            AddAssetBundleToLoadedList(name, request.GetAwaiter().GetResult());
        else
            Debug.LogError(
                $"Failed To Find Asset Bundle: {name} Version number {version} in PlayFab! {request.Exception?.InnerException?.Message}");
        UpdateDownloadBatch(name);
    }

    private void AddAssetBundleToLoadedList(string name, AssetBundle bundle)
    {
        mAssetBundles[name] = bundle;
        // If the bundle has no such asset, the manifest becomes null and ReadyToDownload stays
        // refused.
        if (name == MANIFEST_BUNDLE_NAME) mAssetManifest = bundle.FindAsset<AssetBundleManifest>(ManifestAssetName);
    }

    private void UpdateDownloadBatch(string inBundleDownloaded)
    {
        // A bundle can arrive after its batch was given up. It stays loaded, but there is no batch
        // to update.
        if (mDownloadBatches.Values.FirstOrDefault(batch => batch.mAssetBundlesInBatch.ContainsKey(inBundleDownloaded))
            is not { } batch)
            return;
        if (HasUpToDateBundleSegment(inBundleDownloaded))
            batch.OnBundleDownloaded(inBundleDownloaded);
        else
        {
            // One failed bundle ends its whole batch, so the names of all bundles in it are
            // logged.
            foreach (var name in batch.mAssetBundlesInBatch.Keys)
                Debug.LogError($"Asset Bundle download has failed! Contents: {name}");
            FinishBatch(batch);
            return;
        }
        if (batch.IsDone) FinishBatch(batch);
    }

    private void FinishBatch(AssetBundleDownloadBatch batch)
    {
        // The batch must be gone before Finished is tried. Finished comes before ReadyToDownload,
        // so that the end of the manifest's batch moves the state one step, to ReadyToDownload,
        // and not on to Finished before the other bundles were requested.
        mDownloadBatches.Remove(batch.mGuid);
        TrySetState(State.Finished);
        TrySetState(State.ReadyToDownload);
    }

    /// <summary>
    /// Returns the size of all downloads in bytes, and how much of it has arrived, from 0 to 1
    /// (also 1 if there are no downloads). Bundles that came with the game don't count.
    /// </summary>
    public void GetDownloadProgress(out ulong outTotalDownloadSize, out float outOverallPercentage)
    {
        // An entry counts as 0 of 0 bytes until its size is known, so the total can grow and the
        // fraction can fall while downloads start. With 3 MB of 12 MB received, the result is
        // 0.25.
        var (total, receivedBytes) = (0ul, 0ul);
        foreach (var batch in mDownloadBatches.Values)
        {
            batch.UpdateProgress();
            total += batch.mTotalDownloadSize;
            receivedBytes += batch.mCurrentDownloadedAmount;
        }
        outTotalDownloadSize = total;
        outOverallPercentage = total == 0 ? 1 : (float)receivedBytes / total;
    }

    public void Dispose()
    {
        // Canceling stops the downloads and their retries. Canceled loaders drop their bundle, so
        // their callback next frame adds nothing to the cleared dictionary.
        mCancellation.Cancel();
        foreach (var loader in mLocalAsyncLoads) loader.Cancel();
        mLocalAsyncLoads.Clear();
        foreach (var bundle in mAssetBundles.Values.Reverse()) bundle.Dispose();
        mAssetBundles.Clear();
    }

    // ---- Assets ----

    public bool HasUpToDateBundleSegment(string inBundleName) => mAssetBundles.ContainsKey(inBundleName);

    /// <summary>
    /// Expects a full segment name such as "cardimages_1". The manager still owns the bundle and
    /// disposes it, so callers must not.
    /// </summary>
    public AssetBundle? GetAssetBundle(string inBundle)
    {
        if (mAssetBundles.TryGetValue(inBundle, out var bundle)) return bundle;
        Debug.LogError($"Asset bundle {inBundle} not loaded!");
        return null;
    }

    /// <summary>
    /// Returns an asset by its name: a record, a text, bytes or a picture. Searches all parts of the bundle.
    /// </summary>
    public T? GetAsset<T>(string inName, string inBundleName) where T : class
    {
        // The lowest segment that has the asset wins. Each segment on the way that isn't loaded is
        // logged as an error.
        for (var n = 1; n <= GetSegmentCount(inBundleName); n++)
            if (GetAsset<T>(inName, inBundleName, n) is { } asset)
                return asset;
        return null;
    }

    public T? GetAsset<T>(string inName, string inBundleName, int inBundleIdentifier) where T : class =>
        GetAssetBundle(GetSegmentName(inBundleName, inBundleIdentifier))?.FindAsset<T>(inName);

    /// <summary>
    /// AssetNames has no extensions, and FindAsset tries .json, .png, .txt and .bytes in turn.
    /// Names that give no T, such as that of a .scene file, are left out.
    /// </summary>
    public T[] GetAllAssets<T>(string inBundleName, int inBundleIdentifier) where T : class =>
        GetAssetBundle(GetSegmentName(inBundleName, inBundleIdentifier)) is { } bundle
            ? [.. bundle.AssetNames.Select(bundle.FindAsset<T>).OfType<T>()]
            : [];

    /// <summary>
    /// Passes an asset to the callback in a later frame. The callback isn't called if there is no such asset.
    /// </summary>
    public IEnumerator<Wait> GetAssetAsync<T>(string inName, string inBundleName, Action<T> callback) where T : class
    {
        // Waits one frame before each segment, so an asset in segment 3 is passed on after three
        // frames.
        for (var n = 1; n <= GetSegmentCount(inBundleName); n++)
        {
            yield return Wait.NextFrame;
            if (GetAsset<T>(inName, inBundleName, n) is not { } asset) continue;
            callback(asset);
            yield break;
        }
    }

    /// <summary>The name of the scene in a bundle; null if it has none.</summary>
    public string? GetAssetBundleScenePath(string inScene)
    {
        // Looks up inScene as it stands, so it must be the full segment name. The first .scene
        // file is taken.
        if (mAssetBundles.GetValueOrDefault(inScene)?.ScenePaths.FirstOrDefault() is { } path) return path;
        Debug.LogError($"{inScene} is not a valid loaded scene asset bundle.");
        return null;
    }

    public void LoadSceneDependneciesIntoMemory(string inSceneBundleName)
    {
        // The dependencies must be loaded already, because none is fetched here. A missing one is
        // logged, and the others are still read.
        foreach (var name in mAssetManifest?.Bundles.GetValueOrDefault(inSceneBundleName)?.Dependencies ?? [])
        {
            if (mAssetBundles.TryGetValue(name, out var bundle))
                bundle.LoadAll();
            else
                Debug.LogError($"Cannot load dependent art bundle: {inSceneBundleName}_art");
        }
    }

    public void UnLoadAssetBundle(string inBundle, bool inKeepAssetsInUse)
    {
        // Removed before it is disposed, so that no lookup finds a bundle with a closed archive. A
        // bundle that isn't loaded is ignored.
        if (!mAssetBundles.Remove(inBundle, out var bundle)) return;
        if (!inKeepAssetsInUse) bundle.ClearLoadedAssets();
        bundle.Dispose();
    }
}

public sealed partial class Services
{
    /// <summary>
    /// Null until AssetBundleManager.instance is first used, and again after DestroyInstance.
    /// </summary>
    public AssetBundleManager? AssetBundles { get; set; }
}
