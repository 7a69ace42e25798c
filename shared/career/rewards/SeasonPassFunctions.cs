namespace Career;

/// <summary>Server functions for the rewards of the season pass.</summary>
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

    /// <summary>
    /// If the previous season pass has ended: the rewards that the player hadn't claimed from it. This call has paid them.
    /// </summary>
    public List<GlobalPlayerResult> lastPass = [];
}
