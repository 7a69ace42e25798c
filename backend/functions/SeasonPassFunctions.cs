/*
 * Pays the reward for one level of the current season pass, from either the free or the premium
 * list, and records the claim so that it is paid once. A refused claim returns a response code
 * instead of throwing.
 */
using Career;

namespace Backend;

/// <summary>
/// The server functions for the season pass: four weeks with thirty levels, which the player climbs by racing.
/// </summary>
public sealed class SeasonPassFunctions(ServerFunctionCall call) : ISeasonPassFunctions
{
    public SeasonPassClaimResult SeasonPass_Claim(RequestSeasonPassClaim request)
    {
        var reply = new SeasonPassClaimResult
            { seasonPassID = request.seasonPassID, level = request.level, path = request.path };
        var seasonPass = call.Server.TitleData.GetSeasonPass(call.Day).data;
        var progress = SeasonPasses.GetCurrentProgress(call);
        // Set before the claim is checked, so that a refused claim reports these rewards too.
        reply.lastPass = SeasonPasses.GetRewardsPaidDuringCall(call);
        var isPremium = request.path != 0;
        var claimedRewards = isPremium ? progress.premiumClaims : progress.freeClaims;
        reply.response = CheckClaim();
        if (reply.response != SeasonPassClaimResult.ClaimResponse.Success) return reply;

        // Pay may return null. The level then still counts as claimed, but the reply lists no
        // reward.
        if (SeasonPasses.Pay(call, (isPremium ? seasonPass.premiumRewards : seasonPass.freeRewards)[request.level]) is
            { } givenReward)
            reply.rewardsClaimed.Add(givenReward);
        claimedRewards.Add(new() { level = request.level, timeUTCMS = call.NowMs });
        return reply;

        SeasonPassClaimResult.ClaimResponse CheckClaim()
        {
            if (request.seasonPassID != seasonPass.id)
                return SeasonPassClaimResult.ClaimResponse.Failed_SeasonPassInvalid;
            // Needed because isPremium is true for any path but 0, so a path of 2 would otherwise
            // pass as premium.
            if (request.path is not (0 or 1)) return SeasonPassClaimResult.ClaimResponse.Failed_NotUnlocked;
            // Checked before the membership, so a player whose membership has ended still learns
            // that he already has this reward.
            if (claimedRewards.Exists(claim => claim.level == request.level))
                return SeasonPassClaimResult.ClaimResponse.Failed_RewardAlreadyClaimed;
            if (isPremium && !SeasonPasses.HasVipMembershipAt(call, call.Now))
                return SeasonPassClaimResult.ClaimResponse.Failed_VIPSubscriptionRequired;
            return SeasonPassRules.IsLevelReached(seasonPass, progress.totalValue, request.level)
                ? SeasonPassClaimResult.ClaimResponse.Success
                : SeasonPassClaimResult.ClaimResponse.Failed_NotUnlocked;
        }
    }
}
