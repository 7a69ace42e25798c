/*
 * Runs an advert through its states and spreads the news of each change. The usual path is None,
 * Loading, Ready, RequestingShow, Showing and back to None. Callers drive it with Preload, Show or
 * ShowAsync, which rely on PreloadImpl and ShowImpl of the derived class. The derived class
 * reports what the provider did through the OnPlacement methods, which check the state, change it
 * and call PlacementListenerAux. That class first writes the usage report and then tells the
 * listener for the advert's format.
 */
namespace Hb.Ads;

/// <summary>
/// A new placement starts as None, the default value.
/// </summary>
public enum PlacementState { None, Loading, Ready, RequestingShow, Showing }

public enum AdFormat { Interstitials, RewardedVideos }

/// <summary>The revenue from showing an advert.</summary>
public sealed record ImpressionData(
    double? RevenueAmount,
    string RevenueCurrency,
    string AdUnit,
    string Placement,
    string Precision);

/// <summary>One request for an advert, from loading it until it is closed.</summary>
public abstract class Placement(string adUnitId, string adServiceName, AdFormat format) : IDisposable
{
    /// <summary>
    /// Read when the advert is shown, not when it is loaded, so changes made up to the call of Show
    /// still count.
    /// </summary>
    public Dictionary<string, string> CustomParams { get; set; } = [];

    /// <summary>The name under which usage events report the advert.</summary>
    public string EventReportingName { get; set; } = "";
    public PlacementState State { get; private set; }
    public string MediatorKey => adUnitId;
    public string MediatorName => adServiceName;
    public AdFormat AdFormat => format;

    /// <summary>
    /// Asked after each successful load. It refuses by default, so a plain Preload does not show
    /// the advert by itself.
    /// </summary>
    private Func<bool> playOnSuccessPredicate = () => false;

    /// <summary>Whether loading ends at once, successfully or not, without a later event from the provider.</summary>
    protected virtual bool IsLoadingInstant => false;

    public bool IsLoading() => State == PlacementState.Loading;
    public bool IsReady() => State == PlacementState.Ready;
    public bool IsRequestingShow() => State == PlacementState.RequestingShow;
    public bool IsShowing() => State == PlacementState.Showing;

    /// <returns>Whether the advert is ready, or being loaded.</returns>
    public bool Preload()
    {
        if (IsLoading() || IsReady()) return true;
        if (IsShowing()) return false;
        // Kept so that a refused load leaves the placement in the state it had before the call.
        var previousState = State;
        State = PlacementState.Loading;
        var accepted = PreloadImpl();
        // The start is reported before the result, so that both carry the same request id. A
        // refused load is reported only if loading is instant: it then yields a start followed by
        // a failure. Otherwise a refusal leaves no trace in the reports.
        if (accepted || IsLoadingInstant) EventReport.StartLoad(this);
        if (IsLoadingInstant) OnPlacementLoaded(EventReport.UnknownNetwork, accepted, "");
        if (!accepted) State = previousState;
        return accepted;
    }

    public bool Show()
    {
        if (IsRequestingShow() || IsShowing()) return true;
        if (!IsReady()) return false;
        // Set before ShowImpl, so that an event raised during that call meets the right state and
        // its outcome is not overwritten afterwards.
        State = PlacementState.RequestingShow;
        if (ShowImpl()) return true;
        // The advert was refused but not used up, so it stays ready for another attempt.
        State = PlacementState.Ready;
        return false;
    }

    /// <summary>
    /// Shows the advert as soon as it is loaded, provided that <paramref name="predicate"/> still allows it.
    /// </summary>
    public bool ShowAsync(Func<bool>? predicate)
    {
        // A ready advert is shown at once, without asking the predicate. If a load is already
        // running, Preload returns true and the new predicate replaces the earlier one for that
        // load.
        if (IsReady()) return Show();
        playOnSuccessPredicate = predicate ?? (() => true);
        return Preload();
    }

    protected abstract bool PreloadImpl();
    protected abstract bool ShowImpl();
    public virtual void Dispose() { }

    // ---- Events from the provider ----

    public void OnPlacementLoaded(string network, bool success, string message)
    {
        // A result that arrives in another state, for example while the advert is showing, is
        // ignored so that it can't set the state back.
        if (!IsLoading() && !IsReady()) return;
        State = success ? PlacementState.Ready : PlacementState.None;
        PlacementListenerAux.OnPlacementLoaded(this, network, success, message);
        // The listener has been told by now, so it hears of the load before the advert is
        // requested. If it has called Show itself, the call below changes nothing, because a show
        // is already requested.
        if (!success || !playOnSuccessPredicate()) return;
        // Permission counts for one show. Without this, a later plain Preload would show its
        // advert too.
        playOnSuccessPredicate = () => false;
        Show();
    }

    public void OnPlacementShown(string network, bool success, string message)
    {
        // After a failure the state is None, not Ready, so the advert has to be loaded again.
        if (!IsReady() && !IsRequestingShow()) return;
        State = success ? PlacementState.Showing : PlacementState.None;
        PlacementListenerAux.OnPlacementShown(this, network, success, message);
    }

    public void OnPlacementDismissed(string network)
    {
        if (IsShowing())
        {
            // Changed before anyone is told, so that a listener can call Preload from its
            // dismissal method.
            State = PlacementState.None;
            PlacementListenerAux.OnPlacementDismissed(this, network);
        }
        else if (IsRequestingShow())
            PlacementListenerAux.OnPlacementShown(this, network, false,
                "Received Dismiss event while placement is Requesting Show");
    }

    public void OnPlacementClicked(string network)
    {
        if (IsShowing()) PlacementListenerAux.OnPlacementClicked(this, network);
    }

    /// <summary>
    /// Not tied to a state. The provider raises the reward just before it closes the advert.
    /// </summary>
    public void OnPlacementRewarded(string network, string currency, int amount) =>
        PlacementListenerAux.OnPlacementRewarded(this, network, currency, amount);

    public void OnPlacementImpressionRegistered(string network, ImpressionData data) =>
        PlacementListenerAux.OnPlacementImpressionRegistered(this, network, data);
}

/// <summary>
/// Passes on the events of an advert to the usage reports and to the listener for this kind of advert.
/// </summary>
public static class PlacementListenerAux
{
    /// <summary>
    /// Looked up for each event, so a newly set listener receives the next one. Rewarded videos
    /// need the adapter because their listener has a different interface.
    /// </summary>
    private static IInterstitialsListener Listener(Placement placement) =>
        placement.AdFormat == AdFormat.RewardedVideos
            ? new RewardedVideosAdapter(RewardedVideos.Listener)
            : Interstitials.Listener;

    public static void OnPlacementLoaded(Placement placement, string network, bool success, string message)
    {
        // The report comes before the listener. A failure drops the request id, and if the
        // listener starts another load at once, a later reset would drop the id of that new load.
        if (success)
            EventReport.LoadSuccess(placement, network);
        else
            EventReport.LoadFailure(placement, message);
        Listener(placement).OnInterstitialLoaded(placement, network, success);
    }

    public static void OnPlacementShown(Placement placement, string network, bool success, string message)
    {
        if (success)
            EventReport.Show(placement, network);
        else
            EventReport.ShowFailure(placement, network, message);
        Listener(placement).OnInterstitialShown(placement, network, success);
    }

    public static void OnPlacementDismissed(Placement placement, string network)
    {
        // Reported first for the same reason: the listener may start the next load, which needs
        // its own id.
        EventReport.Dismiss(placement, network);
        Listener(placement).OnInterstitialDismissed(placement, network);
    }

    public static void OnPlacementClicked(Placement placement, string network)
    {
        EventReport.Click(placement, network);
        Listener(placement).OnInterstitialClicked(placement, network);
    }

    public static void OnPlacementRewarded(Placement placement, string network, string currency, int amount)
    {
        EventReport.Reward(placement, network);
        // Goes to the listener directly, because the interface that the adapter implements has no
        // method for rewards. For other formats only the usage report is made.
        if (placement.AdFormat == AdFormat.RewardedVideos)
            RewardedVideos.Listener.OnRewardedVideoRewarded(placement, network, currency, amount);
    }

    /// <summary>
    /// Only the listener is told. Impressions are not reported as a usage event here.
    /// </summary>
    public static void OnPlacementImpressionRegistered(Placement placement, string network, ImpressionData data) =>
        Listener(placement).OnInterstitialImpressionRegistered(placement, network, data);

    /// <summary>
    /// Passes the events of a rewarded video on to the listener for rewarded videos. Thanks to this adapter,
    /// <see cref="PlacementListenerAux"/> can report rewarded videos and other adverts with the same code.
    /// </summary>
    private sealed class RewardedVideosAdapter(IRewardedVideosListener to) : IInterstitialsListener
    {
        public void OnInterstitialLoaded(Placement placement, string provider, bool success) =>
            to.OnRewardedVideoLoaded(placement, provider, success);

        public void OnInterstitialShown(Placement placement, string provider, bool success) =>
            to.OnRewardedVideoShown(placement, provider, success);

        public void OnInterstitialDismissed(Placement placement, string provider) =>
            to.OnRewardedVideoDismissed(placement, provider);

        public void OnInterstitialClicked(Placement placement, string provider) =>
            to.OnRewardedVideoClicked(placement, provider);

        public void OnInterstitialImpressionRegistered(Placement placement, string provider, ImpressionData data) =>
            to.OnRewardedVideoImpressionRegistered(placement, provider, data);
    }
}
