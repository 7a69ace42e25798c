/*
 * Puts sample data for the shop, achievements and a tournament into the running game, and opens
 * purchase and offer dialogs with it. Everything goes through the shared Game.instance, which must
 * exist first. Fill and SetUpSampleTournament only change data, while the Show overloads open the
 * dialog they are given.
 */
using Career;

/// <summary>Sample data for the shop and the tournament.</summary>
public static class SampleShopAndCompetitions
{
    public static void Fill()
    {
        Game.instance.userDataManager.vehicleOwnership.liveries.Add(86);
        var levels = new PlayerAchievementLevels();
        // Zip stops at the shorter sequence, so with more than eight achievements the rest keep
        // their initial level.
        foreach (var (stat, level) in levels.achievements.Zip([4, 5, 3, 4, 5, 4, 4, 4])) stat.level = level;
        Game.instance.userDataManager.achievementLevels = levels;
    }

    public static void Show(PurchaseCompleteDialogBox dialog) => dialog.Show(Payout.Apply(new PurchaseReply
    {
        Contents =
        [
            new() { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = 150 },
            new() { rewardType = GlobalPlayerReward.RewardType.Money, rewardValue = 1_200 },
            new() { rewardType = GlobalPlayerReward.RewardType.PaddockTokens, rewardValue = 40 },
            new() { rewardType = GlobalPlayerReward.RewardType.Material_Rare1, rewardValue = 12 },
            new() { rewardType = GlobalPlayerReward.RewardType.Logo, rewardItemID = "4" },
        ],
    }));

    public static void Show(OfferDialogBox offer)
    {
        var storeManager = Game.instance.storeManager;
        // 144,000,000 ms puts the end of the deal 40 hours after the current server time.
        Game.instance.userDataManager.SetRankDealEndTime(ServerTime.GetCurrentServerTimeUTCMS() + 144_000_000, false);
        // The rank-up dialog is excluded here because it shows a store pack instead of a livery.
        // If its store section has no pack, nothing opens.
        if (offer is OpenAppBundleDialogBox livery and not RankUpBundleDialogBox)
            livery.Show(Livery(150)!);
        else if ((offer is RankUpBundleDialogBox
                ? storeManager.GetPacks(GameEnums.StoreSections.PromotionDeals)
                : storeManager.GetPacks(GameEnums.StoreSections.Starter2)).FirstOrDefault() is { } item)
            offer.Show(() =>
                offer is RankUpBundleDialogBox ? new StoreScreenPromotionDeal(item) : new StoreScreenBundleItem(item));
    }

    /// <summary>Sets up the third day of a tournament, with one race still to run.</summary>
    public static void SetUpSampleTournament()
    {
        var tournament = Game.instance.tournamentManager;
        Game.instance.tutorialManager.OnTooltipSeen(TournamentIntroduction.Number);
        // DayIndex counts from 0, so 2 is the third day.
        tournament.SetupTournamentData(new()
        {
            ID = 7, Active = true, RosterID = 0,
            TotalDays = TournamentSchedule.TotalDays, TournamentDays = TournamentSchedule.RaceDayCount, DayIndex = 2,
            GlobalIndex = 4
        });
        // Keeps a second call from adding the same results again.
        if (tournament.GetResults(0).Count > 0) return;
        // Days 0 and 1 get two results each, day 2 only one.
        foreach (var (day, place, points) in new[] { (0, 3, 30), (0, 5, 25), (1, 1, 43), (1, 2, 38), (2, 2, 34) })
            tournament.AddRaceResults(7, day, new() { position = place, points = points });
    }

    private static LiveryPropertiesEntry? Livery(int id) => CarRenderManager.instance.GetLivery(id);
}
