namespace Career;

/// <summary>The governing body's schedule. Times are server milliseconds.</summary>
public class GMAData { public PublicBanEvent[] PublicBanEvents = []; public T7BanEvent[] T7BanEvents = []; }

public abstract class BanEvent { public long BanEndTime, BanVoteOpenTime; }

public class PublicBanEvent : BanEvent
{
    public int StatVersion, WeekIndex;
    public string BannedPublicStratId = "";
    public int BannedPublicStratPerc, BannedPublicStratOptionIndex;
}

public class T7BanEvent : BanEvent { public GmaBannedT7Strat[] BannedT7Strats = []; public bool LimitHit; }

public class GmaBannedT7Strat
{
    public string BannedStratId = "", PlayerId = "";

    /// <summary>The player's profile, which the game looks up.</summary>
    [System.Text.Json.Serialization.JsonIgnore] public PlayerProfile? PlayerProfile;
}

public class GMAVoteOptionData { public string[] StratIds = []; }

public class GMABalanceData
{
    public long GMAPublicTickInterval, GMAPublicEndOffset, GMAPublicVoteOpenOffset, GMAPublicVoteCloseOffset,
        GMAT7EndOffset, GMAT7VoteCloseOffset;
}

public class GMAPlayerData
{
    public long LastObservedPublicBanEnd, LastObservedT7BanEnd, LastSubmittedT7BanEnd;
    public string LastSubmittedT7Strat = "";

    /// <summary>The pick of the week before, which holds while the next one is made.</summary>
    public long EarlierT7BanEnd;
    public string EarlierT7Strat = "";

    public string PickFor(long end) => end == LastSubmittedT7BanEnd ? LastSubmittedT7Strat : end == EarlierT7BanEnd ? EarlierT7Strat : "";
}
