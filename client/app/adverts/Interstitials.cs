/*
 * Creates placements for adverts between pages and translates the provider's events into calls of
 * the Placement base class. Loading and showing are both asynchronous here: PreloadImpl and
 * ShowImpl only start the work, and the result arrives later through OnAdvertEvent. The base class
 * then changes its state and informs the usage reports and the listener held by Interstitials. A
 * placement is subscribed to the provider from its construction until Dispose.
 */
namespace Hb.Ads;

public interface IInterstitialsListener
{
    void OnInterstitialLoaded(Placement placement, string providerName, bool success) { }
    void OnInterstitialShown(Placement placement, string providerName, bool success) { }
    void OnInterstitialDismissed(Placement placement, string providerName) { }
    void OnInterstitialClicked(Placement placement, string providerName) { }
    void OnInterstitialImpressionRegistered(Placement placement, string providerName, ImpressionData impressionData) { }
}

/// <summary>
/// Creates adverts that are shown between two pages, and holds the listener that is told
/// what happens to them. At the moment, no page of the game asks for such an advert.
/// </summary>
public static class Interstitials
{
    private sealed class StubListener : IInterstitialsListener;

    public static IInterstitialsListener Listener => Services.Current.Adverts.Interstitials ?? new StubListener();

    public static void SetListener(IInterstitialsListener? listener) =>
        Services.Current.Adverts.Interstitials = listener;

    public static Placement CreateIronSourcePlacement(string placementName) =>
        new IronSourceInterstitialsPlacement(placementName);
}

public sealed class IronSourceInterstitialsPlacement : Placement
{
    private static SponsorAdvertProvider Provider => Services.Current.Adverts.Provider;

    private readonly string ironSourcePlacementName;

    public IronSourceInterstitialsPlacement(string placementName) : base(placementName, "IronSource",
        AdFormat.Interstitials)
    {
        ironSourcePlacementName = placementName;
        // From here on the provider's event refers to this object, so whoever creates a placement
        // has to dispose of it when it is no longer needed.
        Provider.AdvertEventOccurred += OnAdvertEvent;
    }

    protected override bool PreloadImpl()
    {
        // The provider waits a frame before it raises Loaded, so Preload can report the start of
        // the load before its result arrives.
        Provider.Load(this);
        return true;
    }

    protected override bool ShowImpl()
    {
        // The provider shows one advert at a time for all placements. After this refusal the base
        // class returns to Ready, so Show can be tried again without loading.
        if (Provider.IsShowing) return false;
        Provider.Show(this, ironSourcePlacementName, CustomParams);
        return true;
    }

    private void OnAdvertEvent(object owner, SponsorAdvertProvider.AdvertEvent advertEvent, string text)
    {
        // The provider raises its event for all subscribed placements, so each has to pick out its
        // own.
        if (owner != this) return;
        switch (advertEvent)
        {
            case SponsorAdvertProvider.AdvertEvent.Loaded:
                OnPlacementLoaded(EventReport.UnknownNetwork, true, "");
                break;
            case SponsorAdvertProvider.AdvertEvent.Opened:
                OnPlacementShown(EventReport.UnknownNetwork, true, "");
                break;
            // The provider has one event for failures, and the state tells which step failed:
            // while loading it ends the load, otherwise it ends the attempt to show.
            case SponsorAdvertProvider.AdvertEvent.Failed when IsLoading():
                OnPlacementLoaded(EventReport.UnknownNetwork, false, text);
                break;
            case SponsorAdvertProvider.AdvertEvent.Failed:
                OnPlacementShown(EventReport.UnknownNetwork, false, text);
                break;
            case SponsorAdvertProvider.AdvertEvent.Clicked:
                OnPlacementClicked(EventReport.UnknownNetwork);
                break;
            case SponsorAdvertProvider.AdvertEvent.Closed:
                OnPlacementDismissed(EventReport.UnknownNetwork);
                break;
        }
    }

    public override void Dispose() => Provider.AdvertEventOccurred -= OnAdvertEvent;
}
