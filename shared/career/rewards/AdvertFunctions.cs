namespace Career;

/// <summary>Looking at the cards of sponsors.</summary>
public interface IAdvertFunctions
{
    AdvertCard Advert_NextCard();
    RetentionAdvertWatchResponse Retention_OnRewardAdvertWatched(RequestRetentionAdvertWatch request);
}

public class RequestRetentionAdvertWatch : RequestBase { public int adIndex; }
