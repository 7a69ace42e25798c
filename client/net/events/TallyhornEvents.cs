/*
 * Builds named events and hands them as JSON text to the Tallyhorn library. Concrete classes pass
 * their event name to the base constructor, and the set-only properties forward a fixed key and
 * the value to Set, which stores it in the base class's dictionary. Queue serializes what is
 * stored at that moment, so assign the fields first; later changes don't reach an event already
 * queued.
 */
using System.Collections;

namespace Harbrook.TallyhornEvents;

/// <summary>An event with the fields that were set. What is empty doesn't travel.</summary>
public abstract class TallyhornEvent(string type)
{
    /// <summary>
    /// Enumerates in ordinal key order, whatever the order of assignment or the current culture.
    /// </summary>
    private readonly SortedDictionary<string, object> _fields = new(StringComparer.Ordinal);

    public string Type => type;

    protected void Set(string key, object? value)
    {
        // Zero and false aren't empty here: Liked = false is stored and differs from Liked never
        // being assigned. Returning early also leaves an earlier value under the same key in
        // place.
        if (value is null or "" or ICollection { Count: 0 }) return;
        _fields[key] = value;
    }

    public string Serialize() => EventJson.Members(_fields);
    /// <summary>
    /// Doubled braces are literal in an interpolated string, so the serialized members get one
    /// enclosing pair. The type travels as a separate argument, not as a field.
    /// </summary>
    public void Queue(Tallyhorn library) => library.Queue(type, $"{{{Serialize()}}}");
}

public sealed class Init() : TallyhornEvent("init")
{
    public string AbTestName { set => Set("ab_test_name", value); }
    public string GameVersion { set => Set("game_version", value); }
    public string LoginType { set => Set("login_type", value); }
    public string Platform { set => Set("platform", value); }
    public string Variant { set => Set("variant", value); }
}

/// <summary>The kind of machine, never which one.</summary>
public sealed class ClientInit() : TallyhornEvent("client_init")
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
    public string OsVersion { set => Set("os_version", value); }
    public string Timezone { set => Set("timezone", value); }
}

public sealed class Session() : TallyhornEvent("session")
{
    public long SessionLength { set => Set("session_length", value); }
}

public sealed class Review() : TallyhornEvent("review")
{
    public bool Liked { set => Set("liked", value); }
}

public sealed class TutorialStep() : TallyhornEvent("tutorial_step")
{
    public int StepId { set => Set("step_id", value); }
}

/// <summary>
/// Earning and purchase share these fields and differ only in the type they pass. A balance of 0 is
/// stored.
/// </summary>
public abstract class VirtualCurrencyEvent(string type) : TallyhornEvent(type)
{
    public double CurrencyAmount { set => Set("currency_amount", value); }
    public string CurrencyName { set => Set("currency_name", value); }
    public long HcBalance { set => Set("hc_balance", value); }
    public string ProductFamily { set => Set("product_family", value); }
    public string ProductId { set => Set("product_id", value); }
    public long ScBalance { set => Set("sc_balance", value); }
}

public sealed class VirtualCurrencyEarning() : VirtualCurrencyEvent("virtual_currency_earning");
public sealed class VirtualCurrencyPurchase() : VirtualCurrencyEvent("virtual_currency_purchase");

public sealed class Match() : TallyhornEvent("match")
{
    public int ChampionshipId { set => Set("championship_id", value); }
    public string CircuitName { set => Set("circuit_name", value); }
    public long Duration { set => Set("duration", value); }
    public string Gamemode { set => Set("gamemode", value); }
    public string MatchId { set => Set("match_id", value); }
    /// <summary>
    /// Set keeps the reference, so changes to the list before Queue show up in the event. Arrays
    /// and List implement the non-generic ICollection that Set tests, so empty ones are left out.
    /// </summary>
    public IReadOnlyList<object> RacePositionsResults { set => Set("race_positions_results", value); }
    public int Tier { set => Set("tier", value); }
}
