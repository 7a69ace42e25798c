namespace Career;

public enum RaceResultState { Waiting, HasResult, ProcessedResult }

public class PostRaceResultState { public int State; public bool HasImprovedParts; }

public class RewardsDelta { public int? MN, PT, EC, TT, IR; }
public class ShortDevItem { public int DevItem, Amount; }
public class TraitDevItem { public int TraitId; public List<ShortDevItem> Items = []; }

public class AwardDevelopmentCurrencyData
{
    public DevelopmentCurency DevCurrency = new();
    public int[] Delta = new int[9];
    public List<TraitDevItem> TraitDeltas = [];
    /// <summary>The members' extra item, -1 for none.</summary>
    public int DevItem = -1, Amount;
}

public class RewardsResult
{
    public PlayerRewardResult? Rewards;
    public RewardsDelta RewardsDelta = new();
    public bool StoredResults;
    public int D1P, D2P, GM, Pos;
    public bool FL, P, R, DQ, AS;
    public long RD = -1;
    public int Pts, EventPts, EventID, EventNumber, RaceIndex, TotalPoints;
    public bool Promoted;
    public int Pits;
    public AwardDevelopmentCurrencyData? DC;
    public int? RankPoints;
    public ExhbitionData? Exhibition;
    public int? ChampID;
    public int TournamentID, TournamentPts, TournamentPos, TournamentDayIndex;
}

public class PostRaceDriverResult
{
    /// <summary>The driver card's item id.</summary>
    public string ID = "";
    public int XP;
    public bool? WillRenew;
    public List<TemporaryTrait> Traits = [];
    public int[] AddedTraits = [], RemovedTraits = [];
}

public class DriverContractData { public string ID = ""; public int contract; }

public class PostRaceTicksResult
{
    public List<DriverContractData> driverContracts = [];
    public List<DriverCooldownData> DriverContractCooldown = [];
    public int? DilemmaRaces;
    public HeadquartersData? headquarters;
    public PartsData? carParts;
}

public class PostRaceProcessingResult
{
    public RewardsResult RewardsResult = new();
    public PostRaceTicksResult TicksResult = new();
    public List<PostRaceDriverResult> DriverResults = [];
}

/// <summary>The answer of paying for a race, and of getting the fee back.</summary>
public class PayForRaceResult : PlayerRewardResult
{
    public ExhbitionData? ExhibitionIndex;
    public bool HadRefund, UsingBannedStrats;
    /// <summary>Nothing was paid: the match before still runs, and the player's place in it is free.</summary>
    public bool IsInMatch;
    /// <summary>Nothing was paid: the race before can't be over for so many seconds.</summary>
    public int RaceStillOn;
}
