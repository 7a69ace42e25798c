namespace Career;

/// <summary>Server functions for sponsor contracts.</summary>
public interface ISponsorFunctions
{
    SponsorOptionResponse Sponsor_GetOptions();
    SponsorPlayerData Sponsor_SelectOption(RequestSponsorSelectOption request);
    SponsorCollectionResponse Sponsor_Collect(RequestRushProject request);
}

public class RequestSponsorSelectOption : RequestBase
{
    public int optionIndex;
}

/// <summary>The two offers between which the player chooses.</summary>
public class SponsorOptionResponse
{
    public SponsorObjective A = new(), B = new();
}

public class SponsorCollectionResponse
{
    public SponsorPlayerData playerData = new();
    public PlayerRewardResult reward = new();
}
