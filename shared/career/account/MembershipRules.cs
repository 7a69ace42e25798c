namespace Career;

/// <summary>A membership pays once for every day that is left of it.</summary>
public static class MembershipRules
{
    public static bool IsMembership(ItemInstance item) => item.ItemId.StartsWith("viptoken", StringComparison.Ordinal);

    private static readonly string[] FromWorst = ["viptoken_silver", "viptoken", "viptoken_infinite"];

    /// <summary>Nobody buys what is worse than his own, or more of what never ends.</summary>
    public static bool IsForSale(string id, ItemInstance? own) => own == null || own.Expiration != null && Array.IndexOf(FromWorst, own.ItemId) <= Array.IndexOf(FromWorst, id);

    /// <summary>One for life ends where no career comes, so that its days count down like all others.</summary>
    public static DateTime End(DateTime? expiration) => expiration ?? DateTime.MaxValue.AddYears(-1);

    public static int DaysLeft(DateTime? expiration, DateTime now) => (End(expiration) - now).Days;
}
