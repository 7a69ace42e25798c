namespace Career;

/// <summary>Server functions for the rewards of the season pass.</summary>
public interface ISeasonPassFunctions
{
    SeasonPassClaimResult SeasonPass_Claim(RequestSeasonPassClaim request);
}

public class RequestSeasonPassClaim : RequestBase
{
    public int seasonPassID, level, path;
}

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
    /// The rewards of the previous season pass that the player had earned but not claimed. He gets
    /// them automatically after that season pass has ended. Empty if there are none.
    /// </summary>
    public List<GlobalPlayerResult> lastPass = [];
}
