/// <summary>A group of asset bundles that are updated together: the next step waits for all of them.</summary>
public sealed class AssetBundleDownloadBatch
{
    public readonly Guid mGuid = Guid.NewGuid();
    public readonly OrderedDictionary<string, bool> mAssetBundlesInBatch = new(StringComparer.Ordinal);
    public readonly List<AssetBundleDownloadEntry> inProgressDownloads = [];
    public ulong mTotalDownloadSize, mCurrentDownloadedAmount;
    public bool mDownloadInProgress;

    public bool IsDone => mAssetBundlesInBatch.Values.All(done => done);

    public void Add(string name)
    {
        if (!mAssetBundlesInBatch.TryAdd(name, false))
            Debug.LogWarning(
                $"Tried to add the same bundle to the download list twice:{name}. Do you have an unintended dependency?");
    }

    public void OnBundleDownloaded(string name)
    {
        mAssetBundlesInBatch[name] = true;
        inProgressDownloads.Find(entry => entry.mBundleName == name)?.Finish();
    }

    public void UpdateProgress()
    {
        mTotalDownloadSize = 0;
        mCurrentDownloadedAmount = 0;
        foreach (var entry in inProgressDownloads)
        {
            entry.Update();
            mTotalDownloadSize += entry.mDownloadSize;
            mCurrentDownloadedAmount += entry.mDownloadedAmount;
        }
    }
}

/// <summary>The download of one asset bundle from the content service.</summary>
public sealed class AssetBundleDownloadEntry(string name, DownloadProgress request)
{
    public readonly string mBundleName = name;
    public ulong mDownloadSize, mDownloadedAmount;
    public bool mComplete;
    private DownloadProgress? mRequest = request;

    public void Update()
    {
        if (mRequest is not { TotalBytes: > 0 } request) return;
        mDownloadSize = Math.Max(mDownloadSize, (ulong)request.TotalBytes);
        mDownloadedAmount = (ulong)request.ReceivedBytes;
    }

    public void Finish()
    {
        Update();
        mComplete = true;
        mDownloadedAmount = mDownloadSize;
        mRequest = null;
    }
}

/// <summary>Loads one of the bundles that came with the game.</summary>
public sealed class LocalAssetBundleLoader
{
    public string mBundleName = "";
    private AssetBundle? mRequest;

    /// <summary>
    /// Reads the bundle at once, because starting a thread would
    /// take longer. Only the callback waits for the next frame.
    /// </summary>
    /// <returns>Whether the bundle exists and is undamaged.</returns>
    public bool TryLoadBundleAsync(string inName, string? digest, Action<LocalAssetBundleLoader, AssetBundle> onLoaded)
    {
        mBundleName = inName;
        try
        {
            mRequest = AssetBundle.FromFile(ShippedBundles.GetPath(inName), digest);
        }
        catch (Exception error) when (error is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            // Log only a warning, because a damaged or missing bundle can still be downloaded.
            Debug.LogWarning($"Couldnt start local download for asset bundle {inName}, error {error.Message}");
            return false;
        }
        App.instance.Run(CallBackNextFrame());
        return true;

        IEnumerator<Wait> CallBackNextFrame()
        {
            yield return Wait.NextFrame;
            if (mRequest is not { } bundle) yield break;
            mRequest = null;
            Debug.Log($"Successfully loaded local bundle: {inName}");
            onLoaded(this, bundle);
        }
    }

    public void Cancel()
    {
        mRequest?.Dispose();
        mRequest = null;
    }
}
