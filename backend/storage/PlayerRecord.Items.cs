/*
 * Holds a player's items and the typed state of his driver and engine cards. The item list is
 * loaded once, on first use, and then kept in step with the table: granting or revoking an item
 * changes both at once. Card state takes a slower path. A lookup parses an item's custom data into
 * an object that callers change in place, and the record's save step later turns it back into JSON
 * and updates the rows whose text differs.
 */
using Career;
using VLTShared;

namespace Backend;

/// <summary>A card that the player owns, with its state: for example a driver's level and contract.</summary>
public sealed record Owned<TState>(ItemInstance Item, TState State);

public sealed partial class PlayerRecord
{
    private List<ItemInstance>? _items;
    private readonly Dictionary<string, Owned<DriverCardState>> _drivers = [];
    private readonly Dictionary<string, Owned<EngineCardState>> _engines = [];
    /// <summary>
    /// The JSON last written for a card, by instance ID. The record can be saved several times in a
    /// call, since reading its data in bulk also writes changes.
    /// </summary>
    private readonly Dictionary<string, string> _savedStateJsonByItem = [];

    /// <summary>All items that the player owns, in the order in which he got them.</summary>
    public IReadOnlyList<ItemInstance> Items => _items ??= (_loadItems ?? PreparePlayerItemQuery(_database, Id))()
        .ConvertAll(row => new ItemInstance
        {
            ItemInstanceId = row.Instance,
            ItemId = row.Item,
            ItemClass = row.Class,
            PurchaseDate = row.PurchaseTime,
            Expiration = row.ExpiryTime,
            CustomData = row.Custom is { } custom ? Read<Dictionary<string, string>>(row.Item, custom) : null,
        });

    private readonly record struct ItemRow(
        string Instance,
        string Item,
        string Class,
        DateTime? PurchaseTime,
        DateTime? ExpiryTime,
        string? Custom);

    private static Func<List<ItemRow>> PreparePlayerItemQuery(IDatabaseSession database, string id) =>
        database.QueryDeferred(
            "SELECT instance, item, class, bought, expires, custom FROM items WHERE player = $1 ORDER BY id",
            row => new ItemRow(row.GetString(0), row.GetString(1), row.GetString(2), row.FindTime(3),
                row.FindTime(4), row.IsDBNull(5) ? null : row.GetString(5)), id);

    /// <summary>
    /// The items that haven't expired. Expired ones are only left out, not deleted: if they
    /// expired because the clock was wrong, they are valid again as soon as it is corrected.
    /// </summary>
    public List<ItemInstance> Valid(DateTime now) => [.. Items.Where(item => !(item.Expiration < now))];

    /// <summary>
    /// An item without an expiry date never expires, because comparing null with a time gives
    /// false. One that expires exactly now still counts.
    /// </summary>
    public bool HasItem(string itemId) => Items.Any(item => item.ItemId == itemId && !(item.Expiration < _now));
    public ItemInstance? Instance(string instanceId) => Items.FirstOrDefault(item => item.ItemInstanceId == instanceId);

    /// <summary>
    /// A driver card by item ID or instance ID; null if the player doesn't have it.
    /// Changes to its state are saved at the end of the server call.
    /// </summary>
    public Owned<DriverCardState>? Driver(string id) =>
        Card(id, InventoryItemType.Driver, _drivers, DriverCardState.Read);

    public Owned<EngineCardState>? Engine(string id) =>
        Card(id, InventoryItemType.Engine, _engines, EngineCardState.Read);

    /// <summary>
    /// Expiry isn't checked here, so an expired card is still found.
    /// </summary>
    private Owned<T>? Card<T>(string id, InventoryItemType type, Dictionary<string, Owned<T>> cards,
        Func<Dictionary<string, string>?, T> readState)
    {
        // An item ID can match several copies; the one the player got first wins.
        var item = Items.FirstOrDefault(item => (item.ItemInstanceId == id || item.ItemId == id)
            && ItemTypeAndRarityCodes.GetInventoryItemType(item.ItemClass) == type);
        if (item == null) return null;
        // The cache key is the instance ID even if the caller passed an item ID, so both ways lead
        // to the same state object and no change is lost.
        if (!cards.TryGetValue(item.ItemInstanceId, out var card))
            cards[item.ItemInstanceId] = card = new(item, readState(item.CustomData));
        return card;
    }

    public ItemInstance Grant(string itemId, string itemClass, DateTime now,
        Dictionary<string, string>? customData = null, DateTime? expiryTime = null)
    {
        var item = new ItemInstance
        {
            ItemId = itemId,
            ItemClass = itemClass,
            ItemInstanceId = Guid.NewGuid().ToString("N")[..16].ToUpperInvariant(),
            PurchaseDate = now,
            Expiration = expiryTime,
            CustomData = customData,
        };
        // Load the list before the insert. A query run afterwards would already return the new
        // row, and the item would be listed twice.
        _ = Items;
        _items!.Add(item);
        _database.Execute(
            "INSERT INTO items (player, instance, item, class, bought, expires, custom) VALUES ($1, $2, $3, $4, $5, $6, $7)",
            Id, item.ItemInstanceId, itemId, itemClass, now, expiryTime,
            customData == null ? null : Json.Write(customData));
        return item;
    }

    public void Revoke(ItemInstance item)
    {
        _ = Items;
        _items!.Remove(item);
        // Drop the parsed state too, or SaveItems would go on processing a card that is gone.
        _drivers.Remove(item.ItemInstanceId);
        _engines.Remove(item.ItemInstanceId);
        _database.Execute("DELETE FROM items WHERE instance = $1 AND player = $2", item.ItemInstanceId, Id);
    }

    private void SaveItems()
    {
        foreach (var (item, state) in _drivers.Values) SaveState(item, state.ToItemCustomData());
        foreach (var (item, state) in _engines.Values) SaveState(item, state.ToItemCustomData());
    }

    private void SaveState(ItemInstance item, Dictionary<string, string> state)
    {
        var text = Json.Write(state);
        // Without custom data the saved text is "", which no JSON equals, so such a card is
        // written at the first save even if nobody changed it.
        var savedText = _savedStateJsonByItem.GetValueOrDefault(item.ItemInstanceId)
            ?? (item.CustomData == null ? "" : Json.Write(item.CustomData));
        if (text == savedText) return;
        item.CustomData = state;
        _savedStateJsonByItem[item.ItemInstanceId] = text;
        // Unlike Write, this doesn't raise DataVersion.
        _database.Execute("UPDATE items SET custom = $2 WHERE instance = $1", item.ItemInstanceId, text);
    }
}
