using Career;

/// <summary>The parts of the player's account that the VIP membership needs.</summary>
public interface IVipMembership
{
    /// <summary>The membership token in the inventory; null if there is none.</summary>
    ItemInstance? MembershipItem { get; }

    void ApplyRewards(PlayerRewardResult rewards);

    /// <summary>Requests the membership's daily reward from the backend.</summary>
    void CollectReward(Action<MembershipReward> onReply, Action onFailure);
}

/// <summary>
/// The player's VIP membership: its level, when it ends, and whether today's reward
/// can be collected. There is one reward a day: the next one can be collected when
/// the number of whole days left has changed since the last collection.
/// </summary>
public class VIPManager(IVipMembership account)
{
    public const string VIP_Gold_ID = "viptoken",
        VIP_Silver_ID = "viptoken_silver",
        VIP_Gold_Infinite_ID = "viptoken_infinite";

    private Dictionary<string, VIPData>? mVIPData;
    private int mVIPDayCollected = int.MaxValue;

    private static DateTime Now => Services.Current.Clock.UtcNow;

    /// <param name="json">The remote configuration "VIP"; null if there is none.</param>
    public void LoadTitleData(string? json) =>
        mVIPData = json == null ? null : JsonHelper.FromJson<Dictionary<string, VIPData>>(json);

    /// <param name="vipDaysLeftAtLastReward">
    /// How many whole days were left when the player last collected the reward; null if he never has.
    /// </param>
    public void LoadPlayerTitleData(int? vipDaysLeftAtLastReward) =>
        mVIPDayCollected = vipDaysLeftAtLastReward ?? int.MaxValue;

    public ItemInstance? GetVIPToken() => account.MembershipItem;

    public VIPType GetVIPType() => account.MembershipItem?.ItemId switch
    {
        null => VIPType.None,
        VIP_Gold_ID => VIPType.Gold,
        VIP_Silver_ID => VIPType.Silver,
        VIP_Gold_Infinite_ID => VIPType.Gold_Infinite,
        var other => throw new NotImplementedException($"{other} is no membership."),
    };

    /// <summary>
    /// When the membership ends, on the device's clock; <see cref="DateTime.MinValue"/> if there is none.
    /// </summary>
    public DateTime GetVIPExpirationTime() =>
        account.MembershipItem is { } token
            ? ServerTime.GetCorrectedLocalTimeOffset(VipMembershipRules.End(token.Expiration))
            : DateTime.MinValue;

    public bool HasVIPToken() => account.MembershipItem != null && Now <= GetVIPExpirationTime();
    public bool HasLifetimeVIP() => GetVIPType() == VIPType.Gold_Infinite;
    public VIPData? TryGetVipData(VIPType type) => mVIPData?.Values.FirstOrDefault(data => data.Type == type);
    public VIPData? TryGetCurrentVipData() => TryGetVipData(GetVIPType());

    public VIPStatus GetVIPStatus() => TryGetCurrentVipData()?.Type switch
    {
        VIPType.Gold or VIPType.Gold_Infinite => VIPStatus.GoldVIP,
        VIPType.Silver => VIPStatus.SilverVIP,
        _ => VIPStatus.NotVIP,
    };

    public bool HasVIPToCollect() => HasVIPToken() && Left.Days != mVIPDayCollected;

    /// <summary>
    /// Runs an action that changes how long the membership lasts. If the player has already
    /// collected today's reward, it still counts as collected, although the number of days left has changed.
    /// </summary>
    public void RunWithoutResettingDailyReward(Action change)
    {
        var wasDailyRewardCollected = HasVIPToken() && !HasVIPToCollect();
        change();
        mVIPDayCollected = wasDailyRewardCollected ? Left.Days : int.MaxValue;
    }

    /// <param name="nextRewardTime">When the next reward is due. Only set if there is none to collect now.</param>
    public bool HasVIPToCollect(ref DateTime nextRewardTime)
    {
        if (HasVIPToCollect()) return true;
        nextRewardTime = Now + (Left - TimeSpan.FromDays(Left.Days));
        return false;
    }

    public void CollectVIP(Action? onSuccess, Action? onFail) => account.CollectReward(result =>
    {
        if (result.Success) account.ApplyRewards(result.Rewards);
        mVIPDayCollected = result.Day;
        (result.Success ? onSuccess : onFail)?.Invoke();
    }, () => onFail?.Invoke());

    /// <summary>The VIP membership of another player, from tags such as SILVER_1767225600000.</summary>
    public static VIPStatus GetVIPStatusFromTags(IEnumerable<string>? tags) =>
        VipTagSerializer.Read(tags ?? [], ServerTime.GetCurrentServerTime());

    private TimeSpan Left => GetVIPExpirationTime() - Now;
}
