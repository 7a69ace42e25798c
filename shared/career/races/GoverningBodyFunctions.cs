/*
 * Declares the calls with which a player votes on a public ban, submits a strategy to ban and
 * marks a ban as seen, and the requests that carry their arguments.
 */
namespace Career;

/// <summary>Server functions for votes and bans by the governing body (GMA).</summary>
public interface IGoverningBodyFunctions
{
    [WireName("GMA_CastPublicVote")] void GMA_CAST_PUBLIC_VOTE(RequestCastPublicVote request);
    [WireName("GMA_SubmitStratBan")] void GMA_SUBMIT_BANNED_STRAT(RequestSetBannedStrat request);
    [WireName("GMA_MarkBanTypeObserved")] void GMA_MARK_BAN_TYPE_OBSERVED(RequestSetBanTypeObserved request);
    [WireName("Debug_GMAPublicTick")] void GMA_TICK();
    [WireName("Debug_GMAValidateT7")] void GMA_VALIDATE_T7();
}

public class RequestCastPublicVote : RequestBase
{
    public int ChoiceIndex;
}

public class RequestSetBannedStrat : RequestBase
{
    public string? StratId;
}

public class RequestSetBanTypeObserved : RequestBase
{
    /// <summary>
    /// The end time identifies the ban, and IsPublicBan tells whether it is a public or a T7 ban.
    /// </summary>
    public long ObservedbanEndTime;
    public bool IsPublicBan;
}
