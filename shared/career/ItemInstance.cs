namespace Career;

/// <summary>
/// A player's copy of a catalogue item. Apart from the IDs, the whole state of a card is stored in its custom data.
/// </summary>
public class ItemInstance
{
    public string ItemId = "", ItemInstanceId = "", ItemClass = "";
    public DateTime? PurchaseDate, Expiration;
    public Dictionary<string, string>? CustomData;
}

/// <summary>
/// A cosmetic that the player has received. If he already had it, he got
/// tokens instead, and <see cref="CosmeticItem.Currency"/> is their number.
/// </summary>
public class CosmeticItem
{
    public string ItemID = "", ItemType = "";
    public bool IsDuplicate;
    public string? Currency;
}

/// <summary>
/// The rewards that a reply contains. For currencies, it gives the new balance and not the amount added.
/// </summary>
public class PlayerRewardResult
{
    public List<ItemInstance> Items = [];
    public List<CosmeticItem> CosmeticItems = [];
    /// <summary>Money, tokens, event currency, tournament tokens and instant research.</summary>
    public int? MN, PT, EC, TT, IR;
}

/// <summary>An item's custom data. A value that can't be read counts as missing.</summary>
public readonly struct CustomData(Dictionary<string, string>? data)
{
    public T Get<T>(string key, T defaultValue)
    {
        if (data == null || !data.TryGetValue(key, out var text)) return defaultValue;
        try
        {
            return System.Text.Json.JsonSerializer.Deserialize<T>(text, VLTShared.Json.Options) ?? defaultValue;
        }
        catch (System.Text.Json.JsonException)
        {
            return defaultValue;
        }
    }

    public bool GetFlag(string key) =>
        data != null && data.TryGetValue(key, out var text) && bool.TryParse(text, out var flag) && flag;

    public static string Text<T>(T value) => VLTShared.Json.Write(value);
}
