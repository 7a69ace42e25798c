namespace Career;

/// <summary>How others learn of a membership: "GOLD_1767225600000" is one until that moment.</summary>
public static class MembershipTags
{
    public static string Write(VIPData kind, DateTime? ends) => $"{kind.PlayerTag}_{Calendar.Milliseconds(MembershipRules.End(ends))}";

    /// <param name="now">Milliseconds, as in the tags.</param>
    public static VIPStatus Read(IEnumerable<string> tags, long now)
    {
        foreach (var tag in tags)
            if (long.TryParse(tag.AsSpan(tag.IndexOf('_') + 1), out var ends) && now < ends)
                return tag.Contains("SILVER", StringComparison.Ordinal) ? VIPStatus.SilverVIP : VIPStatus.GoldVIP;
        return VIPStatus.NotVIP;
    }
}
