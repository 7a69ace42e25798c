namespace Career;

/// <summary>Contracts with sponsors.</summary>
public interface ISponsorFunctions
{
    SponsorOptionResponse Sponsor_GetOptions();
    SponsorPlayerData Sponsor_SelectOption(RequestSponsorSelectOption request);
    SponsorCollectionResponse Sponsor_Collect(RequestRushProject request);
}

public class RequestSponsorSelectOption : RequestBase { public int optionIndex; }
