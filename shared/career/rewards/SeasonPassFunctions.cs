namespace Career;

/// <summary>The rewards along the season pass.</summary>
public interface ISeasonPassFunctions
{
    SeasonPassClaimResult SeasonPass_Claim(RequestSeasonPassClaim request);
}

public class RequestSeasonPassClaim : RequestBase { public int seasonPassID, level, path; }
