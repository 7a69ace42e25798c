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

    public SponsorAdvert Advert_NextCard()
    {
        if (!GetRewardTable().advertRewards.ContainsKey($"{call.CareerProgress.Series}")
            && !call.Server.TitleData.GetDailyLoginRewards(call.CareerProgress.Series)
                .Exists(day => day.path == DailyLoginPathType.Ad))
            return new();
        var advertViewingState = call.Player.Get(PrivateDataKeys.AdvertCountAndEndTime);
        // For the server, the advert ends one second earlier than in the game, because their clocks differ a little.
        advertViewingState.EndsAt = call.FromNow(TimeSpan.FromSeconds(AdvertDurationSeconds - 1));
        return new() { sponsor = advertViewingState.Count++ % SponsorCount, seconds = AdvertDurationSeconds };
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
            && AdvertRules.TryRedeemWatchedAdvert(call))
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
