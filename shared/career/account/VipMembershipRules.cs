namespace Career;

/// <summary>The rules for memberships. A membership gives one reward for each of its days.</summary>
public static class VipMembershipRules
{
    public static bool IsMembership(ItemInstance item) => item.ItemId.StartsWith("viptoken", StringComparison.Ordinal);

    private static readonly string[] IdsFromWorstToBest = ["viptoken_silver", "viptoken", "viptoken_infinite"];

    /// <summary>
    /// Whether the player can buy this membership: not if it is worse than his own, or if his own never ends.
    /// </summary>
    public static bool IsForSale(string id, ItemInstance? own) =>
        own == null || (own.Expiration != null
            && Array.IndexOf(IdsFromWorstToBest, own.ItemId) <= Array.IndexOf(IdsFromWorstToBest, id));

    /// <summary>
    /// When a membership ends. A lifetime membership gets a date in the
    /// far future, so that its days can be counted as with any other.
    /// </summary>
    public static DateTime End(DateTime? expiration) => expiration ?? DateTime.MaxValue.AddYears(-1);

    public static int GetDaysLeft(DateTime? expiration, DateTime now) => (End(expiration) - now).Days;
}
