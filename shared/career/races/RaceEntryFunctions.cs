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
    /// <summary>Nothing was paid: the match before still runs, and the player's place in it is free.</summary>
    public bool IsInMatch;
    /// <summary>Nothing was paid: the race before can't be over for so many seconds.</summary>
    public int RaceStillOn;
}
