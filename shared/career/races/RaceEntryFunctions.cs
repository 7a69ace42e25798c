namespace Career;

/// <summary>Server functions for paying the entry fee and preparing for a race.</summary>
public interface IRaceEntryFunctions
{
    PayForRaceResult Championship_PayForRace(RequestPayForRace request);
    PayForRaceResult Championship_RefundRaceFees();
    bool Championship_HasRaceFeesToRefund();
    void Championship_GoRacing(RequestGoRacing request);
    void RaceSetup_SetPlayersInRaceFlag(RequestSetPlayersInRaceFlag request);
    void Servers_ClearGroupDataSingle(RequestClearGroupDataSingle request);
}

public class RequestPayForRace : RequestBase
{
    public int GameMode;
}

public class RequestGoRacing : RequestBase
{
    public int ChampionshipID, TierID, RaceIndex, GameMode;
}

public class RequestSetPlayersInRaceFlag : RequestBase
{
    public string[] playfabIDs = [];
    public bool inRaceFlag;
    public int gameMode;
    public string clusterIPAddress = "";
}

public class RequestClearGroupDataSingle : RequestBase
{
    public string id = "";
}

/// <summary>The reply to paying an entry fee, and to having it refunded.</summary>
public class PayForRaceResult : PlayerRewardResult
{
    public ExhbitionData? ExhibitionIndex;
    /// <summary>The fee that was paid. A player who can't afford the whole fee pays what he has.</summary>
    public PaidFee? Fee;
    public bool HadRefund, UsingBannedStrats;
    /// <summary>
    /// Whether nothing was paid because the player's last match is still running, and he can go back to it.
    /// </summary>
    public bool IsInMatch;
    /// <summary>
    /// How many seconds the player has to wait before he can enter another race, because his last
    /// race can't be over yet. If it is above 0, the entry fee wasn't paid.
    /// </summary>
    public int RaceStillOn;
}
