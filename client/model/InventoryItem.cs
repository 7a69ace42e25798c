/*
 * Keeps the identity of an inventory item and, for strategy cards, the balance data that belongs
 * to its ID. An item is filled through one of the two Set overloads: from a backend ItemInstance,
 * or from a bare item ID. StrategyInventoryItem overrides both, so that its data is looked up
 * again whenever the ID changes.
 */
using Career;

/// <summary>An item that the player owns or could own. Only owned items have an instance ID.</summary>
public class InventoryItem
{
    protected string mItemId = "", mItemInstanceId = "";
    protected InventoryItemType mType;
    protected DateTime mOwnershipDate;

    public string itemId => mItemId;
    public string itemInstanceId => mItemInstanceId;
    public InventoryItemType inventoryItemType => mType;
    public DateTime ownershipDate => mOwnershipDate;

    public virtual void Set(ItemInstance item)
    {
        mItemId = item.ItemId;
        mItemInstanceId = item.ItemInstanceId;
        // Without a purchase date the previous value stays, which is DateTime.MinValue on a new
        // item.
        if (item.PurchaseDate is { } date) mOwnershipDate = date;
    }

    public virtual void Set(string item_id) => mItemId = item_id;

    public bool IsItem(string item_id) => mItemId == item_id;
}

/// <summary>A strategy card, which gives a car a trait.</summary>
public sealed class StrategyInventoryItem : InventoryItem
{
    private StrategyBalanceData? mData;

    public StrategyInventoryItem() { }
    public StrategyInventoryItem(ItemInstance item) => Set(item);
    public StrategyInventoryItem(string item_id) => Set(item_id);
    public StrategyInventoryItem(ItemSerialized item) => Set(item.ItemId);

    public override void Set(ItemInstance item)
    {
        base.Set(item);
        LoadStrategyBalanceData();
    }

    public override void Set(string item_id)
    {
        base.Set(item_id);
        LoadStrategyBalanceData();
    }

    private void LoadStrategyBalanceData()
    {
        mType = InventoryItemType.Strategy;
        // Needs mItemId, so base.Set must run first. If the lookup gives null, the properties
        // below return "" or 0, so check data before trusting unlocksAtSeries or unlocksAtClass.
        mData = Game.instance.balanceDataManager.GetStrategyBalanceData(mItemId);
    }

    public StrategyBalanceData? data => mData;
    public string name => mData?.Name ?? "";
    public string tip => mData?.Tip ?? "";
    public string imageName => mData?.Img ?? "";
    public int traitID => mData?.TraitID ?? 0;
    public int unlocksAtSeries => mData?.UnlockSeries ?? 0;
    public int unlocksAtClass => mData?.UnlockClass ?? 0;
}
