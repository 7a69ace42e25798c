namespace Career;

/// <summary>From the chequered flag to the rewards.</summary>
public interface IPostRaceFunctions
{
    void PostRace_LocalSimPlayerResult(RequestPostRaceResults request);
    void PostRace_SinglePlayerResult(SinglePlayerResultRequest request);
    PostRaceResultState PostRace_GetResultState();
    PostRaceProcessingResult PostRace_ProcessResults();
    RewardsResult PostRace_DoPostRaceStatsAndRewards();
    List<PostRaceDriverResult> PostRace_ProcessDrivers();
    TicksAndParts PostRace_DoPostRaceTicks();
    void PostRace_SetResultStateToProcessed();
    PostRaceTicksResult PostRace_ForfeitRace();
}

public class RequestPostRaceResults : RequestBase { public string message = ""; }
public class SinglePlayerResultRequest : RequestBase { public int D1Pos, D2Pos, Q1, Q2, SP, FL, P, Pits; }

/// <summary>Two parts of the game read this answer: one takes the counters, the other the parts and the new balances.</summary>
public class TicksAndParts : PostRaceTicksResult { public int? MN, PT; }

public enum RaceResultState { Waiting, HasResult, ProcessedResult }
public class PostRaceResultState { public int State; public bool HasImprovedParts; }

public class PostRaceProcessingResult
{
    public RewardsResult RewardsResult = new();
    public PostRaceTicksResult TicksResult = new();
    public List<PostRaceDriverResult> DriverResults = [];
}

public class PostRaceTicksResult
{
    public List<DriverContractData> driverContracts = [];
    public List<DriverCooldownData> DriverContractCooldown = [];
    public int? DilemmaRaces;
    public HeadquartersData? headquarters;
    public PartsData? carParts;
    public SponsorPlayerData? sponsor;
    public PlayerSeasonPassData? seasonPass;

    /// <summary>What was left over of the pass before, if that had ended since the game last asked.</summary>
    public List<GlobalPlayerResult> lastPass = [];
}

public class DriverContractData { public string ID = ""; public int contract; }

public class PostRaceDriverResult
{
    /// <summary>The driver card's item id.</summary>
    public string ID = "";

    /// <summary>What he has now, and how much of it the race has brought.</summary>
    public int XP, GainedXP;
    public bool? WillRenew;
    public List<TemporaryTrait> Traits = [];
    public int[] AddedTraits = [], RemovedTraits = [];
}

public class RewardsResult
{
    public PlayerRewardResult? Rewards;
    public RewardsDelta RewardsDelta = new();
    /// <summary>Whether the race counts in the statistics of the career.</summary>
    public bool StoredResults;
    public int D1P, D2P, GM, Pos;
    public bool FL, P, R, DQ, AS;
    public long RD = -1;
    public int Pts, EventPts, EventID, EventNumber, EventDay, RaceIndex, TotalPoints;
    public bool Promoted;
    public int Pits;
    public AwardDevelopmentCurrencyData? DC;
    public int? RankPoints;
    public ExhbitionData? Exhibition;
    public int? ChampID;

    /// <summary>The place that the sponsor asked for; 0 for none.</summary>
    public int SponsorTarget;
    public int TournamentID, TournamentPts, TournamentPos, TournamentDayIndex;
}

public class RewardsDelta
{
    public int? MN, PT, EC, TT, IR;

    /// <summary>Of the money, what the sponsor has paid for his target, and what drivers' traits have added.</summary>
    public int SponsorMoney, TraitMoney;
}

public class AwardDevelopmentCurrencyData
{
    public DevelopmentCurency DevCurrency = new();

    /// <summary>What every player wins. What traits and a membership add is listed separately.</summary>
    public int[] Delta = new int[9];
    public List<TraitDevItem> TraitDeltas = [];

    /// <summary>The members' extra item, -1 for none.</summary>
    public int DevItem = -1, Amount;
}

public class TraitDevItem { public int TraitId; public List<ShortDevItem> Items = []; }
public class ShortDevItem { public int DevItem, Amount; }
