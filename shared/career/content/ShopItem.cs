namespace Career;

/// <summary>An item for sale, as the store files hold it.</summary>
public class ShopItem
{
    public string ItemId = "", ItemClass = "";
    public Dictionary<string, int> Prices = [];
    public StoreItemDetails Details = new();
    /// <summary>How long it lasts once bought; 0 for ever.</summary>
    public int Days;
}
