/*
 * Builds usage events from named fields and hands them to Tallyhorn as JSON text. Each concrete
 * class fixes its event type and required fields, and its write-only properties map to JSON keys,
 * some with a maximum length. A caller sets properties, then calls Queue, MaybeQueue or
 * TransmitWithResponse, which add the default fields and log problems before they serialize.
 * Fields and noted problems stay in the instance after that, so each event needs a new one.
 */
using System.Collections;
using System.Runtime.CompilerServices;

namespace Harbrook.TallyhornEvents;

/// <summary>A usage event with the fields that were set. Empty ones aren't sent.</summary>
/// <param name="required">
/// Fields that the event should have. If one is missing, the event is sent anyway, and a warning is logged.
/// </param>
public abstract class TallyhornEvent(string type, params string[] required)
{
    private readonly SortedDictionary<string, object> _fields = new(StringComparer.Ordinal);
    /// <summary>
    /// Holds property names such as LoginType, not JSON keys such as login_type, because the
    /// required fields are given with nameof.
    /// </summary>
    private readonly HashSet<string> _assignedFieldNames = [];
    private readonly List<string> _errors = [];

    public string Type => type;

    /// <param name="maxLength">A longer text is reported in the log, but not cut.</param>
    protected void Set(string key, object? value, int maxLength = int.MaxValue, [CallerMemberName] string field = "")
    {
        // Zero and false aren't empty, so they are stored and count as set. An empty text, array
        // or generic list is left out, and if the field is required, it's then reported as
        // missing.
        if (value is null or "" or ICollection { Count: 0 }) return;
        // CallerMemberName fills in the name of the calling property. Set must therefore be called
        // directly from the property's setter, or the name won't match the one in the required
        // fields.
        if (!_assignedFieldNames.Add(field)) _errors.Add($"Field '{field}' was already set, overwriting");
        // The limit is inclusive: for Country, a text of 10 characters passes and one of 11 is
        // noted.
        if (value is string text && text.Length > maxLength)
            _errors.Add($"Field '{field}' is too big, maximum size is {maxLength}");
        _fields[key] = value;
    }

    public bool IsSet(string field) => _assignedFieldNames.Contains(field);

    /// <summary>Adds fields that the game can fill in itself, like those about the machine.</summary>
    protected virtual void AddDefaultFields() { }

    private void Fill(TallyhornLogger logger)
    {
        // Has to run first: the defaults can supply a required field, such as Platform of Init,
        // and can themselves add entries to _errors.
        AddDefaultFields();
        foreach (var field in required)
            if (!IsSet(field))
                logger.Warning($"Field '{field}' is required but wasn't set");
        _errors.ForEach(logger.Warning);
    }

    /// <summary>
    /// Gives the members without the outer braces, which the callers add. It doesn't call Fill, so
    /// on its own it neither adds default fields nor logs anything.
    /// </summary>
    public string Serialize() => EventJson.WriteMembers(_fields);

    public void Queue(Tallyhorn eventSender)
    {
        Fill(eventSender.Logger);
        // Tallyhorn relies on the opening brace: it cuts off this first character to put its
        // timestamps before the fields.
        eventSender.Queue(type, $"{{{Serialize()}}}");
    }

    /// <summary>Sends the event at once, ahead of those in the queue, and passes on the reply.</summary>
    public void TransmitWithResponse(Tallyhorn eventSender, Action<TransmitResponse> callback)
    {
        Fill(eventSender.Logger);
        // If the sender isn't started or has no key, the event is queued and the callback runs
        // before this returns; otherwise it runs later, from Update or Stop. After SenderNotReady
        // or FailedToTransmit the event waits in the queue, so a caller that sends it again would
        // count it twice.
        eventSender.TransmitWithResponse(type, $"{{{Serialize()}}}", callback);
    }

    /// <param name="percentage">How many of a hundred such events are queued.</param>
    public bool MaybeQueue(Tallyhorn eventSender, int percentage)
    {
        // The draw comes before Fill, so an event that isn't chosen logs no warnings. With 25, the
        // numbers 0 to 24 out of 0 to 99 pass.
        if (!Tallyhorn.ShouldQueue(percentage)) return false;
        Queue(eventSender);
        return true;
    }
}

/// <summary>
/// Tallyhorn.Queue recognizes the types init and client_init, and sends such events at once if it's
/// started and has a key. Under another type name they would wait in the queue.
/// </summary>
public sealed class Init() : TallyhornEvent("init", nameof(LoginType), nameof(Platform))
{
    public string AbTestName { set => Set("ab_test_name", value, 256); }
    public string Country { set => Set("country", value, 10); }
    public string GameVersion { set => Set("game_version", value, 256); }
    public string LoginType { set => Set("login_type", value, 50); }
    public string Platform { set => Set("platform", value); }
    public string AbTestVariant { set => Set("variant", value, 256); }

    protected override void AddDefaultFields()
    {
        if (!IsSet(nameof(Platform))) Platform = TallyhornDefaults.Platform;
    }
}

/// <summary>
/// The usage event that describes the type of machine. The
/// sender is identified only by a random ID of the installation.
/// </summary>
public sealed class ClientInit() : TallyhornEvent("client_init", nameof(DeviceId))
{
    public bool AdvertisingTrackingEnabled { set => Set("advertising_tracking_enabled", value); }
    public string BundleId { set => Set("bundle_id", value); }
    public string ClientGameVersion { set => Set("client_game_version", value); }
    public string ClientModuleVersion { set => Set("client_module_version", value); }
    public string DeviceArchitecture { set => Set("device_architecture", value); }
    public double DeviceDisplayHeight { set => Set("device_display_height", value); }
    public double DeviceDisplayWidth { set => Set("device_display_width", value); }
    public string DeviceId { set => Set("device_id", value); }
    public string DeviceLanguage { set => Set("device_language", value); }
    public int DeviceNrCores { set => Set("device_nr_cores", value); }
    public long DeviceRam { set => Set("device_ram", value); }
    public string DeviceType { set => Set("device_type", value); }
    public string OsVersion { set => Set("os_version", value); }
    public string Timezone { set => Set("timezone", value); }

    protected override void AddDefaultFields()
    {
        // Unlike Init, this doesn't check what is already set: a value from the caller is
        // replaced, and a warning is logged. Only DeviceId isn't filled in here, so the caller has
        // to give it.
        AdvertisingTrackingEnabled = false;
        BundleId = TallyhornDefaults.BundleId;
        ClientGameVersion = TallyhornDefaults.ClientGameVersion;
        ClientModuleVersion = TallyhornDefaults.ClientModuleVersion;
        DeviceDisplayHeight = TallyhornDefaults.DeviceDisplayHeight;
        DeviceDisplayWidth = TallyhornDefaults.DeviceDisplayWidth;
        DeviceArchitecture = TallyhornDefaults.DeviceArchitecture;
        DeviceNrCores = TallyhornDefaults.DeviceNrCores;
        DeviceRam = TallyhornDefaults.DeviceRam;
        DeviceType = TallyhornDefaults.DeviceType;
        DeviceLanguage = TallyhornDefaults.DeviceLanguage;
        (OsVersion, Timezone) = (TallyhornDefaults.OsVersion, TallyhornDefaults.Timezone);
    }
}

public sealed class Session() : TallyhornEvent("session", nameof(SessionLengthSeconds))
{
    public long SessionLengthSeconds { set => Set("session_length", value); }
}

public sealed class Review() : TallyhornEvent("review")
{
    /// <summary>
    /// False is sent too, whereas the key is missing if this was never set.
    /// </summary>
    public bool HasLikedGame { set => Set("liked", value); }
}

/// <summary>
/// A usage event that is sent in addition to certain others. Its token says which kind of event has
/// happened, so that the game's operator can count the events of each kind; see <see cref="AdjustManager"/>.
/// </summary>
public sealed class Attribution() : TallyhornEvent("attribution", nameof(EventToken))
{
    public string AppToken { set => Set("app_token", value); }
    public string Environment { set => Set("environment", value); }
    public string EventToken { set => Set("event_token", value); }
}

public sealed class TutorialStep() : TallyhornEvent("tutorial_step", nameof(StepId))
{
    public int StepId { set => Set("step_id", value); }
}

/// <summary>
/// Subclasses pass their own limits: an earning allows 256 characters for the currency and 10 for
/// the product, a purchase 50 and 256. A product ID of 12 characters is thus noted for an earning,
/// but not for a purchase.
/// </summary>
public abstract class VirtualCurrencyEvent(string type, int maxCurrencyNameLength, int maxProductIdLength)
    : TallyhornEvent(type, nameof(CurrencyName), nameof(ProductId))
{
    public double CurrencyAmount { set => Set("currency_amount", value); }
    public string CurrencyName { set => Set("currency_name", value, maxCurrencyNameLength); }
    public long HardCurrencyBalance { set => Set("hc_balance", value); }
    public string ProductFamily { set => Set("product_family", value, 256); }
    public string ProductId { set => Set("product_id", value, maxProductIdLength); }
    public long SoftCurrencyBalance { set => Set("sc_balance", value); }
}

public sealed class VirtualCurrencyEarning() : VirtualCurrencyEvent("virtual_currency_earning", 256, 10);

public sealed class VirtualCurrencyPurchase() : VirtualCurrencyEvent("virtual_currency_purchase", 50, 256);

public sealed class Match() : TallyhornEvent("match", nameof(DurationSeconds), nameof(MatchId))
{
    public IReadOnlyList<object> CarLiveryIds { set => Set("car_livery", value); }
    public IReadOnlyList<object> OwnCarPerformanceStats { set => Set("car_performance", value); }
    public int ChampionshipId { set => Set("championship_id", value); }
    public string CircuitLayout { set => Set("circuit_layout", value, 50); }
    public string CircuitName { set => Set("circuit_name", value, 50); }
    public IReadOnlyList<object> DriverIds { set => Set("driver_ids", value); }
    /// <summary>
    /// A duration of 0 still meets the requirement, because Set doesn't treat 0 as empty.
    /// </summary>
    public long DurationSeconds { set => Set("duration", value); }
    public IReadOnlyList<object> EngineIds { set => Set("engine_ids", value); }
    public string Gamemode { set => Set("gamemode", value, 50); }
    public string MatchId { set => Set("match_id", value, 256); }
    public string Metadata { set => Set("metadata", value, 10_000); }
    public IReadOnlyList<object> OwnCarQualifyingPower { set => Set("qualifying_power", value); }
    public IReadOnlyList<object> OwnCarQualifyingPlaces { set => Set("qualify_positions_results", value); }
    public IReadOnlyList<object> OwnCarRacePlaces { set => Set("race_positions_results", value); }
    public IReadOnlyList<object> StrategyIds { set => Set("strategy_ids", value); }
    public int Tier { set => Set("tier", value); }
    public int Weather { set => Set("weather", value); }
}
