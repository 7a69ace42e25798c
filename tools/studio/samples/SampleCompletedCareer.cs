/*
 * Raises what an account already has to its highest level, by writing straight into the backend's
 * data for one call. It works through the items that the player owns and gives him no missing
 * cards, so the account must be filled first. Statistics are set before achievements are
 * collected, and each step of the custom engine is finished before the next begins.
 */
using Backend;
using Career;

/// <summary>
/// Takes a career to its very end: everything is unlocked and at its
/// highest level. This shows whether pages still make sense then.
/// </summary>
public static class SampleCompletedCareer
{
    /// <summary>
    /// Tests pages with ten digits. It fits an int, but the sum of three such values would not.
    /// </summary>
    private const int HighStatisticValue = 1_000_000_000;

    public static void CompleteCareer(ServerFunctionCall call)
    {
        var (gameContent, player) = (call.Content, call.Player);
        player.Set(PlayerDataKeys.RANK_POINTS, call.Number("MaxRankPoints"));
        call.CareerProgress.Championship = call.CareerProgress.ChampInterview = call.Series.Championships[^1];
        player.Get(PrivateDataKeys.League).Tier = LeaderboardTier.Platinum;

        // The last index of the brakes' list serves for all departments and parts, so their lists
        // must be equally long.
        var levels = gameContent.Parts.Brakes.Count - 1;
        foreach (var department in call.Parts.PartBuilder) department.Level = levels;
        foreach (var part in call.Parts.CarParts.GetAllParts()) SampleHeadquarters.SetCarPartLevel(call, part, levels);

        foreach (var item in player.Items)
        {
            if (player.Engine(item.ItemId) is { } engine && gameContent.Engine(item.ItemId) is { IsCustom: false } data)
            {
                // There is one cost per upgrade, so the count is the top level.
                engine.State.TopSpeedLevel = data.TSCost.Count;
                engine.State.ReliabilityLevel = data.RelCost.Count;
                engine.State.FuelEfficiencyLevel = data.FECost.Count;
                engine.State.UpgradedTraitIndices = [.. Enumerable.Range(0, data.Traits.Count)];
                engine.State.UnlockedModesBySlot =
                    [.. data.EngineModes.Select(modes => Enumerable.Range(1, modes.Ids.Length - 1).ToList())];
            }
            if (player.Driver(item.ItemId) is not { } driver) continue;
            var card = gameContent.Driver(item.ItemId)!;
            driver.State.Level = 10;
            driver.State.XP = 0;
            // State holds gains on top of the card's stats: with a maximum of 100, a card's 70
            // needs 30.
            driver.State.Stats = [.. card.Stats.Select(stat => DriverBalanceData.MAX_DRIVER_STAT_VALUE - stat)];
        }

        call.Garage.vehicles = [.. gameContent.Vehicles.vehicleData.Select(vehicle => vehicle.id)];
        call.Garage.liveries = [.. gameContent.Vehicles.liveryData.Select(livery => livery.ID)];
        foreach (var statistic in new[]
            {
                "Wins", "Podiums", "Pole Positions", "Points", PlayerStatistics.MoneySpent, "Pitstops", "PartsBuilt",
                "Races"
            })
            player.Statistics.Set(statistic, HighStatisticValue);
        new CosmeticItemFunctions(call).CosmeticRewards_CollectAllAchievements();

        var seasonPassProgress = SeasonPasses.GetCurrentProgress(call);
        var steps = call.Server.TitleData.GetSeasonPassByNumber(seasonPassProgress.seasonPassID).levels;
        seasonPassProgress.totalValue = 10_000;
        seasonPassProgress.freeClaims = Claimed();
        seasonPassProgress.premiumClaims = Claimed();

        var customEngine = CustomBuiltEngines.GetCurrentEngine(call).Data;
        // Steps 0, 1 and 17 give (0, 0), (0, 1) and (8, 1). Each build ends now, so it can finish
        // at once.
        for (var step = 0; step < 18; step++)
        {
            customEngine.Building = new() { Col = step / 2, Idx = step % 2, EndTime = call.NowMs };
            new CustomBuiltEngineFunctions(call).CustomEngine_TryFinishBuild();
        }

        // Builds a new list per call, so both paths don't share one.
        List<PlayerSeasonPassClaim> Claimed() =>
        [
            .. Enumerable.Range(0, steps).Select(level => new PlayerSeasonPassClaim { level = level })
        ];
    }
}
