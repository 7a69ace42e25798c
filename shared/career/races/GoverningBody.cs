namespace Career;

/// <summary>
/// When the players can vote on the strategies that the governing body (GMA) bans, and
/// how long each ban lasts. Times are in milliseconds since 1970.
/// </summary>
public class GMAData
{
    public PublicBanEvent[] PublicBanEvents = [];
    public T7BanEvent[] T7BanEvents = [];
}

public abstract class BanEvent
{
    public long BanEndTime, BanVoteOpenTime;
}

public class PublicBanEvent : BanEvent
{
    public int StatVersion, WeekIndex;
    public string BannedPublicStratId = "";
    public int BannedPublicStratPerc, BannedPublicStratOptionIndex;
}

public class T7BanEvent : BanEvent
{
    public GmaBannedT7Strat[] BannedT7Strats = [];
    public bool LimitHit;
}

public class GmaBannedT7Strat
{
    public string BannedStratId = "", PlayerId = "";

    /// <summary>
    /// The player's profile. The game fills it in, because the backend doesn't send it with this data.
    /// </summary>
    [System.Text.Json.Serialization.JsonIgnore]
    public PlayerProfile? PlayerProfile;
}

public class GMAVoteOptionData
{
    public string[] StratIds = [];
}

public class GMABalanceData
{
    public long GMAPublicTickInterval,
        GMAPublicEndOffset,
        GMAPublicVoteOpenOffset,
        GMAPublicVoteCloseOffset,
        GMAT7EndOffset,
        GMAT7VoteCloseOffset;
}

public class GMAPlayerData
{
    public long LastObservedPublicBanEnd, LastObservedT7BanEnd, LastSubmittedT7BanEnd;
    public string LastSubmittedT7Strat = "";

    /// <summary>
    /// The end, in milliseconds, of the strategy ban that the player chose before his latest one; 0 if there is
    /// none. This earlier ban is stored too, because it is still in force when the player chooses the next one.
    /// </summary>
    public long EarlierT7BanEnd;
    public string EarlierT7Strat = "";

    public string FindBannedStrategyByEndTime(long end)
    {
        if (end == LastSubmittedT7BanEnd) return LastSubmittedT7Strat;
        return end == EarlierT7BanEnd ? EarlierT7Strat : "";
    }
}
