/*
 * Runs one rewarded advert at a time, from the request to a single callback with the result.
 * WatchAdvert creates a placement at once if the provider's setup is over; otherwise it stores the
 * request until EndSetup runs it. OnUpdate has to be called regularly, because it alone preloads
 * and shows the placement and enforces the time limits. The provider then reports through the
 * listener methods, and End cleans up and calls back.
 */
using Hb.Ads;

/// <summary>
/// Shows adverts for which the player gets a reward. The callback receives whether
/// he watched to the end. Only some remote configurations contain adverts.
/// </summary>
public sealed class AdvertisementManager : IConfiguratorListener, IRewardedVideosListener
{
    /// <summary>
    /// The member names themselves go to the provider as placement names, so renaming one changes
    /// what is requested.
    /// </summary>
    public enum AdPlacementType { RewardVideo, RushPart, RushHQ, RushProject, DoubleSponsor, Count }

    public enum State { None, PreInit, Prepared, Initialisation, WaitingForCallback, Ready, Failed }

    private const double MaxSetupSeconds = 10, MaxRequestSeconds = 30, PreloadIntervalSeconds = .5;

    /// <summary>
    /// The request that waits for the end of the setup. While it is set, WatchAdvert refuses
    /// others.
    /// </summary>
    private Action? mOnAdsSDKSetup;
    private Action<bool>? mCallback;
    private Placement? mCurrentPlacement;
    private double mSetupTime, mPlacementRequestTime, mNextPreloadTime;
    /// <summary>
    /// True only until the placement is shown or given up, so the request's time limit can't end an
    /// advert that is already playing.
    /// </summary>
    private bool mRequestingPlacement;

    public State mCurrentState { get; private set; }
    /// <summary>
    /// Failed counts too, because it means that the setup is over. A request is then still tried,
    /// and ends with false if no advert is ready in time.
    /// </summary>
    public bool isReady => mCurrentState is State.Ready or State.Failed;

    public void PreInit()
    {
        mCurrentState = State.PreInit;
        Configurator.SetListener(this);
        Configurator.SetUserId(MultiplayerClient.instance.data.mPlayfabPlayerID);
        Configurator.SetEventReportingEnabled(true);
        RewardedVideos.SetListener(this);
        // The advert provider is set up only once, even if the game restarts.
        mCurrentState = IronSourceWrapper.Instance.initialized ? State.Ready : State.Prepared;
    }

    /// <summary>
    /// Sets up the provider as if the player had refused his consent, so that nothing about him is passed on.
    /// </summary>
    private void Init()
    {
        mCurrentState = State.Initialisation;
        mSetupTime = Clock.RealTime;
        // If this returns false, the state stays Initialisation, and OnUpdate turns it into Failed
        // after 10 seconds.
        if (Configurator.SetupIronSource("", new GDPRDataProtection(false), null, null))
            mCurrentState = State.WaitingForCallback;
    }

    void IConfiguratorListener.OnIronSourceInitialized() => EndSetup(State.Ready);

    /// <summary>
    /// Ends the setup and starts the waiting request, if any. A success reported after the time
    /// limit still changes Failed to Ready.
    /// </summary>
    private void EndSetup(State state)
    {
        mCurrentState = state;
        var onSetupEnded = mOnAdsSDKSetup;
        mOnAdsSDKSetup = null;
        onSetupEnded?.Invoke();
    }

    /// <summary>Call when the game restarts. Drops adverts that were requested before, without calling back.</summary>
    public void OnReset()
    {
        // The setup state is kept; only the requests are dropped. With the callback cleared first,
        // End would find nothing to call if cancelling led to it.
        mCallback = null;
        mOnAdsSDKSetup = null;
        mCurrentPlacement?.Dispose();
        mCurrentPlacement = null;
        mRequestingPlacement = false;
        Services.Current.Adverts.Provider.CancelOpenAdvert();
    }

    /// <summary>
    /// Asks a location service whether the law of the player's country requires his
    /// consent. If the service doesn't answer, assumes that consent is needed.
    /// </summary>
    public static async void RequestLocation(string url, Action<bool> onConsentRequirementKnown)
    {
        string? reply = null;
        try
        {
            using var client = new HttpClient { Timeout = TimeSpan.FromSeconds(10) };
            reply = await client.GetStringAsync(url).ConfigureAwait(false);
        }
        catch (Exception error) when (error is HttpRequestException or OperationCanceledException
            or InvalidOperationException or UriFormatException)
        {
        }
        // After the await, this may run on a pool thread, so the answer is posted to the main
        // thread.
        Engine.MainThread.Post(() => onConsentRequirementKnown(reply == null || DoesCountryRequireConsent(reply)));
    }

    public static bool DoesCountryRequireConsent(string locationServiceReply)
    {
        try
        {
            // A reply without a country counts as requiring consent, like one that isn't valid
            // JSON.
            return Json.Read<GDPR_CountriesAsset.CountryOuter>(locationServiceReply)?.country is not { } country
                || GDPR_CountriesAsset.instance.HasCountry(country.code);
        }
        catch (System.Text.Json.JsonException)
        {
            return true;
        }
    }

    public void WatchAdvert(AdPlacementType placement, Action<bool>? callback)
    {
        if (mCurrentPlacement != null || mOnAdsSDKSetup != null)
        {
            // Only one advert can be under way. A second request fails at once and leaves the
            // first untouched.
            callback?.Invoke(false);
            return;
        }
        mCallback = callback;
        if (isReady)
            ShowAdvert(placement);
        else
        {
            // Store the request before starting the setup, so that EndSetup finds it whenever the
            // provider answers.
            mOnAdsSDKSetup = () => ShowAdvert(placement);
            if (mCurrentState == State.None) PreInit();
            if (mCurrentState == State.Prepared) Init();
        }
        TalkingToPlayfabDialogBox.ShowWhile(() => mOnAdsSDKSetup != null || mRequestingPlacement);
    }

    /// <summary>
    /// Only creates the placement and starts its time limit; OnUpdate shows it. With the next
    /// preload time at 0, the first preload needn't wait.
    /// </summary>
    private void ShowAdvert(AdPlacementType placement)
    {
        mCurrentPlacement = RewardedVideos.CreateIronSourcePlacement($"{placement}");
        mCurrentPlacement.EventReportingName = $"{placement}";
        mRequestingPlacement = true;
        mPlacementRequestTime = Clock.RealTime;
        mNextPreloadTime = 0;
    }

    public void OnUpdate()
    {
        var now = Clock.RealTime;
        // The time limit applies to both states, since "or" belongs to the pattern and binds
        // tighter than "&&".
        if (mCurrentState is State.Initialisation or State.WaitingForCallback && now - mSetupTime > MaxSetupSeconds)
            EndSetup(State.Failed);
        if (!mRequestingPlacement || mCurrentPlacement is not { } placement) return;
        if (now - mPlacementRequestTime > MaxRequestSeconds)
        {
            Debug.Log("A sponsor's card took too long.");
            End(false);
        }
        else if (placement.IsReady())
        {
            // Clear this before showing, to stop the time limit and further preloads and to let
            // the waiting dialog close.
            mRequestingPlacement = false;
            if (!placement.Show()) End(false);
        }
        else if (now >= mNextPreloadTime)
        {
            // Repeats the preload at most twice a second until the placement is ready or 30
            // seconds have passed.
            mNextPreloadTime = now + PreloadIntervalSeconds;
            placement.Preload();
        }
    }

    private void End(bool wasWatched)
    {
        // Read the key before the placement is disposed of and cleared.
        TallyhornManager.OnAdvertEvent(mCurrentPlacement?.MediatorKey ?? "", wasWatched);
        mCurrentPlacement?.Dispose();
        mCurrentPlacement = null;
        mRequestingPlacement = false;
        // Undoes the muting from OnRewardedVideoShown by loading the player's own settings again.
        foreach (var type in new[] { AudioBehaviour.AudioType.Music, AudioBehaviour.AudioType.Sfx })
            AudioManager.instance.ReloadFromPrefs(type);
        // Clear the field before the call, so that a second End can't report again and the
        // callback itself can request another advert.
        var callback = mCallback;
        mCallback = null;
        callback?.Invoke(wasWatched);
    }

    /// <summary>
    /// The provider reports the reward and the closing separately, so this carries the result from
    /// one to the other.
    /// </summary>
    private bool mHasEarnedReward;

    void IRewardedVideosListener.OnRewardedVideoShown(Placement placement, string providerName, bool success)
    {
        mHasEarnedReward = false;
        if (!success)
        {
            End(false);
            return;
        }
        AudioManager.instance.Mute(AudioBehaviour.AudioType.Music);
        AudioManager.instance.Mute(AudioBehaviour.AudioType.Sfx);
    }

    void IRewardedVideosListener.OnRewardedVideoRewarded(Placement placement, string providerName, string currency,
        int amount) => mHasEarnedReward = true;

    /// <summary>
    /// Closing the advert without an earlier reward report gives false.
    /// </summary>
    void IRewardedVideosListener.OnRewardedVideoDismissed(Placement placement, string providerName) =>
        End(mHasEarnedReward);
}

public sealed partial class Services
{
    public AdvertServices Adverts { get; } = new();
}
