/*
 * Keeps the player's material amounts in one object, which stays null until a backend reply or a
 * reward supplies it. Replies replace the whole object, while rewards and recycling change single
 * amounts in it. Without the object, the readers report null, zero or false instead of creating
 * it.
 */
using Career;

// This file handles the materials for building parts: how much the player has of each of the nine.
public sealed partial class UserDataManager
{
    private const int MaterialTypeCount = (int)DevelopmentItem.Type.Count;

    private DevelopmentCurency? mDevelopmentCurrency;

    /// <summary>
    /// Returns the stored array itself, so a change to it changes the player's amounts.
    /// </summary>
    public int[]? GetDevelopmentItems() => mDevelopmentCurrency?.DevItems;
    public int GetAmountOfDevelopmentItem(int type) => mDevelopmentCurrency?.DevItems.ElementAtOrDefault(type) ?? 0;

    /// <summary>
    /// Writers call this first, because the object or either of its arrays can be null.
    /// </summary>
    private DevelopmentCurency CheckAndInitDevCurrency()
    {
        mDevelopmentCurrency ??= new() { LastStorePruchase = [.. Enumerable.Repeat(-1, MaterialTypeCount)] };
        mDevelopmentCurrency.DevItems ??= new int[MaterialTypeCount];
        mDevelopmentCurrency.LastStorePruchase ??= [.. Enumerable.Repeat(-1, MaterialTypeCount)];
        return mDevelopmentCurrency;
    }

    public void SetDevCurrency(DevelopmentCurency dev_currency) => mDevelopmentCurrency = dev_currency;

    /// <returns>
    /// Whether the amounts in a reply differ from the player's current ones, which aren't changed here.
    /// </returns>
    public bool GetDevCurrencyChange(DevelopmentCurency? dev_currency, out int[]? dev_item_deltas)
    {
        // If the player's own amounts are still missing, the deltas stay zero and the result is
        // false.
        dev_item_deltas = dev_currency == null ? null : new int[MaterialTypeCount];
        if (dev_currency == null || GetDevelopmentItems() is not { } owned) return false;
        for (var k = 0; k < Math.Min(MaterialTypeCount, owned.Length); k++)
            dev_item_deltas![k] = dev_currency.DevItems[k] - owned[k];
        return Array.Exists(dev_item_deltas!, delta => delta != 0);
    }

    public bool TryAddRewardResult_DevCurrency(GlobalPlayerResult? inResult, object? inEventType = null)
    {
        if (inResult?.rewardType is not (>= GlobalPlayerReward.RewardType.Material_Common1
            and <= GlobalPlayerReward.RewardType.Material_Legendary3))
            return false;
        // The ref points into the array, so the assignment below changes the stored amount.
        ref var owned = ref CheckAndInitDevCurrency()
            .DevItems[inResult.rewardType - GlobalPlayerReward.RewardType.Material_Common1];
        // A positive total replaces the amount, so applying it twice counts once. Otherwise the
        // reward is added: 5 owned and a value of 3 give 8.
        owned = inResult.rewardTotalValue > 0 ? inResult.rewardTotalValue : owned + inResult.rewardValue;
        return true;
    }

    public void UpdateDevCurrencyWithRecycledItem(RecycledDevItem recycled_item)
    {
        if (recycled_item.DevItem is >= 0 and < MaterialTypeCount)
            CheckAndInitDevCurrency().DevItems[recycled_item.DevItem] += recycled_item.Amount;
    }

    /// <summary>Whether a material has been bought today.</summary>
    public bool HasPurchasedDevItem(int dev_item) =>
        mDevelopmentCurrency?.LastStorePruchase is { } lastPurchaseDayIndexes
        && (uint)dev_item < (uint)lastPurchaseDayIndexes.Length
        && lastPurchaseDayIndexes[dev_item] == Game.instance.titleDataManager.GetDailyIndex();

    public bool CanAffordPartWithCurrentDevItems(PartBalanceData? part_data)
    {
        if (part_data == null || GetDevelopmentItems() is not { } owned) return false;
        // One shortage is enough to refuse: 4 owned at a cost of 5 returns false. DevItemCost
        // needs an entry for each owned index.
        for (var k = 0; k < owned.Length; k++)
            if (owned[k] < part_data.DevItemCost[k])
                return false;
        return true;
    }
}
