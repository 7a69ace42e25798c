/*
 * Creates placements for adverts with a reward and connects them to the provider. Unlike
 * interstitials, they have nothing to load: Preload asks whether the provider is available and
 * ends at once with that answer. Showing is asynchronous, and its events come back through
 * OnAdvertEvent, which passes them to the Placement base class. The listener held by
 * RewardedVideos is told from there, including of the reward.
 */
namespace Hb.Ads;

public interface IRewardedVideosListener
{
    void OnRewardedVideoLoaded(Placement placement, string providerName, bool success) { }
    void OnRewardedVideoShown(Placement placement, string providerName, bool success) { }
    void OnRewardedVideoDismissed(Placement placement, string providerName) { }
    void OnRewardedVideoClicked(Placement placement, string providerName) { }
    void OnRewardedVideoRewarded(Placement placement, string providerName, string currency, int amount) { }

    void OnRewardedVideoImpressionRegistered(Placement placement, string providerName, ImpressionData impressionData)
    {
    }
}

/// <summary>Adverts for which the player gets a reward if he watches them to the end.</summary>
public static class RewardedVideos
{
    private sealed class StubListener : IRewardedVideosListener;

    public static IRewardedVideosListener Listener => Services.Current.Adverts.RewardedVideos ?? new StubListener();

    public static void SetListener(IRewardedVideosListener? listener) =>
        Services.Current.Adverts.RewardedVideos = listener;

    public static Placement CreateIronSourcePlacement(string placementName) =>
        new IronSourceRewardedVideosPlacement(placementName);
}

/// <summary>A request for a rewarded advert. Passes on the provider's events about this advert.</summary>
public sealed class IronSourceRewardedVideosPlacement : Placement
{
    private static SponsorAdvertProvider Provider => Services.Current.Adverts.Provider;

    private readonly string placementName;
    /// <summary>
    /// Whether a successful load is still unused. Each show needs a load of its own.
    /// </summary>
    private bool _isLoaded;

    public IronSourceRewardedVideosPlacement(string placementName) : base(placementName, "ironSource",
        AdFormat.RewardedVideos)
    {
        this.placementName = placementName;
        Provider.AdvertEventOccurred += OnAdvertEvent;
    }

    protected override bool IsLoadingInstant => true;
    /// <summary>
    /// Before the provider has finished its setup this is false, so Preload reports a start and a
    /// failure, returns false, and can be called again later.
    /// </summary>
    protected override bool PreloadImpl() => _isLoaded = Provider.IsAvailable;

    protected override bool ShowImpl()
    {
        // Checked before the flag is cleared, so a refusal because another advert is showing does
        // not use up the load.
        if (!_isLoaded || Provider.IsShowing) return false;
        _isLoaded = false;
        Provider.Show(this, placementName, CustomParams);
        return true;
    }

    private void OnAdvertEvent(object owner, SponsorAdvertProvider.AdvertEvent advertEvent, string text)
    {
        // Events about other placements arrive here as well.
        if (owner != this) return;
        switch (advertEvent)
        {
            case SponsorAdvertProvider.AdvertEvent.Opened:
                // Shown comes first, so the listener knows that the advert is open when it gets
                // the impression. The impression carries the sponsor's name from the event as its
                // network, and null as its revenue because no amount is known.
                OnPlacementShown(EventReport.UnknownNetwork, true, "");
                OnPlacementImpressionRegistered(text, new(null, "USD", "rewarded_video", placementName, "none"));
                break;
            case SponsorAdvertProvider.AdvertEvent.Failed:
                OnPlacementShown(EventReport.UnknownNetwork, false, text);
                break;
            case SponsorAdvertProvider.AdvertEvent.Clicked:
                OnPlacementClicked(EventReport.UnknownNetwork);
                break;
            case SponsorAdvertProvider.AdvertEvent.Rewarded:
                // The listener gets the placement name as the currency, and the amount is 1 per
                // advert watched. The provider raises this before Closed, so the reward report
                // still has the id of the running request.
                OnPlacementRewarded(EventReport.UnknownNetwork, placementName, 1);
                break;
            case SponsorAdvertProvider.AdvertEvent.Closed:
                OnPlacementDismissed(EventReport.UnknownNetwork);
                break;
        }
    }

    /// <summary>
    /// Ends the subscription made in the constructor. Removing a handler that is no longer
    /// subscribed has no effect, so a second call does no harm.
    /// </summary>
    public override void Dispose() => Provider.AdvertEventOccurred -= OnAdvertEvent;
}
