/*
 * Tells a player how he placed in the oldest tournament whose prize is still unpaid, and pays that
 * prize. Collecting first asks for the results, so both calls choose the tournament and check the
 * waiting time in the same way. A payment ends by recording the tournament as paid, which lets the
 * next call move on to another one.
 */
using Career;

namespace Backend;

/// <summary>The server functions for the prizes of tournaments.</summary>
public sealed class TournamentFunctions(ServerFunctionCall call) : ITournamentFunctions
{
    private int FindTournamentWithUnpaidPrize() =>
        LeaderboardPrizePayments.FindOldestUnpaidPeriod(call, Tournaments.LeaderboardName,
            Tournaments.GetTournamentsWithPaidPrize(call));

    public EndTournamentResults Tournament_GetResults()
    {
        var results = new EndTournamentResults();
        // A negative number means that no prize is waiting.
        if (FindTournamentWithUnpaidPrize() is var tournament && tournament < 0) return results;
        // Wait a while after the tournament's end, because its last races may still be running.
        var end = TournamentSchedule.Start(tournament + 1);
        // The end is the start of the next tournament. With a setting of 600, tournament 4 is
        // still calculating until 600 seconds after tournament 5 starts.
        if (call.Now < end.AddSeconds(call.Number("TournamentCrossoverAfterTime")))
        {
            results.RewardsToCollect = EndSeasonRewardsStatus.Calculating;
            return results;
        }
        // Positions count from 0, so the runner-up has 1.
        results.PlayerTournamentPosition =
            call.OpenLeaderboard(Tournaments.LeaderboardName, tournament)
                .GetPosition(out results.TournamentPlayerCount);
        results.RewardsToCollect = EndSeasonRewardsStatus.Available;
        return results;
    }

    public TournamentReward Tournament_CollectRewards(RequestCollectEndSeasonLeaderboardRewards request)
    {
        var results = Tournament_GetResults();
        if (results.RewardsToCollect != EndSeasonRewardsStatus.Available) return new();
        // Finds the same tournament as the results did, because it isn't recorded as paid until
        // after the rewards.
        var tournament = FindTournamentWithUnpaidPrize();
        var position = results.PlayerTournamentPosition;
        var rewards = LeaderboardPrizeBrackets
            .GetBracket(call.Content.Tournament.LeaderboardRewards, position, results.TournamentPlayerCount).rewards;

        // From C1 upwards, the distance from C1 is the index of the development item: a type 2
        // above C1 adds to item 2. Lower types without their own case are paid as instant research
        // tokens.
        foreach (var (type, value) in rewards.GetReceivedRewards(call.Player[CurrencyType.InstantResearchTokens],
            call.Number("MaxInstantResearchTokens")))
            if (type >= TournamentRewardType.C1)
                call.Materials.DevItems[type - TournamentRewardType.C1] += value;
            else
                call.GiveReward(new GlobalPlayerReward
                {
                    rewardValue = value, rewardType = type switch
                    {
                        TournamentRewardType.Cash => GlobalPlayerReward.RewardType.Money,
                        TournamentRewardType.PaddockTokens => GlobalPlayerReward.RewardType.PaddockTokens,
                        TournamentRewardType.TournamentTokens => GlobalPlayerReward.RewardType.TournamentTokens,
                        _ => GlobalPlayerReward.RewardType.InstantResearchTokens,
                    },
                });
        Tournaments.GetTournamentsWithPaidPrize(call).Add(tournament);
        Tournaments.GetTournamentProgress(call.Player).LastCollectedTournamentID = tournament;
        // Don't store a victory in "TournamentsBestPlacement". It would be stored as 0, which
        // means there that the player has no placement yet. Victories are counted in "TournamentsWon".
        if (position == 0)
            call.Player.Statistics.Add("TournamentsWon", 1);
        else if (call.Player.Statistics["TournamentsBestPlacement"] is var best && (best == 0 || position < best))
            call.Player.Statistics.Set("TournamentsBestPlacement", position);
        // These are the player's totals after the payment, not the amounts won.
        return new()
        {
            Currencies = new()
            {
                MN = call.Player.Money, PT = call.Player.Tokens, TT = call.Player[CurrencyType.TournamentTokens],
                IR = call.Player[CurrencyType.InstantResearchTokens],
            },
            DevelopmentCurrency = call.Materials,
        };
    }
}
