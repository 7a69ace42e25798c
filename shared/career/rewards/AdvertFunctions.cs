namespace Career;

/// <summary>Server functions for sponsors' adverts, for which the player gets rewards.</summary>
public interface IAdvertFunctions
{
    SponsorAdvert Advert_NextCard();
    RetentionAdvertWatchResponse Retention_OnRewardAdvertWatched(RequestRetentionAdvertWatch request);
}

public class RequestRetentionAdvertWatch : RequestBase
{
    public int adIndex;
}

/// <summary>The advert of a sponsor, and for how long it is shown. The sponsor is -1 if there is none.</summary>
public class SponsorAdvert
{
    public int sponsor = -1, seconds;
}

public class RetentionAdvertWatchResponse
{
    public bool claimed;
    public int adIndex;
    public long nextResetTimeUTCMS = -1;
    public List<GlobalPlayerResult> rewards = [];
}
