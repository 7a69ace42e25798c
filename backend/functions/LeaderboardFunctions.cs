using Career;

namespace Backend;

/// <summary>
/// The server functions for the weekly leagues, in which players are ranked by prize money and the best are promoted.
/// </summary>
public sealed class LeaderboardFunctions(ServerFunctionCall call) : ILeaderboardFunctions
{
    private static readonly string[] LeagueBoardNames =
    [
        "", "PrizeMoneyBronze", "PrizeMoneySilver", "PrizeMoneyGold",
        "PrizeMoneyPlatinum"
    ];

    private League OwnLeague => call.Player.Get(PrivateDataKeys.League);

    private List<int> WeeksWithPaidPrize =>
        LeaderboardPrizePayments.GetAlreadyPaidPeriods(call, "PrizeMoney",
            call.Player.Get(PrivateDataKeys.LastWeekWithPaidPrize));

    private int FindWeekWithUnpaidPrize() =>
        LeaderboardPrizePayments.FindOldestUnpaidPeriod(call, LeagueBoardNames[(int)OwnLeague.Tier],
            WeeksWithPaidPrize);

    public EndSeasonResults Season_GetResults(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var tier = OwnLeague.Tier;
        var week = FindWeekWithUnpaidPrize();
        var results = new EndSeasonResults { PlayerLeagueTier = tier.ToString(), PlayerFriendsPosition = -1 };
        if (week < 0) return results;
        if (call.Now < DayAndWeekCalculator.GetLeaderboardPrizeTime(week))
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.Calculating;
            return results;
        }
        // The game expects position 1 for the leader, while the backend counts from 0.
        results.PlayerLeaguePosition = 1
            + call.OpenLeaderboard(LeagueBoardNames[(int)tier], week).GetPosition(out results.LeaguePlayerCount);
        var board = call.OpenLeaderboard("PrizeMoney", week);
        results.PlayerGlobalPosition = 1 + board.GetPosition(out results.GlobalPlayerCount);
        results.PlayerFriendsPosition = board.FindPlaceAmongFriends();
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        return results;
    }

    public EndSeasonCosmeticRewards Season_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var (league, week) = (OwnLeague, FindWeekWithUnpaidPrize());
        if (week < 0 || call.Now < DayAndWeekCalculator.GetLeaderboardPrizeTime(week))
            return new() { PlayerLeagueTier = league.Tier.ToString() };

        var prizes =
            SeasonPrizes.FromResults(
                call.Server.TitleData.GetData<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards"),
                Season_GetResults(request));
        WeeksWithPaidPrize.Add(week);

        var left = LeagueBoardNames[(int)league.Tier];
        // There is no promotion from the highest league, and no relegation from the lowest.
        league.Tier = (LeaderboardTier)Math.Clamp((int)league.Tier
            + prizes.League?.action switch
            {
                LeaderboardRewardAction.Promote => 1, LeaderboardRewardAction.Demote => -1, _ => 0
            },
            (int)LeaderboardTier.Bronze, (int)LeaderboardTier.Platinum);
        // This prize may have moved the player to another league. If he collects it
        // late, he may already have won prize money in later weeks, which was counted
        // in his old league. Move that money to the leaderboards of his new league.
        foreach (var laterWeek in call.Player.Statistics.GetLeaderboardPeriodsWithScore("PrizeMoney")
            .Where(version => version > week).ToArray())
        {
            call.Player.Statistics.Set(left, 0, laterWeek);
            call.Player.Statistics.Set(LeagueBoardNames[(int)league.Tier],
                call.Player.Statistics.Get("PrizeMoney", laterWeek), laterWeek);
        }
        var receivedRewards = new EndSeasonCosmeticRewards { PlayerLeagueTier = league.Tier.ToString() };
        call.GivePrize(receivedRewards, prizes.Money, prizes.Tokens, prizes.Cosmetics);
        return receivedRewards;
    }

    public LeaderboardPlayerInfo Leaderboards_GetPlayerInfo(RequestPlayerLeaderboardInfo request) =>
        TeamProfiles.GetStatistics(call, request.playfabID);
}
