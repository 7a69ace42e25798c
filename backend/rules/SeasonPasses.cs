using Career;

namespace Backend;

/// <summary>The player's progress on the season passes, and the rewards that they pay after their end.</summary>
public static class SeasonPasses
{
    /// <summary>
    /// The player's progress on the current season pass. If the previous one has
    /// just ended, the rewards that he had reached but not claimed are paid first.
    /// </summary>
    public static PlayerSeasonPassData GetCurrentProgress(ServerFunctionCall call)
    {
        var key = PlayerDataKeys.SEASON_PASS_DATA;
        var progress = call.Player.Get(key);
        var seasonPassId = call.Day / TitleData.SeasonPassDays;
        if (progress.seasonPassID == seasonPassId) return progress;
        if (progress.seasonPassID < seasonPassId) PayUnclaimedRewards(call, progress);
        call.Player.Set(key,
            SeasonPassAndTournamentArchive.SwapRecordsOnSeasonChange(call.Player, key, progress.seasonPassID, progress,
                seasonPassId)
            ?? new() { seasonPassID = seasonPassId });
        return call.Player.Get(key);
    }

    private static void PayUnclaimedRewards(ServerFunctionCall call, PlayerSeasonPassData progress)
    {
        if (progress.totalValue == 0) return;
        var seasonPass = call.Server.TitleData.GetSeasonPassByNumber(progress.seasonPassID);
        var end = TitleData.GetSeasonPassStart(progress.seasonPassID + 1);
        var isVipMember = HasVipMembershipAt(call, end) || HasVipMembershipAt(call, call.Now);
        var seasonPassPayout = new SeasonPassPayout { Pass = progress.seasonPassID, Time = call.Now };
        for (var level = 0; SeasonPassRules.IsLevelReached(seasonPass, progress.totalValue, level); level++)
        {
            ClaimReward(progress.freeClaims, seasonPass.freeRewards, level);
            if (isVipMember) ClaimReward(progress.premiumClaims, seasonPass.premiumRewards, level);
        }
        if (seasonPassPayout.Rewards > 0) call.Player.Set(PrivateDataKeys.SeasonPassPayout, seasonPassPayout);

        void ClaimReward(List<PlayerSeasonPassClaim> claims, List<SeasonPassReward[]> rewards, int level)
        {
            if (claims.Exists(claim => claim.level == level)) return;
            claims.Add(new() { level = level, timeUTCMS = call.NowMs });
            if (Pay(call, rewards[level]) is not { } givenReward) return;
            seasonPassPayout.Rewards++;
            seasonPassPayout.Given.Add(givenReward);
        }
    }

    /// <summary>
    /// The rewards that the previous season pass has paid during this call. They are sent with the reply,
    /// because the player's game doesn't know yet that he has received them.
    /// </summary>
    public static List<GlobalPlayerResult> GetRewardsPaidDuringCall(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.SeasonPassPayout)
            || call.Player.Get(PrivateDataKeys.SeasonPassPayout) is not { } seasonPassPayout
            || seasonPassPayout.Time != call.Now)
            return [];
        foreach (var givenReward in seasonPassPayout.Given)
            givenReward.rewardTotalValue = call.GetOwnedAmount(givenReward.rewardType);
        return seasonPassPayout.Given;
    }

    /// <summary>
    /// The rewards that a season pass paid automatically after its end. A news item tells the player about them.
    /// </summary>
    public sealed class SeasonPassPayout
    {
        public int Pass, Rewards;
        public DateTime Time;
        public List<GlobalPlayerResult> Given = [];
    }

    public static bool HasVipMembershipAt(ServerFunctionCall call, DateTime time) =>
        call.Player.Valid(time).Exists(VipMembershipRules.IsMembership);

    public static GlobalPlayerResult? Pay(ServerFunctionCall call, SeasonPassReward[] rewards)
    {
        var championshipClass = (int)(call.Content.Championship(call.CareerProgress.Championship)?.Class ?? 0);
        return SeasonPassRules.FindReward(rewards, call.CareerProgress.Series, championshipClass)?.reward is { } reward
            ? call.GivePrize(reward)
            : null;
    }
}
