namespace Career;

/// <summary>A membership pays once for every day that is left of it.</summary>
public static class MembershipRules
{
    /// <summary>A century: no clock is that wrong, so such a count belongs to the membership before this one.</summary>
    private const int NeverApart = 36525;

    /// <summary>The end of a membership without one lies where no career comes.</summary>
    public static DateTime End(DateTime? expiration) => expiration ?? DateTime.MaxValue.AddYears(-1);

    /// <param name="collected">The days that were left when it paid last.</param>
    public static bool IsDue(int daysLeft, int collected) => daysLeft < collected || daysLeft - collected > NeverApart;
}
