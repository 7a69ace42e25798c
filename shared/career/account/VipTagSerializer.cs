namespace Career;

/// <summary>
/// Stores a player's membership in a tag that other players can read:
/// "GOLD_1767225600000" is a gold membership until that time in milliseconds.
/// </summary>
public static class VipTagSerializer
{
    public static string CreateTag(VIPData kind, DateTime? endTime) =>
        $"{kind.PlayerTag}_{DayAndWeekCalculator.ToMilliseconds(VipMembershipRules.End(endTime))}";

    public static VIPStatus Read(IEnumerable<string> tags, DateTime now)
    {
        var nowMs = DayAndWeekCalculator.ToMilliseconds(now);
        foreach (var tag in tags)
            if (long.TryParse(tag.AsSpan(tag.IndexOf('_') + 1), out var endTime) && nowMs < endTime)
                return tag.Contains("SILVER", StringComparison.Ordinal) ? VIPStatus.SilverVIP : VIPStatus.GoldVIP;
        return VIPStatus.NotVIP;
    }
}
