using Career;

namespace Backend;

/// <summary>
/// The server functions for sponsor's cards, which players watch for a reward. They are only used if the operator has
/// published such rewards. The server notes when each card was handed out, so that no reward comes before the card has ended.
/// </summary>
public sealed class AdvertFunctions(ServerCall call) : IAdvertFunctions
{
    private const string OpenCard = "$advert";
    private const int CardSeconds = 15, Sponsors = 12;

    public sealed class CardGiven { public int Count; public long EndsAt = -1; }

    private RetentionRewardData Table() => call.Server.TitleData.Authored<RetentionRewardData>("RetentionRewards");

    /// <summary>The login calendar of the player's series: the free rewards, and those for watching a sponsor's card.</summary>
    public static List<DailyLoginRewardsData.RewardEntry> Days(ServerCall call) =>
        call.Server.TitleData.Authored<DailyLoginRewardsData>("DailyLoginRewards").data.GetValueOrDefault($"{call.CareerProgress.Series}") ?? [];

    public AdvertCard Advert_NextCard()
    {
        if (!Table().advertRewards.ContainsKey($"{call.CareerProgress.Series}") && !Days(call).Exists(day => day.path == DailyLoginPathType.Ad)) return new();
        var given = call.Player.Get<CardGiven>(OpenCard);
        // One second less than the game waits, because the clocks of game and server differ a little.
        given.EndsAt = call.In(TimeSpan.FromSeconds(CardSeconds - 1));
        return new() { sponsor = given.Count++ % Sponsors, seconds = CardSeconds };
    }

    /// <summary>Whether the player has watched a sponsor's card to its end. Each card counts once.</summary>
    public static bool TakeCard(ServerCall call)
    {
        var given = call.Player.Get<CardGiven>(OpenCard);
        if (given.EndsAt < 0 || given.EndsAt > call.NowMs) return false;
        given.EndsAt = -1;
        return true;
    }

    public RetentionAdvertWatchResponse Retention_OnRewardAdvertWatched(RequestRetentionAdvertWatch request)
    {
        var (table, series) = (Table(), $"{call.CareerProgress.Series}");
        var ladder = table.advertRewards.GetValueOrDefault(series) ?? [];
        var state = call.Player.Get<PlayerAdvertRewardsData>("AdRewardData");
        if (state.nextResetTimeUTCMS > 0 && call.IsDue(state.nextResetTimeUTCMS)) (state.adIndex, state.nextResetTimeUTCMS) = (0, -1);
        var reply = new RetentionAdvertWatchResponse();
        if (request.adIndex == state.adIndex && ladder.Find(entry => entry.index == state.adIndex) is { } next && TakeCard(call))
        {
            reply.claimed = true;
            reply.rewards = call.GiveOrCompensate(next.rewards);
            // The cool-down starts with the first card of the series' rewards.
            if (state.adIndex++ == 0 && table.advertCooldowns.GetValueOrDefault(series) is { } wait) state.nextResetTimeUTCMS = call.NowMs + wait.durationMS;
        }
        (reply.adIndex, reply.nextResetTimeUTCMS) = (state.adIndex, state.nextResetTimeUTCMS);
        return reply;
    }
}

/// <summary>Refuses calls that claim that the player has watched an advert, because the game has none.</summary>
public static class Adverts
{
    public static void Refuse(bool watched)
    {
        if (watched) throw new RefusedException("This game has no adverts.");
    }
}
