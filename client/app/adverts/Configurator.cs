/*
 * Keeps the advert settings of the current run and starts the provider once. Callers use
 * Configurator, which stores everything in the AdvertServices object of Services.Current and
 * passes setup on to IronSourceWrapper. The wrapper applies the data protection policy, then the
 * segment, and only then initialises the provider, so both are in place when setup begins. A
 * policy is applied by calling back: its Setup method picks the handler overload for its own type.
 * When the provider reports completion, the listener registered at that moment is told.
 */
namespace Hb.Ads;

public interface IConfiguratorListener
{
    void OnAdMobInitialized() { }
    void OnIronSourceInitialized() { }
}

// ---- Data protection: what the player's data may be used for ----

public interface IDataProtectionHandler
{
    void SetDataProtectionPolicy(NoDataProtection policy);
    void SetDataProtectionPolicy(GDPRDataProtection policy);
    void SetDataProtectionPolicy(CCPADataProtection policy);
}

public interface IDataProtection
{
    void Setup(IDataProtectionHandler handler);
    bool IsSamePolicy(IDataProtection other);
}

public sealed record NoDataProtection : IDataProtection
{
    public void Setup(IDataProtectionHandler handler) => handler.SetDataProtectionPolicy(this);
    public bool IsSamePolicy(IDataProtection other) => Equals(other);
}

public sealed record GDPRDataProtection(bool Consent) : IDataProtection
{
    public void Setup(IDataProtectionHandler handler) => handler.SetDataProtectionPolicy(this);
    /// <summary>
    /// Record equality compares type and values: GDPR with consent differs from GDPR without it,
    /// and also from CCPA with consent. Null equals none of them.
    /// </summary>
    public bool IsSamePolicy(IDataProtection other) => Equals(other);
}

public sealed record CCPADataProtection(bool Consent) : IDataProtection
{
    public void Setup(IDataProtectionHandler handler) => handler.SetDataProtectionPolicy(this);
    public bool IsSamePolicy(IDataProtection other) => Equals(other);
}

/// <summary>Holds the settings for adverts, and sets up their provider.</summary>
public static class Configurator
{
    private sealed class StubListener : IConfiguratorListener;

    private static AdvertServices State => Services.Current.Adverts;

    /// <summary>
    /// The stub inherits the empty default bodies of the interface, so events can be raised without
    /// checking whether a listener is set.
    /// </summary>
    public static IConfiguratorListener Listener => State.Configurator ?? new StubListener();

    public static void SetListener(IConfiguratorListener? listener) => State.Configurator = listener;
    public static void SetEventReportingEnabled(bool on) => State.EventLogging = on;
    public static string GetUserId() => State.UserId;
    public static void SetUserId(string id) => State.UserId = id;

    /// <returns>Whether the provider of adverts is ready or being set up.</returns>
    public static bool SetupIronSource(string applicationKey, IDataProtection policy, string? segmentName,
        IReadOnlyDictionary<string, string>? segmentParameters)
    {
        // The first setup has no earlier policy to compare with. A mismatch is only logged, and
        // setup goes on.
        if (State.DataProtectionRules is { } previousPolicy && !previousPolicy.IsSamePolicy(policy))
            Debug.LogWarning("Adverts are set up with a different data protection policy than before.");
        State.DataProtectionRules = policy;
        return IronSourceWrapper.Instance.Init(applicationKey, policy, segmentName, segmentParameters);
    }
}

/// <summary>Starts the provider, and tells it what the player's data may be used for.</summary>
public sealed class IronSourceWrapper : IDataProtectionHandler
{
    private const int MaxAdvertTargetingParameters = 5;

    private bool _hasStartedSetup;

    public static IronSourceWrapper Instance => Services.Current.Adverts.ProviderWrapper;
    public bool initialized { get; private set; }

    public bool Init(string applicationKey, IDataProtection policy, string? segmentName,
        IReadOnlyDictionary<string, string>? segmentParameters)
    {
        // A repeated call counts as success, but its key, policy and segment are not passed to the
        // provider.
        if (_hasStartedSetup) return true;
        _hasStartedSetup = true;
        policy.Setup(this);
        var provider = Services.Current.Adverts.Provider;
        // Of seven parameters, the first five in enumeration order are kept. Null parameters
        // become an empty list, and without a segment name the parameters are ignored.
        if (segmentName != null)
            provider.Segment = (segmentName,
                [.. (segmentParameters ?? new Dictionary<string, string>()).Take(MaxAdvertTargetingParameters)]);
        provider.Initialise(applicationKey, () =>
        {
            // Set before the listener is told, so that a listener which checks it already sees
            // true.
            initialized = true;
            Configurator.Listener.OnIronSourceInitialized();
        });
        return true;
    }

    /// <summary>
    /// Leaves the provider's IsPersonalDataAllowed as it is, which is false until a policy with
    /// consent sets it.
    /// </summary>
    public void SetDataProtectionPolicy(NoDataProtection policy) { }

    public void SetDataProtectionPolicy(GDPRDataProtection policy) =>
        Services.Current.Adverts.Provider.IsPersonalDataAllowed = policy.Consent;

    public void SetDataProtectionPolicy(CCPADataProtection policy) =>
        Services.Current.Adverts.Provider.IsPersonalDataAllowed = policy.Consent;
}

/// <summary>The state of the adverts during one run of the game.</summary>
public sealed class AdvertServices
{
    public readonly IronSourceWrapper ProviderWrapper = new();
    public readonly SponsorAdvertProvider Provider = new();
    /// <summary>
    /// Placement does not override equality, so two placements for the same ad unit have separate
    /// ids.
    /// </summary>
    public readonly Dictionary<Placement, string> RunningRequestIDsByPlacement = [];
    public readonly Dictionary<string, string> AdNetworksByRunningRequestID = [];
    public IConfiguratorListener? Configurator;
    public IRewardedVideosListener? RewardedVideos;
    public IInterstitialsListener? Interstitials;
    public IDataProtection? DataProtectionRules;
    public bool EventLogging;
    public string UserId = "";
}
