namespace Career;

/// <summary>One owned copy of a catalogue item. All state of a card beyond its ids lies in the custom data.</summary>
public class ItemInstance
{
    public string ItemId = "", ItemInstanceId = "", ItemClass = "";
    public DateTime? PurchaseDate, Expiration;
    public Dictionary<string, string>? CustomData;
}

/// <summary>A cosmetic as replies name it; a duplicate has become the currency named.</summary>
public class CosmeticItem { public string ItemID = "", ItemType = ""; public bool IsDuplicate; public string? Currency; }

/// <summary>The common reward part of many replies. Currency values are new balances, not amounts added.</summary>
public class PlayerRewardResult
{
    public List<ItemInstance> Items = [];
    public List<CosmeticItem> CosmeticItems = [];
    public int? MN, PT, EC, TT, IR;
}

/// <summary>An item's texts by key; a value that can't be read counts as missing.</summary>
public readonly struct CustomData(Dictionary<string, string>? data)
{
    public T Get<T>(string key, T missing)
    {
        if (data == null || !data.TryGetValue(key, out var text)) return missing;
        try
        {
            return System.Text.Json.JsonSerializer.Deserialize<T>(text, VLTShared.Json.Options) ?? missing;
        }
        catch (System.Text.Json.JsonException)
        {
            return missing;
        }
    }

    public bool GetFlag(string key) =>
        data != null && data.TryGetValue(key, out var text) && bool.TryParse(text, out var flag) && flag;

    public static string Text<T>(T value) => VLTShared.Json.Write(value);
}
