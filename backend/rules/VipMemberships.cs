using Career;

namespace Backend;

/// <summary>The players' memberships: which one counts, what it brings, and how a new one replaces others.</summary>
public static class VipMemberships
{
    private const int MaxVipRewardHistoryEntries = 60;

    /// <summary>
    /// The player's membership; null if he has none. If he has several, the one that lasts longest counts.
    /// </summary>
    public static ItemInstance? FindVipMembership(ServerFunctionCall call) => FindVipMembership(call, call.Now);

    public static ItemInstance? FindVipMembership(ServerFunctionCall call, DateTime time) =>
        call.Player.Valid(time).Where(VipMembershipRules.IsMembership)
            .MaxBy(item => VipMembershipRules.End(item.Expiration));

    public static VIPData GetVipMembershipType(ServerFunctionCall call, ItemInstance token) =>
        call.Server.TitleData.GetData<Dictionary<string, VIPData>>("VIP").Values.First(kind => kind.ID == token.ItemId);

    /// <summary>
    /// How many times faster the drivers of a player with a membership gain experience; 1 without one.
    /// </summary>
    public static float GetExperienceFactor(ServerFunctionCall call) => call.Player.Valid(call.Now)
        .Where(VipMembershipRules.IsMembership)
        .Select(token => GetVipMembershipType(call, token)).Where(kind => kind.HasXP).Select(kind => kind.XP)
        .DefaultIfEmpty(1).Max();

    /// <summary>
    /// The days for which the membership has paid its daily reward. Each day is stored
    /// as the number of days that the membership had left, which is different for each
    /// of its days. So each day pays once, even if the clock was wrong for a while.
    /// </summary>
    public static List<int> GetCollectedVipRewardDays(ServerFunctionCall call) =>
        call.Player.Get(PrivateDataKeys.CollectedVipRewardDays,
            () => call.Player.Get(PlayerDataKeys.VIP) is { } lastDay ? [lastDay] : []);

    public static void MarkVipRewardAsCollected(ServerFunctionCall call, int membershipDaysLeft)
    {
        var paid = GetCollectedVipRewardDays(call);
        paid.Add(membershipDaysLeft);
        if (paid.Count > MaxVipRewardHistoryEntries) paid.RemoveAt(0);
        call.Player.Set(PlayerDataKeys.VIP, membershipDaysLeft);
    }

    /// <summary>
    /// Gives the player a membership. If he has already received today's membership reward, he doesn't get it again.
    /// </summary>
    /// <param name="expiryTime">
    /// When the membership ends; null if it never ends. A membership with an end replaces all others that have
    /// an end, so this time must include their remaining days. A membership without an end replaces no other.
    /// </param>
    public static ItemInstance GiveVipMembership(ServerFunctionCall call, string id, string itemClass,
        DateTime? expiryTime)
    {
        var isTodaysRewardPaid = FindVipMembership(call) is { } own && GetCollectedVipRewardDays(call)
            .Contains(VipMembershipRules.GetDaysLeft(own.Expiration, call.Now));
        foreach (var oldMembership in call.Player.Items.Where(item =>
                expiryTime != null && VipMembershipRules.IsMembership(item) && item.Expiration != null).ToArray())
            call.Player.Revoke(oldMembership);
        var token = call.Player.Grant(id, itemClass, call.Now, expiryTime: expiryTime);
        GetCollectedVipRewardDays(call).Clear();
        call.Player.Remove(PlayerDataKeys.VIP);
        if (isTodaysRewardPaid)
            MarkVipRewardAsCollected(call,
                VipMembershipRules.GetDaysLeft(FindVipMembership(call)!.Expiration, call.Now));
        UpdatePlayerTags(call);
        return token;
    }

    /// <summary>
    /// Updates the tags that tell other players' games which membership the player has. They draw a gold or
    /// silver frame around his logo. Gold comes before silver, because only the first tag counts.
    /// </summary>
    public static void UpdatePlayerTags(ServerFunctionCall call)
    {
        var membershipKinds = call.Server.TitleData.GetData<Dictionary<string, VIPData>>("VIP").Values;
        var tags = membershipKinds.OrderBy(kind => kind.Type == VIPType.Silver).SelectMany(kind => call.Player.Items
            .Where(token => token.ItemId == kind.ID && !(token.Expiration < call.Now))
            .Select(token => VipTagSerializer.CreateTag(kind, token.Expiration))).ToArray();
        var oldTags = call.Player.Tags.FindAll(tag => membershipKinds.Any(kind => tag.Contains(kind.PlayerTag)));
        if (oldTags.SequenceEqual(tags)) return;
        foreach (var tag in oldTags) call.Player.Tag(tag, false);
        foreach (var tag in tags) call.Player.Tag(tag, true);
    }
}
