using Career;

namespace Backend;

/// <summary>The server functions for the season pass: four weeks with thirty levels, which the player climbs by racing.</summary>
public sealed class SeasonPassFunctions(ServerCall call) : ISeasonPassFunctions
{
    public const string SettledKey = "$settledPass";

    /// <summary>
    /// The player's progress on the current season pass. If the previous one has
    /// just ended, the rewards that he had reached but not claimed are paid first.
    /// </summary>
    public static PlayerSeasonPassData Current(ServerCall call)
    {
        const string key = "SeasonPassData";
        var progress = call.Player.Get<PlayerSeasonPassData>(key);
        var pass = call.Day / TitleData.PassDays;
        if (progress.seasonPassID == pass) return progress;
        if (progress.seasonPassID < pass) Settle(call, progress);
        call.Player.Set(key, PeriodStore.Change(call.Player, key, progress.seasonPassID, progress, pass) ?? new() { seasonPassID = pass });
        return call.Player.Get<PlayerSeasonPassData>(key);
    }

    private static void Settle(ServerCall call, PlayerSeasonPassData progress)
    {
        if (progress.totalValue == 0) return;
        var pass = call.Server.TitleData.PassOf(progress.seasonPassID);
        var end = Calendar.DayStart((progress.seasonPassID + 1) * TitleData.PassDays);
        var member = IsMember(call, end) || IsMember(call, call.Now);
        var settled = new SettledPass { Pass = progress.seasonPassID, Time = call.Now };
        for (var level = 0; SeasonPassRules.IsReached(pass, progress.totalValue, level); level++)
        {
            Take(progress.freeClaims, pass.freeRewards, level);
            if (member) Take(progress.premiumClaims, pass.premiumRewards, level);
        }
        if (settled.Rewards > 0) call.Player.Set(SettledKey, settled);

        void Take(List<PlayerSeasonPassClaim> claims, List<SeasonPassReward[]> rewards, int level)
        {
            if (claims.Exists(claim => claim.level == level)) return;
            claims.Add(new() { level = level, timeUTCMS = call.NowMs });
            if (Pay(call, rewards[level]) is not { } given) return;
            settled.Rewards++;
            settled.Given.Add(given);
        }
    }

    /// <summary>
    /// The rewards that the previous season pass has paid during this call. They are sent with
    /// the reply, because a game that was open at the time wouldn't learn of them otherwise.
    /// </summary>
    public static List<GlobalPlayerResult> SettledNow(ServerCall call)
    {
        if (!call.Player.Has(SettledKey) || call.Player.Get<SettledPass>(SettledKey) is not { } settled || settled.Time != call.Now) return [];
        foreach (var given in settled.Given) given.rewardTotalValue = call.Total(given.rewardType);
        return settled.Given;
    }

    /// <summary>The rewards that a season pass paid after its end, for a news item.</summary>
    public sealed class SettledPass
    {
        public int Pass, Rewards;
        public DateTime Time;
        public List<GlobalPlayerResult> Given = [];
    }

    private static bool IsMember(ServerCall call, DateTime when) => call.Player.Valid(when).Exists(MembershipRules.IsMembership);

    private static GlobalPlayerResult? Pay(ServerCall call, SeasonPassReward[] rewards)
    {
        var championshipClass = (int)(call.Content.Championship(call.CareerProgress.Championship)?.Class ?? 0);
        return SeasonPassRules.For(rewards, call.CareerProgress.Series, championshipClass)?.reward is { } reward ? call.GiveOrCompensate(reward) : null;
    }

    public SeasonPassClaimResult SeasonPass_Claim(RequestSeasonPassClaim request)
    {
        var reply = new SeasonPassClaimResult { seasonPassID = request.seasonPassID, level = request.level, path = request.path };
        var pass = call.Server.TitleData.SeasonPass(call.Day).data;
        var progress = Current(call);
        reply.lastPass = SettledNow(call);
        var premium = request.path != 0;
        var claims = premium ? progress.premiumClaims : progress.freeClaims;
        reply.response = Check();
        if (reply.response != SeasonPassClaimResult.ClaimResponse.Success) return reply;

        if (Pay(call, (premium ? pass.premiumRewards : pass.freeRewards)[request.level]) is { } given) reply.rewardsClaimed.Add(given);
        claims.Add(new() { level = request.level, timeUTCMS = call.NowMs });
        return reply;

        SeasonPassClaimResult.ClaimResponse Check()
        {
            if (request.seasonPassID != pass.id) return SeasonPassClaimResult.ClaimResponse.Failed_SeasonPassInvalid;
            if (request.path is not (0 or 1)) return SeasonPassClaimResult.ClaimResponse.Failed_NotUnlocked;
            if (claims.Exists(claim => claim.level == request.level)) return SeasonPassClaimResult.ClaimResponse.Failed_RewardAlreadyClaimed;
            if (premium && !IsMember(call, call.Now)) return SeasonPassClaimResult.ClaimResponse.Failed_VIPSubscriptionRequired;
            return SeasonPassRules.IsReached(pass, progress.totalValue, request.level)
                ? SeasonPassClaimResult.ClaimResponse.Success : SeasonPassClaimResult.ClaimResponse.Failed_NotUnlocked;
        }
    }
}
