using Career;

namespace Backend;

/// <summary>
/// The server functions for regular rewards: the free reward every half hour, the login calendar, and memberships.
/// </summary>
public sealed class RewardFunctions(ServerFunctionCall call) : IRewardFunctions
{
    public RetentionFreeClaimResponse Retention_ClaimFreeReward()
    {
        var table = call.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards");
        var series = $"{call.CareerProgress.Series}";
        var record = call.Player.Get(PlayerDataKeys.FREE_REWARD_DATA);
        if (!call.IsDue(record.nextCollectTimeUTCMS))
            return new() { nextCollectTimeUTCMS = record.nextCollectTimeUTCMS };

        CareerMaintenance.GiveEmergencyMoney(call);
        var reply = new RetentionFreeClaimResponse
        {
            claimed = true,
            rewards = call.GivePrize(table.freeRewards[series].rewards),
            DriverCooldown = call.DriverNegotiationCooldowns,
            WillRenew =
            [
                .. call.CurrentTeam.Drivers.Select(driverInCar => driverInCar.ItemId).Where(id =>
                    call.Player.Driver(id)?.State.IsWillingToRenewContract == true)
            ],
        };
        record.lastCollectSeries = call.CareerProgress.Series;
        record.lastCollectTimeUTCMS = call.NowMs;
        record.nextCollectTimeUTCMS = call.NowMs + table.freeCooldowns[series].durationMS;
        reply.nextCollectTimeUTCMS = record.nextCollectTimeUTCMS;
        return reply;
    }

    /// <summary>
    /// Pays the reward for letting other players see the player's profile. Despite the method's
    /// name, he needs no account of another service. The reward is paid only once.
    /// </summary>
    public FacebookLinkClaimResult Retention_ClaimFacebookLinkReward()
    {
        var offered = call.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards").facebookRewards
            .Find(entry => entry.type == RetentionRewardType.FacebookAccountLink);
        if (offered == null || call.Player.Get(PlayerDataKeys.PREVIOUSLY_LINKED_FACEBOOK)
            || !ProfilePictureStore.IsProfileShownToOthers(call.Player))
            return new();
        call.Player.Set(PlayerDataKeys.PREVIOUSLY_LINKED_FACEBOOK, true);
        return new() { claimed = true, rewards = call.GivePrize(offered.rewards) };
    }

    // ---- the login calendar, with a reward for each of seven days ----

    public sealed class DailyLogin
    {
        public int Index, AdIndex, LastDay = int.MinValue;
        public long LastTime = -1;
    }

    private const int LoginCalendarDays = 7;

    private DailyLogin GetLoginCalendar()
    {
        var calendar = call.Player.Get(PrivateDataKeys.LoginCalendar);
        // If the clock has been set back, the last claim can lie in the future. If it is more than a day
        // ahead, count it as today's claim, so that the player can claim again tomorrow. But leave a
        // claim for tomorrow as it is. Otherwise, the player could claim tomorrow's reward a second time.
        if (calendar.LastDay > call.Day + 1) calendar.LastDay = call.Day;
        for (var skippedDayCount = 0;
            skippedDayCount <= LoginCalendarDays && calendar.LastDay < call.Day;
            skippedDayCount++)
        {
            if (calendar.Index >= LoginCalendarDays) calendar.Index = calendar.AdIndex = 0;
            // Days without a reward are skipped.
            if (FindDailyReward(calendar.Index, DailyLoginPathType.Free) != null) break;
            calendar.Index++;
        }
        calendar.AdIndex = call.Server.TitleData
            .GetDailyLoginRewards(call.CareerProgress.Series)
            .Where(day => day.path == DailyLoginPathType.Ad && day.dayIndex >= calendar.AdIndex)
            .Select(day => day.dayIndex).DefaultIfEmpty(calendar.AdIndex).Min();
        return calendar;
    }

    private GlobalPlayerReward? FindDailyReward(int day, DailyLoginPathType path) => call.Server.TitleData
        .GetDailyLoginRewards(call.CareerProgress.Series)
        .Find(entry => entry.dayIndex == day && entry.path == path)?.reward;

    public DailyLoginCheckStatusResult DailyLogin_CheckStatus()
    {
        var calendar = GetLoginCalendar();
        var claimed = calendar.LastDay >= call.Day;
        return new()
        {
            readyToClaim = !claimed, claimedDay = claimed, currentDailyIndex = claimed
                ? Math.Max(0, calendar.Index - 1)
                : calendar.Index,
            currentAdsDailyIndex = calendar.AdIndex, lastCollectedTimeUTCMS = calendar.LastTime,
        };
    }

    public DailyLoginDataClaimResult DailyLogin_Claim(DailyLoginDataClaimRequest request)
    {
        var calendar = GetLoginCalendar();
        var reply = new DailyLoginDataClaimResult
        {
            claimDayIndex = request.dayIndex, claimPath = request.path,
            currentDailyIndex = calendar.Index
        };
        if (request.path == DailyLoginPathType.Free && calendar.LastDay < call.Day
            && request.dayIndex == calendar.Index && FindDailyReward(calendar.Index, request.path) is { } today)
        {
            reply.reward = call.GivePrize(today);
            reply.claimed = true;
            calendar.Index++;
            calendar.LastDay = call.Day;
            calendar.LastTime = call.NowMs;
        }
        // The second reward of a day, which the player gets for watching an advert.
        else if (request.path == DailyLoginPathType.Ad && request.dayIndex == calendar.AdIndex
            && calendar.AdIndex <= DailyLogin_CheckStatus().currentDailyIndex
            && FindDailyReward(calendar.AdIndex, request.path) is { } adReward
            && AdvertRules.TryRedeemWatchedAdvert(call))
        {
            reply.reward = call.GivePrize(adReward);
            reply.claimed = true;
            calendar.AdIndex++;
        }
        reply.currentDailyAdsIndex = calendar.AdIndex;
        reply.lastCollectedTimeUTCMS = calendar.LastTime;
        return reply;
    }

    public DailyLoginCheckStatusResult Debug_DailyLogin_NextDay()
    {
        if (!call.Server.Development) throw new RefusedException("This only works on a test server.");
        GetLoginCalendar().LastDay--;
        return DailyLogin_CheckStatus();
    }

    // ---- membership ----

    /// <summary>
    /// How many seconds after its end a membership still pays for its last day. A
    /// player's request that he sent just before the end may take some time to arrive.
    /// </summary>
    private const int GraceSecondsAfterMembershipEnd = 60;

    /// <summary>Pays the daily reward of a membership, once for each day.</summary>
    public MembershipReward VIP_CollectReward()
    {
        var token = VipMemberships.FindVipMembership(call)
            ?? VipMemberships.FindVipMembership(call, call.Now.AddSeconds(-GraceSecondsAfterMembershipEnd))
            ?? throw new RefusedException("The membership has ended.");
        var daysLeft = VipMembershipRules.GetDaysLeft(token.Expiration, call.Now);
        var isRewardDue = !VipMemberships.GetCollectedVipRewardDays(call).Contains(daysLeft);
        if (isRewardDue)
        {
            var kind = VipMemberships.GetVipMembershipType(call, token);
            call.Player.Earn(CurrencyType.Money, kind.Money);
            call.Player.Earn(CurrencyType.Tokens, kind.Tokens);
            VipMemberships.MarkVipRewardAsCollected(call, daysLeft);
        }
        return new()
        {
            Success = isRewardDue, Day = daysLeft, Rewards = new() { MN = call.Player.Money, PT = call.Player.Tokens }
        };
    }
}
