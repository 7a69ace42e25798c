namespace Career;

/// <summary>
/// Calculates how much a waiting time can be shortened, and the price. Times are in milliseconds since 1970.
/// </summary>
public static class BuildTimeReductionRules
{
    /// <summary>Halves the remaining time. If no more than 30 seconds are left, the wait ends at once.</summary>
    public static long GetShortenedEndTime(long end, long now) => end - now <= 30_000 ? now : now + (end - now) / 2;

    public static int GetHeadquartersRushPrice(GameContent content, long end, long now) =>
        Price(end - now, content.Headquarters.minCostToRushHQ, content.Headquarters.costToRushHQPerHourLeft);

    public static int GetProjectRushPrice(GameContent content, long end, long now) =>
        Price(end - now, content.Headquarters.minCostToRushProject, content.Headquarters.costToRushProjectPerHourLeft);

    private static int Price(long remainingMilliseconds, int minPrice, int pricePerHour) =>
        (int)Math.Floor(Math.Max(minPrice, (float)(remainingMilliseconds / 3_600_000.0) * pricePerHour));
}
