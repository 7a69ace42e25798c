namespace Career;

/// <summary>The rewards along the season pass.</summary>
public interface ISeasonPassFunctions
{
    SeasonPassClaimResult SeasonPass_Claim(RequestSeasonPassClaim request);
}

public class RequestSeasonPassClaim : RequestBase { public int seasonPassID, level, path; }

public class SeasonPassClaimResult
{
    public enum ClaimResponse
    {
        Success, Failed_NoSeasonPassData, Failed_SeasonPassInvalid, Failed_SeasonPassDisabled,
        Failed_SeasonPassInvalidState, Failed_SeasonPassFinished, Failed_VIPSubscriptionRequired, Failed_NotUnlocked,
        Failed_RewardAlreadyClaimed, Failed_InternalError
    }

    public ClaimResponse response;
    public int seasonPassID, level, path;
    public List<GlobalPlayerResult> rewardsClaimed = [];

    /// <summary>What was left over of the pass before, if that had ended since the game last asked.</summary>
    public List<GlobalPlayerResult> lastPass = [];
}
