/*
 * Reports how a player placed in the weekly prize money leagues and pays out his rewards. Both
 * season calls read his league and ask Ended for the week that is still to be paid; a negative
 * week means there is none. Season_CollectRewards takes its prizes from the answer of
 * Season_GetResults, then marks the week as paid, changes the tier and hands everything out. The
 * order of these steps matters, because the tier and the paid weeks are both inputs to Ended.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the weekly leagues, in which players are ranked by prize money and the best are promoted.</summary>
public sealed class BoardFunctions(ServerCall call) : IBoardFunctions
{
    /// <summary>
    /// The numeric value of the tier is the index, so the order of these names must match the
    /// LeaderboardTier enum.
    /// </summary>
    private static readonly string[] Boards = ["", "PrizeMoneyBronze", "PrizeMoneySilver", "PrizeMoneyGold",
        "PrizeMoneyPlatinum"];

    private League OwnLeague => call.Player.Get<League>("$league");

    private List<int> Paid => PaidBoards.Of(call, "PrizeMoney", call.Player.GetNumber("$seasonCollected", -1));
    private int Ended() => PaidBoards.Next(call, Boards[(int)OwnLeague.Tier], Paid);

    public EndSeasonResults Season_GetResults(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var (tier, week) = (OwnLeague.Tier, Ended());
        var results = new EndSeasonResults { PlayerLeagueTier = tier.ToString(), PlayerFriendsPosition = -1 };
        if (week < 0) return results;
        // Places are left out until the week's board is counted. Season_CollectRewards pays
        // nothing under the same condition.
        if (call.Now < Calendar.BoardCounted(week))
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.Calculating;
            return results;
        }
        // The game expects position 1 for the leader, while the backend counts from 0.
        results.PlayerLeaguePosition = 1 + call.Server.Boards.Position(call.Session, Boards[(int)tier], week, call.Player.Id,
            out results.LeaguePlayerCount);
        results.PlayerGlobalPosition = 1 + call.Server.Boards.Position(call.Session, "PrizeMoney", week, call.Player.Id,
            out results.GlobalPlayerCount);
        results.PlayerFriendsPosition = call.Server.Boards.PlaceAmongFriends(call.Session, "PrizeMoney", week, call.Player.Id);
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        return results;
    }

    public EndSeasonCosmeticRewards Season_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var (league, week) = (OwnLeague, Ended());
        if (week < 0 || call.Now < Calendar.BoardCounted(week)) return new() { PlayerLeagueTier = league.Tier.ToString() };

        // Season_GetResults calls Ended again and must arrive at the same week, so it has to run
        // before the week is marked as paid and before the tier changes.
        var prizes = SeasonPrizes.Of(call.Server.TitleData.Authored<Dictionary<string, List<LeaderboardRewardEntry>>>("LeaderboardRewards"), Season_GetResults(request));
        Paid.Add(week);

        // The old board's name is kept because the tier is overwritten next. There, the switch
        // binds tighter than the plus, so without a league prize 0 is added and the tier stays.
        var left = Boards[(int)league.Tier];
        // There is no promotion from the highest league, and no relegation from the lowest.
        league.Tier = (LeaderboardTier)Math.Clamp((int)league.Tier + prizes.League?.action switch { LeaderboardRewardAction.Promote => 1, LeaderboardRewardAction.Demote => -1, _ => 0 },
            (int)LeaderboardTier.Bronze, (int)LeaderboardTier.Platinum);
        // Prize money that the player has won since that week is moved to his new league.
        foreach (var since in call.Player.Statistics.Versions("PrizeMoney").Where(version => version > week).ToArray())
        {
            // If the tier hasn't changed, both calls write to the same board. The zero must come
            // first, or it would wipe out the amount that the second call sets.
            call.Player.Statistics.Set(left, 0, since);
            call.Player.Statistics.Set(Boards[(int)league.Tier], call.Player.Statistics.Get("PrizeMoney", since), since);
        }
        var won = new EndSeasonCosmeticRewards { PlayerLeagueTier = league.Tier.ToString() };
        call.GiveOrCompensate(won, prizes.Money, prizes.Tokens,
        [
            .. Of(CosmeticType.motto, entry => entry.mottos), .. Of(CosmeticType.logo, entry => entry.logos),
            .. Of(CosmeticType.logobackground, entry => entry.logoBackgrounds), .. Of(CosmeticType.banner, entry => entry.banners),
            .. Of(CosmeticType.livery, entry => entry.liveries.ConvertAll(id => $"{id}")),
        ]);
        return won;

        // Pairs each ID with its type, so that all kinds of looks fit into one list.
        IEnumerable<(CosmeticType, string)> Of(CosmeticType type, Func<LeaderboardRewardEntry, List<string>> ids) => prizes.Looks.SelectMany(ids).Select(id => (type, id));
    }

    public LeaderboardPlayerInfo Leaderboards_GetPlayerInfo(RequestPlayerLeaderboardInfo request) =>
        call.Server.Boards.Info(call, request.playfabID);
}
