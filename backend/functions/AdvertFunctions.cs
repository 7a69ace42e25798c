using Career;

namespace Backend;

/// <summary>
/// The server functions for sponsor's cards: adverts that players watch for a reward. They are only used if the
/// operator has published such rewards. The server stores when each card ends, so that nobody gets the reward earlier.
/// </summary>
public sealed class AdvertFunctions(ServerFunctionCall call) : IAdvertFunctions
{
    private const int AdvertDurationSeconds = 15, SponsorCount = 12;

    public sealed class AdvertCountAndEndTime
    {
        public int Count;
        public long EndsAt = -1;
    }

    private RetentionRewardData GetRewardTable() =>
        call.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards");

    /// <summary>
    /// The login calendar of the player's series: the free daily rewards, and those for watching an advert.
    /// </summary>
    public static List<DailyLoginRewardsData.RewardEntry> GetDailyLoginRewards(ServerFunctionCall call) =>
        call.Server.TitleData.GetData<DailyLoginRewardsData>("DailyLoginRewards").data
            .GetValueOrDefault($"{call.CareerProgress.Series}") ?? [];

    public SponsorAdvert Advert_NextCard()
    {
        if (!GetRewardTable().advertRewards.ContainsKey($"{call.CareerProgress.Series}")
            && !GetDailyLoginRewards(call).Exists(day => day.path == DailyLoginPathType.Ad))
            return new();
        var advertViewingState = call.Player.Get(PrivateDataKeys.AdvertCountAndEndTime);
        // For the server, the advert ends one second earlier than in the game, because their clocks differ a little.
        advertViewingState.EndsAt = call.In(TimeSpan.FromSeconds(AdvertDurationSeconds - 1));
        return new() { sponsor = advertViewingState.Count++ % SponsorCount, seconds = AdvertDurationSeconds };
    }

    /// <summary>
    /// Uses up the advert (a sponsor's card) that the player has watched to its end, so that each advert
    /// counts only once. Returns false if there is none.
    /// </summary>
    public static bool TryRedeemWatchedAdvert(ServerFunctionCall call)
    {
        var advertViewingState = call.Player.Get(PrivateDataKeys.AdvertCountAndEndTime);
        if (advertViewingState.EndsAt < 0 || advertViewingState.EndsAt > call.NowMs) return false;
        advertViewingState.EndsAt = -1;
        return true;
    }

    public RetentionAdvertWatchResponse Retention_OnRewardAdvertWatched(RequestRetentionAdvertWatch request)
    {
        var table = GetRewardTable();
        var series = $"{call.CareerProgress.Series}";
        var seriesRewards = table.advertRewards.GetValueOrDefault(series) ?? [];
        var state = call.Player.Get(PlayerDataKeys.AD_REWARD_DATA);
        if (state.nextResetTimeUTCMS > 0 && call.IsDue(state.nextResetTimeUTCMS))
        {
            state.adIndex = 0;
            state.nextResetTimeUTCMS = -1;
        }
        var reply = new RetentionAdvertWatchResponse();
        if (request.adIndex == state.adIndex && seriesRewards.Find(entry => entry.index == state.adIndex) is { } next
            && TryRedeemWatchedAdvert(call))
        {
            reply.claimed = true;
            reply.rewards = call.GivePrize(next.rewards);
            // The cool-down starts when the player gets the first reward for watching an advert.
            if (state.adIndex++ == 0 && table.advertCooldowns.GetValueOrDefault(series) is { } cooldown)
                state.nextResetTimeUTCMS = call.NowMs + cooldown.durationMS;
        }
        reply.adIndex = state.adIndex;
        reply.nextResetTimeUTCMS = state.nextResetTimeUTCMS;
        return reply;
    }
}

/// <summary>
/// Refuses requests that offer a watched advert instead of tokens, because the game has no adverts for that.
/// </summary>
public static class PaymentByAdvertRules
{
    public static void RefuseAdvertAsPayment(bool isPaidByAdvert)
    {
        if (isPaidByAdvert) throw new RefusedException("This game has no adverts.");
    }
}
