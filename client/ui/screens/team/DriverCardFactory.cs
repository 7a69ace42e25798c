using DriverStats = Career.DriverBalanceData.DriverStats;

public static class DriverCardFactory
{
    /// <summary>
    /// Creates the data that pages show about a driver, such as his name, his
    /// portrait in the colours of his team, and his current skills and level.
    /// </summary>
    public static DriverCardData CreateCardData(DriverInventoryItem driver)
    {
        var data = DriverCardData.FromDriver(driver.data, driver.level + 1, driver.team is { isPlayersTeam: true });
        return data with
        {
            Rating = driver.GetOverallStat(),
            Stats = [.. Enumerable.Range(0, 6).Select(stat => driver.GetStat((DriverStats)stat))]
        };
    }
}
