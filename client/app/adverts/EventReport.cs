/*
 * Turns the steps of an advert's life into analytics events and ties them together with a request
 * id. The public methods each name a step and pass it to Report, which builds the payload and
 * publishes it through EventDispatcher. The id is created by the first step that needs it, kept in
 * AdvertServices per placement, and dropped after a failure or a dismissal, so the next attempt
 * counts as a new request. PlacementListenerAux reports most steps, while Placement reports the
 * start of loading.
 */
namespace Hb.Ads;

/// <summary>
/// Reports each step of a request for an advert as a usage event, all
/// under one id. Without the player's consent nobody receives them.
/// </summary>
public static class EventReport
{
    public const string AnalyticsEvent = "analytics_event", UnknownNetwork = "UNKNOWN";

    private static AdvertServices State => Services.Current.Adverts;

    public static void StartLoad(Placement placement) => Report(placement, "start_load");

    public static void LoadSuccess(Placement placement, string network) =>
        Report(placement, "end_load_success", network: network, includesAdUnit: true);

    public static void LoadFailure(Placement placement, string reason)
    {
        // The report still needs the running id, so the id is dropped only afterwards.
        Report(placement, "end_load_failure", reason, includesAdUnit: true);
        ResetRequestIdForPlacement(placement);
    }

    public static void Show(Placement placement, string network)
    {
        // Report has the same check, but the id lookup below would already create and store an id
        // although nothing is reported.
        if (!State.EventLogging) return;
        if (network != UnknownNetwork)
            State.AdNetworksByRunningRequestID[GetRequestIdForPlacement(placement)] = network;
        Report(placement, "show", network: network, includesAdUnit: true, name: placement.EventReportingName);
    }

    public static void ShowFailure(Placement placement, string network, string reason)
    {
        Report(placement, "unavailable", reason, network, includesAdUnit: true);
        ResetRequestIdForPlacement(placement);
    }

    public static void Click(Placement placement, string network) =>
        Report(placement, "click", network: network, includesAdUnit: true);

    public static void Reward(Placement placement, string network) =>
        Report(placement, "reward_trigger", network: network, includesAdUnit: true);

    public static void Dismiss(Placement placement, string network)
    {
        if (!State.EventLogging) return;
        // This has to happen before the reset, because the id is the key to the stored name. If
        // Show stored "north", a dismissal without a known network is reported as "north
        // (Assumed)", and Remove also clears the entry.
        if (network == UnknownNetwork
            && State.AdNetworksByRunningRequestID.Remove(GetRequestIdForPlacement(placement), out var lastKnownNetwork))
            network = $"{lastKnownNetwork} (Assumed)";
        Report(placement, "dismiss", network: network);
        ResetRequestIdForPlacement(placement);
    }

    // The events below have to be reported by the page that offers the advert, because nothing else knows of them.

    public static void Unfilled(Placement placement, string network, string reason) =>
        Report(placement, "unfilled_request", reason, network, includesAdUnit: true);

    /// <summary>
    /// Does nothing for rewarded videos. If no request is running, this step creates the id, and a
    /// StartLoad that follows for the same placement reuses it.
    /// </summary>
    public static void AdOpportunity(Placement placement)
    {
        if (placement.AdFormat == AdFormat.Interstitials)
            Report(placement, "opportunity", includesAdUnit: true, name: placement.EventReportingName);
    }

    public static void RewardedVideosButtonPress(Placement placement)
    {
        if (placement.AdFormat == AdFormat.RewardedVideos)
            Report(placement, "press_button", includesAdUnit: true, name: placement.EventReportingName);
    }

    /// <summary>
    /// Looking up an id can also create one. User "u7" at 1700000000000 milliseconds gets
    /// "u7@1700000000000", and later calls return the same text until the id is reset.
    /// </summary>
    public static string GetRequestIdForPlacement(Placement placement)
    {
        if (State.RunningRequestIDsByPlacement.GetValueOrDefault(placement) is { Length: > 0 } requestID)
            return requestID;
        // The zero offset makes the clock's time count as UTC, whatever the time zone of the
        // device.
        var now = new DateTimeOffset(Services.Current.Clock.UtcNow, TimeSpan.Zero).ToUnixTimeMilliseconds();
        return State.RunningRequestIDsByPlacement[placement] = $"{Configurator.GetUserId()}@{now}";
    }

    public static void ResetRequestIdForPlacement(Placement placement) =>
        State.RunningRequestIDsByPlacement.Remove(placement);

    private static void Report(Placement placement, string step, string? reason = null, string? network = null,
        bool includesAdUnit = false, string name = "")
    {
        if (!State.EventLogging) return;
        var payload = new Dictionary<string, object>
        {
            ["request_id"] = GetRequestIdForPlacement(placement),
            ["mediator"] = placement.MediatorName,
            ["step"] = step,
        };
        // Only null leaves the key out. An empty reason is still sent, as when a load that ends at
        // once fails.
        if (reason != null) payload["failure_reason"] = reason;
        // An unknown network is left out instead of being sent as "UNKNOWN".
        if (network is { } adNetwork && adNetwork != UnknownNetwork) payload["network"] = adNetwork;
        if (includesAdUnit) payload["ad_unit_id"] = placement.MediatorKey;
        if (name != "") payload["placement_name"] = name;
        if (placement.AdFormat == AdFormat.Interstitials) payload["type"] = "interstitial";
        payload["tech_version"] = "7.3.2";
        EventDispatcher.GlobalInstance.Publish(AnalyticsEvent, new Dictionary<string, object>
        {
            ["event_name"] = placement.AdFormat == AdFormat.RewardedVideos
                ? "video_ad_funnel"
                : "interstitial_banner_funnel",
            ["payload"] = payload,
        });
    }
}
