/*
 * Writes the end state of a career straight into a player's account: rank, parts, engines,
 * drivers, garage, statistics, season pass and custom engine. Limits mostly come from the
 * account's content, such as list lengths, so they follow when the content changes. Achievements
 * are collected only after the statistics are set, and the custom engine is finished through the
 * same function step by step instead of being written as done.
 */
using Backend;
using Career;

/// <summary>
/// Takes a career to its very end: everything is unlocked and at its highest level. This shows whether pages still make sense then.
/// </summary>
public static class SampleCompletedCareer
{
    private const int HighStatisticValue = 1_000_000_000;

    public static void CompleteCareer(ServerCall account)
    {
        var (content, player) = (account.Content, account.Player);
        player.Set("RankPoints", account.Number("MaxRankPoints"));
        player.Set("HoFPoints", HighStatisticValue);
        account.CareerProgress.Championship = account.CareerProgress.ChampInterview = account.Series.Championships[^1];
        player.Get<League>("$league").Tier = LeaderboardTier.Platinum;

        // The last index of the brakes list serves as top level for all departments and parts,
        // which relies on the others having as many levels.
        var levels = content.Parts.Brakes.Count - 1;
        foreach (var department in account.Parts.PartBuilder) department.Level = levels;
        foreach (var part in account.Parts.CarParts.Car1.Concat(account.Parts.CarParts.Car2)) SampleHeadquarters.SetPartLevel(account, part, levels);

        foreach (var item in player.Items)
        {
            if (player.Engine(item.ItemId) is { } engine && content.Engine(item.ItemId) is { IsCustom: false } data)
            {
                (engine.State.TopSpeedLevel, engine.State.ReliabilityLevel, engine.State.FuelEfficiencyLevel) = (data.TSCost.Count, data.RelCost.Count, data.FECost.Count);
                engine.State.UpgradedTraitIndices = [.. Enumerable.Range(0, data.Traits.Count)];
                // Mode positions count from 1, leaving out the first entry: a slot with 4 ids
                // unlocks 1, 2 and 3.
                engine.State.UnlockedModesBySlot = [.. data.EngineModes.Select(modes => Enumerable.Range(1, modes.Ids.Length - 1).ToList())];
            }
            if (player.Driver(item.ItemId) is not { } driver) continue;
            var card = content.Driver(item.ItemId)!;
            (driver.State.Level, driver.State.XP) = (10, 0);
            // Stores what is missing from the card's value to the maximum, so that the two add up
            // to it.
            driver.State.Stats = [.. card.Stats.Select(stat => DriverBalanceData.MAX_DRIVER_STAT_VALUE - stat)];
        }

        account.Garage.vehicles = [.. content.Vehicles.vehicleData.Select(vehicle => vehicle.id)];
        account.Garage.liveries = [.. content.Vehicles.liveryData.Select(livery => livery.ID)];
        foreach (var statistic in new[] { "Wins", "Podiums", "Pole Positions", "Points", PlayerStatistics.MoneySpent, "Pitstops", "PartsBuilt", "Races" })
            player.Statistics.Set(statistic, HighStatisticValue);
        new CosmeticFunctions(account).CosmeticRewards_CollectAllAchievements();

        var seasonPass = SeasonPassFunctions.GetCurrentProgress(account);
        var steps = account.Server.TitleData.GetSeasonPassByNumber(seasonPass.seasonPassID).levels;
        seasonPass.totalValue = 10_000;
        (seasonPass.freeClaims, seasonPass.premiumClaims) = (Claimed(), Claimed());

        var customEngine = CustomBuiltEngineFunctions.GetCurrentEngine(account).Data;
        for (var step = 0; step < 18; step++)
        {
            // Visits columns 0 to 8 with two places each: step 5 is column 2, place 1. An end time
            // of now leaves no building time to wait for.
            customEngine.Building = new() { Col = step / 2, Idx = step % 2, EndTime = account.NowMs };
            new CustomBuiltEngineFunctions(account).CustomEngine_TryFinishBuild();
        }

        // Called once for each track, so that free and premium claims do not share one list.
        List<PlayerSeasonPassClaim> Claimed() => [.. Enumerable.Range(0, steps).Select(level => new PlayerSeasonPassClaim { level = level })];
    }
}
