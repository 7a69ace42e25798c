namespace Career;

/// <summary>Paying for a race and getting ready for it.</summary>
public interface IRaceEntryFunctions
{
    PayForRaceResult Championship_PayForRace(RequestPayForRace request);
    PayForRaceResult Championship_RefundRaceFees();
    bool Championship_HasRaceFeesToRefund();
    void Championship_GoRacing(RequestGoRacing request);
    void RaceSetup_SetPlayersInRaceFlag(RequestSetPlayersInRaceFlag request);
    void Servers_ClearGroupDataSingle(RequestClearGroupDataSingle request);
}

public class RequestPayForRace : RequestBase { public int GameMode; }
public class RequestGoRacing : RequestBase { public int ChampionshipID, TierID, RaceIndex, GameMode; }

public class RequestSetPlayersInRaceFlag : RequestBase
{
    public string[] playfabIDs = [];
    public bool inRaceFlag;
    public int gameMode;
    public string clusterIPAddress = "";
}

public class RequestClearGroupDataSingle : RequestBase { public string id = ""; }

/// <summary>The answer of paying for a race, and of getting the fee back.</summary>
public class PayForRaceResult : PlayerRewardResult
{
    public ExhbitionData? ExhibitionIndex;
    /// <summary>What this race has cost: whoever can't afford the whole fee pays what he has.</summary>
    public PaidFee? Fee;
    public bool HadRefund, UsingBannedStrats;
    /// <summary>Whether nothing was paid because the player's last match is still running, and he can go back to it.</summary>
    public bool IsInMatch;
    /// <summary>If above 0, nothing was paid, because the player's last race can't be over before so many seconds.</summary>
    public int RaceStillOn;
}
